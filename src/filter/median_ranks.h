// The order of a tile's pixels, which turns medians of any type into medians of bytes.
//
// The pixels are sorted once and cut into 240 parts, and each gets its part's number as a byte. A
// median's byte is found as medians of bytes are, and with it the median's place among those under
// the mask that have the same byte. There are few, and they stand in rising order.
#pragma once

#include <algorithm>
#include <bit>
#include <utility>

#include "core/buffer.h"
#include "filter/mask.h"
#include "filter/median_keys.h"

namespace nuqi::medians {

// Both coordinates of a pixel are in an Id, so sides have at most 256 or 65536 pixels.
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

  // To be filled before they are sorted.
  T* row(int64_t y) { return values_ + y * width_; }

  // Returns the pixels' bytes, row by row.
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
      if (places[digitOf(values_[0], d)] == pixels_) continue;  // all have the same one
      int64_t next = 0;
      for (int i = 0; i < 256; ++i) next += std::exchange(places[i], next);
      for (int64_t i = 0; i < pixels_; ++i)
        other_[places[digitOf(valueOf(order_[i]), d)]++] = order_[i];
      std::swap(order_, other_);
    }
    auto* const bytes = reinterpret_cast<uint8_t*>(other_);
    for (int64_t i = 0, byte = firstByte; i < pixels_; ++byte) {
      const int64_t end = std::min(i + alike(), pixels_);
      for (; i < end; ++i) bytes[indexOf(order_[i])] = static_cast<uint8_t>(byte);
    }
    return bytes;
  }

  // Of the pixels with this byte that a mask covers at a place, the one with so many before it.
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
    for (const Id* ids = order_ + (byte - firstByte) * alike();; ids += 2 * Ids::count) {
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
  // The values' order is that of their digits, the last of which counts most.
  static int64_t digitOf(T value, int digit) {
    constexpr auto smallest = std::numeric_limits<KeyOf<T>>::min();
    return (keyOf(value) ^ smallest) >> 8 * digit & 255;
  }
  static Id idOf(int64_t x, int64_t y) { return static_cast<Id>(y << bitsOfX | x); }
  int64_t indexOf(Id id) const { return (id >> bitsOfX) * width_ + (id & (longestSide - 1)); }
  T valueOf(Id id) const { return values_[indexOf(id)]; }
  // How many pixels share a byte. Most medians lie near the middle of all values. Without the first
  // sixteen bytes, that is in the middle of a sixteenth, which counts like.
  static constexpr int64_t firstByte = 16;
  int64_t alike() const { return pixels_ / (256 - firstByte) + 1; }

  int64_t width_, height_, pixels_;
  T* values_;
  Id *order_, *other_;
};

}  // namespace nuqi::medians
