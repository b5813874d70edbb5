// Moving channels: any layout of pixels and planes into any other, as bits.
//
// A Channels value says which element of the source each element of the destination comes from:
//
//   constexpr Channels dropAlpha = {.source = 4, .destination = 3, .from = {0, 1, 2}};
//   moveRow<dropAlpha, sizeof(uint8_t)>({src}, {dst}, width);
//
// Blocks of pixels go through byte shuffles whose tables the compiler makes out of that. A mover
// can also reverse the order of the pixels.
#pragma once

#include "core/register.h"
#include "core/unroll.h"

namespace nuqi {

struct Channels {
  int sourcePlanes = 1;
  int source = 1;  // elements of a pixel in each plane
  int destinationPlanes = 1;
  int destination = 1;
  // For each element of the destination, plane by plane, the number of the source's, or -1 to keep
  // it.
  int from[4] = {0, 1, 2, 3};
  // Whether elements that are kept may be stored back as they were read, with no change but for
  // other threads. Otherwise pixels go one by one.
  bool restoresKept = false;
  // Whether elements that are not moved are in memory all the same, also at the ends of a row.
  bool isWhole = false;

  // Whether a row's outermost pixels may lie only in part in the caller's memory.
  constexpr bool hasOpenEnds() const {
    if (isWhole) return false;
    for (int element = 0; element < sourcePlanes * source; ++element) {
      bool isMoved = false;
      for (int i = 0; i < destinationPlanes * destination; ++i) isMoved |= from[i] == element;
      if (!isMoved) return true;
    }
    return keepsSome();
  }

  constexpr bool keepsSome() const {
    for (int i = 0; i < destinationPlanes * destination; ++i) {
      if (from[i] < 0) return true;
    }
    return false;
  }
};

// The fewest pixels that fill whole 16-byte pieces on both sides.
constexpr int pixelsInWholePieces(int sourceBytes, int destinationBytes) {
  int pixels = 1;
  while (pixels * sourceBytes % 16 != 0 || pixels * destinationBytes % 16 != 0) pixels *= 2;
  return pixels;
}

template <Channels channels, int elementBytes, bool isReversed = false>
class PixelMover {
 public:
  static constexpr int sourceBytes = channels.source * elementBytes;
  static constexpr int destinationBytes = channels.destination * elementBytes;

  const char* src[channels.sourcePlanes];
  char* dst[channels.destinationPlanes];

  NUQI_INLINE void moveRow(int64_t width) const {
    // Pixels at open ends go alone.
    int64_t x = 0;
    if constexpr (!channels.keepsSome() || channels.restoresKept) {
      const int64_t end = width - channels.hasOpenEnds();
      if (isReversed && channels.hasOpenEnds() && end > group) movePixel(x++, width);
      if (end - x >= 2 * group) {
        for (; x + 2 * group < end; x += 2 * group) moveBlock<true>(x, width);
        moveBlock<true>(end - 2 * group, width);
        x = end;
      } else if (end - x >= group) {
        moveBlock<false>(x, width);
        if (end - x > group) moveBlock<false>(end - group, width);
        x = end;
      }
    }
#pragma GCC unroll 4
    for (; x < width; ++x) {
      movePixel(x, width);
      // GCC would load whole registers here, only to take them apart again.
      asm("");
    }
  }

 private:
  static constexpr int group = pixelsInWholePieces(sourceBytes, destinationBytes);
  static constexpr int sourcePieces = group * sourceBytes / 16;
  static constexpr int destinationPieces = group * destinationBytes / 16;

  struct Table {
    alignas(32) uint8_t bytes[32];
    bool isUsed = false;
  };

  // How a piece of a destination plane takes its bytes from a piece of a source plane.
  static constexpr Table tableOf(int plane, int piece, int sourcePlane, int sourcePiece) {
    Table table{};
    for (int i = 0; i < 16; ++i) {
      const int place = 16 * piece + i;
      const int pixel =
          isReversed ? group - 1 - place / destinationBytes : place / destinationBytes;
      const int element = place % destinationBytes / elementBytes;
      const int from = channels.from[plane * channels.destination + element];
      const int sourcePlace =
          pixel * sourceBytes + from % channels.source * elementBytes + place % elementBytes;
      const bool isHere =
          from >= 0 && from / channels.source == sourcePlane && sourcePlace / 16 == sourcePiece;
      table.bytes[i] = table.bytes[i + 16] = static_cast<uint8_t>(isHere ? sourcePlace % 16 : 0x80);
      table.isUsed |= isHere;
    }
    return table;
  }

  // The bytes that a piece keeps.
  static constexpr Table keptOf(int plane, int piece) {
    Table table{};
    for (int i = 0; i < 16; ++i) {
      const int element = (16 * piece + i) % destinationBytes / elementBytes;
      const bool isKept = channels.from[plane * channels.destination + element] < 0;
      table.bytes[i] = table.bytes[i + 16] = isKept ? 0xFF : 0;
      table.isUsed |= isKept;
    }
    return table;
  }

  // Two groups at once, one in each half of the registers, or one group in the lower halves.
  template <bool isWide>
  NUQI_INLINE void moveBlock(int64_t x, int64_t width) const {
    const auto load = []<int64_t nextGroup>(
                          const char* address,
                          std::integral_constant<int64_t, nextGroup>) NUQI_INLINE_LAMBDA {
      const auto* const low = reinterpret_cast<const __m128i_u*>(address);
      if constexpr (!isWide) {
        return _mm256_castsi128_si256(_mm_loadu_si128(low));
      } else if constexpr (nextGroup == 16) {
        return _mm256_loadu_si256(reinterpret_cast<const __m256i_u*>(address));
      } else {
        return _mm256_loadu2_m128i(reinterpret_cast<const __m128i_u*>(address + nextGroup), low);
      }
    };
    const int64_t from = (isReversed ? width - group - x : x) * sourceBytes;
    constexpr std::integral_constant<int64_t, (isReversed ? -group : group) * sourceBytes>
        nextSource;
    constexpr std::integral_constant<int64_t, group * destinationBytes> nextDestination;
    __m256i pieces[channels.sourcePlanes][sourcePieces];
    for (int plane = 0; plane < channels.sourcePlanes; ++plane) {
      for (int piece = 0; piece < sourcePieces; ++piece) {
        pieces[plane][piece] = load(src[plane] + from + 16 * piece, nextSource);
      }
    }
    unroll<channels.destinationPlanes>([&](auto plane) NUQI_INLINE_LAMBDA {
      char* const out = dst[plane] + x * destinationBytes;
      __m256i results[destinationPieces];
      unroll<destinationPieces>([&](auto piece) NUQI_INLINE_LAMBDA {
        __m256i result = _mm256_setzero_si256();
        unroll<channels.sourcePlanes>([&](auto sourcePlane) NUQI_INLINE_LAMBDA {
          unroll<sourcePieces>([&](auto sourcePiece) NUQI_INLINE_LAMBDA {
            static constexpr Table table = tableOf(plane, piece, sourcePlane, sourcePiece);
            if constexpr (table.isUsed) {
              const __m256i order =
                  _mm256_load_si256(reinterpret_cast<const __m256i*>(table.bytes));
              result = _mm256_or_si256(
                  result, _mm256_shuffle_epi8(pieces[sourcePlane][sourcePiece], order));
            }
          });
        });
        static constexpr Table kept = keptOf(plane, piece);
        if constexpr (kept.isUsed) {
          const __m256i mask = _mm256_load_si256(reinterpret_cast<const __m256i*>(kept.bytes));
          result = _mm256_blendv_epi8(result, load(out + 16 * piece, nextDestination), mask);
        }
        results[piece] = result;
      });
      // In memory, the pieces of the first group come before those of the second.
      unroll<destinationPieces>([&](auto i) NUQI_INLINE_LAMBDA {
        if constexpr (!isWide) {
          _mm_storeu_si128(reinterpret_cast<__m128i_u*>(out + 16 * i),
                           _mm256_castsi256_si128(results[i]));
        } else if constexpr (destinationPieces == 1) {
          _mm256_storeu_si256(reinterpret_cast<__m256i_u*>(out), results[0]);
        } else {
          constexpr int first = 2 * i, second = first + 1;
          constexpr int halves = first / destinationPieces | (2 + second / destinationPieces) << 4;
          _mm256_storeu_si256(
              reinterpret_cast<__m256i_u*>(out + 32 * i),
              _mm256_permute2x128_si256(results[first % destinationPieces],
                                        results[second % destinationPieces], halves));
        }
      });
    });
  }

  // Whether an element and the one before it are neighbours on both sides, so that they move as
  // one.
  static constexpr bool isJoined(int to) {
    return to % channels.destination != 0 && channels.from[to] % channels.source != 0 &&
           channels.from[to - 1] == channels.from[to] - 1;
  }
  static constexpr int joinedElements(int to) {
    int count = 1;
    while (isJoined(to + count)) ++count;
    return count;
  }

  NUQI_INLINE void movePixel(int64_t x, int64_t width) const {
    const int64_t fromPixel = isReversed ? width - 1 - x : x;
    unroll<channels.destinationPlanes * channels.destination>([&](auto to) NUQI_INLINE_LAMBDA {
      constexpr int from = channels.from[to];
      if constexpr (from >= 0 && !isJoined(to)) {
        std::memcpy(dst[to / channels.destination] + x * destinationBytes +
                        to % channels.destination * elementBytes,
                    src[from / channels.source] + fromPixel * sourceBytes +
                        from % channels.source * elementBytes,
                    joinedElements(to) * elementBytes);
      }
    });
  }
};

}  // namespace nuqi
