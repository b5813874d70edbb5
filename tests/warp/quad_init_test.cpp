/*
 * Checks how specs for warps between quadrangles are sized and initialized, and what the warps
 * then draw and read. QuadWarp holds a full set of arguments; a test changes some of them,
 * getSize() and init() pass them on, and the spec is then inspected or given to a warp function. A
 * spec means something only after init(). Affine warps follow three vertices and warn if the
 * fourth doesn't fit, so some tests expect a warning instead of nuqOk.
 */
#include <nuqi/warp_quad.h>

#include "tests/support/traps.h"
#include "tests/warp/perspective_support.h"

namespace nuqi::test {
namespace {

// The defaults map the corner pixels of a 100 x 100 image to themselves, hence 99 and not 100. A
// test that changes one field gets the status of that change alone.
struct QuadWarp {
  NuqSize src = {100, 100};
  NuqQuad srcQuad = {{0, 0}, {99, 0}, {99, 99}, {0, 99}};
  // Separate from the array so that a test can pass null. It points into this object, so a copied
  // QuadWarp would still refer to the quadrangle of the original.
  const double (*srcPointer)[2] = srcQuad;
  NuqSize dst = {100, 100};
  NuqQuad dstQuad = {{0, 0}, {99, 0}, {99, 99}, {0, 99}};
  NuqWarpTransform transform = nuqWarpAffine;
  NuqDataType type = nuqDataType8u;
  int32_t channels = 1;
  NuqInterpolation interpolation = nuqInterNearest;
  NuqBorderType border = nuqBorderTransparent;
  int32_t smoothEdge = 0;

  // The query takes neither the channel count nor smoothEdge, so errors in those can only surface
  // in init().
  NuqStatus getSize(int32_t* bytes) const {
    int32_t initBytes;
    return nuqiWarpQuadGetSize(
        src, srcPointer, dst, dstQuad, transform, type, interpolation, border, bytes, &initBytes);
  }
  NuqStatus init(void* spec) const {
    if (interpolation == nuqInterCubic) {
      char initBuffer[64];
      return nuqiWarpQuadCubicInit(src, srcPointer, dst, dstQuad, transform, type, channels, 0, 0.5,
                                   border, warpBorderValue, smoothEdge, spec, initBuffer);
    }
    // Interpolations other than nearest and cubic end up in the linear initializer.
    return (interpolation == nuqInterNearest ? nuqiWarpQuadNearestInit : nuqiWarpQuadLinearInit)(
        src, srcPointer, dst, dstQuad, transform, type, channels, border, warpBorderValue,
        smoothEdge, spec);
  }
};

// Arrays can't be assigned, so the four vertices are copied as eight consecutive doubles. The
// parameter is really a pointer: the caller's array is changed.
void set(NuqQuad quad, const NuqQuad values) {
  std::copy_n(&values[0][0], 8, &quad[0][0]);
}

TEST(WarpQuad, WarnsOfQuadranglesOutside) {
  struct Case {
    NuqQuad srcQuad, dstQuad;
    NuqInterpolation interpolation;
    NuqStatus status;
    // What the spec itself remembers. It differs from the returned status for a quadrangle that
    // isn't a parallelogram: init() reports that, but the spec holds nuqOk.
    NuqStatus warning;
  };
  // In the third case, the fourth vertex becomes (0, 0) + (99, 99) - (99, 0) = (0, 99) instead of
  // (5, 99). In the last one, source column x lands at (x + 64) / 2, so the part with pixels
  // starts at column 32 and there is no warning.
  const Case cases[] = {
      {{{0, 0}, {99, 0}, {99, 99}, {0, 99}},
       {{0, 0}, {99, 0}, {99, 99}, {0, 99}},
       nuqInterNearest,
       nuqOk,
       nuqOk},
      // Cubics also have outer pixels.
      {{{0, 0}, {99, 0}, {99, 99}, {0, 99}},
       {{0, 0}, {99, 0}, {99, 99}, {0, 99}},
       nuqInterCubic,
       nuqOk,
       nuqOk},
      // The fourth vertex is replaced by the one that completes a parallelogram.
      {{{0, 0}, {99, 0}, {99, 99}, {0, 99}},
       {{0, 0}, {99, 0}, {99, 99}, {5, 99}},
       nuqInterNearest,
       nuqWarnNotParallelogram,
       nuqOk},
      {{{0, 0}, {99, 0}, {99, 99}, {0, 99}},
       {{200, 0}, {299, 0}, {299, 99}, {200, 99}},
       nuqInterNearest,
       nuqWarnQuadOutside,
       nuqWarnQuadOutside},
      // Only the right half of the source quadrangle lies in the source.
      {{{-64, 0}, {64, 0}, {64, 32}, {-64, 32}},
       {{0, 0}, {64, 0}, {64, 32}, {0, 32}},
       nuqInterLinear,
       nuqOk,
       nuqOk},
  };
  for (const Case& each : cases) {
    QuadWarp warp;
    set(warp.srcQuad, each.srcQuad);
    set(warp.dstQuad, each.dstQuad);
    warp.interpolation = each.interpolation;
    int32_t bytes = 0;
    EXPECT_EQ(warp.getSize(&bytes), each.status);
    // The buffer is as large as getSize() asked for, which holds init() to the size it reported.
    ExactBuffer spec(bytes);
    EXPECT_EQ(warp.init(spec.data()), each.status);
    EXPECT_EQ(warp::Spec::in(spec.data()).warning, each.warning);
  }
}

TEST(WarpQuad, ChecksItsArguments) {
  const double nan = std::numeric_limits<double>::quiet_NaN();
  struct Case {
    NuqStatus sizeStatus, status;
    std::function<void(QuadWarp&)> change;
  };
  // Swapping the first two source vertices makes the sides from (0, 0) to (99, 99) and from (0,
  // 99) to (99, 0) cross. A border of 0xF1 with linear interpolation is the one case that the
  // query refuses and init() accepts.
  const Case cases[] = {
      {nuqErrBorderType, nuqErrBorderType, [](auto& a) { a.border = nuqBorderConstant; }},
      {nuqErrBorderType, nuqErrBorderType, [](auto& a) { a.border = 0xF1; }},
      {nuqErrBorderType, nuqOk, [](auto& a) { a.border = 0xF1, a.interpolation = nuqInterLinear; }},
      {nuqErrNullPointer, nuqErrNullPointer, [](auto& a) { a.srcPointer = nullptr; }},
      {nuqErrSize, nuqErrSize, [](auto& a) { a.dst.width = 0; }},
      {nuqErrSizeOverflow, nuqErrSizeOverflow, [](auto& a) { a.dst.width = 0x2000000; }},
      {nuqErrDataType, nuqErrDataType,
       [](auto& a) { a.type = nuqDataType64f, a.transform = nuqWarpPerspective; }},
      {nuqErrWarpTransform, nuqErrWarpTransform, [](auto& a) { a.transform = 2; }},
      {nuqOk, nuqErrChannelCount, [](auto& a) { a.channels = 2; }},
      {nuqOk, nuqErrNotSupported, [](auto& a) { a.smoothEdge = 1, a.border = 0xF6; }},
      {nuqErrSize, nuqErrSize, [](auto& a) { a.src.width = 1; }},
      {nuqErrQuad, nuqErrQuad, [](auto& a) { std::swap(a.srcQuad[0], a.srcQuad[1]); }},
      {nuqErrQuad, nuqErrQuad, [=](auto& a) { a.dstQuad[2][0] = nan; }},
  };
  for (const Case& each : cases) {
    QuadWarp warp;
    each.change(warp);
    int32_t bytes = 0;
    // The size is fixed because the query fails in many of the cases and then gives none to use.
    ExactBuffer spec(4096);
    EXPECT_EQ(warp.getSize(&bytes), each.sizeStatus) << "case " << &each - cases;
    EXPECT_EQ(warp.init(spec.data()), each.status) << "case " << &each - cases;
  }
}

// Vertices are mapped to vertices, and only the quadrangle is drawn.
TEST(WarpQuad, MapsOneQuadrangleToAnother) {
  // In row 30, the left side of the image, from (5, 5) to (10, 40), is at x = 5 + 5 * 25 / 35 =
  // 8.6, so column 9 is the first one inside. The affine transform given by the first three
  // vertices sends (5, 30) to about (-21, 35), and the row then starts at the destination's edge.
  const NuqQuad source = {{10, 5}, {30, 10}, {35, 40}, {5, 30}};
  const NuqQuad image = {{5, 5}, {50, 10}, {45, 45}, {10, 40}};
  const TestImage<uint8_t> src({60, 60}, 1);
  std::vector<uint8_t> buffer(16384);
  for (NuqWarpTransform transform : {nuqWarpAffine, nuqWarpPerspective}) {
    QuadWarp warp;
    set(warp.srcQuad, source);
    set(warp.dstQuad, image);
    warp.src = warp.dst = {60, 60};
    warp.transform = transform;
    warp.border = nuqBorderConstant | nuqBorderInMemoryAll;
    int32_t bytes = 0;
    const NuqStatus expected = transform == nuqWarpAffine ? nuqWarnNotParallelogram : nuqOk;
    ASSERT_EQ(warp.getSize(&bytes), expected);
    ExactBuffer spec(bytes);
    ASSERT_EQ(warp.init(spec.data()), expected);
    // An affine transform has its own fourth vertex, which lies far to the left, and draws up to
    // there.
    EXPECT_EQ(warp::Spec::in(spec.data()).inner.of(30).first, transform == nuqWarpAffine ? 0 : 9);
    TestImage<uint8_t> dst({60, 60}, 1);
    // The perspective function draws from the specs of both transforms.
    EXPECT_EQ(nuqiWarpPerspectiveNearest_8u_C1R(src.pixels(), src.step(), dst.pixels(), dst.step(),
                                                {0, 0}, warp.dst, spec.data(), buffer.data()),
              nuqOk);
    const auto at = [&](const TestImage<uint8_t>& pixels, const double(&vertex)[2]) {
      return pixels.at(static_cast<int>(vertex[0]), static_cast<int>(vertex[1]), 0);
    };
    // The affine warp doesn't reach the given fourth vertex, so only three are compared.
    for (int i = 0; i < (transform == nuqWarpAffine ? 3 : 4); ++i) {
      EXPECT_EQ(at(dst, image[i]), at(src, source[i])) << "vertex " << i;
    }
    // Both points lie outside the drawn area with either transform: one above and left of it, one
    // right of the rightmost vertex at x = 50.
    EXPECT_EQ(dst.at(2, 2, 0), warpBorderValue[0]);
    EXPECT_EQ(dst.at(55, 30, 0), warpBorderValue[0]);
  }
}

// With three columns or rows, only the middle one has neighbours on both sides, and none has as
// many as a cubic needs.
TEST(WarpQuad, ReadsNothingOutsideNarrowSources) {
  for (const NuqSize size : {NuqSize{3, 8}, {8, 3}}) {
    QuadWarp warp;
    const double right = size.width - 1, bottom = size.height - 1;
    const NuqQuad source = {{0, 0}, {right, 0}, {right, bottom}, {0, bottom}};
    set(warp.srcQuad, source);
    // Enlarges by two: i / 2 is the vertex and i % 2 the axis. Three columns end at 2, which
    // becomes 4, so the destination needs 2 * 3 - 1 = 5 columns, and the odd ones fall halfway
    // between pixels.
    for (int i = 0; i < 8; ++i) warp.dstQuad[i / 2][i % 2] = 2 * source[i / 2][i % 2];
    warp.src = size, warp.dst = {2 * size.width - 1, 2 * size.height - 1};
    warp.interpolation = nuqInterCubic;
    TestImage<uint8_t> src({size.width, size.height}, 1), dst({warp.dst.width, warp.dst.height}, 1);
    // Weights that add up to one keep a constant image constant, whichever pixels near the edge
    // are used.
    src.fillWith({100});
    std::vector<uint8_t> spec(4096), buffer(4096);
    ASSERT_EQ(warp.init(spec.data()), nuqOk);
    EXPECT_EQ(nuqiWarpAffineCubic_8u_C1R(src.pixels(), src.step(), dst.pixels(), dst.step(), {0, 0},
                                         warp.dst, spec.data(), buffer.data()),
              nuqOk);
    dst.forEach([&](int x, int y, int) { EXPECT_EQ(dst.at(x, y), 100) << x << ", " << y; });
  }
}

// Photographed pages are straightened by their corners. A cubic must draw the same pixels as a
// linear warp.
TEST(WarpQuad, CubicsDrawTheSamePixelsAsLinearWarps) {
  std::mt19937& engine = randomEngine();
  for (int i = 0; i < 200; ++i) {
    QuadWarp warp;
    // Adds 0 to 19, so the corners stay within 0 to 19 or 80 to 99. That keeps them in the image
    // and the page convex.
    const auto near = [&](int coordinate) { return coordinate + static_cast<int>(engine() % 20); };
    const NuqQuad page = {{double(near(0)), double(near(0))},
                          {double(near(80)), double(near(0))},
                          {double(near(80)), double(near(80))},
                          {double(near(0)), double(near(80))}};
    set(warp.srcQuad, page);
    warp.transform = nuqWarpPerspective;
    warp.interpolation = nuqInterLinear;
    std::vector<uint8_t> linear(4096), cubic(4096);
    ASSERT_EQ(warp.init(linear.data()), nuqOk);
    warp.interpolation = nuqInterCubic;
    ASSERT_EQ(warp.init(cubic.data()), nuqOk);
    for (int y = 0; y < 100; ++y) {
      // The full extent of a cubic is in `outer`, that of a linear warp in `inner`, so different
      // members are compared.
      const warp::Span drawn = warp::Spec::in(cubic.data()).outer.of(y);
      const warp::Span expected = warp::Spec::in(linear.data()).inner.of(y);
      EXPECT_EQ(std::pair(drawn.first, drawn.last), std::pair(expected.first, expected.last)) << y;
    }
  }
}

// The last points of a row don't fill a group, and what follows them may lie anywhere, also on the
// horizon. There is nothing in memory around the source.
TEST(WarpQuad, ReadsNothingOutsideTheQuadrangle) {
  for (Placement placement : {Placement::StartsAtGuard, Placement::EndsAtGuard}) {
    const TestImage<uint8_t> src({40, 40, placement}, 1);
    // Seventeen successive widths leave every possible remainder for groups of up to 16 points.
    for (int right = 20; right < 37; ++right) {
      QuadWarp warp;
      const double edge = right;
      // The image narrows to the right until its upper and lower sides meet on the horizon, a
      // vertical line just beyond the right side. For right = 20, the height shrinks from 38 to
      // 3.3 over 18 columns and reaches zero at x = 19.7.
      const NuqQuad inside = {{2, 2}, {edge, 2}, {edge, 36}, {2, 36}},
                    image = {{0, 0}, {edge - 2, edge / 3}, {edge - 2, edge / 2}, {0, 38}};
      set(warp.srcQuad, inside);
      set(warp.dstQuad, image);
      warp.src = warp.dst = {40, 40};
      warp.transform = nuqWarpPerspective;
      warp.interpolation = nuqInterCubic;
      warp.border = nuqBorderConstant | nuqBorderInMemoryAll;
      std::vector<uint8_t> spec(4096), buffer(8192);
      ASSERT_EQ(warp.init(spec.data()), nuqOk);
      TestImage<uint8_t> dst({40, 40}, 1);
      // Opened after the spec and the images are made, so that its settings apply to the warp and
      // not to the preparations.
      const FloatScope scope(traps);
      ASSERT_EQ(nuqiWarpPerspectiveCubic_8u_C1R(src.pixels(), src.step(), dst.pixels(), dst.step(),
                                                {0, 0}, warp.dst, spec.data(), buffer.data()),
                nuqOk);
    }
  }
}

// The first row shows the source's first row. Rounding errors move some of its points beyond the
// range of integers.
TEST(WarpQuad, DrawsTheFirstRowIfCoordinatesOverflowIntegers) {
  const NuqSize size = {71, 9};
  std::vector<uint8_t> src(size.width * size.height, 7);
  std::fill_n(src.begin(), size.width, 1);
  for (int width = 65; width < 100; ++width) {
    QuadWarp warp;
    const double right = width - 1;
    // One row down in the image is about 5e198 rows down in the source, so the tiniest error in y
    // is enormous there. The varying width changes how the steps along x are rounded.
    const NuqQuad stretched = {{18, 0}, {62, 0}, {62, 1e200}, {18, 6}},
                  image = {{0, 0}, {right, 0}, {right, 21}, {0, 21}};
    set(warp.srcQuad, stretched);
    set(warp.dstQuad, image);
    warp.src = size, warp.dst = {width, 22};
    warp.transform = nuqWarpAffine;
    warp.interpolation = nuqInterNearest;
    std::vector<uint8_t> spec(4096), buffer(8192), dst(width);
    ASSERT_EQ(warp.init(spec.data()), nuqWarnNotParallelogram);
    // Only the first of the 22 rows is requested, and dst has room for no more. A pixel taken from
    // another source row would be 7 instead of 1.
    ASSERT_EQ(nuqiWarpAffineNearest_8u_C1R(src.data(), size.width, dst.data(), width, {0, 0},
                                           {width, 1}, spec.data(), buffer.data()),
              nuqOk);
    EXPECT_EQ(dst, std::vector<uint8_t>(width, 1)) << width;
  }
}

}  // namespace
}  // namespace nuqi::test
