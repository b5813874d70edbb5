/* Absolute values (nuqiAbs), squares (nuqiSqr), square roots (nuqiSqrt), natural logarithms
 * (nuqiLn) and exponentials (nuqiExp).
 *
 * The Sfs forms multiply the exact result by 2 to the power of minus scaleFactor, round it half to
 * even, though nuqiExp makes 1 of 0.5 and nuqiLn may round either way close to a half, and saturate
 * it; any scale factor is valid. nuqiAbs saturates, too. AC4 leaves the fourth channel as it is.
 *
 * Where an element has no result, the rest of the image is still computed, and the call returns one
 * of these warnings: nuqWarnSqrtNegative (the element becomes 0 or a NaN), nuqWarnLnZero (0, the
 * lowest integer of a signed type, or minus infinity) or nuqWarnLnNegative (the lowest integer, or
 * a NaN). nuqiExp of floats returns nuqWarnOverflow or nuqWarnUnderflow. */
#ifndef NUQI_UNARY_H
#define NUQI_UNARY_H

#include <nuqi/types.h>

#ifdef __cplusplus
extern "C" {
#endif

NUQI_API NuqStatus nuqiAbs_16s_C1R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiAbs_16s_C1IR(int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiAbs_16s_C3R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiAbs_16s_C3IR(int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiAbs_16s_C4R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiAbs_16s_C4IR(int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiAbs_16s_AC4R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiAbs_16s_AC4IR(int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize);

NUQI_API NuqStatus
nuqiAbs_32f_C1R(const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiAbs_32f_C1IR(float* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus
nuqiAbs_32f_C3R(const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiAbs_32f_C3IR(float* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus
nuqiAbs_32f_C4R(const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiAbs_32f_C4IR(float* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus
nuqiAbs_32f_AC4R(const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiAbs_32f_AC4IR(float* srcDst, int32_t srcDstStep, NuqSize roiSize);

NUQI_API NuqStatus nuqiSqr_8u_C1RSfs(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus
nuqiSqr_8u_C1IRSfs(uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiSqr_8u_C3RSfs(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus
nuqiSqr_8u_C3IRSfs(uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiSqr_8u_C4RSfs(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus
nuqiSqr_8u_C4IRSfs(uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiSqr_8u_AC4RSfs(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus
nuqiSqr_8u_AC4IRSfs(uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize, int32_t scaleFactor);

NUQI_API NuqStatus nuqiSqr_16u_C1RSfs(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus
nuqiSqr_16u_C1IRSfs(uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiSqr_16u_C3RSfs(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus
nuqiSqr_16u_C3IRSfs(uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiSqr_16u_C4RSfs(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus
nuqiSqr_16u_C4IRSfs(uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiSqr_16u_AC4RSfs(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus
nuqiSqr_16u_AC4IRSfs(uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, int32_t scaleFactor);

NUQI_API NuqStatus nuqiSqr_16s_C1RSfs(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus
nuqiSqr_16s_C1IRSfs(int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiSqr_16s_C3RSfs(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus
nuqiSqr_16s_C3IRSfs(int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiSqr_16s_C4RSfs(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus
nuqiSqr_16s_C4IRSfs(int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiSqr_16s_AC4RSfs(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus
nuqiSqr_16s_AC4IRSfs(int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, int32_t scaleFactor);

NUQI_API NuqStatus
nuqiSqr_32f_C1R(const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiSqr_32f_C1IR(float* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus
nuqiSqr_32f_C3R(const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiSqr_32f_C3IR(float* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus
nuqiSqr_32f_C4R(const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiSqr_32f_C4IR(float* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus
nuqiSqr_32f_AC4R(const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiSqr_32f_AC4IR(float* srcDst, int32_t srcDstStep, NuqSize roiSize);

NUQI_API NuqStatus nuqiSqrt_8u_C1RSfs(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus
nuqiSqrt_8u_C1IRSfs(uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiSqrt_8u_C3RSfs(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus
nuqiSqrt_8u_C3IRSfs(uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiSqrt_8u_AC4RSfs(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus
nuqiSqrt_8u_AC4IRSfs(uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize, int32_t scaleFactor);

NUQI_API NuqStatus nuqiSqrt_16u_C1RSfs(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus
nuqiSqrt_16u_C1IRSfs(uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiSqrt_16u_C3RSfs(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus
nuqiSqrt_16u_C3IRSfs(uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiSqrt_16u_AC4RSfs(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus
nuqiSqrt_16u_AC4IRSfs(uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, int32_t scaleFactor);

NUQI_API NuqStatus nuqiSqrt_16s_C1RSfs(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus
nuqiSqrt_16s_C1IRSfs(int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiSqrt_16s_C3RSfs(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus
nuqiSqrt_16s_C3IRSfs(int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiSqrt_16s_AC4RSfs(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus
nuqiSqrt_16s_AC4IRSfs(int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, int32_t scaleFactor);

NUQI_API NuqStatus
nuqiSqrt_32f_C1R(const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiSqrt_32f_C1IR(float* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus
nuqiSqrt_32f_C3R(const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiSqrt_32f_C3IR(float* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiSqrt_32f_C4IR(float* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus
nuqiSqrt_32f_AC4R(const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiSqrt_32f_AC4IR(float* srcDst, int32_t srcDstStep, NuqSize roiSize);

NUQI_API NuqStatus nuqiLn_8u_C1RSfs(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus
nuqiLn_8u_C1IRSfs(uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiLn_8u_C3RSfs(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus
nuqiLn_8u_C3IRSfs(uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize, int32_t scaleFactor);

NUQI_API NuqStatus nuqiLn_16u_C1RSfs(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus
nuqiLn_16u_C1IRSfs(uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiLn_16u_C3RSfs(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus
nuqiLn_16u_C3IRSfs(uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, int32_t scaleFactor);

NUQI_API NuqStatus nuqiLn_16s_C1RSfs(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus
nuqiLn_16s_C1IRSfs(int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiLn_16s_C3RSfs(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus
nuqiLn_16s_C3IRSfs(int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, int32_t scaleFactor);

NUQI_API NuqStatus
nuqiLn_32f_C1R(const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiLn_32f_C1IR(float* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus
nuqiLn_32f_C3R(const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiLn_32f_C3IR(float* srcDst, int32_t srcDstStep, NuqSize roiSize);

NUQI_API NuqStatus nuqiExp_8u_C1RSfs(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus
nuqiExp_8u_C1IRSfs(uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiExp_8u_C3RSfs(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus
nuqiExp_8u_C3IRSfs(uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize, int32_t scaleFactor);

NUQI_API NuqStatus nuqiExp_16u_C1RSfs(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus
nuqiExp_16u_C1IRSfs(uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiExp_16u_C3RSfs(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus
nuqiExp_16u_C3IRSfs(uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, int32_t scaleFactor);

NUQI_API NuqStatus nuqiExp_16s_C1RSfs(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus
nuqiExp_16s_C1IRSfs(int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiExp_16s_C3RSfs(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus
nuqiExp_16s_C3IRSfs(int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, int32_t scaleFactor);

NUQI_API NuqStatus
nuqiExp_32f_C1R(const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiExp_32f_C1IR(float* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus
nuqiExp_32f_C3R(const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiExp_32f_C3IR(float* srcDst, int32_t srcDstStep, NuqSize roiSize);

#ifdef __cplusplus
}
#endif

#endif
