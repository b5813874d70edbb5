/* The distance between an image and a reference, relative to the reference: nuqiNormDiff of src1
 * and src2 divided by nuqiNorm of src2, channel by channel. C1 forms write one double, C3 forms
 * three, C4 forms four.
 *
 * For floats use nuqHintAccurate: with other hints, results of large images can be far off. Where
 * the norm of src2 is 0, the quotient is +infinity, or a NaN if both images are 0. The other
 * channels are still computed, and the call returns nuqWarnDivideByZero. In L1 and L2 forms, a NaN
 * in src2 also gives +infinity and this warning. nuqiNormRel_Inf can miss a NaN. */
#ifndef NUQI_NORM_REL_H
#define NUQI_NORM_REL_H

#include <nuqi/types.h>

#ifdef __cplusplus
extern "C" {
#endif

/* Measures how far src1 is from the reference src2 as a fraction of the size of src2, giving one
   quotient per channel. The order of the images matters, since only src2 supplies the divisor.
   With 10, 20 in src1 and 13, 15 in src2, the Inf quotient is 5 / 15, about 0.33; swapped, it is 5
   / 20 = 0.25. The L1 quotient is 8 / 28, about 0.29, and the L2 quotient is the root of 34 over
   the root of 394, also about 0.29. */
NUQI_API NuqStatus nuqiNormRel_Inf_8u_C1R(
    const uint8_t* src1, int32_t src1Step, const uint8_t* src2, int32_t src2Step, NuqSize roiSize,
    double* quotient);
/* The one status covers all three channels, so nuqWarnDivideByZero does not tell which of them had
   a zero norm. Look for values in quotient that are not finite; the others remain usable. */
NUQI_API NuqStatus nuqiNormRel_Inf_8u_C3R(
    const uint8_t* src1, int32_t src1Step, const uint8_t* src2, int32_t src2Step, NuqSize roiSize,
    double* quotient);
/* quotient must have room for four doubles. An alpha channel that is 0 throughout src2 is enough
   to cause the warning, even if the first three quotients are finite. */
NUQI_API NuqStatus nuqiNormRel_Inf_8u_C4R(
    const uint8_t* src1, int32_t src1Step, const uint8_t* src2, int32_t src2Step, NuqSize roiSize,
    double* quotient);
/* The quotient is not limited to 1. If the largest value in src2 is 1 and src1 has 65535 where
   src2 is 0, the result is 65535. */
NUQI_API NuqStatus nuqiNormRel_Inf_16u_C1R(
    const uint16_t* src1, int32_t src1Step, const uint16_t* src2, int32_t src2Step, NuqSize roiSize,
    double* quotient);
NUQI_API NuqStatus nuqiNormRel_Inf_16u_C3R(
    const uint16_t* src1, int32_t src1Step, const uint16_t* src2, int32_t src2Step, NuqSize roiSize,
    double* quotient);
NUQI_API NuqStatus nuqiNormRel_Inf_16u_C4R(
    const uint16_t* src1, int32_t src1Step, const uint16_t* src2, int32_t src2Step, NuqSize roiSize,
    double* quotient);
/* The divisor is the largest magnitude in src2, not its largest value: for -300 and 200 it is 300. */
NUQI_API NuqStatus nuqiNormRel_Inf_16s_C1R(
    const int16_t* src1, int32_t src1Step, const int16_t* src2, int32_t src2Step, NuqSize roiSize,
    double* quotient);
NUQI_API NuqStatus nuqiNormRel_Inf_16s_C3R(
    const int16_t* src1, int32_t src1Step, const int16_t* src2, int32_t src2Step, NuqSize roiSize,
    double* quotient);
NUQI_API NuqStatus nuqiNormRel_Inf_16s_C4R(
    const int16_t* src1, int32_t src1Step, const int16_t* src2, int32_t src2Step, NuqSize roiSize,
    double* quotient);
/* There is no hint here, since neither the numerator nor the divisor is a sum. */
NUQI_API NuqStatus nuqiNormRel_Inf_32f_C1R(
    const float* src1, int32_t src1Step, const float* src2, int32_t src2Step, NuqSize roiSize,
    double* quotient);
NUQI_API NuqStatus nuqiNormRel_Inf_32f_C3R(
    const float* src1, int32_t src1Step, const float* src2, int32_t src2Step, NuqSize roiSize,
    double* quotient);
NUQI_API NuqStatus nuqiNormRel_Inf_32f_C4R(
    const float* src1, int32_t src1Step, const float* src2, int32_t src2Step, NuqSize roiSize,
    double* quotient);

/* Both norms grow with the number of pixels, so the quotient does not depend on image size as
   such: repeating the same content twice turns 8 / 28 into 16 / 56. */
NUQI_API NuqStatus nuqiNormRel_L1_8u_C1R(
    const uint8_t* src1, int32_t src1Step, const uint8_t* src2, int32_t src2Step, NuqSize roiSize,
    double* quotient);
/* Each channel has its own divisor, so the quotients cannot be averaged into a joint one. Channels
   with 1 / 2 and 10 / 100 have quotients 0.5 and 0.1, but together they give 11 / 102, about 0.11.
   For a joint value, combine the norms before dividing. */
NUQI_API NuqStatus nuqiNormRel_L1_8u_C3R(
    const uint8_t* src1, int32_t src1Step, const uint8_t* src2, int32_t src2Step, NuqSize roiSize,
    double* quotient);
NUQI_API NuqStatus nuqiNormRel_L1_8u_C4R(
    const uint8_t* src1, int32_t src1Step, const uint8_t* src2, int32_t src2Step, NuqSize roiSize,
    double* quotient);
NUQI_API NuqStatus nuqiNormRel_L1_16u_C1R(
    const uint16_t* src1, int32_t src1Step, const uint16_t* src2, int32_t src2Step, NuqSize roiSize,
    double* quotient);
NUQI_API NuqStatus nuqiNormRel_L1_16u_C3R(
    const uint16_t* src1, int32_t src1Step, const uint16_t* src2, int32_t src2Step, NuqSize roiSize,
    double* quotient);
NUQI_API NuqStatus nuqiNormRel_L1_16u_C4R(
    const uint16_t* src1, int32_t src1Step, const uint16_t* src2, int32_t src2Step, NuqSize roiSize,
    double* quotient);
/* Magnitudes are summed in the divisor, so positive and negative values in src2 do not cancel: -5
   and 5 give 10, not 0, and cause no warning. */
NUQI_API NuqStatus nuqiNormRel_L1_16s_C1R(
    const int16_t* src1, int32_t src1Step, const int16_t* src2, int32_t src2Step, NuqSize roiSize,
    double* quotient);
NUQI_API NuqStatus nuqiNormRel_L1_16s_C3R(
    const int16_t* src1, int32_t src1Step, const int16_t* src2, int32_t src2Step, NuqSize roiSize,
    double* quotient);
NUQI_API NuqStatus nuqiNormRel_L1_16s_C4R(
    const int16_t* src1, int32_t src1Step, const int16_t* src2, int32_t src2Step, NuqSize roiSize,
    double* quotient);
/* The hint affects a quotient of two sums, so an error in either one reaches the result. A NaN in
   src1 alone makes only the numerator a NaN, and with it the quotient. */
NUQI_API NuqStatus nuqiNormRel_L1_32f_C1R(
    const float* src1, int32_t src1Step, const float* src2, int32_t src2Step, NuqSize roiSize,
    double* quotient, NuqHint hint);
NUQI_API NuqStatus nuqiNormRel_L1_32f_C3R(
    const float* src1, int32_t src1Step, const float* src2, int32_t src2Step, NuqSize roiSize,
    double* quotient, NuqHint hint);
NUQI_API NuqStatus nuqiNormRel_L1_32f_C4R(
    const float* src1, int32_t src1Step, const float* src2, int32_t src2Step, NuqSize roiSize,
    double* quotient, NuqHint hint);

/* This is the root of the ratio of the two sums of squares, so a quotient of 0.1 means that the
   squared error is 1% of the squared reference. */
NUQI_API NuqStatus nuqiNormRel_L2_8u_C1R(
    const uint8_t* src1, int32_t src1Step, const uint8_t* src2, int32_t src2Step, NuqSize roiSize,
    double* quotient);
NUQI_API NuqStatus nuqiNormRel_L2_8u_C3R(
    const uint8_t* src1, int32_t src1Step, const uint8_t* src2, int32_t src2Step, NuqSize roiSize,
    double* quotient);
NUQI_API NuqStatus nuqiNormRel_L2_8u_C4R(
    const uint8_t* src1, int32_t src1Step, const uint8_t* src2, int32_t src2Step, NuqSize roiSize,
    double* quotient);
/* The divisor can pass the limit of exact sums even when the images are nearly equal, because it
   squares the full values of src2 rather than the small differences. */
NUQI_API NuqStatus nuqiNormRel_L2_16u_C1R(
    const uint16_t* src1, int32_t src1Step, const uint16_t* src2, int32_t src2Step, NuqSize roiSize,
    double* quotient);
NUQI_API NuqStatus nuqiNormRel_L2_16u_C3R(
    const uint16_t* src1, int32_t src1Step, const uint16_t* src2, int32_t src2Step, NuqSize roiSize,
    double* quotient);
NUQI_API NuqStatus nuqiNormRel_L2_16u_C4R(
    const uint16_t* src1, int32_t src1Step, const uint16_t* src2, int32_t src2Step, NuqSize roiSize,
    double* quotient);
NUQI_API NuqStatus nuqiNormRel_L2_16s_C1R(
    const int16_t* src1, int32_t src1Step, const int16_t* src2, int32_t src2Step, NuqSize roiSize,
    double* quotient);
NUQI_API NuqStatus nuqiNormRel_L2_16s_C3R(
    const int16_t* src1, int32_t src1Step, const int16_t* src2, int32_t src2Step, NuqSize roiSize,
    double* quotient);
NUQI_API NuqStatus nuqiNormRel_L2_16s_C4R(
    const int16_t* src1, int32_t src1Step, const int16_t* src2, int32_t src2Step, NuqSize roiSize,
    double* quotient);
/* A reference close to 0 but not equal to it causes no warning, yet gives a very large quotient,
   so the status alone does not show that the result is meaningful. */
NUQI_API NuqStatus nuqiNormRel_L2_32f_C1R(
    const float* src1, int32_t src1Step, const float* src2, int32_t src2Step, NuqSize roiSize,
    double* quotient, NuqHint hint);
NUQI_API NuqStatus nuqiNormRel_L2_32f_C3R(
    const float* src1, int32_t src1Step, const float* src2, int32_t src2Step, NuqSize roiSize,
    double* quotient, NuqHint hint);
NUQI_API NuqStatus nuqiNormRel_L2_32f_C4R(
    const float* src1, int32_t src1Step, const float* src2, int32_t src2Step, NuqSize roiSize,
    double* quotient, NuqHint hint);

#ifdef __cplusplus
}
#endif

#endif
