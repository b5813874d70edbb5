// The fixed summation orders of single-channel floats along a row, for each mask width.
#pragma once

#include "core/order_text.h"
#include "filter/box_floats.h"

namespace nuqi::box {

// An entry of the table below. The first one that fits is used: {9, Two, Kept, ...} applies under
// masks 9 pixels wide, to a remainder of two columns, in rows whose sums are kept.
struct TableOrder {
  int mask;  // the mask's width; for WidePixels, 16 + width % 8
  int groups;
  int phases;
  Orders text;
};

// Digits are pixels under the mask, from a width of 9 on the last eight of them. "p" is the partial
// sum of the pixels before those, which has a summation order of its own (Before); under masks 7
// pixels wide it is the sum of the first four. "s" is the running sum of the rows above, which is
// added last where the text lacks it. In the Before orders, digits are the pixels before the last
// eight, and "s" is the sum of the blocks of eight pixels that come before these.
constexpr TableOrder table[] = {
    {3, Vector, Kept, "(1+2)+0"},
    {3, Vector, Closing | Last, "((1+2)+s)+0"},
    {3, Anywhere, Always, "(0+1)+2"},

    {5, Vector, Kept, "0+((1+3)+(2+4))"},
    {5, Vector, Closing | Last, "0+(s+((1+3)+(2+4)))"},
    {5, Vectors, Always, "(0+1)+(3+(2+4))"},
    {5, Four, Kept, "0+((1+4)+(2+3))"},
    {5, Four, Closing | Last, "0+(3+((1+s)+(2+4)))"},
    {5, Four | Two, Always, "(0+1)+(4+(2+3))"},
    {5, One, Always, "4+((0+1)+(2+3))"},

    {7, Vectors, Kept, "(2+(3+4))+((0+1)+(5+6))"},
    {7, Vectors, Accumulated, "(2+(3+4))+((5+6)+(s+(0+1)))"},
    {7, Vector, Last, "0+((2+(3+4))+((1+s)+(5+6)))"},
    {7, Vectors, Always, "((1+s)+(0+5))+((2+4)+(3+6))"},
    {7, Four, Kept, "(4+(5+6))+p"},
    {7, Four, Last, "0+((6+(3+5))+((2+s)+(1+4)))"},
    {7, Four, Always, "(s+(4+(5+6)))+p"},
    {7, Two, Kept, "(5+6)+(4+p)"},
    {7, Two, Last, "0+((5+(3+6))+((2+s)+(1+4)))"},
    {7, Two, Always, "(5+(6+s))+(4+p)"},
    {7, One, Last, "(2+(0+1))+((3+4)+(5+6))"},
    {7, One, Always, "(6+(4+5))+p"},

    {9, Before, Always, "0"},
    {9, Vectors, Kept, "p+(((0+4)+(5+6))+((1+3)+(2+7)))"},
    {9, Vectors, Accumulated, "((1+3)+(2+7))+((5+6)+(4+(p+0)))"},
    {9, Vectors, Always, "p+(1+(((0+s)+(4+5))+((2+3)+(6+7))))"},
    {9, Four, Always, "p+(((0+4)+(5+7))+((1+3)+(2+6)))"},
    {9, Two, Kept, "(p+3)+((2+(0+1))+((4+7)+(5+6)))"},
    {9, Two, Always, "((4+s)+(6+(3+7)))+((1+2)+(5+(p+0)))"},
    {9, One, Always, "(4+(3+7))+(6+(5+((p+0)+(1+2))))"},

    {11, Before, Always, "(0+1)+2"},
    {11, Vectors, Always, "((((p+1)+0)+4)+(2+3))+((5+6)+7)"},
    {11, Four, Kept, "p+((((0+1)+4)+(2+3))+(5+(6+7)))"},
    {11, Four, Last, "(s+((((0+1)+4)+(2+3))+((5+6)+7)))+p"},
    {11, Four, Always, "(s+((((0+1)+4)+(2+3))+(5+(6+7))))+p"},
    {11, Two, Kept, "((((p+1)+7)+6)+((0+3)+(2+4)))+5"},
    {11, Two, Last, "(((s+0)+(3+4))+(((p+1)+2)+(5+7)))+6"},
    {11, Two, Always, "((s+0)+(3+4))+(((p+1)+2)+((5+6)+7))"},
    {11, One, Always, "(((p+1)+2)+(0+(3+4)))+(5+(6+7))"},

    {13, Before, Always, "((0+4)+1)+(2+3)"},
    {13, Vectors, Always, "((p+2)+(0+1))+(((3+7)+4)+(5+6))"},
    {13, Four, Kept, "p+(((0+1)+2)+(3+((4+7)+(5+6))))"},
    {13, Four, Last, "(s+(((0+1)+2)+(((3+7)+4)+(5+6))))+p"},
    {13, Four, Always, "(s+(((0+1)+2)+(3+((4+7)+(5+6)))))+p"},
    {13, Two, Kept, "(((p+3)+7)+(5+6))+((0+1)+(2+4))"},
    {13, Two, Always, "(((s+0)+(1+2))+(((p+3)+4)+(5+7)))+6"},
    {13, One, Always, "(((p+3)+4)+(0+(1+2)))+((5+6)+7)"},

    {15, Before, Always, "((0+4)+(1+5))+((2+3)+6)"},
    {15, Vectors, Always, "(p+0)+(((1+5)+(2+6))+((3+4)+7))"},
    {15, Four, Last, "(s+(0+(((1+5)+(2+6))+((3+4)+7))))+p"},
    {15, Four, Always, "p+(0+(((1+5)+(2+6))+((3+4)+7)))"},
    {15, Two, Kept, "((((p+1)+3)+(0+2))+((4+6)+7))+5"},
    {15, Two, Last, "(((s+0)+((p+1)+2))+((3+4)+(5+6)))+7"},
    {15, Two, Always, "((s+0)+((p+1)+2))+((3+4)+((5+7)+6))"},
    {15, One, Always, "(((p+1)+2)+0)+((3+4)+((5+7)+6))"},

    {16, Before, Always, "s"},
    {16, Vectors, Always, "(((1+5)+(6+7))+(2+(3+4)))+(p+0)"},
    {16, Four, Kept, "(((1+6)+(5+7))+(2+3))+(4+(p+0))"},
    {16, Four, Last, "p+(((s+3)+(2+(0+1)))+((4+5)+(6+7)))"},
    {16, Four, Always, "p+(((6+(0+1))+(7+(4+5)))+(s+(2+3)))"},
    {16, Two, First, "(((4+5)+(6+7))+(2+(1+3)))+(p+0)"},
    {16, Two, Always, "(((4+5)+(6+7))+(3+(1+2)))+(p+0)"},
    {16, One, First | Priming, "(4+5)+((6+((0+1)+((2+p)+3)))+7)"},
    {16, One, Always, "(4+5)+(7+(6+(p+((0+1)+(2+3)))))"},

    {17, Before, Always, "0+s"},
    {17, Vectors, Always, "p+(((0+7)+(4+5))+((1+3)+(2+6)))"},
    {17, Four | Two, First, "(((4+7)+(5+6))+(1+(0+2)))+(p+3)"},
    {17, Four, Accumulated | Closing | Last, "p+(((4+7)+(5+6))+((s+2)+(1+(0+3))))"},
    {17, Four | Two, Always, "(((4+7)+(5+6))+(2+(0+1)))+(p+3)"},
    {17, One, First | Priming, "(4+7)+(6+(5+((0+3)+(2+(p+1)))))"},
    {17, One, Always, "(4+7)+(6+(5+(p+((0+3)+(1+2)))))"},

    {18, Before, Always, "s+(0+1)"},
    {18, Vector, Always, "p+(((7+((3+4)+6))+(5+1))+(0+2))"},
    {18, LastVector, Last, "p+(((7+((3+4)+6))+(5+1))+(0+2))"},
    {18, LastVector, Always, "(((7+6)+(3+4))+((5+p)+(1+0)))+2"},
    {18, Four, First, "(((7+3)+(6+5))+((4+2)+(1+p)))+0"},
    {18, Four, Kept, "(((7+3)+(6+5))+((4+0)+1))+(2+p)"},
    {18, Four, Always, "(((7+3)+(6+5))+((4+((0+1)+2))+s))+p"},
    {18, Two, First, "(((7+6)+(3+5))+((4+2)+(1+0)))+p"},
    {18, Two, Always, "(((7+6)+(3+5))+((4+0)+1))+(2+p)"},
    {18, One, First | Priming | Accumulated, "((6+3)+((4+(2+((0+p)+1)))+5))+7"},
    {18, One, Always, "((6+3)+((4+(p+(2+(0+1))))+5))+7"},

    {19, Before, Always, "(2+s)+(0+1)"},
    {19, Vectors, Always, "p+(((((2+3)+5)+4)+((0+1)+7))+6)"},
    {19, Four, Accumulated, "((6+7)+(2+5))+((4+3)+((1+(0+p))+s))"},
    {19, Four, Closing | Last, "(((6+7)+(2+5))+((4+3)+((0+1)+s)))+p"},
    {19, Four | Two, Always, "(((6+7)+(2+5))+((4+3)+0))+(p+1)"},
    {19, One, First | Priming | Accumulated, "(((5+2)+((3+(1+(p+0)))+4))+7)+6"},
    {19, One, Always, "(((5+2)+((3+(p+(1+0)))+4))+7)+6"},

    {20, Before, Always, "(2+(3+s))+(0+1)"},
    {20, Vectors, Always, "p+((((0+4)+7)+(1+2))+((3+6)+5))"},
    {20, Four, Kept, "p+(((1+6)+((0+4)+3))+((2+5)+7))"},
    {20, Four, Always, "p+(((1+6)+((0+4)+3))+((2+5)+(7+s)))"},
    {20, Two, Always, "(((1+6)+(3+4))+((2+5)+7))+(p+0)"},
    {20, One, Always, "((((0+4)+1)+((p+2)+3))+6)+(5+7)"},

    {21, Before, Always, "(2+(3+s))+(1+(0+4))"},
    {21, Vectors, Always, "p+(((((0+1)+3)+2)+(6+7))+(4+5))"},
    {21, Four, Kept, "((0+3)+(2+(p+1)))+((4+6)+(5+7))"},
    {21, Four, Always, "(s+((0+3)+(2+(p+1))))+((4+6)+(5+7))"},
    {21, Two, Always, "(((0+2)+(1+7))+((4+5)+6))+(p+3)"},
    {21, One, Always, "(((0+3)+(2+(p+1)))+(5+7))+(4+6)"},

    {22, Before, Always, "((2+3)+(s+5))+((0+4)+1)"},
    {22, Vectors, Always, "(((5+7)+(6+(0+2)))+((1+4)+3))+p"},
    {22, Four, Kept, "((7+(2+(1+(0+p))))+3)+((5+6)+4)"},
    {22, Four, Always, "((7+(2+(1+(0+p))))+(3+s))+((5+6)+4)"},
    {22, Two, Always, "(((7+1)+(0+6))+((4+3)+5))+(p+2)"},
    {22, One, Always, "(((2+((0+p)+1))+7)+(4+6))+(3+5)"},

    {23, Before, Always, "((3+s)+(2+6))+((5+0)+(4+1))"},
    {23, Vectors, Always, "((4+6)+(5+0))+(((p+1)+2)+(3+7))"},
    {23, Four, Kept, "(((6+7)+((0+(1+p))+3))+2)+(4+5)"},
    {23, Four, Always, "(((6+7)+((0+(1+p))+3))+(2+s))+(4+5)"},
    {23, Two, Always, "(((6+7)+(0+3))+((5+2)+4))+(p+1)"},
    {23, One, Always, "(((((p+1)+0)+(3+5))+(2+4))+7)+6"},
};

// The first entry, from `entry` on, that fits any of these groups and phases.
constexpr int findOrder(int mask, int groups, int phases, int entry = 0) {
  const auto fits = [=](const TableOrder& order) {
    return order.mask == mask && (order.groups & groups) != 0 && (order.phases & phases) != 0;
  };
  while (!fits(table[entry])) ++entry;
  return entry;
}

// The values that the table's texts refer to.
template <typename V, int count>
struct PixelValues {
  std::array<V, count> pixels;
  V partial;

  template <int i>
  NUQI_INLINE V product() const {
    return pixels[i];
  }
};

// A copy, since clang doesn't accept an element of an array as a template argument.
template <int entry>
constexpr Orders textOf = table[entry].text;

// A summation order from the table.
template <int mask>
struct TextOrder : BoxOrder {
  template <Group group, int phases, typename X, typename V>
  NUQI_INLINE V sum(Place<group, phases> at, X x, V p, V running) const {
    constexpr int count = std::min(mask, 8);
    const X first = mask < 8 ? x : x.from((mask < 16 ? mask : width) - 8);
    return choose<findOrder(mask, group, phases)>(
        at, PixelValues<V, count>{first.template take<count>(), p}, running);
  }

  template <Group group>
  static constexpr int phasesWithRunning() {
    int found = 0;
    for (int phase = First; phase <= Last; phase *= 2) {
      if (table[findOrder(mask, group, phase)].text.has('s')) found |= phase;
    }
    return found;
  }

 protected:
  // The partial sum of the pixels before the last eight.
  template <typename X, typename V = decltype(X{}(0))>
  static NUQI_INLINE V before(X x, V blocks = V{}) {
    constexpr int count = mask < 16 ? mask - 8 : 8;
    return sumInOrder<textOf<findOrder(mask, Before, Always)>, 0>(
        PixelValues<V, count>{x.template take<count>(), V{}}, blocks);
  }

 private:
  // Finds the entry for the row's phase, from `entry` on, and adds up the values in its order.
  template <int entry, Group group, int phases, typename Values, typename V>
  static NUQI_INLINE V choose(Place<group, phases> at, const Values& values, V running) {
    constexpr int others = phases & ~table[entry].phases;
    if constexpr (others != 0) {
      if ((at.phase & table[entry].phases) == 0) {
        return choose<findOrder(mask, group, others, entry)>(
            Place<group, others>{at.phase}, values, running);
      }
    }
    return sumInOrder<textOf<entry>, 0>(values, running);
  }
};

// In the remainder of a row, the partial sum is that of the mask's first four pixels.
struct SevenPixels : TextOrder<7> {
  template <typename X, typename V>
  static V rest(Phase, int64_t column, X vectorBefore, V) {
    const auto [x0, x1, x2, x3] = vectorBefore.from(lanes).template take<4>();
    return column < 4 ? (x0 + x1) + (x2 + x3) : x3 + (x0 + (x1 + x2));
  }
};

// Odd widths from 9 to 15: each vector computes the partial sum of the pixels before the last eight
// anew.
template <int mask>
struct OddPixels : TextOrder<mask> {
  template <typename X>
  static auto first(Phase, X x) {
    return TextOrder<mask>::before(x);
  }
  template <typename X, typename V>
  static NUQI_INLINE V next(Phase, bool, X x, V) {
    return first(First, x.from(8));
  }
  template <typename X, typename V>
  static V rest(Phase, int64_t, X x, V) {
    return first(First, x.from(8));
  }
};

// All other widths from 8 on, by their remainder modulo 8. Running sums move along the row in steps
// of eight columns: the partial sum of the pixels before the last eight is the previous vector's
// sum minus its first eight pixels.
template <int remainder>
struct WidePixels : TextOrder<16 + remainder> {
  static constexpr int rowsAtOnce = 2;

  template <typename X>
  auto first(Phase, X x) const {
    decltype(x(0)) blocks{};
    const int64_t end = this->width - remainder - 8;
    for (int64_t i = 0; i < end; i += 8) {
      const auto [x0, x1, x2, x3, x4, x5, x6, x7] = x.from(i).template take<8>();
      blocks = i == 0 ? (((x0 + x1) + (x5 + x6)) + (x7 + (x3 + x4))) + x2
                      : (((x0 + x1) + (x5 + x6)) + ((x2 + x4) + (x3 + x7))) + blocks;
    }
    return TextOrder<16 + remainder>::before(x.from(end), blocks);
  }
  template <typename X, typename V>
  static NUQI_INLINE V next(Phase, bool, X x, V sum) {
    const auto [x0, x1, x2, x3, x4, x5, x6, x7] = x.template take<8>();
    return (((sum - x1) - (x5 + x6)) - ((x2 + x4) + (x3 + x7))) - x0;
  }
  template <typename X, typename V>
  static V rest(Phase phase, int64_t, X x, V sum) {
    const bool isOther = remainder == 2 || (phase == Last && (remainder == 3 || remainder == 4));
    if (!isOther) return next(phase, false, x, sum);
    const auto [x0, x1, x2, x3, x4, x5, x6, x7] = x.template take<8>();
    return (((sum - x1) - (x0 + x5)) - ((x6 + x7) + (x3 + x4))) - x2;
  }
};

// Masks one pixel wide.
template <int vectorLanes>
struct OnePixel : BoxOrder {
  static constexpr int lanes = vectorLanes;

  template <typename X, typename V>
  static V sum(auto, X x, V, V) {
    return x(0);
  }
};

// Masks two or six pixels wide: running sums move along the row in steps of four columns.
template <int maskWidth>
struct TwoOrSixPixels : BoxOrder {
  static constexpr int width = maskWidth, lanes = 4, rowsAtOnce = 2;

  template <typename X>
  auto first(Phase, X x) const {
    using V = decltype(x(0));
    return width == 2 ? V{} : (x(0) + x(1)) + (x(2) + x(3));
  }
  template <typename X, typename V>
  NUQI_INLINE V next(Phase, bool, X x, V sum) const {
    const X end = x.from(width);
    return (((sum + end(0)) + (end(1) - x(1))) - (x(2) + x(3))) - x(0);
  }
  template <typename X, typename V>
  V rest(Phase phase, int64_t column, X x, V sum) const {
    const X end = x.from(width);
    const V p = phase == Last ? (sum + (end(0) + end(1))) - ((x(0) + x(1)) + (x(2) + x(3)))
                              : next(phase, false, x, sum);
    // In a remainder of three columns, the last two pixels under the third one's mask are added,
    // subtracted and added again, which rounds differently.
    const V pair = end(2) + end(3);
    return column == 2 ? (p + pair) - pair : p;
  }
  template <typename X, typename V>
  NUQI_INLINE V sum(auto, X x, V p, V) const {
    return p + (x(width - 2) + x(width - 1));
  }
};

// The same for widths of 1, or one more than a multiple of four. Only ownFilterBoxW1_32f_C1R and
// its in-place form use this order.
struct OneAfterFours : BoxOrder {
  static constexpr int lanes = 4;

  template <typename X>
  auto first(Phase, X x) const {
    decltype(x(0)) sum{};
    for (int64_t i = 0; i < width - 1; i += 4) {
      const auto four = (x(i) + x(i + 1)) + (x(i + 2) + x(i + 3));
      sum = i == 0 ? four : four + sum;
    }
    return sum;
  }
  template <typename X, typename V>
  V next(Phase, bool, X x, V sum) const {
    const X end = x.from(width);
    return ((sum - (x(0) + x(1))) - (x(2) + x(3))) + ((end(0) + end(1)) + end(2));
  }
  template <typename X, typename V>
  V rest(Phase phase, int64_t, X x, V sum) const {
    return next(phase, false, x, sum);
  }
  template <typename X, typename V>
  V sum(auto, X x, V p, V) const {
    return p + x(width - 1);
  }
};

// The same for masks four pixels wide. The partial sum is already the complete one, except in the
// last row.
struct FourPixels : BoxOrder {
  static constexpr int lanes = 4;

  template <typename X>
  static auto first(Phase phase, X x) {
    using V = decltype(x(0));
    return phase == Last ? V{} : (x(0) + x(1)) + (x(2) + x(3));
  }
  // isToLast: the next vector is the last one of the row.
  template <typename X, typename V>
  NUQI_INLINE V next(Phase phase, bool isToLast, X x, V sum) const {
    const auto [x0, x1, x2, x3, x4, x5, x6, x7] = x.template take<8>();
    if (phase == Last) return ((sum - x1) - (x2 + x3)) - x0;
    if (!isToLast || !isMean) {
      return ((((x4 + x5) - x3) - ((x0 + x1) + x2)) + (x6 + x7)) + sum;
    }
    return phase == First ? ((sum - (x0 + x1)) - (x2 + x3)) + (((x4 + x5) + x6) + x7)
                          : (((sum - x1) - (x0 + x2)) + ((x5 - x3) + (x4 + x6))) + x7;
  }
  template <typename X, typename V>
  static V rest(Phase phase, int64_t, X x, V sum) {
    const auto [x0, x1, x2, x3, x4, x5, x6, x7] = x.template take<8>();
    if (phase == Last) return sum - ((x0 + x1) + (x2 + x3));
    return phase == First ? (((sum - x1) - (x0 + x2)) + ((x5 - x3) + (x4 + x6))) + x7
                          : (((sum - x1) - (x0 + x2)) + ((x4 - x3) + (x5 + x6))) + x7;
  }
  template <typename X, typename V>
  static NUQI_INLINE V sum(auto at, X x, V p, V) {
    if (at.phase != Last) return p;
    const auto [x0, x1, x2, x3] = x.template take<4>();
    return at.group == Vector ? ((x1 + x2) + x3) + (x0 + p) : p + ((x0 + x1) + (x2 + x3));
  }
};

}  // namespace nuqi::box
