// What the families that weight pixels by alpha share: the arithmetic of 8- and 16-bit elements,
// and where alpha lies. The largest value of a type is an alpha of 1.
//
// The arithmetic works on unsigned lanes of 16 bits, which hold elements of either type.
#pragma once

#include "core/check.h"
#include "core/rows.h"

namespace nuqi::alpha {

NUQI_INLINE __m256i addSaturated(__m256i a, __m256i b) {
  return _mm256_adds_epu16(a, b);
}

// 1 where the sum has more than 16 bits.
NUQI_INLINE __m256i carryOf(__m256i a, __m256i b) {
  const __m256i fits = _mm256_cmpeq_epi16(addSaturated(a, b), _mm256_add_epi16(a, b));
  return _mm256_add_epi16(fits, _mm256_set1_epi16(1));
}

// Products of 16 bits by 16 bits, and sums of two whose upper halves saturate.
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

// All bits set where a lower half plus 32768 plus another number has more than 16 bits.
NUQI_INLINE __m256i isBeyond(__m256i low, __m256i other) {
  return _mm256_cmpgt_epi16(low, _mm256_xor_si256(other, _mm256_set1_epi16(0x7FFF)));
}

// Divided by 65535 and rounded to the nearest; no more than 65535.
NUQI_INLINE __m256i over65535(Product p) {
  const __m256i high = addSaturated(p.high, _mm256_srli_epi16(p.low, 15));
  return addSaturated(high, _mm256_srli_epi16(isBeyond(p.low, high), 15));
}

// Divided by 255 and rounded to the nearest.
NUQI_INLINE __m256i over255(__m256i value) {
  return _mm256_mulhi_epu16(addSaturated(value, _mm256_set1_epi16(128)), _mm256_set1_epi16(257));
}

// Elements of T in lanes of 16 bits, weighted by alphas.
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

// Bytes in even and in odd places, as lanes of 16 bits. What has such lanes already serves both.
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

// Runs a kernel over lanes of 16 bits. It returns elements of T, which are no larger.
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

// The alpha of each pixel in all its elements, those of bytes in lanes of 16 bits.
template <typename T>
NUQI_INLINE auto alphaOf(Register<T> pixels) {
  if constexpr (sizeof(T) == 4) {
    return Register<T>{_mm256_shuffle_epi32(pixels.bits, 0xFF)};
  } else if constexpr (sizeof(T) == 2) {
    return Register<T>{_mm256_shufflehi_epi16(_mm256_shufflelo_epi16(pixels.bits, 0xFF), 0xFF)};
  } else {
    const __m128i places =
        _mm_setr_epi8(3, -1, 3, -1, 7, -1, 7, -1, 11, -1, 11, -1, 15, -1, 15, -1);
    return Register<uint16_t>{
        _mm256_shuffle_epi8(pixels.bits, _mm256_broadcastsi128_si256(places))};
  }
}

// Colours and alphas from two registers.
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

// An image's array of planes, and all that it points to.
template <typename T>
NuqStatus planesNotNull(T* const* planes) {
  return planes == nullptr ? nuqErrNullPointer
                           : notNull(planes[0], planes[1], planes[2], planes[3]);
}

}  // namespace nuqi::alpha
