// Volumes with a border around them, for filters.
#pragma once

#include "volume/volume.h"

namespace nuqi {

// Copies a volume into a larger one, which must have room for it. The border around it is filled
// with `value` or, if that is null, replicated from the nearest voxels.
template <typename T>
void copyBordered(const Volume<const T>& src, const VolumeSize& srcSize, const Volume<T>& dst,
                  const VolumeSize& dstSize, int64_t left, int64_t top, int64_t front,
                  const T* value);

}  // namespace nuqi
