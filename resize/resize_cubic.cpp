// Resizing by cubic interpolation.
#include <nuqi/resize_cubic.h>

#include "core/float_environment.h"
#include "frame/alias.h"
#include "resize/separable.h"
#include "resize/weights.h"

namespace nuqi::resize {
namespace {

// init opens its FloatScope before this call. Kept out of line, the arithmetic of the weights
// stays behind that change of mode.
[[gnu::noinline]] void build(void* buffer, const Sizes& sizes, const Cubic& cubic) {
  // These fours must agree with the one in init's checkSource and with the taps that resizeImage
  // gives to resizeSeparably.
  buildSpec(buffer, sizes, {nuqInterCubic}, {4, 4},
            [&](Axis& axis) { placeResults(axis, storeCubicWeights(axis, cubic)); });
}

NuqStatus init(const Sizes& sizes, NuqDataType type, float b, float c, void* spec,
               void* initBuffer) {
  // Nothing is written to the spec until the checks have passed. The type is checked but not
  // handed on to build, so the spec is the same for all types.
  if (NuqStatus status = firstError(notNull(spec, initBuffer), sizes.check(), sizes.checkSource(4),
                                    checkType(type), sizes.checkLimit())) {
    return status;
  }
  // The scope lasts until the return, so it covers exactCubicOf as well as the weights.
  const FloatScope scope(smallToZero);
  build(spec, sizes, exactCubicOf(b, c));
  return nuqOk;
}

template <int channels, typename T>
NuqStatus resizeImage(const Arguments<T>& call) {
  return resizeTile(call, {nuqInterCubic}, resizeSeparably<T, channels, 4>);
}

}  // namespace
}  // namespace nuqi::resize

using namespace nuqi;
using namespace nuqi::resize;

NuqStatus nuqiResizeCubicInit_8u(NuqSize srcSize, NuqSize dstSize, float valueB, float valueC,
                                 void* spec, void* initBuffer) {
  return init({srcSize, dstSize}, nuqDataType8u, valueB, valueC, spec, initBuffer);
}
// One function can serve these types too, because init uses the type only in checkType.
NUQI_ALIAS(nuqiResizeCubicInit_16u, nuqiResizeCubicInit_8u);
NUQI_ALIAS(nuqiResizeCubicInit_16s, nuqiResizeCubicInit_8u);
NUQI_ALIAS(nuqiResizeCubicInit_32f, nuqiResizeCubicInit_8u);
// Here the caller's data type reaches checkType, while the function above passes a fixed one.
NuqStatus nuqiResizeCubicInit_L(const NuqSizeL* srcSize, const NuqSizeL* dstSize,
                                NuqDataType dataType, float valueB, float valueC, void* spec,
                                void* initBuffer) {
  return init({srcSize, dstSize}, dataType, valueB, valueC, spec, initBuffer);
}

// The first form takes 32-bit steps, and the offset and size by value; the second takes 64-bit
// steps and pointers. Both fill the same Arguments, and the unnamed pointer is not passed on.
// FORM(8u, uint8_t, 3) defines nuqiResizeCubic_8u_C3R and nuqiResizeCubic_8u_C3R_L.
#define FORM(code, T, channels)                                                                    \
  NuqStatus nuqiResizeCubic_##code##_C##channels##R(                                               \
      const T* src, int32_t srcStep, T* dst, int32_t dstStep, NuqPoint dstOffset, NuqSize dstSize, \
      NuqBorderType borderType, const T*, const void* spec, void* buffer) {                        \
    return resizeImage<channels, T>(                                                               \
        {{src, srcStep}, {dst, dstStep}, dstOffset, dstSize, spec, buffer, borderType});           \
  }                                                                                                \
  NuqStatus nuqiResizeCubic_##code##_C##channels##R_L(                                             \
      const T* src, int64_t srcStep, T* dst, int64_t dstStep, const NuqPointL* dstOffset,          \
      const NuqSizeL* dstSize, NuqBorderType borderType, const T*, const void* spec,               \
      void* buffer) {                                                                              \
    return resizeImage<channels, T>(                                                               \
        {{src, srcStep}, {dst, dstStep}, dstOffset, dstSize, spec, buffer, borderType});           \
  }
#define TYPE(code, T) \
  FORM(code, T, 1)    \
  FORM(code, T, 3)    \
  FORM(code, T, 4)

TYPE(8u, uint8_t)
TYPE(16u, uint16_t)
TYPE(16s, int16_t)
TYPE(32f, float)
