/*
 * Times two ways to undo a 5 x 5 blur, by Fourier transform and by Lucy-Richardson iteration, for
 * one and three channels. Each timing asks for the size of a state, allocates and initialises it,
 * and then reuses it for every measured call.
 */
#include <nuqi/fourier_deconvolution.h>
#include <nuqi/lucy_richardson.h>

#include <vector>

#include "bench/support/bench.h"

using nuqi::bench::Bench;

BENCH(deconvolution) {
  if (bench.size.width == 16) return;
  constexpr int size = 5;
  const int order = bench.size.width > 256 ? 11 : 9;
  // Room for the image plus the reach of the kernel: a width of 256 gives 256 + 5 - 1 = 260.
  const NuqSize room = {bench.size.width + size - 1, bench.size.height + size - 1};
  // Holds 25 weights for each of three channels, each 1/25 = 0.04, so a channel's weights add up
  // to 1.
  const std::vector<float> kernel(3 * size * size, 1.0f / (size * size));
  const auto src = bench.image<float>(3), dst = bench.image<float>(3);
  // The extra argument is the order for one method and the room for the other. It must equal the
  // one later passed to init.
  const auto memoryFor = [](auto getSize, int channels, auto... arguments) {
    int bytes = 0;
    getSize(channels, size, arguments..., &bytes);
    return std::vector<char>(bytes);
  };
  const auto timeFourier = [&](const char* name, auto init, auto call, int channels) {
    std::vector<char> memory = memoryFor(nuqiDeconvFFTGetSize_32f, channels, order);
    // Points into memory, which has to stay alive and unresized until the timing ends.
    void* const state = memory.data();
    init(state, kernel.data(), size, order, 0.01f);
    bench.time(name, [&] { call(src.pixels, src.step, dst.pixels, dst.step, bench.size, state); });
  };
  const auto timeIterations = [&](const char* name, auto init, auto call, int channels) {
    std::vector<char> memory = memoryFor(nuqiDeconvLRGetSize_32f, channels, room);
    void* const state = memory.data();
    init(state, kernel.data(), size, room, 0.01f);
    bench.time(
        name, [&] { call(src.pixels, src.step, dst.pixels, dst.step, bench.size, 10, state); });
  };
  timeFourier("nuqiDeconvFFT_32f_C1R", nuqiDeconvFFTInit_32f_C1R, nuqiDeconvFFT_32f_C1R, 1);
  timeFourier("nuqiDeconvFFT_32f_C3R", nuqiDeconvFFTInit_32f_C3R, nuqiDeconvFFT_32f_C3R, 3);
  timeIterations(
      "nuqiDeconvLR_32f_C1R, 10 iterations", nuqiDeconvLRInit_32f_C1R, nuqiDeconvLR_32f_C1R, 1);
  timeIterations(
      "nuqiDeconvLR_32f_C3R, 10 iterations", nuqiDeconvLRInit_32f_C3R, nuqiDeconvLR_32f_C3R, 3);
}
