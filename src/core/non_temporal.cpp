/*
 * Compares the bytes that a call touches with the cache size, and checks that its rows suit
 * non-temporal stores; the size is queried last, after the cheaper tests.
 */
#include "core/non_temporal.h"

#include <nuqcore.h>

#include "core/overlap.h"

namespace nuqi {

bool exceedsCache(int64_t bytes) {
  constexpr int64_t fitsAnyCache = 2 << 20;
  int32_t cache = 0;
  return bytes > fitsAnyCache && nuqGetMaxCacheSizeB(&cache) == 0 && bytes > cache;
}

bool bypassesCache(const ByteRows& dst, std::initializer_list<ByteRows> sources, int64_t height) {
  const auto spanOf = [=](const ByteRows& rows) {
    return ByteSpan(rows.pixels, rows.step, rows.bytes, height);
  };
  constexpr int64_t widestGap = 64;  // bytes, for rows padded to whole cache lines
  const ByteSpan results = spanOf(dst);
  int64_t rowBytes = dst.bytes;
  for (const ByteRows& source : sources) {
    if (spanOf(source).overlaps(results)) return false;
    if (source.step - source.bytes > widestGap) return false;
    rowBytes += source.bytes;
  }
  // The low four bits of the OR are zero only if address and step are both multiples of 16, so
  // that each row starts aligned.
  const bool isAligned = ((reinterpret_cast<intptr_t>(dst.pixels) | dst.step) & 15) == 0;
  return isAligned && dst.bytes >= 256 && exceedsCache(rowBytes * height);
}

}  // namespace nuqi
