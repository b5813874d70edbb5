/*
 * Exercises the calls around an affine warp and the statuses they return, then the edges and
 * borders of what is drawn. The calls build on each other: a size query tells how much memory the
 * spec and the init buffer need, an init function fills the spec, a second query derives the work
 * buffer from that spec, and the warp draws one tile with both. Tests either follow this path with
 * buffers of the reported sizes or break it in one place and expect a certain status. They share
 * nothing but constants.
 */
#include <gtest/gtest.h>
#include <nuqi.h>

#include <array>
#include <cmath>
#include <limits>
#include <vector>

#include "tests/support/checksum.h"
#include "tests/support/exact_buffer.h"
#include "warp/spec.h"

namespace nuqi::test {
namespace {

constexpr double infinity = std::numeric_limits<double>::infinity();

// Wraps the coefficients because an array can't be initialized from another one, while a struct
// can. This lets the tables below use identity by name.
struct Matrix {
  NuqAffineCoeffs c;
};
const Matrix identity = {{{1, 0, 0}, {0, 1, 0}}};
const NuqSize src = {100, 80}, dst = {60, 60};

// Sizes are reported with a warning, too, since the next transform may show the source again.
TEST(WarpAffineGetSize, WarnsIfTheSourceMissesTheDestination) {
  // The size query has to return status and the init function initStatus. They differ only for
  // 60.5: two extra columns left of the source begin at 58.5, before the last destination column
  // 59, but the source itself begins after it. For 61.5, the extra columns begin at 59.5 and miss
  // the destination as well.
  const struct {
    double x;
    NuqInterpolation interpolation;
    NuqBorderType border;
    NuqStatus status, initStatus;
  } cases[] = {
      {0, nuqInterNearest, 7, nuqOk, nuqOk},
      {200, nuqInterNearest, 7, nuqWarnQuadOutside, nuqWarnQuadOutside},
      {200, nuqInterNearest, 0x17, nuqOk, nuqOk},
      {200.5, nuqInterNearest, 7, nuqWarnQuadOutside, nuqWarnQuadOutside},
      {200.5, nuqInterNearest, nuqBorderReplicate, nuqOk, nuqOk},
      // With pixels in memory, the size query takes two more pixels on each side into account than
      // the cubic draws.
      {60.5, nuqInterCubic, 0x17, nuqOk, nuqWarnQuadOutside},
      {61.5, nuqInterCubic, 0x17, nuqWarnQuadOutside, nuqWarnQuadOutside},
  };
  for (const auto& test : cases) {
    const NuqAffineCoeffs moved = {{1, 0, test.x}, {0, 1, 0}};
    int32_t specSize = 0, initBufferSize = 0;
    EXPECT_EQ(nuqiWarpAffineGetSize(src, dst, nuqDataType8u, moved, test.interpolation,
                                    nuqWarpForward, test.border, &specSize, &initBufferSize),
              test.status)
        << test.x;
    // The sizes are used after a warning, too, so the query must have stored them in that case.
    ExactBuffer spec(specSize), initBuffer(initBufferSize);
    // Only the cubic needs the init buffer. The init function for nearest neighbours has no such
    // parameter.
    EXPECT_EQ(
        test.interpolation == nuqInterCubic
            ? nuqiWarpAffineCubicInit(src, dst, nuqDataType8u, moved, nuqWarpForward, 1, 0, 0.5,
                                      test.border, nullptr, 0, spec.data(), initBuffer.data())
            : nuqiWarpAffineNearestInit(src, dst, nuqDataType8u, moved, nuqWarpForward, 1,
                                        test.border, nullptr, 0, spec.data()),
        test.initStatus)
        << test.x;
  }
}

// Through rounding errors, the image of a larger part of the source covers fewer rows than that of
// a smaller one.
TEST(WarpAffineInit, StaysInItsMemoryWithNearlySingularMatrices) {
  // The determinant of the first matrix is -3.2e-8, so its inverse contains 1e8 / -3.2e-8, about
  // -3.1e15. Doubles of that size are 0.5 apart, which is enough to move the computed outline of
  // the source by a row.
  const struct {
    NuqSize src, dst;
    NuqBorderType border;
    Matrix matrix;
  } cases[] = {
      {{20, 20}, {15, 16}, 0x17, {{{1e8, -1, 0}, {-3.2e-8, 0, 1}}}},
      {{23, 23},
       {16, 17},
       0x27,
       {{{3.2433330387853907, 2.4714686090415241, 0},
         {-2.6876723747609666e-16, -8.5674739744054145e-18, 1.0988225149569362e-13}}}},
      {{33, 5},
       {2, 38},
       0x17,
       {{{36240506.90660914, 0.46365317135159312, -10.834303596147373},
         {0, -4.14267258863783e-17, 1.1342406455186703e-10}}}},
  };
  for (const auto& test : cases) {
    int32_t specSize = 0, initBufferSize = 0;
    // The init function below gets no more memory than this call reports for the same arguments,
    // so both have to arrive at compatible extents in spite of the rounding errors.
    ASSERT_EQ(nuqiWarpAffineGetSize(test.src, test.dst, nuqDataType8u, test.matrix.c, nuqInterCubic,
                                    nuqWarpBackward, test.border, &specSize, &initBufferSize),
              nuqOk);
    ExactBuffer spec(specSize), initBuffer(initBufferSize);
    EXPECT_EQ(
        nuqiWarpAffineCubicInit(test.src, test.dst, nuqDataType8u, test.matrix.c, nuqWarpBackward,
                                1, 0, 0.5, test.border, nullptr, 0, spec.data(), initBuffer.data()),
        nuqOk);
  }
}

TEST(WarpAffineInit, RejectsInvalidArguments) {
  // The first row is valid. Rows with two bad arguments settle which one is reported: the size
  // comes before the data type, the data type before the direction, and the coefficients before
  // the channel count. For instance, type 2 with direction 5 yields nuqErrDataType, while type 1
  // with direction 5 yields nuqErrWarpDirection. The factor 1e-9 is not zero, but the determinant
  // is just 1e-18.
  const struct {
    Matrix matrix;
    NuqSize src, dst;
    int32_t type, direction, channels, border, smoothEdge;
    NuqStatus status;
  } cases[] = {
      {identity, src, dst, 1, 0, 1, 7, 1, nuqOk},
      {identity, src, dst, 1, 0, 1, 3, 0, nuqErrBorderType},
      {identity, src, dst, 1, 0, 1, 0x107, 0, nuqErrBorderType},
      {identity, {0, 80}, dst, 2, 0, 1, 7, 0, nuqErrSize},
      {identity, src, dst, 2, 5, 1, 7, 0, nuqErrDataType},
      {identity, src, dst, 1, 5, 1, 7, 0, nuqErrWarpDirection},
      {{{{1, 1, 0}, {1, 1, 0}}}, src, dst, 1, 0, 2, 7, 0, nuqErrCoefficients},
      {{{{infinity, 0, 0}, {0, 1, 0}}}, src, dst, 1, 0, 1, 7, 0, nuqErrCoefficients},
      {{{{1, 0, std::nan("")}, {0, 1, 0}}}, src, dst, 1, 1, 1, 7, 0, nuqErrCoefficients},
      // Too small to be inverted in double precision.
      {{{{1e-9, 0, 0}, {0, 1e-9, 0}}}, src, dst, 1, 0, 1, 7, 0, nuqErrCoefficients},
      {identity, src, dst, 1, 0, 2, 7, 0, nuqErrChannelCount},
      {identity, src, dst, 1, 0, 1, 1, 1, nuqErrNotSupported},
      {identity, {1, 100}, dst, 1, 0, 1, 7, 0, nuqErrSize},
      {identity, {1 << 25, 10}, dst, 1, 0, 1, 7, 0, nuqErrSizeOverflow},
  };
  std::vector<char> spec(4096);
  for (const auto& test : cases) {
    EXPECT_EQ(nuqiWarpAffineNearestInit(
                  test.src, test.dst, test.type, test.matrix.c, test.direction, test.channels,
                  test.border, nullptr, test.smoothEdge, spec.data()),
              test.status);
  }
  // A constant border needs a value, so the null pointer that the other borders above get away
  // with is an error here.
  EXPECT_EQ(nuqiWarpAffineNearestInit(
                src, dst, 1, identity.c, 0, 1, nuqBorderConstant, nullptr, 0, spec.data()),
            nuqErrNullPointer);
}

TEST(WarpAffine, ChecksSpecAndTile) {
  // The two specs describe the same warp but come from different init functions, one with 32-bit
  // and one with 64-bit sizes. They are not interchangeable, in either direction.
  std::vector<char> spec(416), specL(416), buffer(128);
  std::vector<uint8_t> from(src.width * src.height, 7), to(dst.width * dst.height);
  const NuqSizeL srcL = {src.width, src.height}, dstL = {dst.width, dst.height};
  ASSERT_EQ(
      nuqiWarpAffineNearestInit(src, dst, 1, identity.c, 0, 1, 7, nullptr, 0, spec.data()), 0);
  ASSERT_EQ(
      nuqiWarpAffineNearestInit_L(&srcL, &dstL, 1, identity.c, 0, 1, 7, nullptr, 0, specL.data()),
      0);
  const auto warp = [&](NuqPoint offset, NuqSize size, void* useSpec, void* useBuffer) {
    return nuqiWarpAffineNearest_8u_C1R(
        from.data(), src.width, to.data(), dst.width, offset, size, useSpec, useBuffer);
  };
  EXPECT_EQ(warp({0, 0}, dst, specL.data(), buffer.data()), nuqErrSpecMismatch);
  EXPECT_EQ(warp({0, 0}, dst, nullptr, buffer.data()), nuqErrNullPointer);
  EXPECT_EQ(warp({0, 0}, dst, spec.data(), nullptr), nuqErrNullPointer);
  // An empty tile merely causes a warning, but a negative height is an error even if the width is
  // 0, so signs have to be checked before emptiness.
  EXPECT_EQ(warp({0, 0}, {0, 5}, spec.data(), buffer.data()), nuqWarnNoOperation);
  EXPECT_EQ(warp({0, 0}, {0, -1}, spec.data(), buffer.data()), nuqErrSize);
  // Destination columns and rows run from 0 to 59. An offset of 60 is refused, whereas a tile that
  // starts inside and sticks out, like the one from 59 with a width of 2, is cut down with a
  // warning.
  EXPECT_EQ(warp({60, 0}, {1, 1}, spec.data(), buffer.data()), nuqErrOutOfRange);
  EXPECT_EQ(warp({0, 60}, {1, 1}, spec.data(), buffer.data()), nuqErrOutOfRange);
  EXPECT_EQ(warp({59, 59}, {2, 1}, spec.data(), buffer.data()), nuqWarnAdjusted);
  // The spec was initialized for nearest neighbours, and the linear warp has to notice.
  EXPECT_EQ(nuqiWarpAffineLinear_8u_C1R(
                from.data(), 100, to.data(), 60, {0, 0}, dst, spec.data(), buffer.data()),
            nuqErrSpecMismatch);

  // Some functions warn if the source doesn't reach a tile.
  const NuqAffineCoeffs rotation = {{1, 0.25, 0}, {-0.25, 1, 0}};
  std::vector<char> rotated(4096);
  ASSERT_EQ(
      nuqiWarpAffineNearestInit({10, 10}, dst, 1, rotation, 1, 1, 7, nullptr, 0, rotated.data()),
      nuqOk);
  // The source has only 10 x 10 pixels. With this matrix, it stays far away from the tile at (40,
  // 40) in either direction of the transform. Nearest neighbours report success nevertheless, the
  // cubic a warning.
  EXPECT_EQ(warp({40, 40}, {5, 5}, rotated.data(), buffer.data()), nuqOk);
  // Overwrites the spec of the previous warp. The buffer serves the initialization here and the
  // drawing afterwards, which works because the two never overlap.
  ASSERT_EQ(nuqiWarpAffineCubicInit({10, 10}, dst, 1, rotation, 1, 1, 0, 0.5, 7, nullptr, 0,
                                    rotated.data(), buffer.data()),
            nuqOk);
  EXPECT_EQ(nuqiWarpAffineCubic_8u_C1R(
                from.data(), 10, to.data(), 60, {40, 40}, {5, 5}, rotated.data(), buffer.data()),
            nuqWarnQuadOutside);

  int32_t size = -1;
  int64_t sizeL = -1;
  EXPECT_EQ(nuqiWarpGetBufferSize(spec.data(), dst, &size), nuqOk);
  EXPECT_EQ(nuqiWarpGetBufferSize(spec.data(), {61, 60}, &size), nuqWarnAdjusted);
  EXPECT_EQ(nuqiWarpGetBufferSize(spec.data(), {0, 60}, &size), nuqWarnNoOperation);
  // The size is written along with the warning about the empty tile. It would otherwise still hold
  // the value from the calls before.
  EXPECT_EQ(size, 0);
  EXPECT_EQ(nuqiWarpGetBufferSize_L(spec.data(), &dstL, &sizeL), nuqErrSpecMismatch);
}

// Resizes store filtered rows in the work buffer.
TEST(WarpAffine, ResizesWithinItsBuffer) {
  // Without shear, this is a resize. All destination pixels map into the source, the last of 3000
  // to 0.75 * 2999 + 0.25 = 2249.5 and the last of 3 to 1.75, so a uniform source has to give a
  // uniform result without any border.
  const NuqAffineCoeffs toSource = {{0.75, 0, 0.25}, {0, 0.75, 0.25}};
  const auto expectScaled = [&]<typename T>(NuqDataType type, int channels, auto cubic, auto linear,
                                            T brightness) {
    // A very wide, a middling and a very narrow image. Three columns or rows are fewer than the
    // four that the cubic combines.
    for (const NuqSize size : {NuqSize{3000, 3}, NuqSize{1024, 40}, NuqSize{3, 3000}}) {
      for (NuqInterpolation interpolation : {nuqInterLinear, nuqInterCubic}) {
        const bool isCubic = interpolation == nuqInterCubic;
        int32_t specSize = 0, bytes = 0;
        ASSERT_EQ(nuqiWarpAffineGetSize(size, size, type, toSource, interpolation, nuqWarpBackward,
                                        nuqBorderReplicate, &specSize, &bytes),
                  nuqOk);
        ExactBuffer spec(specSize), initBuffer(bytes);
        ASSERT_EQ(
            isCubic
                ? nuqiWarpAffineCubicInit(
                      size, size, type, toSource, nuqWarpBackward, channels, 0, 0.5,
                      nuqBorderReplicate, nullptr, 0, spec.data(), initBuffer.data())
                : nuqiWarpAffineLinearInit(size, size, type, toSource, nuqWarpBackward, channels,
                                           nuqBorderReplicate, nullptr, 0, spec.data()),
            nuqOk);
        // The work buffer depends on the initialized spec, so this query can't come earlier. The
        // variable held the size of the init buffer until now.
        ASSERT_EQ(nuqiWarpGetBufferSize(spec.data(), size, &bytes), nuqOk);
        ExactBuffer buffer(bytes);
        const std::vector<T> src(size.width * size.height * channels, brightness);
        // Starts with 1, which is neither of the brightnesses used below, so pixels that aren't
        // drawn show up in the comparison.
        std::vector<T> dst(src.size(), 1);
        const int step = size.width * channels * static_cast<int>(sizeof(T));
        EXPECT_EQ((isCubic ? cubic : linear)(
                      src.data(), step, dst.data(), step, {0, 0}, size, spec.data(), buffer.data()),
                  nuqOk);
        EXPECT_EQ(dst, src) << size.width << " x " << size.height;
      }
    }
  };
  expectScaled(
      nuqDataType16u, 1, nuqiWarpAffineCubic_16u_C1R, nuqiWarpAffineLinear_16u_C1R, uint16_t{100});
  expectScaled(nuqDataType32f, 4, nuqiWarpAffineCubic_32f_C4R, nuqiWarpAffineLinear_32f_C4R, 0.0f);
}

// The filtered rows of the widest resizes don't fit into an int. Other transforms don't need them.
TEST(WarpAffine, OnlyResizesCanBeTooWide) {
  const NuqSize wide = {0x1FFFFFF, 1};
  // Filled by hand, since only the size is queried and nothing is drawn. The braces set the
  // remaining members to zero, so scaling starts out null.
  warp::Spec spec{};
  spec.id = warp::idOf(false), spec.transform = nuqWarpAffine;
  spec.dataType = nuqDataType8u, spec.interpolation = nuqInterCubic, spec.channels = 4;
  spec.dstSize = wide;
  int32_t size = 0;
  EXPECT_EQ(nuqiWarpGetBufferSize(&spec, wide, &size), nuqOk);
  EXPECT_GE(size, 16 * wide.width);
  // A non-null scaling is what makes the query treat the same spec as a resize.
  spec.scaling = &spec;
  EXPECT_EQ(nuqiWarpGetBufferSize(&spec, wide, &size), nuqErrSizeOverflow);
  // Eight columns fewer fit again, so the limit lies between these two widths.
  EXPECT_EQ(nuqiWarpGetBufferSize(&spec, {wide.width - 8, 1}, &size), nuqOk);
}

// A sheared square: the pixels along its slanted sides are blended with the destination, which is
// 0. Integers are rounded half away from zero.
TEST(WarpAffine, SmoothsEdges) {
  // Row y of the destination shows the source shifted to the right by 3 - 0.25 * y, that is, by
  // 2.75 in row 1 and by 2 in row 4.
  const NuqAffineCoeffs toSource = {{1, 0.25, -3}, {0, 1, 0}};
  const NuqSize size = {10, 10}, wide = {20, 10};
  const auto expectBlended = [&]<typename T>(NuqDataType type, auto warp, T brightness, T quarter,
                                             T threeQuarters, bool isCubic = false) {
    SCOPED_TRACE(type);
    int32_t specSize = 0, initBufferSize = 0;
    ASSERT_EQ(
        nuqiWarpAffineGetSize(size, wide, type, toSource, isCubic ? nuqInterCubic : nuqInterNearest,
                              nuqWarpBackward, 7, &specSize, &initBufferSize),
        nuqOk);
    ExactBuffer spec(specSize), initBuffer(initBufferSize), buffer(128);
    ASSERT_EQ(isCubic ? nuqiWarpAffineCubicInit(size, wide, type, toSource, nuqWarpBackward, 1, 0,
                                                0.5, 7, nullptr, 1, spec.data(), initBuffer.data())
                      : nuqiWarpAffineNearestInit(size, wide, type, toSource, nuqWarpBackward, 1, 7,
                                                  nullptr, 1, spec.data()),
              nuqOk);
    const std::vector<T> from(100, brightness);
    // On a background of 0, a blended pixel is simply the brightness times its weight. The weight
    // is 1 minus the horizontal distance from the edge: pixel 2 in row 1 is 0.75 away from 2.75
    // and gets a quarter.
    std::vector<T> to(200, 0);
    ASSERT_EQ(warp(from.data(), 10 * sizeof(T), to.data(), 20 * sizeof(T), NuqPoint{0, 0}, wide,
                   spec.data(), buffer.data()),
              nuqOk);
    // In row 1, the source reaches from 2.75 to 11.75.
    EXPECT_EQ(to[20 + 2], quarter);
    EXPECT_EQ(to[20 + 3], brightness);
    EXPECT_EQ(to[20 + 11], brightness);
    // Pixel 12 is 0.25 beyond the edge at 11.75 and keeps three quarters. Pixel 13 is more than
    // one pixel away and stays untouched.
    EXPECT_EQ(to[20 + 12], threeQuarters);
    EXPECT_EQ(to[20 + 13], 0);
    // In row 4, it starts and ends exactly on pixels.
    EXPECT_EQ(to[80 + 1], 0);
    EXPECT_EQ(to[80 + 2], brightness);
  };
  // A quarter of 202 is 50.5 and three quarters are 151.5, so both expected values, 51 and 152,
  // depend on how halves are rounded. The other integer brightnesses have the same property.
  expectBlended(
      nuqDataType8u, nuqiWarpAffineNearest_8u_C1R, uint8_t{202}, uint8_t{51}, uint8_t{152});
  expectBlended(
      nuqDataType8u, nuqiWarpAffineCubic_8u_C1R, uint8_t{202}, uint8_t{51}, uint8_t{152}, true);
  expectBlended(nuqDataType16u, nuqiWarpAffineNearest_16u_C1R, uint16_t{50002}, uint16_t{12501},
                uint16_t{37502});
  expectBlended(
      nuqDataType16s, nuqiWarpAffineNearest_16s_C1R, int16_t{-202}, int16_t{-51}, int16_t{-152});
  expectBlended(nuqDataType32f, nuqiWarpAffineNearest_32f_C1R, -202.0f, -50.5f, -151.5f);
  expectBlended(nuqDataType64f, nuqiWarpAffineNearest_64f_C1R, -202.0, -50.5, -151.5);
}

// If the source has pixels in memory around it, the border neither fills nor replicates anything.
TEST(WarpAffine, KeepsPixelsBesideATranslatedSourceInMemory) {
  // Moves the four source columns to destination columns 2 to 5.
  const NuqAffineCoeffs moved = {{1, 0, 2}, {0, 1, 0}};
  const std::vector<uint16_t> from(4 * 4, 7);
  for (NuqBorderType kind : {nuqBorderConstant, nuqBorderReplicate}) {
    std::vector<char> spec(4096), buffer(128);
    // Neither this value nor a copied 7 may appear in columns 0, 1, 6 and 7, which have to keep
    // their 9.
    const double value = 5;
    ASSERT_EQ(nuqiWarpAffineLinearInit({4, 4}, {8, 1}, nuqDataType16u, moved, nuqWarpForward, 1,
                                       kind | nuqBorderInMemoryLeft, &value, 0, spec.data()),
              nuqOk);
    std::vector<uint16_t> to(8, 9);
    const auto draw = [&](NuqPoint offset, NuqSize size) {
      return nuqiWarpAffineLinear_16u_C1R(
          from.data(), 8, to.data(), 16, offset, size, spec.data(), buffer.data());
    };
    // Columns 6 and 7 lie entirely to the right of the moved source, so there is nothing to draw.
    EXPECT_EQ(draw({6, 0}, {2, 1}), nuqWarnQuadOutside);
    EXPECT_EQ(draw({0, 0}, {8, 1}), nuqOk);
    EXPECT_EQ(to, (std::vector<uint16_t>{9, 9, 7, 7, 7, 7, 9, 9}));
  }
}

// Two edges end at (4, 4.56). The pixel below must only be blended once.
TEST(WarpAffine, BlendsCornersOnlyOnce) {
  const NuqSize size = {5, 5}, wide = {12, 8};
  const NuqAffineCoeffs toDestination = {{1.5, -0.5, 0}, {0.36, 0.23, 2.2}};
  const std::vector<uint8_t> from(25, 200);
  std::vector<uint8_t> to(12 * 8);
  std::vector<char> spec(4096), buffer(128);
  ASSERT_EQ(nuqiWarpAffineNearestInit(size, wide, nuqDataType8u, toDestination, nuqWarpForward, 1,
                                      nuqBorderTransparent, nullptr, 1, spec.data()),
            nuqOk);
  nuqiWarpAffineNearest_8u_C1R(
      from.data(), 5, to.data(), 12, {0, 0}, wide, spec.data(), buffer.data());
  // The pixel (4, 5) is 0.44 below the corner, so its weight is 0.56 and its value 200 * 0.56 =
  // 112. Blending it again for the second edge would give 112 + 88 * 0.56, about 161.
  EXPECT_EQ(to[5 * 12 + 4], 112);
}

// Covers which pixels are blended where two edges meet, and in which order, with quadrangles at
// many angles.
TEST(WarpAffine, SmoothCornersAreUnchanged) {
  Checksum checksum;
  const NuqSize size = {12, 9}, wide = {30, 30};
  const std::vector<uint8_t> from(12 * 9, 200);
  for (int angle = 0; angle < 360; angle += 7) {
    NuqAffineCoeffs coeffs;
    // The shift varies with the angle, from 10.5 to 14.5, so that the corners fall on different
    // positions between pixels.
    ASSERT_EQ(nuqiGetRotateTransform(angle, 14.5 - angle % 5, 14.25, coeffs), nuqOk);
    std::vector<char> spec(4096), buffer(128);
    ASSERT_EQ(nuqiWarpAffineNearestInit(size, wide, nuqDataType8u, coeffs, nuqWarpForward, 1,
                                        nuqBorderTransparent, nullptr, 1, spec.data()),
              nuqOk);
    // In two tiles, since the outline is clipped to each.
    std::vector<uint8_t> to(30 * 30, 10);
    // The destination pointer refers to the first pixel of the tile, not of the image, hence the
    // added x. The offset tells the warp which part of the transform the tile shows.
    for (int x : {0, 15}) {
      nuqiWarpAffineNearest_8u_C1R(
          from.data(), 12, to.data() + x, 30, {x, 0}, {15, 30}, spec.data(), buffer.data());
    }
    for (uint8_t pixel : to) checksum.add(pixel);
  }
  EXPECT_EQ(checksum.value(), 781927034);
}

}  // namespace
}  // namespace nuqi::test
