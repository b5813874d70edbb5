// Reducing by super-sampling.
#include <nuqi/resize_super.h>

#include <algorithm>

#include "frame/alias.h"
#include "resize/entries.h"
#include "resize/super.h"

namespace nuqi::resize {
// Fills the table for one period, dstUnits results over srcUnits pixels. Weights are the covered
// parts of pixels and add up to the scale, not to 1. With 5 pixels, 2 results and 3 taps, result 0
// gets 1, 1, 0.5 of pixels 0 to 2, and result 1 gets 0.5, 1, 1 of pixels 2 to 4.
void placeCovered(Axis& axis) {
  const double scale = axis.scale();
  // What rounding leaves over becomes exactly 0, because sumRows leaves out a row only if its
  // weight equals 0.
  auto set = [&, entry = 0](int32_t pixel, double covered) mutable {
    axis.index[entry] = std::min(pixel, axis.srcUnits - 1);
    axis.weights[entry++] = covered > 1e-7 ? static_cast<float>(covered) : 0;
  };
  double first = 1;  // what the result before has left of its last pixel
  for (int32_t i = 0; i < axis.dstUnits; ++i) {
    int32_t pixel = static_cast<int32_t>(scale * i), tap = 1;
    set(pixel++, first);
    double rest = scale - first;
    // Pixels that are covered whole. The last tap is kept for what remains.
    for (; tap < axis.taps - 1 && rest >= 1; ++tap, --rest) set(pixel++, 1);
    // The next result needs `first`, so results must be done in rising order. The pixel no longer
    // moves on: entries after the last covered part repeat it with weight 0.
    for (first = 1 - rest; tap < axis.taps; ++tap, rest = 0) {
      set(pixel, pixel < axis.srcUnits ? rest : 0);
    }
  }
}

namespace {

NuqStatus init(const Sizes& sizes, NuqDataType type, void* buffer) {
  if (NuqStatus status = firstError(notNull(buffer), sizes.check(), sizes.checkReduced(),
                                    sizes.checkLimit(), checkType(type))) {
    return status;
  }
  const TapCounts taps = {superTaps(sizes.src.height, sizes.dst.height),
                          superTaps(sizes.src.width, sizes.dst.width)};
  // The weights are floats whatever the type of the image, and the type isn't passed on, so one
  // spec serves all the aliases below.
  buildSpec(buffer, sizes, {nuqInterSuper}, taps, placeCovered);
  return nuqOk;
}

template <int channels, typename T>
NuqStatus resizeImage(const Arguments<T>& call) {
  return resizeTile(call, {nuqInterSuper}, resizeSuper<channels, T>);
}

}  // namespace
}  // namespace nuqi::resize

using namespace nuqi;
using namespace nuqi::resize;

NuqStatus nuqiResizeSuperInit_8u(NuqSize srcSize, NuqSize dstSize, void* spec) {
  return init({srcSize, dstSize}, nuqDataType8u, spec);
}
NUQI_ALIAS(nuqiResizeSuperInit_16u, nuqiResizeSuperInit_8u);
NUQI_ALIAS(nuqiResizeSuperInit_16s, nuqiResizeSuperInit_8u);
NUQI_ALIAS(nuqiResizeSuperInit_32f, nuqiResizeSuperInit_8u);
NuqStatus nuqiResizeSuperInit_L(const NuqSizeL* srcSize, const NuqSizeL* dstSize,
                                NuqDataType dataType, void* spec) {
  return init({srcSize, dstSize}, dataType, spec);
}

RESIZE_ENTRIES(RESIZE_PLAIN, Super, 8u, uint8_t)
RESIZE_ENTRIES(RESIZE_PLAIN, Super, 16u, uint16_t)
RESIZE_ENTRIES(RESIZE_PLAIN, Super, 16s, int16_t)
RESIZE_ENTRIES(RESIZE_PLAIN, Super, 32f, float)
