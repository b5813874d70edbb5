// The sizes of specs and buffers for one-dimensional Fourier transforms. They are fixed, and
// whatever plans and their work need fits into them.
#pragma once

#include "core/buffer.h"

namespace nuqi {

struct FourierSizes {
  ByteCount spec = 0, scratch = 0, work = 0;

  // Rounded up to 64 bytes, with 64 more for aligning what isn't empty.
  FourierSizes withSlack() const;
};

// Tells the caller all three, or writes nothing where an int can't hold one.
NuqStatus reportSizes(const FourierSizes& sizes, int32_t* spec, int32_t* scratch, int32_t* work);

// Both queries include the slack.
//
// Powers of two. Plans and real sequences have limits of their own.
NuqStatus ownFftGetSize(bool isReal, int32_t order, NuqFftFlag flag, FourierSizes* sizes);

// Any length.
NuqStatus ownDftGetSize(bool isReal, int32_t length, NuqFftFlag flag, FourierSizes* sizes);

// The length of the transforms that stand in for one with a large prime factor.
int64_t convolutionLength(int64_t length);

}  // namespace nuqi
