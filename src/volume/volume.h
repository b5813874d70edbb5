// Volumes as all function families see them: planes of rows, whose addresses are computed in 64
// bits.
#pragma once

#include "core/image.h"

namespace nuqi {

// A volume with a constant step from plane to plane.
template <typename T>
struct Volume {
  T* voxels;
  int64_t planeStep, rowStep;  // bytes

  Image<T> plane(int64_t z) const { return {Image<T>{voxels, planeStep}.row(z), rowStep}; }
};

// A volume whose planes may be anywhere, given by an array of addresses.
template <typename T>
struct PlaneArray {
  T* const* planes;
  int64_t rowStep;

  Image<T> plane(int64_t z) const { return {planes[z], rowStep}; }
};

// Either of them, addressed relative to one of its voxels.
template <typename Whole>
struct VolumePart {
  Whole whole;
  int64_t x, y, z;

  auto plane(int64_t k) const {
    auto plane = whole.plane(z + k);
    plane.pixels = plane.row(y) + x;
    return plane;
  }
};

// Some functions round steps down to a whole number of elements.
template <typename T>
constexpr int64_t wholeStep(int64_t step) {
  return step & -static_cast<int64_t>(sizeof(T));
}

struct VolumeSize {
  int64_t width, height, depth;

  VolumeSize(int64_t volumeWidth, int64_t volumeHeight, int64_t volumeDepth)
      : width(volumeWidth), height(volumeHeight), depth(volumeDepth) {}
  VolumeSize(const NuqVolumeSize& size) : VolumeSize(size.width, size.height, size.depth) {}
  VolumeSize(const NuqVolumeSizeL& size) : VolumeSize(size.width, size.height, size.depth) {}

  Region plane() const { return {width, height}; }
  bool isEmpty() const { return width < 1 || height < 1 || depth < 1; }
};

}  // namespace nuqi
