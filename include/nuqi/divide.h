/* Division of images, and of an image by constants.
 *
 *   nuqiDiv, nuqiDiv_Round: dst = src2 / src1     in place: srcDst = srcDst / src
 *   nuqiDivC:               dst = src / value     with one value per channel, three for AC4
 *
 * The integer forms multiply the quotient by 2 to the power of minus scaleFactor, round it and
 * saturate it; any scale factor is valid. Halves go to the even neighbour, in nuqiDiv_Round where
 * roundMode says; nuqiDivC with 16 bits and nuqiDiv_16u_AC4 may round a half, or what is very close
 * to it, either way. nuqiDivC multiplies floats by 1 / value, which can change the last bit. AC4
 * leaves the fourth channel as it is.
 *
 * Where a divisor is 0, the result is the end of the range on the dividend's side, an infinity for
 * 32f, and 0 or a NaN for 0 / 0. The whole region is done, and the call returns
 * nuqWarnDivideByZero. Only nuqiDiv_16u_AC4 gives nothing but 0, without a warning, from a scale
 * factor of 17 on. In nuqiDivC, a value of 0 is an error. */
#ifndef NUQI_DIVIDE_H
#define NUQI_DIVIDE_H

#include <nuqi/types.h>

#ifdef __cplusplus
extern "C" {
#endif

NUQI_API NuqStatus nuqiDiv_8u_C1RSfs(
    const uint8_t* src1, int32_t src1Step, const uint8_t* src2, int32_t src2Step, uint8_t* dst,
    int32_t dstStep, NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDiv_8u_C1RSfs_L(
    const uint8_t* src1, int64_t src1Step, const uint8_t* src2, int64_t src2Step, uint8_t* dst,
    int64_t dstStep, const NuqSizeL* roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDiv_8u_C1IRSfs(
    const uint8_t* src, int32_t srcStep, uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus nuqiDiv_8u_C1IRSfs_L(
    const uint8_t* src, int64_t srcStep, uint8_t* srcDst, int64_t srcDstStep,
    const NuqSizeL* roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDiv_8u_C3RSfs(
    const uint8_t* src1, int32_t src1Step, const uint8_t* src2, int32_t src2Step, uint8_t* dst,
    int32_t dstStep, NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDiv_8u_C3RSfs_L(
    const uint8_t* src1, int64_t src1Step, const uint8_t* src2, int64_t src2Step, uint8_t* dst,
    int64_t dstStep, const NuqSizeL* roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDiv_8u_C3IRSfs(
    const uint8_t* src, int32_t srcStep, uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus nuqiDiv_8u_C3IRSfs_L(
    const uint8_t* src, int64_t srcStep, uint8_t* srcDst, int64_t srcDstStep,
    const NuqSizeL* roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDiv_8u_C4RSfs(
    const uint8_t* src1, int32_t src1Step, const uint8_t* src2, int32_t src2Step, uint8_t* dst,
    int32_t dstStep, NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDiv_8u_C4RSfs_L(
    const uint8_t* src1, int64_t src1Step, const uint8_t* src2, int64_t src2Step, uint8_t* dst,
    int64_t dstStep, const NuqSizeL* roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDiv_8u_C4IRSfs(
    const uint8_t* src, int32_t srcStep, uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus nuqiDiv_8u_C4IRSfs_L(
    const uint8_t* src, int64_t srcStep, uint8_t* srcDst, int64_t srcDstStep,
    const NuqSizeL* roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDiv_8u_AC4RSfs(
    const uint8_t* src1, int32_t src1Step, const uint8_t* src2, int32_t src2Step, uint8_t* dst,
    int32_t dstStep, NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDiv_8u_AC4RSfs_L(
    const uint8_t* src1, int64_t src1Step, const uint8_t* src2, int64_t src2Step, uint8_t* dst,
    int64_t dstStep, const NuqSizeL* roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDiv_8u_AC4IRSfs(
    const uint8_t* src, int32_t srcStep, uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus nuqiDiv_8u_AC4IRSfs_L(
    const uint8_t* src, int64_t srcStep, uint8_t* srcDst, int64_t srcDstStep,
    const NuqSizeL* roiSize, int32_t scaleFactor);

NUQI_API NuqStatus nuqiDiv_16u_C1RSfs(
    const uint16_t* src1, int32_t src1Step, const uint16_t* src2, int32_t src2Step, uint16_t* dst,
    int32_t dstStep, NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDiv_16u_C1RSfs_L(
    const uint16_t* src1, int64_t src1Step, const uint16_t* src2, int64_t src2Step, uint16_t* dst,
    int64_t dstStep, const NuqSizeL* roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDiv_16u_C1IRSfs(
    const uint16_t* src, int32_t srcStep, uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus nuqiDiv_16u_C1IRSfs_L(
    const uint16_t* src, int64_t srcStep, uint16_t* srcDst, int64_t srcDstStep,
    const NuqSizeL* roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDiv_16u_C3RSfs(
    const uint16_t* src1, int32_t src1Step, const uint16_t* src2, int32_t src2Step, uint16_t* dst,
    int32_t dstStep, NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDiv_16u_C3RSfs_L(
    const uint16_t* src1, int64_t src1Step, const uint16_t* src2, int64_t src2Step, uint16_t* dst,
    int64_t dstStep, const NuqSizeL* roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDiv_16u_C3IRSfs(
    const uint16_t* src, int32_t srcStep, uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus nuqiDiv_16u_C3IRSfs_L(
    const uint16_t* src, int64_t srcStep, uint16_t* srcDst, int64_t srcDstStep,
    const NuqSizeL* roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDiv_16u_C4RSfs(
    const uint16_t* src1, int32_t src1Step, const uint16_t* src2, int32_t src2Step, uint16_t* dst,
    int32_t dstStep, NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDiv_16u_C4RSfs_L(
    const uint16_t* src1, int64_t src1Step, const uint16_t* src2, int64_t src2Step, uint16_t* dst,
    int64_t dstStep, const NuqSizeL* roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDiv_16u_C4IRSfs(
    const uint16_t* src, int32_t srcStep, uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus nuqiDiv_16u_C4IRSfs_L(
    const uint16_t* src, int64_t srcStep, uint16_t* srcDst, int64_t srcDstStep,
    const NuqSizeL* roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDiv_16u_AC4RSfs(
    const uint16_t* src1, int32_t src1Step, const uint16_t* src2, int32_t src2Step, uint16_t* dst,
    int32_t dstStep, NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDiv_16u_AC4RSfs_L(
    const uint16_t* src1, int64_t src1Step, const uint16_t* src2, int64_t src2Step, uint16_t* dst,
    int64_t dstStep, const NuqSizeL* roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDiv_16u_AC4IRSfs(
    const uint16_t* src, int32_t srcStep, uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus nuqiDiv_16u_AC4IRSfs_L(
    const uint16_t* src, int64_t srcStep, uint16_t* srcDst, int64_t srcDstStep,
    const NuqSizeL* roiSize, int32_t scaleFactor);

NUQI_API NuqStatus nuqiDiv_16s_C1RSfs(
    const int16_t* src1, int32_t src1Step, const int16_t* src2, int32_t src2Step, int16_t* dst,
    int32_t dstStep, NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDiv_16s_C1RSfs_L(
    const int16_t* src1, int64_t src1Step, const int16_t* src2, int64_t src2Step, int16_t* dst,
    int64_t dstStep, const NuqSizeL* roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDiv_16s_C1IRSfs(
    const int16_t* src, int32_t srcStep, int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus nuqiDiv_16s_C1IRSfs_L(
    const int16_t* src, int64_t srcStep, int16_t* srcDst, int64_t srcDstStep,
    const NuqSizeL* roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDiv_16s_C3RSfs(
    const int16_t* src1, int32_t src1Step, const int16_t* src2, int32_t src2Step, int16_t* dst,
    int32_t dstStep, NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDiv_16s_C3RSfs_L(
    const int16_t* src1, int64_t src1Step, const int16_t* src2, int64_t src2Step, int16_t* dst,
    int64_t dstStep, const NuqSizeL* roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDiv_16s_C3IRSfs(
    const int16_t* src, int32_t srcStep, int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus nuqiDiv_16s_C3IRSfs_L(
    const int16_t* src, int64_t srcStep, int16_t* srcDst, int64_t srcDstStep,
    const NuqSizeL* roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDiv_16s_C4RSfs(
    const int16_t* src1, int32_t src1Step, const int16_t* src2, int32_t src2Step, int16_t* dst,
    int32_t dstStep, NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDiv_16s_C4RSfs_L(
    const int16_t* src1, int64_t src1Step, const int16_t* src2, int64_t src2Step, int16_t* dst,
    int64_t dstStep, const NuqSizeL* roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDiv_16s_C4IRSfs(
    const int16_t* src, int32_t srcStep, int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus nuqiDiv_16s_C4IRSfs_L(
    const int16_t* src, int64_t srcStep, int16_t* srcDst, int64_t srcDstStep,
    const NuqSizeL* roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDiv_16s_AC4RSfs(
    const int16_t* src1, int32_t src1Step, const int16_t* src2, int32_t src2Step, int16_t* dst,
    int32_t dstStep, NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDiv_16s_AC4RSfs_L(
    const int16_t* src1, int64_t src1Step, const int16_t* src2, int64_t src2Step, int16_t* dst,
    int64_t dstStep, const NuqSizeL* roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDiv_16s_AC4IRSfs(
    const int16_t* src, int32_t srcStep, int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus nuqiDiv_16s_AC4IRSfs_L(
    const int16_t* src, int64_t srcStep, int16_t* srcDst, int64_t srcDstStep,
    const NuqSizeL* roiSize, int32_t scaleFactor);

NUQI_API NuqStatus nuqiDiv_32f_C1R(
    const float* src1, int32_t src1Step, const float* src2, int32_t src2Step, float* dst,
    int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiDiv_32f_C1R_L(
    const float* src1, int64_t src1Step, const float* src2, int64_t src2Step, float* dst,
    int64_t dstStep, const NuqSizeL* roiSize);
NUQI_API NuqStatus nuqiDiv_32f_C1IR(
    const float* src, int32_t srcStep, float* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiDiv_32f_C1IR_L(
    const float* src, int64_t srcStep, float* srcDst, int64_t srcDstStep, const NuqSizeL* roiSize);
NUQI_API NuqStatus nuqiDiv_32f_C3R(
    const float* src1, int32_t src1Step, const float* src2, int32_t src2Step, float* dst,
    int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiDiv_32f_C3R_L(
    const float* src1, int64_t src1Step, const float* src2, int64_t src2Step, float* dst,
    int64_t dstStep, const NuqSizeL* roiSize);
NUQI_API NuqStatus nuqiDiv_32f_C3IR(
    const float* src, int32_t srcStep, float* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiDiv_32f_C3IR_L(
    const float* src, int64_t srcStep, float* srcDst, int64_t srcDstStep, const NuqSizeL* roiSize);
NUQI_API NuqStatus nuqiDiv_32f_C4R(
    const float* src1, int32_t src1Step, const float* src2, int32_t src2Step, float* dst,
    int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiDiv_32f_C4R_L(
    const float* src1, int64_t src1Step, const float* src2, int64_t src2Step, float* dst,
    int64_t dstStep, const NuqSizeL* roiSize);
NUQI_API NuqStatus nuqiDiv_32f_C4IR(
    const float* src, int32_t srcStep, float* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiDiv_32f_C4IR_L(
    const float* src, int64_t srcStep, float* srcDst, int64_t srcDstStep, const NuqSizeL* roiSize);
NUQI_API NuqStatus nuqiDiv_32f_AC4R(
    const float* src1, int32_t src1Step, const float* src2, int32_t src2Step, float* dst,
    int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiDiv_32f_AC4R_L(
    const float* src1, int64_t src1Step, const float* src2, int64_t src2Step, float* dst,
    int64_t dstStep, const NuqSizeL* roiSize);
NUQI_API NuqStatus nuqiDiv_32f_AC4IR(
    const float* src, int32_t srcStep, float* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiDiv_32f_AC4IR_L(
    const float* src, int64_t srcStep, float* srcDst, int64_t srcDstStep, const NuqSizeL* roiSize);

NUQI_API NuqStatus nuqiDivC_8u_C1RSfs(
    const uint8_t* src, int32_t srcStep, uint8_t value, uint8_t* dst, int32_t dstStep,
    NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDivC_8u_C1RSfs_L(
    const uint8_t* src, int64_t srcStep, uint8_t value, uint8_t* dst, int64_t dstStep,
    const NuqSizeL* roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDivC_8u_C1IRSfs(
    uint8_t value, uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDivC_8u_C1IRSfs_L(
    uint8_t value, uint8_t* srcDst, int64_t srcDstStep, const NuqSizeL* roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus nuqiDivC_8u_C3RSfs(
    const uint8_t* src, int32_t srcStep, const uint8_t* value, uint8_t* dst, int32_t dstStep,
    NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDivC_8u_C3RSfs_L(
    const uint8_t* src, int64_t srcStep, const uint8_t* value, uint8_t* dst, int64_t dstStep,
    const NuqSizeL* roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDivC_8u_C3IRSfs(
    const uint8_t* value, uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus nuqiDivC_8u_C3IRSfs_L(
    const uint8_t* value, uint8_t* srcDst, int64_t srcDstStep, const NuqSizeL* roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus nuqiDivC_8u_C4RSfs(
    const uint8_t* src, int32_t srcStep, const uint8_t* value, uint8_t* dst, int32_t dstStep,
    NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDivC_8u_C4RSfs_L(
    const uint8_t* src, int64_t srcStep, const uint8_t* value, uint8_t* dst, int64_t dstStep,
    const NuqSizeL* roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDivC_8u_C4IRSfs(
    const uint8_t* value, uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus nuqiDivC_8u_C4IRSfs_L(
    const uint8_t* value, uint8_t* srcDst, int64_t srcDstStep, const NuqSizeL* roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus nuqiDivC_8u_AC4RSfs(
    const uint8_t* src, int32_t srcStep, const uint8_t* value, uint8_t* dst, int32_t dstStep,
    NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDivC_8u_AC4RSfs_L(
    const uint8_t* src, int64_t srcStep, const uint8_t* value, uint8_t* dst, int64_t dstStep,
    const NuqSizeL* roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDivC_8u_AC4IRSfs(
    const uint8_t* value, uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus nuqiDivC_8u_AC4IRSfs_L(
    const uint8_t* value, uint8_t* srcDst, int64_t srcDstStep, const NuqSizeL* roiSize,
    int32_t scaleFactor);

NUQI_API NuqStatus nuqiDivC_16u_C1RSfs(
    const uint16_t* src, int32_t srcStep, uint16_t value, uint16_t* dst, int32_t dstStep,
    NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDivC_16u_C1RSfs_L(
    const uint16_t* src, int64_t srcStep, uint16_t value, uint16_t* dst, int64_t dstStep,
    const NuqSizeL* roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDivC_16u_C1IRSfs(
    uint16_t value, uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDivC_16u_C1IRSfs_L(
    uint16_t value, uint16_t* srcDst, int64_t srcDstStep, const NuqSizeL* roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus nuqiDivC_16u_C3RSfs(
    const uint16_t* src, int32_t srcStep, const uint16_t* value, uint16_t* dst, int32_t dstStep,
    NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDivC_16u_C3RSfs_L(
    const uint16_t* src, int64_t srcStep, const uint16_t* value, uint16_t* dst, int64_t dstStep,
    const NuqSizeL* roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDivC_16u_C3IRSfs(
    const uint16_t* value, uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus nuqiDivC_16u_C3IRSfs_L(
    const uint16_t* value, uint16_t* srcDst, int64_t srcDstStep, const NuqSizeL* roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus nuqiDivC_16u_C4RSfs(
    const uint16_t* src, int32_t srcStep, const uint16_t* value, uint16_t* dst, int32_t dstStep,
    NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDivC_16u_C4RSfs_L(
    const uint16_t* src, int64_t srcStep, const uint16_t* value, uint16_t* dst, int64_t dstStep,
    const NuqSizeL* roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDivC_16u_C4IRSfs(
    const uint16_t* value, uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus nuqiDivC_16u_C4IRSfs_L(
    const uint16_t* value, uint16_t* srcDst, int64_t srcDstStep, const NuqSizeL* roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus nuqiDivC_16u_AC4RSfs(
    const uint16_t* src, int32_t srcStep, const uint16_t* value, uint16_t* dst, int32_t dstStep,
    NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDivC_16u_AC4RSfs_L(
    const uint16_t* src, int64_t srcStep, const uint16_t* value, uint16_t* dst, int64_t dstStep,
    const NuqSizeL* roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDivC_16u_AC4IRSfs(
    const uint16_t* value, uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus nuqiDivC_16u_AC4IRSfs_L(
    const uint16_t* value, uint16_t* srcDst, int64_t srcDstStep, const NuqSizeL* roiSize,
    int32_t scaleFactor);

NUQI_API NuqStatus nuqiDivC_16s_C1RSfs(
    const int16_t* src, int32_t srcStep, int16_t value, int16_t* dst, int32_t dstStep,
    NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDivC_16s_C1RSfs_L(
    const int16_t* src, int64_t srcStep, int16_t value, int16_t* dst, int64_t dstStep,
    const NuqSizeL* roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDivC_16s_C1IRSfs(
    int16_t value, int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDivC_16s_C1IRSfs_L(
    int16_t value, int16_t* srcDst, int64_t srcDstStep, const NuqSizeL* roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus nuqiDivC_16s_C3RSfs(
    const int16_t* src, int32_t srcStep, const int16_t* value, int16_t* dst, int32_t dstStep,
    NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDivC_16s_C3RSfs_L(
    const int16_t* src, int64_t srcStep, const int16_t* value, int16_t* dst, int64_t dstStep,
    const NuqSizeL* roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDivC_16s_C3IRSfs(
    const int16_t* value, int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus nuqiDivC_16s_C3IRSfs_L(
    const int16_t* value, int16_t* srcDst, int64_t srcDstStep, const NuqSizeL* roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus nuqiDivC_16s_C4RSfs(
    const int16_t* src, int32_t srcStep, const int16_t* value, int16_t* dst, int32_t dstStep,
    NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDivC_16s_C4RSfs_L(
    const int16_t* src, int64_t srcStep, const int16_t* value, int16_t* dst, int64_t dstStep,
    const NuqSizeL* roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDivC_16s_C4IRSfs(
    const int16_t* value, int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus nuqiDivC_16s_C4IRSfs_L(
    const int16_t* value, int16_t* srcDst, int64_t srcDstStep, const NuqSizeL* roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus nuqiDivC_16s_AC4RSfs(
    const int16_t* src, int32_t srcStep, const int16_t* value, int16_t* dst, int32_t dstStep,
    NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDivC_16s_AC4RSfs_L(
    const int16_t* src, int64_t srcStep, const int16_t* value, int16_t* dst, int64_t dstStep,
    const NuqSizeL* roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDivC_16s_AC4IRSfs(
    const int16_t* value, int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus nuqiDivC_16s_AC4IRSfs_L(
    const int16_t* value, int16_t* srcDst, int64_t srcDstStep, const NuqSizeL* roiSize,
    int32_t scaleFactor);

NUQI_API NuqStatus nuqiDivC_32f_C1R(
    const float* src, int32_t srcStep, float value, float* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiDivC_32f_C1R_L(
    const float* src, int64_t srcStep, float value, float* dst, int64_t dstStep,
    const NuqSizeL* roiSize);
NUQI_API NuqStatus
nuqiDivC_32f_C1IR(float value, float* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus
nuqiDivC_32f_C1IR_L(float value, float* srcDst, int64_t srcDstStep, const NuqSizeL* roiSize);
NUQI_API NuqStatus nuqiDivC_32f_C3R(
    const float* src, int32_t srcStep, const float* value, float* dst, int32_t dstStep,
    NuqSize roiSize);
NUQI_API NuqStatus nuqiDivC_32f_C3R_L(
    const float* src, int64_t srcStep, const float* value, float* dst, int64_t dstStep,
    const NuqSizeL* roiSize);
NUQI_API NuqStatus
nuqiDivC_32f_C3IR(const float* value, float* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus
nuqiDivC_32f_C3IR_L(const float* value, float* srcDst, int64_t srcDstStep, const NuqSizeL* roiSize);
NUQI_API NuqStatus nuqiDivC_32f_C4R(
    const float* src, int32_t srcStep, const float* value, float* dst, int32_t dstStep,
    NuqSize roiSize);
NUQI_API NuqStatus nuqiDivC_32f_C4R_L(
    const float* src, int64_t srcStep, const float* value, float* dst, int64_t dstStep,
    const NuqSizeL* roiSize);
NUQI_API NuqStatus
nuqiDivC_32f_C4IR(const float* value, float* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus
nuqiDivC_32f_C4IR_L(const float* value, float* srcDst, int64_t srcDstStep, const NuqSizeL* roiSize);
NUQI_API NuqStatus nuqiDivC_32f_AC4R(
    const float* src, int32_t srcStep, const float* value, float* dst, int32_t dstStep,
    NuqSize roiSize);
NUQI_API NuqStatus nuqiDivC_32f_AC4R_L(
    const float* src, int64_t srcStep, const float* value, float* dst, int64_t dstStep,
    const NuqSizeL* roiSize);
NUQI_API NuqStatus
nuqiDivC_32f_AC4IR(const float* value, float* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiDivC_32f_AC4IR_L(
    const float* value, float* srcDst, int64_t srcDstStep, const NuqSizeL* roiSize);

NUQI_API NuqStatus nuqiDiv_Round_8u_C1RSfs(
    const uint8_t* src1, int32_t src1Step, const uint8_t* src2, int32_t src2Step, uint8_t* dst,
    int32_t dstStep, NuqSize roiSize, NuqRoundMode roundMode, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDiv_Round_8u_C1IRSfs(
    const uint8_t* src, int32_t srcStep, uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
    NuqRoundMode roundMode, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDiv_Round_8u_C3RSfs(
    const uint8_t* src1, int32_t src1Step, const uint8_t* src2, int32_t src2Step, uint8_t* dst,
    int32_t dstStep, NuqSize roiSize, NuqRoundMode roundMode, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDiv_Round_8u_C3IRSfs(
    const uint8_t* src, int32_t srcStep, uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
    NuqRoundMode roundMode, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDiv_Round_8u_C4RSfs(
    const uint8_t* src1, int32_t src1Step, const uint8_t* src2, int32_t src2Step, uint8_t* dst,
    int32_t dstStep, NuqSize roiSize, NuqRoundMode roundMode, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDiv_Round_8u_C4IRSfs(
    const uint8_t* src, int32_t srcStep, uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
    NuqRoundMode roundMode, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDiv_Round_8u_AC4RSfs(
    const uint8_t* src1, int32_t src1Step, const uint8_t* src2, int32_t src2Step, uint8_t* dst,
    int32_t dstStep, NuqSize roiSize, NuqRoundMode roundMode, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDiv_Round_8u_AC4IRSfs(
    const uint8_t* src, int32_t srcStep, uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
    NuqRoundMode roundMode, int32_t scaleFactor);

NUQI_API NuqStatus nuqiDiv_Round_16u_C1RSfs(
    const uint16_t* src1, int32_t src1Step, const uint16_t* src2, int32_t src2Step, uint16_t* dst,
    int32_t dstStep, NuqSize roiSize, NuqRoundMode roundMode, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDiv_Round_16u_C1IRSfs(
    const uint16_t* src, int32_t srcStep, uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
    NuqRoundMode roundMode, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDiv_Round_16u_C3RSfs(
    const uint16_t* src1, int32_t src1Step, const uint16_t* src2, int32_t src2Step, uint16_t* dst,
    int32_t dstStep, NuqSize roiSize, NuqRoundMode roundMode, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDiv_Round_16u_C3IRSfs(
    const uint16_t* src, int32_t srcStep, uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
    NuqRoundMode roundMode, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDiv_Round_16u_C4RSfs(
    const uint16_t* src1, int32_t src1Step, const uint16_t* src2, int32_t src2Step, uint16_t* dst,
    int32_t dstStep, NuqSize roiSize, NuqRoundMode roundMode, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDiv_Round_16u_C4IRSfs(
    const uint16_t* src, int32_t srcStep, uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
    NuqRoundMode roundMode, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDiv_Round_16u_AC4RSfs(
    const uint16_t* src1, int32_t src1Step, const uint16_t* src2, int32_t src2Step, uint16_t* dst,
    int32_t dstStep, NuqSize roiSize, NuqRoundMode roundMode, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDiv_Round_16u_AC4IRSfs(
    const uint16_t* src, int32_t srcStep, uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
    NuqRoundMode roundMode, int32_t scaleFactor);

NUQI_API NuqStatus nuqiDiv_Round_16s_C1RSfs(
    const int16_t* src1, int32_t src1Step, const int16_t* src2, int32_t src2Step, int16_t* dst,
    int32_t dstStep, NuqSize roiSize, NuqRoundMode roundMode, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDiv_Round_16s_C1IRSfs(
    const int16_t* src, int32_t srcStep, int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
    NuqRoundMode roundMode, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDiv_Round_16s_C3RSfs(
    const int16_t* src1, int32_t src1Step, const int16_t* src2, int32_t src2Step, int16_t* dst,
    int32_t dstStep, NuqSize roiSize, NuqRoundMode roundMode, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDiv_Round_16s_C3IRSfs(
    const int16_t* src, int32_t srcStep, int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
    NuqRoundMode roundMode, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDiv_Round_16s_C4RSfs(
    const int16_t* src1, int32_t src1Step, const int16_t* src2, int32_t src2Step, int16_t* dst,
    int32_t dstStep, NuqSize roiSize, NuqRoundMode roundMode, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDiv_Round_16s_C4IRSfs(
    const int16_t* src, int32_t srcStep, int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
    NuqRoundMode roundMode, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDiv_Round_16s_AC4RSfs(
    const int16_t* src1, int32_t src1Step, const int16_t* src2, int32_t src2Step, int16_t* dst,
    int32_t dstStep, NuqSize roiSize, NuqRoundMode roundMode, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDiv_Round_16s_AC4IRSfs(
    const int16_t* src, int32_t srcStep, int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
    NuqRoundMode roundMode, int32_t scaleFactor);

#ifdef __cplusplus
}
#endif

#endif
