// Alpha compositing of 16s, 32s, 32u and 32f images. Results are fixed to the last bit, so the way
// each step rounds must not change. It differs between types, and between the alphas of pixels and
// constant ones.
#include <nuqi/alpha.h>

#include <concepts>
#include <limits>

#include "alpha/composite.h"
#include "core/float_environment.h"

namespace nuqi {
namespace {

using namespace alpha;
using namespace composite;

// ---- Lanes: every second element, in floating point and as integers with room for products ------

using Int8 [[gnu::vector_size(32)]] = int32_t;
using Int4 [[gnu::vector_size(32)]] = int64_t;
using Uint4 [[gnu::vector_size(32)]] = uint64_t;

template <typename T>
struct Lanes;

// Results that are only saturated when join() packs them into elements.
struct Unsaturated {
  Int8 results;
};

template <>
struct Lanes<int16_t> {
  using Integers = Int8;
  using Reals = __m256;
  static constexpr int32_t full = 32767;
  // The floats nearest to 1 / full and to its square.
  static constexpr float perAlpha = 0x1.0002p-15f, perAlphas = 0x1.0004p-30f;

  static NUQI_INLINE Reals toReals(Integers a) {
    return _mm256_cvtepi32_ps(reinterpret_cast<__m256i>(a));
  }
  static NUQI_INLINE Integers round(Reals a) {
    return reinterpret_cast<Integers>(_mm256_cvtps_epi32(a));
  }
  static NUQI_INLINE Integers convert(Reals a) { return round(a); }
  static NUQI_INLINE Unsaturated saturate(Integers a) { return {a}; }
  static NUQI_INLINE Unsaturated saturate(Reals a) { return {round(a)}; }

  // Divides by full and rounds halves up.
  static NUQI_INLINE Integers overFull(Integers product) { return sumOverFull(product + 16384); }
  static NUQI_INLINE Integers overFull(Reals a, Reals b) {
    return sumOverFull(round(fma(a, b, _mm256_set1_ps(16384))));
  }
  // Takes a sum that already includes the half. The upper bits are added separately, because with
  // alphas out of range the whole sum would overflow.
  static NUQI_INLINE Integers sumOverFull(Integers sum) {
    const Integers upper = sum >> 15;
    return upper + (((sum & 32767) + upper) >> 15);
  }

  static NUQI_INLINE Integers multiply(Integers a, Integers b) { return a * b; }
  static NUQI_INLINE Integers multiplyByRest(Integers a, Integers alpha) {
    return a * (full - alpha);
  }

  static NUQI_INLINE Integers upperElements(__m256i a) {
    return reinterpret_cast<Integers>(_mm256_srai_epi32(a, 16));
  }
  static NUQI_INLINE Integers lowerElements(__m256i a) {
    return upperElements(_mm256_slli_epi32(a, 16));
  }
};

template <>
struct Lanes<int32_t> {
  using Integers = Int4;
  using Reals = __m256d;
  static constexpr int64_t full = 2147483647;
  static constexpr double perAlpha = 0x1.00000002p-31, perAlphas = 0x1.00000004p-62;

  // The lower 32 bits, offset by 2^31, become the end of the mantissa of a double from 2^52 on.
  static NUQI_INLINE Reals toReals(Integers a) {
    const __m256i exponent = _mm256_set1_epi64x(0x4330000000000000);
    const __m256i bits = _mm256_blend_epi32(reinterpret_cast<__m256i>(a), exponent, 0xAA);
    const __m256i positive = _mm256_xor_si256(bits, _mm256_set1_epi64x(0x80000000));
    return _mm256_castsi256_pd(positive) - (0x1p52 + 0x1p31);
  }
  // Rounds to an integer below 2^51 and returns its lower 32 bits. The addition alone would round
  // negative values down if the caller's rounding mode is towards zero.
  static NUQI_INLINE Integers round(Reals a) {
    return reinterpret_cast<Integers>(_mm256_round_pd(a, _MM_FROUND_CUR_DIRECTION) + 0x1.8p52);
  }
  // The same, but values beyond 32 bits become the lowest integer.
  static NUQI_INLINE Integers convert(Reals a) {
    return reinterpret_cast<Integers>(_mm256_cvtepi32_epi64(_mm256_cvtpd_epi32(a)));
  }
  static NUQI_INLINE Integers saturate(Integers a) {
    const Integers lowest = Integers{} + std::numeric_limits<int32_t>::min();
    a = a > full ? Integers{} + full : a;
    return a < lowest ? lowest : a;
  }
  static NUQI_INLINE Integers saturate(Reals a) {
    return convert(
        _mm256_max_pd(_mm256_min_pd(a, _mm256_set1_pd(0x1.fffffffcp30)), _mm256_set1_pd(-0x1p31)));
  }

  // An offset keeps the sum positive, since AVX2 has no arithmetic right shift of 64-bit lanes.
  static NUQI_INLINE Integers overFull(Integers product) {
    constexpr uint64_t half = 1 << 30, lowest = uint64_t{1} << 63;
    const Uint4 sum = reinterpret_cast<Uint4>(product) + (half + lowest), upper = sum >> 31;
    const Uint4 quotient = upper + (((sum & full) + upper) >> 31);
    return reinterpret_cast<Integers>(quotient - ((lowest >> 31) + 2));
  }
  // The same steps in floating point. All but the first one are exact.
  static NUQI_INLINE Reals overFull(Reals a, Reals b) {
    const Reals sum = _mm256_round_pd(fma(a, b, _mm256_set1_pd(0x1p30)), _MM_FROUND_CUR_DIRECTION);
    const Reals upper = _mm256_floor_pd(sum * 0x1p-31);
    const Reals lower = fma(upper, _mm256_set1_pd(-0x1p31), sum);
    return upper + _mm256_floor_pd((lower + upper) * 0x1p-31);
  }

  static NUQI_INLINE Integers multiply(Integers a, Integers b) {
    return reinterpret_cast<Integers>(
        _mm256_mul_epi32(reinterpret_cast<__m256i>(a), reinterpret_cast<__m256i>(b)));
  }
  // full - alpha can need 33 bits, so a * full and a * alpha are computed separately.
  static NUQI_INLINE Integers multiplyByRest(Integers a, Integers alpha) {
    return (a << 31) - a - multiply(a, alpha);
  }

  static NUQI_INLINE Integers upperElements(__m256i a) {
    return reinterpret_cast<Integers>(
        _mm256_blend_epi32(_mm256_srli_epi64(a, 32), _mm256_srai_epi32(a, 31), 0xAA));
  }
  static NUQI_INLINE Integers lowerElements(__m256i a) {
    return reinterpret_cast<Integers>(
        _mm256_blend_epi32(a, _mm256_srai_epi32(_mm256_slli_epi64(a, 32), 31), 0xAA));
  }

  // Converts integers of any size.
  static NUQI_INLINE Integers toIntegers(Reals a) {
    return __builtin_convertvector(_mm256_round_pd(a, _MM_FROUND_CUR_DIRECTION), Integers);
  }
};

template <>
struct Lanes<uint32_t> {
  using Integers = Uint4;
  using Reals = __m256d;
  static constexpr uint64_t full = 4294967295;
  static constexpr double perAlpha = 0x1.00000001p-32, perAlphas = 0x1.00000002p-64;

  static NUQI_INLINE Reals toReals(Integers a) {
    const Reals shift = _mm256_set1_pd(0x1p52);
    return reinterpret_cast<Reals>(a | reinterpret_cast<Integers>(shift)) - shift;
  }
  // Returns the lower 32 bits.
  static NUQI_INLINE Integers round(Reals a) { return reinterpret_cast<Integers>(a + 0x1p52); }
  static NUQI_INLINE Integers convert(Reals a) { return round(a); }
  static NUQI_INLINE Integers saturate(Integers a) {
    return (a >> 32) != 0 ? Integers{} + full : a;
  }
  static NUQI_INLINE Integers saturate(Reals a) {
    return round(_mm256_min_pd(a, _mm256_set1_pd(full)));
  }

  static NUQI_INLINE Integers overFull(Integers product) {
    const Integers sum = product + (uint64_t{1} << 31);
    return (sum + (sum >> 32) + 1) >> 32;
  }

  static NUQI_INLINE Integers multiply(Integers a, Integers b) {
    return reinterpret_cast<Integers>(
        _mm256_mul_epu32(reinterpret_cast<__m256i>(a), reinterpret_cast<__m256i>(b)));
  }
  static NUQI_INLINE Integers multiplyByRest(Integers a, Integers alpha) {
    return multiply(a, full - alpha);
  }

  static NUQI_INLINE Integers upperElements(__m256i a) {
    return reinterpret_cast<Integers>(_mm256_srli_epi64(a, 32));
  }
  static NUQI_INLINE Integers lowerElements(__m256i a) {
    return reinterpret_cast<Integers>(_mm256_blend_epi32(a, _mm256_setzero_si256(), 0xAA));
  }
};

// An element both as an integer and in floating point. The one that isn't used costs nothing.
template <typename T>
struct Value {
  typename Lanes<T>::Integers integer;
  typename Lanes<T>::Reals real = Lanes<T>::toReals(integer);

  // The difference from full: the transparency, if the element is an alpha.
  NUQI_INLINE auto rest() const { return Lanes<T>::full - real; }
};

// Alphas repeat in all elements of a pixel or an image, so the upper elements stand for all.
template <typename T>
NUQI_INLINE Value<T> alphaValue(Register<T> alphas) {
  return {Lanes<T>::upperElements(alphas.bits)};
}
NUQI_INLINE Register<float> alphaValue(Register<float> alphas) {
  return alphas;
}

// Combines the results for the lower and the upper elements of all lanes into a register of T. Only
// their low bits are kept.
template <typename T>
NUQI_INLINE Register<T> join(auto lower, auto upper) {
  const auto low = reinterpret_cast<__m256i>(lower), high = reinterpret_cast<__m256i>(upper);
  if constexpr (sizeof(T) == 2) return {_mm256_blend_epi16(low, _mm256_slli_epi32(high, 16), 0xAA)};
  if constexpr (sizeof(T) == 4) return {_mm256_blend_epi32(low, _mm256_slli_epi64(high, 32), 0xAA)};
}
template <typename T>
NUQI_INLINE Register<T> join(Unsaturated lower, Unsaturated upper) {
  const __m256i packed = _mm256_packs_epi32(
      reinterpret_cast<__m256i>(lower.results), reinterpret_cast<__m256i>(upper.results));
  const __m128i inTurn = _mm_setr_epi8(0, 1, 8, 9, 2, 3, 10, 11, 4, 5, 12, 13, 6, 7, 14, 15);
  return {_mm256_shuffle_epi8(packed, _mm256_broadcastsi128_si256(inTurn))};
}

// Runs a kernel on the lower elements of all lanes, then on the upper ones.
template <typename Kernel, std::integral T>
NUQI_INLINE Register<T> inHalves(Kernel kernel, Register<T> a, Register<T> b) {
  using L = Lanes<T>;
  return join<T>(kernel(Value<T>{L::lowerElements(a.bits)}, Value<T>{L::lowerElements(b.bits)}),
                 kernel(Value<T>{L::upperElements(a.bits)}, Value<T>{L::upperElements(b.bits)}));
}

// ---- Integers ----------------------------------------------------------------------------------

// Composites colours. Most sums of products use fma: the first product is exact, the second one
// rounded.
template <int code, bool isConstant, typename T>
NUQI_INLINE auto compositeColour(Value<T> a, Value<T> alphaA, Value<T> b, Value<T> alphaB) {
  using L = Lanes<T>;
  constexpr bool is16s = sizeof(T) == 2;
  constexpr bool isPixel16s = is16s && !isConstant;
  constexpr auto k = L::perAlpha, kk = L::perAlphas;
  const auto A = a.real, B = b.real, a1 = alphaA.real, a2 = alphaB.real;
  const auto c1 = alphaA.rest(), c2 = alphaB.rest();
  if constexpr (code == nuqAlphaOver) {
    if constexpr (isConstant) return L::convert(k * fma(A, a1, k * c1 * a2 * B));
    if constexpr (is16s) return L::convert(k * (a1 * A + a2 * c1 * k * B));
    return L::convert(k * fma(a1, A, a2 * c1 * k * B));
  } else if constexpr (isMasking(operationOf<code>) && !isPremultiplied<code>) {
    const auto weight = code == nuqAlphaIn ? a2 : c2;
    return L::convert(isConstant ? a1 * kk * weight * A : kk * A * a1 * weight);
  } else if constexpr (code == nuqAlphaAtop) {
    if constexpr (isConstant) return L::round(kk * fma(A, a1 * a2, a2 * c1 * B));
    if constexpr (is16s) return L::round(fma(A, a1, c1 * B) * a2 * kk);
    if constexpr (std::is_signed_v<T>) return L::round(fma(A, a1, c1 * B) * (a2 * kk));
    return L::round(fma(B, c1, a1 * A) * (a2 * kk));
  } else if constexpr (code == nuqAlphaXor) {
    if constexpr (isPixel16s) {
      return L::convert(kk * fma(a1, fma(c2, A, -(a2 * B)), 32767.0f * a2 * B));
    }
    return L::convert(kk * fma(A, a1 * c2, c1 * a2 * B));
  } else if constexpr (code == nuqAlphaPlus) {
    return L::saturate(k * fma(A, a1, a2 * B));
  } else if constexpr (code == nuqAlphaOverPremultiplied) {
    return L::saturate(a.integer + L::overFull(L::multiplyByRest(b.integer, alphaA.integer)));
  } else if constexpr (code == nuqAlphaInPremultiplied) {
    return L::overFull(L::multiply(a.integer, alphaB.integer));
  } else if constexpr (code == nuqAlphaOutPremultiplied) {
    return L::overFull(L::multiplyByRest(a.integer, alphaB.integer));
  } else if constexpr (code == nuqAlphaAtopPremultiplied) {
    return L::saturate(k * (isPixel16s ? fma(B, c1, A * a2) : fma(A, a2, c1 * B)));
  } else if constexpr (code == nuqAlphaXorPremultiplied) {
    return L::saturate(k * (isPixel16s ? fma(c1, B, A * c2) : fma(A, c2, c1 * B)));
  } else {
    return L::saturate(a.integer + b.integer);
  }
}

// Composites the alphas of pixels. For exclusive, and for signed types with straight colours,
// products are computed in floating point, which rounds them. All others are exact.
template <int code, typename T>
NUQI_INLINE auto compositeAlpha(Value<T> alphaA, Value<T> alphaB) {
  using L = Lanes<T>;
  constexpr Operation operation = operationOf<code>;
  if constexpr (operation == Atop) {
    return alphaB.integer;
  } else if constexpr (operation == Plus) {
    return L::saturate(alphaA.integer + alphaB.integer);
  } else if constexpr (operation == Exclusive) {
    const auto second = alphaA.rest() * alphaB.real;
    constexpr bool isFused = isPremultiplied<code> && sizeof(T) == 4;
    return L::convert(L::perAlpha * (isFused ? fma(alphaB.rest(), alphaA.real, second)
                                             : alphaB.rest() * alphaA.real + second));
  } else if constexpr (!isPremultiplied<code> && std::is_same_v<T, int32_t>) {
    if constexpr (operation == In) return L::convert(L::overFull(alphaA.real, alphaB.real));
    if constexpr (operation == Out) return L::convert(L::overFull(alphaA.real, alphaB.rest()));
    return L::convert(alphaA.real + L::overFull(alphaA.rest(), alphaB.real));
  } else if constexpr (!isPremultiplied<code> && std::is_same_v<T, int16_t>) {
    if constexpr (operation == In) return L::overFull(alphaA.real, alphaB.real);
    if constexpr (operation == Out) return L::overFull(alphaA.real, alphaB.rest());
    return alphaA.integer + L::overFull(alphaA.rest(), alphaB.real);
  } else {
    if constexpr (operation == In) return L::overFull(L::multiply(alphaA.integer, alphaB.integer));
    if constexpr (operation == Out) {
      return L::overFull(L::multiplyByRest(alphaA.integer, alphaB.integer));
    }
    return alphaA.integer + L::overFull(L::multiplyByRest(alphaB.integer, alphaA.integer));
  }
}

// Divides products of alphas by full, for images that consist of alpha alone.
NUQI_INLINE Int4 overFullToZero(Int4 product) {
  // Products are only negative if alphas are out of range. Their quotients are truncated, all
  // others rounded.
  const Int4 result = Lanes<int32_t>::overFull(product);
  if (_mm256_movemask_pd(reinterpret_cast<__m256d>(product)) == 0) return result;
  return product < 0 ? (product + (1 << 30)) / Lanes<int32_t>::full : result;
}

template <Operation operation, typename T>
NUQI_INLINE auto compositeOnlyAlphas(Value<T> a, Value<T> b) {
  using L = Lanes<T>;
  if constexpr (operation == Exclusive && std::is_same_v<T, int16_t>) {
    const __m256 half = _mm256_set1_ps(16384);
    return L::sumOverFull(L::round(fma(b.real, a.rest(), fma(a.real, b.rest(), half))));
  } else if constexpr (operation == Exclusive && std::is_same_v<T, int32_t>) {
    const __m256d first = a.real * b.rest(), second = a.rest() * b.real;
    const Int4 sum = Lanes<T>::toIntegers(second + (first + _mm256_set1_pd(0x1p30)));
    const auto isNegative = reinterpret_cast<Int4>(first + second < _mm256_setzero_pd());
    const Uint4 positive = reinterpret_cast<Uint4>(sum);
    const Int4 result = reinterpret_cast<Int4>((positive + (positive >> 31)) >> 31);
    if (_mm256_testz_si256(
            reinterpret_cast<__m256i>(isNegative), reinterpret_cast<__m256i>(isNegative))) {
      return result;
    }
    return isNegative ? sum / Lanes<T>::full : result;
  } else if constexpr (std::is_same_v<T, int32_t> && operation == Over) {
    return a.integer + overFullToZero(L::multiplyByRest(b.integer, a.integer));
  } else if constexpr (std::is_same_v<T, int32_t> && operation == In) {
    return overFullToZero(L::multiply(a.integer, b.integer));
  } else if constexpr (std::is_same_v<T, int32_t> && operation == Out) {
    return overFullToZero(L::multiplyByRest(a.integer, b.integer));
  } else {
    return compositeAlpha<operation + 6>(a, b);
  }
}

// ---- Floats: products in single precision, sums with them in double -----------------------------

NUQI_INLINE __m256d wide(__m128 a) {
  return _mm256_cvtps_pd(a);
}
NUQI_INLINE __m128 single(__m256d a) {
  return _mm256_cvtpd_ps(a);
}

template <int code, bool isConstant>
NUQI_INLINE __m128 compositeFloats(__m128 a, __m128 alphaA, __m128 b, __m128 alphaB) {
  constexpr Operation operation = operationOf<code>;
  constexpr bool isStraight = !isPremultiplied<code>;
  const __m256d one = _mm256_set1_pd(1);
  const __m256d clearA = one - wide(alphaA), clearB = one - wide(alphaB);
  const __m128 colourA = isStraight ? alphaA * a : a, colourB = isStraight ? alphaB * b : b;
  if constexpr (operation == Over) return single(fma(wide(colourB), clearA, wide(colourA)));
  if constexpr (operation == In) return isStraight ? alphaA * alphaB * a : alphaB * a;
  if constexpr (operation == Out) {
    if constexpr (isConstant) return single(clearB * wide(colourA));
    return single(fma(-wide(colourA), wide(alphaB), wide(colourA)));
  }
  if constexpr (operation == Atop) {
    const __m128 upper = isStraight ? alphaA * alphaB * a : alphaB * a;
    return single(fma(wide(colourB), clearA, wide(upper)));
  }
  if constexpr (operation == Exclusive) {
    if constexpr (isConstant) {
      return single(fma(wide(colourA), clearB, clearA * wide(colourB)));
    }
    const __m256d sum = fma(wide(colourA), clearB, wide(colourB));
    return single(fma(-wide(colourB), wide(alphaA), sum));
  }
  if constexpr (operation == Plus) return isStraight ? fma(alphaA, a, colourB) : a + b;
}

template <Operation operation, bool isPixel>
NUQI_INLINE __m128 compositeFloatAlphas(__m128 a, __m128 b) {
  const __m256d one = _mm256_set1_pd(1), wideA = wide(a), wideB = wide(b);
  if constexpr (operation == Over) return single(fma(wideB, one - wideA, wideA));
  if constexpr (operation == In) return a * b;
  if constexpr (operation == Out) return single(fma(-wideA, wideB, wideA));
  if constexpr (operation == Atop) return b;
  if constexpr (operation == Exclusive) {
    if constexpr (isPixel) return single(fma(-wideA, wideB - (one - wideB), wideB));
    return single(fma(-wideB, wideA + wideA, wideA + wideB));
  }
  if constexpr (operation == Plus) return a + b;
}

template <typename Kernel, typename... Elements>
NUQI_INLINE Register<float> inHalves(Kernel kernel, Register<float> first, Elements... others) {
  return toRegister(_mm256_set_m128(
      kernel(
          _mm256_extractf128_ps(first.floats(), 1), _mm256_extractf128_ps(others.floats(), 1)...),
      kernel(_mm256_castps256_ps128(first.floats()), _mm256_castps256_ps128(others.floats())...)));
}

// ---- Registers of any type ---------------------------------------------------------------------

template <int code, bool isConstant, typename T>
NUQI_INLINE Register<T> colours(Register<T> a, Value<T> alphaA, Register<T> b, Value<T> alphaB) {
  const auto kernel = [=](Value<T> a, Value<T> b) NUQI_INLINE_LAMBDA {
    return compositeColour<code, isConstant>(a, alphaA, b, alphaB);
  };
  return inHalves(kernel, a, b);
}
template <int code, bool isConstant>
NUQI_INLINE Register<float> colours(Register<float> a, Register<float> alphaA, Register<float> b,
                                    Register<float> alphaB) {
  const auto kernel = [](auto... elements) NUQI_INLINE_LAMBDA {
    return compositeFloats<code, isConstant>(elements...);
  };
  return inHalves(kernel, a, alphaA, b, alphaB);
}

// The alphas of pixels. Only the fourth element of each pixel is valid.
template <int code, typename T>
NUQI_INLINE Register<T> alphas(Value<T> a, Value<T> b) {
  const auto results = compositeAlpha<code>(a, b);
  return join<T>(results, results);
}
template <int code>
NUQI_INLINE Register<float> alphas(Register<float> a, Register<float> b) {
  // The alphas of two pixels fit into one half.
  const auto both = [](Register<float> alphas) NUQI_INLINE_LAMBDA {
    return _mm_shuffle_ps(
        _mm256_castps256_ps128(alphas.floats()), _mm256_extractf128_ps(alphas.floats(), 1), 0);
  };
  const __m128 result = compositeFloatAlphas<operationOf<code>, true>(both(a), both(b));
  return {_mm256_permute4x64_epi64(_mm256_castps_si256(_mm256_castps128_ps256(result)), 0x50)};
}

template <Operation operation, typename T>
NUQI_INLINE Register<T> onlyAlphas(Register<T> a, Register<T> b) {
  const auto kernel = [](auto... elements) NUQI_INLINE_LAMBDA {
    if constexpr (std::is_same_v<T, float>) {
      return compositeFloatAlphas<operation, false>(elements...);
    } else {
      return compositeOnlyAlphas<operation>(elements...);
    }
  };
  return inHalves(kernel, a, b);
}

// ---- Images ------------------------------------------------------------------------------------

// If alphas are out of range, signed results can exceed 32 bits. Their conversion gives the lowest
// integer, and must not trap. Other types need no scope.
struct NoScope {
  explicit NoScope(FloatSetting) {}
};
template <typename T>
using ConversionScope = std::conditional_t<std::signed_integral<T>, FloatScope, NoScope>;

// Images with a single channel are composited strictly from left to right. This matters if the
// destination starts inside a source: later pixels are computed from earlier results.
template <typename T, typename Kernel>
void mapInOrder(Image<T> dst, const Region& region, Kernel kernel, Image<const T> src1,
                Image<const T> src2) {
  for (int64_t y = 0; y < region.height; ++y) {
    const T *const row1 = src1.row(y), *const row2 = src2.row(y);
    T* const out = dst.row(y);
    const auto mapFrom = [=](int64_t x, int64_t count) __attribute__((noinline)) {
      mapRow(out + x, count * static_cast<int64_t>(sizeof(T)), kernel,
             rows::rowOf(Image<const T>{row1 + x, 0}, 0),
             rows::rowOf(Image<const T>{row2 + x, 0}, 0));
    };
    const auto beginsInside = [&](const T* src) {
      const auto distance = reinterpret_cast<uintptr_t>(out) - reinterpret_cast<uintptr_t>(src);
      return distance != 0 && distance < region.width * sizeof(T);
    };
    if (beginsInside(row1) || beginsInside(row2)) {
      for (int64_t x = 0; x < region.width; ++x) mapFrom(x, 1);
    } else {
      mapFrom(0, region.width);
    }
  }
}

template <typename T>
NuqStatus compositeAlphas(Image<const T> src1, Image<const T> src2, Image<T> dst,
                          const Region& region, NuqAlphaOp code) {
  if (NuqStatus status = check(src1.pixels, src2.pixels, dst.pixels, region, code)) return status;
  const ConversionScope<T> scope(ignoreInvalid);
  withOperation(code % 6, [&]<int constant>(std::integral_constant<int, constant>) {
    const auto kernel = [](auto a, auto b) NUQI_INLINE_LAMBDA {
      return onlyAlphas<operationOf<constant>>(a, b);
    };
    mapInOrder(dst, region, kernel, src1, src2);
  });
  return nuqOk;
}

template <typename T>
NuqStatus compositeImages(Image<const T> src1, Image<const T> src2, Image<T> dst,
                          const Region& region, NuqAlphaOp code) {
  if (NuqStatus status = check(src1.pixels, src2.pixels, dst.pixels, region, code)) return status;
  const ConversionScope<T> scope(ignoreInvalid);
  withOperation(code, [&]<int constant>(std::integral_constant<int, constant>) {
    const auto kernel = [](auto a, auto b) NUQI_INLINE_LAMBDA {
      const auto alphaA = alphaValue(alphaOf(a)), alphaB = alphaValue(alphaOf(b));
      const auto result = colours<constant, false>(a, alphaA, b, alphaB);
      // An alpha follows the same formula here as a premultiplied colour.
      if constexpr (isPremultiplied<constant> &&
                    (isMasking(operationOf<constant>) || operationOf<constant> == Plus)) {
        return result;
      } else {
        return withAlpha(result, alphas<constant>(alphaA, alphaB));
      }
    };
    mapPixels<Layout::C4>(dst, region, kernel, src1, src2);
  });
  return nuqOk;
}

template <Layout layout, typename T>
NuqStatus compositeWithConstants(Image<const T> src1, T alpha1, Image<const T> src2, T alpha2,
                                 Image<T> dst, const Region& region, NuqAlphaOp code) {
  if (NuqStatus status = check(src1.pixels, src2.pixels, dst.pixels, region, code)) return status;
  const auto alphas1 = alphaValue(Register<T>::repeat(alpha1));
  const auto alphas2 = alphaValue(Register<T>::repeat(alpha2));
  const ConversionScope<T> scope(ignoreInvalid);
  withOperation(code, [&]<int constant>(std::integral_constant<int, constant>) {
    const auto kernel = [=](auto a, auto b) NUQI_INLINE_LAMBDA {
      return colours<constant, true>(a, alphas1, b, alphas2);
    };
    mapInOrder(dst, region, kernel, src1, isMasking(operationOf<constant>) ? src1 : src2);
  });
  return nuqOk;
}

}  // namespace
}  // namespace nuqi

using namespace nuqi;

#define ALL(type, T)                                     \
  NUQI_COMPOSITE(type, T, AC1, compositeAlphas)          \
  NUQI_COMPOSITE(type, T, AC4, compositeImages)          \
  NUQI_COMPOSITE_IN_PLACE(type, T, AC4, compositeImages) \
  NUQI_COMPOSITE_CONSTANTS(type, T, C1, compositeWithConstants)

ALL(16s, int16_t)
ALL(32s, int32_t)
ALL(32u, uint32_t)
ALL(32f, float)
