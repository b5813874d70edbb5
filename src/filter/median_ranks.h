// Ranks the pixels of a tile, so that medians of any type can be found as medians of bytes.
//
// The pixels are sorted once and divided into 240 groups of equal size. Each pixel is represented
// by a byte, the number of its group. The median of the bytes under a mask shows in which group the
// median pixel is, and its rank among the pixels of this group under the mask. The group is small
// and sorted, so it is searched for the pixel of that rank.
#pragma once

#include <algorithm>
#include <bit>
#include <utility>

#include "core/buffer.h"
#include "filter/mask.h"
#include "filter/median_keys.h"

namespace nuqi::medians {

// An Id holds both coordinates of a pixel, so sides are limited to 256 or 65536 pixels.
template <typename T, typename Id>
class Ranks {
 public:
  static constexpr int bitsOfX = 4 * sizeof(Id);
  static constexpr int64_t longestSide = int64_t{1} << bitsOfX;

  Ranks(BufferAreas& areas, const Region& size)
      : width_(size.width),
        height_(size.height),
        pixels_(width_ * height_),
        values_(areas.take<T>(pixels_)),
        order_(areas.take<Id>(pixels_ + 2 * Register<Id>::count)),
        other_(areas.take<Id>(pixels_ + 2 * Register<Id>::count)) {}

  // Fill all rows before calling sort().
  T* row(int64_t y) { return values_ + y * width_; }

  // Sorts the pixels, and returns the byte for each, row by row.
  const uint8_t* sort() {
    constexpr int digits = sizeof(T);
    int64_t counts[digits][256] = {};
    for (int64_t y = 0; y < height_; ++y) {
      for (int64_t x = 0; x < width_; ++x) {
        const int64_t i = y * width_ + x;
        for (int d = 0; d < digits; ++d) ++counts[d][digitOf(values_[i], d)];
        order_[i] = idOf(x, y);
      }
    }
    for (int d = 0; d < digits; ++d) {
      int64_t* const places = counts[d];
      if (places[digitOf(values_[0], d)] == pixels_) continue;  // all pixels have the same digit
      int64_t next = 0;
      for (int i = 0; i < 256; ++i) next += std::exchange(places[i], next);
      for (int64_t i = 0; i < pixels_; ++i) {
        other_[places[digitOf(valueOf(order_[i]), d)]++] = order_[i];
      }
      std::swap(order_, other_);
    }
    auto* const bytes = reinterpret_cast<uint8_t*>(other_);
    for (int64_t i = 0, byte = firstByte; i < pixels_; ++byte) {
      const int64_t end = std::min(i + pixelsPerByte(), pixels_);
      for (; i < end; ++i) bytes[indexOf(order_[i])] = static_cast<uint8_t>(byte);
    }
    return bytes;
  }

  // Returns the pixel of this rank among those that have this byte and lie under the mask, whose
  // top left pixel is (x, y).
  NUQI_INLINE T find(uint8_t byte, int64_t rank, const Mask& mask, int64_t x, int64_t y) const {
    using Ids = Register<Id>;
    using Sides = Register<std::conditional_t<sizeof(Id) == 2, uint8_t, uint16_t>>;
    const Sides first = Ids::repeat(idOf(x, y)).template as<typename Sides::Element>();
    const Sides last =
        Ids::repeat(idOf(mask.width - 1, mask.height - 1)).template as<typename Sides::Element>();
    const auto areUnder = [=](const Id* ids) NUQI_INLINE_LAMBDA {
      const Sides places = Sides::load(ids) - first;
      const Sides areInside = areEqual(maximum(places, last), last);
      const Ids areBoth = areEqual(areInside.template as<Id>(), Ids::repeat(static_cast<Id>(-1)));
      return uint64_t{static_cast<uint32_t>(_mm256_movemask_epi8(areBoth.bits))};
    };
    for (const Id* ids = order_ + (byte - firstByte) * pixelsPerByte();; ids += 2 * Ids::count) {
      const uint64_t bits = areUnder(ids) | areUnder(ids + Ids::count) << 32;
      const int64_t count = std::popcount(bits) / static_cast<int>(sizeof(Id));
      if (rank < count) {
        const uint64_t bit = _pdep_u64(uint64_t{1} << rank * sizeof(Id), bits);
        return valueOf(ids[std::countr_zero(bit) / static_cast<int>(sizeof(Id))]);
      }
      rank -= count;
    }
  }

 private:
  // The digits of a value's key for the radix sort. The last digit is the most significant.
  static int64_t digitOf(T value, int digit) {
    constexpr auto smallest = std::numeric_limits<KeyOf<T>>::min();
    return (keyOf(value) ^ smallest) >> 8 * digit & 255;
  }
  static Id idOf(int64_t x, int64_t y) { return static_cast<Id>(y << bitsOfX | x); }
  int64_t indexOf(Id id) const { return (id >> bitsOfX) * width_ + (id & (longestSide - 1)); }
  T valueOf(Id id) const { return values_[indexOf(id)]; }
  // Bytes start at 16, not at 0. Most medians lie near the middle of all pixels, which is then the
  // middle of a sixteenth of the bytes' range, and not the boundary between two. ColumnHistograms
  // is faster if it needs the fine counts of only one sixteenth.
  static constexpr int64_t firstByte = 16;
  // The size of a group.
  int64_t pixelsPerByte() const { return pixels_ / (256 - firstByte) + 1; }

  int64_t width_, height_, pixels_;
  T* values_;
  Id *order_, *other_;
};

}  // namespace nuqi::medians
