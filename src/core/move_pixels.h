// Copies channels from any interleaved or planar layout to any other, as plain bits.
//
// A Channels value says which element of the source each element of the destination comes from:
//
//   constexpr Channels dropAlpha = {.source = 4, .destination = 3, .from = {0, 1, 2}};
//   PixelMover<dropAlpha, sizeof(uint8_t)>{{src}, {dst}}.moveRow(width);
//
// From this, the compiler generates tables for byte shuffles, which move whole blocks of pixels. A
// mover can also reverse the order of the pixels.
#pragma once

#include <algorithm>

#include "core/register.h"
#include "core/unroll.h"

namespace nuqi {

struct Channels {
  int sourcePlanes = 1;
  int source = 1;  // elements per pixel in each plane
  int destinationPlanes = 1;
  int destination = 1;
  // For each element of the destination, plane by plane, the index of the source's element, or -1
  // to keep the destination's value.
  int from[4] = {0, 1, 2, 3};
  // Whether kept elements may be read and stored back unchanged, which only matters if another
  // thread writes them. If not, pixels are moved one by one.
  bool restoresKept = false;
  // Whether elements that aren't moved are sure to be in the caller's memory, even at the ends of a
  // row.
  bool isWhole = false;

  // Whether the first or last pixel of a row may lie partly outside the caller's memory.
  constexpr bool hasPartialEnds() const {
    if (isWhole) return false;
    for (int element = 0; element < sourcePlanes * source; ++element) {
      bool isMoved = false;
      for (int i = 0; i < destinationPlanes * destination; ++i) isMoved |= from[i] == element;
      if (!isMoved) return true;
    }
    return keepsElements();
  }

  // The number of elements of a source pixel that are read, up to the last one that is moved.
  constexpr int elementsRead() const {
    return isWhole ? source : 1 + *std::max_element(from, from + destinationPlanes * destination);
  }

  constexpr bool keepsElements() const {
    for (int i = 0; i < destinationPlanes * destination; ++i) {
      if (from[i] < 0) return true;
    }
    return false;
  }
};

// The smallest number of pixels that fills whole 16-byte pieces in both source and destination.
constexpr int pixelsInWholePieces(int sourceBytes, int destinationBytes) {
  int pixels = 1;
  while (pixels * sourceBytes % 16 != 0 || pixels * destinationBytes % 16 != 0) pixels *= 2;
  return pixels;
}

// Moves the channels of one row, which has one pointer for each plane.
template <Channels channels, int elementBytes, bool isReversed = false>
class PixelMover {
 public:
  static constexpr int sourceBytes = channels.source * elementBytes;
  static constexpr int destinationBytes = channels.destination * elementBytes;

  const char* src[channels.sourcePlanes];
  char* dst[channels.destinationPlanes];

  // Moves pixels in blocks, of which the last may overlap the one before it. The last block is
  // assembled first and stored last, so the destination may start at the same address as the
  // source, or before it, unless its pixels are larger or reversed.
  NUQI_INLINE void moveRow(int64_t width) const {
    int64_t x = 0;
    if constexpr (!channels.keepsElements() || channels.restoresKept) {
      // Pixels that may lie partly outside the caller's memory are moved individually.
      const int64_t end = width - channels.hasPartialEnds();
      if (isReversed && channels.hasPartialEnds()) movePixel(x++, width);
      if (end - x >= 2 * group) {
        moveBlocks<2 * group>(x, end, width);
      } else if (end - x >= group) {
        moveBlocks<group>(x, end, width);
      } else if constexpr (smallestBlock > 1 && smallestBlock * sourceBytes <= 16) {
        if (end - x >= smallestBlock) moveBlocks<smallestBlock>(x, end, width);
      }
    }
#pragma GCC unroll 4
    for (; x < width; ++x) {
      movePixel(x, width);
      // Without this, GCC loads whole registers, only to take them apart again.
      asm("");
    }
  }

 private:
  // A group is the smallest number of pixels that fills whole 16-byte pieces. Blocks of two groups
  // have one in each half of their registers; smaller blocks only use the lower halves. The
  // smallest ones have a multiple of 4 bytes in each plane and fit into one piece.
  static constexpr int group = pixelsInWholePieces(sourceBytes, destinationBytes);
  static constexpr int smallestBlock = elementBytes % 4 == 0 ? 1 : elementBytes % 2 == 0 ? 2 : 4;
  static constexpr int sourcePieces = group * sourceBytes / 16;
  static constexpr int destinationPieces = group * destinationBytes / 16;

  // Blocks of two groups take a faster path in three cases: when pixels of four elements are split
  // into planes, when they are joined from planes, and when all data moves in units of 4 bytes,
  // which can cross the halves of a register. The last path excludes source pixels of 32 bytes and
  // more, since it would use few units of each register.
  static constexpr bool splitsFour =
      !isReversed && elementBytes <= 4 && channels.source == 4 && channels.destination == 1;
  static constexpr bool joinsFour =
      !isReversed && elementBytes <= 4 && channels.sourcePlanes == 4 && channels.destination == 4;
  static constexpr bool movesUnits = elementBytes % 4 == 0 && sourceBytes < 32 &&
                                     !channels.keepsElements() && !splitsFour && !joinsFour;
  // Whether a register then holds 32 consecutive bytes of memory, and not a piece of each group.
  template <int pixels>
  static constexpr bool isInOrder = pixels > group && (splitsFour || movesUnits);

  struct Table {
    alignas(32) uint8_t bytes[32];
    bool isUsed = false;
  };

  // Where a byte of a destination block comes from: the source plane, or -1 if the byte is kept,
  // and the offset in the source block.
  struct Origin {
    int plane, offset;
  };
  static constexpr Origin originOf(int pixels, int plane, int offset) {
    const int pixel =
        isReversed ? pixels - 1 - offset / destinationBytes : offset / destinationBytes;
    const int element = offset % destinationBytes / elementBytes;
    const int from = channels.from[plane * channels.destination + element];
    if (from < 0 || pixel < 0) return {-1, 0};
    return {from / channels.source,
            pixel * sourceBytes + from % channels.source * elementBytes + offset % elementBytes};
  }

  // The shuffle that moves bytes from a piece of a source plane into a piece of a destination
  // plane.
  static constexpr Table tableOf(int pixels, int plane, int piece, int sourcePlane,
                                 int sourcePiece) {
    Table table{};
    for (int i = 0; i < 16; ++i) {
      const Origin from = originOf(pixels, plane, 16 * piece + i);
      const bool isHere = from.plane == sourcePlane && from.offset / 16 == sourcePiece;
      table.bytes[i] = table.bytes[i + 16] = static_cast<uint8_t>(isHere ? from.offset % 16 : 0x80);
      table.isUsed |= isHere;
    }
    return table;
  }

  // A mask of the bytes that keep their values in a piece of a destination plane.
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

  // For each 4-byte unit in a register of the destination: its position in the given register of
  // the source, or in whichever register it comes from. Registers are numbered plane by plane.
  static constexpr int anySource = -1;
  struct Units {
    alignas(32) int32_t positions[8];
    int taken = 0, positionsTaken = 0;  // a bit for each unit, and for each position
  };
  static constexpr Units unitsOf(int to, int source = anySource) {
    constexpr int registers = channels.destinationPlanes * destinationPieces;
    Units units{};
    // The other destination registers are processed first. Units that this one doesn't take from
    // the source keep the positions that the others need, so that all may share one permutation.
    for (int next = 1; next <= registers; ++next) {
      const int other = (to + next) % registers;
      units.taken = units.positionsTaken = 0;
      for (int i = 0; i < 8; ++i) {
        const Origin from =
            originOf(2 * group, other / destinationPieces, other % destinationPieces * 32 + 4 * i);
        if (source != anySource && from.plane * sourcePieces + from.offset / 32 != source) continue;
        units.positions[i] = from.offset % 32 / 4;
        units.taken |= 1 << i;
        units.positionsTaken |= 1 << units.positions[i];
      }
    }
    return units;
  }

  template <int pixels>
  NUQI_INLINE void moveBlocks(int64_t& x, int64_t end, int64_t width) const {
    const auto moveAt = [&](int64_t first) NUQI_INLINE_LAMBDA {
      combine<pixels>(first, width, [&](auto plane, const __m256i* pieces) NUQI_INLINE_LAMBDA {
        store<pixels>(plane, first, pieces);
      });
    };
    __m256i last[channels.destinationPlanes][destinationPieces];
    combine<pixels>(end - pixels, width, [&](int plane, const __m256i* pieces) NUQI_INLINE_LAMBDA {
      std::copy_n(pieces, destinationPieces, last[plane]);
    });
// Without unrolling, the speed depends on the address where the loop's code happens to lie.
#pragma GCC unroll 2
    for (; x + pixels < end; x += pixels) moveAt(x);
    unroll<channels.destinationPlanes>([&](auto plane) NUQI_INLINE_LAMBDA {
      store<pixels>(plane, end - pixels, last[plane]);
    });
    x = end;
  }

  // If all units come from different positions, they are first blended into one register and then
  // permuted together. Otherwise each source register is permuted before it is blended.
  template <int to>
  static NUQI_INLINE __m256i
  combineUnits(const __m256i (&source)[channels.sourcePlanes][sourcePieces]) {
    static constexpr Units all = unitsOf(to);
    constexpr bool areApart = all.positionsTaken == 0xFF;
    const auto permute = [](__m256i value, const Units& units) NUQI_INLINE_LAMBDA {
      const auto* const positions = reinterpret_cast<const __m256i*>(units.positions);
      return _mm256_permutevar8x32_epi32(value, _mm256_load_si256(positions));
    };
    __m256i result = _mm256_setzero_si256();
    unroll<channels.sourcePlanes * sourcePieces>([&](auto i) NUQI_INLINE_LAMBDA {
      static constexpr Units units = unitsOf(to, i);
      // GCC's -O0 only accepts a named constant as the mask of a blend.
      constexpr int taken = areApart ? units.positionsTaken : units.taken;
      const __m256i from = source[i / sourcePieces][i % sourcePieces];
      if constexpr (taken != 0) {
        result = _mm256_blend_epi32(result, areApart ? from : permute(from, units), taken);
      }
    });
    return areApart ? permute(result, all) : result;
  }

  // Transposes four pieces as the rows of a 4 x 4 matrix of units. If elements have less than 4
  // bytes, a unit of a plane holds elements of neighbouring pixels. These lie a pixel apart on the
  // interleaved side, so the elements are reordered as well.
  static NUQI_INLINE void transposeUnits(__m256i (&pieces)[4]) {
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

  // Loads one piece of a block, or the two corresponding pieces of a block of two groups.
  template <int pixels, int pixelBytes, bool isBackward = false>
  static NUQI_INLINE __m256i loadPiece(const char* address) {
    constexpr int bytes = std::min(pixels, group) * pixelBytes;
    if constexpr (pixels < 2 * group) {
      return loadBytes<std::min(bytes, 16)>(address);
    } else if constexpr (bytes == 16 && !isBackward) {
      return Register<char>::load(address).bits;
    } else {
      const char* const next = isBackward ? address - bytes : address + bytes;
      return _mm256_set_m128i(loadHalf(next), loadHalf(address));
    }
  }

  // Assembles a block and calls use(plane, pieces) for each destination plane.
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
      transposeUnits(source[0]);
      return unroll<channels.destinationPlanes>([&](auto plane) NUQI_INLINE_LAMBDA {
        const __m256i halves = _mm256_setr_epi32(0, 4, 1, 5, 2, 6, 3, 7);
        const __m256i result = _mm256_permutevar8x32_epi32(source[0][channels.from[plane]], halves);
        use(plane, &result);
      });
    }
    if constexpr (pixels > group && joinsFour) {
      __m256i pieces[4];
      for (int i = 0; i < 4; ++i) pieces[i] = source[channels.from[i]][0];
      transposeUnits(pieces);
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

  // Stores the pieces of a block in one plane. In memory, all pieces of the first group come before
  // those of the second.
  template <int pixels, int plane>
  NUQI_INLINE void store(std::integral_constant<int, plane>, int64_t x,
                         const __m256i* pieces) const {
    char* const out = dst[plane] + x * destinationBytes;
    if constexpr (pixels < group) {
      return storeBytes<pixels * destinationBytes>(out, pieces[0]);
    }
    unroll<destinationPieces>([&](auto i) NUQI_INLINE_LAMBDA {
      if constexpr (pixels <= group) {
        storeBytes<16>(out + 16 * i, pieces[i]);
      } else if constexpr (destinationPieces == 1 || isInOrder<pixels>) {
        storeBytes<32>(out + 32 * i, pieces[i]);
      } else {
        constexpr int first = 2 * i, second = first + 1;
        constexpr int halves = first / destinationPieces | (2 + second / destinationPieces) << 4;
        storeBytes<32>(
            out + 32 * i, _mm256_permute2x128_si256(pieces[first % destinationPieces],
                                                    pieces[second % destinationPieces], halves));
      }
    });
  }

  // Whether an element and the one before it are adjacent in both source and destination, so that
  // they can be moved together.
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
