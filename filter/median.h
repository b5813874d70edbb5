// Rows of medians. Small masks have networks of minima and maxima; under all others, medians are
// found bit by bit.
#pragma once

#include <limits>

#include "core/convert_loop.h"
#include "data/copy.h"
#include "filter/mask_rows.h"
#include "filter/median_networks.h"

namespace nuqi::medians {

// Lines of three or five pixels and their crosses: each element is the median of as many sources.
template <Layout layout, typename T, typename... Sources>
void medianOfRows(T* dst, int64_t width, const Sources*... sources) {
  mapPixels<layout>(
      Image<T>{dst, 0}, {width, 1},
      [](auto... values) NUQI_INLINE_LAMBDA { return medianOf(values...); },
      Image<const T>{sources, 0}...);
}

// 3 x 3 and 5 x 5 pixels, piece by piece: every column is sorted once, and serves as many results.
template <Layout layout, typename T, int side>
void medianOfSquare(T* dst, int64_t width, const MaskRows<T>& rows) {
  using V = Register<T>;
  constexpr int64_t count = V::count, stride = elementsOf(layout);
  constexpr int64_t pieceWidth = 512 / sizeof(T), pitch = (pieceWidth + side - 1) * stride + count;
  T sorted[side][pitch], results[pieceWidth * stride + count];
  for (int64_t x = 0; x < width; x += pieceWidth) {
    const int64_t piece = std::min(pieceWidth, width - x), elements = piece * stride;
    for (int64_t i = 0; i < elements + (side - 1) * stride; i += count) {
      V column[side];
      for (int k = 0; k < side; ++k) column[k] = V::load(rows.row(k) + x * stride + i);
      sortColumn(column);
      for (int k = 0; k < side; ++k) column[k].store(sorted[k] + i);
    }
    const auto medianAt = [&](int64_t i) NUQI_INLINE_LAMBDA {
      return medianOfColumns(std::integral_constant<int, side>{},
                             [&](int rank, int column) NUQI_INLINE_LAMBDA {
                               return V::load(sorted[rank] + i + column * stride);
                             });
    };
    T* const out = dst + x * stride;
    if (layout != Layout::AC4 && elements >= count) {
      for (int64_t i = 0; i + count < elements; i += count) medianAt(i).store(out + i);
      medianAt(elements - count).store(out + elements - count);
      continue;
    }
    for (int64_t i = 0; i < elements; i += count) medianAt(i).store(results + i);
    if constexpr (layout == Layout::AC4) {
      copyColours<T>({results, 0}, {out, 0}, {piece, 1});
    } else {
      std::memcpy(out, results, static_cast<size_t>(elements) * sizeof(T));
    }
  }
}

// The masks that have a network.
constexpr bool isSmall(const Mask& mask) {
  const bool isLine = mask.width == 1 || mask.height == 1;
  return (isLine || mask.width == mask.height) &&
         (mask.width * mask.height == 3 || std::max(mask.width, mask.height) == 5 ||
          (mask.width == 3 && mask.height == 3));
}

template <Layout layout, typename T>
void medianUnderSmall(const Mask& mask, const MaskRows<T>& rows, T* dst, int64_t width) {
  constexpr int64_t stride = elementsOf(layout);
  const T* const row = rows.row(0);
  if (mask.width == 1) {
    // The row in the middle of three comes second, and the topmost of five first.
    if (mask.height == 3) {
      return medianOfRows<layout>(dst, width, row, rows.row(2), rows.row(1));
    }
    return medianOfRows<layout>(dst, width, row, rows.row(1), rows.row(2), rows.row(3),
                                rows.row(4));
  }
  if (mask.height == 1) {
    if (mask.width == 3) {
      return medianOfRows<layout>(dst, width, row + 2 * stride, row + stride, row);
    }
    return medianOfRows<layout>(dst, width, row + 4 * stride, row, row + stride, row + 2 * stride,
                                row + 3 * stride);
  }
  return mask.width == 3 ? medianOfSquare<layout, T, 3>(dst, width, rows)
                         : medianOfSquare<layout, T, 5>(dst, width, rows);
}

// ---- Any mask ----------------------------------------------------------------------------------

// Elements as lanes of signed integers in the same order. Lanes as wide as the elements hold, of
// unsigned ones, the difference to the middle of their range, and of floats, keys that order zeros
// by their sign and NaNs at the ends. Wider lanes hold values.
template <typename Lane, typename T>
struct Keys {
  static constexpr bool isWide = sizeof(Lane) > sizeof(T);
  static constexpr int64_t count = Register<Lane>::count;
  static constexpr Lane smallest =
      isWide ? std::numeric_limits<T>::min() : std::numeric_limits<Lane>::min();

  // The keys of some elements, of which there may be fewer than lanes.
  static NUQI_INLINE Register<Lane> load(const T* elements, int64_t available) {
    if (available >= count) return fromBits(lanes::load<count * sizeof(T)>(elements));
    T some[count] = {};
    std::memcpy(some, elements, static_cast<size_t>(available) * sizeof(T));
    return fromBits(lanes::load<count * sizeof(T)>(some));
  }

  static NUQI_INLINE Register<Lane> fromBits(__m256i bits) {
    if constexpr (isWide) {
      return lanes::widen<Lane, T>(bits);
    } else {
      return {turned(bits)};
    }
  }
  static NUQI_INLINE __m256i toBits(Register<Lane> keys) {
    if constexpr (isWide) {
      return lanes::narrow<T>(keys);
    } else {
      return turned(keys.bits);
    }
  }

 private:
  // Its own inverse. Of negative floats, all bits but the sign are turned round.
  static NUQI_INLINE __m256i turned(__m256i bits) {
    if constexpr (std::is_unsigned_v<T>) {
      return _mm256_xor_si256(bits, Register<Lane>::repeat(smallest).bits);
    } else if constexpr (std::is_integral_v<T>) {
      return bits;
    } else {
      const __m256i isNegative = isGreater(Register<Lane>::zero(), Register<Lane>{bits});
      const auto others = Register<Lane>::repeat(std::numeric_limits<Lane>::max());
      return _mm256_xor_si256(bits, _mm256_and_si256(isNegative, others.bits));
    }
  }
};

// One register of medians, bit by bit: the largest key that has at most half of the elements below
// it. load(row, column) gives the keys at a place of the mask.
template <typename Lane, int bits, typename Load>
NUQI_INLINE Register<Lane> medianOfKeys(const Mask& mask, Lane smallest, Load load) {
  const auto half = Register<Lane>::repeat(static_cast<Lane>(mask.width * mask.height / 2));
  auto median = Register<Lane>::repeat(smallest);
  for (int bit = bits - 1; bit >= 0; --bit) {
    const auto step = static_cast<Lane>(std::make_unsigned_t<Lane>{1} << bit);
    const auto trial = median + Register<Lane>::repeat(step);
    auto below = Register<Lane>::zero();
    for (int64_t y = 0; y < mask.height; ++y) {
      for (int64_t x = 0; x < mask.width; ++x) {
        below = below - Register<Lane>{isGreater(trial, load(y, x))};
      }
    }
    median = select(trial, median, isGreater(below, half));
  }
  return median;
}

// A row of medians. rowAt(y) is the first element under the mask in its row y. Unless rows are
// padded by a register, nothing beyond the last element is read.
template <Layout layout, typename Lane, typename T, typename RowAt>
void medianInLanes(const Mask& mask, T* dst, int64_t width, bool isPadded, RowAt rowAt) {
  using LaneKeys = Keys<Lane, T>;
  constexpr int64_t count = LaneKeys::count, stride = elementsOf(layout);
  const int64_t elements = width * stride;
  for (int64_t i = 0; i < elements; i += count) {
    const int64_t begin = std::max<int64_t>(std::min(i, elements - count), 0);
    const int64_t stored = std::min(count, elements - begin);
    const int64_t available = isPadded ? count : stored;
    const auto median = medianOfKeys<Lane, 8 * sizeof(T)>(
        mask, LaneKeys::smallest, [&](int64_t y, int64_t x) NUQI_INLINE_LAMBDA {
          return LaneKeys::load(rowAt(y) + begin + x * stride, available);
        });
    T results[count];
    lanes::store<count * sizeof(T)>(results, LaneKeys::toBits(median));
    if constexpr (layout == Layout::AC4) {
      copyColours<T>({results, 0}, {dst + begin, 0}, {stored / stride, 1});
    } else {
      std::memcpy(dst + begin, results, static_cast<size_t>(stored) * sizeof(T));
    }
  }
}

// Lanes as wide as the elements are the fastest, as long as they can count the mask's.
template <Layout layout, typename T, typename RowAt>
void medianUnderAny(const Mask& mask, T* dst, int64_t width, bool isPadded, RowAt rowAt) {
  using Own =
      std::conditional_t<sizeof(T) == 1, int8_t,
                         std::conditional_t<sizeof(T) == 2, int16_t,
                                            std::conditional_t<sizeof(T) == 4, int32_t, int64_t>>>;
  if constexpr (sizeof(T) < 4) {
    if (mask.width * mask.height > std::numeric_limits<Own>::max()) {
      return medianInLanes<layout, int32_t>(mask, dst, width, isPadded, rowAt);
    }
  }
  medianInLanes<layout, Own>(mask, dst, width, isPadded, rowAt);
}

}  // namespace nuqi::medians
