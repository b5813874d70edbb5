/*
 * Compares mirrored images with an expectation that maps every destination position back to the
 * source position it must come from. Horizontal, vertical and double mirroring share a helper that
 * runs the copying and the in-place function on equal sources. The two diagonals use another
 * helper, whose source has width and height exchanged. The last test fixes which error is reported
 * if several arguments are wrong.
 */
#include <nuqi/mirror.h>

#include "tests/support/test_image.h"

namespace nuqi::test {
namespace {

const std::vector<int> widths = {
    1, 2, 3, 5, 15, 16, 17, 31, 32, 33, 34, 35, 63, 64, 65, 66, 100, 131, 513};

template <typename T, typename Copying, typename InPlace>
void expectMirrored(const char* name, int channels, int processed, Copying copying,
                    InPlace inPlace) {
  // Each geometry is taken by value because its height is replaced below.
  for (Geometry geometry : geometriesFor(channels, processed, geometries(widths))) {
    // One row has no partner, two rows form a pair, and three leave a middle row that is its own
    // partner, which matters in place.
    for (int height : {1, 2, 3}) {
      geometry.height = height;
      for (NuqAxis axis : {nuqAxisHorizontal, nuqAxisVertical, nuqAxisBoth}) {
        const TestImage<T> src(geometry, channels);
        // The in-place function works on a copy of src. Channels that aren't processed must
        // therefore keep the values of src there, but those of dst in the copying case.
        TestImage<T> dst(geometry, channels), expected = dst, image = src, expectedInPlace = src;
        expected.forEach(
            [&](int x, int y, int c) {
              // The horizontal axis reverses only the order of rows, the vertical one only that of
              // columns, and nuqAxisBoth fails both comparisons and so reverses both. With width 5
              // and the vertical axis, x = 0 comes from 4.
              const int fromX = axis == nuqAxisHorizontal ? x : geometry.width - 1 - x;
              const int fromY = axis == nuqAxisVertical ? y : height - 1 - y;
              expected.set(x, y, c, src.at(fromX, fromY, c));
              expectedInPlace.set(x, y, c, src.at(fromX, fromY, c));
            },
            processed);
        ASSERT_EQ(
            copying(src.pixels(), src.step(), dst.pixels(), dst.step(), dst.size(), axis), nuqOk);
        ASSERT_SAME_IMAGE(dst, expected) << name << ", axis " << axis << ", " << geometry;
        ASSERT_EQ(inPlace(image.pixels(), image.step(), image.size(), axis), nuqOk);
        ASSERT_SAME_IMAGE(image, expectedInPlace)
            << name << " in place, axis " << axis << ", " << geometry;
      }
    }
  }
}

// The layout is used both as text, to build the function names, and as an object that holds the
// numbers of channels.
#define MIRRORED(T, type, layout)                                         \
  expectMirrored<T>(#type " " #layout, layout.channels, layout.processed, \
                    nuqiMirror_##type##_##layout##R, nuqiMirror_##type##_##layout##IR);
#define TYPE(T, type)   \
  MIRRORED(T, type, C1) \
  MIRRORED(T, type, C3) \
  MIRRORED(T, type, C4) \
  MIRRORED(T, type, AC4)

TEST(Mirror, ReversesRowsAndColumns) {
  TYPE(uint8_t, 8u);
  TYPE(uint16_t, 16u);
  TYPE(float, 32f);
}

template <typename T, typename Mirror>
void expectDiagonal(Mirror mirror) {
  for (int width : {1, 15, 16, 17, 64, 65, 130}) {
    for (int height : {1, 7, 16, 65}) {
      for (NuqAxis axis : {nuqAxisMainDiagonal, nuqAxisAntiDiagonal}) {
        // Rows become columns, so the source is as wide as the destination is high.
        const TestImage<T> src({height, width, Placement::EndsAtGuard}, 1);
        TestImage<T> dst({width, height, Placement::EndsAtGuard}, 1), expected = dst;
        expected.forEach([&](int x, int y, int) {
          const bool isMain = axis == nuqAxisMainDiagonal;
          // For the antidiagonal both coordinates are also reversed. In a destination of 15 x 7
          // pixels, (0, 0) comes from (6, 14), the last pixel of the source.
          expected.set(x, y, 0, src.at(isMain ? y : height - 1 - y, isMain ? x : width - 1 - x));
        });
        ASSERT_EQ(
            mirror(src.pixels(), src.step(), dst.pixels(), dst.step(), dst.size(), axis), nuqOk);
        ASSERT_SAME_IMAGE(dst, expected) << width << " x " << height << ", axis " << axis;
      }
    }
  }
}

TEST(Mirror, MirrorsAboutDiagonals) {
  expectDiagonal<uint8_t>(nuqiMirror_8u_C1R);
  expectDiagonal<int16_t>(nuqiMirror_16s_C1R);
  expectDiagonal<float>(nuqiMirror_32f_C1R);
}

// Each call is wrong in more than one way where possible. The expected order is pointers, steps,
// size and then axis.
TEST(Mirror, ChecksItsArgumentsInOrder) {
  uint8_t a[64] = {}, b[64] = {};
  auto* const wide = reinterpret_cast<uint16_t*>(a);
  auto* const other = reinterpret_cast<uint16_t*>(b);
  EXPECT_EQ(nuqiMirror_8u_C1R(a, 4, nullptr, 4, {0, 0}, 9), nuqErrNullPointer);
  EXPECT_EQ(nuqiMirror_8u_C1R(a, 4, b, 4, {0, 1}, 9), nuqErrSize);
  EXPECT_EQ(nuqiMirror_8u_C1R(a, 4, b, 4, {1, 1}, -1), nuqErrMirrorAxis);
  // Diagonals are rejected for three channels here and for the in-place function in the next call.
  EXPECT_EQ(nuqiMirror_8u_C3R(a, 4, b, 4, {1, 1}, nuqAxisMainDiagonal), nuqErrMirrorAxis);
  EXPECT_EQ(nuqiMirror_8u_C1IR(a, 4, {1, 1}, nuqAxisMainDiagonal), nuqErrMirrorAxis);
  EXPECT_EQ(nuqiMirror_16u_C1R(wide, 3, nullptr, 4, {0, 5}, 3), nuqErrNullPointer);
  // A step of 3 bytes isn't a multiple of the 2-byte element.
  EXPECT_EQ(nuqiMirror_16u_C1R(wide, 3, other, 4, {0, 5}, 3), nuqErrStep);
  EXPECT_EQ(nuqiMirror_16u_C1R(wide, 4, other, 3, {0, 5}, 3), nuqErrStep);
  EXPECT_EQ(nuqiMirror_16u_C1R(wide, 4, other, 4, {0, 5}, 3), nuqErrSize);
  EXPECT_EQ(nuqiMirror_16u_C1R(wide, 4, wide, 4, {2, 2}, 3), nuqErrNotSupported);
  // The images share a single byte: the second source row is a[8] and a[9], and the destination
  // starts at a[9].
  EXPECT_EQ(nuqiMirror_8u_C1R(a, 8, a + 9, 8, {2, 2}, 4), nuqErrNotSupported);
  // Equal pointers and steps mean in place.
  a[0] = 1;
  EXPECT_EQ(nuqiMirror_8u_C1R(a, 2, a, 2, {2, 1}, nuqAxisVertical), nuqOk);
  // The row was 1, 0 before the call.
  EXPECT_EQ(a[1], 1);
}

}  // namespace
}  // namespace nuqi::test
