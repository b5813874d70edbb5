// The sizes that are reported for the specs and buffers of one-dimensional Fourier transforms. They
// are fixed: callers rely on them. Plans and their work buffers fit into them.
#pragma once

#include "core/buffer.h"

namespace nuqi {

struct FourierSizes {
  ByteCount spec = 0, scratch = 0, work = 0;

  // Rounds each size up to a multiple of 64 bytes. Those that aren't 0 get 64 more bytes for
  // alignment.
  FourierSizes withSlack() const;
};

// Reports all three sizes to the caller. If one doesn't fit into an int, nothing is written.
NuqStatus reportSizes(const FourierSizes& sizes, int32_t* spec, int32_t* scratch, int32_t* work);

// Both queries include the bytes for alignment.
//
// For powers of two: up to 2^28 complex or 2^29 real values.
NuqStatus ownFftGetSize(bool isReal, int32_t order, NuqFftFlag flag, FourierSizes* sizes);

// For any length.
NuqStatus ownDftGetSize(bool isReal, int32_t length, NuqFftFlag flag, FourierSizes* sizes);

// The length of the convolution that replaces a transform whose length has a large prime factor.
int64_t convolutionLength(int64_t length);

}  // namespace nuqi
