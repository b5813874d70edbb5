// One body under several exported names, for functions that do the same to the same bits:
//
//   NuqStatus nuqiAnd_8u_C4R(...) { ... }
//   NUQI_ALIAS(nuqiAnd_32s_C1R, nuqiAnd_8u_C4R);
//
// Both names have their prototypes in the family's header, and the body stands in the same source
// file. The argument lists may differ in what pointers point to, but not in how arguments are
// passed: a float and an int32_t by value are in different registers. An alias of the assembler's
// knows no types, so there is nothing to warn about.
#pragma once

#define NUQI_ALIAS(name, body) asm(".globl " #name "\n.set " #name ", " #body)
