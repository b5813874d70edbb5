/* Removes a known blur from images without noise, by dividing their spectrum by that of the blur.
 * Rounding to bytes is noise, too: <nuqi/lucy_richardson.h> tolerates it.
 *
 * The blur is a convolution with a square kernel. The kernel's centre, or the element after it if
 * kernelSize is even, is the anchor. Three-channel forms take one kernel per channel, interleaved
 * like the pixels. The transform's width and height are 2^fftOrder, which must be at least the
 * region's width and height plus kernelSize - 1. The state holds the work memory, too, so only one
 * call at a time can use it.
 *
 * Elements of the kernel, real and imaginary parts of its spectrum, and results count as 0 if their
 * magnitude doesn't exceed the threshold. Frequencies that count as 0 in the kernel's spectrum
 * can't be restored, and appear shifted to the right and down by half a kernel. Keep the threshold
 * far below the elements of the kernel.
 *
 * Outside the region, the image is assumed to fade to black over the width of the kernel. An image
 * that isn't dark at its edges therefore gets stripes, which cover all of it with most kernels.
 * Invert images on a white background first, and use <nuqi/lucy_richardson.h> for photos. */
#ifndef NUQI_FOURIER_DECONVOLUTION_H
#define NUQI_FOURIER_DECONVOLUTION_H

#include <nuqi/types.h>

#ifdef __cplusplus
extern "C" {
#endif

NUQI_API NuqStatus nuqiDeconvFFTGetSize_32f(
    int32_t numChannels, int32_t kernelSize, int32_t fftOrder, int32_t* stateSize);
NUQI_API NuqStatus nuqiDeconvFFTInit_32f_C1R(
    void* state, const float* kernel, int32_t kernelSize, int32_t fftOrder, float threshold);
NUQI_API NuqStatus nuqiDeconvFFTInit_32f_C3R(
    void* state, const float* kernel, int32_t kernelSize, int32_t fftOrder, float threshold);
NUQI_API NuqStatus nuqiDeconvFFT_32f_C1R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize, void* state);
NUQI_API NuqStatus nuqiDeconvFFT_32f_C3R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize, void* state);

#ifdef __cplusplus
}
#endif

#endif
