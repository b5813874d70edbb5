// The parts of POSIX memory mapping that tests need, for Windows.
#pragma once

#include <cstddef>

// windows.h isn't included, since it defines macros with names such as near.
extern "C" {
__declspec(dllimport) void* VirtualAlloc(void*, size_t, unsigned long, unsigned long);
__declspec(dllimport) int VirtualFree(void*, size_t, unsigned long);
}

// Access rights have the values that VirtualAlloc takes.
enum {
  PROT_NONE = 1,
  PROT_READ = 2,
  PROT_WRITE = 4,
  MAP_PRIVATE = 0,
  MAP_ANONYMOUS = 0,
  MAP_NORESERVE = 0
};
#define MAP_FAILED nullptr

// Committing memory again only changes its protection.
inline int mprotect(void* memory, size_t bytes, int access) {
  const int protection = (access & PROT_WRITE) != 0 ? PROT_WRITE : access;
  return bytes == 0 || VirtualAlloc(memory, bytes, 0x1000, protection) != nullptr ? 0 : -1;
}
inline int munmap(void* memory, size_t) {
  return VirtualFree(memory, 0, 0x8000) != 0 ? 0 : -1;
}
inline void* mmap(void*, size_t bytes, int access, int, int, int) {
  void* const memory = VirtualAlloc(nullptr, bytes, 0x2000, PROT_NONE);
  if (access == PROT_NONE || mprotect(memory, bytes, access) == 0) return memory;
  munmap(memory, bytes);
  return MAP_FAILED;
}
