// The summation orders of floats under a mask, as plain rules for tests.
#pragma once

#include <array>
#include <cctype>
#include <functional>
#include <map>
#include <string>
#include <vector>

#include "tests/support/exact_buffer.h"
#include "tests/support/neighbourhood.h"

namespace nuqi::test {

// A part of a region. Sums start anew in each part.
struct Part {
  // In results, relative to the region. The source pixels needed extend further, by the size of
  // the mask.
  int x, y, width, height;
};

// Under a mask of two pixels, a mirrored edge is two results wide. These are the parts that extend
// to the first of them. Later parts overwrite the results of earlier ones.
struct Reach {
  bool edges = false;   // top and bottom parts whose border is in memory
  bool inside = false;  // of regions smaller than two masks
};

// Splits a region into its inside and its edges. With one pixel on each side of the mask's centre
// and no side in memory, 10 x 8 gives the inside {1, 1, 8, 6}, the rows {0, 0, 10, 1} and {0, 7,
// 10, 1}, and the columns {0, 1, 1, 6} and {9, 1, 1, 6}. Callers must keep this order, since parts
// may overlap.
inline std::vector<Part> partsOf(NuqSize region, const Mask& mask, NuqBorderType type,
                                 const Reach& reach = {}) {
  const int left = static_cast<int>(mask.left), top = static_cast<int>(mask.top);
  const int right = static_cast<int>(mask.right()), below = static_cast<int>(mask.below());
  const int width = region.width, height = region.height;
  // Without a border to construct, or without room for an inside, sums run through the whole
  // region.
  if (isAllInMemory(type) || width <= mask.width || height <= mask.height) {
    return {{0, 0, width, height}};
  }
  const auto has = [=](NuqBorderInMemory side) { return (type & side) != 0; };
  const bool isMirror = (type & 0xF) == nuqBorderMirror;
  // Then the mirrored edge is two results wide.
  const bool isPairBelow = isMirror && mask.height == 2 && !has(nuqBorderInMemoryBottom);
  const bool isPairRight = isMirror && mask.width == 2 && !has(nuqBorderInMemoryRight);
  // The first column and row of the right and bottom edges.
  const int endX = width - (isPairRight ? 2 : right), endY = height - (isPairBelow ? 2 : below);

  std::vector<Part> parts = {{left, top, endX - left, endY - top}};
  if (reach.inside && (width < 2 * mask.width || height < 2 * mask.height)) {
    // The additional column or row is overwritten by an edge part later. It still matters, because
    // the width and height of a part decide how its other sums are grouped.
    parts = {{left, top, width - right - left, height - below - top}};
  }
  // A row part whose border is in memory leaves the corners to the side columns; otherwise it
  // spans the full width and includes them.
  const auto add = [&](bool isInMemory, int y, int rows) {
    const int x = isInMemory ? left : 0, end = reach.edges ? width - right : endX;
    if (rows > 0) parts.push_back({x, y, (isInMemory ? end : width) - x, rows});
  };
  add(has(nuqBorderInMemoryTop), 0, top);
  add(has(nuqBorderInMemoryBottom), endY, height - endY);
  // The side columns extend over the top and bottom rows exactly where those parts left out the
  // corners.
  const int y = has(nuqBorderInMemoryTop) ? 0 : top;
  const int rows = (has(nuqBorderInMemoryBottom) ? height : endY) - y;
  // Side columns are separate parts even if their own border is in memory.
  if (left > 0) parts.push_back({0, y, left, rows});
  if (endX < width) parts.push_back({endX, y, width - endX, rows});
  return parts;
}

// For one channel of a part: the pixels under its masks, relative to the first pixel of the first
// mask, and the sums, row by row.
using PixelAt = std::function<float(int x, int y)>;
using Sums = std::vector<std::vector<float>>;

// Running sums of columns, updated from row to row, and running sums along these.
struct CarriedSums {
  // Each sum adds up the mask's columns on its own, without a running sum.
  bool isDirect = false;
  // Under masks at least 16 pixels wide, a row's first sum is built from eight partial sums.
  bool startsInLanes = false;
  // Four neighbouring sums move along the row in steps of four columns.
  bool isByFours = false;
  bool startsInPairs = false;  // groups of four are summed as two pairs
  int offset = 0;              // added to all values

  // First sums each column over the height of the mask, then derives each row of results from
  // these column sums. The rounding errors of the column sums carry over to all later rows, as
  // they depend on the order of the updates.
  Sums operator()(const Part& part, const Mask& mask, const PixelAt& at) const {
    const int width = static_cast<int>(mask.width), height = static_cast<int>(mask.height);
    // The four spare zeros let groups of four read past the last column. Such groups only enter
    // running sums that no result uses any more.
    std::vector<float> columns(part.width + width + 4);
    for (int x = 0; x < part.width + width - 1; ++x) {
      for (int y = 0; y < height; ++y) columns[x] += at(x, y) + static_cast<float>(offset);
    }
    Sums sums;
    for (int y = 0; y < part.height; ++y) {
      CarriedSums row = *this;
      // Under a mask one pixel wide, a sum is just its column, so there is nothing to run along
      // the row.
      row.isDirect = isDirect || (isByFours && width == 1);
      sums.push_back(isByFours && width > 1 ? sumsByFours(columns, part.width, width)
                                            : row.sumsOf(columns, part.width, width));
      // The row below the last mask isn't part of the source pixels of this part, so it must not
      // be read.
      if (y == part.height - 1) break;
      for (int x = 0; x < part.width + width - 1; ++x) {
        // The offset cancels out here. The difference is formed before it is added, which decides
        // the rounding.
        columns[x] += at(x, y + height) - at(x, y);
      }
    }
    return sums;
  }

 private:
  std::vector<float> sumsOf(const std::vector<float>& c, int count, int width) const {
    std::vector<float> sums = {firstSum(c, width)};
    for (int x = 1; x < count; ++x) {
      // The difference between the entering and the leaving column comes first, then the previous
      // sum.
      float sum = sums.back() + (c[x - 1 + width] - c[x - 1]);
      if (isDirect) sum = firstSum({c.begin() + x, c.begin() + x + width}, width);
      sums.push_back(sum);
    }
    return sums;
  }

  float firstSum(const std::vector<float>& c, int width) const {
    float sum = 0;
    int i = 0;
    // At width 35, columns 0 to 31 go into the eight partial sums in two rounds, and columns 32 to
    // 34 are added one by one. Narrower masks add all columns from left to right.
    if (startsInLanes && width >= 16) {
      std::array<float, 8> a{};
      for (; i + 16 <= width; i += 16) {
        for (int k = 0; k < 8; ++k) a[k] = (c[i + k] + c[i + 8 + k]) + a[k];
      }
      sum = ((a[0] + a[4]) + (a[2] + a[6])) + ((a[1] + a[5]) + (a[3] + a[7]));
    }
    for (; i < width; ++i) sum += c[i];
    return sum;
  }

  // Keeps four running sums, one for each x % 4, over the largest multiple of four columns that
  // fits the mask. The rest is added for each result only. At width 6, running[0] starts with
  // columns 0 to 3 and the first result adds 4 and 5; then 4 to 7 enter and 0 to 3 leave, which is
  // the start for x = 4.
  std::vector<float> sumsByFours(const std::vector<float>& s, int count, int width) const {
    const int rest = width % 4, whole = width - rest;
    std::vector<float> sums(count), running(4), fours(s.size());
    for (int x = 0; x < whole; ++x) {
      const float four = startsInPairs ? (s[x] + s[x + 1]) + (s[x + 2] + s[x + 3])
                                       : ((s[x + 1] + s[x + 2]) + s[x + 3]) + s[x];
      const float three = s[x + 1] + (s[x + 2] + s[x + 3]);
      // With one column left over, only three columns are stored, as s[x] is subtracted together
      // with them later.
      fours[x] = rest == 1 ? three : four;
      running[x % 4] += rest == 1 ? s[x] + three : four;
    }
    for (int x = 0; x < count; ++x) {
      const int y = whole + x;
      float& v = running[x % 4];
      float entering = 0;
      sums[x] = v;
      if (rest == 0) {
        entering = ((s[y + 1] + s[y + 2]) + s[y + 3]) + s[y];
      } else if (rest == 1) {
        sums[x] = v + s[y];
        entering = s[y + 1] + (s[y + 2] + s[y + 3]);
      } else if (rest == 2) {
        sums[x] = v + (s[y + 1] + s[y]);
        entering = (s[y + 1] + s[y]) + (s[y + 2] + s[y + 3]);
      } else {
        const float three = (s[y + 2] + s[y + 1]) + s[y];
        sums[x] = v + three;
        entering = s[y + 3] + three;
      }
      // Must come before the update of v: under masks 2 or 3 pixels wide, whole is 0 and y equals
      // x, so the same group enters and leaves and v stays 0.
      fours[y] = entering;
      // With one column left over, the update starts from the finished result, which already
      // contains s[y]; only the three columns after it have to enter.
      v = rest == 1 ? (sums[x] - (s[x] + fours[x])) + entering : (entering - fours[x]) + v;
    }
    return sums;
  }
};

// Evaluates a formula of sums and differences in the order in which it is written.
class Formula {
 public:
  using Values = std::function<float(const std::string&)>;

  // Formulas must be well formed and without spaces, since a sum ends at the first character after
  // a term that is neither + nor -. In "(x1+x2)+x0", x0 is added last.
  static float evaluate(const std::string& text, const Values& values) {
    const char* at = text.c_str();
    return sum(at, values);
  }

 private:
  // Operators apply from left to right with equal rank, and each step is rounded to float. Stops
  // at a closing parenthesis or at the end of the text.
  static float sum(const char*& at, const Values& values) {
    float result = term(at, values);
    while (*at == '+' || *at == '-') {
      const bool isAdded = *at++ == '+';
      const float next = term(at, values);
      result = isAdded ? result + next : result - next;
    }
    return result;
  }
  static float term(const char*& at, const Values& values) {
    if (*at == '(') {
      const float result = sum(++at, values);
      // Skips the closing parenthesis, at which the inner sum has stopped.
      ++at;
      return result;
    }
    std::string name;
    while (std::isalnum(*at) != 0) name += *at++;
    return values(name);
  }
};

// A summation order for single-channel 32f images. Rows are summed in groups of columns: vectors
// (V), the last vector (L), and the remainder in groups of four, two and one. The phases of rows
// are those of filter/box_floats.h: First (F), Priming (P), Accumulated (A), Steady (S), Closing
// (C) and Last (E).
struct FloatOrder {
  // The step applies to each combination of a letter in groups and a letter in phases.
  struct Step {
    const char* groups;
    const char* phases;
    const char* formula;
  };
  // Partial sums by name. In all formulas, x0 is the first pixel under the mask, z0 the eighth from
  // the end, and e0 the first one of the last whole group of eight. P is the sum of the pixels
  // before z0 unless it is listed here, or of the first four under masks 7 pixels wide. A is the
  // sum of all groups of eight before e0.
  std::map<std::string, std::string> partials;
  // The sum of a row on its own. Other formulas call it R.
  std::vector<Step> sums;
  // The sum including the running sum r, if this isn't simply added.
  std::vector<Step> totals = {};

  // The first match wins, so the order within a list matters: in order 82, column group L uses its
  // own step except in phase E, where it falls through to the step for VL. An empty result means
  // that there is no special formula.
  static std::string find(const std::vector<Step>& steps, char group, char phase) {
    for (const auto& [groups, phases, formula] : steps) {
      if (std::string(groups).find(group) != std::string::npos &&
          std::string(phases).find(phase) != std::string::npos) {
        return formula;
      }
    }
    return "";
  }
};

// The orders by mask width. Widths that aren't listed use the order 80 + width % 8.
inline const std::map<int, FloatOrder>& floatOrders() {
  // Each entry lists its partials, sums and totals, in this order. The map is built on the first
  // call and never destroyed, so pointers to its entries stay valid.
  static const auto* const orders = new std::map<int, FloatOrder>{
      {3,
       {{},
        {{"V", "FPSCE", "(x1+x2)+x0"}, {"VL421", "FPASCE", "(x0+x1)+x2"}},
        {{"V", "CE", "((x1+x2)+r)+x0"}}}},
      {5,
       {{},
        {{"V", "FPS", "x0+((x1+x3)+(x2+x4))"},
         {"VL", "FPASCE", "(x0+x1)+(x3+(x2+x4))"},
         {"4", "FPS", "x0+((x1+x4)+(x2+x3))"},
         {"2", "FPASCE", "(x0+x1)+(x4+(x2+x3))"},
         {"1", "FPASCE", "x4+((x0+x1)+(x2+x3))"}},
        {{"V", "CE", "x0+(r+((x1+x3)+(x2+x4)))"},
         {"4", "A", "r+((x0+x1)+(x4+(x2+x3)))"},
         {"4", "CE", "x0+(x3+((x1+r)+(x2+x4)))"}}}},
      {7,
       {{},
        {{"VL", "FPS", "(x2+(x3+x4))+((x0+x1)+(x5+x6))"},
         {"4", "FPS", "(x4+(x5+x6))+P"},
         {"2", "FPS", "(x5+x6)+(x4+P)"},
         {"1", "FPASC", "(x6+(x4+x5))+P"}},
        {{"VL", "A", "(x2+(x3+x4))+((x5+x6)+(r+(x0+x1)))"},
         {"VL", "C", "((x1+r)+(x0+x5))+((x2+x4)+(x3+x6))"},
         {"4", "AC", "(r+(x4+(x5+x6)))+P"},
         {"2", "AC", "(x5+(x6+r))+(x4+P)"},
         {"V", "E", "x0+((x2+(x3+x4))+((x1+r)+(x5+x6)))"},
         {"L", "E", "((x1+r)+(x0+x5))+((x2+x4)+(x3+x6))"},
         {"4", "E", "x0+((x6+(x3+x5))+((x2+r)+(x1+x4)))"},
         {"2", "E", "x0+((x5+(x3+x6))+((x2+r)+(x1+x4)))"},
         {"1", "E", "r+((x2+(x0+x1))+((x3+x4)+(x5+x6)))"}}}},
      {9,
       {{},
        {{"VL", "FPS", "x0+(((x1+x5)+(x6+x7))+((x2+x4)+(x3+x8)))"},
         {"4", "FPASCE", "x0+(((x1+x5)+(x6+x8))+((x2+x4)+(x3+x7)))"},
         {"2", "FPS", "(x0+x4)+((x3+(x1+x2))+((x5+x8)+(x6+x7)))"},
         {"1", "FPASCE", "(x5+(x4+x8))+(x7+(x6+((x0+x1)+(x2+x3))))"}},
        {{"VL", "A", "r+(((x2+x4)+(x3+x8))+((x6+x7)+(x5+(x0+x1))))"},
         {"VL", "CE", "x0+(x2+(((x1+r)+(x5+x6))+((x3+x4)+(x7+x8))))"},
         {"2", "ACE", "((x5+r)+(x7+(x4+x8)))+((x2+x3)+(x6+(x0+x1)))"}}}},
      {11,
       {{{"P", "(x0+x1)+x2"}, {"Q", "(x8+x9)+x10"}, {"q", "x8+(x9+x10)"}},
        {{"VL", "FPASCE", "((((P+x4)+x3)+x7)+(x5+x6))+Q"},
         {"4", "FPS", "P+((((x3+x4)+x7)+(x5+x6))+q)"},
         {"2", "FPS", "((((P+x4)+x10)+x9)+((x3+x6)+(x5+x7)))+x8"},
         {"1", "FPASCE", "(((P+x4)+x5)+(x3+(x6+x7)))+q"}},
        {{"4", "AC", "(r+((((x3+x4)+x7)+(x5+x6))+q))+P"},
         {"4", "E", "(r+((((x3+x4)+x7)+(x5+x6))+Q))+P"},
         {"2", "AC", "((r+x3)+(x6+x7))+(((P+x4)+x5)+Q)"},
         {"2", "E", "(((r+x3)+(x6+x7))+(((P+x4)+x5)+(x8+x10)))+x9"}}}},
      {13,
       {{{"P", "((x0+x4)+x1)+(x2+x3)"}, {"Q", "((x8+x12)+x9)+(x10+x11)"}},
        {{"VL", "FPASCE", "((P+x7)+(x5+x6))+Q"},
         {"4", "FPS", "P+(((x5+x6)+x7)+(x8+((x9+x12)+(x10+x11))))"},
         {"2", "FPS", "(((P+x8)+x12)+(x10+x11))+((x5+x6)+(x7+x9))"},
         {"1", "FPASCE", "(((P+x8)+x9)+(x5+(x6+x7)))+((x10+x11)+x12)"}},
        {{"4", "AC", "(r+(((x5+x6)+x7)+(x8+((x9+x12)+(x10+x11)))))+P"},
         {"4", "E", "(r+(((x5+x6)+x7)+Q))+P"},
         {"2", "ACE", "(((r+x5)+(x6+x7))+(((P+x8)+x9)+(x10+x12)))+x11"}}}},
      {15,
       {{{"P", "((x0+x4)+(x1+x5))+((x2+x3)+x6)"}, {"Q", "((x8+x12)+(x9+x13))+((x10+x11)+x14)"}},
        {{"VL", "FPASCE", "(P+x7)+Q"},
         {"4", "FPASC", "P+(x7+Q)"},
         {"2", "FPS", "((((P+x8)+x10)+(x7+x9))+((x11+x13)+x14))+x12"},
         {"1", "FPASCE", "(((P+x8)+x9)+x7)+((x10+x11)+((x12+x14)+x13))"}},
        {{"4", "E", "(r+(x7+Q))+P"},
         {"2", "AC", "((r+x7)+((P+x8)+x9))+((x10+x11)+((x12+x14)+x13))"},
         {"2", "E", "(((r+x7)+((P+x8)+x9))+((x10+x11)+(x12+x13)))+x14"}}}},
      {80,
       {{{"first", "A"}},
        {{"VL", "FPASCE", "(((z1+z5)+(z6+z7))+(z2+(z3+z4)))+(P+z0)"},
         {"4", "FPS", "(((z1+z6)+(z5+z7))+(z2+z3))+(z4+(P+z0))"},
         {"2", "F", "(((z4+z5)+(z6+z7))+(z2+(z1+z3)))+(P+z0)"},
         {"2", "PASCE", "(((z4+z5)+(z6+z7))+(z3+(z1+z2)))+(P+z0)"},
         {"1", "FP", "(z4+z5)+((z6+((z0+z1)+((z2+P)+z3)))+z7)"},
         {"1", "ASCE", "(z4+z5)+(z7+(z6+(P+((z0+z1)+(z2+z3)))))"}},
        {{"4", "AC", "P+(((z6+(z0+z1))+(z7+(z4+z5)))+(r+(z2+z3)))"},
         {"4", "E", "P+(((r+z3)+(z2+(z0+z1)))+((z4+z5)+(z6+z7)))"}}}},
      {81,
       {{{"first", "A+e0"}},
        {{"VL", "FPASCE", "P+(((z0+z7)+(z4+z5))+((z1+z3)+(z2+z6)))"},
         {"42", "F", "(((z4+z7)+(z5+z6))+(z1+(z0+z2)))+(P+z3)"},
         {"42", "PASCE", "(((z4+z7)+(z5+z6))+(z2+(z0+z1)))+(P+z3)"},
         {"1", "FP", "(z4+z7)+(z6+(z5+((z0+z3)+(z2+(P+z1)))))"},
         {"1", "ASCE", "(z4+z7)+(z6+(z5+(P+((z0+z3)+(z1+z2)))))"}},
        {{"4", "ACE", "P+(((z4+z7)+(z5+z6))+((r+z2)+(z1+(z0+z3))))"}}}},
      {82,
       {{{"first", "A+(e0+e1)"}},
        {{"L", "FPASC", "(((z7+z6)+(z3+z4))+((z5+P)+(z1+z0)))+z2"},
         {"VL", "FPASCE", "P+(((z7+((z3+z4)+z6))+(z5+z1))+(z0+z2))"},
         {"4", "F", "(((z7+z3)+(z6+z5))+((z4+z2)+(z1+P)))+z0"},
         {"4", "PS", "(((z7+z3)+(z6+z5))+((z4+z0)+z1))+(z2+P)"},
         {"2", "F", "(((z7+z6)+(z3+z5))+((z4+z2)+(z1+z0)))+P"},
         {"2", "PASCE", "(((z7+z6)+(z3+z5))+((z4+z0)+z1))+(z2+P)"},
         {"1", "FPA", "((z6+z3)+((z4+(z2+((z0+P)+z1)))+z5))+z7"},
         {"1", "SCE", "((z6+z3)+((z4+(P+(z2+(z0+z1))))+z5))+z7"}},
        {{"4", "ACE", "(((z7+z3)+(z6+z5))+((z4+((z0+z1)+z2))+r))+P"}}}},
      {83,
       {{{"first", "(e2+A)+(e0+e1)"}},
        {{"VL", "FPASCE", "P+(((((z2+z3)+z5)+z4)+((z0+z1)+z7))+z6)"},
         {"42", "FPASCE", "(((z6+z7)+(z2+z5))+((z4+z3)+z0))+(P+z1)"},
         {"1", "FPA", "(((z5+z2)+((z3+(z1+(P+z0)))+z4))+z7)+z6"},
         {"1", "SCE", "(((z5+z2)+((z3+(P+(z1+z0)))+z4))+z7)+z6"}},
        {{"4", "A", "((z6+z7)+(z2+z5))+((z4+z3)+((z1+(z0+P))+r))"},
         {"4", "CE", "(((z6+z7)+(z2+z5))+((z4+z3)+((z0+z1)+r)))+P"}}}},
      {84,
       {{{"first", "(e2+(e3+A))+(e0+e1)"}},
        {{"VL", "FPASCE", "P+((((z0+z4)+z7)+(z1+z2))+((z3+z6)+z5))"},
         {"4", "FPS", "P+(((z1+z6)+((z0+z4)+z3))+((z2+z5)+z7))"},
         {"2", "FPASCE", "(((z1+z6)+(z3+z4))+((z2+z5)+z7))+(P+z0)"},
         {"1", "FPASCE", "((((z0+z4)+z1)+((P+z2)+z3))+z6)+(z5+z7)"}},
        {{"4", "ACE", "P+(((z1+z6)+((z0+z4)+z3))+((z2+z5)+(z7+r)))"}}}},
      {85,
       {{{"first", "(e2+(e3+A))+(e1+(e0+e4))"}},
        {{"VL", "FPASCE", "P+(((((z0+z1)+z3)+z2)+(z6+z7))+(z4+z5))"},
         {"4", "FPS", "((z0+z3)+(z2+(P+z1)))+((z4+z6)+(z5+z7))"},
         {"2", "FPASCE", "(((z0+z2)+(z1+z7))+((z4+z5)+z6))+(P+z3)"},
         {"1", "FPASCE", "(((z0+z3)+(z2+(P+z1)))+(z5+z7))+(z4+z6)"}},
        {{"4", "ACE", "(r+((z0+z3)+(z2+(P+z1))))+((z4+z6)+(z5+z7))"}}}},
      {86,
       {{{"first", "((e2+e3)+(A+e5))+((e0+e4)+e1)"}},
        {{"VL", "FPASCE", "(((z5+z7)+(z6+(z0+z2)))+((z1+z4)+z3))+P"},
         {"4", "FPS", "((z7+(z2+(z1+(z0+P))))+z3)+((z5+z6)+z4)"},
         {"2", "FPASCE", "(((z7+z1)+(z0+z6))+((z4+z3)+z5))+(P+z2)"},
         {"1", "FPASCE", "(((z2+((z0+P)+z1))+z7)+(z4+z6))+(z3+z5)"}},
        {{"4", "ACE", "((z7+(z2+(z1+(z0+P))))+(z3+r))+((z5+z6)+z4)"}}}},
      {87,
       {{{"first", "((e3+A)+(e2+e6))+((e5+e0)+(e4+e1))"}},
        {{"VL", "FPASCE", "((z4+z6)+(z5+z0))+(((P+z1)+z2)+(z3+z7))"},
         {"4", "FPS", "(((z6+z7)+((z0+(z1+P))+z3))+z2)+(z4+z5)"},
         {"2", "FPASCE", "(((z6+z7)+(z0+z3))+((z5+z2)+z4))+(P+z1)"},
         {"1", "FPASCE", "(((((P+z1)+z0)+(z3+z5))+(z2+z4))+z7)+z6"}},
        {{"4", "ACE", "(((z6+z7)+((z0+(z1+P))+z3))+(z2+r))+(z4+z5)"}}}},
  };
  return *orders;
}

// The expected sums of single-channel 32f images, or their means.
class FloatSums {
 public:
  // Selects one of three methods: plain running sums for narrow cases, hand-written orders for
  // masks 2, 4 or 6 pixels wide, and the table of formulas for the others. The object keeps a
  // reference to the pixel function, which must outlive it.
  FloatSums(const Part& part, const Mask& mask, const PixelAt& at, bool isMean)
      : region_(part),
        width_(static_cast<int>(mask.width)),
        height_(static_cast<int>(mask.height)),
        at_(at),
        isMean_(isMean) {
    isNarrow_ = part.width <= 8 || part.height == 1 || width_ == 1 || height_ == 1;
    lanes_ = width_ == 2 || width_ == 4 || width_ == 6 ? 4 : 8;
    vectors_ = part.width / lanes_ * lanes_;
    const auto known = floatOrders().find(width_);
    // A null order_ tells the other methods that no formula applies.
    if (isNarrow_ || lanes_ == 4) return;
    order_ = &(known != floatOrders().end() ? known->second : floatOrders().at(80 + width_ % 8));
  }

  // Adds rows of sums to a running total per column and subtracts each row once it has left the
  // mask. With 5 result rows and a mask 3 high, the seven source rows have the phases F, P, S, S,
  // C, C and E; with 2 result rows and a mask 5 high, the six are F, A, A, A, C and E.
  Sums operator()() const {
    const int height = region_.height, last = height + height_ - 2;
    const int kept = std::min(height, height_);
    const float area = static_cast<float>(width_) * static_cast<float>(height_);
    const bool isFive = width_ == 5 && !isNarrow_;
    // For masks 5 pixels wide, the scale is rounded in two steps, 0.2f and then the division by
    // the height, which can differ in the last bit from 1 / area.
    const float scale = !isMean_ ? 1 : isFive ? 0.2f / static_cast<float>(height_) : 1 / area;
    Sums results, sums;
    std::vector<float> running(region_.width);
    for (int y = 0; y <= last; ++y) {
      // The result row that this source row completes; negative until the first mask is filled.
      const int result = y - height_ + 1;
      const char phase =
          y == last      ? 'E'
          : result >= 0  ? (result < height - height_ ? 'S' : 'C')
          : y == 0       ? 'F'
          : y < kept - 1 ? 'P'
                         : 'A';
      // All rows are kept, because each may be subtracted again below.
      sums.push_back(sumsOfRow(y, phase));
      if (result >= 0) results.emplace_back(region_.width);
      for (int x = 0; x < region_.width; ++x) {
        const float sum = sums.back()[x];
        const std::string formula =
            order_ == nullptr ? "" : FloatOrder::find(order_->totals, groupAt(x), phase);
        // The first row has nothing to add to, and under a mask one pixel high no row carries over
        // to the next.
        const float total = y == 0 || height_ == 1 ? sum
                            : formula.empty()      ? running[x] + sum
                                              : evaluate(formula, x, y, sums.back(), running[x]);
        if (result >= 0) results[result][x] = total * scale;
        // The topmost row leaves the mask once its result is done. The total is carried over
        // unscaled, so scaling doesn't add rounding errors to later rows.
        running[x] = result >= 0 ? total - sums[result][x] : total;
      }
    }
    return results;
  }

 private:
  // With 31 columns and 8 lanes, columns 0 to 15 are V, 16 to 23 are L, 24 to 27 are 4, 28 and 29
  // are 2, and 30 is 1.
  char groupAt(int x) const {
    const int rest = region_.width - vectors_, column = x - vectors_;
    return column < -lanes_       ? 'V'
           : column < 0           ? 'L'
           : column < (rest & 4)  ? '4'
           : column < (rest & ~1) ? '2'
                                  : '1';
  }

  // Columns are summed from left to right, since some need the sums of earlier ones.
  std::vector<float> sumsOfRow(int y, char phase) const {
    phase_ = phase;
    std::vector<float> sums;
    for (int x = 0; x < region_.width; ++x) {
      float sum = 0;
      if (isNarrow_) {
        // The first sum adds its pixels from left to right. Each later one subtracts the pixel
        // that leaves and then adds the one that enters, as two separately rounded steps.
        sum = at_(x, y);
        if (width_ > 1) {
          if (x > 0) sum = sums.back() - at_(x - 1, y);
          for (int i = x == 0 ? 1 : width_ - 1; i < width_; ++i) sum += at_(x + i, y);
        }
      } else if (width_ == 4) {
        sum = sumOfFour(x, y, sums);
      } else if (lanes_ == 4) {
        sum = sumOfTwoOrSix(x, y, sums);
      } else {
        const std::string formula = FloatOrder::find(order_->sums, groupAt(x), phase);
        // Some steps are missing in phases A, C and E. The totals have their own formula there
        // that doesn't use R, and no later result subtracts these rows, so 0 does no harm.
        if (!formula.empty()) sum = evaluate(formula, x, y, sums, 0);
      }
      sums.push_back(sum);
    }
    return sums;
  }

  // Looks up names in a fixed order: r and R, then the partials of the order, and only then the
  // built-in A and P. An order can thus replace P by its own formula. Partials are evaluated
  // recursively for the same column.
  float evaluate(const std::string& formula, int x, int y, const std::vector<float>& sums,
                 float running) const {
    return Formula::evaluate(formula, [&](const std::string& name) {
      if (name == "r") return running;
      if (name == "R") return sums[x];
      const auto partial = order_->partials.find(name);
      if (partial != order_->partials.end()) return evaluate(partial->second, x, y, sums, running);
      if (name == "A") return sumOfBlocks(x, y);
      if (name == "P") return width_ == 7 ? partialOfSeven(x, y) : partialOfWide(x, y, sums);
      // At width 19, x0 is pixel 0, e0 is pixel 8 and z0 is pixel 11.
      const int first = name[0] == 'z' ? width_ - 8 : name[0] == 'e' ? width_ / 8 * 8 - 8 : 0;
      return at_(x + first + std::stoi(name.substr(1)), y);
    });
  }

  float partialOfSeven(int x, int y) const {
    // Vectors and the group of four share the first order; the groups of two and one use the
    // second.
    return evaluate(x - vectors_ < 4 ? "(x0+x1)+(x2+x3)" : "x3+(x0+(x1+x2))", x, y, {}, 0);
  }

  // Running sums: the sum eight columns earlier, minus the pixels that have left the mask.
  float partialOfWide(int x, int y, const std::vector<float>& sums) const {
    // The first eight columns have no sum eight columns earlier, so they add up the pixels before
    // z0 directly.
    if (x < 8) return evaluate("first", x, y, sums, 0);
    const int rest = width_ % 8;
    const bool isOther =
        x >= vectors_ && (rest == 2 || (phase_ == 'E' && (rest == 3 || rest == 4)));
    // Evaluated at x - 8, so R is the sum there and x0 to x7 are the pixels that left. At width 16
    // and x = 8, R covers pixels 0 to 15, and 8 to 15 remain, just before z0 at 16.
    return evaluate(isOther ? "(((R-x1)-(x0+x5))-((x6+x7)+(x3+x4)))-x2"
                            : "(((R-x1)-(x5+x6))-((x2+x4)+(x3+x7)))-x0",
                    x - 8, y, sums, 0);
  }
  float sumOfBlocks(int x, int y) const {
    float sum = 0;
    // At width 24, this adds the blocks at 0 and 8, and e0 is at 16. Below width 16, there are no
    // such blocks and the sum is 0.
    for (int i = 0; i < width_ / 8 * 8 - 8; i += 8) {
      sum = i == 0 ? evaluate("(((x0+x1)+(x5+x6))+(x7+(x3+x4)))+x2", x, y, {}, 0)
                   : evaluate("((x0+x1)+(x5+x6))+((x2+x4)+(x3+x7))", x + i, y, {}, 0) + sum;
    }
    return sum;
  }

  // From the fifth column on, takes the sum four columns earlier, adds two pixels and subtracts
  // four, which leaves all but the last two pixels of this mask. These are added as a pair at the
  // end.
  float sumOfTwoOrSix(int x, int y, const std::vector<float>& sums) const {
    const auto p = [&](int i) { return at_(x + i, y); };
    const float pair = p(width_ - 2) + p(width_ - 1);
    if (x < 4) return (width_ == 2 ? 0 : (p(0) + p(1)) + (p(2) + p(3))) + pair;
    const auto b = [&](int i) { return at_(x - 4 + i, y); };
    const float R = sums[x - 4], e0 = b(width_), e1 = b(width_ + 1);
    float partial = (((R + e0) + (e1 - b(1))) - (b(2) + b(3))) - b(0);
    if (phase_ == 'E' && x >= vectors_) partial = (R + (e0 + e1)) - ((b(0) + b(1)) + (b(2) + b(3)));
    // Cancels out in exact arithmetic, but rounds the partial sum as the expected order does. It
    // must not be simplified away.
    if (x == vectors_ + 2) partial = (partial + pair) - pair;
    return partial + pair;
  }

  // Updates the sum four columns earlier, except in the first four columns and in the last row,
  // where the pixels are added directly. The branches below add and subtract the same pixels and
  // differ only in order, so they must not be merged.
  float sumOfFour(int x, int y, const std::vector<float>& sums) const {
    const auto p = [&](int i) { return at_(x + i, y); };
    const auto b = [&](int i) { return at_(x - 4 + i, y); };
    const float direct = (p(0) + p(1)) + (p(2) + p(3));
    if (phase_ == 'E') {
      // All that is left of the previous vector's sum is its rounding error.
      const auto partialAt = [&](int column) {
        if (column < 4) return 0.0f;
        const auto q = [&](int i) { return at_(column - 4 + i, y); };
        const float R = sums[column - 4];
        return column < vectors_ ? ((R - q(1)) - (q(2) + q(3))) - q(0)
                                 : R - ((q(0) + q(1)) + (q(2) + q(3)));
      };
      return groupAt(x) == 'V' ? ((p(1) + p(2)) + p(3)) + (p(0) + partialAt(x))
                               : partialAt(x) + direct;
    }
    if (x < 4) return direct;
    const float R = sums[x - 4];
    const char group = groupAt(x);
    // In the last vector, means and plain sums use different orders, so group L gets past this
    // point only for means.
    if (group == 'V' || (group == 'L' && !isMean_)) {
      return ((((b(4) + b(5)) - b(3)) - ((b(0) + b(1)) + b(2))) + (b(6) + b(7))) + R;
    }
    if (phase_ == 'F' && group == 'L') {
      return ((R - (b(0) + b(1))) - (b(2) + b(3))) + (((b(4) + b(5)) + b(6)) + b(7));
    }
    const bool isEarlier = phase_ == 'F' || group == 'L';
    const float middle = isEarlier ? (b(5) - b(3)) + (b(4) + b(6)) : (b(4) - b(3)) + (b(5) + b(6));
    return (((R - b(1)) - (b(0) + b(2))) + middle) + b(7);
  }

  Part region_;
  int width_, height_;
  // A reference, so the function passed to the constructor must still exist when the sums are
  // computed.
  const PixelAt& at_;
  bool isMean_, isNarrow_;
  int lanes_, vectors_;
  const FloatOrder* order_ = nullptr;
  // Set for each row by sumsOfRow and read by the methods that choose an order by phase. It is
  // mutable because these methods are const.
  mutable char phase_ = 'F';
};

// Compares a filter's results with a rule that computes one channel of one part of the region.
template <typename T, typename D, typename Rule, typename Call>
void expectParts(const Geometry& geometry, const Mask& mask, NuqBorderType type, int channels,
                 int processed, Rule rule, Call call, const Reach& reach = {}) {
  Neighbourhood<T> src(geometry, channels, mask, type);
  // Expected starts as a copy, and only the first processed channels are replaced. If there are
  // more channels, the comparison also requires that the filter leaves them as they were.
  TestImage<D> dst(geometry, channels), expected = dst;
  for (const Part& part : partsOf(dst.size(), mask, type, reach)) {
    for (int c = 0; c < processed; ++c) {
      // Moves the origin to the first pixel under the part's first mask: for a part at column 1
      // and a mask with one pixel on the left, x = 0 is column 0 of the source.
      const PixelAt at = [&](int x, int y) {
        return static_cast<float>(src.at(
            part.x + x - static_cast<int>(mask.left), part.y + y - static_cast<int>(mask.top), c));
      };
      const auto results = rule(part, at);
      for (int y = 0; y < part.height; ++y) {
        for (int x = 0; x < part.width; ++x) {
          // For integer types, this cast drops the fraction, so the rule must return values that
          // are already rounded and within range. Later parts replace the results of earlier ones
          // here.
          expected.set(part.x + x, part.y + y, c, static_cast<D>(results[y][x]));
        }
      }
    }
  }
  const NuqSize maskSize = {static_cast<int>(mask.width), static_cast<int>(mask.height)};
  ASSERT_EQ(call(src, dst, maskSize), nuqOk);
  ASSERT_SAME_IMAGE(dst, expected)
      << geometry << ", mask " << mask.width << " x " << mask.height << ", border " << type << ", "
      << channels << " channels";
}

}  // namespace nuqi::test
