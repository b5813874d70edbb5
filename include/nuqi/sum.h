/* The sum and the mean of an image's elements, channel by channel: one double for C1, three for C3,
 * four for C4. Steps may be negative.
 *
 * Sums of integers are exact up to 2^53. For floats take nuqHintAccurate: with other hints, results
 * of large images can be far off.
 *
 * For the sum under a mask, first copy the pixels into an image of zeros with nuqiCopy's form C1MR.
 * The variance is norm * norm / pixels - mean * mean, with nuqiNorm_L2's norm; rounding can bring
 * it below 0. */
#ifndef NUQI_SUM_H
#define NUQI_SUM_H

#include <nuqi/types.h>

#ifdef __cplusplus
extern "C" {
#endif

NUQI_API NuqStatus
nuqiSum_8u_C1R(const uint8_t* src, int32_t srcStep, NuqSize roiSize, double* sum);
NUQI_API NuqStatus
nuqiSum_8u_C3R(const uint8_t* src, int32_t srcStep, NuqSize roiSize, double* sum);
NUQI_API NuqStatus
nuqiSum_8u_C4R(const uint8_t* src, int32_t srcStep, NuqSize roiSize, double* sum);
NUQI_API NuqStatus
nuqiSum_16u_C1R(const uint16_t* src, int32_t srcStep, NuqSize roiSize, double* sum);
NUQI_API NuqStatus
nuqiSum_16u_C3R(const uint16_t* src, int32_t srcStep, NuqSize roiSize, double* sum);
NUQI_API NuqStatus
nuqiSum_16u_C4R(const uint16_t* src, int32_t srcStep, NuqSize roiSize, double* sum);
NUQI_API NuqStatus
nuqiSum_16s_C1R(const int16_t* src, int32_t srcStep, NuqSize roiSize, double* sum);
NUQI_API NuqStatus
nuqiSum_16s_C3R(const int16_t* src, int32_t srcStep, NuqSize roiSize, double* sum);
NUQI_API NuqStatus
nuqiSum_16s_C4R(const int16_t* src, int32_t srcStep, NuqSize roiSize, double* sum);
NUQI_API NuqStatus
nuqiSum_32f_C1R(const float* src, int32_t srcStep, NuqSize roiSize, double* sum, NuqHint hint);
NUQI_API NuqStatus
nuqiSum_32f_C3R(const float* src, int32_t srcStep, NuqSize roiSize, double* sum, NuqHint hint);
NUQI_API NuqStatus
nuqiSum_32f_C4R(const float* src, int32_t srcStep, NuqSize roiSize, double* sum, NuqHint hint);

NUQI_API NuqStatus
nuqiMean_8u_C1R(const uint8_t* src, int32_t srcStep, NuqSize roiSize, double* mean);
NUQI_API NuqStatus
nuqiMean_8u_C3R(const uint8_t* src, int32_t srcStep, NuqSize roiSize, double* mean);
NUQI_API NuqStatus
nuqiMean_8u_C4R(const uint8_t* src, int32_t srcStep, NuqSize roiSize, double* mean);
NUQI_API NuqStatus
nuqiMean_16u_C1R(const uint16_t* src, int32_t srcStep, NuqSize roiSize, double* mean);
NUQI_API NuqStatus
nuqiMean_16u_C3R(const uint16_t* src, int32_t srcStep, NuqSize roiSize, double* mean);
NUQI_API NuqStatus
nuqiMean_16u_C4R(const uint16_t* src, int32_t srcStep, NuqSize roiSize, double* mean);
NUQI_API NuqStatus
nuqiMean_16s_C1R(const int16_t* src, int32_t srcStep, NuqSize roiSize, double* mean);
NUQI_API NuqStatus
nuqiMean_16s_C3R(const int16_t* src, int32_t srcStep, NuqSize roiSize, double* mean);
NUQI_API NuqStatus
nuqiMean_16s_C4R(const int16_t* src, int32_t srcStep, NuqSize roiSize, double* mean);
NUQI_API NuqStatus
nuqiMean_32f_C1R(const float* src, int32_t srcStep, NuqSize roiSize, double* mean, NuqHint hint);
NUQI_API NuqStatus
nuqiMean_32f_C3R(const float* src, int32_t srcStep, NuqSize roiSize, double* mean, NuqHint hint);
NUQI_API NuqStatus
nuqiMean_32f_C4R(const float* src, int32_t srcStep, NuqSize roiSize, double* mean, NuqHint hint);

#ifdef __cplusplus
}
#endif

#endif
