/*
 * Compares filters with arbitrary masks on 8-bit and 16-bit pixels with models of their
 * arithmetic. The tests share filter(), which requests the sizes, initializes the spec, sets mode
 * and offset, and then runs the filter. Integer-valued sums show first that the right pixels are
 * read. For integer coefficients, quotient8u and quotient16s then choose a way of dividing by the
 * shape of mask and region. For float coefficients, results depend on the order of the additions,
 * which is written out, modelled or pinned by checksums. Several models depend on the rounding
 * mode in force, which a FloatScope changes until its block ends.
 */
#include <nuqi/general_filter.h>

#include <bit>
#include <cmath>
#include <functional>

#include "core/float_environment.h"
#include "core/image.h"
#include "tests/support/checksum.h"
#include "tests/support/exact_buffer.h"
#include "tests/support/neighbourhood.h"

namespace nuqi::test {
namespace {

// The pixel type is resolved at compile time, since the functions differ in their signatures, and
// the channels at run time. Any count other than 1 and 3 selects the function for 4 channels.
template <typename T>
auto filterOf(int channels) {
#define FILTER(code)                              \
  channels == 1   ? nuqiFilterBorder_##code##_C1R \
  : channels == 3 ? nuqiFilterBorder_##code##_C3R \
                  : nuqiFilterBorder_##code##_C4R
  if constexpr (std::is_same_v<T, uint8_t>) {
    return FILTER(8u);
  } else if constexpr (std::is_same_v<T, int16_t>) {
    return FILTER(16s);
  } else {
    return FILTER(16u);
  }
#undef FILTER
}

// Describes one filter, with coefficients row by row; there must be width * height of them before
// at() or filter() is used. The divisor only has an effect with int16_t coefficients, as filter()
// doesn't pass it on for floats.
template <typename C>
struct Kernel {
  NuqSize size;
  std::vector<C> coefficients = {};
  int divisor = 1;
  NuqRoundMode mode = nuqRoundNearestEven;
  int offset = 0;
  bool isAccurate = false;

  C at(int column, int line) const { return coefficients[line * size.width + column]; }
};

// Filters with a spec and a buffer of exactly the reported sizes.
template <typename T, typename C>
NuqStatus filter(const Neighbourhood<T>& src, TestImage<T>& dst, const Kernel<C>& kernel) {
  constexpr bool hasIntegers = std::is_same_v<C, int16_t>;
  const int channels = dst.channels();
  int32_t specSize = 0, bufferSize = 0;
  // Both sizes depend on the region, the pixel type and the type of the coefficients, so they are
  // requested anew for each run.
  EXPECT_EQ(nuqiFilterBorderGetSize(
                kernel.size, dst.size(), dataTypeOf<T>,
                hasIntegers ? nuqDataType16s : nuqDataType32f, channels, &specSize, &bufferSize),
            nuqOk);
  ExactBuffer memory(specSize), buffer(bufferSize);
  void* const spec = memory.data();
  if constexpr (hasIntegers) {
    nuqiFilterBorderInit_16s(kernel.coefficients.data(), kernel.size, kernel.divisor, dataTypeOf<T>,
                             channels, kernel.mode, spec);
  } else {
    nuqiFilterBorderInit_32f(
        kernel.coefficients.data(), kernel.size, dataTypeOf<T>, channels, kernel.mode, spec);
  }
  // Has to follow the initialization, since it changes the spec that was written there.
  EXPECT_EQ(nuqiFilterBorderSetMode(
                kernel.isAccurate ? nuqHintAccurate : nuqHintNone, kernel.offset, spec),
            nuqOk);
  return filterOf<T>(channels)(src.pixels(), src.step(), dst.pixels(), dst.step(), dst.size(),
                               src.type(), src.value(), spec, buffer.data());
}

// ---- Placement ---------------------------------------------------------------------------------

// Sums of integers are exact in any summation order, and need no rounding.
template <typename T, typename C>
void expectWeightedSums(int channels) {
  for (NuqSize size :
       {NuqSize{1, 1},
        {3, 3},
        {2, 2},
        {1, 4},
        {6, 1},
        {9, 5},
        {8, 2},
        {1, 11},
        {19, 1},
        {11, 3},
        {7, 7}}) {
    // The last one only has corners and a diagonal.
    Kernel<C> kernel = {.size = size};
    for (int i = 0; i < size.width * size.height; ++i) {
      // In the 7 x 7 mask, every sixth position is kept: 0 and 6 are the upper corners, 12 is
      // column 5 of row 1, and so on down to 42 and 48, the lower corners.
      const bool isZero = size.height == 7 && i % 6 != 0;
      // Gives whole numbers from -6 to 8, starting with -6, 1, 8, 0 and 7, so that neighbouring
      // positions have different weights.
      kernel.coefficients.push_back(static_cast<C>(isZero ? 0 : i * 7 % 15 - 6));
    }
    const Mask mask(size);
    expectFiltered<T, T>(
        {.mask = mask,
         .channels = channels,
         .name = std::to_string(size.width) + " x " + std::to_string(size.height),
         .sizes = {{1, 1}, {2, 5}, {7, 3}, {12, 9}, {23, 4}, {70, 9}, {1, 130}, {300, 1}},
         .placements = {Placement::EndsAtGuard, Placement::OddAddress, Placement::StartsAtGuard,
                        Placement::Contiguous}},
        [&](const auto& at, int x, int y, int c) {
          double sum = 0;
          for (int i = 0; i < size.height; ++i) {
            for (int j = 0; j < size.width; ++j) {
              sum += kernel.at(j, i) *
                     at(x - static_cast<int>(mask.left) + j, y - static_cast<int>(mask.top) + i, c);
            }
          }
          using Limits = std::numeric_limits<T>;
          // Results saturate at the limits of T. Negative coefficients also lead below 0 for
          // unsigned pixels.
          return std::clamp<double>(sum, Limits::min(), Limits::max());
        },
        [&](auto& src, auto& dst) { return filter(src, dst, kernel); });
  }
}

TEST(GeneralFilterOfIntegers, ComputesWeightedSums) {
  for (int channels : {1, 3, 4}) {
    expectWeightedSums<uint8_t, float>(channels);
    expectWeightedSums<uint8_t, int16_t>(channels);
    expectWeightedSums<int16_t, float>(channels);
    expectWeightedSums<int16_t, int16_t>(channels);
    expectWeightedSums<uint16_t, float>(channels);
  }
}

// Masks that don't fit into one tile, in either direction, and lines that are slightly or much too
// long for a copy.
TEST(GeneralFilterOfIntegers, SupportsLargeMasks) {
  for (const auto& [maskSize, width] :
       {std::pair(NuqSize{700, 3}, 29),
        {{3, 300}, 29},
        {{1, 500}, 29},
        {{70, 90}, 29},
        {{700, 3}, 5},
        {{20, 300}, 5},
        {{764, 2}, 5},
        {{765, 2}, 5},
        {{6500, 2}, 2}}) {
    const Geometry geometry = {width, 18, Placement::EndsAtGuard};
    const NuqSize size = maskSize;
    // The first two arguments only carry the types. A scale above 1 is for integer coefficients.
    const auto expectSums = [&]<typename T, typename C>(T, C, int scale) {
      Neighbourhood<T> src(geometry, 1, size, nuqBorderReplicate);
      TestImage<T> dst(geometry, 1), expected = dst;
      Kernel<C> kernel = {.size = size};
      for (int i = 0; i < size.width * size.height; ++i) {
        // Every 101st coefficient can differ from zero. With a scale of 100, these are -300, 0,
        // 300, -100 and so on.
        kernel.coefficients.push_back(static_cast<C>(i % 101 == 0 ? scale * (i % 7 - 3) : 0));
      }
      const Mask mask(size);
      expected.forEach([&](int x, int y, int) {
        double sum = 0;
        for (int i = 0; i < size.height; ++i) {
          for (int j = 0; j < size.width; ++j) {
            // Leaves the exact sum as it is, and spares most of the reads under masks of up to
            // 13000 positions.
            if (kernel.at(j, i) == 0) continue;
            sum += kernel.at(j, i) *
                   src.at(x - static_cast<int>(mask.left) + j, y - static_cast<int>(mask.top) + i);
          }
        }
        using Limits = std::numeric_limits<T>;
        expected.set(
            x, y, 0, static_cast<T>(std::clamp<double>(sum, Limits::min(), Limits::max())));
      });
      EXPECT_EQ(filter(src, dst, kernel), nuqOk);
      EXPECT_SAME_IMAGE(dst, expected) << size.width << " x " << size.height;
    };
    expectSums(uint8_t(), float(), 1);
    expectSums(uint8_t(), int16_t(), 1);
    expectSums(uint8_t(), int16_t(), 100);
    expectSums(int16_t(), int16_t(), 1);
    expectSums(uint16_t(), float(), 1);
  }
}

// ---- Integer coefficients ----------------------------------------------------------------------

// This arithmetic runs in several rounding modes, so it is in functions that compilers can't inline
// or evaluate in advance.
#ifdef __clang__
#define NUQI_OPAQUE [[clang::optnone]]
#else
#define NUQI_OPAQUE [[gnu::noipa]]
#endif
// Follows the rounding mode at the time of the call: 1 / 3 is rounded up to the nearest float, but
// down if the mode is toward zero.
NUQI_OPAQUE float reciprocalOf(float divisor) {
  return 1 / divisor;
}
// Rounds twice, first when the sum becomes a float, as 24 bits may not hold it, and then in the
// multiplication.
NUQI_OPAQUE float product(int32_t sum, float factor) {
  return static_cast<float>(sum) * factor;
}
// Unlike product(), this adds the offset before the result is rounded, so there is a single
// rounding for both.
NUQI_OPAQUE float fusedQuotient(int32_t sum, float reciprocal, float offset) {
  return std::fma(static_cast<float>(sum), reciprocal, offset);
}
// Uses the rounding mode of the SSE control register, which plain C++ casts ignore. NaNs and
// values beyond 32 bits become the least int32_t.
NUQI_OPAQUE int32_t roundAsSet(float value) {
  return _mm_cvtss_si32(_mm_set_ss(value));
}

// The reciprocal is computed when the object is created, in the rounding mode of that moment. It
// depends on value being declared first.
struct Divisor {
  int32_t value;
  float reciprocal = reciprocalOf(static_cast<float>(value));  // as in the spec

  // Gives 4 for 16, but 0 for 6, for -8 and also for 1. A divisor of 1 thus counts as no shift and
  // takes the way through floats.
  int shift() const {
    return value > 0 && (value & (value - 1)) == 0
               ? __builtin_ctz(static_cast<uint32_t>(value))
               : 0;
  }
  bool isShift() const { return shift() > 0; }
};

// The shift must be at least 1. Half the divisor less 1 is added, and 1 more if the rounded-down
// quotient is odd: 5 / 2 stays 5 >> 1 = 2, while 7 / 2 becomes 8 >> 1 = 4. The 64-bit bias keeps
// sums near the 32-bit limit from overflowing.
int32_t shiftToEven(int32_t sum, int shift) {
  const int64_t bias = int64_t{1} << (shift - 1);
  return static_cast<int32_t>((sum + bias - 1 + ((sum >> shift) & 1)) >> shift);
}

// Powers of two above 1 round to nearest with ties to even, whatever mode is set. All other
// divisors follow the current rounding mode, so the result depends on whether the caller has
// opened a FloatScope.
int32_t fastQuotient(int32_t sum, Divisor divisor) {
  if (divisor.isShift()) return shiftToEven(sum, divisor.shift());
  return roundAsSet(product(sum, divisor.reciprocal));
}

// Rounds down before it looks at the remainder, since the offset can raise negative quotients above
// zero.
int32_t accurateQuotient(int32_t sum, Divisor divisor, int mode) {
  if (divisor.isShift()) {
    const int shift = divisor.shift();
    if (mode == 1) return shiftToEven(sum, shift);
    // The arithmetic shift rounds down, so mode 0 turns -1 / 4 into -1. Mode 2 adds half the
    // divisor first, which sends ties upwards: -6 / 4 becomes -4 >> 2 = -1.
    return mode == 0 ? sum >> shift : (sum + (1 << (shift - 1))) >> shift;
  }
  const int32_t d = divisor.value, half = static_cast<int32_t>(static_cast<uint32_t>(d) >> 1);
  const float reciprocal = reciprocalOf(static_cast<float>(d));
  // With an odd divisor there are no ties, as twice the sum is even and an odd multiple of d is
  // odd. Rounding to the nearest number is therefore enough.
  if (d % 2 != 0 && mode == 1) return roundAsSet(product(sum, reciprocal));
  if (d % 2 != 0 && mode == 2) {
    return static_cast<int32_t>(std::floor(fusedQuotient(sum, reciprocal, 0.5f)));
  }
  // The quotient is an estimate, as the reciprocal is rounded. The comparisons below correct it
  // with integers, whose products are formed as unsigned numbers because those may wrap around.
  const auto quotient = static_cast<int32_t>(std::floor(product(sum, reciprocal)));
  const auto start = static_cast<uint32_t>(quotient) * static_cast<uint32_t>(d);
  const auto above = [&](int32_t distance) {
    return sum > static_cast<int32_t>(start + static_cast<uint32_t>(distance));
  };
  // Corrects an estimate that came out one too low. For 3 / 3 with rounding toward zero, the
  // product is just below 1 and its floor 0, but 3 equals 0 + 3, so the result is 1.
  if (mode == 0) return quotient + (sum == static_cast<int32_t>(start + static_cast<uint32_t>(d)));
  // Only even divisors get here. With d = 6 and mode 1, 9 is above 6 + 3 - 1 and gives 2, while 15
  // isn't above 12 + 3 and stays 2. Mode 2 compares 15 with 12 + 2 and gives 3.
  return quotient + above(mode == 1 ? half - (quotient & 1) : half - 1);
}

// Ties go to the even neighbour (mode 1) or away from zero (mode 2).
int64_t exactQuotient(int64_t sum, int64_t divisor, int mode) {
  // Works on magnitudes, so negative quotients mirror positive ones: -5 / 2 is -2 in modes 0 and
  // 1, and -3 in mode 2. This differs from accurateQuotient, which rounds down in mode 0. The
  // divisor must not be 0.
  if (divisor < 0) sum = -sum, divisor = -divisor;
  const int64_t magnitude = std::abs(sum), sign = sum < 0 ? -1 : 1;
  const int64_t quotient = magnitude / divisor, twice = magnitude % divisor * 2;
  const bool isUp =
      mode != 0 && (twice > divisor || (twice == divisor && (mode == 2 || quotient % 2 != 0)));
  return sign * (quotient + isUp);
}

// Mode 2 needs no setting of its own, since its quotients are rounded by floor() and integer
// comparisons.
FloatSetting settingOf(int mode) {
  return mode == 0 ? towardZero : mode == 1 ? toNearest : FloatSetting{};
}

// Models the result for bytes before it is clamped, including the offset. Shape, channels,
// coefficients and accuracy decide whether the offset is added before or after rounding, and which
// rounding mode applies. The order of the conditions matters, as several may hold at once.
int64_t quotient8u(int32_t sum, const Kernel<int16_t>& kernel, int width, int channels) {
  const NuqSize size = kernel.size;
  const NuqRoundMode mode = kernel.mode;
  const int offset = kernel.offset;
  const bool isAccurate = kernel.isAccurate;
  // Created before the FloatScope below, so this reciprocal is rounded in the thread's mode. The
  // reciprocals in fused() and accurateQuotient() are computed anew, and follow the scope if one
  // is open.
  const Divisor divisor = {kernel.divisor};
  // A single coefficient at either limit of int16_t excludes the faster ways for the whole mask.
  const bool hasPairs = std::ranges::none_of(
      kernel.coefficients, [](int value) { return value == 32767 || value == -32768; });
  const bool isFast = mode < 2 && !isAccurate;
  // Adds the offset before rounding, which can change a tie: 1 / 2 + 11 is 11.5 and becomes 12,
  // whereas rounding 0.5 to 0 first gives 11.
  const auto fused = [&] {
    return int64_t{roundAsSet(fusedQuotient(
        sum, reciprocalOf(static_cast<float>(divisor.value)), static_cast<float>(offset)))};
  };
  // Moves the offset into the sum, as offset times divisor, and then divides exactly. The product
  // needs 64 bits, and the addition is done in floats, so large sums lose their lowest bits here,
  // before the division.
  const auto direct = [&] {
    const float value =
        static_cast<float>(sum) + static_cast<float>(int64_t{offset} * divisor.value);
    return exactQuotient(_mm_cvttss_si32(_mm_set_ss(value)), divisor.value, mode);
  };
  if (channels == 4 && mode == 1 && isFast && hasPairs) return fused();
  // Masks of one column need at least 3 rows, and at least 16 elements per row of the region, to
  // avoid the direct way. 15 pixels of one channel are too few, but 17 pixels of 3 channels are
  // enough.
  if (size.width == 1 && (size.height < 3 || width * channels < 16)) return direct();
  // Returns before the FloatScope is opened. Fast quotients under a single row or column therefore
  // follow the thread's rounding mode instead of the kernel's.
  if (size.width == 1 || size.height == 1) {
    return offset +
           int64_t{isAccurate ? accurateQuotient(sum, divisor, mode) : fastQuotient(sum, divisor)};
  }
  // With several channels, a mask of 2 columns is never wide. A mask of 3 or more is wide from 5
  // pixels per row for 3 channels, and from 4 pixels for 4 channels.
  const bool isWide = channels == 1 || (size.width >= 3 && width >= (channels == 3 ? 5 : 4));
  if (!isWide || !hasPairs) return direct();
  const FloatScope scope(settingOf(mode));
  if (channels == 1 && isFast) return fused();
  return offset +
         int64_t{isFast ? fastQuotient(sum, divisor) : accurateQuotient(sum, divisor, mode)};
}

// Models the result for int16_t before it is clamped. It leaves out kernel.offset, so kernels
// passed to it need an offset of 0.
int64_t quotient16s(int64_t sum, const Kernel<int16_t>& kernel, int width) {
  int64_t magnitude = 0;
  bool hasPairs = true;
  for (int value : kernel.coefficients) {
    magnitude += std::abs(value);
    hasPairs &= value != 32767 && value != -32768;
  }
  // Up to a magnitude of 65534, a sum can't exceed 65534 * 32768 = 2147418112, so it fits into the
  // int32_t below. Everything else is divided exactly in 64 bits.
  if (width < 16 || !hasPairs || magnitude > 65534 || kernel.isAccurate || kernel.mode == 2) {
    return exactQuotient(sum, kernel.divisor, kernel.mode);
  }
  const Divisor divisor = {kernel.divisor};
  const FloatScope scope(settingOf(kernel.mode));
  return fastQuotient(static_cast<int32_t>(sum), divisor);
}

// The rule maps an exact sum to its quotient and may leave the range of T, as clamping happens
// here. Sums have 64 bits because some kernels exceed 32.
template <typename T, typename Rule>
void expectQuotients(const Kernel<int16_t>& kernel, int width, int channels, Rule rule) {
  const Geometry geometry = {width, 3, Placement::EndsAtGuard};
  const Mask mask(kernel.size);
  const Neighbourhood<T> src(geometry, channels, mask, nuqBorderInMemoryAll);
  TestImage<T> dst(geometry, channels), expected = dst;
  expected.forEach([&](int x, int y, int c) {
    int64_t sum = 0;
    for (int i = 0; i < kernel.size.height; ++i) {
      for (int j = 0; j < kernel.size.width; ++j) {
        sum += kernel.at(j, i) *
               src.at(x - static_cast<int>(mask.left) + j, y - static_cast<int>(mask.top) + i, c);
      }
    }
    using Limits = std::numeric_limits<T>;
    expected.set(
        x, y, c, static_cast<T>(std::clamp<int64_t>(rule(sum), Limits::min(), Limits::max())));
  });
  EXPECT_EQ(filter(src, dst, kernel), nuqOk);
  ASSERT_SAME_IMAGE(dst, expected)
      << kernel.size.width << " x " << kernel.size.height << ", " << channels << " channels, width "
      << width << ", divisor " << kernel.divisor << ", mode " << kernel.mode << ", offset "
      << kernel.offset << (kernel.isAccurate ? ", accurate" : "");
}

// Coefficients whose divided sums cover the range of the results.
std::vector<int16_t> coefficientsFor(NuqSize size, int divisor, int largest) {
  const int taps = size.width * size.height;
  // With a divisor of 250 and 9 taps, the scale is 500 / 9 + 1 = 56. Values then lie between -28
  // and 84 with a mean of 28, so that nine of them add up to about the divisor.
  const int scale = std::clamp(2 * std::abs(divisor) / taps + 1, 1, largest);
  std::vector<int16_t> coefficients;
  for (int i = 0; i < taps; ++i) {
    const int value = static_cast<int>(randomEngine()() % (2 * scale + 1)) - scale / 2;
    // Follows the sign of the divisor, so that quotients of bytes remain mostly positive instead
    // of being clamped to 0.
    coefficients.push_back(static_cast<int16_t>(divisor < 0 ? -value : value));
  }
  return coefficients;
}

// The quotient is just below 200.5, to which floats would round it.
TEST(GeneralFilterOfIntegers, DividesBytesExactlyByLargeNumbers) {
  Kernel<int16_t> kernel = {
      .size = {3, 3},
      .coefficients = std::vector<int16_t>(9, 32767),
      .divisor = 304601,
      .mode = nuqRoundHalfAwayFromZero};
  // The coefficients add up to 7 * 32767 + 10131 = 239500, and 255 times this is 61072500. A
  // quotient of 200.5 would need 304601 * 200.5 = 61072500.5.
  kernel.coefficients[7] = 10131, kernel.coefficients[8] = 0;
  Neighbourhood<uint8_t> src({20, 3}, 1, {3, 3}, nuqBorderReplicate);
  src.image().fillWith({255});
  TestImage<uint8_t> dst({20, 3}, 1);
  EXPECT_EQ(filter(src, dst, kernel), nuqOk);
  dst.forEach([&](int x, int y, int) { EXPECT_EQ(dst.at(x, y), 200) << x << ", " << y; });
}

TEST(GeneralFilterOfIntegers, DividesBytesDependingOnTheMaskShape) {
  // Contains 1, powers of two, odd and even numbers, and negative ones, since each kind takes a
  // different branch in the quotients above.
  const int divisors[] = {1, 2, 16, 1 << 15, 3, 9, 6, 10, 250, 77777, -1, -3, -6, -8};
  for (NuqSize size : {NuqSize{3, 3}, {1, 1}, {1, 2}, {1, 5}, {4, 1}, {2, 2}, {5, 2}}) {
    for (int divisor : divisors) {
      for (NuqRoundMode mode : {nuqRoundZero, nuqRoundNearestEven, nuqRoundHalfAwayFromZero}) {
        for (bool isAccurate : {false, true}) {
          for (int offset : {0, 11, -20}) {
            Kernel<int16_t> kernel = {
                size, coefficientsFor(size, divisor, 32766), divisor, mode, offset, isAccurate};
            // Pairs of region width and channels on both sides of the limits in quotient8u: 15 is
            // just below 16 elements, 4 pixels of 3 channels are just below 5, and 3 pixels of 4
            // channels just below 4.
            for (const auto& [pixels, elements] :
                 {std::pair(40, 1), {15, 1}, {3, 1}, {17, 3}, {4, 3}, {20, 4}, {3, 4}}) {
              const int width = pixels, channels = elements;
              expectQuotients<uint8_t>(kernel, width, channels, [&](int64_t sum) {
                // Fits, as at most 10 taps of 255 * 32768 add up to less than 84 million.
                return quotient8u(static_cast<int32_t>(sum), kernel, width, channels);
              });
            }
            // Makes hasPairs false, so that the same shapes are divided in the other way. This
            // comes last because it changes the kernel that the loop above uses.
            kernel.coefficients[0] = offset < 0 ? 32767 : -32768;
            for (int channels : {1, 3, 4}) {
              expectQuotients<uint8_t>(kernel, 20, channels, [&](int64_t sum) {
                return quotient8u(static_cast<int32_t>(sum), kernel, 20, channels);
              });
            }
          }
        }
      }
    }
  }
}

// Gradients on a grey background: the offset raises negative quotients, which are rounded like all
// others.
TEST(GeneralFilterOfIntegers, RoundsNegativeQuotientsBeforeAddingTheOffset) {
  // The results for pixels 0 to 8, that is, for 10 - pixel / 4. Pixel 1 gives 9 in the first mode,
  // which rounds -0.25 down. Pixel 6 is the tie -1.5, which becomes -2 in the second mode and -1
  // in the third.
  const std::pair<NuqRoundMode, std::vector<uint8_t>> expected[] = {
      {nuqRoundZero, {10, 9, 9, 9, 9, 8, 8, 8, 8}},
      {nuqRoundNearestEven, {10, 10, 10, 9, 9, 9, 8, 8, 8}},
      {nuqRoundHalfAwayFromZero, {10, 10, 10, 9, 9, 9, 9, 8, 8}}};
  for (const auto& [mode, results] : expected) {
    for (NuqSize size : {NuqSize{2, 1}, {1, 2}, {2, 2}, {1, 4}, {3, 3}}) {
      for (int scale : {1, 3}) {
        // Coefficient and divisor share the scale, so the quotient is the same for both scales.
        // But 4 can be divided by shifting, and 12 can't.
        Kernel<int16_t> kernel = {size, {}, 4 * scale, mode, 10, true};
        kernel.coefficients.assign(size.width * size.height, 0);
        kernel.coefficients.back() = static_cast<int16_t>(-scale);
        for (int pixel = 0; pixel < 9; ++pixel) {
          Neighbourhood<uint8_t> src({20, 2}, 1, Mask(size), nuqBorderReplicate);
          src.image().fillWith({static_cast<uint8_t>(pixel)});
          TestImage<uint8_t> dst({20, 2}, 1);
          EXPECT_EQ(filter(src, dst, kernel), nuqOk);
          EXPECT_EQ(dst.at(9, 1), results[pixel])
              << size.width << " x " << size.height << ", mode " << mode << ", " << -pixel
              << " / 4 + 10";
        }
      }
    }
  }
}

TEST(GeneralFilterOfIntegers, DividesWordsDependingOnTheRegionWidth) {
  for (NuqSize size : {NuqSize{3, 3}, {5, 2}, {9, 4}}) {
    for (int divisor : {1, 2, 16, 3, 25, 1000, 1 << 17, -3, -8}) {
      for (NuqRoundMode mode : {nuqRoundZero, nuqRoundNearestEven, nuqRoundHalfAwayFromZero}) {
        for (bool isAccurate : {false, true}) {
          // A scale of at most 1700 keeps coefficients within 2550 of zero. Ten of them stay below
          // the magnitude of 65534, above which quotient16s divides exactly.
          Kernel<int16_t> kernel = {
              size, coefficientsFor(size, divisor, 1700), divisor, mode, 0, isAccurate};
          const auto expectWidths = [&] {
            // Widths of 16 and 15 lie on either side of the limit in quotient16s.
            for (int width : {300, 40, 16, 15, 1}) {
              expectQuotients<int16_t>(
                  kernel, width, 1, [&](int64_t sum) { return quotient16s(sum, kernel, width); });
            }
          };
          expectWidths();
          // One coefficient at the limit is enough to switch all widths to exact quotients.
          kernel.coefficients[1] = 32767;
          expectWidths();
          // Sums that exceed 32 bits.
          for (int16_t& coefficient : kernel.coefficients) coefficient = -32768;
          expectWidths();
        }
      }
    }
  }
}

// Sums of equal pixels, under masks that just allow 16-bit sums, and that just don't.
TEST(GeneralFilterOfIntegers, AddsBytesWithoutOverflow) {
  // Coefficients with a sum of 257 reach 257 * 255 = 65535 at most, the largest unsigned 16-bit
  // number, while 258 leads to 65790. In the last mask, -129 * 255 = -32895 is just below the
  // signed range.
  for (const std::vector<int16_t>& coefficients :
       {std::vector<int16_t>{64, 64, 0, 64, 64, 1},
        {-64, -64, 0, -64, -64, -1},
        {64, -64, 0, 64, -64, 1},
        {64, 64, 1, 64, 64, 1},
        {65, 65, 0, 64, 63, 0},
        {255, 1, 0, 0, 0, 0},
        {255, 2, 0, 0, 0, 0},
        {256, 0, 0, 0, 0, 0},
        {-128, 0, 0, -1, 0, 0}}) {
    int sum = 0;
    for (int value : coefficients) sum += value;
    const auto expectQuotient = [&](NuqSize size, int divisor, uint8_t pixel) {
      // The divisor takes the sign of the sum, so that quotients aren't negative and clamped to 0.
      const Kernel<int16_t> kernel = {size, coefficients, sum < 0 ? -divisor : divisor};
      const Geometry geometry = {40, 3, Placement::EndsAtGuard};
      Neighbourhood<uint8_t> src(geometry, 1, Mask(size), nuqBorderInMemoryAll);
      src.image().fillWith({pixel});
      TestImage<uint8_t> dst(geometry, 1), expected = dst;
      // lround() takes ties away from zero, the filter takes them to even. The one tie below 255
      // is 255 / 2 = 127.5, and both make it 128.
      expected.fillWith(
          {static_cast<uint8_t>(std::min(255L, std::lround(1.0 * pixel * sum / kernel.divisor)))});
      EXPECT_EQ(filter(src, dst, kernel), nuqOk);
      EXPECT_SAME_IMAGE(dst, expected)
          << coefficients[0] << ", " << coefficients[1] << " by " << divisor;
    };
    for (uint8_t pixel : {0, 255}) {
      expectQuotient({3, 2}, 257, pixel);
      for (int divisor : {1, 2, 257}) expectQuotient({6, 1}, divisor, pixel);
    }
  }
}

// Sums close to the limits of 32 bits neither trap nor change their sign.
TEST(GeneralFilterOfIntegers, DividesTheLargestSums) {
  const auto expectEverywhere = []<typename T>(T pixel, T result, const Kernel<int16_t>& kernel) {
    const Geometry geometry = {16, 2, Placement::EndsAtGuard};
    Neighbourhood<T> src(geometry, 1, Mask(kernel.size), nuqBorderInMemoryAll);
    src.image().fillWith({pixel});
    TestImage<T> dst(geometry, 1), expected = dst;
    expected.fillWith({result});
    EXPECT_EQ(filter(src, dst, kernel), nuqOk);
    EXPECT_SAME_IMAGE(dst, expected);
  };
  // Offset times divisor is -2147483647, which becomes -2^31 as a float. Dividing this by -1 gives
  // 2^31, which overflows in 32 bits and traps on x86, so the expected 255 requires a wider
  // division.
  expectEverywhere(uint8_t{0}, uint8_t{255},
                   {.size = {1, 1}, .coefficients = {1}, .divisor = -1, .offset = 0x7FFFFFFF});
  const int16_t least = -32768;
  // The two products add up to 2147418112, and divided by 2^17 this is 16383.5, a tie that goes to
  // the even 16384. Adding half the divisor gives exactly 2^31, which would be negative in 32
  // bits.
  expectEverywhere(
      least, int16_t{16384},
      {.size = {3, 2}, .coefficients = {-32767, -32767, 0, 0, 0, 0}, .divisor = 1 << 17});
  // Sums beyond these limits.
  expectEverywhere(
      least, int16_t{16384},
      {.size = {3, 2}, .coefficients = {-32767, -32767, 0, -3, 0, 0}, .divisor = 1 << 17});
  // Six products of 2^30 are 6442450944, and 2^18 goes into this 24576 times.
  expectEverywhere(
      least, int16_t{24576},
      {.size = {3, 2}, .coefficients = std::vector<int16_t>(6, least), .divisor = 1 << 18});
}

// ---- Floats ------------------------------------------------------------------------------------

// The products for one result, in the order of the mask.
struct Products {
  std::vector<float> pixels, coefficients;

  // Rounds the product by itself, which is how a chain of additions begins. In onto(), by
  // contrast, each product is added with one common rounding, in the order of the arguments:
  // p.onto(p[1], 2, 0) adds tap 2 and then tap 0.
  float operator[](int tap) const { return pixels[tap] * coefficients[tap]; }
  // Adds products one after the other, with a single rounding for each.
  float onto(float sum, auto... taps) const {
    ((sum = std::fma(pixels[taps], coefficients[taps], sum)), ...);
    return sum;
  }
};

// Lists the pixels row by row like the coefficients, so that one tap number addresses both. Tap 9
// of a 9 x 2 mask is the first position of its second row.
template <typename T>
Products productsAt(const Neighbourhood<T>& src, const Kernel<float>& kernel, int x, int y, int c) {
  const Mask mask(kernel.size);
  Products products = {{}, kernel.coefficients};
  for (int i = 0; i < kernel.size.height; ++i) {
    for (int j = 0; j < kernel.size.width; ++j) {
      products.pixels.push_back(
          src.at(x - static_cast<int>(mask.left) + j, y - static_cast<int>(mask.top) + i, c));
    }
  }
  return products;
}

// States the expected order for column x of a region of this width. The order can change along a
// row, so it holds for this column rather than for the whole region.
struct Order {
  NuqSize mask;
  int channels, width, x;
  std::function<float(const Products&)> sum;
};

// A different order only shows if a sum is next to a tie, in about one of a thousand results. Large
// sums with few fractional bits make this more likely. For bytes, an offset brings them back into
// range.
template <typename T>
void expectOrder(const Order& order) {
  const auto& [size, channels, width, x, sum] = order;
  // With 500 rows and 20 turns, 10000 results are compared, so that even a rare difference is
  // likely to show.
  const Geometry geometry = {width, 500, Placement::Contiguous};
  const int taps = size.width * size.height;
  constexpr bool isByte = sizeof(T) == 1;
  std::uniform_real_distribution<float> numbers(0.5, 1.5);
  for (int turn = 0; turn < 20; ++turn) {
    Kernel<float> kernel = {.size = size};
    for (int i = 0; i < taps; ++i) {
      // For bytes, the coefficients add up to about 300, so sums are near 60000, where floats have
      // 8 fractional bits. For words, they add up to less than 1.5, which keeps results below
      // 30000.
      kernel.coefficients.push_back(
          numbers(randomEngine()) * (isByte ? 300 : 1) / static_cast<float>(taps));
    }
    Neighbourhood<T> src(geometry, channels, Mask(size), nuqBorderInMemoryAll);
    src.image().forEach([&](int column, int row, int c) {
      const uint32_t number = randomEngine()();
      src.image().set(column, row, c, static_cast<T>(isByte ? 200 + number % 2 : number % 20000));
    });
    if (isByte) {
      // Uses the sum in the first row to bring results close to 128, in the middle of the bytes.
      // This needs the finished pixels and has to precede the filter.
      kernel.offset = 128 - static_cast<int>(sum(productsAt(src, kernel, x, 0, 0)));
    }
    TestImage<T> dst(geometry, channels);
    EXPECT_EQ(filter(src, dst, kernel), nuqOk);
    const int c = channels - 1;
    for (int y = 0; y < geometry.height; ++y) {
      const float value = sum(productsAt(src, kernel, x, y, c)) + static_cast<float>(kernel.offset);
      // The offset was added as a float before this rounding, as in the filter, so it can take
      // part in a tie.
      ASSERT_EQ(dst.at(x, y, c), std::clamp<float>(std::rint(value), 0, isByte ? 255 : 32767))
          << size.width << " x " << size.height << ", pixel " << x << " of " << width << ", row "
          << y;
    }
  }
}

TEST(GeneralFilterOfIntegers, FollowsFixedSummationOrders) {
  using P = const Products&;
  // Adds eight products in four chains of two, and then the chains in pairs. The longer orders
  // below build on it.
  const auto groupOf8 = [](P p) {
    return (p.onto(p[5], 4) + p.onto(p[6], 7)) + (p.onto(p[3], 2) + p.onto(p[0], 1));
  };
  // Rows have one order for steps of 8 pixels, another one for the last of these, and a third one
  // for the remaining pixels.
  const auto inside = [](P p) { return p.onto(p[1], 2, 0); };
  const auto last = [](P p) { return p.onto(p[0], 1, 2); };
  // Of 24 columns, 3 is in an early step of 8 and 20 in the last one. In a row of 27, column 25 is
  // among the 3 remaining pixels.
  expectOrder<int16_t>({{3, 1}, 1, 24, 3, inside});
  expectOrder<int16_t>({{3, 1}, 1, 24, 20, last});
  expectOrder<int16_t>({{3, 1}, 1, 27, 25, [](P p) { return p.onto(p[1], 0, 2); }});
  // Column 186 is summed in a different order here than in the next line, just because the region
  // has another width.
  expectOrder<int16_t>({{3, 1}, 1, 196, 186, last});
  expectOrder<int16_t>({{3, 1}, 1, 208, 186, inside});
  expectOrder<int16_t>({{3, 1}, 1, 300, 125, inside});  // at the end of a tile
  expectOrder<int16_t>({{10, 1}, 1, 16, 5, [&](P p) { return p.onto(groupOf8(p), 8, 9); }});
  // In the last step, product 8 is rounded by itself before it is added, while the line above adds
  // it with a single rounding.
  expectOrder<int16_t>({{10, 1}, 1, 16, 9, [&](P p) { return p.onto(p[8] + groupOf8(p), 9); }});
  // The last element of an odd row has a summation order of its own.
  expectOrder<int16_t>({{1, 4}, 3, 10, 8, [](P p) { return p.onto(p[1], 0) + p.onto(p[3], 2); }});
  // 9 pixels of 3 channels are 27 elements. The comparison uses the last channel, so column 8 is
  // element 26, the last one.
  expectOrder<int16_t>({{1, 4}, 3, 9, 8, [](P p) { return p.onto(p[2], 1) + p.onto(p[3], 0); }});

  expectOrder<uint8_t>({{8, 1}, 1, 20, 9, groupOf8});
  expectOrder<uint8_t>({{8, 1}, 1, 20, 17, [](P p) {
                          return (p.onto(p[0], 7, 5) + p.onto(p[6], 4)) + p.onto(p[3], 2, 1);
                        }});
  expectOrder<uint8_t>({{1, 8}, 1, 20, 9, [](P p) {
                          return (p.onto(p[6], 2) + p.onto(p[7], 3)) +
                                 (p.onto(p[4], 0) + p.onto(p[5], 1));
                        }});
  // The ninth column comes after all groups of 8.
  expectOrder<uint8_t>({{9, 2}, 1, 20, 9, [&](P p) {
                          // Tap 8 is the ninth column of the first row and tap 17 that of the
                          // second. Both are left out here and added at the end.
                          const float both = (p.onto(groupOf8(p), 14, 13) + p.onto(p[15], 16)) +
                                             (p.onto(p[12], 11) + p.onto(p[9], 10));
                          return p.onto(both, 8, 17);
                        }});
}

// Covers all summation orders. As in expectOrder, sums are large and differ little, so that many
// are next to a tie.
template <typename T>
uint32_t checksumOfOrders(int channels) {
  constexpr bool isByte = sizeof(T) == 1;
  Checksum checksum;
  // Up to 17 taps cover whole groups of 8 with every possible remainder, in one row, one column
  // and two rows.
  for (int taps = 1; taps <= 17; ++taps) {
    for (NuqSize size : {NuqSize{taps, 1}, {1, taps}, {taps, 2}}) {
      TestImage<float> numbers({size.width, size.height}, 1);
      // The checksums below require the same numbers in each run, so this doesn't use the random
      // engine.
      fillReproducibly(numbers);
      Kernel<float> kernel = {.size = size};
      float sum = 0;
      numbers.forEach([&](int x, int y, int) {
        const float share = 1 + numbers.at(x, y) / 2048;
        kernel.coefficients.push_back(
            share * (isByte ? 300 : 1) / static_cast<float>(size.width * size.height));
        sum += 200 * kernel.coefficients.back();
      });
      if (isByte) kernel.offset = 128 - static_cast<int>(sum);
      // A width of 39 leaves 7 pixels after four steps of 8, so that the orders for the ends of
      // rows count as well.
      const Geometry geometry = {39, 40};
      Neighbourhood<T> src(geometry, channels, Mask(size), nuqBorderReplicate);
      fillReproducibly(src.image());
      src.image().forEach([&](int x, int y, int c) {
        const int pixel = src.image().at(x, y, c);
        src.image().set(x, y, c, static_cast<T>(isByte ? 200 + pixel % 2 : pixel % 20000));
      });
      TestImage<T> dst(geometry, channels);
      EXPECT_EQ(filter(src, dst, kernel), nuqOk);
      checksum.add(dst);
    }
  }
  return checksum.value();
}

TEST(GeneralFilterOfIntegers, ReproducesAllSummationOrders) {
  // These numbers cover the loops, sizes and pixels of checksumOfOrders too. A change to any of
  // them requires new checksums, even if the filters stay the same.
  EXPECT_EQ(checksumOfOrders<uint8_t>(1), 2301793788);
  EXPECT_EQ(checksumOfOrders<uint8_t>(3), 497065278);
  EXPECT_EQ(checksumOfOrders<int16_t>(1), 2418024137);
  EXPECT_EQ(checksumOfOrders<int16_t>(3), 4196225329);
  EXPECT_EQ(checksumOfOrders<uint16_t>(1), 3249654356);
}

// Under sparse masks, products with 0 are skipped. The second mask has coefficients too small to
// change a sum instead of the zeros, so all its products are added. Coefficients and pixels are
// odd, so that no product lies midway between two floats: there, the small coefficients would
// change the rounding. As in checksumOfOrders, many sums are next to a tie.
template <typename T>
void expectZerosToBeSkipped() {
  constexpr bool isByte = sizeof(T) == 1;
  for (NuqSize size : {NuqSize{9, 9}, {21, 1}, {1, 30}}) {
    for (int channels : {1, 3}) {
      TestImage<float> numbers({size.width, size.height}, 1);
      fillReproducibly(numbers);
      Kernel<float> kernel = {.size = size}, full = kernel;
      float sum = 0;
      numbers.forEach([&](int x, int y, int) {
        // Seven positions in a row out of every 27 are kept, starting with position 7: these are 7
        // to 13, then 34 to 40, and so on. The mask of 21 columns has 7 zeros on either side.
        const bool isZero = (y * size.width + x + 20) % 27 >= 7;
        const float number = (1 + numbers.at(x, y) / 2048) * (isByte ? 60 : 0.3F);
        // Sets the lowest bit of the float, so that its significand is odd.
        const auto coefficient = std::bit_cast<float>(std::bit_cast<int32_t>(number) | 1);
        kernel.coefficients.push_back(isZero ? 0 : coefficient);
        // This becomes the smallest positive float, which isn't 0 and so isn't skipped, but is
        // lost in rounding when added to a sum of ordinary size.
        full.coefficients.push_back(isZero ? 1e-45F : coefficient);
        sum += 200.5F * kernel.coefficients.back();
      });
      // Both kernels get the same offset, since only the zeros may distinguish them.
      if (isByte) kernel.offset = full.offset = 128 - static_cast<int>(sum);
      const Geometry geometry = {150, 200};
      Neighbourhood<T> src(geometry, channels, Mask(size), nuqBorderReplicate);
      src.image().forEach([&](int x, int y, int c) {
        const int pixel = src.image().at(x, y, c);
        // The remainder is taken before the lowest bit is set, so words become odd numbers between
        // -19999 and 19999.
        src.image().set(x, y, c, static_cast<T>(isByte ? 200 + pixel % 2 : pixel % 20000 | 1));
      });
      TestImage<T> dst(geometry, channels), expected = dst;
      EXPECT_EQ(filter(src, dst, kernel), nuqOk);
      EXPECT_EQ(filter(src, expected, full), nuqOk);
      EXPECT_SAME_IMAGE(dst, expected) << size.width << " x " << size.height;
    }
  }
}

TEST(GeneralFilterOfIntegers, SkipsZeros) {
  expectZerosToBeSkipped<uint8_t>();
  expectZerosToBeSkipped<int16_t>();
}

// Narrow regions have a summation order of their own, and only they follow the spec's rounding
// mode.
template <typename T>
void expectNarrow(int channels, int width, const Kernel<float>& kernel) {
  const Geometry geometry = {width, 40, Placement::EndsAtGuard};
  const Neighbourhood<T> src(geometry, channels, Mask(kernel.size), nuqBorderInMemoryAll);
  TestImage<T> dst(geometry, channels), expected = dst;
  // The number of partial sums that a row of the mask is split into. Masks with fewer columns than
  // this are summed tap by tap.
  const int lanes = channels == 1 ? 16 : 8;
  expected.forEach([&](int x, int y, int c) {
    const Products products = productsAt(src, kernel, x, y, c);
    float sum = 0;
    for (int line = 0; line < kernel.size.height; ++line) {
      const int first = line * kernel.size.width;
      int tap = 0;
      if (kernel.size.width >= lanes) {
        // The total of the rows above goes into the first partial sum, and the others start at 0.
        // It thus takes part in the additions of this row from the beginning.
        float sums[16] = {sum};
        // Covers whole groups only: of 35 columns, 32 are added here, and 3 remain for the loop
        // below.
        for (; tap < kernel.size.width / lanes * lanes; ++tap) {
          sums[tap % lanes] = products.onto(sums[tap % lanes], first + tap);
        }
        // Adds the upper half of the sums to the lower half until one is left. With 8 sums, the
        // distances are 4, 2 and 1.
        for (int half = lanes / 2; half > 0; half /= 2) {
          for (int i = 0; i < half; ++i) sums[i] += sums[i + half];
        }
        sum = sums[0];
      }
      for (; tap < kernel.size.width; ++tap) {
        // With one channel, the product is rounded before it is added. With more channels, there
        // is a single rounding for both.
        sum = channels == 1 ? sum + products[first + tap] : products.onto(sum, first + tap);
      }
    }
    // The addition is done in floats and rounded as such. Only its result is converted to double.
    const double value = sum + static_cast<float>(kernel.offset);
    const double result = kernel.mode == nuqRoundZero          ? std::trunc(value)
                          : kernel.mode == nuqRoundNearestEven ? std::rint(value)
                                                               : std::round(value);
    using Limits = std::numeric_limits<T>;
    expected.set(x, y, c, static_cast<T>(std::clamp<double>(result, Limits::min(), Limits::max())));
  });
  EXPECT_EQ(filter(src, dst, kernel), nuqOk);
  ASSERT_SAME_IMAGE(dst, expected)
      << channels << " channels, width " << width << ", " << kernel.size.width << " columns, mode "
      << kernel.mode;
}

TEST(GeneralFilterOfIntegers, RoundsNarrowRegionsAsTheSpecSays) {
  // Masks of 15 columns are below the 16 partial sums for one channel, but above the 8 for
  // several. Those of 35 leave a remainder of 3 in both cases.
  for (NuqSize size : {NuqSize{1, 1}, {3, 3}, {9, 2}, {15, 1}, {35, 2}, {300, 2}}) {
    for (NuqRoundMode mode : {nuqRoundZero, nuqRoundNearestEven, nuqRoundHalfAwayFromZero}) {
      // Multiples of 1/8 lead to ties; other coefficients show the summation order.
      for (bool hasHalves : {true, false}) {
        Kernel<float> kernel = {.size = size, .mode = mode};
        std::uniform_real_distribution<float> numbers(-0.5, 1);
        for (int i = 0; i < size.width * size.height; ++i) {
          const float number = numbers(randomEngine());
          kernel.coefficients.push_back(hasHalves ? std::rint(number * 8) / 8 : number);
        }
        for (int channels : {1, 3, 4}) {
          for (int width : {1, 2, 7}) {
            kernel.offset = 0;
            expectNarrow<int16_t>(channels, width, kernel);
            kernel.offset = -13;
            expectNarrow<uint8_t>(channels, width, kernel);
            expectNarrow<uint16_t>(channels, width, kernel);
          }
        }
        // With 4 channels, a region of bytes still follows the rules for narrow ones at 8 pixels.
        expectNarrow<uint8_t>(4, 8, kernel);
      }
    }
  }
}

TEST(GeneralFilterOfIntegers, RoundsOtherRegionsAsTheThreadDoes) {
  constexpr float notANumber = std::numeric_limits<float>::quiet_NaN();
  struct Case {
    float coefficient;
    int offset, toNearest, towardZero;
  };
  const auto expectAll = [&]<typename T>(T, const std::vector<Case>& cases) {
    for (const auto& [coefficient, offset, nearest, zero] : cases) {
      for (NuqSize size : {NuqSize{1, 1}, {2, 2}}) {
        // The kernel's mode must have no effect here. With a coefficient of 0.5, 5 * 0.5 = 2.5
        // would become 3 if ties went away from zero, but 2 is expected.
        Kernel<float> kernel = {.size = size, .mode = nuqRoundHalfAwayFromZero, .offset = offset};
        kernel.coefficients.assign(size.width * size.height, 0);
        // One coefficient on constant pixels makes the result independent of the mask's position,
        // so both sizes share the expected values.
        kernel.coefficients[0] = coefficient;
        const Geometry geometry = {9, 3, Placement::EndsAtGuard};
        Neighbourhood<T> src(geometry, 1, Mask(size), nuqBorderInMemoryAll);
        src.image().fillWith({5});
        TestImage<T> dst(geometry, 1);
        EXPECT_EQ(filter(src, dst, kernel), nuqOk);
        EXPECT_EQ(dst.at(3, 1), static_cast<T>(nearest)) << coefficient;
        // From here to the end of the loop body, the thread rounds toward zero. The second run
        // also sets up its spec in this mode.
        const FloatScope scope(towardZero);
        filter(src, dst, kernel);
        EXPECT_EQ(dst.at(3, 1), static_cast<T>(zero)) << coefficient;
      }
    }
  };
  // The second line is 5 * 0.3 + 10 = 11.5, which becomes 12 or 11. Sums beyond the range are
  // clamped, and a NaN gives the largest byte.
  expectAll(uint8_t(), {{0.5, 0, 2, 2},
                        {0.3, 10, 12, 11},
                        {0.58, 0, 3, 2},
                        {1e30, 0, 255, 255},
                        {-1e30, 0, 0, 0},
                        {notANumber, 0, 255, 255}});
  expectAll(int16_t(), {{-0.58, 0, -3, -2},
                        {1e30, 0, 32767, 32767},
                        {-1e30, 0, -32768, -32768},
                        {notANumber, 0, 32767, 32767}});
  // Unlike for the other two types, a NaN becomes 0 here. In the first case, 5 * 0.58 - 2 = 0.9
  // shows that the offset is added before rounding.
  expectAll(uint16_t(),
            {{0.58, -2, 1, 0}, {1e30, 0, 65535, 65535}, {-1e30, 0, 0, 0}, {notANumber, 0, 0, 0}});
}

}  // namespace
}  // namespace nuqi::test
