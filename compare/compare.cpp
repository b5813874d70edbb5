// Comparison of images with images and constants. The result is a mask: 255 where all processed
// channels of a pixel pass the test, else 0.
#include <nuqi/compare.h>

#include <algorithm>
#include <array>
#include <cstring>

#include "core/check.h"
#include "core/convert_loop.h"

namespace nuqi {
namespace {

// ---- Tests of elements: all bits set in lanes that pass ----------------------------------------

// How floats compare with a constant: "not less" and "not greater" hold for NaNs.
constexpr int constantTests[] = {_CMP_LT_OS, _CMP_LE_OS, _CMP_EQ_OQ, _CMP_NLT_US, _CMP_NLE_US};
// Between two images no test holds for a NaN.
constexpr int imageTests[] = {_CMP_LT_OS, _CMP_LE_OS, _CMP_EQ_OQ, _CMP_GE_OS, _CMP_GT_OS};

// The value of op is also the index into the tables of float tests, so their entries must stay in
// the order of the enumeration. Float results are handed on as int32_t lanes.
template <NuqCompareOp op, bool isConstant, typename T>
NUQI_INLINE auto compare(Register<T> a, Register<T> b) {
  if constexpr (std::is_same_v<T, float>) {
    constexpr int test = (isConstant ? constantTests : imageTests)[op];
    return toRegister(_mm256_cmp_ps(a.floats(), b.floats(), test)).template as<int32_t>();
  } else {
    // Integer tests are built from minimum, maximum and equality, which suits signed and unsigned
    // types alike. With a = 3 and b = 5 the minimum is a, so "less or equal" passes.
    const auto all = Register<T>::repeat(static_cast<T>(~T{0}));
    if constexpr (op == nuqCompareEqual) return areEqual(a, b);
    if constexpr (op == nuqCompareLessEqual) return areEqual(minimum(a, b), a);
    if constexpr (op == nuqCompareGreaterEqual) return areEqual(maximum(a, b), a);
    // "Less" is the inverse of "greater or equal": with a = b = 5 the maximum equals a, and
    // flipping all bits makes the lane fail.
    if constexpr (op == nuqCompareLess) return areEqual(maximum(a, b), a) ^ all;
    if constexpr (op == nuqCompareGreater) return areEqual(minimum(a, b), a) ^ all;
  }
}

// ---- From elements to pixels -------------------------------------------------------------------

// Pixels with several channels are tested eight at a time: up to four registers of elements, whose
// results become bytes, and then one 32-bit lane for each pixel.
template <Layout layout, typename T>
struct EightPixels {
  static constexpr int channels = elementsOf(layout);
  static constexpr int bytes = 8 * channels * sizeof(T);
  // Rounded up to whole registers. Three channels of 1, 2 and 4 bytes take 24, 48 and 96 bytes,
  // which makes 1, 2 and 3 parts; four channels take 1, 2 and 4.
  static constexpr int parts = (bytes + 31) / 32;

  static NUQI_INLINE Register<T> load(const T* pixels, int part) {
    const char* const address = reinterpret_cast<const char*>(pixels) + 32 * part;
    // Only three channels of 1 or 2 bytes leave a short last part, of 24 or 16 bytes. It is loaded
    // by its length, so that nothing behind the eight pixels is read.
    const int rest = bytes - 32 * part;
    return rest < 32 ? Register<T>{rows::loadShort(address, rest)} : Register<T>::load(address);
  }

  // Packing works within each half of a register. This is where it leaves each four elements, in
  // the order that brings four whole pixels into each half.
  static constexpr auto order = [] {
    std::array<int32_t, 8> all{};
    constexpr int perHalf = 4 / sizeof(T);
    for (int i = 0; i < 8; ++i) {
      // Lanes 0 to 3 take the fours from 0 on, lanes 4 to 7 those from the fifth pixel on. For
      // three 16-bit channels these are fours 0, 1, 2, 3 and 3, 4, 5, 6, which packing left in
      // lanes 0, 1, 4, 5 and 5, 2, 3, 6. Four pixels of three channels fill only 12 bytes, so the
      // last four of each half is never looked at.
      const int four = i / 4 * channels + i % 4, half = four / perHalf;
      all[i] = half % 2 * 4 + half / 2 * perHalf + four % perHalf;
    }
    return all;
  }();

  // Where in its half each channel of a pixel is then, or -1 if it isn't processed. Single bytes
  // aren't packed; with three channels their halves overlap, and the upper one starts 4 bytes
  // early.
  static constexpr auto places = [] {
    std::array<int8_t, 32> all{};
    for (int i = 0; i < 32; ++i) {
      // With three single-byte channels the upper half holds bytes 8 to 23 of the pixels. The
      // fifth pixel starts at byte 12, hence at place 4 of that half.
      const int pixel = i / 4 % 4, channel = i % 4, start = bytes == 24 && i >= 16 ? 4 : 0;
      // The byte shuffle writes 0 for a negative index, so a channel that isn't processed becomes
      // a zero byte whatever its test gave.
      all[i] = channel < processedChannels(layout) ? start + pixel * channels + channel : -1;
    }
    return all;
  }();
};

NUQI_INLINE __m128i load128(const char* address) {
  return _mm_loadu_si128(reinterpret_cast<const __m128i_u*>(address));
}

template <Layout layout, typename T>
struct ImageRow {
  using Eight = EightPixels<layout, T>;
  const T* elements;

  // A part of the eight pixels from x on, of which the row may have fewer left. The last alpha
  // element of a row may lie outside the caller's memory.
  NUQI_INLINE Register<T> part(int i, int64_t x, int64_t left) const {
    constexpr bool hasAlpha = layout == Layout::AC4;
    const T* const pixels = elements + Eight::channels * x;
    // A short row is copied into a zeroed buffer of eight pixels, so that full registers can be
    // loaded. The tests also run on the padding, but compareRow drops those results. Three AC4
    // pixels copy 11 elements, leaving out the last alpha.
    if (left < 8) {
      T copy[8 * Eight::channels] = {};
      std::memcpy(copy, pixels, (Eight::channels * left - hasAlpha) * sizeof(T));
      return Eight::load(copy, i);
    }
    // Exactly 8 pixels left means that the row ends with this part. With more left, another pixel
    // follows and a full load stays inside the row.
    if (hasAlpha && left == 8 && i == Eight::parts - 1) {
      const char* const end = reinterpret_cast<const char*>(pixels) + Eight::bytes;
      // For floats the part ends at byte 128. This load covers bytes 108 to 123, and the shift by
      // 4 then moves them into place with a zero where the alpha would be.
      const __m128i upper = load128(end - 16 - sizeof(T));
      return {_mm256_set_m128i(_mm_srli_si128(upper, sizeof(T)), load128(end - 32))};
    }
    return Eight::load(pixels, i);
  }
};

// Constants are the same for any eight pixels.
template <Layout layout, typename T>
struct ConstantRow {
  // Four parts are the largest case, four channels of 4 bytes. Smaller pixels leave the later
  // entries unset, and part() isn't asked for them.
  Register<T> parts[4];

  explicit ConstantRow(const T* values) {
    const auto pattern = Pattern<T>::template of<layout>(values);
    const ImageRow<layout, T> row{reinterpret_cast<const T*>(pattern.at(0))};
    // Any count above 8 would do for the 9: it avoids both the short copy and the special case for
    // the last alpha, so that the pattern is loaded directly.
    for (int i = 0; i < EightPixels<layout, T>::parts; ++i) parts[i] = row.part(i, 0, 9);
  }
  // Takes the position and the count only to match ImageRow::part, so that compareRow can use
  // either as its second operand.
  NUQI_INLINE Register<T> part(int i, int64_t, int64_t) const { return parts[i]; }
};

// All bits set in the lanes of pixels whose processed channels all pass.
template <Layout layout, typename T, typename ResultOf>
NUQI_INLINE Register<int32_t> combineChannels(ResultOf resultOf) {
  using Eight = EightPixels<layout, T>;
  // One byte for each element, 0 or -1. Both values survive narrowing unchanged.
  __m256i bytes;
  if constexpr (sizeof(T) == 1) {
    bytes = resultOf(0).bits;
  } else {
    // Brings the results to 16 bits, in two registers. Three channels of 4 bytes have only parts 0
    // to 2, so the last pair is part 2 twice; the repeated elements lie beyond the eight pixels
    // and aren't used.
    const auto words = [&](int i) NUQI_INLINE_LAMBDA {
      if constexpr (sizeof(T) == 2) return resultOf(i).template as<int16_t>();
      if constexpr (sizeof(T) == 4) {
        return narrow<int16_t>(resultOf(2 * i), resultOf(std::min(2 * i + 1, Eight::parts - 1)));
      }
    };
    bytes = _mm256_permutevar8x32_epi32(narrow<int8_t>(words(0), words(1)).bits,
                                        lanes::load<32>(Eight::order.data()));
  }
  // With four processed channels a pixel already fills its 32-bit lane, so it passes if all four
  // bytes are set.
  if constexpr (layout == Layout::C4) {
    return areEqual<int32_t>({bytes}, Register<int32_t>::repeat(-1));
  } else {
    // The fourth byte was shuffled to 0, so a passing pixel has just its lower three bytes set.
    // Comparing with -1 would fail every pixel.
    return areEqual<int32_t>({_mm256_shuffle_epi8(bytes, lanes::load<32>(Eight::places.data()))},
                             Register<int32_t>::repeat(0x00FFFFFF));
  }
}

// Writes one mask byte per pixel, for a width of at least 1. Rows of 8 pixels or more are done in
// full steps, the last of which may overlap the one before instead of leaving a remainder.
template <Layout layout, typename T, typename Test, typename Second>
NUQI_INLINE void compareRow(int8_t* dst, int64_t width, Test test, ImageRow<layout, T> first,
                            const Second& second) {
  const auto eightAt = [&](int64_t x, int64_t left) NUQI_INLINE_LAMBDA {
    return combineChannels<layout, T>([&](int i) NUQI_INLINE_LAMBDA {
      return test(first.part(i, x, left), second.part(i, x, left));
    });
  };
  // The row's last pixels are done before the mask could overwrite them. Doing them before all
  // others is right, too, but measures slower here.
  const auto run = [&]<int step>(std::integral_constant<int, step>, auto maskAt)
                       NUQI_INLINE_LAMBDA {
                         // With 100 pixels and steps of 32, end is 68: the loop stores at 0 and
                         // 32, the block at 64 follows, and the last one covers 68 to 99. With
                         // exactly 32 pixels, end is 0 and only the last block is stored.
                         const int64_t end = width - step;
                         int64_t x = 0;
                         for (; x + step < end; x += step)
                           lanes::store<step>(dst + x, maskAt(x, step + 1));
                         // This must be computed before the next store if the mask starts where
                         // the source does. With 40 pixels of 3 bytes the last block begins at
                         // source byte 24, and the store at 0 overwrites bytes 0 to 31. Passing
                         // step as the count marks the end of the row; the other blocks pass step
                         // + 1, as at least one more pixel follows them.
                         const __m256i last = maskAt(end, step);
                         if (x < end) lanes::store<step>(dst + x, maskAt(x, step + 1));
                         lanes::store<step>(dst + end, last);
                       };
  if (width >= 32) {
    // Four groups of eight pixels fill a register. In the last block their counts are 32, 24, 16
    // and 8, so only the fourth group sees the end of the row.
    run(std::integral_constant<int, 32>{}, [&](int64_t x, int64_t left) NUQI_INLINE_LAMBDA {
      return lanes::narrowBlock<int8_t>(
          [&](int i) NUQI_INLINE_LAMBDA { return eightAt(x + 8 * i, left - 8 * i); });
    });
  } else if (width >= 8) {
    run(std::integral_constant<int, 8>{}, [&](int64_t x, int64_t left) NUQI_INLINE_LAMBDA {
      return lanes::narrow<int8_t>(eightAt(x, left));
    });
  } else {
    // Eight mask bytes are computed here, but only those of the row's own pixels are copied.
    const __m256i mask = lanes::narrow<int8_t>(eightAt(0, width));
    std::memcpy(dst, &mask, width);
  }
}

template <Layout layout, typename T, typename Test>
[[gnu::noinline]] void compareImages(Image<int8_t> dst, const Region& region, Test test,
                                     Image<const T> src1, Image<const T> src2) {
  // With one channel an element's result is the pixel's mask already, so nothing has to be
  // combined.
  if constexpr (layout == Layout::C1) {
    convertPixels<layout>(dst, region, test, src1, src2);
  } else {
    for (int64_t y = 0; y < region.height; ++y) {
      compareRow(dst.row(y), region.width, test, ImageRow<layout, T>{src1.row(y)},
                 ImageRow<layout, T>{src2.row(y)});
    }
  }
}

template <Layout layout, typename T, typename Test>
[[gnu::noinline]] void compareWithConstants(Image<int8_t> dst, const Region& region, Test test,
                                            Image<const T> src, const T* values) {
  if constexpr (layout == Layout::C1) {
    const auto constant = Register<T>::repeat(*values);
    const auto kernel = [=](Register<T> a) NUQI_INLINE_LAMBDA { return test(a, constant); };
    convertPixels<layout>(dst, region, kernel, src);
  } else {
    // Built once for the whole region, since the constants don't depend on the row.
    const ConstantRow<layout, T> constants(values);
    for (int64_t y = 0; y < region.height; ++y) {
      compareRow(dst.row(y), region.width, test, ImageRow<layout, T>{src.row(y)}, constants);
    }
  }
}

// ---- Calls -------------------------------------------------------------------------------------

Image<int8_t> maskOf(uint8_t* dst, int32_t dstStep) {
  // The mask is written as signed bytes because narrowing saturates: a lane of -1 becomes the byte
  // 255 as int8_t, but would become 0 as uint8_t.
  return {reinterpret_cast<int8_t*>(dst), dstStep};
}

// Runs a call with the test of an operation; with any other code it does nothing.
template <bool isConstant, typename T, typename Run>
NuqStatus withTest(NuqCompareOp op, Run run) {
  // Turns the run-time code into a template argument. The caller's lambda is compiled once for
  // each of the five operations, and at most one of them runs.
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
  // A NaN isn't less than 0, so it gets past this check; no distance then passes the test and the
  // mask is all 0.
  if (epsilon < 0) return nuqErrEpsilon;
  const __m256 tolerance = _mm256_set1_ps(epsilon);
  run([=](Register<float> a, Register<float> b) NUQI_INLINE_LAMBDA {
    // Clearing the sign bit gives the absolute difference: 1 and 1.5 are 0.5 apart and pass with
    // an epsilon of 0.5. A NaN, or the difference of two equal infinities, fails.
    const __m256 distance = _mm256_andnot_ps(_mm256_set1_ps(-0.0f), (a - b).floats());
    return toRegister(_mm256_cmp_ps(distance, tolerance, _CMP_LE_OS)).as<int32_t>();
  });
  return nuqOk;
}

}  // namespace
}  // namespace nuqi

using namespace nuqi;

// Errors are reported in the order null pointer, step, size. What `with` checks itself, such as a
// negative epsilon, comes after these.
#define IMAGES(name, T, layout, Parameter, parameter, with)                                      \
  NuqStatus name(const T* src1, int32_t src1Step, const T* src2, int32_t src2Step, uint8_t* dst, \
                 int32_t dstStep, NuqSize roiSize, Parameter parameter) {                        \
    if (NuqStatus status =                                                                       \
            firstError(notNull(src1, src2, dst), positiveSteps(src1Step, src2Step, dstStep),     \
                       notEmpty(roiSize))) {                                                     \
      return status;                                                                             \
    }                                                                                            \
    return with(parameter, [&](auto test) {                                                      \
      compareImages<Layout::layout, T>(maskOf(dst, dstStep), roiSize, test, {src1, src1Step},    \
                                       {src2, src2Step});                                        \
    });                                                                                          \
  }
// `values` is an expression that yields a pointer to the constants: the address of the parameter
// for one channel, else the parameter itself, which may be null and is checked first.
#define CONSTANTS(name, T, layout, Value, values, Parameter, parameter, with)                      \
  NuqStatus name(const T* src, int32_t srcStep, Value value, uint8_t* dst, int32_t dstStep,        \
                 NuqSize roiSize, Parameter parameter) {                                           \
    if (NuqStatus status = firstError(notNull(values, src, dst), positiveSteps(srcStep, dstStep),  \
                                      notEmpty(roiSize))) {                                        \
      return status;                                                                               \
    }                                                                                              \
    return with(parameter, [&](auto test) {                                                        \
      compareWithConstants<Layout::layout, T>(maskOf(dst, dstStep), roiSize, test, {src, srcStep}, \
                                              values);                                             \
    });                                                                                            \
  }

// The parentheses around withTest keep the comma between its template arguments from splitting the
// macro's argument. COMPARE(8u, uint8_t, C3, ...) defines nuqiCompare_8u_C3R and
// nuqiCompareC_8u_C3R.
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
// Only floats have these forms. The last parameter is the epsilon instead of an operation.
#define TOLERANCE(layout, Value, values)                                                        \
  IMAGES(nuqiCompareEqualEps_32f_##layout##R, float, layout, float, epsilon, withinTolerance)   \
  CONSTANTS(nuqiCompareEqualEpsC_32f_##layout##R, float, layout, Value, values, float, epsilon, \
            withinTolerance)

// Each of these four lines defines eight functions: four layouts, each against an image and
// against constants.
COMPARE_TYPE(8u, uint8_t)
COMPARE_TYPE(16u, uint16_t)
COMPARE_TYPE(16s, int16_t)
COMPARE_TYPE(32f, float)
TOLERANCE(C1, float, &value)
TOLERANCE(C3, const float*, value)
TOLERANCE(C4, const float*, value)
TOLERANCE(AC4, const float*, value)
