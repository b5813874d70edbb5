// If a row of results crosses many rows of the source, or some that are a large power of two apart
// in memory, rotated images are drawn a few columns at a time. The results must be the same as
// without that.
#include <gtest/gtest.h>
#include <nuqi.h>

#include <algorithm>
#include <functional>
#include <vector>

namespace nuqi::test {
namespace {

// Draws the same image in two ways and expects equal bytes, so no reference result is needed. The
// first two tests change only the source step, through expectSameImages; the last one changes only
// how the destination is split into tiles. A spec has to be sized, then initialised, before the
// work buffer's size can be asked for and the warp called. With these coefficients a destination
// row runs down the source: y = x - 0.25 * row + 3 goes from 3 to 202 in row 0, past the last
// source row, 199, so borders are exercised too.
constexpr NuqSize srcSize = {210, 200}, dstSize = {200, 75};
constexpr NuqPerspectiveCoeffs rotated = {{0.125, 2.5, 5}, {1, -0.25, 3}, {0, 0, 1}};
constexpr NuqPerspectiveCoeffs tilted = {{0.125, 2.5, 5}, {1, -0.25, 3}, {0.0005, 0.001, 1}};

// Calls draw(src, step, dst) with the same image and two different steps.
void expectSameImages(const std::function<void(const uint8_t*, int, uint8_t*)>& draw) {
  std::vector<uint8_t> results[2];
  for (int i = 0; i < 2; ++i) {
    // 2048 is a power of two, so source rows lie at such distances in memory; 2049 shifts each row
    // by one more byte.
    const int step = i == 0 ? 2048 : 2049;
    // The pixel formula below uses x and y but not the step, so both runs see the same image.
    // Bytes beyond column 209 stay zero.
    std::vector<uint8_t> src(step * srcSize.height);
    for (int y = 0; y < srcSize.height; ++y) {
      for (int x = 0; x < srcSize.width; ++x) src[y * step + x] = (y * 210 + x) * (y + x) / 7;
    }
    // Pixels that a transparent border leaves alone keep this 3 in both runs, so they compare
    // equal.
    results[i].assign(dstSize.width * dstSize.height, 3);
    draw(src.data(), step, results[i].data());
  }
  EXPECT_EQ(results[0], results[1]);
}

TEST(RotatedImages, DontDependOnTheSourceStep) {
  constexpr auto type = nuqDataType8u;
  constexpr auto back = nuqWarpBackward;
  const NuqRect whole = nuqiWarpGetRectInfinite();
  const double value = 77;
  NuqAffineCoeffs affine;
  // Copies the first two rows of the matrix, which are contiguous. The third is {0, 0, 1}, so the
  // affine warp maps points just as the full matrix would.
  std::copy_n(rotated[0], 6, affine[0]);
  for (NuqBorderType border : {nuqBorderTransparent, nuqBorderReplicate, nuqBorderConstant}) {
    for (NuqInterpolation interpolation : {nuqInterNearest, nuqInterLinear, nuqInterCubic}) {
      SCOPED_TRACE(testing::Message() << "border " << border << ", " << interpolation);
      const bool isNearest = interpolation == nuqInterNearest;
      const bool isCubic = interpolation == nuqInterCubic;
      int specSize = 0, initSize = 0, bufferSize = 0;
      std::vector<char> spec, init, buffer;
      // Reads the sizes when called, so it must follow a size query and precede the init. The
      // vectors are reused by the affine and the perspective warp.
      const auto resize = [&] { spec.resize(specSize), init.resize(initSize); };
      // Needs an initialised spec, since the buffer size is read from it. A failed ASSERT leaves
      // only this lambda, and the test goes on.
      const auto drawWith = [&](auto* warp) {
        ASSERT_EQ(nuqiWarpGetBufferSize(spec.data(), dstSize, &bufferSize), nuqOk);
        buffer.resize(bufferSize);
        expectSameImages([&](const uint8_t* src, int step, uint8_t* dst) {
          EXPECT_EQ(
              warp(src, step, dst, dstSize.width, {0, 0}, dstSize, spec.data(), buffer.data()),
              nuqOk);
        });
      };

      nuqiWarpAffineGetSize(
          srcSize, dstSize, type, affine, interpolation, back, border, &specSize, &initSize);
      resize();
      // Only the cubic init takes an init buffer and two extra coefficients, here 0 and 0.5.
      if (isCubic) {
        nuqiWarpAffineCubicInit(srcSize, dstSize, type, affine, back, 1, 0, 0.5, border, &value, 0,
                                spec.data(), init.data());
      } else {
        (isNearest ? nuqiWarpAffineNearestInit : nuqiWarpAffineLinearInit)(
            srcSize, dstSize, type, affine, back, 1, border, &value, 0, spec.data());
      }
      drawWith(isNearest ? nuqiWarpAffineNearest_8u_C1R
               : isCubic ? nuqiWarpAffineCubic_8u_C1R
                         : nuqiWarpAffineLinear_8u_C1R);

      nuqiWarpPerspectiveGetSize(srcSize, &whole, dstSize, type, tilted, interpolation, back,
                                 border, &specSize, &initSize);
      resize();
      if (isCubic) {
        nuqiWarpPerspectiveCubicInit(srcSize, &whole, dstSize, type, tilted, back, 1, 0, 0.5,
                                     border, &value, 0, spec.data(), init.data());
      } else {
        (isNearest ? nuqiWarpPerspectiveNearestInit : nuqiWarpPerspectiveLinearInit)(
            srcSize, &whole, dstSize, type, tilted, back, 1, border, &value, 0, spec.data());
      }
      drawWith(isNearest ? nuqiWarpPerspectiveNearest_8u_C1R
               : isCubic ? nuqiWarpPerspectiveCubic_8u_C1R
                         : nuqiWarpPerspectiveLinear_8u_C1R);
    }
  }
}

TEST(RotatedImages, DontDependOnTheSourceStepOfRemaps) {
  std::vector<float> x, y;
  for (int row = 0; row < dstSize.height; ++row) {
    for (int column = 0; column < dstSize.width; ++column) {
      // The maps leave the source on all sides: x runs from -3 to 216.7 and y from -7.4 to about
      // 201.
      x.push_back(0.1f * column + 2.7f * row - 3);
      y.push_back(1.01f * column - 0.1f * row);
    }
  }
  const int mapStep = dstSize.width * sizeof(float);
  // The casts give all list elements one type, which the combination with a flag needs.
  for (int32_t interpolation : {int32_t{nuqInterNearest}, int32_t{nuqInterLinear},
                                int32_t{nuqInterCubic}, nuqInterLinear | nuqInterSmoothEdge}) {
    expectSameImages([&](const uint8_t* src, int step, uint8_t* dst) {
      EXPECT_EQ(
          nuqiRemap_8u_C1R(src, srcSize, step, {0, 0, srcSize.width, srcSize.height}, x.data(),
                           mapStep, y.data(), mapStep, dst, dstSize.width, dstSize, interpolation),
          nuqOk);
    });
  }
}

// Tiles of 60 columns are too narrow for drawing rows together, and for the strips of axis-aligned
// warps. All coordinates are exact.
TEST(RotatedImages, AreTheSameInNarrowTiles) {
  // 2100 / 60 gives exactly 35 tiles, so none reaches beyond the destination.
  constexpr int side = 2100, height = 70, part = 60, step = 4100;
  std::vector<uint8_t> src(step * side);
  // The padding after column 2099 is filled as well, so it isn't uniform.
  for (int i = 0; i < step * side; ++i) src[i] = i % step * (i / step) / 7;
  std::vector<uint8_t> whole(side * height), tiles(side * height);
  // The first two turn rows into columns: in row 0, y = 2080.25 - x is negative from column 2081
  // on, so the last tile is drawn only in part. The other two keep rows level.
  constexpr NuqAffineCoeffs warps[] = {
      {{0, 0.75, 3.5}, {-1, 0.25, 2080.25}},
      {{0.5, 0.75, 3.5}, {-1, 0.25, 2080.25}},
      {{1, 0, 0.25}, {0, 1, 0.5}},
      {{-0.96875, 0, 2090.25}, {0, 0.75, 3.5}}};
  for (const auto& coeffs : warps) {
    for (NuqInterpolation interpolation : {nuqInterNearest, nuqInterLinear}) {
      SCOPED_TRACE(testing::Message()
                   << coeffs[0][0] << " across, interpolation " << interpolation);
      const bool isNearest = interpolation == nuqInterNearest;
      const NuqSize srcSize = {side, side}, size = {side, height};
      int specSize = 0, initSize = 0, bufferSize = 0;
      ASSERT_EQ(nuqiWarpAffineGetSize(srcSize, size, nuqDataType8u, coeffs, interpolation,
                                      nuqWarpBackward, nuqBorderTransparent, &specSize, &initSize),
                nuqOk);
      std::vector<char> spec(specSize);
      (isNearest ? nuqiWarpAffineNearestInit : nuqiWarpAffineLinearInit)(
          srcSize, size, nuqDataType8u, coeffs, nuqWarpBackward, 1, nuqBorderTransparent, nullptr,
          0, spec.data());
      ASSERT_EQ(nuqiWarpGetBufferSize(spec.data(), size, &bufferSize), nuqOk);
      std::vector<char> buffer(bufferSize);
      const auto warp = isNearest ? nuqiWarpAffineNearest_8u_C1R : nuqiWarpAffineLinear_8u_C1R;
      // Both images are shared by all cases and must start equal, because the transparent border
      // leaves some pixels unwritten.
      std::ranges::fill(whole, 3), std::ranges::fill(tiles, 3);
      EXPECT_EQ(
          warp(src.data(), step, whole.data(), side, {0, 0}, size, spec.data(), buffer.data()),
          nuqOk);
      // One spec, made for the whole destination, serves all tiles; the offset {x, 0} tells the
      // warp where each lies. Unlike the whole image, a tile may return a warning.
      for (int x = 0; x < side; x += part) {
        EXPECT_GE(warp(src.data(), step, tiles.data() + x, side, {x, 0}, {part, height},
                       spec.data(), buffer.data()),
                  nuqOk);
      }
      EXPECT_EQ(whole, tiles);

      std::vector<float> x, y;
      for (int i = 0; i < side * height; ++i) {
        const int column = i % side, row = i / side;
        // Float holds these values exactly: they stay below 4096 in size and are multiples of
        // 1/32, so the remap gets the warp's own points.
        x.push_back(static_cast<float>(coeffs[0][0] * column + coeffs[0][1] * row + coeffs[0][2]));
        y.push_back(static_cast<float>(coeffs[1][0] * column + coeffs[1][1] * row + coeffs[1][2]));
      }
      const int mapStep = side * sizeof(float);
      // Maps and destination start at the tile's column but keep the steps of full rows. The
      // images aren't refilled, so pixels a remap doesn't write still hold the warp's results.
      const auto remap = [&](int column, int width, uint8_t* dst) {
        EXPECT_EQ(nuqiRemap_8u_C1R(
                      src.data(), srcSize, step, {0, 0, side, side}, &x[column], mapStep,
                      &y[column], mapStep, dst + column, side, {width, height}, interpolation),
                  nuqOk);
      };
      remap(0, side, whole.data());
      for (int column = 0; column < side; column += part) remap(column, part, tiles.data());
      EXPECT_EQ(whole, tiles);
    }
  }
}

}  // namespace
}  // namespace nuqi::test
