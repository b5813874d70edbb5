// Copies and fills of regions for other families. They take 64-bit sizes, check nothing, and move
// elements as plain bits.
#pragma once

#include "core/memory.h"
#include "core/move_pixels.h"
#include "core/overlap.h"

namespace nuqi {

// Copies the rows of a region. The images may overlap. Contiguous rows are copied as one.
void ownCopy2D_8u(Image<const char> src, Image<char> dst, int64_t rowBytes, int64_t height);

// Fills a region with a pattern. Contiguous rows are filled as one, so each row must consist of
// whole pixels.
void ownSetRect_8u(const Pattern<char>& pattern, Image<char> dst, int64_t rowBytes, int64_t height);

template <typename T>
void copyRegion(Image<const T> src, Image<T> dst, int64_t elements, int64_t height) {
  ownCopy2D_8u(bytesOf(src), bytesOf(dst), elements * static_cast<int64_t>(sizeof(T)), height);
}

template <typename T>
void setRegion(const Pattern<T>& pattern, Image<T> dst, int64_t elements, int64_t height) {
  ownSetRect_8u(
      Pattern<char>(pattern), bytesOf(dst), elements * static_cast<int64_t>(sizeof(T)), height);
}

// Copies channels of a region. The images may overlap if both are interleaved and have pixels of
// the same size.
template <Channels channels, int elementBytes>
void moveRegion(const Image<const char> (&src)[channels.sourcePlanes],
                const Image<char> (&dst)[channels.destinationPlanes], const Region& region) {
  if constexpr (channels.sourcePlanes == 1 && channels.destinationPlanes == 1 &&
                channels.source == channels.destination) {
    constexpr int pixelBytes = channels.source * elementBytes;
    const int64_t rowBytes =
        (region.width - 1) * pixelBytes + channels.elementsRead() * elementBytes;
    moveRows<pixelBytes>(src[0], dst[0], region.width, region.height, rowBytes,
                         [](const char* from, char* to, int64_t, int64_t, int64_t width) {
                           PixelMover<channels, elementBytes>{{from}, {to}}.moveRow(width);
                         });
  } else {
    for (int64_t y = 0; y < region.height; ++y) {
      PixelMover<channels, elementBytes> mover;
      for (int i = 0; i < channels.sourcePlanes; ++i) mover.src[i] = src[i].row(y);
      for (int i = 0; i < channels.destinationPlanes; ++i) mover.dst[i] = dst[i].row(y);
      mover.moveRow(region.width);
    }
  }
}

// Copies the first three channels of four-channel pixels. With 8- and 16-bit elements, the
// destination's fourth channel is read and stored back unchanged, except in the last pixel of a
// row, where it is never touched.
template <typename T>
void copyColours(Image<const T> src, Image<T> dst, const Region& region) {
  constexpr Channels colours = {
      .source = 4, .destination = 4, .from = {0, 1, 2, -1}, .restoresKept = sizeof(T) < 4};
  moveRegion<colours, sizeof(T)>({bytesOf(src)}, {bytesOf(dst)}, region);
}

// Copies pixels of any layout.
template <typename T>
void copyPixels(Layout layout, Image<const T> src, Image<T> dst, const Region& region) {
  if (layout == Layout::AC4) {
    copyColours(src, dst, region);
  } else {
    copyRegion(src, dst, region.width * elementsOf(layout), region.height);
  }
}

// Writes the same elements to every pixel and leaves the pixels' other elements untouched.
template <int elements, int pixelElements, typename T>
void setElements(const T* values, Image<T> dst, const Region& region) {
  T pixel[elements];
  std::memcpy(pixel, values, sizeof pixel);
  for (int64_t y = 0; y < region.height; ++y) {
    T* const row = dst.row(y);
#pragma GCC unroll 4
    for (int64_t x = 0; x < region.width; ++x) {
      copyBytes(row + x * pixelElements, pixel, sizeof pixel);
    }
  }
}

}  // namespace nuqi
