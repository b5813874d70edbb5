// What the processor is and can do, and the rest of its floating-point control state: for programs
// that link the library's objects and ask. Nothing in the library does.
#pragma once

#include <cstdint>

namespace nuqi {

// 1 when the processor has the feature, else 0.
int ownHasCpuid();
int ownHasTsc();
int ownHasMmx();
int ownHasSse();
int ownHasSse2();
int ownHasSse3();
int ownHasSsse3();
int ownHasSse41();
int ownHasSse42();
int ownHasMovbe();
int ownHasAvx();          // the operating system saves its registers too
int ownHasAvx512State();  // the operating system saves the registers of AVX-512
int ownHasHtt();
int ownHasLongMode();
int ownIsVendorCpu();
int ownHasDaz();

int ownGetCoreCount();
uint64_t ownReadTsc();

struct CpuInfo {
  uint32_t family, stepping, model, type;
  uint32_t features;             // leaf 1, EDX
  uint32_t cacheLow, cacheHigh;  // leaf 2, EAX and EDX
  uint32_t hasMmx;
  uint32_t unused;  // left as it was
  uint32_t hasSse, hasSse2, hasHtt, hasSse3, hasLongMode, hasSsse3, coreCount, hasSse41, hasSse42;
  uint32_t extendedFamily, extendedModel;
  uint32_t hasMovbe, supportsAvx, savesExtendedState;
};
void ownGetCpuInfo(CpuInfo* info);

// Pairs of a cache descriptor and a value, ending with descriptor 0: the value of the first that
// the processor reports, or -1.
int32_t ownFindCacheDescriptor(const int32_t* table);

// Loads the register's value after a reset and returns the previous one.
uint32_t ownResetMxcsr();

uint16_t ownGetX87Status();
uint16_t ownGetX87StatusClear();
// Writes (word and not mask) or value when the masked bits differ from value; returns the previous
// word.
uint16_t ownSetX87ControlField(uint16_t value, uint16_t mask);

// The x87 state in an encoding that does not depend on the processor: exceptions invalid 0x10,
// divide by zero 0x8, overflow 0x4, underflow 0x2, precision 0x1, denormal 0x80000; rounding 0x300
// (nearest, down, up, toward zero); precision 0x30000 (64, 53 and 24 bits); infinity control
// 0x40000.
uint32_t ownControlX87(uint32_t value, uint32_t mask);
uint32_t ownStatusX87();
uint32_t ownClearX87();

}  // namespace nuqi
