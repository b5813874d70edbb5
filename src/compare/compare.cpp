// Comparison of images with images and with constants. The result is a mask: 255 where all
// processed channels of a pixel pass the test, else 0.
#include <nuqi/compare.h>

#include <algorithm>
#include <array>
#include <cstring>

#include "core/check.h"
#include "core/convert_loop.h"

namespace nuqi {
namespace {

// ---- Tests of elements: all bits set in lanes that pass ----------------------------------------

enum class Test {
  Less,
  LessEqual,
  Equal
};

// No comparison with a NaN holds.
template <Test test, typename T>
struct Comparison {
  // For integers, Less marks the elements that are not less. The caller inverts the result.
  static constexpr bool isInverted = std::is_integral_v<T> && test == Test::Less;

  NUQI_INLINE auto operator()(Register<T> a, Register<T> b) const {
    if constexpr (std::is_same_v<T, float>) {
      constexpr int predicate =
          test == Test::Less        ? _CMP_LT_OS
          : test == Test::LessEqual ? _CMP_LE_OS
                                    : _CMP_EQ_OQ;
      return toRegister(_mm256_cmp_ps(a.floats(), b.floats(), predicate)).template as<int32_t>();
    } else if constexpr (test == Test::Equal) {
      return areEqual(a, b);
    } else {
      return areEqual(isInverted ? maximum(a, b) : minimum(a, b), a);
    }
  }
};

struct IsNear {
  __m256 tolerance;

  NUQI_INLINE Register<int32_t> operator()(Register<float> a, Register<float> b) const {
    const __m256 distance = _mm256_andnot_ps(_mm256_set1_ps(-0.0f), (a - b).floats());
    return toRegister(_mm256_cmp_ps(distance, tolerance, _CMP_LE_OS)).as<int32_t>();
  }
};

// ---- From elements to pixels -------------------------------------------------------------------

// Pixels with several channels are tested eight at a time, in up to four registers of elements. The
// results are packed into bytes, and then combined in one 32-bit lane for each pixel.
template <int channels, typename T>
struct EightPixels {
  static constexpr int bytes = 8 * channels * sizeof(T);
  static constexpr int parts = (bytes + 31) / 32;

  // Packing works within the halves of a register. This order of the 32-bit lanes, each with four
  // results, then brings four whole pixels into each half.
  static constexpr auto order = [] {
    std::array<int32_t, 8> all{};
    constexpr int perHalf = 4 / sizeof(T);
    for (int i = 0; i < 8; ++i) {
      const int four = i / 4 * channels + i % 4, half = four / perHalf;
      all[i] = half % 2 * 4 + half / 2 * perHalf + four % perHalf;
    }
    return all;
  }();

  // For three channels, a shuffle that gives each pixel a 32-bit lane. 8-bit elements come from a
  // register whose halves overlap, so that the upper half begins 4 bytes before its first pixel.
  static constexpr auto places = [] {
    std::array<int8_t, 32> all{};
    for (int i = 0; i < 32; ++i) {
      const int pixel = i / 4 % 4, channel = i % 4, start = bytes == 24 && i >= 16 ? 4 : 0;
      all[i] = channel < 3 ? start + pixel * channels + channel : -1;
    }
    return all;
  }();
};

NUQI_INLINE __m128i load128(const char* address) {
  return _mm_loadu_si128(reinterpret_cast<const __m128i_u*>(address));
}

template <int channels, typename T>
struct ImageRow {
  using Eight = EightPixels<channels, T>;
  const T* elements;

  // The i-th register of the eight pixels from x on. If lacksLast is set, their last element isn't
  // read, since it may lie outside the caller's memory.
  NUQI_INLINE Register<T> part(int i, int64_t x, bool lacksLast) const {
    const char* const address = reinterpret_cast<const char*>(elements + channels * x) + 32 * i;
    const int rest = Eight::bytes - 32 * i;
    if (rest < 32) return {rows::loadShort(address, rest)};
    if (channels == 4 && i == Eight::parts - 1 && lacksLast) {
      const __m128i upper = load128(address + 16 - sizeof(T));
      return {_mm256_set_m128i(_mm_srli_si128(upper, sizeof(T)), load128(address))};
    }
    return Register<T>::load(address);
  }
};

// Constants, which are the same for any eight pixels.
template <int channels, typename T>
struct ConstantRow {
  Register<T> parts[4];

  explicit ConstantRow(const Pattern<T>& values) {
    const ImageRow<channels, T> row{reinterpret_cast<const T*>(values.at(0))};
    for (int i = 0; i < EightPixels<channels, T>::parts; ++i) parts[i] = row.part(i, 0, false);
  }
  NUQI_INLINE Register<T> part(int i, int64_t, bool) const { return parts[i]; }
};

// What the result bytes of a pixel must be: all bits set, or none if tests are inverted. Alpha is
// ignored.
struct Wanted {
  Register<int32_t> processed, results;

  Wanted(Layout layout, bool isInverted)
      : processed(Register<int32_t>::repeat(processedChannels(layout) == 3 ? 0x00FFFFFF : -1)),
        results(isInverted ? Register<int32_t>::zero() : processed) {}
};

// Sets all bits in the lanes of pixels whose results are as wanted.
template <int channels, typename T, typename ResultOf>
NUQI_INLINE Register<int32_t> combineChannels(const Wanted& wanted, ResultOf resultOf) {
  using Eight = EightPixels<channels, T>;
  __m256i bytes;
  if constexpr (sizeof(T) == 1) {
    bytes = resultOf(0).bits;
  } else {
    const auto words = [&](int i) NUQI_INLINE_LAMBDA {
      if constexpr (sizeof(T) == 2) return resultOf(i).template as<int16_t>();
      if constexpr (sizeof(T) == 4) {
        return narrow<int16_t>(resultOf(2 * i), resultOf(std::min(2 * i + 1, Eight::parts - 1)));
      }
    };
    bytes = _mm256_permutevar8x32_epi32(
        narrow<int8_t>(words(0), words(1)).bits, loadBytes<32>(Eight::order.data()));
  }
  const Register<int32_t> pixels = {
      channels == 3 ? _mm256_shuffle_epi8(bytes, loadBytes<32>(Eight::places.data()))
                    : _mm256_and_si256(bytes, wanted.processed.bits)};
  return areEqual(pixels, wanted.results);
}

// Compares a row of at least eight pixels. The last group of pixels can overlap the one before it,
// and the mask may overwrite the source. So the last group is tested before the previous mask is
// stored.
template <int channels, typename T, typename Test, typename Second>
NUQI_INLINE void compareRow(int8_t* dst, int64_t width, Test test, const Wanted& wanted,
                            bool hasAlpha, ImageRow<channels, T> first, Second second) {
  const auto eightAt = [&](int64_t x, bool lacksLast) NUQI_INLINE_LAMBDA {
    return combineChannels<channels, T>(wanted, [&](int i) NUQI_INLINE_LAMBDA {
      return test(first.part(i, x, lacksLast), second.part(i, x, lacksLast));
    });
  };
  if (width < 32) {
    const int64_t end = width - 8;
    const __m256i last = lanes::narrowOne<int8_t>(eightAt(end, hasAlpha));
    for (int64_t x = 0; x < end; x += 8) {
      storeBytes<8>(dst + x, lanes::narrowOne<int8_t>(eightAt(x, false)));
    }
    storeBytes<8>(dst + end, last);
    return;
  }
  const int64_t end = width - 32;
  __m256i mask{};
  for (int64_t x = 0, before = 0;; before = x, x = std::min(x + 32, end)) {
    const __m256i next = lanes::narrowBlock<int8_t>([&](int i) NUQI_INLINE_LAMBDA {
      return eightAt(x + 8 * i, hasAlpha && i == 3 && x == end);
    });
    if (x > 0) storeBytes<32>(dst + before, mask);
    mask = next;
    if (x == end) break;
  }
  storeBytes<32>(dst + end, mask);
}

// Loads the first bytes of a row, with zeros after them if it is shorter than a register.
NUQI_INLINE __m256i loadFirst(const char* row, int64_t bytes) {
  if (bytes >= 32) return Register<char>::load(row).bits;
  // The next eight bytes, or what is left of the row. To read nothing beyond its end, the last
  // bytes of the row are loaded and shifted into place.
  const auto eightAt = [=](int64_t first) NUQI_INLINE_LAMBDA -> uint64_t {
    const auto load = [=]<typename Piece>(Piece, int64_t place) NUQI_INLINE_LAMBDA {
      return uint64_t{loadElement(reinterpret_cast<const Piece*>(row + place))};
    };
    const int64_t rest = bytes - first;
    if (rest >= 8) return load(uint64_t{}, first);
    if (rest < 1) return 0;
    if (bytes >= 8) return load(uint64_t{}, bytes - 8) >> 8 * (8 - rest);
    if (bytes >= 4) return load(uint32_t{}, 0) | load(uint32_t{}, bytes - 4) << 8 * (bytes - 4);
    if (bytes >= 2) return load(uint16_t{}, 0) | load(uint16_t{}, bytes - 2) << 8 * (bytes - 2);
    return load(uint8_t{}, 0);
  };
  return _mm256_setr_epi64x(eightAt(0), eightAt(8), eightAt(16), eightAt(24));
}

// A row of fewer than eight pixels.
template <int channels, typename T>
struct ShortRow {
  const char* row;
  int64_t bytes;  // without the last alpha

  NUQI_INLINE Register<T> part(int i, int64_t, bool) const {
    const __m256i elements = loadFirst(row + 32 * i, bytes - 32 * i);
    if constexpr (EightPixels<channels, T>::bytes > 24) return {elements};
    // The halves have to overlap like those of an ImageRow.
    return {_mm256_permute4x64_epi64(elements, 0x94)};
  }
};

// The second operand as a row, whether it is an image or constants.
template <int channels, typename T>
ImageRow<channels, T> rowOf(const Image<const T>& image, int64_t y) {
  return {image.row(y)};
}
template <int channels, typename T>
ShortRow<channels, T> shortRowOf(const Image<const T>& image, int64_t y, int64_t bytes) {
  return {reinterpret_cast<const char*>(image.row(y)), bytes};
}
template <int channels, typename T>
const ConstantRow<channels, T>& rowOf(const ConstantRow<channels, T>& constants, int64_t) {
  return constants;
}
template <int channels, typename T>
const ConstantRow<channels, T>& shortRowOf(const ConstantRow<channels, T>& constants, int64_t,
                                           int64_t) {
  return constants;
}

template <int channels, typename T, typename Test, typename Second>
[[gnu::noinline]] void comparePixels(Image<int8_t> dst, const Region& region, Test test,
                                     const Wanted& wanted, bool hasAlpha, const Image<const T>& src,
                                     const Second& second) {
  if (region.width >= 8) {
    for (int64_t y = 0; y < region.height; ++y) {
      compareRow(dst.row(y), region.width, test, wanted, hasAlpha, rowOf<channels>(src, y),
                 rowOf<channels>(second, y));
    }
    return;
  }
  const int64_t bytes = (channels * region.width - hasAlpha) * int64_t{sizeof(T)};
  for (int64_t y = 0; y < region.height; ++y) {
    const auto first = shortRowOf<channels>(src, y, bytes);
    const auto& other = shortRowOf<channels>(second, y, bytes);
    const Register<int32_t> pixels =
        combineChannels<channels, T>(wanted, [&](int i) NUQI_INLINE_LAMBDA {
          return test(first.part(i, 0, false), other.part(i, 0, false));
        });
    Register<int8_t>{lanes::narrowOne<int8_t>(pixels)}.storeFirst(dst.row(y), region.width);
  }
}

// Marks the pixels that pass the test in all channels or, if it is inverted, those that fail it in
// all channels. Pixels with alpha use the kernels for four channels.
template <Layout layout, typename T, typename Test, typename Second>
void markPixels(Image<int8_t> dst, const Region& region, Test test, bool isInverted,
                const Image<const T>& first, const Second& second) {
  constexpr int channels = elementsOf(layout);
  constexpr bool isConstant = std::is_pointer_v<Second>, hasAlpha = layout == Layout::AC4;
  if constexpr (layout == Layout::C1) {
    const auto passes = [=](Register<T> a, Register<T> b) NUQI_INLINE_LAMBDA {
      const auto result = test(a, b);
      return result ^ decltype(result)::repeat(isInverted ? -1 : 0);
    };
    if constexpr (isConstant) {
      const auto constant = Register<T>::repeat(*second);
      const auto kernel = [=](Register<T> a) NUQI_INLINE_LAMBDA { return passes(a, constant); };
      convertPixels<layout>(dst, region, kernel, first);
    } else {
      convertPixels<layout>(dst, region, passes, first, second);
    }
  } else {
    const Wanted wanted(layout, isInverted);
    if constexpr (isConstant) {
      const ConstantRow<channels, T> constants(Pattern<T>::template of<layout>(second));
      comparePixels<channels>(dst, region, test, wanted, hasAlpha, first, constants);
    } else {
      comparePixels<channels>(dst, region, test, wanted, hasAlpha, first, second);
    }
  }
}

// ---- Calls -------------------------------------------------------------------------------------

// With constants, >= is computed as the opposite of <, and > as the opposite of <=, so that both
// hold for NaNs. Two images are swapped instead, and no comparison between them holds for NaNs. An
// unknown operation does nothing.
template <Layout layout, typename T, typename Second>
NuqStatus compare(Image<int8_t> dst, const Region& region, NuqCompareOp op, Image<const T> first,
                  Second second) {
  constexpr bool isConstant = std::is_pointer_v<Second>;
  const bool isGreater = op == nuqCompareGreater || op == nuqCompareGreaterEqual;
  if constexpr (!isConstant) {
    if (isGreater) std::swap(first, second);
  }
  const auto run = [&]<Test test>(std::integral_constant<Test, test>) {
    const Comparison<test, T> comparison;
    const bool isInverted = (isConstant && isGreater) != comparison.isInverted;
    markPixels<layout>(dst, region, comparison, isInverted, first, second);
  };
  const NuqCompareOp sameAsLess = isConstant ? nuqCompareGreaterEqual : nuqCompareGreater;
  if (op == nuqCompareEqual) {
    run(std::integral_constant<Test, Test::Equal>{});
  } else if (op == nuqCompareLess || op == sameAsLess) {
    run(std::integral_constant<Test, Test::Less>{});
  } else if (op == nuqCompareLessEqual || isGreater) {
    run(std::integral_constant<Test, Test::LessEqual>{});
  }
  return nuqOk;
}

template <Layout layout, typename Second>
NuqStatus compareWithin(Image<int8_t> dst, const Region& region, float epsilon,
                        Image<const float> first, Second second) {
  if (epsilon < 0) return nuqErrEpsilon;
  markPixels<layout>(dst, region, IsNear{_mm256_set1_ps(epsilon)}, false, first, second);
  return nuqOk;
}

Image<int8_t> maskOf(uint8_t* dst, int32_t dstStep) {
  return {reinterpret_cast<int8_t*>(dst), dstStep};
}

}  // namespace
}  // namespace nuqi

using namespace nuqi;

#define IMAGES(name, T, layout, Parameter, parameter, rule)                                      \
  NuqStatus name(const T* src1, int32_t src1Step, const T* src2, int32_t src2Step, uint8_t* dst, \
                 int32_t dstStep, NuqSize roiSize, Parameter parameter) {                        \
    if (NuqStatus status =                                                                       \
            firstError(notNull(src1, src2, dst), positiveSteps(src1Step, src2Step, dstStep),     \
                       notEmpty(roiSize))) {                                                     \
      return status;                                                                             \
    }                                                                                            \
    return rule<Layout::layout>(maskOf(dst, dstStep), roiSize, parameter,                        \
                                Image<const T>{src1, src1Step}, Image<const T>{src2, src2Step}); \
  }
#define CONSTANTS(name, T, layout, Parameter, parameter, rule)                                     \
  NuqStatus name(const T* src, int32_t srcStep, PerChannel<T, Layout::layout> value, uint8_t* dst, \
                 int32_t dstStep, NuqSize roiSize, Parameter parameter) {                          \
    const T* const constants = addressOf(value);                                                   \
    if (NuqStatus status = firstError(                                                             \
            notNull(constants, src, dst), positiveSteps(srcStep, dstStep), notEmpty(roiSize))) {   \
      return status;                                                                               \
    }                                                                                              \
    return rule<Layout::layout>(                                                                   \
        maskOf(dst, dstStep), roiSize, parameter, Image<const T>{src, srcStep}, constants);        \
  }

#define COMPARE(type, T, layout)                                                        \
  IMAGES(nuqiCompare_##type##_##layout##R, T, layout, NuqCompareOp, compareOp, compare) \
  CONSTANTS(nuqiCompareC_##type##_##layout##R, T, layout, NuqCompareOp, compareOp, compare)
#define COMPARE_TYPE(type, T) \
  COMPARE(type, T, C1)        \
  COMPARE(type, T, C3)        \
  COMPARE(type, T, C4)        \
  COMPARE(type, T, AC4)
#define TOLERANCE(layout)                                                                   \
  IMAGES(nuqiCompareEqualEps_32f_##layout##R, float, layout, float, epsilon, compareWithin) \
  CONSTANTS(nuqiCompareEqualEpsC_32f_##layout##R, float, layout, float, epsilon, compareWithin)

COMPARE_TYPE(8u, uint8_t)
COMPARE_TYPE(16u, uint16_t)
COMPARE_TYPE(16s, int16_t)
COMPARE_TYPE(32f, float)
TOLERANCE(C1)
TOLERANCE(C3)
TOLERANCE(C4)
TOLERANCE(AC4)
