/* Generated images that show what an operation does to every frequency, direction and value.
 *
 * nuqiImageJaehne draws rings around the centre that get finer outwards, the sine of the squared
 * distance, which 32f has from 0 to 1 and 16s from -16384 to 16384. nuqiImageRamp draws offset +
 * slope * t: t is the column (nuqAxisHorizontal), the row (nuqAxisVertical) or their product
 * (nuqAxisBoth); integers are rounded and saturated, and any other axis draws nothing. Along a row,
 * rounding adds up to about a millionth of a value in 1000 columns.
 *
 * All channels of a pixel get the same value. AC4 forms leave the fourth one as it is. Rings differ
 * slightly between makers of processors, in every type. */
#ifndef NUQI_TEST_IMAGES_H
#define NUQI_TEST_IMAGES_H

#include <nuqi/types.h>

#ifdef __cplusplus
extern "C" {
#endif

NUQI_API NuqStatus nuqiImageJaehne_8u_C1R(uint8_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiImageJaehne_8u_C3R(uint8_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiImageJaehne_8u_C4R(uint8_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiImageJaehne_8u_AC4R(uint8_t* dst, int32_t dstStep, NuqSize roiSize);

NUQI_API NuqStatus nuqiImageJaehne_16u_C1R(uint16_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiImageJaehne_16u_C3R(uint16_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiImageJaehne_16u_C4R(uint16_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiImageJaehne_16u_AC4R(uint16_t* dst, int32_t dstStep, NuqSize roiSize);

NUQI_API NuqStatus nuqiImageJaehne_16s_C1R(int16_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiImageJaehne_16s_C3R(int16_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiImageJaehne_16s_C4R(int16_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiImageJaehne_16s_AC4R(int16_t* dst, int32_t dstStep, NuqSize roiSize);

NUQI_API NuqStatus nuqiImageJaehne_32f_C1R(float* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiImageJaehne_32f_C3R(float* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiImageJaehne_32f_C4R(float* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiImageJaehne_32f_AC4R(float* dst, int32_t dstStep, NuqSize roiSize);

NUQI_API NuqStatus nuqiImageRamp_8u_C1R(
    uint8_t* dst, int32_t dstStep, NuqSize roiSize, float offset, float slope, NuqAxis axis);
NUQI_API NuqStatus nuqiImageRamp_8u_C3R(
    uint8_t* dst, int32_t dstStep, NuqSize roiSize, float offset, float slope, NuqAxis axis);
NUQI_API NuqStatus nuqiImageRamp_8u_C4R(
    uint8_t* dst, int32_t dstStep, NuqSize roiSize, float offset, float slope, NuqAxis axis);
NUQI_API NuqStatus nuqiImageRamp_8u_AC4R(
    uint8_t* dst, int32_t dstStep, NuqSize roiSize, float offset, float slope, NuqAxis axis);

NUQI_API NuqStatus nuqiImageRamp_16u_C1R(
    uint16_t* dst, int32_t dstStep, NuqSize roiSize, float offset, float slope, NuqAxis axis);
NUQI_API NuqStatus nuqiImageRamp_16u_C3R(
    uint16_t* dst, int32_t dstStep, NuqSize roiSize, float offset, float slope, NuqAxis axis);
NUQI_API NuqStatus nuqiImageRamp_16u_C4R(
    uint16_t* dst, int32_t dstStep, NuqSize roiSize, float offset, float slope, NuqAxis axis);
NUQI_API NuqStatus nuqiImageRamp_16u_AC4R(
    uint16_t* dst, int32_t dstStep, NuqSize roiSize, float offset, float slope, NuqAxis axis);

NUQI_API NuqStatus nuqiImageRamp_16s_C1R(
    int16_t* dst, int32_t dstStep, NuqSize roiSize, float offset, float slope, NuqAxis axis);
NUQI_API NuqStatus nuqiImageRamp_16s_C3R(
    int16_t* dst, int32_t dstStep, NuqSize roiSize, float offset, float slope, NuqAxis axis);
NUQI_API NuqStatus nuqiImageRamp_16s_C4R(
    int16_t* dst, int32_t dstStep, NuqSize roiSize, float offset, float slope, NuqAxis axis);
NUQI_API NuqStatus nuqiImageRamp_16s_AC4R(
    int16_t* dst, int32_t dstStep, NuqSize roiSize, float offset, float slope, NuqAxis axis);

NUQI_API NuqStatus nuqiImageRamp_32f_C1R(
    float* dst, int32_t dstStep, NuqSize roiSize, float offset, float slope, NuqAxis axis);
NUQI_API NuqStatus nuqiImageRamp_32f_C3R(
    float* dst, int32_t dstStep, NuqSize roiSize, float offset, float slope, NuqAxis axis);
NUQI_API NuqStatus nuqiImageRamp_32f_C4R(
    float* dst, int32_t dstStep, NuqSize roiSize, float offset, float slope, NuqAxis axis);
NUQI_API NuqStatus nuqiImageRamp_32f_AC4R(
    float* dst, int32_t dstStep, NuqSize roiSize, float offset, float slope, NuqAxis axis);

#ifdef __cplusplus
}
#endif

#endif
