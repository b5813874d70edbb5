// The pixels around points at the edge of the source or outside it. Such points are few, so one
// function serves all layouts.
#pragma once

#include "warp/blocks.h"

namespace nuqi::warp {

// The first and last columns and rows that may be read, counted from the source's first pixel.
struct Readable {
  int32_t left, top, right, bottom;
};

template <typename T>
class EdgePixels {
 public:
  // Other pixels have the border's value or, if `border` is null, that of the nearest readable
  // pixel.
  EdgePixels(Image<const T> src, int elements, const Readable& readable, const T* border)
      : src_(src), elements_(elements), readable_(readable), border_(border) {}

  int elements() const { return elements_; }

  // Reads a square of pixels for each point whose bit is set. `column` and `row` are those of its
  // first pixel. The result is pixels[channel][row][column].
  template <int side>
  NUQI_INLINE void read(Integers<T> column, Integers<T> row, int wanted,
                        Reals<T> (&pixels)[4][side][side]) const {
    const auto& [left, top, right, bottom] = readable_;
    const Neighbours<side> columns(column, left, right), rows(row, top, bottom);
    const auto pixelOf = [&](int point, int i, int k) NUQI_INLINE_LAMBDA {
      return src_.row(rows.indices[i][point]) + int64_t{columns.indices[k][point]} * elements_;
    };
    // A tail is mostly a single point. Then don't read pixels for the other lanes. Adding 0 turns a
    // pixel of -0 into 0, which decides the sign of some results.
    const bool isSingle = (wanted & (wanted - 1)) == 0;
    const int single = std::countr_zero(static_cast<unsigned>(wanted));
    for (int i = 0; i < side; ++i) {
      for (int k = 0; k < side; ++k) {
        if (isSingle) {
          const T* const pixel = pixelOf(single, i, k);
          for (int c = 0; c < elements_; ++c) {
            pixels[c][i][k] = static_cast<RealOf<T>>(loadElement(pixel + c)) + Reals<T>{};
          }
        } else if (rows.isRepeated(i) || columns.isRepeated(k)) {
          const int from = rows.isRepeated(i) ? i - 1 : i, at = rows.isRepeated(i) ? k : k - 1;
          for (int c = 0; c < elements_; ++c) pixels[c][i][k] = pixels[c][from][at];
        } else {
          load([&](int point) NUQI_INLINE_LAMBDA { return pixelOf(point, i, k); },
               [&](int c, Reals<T> channel) NUQI_INLINE_LAMBDA { pixels[c][i][k] = channel; });
        }
      }
    }
    if (border_ == nullptr) return;
    for (int c = 0; c < elements_; ++c) {
      const Reals<T> border = static_cast<RealOf<T>>(border_[c]) + Reals<T>{};
      for (int i = 0; i < side; ++i) {
        for (int k = 0; k < side; ++k) {
          Reals<T>& pixel = pixels[c][i][k];
          pixel = choose(both(columns.exist[k], rows.exist[i]), pixel, border);
        }
      }
    }
  }

  // Stores the results whose bits are set, given one register per channel.
  void store(const Reals<T> (&channels)[4], T* dst, int written) const {
    if (elements_ == 1) {
      const Elements<T> results = channels[0];
      if (written == allLanes<T>) return results.store(dst);
      forEachWritten<T>(written, [&](int i) { storeElement(dst + i, results.values[i]); });
    } else {
      const auto lanes = [&](int c) NUQI_INLINE_LAMBDA { return toLanes<T>(channels[c]); };
      const Pixels<T> pixels(lanes(0), lanes(1), lanes(2), lanes(elements_ - 1));
      forEachWritten<T>(written, [&](int i) NUQI_INLINE_LAMBDA {
        copyPixel(pixels.elements[i], dst + i * elements_, elements_ == 4);
      });
    }
  }

 private:
  // Consecutive columns or rows for each point, clamped to those that may be read.
  template <int side>
  struct Neighbours {
    int32_t indices[side][lanesOf<T>];
    Reals<T> exist[side];
    int repeated = 0;

    NUQI_INLINE Neighbours(Integers<T> first, int32_t lowest, int32_t highest) {
      Integers<T> last;
      for (int i = 0; i < side; ++i) {
        const Integers<T> index = limit(moved(first, i), lowest, highest);
        exist[i] = areEqual(index, moved(first, i));
        std::memcpy(indices[i], &index, sizeof index);
        if (i > 0 && signBits(areEqual(index, last)) == allLanes<T>) repeated |= 1 << i;
        last = index;
      }
    }
    // Whether index i is the same as the one before it for all points, as it is outside the edge.
    bool isRepeated(int i) const { return (repeated >> i & 1) != 0; }
  };

  // Loads one pixel for each point, and calls set(channel, elements) for each channel.
  template <typename PixelOf, typename Set>
  NUQI_INLINE void load(PixelOf pixelOf, Set set) const {
    if constexpr (std::is_same_v<T, double>) {
      for (int c = 0; c < elements_; ++c) {
        const auto at = [&](int point) NUQI_INLINE_LAMBDA {
          return loadElement(pixelOf(point) + c);
        };
        set(c, _mm256_setr_pd(at(0), at(1), at(2), at(3)));
      }
    } else if (elements_ == 1) {
      const auto at = [&](int point) NUQI_INLINE_LAMBDA { return loadElement(pixelOf(point)); };
      if constexpr (std::is_same_v<T, float>) {
        set(0, _mm256_setr_ps(at(0), at(1), at(2), at(3), at(4), at(5), at(6), at(7)));
      } else {
        set(0, toReals(_mm256_setr_epi32(at(0), at(1), at(2), at(3), at(4), at(5), at(6), at(7))));
      }
    } else {
      const auto two = [&](int point) NUQI_INLINE_LAMBDA {
        return _mm256_set_m128(loadPixel(pixelOf(point + 4)), loadPixel(pixelOf(point)));
      };
      const __m256 a = two(0), b = two(1), c = two(2), d = two(3);
      const __m256 ab = _mm256_unpacklo_ps(a, b), cd = _mm256_unpacklo_ps(c, d);
      const __m256 lastAb = _mm256_unpackhi_ps(a, b), lastCd = _mm256_unpackhi_ps(c, d);
      set(0, _mm256_shuffle_ps(ab, cd, 0x44));
      set(1, _mm256_shuffle_ps(ab, cd, 0xEE));
      set(2, _mm256_shuffle_ps(lastAb, lastCd, 0x44));
      if (elements_ == 4) set(3, _mm256_shuffle_ps(lastAb, lastCd, 0xEE));
    }
  }

  // Loads the pixel's three or four elements, and reads nothing past them.
  NUQI_INLINE __m128 loadPixel(const T* pixel) const {
    const bool isWhole = elements_ == 4;
    if constexpr (std::is_same_v<T, float>) {
      return isWhole
                 ? _mm_loadu_ps(pixel)
                 : _mm_movelh_ps(_mm_castsi128_ps(_mm_loadu_si64(pixel)), _mm_load_ss(pixel + 2));
    } else if constexpr (sizeof(T) == 1) {
      const __m128i elements =
          isWhole ? _mm_loadu_si32(pixel) : _mm_insert_epi8(_mm_loadu_si16(pixel), pixel[2], 2);
      return _mm_cvtepi32_ps(_mm_cvtepu8_epi32(elements));
    } else {
      const __m128i elements =
          isWhole ? _mm_loadu_si64(pixel)
                  : _mm_insert_epi16(_mm_loadu_si32(pixel), loadElement(pixel + 2), 2);
      return _mm_cvtepi32_ps(
          std::is_signed_v<T> ? _mm_cvtepi16_epi32(elements) : _mm_cvtepu16_epi32(elements));
    }
  }

  Image<const T> src_;
  int elements_;
  Readable readable_;
  const T* border_;
};

}  // namespace nuqi::warp
