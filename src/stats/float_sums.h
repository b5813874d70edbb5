// Sums and norms of floats. Their last bit depends on the order in which elements are added up, and
// that order is fixed: each place in a row goes to the same lane, wherever the row lies in memory.
// The orders are data; one loop follows them in single precision, one in double precision.
#pragma once

#include <functional>

#include "stats/fold.h"

namespace nuqi {

// What is taken of the elements of a channel. L2 is the sum of squares here.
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

// The second where the first isn't larger: where they are equal, or one is a NaN.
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

// The first elements, at most 24, and 0 behind them. None, if the count is negative.
constexpr auto firstElements = [] {
  std::array<int32_t, 48> masks{};
  for (int i = 0; i < 24; ++i) masks[i] = -1;
  return masks;
}();
template <typename V>
NUQI_INLINE V loadFirst(const float* elements, int64_t count) {
  const int32_t* const masks = firstElements.data() + 24 - count;
  if constexpr (sizeof(V) == 16) {
    return _mm_maskload_ps(elements, load<__m128i>(reinterpret_cast<const float*>(masks)));
  } else {
    return _mm256_maskload_ps(elements, load<__m256i>(reinterpret_cast<const float*>(masks)));
  }
}

// What a value adds to a sum.
template <Measure measure, typename V>
NUQI_INLINE V power(V value) {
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
    return lane + power<measure>(value);
  }
}

}  // namespace floats

// The order in single precision: how a row is taken in steps of one to three vectors.
struct FloatOrder {
  enum Step {
    Single,  // one vector at a time
    Joined,  // two, added to each other first
    Apart,   // two with lanes of their own; what remains of a row goes to the first
    Triple   // three, which are whole pixels of three channels
  } step;
  bool isFused = false;  // squares in whole steps; in the remainder of a row they always are
  int lanes = 8;         // of a vector

  constexpr int vectorsInStep() const { return step == Single ? 1 : step == Triple ? 3 : 2; }
  constexpr int sums() const { return step == Joined ? 1 : vectorsInStep(); }
};

// For each quantity of Of::values the sum, or the largest magnitude, in each channel.
template <typename Of, Measure measure, FloatOrder order, Layout layout, typename... Images>
auto sumFloats(const Region& region, const Images&... images) {
  using V = std::conditional_t<order.lanes == 4, __m128, __m256>;
  constexpr int channels = elementsOf(layout), step = order.vectorsInStep() * order.lanes;
  constexpr int quantities = std::tuple_size_v<decltype(Of::values((images, V{})...))>;

  std::array<std::array<V, order.sums()>, quantities> lanes{};
  const auto addTo = [&]<bool isFused>(int sum, std::bool_constant<isFused>,
                                       const auto& values) NUQI_INLINE_LAMBDA {
    for (int q = 0; q < quantities; ++q) {
      lanes[q][sum] = floats::add<measure, isFused>(lanes[q][sum], values[q]);
    }
  };
  const int64_t count = region.width * channels;
  const auto addRow = [&](auto... rows) NUQI_INLINE_LAMBDA {
    const auto valuesAt = [&](int64_t x) NUQI_INLINE_LAMBDA {
      return Of::values(floats::load<V>(rows + x)...);
    };
    int64_t x = 0;
    for (; x + step <= count; x += step) {
      if constexpr (order.step == FloatOrder::Joined) {
        const auto first = valuesAt(x), second = valuesAt(x + order.lanes);
        for (int q = 0; q < quantities; ++q) {
          lanes[q][0] =
              floats::add<measure, true>(floats::power<measure>(first[q]), second[q]) + lanes[q][0];
        }
      } else {
        for (int i = 0; i < order.sums(); ++i) {
          addTo(i, std::bool_constant<order.isFused>(), valuesAt(x + i * order.lanes));
        }
      }
    }
    // The last pixels of a triple step reach all its lanes, with zeros, which replace a NaN.
    const int64_t end = x == count ? x : order.step == FloatOrder::Triple ? x + step : count;
    for (int i = 0; x < end; ++i, x += order.lanes) {
      addTo(order.step == FloatOrder::Triple ? i : 0, std::true_type(),
            Of::values(floats::loadFirst<V>(rows + x, count - x)...));
    }
  };
  for (int64_t y = 0; y < region.height; ++y) addRow(images.row(y)...);

  std::array<std::array<double, channels>, quantities> results;
  for (int q = 0; q < quantities; ++q) {
    std::array<float, order.sums() * order.lanes> values;
    std::memcpy(values.data(), &lanes[q], sizeof values);
    if constexpr (measure == Measure::Inf) {
      // Alone, a single channel counts lanes that end on a NaN as 0.
      if (channels == 1 && quantities == 1) {
        for (float& value : values) value = floats::larger(value, 0);
      }
      foldLanes<channels>(values, [](float a, float b) { return floats::larger(a, b); });
    } else {
      foldLanes<channels>(values, std::plus<float>());
    }
    std::copy_n(values.begin(), channels, results[q].begin());
  }
  return results;
}

// The order in double precision. The elements of a row go to the lanes in turn.
struct DoubleOrder {
  int channels = 0;  // a pair of columns can take the part of two
  int lanes = 0;
  int turns = 1;               // as many follow each other, or none
  bool isFoldedByRow = false;  // lanes begin with the totals and end in them, row by row
  // Where the elements go that fill no whole turn: to the total of their channel, or to lanes too.
  enum Rest {
    Fused,
    Rounded,  // squares are rounded before they are added
    InLanes
  } rest = Fused;
};

template <typename Of, Measure measure, DoubleOrder order, Layout layout, typename... Images>
auto sumDoubles(const Region& region, const Images&... images) {
  // The magnitude of a difference is taken of a float, its square of a double.
  const auto valuesOf = [](auto... elements) NUQI_INLINE_LAMBDA {
    if constexpr (measure == Measure::L2) {
      return Of::values(_mm256_cvtps_pd(elements)...);
    } else {
      const auto values = Of::values(elements...);
      std::array<__m256d, std::tuple_size_v<decltype(Of::values(elements...))>> doubles;
      for (size_t q = 0; q < values.size(); ++q) {
        doubles[q] = _mm256_cvtps_pd(floats::power<measure>(values[q]));
      }
      return doubles;
    }
  };
  constexpr Measure sum = measure == Measure::L2 ? Measure::L2 : Measure::Sum;
  constexpr int vectors = order.lanes / 4;
  constexpr int quantities = std::tuple_size_v<decltype(valuesOf((images, __m128{})...))>;

  std::array<std::array<__m256d, vectors>, quantities> lanes{};
  std::array<__m256d, quantities> totals{};  // one lane for each channel
  const auto foldedLanes = [&](int q) {
    std::array<double, order.lanes> values;
    std::memcpy(values.data(), &lanes[q], sizeof values);
    foldLanes<order.channels>(values, std::plus<double>());
    std::array<double, 4> folded{};
    std::copy_n(values.begin(), order.channels, folded.begin());
    return _mm256_loadu_pd(folded.data());
  };
  const int64_t count = region.width * elementsOf(layout);
  const int64_t inTurns = count - count % (order.lanes * order.turns);
  const auto addRow = [&](auto... rows) NUQI_INLINE_LAMBDA {
    if (order.isFoldedByRow) {
      for (int q = 0; q < quantities; ++q) lanes[q] = {totals[q]};
    }
    int64_t x = 0;
    for (; x < inTurns; x += order.lanes) {
      unroll<vectors>([&](auto i) NUQI_INLINE_LAMBDA {
        const auto values = valuesOf(floats::load<__m128>(rows + x + 4 * i)...);
        unroll<quantities>([&](auto q) NUQI_INLINE_LAMBDA {
          lanes[q][i] = floats::add<sum, true>(lanes[q][i], values[q]);
        });
      });
    }
    if (order.isFoldedByRow) {
      for (int q = 0; q < quantities; ++q) totals[q] = foldedLanes(q);
    }
    if (order.rest == DoubleOrder::InLanes) {
      for (int i = 0; i < vectors; ++i, x += 4) {
        const auto values = valuesOf(floats::loadFirst<__m128>(rows + x, count - x)...);
        for (int q = 0; q < quantities; ++q) lanes[q][i] = lanes[q][i] + values[q];
      }
    }
    for (; x < count; x += order.channels) {
      const int64_t last = std::min<int64_t>(count - x, order.channels);
      const auto values = valuesOf(floats::loadFirst<__m128>(rows + x, last)...);
      for (int q = 0; q < quantities; ++q) {
        totals[q] = floats::add<sum, order.rest == DoubleOrder::Fused>(totals[q], values[q]);
      }
    }
  };
  for (int64_t y = 0; y < region.height; ++y) addRow(images.row(y)...);

  std::array<std::array<double, elementsOf(layout)>, quantities> results;
  for (int q = 0; q < quantities; ++q) {
    if (!order.isFoldedByRow) totals[q] = totals[q] + foldedLanes(q);
    std::memcpy(&results[q], &totals[q], sizeof results[q]);
    if (order.channels == 2) results[q][0] += totals[q][1];
  }
  return results;
}

}  // namespace nuqi
