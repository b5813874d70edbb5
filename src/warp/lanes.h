// Source points side by side: eight as floats, or four as doubles for images of doubles.
//
// A sampler (warp/sample_points.h) finds the block of pixels that each point needs, loads it row by
// row for all points at once (warp/blocks.h), computes one channel after the other and writes the
// results (warp/results.h).
#pragma once

#include <type_traits>

#include "core/image.h"
#include "core/register.h"

namespace nuqi::warp {

// What images of T are computed with, the coordinates of their points too.
template <typename T>
using RealOf = std::conditional_t<std::is_same_v<T, double>, double, float>;
template <typename T>
constexpr int lanesOf = 32 / sizeof(RealOf<T>);
template <typename T>
constexpr int allLanes = (1 << lanesOf<T>)-1;

template <typename T>
using Reals = std::conditional_t<std::is_same_v<T, double>, __m256d, __m256>;
// Columns and rows.
template <typename T>
using Integers = std::conditional_t<std::is_same_v<T, double>, __m128i, __m256i>;

// Fractions are cut off.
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

// How far points lie behind pixels close to them. From 2^24 on floats have no odd numbers: in an
// image that isn't small only the pixel that a point lies in is taken off as a float, and what is
// left to the other one as an integer.
NUQI_INLINE __m256 behind(__m256 points, __m256i pixels, bool isSmall) {
  if (isSmall) return points - toReals(pixels);
  const __m256i own = toIntegers(points);
  return (points - toReals(own)) - toReals(_mm256_sub_epi32(pixels, own));
}
NUQI_INLINE __m256d behind(__m256d points, __m128i pixels, bool) {
  return points - toReals(pixels);
}

// Whether floats hold the pixels around these points, of which none lies behind the last one: from
// 2^24 on they have no odd numbers.
NUQI_INLINE bool holdPixels(__m256 points, int32_t last) {
  const __m256 limit = _mm256_set1_ps(0x1p24f);
  return last < 1 << 24 || _mm256_movemask_ps(_mm256_cmp_ps(points, limit, _CMP_GE_OQ)) == 0;
}

// Masks are reals whose bits are all set or all clear.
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

// Integers of 16 bits, two by two, for sums of products. The first ones are below.
NUQI_INLINE __m256i pairsOf(__m256i first, __m256i second) {
  return _mm256_blend_epi16(first, _mm256_slli_epi32(second, 16), 0xAA);
}

// A bit for each integer between two others or equal to one.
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

// The mask whose points have their bits set.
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
