// A plain rule for the parts of a region in which the summation orders of floats start anew. There
// are edges as deep as the mask extends, of which the top and bottom ones include the corners, and
// the inside, which extends to the sides in memory.
#pragma once

#include <nuqi/types.h>

namespace nuqi::test {

struct PartColumns {
  int left, right;  // the first column, and the one after the last
  int top;
};

inline PartColumns partOf(NuqSize size, NuqBorderType type, int reach, int x, int y) {
  const auto depth = [&](NuqBorderInMemory side) { return (type & side) != 0 ? 0 : reach; };
  const int firstRow = depth(nuqBorderInMemoryTop);
  const int endRow = size.height - depth(nuqBorderInMemoryBottom);
  const int firstColumn = depth(nuqBorderInMemoryLeft);
  const int endColumn = size.width - depth(nuqBorderInMemoryRight);
  if (y < firstRow) return {0, size.width, 0};
  if (y >= endRow) return {0, size.width, endRow};
  if (x < firstColumn) return {0, firstColumn, firstRow};
  if (x >= endColumn) return {endColumn, size.width, firstRow};
  return {firstColumn, endColumn, firstRow};
}

}  // namespace nuqi::test
