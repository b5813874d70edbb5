// The floating-point control register of the calling thread (MXCSR), and scopes that change it.
//
// A kernel that needs a rounding mode, flush to zero or masked exceptions opens one scope, which
// restores the caller's settings at its end:
//
//   const FloatScope scope(towardZero);
//   convertPixels<layout>(dst, region, kernel, src);  // never inlined
//
// Compilers know nothing about this register and move floating-point operations across its changes.
// So the arithmetic must be in a function that is not inlined into the scope, such as mapElements,
// mapPixels and convertPixels. mapRow and convertRow are always inlined.
#pragma once

#include <immintrin.h>

#include <bit>
#include <cstdint>

namespace nuqi {

namespace mxcsr {
constexpr uint32_t invalidFlag = 0x1, denormalFlag = 0x2, divideByZeroFlag = 0x4,
                   overflowFlag = 0x8, underflowFlag = 0x10, precisionFlag = 0x20;
constexpr uint32_t denormalsAreZero = 0x40;
constexpr uint32_t invalidMask = 0x80, overflowMask = 0x400, underflowMask = 0x800,
                   allMasks = 0x1F80;
constexpr uint32_t rounding = 0x6000, roundNearest = 0, roundDown = 0x2000, roundUp = 0x4000,
                   roundTowardZero = 0x6000;
constexpr uint32_t flushToZero = 0x8000;
}  // namespace mxcsr

inline uint32_t ownGetMxcsr() {
  return _mm_getcsr();
}
inline void ownSetMxcsr(uint32_t value) {
  _mm_setcsr(value);
}

// Sets the bits selected by the mask and returns the previous value of the register.
inline uint32_t ownSetMxcsrBits(uint32_t value, uint32_t mask) {
  const uint32_t previous = ownGetMxcsr();
  ownSetMxcsr((previous & ~mask) | (value & mask));
  return previous;
}

// Sets the rounding mode and returns the previous value of the register. Passing that value back
// restores the previous mode; since all its bits are ORed in, exception flags raised in between
// stay. Doesn't write the register if the mode is already set. This is for programs that link the
// library's objects; the library itself uses FloatScope.
inline uint32_t ownSetRoundMode(uint32_t mode) {
  const uint32_t previous = ownGetMxcsr();
  if ((previous & mxcsr::rounding) != mode) ownSetMxcsr((previous & ~mxcsr::rounding) | mode);
  return previous;
}

// The bits that a scope sets, and those that it restores at its end.
struct FloatSetting {
  uint32_t value, mask, restored;
};

constexpr FloatSetting toNearest = {mxcsr::roundNearest, mxcsr::rounding, mxcsr::rounding};
constexpr FloatSetting upwards = {mxcsr::roundUp, mxcsr::rounding, mxcsr::rounding};
constexpr FloatSetting towardZero = {mxcsr::roundTowardZero, mxcsr::rounding, mxcsr::rounding};
// Subnormal results become 0, and the caller sees no underflow exception or flag.
constexpr FloatSetting flushSubnormals = {
    mxcsr::flushToZero | mxcsr::underflowMask, mxcsr::flushToZero | mxcsr::underflowMask,
    mxcsr::flushToZero | mxcsr::underflowMask | mxcsr::underflowFlag};
// Subnormal results are kept, and the caller sees no underflow exception or flag.
constexpr FloatSetting ignoreUnderflow = {
    mxcsr::underflowMask, mxcsr::underflowMask, mxcsr::underflowMask | mxcsr::underflowFlag};
// NaNs and values out of range neither trap nor leave the invalid flag.
constexpr FloatSetting ignoreInvalid = {mxcsr::invalidMask, mxcsr::invalidMask | mxcsr::invalidFlag,
                                        mxcsr::invalidMask | mxcsr::invalidFlag};
// Results that are too large neither trap nor leave the overflow flag.
constexpr FloatSetting ignoreOverflow = {
    mxcsr::overflowMask, mxcsr::overflowMask | mxcsr::overflowFlag,
    mxcsr::overflowMask | mxcsr::overflowFlag};

// Nothing traps inside the scope. Afterwards the caller finds its own settings and flags, except
// that the overflow and precision flags stay as the arithmetic left them.
constexpr FloatSetting maskAllExceptions = {
    mxcsr::allMasks, mxcsr::allMasks, 0xFFFF & ~(mxcsr::overflowFlag | mxcsr::precisionFlag)};

constexpr FloatSetting operator|(FloatSetting a, FloatSetting b) {
  return {a.value | b.value, a.mask | b.mask, a.restored | b.restored};
}

class FloatScope {
 public:
  explicit FloatScope(FloatSetting setting)
      : restored_(setting.restored), previous_(ownSetMxcsrBits(setting.value, setting.mask)) {}
  ~FloatScope() { ownSetMxcsrBits(previous_, restored_); }
  FloatScope(const FloatScope&) = delete;
  FloatScope& operator=(const FloatScope&) = delete;

 private:
  uint32_t restored_, previous_;
};

// The x87 control word. Its precision and rounding mode only affect long double arithmetic.
inline uint16_t ownGetX87Control() {
  uint16_t word;
  asm volatile("fnstcw %0" : "=m"(word));
  return word;
}
inline void ownSetX87Control(uint16_t word) {
  asm volatile("fldcw %0" : : "m"(word));
}

inline uint16_t ownSetX87ControlBits(uint16_t value, uint16_t mask) {
  const uint16_t previous = ownGetX87Control();
  ownSetX87Control(static_cast<uint16_t>((previous & ~mask) | (value & mask)));
  return previous;
}

// These only look at the bits, so that no exception flag is raised.
inline bool isFinite(float x) {
  return (std::bit_cast<uint32_t>(x) & 0x7F800000) != 0x7F800000;
}
inline int ownIsFinite_64f(double x) {
  return (std::bit_cast<uint64_t>(x) << 1) < (uint64_t{0x7FF} << 53);
}
inline int ownIsNan_64f(double x) {
  return (std::bit_cast<uint64_t>(x) << 1) > (uint64_t{0x7FF} << 53);
}

}  // namespace nuqi
