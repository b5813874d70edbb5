// Removes a blur by dividing the image's spectrum by that of the blur's kernel, except for
// frequencies that the kernel suppresses.
#include <nuqi/fourier.h>
#include <nuqi/fourier_deconvolution.h>
#include <nuqi/packed_spectrum.h>

#include <algorithm>
#include <cmath>

#include "core/check.h"
#include "core/register.h"
#include "restore/deconvolution.h"
#include "transform/fourier_image.h"

namespace nuqi {
namespace {

// Images and packed spectra are square arrays of floats.
struct State : BlurState {
  using BlurState::BlurState;

  // The pointers below lead into the caller's memory, next to the state itself, so a finished
  // state can't be moved to another address. Calls write to work and image, so two calls must not
  // use the same state at the same time.
  FourierSpec transform;
  float *work, *image, *filters;  // one filter for each channel

  // The room is square, with a power of two as its side.
  int64_t length() const { return room.width; }
  float* filter(int64_t channel) const { return filters + channel * length() * length(); }
};

// ---- Sizes -------------------------------------------------------------------------------------

struct Sizes {
  // Both are in bytes.
  int32_t state, work;
};

NuqStatus fits(int32_t kernelSize, int32_t order) {
  // From order 31 on, any int32_t kernelSize fits, and the shift is skipped because it would be
  // undefined for large orders. As an example, kernelSize 5 is rejected for order 2, whose side is
  // only 4.
  return order < 0 || (order < 31 && kernelSize > int64_t{1} << order) ? nuqErrSize : nuqOk;
}

// The reported size is fixed, and has room for complex images.
NuqStatus getSizes(int64_t channels, int64_t kernelSize, int32_t order, Sizes* sizes) {
  int32_t spec, scratch, work;
  if (NuqStatus status = nuqiFFTGetSize_C_32fc(
          order, order, nuqFftDivideInverse, nuqHintAccurate, &spec, &scratch, &work)) {
    return status;
  }
  const ByteCount kernels = ByteCount(4 * channels) * kernelSize * kernelSize;
  // A complex image takes 8 bytes for each of its 4^order pixels, which is 524288 bytes for order
  // 8. The shift relies on the query above having accepted the order.
  const ByteCount image = ByteCount(int64_t{8} << 2 * order).roundedUp(16);
  // One area serves both purposes, so it gets the larger of the two sizes.
  sizes->work = std::max(scratch, work);
  // For one channel, the three images amount to 24 bytes per pixel. Of these, buildState takes 4
  // for the image, 4 for the filter and 8 for the temporary spectrum.
  return reportSize(
      kernels.roundedUp(16) + image * (3 * channels) + spec + sizes->work + 128, &sizes->state);
}

// ---- States ------------------------------------------------------------------------------------

// Replaces the values of a kernel's spectrum by their reciprocals. Real and imaginary parts below
// the threshold count as 0. If neither part exceeds it, the result is 1.
void invert(NuqComplex32f* spectrum, int64_t count, float threshold) {
  for (int64_t i = 0; i < count; ++i) {
    const auto [re, im] = spectrum[i];
    // Each part is judged on its own, so a value with one strong and one weak part becomes purely
    // real or purely imaginary.
    const float a = threshold > std::abs(re) ? 0 : re, b = threshold > std::abs(im) ? 0 : im;
    const float square = fma(a, a, b * b);
    const bool isAbove = std::abs(a) > threshold || std::abs(b) > threshold;
    // The reciprocal is the conjugate divided by the squared magnitude: 3 + 4i becomes 0.12 -
    // 0.16i. A factor of 1 leaves the image's frequency as it is and avoids dividing 0 by 0.
    spectrum[i] = isAbove ? NuqComplex32f{a / square, -b / square} : NuqComplex32f{1, 0};
  }
}

// The kernel is transformed as a complex image, because frequencies that it suppresses are then
// exactly 0.
void buildFilter(const State& state, int64_t channel, NuqComplex32f* spectrum) {
  const int64_t length = state.length(), size = state.kernelSize;
  // Steps are in bytes. This one is for rows of floats, so complex rows take twice as much.
  const auto step = static_cast<int32_t>(4 * length), side = static_cast<int32_t>(length);
  const float* const kernel = state.kernel(channel);
  std::fill(spectrum, spectrum + length * length, NuqComplex32f{0, 0});
  for (int64_t i = 0; i < size * size; ++i) {
    if (std::abs(kernel[i]) > state.threshold) {
      // The kernel goes to the top left corner and the rest stays 0. For kernelSize 3 and length
      // 8, element 5 lands at 1 * 8 + 2 = 10, which is row 1, column 2.
      spectrum[i / size * length + i % size].re = kernel[i];
    }
  }
  transformImage(
      state.transform, Fourier::Forward, {spectrum, 2 * step}, {spectrum, 2 * step}, state.work);
  // This has to come before packing, as it needs the real and imaginary parts side by side. The
  // packed filter then has the layout that the product in deconvolve expects.
  invert(spectrum, length * length, state.threshold);
  nuqiCplxExtendToPack_32fc32f_C1R(spectrum, 2 * step, {side, side}, state.filter(channel), step);
}

NuqStatus buildState(int64_t channels, void* memory, const float* kernel, int32_t kernelSize,
                     int32_t order, float threshold) {
  Sizes sizes;
  if (NuqStatus status =
          firstError(notNull(kernel, memory), atLeastOne(kernelSize),
                     threshold < 0 ? nuqErrBadArgument : nuqOk, fits(kernelSize, order))) {
    return status;
  }
  if (NuqStatus status = getSizes(channels, kernelSize, order, &sizes)) return status;
  const int64_t length = int64_t{1} << order;
  BufferAreas areas(memory, 64);
  // The state must be the first area taken, because calls look for it at the first 64-byte
  // boundary of the memory.
  State& state = *areas.take<State>(1);
  // This also sets the id to None, so memory that held a finished state isn't accepted again until
  // the new one is complete.
  state = State(areas, kernel, channels, kernelSize, {length, length}, threshold);
  // Only the inverse transform is scaled, by 1 / length per axis. For order 3 that is 1/8 twice,
  // or 1/64 in total.
  const float scale = 1 / static_cast<float>(length);
  state.transform = {FourierSpec::RealFft, {1, scale}, {1, scale}, {}, {}};
  state.transform.planFor({length, length}, areas);
  // The size is in bytes, hence the division. Besides the transforms, fillFrame uses this area for
  // its sums.
  state.work = areas.take<float>(sizes.work / 4);
  state.image = areas.take<float>(length * length, 64);
  state.filters = areas.take<float>(length * length * channels);
  // Needed only while the filters are built. All channels share it, since buildFilter clears it
  // first.
  auto* const spectrum = areas.take<NuqComplex32f>(length * length);
  for (int64_t c = 0; c < channels; ++c) buildFilter(state, c, spectrum);
  // Set last, as checkDeconvolution accepts the state from here on.
  state.id = State::Fourier;
  return nuqOk;
}

// ---- Calls -------------------------------------------------------------------------------------

NuqStatus deconvolve(int64_t channels, Image<const float> src, Image<float> dst,
                     const Region& region, void* memory) {
  if (NuqStatus status = checkDeconvolution(State::Fourier, src, dst, region, channels, memory)) {
    return status;
  }
  const State& state = *alignedUp<const State>(memory, 64);
  const auto step = static_cast<int32_t>(4 * state.length());
  const auto side = static_cast<int32_t>(state.length());
  const Image<float> image = {state.image, step};
  const Region frame = state.frameOf(region);
  // Each pass reads and writes only its own channel, and has read all of it before it stores a
  // result. Therefore src and dst may be the same image with the same step.
  for (int64_t c = 0; c < channels; ++c) {
    // The previous pass leaves its output in the image, and fillFrame doesn't write the columns to
    // the right of the frame. The rows cleared here must match the range given to the forward
    // transform.
    std::fill(state.image, state.image + frame.height * state.length(), 0.0f);
    // The region starts at before() on both axes, which is (2, 2) for kernelSize 5. The sums in
    // work are no longer needed when the transform overwrites them.
    fillFrame(state, c, src, region, image, state.work);
    transformRealImage(state.transform, Layout::C1, {state.image, image.step}, {0, frame.height},
                       image, state.work);
    // Multiplying by the reciprocals divides by the kernel's spectrum, except where the filter is
    // 1.
    nuqiMulPack_32f_C1IR(state.filter(c), step, state.image, step, {side, side});
    invertRealImage(state.transform, Layout::C1, {state.image, image.step}, {0, state.length()},
                    image, state.work);
    // The filter also moves the region to the start of the image, since the kernel was transformed
    // with its first element at the origin, not with its anchor.
    storeResult(state, c, image, region, dst);
  }
  return nuqOk;
}

}  // namespace
}  // namespace nuqi

using namespace nuqi;

NuqStatus nuqiDeconvFFTGetSize_32f(int32_t numChannels, int32_t kernelSize, int32_t fftOrder,
                                   int32_t* stateSize) {
  if (NuqStatus status = firstError(
          notNull(stateSize), atLeastOne(kernelSize),
          numChannels != 1 && numChannels != 3 ? nuqErrChannelCount : nuqOk,
          fits(kernelSize, fftOrder))) {
    return status;
  }
  Sizes sizes;
  const NuqStatus status = getSizes(numChannels, kernelSize, fftOrder, &sizes);
  // On failure, the caller's value stays untouched.
  if (status == nuqOk) *stateSize = sizes.state;
  return status;
}

// Defines the two entry points for one number of channels. The state records that number, so a
// state initialized for one channel is rejected by the function for three.
#define DECONVOLUTION(channels)                                                                  \
  NuqStatus nuqiDeconvFFTInit_32f_C##channels##R(                                                \
      void* state, const float* kernel, int32_t kernelSize, int32_t fftOrder, float threshold) { \
    return buildState(channels, state, kernel, kernelSize, fftOrder, threshold);                 \
  }                                                                                              \
  NuqStatus nuqiDeconvFFT_32f_C##channels##R(const float* src, int32_t srcStep, float* dst,      \
                                             int32_t dstStep, NuqSize roiSize, void* state) {    \
    return deconvolve(channels, {src, srcStep}, {dst, dstStep}, roiSize, state);                 \
  }

DECONVOLUTION(1)
DECONVOLUTION(3)
