// The row loop between elements of different types: the sister of mapElements in core/rows.h.
//
// A kernel works on eight lanes at a time. Integers of up to 32 bits arrive as int32_t lanes,
// floats as floats; what it returns is stored as the destination's type, integers saturated:
//
//   convertPixels<layout>(dst, region, [](Register<int32_t> a) { return toFloats(a); }, src);
//
// As there, no byte outside the rows is touched, rows may have any length and address, and a
// destination that starts where its wider source starts is right.
#pragma once

#include "core/rows.h"

namespace nuqi {

template <typename T>
using Bits =
    std::conditional_t<sizeof(T) == 1, int8_t,
                       std::conditional_t<sizeof(T) == 2, int16_t,
                                          std::conditional_t<sizeof(T) == 4, int32_t, int64_t>>>;

template <typename T>
using Lane = std::conditional_t<std::is_floating_point_v<T>, T, int32_t>;

NUQI_INLINE Register<float> toFloats(Register<int32_t> a) {
  return toRegister(_mm256_cvtepi32_ps(a.bits));
}

namespace lanes {

// The first eight elements of a register of T; uint32_t keeps its bits.
template <typename T>
NUQI_INLINE Register<Lane<T>> widen(__m256i elements) {
  const __m128i low = _mm256_castsi256_si128(elements);
  if constexpr (std::is_same_v<T, uint8_t>) {
    return {_mm256_cvtepu8_epi32(low)};
  } else if constexpr (std::is_same_v<T, int8_t>) {
    return {_mm256_cvtepi8_epi32(low)};
  } else if constexpr (std::is_same_v<T, uint16_t>) {
    return {_mm256_cvtepu16_epi32(low)};
  } else if constexpr (std::is_same_v<T, int16_t>) {
    return {_mm256_cvtepi16_epi32(low)};
  } else {
    static_assert(sizeof(T) == 4);
    return {elements};
  }
}

template <typename T>
NUQI_INLINE __m256i loadEight(const char* address) {
  if constexpr (sizeof(T) == 1) {
    return _mm256_castsi128_si256(_mm_loadu_si64(address));
  } else if constexpr (sizeof(T) == 2) {
    return _mm256_castsi128_si256(_mm_loadu_si128(reinterpret_cast<const __m128i_u*>(address)));
  } else {
    return Register<T>::load(address).bits;
  }
}

template <typename T>
NUQI_INLINE Register<Lane<T>> load(const char* address) {
  return widen<T>(loadEight<T>(address));
}

// Eight lanes as the first eight elements of a register of T, saturated.
template <typename T>
NUQI_INLINE __m256i narrow(Register<Lane<T>> value) {
  if constexpr (sizeof(T) == 4) {
    return value.bits;
  } else {
    const __m128i low = _mm256_castsi256_si128(value.bits);
    const __m128i high = _mm256_extracti128_si256(value.bits, 1);
    if constexpr (std::is_same_v<T, uint16_t>) {
      return _mm256_castsi128_si256(_mm_packus_epi32(low, high));
    } else {
      const __m128i words = _mm_packs_epi32(low, high);
      if constexpr (std::is_same_v<T, int16_t>) return _mm256_castsi128_si256(words);
      if constexpr (std::is_same_v<T, int8_t>) {
        return _mm256_castsi128_si256(_mm_packs_epi16(words, words));
      }
      return _mm256_castsi128_si256(_mm_packus_epi16(words, words));
    }
  }
}

template <typename T>
NUQI_INLINE void storeEight(char* address, __m256i elements) {
  const __m128i low = _mm256_castsi256_si128(elements);
  if constexpr (sizeof(T) == 1) {
    _mm_storeu_si64(address, low);
  } else if constexpr (sizeof(T) == 2) {
    _mm_storeu_si128(reinterpret_cast<__m128i_u*>(address), low);
  } else {
    Register<T>{elements}.store(address);
  }
}

// A whole register of T out of as many groups of eight lanes as it takes.
template <typename T, typename Group>
NUQI_INLINE __m256i narrowBlock(Group group) {
  if constexpr (sizeof(T) == 4) {
    return group(0).bits;
  } else if constexpr (sizeof(T) == 2) {
    const __m256i a = group(0).bits, b = group(1).bits;
    const __m256i mixed =
        std::is_same_v<T, uint16_t> ? _mm256_packus_epi32(a, b) : _mm256_packs_epi32(a, b);
    return _mm256_permute4x64_epi64(mixed, 0xD8);
  } else {
    const __m256i a = _mm256_packs_epi32(group(0).bits, group(1).bits);
    const __m256i b = _mm256_packs_epi32(group(2).bits, group(3).bits);
    const __m256i mixed =
        std::is_same_v<T, uint8_t> ? _mm256_packus_epi16(a, b) : _mm256_packs_epi16(a, b);
    return _mm256_permutevar8x32_epi32(mixed, _mm256_setr_epi32(0, 4, 1, 5, 2, 6, 3, 7));
  }
}

// Where the fourth elements of pixels stand in a register.
enum class AlphaAt {
  none,        // all elements are processed
  pixelStart,  // the register starts with a pixel
  rowEnd,      // it ends with the third element of the last pixel
  shortRow,    // two pixels without their last element, as loadShort brings them
};

template <typename T, AlphaAt place>
constexpr auto alphaMask = [] {
  struct {
    alignas(32) T elements[32 / sizeof(T)];
  } mask{};
  for (int i = 0; i < static_cast<int>(32 / sizeof(T)); ++i) {
    const bool isAlpha = place == AlphaAt::pixelStart ? i % 4 == 3
                         : place == AlphaAt::rowEnd   ? i % 4 == 0
                                                      : i == 3 || i == 4;
    mask.elements[i] = std::bit_cast<T>(Bits<T>(isAlpha ? -1 : 0));
  }
  return mask;
}();

template <typename T, AlphaAt place>
NUQI_INLINE __m256i keepAlpha(__m256i value, __m256i old) {
  if constexpr (place == AlphaAt::none) return value;
  const auto* const mask = reinterpret_cast<const __m256i*>(alphaMask<T, place>.elements);
  return _mm256_blendv_epi8(value, old, _mm256_load_si256(mask));
}

}  // namespace lanes

// One row of this many elements, at least 1. With alpha, the elements are those of whole pixels but
// the last one's alpha, which may lie outside the caller's memory; the others are stored back as
// they were.
template <bool hasAlpha = false, typename T, typename S, typename Kernel>
NUQI_INLINE void convertRow(const S* src, T* dst, int64_t count, Kernel kernel) {
  using lanes::AlphaAt;
  constexpr AlphaAt start = hasAlpha ? AlphaAt::pixelStart : AlphaAt::none;
  constexpr AlphaAt end = hasAlpha ? AlphaAt::rowEnd : AlphaAt::none;
  constexpr AlphaAt both = hasAlpha ? AlphaAt::shortRow : AlphaAt::none;
  constexpr int block = 32 / static_cast<int>(sizeof(T));
  constexpr int64_t in = sizeof(S), out = sizeof(T);
  const char* const from = reinterpret_cast<const char*>(src);
  char* const to = reinterpret_cast<char*>(dst);

  const auto eight = [&](int64_t i)
                         NUQI_INLINE_LAMBDA { return kernel(lanes::load<S>(from + i * in)); };
  if (count >= block) {
    const auto whole = [&]<AlphaAt place>(int64_t i) NUQI_INLINE_LAMBDA {
      const __m256i value =
          lanes::narrowBlock<T>([&](int group) NUQI_INLINE_LAMBDA { return eight(i + 8 * group); });
      if constexpr (place == AlphaAt::none) return value;
      return lanes::keepAlpha<T, place>(value, Register<T>::load(to + i * out).bits);
    };
    const __m256i last = whole.template operator()<end>(count - block);
    for (int64_t i = 0; i < count - block; i += block) {
      Register<T>{whole.template operator()<start>(i)}.store(to + i * out);
    }
    Register<T>{last}.store(to + (count - block) * out);
  } else if (count >= 8) {
    const auto narrowed = [&]<AlphaAt place>(int64_t i) NUQI_INLINE_LAMBDA {
      const __m256i value = lanes::narrow<T>(eight(i));
      if constexpr (place == AlphaAt::none) return value;
      return lanes::keepAlpha<T, place>(value, lanes::loadEight<T>(to + i * out));
    };
    const __m256i last = narrowed.template operator()<end>(count - 8);
    for (int64_t i = 0; i < count - 8; i += 8) {
      lanes::storeEight<T>(to + i * out, narrowed.template operator()<start>(i));
    }
    lanes::storeEight<T>(to + (count - 8) * out, last);
  } else {
    const __m256i value =
        lanes::narrow<T>(kernel(lanes::widen<S>(rows::loadShort(from, count * in))));
    const __m256i old = hasAlpha ? rows::loadShort(to, count * out) : value;
    rows::storeShort(to, count * out, lanes::keepAlpha<T, both>(value, old));
  }
}

// Every processed element of a region, in any layout. Not inlined, so that its arithmetic can't
// move across a change of the floating-point control register in the caller.
template <Layout layout, typename T, typename S, typename Kernel>
[[gnu::noinline]] void convertPixels(Image<T> dst, const Region& region, Kernel kernel,
                                     Image<const S> src) {
  constexpr bool hasAlpha = layout == Layout::AC4;
  const int64_t count = region.width * elementsOf(layout) - hasAlpha;
  if (count < 1) return;
  for (int64_t y = 0; y < region.height; ++y) {
    convertRow<hasAlpha>(src.row(y), dst.row(y), count, kernel);
  }
}

}  // namespace nuqi
