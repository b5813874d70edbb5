// The sizes of specs and buffers for one-dimensional Fourier transforms, as they have always been
// reported. Whatever plans and their work need fits into them.
#pragma once

#include "core/buffer.h"

namespace nuqi {

struct FourierSizes {
  ByteCount spec = 0, scratch = 0, work = 0;  // with what aligning them to 64 bytes may skip
};

// Powers of two. Plans and real sequences have limits of their own.
NuqStatus ownFftGetSize(bool isReal, int32_t order, NuqFftFlag flag, FourierSizes* sizes);

// Any length.
NuqStatus ownDftGetSize(bool isReal, int32_t length, NuqFftFlag flag, FourierSizes* sizes);

// The length of the transforms that stand in for one with a large prime factor.
int64_t convolutionLength(int64_t length);

}  // namespace nuqi
