/*
 * Checks the element-wise minimum and maximum of two images, written to a third image or over the
 * second one. The macros paste function names together from operation, type and layout, and
 * compare each function with std::min or std::max through the shared helpers. Since ordinary
 * values can't tell which of two equal elements was returned, a separate float test uses zeros of
 * both signs and NaNs for that.
 */
#include <nuqi/min_max_every.h>

#include <cmath>

#include "tests/support/test_image.h"

namespace nuqi::test {
namespace {

// choose is substituted as text, so std::min(a, b) deduces its type where the lambda calls it. As
// an ordinary argument, the overloaded template would need its type spelled out.
#define EXPECT_IN_PLACE(name, code, T, layout, elements, choose)             \
  expectElementsInPlace<T, T>(                                               \
      elements, [](int, T a, T b) { return choose(a, b); },                  \
      [](auto& dst, auto& src) {                                             \
        return nuqi##name##Every_##code##_##layout##IR(                      \
            src.pixels(), src.step(), dst.pixels(), dst.step(), dst.size()); \
      });
#define EXPECT_THREE_IMAGES(name, code, T, choose)                                                \
  expectElements<T, T, T>(                                                                        \
      inSingles, [](int, T a, T b) { return choose(a, b); },                                      \
      [](auto& dst, auto& src1, auto& src2) {                                                     \
        return nuqi##name##Every_##code##_C1R(src1.pixels(), src1.step(), src2.pixels(),          \
                                              src2.step(), dst.pixels(), dst.step(), dst.size()); \
      });
// The expansion relies on variables named all and inSingles in the calling test. The parentheses
// around each Elements value keep the commas between its braces from splitting the macro's
// arguments.
#define EXPECT_LAYOUTS(code, T)                                                             \
  EXPECT_IN_PLACE(Min, code, T, C1, inSingles, std::min)                                    \
  EXPECT_IN_PLACE(Max, code, T, C1, inSingles, std::max)                                    \
  EXPECT_IN_PLACE(Max, code, T, C3, (Elements{.channels = 3, .geometries = all}), std::max) \
  EXPECT_IN_PLACE(Min, code, T, C4, (Elements{.channels = 4, .geometries = all}), std::min) \
  EXPECT_IN_PLACE(                                                                          \
      Min, code, T, AC4, (Elements{.channels = 4, .processed = 3, .geometries = all}), std::min)

TEST(MinMaxEvery, ChoosesElements) {
  const std::vector<Geometry> all = topDownGeometries();
  const Elements inSingles = {.geometries = all};
  EXPECT_LAYOUTS(8u, uint8_t);
  EXPECT_LAYOUTS(16u, uint16_t);
  EXPECT_LAYOUTS(16s, int16_t);
  EXPECT_LAYOUTS(32f, float);
  EXPECT_THREE_IMAGES(Min, 8u, uint8_t, std::min);
  EXPECT_THREE_IMAGES(Max, 16u, uint16_t, std::max);
  EXPECT_THREE_IMAGES(Max, 32f, float, std::max);
}

// Equal floats and NaNs show from which image an element was taken.
TEST(MinMaxEvery, BreaksTiesByPosition) {
  const float nan = std::nanf("");
  for (const Geometry& geometry : topDownGeometries()) {
    TestImage<float> zeros(geometry, 1), others(geometry, 1), dst(geometry, 1), expected = dst;
    // Both fills repeat after two elements, so 0 meets -0 and 1 meets a NaN. Neither pair has a
    // smaller or greater side, which leaves the choice to the position alone.
    zeros.fillWith({0.0f, 1});
    others.fillWith({-0.0f, nan});
    // Whole registers take the second image's elements. The rest of a row, or of an image without
    // gaps, takes those of the first image.
    const bool isContiguous = geometry.placement == Placement::Contiguous;
    const int width = geometry.width, count = isContiguous ? width * geometry.height : width;
    expected.forEach([&](int x, int y, int c) {
      const int i = isContiguous ? y * width + x : x;
      // A row of 21 elements in an image with gaps gives 21 / 8 * 8 = 16, so x from 0 to 15 comes
      // from others and 16 to 20 from zeros. A contiguous 5 x 4 image is one run of 20 elements,
      // so the switch comes at i = 16, in the middle of its last row.
      expected.set(x, y, c, (i < count / 8 * 8 ? others : zeros).at(x, y));
    });
    ASSERT_EQ(nuqiMaxEvery_32f_C1R(zeros.pixels(), zeros.step(), others.pixels(), others.step(),
                                   dst.pixels(), dst.step(), dst.size()),
              nuqOk);
    ASSERT_SAME_IMAGE(dst, expected) << geometry;
    // In place, the image that is overwritten keeps its own elements.
    ASSERT_EQ(nuqiMinEvery_32f_C1IR(
                  zeros.pixels(), zeros.step(), others.pixels(), others.step(), others.size()),
              nuqOk);
    // The -0 was in others before the call. A clear sign bit would mean that the +0 of zeros had
    // replaced it.
    EXPECT_TRUE(std::signbit(others.at(0, 0)));
  }
}

TEST(MinMaxEvery, ChecksItsArgumentsInOrder) {
  uint8_t src[4] = {1, 2, 3, 4}, dst[4] = {};
  // Each call also breaks the rules that are checked later: null pointers come first, then the
  // size, then the steps.
  EXPECT_EQ(nuqiMinEvery_8u_C1IR(src, 0, nullptr, 0, {0, 1}), nuqErrNullPointer);
  EXPECT_EQ(nuqiMinEvery_8u_C1IR(src, 0, dst, 0, {0, 1}), nuqErrSize);
  EXPECT_EQ(nuqiMinEvery_8u_C1IR(src, 1, dst, 0, {1, 1}), nuqErrStep);
  EXPECT_EQ(nuqiMaxEvery_8u_C1R(src, 1, src, 1, dst, -1, {1, 0}), nuqErrSize);
  EXPECT_EQ(nuqiMaxEvery_8u_C1R(src, 1, src, 1, dst, -1, {1, 1}), nuqErrStep);
  EXPECT_EQ(dst[0], 0);
}

}  // namespace
}  // namespace nuqi::test
