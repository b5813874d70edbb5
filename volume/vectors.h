// Several registers of floats as one value.
#pragma once

#include "core/register.h"

namespace nuqi {

// All registers go the same way.
template <typename V, int n>
struct Vectors {
  V parts[n];

  template <typename PartAt>
  static NUQI_INLINE Vectors of(PartAt partAt) {
    Vectors all;
    for (int i = 0; i < n; ++i) all.parts[i] = partAt(i);
    return all;
  }
  friend NUQI_INLINE Vectors operator+(const Vectors& a, const Vectors& b) {
    return of([&](int i) NUQI_INLINE_LAMBDA { return a.parts[i] + b.parts[i]; });
  }
  friend NUQI_INLINE Vectors operator*(const Vectors& a, V b) {
    return of([&](int i) NUQI_INLINE_LAMBDA { return a.parts[i] * b; });
  }
  friend NUQI_INLINE Vectors operator/(const Vectors& a, V b) {
    return of([&](int i) NUQI_INLINE_LAMBDA { return a.parts[i] / b; });
  }
};

// Eight voxels in double precision.
using Doubles = Vectors<__m256d, 2>;

NUQI_INLINE __m256d toDoubles(__m256 floats, int half) {
  return _mm256_cvtps_pd(half == 0 ? _mm256_castps256_ps128(floats)
                                   : _mm256_extractf128_ps(floats, 1));
}

}  // namespace nuqi
