// The mean of the pixels under a rectangular mask.
#include <nuqi/box.h>

#include "core/float_lanes.h"
#include "data/copy.h"
#include "filter/box_sums.h"
#include "frame/alias.h"

namespace nuqi {
namespace {

using namespace box;

// A kernel that turns sums into means. With roundsHalfUp, 0.5 is added and the fraction truncated,
// which requires an offset that keeps values from being negative. Otherwise the processor's
// rounding mode applies.
template <typename Sum, typename T, bool roundsHalfUp, int offset>
auto meanOf(float factor) {
  return [scale = _mm256_set1_ps(factor)](Register<Sum> sum) NUQI_INLINE_LAMBDA {
    const auto multiply = [=](__m256 a) NUQI_INLINE_LAMBDA { return a * scale; };
    if constexpr (sizeof(Sum) == 2) {
      // A register holds sixteen 16-bit sums but only eight floats, so these sums can't take the
      // single conversion used below.
      return computeAsFloats<Sum>(multiply, sum);
    } else {
      const __m256 value = toFloats(sum);
      if constexpr (std::is_same_v<T, float>) {
        return toRegister(multiply(value));
      } else if constexpr (roundsHalfUp) {
        // The sum must already carry the offset for each pixel, since only the mean's share is
        // removed afterwards. A signed mean of -2.5 arrives as 32765.5, becomes 32766 and ends as
        // -2, so halves go up. Without the offset, truncation would move negative values towards
        // zero instead.
        const __m256 mean = fma(value, scale, _mm256_set1_ps(0.5f));
        return Register<int32_t>{_mm256_cvttps_epi32(mean)} - Register<int32_t>::repeat(offset);
      } else {
        // In the default mode, ties go to the even integer: 2.5 becomes 2 and 3.5 becomes 4.
        return Register<int32_t>{_mm256_cvtps_epi32(multiply(value))};
      }
    }
  };
}

template <Layout layout, typename T>
class Mean {
 public:
  // For 16-bit pixels of four elements.
  static constexpr bool roundsHalfUp = sizeof(T) == 2 && elementsOf(layout) == 4;
  static constexpr int offset = roundsHalfUp && std::is_signed_v<T> ? 0x8000 : 0;

  explicit Mean(const Mask& mask) : factor_(mask.reciprocal()) {}

  template <typename Sum>
  auto finish() const {
    return meanOf<Sum, T, roundsHalfUp, offset>(factor_);
  }

  // Float sums depend on the order of additions, so this choice can change results. The 16-bit
  // test has to come first because it applies to every layout. Of the rest, C3 is direct for
  // widths 3 and 5, and for 7 with 32-bit pixels, while other layouts are direct only for floats
  // under a 3 by 3 mask.
  RowOrder floatOrder(const Mask& mask) const {
    const int64_t width = mask.width;
    const bool isShort = width == 3 || width == 5 || (width == 7 && sizeof(T) == 4);
    if (sizeof(T) == 2) return {.startsInLanes = roundsHalfUp, .startsInPairs = true};
    if (layout == Layout::C3) return {.isDirect = isShort};
    const bool isSmall = sizeof(T) == 4 && width == 3 && mask.height == 3;
    return {.isDirect = isSmall, .recomputesColumns = isSmall};
  }

 private:
  float factor_;  // rounded, which can show: 91 / 14 becomes 7, not 6
};

// The mean of 9, 25 or 49 bytes, computed from their 16-bit sum. It is rounded to the nearest
// integer, whatever the processor's rounding mode.
auto exactMeanOf(int pixels) {
  // The position of the highest set bit: 3 for 9 pixels, 4 for 25 and 5 for 49.
  const int bits = 31 - std::countl_zero(static_cast<uint32_t>(pixels));
  const auto half = Register<uint16_t>::repeat(static_cast<uint16_t>(pixels / 2));
  // The reciprocal scaled by 2^(16 + bits) and rounded up. For 9 pixels it is 58255: a sum of 14
  // gives (14 + 4) * 58255 = 1048590, whose high half is 16, and 16 >> 3 = 2. Without the + 1 the
  // high half would be 15 and the mean 1. The factors exceed 32767, so the multiplication must be
  // the unsigned one.
  const auto factor = _mm256_set1_epi16(static_cast<int16_t>((0x10000 << bits) / pixels + 1));
  const __m128i shift = _mm_cvtsi32_si128(bits);
  return [=](Register<uint16_t> sum) NUQI_INLINE_LAMBDA {
    return shiftRight(Register<uint16_t>{_mm256_mulhi_epu16((sum + half).bits, factor)}, shift);
  };
}

template <Layout layout, typename T>
NuqStatus filterBox(Call<T, T> call, void* buffer) {
  // This must run before anything reads the call: it checks the arguments, divides up the buffer
  // and may redirect the source to a bordered copy.
  if (NuqStatus status = call.prepare(buffer)) return status;
  const Mask& mask = call.mask;
  if (call.isCopy()) {
    // In place, the pixels are already where they belong. If the region is one pixel wide or high,
    // prepare() may have copied it to the buffer instead; isInPlace is then false and the same
    // values are written back.
    if (!call.isInPlace) copyPixels(layout, call.src, call.dst, call.region);
    return nuqOk;
  }
  if constexpr (layout == Layout::C1 && std::is_same_v<T, uint8_t>) {
    const int64_t side = mask.width;
    // At most 49 * 255 = 12495, plus 24 for rounding, has to fit in 16 bits. Other mask shapes
    // take the general path below.
    if (mask.height == side && (side == 3 || side == 5 || side == 7)) {
      filterByColumns<layout, uint16_t, uint16_t, 0>(
          call, {.isDirect = true}, exactMeanOf(static_cast<int>(side * side)));
      return nuqOk;
    }
  }
  if constexpr (layout == Layout::C1 && std::is_same_v<T, float>) {
    filterFloats(call, true);
  } else {
    filterWindows<layout>(call, Mean<layout, T>(mask));
  }
  return nuqOk;
}

// Fixed: callers rely on this size. It covers bordered copies of the edges, the sums, and either
// the results that in-place calls hold back or a copy of a small region.
ByteCount bufferBytes(const Region& region, const Mask& mask, NuqDataType dataType,
                      int32_t numChannels) {
  const bool is16Bits = dataType == nuqDataType16u || dataType == nuqDataType16s;
  const bool isFloat = dataType == nuqDataType32f;
  const bool isOneChannel = numChannels == 1;
  const int64_t pixelBytes = elementBytesOf(dataType) * numChannels;
  const int64_t width = region.width + mask.width - 1, height = region.height + mask.height - 1;
  // Covers each in-place case in which takeAreas() wants a whole bordered copy, namely a mask at
  // least as wide or as high as the region, and some larger regions too.
  const bool isSmall = region.width < 2 * mask.width || region.height < 2 * mask.height;

  // Twice the sum of size - 1 and size - 1 - before. A size of 3 with 1 before gives 2 * (6 - 1 -
  // 2) = 6, and a size of 1 with none before gives 0, so that direction adds no edges.
  const auto depth = [](int64_t size, int64_t before) {
    return 2 * (2 * size - before - 2) + (size == 2 ? 1 : 0);
  };
  const ByteCount edges = ByteCount(width) * depth(mask.height, mask.top) +
                          ByteCount(height) * depth(mask.width, mask.left);

  ByteCount sums = ByteCount(region.width + mask.width + 3) * (isOneChannel ? 4 : 16);
  if (is16Bits && isOneChannel) {
    const bool isSquare = mask.width == mask.height;
    // The rounding comes before the extra 64 bytes: a region 10 pixels wide under a 3 by 3 mask
    // needs 80 bytes, rounded to 128, so 192 in total.
    sums = isSquare && mask.width == 3   ? ByteCount(region.width * 8).roundedUp(64) + 64
           : isSquare && mask.width == 5 ? ByteCount(region.width * 16).roundedUp(128) + 64
                                         : ByteCount(region.width + mask.width) * 8 + 152;
  }

  const ByteCount pointers = (mask.top + 1) * 8;
  ByteCount rows = ByteCount(region.width * pixelBytes).roundedUp(32) * (mask.top + 1) + 64;
  if (isSmall) {
    rows = max(rows, ByteCount(width) * height * pixelBytes) + pointers;
  } else if (isFloat && isOneChannel) {
    rows = ByteCount(region.width).roundedUp(8) * mask.height * 4 + 64;
  } else {
    rows = rows + pointers;
  }
  // Edges count four bytes per element whatever the data type, so narrower pixels get more than
  // their copies take.
  return edges * (4 * numChannels) + sums + rows;
}

}  // namespace
}  // namespace nuqi

using namespace nuqi;

NuqStatus nuqiFilterBoxBorderGetBufferSize(NuqSize roiSize, NuqSize maskSize, NuqDataType dataType,
                                           int32_t numChannels, int32_t* bufferSize) {
  const Region region(roiSize);
  const Mask mask(maskSize);
  if (NuqStatus status = firstError(
          notNull(bufferSize), notEmpty(region), checkMask(mask),
          elementBytesOf(dataType) == 0 ? nuqErrDataType : nuqOk, oneThreeOrFour(numChannels))) {
    return status;
  }
  ByteCount bytes = bufferBytes(region, mask, dataType, numChannels);
  // No smaller region needs more, except a single column under a mask one pixel wide, which is
  // copied whole.
  if (mask.width == 1) {
    // For floats in one channel, a 2 by 100 region under a mask 1 wide and 3 high needs 8 * 3 * 4
    // + 64 = 160 bytes for rows. A single column counts as small and needs at least 1 * 102 * 4 =
    // 408.
    bytes = max(bytes, bufferBytes({1, region.height}, mask, dataType, numChannels));
  }
  return reportSize(bytes, bufferSize);
}

NUQI_ALIAS(nuqiSumWindowGetBufferSize, nuqiFilterBoxBorderGetBufferSize);

// The braces fill the leading fields of Call by position, so their order must match its
// declaration. The remaining fields keep their defaults until prepare() sets them.
#define FORM(code, T, layout)                                                                    \
  NuqStatus nuqiFilterBoxBorder_##code##_##layout##R(                                            \
      const T* src, int32_t srcStep, T* dst, int32_t dstStep, NuqSize roiSize, NuqSize maskSize, \
      NuqBorderType borderType, const T* borderValue, void* buffer) {                            \
    return filterBox<Layout::layout, T>(                                                         \
        {Layout::layout,                                                                         \
         {src, srcStep},                                                                         \
         {dst, dstStep},                                                                         \
         roiSize,                                                                                \
         maskSize,                                                                               \
         borderType,                                                                             \
         borderValue},                                                                           \
        buffer);                                                                                 \
  }
#define TYPE(code, T) \
  FORM(code, T, C1)   \
  FORM(code, T, C3)   \
  FORM(code, T, C4)   \
  FORM(code, T, AC4)

TYPE(8u, uint8_t)
TYPE(16u, uint16_t)
TYPE(16s, int16_t)
TYPE(32f, float)
