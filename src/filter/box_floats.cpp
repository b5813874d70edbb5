/*
 * Turns floats into box sums or means by choosing a summation order, a factor and a place to keep
 * row sums to suit the sizes. filterFloats splits a call into parts, and filterPart sends a part
 * either to filterInLanes or to filterFloatRows with a kernel. These routes add pixels in
 * different orders, so changing the choice between them can change how results are rounded.
 * In-place parts need extra memory, because a result replaces a pixel that further masks may still
 * cover. The two entry points at the end go straight to one fixed kernel.
 */
#include "filter/box_floats.h"

#include "core/transpose_floats.h"
#include "data/copy.h"
#include "filter/box_float_orders.h"
#include "filter/box_sums.h"

namespace nuqi::box {
namespace {

using FloatCall = Call<float, float>;

template <typename Order>
constexpr const RowKernel<float>& kernelOf = rowKernel<float, Order>;

// The kernels for masks 2 to 16 pixels wide, then those for wider masks, by width modulo 8.
constexpr RowKernel<float> byWidth[] = {
    {},
    {},
    kernelOf<TwoOrSixPixels<2>>,
    kernelOf<TextOrder<3>>,
    kernelOf<FourPixels>,
    kernelOf<TextOrder<5>>,
    kernelOf<TwoOrSixPixels<6>>,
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

// Masks one row high, in the summation order of OneByOne. Each running sum depends on the one
// before it, so eight rows are processed at once, each in a lane of its own.
void filterInLanes(int64_t maskWidth, float scale, Image<const float> window, Image<float> dst,
                   const Region& region) {
  const __m256 factor = _mm256_set1_ps(scale);
  for (int64_t i = 0; i < region.height; i += 8) {
    // The last batch moves up to end with the region: for 20 rows, batches start at 0, 8 and 12.
    // Rows 12 to 15 are then computed twice, so their source pixels must still be intact.
    const int64_t y = std::min(i, region.height - 8);
    // After the transposition, columns[k] holds pixel x + k of the eight rows, one row per lane.
    const auto loadColumns = [&](int64_t x, __m256(&columns)[8]) NUQI_INLINE_LAMBDA {
      for (int row = 0; row < 8; ++row) columns[row] = _mm256_loadu_ps(window.row(y + row) + x);
      transposeFloats(columns);
    };
    __m256 partial{};  // the sum of a mask's pixels except the last
    for (int64_t x = 0; x < maskWidth - 1; ++x) {
      __m256 column;
      for (int row = 0; row < 8; ++row) column[row] = loadElement(window.row(y + row) + x);
      // The first column is assigned, since adding it to zero would turn -0 into 0.
      partial = x == 0 ? column : partial + column;
    }
    // The second step may overlap the first one, so that the last one ends with the row.
    int64_t next = (region.width - 1) % 8 + 1;
    // For 20 columns, next starts as 4, so the steps begin at 0, 4 and 12.
    for (int64_t x = 0; x < region.width; x = next, next += 8) {
      __m256 columns[8], leaving[8], partialOfNext{};
      loadColumns(x + maskWidth - 1, columns);
      loadColumns(x, leaving);
      for (int column = 0; column < 8; ++column) {
        const __m256 sum = partial + columns[column];
        partial = sum - leaving[column];
        // The next step continues from the column where it starts, which may lie inside this step:
        // with 20 columns, the first step hands on the partial sum after column 3.
        if (x + column == next - 1) partialOfNext = partial;
        columns[column] = sum * factor;
      }
      partial = partialOfNext;
      transposeFloats(columns);
      for (int row = 0; row < 8; ++row) _mm256_storeu_ps(dst.row(y + row) + x, columns[row]);
    }
  }
}

void filterPart(FloatCall part, bool isMean) {
  const Region& region = part.region;
  const Mask& mask = part.mask;
  const bool isNarrow = region.width <= 8 || region.height == 1 || mask.height == 1;
  // Wider masks share eight entries: width 21 takes index 16 + 5, and width 24 index 16. The empty
  // entries 0 and 1 must stay out of reach, which the test for width 1 ensures.
  const RowKernel<float>& kernel =
      mask.width == 1 ? (region.width < 8 ? kernelOf<OnePixel<1>> : kernelOf<OnePixel<8>>)
      : isNarrow      ? kernelOf<OneByOne>
                      : byWidth[mask.width <= 16 ? mask.width : 16 + mask.width % 8];
  const float width = static_cast<float>(mask.width), height = static_cast<float>(mask.height);
  // For five columns, the factor is rounded twice. Fixed: callers rely on the results.
  const bool isFive = mask.width == 5 && !isNarrow;
  // A 5 x 3 mean is multiplied by 0.2f / 3, but by 1 / 15 if isNarrow holds.
  const float scale = !isMean ? 1 : isFive ? 0.2f / height : 1 / (width * height);
  const auto filter =
      [&](Image<const float> window, Image<float> dst, const Region& rows, float* ring) {
        filterFloatRows(kernel, {mask.width, isMean}, scale, window, dst, rows, mask.height, ring);
      };

  const Image<const float> window = part.pixelsUnderMasks();
  const bool fillsLanes = region.width >= 8 && region.height >= 8;
  if (mask.height == 1 && mask.width > 1 && fillsLanes && !part.isInPlace) {
    return filterInLanes(mask.width, scale, window, part.dst, region);
  }
  if (!part.isInPlace) return filter(window, part.dst, region, nullptr);
  if (mask.height > 1) {
    return filter(window, part.dst, region, RowAreas<float, float>(part).waiting);
  }
  // Results would overwrite pixels that masks further right still need, so each row is first
  // copied to columnSums, which must hold region.width + mask.width - 1 floats.
  float* const row = static_cast<float*>(part.columnSums);
  for (int64_t y = 0; y < region.height; ++y) {
    copyRegion<float>({window.row(y), 0}, {row, 0}, region.width + mask.width - 1, 1);
    filter({row, 0}, {part.dst.row(y), 0}, {region.width, 1}, nullptr);
  }
}

}  // namespace

void filterFloats(const FloatCall& call, bool isMean) {
  const Mask& mask = call.mask;
  if (mask.width == 1 && mask.height == 1) {
    if (!call.isInPlace) copyRegion(call.src, call.dst, call.region.width, call.region.height);
    return;
  }
  for (const FloatCall& part : PartCalls<float, float>(call, splitOfFloats(call, isMean))) {
    filterPart(part, isMean);
  }
}

SplitOptions splitOfFloats(const FloatCall& call, bool isMean) {
  const Mask& mask = call.mask;
  const bool isMeanInPlace = isMean && call.isInPlace;
  // Under a 5 x 3 mask, regions of fewer than 10 columns or 6 rows are small.
  const bool isSmall = call.region.width < 2 * mask.width || call.region.height < 2 * mask.height;
  return {.edgesOverlapWidened = !isMean || isMeanInPlace,
          .insideOverlapsWidened = isMeanInPlace && isSmall};
}

void ownFilterBoxW1_32f_C1R(const float* src, int32_t srcStep, float* dst, int32_t dstStep,
                            NuqSize size, NuqSize mask) {
  // Here src is already the first pixel under the first mask. Without a ring, row sums wait in
  // dst, so it must not overlap the source.
  filterFloatRows<float>(kernelOf<OneAfterFours>, {mask.width}, Mask(mask).reciprocal(),
                         withRoundedSteps(Image<const float>{src, srcStep}),
                         withRoundedSteps(Image<float>{dst, dstStep}), size, mask.height, nullptr);
}

void ownFilterBoxW1_32f_C1IR(float* srcDst, int32_t step, NuqSize size, NuqSize maskSize,
                             uint8_t* buffer) {
  const Mask mask(maskSize);
  const Image<float> image = withRoundedSteps(Image<float>{srcDst, step});
  // Here srcDst is where the first result goes, so the window starts mask.top rows higher and
  // mask.left pixels further left. For masks of several rows, buffer must hold size.width floats
  // for each mask row, or for each region row if those are fewer.
  filterFloatRows<float>(kernelOf<OneAfterFours>, {mask.width}, mask.reciprocal(),
                         {image.row(-mask.top) - mask.left, image.step}, image, size, mask.height,
                         reinterpret_cast<float*>(buffer));
}

}  // namespace nuqi::box
