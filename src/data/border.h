// Extends the rows of a region by a border, for filters that read pixels beyond its edges.
//
// A filter of radius 1 computes its first row of results from three rows, the topmost of which lies
// outside the region:
//
//   const Border<uint8_t> border(Layout::C1, borderType, &borderValue);
//   const BorderedRows<uint8_t> rows(Layout::C1, src, region, border,
//                                    {-1, -1, region.width + 2, region.height + 2});
//   for (int y = -1; y <= 1; ++y) rows.copy(y, buffer + (y + 1) * (region.width + 2));
//
// filter/mask_rows.h and filter/parts.h are built on this; most filters need only these.
#pragma once

#include "core/check.h"
#include "core/register.h"

namespace nuqi {

// The kind of a border, which applies to the sides that aren't in memory.
constexpr NuqBorderType kindOf(NuqBorderType type) {
  return type & ~nuqBorderInMemoryAll;
}

// Accepts the kinds that a family supports, with any nuqBorderInMemory bits, and
// nuqBorderInMemoryAll alone.
template <typename... Kinds>
constexpr NuqStatus knownBorder(NuqBorderType type, Kinds... kinds) {
  const bool isKnown =
      type == nuqBorderInMemoryAll || ((kindOf(type) == static_cast<NuqBorderType>(kinds)) || ...);
  return isKnown ? nuqOk : nuqErrBorderType;
}

constexpr bool isAllInMemory(NuqBorderType type) {
  return (type & nuqBorderInMemoryAll) == nuqBorderInMemoryAll;
}

// What lies beyond the edges of a region.
template <typename T>
struct Border {
  // One kind (nuqBorderReplicate, nuqBorderMirror or nuqBorderConstant), combined with the
  // nuqBorderInMemory bits of the sides beyond which the pixels exist.
  NuqBorderType type;
  // The value of a constant border. It is copied before any pixel is written, since the caller's
  // value may lie in the destination, and all edges must get the same border.
  T value[4] = {};

  Border(NuqBorderType borderType) : type(borderType) {}
  // The caller's value has an element for each processed channel; null stands for zeros. It is read
  // only if the border needs it.
  Border(Layout layout, NuqBorderType borderType, const T* callersValue) : type(borderType) {
    const bool needsValue = kindOf(type) == nuqBorderConstant && !isAllInMemory(type);
    if (!needsValue || callersValue == nullptr) return;
    for (int i = 0; i < processedChannels(layout); ++i) value[i] = loadElement(callersValue + i);
  }
};

namespace borders {

enum class Kind {
  Const,
  Replicate,
  Mirror,
  Wrap
};

// How the pixels beyond one end of a row are made.
struct End {
  enum Way {
    None,
    Shuffled,  // with a shuffle, from the 16 bytes of the row beside them
    Stepped,   // one by one, from source pixels at equal distances
    Filled,    // by repeating one pixel many times
    Folded     // by repeating the whole region, which is too narrow for the border
  } way = None;
  int64_t width = 0;            // pixels
  int64_t phase = 0;            // of the first pixel in the region's period, for Folded
  int64_t from = 0, to = 0;     // byte offsets in a row of the region, and of the result
  int64_t step = 0;             // bytes between two source pixels, for Stepped
  __m128i order{}, constant{};  // for Shuffled
};

struct PixelMoves;

// A part of an image and its border, prepared for copying rows. A pixel is just a block of 1, 2, 3,
// 4, 6, 8, 12 or 16 bytes.
struct Rows {
  const PixelMoves* moves;
  Kind kind;
  Image<const char> src;
  Region region;
  NuqRectL part;
  int64_t insideFrom = 0, insideTo = 0;  // bytes
  int64_t insideWidth = 0;               // pixels
  End left, right;
  alignas(16) char constant[16] = {};

  Rows(const PixelMoves& pixelMoves, Kind borderKind, Image<const char> source,
       const Region& sourceRegion, const char* value, const NuqRectL& borderedPart);

  // Copies rows of the part, starting with row y. Rows are counted from the region's first one.
  void copy(int64_t y, int64_t height, Image<char> dst) const;
  // Copies one row. This is fastest for rows inside the region.
  void copyRow(int64_t y, char* dst) const;

  // The row or column of the region that one outside of it repeats. Returns the argument inside the
  // region and for constant borders.
  int64_t repeatedRow(int64_t y) const;
  int64_t repeatedColumn(int64_t x) const;
};

// Prepares rows for a border as filters specify it. Sides in memory enlarge the region, and rows
// and columns are then counted from the first pixel of the enlarged region. So is the position of
// `part` in the result.
Rows rowsOf(int64_t pixelBytes, Image<const char> src, Region region, NuqBorderType type,
            const char* value, NuqRectL part);

}  // namespace borders

// The rows of a part of an image, which may extend beyond the region on any side. Positions are
// counted from the region's first pixel. On a side in memory, the region is extended to the end of
// the part, and the border on other sides is made from the extended region. All four elements of
// AC4 pixels are copied; the fourth element of a constant border is 0. Steps may have any sign.
//
// The border's kind must be valid unless the whole part lies in memory.
template <typename T>
class BorderedRows {
 public:
  BorderedRows(Layout layout, Image<const T> src, const Region& region, const Border<T>& border,
               const NuqRectL& part)
      : rows_(borders::rowsOf(elementsOf(layout) * int64_t{sizeof(T)}, bytesOf(src), region,
                              border.type, reinterpret_cast<const char*>(border.value), part)),
        firstRow_(part.y),
        firstColumn_(part.x) {}

  // Copies one row of the part.
  void copy(int64_t y, T* dst) const {
    rows_.copyRow(y - firstRow_ + rows_.part.y, reinterpret_cast<char*>(dst));
  }
  // The row or column whose pixels a row or column beyond the region repeats. Returns the argument
  // inside the region and for constant borders.
  int64_t repeatedRow(int64_t y) const {
    const int64_t offset = rows_.part.y - firstRow_;
    return rows_.repeatedRow(y + offset) - offset;
  }
  int64_t repeatedColumn(int64_t x) const {
    const int64_t offset = rows_.part.x - firstColumn_;
    return rows_.repeatedColumn(x + offset) - offset;
  }

  // Copies all rows of the part.
  void copyAll(Image<T> dst) const { rows_.copy(rows_.part.y, rows_.part.height, bytesOf(dst)); }

 private:
  borders::Rows rows_;
  int64_t firstRow_, firstColumn_;
};

}  // namespace nuqi
