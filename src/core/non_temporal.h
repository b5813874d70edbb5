// Decides which results are written with non-temporal stores, which bypass the cache: those of
// calls that touch more memory than fits into the cache. Such results would evict everything else,
// and in the end also the first results themselves.
#pragma once

#include <immintrin.h>

#include <initializer_list>

#include "core/image.h"

namespace nuqi {

// Whether a call that reads and writes this many bytes touches more than fits into the cache. False
// if the size of the cache is unknown.
bool exceedsCache(int64_t bytes);

// Orders non-temporal stores before everything that the caller writes next.
inline void ownStoreFence() {
  _mm_sfence();
}

// The rows of an image as bytes. For constants, all fields are 0.
struct ByteRows {
  const void* pixels = nullptr;
  int64_t step = 0, bytes = 0;
};

template <typename T>
ByteRows byteRowsOf(const Image<T>& image, int64_t elements) {
  return {image.pixels, image.step, elements * static_cast<int64_t>(sizeof(T))};
}

bool bypassesCache(const ByteRows& dst, std::initializer_list<ByteRows> sources, int64_t height);

// Whether a loop over rows should use non-temporal stores. It shouldn't if the destination overlaps
// a source, which has to be loaded into the cache anyway. Nor if there are gaps between the rows of
// a source, as in a region of a wider image: the loop would wait for the beginning of each row and
// take up to twice as long. The destination needs long rows that start at multiples of 16 bytes:
// non-temporal stores must be aligned, and the first of them must start with a whole pixel, which
// has up to 16 bytes.
template <typename T, typename... Sources>
bool bypassesCache(int64_t elements, int64_t height, const Image<T>& dst,
                   const Sources&... sources) {
  // Rejects small calls without calling a function.
  constexpr int64_t least = (int64_t{1} << 20) / static_cast<int64_t>(sizeof(T));
  return elements * height >= least &&
         bypassesCache(byteRowsOf(dst, elements), {byteRowsOf(sources, elements)...}, height);
}

}  // namespace nuqi
