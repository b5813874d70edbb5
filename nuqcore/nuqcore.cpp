#include "nuqcore.h"

#include <cpuid.h>
#include <mm_malloc.h>

namespace {

// Processors of all vendors list their caches in a CPUID leaf with the same layout, but not with
// the same number.
int32_t sizeOfLargestCache(unsigned leaf) {
  int64_t largest = 0;
  for (unsigned index = 0; index < 16; ++index) {
    unsigned a = 0, b = 0, c = 0, d = 0;
    if (!__get_cpuid_count(leaf, index, &a, &b, &c, &d) || (a & 31) == 0) break;
    const int64_t lineBytes = (b & 0xFFF) + 1, partitions = ((b >> 12) & 0x3FF) + 1;
    const int64_t ways = (b >> 22) + 1, sets = int64_t{c} + 1;
    const int64_t bytes = lineBytes * partitions * ways * sets;
    if (bytes > largest) largest = bytes;
  }
  return largest > INT32_MAX ? INT32_MAX : static_cast<int32_t>(largest);
}

// Some virtual machines hide these leaves, but not an older one, which processors of all vendors
// have. It reports the L3 cache of a whole package, of which a core uses only a part.
constexpr int64_t largestPart = int64_t{32} << 20;

int32_t sizeFromOlderLeaf() {
  unsigned a = 0, b = 0, secondLevel = 0, thirdLevel = 0;
  if (!__get_cpuid(0x80000006, &a, &b, &secondLevel, &thirdLevel)) return 0;
  const int64_t second = int64_t{secondLevel >> 16} << 10, third = int64_t{thirdLevel >> 18} << 19;
  const int64_t largest = second > third ? second : third;
  return static_cast<int32_t>(largest > largestPart ? largestPart : largest);
}

int32_t sizeOfLargestCache() {
  const int32_t common = sizeOfLargestCache(4), other = sizeOfLargestCache(0x8000001D);
  const int32_t size = common > other ? common : other;
  return size > 0 ? size : sizeFromOlderLeaf();
}

// 0 if the processor lists no caches. CPUID is slow on virtual machines, so this is determined only
// once, when the library is loaded. If the first call did it instead, helgrind would report the
// store as a race between callers.
const int32_t largestCache = sizeOfLargestCache();

// The only feature bits that are known here. They stand for streaming stores, which every processor
// with AVX2 has.
constexpr uint64_t streamingFeatures = 0x10008000;

}  // namespace

void* nuqMalloc_L(int64_t bytes) {
  if (bytes <= 0) return nullptr;
  return _mm_malloc(static_cast<size_t>(bytes), 64);
}

void* nuqMalloc(int32_t bytes) {
  return nuqMalloc_L(bytes);
}

void nuqFree(void* block) {
  _mm_free(block);
}

int32_t nuqGetMaxCacheSizeB(int32_t* bytes) {
  *bytes = largestCache;
  return largestCache > 0 ? 0 : -1;
}

int32_t nuq_get_cache_line_size(int32_t* bytes) {
  *bytes = 64;
  return 0;
}

int32_t ownGetFeature(uint64_t mask) {
  return (mask & ~streamingFeatures) == 0;
}
