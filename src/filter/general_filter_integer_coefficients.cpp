// The general filter for 8u and 16s images with integer coefficients.
//
// Sums are integers, so the summation order doesn't matter. What matters is how they are divided,
// which depends on the layout, on the mask's shape and on the part's width. Most divisions are
// fast: they multiply by the reciprocal in single precision, in a rounding mode that is set for
// them, or in the thread's own. The accurate ones correct this with the remainder, and for some
// small shapes the division is exact.
#include <algorithm>
#include <array>
#include <limits>

#include "core/convert_loop.h"
#include "core/float_environment.h"
#include "data/transpose.h"
#include "filter/general_filter.h"
#include "filter/general_filter_sums.h"

namespace nuqi {
namespace {

// ---- Quotients ---------------------------------------------------------------------------------

using Sums = Register<int32_t>;

NUQI_INLINE Sums round(__m256 value) {
  return {_mm256_cvtps_epi32(value)};
}
NUQI_INLINE Sums truncateToIntegers(__m256 value) {
  return {_mm256_cvttps_epi32(value)};
}

bool isPowerOfTwo(int32_t divisor) {
  return divisor > 0 && (divisor & (divisor - 1)) == 0;
}

// Divides by a power of two. The quotient is rounded down, and raised by 1 if the remainder exceeds
// a limit. To round half to even, the limit is half the divisor, and the remainder of odd quotients
// is raised by 1.
template <typename Sum>
struct Shift {
  using Signed = std::make_signed_t<Sum>;
  __m128i count;
  Register<Sum> remainder, odd;
  Register<Signed> limit;

  Shift(int32_t divisor, NuqRoundMode mode) {
    const bool isEven = mode == nuqRoundNearestEven;
    const int32_t half = std::max(divisor / 2, 1);
    count = _mm_cvtsi32_si128(__builtin_ctz(static_cast<uint32_t>(divisor)));
    remainder = Register<Sum>::repeat(static_cast<Sum>(divisor - 1));
    odd = Register<Sum>::repeat(isEven);
    limit = Register<Signed>::repeat(static_cast<Signed>(mode == nuqRoundZero ? divisor
                                                         : isEven             ? half
                                                                              : half - 1));
  }
  NUQI_INLINE Register<Sum> operator()(Register<Sum> sum) const {
    const Register<Sum> quotient = shiftRight(sum, count);
    const auto rest = ((sum & remainder) + (quotient & odd)).template as<Signed>();
    return quotient - Register<Sum>{isGreater(rest, limit)};
  }
};

// Multiplies by the reciprocal and rounds in the thread's mode. A float offset is added before
// rounding, an integer one after it.
template <typename Offset>
struct Multiply {
  __m256 reciprocal;
  Offset offset;

  NUQI_INLINE Sums operator()(__m256 sum) const {
    if constexpr (std::is_same_v<Offset, Sums>) return round(sum * reciprocal) + offset;
    if constexpr (!std::is_same_v<Offset, Sums>) return round(fma(sum, reciprocal, offset));
  }
};

// Exact quotients, whatever the thread's rounding mode: doubles are precise enough for that.
template <typename T, NuqRoundMode mode>
struct Exact {
  __m256d divisor;

  explicit Exact(const FilterSpec& spec) : divisor(_mm256_set1_pd(spec.divisor)) {}

  NUQI_INLINE __m128i ofDoubles(__m256d sum) const {
    const __m256d lowest = _mm256_set1_pd(std::numeric_limits<T>::min());
    const __m256d highest = _mm256_set1_pd(std::numeric_limits<T>::max());
    const __m256d value = _mm256_min_pd(_mm256_max_pd(sum / divisor, lowest), highest);
    if constexpr (mode == nuqRoundNearestEven) {
      return _mm256_cvttpd_epi32(_mm256_round_pd(value, _MM_FROUND_TO_NEAREST_INT));
    }
    const __m128i truncated = _mm256_cvttpd_epi32(value);
    if constexpr (mode == nuqRoundZero) return truncated;
    const __m256d fraction = value - _mm256_cvtepi32_pd(truncated);
    return _mm_add_epi32(truncated, _mm256_cvttpd_epi32(fraction + fraction));
  }
  NUQI_INLINE Sums operator()(Sums sum) const {
    const __m128i low = _mm256_castsi256_si128(sum.bits);
    const __m128i high = _mm256_extracti128_si256(sum.bits, 1);
    return {
        _mm256_set_m128i(ofDoubles(_mm256_cvtepi32_pd(high)), ofDoubles(_mm256_cvtepi32_pd(low)))};
  }
};

// The same for bytes. For divisors below 2^15, floats are precise enough: in any rounding mode, a
// quotient up to 255 only becomes an integer or a tie if it is one.
template <NuqRoundMode mode>
struct ExactByte {
  static constexpr int32_t endOfDivisors = 1 << 15;
  __m256 divisor;

  explicit ExactByte(const FilterSpec& spec)
      : divisor(_mm256_set1_ps(static_cast<float>(spec.divisor))) {}

  NUQI_INLINE Sums operator()(Sums sum) const {
    const __m256 highest = _mm256_set1_ps(255);
    const __m256 value =
        _mm256_min_ps(_mm256_max_ps(toFloats(sum) / divisor, _mm256_setzero_ps()), highest);
    if constexpr (mode == nuqRoundNearestEven) {
      return truncateToIntegers(_mm256_round_ps(value, _MM_FROUND_TO_NEAREST_INT));
    }
    const Sums truncated = truncateToIntegers(value);
    if constexpr (mode == nuqRoundZero) return truncated;
    const __m256 fraction = value - toFloats(truncated);
    return truncated + truncateToIntegers(fraction + fraction);
  }
};

// Multiplies by the reciprocal, and corrects the quotient with the remainder where that isn't
// enough. Quotients are rounded down first, instead of toward zero, if an offset can raise negative
// ones above zero (areRaised).
template <bool areRaised, typename Run>
void withAccurateDivision(const FilterSpec& spec, __m256 floatDivisor, __m256 reciprocal, Run run) {
  const auto truncate = [](__m256 value) NUQI_INLINE_LAMBDA {
    return truncateToIntegers(areRaised ? _mm256_floor_ps(value) : value);
  };
  const Sums divisor = truncateToIntegers(floatDivisor), half{_mm256_srli_epi32(divisor.bits, 1)};
  const bool isOdd = (_mm256_cvtsi256_si32(divisor.bits) & 1) != 0;
  const bool isEven = spec.roundMode == nuqRoundNearestEven;  // ties go to the even neighbour
  const auto multiple = [=](Sums quotient) NUQI_INLINE_LAMBDA {
    return Sums{_mm256_mullo_epi32(quotient.bits, divisor.bits)};
  };
  if (spec.roundMode == nuqRoundZero) {
    run([=](Sums sum) NUQI_INLINE_LAMBDA {
      const Sums quotient = truncate(toFloats(sum) * reciprocal);
      return quotient - areEqual(sum, multiple(quotient) + divisor);
    });
  } else if (!isOdd) {
    const Sums odd = Sums::repeat(isEven), limit = half - Sums::repeat(!isEven);
    run([=](Sums sum) NUQI_INLINE_LAMBDA {
      const Sums quotient = truncate(toFloats(sum) * reciprocal);
      return quotient - Sums{isGreater(sum, multiple(quotient) + limit - (quotient & odd))};
    });
  } else if (isEven) {
    run([=](__m256 sum) NUQI_INLINE_LAMBDA { return round(sum * reciprocal); });
  } else {
    run([=](__m256 sum)
            NUQI_INLINE_LAMBDA { return truncate(fma(sum, reciprocal, _mm256_set1_ps(0.5f))); });
  }
}

enum class Division {
  Fast,   // multiplies by the reciprocal; powers of two round half to even in every mode
  Fused,  // the same, but adds the offset before rounding
  Accurate,
  AccurateShift,  // the same, but divides by powers of two with shifts
  Exact
};

// Calls `run` with a function that turns sums, as integers or floats, into results. Not inlined, so
// that its arithmetic can't be moved out of the scope of a rounding mode.
template <typename T, typename Run>
[[gnu::noinline]] void withDivision(Division division, const FilterSpec& spec, Run run) {
  const auto runWithOffset = [&](auto quotientOf) {
    using Sum = std::conditional_t<std::is_invocable_v<decltype(quotientOf), __m256>, __m256, Sums>;
    const Sums offset = Sums::repeat(spec.offset);
    run([=](Sum sum) NUQI_INLINE_LAMBDA { return quotientOf(sum) + offset; });
  };
  const bool isFast = division == Division::Fast;

  if (division == Division::Exact) {
    withRoundMode(spec.roundMode, [&]<NuqRoundMode mode>(RoundMode<mode>) {
      if constexpr (std::is_same_v<T, int16_t>) return run(Exact<T, mode>(spec));
      // The offset is added to the sum first, as a float.
      const auto runAfterOffset = [&](auto quotientOf) {
        const __m256 offset = _mm256_set1_ps(spec.offsetOfSum);
        run([=](__m256 sum)
                NUQI_INLINE_LAMBDA { return quotientOf(truncateToIntegers(sum + offset)); });
      };
      const bool isSmall = std::abs(int64_t{spec.divisor}) < ExactByte<mode>::endOfDivisors;
      isSmall ? runAfterOffset(ExactByte<mode>(spec)) : runAfterOffset(Exact<T, mode>(spec));
    });
  } else if (isPowerOfTwo(spec.divisor) && (isFast || division == Division::AccurateShift)) {
    runWithOffset(Shift<int32_t>(spec.divisor, isFast ? nuqRoundNearestEven : spec.roundMode));
  } else if (isFast) {
    run(Multiply<Sums>{_mm256_set1_ps(spec.reciprocal), Sums::repeat(spec.offset)});
  } else if constexpr (std::is_same_v<T, uint8_t>) {
    // The reciprocal is rounded in the thread's mode, too: toward zero, 9 / 3 becomes 2.
    const __m256 divisor = _mm256_set1_ps(static_cast<float>(spec.divisor));
    const __m256 reciprocal = _mm256_set1_ps(1) / divisor;
    const __m256 offset = _mm256_set1_ps(static_cast<float>(spec.offset));
    if (division == Division::Accurate || division == Division::AccurateShift) {
      return spec.offset > 0
                 ? withAccurateDivision<true>(spec, divisor, reciprocal, runWithOffset)
                 : withAccurateDivision<false>(spec, divisor, reciprocal, runWithOffset);
    }
    run(Multiply<__m256>{reciprocal, offset});
  }
}

// ---- Sums --------------------------------------------------------------------------------------

template <typename Quotient>
struct Finish {
  Quotient quotientOf;
  int32_t lowest;           // the lowest possible sum; 16-bit sums are unsigned and counted from it
  int32_t first = -lowest;  // the initial value of sums
};

// Neighbours are multiplied and added in pairs. For bytes, sums have 16 bits if the mask allows it,
// and an offset that keeps them in the range of unsigned words. Coefficients are then signed bytes;
// or, with areLowered, unsigned bytes, and the pixels are lowered by 128.
template <typename T, typename Sum, bool areLowered = false>
struct PairSums {
  using Coefficient = int16_t;
  static constexpr int taps = 2, parts = sizeof(Sum) / sizeof(T) == 4 ? 4 : 2, atOnce = 4 / parts;
  static constexpr int64_t group = 0;
  using Pairs = std::array<Register<Sum>, parts>;

  Pairs sums;

  template <typename Quotient>
  NUQI_INLINE void start(const Finish<Quotient>& finish) {
    sums.fill(Register<Sum>::repeat(static_cast<Sum>(finish.first)));
  }

  NUQI_INLINE static __m256i factors(const int16_t* pair) {
    const __m256i words = _mm256_set1_epi32(loadElement(reinterpret_cast<const int32_t*>(pair)));
    if constexpr (areLowered) return _mm256_packus_epi16(words, words);
    return sizeof(Sum) == 2 ? _mm256_packs_epi16(words, words) : words;
  }

  template <typename Row>
  NUQI_INLINE static Pairs pixels(Row row, const T* place, int64_t distance) {
    __m256i a = row.load(place).bits, b = row.load(place + distance).bits;
    if constexpr (areLowered) {
      const __m256i top = _mm256_set1_epi8(-128);
      a = _mm256_xor_si256(a, top), b = _mm256_xor_si256(b, top);
    }
    if constexpr (sizeof(T) == 2) {
      return {{{_mm256_unpacklo_epi16(a, b)}, {_mm256_unpackhi_epi16(a, b)}}};
    } else {
      const Register<T> lower{_mm256_unpacklo_epi8(a, b)}, upper{_mm256_unpackhi_epi8(a, b)};
      if constexpr (parts == 2) return {{{lower.bits}, {upper.bits}}};
      if constexpr (parts == 4) {
        return {{{widenLower(lower).bits},
                 {widenUpper(lower).bits},
                 {widenLower(upper).bits},
                 {widenUpper(upper).bits}}};
      }
    }
  }

  NUQI_INLINE void add(const Pairs& pairs, __m256i coefficients) {
    for (int i = 0; i < parts; ++i) {
      const __m256i products =
          areLowered         ? _mm256_maddubs_epi16(coefficients, pairs[i].bits)
          : sizeof(Sum) == 2 ? _mm256_maddubs_epi16(pairs[i].bits, coefficients)
                             : _mm256_madd_epi16(pairs[i].bits, coefficients);
      sums[i] = sums[i] + Register<Sum>{products};
    }
  }

  template <typename Quotient>
  NUQI_INLINE Register<T> results(const Finish<Quotient>& finish) const {
    const auto words = [&](int i) NUQI_INLINE_LAMBDA {
      constexpr bool isUpper = true;
      if constexpr (std::is_invocable_v<Quotient, Register<uint16_t>>) {
        const auto lowest = Register<uint16_t>::repeat(static_cast<uint16_t>(-finish.lowest));
        return finish.quotientOf(subtractSaturated(sums[i], lowest)).template as<int16_t>();
      } else if constexpr (sizeof(Sum) == 2) {
        return narrow<int16_t>(
            quotients<!isUpper>(sums[i], finish), quotients<isUpper>(sums[i], finish));
      } else if constexpr (std::is_invocable_v<Quotient, __m256>) {
        return narrow<int16_t>(
            finish.quotientOf(toFloats(sums[i])), finish.quotientOf(toFloats(sums[i + 1])));
      } else {
        return narrow<int16_t>(finish.quotientOf(sums[i]), finish.quotientOf(sums[i + 1]));
      }
    };
    if constexpr (sizeof(T) == 2) return words(0);
    if constexpr (sizeof(T) == 1) return narrow<T>(words(0), words(parts / 2));
  }

 private:
  // A word with the upper 16 bits of the float 2^23 in front of it is the float 2^23 + word.
  template <bool isUpper, typename Quotient>
  NUQI_INLINE static Sums quotients(Register<Sum> sum, const Finish<Quotient>& finish) {
    if constexpr (std::is_invocable_v<Quotient, __m256>) {
      constexpr float start = 0x1p23f;
      const __m256i top = _mm256_set1_epi16(std::bit_cast<int32_t>(start) >> 16);
      const __m256i bits =
          isUpper ? _mm256_unpackhi_epi16(sum.bits, top) : _mm256_unpacklo_epi16(sum.bits, top);
      return finish.quotientOf(
          _mm256_castsi256_ps(bits) - _mm256_set1_ps(start - static_cast<float>(finish.lowest)));
    } else {
      return finish.quotientOf(
          (isUpper ? widenUpper(sum) : widenLower(sum)) + Sums::repeat(finish.lowest));
    }
  }
};

void transposePixels(int64_t pixelBytes, Image<const char> src, Image<char> dst,
                     const Region& region) {
  return pixelBytes == 1   ? transpose<1>(src, dst, region)
         : pixelBytes == 2 ? transpose<2>(src, dst, region)
         : pixelBytes == 3 ? transpose<3>(src, dst, region)
                           : transpose<4>(src, dst, region);
}

// Filters a part that is narrower than a register in a transposed copy, with a transposed mask.
// This pays off for large masks. Returns false if it doesn't, or if there isn't enough room.
template <typename Sums, typename T, typename Finish>
[[gnu::noinline]] bool filterTransposed(Image<const T> windows, Image<T> dst, const Region& part,
                                        int channels, const FilterSpec& spec,
                                        const Finish& finish) {
  constexpr int64_t maxPixels = 4096, maxRows = 128;
  constexpr int64_t leastCoefficients = 40, maxCoefficients = 1024;
  constexpr int64_t elements = Register<T>::count;
  const int64_t maskWidth = spec.maskWidth, maskHeight = spec.maskHeight;
  const int64_t columns = part.width + maskWidth - 1, step = (maskHeight + 1) & ~1;
  const int64_t rowsAtOnce = std::min(maxPixels / columns - (maskHeight - 1), maxRows);
  if (part.width * channels >= elements || part.height * channels < elements ||
      rowsAtOnce < elements || maskWidth * maskHeight < leastCoefficients ||
      maskWidth * step > maxCoefficients) {
    return false;
  }
  int16_t coefficients[maxCoefficients] = {};
  for (int64_t i = 0; i < maskHeight; ++i) {
    for (int64_t j = 0; j < maskWidth; ++j) {
      coefficients[j * step + i] = spec.coefficients<int16_t>(i)[j];
    }
  }
  const int64_t pixelBytes = channels * int64_t{sizeof(T)};
  T pixels[maxPixels * 4 / sizeof(T)], results[elements * maxRows];
  for (int64_t y = 0; y < part.height; y += rowsAtOnce) {
    const int64_t rows = std::min(part.height - y, rowsAtOnce), height = rows + maskHeight - 1;
    transposePixels(pixelBytes, bytesOf(windows.row(y), windows.step),
                    bytesOf(pixels, height * pixelBytes), {columns, height});
    filterRegisters<Sums>(
        Image<const T>{pixels, height * pixelBytes}, Image<T>{results, rows * pixelBytes},
        {rows, part.width}, channels, {maskHeight, maskWidth, coefficients, step}, finish);
    transposePixels(pixelBytes, bytesOf(static_cast<const T*>(results), rows * pixelBytes),
                    bytesOf(dst.row(y), dst.step), {rows, part.width});
  }
  return true;
}

template <typename Sums, typename T, typename Quotient>
void filterPairs(Image<const T> windows, Image<T> dst, const Region& part, int channels,
                 const FilterSpec& spec, const Finish<Quotient>& finish) {
  if (filterTransposed<Sums>(windows, dst, part, channels, spec, finish)) return;
  filterRegisters<Sums>(
      windows, dst, part, channels,
      {spec.maskWidth, spec.maskHeight, spec.coefficients<int16_t>(0), spec.coefficientsPerRow()},
      finish);
}

// Sums of 16s pixels that need more than 32 bits. The sums of pairs still fit into 32. They are
// raised above zero, so that they can be extended to 64 bits with zeros, and the initial sums are
// lower by as much.
template <NuqRoundMode mode>
struct LongSums {
  static constexpr int64_t raised = std::numeric_limits<int32_t>::max();
  struct Finish {
    Exact<int16_t, mode> quotientOf;
    int64_t pairs;  // under the mask
  };
  using Coefficient = int16_t;
  static constexpr int taps = 2, atOnce = 1;
  static constexpr int64_t group = 0;
  using Pairs = PairSums<int16_t, int32_t>;

  struct {
    __m256i even, odd;
  } sums[2];  // for the lower and the upper half of the pixels

  NUQI_INLINE void start(const Finish& finish) {
    const __m256i first = _mm256_set1_epi64x(-raised * finish.pairs);
    for (auto& half : sums) half = {first, first};
  }
  NUQI_INLINE static __m256i factors(const int16_t* pair) { return Pairs::factors(pair); }
  template <typename Row>
  NUQI_INLINE static auto pixels(Row row, const int16_t* place, int64_t distance) {
    return Pairs::pixels(row, place, distance);
  }
  NUQI_INLINE void add(const Pairs::Pairs& pairs, __m256i coefficients) {
    for (int i = 0; i < 2; ++i) {
      const __m256i products = _mm256_madd_epi16(pairs[i].bits, coefficients);
      const __m256i sum = _mm256_add_epi32(products, _mm256_set1_epi32(raised));
      const __m256i even = _mm256_blend_epi32(sum, _mm256_setzero_si256(), 0xAA);
      sums[i].even = _mm256_add_epi64(sums[i].even, even);
      sums[i].odd = _mm256_add_epi64(sums[i].odd, _mm256_srli_epi64(sum, 32));
    }
  }
  NUQI_INLINE Register<int16_t> results(const Finish& finish) const {
    const auto quotients = [&](int i) NUQI_INLINE_LAMBDA {
      const __m128i even = finish.quotientOf.ofDoubles(toDoubles(sums[i].even));
      const __m128i odd = finish.quotientOf.ofDoubles(toDoubles(sums[i].odd));
      return Sums{_mm256_set_m128i(_mm_unpackhi_epi32(even, odd), _mm_unpacklo_epi32(even, odd))};
    };
    return narrow<int16_t>(quotients(0), quotients(1));
  }

 private:
  // Puts each 32-bit half into the low bits of a double's mantissa.
  NUQI_INLINE static __m256d toDoubles(__m256i integers) {
    const auto repeat = [](double value) { return _mm256_castpd_si256(_mm256_set1_pd(value)); };
    constexpr double lowerStart = 0x1p52, upperStart = 0x1p84 + 0x1p63;
    const __m256i lower = _mm256_blend_epi32(repeat(lowerStart), integers, 0x55);
    const __m256i upper = _mm256_xor_si256(repeat(upperStart), _mm256_srli_epi64(integers, 32));
    return _mm256_castsi256_pd(upper) - _mm256_set1_pd(upperStart + lowerStart) +
           _mm256_castsi256_pd(lower);
  }
};

void filterLongSums(Image<const int16_t> windows, Image<int16_t> dst, const Region& part,
                    const FilterSpec& spec) {
  withRoundMode(spec.roundMode, [&]<NuqRoundMode mode>(RoundMode<mode>) {
    // Pairs of zeros can't be skipped, since the initial sums are lower for each pair.
    filterRegisters<LongSums<mode>, false>(
        windows, dst, part, 1,
        {spec.maskWidth, spec.maskHeight, spec.coefficients<int16_t>(0), spec.coefficientsPerRow()},
        typename LongSums<mode>::Finish{
            Exact<int16_t, mode>(spec), spec.coefficientsPerRow() / 2 * spec.maskHeight});
  });
}

struct Magnitude {
  int64_t positive = 0, negative = 0;  // sums of coefficients
  int32_t largest = 0;

  explicit Magnitude(const FilterSpec& spec) {
    for (int64_t line = 0; line < spec.maskHeight; ++line) {
      const int16_t* const coefficients = spec.coefficients<int16_t>(line);
      for (int64_t column = 0; column < spec.maskWidth; ++column) {
        const int32_t coefficient = coefficients[column];
        (coefficient > 0 ? positive : negative) += coefficient;
        largest = std::max(largest, std::abs(coefficient));
      }
    }
  }
  int64_t sum() const { return positive - negative; }
};

FloatSetting settingOf(NuqRoundMode mode) {
  return mode == nuqRoundZero          ? towardZero
         : mode == nuqRoundNearestEven ? toNearest
                                       : FloatSetting{};
}

struct DivisionMode {
  Division division;
  FloatSetting setting = {};
};

DivisionMode divisionOfBytes(const FilterSpec& spec, int64_t width, int channels) {
  const bool isFast = spec.roundMode != nuqRoundHalfAwayFromZero && !spec.isAccurate;
  if (channels == 4 && isFast && spec.roundMode == nuqRoundNearestEven && spec.hasSafePairs) {
    return {Division::Fused};
  }
  if (spec.maskWidth == 1 && (spec.maskHeight < 3 || width * channels < 16)) {
    return {Division::Exact};
  }
  if (spec.maskWidth == 1 || spec.maskHeight == 1) {
    return {spec.isAccurate ? Division::Accurate : Division::Fast};
  }
  const int leastWidth = channels == 1 ? 1 : channels == 3 ? 5 : 4;
  if (width < leastWidth || (channels > 1 && spec.maskWidth < 3) || !spec.hasSafePairs) {
    return {Division::Exact};
  }
  return {!isFast         ? Division::AccurateShift
          : channels == 1 ? Division::Fused
                          : Division::Fast,
          settingOf(spec.roundMode)};
}

}  // namespace

void ownFilterBorder(Image<const uint8_t> windows, Image<uint8_t> dst, const Region& part,
                     int channels, const FilterSpec& spec) {
  const auto [division, setting] = divisionOfBytes(spec, part.width, channels);
  // For 16-bit sums, neither the sum of two products nor the range of all sums may exceed 16 bits.
  const Magnitude magnitude(spec);
  const bool isSmall = magnitude.largest <= 64 && magnitude.sum() <= 257;
  const bool isPositive =
      magnitude.negative == 0 && magnitude.positive <= 256 && magnitude.largest <= 255;
  const auto lowest = static_cast<int32_t>(isSmall ? 255 * magnitude.negative : 0);
  const auto filter = [&]<typename Quotient>(Quotient quotientOf) {
    constexpr bool isWord = std::is_same_v<Quotient, Shift<uint16_t>>;
    // Other divisions are too rare to be compiled for the second kind of 16-bit sums.
    constexpr bool isCommon = isWord || requires {
      quotientOf.reciprocal;
    };
    if (isSmall) {
      return filterPairs<PairSums<uint8_t, uint16_t>>(
          windows, dst, part, channels, spec, Finish<Quotient>{quotientOf, lowest});
    }
    if constexpr (isCommon) {
      if (isPositive) {
        const auto first = static_cast<int32_t>(128 * magnitude.positive);
        return filterPairs<PairSums<uint8_t, uint16_t, true>>(
            windows, dst, part, channels, spec, Finish<Quotient>{quotientOf, 0, first});
      }
    }
    if constexpr (!isWord) {
      filterPairs<PairSums<uint8_t, int32_t>>(
          windows, dst, part, channels, spec, Finish<Quotient>{quotientOf, 0});
    }
  };
  // Dividing by a power of two is exact, and usually fastest in 16-bit words. These suffice unless
  // an offset raises negative results.
  if ((isSmall || isPositive) && division != Division::Fused && isPowerOfTwo(spec.divisor) &&
      spec.divisor <= 0x4000 && magnitude.positive <= 128 * int64_t{spec.divisor} &&
      spec.offset == 0) {
    const bool isFast = division == Division::Fast;
    return filter(Shift<uint16_t>(spec.divisor, isFast ? nuqRoundNearestEven : spec.roundMode));
  }
  const FloatScope scope(setting);
  withDivision<uint8_t>(division, spec, filter);
}

void ownFilterBorder(Image<const int16_t> windows, Image<int16_t> dst, const Region& part,
                     int channels, const FilterSpec& spec) {
  if (Magnitude(spec).sum() > 65534) return filterLongSums(windows, dst, part, spec);
  const bool isFast = part.width >= 16 && spec.hasSafePairs && !spec.isAccurate &&
                      spec.roundMode != nuqRoundHalfAwayFromZero;
  const FloatScope scope(isFast ? settingOf(spec.roundMode) : FloatSetting{});
  withDivision<int16_t>(isFast ? Division::Fast : Division::Exact, spec, [&](auto quotientOf) {
    filterPairs<PairSums<int16_t, int32_t>>(
        windows, dst, part, channels, spec, Finish<decltype(quotientOf)>{quotientOf, 0});
  });
}

}  // namespace nuqi
