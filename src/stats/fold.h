// How the elements of a region are brought together into few numbers: sums, norms and extremes.
//
// Lanes keep running values, each for one place in a block of registers. Blocks are whole pixels,
// so a lane never changes its channel, and channels need no care until foldLanes brings together
// the lanes of each.
//
// foldRow is the loop for all results that don't depend on the order of the elements. Sums of
// floats do, and have their own in float_sums.h.
#pragma once

#include <algorithm>
#include <array>
#include <bit>

#include "core/rows.h"
#include "core/unroll.h"

namespace nuqi {

// Three registers are whole pixels of every layout and type. They also are enough independent lanes
// for processors whose additions take two cycles.
constexpr int blockRegisters = 3, blockBytes = 32 * blockRegisters;

// Folds the upper half of the lanes onto the lower one, again and again, until one is left for each
// channel. Three registers of pixels that don't need three come together first.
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

// What is folded: terms(elements...) gives an array of registers, one for each quantity, out of one
// register from every image. For floats whose order matters, values(elements...) does the same with
// plain vectors.
template <typename Of, typename... T>
using TermsOf = decltype(Of::terms(Register<T>{}...));
template <typename Of, typename... T>
using TermOf = typename TermsOf<Of, T...>::value_type::Element;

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

// For rows of each length below 32 bytes, where in a register of rows::loadShort the bytes are that
// move to its end; zeros come before them.
constexpr auto placesOfShortRow = [] {
  std::array<std::array<char, 32>, 32> places{};
  for (int bytes = 1; bytes < 32; ++bytes) {
    const int piece = static_cast<int>(std::bit_floor(static_cast<unsigned>(bytes)));
    for (int i = 0; i < 32; ++i) {
      const int byte = i - (32 - bytes);
      places[bytes][i] =
          byte < 0                 ? -1
          : piece == 16 && i >= 16 ? i - 16
          : byte < piece           ? byte
                                   : 2 * piece - bytes + byte;
    }
  }
  return places;
}();

// The last 32 bytes of a row, or zeros and a shorter one.
NUQI_INLINE __m256i loadLast(const char* row, int64_t bytes) {
  if (bytes >= 32) return Register<char>::load(row + bytes - 32).bits;
  return _mm256_shuffle_epi8(
      rows::loadShort(row, bytes), Register<char>::load(placesOfShortRow[bytes].data()).bits);
}

// The same of pixels with alpha, but for the last element.
template <typename T>
NUQI_INLINE __m256i loadLastColours(const char* row, int64_t bytes) {
  char last[32] = {};
  const int64_t count = std::min<int64_t>(bytes, 32);
  std::memcpy(last + 32 - count, row + bytes - count, count - sizeof(T));
  return Register<char>::load(last).bits;
}

// Which bytes of a row's last register are new to the lanes: the mask of the last n begins at
// newBytes[n].
constexpr auto newBytes = [] {
  std::array<char, 64> masks{};
  for (int i = 32; i < 64; ++i) masks[i] = -1;
  return masks;
}();

// Runs lanes over a row, or a part of one that begins with a whole block. For each register they
// are given its place in the block, the mask of the elements that are new, and the elements:
//
//   lanes.template add<place>(areNew, elements...);
//
// The last register ends with the row, and so it has the last place of a block of whole pixels.
// Before its new elements may be some that have come already, or zeros. The last alpha of a row may
// lie beyond the image: it isn't read, and 0 takes its place.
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
          Register<char>::load(newBytes.data() + bytes - byte),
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

// Runs lanes that have room for so many blocks over a region. empty() makes room for more; it is
// called at the end, too.
template <Layout layout, typename Lanes, typename Empty, typename... T>
NUQI_INLINE void foldRegion(Lanes& lanes, int64_t room, Empty empty, const Region& region,
                            const Image<const T>&... images) {
  constexpr int64_t pixelBytes = elementsOf(layout) * sizeof(std::common_type_t<T...>);
  int64_t rows = region.height, rowBytes = region.width * pixelBytes, roomLeft = room;
  if (((images.step == rowBytes) && ...)) rowBytes *= rows, rows = 1;  // without gaps: one row
  for (int64_t y = 0; y < rows; ++y) {
    for (int64_t byte = 0; byte < rowBytes; byte += room * blockBytes) {
      const int64_t bytes = std::min(rowBytes - byte, room * blockBytes);
      const int64_t blocks = (bytes + blockBytes - 1) / blockBytes;
      if (blocks > roomLeft) {
        empty();
        roomLeft = room;
      }
      roomLeft -= blocks;
      foldRow<layout == Layout::AC4>(lanes, bytes, images.row(y) + byte / sizeof(T)...);
    }
  }
  empty();
}

}  // namespace nuqi
