// Orthonormal cosine transforms of any length: the inverse is the transpose.
//
// Two real sequences are transformed together, as the real and the imaginary parts of a complex
// one. Its even elements in ascending order, followed by the odd ones in descending order, go
// through a Fourier transform. Outputs k and length - k are then combined with the cosine and the
// sine of pi k / (2 length), which gives the outputs k and length - k of the cosine transform.
#pragma once

#include "transform/fourier_plan.h"
#include "transform/line_pair.h"

namespace nuqi {

struct CosinePlan {
  // `workBytes` is the size of the work buffers that calls will get, counted from their first
  // 64-byte boundary. The scratch memory is for FourierPlan.
  CosinePlan(BufferAreas& areas, int64_t length, void* scratch, int64_t workBytes);

  FourierPlan fourier;
  const NuqComplex32f* rotations;  // scaled cosines and sines, for k up to length / 2
  int64_t pairsAtOnce;             // of lines: as many as fit into the work buffer, up to 4

  // The bytes that a work buffer for this many pairs of lines needs, counted from its first 64-byte
  // boundary.
  int64_t workOf(int64_t pairs) const;
};

// The lines consist of pixels with one to four channels. Each channel is a sequence of its own. The
// destination may be the source.
void transformCosineLines(const CosinePlan& plan, Fourier::Direction direction,
                          LinePair<const float> src, LinePair<float> dst, int64_t channels,
                          void* work);

}  // namespace nuqi
