// Rows of medians under lines and squares of 3 and 5 pixels, computed by networks of minima and
// maxima.
#pragma once

#include <algorithm>

#include "core/convert_loop.h"
#include "data/copy.h"
#include "filter/mask_rows.h"
#include "filter/median_networks.h"

namespace nuqi::medians {

// Fills a row by calling kernel(results, first, elements), which computes this many elements, from
// `first` on. Kernels needn't care about alpha: for AC4, they write to a temporary row, piece by
// piece, from which only the colours are copied. Inlined, since passing a kernel takes as long as a
// short row.
template <typename T, typename Kernel>
NUQI_INLINE void fillRow(Layout layout, T* dst, int64_t width, const Kernel& kernel) {
  if (layout != Layout::AC4) return kernel(dst, 0, width * elementsOf(layout));
  constexpr int64_t maxPixels = 256;
  T results[4 * maxPixels];
  for (int64_t x = 0; x < width; x += maxPixels) {
    const int64_t pixels = std::min(maxPixels, width - x);
    kernel(results, 4 * x, 4 * pixels);
    copyColours<T>({results, 0}, {dst + 4 * x, 0}, {pixels, 1});
  }
}

// Whether a mask has a network of its own: lines and squares of 3 and 5 pixels.
constexpr bool isSmall(const Mask& mask) {
  const int64_t shorter = std::min(mask.width, mask.height);
  const int64_t longer = std::max(mask.width, mask.height);
  return (shorter == 1 || shorter == longer) && (longer == 3 || longer == 5);
}

// The pixels under a small mask. Each row starts with the leftmost pixel under the mask of the
// first result. The stride is the distance between neighbouring pixels, in elements.
template <typename T>
struct SmallWindow {
  const T* rows[5];
  int64_t stride;

  template <typename Rows>
  SmallWindow(const Mask& mask, const Rows& source, int64_t first, int64_t pixelElements)
      : stride(pixelElements) {
    for (int64_t i = 0; i < mask.height; ++i) rows[i] = source.row(i) + first;
  }
};

// Computes and stores medians, one register at a time. The last register may overlap the one
// before.
template <typename T, typename MedianAt>
NUQI_INLINE void storeMedians(T* dst, int64_t elements, MedianAt medianAt) {
  constexpr int64_t count = Register<T>::count;
  for (int64_t i = 0; i < elements; i += count) {
    const int64_t begin = std::max<int64_t>(std::min(i, elements - count), 0);
    const Register<T> medians = medianAt(begin);
    if (elements < count) return medians.storeFirst(dst, elements);
    medians.store(dst + begin);
  }
}

template <Network network, typename T, int... i>
void medianOfSources(const T* const (&sources)[5], T* dst, int64_t elements,
                     std::integer_sequence<int, i...>) {
  // Copied, since the compiler must assume that stores change `sources`.
  const T* const from[] = {sources[i]...};
  storeMedians(dst, elements, [&](int64_t x) NUQI_INLINE_LAMBDA {
    return medianOf<network>(Register<T>::load(from[i] + x)...);
  });
}

// Lines of three or five pixels.
template <typename T>
void medianOfLine(const Mask& mask, const SmallWindow<T>& window, T* dst, int64_t count,
                  RowPlace place) {
  const bool isRow = mask.height == 1;
  const int size = static_cast<int>(mask.pixels());
  const LineOrder order = orderOf<T>(isRow, size, window.stride == 1, place);
  const T* sources[5];
  for (int i = 0; i < size; ++i) {
    const int from = order.places[i];
    sources[i] = isRow ? window.rows[0] + from * window.stride : window.rows[from];
  }
  const auto run = [&]<Network... networks>(auto sequence) {
    ((order.network == networks ? medianOfSources<networks>(sources, dst, count, sequence)
                                : void()),
     ...);
  };
  constexpr std::make_integer_sequence<int, 3> three;
  constexpr std::make_integer_sequence<int, 5> five;
  using enum Network;
  if constexpr (std::is_same_v<T, double>) {
    return size == 3 ? run.template operator()<Three, ThreeLowFirst>(three)
                     : run.template operator()<FiveDoubles, FiveDoublesInRow>(five);
  } else if constexpr (std::is_same_v<T, float>) {
    return size == 3 ? run.template operator()<Three, ThreeHighFirst>(three)
                     : run.template operator()<Five, FiveInRow>(five);
  } else {
    return size == 3 ? run.template operator()<Three>(three) : run.template operator()<Five>(five);
  }
}

// Integers under 3 x 3 masks, if filter/median_3x3.h can't be used. In narrow images, it is faster
// to sort each column again than to store it sorted.
template <typename T>
void medianOfIntegers3x3(const SmallWindow<T>& window, T* dst, int64_t elements) {
  // Copied, since the compiler must assume that stores of bytes change the window.
  const T* const rows[] = {window.rows[0], window.rows[1], window.rows[2]};
  const int64_t stride = window.stride;
  storeMedians(dst, elements, [&](int64_t i) NUQI_INLINE_LAMBDA {
    Register<T> columns[3][3];
    for (int x = 0; x < 3; ++x) {
      for (int y = 0; y < 3; ++y) {
        columns[x][y] = Register<T>::load(rows[y] + i + x * stride);
      }
      sortColumn(columns[x]);
    }
    return medianOfColumns(
        std::integral_constant<int, 3>{},
        [&](int rank, int column) NUQI_INLINE_LAMBDA { return columns[column][rank]; });
  });
}

// Masks of 3 x 3 and 5 x 5 pixels, piece by piece. Each column is sorted once and used for all
// results that need it.
template <int side, typename T>
void medianOfSquare(const SmallWindow<T>& window, T* dst, int64_t elements) {
  using V = Register<T>;
  constexpr int64_t count = V::count, maxElements = 1024 / sizeof(T),
                    pitch = maxElements + 2 * count;
  const int64_t stride = window.stride;
  alignas(32) T sorted[side][pitch];
  for (int64_t first = 0; first < elements; first += maxElements) {
    const int64_t piece = std::min(maxElements, elements - first);
    // Sorts at least as many columns as a full register of medians needs.
    for (int64_t i = 0; i < std::max(piece, count) + (side - 1) * stride; i += count) {
      V column[side];
      for (int k = 0; k < side; ++k) column[k] = V::load(window.rows[k] + first + i);
      sortColumn(column);
      for (int k = 0; k < side; ++k) column[k].store(sorted[k] + i);
    }
    storeMedians(dst + first, piece, [&](int64_t i) NUQI_INLINE_LAMBDA {
      return medianOfColumns(
          std::integral_constant<int, side>{}, [&](int rank, int column) NUQI_INLINE_LAMBDA {
            return V::load(sorted[rank] + i + column * stride);
          });
    });
  }
}

template <typename T>
[[gnu::noinline]] void medianUnderSmall(const Mask& mask, const SmallWindow<T>& window, T* dst,
                                        int64_t elements, RowPlace place = {}) {
  if (mask.width == 1 || mask.height == 1) {
    return medianOfLine(mask, window, dst, elements, place);
  }
  if (mask.width == 5) return medianOfSquare<5>(window, dst, elements);
  if constexpr (std::is_integral_v<T>) {
    medianOfIntegers3x3(window, dst, elements);
  } else {
    medianOfSquare<3>(window, dst, elements);
  }
}

}  // namespace nuqi::medians
