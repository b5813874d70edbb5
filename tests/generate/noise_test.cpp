/*
 * Recomputes the noise with a model of its own and compares images exactly, along with the seeds
 * that the calls leave behind. Words supplies the random words, expectNoise() walks through the
 * elements of each image in order, and the Gaussian and uniform helpers pass it a rule that turns
 * words into noise. The order matters, because every rule draws from the same stream. Further
 * tests fix a few literal results, measure the distribution, and check which errors are reported.
 */
#include <nuqi/noise.h>

#include <cmath>

#include "tests/support/test_image.h"

namespace nuqi::test {
namespace {

// The random words that follow from a seed.
class Words {
 public:
  // The seed becomes the newest of the three words in the history, and the older two are derived
  // from it. The unsigned arithmetic wraps around at 2^32.
  explicit Words(uint32_t seed) : history_{0, 0, seed} {
    history_[1] = 69069 * history_[2] + 1013904243;
    history_[0] = 69069 * history_[1] + 1013904243;
  }
  int32_t next() {
    // A difference with its top bit set counts as a borrow, which costs another 18 here and 1 in
    // the next call. The history keeps this word without the congruential part. For seed 0, the
    // first word is 89601512 and the result is -2143376656, which a uniform range of 0 to 255
    // turns into 0.24 and thus into pixel 0.
    uint32_t word = history_[1] - history_[0] - (isBorrowing_ ? 1 : 0);
    isBorrowing_ = static_cast<int32_t>(word) < 0;
    if (isBorrowing_) word -= 18;
    history_ = {history_[1], history_[2], word};
    congruential_ = 69069 * congruential_ + 1013904243;
    return static_cast<int32_t>(word + congruential_);
  }
  // Only the newest word is handed on. The borrow and the congruential state start afresh in each
  // call, so two calls in a row do not continue one stream.
  uint32_t seed() const { return history_[2]; }

 private:
  std::array<uint32_t, 3> history_;
  bool isBorrowing_ = true;
  uint32_t congruential_ = 0x436CBAE9;
};

template <typename T>
T saturated(double value) {
  if constexpr (std::is_same_v<T, float>) return static_cast<float>(value);
  // Clamping must come first, since converting a double outside of the range of T is undefined.
  return static_cast<T>(
      std::clamp<double>(value, std::numeric_limits<T>::min(), std::numeric_limits<T>::max()));
}

// Adds noise to images in all geometries. makeRule(words, width) returns the rule, which is called
// with the channel of each element in turn.
template <typename T, typename Add, typename MakeRule>
void expectNoise(int channels, int noisy, const char* name, Add add, MakeRule makeRule) {
  // The seed is not reset between geometries, so each image starts with the seed that the previous
  // call stored.
  uint32_t seed = 1;
  for (const Geometry& geometry : topDownGeometries(geometries({1, 2, 3, 17, 64, 515}))) {
    TestImage<T> image(geometry, channels), expected = image;
    Words words(seed);
    auto rule = makeRule(words, geometry.width);
    // The rule keeps state and must be called once for each noisy element, in the order of the
    // library. Elements beyond the noisy channels use up no words.
    expected.forEach(
        [&](int x, int y, int c) {
          const double noise = rule(c);
          if constexpr (std::is_same_v<T, float>) {
            // For floats, the noise is rounded to float before the sum is, and these two roundings
            // decide the last bit.
            expected.set(x, y, c, image.at(x, y, c) + static_cast<float>(noise));
          } else {
            expected.set(x, y, c, saturated<T>(image.at(x, y, c) + noise));
          }
        },
        noisy);
    ASSERT_EQ(add(image.pixels(), image.step(), image.size(), &seed), nuqOk);
    ASSERT_SAME_IMAGE(image, expected) << name << ", " << geometry;
    ASSERT_EQ(seed, words.seed()) << name << ", " << geometry;
  }
}

template <typename T, typename Add>
void expectGaussian(int channels, int noisy, const char* name, Add add) {
  const T mean = 20, deviation = 55;
  expectNoise<T>(
      channels, noisy, name,
      [=](T* pixels, int step, NuqSize size, uint32_t* seed) {
        return add(pixels, step, size, mean, deviation, seed);
      },
      [=](Words& words, int) {
        // Each computation yields two values, so the rule keeps the pair between calls. The flag
        // starts as true, so that the first call flips it and computes a pair. A value left over
        // at the end of an image is dropped.
        return [=, &words, pair = std::array<double, 2>{}, isSecond = true](int) mutable {
          isSecond = !isSecond;
          if (!isSecond) {
            double x, y, square;
            // This is the polar method: x and y lie between about -1 and 1, and points outside of
            // the unit circle are drawn again. A square of 0 must be excluded, too, because of the
            // logarithm and the division. Each attempt takes two words, so the number of words
            // varies.
            do {
              x = 4.656612873077e-10 * words.next();
              y = 4.656612873077e-10 * words.next();
              square = std::fma(y, y, x * x);
            } while (square >= 1 || square == 0);
            const double factor = std::sqrt(-2 * std::log(square) / square);
            pair = {std::fma(factor, x * deviation, mean), std::fma(factor, y * deviation, mean)};
          }
          // Integer types drop the fraction of the noise toward zero before it is added to the
          // pixel.
          return std::is_integral_v<T> ? std::trunc(pair[isSecond]) : pair[isSecond];
        };
      });
}

template <typename T, typename Add>
void expectUniform(int channels, int noisy, const char* name, Add add) {
  const T low = 3, high = 120;
  expectNoise<T>(
      channels, noisy, name,
      [=](T* pixels, int step, NuqSize size, uint32_t* seed) {
        return add(pixels, step, size, low, high, seed);
      },
      [=](Words& words, int width) {
        // The factor is about 2^-32, and words range from -2^31 to 2^31. For 3 and 120, the noise
        // is thus 61.5 plus or minus 58.5.
        const double span = (high - low) * 2.3283064365387e-10, middle = (low + high) * 0.5;
        return [=, &words](int channel) {
          const double word = words.next();
          // Beside an alpha channel, the third channel is multiplied and added with two roundings
          // instead of one, which can change the last bit of floats.
          const bool isFused = noisy == channels || channel < 2;
          const double noise = isFused ? std::fma(word, span, middle) : word * span + middle;
          if (std::is_same_v<T, float>) return noise;
          // Single columns of one channel are truncated, while all others are rounded to nearest.
          // This is why the column in IsFixedForEachSeed has 53 and 102 where the row has 54 and
          // 103.
          return channels == 1 && width == 1 ? std::trunc(noise) : std::nearbyint(noise);
        };
      });
}

#define EXPECT_NOISE(T, type, layout)                                     \
  expectGaussian<T>(layout.channels, layout.processed, #type "_" #layout, \
                    nuqiAddRandGauss_##type##_##layout##IR);              \
  expectUniform<T>(layout.channels, layout.processed, #type "_" #layout,  \
                   nuqiAddRandUniform_##type##_##layout##IR);
#define EXPECT_NOISE_IN_ALL_LAYOUTS(T, type) \
  EXPECT_NOISE(T, type, C1)                  \
  EXPECT_NOISE(T, type, C3)                  \
  EXPECT_NOISE(T, type, C4)                  \
  EXPECT_NOISE(T, type, AC4)

TEST(Noise, IsAddedInAllTypesAndLayouts) {
  EXPECT_NOISE_IN_ALL_LAYOUTS(uint8_t, 8u);
  EXPECT_NOISE_IN_ALL_LAYOUTS(uint16_t, 16u);
  EXPECT_NOISE_IN_ALL_LAYOUTS(int16_t, 16s);
  EXPECT_NOISE_IN_ALL_LAYOUTS(float, 32f);
}

TEST(Noise, IsFixedForEachSeed) {
  uint8_t gaussian[4] = {}, row[4] = {}, column[4] = {};
  uint32_t gaussianSeed = 0, rowSeed = 0, columnSeed = 0;
  EXPECT_EQ(nuqiAddRandGauss_8u_C1IR(gaussian, 4, {4, 1}, 128, 20, &gaussianSeed), nuqOk);
  EXPECT_EQ(nuqiAddRandUniform_8u_C1IR(row, 4, {4, 1}, 0, 255, &rowSeed), nuqOk);
  EXPECT_EQ(nuqiAddRandUniform_8u_C1IR(column, 1, {1, 4}, 0, 255, &columnSeed), nuqOk);
  const uint8_t expectedGaussian[4] = {101, 119, 112, 153};
  const uint8_t expectedRow[4] = {0, 33, 54, 103}, expectedColumn[4] = {0, 33, 53, 102};
  EXPECT_EQ(std::memcmp(gaussian, expectedGaussian, 4), 0);
  EXPECT_EQ(std::memcmp(row, expectedRow, 4), 0);
  EXPECT_EQ(std::memcmp(column, expectedColumn, 4), 0);
  // Both images took four words, so they end with the same seed although their pixels differ.
  EXPECT_EQ(rowSeed, columnSeed);
}

TEST(Noise, HasTheExpectedDistribution) {
  constexpr int width = 1000, count = width * width;
  struct Moments {
    double mean, deviation, kurtosis, lowest, highest;
  };
  const auto momentsOf = [](auto add, float first, float second) {
    std::vector<float> pixels(count);
    uint32_t seed = 7;
    EXPECT_EQ(add(pixels.data(), width * 4, NuqSize{width, width}, first, second, &seed), nuqOk);
    double sum = 0, squares = 0, fourths = 0;
    for (float pixel : pixels) sum += pixel;
    const double mean = sum / count;
    for (float pixel : pixels) squares += std::pow(pixel - mean, 2);
    for (float pixel : pixels) fourths += std::pow(pixel - mean, 4);
    const auto [lowest, highest] = std::minmax_element(pixels.begin(), pixels.end());
    // The kurtosis is the mean fourth power divided by the squared variance. It is 3 for a normal
    // distribution and 1.8 for a uniform one, which tells the two apart even if mean and deviation
    // agree.
    return Moments{
        mean, std::sqrt(squares / count), fourths * count / squares / squares, *lowest, *highest};
  };
  // The tolerances are five times the standard error for a million samples.
  const Moments gaussian = momentsOf(nuqiAddRandGauss_32f_C1IR, 10, 2);
  EXPECT_NEAR(gaussian.mean, 10, 0.01);
  EXPECT_NEAR(gaussian.deviation, 2, 0.007);
  EXPECT_NEAR(gaussian.kurtosis, 3, 0.025);
  // The limits are given in reverse on purpose of the comparison below: the range is still -3 to
  // 5, with a mean of 1 and a width of 8.
  const Moments uniform = momentsOf(nuqiAddRandUniform_32f_C1IR, 5, -3);
  EXPECT_NEAR(uniform.mean, 1, 0.012);
  EXPECT_NEAR(uniform.deviation, 8 / std::sqrt(12), 0.006);
  EXPECT_NEAR(uniform.kurtosis, 1.8, 0.01);
  EXPECT_GE(uniform.lowest, -3);
  EXPECT_LT(uniform.lowest, -2.999);
  EXPECT_LE(uniform.highest, 5);
  EXPECT_GT(uniform.highest, 4.999);
}

TEST(Noise, AddsZeroToFloatAlphasOnlyIfUniform) {
  // Adding 0 to -0.0 gives +0.0, so the sign bit shows whether the alpha was written at all.
  float pixel[4] = {0, 0, 0, -0.0f};
  uint32_t seed = 1;
  EXPECT_EQ(nuqiAddRandGauss_32f_AC4IR(pixel, 16, {1, 1}, 0, 1, &seed), nuqOk);
  EXPECT_TRUE(std::signbit(pixel[3]));
  EXPECT_EQ(nuqiAddRandUniform_32f_AC4IR(pixel, 16, {1, 1}, 0, 1, &seed), nuqOk);
  EXPECT_FALSE(std::signbit(pixel[3]));
}

TEST(Noise, RejectsInvalidArgumentsAndKeepsImageAndSeed) {
  uint8_t pixels[4] = {1, 2, 3, 4}, before[4] = {1, 2, 3, 4};
  uint32_t seed = 5;
  const struct {
    uint8_t* image;
    int32_t step;
    NuqSize size;
    uint32_t* seed;
    // The two columns differ where the order of checks does: with a null image of width 0, the
    // first group reports the pointer and the second the size.
    NuqStatus plain, flattened;  // for C1 and AC4, and for C3 and C4
  } cases[] = {
      {nullptr, 4, {1, 1}, &seed, nuqErrNullPointer, nuqErrNullPointer},
      {pixels, 4, {1, 1}, nullptr, nuqErrNullPointer, nuqErrNullPointer},
      {nullptr, 4, {0, 1}, &seed, nuqErrNullPointer, nuqErrSize},
      {pixels, 0, {1, 0}, &seed, nuqErrSize, nuqErrSize},
      {pixels, 0, {-1, 1}, &seed, nuqErrSize, nuqErrSize},
      {pixels, 0, {1, 1}, &seed, nuqErrStep, nuqErrStep},
      // In 32 bits, three and four times this width wrap around to small values.
      {pixels, 0, {0x55555556, 1}, &seed, nuqErrStep, nuqErrSize},
  };
  for (const auto& [image, step, size, seedAddress, plain, flattened] : cases) {
    const auto expect = [&, &image = image, &step = step, &size = size,
                         &address = seedAddress](auto add, NuqStatus status) {
      EXPECT_EQ(add(image, step, size, 1, 2, address), status);
    };
    expect(nuqiAddRandGauss_8u_C1IR, plain);
    expect(nuqiAddRandGauss_8u_AC4IR, plain);
    expect(nuqiAddRandGauss_8u_C3IR, flattened);
    expect(nuqiAddRandUniform_8u_C1IR, plain);
    expect(nuqiAddRandUniform_8u_AC4IR, plain);
    expect(nuqiAddRandUniform_8u_C4IR, flattened);
  }
  EXPECT_EQ(std::memcmp(pixels, before, sizeof pixels), 0);
  EXPECT_EQ(seed, 5u);
}

}  // namespace
}  // namespace nuqi::test
