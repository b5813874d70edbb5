// Cubic resizes of volumes: four taps along each axis, in floats.
#pragma once

#include "resize/weights.h"
#include "volume/resize.h"

namespace nuqi::resize3d {

using CubicMemory = Memory<4, float, float, 4>;

// A method for resizeVolume. Inner results go through resampleRow, blendRows and blendPlanes, the
// rest through edge and blendEdge. Values stay floats until planes are blended, and only then
// become T. Inner means that voxels index - 1 to index + 2 all exist, which the unclamped accesses
// below depend on.
template <typename T>
class CubicFloats : public CubicMemory {
 public:
  // Also the distance between the weights of neighbouring results, so it has to agree with the
  // arguments of CubicMemory.
  static constexpr int taps = 4;
  // Planes at the faces are blended like the others, with clamped taps: index 0 takes planes 0, 0,
  // 1 and 2. The ring computes the repeated plane once.
  static constexpr bool copiesEdgePlanes = false;

  CubicFloats(const resize::Cubic& cubic, const Mapping& mapX, const Mapping& mapY,
              const Mapping& mapZ, BufferAreas& areas)
      : CubicMemory({mapX.count, mapY.count, mapZ.count}, areas) {
    // The base class has already taken the areas at this point. The fraction is the distance from
    // the voxel in index to the position, at least 0 and less than 1.
    fillAxes(mapX, mapY, mapZ, [&](double fraction, float* weights) {
      resize::cubicWeights(cubic, static_cast<float>(fraction), weights);
    });
  }

  // The weights of taps that coincide in one voxel are mostly added first. The order of all
  // operations is fixed.
  template <typename Out>
  float edge(Image<const T> src, int64_t column, int64_t row) const {
    // Holds because copiesEdgePlanes is false: resamplePlane then writes only to intermediate
    // planes, never straight to the destination.
    static_assert(std::is_same_v<Out, float>);
    const float* const b = y.weights + taps * row;
    if (y.isInner(row)) return edgeOfRow(src, column, row);
    // Takes any column, since a row at a face has no inner results, hence the clamped x.tap. The
    // clamped row covers sources with fewer rows than taps.
    const auto at = [&](int64_t index) {
      const T* const line = src.row(std::clamp<int64_t>(index, 0, y.srcSize - 1));
      const float* const a = x.weights + taps * column;
      const auto tap = [&](int k) -> float { return loadElement(line + x.tap(column, k)); };
      return std::fma(a[1], tap(1), a[3] * tap(3)) + std::fma(a[2], tap(2), a[0] * tap(0));
    };
    const int64_t before = y.index[row];
    // An index of -1 puts the taps on rows -2, -1, 0 and 1, so the first three weights fall on row
    // 0. An index of 0 puts two of them there.
    if (before < 0) return std::fma(b[0] + b[1] + b[2], at(0), at(1) * b[3]);
    if (before == 0) return std::fma(at(2), b[3], std::fma(b[0] + b[1], at(0), at(1) * b[2]));
    // The index is now the last row or the one before it. With 5 rows and index 3, the taps are
    // rows 2, 3, 4 and 4.
    const float last = at(y.srcSize - 1);
    return std::fma(
        last, b[3], std::fma(last, b[2], std::fma(at(before - 1), b[0], at(before) * b[1])));
  }

  // For inner columns only. dst[0] belongs to column `first`, not to column 0, and all rows in the
  // ring share that offset.
  void resampleRow(const T* src, int64_t first, int64_t count, float* dst) const {
    const int32_t* const index = x.index + first;
    const float* const weights = x.weights + taps * first;
    const auto products = [=](int64_t i) NUQI_INLINE_LAMBDA {
      // Loads exactly four voxels, which is 4 bytes for uint8_t and 16 for float. A wider load
      // could run past the end of the source row.
      const __m256i four = loadBytes<4 * sizeof(T)>(src + index[i] - 1);
      return _mm256_castps256_ps128(lanes::widen<float, T>(four).floats()) *
             _mm_loadu_ps(weights + taps * i);
    };
    int64_t i = 0;
    for (; i + 4 <= count; i += 4) {
      // Two levels of pairwise additions turn four vectors of products into four results, each
      // summed as (p0 + p1) + (p2 + p3).
      const __m128 sums = _mm_hadd_ps(
          _mm_hadd_ps(products(i), products(i + 1)), _mm_hadd_ps(products(i + 2), products(i + 3)));
      _mm_storeu_ps(dst + i, sums);
    }
    for (; i < count; ++i) {
      const float* const w = weights + taps * i;
      const auto tap = [&](int k) -> float { return loadElement(src + index[i] - 1 + k); };
      // Pairs the taps differently from the groups above, so the last bits can depend on whether a
      // column falls into the tail. With a count of 10, columns 8 and 9 do.
      dst[i] = std::fma(w[0], tap(0), w[2] * tap(2)) + std::fma(w[1], tap(1), w[3] * tap(3));
    }
  }

  void blendRows(const float* const* sources, int64_t row, int64_t count, float* dst) const {
    blend(sources, y.weights + taps * row, count, dst);
  }

  // Here i counts from the start of the plane, not of the row. Cubic weights can overshoot, and
  // roundHalfUp clamps that to the range of T: for uint8_t, -3.2 becomes 0 and 260 becomes 255.
  T blendEdge(const float* const* planes, int64_t i, int64_t plane) const {
    const float* const w = z.weights + taps * plane;
    return roundHalfUp<T>(std::fma(w[1], planes[1][i], w[2] * planes[2][i]) +
                          std::fma(w[0], planes[0][i], w[3] * planes[3][i]));
  }

  void blendPlanes(const float* const* sources, int64_t plane, int64_t count, T* dst) const {
    blend(sources, z.weights + taps * plane, count, dst);
  }

 private:
  // Results in the first and the last columns of inner rows.
  float edgeOfRow(Image<const T> src, int64_t column, int64_t row) const {
    const float *const a = x.weights + taps * column, *const b = y.weights + taps * row;
    const int64_t before = x.index[column], last = x.srcSize - 1;
    // Combines the sums of the four rows. weighted(1) is that of the second one times its weight.
    const auto sum = [&](auto rowSum, auto weighted) {
      return std::fma(
          rowSum(0), b[0], std::fma(rowSum(3), b[3], std::fma(rowSum(2), b[2], weighted(1))));
    };
    // The row needs no clamping because it is an inner one. The column does if the source is
    // narrower than the taps reach.
    const auto at = [&](int k, int64_t index) -> float {
      return loadElement(src.row(y.index[row] - 1 + k) + std::clamp<int64_t>(index, 0, last));
    };
    const auto plain = [&](auto rowSum) {
      return sum(rowSum, [&](int k) { return rowSum(k) * b[1]; });
    };
    if (before < 0) {
      return plain([&](int k) { return std::fma(a[0] + a[1] + a[2], at(k, 0), a[3] * at(k, 1)); });
    }
    if (before == 0) {
      const float both = a[0] + a[1];
      return sum(
          [&](int k) {
            return std::fma(a[3], at(k, 2), std::fma(both, at(k, 0), a[2] * at(k, 1)));
          },
          [&](int k) {
            return std::fma(
                std::fma(a[2], at(k, 1), a[3] * at(k, 2)), b[1], b[1] * at(k, 0) * both);
          });
    }
    // Comes after the test for 0 on purpose: in a source two voxels wide, index 0 meets both
    // conditions, and the case above handles it, with column 2 clamped to 1.
    if (before == last - 1) {
      const float both = a[2] + a[3];
      return sum(
          [&](int k) {
            return std::fma(
                both, at(k, last), std::fma(a[0], at(k, last - 2), a[1] * at(k, last - 1)));
          },
          [&](int k) {
            return std::fma(std::fma(a[1], at(k, last - 1), both * at(k, last)), b[1],
                            b[1] * at(k, last - 2) * a[0]);
          });
    }
    // The index is the last column, so three taps coincide there.
    return plain([&](int k) {
      return std::fma(a[0], at(k, last - 1), (a[1] + a[2] + a[3]) * at(k, last));
    });
  }

  template <typename Out>
  static void blend(const float* const* sources, const float* weights, int64_t count, Out* dst) {
    const __m256 w0 = _mm256_set1_ps(weights[0]), w1 = _mm256_set1_ps(weights[1]),
                 w2 = _mm256_set1_ps(weights[2]), w3 = _mm256_set1_ps(weights[3]);
    using Floats = Register<float>;
    // Qualified, because the member blendRows hides the function of that name in the namespace.
    resize3d::blendRows(
        dst, count,
        [=](Floats a, Floats b, Floats c, Floats d) NUQI_INLINE_LAMBDA {
          return toRegister(
              fma(w0, a.floats(), w1 * b.floats()) + fma(w2, c.floats(), w3 * d.floats()));
        },
        [=](Floats a, Floats b, Floats c, Floats d) NUQI_INLINE_LAMBDA {
          return toRegister(
              (w0 * a.floats() + w1 * b.floats()) + (w2 * c.floats() + w3 * d.floats()));
        },
        sources[0], sources[1], sources[2], sources[3]);
  }
};

}  // namespace nuqi::resize3d
