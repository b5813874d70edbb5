/*
 * Times full convolution of an image with square kernels, for three element types. One template
 * prepares images and buffer for every function.
 */
#include <nuqi/convolution.h>

#include <vector>

#include "bench/support/bench.h"

using nuqi::bench::Bench;

namespace {

// T must be given explicitly, as no argument reveals it. The divisor pack is empty for float and
// holds one value for integer functions, landing between the result step and the algorithm.
template <typename T, typename Call, typename... Divisor>
void time(Bench& bench, const char* name, Call call, NuqDataType type, int channels, int kernelSize,
          Divisor... divisor) {
  const NuqSize mask = {kernelSize, kernelSize};
  // A full convolution yields a result wherever kernel and image overlap, so each side grows by
  // kernelSize - 1: 100 pixels and a kernel of 31 give 130.
  const NuqSize larger = {bench.size.width + kernelSize - 1, bench.size.height + kernelSize - 1};
  const auto src = bench.image<T>(channels), kernel = bench.image<T>(channels, mask),
             dst = bench.image<T>(channels, larger);
  int bytes;
  nuqiConvGetBufferSize(bench.size, mask, type, channels, nuqAlgorithmAuto, &bytes);
  std::vector<uint8_t> buffer(bytes);
  const std::string size = std::to_string(kernelSize);
  bench.time(name + (" " + size + " x " + size), [&] {
    call(src.pixels, src.step, bench.size, kernel.pixels, kernel.step, mask, dst.pixels, dst.step,
         divisor..., nuqAlgorithmAuto, buffer.data());
  });
}

}  // namespace

// Kernels up to 10 x 10 use direct sums, and larger ones the Fourier transform.
BENCH(convolution) {
  // A width of 16 is skipped; the largest kernel, 31 x 31, would exceed such an image.
  if (bench.size.width == 16) return;
  for (int size : {3, 5, 9, 15, 31}) {
    time<float>(bench, "nuqiConv_32f_C1R", nuqiConv_32f_C1R, nuqDataType32f, 1, size);
    time<float>(bench, "nuqiConv_32f_C3R", nuqiConv_32f_C3R, nuqDataType32f, 3, size);
    time<uint8_t>(bench, "nuqiConv_8u_C1R", nuqiConv_8u_C1R, nuqDataType8u, 1, size, 1 << 16);
    time<uint8_t>(bench, "nuqiConv_8u_C3R", nuqiConv_8u_C3R, nuqDataType8u, 3, size, 1 << 16);
    time<int16_t>(bench, "nuqiConv_16s_C1R", nuqiConv_16s_C1R, nuqDataType16s, 1, size, 1 << 16);
  }
}
