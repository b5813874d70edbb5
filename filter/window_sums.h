// Sums of the pixels under a mask, for means and for the sums themselves.
//
// Every column of pixels under the mask has a sum, to which one row comes and from which another
// one leaves as the mask moves down. Along a row, these are added up in the same way, so the time
// hardly depends on the mask.
//
// Integers are exact in any order while no sum can pass 2^24. Beyond that, and for floats, the
// rounding of each step stays in the sums. Their order is then part of the result: it is the
// family's, and begins afresh in every part that a region is cut into.
#pragma once

#include <array>
#include <limits>

#include "core/running_sums.h"
#include "data/copy.h"
#include "filter/window_call.h"

namespace nuqi::windows {

// What a family makes of sums. Its Rule has, for a layout and a type of pixels,
//
//   offset        what is added to every value, so that no sum is negative
//   finish<Sum>   a kernel for convertPixels that turns sums of a type into results
//   floatOrder    how sums are added up that floats round
struct RowOrder {
  // Each sum for itself, without those beside it. The mask is 3, 5 or 7 pixels wide.
  bool isDirect = false;
  // Neither do they depend on the rows above. The mask is 3 x 3.
  bool isFresh = false;
  // From 16 columns on, the first sum of a row is that of eight lanes.
  bool startsInLanes = false;
  // The first sums of four columns are those of two pairs.
  bool startsInPairs = false;
};

// The sums of the columns under the mask, with those beyond the ends of the region's rows: where a
// border makes pixels, they are the sums of the columns that it repeats.
template <Layout layout, typename T, typename Sum, int offset>
class ColumnSums {
 public:
  // The sums take the space of a row with its ends. So does a constant row, for a border that lies
  // above or below the region.
  ColumnSums(Image<const T> src, const Region& region, const Mask& mask, const Border<T>& border,
             Sum* sums, T* constantRow)
      : src_(src),
        mask_(mask),
        sums_(sums),
        constantRow_(constantRow),
        rows_(layout, src, region, border,
              {-mask.left, -mask.top, region.width + mask.width - 1,
               region.height + mask.height - 1}),
        ends_(layout, {sums + mask.left * elements, 0}, {region.width, 1},
              {border.type, constantSums(border, mask).data()},
              {-mask.left, 0, region.width + mask.width - 1, 1}) {
    const auto reach = [&](NuqBorderInMemory side, int64_t pixels) {
      return (border.type & side) != 0 ? pixels : 0;
    };
    isConstant_ = (border.type & ~nuqBorderInMemoryAll) == nuqBorderConstant;
    firstRow_ = -reach(nuqBorderInMemoryTop, mask.top);
    endRow_ = region.height + reach(nuqBorderInMemoryBottom, mask.below());
    first_ = -reach(nuqBorderInMemoryLeft, mask.left) * elements;
    count_ = (region.width + reach(nuqBorderInMemoryRight, mask.right())) * elements - first_;
  }

  // From the leftmost column under the mask of a row's first result on.
  const Sum* all() const { return sums_; }

  // The sums under the masks of the first row of results.
  void start() {
    std::fill_n(inside(), count_, Sum{});
    for (int64_t i = 0; i < mask_.height; ++i) {
      update(
          [](Register<Sum> sum, Register<Sum> entering) NUQI_INLINE_LAMBDA {
            if constexpr (offset != 0) entering = entering + Register<Sum>::repeat(offset);
            return sum + entering;
          },
          inside(), row(i - mask_.top));
    }
  }

  // From the masks of this row of results to those of the next one.
  void moveDown(int64_t y) {
    update([](Register<Sum> sum, Register<Sum> entering, Register<Sum> leaving)
               NUQI_INLINE_LAMBDA { return (entering - leaving) + sum; },
           inside(), row(y + mask_.below() + 1), row(y - mask_.top));
  }

  // The sums of the three rows under the masks of a row of results, afresh.
  void startAfresh(int64_t y) {
    update([](Register<Sum> top, Register<Sum> middle, Register<Sum> bottom)
               NUQI_INLINE_LAMBDA { return (top + middle) + bottom; },
           row(y - 1), row(y), row(y + 1));
  }

 private:
  static constexpr int64_t elements = elementsOf(layout);

  static std::array<Sum, 4> constantSums(const Border<T>& border, const Mask& mask) {
    std::array<Sum, 4> sums{};
    for (int i = 0; i < processedChannels(layout); ++i) {
      sums[i] = static_cast<Sum>((border.value[i] + offset) * mask.height);
    }
    return sums;
  }

  // What isn't made.
  Sum* inside() const { return sums_ + mask_.left * elements + first_; }
  const T* row(int64_t y) const {
    if (isConstant_ && (y < firstRow_ || y >= endRow_)) {
      rows_.copy(y, constantRow_);
      return constantRow_;
    }
    return src_.row(rows_.repeatedRow(y)) + first_;
  }

  template <typename Kernel, typename... Rows>
  void update(Kernel kernel, const Rows*... rows) {
    convertRow(inside(), count_, kernel, rows...);
    ends_.copy(0, sums_);
  }

  Image<const T> src_;
  Mask mask_;
  Sum* sums_;
  T* constantRow_;
  BorderedRows<T> rows_;
  BorderedRows<Sum> ends_;
  bool isConstant_;
  int64_t firstRow_, endRow_;  // that exist
  int64_t first_, count_;      // elements of a row that exist, the first counted from the region's
};

// Each sum of neighbouring columns for itself.
template <typename Finish, typename V, typename Columns>
struct DirectSum;
template <typename Finish, typename V, int... i>
struct DirectSum<Finish, V, std::integer_sequence<int, i...>> {
  template <int>
  using Column = V;
  Finish finish;

  NUQI_INLINE auto operator()(Column<i>... columns) const { return finish((... + columns)); }
};

// A row of results. All channels of a pixel have their columns this many elements apart.
template <Layout flat, int width, typename Sum, typename D, typename Finish>
void addDirectly(const Sum* columns, int64_t distance, const Region& row, D* results,
                 Finish finish) {
  using Columns = std::make_integer_sequence<int, width>;
  [&]<int... i>(std::integer_sequence<int, i...>) {
    convertPixels<flat>(Image<D>{results, 0}, row,
                        DirectSum<Finish, Register<Sum>, Columns>{finish},
                        Image<const Sum>{columns + i * distance, 0}...);
  }
  (Columns());
}

// Sums along a row of column sums, piece by piece. All channels of a pixel go together.
template <int channels, typename Sum, typename Total>
class RowSums {
 public:
  RowSums(const Sum* columns, int64_t width, const RowOrder& order, float*) : width_(width) {
    if (isExactRow) return;
    int64_t i = 0;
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

  // The next pixels, up to a register more of them.
  void next(const Sum* columns, int64_t pixels, Total* sums) {
    if constexpr (isExactRow) {
      sumNeighbours(columns, width_, pixels, sums);
    } else {
      Pixel sum = sum_;  // in a register, which no store can change
      const int64_t width = width_;
      for (int64_t x = 0; x < pixels; ++x) {
        storeElement(reinterpret_cast<Pixel*>(sums + x * channels), sum);
        sum = (at(columns, x + width) - at(columns, x)) + sum;
      }
      sum_ = sum;
    }
  }

 private:
  // Integers of one channel don't need what came before the piece.
  static constexpr bool isExactRow = channels == 1 && std::is_integral_v<Sum>;
  // What lies behind the last column may wrap around in elements that aren't used.
  using Element = typename std::conditional_t<std::is_integral_v<Sum>, std::make_unsigned<Sum>,
                                              std::type_identity<Sum>>::type;
  using Pixel [[gnu::vector_size(4 * sizeof(Sum))]] = Element;

  static NUQI_INLINE Pixel at(const Sum* columns, int64_t x) {
    return loadElement(reinterpret_cast<const Pixel*>(columns + x * channels));
  }

  int64_t width_;
  Pixel sum_{};
};

// The same for 16 bits of one channel, where floats round. Four sums go along the row together, in
// steps of four columns: the sum of the next four enters, and that of the first four leaves. What
// is left of the mask is added to each result.
class FourRowSums {
 public:
  // The sums of four wait in a row that takes as much as the columns and four elements more.
  FourRowSums(const float* columns, int64_t width, const RowOrder& order, float* fours)
      : rest_(width % 4), whole_(width - rest_), fours_(fours), isOnly_(width == 1) {
    for (int64_t i = 0; i < whole_; i += 4) {
      const auto [c0, c1, c2, c3] = fourFrom(columns + i);
      V four = order.startsInPairs ? (c0 + c1) + (c2 + c3) : ((c1 + c2) + c3) + c0;
      if (rest_ == 1) four = c1 + (c2 + c3);
      store(fours + i, four);
      sum_ = sum_ + (rest_ == 1 ? c0 + four : four);
    }
  }

  // The next pixels, up to three more of them.
  void next(const float* columns, int64_t pixels, float* sums) {
    FourRowSums row = *this;  // which no store can change
    for (int64_t x = 0; x < pixels; x += 4) row.addFour(columns + x, sums + x);
    *this = row;
  }

 private:
  using V = __m128;

  static NUQI_INLINE V load(const float* at) { return _mm_loadu_ps(at); }
  static NUQI_INLINE void store(float* at, V value) { _mm_storeu_ps(at, value); }
  static NUQI_INLINE std::array<V, 4> fourFrom(const float* at) {
    return {load(at), load(at + 1), load(at + 2), load(at + 3)};
  }

  NUQI_INLINE void addFour(const float* columns, float* sums) {
    const auto [c0, c1, c2, c3] = fourFrom(columns + whole_);
    const V rest = rest_ == 1 ? c0 : rest_ == 2 ? c0 + c1 : c0 + (c1 + c2);
    const V result = rest_ == 0 ? sum_ : sum_ + rest;
    store(sums, isOnly_ ? c0 : result);
    const V four = rest_ == 0   ? ((c1 + c2) + c3) + c0
                   : rest_ == 1 ? c1 + (c2 + c3)
                   : rest_ == 2 ? rest + (c2 + c3)
                                : rest + c3;
    store(fours_ + whole_, four);
    sum_ = rest_ == 1 ? (result - (load(columns) + load(fours_))) + four
                      : (four - load(fours_)) + sum_;
    fours_ += 4;
  }

  int64_t rest_, whole_;  // columns of the mask
  float* fours_;
  bool isOnly_;
  V sum_{};
};

// Rows of results. In place, each waits until no mask reaches the pixels that it replaces.
template <Layout layout, typename D>
class ResultRows {
 public:
  // In place, there is room for as many rows as the mask has down to its result.
  ResultRows(Image<D> dst, const Region& region, const Mask& mask, D* waiting)
      : dst_(dst), region_(region), top_(mask.top), waiting_(waiting) {}

  D* row(int64_t y) const {
    if (waiting_ == nullptr) return dst_.row(y);
    return waiting_ + y % (top_ + 1) * region_.width * elementsOf(layout);
  }

  // The masks of all further results begin below the topmost row under the mask of this one.
  void leaveBehind(int64_t y) const {
    if (waiting_ != nullptr && y >= top_) release(y - top_);
  }
  void finish() const {
    if (waiting_ == nullptr) return;
    const int64_t height = region_.height;
    for (int64_t y = std::max<int64_t>(height - 1 - top_, 0); y < height; ++y) release(y);
  }

 private:
  void release(int64_t y) const {
    const Image<const D> from{row(y), 0};
    const Image<D> to{dst_.row(y), 0};
    if constexpr (layout == Layout::AC4) {
      copyColours(from, to, {region_.width, 1});
    } else {
      copyRegion(from, to, region_.width * elementsOf(layout), 1);
    }
  }

  Image<D> dst_;
  Region region_;
  int64_t top_;
  D* waiting_;
};

// The results of a region, row by row, from sums of columns and totals along the row.
template <typename Sum, typename Total, int offset, Layout layout, typename T, typename D,
          typename Finish>
void filterByColumns(Call<layout, T, D> call, const RowOrder& order, Finish finish) {
  constexpr int64_t channels = elementsOf(layout), piece = 2048 / channels;
  constexpr Layout flat = flatLayout(layout);
  constexpr bool isByFours =
      layout == Layout::C1 && sizeof(T) == 2 && std::is_floating_point_v<Sum>;
  using AlongRow = std::conditional_t<isByFours, FourRowSums, RowSums<channels, Sum, Total>>;

  const Region& region = call.region;
  const Mask& mask = call.mask;
  const int64_t rowWidth = call.windows().width;
  float* const fours = isByFours ? call.areas.template take<float>(rowWidth + 4) : nullptr;
  D* const waiting = call.isInPlace
                         ? call.areas.template take<D>((mask.top + 1) * region.width * channels)
                         : nullptr;
  // Only masks of several rows use one, and then there is room for it.
  T* const constantRow = call.areas.template take<T>(rowWidth * channels);
  // The region's own columns begin at a whole register.
  const int64_t left = mask.left * channels;
  Sum* const sums = alignedUp<Sum>(static_cast<Sum*>(call.columnSums) + left, 32) - left;

  ColumnSums<layout, T, Sum, offset> columns(call.src, region, mask, call.border(), sums,
                                             constantRow);
  const ResultRows<layout, D> results(call.dst, region, mask, waiting);
  columns.start();
  for (int64_t y = 0;; ++y) {
    if (order.isFresh) columns.startAfresh(y);
    if constexpr (std::is_same_v<Sum, Total>) {
      if (order.isDirect) {
        const auto add = mask.width == 3   ? addDirectly<flat, 3, Sum, D, Finish>
                         : mask.width == 5 ? addDirectly<flat, 5, Sum, D, Finish>
                                           : addDirectly<flat, 7, Sum, D, Finish>;
        add(sums, channels, flatRegion(layout, {region.width, 1}), results.row(y), finish);
      }
    }
    if (!order.isDirect) {
      alignas(32) Total totals[2048 + 16];
      AlongRow rowSums(sums, mask.width, order, fours);
      for (int64_t x = 0; x < region.width; x += piece) {
        const int64_t pixels = std::min(piece, region.width - x);
        rowSums.next(sums + x * channels, pixels, totals);
        convertPixels<flat>(Image<D>{results.row(y) + x * channels, 0},
                            flatRegion(layout, {pixels, 1}), finish, Image<const Total>{totals, 0});
      }
    }
    if (y == region.height - 1) break;
    if (!order.isFresh) columns.moveDown(y);
    results.leaveBehind(y);
  }
  results.finish();
}

// Adds up what is under the mask in the way that suits the type and the mask.
template <typename Rule, Layout layout, typename T, typename D>
void filterWindows(const Call<layout, T, D>& call, const Rule& rule) {
  constexpr int offset = Rule::offset;
  if constexpr (std::is_integral_v<T>) {
    constexpr int64_t largestExact =
        (1 << 24) / std::numeric_limits<std::make_unsigned_t<T>>::max();
    const int64_t width = call.mask.width, pixels = width * call.mask.height;
    if (pixels <= largestExact) {
      const RowOrder order{.isDirect = width == 3 || width == 5 || width == 7};
      if constexpr (sizeof(D) == 1) {
        if (pixels <= 257) {
          const auto finish = rule.template finish<uint16_t>();
          return filterByColumns<uint16_t, uint16_t, offset>(call, order, finish);
        }
      }
      const auto finish = rule.template finish<int32_t>();
      if constexpr (sizeof(T) == 1 && layout == Layout::C1) {
        if (call.mask.height <= 128 && !order.isDirect) {
          return filterByColumns<uint16_t, int32_t, offset>(call, order, finish);
        }
      }
      return filterByColumns<int32_t, int32_t, offset>(call, order, finish);
    }
  }
  forEachPart(call, [&](const Call<layout, T, D>& part) {
    filterByColumns<float, float, offset>(part, rule.floatOrder(part.mask),
                                          rule.template finish<float>());
  });
}

}  // namespace nuqi::windows
