// Weighted sums of the voxels under a kernel, some results at a time.
#pragma once

#include <algorithm>

#include "core/convert_loop.h"
#include "volume/volume.h"

namespace nuqi {

// The taps lie plane after plane and row after row, at any address.
template <typename Tap>
struct Kernel3D {
  const Tap* taps;
  VolumeSize size;

  int64_t count() const { return size.width * size.height * size.depth; }
  const Tap* row(int64_t plane, int64_t row) const {
    return taps + (plane * size.height + row) * size.width;
  }
};

// Calls function(x, count) for pieces of a row as long as a register, and for a shorter last one.
template <int64_t most, typename Function>
NUQI_INLINE void forPieces(int64_t width, Function function) {
  int64_t x = 0;
  for (; x + most <= width; x += most) function(x, most);
  if (x < width) function(x, width - x);
}

// Some elements as lanes of another type. Nothing beyond them is read.
template <typename Lane, typename T>
NUQI_INLINE Register<Lane> loadLanes(const T* elements, int64_t count) {
  constexpr int lanesCount = Register<Lane>::count;
  if (count == lanesCount) {
    return lanes::widen<Lane, T>(lanes::load<lanesCount * sizeof(T)>(elements));
  }
  T some[lanesCount] = {};
  std::memcpy(some, elements, static_cast<size_t>(count) * sizeof(T));
  return lanes::widen<Lane, T>(lanes::load<lanesCount * sizeof(T)>(some));
}

// Exact sums for 8 voxels from x on, given the rows under the kernel, in any order. While the taps
// are small enough for 32 bits, all eight are formed at once.
template <typename T, typename Tap, typename RowAt>
void sumIntegers(const Kernel3D<Tap>& kernel, bool isSmall, RowAt rowAt, int64_t x, int64_t count,
                 int64_t (&sums)[8]) {
  if (isSmall) {
    __m256i sum = _mm256_setzero_si256();
    for (int64_t plane = 0; plane < kernel.size.depth; ++plane) {
      for (int64_t row = 0; row < kernel.size.height; ++row) {
        const Tap* const taps = kernel.row(plane, row);
        const T* const voxels = rowAt(plane, row) + x;
        for (int64_t i = 0; i < kernel.size.width; ++i) {
          const __m256i tap = _mm256_set1_epi32(loadElement(taps + i));
          const __m256i values = loadLanes<int32_t>(voxels + i, count).bits;
          sum = _mm256_add_epi32(sum, _mm256_mullo_epi32(tap, values));
        }
      }
    }
    int32_t all[8];
    _mm256_storeu_si256(reinterpret_cast<__m256i_u*>(all), sum);
    for (int i = 0; i < 8; ++i) sums[i] = all[i];
    return;
  }
  for (int64_t voxel = 0; voxel < count; ++voxel) {
    int64_t sum = 0;
    for (int64_t plane = 0; plane < kernel.size.depth; ++plane) {
      for (int64_t row = 0; row < kernel.size.height; ++row) {
        const Tap* const taps = kernel.row(plane, row);
        const T* const voxels = rowAt(plane, row) + x + voxel;
        for (int64_t i = 0; i < kernel.size.width; ++i) {
          sum += int64_t{loadElement(taps + i)} * loadElement(voxels + i);
        }
      }
    }
    sums[voxel] = sum;
  }
}

// Whether no sum of voxels of this type leaves 32 bits.
template <typename T, typename Tap>
bool hasSmallSums(const Kernel3D<Tap>& kernel) {
  constexpr int64_t largest = std::is_same_v<T, uint8_t> ? 255
                              : std::is_signed_v<T>      ? 32768
                                                         : 65535;
  int64_t sum = 0;
  for (int64_t i = 0; i < kernel.count(); ++i) {
    sum += std::abs(int64_t{loadElement(kernel.taps + i)});
    if (sum > INT32_MAX / largest) return false;
  }
  return true;
}

template <typename T>
T saturated(int64_t value) {
  using Limits = std::numeric_limits<T>;
  return static_cast<T>(std::clamp<int64_t>(value, Limits::min(), Limits::max()));
}

}  // namespace nuqi
