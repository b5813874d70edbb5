// Alpha compositing of 8u and 16u images.
#include "alpha/composite.h"

#include <nuqi/alpha.h>

#include "core/float_lanes.h"

namespace nuqi {
namespace {

using namespace alpha;
using namespace composite;

// ---- Premultiplied colours ---------------------------------------------------------------------

template <Operation operation, typename T>
NUQI_INLINE Register<T> compositePremultiplied(Register<T> a, auto alphaA, Register<T> b,
                                               auto alphaB) {
  const auto weighted = [](__m256i x, __m256i alphas) NUQI_INLINE_LAMBDA {
    return Weighted<T>::one(x, alphas);
  };
  const auto masked = [](__m256i x, __m256i alphas) NUQI_INLINE_LAMBDA {
    return Weighted<T>::one(x, transparency<T>(alphas));
  };
  // For Atop and Exclusive: x * weight + y * (1 - alphaX), where weight is alphaY or 1 - alphaY.
  // Both products are added before the division, so there is only one rounding. Weighted limits
  // the sum, so elements larger than their alphas can't wrap around.
  const auto sum = [](__m256i x, __m256i alphaX, __m256i y, __m256i alphaY) NUQI_INLINE_LAMBDA {
    const __m256i weight = operation == Atop ? alphaY : transparency<T>(alphaY);
    return Weighted<T>::sum(x, weight, y, transparency<T>(alphaX));
  };
  // Over adds what shows of b through a. With bytes, a = 100, alphaA = 155 and b = 200 give 200 *
  // 100 / 255, rounded to 78, and 178 in all. The addition saturates in case a is larger than its
  // alpha.
  if constexpr (operation == Over) return addSaturated(a, inLanes<T>(masked, b, alphaA));
  if constexpr (operation == In) return inLanes<T>(weighted, a, alphaB);
  if constexpr (operation == Out) return inLanes<T>(masked, a, alphaB);
  if constexpr (operation == Plus) return addSaturated(a, b);
  return inLanes<T>(sum, a, alphaA, b, alphaB);
}

// ---- Straight colours of 16 bits ---------------------------------------------------------------

// The floats nearest to 1 / 65535 and to its square.
constexpr float perAlpha = 0x1.0001p-16f, perAlphas = 0x1.0002p-32f;

// The order of the multiplications affects the last bits, so it must not change. It is different
// for interleaved pixels and for planes.
template <Operation operation, bool isPlane>
NUQI_INLINE __m256 compositeFloats(__m256 a, __m256 alphaA, __m256 b, __m256 alphaB) {
  // All inputs range from 0 to 65535 and each term multiplies three of them, so dividing by the
  // square of 65535 leads back to that range.
  const __m256 full = _mm256_set1_ps(65535), scale = _mm256_set1_ps(perAlphas);
  if constexpr (operation == In || operation == Out) {
    const __m256 weight = operation == In ? alphaB : full - alphaB;
    return (isPlane ? weight * (a * alphaA) : weight * a * alphaA) * scale;
  } else if constexpr (operation == Atop) {
    // This is the negative of the result, b * (alphaA - 65535) - alphaA * a, so that one fused
    // operation covers both terms. With alphaA = 65535 the term of b vanishes, and a * alphaB /
    // 65535 is left.
    const __m256 negated = _mm256_fmsub_ps(b, alphaA - full, alphaA * a) * (alphaB * scale);
    return -negated;
  } else {
    const __m256 weightedB = operation == Over ? alphaB * b : b * alphaB;
    const __m256 weight = operation == Over ? full : full - alphaB;
    // Multiplied out, this is alphaA * weight * a + (65535 - alphaA) * weightedB, before scaling.
    // Where alphaA is 0, b * alphaB / 65535 remains. The colours come out multiplied by alpha; no
    // step divides by it.
    return fma(alphaA, _mm256_fmsub_ps(weight, a, weightedB), weightedB * full) * scale;
  }
}

// ---- One register ------------------------------------------------------------------------------

template <int code, bool isPlane = true, typename T, typename Alphas>
NUQI_INLINE Register<T> compositeElements(Register<T> a, Alphas alphaA, Register<T> b,
                                          Alphas alphaB) {
  // Only straight 16-bit colours need floats, and for Plus not even they do. Alphas of bytes may
  // come as bytes, from planes, or as 16-bit lanes, from alphaOf and for constants: inLanes takes
  // both.
  constexpr Operation operation = operationOf<code>;
  if constexpr (isPremultiplied<code>) {
    return compositePremultiplied<operation>(a, alphaA, b, alphaB);
  } else if constexpr (sizeof(T) == 1) {
    return inLanes<T>(compositeBytes<operation>, a, alphaA, b, alphaB);
  } else if constexpr (operation == Plus) {
    return inLanes<T>(Weighted<T>::sum, a, alphaA, b, alphaB);
  } else {
    return computeAsFloats<T>(compositeFloats<operation, isPlane>, a, alphaA, b, alphaB);
  }
}

// The alphas of straight pixels are composited like a colour of 1, those of premultiplied pixels
// like their colours.
template <int code, typename T>
NUQI_INLINE Register<T> compositePixels(Register<T> a, Register<T> b) {
  const auto one = Register<T>::repeat(static_cast<T>(~T{0}));
  // Straight pixels get 1 in place of their alpha, while alphaOf still reads the old one. With
  // Over, a byte alpha of 128 above an empty pixel gives 255 * 128 / 255 = 128; left in place, it
  // would be multiplied by itself and end near 64. Premultiplied pixels don't need this, as their
  // formulas never multiply a pixel by its own alpha.
  constexpr bool isStraight = !isPremultiplied<code>;
  return compositeElements<code, false>(isStraight ? withAlpha(a, one) : a, alphaOf(a),
                                        isStraight ? withAlpha(b, one) : b, alphaOf(b));
}

// ---- Images ------------------------------------------------------------------------------------

// Images that consist of alpha alone: each element is its own alpha.
template <typename T>
NuqStatus compositeAlphas(Image<const T> src1, Image<const T> src2, Image<T> dst,
                          const Region& region, NuqAlphaOp code) {
  if (NuqStatus status = check(src1.pixels, src2.pixels, dst.pixels, region, code)) return status;
  withOperation(code, [&]<int constant>(std::integral_constant<int, constant>) {
    if constexpr (isPremultiplied<constant>) {
      const auto kernel = [](auto a, auto b) NUQI_INLINE_LAMBDA {
        return compositeElements<constant>(a, a, b, b);
      };
      mapPixels<Layout::C1>(dst, region, kernel, src1, src2);
    } else {
      // A straight code is passed on as the premultiplied one six above it, because an alpha must
      // not be multiplied by itself. That call takes the branch above, so the detour happens only
      // once.
      compositeAlphas(src1, src2, dst, region, constant + 6);
    }
  });
  return nuqOk;
}

template <typename T>
NuqStatus compositeImages(Image<const T> src1, Image<const T> src2, Image<T> dst,
                          const Region& region, NuqAlphaOp code) {
  if (NuqStatus status = check(src1.pixels, src2.pixels, dst.pixels, region, code)) return status;
  withOperation(code, [&]<int constant>(std::integral_constant<int, constant>) {
    const auto kernel = [](auto a, auto b) NUQI_INLINE_LAMBDA {
      return compositePixels<constant>(a, b);
    };
    // The layout is C4 and not AC4 because the alpha is a result too and has to be written.
    mapPixels<Layout::C4>(dst, region, kernel, src1, src2);
  });
  return nuqOk;
}

template <typename T>
NuqStatus compositePlanes(const T* const* src1, int32_t src1Step, const T* const* src2,
                          int32_t src2Step, T* const* dst, int32_t dstStep, const Region& region,
                          NuqAlphaOp code) {
  // planesNotNull tests an array before it looks into it, so it can be called even if notNull has
  // found that array missing.
  if (NuqStatus status =
          firstError(notNull(src1, src2, dst), planesNotNull(src1), planesNotNull(src2),
                     planesNotNull(dst), notEmpty(region), isKnown(code) ? nuqOk : nuqErrAlphaOp)) {
    return status;
  }
  const Image<const T> alphas1{src1[3], src1Step}, alphas2{src2[3], src2Step};
  withOperation(code, [&]<int constant>(std::integral_constant<int, constant>) {
    const auto kernel = [](auto a, auto alphaA, auto b, auto alphaB) NUQI_INLINE_LAMBDA {
      return compositeElements<constant>(a, alphaA, b, alphaB);
    };
    for (int i = 0; i < 3; ++i) {
      mapPixels<Layout::C1>(
          Image<T>{dst[i], dstStep}, region, kernel, Image<const T>{src1[i], src1Step}, alphas1,
          Image<const T>{src2[i], src2Step}, alphas2);
    }
  });
  // Alpha comes last, because in place the colours still need the old alphas.
  return compositeAlphas(alphas1, alphas2, {dst[3], dstStep}, region, code);
}

// ---- Constant alphas ---------------------------------------------------------------------------

// The factors for 16-bit colours. Some multiply the alphas as integers first, which is exact;
// others round each multiplication. For out, atop and exclusive, only those of AC4 do the latter.
struct Weights {
  float a, b;
};
// The weights include the division, so the result is a * weights.a + b * weights.b. There is no
// case for Plus, which the caller computes in integers. With In, alphas of 65535 and 32768 give
// about 0.5 and 0, so 40000 becomes about 20000.
template <Operation operation, bool isPixel>
Weights weightsOf(uint16_t alpha1, uint16_t alpha2) {
  const float alphaA = alpha1, alphaB = alpha2, clearA = 65535 - alphaA, clearB = 65535 - alphaB;
  // The largest product, 65535 * 65535 = 4294836225, still fits into 32 bits. The factors are
  // whole numbers, so nothing is lost before the conversion back to float.
  const auto product = [](float x, float y) {
    return static_cast<float>(static_cast<uint32_t>(x) * static_cast<uint32_t>(y)) * perAlphas;
  };
  if constexpr (operation == Over) return {alphaA * perAlpha, product(clearA, alphaB)};
  if constexpr (operation == In) return {alphaA * perAlphas * alphaB, 0};
  if constexpr (operation == Out) {
    return {isPixel ? alphaA * perAlphas * clearB : product(clearB, alphaA), 0};
  }
  if constexpr (operation == Atop) {
    if (!isPixel) return {product(alphaB, alphaA), product(alphaB, clearA)};
    return {alphaB * perAlphas * alphaA, alphaB * perAlphas * clearA};
  }
  if constexpr (operation == Exclusive) {
    if (!isPixel) return {product(clearB, alphaA), product(clearA, alphaB)};
    return {perAlphas * alphaA * clearB, perAlphas * clearA * alphaB};
  }
}

template <Layout layout, typename T>
NuqStatus compositeWithConstants(Image<const T> src1, T alpha1, Image<const T> src2, T alpha2,
                                 Image<T> dst, const Region& region, NuqAlphaOp code) {
  if (NuqStatus status = check(src1.pixels, src2.pixels, dst.pixels, region, code)) return status;
  // flat and flatLayout(layout) must come from the same layout, or they wouldn't describe the same
  // elements.
  const Region flat = flatRegion(layout, region);
  withOperation(code, [&]<int constant>(std::integral_constant<int, constant>) {
    constexpr Operation operation = operationOf<constant>;
    // Masking operations take nothing from b, so src1 is passed twice and the pixels of src2
    // aren't read. The check above still covers the pointer src2.
    const Image<const T> below = isMasking(operation) ? src1 : src2;
    if constexpr (sizeof(T) == 1 || isPremultiplied<constant> || operation == Plus) {
      // Alphas in 16-bit lanes serve both types: for bytes, inLanes uses them with the even and
      // with the odd elements.
      const auto alphas1 = Register<uint16_t>::repeat(alpha1);
      const auto alphas2 = Register<uint16_t>::repeat(alpha2);
      const auto kernel = [=](auto a, auto b) NUQI_INLINE_LAMBDA {
        return compositeElements<constant>(a, alphas1, b, alphas2);
      };
      mapPixels<flatLayout(layout)>(dst, flat, kernel, src1, below);
    } else {
      // The alphas are the same everywhere, so the weights are worked out once, and an element
      // costs two multiplications and an addition instead of the formulas in compositeFloats.
      const Weights weights = weightsOf<operation, layout == Layout::AC4>(alpha1, alpha2);
      const __m256 weightA = _mm256_set1_ps(weights.a), weightB = _mm256_set1_ps(weights.b);
      const auto sum = [=](__m256 a, __m256 b) NUQI_INLINE_LAMBDA {
        return fma(a, weightA, weightB * b);
      };
      const auto kernel = [=](auto a, auto b) NUQI_INLINE_LAMBDA {
        return computeAsFloats<T>(sum, a, b);
      };
      mapPixels<flatLayout(layout)>(dst, flat, kernel, src1, below);
    }
  });
  return nuqOk;
}

template <typename T>
NuqStatus compositePlanesWithConstants(
    const T* const* src1, int32_t src1Step, T alpha1, const T* const* src2, int32_t src2Step,
    T alpha2, T* const* dst, int32_t dstStep, const Region& region, NuqAlphaOp code) {
  // The fourth planes must be given, though only the first three are read and written. The code is
  // left to compositeWithConstants.
  if (NuqStatus status = firstError(notNull(src1, src2, dst), planesNotNull(src1),
                                    planesNotNull(src2), planesNotNull(dst), notEmpty(region))) {
    return status;
  }
  for (int i = 0; i < 3; ++i) {
    const NuqStatus status = compositeWithConstants<Layout::C1, T>(
        {src1[i], src1Step}, alpha1, {src2[i], src2Step}, alpha2, {dst[i], dstStep}, region, code);
    // The planes differ only in their pointers, which are checked already. So an unknown code is
    // refused at the first plane, before anything is written.
    if (status != nuqOk) return status;
  }
  return nuqOk;
}

}  // namespace
}  // namespace nuqi

using namespace nuqi;

// In place, srcDst is the second image and also receives the result. The order of the sources
// matters: with In, swapping them would keep the colours of srcDst instead of those of src.
#define PLANES(type, T)                                                                          \
  NuqStatus nuqiAlphaComp_##type##_AP4R(                                                         \
      const T* const src1[4], int32_t src1Step, const T* const src2[4], int32_t src2Step,        \
      T* const dst[4], int32_t dstStep, NuqSize roiSize, NuqAlphaOp alphaOp) {                   \
    return compositePlanes(src1, src1Step, src2, src2Step, dst, dstStep, roiSize, alphaOp);      \
  }                                                                                              \
  NuqStatus nuqiAlphaComp_##type##_AP4IR(                                                        \
      const T* const src[4], int32_t srcStep, T* const srcDst[4], int32_t srcDstStep,            \
      NuqSize roiSize, NuqAlphaOp alphaOp) {                                                     \
    return compositePlanes<T>(                                                                   \
        src, srcStep, srcDst, srcDstStep, srcDst, srcDstStep, roiSize, alphaOp);                 \
  }                                                                                              \
  NuqStatus nuqiAlphaCompC_##type##_AP4R(                                                        \
      const T* const src1[4], int32_t src1Step, T alpha1, const T* const src2[4],                \
      int32_t src2Step, T alpha2, T* const dst[4], int32_t dstStep, NuqSize roiSize,             \
      NuqAlphaOp alphaOp) {                                                                      \
    return compositePlanesWithConstants(                                                         \
        src1, src1Step, alpha1, src2, src2Step, alpha2, dst, dstStep, roiSize, alphaOp);         \
  }                                                                                              \
  NuqStatus nuqiAlphaCompC_##type##_AP4IR(                                                       \
      const T* const src[4], int32_t srcStep, T alpha1, T* const srcDst[4], int32_t srcDstStep,  \
      T alpha2, NuqSize roiSize, NuqAlphaOp alphaOp) {                                           \
    return compositePlanesWithConstants<T>(                                                      \
        src, srcStep, alpha1, srcDst, srcDstStep, alpha2, srcDst, srcDstStep, roiSize, alphaOp); \
  }
// With alphas in the images, AC1 and AC4 need different functions, because the elements of AC1 are
// alphas and not colours. With constant alphas, one template serves all four layouts.
#define ALL(type, T)                                             \
  NUQI_COMPOSITE(type, T, AC1, compositeAlphas)                  \
  NUQI_COMPOSITE(type, T, AC4, compositeImages)                  \
  NUQI_COMPOSITE_IN_PLACE(type, T, AC4, compositeImages)         \
  NUQI_COMPOSITE_CONSTANTS(type, T, C1, compositeWithConstants)  \
  NUQI_COMPOSITE_CONSTANTS(type, T, C3, compositeWithConstants)  \
  NUQI_COMPOSITE_CONSTANTS(type, T, C4, compositeWithConstants)  \
  NUQI_COMPOSITE_CONSTANTS(type, T, AC4, compositeWithConstants) \
  PLANES(type, T)

ALL(8u, uint8_t)
ALL(16u, uint16_t)
