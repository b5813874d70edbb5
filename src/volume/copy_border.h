// Volumes with a border around them, for filters.
#pragma once

#include "volume/volume.h"

namespace nuqi {

// Copies a volume to a place in a larger one, which must hold it. Around it lies the value, or,
// where there is none, whatever voxel is nearest.
template <typename T>
void copyBordered(const Volume<const T>& src, const VolumeSize& srcSize, const Volume<T>& dst,
                  const VolumeSize& dstSize, int64_t left, int64_t top, int64_t front,
                  const T* value);

}  // namespace nuqi
