// Transposing regions of pixels of 1, 2 or 4 bytes.
#pragma once

#include "core/image.h"

namespace nuqi {

// The region is the source's; the destination is as high as it is wide.
template <int pixelBytes>
void transpose(Image<const char> src, Image<char> dst, const Region& region);

}  // namespace nuqi
