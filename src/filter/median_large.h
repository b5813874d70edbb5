// Medians under masks of any size, in a time that hardly depends on it. Results are computed tile
// by tile and channel by channel:
//
//   bytes        histograms of the columns under the mask           median_counts.h
//   other types  the same, with bytes that represent sorted pixels  median_ranks.h
//
// Tiles are shrunk until they fit into the memory. If there isn't even room for the smallest tile,
// medians are selected one by one.
#pragma once

#include "core/buffer.h"
#include "data/border.h"
#include "data/copy.h"
#include "filter/median_counts.h"
#include "filter/median_ranks.h"

namespace nuqi::medians {

// A source image, with all that determines which pixels lie under the mask.
template <typename T>
struct Source {
  Layout layout;
  Image<const T> image;
  Region region;
  Border<T> border;
  Mask mask;
};

// The source rows under the mask for a rectangle of results. Row 0 is the topmost one.
template <typename T>
class RowsUnder {
 public:
  RowsUnder(const Source<T>& source, const NuqRectL& results)
      : top_(results.y - source.mask.top),
        rows_(source.layout, source.image, source.region, source.border,
              {results.x - source.mask.left, top_, results.width + source.mask.width - 1,
               results.height + source.mask.height - 1}) {}

  void copy(int64_t y, T* dst) const { rows_.copy(top_ + y, dst); }

 private:
  int64_t top_;
  BorderedRows<T> rows_;
};

struct Memory {
  char* begin;
  int64_t bytes;
};

// A tile of bytes. It may have any height, since only the rows that enter and leave the mask are in
// memory.
template <typename Histograms>
class ByteTile {
 public:
  static Region largest(const Mask& mask, const Region& results) {
    return Histograms::canServe(mask) ? results : Region();
  }
  static void shrink(const Mask&, Region& size) { size.width -= size.width / 8 + 1; }

  ByteTile(BufferAreas& areas, Layout layout, const Mask& mask, const Region& size)
      : size_(size),
        mask_(mask),
        stride_(elementsOf(layout)),
        histograms_(areas, size.width + mask.width - 1, stride_, mask),
        leaving_(areas.take<uint8_t>((size.width + mask.width - 1) * stride_)),
        entering_(areas.take<uint8_t>((size.width + mask.width - 1) * stride_)) {}

  void filter(const RowsUnder<uint8_t>& rows, int channel, Image<uint8_t> dst) {
    histograms_.clear();
    for (int64_t y = 0; y < mask_.height; ++y) {
      rows.copy(y, entering_);
      histograms_.addRow(entering_ + channel);
    }
    for (int64_t y = 0;; ++y) {
      uint8_t* const row = dst.row(y) + channel;
      const int64_t stride = stride_;
      histograms_.findMedians([=](int64_t x, uint8_t median, int64_t) NUQI_INLINE_LAMBDA {
        row[x * stride] = median;
      });
      if (y == size_.height - 1) return;
      rows.copy(y, leaving_);
      rows.copy(y + mask_.height, entering_);
      histograms_.replace(leaving_ + channel, entering_ + channel);
    }
  }

 private:
  Region size_;
  Mask mask_;
  int64_t stride_;
  Histograms histograms_;
  uint8_t *leaving_, *entering_;
};

// A tile of another type. All pixels under its masks are ranked together.
template <typename T, typename Id, typename Histograms>
class RankedTile {
 public:
  // The size of a tile is a compromise. In larger tiles, a smaller share of the ranked pixels lies
  // around the results, but more pixels share a byte. In directions in which the mask is a single
  // pixel, none lie around the results, so tiles can be narrow. The ranks limit the side, which
  // includes the pixels around the results.
  static Region largest(const Mask& mask, const Region& results) {
    if (!Histograms::canServe(mask)) return {};
    const auto side = [](int64_t maskSide, int64_t available) {
      constexpr int64_t longest = Ranks<T, Id>::longestSide;
      if (maskSide > longest / 2) return int64_t{0};
      const int64_t best = maskSide == 1 ? 16 : std::max<int64_t>(64, 24 + maskSide);
      return std::min({best, longest - (maskSide - 1), available});
    };
    return {side(mask.width, results.width), side(mask.height, results.height)};
  }
  static void shrink(const Mask& mask, Region& size) {
    const bool isWide = size.width * mask.height > size.height * mask.width;
    int64_t& side = size.height == 1 || (isWide && size.width > 1) ? size.width : size.height;
    side -= side / 8 + 1;
  }

  RankedTile(BufferAreas& areas, Layout layout, const Mask& mask, const Region& size)
      : size_(size),
        mask_(mask),
        stride_(elementsOf(layout)),
        columns_(size.width + mask.width - 1),
        ranks_(areas, {columns_, size.height + mask.height - 1}),
        histograms_(areas, columns_, 1, mask),
        row_(areas.take<T>(columns_ * stride_)) {}

  void filter(const RowsUnder<T>& rows, int channel, Image<T> dst) {
    for (int64_t y = 0; y < size_.height + mask_.height - 1; ++y) {
      rows.copy(y, row_);
      T* const pixels = ranks_.row(y);
      for (int64_t x = 0; x < columns_; ++x) pixels[x] = row_[x * stride_ + channel];
    }
    const uint8_t* const bytes = ranks_.sort();
    histograms_.clear();
    for (int64_t y = 0; y < mask_.height; ++y) histograms_.addRow(bytes + y * columns_);
    for (int64_t y = 0;; ++y) {
      T* const row = dst.row(y) + channel;
      histograms_.findMedians([&](int64_t x, uint8_t byte, int64_t rank) NUQI_INLINE_LAMBDA {
        storeElement(row + x * stride_, ranks_.find(byte, rank, mask_, x, y));
      });
      if (y == size_.height - 1) return;
      histograms_.replace(bytes + y * columns_, bytes + (y + mask_.height) * columns_);
    }
  }

 private:
  Region size_;
  Mask mask_;
  int64_t stride_, columns_;
  Ranks<T, Id> ranks_;
  Histograms histograms_;
  T* row_;
};

// Computes all results tile by tile. Returns false, and computes nothing, if there is no room for a
// tile.
template <typename Tile, typename T>
bool filterTiles(const Source<T>& source, const NuqRectL& results, Image<T> dst, Memory memory) {
  constexpr int64_t alignment = 64;
  const Layout layout = source.layout;
  const Mask& mask = source.mask;
  const auto fits = [&](const Region& size) {
    BufferAreas areas;
    Tile(areas, layout, mask, size);
    return areas.bytes().value() <= memory.bytes - alignment;
  };
  Region size = Tile::largest(mask, {results.width, results.height});
  while (!size.isEmpty() && !fits(size)) Tile::shrink(mask, size);
  if (size.isEmpty()) return false;

  // Makes all tiles about equally large.
  const auto evenly = [](int64_t whole, int64_t max) {
    const int64_t parts = (whole + max - 1) / max;
    return (whole + parts - 1) / parts;
  };
  const int64_t width = evenly(results.width, size.width);
  const int64_t height = evenly(results.height, size.height);
  for (int64_t y = 0; y < results.height; y += height) {
    for (int64_t x = 0; x < results.width; x += width) {
      const Region part(std::min(width, results.width - x), std::min(height, results.height - y));
      const RowsUnder<T> rows(source, {results.x + x, results.y + y, part.width, part.height});
      BufferAreas areas(memory.begin, alignment);
      Tile tile(areas, layout, mask, part);
      for (int c = 0; c < processedChannels(layout); ++c) {
        tile.filter(rows, c, {dst.row(y) + x * elementsOf(layout), dst.step});
      }
    }
  }
  return true;
}

// Selects medians one by one, and each bit by bit: it is the largest value with at most half of the
// others below it. The memory holds one channel of the pixels under the mask, and may be unaligned.
template <typename T>
void selectMedians(const Source<T>& source, const NuqRectL& results, Image<T> dst, char* memory) {
  using Key = KeyOf<T>;
  const Layout layout = source.layout;
  const Mask& mask = source.mask;
  const int64_t height = mask.height, count = mask.width * height;
  auto* const keys = reinterpret_cast<Key*>(memory);
  // Loads a column of the source in the place of the one that has left the mask. BorderedRows then
  // extends the region only as far as this column. That would be wrong for mirrored borders with a
  // side in memory, but medians don't support mirrored borders.
  const auto loadColumn = [&](int64_t x, int64_t y, int channel) {
    Source<T> column = source;
    column.mask.width = 1;
    const RowsUnder<T> rows(column, {results.x + x, results.y + y, 1, 1});
    Key* const place = keys + x % mask.width * height;
    for (int64_t i = 0; i < height; ++i) {
      T pixel[4];
      rows.copy(i, pixel);
      storeElement(place + i, keyOf(pixel[channel]));
    }
  };
  const auto select = [&] {
    Key median = std::numeric_limits<Key>::min();
    for (int bit = 8 * sizeof(T) - 1; bit >= 0; --bit) {
      const auto step = static_cast<Key>(std::make_unsigned_t<Key>{1} << bit);
      const auto next = static_cast<Key>(median ^ step);
      int32_t below = 0;
      for (int64_t i = 0; i < count; ++i) below += loadElement(keys + i) < next;
      if (below <= count / 2) median = next;
    }
    return elementOf<T>(median);
  };
  for (int c = 0; c < processedChannels(layout); ++c) {
    for (int64_t y = 0; y < results.height; ++y) {
      for (int64_t x = 0; x < mask.width - 1; ++x) loadColumn(x, y, c);
      for (int64_t x = 0; x < results.width; ++x) {
        loadColumn(x + mask.width - 1, y, c);
        storeElement(dst.row(y) + x * elementsOf(layout) + c, select());
      }
    }
  }
}

// Memory on the stack, which is used if the buffer isn't larger.
constexpr int64_t stackBytes = 80 * 1024;

// Not inlined, so that calls with small masks don't need this much stack.
template <typename T>
[[gnu::noinline]] void filterLarge(const Source<T>& source, const NuqRectL& results, Image<T> dst,
                                   Memory buffer) {
  alignas(64) char stack[stackBytes];
  const Memory memory = buffer.bytes > stackBytes ? buffer : Memory{stack, stackBytes};
  using ForFewPixels = ColumnHistograms<uint8_t, uint16_t>;
  using ForManyPixels = ColumnHistograms<uint16_t, uint32_t>;
  bool isDone;
  if constexpr (sizeof(T) == 1) {
    isDone = filterTiles<ByteTile<RowHistogram>>(source, results, dst, memory) ||
             filterTiles<ByteTile<ForFewPixels>>(source, results, dst, memory) ||
             filterTiles<ByteTile<ForManyPixels>>(source, results, dst, memory);
  } else {
    isDone = filterTiles<RankedTile<T, uint32_t, RowHistogram>>(source, results, dst, memory) ||
             filterTiles<RankedTile<T, uint16_t, ForFewPixels>>(source, results, dst, memory) ||
             filterTiles<RankedTile<T, uint32_t, ForFewPixels>>(source, results, dst, memory) ||
             filterTiles<RankedTile<T, uint32_t, ForManyPixels>>(source, results, dst, memory);
  }
  if (!isDone) selectMedians(source, results, dst, memory.begin);
}

// In place, results are kept in the buffer until no mask covers the pixels that they overwrite.
// They form bands of rows, at least as high as the mask: each band is stored after the next one has
// been computed.
template <typename T>
void filterLargeInPlace(const Source<T>& source, Image<T> image, Memory buffer) {
  const int64_t width = source.region.width, height = source.region.height;
  const int64_t rowBytes = width * int64_t{sizeof(T)};
  const int64_t bandHeight = std::max(source.mask.height, buffer.bytes / 8 / rowBytes);
  const int64_t bandBytes = bandHeight * rowBytes;
  const Memory rest = {buffer.begin + 2 * bandBytes, buffer.bytes - 2 * bandBytes};
  const auto bandFrom = [&](int64_t y) {
    char* const begin = buffer.begin + y / bandHeight % 2 * bandBytes;
    return Image<T>{reinterpret_cast<T*>(begin), rowBytes};
  };
  const auto store = [&](int64_t y) {
    const Image<T> band = bandFrom(y);
    copyRegion<T>({band.pixels, band.step}, {image.row(y), image.step}, width,
                  std::min(bandHeight, height - y));
  };
  for (int64_t y = 0; y < height; y += bandHeight) {
    filterLarge(source, {0, y, width, std::min(bandHeight, height - y)}, bandFrom(y), rest);
    if (y > 0) store(y - bandHeight);
    if (y + bandHeight >= height) store(y);
  }
}

}  // namespace nuqi::medians
