// Callers may have unmasked floating-point exceptions. In this scope, the program ends at the first
// operation that is invalid, divides by 0 or overflows:
//
//   const FloatScope scope(traps);
//   EXPECT_EQ(nuqiHistogram_32f_C1R(...), nuqOk);
#pragma once

#include "core/float_environment.h"

namespace nuqi::test {

constexpr uint32_t trapMasks = 0x80 | 0x200 | 0x400;
constexpr FloatSetting traps = {0, trapMasks, trapMasks};

}  // namespace nuqi::test
