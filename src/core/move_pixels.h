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

#include <algorithm>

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

  // The elements of a pixel that are read, up to the last one that is moved.
  constexpr int elementsRead() const {
    return isWhole ? source : 1 + *std::max_element(from, from + destinationPlanes * destination);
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

// The first 4, 8, 12 or 16 bytes of half a register.
template <int bytes>
NUQI_INLINE __m128i loadBytes(const char* address) {
  if constexpr (bytes == 16) return _mm_loadu_si128(reinterpret_cast<const __m128i_u*>(address));
  if constexpr (bytes == 4) return _mm_loadu_si32(address);
  const __m128i first = _mm_loadu_si64(address);
  if constexpr (bytes == 8) return first;
  return _mm_unpacklo_epi64(first, _mm_loadu_si32(address + 8));
}
template <int bytes>
NUQI_INLINE void storeBytes(char* address, __m128i value) {
  static_assert(bytes % 4 == 0 && bytes <= 16);
  if constexpr (bytes == 16) return _mm_storeu_si128(reinterpret_cast<__m128i_u*>(address), value);
  if constexpr (bytes >= 8) _mm_storeu_si64(address, value);
  if constexpr (bytes == 12) _mm_storeu_si32(address + 8, _mm_srli_si128(value, 8));
  if constexpr (bytes == 4) _mm_storeu_si32(address, value);
}

template <Channels channels, int elementBytes, bool isReversed = false>
class PixelMover {
 public:
  static constexpr int sourceBytes = channels.source * elementBytes;
  static constexpr int destinationBytes = channels.destination * elementBytes;

  const char* src[channels.sourcePlanes];
  char* dst[channels.destinationPlanes];

  // Blocks of pixels, the last of which may begin in the one before it. It is put together first
  // and stored last, so that the destination may begin where the source does, or before it.
  NUQI_INLINE void moveRow(int64_t width) const {
    int64_t x = 0;
    if constexpr (!channels.keepsSome() || channels.restoresKept) {
      // Pixels at open ends go alone.
      const int64_t end = width - channels.hasOpenEnds();
      if (isReversed && channels.hasOpenEnds()) movePixel(x++, width);
      if (end - x >= 2 * group) {
        moveBlocks<2 * group>(x, end, width);
      } else if (end - x >= group) {
        moveBlocks<group>(x, end, width);
      } else if constexpr (fewest > 1 && fewest * sourceBytes <= 16) {
        if (end - x >= fewest) moveBlocks<fewest>(x, end, width);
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
  // A block of two groups has one in each half of its registers, and others only use the lower
  // halves. The smallest blocks have a multiple of 4 bytes in each plane, and fit into one piece.
  static constexpr int group = pixelsInWholePieces(sourceBytes, destinationBytes);
  static constexpr int fewest = elementBytes % 4 == 0 ? 1 : elementBytes % 2 == 0 ? 2 : 4;
  static constexpr int sourcePieces = group * sourceBytes / 16;
  static constexpr int destinationPieces = group * destinationBytes / 16;

  // Blocks of two groups go shorter ways where pixels of four elements are taken apart or put
  // together, and where units of 4 bytes move, which may go from one half of a register to the
  // other. Pixels that lie more than a register apart would leave most units behind.
  static constexpr bool splitsFour =
      !isReversed && elementBytes <= 4 && channels.source == 4 && channels.destination == 1;
  static constexpr bool joinsFour =
      !isReversed && elementBytes <= 4 && channels.sourcePlanes == 4 && channels.destination == 4;
  static constexpr bool movesUnits = elementBytes % 4 == 0 && sourceBytes < 32 &&
                                     !channels.keepsSome() && !splitsFour && !joinsFour;
  // Whether a register then holds what lies side by side in memory.
  template <int pixels>
  static constexpr bool isInOrder = pixels > group && (splitsFour || movesUnits);

  struct Table {
    alignas(32) uint8_t bytes[32];
    bool isUsed = false;
  };

  // The plane of the source, or -1, and the byte in there that a byte of a block takes.
  struct Origin {
    int plane, place;
  };
  static constexpr Origin originOf(int pixels, int plane, int place) {
    const int pixel = isReversed ? pixels - 1 - place / destinationBytes : place / destinationBytes;
    const int element = place % destinationBytes / elementBytes;
    const int from = channels.from[plane * channels.destination + element];
    if (from < 0 || pixel < 0) return {-1, 0};
    return {from / channels.source,
            pixel * sourceBytes + from % channels.source * elementBytes + place % elementBytes};
  }

  // How a piece of a destination plane takes its bytes from a piece of a source plane.
  static constexpr Table tableOf(int pixels, int plane, int piece, int sourcePlane,
                                 int sourcePiece) {
    Table table{};
    for (int i = 0; i < 16; ++i) {
      const Origin from = originOf(pixels, plane, 16 * piece + i);
      const bool isHere = from.plane == sourcePlane && from.place / 16 == sourcePiece;
      table.bytes[i] = table.bytes[i + 16] = static_cast<uint8_t>(isHere ? from.place % 16 : 0x80);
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

  // Where the units of 4 bytes in a register of the destination lie in one of the source's, or in
  // any. Registers are numbered plane by plane.
  static constexpr int anySource = -1;
  struct Units {
    alignas(32) int32_t places[8];
    int taken = 0, placesTaken = 0;  // a bit for each unit, and for each place
  };
  static constexpr Units unitsOf(int to, int source = anySource) {
    constexpr int registers = channels.destinationPlanes * destinationPieces;
    Units units{};
    // The other registers come first: units that only they take go where they need them, so that
    // one permutation may do for all.
    for (int turn = 1; turn <= registers; ++turn) {
      const int other = (to + turn) % registers;
      units.taken = units.placesTaken = 0;
      for (int i = 0; i < 8; ++i) {
        const Origin from =
            originOf(2 * group, other / destinationPieces, other % destinationPieces * 32 + 4 * i);
        if (source != anySource && from.plane * sourcePieces + from.place / 32 != source) continue;
        units.places[i] = from.place % 32 / 4;
        units.taken |= 1 << i;
        units.placesTaken |= 1 << units.places[i];
      }
    }
    return units;
  }

  template <int pixels>
  NUQI_INLINE void moveBlocks(int64_t& x, int64_t end, int64_t width) const {
    const auto moveAt = [&](int64_t place) NUQI_INLINE_LAMBDA {
      combine<pixels>(place, width, [&](auto plane, const __m256i* pieces) NUQI_INLINE_LAMBDA {
        store<pixels>(plane, place, pieces);
      });
    };
    __m256i last[channels.destinationPlanes][destinationPieces];
    combine<pixels>(end - pixels, width, [&](int plane, const __m256i* pieces) NUQI_INLINE_LAMBDA {
      std::copy_n(pieces, destinationPieces, last[plane]);
    });
// At some addresses, a shorter loop takes longer.
#pragma GCC unroll 2
    for (; x + pixels < end; x += pixels) moveAt(x);
    unroll<channels.destinationPlanes>([&](auto plane) NUQI_INLINE_LAMBDA {
      store<pixels>(plane, end - pixels, last[plane]);
    });
    x = end;
  }

  // Units that all come from different places are brought together there, and then put in order.
  template <int to>
  static NUQI_INLINE __m256i
  combineUnits(const __m256i (&source)[channels.sourcePlanes][sourcePieces]) {
    static constexpr Units all = unitsOf(to);
    constexpr bool areApart = all.placesTaken == 0xFF;
    const auto permute = [](__m256i value, const Units& units) NUQI_INLINE_LAMBDA {
      const auto* const places = reinterpret_cast<const __m256i*>(units.places);
      return _mm256_permutevar8x32_epi32(value, _mm256_load_si256(places));
    };
    __m256i result = _mm256_setzero_si256();
    unroll<channels.sourcePlanes * sourcePieces>([&](auto i) NUQI_INLINE_LAMBDA {
      static constexpr Units units = unitsOf(to, i);
      constexpr int taken = areApart ? units.placesTaken : units.taken;  // GCC's -O0 needs its name
      const __m256i from = source[i / sourcePieces][i % sourcePieces];
      if constexpr (taken != 0) {
        result = _mm256_blend_epi32(result, areApart ? from : permute(from, units), taken);
      }
    });
    return areApart ? permute(result, all) : result;
  }

  // Four pieces as rows of four units, turned about their diagonal. Units of a plane hold smaller
  // elements of neighbouring pixels, which go to or come from places a pixel apart.
  static NUQI_INLINE void turn(__m256i (&pieces)[4]) {
    static constexpr Table order = [] {
      constexpr int rows = splitsFour ? 4 / elementBytes : 4, columns = 16 / elementBytes / rows;
      Table table{};
      for (int i = 0; i < 32; ++i) {
        const int element = i % 16 / elementBytes;
        const int from = element % rows * columns + element / rows;
        table.bytes[i] = static_cast<uint8_t>(from * elementBytes + i % elementBytes);
      }
      return table;
    }();
    const auto reorder = [&] {
      for (__m256i& piece : pieces) {
        const auto* const bytes = reinterpret_cast<const __m256i*>(order.bytes);
        piece = _mm256_shuffle_epi8(piece, _mm256_load_si256(bytes));
      }
    };
    if constexpr (splitsFour && elementBytes < 4) reorder();
    const __m256i pairs[] = {
        _mm256_unpacklo_epi32(pieces[0], pieces[1]), _mm256_unpackhi_epi32(pieces[0], pieces[1]),
        _mm256_unpacklo_epi32(pieces[2], pieces[3]), _mm256_unpackhi_epi32(pieces[2], pieces[3])};
    for (int i = 0; i < 2; ++i) {
      pieces[2 * i] = _mm256_unpacklo_epi64(pairs[i], pairs[i + 2]);
      pieces[2 * i + 1] = _mm256_unpackhi_epi64(pairs[i], pairs[i + 2]);
    }
    if constexpr (joinsFour && elementBytes < 4) reorder();
  }

  // One piece of a block, or those of two groups.
  template <int pixels, int pixelBytes, bool isBackward = false>
  static NUQI_INLINE __m256i loadPiece(const char* address) {
    constexpr int bytes = std::min(pixels, group) * pixelBytes;
    if constexpr (pixels < 2 * group) {
      return _mm256_castsi128_si256(loadBytes<std::min(bytes, 16)>(address));
    } else if constexpr (bytes == 16 && !isBackward) {
      return Register<char>::load(address).bits;
    } else {
      const char* const next = isBackward ? address - bytes : address + bytes;
      return _mm256_set_m128i(loadBytes<16>(next), loadBytes<16>(address));
    }
  }

  // Calls use(plane, pieces) with what a block becomes in each plane.
  template <int pixels, typename Use>
  NUQI_INLINE void combine(int64_t x, int64_t width, Use use) const {
    constexpr int inGroup = std::min(pixels, group);
    const int64_t first = isInOrder<pixels> ? pixels : inGroup;
    const int64_t from = (isReversed ? width - first - x : x) * sourceBytes;
    __m256i source[channels.sourcePlanes][sourcePieces];
    for (int plane = 0; plane < channels.sourcePlanes; ++plane) {
      for (int piece = 0; piece < (pixels < group ? 1 : sourcePieces); ++piece) {
        const char* const address = src[plane] + from + 16 * piece;
        source[plane][piece] =
            isInOrder<pixels> ? Register<char>::load(address + 16 * piece).bits
                              : loadPiece<pixels, sourceBytes, isReversed>(address);
      }
    }
    if constexpr (pixels > group && splitsFour) {
      turn(source[0]);
      return unroll<channels.destinationPlanes>([&](auto plane) NUQI_INLINE_LAMBDA {
        const __m256i halves = _mm256_setr_epi32(0, 4, 1, 5, 2, 6, 3, 7);
        const __m256i result = _mm256_permutevar8x32_epi32(source[0][channels.from[plane]], halves);
        use(plane, &result);
      });
    }
    if constexpr (pixels > group && joinsFour) {
      __m256i pieces[4];
      for (int i = 0; i < 4; ++i) pieces[i] = source[channels.from[i]][0];
      turn(pieces);
      return use(std::integral_constant<int, 0>{}, pieces);
    }
    unroll<channels.destinationPlanes>([&](auto plane) NUQI_INLINE_LAMBDA {
      __m256i results[destinationPieces];
      unroll<(pixels < group ? 1 : destinationPieces)>([&](auto piece) NUQI_INLINE_LAMBDA {
        if constexpr (pixels > group && movesUnits) {
          results[piece] = combineUnits<plane * destinationPieces + piece>(source);
          return;
        }
        __m256i result = _mm256_setzero_si256();
        unroll<channels.sourcePlanes>([&](auto sourcePlane) NUQI_INLINE_LAMBDA {
          unroll<(pixels < group ? 1 : sourcePieces)>([&](auto sourcePiece) NUQI_INLINE_LAMBDA {
            static constexpr Table table = tableOf(inGroup, plane, piece, sourcePlane, sourcePiece);
            if constexpr (table.isUsed) {
              const __m256i order =
                  _mm256_load_si256(reinterpret_cast<const __m256i*>(table.bytes));
              result = _mm256_or_si256(
                  result, _mm256_shuffle_epi8(source[sourcePlane][sourcePiece], order));
            }
          });
        });
        static constexpr Table kept = keptOf(plane, piece);
        if constexpr (kept.isUsed) {
          const __m256i mask = _mm256_load_si256(reinterpret_cast<const __m256i*>(kept.bytes));
          const char* const old = dst[plane] + x * destinationBytes + 16 * piece;
          result = _mm256_blendv_epi8(result, loadPiece<pixels, destinationBytes>(old), mask);
        }
        results[piece] = result;
      });
      use(plane, results);
    });
  }

  // In memory, the pieces of the first group come before those of the second.
  template <int pixels, int plane>
  NUQI_INLINE void store(std::integral_constant<int, plane>, int64_t x,
                         const __m256i* pieces) const {
    char* const out = dst[plane] + x * destinationBytes;
    if constexpr (pixels < group) {
      return storeBytes<pixels * destinationBytes>(out, _mm256_castsi256_si128(pieces[0]));
    }
    unroll<destinationPieces>([&](auto i) NUQI_INLINE_LAMBDA {
      if constexpr (pixels <= group) {
        _mm_storeu_si128(
            reinterpret_cast<__m128i_u*>(out + 16 * i), _mm256_castsi256_si128(pieces[i]));
      } else if constexpr (destinationPieces == 1 || isInOrder<pixels>) {
        _mm256_storeu_si256(reinterpret_cast<__m256i_u*>(out + 32 * i), pieces[i]);
      } else {
        constexpr int first = 2 * i, second = first + 1;
        constexpr int halves = first / destinationPieces | (2 + second / destinationPieces) << 4;
        _mm256_storeu_si256(reinterpret_cast<__m256i_u*>(out + 32 * i),
                            _mm256_permute2x128_si256(pieces[first % destinationPieces],
                                                      pieces[second % destinationPieces], halves));
      }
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
