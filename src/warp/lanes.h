// Registers that hold one value for each of several source points: eight floats or, for images of
// doubles, four doubles.
//
// A sampler (warp/sample_points.h) locates the block of pixels around each point, loads these
// blocks row by row for all points at once (warp/blocks.h), computes one channel after the other
// and stores the results (warp/results.h).
#pragma once

#include <type_traits>

#include "core/image.h"
#include "core/register.h"

namespace nuqi::warp {

// The type that images of T are interpolated in. The maps of a remap have it, too.
template <typename T>
using RealOf = std::conditional_t<std::is_same_v<T, double>, double, float>;
template <typename T>
constexpr int lanesOf = 32 / sizeof(RealOf<T>);
template <typename T>
constexpr int allLanes = (1 << lanesOf<T>)-1;

template <typename T>
using Reals = std::conditional_t<std::is_same_v<T, double>, __m256d, __m256>;
// Column and row indices.
template <typename T>
using Integers = std::conditional_t<std::is_same_v<T, double>, __m128i, __m256i>;

// Truncates towards zero.
NUQI_INLINE __m256i toIntegers(__m256 reals) {
  return _mm256_cvttps_epi32(reals);
}
NUQI_INLINE __m128i toIntegers(__m256d reals) {
  return _mm256_cvttpd_epi32(reals);
}
NUQI_INLINE __m256 toReals(__m256i integers) {
  return _mm256_cvtepi32_ps(integers);
}
NUQI_INLINE __m256d toReals(__m128i integers) {
  return _mm256_cvtepi32_pd(integers);
}

NUQI_INLINE __m256i limit(__m256i value, int32_t lowest, int32_t highest) {
  return _mm256_max_epi32(
      _mm256_min_epi32(value, _mm256_set1_epi32(highest)), _mm256_set1_epi32(lowest));
}
NUQI_INLINE __m128i limit(__m128i value, int32_t lowest, int32_t highest) {
  return _mm_max_epi32(_mm_min_epi32(value, _mm_set1_epi32(highest)), _mm_set1_epi32(lowest));
}

NUQI_INLINE __m256i moved(__m256i value, int32_t distance) {
  return _mm256_add_epi32(value, _mm256_set1_epi32(distance));
}
NUQI_INLINE __m128i moved(__m128i value, int32_t distance) {
  return _mm_add_epi32(value, _mm_set1_epi32(distance));
}

// The distance from a nearby pixel to each point. From 2^24 on, floats can't represent odd
// integers. So if the image isn't small (Blocks::hasSmallOffsets), only the pixel that the point
// lies in is subtracted as a float, and the distance between the two pixels is computed in
// integers.
NUQI_INLINE __m256 offsetFrom(__m256 points, __m256i pixels, bool isSmall) {
  if (isSmall) return points - toReals(pixels);
  const __m256i containing = toIntegers(points);
  return (points - toReals(containing)) - toReals(_mm256_sub_epi32(pixels, containing));
}
NUQI_INLINE __m256d offsetFrom(__m256d points, __m128i pixels, bool) {
  return points - toReals(pixels);
}

// Whether floats represent the indices of all pixels around these points exactly. From 2^24 on,
// they have no odd integers. `last` is the index of the last pixel.
NUQI_INLINE bool floatsResolvePixels(__m256 points, int32_t last) {
  const __m256 limit = _mm256_set1_ps(0x1p24f);
  return last < 1 << 24 || _mm256_movemask_ps(_mm256_cmp_ps(points, limit, _CMP_GE_OQ)) == 0;
}

// Lane masks: all bits of a lane are set, or all are clear.
NUQI_INLINE __m256 areEqual(__m256i a, __m256i b) {
  return _mm256_castsi256_ps(_mm256_cmpeq_epi32(a, b));
}
NUQI_INLINE __m256d areEqual(__m128i a, __m128i b) {
  return _mm256_castsi256_pd(_mm256_cvtepi32_epi64(_mm_cmpeq_epi32(a, b)));
}
NUQI_INLINE __m256 both(__m256 a, __m256 b) {
  return _mm256_and_ps(a, b);
}
NUQI_INLINE __m256d both(__m256d a, __m256d b) {
  return _mm256_and_pd(a, b);
}
NUQI_INLINE __m256 choose(__m256 mask, __m256 chosen, __m256 other) {
  return _mm256_blendv_ps(other, chosen, mask);
}
NUQI_INLINE __m256d choose(__m256d mask, __m256d chosen, __m256d other) {
  return _mm256_blendv_pd(other, chosen, mask);
}

// Pairs of 16-bit integers for _mm256_madd_epi16, with `first` in the low half of each 32-bit lane.
NUQI_INLINE __m256i pairsOf(__m256i first, __m256i second) {
  return _mm256_blend_epi16(first, _mm256_slli_epi32(second, 16), 0xAA);
}

// A bit for each integer from `lowest` to `highest`, inclusive. Bits above those of the lanes are
// set, too.
NUQI_INLINE int bitsWithin(__m256i value, int32_t lowest, int32_t highest) {
  const __m256i outside = _mm256_or_si256(_mm256_cmpgt_epi32(_mm256_set1_epi32(lowest), value),
                                          _mm256_cmpgt_epi32(value, _mm256_set1_epi32(highest)));
  return ~_mm256_movemask_ps(_mm256_castsi256_ps(outside));
}
NUQI_INLINE int bitsWithin(__m128i value, int32_t lowest, int32_t highest) {
  const __m128i outside = _mm_or_si128(_mm_cmplt_epi32(value, _mm_set1_epi32(lowest)),
                                       _mm_cmpgt_epi32(value, _mm_set1_epi32(highest)));
  return ~_mm_movemask_ps(_mm_castsi128_ps(outside));
}

// The lane mask for a mask with one bit per point.
template <typename T>
NUQI_INLINE Reals<T> maskOf(int bits) {
  if constexpr (lanesOf<T> == 4) {
    const __m256i each = _mm256_setr_epi64x(1, 2, 4, 8);
    return _mm256_castsi256_pd(
        _mm256_cmpeq_epi64(_mm256_and_si256(_mm256_set1_epi64x(bits), each), each));
  } else {
    const __m256i each = _mm256_setr_epi32(1, 2, 4, 8, 16, 32, 64, 128);
    return _mm256_castsi256_ps(
        _mm256_cmpeq_epi32(_mm256_and_si256(_mm256_set1_epi32(bits), each), each));
  }
}

NUQI_INLINE int signBits(__m256 reals) {
  return _mm256_movemask_ps(reals);
}
NUQI_INLINE int signBits(__m256d reals) {
  return _mm256_movemask_pd(reals);
}

}  // namespace nuqi::warp
