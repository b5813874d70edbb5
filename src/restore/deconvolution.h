// What both deconvolutions share: the kernel, the extension of the image beyond the region, and the
// output of results.
#pragma once

#include "core/buffer.h"

namespace nuqi {

// The part of a state that calls are checked against. It lies at the first 64-byte boundary of the
// caller's memory.
struct BlurState {
  enum Id : int32_t {
    None,  // while the state is being built
    Fourier = 52,
    LucyRichardson = 53
  };

  Id id = None;
  float threshold;
  int64_t channels, kernelSize;
  NuqSizeL room;         // must hold a region and kernelSize - 1 more pixels per axis
  const float* kernels;  // one for each channel, one after the other

  // The caller's kernels are interleaved.
  BlurState(BufferAreas& areas, const float* kernel, int64_t channels, int64_t kernelSize,
            NuqSizeL room, float threshold);

  const float* kernel(int64_t channel) const { return kernels + channel * kernelSize * kernelSize; }
  // How many pixels are added before and after a region, per axis.
  int64_t before() const { return kernelSize / 2; }
  int64_t after() const { return (kernelSize - 1) / 2; }
  Region frameOf(const Region& region) const {
    return {region.width + kernelSize - 1, region.height + kernelSize - 1};
  }
};

// The checks of a call, in their order.
NuqStatus checkDeconvolution(BlurState::Id id, Image<const float> src, Image<float> dst,
                             const Region& region, int64_t channels, const void* state);

// Copies one channel of a region into a frame. Around the region, the nearest pixel fades to black
// as less and less of the kernel covers the region. `sums` needs two floats for each column of
// the kernel.
void fillFrame(const BlurState& state, int64_t channel, Image<const float> src,
               const Region& region, Image<float> frame, float* sums);

// Stores one channel. Results become 0 if they are NaN, or if their magnitude doesn't exceed the
// threshold.
void storeResult(const BlurState& state, int64_t channel, Image<float> result, const Region& region,
                 Image<float> dst);

}  // namespace nuqi
