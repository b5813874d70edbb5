// The sum of the pixels under a rectangular mask.
#include <nuqi/sum_window.h>

#include "filter/box_sums.h"

namespace nuqi {
namespace {

using namespace box;

// Passed to filterWindows, which gets from it the conversion of finished sums to the stored type
// and the order for float sums. One-channel floats don't come here, so float pixels arrive only
// with the layouts C3, C4 and AC4.
template <Layout layout, typename T>
struct PlainSum {
  static constexpr int offset = 0;

  // Sums of bytes are stored as integers, all others as floats.
  template <typename Sum>
  auto finish() const {
    return [](Register<Sum> sum) NUQI_INLINE_LAMBDA {
      // Sums of bytes that were accumulated in floats go back to integers, rounded to the nearest
      // by default rather than truncated.
      if constexpr (std::is_same_v<Sum, float> && sizeof(T) == 1) {
        return Register<int32_t>{_mm256_cvtps_epi32(sum.floats())};
      } else if constexpr (std::is_same_v<Sum, int32_t> && sizeof(T) == 2) {
        // Integer sums of 16-bit pixels are rounded only here, once. Floats hold integers exactly
        // up to 2^24 = 16777216, so 256 pixels of 65535 (16776960) still fit, but 257 (16842495)
        // may be rounded.
        return toRegister(toFloats(sum));
      } else {
        return sum;
      }
    };
  }

  RowOrder floatOrder(const Mask& mask) const {
    const bool isShort = sizeof(T) == 1 && (mask.width == 3 || mask.width == 5);
    // With three channels, 16-bit pixels set neither flag, whereas in the other layouts they start
    // in lanes, as floats do. Only the mask's width matters for bytes, not its height.
    if (layout == Layout::C3) return {.isDirect = isShort, .startsInLanes = sizeof(T) == 4};
    return {.startsInLanes = sizeof(T) > 1};
  }
};

template <Layout layout, typename T, typename D>
NuqStatus sumWindow(Call<T, D> call, void* buffer) {
  // Any status but nuqOk ends the call before filtering starts.
  if (NuqStatus status = call.prepare(buffer)) return status;
  if constexpr (layout == Layout::C1 && std::is_same_v<T, float>) {
    filterFloats(call, false);
  } else {
    filterWindows<layout>(call, PlainSum<layout, T>());
  }
  return nuqOk;
}

}  // namespace
}  // namespace nuqi

using namespace nuqi;

// The braces fill Call by position. dstRoiSize and maskSize are both NuqSize, so the compiler may
// not notice if they are swapped.
#define FORM(codes, T, D, layout)                                                       \
  NuqStatus nuqiSumWindow_##codes##_##layout##R(                                        \
      const T* src, int32_t srcStep, D* dst, int32_t dstStep, NuqSize dstRoiSize,       \
      NuqSize maskSize, NuqBorderType borderType, const T* borderValue, void* buffer) { \
    return sumWindow<Layout::layout, T, D>(                                             \
        {Layout::layout,                                                                \
         {src, srcStep},                                                                \
         {dst, dstStep},                                                                \
         dstRoiSize,                                                                    \
         maskSize,                                                                      \
         borderType,                                                                    \
         borderValue},                                                                  \
        buffer);                                                                        \
  }
#define TYPE(codes, T, D) \
  FORM(codes, T, D, C1)   \
  FORM(codes, T, D, C3)   \
  FORM(codes, T, D, C4)   \
  FORM(codes, T, D, AC4)

// D must be the type that finish produces for T: int32_t for bytes, float for the others.
TYPE(8u32s, uint8_t, int32_t)
TYPE(16u32f, uint16_t, float)
TYPE(16s32f, int16_t, float)
TYPE(32f, float, float)
