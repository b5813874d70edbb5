// The summation order of super-sampling, which decides the last bit of a result and is fixed.
#pragma once

#include "resize/axis.h"

namespace nuqi::resize {

// A ratio with formulas of its own. For all others, findRatio returns null.
struct Ratio;
const Ratio* findRatio(const Axis& columns, int channels);

// What the summation order depends on.
struct SuperTile {
  const Axis& columns;
  int64_t place, width;  // in the destination
  int channels;
  bool isByte, isSigned, isFloat;
  bool keepsHeight;
  float rowScale;  // destination rows per source row
  const Ratio* ratio = findRatio(columns, channels);

  float scale() const;
  // Whether sums follow a formula: many of those with up to four taps do, and one with eight. Some
  // ratios have a formula of their own. All other sums add their taps one after the other, or in
  // lanes if there are many.
  bool hasFormula() const;
  bool hasOwnFormula() const { return ratio != nullptr; }
  // Whether sums without a formula round each product before they add it.
  bool roundsProducts() const {
    return !isFloat && (channels == 1 || (channels == 3 && isSigned && !keepsHeight));
  }
};

// The position of a result in the periods of the ratio. A tile's whole periods are taken in groups;
// those left over have a summation order of their own.
struct Phase {
  int phase;
  int64_t period, periods;  // index and number of the whole periods
  bool isWhole() const { return period >= 0 && period < periods; }
  bool isInGroup(int size) const { return period < (periods & -size); }
  void advance(int phases) {
    if (++phase == phases) phase = 0, ++period;
  }
};

Phase phaseOf(const SuperTile& tile, int64_t column);

// All sums of up to four taps have the form
//
//   scale * fused(last, fused(factor * pair, start))
//
// where pair and start are sums of two taps, and fused(a, b) adds the product a to b with a single
// rounding. All other operations are rounded separately. Terms that a sum doesn't need have a
// weight of 0.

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

// The formula of a result with up to four taps, for a ratio with a formula of its own.
TapSum sumOf(const SuperTile& tile, const Phase& at, int channel, float scale);

// The order in which a result with eight taps assigns them to its lanes.
const int32_t* orderOfEight(const Phase& at);

}  // namespace nuqi::resize
