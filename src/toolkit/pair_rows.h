// Complex pairs, quotients and norms of contiguous rows. Nothing is checked, and any count is
// valid.
#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <limits>

#include "core/unroll.h"
#include "toolkit/vector_rows.h"

namespace nuqi {

// Interleaves a row with zeros: its elements are the first or the second of each pair.
template <int which, typename T>
void ownVecJoinZero(const T* src, T* pairs, int64_t count) {
  for (int64_t i = 0; i < count; ++i) {
    storeElement(pairs + 2 * i + which, loadElement(src + i));
    storeElement(pairs + 2 * i + 1 - which, T{});
  }
}

// ownVecMagnitude_16s_Sfs for interleaved pairs.
inline void ownVecMagnitude_16sc_Sfs(const int16_t* pairs, int16_t* dst, int64_t count,
                                     int32_t scaleFactor) {
  constexpr int64_t piece = 128;
  for (int64_t i = 0; i < count; i += piece) {
    const int64_t size = std::min(piece, count - i);
    int16_t re[piece], im[piece];
    ownVecPick<0>(pairs + 2 * i, re, size);
    ownVecPick<1>(pairs + 2 * i, im, size);
    ownVecMagnitude_16s_Sfs(re, im, dst + i, size, scaleFactor);
  }
}

// Quotients. These return 1 if any divisor was 0.

// value / src. A divisor of 0, whatever its sign, gives an infinity with the sign of the value, or
// a NaN if that is 0 too.
inline int ownVecDivCRev_32f(const float* src, float value, float* dst, int64_t count) {
  int hasZero = 0;
  for (int64_t i = 0; i < count; ++i) {
    const float divisor = loadElement(src + i);
    hasZero |= divisor == 0;
    storeElement(dst + i, value / (divisor == 0 ? 0.0f : divisor));
  }
  return hasZero;
}

// src2 / src1
inline int ownVecDiv_64f(const double* src1, const double* src2, double* dst, int64_t count) {
  int hasZero = 0;
  for (int64_t i = 0; i < count; ++i) {
    const double divisor = loadElement(src1 + i);
    hasZero |= divisor == 0;
    storeElement(dst + i, loadElement(src2 + i) / divisor);
  }
  return hasZero;
}

// src2 / src1 for complex values; a divisor of 0 gives two NaNs. If T overflows or underflows on
// the way, the quotient is computed again in the next wider type.
template <typename T>
int ownVecDivComplex(const T* src1, const T* src2, T* dst, int64_t count) {
  using Wide = std::conditional_t<std::is_same_v<T, float>, double, long double>;
  int hasZero = 0;
  for (int64_t i = 0; i < 2 * count; i += 2) {
    const auto divide = [&]<typename Value>(Value ar, Value ai, Value br, Value bi) {
      const Value square = ar * ar + ai * ai, re = br * ar + bi * ai, im = bi * ar - br * ai;
      const Value inverse = square == 0 ? std::numeric_limits<Value>::quiet_NaN() : 1 / square;
      const bool isPrecise = std::isnormal(square) && std::isnormal(inverse) &&
                             std::isnormal(std::max(std::abs(re), std::abs(im)));
      if (std::is_same_v<Value, T> && !isPrecise) return false;
      hasZero |= square == 0;
      storeElement(dst + i, static_cast<T>(re * inverse));
      storeElement(dst + i + 1, static_cast<T>(im * inverse));
      return true;
    };
    const T ar = loadElement(src1 + i), ai = loadElement(src1 + i + 1);
    const T br = loadElement(src2 + i), bi = loadElement(src2 + i + 1);
    if (!divide(ar, ai, br, bi)) divide(Wide{ar}, Wide{ai}, Wide{br}, Wide{bi});
  }
  return hasZero;
}

// src2 / src1 times 2 to the power of -scaleFactor, rounded in the current mode and saturated. A
// positive value over 0 gives the largest integer, a negative one the smallest, and 0 / 0 gives 0.
inline int ownVecDiv_32s_Sfs(const int32_t* src1, const int32_t* src2, int32_t* dst, int64_t count,
                             int32_t scaleFactor) {
  constexpr double lowest = std::numeric_limits<int32_t>::min();
  constexpr double highest = std::numeric_limits<int32_t>::max();
  const int shift = std::clamp(scaleFactor, -100, 100);
  int hasZero = 0;
  for (int64_t i = 0; i < count; ++i) {
    const double divisor = loadElement(src1 + i), dividend = loadElement(src2 + i);
    hasZero |= divisor == 0;
    const double quotient =
        divisor != 0    ? std::ldexp(dividend, -shift) / divisor
        : dividend == 0 ? 0
        : dividend > 0  ? highest
                        : lowest;
    storeElement(
        dst + i, static_cast<int32_t>(std::nearbyint(std::clamp(quotient, lowest, highest))));
  }
  return hasZero;
}

// Norms of a row, and of the difference between two rows. Those of 16-bit integers are exact. The
// summation order of floats does not depend on alignment: blocks of 32 bytes go into one partial
// sum per lane, and the tail follows in blocks of 16, 8 and 4 bytes, starting at the first lane.
enum class RowNorm {
  Inf,
  L1,
  SumSqr
};
template <RowNorm norm, typename Result, typename T, typename... Rows>
Result measureRows(int64_t count, Result* result, const T* src, const Rows*... subtracted) {
  using Value = std::conditional_t<std::is_integral_v<T>, int64_t, T>;
  constexpr unsigned width = 32 / sizeof(Value);
  const auto fold = [](Value a, Value b) NUQI_INLINE_LAMBDA {
    return norm == RowNorm::Inf ? std::max(a, b) : a + b;
  };
  Value lanes[width] = {};
  int64_t i = 0;
  unroll<std::bit_width(width)>([&](auto halvings) NUQI_INLINE_LAMBDA {
    constexpr int part = width >> halvings;
    for (; i + part <= count; i += part) {
      for (int lane = 0; lane < part; ++lane) {
        const Value value =
            (Value{loadElement(src + i + lane)} - ... - Value{loadElement(subtracted + i + lane)});
        lanes[lane] = fold(lanes[lane], norm == RowNorm::SumSqr ? value * value : std::abs(value));
      }
    }
  });
  for (int half = width / 2; half > 0; half /= 2) {
    for (int lane = 0; lane < half; ++lane) lanes[lane] = fold(lanes[lane], lanes[lane + half]);
  }
  return *result = static_cast<Result>(lanes[0]);
}

template <typename T, typename Result>
Result ownNormInf(const T* src, int64_t count, Result* result) {
  return measureRows<RowNorm::Inf>(count, result, src);
}
template <typename T, typename Result>
Result ownNormDiffInf(const T* src1, const T* src2, int64_t count, Result* result) {
  return measureRows<RowNorm::Inf>(count, result, src1, src2);
}
template <typename T, typename Result>
Result ownNormL1(const T* src, int64_t count, Result* result) {
  return measureRows<RowNorm::L1>(count, result, src);
}
template <typename T, typename Result>
Result ownNormDiffL1(const T* src1, const T* src2, int64_t count, Result* result) {
  return measureRows<RowNorm::L1>(count, result, src1, src2);
}
template <typename T, typename Result>
Result ownSumSqr(const T* src, int64_t count, Result* result) {
  return measureRows<RowNorm::SumSqr>(count, result, src);
}
template <typename T, typename Result>
Result ownSumSqrDiff(const T* src1, const T* src2, int64_t count, Result* result) {
  return measureRows<RowNorm::SumSqr>(count, result, src1, src2);
}

}  // namespace nuqi
