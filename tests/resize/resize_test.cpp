/*
 * Checks what the resizing functions share: the size queries, the initialisations, the tables in a
 * spec and the queries that read a finished spec. Specs are mostly built by SpecBuffer for two
 * sizes and a filter, and the tests of tables then look at the axes x and y inside, with their
 * indices, fractions or weights. Many functions also have an _L form with 64-bit sizes, and
 * several tests run both forms on the same cases. Failing calls are often checked for leaving
 * their outputs alone too.
 */
#include <nuqi/resize.h>

#include <vector>

#include "core/float_environment.h"
#include "resize/weights.h"
#include "tests/resize/support.h"

namespace nuqi::test {
namespace {

// After the code come the flag for antialiasing and the number of lobes, which matters for Lanczos
// only.
const Interpolation nearest = {nuqInterNearest}, linear = {nuqInterLinear}, cubic = {nuqInterCubic},
                    lanczos2 = {nuqInterLanczos, false, 2}, lanczos3 = {nuqInterLanczos, false, 3},
                    super = {nuqInterSuper};

TEST(Resize, ReportsSpecSizes) {
  const NuqSize large = {100, 100}, half = {50, 50};
  const struct {
    NuqSize src, dst;
    NuqInterpolation interpolation;
    uint32_t antialiasing;
    int32_t spec, initBuffer;
    // Rows without a status expect success. Only the last one has a warning, and its sizes are
    // those of the plain nearest filter in the first row.
    NuqStatus status = nuqOk;
  } known[] = {
      {large, half, nuqInterNearest, 0, 808, 64},
      {large, half, nuqInterLinear, 0, 1320, 64},
      {large, half, nuqInterCubic, 0, 3368, 576},
      {large, half, nuqInterLanczos, 0, 4648, 576},
      {large, {30, 30}, nuqInterSuper, 0, 2816, 64},
      {large, half, nuqInterLinear, 1, 4008, 1088},
      {large, half, nuqInterCubic, 1, 7208, 1088},
      {large, half, nuqInterLanczos, 1, 10408, 1088},
      {{40, 40}, {80, 80}, nuqInterLinear, 1, 2664, 1600},
      {large, half, nuqInterNearest, 1, 808, 64, nuqWarnAntialiasingIgnored},
  };
  for (const auto& [src, dst, interpolation, antialiasing, spec, initBuffer, status] : known) {
    int32_t specSize = 0, initBufferSize = 0;
    EXPECT_EQ(
        nuqiResizeGetSize_8u(src, dst, interpolation, antialiasing, &specSize, &initBufferSize),
        status);
    EXPECT_EQ(specSize, spec);
    EXPECT_EQ(initBufferSize, initBuffer);
  }
  int32_t specSize = 0, initBufferSize = 0;
  EXPECT_EQ(
      nuqiResizeGetSize_64f(large, half, nuqInterLinear, 0, &specSize, &initBufferSize), nuqOk);
  // More than the 1320 bytes of the same resize above, as the fractions are stored as doubles
  // here.
  EXPECT_EQ(specSize, 1792);
  EXPECT_EQ(initBufferSize, 64);
}

TEST(Resize, ChecksTheArgumentsOfTheSizeQuery) {
  // The 32-bit query takes this width for the nearest filter, while the _L query refuses it.
  const int64_t tooLarge = 1 << 25;
  // A case has two statuses because the two forms can differ: the _L form gets the data type as an
  // argument and can reject it, whereas the others have it in their name.
  const struct {
    NuqSizeL src, dst;
    NuqDataType type;
    NuqInterpolation interpolation;
    uint32_t antialiasing;
    NuqStatus status, statusL;
  } cases[] = {
      {{9, 0}, {-1, 9}, 2, 3, 0, nuqWarnNoOperation, nuqWarnNoOperation},
      {{9, 9}, {-1, 9}, 2, 3, 0, nuqErrSize, nuqErrSize},
      {{9, 9}, {9, 9}, 2, 4, 0, nuqErrInterpolation, nuqErrInterpolation},
      {{9, 9}, {9, 9}, nuqDataType8u, 0, 0, nuqErrNotSupported, nuqErrNotSupported},
      {{tooLarge, 9}, {9, 9}, nuqDataType32s, nuqInterNearest, 0, nuqOk, nuqErrDataType},
      {{tooLarge, 9}, {9, 9}, nuqDataType8u, nuqInterNearest, 0, nuqOk, nuqErrSizeOverflow},
      {{9, 9}, {9, 9}, nuqDataType64f, nuqInterCubic, 0, nuqErrNotSupported, nuqErrDataType},
      {{9, 9}, {9, 9}, nuqDataType64f, nuqInterLinear, 1, nuqErrNotSupported, nuqErrNotSupported},
      {{1, 9}, {9, 9}, nuqDataType64f, nuqInterLinear, 0, nuqErrSize, nuqErrSize},
      {{9, 3}, {9, 9}, nuqDataType16u, nuqInterLanczos, 1, nuqErrSize, nuqErrSize},
      {{9, 8}, {9, 9}, nuqDataType16u, nuqInterSuper, 0, nuqErrSize, nuqErrSize},
      {{9, 9},
       {1 << 30, 9},
       nuqDataType16u,
       nuqInterLinear,
       0,
       nuqErrSizeOverflow,
       nuqErrSizeOverflow},
  };
  for (const auto& [src, dst, type, interpolation, antialiasing, status, statusL] : cases) {
    const auto narrow = [](NuqSizeL size) {
      return NuqSize{static_cast<int>(size.width), static_cast<int>(size.height)};
    };
    int32_t specSize = 7, initBufferSize = 7;
    int64_t specSizeL = 7, initBufferSizeL = 7;
    // Types other than 64f go through the 8u query, which doesn't learn the type. That is why 32s
    // succeeds there.
    const auto getSize = type == nuqDataType64f ? nuqiResizeGetSize_64f : nuqiResizeGetSize_8u;
    EXPECT_EQ(
        getSize(narrow(src), narrow(dst), interpolation, antialiasing, &specSize, &initBufferSize),
        status);
    EXPECT_EQ(nuqiResizeGetSize_L(
                  &src, &dst, type, interpolation, antialiasing, &specSizeL, &initBufferSizeL),
              statusL);
    // Errors are negative and must keep the 7s. Warnings are positive, and nothing is said about
    // the outputs then.
    EXPECT_TRUE(status >= nuqOk || (specSize == 7 && initBufferSize == 7));
    EXPECT_TRUE(statusL >= nuqOk || (specSizeL == 7 && initBufferSizeL == 7));
  }
  int32_t size = 7;
  // The sizes are empty, which alone would only give a warning, so the null pointer is found
  // first.
  EXPECT_EQ(nuqiResizeGetSize_8u({0, 0}, {0, 0}, 1, 0, &size, nullptr), nuqErrNullPointer);
}

// The buffers end at an unreadable page. The ratios have few and many taps.
TEST(Resize, TablesFitIntoTheReportedSizes) {
  // No side is shorter than 6, the least that a source needs for three lobes.
  const NuqSize sizes[] = {{6, 6}, {7, 64}, {64, 63}, {100, 7}, {257, 96}, {1000, 31}};
  for (const Interpolation& how :
       {nearest, linear, cubic, lanczos2, lanczos3, super, Interpolation{nuqInterLinear, true},
        Interpolation{nuqInterCubic, true}, Interpolation{nuqInterLanczos, true, 3}}) {
    for (NuqSize src : sizes) {
      for (NuqSize dst : sizes) {
        // Super sampling can't enlarge, along either axis.
        if (how.code == nuqInterSuper && (src.width < dst.width || src.height < dst.height)) {
          continue;
        }
        // Building the specs is the whole test: a table that is longer than reported would run
        // into the page behind it.
        SpecBuffer<> plain(src, dst, how);
        SpecBuffer<true> withLongSizes(src, dst, how, nuqDataType16u);
        // Linear without antialiasing is the one filter here that also supports doubles.
        if (how.code == nuqInterLinear && !how.isAntialiasing) {
          SpecBuffer<> floats(src, dst, how, nuqDataType32f);
          SpecBuffer<> doubles(src, dst, how, nuqDataType64f);
        }
      }
    }
  }
}

// ---- Tables ------------------------------------------------------------------------------------

template <typename T>
std::vector<T> list(const T* table, int count) {
  // Copies the entries, so that they can be compared with a whole vector at once.
  return std::vector<T>(table, table + count);
}
using Indices = std::vector<int32_t>;

TEST(Resize, FindsTheNearestPixels) {
  // From 4 to 2, the centres of the results lie at 1 and 3, on the boundary between two pixels,
  // and the left one is taken: 0 and 2.
  const struct {
    int src, dst;
    Indices index;
  } known[] = {{4, 2, {0, 2}}, {2, 4, {0, 0, 1, 1}}, {3, 2, {0, 2}}, {5, 5, {0, 1, 2, 3, 4}}};
  for (const auto& [src, dst, index] : known) {
    SpecBuffer<> buffer({src, 1}, {dst, 1}, nearest);
    EXPECT_EQ(list(buffer.spec().x.index, dst), index);
  }
}

TEST(Resize, PlacesLinearResultsBetweenTwoPixels) {
  SpecBuffer<> bytes({2, 2}, {4, 4}, linear);
  const resize::Axis& x = bytes.spec().x;
  // The results lie at -0.25, 0.25, 0.75 and 1.25. Rounding down gives the indices, and the
  // remainders 0.75 and 0.25 are stored in 16384ths, as 12288 and 4096.
  EXPECT_EQ(list(x.index, 4), Indices({-1, 0, 0, 1}));
  EXPECT_EQ(list(static_cast<int16_t*>(x.fractions), 4),
            std::vector<int16_t>({12288, 4096, 12288, 4096}));
  // One result at either end has a neighbour outside the image: -0.25 lies before pixel 0, and
  // 1.25 after pixel 1.
  EXPECT_EQ(x.edgeLow, 1);
  EXPECT_EQ(x.edgeHigh, 1);
  SpecBuffer<> floats({4, 2}, {2, 2}, linear, nuqDataType32f);
  // The places are 0.5 and 2.5, and both have two neighbours inside, so there is no edge at the
  // high end.
  EXPECT_EQ(list(floats.spec().x.index, 2), Indices({0, 2}));
  EXPECT_EQ(
      list(static_cast<float*>(floats.spec().x.fractions), 2), std::vector<float>({0.5, 0.5}));
  EXPECT_EQ(floats.spec().x.edgeHigh, 0);
  EXPECT_EQ(floats.spec().y.edgeHigh, 1);  // the last result lies on the last pixel
  SpecBuffer<true> doubles({3, 2}, {7, 2}, linear, nuqDataType64f);
  // Compared without a tolerance, so the place must be computed with a single rounding. Result 1
  // lies at about 0.143, after pixel 0, and its fraction is the place itself.
  EXPECT_EQ(static_cast<double*>(doubles.spec().x.fractions)[1], std::fma(3.0 / 7, 1.5, -0.5));
}

std::vector<float> weightsOf(const resize::Axis& axis, int result) {
  std::vector<float> weights;
  // Goes through weight(), which hides how the axis arranges its table.
  for (int k = 0; k < axis.taps; ++k) weights.push_back(axis.weight(result, k));
  return weights;
}

void expectNear(const std::vector<float>& found, const std::vector<float>& wanted) {
  // The sizes have to match before the loop uses one index for both lists.
  ASSERT_EQ(found.size(), wanted.size());
  for (size_t i = 0; i < found.size(); ++i) EXPECT_NEAR(found[i], wanted[i], 2e-7) << i;
}

TEST(Resize, ComputesCubicAndLanczosWeights) {
  // Between equal sizes the results lie on pixels, and from 6 to 3 they lie at 0.5, 2.5 and 4.5.
  const NuqSize src = {6, 6}, same = src, half = {3, 3};  // fractions 0 and 0.5
  const std::vector<float> middle = {-0.0625, 0.5625, 0.5625, -0.0625};
  SpecBuffer<> sharp(src, same, cubic), sharpHalf(src, half, cubic);
  // The second of the four weights belongs to the pixel at or before the result, so a result on a
  // pixel copies it exactly.
  EXPECT_EQ(weightsOf(sharp.spec().x, 2), std::vector<float>({0, 1, 0, 0}));
  EXPECT_EQ(weightsOf(sharpHalf.spec().y, 1), middle);
  // With the parameters 1 and 0 the cubic is a smoothing spline, which mixes in both neighbours
  // even on a pixel.
  SpecBuffer<> smooth(src, same, {nuqInterCubic, false, 0, 1, 0});
  expectNear(weightsOf(smooth.spec().x, 0), {1 / 6.0f, 2 / 3.0f, 1 / 6.0f, 0});

  // These parameters have exact coefficients. The next float already gives other last bits.
  const auto inner = [](double d) {
    // The polynomial for distances below 1 with the parameters 0.5 and 0.3: (12 - 4.5 - 1.8) / 6 =
    // 0.95, (-18 + 6 + 1.8) / 6 = -1.7 and (6 - 1) / 6 = 5/6.
    return static_cast<float>((0.95 * d - 1.7) * d * d + 5.0 / 6);
  };
  const auto countExact = [&](float c) {
    SpecBuffer<> buffer(src, {1000, 6}, {nuqInterCubic, false, 0, 0.5f, c});
    int count = 0;
    for (int i = 0; i < 1000; ++i) {
      // From 6 to 1000 the scale is 0.006, which gives a wide spread of fractions.
      const double place = 0.006 * (i + 0.5) - 0.5, fraction = place - std::floor(place);
      const float first = -1 - static_cast<float>(fraction);  // distances are computed in floats
      // Adding 1 to the rounded first distance repeats the rounding of the table. The fraction
      // itself could differ in its last bits, and the comparison is exact.
      count += buffer.spec().x.weight(i, 1) == inner(std::abs(first + 1));
    }
    return count;
  };
  EXPECT_EQ(countExact(0.3f), 1000);
  // Shows that the count above is sensitive enough to notice a parameter that is off by one bit.
  EXPECT_LT(countExact(std::nextafter(0.3f, 1.0f)), 990);

  for (const Interpolation& how : {lanczos2, lanczos3}) {
    SpecBuffer<> onPixels(src, same, how), between(src, half, how), odd(src, {13, 11}, how);
    // The position of the pixel under the result: the second of four weights with two lobes, the
    // third of six with three.
    const int before = static_cast<int>(how.lobes) - 1;
    for (int k = 0; k < 2 * static_cast<int>(how.lobes); ++k) {
      // The tolerance is far below the precision of a float near 1, so the pixel's own weight must
      // be exactly 1.
      EXPECT_NEAR(onPixels.spec().x.weight(1, k), k == before, 1e-16) << k;
    }
    // The kernel is about 0.5732 at distance 0.5 and -0.0637 at 1.5. Divided by the sum of all
    // four, 1.0190, these are 0.5625 and -0.0625, the same as for the cubic.
    if (how.lobes == 2) expectNear(weightsOf(between.spec().x, 0), middle);
    for (int i = 0; i < 13; ++i) {
      float sum = 0;
      for (float weight : weightsOf(odd.spec().x, i)) sum += weight;
      // Sizes of 13 and 11 give uneven fractions, at which the weights must still add up to 1.
      EXPECT_NEAR(sum, 1, 3e-7);
    }
  }
}

// The cubics that volumes and YCbCr images use.
TEST(Resize, ComputesCatmullRomAndLagrangeWeights) {
  const auto weights = [](const resize::Cubic& cubic, float fraction) {
    std::vector<float> all(4);
    // Writes four weights, so the vector has to be that long already.
    resize::cubicWeights(cubic, fraction, all.data());
    return all;
  };
  const float tiny = 0x1p-53f;
  EXPECT_EQ(weights(resize::catmullRom, 0), std::vector<float>({0, 1, 0, 0}));
  // On a pixel, the Lagrange cubic keeps tiny weights for the two neighbours. The comparison is
  // exact, so these remainders are part of the expected result.
  EXPECT_EQ(weights(resize::lagrange, 0), std::vector<float>({tiny, 1, tiny, 0}));
  EXPECT_EQ(weights(resize::catmullRom, 0.25f),
            std::vector<float>({-0.0703125f, 0.8671875f, 0.2265625f, -0.0234375f}));
  EXPECT_EQ(weights(resize::lagrange, 0.25f),
            std::vector<float>({-0.0546875f, 0.8203125f, 0.2734375f, -0.0390625f}));
  // A fraction that is not a number gives four ones and isn't passed on to the weights.
  EXPECT_EQ(weights(resize::catmullRom, std::nanf("")), std::vector<float>({1, 1, 1, 1}));
}

TEST(Resize, StretchesAntialiasingFilters) {
  SpecBuffer<> reduced({4, 2}, {2, 4}, {nuqInterLinear, true});
  // Reducing by 2 doubles the reach of the triangle. The distances 1.5 and 0.5 count as 0.75 and
  // 0.25, which gives 0.25 and 0.75, halved so that all four add up to 1.
  EXPECT_EQ(weightsOf(reduced.spec().x, 0), std::vector<float>({0.125, 0.375, 0.375, 0.125}));
  // This axis is enlarged, so the filter isn't stretched: the first result lies at -0.25, between
  // two pixels.
  EXPECT_EQ(weightsOf(reduced.spec().y, 0), std::vector<float>({0.25, 0.75}));
  const struct {
    NuqSize src, dst;
    Interpolation how;
    // Twice the radius times the reduction: 2 * 2 * 2 = 8 for the halved cubic and 2 * 3 * 3 = 18
    // for Lanczos reduced by 3. An axis that keeps its size has the plain 4 or 6.
    int tapsX, tapsY;
  } known[] = {{{100, 50}, {50, 50}, {nuqInterCubic, true}, 8, 4},
               {{300, 300}, {100, 300}, {nuqInterLanczos, true, 3}, 18, 6}};
  for (const auto& [src, dst, how, tapsX, tapsY] : known) {
    SpecBuffer<> buffer(src, dst, how);
    EXPECT_EQ(buffer.spec().x.taps, tapsX);
    EXPECT_EQ(buffer.spec().y.taps, tapsY);
    NuqBorderSize border;
    EXPECT_EQ(nuqiResizeGetBorderSize_16u(buffer.data(), &border), nuqOk);
    // Half of the taps lie on either side of a result, so that is the border needed.
    EXPECT_EQ(border.left, tapsX / 2u);
    EXPECT_EQ(border.bottom, tapsY / 2u);
  }
  // A kernel with many taps, compared with its definition.
  SpecBuffer<> lanczos({100, 9}, {10, 9}, {nuqInterLanczos, true, 3});
  const auto sinc = [](double x) { return x == 0 ? 1 : std::sin(M_PI * x) / (M_PI * x); };
  // Result 4 lies at 4.5 * 10 - 0.5 = 44.5, and its 60 taps are pixels 15 to 74, well inside the
  // source.
  const auto kernel = [&](int k) {
    const double distance = std::abs(k - 29.5) / 10;  // the centre lies between two pixels
    return sinc(distance) * sinc(distance / 3);
  };
  // The weights in the table add up to 1, so the kernel has to be divided by its sum first.
  double sum = 0;
  for (int k = 0; k < 60; ++k) sum += kernel(k);
  for (int k = 0; k < 60; ++k) {
    EXPECT_NEAR(lanczos.spec().x.weight(4, k), kernel(k) / sum, 1e-7) << k;
  }
  // A source of a single pixel is enough.
  int32_t spec[200] = {}, initBuffer[200];
  EXPECT_EQ(nuqiResizeAntialiasingLinearInit({1, 1}, {1, 1}, spec, initBuffer), nuqOk);
  // The result lies on the only pixel; the second tap is at distance 1, where the triangle is 0.
  EXPECT_EQ(weightsOf(resize::Spec::in(spec).x, 0), std::vector<float>({1, 0}));
}

TEST(Resize, SplitsPixelsBetweenSuperSamplingResults) {
  const float third = 1.0f / 3, thirds = 2.0f / 3;
  // The weights are covered lengths, not divided by the scale. From 5 to 3, result 0 ends at 5/3
  // and takes 1 and 2/3. Results with fewer pixels than taps are filled up with weight 0 and a
  // repeated index.
  const struct {
    int src, dst;
    Indices index;
    std::vector<float> weights;
  } known[] = {
      {3, 2, {0, 1, 1, 2}, {1, 0.5, 0.5, 1}},
      {5, 3, {0, 1, 1, 1, 2, 3, 3, 4, 4}, {1, thirds, 0, third, 1, third, thirds, 1, 0}},
      {8,
       3,
       {0, 1, 2, 2, 2, 3, 4, 5, 5, 6, 7, 7},
       {1, 1, thirds, 0, third, 1, 1, third, thirds, 1, 1, 0}},
      {200, 100, {0, 1}, {1, 1}},
      {7, 7, {0}, {1}},
  };
  for (const auto& [src, dst, index, weights] : known) {
    SpecBuffer<> buffer({src, 1}, {dst, 1}, super);
    const resize::Axis& x = buffer.spec().x;
    const int count = static_cast<int>(index.size());
    // One period is stored, in lowest terms: 200 to 100 becomes 2 to 1 and has only two entries.
    ASSERT_EQ(x.taps * x.dstPeriod, count);
    EXPECT_EQ(list(x.index, count), index);
    expectNear(list(x.weights, count), weights);
  }
  // The weights of all results add up to the period.
  SpecBuffer<> buffer({1920, 1}, {1366, 1}, super);
  const resize::Axis& x = buffer.spec().x;
  double sum = 0;
  for (int i = 0; i < x.taps * x.dstPeriod; ++i) sum += x.weights[i];
  // 1920 to 1366 reduces to 960 to 683, so the lengths must add up to 960, as every source pixel
  // of a period is shared out completely.
  EXPECT_NEAR(sum, x.srcPeriod, 1e-3);
}

// ---- Queries of a spec -------------------------------------------------------------------------

TEST(Resize, ReportsTheSourceRegionOfATile) {
  // With super sampling the region is rounded outwards. From 30 to 20, the three rows from 2 on
  // cover 3 to 7.5, hence five rows from row 3.
  const struct {
    NuqSize src, dst;
    Interpolation how;
    NuqPoint place;
    NuqSize tile;
    NuqPoint offset;
    NuqSize region;
    NuqStatus status = nuqOk;
  } known[] = {
      {{90, 60}, {60, 90}, linear, {0, 0}, {60, 90}, {0, 0}, {90, 60}},
      {{90, 60}, {60, 90}, nearest, {30, 30}, {50, 20}, {45, 20}, {45, 13}},
      {{90, 60}, {60, 90}, cubic, {0, 0}, {61, 1}, {0, 0}, {90, 0}, nuqWarnAdjusted},
      {{98, 9}, {2, 9}, linear, {1, 1}, {1, 1}, {49, 1}, {49, 1}},
      // In double precision, 49 * (1.0 / 49) is just below 1.
      {{2, 9}, {98, 9}, linear, {49, 0}, {1, 1}, {0, 0}, {1, 1}},
      {{30, 30}, {20, 20}, super, {1, 2}, {1, 3}, {1, 3}, {2, 5}},
      {{30, 30}, {20, 20}, super, {3, 2}, {40, 2}, {4, 3}, {26, 3}, nuqWarnAdjusted},
  };
  for (const auto& [src, dst, how, place, tile, offset, region, status] : known) {
    SpecBuffer<> plain(src, dst, how);
    SpecBuffer<true> withLongSizes(src, dst, how);
    const NuqPointL placeL = {place.x, place.y};
    const NuqSizeL tileL = {tile.width, tile.height};
    NuqPoint found;
    NuqSize size;
    NuqPointL foundL;
    NuqSizeL sizeL;
    EXPECT_EQ(nuqiResizeGetSrcOffset_16s(plain.data(), place, &found), nuqOk);
    EXPECT_EQ(found.x, offset.x);
    EXPECT_EQ(found.y, offset.y);
    EXPECT_EQ(nuqiResizeGetSrcRoi_32f(plain.data(), place, tile, &found, &size), status);
    EXPECT_EQ(
        nuqiResizeGetSrcRoi_L(withLongSizes.data(), &placeL, &tileL, &foundL, &sizeL), status);
    // Brings the outputs of both forms into one type, so that the same checks apply to them.
    for (auto [x, y, width, height] : {NuqRectL{found.x, found.y, size.width, size.height},
                                       NuqRectL{foundL.x, foundL.y, sizeL.width, sizeL.height}}) {
      EXPECT_EQ(x, offset.x);
      EXPECT_EQ(y, offset.y);
      EXPECT_EQ(width, region.width) << how;
      EXPECT_EQ(height, region.height) << how;
    }
  }
}

TEST(Resize, ReportsWorkBufferSizes) {
  const NuqSize src = {100, 60}, dst = {50, 90};
  // The terms of 608 bytes grow with the filter: none for nearest, two for linear and six for
  // three lobes, as many as there are taps along an axis.
  const struct {
    Interpolation how;
    NuqDataType type;
    int bytes;
  } known[] = {
      {nearest, nuqDataType8u, 224 + 384 + 64},
      {linear, nuqDataType8u, 224 + 384 + 2 * 608 + 64},
      {linear, nuqDataType64f, 24 * 160 + 4 * (64 + 96) + 64},
      {lanczos3, nuqDataType8u, 224 + 384 + 6 * 608 + 64},
  };
  for (const auto& [how, type, bytes] : known) {
    SpecBuffer<> buffer(src, dst, how, type);
    int32_t size = 0;
    EXPECT_EQ(nuqiResizeGetBufferSize_8u(buffer.data(), dst, 3, &size), nuqOk);
    EXPECT_EQ(size, bytes) << how;
    // Cleared so that the next call has to write the size itself. Its tile is one row too high,
    // and the size is that of the clipped tile.
    size = 0;
    EXPECT_EQ(nuqiResizeGetBufferSize_8u(buffer.data(), {50, 91}, 3, &size), nuqWarnAdjusted);
    EXPECT_EQ(size, bytes) << how;
  }
  SpecBuffer<> reduction({100, 100}, {40, 40}, super);  // 5 to 2
  int32_t size = 0;
  EXPECT_EQ(nuqiResizeGetBufferSize_8u(reduction.data(), {20, 1}, 4, &size), nuqOk);
  EXPECT_EQ(size, 96 + 32 + 64 + (16 * 64 + 8) + 64);
  SpecBuffer<> filter({100, 100}, {40, 40}, {nuqInterLinear, true});  // 6 taps
  EXPECT_EQ(nuqiResizeGetBufferSize_8u(filter.data(), {40, 40}, 1, &size), nuqOk);
  EXPECT_EQ(size, 160 + 160 + 6 * 160 + 64 + 4 * 64 + 160 + 64);
}

TEST(Resize, QueriesCheckTheirArgumentsInOrder) {
  SpecBuffer<> plain({9, 9}, {9, 9}, linear);
  SpecBuffer<true> withLongSizes({9, 9}, {9, 9}, linear);
  SpecBuffer<> doubles({9, 9}, {9, 9}, linear, nuqDataType64f);
  char garbage[256] = {};
  // The call that only warns gets `none`, so that the 7 in `size` is left to the calls that fail.
  int32_t size = 7, none;
  EXPECT_EQ(nuqiResizeGetBufferSize_8u(nullptr, {0, 0}, 0, &size), nuqErrNullPointer);
  // An empty tile ends the query before the spec is looked at, even when the other side is
  // negative.
  EXPECT_EQ(nuqiResizeGetBufferSize_8u(garbage, {0, -1}, 0, &none), nuqWarnNoOperation);
  EXPECT_EQ(nuqiResizeGetBufferSize_8u(garbage, {1, -1}, 0, &size), nuqErrSpecMismatch);
  // Specs for 32-bit and 64-bit sizes aren't interchangeable, nor are those of doubles and of the
  // other types.
  EXPECT_EQ(nuqiResizeGetBufferSize_8u(withLongSizes.data(), {1, 1}, 1, &size), nuqErrSpecMismatch);
  EXPECT_EQ(nuqiResizeGetBufferSize_64f(plain.data(), {1, 1}, 1, &size), nuqErrSpecMismatch);
  EXPECT_EQ(nuqiResizeGetBufferSize_8u(plain.data(), {1, -1}, 2, &size), nuqErrChannelCount);
  EXPECT_EQ(nuqiResizeGetBufferSize_8u(plain.data(), {1, -1}, 1, &size), nuqErrSize);
  EXPECT_EQ(size, 7);
  EXPECT_EQ(nuqiResizeGetBufferSize_64f(doubles.data(), {1, 1}, 1, &size), nuqOk);

  NuqPoint offset = {7, 7};
  NuqSize region = {7, 7};
  NuqBorderSize border;
  // The columns are 0 to 8, so 9 is just outside. The next call shows that the spec is checked
  // before the place.
  EXPECT_EQ(nuqiResizeGetSrcOffset_8u(plain.data(), {9, 0}, &offset), nuqErrOutOfRange);
  EXPECT_EQ(nuqiResizeGetSrcOffset_64f(plain.data(), {9, 0}, &offset), nuqErrSpecMismatch);
  // Unlike in the query for the buffer size, an empty tile is an error here.
  EXPECT_EQ(nuqiResizeGetSrcRoi_8u(garbage, {0, 0}, {0, 1}, &offset, &region), nuqErrSize);
  EXPECT_EQ(nuqiResizeGetSrcRoi_8u(garbage, {0, 0}, {1, 1}, &offset, &region), nuqErrSpecMismatch);
  EXPECT_EQ(
      nuqiResizeGetSrcRoi_8u(plain.data(), {0, -1}, {1, 1}, &offset, &region), nuqErrOutOfRange);
  EXPECT_EQ(nuqiResizeGetBorderSize_L(plain.data(), &border), nuqErrSpecMismatch);
  EXPECT_EQ(offset.x, 7);
  EXPECT_EQ(region.width, 7);

  // A tile whose end doesn't fit into 64 bits is clipped like any other.
  const NuqPointL last = {8, 8};
  // Adding this width to column 8 would overflow, so the clipping can't compute the end of the
  // tile first. One column is left, 9 - 8.
  const NuqSizeL endless = {std::numeric_limits<int64_t>::max(), 1};
  NuqPointL offsetL;
  NuqSizeL regionL;
  EXPECT_EQ(nuqiResizeGetSrcRoi_L(withLongSizes.data(), &last, &endless, &offsetL, &regionL),
            nuqWarnAdjusted);
  EXPECT_EQ(regionL.width, 1);
}

TEST(Resize, InitialisationsCheckTheirArgumentsInOrder) {
  char spec[256] = {}, initBuffer[256];
  const NuqSize one = {1, 1}, four = {4, 4};
  const NuqSizeL oneL = {1, 1}, fourL = {4, 4}, largeL = {1 << 25, 4};
  // The control register of the floating-point unit, which holds among others the rounding mode.
  // Calls that fail must leave it as it was.
  const unsigned control = ownGetMxcsr();
  EXPECT_EQ(nuqiResizeNearestInit_8u({0, 1}, {-1, 1}, spec), nuqWarnNoOperation);
  EXPECT_EQ(nuqiResizeNearestInit_8u({1, 1}, {-1, 1}, spec), nuqErrSize);
  // The data type is checked before the overflow, as the next call shows, which differs in the
  // type alone.
  EXPECT_EQ(nuqiResizeNearestInit_L(&oneL, &largeL, nuqDataType64f, spec), nuqErrDataType);
  EXPECT_EQ(nuqiResizeNearestInit_L(&oneL, &largeL, nuqDataType8u, spec), nuqErrSizeOverflow);
  EXPECT_EQ(nuqiResizeNearestInit_L(&oneL, nullptr, nuqDataType8u, spec), nuqErrNullPointer);
  EXPECT_EQ(nuqiResizeLinearInit_8u(one, one, spec), nuqErrSize);
  EXPECT_EQ(nuqiResizeLinearInit_L(&oneL, &largeL, 2, spec), nuqErrSize);
  EXPECT_EQ(nuqiResizeCubicInit_8u(four, four, 0, 0, spec, nullptr), nuqErrNullPointer);
  EXPECT_EQ(nuqiResizeCubicInit_8u({3, 4}, four, 0, 0, spec, initBuffer), nuqErrSize);
  EXPECT_EQ(nuqiResizeCubicInit_L(&fourL, &largeL, nuqDataType64f, 0, 0, spec, initBuffer),
            nuqErrDataType);
  // The number of lobes is checked before the sizes, as a single pixel would also be too small.
  EXPECT_EQ(nuqiResizeLanczosInit_8u(one, one, 4, spec, initBuffer), nuqErrNotSupported);
  EXPECT_EQ(nuqiResizeLanczosInit_8u({5, 6}, four, 3, spec, initBuffer), nuqErrSize);
  EXPECT_EQ(
      nuqiResizeLanczosInit_L(&oneL, &oneL, nuqDataType64f, 2, spec, initBuffer), nuqErrDataType);
  // The height would grow from 1 to 4, which is enough for an error although the width shrinks.
  EXPECT_EQ(nuqiResizeSuperInit_8u({4, 1}, {1, 4}, spec), nuqErrSize);
  // The order is the reverse of that for nearest: here the overflow is found before the data type.
  EXPECT_EQ(nuqiResizeSuperInit_L(&largeL, &oneL, nuqDataType64f, spec), nuqErrSizeOverflow);
  EXPECT_EQ(nuqiResizeSuperInit_L(&fourL, &oneL, nuqDataType64f, spec), nuqErrDataType);
  EXPECT_EQ(nuqiResizeAntialiasingLanczosInit(one, one, 1, spec, initBuffer), nuqErrNotSupported);
  EXPECT_EQ(
      nuqiResizeAntialiasingLinearInit_L(&largeL, &oneL, 2, spec, initBuffer), nuqErrDataType);
  // None of the calls above succeeds in building a spec, so the zeros must still be there.
  for (char byte : spec) EXPECT_EQ(byte, 0);
  EXPECT_EQ(ownGetMxcsr(), control);
}

}  // namespace
}  // namespace nuqi::test
