/* Resizing with a Lanczos filter of 2 or 3 lobes, from the 4 x 4 or 6 x 6 source pixels around the
 * centre of each result. <nuqi/resize.h> explains specs and tiles.
 *
 * borderType is nuqBorderReplicate, also for inner tiles. Add nuqBorderInMemory bits only where
 * pixels exist beyond the edges of the whole source. borderValue isn't used. The source must have
 * at least 4 x 4 pixels for 2 lobes, and 6 x 6 for 3. Weights are exact to about four digits, so
 * that 16u results can be off by 8. */
#ifndef NUQI_RESIZE_LANCZOS_H
#define NUQI_RESIZE_LANCZOS_H

#include <nuqi/types.h>

#ifdef __cplusplus
extern "C" {
#endif

/* Sets up the spec for the resize calls below. Those calls get neither the source size nor
   numLobes, so both must come from here, and another pair of sizes or another number of lobes
   needs another Init. srcSize and dstSize have the same type, as do spec and initBuffer, so
   swapped arguments still compile. */
NUQI_API NuqStatus nuqiResizeLanczosInit_8u(
    NuqSize srcSize, NuqSize dstSize, uint32_t numLobes, void* spec, void* initBuffer);
/* Being off by 8 in 65535 is an error of about one part in 8000. The same share of the 8u range is
   only 0.03, which matters just where a result lies almost halfway between two integers. */
NUQI_API NuqStatus nuqiResizeLanczosInit_16u(
    NuqSize srcSize, NuqSize dstSize, uint32_t numLobes, void* spec, void* initBuffer);
NUQI_API NuqStatus nuqiResizeLanczosInit_16s(
    NuqSize srcSize, NuqSize dstSize, uint32_t numLobes, void* spec, void* initBuffer);
/* For floats, the error grows with the pixels: roughly 0.0001 where they are near 1, but about 1
   where they are near 10000. */
NUQI_API NuqStatus nuqiResizeLanczosInit_32f(
    NuqSize srcSize, NuqSize dstSize, uint32_t numLobes, void* spec, void* initBuffer);
/* dataType stands in for the pixel type that the names above fix. As spec is a void pointer, the
   compiler can't check that the type agrees with that of the later resize call. */
NUQI_API NuqStatus nuqiResizeLanczosInit_L(
    const NuqSizeL* srcSize, const NuqSizeL* dstSize, NuqDataType dataType, uint32_t numLobes,
    void* spec, void* initBuffer);

/* In source pixels, counted from the centre of pixel 0, result x lies at (x + 0.5) * source width
   / whole destination width - 0.5. From 48 columns to 6, x = 0 gives 3.5: 3 lobes read columns 1
   to 6, and 2 lobes columns 2 to 5. No result reads columns 0 and 7, so strong shrinking loses
   detail. */
NUQI_API NuqStatus nuqiResizeLanczos_8u_C1R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, NuqBorderType borderType, const uint8_t* borderValue, const void* spec,
    void* buffer);
/* When the width doubles, x = 0 lies at -0.25, so that 3 lobes reach columns -3 to 2, and 2 lobes
   columns -2 to 1. Replication takes column 0 for the negative ones. With an in-memory bit for
   that side they are really read, so up to 3 or 2 columns must be readable there. */
NUQI_API NuqStatus nuqiResizeLanczos_8u_C3R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, NuqBorderType borderType, const uint8_t* borderValue, const void* spec,
    void* buffer);
NUQI_API NuqStatus nuqiResizeLanczos_8u_C4R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, NuqBorderType borderType, const uint8_t* borderValue, const void* spec,
    void* buffer);
NUQI_API NuqStatus nuqiResizeLanczos_8u_C1R_L(
    const uint8_t* src, int64_t srcStep, uint8_t* dst, int64_t dstStep, const NuqPointL* dstOffset,
    const NuqSizeL* dstSize, NuqBorderType borderType, const uint8_t* borderValue, const void* spec,
    void* buffer);
/* Tiles share source pixels. From 6 columns to 12 with 3 lobes, results 5 and 6 lie at 2.25 and
   2.75, and both read columns 0 to 5. The source must therefore stay unchanged until the tiles on
   both sides of a seam are done. */
NUQI_API NuqStatus nuqiResizeLanczos_8u_C3R_L(
    const uint8_t* src, int64_t srcStep, uint8_t* dst, int64_t dstStep, const NuqPointL* dstOffset,
    const NuqSizeL* dstSize, NuqBorderType borderType, const uint8_t* borderValue, const void* spec,
    void* buffer);
NUQI_API NuqStatus nuqiResizeLanczos_8u_C4R_L(
    const uint8_t* src, int64_t srcStep, uint8_t* dst, int64_t dstStep, const NuqPointL* dstOffset,
    const NuqSizeL* dstSize, NuqBorderType borderType, const uint8_t* borderValue, const void* spec,
    void* buffer);
/* The outer weights are negative and the inner ones add up to more than 1. Halfway between the
   middle two of the pixels 0, 65535, 65535, 0, 2 lobes give more than 1.1 times 65535, beyond what
   16u can hold. */
NUQI_API NuqStatus nuqiResizeLanczos_16u_C1R(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, NuqBorderType borderType, const uint16_t* borderValue, const void* spec,
    void* buffer);
NUQI_API NuqStatus nuqiResizeLanczos_16u_C3R(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, NuqBorderType borderType, const uint16_t* borderValue, const void* spec,
    void* buffer);
NUQI_API NuqStatus nuqiResizeLanczos_16u_C4R(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, NuqBorderType borderType, const uint16_t* borderValue, const void* spec,
    void* buffer);
NUQI_API NuqStatus nuqiResizeLanczos_16u_C1R_L(
    const uint16_t* src, int64_t srcStep, uint16_t* dst, int64_t dstStep,
    const NuqPointL* dstOffset, const NuqSizeL* dstSize, NuqBorderType borderType,
    const uint16_t* borderValue, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiResizeLanczos_16u_C3R_L(
    const uint16_t* src, int64_t srcStep, uint16_t* dst, int64_t dstStep,
    const NuqPointL* dstOffset, const NuqSizeL* dstSize, NuqBorderType borderType,
    const uint16_t* borderValue, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiResizeLanczos_16u_C4R_L(
    const uint16_t* src, int64_t srcStep, uint16_t* dst, int64_t dstStep,
    const NuqPointL* dstOffset, const NuqSizeL* dstSize, NuqBorderType borderType,
    const uint16_t* borderValue, const void* spec, void* buffer);
/* Negative weights can also turn positive pixels into a negative sum: 100, 0, 0, 100 gives about
   -12.5 halfway with 2 lobes. 16s can hold this, while 8u and 16u can't. */
NUQI_API NuqStatus nuqiResizeLanczos_16s_C1R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, NuqBorderType borderType, const int16_t* borderValue, const void* spec,
    void* buffer);
NUQI_API NuqStatus nuqiResizeLanczos_16s_C3R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, NuqBorderType borderType, const int16_t* borderValue, const void* spec,
    void* buffer);
NUQI_API NuqStatus nuqiResizeLanczos_16s_C4R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, NuqBorderType borderType, const int16_t* borderValue, const void* spec,
    void* buffer);
NUQI_API NuqStatus nuqiResizeLanczos_16s_C1R_L(
    const int16_t* src, int64_t srcStep, int16_t* dst, int64_t dstStep, const NuqPointL* dstOffset,
    const NuqSizeL* dstSize, NuqBorderType borderType, const int16_t* borderValue, const void* spec,
    void* buffer);
NUQI_API NuqStatus nuqiResizeLanczos_16s_C3R_L(
    const int16_t* src, int64_t srcStep, int16_t* dst, int64_t dstStep, const NuqPointL* dstOffset,
    const NuqSizeL* dstSize, NuqBorderType borderType, const int16_t* borderValue, const void* spec,
    void* buffer);
NUQI_API NuqStatus nuqiResizeLanczos_16s_C4R_L(
    const int16_t* src, int64_t srcStep, int16_t* dst, int64_t dstStep, const NuqPointL* dstOffset,
    const NuqSizeL* dstSize, NuqBorderType borderType, const int16_t* borderValue, const void* spec,
    void* buffer);
/* Floats have room for overshoot, so an image with values from 0 to 1 can give results slightly
   below 0 or above 1. A NaN pixel spoils the results whose 4 x 4 or 6 x 6 pixels include it. */
NUQI_API NuqStatus nuqiResizeLanczos_32f_C1R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, NuqBorderType borderType, const float* borderValue, const void* spec,
    void* buffer);
NUQI_API NuqStatus nuqiResizeLanczos_32f_C3R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, NuqBorderType borderType, const float* borderValue, const void* spec,
    void* buffer);
NUQI_API NuqStatus nuqiResizeLanczos_32f_C4R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, NuqBorderType borderType, const float* borderValue, const void* spec,
    void* buffer);
NUQI_API NuqStatus nuqiResizeLanczos_32f_C1R_L(
    const float* src, int64_t srcStep, float* dst, int64_t dstStep, const NuqPointL* dstOffset,
    const NuqSizeL* dstSize, NuqBorderType borderType, const float* borderValue, const void* spec,
    void* buffer);
NUQI_API NuqStatus nuqiResizeLanczos_32f_C3R_L(
    const float* src, int64_t srcStep, float* dst, int64_t dstStep, const NuqPointL* dstOffset,
    const NuqSizeL* dstSize, NuqBorderType borderType, const float* borderValue, const void* spec,
    void* buffer);
NUQI_API NuqStatus nuqiResizeLanczos_32f_C4R_L(
    const float* src, int64_t srcStep, float* dst, int64_t dstStep, const NuqPointL* dstOffset,
    const NuqSizeL* dstSize, NuqBorderType borderType, const float* borderValue, const void* spec,
    void* buffer);

#ifdef __cplusplus
}
#endif

#endif
