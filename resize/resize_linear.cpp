// Resizing by linear interpolation.
#include <nuqi/resize_linear.h>

#include "frame/alias.h"
#include "resize/spec.h"

namespace nuqi::resize {
namespace {

// Images of bytes have weights in 16384ths. Fractions that rounding left just below one of them are
// lifted to it.
void placeLinear(Axis& axis, NuqDataType fractionType) {
  // The position of result i is scale * (i + 0.5) - 0.5, worked out with a single rounding by fma.
  // At a scale of 2, result 0 lies at 0.5, halfway between pixels 0 and 1.
  if (fractionType == nuqDataType64f) {
    const double scale = axis.scale();
    placeResults(
        axis, [=](int32_t i) { return std::fma(scale, i + 0.5, -0.5); },
        [&](int32_t i, double fraction) { static_cast<double*>(axis.fractions)[i] = fraction; });
  } else if (fractionType == nuqDataType8u) {
    placeResults(axis, [&](int32_t i, double fraction) {
      // The cast cuts off what is left: 0.25 becomes 4096, and 0.3, which is 4915.2 steps, becomes
      // 4915.
      static_cast<int16_t*>(axis.fractions)[i] = static_cast<int16_t>(1e-7 + 16384 * fraction);
    });
  } else {
    placeResults(axis, [&](int32_t i, double fraction) {
      static_cast<float*>(axis.fractions)[i] = static_cast<float>(fraction);
    });
  }
}

NuqStatus init(const Sizes& sizes, NuqDataType type, void* buffer) {
  // Nothing is written to the buffer until all of these checks have passed. Doubles go around
  // checkType.
  if (NuqStatus status =
          firstError(notNull(buffer), sizes.check(), sizes.checkSource(2),
                     type == nuqDataType64f ? nuqOk : checkType(type), sizes.checkLimit())) {
    return status;
  }
  // Images of 16-bit integers get float fractions and are entered in the spec as 32f. Their specs
  // are therefore those of 32f, which is what lets the aliases below stand in for functions of
  // their own.
  const bool isFloat = type == nuqDataType16u || type == nuqDataType16s;
  const NuqDataType fractionType = isFloat ? nuqDataType32f : type;
  buildSpec(buffer, sizes, {nuqInterLinear, fractionType}, {2, 2},
            [=](Axis& axis) { placeLinear(axis, fractionType); });
  return nuqOk;
}

}  // namespace
}  // namespace nuqi::resize

using namespace nuqi;

#define INIT(code)                                                                      \
  NuqStatus nuqiResizeLinearInit_##code(NuqSize srcSize, NuqSize dstSize, void* spec) { \
    return resize::init({srcSize, dstSize}, nuqDataType##code, spec);                   \
  }
INIT(8u)
INIT(32f)
INIT(64f)
NUQI_ALIAS(nuqiResizeLinearInit_16u, nuqiResizeLinearInit_32f);
NUQI_ALIAS(nuqiResizeLinearInit_16s, nuqiResizeLinearInit_32f);
// The type is known only at run time here, so 16u and 16s reach init as they are and are turned
// into 32f there.
NuqStatus nuqiResizeLinearInit_L(const NuqSizeL* srcSize, const NuqSizeL* dstSize,
                                 NuqDataType dataType, void* spec) {
  return resize::init({srcSize, dstSize}, dataType, spec);
}
