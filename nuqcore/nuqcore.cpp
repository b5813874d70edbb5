#include "nuqcore.h"

#include <stdlib.h>
#include <unistd.h>

void* nuqMalloc_L(int64_t bytes) {
  if (bytes <= 0) return nullptr;
  void* block = nullptr;
  return posix_memalign(&block, 64, static_cast<size_t>(bytes)) == 0 ? block : nullptr;
}

void* nuqMalloc(int32_t bytes) { return nuqMalloc_L(bytes); }

void nuqFree(void* block) { free(block); }

int32_t nuqGetMaxCacheSizeB(int32_t* bytes) {
  *bytes = 0;
  return 1;
}

int32_t nuq_get_cache_line_size(int32_t* bytes) {
  *bytes = 64;
  return 0;
}

int32_t ownGetFeature(uint64_t) { return 0; }
