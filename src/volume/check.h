// Checks of volumes, cuboids and interpolations.
#pragma once

#include "core/check.h"
#include "volume/volume.h"

namespace nuqi {

inline NuqStatus notEmpty(const VolumeSize& size) {
  return size.isEmpty() ? nuqErrSize : nuqOk;
}

// No volume is passed in, so this covers only the cuboid itself; beginsOutside compares its origin
// with a volume.
inline NuqStatus checkCuboid(const NuqCuboid& voi) {
  const bool isValid =
      voi.x >= 0 && voi.width > 0 && voi.y >= 0 && voi.height > 0 && voi.z >= 0 && voi.depth > 0;
  return isValid ? nuqOk : nuqErrSize;
}

// Negative origins pass as not outside, which checkCuboid rules out. With a width of 10, x = 9 is
// inside and x = 10 is outside.
inline bool beginsOutside(const NuqCuboid& voi, const VolumeSize& size) {
  return voi.x >= size.width || voi.y >= size.height || voi.z >= size.depth;
}

// For volumes, the interpolation can't be combined with flags.
inline NuqStatus checkInterpolation(NuqInterpolation interpolation) {
  // A flag added to one of these values matches no case and ends in the default.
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
