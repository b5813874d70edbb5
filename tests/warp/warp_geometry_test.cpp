/*
 * Checks how rectangles become quadrangles and bounding boxes, how a transform is found for a
 * wanted quadrangle, which source area a tile needs, and how rotations are built. Some tests go
 * there and back, some compare with coordinates worked out by hand, and one takes a checksum over
 * many results. Rectangles are measured between the centres of their outer pixels, so a width of 4
 * spans 3 units, and the expected vertices rest on that.
 */
#include <gtest/gtest.h>
#include <nuqi/warp_geometry.h>

#include <cmath>
#include <limits>

#include "tests/support/checksum.h"

namespace nuqi::test {
namespace {

void expectQuad(const NuqQuad found, const NuqQuad wanted) {
  for (int i = 0; i < 4; ++i) {
    EXPECT_DOUBLE_EQ(found[i][0], wanted[i][0]) << i;
    EXPECT_DOUBLE_EQ(found[i][1], wanted[i][1]) << i;
  }
}

const NuqAffineCoeffs identity = {{1, 0, 0}, {0, 1, 0}};
const NuqRect rect = {2, 3, 4, 5};

TEST(WarpGeometry, MapsTheCentresOfCornerPixels) {
  const NuqQuad corners = {{2, 3}, {5, 3}, {5, 7}, {2, 7}};
  NuqQuad quad;
  EXPECT_EQ(nuqiGetAffineQuad(rect, quad, identity), nuqOk);
  expectQuad(quad, corners);
  // The rows hold the factors of xy, x, y and 1 in this order, so the identity has its ones in the
  // second and the third place.
  EXPECT_EQ(nuqiGetBilinearQuad(rect, quad, (const NuqBilinearCoeffs){{0, 1, 0, 0}, {0, 0, 1, 0}}),
            nuqOk);
  expectQuad(quad, corners);
  EXPECT_EQ(nuqiGetPerspectiveQuad(
                rect, quad, (const NuqPerspectiveCoeffs){{1, 0, 0}, {0, 1, 0}, {0, 0, 1}}),
            nuqOk);
  expectQuad(quad, corners);

  // The quadrangle crosses itself. It is stored in spite of the error, and so is its bounding box.
  const NuqBilinearCoeffs crossing = {{1, -5, 0, 0}, {0, 0, 1, 0}};
  // x becomes xy - 5x and y stays. Corner (10, 0) goes to -50 and (10, 10) to 100 - 50 = 50, so
  // the top and bottom edges run in opposite directions.
  EXPECT_EQ(nuqiGetBilinearQuad({0, 0, 11, 11}, quad, crossing), nuqErrCoefficients);
  expectQuad(quad, (const NuqQuad){{0, 0}, {-50, 0}, {50, 10}, {0, 10}});
  double bound[2][2];
  EXPECT_EQ(nuqiGetBilinearBound({0, 0, 11, 11}, bound, crossing), nuqErrCoefficients);
  EXPECT_EQ(bound[0][0], -50);
  EXPECT_EQ(bound[1][0], 50);
  EXPECT_EQ(nuqiGetAffineBound({-1, 0, 5, 5}, bound, identity), nuqErrSize);
}

// Finds the transform for a quadrangle, then the quadrangle for the transform: the vertices must be
// the same.
TEST(WarpGeometry, FindsTransforms) {
  const NuqRect source = {1, 2, 11, 6};
  const NuqQuad quad = {{0, 1}, {20, 0}, {18, 9}, {2, 8}},
                parallelogram = {{0, 1}, {20, 0}, {25, 9}, {5, 10}};
  NuqQuad found;
  NuqAffineCoeffs affine;
  // In a parallelogram both pairs of opposite vertices have the same sum. Here (0, 1) + (18, 9) is
  // (18, 10), but (20, 0) + (2, 8) is (22, 8). That is a warning, not an error.
  EXPECT_EQ(nuqiGetAffineTransform(source, quad, affine), nuqWarnNotParallelogram);
  EXPECT_EQ(nuqiGetAffineTransform(source, parallelogram, affine), nuqOk);
  EXPECT_EQ(nuqiGetAffineQuad(source, found, affine), nuqOk);
  const auto expectNear = [&](const NuqQuad wanted) {
    for (int i = 0; i < 8; ++i) EXPECT_NEAR(found[i / 2][i % 2], wanted[i / 2][i % 2], 1e-12) << i;
  };
  expectNear(parallelogram);
  NuqBilinearCoeffs bilinear;
  EXPECT_EQ(nuqiGetBilinearTransform(source, quad, bilinear), nuqOk);
  EXPECT_EQ(nuqiGetBilinearQuad(source, found, bilinear), nuqOk);
  expectNear(quad);
  EXPECT_EQ(nuqiGetBilinearTransform({0, 0, 11, 6}, quad, bilinear), nuqOk);
  // The constant term has to be a negative zero. It compares equal to 0, so only signbit tells the
  // two apart.
  EXPECT_TRUE(bilinear[0][3] == 0 && std::signbit(bilinear[0][3]));
  NuqPerspectiveCoeffs perspective;
  EXPECT_EQ(nuqiGetPerspectiveTransform(source, quad, perspective), nuqOk);
  EXPECT_EQ(nuqiGetPerspectiveQuad(source, found, perspective), nuqOk);
  expectNear(quad);

  const NuqQuad crossed = {{0, 0}, {10, 10}, {10, 0}, {0, 10}};
  EXPECT_EQ(nuqiGetPerspectiveTransform(source, crossed, perspective), nuqErrQuad);
  EXPECT_EQ(nuqiGetBilinearTransform({0, 0, 1, 5}, quad, bilinear), nuqErrRectangle);
}

// These vertices and coefficients decide which pixels a warp draws.
TEST(WarpGeometry, LastBitsAreUnchanged) {
  Checksum checksum;
  const auto add = [&](const auto& rows) {
    for (const auto& row : rows) {
      for (double value : row) checksum.add(value);
    }
  };
  for (int i = 0; i < 20; ++i) {
    const NuqRect source = {i, 7 + i % 3, 11 + 3 * i, 6 + i};
    const double shift = 0.1 * i;
    const NuqQuad quad = {{0.1, 1.3}, {20.7, shift}, {18.3 + shift, 9.1}, {2.9, 8.7}};
    NuqQuad found;
    NuqAffineCoeffs affine;
    nuqiGetAffineTransform(source, quad, affine);
    add(affine);
    nuqiGetAffineQuad(source, found, affine);
    add(found);
    NuqBilinearCoeffs bilinear;
    nuqiGetBilinearTransform(source, quad, bilinear);
    add(bilinear);
    nuqiGetBilinearQuad(source, found, bilinear);
    add(found);
    NuqPerspectiveCoeffs perspective;
    nuqiGetPerspectiveTransform(source, quad, perspective);
    add(perspective);
    nuqiGetPerspectiveQuad(source, found, perspective);
    add(found);
  }
  // Each round adds 6 + 8 + 8 + 8 + 9 + 8 = 47 numbers, 940 in all. The constant belongs to just
  // these, so a change to the loop or its inputs needs a new one.
  EXPECT_EQ(checksum.value(), 978787936);
}

TEST(WarpGeometry, FindsTheSourceOfATile) {
  // The tile's area gets one more pixel on each side, is cut to the source and is at least 4 wide
  // and high. Columns 10 to 14 become 9 to 15, which is 7. A single pixel at 50 would give 3, so
  // the area starts at 48. The tile at 500 lies past the source and gets its last columns, 96 to
  // 99.
  const struct {
    NuqPoint offset;
    NuqSize size;
    NuqRect wanted;
  } cases[] = {{{10, 20}, {5, 5}, {9, 19, 7, 7}},
               {{0, 0}, {1, 1}, {0, 0, 4, 4}},
               {{50, 50}, {1, 1}, {48, 48, 4, 4}},
               {{500, 0}, {5, 5}, {96, 0, 4, 6}}};
  for (const auto& [offset, size, wanted] : cases) {
    NuqRect found = {};
    EXPECT_EQ(
        nuqiGetAffineSrcRoi({100, 100}, identity, nuqWarpBackward, offset, size, &found), nuqOk);
    EXPECT_EQ(found.x, wanted.x);
    EXPECT_EQ(found.y, wanted.y);
    EXPECT_EQ(found.width, wanted.width);
    EXPECT_EQ(found.height, wanted.height);
  }
  NuqRect found;
  const auto status = [&](NuqSize source, int direction, NuqPoint offset, NuqSize size) {
    return nuqiGetAffineSrcRoi(source, identity, direction, offset, size, &found);
  };
  EXPECT_EQ(status({100, 100}, 1, {0, 0}, {0x2000000, 1}), nuqErrSizeOverflow);
  EXPECT_EQ(status({100, 100}, 2, {0, 0}, {1, 1}), nuqErrWarpDirection);
  EXPECT_EQ(status({100, 100}, 1, {-1, 0}, {1, 1}), nuqErrOutOfRange);
  EXPECT_EQ(status({0, 100}, 1, {0, 0}, {1, 1}), nuqErrSize);
}

TEST(WarpGeometry, Rotates) {
  NuqAffineCoeffs c;
  for (double angle : {90.0, -270.0, 450.0}) {
    EXPECT_EQ(nuqiGetRotateTransform(angle, 5, 6, c), nuqOk);
    // This is an exact comparison, also for -270 and 450 degrees. The cosine of a right angle
    // rounded to a double is about 6e-17, so quarter turns need whole numbers of their own.
    EXPECT_EQ(c[0][0], 0);
    EXPECT_EQ(c[0][1], 1);
    EXPECT_EQ(c[0][2], 5);
    EXPECT_EQ(c[1][0], -1);
    EXPECT_EQ(c[1][2], 6);
  }
  // A rotation about a point leaves that point where it is.
  double x = 0, y = 0;
  EXPECT_EQ(nuqiGetRotateShift(10, 20, 33, &x, &y), nuqOk);
  EXPECT_EQ(nuqiGetRotateTransform(33, x, y, c), nuqOk);
  EXPECT_NEAR(c[0][0] * 10 + c[0][1] * 20 + c[0][2], 10, 1e-13);
  EXPECT_NEAR(c[1][0] * 10 + c[1][1] * 20 + c[1][2], 20, 1e-13);
  // The pointer is null as well, but the angle's error is the one expected, so the angle has to be
  // tested first.
  EXPECT_EQ(nuqiGetRotateTransform(std::numeric_limits<double>::infinity(), 0, 0, nullptr),
            nuqErrOutOfRange);
}

}  // namespace
}  // namespace nuqi::test
