/* How far an image lies from a reference, as a part of the reference: for each channel the norm of
 * src1 - src2 divided by the same norm of src2, as nuqiNormDiff and nuqiNorm have them. For floats
 * take nuqHintAccurate: with other hints, results of large images can be far off.
 *
 * Where the norm of src2 is 0, the quotient is +infinity, or a NaN when both images are 0, and the
 * call returns nuqWarnDivideByZero after all channels are written. */
#ifndef NUQI_NORM_REL_H
#define NUQI_NORM_REL_H

#include <nuqi/types.h>

#ifdef __cplusplus
extern "C" {
#endif

NUQI_API NuqStatus nuqiNormRel_Inf_8u_C1R(
    const uint8_t* src1, int32_t src1Step, const uint8_t* src2, int32_t src2Step, NuqSize roiSize,
    double* quotient);
NUQI_API NuqStatus nuqiNormRel_Inf_8u_C3R(
    const uint8_t* src1, int32_t src1Step, const uint8_t* src2, int32_t src2Step, NuqSize roiSize,
    double* quotient);
NUQI_API NuqStatus nuqiNormRel_Inf_8u_C4R(
    const uint8_t* src1, int32_t src1Step, const uint8_t* src2, int32_t src2Step, NuqSize roiSize,
    double* quotient);
NUQI_API NuqStatus nuqiNormRel_Inf_16u_C1R(
    const uint16_t* src1, int32_t src1Step, const uint16_t* src2, int32_t src2Step, NuqSize roiSize,
    double* quotient);
NUQI_API NuqStatus nuqiNormRel_Inf_16u_C3R(
    const uint16_t* src1, int32_t src1Step, const uint16_t* src2, int32_t src2Step, NuqSize roiSize,
    double* quotient);
NUQI_API NuqStatus nuqiNormRel_Inf_16u_C4R(
    const uint16_t* src1, int32_t src1Step, const uint16_t* src2, int32_t src2Step, NuqSize roiSize,
    double* quotient);
NUQI_API NuqStatus nuqiNormRel_Inf_16s_C1R(
    const int16_t* src1, int32_t src1Step, const int16_t* src2, int32_t src2Step, NuqSize roiSize,
    double* quotient);
NUQI_API NuqStatus nuqiNormRel_Inf_16s_C3R(
    const int16_t* src1, int32_t src1Step, const int16_t* src2, int32_t src2Step, NuqSize roiSize,
    double* quotient);
NUQI_API NuqStatus nuqiNormRel_Inf_16s_C4R(
    const int16_t* src1, int32_t src1Step, const int16_t* src2, int32_t src2Step, NuqSize roiSize,
    double* quotient);
NUQI_API NuqStatus nuqiNormRel_Inf_32f_C1R(
    const float* src1, int32_t src1Step, const float* src2, int32_t src2Step, NuqSize roiSize,
    double* quotient);
NUQI_API NuqStatus nuqiNormRel_Inf_32f_C3R(
    const float* src1, int32_t src1Step, const float* src2, int32_t src2Step, NuqSize roiSize,
    double* quotient);
NUQI_API NuqStatus nuqiNormRel_Inf_32f_C4R(
    const float* src1, int32_t src1Step, const float* src2, int32_t src2Step, NuqSize roiSize,
    double* quotient);

NUQI_API NuqStatus nuqiNormRel_L1_8u_C1R(
    const uint8_t* src1, int32_t src1Step, const uint8_t* src2, int32_t src2Step, NuqSize roiSize,
    double* quotient);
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
NUQI_API NuqStatus nuqiNormRel_L1_16s_C1R(
    const int16_t* src1, int32_t src1Step, const int16_t* src2, int32_t src2Step, NuqSize roiSize,
    double* quotient);
NUQI_API NuqStatus nuqiNormRel_L1_16s_C3R(
    const int16_t* src1, int32_t src1Step, const int16_t* src2, int32_t src2Step, NuqSize roiSize,
    double* quotient);
NUQI_API NuqStatus nuqiNormRel_L1_16s_C4R(
    const int16_t* src1, int32_t src1Step, const int16_t* src2, int32_t src2Step, NuqSize roiSize,
    double* quotient);
NUQI_API NuqStatus nuqiNormRel_L1_32f_C1R(
    const float* src1, int32_t src1Step, const float* src2, int32_t src2Step, NuqSize roiSize,
    double* quotient, NuqHint hint);
NUQI_API NuqStatus nuqiNormRel_L1_32f_C3R(
    const float* src1, int32_t src1Step, const float* src2, int32_t src2Step, NuqSize roiSize,
    double* quotient, NuqHint hint);
NUQI_API NuqStatus nuqiNormRel_L1_32f_C4R(
    const float* src1, int32_t src1Step, const float* src2, int32_t src2Step, NuqSize roiSize,
    double* quotient, NuqHint hint);

NUQI_API NuqStatus nuqiNormRel_L2_8u_C1R(
    const uint8_t* src1, int32_t src1Step, const uint8_t* src2, int32_t src2Step, NuqSize roiSize,
    double* quotient);
NUQI_API NuqStatus nuqiNormRel_L2_8u_C3R(
    const uint8_t* src1, int32_t src1Step, const uint8_t* src2, int32_t src2Step, NuqSize roiSize,
    double* quotient);
NUQI_API NuqStatus nuqiNormRel_L2_8u_C4R(
    const uint8_t* src1, int32_t src1Step, const uint8_t* src2, int32_t src2Step, NuqSize roiSize,
    double* quotient);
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
