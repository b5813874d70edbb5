/*
 * Checks access to the processor's floating-point control registers, its feature flags and its
 * time stamp counter. The register tests change the state of the whole thread, so they save the
 * caller's value first and put it back afterwards.
 */
#include "toolkit/processor.h"

#include <gtest/gtest.h>

#include <cmath>

#include "core/float_environment.h"

namespace nuqi::test {
namespace {

TEST(FloatEnvironment, RestoresTheCallersSettings) {
  const uint32_t caller = ownGetMxcsr();
  ownSetMxcsr(0x1F80);
  EXPECT_EQ(ownSetRoundMode(0x6000), 0x1F80u);
  EXPECT_EQ(ownSetRoundMode(0x6000), 0x7F80u);
  ownSetMxcsr(0x7FA0);
  // Only the rounding bits, 0x6000, are taken from the argument. Here they are 0, and the flag
  // 0x20 survives: 0x7FA0 becomes 0x1FA0.
  EXPECT_EQ(ownSetRoundMode(0x1F80), 0x7FA0u);
  EXPECT_EQ(ownGetMxcsr(), 0x1FA0u);

  ownSetMxcsr(0x1F80);
  {
    const FloatScope scope(flushSubnormals | towardZero);
    EXPECT_EQ(ownGetMxcsr(), 0xFF80u);
    ownSetMxcsrBits(0x30, 0x30);  // an underflow, and an inexact result
  }
  // Leaving the scope restores the settings but keeps the inexact flag, 0x20. The underflow flag,
  // 0x10, is dropped.
  EXPECT_EQ(ownGetMxcsr(), 0x1FA0u);
  ownSetMxcsr(caller);

  EXPECT_TRUE(ownIsNan_64f(-NAN));
  EXPECT_FALSE(ownIsNan_64f(INFINITY));
  EXPECT_FALSE(ownIsFinite_64f(-INFINITY));
  EXPECT_TRUE(ownIsFinite_64f(5e-324));
}

TEST(Processor, HasTheFeaturesThatTheLibraryNeeds) {
  EXPECT_TRUE(ownHasSse2() && ownHasSse42() && ownHasAvx() && ownHasLongMode() && ownHasDaz());
  CpuInfo info{};
  ownGetCpuInfo(&info);
  EXPECT_EQ(info.hasSse2, 1u);
  EXPECT_GE(info.coreCount, 1u);
  const uint64_t before = ownReadTsc();
  EXPECT_LT(before, ownReadTsc());
  const int32_t none[] = {0};
  EXPECT_EQ(ownFindCacheDescriptor(none), -1);
}

TEST(Processor, TranslatesTheX87State) {
  const uint16_t caller = ownGetX87Control();
  // Rounds down, with a precision of 53 bits. All exceptions but division by zero are masked.
  const uint32_t state = 0x100 | 0x10000 | 0x80017;
  EXPECT_EQ(ownControlX87(state, 0x9FFFFF), state);
  // In the register itself, 0x400 rounds down, 0x200 selects 53 bits, and 0x3B is all six
  // exception masks, 0x3F, without that of division by zero, 0x04.
  EXPECT_EQ(ownGetX87Control() & 0xF3F, 0x400 | 0x200 | 0x3B);
  // An empty mask changes nothing, so this call only reads the state.
  EXPECT_EQ(ownControlX87(0, 0), state);
  ownSetX87Control(caller);
  EXPECT_EQ(ownStatusX87() & ~0x8001Fu, 0u);
}

}  // namespace
}  // namespace nuqi::test
