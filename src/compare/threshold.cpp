// Thresholds: elements above or below a level are clamped to it or replaced by a value.
#include <nuqi/threshold.h>

#include "core/check.h"
#include "core/rows.h"

namespace nuqi {
namespace {

// The mask of the elements that aren't above their level. It includes NaNs.
template <typename T>
NUQI_INLINE __m256i areNotAbove(Register<T> elements, Register<T> level) {
  if constexpr (std::is_same_v<T, float>) {
    return toRegister(_mm256_cmp_ps(elements.floats(), level.floats(), _CMP_NGT_UQ)).bits;
  } else {
    // The minimum is the element itself just if it is at most the level: for level 5, 3 stays 3,
    // but 7 becomes 5 and isn't marked.
    return areEqual(minimum(elements, level), elements).bits;
  }
}

// The mask of the elements that aren't below their level. If either of the two is a NaN, the
// element counts as below if nanIsBelow is set.
template <bool nanIsBelow, typename T>
NUQI_INLINE __m256i areNotBelow(Register<T> elements, Register<T> level) {
  if constexpr (std::is_same_v<T, float>) {
    // Both predicates agree on numbers. With a NaN, the ordered one fails, so the element counts
    // as below, and the unordered one holds.
    constexpr int comparison = nanIsBelow ? _CMP_GE_OQ : _CMP_NLT_UQ;
    return toRegister(_mm256_cmp_ps(elements.floats(), level.floats(), comparison)).bits;
  } else {
    return areEqual(maximum(elements, level), elements).bits;
  }
}

// The kernels. They don't depend on the layout, so that all layouts but AC4 share one loop. A float
// is clamped to its level also if both compare equal (such as 0 and -0) or if either is a NaN.
constexpr auto clampAbove = [](auto x, auto level) NUQI_INLINE_LAMBDA { return minimum(x, level); };
// The level has to stay the second operand here and in clampAbove, because the results for NaNs
// and for 0 and -0 depend on the order.
constexpr auto clampBelow = [](auto x, auto level) NUQI_INLINE_LAMBDA { return maximum(x, level); };
constexpr auto replaceAbove = [](auto x, auto level, auto value) NUQI_INLINE_LAMBDA {
  // The mask says which elements to keep: select takes x where it is set and the value elsewhere.
  // With level 5 and value 0, 7 becomes 0, while 5 and NaNs stay.
  return select(value, x, areNotAbove(x, level));
};
template <bool nanIsBelow>
constexpr auto replaceBelow = [](auto x, auto level, auto value) NUQI_INLINE_LAMBDA {
  return select(value, x, areNotBelow<nanIsBelow>(x, level));
};
constexpr auto replaceOutside =
    [](auto x, auto lower, auto valueBelow, auto upper, auto valueAbove) NUQI_INLINE_LAMBDA {
      // A NaN becomes valueBelow here, and the second select keeps it, since areNotAbove includes
      // NaNs.
      const auto replacedBelow = select(valueBelow, x, areNotBelow<true>(x, lower));
      // The upper test looks at x, not at the replaced element, so valueBelow may itself lie above
      // the upper level. With levels 10 and 100 and a valueBelow of 200, 5 becomes 200 and stays
      // so.
      return select(valueAbove, replacedBelow, areNotAbove(x, upper));
    };

// Runs a kernel on all elements, with the levels and values of their channels.
template <Layout layout, typename T, typename Kernel, typename... Constants>
NuqStatus threshold(Image<const T> src, Image<T> dst, const Region& region, Kernel kernel,
                    const Constants*... constants) {
  // The loop sees flattened pixels, but the patterns are built with the real layout, so that each
  // channel still meets its own constants. This reads the constants, so they must have been
  // checked for null before.
  mapPixels<flatLayout(layout)>(
      dst, flatRegion(layout, region), kernel, src, Pattern<T>::template of<layout>(constants)...);
  return nuqOk;
}

template <typename T, typename... Constants>
NuqStatus checkArguments(Image<const T> src, Image<T> dst, const Region& region,
                         const Constants*... constants) {
  // The order decides which error is reported if several apply: a null level or value comes last.
  return firstError(notNull(src.pixels, dst.pixels), notEmpty(region),
                    positiveSteps(src.step, dst.step), notNull(constants...));
}

// The operations that include equality, and equality itself, are rejected.
NuqStatus checkSide(NuqCompareOp side) {
  return side == nuqCompareLess || side == nuqCompareGreater ? nuqOk : nuqErrNotSupported;
}

template <Layout layout, typename T>
NuqStatus clamp(Image<const T> src, Image<T> dst, const Region& region, const T* level,
                NuqCompareOp side) {
  if (NuqStatus status = firstError(checkArguments(src, dst, region, level), checkSide(side))) {
    return status;
  }
  // The steps are rounded only after the check, which has to see the caller's values.
  if constexpr (layout == Layout::C1) src = withRoundedSteps(src), dst = withRoundedSteps(dst);
  // checkSide has passed, so any side but greater is less.
  return side == nuqCompareGreater ? threshold<layout>(src, dst, region, clampAbove, level)
                                   : threshold<layout>(src, dst, region, clampBelow, level);
}

template <Layout layout, typename T>
NuqStatus replace(Image<const T> src, Image<T> dst, const Region& region, const T* level,
                  const T* value, NuqCompareOp side) {
  constexpr bool hasOneChannel = layout == Layout::C1;
  const NuqStatus arguments = checkArguments(src, dst, region, level, value);
  const NuqStatus sideStatus = checkSide(side);
  // The precedence of errors depends on the layout. For a null image together with an unsupported
  // side, C1 reports the null pointer and the other layouts report the side.
  if (NuqStatus status =
          hasOneChannel ? firstError(arguments, sideStatus) : firstError(sideStatus, arguments)) {
    return status;
  }
  // Unlike in clamp, float images with alpha get rounded steps here too.
  if constexpr (hasOneChannel || (layout == Layout::AC4 && std::is_same_v<T, float>)) {
    src = withRoundedSteps(src), dst = withRoundedSteps(dst);
  }
  if (side == nuqCompareGreater) {
    return threshold<layout>(src, dst, region, replaceAbove, level, value);
  }
  // In float images with one channel, NaNs are kept; with more channels, they are replaced by the
  // value. For integers the flag changes nothing, and setting it lets all their layouts use the
  // same kernel.
  constexpr bool nanIsBelow = !hasOneChannel || std::is_integral_v<T>;
  return threshold<layout>(src, dst, region, replaceBelow<nanIsBelow>, level, value);
}

template <Layout layout, typename T>
NuqStatus replaceBoth(Image<const T> src, Image<T> dst, const Region& region, const T* lower,
                      const T* valueBelow, const T* upper, const T* valueAbove) {
  if (NuqStatus status = checkArguments(src, dst, region, lower, valueBelow, upper, valueAbove)) {
    return status;
  }
  // Only processed channels are compared, so the order of a fourth pair of levels has no effect.
  // Equal levels are allowed, and so are NaNs. With ordered levels, no element is both below the
  // lower and above the upper one.
  for (int i = 0; i < processedChannels(layout); ++i) {
    if (loadElement(lower + i) > loadElement(upper + i)) return nuqErrThresholdOrder;
  }
  return threshold<layout>(src, dst, region, replaceOutside, lower, valueBelow, upper, valueAbove);
}

}  // namespace
}  // namespace nuqi

using namespace nuqi;

// Defines a form and its in-place version. C1 takes levels and values by value.
#define FORM(form, code, T, layout, rule, parameters, ...)                                         \
  NuqStatus nuqiThreshold##form##_##code##_##layout##R(                                            \
      const T* src, int32_t srcStep, T* dst, int32_t dstStep, NuqSize size, LIST parameters) {     \
    return rule<Layout::layout, T>({src, srcStep}, {dst, dstStep}, size, __VA_ARGS__);             \
  }                                                                                                \
  NuqStatus nuqiThreshold##form##_##code##_##layout##IR(                                           \
      T* srcDst, int32_t srcDstStep, NuqSize size, LIST parameters) {                              \
    return rule<Layout::layout, T>({srcDst, srcDstStep}, {srcDst, srcDstStep}, size, __VA_ARGS__); \
  }
// Removes the parentheses around a parameter list. They are needed so that FORM takes the list,
// with its commas, as a single argument.
#define LIST(...) __VA_ARGS__

// Kept apart from ALL_FORMS because these are the only forms that C4 has.
#define REPLACE_ONE_SIDE(code, T, layout, Value)                                               \
  FORM(_GTVal, code, T, layout, replace, (Value threshold, Value value), addressOf(threshold), \
       addressOf(value), nuqCompareGreater)                                                    \
  FORM(_LTVal, code, T, layout, replace, (Value threshold, Value value), addressOf(threshold), \
       addressOf(value), nuqCompareLess)

// The first form has an empty name, which gives nuqiThreshold_8u_C1R, for example, where _GT gives
// nuqiThreshold_GT_8u_C1R. The arguments after the parameter list go to the rule in its own order,
// so they must match the signature of clamp, replace or replaceBoth.
#define ALL_FORMS(code, T, layout, Value)                                                       \
  FORM(, code, T, layout, clamp, (Value threshold, NuqCompareOp op), addressOf(threshold), op)  \
  FORM(_GT, code, T, layout, clamp, (Value threshold), addressOf(threshold), nuqCompareGreater) \
  FORM(_LT, code, T, layout, clamp, (Value threshold), addressOf(threshold), nuqCompareLess)    \
  FORM(_Val, code, T, layout, replace, (Value threshold, Value value, NuqCompareOp op),         \
       addressOf(threshold), addressOf(value), op)                                              \
  REPLACE_ONE_SIDE(code, T, layout, Value)                                                      \
  FORM(_LTValGTVal, code, T, layout, replaceBoth,                                               \
       (Value thresholdLT, Value valueLT, Value thresholdGT, Value valueGT),                    \
       addressOf(thresholdLT), addressOf(valueLT), addressOf(thresholdGT), addressOf(valueGT))

// Value is T itself for C1 and a pointer to one T per channel otherwise. addressOf accepts both,
// so the rules only see pointers.
#define TYPE(code, T)               \
  ALL_FORMS(code, T, C1, T)         \
  ALL_FORMS(code, T, C3, const T*)  \
  ALL_FORMS(code, T, AC4, const T*) \
  REPLACE_ONE_SIDE(code, T, C4, const T*)

TYPE(8u, uint8_t)
TYPE(16u, uint16_t)
TYPE(16s, int16_t)
TYPE(32f, float)
