/* Gradient vectors: for each pixel, the derivatives gx (from column to column) and gy (from row to
 * row), the magnitude of the vector, and its angle atan2(gy, gx) in radians. Each of these four
 * results can be omitted with a null pointer.
 *
 * The magnitude is |gx| + |gy| with nuqNormL1, and sqrt(gx^2 + gy^2) with nuqNormL2. gy is positive
 * where values increase downwards. gx is positive where values increase to the right for Scharr,
 * and where they decrease for Prewitt and Sobel. The weights are those of <nuqi/derivative.h>, and
 * results aren't scaled. Sobel takes masks of 3 x 3 and 5 x 5 pixels, the others only 3 x 3.
 *
 * With three channels, each pixel gets the gradient of the channel where its nuqNormL2 magnitude is
 * largest, whatever normType is. borderValue must then not be null, whatever borderType is.
 *
 * Query the size of the work buffer for the type and the number of channels of the source. The
 * results must not overlap the source.
 *
 * nuqiFilterSobel computes only the magnitude, and doesn't take nuqBorderMirror. */
#ifndef NUQI_GRADIENT_VECTOR_H
#define NUQI_GRADIENT_VECTOR_H

#include <nuqi/types.h>

#ifdef __cplusplus
extern "C" {
#endif

/* The query takes no operator, norm or border type, so one answer serves Prewitt, Scharr and Sobel
   alike for the same region, mask, source type and channel count. dataType is the type of the
   source pixels, such as 8u for the 8u16s forms, and numChannels is 3 for the C3C1R forms,
   although their results have one channel. */
NUQI_API NuqStatus nuqiGradientVectorGetBufferSize(
    NuqSize roiSize, NuqMaskSize maskSize, NuqDataType dataType, int32_t numChannels,
    int32_t* bufferSize);

/* With the usual weights 1 1 1, gx and gy stay within 3 * 255 = 765 and the nuqNormL1 magnitude
   within 1530, so int16_t holds them without overflow. angle has float elements, so its rows need
   twice the bytes of the gx rows and a step of their own. */
NUQI_API NuqStatus nuqiGradientVectorPrewitt_8u16s_C1R(
    const uint8_t* src, int32_t srcStep, int16_t* gx, int32_t gxStep, int16_t* gy, int32_t gyStep,
    int16_t* magnitude, int32_t magnitudeStep, float* angle, int32_t angleStep, NuqSize roiSize,
    NuqMaskSize maskSize, NuqNormType normType, NuqBorderType borderType, uint8_t borderValue,
    void* buffer);
/* Take channels with the gradients (30, 0), (20, 20) and (0, -25). Their nuqNormL2 magnitudes are
   30, 28.3 and 25, so the first channel is used. With nuqNormL1 the magnitude written is then 30,
   although the second channel would have given 40. */
NUQI_API NuqStatus nuqiGradientVectorPrewitt_8u16s_C3C1R(
    const uint8_t* src, int32_t srcStep, int16_t* gx, int32_t gxStep, int16_t* gy, int32_t gyStep,
    int16_t* magnitude, int32_t magnitudeStep, float* angle, int32_t angleStep, NuqSize roiSize,
    NuqMaskSize maskSize, NuqNormType normType, NuqBorderType borderType,
    const uint8_t* borderValue, void* buffer);
/* The results are floats because 3 * 65535 = 196605, the largest difference that three rows can
   add up to, is beyond 16 bits. Floats represent integers exactly up to 2^24, so gx and gy of this
   size need no rounding. */
NUQI_API NuqStatus nuqiGradientVectorPrewitt_16s32f_C1R(
    const int16_t* src, int32_t srcStep, float* gx, int32_t gxStep, float* gy, int32_t gyStep,
    float* magnitude, int32_t magnitudeStep, float* angle, int32_t angleStep, NuqSize roiSize,
    NuqMaskSize maskSize, NuqNormType normType, NuqBorderType borderType, int16_t borderValue,
    void* buffer);
/* The results of one pixel belong to the same channel, so they agree with each other. Neighbouring
   pixels can use different channels, so the gx image as a whole isn't the derivative of any single
   channel. */
NUQI_API NuqStatus nuqiGradientVectorPrewitt_16s32f_C3C1R(
    const int16_t* src, int32_t srcStep, float* gx, int32_t gxStep, float* gy, int32_t gyStep,
    float* magnitude, int32_t magnitudeStep, float* angle, int32_t angleStep, NuqSize roiSize,
    NuqMaskSize maskSize, NuqNormType normType, NuqBorderType borderType,
    const int16_t* borderValue, void* buffer);
/* The results are signed although the source isn't. Where values rise by 10 per column, the outer
   columns of the mask differ by 20, and gx is 3 * -20 = -60. gy is 0 there, so the vector points
   to pi and not to 0. */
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
/* Doubling the source values doubles gx, gy and the magnitude but leaves the angle as it is.
   Thresholds for the magnitude therefore have to follow the range of the source, such as 0 to 1 or
   0 to 255. */
NUQI_API NuqStatus nuqiGradientVectorPrewitt_32f_C1R(
    const float* src, int32_t srcStep, float* gx, int32_t gxStep, float* gy, int32_t gyStep,
    float* magnitude, int32_t magnitudeStep, float* angle, int32_t angleStep, NuqSize roiSize,
    NuqMaskSize maskSize, NuqNormType normType, NuqBorderType borderType, float borderValue,
    void* buffer);
/* Channels compete by magnitude, so they should share one scale. A channel that holds 0 to 255
   beside two that hold 0 to 1 would win at nearly every edge. */
NUQI_API NuqStatus nuqiGradientVectorPrewitt_32f_C3C1R(
    const float* src, int32_t srcStep, float* gx, int32_t gxStep, float* gy, int32_t gyStep,
    float* magnitude, int32_t magnitudeStep, float* angle, int32_t angleStep, NuqSize roiSize,
    NuqMaskSize maskSize, NuqNormType normType, NuqBorderType borderType, const float* borderValue,
    void* buffer);

/* With the usual weights 3 10 3, gx and gy stay within 16 * 255 = 4080 and the nuqNormL1 magnitude
   within 8160. The weights of Sobel with 3 x 3 pixels add up to 4, so a threshold made for it has
   to be about four times as large here. */
NUQI_API NuqStatus nuqiGradientVectorScharr_8u16s_C1R(
    const uint8_t* src, int32_t srcStep, int16_t* gx, int32_t gxStep, int16_t* gy, int32_t gyStep,
    int16_t* magnitude, int32_t magnitudeStep, float* angle, int32_t angleStep, NuqSize roiSize,
    NuqMaskSize maskSize, NuqNormType normType, NuqBorderType borderType, uint8_t borderValue,
    void* buffer);
/* The opposite sign of gx has no influence on which channel is chosen, as magnitudes ignore signs.
   It does mirror the angle: a direction that Sobel reports as (-40, 40), or 3 * pi / 4, is in the
   quadrant of pi / 4 here. */
NUQI_API NuqStatus nuqiGradientVectorScharr_8u16s_C3C1R(
    const uint8_t* src, int32_t srcStep, int16_t* gx, int32_t gxStep, int16_t* gy, int32_t gyStep,
    int16_t* magnitude, int32_t magnitudeStep, float* angle, int32_t angleStep, NuqSize roiSize,
    NuqMaskSize maskSize, NuqNormType normType, NuqBorderType borderType,
    const uint8_t* borderValue, void* buffer);
/* Results reach 16 * 65535 = 1048560 in size, for which floats are still exact. Only a nuqNormL2
   magnitude and the angle need rounding. */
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
/* Where values rise by 10 per column, gx is 16 * 20 = 320 and the angle is 0. Sobel with 3 x 3
   pixels gives -80 and an angle of pi for the same pixels, so code that uses the angle must know
   which operator made it. */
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
/* Floats near 1e8 are 8 apart, so a source with such a large offset can't hold fainter edges.
   Subtract the offset before the values are stored as floats. */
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

/* With the usual weights, 3 x 3 pixels give gx and gy within 4 * 255 = 1020. Those of 5 x 5 pixels
   give up to 48 * 255 = 12240, and a nuqNormL1 magnitude of at most 24480, which still fits into
   int16_t. */
NUQI_API NuqStatus nuqiGradientVectorSobel_8u16s_C1R(
    const uint8_t* src, int32_t srcStep, int16_t* gx, int32_t gxStep, int16_t* gy, int32_t gyStep,
    int16_t* magnitude, int32_t magnitudeStep, float* angle, int32_t angleStep, NuqSize roiSize,
    NuqMaskSize maskSize, NuqNormType normType, NuqBorderType borderType, uint8_t borderValue,
    void* buffer);
/* Changing the mask changes the scale of the results. Where values rise by 3 per column, gx is -24
   with 3 x 3 pixels and -384 with 5 x 5, which is 16 times as much. */
NUQI_API NuqStatus nuqiGradientVectorSobel_8u16s_C3C1R(
    const uint8_t* src, int32_t srcStep, int16_t* gx, int32_t gxStep, int16_t* gy, int32_t gyStep,
    int16_t* magnitude, int32_t magnitudeStep, float* angle, int32_t angleStep, NuqSize roiSize,
    NuqMaskSize maskSize, NuqNormType normType, NuqBorderType borderType,
    const uint8_t* borderValue, void* buffer);
/* Even with 5 x 5 pixels, gx and gy stay within 48 * 65535 = 3145680. This is below 2^24, so
   floats hold them exactly. */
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

/* Unlike nuqiGradientVectorGetBufferSize, this query also depends on the norm and on the type of
   the result. The two aren't interchangeable, even for the same region and mask. numChannels is 1
   for the filters below. */
NUQI_API NuqStatus nuqiFilterSobelGetBufferSize(
    NuqSize roiSize, NuqMaskSize maskSize, NuqNormType normType, NuqDataType srcDataType,
    NuqDataType dstDataType, int32_t numChannels, int32_t* bufferSize);
/* The magnitude doesn't depend on the sign of gx: with gx = -30 and gy = 40, dst gets 70 for
   nuqNormL1 and 50 for nuqNormL2. A nuqNormL2 result such as sqrt(2) loses its fraction in
   int16_t. */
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
/* dst has the scale of the source times the sum of the weights. For values from 0 to 1 and 3 x 3
   pixels, the nuqNormL1 result can exceed 1 but not 8. */
NUQI_API NuqStatus nuqiFilterSobel_32f_C1R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize,
    NuqMaskSize maskSize, NuqNormType normType, NuqBorderType borderType, float borderValue,
    void* buffer);

#ifdef __cplusplus
}
#endif

#endif
