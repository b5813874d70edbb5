// Resizing with a Lanczos filter.
#include <nuqi/resize_lanczos.h>

#include "core/float_environment.h"
#include "frame/alias.h"
#include "resize/spec.h"
#include "resize/weights.h"

namespace nuqi::resize {
namespace {

[[gnu::noinline]] void build(void* buffer, const Sizes& sizes, int lobes) {
  buildSpec(buffer, sizes, {nuqInterLanczos}, {2 * lobes, 2 * lobes}, [=](Axis& axis) {
    placeResults(axis, [&](int32_t i, double fraction) {
      // Room for the 6 weights of three lobes. With two lobes only the first 4 are copied to the
      // axis. More lobes would need a larger array.
      float weights[6];
      lanczosWeights(lobes, static_cast<float>(fraction), weights);
      for (int k = 0; k < 2 * lobes; ++k) axis.weight(i, k) = weights[k];
    });
  });
}

NuqStatus init(const Sizes& sizes, NuqDataType type, uint32_t lobes, void* spec, void* initBuffer) {
  // All arguments are evaluated before firstError is called, so checkSource may be given an
  // unsupported number of lobes. Doubled in 64 bits it cannot wrap around, as 0x80000000 would to
  // 0 in 32 bits.
  if (NuqStatus status =
          firstError(notNull(spec, initBuffer), sizes.check(),
                     lobes == 2 || lobes == 3 ? nuqOk : nuqErrNotSupported, checkType(type),
                     sizes.checkSource(2 * int64_t{lobes}), sizes.checkLimit())) {
    return status;
  }
  const FloatScope scope(smallToZero);
  // By now `lobes` is 2 or 3, so the conversion keeps its value.
  build(spec, sizes, static_cast<int>(lobes));
  return nuqOk;
}

}  // namespace
}  // namespace nuqi::resize

using namespace nuqi;

NuqStatus nuqiResizeLanczosInit_8u(NuqSize srcSize, NuqSize dstSize, uint32_t numLobes, void* spec,
                                   void* initBuffer) {
  return resize::init({srcSize, dstSize}, nuqDataType8u, numLobes, spec, initBuffer);
}
// The spec does not depend on the type, which init only checks, so one function can stand for all
// of these.
NUQI_ALIAS(nuqiResizeLanczosInit_16u, nuqiResizeLanczosInit_8u);
NUQI_ALIAS(nuqiResizeLanczosInit_16s, nuqiResizeLanczosInit_8u);
NUQI_ALIAS(nuqiResizeLanczosInit_32f, nuqiResizeLanczosInit_8u);
NuqStatus nuqiResizeLanczosInit_L(const NuqSizeL* srcSize, const NuqSizeL* dstSize,
                                  NuqDataType dataType, uint32_t numLobes, void* spec,
                                  void* initBuffer) {
  return resize::init({srcSize, dstSize}, dataType, numLobes, spec, initBuffer);
}
