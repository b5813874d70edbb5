// A 256-bit register of elements of one type, and the operations from which kernels are built.
//
// Widening takes the lower and upper halves of each 128-bit lane, and narrowing packs them in the
// same order, so kernels never need to move elements across these lanes.
#pragma once

#include <immintrin.h>

#include <bit>
#include <cstdint>
#include <cstring>
#include <type_traits>

namespace nuqi {

#ifdef NUQI_SANITIZE
// If everything were inlined into one function, clang would take minutes to compile the sanitizers'
// checks in a warp's loop.
#define NUQI_INLINE inline
#define NUQI_INLINE_LAMBDA
#else
#define NUQI_INLINE inline __attribute__((always_inline))
// For lambdas that a loop calls for every register. Compilers don't inline all of them on their
// own, which makes norms, minima and maxima, comparisons and some warps take 1.3 to 5 times as
// long.
#define NUQI_INLINE_LAMBDA __attribute__((always_inline))
#endif

// Loads and stores of elements at unaligned addresses. The casts to char* are needed: without them,
// clang infers the alignment from the pointer's type.
template <typename T>
NUQI_INLINE T loadElement(const T* address) {
  T value;
  std::memcpy(&value, reinterpret_cast<const char*>(address), sizeof value);
  return value;
}

template <typename T>
NUQI_INLINE void storeElement(T* address, T value) {
  std::memcpy(reinterpret_cast<char*>(address), &value, sizeof value);
}

// Copies unaligned elements. The size is in bytes.
NUQI_INLINE void copyBytes(void* to, const void* from, size_t bytes) {
  std::memcpy(to, from, bytes);
}

// Load and store the first 4, 8, 12 or 16 bytes of half a register.
template <int bytes = 16>
NUQI_INLINE __m128i loadHalf(const void* address) {
  if constexpr (bytes == 16) return _mm_loadu_si128(static_cast<const __m128i_u*>(address));
  if constexpr (bytes == 4) return _mm_loadu_si32(address);
  const __m128i first = _mm_loadu_si64(address);
  if constexpr (bytes == 8) return first;
  return _mm_unpacklo_epi64(first, _mm_loadu_si32(static_cast<const char*>(address) + 8));
}
template <int bytes = 16>
NUQI_INLINE void storeHalf(void* address, __m128i value) {
  static_assert(bytes % 4 == 0 && bytes <= 16);
  if constexpr (bytes == 16) return _mm_storeu_si128(static_cast<__m128i_u*>(address), value);
  if constexpr (bytes == 4) return _mm_storeu_si32(address, value);
  _mm_storeu_si64(address, value);
  if (bytes == 12) _mm_storeu_si32(static_cast<char*>(address) + 8, _mm_srli_si128(value, 8));
}

// The same for a whole register. Here, the number of bytes can also be 32.
template <int bytes>
NUQI_INLINE __m256i loadBytes(const void* address) {
  if constexpr (bytes == 32) return _mm256_loadu_si256(static_cast<const __m256i_u*>(address));
  if constexpr (bytes < 32) return _mm256_castsi128_si256(loadHalf<bytes>(address));
}
template <int bytes>
NUQI_INLINE void storeBytes(void* address, __m256i value) {
  if constexpr (bytes == 32) _mm256_storeu_si256(static_cast<__m256i_u*>(address), value);
  if constexpr (bytes < 32) storeHalf<bytes>(address, _mm256_castsi256_si128(value));
}

template <typename T>
struct Register {
  using Element = T;
  static constexpr int count = 32 / static_cast<int>(sizeof(T));

  __m256i bits;

  static NUQI_INLINE Register load(const void* address) {
    return {_mm256_loadu_si256(static_cast<const __m256i*>(address))};
  }
  NUQI_INLINE void store(void* address) const {
    _mm256_storeu_si256(static_cast<__m256i*>(address), bits);
  }
  // Stores the first `elements` elements, up to the whole register, and writes nothing beyond them.
  NUQI_INLINE void storeFirst(void* address, int64_t elements) const {
    if (elements == count) return store(address);
    const int64_t bytes = elements * int64_t{sizeof(T)};
    char* to = static_cast<char*>(address);
    __m128i rest = _mm256_castsi256_si128(bits);
    if (bytes & 16) {
      _mm_storeu_si128(reinterpret_cast<__m128i_u*>(to), rest);
      rest = _mm256_extracti128_si256(bits, 1);
      to += 16;
    }
    const auto storePiece = [&](auto piece) NUQI_INLINE_LAMBDA {
      constexpr int size = sizeof piece;
      if (size < static_cast<int>(sizeof(T)) || (bytes & size) == 0) return;
      std::memcpy(to, &rest, size);
      rest = _mm_srli_si128(rest, size);
      to += size;
    };
    storePiece(int64_t{});
    storePiece(int32_t{});
    storePiece(int16_t{});
    storePiece(int8_t{});
  }
  static NUQI_INLINE Register zero() { return {_mm256_setzero_si256()}; }
  static NUQI_INLINE Register repeat(T value) {
    if constexpr (sizeof(T) == 1) {
      return {_mm256_set1_epi8(std::bit_cast<char>(value))};
    } else if constexpr (sizeof(T) == 2) {
      return {_mm256_set1_epi16(std::bit_cast<short>(value))};
    } else if constexpr (sizeof(T) == 4) {
      return {_mm256_set1_epi32(std::bit_cast<int>(value))};
    } else {
      return {_mm256_set1_epi64x(std::bit_cast<long long>(value))};
    }
  }

  // Reinterprets the bits as elements of another type.
  template <typename Other>
  NUQI_INLINE Register<Other> as() const {
    return {bits};
  }
  NUQI_INLINE __m256 floats() const { return _mm256_castsi256_ps(bits); }
  NUQI_INLINE __m256d doubles() const { return _mm256_castsi256_pd(bits); }
};

NUQI_INLINE Register<float> toRegister(__m256 floats) {
  return {_mm256_castps_si256(floats)};
}
NUQI_INLINE Register<double> toRegister(__m256d doubles) {
  return {_mm256_castpd_si256(doubles)};
}

// The values of 32-bit integers or floats, as floats.
NUQI_INLINE __m256 toFloats(Register<int32_t> integers) {
  return _mm256_cvtepi32_ps(integers.bits);
}
NUQI_INLINE __m256 toFloats(Register<float> floats) {
  return floats.floats();
}

// Floats follow the calling thread's control register (rounding mode, flush to zero); integers wrap
// around.
template <typename T>
NUQI_INLINE Register<T> operator+(Register<T> a, Register<T> b) {
  if constexpr (std::is_same_v<T, float>) {
    return toRegister(_mm256_add_ps(a.floats(), b.floats()));
  } else if constexpr (std::is_same_v<T, double>) {
    return toRegister(_mm256_add_pd(a.doubles(), b.doubles()));
  } else if constexpr (sizeof(T) == 1) {
    return {_mm256_add_epi8(a.bits, b.bits)};
  } else if constexpr (sizeof(T) == 2) {
    return {_mm256_add_epi16(a.bits, b.bits)};
  } else if constexpr (sizeof(T) == 4) {
    return {_mm256_add_epi32(a.bits, b.bits)};
  } else {
    return {_mm256_add_epi64(a.bits, b.bits)};
  }
}

template <typename T>
NUQI_INLINE Register<T> operator-(Register<T> a, Register<T> b) {
  if constexpr (std::is_same_v<T, float>) {
    return toRegister(_mm256_sub_ps(a.floats(), b.floats()));
  } else if constexpr (std::is_same_v<T, double>) {
    return toRegister(_mm256_sub_pd(a.doubles(), b.doubles()));
  } else if constexpr (sizeof(T) == 1) {
    return {_mm256_sub_epi8(a.bits, b.bits)};
  } else if constexpr (sizeof(T) == 2) {
    return {_mm256_sub_epi16(a.bits, b.bits)};
  } else if constexpr (sizeof(T) == 4) {
    return {_mm256_sub_epi32(a.bits, b.bits)};
  } else {
    return {_mm256_sub_epi64(a.bits, b.bits)};
  }
}

// a * b + c with a single rounding.
NUQI_INLINE float fma(float a, float b, float c) {
  return __builtin_fmaf(a, b, c);
}
NUQI_INLINE double fma(double a, double b, double c) {
  return __builtin_fma(a, b, c);
}
NUQI_INLINE __m128 fma(__m128 a, __m128 b, __m128 c) {
  return _mm_fmadd_ps(a, b, c);
}
NUQI_INLINE __m256 fma(__m256 a, __m256 b, __m256 c) {
  return _mm256_fmadd_ps(a, b, c);
}
NUQI_INLINE __m256d fma(__m256d a, __m256d b, __m256d c) {
  return _mm256_fmadd_pd(a, b, c);
}
NUQI_INLINE Register<float> fma(Register<float> a, Register<float> b, Register<float> c) {
  return toRegister(fma(a.floats(), b.floats(), c.floats()));
}
NUQI_INLINE Register<double> fma(Register<double> a, Register<double> b, Register<double> c) {
  return toRegister(fma(a.doubles(), b.doubles(), c.doubles()));
}

// If both operands are NaNs, the processor returns the first. Compilers swap the operands of sums
// and products freely, and not always the same way in a row's loop and in its tail. These functions
// keep their order.
NUQI_INLINE Register<float> addInOrder(Register<float> first, Register<float> second) {
  __m256 sum;
  asm("vaddps %2, %1, %0" : "=x"(sum) : "x"(first.floats()), "x"(second.floats()));
  return toRegister(sum);
}
NUQI_INLINE Register<float> multiplyInOrder(Register<float> first, Register<float> second) {
  __m256 product;
  asm("vmulps %2, %1, %0" : "=x"(product) : "x"(first.floats()), "x"(second.floats()));
  return toRegister(product);
}

template <typename T>
NUQI_INLINE Register<T> operator&(Register<T> a, Register<T> b) {
  return {_mm256_and_si256(a.bits, b.bits)};
}

template <typename T>
NUQI_INLINE Register<T> operator|(Register<T> a, Register<T> b) {
  return {_mm256_or_si256(a.bits, b.bits)};
}

template <typename T>
NUQI_INLINE Register<T> operator^(Register<T> a, Register<T> b) {
  return {_mm256_xor_si256(a.bits, b.bits)};
}

// The sum, saturated to the range of T: 8-bit unsigned or 16-bit integers.
template <typename T>
NUQI_INLINE Register<T> addSaturated(Register<T> a, Register<T> b) {
  if constexpr (std::is_same_v<T, uint8_t>) {
    return {_mm256_adds_epu8(a.bits, b.bits)};
  } else if constexpr (std::is_same_v<T, uint16_t>) {
    return {_mm256_adds_epu16(a.bits, b.bits)};
  } else {
    static_assert(std::is_same_v<T, int16_t>);
    return {_mm256_adds_epi16(a.bits, b.bits)};
  }
}

template <typename T>
NUQI_INLINE Register<T> subtractSaturated(Register<T> a, Register<T> b) {
  if constexpr (std::is_same_v<T, uint8_t>) {
    return {_mm256_subs_epu8(a.bits, b.bits)};
  } else if constexpr (std::is_same_v<T, uint16_t>) {
    return {_mm256_subs_epu16(a.bits, b.bits)};
  } else {
    static_assert(std::is_same_v<T, int16_t>);
    return {_mm256_subs_epi16(a.bits, b.bits)};
  }
}

// The average of unsigned 8- or 16-bit elements, with halves rounded up.
template <typename T>
NUQI_INLINE Register<T> average(Register<T> a, Register<T> b) {
  return {sizeof(T) == 1 ? _mm256_avg_epu8(a.bits, b.bits) : _mm256_avg_epu16(a.bits, b.bits)};
}

// For floats and all integers but uint64_t. If floats compare equal (such as 0 and -0) or one of
// them is a NaN, the result is the second operand.
template <typename T>
NUQI_INLINE Register<T> minimum(Register<T> a, Register<T> b) {
  constexpr bool isSigned = std::is_signed_v<T>;
  if constexpr (std::is_same_v<T, float>) {
    return toRegister(_mm256_min_ps(a.floats(), b.floats()));
  } else if constexpr (std::is_same_v<T, double>) {
    return toRegister(_mm256_min_pd(a.doubles(), b.doubles()));
  } else if constexpr (sizeof(T) == 1) {
    return {isSigned ? _mm256_min_epi8(a.bits, b.bits) : _mm256_min_epu8(a.bits, b.bits)};
  } else if constexpr (sizeof(T) == 2) {
    return {isSigned ? _mm256_min_epi16(a.bits, b.bits) : _mm256_min_epu16(a.bits, b.bits)};
  } else if constexpr (std::is_same_v<T, int64_t>) {
    return {_mm256_blendv_epi8(a.bits, b.bits, _mm256_cmpgt_epi64(a.bits, b.bits))};
  } else {
    static_assert(sizeof(T) == 4);
    return {isSigned ? _mm256_min_epi32(a.bits, b.bits) : _mm256_min_epu32(a.bits, b.bits)};
  }
}

template <typename T>
NUQI_INLINE Register<T> maximum(Register<T> a, Register<T> b) {
  constexpr bool isSigned = std::is_signed_v<T>;
  if constexpr (std::is_same_v<T, float>) {
    return toRegister(_mm256_max_ps(a.floats(), b.floats()));
  } else if constexpr (std::is_same_v<T, double>) {
    return toRegister(_mm256_max_pd(a.doubles(), b.doubles()));
  } else if constexpr (sizeof(T) == 1) {
    return {isSigned ? _mm256_max_epi8(a.bits, b.bits) : _mm256_max_epu8(a.bits, b.bits)};
  } else if constexpr (sizeof(T) == 2) {
    return {isSigned ? _mm256_max_epi16(a.bits, b.bits) : _mm256_max_epu16(a.bits, b.bits)};
  } else if constexpr (std::is_same_v<T, int64_t>) {
    return {_mm256_blendv_epi8(b.bits, a.bits, _mm256_cmpgt_epi64(a.bits, b.bits))};
  } else {
    static_assert(sizeof(T) == 4);
    return {isSigned ? _mm256_max_epi32(a.bits, b.bits) : _mm256_max_epu32(a.bits, b.bits)};
  }
}

// Shifts 16- and 32-bit integers; signed ones are shifted arithmetically.
template <typename T>
NUQI_INLINE Register<T> shiftRight(Register<T> a, __m128i count) {
  constexpr bool isSigned = std::is_signed_v<T>;
  if constexpr (sizeof(T) == 2) {
    return {isSigned ? _mm256_sra_epi16(a.bits, count) : _mm256_srl_epi16(a.bits, count)};
  } else {
    static_assert(sizeof(T) == 4);
    return {isSigned ? _mm256_sra_epi32(a.bits, count) : _mm256_srl_epi32(a.bits, count)};
  }
}
template <typename T>
NUQI_INLINE Register<T> shiftRight(Register<T> a, int count) {
  return shiftRight(a, _mm_cvtsi32_si128(count));
}
template <typename T>
NUQI_INLINE Register<T> shiftLeft(Register<T> a, __m128i count) {
  static_assert(sizeof(T) == 2 || sizeof(T) == 4);
  return {sizeof(T) == 2 ? _mm256_sll_epi16(a.bits, count) : _mm256_sll_epi32(a.bits, count)};
}

// A mask with all bits set in lanes where a and b are equal. For integers only.
template <typename T>
NUQI_INLINE Register<T> areEqual(Register<T> a, Register<T> b) {
  static_assert(std::is_integral_v<T>);
  if constexpr (sizeof(T) == 1) return {_mm256_cmpeq_epi8(a.bits, b.bits)};
  if constexpr (sizeof(T) == 2) return {_mm256_cmpeq_epi16(a.bits, b.bits)};
  if constexpr (sizeof(T) == 4) return {_mm256_cmpeq_epi32(a.bits, b.bits)};
  if constexpr (sizeof(T) == 8) return {_mm256_cmpeq_epi64(a.bits, b.bits)};
}

// A mask with all bits set in lanes where a is greater than b. For signed integers only.
template <typename T>
NUQI_INLINE __m256i isGreater(Register<T> a, Register<T> b) {
  static_assert(std::is_integral_v<T> && std::is_signed_v<T>);
  if constexpr (sizeof(T) == 1) return _mm256_cmpgt_epi8(a.bits, b.bits);
  if constexpr (sizeof(T) == 2) return _mm256_cmpgt_epi16(a.bits, b.bits);
  if constexpr (sizeof(T) == 4) return _mm256_cmpgt_epi32(a.bits, b.bits);
  if constexpr (sizeof(T) == 8) return _mm256_cmpgt_epi64(a.bits, b.bits);
}

// Blends byte by byte: takes b where the top bit of the mask's byte is set, else a.
template <typename T>
NUQI_INLINE Register<T> select(Register<T> a, Register<T> b, __m256i mask) {
  return {_mm256_blendv_epi8(a.bits, b.bits, mask)};
}

// The signed type that is twice as wide as T and holds sums and differences of two T exactly.
template <typename T>
using Wide = std::conditional_t<sizeof(T) == 1, int16_t, int32_t>;

template <typename T>
NUQI_INLINE Register<Wide<T>> widenLower(Register<T> a) {
  const __m256i zero = _mm256_setzero_si256();
  if constexpr (std::is_same_v<T, uint8_t>) {
    return {_mm256_unpacklo_epi8(a.bits, zero)};
  } else if constexpr (std::is_same_v<T, uint16_t>) {
    return {_mm256_unpacklo_epi16(a.bits, zero)};
  } else if constexpr (std::is_same_v<T, int8_t>) {
    return {_mm256_srai_epi16(_mm256_unpacklo_epi8(zero, a.bits), 8)};
  } else {
    static_assert(std::is_same_v<T, int16_t>);
    return {_mm256_srai_epi32(_mm256_unpacklo_epi16(zero, a.bits), 16)};
  }
}

template <typename T>
NUQI_INLINE Register<Wide<T>> widenUpper(Register<T> a) {
  const __m256i zero = _mm256_setzero_si256();
  if constexpr (std::is_same_v<T, uint8_t>) {
    return {_mm256_unpackhi_epi8(a.bits, zero)};
  } else if constexpr (std::is_same_v<T, uint16_t>) {
    return {_mm256_unpackhi_epi16(a.bits, zero)};
  } else if constexpr (std::is_same_v<T, int8_t>) {
    return {_mm256_srai_epi16(_mm256_unpackhi_epi8(zero, a.bits), 8)};
  } else {
    static_assert(std::is_same_v<T, int16_t>);
    return {_mm256_srai_epi32(_mm256_unpackhi_epi16(zero, a.bits), 16)};
  }
}

// Packs two wide registers into one register of T, with saturation.
template <typename T>
NUQI_INLINE Register<T> narrow(Register<Wide<T>> lower, Register<Wide<T>> upper) {
  if constexpr (std::is_same_v<T, uint8_t>) {
    return {_mm256_packus_epi16(lower.bits, upper.bits)};
  } else if constexpr (std::is_same_v<T, int8_t>) {
    return {_mm256_packs_epi16(lower.bits, upper.bits)};
  } else if constexpr (std::is_same_v<T, uint16_t>) {
    return {_mm256_packus_epi32(lower.bits, upper.bits)};
  } else {
    static_assert(std::is_same_v<T, int16_t>);
    return {_mm256_packs_epi32(lower.bits, upper.bits)};
  }
}

}  // namespace nuqi
