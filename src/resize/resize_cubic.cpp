// Resizing by cubic interpolation.
#include <nuqi/resize_cubic.h>

#include "core/float_environment.h"
#include "frame/alias.h"
#include "resize/entries.h"
#include "resize/separable.h"
#include "resize/weights.h"

namespace nuqi::resize {
namespace {

// Both axes get four taps even when the image is reduced, so a strong reduction skips source
// pixels. The antialiasing variant stretches its filter instead.
[[gnu::noinline]] void build(void* memory, const Sizes& sizes, const Cubic& cubic) {
  buildSpec(memory, sizes, {nuqInterCubic}, {4, 4},
            [&](Axis& axis) { placeResults(axis, storeCubicWeights(axis, cubic)); });
}

NuqStatus init(const Sizes& sizes, NuqDataType type, float b, float c, void* spec,
               void* initBuffer) {
  // The source must have at least four pixels along each axis, as in the size query for this
  // filter. Null pointers are reported before any other error.
  if (NuqStatus status = firstError(notNull(spec, initBuffer), sizes.check(), sizes.checkSource(4),
                                    checkType(type), sizes.checkLimit())) {
    return status;
  }
  // Has to precede both the coefficients and the weights, which are computed in this mode. The
  // caller's mode returns at the end of the function.
  const FloatScope scope(flushSubnormals);
  build(spec, sizes, exactCubicOf(b, c));
  return nuqOk;
}

template <int channels, typename T>
NuqStatus resizeImage(const Arguments<T>& call) {
  // The kind has to agree with the one given to buildSpec.
  return resizeTile(
      call, {nuqInterCubic}, [](const Tile<T>& tile) { resizeSeparably(tile, channels); });
}

}  // namespace
}  // namespace nuqi::resize

using namespace nuqi;
using namespace nuqi::resize;

NuqStatus nuqiResizeCubicInit_8u(NuqSize srcSize, NuqSize dstSize, float valueB, float valueC,
                                 void* spec, void* initBuffer) {
  return init({srcSize, dstSize}, nuqDataType8u, valueB, valueC, spec, initBuffer);
}
// The weights don't depend on the pixel type, so one init serves all four.
NUQI_ALIAS(nuqiResizeCubicInit_16u, nuqiResizeCubicInit_8u);
NUQI_ALIAS(nuqiResizeCubicInit_16s, nuqiResizeCubicInit_8u);
NUQI_ALIAS(nuqiResizeCubicInit_32f, nuqiResizeCubicInit_8u);
NuqStatus nuqiResizeCubicInit_L(const NuqSizeL* srcSize, const NuqSizeL* dstSize,
                                NuqDataType dataType, float valueB, float valueC, void* spec,
                                void* initBuffer) {
  // Unlike above, the type comes from the caller and can fail checkType.
  return init({srcSize, dstSize}, dataType, valueB, valueC, spec, initBuffer);
}

NUQI_RESIZE_ENTRIES(NUQI_RESIZE_WITH_BORDER, Cubic, 8u, uint8_t)
NUQI_RESIZE_ENTRIES(NUQI_RESIZE_WITH_BORDER, Cubic, 16u, uint16_t)
NUQI_RESIZE_ENTRIES(NUQI_RESIZE_WITH_BORDER, Cubic, 16s, int16_t)
NUQI_RESIZE_ENTRIES(NUQI_RESIZE_WITH_BORDER, Cubic, 32f, float)
