/*
 * Times adaptive thresholding with box and Gaussian masks of growing size.
 */
#include <nuqi/threshold_adaptive.h>

#include <string>
#include <vector>

#include "bench/support/bench.h"

BENCH(thresholdAdaptive) {
  auto src = bench.image<uint8_t>(1), dst = bench.image<uint8_t>(1);
  for (int mask : {3, 7, 15, 31}) {
    const NuqSize maskSize = {mask, mask};
    int specBytes, bufferBytes;
    // The sizes are used only after this succeeds. A failure ends the whole benchmark, so the
    // larger masks are skipped as well.
    if (nuqiThresholdAdaptiveGaussGetBufferSize(
            bench.size, maskSize, nuqDataType8u, 1, &specBytes, &bufferBytes) != nuqOk) {
      return;
    }
    std::vector<uint8_t> spec(specBytes), buffer(bufferBytes);
    // The Gaussian function reads its mask settings from spec, so this has to come before its
    // timing. It stays outside the lambda and is not measured.
    nuqiThresholdAdaptiveGaussInit(bench.size, maskSize, nuqDataType8u, 1, 0, spec.data());
    const std::string suffix = "_8u_C1R, mask " + std::to_string(mask);
    bench.time("nuqiThresholdAdaptiveBox" + suffix, [&] {
      nuqiThresholdAdaptiveBox_8u_C1R(src.pixels, src.step, dst.pixels, dst.step, bench.size,
                                      maskSize, 5, 255, 0, nuqBorderReplicate, 0, buffer.data());
    });
    bench.time("nuqiThresholdAdaptiveGauss" + suffix, [&] {
      nuqiThresholdAdaptiveGauss_8u_C1R(src.pixels, src.step, dst.pixels, dst.step, bench.size, 5,
                                        255, 0, nuqBorderReplicate, 0, spec.data(), buffer.data());
    });
  }
}
