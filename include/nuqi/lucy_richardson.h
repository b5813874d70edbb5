/* Undoes a known blur step by step. Pixels must not be negative, or results can grow without
 * bounds.
 *
 * Each iteration blurs the estimate, at first the image itself, divides the image by it, and
 * multiplies the estimate by this ratio, convolved with the transposed kernel. That converges only
 * for kernels that are their own mirror image across the diagonal from bottom left to top right,
 * such as round ones, and not level or upright strokes; with others, each iteration can make the
 * picture worse.
 *
 * The blur is a convolution with a square kernel whose middle, or the element before it where the
 * size is even, lies on the result's place. Beyond the region, the image is taken to fade out with
 * the kernel: one that isn't dark at its edges gets stripes there. Invert white paper first; give
 * photos a border a few kernels wide with nuqiCopyReplicateBorder, and cut it off afterwards.
 * Results and blurred estimates up to the threshold count as 0.
 *
 * The state is a spec that holds the work memory too: one call at a time. maxRoi must have room for
 * the region and kernelSize - 1 more pixels. With three channels, each has a kernel of its own,
 * interleaved as the pixels are. */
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
