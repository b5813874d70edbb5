// Compositing by a colour key: where the first image has the key's colour, the second one is taken.
#include <nuqi/alpha.h>

#include <bit>
#include <cstring>

#include "alpha/composite.h"
#include "core/float_lanes.h"
#include "frame/alias.h"

namespace nuqi {
namespace {

using namespace alpha;
using namespace composite;

// The first error found decides the result: null pointers, the key's included, then an empty
// region, then steps that aren't positive.
template <typename T>
NuqStatus check(Image<const T> src1, Image<const T> src2, Image<T> dst, const T* key,
                const Region& region) {
  return firstError(notNull(src1.pixels, src2.pixels, dst.pixels, key), notEmpty(region),
                    positiveSteps(src1.step, src2.step, dst.step));
}

// For pixels that fit into a single element of a register.
template <typename Pixel, typename T>
NuqStatus replaceKey(Image<const T> src1, Image<const T> src2, Image<T> dst, const Region& region,
                     const T* key) {
  if (NuqStatus status = check(src1, src2, dst, key, region)) return status;
  // The key is loaded as one integer, so a pixel matches only if all its elements do. With four
  // channels that includes the last one: (1, 2, 3, 4) stays as it is under the key (1, 2, 3, 5).
  const auto keys = Register<Pixel>::repeat(loadElement(reinterpret_cast<const Pixel*>(key)));
  const auto kernel = [=](Register<Pixel> a, Register<Pixel> b) NUQI_INLINE_LAMBDA {
    return select(a, b, areEqual(a, keys).bits);
  };
  const auto pixels = []<typename E>(Image<E> image) {
    using P = std::conditional_t<std::is_const_v<E>, const Pixel, Pixel>;
    return Image<P>{reinterpret_cast<P*>(image.pixels), image.step};
  };
  mapElements(pixels(dst), region.width, region.height, kernel, pixels(src1), pixels(src2));
  return nuqOk;
}

// Pixels of three elements. Each half of a register holds 12 bytes of pixels, four of 8 bits or two
// of 16 bits per channel, and the 4 bytes after them.
template <typename T>
class KeyOfThree {
 public:
  explicit KeyOfThree(const T* key) {
    // The fourth element stays zero, like the one that the shuffle in replaceBlock inserts behind
    // each pixel. These two match in every pixel, so the three channels alone decide.
    T pixel[4] = {};
    std::memcpy(pixel, key, 3 * sizeof(T));
    keys_ = Register<Pixel>::repeat(std::bit_cast<Pixel>(pixel));
  }

  // A block handles 24 bytes but reads 28, so it works on the row itself only while 28 bytes are
  // left. The rest, at most 27 bytes, goes through buffers. A row of 17 pixels of 8 bits has 51
  // bytes: one block at 0, then 27 bytes, whose last pixel needs the second block below.
  void replace(const char* src1, const char* src2, char* dst, int64_t bytes) const {
    int64_t i = 0;
    for (; i + 28 <= bytes; i += 24) replaceBlock(src1 + i, src2 + i, dst + i);
    if (i == bytes) return;
    const size_t rest = bytes - i;
    // The second block starts at 24 and reads 28 bytes, hence 52. Only the rest is copied in and
    // out, so nothing behind the row is touched.
    char first[52] = {}, second[52] = {};
    std::memcpy(first, src1 + i, rest);
    std::memcpy(second, src2 + i, rest);
    replaceBlock(first, second, first);
    replaceBlock(first + 24, second + 24, first + 24);
    std::memcpy(dst + i, first, rest);
  }

 private:
  using Pixel = std::conditional_t<sizeof(T) == 1, uint32_t, uint64_t>;

  // Bytes 0 to 15 go into the lower half and 12 to 27 into the upper one. Both halves then begin
  // with a whole pixel, which matters because the byte shuffles can't cross halves.
  static NUQI_INLINE __m256i load(const char* pixels) {
    return _mm256_loadu2_m128i(reinterpret_cast<const __m128i_u*>(pixels + 12),
                               reinterpret_cast<const __m128i_u*>(pixels));
  }

  NUQI_INLINE void replaceBlock(const char* src1, const char* src2, char* dst) const {
    // Shuffles that spread pixels of three elements to four, and the results back to three.
    const __m128i four =
        sizeof(T) == 1 ? _mm_setr_epi8(0, 1, 2, -1, 3, 4, 5, -1, 6, 7, 8, -1, 9, 10, 11, -1)
                       : _mm_setr_epi8(0, 1, 2, 3, 4, 5, -1, -1, 6, 7, 8, 9, 10, 11, -1, -1);
    // A comparison gives all ones or all zeros per pixel, so its lowest byte can stand for each
    // byte of the channels. The last four bytes of a half become zero and select a, but they don't
    // last in dst.
    const __m128i three =
        sizeof(T) == 1 ? _mm_setr_epi8(0, 0, 0, 4, 4, 4, 8, 8, 8, 12, 12, 12, -1, -1, -1, -1)
                       : _mm_setr_epi8(0, 0, 0, 0, 0, 0, 8, 8, 8, 8, 8, 8, -1, -1, -1, -1);
    const __m256i a = load(src1), b = load(src2);
    const Register<Pixel> pixels{_mm256_shuffle_epi8(a, _mm256_broadcastsi128_si256(four))};
    const __m256i isKey =
        _mm256_shuffle_epi8(areEqual(pixels, keys_).bits, _mm256_broadcastsi128_si256(three));
    const __m256i result = _mm256_blendv_epi8(a, b, isKey);
    // The upper half overwrites what the lower one stored beyond its pixels.
    const __m128i upper = _mm256_extracti128_si256(result, 1);
    _mm_storeu_si128(reinterpret_cast<__m128i_u*>(dst), _mm256_castsi256_si128(result));
    // Eight bytes at 12 and four at 20 end exactly at 24. A full store would reach 28 and, in
    // place, destroy a pixel that the next block has yet to read.
    _mm_storeu_si64(dst + 12, upper);
    storeElement(reinterpret_cast<int32_t*>(dst + 20), _mm_extract_epi32(upper, 2));
  }

  Register<Pixel> keys_;
};

template <typename T>
NuqStatus replaceKeyOfThree(Image<const T> src1, Image<const T> src2, Image<T> dst,
                            const Region& region, const T* key) {
  if (NuqStatus status = check(src1, src2, dst, key, region)) return status;
  const KeyOfThree<T> keys(key);
  for (int64_t y = 0; y < region.height; ++y) {
    keys.replace(
        reinterpret_cast<const char*>(src1.row(y)), reinterpret_cast<const char*>(src2.row(y)),
        reinterpret_cast<char*>(dst.row(y)), region.width * 3 * sizeof(T));
  }
  return nuqOk;
}

// ---- Compositing of the other pixels, with constant alphas --------------------------------------

// Colours become scale * (a * weights.a + b * weights.b). Where the key matches, b stays as it is.
struct Weights {
  float scale, a, b;
};

// nuqAlphaOver must not come here, as the last line is meant for nuqAlphaPlus. With nuqAlphaAtop,
// alphas of 255 and 128 give the weights 32640 and 0, so a colour of 200 becomes 200 * 32640 /
// 65025, about 100.4, whatever b is.
Weights weightsOf(NuqAlphaOp code, float alpha1, float alpha2) {
  constexpr float perAlpha = 1 / 255.0f, perAlphas = 1 / 65025.0f;
  const float clear1 = 255 - alpha1, clear2 = 255 - alpha2;
  if (code == nuqAlphaIn) return {1, alpha1 * perAlphas * alpha2, 0};
  if (code == nuqAlphaOut) return {1, alpha1 * perAlphas * clear2, 0};
  if (code == nuqAlphaAtop) return {perAlphas, alpha1 * alpha2, alpha2 * clear1};
  if (code == nuqAlphaXor) return {perAlphas, alpha1 * clear2, clear1 * alpha2};
  return {perAlpha, alpha1, alpha2};
}

NuqStatus compositeWithKey(Image<const uint8_t> src1, uint8_t alpha1, Image<const uint8_t> src2,
                           uint8_t alpha2, Image<uint8_t> dst, const Region& region,
                           const uint8_t* key, NuqAlphaOp code) {
  // Codes above nuqAlphaPlus have to be refused here, since weightsOf would treat them as
  // nuqAlphaPlus.
  if (NuqStatus status =
          firstError(notNull(src1.pixels, src2.pixels, dst.pixels, key), notEmpty(region),
                     code >= 0 && code <= nuqAlphaPlus ? nuqOk : nuqErrAlphaOp)) {
    return status;
  }
  const auto keys = Register<uint32_t>::repeat(loadElement(reinterpret_cast<const uint32_t*>(key)));
  // The key includes alpha, so the kernel needs whole pixels.
  const auto map = [&](auto composite) {
    // dst is also the third source: its old alphas are put back, whether the key matches or not.
    // So dst must hold pixels beforehand, and the alpha of src2 doesn't arrive even where b is
    // taken.
    const auto kernel =
        [=](Register<uint8_t> a, Register<uint8_t> b, Register<uint8_t> old) NUQI_INLINE_LAMBDA {
          const __m256i isKey = areEqual(a.as<uint32_t>(), keys).bits;
          return withAlpha(select(composite(a, b), b, isKey), old);
        };
    mapPixels<Layout::C4>(dst, region, kernel, src1, src2, dst);
  };
  if (code == nuqAlphaOver) {
    const auto alphas1 = Register<uint16_t>::repeat(alpha1);
    const auto alphas2 = Register<uint16_t>::repeat(alpha2);
    map([=](auto a, auto b) NUQI_INLINE_LAMBDA {
      return inLanes<uint8_t>(compositeBytes<Over>, a, alphas1, b, alphas2);
    });
  } else {
    const Weights weights = weightsOf(code, alpha1, alpha2);
    // The product with b is rounded first, then fma adds the one with a in a single rounding, and
    // the scale comes last. Another order can change the last bits.
    const auto sum = [=](__m256 a, __m256 b) NUQI_INLINE_LAMBDA {
      return weights.scale * fma(a, _mm256_set1_ps(weights.a), weights.b * b);
    };
    map([=](auto a, auto b) NUQI_INLINE_LAMBDA { return computeAsFloats<uint8_t>(sum, a, b); });
  }
  return nuqOk;
}

}  // namespace
}  // namespace nuqi

using namespace nuqi;

#define KEY(type, T, layout, function)                                                           \
  NuqStatus nuqiCompColorKey_##type##_##layout##R(                                               \
      const T* src1, int32_t src1Step, const T* src2, int32_t src2Step, T* dst, int32_t dstStep, \
      NuqSize roiSize, PerChannel<T, Layout::layout> colorKey) {                                 \
    return function(                                                                             \
        {src1, src1Step}, {src2, src2Step}, {dst, dstStep}, roiSize, addressOf(colorKey));       \
  }
// The parentheses keep the comma between the template arguments from splitting the macro's
// argument.
#define KEY_OF_ONE(type, T) KEY(type, T, C1, (replaceKey<T, T>))
// FourElements must be as wide as four elements of T, since whole pixels are compared.
#define KEYS(type, T, FourElements)      \
  KEY_OF_ONE(type, T)                    \
  KEY(type, T, C3, replaceKeyOfThree<T>) \
  KEY(type, T, C4, (replaceKey<FourElements, T>))

KEYS(8u, uint8_t, uint32_t)
KEYS(16s, int16_t, uint64_t)
KEY_OF_ONE(16u, uint16_t)
NUQI_ALIAS(nuqiCompColorKey_16u_C3R, nuqiCompColorKey_16s_C3R);
// Equality of bits doesn't depend on the sign, so signed and unsigned pixels can share a function.
NUQI_ALIAS(nuqiCompColorKey_16u_C4R, nuqiCompColorKey_16s_C4R);

NuqStatus nuqiAlphaCompColorKey_8u_AC4R(const uint8_t* src1, int32_t src1Step, uint8_t alpha1,
                                        const uint8_t* src2, int32_t src2Step, uint8_t alpha2,
                                        uint8_t* dst, int32_t dstStep, NuqSize roiSize,
                                        const uint8_t colorKey[4], NuqAlphaOp alphaOp) {
  return compositeWithKey({src1, src1Step}, alpha1, {src2, src2Step}, alpha2, {dst, dstStep},
                          roiSize, colorKey, alphaOp);
}
