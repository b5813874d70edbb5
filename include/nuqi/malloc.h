/* Memory for images, with every row aligned to 64 bytes.
 *
 * Each function returns the address of the first pixel, or null on failure, and writes the distance
 * in bytes between rows to step. The memory isn't initialised. Release it with nuqiFree. Only the
 * forms ending in _L can allocate more than 2 GB. */
#ifndef NUQI_MALLOC_H
#define NUQI_MALLOC_H

#include <nuqi/types.h>

#ifdef __cplusplus
extern "C" {
#endif

/* Declares one allocator for each combination of element type and channel count, in two families
   that differ in the width of their integers, and a single release function for both. A caller
   passes the size in pixels and gets back two values that belong together: the pointer and,
   through step, the row distance that the image functions need next to it. The step comes from the
   allocator and can't be computed from the width, so keep both for as long as the image is in use.
   Keep the pointer itself unchanged too, since it is what nuqiFree takes at the end. */
NUQI_API uint8_t* nuqiMalloc_8u_C1(int32_t width, int32_t height, int32_t* step);
NUQI_API uint8_t* nuqiMalloc_8u_C2(int32_t width, int32_t height, int32_t* step);
/* Pixels of three bytes rarely fill a row to a multiple of 64, so expect padding. A row of 100
   pixels has 300 bytes, but the next aligned row can start no earlier than byte 320. Pixel (x, y)
   begins at byte y * step + 3 * x, and code that walks the image as one block of 300 * height
   bytes would read padding as pixels. */
NUQI_API uint8_t* nuqiMalloc_8u_C3(int32_t width, int32_t height, int32_t* step);
NUQI_API uint8_t* nuqiMalloc_8u_C4(int32_t width, int32_t height, int32_t* step);
/* The fourth channel takes up memory here as in C4. As AC4 functions such as
   nuqiLUTPalette_8u_AC4R leave that channel of their destination unchanged, a new image used as
   one keeps undefined values there until something else writes them. */
NUQI_API uint8_t* nuqiMalloc_8u_AC4(int32_t width, int32_t height, int32_t* step);
NUQI_API uint16_t* nuqiMalloc_16u_C1(int32_t width, int32_t height, int32_t* step);
NUQI_API uint16_t* nuqiMalloc_16u_C2(int32_t width, int32_t height, int32_t* step);
/* The step is in bytes although the pointer is to 16-bit elements. Cast to a byte pointer before
   adding y * step, or add y * (step / 2) elements; adding step to the typed pointer moves two rows
   down. */
NUQI_API uint16_t* nuqiMalloc_16u_C3(int32_t width, int32_t height, int32_t* step);
NUQI_API uint16_t* nuqiMalloc_16u_C4(int32_t width, int32_t height, int32_t* step);
NUQI_API uint16_t* nuqiMalloc_16u_AC4(int32_t width, int32_t height, int32_t* step);
NUQI_API int16_t* nuqiMalloc_16s_C1(int32_t width, int32_t height, int32_t* step);
NUQI_API int16_t* nuqiMalloc_16s_C2(int32_t width, int32_t height, int32_t* step);
NUQI_API int16_t* nuqiMalloc_16s_C3(int32_t width, int32_t height, int32_t* step);
NUQI_API int16_t* nuqiMalloc_16s_C4(int32_t width, int32_t height, int32_t* step);
NUQI_API int16_t* nuqiMalloc_16s_AC4(int32_t width, int32_t height, int32_t* step);
NUQI_API int32_t* nuqiMalloc_32s_C1(int32_t width, int32_t height, int32_t* step);
NUQI_API int32_t* nuqiMalloc_32s_C2(int32_t width, int32_t height, int32_t* step);
NUQI_API int32_t* nuqiMalloc_32s_C3(int32_t width, int32_t height, int32_t* step);
NUQI_API int32_t* nuqiMalloc_32s_C4(int32_t width, int32_t height, int32_t* step);
NUQI_API int32_t* nuqiMalloc_32s_AC4(int32_t width, int32_t height, int32_t* step);
NUQI_API float* nuqiMalloc_32f_C1(int32_t width, int32_t height, int32_t* step);
NUQI_API float* nuqiMalloc_32f_C2(int32_t width, int32_t height, int32_t* step);
NUQI_API float* nuqiMalloc_32f_C3(int32_t width, int32_t height, int32_t* step);
/* At 16 bytes per pixel the limit of this family is reached early: 20000 x 10000 pixels need 3.2
   GB, so that size has to go to nuqiMalloc_32f_C4_L. */
NUQI_API float* nuqiMalloc_32f_C4(int32_t width, int32_t height, int32_t* step);
NUQI_API float* nuqiMalloc_32f_AC4(int32_t width, int32_t height, int32_t* step);
/* A complex element is a pair of floats, 8 bytes in total, and the width counts pairs. A row of 10
   pixels holds 80 bytes, so its step is at least 128. */
NUQI_API NuqComplex32f* nuqiMalloc_32fc_C1(int32_t width, int32_t height, int32_t* step);
NUQI_API NuqComplex32f* nuqiMalloc_32fc_C2(int32_t width, int32_t height, int32_t* step);
NUQI_API NuqComplex32f* nuqiMalloc_32fc_C3(int32_t width, int32_t height, int32_t* step);
NUQI_API NuqComplex32f* nuqiMalloc_32fc_C4(int32_t width, int32_t height, int32_t* step);
NUQI_API NuqComplex32f* nuqiMalloc_32fc_AC4(int32_t width, int32_t height, int32_t* step);
NUQI_API NuqComplex32s* nuqiMalloc_32sc_C1(int32_t width, int32_t height, int32_t* step);
NUQI_API NuqComplex32s* nuqiMalloc_32sc_C2(int32_t width, int32_t height, int32_t* step);
NUQI_API NuqComplex32s* nuqiMalloc_32sc_C3(int32_t width, int32_t height, int32_t* step);
NUQI_API NuqComplex32s* nuqiMalloc_32sc_C4(int32_t width, int32_t height, int32_t* step);
NUQI_API NuqComplex32s* nuqiMalloc_32sc_AC4(int32_t width, int32_t height, int32_t* step);

/* Here step points to an int64_t, so a variable declared for the shorter forms can't be reused.
   For example, 50000 x 50000 pixels need at least 50048 bytes per row and about 2.5 GB in total.
   The step still fits in 32 bits then, which matters because the image functions take it as
   int32_t: check the range before narrowing it. */
NUQI_API uint8_t* nuqiMalloc_8u_C1_L(int64_t width, int64_t height, int64_t* step);
NUQI_API uint8_t* nuqiMalloc_8u_C2_L(int64_t width, int64_t height, int64_t* step);
NUQI_API uint8_t* nuqiMalloc_8u_C3_L(int64_t width, int64_t height, int64_t* step);
NUQI_API uint8_t* nuqiMalloc_8u_C4_L(int64_t width, int64_t height, int64_t* step);
NUQI_API uint8_t* nuqiMalloc_8u_AC4_L(int64_t width, int64_t height, int64_t* step);
NUQI_API uint16_t* nuqiMalloc_16u_C1_L(int64_t width, int64_t height, int64_t* step);
NUQI_API uint16_t* nuqiMalloc_16u_C2_L(int64_t width, int64_t height, int64_t* step);
NUQI_API uint16_t* nuqiMalloc_16u_C3_L(int64_t width, int64_t height, int64_t* step);
NUQI_API uint16_t* nuqiMalloc_16u_C4_L(int64_t width, int64_t height, int64_t* step);
NUQI_API uint16_t* nuqiMalloc_16u_AC4_L(int64_t width, int64_t height, int64_t* step);
NUQI_API int16_t* nuqiMalloc_16s_C1_L(int64_t width, int64_t height, int64_t* step);
NUQI_API int16_t* nuqiMalloc_16s_C2_L(int64_t width, int64_t height, int64_t* step);
NUQI_API int16_t* nuqiMalloc_16s_C3_L(int64_t width, int64_t height, int64_t* step);
NUQI_API int16_t* nuqiMalloc_16s_C4_L(int64_t width, int64_t height, int64_t* step);
NUQI_API int16_t* nuqiMalloc_16s_AC4_L(int64_t width, int64_t height, int64_t* step);
NUQI_API int32_t* nuqiMalloc_32s_C1_L(int64_t width, int64_t height, int64_t* step);
NUQI_API int32_t* nuqiMalloc_32s_C2_L(int64_t width, int64_t height, int64_t* step);
NUQI_API int32_t* nuqiMalloc_32s_C3_L(int64_t width, int64_t height, int64_t* step);
NUQI_API int32_t* nuqiMalloc_32s_C4_L(int64_t width, int64_t height, int64_t* step);
NUQI_API int32_t* nuqiMalloc_32s_AC4_L(int64_t width, int64_t height, int64_t* step);
NUQI_API float* nuqiMalloc_32f_C1_L(int64_t width, int64_t height, int64_t* step);
NUQI_API float* nuqiMalloc_32f_C2_L(int64_t width, int64_t height, int64_t* step);
NUQI_API float* nuqiMalloc_32f_C3_L(int64_t width, int64_t height, int64_t* step);
NUQI_API float* nuqiMalloc_32f_C4_L(int64_t width, int64_t height, int64_t* step);
NUQI_API float* nuqiMalloc_32f_AC4_L(int64_t width, int64_t height, int64_t* step);
NUQI_API NuqComplex32f* nuqiMalloc_32fc_C1_L(int64_t width, int64_t height, int64_t* step);
NUQI_API NuqComplex32f* nuqiMalloc_32fc_C2_L(int64_t width, int64_t height, int64_t* step);
NUQI_API NuqComplex32f* nuqiMalloc_32fc_C3_L(int64_t width, int64_t height, int64_t* step);
NUQI_API NuqComplex32f* nuqiMalloc_32fc_C4_L(int64_t width, int64_t height, int64_t* step);
NUQI_API NuqComplex32f* nuqiMalloc_32fc_AC4_L(int64_t width, int64_t height, int64_t* step);
NUQI_API NuqComplex32s* nuqiMalloc_32sc_C1_L(int64_t width, int64_t height, int64_t* step);
NUQI_API NuqComplex32s* nuqiMalloc_32sc_C2_L(int64_t width, int64_t height, int64_t* step);
NUQI_API NuqComplex32s* nuqiMalloc_32sc_C3_L(int64_t width, int64_t height, int64_t* step);
NUQI_API NuqComplex32s* nuqiMalloc_32sc_C4_L(int64_t width, int64_t height, int64_t* step);
NUQI_API NuqComplex32s* nuqiMalloc_32sc_AC4_L(int64_t width, int64_t height, int64_t* step);

/* Takes the pointers of both families, and void* accepts each pixel type without a cast. Pass the
   address that the allocator returned, not one advanced to a region of interest or a later row. */
NUQI_API void nuqiFree(void* pixels);

#ifdef __cplusplus
}
#endif

#endif
