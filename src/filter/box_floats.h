// Sums of floats under a mask, one channel, times a scale.
//
// Each row under the masks is summed once. The sums of the rows that masks have not left yet are
// kept, and beside them a running sum of all rows under a mask but the last one. Out of place, the
// rows of the destination hold them until the results are there.
//
// The order in which a row is summed is fixed. It depends on the mask, on the phase of the row, and
// on the group of columns: vectors, of which the last one counts for itself, and then four columns,
// two and a single one, as far as they remain.
//
// 20 x 10 results under a mask of 5 x 3 pixels take twelve rows: the first is First, the second
// Priming, the next seven are Steady, two Closing, and the last one is Last. Eight lanes make three
// groups of each: a Vector, the LastVector and Four.
#pragma once

#include <algorithm>
#include <array>

#include "filter/box_call.h"

namespace nuqi::box {

// What a row under the masks is for.
enum Phase {
  First = 1,        // its sums are kept until the masks leave it
  Priming = 2,      // also kept, and added to those before
  Accumulated = 4,  // only added: the mask is higher than the region
  Steady = 8,       // completes a row of results, and is kept
  Closing = 16,     // completes one, and stays under all further masks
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
  Before = 32,  // not columns, but a part of their sums: see box_float_orders.h

  Vectors = Vector | LastVector,
  Anywhere = Vectors | Four | Two | One
};

// A group in a row that has one of these phases.
template <Group itsGroup, int phases>
struct Place {
  static constexpr Group group = itsGroup;
  Phase phase;
};

// The pixels of a row from a column on; other lanes have those of the columns beside it.
template <typename T, typename V>
struct Pixels {
  const T* first;

  NUQI_INLINE V operator()(int64_t i) const {
    return loadElement(reinterpret_cast<const V*>(first + i));
  }
  NUQI_INLINE Pixels from(int64_t i) const { return {first + i}; }
  // The pixels under a mask. Loads that reach across the cache's lines cost more than moving
  // elements that are there: most pixels are put together from the ones four columns apart.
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
  // Vectors that begin between two others which begin four pixels apart.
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

// What orders have in common. An order adds
//
//   sum     a row's sum at a place, from its pixels and from a part that is at hand
//
// and, where there is such a part,
//
//   first   the part for the first vector of a row
//   next    for the next vector, or the last one, from the sum and the pixels of the one before
//   rest    for a group of the remainder, likewise
//
// Where phasesWithRunning says so, the running sum of the rows above is added in the midst.
struct BoxOrder {
  static constexpr int lanes = 8;       // columns in a vector
  static constexpr int rowsAtOnce = 1;  // more where sums run along the row, which takes time
  static constexpr bool isForSingleRows = false;  // for masks of one row, too

  int64_t width;  // of the mask
  bool isMean = false;

  // In which sums already contain the running sum.
  template <Group>
  static constexpr int phasesWithRunning() {
    return 0;
  }
};

// One column after the other: narrow regions, and masks of one row.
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

// A vector of so many elements, or a single one.
template <typename T, int count>
struct Lanes {
  using Vector [[gnu::vector_size(count * sizeof(T))]] = T;
};
template <typename T>
struct Lanes<T, 1> {
  using Vector = T;
};

// A row under the masks, and where its sums go. What its phase doesn't need is null.
template <typename T>
struct RowOfSums {
  Phase phase;
  const T* pixels;
  const T* running = nullptr;  // the running sum of the rows above
  T* next = nullptr;           // the same for the row below
  T* kept = nullptr;
  const T* leaving = nullptr;  // sums of the topmost row under the masks, which they leave now
  T* results = nullptr;
};

// Adds up rows in the order of a mask's width.
template <typename T>
struct RowKernel {
  int rowsAtOnce;
  // One row, or so many of the same phase.
  void (*add)(const BoxOrder& order, T scale, const RowOfSums<T>* rows, int count, int64_t width);
};

// Takes the rows from top to bottom, and tells a kernel for each where its sums go. The window
// begins with the first pixel under the first mask. In place, the sums that are kept lie in a ring,
// which has room for as many rows as the mask has, or the region if it has less.
template <typename T>
void filterFloatRows(const RowKernel<T>& kernel, const BoxOrder& order, T scale,
                     Image<const T> window, Image<T> dst, const Region& region, int64_t maskHeight,
                     T* ring) {
  const int64_t width = region.width, height = region.height, end = height + maskHeight - 1;
  // Where a row's sums are kept. Until it comes, the running sum lies there.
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

  // Sums that run along a row wait for each other, so some rows go together. In place, the last of
  // their results must not replace pixels of the first row.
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

// The kernel of an order.
template <typename T, typename Order>
class FloatWindows {
 public:
  // Phases with many rows have code of their own.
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
    constexpr bool hasParts = requires(Pixels<T, V> x) {
      order_.first(Steady, x);
    };
    const Phase phase =
        (phases & (phases - 1)) == 0 ? static_cast<Phase>(phases) : givenRows[0].phase;
    // Copies, which no store can change. Member by member: a load that covers what several stores
    // have just written has to wait for them.
    std::array<RowOfSums<T>, count> rows;
    for (int i = 0; i < count; ++i) {
      const auto& [_, pixels, running, next, kept, leaving, results] = givenRows[i];
      rows[i] = {phase, pixels, running, next, kept, leaving, results};
    }
    const int64_t last = width / lanes * lanes - lanes;
    std::array<V, count> parts{};
    if constexpr (hasParts) {
      for (int i = 0; i < count; ++i) {
        parts[i] = order_.first(phase, Pixels<T, V>{rows[i].pixels});
      }
    }
    for (int64_t x = 0; x < last; x += lanes) {
      V running = runningAt<V>(phase, rows[0], x);
      for (int i = 0; i < count; ++i) {
        const auto sums = sumsAt<Vector, phases>(phase, rows[i], x, parts[i], running);
        if constexpr (hasParts) {
          parts[i] =
              order_.next(phase, x + lanes == last, Pixels<T, V>{rows[i].pixels + x}, sums.row);
        }
        store(phase, rows[i], x, sums, i + 1 == count);
        running = sums.total - sums.leaving;
      }
    }
    for (int i = 0; i < count; ++i) {
      const V running = runningAt<V>(phase, rows[i], last);
      const auto sums = sumsAt<LastVector, phases>(phase, rows[i], last, parts[i], running);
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
    W part{};
    if constexpr (requires(Pixels<T, W> pixels) { order_.rest(phase, 0, pixels, W{}); }) {
      part = order_.rest(phase, column, Pixels<T, W>{row.pixels + last + column},
                         loadElement(reinterpret_cast<const W*>(before + column)));
    }
    const int64_t x = last + lanes + column;
    const W running = runningAt<W>(phase, row, x);
    store(phase, row, x, sumsAt<group, Always>(phase, row, x, part, running), true);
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

  // What isn't needed of the two kinds of sums, the compiler leaves out.
  template <Group group, int phases, typename W>
  NUQI_INLINE Sums<W> sumsAt(Phase phase, const RowOfSums<T>& row, int64_t x, W part,
                             W running) const {
    const auto load = [=](const T* sums) NUQI_INLINE_LAMBDA {
      return loadElement(reinterpret_cast<const W*>(sums + x));
    };
    const W sum =
        order_.sum(Place<group, phases>{phase}, Pixels<T, W>{row.pixels + x}, part, running);
    constexpr int withRunning = Order::template phasesWithRunning<group>();
    const bool isTotal = isAlone(phase) || (phase & withRunning) != 0;
    return {sum, isTotal ? sum : running + sum,
            phase == Steady || phase == Closing ? load(row.leaving) : W{}};
  }

  // Of some rows, only the lowest stores the running sum for the row below.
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
