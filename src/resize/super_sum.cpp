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

constexpr int64_t ratio(int64_t src, int64_t dst) {
  return 16 * src + dst;
}
int64_t ratioOf(const Axis& axis) {
  return ratio(axis.srcPeriod, axis.dstPeriod);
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

}  // namespace

Phase phaseOf(const SuperTile& tile, int64_t column) {
  const int64_t phases = tile.columns.dstPeriod, result = tile.place + column;
  const int64_t first = (tile.place + phases - 1) / phases;
  return {static_cast<int>(result % phases), result / phases - first,
          std::max<int64_t>((tile.place + tile.width) / phases - first, 0)};
}

// The ratio 3:1 is rounded in a way of its own.
float SuperTile::scale() const {
  if (ratioOf(columns) == ratio(3, 1) && channels != 3) return rowScale / 3;
  return static_cast<float>(columns.dstPeriod) / static_cast<float>(columns.srcPeriod) * rowScale;
}

bool SuperTile::hasFormula() const {
  if (isFloat || channels == 2 || keepsHeight) return false;
  return hasOwnFormula() ||
         (channels == 1 && (columns.taps <= 4 || ratioOf(columns) == ratio(8, 1)));
}

// The ratios with a case in sumOf. The last four have no formula for three channels.
bool SuperTile::hasOwnFormula() const {
  switch (ratioOf(columns)) {
    case ratio(4, 3):
    case ratio(5, 4):
    case ratio(6, 5):
    case ratio(9, 8):
    case ratio(3, 1):
    case ratio(5, 2):
    case ratio(5, 3):
    case ratio(7, 3):
    case ratio(4, 1):
      return true;
    case ratio(9, 4):
    case ratio(10, 7):
    case ratio(7, 2):
    case ratio(8, 3):
      return channels != 3;
    default:
      return false;
  }
}

// Each ratio has one formula for every result of a period. The variants are mathematically equal,
// but round differently: they depend on the type and the layout, and on whether a period belongs
// to a group or is left over.
TapSum sumOf(const SuperTile& tile, const Phase& at, int channel, float scale) {
  const bool isWhole = at.isWhole(), isSingle = tile.channels == 1, isByte = tile.isByte;
  const bool isC3 = tile.channels == 3, isC4 = tile.channels == 4;
  const bool isInPair = at.isInGroup(2);
  const auto choose = [&](auto... sums) {
    const TapSum all[] = {TapSum(sums)...};
    return scale * all[at.phase];
  };
  // In periods that the tile cuts, only two of these ratios have formulas. The others use the
  // tables.
  const int64_t reduction = ratioOf(tile.columns);
  if (!isWhole && reduction != ratio(5, 2) && reduction != ratio(7, 2)) {
    return tableSum(tile, at.phase, scale);
  }
  switch (reduction) {
    case ratio(5, 2): {
      const Tap half = 0.5f * s2;
      if (isC3 && isWhole && at.phase == 1) {
        // The first channel has an order of its own. All channels must have their taps at the same
        // positions, hence the terms with a weight of 0.
        return scale * (channel == 0 ? fused(s4, s3) + fused(0 * s3, half)
                                     : fused(s4, 0 * s3) + fused(s3, half));
      }
      if (!isWhole || isC3) return choose((s0 + s1) + half, (half + s3) + s4);
      if (isSingle && isInPair) return choose((s0 + s1) + half, (s3 + s4) + half);
      return choose((half + s1) + s0, (half + s4) + s3);
    }
    case ratio(7, 2): {
      const Tap half = 0.5f * s3;
      if (!isWhole || isC4) return choose((half + s0) + (s1 + s2), (half + s4) + (s5 + s6));
      if (isInPair) return choose((s0 + s1) + (half + s2), (s4 + s5) + (half + s6));
      return choose((half + s0) + (s1 + s2), (half + s6) + (s4 + s5));
    }
    case ratio(4, 3):
      if (isC3 || (isSingle && at.isInGroup(4))) {
        return choose(
            s0 + third * s1, fused(twoThirds * s1, twoThirds * s2), fused(third * s2, s3));
      }
      return choose(fused(third * s1, s0), twoThirds * (s1 + s2), fused(third * s2, s3));
    case ratio(5, 4):
      if (at.phase != 2 || isC3 || (isSingle && isInPair)) break;
      return scale * TapSum(fused(0.75f * s3, 0.5f * s2));
    case ratio(6, 5):
      if (isC3 || (isSingle && (isInPair || at.phase % 2 == 1))) break;
      return choose(fused(0.2f * s1, s0), 0.4f * fused(2 * s1, s2), 0.6f * (s2 + s3),
                    0.4f * fused(2 * s4, s3), fused(0.2f * s4, s5));
    case ratio(9, 8):
      if (!isC4) break;
      return choose(
          fused(0.125f * s1, s0), 0.25f * fused(3.5f * s1, s2), 0.375f * fused(2 * s2, s3),
          0.5f * fused(1.25f * s3, s4), 0.5f * fused(1.25f * s5, s4), 0.375f * fused(2 * s6, s5),
          0.25f * fused(3.5f * s7, s6), fused(0.125f * s7, s8));
    case ratio(3, 1):
      return choose((s0 + s1) + s2);
    case ratio(5, 3): {
      if (isC4) {
        return choose(s0 + (1 - third) * s1, fused(third * (s1 + s3), s2), (1 - third) * s3 + s4);
      }
      const TapSum nested = fused(third * s3, fused(third * s1, s2));
      const TapSum paired = fused(third * (s1 + s3), s2);
      const TwoTaps last = fused(twoThirds * s3, s4);
      if (isC3) return choose(s0 + twoThirds * s1, nested, last);
      if (isByte && isInPair) return choose(s0 + twoThirds * s1, paired, last);
      return choose(fused(twoThirds * s1, s0), isInPair ? nested : paired, last);
    }
    case ratio(7, 3):
      if (isC4) {
        return choose(fused(third * s2, s1) + s0, fused((1 - third) * (s2 + s4), s3),
                      fused(third * s4, s6) + s5);
      }
      if (isC3 || isInPair) {
        return choose(fused(third * s2, s0 + s1), fused(twoThirds * s4, fused(twoThirds * s2, s3)),
                      fused(third * s4, s5) + s6);
      }
      return choose(
          fused(third * s2, s0) + s1, fused(twoThirds * (s2 + s4), s3), fused(third * s4, s6) + s5);
    case ratio(9, 4): {
      const float quarter = 0.25f, half = 0.5f, threeQuarters = 0.75f;
      if (isC4) {
        return choose(
            fused(quarter * s2, s1) + s0, fused(threeQuarters * s2, fused(half * s4, s3)),
            fused(threeQuarters * s6, fused(half * s4, s5)), fused(quarter * s6, s8) + s7);
      }
      if (isInPair) {
        return choose(
            fused(quarter * s2, s0 + s1), fused(half * s4, fused(threeQuarters * s2, s3)),
            fused(threeQuarters * s6, fused(half * s4, s5)), fused(quarter * s6, s7) + s8);
      }
      return choose(fused(quarter * s2, s0) + s1, fused(half * s4, fused(threeQuarters * s2, s3)),
                    fused(half * s4, fused(threeQuarters * s6, s5)), fused(quarter * s6, s8) + s7);
    }
    case ratio(10, 7): {
      constexpr float one = 1.0f / 7, two = 2.0f / 7, three = 3.0f / 7, four = 4.0f / 7,
                      five = 5.0f / 7, six = 6.0f / 7;
      if (isC4) {
        return choose(
            fused(three * s1, s0), fused(-three * s1, fused(six * s2, s1)),
            fused((1 - six) * s2, fused(two * s4, s3)), fused(-two * s5, s5) + fused(-two * s4, s4),
            fused((1 - six) * s7, fused(two * s5, s6)), fused(-three * s8, fused(six * s7, s8)),
            fused(three * s8, s9));
      }
      return choose(fused(three * s1, s0), fused(six * s2, four * s1),
                    fused(one * s2, two * s4) + s3, fused(five * s5, five * s4),
                    fused(two * s5, one * s7) + s6, fused(four * s8, six * s7), three * s8 + s9);
    }
    case ratio(4, 1): {
      const bool isInFour = at.isInGroup(4);
      if (isC4 && isByte && isInFour) return choose((s0 + s2) + (s1 + s3));
      if (isSingle ? isInFour : isInPair) return choose((s0 + s1) + (s2 + s3));
      return choose(fused(s3, (s0 + s1) + s2));
    }
    case ratio(8, 3):
      if (isC4) {
        return choose(fused(twoThirds * s2, s1) + s0, fused((1 - twoThirds) * (s2 + s5), s3 + s4),
                      fused(twoThirds * s5, s7) + s6);
      }
      if (isInPair && at.period % 2 == 1) {
        return choose(fused(twoThirds * s2, s0) + s1, (third * s2 + s3) + (third * s5 + s4),
                      (twoThirds * s5 + s6) + s7);
      }
      return choose(fused(twoThirds * s2, s0) + s1,
                    isInPair ? fused(third * s5, s3) + fused(third * s2, s4)
                             : fused(third * (s2 + s5), s3 + s4),
                    fused(twoThirds * s5, s6) + s7);
  }
  return tableSum(tile, at.phase, scale);
}

const int32_t* orderOfEight(const Phase& at) {
  static constexpr int32_t orders[3][8] = {
      {0, 1, 2, 3, 4, 5, 6, 7}, {0, 1, 4, 5, 2, 3, 6, 7}, {0, 4, 2, 6, 1, 5, 3, 7}};
  return orders[!at.isInGroup(2) ? 2 : at.isInGroup(4) && at.period % 4 < 2 ? 0 : 1];
}

}  // namespace nuqi::resize
