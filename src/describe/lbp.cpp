// Local binary patterns: each point around a pixel sets a bit if it is at least as large as the
// pixel.
#include <nuqi/lbp.h>

#include <array>

#include "core/convert_loop.h"
#include "filter/mask_rows.h"

namespace nuqi {
namespace {

// The points around a pixel, clockwise from the top left. Under a 5 x 5 mask, the four points in
// the pixel's own row and column are at a distance of two.
struct Point {
  int x, y;
};
constexpr std::array<Point, 8> pointsOf3x3 = {
    {{-1, -1}, {0, -1}, {1, -1}, {1, 0}, {1, 1}, {0, 1}, {-1, 1}, {-1, 0}}};
constexpr std::array<Point, 8> pointsOf5x5 = {
    {{-1, -1}, {0, -2}, {1, -1}, {2, 0}, {1, 1}, {0, 2}, {-1, 1}, {-2, 0}}};
// The pixels of 5 x 5 that are nearest to a circle.
constexpr std::array<Point, 16> pointsOfCircle = {
    {{-2, -1},
     {-1, -1},
     {-1, -2},
     {0, -2},
     {1, -2},
     {1, -1},
     {2, -1},
     {2, 0},
     {2, 1},
     {1, 1},
     {1, 2},
     {0, 2},
     {-1, 2},
     {-1, 1},
     {-2, 1},
     {-2, 0}}};

// The bit of a point. Modes 0 and 2 go around the pixel counter-clockwise, modes 1 and 3 clockwise.
// Modes 2 and 3 start one point earlier.
constexpr int bitOf(int point, int count, int mode) {
  const int bits[] = {(count - point) % count, point, count - 1 - point, (point + 1) % count};
  return bits[mode & 3];
}

// Sets the given bit in lanes where a is at least as large as b.
template <int bit, typename T>
NUQI_INLINE auto compare(Register<T> a, Register<T> b) {
  if constexpr (std::is_same_v<T, float>) {
    const __m256 isAtLeast = _mm256_cmp_ps(a.floats(), b.floats(), _CMP_GE_OQ);
    return toRegister(isAtLeast).template as<int32_t>() & Register<int32_t>::repeat(1 << bit);
  } else {
    // b stays in a register, whereas a would be loaded twice.
    return areEqual(minimum(a, b), b) & Register<T>::repeat(1 << bit);
  }
}

// Repeats a register type for each bit, since a kernel has one parameter per source.
template <typename T, int bit>
using PointOf = Register<T>;

// Computes a row of codes, in which bit k tells whether points[k] is at least as large as the
// centre.
template <typename T, typename Code, int... k>
void makeRow(Code* dst, int64_t width, const T* centre, const T* const* points,
             std::integer_sequence<int, k...>) {
  const auto codeOf = [](Register<T> pixel, PointOf<T, k>... around) NUQI_INLINE_LAMBDA {
    return (compare<k>(around, pixel) | ...);
  };
  convertRow(dst, width, codeOf, centre, points[k]...);
}

template <int size, const auto& points, typename T, typename Code>
NuqStatus makeCodes(const Image<const T>& src, const Image<Code>& dst, const Region& region,
                    int32_t mode, NuqBorderType borderType) {
  if (NuqStatus status = firstError(notNull(src.pixels, dst.pixels), notEmpty(region))) {
    return status;
  }
  constexpr int count = points.size(), reach = size / 2;
  constexpr std::make_integer_sequence<int, 8> eight;
  const auto kernel = [&](const MaskRows<T>& rows, int64_t x, int64_t y, int64_t width) {
    const T* const centre = rows.row(reach) + reach;
    const T* byBit[count];
    for (int k = 0; k < count; ++k) {
      byBit[bitOf(k, count, mode)] = rows.row(reach + points[k].y) + reach + points[k].x;
    }
    Code* const codes = dst.row(y) + x;
    if constexpr (std::is_same_v<T, float> || count == 8) {
      makeRow(codes, width, centre, byBit, std::make_integer_sequence<int, count>());
    } else {
      // Compared as bytes, twice as many elements fit into a register as in 16-bit lanes.
      uint8_t lower[rowMemoryBytes / size], upper[rowMemoryBytes / size];
      makeRow(lower, width, centre, byBit, eight);
      makeRow(upper, width, centre, byBit + 8, eight);
      const auto join = [](Register<uint16_t> a, Register<uint16_t> b) NUQI_INLINE_LAMBDA {
        return a | Register<uint16_t>{_mm256_slli_epi16(b.bits, 8)};
      };
      convertRow(codes, width, join, lower, upper);
    }
  };
  // Sides that aren't in memory replicate the region's edge, whatever the border type says.
  const Border<T> border{nuqBorderReplicate | (borderType & nuqBorderInMemoryAll)};
  filterRows(Layout::C1, src, region, border, Mask(size, size), kernel);
  return nuqOk;
}

}  // namespace
}  // namespace nuqi

using namespace nuqi;

#define LBP(name, T, Code, size, points)                                                        \
  NuqStatus nuqiLBPImageMode##name##_C1R(                                                       \
      const T* src, int32_t srcStep, Code* dst, int32_t dstStep, NuqSize roiSize, int32_t mode, \
      NuqBorderType borderType) {                                                               \
    return makeCodes<size, points, T, Code>(                                                    \
        {src, srcStep}, {dst, dstStep}, roiSize, mode, borderType);                             \
  }

LBP(3x3_8u, uint8_t, uint8_t, 3, pointsOf3x3)
LBP(3x3_32f8u, float, uint8_t, 3, pointsOf3x3)
LBP(5x5_8u, uint8_t, uint8_t, 5, pointsOf5x5)
LBP(5x5_32f8u, float, uint8_t, 5, pointsOf5x5)
LBP(5x5_8u16u, uint8_t, uint16_t, 5, pointsOfCircle)
LBP(5x5_32f16u, float, uint16_t, 5, pointsOfCircle)
