// Transposing regions of pixels of any size.
#pragma once

#include "core/image.h"

namespace nuqi {

// The region is the source's; the destination is as high as it is wide. Pixels have 1, 2, 3, 4, 6,
// 8, 12 or 16 bytes.
template <int pixelBytes>
void transpose(Image<const char> src, Image<char> dst, const Region& region);

}  // namespace nuqi
