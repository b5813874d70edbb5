// The eight sets of taps from which all derivative filters are built. Each filter is separable: one
// set of taps is applied across, along a row of pixels, and one down, along a column.
//
// Integer sums are exact in any order. For floats, the summation order is part of the result and
// must not change, so each set of taps defines its own:
//
//   sum          down, and across for half of the pixels
//   otherSum     across for the other half: the two alternate every eight pixels
//   end          across where taps extend beyond the region
//   smallSum     in small regions
//   lastSmallSum down the last column of small regions of odd width
//   mirroredSum  down, in the last row of small regions, if the border below is mirrored
//
// They take a pointer to the value under the middle tap, so the taps cover v[-reach] to v[reach].
#pragma once

#include "core/convert_loop.h"

namespace nuqi::taps {

// ---- Arithmetic on registers and on single floats -----------------------------------------------

template <typename V>
constexpr bool isInteger = !std::is_same_v<V, float> && !std::is_same_v<V, Register<float>>;

template <typename V>
NUQI_INLINE V negated(V a) {
  if constexpr (std::is_same_v<V, Register<float>>) return a ^ V::repeat(-0.0f);
  if constexpr (std::is_same_v<V, float>) return -a;
  return V{} - a;
}

template <int factor, typename V>
NUQI_INLINE V times(V a) {
  if constexpr (std::is_same_v<V, float>) {
    return factor * a;
  } else if constexpr (std::is_same_v<V, Register<float>>) {
    return toRegister(_mm256_set1_ps(factor) * a.floats());
  } else if constexpr (factor < 0) {
    return negated(times<-factor>(a));
  } else if constexpr (factor == 1) {
    return a;
  } else if constexpr (factor % 2 == 0) {
    return times<factor / 2>(a + a);
  } else {
    return times<factor - 1>(a) + a;
  }
}

// factor * a + b, with a single rounding for floats.
template <int factor, typename V>
NUQI_INLINE V fused(V a, V b) {
  if constexpr (std::is_same_v<V, float>) {
    return fma(static_cast<float>(factor), a, b);
  } else if constexpr (std::is_same_v<V, Register<float>>) {
    return fma(V::repeat(factor), a, b);
  } else {
    constexpr int size = factor < 0 ? -factor : factor;
    return factor < 0 ? b - times<size>(a) : times<size>(a) + b;
  }
}

// ---- Sets of taps -------------------------------------------------------------------------------

// Describes a pixel near an end of its row, whose taps extend beyond the region.
struct End {
  enum Beyond {  // what the taps find there
    Memory,
    Constant,
    Mirror,
    Replicate
  } beyond;
  bool isRight;
  int distance;  // pixels between it and the end

  // The offset of the neighbour further inside the region.
  int inner() const { return isRight ? -1 : 1; }
};

// The orders that a set of taps doesn't define itself.
template <typename Taps>
struct DefaultOrders {
  template <typename V>
  NUQI_INLINE static V otherSum(const V* v) {
    return Taps::sum(v);
  }
  template <typename V>
  NUQI_INLINE static V smallSum(const V* v) {
    return Taps::sum(v);
  }
  template <typename V>
  NUQI_INLINE static V lastSmallSum(const V* v) {
    return Taps::smallSum(v);
  }
  template <typename V>
  NUQI_INLINE static V mirroredSum(const V* v) {
    return Taps::smallSum(v);
  }
};

// 1 1 1
struct Box3 : DefaultOrders<Box3> {
  static constexpr int reach = 1, total = 3;
  template <typename V>
  NUQI_INLINE static V sum(const V* v) {
    return (v[-1] + v[0]) + v[1];
  }
  template <typename V>
  NUQI_INLINE static V otherSum(const V* v) {
    return (v[1] + v[0]) + v[-1];
  }
  static float end(const End& end, const float* v) {
    const float inner = v[end.inner()];
    if (end.beyond == End::Mirror) return fused<2>(inner, v[0]);
    if (end.beyond == End::Replicate) return fused<2>(v[0], inner);
    if (end.beyond == End::Memory) return sum(v);
    return end.isRight ? lastSmallSum(v) : otherSum(v);
  }
  template <typename V>
  NUQI_INLINE static V lastSmallSum(const V* v) {
    return (v[-1] + v[1]) + v[0];
  }
  template <typename V>
  NUQI_INLINE static V mirroredSum(const V* v) {
    return fused<2>(v[-1], v[0]);
  }
};

// 1 2 1
struct Binomial3 : DefaultOrders<Binomial3> {
  static constexpr int reach = 1, total = 4;
  template <typename V>
  NUQI_INLINE static V sum(const V* v) {
    return fused<2>(v[0], v[-1] + v[1]);
  }
  template <typename V>
  NUQI_INLINE static V otherSum(const V* v) {
    return fused<2>(v[0], v[1]) + v[-1];
  }
  static float end(const End& end, const float* v) {
    const float inner = v[end.inner()];
    if (end.beyond == End::Mirror) return times<2>(v[0] + inner);
    if (end.beyond == End::Replicate) return fused<3>(v[0], inner);
    if (end.beyond == End::Memory) return fused<2>(v[0], v[-1]) + v[1];
    return end.isRight ? sum(v) : otherSum(v);
  }
  template <typename V>
  NUQI_INLINE static V smallSum(const V* v) {
    return ((v[-1] + v[0]) + v[0]) + v[1];
  }
  template <typename V>
  NUQI_INLINE static V lastSmallSum(const V* v) {
    return ((v[-1] + v[1]) + v[0]) + v[0];
  }
};
// For second derivatives: the last column of small regions has no order of its own.
struct Binomial3OfSecond : Binomial3 {
  template <typename V>
  NUQI_INLINE static V lastSmallSum(const V* v) {
    return smallSum(v);
  }
};

// 3 10 3, or its negative
template <int sign>
struct Scharr3 : DefaultOrders<Scharr3<sign>> {
  static constexpr int reach = 1, total = 16 * sign;
  template <typename V>
  NUQI_INLINE static V sum(const V* v) {
    return fused<10 * sign>(v[0], times<3 * sign>(v[-1] + v[1]));
  }
  static float end(const End& end, const float* v) {
    const float inner = v[end.inner()];
    if (end.beyond == End::Replicate) {
      return end.isRight ? fused<3>(inner, times<13>(v[0])) : fused<13>(v[0], times<3>(inner));
    }
    return end.beyond == End::Mirror && !end.isRight ? sum(v) : smallSum(v);
  }
  template <typename V>
  NUQI_INLINE static V smallSum(const V* v) {
    return fused<3>(v[-1] + v[1], times<10>(v[0]));
  }
};

// 1 4 6 4 1
struct Binomial5 : DefaultOrders<Binomial5> {
  static constexpr int reach = 2, total = 16;
  template <typename V>
  NUQI_INLINE static V sum(const V* v) {
    if constexpr (isInteger<V>) {
      // This takes the fewest additions.
      const V inner = (v[-1] + v[0]) + v[1];
      return times<2>((inner + inner) + v[0]) + (v[-2] + v[2]);
    }
    return fused<4>(v[-1] + v[1], fused<6>(v[0], v[-2] + v[2]));
  }
  template <typename V>
  NUQI_INLINE static V otherSum(const V* v) {
    return fused<4>(v[-1] + v[1], v[2]) + fused<6>(v[0], v[-2]);
  }
  static float end(const End& end, const float* v) {
    const int in = end.inner();
    const bool isOuter = end.distance == 0;
    if (end.beyond == End::Replicate) {
      return isOuter ? fused<11>(v[0], fused<4>(v[in], v[2 * in]))
                     : fused<5>(v[-in], fused<6>(v[0], fused<4>(v[in], v[2 * in])));
    }
    if (end.beyond == End::Mirror && !isOuter) {
      return fused<4>(v[-1] + v[1], fused<7>(v[0], v[2 * in]));
    }
    if (end.beyond == End::Constant && isOuter) {
      if (!end.isRight) return fused<6>(v[0], fused<4>(v[1], fused<5>(v[-1], v[2])));
      const double others = double{times<5>(v[1])} + double{fused<4>(v[-1], v[-2])};
      return static_cast<float>(fma(double{v[0]}, 6.0, others));
    }
    return !isOuter && !end.isRight ? sum(v) : lastSmallSumOfSecond(v);
  }
  template <typename V>
  NUQI_INLINE static V smallSum(const V* v) {
    return fused<4>(v[-1] + v[1], fused<6>(v[0], v[-2])) + v[2];
  }
  template <typename V>
  NUQI_INLINE static V lastSmallSum(const V* v) {
    return sum(v);
  }
  template <typename V>
  NUQI_INLINE static V lastSmallSumOfSecond(const V* v) {
    return fused<6>(v[0], fused<4>(v[-1] + v[1], v[-2] + v[2]));
  }
  template <typename V>
  NUQI_INLINE static V mirroredSum(const V* v) {
    const V half = fused<4>(v[-1], v[-2]);
    return fused<6>(v[0], half) + half;
  }
};
// For second derivatives, whose orders differ in small regions.
struct Binomial5AcrossSecond : Binomial5 {
  template <typename V>
  NUQI_INLINE static V smallSum(const V* v) {
    return fused<4>(v[-1] + v[1], v[-2]) + fused<6>(v[0], v[2]);
  }
};
struct Binomial5DownSecond : Binomial5 {
  template <typename V>
  NUQI_INLINE static V smallSum(const V* v) {
    return fused<4>(v[-1] + v[1], fused<6>(v[0], v[-2]) + v[2]);
  }
  template <typename V>
  NUQI_INLINE static V lastSmallSum(const V* v) {
    return lastSmallSumOfSecond(v);
  }
};

// Whether the result is positive where pixel values fall or where they rise.
enum class Slope {
  Falling,
  Rising
};

template <Slope slope, typename V>
NUQI_INLINE V difference(V first, V last) {
  return slope == Slope::Falling ? first - last : last - first;
}

// 1 0 -1, or -1 0 1
template <Slope slope>
struct Slope3 : DefaultOrders<Slope3<slope>> {
  static constexpr int reach = 1, total = 0;
  template <typename V>
  NUQI_INLINE static V sum(const V* v) {
    return difference<slope>(v[-1], v[1]);
  }
  static float end(const End& end, const float* v) {
    return end.beyond == End::Mirror ? 0 : sum(v);
  }
  template <typename V>
  NUQI_INLINE static V mirroredSum(const V*) {
    return V{};
  }
};

// 1 2 0 -2 -1, or -1 -2 0 2 1
template <Slope slope>
struct Slope5 : DefaultOrders<Slope5<slope>> {
  static constexpr int reach = 2, total = 0;
  template <typename V>
  NUQI_INLINE static V sum(const V* v) {
    return fused<2>(difference<slope>(v[-1], v[1]), difference<slope>(v[-2], v[2]));
  }
  template <typename V>
  NUQI_INLINE static V otherSum(const V* v) {
    const V inner = difference<slope>(v[-1], v[1]);
    return slope == Slope::Falling ? fused<2>(inner, negated(v[2])) + v[-2]
                                   : fused<2>(inner, v[2]) - v[-2];
  }
  static float end(const End& end, const float* v) {
    constexpr int sign = slope == Slope::Falling ? 1 : -1;
    const bool isOuter = end.distance == 0;
    if (end.beyond == End::Mirror && isOuter) return 0;
    if (end.beyond == End::Replicate && !end.isRight) {
      return fused<3 * sign>(v[-1], fused<-2 * sign>(v[1], times<-sign>(v[2])));
    }
    if (end.beyond == End::Constant && !end.isRight && isOuter) {
      return slope == Slope::Falling ? fused<-2>(v[1], fused<3>(v[-1], -v[2]))
                                     : fused<-3>(v[-1], fused<2>(v[1], v[2]));
    }
    return sum(v);
  }
  template <typename V>
  NUQI_INLINE static V mirroredSum(const V*) {
    return V{};
  }
};

// 1 -2 1, or 1 0 -2 0 1
template <int distance>
struct Curve : DefaultOrders<Curve<distance>> {
  static constexpr int reach = distance, total = 0;
  template <typename V>
  NUQI_INLINE static V sum(const V* v) {
    return fused<-2>(v[0], v[-distance] + v[distance]);
  }
  template <typename V>
  NUQI_INLINE static V otherSum(const V* v) {
    return fused<-2>(v[0], v[distance]) + v[-distance];
  }
  static float end(const End& end, const float* v) {
    const float rise = v[end.inner() * distance] - v[0];
    const bool isOuter = end.distance == 0;
    if (end.beyond == End::Mirror) return isOuter ? times<2>(rise) : rise;
    if (end.beyond == End::Replicate && isOuter) return rise;
    if (end.beyond == End::Constant && end.isRight) return sum(v);
    return fused<-2>(v[0], v[-distance]) + v[distance];
  }
  template <typename V>
  NUQI_INLINE static V smallSum(const V* v) {
    return ((v[-distance] - v[0]) - v[0]) + v[distance];
  }
};

// ---- Rows of sums -------------------------------------------------------------------------------

enum class Order {
  Usual,
  Other,
  Small,
  LastSmall,
  Mirrored
};

// One of the sums above, as a type.
template <typename Taps, Order order = Order::Usual>
struct Sum {
  static constexpr int taps = 2 * Taps::reach + 1;

  template <typename V>
  NUQI_INLINE static V of(const V* v) {
    if constexpr (order == Order::Usual) return Taps::sum(v);
    if constexpr (order == Order::Other) return Taps::otherSum(v);
    if constexpr (order == Order::Small) return Taps::smallSum(v);
    if constexpr (order == Order::LastSmall) return Taps::lastSmallSum(v);
    if constexpr (order == Order::Mirrored) return Taps::mirroredSum(v);
  }
};

// Sums down: combines as many rows as there are taps into a row of sums. W is the type of the lanes
// in which they are computed.
template <typename W, typename Sum, typename T, typename S>
void sumRows(T* dst, int64_t width, const S* const* rows) {
  convertRows<W, Sum::taps>(dst, width, rows, [](const Register<W>* v) NUQI_INLINE_LAMBDA {
    const Register<W> sum = Sum::of(v + Sum::taps / 2);
    if constexpr (std::is_same_v<T, float> && std::is_integral_v<W>) {
      return toRegister(toFloats(sum));
    } else {
      return sum;
    }
  });
}

// Sums across: the same for neighbouring pixels of one row, which starts with the first tap of the
// first result.
template <typename W, typename Sum, typename T, typename S>
void sumNeighbours(T* dst, int64_t width, const S* row) {
  const S* const rows[] = {row, row + 1, row + 2, row + 3, row + 4};
  sumRows<W, Sum>(dst, width, rows);
}

}  // namespace nuqi::taps
