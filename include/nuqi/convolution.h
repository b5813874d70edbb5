/* The convolution of two images, channel by channel: each result is the sum of the products of one
 * image's pixels with those of the other, which is rotated by 180 degrees and shifted.
 *
 * algType is an algorithm (nuqAlgorithmAuto, nuqAlgorithmDirect or nuqAlgorithmFft) combined with a
 * shape. With nuqShapeFull, there is a result wherever the images overlap: W1 + W2 - 1 columns, and
 * rows likewise. With nuqShapeValid, there is one wherever the smaller image lies completely within
 * the other: |W1 - W2| + 1 columns, and rows likewise. One image must then fit into the other.
 * Query the size of the work buffer for the same sizes, type, number of channels and algType. The
 * destination must not overlap the sources.
 *
 * Integer sums are divided by divisor, rounded and saturated. With a 1 x 1 image of one channel,
 * the fraction may be truncated instead. Sums of 16s images are floats: where large products cancel
 * out, a rounding error remains. Fourier transforms, which nuqAlgorithmAuto uses unless one of the
 * images is small, spread a NaN or an infinity over a block of results. Their rounding errors reach
 * a millionth of the largest result that the absolute values of all pixels would give. */
#ifndef NUQI_CONVOLUTION_H
#define NUQI_CONVOLUTION_H

#include <nuqi/types.h>

#ifdef __cplusplus
extern "C" {
#endif

/* For 8u, 16s and 32f images with 1, 3 or 4 channels. */
NUQI_API NuqStatus nuqiConvGetBufferSize(
    NuqSize src1Size, NuqSize src2Size, NuqDataType dataType, int32_t numChannels,
    NuqAlgorithmType algType, int32_t* bufferSize);

NUQI_API NuqStatus nuqiConv_8u_C1R(
    const uint8_t* src1, int32_t src1Step, NuqSize src1Size, const uint8_t* src2, int32_t src2Step,
    NuqSize src2Size, uint8_t* dst, int32_t dstStep, int32_t divisor, NuqAlgorithmType algType,
    void* buffer);
NUQI_API NuqStatus nuqiConv_8u_C3R(
    const uint8_t* src1, int32_t src1Step, NuqSize src1Size, const uint8_t* src2, int32_t src2Step,
    NuqSize src2Size, uint8_t* dst, int32_t dstStep, int32_t divisor, NuqAlgorithmType algType,
    void* buffer);
NUQI_API NuqStatus nuqiConv_8u_C4R(
    const uint8_t* src1, int32_t src1Step, NuqSize src1Size, const uint8_t* src2, int32_t src2Step,
    NuqSize src2Size, uint8_t* dst, int32_t dstStep, int32_t divisor, NuqAlgorithmType algType,
    void* buffer);
NUQI_API NuqStatus nuqiConv_16s_C1R(
    const int16_t* src1, int32_t src1Step, NuqSize src1Size, const int16_t* src2, int32_t src2Step,
    NuqSize src2Size, int16_t* dst, int32_t dstStep, int32_t divisor, NuqAlgorithmType algType,
    void* buffer);
NUQI_API NuqStatus nuqiConv_16s_C3R(
    const int16_t* src1, int32_t src1Step, NuqSize src1Size, const int16_t* src2, int32_t src2Step,
    NuqSize src2Size, int16_t* dst, int32_t dstStep, int32_t divisor, NuqAlgorithmType algType,
    void* buffer);
NUQI_API NuqStatus nuqiConv_16s_C4R(
    const int16_t* src1, int32_t src1Step, NuqSize src1Size, const int16_t* src2, int32_t src2Step,
    NuqSize src2Size, int16_t* dst, int32_t dstStep, int32_t divisor, NuqAlgorithmType algType,
    void* buffer);
NUQI_API NuqStatus nuqiConv_32f_C1R(
    const float* src1, int32_t src1Step, NuqSize src1Size, const float* src2, int32_t src2Step,
    NuqSize src2Size, float* dst, int32_t dstStep, NuqAlgorithmType algType, void* buffer);
NUQI_API NuqStatus nuqiConv_32f_C3R(
    const float* src1, int32_t src1Step, NuqSize src1Size, const float* src2, int32_t src2Step,
    NuqSize src2Size, float* dst, int32_t dstStep, NuqAlgorithmType algType, void* buffer);
NUQI_API NuqStatus nuqiConv_32f_C4R(
    const float* src1, int32_t src1Step, NuqSize src1Size, const float* src2, int32_t src2Step,
    NuqSize src2Size, float* dst, int32_t dstStep, NuqAlgorithmType algType, void* buffer);

#ifdef __cplusplus
}
#endif

#endif
