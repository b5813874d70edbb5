// Smooth edges, and pixels at the edges of the source and the destination.
#include <nuqi/warp_geometry.h>

#include <cmath>

#include "tests/warp/bilinear_support.h"

namespace nuqi::test {
namespace {

// Tests draw each image twice, with this value and with plain nuqInterNearest, so that a
// difference between the two results can only come from smoothing.
constexpr NuqInterpolation smoothNearest = nuqInterNearest | nuqInterSmoothEdge;

// Blends the slanted edges of a quadrangle that isn't mirrored, and was drawn without smooth edges.
// Midway between two integers, the last bits of the weights decide, so the result itself is
// accepted there.
template <typename T>
void smoothSlantedEdges(TestImage<T>& image, const TestImage<T>& result, const NuqQuad quad,
                        const NuqRect& roi) {
  // The pixel (x, y) just outside an edge keeps `weight` of its own value and takes the rest from
  // its inner neighbour. If either of them lies outside the region, the pixel stays as it is. Near
  // a vertex, a pixel can be blended by two edges; the second one starts from the result of the
  // first, so the order of the edges matters.
  const auto blend = [&](double x, double y, double insideX, double insideY, double weight) {
    const auto isWithin = [&](double px, double py) {
      return px >= roi.x && px < roi.x + roi.width && py >= roi.y && py < roi.y + roi.height;
    };
    if (!isWithin(x, y) || !isWithin(insideX, insideY)) return;
    for (int c = 0; c < image.channels(); ++c) {
      const double own = image.at(static_cast<int>(x), static_cast<int>(y), c);
      const double other = image.at(static_cast<int>(insideX), static_cast<int>(insideY), c);
      double value = own * weight + other * (1 - weight);
      // For a blend of 41.5, both 41 and 42 are accepted, and the one found is stored. If 45 is
      // found, 42 is stored instead, so that the caller's comparison fails.
      if (std::is_integral_v<T>) {
        const double found = result.at(static_cast<int>(x), static_cast<int>(y), c);
        value = std::abs(found - value) < 0.5 + 1e-9 ? found : std::floor(value + 0.5);
      }
      image.set(static_cast<int>(x), static_cast<int>(y), c, static_cast<T>(value));
    }
  };
  for (int i = 0; i < 4; ++i) {
    const double *const from = quad[i], *const to = quad[(i + 1) % 4];
    const double dx = to[0] - from[0], dy = to[1] - from[1];
    // Horizontal and vertical edges aren't blended, even at fractional coordinates. Skipping them
    // also keeps an edge without length from dividing zero by zero.
    if (dx == 0 || dy == 0) continue;
    // This is the index of the axis to step along: 1 steps through rows, 0 through columns. Each
    // step then crosses the edge at one point, between two neighbours on the other axis. An edge
    // of exactly 45 degrees steps through columns.
    const int along = std::abs(dy) > std::abs(dx) ? 1 : 0;  // rows that a steep edge crosses
    const double slope = along == 1 ? dx / dy : dy / dx;
    const double first = std::min(from[along], to[along]), last = std::max(from[along], to[along]);
    for (double k = std::ceil(first); k <= last; ++k) {
      const double coordinate = from[1 - along] + slope * (k - from[along]);
      // An edge through a pixel's centre has no pixel partly outside. The tolerance matters
      // because a rounding error of either sign would otherwise choose a neighbour one pixel away.
      // The edge from (6, 6) to (26, 10) gets here at columns 6, 11, 16, 21 and 26.
      if (std::abs(coordinate - std::round(coordinate)) < 1e-9) continue;
      // Seen along an edge, the inside lies to its right.
      const bool isBefore = along == 1 ? dy > 0 : dx < 0;
      // For the edge from (30, 5) to (27.3, 29.6), row 6 is crossed at about 29.89. The edge runs
      // downwards, so the inside is column 29 and the outside column 30. The weight is 0.11: pixel
      // 30 keeps 11% of its value and takes 89% from pixel 29.
      const double inside = isBefore ? std::floor(coordinate) : std::ceil(coordinate);
      const double outside = isBefore ? std::ceil(coordinate) : std::floor(coordinate);
      const double weight = std::abs(coordinate - outside);
      if (along == 1) {
        blend(outside, k, inside, k, weight);
      } else {
        blend(k, outside, k, inside, weight);
      }
    }
  }
}

TEST(WarpBilinear, SmoothsSlantedEdges) {
  // The destination region ends at column 36 and row 32, before the image does. The third
  // quadrangle extends past it on all sides, which exercises the region checks in
  // smoothSlantedEdges.
  const NuqRect srcRoi = {0, 0, 17, 17}, dstRoi = {2, 3, 35, 30};
  const NuqQuad quads[] = {
      {{10.25, 5}, {30, 5}, {27.3, 29.6}, {12.5, 20.7}},
      {{6, 6}, {26, 10}, {30, 30}, {10, 26}},  // passes through the centres of pixels
      {{-5, 10.2}, {12.7, -8}, {50.1, 19}, {20, 45}}};
  const auto expectSmooth = [&]<typename T>(const Form<T>& form) {
    const TestImage<T> src({20, 20}, form.channels);
    const TestImage<T> before({40, 36}, form.channels);
    for (const NuqQuad& quad : quads) {
      NuqBilinearCoeffs coeffs;
      ASSERT_EQ(nuqiGetBilinearTransform(srcRoi, quad, coeffs), nuqOk);
      const auto draw = [&](TestImage<T>& dst, NuqInterpolation interpolation) {
        return warp(form, nuqWarpForward, src, srcRoi, dst, dstRoi, coeffs, interpolation);
      };
      // Both copies start with the same pixels, so whatever lies outside the quadrangle agrees,
      // and blends mix with the same background.
      TestImage<T> dst = before, expected = before;
      EXPECT_EQ(draw(dst, smoothNearest), nuqOk);
      EXPECT_EQ(draw(expected, nuqInterNearest), nuqOk);
      smoothSlantedEdges(expected, dst, quad, dstRoi);
      dst.forEach([&](int x, int y, int c) {
        // Integers must match exactly, because smoothSlantedEdges has already adopted either
        // result of a tie. Floats get a tolerance instead.
        ASSERT_NEAR(dst.at(x, y, c), expected.at(x, y, c), std::is_integral_v<T> ? 0 : 1e-3)
            << x << ", " << y << " in " << &quad - quads;
      });
    }
  };
  expectSmooth(forms<uint8_t>()[0]);
  expectSmooth(forms<uint16_t>()[1]);
  expectSmooth(forms<float>()[2]);
}

TEST(WarpBilinear, DoesntSmoothSomeEdges) {
  const Form<uint8_t> form = forms<uint8_t>()[0];
  const TestImage<uint8_t> src({20, 20}, 1);
  const NuqRect srcRoi = {0, 0, 17, 17}, dstRoi = {0, 0, 40, 36};
  const NuqQuad slanted = {{10.25, 5}, {30, 5}, {27.3, 29.6}, {12.5, 20.7}};
  // All sides are parallel to the axes but lie between pixels, so fractional coordinates alone
  // must not cause smoothing.
  const NuqQuad level = {{10.25, 5.5}, {30.5, 5.5}, {30.5, 20.5}, {10.25, 20.5}};
  // The region's last column and row are 16. The first quadrangle lies within it, while the second
  // has a vertex at column 19, which is still in the image but no longer in the region.
  const NuqQuad inside = {{1, 1}, {9, 2}, {10, 11}, {2, 10}},
                beyond = {{1, 1}, {19, 2}, {9, 9}, {2, 9}};
  // Reports whether at least one pixel differs between a smooth and a plain drawing on equal
  // backgrounds.
  const auto isSmoothed = [&](const auto& draw) {
    TestImage<uint8_t> dst({40, 36}, 1), plain = dst;
    EXPECT_EQ(draw(dst, smoothNearest), nuqOk);
    EXPECT_EQ(draw(plain, nuqInterNearest), nuqOk);
    bool isSame = true;
    dst.forEach([&](int x, int y, int) { isSame &= dst.at(x, y) == plain.at(x, y); });
    return !isSame;
  };
  const auto quads = [&](const NuqQuad& from, const NuqQuad& to) {
    return [&](TestImage<uint8_t>& dst, NuqInterpolation interpolation) {
      return warpQuad(form, src, srcRoi, from, dst, dstRoi, to, interpolation);
    };
  };
  // This positive case shows that the comparison can detect smoothing, which gives the negative
  // ones below their meaning.
  EXPECT_TRUE(isSmoothed(quads(inside, slanted)));
  EXPECT_FALSE(isSmoothed(quads(beyond, slanted)));
  EXPECT_FALSE(isSmoothed(quads(inside, level)));
  // The edges of the drawn area are slanted here, too, but a backward warp is expected to ignore
  // the flag.
  const NuqBilinearCoeffs rotation = {{0, 0.5, 0.25, 0}, {0, -0.25, 0.5, 4}};
  EXPECT_FALSE(isSmoothed([&](TestImage<uint8_t>& dst, NuqInterpolation interpolation) {
    return warp(form, nuqWarpBackward, src, srcRoi, dst, dstRoi, rotation, interpolation);
  }));
}

// Very thin quadrangles amplify rounding errors, so that points can lie far outside the source.
TEST(WarpBilinear, ReadsNothingOutsideTheSource) {
  // `size` is an exponent: widths and slants range from 1e-14 to 100 pixels.
  std::uniform_real_distribution<double> coordinate(-10, 50), size(-14, 2);
  auto& random = randomEngine();
  const NuqRect srcRoi = {0, 0, 30, 9}, dstRoi = {0, 0, 40, 36};
  int drawn = 0;
  for (int i = 0; i < 3000; ++i) {
    // The form repeats every 3 images, the placement every 2 and the source quadrangle every 5, so
    // 30 successive images cover all combinations.
    const Form<uint8_t> form = forms<uint8_t>()[i % 3];
    const Placement placement = i % 2 == 0 ? Placement::EndsAtGuard : Placement::StartsAtGuard;
    TestImage<uint8_t> src({30, 9, placement}, form.channels), dst({40, 36}, form.channels);
    // With a source of 100 throughout and an empty destination, a drawn pixel must be about 100,
    // whichever points it was read from. Anything else was mixed with bytes from elsewhere.
    src.forEach([&](int x, int y, int c) { src.set(x, y, c, 100); });
    dst.forEach([&](int x, int y, int c) { dst.set(x, y, c, 0); });
    // A line with a small width.
    const double x = coordinate(random), y = coordinate(random), dx = coordinate(random),
                 dy = coordinate(random);
    const double width = std::pow(10, size(random)), slant = std::pow(10, size(random));
    const NuqQuad quad = {
        {x, y}, {x + dx, y + dy}, {x + dx + slant, y + dy + width}, {x, y + width}};
    const NuqInterpolation interpolation = 1 << random() % 3;
    const NuqQuad from = {{0, 0}, {29, 0}, {29, 8}, {0, 8}},
                  rotated = {{0, 4}, {10, 0}, {29, 4}, {9, 8}};
    const NuqStatus status =
        warpQuad(form, src, srcRoi, i % 5 == 0 ? rotated : from, dst, dstRoi, quad, interpolation);
    // Such degenerate quadrangles may be refused, so the status isn't asserted. The count at the
    // end makes sure that enough of them were drawn for the test to mean something.
    drawn += status == nuqOk;
    dst.forEach([&](int px, int py, int c) {
      const int value = dst.at(px, py, c);
      ASSERT_TRUE(value == 0 || std::abs(value - 100) <= 1) << value;
    });
  }
  EXPECT_GT(drawn, 300);
}

// Vertices that are so far away that rounding errors move the clipped outline out of the
// destination.
TEST(WarpBilinear, DrawsNothingOutsideTheDestination) {
  const Form<uint8_t> form = forms<uint8_t>()[0];
  const TestImage<uint8_t> src({8, 8}, 1);
  // In the first transform, source column 0 lands on row 3, but column 1 near -1e16, where doubles
  // are 2 apart and the row's contribution loses its last bit.
  const NuqBilinearCoeffs transforms[] = {
      {{0, -1e16, 1, 0}, {0, -1e16, 0, 3}},
      {{0, 0, 3e20, 0}, {0, 3e20, 2e20, -1}},
      {{0, 2, 3e20, 0}, {0, -3e20, 1e20, 1}},
      {{0, 1e10, 1, 0}, {0, 1e300, 0, 0}}};
  for (const NuqBilinearCoeffs& coeffs : transforms) {
    for (int height : {1, 8}) {
      // The unary plus turns the enumerator into an integer, since all elements of the list need
      // the same type.
      for (NuqInterpolation interpolation : {smoothNearest, +nuqInterLinear}) {
        TestImage<uint8_t> dst({8, height, Placement::OddAddress}, 1), surroundings = dst;
        EXPECT_EQ(warp(form, nuqWarpForward, src, {0, 0, 8, 8}, dst, {0, 0, 8, height}, coeffs,
                       interpolation),
                  nuqOk);
        // Copying the drawn pixels into the untouched copy leaves only the bytes around the pixels
        // to differ.
        dst.forEach([&](int x, int y, int) { surroundings.set(x, y, 0, dst.at(x, y)); });
        EXPECT_SAME_IMAGE(dst, surroundings) << &coeffs - transforms << ", " << height << " rows";
      }
    }
  }
}

// Columns and rows up to 2^31 - 1, from a source rotated by 90 degrees.
TEST(WarpBilinear, DrawsPixelsWithTheLargestIndices) {
  constexpr int end = INT32_MAX, step = 8;
  const uint8_t src[] = {1, 2, 3, 4, 5, 6, 7, 8, 9};
  std::vector<uint8_t> dst(3 * step), buffer(4096);
  // Places pixel (end - 2, end - 2) at the start of the small buffer. The row offset, 2147483645 *
  // 8, doesn't fit into an int, hence the 64-bit product.
  uint8_t* const origin = dst.data() - int64_t{end - 2} * step - (end - 2);
  // Source pixel (x, y) goes to column end - y and row end - 2 + x. The first row drawn is thus
  // the source's first column from bottom to top: 7, 4, 1.
  const NuqBilinearCoeffs toDestination = {{0, 0, -1, end}, {0, 1, 0, end - 2}};
  for (NuqInterpolation interpolation : {smoothNearest, +nuqInterLinear}) {
    EXPECT_EQ(nuqiWarpBilinear_8u_C1R(
                  src, {3, 3}, 3, {0, 0, 3, 3}, origin, step, {end - 2, end - 2, 3, 3},
                  toDestination, interpolation, buffer.data()),
              nuqOk);
    EXPECT_EQ(dst, (std::vector<uint8_t>{
                       7, 4, 1, 0, 0, 0, 0, 0, 8, 5, 2, 0, 0, 0, 0, 0, 9, 6, 3, 0, 0, 0, 0, 0}));
  }
}

// Points are tested, since the map to the source isn't affine. The last row shows the source's
// first row, apart from rounding errors, or lies slightly farther above it.
TEST(WarpBilinear, DrawsTheOutermostRow) {
  const std::vector<uint8_t> src(8 * 8, 9);
  std::vector<uint8_t> dst(4 * 4), buffer(4096);
  for (NuqInterpolation interpolation : {nuqInterNearest, nuqInterLinear, nuqInterLagrange}) {
    for (double above : {0.0, 5e-8, 7e-8}) {
      // Destination row y reads source row 0.3 - 0.1 * y - above, so row 3 reads row 0 or slightly
      // less. An overshoot of 5e-8 must still be drawn, one of 7e-8 must not.
      const NuqBilinearCoeffs bent = {{0.25, 1, 0, 0}, {0, 0, -0.1, 0.3 - above}};
      std::ranges::fill(dst, 0);
      EXPECT_EQ(nuqiWarpBilinearBack_8u_C1R(src.data(), {8, 8}, 8, {0, 0, 8, 8}, dst.data(), 4,
                                            {0, 0, 4, 4}, bent, interpolation, buffer.data()),
                nuqOk);
      std::vector<uint8_t> expected(4 * 4, 9);
      if (above > 6e-8) std::fill_n(&expected[12], 4, 0);
      EXPECT_EQ(dst, expected) << interpolation << ", " << above;
    }
  }
}

// Halfway down its right side, the quadrangle shows the source's first pixel.
TEST(WarpBilinear, DrawsTheFirstPixelOfASlantedSide) {
  // Along column 74, the source row is 9 - 18 * y / 16. Row 8 gives exactly 0 and is drawn; row 9
  // gives -1.125, which is above the source, and stays 0.
  const NuqQuad source = {{64, 9}, {0, 9}, {0, -9}, {64, -9}},
                image = {{6, 4}, {74, 0}, {74, 16}, {7, 16}};
  const std::vector<uint8_t> src(57 * 5, 9);
  std::vector<uint8_t> dst(75 * 17), buffer(4096);
  EXPECT_EQ(nuqiWarpBilinearQuad_8u_C1R(src.data(), {57, 5}, 57, {0, 0, 57, 5}, source, dst.data(),
                                        75, {0, 0, 75, 17}, image, nuqInterNearest, buffer.data()),
            nuqOk);
  EXPECT_EQ(dst[8 * 75 + 74], 9);
  EXPECT_EQ(dst[9 * 75 + 74], 0);
}

}  // namespace
}  // namespace nuqi::test
