// Bitwise logic between two images, and between an image and constants. The element type only
// determines the size of pixels and constants.
#include <nuqi/logic.h>

#include "core/check.h"
#include "core/rows.h"
#include "frame/alias.h"

namespace nuqi {
namespace {

// The names of these three structs are also pasted into the names of the entry points, so renaming
// one renames its public functions. The operands are generic, so the operation works on whatever
// type the mapping hands to the kernel. For example, 0xF0 and 0x3C give 0x30.
struct And {
  static NUQI_INLINE auto apply(auto a, auto b) { return a & b; }
};
// With the same operands, 0xF0 and 0x3C, this gives 0xFC.
struct Or {
  static NUQI_INLINE auto apply(auto a, auto b) { return a | b; }
};
// Here 0xF0 and 0x3C give 0xCC. The nuqiNot functions use this operation too: a constant with all
// bits set inverts every bit, so 0x3C becomes 0xC3.
struct Xor {
  static NUQI_INLINE auto apply(auto a, auto b) { return a ^ b; }
};

// Second is either another image or a pattern of constants, so both kinds of entry point share
// this one mapping. Layout and region must already be flattened in the same way by the caller.
template <typename Operation, Layout layout, typename T, typename Second>
void mapLogic(Image<const T> src, const Second& second, Image<T> dst, const Region& region) {
  const auto kernel = [](auto a, auto b) NUQI_INLINE_LAMBDA { return Operation::apply(a, b); };
  mapPixels<layout>(dst, region, kernel, src, second);
}

// In place, src2 and dst are the same image. That works because each result depends only on the
// elements at its own position.
template <typename Operation, Layout layout, typename T>
NuqStatus combine(const T* src1, int32_t src1Step, const T* src2, int32_t src2Step, T* dst,
                  int32_t dstStep, NuqSize size) {
  // The order of the checks decides which status is returned when several arguments are bad: null
  // pointers come before steps, and steps before an empty size. Nothing is written unless all
  // three checks pass.
  if (NuqStatus status = firstError(
          notNull(src1, src2, dst), positiveSteps(src1Step, src2Step, dstStep), notEmpty(size))) {
    return status;
  }
  // Bitwise logic treats each element alike, so channels matter only where a layout leaves some of
  // them out. Layout and size are flattened together, because a flat layout with the original size
  // would cover the wrong number of elements.
  mapLogic<Operation, flatLayout(layout), T>(
      {src1, src1Step}, Image<const T>{src2, src2Step}, {dst, dstStep}, flatRegion(layout, size));
  return nuqOk;
}

// The constants arrive as a pointer, which is checked for null together with the images. For
// layouts whose constants are passed by address, this catches a null argument from the caller.
template <typename Operation, Layout layout, typename T>
NuqStatus combineConstant(const T* src, int32_t srcStep, const T* value, T* dst, int32_t dstStep,
                          NuqSize size) {
  if (NuqStatus status =
          firstError(notNull(src, value, dst), positiveSteps(srcStep, dstStep), notEmpty(size))) {
    return status;
  }
  // The pattern is made from the original layout although the rows are flattened, because it has
  // to repeat once per pixel. With C3 constants 1, 2, 3, successive elements of a row meet 1, 2,
  // 3, 1, 2, 3.
  mapLogic<Operation, flatLayout(layout), T>({src, srcStep}, Pattern<T>::template of<layout>(value),
                                             {dst, dstStep}, flatRegion(layout, size));
  return nuqOk;
}

}  // namespace
}  // namespace nuqi

using namespace nuqi;

// The in-place form passes srcDst as the second operand and as the destination. The three
// operations are symmetric, so the order doesn't affect their results, but for an asymmetric one
// it would be src first and srcDst second.
#define IMAGES(operation, type, T, layout)                                                       \
  NuqStatus nuqi##operation##_##type##_##layout##R(                                              \
      const T* src1, int32_t src1Step, const T* src2, int32_t src2Step, T* dst, int32_t dstStep, \
      NuqSize roiSize) {                                                                         \
    return combine<operation, Layout::layout>(                                                   \
        src1, src1Step, src2, src2Step, dst, dstStep, roiSize);                                  \
  }                                                                                              \
  NuqStatus nuqi##operation##_##type##_##layout##IR(                                             \
      const T* src, int32_t srcStep, T* srcDst, int32_t srcDstStep, NuqSize roiSize) {           \
    return combine<operation, Layout::layout, T>(                                                \
        src, srcStep, srcDst, srcDstStep, srcDst, srcDstStep, roiSize);                          \
  }

// In the in-place signature the constants come first, while combineConstant takes them after the
// source, so the arguments are reordered here.
#define CONSTANT(operation, type, T, layout)                                                       \
  NuqStatus nuqi##operation##C_##type##_##layout##R(                                               \
      const T* src, int32_t srcStep, PerChannel<T, Layout::layout> value, T* dst, int32_t dstStep, \
      NuqSize roiSize) {                                                                           \
    return combineConstant<operation, Layout::layout, T>(                                          \
        src, srcStep, addressOf(value), dst, dstStep, roiSize);                                    \
  }                                                                                                \
  NuqStatus nuqi##operation##C_##type##_##layout##IR(                                              \
      PerChannel<T, Layout::layout> value, T* srcDst, int32_t srcDstStep, NuqSize roiSize) {       \
    return combineConstant<operation, Layout::layout, T>(                                          \
        srcDst, srcDstStep, addressOf(value), srcDst, srcDstStep, roiSize);                        \
  }

// All four layouts are defined for each type, 8u C4 included. Its constants are four separate
// bytes, whereas 32s C1 takes a single int32_t, so the two signatures differ and no alias can
// stand in.
#define CONSTANTS(operation, type, T) \
  CONSTANT(operation, type, T, C1)    \
  CONSTANT(operation, type, T, C3)    \
  CONSTANT(operation, type, T, C4)    \
  CONSTANT(operation, type, T, AC4)

// Images of 8u C4 are missing from the list because they are aliases of 32s C1. Both have pixels
// of 4 bytes, and no bit of a bitwise result depends on its neighbours, so the same code serves
// both. The alias relies on matching signatures apart from the pointer types; a change to the 32s
// C1 form changes the 8u C4 form too.
#define OPERATION(operation)                                         \
  IMAGES(operation, 8u, uint8_t, C1)                                 \
  IMAGES(operation, 8u, uint8_t, C3)                                 \
  IMAGES(operation, 8u, uint8_t, AC4)                                \
  IMAGES(operation, 16u, uint16_t, C1)                               \
  IMAGES(operation, 16u, uint16_t, C3)                               \
  IMAGES(operation, 16u, uint16_t, C4)                               \
  IMAGES(operation, 16u, uint16_t, AC4)                              \
  IMAGES(operation, 32s, int32_t, C1)                                \
  IMAGES(operation, 32s, int32_t, C3)                                \
  IMAGES(operation, 32s, int32_t, C4)                                \
  IMAGES(operation, 32s, int32_t, AC4)                               \
  NUQI_ALIAS(nuqi##operation##_8u_C4R, nuqi##operation##_32s_C1R);   \
  NUQI_ALIAS(nuqi##operation##_8u_C4IR, nuqi##operation##_32s_C1IR); \
  CONSTANTS(operation, 8u, uint8_t)                                  \
  CONSTANTS(operation, 16u, uint16_t)                                \
  CONSTANTS(operation, 32s, int32_t)

// Each line defines 46 functions and 2 aliases. The argument serves as part of the function names
// and as the struct given to the templates, which is found through the using directive above.
OPERATION(And)
OPERATION(Or)
OPERATION(Xor)

#define NOT(layout)                                                                          \
  NuqStatus nuqiNot_8u_##layout##R(                                                          \
      const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize) { \
    const uint8_t ones[4] = {255, 255, 255, 255};                                            \
    return combineConstant<Xor, Layout::layout>(src, srcStep, ones, dst, dstStep, roiSize);  \
  }                                                                                          \
  NuqStatus nuqiNot_8u_##layout##IR(uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize) {  \
    return nuqiNot_8u_##layout##R(srcDst, srcDstStep, srcDst, srcDstStep, roiSize);          \
  }
NOT(C1)
NOT(C3)
NOT(C4)
NOT(AC4)
