// One-dimensional copies and fills. They move elements as plain bits, at any address.
//
// Ranges that would evict everything else from the cache are written with non-temporal stores,
// which are fenced before the call returns. Functions with Vec in their names check their
// arguments, pointers first. Those with Mem check nothing and need at least one element. Counts are
// in elements.
#pragma once

#include "core/check.h"
#include "core/rows.h"

namespace nuqi {

// Copy and fill one row of at least 64 bytes with non-temporal stores. The caller must issue a
// store fence after the last row.
void ownMemCopyStream(const void* src, void* dst, int64_t bytes);
void ownMemSetStream(const char* pattern, void* dst, int64_t bytes);  // takes Pattern::at(0)

// Copies one row through the cache, with stores aligned to registers. The C library's memcpy can be
// ten times slower if its stores are not aligned.
NUQI_INLINE void ownMemCopyRow(const void* src, void* dst, int64_t bytes) {
  const char* const from = static_cast<const char*>(src);
  char* const to = static_cast<char*>(dst);
  if (bytes < 64) {
    const auto same = [](auto value) NUQI_INLINE_LAMBDA { return value; };
    mapRow(to, bytes, same, rows::PixelRow<const char>{from});
    return;
  }
  const auto last = Register<char>::load(from + bytes - 32);
  Register<char>::load(from).store(to);
  int64_t i = 32 - (reinterpret_cast<intptr_t>(to) & 31);
#pragma GCC unroll 4
  for (; i + 32 < bytes; i += 32) Register<char>::load(from + i).store(to + i);
  last.store(to + bytes - 32);
}

// Copy and clear one range. Clearing leaves the choice of stores to the C library's memset.
void ownMemCopy(const void* src, void* dst, int64_t bytes);
void ownMemZero(void* dst, int64_t bytes);

template <typename T>
void ownMemSet(const Pattern<T>& pattern, T* dst, int64_t count) {
  const int64_t bytes = count * static_cast<int64_t>(sizeof(T));
  if (exceedsCache(bytes)) {
    ownMemSetStream(pattern.at(0), dst, bytes);
    ownStoreFence();
  } else {
    mapRow(
        dst, bytes, [](auto value) NUQI_INLINE_LAMBDA { return value; }, rows::rowOf(pattern, 0));
  }
}

template <typename T>
NuqStatus ownVecCopy(const T* src, T* dst, int64_t count) {
  if (NuqStatus status = firstError(notNull(src, dst), atLeastOne(count))) return status;
  ownMemCopy(src, dst, count * static_cast<int64_t>(sizeof(T)));
  return nuqOk;
}

template <typename T>
NuqStatus ownVecZero(T* dst, int64_t count) {
  if (NuqStatus status = firstError(notNull(dst), atLeastOne(count))) return status;
  ownMemZero(dst, count * static_cast<int64_t>(sizeof(T)));
  return nuqOk;
}

template <typename T>
NuqStatus ownVecSet(T value, T* dst, int64_t count) {
  if (NuqStatus status = firstError(notNull(dst), atLeastOne(count))) return status;
  ownMemSet(Pattern<T>(value), dst, count);
  return nuqOk;
}

}  // namespace nuqi
