/* Removes a known blur iteratively, by the Lucy-Richardson method. Pixels must not be negative, or
 * results can grow without bounds.
 *
 * Each iteration blurs the estimate, which starts as the image itself, divides the image by the
 * result, and multiplies the estimate by this ratio, convolved with the transposed kernel. This
 * only converges for kernels that are symmetric about the diagonal from bottom left to top right.
 * Round kernels are, while horizontal and vertical motion blurs aren't: with these, each iteration
 * can make the image worse. Write your own loop for them, with nuqiFilterBorder, nuqiDiv and
 * nuqiMul: its second filter takes the kernel of the first, rotated by 180 degrees.
 *
 * The blur is a convolution with a square kernel. The kernel's centre, or the element before it if
 * kernelSize is even, is the anchor. Three-channel forms take one kernel per channel, interleaved
 * like the pixels. maxRoi must be at least the region's width and height plus kernelSize - 1. The
 * state holds the work memory, too, so only one call at a time can use it. Results and blurred
 * estimates count as 0 if their magnitude doesn't exceed the threshold.
 *
 * Outside the region, the image is assumed to fade to black over the width of the kernel. An image
 * that isn't dark at its edges therefore gets stripes there. Invert images on a white background
 * first. Give photos a border a few kernels wide with nuqiCopyReplicateBorder, and crop it
 * afterwards. */
#ifndef NUQI_LUCY_RICHARDSON_H
#define NUQI_LUCY_RICHARDSON_H

#include <nuqi/types.h>

#ifdef __cplusplus
extern "C" {
#endif

NUQI_API NuqStatus nuqiDeconvLRGetSize_32f(
    int32_t numChannels, int32_t kernelSize, NuqSize maxRoi, int32_t* stateSize);
NUQI_API NuqStatus nuqiDeconvLRInit_32f_C1R(
    void* state, const float* kernel, int32_t kernelSize, NuqSize maxRoi, float threshold);
NUQI_API NuqStatus nuqiDeconvLRInit_32f_C3R(
    void* state, const float* kernel, int32_t kernelSize, NuqSize maxRoi, float threshold);
NUQI_API NuqStatus nuqiDeconvLR_32f_C1R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize,
    int32_t numIter, void* state);
NUQI_API NuqStatus nuqiDeconvLR_32f_C3R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize,
    int32_t numIter, void* state);

#ifdef __cplusplus
}
#endif

#endif
