// What all vector math functions share: the argument checks, the loop, and the handling of the
// control register and of elements that a formula doesn't cover.
//
// A function is described by a struct:
//
//   struct Ln {
//     using Element = float;
//     static constexpr int inputs = 1, outputs = 1;
//     // Computes the formula in every lane.
//     static void compute(const __m256* x, __m256* result);
//     // Returns a bit for each lane that the formula doesn't cover.
//     static int uncoveredLanes(const __m256* x);
//     // Computes one such element and returns its status.
//     static int32_t special(const float* x, float* result);
//     // Optional: computes several such lanes at once and clears their bits. Returns the status of
//     // the last lane that has one; elements that are left to special must not have any.
//     static int32_t specials(const __m256* x, __m256* result, int& uncovered);
//   };
//   return runVectorMath<Ln>({{src}, {dst}}, count);
#pragma once

#include <algorithm>
#include <bit>

#include "core/float_environment.h"
#include "core/rows.h"
#include "core/vector_math/vector_math.h"

namespace nuqi {

// ---- Formulas: vectors of floats or doubles

NUQI_INLINE __m256 toVector(__m256 x) {
  return x;
}
NUQI_INLINE __m256 toVector(float x) {
  return _mm256_set1_ps(x);
}
NUQI_INLINE __m256d toVector(__m256d x) {
  return x;
}
NUQI_INLINE __m256d toVector(double x) {
  return _mm256_set1_pd(x);
}

// In these two, b and c can also be single values.
template <typename V, typename B, typename C>
NUQI_INLINE V fma(V a, B b, C c) {
  return fma(a, toVector(b), toVector(c));
}
// c - a * b with a single rounding.
template <typename V, typename B, typename C>
NUQI_INLINE V subtractProduct(V a, B b, C c) {
  if constexpr (std::is_same_v<V, __m256>) {
    return _mm256_fnmadd_ps(a, toVector(b), toVector(c));
  } else {
    return _mm256_fnmadd_pd(a, toVector(b), toVector(c));
  }
}

// A polynomial by Horner's rule, with the highest coefficient first.
template <typename V, typename T, typename... Ts>
NUQI_INLINE V polynomial(V x, T first, Ts... others) {
  V sum = toVector(first);
  ((sum = fma(sum, x, others)), ...);
  return sum;
}

NUQI_INLINE __m256i bitsOf(__m256 x) {
  return _mm256_castps_si256(x);
}
NUQI_INLINE __m256i bitsOf(__m256d x) {
  return _mm256_castpd_si256(x);
}
NUQI_INLINE __m256 floatsOf(__m256i x) {
  return _mm256_castsi256_ps(x);
}
NUQI_INLINE __m256d doublesOf(__m256i x) {
  return _mm256_castsi256_pd(x);
}

NUQI_INLINE __m256 signOf(__m256 x) {
  return _mm256_and_ps(x, toVector(-0.0f));
}
NUQI_INLINE __m256 absolute(__m256 x) {
  return _mm256_andnot_ps(toVector(-0.0f), x);
}
NUQI_INLINE __m256d absolute(__m256d x) {
  return _mm256_andnot_pd(toVector(-0.0), x);
}
// Flips the sign of x where that of the second argument is set. All other bits of the latter must
// be 0.
NUQI_INLINE __m256 flip(__m256 x, __m256 signs) {
  return _mm256_xor_ps(x, signs);
}
NUQI_INLINE __m256d flip(__m256d x, __m256d signs) {
  return _mm256_xor_pd(x, signs);
}

// Adding this constant rounds a float to an integer and leaves that integer in the sum's low bits.
constexpr float floatShifter = 0x1.8p23f;
constexpr double doubleShifter = 0x1.8p52;

// ---- The loop

template <typename Function>
struct VectorMathCall {
  using T = typename Function::Element;
  using V = decltype(toVector(T{}));
  static constexpr int lanes = 32 / sizeof(T);
  static constexpr int inputs = Function::inputs, outputs = Function::outputs;

  const T* src[inputs];
  T* dst[outputs];

  // Computes the elements that the formula doesn't cover. In images most of them are identical,
  // such as a background of zeros. So the last one is computed once for all lanes with the same
  // bits, and the others one by one. Returns the status of the last element that has one.
  [[gnu::noinline]] static int32_t computeUncovered(const V* x, V* result, int uncovered) {
    int32_t status = nuqOk;
    if constexpr (requires { Function::specials(x, result, uncovered); }) {
      status = Function::specials(x, result, uncovered);
      if (uncovered == 0) return status;
    }
    using Bits = Register<std::conditional_t<sizeof(T) == 4, int32_t, int64_t>>;
    T in[inputs][lanes], out[outputs][lanes], values[inputs], results[outputs];
    std::memcpy(in, x, sizeof in);
    const auto computeLane = [&](int lane) {
      for (int i = 0; i < inputs; ++i) values[i] = in[i][lane];
      return Function::special(values, results);
    };
    const int32_t lastStatus = computeLane(std::bit_width(static_cast<unsigned>(uncovered)) - 1);
    Bits areAlike = Bits::repeat(-1);
    for (int i = 0; i < inputs; ++i) {
      areAlike = areAlike & areEqual(Bits{bitsOf(x[i])}, Bits{bitsOf(toVector(values[i]))});
    }
    for (int i = 0; i < outputs; ++i) {
      select(Bits{bitsOf(result[i])}, Bits{bitsOf(toVector(results[i]))}, areAlike.bits)
          .store(&result[i]);
    }
    int rest = uncovered & ~(sizeof(T) == 4 ? _mm256_movemask_ps(areAlike.floats())
                                            : _mm256_movemask_pd(areAlike.doubles()));
    if (rest == 0) return lastStatus != nuqOk ? lastStatus : status;

    std::memcpy(out, result, sizeof out);
    for (; rest != 0; rest &= rest - 1) {
      const int lane = std::countr_zero(static_cast<unsigned>(rest));
      if (const int32_t code = computeLane(lane)) status = code;
      for (int i = 0; i < outputs; ++i) out[i][lane] = results[i];
    }
    std::memcpy(result, out, sizeof out);
    return lastStatus != nuqOk ? lastStatus : status;
  }

  [[gnu::noinline]] int32_t run(int32_t count) const {
    int32_t status = nuqOk;
    const auto step = [&](const V* x, V* result) NUQI_INLINE_LAMBDA {
      Function::compute(x, result);
      if (const int uncovered = Function::uncoveredLanes(x)) [[unlikely]] {
        // Copies, so that the originals can stay in registers.
        V in[inputs], out[outputs];
        std::copy_n(x, inputs, in);
        std::copy_n(result, outputs, out);
        if (const int32_t code = computeUncovered(in, out, uncovered)) status = code;
        std::copy_n(out, outputs, result);
      }
    };
    int32_t index = 0;
    for (; index <= count - lanes; index += lanes) {
      V x[inputs], result[outputs];
      for (int i = 0; i < inputs; ++i) copyBytes(&x[i], src[i] + index, sizeof(V));
      step(x, result);
      for (int i = 0; i < outputs; ++i) copyBytes(dst[i] + index, &result[i], sizeof(V));
    }
    if (index < count) {
      // The unused lanes hold a value that every formula covers.
      const int words = (count - index) * static_cast<int>(sizeof(T) / 4);
      const __m256i active =
          _mm256_cmpgt_epi32(_mm256_set1_epi32(words), _mm256_setr_epi32(0, 1, 2, 3, 4, 5, 6, 7));
      V x[inputs], result[outputs];
      for (int i = 0; i < inputs; ++i) {
        const __m256i elements =
            _mm256_maskload_epi32(reinterpret_cast<const int*>(src[i] + index), active);
        const __m256i filled =
            _mm256_blendv_epi8(bitsOf(toVector(static_cast<T>(0.75))), elements, active);
        std::memcpy(&x[i], &filled, sizeof(V));
      }
      step(x, result);
      for (int i = 0; i < outputs; ++i) {
        _mm256_maskstore_epi32(reinterpret_cast<int*>(dst[i] + index), active, bitsOf(result[i]));
      }
    }
    return status;
  }
};

template <typename Function>
int32_t runVectorMath(const VectorMathCall<Function>& call, int32_t count) {
  if (count <= 0) return nuqErrSize;
  for (const auto* pointer : call.src) {
    if (pointer == nullptr) return nuqErrNullPointer;
  }
  for (const auto* pointer : call.dst) {
    if (pointer == nullptr) return nuqErrNullPointer;
  }
  constexpr uint32_t flags = 0x1F;  // all but the precision flag
  const uint32_t caller = ownGetMxcsr();
  const bool traps = (caller & mxcsr::allMasks) != mxcsr::allMasks;
  if (traps) ownSetMxcsr(caller | mxcsr::allMasks);
  const int32_t status = call.run(count);
  asm volatile("fnclex");  // clears the x87 flags, which long double arithmetic can raise
  const uint32_t after = ownGetMxcsr();
  if (traps) {
    ownSetMxcsr(caller);
  } else if (after & flags) {
    ownSetMxcsr(after & ~flags);
  }
  return status;
}

}  // namespace nuqi
