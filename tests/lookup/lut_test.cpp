/*
 * Tests look-up specs by comparing the library with small reference models. Lists of levels and
 * values go through an init function into a spec, held in a buffer of the reported size, and the
 * look-up functions then work from that spec. Integers are compared with a model where the last
 * matching interval counts, floats with one where the first does, and cubics with fixed results.
 * Layouts are compared with single-channel specs, so they build on the other tests. The final
 * tests pin sizes and the order in which wrong arguments are reported.
 */
#include <nuqi/lut.h>

#include <cmath>

#include "tests/support/exact_buffer.h"
#include "tests/support/test_image.h"
#include "tests/support/traps.h"

namespace nuqi::test {
namespace {

// The levels of each channel and their values.
template <typename Level>
struct Lists {
  // The outer index is the channel. A channel needs as many values as levels, because init gets
  // one count for both.
  std::vector<std::vector<Level>> levels, values;
};

// A spec in a buffer of the reported size.
template <typename Level>
class Spec {
 public:
  // The order matters: query the size, allocate, then let init fill the buffer. Callers pass
  // temporary lists, so later look-ups must not depend on them. The checks use EXPECT because
  // ASSERT returns from its function and doesn't compile in a constructor.
  template <typename Init>
  Spec(NuqInterpolation interpolation, NuqDataType type, NuqChannelLayout layout,
       const Lists<Level>& lists, Init init)
      : buffer_(sizeOf(interpolation, type, layout, lists)) {
    std::vector<const Level*> levels, values;
    for (const auto& list : lists.levels) levels.push_back(list.data());
    for (const auto& list : lists.values) values.push_back(list.data());
    // Init takes the values before the levels, the reverse of their order in Lists. Both have the
    // same type, so swapping them would still compile.
    EXPECT_EQ(init(interpolation, layout, NuqSize{1, 1}, values.data(), levels.data(),
                   countsOf(lists).data(), buffer_.data()),
              nuqOk);
  }
  const void* data() { return buffer_.data(); }

 private:
  static std::vector<int32_t> countsOf(const Lists<Level>& lists) {
    std::vector<int32_t> counts;
    for (const auto& list : lists.levels) counts.push_back(static_cast<int32_t>(list.size()));
    return counts;
  }
  static int sizeOf(NuqInterpolation interpolation, NuqDataType type, NuqChannelLayout layout,
                    const Lists<Level>& lists) {
    int size = 0;
    EXPECT_EQ(
        nuqiLUT_GetSize(interpolation, type, layout, {1, 1}, countsOf(lists).data(), &size), nuqOk);
    return size;
  }

  ExactBuffer buffer_;
};

// ---- Integers ----------------------------------------------------------------------------------

// The entry of an element: the element itself, unless an interval contains it. Of overlapping
// intervals, the last one counts. From the last level on, elements always stay as they are.
template <typename T>
T entryOf(int value, const std::vector<int>& levels, const std::vector<int>& values,
          NuqInterpolation interpolation) {
  // Doubles hold each int exactly, while the distance from -2000000000 to 2000000000 would
  // overflow an int.
  constexpr double lowest = std::numeric_limits<T>::min(), highest = std::numeric_limits<T>::max();
  double entry = value;
  // The loop goes on after a match. With levels 0, 50, 40, 100 and element 45, the interval from 0
  // to 50 matches first, 50 to 40 is skipped as reversed, and 40 to 100 sets the final entry.
  for (size_t k = 0; k + 1 < levels.size(); ++k) {
    const double x0 = levels[k], x1 = levels[k + 1], y0 = values[k], y1 = values[k + 1];
    if (x0 >= x1) continue;
    const bool isNearest = interpolation == nuqInterNearest;
    // Intervals are cut to the range of the type. One wholly above it becomes empty for nearest,
    // but keeps the highest element for linear: with bytes and levels 755 and 1155, first is 255
    // and end is 256, so 255 gets the value of level 755.
    const double first = std::clamp(x0, lowest, isNearest ? highest + 1 : highest);
    const double end = std::clamp(x1, lowest, highest + 1);
    if (value < first || value >= end) continue;
    const double slope = (y1 - y0) / (x1 - x0);
    // Adding 0.5 before floor rounds to the nearest integer. From 0 to 100 with values 7 and -9,
    // element 50 gives -0.16 * 50 + 7.5 = -0.5, hence -1, which the final clamp turns into 0 for
    // unsigned types. An interval cut down to one element takes its left value without
    // interpolation.
    entry = isNearest || end - first == 1
                ? y0
                : std::floor(std::fma(slope, value, std::fma(-slope, x0, y0 + 0.5)));
    if (sizeof(T) == 1 && entry >= 0x1p31) entry = 0;
  }
  // This follows the loop because in an unsorted list an earlier interval may reach beyond the
  // last level.
  if (value >= levels.back()) entry = value;
  return static_cast<T>(std::clamp(entry, lowest, highest));
}

// Every element of the type. Images with so many pixels are never looked up by searching the lists.
template <typename T>
std::vector<T> allElements() {
  std::vector<T> elements(65536);
  for (size_t i = 0; i < elements.size(); ++i) elements[i] = static_cast<T>(i);
  return elements;
}

template <typename T, typename Init, typename LookUp>
void expectTables(NuqDataType type, Init init, LookUp lookUp) {
  constexpr int lowest = std::numeric_limits<T>::min(), highest = std::numeric_limits<T>::max();
  // The lists include reversed, empty, overlapping and one-element intervals, levels on both sides
  // of the type's range, values that need clamping and distances that overflow an int.
  const Lists<int> lists = {
      {{0, 100, 200},
       {lowest, highest},
       {-10, 1, 255},
       {50, 100},
       {lowest - 8000, lowest + 1, 0, 1000},
       {200, 100},
       {0, 50, 40, 100},
       {0, 50, 50, 51, 90},
       {highest + 500, highest + 900},
       {-90000, -80000},
       {highest - 20, highest + 100, highest + 900, highest + 2000},
       {0, 1, 2, 250},
       {-2000000000, 2000000000}},
      {{7, -9, 5},
       {highest, lowest},
       {33, 255, 0},
       {70000, -70000},
       {1, -100, 200, 50},
       {1, 2},
       {10, 20, 30, 40},
       {0, 99, 20, 1, 77},
       {3, 4},
       {3, 4},
       {5, 50, 70, 80},
       {9, 2000000000, 7, 2000000000},
       {-1234567, 1000000}}};
  const std::vector<T> elements = allElements<T>();
  for (NuqInterpolation interpolation : {nuqInterNearest, nuqInterLinear}) {
    for (size_t i = 0; i < lists.levels.size(); ++i) {
      Spec<int> spec(
          interpolation, type, nuqChannelLayoutC1, {{lists.levels[i]}, {lists.values[i]}}, init);
      std::vector<T> dst(elements.size());
      ASSERT_EQ(lookUp(elements.data(), 256 * sizeof(T), dst.data(), 256 * sizeof(T), {256, 256},
                       spec.data()),
                nuqOk);
      for (size_t j = 0; j < elements.size(); ++j) {
        ASSERT_EQ(dst[j], entryOf<T>(elements[j], lists.levels[i], lists.values[i], interpolation))
            << +elements[j] << " in lists " << i << ", interpolation " << interpolation;
      }
    }
  }
}

TEST(Lut, HasAnEntryForEachInteger) {
  expectTables<uint8_t>(nuqDataType8u, nuqiLUT_Init_8u, nuqiLUT_8u_C1R);
  expectTables<uint16_t>(nuqDataType16u, nuqiLUT_Init_16u, nuqiLUT_16u_C1R);
  expectTables<int16_t>(nuqDataType16s, nuqiLUT_Init_16s, nuqiLUT_16s_C1R);
}

TEST(Lut, CubicsGoThroughFourLevels) {
  // The expected entries lie on the cubic through four levels. At 50, the values weigh 5/16,
  // 15/16, -5/16 and 1/16, so 0, 1000, 0, 1000 give 1000. On the curve of cubes, 15 gives 3.375
  // and becomes 3, while 25 gives 15.625 and becomes 16. Elements below the first level or at the
  // last one, such as -1 and 300, stay as they are.
  const struct {
    std::vector<int> levels, values;
    std::vector<std::pair<int, int>> entries;
  } cases[] = {
      {{0, 100, 200, 300}, {0, 1000, 0, 1000}, {{50, 1000}, {150, 500}, {250, 0}, {300, 300}}},
      {{0, 100, 200, 300}, {0, -1000, 0, -1000}, {{50, -1000}, {150, -500}, {250, 0}, {-1, -1}}},
      // The cubic of an inner interval goes through one more level on either side. The first and
      // the last interval have two more on one side. The values are x^3 / 1000 up to 40; the last
      // level leaves this curve.
      {{0, 10, 20, 30, 40, 50},
       {0, 1, 8, 27, 64, 0},
       {{5, 0}, {15, 3}, {25, 16}, {10, 1}, {49, 14}}},
      {{0, 0, 100, 200, 255}, {5, 6, 7, 8, 9}, {{255, 255}}},  // the other entries don't matter
      {{-30000, 0, 20000, 32767}, {-30000, 0, 20000, 32767}, {{-29999, -29999}, {31111, 31111}}},
  };
  // Element 49 shows which levels count at the end of a list: 20, 30, 40 and 50 with values 8, 27,
  // 64 and 0 give about 14.3.
  for (const auto& [levels, values, entries] : cases) {
    Spec<int> spec(
        nuqInterCubic, nuqDataType16s, nuqChannelLayoutC1, {{levels}, {values}}, nuqiLUT_Init_16s);
    for (const auto& [element, entry] : entries) {
      const auto src = static_cast<int16_t>(element);
      int16_t dst;
      ASSERT_EQ(nuqiLUT_16s_C1R(&src, 2, &dst, 2, {1, 1}, spec.data()), nuqOk);
      EXPECT_EQ(dst, entry) << element;
    }
  }
  // Entries for bytes become 0 if two of the cubic's four levels are equal.
  Spec<int> spec(nuqInterCubic, nuqDataType8u, nuqChannelLayoutC1,
                 {{{0, 0, 100, 200, 255}}, {{5, 6, 7, 8, 9}}}, nuqiLUT_Init_8u);
  // Both 0 and 99 lie between the second and the third level, whose cubic goes through 0, 0, 100
  // and 200. The last level, 255, maps to itself.
  const uint8_t src[] = {0, 99, 255};
  uint8_t dst[3];
  ASSERT_EQ(nuqiLUT_8u_C1R(src, 3, dst, 3, {3, 1}, spec.data()), nuqOk);
  EXPECT_EQ(dst[0], 0);
  EXPECT_EQ(dst[1], 0);
  EXPECT_EQ(dst[2], 255);
}

// If one channel has fewer than four levels, all channels are linear.
TEST(Lut, CubicsNeedFourLevelsInEveryChannel) {
  // The third channel has just three levels. The last level, 256, lies above all bytes, so even
  // 255 is interpolated.
  const Lists<int> lists = {{{0, 60, 120, 200, 256}, {0, 60, 120, 200, 256}, {0, 100, 256}},
                            {{9, 200, 30, 90, 0}, {1, 2, 100, 200, 250}, {50, 0, 100}}};
  Spec<int> cubic(nuqInterCubic, nuqDataType8u, nuqChannelLayoutC3, lists, nuqiLUT_Init_8u);
  Spec<int> linear(nuqInterLinear, nuqDataType8u, nuqChannelLayoutC3, lists, nuqiLUT_Init_8u);
  TestImage<uint8_t> src({100, 7, Placement::Contiguous}, 3), dst = src, expected = src;
  ASSERT_EQ(
      nuqiLUT_8u_C3R(src.pixels(), src.step(), dst.pixels(), dst.step(), src.size(), cubic.data()),
      nuqOk);
  ASSERT_EQ(nuqiLUT_8u_C3R(src.pixels(), src.step(), expected.pixels(), expected.step(), src.size(),
                           linear.data()),
            nuqOk);
  EXPECT_SAME_IMAGE(dst, expected);
  EXPECT_EQ(*static_cast<const int*>(cubic.data()), 0x1234588);
}

// Small 16-bit images of one or three channels are looked up by a binary search in the lists, which
// treats the levels as sorted.
TEST(Lut, SmallImagesAreLookedUpBySearching) {
  // The levels 50 and 40 are out of order to tell both methods apart. For 45, the search settles
  // on 0 to 50 with value 1, as for 64 * 64 = 4096 pixels. The table, used for 65 * 65 = 4225
  // pixels, holds 3 from the later interval 40 to 100.
  const std::vector<uint16_t> src(65 * 65, 45);
  std::vector<uint16_t> dst(src.size());
  Spec<int> spec(nuqInterNearest, nuqDataType16u, nuqChannelLayoutC1,
                 {{{0, 50, 40, 100}}, {{1, 2, 3, 4}}}, nuqiLUT_Init_16u);
  ASSERT_EQ(nuqiLUT_16u_C1R(src.data(), 128, dst.data(), 128, {64, 64}, spec.data()), nuqOk);
  EXPECT_EQ(dst[0], 1);
  ASSERT_EQ(nuqiLUT_16u_C1R(src.data(), 130, dst.data(), 130, {65, 65}, spec.data()), nuqOk);
  EXPECT_EQ(dst[0], 3);
}

// ---- Layouts -----------------------------------------------------------------------------------

// Compares each channel with the results of a single-channel spec for the same lists.
template <typename T, typename Level, typename Init, typename LookUp, typename Call,
          typename CallInPlace>
void expectLayout(NuqDataType type, NuqChannelLayout layout, Init init, LookUp lookUpSingle,
                  Call call, CallInPlace callInPlace) {
  // AC4 has four channels in memory but lists for three. For the other layouts, the constant
  // itself serves as the number of channels.
  const int processed = layout == nuqChannelLayoutAC4 ? 3 : layout;
  const int channels = layout == nuqChannelLayoutAC4 ? 4 : layout;
  // Levels are sorted within each channel, so that searching and tables find the same interval
  // whatever the image size.
  const Lists<Level> lists = {{{0, 60, 190}, {-5, 3, 100}, {0, 1, 2, 3, 240}, {10, 500}},
                              {{9, 50, 3}, {4, 30, 1}, {50, 1, 7, 100, 3}, {33, 11}}};
  for (NuqInterpolation interpolation : {nuqInterNearest, nuqInterLinear}) {
    Lists<Level> used = lists;
    used.levels.resize(processed), used.values.resize(processed);
    Spec<Level> spec(interpolation, type, layout, used, init);
    std::vector<std::unique_ptr<Spec<Level>>> singles;
    for (int c = 0; c < processed; ++c) {
      singles.push_back(std::make_unique<Spec<Level>>(
          interpolation, type, nuqChannelLayoutC1,
          Lists<Level>{{lists.levels[c]}, {lists.values[c]}}, init));
    }
    // The expected element comes from the library itself, which looks up a 1 x 1 image in the spec
    // of channel c. Other tests compare such single-channel results with separate models.
    const auto rule = [&](int c, T element) {
      T entry;
      EXPECT_EQ(
          lookUpSingle(&element, sizeof(T), &entry, sizeof(T), {1, 1}, singles[c]->data()), nuqOk);
      return entry;
    };
    const Elements elements = {
        .channels = channels,
        .processed = processed,
        .name = "layout " + std::to_string(layout),
        .geometries = topDownGeometries(geometries({1, 2, 7, 31, 33, 100}))};
    expectElements<T, T>(elements, rule, [&](auto& dst, auto& src) {
      return call(src.pixels(), src.step(), dst.pixels(), dst.step(), src.size(), spec.data());
    });
    expectElementsInPlace<T>(elements, rule, [&](auto& image) {
      return callInPlace(image.pixels(), image.step(), image.size(), spec.data());
    });
  }
}

// The names are pasted together: 8u and AC4 give nuqiLUT_8u_AC4R and nuqiLUT_8u_AC4IR, which are
// compared with nuqiLUT_8u_C1R.
#define EXPECT_LAYOUT(code, T, Level, layout)                                                 \
  expectLayout<T, Level>(                                                                     \
      nuqDataType##code, nuqChannelLayout##layout, nuqiLUT_Init_##code, nuqiLUT_##code##_C1R, \
      nuqiLUT_##code##_##layout##R, nuqiLUT_##code##_##layout##IR);
#define EXPECT_LAYOUTS(code, T, Level) \
  EXPECT_LAYOUT(code, T, Level, C1)    \
  EXPECT_LAYOUT(code, T, Level, C3)    \
  EXPECT_LAYOUT(code, T, Level, C4)    \
  EXPECT_LAYOUT(code, T, Level, AC4)

TEST(Lut, HasListsForEachChannel) {
  EXPECT_LAYOUTS(8u, uint8_t, int);
  EXPECT_LAYOUTS(16u, uint16_t, int);
  EXPECT_LAYOUTS(16s, int16_t, int);
  EXPECT_LAYOUTS(32f, float, float);
}

// ---- Floats ------------------------------------------------------------------------------------

// Interpolates in the first interval that contains the element.
float valueOf(float x, const std::vector<float>& levels, const std::vector<float>& values,
              NuqInterpolation interpolation) {
  const int count = static_cast<int>(levels.size());
  // Unlike entryOf, this returns at the first match: with levels 0, 10, 5, 30, element 7 belongs
  // to 0 to 10, not to 5 to 30.
  for (int k = 0; k + 1 < count; ++k) {
    // Comparisons with NaN are false, so the negated condition skips intervals with a NaN level,
    // and a NaN element is returned as it is.
    if (!(levels[k] <= x && x < levels[k + 1])) continue;
    if (interpolation == nuqInterNearest) return values[k];
    // Slope and offset are floats and just the last step uses doubles; the test compares exactly,
    // so this order matters. An infinite level makes the slope 0. After -INFINITY the offset is
    // infinite too, and their product makes the result NaN.
    const float slope = (values[k + 1] - values[k]) / (levels[k + 1] - levels[k]);
    return static_cast<float>(std::fma(double{x - levels[k]}, double{slope}, double{values[k]}));
  }
  return x;
}

TEST(Lut, FindsTheIntervalOfAFloat) {
  std::vector<float> even, uneven, values;
  for (int i = 0; i < 300; ++i) {
    even.push_back(static_cast<float>(i) / 7);
    uneven.push_back(std::exp(static_cast<float>(i) / 20));
    values.push_back(std::cos(static_cast<float>(i)));
  }
  const std::vector<std::vector<float>> lists = {
      {0, 1, 2},
      {0, 1, 1, 2},
      {-INFINITY, 0, 5, INFINITY},
      {0, 10, 5, 30, 2, 3, 40},
      {5, 5, 5},
      {-3e38f, 3e38f},
      {0, NAN, 10, 20},
      even,
      uneven};
  for (const std::vector<float>& levels : lists) {
    values.resize(std::max(values.size(), levels.size()));
    // Also tests the levels themselves and their neighbours, in a small and in a large image.
    std::vector<float> elements = {NAN, INFINITY, -INFINITY, 0, 1e-40f};
    for (float level : levels) {
      for (float to : {-INFINITY, INFINITY}) elements.push_back(std::nextafter(level, to));
      elements.push_back(level);
    }
    // The first round has few elements. It appends 3000 more at its end, so the second round
    // repeats the checks with a large image.
    for (int repeat = 0; repeat < 2; ++repeat) {
      for (NuqInterpolation interpolation : {nuqInterNearest, nuqInterLinear}) {
        Spec<float> spec(
            interpolation, nuqDataType32f, nuqChannelLayoutC1,
            {{levels}, {std::vector<float>(values.begin(), values.begin() + levels.size())}},
            nuqiLUT_Init_32f);
        std::vector<float> dst(elements.size());
        const int count = static_cast<int>(elements.size());
        ASSERT_EQ(nuqiLUT_32f_C1R(
                      elements.data(), 4 * count, dst.data(), 4 * count, {count, 1}, spec.data()),
                  nuqOk);
        for (int i = 0; i < count; ++i) {
          const float expected = valueOf(elements[i], levels, values, interpolation);
          // NaN never equals itself and needs its own check. Other results must match without
          // tolerance.
          ASSERT_TRUE(dst[i] == expected || (std::isnan(dst[i]) && std::isnan(expected)))
              << elements[i] << " became " << dst[i] << " instead of " << expected;
        }
      }
      for (int i = 0; i < 3000; ++i) {
        elements.push_back(levels.back() * static_cast<float>(i) / 2900);
      }
    }
  }
}

TEST(Lut, SupportsCubicsOfFloats) {
  // If all four values are the cubes of their levels, the interpolation yields cubes in between.
  const std::vector<float> levels = {0, 1, 2, 3, 5, 8}, values = {0, 1, 8, 27, 125, 512};
  Spec<float> spec(
      nuqInterCubic, nuqDataType32f, nuqChannelLayoutC1, {{levels}, {values}}, nuqiLUT_Init_32f);
  // The first five elements lie in one interval each; 6, between 5 and 8, should give about 216.
  // The last level stays 8 instead of becoming 512, and -1 lies below the list.
  const float src[] = {0.5, 1.5, 2.5, 4, 6, 8, -1};
  float dst[7];
  ASSERT_EQ(nuqiLUT_32f_C1R(src, 28, dst, 28, {7, 1}, spec.data()), nuqOk);
  for (int i = 0; i < 5; ++i) EXPECT_NEAR(dst[i], src[i] * src[i] * src[i], 1e-4);
  EXPECT_EQ(dst[5], 8);
  EXPECT_EQ(dst[6], -1);
}

// Neither equal levels nor pixels far outside the levels may trap.
TEST(Lut, NothingTraps) {
  // The scope starts before the specs are made, so that it covers init as well. There, the equal
  // levels 10 and 10 would make a plain slope divide by zero.
  const FloatScope scope(traps);
  const std::vector<int> levels = {0, 10, 10, 20}, values = {1, 2, 3, 4};
  const std::vector<float> floatLevels(levels.begin(), levels.end()), floatValues = {1, 2, 3, 4};
  for (NuqInterpolation interpolation : {nuqInterNearest, nuqInterLinear, nuqInterCubic}) {
    Spec<int> bytes(
        interpolation, nuqDataType8u, nuqChannelLayoutC1, {{levels}, {values}}, nuqiLUT_Init_8u);
    Spec<float> floats(interpolation, nuqDataType32f, nuqChannelLayoutC1,
                       {{floatLevels}, {floatValues}}, nuqiLUT_Init_32f);
    // These pixels lie far below the first level, 0, so each interpolation must return them
    // unchanged.
    std::vector<float> src(2000, -1e30f), dst(src.size());
    ASSERT_EQ(nuqiLUT_32f_C1R(src.data(), 400, dst.data(), 400, {100, 20}, floats.data()), nuqOk);
    EXPECT_EQ(dst, src);
  }
}

// ---- Sizes and statuses ------------------------------------------------------------------------

TEST(Lut, ReportsItsSize) {
  // With huge, 2^28 levels and as many values of four bytes take 2^31 bytes, one more than an int
  // can hold.
  const int32_t counts[] = {4, 4, 3, 5}, five[] = {5, 5, 5, 5}, huge[] = {1 << 28, 4, 4, 4};
  // Byte specs grow by 256 bytes for each processed channel: 288 + 256 = 544, 288 + 3 * 256 =
  // 1056. A 16-bit table takes 65536 * 2 = 0x20000 bytes. C1 and C3 add room for the lists that
  // small images are searched in, C4 and AC4 don't. Five levels and five values of four bytes make
  // 40.
  const struct {
    NuqInterpolation interpolation;
    NuqDataType type;
    NuqChannelLayout layout;
    const int32_t* counts;
    int size;
  } cases[] = {
      {nuqInterLinear, nuqDataType8u, nuqChannelLayoutC1, counts, 544},
      {nuqInterCubic, nuqDataType8u, nuqChannelLayoutAC4, counts, 1056},
      {nuqInterNearest, nuqDataType8u, nuqChannelLayoutC4, counts, 1312},
      {nuqInterNearest, nuqDataType16u, nuqChannelLayoutC1, five, 288 + 0x20000 + 40},
      {nuqInterNearest, nuqDataType16s, nuqChannelLayoutC3, five, 288 + 0x60000 + 128},
      {nuqInterNearest, nuqDataType16s, nuqChannelLayoutAC4, five, 288 + 0x60000},
      {nuqInterCubic, nuqDataType16u, nuqChannelLayoutC4, five, 288 + 0x80000},
      {nuqInterNearest, nuqDataType32f, nuqChannelLayoutC1, five, 288 + 40},
      {nuqInterNearest, nuqDataType32f, nuqChannelLayoutC4, five, 288 + 192},
      {nuqInterLinear, nuqDataType32f, nuqChannelLayoutC1, five, 288 + 64 + 32},
      {nuqInterCubic, nuqDataType32f, nuqChannelLayoutC3, counts, 480},
      {nuqInterCubic, nuqDataType32f, nuqChannelLayoutAC4, five, 288 + 128 + 24 * 12},
  };
  for (const auto& [interpolation, type, layout, levelCounts, expected] : cases) {
    int size = 0;
    ASSERT_EQ(nuqiLUT_GetSize(interpolation, type, layout, {1, 1}, levelCounts, &size), nuqOk);
    EXPECT_EQ(size, expected) << interpolation << ", " << type << ", " << layout;
  }
  int size = 77;
  const auto query = nuqiLUT_GetSize;
  const int32_t few[] = {1, 4, 4};
  // The calls show the order of the checks: interpolation, pointers, image size, layout, number of
  // levels, data type. A failed query leaves size at 77.
  EXPECT_EQ(query(nuqInterLagrange, 0, 0, {0, 0}, nullptr, nullptr), nuqErrInterpolation);
  EXPECT_EQ(query(nuqInterLinear, 0, 0, {0, 0}, counts, nullptr), nuqErrNullPointer);
  EXPECT_EQ(query(nuqInterLinear, 0, 0, {0, 1}, counts, &size), nuqErrSize);
  EXPECT_EQ(query(nuqInterLinear, 0, 2, {1, 1}, few, &size), nuqErrChannel);
  EXPECT_EQ(query(nuqInterLinear, 3, nuqChannelLayoutC1, {1, 1}, few, &size), nuqErrLutLevels);
  EXPECT_EQ(query(nuqInterLinear, 3, nuqChannelLayoutC1, {1, 1}, counts, &size), nuqErrDataType);
  EXPECT_EQ(query(nuqInterLinear, nuqDataType32f, nuqChannelLayoutC1, {1, 1}, huge, &size),
            nuqErrSizeOverflow);
  EXPECT_EQ(size, 77);
}

TEST(Lut, ChecksItsArgumentsInOrder) {
  const int32_t list[] = {0, 1, 2};
  const int32_t* const good[] = {list, list, list};
  const int32_t* const lacking[] = {list, nullptr, list};
  const int32_t counts[] = {2, 2, 2}, few[] = {1, 2, 2};
  // The buffer starts with zeros, so the comparison below reveals whether a failed init wrote to
  // it.
  std::vector<char> spec(1 << 20);
  const auto c3 = nuqChannelLayoutC3;
  const auto init = nuqiLUT_Init_16u;
  EXPECT_EQ(init(3, 0, {0, 0}, nullptr, nullptr, nullptr, nullptr), nuqErrInterpolation);
  // Init reports the empty image before the missing values, whereas the size query above checks
  // its pointers first.
  EXPECT_EQ(init(nuqInterLinear, 0, {0, 5}, nullptr, good, few, spec.data()), nuqErrSize);
  EXPECT_EQ(init(nuqInterLinear, 0, {1, 1}, good, good, few, nullptr), nuqErrNullPointer);
  EXPECT_EQ(init(nuqInterLinear, 2, {1, 1}, good, good, few, spec.data()), nuqErrChannel);
  // Checks either channel by channel, or all pointers first.
  EXPECT_EQ(init(nuqInterNearest, c3, {1, 1}, good, lacking, few, spec.data()), nuqErrLutLevels);
  EXPECT_EQ(init(nuqInterLinear, c3, {1, 1}, good, lacking, few, spec.data()), nuqErrNullPointer);
  // Bytes check all pointers first even for nearest: the null in the second channel outranks the
  // single level in the first.
  EXPECT_EQ(nuqiLUT_Init_8u(nuqInterNearest, c3, {1, 1}, lacking, good, few, spec.data()),
            nuqErrNullPointer);
  EXPECT_EQ(spec, std::vector<char>(spec.size()));

  const uint16_t src[3] = {};
  uint16_t dst[3] = {7, 7, 7};
  EXPECT_EQ(nuqiLUT_16u_C3R(src, 6, dst, 6, {1, 1}, spec.data()), nuqErrBadArgument);
  ASSERT_EQ(init(nuqInterLinear, c3, {1, 1}, good, good, counts, spec.data()), nuqOk);
  // Look-ups check their pointers first, then the steps, then the image size.
  EXPECT_EQ(nuqiLUT_16u_C3R(src, 0, dst, 0, {0, 0}, nullptr), nuqErrNullPointer);
  EXPECT_EQ(nuqiLUT_16u_C3R(src, 6, dst, 0, {0, 0}, spec.data()), nuqErrStep);
  EXPECT_EQ(nuqiLUT_16u_C3IR(dst, 6, {0, 1}, spec.data()), nuqErrSize);
  // A spec is tied to its layout and type. AC4 is refused although it also processes three
  // channels, and int16_t although its elements are as large as those of uint16_t.
  EXPECT_EQ(nuqiLUT_16u_AC4IR(dst, 6, {1, 1}, spec.data()), nuqErrBadArgument);
  EXPECT_EQ(
      nuqiLUT_16s_C3IR(reinterpret_cast<int16_t*>(dst), 6, {1, 1}, spec.data()), nuqErrBadArgument);
  EXPECT_EQ(dst[0], 7);
  EXPECT_EQ(nuqiLUT_16u_C3R(src, 6, dst, 6, {1, 1}, spec.data()), nuqOk);
}

}  // namespace
}  // namespace nuqi::test
