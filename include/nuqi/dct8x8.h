/* Discrete cosine transforms of single 8 x 8 blocks, as used by block-based codecs, and the zigzag
 * order of their coefficients.
 *
 *   C1, C1I         blocks are 64 contiguous elements
 *   C1R             samples are in an image, with a step between rows; coefficients are contiguous
 *   LS              adds addVal to the samples, before a forward or after an inverse transform
 *   Clip            clamps the samples to the given limits
 *   Inv_2x2, _4x4   use only the 2 x 2 or 4 x 4 coefficients in the upper left corner
 *   To2x2, To4x4    write a block reduced to 2 x 2 or 4 x 4 means, as 4 or 16 elements
 *   Zigzag          Fwd reorders rows to zigzag order, Inv back
 *
 * A block with all elements equal to k has a first coefficient of 8 * k, and the others are 0. For
 * 8u samples, addVal is usually -128 before a forward and 128 after an inverse transform.
 *
 * 16s samples may range from -256 to 255, in A10 forms from -512 to 511. Results of inverse
 * transforms, except To2x2Inv, may exceed that by a third. For larger values use the 32f forms. 16s
 * results can be off by 1. When you quantise 16s coefficients, round half to even, or files get
 * larger. */
#ifndef NUQI_DCT8X8_H
#define NUQI_DCT8X8_H

#include <nuqi/types.h>

#ifdef __cplusplus
extern "C" {
#endif

NUQI_API NuqStatus nuqiDCT8x8Fwd_16s_C1(const int16_t* src, int16_t* dst);
NUQI_API NuqStatus nuqiDCT8x8Fwd_16s_C1I(int16_t* srcDst);
NUQI_API NuqStatus nuqiDCT8x8Fwd_16s_C1R(const int16_t* src, int32_t srcStep, int16_t* dst);
NUQI_API NuqStatus nuqiDCT8x8Fwd_8u16s_C1R(const uint8_t* src, int32_t srcStep, int16_t* dst);
NUQI_API NuqStatus
nuqiDCT8x8FwdLS_8u16s_C1R(const uint8_t* src, int32_t srcStep, int16_t* dst, int16_t addVal);

NUQI_API NuqStatus nuqiDCT8x8Inv_16s_C1(const int16_t* src, int16_t* dst);
NUQI_API NuqStatus nuqiDCT8x8Inv_16s_C1I(int16_t* srcDst);
NUQI_API NuqStatus nuqiDCT8x8Inv_2x2_16s_C1(const int16_t* src, int16_t* dst);
NUQI_API NuqStatus nuqiDCT8x8Inv_2x2_16s_C1I(int16_t* srcDst);
NUQI_API NuqStatus nuqiDCT8x8Inv_4x4_16s_C1(const int16_t* src, int16_t* dst);
NUQI_API NuqStatus nuqiDCT8x8Inv_4x4_16s_C1I(int16_t* srcDst);
NUQI_API NuqStatus nuqiDCT8x8Inv_A10_16s_C1(const int16_t* src, int16_t* dst);
NUQI_API NuqStatus nuqiDCT8x8Inv_A10_16s_C1I(int16_t* srcDst);
NUQI_API NuqStatus nuqiDCT8x8To2x2Inv_16s_C1(const int16_t* src, int16_t* dst);
NUQI_API NuqStatus nuqiDCT8x8To2x2Inv_16s_C1I(int16_t* srcDst);
NUQI_API NuqStatus nuqiDCT8x8To4x4Inv_16s_C1(const int16_t* src, int16_t* dst);
NUQI_API NuqStatus nuqiDCT8x8To4x4Inv_16s_C1I(int16_t* srcDst);
NUQI_API NuqStatus nuqiDCT8x8Inv_16s_C1R(const int16_t* src, int16_t* dst, int32_t dstStep);
NUQI_API NuqStatus nuqiDCT8x8Inv_16s8u_C1R(const int16_t* src, uint8_t* dst, int32_t dstStep);
NUQI_API NuqStatus nuqiDCT8x8InvLSClip_16s8u_C1R(
    const int16_t* src, uint8_t* dst, int32_t dstStep, int16_t addVal, uint8_t clipMin,
    uint8_t clipMax);

NUQI_API NuqStatus nuqiDCT8x8Fwd_32f_C1(const float* src, float* dst);
NUQI_API NuqStatus nuqiDCT8x8Fwd_32f_C1I(float* srcDst);
NUQI_API NuqStatus nuqiDCT8x8Inv_32f_C1(const float* src, float* dst);
NUQI_API NuqStatus nuqiDCT8x8Inv_32f_C1I(float* srcDst);

NUQI_API NuqStatus nuqiZigzagFwd8x8_16s_C1(const int16_t* src, int16_t* dst);
NUQI_API NuqStatus nuqiZigzagInv8x8_16s_C1(const int16_t* src, int16_t* dst);

#ifdef __cplusplus
}
#endif

#endif
