// Parts of an image as a border continues it, for filters that need pixels beyond the edges.
//
// A filter of radius 1 computes the first row of its results from three rows, of which the topmost
// is made:
//
//   const Border<uint8_t> border{borderType, &borderValue};
//   const Image<uint8_t> strip{buffer, region.width + 2};
//   ownCopyBorderPart<Layout::C1>(src, region, border, {-1, -1, region.width + 2, 3}, strip);
#pragma once

#include "core/image.h"
#include "core/register.h"

namespace nuqi {

// What lies beyond the edges of a region.
template <typename T>
struct Border {
  // One kind (nuqBorderReplicate, nuqBorderMirror or nuqBorderConstant), added to the
  // nuqBorderInMemory bits of the sides beyond which the pixels exist.
  NuqBorderType type;
  // For nuqBorderConstant: one element for each processed channel, or null for zeros.
  const T* value = nullptr;

  Border with(NuqBorderInMemory sides) const {
    return {(type & ~nuqBorderInMemoryAll) | sides, value};
  }
};

namespace borders {

// Pixels of 1, 2, 3, 4, 6, 8, 12 or 16 bytes, whatever they mean.
NuqStatus copyPart(int64_t pixelBytes, Image<const char> src, Region region, NuqBorderType type,
                   const char* value, NuqRectL part, Image<char> dst);

}  // namespace borders

// Copies a rectangle that may reach beyond the region on any side; its place is counted from the
// region's first pixel. On a side in memory, the region goes on to the end of the rectangle, and
// what is made on the other sides continues that. All four elements of AC4 pixels are copied; the
// fourth of a constant is 0.
//
// Null pointers, steps below 1, an empty region or rectangle, and an unknown kind where pixels must
// be made are errors. Nothing is written then.
template <Layout layout, typename T>
NuqStatus ownCopyBorderPart(Image<const T> src, const Region& region, const Border<T>& border,
                            const NuqRectL& part, Image<T> dst) {
  T value[4] = {};
  for (int i = 0; border.value != nullptr && i < processedChannels(layout); ++i) {
    value[i] = loadElement(border.value + i);
  }
  return borders::copyPart(elementsOf(layout) * sizeof(T),
                           {reinterpret_cast<const char*>(src.pixels), src.step}, region,
                           border.type, reinterpret_cast<const char*>(value), part,
                           {reinterpret_cast<char*>(dst.pixels), dst.step});
}

// The following write rows that lie one right behind the other.
template <Layout layout, typename T>
NuqStatus ownCopyBorderPart(Image<const T> src, const Region& region, const Border<T>& border,
                            const NuqRectL& part, T* dst) {
  const int64_t step = part.width * elementsOf(layout) * static_cast<int64_t>(sizeof(T));
  return ownCopyBorderPart<layout>(src, region, border, part, Image<T>{dst, step});
}

// The whole region with a border around it, this many rows down and pixels across in an image of
// the given size.
template <Layout layout, typename T>
NuqStatus ownCopyBorderByType(Image<const T> src, const Region& region, const Border<T>& border,
                              const Region& dstRegion, int64_t top, int64_t left, T* dst) {
  return ownCopyBorderPart<layout>(src, region, border,
                                   {-left, -top, dstRegion.width, dstRegion.height}, dst);
}

// What a filter needs for its results within a radius of one edge: three radii of pixels, of which
// one lies beyond that edge, and a radius more at both ends. The strips at the top and the bottom
// come first. Those at the left and the right are for the rows between these, and read the rows
// above and below.
template <Layout layout, typename T>
NuqStatus ownCopyBorderStripTop(Image<const T> src, const Region& region, const Border<T>& border,
                                int64_t radius, T* strip) {
  return ownCopyBorderPart<layout>(
      src, region, border.with(border.type & (nuqBorderInMemoryLeft | nuqBorderInMemoryRight)),
      {-radius, -radius, region.width + 2 * radius, 3 * radius}, strip);
}

template <Layout layout, typename T>
NuqStatus ownCopyBorderStripBottom(Image<const T> src, const Region& region,
                                   const Border<T>& border, int64_t radius, T* strip) {
  return ownCopyBorderPart<layout>(
      src, region, border.with(border.type & (nuqBorderInMemoryLeft | nuqBorderInMemoryRight)),
      {-radius, region.height - 2 * radius, region.width + 2 * radius, 3 * radius}, strip);
}

template <Layout layout, typename T>
NuqStatus ownCopyBorderStripLeft(Image<const T> src, const Region& region, const Border<T>& border,
                                 int64_t radius, T* strip) {
  return ownCopyBorderPart<layout>(
      src, region, border.with(nuqBorderInMemoryTop | nuqBorderInMemoryBottom),
      {-radius, -radius, 3 * radius, region.height + 2 * radius}, strip);
}

template <Layout layout, typename T>
NuqStatus ownCopyBorderStripRight(Image<const T> src, const Region& region, const Border<T>& border,
                                  int64_t radius, T* strip) {
  return ownCopyBorderPart<layout>(
      src, region, border.with(nuqBorderInMemoryTop | nuqBorderInMemoryBottom),
      {region.width - 2 * radius, -radius, 3 * radius, region.height + 2 * radius}, strip);
}

}  // namespace nuqi
