// Pixels as a border continues them, for filters that look beyond the edges of a region.
//
// A filter of radius 1 computes the first row of its results from three rows, of which the topmost
// is made:
//
//   const Border<uint8_t> border(Layout::C1, borderType, &borderValue);
//   const BorderedRows<uint8_t> rows(Layout::C1, src, region, border,
//                                    {-1, -1, region.width + 2, region.height + 2});
//   for (int y = -1; y <= 1; ++y) rows.copy(y, buffer + (y + 1) * (region.width + 2));
//
// filter/mask_rows.h and filter/parts.h stand on this; most filters need only these.
#pragma once

#include "core/check.h"
#include "core/register.h"

namespace nuqi {

// What a border does where its pixels aren't in memory.
constexpr NuqBorderType kindOf(NuqBorderType type) {
  return type & ~nuqBorderInMemoryAll;
}

// A border is one of the kinds that a family knows, with any sides in memory, or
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
  // One kind (nuqBorderReplicate, nuqBorderMirror or nuqBorderConstant), added to the
  // nuqBorderInMemory bits of the sides beyond which the pixels exist.
  NuqBorderType type;
  // Of a constant border. A copy that is made before any pixel is written, since the caller's value
  // may lie in the destination: all edges have the same border.
  T value[4] = {};

  Border(NuqBorderType borderType) : type(borderType) {}
  // The value has an element for each processed channel, or is null for zeros. It is only looked at
  // where the border is made of it.
  Border(Layout layout, NuqBorderType borderType, const T* callersValue) : type(borderType) {
    const bool isMade = kindOf(type) == nuqBorderConstant && !isAllInMemory(type);
    if (!isMade || callersValue == nullptr) return;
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

// The pixels beyond one end of a row.
struct End {
  enum Way {
    None,
    Shuffled,  // made with 16 bytes of the row beside them
    Stepped,   // one by one, from places at equal distances
    Filled,    // one pixel many times
    Folded     // a region that repeats, as it is narrower than the border
  } way = None;
  int64_t width = 0;            // pixels
  int64_t phase = 0;            // of the first one in the region's period, for Folded
  int64_t from = 0, to = 0;     // bytes from the first pixel of the region, and of the result
  int64_t step = 0;             // bytes between the sources of two pixels
  __m128i order{}, constant{};  // for Shuffled
};

struct PixelMoves;

// Rows of a part, prepared. Pixels have 1, 2, 3, 4, 6, 8, 12 or 16 bytes, whatever they mean.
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
       const Region& sourceRegion, const char* value, const NuqRectL& wholePart);

  // Rows y and the next ones of the part, counted from the region's first row.
  void copy(int64_t y, int64_t height, Image<char> dst) const;
  // One row, which mostly lies in the region.
  void copyRow(int64_t y, char* dst) const;

  // The row or column of the region that one beyond it repeats, or itself.
  int64_t repeatedRow(int64_t y) const;
  int64_t repeatedColumn(int64_t x) const;
};

// The same for a border as filters bring it. Rows are then counted from the part's first one.
Rows rowsOf(int64_t pixelBytes, Image<const char> src, Region region, NuqBorderType type,
            const char* value, NuqRectL part);

}  // namespace borders

// Rows of a part of an image, which may reach beyond the region on any side; places are counted
// from the region's first pixel. On a side in memory, the region goes on to the end of the part,
// and what is made on the other sides continues that. All four elements of AC4 pixels are copied;
// the fourth of a constant is 0. Steps may have any sign.
//
// The border's kind must be known unless the part lies in memory.
template <typename T>
class BorderedRows {
 public:
  BorderedRows(Layout layout, Image<const T> src, const Region& region, const Border<T>& border,
               const NuqRectL& part)
      : rows_(borders::rowsOf(elementsOf(layout) * int64_t{sizeof(T)}, bytesOf(src), region,
                              border.type, reinterpret_cast<const char*>(border.value), part)),
        firstRow_(part.y),
        firstColumn_(part.x) {}

  // Copies one row of the part, or all.
  void copy(int64_t y, T* dst) const {
    rows_.copyRow(y - firstRow_ + rows_.part.y, reinterpret_cast<char*>(dst));
  }
  // The row or column whose pixels one has that lies beyond the region; itself inside, and where it
  // is a constant.
  int64_t repeatedRow(int64_t y) const {
    const int64_t offset = rows_.part.y - firstRow_;
    return rows_.repeatedRow(y + offset) - offset;
  }
  int64_t repeatedColumn(int64_t x) const {
    const int64_t offset = rows_.part.x - firstColumn_;
    return rows_.repeatedColumn(x + offset) - offset;
  }

  void copyAll(Image<T> dst) const { rows_.copy(rows_.part.y, rows_.part.height, bytesOf(dst)); }

 private:
  borders::Rows rows_;
  int64_t firstRow_, firstColumn_;
};

}  // namespace nuqi
