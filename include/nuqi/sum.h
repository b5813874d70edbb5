/* The sum and the mean of an image, channel by channel. C1 forms write one double, C3 forms three,
 * C4 forms four. Steps may be negative.
 *
 * Sums of integers are exact up to 2^53. For floats use nuqHintAccurate: with other hints, results
 * of large images can be far off.
 *
 * To sum only the pixels under a mask, first copy them into an image of zeros with the C1MR form of
 * nuqiCopy. The variance is norm * norm / pixels - mean * mean, where norm is the result of
 * nuqiNorm_L2, and pixels the number of pixels. Rounding can make it slightly negative. */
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
