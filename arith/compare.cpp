// Comparison of images with images and constants. The result is a mask: 255 where all processed
// channels of a pixel pass the test, else 0.
#include <nuqi/compare.h>

#include <algorithm>

#include "core/check.h"
#include "core/convert_loop.h"

namespace nuqi {
namespace {

// ---- Tests of elements: all bits set in lanes that pass ----------------------------------------

// How floats compare with a constant: "not less" and "not greater" hold for NaNs.
constexpr int constantTests[] = {_CMP_LT_OS, _CMP_LE_OS, _CMP_EQ_OQ, _CMP_NLT_US, _CMP_NLE_US};
// Between two images no test holds for a NaN.
constexpr int imageTests[] = {_CMP_LT_OS, _CMP_LE_OS, _CMP_EQ_OQ, _CMP_GE_OS, _CMP_GT_OS};

// Gives one mask lane for each lane of a and b. The operation is a template argument, so the
// choice is made at compile time and a loop holds just one test.
template <NuqCompareOp op, bool isConstant, typename T>
NUQI_INLINE auto compare(Register<T> a, Register<T> b) {
  if constexpr (std::is_same_v<T, float>) {
    // The operation's value is the index, so the values of NuqCompareOp have to follow the order
    // of both tables. A NaN pixel tested for greater or equal passes against a constant but fails
    // against an image.
    constexpr int test = (isConstant ? constantTests : imageTests)[op];
    return toRegister(_mm256_cmp_ps(a.floats(), b.floats(), test)).template as<int32_t>();
  } else {
    // ~ works on a promoted int, so the cast is needed to get back to all bits of T.
    const auto all = Register<T>::repeat(static_cast<T>(~T{0}));
    if constexpr (op == nuqCompareEqual) return areEqual(a, b);
    // AVX2 has no ordered comparison of unsigned lanes, but minimum and equality work for every
    // integer type here: a <= b exactly when the smaller of both is a.
    if constexpr (op == nuqCompareLessEqual) return areEqual(minimum(a, b), a);
    if constexpr (op == nuqCompareGreaterEqual) return areEqual(maximum(a, b), a);
    // Less is the opposite of greater or equal, hence the flip of all bits. With a = 3 and b = 5
    // the maximum is 5, not a, so equality gives 0 and the flip gives all ones.
    if constexpr (op == nuqCompareLess) return areEqual(maximum(a, b), a) ^ all;
    if constexpr (op == nuqCompareGreater) return areEqual(minimum(a, b), a) ^ all;
  }
}

// ---- From elements to pixels -------------------------------------------------------------------

// Pixels with several channels go through memory in pieces: one byte for each element, then one for
// each pixel.
constexpr int pieceWidth = 256;

// Three bytes of each pixel as four, for whole blocks of 8 pixels.
void spreadPixels(const int8_t* bytes, int8_t* words, int width) {
  // The shuffle works within 128-bit halves, so each half gets four pixels of its own. An index of
  // -1 writes 0 into the fourth byte.
  const __m256i places = _mm256_broadcastsi128_si256(
      _mm_setr_epi8(0, 1, 2, -1, 3, 4, 5, -1, 6, 7, 8, -1, 9, 10, 11, -1));
  // The last block is done whole: a width of 88 ends evenly, one of 90 writes up to pixel 96. The
  // arrays have room for this, as pieceWidth is a multiple of 8.
  for (int x = 0; x < width; x += 8) {
    // The upper half starts 12 bytes on, at the fifth pixel. Each load takes 16 bytes and uses 12,
    // so bytes beyond the last pixel are read and must belong to the array.
    const __m256i pixels =
        _mm256_loadu2_m128i(reinterpret_cast<const __m128i_u*>(bytes + 3 * x + 12),
                            reinterpret_cast<const __m128i_u*>(bytes + 3 * x));
    // An aligned store: words has to lie on a multiple of 32 bytes, and 4 * x then keeps to it.
    _mm256_store_si256(reinterpret_cast<__m256i*>(words + 4 * x),
                       _mm256_shuffle_epi8(pixels, places));
  }
}

// The second operand is given by pieces: the address of its elements for a pixel.
template <Layout layout, typename T, typename Test, typename Second>
[[gnu::noinline]] void comparePixels(Image<const T> src, Second second, Image<int8_t> dst,
                                     const Region& region, Test test) {
  constexpr int channels = elementsOf(layout);
  // Zeroed because some bytes are read without having been written, such as the result for the
  // last alpha element.
  alignas(32) int8_t elements[4 * pieceWidth + 32] = {}, spread[4 * pieceWidth];
  constexpr bool isSpread = layout == Layout::C3;
  const auto* const pixels = reinterpret_cast<const int32_t*>(isSpread ? spread : elements);
  // What isn't a processed channel passes.
  const auto others =
      Register<int32_t>::repeat(layout == Layout::C4 ? 0 : static_cast<int32_t>(0xFF000000));
  // The results of a pixel's channels form one 32-bit lane, with the fourth channel in the top
  // byte. If the second of three channels fails, 0xFF00FFFF is not -1 and the whole pixel fails.
  const auto allPass = [=](Register<int32_t> pixel) NUQI_INLINE_LAMBDA {
    return areEqual(pixel | others, Register<int32_t>::repeat(-1));
  };
  for (int64_t y = 0; y < region.height; ++y) {
    // A row of 600 pixels goes in pieces of 256, 256 and 88, so the arrays on the stack stay small
    // for any width.
    for (int64_t x = 0; x < region.width; x += pieceWidth) {
      const int width = static_cast<int>(std::min<int64_t>(pieceWidth, region.width - x));
      // The last alpha element of a row may lie outside the caller's memory.
      const int count = channels * width - (layout == Layout::AC4);
      // First pass, one byte for each element. Both operands start at the piece's first pixel.
      convertRow(elements, count, test, src.row(y) + channels * x, second(x, y));
      if constexpr (isSpread) spreadPixels(elements, spread, width);
      // Second pass, from 32-bit lanes to one byte for each pixel; a lane of -1 ends as 255 in the
      // mask.
      convertRow(dst.row(y) + x, width, allPass, pixels);
    }
  }
}

template <Layout layout, typename T, typename Test>
void compareImages(Image<const T> src1, Image<const T> src2, Image<int8_t> dst,
                   const Region& region, Test test) {
  if constexpr (layout == Layout::C1) {
    // With one channel the element's result is the pixel's, so the detour through memory isn't
    // needed.
    convertPixels<Layout::C1>(dst, region, test, src1, src2);
  } else {
    const auto second = [=](int64_t x, int64_t y) { return src2.row(y) + elementsOf(layout) * x; };
    comparePixels<layout>(src1, second, dst, region, test);
  }
}

// Constants are laid out like a row of pixels, so that comparePixels can read them as if they were
// a second image.
template <Layout layout, typename T, typename Test>
void compareWithConstants(Image<const T> src, const T* values, Image<int8_t> dst,
                          const Region& region, Test test) {
  if constexpr (layout == Layout::C1) {
    const auto constant = Register<T>::repeat(*values);
    const auto kernel = [=](Register<T> a) NUQI_INLINE_LAMBDA { return test(a, constant); };
    convertPixels<Layout::C1>(dst, region, kernel, src);
  } else {
    constexpr int channels = elementsOf(layout);
    T constants[channels * pieceWidth];
    // The first piece is the widest, so filling that many pixels is enough for the rest.
    const int64_t width = std::min<int64_t>(pieceWidth, region.width);
    for (int64_t x = 0; x < width; ++x) {
      for (int i = 0; i < processedChannels(layout); ++i) {
        constants[channels * x + i] = loadElement(values + i);
      }
      // The caller's array is read for three values. Alpha gets a value just so that no unset
      // memory is compared.
      if constexpr (layout == Layout::AC4) constants[channels * x + 3] = 0;
    }
    // Capturing the array itself would copy it into the lambda; the pointer stays valid because
    // comparePixels returns before the array goes.
    const T* const first = constants;
    // Every piece starts at a pixel's first channel, so the same address fits each one.
    comparePixels<layout>(
        src, [=](int64_t, int64_t) { return first; }, dst, region, test);
  }
}

// ---- Calls -------------------------------------------------------------------------------------

Image<int8_t> maskOf(uint8_t* dst, int32_t dstStep) {
  // Masks are made as signed lanes of 0 and -1, and -1 stored as a byte reads as 255.
  return {reinterpret_cast<int8_t*>(dst), dstStep};
}

// Runs a call with the test of an operation; with any other code it does nothing.
template <bool isConstant, typename T, typename Run>
NuqStatus withTest(NuqCompareOp op, Run run) {
  // Turns the run-time code into a compile-time one: the tag's type carries the operation, and the
  // body returns unless it equals op. So run is compiled for five tests and called for one at
  // most.
  const auto runOperation =
      [&]<NuqCompareOp operation>(std::integral_constant<NuqCompareOp, operation>) {
        if (op != operation) return;
        run([](Register<T> a, Register<T> b)
                NUQI_INLINE_LAMBDA { return compare<operation, isConstant>(a, b); });
      };
  runOperation(std::integral_constant<NuqCompareOp, nuqCompareLess>{});
  runOperation(std::integral_constant<NuqCompareOp, nuqCompareLessEqual>{});
  runOperation(std::integral_constant<NuqCompareOp, nuqCompareEqual>{});
  runOperation(std::integral_constant<NuqCompareOp, nuqCompareGreaterEqual>{});
  runOperation(std::integral_constant<NuqCompareOp, nuqCompareGreater>{});
  return nuqOk;
}

template <typename Run>
NuqStatus withinTolerance(float epsilon, Run run) {
  // Reached after the checks of pointers, steps and size, so their errors come first. A NaN is not
  // below 0 and goes on, but then no pixel passes.
  if (epsilon < 0) return nuqErrEpsilon;
  const __m256 tolerance = _mm256_set1_ps(epsilon);
  run([=](Register<float> a, Register<float> b) NUQI_INLINE_LAMBDA {
    // Clears the sign bit, which makes the absolute value: 2 - 2.5 = -0.5 becomes 0.5.
    const __m256 distance = _mm256_andnot_ps(_mm256_set1_ps(-0.0f), (a - b).floats());
    // A distance equal to the tolerance passes, a NaN doesn't. Two equal infinities fail as well,
    // since their difference is NaN.
    return toRegister(_mm256_cmp_ps(distance, tolerance, _CMP_LE_OS)).as<int32_t>();
  });
  return nuqOk;
}

}  // namespace
}  // namespace nuqi

using namespace nuqi;

// with is the function that turns the parameter into a test and hands it to the lambda, so one
// macro serves both operations and tolerances.
#define IMAGES(name, T, layout, Parameter, parameter, with)                                      \
  NuqStatus name(const T* src1, int32_t src1Step, const T* src2, int32_t src2Step, uint8_t* dst, \
                 int32_t dstStep, NuqSize roiSize, Parameter parameter) {                        \
    if (NuqStatus status =                                                                       \
            firstError(notNull(src1, src2, dst), positiveSteps(src1Step, src2Step, dstStep),     \
                       notEmpty(roiSize))) {                                                     \
      return status;                                                                             \
    }                                                                                            \
    return with(parameter, [&](auto test) {                                                      \
      compareImages<Layout::layout, T>({src1, src1Step}, {src2, src2Step}, maskOf(dst, dstStep), \
                                       roiSize, test);                                           \
    });                                                                                          \
  }
// values is an expression in terms of the parameter value: &value for one channel, value itself
// where it is already an array.
#define CONSTANTS(name, T, layout, Value, values, Parameter, parameter, with)                     \
  NuqStatus name(const T* src, int32_t srcStep, Value value, uint8_t* dst, int32_t dstStep,       \
                 NuqSize roiSize, Parameter parameter) {                                          \
    if (NuqStatus status = firstError(notNull(values, src, dst), positiveSteps(srcStep, dstStep), \
                                      notEmpty(roiSize))) {                                       \
      return status;                                                                              \
    }                                                                                             \
    return with(parameter, [&](auto test) {                                                       \
      compareWithConstants<Layout::layout, T>({src, srcStep}, values, maskOf(dst, dstStep),       \
                                              roiSize, test);                                     \
    });                                                                                           \
  }

// The first template argument picks the table of float tests, and with it what a NaN does. The
// parentheses keep the comma between the template arguments from splitting the macro's argument.
#define COMPARE(type, T, layout, Value, values)                                                   \
  IMAGES(nuqiCompare_##type##_##layout##R, T, layout, NuqCompareOp, compareOp,                    \
         (withTest<false, T>))                                                                    \
  CONSTANTS(nuqiCompareC_##type##_##layout##R, T, layout, Value, values, NuqCompareOp, compareOp, \
            (withTest<true, T>))
#define COMPARE_TYPE(type, T)           \
  COMPARE(type, T, C1, T, &value)       \
  COMPARE(type, T, C3, const T*, value) \
  COMPARE(type, T, C4, const T*, value) \
  COMPARE(type, T, AC4, const T*, value)
#define TOLERANCE(layout, Value, values)                                                        \
  IMAGES(nuqiCompareEqualEps_32f_##layout##R, float, layout, float, epsilon, withinTolerance)   \
  CONSTANTS(nuqiCompareEqualEpsC_32f_##layout##R, float, layout, Value, values, float, epsilon, \
            withinTolerance)

COMPARE_TYPE(8u, uint8_t)
COMPARE_TYPE(16u, uint16_t)
COMPARE_TYPE(16s, int16_t)
COMPARE_TYPE(32f, float)
TOLERANCE(C1, float, &value)
TOLERANCE(C3, const float*, value)
TOLERANCE(C4, const float*, value)
TOLERANCE(AC4, const float*, value)
