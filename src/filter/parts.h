// Splits a region into its inside and its edges. Filters that accumulate floats along rows or
// columns restart their sums in every part, so the split affects the last bits of their results and
// must not change. A region of 10 x 5 pixels, with a border on all sides and a mask of 5 x 3, has
// these five parts, in this order:
//
//   1111111111
//   3355555544
//   3355555544
//   3355555544
//   2222222222
//
// The inside is read directly from the source. At the edges the mask extends beyond the region, so
// the pixels under it are first copied together with the border. All parts use the same memory for
// these copies:
//
//   filterParts(Layout::C1, src, region, border, mask, strips,
//               [&](Image<const float> window, const NuqRectL& part) {
//                 // window starts at the top left of the mask of the part's first result
//               });
#pragma once

#include <algorithm>

#include "core/buffer.h"
#include "data/border.h"
#include "filter/mask.h"

namespace nuqi {

// How to split a region; families of filters differ in this.
struct SplitOptions {
  // Every edge becomes a part of its own, even if the pixels beyond it are in memory, unless that
  // holds for all edges. If false, the inside and the left and right parts extend to such edges.
  bool splitsInMemoryEdges = false;
  // Regions narrower or lower than this are not split. 0: regions that are not both wider and
  // higher than the mask.
  int64_t minSize = 0;
  // With a mirrored border, the right or bottom part is two pixels deep if the mask has a width or
  // height of 2, although the mask extends only one pixel beyond the region: the border repeats the
  // last but one column or row.
  bool widensMirroredEdges = true;
  // Parts next to such a two-pixel part also compute the first of its two results, because their
  // width determines how their other sums are grouped. The two-pixel part must then be computed
  // later, to overwrite that result.
  bool edgesOverlapWidened = false;  // top and bottom parts whose border is in memory
  bool insideOverlapsWidened = false;
};

namespace parts {

// A part of the results, and whether its masks cover border pixels that aren't in memory.
struct Part {
  NuqRectL place;
  bool needsBorder;
};

struct Parts {
  Part all[5];
  int count = 0;

  Parts(const Region& region, const Mask& mask, NuqBorderType type, const SplitOptions& options) {
    const int64_t width = region.width, height = region.height;
    const auto isInMemory = [=](NuqBorderInMemory side, int64_t reach) {
      return (type & side) != 0 || reach == 0;
    };
    const bool top = isInMemory(nuqBorderInMemoryTop, mask.top);
    const bool bottom = isInMemory(nuqBorderInMemoryBottom, mask.below());
    const bool left = isInMemory(nuqBorderInMemoryLeft, mask.left);
    const bool right = isInMemory(nuqBorderInMemoryRight, mask.right());
    const bool isSmall = options.minSize > 0 ? width < options.minSize || height < options.minSize
                                             : mask.width >= width || mask.height >= height;
    const bool isWhole =
        options.splitsInMemoryEdges ? isAllInMemory(type) : top && bottom && left && right;
    if (isWhole || isSmall) {
      add(0, 0, width, height, !isWhole);
      return;
    }
    const bool isWidened = options.widensMirroredEdges && kindOf(type) == nuqBorderMirror;
    const auto reach = [=](int64_t size, int64_t pixels) {
      return isWidened && size == 2 ? 2 : pixels;
    };
    const int64_t firstRow = top ? 0 : mask.top, firstColumn = left ? 0 : mask.left;
    const int64_t endRow = height - (bottom ? 0 : reach(mask.height, mask.below()));
    const int64_t endColumn = width - (right ? 0 : reach(mask.width, mask.right()));

    int64_t insideTop = firstRow, insideBottom = endRow, insideLeft = firstColumn,
            insideRight = endColumn;
    // The end of the results whose masks don't extend beyond the bottom or right edge.
    const int64_t wholeBottom = height - mask.below(), wholeRight = width - mask.right();
    if (options.splitsInMemoryEdges) {
      insideTop = mask.top, insideLeft = mask.left;
      if (bottom) insideBottom = wholeBottom;
      if (right) insideRight = wholeRight;
    }
    // Top and bottom parts include the corners if they need a border, and leave them to the left
    // and right parts if the pixels beyond them are in memory.
    const int64_t edgeRight = options.edgesOverlapWidened ? wholeRight : insideRight;
    const auto addRows = [&](int64_t begin, int64_t end, bool needsBorder) {
      const int64_t x = needsBorder ? 0 : insideLeft, xEnd = needsBorder ? width : edgeRight;
      add(x, begin, xEnd - x, end - begin, needsBorder);
    };
    addRows(0, insideTop, !top);
    addRows(insideBottom, height, !bottom);
    add(0, firstRow, insideLeft, endRow - firstRow, !left);
    add(insideRight, firstRow, width - insideRight, endRow - firstRow, !right);
    if (options.insideOverlapsWidened) insideBottom = wholeBottom, insideRight = wholeRight;
    add(insideLeft, insideTop, insideRight - insideLeft, insideBottom - insideTop, false);
  }

 private:
  void add(int64_t x, int64_t y, int64_t width, int64_t height, bool needsBorder) {
    if (width > 0 && height > 0) all[count++] = {{x, y, width, height}, needsBorder};
  }
};

// The pixels under a part's masks: a copy with the border, or the source itself if it has them all.
template <typename T>
Image<const T> pixelsUnderMasks(Layout layout, Image<const T> src, const Region& region,
                                const Border<T>& border, const Mask& mask, const Part& part,
                                T* strip) {
  const int64_t elements = elementsOf(layout);
  const NuqRectL windows = {part.place.x - mask.left, part.place.y - mask.top,
                            part.place.width + mask.width - 1, part.place.height + mask.height - 1};
  if (!part.needsBorder) return {src.row(windows.y) + windows.x * elements, src.step};
  const int64_t step = windows.width * elements * int64_t{sizeof(T)};
  BorderedRows<T>(layout, src, region, border, windows).copyAll({strip, step});
  return {strip, step};
}

}  // namespace parts

// The size, in elements, of the largest copy that filterParts makes for this region or any smaller
// one. Regions too low or too narrow to be split need the most, because they are copied whole.
inline ByteCount elementsOfStrips(Layout layout, const Region& region, const Mask& mask,
                                  const SplitOptions& options = {}) {
  const ByteCount width = region.width + mask.width - 1, height = region.height + mask.height - 1;
  const auto across = [&](int64_t size, int64_t maskSize) {
    const int64_t maxUnsplit = options.minSize > 0 ? options.minSize - 1 : maskSize;
    return std::min(size, maxUnsplit) + maskSize - 1;
  };
  return max(width * across(region.height, mask.height),
             height * across(region.width, mask.width)) *
         elementsOf(layout);
}

template <typename T, typename Kernel>
void filterParts(Layout layout, Image<const T> src, const Region& region, const Border<T>& border,
                 const Mask& mask, T* strips, Kernel kernel, const SplitOptions& options = {}) {
  const parts::Parts parts(region, mask, border.type, options);
  for (int i = 0; i < parts.count; ++i) {
    kernel(parts::pixelsUnderMasks(layout, src, region, border, mask, parts.all[i], strips),
           parts.all[i].place);
  }
}

}  // namespace nuqi
