// Medians of single-channel floats under masks of up to three columns. Where a mask covers zeros of
// both signs or NaNs, the result depends on where it lies in its part of the region
// (filter/parts.h): in the first full register of a row, beyond the last full one, or in the second
// of two rows. This must not change.
#pragma once

#include "filter/median_small.h"
#include "filter/parts.h"

namespace nuqi::medians {

// The two ends of a row, with up to eight results each: the first full register, and the columns
// beyond the last one. Each sorts the pixels under the mask in its own order.
enum class RowEnd {
  First,
  Last
};

template <RowEnd end>
NUQI_INLINE Register<float> medianOfEnd3x3(const float* const* rows) {
  using V = Register<float>;
  V columns[3][3];
  for (int j = 0; j < 3; ++j) {
    const V top = V::load(rows[0] + j), middle = V::load(rows[1] + j), last = V::load(rows[2] + j);
    const V low = minimum(top, middle), high = maximum(top, middle);
    const V rest = maximum(last, low);
    V(&column)[3] = columns[j];
    column[0] = minimum(last, low);
    column[1] = minimum(rest, high);
    column[2] = maximum(rest, high);
    if constexpr (end == RowEnd::First) {
      const V firstRest = maximum(low, last);
      const __m256i isFirst =
          _mm256_cmpgt_epi32(_mm256_set1_epi32(8 - j), _mm256_setr_epi32(0, 1, 2, 3, 4, 5, 6, 7));
      column[0] = minimum(low, last);
      column[1] = select(column[1], minimum(high, firstRest), isFirst);
      column[2] = select(column[2], maximum(high, firstRest), isFirst);
    }
  }
  return medianOfColumns(std::integral_constant<int, 3>{}, [&](int rank, int column) {
    return columns[column][rank];
  });
}

// Computes rows of results with the orders that apply in each part of the region.
class FloatParts {
 public:
  FloatParts(const Region& region, const Mask& mask, NuqBorderType type, bool isInPlace)
      : mask_(mask), parts_(region, mask, type, {}), isInPlace_(isInPlace) {}

  static bool canServe(const Mask& mask) { return isSmall(mask) && mask.width <= 3; }

  // Computes some of the results in row y, from column x on.
  void filterRow(const MaskRows<float>& rows, int64_t x, int64_t y, float* dst,
                 int64_t width) const {
    constexpr int64_t count = Register<float>::count;
    const auto& [place, needsBorder] = partOfRow(y);
    // The parts next to it are one column wide, and so never fill a register.
    const int64_t begin = place.x - x, end = begin + place.width / count * count;
    const auto filter = [&](int64_t from, int64_t to, const auto& kernel) NUQI_INLINE_LAMBDA {
      from = std::max(from, int64_t{0});
      to = std::min(to, width);
      if (from < to) kernel(SmallWindow<float>(mask_, rows, from, 1), dst + from, to - from);
    };
    if (mask_.width == 3 && mask_.height == 3) {
      const int64_t second = std::min(begin + count, end);
      // Starts at an aligned column. This may be the last one of the first register, which is
      // overwritten below.
      if (second < end) filter(second / count * count, end, medianOfSquare<3, float>);
      filter(0, begin, filterEnd<RowEnd::Last>);
      filter(begin, second, filterEnd<RowEnd::First>);
      filter(end, width, filterEnd<RowEnd::Last>);
      return;
    }
    // Rows are paired from the top of their part. For in-place calls, the inside is divided into
    // bands as high as the mask, and pairs start anew in each band.
    const int64_t row = y - place.y;
    const bool isInBands = isInPlace_ && !needsBorder;
    const bool isSecond = (isInBands ? row % mask_.height : row) % 2 == 1;
    medianUnderSmall(mask_, SmallWindow<float>(mask_, rows, 0, 1), dst, width,
                     {.isSecond = isSecond, .isEnd = false});
    // Under lines of three pixels, the ends of the row have another order, so they are computed
    // again.
    if (mask_.width * mask_.height == 3) {
      const auto filterEnds = [&](auto kernel) NUQI_INLINE_LAMBDA {
        filter(0, begin, kernel);
        filter(end, width, kernel);
      };
      mask_.height == 1 ? filterEnds(filterEndOfLine<true>) : filterEnds(filterEndOfLine<false>);
    }
  }

 private:
  // Searches backwards, because the inside comes last and is the widest part in its rows.
  const parts::Part& partOfRow(int64_t y) const {
    int i = parts_.count - 1;
    while (y < parts_.all[i].place.y || y >= parts_.all[i].place.y + parts_.all[i].place.height) {
      --i;
    }
    return parts_.all[i];
  }

  template <RowEnd end>
  static void filterEnd(const SmallWindow<float>& window, float* results, int64_t elements) {
    medianOfEnd3x3<end>(window.rows).storeFirst(results, elements);
  }

  template <bool isRow>
  static NUQI_INLINE void filterEndOfLine(const SmallWindow<float>& window, float* results,
                                          int64_t elements) {
    constexpr LineOrder order = orderOf<float>(isRow, 3, true, {.isSecond = false, .isEnd = true});
    const auto at = [&](int i) NUQI_INLINE_LAMBDA {
      const int place = order.places[i];
      return Register<float>::load(isRow ? window.rows[0] + place : window.rows[place]);
    };
    medianOf<order.network>(at(0), at(1), at(2)).storeFirst(results, elements);
  }

  Mask mask_;
  parts::Parts parts_;
  bool isInPlace_;
};

}  // namespace nuqi::medians
