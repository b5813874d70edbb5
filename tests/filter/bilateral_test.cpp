/*
 * Checks the bilateral filter in four ways: against a double-precision formula, against fixed
 * checksums, on ties that expose its rounding, and on its size queries and argument checks. A
 * small holder asks for the sizes, allocates the spec and the work buffer and initialises the
 * spec; a filter call then needs both. The 32-bit and 64-bit interfaces share the same tests, but
 * their specs are not interchangeable.
 */
#include "filter/bilateral.h"

#include <nuqi/bilateral.h>

#include <cfenv>
#include <cmath>
#include <limits>

#include "core/scalar_math.h"
#include "tests/support/checksum.h"
#include "tests/support/exact_buffer.h"
#include "tests/support/many_sizes.h"
#include "tests/support/neighbourhood.h"

namespace nuqi::test {
namespace {

struct Setting {
  int radius;
  float valueVariance, positionVariance;
};

// Count selects the interface: int32_t passes the region by value to the plain functions, any
// other type passes a pointer to the _L functions. The sizes must be queried before the spec is
// initialised, since they determine the allocations.
template <typename Size, typename Count>
struct Filter {
  std::unique_ptr<ExactBuffer> spec, buffer;
  Count specSize = 0, bufferSize = 0;

  Filter(NuqSize region, const Setting& setting, NuqDataType type, int channels) {
    const NuqSizeL sizeL = {region.width, region.height};
    const auto build = [&](auto getSizes, auto init, auto size) {
      EXPECT_EQ(getSizes(nuqBilateralGauss, size, setting.radius, type, channels, nuqNormL1,
                         &specSize, &bufferSize),
                nuqOk);
      spec = std::make_unique<ExactBuffer>(specSize);
      buffer = std::make_unique<ExactBuffer>(bufferSize);
      EXPECT_EQ(init(nuqBilateralGauss, size, setting.radius, type, channels, nuqNormL1,
                     setting.valueVariance, setting.positionVariance, spec->data()),
                nuqOk);
    };
    if constexpr (std::is_same_v<Count, int32_t>) {
      build(nuqiFilterBilateralBorderGetBufferSize, nuqiFilterBilateralBorderInit, region);
    } else {
      build(nuqiFilterBilateralBorderGetBufferSize_L, nuqiFilterBilateralBorderInit_L, &sizeL);
    }
  }
};
using PlainFilter = Filter<NuqSize, int32_t>;
using LongFilter = Filter<NuqSizeL, int64_t>;

// The expected result, in double precision.
template <typename At>
double weightedMean(const Setting& setting, int channels, int channel, At at) {
  double sum = 0, weights = 0;
  for (int y = -setting.radius; y <= setting.radius; ++y) {
    for (int x = -setting.radius; x <= setting.radius; ++x) {
      // The mask is a disc, not a square: at radius 1, it holds the centre and its four direct
      // neighbours.
      if (x * x + y * y > setting.radius * setting.radius) continue;
      double difference = 0;
      // All channels contribute to one difference, so the channels of a pixel share one weight.
      for (int c = 0; c < channels; ++c) difference += std::abs(at(x, y, c) - at(0, 0, c));
      const double exponent = -difference * difference / (2 * setting.valueVariance);
      // Value weights are cut to zero from an exponent of -25 on. With a variance of 800, a
      // difference of 200 gives -40000 / 1600 = -25 and no weight, while 199 gives about -24.75
      // and still counts.
      const double weight = (exponent > -25 ? std::exp(exponent) : 0) *
                            std::exp(-(x * x + y * y) / (2.0 * setting.positionVariance));
      weights += weight;
      sum += weight * at(x, y, channel);
    }
  }
  // The centre has the weight 1, so the divisor is never zero.
  return sum / weights;
}

// Compares results with the formula, for many borders and sizes. The formula sums in a different
// order, so results close to a tie may be rounded either way.
template <typename T, int channels, typename AnyFilter, typename Call>
void expectMeans(NuqDataType type, Call call) {
  for (const Setting& setting :
       {Setting{1, 800, 1}, {2, 2000, 2}, {4, 5000, 9}, {6, 5000, 20}, {8, 5000, 30}}) {
    const Mask mask(2 * setting.radius + 1, 2 * setting.radius + 1);
    // Kernels process strips of 128 columns for radii 1 and 2, and of 32 or 48 for radius 6.
    for (NuqSize size :
         {NuqSize{1, 1},
          {3, 11},
          {9, 9},
          {15, 4},
          {27, 10},
          {150, 3},
          {70, 14},
          {2, 150},
          {700, 3}}) {
      // Bounds the cost of the formula. At radius 8, a width of 27 gives 1728 and stays, while 70
      // gives 4480 and is skipped. The width of 700 remains for radii 1 and 2.
      if (size.width * setting.radius * setting.radius > 4000) continue;
      for (NuqBorderType kind : {nuqBorderReplicate, nuqBorderMirror, nuqBorderConstant}) {
        for (int sides : {0, 0x50, 0xA0, 0xF0}) {
          const Geometry geometry{size.width, size.height,
                                  sides == 0x50 ? Placement::BottomUp : Placement::EndsAtGuard};
          Neighbourhood<T> src(geometry, channels, mask, kind | sides);
          TestImage<T> dst({size.width, size.height, Placement::OddAddress}, channels);
          src.keepValueIn(dst);
          // Taken before the call. The loop below copies each checked pixel into it, so the final
          // comparison fails only if something other than those pixels has changed.
          TestImage<T> before = dst;
          AnyFilter filter(size, setting, type, channels);
          ASSERT_EQ(call(src, dst, filter), nuqOk);
          dst.forEach([&](int x, int y, int c) {
            const double mean =
                weightedMean(setting, channels, c, [&](int dx, int dy, int channel) {
                  return static_cast<double>(src.at(x + dx, y + dy, channel));
                });
            const double found = dst.at(x, y, c);
            // Rounding to bytes moves a mean by up to 0.5. The extra 0.001 admits either neighbour
            // near a tie.
            const double error = std::is_same_v<T, uint8_t> ? 0.501 : 3e-3;
            EXPECT_NEAR(found, mean, error)
                << size.width << " x " << size.height << ", border " << src.type() << ", radius "
                << setting.radius << ", pixel " << x << ", " << y;
            before.set(x, y, c, dst.at(x, y, c));
          });
          ASSERT_SAME_IMAGE(dst, before);
          // One failing combination is enough; going on would report errors for pixel after pixel.
          if (testing::Test::HasFailure()) return;
        }
      }
    }
  }
}

// Pastes the function's name together, such as nuqiFilterBilateralBorder_8u_C1R_L. The size
// argument is expanded inside the lambda, so it can refer to dst and to the local sizeL. The plain
// forms leave the suffix empty and don't use sizeL, hence the cast to void.
#define EXPECT_FORM(code, T, channels, AnyFilter, suffix, size)                                   \
  expectMeans<T, channels, AnyFilter>(nuqDataType##code, [](auto& src, auto& dst, auto& filter) { \
    const NuqSizeL sizeL = dst.sizeL();                                                           \
    (void)sizeL;                                                                                  \
    return nuqiFilterBilateralBorder_##code##_C##channels##R##suffix(                             \
        src.pixels(), src.step(), dst.pixels(), dst.step(), size, src.type(), src.value(),        \
        filter.spec->data(), filter.buffer->data());                                              \
  });

TEST(Bilateral, WeightsPixelsByDistanceAndDifference) {
  EXPECT_FORM(8u, uint8_t, 1, PlainFilter, , dst.size());
  EXPECT_FORM(8u, uint8_t, 3, PlainFilter, , dst.size());
  EXPECT_FORM(32f, float, 1, PlainFilter, , dst.size());
  EXPECT_FORM(32f, float, 3, PlainFilter, , dst.size());
  EXPECT_FORM(8u, uint8_t, 1, LongFilter, _L, &sizeL);
  EXPECT_FORM(8u, uint8_t, 3, LongFilter, _L, &sizeL);
}

template <typename T, typename Call>
uint32_t checksumOf(NuqDataType type, NuqSize size, int channels, int radius, Call call,
                    int rounding = FE_TONEAREST) {
  TestImage<T> src({size.width, size.height, Placement::Contiguous}, channels), dst = src;
  fillReproducibly(src);
  // The spec is initialised before the rounding mode changes, so the mode affects only the
  // filtering itself.
  PlainFilter filter(size, {radius, 2e5f, 7}, type, channels);
  std::fesetround(rounding);
  // ASSERT_EQ can't be used in a function that returns a value. Continuing after a failure also
  // makes sure that the rounding mode is restored.
  EXPECT_EQ(call(src.pixels(), src.step(), dst.pixels(), dst.step(), size, nuqBorderMirror, nullptr,
                 filter.spec->data(), filter.buffer->data()),
            nuqOk);
  // The rounding mode belongs to the thread and would otherwise leak into later tests.
  std::fesetround(FE_TONEAREST);
  Checksum checksum;
  checksum.add(dst);
  return checksum.value();
}

// The summation order, and which products are rounded, affect the last bits of floats, and about
// one byte in 100,000.
TEST(Bilateral, ReproducesResultsToTheLastBit) {
  Checksums floats;
  for (int radius : {1, 2, 5, 8}) {
    const NuqSize size = {21, 19};
    floats.push_back(
        checksumOf<float>(nuqDataType32f, size, 1, radius, nuqiFilterBilateralBorder_32f_C1R));
    floats.push_back(
        checksumOf<float>(nuqDataType32f, size, 3, radius, nuqiFilterBilateralBorder_32f_C3R));
  }
  // In pairs of one and three channels, for radii 1, 2, 5 and 8.
  EXPECT_EQ(floats, (Checksums{645886836, 3028370288, 493362003, 4206666962, 2984029434, 3057513524,
                               184942576, 3113643216}));
  // In this rounding mode, a - b isn't -(b - a).
  EXPECT_EQ(checksumOf<float>(
                nuqDataType32f, {21, 19}, 1, 5, nuqiFilterBilateralBorder_32f_C1R, FE_UPWARD),
            2751401642);
  Checksums bytes;
  // Both sizes have 300,000 pixels, enough for a change that affects one byte in 100,000 to show
  // up. One is narrow and tall, the other wide.
  for (NuqSize size : {NuqSize{15, 20000}, {1000, 300}}) {
    bytes.push_back(
        checksumOf<uint8_t>(nuqDataType8u, size, 1, 1, nuqiFilterBilateralBorder_8u_C1R));
    bytes.push_back(
        checksumOf<uint8_t>(nuqDataType8u, size, 3, 1, nuqiFilterBilateralBorder_8u_C3R));
  }
  EXPECT_EQ(bytes, (Checksums{758726250, 3225409394, 4200011174, 3697469048}));
}

// On this chessboard, the four neighbours together weigh as much as the centre, so every mean lies
// exactly between two integers.
TEST(Bilateral, RoundsHalfUpAtSideEdgesAndInNarrowRegions) {
  // The weight exp(-1 / (2 * variance)) must be exactly 0.25, so that four neighbours add up to
  // the centre's 1. If this value misses it, the loop tries successive floats from just above
  // 0.3606735.
  float variance = 0.36067376f;
  for (int i = 0; i < 20 && ownScalarExp_32f(-1 / (variance + variance)) != 0.25f; ++i) {
    variance = std::nextafter(i == 0 ? 0.3606735f : variance, 1.0f);
  }
  ASSERT_EQ(ownScalarExp_32f(-1 / (variance + variance)), 0.25f);
  for (const auto& [columns, rows] : {std::pair(2, 7), {15, 7}, {16, 7}, {21, 7}, {21, 2}}) {
    const int width = columns, height = rows;
    TestImage<uint8_t> src({width, height, Placement::EndsAtGuard}, 1), dst = src, expected = src;
    src.forEach([&](int x, int y, int) { src.set(x, y, 0, 100 + (x + y) % 2); });
    expected.forEach([&](int x, int y, int) {
      const bool isSide = (x == 0 || x == width - 1) && y > 0 && y < height - 1;
      // All means are 100.5. Regions narrower than 16 or lower than 3 round them up to 101, as do
      // the side columns between the first and the last row; other pixels become 100. At 16 x 7,
      // that makes 2 * 5 = 10 pixels of 101.
      expected.set(x, y, 0, width < 16 || height < 3 || isSide ? 101 : 100);
    });
    // The huge value variance makes the value weights 1, which leaves only the distances to
    // matter.
    PlainFilter filter(src.size(), {1, 1e30f, variance}, nuqDataType8u, 1);
    EXPECT_EQ(nuqiFilterBilateralBorder_8u_C1R(
                  src.pixels(), src.step(), dst.pixels(), dst.step(), dst.size(), nuqBorderMirror,
                  nullptr, filter.spec->data(), filter.buffer->data()),
              nuqOk);
    EXPECT_SAME_IMAGE(dst, expected);
  }
}

TEST(Bilateral, ReportsSpecAndBufferSizes) {
  const struct {
    NuqSize region;
    int radius;
    NuqDataType type;
    int channels, spec, buffer;
  } known[] = {{{640, 480}, 3, nuqDataType8u, 1, 1180, 12544},
               {{10, 10}, 5, nuqDataType8u, 3, 3436, 1216},
               {{100, 50}, 1, nuqDataType32f, 1, 48, 3360},
               {{100, 50}, 2, nuqDataType32f, 3, 56, 15552},
               {{9, 9}, 1, nuqDataType8u, 1, 1068, 192}};
  for (const auto& [region, radius, type, channels, spec, buffer] : known) {
    int32_t specSize, bufferSize;
    EXPECT_EQ(nuqiFilterBilateralBorderGetBufferSize(nuqBilateralGauss, region, radius, type,
                                                     channels, nuqNormL1, &specSize, &bufferSize),
              nuqOk);
    EXPECT_EQ(specSize, spec);
    EXPECT_EQ(bufferSize, buffer);
  }
  // Starting at 1 shows which outputs a failing query writes.
  int64_t specSize = 1, bufferSize = 1;
  const auto query =
      [&](NuqBilateralKind kind, NuqSizeL region, int radius, NuqDataType type, int channels) {
        return nuqiFilterBilateralBorderGetBufferSize_L(
            kind, &region, radius, type, channels, nuqNormL1, &specSize, &bufferSize);
      };
  // Each query still has a later fault, so the codes reveal the order of the checks: region,
  // radius, kind, data type, channels.
  EXPECT_EQ(query(101, {0, 1}, 0, 1, 1), nuqErrSize);
  EXPECT_EQ(query(101, {1, 1}, 0, 1, 1), nuqErrMaskSize);
  EXPECT_EQ(query(101, {1, 1}, 1, 16, 2), nuqErrNotSupported);
  EXPECT_EQ(query(100, {1, 1}, 1, 16, 2), nuqErrDataType);
  EXPECT_EQ(query(100, {1, 1}, 1, 1, 2), nuqErrChannelCount);
  // The mask sides 2 * radius + 1 are 60001 and 131073; for the last radius, the side no longer
  // fits an int.
  for (int radius : {30000, 1 << 16, std::numeric_limits<int>::max()}) {
    EXPECT_EQ(query(100, {1, 1}, radius, 1, 1), nuqErrSizeOverflow);  // the spec alone is too large
  }
  EXPECT_EQ(bufferSize, 1);
  EXPECT_EQ(query(100, {int64_t{1} << 62, 9}, 1, 1, 1), nuqErrSizeOverflow);
  // When only the buffer size overflows, the spec size is still reported and the buffer size
  // becomes 0.
  EXPECT_EQ(specSize, 1076);
  EXPECT_EQ(bufferSize, 0);
}

TEST(Bilateral, FitsIntoTheReportedBufferSize) {
  constexpr int count = 100000;
  const std::vector<NuqSize> regions = manySizes(count), radii = manySizes(count, 2);
  for (int i = 0; i < count; ++i) {
    // Alternates between radii from the whole list and small ones, since large radii can make the
    // query fail and so skip the comparison.
    const int radius = i % 2 == 0 ? radii[i].width : radii[i].width % 32 + 1;
    int spec, reported;
    if (nuqiFilterBilateralBorderGetBufferSize(nuqBilateralGauss, regions[i], radius, nuqDataType8u,
                                               3, nuqNormL1, &spec, &reported) != nuqOk) {
      continue;
    }
    const ByteCount bytes =
        elementsOfStrips(Layout::C3, regions[i], bilateralMask(radius), bilateralSplit(radius));
    // One-sided on purpose: the reported size may exceed what the strips need, but must not fall
    // below it.
    ASSERT_LE(bytes.value(), reported)
        << regions[i].width << " x " << regions[i].height << ", radius " << radius;
  }
}

TEST(Bilateral, RejectsMismatchedSpecs) {
  // A 3 x 3 source with its centre at pixels + 4, enough for radius 1 with any side in memory. Its
  // pixels are 0, so a result of 7 means that nothing was written.
  uint8_t pixels[9] = {}, result = 7;
  const NuqSizeL size = {1, 1};
  const Setting setting = {1, 1, 1};
  PlainFilter plain({1, 1}, setting, nuqDataType8u, 1);
  LongFilter other({1, 1}, setting, nuqDataType8u, 1);
  PlainFilter coloured({1, 1}, setting, nuqDataType8u, 3);
  const auto filter = [&](void* spec, NuqBorderType type) {
    return nuqiFilterBilateralBorder_8u_C1R(
        pixels + 4, 3, &result, 1, {1, 1}, type, nullptr, spec, plain.buffer->data());
  };
  EXPECT_EQ(filter(other.spec->data(), 1), nuqErrSpecMismatch);
  EXPECT_EQ(filter(coloured.spec->data(), 1), nuqErrSpecMismatch);
  EXPECT_EQ(nuqiFilterBilateralBorder_8u_C1R_L(pixels + 4, 3, &result, 1, &size, 1, nullptr,
                                               plain.spec->data(), plain.buffer->data()),
            nuqErrSpecMismatch);
  // The spec doesn't match here either, but the null pointer is reported first.
  EXPECT_EQ(nuqiFilterBilateralBorder_8u_C1R_L(pixels + 4, 3, &result, 1, nullptr, 1, nullptr,
                                               plain.spec->data(), plain.buffer->data()),
            nuqErrNullPointer);
  // The kind is in the low four bits: 0x10 has none and 7 is not a valid one. 0x101 and -15 end in
  // the bytes 0x01 and 0xF1, so they are rejected only if the higher bits are checked too.
  for (NuqBorderType type : {0x10, 7, 0x101, -15}) {
    EXPECT_EQ(filter(plain.spec->data(), type), nuqErrBorderType);
  }
  // The first byte of a spec is the position of its id, as used below. Here it points to 200, past
  // the end of these 64 bytes.
  uint8_t garbage[64] = {200};
  EXPECT_EQ(filter(garbage, 1), nuqErrSpecMismatch);
  uint8_t* const bytes = plain.spec->data();
  ++bytes[bytes[0]];  // another id
  EXPECT_EQ(filter(bytes, 1), nuqErrSpecMismatch);
  // Restores the id, so the same spec must work again below.
  --bytes[bytes[0]];
  EXPECT_EQ(result, 7);
  EXPECT_EQ(filter(plain.spec->data(), 1), nuqOk);
  EXPECT_EQ(result, 0);
  // Specs may be copied, even to unaligned addresses.
  std::vector<uint8_t> copy(plain.specSize + 3);
  // Of four consecutive addresses, only one is a multiple of four. The copy has three spare bytes
  // for the last start.
  for (int i = 0; i < 4; ++i) {
    std::memcpy(&copy[i], plain.spec->data(), plain.specSize);
    result = 7;
    EXPECT_EQ(filter(&copy[i], 1), nuqOk);
    EXPECT_EQ(result, 0);
  }
}

}  // namespace
}  // namespace nuqi::test
