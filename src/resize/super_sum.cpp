#include "resize/super_sum.h"

#include <algorithm>

namespace nuqi::resize {
namespace {

// ---- Sums written as formulas, such as fused(third * s2, s0 + s1) ------------------------------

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

// One of two taps is a whole pixel. Its product is exact, so that fusing it doesn't change the sum.
constexpr TwoTaps operator+(Tap a, Tap b) {
  return a.weight == 1 ? fused(a, b) : fused(b, a);
}
constexpr TapSum operator+(TwoTaps a, TwoTaps b) {
  return {a, {1, b}};
}

// The pixels of a period.
constexpr Tap s0 = {1, 0}, s1 = {1, 1}, s2 = {1, 2}, s3 = {1, 3}, s4 = {1, 4}, s5 = {1, 5},
              s6 = {1, 6}, s7 = {1, 7}, s8 = {1, 8}, s9 = {1, 9};

// Slightly below the nearest floats, which the tables have.
constexpr float third = 0.3333333f, twoThirds = 0.6666666f;

bool isRatio(const Axis& axis, int32_t src, int32_t dst) {
  return axis.srcPeriod == src && axis.dstPeriod == dst;
}

// A sum with the weights of the tables: for results without a formula, and in periods that the tile
// cuts.
TapSum tableSum(const SuperTile& tile, int phase, float scale) {
  const int taps = tile.columns.taps;
  const auto tap = [&](int k) {
    const int entry = phase * taps + k;
    return Tap{tile.columns.weights[entry], tile.columns.index[entry]};
  };
  if (taps == 2) return scale * fused(tap(0), tap(1));
  if (taps == 3) {
    if (tile.channels > 1) return scale * fused(tap(2), fused(tap(0), tap(1)));
    return fused(scale * fused(tap(1), tap(2)), scale * tap(0));
  }
  const TwoTaps start = tile.channels == 1 ? fused(tap(3), tap(2)) : fused(tap(2), tap(3));
  return scale * fused(tap(1), fused(tap(0), start));
}

// ---- The formulas of each ratio ----------------------------------------------------------------

// One function for each ratio, with a formula for every result of a period. The variants are
// mathematically equal, but round differently: they depend on the type and the layout, and on
// whether a period belongs to a group or is left over.
struct Formulas {
  const SuperTile& tile;
  const Phase& at;
  int channel;
  float scale;

  bool isC1() const { return tile.channels == 1; }
  bool isC3() const { return tile.channels == 3; }
  bool isC4() const { return tile.channels == 4; }
  bool isInPair() const { return at.isInGroup(2); }
  bool isInFour() const { return at.isInGroup(4); }

  TapSum choose(auto... sums) const {
    const TapSum all[] = {TapSum(sums)...};
    return scale * all[at.phase];
  }
  TapSum useTable() const { return tableSum(tile, at.phase, scale); }

  TapSum threeToOne() const { return choose((s0 + s1) + s2); }
  TapSum fourToOne() const {
    if (isC4() && tile.isByte && isInFour()) return choose((s0 + s2) + (s1 + s3));
    if (isC1() ? isInFour() : isInPair()) return choose((s0 + s1) + (s2 + s3));
    return choose(fused(s3, (s0 + s1) + s2));
  }
  TapSum fourToThree() const {
    if (isC3() || (isC1() && isInFour())) {
      return choose(s0 + third * s1, fused(twoThirds * s1, twoThirds * s2), fused(third * s2, s3));
    }
    return choose(fused(third * s1, s0), twoThirds * (s1 + s2), fused(third * s2, s3));
  }
  TapSum fiveToTwo() const {
    constexpr Tap half = 0.5f * s2;
    if (isC3() && at.isWhole() && at.phase == 1) {
      // The first channel has an order of its own. All channels must have their taps at the same
      // positions, hence the terms with a weight of 0.
      return scale * (channel == 0 ? fused(s4, s3) + fused(0 * s3, half)
                                   : fused(s4, 0 * s3) + fused(s3, half));
    }
    if (!at.isWhole() || isC3()) return choose((s0 + s1) + half, (half + s3) + s4);
    if (isC1() && isInPair()) return choose((s0 + s1) + half, (s3 + s4) + half);
    return choose((half + s1) + s0, (half + s4) + s3);
  }
  TapSum fiveToThree() const {
    if (isC4()) {
      return choose(s0 + (1 - third) * s1, fused(third * (s1 + s3), s2), (1 - third) * s3 + s4);
    }
    const TapSum nested = fused(third * s3, fused(third * s1, s2));
    const TapSum paired = fused(third * (s1 + s3), s2);
    const TwoTaps last = fused(twoThirds * s3, s4);
    if (isC3()) return choose(s0 + twoThirds * s1, nested, last);
    if (tile.isByte && isInPair()) return choose(s0 + twoThirds * s1, paired, last);
    return choose(fused(twoThirds * s1, s0), isInPair() ? nested : paired, last);
  }
  TapSum fiveToFour() const {
    if (at.phase != 2 || isC3() || (isC1() && isInPair())) return useTable();
    return scale * TapSum(fused(0.75f * s3, 0.5f * s2));
  }
  TapSum sixToFive() const {
    if (isC3() || (isC1() && (isInPair() || at.phase % 2 == 1))) return useTable();
    return choose(fused(0.2f * s1, s0), 0.4f * fused(2 * s1, s2), 0.6f * (s2 + s3),
                  0.4f * fused(2 * s4, s3), fused(0.2f * s4, s5));
  }
  TapSum sevenToTwo() const {
    constexpr Tap half = 0.5f * s3;
    if (!at.isWhole() || isC4()) return choose((half + s0) + (s1 + s2), (half + s4) + (s5 + s6));
    if (isInPair()) return choose((s0 + s1) + (half + s2), (s4 + s5) + (half + s6));
    return choose((half + s0) + (s1 + s2), (half + s6) + (s4 + s5));
  }
  TapSum sevenToThree() const {
    if (isC4()) {
      return choose(fused(third * s2, s1) + s0, fused((1 - third) * (s2 + s4), s3),
                    fused(third * s4, s6) + s5);
    }
    if (isC3() || isInPair()) {
      return choose(fused(third * s2, s0 + s1), fused(twoThirds * s4, fused(twoThirds * s2, s3)),
                    fused(third * s4, s5) + s6);
    }
    return choose(
        fused(third * s2, s0) + s1, fused(twoThirds * (s2 + s4), s3), fused(third * s4, s6) + s5);
  }
  TapSum eightToThree() const {
    if (isC4()) {
      return choose(fused(twoThirds * s2, s1) + s0, fused((1 - twoThirds) * (s2 + s5), s3 + s4),
                    fused(twoThirds * s5, s7) + s6);
    }
    if (isInPair() && at.period % 2 == 1) {
      return choose(fused(twoThirds * s2, s0) + s1, (third * s2 + s3) + (third * s5 + s4),
                    (twoThirds * s5 + s6) + s7);
    }
    return choose(fused(twoThirds * s2, s0) + s1,
                  isInPair() ? fused(third * s5, s3) + fused(third * s2, s4)
                             : fused(third * (s2 + s5), s3 + s4),
                  fused(twoThirds * s5, s6) + s7);
  }
  TapSum nineToFour() const {
    constexpr float quarter = 0.25f, half = 0.5f, threeQuarters = 0.75f;
    if (isC4()) {
      return choose(fused(quarter * s2, s1) + s0, fused(threeQuarters * s2, fused(half * s4, s3)),
                    fused(threeQuarters * s6, fused(half * s4, s5)), fused(quarter * s6, s8) + s7);
    }
    if (isInPair()) {
      return choose(fused(quarter * s2, s0 + s1), fused(half * s4, fused(threeQuarters * s2, s3)),
                    fused(threeQuarters * s6, fused(half * s4, s5)), fused(quarter * s6, s7) + s8);
    }
    return choose(fused(quarter * s2, s0) + s1, fused(half * s4, fused(threeQuarters * s2, s3)),
                  fused(half * s4, fused(threeQuarters * s6, s5)), fused(quarter * s6, s8) + s7);
  }
  TapSum nineToEight() const {
    if (!isC4()) return useTable();
    return choose(fused(0.125f * s1, s0), 0.25f * fused(3.5f * s1, s2), 0.375f * fused(2 * s2, s3),
                  0.5f * fused(1.25f * s3, s4), 0.5f * fused(1.25f * s5, s4),
                  0.375f * fused(2 * s6, s5), 0.25f * fused(3.5f * s7, s6), fused(0.125f * s7, s8));
  }
  TapSum tenToSeven() const {
    constexpr float one = 1.0f / 7, two = 2.0f / 7, three = 3.0f / 7, four = 4.0f / 7,
                    five = 5.0f / 7, six = 6.0f / 7;
    if (isC4()) {
      return choose(
          fused(three * s1, s0), fused(-three * s1, fused(six * s2, s1)),
          fused((1 - six) * s2, fused(two * s4, s3)), fused(-two * s5, s5) + fused(-two * s4, s4),
          fused((1 - six) * s7, fused(two * s5, s6)), fused(-three * s8, fused(six * s7, s8)),
          fused(three * s8, s9));
    }
    return choose(fused(three * s1, s0), fused(six * s2, four * s1), fused(one * s2, two * s4) + s3,
                  fused(five * s5, five * s4), fused(two * s5, one * s7) + s6,
                  fused(four * s8, six * s7), three * s8 + s9);
  }
};

}  // namespace

struct Ratio {
  int32_t src, dst;
  TapSum (Formulas::*formula)() const;
  bool isForC3 = true;  // whether images with three channels use the formula, too
};

const Ratio* findRatio(const Axis& columns, int channels) {
  static constexpr Ratio ratios[] = {
      {3, 1, &Formulas::threeToOne},        {4, 1, &Formulas::fourToOne},
      {4, 3, &Formulas::fourToThree},       {5, 2, &Formulas::fiveToTwo},
      {5, 3, &Formulas::fiveToThree},       {5, 4, &Formulas::fiveToFour},
      {6, 5, &Formulas::sixToFive},         {7, 2, &Formulas::sevenToTwo, false},
      {7, 3, &Formulas::sevenToThree},      {8, 3, &Formulas::eightToThree, false},
      {9, 4, &Formulas::nineToFour, false}, {9, 8, &Formulas::nineToEight},
      {10, 7, &Formulas::tenToSeven, false}};
  for (const Ratio& ratio : ratios) {
    const bool isForTile = channels != 3 || ratio.isForC3;
    if (isForTile && isRatio(columns, ratio.src, ratio.dst)) return &ratio;
  }
  return nullptr;
}

Phase phaseOf(const SuperTile& tile, int64_t column) {
  const int64_t phases = tile.columns.dstPeriod, result = tile.place + column;
  const int64_t first = (tile.place + phases - 1) / phases;
  return {static_cast<int>(result % phases), result / phases - first,
          std::max<int64_t>((tile.place + tile.width) / phases - first, 0)};
}

// The ratio 3:1 is rounded in a way of its own.
float SuperTile::scale() const {
  if (isRatio(columns, 3, 1) && channels != 3) return rowScale / 3;
  return static_cast<float>(columns.dstPeriod) / static_cast<float>(columns.srcPeriod) * rowScale;
}

bool SuperTile::hasFormula() const {
  if (isFloat || channels == 2 || keepsHeight) return false;
  return hasOwnFormula() || (channels == 1 && (columns.taps <= 4 || isRatio(columns, 8, 1)));
}

TapSum sumOf(const SuperTile& tile, const Phase& at, int channel, float scale) {
  // In periods that the tile cuts, only ratios with two results per period have formulas.
  if (!tile.hasOwnFormula() || (!at.isWhole() && tile.ratio->dst != 2)) {
    return tableSum(tile, at.phase, scale);
  }
  return (Formulas{tile, at, channel, scale}.*tile.ratio->formula)();
}

const int32_t* orderOfEight(const Phase& at) {
  static constexpr int32_t orders[3][8] = {
      {0, 1, 2, 3, 4, 5, 6, 7}, {0, 1, 4, 5, 2, 3, 6, 7}, {0, 4, 2, 6, 1, 5, 3, 7}};
  return orders[!at.isInGroup(2) ? 2 : at.isInGroup(4) && at.period % 4 < 2 ? 0 : 1];
}

}  // namespace nuqi::resize
