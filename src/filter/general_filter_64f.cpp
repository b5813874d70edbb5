// The general filter for doubles. As for floats, the summation order is part of the results. Masks
// of one row, masks of one column and all others have orders of their own.
#include "filter/general_filter.h"
#include "filter/general_filter_sparse.h"

namespace nuqi {
namespace {

// Masks with several rows and columns. Groups of neighbouring taps come first, for all lines, and
// then the remaining taps of each line (Rest).
struct Plane : SumRule {
  // The last full step, a step of two pixels and the last pixel can each have an order of their
  // own.
  static constexpr Step steps[] = {
      {4, 1, {4}, {0}, 4}, {4, 1, {4}, {1}}, {2, 1, {2}, {2}}, {1, 1, {1}, {3}}};
  // The index is the number of taps in a group. The first string is for the group that starts the
  // sums, the second for groups that continue a sum s.
  static constexpr GroupOrders orders[] = {
      {},
      {"0 0 0 0", "s0 s0 s0 s+0"},
      {"01 01 01 0+1", "s01 s01 s01 (s+0)+1"},
      {"201 201 102 (0+1)+2", "s021 s012 s012 ((s+0)+1)+2"},
      {"1023 1023 1023 ((0+1)+2)+3", "s0123 s0123 s0123 (((s+0)+1)+2)+3"},
      {"10234 10234 10234 (((0+1)+2)+3)+4", "s01234 s01234 s01234 ((((s+0)+1)+2)+3)+4"},
  };
};
// Orders for the taps left over after Plane's groups of four. Three taps are added as 0, 2, 1
// here, but as 0, 1, 2 in Plane, so the two tables aren't interchangeable.
struct Rest : Plane {
  // The first string for 3 taps is empty because filterPlane runs a group of 4 before it gets
  // here.
  static constexpr GroupOrders orders[] = {
      {}, {}, {}, {"", "s021 s021 s021 ((s+0)+2)+1"}, {}, Plane::orders[5]};
};

// Masks of one row, with up to 15 taps in a single group. Taps from 10 on are written as letters,
// so 15 taps end with e.
struct Row : SumRule {
  static constexpr Step steps[] = {{4, 1, {4}, {0}}, {2, 1, {2}, {0}}, {1, 1, {1}, {1}}};
  // Entry 4 needs a second string, since 8 and 12 taps are summed as groups of four. The empty
  // entries are tap counts that filterRow handles in other ways.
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

// Masks of one column, where the next tap is one image row further down. Single taps have no
// starting order, as they follow groups of four.
struct Column : SumRule {
  static constexpr int pixelDistance = 0;
  static constexpr Step steps[] = {{4, 1, {4}, {0}}, {1, 1, {1}, {1}}};
  static constexpr GroupOrders orders[] = {
      {},
      {"", "s0 0+s"},
      {},
      {"102 (0+1)+2", ""},
      {"3210+z (((z+0)+1)+2)+3", "3210+s (((s+0)+1)+2)+3"},
      {"01234 ((((z+0)+1)+2)+3)+4", ""},
  };
};

// These orders say how partial sums are joined at the end, so changing the brackets changes the
// rounding.
constexpr Orders twoLanes = "0+1";
constexpr Orders fourLanes = "(0+2)+(1+3)";
constexpr Orders eightLanes = "((0+2)+(4+6))+((1+3)+(5+7))";
constexpr Orders sixteenLanes = "(((0+4)+(8+c))+((2+6)+(a+e)))+(((1+5)+(9+d))+((3+7)+(b+f)))";

// Computes the results vector by vector. sum(line, elements) gets the pixels under the mask of the
// vector's first result.
template <typename Sum>
void filterVectors(const Window<double>& window, const SumTile<double>& tile, Sum sum) {
  for (int64_t y = 0; y < tile.region.height; ++y) {
    for (int64_t x = 0; x < tile.region.width; x += 4) {
      // A width of 10 gives vectors of 4, 4 and 2 elements. The count limits loads and stores,
      // because the pixels after the last window may be unreadable.
      const int64_t elements = std::min<int64_t>(tile.region.width - x, 4);
      Window<double> line = window;
      // The line step is in bytes, while x counts doubles.
      line.pixels = movedBy(y * window.lineStep, window.pixels) + x;
      toRegister(sum(line, elements)).storeFirst(tile.results.row(y) + x, elements);
    }
  }
}

void filterRow(const Window<double>& row, const SumTile<double>& tile) {
  const int64_t taps = row.taps;
  if (taps <= 12 && taps % 4 == 0) return addGroups<Row, 4>(row, taps / 4, true, true, tile);
  if (taps == 2 || (taps < 16 && taps % 2 == 1)) {
    // Turns the run-time count into a template argument. A single tap would match nothing here and
    // leave the tile unwritten, but masks of width 1 go to filterColumn.
    return unroll<16>([&](auto count) {
      if constexpr (count == 2 || (count > 1 && count % 2 == 1)) {
        if (taps == count) addGroups<Row, count>(row, 1, true, true, tile);
      }
    });
  }
  // Left are 6, 10, 14 and all counts from 16 on. For example, 22 taps are summed as 1 + 16 + 4 +
  // 1.
  filterVectors(row, tile, [&](Window<double> line, int64_t elements) {
    __m256d sum = loadFirst(line.pixels, elements) * line.coefficient(0);
    // The first tap is already in the sum, so the count must drop along with the move, or the
    // lanes would run past the mask.
    line = line.from(0, 1), --line.taps;
    sum = addInLanes<sixteenLanes, 16, true>(line, elements, sum);
    sum = addInLanes<fourLanes, 4, false>(line, elements, sum);
    return addTaps<false>(line, elements, sum);
  });
}

void filterColumn(const Window<double>& column, const SumTile<double>& tile, bool sumsInGroups) {
  const int64_t taps = column.taps, rest = taps % 4;
  // The tile's width takes part in this choice, so a different split into tiles can change the
  // rounding.
  if (taps < 3 || tile.region.width < 16 || !sumsInGroups) {
    filterVectors(column, tile, [&](Window<double> line, int64_t elements) {
      // The last one to three columns use eight partial sums instead of two, and can therefore
      // round differently from the full vectors.
      if (elements == 4) {
        const __m256d sum = addInLanes<twoLanes, 2, true>(line, elements, __m256d());
        return addTaps<true>(line, elements, sum);
      }
      const __m256d sum = addInLanes<eightLanes, 8, true>(line, elements, __m256d());
      return addTaps<false>(line, elements, sum);
    });
  } else if (taps == 3) {
    addGroups<Column, 3>(column, 1, true, true, tile);
  } else if (taps == 5) {
    addGroups<Column, 5>(column, 1, true, true, tile);
  } else {
    // With 7 taps, this sums one group of four, and the call below adds three single taps. The
    // last flag tells which call completes the results.
    addGroups<Column, 4>(column, taps / 4, true, rest == 0, tile);
    if (rest > 0) addGroups<Column, 1>(column.from(0, taps - rest), rest, false, true, tile);
  }
}

template <typename Tile>
void filterPlane(const Window<double>& window, Tile& tile) {
  // These counts can't take the path below: with 3, 5 or 6 taps, no group of four would be left to
  // start the sums, and with 2, the rest would exceed the taps.
  switch (window.taps) {
    case 2:
      return addGroups<Plane, 2>(window, 1, true, true, tile);
    case 3:
    case 6:
      return addGroups<Plane, 3>(window, window.taps / 3, true, true, tile);
    case 5:
      return addGroups<Plane, 5>(window, 1, true, true, tile);
  }
  // After groups of 4 taps, the rest is one group of 5, two groups of 3, or one group of 3.
  constexpr int rests[] = {0, 5, 6, 3};
  // So 8 taps are 4 + 4, 9 are 4 + 5, 10 are 4 + 3 + 3, and 11 are 4 + 4 + 3.
  const int rest = rests[window.taps % 4];
  const Window<double> last = window.from(0, window.taps - rest);
  addGroups<Plane, 4>(window, (window.taps - rest) / 4, true, rest == 0, tile);
  if (rest == 5) return addGroups<Rest, 5>(last, 1, false, true, tile);
  if (rest > 0) addGroups<Rest, 3>(last, rest / 3, false, true, tile);
}

}  // namespace

// Describes the mask as a window of lines and taps, splits the part into tiles and picks the
// summation by the mask's shape. A 1 x 1 mask counts as a column.
void ownFilterCore_64f(Image<const double> windows, Image<double> dst, const Region& part,
                       const Mask& mask, const double* coefficients, int64_t direction,
                       bool sumsColumnsInGroups) {
  Window<double> all = {windows.pixels, mask.height,  windows.step, mask.width,
                        sizeof(double), coefficients, direction};
  const bool isColumn = mask.width == 1;
  // A column becomes one line whose taps are a row apart. The line step stays the image's, as
  // filterVectors still needs it to get from one result row to the next.
  if (isColumn) all.lines = 1, all.taps = mask.height, all.pixelStep = windows.step;
  if (!isColumn && mask.height > 1) {
    return filterTiles(
        all, dst, part, 1, [](const auto& window, auto& tile) { filterPlane(window, tile); });
  }
  forEachTile(all, dst, part, 1, [=](const Window<double>& window, const SumTile<double>& tile) {
    if (isColumn) {
      filterColumn(window, tile, sumsColumnsInGroups);
    } else {
      filterRow(window, tile);
    }
  });
}

}  // namespace nuqi
