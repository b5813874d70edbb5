// Interpolation by a kernel that reaches some pixels to either side of a point: Catmull-Rom's
// cubics and Lanczos' sines. Beyond the image its edge is repeated.
//
// Points whose pixels all lie in the image are computed side by side. The others are summed in
// doubles, one by one; there, integers halfway between two are rounded up.
//
// A kernel has an even number of taps, and gives their weights at a fraction behind a pixel: for
// points side by side, and for one at the edge.
#pragma once

#include <cmath>
#include <limits>
#include <numbers>

#include "resize/weights.h"
#include "warp/block_sum.h"

namespace nuqi::warp {

template <typename Kernel, typename T, Layout layout>
struct Convolution {
  using Real = RealOf<T>;
  static constexpr int taps = Kernel::taps, before = taps / 2 - 1;

  Image<const T> src;
  int32_t lastColumn, lastRow;  // of the image

  NUQI_INLINE void operator()(Reals<T> x, Reals<T> y, T* dst, int written) const {
    // A point just before a pixel counts as on it.
    constexpr Real slack = static_cast<Real>(1e-7);
    const Integers<T> column = toIntegers(x + slack), row = toIntegers(y + slack);
    sample(column, row, x - toReals(column), y - toReals(row), dst, written);
  }

  // Points by the pixels before them and the fractions behind these.
  NUQI_INLINE void sample(Integers<T> column, Integers<T> row, Reals<T> x, Reals<T> y, T* dst,
                          int written) const {
    const int32_t farthestColumn = lastColumn - taps / 2, farthestRow = lastRow - taps / 2;
    const int inner =
        written & bitsWithin(column, before, farthestColumn) & bitsWithin(row, before, farthestRow);
    if (inner != 0) {
      const Image<const T> first = {src.row(-before) - before * elementsOf(layout), src.step};
      const Blocks<T, layout> blocks(first, limit(column, before, farthestColumn),
                                     limit(row, before, farthestRow));
      storeBlockSums<T, layout, taps>(blocks, Kernel::template weightsAt<T>(x),
                                      Kernel::template weightsAt<T>(y), dst, inner);
    }
    if (inner != written) sampleEdge(column, row, x, y, dst, written & ~inner);
  }

 private:
  __attribute__((noinline)) void sampleEdge(Integers<T> columns, Integers<T> rows, Reals<T> x,
                                            Reals<T> y, T* dst, int written) const {
    int32_t column[lanesOf<T>], row[lanesOf<T>];
    std::memcpy(column, &columns, sizeof column);
    std::memcpy(row, &rows, sizeof row);
    for (; written != 0; written &= written - 1) {
      const int i = std::countr_zero(static_cast<unsigned>(written));
      const std::array<double, taps> weightsX = Kernel::edgeWeightsAt(x[i]);
      const std::array<double, taps> weightsY = Kernel::edgeWeightsAt(y[i]);
      for (int c = 0; c < processedChannels(layout); ++c) {
        const auto sumRow = [&](int k) {
          const T* const pixels = src.row(std::clamp(row[i] - before + k, 0, lastRow)) + c;
          const auto product = [&](int j) {
            const int64_t at = std::clamp(column[i] - before + j, 0, lastColumn);
            return weightsX[j] * static_cast<double>(loadElement(pixels + at * elementsOf(layout)));
          };
          // From the middle outwards.
          double sum = product(before) + product(before + 1);
          for (int j = before - 1; j >= 0; --j) sum += product(j) + product(taps - 1 - j);
          return weightsY[k] * sum;
        };
        double sum = sumRow(0);
        for (int k = 1; k < taps; ++k) sum += sumRow(k);
        storeElement(dst + i * elementsOf(layout) + c, edgeElement(sum));
      }
    }
  }

  static T edgeElement(double sum) {
    using Limits = std::numeric_limits<T>;
    if constexpr (std::is_integral_v<T>) {
      if (sum > Limits::max()) return Limits::max();
      if (sum < Limits::min()) return Limits::min();
      return static_cast<T>(std::floor(sum + 0.5));
    } else if constexpr (std::is_same_v<T, float>) {
      return std::abs(sum) < Limits::min() ? 0 : static_cast<float>(sum);
    } else {
      return sum;
    }
  }
};

// The cubics of Catmull and Rom, which pass through every pixel without a bend.
struct CatmullRom {
  static constexpr int taps = 4;

  template <typename T>
  static NUQI_INLINE Weights<T, taps> weightsAt(Reals<T> f) {
    const Reals<T> half = f * RealOf<T>(0.5), product = (f - 1) * half;
    return {-((f - 1) * product), 1 + (3 * (f * f) - 5 * f) * half, half * (1 - (3 * f - 4) * f),
            f * product};
  }

  // The square of a float is a float here too.
  template <typename Real>
  static std::array<double, taps> edgeWeightsAt(Real fraction) {
    const double f = fraction, square = f * f, ownSquare = fraction * fraction;
    return {((-0.5 * f) * f - 0.5) * f + ownSquare, (1.5 * f - 2.5) * square + 1,
            (-1.5 * square + 0.5) * f + 2 * square, (square - f) * (0.5 * f)};
  }
};

// The sine of Lanczos, fading out over three pixels. Weights are divided by their sum.
struct Lanczos {
  static constexpr int taps = 6;

  template <typename T>
  static NUQI_INLINE Weights<T, taps> weightsAt(Reals<T> fraction) {
    Weights<T, taps> weights;
    if constexpr (std::is_same_v<T, double>) {
      for (int i = 0; i < lanesOf<T>; ++i) {
        const std::array<double, taps> own = edgeWeightsAt(fraction[i]);
        for (int k = 0; k < taps; ++k) weights[k][i] = own[k];
      }
    } else {
      // Straight lines between samples: up to 5e-5 away from the kernel itself.
      const float* const samples = resize::lanczosSamples;
      for (int k = 0; k < taps; ++k) {
        const __m256 distance =
            _mm256_andnot_ps(_mm256_set1_ps(-0.0f), (-2 - fraction) + static_cast<float>(k));
        const __m256 place = 100 * _mm256_min_ps(distance, _mm256_set1_ps(3));
        const __m256i before = toIntegers(place);
        const __m256 sample = _mm256_i32gather_ps(samples, before, 4);
        const __m256 next = _mm256_i32gather_ps(samples + 1, before, 4);
        weights[k] = sample + (place - toReals(before)) * (next - sample);
      }
      const __m256 sum =
          weights[0] + weights[1] + weights[2] + weights[3] + weights[4] + weights[5];
      for (__m256& weight : weights) weight /= sum;
    }
    return weights;
  }

  template <typename Real>
  static std::array<double, taps> edgeWeightsAt(Real fraction) {
    const auto sinc = [](double x) {
      const double angle = std::numbers::pi * x;
      return angle == 0 ? 1 : std::sin(angle) / angle;
    };
    std::array<double, taps> weights;
    double sum = 0;
    Real distance = -2 - fraction;
    for (double& weight : weights) {
      weight = std::abs(distance) < 3 ? sinc(distance) * sinc(distance / 3) : 0;
      sum += weight;
      distance += 1;
    }
    for (double& weight : weights) weight /= sum;
    return weights;
  }
};

}  // namespace nuqi::warp
