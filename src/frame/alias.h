// Exports one function body under several names, for functions that do the same to the same bits:
//
//   NuqStatus nuqiAnd_32s_C1R(...) { ... }
//   NUQI_ALIAS(nuqiAnd_8u_C4R, nuqiAnd_32s_C1R);
//
// Both names have a prototype in the family's header, and the body must be in the same source file.
// Parameters may differ in what pointers point to, but not in how they are passed: by value, a
// float and an int32_t arrive in different registers. The alias is made by the assembler, which
// knows no types, so compilers don't warn about different prototypes, nor about wrong ones.
#pragma once

#define NUQI_ALIAS(name, body) asm(".globl " #name "\n.set " #name ", " #body)
