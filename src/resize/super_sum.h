// In which order the taps of a result of super-sampling are added, which decides the last bit.
#pragma once

#include "resize/axis.h"

namespace nuqi::resize {

// What the order depends on.
struct SuperTile {
  const Axis& columns;
  int64_t place, width;  // in the destination
  int channels;
  bool isByte, isSigned, isFloat;
  bool keepsHeight;
  float rowScale;  // results for each source row

  float scale() const;
  // Many sums of up to four taps, and one of eight, have formulas. Some ratios have their own. The
  // others add their taps in turn, or in lanes if there are many.
  bool hasFormula() const;
  bool hasOwnFormula() const;
  // Whether those round products before they add them.
  bool roundsProducts() const {
    return !isFloat && (channels == 1 || (channels == 3 && isSigned && !keepsHeight));
  }
};

// Where a result stands. Whole periods of a tile are taken in groups, and those left over have an
// order of their own.
struct Phase {
  int phase;
  int64_t period, periods;  // among the whole ones
  bool isWhole() const { return period >= 0 && period < periods; }
  bool isInGroup(int size) const { return period < (periods & -size); }
  void advance(int units) {
    if (++phase == units) phase = 0, ++period;
  }
};

Phase phaseOf(const SuperTile& tile, int64_t column);

// Sums of up to four taps come down to
//
//   scale * fused(last, fused(factor * pair, start))
//
// where pair and start are sums of two taps, and fused(a, b) adds the product a to b with a single
// rounding. Everything else is rounded on its own. What a sum doesn't need weighs nothing.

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

// The formula of a result with up to four taps, of a ratio with a formula of its own.
TapSum sumOf(const SuperTile& tile, const Phase& at, int channel, float scale);

// The order in which a result of eight taps takes them into its lanes.
const int32_t* orderOfEight(const Phase& at);

}  // namespace nuqi::resize
