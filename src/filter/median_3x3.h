// Medians of integers under 3 x 3 pixels, several rows of results at a time.
//
// The loop goes down a column of registers. So each row of three neighbours is sorted once for the
// three results above, at and below it, and two results share what their two common rows come to.
// The median is that of three values: the largest of the rows' smallest, the median of their
// medians, and the smallest of their largest.
//
// Pixels are read where they lie. Only the ends of rows are copied, to stand beside the pixels that
// a border puts there.
#pragma once

#include <algorithm>

#include "data/border.h"
#include "data/copy.h"
#include "filter/median_networks.h"

namespace nuqi::medians {

template <typename T>
class MedianOf3x3 {
 public:
  // Not in place, nor beside constants or alphas. The ends of rows have 16 to 32 bytes, and their
  // neighbours are whole pixels.
  static bool canServe(Layout layout, Image<const T> src, Image<T> dst, const Region& region,
                       NuqBorderType type) {
    const int64_t pixel = elementsOf(layout) * int64_t{sizeof(T)}, bytes = region.width * pixel;
    return layout != Layout::AC4 && src.pixels != dst.pixels && kindOf(type) != nuqBorderConstant &&
           bytes >= 16 && (bytes <= 32 || bytes >= 32 + pixel);
  }

  MedianOf3x3(Layout layout, Image<const T> src, Image<T> dst, const Region& region,
              const Border<T>& border)
      : src_(bytesOf(src)),
        dst_(bytesOf(dst)),
        height_(region.height),
        pixel_(elementsOf(layout) * int64_t{sizeof(T)}),
        bytes_(region.width * pixel_),
        source_(layout, src, region, border, {-1, -1, region.width + 2, region.height + 2}),
        before_(source_.repeatedColumn(-1) * pixel_),
        after_(source_.repeatedColumn(region.width) * pixel_) {}

  void run() {
    for (int64_t y = 0; y < height_; y += mostRows) {
      const int64_t height = std::min(height_ - y, mostRows);
      for (int64_t i = 0; i < height + 2; ++i) rows_[i] = src_.row(source_.repeatedRow(y - 1 + i));
      rows_[height + 2] = rows_[height + 1];
      const Image<char> dst = {dst_.row(y), dst_.step};
      if (bytes_ <= 32) {
        filterEnd(0, before_, after_, dst, height);
        continue;
      }
      // The first end may reach into the last pixel, whose results are replaced.
      filterEnd(0, before_, std::min<int64_t>(32, bytes_ - pixel_), dst, height);
      // Bands are lower where their rows would not fit into the innermost cache.
      const int64_t band = bytes_ < 4000 ? 8 : 6;
      for (int64_t i = 0; i < height; i += band) {
        const int64_t last = bytes_ - 32 - pixel_;
        for (int64_t x = 32; x < bytes_ - 32; x += 32) {
          filterDown(
              rows_ + i, std::min(x, last), {dst.row(i), dst.step}, std::min(height - i, band));
        }
      }
      filterEnd(bytes_ - 32, bytes_ - 32 - pixel_, after_, dst, height);
    }
  }

 private:
  using V = Register<T>;
  static constexpr int64_t mostRows = 48, endStep = 64;

  // Three neighbours in rising order.
  struct Triple {
    V v[3];
    NUQI_INLINE Triple(const char* place, int64_t pixel)
        : v{V::load(place - pixel), V::load(place), V::load(place + pixel)} {
      sortColumn(v);
    }
  };

  // Registers of results at this byte of their rows. Rows begin with the one above the results; one
  // more than they need is read.
  NUQI_INLINE void filterDown(const char* const* rows, int64_t x, Image<char> dst,
                              int64_t height) const {
    const int64_t pixel = pixel_;
    Triple first(rows[0] + x, pixel), second(rows[1] + x, pixel);
    for (int64_t y = 0; y < height; y += 2) {
      const Triple third(rows[y + 2] + x, pixel), fourth(rows[y + 3] + x, pixel);
      const V(&a)[3] = second.v, (&b)[3] = third.v;
      const V low = maximum(a[0], b[0]), high = minimum(a[2], b[2]);
      const V lesser = minimum(a[1], b[1]), greater = maximum(a[1], b[1]);
      const auto medianWith = [&](const Triple& other) NUQI_INLINE_LAMBDA {
        const V(&c)[3] = other.v;
        const V lowest = maximum(low, c[0]), highest = minimum(high, c[2]);
        const V middle = maximum(lesser, minimum(greater, c[1]));
        return minimum(maximum(lowest, highest), maximum(middle, minimum(lowest, highest)));
      };
      medianWith(first).store(dst.row(y) + x);
      if (y + 1 < height) medianWith(fourth).store(dst.row(y + 1) + x);
      first = third, second = fourth;
    }
  }

  // The results of 32 bytes, or of a whole shorter row, between two pixels that stand elsewhere.
  void filterEnd(int64_t x, int64_t before, int64_t after, Image<char> dst, int64_t height) const {
    alignas(32) char ends[(mostRows + 2) * endStep], results[mostRows * 32];
    const char* rows[mostRows + 3];
    const int64_t bytes = std::min<int64_t>(bytes_, 32), pixel = pixel_;
    for (int64_t i = 0; i < height + 2; ++i) {
      const char* const row = rows_[i];
      char* const end = ends + i * endStep;
      // Words that hold the pixels. What is too much is replaced by the row.
      std::memcpy(end, row + before, 8);
      std::memcpy(end + bytes + 2 * pixel - 8, row + after + pixel - 8, 8);
      std::memcpy(end + pixel, row + x, 16);
      std::memcpy(end + pixel + bytes - 16, row + x + bytes - 16, 16);
      rows[i] = end + pixel;
    }
    rows[height + 2] = rows[height + 1];
    if (bytes == 32) return filterDown(rows, 0, {dst.pixels + x, dst.step}, height);
    filterDown(rows, 0, {results, 32}, height);
    copyRegion<char>({results, 32}, dst, bytes, height);
  }

  Image<const char> src_;
  Image<char> dst_;
  int64_t height_, pixel_, bytes_;
  BorderedRows<T> source_;
  int64_t before_, after_;  // where the pixels beside a row are, from its first byte on
  const char* rows_[mostRows + 3];
};

}  // namespace nuqi::medians
