// Identifies the processor and its features, and controls its x87 unit.
#pragma once

#include <cstdint>

namespace nuqi {

// 1 if the processor has the feature, else 0.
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
int ownHasAvx();          // and the operating system saves its registers
int ownHasAvx512State();  // whether the operating system saves the AVX-512 registers
int ownHasHtt();
int ownHasLongMode();
int ownIsVendorCpu();  // whether CPUID reports AuthenticAMD
int ownHasDaz();

int ownGetCoreCount();
uint64_t ownReadTsc();

struct CpuInfo {
  uint32_t family, stepping, model, type;
  uint32_t features;             // leaf 1, EDX
  uint32_t cacheLow, cacheHigh;  // leaf 2, EAX and EDX
  uint32_t hasMmx;
  uint32_t unused;  // never written
  uint32_t hasSse, hasSse2, hasHtt, hasSse3, hasLongMode, hasSsse3, coreCount, hasSse41, hasSse42;
  uint32_t extendedFamily, extendedModel;
  uint32_t hasMovbe, supportsAvx, savesExtendedState;
};
void ownGetCpuInfo(CpuInfo* info);

// The table holds pairs of a cache descriptor and a value and ends with descriptor 0. Returns the
// value of the first descriptor that the processor reports, or -1.
int32_t ownFindCacheDescriptor(const int32_t* table);

// Resets MXCSR to its power-on value and returns the previous one.
uint32_t ownResetMxcsr();

uint16_t ownGetX87Status();
uint16_t ownGetX87StatusClear();
// If the masked bits differ from value, replaces them by value. Returns the previous control word.
uint16_t ownSetX87ControlField(uint16_t value, uint16_t mask);

// The x87 state in a processor-independent encoding. Exceptions: invalid 0x10, divide by zero 0x8,
// overflow 0x4, underflow 0x2, precision 0x1, denormal 0x80000. Rounding: 0x300 (nearest, down, up,
// toward zero). Precision: 0x30000 (64, 53 and 24 bits). Infinity control: 0x40000.
uint32_t ownControlX87(uint32_t value, uint32_t mask);
uint32_t ownStatusX87();
uint32_t ownClearX87();

}  // namespace nuqi
