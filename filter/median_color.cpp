// The colour under a square mask that is nearest to all others: the smallest sum of distances, each
// the sum of the channels' differences.
//
// Sums are carried along a row. A column that enters adds its distances, one that leaves takes them
// with it, so each distance is computed once. Sums of floats keep the rounding of columns that have
// left; that decides between colours whose sums are nearly the same.
#include <nuqi/median.h>

#include <cmath>

#include "core/check.h"
#include "core/register.h"

namespace nuqi {
namespace {

template <typename T, int side>
class ColourWindow {
 public:
  using Sum = std::conditional_t<std::is_same_v<T, float>, float, int32_t>;

  explicit ColourWindow(int64_t step, int64_t stride) : step_(step), stride_(stride) {}

  // Begins with a row's first columns. One more is then missing.
  void start(const T* pixels) {
    filled_ = 0;
    next_ = 0;
    for (int i = 0; i < side - 1; ++i) enter(pixels + i * stride_);
  }

  // The column below this pixel takes the place of the oldest, which has left.
  void enter(const T* pixels) {
    Column& entering = columns_[next_];
    for (int y = 0; y < side; ++y) {
      const T* const pixel = Image<const T>{pixels, step_}.row(y);
      for (int c = 0; c < 3; ++c) entering.pixels[y][c] = loadElement(pixel + c);
      entering.sums[y] = 0;
    }
    Sum among[side] = {};
    for (int a = 0; a < side; ++a) {
      for (int b = a + 1; b < side; ++b) {
        const Sum distance = distanceOf(entering.pixels[a], entering.pixels[b]);
        among[a] += distance;
        among[b] += distance;
      }
    }
    // With three columns, the distances among the new pixels come first, else last.
    if (side == 3) addTo(entering, among);
    for (int i = filled_; i > 0; --i) {
      const int place = placeBefore(i);
      Column& older = columns_[place];
      for (int a = 0; a < side; ++a) {
        Sum together = 0;
        for (int b = 0; b < side; ++b) {
          const Sum distance = distanceOf(entering.pixels[a], older.pixels[b]);
          together += distance;
          older.sums[b] += distance;
        }
        entering.togetherWith[place][a] = together;
        entering.sums[a] += together;
      }
    }
    if (side != 3) addTo(entering, among);
    next_ = (next_ + 1) % side;
    ++filled_;
  }

  // The first of the pixels with the smallest sum, row by row.
  const T* nearest() const {
    int foundColumn = placeBefore(side), foundRow = 0;
    for (int y = 0; y < side; ++y) {
      for (int i = side; i > 0; --i) {
        const int place = placeBefore(i);
        if (columns_[place].sums[y] < columns_[foundColumn].sums[foundRow]) {
          foundColumn = place;
          foundRow = y;
        }
      }
    }
    return columns_[foundColumn].pixels[foundRow];
  }

  void leave() {
    --filled_;
    for (int i = filled_; i > 0; --i) {
      Column& column = columns_[placeBefore(i)];
      for (int y = 0; y < side; ++y) column.sums[y] -= column.togetherWith[next_][y];
    }
  }

 private:
  struct Column {
    T pixels[side][3];
    Sum sums[side];
    Sum togetherWith[side][side];  // each pixel's distances to an older column
  };

  // Where the column is that entered this many columns ago; the newest one is 1.
  int placeBefore(int age) const { return (next_ + side - age) % side; }

  static void addTo(Column& column, const Sum (&distances)[side]) {
    for (int y = 0; y < side; ++y) column.sums[y] += distances[y];
  }

  static Sum distanceOf(const T (&a)[3], const T (&b)[3]) {
    const auto difference = [&](int c) {
      return std::abs(static_cast<Sum>(a[c]) - static_cast<Sum>(b[c]));
    };
    return difference(2) + (difference(1) + difference(0));
  }

  int64_t step_, stride_;
  Column columns_[side];
  int next_ = 0, filled_ = 0;
};

template <int side, typename T>
void filterColours(Image<const T> src, Image<T> dst, const Region& region, int64_t stride) {
  ColourWindow<T, side> window(src.step, stride);
  for (int64_t y = 0; y < region.height; ++y) {
    const T* const first = src.row(y - side / 2) - side / 2 * stride;
    window.start(first);
    for (int64_t x = 0; x < region.width; ++x) {
      window.enter(first + (x + side - 1) * stride);
      std::memcpy(dst.row(y) + x * stride, window.nearest(), 3 * sizeof(T));
      window.leave();
    }
  }
}

template <typename T>
NuqStatus filterMedianColour(Image<const T> src, Image<T> dst, const Region& region, Layout layout,
                             NuqMaskSize mask) {
  if (NuqStatus status = firstError(
          notNull(src.pixels, dst.pixels), notEmpty(region), positiveSteps(src.step, dst.step),
          mask == nuqMask3x3 || mask == nuqMask5x5 ? nuqOk : nuqErrMaskSize)) {
    return status;
  }
  if (mask == nuqMask3x3) {
    filterColours<3>(src, dst, region, elementsOf(layout));
  } else {
    filterColours<5>(src, dst, region, elementsOf(layout));
  }
  return nuqOk;
}

}  // namespace
}  // namespace nuqi

using namespace nuqi;

#define FORM(code, T, layout)                                                                      \
  NuqStatus nuqiFilterMedianColor_##code##_##layout##R(                                            \
      const T* src, int32_t srcStep, T* dst, int32_t dstStep, NuqSize roiSize, NuqMaskSize mask) { \
    return filterMedianColour<T>({src, srcStep}, {dst, dstStep}, roiSize, Layout::layout, mask);   \
  }

FORM(8u, uint8_t, C3)
FORM(8u, uint8_t, AC4)
FORM(16s, int16_t, C3)
FORM(16s, int16_t, AC4)
FORM(32f, float, C3)
FORM(32f, float, AC4)
