// Local binary patterns: a bit for each point around a pixel that is at least as large.
#include <nuqi/lbp.h>

#include <array>

#include "core/convert_loop.h"
#include "filter/mask_rows.h"

namespace nuqi {
namespace {

// The points around a pixel, clockwise. Eight of them begin at the top left; under a mask of 5 x 5,
// those beside and above the pixel move out to a distance of two.
struct Point {
  int x, y;
};
constexpr std::array<Point, 8> pointsOf3x3 = {
    {{-1, -1}, {0, -1}, {1, -1}, {1, 0}, {1, 1}, {0, 1}, {-1, 1}, {-1, 0}}};
constexpr std::array<Point, 8> pointsOf5x5 = {
    {{-1, -1}, {0, -2}, {1, -1}, {2, 0}, {1, 1}, {0, 2}, {-1, 1}, {-2, 0}}};
// The pixels that are nearest to a circle.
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

// Modes 0 and 2 walk around the pixel counter-clockwise, 1 and 3 clockwise; the last two begin one
// point before the first.
constexpr int bitOf(int point, int count, int mode) {
  const int bits[] = {(count - point) % count, point, count - 1 - point, (point + 1) % count};
  return bits[mode & 3];
}

// This bit in lanes whose first element is at least as large as the second.
template <int bit, typename T>
NUQI_INLINE auto compare(Register<T> a, Register<T> b) {
  if constexpr (std::is_same_v<T, float>) {
    const __m256 isAtLeast = _mm256_cmp_ps(a.floats(), b.floats(), _CMP_GE_OQ);
    return toRegister(isAtLeast).template as<int32_t>() & Register<int32_t>::repeat(1 << bit);
  } else {
    // The second stays in a register, while the first would be loaded twice.
    return areEqual(minimum(a, b), b) & Register<T>::repeat(1 << bit);
  }
}

// Kernels have a parameter for each source, so here one for each bit.
template <typename Lane, int bit>
using PointOf = Register<Lane>;

// A row of codes, in which bit k tells whether points[k] is at least as large as the centre. Lanes
// hold both elements and codes.
template <typename Lane, typename T, typename Code, int... k>
void makeRow(Code* dst, int64_t width, const T* centre, const T* const* points,
             std::integer_sequence<int, k...>) {
  const auto codeOf = [](Register<Lane> pixel, PointOf<Lane, k>... around) NUQI_INLINE_LAMBDA {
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
      makeRow<T>(codes, width, centre, byBit, std::make_integer_sequence<int, count>());
    } else {
      // Twice as many bytes as 16-bit lanes are compared at once.
      uint8_t lower[rowMemoryBytes / size], upper[rowMemoryBytes / size];
      makeRow<uint8_t>(lower, width, centre, byBit, eight);
      makeRow<uint8_t>(upper, width, centre, byBit + 8, eight);
      const auto join = [](Register<uint16_t> a, Register<uint16_t> b) NUQI_INLINE_LAMBDA {
        return a | Register<uint16_t>{_mm256_slli_epi16(b.bits, 8)};
      };
      convertRow(codes, width, join, lower, upper);
    }
  };
  // Sides that aren't in memory repeat the region's edge, whatever the caller names.
  const Border<T> border{nuqBorderReplicate | (borderType & nuqBorderInMemoryAll)};
  filterRows(Layout::C1, src, region, border, Mask(size, size), kernel);
  return nuqOk;
}

}  // namespace
}  // namespace nuqi

#define NUQI_LBP(name, T, Code, size, points)                                                   \
  NuqStatus nuqiLBPImageMode##name##_C1R(                                                       \
      const T* src, int32_t srcStep, Code* dst, int32_t dstStep, NuqSize roiSize, int32_t mode, \
      NuqBorderType borderType) {                                                               \
    return nuqi::makeCodes<size, nuqi::points, T, Code>(                                        \
        {src, srcStep}, {dst, dstStep}, roiSize, mode, borderType);                             \
  }

NUQI_LBP(3x3_8u, uint8_t, uint8_t, 3, pointsOf3x3)
NUQI_LBP(3x3_32f8u, float, uint8_t, 3, pointsOf3x3)
NUQI_LBP(5x5_8u, uint8_t, uint8_t, 5, pointsOf5x5)
NUQI_LBP(5x5_32f8u, float, uint8_t, 5, pointsOf5x5)
NUQI_LBP(5x5_8u16u, uint8_t, uint16_t, 5, pointsOfCircle)
NUQI_LBP(5x5_32f16u, float, uint16_t, 5, pointsOfCircle)
