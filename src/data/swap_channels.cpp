// Reorders the channels of images. The order is only known at run time, so the byte shuffles are
// computed once per call.
#include <nuqi/swap_channels.h>

#include <algorithm>

#include "core/check.h"
#include "core/rows.h"
#include "data/copy.h"
#include "frame/alias.h"

namespace nuqi {
namespace {

// Entries of an order that don't stand for a channel of a three-channel source.
constexpr int fill = 3, keep = 4;

// The number of 16-byte pieces that hold this many bytes.
constexpr int piecesOf(int bytes) {
  return std::max(bytes / 16, 1);
}

// Reorders the channels of pixels, which may have another number of channels in the destination.
// Blocks are loaded as whole 16-byte pieces, and each piece of the result is assembled from all of
// them.
template <int sourceChannels, int destinationChannels, typename T>
class ChannelOrder {
 public:
  // The order has an entry for each destination channel: a source channel, keep, or, for
  // three-channel sources, fill.
  ChannelOrder(const int (&order)[destinationChannels], T fillValue) {
    std::copy_n(order, destinationChannels, order_);
    fillValue_ = fillValue;
    // These have one byte for each destination channel. In the first, it is the offset of the
    // channel's element in a source pixel, or 0x80, for which shuffles return 0. In the others, all
    // of its bits are set if the channel is kept or filled.
    uint32_t offsets = 0, areKept = 0, areFilled = 0;
    for (int c = 0; c < destinationChannels; ++c) {
      const int from = order[c], shift = 8 * c;
      const bool isMoved = from < sourceChannels;
      offsets |= static_cast<uint32_t>(isMoved ? from * elementBytes : 0x80) << shift;
      areKept |= (!isMoved && from == keep ? 0xFFu : 0) << shift;
      areFilled |= (!isMoved && from == fill ? 0xFFu : 0) << shift;
    }
    const __m128i fillBytes = _mm256_castsi256_si128(Register<T>::repeat(fillValue).bits);
    for (int piece = 0; piece < destinationPieces; ++piece) {
      const __m128i channel = loadHalf(bytes.channels + 16 * piece);
      const auto spread = [=](uint32_t channels) NUQI_INLINE_LAMBDA {
        return _mm_shuffle_epi8(_mm_cvtsi32_si128(static_cast<int>(channels)), channel);
      };
      const __m128i offset = _mm_add_epi8(loadHalf(bytes.starts + 16 * piece), spread(offsets));
      for (int i = 0; i < sourcePieces; ++i) {
        // The top bit becomes 0 for the 16 offsets in this piece, and 1 for all others.
        const __m128i inPiece = _mm_sub_epi8(offset, _mm_set1_epi8(static_cast<char>(16 * i)));
        storeHalf(shuffles_[piece][i], _mm_adds_epu8(inPiece, _mm_set1_epi8(0x70)));
      }
      storeHalf(kept_[piece], spread(areKept));
      storeHalf(filled_[piece], _mm_and_si128(spread(areFilled), fillBytes));
    }
  }

  // Four-channel pixels fit evenly into the halves of registers, so one shuffle reorders them.
  void shufflePixels(Image<const T> src, Image<T> dst, const Region& region) const {
    static_assert(sourcePieces == 1 && destinationPieces == 1);
    const __m256i shuffle = _mm256_broadcastsi128_si256(loadHalf(shuffles_[0][0]));
    const auto kernel = [=](auto pixels) NUQI_INLINE_LAMBDA {
      return Register<T>{_mm256_shuffle_epi8(pixels.bits, shuffle)};
    };
    mapPixels<Layout::C4>(dst, region, kernel, src);
  }

  // The destination may be the source if pixels have the same size in both.
  NUQI_INLINE void moveRows(Image<const T> src, Image<T> dst, const Region& region) const {
    for (int64_t y = 0; y < region.height; ++y) {
      moveRow(reinterpret_cast<const char*>(src.row(y)), reinterpret_cast<char*>(dst.row(y)),
              region.width);
    }
  }

 private:
  static constexpr int elementBytes = sizeof(T);
  static constexpr int sourceBytes = sourceChannels * elementBytes;
  static constexpr int destinationBytes = destinationChannels * elementBytes;
  static constexpr int group = pixelsInWholePieces(sourceBytes, destinationBytes);
  static constexpr int smallestBlock = 4 / elementBytes;  // in pixels
  static constexpr int sourcePieces = piecesOf(group * sourceBytes);
  static constexpr int destinationPieces = piecesOf(group * destinationBytes);

  // For each byte in the pieces of the destination: its channel, and its offset in the source if it
  // came from the first channel.
  struct Bytes {
    uint8_t channels[16 * destinationPieces], starts[16 * destinationPieces];
  };
  static constexpr Bytes bytes = [] {
    Bytes all{};
    for (int i = 0; i < 16 * destinationPieces; ++i) {
      all.channels[i] = i % destinationBytes / elementBytes;
      all.starts[i] = i / destinationBytes * sourceBytes + i % elementBytes;
    }
    return all;
  }();
  // Whether a piece of the destination contains pixels from a piece of the source.
  static constexpr bool isReached(int piece, int sourcePiece) {
    const int first = 16 * piece / destinationBytes, last = (16 * piece + 15) / destinationBytes;
    return first * sourceBytes < 16 * sourcePiece + 16 &&
           (last + 1) * sourceBytes > 16 * sourcePiece;
  }

  NUQI_INLINE void moveRow(const char* src, char* dst, int64_t width) const {
    // The last pixel is moved separately if its fourth element may lie outside the caller's memory.
    const int64_t end = width - (sourceChannels == 4 || destinationChannels == 4);
    int64_t x = 0;
    if (end >= group) {
      moveBlocks<group>(src, dst, end);
      x = end;
    } else if (end >= smallestBlock) {
      moveBlocks<smallestBlock>(src, dst, end);
      x = end;
    }
    for (; x < width; ++x) movePixel(src + x * sourceBytes, dst + x * destinationBytes);
  }

  // The last block is assembled first and stored last, since the source may be the destination.
  template <int pixels>
  NUQI_INLINE void moveBlocks(const char* src, char* dst, int64_t width) const {
    const auto combineAt = [&](int64_t x, __m128i* pieces) NUQI_INLINE_LAMBDA {
      combine<pixels>(src + x * sourceBytes, dst + x * destinationBytes, pieces);
    };
    const auto storeAt = [&](int64_t x, const __m128i* pieces) NUQI_INLINE_LAMBDA {
      for (int i = 0; i < piecesOf(pixels * destinationBytes); ++i) {
        storeHalf<std::min(pixels * destinationBytes, 16)>(
            dst + x * destinationBytes + 16 * i, pieces[i]);
      }
    };
    __m128i last[destinationPieces];
    combineAt(width - pixels, last);
#pragma GCC unroll 2
    for (int64_t x = 0; x + pixels < width; x += pixels) {
      __m128i pieces[destinationPieces];
      combineAt(x, pieces);
      storeAt(x, pieces);
    }
    storeAt(width - pixels, last);
  }

  template <int pixels>
  NUQI_INLINE void combine(const char* src, const char* dst, __m128i* pieces) const {
    constexpr int sourcePieces = piecesOf(pixels * sourceBytes);
    __m128i source[sourcePieces];
    unroll<sourcePieces>([&](int i) NUQI_INLINE_LAMBDA {
      source[i] = loadHalf<std::min(pixels * sourceBytes, 16)>(src + 16 * i);
    });
    unroll<piecesOf(pixels * destinationBytes)>([&](auto piece) NUQI_INLINE_LAMBDA {
      __m128i result = loadHalf(filled_[piece]);
      unroll<sourcePieces>([&](auto i) NUQI_INLINE_LAMBDA {
        if constexpr (isReached(piece, i)) {
          result = _mm_or_si128(result, _mm_shuffle_epi8(source[i], loadHalf(shuffles_[piece][i])));
        }
      });
      if constexpr (destinationChannels == 4) {
        const __m128i old = loadHalf<std::min(pixels * destinationBytes, 16)>(dst + 16 * piece);
        result = _mm_blendv_epi8(result, old, loadHalf(kept_[piece]));
      }
      pieces[piece] = result;
    });
  }

  void movePixel(const char* src, char* dst) const {
    T pixel[destinationChannels];
    for (int c = 0; c < destinationChannels; ++c) {
      const int from = order_[c];
      if (from < sourceChannels) {
        std::memcpy(&pixel[c], src + from * elementBytes, elementBytes);
      } else {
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
  uint8_t kept_[destinationPieces][16], filled_[destinationPieces][16];
  int order_[destinationChannels];
  T fillValue_;
};

NuqStatus nonZeroSteps(auto... steps) {
  return ((steps == 0) || ...) ? nuqErrStep : nuqOk;
}

// What a layout expects of its order: the number of entries and the largest valid one. Most layouts
// check the steps before the size, and the pointer to the order after both.
struct Rules {
  int entries;
  int32_t largest;
  bool sizeFirst = false;
};

template <typename... Pointers>
NuqStatus check(const Rules& rules, NuqSize size, int32_t srcStep, int32_t dstStep,
                const int32_t* order, const Pointers*... pixels) {
  if (NuqStatus status =
          rules.sizeFirst ? firstError(notNull(pixels..., order), notEmpty(size),
                                       nonZeroSteps(srcStep, dstStep))
                          : firstError(notNull(pixels...), nonZeroSteps(srcStep, dstStep),
                                       notEmpty(size), notNull(order))) {
    return status;
  }
  for (int i = 0; i < rules.entries; ++i) {
    if (order[i] < 0 || order[i] > rules.largest) return nuqErrChannelOrder;
  }
  return nuqOk;
}

// Destination channels without an entry keep their values. If the images overlap, the pixels are
// copied first, and their channels are then reordered in place.
template <int sourceChannels, int destinationChannels, typename T>
NuqStatus swap(const Rules& rules, const T* src, int32_t srcStep, T* dst, int32_t dstStep,
               NuqSize size, const int32_t* channelOrder, T fillValue = {}) {
  if (NuqStatus status = check(rules, size, srcStep, dstStep, channelOrder, src, dst)) {
    return status;
  }
  // A copy, since the caller's order may lie in the destination.
  int order[destinationChannels];
  for (int i = 0; i < destinationChannels; ++i) {
    order[i] = i < rules.entries ? std::min(channelOrder[i], keep) : keep;
  }
  if constexpr (sourceChannels == destinationChannels) {
    const int64_t rowBytes = int64_t{size.width} * sourceChannels * int64_t{sizeof(T)};
    if (sharePixels(bytesOf(src, srcStep), bytesOf(dst, dstStep), rowBytes, size.height)) {
      constexpr Layout all = sourceChannels == 3 ? Layout::C3 : Layout::C4;
      copyPixels<T>(
          rules.entries < sourceChannels ? Layout::AC4 : all, {src, srcStep}, {dst, dstStep}, size);
      src = dst, srcStep = dstStep;
    }
  }
  const ChannelOrder<sourceChannels, destinationChannels, T> mover(order, fillValue);
  if constexpr (sourceChannels == 4 && destinationChannels == 4) {
    // If no entry refers to the fourth channel, the last pixel's may lie outside the caller's
    // memory.
    if (rules.entries == 4 && std::count(order, order + 4, 3) > 0) {
      mover.shufflePixels({src, srcStep}, {dst, dstStep}, size);
      return nuqOk;
    }
  }
  mover.moveRows({src, srcStep}, {dst, dstStep}, size);
  return nuqOk;
}

}  // namespace
}  // namespace nuqi

using namespace nuqi;

#define TYPE(type, T)                                                                              \
  NuqStatus nuqiSwapChannels_##type##_C4R(const T* src, int32_t srcStep, T* dst, int32_t dstStep,  \
                                          NuqSize roiSize, const int32_t channelOrder[4]) {        \
    return swap<4, 4>(                                                                             \
        {.entries = 4, .largest = 3}, src, srcStep, dst, dstStep, roiSize, channelOrder);          \
  }                                                                                                \
  NuqStatus nuqiSwapChannels_##type##_AC4R(const T* src, int32_t srcStep, T* dst, int32_t dstStep, \
                                           NuqSize roiSize, const int32_t channelOrder[3]) {       \
    return swap<4, 4>(                                                                             \
        {.entries = 3, .largest = 2}, src, srcStep, dst, dstStep, roiSize, channelOrder);          \
  }                                                                                                \
  NuqStatus nuqiSwapChannels_##type##_C4C3R(                                                       \
      const T* src, int32_t srcStep, T* dst, int32_t dstStep, NuqSize roiSize,                     \
      const int32_t channelOrder[3]) {                                                             \
    return swap<4, 3>({.entries = 3, .largest = 3, .sizeFirst = true}, src, srcStep, dst, dstStep, \
                      roiSize, channelOrder);                                                      \
  }
#define C3(type, T)                                                                               \
  NuqStatus nuqiSwapChannels_##type##_C3R(const T* src, int32_t srcStep, T* dst, int32_t dstStep, \
                                          NuqSize roiSize, const int32_t channelOrder[3]) {       \
    return swap<3, 3>(                                                                            \
        {.entries = 3, .largest = 2}, src, srcStep, dst, dstStep, roiSize, channelOrder);         \
  }
// The fill value is passed by value; a float arrives in a different register than an integer.
#define C3C4(type, T)                                                                             \
  NuqStatus nuqiSwapChannels_##type##_C3C4R(                                                      \
      const T* src, int32_t srcStep, T* dst, int32_t dstStep, NuqSize roiSize,                    \
      const int32_t channelOrder[4], T value) {                                                   \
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

// Works in place if the pointers are equal. The source's step is then checked, but not used.
NuqStatus nuqiSwapChannels_8u_C3R(const uint8_t* src, int32_t srcStep, uint8_t* dst,
                                  int32_t dstStep, NuqSize roiSize, const int32_t channelOrder[3]) {
  if (src == dst && srcStep != 0) srcStep = dstStep;
  return swap<3, 3>({.entries = 3, .largest = 2, .sizeFirst = true}, src, srcStep, dst, dstStep,
                    roiSize, channelOrder);
}

NuqStatus nuqiSwapChannels_8u_C3IR(uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
                                   const int32_t channelOrder[3]) {
  return swap<3, 3>(
      {.entries = 3, .largest = 2}, srcDst, srcDstStep, srcDst, srcDstStep, roiSize, channelOrder);
}

// This form checks the pointer to the order together with that to the image.
NuqStatus nuqiSwapChannels_8u_C4IR(uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
                                   const int32_t channelOrder[4]) {
  if (NuqStatus status = notNull(srcDst, channelOrder)) return status;
  return swap<4, 4>(
      {.entries = 4, .largest = 3}, srcDst, srcDstStep, srcDst, srcDstStep, roiSize, channelOrder);
}

#define SAME_LAYOUT(type, as, layout) \
  NUQI_ALIAS(nuqiSwapChannels_##type##_##layout, nuqiSwapChannels_##as##_##layout)
SAME_LAYOUT(16s, 16u, C3R);
SAME_LAYOUT(16s, 16u, C4R);
SAME_LAYOUT(16s, 16u, AC4R);
SAME_LAYOUT(16s, 16u, C4C3R);
SAME_LAYOUT(16s, 16u, C3C4R);
SAME_LAYOUT(32f, 32s, C3R);
SAME_LAYOUT(32f, 32s, C4R);
SAME_LAYOUT(32f, 32s, AC4R);
SAME_LAYOUT(32f, 32s, C4C3R);
