// Which results are written past the cache: those of calls that touch more than fits into it, since
// they would push everything else out, and in the end also what they wrote first.
#pragma once

#include <immintrin.h>

#include <initializer_list>

#include "core/image.h"

namespace nuqi {

// Whether that holds for a call that reads and writes this many bytes. When the cache's size is
// unknown, it holds for none.
bool exceedsCache(int64_t bytes);

// Orders streaming stores before whatever the caller writes next.
inline void ownStoreFence() {
  _mm_sfence();
}

// The rows of an image as bytes. Constants have none.
struct ByteRows {
  const void* pixels = nullptr;
  int64_t step = 0, bytes = 0;
};

template <typename T>
ByteRows byteRowsOf(const Image<T>& image, int64_t elements) {
  return {image.pixels, image.step, elements * static_cast<int64_t>(sizeof(T))};
}

bool ownBypassesCache(const ByteRows& dst, std::initializer_list<ByteRows> sources, int64_t height);

// Whether a loop over rows should write past the cache. It shouldn't where it overwrites a source,
// which it brings into the cache anyway, nor where the rows of a source lie apart, as in a part of
// a wider image: it would wait for the begin of each, and take up to twice as long. Results must
// have long rows that begin at multiples of 16: only aligned registers go past the cache, and the
// first of these must begin with a whole pixel, which has up to 16 bytes.
template <typename T, typename... Sources>
bool bypassesCache(int64_t elements, int64_t height, const Image<T>& dst,
                   const Sources&... sources) {
  // Small calls ask no further.
  constexpr int64_t least = (int64_t{1} << 20) / static_cast<int64_t>(sizeof(T));
  return elements * height >= least &&
         ownBypassesCache(byteRowsOf(dst, elements), {byteRowsOf(sources, elements)...}, height);
}

}  // namespace nuqi
