#include <nuqi/resize_yuv420.h>

#include "tests/resize/sums.h"

namespace nuqi::test {
namespace {

class Yuv420Spec {
 public:
  Yuv420Spec(NuqSize src, NuqSize dst, uint32_t lobes) {
    int32_t bytes = 0, initBytes = 0;
    EXPECT_GE(nuqiResizeYUV420GetSize(src, dst, nuqInterLanczos, 0, &bytes, &initBytes), nuqOk);
    buffer_ = std::make_unique<ExactBuffer>(bytes);
    ExactBuffer initBuffer(initBytes);
    EXPECT_GE(nuqiResizeYUV420LanczosInit(src, dst, lobes, data(), initBuffer.data()), nuqOk);
  }
  void* data() { return buffer_->data(); }
  const resize::Spec& spec() { return resize::Spec::in(data()); }

  // The chroma plane takes the first half of the tables.
  resize::Spec chroma() {
    resize::Spec half = spec();
    for (resize::Axis* axis : {&half.x, &half.y}) axis->srcSize /= 2, axis->dstSize /= 2;
    return half;
  }

 private:
  std::unique_ptr<ExactBuffer> buffer_;
};

const std::vector<Ratio> evenRatios = {
    {{12, 12}, {4, 4}},   {{12, 14}, {24, 26}},   {{16, 12}, {16, 12}}, {{22, 18}, {74, 60}},
    {{82, 18}, {94, 10}}, {{200, 24}, {66, 14}},  {{700, 12}, {12, 6}}, {{16, 12}, {300, 34}},
    {{60, 40}, {44, 66}}, {{300, 14}, {1030, 4}}, {{12, 12}, {392, 6}}, {{300, 12}, {2100, 4}}};

void expectLanczos(uint32_t lobes, const Ratio& ratio, NuqRect tile, NuqBorderType border) {
  const auto& [src, dst] = ratio;
  Yuv420Spec built(src, dst, lobes);
  const resize::Spec &luma = built.spec(), chroma = built.chroma();
  const Mask mask(luma.x.taps + 1, luma.y.taps + 1);
  static int turn = 0;
  const Placement placements[] = {Placement::EndsAtGuard, Placement::StartsAtGuard,
                                  Placement::Contiguous, Placement::BottomUp};
  const auto nextPlacement = [&] { return placements[turn++ % 4]; };
  Neighbourhood<uint8_t> srcY({src.width, src.height, nextPlacement()}, 1, mask, border);
  Neighbourhood<uint8_t> srcUV({src.width / 2, src.height / 2, nextPlacement()}, 2, mask, border);
  TestImage<uint8_t> dstY({tile.width, tile.height, nextPlacement()}, 1);
  TestImage<uint8_t> dstUV({tile.width / 2, tile.height / 2, nextPlacement()}, 2);
  TestImage<uint8_t> expectedY = dstY, expectedUV = dstUV;

  const NuqPoint place = {tile.x, tile.y};
  NuqPoint offset;
  int32_t bytes = 0;
  ASSERT_EQ(nuqiResizeYUV420GetSrcOffset(built.data(), place, &offset), nuqOk);
  ASSERT_EQ(nuqiResizeYUV420GetBufferSize(built.data(), dstY.size(), &bytes), nuqOk);
  ExactBuffer buffer(bytes);
  ASSERT_EQ(nuqiResizeYUV420Lanczos_8u_P2R(
                srcY.pixels() + int64_t{offset.y} * srcY.step() + offset.x, srcY.step(),
                srcUV.pixels() + int64_t{offset.y / 2} * srcUV.step() + offset.x, srcUV.step(),
                dstY.pixels(), dstY.step(), dstUV.pixels(), dstUV.step(), place, dstY.size(),
                border, nullptr, built.data(), buffer.data()),
            nuqOk);

  const TileCase tileY = {luma, place, dstY.size(), border};
  const TileCase tileUV = {chroma, {tile.x / 2, tile.y / 2}, dstUV.size(), border};
  expectedY.forEach([&](int x, int y, int c) {
    const auto pixel = [&](int column, int row, int) { return srcY.at(column, row); };
    expectedY.set(x, y, c, filteredResult<uint8_t, 1>(tileY, pixel, x, y, c));
  });
  expectedUV.forEach([&](int x, int y, int c) {
    const auto pixel = [&](int column, int row, int sample) {
      return srcUV.at(column, row, sample);
    };
    expectedUV.set(x, y, c, filteredResult<uint8_t, 2>(tileUV, pixel, x, y, c));
  });
  ASSERT_SAME_IMAGE(dstY, expectedY);
  ASSERT_SAME_IMAGE(dstUV, expectedUV);
}

TEST(ResizeYUV420, FiltersBothPlanesWithTheSameWeights) {
  for (uint32_t lobes : {2, 3}) {
    for (const Ratio& ratio : evenRatios) {
      const auto [width, height] = ratio.dst;
      const int left = width / 4 * 2, top = height / 4 * 2;
      for (int border : {int{nuqBorderReplicate}, int{nuqBorderInMemoryAll}}) {
        for (const NuqRect& tile :
             {NuqRect{0, 0, width, height}, NuqRect{left, top, width - left, height - top},
              NuqRect{0, top, left + 2, 2}}) {
          SCOPED_TRACE(testing::Message()
                       << lobes << " lobes, " << ratio.src.width << " x " << ratio.src.height
                       << " to " << width << " x " << height << ", tile at " << tile.x << ", "
                       << tile.y << " of " << tile.width << " x " << tile.height << ", border "
                       << border);
          expectLanczos(lobes, ratio, tile, border);
          if (HasFatalFailure()) return;
        }
      }
    }
  }
}

TEST(ResizeYUV420, TellsTheSizesOfBuffers) {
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
      {src, {60, 50}, nuqInterSuper, 0, nuqOk, 4 * (128 + 9 + 32 + 15 + 32) + 64, 64},
      {src, {60, 50}, nuqInterSuper, 1, nuqWarnAntialiasingIgnored, 928, 64},
      {src, {61, 50}, nuqInterSuper, 1, nuqWarnAdjusted, 928, 64},
  };
  for (const auto& [srcSize, dstSize, code, antialiasing, status, specSize, initBufferSize] :
       cases) {
    int32_t bytes = 0, initBytes = 0;
    EXPECT_EQ(nuqiResizeYUV420GetSize(srcSize, dstSize, code, antialiasing, &bytes, &initBytes),
              status);
    EXPECT_EQ(bytes, specSize) << "to " << dstSize.width << ", interpolation " << code;
    EXPECT_EQ(initBytes, initBufferSize);
  }

  int32_t bytes = 0;
  for (const auto& [lobes, size, status, expected] :
       {std::tuple(2, NuqSize{32, 20}, nuqOk, 4 * (32 + 32 + 224) + 64),
        std::tuple(3, NuqSize{32, 20}, nuqOk, 4 * (32 + 32 + 352) + 64),
        std::tuple(3, NuqSize{33, 20}, nuqWarnAdjusted, 4 * (32 + 32 + 352) + 64),
        std::tuple(3, NuqSize{1000, 20}, nuqWarnAdjusted, 4 * (64 + 32 + 544) + 64)}) {
    Yuv420Spec spec(src, {60, 50}, lobes);
    EXPECT_EQ(nuqiResizeYUV420GetBufferSize(spec.data(), size, &bytes), status);
    EXPECT_EQ(bytes, expected) << lobes << " lobes, width " << size.width;
  }
}

TEST(ResizeYUV420, TellsWhereATileComesFrom) {
  // 5 results for 7 source pixels, the last column is left over.
  Yuv420Spec spec({70, 70}, {51, 50}, 3);
  NuqBorderSize border;
  ASSERT_EQ(nuqiResizeYUV420GetBorderSize(spec.data(), &border), nuqOk);
  for (uint32_t side : {border.left, border.top, border.right, border.bottom}) EXPECT_EQ(side, 3u);

  struct {
    NuqPoint place;
    NuqSize size;
    NuqStatus status;
    NuqPoint offset;
    NuqSize srcSize;
  } const cases[] = {
      {{0, 0}, {50, 50}, nuqOk, {0, 0}, {70, 70}},
      {{2, 4}, {2, 6}, nuqOk, {2, 4}, {4, 10}},  // from 2.8 and 5.6 to 4.4 and 12.8
      {{48, 0}, {50, 51}, nuqWarnAdjusted, {66, 0}, {4, 70}},
      {{48, 0}, {50, 2}, nuqOk, {66, 0}, {4, 2}},
      {{0, 0}, {3, 2}, nuqWarnAdjusted, {0, 0}, {4, 2}},
      {{50, 1}, {0, 0}, nuqErrOutOfRange, {}, {}},
      {{0, -1}, {0, 0}, nuqErrOutOfRange, {}, {}},
      {{1, 1}, {1, 2}, nuqErrSize, {}, {}},
      {{1, 0}, {2, 2}, nuqErrNotEven, {}, {}},
      {{0, 3}, {2, 2}, nuqErrNotEven, {}, {}},
  };
  for (const auto& [place, size, status, offset, srcSize] : cases) {
    SCOPED_TRACE(testing::Message() << place.x << ", " << place.y << ": " << size.width);
    NuqPoint foundOffset = {}, start = {};
    NuqSize foundSize = {};
    EXPECT_EQ(nuqiResizeYUV420GetSrcRoi(spec.data(), place, size, &foundOffset, &foundSize),
              status);
    EXPECT_EQ(foundOffset.x, offset.x);
    EXPECT_EQ(foundOffset.y, offset.y);
    EXPECT_EQ(foundSize.width, srcSize.width);
    EXPECT_EQ(foundSize.height, srcSize.height);
    if (status < nuqOk) continue;
    EXPECT_EQ(nuqiResizeYUV420GetSrcOffset(spec.data(), place, &start), nuqOk);
    EXPECT_EQ(start.x, offset.x);
    EXPECT_EQ(start.y, offset.y);
  }
}

TEST(ResizeYUV420, ChecksItsArgumentsInOrder) {
  Yuv420Spec spec({24, 20}, {12, 10}, 2);
  std::vector<uint8_t> src(24 * 20, 100), dst(12 * 10, 7), buffer(10000), garbage(1000);
  struct {
    const uint8_t* srcUV = nullptr;
    const void* spec = nullptr;
    NuqPoint place = {12, 1};
    NuqSize size = {0, 1};
    NuqBorderType border = 0x10;
  } call;
  const auto status = [&] {
    return nuqiResizeYUV420Lanczos_8u_P2R(src.data(), 24, call.srcUV, 24, dst.data(), 12,
                                          dst.data(), 12, call.place, call.size, call.border,
                                          nullptr, call.spec, buffer.data());
  };
  EXPECT_EQ(status(), nuqWarnNoOperation);
  call.size.width = 5;
  EXPECT_EQ(status(), nuqErrSize);
  call.size.height = 5;
  EXPECT_EQ(status(), nuqErrNullPointer);
  call.srcUV = src.data(), call.spec = garbage.data();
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
  EXPECT_EQ(std::count(dst.begin(), dst.end(), 7), 120);
  // The last column and row of a tile of odd size are left over.
  call.border = nuqBorderReplicate;
  EXPECT_EQ(status(), nuqWarnAdjusted);
  EXPECT_EQ(std::count(dst.begin(), dst.end(), 100), 16);
}

TEST(ResizeYUV420, NeedsTwelvePixelsForThreeLobes) {
  int32_t bytes, initBytes;
  ASSERT_EQ(nuqiResizeYUV420GetSize({11, 12}, {8, 8}, nuqInterLanczos, 0, &bytes, &initBytes),
            nuqWarnAdjusted);
  ExactBuffer spec(bytes), initBuffer(initBytes);
  const auto init = [&](uint32_t lobes) {
    return nuqiResizeYUV420LanczosInit({11, 12}, {8, 8}, lobes, spec.data(), initBuffer.data());
  };
  NuqBorderSize border;
  EXPECT_EQ(init(3), nuqErrSize);
  EXPECT_EQ(nuqiResizeYUV420GetBorderSize(spec.data(), &border), nuqErrSpecMismatch);
  EXPECT_EQ(init(4), nuqErrNotSupported);
  EXPECT_EQ(init(2), nuqWarnAdjusted);
  EXPECT_EQ(nuqiResizeYUV420GetBorderSize(spec.data(), &border), nuqOk);
}

}  // namespace
}  // namespace nuqi::test
