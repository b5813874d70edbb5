// What filters take of their work buffers, a multiple of 32 bytes from its start on. The calls use
// the same descriptions; a test holds these against the reported sizes.
#pragma once

#include "core/buffer.h"
#include "filter/mask.h"

namespace nuqi {

ByteCount extremumWorkBytes(NuqDataType type, Layout layout, const Region& region,
                            const Mask& mask);

// Of Sobel, Prewitt and Scharr filters whose mask has this side.
ByteCount derivativeWorkBytes(NuqDataType type, int side, const Region& region);

// The others copy small regions whole. This is the most for a region and any smaller one.
enum class LaplaceKind {
  Laplace,  // and Sharpen
  Hipass
};
ByteCount laplaceWorkBytes(LaplaceKind kind, int side, NuqDataType type, Layout layout,
                           const Region& region);

ByteCount gradientWorkBytes(int side, NuqDataType type, Layout layout, const Region& region);

}  // namespace nuqi
