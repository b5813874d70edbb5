/*
 * Computes box sums in two stages: ColumnSums adds up the pixels of each column under a mask, and
 * the row sums then add neighbouring columns. start prepares the column sums for row 0, and
 * moveDown or recompute brings them to a further row. RowSums, unless exact, and FourRowSums slide
 * along a row and carry their state from one call of next to the following one, while addColumns
 * starts afresh at each position. ResultRows copies rows that had to wait to the destination. The
 * order of float additions is deliberate, as another order can round differently.
 */
#include "filter/box_sums.h"

#include <array>

#include "core/running_sums.h"
#include "data/copy.h"

namespace nuqi::box {
namespace {

template <typename T, typename Sum>
std::array<Sum, 4> constantSums(Layout layout, const Border<T>& border, const Mask& mask,
                                int offset) {
  std::array<Sum, 4> sums{};
  for (int i = 0; i < processedChannels(layout); ++i) {
    // A border column repeats one value, so its sum is a product: value 10 with offset 0x8000 and
    // three rows gives 32778 * 3 = 98334.
    sums[i] = static_cast<Sum>((border.value[i] + offset) * mask.height);
  }
  return sums;
}

}  // namespace

template <typename T, typename Sum, int offset>
ColumnSums<T, Sum, offset>::ColumnSums(Layout layout, Image<const T> src, const Region& region,
                                       const Mask& mask, const Border<T>& border, Sum* sums,
                                       T* constantRow)
    : elements_(elementsOf(layout)),
      src_(src),
      mask_(mask),
      sums_(sums),
      constantRow_(constantRow),
      rows_(
          layout, src, region, border,
          {-mask.left, -mask.top, region.width + mask.width - 1, region.height + mask.height - 1}),
      border_(layout, {sums + mask.left * elements_, 0}, {region.width, 1},
              {layout, border.type, constantSums<T, Sum>(layout, border, mask, offset).data()},
              {-mask.left, 0, region.width + mask.width - 1, 1}) {
  const auto reach = [&](NuqBorderInMemory side, int64_t pixels) {
    return (border.type & side) != 0 ? pixels : 0;
  };
  isConstant_ = kindOf(border.type) == nuqBorderConstant;
  firstRow_ = -reach(nuqBorderInMemoryTop, mask.top);
  endRow_ = region.height + reach(nuqBorderInMemoryBottom, mask.below());
  first_ = -reach(nuqBorderInMemoryLeft, mask.left) * elements_;
  // With 20 one-element pixels and two mask columns on either side, count_ is 20 if neither side
  // is in memory, 22 with one side and 24 with both. In the last case there is no border to fill.
  count_ = (region.width + reach(nuqBorderInMemoryRight, mask.right())) * elements_ - first_;
  hasBorder_ = count_ < (region.width + mask.width - 1) * elements_;
}

template <typename T, typename Sum, int offset>
const T* ColumnSums<T, Sum, offset>::row(int64_t y) const {
  // Rows in a constant border have no source pixels, so they are built in constantRow_. Other rows
  // are read where they are, from first_ on.
  if (isConstant_ && (y < firstRow_ || y >= endRow_)) {
    rows_.copy(y, constantRow_);
    return constantRow_;
  }
  return src_.row(rows_.repeatedRow(y)) + first_;
}

template <typename T, typename Sum, int offset>
void ColumnSums<T, Sum, offset>::fillBorder() {
  // The sides are derived from column sums, not pixels, so this must follow each update of the
  // inside.
  if (hasBorder_) border_.copy(0, sums_);
}

template <typename T, typename Sum, int offset>
void ColumnSums<T, Sum, offset>::start() {
  std::fill_n(inside(), count_, Sum{});
  for (int64_t i = 0; i < mask_.height; ++i) {
    convertRow(
        inside(), count_,
        [](Register<Sum> sum, Register<Sum> entering) NUQI_INLINE_LAMBDA {
          // Added once per row, so a finished sum contains offset * mask.height.
          if constexpr (offset != 0) entering = entering + Register<Sum>::repeat(offset);
          return sum + entering;
        },
        inside(), row(i - mask_.top));
  }
  fillBorder();
}

// Takes the sums from row y to row y + 1: with one mask row above and one below, moveDown(4) adds
// row 6 and subtracts row 3. The offset would cancel out, so it is not added. Unsigned differences
// may wrap: in 16 bits, 3 - 10 is 65529, and adding a sum of 20 gives 13.
template <typename T, typename Sum, int offset>
void ColumnSums<T, Sum, offset>::moveDown(int64_t y) {
  convertRow(
      inside(), count_,
      [](Register<Sum> sum, Register<Sum> entering, Register<Sum> leaving)
          NUQI_INLINE_LAMBDA { return (entering - leaving) + sum; },
      inside(), row(y + mask_.below() + 1), row(y - mask_.top));
  fillBorder();
}

// Adds three rows afresh, so rounding errors don't build up from row to row. This fits masks of
// three rows with one above y, and adds no offset.
template <typename T, typename Sum, int offset>
void ColumnSums<T, Sum, offset>::recompute(int64_t y) {
  convertRow(
      inside(), count_,
      [](Register<Sum> top, Register<Sum> middle, Register<Sum> bottom)
          NUQI_INLINE_LAMBDA { return (top + middle) + bottom; },
      row(y - 1), row(y), row(y + 1));
  fillBorder();
}

// The members are defined here, so a new combination of types must be listed to link.
template class ColumnSums<uint8_t, uint16_t, 0>;
template class ColumnSums<uint8_t, int32_t, 0>;
template class ColumnSums<uint8_t, float, 0>;
template class ColumnSums<uint16_t, int32_t, 0>;
template class ColumnSums<uint16_t, float, 0>;
template class ColumnSums<int16_t, int32_t, 0>;
template class ColumnSums<int16_t, float, 0>;
// This offset moves -32768..32767 to 0..65535.
template class ColumnSums<int16_t, int32_t, 0x8000>;
template class ColumnSums<int16_t, float, 0x8000>;
template class ColumnSums<float, float, 0>;

template <int channels, typename Sum, typename Total>
RowSums<channels, Sum, Total>::RowSums(const Sum* columns, int64_t width, const RowOrder& order,
                                       float*)
    : width_(width) {
  if (isExactRow || order.isDirect) return;
  int64_t i = 0;
  // Lane k collects every eighth pixel from k on, two at a time. For width 37, the lanes take 32
  // pixels, and the loop at the end adds the other five singly.
  if (order.startsInLanes && width >= 16) {
    Pixel lanes[8] = {};
    for (; i + 16 <= width; i += 16) {
      for (int k = 0; k < 8; ++k) {
        lanes[k] = (at(columns, i + k) + at(columns, i + 8 + k)) + lanes[k];
      }
    }
    sum_ = ((lanes[0] + lanes[4]) + (lanes[2] + lanes[6])) +
           ((lanes[1] + lanes[5]) + (lanes[3] + lanes[7]));
  }
  for (; i < width; ++i) sum_ = sum_ + at(columns, i);
}

// Unless the row is exact, sum_ ends as the sum for the mask after the last one written, so a
// further call must pass columns advanced by `pixels`.
template <int channels, typename Sum, typename Total>
void RowSums<channels, Sum, Total>::next(const Sum* columns, int64_t pixels, Total* sums) {
  if constexpr (isExactRow) {
    sumNeighbours(columns, width_, pixels, sums);
  } else {
    Pixel sum = sum_;  // a local copy, which stays in a register
    const int64_t width = width_;
    for (int64_t x = 0; x < pixels; ++x) {
      // Four sums are written whatever the channel count, and the next pixel overwrites the
      // surplus. With one channel, sums needs room for three more elements at the end.
      std::memcpy(sums + x * channels, &sum, 4 * sizeof(Sum));
      Pixel change = at(columns, x + width) - at(columns, x);
      // Without this, compilers compute (sum + entering) - leaving, which puts two operations
      // instead of one on the loop's critical path.
      if constexpr (std::is_integral_v<Sum>) asm("" : "+x"(change));
      sum = change + sum;
    }
    sum_ = sum;
  }
}

template class RowSums<1, uint16_t, uint16_t>;
template class RowSums<1, uint16_t, int32_t>;
template class RowSums<1, int32_t, int32_t>;
template class RowSums<1, float, float>;
template class RowSums<3, uint16_t, uint16_t>;
template class RowSums<3, int32_t, int32_t>;
template class RowSums<3, float, float>;
template class RowSums<4, uint16_t, uint16_t>;
template class RowSums<4, int32_t, int32_t>;
template class RowSums<4, float, float>;

namespace {

using V = __m128;

NUQI_INLINE V load(const float* at) {
  return _mm_loadu_ps(at);
}
NUQI_INLINE void store(float* at, V value) {
  _mm_storeu_ps(at, value);
}
// Lane k of vector j is at[j + k], so adding the four vectors gives four neighbouring sums of four
// columns. Seven floats are read.
NUQI_INLINE std::array<V, 4> fourFrom(const float* at) {
  return {load(at), load(at + 1), load(at + 2), load(at + 3)};
}

}  // namespace

// A mask of 10 columns has whole_ = 8 and rest_ = 2. sum_ covers the whole fours of four
// neighbouring masks, and `fours` keeps each four until it leaves.
FourRowSums::FourRowSums(const float* columns, int64_t width, const RowOrder& order, float* fours)
    : rest_(width % 4), whole_(width - rest_), fours_(fours), isOnePixelWide_(width == 1) {
  for (int64_t i = 0; i < whole_; i += 4) {
    const auto [c0, c1, c2, c3] = fourFrom(columns + i);
    V four = order.startsInPairs ? (c0 + c1) + (c2 + c3) : ((c1 + c2) + c3) + c0;
    // With one column left over, the stored sums omit c0, which addFour adds again when they
    // leave.
    if (rest_ == 1) four = c1 + (c2 + c3);
    store(fours + i, four);
    sum_ = sum_ + (rest_ == 1 ? c0 + four : four);
  }
}

template <int restWidth>
NUQI_INLINE void FourRowSums::addFour(const float* columns, float* sums) {
  const auto [c0, c1, c2, c3] = fourFrom(columns + whole_);
  const V rest = restWidth == 1 ? c0 : restWidth == 2 ? c0 + c1 : c0 + (c1 + c2);
  const V result = restWidth == 0 ? sum_ : sum_ + rest;
  // For a single column, sum_ may hold a rounding residue instead of zero, so the column itself is
  // the result.
  store(sums, isOnePixelWide_ ? c0 : result);
  const V four = restWidth == 0   ? ((c1 + c2) + c3) + c0
                 : restWidth == 1 ? c1 + (c2 + c3)
                 : restWidth == 2 ? rest + (c2 + c3)
                                  : rest + c3;
  // Must precede the load from fours_: for masks narrower than four columns, whole_ is 0 and both
  // use the same place.
  store(fours_ + whole_, four);
  // For width 5, result covers columns 0 to 4. Subtracting 0 to 3 and adding 5 to 7 leaves 4 to 7,
  // the whole four of the mask four pixels on.
  sum_ = restWidth == 1 ? (result - (load(columns) + load(fours_))) + four
                        : (four - load(fours_)) + sum_;
  fours_ += 4;
}

void FourRowSums::next(const float* columns, int64_t pixels, float* sums) {
  const auto addAll = [&]<int restWidth>(std::integral_constant<int, restWidth>) {
    FourRowSums row = *this;  // a local copy, which stores can't alias
    // Works in steps of four: 10 pixels write 12 sums, and `fours` needs whole_ + 12 floats.
    for (int64_t x = 0; x < pixels; x += 4) row.addFour<restWidth>(columns + x, sums + x);
    *this = row;
  };
  if (rest_ == 0) addAll(std::integral_constant<int, 0>());
  if (rest_ == 1) addAll(std::integral_constant<int, 1>());
  if (rest_ == 2) addAll(std::integral_constant<int, 2>());
  if (rest_ == 3) addAll(std::integral_constant<int, 3>());
}

// With width 3 and distance 4, sums[5] is columns[5] + columns[9] + columns[13]. Whole registers
// are read and written, so count is in effect rounded up.
template <typename Sum>
void addColumns(const Sum* columns, int64_t distance, int64_t width, int64_t count, Sum* sums) {
  for (int64_t x = 0; x < count; x += Register<Sum>::count) {
    auto sum = Register<Sum>::load(columns + x);
    for (int64_t i = 1; i < width; ++i) {
      sum = sum + Register<Sum>::load(columns + x + i * distance);
    }
    sum.store(sums + x);
  }
}

template void addColumns(const uint16_t*, int64_t, int64_t, int64_t, uint16_t*);
template void addColumns(const int32_t*, int64_t, int64_t, int64_t, int32_t*);
template void addColumns(const float*, int64_t, int64_t, int64_t, float*);

template <typename D>
void ResultRows<D>::finish() const {
  if (waiting_ == nullptr) return;
  const int64_t height = region_.height;
  // Releases the last top_ + 1 rows, or all if there are fewer: for height 10 and top_ 2, rows 7
  // to 9. Earlier rows must have been released before.
  for (int64_t y = std::max<int64_t>(height - 1 - top_, 0); y < height; ++y) release(y);
}

template <typename D>
void ResultRows<D>::release(int64_t y) const {
  copyPixels<D>(layout_, {row(y), 0}, {dst_.row(y), 0}, {region_.width, 1});
}

template class ResultRows<uint8_t>;
template class ResultRows<uint16_t>;
template class ResultRows<int16_t>;
template class ResultRows<int32_t>;
template class ResultRows<float>;

}  // namespace nuqi::box
