// Running sums of integers along a row, one register at a time.
#pragma once

#include "core/convert_loop.h"

namespace nuqi {

namespace sums {

// Repeats the last element of each 128-bit half throughout that half.
template <typename T>
NUQI_INLINE Register<T> repeatLastOfHalves(__m256i elements) {
  return {_mm256_shuffle_epi8(
      elements, sizeof(T) == 2 ? _mm256_set1_epi16(0x0F0E) : _mm256_set1_epi32(0x0F0E0D0C))};
}
template <typename T>
NUQI_INLINE Register<T> repeatLast(Register<T> elements) {
  if constexpr (sizeof(T) == 4) {
    return {_mm256_permutevar8x32_epi32(elements.bits, _mm256_set1_epi32(7))};
  } else {
    return repeatLastOfHalves<T>(_mm256_permute4x64_epi64(elements.bits, 0xFF));
  }
}

// The prefix sums of a register: each element plus all elements before it.
template <typename T>
NUQI_INLINE Register<T> accumulate(Register<T> a) {
  if constexpr (sizeof(T) == 2) a = a + Register<T>{_mm256_slli_si256(a.bits, 2)};
  a = a + Register<T>{_mm256_slli_si256(a.bits, 4)};
  a = a + Register<T>{_mm256_slli_si256(a.bits, 8)};
  return a + repeatLastOfHalves<T>(_mm256_permute2x128_si256(a.bits, a.bits, 0x08));
}

}  // namespace sums

// For each element of a row, the sum of this many neighbours, starting with the element itself.
// Sums have 16 or 32 bits and wrap around. Whole registers are read and written, also beyond the
// end of the row.
template <typename Sum, typename T>
void sumNeighbours(const T* row, int64_t neighbours, int64_t width, Sum* result) {
  constexpr int count = Register<Sum>::count;
  const auto load = [=](int64_t i) NUQI_INLINE_LAMBDA { return lanes::load<Sum>(row + i); };
  Sum first = 0;
  for (int64_t i = 0; i < neighbours - 1; ++i) first = static_cast<Sum>(first + row[i]);
  // The sum of the elements that the current window shares with the previous one.
  auto kept = Register<Sum>::repeat(first);
  for (int64_t x = 0; x < width; x += count) {
    const auto leaving = load(x);
    const auto change = sums::accumulate(load(x + neighbours - 1) - leaving);
    (kept + change + leaving).store(result + x);
    kept = kept + sums::repeatLast(change);
  }
}

// The same for elements below 2^15 whose sums need 32 bits. Each step adds and removes two
// neighbours, so half as many steps are needed.
inline void sumNeighbours(const uint16_t* row, int64_t neighbours, int64_t width, int32_t* result) {
  using Sums = Register<int32_t>;
  int32_t first = 0;
  for (int64_t i = 0; i < neighbours; ++i) first += row[i];
  auto kept = Sums::repeat(first);
  for (int64_t x = 0; x < width; x += 16) {
    const auto change =
        Register<int16_t>::load(row + x + neighbours) - Register<int16_t>::load(row + x);
    const Sums pairs{_mm256_madd_epi16(change.bits, _mm256_set1_epi16(1))};
    const Sums changes = sums::accumulate(pairs);
    const Sums next = kept + changes;
    const Sums even = next - pairs;
    const Sums odd = next - Sums{_mm256_srai_epi32(change.bits, 16)};
    kept = kept + sums::repeatLast(changes);
    const __m256i low = _mm256_unpacklo_epi32(even.bits, odd.bits);
    const __m256i high = _mm256_unpackhi_epi32(even.bits, odd.bits);
    Sums{_mm256_permute2x128_si256(low, high, 0x20)}.store(result + x);
    Sums{_mm256_permute2x128_si256(low, high, 0x31)}.store(result + x + 8);
  }
}

}  // namespace nuqi
