/*
 * Checks the YUV 4:2:2 resize functions from the caller's side. A spec is sized and initialized
 * for one pair of image sizes; a tile then asks that spec for its source offset and work buffer
 * size before it is filtered. Results are compared place by place with a rule in plain arithmetic,
 * where chroma pairs have half as many columns as luma. The remaining tests pin down reported
 * sizes, source regions, and which status wins when several arguments are wrong.
 */
#include <nuqi/resize_yuv422.h>

#include "tests/resize/pairs.h"
#include "tests/resize/support.h"

namespace nuqi::test {
namespace {

// Both filters share this list and linear rejects sources below 4 x 2, so no source here is
// smaller. Odd widths such as 13 and 47 leave a last column without a pair.
const std::vector<Ratio> pairRatios = {
    {{4, 4}, {8, 8}},     {{4, 2}, {2, 1}},    {{6, 3}, {18, 6}},       {{12, 9}, {13, 8}},
    {{13, 6}, {130, 9}},  {{41, 9}, {47, 5}},  {{64, 7}, {46, 11}},     {{33, 9}, {33, 9}},
    {{700, 6}, {110, 3}}, {{900, 4}, {40, 4}}, {{180, 3}, {256, 1}},    {{12, 3}, {588, 5}},
    {{30, 20}, {62, 33}}, {{98, 49}, {2, 1}},  {{16, 500}, {18, 1500}}, {{300, 4}, {1100, 3}}};

class Yuv422Spec {
 public:
  // Warnings pass as well as nuqOk, since an odd destination width is reported as nuqWarnAdjusted.
  // The buffer must exist before init, which writes the spec into it.
  Yuv422Spec(NuqSize src, NuqSize dst, NuqInterpolation interpolation) {
    int32_t bytes = 0, initBytes = 0;
    EXPECT_GE(nuqiResizeYUV422GetSize(src, dst, interpolation, 0, &bytes, &initBytes), nuqOk);
    buffer_ = std::make_unique<ExactBuffer>(bytes);
    const auto init =
        interpolation == nuqInterNearest ? nuqiResizeYUV422NearestInit : nuqiResizeYUV422LinearInit;
    EXPECT_GE(init(src, dst, data()), nuqOk);
  }
  void* data() { return buffer_->data(); }

 private:
  std::unique_ptr<ExactBuffer> buffer_;
};

// Resizes the whole image and tiles of it, and compares them with a rule for each place in the
// destination: rule(source, dstSize, plane, x, y).
template <typename Rule>
void expectResized(NuqInterpolation interpolation, NuqBorderType border, Rule rule) {
  const Placement placements[] = {
      Placement::EndsAtGuard, Placement::StartsAtGuard, Placement::OddAddress, Placement::BottomUp};
  // A ratio takes one turn for its source, three for its tiles and one extra, so successive
  // sources use turns 0, 5, 10 and 15, which are placements 0, 1, 2 and 3.
  size_t turn = 0;
  for (const auto& [srcSize, dstSize] : pairRatios) {
    Yuv422Spec spec(srcSize, dstSize, interpolation);
    const PairSource source({srcSize.width, srcSize.height, placements[turn++ % 4]},
                            border == nuqBorderInMemoryAll ? 2 : 0);
    const auto [width, height] = dstSize;
    // Tiles must start at an even column, because two columns share a pair. Dividing by 4 before
    // doubling ensures that: width 13 gives 6, and width 2 gives 0.
    const int left = width / 4 * 2, top = height / 3;
    for (const auto& [x0, y0, tileWidth, tileHeight] :
         {NuqRect{0, 0, width, height}, NuqRect{left, top, width - left, height - top},
          NuqRect{0, top, left + 2, 1}}) {
      TestImage<uint8_t> found({tileWidth, tileHeight, placements[turn++ % 4]}, 2);
      const TestImage<uint8_t> before = found;
      NuqPoint offset;
      int32_t bytes = 0;
      ASSERT_EQ(nuqiResizeYUV422GetSrcOffset(spec.data(), {x0, y0}, &offset), nuqOk);
      ASSERT_GE(nuqiResizeYUV422GetBufSize(spec.data(), found.size(), &bytes), nuqOk);
      ExactBuffer buffer(bytes);
      const NuqStatus status =
          interpolation == nuqInterNearest
              ? nuqiResizeYUV422Nearest_8u_C2R(
                    source.at(offset), source.step(), found.pixels(), found.step(), {x0, y0},
                    found.size(), spec.data(), buffer.data())
              : nuqiResizeYUV422Linear_8u_C2R(
                    source.at(offset), source.step(), found.pixels(), found.step(), {x0, y0},
                    found.size(), border, nullptr, spec.data(), buffer.data());
      // A destination 13 wide has tiles 13, 7 and 8 wide, so the first two warn and the last
      // doesn't.
      ASSERT_EQ(status, tileWidth % 2 == 0 ? nuqOk : nuqWarnAdjusted);
      SCOPED_TRACE(testing::Message()
                   << srcSize.width << " x " << srcSize.height << " to " << width << " x " << height
                   << ", tile at " << x0 << ", " << y0 << " of " << tileWidth << " x " << tileHeight
                   << ", border " << border);
      expectPairs(
          found, before, [&, x0 = x0, y0 = y0, dstSize = dstSize](Plane plane, int x, int y) {
            // For chroma, x counts pairs within the tile: in a tile at column 6, pair 1 is pair 4
            // of the image, which covers columns 8 and 9.
            return rule(source, dstSize, plane, (plane == Y ? x0 : x0 / 2) + x, y0 + y);
          });
      if (testing::Test::HasFatalFailure()) return;
    }
    ++turn;  // so that sources get all placements, too
  }
}

TEST(ResizeYUV422, RepeatsTheNearestPixelAndPair) {
  expectResized(
      nuqInterNearest, nuqBorderReplicate,
      [](const PairSource& source, NuqSize dst, Plane plane, int x, int y) {
        // Takes the source pixel under the center of the result. The small subtraction sends ties
        // to the lower pixel: from 4 to 2 columns, result 0 has its center at 1.0 and takes pixel
        // 0, not 1.
        const auto nearest = [](int i, int srcSize, int dstSize) {
          const double scale = static_cast<double>(srcSize) / dstSize;
          return static_cast<int>(std::fma(scale, i + 0.5, -1e-10));
        };
        const auto [width, height] = source.size();
        return source(plane, nearest(x, width, dst.width), nearest(y, height, dst.height));
      });
}

TEST(ResizeYUV422, InterpolatesPixelsAndPairs) {
  for (const int border : {int{nuqBorderReplicate}, int{nuqBorderInMemoryAll}}) {
    const auto rule = [=](const PairSource& source, NuqSize dst, Plane plane, int x, int y) {
      const auto [width, height] = source.size();
      // Pairs use the ratio of the full widths too, and only the limit differs by plane. From 4 to
      // 8 columns, result 0 lies at -0.25, before the first pixel, and result 7 at 3.25, past the
      // last one.
      const auto along = [](int i, int srcSize, int dstSize, int planeSize) {
        const double scale = static_cast<double>(srcSize) / dstSize;
        return Between(std::fma(scale, i + 0.5, -0.5), planeSize);
      };
      // As many pairs belong to an edge as luma pixels.
      const int pair = plane == Y ? x / 2 : x;
      // Tests a pair as if it were a luma column counted from the left edge, then from the middle
      // on. From 4 to 8 columns, pair 0 is beyond as column 0 and pair 3 as column 7, while pair 1
      // lies inside as both column 1 and column 5.
      const bool isPairBeyond = along(pair, width, dst.width, width).isBeyond ||
                                along(pair + dst.width / 2, width, dst.width, width).isBeyond;
      const float value = interpolated(
          source, plane, along(x, width, dst.width, source.widthOf(plane)),
          along(y, height, dst.height, height), border == nuqBorderReplicate, isPairBeyond);
      return static_cast<uint8_t>(std::lrint(value));
    };
    expectResized(nuqInterLinear, border, rule);
  }
}

TEST(ResizeYUV422, ReportsBufferSizes) {
  // The first rows are wrong in several ways, which fixes the order of the checks: an empty
  // destination wins over a negative height, a width of 1 over the unknown interpolation, and an
  // unsupported mode over a source that is too small. For width 41, the adjustment is reported
  // rather than the ignored antialiasing.
  struct {
    NuqSize src, dst;
    NuqInterpolation interpolation;
    uint32_t antialiasing;
    NuqStatus status;
    int32_t specSize;
  } const cases[] = {
      {{9, 9}, {0, -5}, 7, 1, nuqWarnNoOperation, 0},
      {{9, 9}, {1, 5}, 7, 1, nuqErrSize, 0},
      {{9, 9}, {9, 5}, 7, 1, nuqErrInterpolation, 0},
      {{3, 1}, {9, 5}, nuqInterSuper, 0, nuqErrNotSupported, 0},
      {{3, 1}, {9, 5}, nuqInterLinear, 1, nuqErrNotSupported, 0},
      {{3, 2}, {9, 5}, nuqInterLinear, 0, nuqErrSize, 0},
      {{4, 1}, {9, 5}, nuqInterLinear, 0, nuqErrSize, 0},
      {{4, 2}, {40, 20}, nuqInterLinear, 0, nuqOk, 8 * (32 + 64 + 32) + 256},
      {{2, 1}, {40, 20}, nuqInterNearest, 1, nuqWarnAntialiasingIgnored, 4 * 128 + 256},
      {{2, 1}, {41, 20}, nuqInterNearest, 1, nuqWarnAdjusted, 4 * 128 + 256},
      {{4, 2}, {1 << 28, 20}, nuqInterLinear, 0, nuqErrSizeOverflow, 0},
  };
  for (const auto& [src, dst, interpolation, antialiasing, status, specSize] : cases) {
    int32_t bytes = 0, initBytes = 0;
    EXPECT_EQ(
        nuqiResizeYUV422GetSize(src, dst, interpolation, antialiasing, &bytes, &initBytes), status);
    EXPECT_EQ(bytes, specSize) << "to " << dst.width << ", interpolation " << interpolation;
    EXPECT_EQ(initBytes, specSize == 0 ? 0 : 64);
  }

  // Tiles aren't clipped to the destination first.
  int32_t bytes = 0;
  Yuv422Spec nearest({9, 9}, {8, 8}, nuqInterNearest), linear({9, 9}, {8, 8}, nuqInterLinear);
  // The tile is far larger than the 8 x 8 destination, yet the size is for all of it: 960 bytes
  // for nearest and 2752 for linear.
  EXPECT_EQ(nuqiResizeYUV422GetBufSize(nearest.data(), {70, 33}, &bytes), nuqWarnAdjusted);
  EXPECT_EQ(bytes, 4 * (64 + 96 + 64) + 64);
  EXPECT_EQ(nuqiResizeYUV422GetBufSize(linear.data(), {70, 33}, &bytes), nuqWarnAdjusted);
  EXPECT_EQ(bytes, 4 * (64 + 96 + 64 + 2 * 128 + 192) + 64);
  EXPECT_EQ(nuqiResizeYUV422GetBufSize(linear.data(), {2, 1}, &bytes), nuqOk);
}

TEST(ResizeYUV422, ReportsTheSourceRegionOfATile) {
  Yuv422Spec linear({4, 4}, {8, 8}, nuqInterLinear), nearest({4, 4}, {196, 196}, nuqInterNearest),
      odd({21, 1}, {42, 1}, nuqInterNearest);
  NuqBorderSize border;
  ASSERT_EQ(nuqiResizeYUV422GetBorderSize(linear.data(), &border), nuqOk);
  EXPECT_TRUE(border.left == 2 && border.top == 1 && border.right == 2 && border.bottom == 1);
  ASSERT_EQ(nuqiResizeYUV422GetBorderSize(nearest.data(), &border), nuqOk);
  EXPECT_TRUE(border.left == 0 && border.top == 0 && border.right == 0 && border.bottom == 0);

  // A tile may reach past the destination: 8 x 8 at {6, 7} is cut to 2 x 1 and still returns
  // nuqOk. In the case of odd, pair 20 would come from source pair 10, but 21 columns hold only
  // pairs 0 to 9, so the region starts at column 18.
  struct {
    Yuv422Spec& spec;
    NuqPoint place;
    NuqSize size;
    NuqStatus status;
    NuqPoint offset;
    NuqSize srcSize;
  } const cases[] = {
      {linear, {0, 0}, {8, 8}, nuqOk, {0, 0}, {4, 4}},
      {linear, {0, 0}, {2, 1}, nuqOk, {0, 0}, {2, 0}},  // the first row lies above the source
      {linear, {6, 7}, {8, 8}, nuqOk, {2, 3}, {2, 1}},
      {linear, {6, 7}, {9, 8}, nuqWarnAdjusted, {2, 3}, {2, 1}},
      {nearest, {98, 147}, {98, 49}, nuqOk, {2, 3}, {2, 1}},
      {odd, {40, 0}, {2, 1}, nuqOk, {18, 0}, {4, 1}},  // with the last whole pair
      {linear, {8, 0}, {1, 1}, nuqErrOutOfRange, {}, {}},
      {linear, {1, 0}, {1, 1}, nuqErrSize, {}, {}},
      {linear, {1, 0}, {2, 1}, nuqErrNotEven, {}, {}},
  };
  for (const auto& [spec, place, size, status, offset, srcSize] : cases) {
    SCOPED_TRACE(testing::Message() << place.x << ", " << place.y << ": " << size.width);
    NuqPoint found = {};
    NuqSize foundSize = {};
    EXPECT_EQ(nuqiResizeYUV422GetSrcRoi(spec.data(), place, size, &found, &foundSize), status);
    EXPECT_EQ(found.x, offset.x);
    EXPECT_EQ(found.y, offset.y);
    EXPECT_EQ(foundSize.width, srcSize.width);
    EXPECT_EQ(foundSize.height, srcSize.height);
  }
}

TEST(ResizeYUV422, ChecksItsArgumentsInOrder) {
  Yuv422Spec linear({8, 8}, {7, 8}, nuqInterLinear), nearest({8, 4}, {7, 8}, nuqInterNearest);
  std::vector<uint8_t> src(8 * 16, 100), dst(8 * 16, 7), buffer(2000);
  // Starts with every field unusable. Each step below mends one thing, so the next status shows
  // which check follows.
  struct {
    const void* spec = nullptr;
    NuqPoint place = {7, 1};
    NuqSize size = {0, 1};
    NuqBorderType border = 0x10;
  } call;
  const auto status = [&] {
    return nuqiResizeYUV422Linear_8u_C2R(src.data(), 16, dst.data(), 16, call.place, call.size,
                                         call.border, nullptr, call.spec, buffer.data());
  };
  EXPECT_EQ(status(), nuqWarnNoOperation);
  call.size.width = 1;
  EXPECT_EQ(status(), nuqErrSize);
  call.size.width = 7;
  EXPECT_EQ(status(), nuqErrNullPointer);
  call.spec = nearest.data();
  EXPECT_EQ(status(), nuqErrSpecMismatch);
  call.spec = linear.data();
  EXPECT_EQ(status(), nuqErrOutOfRange);
  call.place.x = 3;
  EXPECT_EQ(status(), nuqErrNotEven);
  call.place.x = 6;
  EXPECT_EQ(status(), nuqErrBorderType);
  // The last column of an odd width has no pair, and isn't written.
  call.border = nuqBorderReplicate, call.size.width = 6;
  // Only column 6 of the 7 is left of this tile, so nothing is written.
  EXPECT_EQ(status(), nuqOk);
  EXPECT_EQ(nuqiResizeYUV422Nearest_8u_C2R(
                src.data(), 16, dst.data(), 16, {6, 0}, {6, 8}, nearest.data(), buffer.data()),
            nuqOk);
  EXPECT_EQ(std::count(dst.begin(), dst.end(), 7), 128);
  call.place.x = 4;
  EXPECT_EQ(status(), nuqOk);
  // Columns 4 and 5 of one row are written, at two bytes each; column 6 stays out.
  EXPECT_EQ(std::count(dst.begin(), dst.end(), 100), 4);
}

}  // namespace
}  // namespace nuqi::test
