#include <nuqi/resize_antialiasing.h>

#include "tests/resize/support.h"

namespace nuqi::test {
namespace {

// Enlargements, with the plain filters, and reductions to taps in all numbers from 4 to 24.
const std::vector<Ratio> reductions = {
    {{9, 8}, {23, 13}},   {{31, 6}, {23, 6}},     {{41, 21}, {19, 9}},
    {{47, 30}, {15, 10}}, {{90, 9}, {23, 9}},     {{70, 30}, {18, 9}},
    {{5, 5}, {2, 2}},     {{1400, 4}, {1030, 1}}, {{5, 4}, {6, 300}}};

TEST(ResizeAntialiasing, WeighsAllThePixelsUnderAResult) {
  const int someSides[] = {0, nuqBorderInMemoryTop | nuqBorderInMemoryLeft, nuqBorderInMemoryAll};
  const auto resizedWith = [&](const Interpolation& how, double radius, const auto& kernel) {
    const Resize resize = {how, reductions, byDistance(radius, kernel, true), 1e-6, someSides};
    return ALL_RESIZED(nuqiResizeAntialiasing, resize);
  };
  EXPECT_EQ(resizedWith({nuqInterLinear, true}, 1, [](double d) { return std::max(1 - d, 0.0); }),
            (Checksums{3523787037, 3779575099, 280966260, 1921060151, 1648311332, 2473879428,
                       3476751517, 2840818733, 733859357, 3824170027, 1688600509, 3149552968}));
  EXPECT_EQ(resizedWith({nuqInterCubic, true}, 2, catmullRom),
            (Checksums{676932958, 931142369, 3473413487, 823536213, 3121144493, 3233354741,
                       649146331, 2815922705, 721132223, 1734897262, 1844154272, 2778348850}));
  EXPECT_EQ(resizedWith({nuqInterLanczos, true, 3}, 3, [](double d) { return lanczos(3, d); }),
            (Checksums{2953638601, 2887865755, 1674569344, 265855784, 3122533788, 1091195342,
                       2107622370, 3817946424, 3970207895, 2274931270, 1179181267, 3665794214}));
}

// So many rows that any room beside them would add up.
TEST(ResizeAntialiasing, KeepsThousandsOfRowsInItsBuffer) {
  const NuqSize src = {450, 2137}, dst = {422, 3};
  SpecBuffer<> spec(src, dst, {nuqInterLinear, true});
  int32_t bytes = 0;
  ASSERT_EQ(nuqiResizeGetBufferSize_8u(spec.data(), dst, 4, &bytes), nuqOk);
  ExactBuffer buffer(bytes);
  const std::vector<uint8_t> flat(src.width * src.height * 4, 200);
  std::vector<uint8_t> results(dst.width * dst.height * 4);
  ASSERT_EQ(nuqiResizeAntialiasing_8u_C4R(flat.data(), src.width * 4, results.data(), dst.width * 4,
                                          {0, 0}, dst, nuqBorderReplicate, nullptr, spec.data(),
                                          buffer.data()),
            nuqOk);
  for (int result : results) ASSERT_NEAR(result, 200, 1);  // some are cut off
}

}  // namespace
}  // namespace nuqi::test
