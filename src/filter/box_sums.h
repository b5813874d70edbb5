// Sums of the pixels under a mask, for box filters and window sums.
//
// Each column of pixels has a running sum: when the mask moves down by a row, the entering row is
// added and the leaving row is subtracted. A second running sum along the row accumulates these
// column sums, so the run time hardly depends on the mask size.
//
// Integer sums are exact in any order as long as none can exceed 2^24. Larger ones, and sums of
// float images, are computed as floats, whose rounding errors accumulate. Their summation order is
// therefore fixed. It depends on the family, and starts anew in each part that a region is split
// into.
#pragma once

#include <limits>

#include "core/convert_loop.h"
#include "filter/box_call.h"

namespace nuqi::box {

// How the column sums are added up along a row. For integers, this only affects speed; for floats,
// also the last bits.
struct RowOrder {
  // Each result adds up its own columns, without a running sum. For masks up to 7 pixels wide.
  bool isDirect = false;
  // The column sums are recomputed for each row as well. For masks of 3 x 3 pixels.
  bool recomputesColumns = false;
  // Under masks at least 16 pixels wide, a row's first sum is built from eight partial sums.
  bool startsInLanes = false;
  // Under a row's first mask, FourRowSums adds up groups of four as (c0 + c1) + (c2 + c3).
  bool startsInPairs = false;
};

// The running sums of all columns under the masks, including those beyond the left and right edge
// of the region. Where the border generates pixels, the sums are copied from the columns that it
// repeats, or computed from its constant. An offset is added to every pixel.
template <typename T, typename Sum, int offset>
class ColumnSums {
 public:
  // sums and constantRow each have room for a row with its borders. Only a constant border above or
  // below the region needs constantRow.
  ColumnSums(Layout layout, Image<const T> src, const Region& region, const Mask& mask,
             const Border<T>& border, Sum* sums, T* constantRow);

  // Computes the sums for the first row of results.
  void start();
  // Updates the sums from result row y to the next one.
  void moveDown(int64_t y);
  // Sums the three rows under the masks of result row y, without a running sum.
  void recompute(int64_t y);

 private:
  // The sums of the columns that exist in memory.
  Sum* inside() const { return sums_ + mask_.left * elements_ + first_; }
  const T* row(int64_t y) const;
  void fillBorder();

  int64_t elements_;  // per pixel
  Image<const T> src_;
  Mask mask_;
  Sum* sums_;
  T* constantRow_;
  BorderedRows<T> rows_;
  BorderedRows<Sum> border_;
  bool isConstant_, hasBorder_;
  int64_t firstRow_, endRow_;  // the rows that exist in memory
  int64_t first_, count_;      // the elements of a row that do, relative to the region
};

// Running sums along a row of column sums, computed piece by piece. All channels of a pixel are
// summed at once.
template <int channels, typename Sum, typename Total>
class RowSums {
 public:
  // Starts with the first columns of a row. Only FourRowSums needs the last parameter.
  RowSums(const Sum* columns, int64_t width, const RowOrder& order, float*);

  // Computes the sums of the next pixels. May write up to 15 more.
  void next(const Sum* columns, int64_t pixels, Total* sums);

 private:
  // For single-channel integers, each piece is summed without the running sum of the piece before
  // it.
  static constexpr bool isExactRow = channels == 1 && std::is_integral_v<Sum>;
  // Unsigned, because unused elements sum up whatever follows the last column, which may overflow.
  using Element = typename std::conditional_t<std::is_integral_v<Sum>, std::make_unsigned<Sum>,
                                              std::type_identity<Sum>>::type;
  // Four elements. Those of 16 bits fill only half of the register.
  using Pixel [[gnu::vector_size(16)]] = Element;

  static NUQI_INLINE Pixel at(const Sum* columns, int64_t x) {
    const Sum* const first = columns + x * channels;
    if constexpr (sizeof(Sum) == 4) return loadElement(reinterpret_cast<const Pixel*>(first));
    return reinterpret_cast<Pixel>(_mm_loadu_si64(first));
  }

  int64_t width_;
  Pixel sum_{};
};

// The same for single-channel 16-bit images whose sums are floats. Four neighbouring sums move
// along the row together, in steps of four columns: the sum of the next four columns is added, and
// that of the first four is subtracted. The mask's remaining columns are added to each result.
class FourRowSums {
 public:
  // fours holds sums of four columns until the mask leaves them. It has room for four elements more
  // than a row of columns.
  FourRowSums(const float* columns, int64_t width, const RowOrder& order, float* fours);

  // Computes the sums of the next pixels. May write up to three more.
  void next(const float* columns, int64_t pixels, float* sums);

 private:
  template <int restWidth>
  void addFour(const float* columns, float* sums);

  int64_t rest_, whole_;  // the mask's width modulo 4, and its width without these columns
  float* fours_;
  bool isOnePixelWide_;
  __m128 sum_{};
};

// Direct sums, one per lane: each adds up columns that lie `distance` elements apart.
template <int width, typename Sum>
NUQI_INLINE Register<Sum> addColumns(const Sum* columns, int64_t distance) {
  auto sum = Register<Sum>::load(columns);
  for (int i = 1; i < width; ++i) sum = sum + Register<Sum>::load(columns + i * distance);
  return sum;
}
// The same for a whole row and any mask width. May write up to a register beyond `count`.
template <typename Sum>
void addColumns(const Sum* columns, int64_t distance, int64_t width, int64_t count, Sum* sums);

// Rows of results. In place, each is held back until no mask needs the pixels that it overwrites.
template <typename D>
class ResultRows {
 public:
  // In place, `waiting` has room for mask.top + 1 rows; otherwise it is null.
  ResultRows(Layout layout, Image<D> dst, const Region& region, const Mask& mask, D* waiting)
      : layout_(layout), dst_(dst), region_(region), top_(mask.top), waiting_(waiting) {}

  D* row(int64_t y) const {
    if (waiting_ == nullptr) return dst_.row(y);
    return waiting_ + y % (top_ + 1) * region_.width * elementsOf(layout_);
  }

  // Call this after computing row y and moving the column sums down to the next row. The topmost
  // row under the mask of row y is no longer needed then, and can be overwritten.
  void finishRow(int64_t y) const {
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

// Computes results under masks up to 7 pixels wide straight from the column sums, without a row of
// totals in between. Returns the number of elements written: rows shorter than a register of sums
// and the tails of AC4 rows are left to the caller.
template <Layout flat, int width, typename Sum, typename D, typename Finish>
int64_t finishDirectly(const Sum* columns, int64_t distance, int64_t count, D* results,
                       const Finish& givenFinish) {
  constexpr int block = Register<D>::count, group = Register<Sum>::count;
  const Finish finish = givenFinish;  // a local copy, which stores can't alias
  // A register of results, from registers of sums that start `step` elements apart.
  const auto resultsAt = [&](int64_t x, int64_t step) NUQI_INLINE_LAMBDA {
    return lanes::narrowBlock<D>([&](int part) NUQI_INLINE_LAMBDA {
      return finish(addColumns<width>(columns + x + part * step, distance));
    });
  };
  const auto finishAt = [&](int64_t x) NUQI_INLINE_LAMBDA {
    const __m256i value = resultsAt(x, group);
    char* const to = reinterpret_cast<char*>(results + x);
    if constexpr (flat != Layout::AC4) {
      storeBytes<32>(to, value);
    } else if constexpr (restoresAlpha<D>) {
      const __m256i alpha = _mm256_set1_epi32(static_cast<int32_t>(0xFF000000));
      storeBytes<32>(to, _mm256_blendv_epi8(value, loadBytes<32>(to), alpha));
    } else {
      rows::storeColours<D>(to, value);
    }
  };
  int64_t x = 0;
  // Two registers per iteration: with one, the loop is up to 25% slower where the compiler happens
  // to align it badly.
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
    // Two half registers, at the start and at the end of the row, which may overlap.
    const int64_t second = count - group;
    const __m256i value = resultsAt(0, second);
    storeBytes<16>(results, value);
    storeBytes<16>(results + second, _mm256_permute2x128_si256(value, value, 1));
  }
  return count;
}

// The areas of the work buffer that rows of results need.
template <typename T, typename D>
struct RowAreas {
  BufferAreas areas;
  float* fours = nullptr;    // see FourRowSums
  D* waiting = nullptr;      // see ResultRows; for single-channel floats, see filterFloatRows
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

// Computes a region row by row: updates the column sums, then adds them up along the row.
template <Layout layout, typename Sum, typename Total, int offset, typename T, typename D,
          typename Finish>
void filterByColumns(Call<T, D> call, const RowOrder& order, Finish finish) {
  constexpr int64_t channels = elementsOf(layout), piece = 2048 / channels;
  constexpr Layout flat = flatLayout(layout);
  constexpr bool isByFours =
      layout == Layout::C1 && sizeof(T) == 2 && std::is_floating_point_v<Sum>;
  // All other combinations of types are too rare to be worth the extra code.
  constexpr bool hasDirectKernels = std::is_same_v<Sum, Total> && sizeof(Sum) <= 2 * sizeof(D) &&
                                    std::is_integral_v<Sum> == std::is_integral_v<T>;
  using AlongRow = std::conditional_t<isByFours, FourRowSums, RowSums<channels, Sum, Total>>;

  const Region& region = call.region;
  const Mask& mask = call.mask;
  const RowAreas<T, D> areas(call);
  // The sum of the region's first column is aligned to a register.
  const int64_t left = mask.left * channels;
  Sum* const sums = alignedUp<Sum>(static_cast<Sum*>(call.columnSums) + left, 32) - left;
  if constexpr (std::is_floating_point_v<Sum> || sizeof(Sum) < sizeof(Total)) {
    // Full registers are loaded beyond the last sum. Zeros there keep floats from raising
    // exceptions, and valgrind from reporting the last results as uninitialised.
    std::fill_n(sums + call.windows().width * channels, 8, Sum{});
  }

  ColumnSums<T, Sum, offset> columns(
      layout, call.src, region, mask, call.border, sums, areas.constantRow);
  const ResultRows<D> results(layout, call.dst, region, mask, areas.waiting);
  columns.start();
  for (int64_t y = 0;; ++y) {
    if (order.recomputesColumns) columns.recompute(y);
    alignas(32) Total totals[2048 + 16];
    AlongRow rowSums(sums, mask.width, order, areas.fours);
    for (int64_t x = 0; x < region.width; x += piece) {
      const int64_t pixels = std::min(piece, region.width - x);
      const Sum* const first = sums + x * channels;
      D* const to = results.row(y) + x * channels;
      int64_t done = 0;
      const int64_t count = pixels * channels;
      if constexpr (hasDirectKernels) {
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
    if (!order.recomputesColumns) columns.moveDown(y);
    results.finishRow(y);
  }
  results.finish();
}

// Window sums of single-channel floats, or their means (filter/box_floats.cpp).
void filterFloats(const Call<float, float>& call, bool isMean);
SplitOptions splitOfFloats(const Call<float, float>& call, bool isMean);

// Means of floats with running sums along the rows, under masks whose width is 1 or one more than a
// multiple of four. The library itself doesn't call them; they are for programs that link its
// objects. The mask needs at least two rows, the region at least two rows and nine columns. src
// points to the first pixel under the first mask, srcDst to the pixel of the first result. The
// buffer holds as many rows of floats as the mask has, each as wide as the region.
void ownFilterBoxW1_32f_C1R(const float* src, int32_t srcStep, float* dst, int32_t dstStep,
                            NuqSize size, NuqSize mask);
void ownFilterBoxW1_32f_C1IR(float* srcDst, int32_t step, NuqSize size, NuqSize mask,
                             uint8_t* buffer);

// Filters a region with the fastest kind of sums that the type and the mask allow. Each family
// brings a Rule for a layout and a pixel type:
//
//   offset        added to every pixel, so that no sum is negative
//   finish<Sum>   returns a kernel for convertPixels that turns sums of this type into results
//   floatOrder    the order in which float sums are added up
template <Layout layout, typename Rule, typename T, typename D>
void filterWindows(const Call<T, D>& call, const Rule& rule) {
  constexpr int offset = Rule::offset;
  if constexpr (std::is_integral_v<T>) {
    if (isExact<T>(call.mask)) {
      const int64_t width = call.mask.width, pixels = width * call.mask.height;
      // For wider masks, running sums are faster.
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
        // There is a faster sumNeighbours for column sums below 2^15.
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

// How much of the work buffer a call uses. A test compares this with the reported size.
template <typename T, typename D>
ByteCount bytesOf(Call<T, D> call, bool isSameImage, bool isMean) {
  call.takeAreas({}, isSameImage);
  if (isExact<T>(call.mask)) return RowAreas<T, D>(call).areas.bytes();
  SplitOptions options;
  if constexpr (std::is_same_v<T, float>) {
    if (call.layout == Layout::C1) options = splitOfFloats(call, isMean);
  }
  const PartAreas<T, D> areas(call, options);
  ByteCount largest = 0;
  for (int i = 0; i < areas.parts.count; ++i) {
    const Call<T, D> part = areas.partOf(call, i);
    largest = max(largest, RowAreas<T, D>(part).areas.bytes());
  }
  return largest;
}

}  // namespace nuqi::box
