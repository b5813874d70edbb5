// The median of three planes.
#include <nuqi/median_of_planes.h>

#include "core/check.h"
#include "core/rows.h"

using namespace nuqi;

NuqStatus nuqiMedian_8u_P3C1R(const uint8_t* const* src, int32_t srcStep, uint8_t* dst,
                              int32_t dstStep, NuqSize roiSize) {
  if (NuqStatus status = firstError(notNull(src, dst), notEmpty(roiSize))) return status;
  // Reads the entries of src, so it has to follow the check of src itself.
  if (NuqStatus status = notNull(src[0], src[1], src[2])) return status;
  const auto plane = [=](int i) { return Image<const uint8_t>{src[i], srcStep}; };
  // Clamps c between the smaller and the larger of a and b: 5, 9 and 7 give min(max(5, 7), 9) = 7.
  mapElements(
      Image<uint8_t>{dst, dstStep}, roiSize.width, roiSize.height,
      [](auto a, auto b, auto c)
          NUQI_INLINE_LAMBDA { return minimum(maximum(minimum(a, b), c), maximum(a, b)); },
      plane(0), plane(1), plane(2));
  return nuqOk;
}
