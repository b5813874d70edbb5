/*
 * Gives each float pixel the sum or the mean of the pixels under a rectangular mask. filterFloats
 * settles a mask of one pixel itself and otherwise splits the call into parts, cut as cutOfFloats
 * decides. For each part, filterPart chooses a row kernel, a scale and working memory, and
 * filterFloatRows does the adding. The kernels differ in the order of their additions, which shows
 * in the last bits of a float result.
 */
#include "filter/box_floats.h"

#include "data/copy.h"
#include "filter/box_float_orders.h"
#include "filter/box_sums.h"

namespace nuqi::box {
namespace {

using FloatCall = Call<float, float>;

template <typename Order>
constexpr const RowKernel<float>& kernelOf = rowKernel<float, Order>;

// Masks of 2 to 16 columns, and then wider ones by what they leave when divided by eight.
constexpr RowKernel<float> byWidth[] = {
    {},
    {},
    kernelOf<TwoOrSixPixels>,
    kernelOf<TextOrder<3>>,
    kernelOf<FourPixels>,
    kernelOf<TextOrder<5>>,
    kernelOf<TwoOrSixPixels>,
    kernelOf<SevenPixels>,
    kernelOf<WidePixels<0>>,
    kernelOf<OddPixels<9>>,
    kernelOf<WidePixels<2>>,
    kernelOf<OddPixels<11>>,
    kernelOf<WidePixels<4>>,
    kernelOf<OddPixels<13>>,
    kernelOf<WidePixels<6>>,
    kernelOf<OddPixels<15>>,
    kernelOf<WidePixels<0>>,
    kernelOf<WidePixels<1>>,
    kernelOf<WidePixels<2>>,
    kernelOf<WidePixels<3>>,
    kernelOf<WidePixels<4>>,
    kernelOf<WidePixels<5>>,
    kernelOf<WidePixels<6>>,
    kernelOf<WidePixels<7>>,
};

void filterPart(FloatCall part, bool isMean) {
  const Region& region = part.region;
  const Mask& mask = part.mask;
  // The region counts here as well as the mask: a part 8 columns wide takes the one-by-one order
  // under a mask of any width above 1.
  const bool isNarrow = region.width <= 8 || region.height == 1 || mask.height == 1;
  // Width 1 is settled first, so the two empty entries are not reached. A mask of 35 columns
  // leaves 3 and takes entry 16 + 3 = 19, WidePixels<3>.
  const RowKernel<float>& kernel =
      mask.width == 1 ? (region.width < 8 ? kernelOf<OnePixel<1>> : kernelOf<OnePixel<8>>)
      : isNarrow      ? kernelOf<OneByOne>
                      : byWidth[mask.width <= 16 ? mask.width : 16 + mask.width % 8];
  const float width = static_cast<float>(mask.width), height = static_cast<float>(mask.height);
  // The factor of five columns is rounded twice: fixed.
  const bool isFive = mask.width == 5 && !isNarrow;
  // A mean over 3 by 4 pixels is scaled by 1 / 12. One over 5 by 3 pixels uses 0.2f / 3, or 1 / 15
  // in narrow parts.
  const float scale = !isMean ? 1 : isFive ? 0.2f / height : 1 / (width * height);
  const auto filter = [&](Image<const float> window, Image<float> dst, const Region& rows,
                          float* ring) {
    filterFloatRows(kernel, {mask.width, isMean}, scale, window, dst, rows, mask.height, ring);
  };

  const Image<const float> window = part.window();
  if (!part.isInPlace) return filter(window, part.dst, region, nullptr);
  if (mask.height > 1) {
    return filter(window, part.dst, region, RowAreas<float, float>(part).waiting);
  }
  // With a mask of one row in place, results would overwrite pixels that the next results in the
  // row still need. Each row is therefore copied first and filtered from the copy: 100 results
  // under 5 columns need 104 pixels.
  float* const row = static_cast<float*>(part.columnSums);
  for (int64_t y = 0; y < region.height; ++y) {
    copyRegion<float>({window.row(y), 0}, {row, 0}, region.width + mask.width - 1, 1);
    filter({row, 0}, {part.dst.row(y), 0}, {region.width, 1}, nullptr);
  }
}

}  // namespace

void filterFloats(const FloatCall& call, bool isMean) {
  const Mask& mask = call.mask;
  // The sum and the mean of one pixel are the pixel itself, so in place there is nothing to do.
  if (mask.width == 1 && mask.height == 1) {
    if (!call.isInPlace) copyRegion(call.src, call.dst, call.region.width, call.region.height);
    return;
  }
  for (const FloatCall& part : PartCalls<float, float>(call, cutOfFloats(call, isMean))) {
    filterPart(part, isMean);
  }
}

Cut cutOfFloats(const FloatCall& call, bool isMean) {
  const Mask& mask = call.mask;
  const bool isMeanInPlace = isMean && call.isInPlace;
  // Under a mask of 5 by 5, a region 9 pixels wide is small and one of 10 by 10 is not.
  const bool isSmall = call.region.width < 2 * mask.width || call.region.height < 2 * mask.height;
  return {.edgesReachIntoPairs = !isMean || isMeanInPlace,
          .insideReachesIntoPairs = isMeanInPlace && isSmall};
}

}  // namespace nuqi::box
