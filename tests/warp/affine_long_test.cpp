/*
 * Checks that affine warps taking 64-bit sizes draw the same pixels as those taking int sizes, for
 * nearest, linear and cubic interpolation. For every listed transform and border, macros call one
 * function template per data type and channel count. It prepares a spec in both forms, draws the
 * same tile with each and compares the images. The images also go into one checksum per
 * interpolation, which is compared with a stored value, so a change that alters both forms alike
 * is noticed too.
 */
#include "tests/support/checksum.h"
#include "tests/support/traps.h"
#include "tests/warp/support.h"

namespace nuqi::test {
namespace {

// Tenths aren't exact in binary. So points that should lie midway between two pixels are slightly
// off, and which pixel they take depends on how they were accumulated. Rows start and end outside
// the source.
const struct {
  // Maps destination to source. The first transform takes pixel (10, 0) to x = 0.8 * 10 + 0.2 * 0
  // - 5.5 = 2.5, midway between columns 2 and 3 but for rounding.
  NuqAffineCoeffs toSource;
  std::vector<NuqBorderType> borders;
} transforms[] = {
    {{{0.8, 0.2, -5.5}, {-0.1, 0.8, 4.3}},
     {nuqBorderTransparent, nuqBorderReplicate, nuqBorderConstant}},
    // These are resizes if they are large enough and don't reduce by more than a third.
    {{{0.8, 0, -5.5}, {0, 1.1, -4.3}}, {nuqBorderConstant}},
    {{{-0.8, 0, 125.5}, {0, -1.1, 50.3}}, {nuqBorderConstant}},
    {{{0.8, 0, -5.5}, {0, 0.8, -18.7}}, {nuqBorderTransparent}},
    {{{1.7, 0, -8.5}, {0, 0.8, 0.3}}, {nuqBorderReplicate}},
};

// A failed ASSERT leaves only this function. The other combinations still run, but the checksum
// may then lack this image.
template <typename T, int channels, typename Warp, typename LongWarp>
void expectSamePixels(NuqDataType type, NuqInterpolation interpolation,
                      const NuqAffineCoeffs& toSource, NuqBorderType border, Warp warp,
                      LongWarp longWarp, Checksum& checksum) {
  const NuqSize srcSize = {121, 47}, dstSize = {170, 55};
  const NuqSizeL longSrcSize = {121, 47}, longDstSize = {170, 55};
  int32_t sizes[2];
  int64_t longSizes[2];
  ASSERT_EQ(nuqiWarpAffineGetSize(srcSize, dstSize, type, toSource, interpolation, nuqWarpBackward,
                                  border, &sizes[0], &sizes[1]),
            nuqOk);
  ASSERT_EQ(nuqiWarpAffineGetSize_L(&longSrcSize, &longDstSize, type, toSource, interpolation,
                                    nuqWarpBackward, border, nullptr, &longSizes[0], &longSizes[1]),
            nuqOk);
  // Both forms must ask for the same sizes, so the int sizes can be used for both specs below.
  ASSERT_EQ(longSizes[0], sizes[0]);
  ASSERT_EQ(longSizes[1], sizes[1]);
  ExactBuffer spec(sizes[0]), longSpec(sizes[0]), initBuffer(sizes[1]);
  // Cubic init takes two more numbers and a work buffer. The second call reuses the buffer of the
  // first, so a spec must not depend on what is left in it.
  if (interpolation == nuqInterCubic) {
    ASSERT_EQ(
        nuqiWarpAffineCubicInit(srcSize, dstSize, type, toSource, nuqWarpBackward, channels, 0, 0.5,
                                border, warpBorderValue, 0, spec.data(), initBuffer.data()),
        nuqOk);
    ASSERT_EQ(nuqiWarpAffineCubicInit_L(
                  &longSrcSize, &longDstSize, type, toSource, nuqWarpBackward, channels, 0, 0.5,
                  border, warpBorderValue, 0, longSpec.data(), initBuffer.data()),
              nuqOk);
  } else {
    const bool isLinear = interpolation == nuqInterLinear;
    // The nearest and linear functions have the same signatures, which lets a conditional choose
    // between them.
    const auto init = isLinear ? nuqiWarpAffineLinearInit : nuqiWarpAffineNearestInit;
    const auto longInit = isLinear ? nuqiWarpAffineLinearInit_L : nuqiWarpAffineNearestInit_L;
    ASSERT_EQ(init(srcSize, dstSize, type, toSource, nuqWarpBackward, channels, border,
                   warpBorderValue, 0, spec.data()),
              nuqOk);
    ASSERT_EQ(longInit(&longSrcSize, &longDstSize, type, toSource, nuqWarpBackward, channels,
                       border, warpBorderValue, 0, longSpec.data()),
              nuqOk);
  }
  int64_t bufferSize = 0;
  // Only the long spec is asked, but both warps work in this buffer.
  ASSERT_EQ(nuqiWarpGetBufferSize_L(longSpec.data(), &longDstSize, &bufferSize), nuqOk);
  ExactBuffer buffer(bufferSize);

  TestImage<T> src({121, 47}, channels), dst({170, 55}, channels);
  fillReproducibly(src);
  fillReproducibly(dst);
  // Copied before either warp draws, so pixels outside the tile, and those that a transparent
  // border leaves alone, start out equal in both images.
  TestImage<T> expected = dst;
  const NuqPoint offset = {3, 2};
  const NuqPointL longOffset = {3, 2};
  // The tile covers columns 3 to 162 and rows 2 to 51 of 170 x 55 pixels. That leaves a margin on
  // each side, which the comparison includes.
  const NuqSize tile = {160, 50};
  const NuqSizeL longTile = {160, 50};
  NuqStatus status;
  {
    // The status is stored here and compared after the scope has ended, so the scope holds nothing
    // but the warp.
    const FloatScope scope(traps);
    status = warp(src.pixels(), src.step(), expected.pixels(), expected.step(), offset, tile,
                  spec.data(), buffer.data());
  }
  EXPECT_EQ(status, nuqOk);
  EXPECT_EQ(longWarp(src.pixels(), src.step(), dst.pixels(), dst.step(), &longOffset, &longTile,
                     longSpec.data(), buffer.data()),
            nuqOk);
  ASSERT_SAME_IMAGE(dst, expected) << "type " << type << ", " << channels << " channels";
  // Has to come before the next call, which gets the same destination with the wrong spec.
  checksum.add(dst);
  // Neither form accepts the other's spec.
  EXPECT_EQ(longWarp(src.pixels(), src.step(), dst.pixels(), dst.step(), &longOffset, &longTile,
                     spec.data(), buffer.data()),
            nuqErrSpecMismatch);
}

// Pastes the names together: Cubic, 16s and 3 give nuqiWarpAffineCubic_16s_C3R and its _L form,
// with nuqDataType16s and nuqInterCubic.
#define EXPECT_SAME(Interpolation, code, T, n)                                         \
  expectSamePixels<T, n>(nuqDataType##code, nuqInter##Interpolation, toSource, border, \
                         nuqiWarpAffine##Interpolation##_##code##_C##n##R,             \
                         nuqiWarpAffine##Interpolation##_##code##_C##n##R_L, checksum);
#define EXPECT_SAME_LAYOUTS(Interpolation, code, T) \
  EXPECT_SAME(Interpolation, code, T, 1)            \
  EXPECT_SAME(Interpolation, code, T, 3)            \
  EXPECT_SAME(Interpolation, code, T, 4)
#define EXPECT_SAME_TYPES(Interpolation)            \
  EXPECT_SAME_LAYOUTS(Interpolation, 8u, uint8_t)   \
  EXPECT_SAME_LAYOUTS(Interpolation, 16u, uint16_t) \
  EXPECT_SAME_LAYOUTS(Interpolation, 16s, int16_t)  \
  EXPECT_SAME_LAYOUTS(Interpolation, 32f, float)    \
  EXPECT_SAME_LAYOUTS(Interpolation, 64f, double)

TEST(WarpAffine, LastBitsAreUnchangedAlsoWithLongSizes) {
  Checksums checksums;
  // Each interpolation gets a checksum over 105 images: 7 pairs of transform and border, 5 types
  // and 3 channel counts.
  const auto forEach = [&](auto draw) {
    Checksum checksum;
    for (const auto& [toSource, borders] : transforms) {
      for (NuqBorderType border : borders) draw(toSource, border, checksum);
    }
    checksums.push_back(checksum.value());
  };
// The parameters need exactly these names, because EXPECT_SAME refers to them.
#define DRAW(Interpolation)                                                       \
  [](const NuqAffineCoeffs& toSource, NuqBorderType border, Checksum& checksum) { \
    EXPECT_SAME_TYPES(Interpolation)                                              \
  }
  forEach(DRAW(Nearest));
  forEach(DRAW(Linear));
  forEach(DRAW(Cubic));
  // The values are in the order of the calls above.
  EXPECT_EQ(checksums, (Checksums{38942521, 2391479769, 168122096}));
}

}  // namespace
}  // namespace nuqi::test
