/* The smaller or the larger of every two elements at the same place in two images. AC4 leaves the
 * fourth channel as it is.
 *
 * Floats that are equal, or of which one is a NaN: in place, the image keeps its own. Otherwise the
 * result is the element of src2, but of src1 in the last elements of a row that fill no whole 32
 * bytes (in images without gaps: the last elements of the image). */
#ifndef NUQI_MIN_MAX_EVERY_H
#define NUQI_MIN_MAX_EVERY_H

#include <nuqi/types.h>

#ifdef __cplusplus
extern "C" {
#endif

NUQI_API NuqStatus nuqiMinEvery_8u_C1IR(
    const uint8_t* src, int32_t srcStep, uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiMinEvery_8u_C3IR(
    const uint8_t* src, int32_t srcStep, uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiMinEvery_8u_C4IR(
    const uint8_t* src, int32_t srcStep, uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiMinEvery_8u_AC4IR(
    const uint8_t* src, int32_t srcStep, uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiMinEvery_8u_C1R(
    const uint8_t* src1, int32_t src1Step, const uint8_t* src2, int32_t src2Step, uint8_t* dst,
    int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiMinEvery_16u_C1IR(
    const uint16_t* src, int32_t srcStep, uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiMinEvery_16u_C3IR(
    const uint16_t* src, int32_t srcStep, uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiMinEvery_16u_C4IR(
    const uint16_t* src, int32_t srcStep, uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiMinEvery_16u_AC4IR(
    const uint16_t* src, int32_t srcStep, uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiMinEvery_16u_C1R(
    const uint16_t* src1, int32_t src1Step, const uint16_t* src2, int32_t src2Step, uint16_t* dst,
    int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiMinEvery_16s_C1IR(
    const int16_t* src, int32_t srcStep, int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiMinEvery_16s_C3IR(
    const int16_t* src, int32_t srcStep, int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiMinEvery_16s_C4IR(
    const int16_t* src, int32_t srcStep, int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiMinEvery_16s_AC4IR(
    const int16_t* src, int32_t srcStep, int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiMinEvery_32f_C1IR(
    const float* src, int32_t srcStep, float* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiMinEvery_32f_C3IR(
    const float* src, int32_t srcStep, float* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiMinEvery_32f_C4IR(
    const float* src, int32_t srcStep, float* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiMinEvery_32f_AC4IR(
    const float* src, int32_t srcStep, float* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiMinEvery_32f_C1R(
    const float* src1, int32_t src1Step, const float* src2, int32_t src2Step, float* dst,
    int32_t dstStep, NuqSize roiSize);

NUQI_API NuqStatus nuqiMaxEvery_8u_C1IR(
    const uint8_t* src, int32_t srcStep, uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiMaxEvery_8u_C3IR(
    const uint8_t* src, int32_t srcStep, uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiMaxEvery_8u_C4IR(
    const uint8_t* src, int32_t srcStep, uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiMaxEvery_8u_AC4IR(
    const uint8_t* src, int32_t srcStep, uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiMaxEvery_8u_C1R(
    const uint8_t* src1, int32_t src1Step, const uint8_t* src2, int32_t src2Step, uint8_t* dst,
    int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiMaxEvery_16u_C1IR(
    const uint16_t* src, int32_t srcStep, uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiMaxEvery_16u_C3IR(
    const uint16_t* src, int32_t srcStep, uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiMaxEvery_16u_C4IR(
    const uint16_t* src, int32_t srcStep, uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiMaxEvery_16u_AC4IR(
    const uint16_t* src, int32_t srcStep, uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiMaxEvery_16u_C1R(
    const uint16_t* src1, int32_t src1Step, const uint16_t* src2, int32_t src2Step, uint16_t* dst,
    int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiMaxEvery_16s_C1IR(
    const int16_t* src, int32_t srcStep, int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiMaxEvery_16s_C3IR(
    const int16_t* src, int32_t srcStep, int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiMaxEvery_16s_C4IR(
    const int16_t* src, int32_t srcStep, int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiMaxEvery_16s_AC4IR(
    const int16_t* src, int32_t srcStep, int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiMaxEvery_32f_C1IR(
    const float* src, int32_t srcStep, float* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiMaxEvery_32f_C3IR(
    const float* src, int32_t srcStep, float* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiMaxEvery_32f_C4IR(
    const float* src, int32_t srcStep, float* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiMaxEvery_32f_AC4IR(
    const float* src, int32_t srcStep, float* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiMaxEvery_32f_C1R(
    const float* src1, int32_t src1Step, const float* src2, int32_t src2Step, float* dst,
    int32_t dstStep, NuqSize roiSize);

#ifdef __cplusplus
}
#endif

#endif
