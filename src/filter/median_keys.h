// Sort keys: signed integers in the same order as the elements for which they stand. Keys of
// unsigned elements are offset by half the range. Floats are ordered by their bits: -0 sorts below
// 0, and NaNs sort below or above all other values, according to their sign.
#pragma once

#include <bit>
#include <limits>

#include "core/register.h"

namespace nuqi::medians {

// The signed integer as wide as an element.
template <typename T>
using KeyOf =
    std::conditional_t<sizeof(T) == 1, int8_t,
                       std::conditional_t<sizeof(T) == 2, int16_t,
                                          std::conditional_t<sizeof(T) == 4, int32_t, int64_t>>>;

// Converts bits to keys, and keys back to bits. For negative floats, all bits but the sign are
// inverted.
template <typename T, typename Key = KeyOf<T>>
NUQI_INLINE Key flipped(Key bits) {
  using Limits = std::numeric_limits<Key>;
  if constexpr (std::is_unsigned_v<T>) return static_cast<Key>(bits ^ Limits::min());
  if constexpr (std::is_integral_v<T>) return bits;
  return bits < 0 ? static_cast<Key>(bits ^ Limits::max()) : bits;
}
template <typename T, typename Key = KeyOf<T>>
NUQI_INLINE Register<Key> flipped(Register<Key> bits) {
  using Limits = std::numeric_limits<Key>;
  if constexpr (std::is_unsigned_v<T>) return bits ^ Register<Key>::repeat(Limits::min());
  if constexpr (std::is_integral_v<T>) return bits;
  const Register<Key> isNegative = {isGreater(Register<Key>::zero(), bits)};
  return bits ^ (isNegative & Register<Key>::repeat(Limits::max()));
}

template <typename T>
NUQI_INLINE KeyOf<T> keyOf(T element) {
  return flipped<T>(std::bit_cast<KeyOf<T>>(element));
}
template <typename T>
NUQI_INLINE T elementOf(KeyOf<T> key) {
  return std::bit_cast<T>(flipped<T>(key));
}
template <typename T>
NUQI_INLINE Register<KeyOf<T>> keysOf(Register<T> elements) {
  return flipped<T>(elements.template as<KeyOf<T>>());
}
template <typename T>
NUQI_INLINE Register<T> elementsOf(Register<KeyOf<T>> keys) {
  return flipped<T>(keys).template as<T>();
}

}  // namespace nuqi::medians
