// Weighted sums of the voxels under a kernel, a register of results at a time.
#pragma once

#include <algorithm>
#include <cstdlib>
#include <limits>

#include "core/convert_loop.h"
#include "core/vectors.h"
#include "volume/volume.h"

namespace nuqi {

// The taps lie plane after plane and row after row, at any address.
template <typename Tap>
struct Kernel3D {
  const Tap* taps;
  VolumeSize size;

  int64_t count() const { return size.width * size.height * size.depth; }
  Tap tap(int64_t i) const { return loadElement(taps + i); }

  // Calls function(taps, voxels) for each row of taps with the source row that it meets.
  template <typename RowAt, typename Function>
  NUQI_INLINE void forRows(RowAt rowAt, Function function) const {
    const Tap* row = taps;
    for (int64_t plane = 0; plane < size.depth; ++plane) {
      for (int64_t y = 0; y < size.height; ++y, row += size.width) function(row, rowAt(plane, y));
    }
  }
};

template <int n>
using Blocks = std::integral_constant<int, n>;

// Calls function(blocks, x, count) for the pieces of a row: some blocks of this length at a time,
// then single ones, the last of which may overlap the one before. Only a short row has a shorter
// block.
template <int length, int most, typename Function>
NUQI_INLINE void forPieces(int64_t width, Function function) {
  int64_t x = 0;
  for (; x + most * length <= width; x += most * length) function(Blocks<most>{}, x, length);
  for (; x < width; x += length) {
    const int64_t count = std::min<int64_t>(width, length);
    function(Blocks<1>{}, std::min(x, width - count), count);
  }
}

// Some elements, at most a register full, as lanes of another type, and back. Nothing beyond them
// is touched. Fewer are spread over all lanes as loadShort has it, in the same way for every type.
template <typename Lane, typename T>
NUQI_INLINE Register<Lane> loadLanes(const T* elements, int64_t count) {
  constexpr int all = Register<Lane>::count;
  return lanes::widen<Lane, T>(
      count == all
          ? lanes::load<all * sizeof(T)>(elements)
          : rows::loadShort(reinterpret_cast<const char*>(elements), count * int64_t{sizeof(T)}));
}
template <typename T, typename Lane>
NUQI_INLINE void storeLanes(T* elements, int64_t count, Register<Lane> values) {
  constexpr int all = Register<Lane>::count;
  const __m256i bits = lanes::narrow<T>(values);
  if (count == all) {
    lanes::store<all * sizeof(T)>(elements, bits);
  } else {
    rows::storeShort(reinterpret_cast<char*>(elements), count * int64_t{sizeof(T)}, bits);
  }
}

// Quotients of integers, exact enough to be rounded to a nearest integer of 16 bits. Halves appear
// only where the divisor is even, so that others need no division; powers of two don't either.
class Divisor {
 public:
  explicit Divisor(int64_t divisor)
      : divisor_(static_cast<double>(divisor)),
        reciprocal_(1 / divisor_),
        isEasy_(divisor % 2 != 0 || (divisor & -divisor) == std::abs(divisor)) {}

  friend NUQI_INLINE Doubles operator/(const Doubles& a, const Divisor& b) {
    const __m256d factor = _mm256_set1_pd(b.isEasy_ ? b.reciprocal_ : b.divisor_);
    return b.isEasy_ ? a * factor : a / factor;
  }

 private:
  double divisor_, reciprocal_;
  bool isEasy_;
};

// The nearest integers, even ones in the middle, whatever the caller's rounding mode; saturated.
// NaNs become 0.
template <typename T>
NUQI_INLINE void storeNearest(T* dst, int64_t count, const Doubles& values) {
  using Limits = std::numeric_limits<T>;
  const auto nearest = [](__m256d value) NUQI_INLINE_LAMBDA {
    const __m256d number = _mm256_and_pd(value, _mm256_cmp_pd(value, value, _CMP_ORD_Q));
    const __m256d inRange = _mm256_min_pd(_mm256_max_pd(number, _mm256_set1_pd(Limits::min())),
                                          _mm256_set1_pd(Limits::max()));
    return _mm256_cvttpd_epi32(
        _mm256_round_pd(inRange, _MM_FROUND_TO_NEAREST_INT | _MM_FROUND_NO_EXC));
  };
  const __m256i integers = _mm256_set_m128i(nearest(values.parts[1]), nearest(values.parts[0]));
  storeLanes(dst, count, Register<int32_t>{integers});
}

// Exact sums of integers. Taps of 16 bits are taken in pairs, as long as no sum leaves 32 bits:
// each register of voxels then adds to every second sum, and the one a voxel further on to the
// others.
template <typename T, typename Tap>
class IntegerKernel {
 public:
  explicit IntegerKernel(const Kernel3D<Tap>& kernel) : kernel_(kernel) {
    constexpr int64_t largest = std::is_signed_v<T> ? 32768 : std::numeric_limits<T>::max();
    int64_t magnitude = 0, sum = 0;
    for (int64_t i = 0; i < kernel.count() && isSmall_; ++i) {
      const int64_t tap = kernel.tap(i);
      magnitude += std::abs(tap), sum += tap;
      isSmall_ = magnitude <= INT32_MAX / largest;
    }
    if constexpr (std::is_same_v<T, uint16_t>) start_ = static_cast<uint32_t>(sum * 32768);
  }

  // Calls use(x, count, sums) for up to eight voxels at a time, given the rows under the kernel.
  template <typename RowAt, typename Use>
  NUQI_INLINE void sumRow(RowAt rowAt, int64_t width, Use use) const {
    if constexpr (sizeof(Tap) == 2) {
      if (isSmall_ && width > 1) return sumPairs(rowAt, width, use);
    }
    for (int64_t x = 0; x < width; ++x) {
      const __m256d sum = _mm256_set1_pd(static_cast<double>(sumOne(rowAt, x)));
      use(x, 1, Doubles{sum, sum});
    }
  }

 private:
  template <typename RowAt>
  int64_t sumOne(RowAt rowAt, int64_t x) const {
    int64_t sum = 0;
    kernel_.forRows(rowAt, [&](const Tap* taps, const T* voxels) {
      for (int64_t i = 0; i < kernel_.size.width; ++i) {
        sum += int64_t{loadElement(taps + i)} * loadElement(voxels + x + i);
      }
    });
    return sum;
  }

  template <typename RowAt, typename Use>
  NUQI_INLINE void sumPairs(RowAt rowAt, int64_t width, Use use) const {
    // Unsigned voxels of 16 bits are taken as signed ones, 32768 lower.
    const auto voxelsAt = [](const T* voxels, int64_t count) NUQI_INLINE_LAMBDA {
      const __m256i bits = loadLanes<int16_t>(voxels, count).bits;
      return std::is_same_v<T, uint16_t> ? _mm256_xor_si256(bits, _mm256_set1_epi16(INT16_MIN))
                                         : bits;
    };
    const int64_t kernelWidth = kernel_.size.width;
    forPieces<16, 4>(width, [&]<int n>(Blocks<n>, int64_t x, int64_t count) NUQI_INLINE_LAMBDA {
      __m256i even[n], odd[n];
      for (int b = 0; b < n; ++b) {
        even[b] = odd[b] = _mm256_set1_epi32(static_cast<int32_t>(start_));
      }
      const auto add = [](__m256i& sums, __m256i voxels, __m256i taps) NUQI_INLINE_LAMBDA {
        sums = _mm256_add_epi32(sums, _mm256_madd_epi16(voxels, taps));
      };
      kernel_.forRows(rowAt, [&](const Tap* taps, const T* voxels) NUQI_INLINE_LAMBDA {
        voxels += x;
        int64_t i = 0;
        for (; i + 2 <= kernelWidth; i += 2) {
          const __m256i pair =
              _mm256_set1_epi32(loadElement(reinterpret_cast<const int32_t*>(taps + i)));
          for (int b = 0; b < n; ++b) {
            add(even[b], voxelsAt(voxels + i + 16 * b, count), pair);
            add(odd[b], voxelsAt(voxels + i + 16 * b + 1, count), pair);
          }
        }
        if (i < kernelWidth) {
          const int32_t tap = loadElement(taps + i);
          const __m256i first = _mm256_set1_epi32(tap & 0xFFFF),
                        second = _mm256_slli_epi32(first, 16);
          for (int b = 0; b < n; ++b) {
            const __m256i last = voxelsAt(voxels + i + 16 * b, count);
            add(even[b], last, first);
            add(odd[b], last, second);
          }
        }
      });
      for (int b = 0; b < n; ++b) {
        const __m256i lower = _mm256_unpacklo_epi32(even[b], odd[b]),
                      upper = _mm256_unpackhi_epi32(even[b], odd[b]);
        const int64_t at = x + 16 * b;
        use(at, std::min<int64_t>(count, 8),
            Doubles{_mm256_cvtepi32_pd(_mm256_castsi256_si128(lower)),
                    _mm256_cvtepi32_pd(_mm256_castsi256_si128(upper))});
        if (count > 8) {
          use(at + count - 8, 8,
              Doubles{_mm256_cvtepi32_pd(_mm256_extracti128_si256(lower, 1)),
                      _mm256_cvtepi32_pd(_mm256_extracti128_si256(upper, 1))});
        }
      }
    });
  }

  Kernel3D<Tap> kernel_;
  bool isSmall_ = true;
  uint32_t start_ = 0;  // of each sum, wrapping around
};

}  // namespace nuqi
