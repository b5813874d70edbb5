// Samples volumes at any points, eight at a time. Remaps have points in floats, warps in doubles:
// these are compared and truncated in their own precision, and everything else is computed in
// floats.
//
// Only points within a cuboid are sampled. Cubic interpolation also reads voxels in front of it.
#pragma once

#include "core/vectors.h"
#include "volume/check.h"
#include "volume/cubic_table.h"
#include "warp/blocks.h"

namespace nuqi {

// Eight points. V holds one coordinate of each, as __m256 or Doubles.
template <typename V>
struct Points {
  V x, y, z;
};

NUQI_INLINE __m256i joinHalves(__m128i low, __m128i high) {
  return _mm256_set_m128i(high, low);
}
NUQI_INLINE __m256i truncate(__m256 positions) {
  return _mm256_cvttps_epi32(positions);
}
// Rounds in the caller's rounding mode.
NUQI_INLINE __m256i nearest(__m256 positions) {
  return _mm256_cvtps_epi32(positions);
}
NUQI_INLINE __m256 toSingle(__m256 positions) {
  return positions;
}

// The first and the last voxel along an axis.
struct Span {
  int32_t first, last;

  // A bit for each position outside. NaNs count as outside, too, unless takesNaNs is set.
  template <bool takesNaNs>
  NUQI_INLINE int outside(__m256 positions) const {
    return _mm256_movemask_ps(_mm256_or_ps(
        _mm256_cmp_ps(positions, _mm256_set1_ps(static_cast<float>(first)),
                      takesNaNs ? _CMP_LT_OQ : _CMP_NGE_UQ),
        _mm256_cmp_ps(positions, _mm256_set1_ps(static_cast<float>(last)),
                      takesNaNs ? _CMP_GT_OQ : _CMP_NLE_UQ)));
  }
  // Warps accumulate their points. Those that rounding errors put just outside count as being on
  // the first or last voxel.
  template <bool>
  NUQI_INLINE int outside(const Doubles& positions) const {
    constexpr double tolerance = 1e-8;
    const auto bits = [this](__m256d part) NUQI_INLINE_LAMBDA {
      return _mm256_movemask_pd(_mm256_or_pd(
          _mm256_cmp_pd(part, _mm256_set1_pd(first - tolerance), _CMP_NGE_UQ),
          _mm256_cmp_pd(part, _mm256_set1_pd(last + tolerance), _CMP_NLE_UQ)));
    };
    return bits(positions.parts[0]) | bits(positions.parts[1]) << 4;
  }

  // The voxel at or before a point, but never one in front of the first voxel.
  NUQI_INLINE __m256i before(__m256 positions) const { return truncate(positions); }
  NUQI_INLINE __m256i before(const Doubles& positions) const {
    return _mm256_max_epi32(truncate(positions), _mm256_set1_epi32(first));
  }
};

struct Bounds3D {
  Span x, y, z;

  // The bounds of a cuboid that begins inside the volume, clipped to the volume.
  Bounds3D(const NuqCuboid& voi, const VolumeSize& size)
      : x(clip(voi.x, voi.width, size.width)),
        y(clip(voi.y, voi.height, size.height)),
        z(clip(voi.z, voi.depth, size.depth)) {}

 private:
  static Span clip(int32_t begin, int32_t count, int64_t size) {
    return {begin, static_cast<int32_t>(std::min(int64_t{begin} + count, size) - 1)};
  }
};

// The planes of eight voxels, and their offsets within these: the sums are the addresses.
struct Planes {
  alignas(32) int64_t addresses[8];

  template <typename Source>
  NUQI_INLINE Planes(const Source& src, __m256i plane) {
    alignas(32) int32_t z[8];
    Register<int32_t>{plane}.store(z);
    for (int i = 0; i < 8; ++i) addresses[i] = reinterpret_cast<int64_t>(src.plane(z[i]).pixels);
  }
};
struct Offsets {
  alignas(32) int64_t bytes[8];

  template <typename Source>
  NUQI_INLINE Offsets(const Source& src, __m256i column, __m256i row) {
    alignas(32) int32_t x[8], y[8];
    Register<int32_t>{column}.store(x);
    Register<int32_t>{row}.store(y);
    constexpr int64_t size = sizeof(*src.plane(0).pixels);
    for (int i = 0; i < 8; ++i) bytes[i] = x[i] * size + y[i] * src.rowStep;
  }
};
template <typename T>
NUQI_INLINE warp::Blocks<T, Layout::C1> blocksAt(const Planes& planes, const Offsets& offsets,
                                                 int64_t rowStep) {
  return {rowStep, [&](int i) NUQI_INLINE_LAMBDA {
            return reinterpret_cast<const char*>(planes.addresses[i] + offsets.bytes[i]);
          }};
}

template <typename T, typename Source>
struct Nearest3D {
  static constexpr bool takesNaNs = false;
  Source src;
  Bounds3D bounds;

  template <typename V>
  NUQI_INLINE void operator()(const Points<V>& points, T* dst, int written) const {
    const auto voxels = [](const V& positions, const Span& span) NUQI_INLINE_LAMBDA {
      return warp::limit(nearest(positions), span.first, span.last);
    };
    const Planes planes(src, voxels(points.z, bounds.z));
    const Offsets offsets(src, voxels(points.x, bounds.x), voxels(points.y, bounds.y));
    warp::copyPixels(blocksAt<T>(planes, offsets, src.rowStep), dst, written);
  }
};

template <typename T, typename Source>
struct Linear3D {
  static constexpr bool takesNaNs = false;
  Source src;
  Bounds3D bounds;

  template <typename V>
  NUQI_INLINE void operator()(const Points<V>& points, T* dst, int written) const {
    const Pair<V> x(points.x, bounds.x), y(points.y, bounds.y), z(points.z, bounds.z);
    const Offsets offsets(src, x.first, y.first);
    const auto alongX = [&](const auto& blocks, int end) NUQI_INLINE_LAMBDA {
      const typename warp::Blocks<T, Layout::C1>::template Row<2> row(blocks, end);
      const __m256 a = x.ends[0] == 0 ? row[0] : row[1], b = x.ends[1] == 0 ? row[0] : row[1];
      return fma(x.fraction, b, (1 - x.fraction) * a);
    };
    const auto alongY = [&](int end) NUQI_INLINE_LAMBDA {
      const Planes planes(src, _mm256_add_epi32(z.first, _mm256_set1_epi32(end)));
      const auto blocks = blocksAt<T>(planes, offsets, src.rowStep);
      const __m256 a = alongX(blocks, y.ends[0]), b = alongX(blocks, y.ends[1]);
      return fma(a, 1 - y.fraction, y.fraction * b);
    };
    const __m256 a = alongY(z.ends[0]), b = alongY(z.ends[1]);
    const __m256 value = (1 - z.fraction) * a + z.fraction * b;
    warp::storePixels<T, Layout::C1>(dst, written, [=](int) NUQI_INLINE_LAMBDA { return value; });
  }

 private:
  // Two neighbouring voxels along an axis, and the positions of the points between them. Points on
  // the last voxel belong to the pair that ends there. If the cuboid is one voxel thick, both ends
  // are that voxel.
  template <typename V>
  struct Pair {
    __m256i first;
    __m256 fraction;
    int ends[2] = {0, 1};

    NUQI_INLINE Pair(const V& positions, const Span& span)
        : first(warp::limit(span.before(positions), 0, span.last - 1)),
          fraction(_mm256_max_ps(__m256{}, toSingle(positions) - _mm256_cvtepi32_ps(first))) {
      if (span.first == span.last) ends[0] = ends[1] = span.last > 0;
    }
  };
};

// Points near the faces of the cuboid, where some of the four voxels along an axis are missing,
// have another summation order and another rounding than inner ones.
template <typename T, typename Source>
struct Cubic3D {
  static constexpr bool takesNaNs = true;
  Source src;
  Bounds3D bounds;
  const CubicTable& table;

  template <typename V>
  NUQI_INLINE void operator()(const Points<V>& points, T* dst, int written) const {
    const Axis x(table, bounds.x.before(points.x), toSingle(points.x), bounds.x),
        y(table, bounds.y.before(points.y), toSingle(points.y), bounds.y),
        z(table, bounds.z.before(points.z), toSingle(points.z), bounds.z);
    const int inner = written & x.inner & y.inner & z.inner, others = written & ~inner;
    if (inner != 0) sum<false>(x, y, z, dst, inner);
    if (others != 0) sum<true>(x, y, z, dst, others);
  }

 private:
  struct Axis {
    __m256i taps[4];
    CubicWeights weights;
    int inner;  // a bit for each point

    // In front of the volume, the first voxel is replicated; behind the cuboid, its last one.
    // Points before the second voxel of the volume are an exception: their taps are always the
    // first three voxels, even beyond the end of the cuboid.
    NUQI_INLINE Axis(const CubicTable& table, __m256i voxel, __m256 positions, const Span& span)
        : weights(table, positions - _mm256_cvtepi32_ps(voxel)) {
      const __m256i last = _mm256_set1_epi32(span.last), one = _mm256_set1_epi32(1);
      const __m256i isFirst = _mm256_cmpgt_epi32(one, voxel);
      const __m256i isInner =
          _mm256_andnot_si256(isFirst, _mm256_cmpgt_epi32(_mm256_sub_epi32(last, one), voxel));
      inner = _mm256_movemask_ps(_mm256_castsi256_ps(isInner));
      // Points outside the cuboid must have taps inside it, too.
      const __m256i limited = _mm256_min_epi32(voxel, _mm256_set1_epi32(std::max(span.last, 1)));
      for (int k = 0; k < 4; ++k) {
        const __m256i tap = _mm256_add_epi32(limited, _mm256_set1_epi32(k - 1));
        taps[k] = _mm256_blendv_epi8(
            _mm256_min_epi32(tap, last), _mm256_set1_epi32(std::max(k - 1, 0)), isFirst);
      }
    }
  };

  // For each point, four neighbouring voxels of a row that contain its taps.
  struct Columns {
    bool areInOrder;  // the taps are these voxels, at least for all points that are written
    __m256i first, offsets[4];

    NUQI_INLINE Columns(const Axis& x, int32_t last, int written)
        : areInOrder((written & ~x.inner) == 0),
          first(_mm256_min_epi32(x.taps[0], _mm256_set1_epi32(std::max(last - 3, 0)))) {
      for (int k = 0; k < 4; ++k) offsets[k] = _mm256_sub_epi32(x.taps[k], first);
    }

    template <typename Row>
    NUQI_INLINE __m256 tap(const Row& row, int k) const {
      if (areInOrder) return row[k];
      __m256 value = row[0];
      for (int i = 1; i < 4; ++i) {
        const __m256i isHere = _mm256_cmpeq_epi32(offsets[k], _mm256_set1_epi32(i));
        value = _mm256_blendv_ps(value, row[i], _mm256_castsi256_ps(isHere));
      }
      return value;
    }
  };

  template <bool isEdge>
  void sum(const Axis& x, const Axis& y, const Axis& z, T* dst, int written) const {
    const Columns columns(x, bounds.x.last, written);
    const auto offsets = [&](int k) { return Offsets(src, columns.first, y.taps[k]); };
    const Offsets rows[] = {offsets(0), offsets(1), offsets(2), offsets(3)};
    const auto& [w0, w1, w2, w3] = x.weights.taps;
    __m256 sums[4];
    for (int k = 0; k < 4; ++k) {
      const Planes planes(src, z.taps[k]);
      __m256 s[4];
      for (int j = 0; j < 4; ++j) {
        const typename warp::Blocks<T, Layout::C1>::template Row<4> row(
            blocksAt<T>(planes, rows[j], 0), 0);
        if constexpr (isEdge) {
          s[j] = fma(columns.tap(row, 1), w1, columns.tap(row, 2) * w2) +
                 fma(columns.tap(row, 0), w0, columns.tap(row, 3) * w3);
        } else {
          s[j] = (row[0] * w0 + row[1] * w1) + (row[2] * w2 + row[3] * w3);
        }
      }
      const auto& w = y.weights.taps;
      sums[k] = isEdge ? inOrder(s, w) : (s[0] * w[0] + s[1] * w[1]) + (s[2] * w[2] + s[3] * w[3]);
    }
    const auto& w = z.weights.taps;
    warp::storePixels<T, Layout::C1>(dst, written, [&](int) NUQI_INLINE_LAMBDA {
      if constexpr (!isEdge) {
        return fma(sums[0], w[0], sums[2] * w[2]) + fma(sums[1], w[1], sums[3] * w[3]);
      } else if constexpr (std::is_floating_point_v<T>) {
        return inOrder(sums, w);
      } else {
        return roundHalfUp(inOrder(sums, w));
      }
    });
  }

  static NUQI_INLINE __m256 inOrder(const __m256 (&s)[4], const __m256 (&w)[4]) {
    return fma(s[3], w[3], fma(s[2], w[2], fma(s[0], w[0], s[1] * w[1])));
  }

  // Rounds half up, and also what is up to 1e-7 below a half.
  static NUQI_INLINE __m256i roundHalfUp(__m256 values) {
    const auto half = [=](int i) NUQI_INLINE_LAMBDA {
      return _mm256_cvttpd_epi32(toDoubles(values, i) + 0.5000001);
    };
    return joinHalves(half(0), half(1));
  }
};

// Replaces the positions of points that aren't written by that of the first voxel. They may be so
// far outside that computing with them would raise floating-point exceptions.
NUQI_INLINE __m256 onlyWritten(__m256 positions, const Span& span, __m256i written) {
  return _mm256_blendv_ps(
      _mm256_set1_ps(static_cast<float>(span.first)), positions, _mm256_castsi256_ps(written));
}
NUQI_INLINE Doubles onlyWritten(const Doubles& positions, const Span& span, __m256i written) {
  const auto half = [&](int i, __m128i isWritten) NUQI_INLINE_LAMBDA {
    return _mm256_blendv_pd(_mm256_set1_pd(span.first), positions.parts[i],
                            _mm256_castsi256_pd(_mm256_cvtepi32_epi64(isWritten)));
  };
  return {half(0, _mm256_castsi256_si128(written)), half(1, _mm256_extracti128_si256(written, 1))};
}

// Samples a row of points; pointsAt(i, count) gives those from the i-th on. Where points lie
// outside the bounds, the destination keeps its values.
template <typename T, typename Sampler, typename PointsAt>
void sampleRow(const Sampler& sampler, int64_t width, PointsAt pointsAt, T* dst) {
  const Bounds3D& bounds = sampler.bounds;
  for (int64_t i = 0; i < width; i += 8) {
    const int count = static_cast<int>(std::min<int64_t>(width - i, 8));
    auto points = pointsAt(i, count);
    const int outside = bounds.x.template outside<Sampler::takesNaNs>(points.x) |
                        bounds.y.template outside<Sampler::takesNaNs>(points.y) |
                        bounds.z.template outside<Sampler::takesNaNs>(points.z);
    const int written = ~outside & (255 >> (8 - count));
    if (written == 0) continue;
    if (written != 255) {
      const __m256i bit = _mm256_setr_epi32(1, 2, 4, 8, 16, 32, 64, 128);
      const __m256i isWritten =
          _mm256_cmpeq_epi32(_mm256_and_si256(_mm256_set1_epi32(written), bit), bit);
      points = {onlyWritten(points.x, bounds.x, isWritten),
                onlyWritten(points.y, bounds.y, isWritten),
                onlyWritten(points.z, bounds.z, isWritten)};
    }
    sampler(points, dst + i, written);
  }
}

// Small volumes don't have enough voxels for the larger kernels, and use a smaller one.
inline NuqInterpolation usableInterpolation(NuqInterpolation interpolation,
                                            const VolumeSize& size) {
  const int64_t smallest = std::min({size.width, size.height, size.depth});
  if (smallest < 2) return nuqInterNearest;
  return smallest < 4 && interpolation != nuqInterNearest ? nuqInterLinear : interpolation;
}

// Calls use(sampler) with the sampler for an interpolation, which must be usable for the volume.
template <typename T, typename Source, typename Use>
void withSampler(NuqInterpolation interpolation, const Source& src, const Bounds3D& bounds,
                 Use use) {
  if (interpolation == nuqInterNearest) {
    use(Nearest3D<T, Source>{src, bounds});
  } else if (interpolation == nuqInterLinear) {
    use(Linear3D<T, Source>{src, bounds});
  } else {
    use(Cubic3D<T, Source>{src, bounds, cubicTableOf(interpolation)});
  }
}

}  // namespace nuqi
