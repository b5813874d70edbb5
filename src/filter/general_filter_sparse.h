// Sums in fixed orders under sparse masks, such as slanted lines and crosses.
//
// Products with a coefficient of 0 don't change a sum, so they are skipped. There are two
// exceptions: 0 times an infinity or a NaN is a NaN, and adding 0 can turn a sum of -0 into 0.
// Strips of rows in which either occurs are filtered with all products. For integer pixels, neither
// matters.
#pragma once

#include <algorithm>
#include <iterator>
#include <numeric>
#include <utility>

#include "core/finite.h"
#include "core/float_environment.h"
#include "filter/general_filter_orders.h"

namespace nuqi {

// The summation orders without zeros, as lists of operations that are executed for several
// registers of results at a time. addGroups records them if it gets a SparseSum instead of a tile.
template <typename T, typename Pixel = T>
class SparseSum {
 public:
  // Whether this is faster than computing all products: each one takes three times as long here. It
  // is also ruled out if the thread rounds down, or treats subnormal operands as 0 without flushing
  // results, since zeros change more sums then.
  static bool isFor(const Window<T, Pixel>& window, const Region& part, int64_t channels) {
    const int64_t width = part.width * channels, taps = window.lines * window.taps;
    if (width < leastWidth || width * part.height < leastResults || taps < leastTaps) return false;
    const T* const first = window.coefficients - (window.direction < 0 ? taps - 1 : 0);
    const int64_t products = taps - std::count(first, first + taps, T());
    const uint32_t mode = ownGetMxcsr();
    return products > 0 && products <= std::min<int64_t>(taps / 3, maxProducts) &&
           (mode & mxcsr::rounding) != mxcsr::roundDown &&
           (mode & (mxcsr::denormalsAreZero | mxcsr::flushToZero)) != mxcsr::denormalsAreZero;
  }

  explicit SparseSum(const Window<T, Pixel>& window) : first_(window.pixels) {}

  template <typename Rule, const Orders& orders>
  void add(const Window<T, Pixel>& group) {
    steps_ = Rule::steps, stepCount_ = std::size(Rule::steps), channels_ = Rule::channels;
    constexpr auto kinds = std::count(std::begin(orders.text), std::end(orders.text), ' ') + 1;
    constexpr int vectors =
        std::accumulate(std::begin(Rule::steps), std::end(Rule::steps), 0,
                        [](int sum, const Step& step) { return sum + step.vectors; });
    static_assert(vectors <= maxPasses);
    unroll<kinds>([&](auto kind) {
      constexpr const Operations& order = operationsOf<orders, kind>;
      static_assert(kind < maxKinds && sumsAtOnce(order, order.count - 1) <= maxPending);
      append(order, order.count - 1, group, lists_[kind].count > 0, lists_[kind]);
    });
  }

  // Filters a tile. Returns false if pixels are floats and any result is -0.
  bool filter(const Window<T, Pixel>& window, const SumTile<T>& tile) const {
    // Registers of results with the same summation order, `distance` elements apart.
    struct Pass {
      const List* list;
      int64_t first, distance, count;
    } passes[maxPasses];
    int passCount = 0;
    int64_t done = 0;  // pixels of each row
    for (const Step* step = steps_; step < steps_ + stepCount_; ++step) {
      const int64_t missing = std::max<int64_t>(step->following - tile.behind, 0);
      const int64_t count = (tile.region.width - done - missing) / step->pixels;
      if (count <= 0) continue;
      const int64_t begin = done * channels_, distance = step->pixels * channels_;
      done += count * step->pixels;
      if (distance == step->vectors * elements && haveSameOrder(*step)) {
        passes[passCount++] = {&lists_[step->kinds[0]], begin, elements, count * step->vectors};
        continue;
      }
      for (int i = 0; i < step->vectors; ++i) {
        const int64_t first = begin + step->offsetOf(i + 1) - elements;
        passes[passCount++] = {&lists_[step->kinds[i]], first, distance, count};
      }
    }
    for (int64_t y = 0; y < tile.region.height; ++y) {
      const Pixel* const pixels = movedBy(y * window.lineStep, window.pixels);
      T* const results = tile.results.row(y);
      __m256i signs = {};
      // The last pass runs first, because vectors shorter than a register also write to the
      // elements before them.
      for (int i = passCount - 1; i >= 0; --i) {
        const auto& [list, first, distance, count] = passes[i];
        signs |= list->execute(pixels + first, results + first, distance, count);
      }
      if (std::is_floating_point_v<Pixel> && _mm256_testz_si256(signs, signs) == 0) return false;
    }
    return true;
  }

 private:
  static constexpr int64_t elements = 32 / sizeof(T);
  // With fewer taps or narrower rows, computing all products is often faster. With fewer results,
  // recording the operations takes longer than it saves.
  static constexpr int64_t leastTaps = 10, leastWidth = 8 * elements, leastResults = 4096;
  static constexpr int maxProducts = 128, maxPending = 8, maxPasses = 8;
  static constexpr int maxKinds = sizeof(T) == 4 ? 6 : 4;

  enum class Action {
    Begin,  // starts a new sum with a product
    Fuse,   // adds a product to the newest sum, rounded once
    Add,    // the same, rounded twice
    Join    // adds the newest two sums
  };
  struct Operation {
    Action action;
    T coefficient;
    int64_t place;  // of the pixel, in bytes from the first one under the mask
    bool operator==(const Operation&) const = default;
  };
  struct List {
    int count = 0;
    Operation all[2 * maxProducts];

    // Computes registers of results that are `distance` elements apart, 8 at a time. Returns the
    // sign bits of results that are 0.
    __m256i execute(const Pixel* pixels, T* results, int64_t distance, int64_t registers) const {
      __m256i signs = {};
      int64_t i = 0;
      for (; i + 8 <= registers; i += 8) {
        signs |= execute<8>(pixels + i * distance, results + i * distance, distance);
      }
      // The remaining ones are faster in groups of 4, even if these repeat some that are already
      // done.
      for (; i < registers && registers >= 4; i += 4) {
        const int64_t first = std::min(i, registers - 4) * distance;
        signs |= execute<4>(pixels + first, results + first, distance);
      }
      for (; i < registers; ++i) {
        signs |= execute<1>(pixels + i * distance, results + i * distance, distance);
      }
      return signs;
    }

    template <int registers>
    [[gnu::noinline]] __m256i execute(const Pixel* pixels, T* results, int64_t distance) const {
      Vector<T> sums[registers] = {}, pending[maxPending][registers];
      int pendingCount = 0;
      for (const Operation* operation = all; operation < all + count; ++operation) {
        const Vector<T> coefficient = repeat(&operation->coefficient);
        const Pixel* const first = movedBy(operation->place, pixels);
        const auto forAll = [&](auto function) NUQI_INLINE_LAMBDA {
          unroll<registers>([&](auto i) NUQI_INLINE_LAMBDA {
            const __m256i pixel = lanes::load<T>(first + i * distance).bits;
            sums[i] = function(sums[i], std::bit_cast<Vector<T>>(pixel));
          });
        };
        switch (operation->action) {
          case Action::Begin:
            std::copy_n(sums, registers, pending[pendingCount++]);
            forAll([&](auto, auto pixel) NUQI_INLINE_LAMBDA { return pixel * coefficient; });
            break;
          case Action::Fuse:
            forAll([&](auto sum, auto pixel)
                       NUQI_INLINE_LAMBDA { return fma(pixel, coefficient, sum); });
            break;
          case Action::Add:
            forAll([&](auto sum, auto pixel)
                       NUQI_INLINE_LAMBDA { return sum + pixel * coefficient; });
            break;
          case Action::Join:
            --pendingCount;
            for (int i = 0; i < registers; ++i) sums[i] = pending[pendingCount][i] + sums[i];
            break;
        }
      }
      __m256i signs = {};
      unroll<registers>([&](auto i) NUQI_INLINE_LAMBDA {
        toRegister(sums[i]).store(results + i * distance);
        signs |= std::bit_cast<__m256i>(sums[i] == Vector<T>{}) & std::bit_cast<__m256i>(sums[i]);
      });
      return signs;
    }
  };

  // Whether all vectors of a step have the same summation order. Without zeros, they often do.
  bool haveSameOrder(const Step& step) const {
    const List& first = lists_[step.kinds[0]];
    return std::all_of(step.kinds + 1, step.kinds + step.vectors, [&](int kind) {
      const List& list = lists_[kind];
      return std::equal(list.all, list.all + list.count, first.all, first.all + first.count);
    });
  }

  // The operands of an addition. The one that contains the previous sum comes first, since that is
  // the newest sum.
  static constexpr std::pair<int, int> sidesOf(const Operations& order, int value) {
    const auto [symbol, left, right] = order.all[value];
    const bool isRight = std::any_of(order.all + left + 1, order.all + value,
                                     [](const auto& operation) { return operation.symbol == 's'; });
    return isRight ? std::pair<int, int>(right, left) : std::pair<int, int>(left, right);
  }
  // The largest number of sums that exist at once while a value is computed.
  static constexpr int sumsAtOnce(const Operations& order, int value) {
    const auto [symbol, left, right] = order.all[value];
    if (symbol == '*') return sumsAtOnce(order, left);
    if (symbol != '+') return 1;
    const auto [first, second] = sidesOf(order, value);
    return std::max(sumsAtOnce(order, first), 1 + sumsAtOnce(order, second));
  }

  // Appends the operations that compute a value. Returns false if it consists of zeros.
  bool append(const Operations& order, int value, const Window<T, Pixel>& group, bool hasSum,
              List& list) const {
    const auto [symbol, left, right] = order.all[value];
    const auto addProduct = [&](int tap, bool isFused) {
      const Window<T, Pixel> at = group.from(0, tap);
      const T coefficient = *at.coefficients;
      if (coefficient == 0) return isFused;
      const int64_t place =
          reinterpret_cast<const char*>(at.pixels) - reinterpret_cast<const char*>(first_);
      list.all[list.count++] = {isFused ? Action::Fuse : Action::Begin, coefficient, place};
      return true;
    };
    if (symbol == 's') return hasSum;
    if (symbol == '#') return addProduct(left, false);
    if (symbol == '*') return addProduct(right, append(order, left, group, hasSum, list));
    if (symbol != '+') return false;
    const auto [first, second] = sidesOf(order, value);
    const bool hasFirst = append(order, first, group, hasSum, list);
    const int count = list.count;
    const bool hasSecond = append(order, second, group, hasSum, list);
    if (!hasFirst || !hasSecond) return hasFirst || hasSecond;
    if (list.count == count + 1) {
      list.all[count].action = Action::Add;
    } else {
      list.all[list.count++] = {Action::Join, 0, 0};
    }
    return true;
  }

  const Pixel* first_;
  const Step* steps_ = nullptr;
  int64_t stepCount_ = 0, channels_ = 1;
  List lists_[maxKinds];
};

template <typename Rule, int taps, typename T, typename Pixel>
void addGroups(const Window<T, Pixel>& window, int64_t groups, bool isFirst, bool /*isLast*/,
               SparseSum<T, Pixel>& sum) {
  for (int64_t line = 0; line < window.lines; ++line) {
    for (int64_t i = 0; i < groups; ++i, isFirst = false) {
      const Window<T, Pixel> group = window.from(line, taps * i);
      if constexpr (!groupOrder<Rule, taps, false>.isEmpty()) {
        if (isFirst) sum.template add<Rule, groupOrder<Rule, taps, false>>(group);
      }
      if constexpr (!groupOrder<Rule, taps, true>.isEmpty()) {
        if (!isFirst) sum.template add<Rule, groupOrder<Rule, taps, true>>(group);
      }
    }
  }
}

// Filters a part without zeros, except for strips that need them. Not inlined, which makes other
// filters faster.
template <typename T, typename Filter>
[[gnu::noinline]] void filterSparsely(const Window<T>& windows, Image<T> dst, const Region& part,
                                      int64_t channels, Filter filter) {
  SparseSum<T> sum(windows);
  filter(windows, sum);
  // Comparing the steps isn't enough: the source's rows may be one pixel apart.
  const bool isColumn = windows.lines == 1 && windows.pixelStep == windows.lineStep;
  const int64_t across = isColumn ? 0 : windows.taps - 1;
  const int64_t below = (isColumn ? windows.taps : windows.lines) - 1;
  int64_t finite = 0;  // rows before this one are known to be finite, as far as they matter
  for (int64_t y = 0; y < part.height; y += maxTileRows) {
    const SumTile<T> strip = {
        {}, {dst.row(y), dst.step}, {part.width, std::min(part.height - y, maxTileRows)}, 0};
    Window<T> window = windows;
    window.pixels = movedBy(y * windows.lineStep, windows.pixels);
    const int64_t end = y + strip.region.height + below;
    const auto isFinite = [&](int64_t row) {
      const T* const pixels = movedBy(row * windows.lineStep, windows.pixels);
      return areFinite(Image<const T>{pixels, 0}, {(part.width + across) * channels, 1});
    };
    finite = std::max(finite, y);
    while (finite < end && isFinite(finite)) ++finite;
    if (finite < end || !sum.filter(window, strip)) {
      forEachTile(window, strip.results, strip.region, channels, filter);
    }
  }
}

// Calls filter(window, tile) for the tiles of a part, or only once, with a SparseSum instead of a
// tile. Results are the sums themselves.
template <typename T, typename Filter>
void filterTiles(const Window<T>& windows, Image<T> dst, const Region& part, int64_t channels,
                 Filter filter) {
  if (SparseSum<T>::isFor(windows, part, channels)) {
    return filterSparsely(windows, dst, part, channels, filter);
  }
  forEachTile(windows, dst, part, channels, filter);
}

// Adds groups of 8 taps first, for all lines of the mask, and then the remaining taps of each line.
template <typename Rule, typename T>
void filterInGroups(const Window<T>& windows, Image<T> dst, const Region& part, int64_t channels) {
  const int64_t groups = windows.taps / 8, rest = windows.taps % 8;
  filterTiles(windows, dst, part, channels, [=](const auto& window, auto& tile) {
    if (groups > 0) addGroups<Rule, 8>(window, groups, true, rest == 0, tile);
    unroll<8>([&](auto taps) {
      if constexpr (taps > 0) {
        if (taps == rest) {
          addGroups<Rule, taps>(window.from(0, groups * 8), 1, groups == 0, true, tile);
        }
      }
    });
  });
}

}  // namespace nuqi
