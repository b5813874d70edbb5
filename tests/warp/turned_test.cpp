// Where rows of the source lie a large power of two apart, turned pictures are drawn a few columns
// at a time. They are the same as with any other step.
#include <gtest/gtest.h>
#include <nuqi.h>

#include <functional>
#include <vector>

namespace nuqi::test {
namespace {

constexpr NuqSize srcSize = {210, 200}, dstSize = {200, 75};
// These lead from a drawn pixel back to its place in the source. One pixel to the right moves
// 0.125 across and a whole row down, so drawing a row reads along a column of the source. Pixel
// (0, 74) lands in row -15.5 and (199, 74) in column 214.875, both outside the source, so the
// border type matters.
constexpr NuqPerspectiveCoeffs turned = {{0.125, 2.5, 5}, {1, -0.25, 3}, {0, 0, 1}};
// The divisor grows from 1 at the first pixel to 1 + 0.0005 * 199 + 0.001 * 74 = 1.1735 at the
// opposite corner, so it stays well away from zero.
constexpr NuqPerspectiveCoeffs tilted = {{0.125, 2.5, 5}, {1, -0.25, 3}, {0.0005, 0.001, 1}};

// draw(src, step, dst) is given the same picture with two steps.
void expectSamePictures(const std::function<void(const uint8_t*, int, uint8_t*)>& draw) {
  std::vector<uint8_t> results[2];
  for (int i = 0; i < 2; ++i) {
    // 2048 is 2 to the 11th, while 2049 is odd. Both leave room for the 210 bytes of a row, and
    // the bytes behind them stay zero.
    const int step = i == 0 ? 2048 : 2049;
    std::vector<uint8_t> src(step * srcSize.height);
    for (int y = 0; y < srcSize.height; ++y) {
      // The value depends on x and y alone, not on the step, and is cut to its low 8 bits. The
      // largest product, 41999 * 408, still fits an int.
      for (int x = 0; x < srcSize.width; ++x) src[y * step + x] = (y * 210 + x) * (y + x) / 7;
    }
    // Both results start out as 3, so pixels that a call leaves alone compare equal.
    results[i].assign(dstSize.width * dstSize.height, 3);
    draw(src.data(), step, results[i].data());
  }
  EXPECT_EQ(results[0], results[1]);
}

TEST(TurnedPictures, DontDependOnTheStep) {
  constexpr auto type = nuqDataType8u;
  constexpr auto back = nuqWarpBackward;
  const NuqRect whole = nuqiWarpGetRectInfinite();
  const double value = 77;
  NuqAffineCoeffs affine;
  std::copy_n(turned[0], 6, affine[0]);
  for (NuqBorderType border : {nuqBorderTransparent, nuqBorderReplicate, nuqBorderConstant}) {
    for (NuqInterpolation interpolation : {nuqInterNearest, nuqInterLinear, nuqInterCubic}) {
      SCOPED_TRACE(testing::Message() << "border " << border << ", " << interpolation);
      const bool isNearest = interpolation == nuqInterNearest;
      const bool isCubic = interpolation == nuqInterCubic;
      int specSize = 0, initSize = 0, bufferSize = 0;
      std::vector<char> spec, init, buffer;
      const auto resize = [&] { spec.resize(specSize), init.resize(initSize); };
      const auto drawWith = [&](auto* warp) {
        // The size of the work buffer comes from the finished spec, so this has to run after Init.
        // A failed ASSERT_EQ leaves only this lambda, and the test goes on behind the call.
        ASSERT_EQ(nuqiWarpGetBufferSize(spec.data(), dstSize, &bufferSize), nuqOk);
        buffer.resize(bufferSize);
        expectSamePictures([&](const uint8_t* src, int step, uint8_t* dst) {
          EXPECT_EQ(
              warp(src, step, dst, dstSize.width, {0, 0}, dstSize, spec.data(), buffer.data()),
              nuqOk);
        });
      };

      nuqiWarpAffineGetSize(srcSize, dstSize, type, affine, interpolation, back, border, &specSize,
                            &initSize);
      resize();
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

TEST(TurnedPictures, DontDependOnTheStepOfRemaps) {
  std::vector<float> x, y;
  for (int row = 0; row < dstSize.height; ++row) {
    for (int column = 0; column < dstSize.width; ++column) {
      // x runs from -3 to about 216.7 and y from -7.4 to about 201, so the map leaves the source
      // on all four sides.
      x.push_back(0.1f * column + 2.7f * row - 3);
      y.push_back(1.01f * column - 0.1f * row);
    }
  }
  const int mapStep = dstSize.width * sizeof(float);
  // The casts give the list a single type, which a braced list in a for loop needs: the two flags
  // joined by | are already an int.
  for (int32_t interpolation : {int32_t{nuqInterNearest}, int32_t{nuqInterLinear},
                                int32_t{nuqInterCubic}, nuqInterLinear | nuqInterSmoothEdge}) {
    expectSamePictures([&](const uint8_t* src, int step, uint8_t* dst) {
      EXPECT_EQ(
          nuqiRemap_8u_C1R(src, srcSize, step, {0, 0, srcSize.width, srcSize.height}, x.data(),
                           mapStep, y.data(), mapStep, dst, dstSize.width, dstSize, interpolation),
          nuqOk);
    });
  }
}

}  // namespace
}  // namespace nuqi::test
