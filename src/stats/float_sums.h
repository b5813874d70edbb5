// Sums and norms of floats. Their last bits depend on the order in which elements are added. That
// order is fixed: an element's position in its row decides which lane it goes to, whatever the
// row's address. The orders are written as data, and one loop for each precision follows them.
#pragma once

#include <functional>

#include "stats/fold.h"

namespace nuqi {

// What to compute for each channel. L2 is the sum of squares here, without the root.
enum class Measure {
  Sum,
  L1,
  L2,
  Inf
};

namespace floats {

NUQI_INLINE __m128 absolute(__m128 a) {
  return _mm_andnot_ps(_mm_set1_ps(-0.0f), a);
}
NUQI_INLINE __m256 absolute(__m256 a) {
  return _mm256_andnot_ps(_mm256_set1_ps(-0.0f), a);
}

// The first value if it is larger, else the second one: also if both are equal or one is a NaN.
NUQI_INLINE __m128 larger(__m128 a, __m128 b) {
  return _mm_max_ps(a, b);
}
NUQI_INLINE __m256 larger(__m256 a, __m256 b) {
  return _mm256_max_ps(a, b);
}
NUQI_INLINE float larger(float a, float b) {
  return a > b ? a : b;
}

template <typename V>
NUQI_INLINE V load(const float* elements) {
  return loadElement(reinterpret_cast<const V*>(elements));
}

// Loads the first `count` elements, and zeros into the rest of the vector. The count may be
// anything from -16 to 24.
constexpr auto firstMasks = [] {
  std::array<int32_t, 48> masks{};
  for (int i = 0; i < 24; ++i) masks[i] = -1;
  return masks;
}();
template <typename V>
NUQI_INLINE V loadFirst(const float* elements, int64_t count) {
  const int32_t* const masks = firstMasks.data() + 24 - count;
  if constexpr (sizeof(V) == 16) {
    return _mm_maskload_ps(elements, load<__m128i>(reinterpret_cast<const float*>(masks)));
  } else {
    return _mm256_maskload_ps(elements, load<__m256i>(reinterpret_cast<const float*>(masks)));
  }
}

// What a value contributes to a sum.
template <Measure measure, typename V>
NUQI_INLINE V contribution(V value) {
  if constexpr (measure == Measure::Sum) {
    return value;
  } else if constexpr (measure == Measure::L2) {
    return value * value;
  } else {
    return absolute(value);
  }
}

template <Measure measure, bool isFused, typename V>
NUQI_INLINE V add(V lane, V value) {
  if constexpr (measure == Measure::Inf) {
    return larger(lane, absolute(value));
  } else if constexpr (measure == Measure::L2 && isFused) {
    return fma(value, value, lane);
  } else {
    return lane + contribution<measure>(value);
  }
}

}  // namespace floats

// The order in single precision: how many vectors of a row each step adds, and to which lanes.
struct FloatOrder {
  enum Step {
    Single,  // one vector at a time
    Joined,  // two vectors, added to each other first
    Apart,   // two vectors with separate lanes; the rest of a row goes to the first ones
    Triple   // three vectors, which are whole pixels of three channels
  } step;
  bool isFused = false;  // whole steps add squares by fma; the rest of a row always does
  int lanes = 8;         // per vector

  constexpr int vectorsInStep() const { return step == Single ? 1 : step == Triple ? 3 : 2; }
  constexpr int sums() const { return step == Joined ? 1 : vectorsInStep(); }
};

// The sums or largest magnitudes of each quantity in single precision, still in lanes.
template <typename Quantities, Measure measure, FloatOrder order, int quantities>
struct FloatSums {
  using V = std::conditional_t<order.lanes == 4, __m128, __m256>;
  static constexpr int step = order.vectorsInStep() * order.lanes;

  std::array<std::array<V, order.sums()>, quantities> lanes{};

  NUQI_INLINE void addRow(int64_t count, const auto*... row) {
    int64_t x = 0;
    for (; x + step <= count; x += step) addStep((row + x)...);
    addRest(x, count, row...);
  }

  NUQI_INLINE void addStep(const auto*... elements) {
    const auto valuesOf = [&](int vector) NUQI_INLINE_LAMBDA {
      return Quantities::values(floats::load<V>(elements + vector * order.lanes)...);
    };
    if constexpr (order.step == FloatOrder::Joined) {
      const auto first = valuesOf(0), second = valuesOf(1);
      for (int q = 0; q < quantities; ++q) {
        const V joined =
            floats::add<measure, true>(floats::contribution<measure>(first[q]), second[q]);
        lanes[q][0] = joined + lanes[q][0];
      }
    } else {
      for (int i = 0; i < order.sums(); ++i) addTo<order.isFused>(i, valuesOf(i));
    }
  }

  NUQI_INLINE void addRest(int64_t x, int64_t count, const auto*... row) {
    const auto valuesAt = [&](int64_t at) NUQI_INLINE_LAMBDA {
      return Quantities::values(floats::loadFirst<V>(row + at, count - at)...);
    };
    if constexpr (order.step == FloatOrder::Triple) {
      // Zeros extend the rest to a whole step. Where the largest magnitude is sought, such a zero
      // replaces a NaN that its lane holds.
      if (x == count) return;
      for (int i = 0; i < 3; ++i) addTo<true>(i, valuesAt(x + i * order.lanes));
    } else {
      for (; x < count; x += order.lanes) addTo<true>(0, valuesAt(x));
    }
  }

  template <bool isFused>
  NUQI_INLINE void addTo(int sum, const auto& values) {
    for (int q = 0; q < quantities; ++q) {
      lanes[q][sum] = floats::add<measure, isFused>(lanes[q][sum], values[q]);
    }
  }

  // The result of each channel.
  template <int channels>
  NUQI_INLINE std::array<double, channels> fold(int q) const {
    std::array<float, order.sums() * order.lanes> values;
    std::memcpy(values.data(), &lanes[q], sizeof values);
    if constexpr (measure == Measure::Inf) {
      // With a single channel and quantity, lanes that end up as NaNs count as 0.
      if (channels == 1 && quantities == 1) {
        for (float& value : values) value = floats::larger(value, 0);
      }
      foldLanes<channels>(values, [](float a, float b) { return floats::larger(a, b); });
    } else {
      foldLanes<channels>(values, std::plus<float>());
    }
    std::array<double, channels> results;
    std::copy_n(values.begin(), channels, results.begin());
    return results;
  }
};

// For each quantity of Quantities::values, the sum or the largest magnitude in each channel.
template <typename Quantities, Measure measure, FloatOrder order, Layout layout, typename... Images>
auto sumFloats(const Region& region, const Images&... images) {
  constexpr int channels = elementsOf(layout);
  constexpr int quantities = std::tuple_size_v<decltype(Quantities::values((images, __m256{})...))>;

  FloatSums<Quantities, measure, order, quantities> running;
  for (int64_t y = 0; y < region.height; ++y) {
    running.addRow(region.width * channels, images.row(y)...);
  }
  const auto sums = running;  // a copy, so that the running sums can stay in registers
  std::array<std::array<double, channels>, quantities> results;
  for (int q = 0; q < quantities; ++q) results[q] = sums.template fold<channels>(q);
  return results;
}

// The order in double precision. The elements of a row go to the lanes in turn; a turn is one
// element per lane.
struct DoubleOrder {
  int channels = 0;            // 2 for C1 where even and odd columns have separate totals
  int lanes = 0;               // 0: there is no order in double precision
  int turns = 1;               // turns per group; what fills no whole group is the rest of a row
  bool isFoldedByRow = false;  // each row starts with the totals and is folded into them
  // Where the rest of a row is added.
  enum Rest {
    Fused,    // to the totals of the channels, squares by fma
    Rounded,  // to the totals, but squares are rounded before they are added
    InLanes   // to the lanes
  } rest = Fused;
};

// The sums of each quantity in double precision.
template <typename Quantities, Measure measure, DoubleOrder order, int quantities>
struct DoubleSums {
  static constexpr Measure sum = measure == Measure::L2 ? Measure::L2 : Measure::Sum;
  static constexpr int vectors = order.lanes / 4;

  std::array<std::array<__m256d, vectors>, quantities> lanes{};
  std::array<__m256d, quantities> totals{};  // one lane per channel

  NUQI_INLINE void addRow(int64_t count, const auto*... row) {
    if (order.isFoldedByRow) {
      for (int q = 0; q < quantities; ++q) lanes[q] = {totals[q]};
    }
    const int64_t inTurns = count - count % (order.lanes * order.turns);
    for (int64_t x = 0; x < inTurns; x += order.lanes) addTurn((row + x)...);
    if (order.isFoldedByRow) {
      for (int q = 0; q < quantities; ++q) totals[q] = foldedLanes(q);
    }
    if (order.rest == DoubleOrder::InLanes) {
      addRestToLanes(inTurns, count, row...);
    } else {
      addRestToTotals(inTurns, count, row...);
    }
  }

  NUQI_INLINE void addTurn(const auto*... elements) {
    unroll<vectors>([&](auto i) NUQI_INLINE_LAMBDA {
      const auto values = valuesOf(floats::load<__m128>(elements + 4 * i)...);
      unroll<quantities>([&](auto q) NUQI_INLINE_LAMBDA {
        lanes[q][i] = floats::add<sum, true>(lanes[q][i], values[q]);
      });
    });
  }
  NUQI_INLINE void addRestToLanes(int64_t x, int64_t count, const auto*... row) {
    for (int i = 0; i < vectors; ++i, x += 4) {
      const auto values = valuesOf(floats::loadFirst<__m128>(row + x, count - x)...);
      for (int q = 0; q < quantities; ++q) lanes[q][i] = lanes[q][i] + values[q];
    }
  }
  NUQI_INLINE void addRestToTotals(int64_t x, int64_t count, const auto*... row) {
    for (; x < count; x += order.channels) {
      const int64_t last = std::min<int64_t>(count - x, order.channels);
      const auto values = valuesOf(floats::loadFirst<__m128>(row + x, last)...);
      for (int q = 0; q < quantities; ++q) {
        totals[q] = floats::add<sum, order.rest == DoubleOrder::Fused>(totals[q], values[q]);
      }
    }
  }

  // L1 takes differences in single precision, L2 in double precision.
  static NUQI_INLINE std::array<__m256d, quantities> valuesOf(auto... elements) {
    if constexpr (measure == Measure::L2) {
      return Quantities::values(_mm256_cvtps_pd(elements)...);
    } else {
      const auto values = Quantities::values(elements...);
      std::array<__m256d, quantities> doubles;
      for (int q = 0; q < quantities; ++q) {
        doubles[q] = _mm256_cvtps_pd(floats::contribution<measure>(values[q]));
      }
      return doubles;
    }
  }

  // The lanes of each channel, combined.
  NUQI_INLINE __m256d foldedLanes(int q) const {
    std::array<double, order.lanes> values;
    std::memcpy(values.data(), &lanes[q], sizeof values);
    foldLanes<order.channels>(values, std::plus<double>());
    __m256d folded{};
    for (int c = 0; c < order.channels; ++c) folded[c] = values[c];
    return folded;
  }
};

template <typename Quantities, Measure measure, DoubleOrder order, Layout layout,
          typename... Images>
auto sumDoubles(const Region& region, const Images&... images) {
  constexpr int channels = elementsOf(layout);
  constexpr int quantities = std::tuple_size_v<decltype(Quantities::values((images, __m128{})...))>;

  DoubleSums<Quantities, measure, order, quantities> sums;
  for (int64_t y = 0; y < region.height; ++y) {
    sums.addRow(region.width * channels, images.row(y)...);
  }
  std::array<std::array<double, channels>, quantities> results;
  for (int q = 0; q < quantities; ++q) {
    const __m256d totals =
        order.isFoldedByRow ? sums.totals[q] : sums.totals[q] + sums.foldedLanes(q);
    std::memcpy(&results[q], &totals, sizeof results[q]);
    if (order.channels == 2) results[q][0] += totals[1];
  }
  return results;
}

}  // namespace nuqi
