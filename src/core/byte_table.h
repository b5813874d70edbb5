// Functions of one byte as a table of their 256 values, looked up with shuffles in registers.
#pragma once

#include "core/rows.h"

namespace nuqi {

class ByteTable {
 public:
  // A table that only has the first `count` values, if no others are looked up.
  ByteTable(const uint8_t* values, int count) : values_{} { std::memcpy(values_, values, count); }

  // A table of the results of a kernel from Register<uint8_t> to Register<uint8_t>.
  template <typename Kernel>
  explicit ByteTable(Kernel kernel) {
    for (int i = 0; i < 256; ++i) values_[i] = static_cast<uint8_t>(i);
    const Image<uint8_t> values{values_, 0};
    mapElements(values, 256, 1, kernel, values);
  }

  // The lower four bits of a byte select from 16 values in a shuffle. The upper four choose between
  // the results of such shuffles.
  NUQI_INLINE Register<uint8_t> operator()(Register<uint8_t> a) const {
    const auto low = a & Register<uint8_t>::repeat(15);
    return pick<0, 16>(a, low);
  }

 private:
  template <int first, int count>
  NUQI_INLINE Register<uint8_t> pick(Register<uint8_t> a, Register<uint8_t> low) const {
    if constexpr (count == 1) {
      const auto* const values = reinterpret_cast<const __m128i*>(values_) + first;
      return {_mm256_shuffle_epi8(_mm256_broadcastsi128_si256(_mm_load_si128(values)), low.bits)};
    } else {
      // Moves the deciding bit to the top of each byte, where select looks for it.
      constexpr int shift = count == 2 ? 3 : count == 4 ? 2 : count == 8 ? 1 : 0;
      return select(pick<first, count / 2>(a, low), pick<first + count / 2, count / 2>(a, low),
                    _mm256_slli_epi16(a.bits, shift));
    }
  }

  alignas(32) uint8_t values_[256];
};

// Maps a region of bytes with a kernel that is slower than a table lookup. Large regions use a
// table of its results; for small ones, building the table would take too long.
template <typename Kernel>
void mapBytes(Image<uint8_t> dst, int64_t elements, int64_t height, Kernel kernel,
              Image<const uint8_t> src) {
  if (elements * height < 1024) return mapElements(dst, elements, height, kernel, src);
  const ByteTable table(kernel);
  mapElements(
      dst, elements, height, [=](auto a) NUQI_INLINE_LAMBDA { return table(a); }, src);
}

}  // namespace nuqi
