// Elements of any type as integers in the same order, and how medians of them are stored.
#pragma once

#include <algorithm>
#include <limits>

#include "core/convert_loop.h"

namespace nuqi::medians {

// The signed integer as wide as an element.
template <typename T>
using LaneOf =
    std::conditional_t<sizeof(T) == 1, int8_t,
                       std::conditional_t<sizeof(T) == 2, int16_t,
                                          std::conditional_t<sizeof(T) == 4, int32_t, int64_t>>>;

// Elements as lanes of signed integers in the same order. Lanes as wide as the elements hold, of
// unsigned ones, the difference to the middle of their range, and of floats, keys that order zeros
// by their sign and NaNs at the ends. Wider lanes hold values.
template <typename Lane, typename T>
struct Keys {
  static constexpr bool isWide = sizeof(Lane) > sizeof(T);
  static constexpr int64_t count = Register<Lane>::count;
  static constexpr Lane smallest =
      isWide ? std::numeric_limits<T>::min() : std::numeric_limits<Lane>::min();

  // The keys of some elements, of which there may be fewer than lanes.
  static NUQI_INLINE Register<Lane> load(const T* elements, int64_t available) {
    if (available >= count) return fromBits(lanes::load<count * sizeof(T)>(elements));
    T some[count] = {};
    std::memcpy(some, elements, static_cast<size_t>(available) * sizeof(T));
    return fromBits(lanes::load<count * sizeof(T)>(some));
  }

  static NUQI_INLINE Register<Lane> fromBits(__m256i bits) {
    if constexpr (isWide) {
      return lanes::widen<Lane, T>(bits);
    } else {
      return {turned(bits)};
    }
  }
  static NUQI_INLINE __m256i toBits(Register<Lane> keys) {
    if constexpr (isWide) {
      return lanes::narrow<T>(keys);
    } else {
      return turned(keys.bits);
    }
  }

 private:
  // Its own inverse. Of negative floats, all bits but the sign are turned round.
  static NUQI_INLINE __m256i turned(__m256i bits) {
    if constexpr (std::is_unsigned_v<T>) {
      return _mm256_xor_si256(bits, Register<Lane>::repeat(smallest).bits);
    } else if constexpr (std::is_integral_v<T>) {
      return bits;
    } else {
      const __m256i isNegative = isGreater(Register<Lane>::zero(), Register<Lane>{bits});
      const auto others = Register<Lane>::repeat(std::numeric_limits<Lane>::max());
      return _mm256_xor_si256(bits, _mm256_and_si256(isNegative, others.bits));
    }
  }
};

// A single one, and back.
template <typename T, typename Key = LaneOf<T>>
NUQI_INLINE Key turned(Key bits) {
  constexpr Key smallest = std::numeric_limits<Key>::min(),
                largest = std::numeric_limits<Key>::max();
  if constexpr (std::is_unsigned_v<T>) return static_cast<Key>(bits ^ smallest);
  if constexpr (std::is_integral_v<T>) return bits;
  return bits < 0 ? static_cast<Key>(bits ^ largest) : bits;
}
template <typename T>
NUQI_INLINE auto keyOf(T element) {
  return turned<T>(std::bit_cast<LaneOf<T>>(element));
}
template <typename T>
NUQI_INLINE T elementOf(LaneOf<T> key) {
  return std::bit_cast<T>(turned<T>(key));
}

// Stores medians register by register. The last one overlaps the one before it.
template <typename T, typename MedianAt>
NUQI_INLINE void storeMedians(T* dst, int64_t elements, MedianAt medianAt) {
  constexpr int64_t count = Register<T>::count;
  for (int64_t i = 0; i < elements; i += count) {
    const int64_t begin = std::max<int64_t>(std::min(i, elements - count), 0);
    const Register<T> medians = medianAt(begin);
    if (elements < count) return medians.storeFirst(dst, elements);
    medians.store(dst + begin);
  }
}

}  // namespace nuqi::medians
