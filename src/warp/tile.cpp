/*
 * Sets up a tile so that its pixels are addressed by coordinates of the whole image, and draws
 * warps that only move the source by whole pixels. checkTile has to come first: for a place beyond
 * the destination, clipping would leave no pixels. Drawing then works on the clipped columns and
 * rows, and takes constant borders from a pixel that the constructor has converted to the tile's
 * type.
 */
#include "warp/tile.h"

#include <algorithm>

#include "core/memory.h"
#include "data/border.h"
#include "data/copy.h"
#include "warp/results.h"

namespace nuqi::warp {
namespace {

template <typename T>
void storePixel(const double* values, int channels, char* pixel) {
  for (int i = 0; i < channels; ++i) storeRounded(reinterpret_cast<T*>(pixel) + i, values[i]);
}

Image<char> from(const Tile& tile, int64_t x, int64_t y) {
  return {tile.at(x, y), tile.dst.step};
}

// Fills part of a row with one pixel.
void repeatPixel(const char* pixel, int32_t pixelBytes, char* dst, int64_t count) {
  if (count > 0) ownMemSet(Pattern<char>(pixel, pixelBytes), dst, count * pixelBytes);
}

}  // namespace

NuqStatus BorderWord::check() const {
  return knownBorder(word, nuqBorderReplicate, nuqBorderConstant, nuqBorderTransparent);
}

Region Spec::clip(const TilePlace& place, const Region& tile) const {
  return {std::min(tile.width, dstSize.width - place.x),
          std::min(tile.height, dstSize.height - place.y)};
}

NuqStatus Spec::checkClip(const TilePlace& place, const Region& tile) const {
  const Region clipped = clip(place, tile);
  return clipped.width < tile.width || clipped.height < tile.height ? nuqWarnAdjusted : nuqOk;
}

Tile::Tile(const Spec& spec, const Form& form, const Arguments& call, const NuqPoint& sourcePlace)
    : spec(spec),
      src(bytesOf(static_cast<const char*>(call.src), call.srcStep)),
      dst(bytesOf(static_cast<char*>(call.dst), call.dstStep)),
      pixelBytes(form.channels * form.elementBytes()),
      buffer(call.buffer) {
  const Region size = spec.clip(call.place, call.size);
  const auto span = [](int64_t first, int64_t count) {
    return Span{static_cast<int32_t>(first), static_cast<int32_t>(first + count - 1)};
  };
  columns = span(call.place.x, size.width);
  rows = span(call.place.y, size.height);
  // Moves both pointers back from the pixels that the caller passed, so that coordinates count
  // from each image's origin. The results may lie outside the caller's memory, so only pixels of
  // the tile may be accessed through dst.
  src.pixels = src.row(-sourcePlace.y) - int64_t{sourcePlace.x} * pixelBytes;
  dst.pixels = dst.row(-call.place.y) - call.place.x * pixelBytes;
  const auto store =
      form.type == nuqDataType8u    ? storePixel<uint8_t>
      : form.type == nuqDataType16u ? storePixel<uint16_t>
      : form.type == nuqDataType16s ? storePixel<int16_t>
      : form.type == nuqDataType32f ? storePixel<float>
                                    : storePixel<double>;
  store(spec.borderValue, form.channels, borderPixel);
}

void fillTile(const Tile& tile) {
  setRegion(Pattern<char>(tile.borderPixel, tile.pixelBytes),
            from(tile, tile.columns.first, tile.rows.first), tile.columns.count() * tile.pixelBytes,
            tile.rows.count());
}

NuqStatus drawTranslation(const Tile& tile) {
  // These names bind to Tile's members in the order of their declaration, and have to follow it.
  const auto& [spec, src, dst, columns, rows, pixelBytes, buffer, borderPixel] = tile;
  const auto [shiftX, shiftY] = spec.translation;
  // Intersects a span with the source's place on that axis. With columns 0 to 99, a shift of -10
  // and 50 source columns, 0 to 39 remain. The casts keep the values, as a result that isn't empty
  // lies within the span.
  const auto covered = [](const Span& span, int64_t shift, int64_t srcSize) {
    const int64_t first = std::max<int64_t>(span.first, shift);
    const int64_t last = std::min<int64_t>(span.last, shift + srcSize - 1);
    return first > last ? emptySpan : Span{static_cast<int32_t>(first), static_cast<int32_t>(last)};
  };
  const Span x = covered(columns, shiftX, spec.srcSize.width);
  const Span y = covered(rows, shiftY, spec.srcSize.height);
  const bool isCovered = !x.isEmpty() && !y.isEmpty();
  // With pixels in memory on any side, everything outside the source keeps its values.
  const bool isOpen = spec.border.sidesInMemory() != 0;
  const bool isFilled = !isOpen && spec.border.is(nuqBorderConstant);
  const bool isReplicated = !isOpen && spec.border.is(nuqBorderReplicate);

  if (isReplicated) {
    for (int64_t row = rows.first; row <= rows.last; ++row) {
      const char* const from =
          src.row(std::clamp<int64_t>(row - shiftY, 0, spec.srcSize.height - 1));
      // For columns 0 to 9, a shift of 3 and 4 source columns, left is 3 and right 10 - 3 - 4 = 3.
      // If the source lies wholly to one side, the clamp leaves the entire row to left or right.
      const int64_t left = std::clamp<int64_t>(shiftX - columns.first, 0, columns.count());
      const int64_t right = columns.count() - left - x.count();
      char* const to = tile.at(columns.first, row);
      repeatPixel(from, pixelBytes, to, left);
      if (!x.isEmpty()) {
        ownMemCopyRow(
            from + (x.first - shiftX) * pixelBytes, tile.at(x.first, row), x.count() * pixelBytes);
      }
      repeatPixel(from + int64_t{spec.srcSize.width - 1} * pixelBytes, pixelBytes,
                  to + (left + x.count()) * pixelBytes, right);
    }
    return nuqOk;
  }
  // The fill has to precede the copy, which overwrites a part of it. It is left out if the source
  // covers the tile.
  if (isFilled && (!isCovered || x.count() < columns.count() || y.count() < rows.count())) {
    fillTile(tile);
  }
  if (isCovered) {
    copyRegion<char>({src.row(y.first - shiftY) + (x.first - shiftX) * pixelBytes, src.step},
                     from(tile, x.first, y.first), x.count() * pixelBytes, y.count());
  }
  return isCovered || isFilled ? nuqOk : nuqWarnQuadOutside;
}

NuqStatus checkTile(const Arguments& call, const Spec& spec, int32_t elementBytes) {
  const auto& [x, y] = static_cast<const NuqPointL&>(call.place);
  if (NuqStatus status = notEmpty(call.size)) return status;
  // The mask needs a power of two. Joining the steps tests both at once: for elements of 4 bytes,
  // 12 | 6 is 14, and 14 & 3 isn't 0.
  if (((call.srcStep | call.dstStep) & (elementBytes - 1)) != 0) return nuqErrStep;
  if (x < 0 || y < 0 || x >= spec.dstSize.width || y >= spec.dstSize.height) {
    return nuqErrOutOfRange;
  }
  return spec.warning != nuqOk ? spec.warning : spec.border.check();
}

}  // namespace nuqi::warp
