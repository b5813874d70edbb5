/*
 * Times forward and inverse wavelet transforms for one and three channels. timeAll makes images
 * with a margin, then sets up and times the forward transform, and after it the inverse one. Both
 * use the same spec and buffer vectors, so the forward timing must be over before these are
 * resized and initialised again.
 */
#include <nuqi/wavelet.h>

#include <vector>

#include "bench/support/bench.h"

using nuqi::bench::Bench;

namespace {

constexpr int length = 9, anchor = 4;
constexpr float low[length] = {0.03f, -0.02f, -0.08f, 0.27f, 0.6f, 0.27f, -0.08f, -0.02f, 0.03f};
constexpr float high[length] = {0, 0.09f, -0.06f, -0.59f, 1.1f, -0.59f, -0.06f, 0.09f, 0};

// Transforms between an image and four images of half its size, all of which have enough pixels
// around them for the filters.
template <int channels>
void timeAll(Bench& bench, const char* forwardName, const char* inverseName) {
  const NuqSize half = {bench.size.width / 2, bench.size.height / 2};
  // Skips length rows and length pixels of margin. Dividing the step by 4 turns bytes into floats:
  // with three channels at width 256, the step is 3328 and the offset is 9 * (832 + 3) = 7515
  // floats.
  const auto inside = [](const auto& image) {
    return image.pixels + length * (image.step / 4 + channels);
  };
  const auto whole =
      bench.image<float>(channels, {bench.size.width + 2 * length, bench.size.height + 2 * length});
  const auto parts =
      bench.image<float>(channels, {half.width + 2 * length, half.height + 2 * length});
  const int partStep = parts.step;
  // One image stands in for all four parts: the forward transform writes them over each other, and
  // the inverse reads the same values four times.
  float* const part = inside(parts);

  int specBytes, bufferBytes;
  nuqiWTFwdGetSize_32f(channels, length, anchor, length, anchor, &specBytes, &bufferBytes);
  std::vector<char> spec(specBytes), buffer(bufferBytes);
  constexpr bool isGrey = channels == 1;
  (isGrey ? nuqiWTFwdInit_32f_C1R : nuqiWTFwdInit_32f_C3R)(
      spec.data(), low, length, anchor, high, length, anchor);
  bench.time(forwardName, [&] {
    (isGrey ? nuqiWTFwd_32f_C1R : nuqiWTFwd_32f_C3R)(
        inside(whole), whole.step, part, partStep, part, partStep, part, partStep, part, partStep,
        half, spec.data(), buffer.data());
  });

  nuqiWTInvGetSize_32f(channels, length, anchor, length, anchor, &specBytes, &bufferBytes);
  // Resizing may move the memory, so data() has to be asked again afterwards.
  spec.resize(specBytes), buffer.resize(bufferBytes);
  (isGrey ? nuqiWTInvInit_32f_C1R : nuqiWTInvInit_32f_C3R)(
      spec.data(), low, length, anchor, high, length, anchor);
  bench.time(inverseName, [&] {
    (isGrey ? nuqiWTInv_32f_C1R : nuqiWTInv_32f_C3R)(
        part, partStep, part, partStep, part, partStep, part, partStep, half, inside(whole),
        whole.step, spec.data(), buffer.data());
  });
}

}  // namespace

BENCH(wavelet) {
  timeAll<1>(bench, "nuqiWTFwd_32f_C1R", "nuqiWTInv_32f_C1R");
  timeAll<3>(bench, "nuqiWTFwd_32f_C3R", "nuqiWTInv_32f_C3R");
}
