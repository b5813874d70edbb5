// Sums in fixed orders under masks of mostly zeros, such as slanted lines and crosses.
//
// A product with 0 leaves a sum as it is, so the orders are followed without these products. There
// are two exceptions: a 0 makes a NaN of infinities and NaNs, and it can make 0 of a sum of -0.
// Strips of rows that have one of them are filtered with all products.
#pragma once

#include <algorithm>
#include <iterator>
#include <utility>

#include "core/finite.h"
#include "core/float_environment.h"
#include "filter/general_filter_orders.h"

namespace nuqi {

// The orders without zeros, as lists of operations that are followed for several registers of
// results at a time. addGroups writes them down when it is given this in place of a tile.
template <typename T>
class SparseSum {
 public:
  // Whether that is faster than all products. Where sums are rounded downwards, or denormal ones
  // are taken for 0, zeros change more of them.
  static bool isFor(const Window<T>& window, const Region& part, int64_t channels) {
    const int64_t width = part.width * channels;
    if (width < atOnce * elements || width * part.height < leastResults) return false;
    const int64_t taps = window.lines * window.taps;
    const T* const first = window.coefficients - (window.direction < 0 ? taps - 1 : 0);
    const int64_t products = taps - std::count(first, first + taps, T());
    const uint32_t mode = ownGetMxcsr();
    return products > 0 && products <= std::min<int64_t>(taps / 3, mostProducts) &&
           (mode & mxcsr::rounding) != mxcsr::roundDown &&
           (mode & (mxcsr::denormalsAreZero | mxcsr::flushToZero)) != mxcsr::denormalsAreZero;
  }

  explicit SparseSum(const Window<T>& window) : first_(window.pixels) {}

  template <typename Rule, const Orders& orders>
  void add(const Window<T>& group) {
    steps_ = Rule::steps, stepCount_ = std::size(Rule::steps), channels_ = Rule::channels;
    constexpr auto kinds = std::count(std::begin(orders.text), std::end(orders.text), ' ') + 1;
    unroll<kinds>([&](auto kind) {
      constexpr const Operations& order = operationsOf<orders, kind>;
      static_assert(kind < mostKinds && sumsAtOnce(order, order.count - 1) <= mostPending);
      append(order, order.count - 1, group, lists_[kind].count > 0, lists_[kind]);
    });
  }

  // Filters some rows. False where -0 is among the results.
  bool filter(const Window<T>& window, Image<T> dst, const Region& region) const {
    int64_t begins[5] = {};  // of the steps in each row
    for (int i = 0; i < stepCount_; ++i) {
      const int64_t width = region.width - begins[i] - steps_[i].following;
      begins[i + 1] = begins[i] + std::max<int64_t>(width, 0) / steps_[i].pixels * steps_[i].pixels;
    }
    __m256i negativeZeros = {};
    // Steps shorter than a register also write before their place, so the last ones come first.
    for (int i = stepCount_ - 1; i >= 0; --i) {
      const Step& step = steps_[i];
      const int64_t distance = step.pixels * channels_ * int64_t{sizeof(T)};
      const int64_t count = (begins[i + 1] - begins[i]) / step.pixels;
      for (int vector = step.vectors - 1; vector >= 0; --vector) {
        const int64_t x = begins[i] * channels_ + step.offsetOf(vector + 1) - elements;
        for (int64_t y = 0; y < region.height; ++y) {
          lists_[step.kinds[vector]].follow(
              {movedBy(y * window.lineStep, window.pixels) + x, distance},
              {dst.row(y) + x, distance}, count, negativeZeros);
        }
      }
    }
    return _mm256_testz_si256(negativeZeros, negativeZeros) != 0;
  }

 private:
  static constexpr int64_t elements = 32 / sizeof(T);
  static constexpr int64_t leastResults = 4096;  // or writing down takes longer than it saves
  static constexpr int atOnce = 8, mostProducts = 128, mostPending = 8;
  static constexpr int mostKinds = sizeof(T) == 4 ? 6 : 4;

  enum class Action {
    Begin,  // a new sum with a product
    Fuse,   // adds a product to the newest sum, rounded once
    Add,    // the same, rounded twice
    Join    // makes one of the newest two sums
  };
  struct Operation {
    Action action;
    T coefficient;
    int64_t place;  // of the pixel, in bytes from the first one under the mask
  };
  struct List {
    int count = 0;
    Operation all[2 * mostProducts];

    // Computes registers of results that lie a step apart.
    void follow(Image<const T> pixels, Image<T> results, int64_t registers,
                __m256i& negativeZeros) const {
      if (registers >= atOnce) {
        forEachBlock<atOnce>(0, registers, [&](int64_t i) {
          follow<atOnce>({pixels.row(i), pixels.step}, {results.row(i), results.step},
                         negativeZeros);
        });
      } else {
        for (int64_t i = 0; i < registers; ++i) {
          follow<1>({pixels.row(i), 0}, {results.row(i), 0}, negativeZeros);
        }
      }
    }

    template <int registers>
    [[gnu::noinline]] void follow(Image<const T> pixels, Image<T> results,
                                  __m256i& negativeZeros) const {
      Vector<T> sums[registers] = {}, pending[mostPending][registers];
      int pendingCount = 0;
      for (const Operation* operation = all; operation < all + count; ++operation) {
        const Vector<T> coefficient = repeat(&operation->coefficient);
        const T* const first = movedBy(operation->place, pixels.pixels);
        const auto forAll = [&](auto function) NUQI_INLINE_LAMBDA {
          unroll<registers>([&](auto i) NUQI_INLINE_LAMBDA {
            sums[i] = function(sums[i], loadFirst(movedBy(i * pixels.step, first), elements));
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
        toRegister(sums[i]).store(results.row(i));
        signs |= std::bit_cast<__m256i>(sums[i] == Vector<T>{}) & std::bit_cast<__m256i>(sums[i]);
      });
      negativeZeros |= signs;
    }
  };

  // Both sides of an addition. The sum so far is the newest, so the side that it is on comes first.
  static constexpr std::pair<int, int> sidesOf(const Operations& order, int value) {
    const auto [symbol, left, right] = order.all[value];
    const bool isRight = std::any_of(order.all + left + 1, order.all + value,
                                     [](const auto& operation) { return operation.symbol == 's'; });
    return isRight ? std::pair<int, int>(right, left) : std::pair<int, int>(left, right);
  }
  // How many sums there are at once on the way to a value, at most.
  static constexpr int sumsAtOnce(const Operations& order, int value) {
    const auto [symbol, left, right] = order.all[value];
    if (symbol == '*') return sumsAtOnce(order, left);
    if (symbol != '+') return 1;
    const auto [first, second] = sidesOf(order, value);
    return std::max(sumsAtOnce(order, first), 1 + sumsAtOnce(order, second));
  }

  // Appends what leads to a value of an order. False where it consists of zeros.
  bool append(const Operations& order, int value, const Window<T>& group, bool hasSum,
              List& list) const {
    const auto [symbol, left, right] = order.all[value];
    const auto addProduct = [&](int tap, bool isFused) {
      const Window<T> at = group.from(0, tap);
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

  const T* first_;
  const Step* steps_ = nullptr;
  int64_t stepCount_ = 0, channels_ = 1;
  List lists_[mostKinds];
};

template <typename Rule, int taps, typename T>
void addGroups(const Window<T>& window, int64_t groups, bool isFirst, bool /*isLast*/,
               SparseSum<T>& sum) {
  for (int64_t line = 0; line < window.lines; ++line) {
    for (int64_t i = 0; i < groups; ++i, isFirst = false) {
      const Window<T> group = window.from(line, taps * i);
      if constexpr (!groupOrder<Rule, taps, false>.isEmpty()) {
        if (isFirst) sum.template add<Rule, groupOrder<Rule, taps, false>>(group);
      }
      if constexpr (!groupOrder<Rule, taps, true>.isEmpty()) {
        if (!isFirst) sum.template add<Rule, groupOrder<Rule, taps, true>>(group);
      }
    }
  }
}

// Filters a part without zeros as far as that works. Not inlined, so that others take less time.
template <typename T, typename Filter>
[[gnu::noinline]] void filterSparsely(const Window<T>& windows, Image<T> dst, const Region& part,
                                      int64_t channels, Filter filter) {
  SparseSum<T> sum(windows);
  filter(windows, sum);
  // Steps alone don't tell: the source's rows may lie one pixel apart.
  const bool isColumn = windows.lines == 1 && windows.pixelStep == windows.lineStep;
  const int64_t across = isColumn ? 0 : windows.taps - 1;
  const int64_t below = (isColumn ? windows.taps : windows.lines) - 1;
  constexpr int64_t most = 32;
  // Rows up to a certain one are known to be finite.
  for (int64_t y = 0, finite = 0; y < part.height; y += most) {
    const Region strip(part.width, std::min(part.height - y, most));
    const int64_t first = std::max(y, finite), end = y + strip.height + below;
    const Image<const T> rows = {movedBy(first * windows.lineStep, windows.pixels),
                                 windows.lineStep};
    finite = areFinite(rows, {(part.width + across) * channels, end - first}) ? end : 0;
    Window<T> window = windows;
    window.pixels = movedBy(y * windows.lineStep, windows.pixels);
    const Image<T> results = {dst.row(y), dst.step};
    if (finite == 0 || !sum.filter(window, results, strip)) {
      forEachTile(window, results, strip, channels, filter);
    }
  }
}

// Calls filter(window, tile) for the tiles of a part, whose results are the sums, or only once with
// a SparseSum in place of a tile.
template <typename T, typename Filter>
void filterTiles(const Window<T>& windows, Image<T> dst, const Region& part, int64_t channels,
                 Filter filter) {
  if (SparseSum<T>::isFor(windows, part, channels)) {
    return filterSparsely(windows, dst, part, channels, filter);
  }
  forEachTile(windows, dst, part, channels, filter);
}

// Lines are taken in groups of 8 taps, all lines of the mask first, and then the taps that remain
// of each.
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
