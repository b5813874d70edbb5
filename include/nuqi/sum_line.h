/* The sum of some neighbouring pixels of a row, or of a column, for each pixel, channel by channel.
 *
 * A window is maskSize pixels long, and the anchor is the place of the result's pixel in it. All
 * pixels in the windows must exist, also beyond the region. Steps may be negative. The destination
 * must not overlap the source. Sums of columns above 2^24 leave their rounding in those below. To
 * sum whole columns of floats, take nuqiDotProdCol_32f_L2 with weights of 1. */
#ifndef NUQI_SUM_LINE_H
#define NUQI_SUM_LINE_H

#include <nuqi/types.h>

#ifdef __cplusplus
extern "C" {
#endif

NUQI_API NuqStatus nuqiSumWindowRow_8u32f_C1R(
    const uint8_t* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize dstRoiSize,
    int32_t maskSize, int32_t anchor);
NUQI_API NuqStatus nuqiSumWindowRow_8u32f_C3R(
    const uint8_t* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize dstRoiSize,
    int32_t maskSize, int32_t anchor);
NUQI_API NuqStatus nuqiSumWindowRow_8u32f_C4R(
    const uint8_t* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize dstRoiSize,
    int32_t maskSize, int32_t anchor);
NUQI_API NuqStatus nuqiSumWindowRow_16u32f_C1R(
    const uint16_t* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize dstRoiSize,
    int32_t maskSize, int32_t anchor);
NUQI_API NuqStatus nuqiSumWindowRow_16u32f_C3R(
    const uint16_t* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize dstRoiSize,
    int32_t maskSize, int32_t anchor);
NUQI_API NuqStatus nuqiSumWindowRow_16u32f_C4R(
    const uint16_t* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize dstRoiSize,
    int32_t maskSize, int32_t anchor);
NUQI_API NuqStatus nuqiSumWindowRow_16s32f_C1R(
    const int16_t* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize dstRoiSize,
    int32_t maskSize, int32_t anchor);
NUQI_API NuqStatus nuqiSumWindowRow_16s32f_C3R(
    const int16_t* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize dstRoiSize,
    int32_t maskSize, int32_t anchor);
NUQI_API NuqStatus nuqiSumWindowRow_16s32f_C4R(
    const int16_t* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize dstRoiSize,
    int32_t maskSize, int32_t anchor);

NUQI_API NuqStatus nuqiSumWindowColumn_8u32f_C1R(
    const uint8_t* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize dstRoiSize,
    int32_t maskSize, int32_t anchor);
NUQI_API NuqStatus nuqiSumWindowColumn_8u32f_C3R(
    const uint8_t* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize dstRoiSize,
    int32_t maskSize, int32_t anchor);
NUQI_API NuqStatus nuqiSumWindowColumn_8u32f_C4R(
    const uint8_t* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize dstRoiSize,
    int32_t maskSize, int32_t anchor);
NUQI_API NuqStatus nuqiSumWindowColumn_16u32f_C1R(
    const uint16_t* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize dstRoiSize,
    int32_t maskSize, int32_t anchor);
NUQI_API NuqStatus nuqiSumWindowColumn_16u32f_C3R(
    const uint16_t* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize dstRoiSize,
    int32_t maskSize, int32_t anchor);
NUQI_API NuqStatus nuqiSumWindowColumn_16u32f_C4R(
    const uint16_t* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize dstRoiSize,
    int32_t maskSize, int32_t anchor);
NUQI_API NuqStatus nuqiSumWindowColumn_16s32f_C1R(
    const int16_t* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize dstRoiSize,
    int32_t maskSize, int32_t anchor);
NUQI_API NuqStatus nuqiSumWindowColumn_16s32f_C3R(
    const int16_t* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize dstRoiSize,
    int32_t maskSize, int32_t anchor);
NUQI_API NuqStatus nuqiSumWindowColumn_16s32f_C4R(
    const int16_t* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize dstRoiSize,
    int32_t maskSize, int32_t anchor);

#ifdef __cplusplus
}
#endif

#endif
