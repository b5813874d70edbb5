// Callers that allocate memory once and reuse it for smaller images, or that ignore warnings.
#include <nuqr.h>

#include "tests/resize/support.h"

namespace nuqi::test {
namespace {

// Calls resize(pixels, results) with a grey image, and expects a grey result.
template <typename Resize>
void expectGrey(const Ratio& ratio, Resize resize) {
  // Rows have no padding, so callers pass the widths as steps. A constant 200 makes the expected
  // result independent of the interpolation: weights that add up to 1 give 200 again, with
  // replicated borders too.
  const std::vector<uint8_t> pixels(ratio.src.width * ratio.src.height, 200);
  // Starts as zeros, so a pixel that resize leaves unwritten fails the comparison with 200.
  std::vector<uint8_t> results(ratio.dst.width * ratio.dst.height);
  EXPECT_EQ(resize(pixels.data(), results.data()), nuqOk);
  EXPECT_EQ(results, std::vector<uint8_t>(results.size(), 200));
}

// A viewer, for example, allocates memory for the full size and rebuilds its spec there when it
// zooms out.
TEST(ResizeMemory, ServesSmallerImages) {
  const NuqSize full = {97, 80};
  // No side exceeds that of full, which is what allows reuse of its memory. The ratios go from
  // hardly reduced, such as 97 to 96, to strongly reduced, such as 9 to 1.
  const Ratio smaller[] = {
      {full, {96, 79}}, {full, {48, 39}}, {{60, 33}, {59, 32}}, {{9, 80}, {1, 40}}};
  const struct {
    Interpolation how;
    Form<uint8_t> form;
  } ways[] = {
#define WAY(name, ...) \
  {{__VA_ARGS__}, formOf<uint8_t, nuqiResize##name##_8u_C1R, nuqiResize##name##_8u_C1R_L>()}
      WAY(Nearest, nuqInterNearest),
      WAY(Linear, nuqInterLinear),
      WAY(Cubic, nuqInterCubic),
      WAY(Lanczos, nuqInterLanczos, false, 3),
      WAY(Super, nuqInterSuper),
      WAY(Antialiasing, nuqInterLinear, true),
      WAY(Antialiasing, nuqInterCubic, true),
      WAY(Antialiasing, nuqInterLanczos, true, 3),
#undef WAY
  };
  for (const auto& way : ways) {
    // Stands outside the inner loop, so each build overwrites the spec of the ratio before it in
    // the same memory.
    SpecBuffer<> memory(full, full, way.how);
    for (const Ratio& ratio : smaller) {
      memory.build(ratio.src, ratio.dst);
      int32_t bytes = 0;
      // Reads the spec, so it has to follow build for the same ratio.
      ASSERT_EQ(nuqiResizeGetBufferSize_8u(memory.data(), ratio.dst, 1, &bytes), nuqOk);
      ExactBuffer buffer(bytes);
      expectGrey(ratio, [&](const uint8_t* pixels, uint8_t* results) {
        return way.form.plain(pixels, ratio.src.width, results, ratio.dst.width, {0, 0}, ratio.dst,
                              nuqBorderReplicate, nullptr, memory.data(), buffer.data());
      });
    }
  }
}

TEST(ResizeMemory, OfTheFilterResizeServesSmallerImages) {
  const NuqSize low = {260, 8};
  int32_t bytes = 0;
  ASSERT_EQ(nuqiResizeFilterGetSize_8u_C1R(low, low, nuqResizeFilterHann, &bytes), nuqOk);
  ExactBuffer memory(bytes);
  void* const spec = memory.data();
  // Neither images nor results exceed 260 x 8, the size that the memory was requested for.
  for (const Ratio& ratio : {Ratio{low, {259, 7}}, {low, {1, 8}}, {{200, 8}, {199, 1}}}) {
    // Init isn't told how many bytes there are, so the caller has to keep to the sizes and the
    // filter of the query above.
    ASSERT_EQ(nuqiResizeFilterInit_8u_C1R(spec, ratio.src, ratio.dst, nuqResizeFilterHann), nuqOk);
    expectGrey(ratio, [&](const uint8_t* pixels, uint8_t* results) {
      return nuqiResizeFilter_8u_C1R(
          pixels, ratio.src.width, ratio.src, results, ratio.dst.width, ratio.dst, spec);
    });
  }
}

TEST(ResizeMemory, HasSizeZeroIfThereIsNothingToDo) {
  const NuqSize some = {9, 9}, none = {9, 0};
  const NuqSizeL someL = {9, 9}, noneL = {9, 0};
  const char spec[1] = {};  // never read
  // The 7s differ from the expected 0, so a query that returns without writing its result is
  // noticed.
  int32_t sizes[9] = {7, 7, 7, 7, 7, 7, 7, 7, 7};
  int64_t sizesL[3] = {7, 7, 7};
  NuqCuboid cuboid = {7, 7, 7, 7, 7, 7};
  // Each call writes to elements of its own, and all calls are done before the first status is
  // checked.
  for (NuqStatus status :
       {nuqiResizeGetSize_8u(some, none, nuqInterLinear, 0, &sizes[0], &sizes[1]),
        nuqiResizeGetBufferSize_8u(spec, none, 1, &sizes[2]),
        nuqiResizeYUV420GetSize(none, some, nuqInterSuper, 0, &sizes[3], &sizes[4]),
        nuqiResizeYUV420GetBufferSize(spec, none, &sizes[5]),
        nuqiResizeYUV422GetSize(some, none, nuqInterLinear, 0, &sizes[6], &sizes[7]),
        nuqiResizeYUV422GetBufSize(spec, none, &sizes[8]),
        nuqiResizeGetSize_L(&noneL, &someL, nuqDataType8u, 2, 0, &sizesL[0], &sizesL[1]),
        nuqiResizeGetBufferSize_L(spec, &noneL, 1, &sizesL[2]),
        nuqrGetResizeCuboid({0, 0, 0, 4, 4, 4}, &cuboid, 1, 1, 1, 0, 0, -4, nuqInterLinear)}) {
    EXPECT_EQ(status, nuqWarnNoOperation);
  }
  for (int64_t size : sizes) EXPECT_EQ(size, 0);
  for (int64_t size : sizesL) EXPECT_EQ(size, 0);
  // The volume is 4 deep and shifted by -4, so it ends at 0 and nothing of it remains.
  for (int side : {cuboid.x, cuboid.width, cuboid.height, cuboid.depth}) EXPECT_EQ(side, 0);
}

}  // namespace
}  // namespace nuqi::test
