// How many bytes of their work buffers filters use, counted from the first address that is a
// multiple of 32; gradients count from the buffer's start. Calls lay out their buffers with the
// same code, and a test compares these sizes with the reported ones.
#pragma once

#include "core/buffer.h"
#include "filter/mask.h"

namespace nuqi {

ByteCount extremumWorkBytes(NuqDataType type, Layout layout, const Region& region,
                            const Mask& mask);

// For Sobel, Prewitt and Scharr filters with masks of side x side pixels.
ByteCount derivativeWorkBytes(NuqDataType type, int side, const Region& region);

// The filters below copy small regions whole, so smaller regions can need more memory than larger
// ones. The sizes returned suffice for the region and any smaller one.
enum class LaplaceKind {
  Laplace,  // and Sharpen
  Hipass
};
ByteCount laplaceWorkBytes(LaplaceKind kind, int side, NuqDataType type, Layout layout,
                           const Region& region);

ByteCount gradientWorkBytes(int side, NuqDataType type, Layout layout, const Region& region);

}  // namespace nuqi
