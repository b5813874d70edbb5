// What both deconvolutions share: the kernel, the image's surroundings and the result.
#pragma once

#include "core/buffer.h"

namespace nuqi {

// The part of a state that a call is checked against. It lies at the first multiple of 64 bytes in
// the caller's memory.
struct BlurState {
  enum Id : int32_t {
    None,  // while the state is being built
    Fourier = 52,
    LucyRichardson = 53
  };

  Id id = None;
  float threshold;
  int64_t channels, kernelSize;
  NuqSizeL room;         // for a region and kernelSize - 1 more pixels
  const float* kernels;  // one after the other

  // Kernels come interleaved.
  BlurState(BufferAreas& areas, const float* kernel, int64_t channels, int64_t kernelSize,
            NuqSizeL room, float threshold);

  const float* kernel(int64_t channel) const { return kernels + channel * kernelSize * kernelSize; }
  // How many pixels are added in front of a region and behind it.
  int64_t before() const { return kernelSize / 2; }
  int64_t behind() const { return (kernelSize - 1) / 2; }
  Region frameOf(const Region& region) const {
    return {region.width + kernelSize - 1, region.height + kernelSize - 1};
  }
};

// The checks of a call, in their order.
NuqStatus checkDeconvolution(BlurState::Id id, Image<const float> src, Image<float> dst,
                             const Region& region, int64_t channels, const void* state);

// Puts one channel of a region into a frame. Around it, the nearest pixel fades out as less and
// less of the kernel covers the region. The sums take two floats for each row of the kernel.
void fillFrame(const BlurState& state, int64_t channel, Image<const float> src,
               const Region& region, Image<float> frame, float* sums);

// Results up to the threshold, and those that are no numbers, become 0.
void storeResult(const BlurState& state, int64_t channel, Image<float> result, const Region& region,
                 Image<float> dst);

}  // namespace nuqi
