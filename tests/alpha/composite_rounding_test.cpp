// Compositing to the last bit. Each type has its own order of multiplications and its own
// divisions, and these decide results close to a half. The expected results are tables with one
// formula for each operation.
#include <nuqi/alpha.h>

#include <cmath>

#include "tests/support/test_image.h"

namespace nuqi::test {
namespace {

// An element and its alpha from each image.
template <typename T>
struct Pair {
  // Callers fill this by position. Since all four members share a type, swapping two of them would
  // still compile and only give wrong expectations.
  T a, alphaA, b, alphaB;
};

// Where the alphas come from. For 16u, AC4 differs from the other layouts.
enum class Alphas {
  OfPixels,
  // Only the 16u formulas tell this case from OfPixels, and only they tell ConstantInAC4 from
  // Constant. The other types calculate alike in both.
  OfPlanes,
  Constant,
  ConstantInAC4
};

constexpr bool isConstant(Alphas alphas) {
  return alphas == Alphas::Constant || alphas == Alphas::ConstantInAC4;
}

// ---- 8u ----------------------------------------------------------------------------------------

int over255(int value) {
  // Doubling keeps the half of 255 whole: 127 gives 509 / 510 = 0 and 128 gives 511 / 510 = 1. An
  // odd divisor leaves no ties. The limit is for sums such as weightedA + weightedB, which can
  // reach twice 65025.
  return std::min(255, (2 * value + 255) / 510);
}

// Doesn't always return the nearest integer.
int over65025(int value) {
  // Splits the value by 65536 instead of 65025 and then makes up for the difference of 511 per
  // unit of high. The largest argument is 255 * 255 * 255 = 16581375, which starts as high = 253
  // and low = 767.
  const int low = value % 65536;
  int high = value / 65536 + (low >= 32768);
  // 128 units of high are short by about 128 * 512 = 65536, which is one more unit. The remainder
  // modulo 128 is handled in rest.
  if (high >= 128) ++high;
  // high * 512 - high is the 511 per unit, and low / 128 is the share of low. For 16581375, high
  // is now 254, so rest is 126 * 512 + 5 - 254 = 64263.
  const int rest = std::max(0, high % 128 * 512 + low / 128 - high);
  // If low was rounded up into high above, it counts as negative here. In the example, 767 + 64263
  // reaches 32768, so the result is 255.
  return high + ((low >= 32768 ? low - 65536 : low) + rest >= 32768);
}

// The layout of the alphas makes no difference in 8u, so the first parameter has no name.
uint8_t colour(Alphas, NuqAlphaOp code, Pair<uint8_t> p) {
  const int a = p.a, b = p.b, clearA = 255 - p.alphaA, clearB = 255 - p.alphaB;
  const int weightedA = a * p.alphaA, weightedB = b * p.alphaB;
  // The index is the operation: six for straight colours, then the same six for premultiplied
  // ones. Over rounds the part of b before the sum. With a = 200, alphaA = 128, b = 100 and alphaB
  // = 255, that part is 12700, and over255(25600 + 12700) is 150.
  const int results[12] = {
      over255(weightedA + (2 * weightedB * clearA + 255) / 510),
      over65025(weightedA * p.alphaB),
      over65025(weightedA * clearB),
      over65025(weightedA * p.alphaB + weightedB * clearA),
      over65025(weightedA * clearB + weightedB * clearA),
      over255(weightedA + weightedB),
      std::min(255, a + over255(b * clearA)),
      over255(a * p.alphaB),
      over255(a * clearB),
      over255(a * p.alphaB + b * clearA),
      over255(a * clearB + b * clearA),
      std::min(255, a + b)};
  return static_cast<uint8_t>(results[code]);
}

// ---- 16u ---------------------------------------------------------------------------------------

uint16_t colour(Alphas alphas, NuqAlphaOp code, Pair<uint16_t> p) {
  // Products of two 16-bit values need more than 32 bits once they are added or doubled, hence
  // int64_t.
  const int64_t a = p.a, a1 = p.alphaA, b = p.b, a2 = p.alphaB, c1 = 65535 - a1, c2 = 65535 - a2;
  const auto over65535 = [](int64_t value) { return (2 * value + 65535) / 131070; };
  // Plus and all premultiplied operations are exact integer arithmetic with one rounding. The five
  // straight ones before them go through single precision below, where the order of the factors
  // shows.
  if (code >= nuqAlphaPlus) {
    const int64_t results[] = {
        over65535(a * a1 + b * a2),
        a + over65535(b * c1),
        over65535(a * a2),
        over65535(a * c2),
        over65535(a * a2 + b * c1),
        over65535(a * c2 + b * c1),
        a + b};
    // Premultiplied colours in the random images may exceed their alphas, so the sums can pass
    // 65535.
    return static_cast<uint16_t>(std::min<int64_t>(65535, results[code - nuqAlphaPlus]));
  }

  // The first two terms of the series for 1 / 65535 and 1 / 65535²: 2^-16 + 2^-32 and 2^-32 +
  // 2^-47. Both fit a float exactly.
  constexpr float k = 0x1.0001p-16f, kk = 0x1.0002p-32f;
  const auto real = [](int64_t value) { return static_cast<float>(value); };
  const float A = p.a, B = p.b, A1 = p.alphaA, A2 = p.alphaB, C1 = 65535 - A1, C2 = 65535 - A2;
  float result = 0;
  if (isConstant(alphas)) {
    const bool isRoundedInSteps = alphas == Alphas::ConstantInAC4;
    // One row for each operation, with the weights of a and b. real(x * y) * kk rounds the whole
    // product and then the scaling, while x * kk * y scales first and rounds after each factor.
    // Mathematically equal, the two can differ in the last bit.
    const float weights[5][2] = {
        {A1 * k, real(c1 * a2) * kk},
        {A1 * kk * A2, 0},
        {isRoundedInSteps ? A1 * kk * C2 : real(c2 * a1) * kk, 0},
        {isRoundedInSteps ? A2 * kk * A1 : real(a2 * a1) * kk,
         isRoundedInSteps ? A2 * kk * C1 : real(a2 * c1) * kk},
        {isRoundedInSteps ? kk * A1 * C2 : real(c2 * a1) * kk,
         isRoundedInSteps ? kk * C1 * A2 : real(c1 * a2) * kk}};
    // The part of b is rounded before the sum, the part of a is not. Swapping them would change
    // results close to a half.
    result = std::fma(A, weights[code][0], weights[code][1] * B);
  } else {
    // Planes differ from pixels only in In and Out, which multiply A by A1 first instead of by A2.
    const bool isPlane = alphas == Alphas::OfPlanes;
    const float weightedB = A2 * B;
    // Over and Xor are factored by A1. For Over, A1 * (65535 * A - A2 * B) + 65535 * A2 * B equals
    // 65535 * A1 * A + C1 * A2 * B, but with other intermediate roundings.
    const float results[5] = {
        std::fma(A1, std::fma(65535.0f, A, -weightedB), weightedB * 65535) * kk,
        (isPlane ? A2 * (A * A1) : A2 * A * A1) * kk, (isPlane ? C2 * (A * A1) : C2 * A * A1) * kk,
        -(std::fma(B, -C1, -(A1 * A)) * (A2 * kk)),
        std::fma(A1, std::fma(C2, A, -weightedB), weightedB * 65535) * kk};
    result = results[code];
  }
  return static_cast<uint16_t>(std::clamp(std::rint(result), 0.0f, 65535.0f));
}

// ---- 16s, 32s, 32u -----------------------------------------------------------------------------

using Exact = __int128;

// Arithmetic for one integer type. 16s calculates in float, the 32-bit types in double. Exact has
// 128 bits because 32u products come close to 2^64, beyond int64_t, while 32s products can be
// negative.
template <typename T>
struct Numbers {
  using Real = std::conditional_t<sizeof(T) == 2, float, double>;
  // Without the sign bit: 15 for 16s, 31 for 32s and 32 for 32u, so that full is 2^bits - 1.
  static constexpr int bits = std::numeric_limits<T>::digits;
  static constexpr Exact full = std::numeric_limits<T>::max();

  // Rounds halves up.
  static Exact overFull(Exact value) {
    const Exact sum = value + (Exact{1} << (bits - 1));
    // Adding sum >> bits turns the division by 2^bits into one by 2^bits - 1. The extra 1 for 32u
    // shifts the threshold: 2^31 - 1 gives 1, where it would give 0 without it.
    return (sum + (sum >> bits) + std::is_unsigned_v<T>) >> bits;
  }
  // The same for a product that has been rounded.
  static Exact overFull(Real x, Real y) {
    // The half is added inside the fma, so product and half are rounded together. In 16s, 32767 *
    // 32767 + 16384 = 1073692673 becomes 1073692608 as a float, and the result is still 32767.
    const Exact sum = static_cast<Exact>(std::rint(std::fma(x, y, std::ldexp(Real{1}, bits - 1))));
    return (sum + (sum >> bits)) >> bits;
  }
  static T saturate(Exact value) {
    return static_cast<T>(std::clamp<Exact>(value, std::numeric_limits<T>::min(), full));
  }
  static T saturate(Real value) { return saturate(static_cast<Exact>(std::rint(value))); }
  // Signed results beyond 32 bits become the lowest integer.
  static T convert(Exact value) {
    // The check is against 32 bits even for 16s, where the cast then keeps the low 16 bits: 40000
    // becomes -25536, and INT32_MIN becomes 0. Unsigned values just wrap.
    const bool fits = value >= INT32_MIN && value <= INT32_MAX;
    return static_cast<T>(fits || std::is_unsigned_v<T> ? value : INT32_MIN);
  }
  static T convert(Real value) { return convert(static_cast<Exact>(std::rint(value))); }
  // Keeps the low bits without the check in convert. In 32s, 2^32 + 5 gives 5 here but INT32_MIN
  // there.
  static T wrap(Real value) { return static_cast<T>(static_cast<int64_t>(std::rint(value))); }
};

template <typename T>
T colour(Alphas alphas, NuqAlphaOp code, Pair<T> p) {
  using N = Numbers<T>;
  using Real = typename N::Real;
  // As in 16u, two terms of the series for 1 / full and, in kk, for 1 / full².
  const Real k = std::ldexp(Real{1}, -N::bits) + std::ldexp(Real{1}, -2 * N::bits);
  const Real kk = std::ldexp(Real{1}, -2 * N::bits) + std::ldexp(Real{1}, 1 - 3 * N::bits);
  // Negative alphas make these larger than full, in 32s too large for T itself.
  const Exact clearA = N::full - p.alphaA, clearB = N::full - p.alphaB;
  const Real A = p.a, a1 = p.alphaA, c1 = static_cast<Real>(clearA), full = N::full;
  const Real B = p.b, a2 = p.alphaB, c2 = static_cast<Real>(clearB);

  // The defaults, which hold unchanged for 32s images. The branches below replace single entries,
  // so a change here also reaches the other types wherever they have no entry of their own.
  T results[12] = {
      N::convert(k * std::fma(a1, A, a2 * c1 * k * B)),
      N::convert(kk * A * a1 * a2),
      N::convert(kk * A * a1 * c2),
      N::wrap(std::fma(A, a1, c1 * B) * (a2 * kk)),
      N::convert(kk * std::fma(A, a1 * c2, c1 * a2 * B)),
      N::saturate(k * std::fma(A, a1, a2 * B)),
      N::saturate(p.a + N::overFull(p.b * clearA)),
      static_cast<T>(N::overFull(Exact{p.a} * p.alphaB)),
      static_cast<T>(N::overFull(p.a * clearB)),
      N::saturate(k * std::fma(A, a2, c1 * B)),
      N::saturate(k * std::fma(A, c2, c1 * B)),
      N::saturate(Exact{p.a} + p.b)};
  // Constants come first because their formulas are the same for all three types. The replacements
  // by type apply only to alphas from images.
  if (isConstant(alphas)) {
    results[nuqAlphaOver] = N::convert(k * std::fma(A, a1, k * c1 * a2 * B));
    results[nuqAlphaIn] = N::convert(a1 * kk * a2 * A);
    results[nuqAlphaOut] = N::convert(a1 * kk * c2 * A);
    results[nuqAlphaAtop] = N::wrap(kk * std::fma(A, a1 * a2, a2 * c1 * B));
  } else if (sizeof(T) == 2) {
    results[nuqAlphaOver] = N::convert(k * (a1 * A + a2 * c1 * k * B));
    results[nuqAlphaAtop] = N::wrap(std::fma(A, a1, c1 * B) * a2 * kk);
    results[nuqAlphaXor] = N::convert(kk * std::fma(a1, std::fma(c2, A, -(a2 * B)), full * a2 * B));
    results[nuqAlphaAtopPremultiplied] = N::saturate(k * std::fma(B, c1, A * a2));
    results[nuqAlphaXorPremultiplied] = N::saturate(k * std::fma(c1, B, A * c2));
  } else if (std::is_unsigned_v<T>) {
    // Swaps the roles in the fma: a1 * A is now the product that is rounded before the sum.
    results[nuqAlphaAtop] = N::wrap(std::fma(B, c1, a1 * A) * (a2 * kk));
  }
  return results[code];
}

// The alpha of a pixel.
template <typename T>
T alpha(NuqAlphaOp code, T alphaA, T alphaB) {
  using N = Numbers<T>;
  using Real = typename N::Real;
  const Real k = std::ldexp(Real{1}, -N::bits) + std::ldexp(Real{1}, -2 * N::bits);
  const Exact clearA = N::full - alphaA, clearB = N::full - alphaB;
  const Real a1 = alphaA, c1 = static_cast<Real>(clearA);
  const Real a2 = alphaB, c2 = static_cast<Real>(clearB);
  // Straight Over, In and Out of signed types round the product in floating point first. The
  // premultiplied versions, with codes from 6, use the exact products below.
  if (std::is_signed_v<T> && code <= nuqAlphaOut) {
    const Exact results[] = {
        alphaA + N::overFull(c1, a2), N::overFull(a1, a2), N::overFull(a1, c2)};
    return sizeof(T) == 2 ? static_cast<T>(results[code]) : N::convert(results[code]);
  }
  // Straight Xor, and both kinds in 16s, round each product before the sum.
  const bool isFused = code == nuqAlphaXorPremultiplied && sizeof(T) == 4;
  const T results[6] = {
      static_cast<T>(alphaA + N::overFull(clearA * alphaB)),
      static_cast<T>(N::overFull(Exact{alphaA} * alphaB)),
      static_cast<T>(N::overFull(alphaA * clearB)),
      alphaB,
      N::convert(k * (isFused ? std::fma(c2, a1, c1 * a2) : c2 * a1 + c1 * a2)),
      N::saturate(Exact{alphaA} + alphaB)};
  // The operations repeat after six, and the alpha follows the same rule for straight and
  // premultiplied colours, apart from the exceptions above.
  return results[code % 6];
}

// An element of an image that consists of alpha alone.
template <typename T>
T onlyAlpha(NuqAlphaOp code, T a, T b) {
  using N = Numbers<T>;
  using Real = typename N::Real;
  constexpr bool is32s = std::is_same_v<T, int32_t>;
  const auto overFull = [](Exact value) {
    // Division truncates towards zero, whereas the shifts in N::overFull round down. For -2^31
    // this gives 0, the shifts -1.
    return is32s && value < 0 ? (value + (1 << 30)) / N::full : N::overFull(value);
  };
  const Exact clearA = N::full - a, clearB = N::full - b;
  const Real A = a, c1 = static_cast<Real>(clearA), B = b, c2 = static_cast<Real>(clearB);

  T exclusive;
  if (sizeof(T) == 2) {
    // 16384 is the half for the division by 32767. It goes into the inner fma, so it takes part in
    // both roundings.
    const Real sum = std::fma(B, c1, std::fma(A, c2, Real{16384}));
    // Negative alphas can push the sum out of the 32-bit range, where the cast would be undefined.
    // INT32_MIN stands in for such sums.
    const int64_t truncated = std::fabs(sum) < 0x1p31f ? static_cast<int64_t>(sum) : INT32_MIN;
    exclusive = static_cast<T>((truncated + (truncated >> 15)) >> 15);
  } else if (is32s) {
    const Real sum = c1 * B + (A * c2 + 0x1p30);
    const Exact truncated = std::fabs(sum) < 0x1p63 ? static_cast<int64_t>(sum) : INT64_MIN;
    // The sign is tested without the half of 2^30. As in overFull above, negative sums are divided
    // with truncation and the others with shifts.
    exclusive = static_cast<T>(
        A * c2 + c1 * B < 0 ? truncated / N::full : (truncated + (truncated >> 31)) >> 31);
  } else {
    exclusive = N::convert(std::fma(c2, A, c1 * B) * Real{0x1.00000001p-32});
  }
  const T results[6] = {
      static_cast<T>(a + overFull(clearA * b)),
      static_cast<T>(overFull(Exact{a} * b)),
      static_cast<T>(overFull(a * clearB)),
      b,
      exclusive,
      N::saturate(Exact{a} + b)};
  return results[code % 6];
}

// In 8u and 16u images, the alphas of straight pixels are composited like a colour of 1, all others
// like premultiplied colours.
template <typename T>
T unsignedAlpha(NuqAlphaOp code, T a, T b) {
  const T full = std::numeric_limits<T>::max();
  // With a colour of full, colour times alpha is the alpha itself at the scale the formulas
  // expect. Over in 8u with alphas 100 and 50 gives over255(25500 + 7750) = 130.
  return code < 6 ? colour(Alphas::OfPixels, code, Pair<T>{full, a, full, b})
                  : colour(Alphas::OfPixels, code, Pair<T>{a, a, b, b});
}
template <typename T>
T onlyUnsignedAlpha(NuqAlphaOp code, T a, T b) {
  // Images of alpha alone use the premultiplied formulas for both halves of the operations. Atop
  // needs none, as a * b + b * (full - a) is b * full.
  return code % 6 == nuqAlphaAtop ? b : unsignedAlpha<T>(code % 6 + 6, a, b);
}
// The specializations have to stand before expectExactImages and expectExactPlanes, whose calls
// would otherwise instantiate the general templates.
template <>
uint8_t alpha(NuqAlphaOp code, uint8_t a, uint8_t b) {
  return unsignedAlpha(code, a, b);
}
template <>
uint16_t alpha(NuqAlphaOp code, uint16_t a, uint16_t b) {
  return unsignedAlpha(code, a, b);
}
template <>
uint8_t onlyAlpha(NuqAlphaOp code, uint8_t a, uint8_t b) {
  return onlyUnsignedAlpha(code, a, b);
}
template <>
uint16_t onlyAlpha(NuqAlphaOp code, uint16_t a, uint16_t b) {
  return onlyUnsignedAlpha(code, a, b);
}

// ---- 32f ---------------------------------------------------------------------------------------

// Products are in single precision, sums with them in double precision.
float fused(double x, double y, double z) {
  return static_cast<float>(std::fma(x, y, z));
}

float colour(Alphas alphas, NuqAlphaOp code, Pair<float> p) {
  const auto [a, alphaA, b, alphaB] = p;
  const float a1 = alphaA, a2 = alphaB;
  const double c1 = 1 - double{a1}, c2 = 1 - double{a2};
  // These are rounded to float before they enter a sum. Keeping them in double would change the
  // last bit.
  const float weightedA = a1 * a, weightedB = a2 * b;
  const bool hasConstants = isConstant(alphas);
  // Both forms are x * c2 + y * c1. With alphas from an image, the second is expanded to y + x *
  // c2 - y * a1, which rounds differently.
  const auto exclusive = [&](double x, double y) {
    return hasConstants ? fused(x, c2, c1 * y) : fused(-y, a1, std::fma(x, c2, y));
  };
  const auto masked = [&](double x) {
    return hasConstants ? static_cast<float>(c2 * x) : fused(-x, a2, x);
  };
  const float results[12] = {
      fused(weightedB, c1, weightedA),
      a1 * a2 * a,
      masked(weightedA),
      fused(weightedB, c1, a1 * a2 * a),
      exclusive(weightedA, weightedB),
      std::fma(a1, a, weightedB),
      fused(b, c1, a),
      a2 * a,
      masked(a),
      fused(b, c1, a2 * a),
      exclusive(a, b),
      a + b};
  return results[code];
}

template <>
float alpha(NuqAlphaOp code, float alphaA, float alphaB) {
  const double a = alphaA, b = alphaB;
  // The Xor entry is a + b - 2 * a * b, written as b - a * (2 * b - 1).
  const float results[6] = {fused(b, 1 - a, a),        alphaA * alphaB, fused(-a, b, a), alphaB,
                            fused(-a, b - (1 - b), b), alphaA + alphaB};
  return results[code % 6];
}
template <>
float onlyAlpha(NuqAlphaOp code, float a, float b) {
  // The same Xor value, but the sum of the alphas is formed first and 2 * a * b is subtracted from
  // it.
  if (code % 6 != nuqAlphaXor) return alpha(code, a, b);
  return fused(-double{b}, 2 * double{a}, double{a} + double{b});
}

// ---- Images ------------------------------------------------------------------------------------

// One row, or four planes. Every other element is in the range of alphas, the rest is arbitrary.
template <typename T>
TestImage<T> randomImage(int height, int channels) {
  TestImage<T> image({1001, height, Placement::Contiguous}, channels);
  image.forEach([&](int x, int y, int c) {
    const T value = image.at(x, y, c);
    if constexpr (std::is_floating_point_v<T>) {
      image.set(x, y, c, x % 2 == 0 ? std::fabs(value) / 1000 : value / 300);
    } else if (x % 2 == 0 && value < 0) {
      // ~value is -value - 1, which maps even the lowest integer into the range: -32768 becomes
      // 32767. A plain negation would not fit there.
      image.set(x, y, c, static_cast<T>(~value));
    }
  });
  return image;
}

template <typename T, typename Rule>
void expectExact(const std::string& name, NuqAlphaOp code, const TestImage<T>& found, Rule rule,
                 int processed = 0) {
  // Starting from the found image means that elements the rule doesn't visit are equal by
  // construction and go unchecked.
  TestImage<T> expected = found;
  expected.forEach([&](int x, int y, int c) { expected.set(x, y, c, rule(x, y, c)); }, processed);
  EXPECT_SAME_IMAGE(found, expected) << name << ", operation " << code;
}

template <typename T>
using Composite = NuqStatus(const T*, int32_t, const T*, int32_t, T*, int32_t, NuqSize, NuqAlphaOp);
template <typename T>
using CompositeConstants = NuqStatus(const T*, int32_t, T, const T*, int32_t, T, T*, int32_t,
                                     NuqSize, NuqAlphaOp);
template <typename T>
using CompositePlanes = NuqStatus(const T* const*, int32_t, const T* const*, int32_t, T* const*,
                                  int32_t, NuqSize, NuqAlphaOp);

template <typename T>
void expectExactConstants(const std::string& name, CompositeConstants<T> composite, Alphas alphas,
                          int channels, int processed) {
  const auto src1 = randomImage<T>(1, channels), src2 = randomImage<T>(1, channels);
  TestImage<T> dst = src1;
  for (NuqAlphaOp code = 0; code < 12; ++code) {
    for (int i = 0; i < 8; ++i) {
      // The first eight pixels supply the constants, so they alternate between the range of alphas
      // and arbitrary values.
      const T alpha1 = src1.at(i, 0), alpha2 = src2.at(i, 0);
      composite(src1.pixels(), src1.step(), alpha1, src2.pixels(), src2.step(), alpha2,
                dst.pixels(), dst.step(), dst.size(), code);
      expectExact(
          name, code, dst,
          [&](int x, int y, int c) {
            return colour(
                alphas, code, Pair<T>{src1.at(x, y, c), alpha1, src2.at(x, y, c), alpha2});
          },
          processed);
    }
  }
}

template <typename T>
void expectExactImages(const std::string& name, Composite<T> pixels, Composite<T> onlyAlphas,
                       CompositeConstants<T> constants) {
  const auto src1 = randomImage<T>(1, 4), src2 = randomImage<T>(1, 4);
  const auto alphas1 = randomImage<T>(1, 1), alphas2 = randomImage<T>(1, 1);
  TestImage<T> dst = src1, alphas = alphas1;
  for (NuqAlphaOp code = 0; code < 12; ++code) {
    pixels(src1.pixels(), 0, src2.pixels(), 0, dst.pixels(), 0, dst.size(), code);
    expectExact(name, code, dst, [&](int x, int y, int c) {
      const Pair<T> p{src1.at(x, y, c), src1.at(x, y, 3), src2.at(x, y, c), src2.at(x, y, 3)};
      // Channel 3 follows the alpha rule. Passing it to colour would weight the alpha by itself.
      return c == 3 ? alpha(code, p.alphaA, p.alphaB) : colour(Alphas::OfPixels, code, p);
    });
    onlyAlphas(alphas1.pixels(), 0, alphas2.pixels(), 0, alphas.pixels(), 0, alphas.size(), code);
    expectExact(name + " alphas", code, alphas, [&](int x, int y, int) {
      return onlyAlpha(code, alphas1.at(x, y), alphas2.at(x, y));
    });
  }
  expectExactConstants(name + " constants", constants, Alphas::Constant, 1, 1);
}

template <typename T>
void expectExactPlanes(const std::string& name, CompositePlanes<T> composite) {
  const auto src1 = randomImage<T>(4, 1), src2 = randomImage<T>(4, 1);
  TestImage<T> dst = src1;
  const int width = dst.width();
  // The four rows of the image serve as planes. The pointers are right only if the rows follow
  // each other without padding, hence the contiguous placement in randomImage.
  const auto planesOf = [=](auto* first) {
    return std::array{first, first + width, first + 2 * width, first + 3 * width};
  };
  for (NuqAlphaOp code = 0; code < 12; ++code) {
    // The temporary arrays live until the end of the full expression, so data() stays valid during
    // the call.
    composite(planesOf(src1.pixels()).data(), 0, planesOf(src2.pixels()).data(), 0,
              planesOf(dst.pixels()).data(), 0, {width, 1}, code);
    expectExact(name + " planes", code, dst, [&](int x, int plane, int) {
      const Pair<T> p{src1.at(x, plane), src1.at(x, 3), src2.at(x, plane), src2.at(x, 3)};
      // The alpha plane follows the rule for images of alpha alone, not the one for the fourth
      // element of a pixel.
      return plane == 3 ? onlyAlpha(code, p.alphaA, p.alphaB) : colour(Alphas::OfPlanes, code, p);
    });
  }
}

// The type is pasted into the function names: 8u gives nuqiAlphaComp_8u_AC4R.
#define EXPECT_EXACT(type, T)                                                           \
  expectExactImages<T>(#type, nuqiAlphaComp_##type##_AC4R, nuqiAlphaComp_##type##_AC1R, \
                       nuqiAlphaCompC_##type##_C1R)
// Expands to two statements, so it needs braces after an if or a loop. Only three of the four
// channels are compared for the constants.
#define EXPECT_EXACT_PLANES(type, T)                        \
  expectExactPlanes<T>(#type, nuqiAlphaComp_##type##_AP4R); \
  expectExactConstants<T>(#type " AC4", nuqiAlphaCompC_##type##_AC4R, Alphas::ConstantInAC4, 4, 3)

TEST(CompositeRounding, MatchesTheFormulasToTheLastBit) {
  EXPECT_EXACT(8u, uint8_t);
  EXPECT_EXACT(16u, uint16_t);
  EXPECT_EXACT(16s, int16_t);
  EXPECT_EXACT(32s, int32_t);
  EXPECT_EXACT(32u, uint32_t);
  EXPECT_EXACT(32f, float);
  EXPECT_EXACT_PLANES(8u, uint8_t);
  EXPECT_EXACT_PLANES(16u, uint16_t);
}

}  // namespace
}  // namespace nuqi::test
