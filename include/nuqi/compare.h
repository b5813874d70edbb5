/* Comparison of an image with another image or, in the forms with C, with constants. The result is
 * a mask with one byte per pixel: 255 where the comparison holds in all channels, else 0.
 *
 *   nuqiCompare           src1 op src2, where nuqCompareLess stands for <, and so on
 *   nuqiCompareC          src op value
 *   nuqiCompareEqualEps   |src1 - src2| <= epsilon
 *   nuqiCompareEqualEpsC  |src - value| <= epsilon
 *
 * C1 forms take a single constant, C3 and C4 forms an array with one per channel, and AC4 forms an
 * array of three. AC4 forms ignore the fourth channel.
 *
 * Comparisons with a NaN fail, but hold in nuqiCompareC with nuqCompareGreater and
 * nuqCompareGreaterEqual. With an unknown compareOp, the call does nothing and returns nuqOk. */
#ifndef NUQI_COMPARE_H
#define NUQI_COMPARE_H

#include <nuqi/types.h>

#ifdef __cplusplus
extern "C" {
#endif

/* Tests pixels against a second image or against constants and writes the outcome as a one-channel
   mask of bytes. The type and channel count in a name describe the sources only: dst stays
   uint8_t, so dstStep describes a different row layout from that of a 16-bit, float or
   multi-channel source. No spec or work buffer passes between these calls, so they need no set-up
   call or order. The two families that take an operator cover four pixel types, while the two that
   take a tolerance exist for 32f alone and have epsilon where the others have compareOp. */
NUQI_API NuqStatus nuqiCompare_8u_C1R(
    const uint8_t* src1, int32_t src1Step, const uint8_t* src2, int32_t src2Step, uint8_t* dst,
    int32_t dstStep, NuqSize roiSize, NuqCompareOp compareOp);
/* The channels are joined by a logical and, so opposite operators do not give opposite masks. For
   src1 (1, 5, 5) and src2 (2, 4, 4), less fails in the second channel and greater-or-equal in the
   first, and both masks hold 0. To negate a result, invert the mask instead of switching the
   operator. */
NUQI_API NuqStatus nuqiCompare_8u_C3R(
    const uint8_t* src1, int32_t src1Step, const uint8_t* src2, int32_t src2Step, uint8_t* dst,
    int32_t dstStep, NuqSize roiSize, NuqCompareOp compareOp);
NUQI_API NuqStatus nuqiCompare_8u_C4R(
    const uint8_t* src1, int32_t src1Step, const uint8_t* src2, int32_t src2Step, uint8_t* dst,
    int32_t dstStep, NuqSize roiSize, NuqCompareOp compareOp);
/* Pixels (1, 2, 3, 9) and (1, 2, 3, 0) give 255 for equality here, but 0 in the C4 form. The mask
   has no fourth channel of its own to preserve, so its byte is written as in the other forms. */
NUQI_API NuqStatus nuqiCompare_8u_AC4R(
    const uint8_t* src1, int32_t src1Step, const uint8_t* src2, int32_t src2Step, uint8_t* dst,
    int32_t dstStep, NuqSize roiSize, NuqCompareOp compareOp);

NUQI_API NuqStatus nuqiCompare_16u_C1R(
    const uint16_t* src1, int32_t src1Step, const uint16_t* src2, int32_t src2Step, uint8_t* dst,
    int32_t dstStep, NuqSize roiSize, NuqCompareOp compareOp);
NUQI_API NuqStatus nuqiCompare_16u_C3R(
    const uint16_t* src1, int32_t src1Step, const uint16_t* src2, int32_t src2Step, uint8_t* dst,
    int32_t dstStep, NuqSize roiSize, NuqCompareOp compareOp);
NUQI_API NuqStatus nuqiCompare_16u_C4R(
    const uint16_t* src1, int32_t src1Step, const uint16_t* src2, int32_t src2Step, uint8_t* dst,
    int32_t dstStep, NuqSize roiSize, NuqCompareOp compareOp);
NUQI_API NuqStatus nuqiCompare_16u_AC4R(
    const uint16_t* src1, int32_t src1Step, const uint16_t* src2, int32_t src2Step, uint8_t* dst,
    int32_t dstStep, NuqSize roiSize, NuqCompareOp compareOp);

/* Signedness decides the order: the bits 0xFFFF are -1 here and so less than 0, but 65535 in the
   16u forms. Casting the pointers to reach the other form keeps equality but changes the ordered
   comparisons. */
NUQI_API NuqStatus nuqiCompare_16s_C1R(
    const int16_t* src1, int32_t src1Step, const int16_t* src2, int32_t src2Step, uint8_t* dst,
    int32_t dstStep, NuqSize roiSize, NuqCompareOp compareOp);
NUQI_API NuqStatus nuqiCompare_16s_C3R(
    const int16_t* src1, int32_t src1Step, const int16_t* src2, int32_t src2Step, uint8_t* dst,
    int32_t dstStep, NuqSize roiSize, NuqCompareOp compareOp);
NUQI_API NuqStatus nuqiCompare_16s_C4R(
    const int16_t* src1, int32_t src1Step, const int16_t* src2, int32_t src2Step, uint8_t* dst,
    int32_t dstStep, NuqSize roiSize, NuqCompareOp compareOp);
NUQI_API NuqStatus nuqiCompare_16s_AC4R(
    const int16_t* src1, int32_t src1Step, const int16_t* src2, int32_t src2Step, uint8_t* dst,
    int32_t dstStep, NuqSize roiSize, NuqCompareOp compareOp);

/* A NaN in either image gives 0 for less-or-equal and for greater alike, so even with one channel
   these two masks need not be complements. The forms with a constant differ in this. */
NUQI_API NuqStatus nuqiCompare_32f_C1R(
    const float* src1, int32_t src1Step, const float* src2, int32_t src2Step, uint8_t* dst,
    int32_t dstStep, NuqSize roiSize, NuqCompareOp compareOp);
NUQI_API NuqStatus nuqiCompare_32f_C3R(
    const float* src1, int32_t src1Step, const float* src2, int32_t src2Step, uint8_t* dst,
    int32_t dstStep, NuqSize roiSize, NuqCompareOp compareOp);
NUQI_API NuqStatus nuqiCompare_32f_C4R(
    const float* src1, int32_t src1Step, const float* src2, int32_t src2Step, uint8_t* dst,
    int32_t dstStep, NuqSize roiSize, NuqCompareOp compareOp);
NUQI_API NuqStatus nuqiCompare_32f_AC4R(
    const float* src1, int32_t src1Step, const float* src2, int32_t src2Step, uint8_t* dst,
    int32_t dstStep, NuqSize roiSize, NuqCompareOp compareOp);

/* The constant is the right operand: with less, a pixel of 3 and a value of 5 give 255. The
   argument is converted to uint8_t before the call, so 256 arrives as 0 and changes the outcome
   without an error status. */
NUQI_API NuqStatus nuqiCompareC_8u_C1R(
    const uint8_t* src, int32_t srcStep, uint8_t value, uint8_t* dst, int32_t dstStep,
    NuqSize roiSize, NuqCompareOp compareOp);
/* The constants come through a pointer here, not by value as in C1. A literal 0 still compiles in
   this place, as a null pointer rather than as three zeros. */
NUQI_API NuqStatus nuqiCompareC_8u_C3R(
    const uint8_t* src, int32_t srcStep, const uint8_t* value, uint8_t* dst, int32_t dstStep,
    NuqSize roiSize, NuqCompareOp compareOp);
/* Needs four constants. An array of three, enough for the AC4 form, would be read past its end. */
NUQI_API NuqStatus nuqiCompareC_8u_C4R(
    const uint8_t* src, int32_t srcStep, const uint8_t* value, uint8_t* dst, int32_t dstStep,
    NuqSize roiSize, NuqCompareOp compareOp);
NUQI_API NuqStatus nuqiCompareC_8u_AC4R(
    const uint8_t* src, int32_t srcStep, const uint8_t* value, uint8_t* dst, int32_t dstStep,
    NuqSize roiSize, NuqCompareOp compareOp);

/* Conversion to uint16_t wraps: -1 becomes 65535, so a test for greater than -1 holds for no
   pixel, although all are above -1 in value. */
NUQI_API NuqStatus nuqiCompareC_16u_C1R(
    const uint16_t* src, int32_t srcStep, uint16_t value, uint8_t* dst, int32_t dstStep,
    NuqSize roiSize, NuqCompareOp compareOp);
NUQI_API NuqStatus nuqiCompareC_16u_C3R(
    const uint16_t* src, int32_t srcStep, const uint16_t* value, uint8_t* dst, int32_t dstStep,
    NuqSize roiSize, NuqCompareOp compareOp);
NUQI_API NuqStatus nuqiCompareC_16u_C4R(
    const uint16_t* src, int32_t srcStep, const uint16_t* value, uint8_t* dst, int32_t dstStep,
    NuqSize roiSize, NuqCompareOp compareOp);
NUQI_API NuqStatus nuqiCompareC_16u_AC4R(
    const uint16_t* src, int32_t srcStep, const uint16_t* value, uint8_t* dst, int32_t dstStep,
    NuqSize roiSize, NuqCompareOp compareOp);

NUQI_API NuqStatus nuqiCompareC_16s_C1R(
    const int16_t* src, int32_t srcStep, int16_t value, uint8_t* dst, int32_t dstStep,
    NuqSize roiSize, NuqCompareOp compareOp);
NUQI_API NuqStatus nuqiCompareC_16s_C3R(
    const int16_t* src, int32_t srcStep, const int16_t* value, uint8_t* dst, int32_t dstStep,
    NuqSize roiSize, NuqCompareOp compareOp);
NUQI_API NuqStatus nuqiCompareC_16s_C4R(
    const int16_t* src, int32_t srcStep, const int16_t* value, uint8_t* dst, int32_t dstStep,
    NuqSize roiSize, NuqCompareOp compareOp);
NUQI_API NuqStatus nuqiCompareC_16s_AC4R(
    const int16_t* src, int32_t srcStep, const int16_t* value, uint8_t* dst, int32_t dstStep,
    NuqSize roiSize, NuqCompareOp compareOp);

/* A NaN pixel gives 255 with greater and 0 with less-or-equal. A threshold mask built with greater
   therefore includes NaN pixels; testing for less-or-equal and inverting the mask does not exclude
   them either. */
NUQI_API NuqStatus nuqiCompareC_32f_C1R(
    const float* src, int32_t srcStep, float value, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqCompareOp compareOp);
NUQI_API NuqStatus nuqiCompareC_32f_C3R(
    const float* src, int32_t srcStep, const float* value, uint8_t* dst, int32_t dstStep,
    NuqSize roiSize, NuqCompareOp compareOp);
NUQI_API NuqStatus nuqiCompareC_32f_C4R(
    const float* src, int32_t srcStep, const float* value, uint8_t* dst, int32_t dstStep,
    NuqSize roiSize, NuqCompareOp compareOp);
NUQI_API NuqStatus nuqiCompareC_32f_AC4R(
    const float* src, int32_t srcStep, const float* value, uint8_t* dst, int32_t dstStep,
    NuqSize roiSize, NuqCompareOp compareOp);

/* The bound is inclusive: 1.5 and 1.25 with an epsilon of 0.25 give 255. An epsilon of 0 demands
   equality, and a negative one gives 0 everywhere, since an absolute difference cannot be below 0.
   Swapping the sources does not change the result. */
NUQI_API NuqStatus nuqiCompareEqualEps_32f_C1R(
    const float* src1, int32_t src1Step, const float* src2, int32_t src2Step, uint8_t* dst,
    int32_t dstStep, NuqSize roiSize, float epsilon);
/* One epsilon serves all three channels, and it bounds each difference separately, not their sum.
   With 0.5, differences of (0.5, 0.5, 0.5) pass, while (0, 0, 0.75) fails. */
NUQI_API NuqStatus nuqiCompareEqualEps_32f_C3R(
    const float* src1, int32_t src1Step, const float* src2, int32_t src2Step, uint8_t* dst,
    int32_t dstStep, NuqSize roiSize, float epsilon);
NUQI_API NuqStatus nuqiCompareEqualEps_32f_C4R(
    const float* src1, int32_t src1Step, const float* src2, int32_t src2Step, uint8_t* dst,
    int32_t dstStep, NuqSize roiSize, float epsilon);
NUQI_API NuqStatus nuqiCompareEqualEps_32f_AC4R(
    const float* src1, int32_t src1Step, const float* src2, int32_t src2Step, uint8_t* dst,
    int32_t dstStep, NuqSize roiSize, float epsilon);

/* Both value and epsilon are plain floats, so the compiler does not notice if they are exchanged.
   The accepted range is centred on value: 2 with an epsilon of 0.5 accepts 1.5 to 2.5, ends
   included. */
NUQI_API NuqStatus nuqiCompareEqualEpsC_32f_C1R(
    const float* src, int32_t srcStep, float value, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    float epsilon);
/* The centre of the range can differ by channel, but its half-width cannot. Channels of different
   scale need separate calls or scaling beforehand. */
NUQI_API NuqStatus nuqiCompareEqualEpsC_32f_C3R(
    const float* src, int32_t srcStep, const float* value, uint8_t* dst, int32_t dstStep,
    NuqSize roiSize, float epsilon);
NUQI_API NuqStatus nuqiCompareEqualEpsC_32f_C4R(
    const float* src, int32_t srcStep, const float* value, uint8_t* dst, int32_t dstStep,
    NuqSize roiSize, float epsilon);
NUQI_API NuqStatus nuqiCompareEqualEpsC_32f_AC4R(
    const float* src, int32_t srcStep, const float* value, uint8_t* dst, int32_t dstStep,
    NuqSize roiSize, float epsilon);

#ifdef __cplusplus
}
#endif

#endif
