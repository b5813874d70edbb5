// The bilateral filter smooths an image without blurring its edges. Each result is a weighted mean
// over a disc: weights decrease with the distance from the centre (spatial weights) and with the
// difference from the centre's value (range weights). This file has the spec and the entry points;
// the kernels are in bilateral_kernels.cpp.
#include "filter/bilateral.h"

#include <nuqi/bilateral.h>

#include <algorithm>

#include "core/record_at_offset.h"
#include "core/scalar_math.h"

namespace nuqi {
namespace {

// Marks a finished spec: buildSpec stores it last, and isUsable rejects memory without it.
constexpr uint32_t bilateralId = 0x4B61738D;

// For 8u images, the first range weight below this value and all further ones are 0.
constexpr float smallestRangeWeight = 1e-10f;

// The spec starts at an aligned address after the first byte of the caller's memory
// (core/record_at_offset.h). Its tables follow it: the range weights, then the spatial weights.
template <typename Count>
struct BilateralSpec {
  uint32_t id;
  int32_t filterKind, distanceMethod, dataType;
  // The width of Count changes the layout, so a spec has to be read with the Count it was built
  // with.
  Count channels, radius;
  float valueVariance, positionVariance;
};

// An 8u table has an entry for each sum of absolute differences over the channels, at most 3 * 255
// = 765 of 768 entries for three channels. For 32f, the single entry is the factor of the
// exponent.
constexpr int64_t rangeWeightCount(NuqDataType type, int64_t channels) {
  return type == nuqDataType8u ? 256 * channels : 1;
}

// Has to match the number of weights that buildSpec writes. Up to radius 2 there is one weight per
// distance from the centre, beyond that one per pixel of the disc.
ByteCount spatialWeightCount(int64_t radius) {
  if (radius <= 2) return radius == 1 ? 1 : 3;
  // A lower bound of the disc's area, which already exceeds any size that can be reported.
  if (radius > 1 << 15) return ByteCount(radius) * radius * 2;
  ByteCount count = 0;
  // Counts the rows below the centre; x only shrinks as y grows. For radius 3 they have 5, 5 and 1
  // pixels, so the disc has 11 + 11 + 7 = 29.
  for (int64_t y = 1, x = radius; y <= radius; ++y) {
    while (x * x + y * y > radius * radius) --x;
    count = count + (2 * x + 1);
  }
  return count + count + (2 * radius + 1);
}

// Exponents that are too small, and NaN, give 0 without a call of the exponential.
float gaussian(float exponent) {
  return exponent > smallestExponent ? ownScalarExp_32f(exponent) : 0;
}

// The order of the checks decides which status is returned if several arguments are wrong. Later
// code relies on a radius of at least 1 and on 1 or 3 channels.
NuqStatus checkArguments(NuqBilateralKind filterKind, const Region& region, int32_t radius,
                         NuqDataType dataType, int32_t channels, NuqNormType distanceMethod) {
  if (region.isMissing) return nuqErrNullPointer;
  if (region.isEmpty()) return nuqErrSize;
  if (radius < 1) return nuqErrMaskSize;
  if (filterKind != nuqBilateralGauss || distanceMethod != nuqNormL1) return nuqErrNotSupported;
  if (dataType != nuqDataType8u && dataType != nuqDataType32f) return nuqErrDataType;
  return channels == 1 || channels == 3 ? nuqOk : nuqErrChannelCount;
}

template <typename Count>
ByteCount specBytes(int64_t radius, NuqDataType dataType, int32_t channels) {
  const ByteCount weights = spatialWeightCount(radius) + rangeWeightCount(dataType, channels);
  // The 8 extra bytes leave room to move the record to an aligned address.
  return weights * int64_t{sizeof(float)} + int64_t{sizeof(BilateralSpec<Count>)} + 8;
}

// Fixed: callers rely on this size. It allows for the results at the four edges, for a copy of one
// edge with its border, and for some weights. Calls only need the copy.
ByteCount bufferBytes(const Region& region, int64_t radius, NuqDataType dataType,
                      int32_t channels) {
  const bool isByte = dataType == nuqDataType8u;
  const int64_t pixelBytes = channels * (isByte ? 1 : 4);
  const ByteCount width = region.width, height = region.height;
  // Only 32f with a radius of up to 2 has this part. A width of 100 gives 870, rounded down to
  // 832.
  ByteCount bytes = isByte || radius > 2 ? 0 : ((width * 8 + 70).value() & -64);
  // A region smaller than the mask in either direction needs a copy of all of it with its border.
  if (region.width < 2 * radius + 1 || region.height < 2 * radius + 1) {
    return bytes + ((width + 2 * radius) * (height + 2 * radius) * pixelBytes).roundedUp(32);
  }
  // For 8u C1, 100 x 50 pixels and radius 2, this is 640 for the copy, 2 * 224 for the top and
  // bottom and 2 * 128 for the left and right: 1344 bytes.
  return bytes + ((max(width, height) + 2 * radius) * (3 * radius * pixelBytes)).roundedUp(32) +
         (width * (radius * pixelBytes)).roundedUp(32) * 2 +
         (height * (radius * pixelBytes)).roundedUp(32) * 2;
}

template <typename Count>
NuqStatus getSizes(NuqBilateralKind filterKind, const Region& region, int32_t radius,
                   NuqDataType dataType, int32_t channels, NuqNormType distanceMethod,
                   Count* specSize, Count* bufferSize) {
  if (NuqStatus status = firstError(
          notNull(specSize, bufferSize),
          checkArguments(filterKind, region, radius, dataType, channels, distanceMethod))) {
    return status;
  }
  // Sizes are reported as int32_t even where Count is 64 bits wide, so both variants have the same
  // limit.
  int32_t spec = 0, buffer = 0;
  if (NuqStatus status = reportSize(specBytes<Count>(radius, dataType, channels), &spec)) {
    return status;
  }
  *specSize = spec;
  // By now the spec's size is stored, and it stays so even if the buffer's size can't be reported.
  const NuqStatus status = reportSize(bufferBytes(region, radius, dataType, channels), &buffer);
  *bufferSize = buffer;
  return status;
}

template <typename Count>
NuqStatus buildSpec(NuqBilateralKind filterKind, const Region& region, int32_t radius,
                    NuqDataType dataType, int32_t channels, NuqNormType distanceMethod,
                    float valueVariance, float positionVariance, void* memory) {
  if (NuqStatus status = firstError(
          notNull(memory),
          checkArguments(filterKind, region, radius, dataType, channels, distanceMethod))) {
    return status;
  }
  int32_t bytes;
  // Only the status matters here: a radius whose spec size can't be reported is refused before
  // anything is written.
  if (NuqStatus status = reportSize(specBytes<Count>(radius, dataType, channels), &bytes)) {
    return status;
  }
  auto* const spec = createAtOffset<BilateralSpec<Count>>(memory);
  *spec = {
      0, filterKind, distanceMethod, dataType, channels, radius, valueVariance, positionVariance};

  // Weights are exp(-d * d / (2 * variance)). A variance of 50 gives the factor -0.01, so a
  // distance of 10 has the weight exp(-1), about 0.37.
  const float rangeFactor = -1 / (valueVariance + valueVariance);
  const float spatialFactor = -1 / (positionVariance + positionVariance);
  float* weights = reinterpret_cast<float*>(spec + 1);
  if (dataType == nuqDataType32f) {
    *weights++ = rangeFactor;
  } else {
    // Once a weight is too small, the rest of the table is 0. With a variance of 2, a difference
    // of 10 gives exp(-25), about 1.4e-11, so entries from 10 on are 0.
    bool isEnded = false;
    for (int32_t difference = 0; difference < 256 * channels; ++difference) {
      const auto squared = static_cast<float>(difference * difference);
      const float weight = isEnded ? 0 : gaussian(rangeFactor * squared);
      isEnded |= weight < smallestRangeWeight;
      *weights++ = isEnded ? 0 : weight;
    }
  }
  const auto weightAt = [=](int64_t squaredDistance) {
    return gaussian(spatialFactor * static_cast<float>(squaredDistance));
  };
  // The weights are in the order in which forEachPixelOfDisc visits the pixels, so their reader
  // has to follow the same order.
  if (radius > 2) {
    forEachPixelOfDisc(radius, [&](int64_t x, int64_t y) { *weights++ = weightAt(x * x + y * y); });
  } else {
    // Besides the centre, the disc of radius 2 has four pixels at each of the squared distances 4,
    // 2 and 1, so three weights do. Radius 1 needs just the last.
    if (radius == 2) *weights++ = weightAt(4), *weights++ = weightAt(2);
    *weights++ = weightAt(1);
  }
  // Stored after the tables, so that an unfinished spec isn't accepted.
  spec->id = bilateralId;
  return nuqOk;
}

// The region given at initialisation isn't part of the spec, so it can't be compared here.
template <typename Count>
bool isUsable(const BilateralSpec<Count>& spec, NuqDataType dataType, int32_t channels) {
  return spec.id == bilateralId && spec.filterKind == nuqBilateralGauss &&
         spec.distanceMethod == nuqNormL1 && spec.dataType == dataType &&
         spec.channels == channels && spec.radius >= 1;
}

template <typename Count, Layout layout, typename T>
NuqStatus filterBilateral(Image<const T> src, Image<T> dst, const Region& region,
                          NuqBorderType type, const T* value, const void* specMemory,
                          void* buffer) {
  constexpr int channels = elementsOf(layout);
  if (NuqStatus status = firstError(
          notNull(src.pixels, dst.pixels, specMemory, buffer),
          region.isMissing ? nuqErrNullPointer : nuqOk, notEmpty(region),
          knownBorder(type, nuqBorderReplicate, nuqBorderMirror, nuqBorderConstant))) {
    return status;
  }
  // Uses the same Count as buildSpec did, as the record's alignment and the place of its tables
  // depend on it.
  const auto* const record = findAtOffset<BilateralSpec<Count>>(specMemory);
  if (record == nullptr) return nuqErrSpecMismatch;
  const BilateralSpec<Count> spec = loadElement(record);
  constexpr NuqDataType dataType = sizeof(T) == 1 ? nuqDataType8u : nuqDataType32f;
  if (!isUsable(spec, dataType, channels)) return nuqErrSpecMismatch;

  const Mask mask = bilateralMask(spec.radius);
  const Border<T> border(layout, type, value);
  const parts::Parts parts(region, mask, type, bilateralSplit(spec.radius));
  const auto* const values = reinterpret_cast<const float*>(record + 1);
  // The spatial weights start after the range weights: 256 or 768 floats on for 8u, one float on
  // for 32f.
  const BilateralWeights weights = {
      values, values + rangeWeightCount(dataType, channels), spec.radius};
  for (int i = 0; i < parts.count; ++i) {
    const auto& [place, needsBorder] = parts.all[i];
    // Bytes are rounded differently by part. In a region 10 wide, all parts round halves up. In
    // one 100 wide, bordered parts narrower than the region do so, and so does a bordered part
    // that is the only one; the others use the current mode.
    const bool isSide = needsBorder && place.width < region.width;
    const bool isSmall = needsBorder && parts.count == 1;
    const bool isNarrow = region.width < 16 || isSide || isSmall;
    // Every part is given the start of the same buffer, so a window has to be filtered before the
    // next one is made.
    const Image<const T> window = parts::pixelsUnderMasks(
        layout, src, region, border, mask, parts.all[i], static_cast<T*>(buffer));
    filterBilateralPart<T, channels>(
        weights, window, {dst.row(place.y) + place.x * channels, dst.step},
        {place.width, place.height}, isNarrow ? ByteRounding::HalvesUp : ByteRounding::Current);
  }
  return nuqOk;
}

}  // namespace
}  // namespace nuqi

using namespace nuqi;

// With the suffix _L, the size comes by pointer; if it is null, the region is marked as missing
// and the checks return nuqErrNullPointer.
#define SIZES(suffix, Size, Count)                                                                 \
  NuqStatus nuqiFilterBilateralBorderGetBufferSize##suffix(                                        \
      NuqBilateralKind filterKind, Size roiSize, int32_t radius, NuqDataType dataType,             \
      int32_t numChannels, NuqNormType distanceMethod, Count* specSize, Count* bufferSize) {       \
    return getSizes(                                                                               \
        filterKind, roiSize, radius, dataType, numChannels, distanceMethod, specSize, bufferSize); \
  }                                                                                                \
  NuqStatus nuqiFilterBilateralBorderInit##suffix(                                                 \
      NuqBilateralKind filterKind, Size roiSize, int32_t radius, NuqDataType dataType,             \
      int32_t numChannels, NuqNormType distanceMethod, float valueVariance,                        \
      float positionVariance, void* spec) {                                                        \
    return buildSpec<Count>(filterKind, roiSize, radius, dataType, numChannels, distanceMethod,    \
                            valueVariance, positionVariance, spec);                                \
  }
#define FORM(code, T, layout, suffix, Size, Count)                                                \
  NuqStatus nuqiFilterBilateralBorder_##code##_##layout##R##suffix(                               \
      const T* src, Count srcStep, T* dst, Count dstStep, Size roiSize, NuqBorderType borderType, \
      const T* borderValue, const void* spec, void* buffer) {                                     \
    return filterBilateral<Count, Layout::layout, T>(                                             \
        {src, srcStep}, {dst, dstStep}, roiSize, borderType, borderValue, spec, buffer);          \
  }

// The suffix is empty for the 32-bit variants. Count has to agree between SIZES and FORM for each
// suffix, or the filter would misread the spec.
SIZES(, NuqSize, int32_t)
SIZES(_L, const NuqSizeL*, int64_t)
FORM(8u, uint8_t, C1, , NuqSize, int32_t)
FORM(8u, uint8_t, C3, , NuqSize, int32_t)
FORM(32f, float, C1, , NuqSize, int32_t)
FORM(32f, float, C3, , NuqSize, int32_t)
FORM(8u, uint8_t, C1, _L, const NuqSizeL*, int64_t)
FORM(8u, uint8_t, C3, _L, const NuqSizeL*, int64_t)
