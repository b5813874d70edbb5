// Sums of floats under a mask, one channel, times a scale.
//
// Each row under the masks is summed once. The sums of the rows that masks have not left yet are
// kept, and beside them a running sum of all rows under a mask but the last one. Out of place, the
// rows of the destination hold them until the results are there.
#pragma once

#include <algorithm>

#include "filter/float_orders.h"
#include "filter/window_call.h"

namespace nuqi::windows {

template <typename T, int count>
struct Lanes {
  using Vector [[gnu::vector_size(count * sizeof(T))]] = T;
};
template <typename T>
struct Lanes<T, 1> {
  using Vector = T;
};

// A row under the masks, and what its sums meet.
template <typename T>
struct RowOfSums {
  Phase phase;
  const T* pixels;
  const T* running = nullptr;  // the sums of the rows before
  T* next = nullptr;           // where they go on
  T* kept = nullptr;
  const T* leaving = nullptr;
  T* results = nullptr;
};

// Adds up rows in the order of a mask's width.
template <typename T>
struct RowKernel {
  int rowsAtOnce;
  // So many rows, or only the first one.
  void (*add)(const FloatOrder& order, T scale, const RowOfSums<T>* rows, bool areAll,
              int64_t width);
};

// Takes the rows from top to bottom, and tells a kernel for each where its sums go. The window
// begins with the first pixel under the first mask. In place, the sums that are kept lie in a ring,
// which has room for as many rows as the mask has, or the region if it has less.
template <typename T>
void filterFloatRows(const RowKernel<T>& kernel, const FloatOrder& order, T scale,
                     Image<const T> window, Image<T> dst, const Region& region, int64_t maskHeight,
                     T* ring) {
  const int64_t width = region.width, height = region.height, end = height + maskHeight - 1;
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
  const int count = kernel.rowsAtOnce;
  const bool canJoin = count > 1 && (ring == nullptr || maskHeight / 2 >= count);
  for (int64_t y = 0; y < end;) {
    RowOfSums<T> rows[4] = {rowAt(y)};
    const Phase phase = rows[0].phase;
    const bool areJoined = canJoin && (phase == Steady || phase == Only) && y + count <= end &&
                           rowAt(y + count - 1).phase == phase;
    for (int i = 1; areJoined && i < count; ++i) rows[i] = rowAt(y + i);
    kernel.add(order, scale, rows, areJoined, width);
    y += areJoined ? count : 1;
  }
}

template <typename T, typename Order>
class FloatWindows {
 public:
  static void add(const FloatOrder& order, T scale, const RowOfSums<T>* rows, bool areAll,
                  int64_t width) {
    const FloatWindows windows({order}, scale);
    if (areAll) return windows.addRows<Order::rowsAtOnce>(rows, width);
    windows.addRows<1>(rows, width);
  }

 private:
  static constexpr int lanes = Order::lanes;
  using V = typename Lanes<T, lanes>::Vector;

  FloatWindows(const Order& order, T scale) : order_(order), scale_(scale) {}

  // Most rows are steady ones, which have code of their own. Those that go together are always,
  // unless the mask has one row.
  template <int count>
  void addRows(const RowOfSums<T>* rows, int64_t width) const {
    constexpr bool areSteady = count > 1 && !Order::isForSingleRows;
    if (areSteady || rows[0].phase == Steady) {
      addRows<count>(rows, width, std::integral_constant<Phase, Steady>());
    } else if constexpr (!areSteady) {
      addRows<count>(rows, width, rows[0].phase);
    }
  }

  template <int count, typename ItsPhase>
  [[gnu::noinline]] void addRows(const RowOfSums<T>* givenRows, int64_t width,
                                 ItsPhase phase) const {
    constexpr bool hasParts = requires(Pixels<T, V> x) {
      order_.first(Steady, x);
    };
    // Which no store can change.
    const auto rows = [=] {
      std::array<RowOfSums<T>, count> copy;
      std::copy_n(givenRows, count, copy.begin());
      return copy;
    }();
    const int64_t last = width / lanes * lanes - lanes;
    std::array<V, count> parts{};
    if constexpr (hasParts) {
      for (int i = 0; i < count; ++i) {
        parts[i] = order_.first(phase, Pixels<T, V>{rows[i].pixels});
      }
    }
    for (int64_t x = 0; x < last; x += lanes) {
      for (int i = 0; i < count; ++i) {
        const auto sums = sumsAt({phase, Vector}, rows[i], x, parts[i]);
        if constexpr (hasParts) {
          const Group next = x + lanes == last ? LastVector : Vector;
          parts[i] = order_.next(Place{phase, next}, Pixels<T, V>{rows[i].pixels + x}, sums.row);
        }
        store(phase, rows[i], x, sums);
      }
    }
    for (int i = 0; i < count; ++i) {
      const auto sums = sumsAt({phase, LastVector}, rows[i], last, parts[i]);
      store(phase, rows[i], last, sums);
      addRest(phase, rows[i], last, width, sums.row);
    }
  }

  [[gnu::noinline]] void addRest(Phase phase, const RowOfSums<T>& row, int64_t last, int64_t width,
                                 const V& lastSums) const {
    T before[lanes];
    std::memcpy(before, &lastSums, sizeof before);
    const int rest = static_cast<int>(width % lanes);
    for (int i = 0; i < rest; ++i) {
      const int64_t x = last + lanes + i;
      T part{};
      if constexpr (requires(Pixels<T, T> pixels) { order_.rest(phase, i, pixels, T{}); }) {
        part = order_.rest(phase, i, Pixels<T, T>{row.pixels + last + i}, before[i]);
      }
      const Group group = i < (rest & 4) ? Four : i < (rest & 6) ? Two : One;
      store(phase, row, x, sumsAt({phase, group}, row, x, part));
    }
  }

  template <typename W>
  struct Sums {
    W row, total, leaving;
  };

  // What isn't needed of the two kinds of sums, the compiler leaves out.
  template <typename W>
  NUQI_INLINE Sums<W> sumsAt(Place place, const RowOfSums<T>& row, int64_t x, W part) const {
    const auto load = [=](const T* sums) NUQI_INLINE_LAMBDA {
      return loadElement(reinterpret_cast<const W*>(sums + x));
    };
    const Phase phase = place.phase;
    const Pixels<T, W> pixels{row.pixels + x};
    const W sum = order_.sum(place, pixels, part);
    if (phase == First || phase == Only) return {sum, sum, W{}};
    const W running = load(row.running);
    W total = running + sum;
    if constexpr (requires { order_.total(place, pixels, part, running); }) {
      if (!isKept(phase)) total = order_.total(place, pixels, part, running);
    }
    return {sum, total, phase == Steady || phase == Closing ? load(row.leaving) : W{}};
  }

  template <typename W>
  NUQI_INLINE void store(Phase phase, const RowOfSums<T>& row, int64_t x,
                         const Sums<W>& sums) const {
    const auto storeAt = [=](T* to, W value) NUQI_INLINE_LAMBDA {
      storeElement(reinterpret_cast<W*>(to + x), value);
    };
    if (isKept(phase)) storeAt(row.kept, sums.row);
    if (phase >= Steady) storeAt(row.results, sums.total * scale_);
    if (phase <= Accumulated) storeAt(row.next, sums.total);
    if (phase == Steady || phase == Closing) storeAt(row.next, sums.total - sums.leaving);
  }

  static constexpr bool isKept(Phase phase) {
    return phase == First || phase == Priming || phase == Steady;
  }

  Order order_;
  T scale_;
};

template <typename T, typename Order>
constexpr RowKernel<T> rowKernel = {Order::rowsAtOnce, FloatWindows<T, Order>::add};

// The sums under the masks of a region, or their means.
void filterFloats(const Call<float, float>& call, bool isMean);

}  // namespace nuqi::windows
