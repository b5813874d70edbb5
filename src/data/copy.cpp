// Copies image regions in all layouts. Elements are moved as plain bits, so one body serves all
// types of the same size.
#include "data/copy.h"

#include <nuqi/copy.h>

#include "core/check.h"
#include "data/masked.h"
#include "frame/alias.h"

namespace nuqi {

// Copies between overlapping images. Contiguous rows are copied as one if they are short, or if
// each would overlap its own copy and have to be copied in pieces anyway.
[[gnu::noinline]] static void copyWithin(Image<const char> src, Image<char> dst, int64_t rowBytes,
                                         int64_t height) {
  // The distance is taken in either direction. With contiguous rows of 4096 bytes, a destination
  // 1000 bytes away makes each row overlap its own copy, so the rows are merged. At a distance of
  // exactly 4096 the test fails and the rows stay separate.
  if (src.step == rowBytes && dst.step == rowBytes &&
      (rowBytes < 128 || std::abs(dst.pixels - src.pixels) < rowBytes)) {
    // From here on the region is a single row: 50 rows of 100 bytes become one of 5000. The total
    // stays the same, but the row length tested below is now that of the whole region, so narrow
    // contiguous rows can count as large too.
    rowBytes *= height;
    height = 1;
  }
  // The factor 2 counts the bytes read as well as those written. This must come after the merge
  // above, which changes the row length.
  const bool isLarge = rowBytes >= 256 && exceedsCache(2 * rowBytes * height);
  // A pixel size of 1 makes the width equal to the number of bytes. The callback ignores the
  // coordinates, since a plain copy needs only the two pointers and the length of the piece.
  moveWithin<1>(src, dst, rowBytes, height, rowBytes,
                [=](const char* from, char* to, int64_t, int64_t, int64_t bytes) {
                  // A piece shorter than the row means that the row was split because of the
                  // overlap. Only whole rows are streamed, and split ones go through the ordinary
                  // copy.
                  if (isLarge && bytes == rowBytes) {
                    ownMemCopyStream(from, to, bytes);
                  } else {
                    ownMemCopyRow(from, to, bytes);
                  }
                });
  // Streaming stores are weakly ordered, so without the fence another thread could see a later
  // store, such as a ready flag, before the pixels.
  if (isLarge) ownStoreFence();
}

// Chooses one of four ways to copy, from the most restrictive case to the most general. Overlap
// has to be tested first, because the other branches copy from the first row to the last without
// regard to source rows they may overwrite.
void ownCopy2D_8u(Image<const char> src, Image<char> dst, int64_t rowBytes, int64_t height) {
  if (spansOverlap(src, dst, rowBytes, height)) {
    copyWithin(src, dst, rowBytes, height);
  } else if (src.step == rowBytes && dst.step == rowBytes) {
    // Without padding between the rows, the region is one block: 480 rows of 640 bytes are copied
    // as 307200 bytes in one call.
    ownMemCopy(src.pixels, dst.pixels, rowBytes * height);
  } else if (rowBytes >= 256 && exceedsCache(2 * rowBytes * height)) {
    // Rows are streamed one at a time, so that padding in the destination isn't written. Rows
    // below 256 bytes take the last branch even if the whole image exceeds the cache.
    for (int64_t y = 0; y < height; ++y) ownMemCopyStream(src.row(y), dst.row(y), rowBytes);
    // One fence after the last row is enough, since nothing in the loop depends on the order in
    // which the stores become visible.
    ownStoreFence();
  } else {
    for (int64_t y = 0; y < height; ++y) ownMemCopyRow(src.row(y), dst.row(y), rowBytes);
  }
}

namespace {

// Serves the entry points with 32-bit and with 64-bit steps and sizes, since both widen to these
// parameters. The type only determines the number of bytes: 10 pixels of three 16-bit elements are
// 30 elements, which copyRegion turns into rows of 60 bytes.
template <typename T>
NuqStatus copyPlain(const T* src, int64_t srcStep, T* dst, int64_t dstStep, const Region& region,
                    int elements) {
  if (NuqStatus status = firstError(notNull(src, dst), notEmpty(region))) return status;
  copyRegion<T>({src, srcStep}, {dst, dstStep}, region.width * elements, region.height);
  return nuqOk;
}

// Source and destination pixels both have four elements, so this ends in the branch of moveRegion
// that goes through moveRows and allows the images to overlap.
template <typename T>
NuqStatus copyKeepingAlpha(const T* src, int64_t srcStep, T* dst, int64_t dstStep,
                           const Region& region) {
  if (NuqStatus status = firstError(notNull(src, dst), notEmpty(region))) return status;
  copyColours<T>({src, srcStep}, {dst, dstStep}, region);
  return nuqOk;
}

// The channels are a template argument, so the pixel mover is specialised for each layout at
// compile time. Images may overlap for layouts such as C3C, with three elements on both sides, but
// not for AC4C3, whose pixels shrink from four elements to three.
template <Channels channels, typename T>
NuqStatus copyChannels(const T* src, int32_t srcStep, T* dst, int32_t dstStep, NuqSize size) {
  if (NuqStatus status = firstError(notNull(src, dst), notEmpty(size))) return status;
  moveRegion<channels, sizeof(T)>({bytesOf(src, srcStep)}, {bytesOf(dst, dstStep)}, size);
  return nuqOk;
}

// Splits interleaved pixels into planes, which share one step. As there are several destination
// planes, moveRegion works row by row and makes no provision for overlap.
template <int planes, typename T>
NuqStatus copyToPlanes(const T* src, int32_t srcStep, T* const* dst, int32_t dstStep,
                       NuqSize size) {
  // The array of pointers has to be checked on its own first, since the loop reads its entries.
  if (NuqStatus status = notNull(src, dst)) return status;
  Image<char> to[planes];
  for (int i = 0; i < planes; ++i) {
    // All planes are checked before any pixel is written, so a null pointer in the last one leaves
    // the others unchanged.
    if (NuqStatus status = notNull(dst[i])) return status;
    to[i] = bytesOf(dst[i], dstStep);
  }
  // The size is checked last, so a null plane is reported even if the region is empty as well.
  if (NuqStatus status = notEmpty(size)) return status;
  constexpr Channels channels = {.source = planes, .destinationPlanes = planes};
  moveRegion<channels, sizeof(T)>({bytesOf(src, srcStep)}, to, size);
  return nuqOk;
}

// The reverse of copyToPlanes, with the same order of checks: the array, each of its entries, then
// the size. Overlap isn't provided for here either.
template <int planes, typename T>
NuqStatus copyFromPlanes(const T* const* src, int32_t srcStep, T* dst, int32_t dstStep,
                         NuqSize size) {
  if (NuqStatus status = notNull(src, dst)) return status;
  Image<const char> from[planes];
  for (int i = 0; i < planes; ++i) {
    if (NuqStatus status = notNull(src[i])) return status;
    from[i] = bytesOf(src[i], srcStep);
  }
  if (NuqStatus status = notEmpty(size)) return status;
  constexpr Channels channels = {.sourcePlanes = planes, .destination = planes};
  moveRegion<channels, sizeof(T)>(from, {bytesOf(dst, dstStep)}, size);
  return nuqOk;
}

// Only the size of a whole pixel matters to the masked copy, so four 8-bit elements and one 32-bit
// element both use MaskedRow<4>. The mask has one byte per pixel, however many elements the pixel
// has.
template <int elements, typename T>
NuqStatus copyMasked(const T* src, int32_t srcStep, T* dst, int32_t dstStep, NuqSize size,
                     const uint8_t* mask, int32_t maskStep) {
  if (NuqStatus status = firstError(notNull(src, dst, mask), notEmpty(size))) return status;
  constexpr int pixelBytes = elements * sizeof(T);
  moveRows<pixelBytes>(
      bytesOf(src, srcStep), bytesOf(dst, dstStep), size.width, size.height,
      size.width * int64_t{pixelBytes},
      [=](const char* from, char* to, int64_t x, int64_t y, int64_t width) NUQI_INLINE_LAMBDA {
        // The two pixel pointers already point to the start of the piece, but the mask doesn't, so
        // its row and column are looked up from the coordinates. For a piece that starts at pixel
        // 40, the mask is read from byte 40 of that row.
        MaskedRow<pixelBytes>::template copy<false>(
            from, to, Image<const uint8_t>{mask, maskStep}.row(y) + x, width);
      });
  return nuqOk;
}

// MaskedRow moves whole pixels and would overwrite the fourth element, so the selected pixels are
// copied one by one here.
template <typename T>
NuqStatus copyColoursMasked(const T* src, int32_t srcStep, T* dst, int32_t dstStep, NuqSize size,
                            const uint8_t* mask, int32_t maskStep) {
  if (NuqStatus status = firstError(notNull(src, dst, mask), notEmpty(size))) return status;
  // With 16-bit elements, pixels are 8 bytes apart and 6 of these are copied.
  constexpr int pixelBytes = 4 * sizeof(T), colourBytes = 3 * sizeof(T);
  // The row length leaves out the fourth element of the last pixel, which isn't accessed: 10
  // pixels of 16-bit elements span 80 - 2 = 78 bytes.
  moveRows<pixelBytes>(
      bytesOf(src, srcStep), bytesOf(dst, dstStep), size.width, size.height,
      size.width * int64_t{pixelBytes} - int64_t{sizeof(T)},
      [=](const char* from, char* to, int64_t first, int64_t y, int64_t width) NUQI_INLINE_LAMBDA {
        const uint8_t* const selected = Image<const uint8_t>{mask, maskStep}.row(y) + first;
        forSelected(selected, width, [=](int64_t x) NUQI_INLINE_LAMBDA {
          // The fourth element is neither read nor written, whatever the element size, unlike in
          // the unmasked copy of small elements.
          std::memcpy(to + x * pixelBytes, from + x * pixelBytes, colourBytes);
        });
      });
  return nuqOk;
}

// The channels that each layout moves. If only one channel is written, the others are left
// untouched, except that C1C3 copies of 8u read them and store them back.
constexpr Channels C3C = {.source = 3, .destination = 3, .from = {0, -1, -1}};
// An entry of -1 marks a destination element that gets no value. Index 0 counts from the pointer
// passed in, so a pointer to the second element of a pixel moves the second channel.
constexpr Channels C4C = {.source = 4, .destination = 4, .from = {0, -1, -1, -1}};
// Gathers one element per pixel: 10 11 12 20 21 22 becomes 10 20.
constexpr Channels C3C1 = {.source = 3, .from = {0}};
constexpr Channels C4C1 = {.source = 4, .from = {0}};
template <typename T>
constexpr Channels C1C3 = {.destination = 3, .from = {0, -1, -1}, .restoresKept = sizeof(T) == 1};
constexpr Channels C1C4 = {.destination = 4, .from = {0, -1, -1, -1}};
constexpr Channels AC4C3 = {.source = 4, .destination = 3};
template <typename T>
constexpr Channels C3AC4 = {
    .source = 3, .destination = 4, .from = {0, 1, 2, -1}, .restoresKept = sizeof(T) < 4};

}  // namespace
}  // namespace nuqi

using namespace nuqi;

// The number of channels becomes part of the function name and is also passed on as a value, so it
// must be a literal digit.
#define PLAIN(type, T, channels)                                                  \
  NuqStatus nuqiCopy_##type##_C##channels##R(                                     \
      const T* src, int32_t srcStep, T* dst, int32_t dstStep, NuqSize roiSize) {  \
    return copyPlain(src, srcStep, dst, dstStep, roiSize, channels);              \
  }                                                                               \
  NuqStatus nuqiCopy_##type##_C##channels##R_L(                                   \
      const T* src, int64_t srcStep, T* dst, int64_t dstStep, NuqSizeL roiSize) { \
    return copyPlain(src, srcStep, dst, dstStep, roiSize, channels);              \
  }

// The layout is pasted into the name, while the channels are an expression. They are separate
// parameters because C1C3<T> can't be part of a name.
#define CHANNELS(type, T, layout, channels)                                      \
  NuqStatus nuqiCopy_##type##_##layout##R(                                       \
      const T* src, int32_t srcStep, T* dst, int32_t dstStep, NuqSize roiSize) { \
    return copyChannels<channels>(src, srcStep, dst, dstStep, roiSize);          \
  }

// Defines both directions: a count of 3 gives C3P3R and P3C3R.
#define PLANES(type, T, count)                                                          \
  NuqStatus nuqiCopy_##type##_C##count##P##count##R(                                    \
      const T* src, int32_t srcStep, T* const* dst, int32_t dstStep, NuqSize roiSize) { \
    return copyToPlanes<count>(src, srcStep, dst, dstStep, roiSize);                    \
  }                                                                                     \
  NuqStatus nuqiCopy_##type##_P##count##C##count##R(                                    \
      const T* const* src, int32_t srcStep, T* dst, int32_t dstStep, NuqSize roiSize) { \
    return copyFromPlanes<count>(src, srcStep, dst, dstStep, roiSize);                  \
  }

// The function may carry template arguments, but only one, since a comma between two would split
// the macro argument.
#define MASKED(type, T, layout, function)                                      \
  NuqStatus nuqiCopy_##type##_##layout##MR(                                    \
      const T* src, int32_t srcStep, T* dst, int32_t dstStep, NuqSize roiSize, \
      const uint8_t* mask, int32_t maskStep) {                                 \
    return function(src, srcStep, dst, dstStep, roiSize, mask, maskStep);      \
  }

// Defines all layouts except plain copies of four channels, which are added separately below. A
// layout added here also needs a line in SAME, or 16u and 32f won't have it.
#define TYPE(type, T)                                                             \
  PLAIN(type, T, 1)                                                               \
  PLAIN(type, T, 3)                                                               \
  NuqStatus nuqiCopy_##type##_AC4R(                                               \
      const T* src, int32_t srcStep, T* dst, int32_t dstStep, NuqSize roiSize) {  \
    return copyKeepingAlpha(src, srcStep, dst, dstStep, roiSize);                 \
  }                                                                               \
  NuqStatus nuqiCopy_##type##_AC4R_L(                                             \
      const T* src, int64_t srcStep, T* dst, int64_t dstStep, NuqSizeL roiSize) { \
    return copyKeepingAlpha(src, srcStep, dst, dstStep, roiSize);                 \
  }                                                                               \
  CHANNELS(type, T, C3C, C3C)                                                     \
  CHANNELS(type, T, C4C, C4C)                                                     \
  CHANNELS(type, T, C3C1, C3C1)                                                   \
  CHANNELS(type, T, C4C1, C4C1)                                                   \
  CHANNELS(type, T, C1C3, C1C3<T>)                                                \
  CHANNELS(type, T, C1C4, C1C4)                                                   \
  CHANNELS(type, T, AC4C3, AC4C3)                                                 \
  CHANNELS(type, T, C3AC4, C3AC4<T>)                                              \
  PLANES(type, T, 3)                                                              \
  PLANES(type, T, 4)                                                              \
  MASKED(type, T, C1, copyMasked<1>)                                              \
  MASKED(type, T, C3, copyMasked<3>)                                              \
  MASKED(type, T, C4, copyMasked<4>)                                              \
  MASKED(type, T, AC4, copyColoursMasked)

// One type for each element size of 1, 2 and 4 bytes gets real code. The remaining types are
// aliases of these.
TYPE(8u, uint8_t)
TYPE(16s, int16_t)
TYPE(32s, int32_t)

#define SAME_LAYOUT(type, as, layout) \
  NUQI_ALIAS(nuqiCopy_##type##_##layout, nuqiCopy_##as##_##layout)
#define SAME(type, as)           \
  SAME_LAYOUT(type, as, C1R);    \
  SAME_LAYOUT(type, as, C1R_L);  \
  SAME_LAYOUT(type, as, C3R);    \
  SAME_LAYOUT(type, as, C3R_L);  \
  SAME_LAYOUT(type, as, C4R);    \
  SAME_LAYOUT(type, as, C4R_L);  \
  SAME_LAYOUT(type, as, AC4R);   \
  SAME_LAYOUT(type, as, AC4R_L); \
  SAME_LAYOUT(type, as, C3CR);   \
  SAME_LAYOUT(type, as, C4CR);   \
  SAME_LAYOUT(type, as, C3C1R);  \
  SAME_LAYOUT(type, as, C4C1R);  \
  SAME_LAYOUT(type, as, C1C3R);  \
  SAME_LAYOUT(type, as, C1C4R);  \
  SAME_LAYOUT(type, as, AC4C3R); \
  SAME_LAYOUT(type, as, C3AC4R); \
  SAME_LAYOUT(type, as, C3P3R);  \
  SAME_LAYOUT(type, as, C4P4R);  \
  SAME_LAYOUT(type, as, P3C3R);  \
  SAME_LAYOUT(type, as, P4C4R);  \
  SAME_LAYOUT(type, as, C1MR);   \
  SAME_LAYOUT(type, as, C3MR);   \
  SAME_LAYOUT(type, as, C4MR);   \
  SAME_LAYOUT(type, as, AC4MR)

PLAIN(16s, int16_t, 4)
PLAIN(32s, int32_t, 4)
NUQI_ALIAS(nuqiCopy_8u_C4R, nuqiCopy_32s_C1R);
// A pixel of four 8-bit elements is as large as one 32-bit element, so the same width gives the
// same number of bytes: 10 pixels are 40 bytes either way.
NUQI_ALIAS(nuqiCopy_8u_C4R_L, nuqiCopy_32s_C1R_L);
// Aliases need equal element sizes, and the target must have every layout in SAME, including the
// four-channel copies defined just above.
SAME(16u, 16s);
// Floating-point values pass through as integers, so NaNs and negative zeros keep their exact
// bits.
SAME(32f, 32s);

// The flags choose how the cache is used, which doesn't change the result. Without flags, the size
// decides.
NuqStatus nuqiCopyManaged_8u_C1R(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep,
                                 NuqSize roiSize, int32_t flags) {
  if (NuqStatus status = firstError(notNull(src, dst), notEmpty(roiSize))) return status;
  const Image<const char> from = bytesOf(src, srcStep);
  const Image<char> to = bytesOf(dst, dstStep);
  // Forced streaming needs the flag, rows of at least 64 bytes and images without common pixels.
  // Everything else goes to the general copy, which handles overlap and may still stream large
  // regions.
  if ((flags & nuqCopyNonTemporal) == 0 || roiSize.width < 64 ||
      sharePixels(from, to, roiSize.width, roiSize.height)) {
    ownCopy2D_8u(from, to, roiSize.width, roiSize.height);
  } else {
    for (int64_t y = 0; y < roiSize.height; ++y) {
      ownMemCopyStream(from.row(y), to.row(y), roiSize.width);
    }
  }
  // A full fence orders loads as well as stores. It depends on the flags alone, so it is also
  // issued when the general copy was used.
  if ((flags & (nuqCopyNonTemporal | nuqCopyNonTemporalLoad)) != 0) _mm_mfence();
  return nuqOk;
}

// Every destination element takes source element 0, so 7 9 becomes 7 7 7 9 9 9. No element is
// kept, unlike with C1C3.
NuqStatus nuqiDup_8u_C1C3R(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep,
                           NuqSize roiSize) {
  constexpr Channels channels = {.destination = 3, .from = {0, 0, 0}};
  return copyChannels<channels>(src, srcStep, dst, dstStep, roiSize);
}

// The fourth element is written like the others: 7 becomes 7 7 7 7.
NuqStatus nuqiDup_8u_C1C4R(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep,
                           NuqSize roiSize) {
  constexpr Channels channels = {.destination = 4, .from = {0, 0, 0, 0}};
  return copyChannels<channels>(src, srcStep, dst, dstStep, roiSize);
}
