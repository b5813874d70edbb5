// Random noise, added to images in place.
#include <nuqi/noise.h>

#include <algorithm>
#include <cmath>
#include <limits>

#include "core/check.h"
#include "core/convert_loop.h"
#include "core/scalar_math.h"

namespace nuqi {
namespace {

// Noise is generated in blocks of this many values, whatever the width of the rows.
constexpr int blockSize = 512;

// Random 32-bit words: the sum of a subtract-with-borrow generator and a linear congruential one.
// Only the first of these depends on the seed, and its last word is the seed of the next call.
class RandomWords {
 public:
  explicit RandomWords(uint32_t seed)
      : newest_(seed), middle_(congruent(newest_)), oldest_(congruent(middle_)) {}

  uint32_t seed() const { return newest_; }

  // Draws at least one word.
  void draw(int32_t* words, int count) {
    // A copy that the stores can't change.
    RandomWords state = *this;
    int i = 0;
    do {
      words[i] = state.next();
    } while (++i < count);
    *this = state;
  }

 private:
  static uint32_t congruent(uint32_t word) { return 69069 * word + 1013904243; }

  NUQI_INLINE int32_t next() {
    const uint32_t difference = middle_ - oldest_ - borrow_;
    borrow_ = difference >> 31;
    oldest_ = middle_;
    middle_ = newest_;
    newest_ = difference - 18 * borrow_;
    congruential_ = congruent(congruential_);
    return static_cast<int32_t>(newest_ + congruential_);
  }

  uint32_t newest_, middle_, oldest_;
  uint32_t borrow_ = 1;
  uint32_t congruential_ = 0x436CBAE9;
};

// Normally distributed values. Each random point inside the unit circle gives two of them.
struct GaussianNoise {
  static constexpr int rounding = _MM_FROUND_TO_ZERO;
  static constexpr bool writesAlpha = false;

  double mean, deviation;

  // If count is odd, one more value is written.
  template <bool hasAlpha>
  void make(RandomWords& random, double* values, int count) const {
    constexpr double toUnit = 0x1.FFFFFFFFFFD09p-32;
    double x[blockSize / 2], y[blockSize / 2], square[blockSize / 2], factor[blockSize / 2];
    const int needed = (count + 1) / 2;
    // Draws no more points than are still missing, so that the last point used determines the seed.
    for (int found = 0; found < needed;) {
      const int drawn = needed - found;
      int32_t words[blockSize];
      random.draw(words, 2 * drawn);
      for (int i = 0; i < drawn; ++i) {
        x[found] = toUnit * words[2 * i];
        y[found] = toUnit * words[2 * i + 1];
        square[found] = std::fma(y[found], y[found], x[found] * x[found]);
        found += square[found] < 1 && square[found] != 0;
      }
    }
    for (int i = 0; i < needed; ++i) factor[i] = ownScalarLn_64f(square[i]);
    const auto factorOf =
        [](Register<double> logarithm, Register<double> squared) NUQI_INLINE_LAMBDA {
          return toRegister(_mm256_sqrt_pd(-2 * logarithm.doubles() / squared.doubles()));
        };
    convertRow(factor, needed, factorOf, factor, square);
    const auto scaled =
        [this](Register<double> scale, Register<double> coordinate) NUQI_INLINE_LAMBDA {
          return toRegister(
              fma(scale.doubles(), coordinate.doubles() * deviation, _mm256_set1_pd(mean)));
        };
    convertRow(x, needed, scaled, factor, x);
    convertRow(y, needed, scaled, factor, y);
    for (int i = 0; i < needed; ++i) {
      values[2 * i] = x[i];
      values[2 * i + 1] = y[i];
    }
  }
};

// Values that are uniformly distributed between two bounds, which may be in either order.
template <int roundingMode>
struct UniformNoise {
  static constexpr int rounding = roundingMode;
  static constexpr bool writesAlpha = true;  // adds 0 to it, which turns -0 into 0

  double span, middle;

  template <typename T>
  UniformNoise(T low, T high)
      : span(static_cast<double>(high - low) * 0x1.0000000000007p-32),
        middle(static_cast<double>(low + high) * 0.5) {}

  template <bool hasAlpha>
  void make(RandomWords& random, double* values, int count) const {
    int32_t words[blockSize];
    random.draw(words, count);
    const auto scaled = [this](Register<double> word) NUQI_INLINE_LAMBDA {
      return toRegister(fma(word.doubles(), _mm256_set1_pd(span), _mm256_set1_pd(middle)));
    };
    convertRow(values, count, scaled, words);
    // With alpha, the third channel is computed without fma, and so rounded twice.
    for (int i = 2; hasAlpha && i < count; i += 3) values[i] = words[i] * span + middle;
  }
};

// Spreads the values for three channels to four, with zeros for alpha.
void makeRoomForAlpha(double* values, int pixels) {
  for (int i = pixels - 1; i >= 0; --i) {
    values[4 * i + 3] = 0;
    for (int c = 2; c >= 0; --c) values[4 * i + c] = values[3 * i + c];
  }
}

template <bool hasAlpha, typename T, typename Noise>
void addNoise(Image<T> image, const Region& region, const Noise& noise, uint32_t* seed) {
  constexpr int elements = hasAlpha ? 4 : 1, samples = hasAlpha ? 3 : 1;
  constexpr Layout layout = hasAlpha && !Noise::writesAlpha ? Layout::AC4 : Layout::C1;
  const auto add = [](Register<double> old, Register<double> value) NUQI_INLINE_LAMBDA {
    if constexpr (std::is_integral_v<T>) {
      return old +
             toRegister(_mm256_round_pd(value.doubles(), Noise::rounding | _MM_FROUND_NO_EXC));
    } else {
      return old + toRegister(_mm256_cvtps_pd(_mm256_cvtpd_ps(value.doubles())));
    }
  };

  RandomWords random(*seed);
  double values[blockSize];
  int64_t missing = region.width * region.height;
  int used = 0, made = 0;
  for (int64_t y = 0; y < region.height; ++y) {
    for (int64_t x = 0; x < region.width;) {
      if (used == made) {
        used = 0;
        made = static_cast<int>(std::min<int64_t>(missing, blockSize / elements));
        missing -= made;
        noise.template make<hasAlpha>(random, values, made * samples);
        if constexpr (hasAlpha) makeRoomForAlpha(values, made);
      }
      const int64_t count = std::min<int64_t>(made - used, region.width - x);
      T* const pixels = image.row(y) + x * elements;
      convertPixels<layout>(
          Image<T>{pixels, 0}, {count * elements / elementsOf(layout), 1}, add,
          Image<const T>{pixels, 0}, Image<const double>{values + used * elements, 0});
      x += count;
      used += static_cast<int>(count);
    }
  }
  *seed = random.seed();
}

// C3 and C4 check the width first, and their rows must have fewer than 2^31 elements.
template <Layout layout>
NuqStatus checkArguments(const void* srcDst, int32_t step, const Region& region,
                         const uint32_t* seed) {
  constexpr bool isFlattened = layout == Layout::C3 || layout == Layout::C4;
  const bool isTooWide =
      isFlattened && region.width * elementsOf(layout) > std::numeric_limits<int32_t>::max();
  return firstError(isFlattened ? atLeastOne(region.width) : nuqOk, notNull(srcDst, seed),
                    notEmpty(region), isTooWide ? nuqErrSize : nuqOk, positiveSteps(step));
}

template <Layout layout, typename T>
NuqStatus addGaussian(T* srcDst, int32_t step, NuqSize size, T mean, T deviation, uint32_t* seed) {
  if (NuqStatus status = checkArguments<layout>(srcDst, step, size, seed)) return status;
  const GaussianNoise noise = {static_cast<double>(mean), static_cast<double>(deviation)};
  addNoise<layout == Layout::AC4>(Image<T>{srcDst, step}, flatRegion(layout, size), noise, seed);
  return nuqOk;
}

template <Layout layout, typename T>
NuqStatus addUniform(T* srcDst, int32_t step, NuqSize size, T low, T high, uint32_t* seed) {
  if (NuqStatus status = checkArguments<layout>(srcDst, step, size, seed)) return status;
  const Image<T> image{srcDst, step};
  const Region region = flatRegion(layout, size);
  // Uniform noise is only truncated in C1 images with a single column.
  if (layout == Layout::C1 && region.width == 1) {
    addNoise<false>(image, region, UniformNoise<_MM_FROUND_TO_ZERO>(low, high), seed);
  } else {
    addNoise<layout == Layout::AC4>(
        image, region, UniformNoise<_MM_FROUND_CUR_DIRECTION>(low, high), seed);
  }
  return nuqOk;
}

}  // namespace
}  // namespace nuqi

using namespace nuqi;

#define LAYOUT(type, T, layout)                                                           \
  NuqStatus nuqiAddRandGauss_##type##_##layout##IR(                                       \
      T* srcDst, int32_t srcDstStep, NuqSize roiSize, T mean, T stdDev, uint32_t* seed) { \
    return addGaussian<Layout::layout>(srcDst, srcDstStep, roiSize, mean, stdDev, seed);  \
  }                                                                                       \
  NuqStatus nuqiAddRandUniform_##type##_##layout##IR(                                     \
      T* srcDst, int32_t srcDstStep, NuqSize roiSize, T low, T high, uint32_t* seed) {    \
    return addUniform<Layout::layout>(srcDst, srcDstStep, roiSize, low, high, seed);      \
  }
#define TYPE(type, T) \
  LAYOUT(type, T, C1) \
  LAYOUT(type, T, C3) \
  LAYOUT(type, T, C4) \
  LAYOUT(type, T, AC4)

TYPE(8u, uint8_t)
TYPE(16u, uint16_t)
TYPE(16s, int16_t)
TYPE(32f, float)
