#include <nuqi/histogram.h>

#include <cmath>
#include <memory>

#include "core/float_environment.h"
#include "tests/support/exact_buffer.h"
#include "tests/support/test_image.h"
#include "tests/support/traps.h"

namespace nuqi::test {
namespace {

using Levels = std::vector<std::vector<float>>;

// A spec and a work buffer, both of exactly the reported size.
class Histogram {
 public:
  // Takes the levels of each channel.
  Histogram(NuqDataType type, const Levels& levels) {
    allocate(type, levels);
    std::vector<const float*> pointers;
    for (const auto& list : levels) pointers.push_back(list.data());
    EXPECT_EQ(nuqiHistogramInit(type, pointers.data(), counts_.data(), channels(), spec()), nuqOk);
  }
  // Takes the first and the last level of each channel, and the number of levels.
  Histogram(NuqDataType type, const std::vector<float>& lower, const std::vector<float>& upper,
            int count, NuqStatus expected = nuqOk) {
    allocate(type, Levels(lower.size(), std::vector<float>(count)));
    EXPECT_EQ(nuqiHistogramUniformInit(
                  type, lower.data(), upper.data(), counts_.data(), channels(), spec()),
              expected);
  }

  void* spec() { return spec_->data(); }
  void* buffer() { return buffer_->data(); }
  int channels() const { return static_cast<int>(counts_.size()); }

  Levels levels() {
    Levels levels;
    std::vector<float*> pointers;
    for (int count : counts_) levels.emplace_back(count);
    for (auto& list : levels) pointers.push_back(list.data());
    EXPECT_EQ(nuqiHistogramGetLevels(spec(), pointers.data()), nuqOk);
    return levels;
  }

 private:
  void allocate(NuqDataType type, const Levels& levels) {
    for (const auto& list : levels) counts_.push_back(static_cast<int32_t>(list.size()));
    int specSize = 0, bufferSize = 0;
    EXPECT_EQ(nuqiHistogramGetBufferSize(
                  type, {1, 1}, counts_.data(), channels(), 0, &specSize, &bufferSize),
              nuqOk);
    spec_ = std::make_unique<ExactBuffer>(specSize);
    buffer_ = std::make_unique<ExactBuffer>(bufferSize);
  }

  std::vector<int32_t> counts_;
  std::unique_ptr<ExactBuffer> spec_, buffer_;
};

// Expects each element to be counted in the interval that contains it.
template <typename T, typename Call>
void expectCounts(Histogram& histogram, const TestImage<T>& src, Call call) {
  const Levels levels = histogram.levels();
  std::vector<std::vector<uint32_t>> expected, found;
  for (const auto& list : levels) {
    expected.emplace_back(list.size());  // one bin too many, which must not change
    expected.back().back() = 77;
    found.emplace_back(list.size(), 77);
  }
  src.forEach([&](int x, int y, int c) {
    const auto value = static_cast<float>(src.at(x, y, c));
    for (size_t k = 0; k + 1 < levels[c].size(); ++k) {
      expected[c][k] += levels[c][k] <= value && value < levels[c][k + 1];
    }
  });
  std::vector<uint32_t*> hist;
  for (auto& counts : found) hist.push_back(counts.data());
  ASSERT_EQ(
      call(src.pixels(), src.step(), src.size(), hist.data(), histogram.spec(), histogram.buffer()),
      nuqOk);
  ASSERT_EQ(found, expected) << src.width() << " x " << src.height();
}

// Tests explicit and evenly spaced levels, few and many of them, in small and in large images.
template <typename T, typename Call>
void expectHistograms(NuqDataType type, float lowest, float highest, int channels, Call call) {
  const float size = highest - lowest;
  const Levels levels = {{lowest, highest + 1},
                         {lowest - 5, lowest + 0.3f * size, lowest + 0.31f * size, highest - 2.5f},
                         {lowest + 10.2f, lowest + 20, lowest + 0.9f * size, highest, highest + 99},
                         {highest + 5, highest + 6, highest + 7}};
  const auto part = [&](float shift) {
    std::vector<float> values;
    for (int c = 0; c < channels; ++c) values.push_back(shift + static_cast<float>(c));
    return values;
  };
  for (int repeat = 0; repeat < 3; ++repeat) {
    // Each channel has other levels, and gets new ones each time.
    Levels rotated;
    for (int c = 0; c < channels; ++c) rotated.push_back(levels[(c + repeat) % 4]);
    Histogram uneven(type, rotated), even(type, part(lowest), part(highest + 1), 9 + 90 * repeat);
    for (const Geometry& geometry : topDownGeometries(geometries({1, 3, 4, 7, 33, 700}))) {
      const TestImage<T> src(geometry, channels);
      ASSERT_NO_FATAL_FAILURE(expectCounts(uneven, src, call));
      ASSERT_NO_FATAL_FAILURE(expectCounts(even, src, call));
    }
    const TestImage<T> large({300, 250, Placement::OddAddress}, channels);
    ASSERT_NO_FATAL_FAILURE(expectCounts(uneven, large, call));
    ASSERT_NO_FATAL_FAILURE(expectCounts(even, large, call));
  }
}

// C1 takes a single array, not a list of arrays.
template <typename Function>
auto single(Function function) {
  return [=](auto src, int step, NuqSize size, auto hist, const void* spec, void* buffer) {
    return function(src, step, size, hist[0], spec, buffer);
  };
}

#define EXPECT_HISTOGRAMS(code, T, lowest, highest)                                               \
  expectHistograms<T>(nuqDataType##code, lowest, highest, 1, single(nuqiHistogram_##code##_C1R)); \
  expectHistograms<T>(nuqDataType##code, lowest, highest, 3, nuqiHistogram_##code##_C3R);         \
  expectHistograms<T>(nuqDataType##code, lowest, highest, 4, nuqiHistogram_##code##_C4R);

TEST(Histogram, CountsElementsBetweenLevels) {
  EXPECT_HISTOGRAMS(8u, uint8_t, 0, 255);
  EXPECT_HISTOGRAMS(16u, uint16_t, 0, 65535);
  EXPECT_HISTOGRAMS(16s, int16_t, -32768, 32767);
  EXPECT_HISTOGRAMS(32f, float, -1000, 1000);
}

// In small images, 16-bit elements share counters if all levels are multiples of a power of two, up
// to 256. That power also decides how many pixels make counters worthwhile.
TEST(Histogram, Counts16BitElementsBetweenRoundLevels) {
  const Levels levels[] = {
      {{0, 256, 512, 32768}},
      {{-70000 + 112, -32768, 16, 4096, 70000}},
      {{-2, 6, 8, 30000}},
      {{255, 256, 257}}};
  for (const Levels& list : levels) {
    Histogram words(nuqDataType16u, list), signedWords(nuqDataType16s, list);
    for (int width : {63, 64, 1023, 1024, 8191, 8192, 16383, 16384}) {
      const Geometry row = {width, 1};
      expectCounts(words, TestImage<uint16_t>(row, 1), single(nuqiHistogram_16u_C1R));
      expectCounts(signedWords, TestImage<int16_t>(row, 1), single(nuqiHistogram_16s_C1R));
    }
  }
}

// The images are uniform except for one element per row, always in another column. It lies between
// two levels or outside of them.
template <typename T, typename Call>
void expectFlat(NuqDataType type, int channels, Call call) {
  Histogram histogram(type, Levels(channels, {0, 7, 8, 9}));
  for (T flat : {7, 70}) {
    TestImage<T> src({130, 130, Placement::EndsAtGuard}, channels);
    src.fillWith({flat});
    for (int y = 0; y < 129; ++y) src.set(y, y, y % channels, y % 5 == 0 ? 80 : 8);
    expectCounts(histogram, src, call);
  }
}

TEST(Histogram, CountsUniformImages) {
  expectFlat<uint8_t>(nuqDataType8u, 1, single(nuqiHistogram_8u_C1R));
  expectFlat<uint16_t>(nuqDataType16u, 1, single(nuqiHistogram_16u_C1R));
  expectFlat<int16_t>(nuqDataType16s, 3, nuqiHistogram_16s_C3R);
  expectFlat<uint16_t>(nuqDataType16u, 4, nuqiHistogram_16u_C4R);
  expectFlat<float>(nuqDataType32f, 3, nuqiHistogram_32f_C3R);
}

// The levels, and the elements next to them.
template <typename T>
std::vector<T> elementsAt(const std::vector<float>& levels) {
  std::vector<T> elements;
  for (float level : levels) {
    if constexpr (std::is_integral_v<T>) {
      for (float element : {level - 1, level, level + 1}) {
        const float lowest = std::numeric_limits<T>::min(), highest = std::numeric_limits<T>::max();
        elements.push_back(static_cast<T>(std::clamp(element, lowest, highest)));
      }
    } else {
      for (float to : {-INFINITY, level, INFINITY}) {
        elements.push_back(std::nextafter(level, to));
      }
    }
  }
  return elements;
}

// Includes cases in which the interval that is estimated from the levels' spacing is wrong or not
// finite. Around 1000000, floats are so far apart that 16 levels are even enough for an estimate,
// but 18 aren't.
TEST(Histogram, FindsTheIntervalsOfSpecialFloats) {
  const struct {
    float lower, upper;
    int count;
  } cases[] = {{0, 1, 11},         {0, 1e-40f, 5},   {1000000, 1000001, 16}, {1000000, 1000001, 18},
               {-3e38f, 3e38f, 7}, {0, INFINITY, 3}, {1, 1.000001f, 30},     {0, 16777216, 3000}};
  for (const auto& [lower, upper, count] : cases) {
    Histogram histogram(nuqDataType32f, {lower}, {upper}, count);
    std::vector<float> elements = elementsAt<float>(histogram.levels()[0]);
    elements.insert(elements.end(), {NAN, INFINITY, -INFINITY, -0.0f, 1e-41f});
    for (int width : {static_cast<int>(elements.size()), 20000}) {  // few, and very many
      TestImage<float> src({width, 1, Placement::EndsAtGuard}, 1);
      src.fillWith(elements);
      ASSERT_NO_FATAL_FAILURE(expectCounts(histogram, src, single(nuqiHistogram_32f_C1R)))
          << lower << " to " << upper;
    }
  }
}

// Levels that are given one by one can be evenly spaced, too, or nearly so.
TEST(Histogram, FindsIntervalsBetweenNearlyEvenLevels) {
  for (float level : {2.0f, 2.5f, 2.98f, 3.0f}) {
    const std::vector<float> levels = {0, 1, level, 3.01f, 4};
    Histogram histogram(nuqDataType32f, {levels});
    std::vector<float> elements = elementsAt<float>(levels);
    for (int i = -10; i < 50; ++i) elements.push_back(0.1f * static_cast<float>(i));
    TestImage<float> src({static_cast<int>(elements.size()), 1}, 1);
    src.fillWith(elements);
    expectCounts(histogram, src, single(nuqiHistogram_32f_C1R));
  }
}

// A program can create a spec in one rounding mode and use it in another.
TEST(Histogram, WorksInEveryRoundingMode) {
  const uint32_t modes[] = {
      mxcsr::roundNearest, mxcsr::roundDown, mxcsr::roundUp, mxcsr::roundTowardZero};
  for (int i = 0; i < 16 * 20; ++i) {
    const auto modeOf = [&](int k) {
      return FloatSetting{modes[k % 4], mxcsr::rounding, mxcsr::rounding};
    };
    const float lower = -0.37f * static_cast<float>(i), upper = 10.7f + static_cast<float>(i);
    const auto histogram = [&] {
      const FloatScope scope(modeOf(i));
      return std::make_unique<Histogram>(
          nuqDataType32f, std::vector{lower}, std::vector{upper}, 150);
    }();
    const std::vector<float> elements = elementsAt<float>(histogram->levels()[0]);
    TestImage<float> src({static_cast<int>(elements.size()), 1}, 1);
    src.fillWith(elements);
    const FloatScope scope(modeOf(i / 4));
    ASSERT_NO_FATAL_FAILURE(expectCounts(*histogram, src, single(nuqiHistogram_32f_C1R)));
  }
}

// Truncated levels are only nearly evenly spaced, and some are equal. In large images elements are
// counted by value first, if there are at least five pixels per level.
template <typename T, typename Call>
void expectEvenWords(NuqDataType type, Call call) {
  const struct {
    float lower, upper;
    int count;
    std::vector<int> widths;
  } cases[] = {
      {0, 65536, 17, {5 * 17 - 1, 5 * 17}},
      {0, 65535, 17, {16383, 16384}},
      {-32768, 32767, 4200, {5 * 4200 - 1, 5 * 4200}},
      {-1000.5f, 3000, 700, {2500}},
      {-0.9f, 4.1f, 4, {12}},
      {-2, 2, 40, {500}},
      {65000, 1e20f, 5, {100}},
      {-1e9f, 1e9f, 1001, {3100}},
      {-8388608, 8388608, 1001, {3100}}};
  for (const auto& [lower, upper, count, widths] : cases) {
    const bool isFine = double{upper} - lower < count - 1;
    Histogram histogram(type, {lower}, {upper}, count, isFine ? nuqWarnAdjusted : nuqOk);
    for (int width : widths) {
      TestImage<T> src({width, 1, Placement::EndsAtGuard}, 1);
      src.fillWith(elementsAt<T>(histogram.levels()[0]));
      ASSERT_NO_FATAL_FAILURE(expectCounts(histogram, src, call)) << lower << " to " << upper;
    }
  }
}

TEST(Histogram, Counts16BitElementsBetweenEvenLevels) {
  expectEvenWords<uint16_t>(nuqDataType16u, single(nuqiHistogram_16u_C1R));
  expectEvenWords<int16_t>(nuqDataType16s, single(nuqiHistogram_16s_C1R));
}

// Pixels without valid data are often far outside all levels, and levels of integers can be equal.
TEST(Histogram, NeverTraps) {
  const FloatScope scope(traps);
  Histogram narrow(nuqDataType32f, {{0, 1}}), wide(nuqDataType32f, {{-3e38f, 0, 3e38f}});
  Histogram empty(nuqDataType16u, {0}, {0.5}, 3, nuqWarnAdjusted);
  for (int width : {9, 2000}) {
    TestImage<float> src({width, 1}, 1);
    src.fillWith({-1e30f, 0.5f, 3.4e38f, 0});
    expectCounts(narrow, src, single(nuqiHistogram_32f_C1R));
    expectCounts(wide, src, single(nuqiHistogram_32f_C1R));
    expectCounts(empty, TestImage<uint16_t>({width, 1}, 1), single(nuqiHistogram_16u_C1R));
  }
}

TEST(Histogram, ReturnsItsLevels) {
  EXPECT_EQ(
      Histogram(nuqDataType8u, {{0.5, 10.2f, 20}}).levels()[0], (std::vector<float>{1, 11, 20}));
  EXPECT_EQ(Histogram(nuqDataType16s, {{-10.5, -3, 1e20f}}).levels()[0],
            (std::vector<float>{-10, -3, 2147483648.0f}));
  EXPECT_EQ(Histogram(nuqDataType32f, {{-10.5, 0.1f}, {1, 2}, {3, 4}}).levels(),
            (Levels{{-10.5, 0.1f}, {1, 2}, {3, 4}}));
  // Evenly spaced levels are truncated. There is a warning if they are less than 1 apart.
  EXPECT_EQ(Histogram(nuqDataType16s, {-0.5}, {1.5}, 3).levels()[0], (std::vector<float>{0, 0, 1}));
  EXPECT_EQ(Histogram(nuqDataType8u, {0}, {2}, 4, nuqWarnAdjusted).levels()[0],
            (std::vector<float>{0, 0, 1, 2}));
  const auto tenths = Histogram(nuqDataType32f, {0}, {1}, 11).levels()[0];
  for (int k = 0; k < 11; ++k) EXPECT_EQ(tenths[k], static_cast<float>(k * 0.1));
}

// Channels that the spec doesn't have must stay as they are, even in large images, for which the
// spec's buffer is too small.
TEST(Histogram, AcceptsSpecsForOtherImages) {
  Histogram single(nuqDataType16u, {{0, 10}}), floats(nuqDataType32f, {{-1, 1}, {-2, -1}, {3, 4}});
  for (const int height : {1, 64, 128}) {
    const std::vector<uint16_t> src(3 * 128 * height, 5);
    uint32_t counts[3] = {7, 7, 7};
    uint32_t* const hist[] = {&counts[0], &counts[1], &counts[2]};
    const NuqSize size = {128, height};
    ASSERT_EQ(
        nuqiHistogram_16u_C3R(src.data(), 768, size, hist, single.spec(), single.buffer()), nuqOk);
    EXPECT_EQ(counts[0], 128 * height);
    EXPECT_EQ(counts[1], 7);
    std::vector<uint32_t> buffer(3 * 65536);
    EXPECT_EQ(
        nuqiHistogram_16u_C3R(src.data(), 768, size, hist, floats.spec(), buffer.data()), nuqOk);
  }
}

// Specs of earlier versions have arbitrary bytes between the counts and the levels.
TEST(Histogram, AcceptsSpecsOfEarlierVersions) {
  Histogram histogram(nuqDataType32f, {{0, 1, 5, 6}});
  for (int byte : {0, 0x3F, 0xFF}) {
    std::memset(static_cast<char*>(histogram.spec()) + 28, byte, 52);
    expectCounts(histogram, TestImage<float>({100, 100}, 1), single(nuqiHistogram_32f_C1R));
  }
}

TEST(Histogram, ChecksItsArgumentsInOrder) {
  int specSize = 77, bufferSize = 77;
  const int32_t counts[] = {256, 2, 2}, few[] = {2, 1, 2}, huge[] = {1 << 30, 1 << 30, 2};
  const auto query = nuqiHistogramGetBufferSize;
  const NuqSize one = {1, 1};
  EXPECT_EQ(query(0, {0, 0}, few, 2, 0, nullptr, &bufferSize), nuqErrNullPointer);
  EXPECT_EQ(query(0, {0, 1}, few, 2, 0, &specSize, &bufferSize), nuqErrSize);
  EXPECT_EQ(query(0, one, few, 2, 0, &specSize, &bufferSize), nuqErrChannelCount);
  EXPECT_EQ(query(0, one, few, 3, 0, &specSize, &bufferSize), nuqErrHistogramLevels);
  EXPECT_EQ(query(nuqDataType8u, one, huge, 3, 0, &specSize, &bufferSize), nuqErrSizeOverflow);
  EXPECT_EQ(specSize + bufferSize, 77 + 77);
  EXPECT_EQ(query(nuqDataType64f, one, counts, 1, 0, &specSize, &bufferSize), nuqErrDataType);
  EXPECT_EQ(specSize, 1104);
  EXPECT_EQ(bufferSize, 0);
  EXPECT_EQ(query(nuqDataType16s, one, counts, 3, 0, &specSize, &bufferSize), nuqOk);
  EXPECT_EQ(bufferSize, 786432);

  char spec[200] = {};
  const float rising[] = {1, 2}, same[] = {2, 2};
  const float *const good[] = {rising, rising, rising}, *const bad[] = {same, nullptr, rising};
  const auto init = nuqiHistogramInit;
  EXPECT_EQ(init(nuqDataType64f, nullptr, few, 2, spec), nuqErrDataType);
  EXPECT_EQ(init(nuqDataType8u, bad, few, 2, nullptr), nuqErrNullPointer);
  EXPECT_EQ(init(nuqDataType8u, bad, few, 2, spec), nuqErrChannelCount);
  EXPECT_EQ(init(nuqDataType8u, bad, few, 3, spec), nuqErrRangeOrder);
  EXPECT_EQ(init(nuqDataType8u, bad + 1, few, 1, spec), nuqErrNullPointer);
  EXPECT_EQ(init(nuqDataType8u, good, few, 3, spec), nuqErrHistogramLevels);
  const auto initUniform = nuqiHistogramUniformInit;
  EXPECT_EQ(initUniform(0, nullptr, same, few, 2, spec), nuqErrDataType);
  EXPECT_EQ(initUniform(nuqDataType8u, nullptr, same, few, 2, spec), nuqErrNullPointer);
  EXPECT_EQ(initUniform(nuqDataType8u, same, same, few, 2, spec), nuqErrChannelCount);
  EXPECT_EQ(initUniform(nuqDataType8u, same, same, few + 1, 1, spec), nuqErrHistogramLevels);
  EXPECT_EQ(initUniform(nuqDataType8u, same, same, few, 1, spec), nuqErrRangeOrder);
  float level = 77;
  float *const pointers[] = {&level}, *const none[] = {nullptr};
  EXPECT_EQ(nuqiHistogramGetLevels(spec, pointers), nuqErrBadArgument);

  const uint8_t src[6] = {};
  uint32_t bin = 77;
  uint32_t *const hist[] = {&bin, &bin, &bin}, *const lacking[] = {&bin, nullptr, &bin};
  const auto count = nuqiHistogram_8u_C3R;
  EXPECT_EQ(count(src, 0, {0, 0}, hist, spec, nullptr), nuqErrNullPointer);
  EXPECT_EQ(count(src, 0, {0, 0}, lacking, spec, spec), nuqErrNullPointer);
  EXPECT_EQ(count(src, 0, {0, 0}, hist, spec, spec), nuqErrSize);
  EXPECT_EQ(count(src, 5, {2, 1}, hist, spec, spec), nuqErrStep);
  EXPECT_EQ(count(src, 6, {2, 1}, hist, spec, spec), nuqErrBadArgument);
  EXPECT_EQ(bin, 77);
  ASSERT_EQ(init(nuqDataType8u, good, counts + 1, 1, spec), nuqOk);
  EXPECT_EQ(nuqiHistogramGetLevels(spec, none), nuqErrNullPointer);
  const float element = 1;
  EXPECT_EQ(nuqiHistogram_32f_C1R(&element, 4, one, &bin, spec, nullptr), nuqOk);
}

}  // namespace
}  // namespace nuqi::test
