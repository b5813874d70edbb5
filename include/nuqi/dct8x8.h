/* Cosine transforms of single blocks of 8 x 8 elements, as block codecs use them, and the zigzag
 * order of their coefficients.
 *
 * A block of equal values k has the first coefficient 8 k and no others. Samples of 16 bits go from
 * -256 to 255, in A10 from -512 to 511, and results of all inverse transforms but To2x2Inv may be a
 * third larger; others need the 32f forms. Results of 16 bits can be off by 1. When you quantise
 * coefficients of 16 bits, round halves to the even one, or files get larger. Forms without R take
 * 64 elements one behind the other; with R, the image's side of the block has rows a step apart. LS
 * adds addVal to the samples: -128 before a forward transform, 128 after an inverse one. Clip
 * limits them. Inv_2x2 and Inv_4x4 use only so many coefficients, from the upper left corner.
 * To2x2Inv and To4x4Inv give the means of so many parts of the block, 4 or 16 elements one behind
 * the other.
 *
 * nuqiZigzagFwd8x8 takes rows to zigzag order, nuqiZigzagInv8x8 back. */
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
