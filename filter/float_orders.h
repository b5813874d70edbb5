// The fixed orders in which floats of one channel are added up along a row, for every width of a
// mask. They are formulas, since differences, parts of sums and the place in the region come into
// play; orders of products are texts (filter/sum_orders.h).
//
// Sums stand in vectors of neighbouring columns. What remains of a row is taken as a group of four,
// one of two and a single column, which have orders of their own. An order has
//
//   sum     the sum of a row at some columns
//   total   that and the running sum of the rows above, where this is added in the midst
//
// and, where sums have a part that comes from the vector of columns before,
//
//   first   that part for the first vector of a row
//   next    for the others, from the sums and the pixels of the vector before
//   rest    for a column of the remainder, likewise
//
// In the formulas, x0 is the pixel in the mask's first column, and z0 to z7 are its last eight; p
// is the part from before, and r the running sum.
#pragma once

#include <array>
#include <utility>

#include "core/register.h"

namespace nuqi::windows {

// What a row under the masks is for.
enum class Phase {
  First,        // its sums are kept until the masks leave it
  Priming,      // also kept, and added to those before
  Accumulated,  // only added: the mask is higher than the region
  Steady,       // completes a row of results, and is kept
  Closing,      // completes one, and stays under all further masks
  // The last row gets no separate treatment by default, but several orders test for it.
  // SevenPixels::total then leaves the part from before unused, and FourPixels adds its four
  // pixels afresh instead of handing on the running sum.
  Last,
  Only  // the mask has one row
};

// With vectors of eight, a row of 23 columns has two vectors, a Four from column 16, a Two from
// column 20 and a One at column 22. LastVector is apart from Vector because some orders differ
// there, as in FivePixels.
enum class Group {
  Vector,
  LastVector,
  Four,
  Two,
  One
};

// The formulas choose their order by both members together. A case that isn't tested falls through
// to the formula at the end of its method, so a new phase or group would silently get that one.
struct Place {
  Phase phase;
  Group group;
};

using enum Phase;
using enum Group;

// The pixels of a row from a column on; other lanes have those of the columns beside it.
template <typename T, typename V>
struct Pixels {
  // Not owned. The pixels must outlive this view and all views made by from.
  const T* first;

  // The index counts pixels, not vectors, so x(0) and x(1) overlap in all lanes but one. A load
  // takes the whole width of V, and the pixels behind the wanted one must therefore be readable
  // too.
  NUQI_INLINE V operator()(int64_t i) const {
    return loadElement(reinterpret_cast<const V*>(first + i));
  }
  // Shifts the origin, so x.from(8)(0) is the same as x(8). Nothing is loaded here.
  NUQI_INLINE Pixels from(int64_t i) const { return {first + i}; }
  // Loads that reach across the cache's lines cost more than moving elements that are there.
  template <int count>
  NUQI_INLINE std::array<V, count> take() const {
    // The count may be at most 8. From five pixels on, only three vectors at most are loaded and
    // the others are put together from them. A count of 9 would leave x[1] to x[3] unset.
    std::array<V, count> x;
    // Each pixel is loaded by itself where there are few, and also for doubles and single values,
    // since the shuffles in between work on whole vectors of four-byte elements.
    if constexpr (count < 5 || sizeof(T) == 8 || sizeof(V) < 16) {
      for (int i = 0; i < count; ++i) x[i] = (*this)(i);
    } else {
      x[0] = (*this)(0);
      // For a count of 8 the loads are x[0], x[3] and x[7]. With five pixels x[0] is already the
      // lower of the two vectors that putBetween needs, so this load is left out.
      if (count > 5) x[count - 5] = (*this)(count - 5);
      x[count - 1] = (*this)(count - 1);
      putBetween(x[count - 5], x[count - 1], &x[count - 5]);
      // This has to come after putBetween, which fills x[4] when the count is 7 or 8.
      if (count == 7) x[1] = between<1>(x[0], x[4]);
      if (count == 8) x[1] = between<1>(x[0], x[4]), x[2] = between<2>(x[0], x[4]);
    }
    return x;
  }

 private:
  // Vectors that begin between two others which begin four pixels apart.
  template <int pixels>
  static NUQI_INLINE V between(V low, V high) {
    // The 256-bit instruction shifts within each half by itself. That gives the right result only
    // because the vectors begin exactly four pixels apart: with low holding pixels 0 to 7 and high
    // 4 to 11, between<1> takes 1 to 4 in the lower half and 5 to 8 in the upper. The casts change
    // the type, not the bits.
    if constexpr (sizeof(V) == 32) {
      return _mm256_castsi256_ps(
          _mm256_alignr_epi8(_mm256_castps_si256(high), _mm256_castps_si256(low), 4 * pixels));
    } else {
      return _mm_castsi128_ps(
          _mm_alignr_epi8(_mm_castps_si128(high), _mm_castps_si128(low), 4 * pixels));
    }
  }
  // Writes x[1] to x[3]. The caller has x[0] and x[4] in place as low and high.
  static NUQI_INLINE void putBetween(V low, V high, V* x) {
    x[1] = between<1>(low, high);
    x[2] = between<2>(low, high);
    x[3] = between<3>(low, high);
  }
};

// What orders have in common.
struct FloatOrder {
  // Orders with another number of lanes hide this constant with their own. It must agree with the
  // step that next takes, since next turns the sum at one vector into the part for columns that
  // many further on.
  static constexpr int lanes = 8;       // columns in a vector
  static constexpr int rowsAtOnce = 1;  // more where sums run along the row, which takes time
  static constexpr bool isForSingleRows = false;  // masks of one row

  // Read only by orders that serve several widths. Those for a fixed width, such as ThreePixels,
  // take it from their formulas and ignore this value.
  int64_t width;  // of the mask
  // Affects nothing here but the order of additions in FourPixels::next. No division takes place
  // in these formulas.
  bool isMean = false;
};

// One column after the other: narrow regions, and masks of one row.
struct OneByOne : FloatOrder {
  static constexpr int lanes = 1, rowsAtOnce = 4;
  static constexpr bool isForSingleRows = true;

  // Adds all pixels but the last, which sum supplies. For a width of 4 this is x0 + x1 + x2, and
  // for a width of 1 it is zero.
  template <typename X>
  auto first(Phase, X x) const {
    auto sum = width > 1 ? x(0) : 0;
    for (int64_t i = 1; i < width - 1; ++i) sum += x(i);
    return sum;
  }
  // Expects the finished sum and the pixels of the column before. Dropping that column's first
  // pixel leaves the part for this one, so the columns must be visited from left to right, and the
  // rounding of each step is carried along the row.
  template <typename X, typename V>
  V next(Place, X x, V sum) const {
    return sum - x(0);
  }
  template <typename X, typename V>
  V sum(Place, X x, V p) const {
    return p + x(width - 1);
  }
};

// Masks of one column.
template <int vectorLanes>
struct OnePixel : FloatOrder {
  static constexpr int lanes = vectorLanes;

  template <typename X, typename V>
  static V sum(Place, X x, V) {
    return x(0);
  }
};

struct ThreePixels : FloatOrder {
  template <typename X, typename V>
  static NUQI_INLINE V sum(Place at, X x, V) {
    const auto [x0, x1, x2] = x.template take<3>();
    // The brackets are the point of all these formulas, as floating-point addition isn't
    // associative. With x0 = 1e8, x1 = -1e8 and x2 = 1 in single precision, the first order gives
    // 0 and the second 1. Regrouping them, by hand or with fast-math options, changes results.
    return at.group == Vector && at.phase != Accumulated ? (x1 + x2) + x0 : (x0 + x1) + x2;
  }
  template <typename X, typename V>
  static NUQI_INLINE V total(Place at, X x, V p, V r) {
    const auto [x0, x1, x2] = x.template take<3>();
    const bool isInside = at.group == Vector && at.phase != Accumulated;
    // Inside, the running sum goes in before x0, so this isn't the row's sum with r added at the
    // end. Elsewhere the sum is finished first.
    return isInside ? ((x1 + x2) + r) + x0 : sum(at, x, p) + r;
  }
};

struct FivePixels : FloatOrder {
  template <typename X, typename V>
  static NUQI_INLINE V sum(Place at, X x, V) {
    const auto [x0, x1, x2, x3, x4] = x.template take<5>();
    // LastVector, Four, Two and One each have their own brackets here, and the phase plays no
    // part. In total it does.
    if (at.group == Vector) return x0 + ((x1 + x3) + (x2 + x4));
    if (at.group == LastVector) return (x0 + x1) + (x3 + (x2 + x4));
    if (at.group == Four) return x0 + ((x1 + x4) + (x2 + x3));
    if (at.group == Two) return (x0 + x1) + (x4 + (x2 + x3));
    return x4 + ((x0 + x1) + (x2 + x3));
  }
  template <typename X, typename V>
  static NUQI_INLINE V total(Place at, X x, V p, V r) {
    const auto [x0, x1, x2, x3, x4] = x.template take<5>();
    if (at.group == Two || at.group == One) return r + sum(at, x, p);
    if (at.group == Four) {
      // In an accumulated row a Four uses the brackets that sum has for a Two, so r + sum(at, x,
      // p) would round differently.
      return at.phase == Accumulated ? r + ((x0 + x1) + (x4 + (x2 + x3)))
                                     : x0 + (x3 + ((x1 + r) + (x2 + x4)));
    }
    // An accumulated Vector is likewise added up as sum does it for LastVector, not for Vector.
    return at.group == LastVector || at.phase == Accumulated ? r + ((x0 + x1) + (x3 + (x2 + x4)))
                                                             : x0 + (r + ((x1 + x3) + (x2 + x4)));
  }
};

// Columns of the remainder share the sum of their first four pixels, except in the last row.
struct SevenPixels : FloatOrder {
  template <typename X, typename V>
  static V rest(Phase, int column, X before, V) {
    // Here x begins at the vector before, so the remainder's first column is eight pixels on and
    // lane n stands for column n. The column picks the brackets: the first four columns use one
    // order, those after them another.
    const auto [x0, x1, x2, x3] = before.from(lanes).template take<4>();
    return column < 4 ? (x0 + x1) + (x2 + x3) : x3 + (x0 + (x1 + x2));
  }
  template <typename X, typename V>
  static NUQI_INLINE V sum(Place at, X x, V p) {
    const auto [x0, x1, x2, x3, x4, x5, x6] = x.template take<7>();
    // For the remainder p already holds x0 to x3, and only x4 to x6 are added. Vectors have no
    // such part, so the formula at the end adds all seven pixels and doesn't read p.
    if (at.group == Four) return (x4 + (x5 + x6)) + p;
    if (at.group == Two) return (x5 + x6) + (x4 + p);
    if (at.group == One) return (x6 + (x4 + x5)) + p;
    return (x2 + (x3 + x4)) + ((x0 + x1) + (x5 + x6));
  }
  template <typename X, typename V>
  static NUQI_INLINE V total(Place at, X x, V p, V r) {
    const auto [x0, x1, x2, x3, x4, x5, x6] = x.template take<7>();
    // In the last row all seven pixels are added anew and p isn't used. LastVector has no line
    // here and goes on to the final formula, where it gets the order of rows that aren't
    // accumulated.
    if (at.phase == Last) {
      if (at.group == Vector) return x0 + ((x2 + (x3 + x4)) + ((x1 + r) + (x5 + x6)));
      if (at.group == Four) return x0 + ((x6 + (x3 + x5)) + ((x2 + r) + (x1 + x4)));
      if (at.group == Two) return x0 + ((x5 + (x3 + x6)) + ((x2 + r) + (x1 + x4)));
      if (at.group == One) return r + ((x2 + (x0 + x1)) + ((x3 + x4) + (x5 + x6)));
    }
    if (at.group == Four) return (r + (x4 + (x5 + x6))) + p;
    if (at.group == Two) return (x5 + (x6 + r)) + (x4 + p);
    if (at.group == One) return r + sum(at, x, p);
    return at.phase == Accumulated ? (x2 + (x3 + x4)) + ((x5 + x6) + (r + (x0 + x1)))
                                   : ((x1 + r) + (x0 + x5)) + ((x2 + x4) + (x3 + x6));
  }
};

// Two and six pixels: sums run along the row in steps of four columns.
struct TwoOrSixPixels : FloatOrder {
  static constexpr int lanes = 4, rowsAtOnce = 2;

  template <typename X>
  auto first(Phase, X x) const {
    using V = decltype(x(0));
    // The part is made of the first width - 2 pixels: none for two, x0 to x3 for six.
    return width == 2 ? V{} : (x(0) + x(1)) + (x(2) + x(3));
  }
  template <typename X, typename V>
  NUQI_INLINE V next(Place, X x, V sum) const {
    const X end = x.from(width);
    // For six pixels the sum holds x0 to x5. Adding x6 and x7 and taking away x0 to x3 leaves x4
    // to x7, the first four pixels of the mask four columns on. For two pixels the exact result is
    // zero, but what rounding leaves over is carried on and belongs to the result.
    return (((sum + end(0)) + (end(1) - x(1))) - (x(2) + x(3))) - x(0);
  }
  template <typename X, typename V>
  V rest(Phase phase, int column, X x, V sum) const {
    const X end = x.from(width);
    // Same pixels as in next, but the entering pair and the leaving four are each summed first in
    // the last row.
    const V p = phase == Last ? (sum + (end(0) + end(1))) - ((x(0) + x(1)) + (x(2) + x(3)))
                              : next({phase, Vector}, x, sum);
    // The third column is summed with the two before it, and once more alone.
    const V pair = end(2) + end(3);
    // In exact numbers this is just p, but the detour rounds it: with p = 1 and pair = 1e8 in
    // single precision the result is 0. It mustn't be simplified.
    return column == 2 ? (p + pair) - pair : p;
  }
  template <typename X, typename V>
  NUQI_INLINE V sum(Place, X x, V p) const {
    return p + (x(width - 2) + x(width - 1));
  }
};

// Four pixels: likewise. The part from before is the whole sum, except in the last row.
struct FourPixels : FloatOrder {
  static constexpr int lanes = 4;

  template <typename X>
  static auto first(Phase phase, X x) {
    using V = decltype(x(0));
    // In the last row the part starts at zero, because sum then adds all four pixels itself.
    // Otherwise it is already the whole sum.
    return phase == Last ? V{} : (x(0) + x(1)) + (x(2) + x(3));
  }
  // For the vector or the last one.
  template <typename X, typename V>
  NUQI_INLINE V next(Place to, X x, V sum) const {
    // The pixels x0 to x3 leave the mask and x4 to x7 enter it, four columns further on.
    const auto [x0, x1, x2, x3, x4, x5, x6, x7] = x.template take<8>();
    // Nothing enters in the last row, so only the rounding error of the sum before is left as the
    // part.
    if (to.phase == Last) return ((sum - x1) - (x2 + x3)) - x0;
    // Only the last vector of a mean goes on to the formulas below. They move the same pixels and
    // differ in rounding alone.
    if (to.group == Vector || !isMean) {
      return ((((x4 + x5) - x3) - ((x0 + x1) + x2)) + (x6 + x7)) + sum;
    }
    return to.phase == First ? ((sum - (x0 + x1)) - (x2 + x3)) + (((x4 + x5) + x6) + x7)
                             : (((sum - x1) - (x0 + x2)) + ((x5 - x3) + (x4 + x6))) + x7;
  }
  template <typename X, typename V>
  static V rest(Phase phase, int, X x, V sum) {
    const auto [x0, x1, x2, x3, x4, x5, x6, x7] = x.template take<8>();
    if (phase == Last) return sum - ((x0 + x1) + (x2 + x3));
    // The two branches differ only in whether x5 or x4 is paired with -x3.
    return phase == First ? (((sum - x1) - (x0 + x2)) + ((x5 - x3) + (x4 + x6))) + x7
                          : (((sum - x1) - (x0 + x2)) + ((x4 - x3) + (x5 + x6))) + x7;
  }
  template <typename X, typename V>
  static NUQI_INLINE V sum(Place at, X x, V p) {
    // Outside the last row first, next and rest have done all the work, and the pixels aren't
    // loaded.
    if (at.phase != Last) return p;
    const auto [x0, x1, x2, x3] = x.template take<4>();
    return at.group == Vector ? ((x1 + x2) + x3) + (x0 + p) : p + ((x0 + x1) + (x2 + x3));
  }
};

// Odd masks from 9 to 15 pixels: the part before the last eight is what the vector before has
// summed at their end.
template <int pixels>
struct OddFormulas;

// OddFormulas is defined for 9, 11, 13 and 15 only, so another number doesn't compile. The first
// pixels - 8 pixels go through part, the remaining eight through sum or total.
template <int pixels>
struct OddPixels : FloatOrder {
  using Formulas = OddFormulas<pixels>;
  template <typename X>
  static auto first(Phase, X x) {
    return Formulas::part(x.template take<pixels - 8>());
  }
  template <typename X, typename V>
  static NUQI_INLINE V next(Place, X x, V) {
    // The part is computed from pixels and not from the sum before, so no rounding is carried
    // along the row. With 11 pixels, the mask at column 0 ends with pixels 8 to 10, which are the
    // first three of the mask at column 8. The phase passed here isn't read.
    return first(First, x.from(8));
  }
  template <typename X, typename V>
  static V rest(Phase, int, X x, V) {
    return first(First, x.from(8));
  }
  template <typename X, typename V>
  static NUQI_INLINE V sum(Place at, X x, V p) {
    return Formulas::sum(at, p, x.from(pixels - 8).template take<8>());
  }
  template <typename X, typename V>
  static NUQI_INLINE V total(Place at, X x, V p, V r) {
    return Formulas::total(at, p, x.from(pixels - 8).template take<8>(), r);
  }
};

template <typename V>
using EightPixels = std::array<V, 8>;

template <>
struct OddFormulas<9> {
  template <typename V>
  static NUQI_INLINE V part(const std::array<V, 1>& x) {
    // With nine pixels only one comes before the last eight, so nothing is added yet.
    return x[0];
  }
  template <typename V>
  static NUQI_INLINE V sum(Place at, V p, const EightPixels<V>& z) {
    const auto [z0, z1, z2, z3, z4, z5, z6, z7] = z;
    if (at.group == Four) return p + (((z0 + z4) + (z5 + z7)) + ((z1 + z3) + (z2 + z6)));
    if (at.group == Two) return (p + z3) + ((z2 + (z0 + z1)) + ((z4 + z7) + (z5 + z6)));
    if (at.group == One) return (z4 + (z3 + z7)) + (z6 + (z5 + ((p + z0) + (z1 + z2))));
    return p + (((z0 + z4) + (z5 + z6)) + ((z1 + z3) + (z2 + z7)));
  }
  template <typename V>
  static NUQI_INLINE V total(Place at, V p, const EightPixels<V>& z, V r) {
    const auto [z0, z1, z2, z3, z4, z5, z6, z7] = z;
    // A Two is left out here because its running sum joins z4 early, and r + sum(...) would round
    // differently.
    if (at.group == Four || at.group == One) return r + sum(at, p, z);
    if (at.group == Two) return ((z4 + r) + (z6 + (z3 + z7))) + ((z1 + z2) + (z5 + (p + z0)));
    // An accumulated row finishes its sum, with p next to z0, before r is added. Other rows take r
    // in with z0 and add p last.
    return at.phase == Accumulated ? r + (((z1 + z3) + (z2 + z7)) + ((z5 + z6) + (z4 + (p + z0))))
                                   : p + (z1 + (((z0 + r) + (z4 + z5)) + ((z2 + z3) + (z6 + z7))));
  }
};

template <>
struct OddFormulas<11> {
  template <typename V>
  static NUQI_INLINE V part(const std::array<V, 3>& x) {
    return (x[0] + x[1]) + x[2];
  }
  template <typename V>
  static NUQI_INLINE V sum(Place at, V p, const EightPixels<V>& z) {
    const auto [z0, z1, z2, z3, z4, z5, z6, z7] = z;
    if (at.group == Four) {
      return p + ((((z0 + z1) + z4) + (z2 + z3)) + (z5 + (z6 + z7)));
    }
    if (at.group == Two) {
      return ((((p + z1) + z7) + z6) + ((z0 + z3) + (z2 + z4))) + z5;
    }
    if (at.group == One) return (((p + z1) + z2) + (z0 + (z3 + z4))) + (z5 + (z6 + z7));
    // The brackets (z5 + z6) + z7 are those of part for the same three pixels seen eight columns
    // on. If one changes, so must the other, or p is no longer what this vector has summed.
    return ((((p + z1) + z0) + z4) + (z2 + z3)) + ((z5 + z6) + z7);
  }
  template <typename V>
  static NUQI_INLINE V total(Place at, V p, const EightPixels<V>& z, V r) {
    const auto [z0, z1, z2, z3, z4, z5, z6, z7] = z;
    if (at.group == Four) {
      // Outside the last row the end is bracketed as in sum for a Four. The last row brackets it
      // as vectors do. In both, r comes in before p.
      const V end = at.phase == Last ? (z5 + z6) + z7 : z5 + (z6 + z7);
      return (r + ((((z0 + z1) + z4) + (z2 + z3)) + end)) + p;
    }
    if (at.group == Two) {
      const V start = (r + z0) + (z3 + z4), middle = (p + z1) + z2;
      return at.phase == Last ? (start + (middle + (z5 + z7))) + z6
                              : start + (middle + ((z5 + z6) + z7));
    }
    return r + sum(at, p, z);
  }
};

template <>
struct OddFormulas<13> {
  template <typename V>
  static NUQI_INLINE V part(const std::array<V, 5>& x) {
    // Must match the brackets of z3 to z7 in the vector formula of sum: x[0] with x[4] there is z3
    // with z7.
    return ((x[0] + x[4]) + x[1]) + (x[2] + x[3]);
  }
  template <typename V>
  static NUQI_INLINE V sum(Place at, V p, const EightPixels<V>& z) {
    const auto [z0, z1, z2, z3, z4, z5, z6, z7] = z;
    if (at.group == Four) {
      return p + (((z0 + z1) + z2) + (z3 + ((z4 + z7) + (z5 + z6))));
    }
    if (at.group == Two) return (((p + z3) + z7) + (z5 + z6)) + ((z0 + z1) + (z2 + z4));
    if (at.group == One) return (((p + z3) + z4) + (z0 + (z1 + z2))) + ((z5 + z6) + z7);
    return ((p + z2) + (z0 + z1)) + (((z3 + z7) + z4) + (z5 + z6));
  }
  template <typename V>
  static NUQI_INLINE V total(Place at, V p, const EightPixels<V>& z, V r) {
    const auto [z0, z1, z2, z3, z4, z5, z6, z7] = z;
    if (at.group == Four) {
      // Again the last row takes the vector's brackets for z3 to z7, and other rows those of a
      // Four.
      const V end = at.phase == Last ? ((z3 + z7) + z4) + (z5 + z6) : z3 + ((z4 + z7) + (z5 + z6));
      return (r + (((z0 + z1) + z2) + end)) + p;
    }
    if (at.group == Two) {
      return (((r + z0) + (z1 + z2)) + (((p + z3) + z4) + (z5 + z7))) + z6;
    }
    return r + sum(at, p, z);
  }
};

template <>
struct OddFormulas<15> {
  template <typename V>
  static NUQI_INLINE V part(const std::array<V, 7>& x) {
    return ((x[0] + x[4]) + (x[1] + x[5])) + ((x[2] + x[3]) + x[6]);
  }
  template <typename V>
  static NUQI_INLINE V sum(Place at, V p, const EightPixels<V>& z) {
    const auto [z0, z1, z2, z3, z4, z5, z6, z7] = z;
    // This is part applied to z1 to z7, bracket for bracket. Four and the vectors share it, while
    // Two and One have their own orders.
    const V end = ((z1 + z5) + (z2 + z6)) + ((z3 + z4) + z7);
    if (at.group == Four) return p + (z0 + end);
    if (at.group == Two) {
      return ((((p + z1) + z3) + (z0 + z2)) + ((z4 + z6) + z7)) + z5;
    }
    if (at.group == One) return (((p + z1) + z2) + z0) + ((z3 + z4) + ((z5 + z7) + z6));
    return (p + z0) + end;
  }
  template <typename V>
  static NUQI_INLINE V total(Place at, V p, const EightPixels<V>& z, V r) {
    const auto [z0, z1, z2, z3, z4, z5, z6, z7] = z;
    // Only the last row puts r between the pixels and p. In other rows a Four falls through to r +
    // sum(...).
    if (at.group == Four && at.phase == Last) {
      return (r + (z0 + (((z1 + z5) + (z2 + z6)) + ((z3 + z4) + z7)))) + p;
    }
    if (at.group == Two) {
      const V start = (r + z0) + ((p + z1) + z2);
      // The last row keeps z7 for the very end; otherwise z7 is paired with z5.
      return at.phase == Last ? (start + ((z3 + z4) + (z5 + z6))) + z7
                              : start + ((z3 + z4) + ((z5 + z7) + z6));
    }
    return r + sum(at, p, z);
  }
};

// All other masks from 8 pixels on, by what their width leaves when divided by eight: sums run
// along the row in steps of eight columns. The part before the last eight pixels is the sum of the
// vector before, less its first eight.
template <int remainder>
struct WideFormulas;

template <int remainder>
struct WidePixels : FloatOrder {
  // The parts run along the row, each made from the sum before. Remainder must be the width modulo
  // eight, as first relies on it to divide the mask into blocks.
  static constexpr int rowsAtOnce = 2;
  using Formulas = WideFormulas<remainder>;

  template <typename X>
  auto first(Phase, X x) const {
    decltype(x(0)) blocks{};
    // Counts the pixels in whole blocks ahead of the remainder and the last eight. A width of 20
    // has a remainder of 4 and an end of 8: one block, then pixels 8 to 11 through
    // Formulas::first, and 12 to 19 are left to sum. Below a width of 16 the loop doesn't run and
    // blocks stays zero.
    const int64_t end = width - remainder - 8;
    for (int64_t i = 0; i < end; i += 8) {
      const auto [x0, x1, x2, x3, x4, x5, x6, x7] = x.from(i).template take<8>();
      // The first block has brackets of its own and ends with x2, where later blocks end with the
      // running value.
      blocks = i == 0 ? (((x0 + x1) + (x5 + x6)) + (x7 + (x3 + x4))) + x2
                      : (((x0 + x1) + (x5 + x6)) + ((x2 + x4) + (x3 + x7))) + blocks;
    }
    return Formulas::first(blocks, x.from(end).template take<8>());
  }
  template <typename X, typename V>
  static NUQI_INLINE V next(Place, X x, V sum) {
    const auto [x0, x1, x2, x3, x4, x5, x6, x7] = x.template take<8>();
    // Needs the row's own sum, without r. For a width of 20 it covers pixels 0 to 19, and taking
    // away 0 to 7 leaves the first twelve pixels of the mask eight columns on. Rounding is carried
    // along.
    return (((sum - x1) - (x5 + x6)) - ((x2 + x4) + (x3 + x7))) - x0;
  }
  template <typename X, typename V>
  static V rest(Phase phase, int, X x, V sum) {
    // These remainders subtract the same eight pixels in another order; for 3 and 4 this holds in
    // the last row only.
    const bool isOther = remainder == 2 || (phase == Last && (remainder == 3 || remainder == 4));
    if (!isOther) return next({phase, Vector}, x, sum);
    const auto [x0, x1, x2, x3, x4, x5, x6, x7] = x.template take<8>();
    return (((sum - x1) - (x0 + x5)) - ((x6 + x7) + (x3 + x4))) - x2;
  }
  template <typename X, typename V>
  NUQI_INLINE V sum(Place at, X x, V p) const {
    return Formulas::sum(at, p, x.from(width - 8).template take<8>());
  }
  template <typename X, typename V>
  NUQI_INLINE V total(Place at, X x, V p, V r) const {
    // Only a group of four takes the running sum in midway. Everything else adds it to the
    // finished sum.
    if (at.group != Four) return r + sum(at, x, p);
    return Formulas::totalOfFour(at.phase, p, x.from(width - 8).template take<8>(), r);
  }
};

template <>
struct WideFormulas<0> {
  template <typename V>
  static V first(V blocks, const EightPixels<V>&) {
    // The width is a multiple of eight, so the blocks cover everything before the last eight
    // pixels.
    return blocks;
  }
  template <typename V>
  static NUQI_INLINE V sum(Place at, V p, const EightPixels<V>& z) {
    const auto [z0, z1, z2, z3, z4, z5, z6, z7] = z;
    if (at.group == Four) return (((z1 + z6) + (z5 + z7)) + (z2 + z3)) + (z4 + (p + z0));
    if (at.group == Two) {
      // Only the very first row pairs z1 with z3. A priming row already counts with the later ones
      // here, unlike in the formula for One.
      const V middle = at.phase == First ? z2 + (z1 + z3) : z3 + (z1 + z2);
      return (((z4 + z5) + (z6 + z7)) + middle) + (p + z0);
    }
    if (at.group == One) {
      return at.phase == First || at.phase == Priming
                 ? (z4 + z5) + ((z6 + ((z0 + z1) + ((z2 + p) + z3))) + z7)
                 : (z4 + z5) + (z7 + (z6 + (p + ((z0 + z1) + (z2 + z3)))));
    }
    return (((z1 + z5) + (z6 + z7)) + (z2 + (z3 + z4))) + (p + z0);
  }
  template <typename V>
  static V totalOfFour(Phase phase, V p, const EightPixels<V>& z, V r) {
    const auto [z0, z1, z2, z3, z4, z5, z6, z7] = z;
    return phase == Last ? p + (((r + z3) + (z2 + (z0 + z1))) + ((z4 + z5) + (z6 + z7)))
                         : p + (((z6 + (z0 + z1)) + (z7 + (z4 + z5))) + (r + (z2 + z3)));
  }
};

template <>
struct WideFormulas<1> {
  template <typename V>
  static V first(V blocks, const EightPixels<V>& x) {
    return x[0] + blocks;
  }
  template <typename V>
  static NUQI_INLINE V sum(Place at, V p, const EightPixels<V>& z) {
    const auto [z0, z1, z2, z3, z4, z5, z6, z7] = z;
    if (at.group == Four || at.group == Two) {
      const V start = at.phase == First ? z1 + (z0 + z2) : z2 + (z0 + z1);
      return (((z4 + z7) + (z5 + z6)) + start) + (p + z3);
    }
    if (at.group == One) {
      // Early rows bring p in beside z1, later ones add it after z0 to z3 are summed.
      const V start = at.phase == First || at.phase == Priming ? (z0 + z3) + (z2 + (p + z1))
                                                               : p + ((z0 + z3) + (z1 + z2));
      return (z4 + z7) + (z6 + (z5 + start));
    }
    return p + (((z0 + z7) + (z4 + z5)) + ((z1 + z3) + (z2 + z6)));
  }
  template <typename V>
  static V totalOfFour(Phase, V p, const EightPixels<V>& z, V r) {
    const auto [z0, z1, z2, z3, z4, z5, z6, z7] = z;
    return p + (((z4 + z7) + (z5 + z6)) + ((r + z2) + (z1 + (z0 + z3))));
  }
};

template <>
struct WideFormulas<2> {
  template <typename V>
  static V first(V blocks, const EightPixels<V>& x) {
    return blocks + (x[0] + x[1]);
  }
  template <typename V>
  static NUQI_INLINE V sum(Place at, V p, const EightPixels<V>& z) {
    const auto [z0, z1, z2, z3, z4, z5, z6, z7] = z;
    // Remainder 2 is the only one of these formulas where the last vector differs from the others,
    // and not in the last row, where it takes the final formula.
    if (at.group == LastVector && at.phase != Last) {
      return (((z7 + z6) + (z3 + z4)) + ((z5 + p) + (z1 + z0))) + z2;
    }
    if (at.group == Four) {
      return at.phase == First ? (((z7 + z3) + (z6 + z5)) + ((z4 + z2) + (z1 + p))) + z0
                               : (((z7 + z3) + (z6 + z5)) + ((z4 + z0) + z1)) + (z2 + p);
    }
    if (at.group == Two) {
      return at.phase == First ? (((z7 + z6) + (z3 + z5)) + ((z4 + z2) + (z1 + z0))) + p
                               : (((z7 + z6) + (z3 + z5)) + ((z4 + z0) + z1)) + (z2 + p);
    }
    if (at.group == One) {
      // Accumulated rows go with the first and priming ones here, which isn't so for remainders 0
      // and 1.
      const V start = at.phase == First || at.phase == Priming || at.phase == Accumulated
                          ? z2 + ((z0 + p) + z1)
                          : p + (z2 + (z0 + z1));
      return ((z6 + z3) + ((z4 + start) + z5)) + z7;
    }
    return p + (((z7 + ((z3 + z4) + z6)) + (z5 + z1)) + (z0 + z2));
  }
  template <typename V>
  static V totalOfFour(Phase, V p, const EightPixels<V>& z, V r) {
    const auto [z0, z1, z2, z3, z4, z5, z6, z7] = z;
    return (((z7 + z3) + (z6 + z5)) + ((z4 + ((z0 + z1) + z2)) + r)) + p;
  }
};

template <>
struct WideFormulas<3> {
  template <typename V>
  static V first(V blocks, const EightPixels<V>& x) {
    return (x[2] + blocks) + (x[0] + x[1]);
  }
  template <typename V>
  static NUQI_INLINE V sum(Place at, V p, const EightPixels<V>& z) {
    const auto [z0, z1, z2, z3, z4, z5, z6, z7] = z;
    if (at.group == Four || at.group == Two) {
      return (((z6 + z7) + (z2 + z5)) + ((z4 + z3) + z0)) + (p + z1);
    }
    if (at.group == One) {
      const V start = at.phase == First || at.phase == Priming || at.phase == Accumulated
                          ? z1 + (p + z0)
                          : p + (z1 + z0);
      return (((z5 + z2) + ((z3 + start) + z4)) + z7) + z6;
    }
    return p + (((((z2 + z3) + z5) + z4) + ((z0 + z1) + z7)) + z6);
  }
  template <typename V>
  static V totalOfFour(Phase phase, V p, const EightPixels<V>& z, V r) {
    const auto [z0, z1, z2, z3, z4, z5, z6, z7] = z;
    const V end = (z6 + z7) + (z2 + z5), middle = z4 + z3;
    // Accumulated rows add p to z0 first; in all others it comes last, after r.
    return phase == Accumulated ? end + (middle + ((z1 + (z0 + p)) + r))
                                : (end + (middle + ((z0 + z1) + r))) + p;
  }
};

template <>
struct WideFormulas<4> {
  template <typename V>
  static V first(V blocks, const EightPixels<V>& x) {
    return (x[2] + (x[3] + blocks)) + (x[0] + x[1]);
  }
  template <typename V>
  static NUQI_INLINE V sum(Place at, V p, const EightPixels<V>& z) {
    const auto [z0, z1, z2, z3, z4, z5, z6, z7] = z;
    if (at.group == Four) return p + (((z1 + z6) + ((z0 + z4) + z3)) + ((z2 + z5) + z7));
    if (at.group == Two) return (((z1 + z6) + (z3 + z4)) + ((z2 + z5) + z7)) + (p + z0);
    if (at.group == One) return ((((z0 + z4) + z1) + ((p + z2) + z3)) + z6) + (z5 + z7);
    return p + ((((z0 + z4) + z7) + (z1 + z2)) + ((z3 + z6) + z5));
  }
  template <typename V>
  static V totalOfFour(Phase, V p, const EightPixels<V>& z, V r) {
    const auto [z0, z1, z2, z3, z4, z5, z6, z7] = z;
    // The order of sum for a Four, with r slipped in next to z7.
    return p + (((z1 + z6) + ((z0 + z4) + z3)) + ((z2 + z5) + (z7 + r)));
  }
};

template <>
struct WideFormulas<5> {
  template <typename V>
  static V first(V blocks, const EightPixels<V>& x) {
    return (x[2] + (x[3] + blocks)) + (x[1] + (x[0] + x[4]));
  }
  template <typename V>
  static NUQI_INLINE V sum(Place at, V p, const EightPixels<V>& z) {
    const auto [z0, z1, z2, z3, z4, z5, z6, z7] = z;
    if (at.group == Four) return ((z0 + z3) + (z2 + (p + z1))) + ((z4 + z6) + (z5 + z7));
    if (at.group == Two) return (((z0 + z2) + (z1 + z7)) + ((z4 + z5) + z6)) + (p + z3);
    if (at.group == One) return (((z0 + z3) + (z2 + (p + z1))) + (z5 + z7)) + (z4 + z6);
    return p + (((((z0 + z1) + z3) + z2) + (z6 + z7)) + (z4 + z5));
  }
  template <typename V>
  static V totalOfFour(Phase, V p, const EightPixels<V>& z, V r) {
    const auto [z0, z1, z2, z3, z4, z5, z6, z7] = z;
    // Here r joins the half that contains p, and the halves are otherwise those of sum for a Four.
    return (r + ((z0 + z3) + (z2 + (p + z1)))) + ((z4 + z6) + (z5 + z7));
  }
};

template <>
struct WideFormulas<6> {
  template <typename V>
  static V first(V blocks, const EightPixels<V>& x) {
    // Uses x[0] to x[5] only; the eight pixels are passed for every remainder alike. For a width
    // of 14 blocks is zero, yet its place in the order stays.
    return ((x[2] + x[3]) + (blocks + x[5])) + ((x[0] + x[4]) + x[1]);
  }
  template <typename V>
  static NUQI_INLINE V sum(Place at, V p, const EightPixels<V>& z) {
    const auto [z0, z1, z2, z3, z4, z5, z6, z7] = z;
    if (at.group == Four) return ((z7 + (z2 + (z1 + (z0 + p)))) + z3) + ((z5 + z6) + z4);
    if (at.group == Two) return (((z7 + z1) + (z0 + z6)) + ((z4 + z3) + z5)) + (p + z2);
    if (at.group == One) return (((z2 + ((z0 + p) + z1)) + z7) + (z4 + z6)) + (z3 + z5);
    return (((z5 + z7) + (z6 + (z0 + z2))) + ((z1 + z4) + z3)) + p;
  }
  template <typename V>
  static V totalOfFour(Phase, V p, const EightPixels<V>& z, V r) {
    const auto [z0, z1, z2, z3, z4, z5, z6, z7] = z;
    // As sum for a Four, but r is added to z3 before that joins the rest.
    return ((z7 + (z2 + (z1 + (z0 + p)))) + (z3 + r)) + ((z5 + z6) + z4);
  }
};

template <>
struct WideFormulas<7> {
  template <typename V>
  static V first(V blocks, const EightPixels<V>& x) {
    return ((x[3] + blocks) + (x[2] + x[6])) + ((x[5] + x[0]) + (x[4] + x[1]));
  }
  template <typename V>
  static NUQI_INLINE V sum(Place at, V p, const EightPixels<V>& z) {
    const auto [z0, z1, z2, z3, z4, z5, z6, z7] = z;
    if (at.group == Four) return (((z6 + z7) + ((z0 + (z1 + p)) + z3)) + z2) + (z4 + z5);
    if (at.group == Two) return (((z6 + z7) + (z0 + z3)) + ((z5 + z2) + z4)) + (p + z1);
    if (at.group == One) return (((((p + z1) + z0) + (z3 + z5)) + (z2 + z4)) + z7) + z6;
    return ((z4 + z6) + (z5 + z0)) + (((p + z1) + z2) + (z3 + z7));
  }
  template <typename V>
  static V totalOfFour(Phase, V p, const EightPixels<V>& z, V r) {
    const auto [z0, z1, z2, z3, z4, z5, z6, z7] = z;
    // As sum for a Four, with r added to z2 first.
    return (((z6 + z7) + ((z0 + (z1 + p)) + z3)) + (z2 + r)) + (z4 + z5);
  }
};

}  // namespace nuqi::windows
