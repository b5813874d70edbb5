// Sums of the pixels under a mask, for means and for the sums themselves.
//
// Every column of pixels under the mask has a sum, to which one row comes and from which another
// one leaves as the mask moves down. Along a row, these are added up in the same way, so the time
// hardly depends on the mask.
//
// Integers are exact in any order while no sum can pass 2^24. Beyond that, and for floats, the
// rounding of each step stays in the sums. Their order is then fixed: it is the family's, and
// begins afresh in every part that a region is cut into.
#pragma once

#include <limits>

#include "core/convert_loop.h"
#include "filter/box_call.h"

namespace nuqi::box {

// How the sums of columns are added up along a row, where that shows.
struct RowOrder {
  // Each sum for itself, without those beside it. The mask is up to 7 pixels wide.
  bool isDirect = false;
  // Neither do they depend on the rows above. The mask is 3 x 3.
  bool isFresh = false;
  // From 16 columns on, the first sum of a row is that of eight lanes.
  bool startsInLanes = false;
  // The first sums of four columns are those of two pairs.
  bool startsInPairs = false;
};

// The sums of the columns under the mask, with those beyond the ends of the region's rows: where a
// border makes pixels, they are the sums of the columns that it repeats. An offset is added to all
// pixels.
template <typename T, typename Sum, int offset>
class ColumnSums {
 public:
  // The sums take the space of a row with its ends. So does a constant row, for a border that lies
  // above or below the region.
  ColumnSums(Layout layout, Image<const T> src, const Region& region, const Mask& mask,
             const Border<T>& border, Sum* sums, T* constantRow);

  // The sums under the masks of the first row of results.
  void start();
  // From the masks of this row of results to those of the next one.
  void moveDown(int64_t y);
  // The sums of the three rows under the masks of a row of results, afresh.
  void startAfresh(int64_t y);

 private:
  // What isn't made.
  Sum* inside() const { return sums_ + mask_.left * elements_ + first_; }
  const T* row(int64_t y) const;
  void makeEnds();

  int64_t elements_;  // of a pixel
  Image<const T> src_;
  Mask mask_;
  Sum* sums_;
  T* constantRow_;
  BorderedRows<T> rows_;
  BorderedRows<Sum> ends_;
  bool isConstant_, hasEnds_;
  int64_t firstRow_, endRow_;  // that exist
  int64_t first_, count_;      // elements of a row that exist, the first counted from the region's
};

// Sums along a row of column sums, piece by piece. All channels of a pixel go together.
template <int channels, typename Sum, typename Total>
class RowSums {
 public:
  // From the first columns of a row on. The last parameter is what FourRowSums needs.
  RowSums(const Sum* columns, int64_t width, const RowOrder& order, float*);

  // The next pixels, up to a register more of them.
  void next(const Sum* columns, int64_t pixels, Total* sums);

 private:
  // Integers of one channel don't need what came before the piece.
  static constexpr bool isExactRow = channels == 1 && std::is_integral_v<Sum>;
  // What lies behind the last column may wrap around in elements that aren't used.
  using Element = typename std::conditional_t<std::is_integral_v<Sum>, std::make_unsigned<Sum>,
                                              std::type_identity<Sum>>::type;
  // Four elements, in a whole register also where they have 16 bits.
  using Pixel [[gnu::vector_size(16)]] = Element;

  static NUQI_INLINE Pixel at(const Sum* columns, int64_t x) {
    const Sum* const first = columns + x * channels;
    if constexpr (sizeof(Sum) == 4) return loadElement(reinterpret_cast<const Pixel*>(first));
    return reinterpret_cast<Pixel>(_mm_loadu_si64(first));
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
  FourRowSums(const float* columns, int64_t width, const RowOrder& order, float* fours);

  // The next pixels, up to three more of them.
  void next(const float* columns, int64_t pixels, float* sums);

 private:
  template <int restWidth>
  void addFour(const float* columns, float* sums);

  int64_t rest_, whole_;  // columns of the mask
  float* fours_;
  bool isOnly_;
  __m128 sum_{};
};

// The sums of columns this many elements apart, each for itself.
template <int width, typename Sum>
NUQI_INLINE Register<Sum> addColumns(const Sum* columns, int64_t distance) {
  auto sum = Register<Sum>::load(columns);
  for (int i = 1; i < width; ++i) sum = sum + Register<Sum>::load(columns + i * distance);
  return sum;
}
// The same for a mask of any width, and up to a register more of them.
template <typename Sum>
void addColumns(const Sum* columns, int64_t distance, int64_t width, int64_t count, Sum* sums);

// Rows of results. In place, each waits until no mask reaches the pixels that it replaces.
template <typename D>
class ResultRows {
 public:
  // In place, there is room for as many rows as the mask has down to its result.
  ResultRows(Layout layout, Image<D> dst, const Region& region, const Mask& mask, D* waiting)
      : layout_(layout), dst_(dst), region_(region), top_(mask.top), waiting_(waiting) {}

  D* row(int64_t y) const {
    if (waiting_ == nullptr) return dst_.row(y);
    return waiting_ + y % (top_ + 1) * region_.width * elementsOf(layout_);
  }

  // The masks of all further results begin below the topmost row under the mask of this one.
  void leaveBehind(int64_t y) const {
    if (waiting_ != nullptr && y >= top_) release(y - top_);
  }
  void finish() const;

 private:
  void release(int64_t y) const;

  Layout layout_;
  Image<D> dst_;
  Region region_;
  int64_t top_;
  D* waiting_;
};

// The results of up to 7 columns without a row of totals. Says how many elements it has written:
// rows shorter than a register of sums and the ends of AC4 rows are left.
template <Layout flat, int width, typename Sum, typename D, typename Finish>
int64_t finishDirectly(const Sum* columns, int64_t distance, int64_t count, D* results,
                       const Finish& givenFinish) {
  constexpr int block = Register<D>::count, group = Register<Sum>::count;
  const Finish finish = givenFinish;  // which no store can change
  // A register of results, from registers of sums that begin some columns apart.
  const auto resultsAt = [&](int64_t x, int64_t step) NUQI_INLINE_LAMBDA {
    return lanes::narrowBlock<D>([&](int part) NUQI_INLINE_LAMBDA {
      return finish(addColumns<width>(columns + x + part * step, distance));
    });
  };
  const auto finishAt = [&](int64_t x) NUQI_INLINE_LAMBDA {
    const __m256i value = resultsAt(x, group);
    char* const to = reinterpret_cast<char*>(results + x);
    if constexpr (flat != Layout::AC4) {
      lanes::store<32>(to, value);
    } else if constexpr (restoresAlpha<D>) {
      const __m256i alpha = _mm256_set1_epi32(static_cast<int32_t>(0xFF000000));
      lanes::store<32>(to, _mm256_blendv_epi8(value, lanes::load<32>(to), alpha));
    } else {
      rows::storeColours<D>(to, value);
    }
  };
  int64_t x = 0;
  // Two at a time: a loop of one takes up to a quarter longer where the compiler happens to place
  // it badly.
  for (; x + 2 * block < count; x += 2 * block) {
    finishAt(x);
    finishAt(x + block);
  }
  if (x + block < count) {
    finishAt(x);
    x += block;
  }
  if (flat == Layout::AC4 || count < group) return x;
  if (count >= block) {
    finishAt(count - block);
  } else if constexpr (block == 2 * group) {
    // The first and the last half of a register, which may overlap.
    const int64_t second = count - group;
    const __m256i value = resultsAt(0, second);
    lanes::store<16>(results, value);
    lanes::store<16>(results + second, _mm256_permute2x128_si256(value, value, 1));
  }
  return count;
}

// What rows of results take of the buffer.
template <typename T, typename D>
struct RowAreas {
  BufferAreas areas;
  float* fours = nullptr;    // see FourRowSums
  D* waiting = nullptr;      // see ResultRows, and for floats of one channel filterFloatRows
  T* constantRow = nullptr;  // see ColumnSums

  explicit RowAreas(const Call<T, D>& call) : areas(call.areas) {
    const Mask& mask = call.mask;
    const ByteCount columns = call.windows().width;
    if (call.layout == Layout::C1 && sizeof(T) == 2 && !isExact<T>(mask)) {
      fours = areas.take<float>(columns + 4);
    }
    if (call.isInPlace && !call.isCopy()) {
      const bool isRing = call.layout == Layout::C1 && std::is_same_v<T, float>;
      const int64_t rows = !isRing            ? mask.top + 1
                           : mask.height == 1 ? 0
                                              : std::min(mask.height, call.region.height);
      waiting = areas.take<D>(ByteCount(rows) * call.region.width * call.elements());
    }
    const bool hasConstantRows = kindOf(call.border.type) == nuqBorderConstant && mask.height > 1;
    if (hasConstantRows) constantRow = areas.take<T>(columns * call.elements());
  }
};

// The results of a region, row by row, from sums of columns and totals along the row.
template <Layout layout, typename Sum, typename Total, int offset, typename T, typename D,
          typename Finish>
void filterByColumns(Call<T, D> call, const RowOrder& order, Finish finish) {
  constexpr int64_t channels = elementsOf(layout), piece = 2048 / channels;
  constexpr Layout flat = flatLayout(layout);
  constexpr bool isByFours =
      layout == Layout::C1 && sizeof(T) == 2 && std::is_floating_point_v<Sum>;
  // Others are rare enough for a row of totals.
  constexpr bool isOftenDirect = std::is_same_v<Sum, Total> && sizeof(Sum) <= 2 * sizeof(D) &&
                                 std::is_integral_v<Sum> == std::is_integral_v<T>;
  using AlongRow = std::conditional_t<isByFours, FourRowSums, RowSums<channels, Sum, Total>>;

  const Region& region = call.region;
  const Mask& mask = call.mask;
  const RowAreas<T, D> areas(call);
  // The region's own columns begin at a whole register.
  const int64_t left = mask.left * channels;
  Sum* const sums = alignedUp<Sum>(static_cast<Sum*>(call.columnSums) + left, 32) - left;
  if constexpr (std::is_floating_point_v<Sum> || sizeof(Sum) < sizeof(Total)) {
    // They are added up with what lies behind them, which could raise exceptions, or make valgrind
    // take the last results for unwritten.
    std::fill_n(sums + call.windows().width * channels, 8, Sum{});
  }

  ColumnSums<T, Sum, offset> columns(
      layout, call.src, region, mask, call.border, sums, areas.constantRow);
  const ResultRows<D> results(layout, call.dst, region, mask, areas.waiting);
  columns.start();
  for (int64_t y = 0;; ++y) {
    if (order.isFresh) columns.startAfresh(y);
    alignas(32) Total totals[2048 + 16];
    AlongRow rowSums(sums, mask.width, order, areas.fours);
    for (int64_t x = 0; x < region.width; x += piece) {
      const int64_t pixels = std::min(piece, region.width - x);
      const Sum* const first = sums + x * channels;
      D* const to = results.row(y) + x * channels;
      int64_t done = 0;
      const int64_t count = pixels * channels;
      if constexpr (isOftenDirect) {
        if (order.isDirect) {
          constexpr decltype(&finishDirectly<flat, 2, Sum, D, Finish>) byWidth[] = {
              finishDirectly<flat, 1, Sum, D, Finish>, finishDirectly<flat, 2, Sum, D, Finish>,
              finishDirectly<flat, 3, Sum, D, Finish>, finishDirectly<flat, 4, Sum, D, Finish>,
              finishDirectly<flat, 5, Sum, D, Finish>, finishDirectly<flat, 6, Sum, D, Finish>,
              finishDirectly<flat, 7, Sum, D, Finish>};
          done = byWidth[mask.width - 1](first, channels, count, to, finish);
          if (done == count) continue;
        }
      }
      if (!order.isDirect) {
        rowSums.next(first, pixels, totals);
      } else if constexpr (std::is_same_v<Sum, Total>) {
        addColumns(first + done, channels, mask.width, count - done, totals);
      }
      const Region rest((count - done) / elementsOf(flat), 1);
      convertPixels<flat>(Image<D>{to + done, 0}, rest, finish, Image<const Total>{totals, 0});
    }
    if (y == region.height - 1) break;
    if (!order.isFresh) columns.moveDown(y);
    results.leaveBehind(y);
  }
  results.finish();
}

// The sums of floats of one channel, or their means (filter/box_floats.cpp).
void filterFloats(const Call<float, float>& call, bool isMean);
Cut cutOfFloats(const Call<float, float>& call, bool isMean);

// Means under masks of one column, or one more than a multiple of four, whose sums run along the
// rows: for programs that link the library's objects. Masks and results have at least two rows, and
// results nine columns. src points to the first pixel under the first mask, srcDst to that of the
// first result. The buffer holds a float for each result in as many rows as the mask has.
void ownFilterBoxW1_32f_C1R(const float* src, int32_t srcStep, float* dst, int32_t dstStep,
                            NuqSize size, NuqSize mask);
void ownFilterBoxW1_32f_C1IR(float* srcDst, int32_t step, NuqSize size, NuqSize mask,
                             uint8_t* buffer);

// Adds up what is under the mask in the way that suits the type and the mask. A family's Rule has,
// for a layout and a type of pixels,
//
//   offset        what is added to every value, so that no sum is negative
//   finish<Sum>   a kernel for convertPixels that turns sums of a type into results
//   floatOrder    how sums are added up that floats round
template <Layout layout, typename Rule, typename T, typename D>
void filterWindows(const Call<T, D>& call, const Rule& rule) {
  constexpr int offset = Rule::offset;
  if constexpr (std::is_integral_v<T>) {
    if (isExact<T>(call.mask)) {
      const int64_t width = call.mask.width, pixels = width * call.mask.height;
      // Beyond that, running sums are faster.
      constexpr int widestDirect = layout == Layout::C1 && sizeof(D) > 2 * sizeof(T) ? 5 : 7;
      const RowOrder order{.isDirect = width <= widestDirect};
      if constexpr (sizeof(D) == 1) {
        if (pixels <= 257) {
          const auto finish = rule.template finish<uint16_t>();
          return filterByColumns<layout, uint16_t, uint16_t, offset>(call, order, finish);
        }
      }
      const auto finish = rule.template finish<int32_t>();
      if constexpr (sizeof(T) == 1 && layout == Layout::C1) {
        if (call.mask.height <= 128 && !order.isDirect) {
          return filterByColumns<layout, uint16_t, int32_t, offset>(call, order, finish);
        }
      }
      return filterByColumns<layout, int32_t, int32_t, offset>(call, order, finish);
    }
  }
  for (const Call<T, D>& part : PartCalls<T, D>(call)) {
    filterByColumns<layout, float, float, offset>(
        part, rule.floatOrder(part.mask), rule.template finish<float>());
  }
}

// All that a call takes of its buffer. A test holds it against the reported size.
template <typename T, typename D>
ByteCount bytesOf(Call<T, D> call, bool isSameImage, bool isMean) {
  call.takeAreas({}, isSameImage);
  if (isExact<T>(call.mask)) return RowAreas<T, D>(call).areas.bytes();
  Cut cut;
  if constexpr (std::is_same_v<T, float>) {
    if (call.layout == Layout::C1) cut = cutOfFloats(call, isMean);
  }
  const PartAreas<T, D> areas(call, cut);
  ByteCount most = 0;
  for (int i = 0; i < areas.parts.count; ++i) {
    const Call<T, D> part = areas.partOf(call, i);
    most = max(most, RowAreas<T, D>(part).areas.bytes());
  }
  return most;
}

}  // namespace nuqi::box
