// Shared by the families that weight pixels by alpha: the arithmetic of 8- and 16-bit elements, and
// access to the alphas. An alpha of 1 is the largest value of the element type.
//
// The arithmetic works on unsigned 16-bit lanes, which hold elements of either type.
#pragma once

#include "core/check.h"
#include "core/rows.h"

namespace nuqi::alpha {

NUQI_INLINE __m256i addSaturated(__m256i a, __m256i b) {
  return _mm256_adds_epu16(a, b);
}

// The carry of a 16-bit addition: 1 where the sum doesn't fit.
NUQI_INLINE __m256i carryOf(__m256i a, __m256i b) {
  const __m256i fits = _mm256_cmpeq_epi16(addSaturated(a, b), _mm256_add_epi16(a, b));
  return _mm256_add_epi16(fits, _mm256_set1_epi16(1));
}

// The 32-bit products of 16-bit lanes, in two halves. In sums of them, the upper half saturates.
struct Product {
  __m256i high, low;
};
NUQI_INLINE Product multiply(__m256i a, __m256i b) {
  return {_mm256_mulhi_epu16(a, b), _mm256_mullo_epi16(a, b)};
}
NUQI_INLINE Product operator+(Product a, Product b) {
  return {addSaturated(addSaturated(a.high, b.high), carryOf(a.low, b.low)),
          _mm256_add_epi16(a.low, b.low)};
}

// All bits set where (low + 32768) % 65536 + other doesn't fit into 16 bits. Callers add the carry
// of low + 32768 themselves: it is the top bit of low.
NUQI_INLINE __m256i isBeyond(__m256i low, __m256i other) {
  return _mm256_cmpgt_epi16(low, _mm256_xor_si256(other, _mm256_set1_epi16(0x7FFF)));
}

// Divides by 65535 and rounds to nearest. The result is at most 65535.
NUQI_INLINE __m256i over65535(Product p) {
  const __m256i high = addSaturated(p.high, _mm256_srli_epi16(p.low, 15));
  return addSaturated(high, _mm256_srli_epi16(isBeyond(p.low, high), 15));
}

// Divides by 255 and rounds to nearest.
NUQI_INLINE __m256i over255(__m256i value) {
  return _mm256_mulhi_epu16(addSaturated(value, _mm256_set1_epi16(128)), _mm256_set1_epi16(257));
}

// Multiplies elements of T by alphas, all in 16-bit lanes: one element, or the sum of two.
template <typename T>
struct Weighted;

template <>
struct Weighted<uint8_t> {
  static NUQI_INLINE __m256i one(__m256i a, __m256i alpha) {
    return over255(_mm256_mullo_epi16(a, alpha));
  }
  static NUQI_INLINE __m256i sum(__m256i a, __m256i alphaA, __m256i b, __m256i alphaB) {
    const __m256i sum = addSaturated(_mm256_mullo_epi16(a, alphaA), _mm256_mullo_epi16(b, alphaB));
    return over255(_mm256_min_epu16(sum, _mm256_set1_epi16(static_cast<short>(255 * 255))));
  }
};

template <>
struct Weighted<uint16_t> {
  static NUQI_INLINE __m256i one(__m256i a, __m256i alpha) { return over65535(multiply(a, alpha)); }
  static NUQI_INLINE __m256i sum(__m256i a, __m256i alphaA, __m256i b, __m256i alphaB) {
    return over65535(multiply(a, alphaA) + multiply(b, alphaB));
  }
};

// The bytes at even and at odd positions, in 16-bit lanes. Registers that already have such lanes
// serve for both.
NUQI_INLINE __m256i evenLanes(Register<uint8_t> a) {
  return _mm256_and_si256(a.bits, _mm256_set1_epi16(255));
}
NUQI_INLINE __m256i oddLanes(Register<uint8_t> a) {
  return _mm256_srli_epi16(a.bits, 8);
}
NUQI_INLINE __m256i evenLanes(Register<uint16_t> a) {
  return a.bits;
}
NUQI_INLINE __m256i oddLanes(Register<uint16_t> a) {
  return a.bits;
}

// Runs a kernel on 16-bit lanes. Its results must be elements of T.
template <typename T, typename Kernel>
NUQI_INLINE Register<T> inLanes(Kernel kernel, auto... elements) {
  if constexpr (sizeof(T) == 2) {
    return {kernel(elements.bits...)};
  } else {
    const __m256i even = kernel(evenLanes(elements)...), odd = kernel(oddLanes(elements)...);
    return {_mm256_or_si256(even, _mm256_slli_epi16(odd, 8))};
  }
}

// ---- Pixels of four elements, the last one alpha; a register holds whole pixels -----------------

// Copies the alpha of each pixel to all its elements. For bytes, it returns 16-bit lanes, which
// serve the even and the odd elements.
template <typename T>
NUQI_INLINE auto alphaOf(Register<T> pixels) {
  if constexpr (sizeof(T) == 4) {
    return Register<T>{_mm256_shuffle_epi32(pixels.bits, 0xFF)};
  } else if constexpr (sizeof(T) == 2) {
    return Register<T>{_mm256_shufflehi_epi16(_mm256_shufflelo_epi16(pixels.bits, 0xFF), 0xFF)};
  } else {
    const __m128i offsets =
        _mm_setr_epi8(3, -1, 3, -1, 7, -1, 7, -1, 11, -1, 11, -1, 15, -1, 15, -1);
    return Register<uint16_t>{
        _mm256_shuffle_epi8(pixels.bits, _mm256_broadcastsi128_si256(offsets))};
  }
}

// The colours of one register with the alphas of another.
template <typename T>
NUQI_INLINE Register<T> withAlpha(Register<T> colours, Register<T> alphas) {
  if constexpr (sizeof(T) == 4) {
    return {_mm256_blend_epi32(colours.bits, alphas.bits, 0x88)};
  } else if constexpr (sizeof(T) == 2) {
    return {_mm256_blend_epi16(colours.bits, alphas.bits, 0x88)};
  } else {
    return select(colours, alphas, _mm256_set1_epi32(static_cast<int>(0xFF000000)));
  }
}

// ---- Four planes, the last one alpha ------------------------------------------------------------

// Checks an image's array of planes and the four pointers in it.
template <typename T>
NuqStatus planesNotNull(T* const* planes) {
  return planes == nullptr ? nuqErrNullPointer
                           : notNull(planes[0], planes[1], planes[2], planes[3]);
}

}  // namespace nuqi::alpha
