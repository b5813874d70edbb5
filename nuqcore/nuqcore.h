/* The core library that nuqi depends on: memory, cache sizes and processor features. Programs that
 * call these functions must also link with nuqi::nuqcore or -lnuqcore. */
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

/* Allocates at least this many bytes, aligned to 64. Returns null if that fails. */
NUQCORE_API void* nuqMalloc(int32_t bytes);
NUQCORE_API void* nuqMalloc_L(int64_t bytes);
/* Releases such a block. Null is allowed. */
NUQCORE_API void nuqFree(void* block);

/* Writes the size of the largest cache in bytes. Returns 0, or another value if it is unknown. */
NUQCORE_API int32_t nuqGetMaxCacheSizeB(int32_t* bytes);
/* Writes the size of a cache line in bytes. Never fails. */
NUQCORE_API int32_t nuq_get_cache_line_size(int32_t* bytes);
/* Returns 0 if the processor lacks any feature in the mask, else another value. Unknown bits count
 * as features that it lacks. */
NUQCORE_API int32_t ownGetFeature(uint64_t mask);

#ifdef __cplusplus
}
#endif

#endif
