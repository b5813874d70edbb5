/*
 * Checks antialiased resizing with linear, cubic and Lanczos kernels in three ways: against
 * references computed from the kernels, on flat images that must come out unchanged, and on a
 * source with thousands of rows. One list of size pairs feeds the first two tests, and the second
 * adds some extreme pairs. The direct calls follow a fixed order: a spec is built for both sizes,
 * the size of the work buffer is read from that spec, and then the resize runs with the two.
 */
#include <nuqi/resize_antialiasing.h>

#include "tests/resize/support.h"

namespace nuqi::test {
namespace {

// Enlargements, which use the plain filters, and reductions with all numbers of taps from 4 to 24.
const std::vector<Ratio> reductions = {
    {{9, 8}, {23, 13}},   {{31, 6}, {23, 6}},     {{41, 21}, {19, 9}},
    {{47, 30}, {15, 10}}, {{90, 9}, {23, 9}},     {{70, 30}, {18, 9}},
    {{5, 5}, {2, 2}},     {{1400, 4}, {1030, 1}}, {{5, 4}, {6, 300}}};

TEST(ResizeAntialiasing, FiltersAllPixelsUnderAResult) {
  const int someSides[] = {0, nuqBorderInMemoryTop | nuqBorderInMemoryLeft, nuqBorderInMemoryAll};
  const auto resizedWith = [&](const Interpolation& how, double radius, const auto& kernel) {
    const Resize resize = {how, reductions, byDistance(radius, kernel, true), 1e-6, someSides};
    return ALL_RESIZED(nuqiResizeAntialiasing, resize);
  };
  // The triangle reaches 0 at distance 1, the radius passed along with it, and the maximum keeps
  // it from going negative farther out.
  EXPECT_EQ(
      resizedWith({nuqInterLinear, true}, 1, [](double d) { return std::max(1 - d, 0.0); }),
      (ChecksumsOfAll{3186161025, 2683069385, 2949106815, 2483966091, 3733954515, 515169768,
                      2517391815, 2338797502, 2144488228, 3824170027, 1688600509, 3149552968}));
  EXPECT_EQ(
      resizedWith({nuqInterCubic, true}, 2, catmullRom),
      (ChecksumsOfAll{676932958, 931142369, 3473413487, 158088513, 2120199799, 1269420132,
                      1539180075, 2920535032, 2173933083, 1734897262, 1844154272, 2778348850}));
  // The three lobes appear in the filter, in the radius and in the kernel. They have to change
  // together, or the reference describes another filter.
  EXPECT_EQ(resizedWith({nuqInterLanczos, true, 3}, 3, [](double d) { return lanczos(3, d); }),
            (ChecksumsOfAll{2953638601, 2887865755, 1674569344, 2036430532, 1729730913, 2869278009,
                            2751765746, 5785294, 1134304530, 2274931270, 1179181267, 3665794214}));
}

// Rounding errors in the sum of the weights must not show, although results near the edges are
// truncated.
template <typename T>
void expectSameColour(const Interpolation& how, const Ratio& ratio, const std::array<T, 4>& colour,
                      std::initializer_list<decltype(Form<T>::plain)> forms) {
  const auto [src, dst] = ratio;
  SpecBuffer<> spec(src, dst, how);
  // The forms must be listed in the order of one, three and four channels, because the channel
  // count isn't taken from the function but advances with the loop.
  for (int channels = 1; const auto resize : forms) {
    std::vector<T> source(src.width * src.height * channels);
    // The expected image starts as a copy of zeros and is filled below, while the results stay
    // zero. As no colour in use contains a 0, a resize that writes nothing fails.
    std::vector<T> results(dst.width * dst.height * channels), expected = results;
    for (std::vector<T>* image : {&source, &expected}) {
      // With one channel only the first entry of the colour is used, with three the fourth is left
      // out.
      for (size_t i = 0; i < image->size(); ++i) (*image)[i] = colour[i % channels];
    }
    int32_t bytes = 0;
    // The same spec and this 8u query serve the 16-bit forms too.
    ASSERT_EQ(nuqiResizeGetBufferSize_8u(spec.data(), dst, channels, &bytes), nuqOk);
    ExactBuffer buffer(bytes);
    const int pixel = channels * static_cast<int>(sizeof(T));
    ASSERT_EQ(resize(source.data(), src.width * pixel, results.data(), dst.width * pixel, {0, 0},
                     dst, nuqBorderReplicate, nullptr, spec.data(), buffer.data()),
              nuqOk);
    EXPECT_EQ(results, expected) << how << ", " << src.width << " x " << src.height << " to "
                                 << dst.width << " x " << dst.height;
    channels = channels == 1 ? 3 : 4;
  }
}

TEST(ResizeAntialiasing, KeepsFlatImagesFlat) {
  std::vector<Ratio> ratios = reductions;
  // From 4087 columns to 1, a single sum runs over thousands of weights, so that rounding errors
  // have room to add up.
  ratios.insert(ratios.end(), {{{5, 5}, {3, 3}}, {{4087, 7}, {1, 3}}, {{7, 3000}, {6, 8}}});
  // The third filter differs from the second in its cubic parameters 1 and 0, which give a
  // smoothing spline.
  for (const Interpolation& how :
       {Interpolation{nuqInterLinear, true},
        {nuqInterCubic, true},
        {nuqInterCubic, true, 0, 1, 0},
        {nuqInterLanczos, true, 2},
        {nuqInterLanczos, true, 3}}) {
    for (const Ratio& ratio : ratios) {
      expectSameColour<uint8_t>(how, ratio, {255, 254, 127, 1},
                                {nuqiResizeAntialiasing_8u_C1R, nuqiResizeAntialiasing_8u_C3R,
                                 nuqiResizeAntialiasing_8u_C4R});
      expectSameColour<uint16_t>(how, ratio, {65534, 65535, 32767, 1},
                                 {nuqiResizeAntialiasing_16u_C1R, nuqiResizeAntialiasing_16u_C3R,
                                  nuqiResizeAntialiasing_16u_C4R});
      // The single-channel form gets -7: a sum that is slightly too small in magnitude would be
      // truncated to -6.
      expectSameColour<int16_t>(how, ratio, {-7, 32767, -32768, 1},
                                {nuqiResizeAntialiasing_16s_C1R, nuqiResizeAntialiasing_16s_C3R,
                                 nuqiResizeAntialiasing_16s_C4R});
    }
  }
}

// So many rows that any padding between them would exceed the buffer.
TEST(ResizeAntialiasing, KeepsThousandsOfRowsInItsBuffer) {
  // The height shrinks by 2137 / 3, about 712, and the stretched linear filter reaches that far to
  // both sides, so a result spans about 1425 rows.
  const NuqSize src = {450, 2137}, dst = {422, 3};
  SpecBuffer<> spec(src, dst, {nuqInterLinear, true});
  int32_t bytes = 0;
  ASSERT_EQ(nuqiResizeGetBufferSize_8u(spec.data(), dst, 4, &bytes), nuqOk);
  ExactBuffer buffer(bytes);
  const std::vector<uint8_t> flat(src.width * src.height * 4, 200);
  std::vector<uint8_t> results(dst.width * dst.height * 4);
  ASSERT_EQ(nuqiResizeAntialiasing_8u_C4R(
                flat.data(), src.width * 4, results.data(), dst.width * 4, {0, 0}, dst,
                nuqBorderReplicate, nullptr, spec.data(), buffer.data()),
            nuqOk);
  for (int result : results) ASSERT_EQ(result, 200);
}

}  // namespace
}  // namespace nuqi::test
