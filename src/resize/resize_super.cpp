// Reducing by super-sampling.
#include <nuqi/resize_super.h>

#include "frame/alias.h"
#include "resize/entries.h"
#include "resize/super.h"

namespace nuqi::resize {
namespace {

// Runs every check before touching memory, so a call that fails leaves it as it was. The data type
// takes part in checkType alone: buildSpec gets sizes and taps but no type, so the tables come out
// the same for every type.
NuqStatus init(const Sizes& sizes, NuqDataType type, void* memory) {
  if (NuqStatus status = firstError(notNull(memory), sizes.check(), sizes.checkReduced(),
                                    sizes.checkLimit(), checkType(type))) {
    return status;
  }
  buildSpec(memory, sizes, {nuqInterSuper}, superTaps(sizes), placeCovered);
  return nuqOk;
}

template <int channels, typename T>
NuqStatus resizeImage(const Arguments<T>& call) {
  return resizeTile(
      call, {nuqInterSuper}, [](const Tile<T>& tile) { resizeSuper(tile, channels); });
}

}  // namespace
}  // namespace nuqi::resize

using namespace nuqi;
using namespace nuqi::resize;

NuqStatus nuqiResizeSuperInit_8u(NuqSize srcSize, NuqSize dstSize, void* spec) {
  return init({srcSize, dstSize}, nuqDataType8u, spec);
}
// These names can share one function because the type that init receives has no effect beyond
// checkType. A change that makes the spec depend on the type would need separate functions here.
NUQI_ALIAS(nuqiResizeSuperInit_16u, nuqiResizeSuperInit_8u);
NUQI_ALIAS(nuqiResizeSuperInit_16s, nuqiResizeSuperInit_8u);
NUQI_ALIAS(nuqiResizeSuperInit_32f, nuqiResizeSuperInit_8u);
NuqStatus nuqiResizeSuperInit_L(const NuqSizeL* srcSize, const NuqSizeL* dstSize,
                                NuqDataType dataType, void* spec) {
  return init({srcSize, dstSize}, dataType, spec);
}

NUQI_RESIZE_ENTRIES(NUQI_RESIZE_PLAIN, Super, 8u, uint8_t)
NUQI_RESIZE_ENTRIES(NUQI_RESIZE_PLAIN, Super, 16u, uint16_t)
NUQI_RESIZE_ENTRIES(NUQI_RESIZE_PLAIN, Super, 16s, int16_t)
NUQI_RESIZE_ENTRIES(NUQI_RESIZE_PLAIN, Super, 32f, float)
