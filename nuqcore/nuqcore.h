/* The core library beside this one: memory, cache sizes and processor features. Programs that call
 * it link with nuqi::nuqcore or -lnuqcore, too. */
#ifndef NUQCORE_H
#define NUQCORE_H

#include <stdint.h>

#if defined(__ELF__)
#define NUQCORE_API __attribute__((visibility("default")))
#else
#define NUQCORE_API
#endif

#ifdef __cplusplus
extern "C" {
#endif

/* A block of at least that many bytes, aligned to 64, or null. */
NUQCORE_API void* nuqMalloc(int32_t bytes);
NUQCORE_API void* nuqMalloc_L(int64_t bytes);
/* Releases such a block; null is fine. */
NUQCORE_API void nuqFree(void* block);

/* Writes the size in bytes of the largest cache and returns 0, or returns another value. */
NUQCORE_API int32_t nuqGetMaxCacheSizeB(int32_t* bytes);
/* Always writes the size in bytes of a cache line. */
NUQCORE_API int32_t nuq_get_cache_line_size(int32_t* bytes);
/* Not zero when the processor has every feature of the mask; a bit without a meaning here is a
 * feature that it lacks. */
NUQCORE_API int32_t ownGetFeature(uint64_t mask);

#ifdef __cplusplus
}
#endif

#endif
