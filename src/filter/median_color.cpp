// Vector medians of colours: the pixel under a square mask with the smallest sum of distances to
// all others. The distance of two pixels is the sum of their absolute differences in each channel.
//
// The sums are updated as the mask moves along a row: distances to the column that enters are
// added, and those to the column that leaves are subtracted, so each is computed only once. Sums of
// floats keep the rounding errors of columns that have left, which decide between colours whose
// sums are nearly the same. This must not change. Eight rows are processed at once, one in each
// lane, or sixteen for 8u images.
#include <nuqi/median.h>

#include <algorithm>

#include "core/check.h"
#include "core/register.h"

namespace nuqi {
namespace {

template <typename Lane, int side>
class ColourWindow {
 public:
  using Lanes = Register<Lane>;
  static constexpr int rowsUnderMasks = Lanes::count + side - 1;

  // Adds a column. If there are already as many as the mask has, call removeOldestColumn first.
  // Lane i is given the pixels for row i of the results, which start at colours[c][i].
  void addColumn(const Lane (&colours)[3][rowsUnderMasks]) {
    Column& entering = columns_[next_];
    for (int y = 0; y < side; ++y) {
      for (int c = 0; c < 3; ++c) entering.pixels[y][c] = Lanes::load(colours[c] + y);
      entering.sums[y] = Lanes::zero();
    }
    Lanes within[side];
    for (Lanes& sum : within) sum = Lanes::zero();
    for (int a = 0; a < side; ++a) {
      for (int b = a + 1; b < side; ++b) {
        const Lanes distance = distanceOf(entering.pixels[a], entering.pixels[b]);
        within[a] = within[a] + distance;
        within[b] = within[b] + distance;
      }
    }
    // The order of additions is fixed: under masks of 3 x 3 pixels, the distances within the new
    // column come first, under larger ones last.
    if (side == 3) addTo(entering, within);
    for (int i = filled_; i > 0; --i) {
      const int index = indexByAge(i);
      Column& older = columns_[index];
      for (int a = 0; a < side; ++a) {
        Lanes distances = Lanes::zero();
        for (int b = 0; b < side; ++b) {
          const Lanes distance = distanceOf(entering.pixels[a], older.pixels[b]);
          distances = distances + distance;
          older.sums[b] = older.sums[b] + distance;
        }
        entering.distancesTo[index][a] = distances;
        entering.sums[a] = entering.sums[a] + distances;
      }
    }
    if (side != 3) addTo(entering, within);
    next_ = (next_ + 1) % side;
    ++filled_;
  }

  // Finds the pixel with the smallest sum, or the first of several in row-major order.
  void findNearest(Lane (&colours)[3][Lanes::count]) const {
    const Column& first = columns_[indexByAge(side)];
    Lanes smallest = first.sums[0],
          found[3] = {first.pixels[0][0], first.pixels[0][1], first.pixels[0][2]};
    for (int y = 0; y < side; ++y) {
      for (int i = side; i > 0; --i) {
        const Column& column = columns_[indexByAge(i)];
        const __m256i isNearer = isLess(column.sums[y], smallest);
        smallest = select(smallest, column.sums[y], isNearer);
        for (int c = 0; c < 3; ++c) found[c] = select(found[c], column.pixels[y][c], isNearer);
      }
    }
    for (int c = 0; c < 3; ++c) found[c].store(colours[c]);
  }

  void removeOldestColumn() {
    --filled_;
    for (int i = filled_; i > 0; --i) {
      Column& column = columns_[indexByAge(i)];
      for (int y = 0; y < side; ++y) column.sums[y] = column.sums[y] - column.distancesTo[next_][y];
    }
  }

 private:
  struct Column {
    Lanes pixels[side][3];
    Lanes sums[side];
    Lanes distancesTo[side][side];  // sums of distances to the pixels of older columns
  };

  // The index of the column that entered `age` columns ago; the newest one has age 1.
  int indexByAge(int age) const { return (next_ + side - age) % side; }

  static void addTo(Column& column, const Lanes (&distances)[side]) {
    for (int y = 0; y < side; ++y) column.sums[y] = column.sums[y] + distances[y];
  }

  static NUQI_INLINE Lanes distanceOf(const Lanes (&a)[3], const Lanes (&b)[3]) {
    const auto difference = [&](int c) NUQI_INLINE_LAMBDA {
      const Lanes signedDifference = a[c] - b[c];
      if constexpr (std::is_same_v<Lane, float>) {
        return signedDifference & Register<int32_t>::repeat(0x7FFFFFFF).template as<float>();
      } else {
        return Lanes{sizeof(Lane) == 2 ? _mm256_abs_epi16(signedDifference.bits)
                                       : _mm256_abs_epi32(signedDifference.bits)};
      }
    };
    return difference(2) + (difference(1) + difference(0));
  }

  static NUQI_INLINE __m256i isLess(Lanes a, Lanes b) {
    if constexpr (std::is_same_v<Lane, float>) {
      return _mm256_castps_si256(_mm256_cmp_ps(a.floats(), b.floats(), _CMP_LT_OS));
    } else {
      return isGreater(b, a);
    }
  }

  Column columns_[side];
  int next_ = 0, filled_ = 0;
};

template <int side, typename T>
void filterColours(Image<const T> src, Image<T> dst, const Region& region, int64_t stride) {
  // Sums for bytes fit into 16 bits: 24 distances of up to 765.
  using Lane = std::conditional_t<std::is_same_v<T, float>, float,
                                  std::conditional_t<sizeof(T) == 1, int16_t, int32_t>>;
  using Window = ColourWindow<Lane, side>;
  constexpr int64_t lanes = Window::Lanes::count;
  for (int64_t y = 0; y < region.height; y += lanes) {
    const int64_t height = std::min(lanes, region.height - y), rowCount = height + side - 1;
    const T* rows[Window::rowsUnderMasks];
    for (int64_t i = 0; i < rowCount; ++i) {
      rows[i] = src.row(y + i - side / 2) - side / 2 * stride;
    }
    Window window;
    Lane entering[3][Window::rowsUnderMasks] = {};  // 0 in lanes beyond the last row
    const auto addColumn = [&](int64_t x) {
      for (int64_t i = 0; i < rowCount; ++i) {
        for (int c = 0; c < 3; ++c) entering[c][i] = loadElement(rows[i] + x * stride + c);
      }
      window.addColumn(entering);
    };
    for (int64_t x = 0; x < side - 1; ++x) addColumn(x);
    for (int64_t x = 0; x < region.width; ++x) {
      addColumn(x + side - 1);
      Lane colours[3][lanes];
      window.findNearest(colours);
      for (int64_t i = 0; i < height; ++i) {
        T* const pixel = dst.row(y + i) + x * stride;
        for (int c = 0; c < 3; ++c) storeElement(pixel + c, static_cast<T>(colours[c][i]));
      }
      window.removeOldestColumn();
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
