// In which order the taps of a result of super-sampling are added, written as in
//
//   fused(third * s2, s0 + s1)
//
// where s0, s1 and so on are the pixels of a period. fused(a, b) adds the product a to b with a
// single rounding; everything else is rounded on its own. These formulas are data: a sum of up to
// four taps comes down to
//
//   scale * fused(last, fused(factor * pair, start))
//
// where pair and start are sums of two taps. What a formula doesn't need weighs nothing.
#pragma once

namespace nuqi::resize {

// A pixel of the period and its weight.
struct Tap {
  float weight;
  int pixel;
};

struct TwoTaps {
  Tap first, fused;  // the product of the second is not rounded

  constexpr TwoTaps(Tap a, Tap b) : first(a), fused(b) {}
  constexpr TwoTaps(Tap a) : first(a), fused{0, a.pixel} {}
};

struct ScaledTaps {
  float factor;
  TwoTaps pair;
};

struct TapSum {
  TwoTaps start;
  ScaledTaps pair;
  Tap last;
  float scale = 1;

  constexpr TapSum(TwoTaps two, ScaledTaps added)
      : start(two), pair(added), last{0, two.first.pixel} {}
  constexpr TapSum(TwoTaps two) : TapSum(two, {0, two}) {}
  constexpr TapSum(ScaledTaps two) : TapSum(two.pair) { scale = two.factor; }
};

constexpr Tap operator*(float weight, Tap tap) {
  return {weight * tap.weight, tap.pixel};
}
constexpr ScaledTaps operator*(float factor, TwoTaps two) {
  return {factor, two};
}
constexpr TapSum operator*(float scale, TapSum sum) {
  sum.scale *= scale;
  return sum;
}

constexpr TwoTaps fused(Tap product, Tap tap) {
  return {tap, product};
}
constexpr TapSum fused(ScaledTaps product, TwoTaps two) {
  return {two, product};
}
constexpr TapSum fused(Tap product, TwoTaps two) {
  return {two, {product.weight, Tap{1, product.pixel}}};
}
constexpr TapSum fused(Tap product, TapSum sum) {
  sum.last = product;
  return sum;
}

// Of two taps, one is a whole pixel.
constexpr TwoTaps operator+(Tap a, Tap b) {
  return a.weight == 1 ? fused(a, b) : fused(b, a);
}
constexpr TapSum operator+(TwoTaps a, TwoTaps b) {
  return {a, {1, b}};
}

}  // namespace nuqi::resize
