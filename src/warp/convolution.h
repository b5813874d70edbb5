// Interpolation with a separable convolution kernel: Catmull-Rom or Lanczos. Beyond the image, its
// edge is replicated.
//
// Points whose taps all lie in the image are computed in parallel, one in each lane. The others are
// summed one by one in double precision; there, integer results are rounded half up.
//
// A kernel has an even number of taps. It returns their weights for the distance from a pixel to
// the point: weightsAt for a register of points, edgeWeightsAt for a single point at the edge.
#pragma once

#include <cmath>
#include <limits>
#include <numbers>

#include "core/transpose_floats.h"
#include "resize/weights.h"
#include "warp/block_sum.h"

namespace nuqi::warp {

// Caches the last weights of an axis at the edge. Neighbouring points often have the same fraction,
// for instance if a map has clamped them to the image, and computing sines is slow.
template <typename Kernel, typename Real>
class CachedWeights {
 public:
  const std::array<double, Kernel::taps>& at(Real fraction) {
    if (std::memcmp(&fraction, &fraction_, sizeof fraction) != 0) {
      weights_ = Kernel::edgeWeightsAt(fraction_ = fraction);
    }
    return weights_;
  }

 private:
  Real fraction_ = std::numeric_limits<Real>::quiet_NaN();
  std::array<double, Kernel::taps> weights_;
};

// A point with taps beyond the image: the pixel before it, and the weights of its taps.
template <int taps>
struct EdgePoint {
  static constexpr int before = taps / 2 - 1;

  int32_t column, row;
  const std::array<double, taps>&weightsX, &weightsY;

  // Computes `channels` channels of a pixel that has `elements` elements.
  template <typename T>
  __attribute__((noinline)) void sample(Image<const T> src, int32_t lastColumn, int32_t lastRow,
                                        int elements, int channels, T* dst) const {
    const auto sum = [&](auto load) NUQI_INLINE_LAMBDA {
      return sumOf(src, lastColumn, lastRow, elements, load);
    };
    const auto at = [](const T* element) { return static_cast<double>(loadElement(element)); };
    if (channels == 1) return storeElement(dst, elementOf<T>(sum(at)));
    // With three channels, the last one is loaded twice. With a 0 in its place, compilers may use
    // an instruction that valgrind doesn't support.
    const __m256d sums = sum([&](const T* pixel) NUQI_INLINE_LAMBDA {
      return _mm256_setr_pd(at(pixel), at(pixel + 1), at(pixel + 2), at(pixel + channels - 1));
    });
    for (int c = 0; c < channels; ++c) storeElement(dst + c, elementOf<T>(sums[c]));
  }

 private:
  // The weighted sum of the pixels around the point, which load(pixel) loads.
  template <typename T, typename Load>
  NUQI_INLINE auto sumOf(Image<const T> src, int32_t lastColumn, int32_t lastRow, int elements,
                         Load load) const {
    const auto sumRow = [&](int k) NUQI_INLINE_LAMBDA {
      const T* const pixels = src.row(std::clamp(row - before + k, 0, lastRow));
      const auto product = [&](int j) NUQI_INLINE_LAMBDA {
        const int64_t at = std::clamp(column - before + j, 0, lastColumn);
        return weightsX[j] * load(pixels + at * elements);
      };
      // From the middle outwards.
      auto sum = product(before) + product(before + 1);
      for (int j = before - 1; j >= 0; --j) sum += product(j) + product(taps - 1 - j);
      return weightsY[k] * sum;
    };
    auto sum = sumRow(0);
    for (int k = 1; k < taps; ++k) sum += sumRow(k);
    return sum;
  }

  template <typename T>
  static T elementOf(double sum) {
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

template <typename Kernel, typename T, Layout layout>
struct Convolution {
  using Real = RealOf<T>;
  static constexpr int taps = Kernel::taps, before = taps / 2 - 1;

  Image<const T> src;
  int32_t lastColumn, lastRow;  // of the image

  static constexpr int atOnce = 32, rows = taps;
  struct Found {
    Blocks<T, layout> blocks;
    Integers<T> column, row;
    Reals<T> x, y;
    int inner;  // a bit for each point whose taps all lie in the image
  };

  NUQI_INLINE Found find(Reals<T> x, Reals<T> y) const {
    // A point just before a pixel counts as lying on it.
    constexpr Real tolerance = static_cast<Real>(1e-7);
    const Integers<T> column = toIntegers(x + tolerance), row = toIntegers(y + tolerance);
    return findAt(column, row, x - toReals(column), y - toReals(row));
  }

  // The same, for points given by the pixels before them and the distances from these.
  NUQI_INLINE Found findAt(Integers<T> column, Integers<T> row, Reals<T> x, Reals<T> y) const {
    const int32_t farthestColumn = lastColumn - taps / 2, farthestRow = lastRow - taps / 2;
    const Image<const T> first = {src.row(-before) - before * elementsOf(layout), src.step};
    return {{first, limit(column, before, farthestColumn), limit(row, before, farthestRow),
             lastColumn, lastRow},
            column,
            row,
            x,
            y,
            bitsWithin(column, before, farthestColumn) & bitsWithin(row, before, farthestRow)};
  }

  NUQI_INLINE void draw(const Found& found, T* dst, int written) const {
    draw(found, dst, written, found.inner);
  }
  // `inner` selects the points to compute in parallel. Only inner points are allowed.
  NUQI_INLINE void draw(const Found& found, T* dst, int written, int inner) const {
    inner &= written;
    if (inner != 0) {
      storeBlockSums<T, layout, taps>(found.blocks, Kernel::template weightsAt<T>(found.x),
                                      Kernel::template weightsAt<T>(found.y), dst, inner);
    }
    if (inner != written) {
      sampleEdge(found.column, found.row, found.x, found.y, dst, written & ~inner);
    }
  }

 private:
  __attribute__((noinline)) void sampleEdge(Integers<T> columns, Integers<T> rows, Reals<T> x,
                                            Reals<T> y, T* dst, int written) const {
    int32_t column[lanesOf<T>], row[lanesOf<T>];
    std::memcpy(column, &columns, sizeof column);
    std::memcpy(row, &rows, sizeof row);
    CachedWeights<Kernel, Real> weightsX, weightsY;
    for (; written != 0; written &= written - 1) {
      const int i = std::countr_zero(static_cast<unsigned>(written));
      const EdgePoint<taps> point = {column[i], row[i], weightsX.at(x[i]), weightsY.at(y[i])};
      point.sample(src, lastColumn, lastRow, elementsOf(layout), processedChannels(layout),
                   dst + i * elementsOf(layout));
    }
  }
};

// Catmull-Rom cubics, which pass through all pixels, with a continuous slope.
struct CatmullRom {
  static constexpr int taps = 4;

  template <typename T>
  static NUQI_INLINE Weights<T, taps> weightsAt(Reals<T> f) {
    const Reals<T> half = f * RealOf<T>(0.5), product = (f - 1) * half;
    return {-((f - 1) * product), 1 + (3 * (f * f) - 5 * f) * half, half * (1 - (3 * f - 4) * f),
            f * product};
  }

  // `roundedSquare` is rounded to the type of the fraction.
  template <typename Real>
  static std::array<double, taps> edgeWeightsAt(Real fraction) {
    const double f = fraction, square = f * f, roundedSquare = fraction * fraction;
    return {((-0.5 * f) * f - 0.5) * f + roundedSquare, (1.5 * f - 2.5) * square + 1,
            (-1.5 * square + 0.5) * f + 2 * square, (square - f) * (0.5 * f)};
  }
};

// The Lanczos kernel, which reaches three pixels to either side. Weights are divided by their sum.
struct Lanczos {
  static constexpr int taps = 6;

  template <typename T>
  static NUQI_INLINE Weights<T, taps> weightsAt(Reals<T> fraction) {
    Weights<T, taps> weights;
    if constexpr (std::is_same_v<T, double>) {
      weights = sineWeightsAt(fraction);
    } else {
      // Interpolates linearly between samples of the kernel, with errors of up to 5e-5. If the
      // caller's rounding mode is upward, large coordinates just before a pixel can have a clearly
      // negative fraction.
      const __m256 position = _mm256_max_ps(_mm256_set1_ps(-0.5f), fraction * perPixel);
      const __m256i before = toIntegers(position);
      const __m256 rest = position - toReals(before);
      int32_t sample[8];
      std::memcpy(sample, &before, sizeof sample);
      __m256 rows[8];
      for (int i = 0; i < 8; ++i) {
        const __m256 first = _mm256_load_ps(samples[sample[i]].data());
        const __m256 next = _mm256_load_ps(samples[sample[i] + 1].data());
        rows[i] = first + rest[i] * (next - first);
      }
      transposeFloats(rows);
      std::copy_n(rows, taps, weights.begin());
    }
    const auto [a, b, c, d, e, f] = weights;
    const Reals<T> sum = (a + b) + (c + d) + (e + f);
    for (Reals<T>& weight : weights) weight /= sum;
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

 private:
  // The weights of all taps, for each hundredth of a pixel between the pixel before the point and
  // the next.
  static constexpr int perPixel = 100;
  alignas(32) static constexpr auto samples = [] {
    std::array<std::array<float, 8>, perPixel + 1> all{};
    for (int i = 0; i <= perPixel; ++i) {
      for (int k = 0; k < taps; ++k) {
        const int position = perPixel * (k - 2) - i;
        const double distance = static_cast<double>(position < 0 ? -position : position) / perPixel;
        all[i][k] = static_cast<float>(resize::sinc(distance) * resize::sinc(distance / 3));
      }
    }
    return all;
  }();

  // The reciprocals of even numbers. They are constexpr because compilers may otherwise divide at
  // run time, in the caller's rounding mode.
  static constexpr auto reciprocals = [] {
    std::array<double, 137> all{};
    for (int i = 1; i < 137; ++i) all[i] = 1.0 / (2 * i);
    return all;
  }();

  // Doubles use the exact kernel, with the power series of sine and cosine. All sines that the taps
  // need follow from that of pi / 3 times the fraction. The fraction is at most a half: beyond
  // that, the taps are mirrored.
  static NUQI_INLINE Weights<double, taps> sineWeightsAt(__m256d fraction) {
    const auto isFar = fraction > 0.5;
    const __m256d near = isFar ? 1 - fraction : fraction;
    constexpr double thirdOfPi = std::numbers::pi / 3;
    const __m256d third = near * thirdOfPi, square = third * third;
    __m256d cosine = 1 + __m256d{}, sinc = cosine;  // sine / angle
    for (int n = 16; n > 0; n -= 2) {
      cosine = 1 - cosine * square * reciprocals[n * (n - 1) / 2];
      sinc = 1 - sinc * square * reciprocals[n * (n + 1) / 2];
    }
    const __m256d sine = third * sinc, triple = 3 - 4 * sine * sine;  // sin(3a) = sine * triple
    // Sines and cosines of k * 60 degrees, for k from -2 to 3.
    constexpr double root = std::numbers::sqrt3 / 2;
    constexpr double sines[] = {-root, -root, 0, root, root, 0};
    constexpr double cosines[] = {-0.5, 0.5, 1, 0.5, -0.5, -1};
    Weights<double, taps> weights;
    for (int k = 0; k < taps; ++k) {
      const __m256d distance = (k - 2) - near;
      const __m256d product = sine * triple * (sines[k] * cosine - cosines[k] * sine);
      constexpr double size = 3 / (std::numbers::pi * std::numbers::pi);
      const double factor = k % 2 == 0 ? -size : size;
      constexpr double oneThird = 1.0 / 3;
      weights[k] =
          k == 2 ? sinc * sinc * triple * oneThird : product * factor / (distance * distance);
    }
    for (int k = 0; k < taps / 2; ++k) {
      const __m256d first = weights[k], last = weights[taps - 1 - k];
      weights[k] = isFar ? last : first;
      weights[taps - 1 - k] = isFar ? first : last;
    }
    return weights;
  }
};

}  // namespace nuqi::warp
