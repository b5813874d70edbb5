// Resizing by repeating or leaving out pixels.
#include <nuqi/resize_nearest.h>

#include "frame/alias.h"
#include "resize/spec.h"

namespace nuqi::resize {
namespace {

NuqStatus init(const Sizes& sizes, NuqDataType type, void* buffer) {
  if (NuqStatus status =
          firstError(notNull(buffer), sizes.check(), checkType(type), sizes.checkLimit())) {
    return status;
  }
  buildSpec(buffer, sizes, {nuqInterNearest}, {1, 1}, [](Axis& axis) {
    // A centre between two pixels belongs to the first one.
    const double scale = axis.scale();
    for (int32_t i = 0; i < axis.dstSize; ++i) {
      axis.index[i] = static_cast<int32_t>(std::fma(scale, i + 0.5, -1e-10));
    }
  });
  return nuqOk;
}

}  // namespace
}  // namespace nuqi::resize

using namespace nuqi;

NuqStatus nuqiResizeNearestInit_8u(NuqSize srcSize, NuqSize dstSize, void* spec) {
  return resize::init({srcSize, dstSize}, nuqDataType8u, spec);
}
NUQI_ALIAS(nuqiResizeNearestInit_16u, nuqiResizeNearestInit_8u);
NUQI_ALIAS(nuqiResizeNearestInit_16s, nuqiResizeNearestInit_8u);
NUQI_ALIAS(nuqiResizeNearestInit_32f, nuqiResizeNearestInit_8u);
NuqStatus nuqiResizeNearestInit_L(const NuqSizeL* srcSize, const NuqSizeL* dstSize,
                                  NuqDataType dataType, void* spec) {
  return resize::init({srcSize, dstSize}, dataType, spec);
}
