// Pixels for points at the edge of a source or beyond it: one for each of some points, which may
// all lie elsewhere.
#pragma once

#include "warp/lanes.h"

namespace nuqi::warp {

// The pixels that may be read, counted from the source's first one.
struct Readable {
  int32_t left, top, right, bottom;
};

template <typename T, Layout layout>
class EdgePixels {
 public:
  // Pixels beyond the readable ones are the border's, or, without one, the nearest of them.
  EdgePixels(Image<const T> src, const Readable& readable, const T* border)
      : src_{src.row(readable.top) + int64_t{readable.left} * elementsOf(layout), src.step},
        readable_(readable),
        border_(border) {}

  class Pixels {
   public:
    NUQI_INLINE Pixels(const EdgePixels& from, Integers<T> column, Integers<T> row)
        : border_(from.border_), blocks_(from.blocksAt(column, row)) {
      if (border_ == nullptr) return;
      const auto& [left, top, right, bottom] = from.readable_;
      const auto isWithin =
          [](Integers<T> value, int32_t lowest, int32_t highest)
              NUQI_INLINE_LAMBDA { return areEqual(value, limit(value, lowest, highest)); };
      isRead_ = both(isWithin(column, left, right), isWithin(row, top, bottom));
    }

    NUQI_INLINE Reals<T> operator[](int channel) const {
      const auto at = [&](int i) NUQI_INLINE_LAMBDA {
        return loadElement(reinterpret_cast<const T*>(blocks_[i]) + channel);
      };
      Reals<T> pixels;
      if constexpr (std::is_same_v<T, double>) {
        pixels = _mm256_setr_pd(at(0), at(1), at(2), at(3));
      } else if constexpr (std::is_same_v<T, float>) {
        pixels = _mm256_setr_ps(at(0), at(1), at(2), at(3), at(4), at(5), at(6), at(7));
      } else {
        pixels = toReals(_mm256_setr_epi32(at(0), at(1), at(2), at(3), at(4), at(5), at(6), at(7)));
      }
      if (border_ == nullptr) return pixels;
      return choose(isRead_, pixels, static_cast<RealOf<T>>(border_[channel]) + Reals<T>{});
    }

   private:
    const T* border_;
    Blocks<T, layout> blocks_;
    Reals<T> isRead_{};
  };

  NUQI_INLINE Pixels at(Integers<T> column, Integers<T> row) const { return {*this, column, row}; }

 private:
  NUQI_INLINE Blocks<T, layout> blocksAt(Integers<T> column, Integers<T> row) const {
    return {src_, moved(limit(column, readable_.left, readable_.right), -readable_.left),
            moved(limit(row, readable_.top, readable_.bottom), -readable_.top)};
  }

  Image<const T> src_;  // from the first readable pixel
  Readable readable_;
  const T* border_;
};

}  // namespace nuqi::warp
