/* Generated images that show the effect of an operation on every frequency, direction and value.
 *
 * nuqiImageJaehne draws rings around the centre that get finer outwards: the sine of the squared
 * distance. It covers the full range of unsigned types, -16384 to 16384 for 16s, and 0 to 1 for
 * 32f. nuqiImageRamp draws offset + slope * t, where t is the column (nuqAxisHorizontal), the row
 * (nuqAxisVertical) or their product (nuqAxisBoth). With any other axis it draws nothing. Integer
 * results are rounded and saturated.
 *
 * All channels of a pixel get the same value. AC4 forms leave the fourth channel of the destination
 * unchanged.
 *
 * The rings differ slightly between processors of different vendors, in all types. Along the rows
 * of a ramp, rounding errors accumulate to about a millionth of the value in 1000 columns. */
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
