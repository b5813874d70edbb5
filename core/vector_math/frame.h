// What all vector elementary functions share: the checks, the loop, the control register and the
// elements that a formula does not cover.
//
// A function describes itself as a struct:
//
//   struct Ln {
//     using Element = float;
//     static constexpr int inputs = 1, outputs = 1;
//     // The formula, for every lane.
//     static void compute(const __m256* x, __m256* result);
//     // A bit for each lane that the formula doesn't cover.
//     static int marked(const __m256* x);
//     // One such element, and its status code.
//     static int32_t special(const float* x, float* result);
//   };
//   return runVectorMath<Ln>({src}, {dst}, count);
#pragma once

#include <algorithm>

#include "core/float_environment.h"
#include "core/rows.h"
#include "core/vector_math/vector_math.h"

namespace nuqi {

// ---- Formulas: vectors of floats or doubles, with numbers in the place of any operand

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

template <typename V, typename B, typename C>
NUQI_INLINE V fma(V a, B b, C c) {
  return fma(a, toVector(b), toVector(c));
}
// c - a * b with one rounding.
template <typename V, typename B, typename C>
NUQI_INLINE V subtractProduct(V a, B b, C c) {
  if constexpr (std::is_same_v<V, __m256>) {
    return _mm256_fnmadd_ps(a, toVector(b), toVector(c));
  } else {
    return _mm256_fnmadd_pd(a, toVector(b), toVector(c));
  }
}

// A polynomial by Horner's rule, the highest coefficient first.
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
// Flips the signs of x where those of the second argument are set; its other bits must be 0.
NUQI_INLINE __m256 flip(__m256 x, __m256 signs) {
  return _mm256_xor_ps(x, signs);
}
NUQI_INLINE __m256d flip(__m256d x, __m256d signs) {
  return _mm256_xor_pd(x, signs);
}

// Adding it rounds a float to an integer, which the sum's low bits then hold.
constexpr float floatShifter = 0x1.8p23f;
constexpr double doubleShifter = 0x1.8p52;

// ---- The frame

template <typename Function>
struct VectorMathCall {
  using T = typename Function::Element;
  using V = decltype(toVector(T{}));
  static constexpr int lanes = 32 / sizeof(T);
  static constexpr int inputs = Function::inputs, outputs = Function::outputs;

  const T* src[inputs];
  T* dst[outputs];

  // Elements that the formula does not cover, in order. The hook finds its element stored and may
  // change it there; its last argument is a word that each function owns.
  [[gnu::noinline]] int32_t repair(const V* x, V* result, int marked, int32_t index) const {
    static uint32_t context;
    alignas(32) T in[inputs][lanes], out[outputs][lanes];
    for (int i = 0; i < inputs; ++i) std::memcpy(in[i], &x[i], sizeof(V));
    for (int i = 0; i < outputs; ++i) std::memcpy(out[i], &result[i], sizeof(V));
    int32_t status = nuqOk;
    for (int lane = 0; lane < lanes; ++lane) {
      if ((marked >> lane & 1) == 0) continue;
      T values[inputs], results[outputs];
      for (int i = 0; i < inputs; ++i) values[i] = in[i][lane];
      const int32_t code = Function::special(values, results);
      for (int i = 0; i < outputs; ++i) out[i][lane] = results[i];
      if (code == nuqOk) continue;
      status = code;
      const int32_t element = index + lane;
      for (int i = 0; i < outputs; ++i) std::memcpy(dst[i] + element, &out[i][lane], sizeof(T));
      ownVmErrorHook(code, element, src[0], src[inputs - 1], dst[0], dst[outputs - 1], &context);
      for (int i = 0; i < outputs; ++i) std::memcpy(&out[i][lane], dst[i] + element, sizeof(T));
    }
    for (int i = 0; i < outputs; ++i) std::memcpy(&result[i], out[i], sizeof(V));
    return status;
  }

  [[gnu::noinline]] int32_t run(int32_t count) const {
    int32_t status = nuqOk;
    const auto step = [&](const V* x, V* result, int32_t index) NUQI_INLINE_LAMBDA {
      Function::compute(x, result);
      if (const int marked = Function::marked(x)) [[unlikely]] {
        // Copies, so that the others can stay in registers.
        V in[inputs], out[outputs];
        std::copy_n(x, inputs, in);
        std::copy_n(result, outputs, out);
        if (const int32_t code = repair(in, out, marked, index)) status = code;
        std::copy_n(out, outputs, result);
      }
    };
    int32_t index = 0;
    for (; index <= count - lanes; index += lanes) {
      V x[inputs], result[outputs];
      for (int i = 0; i < inputs; ++i) std::memcpy(&x[i], src[i] + index, sizeof(V));
      step(x, result, index);
      for (int i = 0; i < outputs; ++i) std::memcpy(dst[i] + index, &result[i], sizeof(V));
    }
    if (index < count) {
      // The other lanes hold a number that every formula covers.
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
      step(x, result, index);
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
  constexpr uint32_t flags = 0x1F;  // all but the one for inexact results
  const uint32_t caller = ownGetMxcsr();
  const bool traps = (caller & mxcsr::allMasks) != mxcsr::allMasks;
  if (traps) ownSetMxcsr(caller | mxcsr::allMasks);
  const int32_t status = call.run(count);
  asm volatile("fnclex");
  const uint32_t after = ownGetMxcsr();
  if (traps) {
    ownSetMxcsr(caller);
  } else if (after & flags) {
    ownSetMxcsr(after & ~flags);
  }
  return status;
}

}  // namespace nuqi
