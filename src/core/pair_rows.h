// Plain rows for pairs, quotients and norms. They check nothing, and any count is valid.
//
// They are a set for programs that link the library's objects; the library itself calls only
// ownVecPick and ownVecJoin.
#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <limits>

#include "core/unroll.h"
#include "core/vector_rows.h"

namespace nuqi {

// The first, or the second, element of every pair: real and imaginary parts.
template <int which, typename T>
void ownVecPick(const T* pairs, T* dst, int64_t count) {
  for (int64_t i = 0; i < count; ++i) storeElement(dst + i, loadElement(pairs + 2 * i + which));
}

// Pairs out of two rows.
template <typename T>
void ownVecJoin(const T* first, const T* second, T* pairs, int64_t count) {
  for (int64_t i = 0; i < count; ++i) {
    storeElement(pairs + 2 * i, loadElement(first + i));
    storeElement(pairs + 2 * i + 1, loadElement(second + i));
  }
}

// Pairs whose other element is 0.
template <int which, typename T>
void ownVecJoinZero(const T* src, T* pairs, int64_t count) {
  for (int64_t i = 0; i < count; ++i) {
    storeElement(pairs + 2 * i + which, loadElement(src + i));
    storeElement(pairs + 2 * i + 1 - which, T{});
  }
}

// The lengths of pairs of integers, as ownVecMagnitude_16s_Sfs has them.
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

// The quotient rows return 1 when some divisor was 0.

// value / src; a divisor of 0 gives an infinity with the value's sign, or a NaN when the value is 0
// too.
inline int ownVecDivCRev_32f(const float* src, float value, float* dst, int64_t count) {
  int hasZero = 0;
  for (int64_t i = 0; i < count; ++i) {
    const float divisor = loadElement(src + i);
    hasZero |= divisor == 0;
    storeElement(dst + i, value / (divisor == 0 ? 0.0f : divisor));
  }
  return hasZero;
}

// src2 / src1, as the processor divides.
inline int ownVecDiv_64f(const double* src1, const double* src2, double* dst, int64_t count) {
  int hasZero = 0;
  for (int64_t i = 0; i < count; ++i) {
    const double divisor = loadElement(src1 + i);
    hasZero |= divisor == 0;
    storeElement(dst + i, loadElement(src2 + i) / divisor);
  }
  return hasZero;
}

// src2 / src1 for pairs of real and imaginary parts; a divisor of 0 gives two NaNs.
template <typename T>
int ownVecDivComplex(const T* src1, const T* src2, T* dst, int64_t count) {
  int hasZero = 0;
  for (int64_t i = 0; i < 2 * count; i += 2) {
    const T ar = loadElement(src1 + i), ai = loadElement(src1 + i + 1);
    const T br = loadElement(src2 + i), bi = loadElement(src2 + i + 1);
    const T square = ar * ar + ai * ai;
    hasZero |= square == 0;
    const T inverse = square == 0 ? std::numeric_limits<T>::quiet_NaN() : 1 / square;
    storeElement(dst + i, (br * ar + bi * ai) * inverse);
    storeElement(dst + i + 1, (bi * ar - br * ai) * inverse);
  }
  return hasZero;
}

// src2 / src1 times 2 to the power of minus the scale factor, rounded in the current mode and
// saturated. Any number but 0 over 0 is the end of the range on its side.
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

// The norms of a row, and of the difference of two. Those of 16-bit integers are exact. Floats are
// added up in one order, wherever they lie in memory: 32 bytes at a time, a lane for each element,
// and of what remains 16, 8 and 4 bytes, from the first lane on.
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
