// Buffer sizes and errors.
#include <cmath>
#include <limits>

#include "tests/warp/bilinear_support.h"

namespace nuqi::test {
namespace {

// The coefficients of each row belong to x * y, x, y and 1. The first transform is x' = 2x + 3, y'
// = 2y + 1, and the second is its inverse. The third has a product term, so it isn't affine and is
// checked in a different order.
const NuqBilinearCoeffs doubled = {{0, 2, 0, 3}, {0, 0, 2, 1}},
                        halved = {{0, 0.5, 0, -1.5}, {0, 0, 0.5, -0.5}},
                        skewed = {{0.25, 2, 0, 3}, {0, 0, 2, 1}};

// Callers ask for the size once, maybe with a transform that draws nothing. The buffer must be
// large enough for any other transform.
TEST(WarpBilinear, BufferIsEnoughForAnyTransform) {
  const TestImage<uint8_t> src({5, 5}, 1);
  TestImage<uint8_t> dst({20, 20}, 1);
  // The source has columns 0 to 4, so a rectangle that starts at column 5 has nothing in common
  // with it.
  const NuqRect all = {0, 0, 5, 5}, outside = {5, 0, 5, 5}, image = {0, 0, 20, 20};
  // The third quadrangle turns the source by 90 degrees and fills the destination, while the last
  // one lies wholly to the right of it.
  const NuqQuad from = {{0, 0}, {4, 0}, {4, 4}, {0, 4}},
                axisAligned = {{1, 1}, {9, 1}, {9, 9}, {1, 9}},
                rotated = {{0, 19}, {0, 0}, {19, 0}, {19, 19}},
                beside = {{30, 0}, {40, 1}, {40, 4}, {30, 4}};
  // The first two reach from 0 to 20 and so need every row of the destination. The last one gives
  // x >= 30, which is outside the destination when used forward and outside the source when used
  // backward.
  const NuqBilinearCoeffs wide = {{0, 5, 0, 0}, {0, 0, 5, 0}},
                          bent = {{0.25, 4, 0, 0}, {0, 0, 5, 0}},
                          toSource = {{0, 0.2, 0, 0}, {0, 0, 0.2, 0}},
                          away = {{0, 2, 0, 30}, {0, 0, 2, 1}};
  // Asks for a size, then draws with a buffer of just that size. The size must be usable even if
  // the query returns a warning. The pack holds what differs between the queries for coefficients
  // and those for quadrangles.
  const auto expectEnough = [&](NuqStatus status, auto query, const NuqRect& srcRoi,
                                const auto&... arguments) {
    int32_t size = 0;
    EXPECT_EQ(query(src.size(), srcRoi, arguments..., nuqInterLinear, &size), status);
    ExactBuffer buffer(size);
    const auto draw = [&](auto warp, const NuqBilinearCoeffs coeffs) {
      EXPECT_EQ(warp(src.pixels(), src.size(), src.step(), all, dst.pixels(), dst.step(), image,
                     coeffs, nuqInterLinear, buffer.data()),
                nuqOk);
    };
    // An affine transform, one with a product term, a backward one and a quadrangle, all with the
    // same buffer.
    draw(nuqiWarpBilinear_8u_C1R, wide);
    draw(nuqiWarpBilinear_8u_C1R, bent);
    draw(nuqiWarpBilinearBack_8u_C1R, toSource);
    EXPECT_EQ(
        nuqiWarpBilinearQuad_8u_C1R(src.pixels(), src.size(), src.step(), all, from, dst.pixels(),
                                    dst.step(), image, rotated, nuqInterLinear, buffer.data()),
        nuqOk);
  };
  for (NuqWarpDirection direction : {nuqWarpForward, nuqWarpBackward}) {
    const auto query = nuqiWarpBilinearGetBufferSize;
    expectEnough(nuqOk, query, all, image, direction, doubled);
    expectEnough(nuqOk, query, all, image, direction, skewed);
    expectEnough(nuqWarnQuadOutside, query, all, image, direction, away);
    expectEnough(nuqWarnSourceOutside, query, outside, image, direction, doubled);
  }
  const auto query = nuqiWarpBilinearQuadGetBufferSize;
  expectEnough(nuqOk, query, all, from, image, axisAligned);
  expectEnough(nuqWarnQuadOutside, query, all, from, image, beside);
  expectEnough(nuqWarnSourceOutside, query, outside, from, image, axisAligned);
}

// The size for all rows of the destination may not fit into an int. Then it is the size for the
// rows that are drawn.
TEST(WarpBilinear, SupportsTheTallestDestinations) {
  // At 8 bytes per row, the first height needs 2^31 - 8 bytes, which still fits into an int. One
  // more row makes it 2^31, which doesn't.
  for (int height : {(1 << 28) - 1, 1 << 28, INT32_MAX}) {
    const NuqRect image = {0, 0, INT32_MAX, height};
    int32_t size = 0;
    EXPECT_EQ(nuqiWarpBilinearGetBufferSize(
                  {5, 5}, {0, 0, 5, 5}, image, nuqWarpForward, doubled, nuqInterLinear, &size),
              nuqOk);
    // Only the number is checked here, as a buffer of this size would take 2 GiB.
    if (height < 1 << 28) {
      EXPECT_GE(size, 8 * height);
      continue;
    }
    ExactBuffer buffer(size);
    const std::vector<uint8_t> src(5 * 5, 9);
    // Much smaller than the rectangle passed, but enough: the transform draws only columns 3 to 11
    // and rows 1 to 9.
    std::vector<uint8_t> dst(20 * 20);
    EXPECT_EQ(nuqiWarpBilinear_8u_C1R(src.data(), {5, 5}, 5, {0, 0, 5, 5}, dst.data(), 20, image,
                                      doubled, nuqInterLinear, buffer.data()),
              nuqOk);
    // The source's last pixel (4, 4) lands at x = 2 * 4 + 3 = 11, y = 2 * 4 + 1 = 9.
    EXPECT_EQ(dst[9 * 20 + 11], 9);
  }
}

// The arguments of a call, all of them valid unless a test says otherwise.
struct Call {
  // Tests name the members they change, and designated initializers must follow the order of
  // declaration.
  NuqSize srcSize = {5, 5};
  NuqRect srcRoi = {0, 0, 5, 5}, dstRoi = {0, 0, 20, 20};
  // Far larger than the rows of the test images. A call that is expected to draw must pass the
  // images' own steps instead, or it would leave their memory.
  int srcStep = 4096, dstStep = 4096;
  NuqInterpolation interpolation = nuqInterLinear;
  // Only honoured by Images::run, not by quad.
  bool hasSource = true;
};

// Small images, and the functions for them.
struct Images {
  TestImage<uint8_t> src{{5, 5}, 1}, dst{{20, 20}, 1};
  ExactBuffer buffer{4096};

  // The coefficients are an array parameter, hence a pointer, so tests can pass nullptr for them.
  NuqStatus run(Form<uint8_t>::Warp warp, const Call& call, const NuqBilinearCoeffs coeffs) {
    return warp(call.hasSource ? src.pixels() : nullptr, call.srcSize, call.srcStep, call.srcRoi,
                dst.pixels(), call.dstStep, call.dstRoi, coeffs, call.interpolation, buffer.data());
  }
  NuqStatus forward(const Call& call, const NuqBilinearCoeffs coeffs) {
    return run(nuqiWarpBilinear_8u_C1R, call, coeffs);
  }
  NuqStatus backward(const Call& call, const NuqBilinearCoeffs coeffs) {
    return run(nuqiWarpBilinearBack_8u_C1R, call, coeffs);
  }
  NuqStatus quad(const Call& call, const NuqQuad from, const NuqQuad to) {
    return nuqiWarpBilinearQuad_8u_C1R(
        src.pixels(), call.srcSize, call.srcStep, call.srcRoi, from, dst.pixels(), call.dstStep,
        call.dstRoi, to, call.interpolation, buffer.data());
  }
};

constexpr double nan = std::numeric_limits<double>::quiet_NaN();
// Here x' = 2x + 4y is always twice y' = x + 2y, so the whole source collapses into a line and
// there is no inverse.
const NuqBilinearCoeffs flat = {{0, 2, 4, 0}, {0, 1, 2, 0}};

TEST(WarpBilinear, RejectsInvalidArguments) {
  Images images;
  const TestImage<uint8_t> before = images.dst;
  // The product term makes the determinant 0.2y - 0.1x. It vanishes only where x = 2y, for example
  // at the origin.
  const NuqBilinearCoeffs flatInPart = {{0.1, 2, 4, 0}, {0, 1, 2, 0}},
                          noNumbers = {{nan, nan, nan, nan}, {nan, nan, nan, nan}},
                          infinite = {{0, 2, 0, INFINITY}, {0, 0, 2, 1}},
                          away = {{0, 2, 0, 30}, {0, 0, 2, 1}},
                          skewedAway = {{0.25, 2, 0, 30}, {0, 0, 2, 1}};

  // For affine transforms, steps are checked first, for others pointers.
  EXPECT_EQ(images.forward({.dstStep = 0, .hasSource = false}, doubled), nuqErrStep);
  // Both faults are present in each of these calls, so the result shows which check comes first.
  EXPECT_EQ(images.forward({.dstStep = 0, .hasSource = false}, skewed), nuqErrNullPointer);
  EXPECT_EQ(images.backward({.srcStep = -1, .hasSource = false}, halved), nuqErrStep);
  EXPECT_EQ(images.backward({.srcStep = -1, .hasSource = false}, skewed), nuqErrNullPointer);
  EXPECT_EQ(images.forward({.dstStep = 0}, nullptr), nuqErrNullPointer);
  // Pointers to the arrays, since the arrays themselves would decay to pointers to their first
  // rows in this list.
  for (const auto& coeffs : {&doubled, &skewed}) {
    for (const auto warp : {nuqiWarpBilinear_8u_C1R, nuqiWarpBilinearBack_8u_C1R}) {
      // The step is shorter than a row of 20 pixels too, but the size is reported.
      EXPECT_EQ(images.run(warp, {.srcSize = {0, 5}, .dstStep = 4}, *coeffs), nuqErrSize);
      EXPECT_EQ(images.run(warp, {.srcRoi = {-1, 0, 5, 5}}, *coeffs), nuqErrSize);
      EXPECT_EQ(images.run(warp, {.dstRoi = {0, 0, 20, 0}}, *coeffs), nuqErrSize);
      // Errors take precedence over the warning that the source rectangle lies outside, here and
      // for the flat transform below.
      EXPECT_EQ(images.run(warp, {.srcRoi = {5, 0, 5, 5}, .interpolation = 3}, *coeffs),
                nuqErrInterpolation);
      EXPECT_EQ(images.run(warp, {.srcRoi = {5, 0, 5, 5}}, *coeffs), nuqWarnSourceOutside);
      EXPECT_EQ(images.run(warp, {}, noNumbers), nuqErrCoefficients);
      EXPECT_EQ(images.run(warp, {}, infinite), nuqErrCoefficients);
      EXPECT_EQ(images.run(warp, {.srcRoi = {5, 0, 5, 5}}, flat), nuqErrCoefficients);
    }
    // This rectangle starts inside the source but reaches beyond its last column.
    EXPECT_EQ(images.forward({.srcRoi = {4, 0, 5, 5}}, *coeffs), nuqErrRectangle);
  }
  EXPECT_EQ(images.forward({.interpolation = nuqInterCubic}, skewed), nuqErrInterpolation);
  EXPECT_EQ(images.backward({.interpolation = nuqInterCubic}, halved), nuqErrInterpolation);
  EXPECT_EQ(images.backward({}, flatInPart), nuqErrCoefficients);
  // Only column 4 of the source is left within this rectangle. Backward warps report that as an
  // error in the coefficients, unlike the forward ones above.
  EXPECT_EQ(images.backward({.srcRoi = {4, 0, 5, 5}}, halved), nuqErrCoefficients);
  // Here the destination is a single column wide.
  EXPECT_EQ(images.backward({.dstRoi = {3, 3, 1, 4}}, skewed), nuqErrCoefficients);
  EXPECT_EQ(images.forward({}, away), nuqWarnQuadOutside);
  EXPECT_EQ(images.forward({}, skewedAway), nuqWarnQuadOutside);
  EXPECT_EQ(images.backward({}, away), nuqWarnQuadOutside);
  EXPECT_EQ(images.backward({}, skewedAway), nuqWarnQuadOutside);
  // Neither errors nor warnings may change the destination.
  EXPECT_SAME_IMAGE(images.dst, before);
}

TEST(WarpBilinear, RejectsInvalidQuadrangles) {
  Images images;
  const TestImage<uint8_t> before = images.dst;
  // In the crossed one, the second and fourth sides intersect at (2, 2).
  const NuqQuad good = {{0, 0}, {4, 0}, {4, 4}, {0, 4}}, crossed = {{0, 0}, {4, 0}, {0, 4}, {4, 4}},
                lost = {{0, 0}, {4, nan}, {4, 4}, {0, 4}},
                narrow = {{3.2, 1}, {3.8, 1}, {3.8, 9}, {3.2, 9}},
                far = {{30, 0}, {40, 1}, {40, 4}, {30, 4}},
                beside = {{4, 0}, {14, 1}, {14, 4}, {4, 4}};
  EXPECT_EQ(images.quad({}, nullptr, good), nuqErrNullPointer);
  // Steps are checked before the shape of the quadrangles, and the shape before whether the source
  // rectangle lies outside.
  EXPECT_EQ(images.quad({.srcStep = 0}, crossed, good), nuqErrStep);
  EXPECT_EQ(images.quad({.interpolation = nuqInterCubic}, good, good), nuqErrInterpolation);
  EXPECT_EQ(images.quad({.srcRoi = {5, 0, 5, 5}}, good, crossed), nuqErrQuad);
  EXPECT_EQ(images.quad({}, lost, good), nuqErrQuad);
  EXPECT_EQ(images.quad({}, good, lost), nuqErrQuad);
  EXPECT_EQ(images.quad({.srcRoi = {5, 0, 5, 5}}, good, good), nuqWarnSourceOutside);
  EXPECT_EQ(images.quad({}, far, good), nuqWarnQuadOutside);
  EXPECT_EQ(images.quad({}, good, far), nuqWarnQuadOutside);
  EXPECT_EQ(images.quad({}, good, narrow), nuqWarnQuadOutside);
  // Must stay ahead of the last call, which succeeds and therefore may draw.
  EXPECT_SAME_IMAGE(images.dst, before);
  // This one starts at the source's last column.
  EXPECT_EQ(images.quad({.srcStep = images.src.step(), .dstStep = images.dst.step()}, beside, good),
            nuqOk);
}

TEST(WarpBilinear, ChecksTheArgumentsOfSizeQueries) {
  // An arbitrary value that shows whether a failed query writes its result.
  int32_t size = 7;
  const auto getSize =
      [&](const NuqRect& srcRoi, NuqWarpDirection direction, const NuqBilinearCoeffs coeffs) {
        return nuqiWarpBilinearGetBufferSize(
            {5, 5}, srcRoi, {0, 0, 20, 20}, direction, coeffs, nuqInterLinear, &size);
      };
  // The direction 2 is invalid as well, but the null pointer is found first.
  EXPECT_EQ(getSize({0, 0, 5, 5}, 2, nullptr), nuqErrNullPointer);
  EXPECT_EQ(getSize({0, 0, 5, 5}, 2, doubled), nuqErrWarpDirection);
  EXPECT_EQ(getSize({5, 0, 5, 5}, nuqWarpForward, flat), nuqErrCoefficients);
  // Has to precede the next query, which only warns. Queries that warn do provide a size.
  EXPECT_EQ(size, 7);
  // Backward, the flat transform doesn't hide the warning, whereas forward it is an error.
  EXPECT_EQ(getSize({5, 0, 5, 5}, nuqWarpBackward, flat), nuqWarnSourceOutside);
}

}  // namespace
}  // namespace nuqi::test
