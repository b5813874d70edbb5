// Checks that a work buffer for a large region also serves all smaller ones. Callers keep it for
// the next strip of an image, and the last strip is often lower than the mask.
#include <nuqi/box.h>
#include <nuqi/extremum.h>
#include <nuqi/general_filter.h>
#include <nuqi/gradient_vector.h>
#include <nuqi/laplace.h>
#include <nuqi/median.h>

#include "tests/support/exact_buffer.h"
#include "tests/support/test_image.h"

namespace nuqi::test {
namespace {

// getSize() reports the buffer size for a region, and run() filters one image into another.
template <typename T, typename GetSize, typename Run>
void expectToServe(int channels, NuqSize mask, GetSize getSize, Run run) {
  const auto bufferFor = [&](NuqSize region) {
    int32_t bytes = 0;
    EXPECT_EQ(getSize(region, &bytes), nuqOk);
    return bytes;
  };
  // Both sides exceed those of the regions below. A 5 x 9 mask gives 30 x 38, while the regions
  // are 30 x 9, 5 x 38, 30 x 1, 1 x 38 and 6 x 10.
  const NuqSize largest = {2 * mask.width + 20, 2 * mask.height + 20};
  ExactBuffer kept(bufferFor(largest));
  // One side at a time stays at its largest while the other shrinks to the mask or to a single
  // pixel, so a size that depends on just one of the sides is noticed too.
  for (auto [width, height] :
       {NuqSize{largest.width, mask.height},
        {mask.width, largest.height},
        {largest.width, 1},
        {1, largest.height},
        {mask.width + 1, mask.height + 1}}) {
    // A buffer of exactly the size reported for this region gives the reference. Both runs use the
    // same filter, so the test compares buffers and doesn't tell whether the results are right.
    ExactBuffer own(bufferFor({width, height}));
    TestImage<T> src({width, height}, channels), dst({width, height}, channels);
    // Copied before both runs, so that pixels which the filter leaves alone are equal in both
    // images.
    TestImage<T> expected = dst;
    EXPECT_EQ(run(src, expected, own.data()), nuqOk);
    EXPECT_EQ(run(src, dst, kept.data()), nuqOk);
    EXPECT_SAME_IMAGE(dst, expected) << width << " x " << height;
  }
}

template <typename T>
constexpr T borderValue[4] = {};

template <typename T, typename Query, typename Filter>
void expectToServe(NuqDataType type, int channels, NuqSize mask, Query query, Filter filter) {
  // Four arguments select the overload above, so this doesn't call itself.
  expectToServe<T>(
      channels, mask,
      [=](NuqSize region, int32_t* bytes) { return query(region, mask, type, channels, bytes); },
      [=](auto& src, auto& dst, void* buffer) {
        return filter(src.pixels(), src.step(), dst.pixels(), dst.step(), src.size(), mask,
                      nuqBorderReplicate, borderValue<T>, buffer);
      });
}

TEST(KeptBuffer, ServesFiltersWithMasksOfAnySize) {
  constexpr NuqDataType floats = nuqDataType32f, words = nuqDataType16u;
  expectToServe<float>(
      floats, 4, {1, 5}, nuqiFilterBoxBorderGetBufferSize, nuqiFilterBoxBorder_32f_C4R);
  expectToServe<float>(
      floats, 4, {5, 9}, nuqiFilterMaxBorderGetBufferSize, nuqiFilterMaxBorder_32f_C4R);
  // Masks of this size need more memory than there is on the stack.
  expectToServe<uint16_t>(
      words, 3, {51, 51}, nuqiFilterMedianBorderGetBufferSize, nuqiFilterMedianBorder_16u_C3R);
}

TEST(KeptBuffer, ServesHighPassFilters) {
  // This filter takes its mask as a constant, not as an NuqSize, so it needs lambdas of its own.
  // The 5 x 5 here only determines the regions, the largest being 30 x 30.
  expectToServe<float>(
      4, {5, 5},
      [](NuqSize region, int32_t* bytes) {
        return nuqiFilterHipassBorderGetBufferSize(
            region, nuqMask5x5, nuqDataType32f, nuqDataType32f, 4, bytes);
      },
      [](auto& src, auto& dst, void* buffer) {
        return nuqiFilterHipassBorder_32f_C4R(
            src.pixels(), src.step(), dst.pixels(), dst.step(), src.size(), nuqMask5x5,
            nuqBorderReplicate, borderValue<float>, buffer);
      });
}

TEST(KeptBuffer, ServesGradientVectors) {
  expectToServe<float>(
      3, {5, 5},
      [](NuqSize region, int32_t* bytes) {
        return nuqiGradientVectorGetBufferSize(region, nuqMask5x5, nuqDataType32f, 3, bytes);
      },
      [](auto& src, auto& dst, void* buffer) {
        // Of the four output images, only the third is requested. The others are null and have a
        // step of 0.
        return nuqiGradientVectorSobel_32f_C3C1R(
            src.pixels(), src.step(), nullptr, 0, nullptr, 0, dst.pixels(), dst.step(), nullptr, 0,
            src.size(), nuqMask5x5, nuqNormL2, nuqBorderReplicate, borderValue<float>, buffer);
      });
}

TEST(KeptBuffer, ServesGeneralFilters) {
  constexpr NuqSize mask = {5, 3};
  constexpr NuqDataType type = nuqDataType32f;
  const std::vector<float> kernel(15, 1.0f);
  int32_t specBytes, bufferBytes;
  // One spec serves all regions and both runs, so only the work buffer differs between them. It
  // must be initialized before the first run.
  nuqiFilterBorderGetSize(mask, mask, type, type, 4, &specBytes, &bufferBytes);
  ExactBuffer spec(specBytes);
  nuqiFilterBorderInit_32f(kernel.data(), mask, type, 4, nuqRoundNearestEven, spec.data());
  expectToServe<float>(
      4, mask,
      [&](NuqSize region, int32_t* bytes) {
        // The query writes the size of the spec again, so that variable is captured by reference.
        return nuqiFilterBorderGetSize(mask, region, type, type, 4, &specBytes, bytes);
      },
      [&](auto& src, auto& dst, void* buffer) {
        return nuqiFilterBorder_32f_C4R(
            src.pixels(), src.step(), dst.pixels(), dst.step(), src.size(), nuqBorderReplicate,
            nullptr, spec.data(), buffer);
      });
}

}  // namespace
}  // namespace nuqi::test
