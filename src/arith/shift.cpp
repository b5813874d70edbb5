// Shifts by one constant count per channel. Right shifts fill unsigned elements with zeros, and
// signed ones with copies of their sign. Counts may equal or exceed the number of bits.
//
// AVX2 has no shifts of 8- and 16-bit lanes with a separate count for each lane. So elements are
// multiplied by powers of two, and the lower or the upper half of the product is the result.
#include <nuqi/shift.h>

#include <algorithm>

#include "core/check.h"
#include "core/rows.h"

namespace nuqi {
namespace {

template <typename T>
constexpr uint32_t bitsIn = 8 * sizeof(T);

// Bytes are multiplied in 16-bit lanes. This selects the upper byte of each lane.
NUQI_INLINE __m256i upperBytes() {
  return _mm256_set1_epi16(static_cast<short>(0xFF00));
}

struct Left {
  template <typename T>
  static T factor(uint32_t count) {
    return count < bitsIn<T> ? static_cast<T>(1u << count) : T{0};
  }

  template <typename T>
  static NUQI_INLINE Register<T> apply(Register<T> a, Register<T> factor) {
    if constexpr (sizeof(T) == 4) {
      return {_mm256_mullo_epi32(a.bits, factor.bits)};
    } else if constexpr (sizeof(T) == 2) {
      return {_mm256_mullo_epi16(a.bits, factor.bits)};
    } else {
      const __m256i lower = _mm256_mullo_epi16(a.bits, factor.bits);
      const __m256i upper = _mm256_mullo_epi16(
          _mm256_and_si256(a.bits, upperBytes()), _mm256_srli_epi16(factor.bits, 8));
      return {_mm256_blendv_epi8(lower, upper, upperBytes())};
    }
  }
};

struct Right {
  // 2^7 shifted right for 8 bits, 2^16 shifted right for 16 bits. For 32 bits, the count itself.
  template <typename T>
  static T factor(uint32_t count) {
    if constexpr (sizeof(T) == 1) return count < 8 ? static_cast<T>(0x80u >> count) : T{0};
    const uint32_t limited = std::min(count, bitsIn<T>);
    return static_cast<T>(sizeof(T) == 2 ? 0x10000u >> limited : limited);
  }

  // Products of bytes are 2^7 times too large, so the lower ones are shifted right by 7. The upper
  // ones are doubled, which moves their results into the upper byte.
  static NUQI_INLINE Register<uint8_t> apply(Register<uint8_t> a, Register<uint8_t> factor) {
    const __m256i lower = _mm256_mullo_epi16(
        _mm256_andnot_si256(upperBytes(), a.bits), _mm256_andnot_si256(upperBytes(), factor.bits));
    const __m256i upper = _mm256_mulhi_epu16(a.bits, _mm256_and_si256(factor.bits, upperBytes()));
    return {_mm256_blendv_epi8(
        _mm256_srli_epi16(lower, 7), _mm256_add_epi16(upper, upper), upperBytes())};
  }
  // A count of 0 has the factor 2^16, which wraps to 0.
  static NUQI_INLINE Register<uint16_t> apply(Register<uint16_t> a, Register<uint16_t> factor) {
    const __m256i isZero = _mm256_cmpeq_epi16(factor.bits, _mm256_setzero_si256());
    return select(Register<uint16_t>{_mm256_mulhi_epu16(a.bits, factor.bits)}, a, isZero);
  }
  // As signed factors, both 2^16 and 2^15 wrap to a value that is 2^16 too small. Their products
  // are too small by the element itself, which is added.
  static NUQI_INLINE Register<int16_t> apply(Register<int16_t> a, Register<int16_t> factor) {
    const __m256i fits = _mm256_cmpgt_epi16(factor.bits, _mm256_setzero_si256());
    return Register<int16_t>{_mm256_mulhi_epi16(a.bits, factor.bits)} +
           Register<int16_t>{_mm256_andnot_si256(fits, a.bits)};
  }
  static NUQI_INLINE Register<int32_t> apply(Register<int32_t> a, Register<int32_t> count) {
    return {_mm256_srav_epi32(a.bits, count.bits)};
  }
};

// Shifts all elements by the same count. Bytes are shifted in 16-bit lanes, then a mask clears the
// bits that came from their neighbours.
template <typename Direction, typename T>
void shiftAll(Image<const T> src, uint32_t count, Image<T> dst, const Region& region) {
  constexpr bool isLeft = std::is_same_v<Direction, Left>, areBytes = sizeof(T) == 1;
  const uint32_t inByte = areBytes ? std::min(count, 8u) : 0;
  const Pattern<T> kept(static_cast<T>(isLeft ? -1 << inByte : 0xFF >> inByte));
  const auto kernel = [shift = _mm_cvtsi64_si128(count)](auto a, auto mask) NUQI_INLINE_LAMBDA {
    const auto lanes = a.template as<std::conditional_t<areBytes, uint16_t, T>>();
    const auto shifted = isLeft ? shiftLeft(lanes, shift) : shiftRight(lanes, shift);
    return areBytes ? shifted.template as<T>() & mask : shifted.template as<T>();
  };
  mapPixels<Layout::C1>(dst, region, kernel, src, kept);
}

template <typename Direction, Layout layout, typename T>
NuqStatus shift(const T* src, int32_t srcStep, const uint32_t* counts, T* dst, int32_t dstStep,
                NuqSize size) {
  if (NuqStatus status =
          firstError(notNull(src, counts, dst), positiveSteps(srcStep, dstStep), notEmpty(size))) {
    return status;
  }
  if constexpr (layout == Layout::C1) {
    shiftAll<Direction, T>({src, srcStep}, *counts, {dst, dstStep}, size);
  } else {
    T factors[processedChannels(layout)];
    for (T& factor : factors) factor = Direction::template factor<T>(loadElement(counts++));
    const auto kernel = [](auto a, auto factor) NUQI_INLINE_LAMBDA {
      return Direction::apply(a, factor);
    };
    mapPixels<flatLayout(layout)>(
        Image<T>{dst, dstStep}, flatRegion(layout, size), kernel, Image<const T>{src, srcStep},
        Pattern<T>::template of<layout>(factors));
  }
  return nuqOk;
}

}  // namespace
}  // namespace nuqi

using namespace nuqi;

#define LAYOUT(direction, name, type, T, layout)                                                 \
  NuqStatus nuqi##name##_##type##_##layout##R(                                                   \
      const T* src, int32_t srcStep, PerChannel<uint32_t, Layout::layout> counts, T* dst,        \
      int32_t dstStep, NuqSize roiSize) {                                                        \
    return shift<direction, Layout::layout>(                                                     \
        src, srcStep, addressOf(counts), dst, dstStep, roiSize);                                 \
  }                                                                                              \
  NuqStatus nuqi##name##_##type##_##layout##IR(PerChannel<uint32_t, Layout::layout> counts,      \
                                               T* srcDst, int32_t srcDstStep, NuqSize roiSize) { \
    return shift<direction, Layout::layout, T>(                                                  \
        srcDst, srcDstStep, addressOf(counts), srcDst, srcDstStep, roiSize);                     \
  }
#define TYPE(direction, name, type, T) \
  LAYOUT(direction, name, type, T, C1) \
  LAYOUT(direction, name, type, T, C3) \
  LAYOUT(direction, name, type, T, C4) \
  LAYOUT(direction, name, type, T, AC4)

TYPE(Left, LShiftC, 8u, uint8_t)
TYPE(Left, LShiftC, 16u, uint16_t)
TYPE(Left, LShiftC, 32s, int32_t)
TYPE(Right, RShiftC, 8u, uint8_t)
TYPE(Right, RShiftC, 16u, uint16_t)
TYPE(Right, RShiftC, 16s, int16_t)
TYPE(Right, RShiftC, 32s, int32_t)
