/*
 * Checks linear affine warps down to the last bit where possible. For the broad test, interpolate
 * repeats the arithmetic expected of the library, whose order of operations depends on a pixel's
 * place in its row, and leaves some borders of resizes to fade. expectLinear passes it to
 * expectAffineWarp as the reference. The remaining tests draw images chosen for one difficulty
 * each, such as tails of rows, huge steps, infinite pixels or extreme factors. Some of them change
 * the floating-point environment and have to keep that change to the call under test.
 */
#include <cfenv>

#include "core/image.h"
#include "tests/support/checksum.h"
#include "tests/support/traps.h"
#include "tests/warp/support.h"

namespace nuqi::test {
namespace {

// How resizes blend with a constant border: along rows first above and below the source, along
// columns first elsewhere.
template <typename T>
float fade(const WarpPoint<T>& point) {
  // Rounds only once after the subtraction. The order of a and b matters for the last bit, which
  // is why the branches below don't share one formula.
  const auto between = [](float a, float b, float f) { return std::fma(b - a, f, a); };
  const int px = static_cast<int>(std::floor(point.x)), py = static_cast<int>(std::floor(point.y));
  const float fx = static_cast<float>(point.x - px), fy = static_cast<float>(point.y - py);
  // The rows py and py + 1 both belong to the source here, since last holds the index of the last
  // row. Only columns can lie outside.
  if (py >= 0 && py < point.last.height) {
    const auto column = [&](int x) {
      return between(point.pixel(x, py), point.pixel(x, py + 1), fy);
    };
    return between(column(px), column(px + 1), fx);
  }
  // The one source row that takes part: the first one above the source, the last one below it.
  const int edge = py < 0 ? 0 : point.last.height;
  // Row -1 is outside the source, so this reads the constant border, whichever side the point is
  // on.
  const float border = point.pixel(px, -1), left = point.pixel(px, edge),
              right = point.pixel(px + 1, edge);
  const bool isUpright = point.warp.coeffs[1][1] > 0;
  const float part = isUpright ? fy : 1 - fy;  // the weight of the lower one in the destination
  // Both branches compute the same blend but start from different ends: from the border if the
  // source row is the lower one in the destination, otherwise from the source row. Above an
  // upright source at y = -0.25, fy is 0.75, and the result is the border plus 0.75 times the
  // difference. If the image is upside down, the same point starts from the source row and gives
  // the border a weight of 0.25.
  return (py < 0) == isUpright ? std::fma(std::fma(right - left, fx, left - border), part, border)
                               : between(between(left, right, fx), border, part);
}

// Interpolates along columns first. Tails and pixels outside the source have other orders of
// operations.
template <typename T, int channels>
T interpolate(const WarpPoint<T>& point) {
  using Real = std::conditional_t<std::is_same_v<T, double>, double, float>;
  // A point inside may lie exactly on the last column. The first neighbour is then the one before
  // it, so that the second still exists: with last = 23, x = 23 gives column 22 and a fraction of
  // 1. Outside, the plain floor is kept and pixel() is asked for coordinates beyond the source.
  const auto neighbour = [&](double at, int last) {
    const int first = static_cast<int>(std::floor(at));
    return point.isInside ? std::min(first, last - 1) : first;
  };
  const int px = neighbour(point.x, point.last.width), py = neighbour(point.y, point.last.height);
  const Real fx = static_cast<Real>(point.x - px), fy = static_cast<Real>(point.y - py);
  const Real tl = point.pixel(px, py), tr = point.pixel(px + 1, py);
  const Real bl = point.pixel(px, py + 1), br = point.pixel(px + 1, py + 1);

  const bool isDouble = std::is_same_v<T, double>;
  // Pixels per group: eight for a single channel and four otherwise, half as many for doubles.
  const int group = (channels == 1 ? 8 : 4) / (isDouble ? 2 : 1);
  // A run of 13 pixels in groups of eight has a tail of 5. Pixels 8 to 11 have the indices 0 to 3
  // in it and form a group of four, and pixel 12 is left as a single one. Pixels in full groups
  // get a negative index. Only groups of eight can leave a tail of four or more.
  const int tail = point.runLength % group, indexInTail = point.index - (point.runLength - tail);
  const bool isFour = point.isInside && tail >= 4 && indexInTail >= 0 && indexInTail < 4;
  const bool isSingle = !point.isInside || (tail % 2 == 1 && point.index == point.runLength - 1);
  Real value;
  // Rows come first in this case and columns in the other. Both are equal mathematically but may
  // differ in the last bit.
  if (isFour && channels == 1 && std::is_unsigned_v<T>) {
    const Real top = std::fma(fx, tr - tl, tl), bottom = std::fma(fx, br - bl, bl);
    value = std::fma(fy, bottom - top, top);
  } else {
    const Real left = std::fma(fy, bl - tl, tl), right = std::fma(fy, br - tr, tr);
    // Among doubles with three channels, this concerns only the third channel of a single pixel.
    // The first two are computed with fma.
    const bool isRounded =
        isSingle && (channels == 1 || (isDouble && channels == 3 && point.channel == 2));
    // As written, the first form rounds the product and the sum separately. A compiler that is
    // allowed to contract them into an fma would round once and could change the last bit.
    value = isRounded ? left + (right - left) * fx : std::fma(fx, right - left, left);
  }
  // Axis-aligned warps are resizes, with their own order of operations. If a point lies exactly on
  // a pixel, rounding errors decide which neighbours it has.
  if (point.warp.isScaling() && (sizeof(T) == 2 || std::is_same_v<T, float>)) {
    // Returning the found value accepts it. Bytes and doubles don't come here and are always
    // compared with the computed value.
    const double tolerance = std::is_integral_v<T> ? 0.51 : 1e-3;
    // If neither fraction is 0, the point is clear of rows and columns of pixels, and fade picks
    // the right neighbours. Its result then has to match without a tolerance.
    if (point.isFading && fx != 0 && fy != 0) {
      value = fade(point);
    } else if (std::abs(point.found - value) <= tolerance) {
      return point.found;
    }
  }
  // nearbyint follows the current rounding mode. By default, halves go to the even neighbour, so
  // 2.5 becomes 2.
  if constexpr (std::is_integral_v<T>) {
    return static_cast<T>(std::clamp<float>(
        std::nearbyint(value), std::numeric_limits<T>::min(), std::numeric_limits<T>::max()));
  }
  return static_cast<T>(value);
}

template <typename T, int channels, typename Warp>
void expectLinear(NuqDataType type, Warp warp) {
  // The last parameter is the init buffer, which the linear init function doesn't take.
  const auto init = [](const AffineWarp& affine, NuqDataType dataType, int count,
                       NuqBorderType border, void* spec, void*) {
    return nuqiWarpAffineLinearInit(affine.src, affine.dst, dataType, affine.coeffs,
                                    nuqWarpBackward, count, border, warpBorderValue, 0, spec);
  };
  expectAffineWarp<T>(type, channels, nuqInterLinear, 1, warp, init, interpolate<T, channels>);
}

TEST(WarpAffineLinear, InterpolatesBetweenFourPixels) {
  FOR_EACH_WARP(nuqiWarpAffineLinear, expectLinear);
}

// The tails of rows are summed in a different order than groups of eight pixels. This only shows in
// a few of very many pixels.
TEST(WarpAffineLinear, LastBitsOfTailsAreUnchanged) {
  // All pixels of the tiles map into the source: for a width of 15, x is at most 0.9 * 14 + 0.01 *
  // 999 + 0.3 = 22.89 and y at most 900.8. No row is therefore interrupted by the border. The
  // shear keeps this from being a resize.
  constexpr AffineWarp affine = {{40, 1000}, {20, 1000}, {{0.9, 0.01, 0.3}, {0.1, 0.9, 0.3}}};
  WarpSpec spec(
      affine, nuqDataType16u, nuqInterLinear, nuqBorderTransparent, [&](void* data, void*) {
        return nuqiWarpAffineLinearInit(affine.src, affine.dst, nuqDataType16u, affine.coeffs,
                                        nuqWarpBackward, 1, nuqBorderTransparent, nullptr, 0, data);
      });
  TestImage<uint16_t> src({40, 1000}, 1), dst({20, 1000}, 1);
  fillReproducibly(src);
  // Columns to the right of each tile keep these values and enter the checksum, so they have to be
  // reproducible.
  fillReproducibly(dst);
  ExactBuffer buffer(4096);
  Checksum checksum;
  // One group of eight pixels, followed by tails of 0 to 7.
  for (int width = 8; width < 16; ++width) {
    EXPECT_EQ(nuqiWarpAffineLinear_16u_C1R(src.pixels(), src.step(), dst.pixels(), dst.step(),
                                           {0, 0}, {width, 1000}, spec.data(), buffer.data()),
              nuqOk);
    checksum.add(dst);
  }
  EXPECT_EQ(checksum.value(), 341005518);
}

// Row 1 shows the source's last row, apart from rounding errors. Warps of bytes aren't resizes.
TEST(WarpAffineLinear, DrawsTheSamePixelsAsAResize) {
  // Destination row y shows source row 3.7 - 0.7 * y. Row 0 lies at 3.7, below the last source row
  // 3, and stays 0 with the transparent border. Row 1 lies at 3, where a tiny error decides
  // whether it is drawn at all.
  constexpr AffineWarp affine = {{36, 4}, {24, 5}, {{-0.5, 0, 24.5}, {0, -0.7, 3.7}}};
  const auto draw = [&]<typename T>(NuqDataType type, auto warp, T brightness) {
    WarpSpec spec(affine, type, nuqInterLinear, nuqBorderTransparent, [&](void* data, void*) {
      return nuqiWarpAffineLinearInit(affine.src, affine.dst, type, affine.coeffs, nuqWarpBackward,
                                      1, nuqBorderTransparent, nullptr, 0, data);
    });
    const std::vector<T> src(36 * 4, brightness);
    std::vector<T> dst(24 * 5);
    ExactBuffer buffer(4096);
    EXPECT_EQ(warp(src.data(), 36 * sizeof(T), dst.data(), 24 * sizeof(T), NuqPoint{0, 0},
                   affine.dst, spec.data(), buffer.data()),
              nuqOk);
    // Converted to int so that images of bytes and of 16-bit pixels can be compared.
    return std::vector<int>(dst.begin(), dst.end());
  };
  // The source is uniform, so differences can only come from the choice of pixels that are drawn.
  EXPECT_EQ(draw(nuqDataType16u, nuqiWarpAffineLinear_16u_C1R, uint16_t{9}),
            draw(nuqDataType8u, nuqiWarpAffineLinear_8u_C1R, uint8_t{9}));
}

// Dark pixels blend with a white border. The last row is white, apart from rounding errors.
TEST(WarpAffineLinear, StaysWhiteWhenRoundingUpwards) {
  // The last row, 64, lies at 16 - 1e-9, almost one whole row below the last source row 15, so it
  // consists nearly entirely of border. A sum slightly above 65535 would be rounded up to 65536 in
  // this mode, which is 0 in 16 bits.
  constexpr AffineWarp affine = {{16, 16}, {50, 65}, {{0.3, 0, 0.1}, {0, 0.25, -1e-9}}};
  const double white = 65535;
  WarpSpec spec(affine, nuqDataType16u, nuqInterLinear, nuqBorderConstant, [&](void* data, void*) {
    return nuqiWarpAffineLinearInit(affine.src, affine.dst, nuqDataType16u, affine.coeffs,
                                    nuqWarpBackward, 1, nuqBorderConstant, &white, 0, data);
  });
  std::vector<uint16_t> src(16 * 16), dst(50 * 65);
  for (size_t i = 0; i < src.size(); ++i) src[i] = i % 7;
  ExactBuffer buffer(4096);
  std::fesetround(FE_UPWARD);
  nuqiWarpAffineLinear_16u_C1R(
      src.data(), 32, dst.data(), 100, {0, 0}, affine.dst, spec.data(), buffer.data());
  // Restored before the comparison, since the mode belongs to the thread and would affect the
  // tests that follow. Nothing in between may return early.
  std::fesetround(FE_TONEAREST);
  EXPECT_EQ(std::vector<uint16_t>(dst.end() - 50, dst.end()), std::vector<uint16_t>(50, white));
}

// The border may have the value that marks missing pixels, as in elevation maps: a huge number or a
// NaN. Here, the source exactly fills the destination, upside down, so that its last pixels are hit
// exactly or with a rounding error.
TEST(WarpAffineLinear, BordersDontAffectTheSource) {
  for (const double border : {-3.4e38, std::nan("")}) {
    for (int side = 2; side < 60; ++side) {
      // From 2 on, as side - 1 is a divisor. The last column maps to 6 and row 0 to 4, the last
      // column and row of the source, but only up to rounding: the product may come out slightly
      // larger than 6.
      const AffineWarp affine = {
          {7, 5}, {side, side}, {{6.0 / (side - 1), 0, 0}, {0, -4.0 / (side - 1), 4}}};
      WarpSpec spec(
          affine, nuqDataType32f, nuqInterLinear, nuqBorderConstant, [&](void* data, void*) {
            return nuqiWarpAffineLinearInit(
                affine.src, affine.dst, nuqDataType32f, affine.coeffs, nuqWarpBackward, 1,
                nuqBorderConstant, &border, 0, data);
          });
      // Even a weight of 1e-16 would let a border of -3.4e38 turn the 3 into about -3.4e22, and a
      // NaN spreads with a weight of 0, too. The comparison below would notice both, as a NaN
      // equals nothing.
      const std::vector<float> src(7 * 5, 3), expected(side * side, 3);
      std::vector<float> dst(side * side);
      ExactBuffer buffer(4096);
      EXPECT_EQ(nuqiWarpAffineLinear_32f_C1R(src.data(), 28, dst.data(), 4 * side, {0, 0},
                                             affine.dst, spec.data(), buffer.data()),
                nuqOk);
      EXPECT_EQ(dst, expected) << affine << ", border " << border;
    }
  }
}

// Also if only one pixel is drawn.
TEST(WarpAffineLinear, KeepsTheSignsOfZeros) {
  // The only pixel maps to (-0.5, -0.5), so the replicated border makes all four neighbours the
  // first pixel. Blending them as a + (b - a) * f would lose the sign: -0 minus -0 is +0, and
  // adding -0 to that gives +0.
  constexpr AffineWarp affine = {{4, 2}, {1, 1}, {{1, 0.5, -0.5}, {0.5, 1, -0.5}}};
  WarpSpec spec(affine, nuqDataType32f, nuqInterLinear, nuqBorderReplicate, [&](void* data, void*) {
    return nuqiWarpAffineLinearInit(affine.src, affine.dst, nuqDataType32f, affine.coeffs,
                                    nuqWarpBackward, 1, nuqBorderReplicate, nullptr, 0, data);
  });
  const float src[] = {-0.0f, -1, -1, -1, -1, -1, -1, -1};
  float dst = 1;
  ExactBuffer buffer(4096);
  EXPECT_EQ(nuqiWarpAffineLinear_32f_C1R(
                src, 16, &dst, 4, {0, 0}, affine.dst, spec.data(), buffer.data()),
            nuqOk);
  // Zeros of both signs equal 0, so the sign has to be tested separately.
  EXPECT_TRUE(dst == 0 && std::signbit(dst));
}

// Lies between 1 and 251: it fits into a byte and differs from the 0 of pixels that aren't drawn.
// Rows 256 apart have different values, such as 1 for row 0 and 6 for row 256.
constexpr int valueAt(int row) {
  return row % 251 + 1;
}

// Draws a column of eight pixels from a source whose rows overlap: the step is one pixel.
template <typename T, typename Warp>
std::vector<T> drawColumn(NuqDataType type, Warp warp, NuqSize src, NuqWarpDirection direction,
                          const NuqAffineCoeffs& coeffs) {
  const NuqSize dst = {1, 8};
  int32_t specSize = 0, initSize = 0;
  EXPECT_EQ(nuqiWarpAffineGetSize(src, dst, type, coeffs, nuqInterLinear, direction,
                                  nuqBorderTransparent, &specSize, &initSize),
            nuqOk);
  ExactBuffer spec(specSize), buffer(4096);
  EXPECT_EQ(nuqiWarpAffineLinearInit(src, dst, type, coeffs, direction, 1, nuqBorderTransparent,
                                     nullptr, 0, spec.data()),
            nuqOk);
  std::vector<T> pixels, results(8);
  // With a step of one pixel, the pixel (x, y) is element x + y. A source with 2^24 rows thus
  // takes little more than 2^24 elements instead of that many times its width.
  for (int i = 0; i < src.height + src.width; ++i) pixels.push_back(static_cast<T>(valueAt(i)));
  EXPECT_EQ(warp(pixels.data(), sizeof(T), results.data(), sizeof(T), NuqPoint{0, 0}, dst,
                 spec.data(), buffer.data()),
            nuqOk);
  return results;
}

// The inverse of 1e-310 exceeds the range of doubles, although the determinant is an ordinary
// 1e-10. The other factor, 1e300, makes destination row 7 show source row 7e-300, so even the last
// pixel has the value of row 0.
TEST(WarpAffineLinear, DrawsExtremeScalings) {
  // A factor that is too small to be inverted.
  EXPECT_EQ(drawColumn<uint16_t>(nuqDataType16u, nuqiWarpAffineLinear_16u_C1R, {16, 16},
                                 nuqWarpForward, {{1e-310, 0, 0}, {0, 1e300, 0}})
                .back(),
            valueAt(0));
  // From row 2^24 on, floats only represent even numbers.
  for (int height : {(1 << 24) - 1, (1 << 24) + 1, (1 << 24) + 2, (1 << 24) + 8}) {
    std::vector<uint8_t> expected;
    // The translation by height - 8 makes the eight pixels show the last eight rows. If rows were
    // computed as floats, row 2^24 + 1 would become 2^24.
    for (int row = height - 8; row < height; ++row) expected.push_back(valueAt(row));
    EXPECT_EQ(drawColumn<uint8_t>(nuqDataType8u, nuqiWarpAffineLinear_8u_C1R, {4, height},
                                  nuqWarpBackward, {{0.5, 0, 0}, {0, 1, height - 8.0}}),
              expected)
        << height;
  }
}

// Draws the same image, stored with the given step.
template <typename T, int channels, typename Init, typename Warp>
std::vector<T> drawFrom(int64_t step, NuqDataType type, Init init, Warp warp) {
  const NuqSizeL size = {24, 5};
  const NuqPointL start = {0, 0};
  const NuqAffineCoeffs toSource = {{0.8, 0.15, -1.3}, {-0.1, 0.7, 2.2}};
  int64_t specSize = 0, initSize = 0;
  EXPECT_EQ(nuqiWarpAffineGetSize_L(&size, &size, type, toSource, nuqInterLinear, nuqWarpBackward,
                                    nuqBorderReplicate, nullptr, &specSize, &initSize),
            nuqOk);
  ExactBuffer spec(specSize), buffer(4096);
  EXPECT_EQ(init(&size, &size, type, toSource, nuqWarpBackward, channels, nuqBorderReplicate,
                 nullptr, 0, spec.data()),
            nuqOk);

  // With the large step, five rows span more than 10 GB of addresses. MAP_NORESERVE and the
  // private mapping let memory be used only for the pages that are touched, which are those with
  // pixels.
  void* const memory = mmap(nullptr, step * size.height, PROT_READ | PROT_WRITE,
                            MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE, -1, 0);
  // ASSERT macros return without a value and can't be used here, as the function returns the
  // image.
  if (memory == MAP_FAILED) std::abort();
  const int64_t rowElements = size.width * channels;
  for (int64_t i = 0; i < rowElements * size.height; ++i) {
    // Evaluated from left to right: the integer division gives the row, which is then multiplied
    // by the step. The values depend only on i, so both steps store the same image.
    char* const row = static_cast<char*>(memory) + i / rowElements * step;
    reinterpret_cast<T*>(row)[i % rowElements] = static_cast<T>(i * i % 251 / 3.0);
  }
  std::vector<T> dst(rowElements * size.height);
  EXPECT_EQ(warp(static_cast<const T*>(memory), step, dst.data(), rowElements * sizeof(T), &start,
                 &size, spec.data(), buffer.data()),
            nuqOk);
  munmap(memory, step * size.height);
  return dst;
}

TEST(WarpAffineLinear, WorksWithVeryLargeSteps) {
  // A row takes at most 24 * 3 * 4 = 288 bytes and fits into the smaller step. The larger one
  // exceeds the range of 32-bit integers, as do the offsets of all rows but the first.
  constexpr int64_t near = 512, far = (int64_t{1} << 31) + 64;
  const auto bytes = [](int64_t step) {
    return drawFrom<uint8_t, 1>(
        step, nuqDataType8u, nuqiWarpAffineLinearInit_L, nuqiWarpAffineLinear_8u_C1R_L);
  };
  const auto floats = [](int64_t step) {
    return drawFrom<float, 3>(
        step, nuqDataType32f, nuqiWarpAffineLinearInit_L, nuqiWarpAffineLinear_32f_C3R_L);
  };
  const auto nearest = [](int64_t step) {
    return drawFrom<uint8_t, 3>(
        step, nuqDataType8u, nuqiWarpAffineNearestInit_L, nuqiWarpAffineNearest_8u_C3R_L);
  };
  EXPECT_EQ(bytes(far), bytes(near));
  EXPECT_EQ(floats(far), floats(near));
  EXPECT_EQ(nearest(far), nearest(near));
}

// Infinities that no result uses must not raise floating-point exceptions. The one next to the last
// point makes a single result infinite.
TEST(WarpAffineLinear, RaisesNoFloatExceptions) {
  const auto expectQuiet = [&]<typename T>(
                               T infinity, int channels, auto warp, const AffineWarp& affine) {
    const NuqDataType type = dataTypeOf<T>;
    WarpSpec spec(affine, type, nuqInterLinear, nuqBorderTransparent, [&](void* data, void*) {
      return nuqiWarpAffineLinearInit(affine.src, affine.dst, type, affine.coeffs, nuqWarpBackward,
                                      channels, nuqBorderTransparent, nullptr, 0, data);
    });
    const int width = affine.dst.width, height = affine.dst.height;
    std::vector<T> src(affine.src.width * affine.src.height * channels, infinity);
    // Sets one of the four pixels around the source point of a destination pixel. Bit 0 of
    // neighbour selects the right column, bit 1 the lower row. The casts round down because all
    // coordinates used below are positive.
    const auto set = [&](int index, int neighbour, T value) {
      const int x = static_cast<int>(affine.x(index % width, index / width)) + neighbour % 2;
      const int y = static_cast<int>(affine.y(index % width, index / width)) + neighbour / 2;
      std::fill_n(&src[(y * affine.src.width + x) * channels], channels, value);
    };
    const int last = width * height - 1;
    // Everything any result needs becomes 3, and the rest stays infinite. The lower right
    // neighbour of the last point has to be set afterwards, or the loop would overwrite it. No
    // other point uses that pixel.
    for (int i = 0; i < 4 * (last + 1); ++i) set(i / 4, i % 4, 3);
    set(last, 3, infinity);
    std::vector<T> dst((last + 1) * channels), expected(dst.size(), 3);
    // Both fractions of the last point are above 0 in all three warps, so the infinity has a
    // positive weight. With a weight of 0, the product would be a NaN and an invalid operation.
    std::fill_n(&expected[last * channels], channels, infinity);
    ExactBuffer buffer(4096);
    // Created only after the spec and the pixels are ready, and in effect until the end of the
    // lambda.
    const FloatScope scope(traps);
    const int elementBytes = channels * static_cast<int>(sizeof(T));
    EXPECT_EQ(warp(src.data(), affine.src.width * elementBytes, dst.data(), width * elementBytes,
                   NuqPoint{0, 0}, affine.dst, spec.data(), buffer.data()),
              nuqOk);
    EXPECT_EQ(dst, expected) << affine;
  };
  // A translation, a resize and a rotation with slight scaling. Each source is large enough for
  // the neighbours of the last point, such as (40, 11) in the 50 x 13 pixels of the second.
  const AffineWarp shifted = {{24, 13}, {16, 10}, {{1, 0, 2.5}, {0, 1, 1.5}}};
  const AffineWarp reduced = {{50, 13}, {16, 10}, {{2.5, 0, 2.25}, {0, 1, 1.5}}};
  const AffineWarp rotated = {{24, 16}, {16, 10}, {{1, 0.125, 2.25}, {-0.125, 1, 3.5}}};
  for (const AffineWarp& affine : {shifted, reduced, rotated}) {
    expectQuiet(HUGE_VAL, 1, nuqiWarpAffineLinear_64f_C1R, affine);
    expectQuiet(HUGE_VAL, 3, nuqiWarpAffineLinear_64f_C3R, affine);
    expectQuiet(HUGE_VALF, 3, nuqiWarpAffineLinear_32f_C3R, affine);
  }
}

}  // namespace
}  // namespace nuqi::test
