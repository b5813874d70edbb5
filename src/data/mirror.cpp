// Mirrors images about their axes and diagonals, into another image or in place.
#include <nuqi/mirror.h>

#include <algorithm>

#include "core/check.h"
#include "data/copy.h"
#include "data/transpose.h"
#include "frame/alias.h"

namespace nuqi {
namespace {

// How pixels are moved: as one element of their size, or, for AC4, as elements without alpha.
template <Layout layout, typename T>
struct Pixel {
  static constexpr int bytes = elementsOf(layout) * static_cast<int>(sizeof(T));
  static constexpr Channels channels =
      layout == Layout::AC4
          ? Channels{.source = 4, .destination = 4, .from = {0, 1, 2, -1}, .restoresKept = true}
          : Channels{};
  // Except for AC4, a whole pixel is one element to the mover, so a reversed row keeps the order
  // of the channels within each pixel. AC4 is moved channel by channel to leave alpha out.
  static constexpr int elementBytes = layout == Layout::AC4 ? static_cast<int>(sizeof(T)) : bytes;

  template <bool isReversed>
  static void moveRow(const char* src, char* dst, int64_t width) {
    PixelMover<channels, elementBytes, isReversed>{{src}, {dst}}.moveRow(width);
  }
};

// The same image with its rows in reverse order.
template <typename T>
Image<T> bottomUp(Image<T> image, int64_t height) {
  // With 3 rows and a step of 64, this starts at byte 128 and steps by -64, so row(2) is the
  // former row 0. The height must be at least 1, which the callers check first.
  return {image.row(height - 1), -image.step};
}

// The images must not share pixels, since rows are written while others are still to be read. For
// images that do, call() uses mirrorInPlace.
template <typename P>
void mirror(Image<const char> src, Image<char> dst, const Region& region, NuqAxis axis) {
  // For large images it is fastest to write from the top if rows are reversed, and from the bottom
  // if they are only copied.
  if (axis == nuqAxisBoth) src = bottomUp(src, region.height);
  if (axis == nuqAxisHorizontal) {
    dst = bottomUp(dst, region.height);
    // Rows in their original pixel order are plain bytes, so one copy into the bottom-up
    // destination does it all. For AC4 that would overwrite the destination's alpha.
    if constexpr (!P::channels.keepsElements()) {
      return ownCopy2D_8u(src, dst, region.width * P::bytes, region.height);
    }
  }
  for (int64_t y = 0; y < region.height; ++y) {
    if (axis == nuqAxisHorizontal) {
      P::template moveRow<false>(src.row(y), dst.row(y), region.width);
    } else {
      P::template moveRow<true>(src.row(y), dst.row(y), region.width);
    }
  }
}

// Swaps two rows of at least 32 bytes. Their last registers are stored at the end.
void swapRows(char* first, char* second, int64_t bytes) {
  const auto load = [](const char* row) { return Register<char>::load(row); };
  // Loaded before the loop, which may overwrite part of them. For 40 bytes, the loop swaps bytes 0
  // to 31 and these registers cover 8 to 39, so bytes 8 to 31 are stored twice with the same
  // values.
  const auto lastOfFirst = load(first + bytes - 32), lastOfSecond = load(second + bytes - 32);
  for (int64_t i = 0; i + 32 < bytes; i += 32) {
    const auto value = load(first + i);
    load(second + i).store(first + i);
    value.store(second + i);
  }
  lastOfSecond.store(first + bytes - 32);
  lastOfFirst.store(second + bytes - 32);
}

// Swaps two runs of pixels piece by piece, with a buffer for one piece. Can also reverse them.
template <typename P, bool isReversed>
void swapRuns(char* first, char* second, int64_t width) {
  if (!isReversed && !P::channels.keepsElements() && width * P::bytes >= 32) {
    return swapRows(first, second, width * P::bytes);
  }
  // Pixels of 8 and 16 bytes are fastest in pieces of one register.
  constexpr int64_t piece =
      P::channels.keepsElements() ? 1024 / P::bytes
      : P::bytes % 8 == 0         ? 32 / P::bytes
                                  : 32;
  const auto swapPiece = [=](int64_t x, int64_t count) NUQI_INLINE_LAMBDA {
    alignas(32) char pixels[piece * P::bytes];
    char* const a = first + x * P::bytes;
    // When reversing, pieces of the second run are taken from its end. With a width of 10 and
    // pieces of 4, x = 0, 4 and 8 pair with 6, 2 and 0.
    char* const b = second + (isReversed ? width - count - x : x) * P::bytes;
    // Everything but the last alpha, which may lie outside the caller's memory.
    const int64_t bytes = count * P::bytes - (P::channels.keepsElements() ? P::elementBytes : 0);
    if (bytes % 32 == 0) {
      for (int64_t i = 0; i < bytes; i += 32) Register<char>::load(a + i).store(pixels + i);
    } else {
      std::memcpy(pixels, a, bytes);
    }
    // This overwrites the first run, so its pixels must be in the buffer by now.
    P::template moveRow<isReversed>(b, a, count);
    P::template moveRow<isReversed>(pixels, b, count);
  };
  int64_t x = 0;
  for (; x + piece <= width; x += piece) swapPiece(x, piece);
  if (x < width) swapPiece(x, width - x);
}

template <typename P>
void reverseRow(char* row, int64_t width) {
  // For a width of 5, pixels 0 and 1 swap with 4 and 3, and pixel 2 stays. A width of 1 gives
  // empty runs.
  swapRuns<P, true>(row, row + (width - width / 2) * P::bytes, width / 2);
}

template <typename P>
void mirrorInPlace(Image<char> image, const Region& region, NuqAxis axis) {
  for (int64_t y = 0; y < region.height; ++y) {
    // For the vertical axis, each row is its own opposite and is reversed alone. Otherwise rows
    // are handled in pairs up to the middle: of 5 rows, 0 with 4, 1 with 3, then 2 alone. Going
    // further would undo the swaps.
    const int64_t opposite = axis == nuqAxisVertical ? y : region.height - 1 - y;
    if (y > opposite) break;
    if (y == opposite) {
      if (axis != nuqAxisHorizontal) reverseRow<P>(image.row(y), region.width);
    } else if (axis == nuqAxisHorizontal) {
      swapRuns<P, false>(image.row(y), image.row(opposite), region.width);
    } else {
      swapRuns<P, true>(image.row(y), image.row(opposite), region.width);
    }
  }
}

// Has to come before mirror and mirrorInPlace, which don't reject other values: the first would
// treat them as the vertical axis, the second as both.
NuqStatus knownAxis(NuqAxis axis) {
  return axis < nuqAxisHorizontal || axis > nuqAxisBoth ? nuqErrMirrorAxis : nuqOk;
}

template <typename P>
NuqStatus callInPlace(void* image, int32_t step, NuqSize size, NuqAxis axis) {
  if (NuqStatus status = firstError(notNull(image), notEmpty(size), knownAxis(axis))) return status;
  mirrorInPlace<P>({static_cast<char*>(image), step}, size, axis);
  return nuqOk;
}

// Whether a corner pixel of the second image lies in a row of the first.
template <int pixelBytes>
bool holdsCorner(Image<const char> image, const Region& region, Image<const char> other,
                 const Region& otherRegion) {
  const auto addressOf = [](const char* pixel) { return reinterpret_cast<uintptr_t>(pixel); };
  const int64_t right = (otherRegion.width - 1) * pixelBytes;
  const uintptr_t top = addressOf(other.pixels),
                  bottom = addressOf(other.row(otherRegion.height - 1));
  // Compares the first bytes of pixels, ends included: a row of 4 two-byte pixels at address 100
  // holds a corner at 106, but not one at 108.
  for (int64_t y = 0; y < region.height; ++y) {
    const uintptr_t first = addressOf(image.row(y)), last = first + (region.width - 1) * pixelBytes;
    for (uintptr_t corner : {top, top + right, bottom, bottom + right}) {
      if (corner >= first && corner <= last) return true;
    }
  }
  return false;
}

// Mirrors about a diagonal. The size is that of the destination. For the antidiagonal, the images
// are transposed with their rows in reverse order.
template <int pixelBytes>
NuqStatus mirrorDiagonally(Image<const char> src, Image<char> dst, const Region& region,
                           NuqAxis axis) {
  if (NuqStatus status =
          firstError(notNull(src.pixels, dst.pixels), positiveSteps(src.step, dst.step))) {
    return status;
  }
  if (src.step % pixelBytes != 0 || dst.step % pixelBytes != 0) return nuqErrStep;
  if (NuqStatus status = notEmpty(region)) return status;
  // Transposing swaps the sides: a destination 3 wide and 2 high is read from a source 2 wide and
  // 3 high.
  const Region source(region.height, region.width);
  const Image<const char> written{dst.pixels, dst.step};
  // Asked both ways, since an image that encloses the other has no corner inside it.
  if (holdsCorner<pixelBytes>(src, source, written, region) ||
      holdsCorner<pixelBytes>(written, region, src, source)) {
    return nuqErrNotSupported;
  }
  if (axis == nuqAxisMainDiagonal) {
    transpose<pixelBytes>(src, dst, source);
  } else {
    // Row 0, column 0 of the destination is in the last row of its reversed view, so it gets the
    // last column of the reversed source's first row: the bottom right pixel.
    transpose<pixelBytes>(bottomUp(src, source.height), bottomUp(dst, region.height), source);
  }
  return nuqOk;
}

template <Layout layout, typename T>
NuqStatus call(const T* src, int32_t srcStep, T* dst, int32_t dstStep, NuqSize size, NuqAxis axis) {
  using P = Pixel<layout, T>;
  const Image<const char> from = bytesOf(src, srcStep);
  const Image<char> to = bytesOf(dst, dstStep);
  if constexpr (layout == Layout::C1) {
    if (axis == nuqAxisMainDiagonal || axis == nuqAxisAntiDiagonal) {
      return mirrorDiagonally<sizeof(T)>(from, to, size, axis);
    }
  }
  if (src == dst && srcStep == dstStep) return callInPlace<P>(dst, dstStep, size, axis);
  if (NuqStatus status = firstError(notNull(src, dst), notEmpty(size), knownAxis(axis))) {
    return status;
  }
  // Mirroring directly would overwrite source pixels before they are read, so the image is copied
  // to its destination first and mirrored there. The row size is computed in 64 bits, as 2^28
  // pixels of 16 bytes exceed 32.
  if (sharePixels(from, to, int64_t{size.width} * P::bytes, size.height)) {
    copyPixels<T>(layout, {src, srcStep}, {dst, dstStep}, size);
    mirrorInPlace<P>(to, size, axis);
  } else {
    mirror<P>(from, to, size, axis);
  }
  return nuqOk;
}

}  // namespace
}  // namespace nuqi

using namespace nuqi;

// Defines the function with two images and the one in place. Only the former can mirror about
// diagonals, and only for C1.
#define LAYOUT(type, T, layout)                                                                \
  NuqStatus nuqiMirror_##type##_##layout##R(                                                   \
      const T* src, int32_t srcStep, T* dst, int32_t dstStep, NuqSize roiSize, NuqAxis axis) { \
    return call<Layout::layout>(src, srcStep, dst, dstStep, roiSize, axis);                    \
  }                                                                                            \
  NuqStatus nuqiMirror_##type##_##layout##IR(                                                  \
      T* srcDst, int32_t srcDstStep, NuqSize roiSize, NuqAxis axis) {                          \
    return callInPlace<Pixel<Layout::layout, T>>(srcDst, srcDstStep, roiSize, axis);           \
  }
#define TYPE(type, T) \
  LAYOUT(type, T, C1) \
  LAYOUT(type, T, C3) \
  LAYOUT(type, T, C4) \
  LAYOUT(type, T, AC4)

TYPE(8u, uint8_t)
TYPE(16u, uint16_t)
TYPE(32s, int32_t)

#define SAME_LAYOUT(type, as, layout)                                         \
  NUQI_ALIAS(nuqiMirror_##type##_##layout##R, nuqiMirror_##as##_##layout##R); \
  NUQI_ALIAS(nuqiMirror_##type##_##layout##IR, nuqiMirror_##as##_##layout##IR)
SAME_LAYOUT(16s, 16u, C1);
SAME_LAYOUT(16s, 16u, C3);
SAME_LAYOUT(16s, 16u, C4);
SAME_LAYOUT(16s, 16u, AC4);
// Floats are moved as 32-bit integers. No arithmetic is done on them, so NaNs keep their bits.
SAME_LAYOUT(32f, 32s, C1);
SAME_LAYOUT(32f, 32s, C3);
SAME_LAYOUT(32f, 32s, C4);
SAME_LAYOUT(32f, 32s, AC4);
