// The entry points of adaptive thresholds: sizes, specs and checks.
#include "compare/threshold_adaptive.h"

#include <nuqi/threshold_adaptive.h>

#include <cmath>

#include "core/check.h"
#include "core/record_at_offset.h"
#include "core/scalar_math.h"

namespace nuqi {

using namespace adaptive;

namespace {

// The spec of a Gaussian mask. core/record_at_offset.h says where it lies in the caller's memory.
struct Spec {
  // Marks a finished spec. The init function writes it last, and readSpec rejects a record without
  // it.
  static constexpr int32_t idOfFamily = 0x4B61738E;

  int32_t id;
  int32_t dataType;
  int32_t numChannels;
  int32_t maskSize;
  float sigma;
  // This is an absolute address, so a spec that is copied elsewhere still refers to the weights in
  // its original memory, which must stay valid.
  const float* weights;  // maskSize weights, the centre's in the middle; they follow the record
};
// Five fields of 4 bytes, 4 bytes of padding and the pointer. The weights begin right after these
// 32 bytes.
static_assert(sizeof(Spec) == 32);

NuqStatus checkMask(NuqSize mask) {
  // The side must be odd so that the mask has a centre pixel. As masks are square, later code
  // passes on only the width.
  return mask.width == mask.height && mask.width > 0 && mask.width % 2 == 1
             ? nuqOk
             : nuqErrMaskSize;
}

NuqStatus checkImage(const Region& region, NuqSize mask, NuqDataType dataType,
                     int32_t numChannels) {
  return firstError(
      notEmpty(region), checkMask(mask), dataType == nuqDataType8u ? nuqOk : nuqErrDataType,
      numChannels == 1 ? nuqOk : nuqErrChannelCount);
}

// The reported size. It is fixed, and never less than Areas need.
ByteCount bufferBytes(const Region& region, int64_t mask) {
  const ByteCount width = region.width, height = region.height, radius = mask / 2;
  // One row for each row of the mask, widened by the radius on both sides: for width 100 and mask
  // 5, five rows of 104 bytes before padding.
  const ByteCount rows = ByteCount(padded(width + (mask - 1))) * mask;
  // Adds mask + 1 rows with 4 bytes for each pixel, and 8 bytes for each row of the mask.
  const ByteCount work = padded(rows + ByteCount(padded(width * 4)) * (mask + 1) + 8 * mask);
  // If the mask exceeds the image in either direction, there is room for the whole image with its
  // border on all sides instead of the strips below.
  if (mask > region.width || mask > region.height) {
    return work + padded((width + (mask - 1)) * (height + (mask - 1)));
  }
  const ByteCount strip = padded(radius * 3 * (max(width, height) + radius * 2));
  return work + strip + ByteCount(padded(radius * width)) * 2 +
         ByteCount(padded(radius * height)) * 2;
}

NuqStatus threshold(const Call& call) {
  // No mean is below 0 or above 255, and the mean of a single pixel is the pixel itself.
  const bool areAllAbove = call.delta > 255 || (call.mask == 1 && call.delta > 0);
  // Written as a negation so that a delta that is a NaN also ends here, with no pixel above. At
  // -255, even a mean of 0 gives a level of 255, which no pixel exceeds.
  const bool isNoneAbove = call.mask == 1 || !(call.delta > -255);
  if (areAllAbove || isNoneAbove) {
    // areAllAbove must be asked first: for a mask of 1 and a delta of 3, both flags are set and
    // valueAbove is right. Neither the source nor the buffer is used on this path.
    const auto value = Register<uint8_t>::repeat(areAllAbove ? call.valueAbove : call.valueElse);
    mapPixels<Layout::C1>(call.dst, call.region, [=] { return value; });
    return nuqOk;
  }
  int32_t bytes;
  // Only the status matters here; the number of bytes isn't used. A region whose buffer size can't
  // be reported is refused before any work is done.
  if (NuqStatus status = firstError(reportSize(bufferBytes(call.region, call.mask), &bytes),
                                    positiveSteps(call.src.step, call.dst.step))) {
    return status;
  }
  // The box functions leave the weights unset, and this is what selects the filter.
  if (call.weights == nullptr) {
    thresholdBox(call);
  } else {
    thresholdGauss(call);
  }
  return nuqOk;
}

NuqStatus readSpec(const void* memory, Spec& spec) {
  const auto* const record = findAtOffset<Spec>(memory);
  if (record == nullptr) return nuqErrSpecMismatch;
  spec = loadElement(record);
  // The mask size is tested again because the Gaussian functions take it from the spec and never
  // call checkMask.
  const bool isOurs =
      spec.id == Spec::idOfFamily && spec.dataType == nuqDataType8u && spec.numChannels == 1 &&
      spec.maskSize > 0 && spec.maskSize % 2 == 1 && spec.weights != nullptr;
  return isOurs ? nuqOk : nuqErrSpecMismatch;
}

}  // namespace
}  // namespace nuqi

using namespace nuqi;

NuqStatus nuqiThresholdAdaptiveBoxGetBufferSize(NuqSize size, NuqSize maskSize,
                                                NuqDataType dataType, int32_t numChannels,
                                                int32_t* bufferSize) {
  if (NuqStatus status =
          firstError(notNull(bufferSize), checkImage(size, maskSize, dataType, numChannels))) {
    return status;
  }
  return reportSize(bufferBytes(size, maskSize.width), bufferSize);
}

NuqStatus nuqiThresholdAdaptiveGaussGetBufferSize(NuqSize size, NuqSize maskSize,
                                                  NuqDataType dataType, int32_t numChannels,
                                                  int32_t* specSize, int32_t* bufferSize) {
  // Checked first, since the call below doesn't know this pointer. The spec size is written only
  // after that call has succeeded.
  if (specSize == nullptr) return nuqErrNullPointer;
  // Both filters share one buffer size, so bufferBytes has to cover the needs of either.
  if (NuqStatus status = nuqiThresholdAdaptiveBoxGetBufferSize(
          size, maskSize, dataType, numChannels, bufferSize)) {
    return status;
  }
  // Up to 8 bytes lie in front of the record.
  *specSize = static_cast<int32_t>(8 + sizeof(Spec) + sizeof(float) * maskSize.width);
  return nuqOk;
}

NuqStatus nuqiThresholdAdaptiveGaussInit(NuqSize size, NuqSize maskSize, NuqDataType dataType,
                                         int32_t numChannels, float sigma, void* spec) {
  // The size is checked but not stored, so the spec itself doesn't depend on it.
  if (NuqStatus status =
          firstError(notNull(spec), checkImage(size, maskSize, dataType, numChannels))) {
    return status;
  }
  const int32_t mask = maskSize.width, radius = mask / 2;
  // Without a positive sigma, it is derived from the mask: 0.8 for a mask of 3, and 0.3 * (2 - 1)
  // + 0.8 = 1.1 for a mask of 5. The fused operation rounds once, so splitting it could change the
  // weights slightly.
  if (sigma <= 0) sigma = std::fma(0.3f, static_cast<float>(mask - 1) * 0.5f - 1, 0.8f);

  // The id stays 0 while the weights are being computed, so that an unfinished record isn't
  // accepted.
  auto* const record = createAtOffset<Spec>(spec);
  auto* const weights = reinterpret_cast<float*>(record + 1);
  *record = {0, nuqDataType8u, 1, mask, sigma, weights};

  float sum = 0;
  for (int32_t i = 0; i < mask; ++i) {
    // For a mask of 5, the distances run from -2 to 2. With a sigma of 1.1, the weights before
    // scaling are about 0.19, 0.66, 1, 0.66 and 0.19.
    const float distance = static_cast<float>(i - radius);
    // At the centre, 0 / 0 would give a NaN if the square of sigma is 0.
    weights[i] =
        i == radius ? 1 : ownScalarExp_32f(-(distance * distance) / (sigma * (sigma + sigma)));
    sum += weights[i];
  }
  // The centre alone adds 1 to the sum, so this doesn't divide by 0.
  const float scale = 1 / sum;
  // The weights now add up to 1, apart from rounding. The shortcuts in threshold rely on this, as
  // they expect means from 0 to 255.
  for (int32_t i = 0; i < mask; ++i) weights[i] *= scale;
  record->id = Spec::idOfFamily;
  return nuqOk;
}

NuqStatus nuqiThresholdAdaptiveBox_8u_C1R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize size,
    NuqSize maskSize, float delta, uint8_t valGT, uint8_t valLE, NuqBorderType borderType,
    uint8_t borderValue, void* buffer) {
  // The steps aren't checked here but in threshold, so errors in the other arguments take
  // precedence.
  if (NuqStatus status =
          firstError(notNull(src, dst, buffer), notEmpty(size), checkMask(maskSize),
                     knownBorder(borderType, nuqBorderReplicate, nuqBorderConstant))) {
    return status;
  }
  return threshold(
      {.src = {src, srcStep},
       .dst = {dst, dstStep},
       .region = size,
       .mask = maskSize.width,
       .delta = delta,
       .valueAbove = valGT,
       .valueElse = valLE,
       .borderType = borderType,
       .borderValue = borderValue,
       .buffer = reinterpret_cast<char*>(buffer)});
}

NuqStatus nuqiThresholdAdaptiveBox_8u_C1IR(
    uint8_t* srcDst, int32_t srcDstStep, NuqSize size, NuqSize maskSize, float delta, uint8_t valGT,
    uint8_t valLE, NuqBorderType borderType, uint8_t borderValue, void* buffer) {
  // Source and destination are the same memory, so the filter must have read the pixels it still
  // needs before it overwrites them.
  return nuqiThresholdAdaptiveBox_8u_C1R(srcDst, srcDstStep, srcDst, srcDstStep, size, maskSize,
                                         delta, valGT, valLE, borderType, borderValue, buffer);
}

NuqStatus nuqiThresholdAdaptiveGauss_8u_C1R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize size, float delta,
    uint8_t valGT, uint8_t valLE, NuqBorderType borderType, uint8_t borderValue, const void* spec,
    void* buffer) {
  if (NuqStatus status =
          firstError(notNull(src, dst, spec, buffer), notEmpty(size),
                     knownBorder(borderType, nuqBorderReplicate, nuqBorderConstant))) {
    return status;
  }
  // Only the record is copied. Its weights are still read from the caller's spec during the call.
  Spec record;
  if (NuqStatus status = readSpec(spec, record)) return status;
  return threshold(
      {.src = {src, srcStep},
       .dst = {dst, dstStep},
       .region = size,
       .mask = record.maskSize,
       .delta = delta,
       .valueAbove = valGT,
       .valueElse = valLE,
       .borderType = borderType,
       .borderValue = borderValue,
       .buffer = reinterpret_cast<char*>(buffer),
       .weights = record.weights});
}

NuqStatus nuqiThresholdAdaptiveGauss_8u_C1IR(
    uint8_t* srcDst, int32_t srcDstStep, NuqSize size, float delta, uint8_t valGT, uint8_t valLE,
    NuqBorderType borderType, uint8_t borderValue, const void* spec, void* buffer) {
  return nuqiThresholdAdaptiveGauss_8u_C1R(srcDst, srcDstStep, srcDst, srcDstStep, size, delta,
                                           valGT, valLE, borderType, borderValue, spec, buffer);
}
