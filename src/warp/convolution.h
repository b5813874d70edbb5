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

#include "core/transpose_floats.h"
#include "resize/weights.h"
#include "warp/block_sum.h"

namespace nuqi::warp {

// The weights of an axis at the edge. Neighbouring points often lie equally far behind a pixel, as
// those that a map has moved into the image do, and sines take long.
template <typename Kernel, typename Real>
class LastWeights {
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

// A point with pixels beyond the image: the pixel before it, and the weights of those around.
template <int taps>
struct EdgePoint {
  static constexpr int before = taps / 2 - 1;

  int32_t column, row;
  const std::array<double, taps>&weightsX, &weightsY;

  // Some channels of a pixel with so many elements.
  template <typename T>
  __attribute__((noinline)) void sample(Image<const T> src, int32_t lastColumn, int32_t lastRow,
                                        int elements, int channels, T* dst) const {
    const auto sum = [&](auto load) NUQI_INLINE_LAMBDA {
      return sumOf(src, lastColumn, lastRow, elements, load);
    };
    const auto at = [](const T* element) { return static_cast<double>(loadElement(element)); };
    if (channels == 1) return storeElement(dst, elementOf<T>(sum(at)));
    // Of three channels, the last one goes twice. For a 0, compilers may take an instruction that
    // valgrind lacks.
    const __m256d sums = sum([&](const T* pixel) NUQI_INLINE_LAMBDA {
      return _mm256_setr_pd(at(pixel), at(pixel + 1), at(pixel + 2), at(pixel + channels - 1));
    });
    for (int c = 0; c < channels; ++c) storeElement(dst + c, elementOf<T>(sums[c]));
  }

 private:
  // Of the pixels around the point, as load(pixel) gives them.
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
    int inner;  // a bit for each point whose pixels all lie in the image
  };

  NUQI_INLINE Found find(Reals<T> x, Reals<T> y) const {
    // A point just before a pixel counts as on it.
    constexpr Real slack = static_cast<Real>(1e-7);
    const Integers<T> column = toIntegers(x + slack), row = toIntegers(y + slack);
    return findAt(column, row, x - toReals(column), y - toReals(row));
  }

  // Points by the pixels before them and the fractions behind these.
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
  // Only inner points may be computed side by side.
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
    LastWeights<Kernel, Real> weightsX, weightsY;
    for (; written != 0; written &= written - 1) {
      const int i = std::countr_zero(static_cast<unsigned>(written));
      const EdgePoint<taps> point = {column[i], row[i], weightsX.at(x[i]), weightsY.at(y[i])};
      point.sample(src, lastColumn, lastRow, elementsOf(layout), processedChannels(layout),
                   dst + i * elementsOf(layout));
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
      weights = sineWeightsAt(fraction);
    } else {
      // Straight lines between samples: up to 5e-5 away from the kernel itself.
      // Where callers round upwards, large floats just before a pixel can lie far before it.
      const __m256 place = _mm256_max_ps(_mm256_set1_ps(-0.5f), fraction * perPixel);
      const __m256i before = toIntegers(place);
      const __m256 rest = place - toReals(before);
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
  // The weights of all taps for each hundredth of a pixel behind the one before the point.
  static constexpr int perPixel = 100;
  alignas(32) static constexpr auto samples = [] {
    std::array<std::array<float, 8>, perPixel + 1> all{};
    for (int i = 0; i <= perPixel; ++i) {
      for (int k = 0; k < taps; ++k) {
        const int place = perPixel * (k - 2) - i;
        const double distance = static_cast<double>(place < 0 ? -place : place) / perPixel;
        all[i][k] = static_cast<float>(resize::sinc(distance) * resize::sinc(distance / 3));
      }
    }
    return all;
  }();

  // One divided by even numbers. Compilers leave such divisions to the running program, whose
  // rounding mode may be any, unless they are told not to.
  static constexpr auto reciprocals = [] {
    std::array<double, 137> all{};
    for (int i = 1; i < 137; ++i) all[i] = 1.0 / (2 * i);
    return all;
  }();

  // Doubles take the sine itself, here by its series. All sines that the taps need follow from
  // that of a third of the fraction, which is up to a half: beyond that the taps are mirrored.
  static NUQI_INLINE Weights<double, taps> sineWeightsAt(__m256d fraction) {
    const auto isFar = fraction > 0.5;
    const __m256d near = isFar ? 1 - fraction : fraction;
    constexpr double thirdOfPi = std::numbers::pi / 3;
    const __m256d third = near * thirdOfPi, square = third * third;
    __m256d cosine = 1 + __m256d{}, sinc = cosine;  // the sine divided by its angle
    for (int n = 16; n > 0; n -= 2) {
      cosine = 1 - cosine * square * reciprocals[n * (n - 1) / 2];
      sinc = 1 - sinc * square * reciprocals[n * (n + 1) / 2];
    }
    const __m256d sine = third * sinc, triple = 3 - 4 * sine * sine;  // sin(3a) = sine * triple
    // Sines and cosines of -2 to 3 sixths of a turn.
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
