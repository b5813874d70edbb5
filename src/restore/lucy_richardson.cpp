// Removes a blur iteratively, by the Lucy-Richardson algorithm. Each iteration blurs the current
// estimate, divides the image by the result, blurs these ratios with the transposed kernel, and
// multiplies the estimate by them.
#include <nuqi/lucy_richardson.h>

#include <algorithm>

#include "core/check.h"
#include "core/rows.h"
#include "filter/general_filter.h"
#include "restore/deconvolution.h"

namespace nuqi {
namespace {

// Each work image holds a frame, which is a region with its surroundings, and zeros around it for
// the filters to read.
struct State : BlurState {
  using BlurState::BlurState;

  float *observed, *estimate, *ratio, *correction;
  char* specs;  // for each channel, one for the blur and one for the correction
  int64_t specBytes;
  uint8_t* work;

  int64_t imageWidth() const { return room.width + kernelSize; }
  int64_t imageFloats() const { return imageWidth() * (room.height + kernelSize); }
  // A work image, from the pixel (place, place) on.
  Image<float> from(int64_t place, float* image) const {
    return {image + place * (imageWidth() + 1), 4 * imageWidth()};
  }
  void* spec(int64_t index) const { return specs + index * specBytes; }
};

static_assert(sizeof(State) <= 128);  // the reported size has no room for more

// ---- Sizes -------------------------------------------------------------------------------------

struct Sizes {
  int32_t state, spec, work;
};

NuqStatus fits(int32_t kernelSize, NuqSize room) {
  return std::min({kernelSize, room.width, room.height}) < 1 ||
                 kernelSize > std::min(room.width, room.height)
             ? nuqErrSize
             : nuqOk;
}

// The reported size is fixed, and has room for more copies of the kernels.
NuqStatus getSizes(int64_t channels, int32_t kernelSize, NuqSize room, Sizes* sizes) {
  if (NuqStatus status = getFilterSizes({kernelSize, kernelSize}, room, nuqDataType32f,
                                        nuqDataType32f, 1, true, &sizes->spec, &sizes->work)) {
    return status;
  }
  const ByteCount kernels = ByteCount(4 * channels) * kernelSize * kernelSize;
  const ByteCount image =
      ByteCount(4) * (int64_t{room.width} + kernelSize) * (int64_t{room.height} + kernelSize);
  const ByteCount specs = ByteCount(2 * channels) * sizes->spec;
  return reportSize(specs + sizes->work + kernels * 2 + kernels.roundedUp(16) * 2 +
                        image.roundedUp(16) * (channels + 3) + (channels == 1 ? 128 : 192) + 64,
                    &sizes->state);
}

// ---- States ------------------------------------------------------------------------------------

// The filter doesn't flip its kernel as a convolution does, so both kernels are flipped here. The
// one for the correction is also transposed.
void buildFilters(const State& state, int64_t channel, float* flipped) {
  const int64_t size = state.kernelSize;
  const auto side = static_cast<int32_t>(size);
  const float* const last = state.kernel(channel) + size * size - 1;
  for (bool isTransposed : {false, true}) {
    for (int64_t i = 0; i < size * size; ++i) {
      flipped[i] = last[isTransposed ? -(i % size * size + i / size) : -i];
    }
    nuqiFilterBorderInit_32f(flipped, {side, side}, nuqDataType32f, 1, nuqRoundNearestEven,
                             state.spec(2 * channel + isTransposed));
  }
}

NuqStatus buildState(int64_t channels, void* memory, const float* kernel, int32_t kernelSize,
                     NuqSize room, float threshold) {
  if (NuqStatus status = firstError(notNull(kernel, memory), fits(kernelSize, room),
                                    threshold < 0 ? nuqErrBadArgument : nuqOk)) {
    return status;
  }
  Sizes sizes;
  if (NuqStatus status = getSizes(channels, kernelSize, room, &sizes)) return status;
  BufferAreas areas(memory, 64);
  State& state = *areas.take<State>(1);
  state = State(areas, kernel, channels, kernelSize, {room.width, room.height}, threshold);
  for (float** image : {&state.observed, &state.estimate, &state.ratio, &state.correction}) {
    *image = areas.take<float>(state.imageFloats());
  }
  state.specBytes = sizes.spec;
  state.specs = areas.take<char>(2 * channels * state.specBytes);
  state.work = areas.take<uint8_t>(sizes.work);
  for (int64_t c = 0; c < channels; ++c) buildFilters(state, c, state.observed);
  state.id = State::LucyRichardson;
  return nuqOk;
}

// ---- Calls -------------------------------------------------------------------------------------

NUQI_INLINE __m256 isAbove(__m256 values, __m256 threshold) {
  return _mm256_cmp_ps(_mm256_andnot_ps(_mm256_set1_ps(-0.0f), values), threshold, _CMP_GT_OQ);
}

void iterate(const State& state, int64_t channel, const Region& frame) {
  const Image<float> observed = state.from(0, state.observed);
  const Image<float> estimate = state.from(state.before(), state.estimate);
  const Image<float> ratio = state.from(state.before(), state.ratio);
  const Image<float> correction = state.from(state.before(), state.correction);
  const auto filter = [&](Image<float> src, Image<float> dst, int64_t index) {
    const auto step = static_cast<int32_t>(src.step);
    nuqiFilterBorder_32f_C1R(
        src.pixels, step, dst.pixels, step,
        {static_cast<int32_t>(frame.width), static_cast<int32_t>(frame.height)},
        nuqBorderInMemoryAll, nullptr, state.spec(2 * channel + index), state.work);
  };
  // A flipped kernel of even size reaches one pixel further up and left than the filter's mask, so
  // the source starts one pixel earlier.
  filter(state.from(state.after(), state.estimate), ratio, 0);
  const auto divide =
      [threshold = _mm256_set1_ps(state.threshold)](auto image, auto blurred) NUQI_INLINE_LAMBDA {
        const __m256 isDivided = isAbove(blurred.floats(), threshold);
        const __m256 divisor = _mm256_blendv_ps(_mm256_set1_ps(1), blurred.floats(), isDivided);
        return toRegister(_mm256_and_ps(image.floats() / divisor, isDivided));
      };
  mapElements(ratio, frame.width, frame.height, divide, observed, ratio);
  filter(ratio, correction, 1);
  const auto multiply = [](auto value, auto factor) NUQI_INLINE_LAMBDA {
    // Values up to this limit count as 0. It has the digits of FLT_MIN, but not its exponent.
    // Fixed: callers rely on the results.
    const __m256 least = _mm256_set1_ps(1.1754943e-15f);
    const __m256 isKept =
        _mm256_and_ps(isAbove(value.floats(), least), isAbove(factor.floats(), least));
    return toRegister(_mm256_and_ps(value.floats() * factor.floats(), isKept));
  };
  mapElements(estimate, frame.width, frame.height, multiply, estimate, correction);
}

NuqStatus deconvolve(int64_t channels, Image<const float> src, Image<float> dst,
                     const Region& region, int32_t iterations, void* memory) {
  if (NuqStatus status =
          firstError(checkDeconvolution(State::LucyRichardson, src, dst, region, channels, memory),
                     iterations < 1 ? nuqErrBadArgument : nuqOk)) {
    return status;
  }
  const State& state = *alignedUp<const State>(memory, 64);
  const Region frame = state.frameOf(region);
  const Image<float> observed = state.from(0, state.observed);
  const Image<float> estimate = state.from(state.before(), state.estimate);
  for (int64_t c = 0; c < channels; ++c) {
    fillFrame(state, c, src, region, observed, state.correction);
    std::fill(state.estimate, state.estimate + state.imageFloats(), 0.0f);
    std::fill(state.ratio, state.ratio + state.imageFloats(), 0.0f);
    for (int64_t y = 0; y < frame.height; ++y) {
      std::copy(observed.row(y), observed.row(y) + frame.width, estimate.row(y));
    }
    for (int32_t i = 0; i < iterations; ++i) iterate(state, c, frame);
    storeResult(state, c, state.from(2 * state.before(), state.estimate), region, dst);
  }
  return nuqOk;
}

}  // namespace
}  // namespace nuqi

using namespace nuqi;

NuqStatus nuqiDeconvLRGetSize_32f(int32_t numChannels, int32_t kernelSize, NuqSize maxRoi,
                                  int32_t* stateSize) {
  if (NuqStatus status =
          firstError(notNull(stateSize), fits(kernelSize, maxRoi),
                     numChannels != 1 && numChannels != 3 ? nuqErrChannelCount : nuqOk)) {
    return status;
  }
  Sizes sizes;
  const NuqStatus status = getSizes(numChannels, kernelSize, maxRoi, &sizes);
  if (status == nuqOk) *stateSize = sizes.state;
  return status;
}

#define DECONVOLUTION(channels)                                                                \
  NuqStatus nuqiDeconvLRInit_32f_C##channels##R(                                               \
      void* state, const float* kernel, int32_t kernelSize, NuqSize maxRoi, float threshold) { \
    return buildState(channels, state, kernel, kernelSize, maxRoi, threshold);                 \
  }                                                                                            \
  NuqStatus nuqiDeconvLR_32f_C##channels##R(                                                   \
      const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize,         \
      int32_t numIter, void* state) {                                                          \
    return deconvolve(channels, {src, srcStep}, {dst, dstStep}, roiSize, numIter, state);      \
  }

DECONVOLUTION(1)
DECONVOLUTION(3)
