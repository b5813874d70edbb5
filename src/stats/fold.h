// Reductions: a region becomes a few values per channel, such as sums, norms and extremes.
//
// Every lane of a block of registers keeps a running value. A block holds whole pixels, so each
// lane only ever sees one channel, and the loops don't have to deal with channels: foldLanes
// combines the lanes of each channel at the end.
//
// foldRow is the loop for all results that don't depend on the order of the elements. Sums of
// floats do; their loops are in float_sums.h.
#pragma once

#include <algorithm>
#include <array>
#include <bit>

#include "core/rows.h"
#include "core/unroll.h"

namespace nuqi {

// Three registers hold whole pixels of every layout and type. They also are enough independent
// accumulators for processors whose additions have a latency of two cycles.
constexpr int blockRegisters = 3, blockBytes = 32 * blockRegisters;

// Reduces the lanes to one per channel by folding the upper half onto the lower half, again and
// again. If the number of lanes per channel is divisible by three, thirds are folded first.
template <int channels, size_t count, typename T, size_t all, typename Fold>
NUQI_INLINE void foldLanes(std::array<T, all>& lanes, Fold fold) {
  if constexpr (count > channels) {
    constexpr size_t parts = count / channels % 3 == 0 ? 3 : 2, rest = count / parts;
    for (size_t part = 1; part < parts; ++part) {
      for (size_t i = 0; i < rest; ++i) lanes[i] = fold(lanes[i], lanes[i + part * rest]);
    }
    foldLanes<channels, rest>(lanes, fold);
  }
}
template <int channels, typename T, size_t count, typename Fold>
NUQI_INLINE void foldLanes(std::array<T, count>& lanes, Fold fold) {
  foldLanes<channels, count>(lanes, fold);
}

// What to reduce is given by a type, Quantities: terms(elements...) takes one register from each
// image and returns an array of registers, one per quantity. For sums of floats, whose order
// matters, values(elements...) does the same with plain vectors.
template <typename Quantities, typename... T>
using TermsOf = decltype(Quantities::terms(Register<T>{}...));
template <typename Quantities, typename... T>
using TermOf = typename TermsOf<Quantities, T...>::value_type::Element;

struct OfElements {
  template <typename T>
  static NUQI_INLINE auto terms(Register<T> elements) {
    return std::array{elements};
  }
  template <typename V>
  static NUQI_INLINE std::array<V, 1> values(V elements) {
    return {elements};
  }
};

// Shuffle masks for rows shorter than 32 bytes, by their length. They move the bytes that
// rows::loadShort returns to the end of the register, and fill the start with zeros.
constexpr auto shortRowShuffles = [] {
  std::array<std::array<char, 32>, 32> shuffles{};
  for (int bytes = 1; bytes < 32; ++bytes) {
    const int piece = static_cast<int>(std::bit_floor(static_cast<unsigned>(bytes)));
    for (int i = 0; i < 32; ++i) {
      const int byte = i - (32 - bytes);
      shuffles[bytes][i] =
          byte < 0                 ? -1
          : piece == 16 && i >= 16 ? i - 16
          : byte < piece           ? byte
                                   : 2 * piece - bytes + byte;
    }
  }
  return shuffles;
}();

// The last 32 bytes of a row. A shorter row comes at the end of the register, after zeros.
NUQI_INLINE __m256i loadLast(const char* row, int64_t bytes) {
  if (bytes >= 32) return Register<char>::load(row + bytes - 32).bits;
  return _mm256_shuffle_epi8(
      rows::loadShort(row, bytes), Register<char>::load(shortRowShuffles[bytes].data()).bits);
}

// The same for pixels with alpha, but the last element reads as 0: it may lie beyond the image.
template <typename T>
NUQI_INLINE __m256i loadLastColours(const char* row, int64_t bytes) {
  char last[32] = {};
  const int64_t count = std::min<int64_t>(bytes, 32);
  std::memcpy(last + 32 - count, row + bytes - count, count - sizeof(T));
  return Register<char>::load(last).bits;
}

// Masks for the last register of a row, which can overlap the one before it: the mask loaded from
// tailMasks[n] selects the last n bytes.
constexpr auto tailMasks = [] {
  std::array<char, 64> masks{};
  for (int i = 32; i < 64; ++i) masks[i] = -1;
  return masks;
}();

// Feeds a row to the lanes, or a part of one that begins at the start of a block. For each register
// they get its position in the block, the mask of the elements to count, and the elements:
//
//   lanes.template add<place>(areNew, elements...);
//
// The last register ends with the row, so it takes the last position of a block, where its channels
// meet their own lanes. It may start with zeros or with elements that were counted before: the mask
// excludes them. The last alpha of a row may lie beyond the image. It isn't read, but counts as 0.
template <bool hasAlpha = false, typename Lanes, typename... T>
[[gnu::noinline]] void foldRow(Lanes& lanes, int64_t bytes, const T*... elements) {
  Lanes running = lanes;  // a copy that can stay in registers
  const auto addRow = [&](auto... rows) NUQI_INLINE_LAMBDA {
    const auto add = [&](auto place, int64_t byte) NUQI_INLINE_LAMBDA {
      running.template add<place>(Register<char>::repeat(-1), Register<T>::load(rows + byte)...);
    };
    constexpr std::integral_constant<int, 0> first;
    constexpr std::integral_constant<int, 1> second;
    constexpr std::integral_constant<int, 2> last;
    int64_t byte = 0;
    for (; byte + blockBytes <= bytes - hasAlpha; byte += blockBytes) {
      add(first, byte);
      add(second, byte + 32);
      add(last, byte + 64);
    }
    const auto addLast = [&](auto place) NUQI_INLINE_LAMBDA {
      running.template add<place>(
          Register<char>::load(tailMasks.data() + bytes - byte),
          Register<T>{hasAlpha ? loadLastColours<T>(rows, bytes) : loadLast(rows, bytes)}...);
    };
    const auto addNext = [&](auto place) NUQI_INLINE_LAMBDA {
      if (hasAlpha && byte + 32 == bytes) {
        addLast(place);
      } else {
        add(place, byte);
      }
      byte += 32;
    };
    if (byte + 32 <= bytes) addNext(first);
    if (byte + 32 <= bytes) addNext(second);
    if (byte < bytes) addLast(last);
  };
  addRow(reinterpret_cast<const char*>(elements)...);
  lanes = running;
}

// Feeds a region to lanes that overflow after more than maxBlocks blocks. Before that happens, and
// once more at the end, flush() has to move their contents to the totals.
template <Layout layout, typename Lanes, typename Flush, typename... T>
NUQI_INLINE void foldRegion(Lanes& lanes, int64_t maxBlocks, Flush flush, const Region& region,
                            const Image<const T>&... images) {
  constexpr int64_t pixelBytes = elementsOf(layout) * sizeof(std::common_type_t<T...>);
  int64_t rows = region.height, rowBytes = region.width * pixelBytes, blocksLeft = maxBlocks;
  if (((images.step == rowBytes) && ...)) rowBytes *= rows, rows = 1;  // no gaps: one long row
  for (int64_t y = 0; y < rows; ++y) {
    for (int64_t byte = 0; byte < rowBytes; byte += maxBlocks * blockBytes) {
      const int64_t bytes = std::min(rowBytes - byte, maxBlocks * blockBytes);
      const int64_t blocks = (bytes + blockBytes - 1) / blockBytes;
      if (blocks > blocksLeft) {
        flush();
        blocksLeft = maxBlocks;
      }
      blocksLeft -= blocks;
      foldRow<layout == Layout::AC4>(lanes, bytes, images.row(y) + byte / sizeof(T)...);
    }
  }
  flush();
}

}  // namespace nuqi
