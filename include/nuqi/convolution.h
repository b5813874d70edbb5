/* The convolution of two images: each result is the sum of the products of one image's pixels with
 * the other one's, which is turned by half a circle and moved to the result's place. Channels are
 * convolved each with its own.
 *
 * algType adds up an algorithm, nuqAlgorithmAuto, nuqAlgorithmDirect or nuqAlgorithmFft, and a
 * shape. nuqShapeFull gives results wherever the images touch, as wide and high as both together
 * less one pixel. nuqShapeValid needs one image to fit into the other, and gives results where it
 * lies within: |W1 - W2| + 1 columns, and rows likewise. Sums of integers are divided, rounded and
 * saturated; with a 1 x 1 image of one channel, the fraction may be dropped instead. Sums of 16s
 * images are floats, in which large products that cancel out leave a remainder. Fourier transforms,
 * which nuqAlgorithmAuto takes for larger kernels, spread a NaN or an infinity over a block of
 * results, and errors of up to a millionth of the largest sum, taken as if no products cancelled
 * out.
 *
 * The buffer has the size that nuqiConvGetBufferSize reports for the same sizes, type, channels and
 * algType. The destination must not overlap the sources. */
#ifndef NUQI_CONVOLUTION_H
#define NUQI_CONVOLUTION_H

#include <nuqi/types.h>

#ifdef __cplusplus
extern "C" {
#endif

/* For 8u, 16s and 32f images with 1, 3 and 4 channels. */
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
