/*
 * Replaces each pixel of a one-channel float image by the sum or the mean of the pixels under a
 * mask. A call is cut into parts, and the size of the mask and the shape of a part choose the
 * order in which rows are added up, since rounding makes that order show in the results. The
 * chosen function then decides where unfinished sums are kept, which depends on whether the filter
 * works in place.
 */
#include "filter/float_windows.h"

#include "data/copy.h"

namespace nuqi::windows {
namespace {

using FloatCall = Call<float, float>;

template <typename Order>
void filterInOrder(FloatCall& part, bool isMean) {
  const Region& region = part.region;
  const Mask& mask = part.mask;
  const Image<const float> window = part.window();
  const float width = static_cast<float>(mask.width), height = static_cast<float>(mask.height);
  // For five columns the scale is 0.2f divided by the height. That is rounded at other points than
  // 1 / (5 * height), so the last bit can differ.
  const float mean = std::is_same_v<Order, FivePixels> ? 0.2f / height : 1 / (width * height);
  const FloatWindows<float, Order> windows({{mask.width, isMean}}, isMean ? mean : 1);
  if (!part.isInPlace) return windows.filter(window, part.dst, region, mask.height, nullptr);
  if (mask.height > 1) {
    const int64_t rows = std::min(mask.height, region.height);
    // In place, rows of the destination can still hold pixels that other masks need, so the sums
    // get their own memory. A mask of 5 rows on a region of 3 takes 3 rows.
    float* const ring = part.areas.take<float>(rows * region.width);
    return windows.filter(window, part.dst, region, mask.height, ring);
  }
  float* const row = static_cast<float*>(part.columnSums);
  for (int64_t y = 0; y < region.height; ++y) {
    // Results could replace pixels that later masks of the row still cover, so the row is copied
    // first: 104 pixels for 100 results under 5 columns.
    copyRegion<float>({window.row(y), 0}, {row, 0}, region.width + mask.width - 1, 1);
    windows.filter({row, 0}, {part.dst.row(y), 0}, {region.width, 1}, 1, nullptr);
  }
}

// Masks of up to 16 columns, and then wider ones by what they leave when divided by eight.
constexpr decltype(&filterInOrder<OneByOne>) byWidth[] = {
    nullptr,
    nullptr,
    filterInOrder<TwoOrSixPixels>,
    filterInOrder<ThreePixels>,
    filterInOrder<FourPixels>,
    filterInOrder<FivePixels>,
    filterInOrder<TwoOrSixPixels>,
    filterInOrder<SevenPixels>,
    filterInOrder<WidePixels<0>>,
    filterInOrder<OddPixels<9>>,
    filterInOrder<WidePixels<2>>,
    filterInOrder<OddPixels<11>>,
    filterInOrder<WidePixels<4>>,
    filterInOrder<OddPixels<13>>,
    filterInOrder<WidePixels<6>>,
    filterInOrder<OddPixels<15>>,
    filterInOrder<WidePixels<0>>,
    filterInOrder<WidePixels<1>>,
    filterInOrder<WidePixels<2>>,
    filterInOrder<WidePixels<3>>,
    filterInOrder<WidePixels<4>>,
    filterInOrder<WidePixels<5>>,
    filterInOrder<WidePixels<6>>,
    filterInOrder<WidePixels<7>>,
};

}  // namespace

void filterFloats(const FloatCall& call, bool isMean) {
  const Mask& mask = call.mask;
  if (mask.width == 1 && mask.height == 1) {
    if (!call.isInPlace) copyRegion(call.src, call.dst, call.region.width, call.region.height);
    return;
  }
  const bool isMeanInPlace = isMean && call.isInPlace;
  const bool isSmall = call.region.width < 2 * mask.width || call.region.height < 2 * mask.height;
  const Cut cut = {.edgesReachIntoPairs = !isMean || isMeanInPlace,
                   .insideReachesIntoPairs = isMeanInPlace && isSmall};
  for (FloatCall part : PartCalls<float, float>(call, cut)) {
    const bool isNarrow = part.region.width <= 8 || part.region.height == 1 || mask.height == 1;
    if (mask.width == 1) {
      (part.region.width < 8 ? filterInOrder<OnePixel<1>> : filterInOrder<OnePixel<8>>)(part,
                                                                                        isMean);
    } else if (isNarrow) {
      filterInOrder<OneByOne>(part, isMean);
    } else {
      // Widths from 2 to 16 are indices themselves. Wider ones start at 16: a width of 29 gives 16
      // + 5 = 21, and 24 gives 16, the same order as for 8.
      byWidth[mask.width <= 16 ? mask.width : 16 + mask.width % 8](part, isMean);
    }
  }
}

}  // namespace nuqi::windows
