// The general filter for doubles. As for floats, the orders of the products are part of the
// results, and rows, columns and planes have their own.
#include "filter/general_filter.h"
#include "filter/sum_orders.h"

namespace nuqi {
namespace {

// Masks of several rows and columns: groups of neighbours, all lines of the mask first, and then
// the columns that remain of each (Rest).
struct Plane : SumRule {
  static constexpr int copies = 6;
  // The last whole step, two pixels and the last one can each have an order of their own.
  static constexpr Step steps[] = {
      {4, 1, {4}, {0}, 4}, {4, 1, {4}, {1}}, {2, 1, {2}, {2}}, {1, 1, {1}, {3}}};
  // There is no order for two taps, because filterPlane takes two columns as two groups of one.
  // The last kind, for a single pixel, rounds every product by itself.
  static constexpr GroupOrders orders[] = {
      {},
      {"0 0 0 0", "s0 s0 s0 s+0"},
      {},
      {"201 201 102 (0+1)+2", "s021 s012 s012 ((s+0)+1)+2"},
      {"1023 1023 1023 ((0+1)+2)+3", "s0123 s0123 s0123 (((s+0)+1)+2)+3"},
      {"10234 10234 10234 (((0+1)+2)+3)+4", "s01234 s01234 s01234 ((((s+0)+1)+2)+3)+4"},
  };
};
struct Rest : Plane {
  // These groups always follow others, so three taps need only the text with s. Their single pixel
  // adds tap 2 before tap 1, unlike in Plane.
  static constexpr GroupOrders orders[] = {
      {}, {}, {}, {"", "s021 s021 s021 ((s+0)+2)+1"}, {}, Plane::orders[5]};
};

struct Row : SumRule {
  static constexpr int copies = 4;
  static constexpr Step steps[] = {{4, 1, {4}, {0}}, {2, 1, {2}, {0}}, {1, 1, {1}, {1}}};
  // Only groups of 4 can follow one another in a row, so only they have a second text. The other
  // sizes cover the whole mask at once.
  static constexpr GroupOrders orders[] = {
      {},
      {},
      {"10 0+1", ""},
      {"201 (0+2)+1", ""},
      {"10+32 (0+1)+(2+3)", "s20+31 ((0+1)+(2+3))+s"},
      {"20134 (4+3)+((0+2)+1)", ""},
      {},
      {"20164+53 ((0+2)+1)+((4+3)+(6+5))", ""},
      {},
      {"(20164+53)78 (8+7)+(((0+2)+1)+((4+3)+(6+5)))", ""},
      {},
      {"(56a8+20197)+34 (((0+2)+1)+((4+3)+(6+5)))+((8+7)+(a+9))", ""},
      {},
      {"((201c+56b)+9a78)+34 ((((0+2)+1)+((4+3)+(6+5)))+((8+7)+(a+9)))+(c+b)", ""},
      {},
      {"((201e+56d)+9abc)+(84+73) "
       "((((0+2)+1)+((4+3)+(6+5)))+((8+7)+(a+9)))+((c+b)+(e+d))",
       ""},
  };
};

struct Column : SumRule {
  static constexpr int pixelDistance = 0, copies = 4;
  static constexpr Step steps[] = {{4, 1, {4}, {0}}, {1, 1, {1}, {1}}};
  // A single tap only ever follows groups of 4. With z in the place of s, the first group of 4
  // takes the same additions as later ones.
  static constexpr GroupOrders orders[] = {
      {},
      {"", "s0 0+s"},
      {},
      {"102 (0+1)+2", ""},
      {"3210+z (((z+0)+1)+2)+3", "3210+s (((s+0)+1)+2)+3"},
      {"01234 ((((z+0)+1)+2)+3)+4", ""},
  };
};

constexpr Orders twoLanes = "0+1";
constexpr Orders fourLanes = "(0+2)+(1+3)";
// Lanes 2 apart are added first, and the even half meets the odd half last. The lanes for floats
// begin with those 4 apart.
constexpr Orders eightLanes = "((0+2)+(4+6))+((1+3)+(5+7))";
constexpr Orders sixteenLanes = "(((0+4)+(8+c))+((2+6)+(a+e)))+(((1+5)+(9+d))+((3+7)+(b+f)))";

// Calls a function that gives a vector of results for the line under the first of them.
template <typename Sum>
void filterVectors(const Window<double>& window, double* dst, int64_t width, Sum sum) {
  for (int64_t x = 0; x < width; x += 4) {
    const int64_t elements = std::min<int64_t>(width - x, 4);
    Window<double> line = window;
    line.pixels += x;
    storeFirst(dst + x, elements, sum(line, elements));
  }
}

// Masks of 4, 8 and 12 taps go in groups of 4; 2 and the odd numbers from 3 to 15 have an order
// for the whole mask. One tap has none and must not come here: ownFilterCore_64f sends it to
// filterColumn.
void filterRow(const Window<double>& row, double* dst, int64_t width) {
  const int64_t taps = row.taps;
  if (taps <= 12 && taps % 4 == 0) return addGroups<Row, 4>(row, taps / 4, true, dst, width);
  if (taps == 2 || (taps < 16 && taps % 2 == 1)) {
    return unroll<16>([&](auto count) {
      if constexpr (count == 2 || (count > 1 && count % 2 == 1)) {
        if (taps == count) addGroups<Row, count>(row, 1, true, dst, width);
      }
    });
  }
  filterVectors(row, dst, width, [&](Window<double> line, int64_t elements) {
    // The first product starts the sum, and lanes are filled from the second tap on. So 22 taps
    // are taken as 1, 16, 4 and 1.
    __m256d sum = loadFirst(line.pixels, elements) * line.coefficient(0);
    line = line.from(0, 1), --line.taps;
    sum = addInLanes<sixteenLanes, 16, true>(line, elements, sum);
    sum = addInLanes<fourLanes, 4, false>(line, elements, sum);
    return addTaps<false>(line, elements, sum);
  });
}

void filterColumn(const Window<double>& column, double* dst, int64_t width,
                  bool sumsColumnsInGroups) {
  const int64_t taps = column.taps;
  if (taps < 3 || width < 16 || !sumsColumnsInGroups) {
    filterVectors(column, dst, width, [&](Window<double> line, int64_t elements) {
      // Full vectors and the shorter end of a row are summed in different lanes, so equal pixels
      // can give results there that differ in the last bits.
      if (elements == 4) {
        const __m256d sum = addInLanes<twoLanes, 2, true>(line, elements, __m256d());
        return addTaps<true>(line, elements, sum);
      }
      const __m256d sum = addInLanes<eightLanes, 8, true>(line, elements, __m256d());
      return addTaps<false>(line, elements, sum);
    });
  } else if (taps == 3) {
    addGroups<Column, 3>(column, 1, true, dst, width);
  } else if (taps == 5) {
    addGroups<Column, 5>(column, 1, true, dst, width);
  } else {
    // Seven taps are one group of 4 and three single ones. The second call goes on from the sums
    // that the first one left in dst, so it must come after it.
    addGroups<Column, 4>(column, taps / 4, true, dst, width);
    if (taps % 4 > 0)
      addGroups<Column, 1>(column.from(0, taps / 4 * 4), taps % 4, false, dst, width);
  }
}

void filterPlane(const Window<double>& window, double* dst, int64_t width) {
  switch (window.taps) {
    case 2:
      return addGroups<Plane, 1>(window, 2, true, dst, width);
    case 3:
    case 6:
      return addGroups<Plane, 3>(window, window.taps / 3, true, dst, width);
    case 5:
      return addGroups<Plane, 5>(window, 1, true, dst, width);
  }
  // Takes enough columns off the end to leave a multiple of 4: 9 is 4 + 5, 10 is 4 + 6 and 7 is 4
  // + 3. As 2, 3, 5 and 6 are handled above, at least one group of 4 remains to start the sum.
  constexpr int rests[] = {0, 5, 6, 3};
  const int rest = rests[window.taps % 4];
  const Window<double> last = window.from(0, window.taps - rest);
  addGroups<Plane, 4>(window, (window.taps - rest) / 4, true, dst, width);
  if (rest == 5) return addGroups<Rest, 5>(last, 1, false, dst, width);
  // Six columns are two groups of 3, the first of them for all lines before the calls return to
  // none of the groups of 4.
  if (rest > 0) addGroups<Rest, 3>(last, rest / 3, false, dst, width);
}

}  // namespace

void ownFilterCore_64f(Image<const double> windows, Image<double> dst, const Region& part,
                       const Mask& mask, const double* coefficients, int64_t direction,
                       bool sumsColumnsInGroups) {
  Window<double> window = {windows.pixels, mask.height,  windows.step, mask.width,
                           sizeof(double), coefficients, direction};
  const bool isColumn = mask.width == 1;
  // The column is turned into one line with a tap in each source row. A mask of a single pixel
  // comes this way too, with one tap.
  if (isColumn) window.lines = 1, window.taps = mask.height, window.pixelStep = windows.step;
  // The window moves down a row after each pass, while the coefficients stay the same.
  for (int64_t y = 0; y < part.height; ++y, window.pixels = windows.row(y)) {
    if (isColumn) {
      filterColumn(window, dst.row(y), part.width, sumsColumnsInGroups);
    } else if (mask.height == 1) {
      filterRow(window, dst.row(y), part.width);
    } else {
      filterPlane(window, dst.row(y), part.width);
    }
  }
}

}  // namespace nuqi
