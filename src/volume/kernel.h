// Weighted sums of the voxels under a kernel, a register of results at a time.
#pragma once

#include <algorithm>
#include <array>
#include <cstdlib>
#include <limits>

#include "core/convert_loop.h"
#include "core/vectors.h"
#include "volume/volume.h"

namespace nuqi {

// The taps are stored plane by plane and row by row, and may be unaligned.
template <typename Tap>
struct Kernel3D {
  const Tap* taps;
  VolumeSize size;

  int64_t count() const { return size.width * size.height * size.depth; }
  Tap tap(int64_t i) const { return loadElement(taps + i); }

  // Calls function(taps, voxels) for each row of the kernel, with the source row under it.
  template <typename RowAt, typename Function>
  NUQI_INLINE void forRows(RowAt rowAt, Function function) const {
    const Tap* row = taps;
    for (int64_t plane = 0; plane < size.depth; ++plane) {
      for (int64_t y = 0; y < size.height; ++y, row += size.width) function(row, rowAt(plane, y));
    }
  }
};

template <int n>
using BlocksAtOnce = std::integral_constant<int, n>;

// Calls function(blocks, x, count) for the pieces of a row: first several blocks of this length at
// a time, then single ones, the last of which may overlap the one before it. Only a row shorter
// than a block has a smaller count. Otherwise the count is a constant, so that no inner loop has to
// check it.
template <int length, int maxBlocks, typename Function>
NUQI_INLINE void forPieces(int64_t width, Function function) {
  constexpr std::integral_constant<int64_t, length> whole;
  if (width < length) return function(BlocksAtOnce<1>{}, 0, width);
  int64_t x = 0;
  for (; x + maxBlocks * length <= width; x += maxBlocks * length) {
    function(BlocksAtOnce<maxBlocks>{}, x, whole);
  }
  for (; x < width; x += length) function(BlocksAtOnce<1>{}, std::min(x, width - length), whole);
}

// Loads up to a register of elements as lanes of another type; storeLanes is the reverse. Nothing
// beyond the elements is accessed. If they don't fill the register, loadShort spreads them over all
// lanes, in the same way for every type.
template <typename Lane, typename T>
NUQI_INLINE Register<Lane> loadLanes(const T* elements, int64_t count) {
  constexpr int all = Register<Lane>::count;
  return lanes::widen<Lane, T>(
      count == all
          ? loadBytes<all * sizeof(T)>(elements)
          : rows::loadShort(reinterpret_cast<const char*>(elements), count * int64_t{sizeof(T)}));
}
template <typename T, typename Lane>
NUQI_INLINE void storeLanes(T* elements, int64_t count, Register<Lane> values) {
  constexpr int all = Register<Lane>::count;
  const __m256i bits = lanes::narrowOne<T>(values);
  if (count == all) {
    storeBytes<all * sizeof(T)>(elements, bits);
  } else {
    rows::storeShort(reinterpret_cast<char*>(elements), count * int64_t{sizeof(T)}, bits);
  }
}

// Divides integers with enough precision to round the quotients to the nearest 16-bit integer. Only
// even divisors can lead to ties, so that multiplying by the reciprocal is enough for odd ones. It
// is also exact for powers of two.
class Divisor {
 public:
  explicit Divisor(int64_t divisor)
      : divisor_(static_cast<double>(divisor)),
        reciprocal_(1 / divisor_),
        usesReciprocal_(divisor % 2 != 0 || (divisor & -divisor) == std::abs(divisor)) {}

  friend NUQI_INLINE Doubles operator/(const Doubles& a, const Divisor& b) {
    const __m256d factor = _mm256_set1_pd(b.usesReciprocal_ ? b.reciprocal_ : b.divisor_);
    return b.usesReciprocal_ ? a * factor : a / factor;
  }

 private:
  double divisor_, reciprocal_;
  bool usesReciprocal_;
};

// Stores values rounded half to even, whatever the caller's rounding mode, and saturated. NaNs
// become 0.
template <typename T>
NUQI_INLINE void storeNearest(T* dst, int64_t count, const Doubles& values) {
  using Limits = std::numeric_limits<T>;
  const auto nearest = [](__m256d value) NUQI_INLINE_LAMBDA {
    const __m256d number = _mm256_and_pd(value, _mm256_cmp_pd(value, value, _CMP_ORD_Q));
    const __m256d inRange = _mm256_min_pd(
        _mm256_max_pd(number, _mm256_set1_pd(Limits::min())), _mm256_set1_pd(Limits::max()));
    return _mm256_cvttpd_epi32(
        _mm256_round_pd(inRange, _MM_FROUND_TO_NEAREST_INT | _MM_FROUND_NO_EXC));
  };
  const __m256i integers = _mm256_set_m128i(nearest(values.parts[1]), nearest(values.parts[0]));
  storeLanes(dst, count, Register<int32_t>{integers});
}

// Adds the products of one kernel row to the sums of up to eight voxels. All values are integers:
// the sums are exact as long as they are below 2^53.
template <typename T, typename Tap>
NUQI_INLINE void addRow(Doubles& sums, const Tap* taps, const T* voxels, int64_t width,
                        int64_t count) {
  for (int64_t i = 0; i < width; ++i) {
    const __m256d tap = _mm256_set1_pd(loadElement(taps + i));
    const Doubles values = toDoubles(loadLanes<int32_t>(voxels + i, count).bits);
    for (int half = 0; half < 2; ++half) {
      sums.parts[half] = fma(values.parts[half], tap, sums.parts[half]);
    }
  }
}

// Exact sums of integers. 16-bit taps are multiplied in pairs, as long as all sums fit into 32
// bits: a register of voxels then contributes to the sums at even positions, and the one that
// starts a voxel later to those at odd ones. If sums could get larger, taps are split into two
// 8-bit digits, each with its own sums.
template <typename T, typename Tap>
class IntegerKernel {
 public:
  explicit IntegerKernel(const Kernel3D<Tap>& kernel) : kernel_(kernel) {
    constexpr int64_t largest = sizeof(T) == 1 ? 255 : 32768, maxMagnitude = INT32_MAX / largest;
    int64_t sum = 0, magnitude = 0, low = 0, high = 0;
    for (int64_t i = 0; i < kernel.count(); ++i) {
      const int64_t tap = kernel.tap(i);
      const int64_t highDigit = highDigitOf(tap);
      sum += tap, magnitude += std::abs(tap);
      high += std::abs(highDigit), low += std::abs(tap - 256 * highDigit);
    }
    if (sizeof(Tap) == 2 && magnitude <= maxMagnitude) {
      method_ = Method::Pairs;
    } else if (sizeof(Tap) == 2 && low <= maxMagnitude && high <= maxMagnitude) {
      method_ = Method::PairsOfDigits;
    } else if (magnitude <= (int64_t{1} << 53) / 65536) {
      method_ = Method::Doubles;
    }
    if (std::is_same_v<T, uint16_t>) offset_ = 32768.0 * static_cast<double>(sum);
  }

  // Calls use(x, count, sums) for up to eight voxels at a time. rowAt(plane, y) gives the rows
  // under the kernel.
  template <typename RowAt, typename Use>
  NUQI_INLINE void sumRow(RowAt rowAt, int64_t width, Use use) const {
    if constexpr (sizeof(Tap) == 2) {
      if (method_ == Method::Pairs && width > 1) return sumPairs<1>(rowAt, width, use);
      if (method_ == Method::PairsOfDigits && width > 1) return sumPairs<2>(rowAt, width, use);
    }
    if (method_ != Method::Singly && width > 1) return sumDoubles(rowAt, width, use);
    for (int64_t x = 0; x < width; ++x) {
      const __m256d sum = _mm256_set1_pd(static_cast<double>(sumOne(rowAt, x)));
      use(x, 1, Doubles{sum, sum});
    }
  }

 private:
  enum class Method {
    Pairs,
    PairsOfDigits,
    Doubles,
    Singly  // one by one in 64 bits: sums beyond 2^53, and rows of one voxel
  };

  // A tap divided by 256 and rounded to nearest. The largest taps are rounded down, because the
  // addition saturates at 16 bits.
  static constexpr int64_t highDigitOf(int64_t tap) {
    return std::min<int64_t>(tap + 128, INT16_MAX) >> 8;
  }
  template <int digits>
  static NUQI_INLINE std::array<__m256i, digits> digitsOf(__m256i taps) {
    if constexpr (digits == 1) {
      return {taps};
    } else {
      const __m256i high = _mm256_srai_epi16(_mm256_adds_epi16(taps, _mm256_set1_epi16(128)), 8);
      return {_mm256_sub_epi16(taps, _mm256_slli_epi16(high, 8)), high};
    }
  }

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
  NUQI_INLINE void sumDoubles(RowAt rowAt, int64_t width, Use use) const {
    forPieces<8, 4>(width, [&]<int n>(BlocksAtOnce<n>, int64_t x, auto count) NUQI_INLINE_LAMBDA {
      Doubles sums[n];
      for (int b = 0; b < n; ++b) sums[b] = Doubles{};
      kernel_.forRows(rowAt, [&](const Tap* taps, const T* voxels) NUQI_INLINE_LAMBDA {
        for (int b = 0; b < n; ++b) {
          addRow(sums[b], taps, voxels + x + 8 * b, kernel_.size.width, count);
        }
      });
      for (int b = 0; b < n; ++b) use(x + 8 * b, count, sums[b]);
    });
  }

  // Unsigned 16-bit voxels are converted to signed ones by subtracting 32768.
  static NUQI_INLINE __m256i signedVoxels(const T* voxels, int64_t count) {
    const __m256i bits = loadLanes<int16_t>(voxels, count).bits;
    return std::is_same_v<T, uint16_t> ? _mm256_xor_si256(bits, _mm256_set1_epi16(INT16_MIN))
                                       : bits;
  }

  // 32-bit sums for n blocks of 16 voxels. Those for even and odd voxels are kept apart, and so are
  // the digits of the taps.
  template <int digits, int n>
  struct PairSums {
    __m256i even[digits][n], odd[digits][n];

    NUQI_INLINE PairSums() {
      for (int d = 0; d < digits; ++d) {
        for (int b = 0; b < n; ++b) even[d][b] = odd[d][b] = _mm256_setzero_si256();
      }
    }

    // Adds the products of one kernel row.
    NUQI_INLINE void addRow(const Tap* taps, const T* voxels, int64_t width, auto count) {
      const auto add = [](__m256i(&sums)[digits][n], int b, __m256i values,
                          const std::array<__m256i, digits>& factors) NUQI_INLINE_LAMBDA {
        for (int d = 0; d < digits; ++d) {
          sums[d][b] = _mm256_add_epi32(sums[d][b], _mm256_madd_epi16(values, factors[d]));
        }
      };
      int64_t i = 0;
      for (; i + 2 <= width; i += 2) {
        const auto pair = digitsOf<digits>(
            _mm256_set1_epi32(loadElement(reinterpret_cast<const int32_t*>(taps + i))));
        for (int b = 0; b < n; ++b) {
          add(even, b, signedVoxels(voxels + i + 16 * b, count), pair);
          add(odd, b, signedVoxels(voxels + i + 16 * b + 1, count), pair);
        }
      }
      if (i < width) {
        const __m256i tap = _mm256_set1_epi32(loadElement(taps + i) & 0xFFFF);
        const auto first = digitsOf<digits>(tap),
                   second = digitsOf<digits>(_mm256_slli_epi32(tap, 16));
        for (int b = 0; b < n; ++b) {
          const __m256i last = signedVoxels(voxels + i + 16 * b, count);
          add(even, b, last, first);
          add(odd, b, last, second);
        }
      }
    }

    // The sums of the first (half = 0) or the last eight voxels of a block.
    template <int half>
    NUQI_INLINE Doubles ofEight(int b) const {
      Doubles sums{};
      for (int d = digits - 1; d >= 0; --d) {
        const __m256i lower = _mm256_unpacklo_epi32(even[d][b], odd[d][b]),
                      upper = _mm256_unpackhi_epi32(even[d][b], odd[d][b]);
        const Doubles digit{_mm256_cvtepi32_pd(_mm256_extracti128_si256(lower, half)),
                            _mm256_cvtepi32_pd(_mm256_extracti128_si256(upper, half))};
        sums = d == digits - 1 ? digit : sums * _mm256_set1_pd(256) + digit;
      }
      return sums;
    }
  };

  template <int digits, typename RowAt, typename Use>
  NUQI_INLINE void sumPairs(RowAt rowAt, int64_t width, Use use) const {
    forPieces<16, 4 / digits>(
        width, [&]<int n>(BlocksAtOnce<n>, int64_t x, auto count) NUQI_INLINE_LAMBDA {
          PairSums<digits, n> sums;
          kernel_.forRows(rowAt, [&](const Tap* taps, const T* voxels) NUQI_INLINE_LAMBDA {
            sums.addRow(taps, voxels + x, kernel_.size.width, count);
          });
          const auto useEight = [&](int64_t at, int64_t number, Doubles eight) NUQI_INLINE_LAMBDA {
            if constexpr (std::is_same_v<T, uint16_t>) {
              const __m256d offset = _mm256_set1_pd(offset_);
              eight = eight + Doubles{offset, offset};
            }
            use(at, number, eight);
          };
          for (int b = 0; b < n; ++b) {
            const int64_t at = x + 16 * b;
            useEight(at, std::min<int64_t>(count, 8), sums.template ofEight<0>(b));
            if (count > 8) useEight(at + count - 8, 8, sums.template ofEight<1>(b));
          }
        });
  }

  Kernel3D<Tap> kernel_;
  Method method_ = Method::Singly;
  double offset_ = 0;  // makes up for the 32768 subtracted from unsigned voxels
};

}  // namespace nuqi
