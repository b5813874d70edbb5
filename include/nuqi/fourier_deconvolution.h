/* Undoes a known blur by dividing spectra, in images without noise. Rounding to bytes is noise,
 * too; lucy_richardson.h bears it.
 *
 * The blur is a convolution with a square kernel whose middle, or the element after it where the
 * size is even, lies on the result's place. Beyond the region, the image is taken to fade out with
 * the kernel: one that isn't dark at its edges gets stripes, with most kernels all over. Invert
 * white paper first, and leave photos to lucy_richardson.h.
 *
 * Elements of the kernel, real and imaginary parts of its spectrum, and results up to the threshold
 * count as 0. What can't be divided comes out half a kernel too far to the right and down, so keep
 * the threshold far below the kernel's elements.
 *
 * The state is a spec that holds the work memory too: one call at a time. The transforms have a
 * width and a height of 2 to the power of fftOrder, which must have room for the region and
 * kernelSize - 1 more pixels. With three channels, each has a kernel of its own, interleaved as the
 * pixels are. */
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
