// Fills image regions, single channels, and pixels under a mask.
#include <nuqi/set.h>

#include "core/check.h"
#include "data/copy.h"
#include "data/masked.h"
#include "frame/alias.h"

namespace nuqi {

// Each row starts at the beginning of the pattern, so rowBytes has to cover whole pixels.
// Otherwise joining rows would shift the channels from one row to the next.
void ownSetRect_8u(const Pattern<char>& pattern, Image<char> dst, int64_t rowBytes,
                   int64_t height) {
  // Rows without gaps are joined: with a step and rowBytes of 640 and a height of 480, the code
  // below sees one row of 307200 bytes.
  if (dst.step == rowBytes) {
    rowBytes *= height;
    height = 1;
  }
  // The minimum length applies to the joined row, so even 100-byte rows can be streamed if there
  // are no gaps between them.
  if (rowBytes >= 256 && exceedsCache(rowBytes * height)) {
    for (int64_t y = 0; y < height; ++y) ownMemSetStream(pattern.at(0), dst.row(y), rowBytes);
    // Streaming stores are weakly ordered. One fence after the last row keeps them ahead of
    // whatever is stored next.
    ownStoreFence();
  } else {
    mapElements(
        dst, rowBytes, height, [](auto bytes) NUQI_INLINE_LAMBDA { return bytes; }, pattern);
  }
}

namespace {

template <Layout layout, typename T>
NuqStatus set(const T* value, T* dst, int32_t dstStep, NuqSize size) {
  if (NuqStatus status = firstError(notNull(dst, value), notEmpty(size))) return status;
  if constexpr (layout == Layout::AC4) {
    setElements<3, 4>(value, Image<T>{dst, dstStep}, size);
  } else {
    // Widened before the multiplication: 600000000 pixels of four channels are 2400000000
    // elements, more than an int32_t holds.
    setRegion<T>(Pattern<T>::template of<layout>(value), {dst, dstStep},
                 int64_t{size.width} * elementsOf(layout), size.height);
  }
  return nuqOk;
}

// There is no channel index. The caller selects the channel by pointing dst at its element in the
// first pixel.
template <int pixelElements, typename T>
NuqStatus setChannel(T value, T* dst, int32_t dstStep, NuqSize size) {
  if (NuqStatus status = firstError(notNull(dst), notEmpty(size))) return status;
  setElements<1, pixelElements>(&value, Image<T>{dst, dstStep}, size);
  return nuqOk;
}

template <Layout layout, typename T>
NuqStatus setMasked(const T* value, T* dst, int32_t dstStep, NuqSize size, const uint8_t* mask,
                    int32_t maskStep) {
  if (NuqStatus status = firstError(notNull(dst, mask, value), notEmpty(size))) return status;
  using Row = MaskedRow<elementsOf(layout) * sizeof(T)>;
  const auto pattern = Pattern<T>::template of<layout>(value);
  char pixels[Row::block * elementsOf(layout) * sizeof(T)];
  // Each load continues the pattern at its own offset: with 8u C3, the second starts at byte 32,
  // which is the third channel, since 32 % 3 = 2. The buffer's size has to be a multiple of 32, or
  // the last store would run past its end.
  for (int64_t i = 0; i < int64_t{sizeof pixels}; i += 32) {
    Register<char>::load(pattern.at(i)).store(pixels + i);
  }
  for (int64_t y = 0; y < size.height; ++y) {
    T* const row = Image<T>{dst, dstStep}.row(y);
    const uint8_t* const selected = Image<const uint8_t>{mask, maskStep}.row(y);
    if constexpr (layout == Layout::AC4) {
      // Copies three of four elements, so the fourth keeps its value: x = 5 writes elements 20 to
      // 22 and leaves 23.
      forSelected(selected, size.width, [&](int64_t x) NUQI_INLINE_LAMBDA {
        copyBytes(row + 4 * x, pixels, 3 * sizeof(T));
      });
    } else {
      // The buffer holds a single block however wide the row is, so its pixels have to be reused
      // along the row.
      Row::template copy<true>(pixels, reinterpret_cast<char*>(row), selected, size.width);
    }
  }
  return nuqOk;
}

}  // namespace
}  // namespace nuqi

using namespace nuqi;

#define FORMS(type, T, layout)                                                                 \
  NuqStatus nuqiSet_##type##_##layout##R(                                                      \
      PerChannel<T, Layout::layout> value, T* dst, int32_t dstStep, NuqSize roiSize) {         \
    return set<Layout::layout>(addressOf(value), dst, dstStep, roiSize);                       \
  }                                                                                            \
  NuqStatus nuqiSet_##type##_##layout##MR(                                                     \
      PerChannel<T, Layout::layout> value, T* dst, int32_t dstStep, NuqSize roiSize,           \
      const uint8_t* mask, int32_t maskStep) {                                                 \
    return setMasked<Layout::layout>(addressOf(value), dst, dstStep, roiSize, mask, maskStep); \
  }

#define ONE_CHANNEL(type, T, channels)                                                            \
  NuqStatus nuqiSet_##type##_C##channels##CR(T value, T* dst, int32_t dstStep, NuqSize roiSize) { \
    return setChannel<channels>(value, dst, dstStep, roiSize);                                    \
  }

#define TYPE(type, T)     \
  FORMS(type, T, C1)      \
  FORMS(type, T, C3)      \
  FORMS(type, T, C4)      \
  FORMS(type, T, AC4)     \
  ONE_CHANNEL(type, T, 3) \
  ONE_CHANNEL(type, T, 4)

TYPE(8u, uint8_t)
TYPE(16s, int16_t)
TYPE(32s, int32_t)

#define SAME_LAYOUT(type, as, layout) NUQI_ALIAS(nuqiSet_##type##_##layout, nuqiSet_##as##_##layout)
#define SAME_ARRAY_FORMS(type, as) \
  SAME_LAYOUT(type, as, C3R);      \
  SAME_LAYOUT(type, as, C3MR);     \
  SAME_LAYOUT(type, as, C4R);      \
  SAME_LAYOUT(type, as, C4MR);     \
  SAME_LAYOUT(type, as, AC4R);     \
  SAME_LAYOUT(type, as, AC4MR)

// A float passed by value arrives in a different register than an integer, so 32f needs its own
// functions for this.
FORMS(32f, float, C1)
ONE_CHANNEL(32f, float, 3)
ONE_CHANNEL(32f, float, 4)
SAME_ARRAY_FORMS(32f, 32s);
SAME_ARRAY_FORMS(16u, 16s);
// These take the value itself rather than a pointer, which can be shared here because both types
// are integers of the same size.
SAME_LAYOUT(16u, 16s, C1R);
SAME_LAYOUT(16u, 16s, C1MR);
SAME_LAYOUT(16u, 16s, C3CR);
SAME_LAYOUT(16u, 16s, C4CR);
