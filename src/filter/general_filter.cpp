// The general filter: size queries, specs, and the entry points, which split a region into parts
// for the kernels.
#include "filter/general_filter.h"

#include <functional>
#include <type_traits>

#include "core/check.h"
#include "filter/parts.h"

namespace nuqi {
namespace {

// ---- Sizes -------------------------------------------------------------------------------------

// Integer coefficients are stored as they are if there is a kernel for them. Otherwise they are
// divided by the divisor and stored as floats.
bool keepsIntegerCoefficients(NuqDataType dataType, int32_t channels, const Mask& mask) {
  // Both getFilterSizes and nuqiFilterBorderInit_16s decide by this, so that the reported spec
  // size fits the type that is stored. Bytes qualify with every mask. 16s needs at least two rows,
  // and at least three columns for one channel or two columns for two channels.
  return dataType == nuqDataType8u || (dataType == nuqDataType16s && channels <= 2 &&
                                       mask.height > 1 && mask.width > (channels == 1 ? 2 : 1));
}

// Adding one and clearing the lowest bit turns 5 into 6 and leaves 6 as it is.
constexpr int64_t roundUpToEven(int64_t count) {
  return (count + 1) & ~int64_t{1};
}

// For 3 x 3 coefficients of 16 bits, the 18 bytes round up to 64, the pairs take 4 * 3 * 16 = 192,
// and with the constant the size is 447. Coefficients of 8 bytes get no room for pairs.
ByteCount specBytes(const Mask& mask, NuqDataType coefficientType) {
  const int64_t elementBytes = sizeOf(coefficientType);
  const ByteCount coefficients = ByteCount(mask.width) * mask.height * elementBytes;
  const ByteCount pairs = ByteCount(roundUpToEven(mask.width)) * mask.height * 16;
  return coefficients.roundedUp(64) + (elementBytes == 8 ? 0 : pairs.roundedUp(64)) + 191;
}

// The size of bordered copies of a region's edges, or of all of it if it isn't larger than the
// mask.
ByteCount stripBytes(const Mask& mask, const Region& region, int64_t pixelBytes) {
  // The windows of a region cover mask.width - 1 more columns and mask.height - 1 more rows than
  // the region has.
  const ByteCount width = ByteCount(region.width) + (mask.width - 1);
  const ByteCount height = ByteCount(region.height) + (mask.height - 1);
  // Under a mask of two pixels, a mirrored edge is two results wide.
  const auto across = [](int64_t size, int64_t reach) -> ByteCount {
    // A mask of size 1 needs no border in that direction, hence no strip. With size 5 and reach 2,
    // a strip is 4 + 2 = 6 pixels across, enough for the windows of two results.
    return size == 1 ? 0 : size - 1 + (size == 2 ? 2 : reach);
  };
  // Otherwise the strips along rows and along columns are compared, and the larger count is taken,
  // not their sum.
  const bool isSmall = mask.width >= region.width || mask.height >= region.height;
  const ByteCount pixels =
      isSmall ? width * height
              : max(width * across(mask.height, mask.below()),
                    height * across(mask.width, mask.right()));
  // filterBorder aligns the caller's buffer up to 32 bytes, which can skip as many as 31 of them.
  return (pixels * pixelBytes).roundedUp(32) + 32;
}

// Fixed: callers rely on the reported sizes. They include rows of sums and repeated coefficients,
// although kernels don't use this room.
ByteCount sumBytes(const Mask& mask, int64_t width, NuqDataType dataType,
                   NuqDataType coefficientType, int32_t channels) {
  // Counts elements of 4 bytes in whole groups of four: 5 elements become 8, which is 32 bytes.
  const auto inFours = [](ByteCount elements) { return elements.roundedUp(4) * 4; };
  const ByteCount taps = ByteCount(mask.width) * mask.height;
  const ByteCount row = ByteCount(width) * channels;
  const bool isByte = dataType == nuqDataType8u;
  const bool isRow = mask.height == 1, isColumn = mask.width == 1;
  // Depends on the taps alone, not on the width. Float images with 16-bit coefficients get no room
  // here, as getFilterSizes leaves that combination unconverted.
  if (dataType == nuqDataType32f) {
    return coefficientType == nuqDataType32f ? taps * (channels == 1 ? 32 : 16) : 0;
  }
  // Only 8u and 16s images get here, because getFilterSizes has already replaced the coefficient
  // type wherever keepsIntegerCoefficients refuses it.
  if (coefficientType == nuqDataType16s) {
    if (isByte && isColumn) return (taps * 40 + inFours(width)) * (2 * channels);
    if (isByte && !isRow && channels == 1) {
      return (ByteCount(roundUpToEven(mask.width)) * mask.height * 8 +
              ByteCount(width).roundedUp(8)) *
             4;
    }
    // What remains is 16s, and bytes with a single row or with several channels. Three channels of
    // bytes, a 3 x 3 mask and a width of 100 give 9 * 4 + 300 = 336 elements, or 1344 bytes.
    return inFours(taps * 4 + row);
  }
  const bool is16sC1 = dataType == nuqDataType16s && channels == 1;
  // From here on the coefficients are floats. A 1 x 1 mask is both a row and a column; for bytes
  // and for 16s with one channel it is sized as a column, otherwise as a row.
  if (isRow && !(isColumn && (isByte || is16sC1))) return row * (isByte ? 16 : 8);
  if (isColumn) {
    if (is16sC1) return inFours(row + 4);
    if (!isByte) return inFours(taps * 4 + row);
    // For one channel of bytes, height 3 and width 10, this is 4 * 4 + max(10, 30) + 11 = 57
    // elements, rounded up to 60, so 240 bytes.
    return inFours(ByteCount(roundUpToEven(mask.height)) * 4 + max(row, ByteCount(width) * 3) + 11);
  }
  // Masks that get this far have at least two rows and two columns.
  if (channels == 4) return (taps + row) * 16;
  if (dataType == nuqDataType16u && channels == 1) return inFours(row + 7);
  return inFours(row) * 2 + inFours(taps * 4 + row * 2 + 7);
}

ByteCount doublesBytes(const Mask& mask, int64_t width) {
  // A column of 5 coefficients over 16 or more pixels gives 160 bytes. Wider or shorter masks and
  // narrower regions give 0, which is a valid result and not an error.
  return mask.width == 1 && mask.height >= 3 && width >= 16 ? ByteCount(mask.height) * 32 : 0;
}

ByteCount bufferBytes(const Mask& mask, const Region& region, NuqDataType dataType,
                      NuqDataType coefficientType, int32_t channels) {
  // knownTypes admits doubles with one channel only, so a pixel is 8 bytes.
  if (dataType == nuqDataType64f) {
    return stripBytes(mask, region, 8) + doublesBytes(mask, region.width) + 126;
  }
  const int64_t elementBytes = sizeOf(dataType);
  const ByteCount strips = stripBytes(mask, region, channels * elementBytes) + 63;
  if (channels == 2) return strips;
  const ByteCount sums = sumBytes(mask, region.width, dataType, coefficientType, channels);
  // The extra 128 bytes are added only together with sums, so a size without sums stays that of
  // the strips.
  return strips + (sums.value() == 0 ? 0 : sums.roundedUp(64) + 128);
}

// ---- Checks ------------------------------------------------------------------------------------

// Specs and sizes for two channels are accepted, although no function filters such images.
NuqStatus knownTypes(NuqDataType dataType, NuqDataType coefficientType, int32_t channels) {
  // Double coefficients go with double images and one channel, and double images with nothing
  // else. A wrong pair of types is reported before a wrong channel count.
  const bool isDouble = coefficientType == nuqDataType64f;
  const auto isOneOf = [](NuqDataType type, auto... types) { return ((type == types) || ...); };
  const bool isKnown =
      isDouble ? dataType == nuqDataType64f
               : isOneOf(dataType, nuqDataType8u, nuqDataType16u, nuqDataType16s, nuqDataType32f) &&
                     isOneOf(coefficientType, nuqDataType16s, nuqDataType32f);
  if (!isKnown) return nuqErrDataType;
  return channels < 1 || channels > (isDouble ? 1 : 4) ? nuqErrChannel : nuqOk;
}

NuqStatus knownRounding(NuqRoundMode mode) {
  // The accuracy flag is cleared first, since it would push a valid mode out of the range. The
  // test relies on the plain modes being consecutive values.
  const NuqRoundMode plain = mode & ~nuqRoundAccurate;
  return plain < nuqRoundZero || plain > nuqRoundHalfAwayFromZero ? nuqErrRoundMode : nuqOk;
}

// ---- Specs -------------------------------------------------------------------------------------

constexpr int32_t filterSpecId = 0x4B617390;

// Builds a spec for all initialisation functions. `convert` turns the caller's coefficients into
// those that are stored.
template <typename C, typename Given, typename Convert>
void buildSpec(const Given* kernel, const Mask& mask, int32_t divisor, NuqDataType dataType,
               int32_t channels, NuqRoundMode roundMode, void* memory, Convert convert) {
  constexpr bool areIntegers = std::is_same_v<C, int16_t>;
  // The caller's memory may have any alignment. filterBorder and nuqiFilterBorderSetMode repeat
  // this rounding to find the spec, so a spec copied to an address with another alignment would
  // not be found.
  FilterSpec& spec = *alignedUp<FilterSpec>(memory, alignof(FilterSpec));
  // Assigning the whole struct also resets the fields that aren't listed, such as the offset, so
  // memory that is used again keeps nothing from an earlier spec. The divisor must not be 0 here;
  // nuqiFilterBorderInit_16s checks that, and the other callers pass 1.
  spec = {.dataType = dataType,
          .coefficientType = dataTypeOf<C>,
          .channels = channels,
          .maskWidth = static_cast<int32_t>(mask.width),
          .maskHeight = static_cast<int32_t>(mask.height),
          .roundMode = roundMode & ~nuqRoundAccurate,
          .isAccurate = areIntegers && (roundMode & nuqRoundAccurate) != 0,
          .hasSafePairs = areIntegers,
          .divisor = divisor,
          .reciprocal = 1 / static_cast<float>(divisor)};
  // The coefficients follow the struct directly, row by row.
  C* coefficient = reinterpret_cast<C*>(&spec + 1);
  for (int64_t row = 0; row < mask.height; ++row) {
    for (int64_t column = 0; column < mask.width; ++column, ++coefficient) {
      *coefficient = convert(loadElement(kernel++));
      if constexpr (areIntegers) {
        // A single coefficient of -32768 or 32767 clears this for the whole spec. Specs with float
        // or double coefficients start with false and keep it.
        spec.hasSafePairs &= *coefficient >= -32767 && *coefficient < 32767;
      }
    }
    // Pads a row with one zero, so the rows stay in place as long as coefficientsPerRow() exceeds
    // the mask's width by no more than one.
    if (spec.coefficientsPerRow() > mask.width) *coefficient++ = 0;
  }
  // Written after everything else. The functions that take a spec compare it to recognise memory
  // that has been initialised.
  spec.id = filterSpecId;
}

// ---- Calls -------------------------------------------------------------------------------------

template <typename T, int channels>
NuqStatus filterBorder(Image<const T> src, Image<T> dst, const Region& region, NuqBorderType type,
                       const T* value, const void* memory, void* buffer) {
  constexpr Layout layout = channels == 1 ? Layout::C1 : channels == 3 ? Layout::C3 : Layout::C4;
  // Known at compile time, so that the integer kernels are instantiated only for bytes and for 16s
  // with one channel.
  constexpr bool takesIntegerCoefficients =
      sizeof(T) == 1 || (std::is_same_v<T, int16_t> && channels == 1);
  // The border value may be null unless the border is constant. The destination step must hold a
  // row of results, 30 bytes for 10 pixels of three bytes, which also rules out negative steps.
  // The spec is read only after these checks, because its pointer may be null.
  if (NuqStatus status = firstError(
          notNull(src.pixels, dst.pixels, memory, buffer),
          (type & 15) == nuqBorderConstant ? notNull(value) : nuqOk, notEmpty(region),
          positiveSteps(src.step),
          dst.step < region.width * channels * int64_t{sizeof(T)} ? nuqErrStep : nuqOk,
          knownBorder(type, nuqBorderReplicate, nuqBorderMirror, nuqBorderConstant))) {
    return status;
  }
  const FilterSpec& spec = *alignedUp<const FilterSpec>(memory, alignof(FilterSpec));
  const bool areIntegers = spec.coefficientType == nuqDataType16s;
  // Integer coefficients are refused where this instance has no integer kernel, for example a 16s
  // spec for two channels given to the function for three.
  if (spec.id != filterSpecId || spec.dataType != dataTypeOf<T> ||
      (areIntegers && !takesIntegerCoefficients)) {
    return nuqErrSpecMismatch;
  }

  // filterParts hands over the windows of one part at a time, with the part's place in the region.
  // The place counts pixels, so its x is multiplied by the channels: x = 4 is element 12 for three
  // channels.
  filterParts(layout, src, region, Border<T>(layout, type, value), spec.mask(),
              alignedUp<T>(buffer, 32), [&](Image<const T> windows, const NuqRectL& place) {
                const Image<T> results = {dst.row(place.y) + place.x * channels, dst.step};
                const Region part(place.width, place.height);
                if constexpr (std::is_same_v<T, double>) {
                  // The coefficients are read forwards here, from the first with step 1, whereas
                  // nuqiFilter_64f_C1R reads them backwards. The last argument selects the same
                  // way of summing columns as that function uses when it gets a buffer.
                  ownFilterCore_64f(
                      windows, results, part, spec.mask(), spec.coefficients<double>(0), 1, true);
                } else {
                  if constexpr (takesIntegerCoefficients) {
                    // This return leaves the lambda, not filterBorder, so the next part still
                    // follows.
                    if (areIntegers) return ownFilterBorder(windows, results, part, channels, spec);
                  }
                  ownFilterBorder32f(windows, results, part, channels, spec);
                }
              });
  return nuqOk;
}

}  // namespace

NuqStatus getFilterSizes(NuqSize kernelSize, NuqSize roiSize, NuqDataType dataType,
                         NuqDataType kernelType, int32_t numChannels, bool isAllInMemory,
                         int32_t* specSize, int32_t* bufferSize) {
  // On any of these errors neither size is written.
  if (NuqStatus status = firstError(
          notEmpty(kernelSize), notEmpty(roiSize), knownTypes(dataType, kernelType, numChannels),
          notNull(specSize, bufferSize))) {
    return status;
  }
  const Mask mask(kernelSize);
  // Coefficients that will be stored as floats must be sized as floats: nine of them for a 16u
  // image take 36 bytes, not 18.
  if (kernelType == nuqDataType16s && dataType != nuqDataType32f &&
      !keepsIntegerCoefficients(dataType, numChannels, mask)) {
    kernelType = nuqDataType32f;
  }
  ByteCount bytes = bufferBytes(mask, roiSize, dataType, kernelType, numChannels);
  // Smaller regions can need more than this one, because they are copied whole.
  if (!isAllInMemory && mask.pixels() > 1) {
    // Strips are counted with a layout of one channel, which gives pixels, and then scaled to
    // bytes. The 31 bytes allow for aligning the buffer to 32. A mask of one pixel needs no border
    // and skips this.
    const int64_t pixelBytes = int64_t{numChannels} * sizeOf(dataType);
    bytes = max(bytes, elementsOfStrips(Layout::C1, roiSize, mask) * pixelBytes + 31);
  }
  int32_t spec = 0, buffer = 0;
  const NuqStatus status =
      firstError(reportSize(specBytes(mask, kernelType), &spec), reportSize(bytes, &buffer));
  // If a size is too large to be reported, the buffer size is set to 0.
  *bufferSize = status == nuqOk ? buffer : 0;
  // The spec size keeps its old value if either size can't be reported.
  if (status == nuqOk) *specSize = spec;
  return status;
}

}  // namespace nuqi

using namespace nuqi;

NuqStatus nuqiFilterBorderGetSize(NuqSize kernelSize, NuqSize roiSize, NuqDataType dataType,
                                  NuqDataType kernelType, int32_t numChannels, int32_t* specSize,
                                  int32_t* bufferSize) {
  return getFilterSizes(
      kernelSize, roiSize, dataType, kernelType, numChannels, false, specSize, bufferSize);
}

NuqStatus nuqiFilterBorderInit_16s(const int16_t* kernel, NuqSize kernelSize, int32_t divisor,
                                   NuqDataType dataType, int32_t numChannels,
                                   NuqRoundMode roundMode, void* spec) {
  // knownTypes would accept float images with 16-bit coefficients, so they are refused separately.
  // The divisor is checked before it is used for a division below.
  if (NuqStatus status = firstError(
          notNull(kernel, spec), notEmpty(kernelSize),
          dataType == nuqDataType32f ? nuqErrDataType : nuqOk,
          knownTypes(dataType, nuqDataType16s, numChannels), knownRounding(roundMode),
          divisor == 0 ? nuqErrFilterDivisor : nuqOk)) {
    return status;
  }
  const Mask mask(kernelSize);
  const bool areIntegers = keepsIntegerCoefficients(dataType, numChannels, mask);
  if (areIntegers) {
    buildSpec<int16_t>(
        kernel, mask, divisor, dataType, numChannels, roundMode, spec, std::identity());
  } else {
    // The coefficients are divided here, so the spec gets the divisor 1 and the division isn't
    // applied twice. The product is computed in double and then rounded to float: 4 with divisor
    // 16 is stored as 0.25.
    buildSpec<float>(kernel, mask, 1, dataType, numChannels, roundMode, spec,
                     [reciprocal = 1.0 / divisor](int16_t coefficient) {
                       return static_cast<float>(reciprocal * coefficient);
                     });
  }
  const bool canBeAccurate = areIntegers && (dataType == nuqDataType8u || numChannels == 1);
  // This is a warning, not an error: the spec is complete and can be used.
  return (roundMode & nuqRoundAccurate) != 0 && !canBeAccurate ? nuqWarnAccuracyIgnored : nuqOk;
}

NuqStatus nuqiFilterBorderInit_32f(const float* kernel, NuqSize kernelSize, NuqDataType dataType,
                                   int32_t numChannels, NuqRoundMode roundMode, void* spec) {
  if (NuqStatus status =
          firstError(notNull(kernel, spec), notEmpty(kernelSize),
                     knownTypes(dataType, nuqDataType32f, numChannels), knownRounding(roundMode))) {
    return status;
  }
  // buildSpec keeps the accuracy flag for integer coefficients only, hence the warning below if it
  // was requested.
  buildSpec<float>(kernel, kernelSize, 1, dataType, numChannels, roundMode, spec, std::identity());
  return (roundMode & nuqRoundAccurate) != 0 ? nuqWarnAccuracyIgnored : nuqOk;
}

NuqStatus nuqiFilterBorderInit_64f(const double* kernel, NuqSize kernelSize, NuqDataType dataType,
                                   int32_t numChannels, NuqRoundMode roundMode, void* spec) {
  // Nearest-even is the one mode accepted for doubles. The accuracy flag is tolerated and, unlike
  // in nuqiFilterBorderInit_32f, dropped without a warning.
  const bool isNearest = (roundMode & ~nuqRoundAccurate) == nuqRoundNearestEven;
  if (NuqStatus status = firstError(
          notNull(kernel, spec), notEmpty(kernelSize),
          knownTypes(dataType, nuqDataType64f, numChannels), isNearest ? nuqOk : nuqErrRoundMode)) {
    return status;
  }
  buildSpec<double>(kernel, kernelSize, 1, dataType, numChannels, roundMode, spec, std::identity());
  return nuqOk;
}

NuqStatus nuqiFilterBorderSetMode(NuqHint hint, int32_t offset, void* memory) {
  if (memory == nullptr) return nuqErrNullPointer;
  FilterSpec& spec = *alignedUp<FilterSpec>(memory, alignof(FilterSpec));
  if (spec.id != filterSpecId) return nuqErrSpecMismatch;
  // Other types accept an offset of 0, so that the hint can still be set for them. Both refusals
  // come before the first change to the spec.
  const bool takesOffset = spec.dataType == nuqDataType8u || spec.dataType == nuqDataType16u;
  if (offset != 0 && !takesOffset) return nuqErrNotSupported;
  const bool canBeAccurate = spec.coefficientType == nuqDataType16s &&
                             (spec.dataType == nuqDataType8u || spec.channels == 1);
  // A hint other than the accurate one clears the flag. A later call can set it again, since
  // canBeAccurate is worked out from the spec's types and not from the flag.
  spec.isAccurate = hint == nuqHintAccurate && (spec.isAccurate || canBeAccurate);
  spec.offset = offset;
  // This is the offset on the scale of the undivided sum: offset 3 with divisor 16 becomes 48, and
  // (sum + 48) / 16 equals sum / 16 + 3. The product is taken in 64 bits because two 32-bit
  // factors can overflow 32.
  spec.offsetOfSum = static_cast<float>(int64_t{offset} * spec.divisor);
  return nuqOk;
}

NuqStatus nuqiFilterGetBufSize_64f_C1R(NuqSize kernelSize, int32_t roiWidth, int32_t* bufferSize) {
  if (NuqStatus status =
          firstError(notNull(bufferSize), notEmpty(kernelSize), atLeastOne(roiWidth))) {
    return status;
  }
  return reportSize(doublesBytes(kernelSize, roiWidth), bufferSize);
}

NuqStatus nuqiFilter_64f_C1R(const double* src, int32_t srcStep, double* dst, int32_t dstStep,
                             NuqSize roiSize, const double* kernel, NuqSize kernelSize,
                             NuqPoint anchor, void* buffer) {
  const Mask mask(kernelSize);
  const Region region(roiSize);
  // No border is made here, so the source must have readable pixels under every window. A mask 3
  // wide and a region 10 wide need a source step of at least 12 * 8 = 96 bytes. A null buffer is
  // allowed, as it has a meaning below.
  if (NuqStatus status = firstError(
          notNull(src, dst, kernel), notEmpty(roiSize), notEmpty(kernelSize),
          srcStep < (mask.width + region.width - 1) * 8 || dstStep < region.width * 8 ? nuqErrStep
                                                                                      : nuqOk)) {
    return status;
  }
  const auto source = withRoundedSteps(Image<const double>{src, srcStep});
  // Points to the top left pixel under the first mask. With a 3 x 3 mask, anchor (1, 1) starts one
  // row up and one column left of src, and anchor (0, 0) two of each.
  const double* const windows =
      source.row(anchor.y - (mask.height - 1)) + (anchor.x - (mask.width - 1));
  // The buffer isn't used, but whether there is one decides how columns are summed. Fixed: callers
  // rely on the results.
  const bool sumsColumnsInGroups = buffer != nullptr;
  // Starts at the last coefficient and steps back, kernel[8] first for a 3 x 3 mask, so the kernel
  // is applied rotated by 180 degrees. The pixel at the result's own position thus meets the
  // coefficient at the anchor.
  ownFilterCore_64f({windows, source.step}, withRoundedSteps(Image<double>{dst, dstStep}), region,
                    mask, kernel + mask.pixels() - 1, -1, sumsColumnsInGroups);
  return nuqOk;
}

// The type code and the channel count form the function's name, while T and the count select the
// instance of filterBorder. T must match the data type in the spec, or the call returns
// nuqErrSpecMismatch.
#define FILTER(code, T, channels)                                                        \
  NuqStatus nuqiFilterBorder_##code##_C##channels##R(                                    \
      const T* src, int32_t srcStep, T* dst, int32_t dstStep, NuqSize roiSize,           \
      NuqBorderType borderType, const T* borderValue, const void* spec, void* buffer) {  \
    return filterBorder<T, channels>(                                                    \
        {src, srcStep}, {dst, dstStep}, roiSize, borderType, borderValue, spec, buffer); \
  }

// The counts are limited to 1, 3 and 4, because filterBorder takes the four-channel layout for any
// count other than 1 or 3.
FILTER(8u, uint8_t, 1)
FILTER(8u, uint8_t, 3)
FILTER(8u, uint8_t, 4)
FILTER(16u, uint16_t, 1)
FILTER(16u, uint16_t, 3)
FILTER(16u, uint16_t, 4)
FILTER(16s, int16_t, 1)
FILTER(16s, int16_t, 3)
FILTER(16s, int16_t, 4)
FILTER(32f, float, 1)
FILTER(32f, float, 3)
FILTER(32f, float, 4)
FILTER(64f, double, 1)
