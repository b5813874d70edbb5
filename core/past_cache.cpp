/*
 * Judges whether an operation touches more memory than the cache holds, counting destination and
 * sources together, and whether its rows are laid out so that results can bypass the cache.
 */
#include "core/past_cache.h"

#include <nuqcore.h>

#include <algorithm>

namespace nuqi {

bool exceedsCache(int64_t bytes) {
  constexpr int64_t fitsAnyCache = 2 << 20;
  int32_t cache = 0;
  // Up to 2 MiB the size is not even queried, and a failed query counts as not exceeding.
  return bytes > fitsAnyCache && nuqGetMaxCacheSizeB(&cache) == 0 && bytes > cache;
}

bool ownBypassesCache(const ByteRows& dst, std::initializer_list<ByteRows> sources,
                      int64_t height) {
  struct Span {
    intptr_t begin, end;
  };
  const auto spanOf = [=](const ByteRows& rows) {
    const auto first = reinterpret_cast<intptr_t>(rows.pixels);
    const intptr_t last = first + (height - 1) * rows.step;  // with a negative step it lies lower
    return Span{std::min(first, last), std::max(first, last) + rows.bytes};
  };
  constexpr int64_t widestGap = 64;  // as it fills up lines
  const Span results = spanOf(dst);
  int64_t rowBytes = dst.bytes;
  for (const ByteRows& source : sources) {
    const Span span = spanOf(source);
    // Ends are exclusive, so images that merely touch pass.
    if (span.begin < results.end && results.begin < span.end) return false;
    if (source.step - source.bytes > widestGap) return false;
    rowBytes += source.bytes;
  }
  // The or catches a low bit in either, so every row starts at a multiple of 16: a step of 100
  // fails, as 100 & 15 is 4.
  const bool isAligned = ((reinterpret_cast<intptr_t>(dst.pixels) | dst.step) & 15) == 0;
  return isAligned && dst.bytes >= 256 && exceedsCache(rowBytes * height);
}

}  // namespace nuqi
