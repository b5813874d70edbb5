// The cut of a region into its inside and its edges, for filters whose results depend on it: sums
// of floats that run along a row or down a column begin afresh in every part. Under a mask of 5 x 3
// pixels, with a border on all sides, 10 x 5 results have these five, in this order:
//
//   1111111111
//   3355555544
//   3355555544
//   3355555544
//   2222222222
//
// The inside is read where it lies. The windows of the edges reach beyond the region, so their
// pixels are copied with a border first, one part after the other into the same memory:
//
//   filterParts(Layout::C1, src, region, border, mask, strips,
//               [&](Image<const float> window, const NuqRectL& part) {
//                 // window: the pixel under the mask's first place for the part's first result
//               });
#pragma once

#include <algorithm>

#include "core/buffer.h"
#include "data/border.h"
#include "filter/mask.h"

namespace nuqi {

// What families cut differently.
struct Cut {
  // The inside keeps its distance from all edges. Otherwise it and the parts beside it go on to the
  // edges beyond which pixels are in memory.
  bool separatesSidesInMemory = false;
  // Regions narrower or lower than this are not cut; 0: those that the mask is not smaller than.
  int64_t smallest = 0;
  // A mirror repeats the last but one row or column, which a mask of two needs once more. The part
  // at that edge then has two results across.
  bool widensMirroredPairs = true;
  // The parts beside that one may cover the first of its two results as well. It is replaced then,
  // but the width of a part decides how its other sums are grouped.
  bool edgesReachIntoPairs = false;  // above and below, in memory
  bool insideReachesIntoPairs = false;
};

namespace parts {

// A part of the results, and whether its windows need pixels that don't exist.
struct Part {
  NuqRectL place;
  bool needsBorder;
};

struct Parts {
  Part all[5];
  int count = 0;

  Parts(const Region& region, const Mask& mask, NuqBorderType type, const Cut& cut) {
    const int64_t width = region.width, height = region.height;
    const auto isInMemory = [=](NuqBorderInMemory side, int64_t reach) {
      return (type & side) != 0 || reach == 0;
    };
    const bool top = isInMemory(nuqBorderInMemoryTop, mask.top);
    const bool bottom = isInMemory(nuqBorderInMemoryBottom, mask.below());
    const bool left = isInMemory(nuqBorderInMemoryLeft, mask.left);
    const bool right = isInMemory(nuqBorderInMemoryRight, mask.right());
    const bool isSmall = cut.smallest > 0 ? width < cut.smallest || height < cut.smallest
                                          : mask.width >= width || mask.height >= height;
    const bool isWhole =
        cut.separatesSidesInMemory ? isAllInMemory(type) : top && bottom && left && right;
    if (isWhole || isSmall) {
      add(0, 0, width, height, !isWhole);
      return;
    }
    const bool isWidened = cut.widensMirroredPairs && kindOf(type) == nuqBorderMirror;
    const auto reach = [=](int64_t size, int64_t pixels) {
      return isWidened && size == 2 ? 2 : pixels;
    };
    const int64_t firstRow = top ? 0 : mask.top, firstColumn = left ? 0 : mask.left;
    const int64_t endRow = height - (bottom ? 0 : reach(mask.height, mask.below()));
    const int64_t endColumn = width - (right ? 0 : reach(mask.width, mask.right()));

    int64_t insideTop = firstRow, insideBottom = endRow, insideLeft = firstColumn,
            insideRight = endColumn;
    // Behind the last masks that lie inside the region.
    const int64_t wholeBottom = height - mask.below(), wholeRight = width - mask.right();
    if (cut.separatesSidesInMemory) {
      insideTop = mask.top, insideLeft = mask.left;
      if (bottom) insideBottom = wholeBottom;
      if (right) insideRight = wholeRight;
    }
    // Above and below, edges that are made take the corners, and those in memory leave them.
    const int64_t edgeRight = cut.edgesReachIntoPairs ? wholeRight : insideRight;
    const auto addRows = [&](int64_t begin, int64_t end, bool isMade) {
      const int64_t x = isMade ? 0 : insideLeft, xEnd = isMade ? width : edgeRight;
      add(x, begin, xEnd - x, end - begin, isMade);
    };
    addRows(0, insideTop, !top);
    addRows(insideBottom, height, !bottom);
    add(0, firstRow, insideLeft, endRow - firstRow, !left);
    add(insideRight, firstRow, width - insideRight, endRow - firstRow, !right);
    if (cut.insideReachesIntoPairs) insideBottom = wholeBottom, insideRight = wholeRight;
    add(insideLeft, insideTop, insideRight - insideLeft, insideBottom - insideTop, false);
  }

 private:
  void add(int64_t x, int64_t y, int64_t width, int64_t height, bool needsBorder) {
    if (width > 0 && height > 0) all[count++] = {{x, y, width, height}, needsBorder};
  }
};

// A copy of a part's windows, or where they begin in the image.
template <typename T>
Image<const T> windowsOf(Layout layout, Image<const T> src, const Region& region,
                         const Border<T>& border, const Mask& mask, const Part& part, T* strip) {
  const int64_t elements = elementsOf(layout);
  const NuqRectL windows = {part.place.x - mask.left, part.place.y - mask.top,
                            part.place.width + mask.width - 1, part.place.height + mask.height - 1};
  if (!part.needsBorder) return {src.row(windows.y) + windows.x * elements, src.step};
  const int64_t step = windows.width * elements * int64_t{sizeof(T)};
  BorderedRows<T>(layout, src, region, border, windows).copyAll({strip, step});
  return {strip, step};
}

}  // namespace parts

// The elements that the largest copy takes, of a region or of any smaller one. A region too low or
// too narrow to be cut takes the most: it is copied whole.
inline ByteCount elementsOfStrips(Layout layout, const Region& region, const Mask& mask,
                                  const Cut& cut = {}) {
  const ByteCount width = region.width + mask.width - 1, height = region.height + mask.height - 1;
  const auto across = [&](int64_t size, int64_t maskSize) {
    const int64_t mostUncut = cut.smallest > 0 ? cut.smallest - 1 : maskSize;
    return std::min(size, mostUncut) + maskSize - 1;
  };
  return max(width * across(region.height, mask.height),
             height * across(region.width, mask.width)) *
         elementsOf(layout);
}

template <typename T, typename Kernel>
void filterParts(Layout layout, Image<const T> src, const Region& region, const Border<T>& border,
                 const Mask& mask, T* strips, Kernel kernel, const Cut& cut = {}) {
  const parts::Parts parts(region, mask, border.type, cut);
  for (int i = 0; i < parts.count; ++i) {
    kernel(parts::windowsOf(layout, src, region, border, mask, parts.all[i], strips),
           parts.all[i].place);
  }
}

}  // namespace nuqi
