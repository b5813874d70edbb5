// Sums of single-channel floats under a mask, multiplied by a scale.
//
// In each source row, the pixels under a mask are summed once. These row sums are kept as long as
// masks cover the row, together with a running sum over all rows under the mask except the last
// one. Unless the call is in place, both are stored in the destination until the results replace
// them.
//
// The summation order within a row is fixed. It depends on the mask's width, on the phase of the
// row, and on the group of columns: full vectors, of which the last one is a group of its own, and
// then the remainder as groups of four, two and one column.
//
// Example: 20 x 10 results under a mask of 5 x 3 pixels take twelve source rows. The first is
// First, the second Priming, the next seven are Steady, two are Closing, and one is Last. With
// eight lanes, each row has three groups: a Vector, the LastVector and Four.
#pragma once

#include <algorithm>
#include <array>

#include "filter/box_call.h"

namespace nuqi::box {

// What a source row contributes to.
enum Phase {
  First = 1,        // its sums are kept until no mask covers the row
  Priming = 2,      // also kept, and added to the running sum
  Accumulated = 4,  // only added to the running sum: the mask is higher than the region
  Steady = 8,       // completes a row of results, and is kept
  Closing = 16,     // completes a row of results, and is under all further masks
  Last = 32,
  Only = 64,  // the mask has one row

  Kept = First | Priming | Steady,
  Always = 127
};

enum Group {
  Vector = 1,
  LastVector = 2,
  Four = 4,
  Two = 8,
  One = 16,
  Before = 32,  // not columns, but a partial sum: see box_float_orders.h

  Vectors = Vector | LastVector,
  Anywhere = Vectors | Four | Two | One
};

// A group of columns in a row whose phase is one of `phases`.
template <Group itsGroup, int phases>
struct Place {
  static constexpr Group group = itsGroup;
  Phase phase;
};

// The pixels of a row, counted from some column. If V is a vector, its other lanes hold the pixels
// of the columns to the right.
template <typename T, typename V>
struct Pixels {
  const T* first;

  NUQI_INLINE V operator()(int64_t i) const {
    return loadElement(reinterpret_cast<const V*>(first + i));
  }
  NUQI_INLINE Pixels from(int64_t i) const { return {first + i}; }
  // The first `count` pixels. Loads that cross a cache line cost more than shuffles, so most
  // vectors are assembled from two that start four columns apart.
  template <int count>
  NUQI_INLINE std::array<V, count> take() const {
    std::array<V, count> x;
    if constexpr (count < 5 || sizeof(T) == 8 || sizeof(V) < 16) {
      for (int i = 0; i < count; ++i) x[i] = (*this)(i);
    } else {
      x[0] = (*this)(0);
      if (count > 5) x[count - 5] = (*this)(count - 5);
      x[count - 1] = (*this)(count - 1);
      putBetween(x[count - 5], x[count - 1], &x[count - 5]);
      if (count == 7) x[1] = between<1>(x[0], x[4]);
      if (count == 8) x[1] = between<1>(x[0], x[4]), x[2] = between<2>(x[0], x[4]);
    }
    return x;
  }

 private:
  // The vector that starts this many pixels after `low`; `high` starts four pixels after it.
  template <int pixels>
  static NUQI_INLINE V between(V low, V high) {
    if constexpr (sizeof(V) == 32) {
      return _mm256_castsi256_ps(
          _mm256_alignr_epi8(_mm256_castps_si256(high), _mm256_castps_si256(low), 4 * pixels));
    } else {
      return _mm_castsi128_ps(
          _mm_alignr_epi8(_mm_castps_si128(high), _mm_castps_si128(low), 4 * pixels));
    }
  }
  static NUQI_INLINE void putBetween(V low, V high, V* x) {
    x[1] = between<1>(low, high);
    x[2] = between<2>(low, high);
    x[3] = between<3>(low, high);
  }
};

// The base of all summation orders. An order defines
//
//   sum     the sum of a row's pixels under the mask, from the pixels and a partial sum
//
// and, if it uses partial sums,
//
//   first   the partial sum for the first vector of a row
//   next    for each further vector, from the sum and the pixels of the vector before it
//   rest    for each group of the remainder, from the same
//
// In the phases that phasesWithRunning returns, sum also adds the running sum of the rows above, at
// a fixed position in its order. In all others, that sum is added afterwards.
struct BoxOrder {
  static constexpr int lanes = 8;       // columns in a vector
  static constexpr int rowsAtOnce = 1;  // more hide the latency of sums that run along a row
  static constexpr bool isForSingleRows = false;  // also serves masks one row high

  int64_t width;  // of the mask
  bool isMean = false;

  // The phases in which sum() already includes the running sum of the rows above.
  template <Group>
  static constexpr int phasesWithRunning() {
    return 0;
  }
};

// One column at a time, for narrow regions and masks one row high.
struct OneByOne : BoxOrder {
  static constexpr int lanes = 1, rowsAtOnce = 4;
  static constexpr bool isForSingleRows = true;

  template <typename X>
  auto first(Phase, X x) const {
    auto sum = width > 1 ? x(0) : 0;
    for (int64_t i = 1; i < width - 1; ++i) sum += x(i);
    return sum;
  }
  template <typename X, typename V>
  V next(Phase, bool, X x, V sum) const {
    return sum - x(0);
  }
  template <typename X, typename V>
  V sum(auto, X x, V p, V) const {
    return p + x(width - 1);
  }
};

// A vector of `count` elements, or a scalar.
template <typename T, int count>
struct Lanes {
  using Vector [[gnu::vector_size(count * sizeof(T))]] = T;
};
template <typename T>
struct Lanes<T, 1> {
  using Vector = T;
};

// A source row, and where its sums are read and stored. Pointers that its phase doesn't need are
// null.
template <typename T>
struct RowOfSums {
  Phase phase;
  const T* pixels;
  const T* running = nullptr;  // the running sum of the rows above
  T* next = nullptr;           // the running sum for the row below
  T* kept = nullptr;
  const T* leaving = nullptr;  // sums of the topmost row under the masks, which is subtracted now
  T* results = nullptr;
};

// The kernel that adds up rows in one summation order.
template <typename T>
struct RowKernel {
  int rowsAtOnce;
  // Takes one row, or rowsAtOnce rows of the same phase.
  void (*add)(const BoxOrder& order, T scale, const RowOfSums<T>* rows, int count, int64_t width);
};

// Runs a kernel over the source rows from top to bottom, and tells it where the sums of each row
// go. The window starts at the first pixel under the first mask. In place, the sums are kept in a
// ring buffer, which has room for as many rows as the mask has, or the region if that is lower.
// Otherwise it is null.
template <typename T>
void filterFloatRows(const RowKernel<T>& kernel, const BoxOrder& order, T scale,
                     Image<const T> window, Image<T> dst, const Region& region, int64_t maskHeight,
                     T* ring) {
  const int64_t width = region.width, height = region.height, end = height + maskHeight - 1;
  // Where the sums of row y are kept. Until that row is processed, the running sum is stored there.
  const auto sums = [&](int64_t y) {
    return ring == nullptr ? dst.row(y) : ring + y % maskHeight * width;
  };
  const auto rowAt = [&](int64_t y) -> RowOfSums<T> {
    const T* const pixels = window.row(y);
    const int64_t result = y - (maskHeight - 1);
    if (maskHeight == 1) return {.phase = Only, .pixels = pixels, .results = dst.row(y)};
    if (result < 0) {
      T* const running = sums(std::min(maskHeight, height) - 1);
      if (y == 0) return {First, pixels, nullptr, running, sums(0)};
      if (y >= height - 1) return {Accumulated, pixels, running, running};
      return {Priming, pixels, running, running, sums(y)};
    }
    if (y >= height - 1) {
      T* const running = sums(height - 1);
      const Phase phase = y == end - 1 ? Last : Closing;
      return {phase, pixels, running, running, nullptr, sums(result), dst.row(result)};
    }
    T* const running = sums(y);
    return {Steady, pixels, running, sums(y + 1), running, sums(result), dst.row(result)};
  };

  // Each running sum along a row depends on the one before it, so several rows are interleaved to
  // hide the latency. In place, results of the last one must not overwrite pixels of the first.
  const bool canJoin =
      kernel.rowsAtOnce > 1 && (ring == nullptr || maskHeight / 2 >= kernel.rowsAtOnce);
  for (int64_t y = 0; y < end;) {
    RowOfSums<T> rows[4] = {rowAt(y)};
    const Phase phase = rows[0].phase;
    int count = 1;
    if (canJoin && (phase == Steady || phase == Only) && y + kernel.rowsAtOnce <= end &&
        rowAt(y + kernel.rowsAtOnce - 1).phase == phase) {
      for (; count < kernel.rowsAtOnce; ++count) rows[count] = rowAt(y + count);
    }
    kernel.add(order, scale, rows, count, width);
    y += count;
  }
}

// The implementation of an order's kernel.
template <typename T, typename Order>
class FloatWindows {
 public:
  // Phases that cover many rows have specialised code.
  static void add(const BoxOrder& order, T scale, const RowOfSums<T>* rows, int count,
                  int64_t width) {
    const FloatWindows windows({order}, scale);
    constexpr int all = Order::rowsAtOnce;
    if (rows[0].phase == Steady) {
      if (count > 1) return windows.addRows<all, Steady>(rows, width);
      return windows.addRows<1, Steady>(rows, width);
    }
    if constexpr (Order::isForSingleRows) {
      if (count > 1) return windows.addRows<all, Only>(rows, width);
    }
    if (rows[0].phase == Priming) return windows.addRows<1, Priming>(rows, width);
    if (rows[0].phase == Accumulated) return windows.addRows<1, Accumulated>(rows, width);
    if (rows[0].phase == Closing) return windows.addRows<1, Closing>(rows, width);
    windows.addRows<1, First | Last | Only>(rows, width);
  }

 private:
  static constexpr int lanes = Order::lanes;
  using V = typename Lanes<T, lanes>::Vector;

  FloatWindows(const Order& order, T scale) : order_(order), scale_(scale) {}

  template <int count, int phases>
  [[gnu::noinline]] void addRows(const RowOfSums<T>* givenRows, int64_t width) const {
    constexpr bool hasPartials = requires(Pixels<T, V> x) {
      order_.first(Steady, x);
    };
    const Phase phase =
        (phases & (phases - 1)) == 0 ? static_cast<Phase>(phases) : givenRows[0].phase;
    // Local copies, which stores can't alias. They are made member by member: a wide load of what
    // several narrower stores have just written would stall.
    std::array<RowOfSums<T>, count> rows;
    for (int i = 0; i < count; ++i) {
      const auto& [_, pixels, running, next, kept, leaving, results] = givenRows[i];
      rows[i] = {phase, pixels, running, next, kept, leaving, results};
    }
    const int64_t last = width / lanes * lanes - lanes;
    std::array<V, count> partials{};
    if constexpr (hasPartials) {
      for (int i = 0; i < count; ++i) {
        partials[i] = order_.first(phase, Pixels<T, V>{rows[i].pixels});
      }
    }
    for (int64_t x = 0; x < last; x += lanes) {
      V running = runningAt<V>(phase, rows[0], x);
      for (int i = 0; i < count; ++i) {
        const auto sums = sumsAt<Vector, phases>(phase, rows[i], x, partials[i], running);
        if constexpr (hasPartials) {
          partials[i] =
              order_.next(phase, x + lanes == last, Pixels<T, V>{rows[i].pixels + x}, sums.row);
        }
        store(phase, rows[i], x, sums, i + 1 == count);
        running = sums.total - sums.leaving;
      }
    }
    for (int i = 0; i < count; ++i) {
      const V running = runningAt<V>(phase, rows[i], last);
      const auto sums = sumsAt<LastVector, phases>(phase, rows[i], last, partials[i], running);
      store(phase, rows[i], last, sums, true);
      if (last + lanes < width) addRest(phase, givenRows[i], last, width, sums.row);
    }
  }

  [[gnu::noinline]] void addRest(Phase phase, const RowOfSums<T>& row, int64_t last, int64_t width,
                                 V lastSums) const {
    T before[lanes];
    std::memcpy(before, &lastSums, sizeof before);
    if constexpr (lanes > 4) {
      if (width & 4) addGroup<Four, 4>(phase, row, last, 0, before);
    }
    if constexpr (lanes > 2) {
      if (width & 2) addGroup<Two, 2>(phase, row, last, width & (lanes - 4), before);
    }
    if constexpr (lanes > 1) {
      if (width & 1) addGroup<One, 1>(phase, row, last, width & (lanes - 2), before);
    }
  }
  template <Group group, int count>
  void addGroup(Phase phase, const RowOfSums<T>& row, int64_t last, int64_t column,
                const T* before) const {
    using W = typename Lanes<T, count>::Vector;
    W partial{};
    if constexpr (requires(Pixels<T, W> pixels) { order_.rest(phase, 0, pixels, W{}); }) {
      partial = order_.rest(phase, column, Pixels<T, W>{row.pixels + last + column},
                            loadElement(reinterpret_cast<const W*>(before + column)));
    }
    const int64_t x = last + lanes + column;
    const W running = runningAt<W>(phase, row, x);
    store(phase, row, x, sumsAt<group, Always>(phase, row, x, partial, running), true);
  }

  template <typename W>
  struct Sums {
    W row, total, leaving;
  };

  static constexpr bool isAlone(Phase phase) { return phase == First || phase == Only; }

  template <typename W>
  static NUQI_INLINE W runningAt(Phase phase, const RowOfSums<T>& row, int64_t x) {
    return isAlone(phase) ? W{} : loadElement(reinterpret_cast<const W*>(row.running + x));
  }

  // The compiler removes whichever of these sums the phase doesn't need.
  template <Group group, int phases, typename W>
  NUQI_INLINE Sums<W> sumsAt(Phase phase, const RowOfSums<T>& row, int64_t x, W partial,
                             W running) const {
    const auto load = [=](const T* sums) NUQI_INLINE_LAMBDA {
      return loadElement(reinterpret_cast<const W*>(sums + x));
    };
    const W sum =
        order_.sum(Place<group, phases>{phase}, Pixels<T, W>{row.pixels + x}, partial, running);
    constexpr int withRunning = Order::template phasesWithRunning<group>();
    const bool isTotal = isAlone(phase) || (phase & withRunning) != 0;
    return {sum, isTotal ? sum : running + sum,
            phase == Steady || phase == Closing ? load(row.leaving) : W{}};
  }

  // Of several rows, only the lowest stores the running sum for the row below.
  template <typename W>
  NUQI_INLINE void store(Phase phase, const RowOfSums<T>& row, int64_t x, const Sums<W>& sums,
                         bool isLowest) const {
    const auto storeAt = [=](T* to, W value) NUQI_INLINE_LAMBDA {
      storeElement(reinterpret_cast<W*>(to + x), value);
    };
    if (isKept(phase)) storeAt(row.kept, sums.row);
    if (phase >= Steady) storeAt(row.results, sums.total * scale_);
    if (phase <= Accumulated) storeAt(row.next, sums.total);
    if ((phase == Steady || phase == Closing) && isLowest) {
      storeAt(row.next, sums.total - sums.leaving);
    }
  }

  static constexpr bool isKept(Phase phase) { return (phase & Kept) != 0; }

  Order order_;
  T scale_;
};

template <typename T, typename Order>
constexpr RowKernel<T> rowKernel = {Order::rowsAtOnce, FloatWindows<T, Order>::add};

}  // namespace nuqi::box
