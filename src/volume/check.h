// What volumes, their cuboids and interpolations are checked for.
#pragma once

#include "core/check.h"
#include "volume/volume.h"

namespace nuqi {

inline NuqStatus notEmpty(const VolumeSize& size) {
  return size.isEmpty() ? nuqErrSize : nuqOk;
}

inline NuqStatus checkCuboid(const NuqCuboid& voi) {
  const bool isFine =
      voi.x >= 0 && voi.width > 0 && voi.y >= 0 && voi.height > 0 && voi.z >= 0 && voi.depth > 0;
  return isFine ? nuqOk : nuqErrSize;
}

inline bool beginsOutside(const NuqCuboid& voi, const VolumeSize& size) {
  return voi.x >= size.width || voi.y >= size.height || voi.z >= size.depth;
}

// Volumes know no flags beside the interpolation.
inline NuqStatus checkInterpolation(NuqInterpolation interpolation) {
  switch (interpolation) {
    case nuqInterNearest:
    case nuqInterLinear:
    case nuqInterLagrange:
    case nuqInterBSpline:
    case nuqInterCubic:
    case nuqInterCubicB05C03:
      return nuqOk;
    default:
      return nuqErrInterpolation;
  }
}

}  // namespace nuqi
