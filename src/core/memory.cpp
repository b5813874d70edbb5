/*
 * Copies, fills and clears byte ranges, mostly in AVX registers. ownMemCopy streams large ranges
 * past the cache and then fences, and hands smaller ones to ownMemCopyRow. The two stream
 * functions issue no fence themselves, so a caller can write several rows and fence once.
 */
#include "core/memory.h"

#include <x86intrin.h>

#include <cstring>

namespace nuqi {

void ownMemCopyStream(const void* src, void* dst, int64_t bytes) {
  const auto* const from = static_cast<const char*>(src);
  auto* const to = static_cast<char*>(dst);
  // Bytes before the next 64-byte boundary: an address ending in 0x28 gives 24. With 200 bytes in
  // all, end is then 152, which leaves 48 for the last memcpy.
  const int64_t head = -reinterpret_cast<intptr_t>(to) & 63;
  const int64_t end = head + (bytes - head) / 64 * 64;
  std::memcpy(to, from, static_cast<size_t>(head));
  for (int64_t i = head; i < end; i += 64) {
    const __m256i first = Register<char>::load(from + i).bits;
    const __m256i second = Register<char>::load(from + i + 32).bits;
    _mm256_stream_si256(reinterpret_cast<__m256i*>(to + i), first);
    _mm256_stream_si256(reinterpret_cast<__m256i*>(to + i + 32), second);
  }
  std::memcpy(to + end, from + end, static_cast<size_t>(bytes - end));
}

// Both ends are written with ordinary stores, which may overlap the aligned blocks between them.
void ownMemSetStream(const char* pattern, void* dst, int64_t bytes) {
  constexpr int period = Pattern<char>::period;
  auto* const to = static_cast<char*>(dst);
  const auto storeAt = [&](int64_t byte) {
    Register<char>::load(pattern + byte % period).store(to + byte);
  };
  // The head has at most 63 bytes, so these two stores cover it.
  storeAt(0);
  storeAt(32);
  const int64_t head = -reinterpret_cast<intptr_t>(to) & 63;
  // The loop advances by 96 bytes, so these registers stay in phase only if the period divides 96.
  const __m256i phases[3] = {Register<char>::load(pattern + head % period).bits,
                             Register<char>::load(pattern + (head + 32) % period).bits,
                             Register<char>::load(pattern + (head + 64) % period).bits};
  int64_t i = head;
  for (; i + 96 <= bytes; i += 96) {
    _mm256_stream_si256(reinterpret_cast<__m256i*>(to + i), phases[0]);
    _mm256_stream_si256(reinterpret_cast<__m256i*>(to + i + 32), phases[1]);
    _mm256_stream_si256(reinterpret_cast<__m256i*>(to + i + 64), phases[2]);
  }
  for (; i + 32 <= bytes; i += 32) storeAt(i);
  storeAt(bytes - 32);
}

void ownMemCopy(const void* src, void* dst, int64_t bytes) {
  // A copy touches both source and destination, hence twice the bytes.
  if (exceedsCache(2 * bytes)) {
    ownMemCopyStream(src, dst, bytes);
    ownStoreFence();
  } else {
    ownMemCopyRow(src, dst, bytes);
  }
}

// The C library's memset may use a string instruction, which would run backwards if the caller left
// the direction flag set.
void ownMemZero(void* dst, int64_t bytes) {
  const bool isBackwards = (__readeflags() & 0x400) != 0;
  // The clobber keeps the compiler from moving memory accesses across the change of the flag.
  if (isBackwards) asm volatile("cld" : : : "memory");
  std::memset(dst, 0, static_cast<size_t>(bytes));
  if (isBackwards) asm volatile("std" : : : "memory");
}

}  // namespace nuqi
