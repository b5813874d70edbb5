// Sums of products whose results are fixed to the last bit. Floats are rounded after every
// operation, so the order in which products are combined is fixed as well. It depends on the number
// of taps, and on the step along the row in which a pixel is computed.
//
// Summation orders are written as texts (core/order_text.h), one for each kind of step. A family
// of sums is a SumRule with these texts. addGroups follows them: it takes a group of taps in a
// line, adds their products to the sums of a whole tile of results, and continues with the next
// group. That way, successive additions are independent, and the coefficients stay in registers.
#pragma once

#include <algorithm>
#include <iterator>
#include <type_traits>

#include "core/convert_loop.h"
#include "core/order_text.h"
#include "core/unroll.h"

namespace nuqi {

// ---- Vectors -----------------------------------------------------------------------------------

template <typename T>
using Vector = std::conditional_t<std::is_same_v<T, float>, __m256, __m256d>;

template <typename T>
NUQI_INLINE Vector<T> repeat(const T* element) {
  const T value = loadElement(element);
  if constexpr (sizeof(T) == 4) return _mm256_set1_ps(value);
  if constexpr (sizeof(T) == 8) return _mm256_set1_pd(value);
}

// The first elements of a vector. Nothing beyond them is read.
template <typename T>
NUQI_INLINE Vector<T> loadFirst(const T* pixels, int64_t elements) {
  static constexpr int32_t masks[16] = {-1, -1, -1, -1, -1, -1, -1, -1};
  const int64_t words = elements * int64_t{sizeof(T) / 4};
  const auto* const floats = reinterpret_cast<const float*>(pixels);
  return std::bit_cast<Vector<T>>(
      words == 8 ? _mm256_loadu_ps(floats)
                 : _mm256_maskload_ps(floats, Register<int32_t>::load(masks + 8 - words).bits));
}

// The vector that starts `behind` elements after the first of two, which are 2, 4 or 8 elements
// apart.
template <int distance, int behind>
NUQI_INLINE __m256 join(__m256 first, __m256 second) {
  if constexpr (distance == 2) return _mm256_shuffle_ps(first, second, 0x99);
  if constexpr (distance == 8) return _mm256_permute2f128_ps(first, second, 0x21);
  return std::bit_cast<__m256>(_mm256_alignr_epi8(
      std::bit_cast<__m256i>(second), std::bit_cast<__m256i>(first), behind * int{sizeof(float)}));
}
template <int distance, int behind>
NUQI_INLINE __m256d join(__m256d first, __m256d second) {
  return _mm256_shuffle_pd(first, second, 0x5);
}

// ---- Products ----------------------------------------------------------------------------------

template <typename T>
NUQI_INLINE const T* movedBy(int64_t bytes, const T* pixels) {
  return reinterpret_cast<const T*>(reinterpret_cast<const char*>(pixels) + bytes);
}

// The pixels under a mask, and the mask's coefficients, line by line. A line is a row of the mask,
// or its only column. Integer pixels are converted to floats.
template <typename T, typename Pixel = T>
struct Window {
  const Pixel* pixels;
  int64_t lines, lineStep;  // bytes from one line to the next
  int64_t taps, pixelStep;  // per line; bytes from one pixel to the next
  const T* coefficients;
  int64_t direction = 1;  // -1: stored in reverse order

  NUQI_INLINE Window from(int64_t line, int64_t tap) const {
    Window moved = *this;
    moved.pixels = movedBy(line * lineStep + tap * pixelStep, pixels);
    moved.coefficients += (line * taps + tap) * direction;
    return moved;
  }
  NUQI_INLINE Vector<T> coefficient(int64_t tap) const {
    return repeat(coefficients + tap * direction);
  }
};

// The products of a group of taps, for a vector of results. The taps' pixels are `distance`
// elements apart, or in separate rows if that is 0. No other pixels are loaded.
template <typename T, int taps, bool isWhole, int distance>
struct Products {
  // Most loads cross cache lines. So vectors are only loaded for every second tap, or every 16
  // bytes, and those in between are assembled from them.
  static constexpr bool isJoined = distance > 0 && isWhole;
  static constexpr int spacing = distance == 3 ? 4 : 2 * std::max(distance, 1);
  static constexpr int last = (taps - 1) * distance;

  const T* first;
  int64_t elements;   // of the vector
  int64_t pixelStep;  // in bytes
  const Vector<T>* coefficients;
  Vector<T> loaded[last / spacing + 1];

  NUQI_INLINE Products(const T* pixels, int64_t count, int64_t step, const Vector<T>* factors)
      : first(pixels), elements(count), pixelStep(step), coefficients(factors) {
    if constexpr (isJoined) {
      unroll<last / spacing + 1>([&](auto i) NUQI_INLINE_LAMBDA {
        Vector<T> vector = loadFirst(pixels + i * spacing, elements);
        asm("" : "+x"(vector));  // otherwise, compilers load it again for each use
        loaded[i] = vector;
      });
    }
  }
  template <int tap>
  NUQI_INLINE Vector<T> pixels() const {
    constexpr int offset = tap * distance, i = offset / spacing, behind = offset % spacing;
    if constexpr (distance == 0) {
      return loadFirst(movedBy(tap * pixelStep, first), elements);
    } else if constexpr (isJoined && behind == 0) {
      return loaded[i];
    } else if constexpr (isJoined && (i + 1) * spacing <= last) {
      return join<spacing, behind>(loaded[i], loaded[i + 1]);
    } else {
      return loadFirst(first + offset, elements);
    }
  }
  template <int tap>
  NUQI_INLINE Vector<T> product() const {
    return pixels<tap>() * coefficients[tap];
  }
  template <int tap>
  NUQI_INLINE Vector<T> addProduct(Vector<T> sum) const {
    return fma(pixels<tap>(), coefficients[tap], sum);
  }
};

// ---- Rows of sums ------------------------------------------------------------------------------

// A step along a row of results: its vectors, with the number of elements and the kind of summation
// order of each. Consecutive steps of one element are computed together.
struct Step {
  int pixels;
  int vectors;
  int elements[4];
  int kinds[4];
  int following = 0;  // pixels that must follow in the row

  constexpr int offsetOf(int vector) const {
    int offset = 0;
    for (int i = 0; i < vector; ++i) offset += elements[i % vectors];
    return offset;
  }
};

// The base of all families of sums. A family defines
//
//   steps   along a row, taken one after the other, each as often as it fits
//   orders  for groups of taps, by the number of taps
struct SumRule {
  // Elements from one tap's pixel to the next, or 0 if taps are in separate rows.
  static constexpr int pixelDistance = 1;
  static constexpr int channels = 1;  // elements in what a step counts as a pixel
  // Whether rows of this width skip a step.
  static constexpr bool isSkipped(int /*step*/, int /*taps*/, int64_t /*width*/) { return false; }
};

// A tile of results. Sums are accumulated in memory that stays in the L1 cache.
template <typename T>
struct SumTile {
  Image<T> sums, results;
  Region region;
  int64_t behind;  // pixels that follow the tile in each row
};

// Adds one group of products from each of several lines to a tile's sums, or starts the sums with
// them.
template <typename Rule, int taps, int lines, bool isLater, typename T>
[[gnu::noinline]] void addLines(const Window<T>& window, const SumTile<T>& tile, Image<T> results) {
  Vector<T> coefficients[lines][taps];
  for (int i = 0; i < lines * taps; ++i) {
    coefficients[i / taps][i % taps] = window.from(i / taps, i % taps).coefficient(0);
  }
  const int64_t lineStep = window.lineStep, pixelStep = window.pixelStep;
  int64_t done = 0;  // pixels of each row
  unroll<std::size(Rule::steps)>([&](auto i) NUQI_INLINE_LAMBDA {
    constexpr const Step& step = Rule::steps[i];
    const int64_t width = tile.region.width - done;
    const int64_t missing = std::max<int64_t>(step.following - tile.behind, 0);
    if (width - missing < step.pixels || Rule::isSkipped(i, taps, width)) return;
    const int64_t begin = done * Rule::channels;
    done += (width - missing) / step.pixels * step.pixels;
    const int64_t end = done * Rule::channels;
    constexpr bool isSingle = step.pixels * Rule::channels == 1;
    const int64_t distance = isSingle ? end - begin : step.pixels * Rule::channels;
    for (int64_t y = 0; y < tile.region.height; ++y) {
      const T* const pixels = movedBy(y * lineStep, window.pixels);
      const T* const sum = tile.sums.row(y);
      T* const result = results.row(y);
      for (int64_t x = begin; x < end; x += distance) {
        unroll<step.vectors>([&](auto v) NUQI_INLINE_LAMBDA {
          constexpr int offset = step.offsetOf(v);
          constexpr bool isWhole = step.elements[v] * sizeof(T) == 32;
          const int64_t size = isSingle ? distance : step.elements[v];
          Vector<T> vector = isLater ? loadFirst(sum + x + offset, size) : Vector<T>{};
          unroll<lines>([&](auto line) NUQI_INLINE_LAMBDA {
            constexpr const Orders& orders = groupOrder<Rule, taps, (isLater || line > 0)>;
            const Products<T, taps, isWhole, Rule::pixelDistance> products(
                movedBy(line * lineStep, pixels + x + offset), size, pixelStep, coefficients[line]);
            vector = sumInOrder<orders, step.kinds[v]>(products, vector);
          });
          toRegister(vector).storeFirst(result + x + offset, size);
        });
      }
    }
  });
}

// Adds up the products of consecutive groups of taps in each line. isFirst: the first group starts
// the sums; otherwise they exist already. isLast: the last group writes the results; otherwise more
// will be added.
template <typename Rule, int taps, typename T>
void addGroups(const Window<T>& window, int64_t groups, bool isFirst, bool isLast,
               const SumTile<T>& tile) {
  constexpr bool canBegin = !groupOrder<Rule, taps, false>.isEmpty();
  constexpr bool canGoOn = !groupOrder<Rule, taps, true>.isEmpty();
  // Short lines are added together, since each pass loads and stores the sums.
  constexpr int maxLines =
      Rule::pixelDistance == 0 || !canGoOn ? 1
      : taps <= 3                          ? 3
      : taps <= 5                          ? 2
                                           : 1;
  for (int64_t line = 0, lines = 1; line < window.lines; line += lines) {
    const bool areMany =
        groups == 1 && window.lines - line >= maxLines && !(isFirst && maxLines == 2);
    lines = areMany ? maxLines : 1;
    for (int64_t i = 0; i < groups; ++i, isFirst = false) {
      const Window<T> group = window.from(line, taps * i);
      const bool isEnd = isLast && line + lines == window.lines && i == groups - 1;
      const Image<T> results = isEnd ? tile.results : tile.sums;
      if constexpr (canGoOn) {
        if (!isFirst && areMany) addLines<Rule, taps, maxLines, true>(group, tile, results);
        if (!isFirst && !areMany) addLines<Rule, taps, 1, true>(group, tile, results);
      }
      if constexpr (canBegin) {
        if (isFirst && !areMany) addLines<Rule, taps, 1, false>(group, tile, results);
        if constexpr (maxLines != 2) {
          if (isFirst && areMany) addLines<Rule, taps, maxLines, false>(group, tile, results);
        }
      }
    }
  }
}

constexpr int64_t maxTileRows = 32;

// Calls filter(x, y, tile) for the tiles of a part. The tile's results are the sums themselves.
// Tiles have at least `columns` columns if the part does, since in short rows the steps depend on
// the width. They have several rows if these fit into `elements` elements. Not inlined, so that
// callers with several filters need stack space for the sums only once.
template <typename T, typename Filter>
[[gnu::noinline]] void forEachTile(const Region& part, int64_t channels, int64_t columns,
                                   int64_t elements, Filter filter) {
  alignas(32) T sums[8192];
  for (int64_t x = 0; x < part.width;) {
    const int64_t rest = part.width - x, width = rest < 2 * columns ? rest : columns;
    const int64_t step = (width * channels + 7) / 8 * 8;
    const int64_t rows = std::clamp<int64_t>(elements / step, 1, maxTileRows);
    const Image<T> memory = {sums, step * int64_t{sizeof(T)}};
    for (int64_t y = 0; y < part.height; y += rows) {
      const Region region(width, std::min(rows, part.height - y));
      filter(x, y, SumTile<T>{memory, memory, region, rest - width});
    }
    x += width;
  }
}

// Calls filter(window, tile), with the windows of each tile and with its results in the
// destination.
template <typename T, typename Filter>
void forEachTile(const Window<T>& windows, Image<T> dst, const Region& part, int64_t channels,
                 Filter filter) {
  const int64_t columns = 4096 / channels / 8 * 8;
  forEachTile<T>(part, channels, columns, 4096, [&](int64_t x, int64_t y, SumTile<T> tile) {
    Window<T> window = windows;
    window.pixels = movedBy(y * windows.lineStep, windows.pixels) + x * channels;
    tile.results = {dst.row(y) + x * channels, dst.step};
    filter(window, tile);
  });
}

// ---- Long sums ---------------------------------------------------------------------------------

// Adds one tap after the other, from `tap` on, for a vector of results.
template <bool isFused, typename T>
NUQI_INLINE Vector<T> addTaps(const Window<T>& line, int64_t elements, Vector<T> sum,
                              int64_t tap = 0, int64_t distance = 1) {
  for (; tap < line.taps; tap += distance) {
    const Vector<T> pixels = loadFirst(movedBy(tap * line.pixelStep, line.pixels), elements);
    const Vector<T> coefficient = line.coefficient(tap);
    sum = isFused ? fma(pixels, coefficient, sum) : sum + pixels * coefficient;
  }
  return sum;
}

// Partial sums: lane i adds up every lanes-th product, starting with the i-th. Lane 0 continues the
// sum.
template <typename T, int lanes, bool isFused>
struct LaneSums {
  const Window<T>& line;
  int64_t elements;
  Vector<T> sum;

  template <int lane>
  NUQI_INLINE Vector<T> product() const {
    return addTaps<isFused>(line, elements, lane == 0 ? sum : Vector<T>{}, lane, lanes);
  }
};

// Adds taps from the start of a line, as many as fill all lanes, and removes them from the line.
// The order says how the lanes are combined.
template <const Orders& order, int lanes, bool isFused, typename T>
NUQI_INLINE Vector<T> addInLanes(Window<T>& line, int64_t elements, Vector<T> sum) {
  Window<T> filled = line;
  filled.taps -= line.taps % lanes;
  if (filled.taps == 0) return sum;
  line = line.from(0, filled.taps);
  line.taps -= filled.taps;
  return sumInOrder<order, 0>(LaneSums<T, lanes, isFused>{filled, elements, sum}, sum);
}

}  // namespace nuqi
