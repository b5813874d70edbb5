// Interleaved YUV 4:2:2 images, accessed as three planes.
#pragma once

#include <algorithm>
#include <cmath>

#include "tests/support/test_image.h"

namespace nuqi::test {

enum Plane {
  Y,
  U,
  V
};
// The plane of byte c (0 or 1) of the pixel in column x.
inline Plane planeOf(int x, int c) {
  return c == 0 ? Y : x % 2 == 0 ? U : V;
}

// A source with a border of `beyond` pixels in memory. Without one, it ends at an unreadable page,
// and its edge pixels are replicated. If the width is odd, the last pixel has no chroma.
class PairSource {
 public:
  PairSource(Geometry size, int beyond)
      : size_{size.width, size.height},
        beyond_(beyond),
        image_({size.width + 2 * beyond, size.height + 2 * beyond, size.placement}, 2) {}

  const uint8_t* at(const NuqPoint& place) const {
    return image_.pixels() + int64_t{place.y + beyond_} * image_.step() + 2 * (place.x + beyond_);
  }
  int step() const { return image_.step(); }
  // Ignores the last pixel of an odd width.
  void cutToPairs() { size_.width &= -2; }
  NuqSize size() const { return size_; }
  int widthOf(Plane plane) const { return plane == Y ? size_.width : size_.width / 2; }

  uint8_t operator()(Plane plane, int column, int row) const {
    if (beyond_ == 0) {
      column = std::clamp(column, 0, widthOf(plane) - 1);
      row = std::clamp(row, 0, size_.height - 1);
    }
    const int x = plane == Y ? column : 2 * column + (plane == V);
    return image_.at(x + beyond_, row + beyond_, plane != Y);
  }

 private:
  NuqSize size_;
  int beyond_;
  TestImage<uint8_t> image_;
};

// The position of a result among the pixels of a plane, along one axis.
struct Between {
  int before;
  float fraction;
  bool isBeyond;  // one of the two pixels around it lies outside

  Between(double place, int size)
      : before(static_cast<int>(std::floor(place))),
        fraction(static_cast<float>(place - before)),
        isBeyond(place < 0 || place >= size - 1) {}
};

// Linear interpolation. Results near the edges have formulas of their own.
inline float interpolated(const PairSource& source, Plane plane, const Between& column,
                          const Between& row, bool hasEdges, bool isPairBeyond) {
  const auto at = [&](int right, int down) {
    return static_cast<float>(source(plane, column.before + right, row.before + down));
  };
  const auto between = [](float a, float b, float fraction) {
    return std::fma(b - a, fraction, a);
  };
  const float first = between(at(0, 0), at(1, 0), column.fraction);
  if (hasEdges && row.isBeyond) return first;
  if (hasEdges && column.isBeyond) return between(at(0, 0), at(0, 1), row.fraction);
  if (hasEdges && isPairBeyond) {
    const float added = std::fma(at(1, 1) - at(0, 1), column.fraction, at(0, 1) - first);
    return std::fma(added, row.fraction, first);
  }
  return between(first, between(at(0, 1), at(1, 1), column.fraction), row.fraction);
}

// Compares all pairs of an image with a rule for the results of each plane: rule(plane, x, y).
template <typename Rule>
void expectPairs(const TestImage<uint8_t>& found, const TestImage<uint8_t>& before, Rule rule) {
  TestImage<uint8_t> expected = before;
  expected.forEach([&](int x, int y, int c) {
    if (x >= found.width() / 2 * 2) return;
    const Plane plane = planeOf(x, c);
    expected.set(x, y, c, rule(plane, plane == Y ? x : x / 2, y));
  });
  ASSERT_SAME_IMAGE(found, expected);
}

}  // namespace nuqi::test
