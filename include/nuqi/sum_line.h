/* Sums along rows or columns: each result is the sum of maskSize neighbouring pixels of its row
 * (nuqiSumWindowRow) or column (nuqiSumWindowColumn), channel by channel.
 *
 * anchor is the position of the result's pixel among these. All pixels that are summed must exist
 * in memory, also outside the region. Steps may be negative. Source and destination must not
 * overlap.
 *
 * Column sums are updated from row to row: once one exceeds 2^24, its rounding errors remain in the
 * results below. Row sums of 8u and 16s images leave theirs in the results to the right. To sum
 * whole columns of floats, use nuqiDotProdCol_32f_L2 with weights of 1. */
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
