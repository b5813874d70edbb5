// Medians of integers under 3 x 3 masks, computed for several rows of results at a time.
//
// The loop moves down a column that is one register wide. Each triple of horizontal neighbours is
// sorted once for the three results that need it: the one above, the one at its centre and the one
// below. Two vertically adjacent results also share what they compute from their two common rows.
// The median of all nine pixels is the median of three values: the largest minimum of the rows, the
// median of their medians, and their smallest maximum.
//
// Pixels are read directly from the source. Only the ends of rows are copied, to place the border
// pixels next to them.
#pragma once

#include <algorithm>

#include "data/border.h"
#include "data/copy.h"
#include "filter/median_networks.h"

namespace nuqi::medians {

template <typename T>
class MedianOf3x3 {
 public:
  // Excludes in-place calls, constant borders and AC4. Rows need at least 16 bytes. In rows of more
  // than 32 bytes, the first and last 32 are processed separately, and there must be a whole pixel
  // next to them.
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
    for (int64_t y = 0; y < height_; y += maxRows) {
      const int64_t height = std::min(height_ - y, maxRows);
      for (int64_t i = 0; i < height + 2; ++i) rows_[i] = src_.row(source_.repeatedRow(y - 1 + i));
      rows_[height + 2] = rows_[height + 1];
      const Image<char> dst = {dst_.row(y), dst_.step};
      if (bytes_ <= 32) {
        filterEnd(0, before_, after_, dst, height);
        continue;
      }
      // In short rows, the two ends overlap. Both have the same results there.
      filterEnd(0, before_, std::min<int64_t>(32, bytes_ - pixel_), dst, height);
      // Wide rows are processed in lower bands, so that a band's source rows fit into the L1 cache.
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
  static constexpr int64_t maxRows = 48, endStep = 64;

  // Three horizontal neighbours, sorted in ascending order.
  struct Triple {
    V v[3];
    NUQI_INLINE Triple(const char* place, int64_t pixel)
        : v{V::load(place - pixel), V::load(place), V::load(place + pixel)} {
      sortColumn(v);
    }
  };

  // Computes a column of results, one register wide, at byte x of their rows. rows[0] lies above
  // the first result. With an odd height, one row more than needed is read.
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

  // Computes 32 bytes of results in each row, or all in a shorter row. `before` and `after` are the
  // byte offsets of the pixels to their left and right.
  void filterEnd(int64_t x, int64_t before, int64_t after, Image<char> dst, int64_t height) const {
    alignas(32) char ends[(maxRows + 2) * endStep], results[maxRows * 32];
    const char* rows[maxRows + 3];
    const int64_t bytes = std::min<int64_t>(bytes_, 32), pixel = pixel_;
    for (int64_t i = 0; i < height + 2; ++i) {
      const char* const row = rows_[i];
      char* const end = ends + i * endStep;
      // Copies eight bytes that contain each of the two pixels. The row overwrites the surplus.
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
  int64_t before_, after_;  // the pixels left and right of a row, in bytes from its start
  const char* rows_[maxRows + 3];
};

}  // namespace nuqi::medians
