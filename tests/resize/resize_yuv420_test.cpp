/*
 * Checks the 4:2:0 resize, with Lanczos filters and with super-sampling, against sums computed
 * directly from the source pixels. Yuv420Spec goes through the size query and the initialisation;
 * expectResized then resizes the whole image and two tiles per ratio and compares luma and chroma
 * with a rule. Both planes are judged by the luma spec, with place and size halved for chroma.
 * Checksums over the results also pin down values for which a rule accepts two answers. The
 * remaining tests cover sizes, source regions of tiles and the order of argument checks.
 */
#include <nuqi/resize_yuv420.h>

#include "tests/resize/support.h"

namespace nuqi::test {
namespace {

// For a Lanczos filter or, with 0 lobes, for super-sampling.
class Yuv420Spec {
 public:
  Yuv420Spec(NuqSize src, NuqSize dst, uint32_t lobes) {
    const NuqInterpolation interpolation = lobes == 0 ? nuqInterSuper : nuqInterLanczos;
    int32_t bytes = 0, initBytes = 0;
    // Warnings are at least nuqOk and pass here, so specs for odd sizes can be built, too.
    EXPECT_GE(nuqiResizeYUV420GetSize(src, dst, interpolation, 0, &bytes, &initBytes), nuqOk);
    buffer_ = std::make_unique<ExactBuffer>(bytes);
    // This buffer lives until the end of the constructor, so the spec has to work without it
    // afterwards.
    ExactBuffer initBuffer(initBytes);
    EXPECT_GE(lobes == 0 ? nuqiResizeYUV420SuperInit(src, dst, data())
                         : nuqiResizeYUV420LanczosInit(src, dst, lobes, data(), initBuffer.data()),
              nuqOk);
  }
  void* data() { return buffer_->data(); }
  // Refers into the buffer of this object, so it must not outlive it.
  const resize::Spec& spec() { return resize::Spec::in(data()); }

 private:
  std::unique_ptr<ExactBuffer> buffer_;
};

// One plane of a tile: luma, or chroma with two channels and half the size.
struct PlaneCase {
  const resize::Spec& spec;  // of the luma plane
  const Neighbourhood<uint8_t>& source;
  int channels;
  NuqPoint place;
  NuqSize size;
  NuqBorderType border;
};

// Resizes whole images and tiles of them, and compares both planes with a rule:
// rule(plane, x, y, channel, found). Adds the results to the checksum.
template <typename Rule>
void expectResized(uint32_t lobes, const std::vector<Ratio>& ratios, NuqBorderType border,
                   Rule rule, Checksum& checksum) {
  const Placement placements[] = {
      Placement::EndsAtGuard, Placement::StartsAtGuard, Placement::Contiguous, Placement::BottomUp};
  size_t turn = 0;
  const auto nextPlacement = [&] { return placements[turn++ % 4]; };
  for (const auto& ratio : ratios) {
    const auto src = ratio.src, dst = ratio.dst;
    Yuv420Spec spec(src, dst, lobes);
    // A filter with n lobes gets a neighbourhood of 2n + 1 pixels each way, and super-sampling,
    // with 0 lobes, one of a single pixel.
    const Mask mask(2 * lobes + 1, 2 * lobes + 1);
    Neighbourhood<uint8_t> srcY({src.width, src.height, nextPlacement()}, 1, mask, border);
    Neighbourhood<uint8_t> srcUV({src.width / 2, src.height / 2, nextPlacement()}, 2, mask, border);
    fillReproducibly(srcY.image());
    fillReproducibly(srcUV.image());
    // Dividing by 4 first keeps both numbers even, as tiles need. For 74 x 60 they are 36 and 30:
    // the second tile is the lower right part of 38 x 30, and the third, 38 x 2 at 0, 30, overlaps
    // it by two columns.
    const int left = dst.width / 4 * 2, top = dst.height / 4 * 2;
    for (const auto& [x0, y0, width, height] :
         {NuqRect{0, 0, dst.width, dst.height},
          NuqRect{left, top, dst.width - left, dst.height - top}, NuqRect{0, top, left + 2, 2}}) {
      const NuqPoint place = {x0, y0};
      const NuqSize size = {width, height};
      TestImage<uint8_t> dstY({width, height, nextPlacement()}, 1);
      TestImage<uint8_t> dstUV({width / 2, height / 2, nextPlacement()}, 2);
      TestImage<uint8_t> expectedY = dstY, expectedUV = dstUV;
      NuqPoint offset;
      int32_t bytes = 0;
      ASSERT_EQ(nuqiResizeYUV420GetSrcOffset(spec.data(), place, &offset), nuqOk);
      ASSERT_EQ(nuqiResizeYUV420GetBufferSize(spec.data(), size, &bytes), nuqOk);
      ExactBuffer buffer(bytes);
      // The pack carries the border type and value that the Lanczos function takes and the
      // super-sampling function doesn't.
      const auto resize = [&](auto function, auto... borderAndValue) {
        return function(srcY.pixels() + int64_t{offset.y} * srcY.step() + offset.x, srcY.step(),
                        srcUV.pixels() + int64_t{offset.y / 2} * srcUV.step() + offset.x,
                        srcUV.step(), dstY.pixels(), dstY.step(), dstUV.pixels(), dstUV.step(),
                        place, size, borderAndValue..., spec.data(), buffer.data());
      };
      ASSERT_EQ(lobes == 0 ? resize(nuqiResizeYUV420Super_8u_P2R)
                           : resize(nuqiResizeYUV420Lanczos_8u_P2R, border, nullptr),
                nuqOk);
      // The assertion leaves just this lambda, so a differing plane isn't added to the checksum,
      // and the loop checks for failures after both planes.
      const auto expectPlane = [&](const PlaneCase& plane, const TestImage<uint8_t>& found,
                                   TestImage<uint8_t>& expected) {
        expected.forEach([&](int x, int y, int c) {
          expected.set(x, y, c, rule(plane, x, y, c, found.at(x, y, c)));
        });
        ASSERT_SAME_IMAGE(found, expected)
            << lobes << " lobes, " << src.width << " x " << src.height << " to " << dst.width
            << " x " << dst.height << ", tile at " << place.x << ", " << place.y << " of "
            << size.width << " x " << size.height << ", border " << border << ", " << plane.channels
            << " channels";
        checksum.add(found);
      };
      expectPlane({spec.spec(), srcY, 1, place, size, border}, dstY, expectedY);
      expectPlane({spec.spec(), srcUV, 2, {place.x / 2, place.y / 2}, dstUV.size(), border}, dstUV,
                  expectedUV);
      if (testing::Test::HasFatalFailure()) return;
    }
    // One ratio takes eight turns, two for sources and six for destinations. Without a ninth, the
    // sources would get the same two of the four placements for each ratio.
    ++turn;  // so that sources get all placements, too
  }
}

// Sources have at least 12 pixels each way, because initialisation with three lobes fails for 11.
// All sizes are even, as the tests expect nuqOk without a warning. The checksum below belongs to
// this list, so a changed case needs a new number.
const std::vector<Ratio> filtered = {
    {{12, 12}, {4, 4}},   {{12, 14}, {24, 26}},   {{16, 12}, {16, 12}}, {{22, 18}, {74, 60}},
    {{82, 18}, {94, 10}}, {{200, 24}, {66, 14}},  {{700, 12}, {12, 6}}, {{16, 12}, {300, 34}},
    {{60, 40}, {44, 66}}, {{300, 14}, {1030, 4}}, {{12, 12}, {392, 6}}, {{300, 12}, {2100, 4}},
    {{12, 14}, {14, 300}}};

TEST(ResizeYUV420, FiltersBothPlanesWithTheSameWeights) {
  Checksum checksum;
  for (int lobes : {2, 3}) {
    const Weigh weigh = byDistance(lobes, [=](double d) { return lanczos(lobes, d); });
    for (int border : {int{nuqBorderReplicate}, int{nuqBorderInMemoryAll}}) {
      // Multiplies the weights of columns and rows and sums over the whole window in double
      // precision. Chroma uses the luma ratio with its own coordinates, so result 5 of either
      // plane gets the same weights. The window can start before the first pixel, and the
      // neighbourhood then supplies the border.
      const auto rule = [&](const PlaneCase& plane, int x, int y, int c, uint8_t found) {
        const auto weightsOf = [&](const resize::Axis& axis, int result) {
          return weigh(static_cast<double>(axis.srcSize) / axis.dstSize, result);
        };
        const Weights columns = weightsOf(plane.spec.x, plane.place.x + x);
        const Weights rows = weightsOf(plane.spec.y, plane.place.y + y);
        double sum = 0;
        for (size_t k = 0; k < rows.values.size(); ++k) {
          for (size_t i = 0; i < columns.values.size(); ++i) {
            sum += rows.values[k] * columns.values[i] *
                   plane.source.at(
                       columns.first + static_cast<int>(i), rows.first + static_cast<int>(k), c);
          }
        }
        // The tolerance is 0.0512 of a grey level, for the difference between this sum and the
        // function's arithmetic.
        return foundIfClose(found, sum, 2e-4 * 256);
      };
      expectResized(lobes, filtered, border, rule, checksum);
    }
  }
  EXPECT_EQ(checksum.value(), 36284166u);
}

// No destination is larger than its source, since super-sampling rejects enlargement.
const std::vector<Ratio> reduced = {
    {{16, 16}, {8, 8}},   {{8, 8}, {8, 8}},    {{16, 8}, {8, 8}},      {{8, 16}, {8, 8}},
    {{60, 30}, {40, 20}}, {{72, 16}, {64, 8}}, {{64, 16}, {8, 8}},     {{14, 14}, {8, 8}},
    {{42, 18}, {30, 12}}, {{70, 36}, {30, 8}}, {{700, 12}, {12, 6}},   {{90, 58}, {58, 4}},
    {{200, 6}, {2, 2}},   {{96, 6}, {36, 6}},  {{9000, 4}, {1100, 2}}, {{3000, 4}, {2, 2}}};

TEST(ResizeYUV420, TakesTheMeanOfTheCoveredArea) {
  Checksum checksum;
  expectResized(
      0, reduced, nuqBorderReplicate,
      [](const PlaneCase& plane, int x, int y, int c, uint8_t found) {
        // How much of each source pixel the result covers, in units of 1 / dstPeriod.
        struct Covered {
          // Members are initialised in the order of declaration, so begin has to stay before end,
          // which is computed from it.
          int64_t begin, end, units;

          Covered(const resize::Axis& axis, int result)
              : begin(int64_t{result} * axis.srcPeriod),
                end(begin + axis.srcPeriod),
                units(axis.dstPeriod) {}
          // With periods 3 and 2, result 1 covers 3 to 6 in half pixels: one unit of pixel 1 and
          // two of pixel 2. The number would be negative for a pixel outside the range, so callers
          // pass only pixels that overlap it.
          int64_t partOf(int64_t pixel) const {
            return std::min(end, (pixel + 1) * units) - std::max(begin, pixel * units);
          }
        };
        const Covered columns(plane.spec.x, plane.place.x + x),
            rows(plane.spec.y, plane.place.y + y);
        int64_t sum = 0;
        for (int64_t row = rows.begin / rows.units; row * rows.units < rows.end; ++row) {
          for (int64_t i = columns.begin / columns.units; i * columns.units < columns.end; ++i) {
            sum += rows.partOf(row) * columns.partOf(i) *
                   plane.source.at(static_cast<int>(i), static_cast<int>(row), c);
          }
        }
        // The weights add up to this area, so sum / area is the mean, and integers keep it exact
        // until the rounding is decided.
        const int64_t area = (columns.end - columns.begin) * (rows.end - rows.begin);
        // Ties are rounded to even if all weights are exact. Otherwise rounding errors decide.
        const bool isExact = columns.units == 1 && rows.units == 1 && (area & (area - 1)) == 0;
        const auto below = static_cast<uint8_t>(sum / area);
        // Away from ties this rounds to the nearest: area 4 and sum 11 give (22 + 4) / 8 = 3. Sum
        // 10 is the tie 2.5, which becomes 2 if exact; sum 14 is 3.5 and becomes 4.
        if (2 * (sum % area) != area) return static_cast<uint8_t>((2 * sum + area) / (2 * area));
        if (isExact) return static_cast<uint8_t>(below + below % 2);
        return found == below + 1 ? found : below;
      },
      checksum);
  EXPECT_EQ(checksum.value(), 3722893819u);
}

TEST(ResizeYUV420, ReportsBufferSizes) {
  constexpr NuqSize src = {100, 80};
  struct {
    NuqSize src, dst;
    NuqInterpolation interpolation;
    uint32_t antialiasing;
    NuqStatus status;
    int32_t specSize, initBufferSize;
  } const cases[] = {
      {src, {0, -5}, 7, 1, nuqWarnNoOperation, 0, 0},
      {src, {1, 10}, 7, 1, nuqErrSize, 0, 0},
      {src, {10, 10}, 7, 1, nuqErrInterpolation, 0, 0},
      {src, {10, 10}, nuqInterCubic, 0, nuqErrNotSupported, 0, 0},
      {{7, 80}, {10, 10}, nuqInterLanczos, 1, nuqErrNotSupported, 0, 0},
      {{7, 80}, {10, 10}, nuqInterLanczos, 0, nuqErrSize, 0, 0},
      {{100, 8}, {10, 50}, nuqInterLanczos, 0, nuqOk, 4 * (96 + 224 + 480) + 64, 4 * 96 + 64},
      {{100, 8}, {11, 50}, nuqInterLanczos, 0, nuqWarnAdjusted, 4 * (96 + 224 + 480) + 64, 448},
      {src, {1 << 27, 50}, nuqInterLanczos, 0, nuqErrSizeOverflow, 0, 0},
      {src, {101, 50}, nuqInterSuper, 0, nuqErrSize, 0, 0},
      {src, {60, 50}, nuqInterSuper, 0, nuqOk, 192 + 8 * (100 + 120 + 80 + 100) + 64, 64},
      {src, {60, 50}, nuqInterSuper, 1, nuqWarnAntialiasingIgnored, 3456, 64},
      {src, {61, 50}, nuqInterSuper, 1, nuqWarnAdjusted, 3456, 64},
  };
  for (const auto& [srcSize, dstSize, code, antialiasing, status, specSize, initBufferSize] :
       cases) {
    int32_t bytes = 0, initBytes = 0;
    EXPECT_EQ(
        nuqiResizeYUV420GetSize(srcSize, dstSize, code, antialiasing, &bytes, &initBytes), status);
    EXPECT_EQ(bytes, specSize) << "to " << dstSize.width << ", interpolation " << code;
    EXPECT_EQ(initBytes, initBufferSize);
  }

  int32_t bytes = 0;
  for (const auto& [lobes, size, status, expected] :
       {std::tuple(2, NuqSize{32, 20}, nuqOk, 4 * (32 + 32 + 224) + 64),
        std::tuple(3, NuqSize{32, 20}, nuqOk, 4 * (32 + 32 + 352) + 64),
        std::tuple(0, NuqSize{32, 20}, nuqOk, 4 * (32 + 32) + 8 * 5 * (1 + 64) + 64),
        std::tuple(3, NuqSize{33, 20}, nuqWarnAdjusted, 4 * (32 + 32 + 352) + 64),
        std::tuple(3, NuqSize{1000, 20}, nuqWarnAdjusted, 4 * (64 + 32 + 544) + 64)}) {
    Yuv420Spec spec(src, {60, 50}, lobes);
    EXPECT_EQ(nuqiResizeYUV420GetBufferSize(spec.data(), size, &bytes), status);
    EXPECT_EQ(bytes, expected) << lobes << " lobes, width " << size.width;
  }
}

TEST(ResizeYUV420, ReportsTheSourceRegionOfATile) {
  // 5 results for 7 source pixels; the last column is left over.
  Yuv420Spec spec({70, 70}, {51, 50}, 3);
  NuqBorderSize border;
  ASSERT_EQ(nuqiResizeYUV420GetBorderSize(spec.data(), &border), nuqOk);
  for (uint32_t side : {border.left, border.top, border.right, border.bottom}) EXPECT_EQ(side, 3u);
  Yuv420Spec super({10, 10}, {6, 6}, 0);
  ASSERT_EQ(nuqiResizeYUV420GetBorderSize(super.data(), &border), nuqOk);
  for (uint32_t side : {border.left, border.top, border.right, border.bottom}) EXPECT_EQ(side, 0u);

  struct {
    Yuv420Spec& spec;
    NuqPoint place;
    NuqSize size;
    NuqStatus status;
    NuqPoint offset;
    NuqSize srcSize;
  } const cases[] = {
      {super, {2, 4}, {2, 2}, nuqOk, {2, 6}, {6, 4}},  // from 3.3 and 6.7 to 6.7 and 10
      {spec, {0, 0}, {50, 50}, nuqOk, {0, 0}, {70, 70}},
      {spec, {2, 4}, {2, 6}, nuqOk, {2, 4}, {4, 10}},  // from 2.8 and 5.6 to 4.4 and 12.8
      {spec, {48, 0}, {50, 51}, nuqWarnAdjusted, {66, 0}, {4, 70}},
      {spec, {48, 0}, {50, 2}, nuqOk, {66, 0}, {4, 2}},
      {spec, {0, 0}, {3, 2}, nuqWarnAdjusted, {0, 0}, {4, 2}},
      {spec, {50, 1}, {0, 0}, nuqErrOutOfRange, {}, {}},
      {spec, {0, -1}, {0, 0}, nuqErrOutOfRange, {}, {}},
      {spec, {1, 1}, {1, 2}, nuqErrSize, {}, {}},
      {spec, {1, 0}, {2, 2}, nuqErrNotEven, {}, {}},
      {spec, {0, 3}, {2, 2}, nuqErrNotEven, {}, {}},
  };
  for (const auto& [used, place, size, status, offset, srcSize] : cases) {
    SCOPED_TRACE(testing::Message() << place.x << ", " << place.y << ": " << size.width);
    NuqPoint foundOffset = {}, start = {};
    NuqSize foundSize = {};
    EXPECT_EQ(
        nuqiResizeYUV420GetSrcRoi(used.data(), place, size, &foundOffset, &foundSize), status);
    EXPECT_EQ(foundOffset.x, offset.x);
    EXPECT_EQ(foundOffset.y, offset.y);
    EXPECT_EQ(foundSize.width, srcSize.width);
    EXPECT_EQ(foundSize.height, srcSize.height);
    // After an error there is no offset to compare. The offset query takes no size, so it returns
    // nuqOk even where the region query warns about one.
    if (status < nuqOk) continue;
    EXPECT_EQ(nuqiResizeYUV420GetSrcOffset(used.data(), place, &start), nuqOk);
    EXPECT_EQ(start.x, offset.x);
    EXPECT_EQ(start.y, offset.y);
  }
}

TEST(ResizeYUV420, ChecksItsArgumentsInOrder) {
  Yuv420Spec spec({24, 20}, {12, 10}, 2), super({24, 20}, {12, 10}, 0);
  std::vector<uint8_t> src(24 * 20, 100), dst(12 * 10, 7), buffer(10000), garbage(1000);
  // Every argument set here is invalid in some way, and the steps below repair them in the order
  // in which the function reports them.
  struct {
    const uint8_t* srcUV = nullptr;
    const void* spec = nullptr;
    NuqPoint place = {12, 1};
    NuqSize size = {0, 1};
    NuqBorderType border = 0x10;
  } call;
  const auto status = [&] {
    return nuqiResizeYUV420Lanczos_8u_P2R(
        src.data(), 24, call.srcUV, 24, dst.data(), 12, dst.data(), 12, call.place, call.size,
        call.border, nullptr, call.spec, buffer.data());
  };
  EXPECT_EQ(status(), nuqWarnNoOperation);
  call.size.width = 5;
  EXPECT_EQ(status(), nuqErrSize);
  call.size.height = 5;
  EXPECT_EQ(status(), nuqErrNullPointer);
  call.srcUV = src.data(), call.spec = garbage.data();
  EXPECT_EQ(status(), nuqErrSpecMismatch);
  // A valid spec of the other kind is refused just like 1000 zero bytes.
  call.spec = super.data();
  EXPECT_EQ(status(), nuqErrSpecMismatch);
  call.spec = spec.data();
  EXPECT_EQ(status(), nuqErrOutOfRange);
  call.place.x = 0;
  EXPECT_EQ(status(), nuqErrNotEven);
  call.place.y = 0;
  for (NuqBorderType border : {0, 0x10, 0x11, 0xF1, 0x101}) {
    call.border = border;
    EXPECT_EQ(status(), nuqErrBorderType);
  }
  // All 120 bytes are untouched, so the calls above failed before writing.
  EXPECT_EQ(std::count(dst.begin(), dst.end(), 7), 120);
  // The last column and row of a tile with odd sizes aren't written.
  call.border = nuqBorderReplicate;
  EXPECT_EQ(status(), nuqWarnAdjusted);
  // A 5 x 5 tile is resized as 4 x 4, which makes 16 luma bytes. Chroma goes to the same memory
  // and writes 4 bytes in each of 2 rows, which lie within those 16.
  EXPECT_EQ(std::count(dst.begin(), dst.end(), 100), 16);
}

TEST(ResizeYUV420, NeedsTwelvePixelsForThreeLobes) {
  int32_t bytes, initBytes;
  // The size query isn't told the number of lobes, so it can accept width 11 and leave the refusal
  // to the initialisation. The assertion also guards the two sizes, which have no value before the
  // call.
  ASSERT_EQ(nuqiResizeYUV420GetSize({11, 12}, {8, 8}, nuqInterLanczos, 0, &bytes, &initBytes),
            nuqWarnAdjusted);
  ExactBuffer spec(bytes), initBuffer(initBytes);
  const auto init = [&](uint32_t lobes) {
    return nuqiResizeYUV420LanczosInit({11, 12}, {8, 8}, lobes, spec.data(), initBuffer.data());
  };
  NuqBorderSize border;
  EXPECT_EQ(init(3), nuqErrSize);
  // A failed initialisation leaves no usable spec in the buffer, but the same buffer can be
  // initialised again, as the call with two lobes shows.
  EXPECT_EQ(nuqiResizeYUV420GetBorderSize(spec.data(), &border), nuqErrSpecMismatch);
  EXPECT_EQ(init(4), nuqErrNotSupported);
  EXPECT_EQ(init(2), nuqWarnAdjusted);
  EXPECT_EQ(nuqiResizeYUV420GetBorderSize(spec.data(), &border), nuqOk);
}

}  // namespace
}  // namespace nuqi::test
