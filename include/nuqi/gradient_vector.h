/* Gradients as vectors: for each pixel how the image changes to the side (gx) and downwards (gy),
 * how long that vector is, and its angle in radians, atan2(gy, gx). Each of the four images can be
 * left out with a null pointer. The length is |gx| + |gy| with nuqNormL1, and the root of gx^2 +
 * gy^2 with nuqNormL2.
 *
 * gy grows with an image that grows downwards. gx is positive where the image falls to the right
 * for Prewitt and Sobel, and where it grows for Scharr. The weights are those of
 * <nuqi/derivative.h>. Nothing is scaled. Of three channels the one whose gradient is longest by
 * nuqNormL2 counts, whatever normType; their borderValue needs an address with every border. Sobel
 * has masks of 3 x 3 and 5 x 5 pixels, the others of 3 x 3.
 *
 * nuqiFilterSobel computes the lengths alone, and doesn't take nuqBorderMirror. The results must
 * not overlap the source. */
#ifndef NUQI_GRADIENT_VECTOR_H
#define NUQI_GRADIENT_VECTOR_H

#include <nuqi/types.h>

#ifdef __cplusplus
extern "C" {
#endif

NUQI_API NuqStatus nuqiGradientVectorGetBufferSize(
    NuqSize roiSize, NuqMaskSize maskSize, NuqDataType dataType, int32_t numChannels,
    int32_t* bufferSize);

NUQI_API NuqStatus nuqiGradientVectorPrewitt_8u16s_C1R(
    const uint8_t* src, int32_t srcStep, int16_t* gx, int32_t gxStep, int16_t* gy, int32_t gyStep,
    int16_t* magnitude, int32_t magnitudeStep, float* angle, int32_t angleStep, NuqSize roiSize,
    NuqMaskSize maskSize, NuqNormType normType, NuqBorderType borderType, uint8_t borderValue,
    void* buffer);
NUQI_API NuqStatus nuqiGradientVectorPrewitt_8u16s_C3C1R(
    const uint8_t* src, int32_t srcStep, int16_t* gx, int32_t gxStep, int16_t* gy, int32_t gyStep,
    int16_t* magnitude, int32_t magnitudeStep, float* angle, int32_t angleStep, NuqSize roiSize,
    NuqMaskSize maskSize, NuqNormType normType, NuqBorderType borderType,
    const uint8_t* borderValue, void* buffer);
NUQI_API NuqStatus nuqiGradientVectorPrewitt_16s32f_C1R(
    const int16_t* src, int32_t srcStep, float* gx, int32_t gxStep, float* gy, int32_t gyStep,
    float* magnitude, int32_t magnitudeStep, float* angle, int32_t angleStep, NuqSize roiSize,
    NuqMaskSize maskSize, NuqNormType normType, NuqBorderType borderType, int16_t borderValue,
    void* buffer);
NUQI_API NuqStatus nuqiGradientVectorPrewitt_16s32f_C3C1R(
    const int16_t* src, int32_t srcStep, float* gx, int32_t gxStep, float* gy, int32_t gyStep,
    float* magnitude, int32_t magnitudeStep, float* angle, int32_t angleStep, NuqSize roiSize,
    NuqMaskSize maskSize, NuqNormType normType, NuqBorderType borderType,
    const int16_t* borderValue, void* buffer);
NUQI_API NuqStatus nuqiGradientVectorPrewitt_16u32f_C1R(
    const uint16_t* src, int32_t srcStep, float* gx, int32_t gxStep, float* gy, int32_t gyStep,
    float* magnitude, int32_t magnitudeStep, float* angle, int32_t angleStep, NuqSize roiSize,
    NuqMaskSize maskSize, NuqNormType normType, NuqBorderType borderType, uint16_t borderValue,
    void* buffer);
NUQI_API NuqStatus nuqiGradientVectorPrewitt_16u32f_C3C1R(
    const uint16_t* src, int32_t srcStep, float* gx, int32_t gxStep, float* gy, int32_t gyStep,
    float* magnitude, int32_t magnitudeStep, float* angle, int32_t angleStep, NuqSize roiSize,
    NuqMaskSize maskSize, NuqNormType normType, NuqBorderType borderType,
    const uint16_t* borderValue, void* buffer);
NUQI_API NuqStatus nuqiGradientVectorPrewitt_32f_C1R(
    const float* src, int32_t srcStep, float* gx, int32_t gxStep, float* gy, int32_t gyStep,
    float* magnitude, int32_t magnitudeStep, float* angle, int32_t angleStep, NuqSize roiSize,
    NuqMaskSize maskSize, NuqNormType normType, NuqBorderType borderType, float borderValue,
    void* buffer);
NUQI_API NuqStatus nuqiGradientVectorPrewitt_32f_C3C1R(
    const float* src, int32_t srcStep, float* gx, int32_t gxStep, float* gy, int32_t gyStep,
    float* magnitude, int32_t magnitudeStep, float* angle, int32_t angleStep, NuqSize roiSize,
    NuqMaskSize maskSize, NuqNormType normType, NuqBorderType borderType, const float* borderValue,
    void* buffer);

NUQI_API NuqStatus nuqiGradientVectorScharr_8u16s_C1R(
    const uint8_t* src, int32_t srcStep, int16_t* gx, int32_t gxStep, int16_t* gy, int32_t gyStep,
    int16_t* magnitude, int32_t magnitudeStep, float* angle, int32_t angleStep, NuqSize roiSize,
    NuqMaskSize maskSize, NuqNormType normType, NuqBorderType borderType, uint8_t borderValue,
    void* buffer);
NUQI_API NuqStatus nuqiGradientVectorScharr_8u16s_C3C1R(
    const uint8_t* src, int32_t srcStep, int16_t* gx, int32_t gxStep, int16_t* gy, int32_t gyStep,
    int16_t* magnitude, int32_t magnitudeStep, float* angle, int32_t angleStep, NuqSize roiSize,
    NuqMaskSize maskSize, NuqNormType normType, NuqBorderType borderType,
    const uint8_t* borderValue, void* buffer);
NUQI_API NuqStatus nuqiGradientVectorScharr_16s32f_C1R(
    const int16_t* src, int32_t srcStep, float* gx, int32_t gxStep, float* gy, int32_t gyStep,
    float* magnitude, int32_t magnitudeStep, float* angle, int32_t angleStep, NuqSize roiSize,
    NuqMaskSize maskSize, NuqNormType normType, NuqBorderType borderType, int16_t borderValue,
    void* buffer);
NUQI_API NuqStatus nuqiGradientVectorScharr_16s32f_C3C1R(
    const int16_t* src, int32_t srcStep, float* gx, int32_t gxStep, float* gy, int32_t gyStep,
    float* magnitude, int32_t magnitudeStep, float* angle, int32_t angleStep, NuqSize roiSize,
    NuqMaskSize maskSize, NuqNormType normType, NuqBorderType borderType,
    const int16_t* borderValue, void* buffer);
NUQI_API NuqStatus nuqiGradientVectorScharr_16u32f_C1R(
    const uint16_t* src, int32_t srcStep, float* gx, int32_t gxStep, float* gy, int32_t gyStep,
    float* magnitude, int32_t magnitudeStep, float* angle, int32_t angleStep, NuqSize roiSize,
    NuqMaskSize maskSize, NuqNormType normType, NuqBorderType borderType, uint16_t borderValue,
    void* buffer);
NUQI_API NuqStatus nuqiGradientVectorScharr_16u32f_C3C1R(
    const uint16_t* src, int32_t srcStep, float* gx, int32_t gxStep, float* gy, int32_t gyStep,
    float* magnitude, int32_t magnitudeStep, float* angle, int32_t angleStep, NuqSize roiSize,
    NuqMaskSize maskSize, NuqNormType normType, NuqBorderType borderType,
    const uint16_t* borderValue, void* buffer);
NUQI_API NuqStatus nuqiGradientVectorScharr_32f_C1R(
    const float* src, int32_t srcStep, float* gx, int32_t gxStep, float* gy, int32_t gyStep,
    float* magnitude, int32_t magnitudeStep, float* angle, int32_t angleStep, NuqSize roiSize,
    NuqMaskSize maskSize, NuqNormType normType, NuqBorderType borderType, float borderValue,
    void* buffer);
NUQI_API NuqStatus nuqiGradientVectorScharr_32f_C3C1R(
    const float* src, int32_t srcStep, float* gx, int32_t gxStep, float* gy, int32_t gyStep,
    float* magnitude, int32_t magnitudeStep, float* angle, int32_t angleStep, NuqSize roiSize,
    NuqMaskSize maskSize, NuqNormType normType, NuqBorderType borderType, const float* borderValue,
    void* buffer);

NUQI_API NuqStatus nuqiGradientVectorSobel_8u16s_C1R(
    const uint8_t* src, int32_t srcStep, int16_t* gx, int32_t gxStep, int16_t* gy, int32_t gyStep,
    int16_t* magnitude, int32_t magnitudeStep, float* angle, int32_t angleStep, NuqSize roiSize,
    NuqMaskSize maskSize, NuqNormType normType, NuqBorderType borderType, uint8_t borderValue,
    void* buffer);
NUQI_API NuqStatus nuqiGradientVectorSobel_8u16s_C3C1R(
    const uint8_t* src, int32_t srcStep, int16_t* gx, int32_t gxStep, int16_t* gy, int32_t gyStep,
    int16_t* magnitude, int32_t magnitudeStep, float* angle, int32_t angleStep, NuqSize roiSize,
    NuqMaskSize maskSize, NuqNormType normType, NuqBorderType borderType,
    const uint8_t* borderValue, void* buffer);
NUQI_API NuqStatus nuqiGradientVectorSobel_16s32f_C1R(
    const int16_t* src, int32_t srcStep, float* gx, int32_t gxStep, float* gy, int32_t gyStep,
    float* magnitude, int32_t magnitudeStep, float* angle, int32_t angleStep, NuqSize roiSize,
    NuqMaskSize maskSize, NuqNormType normType, NuqBorderType borderType, int16_t borderValue,
    void* buffer);
NUQI_API NuqStatus nuqiGradientVectorSobel_16s32f_C3C1R(
    const int16_t* src, int32_t srcStep, float* gx, int32_t gxStep, float* gy, int32_t gyStep,
    float* magnitude, int32_t magnitudeStep, float* angle, int32_t angleStep, NuqSize roiSize,
    NuqMaskSize maskSize, NuqNormType normType, NuqBorderType borderType,
    const int16_t* borderValue, void* buffer);
NUQI_API NuqStatus nuqiGradientVectorSobel_16u32f_C1R(
    const uint16_t* src, int32_t srcStep, float* gx, int32_t gxStep, float* gy, int32_t gyStep,
    float* magnitude, int32_t magnitudeStep, float* angle, int32_t angleStep, NuqSize roiSize,
    NuqMaskSize maskSize, NuqNormType normType, NuqBorderType borderType, uint16_t borderValue,
    void* buffer);
NUQI_API NuqStatus nuqiGradientVectorSobel_16u32f_C3C1R(
    const uint16_t* src, int32_t srcStep, float* gx, int32_t gxStep, float* gy, int32_t gyStep,
    float* magnitude, int32_t magnitudeStep, float* angle, int32_t angleStep, NuqSize roiSize,
    NuqMaskSize maskSize, NuqNormType normType, NuqBorderType borderType,
    const uint16_t* borderValue, void* buffer);
NUQI_API NuqStatus nuqiGradientVectorSobel_32f_C1R(
    const float* src, int32_t srcStep, float* gx, int32_t gxStep, float* gy, int32_t gyStep,
    float* magnitude, int32_t magnitudeStep, float* angle, int32_t angleStep, NuqSize roiSize,
    NuqMaskSize maskSize, NuqNormType normType, NuqBorderType borderType, float borderValue,
    void* buffer);
NUQI_API NuqStatus nuqiGradientVectorSobel_32f_C3C1R(
    const float* src, int32_t srcStep, float* gx, int32_t gxStep, float* gy, int32_t gyStep,
    float* magnitude, int32_t magnitudeStep, float* angle, int32_t angleStep, NuqSize roiSize,
    NuqMaskSize maskSize, NuqNormType normType, NuqBorderType borderType, const float* borderValue,
    void* buffer);

NUQI_API NuqStatus nuqiFilterSobelGetBufferSize(
    NuqSize roiSize, NuqMaskSize maskSize, NuqNormType normType, NuqDataType srcDataType,
    NuqDataType dstDataType, int32_t numChannels, int32_t* bufferSize);
NUQI_API NuqStatus nuqiFilterSobel_8u16s_C1R(
    const uint8_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqMaskSize maskSize, NuqNormType normType, NuqBorderType borderType, uint8_t borderValue,
    void* buffer);
NUQI_API NuqStatus nuqiFilterSobel_16s32f_C1R(
    const int16_t* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize,
    NuqMaskSize maskSize, NuqNormType normType, NuqBorderType borderType, int16_t borderValue,
    void* buffer);
NUQI_API NuqStatus nuqiFilterSobel_16u32f_C1R(
    const uint16_t* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize,
    NuqMaskSize maskSize, NuqNormType normType, NuqBorderType borderType, uint16_t borderValue,
    void* buffer);
NUQI_API NuqStatus nuqiFilterSobel_32f_C1R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize,
    NuqMaskSize maskSize, NuqNormType normType, NuqBorderType borderType, float borderValue,
    void* buffer);

#ifdef __cplusplus
}
#endif

#endif
