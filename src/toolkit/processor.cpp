/*
 * Answers questions about the processor by executing CPUID, XGETBV, FXSAVE or RDTSC on the spot,
 * and reads or changes its MXCSR and x87 words. No result is cached. Most feature queries load one
 * CPUID leaf and extract a bit from it. The x87 routines translate the hardware words to and from
 * a portable encoding, sharing one table of exception bits for both directions.
 */
#include "toolkit/processor.h"

#include <cpuid.h>
#include <x86intrin.h>

#include <cstring>
#include <initializer_list>

#include "core/float_environment.h"

namespace nuqi {
namespace {

struct Leaf {
  uint32_t a = 0, b = 0, c = 0, d = 0;
  explicit Leaf(uint32_t number, uint32_t index = 0) { __cpuid_count(number, index, a, b, c, d); }
};

constexpr int bit(uint32_t word, int position) {
  return word >> position & 1;
}

// XGETBV faults unless the operating system has enabled it, so callers must first find bit 27 set
// in ECX of leaf 1. The upper half of the mask is dropped.
uint32_t extendedStateMask() {
  uint32_t low, high;
  asm volatile("xgetbv" : "=a"(low), "=d"(high) : "c"(0));
  return low;
}

// The exception bits of the x87 words, and the same in the portable encoding.
constexpr struct {
  uint32_t word, portable;
} exceptions[] = {{0x1, 0x10}, {0x2, 0x80000}, {0x4, 0x8}, {0x8, 0x4}, {0x10, 0x2}, {0x20, 0x1}};

// Serves control words, where the bits are masks, and status words, where they are flags, since
// both use the same positions. A word of 0x5 gives 0x10 | 0x8 = 0x18.
uint32_t portableExceptions(uint32_t word) {
  uint32_t portable = 0;
  for (const auto& exception : exceptions) {
    if (word & exception.word) portable |= exception.portable;
  }
  return portable;
}

}  // namespace

int ownHasCpuid() {
  return 1;
}
int ownHasTsc() {
  return bit(Leaf(1).d, 4);
}
int ownHasMmx() {
  return bit(Leaf(1).d, 23);
}
int ownHasSse() {
  return bit(Leaf(1).d, 25);
}
int ownHasSse2() {
  return bit(Leaf(1).d, 26);
}
int ownHasSse3() {
  return bit(Leaf(1).c, 0);
}
int ownHasSsse3() {
  return bit(Leaf(1).c, 9);
}
int ownHasSse41() {
  return bit(Leaf(1).c, 19);
}
int ownHasSse42() {
  return bit(Leaf(1).c, 20);
}
int ownHasMovbe() {
  return bit(Leaf(1).c, 22);
}

int ownHasHtt() {
  const Leaf leaf(1);
  // The flag alone is not enough: bits 16 to 23 of EBX must also announce more than one logical
  // processor.
  return bit(leaf.d, 28) && (leaf.b >> 16 & 0xFF) > 1;
}

int ownHasAvx() {
  const uint32_t c = Leaf(1).c;
  // The state bits 0x6 stand for the XMM and YMM registers, and both must be enabled. The test of
  // bit 27 has to stay in front, because it keeps XGETBV from running where it would fault.
  return bit(c, 27) && bit(c, 28) && (extendedStateMask() & 0x6) == 0x6;
}

int ownHasAvx512State() {
  return bit(Leaf(1).c, 27) && (extendedStateMask() & 0xE0) == 0xE0;
}

int ownHasLongMode() {
  return Leaf(0x80000000).a < 0x80000001 ? 0 : bit(Leaf(0x80000001).d, 29);
}

int ownIsVendorCpu() {
  const Leaf leaf(0);
  char name[12];
  // CPUID spreads the vendor name over EBX, EDX and ECX, in this order and without a terminator.
  std::memcpy(name, &leaf.b, 4);
  std::memcpy(name + 4, &leaf.d, 4);
  std::memcpy(name + 8, &leaf.c, 4);
  return std::memcmp(name, "AuthenticAMD", sizeof name) == 0;
}

int ownHasDaz() {
  // FXSAVE needs 512 bytes aligned to 16 and puts the mask of supported MXCSR bits at byte 28.
  alignas(16) unsigned char state[512] = {};
  _fxsave(state);
  uint32_t mask;
  std::memcpy(&mask, state + 28, sizeof mask);
  return (mask & mxcsr::denormalsAreZero) != 0;
}

int ownGetCoreCount() {
  // The field holds the count minus one in six bits, so the result lies between 1 and 64.
  return Leaf(0).a < 4 ? 1 : static_cast<int>(Leaf(4).a >> 26) + 1;
}

uint64_t ownReadTsc() {
  return __rdtsc();
}

void ownGetCpuInfo(CpuInfo* info) {
  const Leaf one(1), two(2);
  info->family = one.a >> 8 & 0xF;
  info->stepping = one.a & 0xF;
  info->model = one.a >> 4 & 0xF;
  info->type = one.a >> 12 & 0x3;
  info->features = one.d;
  info->cacheLow = two.a;
  info->cacheHigh = two.d;
  info->hasMmx = ownHasMmx();
  info->hasSse = ownHasSse();
  info->hasSse2 = ownHasSse2();
  info->hasHtt = ownHasHtt();
  info->hasSse3 = ownHasSse3();
  info->hasLongMode = ownHasLongMode();
  info->hasSsse3 = ownHasSsse3();
  info->coreCount = ownGetCoreCount();
  info->hasSse41 = ownHasSse41();
  info->hasSse42 = ownHasSse42();
  info->extendedFamily = one.a >> 20 & 0xFF;
  info->extendedModel = one.a >> 16 & 0xF;
  info->hasMovbe = ownHasMovbe();
  // This is the processor's bit alone, whereas ownHasAvx also asks for the operating system's
  // support.
  info->supportsAvx = bit(one.c, 28);
  info->savesExtendedState = bit(one.c, 27);
}

int32_t ownFindCacheDescriptor(const int32_t* table) {
  const Leaf leaf(2);
  if ((leaf.a & 0xFF) != 1) return -1;  // the leaf would have to be read several times
  // If several descriptors are present, the order of the table decides, not that of the registers.
  for (; table[0] != 0; table += 2) {
    int position = 0;
    for (uint32_t word : {leaf.a & ~0xFFu, leaf.b, leaf.c, leaf.d}) {
      for (int shift = 0; shift < 32; shift += 8, ++position) {
        // Position 0 is the count byte checked above, and a register with bit 31 set holds no
        // descriptors.
        const bool isDescriptor = position != 0 && bit(word, 31) == 0;
        if (isDescriptor && (word >> shift & 0xFF) == (table[0] & 0xFFu)) return table[1];
      }
    }
  }
  return -1;
}

uint32_t ownResetMxcsr() {
  const uint32_t previous = ownGetMxcsr();
  ownSetMxcsr(mxcsr::allMasks);
  return previous;
}

uint16_t ownGetX87Status() {
  uint16_t word;
  asm volatile("fnstsw %0" : "=m"(word));
  return word;
}

uint16_t ownGetX87StatusClear() {
  const uint16_t word = ownGetX87Status();
  asm volatile("fnclex");
  return word;
}

uint16_t ownSetX87ControlField(uint16_t value, uint16_t mask) {
  const uint16_t previous = ownGetX87Control();
  // The value must lie within the mask, since bits outside it would be merged into the control
  // word too.
  if ((previous & mask) != value) {
    ownSetX87Control(static_cast<uint16_t>((previous & ~mask) | value));
  }
  return previous;
}

uint32_t ownControlX87(uint32_t value, uint32_t mask) {
  const uint32_t word = ownGetX87Control();
  // Rounding and infinity have the same codes in both encodings, at other positions. Precision has
  // different codes.
  const uint32_t precision =
      (word & 0x300) == 0x300   ? 0
      : (word & 0x300) == 0x200 ? 0x10000
                                : 0x20000;
  const uint32_t current =
      portableExceptions(word) | (word & 0xC00) >> 2 | precision | (word & 0x1000) << 6;
  // Returns this new state, not the previous one, so a mask of 0 just queries. Example: the word
  // 0x37F reads as 0x8001F; value 0x10000 with mask 0x30000 merges to 0x9001F, which is written
  // back as 0x27F.
  const uint32_t merged = (current & ~mask) | (value & mask);
  // Clears the fields that are rebuilt below and keeps the remaining bits of the word as they
  // were.
  uint32_t next = word & ~0x1F3Fu;
  for (const auto& exception : exceptions) {
    if (merged & exception.portable) next |= exception.word;
  }
  next |= (merged & 0x300) << 2 | (merged & 0x40000) >> 6;
  next |= (merged & 0x30000) == 0 ? 0x300 : (merged & 0x30000) == 0x10000 ? 0x200 : 0;
  ownSetX87Control(static_cast<uint16_t>(next));
  return merged;
}

uint32_t ownStatusX87() {
  return portableExceptions(ownGetX87Status());
}
uint32_t ownClearX87() {
  return portableExceptions(ownGetX87StatusClear());
}

}  // namespace nuqi
