// Resizing with a Lanczos filter.
#include <nuqi/resize_lanczos.h>

#include "core/float_environment.h"
#include "frame/alias.h"
#include "resize/entries.h"
#include "resize/separable.h"
#include "resize/weights.h"

namespace nuqi::resize {
namespace {

// Sets up and applies Lanczos filters with two or three lobes. The init entries check their
// arguments and let build write the positions and weights of 2 * lobes taps per axis, 4 or 6, into
// the caller's spec. The image entries go through resizeTile with the same filter kind, so the
// spec has to be initialized first.
[[gnu::noinline]] void build(void* memory, const Sizes& sizes, int lobes) {
  buildSpec(memory, sizes, {nuqInterLanczos}, {2 * lobes, 2 * lobes},
            [](Axis& axis) { placeResults(axis, storeLanczosWeights(axis)); });
}

NuqStatus init(const Sizes& sizes, NuqDataType type, uint32_t lobes, void* spec, void* initBuffer) {
  // All arguments are evaluated before the call, so 2 * lobes is computed even for unsupported
  // counts. 2147483648 lobes would wrap around to 0 in 32 bits.
  if (NuqStatus status = firstError(
          notNull(spec, initBuffer), sizes.check(),
          lobes == 2 || lobes == 3 ? nuqOk : nuqErrNotSupported, checkType(type),
          sizes.checkSource(2 * int64_t{lobes}), sizes.checkLimit())) {
    return status;
  }
  // Has to come before build, which computes the weights in this floating-point mode.
  const FloatScope scope(flushSubnormals);
  build(spec, sizes, static_cast<int>(lobes));
  return nuqOk;
}

template <int channels, typename T>
NuqStatus resizeImage(const Arguments<T>& call) {
  return resizeTile(
      call, {nuqInterLanczos}, [](const Tile<T>& tile) { resizeSeparably(tile, channels); });
}

}  // namespace
}  // namespace nuqi::resize

using namespace nuqi;
using namespace nuqi::resize;

NuqStatus nuqiResizeLanczosInit_8u(NuqSize srcSize, NuqSize dstSize, uint32_t numLobes, void* spec,
                                   void* initBuffer) {
  return init({srcSize, dstSize}, nuqDataType8u, numLobes, spec, initBuffer);
}
// The type is only checked and never reaches build, so one function serves these types too.
NUQI_ALIAS(nuqiResizeLanczosInit_16u, nuqiResizeLanczosInit_8u);
NUQI_ALIAS(nuqiResizeLanczosInit_16s, nuqiResizeLanczosInit_8u);
NUQI_ALIAS(nuqiResizeLanczosInit_32f, nuqiResizeLanczosInit_8u);
NuqStatus nuqiResizeLanczosInit_L(const NuqSizeL* srcSize, const NuqSizeL* dstSize,
                                  NuqDataType dataType, uint32_t numLobes, void* spec,
                                  void* initBuffer) {
  return init({srcSize, dstSize}, dataType, numLobes, spec, initBuffer);
}

NUQI_RESIZE_ENTRIES(NUQI_RESIZE_WITH_BORDER, Lanczos, 8u, uint8_t)
NUQI_RESIZE_ENTRIES(NUQI_RESIZE_WITH_BORDER, Lanczos, 16u, uint16_t)
NUQI_RESIZE_ENTRIES(NUQI_RESIZE_WITH_BORDER, Lanczos, 16s, int16_t)
NUQI_RESIZE_ENTRIES(NUQI_RESIZE_WITH_BORDER, Lanczos, 32f, float)
