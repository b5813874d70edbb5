// Cosine transforms of any length, each scaled so that the inverse is its transpose.
//
// Two sequences are the real and the imaginary part of a complex one. Its even numbers forwards and
// then the odd ones backwards have a Fourier transform whose numbers k and length - k, turned by a
// part of a circle, are the cosine transform.
#pragma once

#include "transform/fourier_plan.h"
#include "transform/two_lines.h"

namespace nuqi {

struct CosinePlan {
  // Work buffers have this many bytes behind their first multiple of 64. Scratch memory is for
  // FourierPlan.
  CosinePlan(BufferAreas& areas, int64_t length, void* scratch, int64_t workBytes);

  FourierPlan fourier;
  const NuqComplex32f* turns;  // the cosine and the sine for each k up to the middle, scaled
  int64_t pairsAtOnce;         // for which there is work memory, up to 4

  // How many bytes of work pairs of lines take, from the first multiple of 64 on.
  int64_t workOf(int64_t pairs) const;
};

// The lines hold pixels of one to four channels, each of which is a sequence. The destination may
// be the source.
void transformCosineLines(const CosinePlan& plan, Fourier::Direction direction,
                          TwoLines<const float> src, TwoLines<float> dst, int64_t channels,
                          void* work);

}  // namespace nuqi
