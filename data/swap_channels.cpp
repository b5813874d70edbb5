// Reordering the channels of images. The order is known only at run time, so the byte shuffles are
// worked out once per call.
#include <nuqi/swap_channels.h>

#include <algorithm>

#include "core/check.h"
#include "core/move_pixels.h"
#include "frame/alias.h"

namespace nuqi {
namespace {

// Entries of an order that name no channel of a three-channel source.
constexpr int fill = 3, keep = 4;

// Moves pixels of some channels into pixels of some others. Blocks of 16-byte pieces are loaded
// whole, and each piece of the result is put together from all of them.
template <int sourceChannels, int destinationChannels, typename T>
class ChannelOrder {
 public:
  // An entry per destination channel: a source channel, or, with three of them, fill or keep.
  ChannelOrder(const int (&order)[destinationChannels], T fillValue) {
    // The tables serve whole groups of pixels; the order and the fill value are also stored as
    // they are for movePixel, which handles single pixels.
    std::copy_n(order, destinationChannels, order_);
    fillValue_ = fillValue;
    for (int piece = 0; piece < destinationPieces; ++piece) {
      for (int i = 0; i < 16; ++i) {
        // Worked example for three channels of uint8_t and the order 2, 1, 0: byte 17 of the
        // result is in piece 1 at i = 1, and belongs to channel 2 of pixel 5. That channel takes
        // source channel 0, so the byte comes from source byte 5 * 3 + 0 = 15, which is byte 15 of
        // source piece 0.
        const int place = 16 * piece + i, pixel = place / destinationBytes;
        const int from = order[place % destinationBytes / elementBytes];
        // The number 3 is a real channel when the source has four and means fill only when it has
        // three, so this test has to come before the comparisons with fill and keep.
        const bool isMoved = from < sourceChannels;
        const int sourcePlace = pixel * sourceBytes + from * elementBytes + place % elementBytes;
        for (int sourcePiece = 0; sourcePiece < sourcePieces; ++sourcePiece) {
          // An index of 0x80 makes the shuffle give 0. Each byte of the result thus gets a value
          // from at most one source piece, and the pieces can be joined with OR.
          shuffles_[piece][sourcePiece][i] =
              isMoved && sourcePlace / 16 == sourcePiece ? sourcePlace % 16 : 0x80;
        }
        kept_[piece][i] = !isMoved && from == keep ? 0xFF : 0;
        // The size of an element divides 16, so each piece starts with a whole element and i alone
        // tells which byte of the fill value belongs here.
        filled_[piece][i] = !isMoved && from == fill
                                ? reinterpret_cast<const uint8_t*>(&fillValue)[i % elementBytes]
                                : 0;
      }
    }
  }

  // The destination may be the source when pixels have the same size.
  NUQI_INLINE void moveRows(Image<const T> src, Image<T> dst, const Region& region) const {
    // Rows are handled one by one, so bytes between the end of a row and the next step are not
    // written.
    for (int64_t y = 0; y < region.height; ++y) {
      moveRow(reinterpret_cast<const char*>(src.row(y)), reinterpret_cast<char*>(dst.row(y)),
              region.width);
    }
  }

 private:
  static constexpr int elementBytes = sizeof(T);
  static constexpr int sourceBytes = sourceChannels * elementBytes;
  static constexpr int destinationBytes = destinationChannels * elementBytes;
  // The number of pixels in a group has to fill whole 16-byte pieces on both sides, or the two
  // divisions below would cut bytes off. For example, 16 pixels of 3 bytes are 3 pieces, and as 4
  // bytes each they become 4 pieces.
  static constexpr int group = pixelsInWholePieces(sourceBytes, destinationBytes);
  static constexpr int sourcePieces = group * sourceBytes / 16;
  static constexpr int destinationPieces = group * destinationBytes / 16;

  // Rows with fewer than a group of pixels before the end go pixel by pixel. Longer ones go in
  // groups, the last of which is moved back to finish exactly at the end and may overlap the one
  // before.
  NUQI_INLINE void moveRow(const char* src, char* dst, int64_t width) const {
    // The last pixel goes alone when its fourth element may lie outside the caller's memory.
    const int64_t end = width - (sourceChannels == 4 || destinationChannels == 4);
    int64_t x = 0;
    if (end >= group) {
      __m128i last[destinationPieces];
      // The last group is worked out before the loop stores anything, since in place the loop
      // overwrites part of its source. With groups of 16 and an end of 40, the loop writes pixels
      // 0 to 31 and the last group covers 24 to 39; read afterwards, pixels 24 to 31 would be
      // reordered twice.
      combine(src + (end - group) * sourceBytes, dst + (end - group) * destinationBytes, last);
#pragma GCC unroll 2
      // The comparison is strict so that a group that would reach the end is left to the one
      // already prepared. If the end equals one group, the loop does not run at all.
      for (; x + group < end; x += group) {
        __m128i pieces[destinationPieces];
        combine(src + x * sourceBytes, dst + x * destinationBytes, pieces);
        store(pieces, dst + x * destinationBytes);
      }
      store(last, dst + (end - group) * destinationBytes);
      x = end;
    }
    // What remains is the whole of a short row, or the one pixel held back for layouts with four
    // channels, or nothing.
    for (; x < width; ++x) movePixel(src + x * sourceBytes, dst + x * destinationBytes);
  }

  // Only computes the pieces and leaves storing to the caller, which lets moveRow read the last
  // group early. All source pieces are loaded before any result is stored, as in-place use
  // requires.
  NUQI_INLINE void combine(const char* src, const char* dst, __m128i* pieces) const {
    const auto load = [](const void* address) NUQI_INLINE_LAMBDA {
      return _mm_loadu_si128(static_cast<const __m128i_u*>(address));
    };
    __m128i source[sourcePieces];
#pragma GCC unroll 4
    for (int i = 0; i < sourcePieces; ++i) source[i] = load(src + 16 * i);
#pragma GCC unroll 4
    for (int piece = 0; piece < destinationPieces; ++piece) {
      // Filled bytes are 0 wherever a channel is moved or kept, so they can be the start of the
      // OR.
      __m128i result = load(filled_[piece]);
#pragma GCC unroll 4
      for (int i = 0; i < sourcePieces; ++i) {
        result = _mm_or_si128(result, _mm_shuffle_epi8(source[i], load(shuffles_[piece][i])));
      }
      // With three destination channels no entry can be keep, so the destination is not read. With
      // four, the kept bytes are read and stored back unchanged, which touches memory even where
      // nothing changes.
      if constexpr (destinationChannels == 4) {
        result = _mm_blendv_epi8(result, load(dst + 16 * piece), load(kept_[piece]));
      }
      pieces[piece] = result;
    }
  }

  static NUQI_INLINE void store(const __m128i* pieces, char* dst) {
    for (int i = 0; i < destinationPieces; ++i) {
      _mm_storeu_si128(reinterpret_cast<__m128i_u*>(dst + 16 * i), pieces[i]);
    }
  }

  // Reads all its channels before it writes one: in place with the order 2, 1, 0, writing channel
  // 0 at once would destroy the value that channel 2 still needs.
  void movePixel(const char* src, char* dst) const {
    T pixel[destinationChannels];
    for (int c = 0; c < destinationChannels; ++c) {
      const int from = order_[c];
      if (from < sourceChannels) {
        std::memcpy(&pixel[c], src + from * elementBytes, elementBytes);
      } else {
        // A kept channel gets this value too, but the loop below skips it. Its element is neither
        // read nor written in the destination, unlike in combine.
        pixel[c] = fillValue_;
      }
    }
    for (int c = 0; c < destinationChannels; ++c) {
      if (order_[c] < sourceChannels || order_[c] == fill) {
        std::memcpy(dst + c * elementBytes, &pixel[c], elementBytes);
      }
    }
  }

  uint8_t shuffles_[destinationPieces][sourcePieces][16];
  // A set high bit in kept_ selects the destination's byte in the blend; filled_ holds the fill
  // value's bytes at their places and 0 elsewhere.
  uint8_t kept_[destinationPieces][16], filled_[destinationPieces][16];
  int order_[destinationChannels];
  T fillValue_;
};

// Only a step of 0 is an error; negative steps pass.
NuqStatus noZero(auto... steps) {
  return ((steps == 0) || ...) ? nuqErrStep : nuqOk;
}

// What a layout's order must be like. Most layouts look at the steps before the size, and at the
// order's pointer after both.
struct Rules {
  // How many entries the caller's order has. No more than these are read.
  int entries;
  // The largest entry accepted; a smaller limit than the source's channels keeps AC4 from moving
  // its fourth element.
  int32_t largest;
  bool sizeFirst = false;
};

template <typename... Pointers>
NuqStatus check(const Rules& rules, NuqSize size, int32_t srcStep, int32_t dstStep,
                const int32_t* order, const Pointers*... pixels) {
  // Both sequences test the order's pointer before the loop below reads through it; they differ in
  // which error is reported when several apply.
  if (NuqStatus status = rules.sizeFirst ? firstError(notNull(pixels..., order), notEmpty(size),
                                                      noZero(srcStep, dstStep))
                                         : firstError(notNull(pixels...), noZero(srcStep, dstStep),
                                                      notEmpty(size), notNull(order))) {
    return status;
  }
  for (int i = 0; i < rules.entries; ++i) {
    if (order[i] < 0 || order[i] > rules.largest) return nuqErrChannelOrder;
  }
  return nuqOk;
}

// Channels without an entry keep their values.
template <int sourceChannels, int destinationChannels, typename T>
NuqStatus swap(const Rules& rules, const T* src, int32_t srcStep, T* dst, int32_t dstStep,
               NuqSize size, const int32_t* channelOrder, T fillValue = {}) {
  if (NuqStatus status = check(rules, size, srcStep, dstStep, channelOrder, src, dst)) {
    return status;
  }
  int order[destinationChannels];
  for (int i = 0; i < destinationChannels; ++i) {
    // With three source channels, 3 stays fill and anything larger becomes keep, so 7 turns into
    // 4. Negative entries were refused above; here they would pass for source channels and lead to
    // reads before the pixel.
    order[i] = i < rules.entries ? std::min(channelOrder[i], keep) : keep;
  }
  ChannelOrder<sourceChannels, destinationChannels, T>(order, fillValue)
      .moveRows({src, srcStep}, {dst, dstStep}, size);
  return nuqOk;
}

}  // namespace
}  // namespace nuqi

using namespace nuqi;

// With four source channels every accepted entry names a channel, so these forms need no fill
// value. AC4R has three entries, and swap sets the fourth to keep.
#define TYPE(type, T)                                                                              \
  NuqStatus nuqiSwapChannels_##type##_C4R(const T* src, int32_t srcStep, T* dst, int32_t dstStep,  \
                                          NuqSize roiSize, const int32_t channelOrder[4]) {        \
    return swap<4, 4>({.entries = 4, .largest = 3}, src, srcStep, dst, dstStep, roiSize,           \
                      channelOrder);                                                               \
  }                                                                                                \
  NuqStatus nuqiSwapChannels_##type##_AC4R(const T* src, int32_t srcStep, T* dst, int32_t dstStep, \
                                           NuqSize roiSize, const int32_t channelOrder[3]) {       \
    return swap<4, 4>({.entries = 3, .largest = 2}, src, srcStep, dst, dstStep, roiSize,           \
                      channelOrder);                                                               \
  }                                                                                                \
  NuqStatus nuqiSwapChannels_##type##_C4C3R(const T* src, int32_t srcStep, T* dst,                 \
                                            int32_t dstStep, NuqSize roiSize,                      \
                                            const int32_t channelOrder[3]) {                       \
    return swap<4, 3>({.entries = 3, .largest = 3, .sizeFirst = true}, src, srcStep, dst, dstStep, \
                      roiSize, channelOrder);                                                      \
  }
#define C3(type, T)                                                                               \
  NuqStatus nuqiSwapChannels_##type##_C3R(const T* src, int32_t srcStep, T* dst, int32_t dstStep, \
                                          NuqSize roiSize, const int32_t channelOrder[3]) {       \
    return swap<3, 3>({.entries = 3, .largest = 2}, src, srcStep, dst, dstStep, roiSize,          \
                      channelOrder);                                                              \
  }
// The fill value comes by value, a float in another register than an integer.
#define C3C4(type, T)                                                                             \
  NuqStatus nuqiSwapChannels_##type##_C3C4R(const T* src, int32_t srcStep, T* dst,                \
                                            int32_t dstStep, NuqSize roiSize,                     \
                                            const int32_t channelOrder[4], T value) {             \
    return swap<3, 4>({.entries = 4, .largest = INT32_MAX, .sizeFirst = true}, src, srcStep, dst, \
                      dstStep, roiSize, channelOrder, value);                                     \
  }

TYPE(8u, uint8_t)
TYPE(16u, uint16_t)
TYPE(32s, int32_t)
C3(16u, uint16_t)
C3(32s, int32_t)
C3C4(8u, uint8_t)
C3C4(16u, uint16_t)
C3C4(32s, int32_t)
C3C4(32f, float)

// In place when the pointers are equal: the source's step is then checked, but not used.
NuqStatus nuqiSwapChannels_8u_C3R(const uint8_t* src, int32_t srcStep, uint8_t* dst,
                                  int32_t dstStep, NuqSize roiSize, const int32_t channelOrder[3]) {
  // With the same step on both sides each row is written back over itself. A source step of 0 is
  // left alone so that the check still finds it.
  if (src == dst && srcStep != 0) srcStep = dstStep;
  return swap<3, 3>({.entries = 3, .largest = 2, .sizeFirst = true}, src, srcStep, dst, dstStep,
                    roiSize, channelOrder);
}

NuqStatus nuqiSwapChannels_8u_C3IR(uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
                                   const int32_t channelOrder[3]) {
  return swap<3, 3>({.entries = 3, .largest = 2}, srcDst, srcDstStep, srcDst, srcDstStep, roiSize,
                    channelOrder);
}

// This form looks at the order together with the image.
NuqStatus nuqiSwapChannels_8u_C4IR(uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
                                   const int32_t channelOrder[4]) {
  // The common check would look at the order's pointer only after step and size. Testing it here
  // makes a null order win over a step of 0.
  if (NuqStatus status = notNull(srcDst, channelOrder)) return status;
  return swap<4, 4>({.entries = 4, .largest = 3}, srcDst, srcDstStep, srcDst, srcDstStep, roiSize,
                    channelOrder);
}

#define SAME_LAYOUT(type, as, layout) \
  NUQI_ALIAS(nuqiSwapChannels_##type##_##layout, nuqiSwapChannels_##as##_##layout)
// Channels are moved as bytes without arithmetic, so only the size of an element matters and
// signed types can share the unsigned functions.
SAME_LAYOUT(16s, 16u, C3R);
SAME_LAYOUT(16s, 16u, C4R);
SAME_LAYOUT(16s, 16u, AC4R);
SAME_LAYOUT(16s, 16u, C4C3R);
SAME_LAYOUT(16s, 16u, C3C4R);
// The same holds for floats, whose bits are moved as 32-bit integers. C3C4R is not in this list
// because of its fill value.
SAME_LAYOUT(32f, 32s, C3R);
SAME_LAYOUT(32f, 32s, C4R);
SAME_LAYOUT(32f, 32s, AC4R);
SAME_LAYOUT(32f, 32s, C4C3R);
