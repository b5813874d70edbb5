// Exact sums of integers, of their squares and of their products.
#pragma once

#include <functional>
#include <limits>

#include "stats/fold.h"

namespace nuqi {

// Adds up unsigned integers of 8 and 16 bits without widening them. Two neighbours share two lanes
// that are twice as wide: one adds up both as a single integer, the other the upper element alone.
// The first sum minus the second one, shifted to its place in the pair, is that of the lower
// element.
template <typename T>
class ElementSums {
 public:
  // How many blocks can be added before the lanes overflow.
  static constexpr int64_t maxBlocks = (int64_t{1} << (8 * sizeof(T))) + 1;

  template <int place>
  NUQI_INLINE void add(Register<T> elements) {
    const Register<Pair> pairs = elements.template as<Pair>();
    pairs_[place] = pairs_[place] + pairs;
    seconds_[place] = seconds_[place] + second(pairs);
  }

  // The sum for each position in a block. Blocks are whole pixels.
  std::array<uint64_t, blockBytes / sizeof(T)> byPlace() const {
    constexpr int count = blockBytes / sizeof(Pair);
    Pair pairs[count], seconds[count];
    std::memcpy(pairs, pairs_, blockBytes);
    std::memcpy(seconds, seconds_, blockBytes);
    std::array<uint64_t, 2 * count> sums;
    for (int i = 0; i < count; ++i) {
      sums[2 * i] = static_cast<Pair>(pairs[i] - (seconds[i] << (8 * sizeof(T))));
      sums[2 * i + 1] = seconds[i];
    }
    return sums;
  }

 private:
  using Pair = std::conditional_t<sizeof(T) == 1, uint16_t, uint32_t>;

  static NUQI_INLINE Register<Pair> second(Register<Pair> pairs) {
    return {sizeof(T) == 1 ? _mm256_srli_epi16(pairs.bits, 8) : _mm256_srli_epi32(pairs.bits, 16)};
  }

  Register<Pair> pairs_[blockRegisters] = {}, seconds_[blockRegisters] = {};
};

// Signed neighbours have separate lanes. Negative sums are returned in two's complement, so adding
// them up as unsigned integers is right.
template <>
class ElementSums<int16_t> {
 public:
  static constexpr int64_t maxBlocks = int64_t{1} << 16;

  template <int place>
  NUQI_INLINE void add(Register<int16_t> elements) {
    const __m256i firsts = _mm256_madd_epi16(elements.bits, _mm256_set1_epi32(1));
    sums_[0][place] = _mm256_add_epi32(sums_[0][place], firsts);
    sums_[1][place] = _mm256_add_epi32(sums_[1][place], _mm256_srai_epi32(elements.bits, 16));
  }

  auto byPlace() const {
    int32_t lanes[2][blockBytes / 4];
    std::memcpy(lanes, sums_, sizeof lanes);
    std::array<uint64_t, blockBytes / 2> sums;
    for (size_t i = 0; i < sums.size(); ++i) sums[i] = static_cast<int64_t>(lanes[i % 2][i / 2]);
    return sums;
  }

 private:
  __m256i sums_[2][blockRegisters] = {};
};

// Two elements to multiply. A single one stands for its square.
template <typename T>
struct Factors {
  using Element = T;
  Register<T> first, second;

  NUQI_INLINE Factors(Register<T> a, Register<T> b) : first(a), second(b) {}
  NUQI_INLINE Factors(Register<T> a) : Factors(a, a) {}
  friend NUQI_INLINE Factors operator&(Factors factors, Register<T> mask) {
    return {factors.first & mask, factors.second};
  }
};

// Adds up products of 16-bit elements, their lower and upper halves separately.
template <typename T>
class WordProducts {
 public:
  static constexpr int64_t maxBlocks = ElementSums<T>::maxBlocks;

  template <int place>
  NUQI_INLINE void add(Factors<T> factors) {
    const __m256i a = factors.first.bits, b = factors.second.bits;
    lower_.template add<place>({_mm256_mullo_epi16(a, b)});
    upper_.template add<place>(
        {std::is_signed_v<T> ? _mm256_mulhi_epi16(a, b) : _mm256_mulhi_epu16(a, b)});
  }

  auto byPlace() const {
    auto sums = lower_.byPlace();
    const auto upper = upper_.byPlace();
    for (size_t i = 0; i < sums.size(); ++i) sums[i] += upper[i] << 16;
    return sums;
  }

 private:
  ElementSums<uint16_t> lower_;
  ElementSums<T> upper_;
};

// Adds up products of bytes. Multiply-add instructions add two products at a time, those of bytes 0
// and 2 and of bytes 1 and 3, which is right where both belong to the same channel. With four
// channels they do after inPairs has brought the same channels of two pixels together.
template <Layout layout>
class ByteProducts {
 public:
  static constexpr int64_t maxBlocks = 33025;  // of two products up to 255 * 255, in 32 bits

  template <int place>
  NUQI_INLINE void add(Factors<uint8_t> factors) {
    const __m256i a = inPairs(factors.first.bits), b = inPairs(factors.second.bits);
    const __m256i even = _mm256_set1_epi16(0xFF);
    const __m256i firsts = _mm256_madd_epi16(_mm256_and_si256(a, even), _mm256_and_si256(b, even));
    const __m256i seconds = _mm256_madd_epi16(_mm256_srli_epi16(a, 8), _mm256_srli_epi16(b, 8));
    sums_[0][place] = _mm256_add_epi32(sums_[0][place], firsts);
    sums_[1][place] = _mm256_add_epi32(sums_[1][place], seconds);
  }

  auto byPlace() const {
    uint32_t lanes[2][blockBytes / 4];
    std::memcpy(lanes, sums_, sizeof lanes);
    std::array<uint64_t, blockBytes / 2> sums;
    for (size_t i = 0; i < sums.size(); ++i) sums[i] = lanes[i % 2][i / 2];
    return sums;
  }

 private:
  static NUQI_INLINE __m256i inPairs(__m256i bytes) {
    if (layout != Layout::C4) return bytes;
    return _mm256_shuffle_epi8(
        bytes, _mm256_setr_epi8(0, 1, 4, 5, 2, 3, 6, 7, 8, 9, 12, 13, 10, 11, 14, 15,  //
                                0, 1, 4, 5, 2, 3, 6, 7, 8, 9, 12, 13, 10, 11, 14, 15));
  }

  __m256i sums_[2][blockRegisters] = {};
};

// With three channels, products that are two bytes apart never belong to the same channel.
template <>
class ByteProducts<Layout::C3> {
 public:
  static constexpr int64_t maxBlocks = ElementSums<uint16_t>::maxBlocks;

  template <int place>
  NUQI_INLINE void add(Factors<uint8_t> factors) {
    const __m256i a = factors.first.bits, b = factors.second.bits;
    const __m256i even = _mm256_set1_epi16(0xFF);
    firsts_.template add<place>(
        {_mm256_mullo_epi16(_mm256_and_si256(a, even), _mm256_and_si256(b, even))});
    seconds_.template add<place>(
        {_mm256_mullo_epi16(_mm256_srli_epi16(a, 8), _mm256_srli_epi16(b, 8))});
  }

  auto byPlace() const {
    const auto firsts = firsts_.byPlace(), seconds = seconds_.byPlace();
    std::array<uint64_t, blockBytes> sums;
    for (size_t i = 0; i < sums.size(); ++i) sums[i] = (i % 2 == 0 ? firsts : seconds)[i / 2];
    return sums;
  }

 private:
  ElementSums<uint16_t> firsts_, seconds_;
};

// The accumulators for each type and layout. Most don't depend on the layout, so that all layouts
// share one loop.
template <typename T, Layout>
using PlainSums = ElementSums<T>;
template <typename T, Layout layout>
using ProductSums = std::conditional_t<sizeof(T) == 1, ByteProducts<layout>, WordProducts<T>>;

// Adds the sums of each channel to its total. Not inlined, so that all quantities share the code.
template <Layout layout, typename Sums>
[[gnu::noinline]] void addSums(const Sums& sums, std::array<uint64_t, elementsOf(layout)>& totals) {
  auto byPlace = sums.byPlace();
  foldLanes<elementsOf(layout)>(byPlace, std::plus<uint64_t>());
  for (size_t c = 0; c < totals.size(); ++c) totals[c] += byPlace[c];
}

// Lanes for foldRow: an accumulator for each quantity that Quantities::terms returns.
template <typename Quantities, typename T, typename Sums, int quantities>
struct SumLanes {
  std::array<Sums, quantities> sums;

  template <int place, typename... Elements>
  NUQI_INLINE void add(Register<char> areNew, Elements... elements) {
    const auto terms = Quantities::terms(elements...);
    unroll<quantities>([&](auto q) NUQI_INLINE_LAMBDA {
      sums[q].template add<place>(terms[q] & areNew.template as<T>());
    });
  }
};

// The exact sum of each quantity in each channel of a region. It must fit into 63 bits; negative
// sums are in two's complement.
template <typename Quantities, template <typename, Layout> typename Sums, Layout layout,
          typename... T>
auto sumExactly(const Region& region, const Image<const T>&... images) {
  using Term = TermOf<Quantities, T...>;
  constexpr int quantities = std::tuple_size_v<TermsOf<Quantities, T...>>;
  std::array<std::array<uint64_t, elementsOf(layout)>, quantities> totals{};
  SumLanes<Quantities, Term, Sums<Term, layout>, quantities> lanes{};
  const auto flush = [&] {
    for (int q = 0; q < quantities; ++q) addSums<layout>(lanes.sums[q], totals[q]);
    lanes = {};
  };
  foldRegion<layout>(lanes, Sums<Term, layout>::maxBlocks, flush, region, images...);
  return totals;
}

// The same for regions of any size, as doubles.
template <typename Quantities, template <typename, Layout> typename Sums, Layout layout,
          typename... T>
auto sumIntegers(const Region& region, const Image<const T>&... images) {
  constexpr int quantities = std::tuple_size_v<TermsOf<Quantities, T...>>;
  // Squares of so many 16-bit elements fit into a total.
  constexpr int64_t maxPixels = std::numeric_limits<int64_t>::max() / (int64_t{65535} * 65535);

  std::array<std::array<double, elementsOf(layout)>, quantities> results{};
  const int64_t bandHeight = maxPixels / region.width;
  for (int64_t top = 0; top < region.height; top += bandHeight) {
    const Region band(region.width, std::min(bandHeight, region.height - top));
    const auto totals =
        sumExactly<Quantities, Sums, layout>(band, Image<const T>{images.row(top), images.step}...);
    for (int q = 0; q < quantities; ++q) {
      for (size_t c = 0; c < totals[q].size(); ++c) {
        results[q][c] += static_cast<double>(static_cast<int64_t>(totals[q][c]));
      }
    }
  }
  return results;
}

}  // namespace nuqi
