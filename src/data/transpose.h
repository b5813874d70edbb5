// Transposes regions of pixels with 1, 2, 3, 4, 6, 8, 12 or 16 bytes.
#pragma once

#include "core/image.h"

namespace nuqi {

// The size is that of the source. The destination has its width and height swapped.
template <int pixelBytes>
void transpose(Image<const char> src, Image<char> dst, const Region& region);

}  // namespace nuqi
