// Cubic weights for remaps and warps of volumes, read from tables.
#pragma once

#include <nuqi/types.h>

#include <array>

#include "core/register.h"

namespace nuqi {

// Samples of a cubic kernel at every hundredth of the distance, up to 2, interpolated linearly.
struct CubicTable {
  struct Entry {
    float value, difference;  // to the next one
  };
  std::array<Entry, 201> entries;

  // The coefficients from the third power down, in 60ths: with integers, zeros are exact.
  struct Coefficients {
    int64_t inner[4], outer[4];
  };
  constexpr explicit CubicTable(const Coefficients& coefficients) : entries{} {
    const auto at = [&](int64_t i) {
      if (i >= 200) return 0.0f;
      const auto& [a, b, c, d] = i < 100 ? coefficients.inner : coefficients.outer;
      const int64_t sum = a * i * i * i + 100 * b * i * i + 10000 * c * i + 1000000 * d;
      return static_cast<float>(static_cast<double>(sum) / 60000000);
    };
    for (int i = 0; i <= 200; ++i) entries[i] = {at(i), at(i + 1) - at(i)};
  }
};

inline constexpr CubicTable lagrangeTable({{30, -60, -30, 60}, {-10, 60, -110, 60}});
inline constexpr CubicTable bSplineTable({{30, -60, 0, 40}, {-10, 60, -120, 80}});
inline constexpr CubicTable catmullRomTable({{90, -150, 0, 60}, {-30, 150, -240, 120}});
inline constexpr CubicTable b05c03Table({{57, -102, 0, 50}, {-23, 120, -204, 112}});

inline const CubicTable& cubicTableOf(NuqInterpolation interpolation) {
  return interpolation == nuqInterLagrange  ? lagrangeTable
         : interpolation == nuqInterBSpline ? bSplineTable
         : interpolation == nuqInterCubic   ? catmullRomTable
                                            : b05c03Table;
}

// The weights of the voxels at -1, 0, 1 and 2, for eight positions. At NaN, all weights are 0.
struct CubicWeights {
  __m256 taps[4];

  NUQI_INLINE CubicWeights(const CubicTable& table, __m256 fraction) {
    for (int k = 0; k < 4; ++k) {
      const __m256 signedDistance = static_cast<float>(k - 1) - fraction;
      const __m256 distance =
          _mm256_min_ps(_mm256_andnot_ps(_mm256_set1_ps(-0.0f), signedDistance), _mm256_set1_ps(2));
      const __m256i index = _mm256_cvttps_epi32(distance * 100);
      const __m256 rest = _mm256_fmsub_ps(distance, _mm256_set1_ps(100), _mm256_cvtepi32_ps(index));
      alignas(32) int32_t indices[8];
      Register<int32_t>{index}.store(indices);
      const auto entryAt = [&](int i) NUQI_INLINE_LAMBDA {
        return loadElement(reinterpret_cast<const double*>(&table.entries[indices[i]]));
      };
      const auto entries = [&](int i) NUQI_INLINE_LAMBDA {
        return _mm256_castpd_ps(
            _mm256_setr_pd(entryAt(i), entryAt(i + 1), entryAt(i + 4), entryAt(i + 5)));
      };
      const __m256 low = entries(0), high = entries(2);
      taps[k] = fma(rest, _mm256_shuffle_ps(low, high, 0xDD), _mm256_shuffle_ps(low, high, 0x88));
    }
  }
};

}  // namespace nuqi
