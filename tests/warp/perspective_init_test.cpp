/*
 * Checks the contract of the perspective warps rather than whole images: which statuses the size,
 * init and drawing functions return, which pixels a spec lists, and how drawing copes with extreme
 * matrices and with the horizon, where the denominator is 0. A typical test builds a
 * PerspectiveWarp, lets PerspectiveSpec query the size and run init, and then reads the spec's
 * fields or passes its data to a drawing function. The spec must match that function's
 * interpolation, type and channels. The tests share constants, but no state that changes.
 */
#include <cfenv>

#include "core/float_environment.h"
#include "tests/support/traps.h"
#include "tests/warp/perspective_support.h"

namespace nuqi::test {
namespace {

constexpr NuqInterpolation interpolations[] = {nuqInterNearest, nuqInterLinear, nuqInterCubic};
constexpr NuqPerspectiveCoeffs identity = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
constexpr NuqPerspectiveCoeffs farRight = {{1, 0, 200}, {0, 1, 0}, {0, 0, 1}};
const NuqRect whole = nuqiWarpGetRectInfinite();

PerspectiveWarp warpWith(NuqSize src, NuqSize dst, const NuqPerspectiveCoeffs coeffs) {
  PerspectiveWarp warp = {src, dst, {}};
  std::copy_n(&coeffs[0][0], 9, &warp.coeffs[0][0]);
  return warp;
}

TEST(WarpPerspectiveInit, WarnsIfTheSourceMissesTheDestination) {
  const auto expect = [](const NuqPerspectiveCoeffs coeffs, NuqInterpolation interpolation,
                         NuqBorderType border, NuqStatus sizeStatus, NuqStatus status) {
    const PerspectiveWarp warp = warpWith({100, 80}, {60, 60}, coeffs);
    PerspectiveSpec spec(warp, whole, {nuqDataType8u, 1, interpolation}, border);
    EXPECT_EQ(spec.sizeStatus, sizeStatus) << interpolation << ", border " << border;
    EXPECT_EQ(spec.status, status) << interpolation << ", border " << border;
    // The spec keeps the warning, because drawing with it has to report it again: expectTiles
    // expects nuqWarnQuadOutside from such specs.
    EXPECT_EQ(spec->warning, status);
  };
  constexpr NuqStatus outside = nuqWarnQuadOutside;
  const NuqBorderType constantOnTop = nuqBorderConstant | nuqBorderInMemoryTop;
  for (NuqInterpolation interpolation : interpolations) {
    expect(identity, interpolation, nuqBorderTransparent, nuqOk, nuqOk);
    expect(farRight, interpolation, nuqBorderTransparent, outside, outside);
    expect(farRight, interpolation, nuqBorderConstant, nuqOk, nuqOk);
    // With one side in memory, the linear init turns the constant border into a transparent one,
    // as ClipsPartsOfSources checks for the left side. Then nothing is left to draw, which init
    // reports although the size function returned nuqOk.
    expect(farRight, interpolation, constantOnTop, nuqOk,
           interpolation == nuqInterLinear ? outside : nuqOk);
  }
}

// A table with all rows may not fit into an int. Then the size is that for the rows that are drawn.
TEST(WarpPerspectiveInit, SupportsTheTallestDestinations) {
  // At 8 bytes per row, (1 << 28) - 64 rows take 2^31 - 512 bytes, which still fits into an
  // int32_t. From 1 << 28 rows on, the product is 2^31 or more and doesn't.
  for (int height : {(1 << 28) - 64, 1 << 28, INT32_MAX}) {
    int32_t size = 0, initSize = 0;
    const NuqSize dst = {4, height};
    EXPECT_EQ(
        nuqiWarpPerspectiveGetSize({8, 8}, &whole, dst, nuqDataType8u, identity, nuqInterNearest,
                                   nuqWarpForward, nuqBorderTransparent, &size, &initSize),
        nuqOk);
    if (height < 1 << 28) {
      EXPECT_GE(size, 8 * height);
      continue;
    }
    // The identity draws just the 8 rows of the source. Init has to choose the same compact table
    // as the size function, or it would write past the buffer.
    ExactBuffer spec(size);
    EXPECT_EQ(
        nuqiWarpPerspectiveNearestInit({8, 8}, &whole, dst, nuqDataType8u, identity, nuqWarpForward,
                                       1, nuqBorderTransparent, nullptr, 0, spec.data()),
        nuqOk);
  }
}

TEST(WarpPerspectiveInit, ClipsPartsOfSources) {
  const PerspectiveWarp warp = warpWith({50, 50}, {60, 60}, identity);
  const NuqBorderType border = nuqBorderConstant | nuqBorderInMemoryLeft;
  PerspectiveSpec spec(warp, {10, 10, 100, 100}, {nuqDataType8u, 1, nuqInterLinear}, border);
  EXPECT_EQ(spec.sizeStatus, nuqOk);
  EXPECT_EQ(spec.status, nuqWarnAdjusted);
  // The part asks for 100 columns from column 10 on, but the source has 50, so 50 - 10 = 40
  // remain.
  EXPECT_EQ(spec->srcRect.width, 40);
  EXPECT_EQ(spec->border.word, nuqBorderTransparent | nuqBorderInMemoryLeft);

  // If a part starts one column from the source's edge, a cubic treats that column as an edge, too.
  PerspectiveSpec cubic(
      warp, {1, 10, 49, 30}, {nuqDataType8u, 1, nuqInterCubic}, nuqBorderTransparent);
  // The part covers columns 1 to 49, and a cubic needs a further column on either side of a point,
  // which leaves 2 to 48.
  EXPECT_EQ(cubic->inner.of(20).first, 2);
  EXPECT_EQ(cubic->inner.of(20).last, 48);
}

// The tables contain the pixels whose points lie in the source, or within reach of its border.
TEST(WarpPerspectiveInit, FindsThePixelsToDraw) {
  for (const PerspectiveWarp& warp : perspectiveWarps) {
    // Leaving the loop, rather than skipping one entry, works because the sources with 80 columns
    // are the last two of the list. Transforms added for this test belong before them.
    if (warp.src.width == 80) break;  // a source that crosses the horizon has no outline
    for (NuqInterpolation interpolation : interpolations) {
      for (NuqBorderType border : {nuqBorderTransparent, nuqBorderConstant}) {
        PerspectiveSpec spec(warp, whole, {nuqDataType8u, 1, interpolation}, border);
        const bool isCubic = interpolation == nuqInterCubic;
        ASSERT_EQ(spec.status, nuqOk);
        // How far outside the source a point may lie and still mix in one of its pixels. In a
        // linear interpolation, a point at -0.75 still gets a quarter of column 0, while one at -1
        // gets nothing.
        const double reach =
            border != nuqBorderConstant        ? 0
            : interpolation == nuqInterNearest ? 0.5
            : isCubic                          ? 2
                                               : 1;
        const auto expectListed = [&](const warp::RowTable& table, double beyond) {
          for (int y = 0; y < warp.dst.height; ++y) {
            for (int x = 0; x < warp.dst.width; ++x) {
              const warp::Point at = warp.at(x, y);
              // The largest of four signed distances, negative inside the source. For a source 40
              // columns wide, a point at x = 41 in a middle row gives 41 - 39 = 2.
              const double distance = std::max(
                  {-at.x, -at.y, at.x - (warp.src.width - 1), at.y - (warp.src.height - 1)});
              // Rounding may put points on the limit to either side, so they prove nothing.
              if (std::abs(distance - beyond) < 1e-9) continue;
              ASSERT_EQ(table.of(y).contains(x), distance < beyond)
                  << "transform " << &warp - perspectiveWarps.data() << ", interpolation "
                  << interpolation << ", border " << border << ", pixel " << x << ", " << y;
            }
          }
        };
        // The inner table lists pixels that need no border. A cubic also reads neighbors on either
        // side, so its limit lies one pixel inside the source.
        expectListed(spec->inner, isCubic ? -1 : 0);
        if (isCubic || border == nuqBorderConstant) expectListed(spec->outer, reach);
      }
    }
  }
}

struct Arguments {
  NuqSize src = {20, 20};
  NuqRect part = whole;
  // Points into the object itself, so a copy would still refer to the original's part. Pass
  // Arguments by reference.
  const NuqRect* partPointer = &part;
  NuqSize dst = {20, 20};
  NuqDataType type = nuqDataType8u;
  NuqPerspectiveCoeffs coeffs = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
  NuqWarpDirection direction = nuqWarpForward;
  int32_t channels = 1;
  NuqBorderType border = nuqBorderTransparent;
  const double* borderValue = warpBorderValue;
  int32_t smoothEdge = 0;
};

TEST(WarpPerspectiveInit, ChecksItsArguments) {
  const double infinity = std::numeric_limits<double>::infinity();
  // Pairs the expected status with a change to valid arguments. A 0 at [2][2] or [1][1] empties a
  // row of the identity, which leaves a matrix without an inverse. A forward 0.1 at [2][0] inverts
  // to -0.1, so the denominator 1 - 0.1 * x is 0 at column 10 of the destination.
  const std::vector<std::pair<NuqStatus, std::function<void(Arguments&)>>> cases = {
      {nuqErrBorderType, [](auto& a) { a.border = 2; }},
      {nuqErrNullPointer, [](auto& a) { a.partPointer = nullptr; }},
      {nuqErrSize, [](auto& a) { a.dst.height = 0; }},
      {nuqErrRectangle, [](auto& a) { a.part.height = 5; }},
      {nuqErrDataType, [](auto& a) { a.type = nuqDataType64f; }},
      {nuqErrWarpDirection, [](auto& a) { a.direction = 2; }},
      {nuqErrNullPointer, [](auto& a) { a.borderValue = nullptr, a.border = nuqBorderConstant; }},
      {nuqErrChannelCount, [](auto& a) { a.channels = 2; }},
      {nuqErrNotSupported, [](auto& a) { a.smoothEdge = 1, a.border = nuqBorderReplicate; }},
      {nuqErrSize, [](auto& a) { a.src.width = 1; }},
      {nuqErrCoefficients, [](auto& a) { a.coeffs[2][2] = 0; }},
      {nuqErrCoefficients, [](auto& a) { a.coeffs[1][1] = 0; }},
      {nuqErrCoefficients, [=](auto& a) { a.coeffs[0][2] = infinity; }},
      // The horizon crosses the destination.
      {nuqErrCoefficients, [](auto& a) { a.coeffs[2][0] = 0.1, a.border = nuqBorderReplicate; }},
      // Only the last column lies beyond it.
      {nuqOk,
       [](auto& a) {
         // The backward matrix applies to destination columns directly: 1 - x / 18.5 is 0 between
         // columns 18 and 19, and 19 is the last. In the next case, the forward matrix gives 1 -
         // 19 / 19 = 0 at the source's last column.
         a.direction = nuqWarpBackward, a.coeffs[2][0] = -1 / 18.5, a.border = nuqBorderReplicate;
       }},
      // A corner of the source lies on it.
      {nuqErrCoefficients, [](auto& a) { a.coeffs[2][0] = -1.0 / 19; }},
  };
  const auto init = [](const Arguments& a) {
    ExactBuffer spec(4096);
    return nuqiWarpPerspectiveLinearInit(
        a.src, a.partPointer, a.dst, a.type, a.coeffs, a.direction, a.channels, a.border,
        a.borderValue, a.smoothEdge, spec.data());
  };
  // Shows that the defaults pass. Otherwise, a case could fail for a reason other than its change.
  EXPECT_EQ(init({}), nuqOk);
  for (size_t i = 0; i < cases.size(); ++i) {
    Arguments arguments;
    cases[i].second(arguments);
    EXPECT_EQ(init(arguments), cases[i].first) << "case " << i;
  }
}

TEST(WarpPerspective, ChecksItsArguments) {
  PerspectiveSpec spec(warpWith({20, 20}, {20, 20}, identity), whole,
                       {nuqDataType16s, 1, nuqInterLinear}, nuqBorderTransparent);
  int16_t src[400] = {}, dst[400] = {};
  uint8_t buffer[4096];
  const auto warp = [&](NuqPoint offset, NuqSize size, int32_t step = 40) {
    return nuqiWarpPerspectiveLinear_16s_C1R(src, step, dst, 40, offset, size, spec.data(), buffer);
  };
  EXPECT_EQ(warp({0, 0}, {20, 20}), nuqOk);
  // An empty size is a warning, but a negative height is an error, even beside a width of 0.
  EXPECT_EQ(warp({0, 0}, {0, 20}), nuqWarnNoOperation);
  EXPECT_EQ(warp({0, 0}, {0, -1}), nuqErrSize);
  EXPECT_EQ(warp({0, 0}, {20, 20}, 41), nuqErrStep);
  EXPECT_EQ(
      nuqiWarpPerspectiveLinear_16s_C1R(src, 40, dst, 41, {0, 0}, {1, 1}, spec.data(), buffer),
      nuqErrStep);
  EXPECT_EQ(warp({20, 0}, {1, 1}), nuqErrOutOfRange);
  EXPECT_EQ(warp({0, -1}, {1, 1}), nuqErrOutOfRange);
  // Columns 5 to 20 are asked for, but 19 is the last.
  EXPECT_EQ(warp({5, 0}, {16, 1}), nuqWarnAdjusted);
  EXPECT_EQ(nuqiWarpPerspectiveLinear_16s_C1R(src, 40, dst, 40, {0, 0}, {1, 1}, nullptr, buffer),
            nuqErrNullPointer);
  // The wrong interpolation, type and number of channels.
  const auto expectMisfit = [&](auto function, auto* pixels) {
    EXPECT_EQ(
        function(pixels, 40, pixels, 40, {0, 0}, {1, 1}, spec.data(), buffer), nuqErrSpecMismatch);
  };
  expectMisfit(nuqiWarpPerspectiveNearest_16s_C1R, src);
  expectMisfit(nuqiWarpPerspectiveLinear_16u_C1R, reinterpret_cast<uint16_t*>(src));
  expectMisfit(nuqiWarpPerspectiveLinear_16s_C3R, src);
}

// With extreme coefficients, rounding errors move points far away from where the outline expects
// them. Still, nothing outside the source must be read, and replicated borders must show the
// nearest pixels.
TEST(WarpPerspective, ReadsNothingOutsideTheSource) {
  // The first two transforms subtract huge products that cancel where x equals y and leave a small
  // rest there, such as -9. The last two push points far to the right and far to the left.
  const PerspectiveWarp warps[] = {
      {{20, 20}, {40, 40}, {{0x1p47, -0x1p47, -9}, {0, 1, 0}, {0, 0, 1}}},
      {{20, 20}, {40, 40}, {{1e14, -1e14, 28}, {0, 1, 0}, {0, 0, 1}}},
      {{20, 20}, {40, 40}, {{1e12, 0, 1e12}, {0, 1, 0}, {1e-9, 0, 1}}},
      {{20, 20}, {40, 40}, {{-1e300, 0, -1e300}, {0, 1, 0}, {0, 0, 1}}},
  };
  for (const PerspectiveWarp& warp : warps) {
    for (Placement placement : {Placement::EndsAtGuard, Placement::StartsAtGuard}) {
      const TestImage<float> src({20, 20, placement}, 1);
      for (NuqInterpolation interpolation : interpolations) {
        for (NuqBorderType border : {nuqBorderTransparent, nuqBorderReplicate, nuqBorderConstant}) {
          PerspectiveSpec spec(warp, whole, {nuqDataType32f, 1, interpolation, 0, 0.5}, border);
          if (spec.status != nuqOk) continue;
          TestImage<float> dst({40, 40}, 1);
          std::vector<uint8_t> buffer(8192);
          const auto function =
              interpolation == nuqInterNearest  ? nuqiWarpPerspectiveNearest_32f_C1R
              : interpolation == nuqInterLinear ? nuqiWarpPerspectiveLinear_32f_C1R
                                                : nuqiWarpPerspectiveCubic_32f_C1R;
          ASSERT_GE(function(src.pixels(), src.step(), dst.pixels(), dst.step(), {0, 0}, {40, 40},
                             spec.data(), buffer.data()),
                    0);
          // For the first transform, this is (39 - 7) * 2^47 - 9, about 4.5e15. That is far past
          // column 19, so a replicated border shows column 19 of row 7. Points far to the left
          // show column 0.
          const double x = warp.at(39, 7).x;
          if (border == nuqBorderReplicate && std::abs(x) > 1e9) {
            const float edge = src.at(x < 0 ? 0 : 19, 7, 0);
            EXPECT_NEAR(dst.at(39, 7, 0), edge, 0.01) << interpolation;
          }
        }
      }
    }
  }
}

// In the last row, the denominator is 0 at column 10, which shares a division with column 8.
TEST(WarpPerspective, FindsPointsBesideTheHorizon) {
  // In row 8, 8 * b is -(1 + 10 * a), so the denominator a * x + 8 * b + 1 becomes a * (x - 10): 0
  // at column 10 and -2 * a at column 8. Taking both reciprocals from that of their product would
  // multiply infinity by 0.
  const double a = 1.0 / 128, b = -(1 + 10 * a) / 8;
  // Column 8 of that row shows the source's pixel (5, 3).
  const PerspectiveWarp warp = {
      {20, 20}, {16, 9}, {{5 * a + 0.25, 5 * b, 5 - 2}, {3 * a, 3 * b + 0.25, 3 - 2}, {a, b, 1}}};
  PerspectiveSpec spec(warp, whole, {nuqDataType8u, 1, nuqInterNearest}, nuqBorderReplicate);
  ASSERT_EQ(spec.status, nuqOk);
  const TestImage<uint8_t> src({20, 20}, 1);
  TestImage<uint8_t> dst({16, 9}, 1);
  std::vector<uint8_t> buffer(4096);
  EXPECT_EQ(nuqiWarpPerspectiveNearest_8u_C1R(src.pixels(), src.step(), dst.pixels(), dst.step(),
                                              {0, 0}, warp.dst, spec.data(), buffer.data()),
            nuqOk);
  EXPECT_EQ(dst.at(8, 8, 0), src.at(5, 3, 0));
}

// The horizon lies one to three columns past the last one, where nothing is drawn.
TEST(WarpPerspective, RaisesNoFloatExceptionsAtTheHorizon) {
  const TestImage<uint8_t> src({300, 300}, 1);
  // Widths 5 to 8 cover the four remainders of a division by 4, so rows end at different places
  // within a group of four pixels.
  for (int width = 5; width < 9; ++width) {
    for (int beyond = 0; beyond < 3; ++beyond) {
      // The denominator 1 - x / (width + beyond) stays positive up to the last column. With width
      // 8 and beyond 0, it is 1 / 8 at column 7, which shows source column 56, far inside the 300.
      const PerspectiveWarp warp = {
          {300, 300}, {width, 9}, {{1, 0, 0}, {0, 1, 0}, {-1.0 / (width + beyond), 0, 1}}};
      for (NuqInterpolation interpolation : interpolations) {
        PerspectiveSpec spec(
            warp, whole, {nuqDataType8u, 1, interpolation, 0, 0.5}, nuqBorderTransparent);
        ASSERT_EQ(spec.status, nuqOk);
        TestImage<uint8_t> dst({width, 9}, 1);
        std::vector<uint8_t> buffer(4096);
        const auto function = interpolation == nuqInterNearest  ? nuqiWarpPerspectiveNearest_8u_C1R
                              : interpolation == nuqInterLinear ? nuqiWarpPerspectiveLinear_8u_C1R
                                                                : nuqiWarpPerspectiveCubic_8u_C1R;
        // Starts once the spec is ready, so the traps apply to drawing and not to init.
        const FloatScope scope(traps);
        EXPECT_EQ(function(src.pixels(), src.step(), dst.pixels(), dst.step(), {0, 0}, warp.dst,
                           spec.data(), buffer.data()),
                  nuqOk);
      }
    }
  }
}

// Two denominators share a division, unless their product is too large.
TEST(WarpPerspective, DoesntDependOnTheScaleOfTheMatrix) {
  const TestImage<uint8_t> src({20, 20}, 1);
  const auto draw = [&](double scale) {
    // At scale 2^507, the denominator is (0.5 * x + 1) * 2^507. Near column 62 it reaches 32 *
    // 2^507, and the product of two such values is 2^1024, which a double can't hold. So the 200
    // columns have pairs on both sides of this limit.
    PerspectiveWarp warp = {{20, 20}, {200, 9}, {{8, 0, 1}, {0, 9, 4}, {0.5, 0, 1}}};
    for (auto& row : warp.coeffs) {
      for (double& coefficient : row) coefficient *= scale;
    }
    PerspectiveSpec spec(warp, whole, {nuqDataType8u, 1, nuqInterNearest}, nuqBorderReplicate);
    EXPECT_EQ(spec.status, nuqOk);
    std::vector<uint8_t> dst(200 * 9), buffer(32768);
    EXPECT_EQ(nuqiWarpPerspectiveNearest_8u_C1R(src.pixels(), src.step(), dst.data(), 200, {0, 0},
                                                warp.dst, spec.data(), buffer.data()),
              nuqOk);
    return dst;
  };
  // A power of two as the scale changes exponents but no digits, so the images must match exactly.
  EXPECT_EQ(draw(0x1p507), draw(1));
}

TEST(WarpPerspective, RestoresTheFloatEnvironment) {
  PerspectiveSpec spec(warpWith({20, 20}, {20, 20}, identity), whole,
                       {nuqDataType32f, 1, nuqInterCubic, 0.5, 0.25}, nuqBorderTransparent);
  std::vector<float> src(400, 1e-38f), dst(400, 1);
  std::vector<uint8_t> buffer(4096);
  // Selects an unusual rounding mode and clears the underflow flag, so that a warp that doesn't
  // restore them is noticed.
  const uint32_t before = ownSetMxcsrBits(mxcsr::roundDown, mxcsr::rounding | mxcsr::underflowFlag);
  const uint32_t expected = ownGetMxcsr();
  nuqiWarpPerspectiveCubic_32f_C1R(
      src.data(), 80, dst.data(), 80, {0, 0}, {20, 20}, spec.data(), buffer.data());
  const uint32_t after = ownGetMxcsr();
  // Comes before the checks, so that they run with the usual rounding again.
  ownSetMxcsr(before);
  constexpr uint32_t kept = mxcsr::rounding | mxcsr::flushToZero | mxcsr::allMasks;
  EXPECT_EQ(after & (kept | mxcsr::underflowFlag), expected & (kept | mxcsr::underflowFlag));
  // Pixel (10, 10) lies well inside. The source's 1e-38 is below the smallest normal float, about
  // 1.18e-38, and the 0 shows that drawing flushes such values, although the caller's setting must
  // be unchanged afterwards.
  EXPECT_EQ(dst[210], 0);
}

TEST(WarpPerspective, AcceptsSpecsOfAffineWarps) {
  const NuqAffineCoeffs coeffs = {{0.8, 0.3, -2}, {-0.2, 0.9, 3}};
  const NuqSize size = {30, 25};
  const TestImage<uint8_t> src({30, 25}, 3);
  const auto expectSame = [&](auto init, auto affine, auto perspective) {
    std::vector<uint8_t> spec(4096), buffer(8192);
    ASSERT_EQ(init(size, size, nuqDataType8u, coeffs, nuqWarpBackward, 3, nuqBorderReplicate,
                   nullptr, 0, spec.data()),
              nuqOk);
    TestImage<uint8_t> dst({30, 25}, 3), expected = dst;
    affine(src.pixels(), src.step(), expected.pixels(), expected.step(), {0, 0}, size, spec.data(),
           buffer.data());
    // With an affine spec, there is no warning that the tile is clipped.
    EXPECT_EQ(perspective(src.pixels(), src.step(), dst.pixels(), dst.step(), {0, 0}, {31, 26},
                          spec.data(), buffer.data()),
              nuqOk);
    ASSERT_SAME_IMAGE(dst, expected);
  };
  expectSame(
      nuqiWarpAffineNearestInit, nuqiWarpAffineNearest_8u_C3R, nuqiWarpPerspectiveNearest_8u_C3R);
  expectSame(
      nuqiWarpAffineLinearInit, nuqiWarpAffineLinear_8u_C3R, nuqiWarpPerspectiveLinear_8u_C3R);
  expectSame(
      [](auto... arguments) {
        // The cubic init takes two more numbers after the channels and a buffer at the end. This
        // wrapper inserts them, so that expectSame can call it like the other two.
        const auto cubicInit = [&](NuqSize src, NuqSize dst, NuqDataType type, auto* matrix,
                                   NuqWarpDirection direction, int32_t channels, auto... others) {
          char initBuffer[64];
          return nuqiWarpAffineCubicInit(
              src, dst, type, matrix, direction, channels, 0, 0.5, others..., initBuffer);
        };
        return cubicInit(arguments...);
      },
      nuqiWarpAffineCubic_8u_C3R, nuqiWarpPerspectiveCubic_8u_C3R);
}

}  // namespace
}  // namespace nuqi::test
