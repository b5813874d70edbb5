// Shifts by constant counts, one for each channel. Unsigned elements shift zeros in, signed ones
// copies of their sign; a count of all bits or more is valid.
#include <nuqi/shift.h>

#include <algorithm>

#include "core/check.h"
#include "core/rows.h"

namespace nuqi {
namespace {

template <typename T>
constexpr uint32_t bitsIn = 8 * sizeof(T);

// Offers two ways to shift: kernel for a single count, or constant and apply for counts that
// differ. Both must give the same results, since shift picks one by the counts alone.
struct Left {
  // The same count for every element.
  template <typename T>
  static auto kernel(uint32_t count) {
    const __m128i shift = _mm_cvtsi32_si128(static_cast<int>(std::min(count, bitsIn<T>)));
    // Matters for bytes, which are shifted in 16-bit lanes: bits of the lower byte move into the
    // upper one and must be cleared. A count of 3 keeps 0xF8. The condition avoids shifting a
    // 32-bit value by 32 or more, which is undefined.
    const auto kept =
        Register<T>::repeat(static_cast<T>(count < bitsIn<T> ? ~uint32_t{0} << count : 0));
    return [=](Register<T> a) NUQI_INLINE_LAMBDA {
      if constexpr (sizeof(T) == 4) {
        return Register<T>{_mm256_sll_epi32(a.bits, shift)};
      } else {
        return Register<T>{_mm256_sll_epi16(a.bits, shift)} & kept;
      }
    };
  }

  // Counts of their own are factors, 0 where nothing is left.
  template <typename T>
  static T constant(uint32_t count) {
    // AVX2 shifts 32-bit lanes by counts of their own, so there the count stays a count; 32 leaves
    // 0.
    if constexpr (sizeof(T) == 4) return static_cast<T>(std::min(count, bitsIn<T>));
    // A shift to the left by n is a product with 2^n, and AVX2 has no separate counts for lanes of
    // 8 or 16 bits.
    return count < bitsIn<T> ? static_cast<T>(1u << count) : T{0};
  }
  static NUQI_INLINE Register<uint8_t> apply(Register<uint8_t> a, Register<uint8_t> factor) {
    const __m256i mask = _mm256_set1_epi16(0xFF);
    const auto half = [=](Register<int16_t> x, Register<int16_t> f) NUQI_INLINE_LAMBDA {
      // The mask drops what was shifted out before the lanes are narrowed: 200 shifted by 2 is 200
      // * 4 = 800, of which 32 is left.
      return Register<int16_t>{_mm256_and_si256(_mm256_mullo_epi16(x.bits, f.bits), mask)};
    };
    return narrow<uint8_t>(half(widenLower(a), widenLower(factor)),
                           half(widenUpper(a), widenUpper(factor)));
  }
  static NUQI_INLINE Register<uint16_t> apply(Register<uint16_t> a, Register<uint16_t> factor) {
    // The low half of the product is the shifted value; bits beyond 16 are lost with the upper
    // half.
    return {_mm256_mullo_epi16(a.bits, factor.bits)};
  }
  static NUQI_INLINE Register<int32_t> apply(Register<int32_t> a, Register<int32_t> count) {
    return {_mm256_sllv_epi32(a.bits, count.bits)};
  }
};

struct Right {
  template <typename T>
  static auto kernel(uint32_t count) {
    const __m128i shift = _mm_cvtsi32_si128(static_cast<int>(std::min(count, bitsIn<T>)));
    // Needed in the byte branch, where low bits of the upper byte move into the lower one. A count
    // of 3 keeps 0x1F.
    const auto kept = Register<T>::repeat(static_cast<T>(count < bitsIn<T> ? 0xFFu >> count : 0));
    return [=](Register<T> a) NUQI_INLINE_LAMBDA {
      if constexpr (sizeof(T) == 1) {
        return Register<T>{_mm256_srl_epi16(a.bits, shift)} & kept;
      } else if constexpr (std::is_same_v<T, uint16_t>) {
        return Register<T>{_mm256_srl_epi16(a.bits, shift)};
      } else if constexpr (std::is_same_v<T, int16_t>) {
        // Copies of the sign make this round down: -5 shifted by 1 is -3. A count of 16 leaves 0
        // or -1.
        return Register<T>{_mm256_sra_epi16(a.bits, shift)};
      } else {
        return Register<T>{_mm256_sra_epi32(a.bits, shift)};
      }
    };
  }

  // For 8 bits a factor to 2^7, for 32 a count. For 16 bits the count too: there the lanes are
  // widened.
  template <typename T>
  static T constant(uint32_t count) {
    // Stands for 2^(7 - count), as the 2^8 needed for a count of 0 wouldn't fit a byte. The
    // missing factor of 2 is made up for in apply.
    if constexpr (sizeof(T) == 1) return count < 8 ? static_cast<T>(0x80u >> count) : T{0};
    return static_cast<T>(std::min(count, bitsIn<T>));
  }
  static NUQI_INLINE Register<uint8_t> apply(Register<uint8_t> a, Register<uint8_t> factor) {
    const auto half = [](Register<int16_t> x, Register<int16_t> f) NUQI_INLINE_LAMBDA {
      // Computes 2 * a * 2^(7 - count) / 256. With a = 200 and a count of 3 the factor is 16, and
      // 400 * 16 / 256 = 25. The largest product, 510 * 128 = 65280, fits 16 bits only as an
      // unsigned number, so the shift after it has to be a logical one.
      const __m256i product = _mm256_mullo_epi16(_mm256_add_epi16(x.bits, x.bits), f.bits);
      return Register<int16_t>{_mm256_srli_epi16(product, 8)};
    };
    return narrow<uint8_t>(half(widenLower(a), widenLower(factor)),
                           half(widenUpper(a), widenUpper(factor)));
  }
  // Bytes go to the overload above, which is preferred to a template.
  template <typename T>
  static NUQI_INLINE Register<T> apply(Register<T> a, Register<T> count) {
    if constexpr (sizeof(T) == 4) {
      return {_mm256_srav_epi32(a.bits, count.bits)};
    } else {
      // AVX2 has no separate counts for 16-bit lanes, so they are shifted as 32-bit ones. Unsigned
      // elements are not negative once widened, so the arithmetic shift brings in zeros for them.
      const auto half = [](Register<int32_t> x, Register<int32_t> c) NUQI_INLINE_LAMBDA {
        return Register<int32_t>{_mm256_srav_epi32(x.bits, c.bits)};
      };
      return narrow<T>(half(widenLower(a), widenLower(count)),
                       half(widenUpper(a), widenUpper(count)));
    }
  }
};

// Checks the arguments once for both forms; in place, src and dst are the same address. Steps must
// be positive, unlike in the calls of arith/add.cpp, which don't test them.
template <typename Direction, Layout layout, typename T>
NuqStatus shift(const T* src, int32_t srcStep, const uint32_t* counts, T* dst, int32_t dstStep,
                NuqSize size) {
  if (NuqStatus status =
          firstError(notNull(src, counts, dst), positiveSteps(srcStep, dstStep), notEmpty(size))) {
    return status;
  }
  const Image<const T> from{src, srcStep};
  const Image<T> to{dst, dstStep};
  constexpr Layout flat = flatLayout(layout);
  constexpr int channels = processedChannels(layout);
  // One channel takes this way every time. With AC4 the three colours decide, and a fourth count
  // is not read.
  if (std::all_of(counts, counts + channels, [=](uint32_t count) { return count == counts[0]; })) {
    mapPixels<flat, Alpha::restored>(to, flatRegion(layout, size),
                                     Direction::template kernel<T>(counts[0]), from);
  } else {
    T constants[channels];
    // Done once for each call, so the loop just multiplies or shifts by ready constants.
    for (int i = 0; i < channels; ++i) constants[i] = Direction::template constant<T>(counts[i]);
    // Which apply runs follows from the register's element type. The pixel is the first operand,
    // the constant the second.
    const auto kernel = [](auto a, auto b) NUQI_INLINE_LAMBDA { return Direction::apply(a, b); };
    mapPixels<flat, Alpha::restored>(to, flatRegion(layout, size), kernel, from,
                                     Pattern<T>::template of<layout>(constants));
  }
  return nuqOk;
}

}  // namespace
}  // namespace nuqi

using namespace nuqi;

// One channel's count comes by value.
#define LAYOUT(direction, name, type, T, layout, Counts, address)                               \
  NuqStatus nuqi##name##_##type##_##layout##R(const T* src, int32_t srcStep, Counts counts,     \
                                              T* dst, int32_t dstStep, NuqSize roiSize) {       \
    return shift<direction, Layout::layout>(src, srcStep, address, dst, dstStep, roiSize);      \
  }                                                                                             \
  NuqStatus nuqi##name##_##type##_##layout##IR(Counts counts, T* srcDst, int32_t srcDstStep,    \
                                               NuqSize roiSize) {                               \
    return shift<direction, Layout::layout, T>(srcDst, srcDstStep, address, srcDst, srcDstStep, \
                                               roiSize);                                        \
  }
// For C1, address takes the address of the count parameter itself, so shift sees an array of one.
#define TYPE(direction, name, type, T)                          \
  LAYOUT(direction, name, type, T, C1, uint32_t, &counts)       \
  LAYOUT(direction, name, type, T, C3, const uint32_t*, counts) \
  LAYOUT(direction, name, type, T, C4, const uint32_t*, counts) \
  LAYOUT(direction, name, type, T, AC4, const uint32_t*, counts)

// The direction selects the code and the name just the public function. Left shifts don't look at
// the sign, so Left needs no signed branch.
TYPE(Left, LShiftC, 8u, uint8_t)
TYPE(Left, LShiftC, 16u, uint16_t)
TYPE(Left, LShiftC, 32s, int32_t)
TYPE(Right, RShiftC, 8u, uint8_t)
TYPE(Right, RShiftC, 16u, uint16_t)
TYPE(Right, RShiftC, 16s, int16_t)
TYPE(Right, RShiftC, 32s, int32_t)
