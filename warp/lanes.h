// Source points side by side, and the pixels around them: eight points as floats, or four as
// doubles for images of doubles.
//
// A sampler finds the block of pixels that each point needs, loads it row by row for all points at
// once, and computes one channel after the other. Nothing outside the blocks is read.
#pragma once

#include <algorithm>
#include <array>
#include <limits>
#include <type_traits>

#include "core/image.h"
#include "core/register.h"

namespace nuqi::warp {

template <typename Real>
struct Lanes {
  static constexpr int count = 32 / sizeof(Real);
  typedef Real Reals __attribute__((vector_size(32)));
  typedef int32_t Integers __attribute__((vector_size(4 * count)));
};

// What images of T are computed with, the coordinates of their points too.
template <typename T>
using RealOf = std::conditional_t<std::is_same_v<T, double>, double, float>;
template <typename T>
constexpr int lanesOf = Lanes<RealOf<T>>::count;
template <typename T>
using Reals = typename Lanes<RealOf<T>>::Reals;
template <typename T>
using Integers = typename Lanes<RealOf<T>>::Integers;

template <typename Result, typename Vector>
NUQI_INLINE Result convert(Vector vector) {
  return __builtin_convertvector(vector, Result);
}

template <typename Vector>
NUQI_INLINE Vector limit(Vector value, int32_t lowest, int32_t highest) {
  value = value > highest ? highest + Vector{} : value;
  return value < lowest ? lowest + Vector{} : value;
}

NUQI_INLINE int signBits(__m256 vector) {
  return _mm256_movemask_ps(vector);
}
NUQI_INLINE int signBits(__m256d vector) {
  return _mm256_movemask_pd(vector);
}

// Blocks of pixels, one for each point, by the addresses of their first pixels.
template <typename T, Layout layout>
class Blocks {
 public:
  static constexpr int elements = elementsOf(layout);

  // Columns and rows are not negative.
  NUQI_INLINE Blocks(Image<const T> src, Integers<T> column, Integers<T> row) : step_(src.step) {
    for (int i = 0; i < lanesOf<T>; i += 4) {
      const auto four = [i](Integers<T> all) NUQI_INLINE_LAMBDA {
        return _mm256_cvtepu32_epi64(_mm_setr_epi32(all[i], all[i + 1], all[i + 2], all[i + 3]));
      };
      const __m256i step = _mm256_set1_epi64x(src.step), y = four(row);
      const __m256i x = _mm256_mul_epu32(four(column), _mm256_set1_epi64x(elements * sizeof(T)));
      const __m256i offset =
          _mm256_add_epi64(_mm256_mul_epu32(y, step),
                           _mm256_slli_epi64(_mm256_mul_epu32(y, _mm256_srli_epi64(step, 32)), 32));
      const __m256i first = _mm256_set1_epi64x(reinterpret_cast<int64_t>(src.pixels));
      _mm256_store_si256(reinterpret_cast<__m256i*>(first_ + i),
                         _mm256_add_epi64(first, _mm256_add_epi64(offset, x)));
    }
  }

  const char* operator[](int i) const { return first_[i]; }

  // Some pixels of each block's row. Element e of each is given as one vector.
  template <int pixels>
  class Row {
   public:
    NUQI_INLINE Row(const Blocks& blocks, int row) {
      for (int i = 0; i < count; ++i) words_[i] = blocks.load<wordBytes>(row, placeOf(i));
    }

    NUQI_INLINE Reals<T> operator[](int element) const {
      if constexpr (std::is_floating_point_v<T>) {
        return reinterpret_cast<Reals<T>>(words_[element]);
      } else {
        return convert<Reals<T>>(reinterpret_cast<Integers<T>>(integer(element)));
      }
    }

    // Two elements as the halves of 32 bits, the first one below.
    NUQI_INLINE __m256i pair(int first, int second) const {
      return _mm256_or_si256(integer(first), _mm256_slli_epi32(integer(second), 16));
    }

   private:
    static constexpr int bytes = pixels * elements * static_cast<int>(sizeof(T));
    static constexpr int wordBytes = std::min<int>(bytes, sizeof(RealOf<T>));
    static constexpr int count = (bytes + wordBytes - 1) / wordBytes;

    // The last word ends where the row does, and may overlap the one before it.
    static constexpr int placeOf(int word) { return std::min(word * wordBytes, bytes - wordBytes); }

    NUQI_INLINE __m256i integer(int element) const {
      const int byte = element * static_cast<int>(sizeof(T)), word = byte / wordBytes;
      const int unused = 32 - 8 * static_cast<int>(sizeof(T));
      const __m256i left = _mm256_slli_epi32(words_[word], unused - 8 * (byte - placeOf(word)));
      return std::is_signed_v<T> ? _mm256_srai_epi32(left, unused)
                                 : _mm256_srli_epi32(left, unused);
    }

    __m256i words_[count];
  };

 private:
  template <int bytes>
  NUQI_INLINE __m256i load(int row, int byte) const {
    const int64_t offset = row * step_ + byte;
    const auto at = [&]<typename Word>(int i, Word) NUQI_INLINE_LAMBDA {
      return loadElement(reinterpret_cast<const Word*>(first_[i] + offset));
    };
    if constexpr (bytes == 8) {
      return _mm256_setr_epi64x(at(0, 0LL), at(1, 0LL), at(2, 0LL), at(3, 0LL));
    } else if constexpr (bytes == 4) {
      return _mm256_setr_epi32(at(0, 0), at(1, 0), at(2, 0), at(3, 0), at(4, 0), at(5, 0), at(6, 0),
                               at(7, 0));
    } else {
      static_assert(bytes == 2);
      const short s = 0;
      return _mm256_cvtepu16_epi32(_mm_setr_epi16(at(0, s), at(1, s), at(2, s), at(3, s), at(4, s),
                                                  at(5, s), at(6, s), at(7, s)));
    }
  }

  int64_t step_;
  alignas(32) const char* first_[lanesOf<T>];
};

// Calls write(i) for each result whose bit is set.
template <typename T, typename Write>
NUQI_INLINE void forEachWritten(int written, Write write) {
  constexpr int lanes = lanesOf<T>;
  if (written == (1 << lanes) - 1) {
#pragma GCC unroll 8
    for (int i = 0; i < lanes; ++i) write(i);
  } else {
    for (; written != 0; written &= written - 1) write(std::countr_zero(unsigned(written)));
  }
}

// Rounded in the caller's rounding mode and saturated, unless elements are floats themselves.
template <typename T>
NUQI_INLINE auto toElements(Reals<T> value) {
  if constexpr (std::is_floating_point_v<T>) {
    return value;
  } else {
    using Limits = std::numeric_limits<T>;
    return limit(reinterpret_cast<Integers<T>>(_mm256_cvtps_epi32(value)), Limits::min(),
                 Limits::max());
  }
}
// Integers are in range already.
template <typename T>
NUQI_INLINE Integers<T> toElements(Integers<T> value) {
  return value;
}

// Writes the channels that a layout processes; channel(c) computes one of them for all points.
template <typename T, Layout layout, typename Channel>
NUQI_INLINE void storePixels(T* dst, int written, Channel channel) {
  constexpr int lanes = lanesOf<T>, channels = processedChannels(layout);
  typedef T Elements __attribute__((vector_size(lanes * sizeof(T))));
  Elements results[channels];
#pragma GCC unroll 4
  for (int c = 0; c < channels; ++c) results[c] = convert<Elements>(toElements<T>(channel(c)));
  if (channels == 1 && written == (1 << lanes) - 1) {
    std::memcpy(dst, results, sizeof results);
    return;
  }
  forEachWritten<T>(written, [&](int i) NUQI_INLINE_LAMBDA {
    T* const pixel = dst + i * elementsOf(layout);
    for (int c = 0; c < channels; ++c) storeElement(pixel + c, results[c][i]);
  });
}

// Copies each block's first pixel.
template <typename T, Layout layout>
NUQI_INLINE void copyPixels(const Blocks<T, layout>& blocks, T* dst, int written) {
  forEachWritten<T>(written, [&](int i) NUQI_INLINE_LAMBDA {
    std::memcpy(dst + i * elementsOf(layout), blocks[i], processedChannels(layout) * sizeof(T));
  });
}

}  // namespace nuqi::warp
