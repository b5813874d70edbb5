// Specs and entry points of the Fourier transforms of images.
#include <nuqi/fourier.h>

#include <cmath>

#include "core/check.h"
#include "transform/fourier_image.h"
#include "transform/fourier_sizes.h"

namespace nuqi {
namespace {

// An axis is given by its length (DFT), or by the exponent of a power of two (FFT).
struct Family {
  // Fills in the needs of one axis, or returns an error. For the FFT, getSizes checks no orders
  // itself, so a bad order has to be turned down here, before lengthOf shifts by it.
  NuqStatus (*getSize)(bool isReal, int32_t axis, NuqFftFlag flag, FourierSizes* sizes);
  bool hasOrders;
  FourierSpec::Id complexId, realId;
  // Only the start value of the reported spec size. In memory, buildSpec takes the same
  // FourierSpec for both families.
  int64_t headerBytes;

  // Order 5 means 32 elements, whereas a DFT axis of 32 is the length itself. The result has 64
  // bits, so that products such as 64 * height stay exact even for order 30.
  int64_t lengthOf(int32_t axis) const { return hasOrders ? int64_t{1} << axis : axis; }
};
constexpr Family fft = {ownFftGetSize, true, FourierSpec::ComplexFft, FourierSpec::RealFft, 128};
constexpr Family dft = {ownDftGetSize, false, FourierSpec::ComplexDft, FourierSpec::RealDft, 64};

struct Axes {
  int32_t x, y;
};

// Only buildSpec calls this. Order 30 is the last whose length, 1073741824, is a power of two that
// fits into 32 signed bits.
NuqStatus checkOrders(Axes axes) {
  const auto isOrder = [](int32_t order) { return order >= 0 && order <= 30; };
  return isOrder(axes.x) && isOrder(axes.y) ? nuqOk : nuqErrFftOrder;
}
NuqStatus checkLengths(Axes axes) {
  return notEmpty({axes.x, axes.y});
}

// The reported sizes are fixed. They add up one-dimensional specs: one for the rows, one of the
// same kind for the columns if their length differs and, for real images, one for the complex
// columns. Without scratch memory, the first of these that needs some returns an error.
NuqStatus addSizes(const Family& family, bool isReal, Axes axes, NuqFftFlag flag, bool hasScratch,
                   FourierSizes* sizes) {
  // Spec and scratch bytes grow with each part added, but the work bytes are set once at the end.
  // On an error the caller's sizes stay untouched, as the sum is copied only after all parts have
  // succeeded.
  FourierSizes sum = {family.headerBytes, 0, 0};
  const auto add = [&](bool isPartReal, int32_t axis, FourierSizes* part) {
    if (NuqStatus status = family.getSize(isPartReal, axis, flag, part)) return status;
    if (part->scratch.value() > 0 && !hasScratch) return NuqStatus{nuqErrNullPointer};
    // Each part starts at a multiple of 64, so a part of 100 bytes counts as 128.
    sum.spec = sum.spec + part->spec.roundedUp(64);
    sum.scratch = sum.scratch + part->scratch.roundedUp(64);
    return NuqStatus{nuqOk};
  };
  FourierSizes rows, columns, pairs;
  if (NuqStatus status = add(isReal, axes.x, &rows)) return status;
  // Axes of equal length share one spec, which is counted once. A complex 8 x 8 image adds one
  // part, a real one two, and a real 16 x 8 image three.
  columns = rows;
  if (axes.y != axes.x) {
    if (NuqStatus status = add(isReal, axes.y, &columns)) return status;
  }
  const int64_t width = family.lengthOf(axes.x), height = family.lengthOf(axes.y);
  if (isReal) {
    if (NuqStatus status = add(false, axes.y, &pairs)) return status;
    // The largest need of a pass decides, not the total. For a real image of 16 x 8, the bytes on
    // top of the parts' own work are 256, 128 and 512.
    sum.work =
        max(max(rows.work + 16 * width, columns.work + 16 * height), pairs.work + 64 * height);
  } else {
    sum.work = max(rows.work, columns.work + 64 * height);
  }
  *sizes = sum.withSlack();
  return nuqOk;
}

NuqStatus getSizes(const Family& family, bool isReal, Axes axes, NuqFftFlag flag, int32_t* specSize,
                   int32_t* initSize, int32_t* bufferSize) {
  // Orders are left to addSizes, so a null pointer is reported before a bad order. In buildSpec it
  // is the other way round.
  if (NuqStatus status = firstError(
          notNull(specSize, initSize, bufferSize), family.hasOrders ? nuqOk : checkLengths(axes))) {
    return status;
  }
  FourierSizes sizes;
  // A caller asking for sizes has no scratch memory yet, so its absence must not count as an error
  // here.
  if (NuqStatus status = addSizes(family, isReal, axes, flag, true, &sizes)) return status;
  return reportSizes(sizes, specSize, initSize, bufferSize);
}

// Entry 0 is the forward factor and entry 1 the inverse one. For length 16, dividing one direction
// gives 0.0625 there and 1 in the other, and the root gives 0.25 in both. Any other flag leaves
// both at 1. Width and height have factors of their own.
void setScales(NuqFftFlag flag, int64_t length, float (&scales)[2]) {
  const float reciprocal = 1 / static_cast<float>(length);
  // The root is computed in double and rounded to float at the end, while the reciprocal above is
  // divided in float. Changing either precision can change the last bit of results.
  const float root = static_cast<float>(1 / std::sqrt(static_cast<double>(length)));
  scales[0] = flag == nuqFftDivideForward ? reciprocal : flag == nuqFftDivideBySqrt ? root : 1;
  scales[1] = flag == nuqFftDivideInverse ? reciprocal : flag == nuqFftDivideBySqrt ? root : 1;
}

NuqStatus buildSpec(const Family& family, bool isReal, Axes axes, NuqFftFlag flag, void* memory,
                    void* scratch) {
  // Which error wins depends on the family: a bad order comes before a null pointer, but a null
  // pointer comes before a bad length.
  if (NuqStatus status = family.hasOrders ? firstError(checkOrders(axes), notNull(memory))
                                          : firstError(notNull(memory), checkLengths(axes))) {
    return status;
  }
  BufferAreas areas(memory, 64);
  // This must be the first area taken, because transform looks for the spec at the first multiple
  // of 64 in the memory.
  FourierSpec* const spec = areas.take<FourierSpec>(1, 64);
  spec->id = FourierSpec::None;  // until the spec is complete
  FourierSizes sizes;
  int32_t ignored;
  // If this or the next check fails, the id remains None and transforms refuse the memory, even if
  // it held a finished spec before.
  if (NuqStatus status = addSizes(family, isReal, axes, flag, scratch != nullptr, &sizes)) {
    return status;
  }
  // Only the status matters: sizes that getSizes can't report can't be built either.
  if (NuqStatus status = reportSizes(sizes, &ignored, &ignored, &ignored)) return status;
  const int64_t width = family.lengthOf(axes.x), height = family.lengthOf(axes.y);
  setScales(flag, width, spec->rowScales);
  setScales(flag, height, spec->columnScales);
  spec->planFor({width, height}, areas, scratch);
  spec->id = isReal ? family.realId : family.complexId;
  return nuqOk;
}

// Checks the arguments of a transform, and calls it with the spec in the caller's memory.
template <typename T, typename Run>
NuqStatus transform(FourierSpec::Id id, Image<const T> src, Image<T> dst, const void* memory,
                    void* work, Run run) {
  if (memory == nullptr) return nuqErrNullPointer;
  // The same rounding as in buildSpec. With memory at address 1000, the spec lies at 1024, 24
  // bytes in, so a copy of the bytes needs an address with the same remainder by 64.
  const FourierSpec& spec = *alignedUp<const FourierSpec>(memory, 64);
  // Also keeps the families apart: an FFT call refuses a DFT spec, even one of the same size.
  if (spec.id != id) return nuqErrSpecMismatch;
  if (NuqStatus status = firstError(
          notNull(src.pixels, dst.pixels), positiveSteps(src.step, dst.step), notNull(work))) {
    return status;
  }
  run(spec);
  return nuqOk;
}

template <FourierSpec::Id id, Fourier::Direction direction>
NuqStatus transformComplex(Image<const NuqComplex32f> src, Image<NuqComplex32f> dst,
                           const void* memory, void* work) {
  return transform(id, src, dst, memory, work, [&](const FourierSpec& spec) {
    transformImage(spec, direction, src, dst, work);
  });
}

template <FourierSpec::Id id, Fourier::Direction direction, Layout layout>
NuqStatus transformReal(Image<const float> src, Image<float> dst, const void* memory, void* work) {
  return transform(id, src, dst, memory, work, [&](const FourierSpec& spec) {
    // Both functions have the same signature, so one call serves both directions.
    const auto function = direction == Fourier::Forward ? transformRealImage : invertRealImage;
    function(spec, layout, src, {0, spec.columns.length}, dst, work);
  });
}

}  // namespace
}  // namespace nuqi

using namespace nuqi;

// The hint has no parameter name because it has no effect.
#define FFT_SPEC(name, isReal)                                                                 \
  NuqStatus nuqiFFTGetSize_##name(int32_t orderX, int32_t orderY, int32_t flag, NuqHint,       \
                                  int32_t* specSize, int32_t* initSize, int32_t* bufferSize) { \
    return getSizes(fft, isReal, {orderX, orderY}, flag, specSize, initSize, bufferSize);      \
  }                                                                                            \
  NuqStatus nuqiFFTInit_##name(                                                                \
      int32_t orderX, int32_t orderY, int32_t flag, NuqHint, void* spec, void* initBuffer) {   \
    return buildSpec(fft, isReal, {orderX, orderY}, flag, spec, initBuffer);                   \
  }
#define DFT_SPEC(name, isReal)                                                               \
  NuqStatus nuqiDFTGetSize_##name(NuqSize roiSize, int32_t flag, NuqHint, int32_t* specSize, \
                                  int32_t* initSize, int32_t* bufferSize) {                  \
    return getSizes(                                                                         \
        dft, isReal, {roiSize.width, roiSize.height}, flag, specSize, initSize, bufferSize); \
  }                                                                                          \
  NuqStatus nuqiDFTInit_##name(                                                              \
      NuqSize roiSize, int32_t flag, NuqHint, void* spec, void* initBuffer) {                \
    return buildSpec(dft, isReal, {roiSize.width, roiSize.height}, flag, spec, initBuffer);  \
  }

// Defines two functions, with names ending in R and IR. The second passes one image as source and
// destination, so every function given here must cope with both being the same.
#define TRANSFORM(name, T, layout, function)                                                     \
  NuqStatus name##_##layout##R(                                                                  \
      const T* src, int32_t srcStep, T* dst, int32_t dstStep, const void* spec, void* buffer) {  \
    return function({src, srcStep}, {dst, dstStep}, spec, buffer);                               \
  }                                                                                              \
  NuqStatus name##_##layout##IR(T* srcDst, int32_t srcDstStep, const void* spec, void* buffer) { \
    return function({srcDst, srcDstStep}, {srcDst, srcDstStep}, spec, buffer);                   \
  }
// The parentheses around the function keep the commas of its template arguments from splitting the
// macro's arguments.
#define REAL(name, id, direction, layout) \
  TRANSFORM(                              \
      name, float, layout, (transformReal<FourierSpec::id, Fourier::direction, Layout::layout>))
#define LAYOUTS(name, id, direction) \
  REAL(name, id, direction, C1)      \
  REAL(name, id, direction, C3)      \
  REAL(name, id, direction, C4)      \
  REAL(name, id, direction, AC4)
// Gives 20 entry points per family: 4 complex ones, in C1 only, and 16 real ones.
#define TRANSFORMS(name, complexId, realId)                               \
  TRANSFORM(name##Fwd_CToC_32fc, NuqComplex32f, C1,                       \
            (transformComplex<FourierSpec::complexId, Fourier::Forward>)) \
  TRANSFORM(name##Inv_CToC_32fc, NuqComplex32f, C1,                       \
            (transformComplex<FourierSpec::complexId, Fourier::Inverse>)) \
  LAYOUTS(name##Fwd_RToPack_32f, realId, Forward)                         \
  LAYOUTS(name##Inv_PackToR_32f, realId, Inverse)

// A spec serves both directions: those of C_32fc fit the CToC calls, those of R_32f fit RToPack
// and PackToR.
FFT_SPEC(C_32fc, false)
FFT_SPEC(R_32f, true)
DFT_SPEC(C_32fc, false)
DFT_SPEC(R_32f, true)
TRANSFORMS(nuqiFFT, ComplexFft, RealFft)
TRANSFORMS(nuqiDFT, ComplexDft, RealDft)
