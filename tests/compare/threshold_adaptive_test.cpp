/*
 * Checks adaptive thresholds, which tell whether a pixel is above the mean of the mask around it
 * minus a delta. A Case describes region, mask and border, BorderedImage makes its pixels and
 * supplies those beyond the memory, isAboveBoxMean and isAboveGaussMean decide each pixel, and
 * expectResults compares all this with a library call. Results must match exactly, so the
 * references have to add and round in the library's order, which Case::isRowsFirst selects. Other
 * tests deal with uniform and bright images, buffer sizes, weights and argument checks.
 */
#include "compare/threshold_adaptive.h"

#include <nuqi/threshold_adaptive.h>

#include <cmath>
#include <functional>

#include "tests/support/many_sizes.h"
#include "tests/support/test_image.h"

namespace nuqi::test {
namespace {

constexpr uint8_t valueAbove = 201, valueElse = 17, borderValue = 90;

struct Case {
  int width, height, mask;
  NuqBorderType border = nuqBorderReplicate;
  float delta = 0;
  bool isInPlace = false;
  Placement placement = Placement::EndsAtGuard;
  int level = -1;  // of most pixels; -1: random

  int radius() const { return mask / 2; }
  // The border has a bit for each side on which the image goes on in memory. There, the region is
  // surrounded by radius() further pixels, 2 for a mask of 5, and elsewhere by none.
  int inMemory(NuqBorderInMemory side) const { return (border & side) != 0 ? radius() : 0; }
  int left() const { return inMemory(nuqBorderInMemoryLeft); }
  int top() const { return inMemory(nuqBorderInMemoryTop); }
  int right() const { return inMemory(nuqBorderInMemoryRight); }
  int bottom() const { return inMemory(nuqBorderInMemoryBottom); }

  // Whether the library sums up rows first here, rather than columns.
  bool isRowsFirst(int x, int y) const {
    // Take 40 x 20 pixels, a mask of 5 and no side in memory: rows 0, 1, 18 and 19 are summed rows
    // first throughout, since the region is wide. In rows 2 to 17, columns 2 to 37 are too, but
    // the two columns at either edge aren't. With 20 columns, rows come first just for inner
    // pixels, and there just in place.
    const bool isWide = width >= 32;
    if ((border & 0xF0) == 0xF0) return isWide || isInPlace;
    if (mask > width || mask > height) return false;
    if (y < radius() - top() || y >= height - radius() + bottom()) return isWide;
    const bool isInside = x >= radius() - left() && x < width - radius() + right();
    return isInside && (isWide || isInPlace);
  }
  // The row for which running totals were last added up from scratch.
  int firstRowOfTotals(int y) const {
    // Totals start anew at row 0, at the first row whose mask needs no upper border, and at the
    // first one that needs a lower border. With 20 rows, a mask of 13 and no side in memory, these
    // are 0, 6 and 14, so row 10 counts from 6. Rounding errors pile up from there, so the
    // reference must start at the same row.
    const int inside = radius() - top(), below = height - radius() + bottom();
    return y >= below ? below : y >= inside ? inside : 0;
  }
};

std::ostream& operator<<(std::ostream& out, const Case& c) {
  return out << c.width << " x " << c.height << ", mask " << c.mask << ", border " << c.border
             << ", delta " << c.delta << (c.isInPlace ? ", in place" : "") << ", placement "
             << static_cast<int>(c.placement);
}

// A region with the pixels around it that are in memory. Pixels further out are read as the border.
struct BorderedImage {
  const Case& c;
  TestImage<uint8_t> image;

  // Almost uniform, so that many pixels differ from their mean by no more than rounding errors.
  explicit BorderedImage(const Case& testCase)
      : c(testCase),
        image({c.left() + c.width + c.right(), c.top() + c.height + c.bottom(), c.placement}, 1) {
    // At most 254, so that a pixel that is brighter by 1 still fits into a byte.
    const int level = c.level >= 0 ? c.level : static_cast<int>(randomEngine()() % 255);
    image.forEach([&](int x, int y, int) {
      image.set(x, y, 0, level + (randomEngine()() % (c.mask * c.mask) == 0));
    });
  }
  uint8_t* region() { return image.pixels() + c.top() * image.step() + c.left(); }

  int operator()(int x, int y) const {
    // The coordinates count from the region and may be negative. Clamping applies to the whole
    // image with its surroundings, so a pixel is beyond it just if it isn't in memory; it then has
    // borderValue or repeats the nearest pixel.
    x += c.left(), y += c.top();
    const int nearestX = std::clamp(x, 0, image.width() - 1);
    const int nearestY = std::clamp(y, 0, image.height() - 1);
    const bool isBeyond = x != nearestX || y != nearestY;
    return isBeyond && (c.border & 0xF) == nuqBorderConstant
               ? borderValue
               : image.at(nearestX, nearestY);
  }
};

bool isAboveBoxMean(const BorderedImage& pixel, int x, int y) {
  const Case& c = pixel.c;
  const int r = c.radius(), area = c.mask * c.mask;
  // Both sides of the comparison are multiplied by the area, which avoids a division: pixel > sum
  // / area - delta becomes area * pixel > sum - area * delta.
  const float offset = c.delta * static_cast<float>(area);
  const auto rowSum = [&](int row) {
    int sum = 0;
    for (int i = x - r; i <= x + r; ++i) sum += pixel(i, row);
    return sum;
  };
  // From these mask sizes on, sums with rows first are running totals in single precision, whose
  // rounding depends on the rows before. All other sums are exact integers.
  if (c.isRowsFirst(x, y) && c.mask >= (c.width >= 32 ? 13 : 7)) {
    const int first = c.firstRowOfTotals(y);
    float total = -offset;
    for (int row = first - r; row <= first + r; ++row) total += static_cast<float>(rowSum(row));
    for (int row = first + 1; row <= y; ++row) {
      // The row that leaves the mask is subtracted before the new one is added, as the other order
      // could round differently.
      total -= static_cast<float>(rowSum(row - r - 1));
      total += static_cast<float>(rowSum(row + r));
    }
    return static_cast<float>(area) * static_cast<float>(pixel(x, y)) > total;
  }
  int64_t sum = 0;
  for (int row = y - r; row <= y + r; ++row) sum += rowSum(row);
  // Rounding the offset up changes nothing, as the other terms are integers: if the sum exceeds
  // area * pixel by 1, the pixel passes with an offset of 1.0000002 as it does with 2, but not
  // with 1.
  return area * pixel(x, y) > sum - static_cast<int64_t>(std::ceil(offset));
}

bool isAboveGaussMean(const BorderedImage& pixel, const float* weights, int x, int y) {
  const Case& c = pixel.c;
  const int r = c.radius();
  // Without a delta, the level is raised a little, by 11 / 65536 for a mask of 3, so that rounding
  // errors of the weighted mean don't put the pixels of a uniform image above it.
  const float delta = c.delta == 0 ? static_cast<float>(c.mask + 8) * -0x1p-16f : c.delta;
  // The weights start with the outermost one: weights[0] is g(r), and weights[r], the centre, is
  // g(0).
  const auto g = [&](int distance) { return weights[r - distance]; };
  using At = std::function<float(int)>;
  // Starts with the weighted centre minus `less`, then adds the pairs from the outermost one on.
  const auto centreFirst = [&](const At& at, float less) {
    float sum = std::fma(g(0), at(0), -less);
    for (int d = r; d > 0; --d) sum = std::fma(g(d), at(-d) + at(d), sum);
    return sum;
  };
  const auto centreLast = [&](const At& at) {
    float sum = 0;
    for (int d = r; d > 0; --d) sum = std::fma(g(d), at(-d) + at(d), sum);
    return std::fma(g(0), at(0), sum);
  };
  const auto oneByOne = [&](const At& at, float sum) {
    for (int d = -r; d <= r; ++d) sum = std::fma(g(std::abs(d)), at(d), sum);
    return sum;
  };

  float level;
  if (!c.isRowsFirst(x, y)) {
    // The inner sum runs down column x + i, the outer one across the columns, and delta is taken
    // off at the start of the outer one.
    level = centreFirst(
        [&](int i) { return centreFirst([&](int j) { return float(pixel(x + i, y + j)); }, 0); },
        delta);
  } else {
    const auto rowMean = [&](int j) {
      const At at = [&, j](int i) { return float(pixel(x + i, y + j)); };
      if (r == 1) return centreFirst(at, 0);
      if (r == 2) {
        return std::fma(g(2), at(-2) + at(2), std::fma(g(0), at(0), g(1) * (at(-1) + at(1))));
      }
      return c.width >= 32 ? centreLast(at) : oneByOne(at, 0);
    };
    // Small masks and narrow regions start the sum with -delta, while wide regions with larger
    // masks subtract it last, which can round differently.
    level = r <= 2          ? centreFirst(rowMean, delta)
            : c.width >= 32 ? centreLast(rowMean) - delta
                            : oneByOne(rowMean, -delta);
  }
  return static_cast<float>(pixel(x, y)) > level;
}

// A block of exactly this many bytes, at any address, followed by an unreadable page.
struct Memory : TestImage<uint8_t> {
  explicit Memory(int bytes) : TestImage<uint8_t>(Geometry{bytes, 1}, 1) {}
};

void expectResults(const Case& c, bool hasWeights) {
  BorderedImage source(c);
  const int step = source.image.step();
  const NuqSize size = {c.width, c.height}, mask = {c.mask, c.mask};

  int specBytes = 0, bufferBytes = 0;
  ASSERT_EQ(nuqiThresholdAdaptiveGaussGetBufferSize(
                size, mask, nuqDataType8u, 1, &specBytes, &bufferBytes),
            nuqOk);
  Memory buffer(bufferBytes), spec(specBytes);
  ASSERT_EQ(nuqiThresholdAdaptiveGaussInit(size, mask, nuqDataType8u, 1, 0, spec.pixels()), nuqOk);
  // The first byte of the spec tells where its data start, and the weights follow 32 bytes further
  // on.
  const auto* const weights = reinterpret_cast<const float*>(spec.pixels() + spec.at(0, 0) + 32);

  TestImage<uint8_t> separate({c.width, c.height, c.placement}, 1);
  TestImage<uint8_t>& dst = c.isInPlace ? source.image : separate;
  // In place, the copy includes the pixels around the region, so the comparison also notices a
  // change to them.
  TestImage<uint8_t> expected = dst;
  for (int y = 0; y < c.height; ++y) {
    for (int x = 0; x < c.width; ++x) {
      // All of this has to be finished before the call, which overwrites the source if it works in
      // place.
      const bool isAbove =
          hasWeights ? isAboveGaussMean(source, weights, x, y) : isAboveBoxMean(source, x, y);
      expected.set(x + (c.isInPlace ? c.left() : 0), y + (c.isInPlace ? c.top() : 0), 0,
                   isAbove ? valueAbove : valueElse);
    }
  }

  uint8_t* const src = source.region();
  if (hasWeights && c.isInPlace) {
    EXPECT_EQ(
        nuqiThresholdAdaptiveGauss_8u_C1IR(src, step, size, c.delta, valueAbove, valueElse,
                                           c.border, borderValue, spec.pixels(), buffer.pixels()),
        nuqOk);
  } else if (hasWeights) {
    EXPECT_EQ(nuqiThresholdAdaptiveGauss_8u_C1R(
                  src, step, dst.pixels(), dst.step(), size, c.delta, valueAbove, valueElse,
                  c.border, borderValue, spec.pixels(), buffer.pixels()),
              nuqOk);
  } else if (c.isInPlace) {
    EXPECT_EQ(nuqiThresholdAdaptiveBox_8u_C1IR(src, step, size, mask, c.delta, valueAbove,
                                               valueElse, c.border, borderValue, buffer.pixels()),
              nuqOk);
  } else {
    EXPECT_EQ(nuqiThresholdAdaptiveBox_8u_C1R(
                  src, step, dst.pixels(), dst.step(), size, mask, c.delta, valueAbove, valueElse,
                  c.border, borderValue, buffer.pixels()),
              nuqOk);
  }
  ASSERT_SAME_IMAGE(dst, expected) << c << (hasWeights ? ", Gauss" : ", box");
}

// Regions just below and above 32 columns, masks on both sides of every limit, and masks larger
// than the region, with all kinds of borders.
void expectAllResults(bool hasWeights) {
  const Case sizes[] = {{1, 1, 3},   {3, 3, 3},    {2, 40, 3},   {33, 4, 3},   {100, 4, 5},
                        {5, 5, 5},   {37, 9, 5},   {7, 8, 7},    {31, 12, 7},  {32, 7, 7},
                        {50, 11, 9}, {20, 10, 15}, {16, 14, 13}, {45, 17, 13}, {35, 40, 15},
                        {40, 3, 17}, {70, 21, 21}, {1, 300, 7},  {1500, 1, 13}};
  for (Case c : sizes) {
    // Multiplied by the mask's area, the second delta is just above 1.
    const float area = static_cast<float>(c.mask * c.mask);
    for (float delta : {0.0f, std::nextafter(1 / area, 1.0f) * 1.0000002f, -3.7f}) {
      // The low digit is the kind of border, the high digit the set of sides in memory. 0xF0 needs
      // no kind, since no pixel is read beyond the memory.
      for (NuqBorderType border : {0x01, 0x06, 0xF0, 0xF6, 0x31, 0x46, 0x91, 0x16, 0xE1}) {
        for (bool isInPlace : {false, true}) {
          c.delta = delta, c.border = border, c.isInPlace = isInPlace;
          // Separate images end at the guard and those processed in place start there, so both
          // ends are watched.
          c.placement = isInPlace ? Placement::StartsAtGuard : Placement::EndsAtGuard;
          expectResults(c, hasWeights);
          if (testing::Test::HasFailure()) return;
        }
      }
    }
  }
}

TEST(ThresholdAdaptive, ComparesWithPlainMeans) {
  expectAllResults(false);
}

TEST(ThresholdAdaptive, ComparesWithWeightedMeans) {
  expectAllResults(true);
}

// In a uniform image, no pixel is above its mean, but one that is brighter by 1 is. Large sigmas
// cause the largest rounding errors, since all weights are equal.
TEST(ThresholdAdaptive, FindsNothingAboveTheMeanOfUniformImages) {
  for (int mask : {3, 5, 7, 31, 285}) {
    for (float sigma : {0.0f, 0.3f, 1e6f}) {
      std::vector<uint8_t> spec(4 * mask + 40);
      ASSERT_EQ(nuqiThresholdAdaptiveGaussInit(
                    {1, 1}, {mask, mask}, nuqDataType8u, 1, sigma, spec.data()),
                nuqOk);
      for (int width : {20, 40}) {
        int bytes;
        ASSERT_EQ(nuqiThresholdAdaptiveBoxGetBufferSize(
                      {width, 2}, {mask, mask}, nuqDataType8u, 1, &bytes),
                  nuqOk);
        std::vector<uint8_t> buffer(bytes);
        // The memory has mask + 1 rows, enough for the two rows of the region and mask / 2 above
        // and below. With a mask of 5 and a width of 20, the step is 25 and the region starts at 2
        // * 26 = 52, in row 2 and column 2.
        const int step = width + mask, centre = (mask / 2) * (step + 1);
        for (int level = 255; level >= 0; level -= 5) {
          for (bool isInPlace : {false, true}) {
            std::vector<uint8_t> src(step * (mask + 1), static_cast<uint8_t>(level));
            // 255 would wrap around to 0, so at that level the image stays uniform and no pixel
            // may be above its mean.
            if (level < 255) ++src[centre];
            std::vector<uint8_t> separate(src.size());
            uint8_t* const dst = (isInPlace ? src : separate).data() + centre;
            ASSERT_EQ(nuqiThresholdAdaptiveGauss_8u_C1R(
                          src.data() + centre, step, dst, step, {width, 2}, 0, 1, 0,
                          nuqBorderInMemoryAll, 0, spec.data(), buffer.data()),
                      nuqOk);
            ASSERT_EQ(
                std::count(dst, dst + width, 1) + std::count(dst + step, dst + step + width, 1),
                level < 255)
                << "mask " << mask << ", sigma " << sigma << ", width " << width << ", level "
                << level << (isInPlace ? ", in place" : "");
          }
        }
      }
    }
  }
}

// Bright pixels: the sums of rows exceed 16 bits, and those of whole masks, minus delta, exceed 16
// and 32 bits.
TEST(ThresholdAdaptive, DoesNotOverflow) {
  const auto expectBright = [](int width, int mask, NuqBorderType border, float delta) {
    expectResults({width, 3, mask, border, delta, false, Placement::EndsAtGuard, 254}, false);
  };
  // 81 pixels of 254 add up to 20574, and subtracting 81 * -200 gives 36774, more than a signed
  // 16-bit number holds.
  expectBright(20, 9, nuqBorderReplicate, -200);
  expectBright(20, 11, nuqBorderReplicate, -200);
  // 257 is the largest mask whose row sums fit into 16 bits: 257 * 255 is 65535, while 259 * 254
  // is already 65786.
  for (int mask : {257, 259}) {
    expectBright(40, mask, nuqBorderReplicate, -10);
    expectBright(40, mask, nuqBorderInMemoryAll, 2.5f);
  }
  // The area is 4414201, and times 254 + 254.5 that is about 2.24e9, above 2^31.
  expectBright(3, 2101, nuqBorderReplicate, -254.5f);
  expectBright(3, 2101, nuqBorderConstant, 0.5f);
}

TEST(ThresholdAdaptive, FillsTheImageIfPixelsDontMatter) {
  uint8_t src[4] = {0, 50, 100, 255}, dst[4], buffer[4000], spec[64];
  const auto box = [&](int mask, float delta) {
    EXPECT_EQ(nuqiThresholdAdaptiveBox_8u_C1R(
                  src, 4, dst, 4, {4, 1}, {mask, mask}, delta, 7, 3, 1, 0, buffer),
              nuqOk);
    return dst[0] == dst[1] && dst[1] == dst[2] && dst[2] == dst[3] ? dst[0] : -1;
  };
  // No pixel is 255.5 below its mean, and none is more than 255 above it. A NaN makes each
  // comparison fail. With a mask of 1, a pixel is its own mean, which it exceeds as soon as a
  // positive delta is subtracted.
  EXPECT_EQ(box(3, 255.5f), 7);
  EXPECT_EQ(box(3, -255), 3);
  EXPECT_EQ(box(3, std::nanf("")), 3);
  EXPECT_EQ(box(1, 0), 3);
  EXPECT_EQ(box(1, 0.001f), 7);
  EXPECT_EQ(box(3, 0), -1);
  EXPECT_EQ(nuqiThresholdAdaptiveGaussInit({4, 1}, {1, 1}, nuqDataType8u, 1, 2, spec), nuqOk);
  EXPECT_EQ(nuqiThresholdAdaptiveGauss_8u_C1IR(src, 4, {4, 1}, 0, 7, 3, 1, 0, spec, buffer), nuqOk);
  EXPECT_EQ(src[0], 3);
}

TEST(ThresholdAdaptive, ReportsSizes) {
  const struct {
    NuqSize size;
    int mask, bytes;
  } cases[] = {{{64, 64}, 5, 3008}, {{640, 480}, 3, 16480}, {{20, 10}, 15, 3456}};
  for (const auto& c : cases) {
    int specBytes = 0, bytes = 0;
    EXPECT_EQ(nuqiThresholdAdaptiveGaussGetBufferSize(
                  c.size, {c.mask, c.mask}, nuqDataType8u, 1, &specBytes, &bytes),
              nuqOk);
    EXPECT_EQ(bytes, c.bytes);
    EXPECT_EQ(specBytes, 4 * c.mask + 40);
  }
  // A buffer whose size exceeds 31 bits, and one whose size would wrap around to a small value.
  int bytes = 9;
  for (int mask : {50001, 0x7FFFFFFF}) {
    EXPECT_EQ(nuqiThresholdAdaptiveBoxGetBufferSize(
                  {50000, 50000}, {mask, mask}, nuqDataType8u, 1, &bytes),
              nuqErrSizeOverflow);
    // This one byte is all the memory the call gets, as image and as buffer, so it must be
    // rejected before it touches either.
    uint8_t pixel = 9;
    EXPECT_EQ(nuqiThresholdAdaptiveBox_8u_C1IR(
                  &pixel, 50000, {50000, 50000}, {mask, mask}, 0, 1, 0, 1, 0, &pixel),
              nuqErrSizeOverflow);
    EXPECT_EQ(pixel, 9);
  }
  EXPECT_EQ(bytes, 9);
}

TEST(ThresholdAdaptive, FitsIntoTheReportedBuffer) {
  constexpr int count = 300000;
  const std::vector<NuqSize> regions = manySizes(count), masks = manySizes(count, 2);
  const float weight = 1;
  for (int i = 0; i < count; ++i) {
    const int side = 2 * (masks[i].width % (i % 2 == 0 ? 32 : 1 << 20)) + 3;
    int reported;
    if (nuqiThresholdAdaptiveBoxGetBufferSize(
            regions[i], {side, side}, nuqDataType8u, 1, &reported) != nuqOk) {
      continue;
    }
    for (int border : {0x01, 0x51, 0xF0}) {
      for (bool isInPlace : {false, true}) {
        for (const float* weights : {static_cast<const float*>(nullptr), &weight}) {
          adaptive::Call call = {};
          call.src.step = isInPlace ? 0 : 1;
          call.region = regions[i], call.mask = side;
          call.borderType = border, call.weights = weights;
          BufferAreas areas;
          // Plans the buffer for this call without computing anything. The size reported for a
          // region and mask has to be enough for each border here, in place or not, with or
          // without weights.
          adaptive::Areas(areas, call);
          ASSERT_LE(areas.bytes().value(), reported)
              << regions[i].width << " x " << regions[i].height << ", mask " << side << ", border "
              << border;
        }
      }
    }
  }
}

TEST(ThresholdAdaptive, ComputesWeights) {
  alignas(8) uint8_t buffer[80];
  const auto sigmaOf = [&](int mask, float sigma) {
    EXPECT_EQ(nuqiThresholdAdaptiveGaussInit({9, 9}, {mask, mask}, nuqDataType8u, 1, sigma, buffer),
              nuqOk);
    EXPECT_EQ(buffer[0], 8);
    float used;
    std::memcpy(&used, buffer + 8 + 16, sizeof used);
    return used;
  };
  const auto* const weights = reinterpret_cast<const float*>(buffer + 40);
  // If sigma isn't positive, it is derived from the mask: 0.8 and 1.7 both fit 0.15 * mask + 0.35.
  EXPECT_EQ(sigmaOf(3, 0), 0.8f);
  EXPECT_EQ(sigmaOf(9, -1), 1.7f);
  EXPECT_EQ(sigmaOf(5, 2), 2);
  // For a sigma of 2, the weight at distance d is exp(-d * d / 8), divided by the sum of all five.
  // Each call of sigmaOf overwrites the buffer, so these checks must directly follow the one with
  // mask 5.
  const double outer = std::exp(-0.5), inner = std::exp(-0.125), sum = 1 + 2 * (outer + inner);
  EXPECT_NEAR(weights[0], outer / sum, 1e-7);
  EXPECT_NEAR(weights[1], inner / sum, 1e-7);
  EXPECT_NEAR(weights[2], 1 / sum, 1e-7);
  EXPECT_EQ(weights[4], weights[0]);
  // The square of this sigma underflows to 0.
  EXPECT_EQ(sigmaOf(3, 1e-30f), 1e-30f);
  EXPECT_EQ(weights[0], 0);
  EXPECT_EQ(weights[1], 1);
}

TEST(ThresholdAdaptive, ChecksItsArgumentsInOrder) {
  uint8_t a[9] = {}, dst[9] = {9}, buffer[4000], spec[64] = {};
  uint8_t* const none = nullptr;
  const auto box = [&](uint8_t* src, int srcStep, NuqSize size, NuqSize mask, int border) {
    return nuqiThresholdAdaptiveBox_8u_C1R(
        src, srcStep, dst, 3, size, mask, 0, 1, 0, border, 0, buffer);
  };
  // The source pointer is checked first, then the size, the mask, the border and the step: up to
  // the borders, each call breaks a later rule as well.
  EXPECT_EQ(box(none, 3, {0, 3}, {3, 3}, 1), nuqErrNullPointer);
  EXPECT_EQ(box(a, 3, {0, 3}, {3, 5}, 1), nuqErrSize);
  for (NuqSize mask : {NuqSize{3, 5}, {4, 4}, {0, 0}, {-1, -1}}) {
    EXPECT_EQ(box(a, 3, {3, 3}, mask, 3), nuqErrMaskSize);
  }
  for (int border : {0, 3, 0x10, 0x106, -1, 0x17}) {
    EXPECT_EQ(box(a, 0, {3, 3}, {3, 3}, border), nuqErrBorderType) << border;
  }
  EXPECT_EQ(box(a, 0, {3, 3}, {3, 3}, 1), nuqErrStep);
  EXPECT_EQ(box(a, -3, {3, 3}, {5, 5}, 1), nuqErrStep);
  EXPECT_EQ(nuqiThresholdAdaptiveBox_8u_C1R(a, 3, a, 3, {3, 3}, {3, 3}, 0, 1, 0, 1, 0, nullptr),
            nuqErrNullPointer);

  const auto gauss = [&](int border) {
    return nuqiThresholdAdaptiveGauss_8u_C1R(
        a, 3, dst, 3, {3, 3}, 0, 1, 0, border, 0, spec, buffer);
  };
  EXPECT_EQ(gauss(3), nuqErrBorderType);
  EXPECT_EQ(gauss(1), nuqErrSpecMismatch);
  spec[0] = 200;  // must not lead outside the buffer
  EXPECT_EQ(gauss(1), nuqErrSpecMismatch);
  EXPECT_EQ(dst[0], 9);
  ASSERT_EQ(nuqiThresholdAdaptiveGaussInit({3, 3}, {3, 3}, nuqDataType8u, 1, 0, spec), nuqOk);
  EXPECT_EQ(gauss(1), nuqOk);
  ++spec[spec[0]];  // another id
  EXPECT_EQ(gauss(1), nuqErrSpecMismatch);
  // Restores the id, so that the even mask size alone causes the next mismatch.
  --spec[spec[0]];
  spec[spec[0] + 12] = 4;  // an even mask size
  EXPECT_EQ(gauss(1), nuqErrSpecMismatch);

  int bytes;
  EXPECT_EQ(nuqiThresholdAdaptiveGaussInit({3, 3}, {3, 3}, 5, 3, 0, spec), nuqErrDataType);
  EXPECT_EQ(nuqiThresholdAdaptiveGaussInit({3, 3}, {3, 3}, 1, 3, 0, spec), nuqErrChannelCount);
  EXPECT_EQ(nuqiThresholdAdaptiveGaussGetBufferSize({3, 3}, {3, 3}, 1, 1, &bytes, nullptr),
            nuqErrNullPointer);
}

}  // namespace
}  // namespace nuqi::test
