// The smallest or largest value of each channel of a region, and the row where it is found.
//
// The lanes start with the best values so far, so a row holds a better one exactly if it changes a
// lane. Only then are the lanes folded. Short rows of integers are compared a few at a time.
#pragma once

#include <limits>

#include "stats/fold.h"

namespace nuqi {

enum class Extreme {
  Smallest,
  Largest
};

// The held value, unless the other one is better. A NaN neither replaces a value nor is replaced.
template <Extreme extreme, typename T>
NUQI_INLINE T better(T held, T value) {
  return (extreme == Extreme::Smallest ? value < held : value > held) ? value : held;
}
template <Extreme extreme, typename T>
NUQI_INLINE Register<T> better(Register<T> held, Register<T> value) {
  constexpr bool isSmallest = extreme == Extreme::Smallest;
  if constexpr (std::is_same_v<T, float>) {
    return toRegister(isSmallest ? _mm256_min_ps(value.floats(), held.floats())
                                 : _mm256_max_ps(value.floats(), held.floats()));
  } else {
    return isSmallest ? minimum(held, value) : maximum(held, value);
  }
}

// The end of a type's range that nothing beats, and the end that everything else beats.
template <Extreme extreme, typename T>
constexpr T best = [] {
  using Limits = std::numeric_limits<T>;
  const T last = std::is_integral_v<T> ? Limits::max() : Limits::infinity();
  const T first = std::is_integral_v<T> ? Limits::min() : -Limits::infinity();
  return extreme == Extreme::Smallest ? first : last;
}();
template <Extreme extreme, typename T>
constexpr T worst = best<extreme == Extreme::Smallest ? Extreme::Largest : Extreme::Smallest, T>;

// The extreme value of each channel, and a row from which to search for its position: the first row
// that holds it, or one a few rows above.
template <Layout layout, typename T>
struct ChannelExtremes {
  std::array<T, elementsOf(layout)> values;
  std::array<int64_t, elementsOf(layout)> rows{};

  bool areAll(T value) const {
    return std::all_of(values.begin(), values.begin() + processedChannels(layout),
                       [=](T held) { return held == value; });
  }
};

// The lanes for several extremes: one for each quantity, or all for the only quantity.
template <typename Quantities, typename T, Extreme... extremes>
struct ExtremeLanes {
  static constexpr int count = sizeof...(extremes);
  static constexpr Extreme kinds[] = {extremes...};

  Register<T> values[count][blockRegisters];

  template <int place, typename... Elements>
  NUQI_INLINE void add(Register<char> areNew, Elements... elements) {
    const auto terms = Quantities::terms(elements...);
    unroll<count>([&](auto i) NUQI_INLINE_LAMBDA {
      const Register<T> held = values[i][place];
      values[i][place] = select(held, better<kinds[i]>(held, terms[i % terms.size()]), areNew.bits);
    });
  }

  // Whether any lane has reached the end of its range since it was in the earlier state.
  bool hasReachedEnd(const ExtremeLanes& earlier) const {
    auto ends = Register<T>::zero();
    unroll<count>([&](auto i) NUQI_INLINE_LAMBDA {
      const auto end = Register<T>::repeat(best<kinds[i], T>);
      for (int place = 0; place < blockRegisters; ++place) {
        ends = ends | (areEqual(values[i][place], end) ^ areEqual(earlier.values[i][place], end));
      }
    });
    return !_mm256_testz_si256(ends.bits, ends.bits);
  }

  bool operator==(const ExtremeLanes& other) const {
    auto differences = Register<T>::zero();
    for (int i = 0; i < count; ++i) {
      for (int place = 0; place < blockRegisters; ++place) {
        differences = differences | (values[i][place] ^ other.values[i][place]);
      }
    }
    return _mm256_testz_si256(differences.bits, differences.bits);
  }
};

// Replaces the given values by better ones of a region. Returns early, after a row that leaves no
// better value to find. If it searches for the smallest and the largest float together, it already
// returns when both are the outermost finite values, and misses infinities in the rows below.
template <typename Quantities, Extreme... extremes, Layout layout, typename Term, typename... T>
void findExtremes(std::array<ChannelExtremes<layout, Term>, sizeof...(extremes)>& found,
                  const Region& region, const Image<const T>&... images) {
  using Lanes = ExtremeLanes<Quantities, Term, extremes...>;
  Lanes lanes, initial;
  const auto fillLanes = [&] {
    unroll<Lanes::count>([&](auto i) {
      // Alpha starts with a value that nothing beats.
      const auto pattern =
          Pattern<Term>::template of<layout>(found[i].values.data(), best<Lanes::kinds[i], Term>);
      for (int place = 0; place < blockRegisters; ++place) {
        lanes.values[i][place] = Register<Term>::load(pattern.at(32 * place));
      }
    });
    initial = lanes;
  };
  // Folds the lanes after a row, and returns whether the search is over.
  const auto update = [&](int64_t y) {
    bool isDone = true;
    unroll<Lanes::count>([&](auto i) {
      constexpr Extreme extreme = Lanes::kinds[i];
      std::array<Term, blockBytes / sizeof(Term)> row;
      std::memcpy(row.data(), lanes.values[i], blockBytes);
      foldLanes<elementsOf(layout)>(row, [](Term a, Term b) { return better<extreme>(a, b); });
      for (int c = 0; c < processedChannels(layout); ++c) {
        if (row[c] == found[i].values[c]) continue;
        found[i].values[c] = row[c];
        found[i].rows[c] = y;
      }
      constexpr Term end = std::is_integral_v<Term> || Lanes::count == 1 ? best<extreme, Term>
                           : extreme == Extreme::Smallest ? std::numeric_limits<Term>::lowest()
                                                          : std::numeric_limits<Term>::max();
      isDone &= found[i].areAll(end);
    });
    return isDone;
  };

  const int64_t rowBytes = region.width * elementsOf(layout) * static_cast<int64_t>(sizeof(Term));
  fillLanes();
  int64_t first = 0;  // the first row since the lanes were last folded
  for (int64_t y = 0; y < region.height; ++y) {
    foldRow<layout == Layout::AC4>(lanes, rowBytes, images.row(y)...);
    if (lanes != initial) {
      const bool isLast = y + 1 == region.height;
      if constexpr (std::is_integral_v<Term>) {
        if (!isLast && (y + 1 - first) * rowBytes < 256 && !lanes.hasReachedEnd(initial)) continue;
      }
      if (update(first) || isLast) return;
      fillLanes();
    }
    first = y + 1;
  }
}

}  // namespace nuqi
