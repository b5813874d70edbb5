/*
 * Times normalised cross-correlation and squared distance against templates of 32 x 32 and 100 x
 * 100. Each case pairs a function with its own buffer size query. The template is the top left
 * corner of the source itself, passed as the same pointer and step with a smaller size.
 */
#include <nuqi/template_match.h>

#include <vector>

#include "bench/support/bench.h"

BENCH(templateMatch) {
  // The smallest template is 32 pixels wide and would not fit an image of width 16.
  if (bench.size.width == 16) return;
  const auto src = bench.image<uint8_t>(1);
  const auto floats = bench.image<float>(1), dst = bench.image<float>(1);
  // The buffer is captured by reference and dies when this lambda returns, so the timing has to
  // finish inside it. The query and the call get the same template size and type, which keeps the
  // buffer matched to the work.
  const auto time =
      [&](const char* name, NuqSize tpl, NuqAlgorithmType type, auto getSize, auto call) {
        int bytes;
        getSize(bench.size, tpl, type, &bytes);
        std::vector<uint8_t> buffer(bytes);
        bench.time(name, [&, tpl, type, call] { call(tpl, type, buffer.data()); });
      };
  const auto correlate = [&](NuqSize tpl, NuqAlgorithmType type, void* buffer) {
    nuqiCrossCorrNorm_8u32f_C1R(src.pixels, src.step, bench.size, src.pixels, src.step, tpl,
                                dst.pixels, dst.step, type, buffer);
  };
  const auto correlateFloats = [&](NuqSize tpl, NuqAlgorithmType type, void* buffer) {
    nuqiCrossCorrNorm_32f_C1R(floats.pixels, floats.step, bench.size, floats.pixels, floats.step,
                              tpl, dst.pixels, dst.step, type, buffer);
  };
  const auto distance = [&](NuqSize tpl, NuqAlgorithmType type, void* buffer) {
    nuqiSqrDistanceNorm_8u32f_C1R(src.pixels, src.step, bench.size, src.pixels, src.step, tpl,
                                  dst.pixels, dst.step, type, buffer);
  };
  const NuqSize small = {32, 32}, large = {100, 100};
  time("nuqiCrossCorrNorm_8u32f_C1R 32 x 32", small, nuqShapeValid, nuqiCrossCorrNormGetBufferSize,
       correlate);
  time("nuqiCrossCorrNorm_8u32f_C1R 32 x 32 coefficient", small,
       nuqShapeValid + nuqNormalizeCoefficient, nuqiCrossCorrNormGetBufferSize, correlate);
  time("nuqiCrossCorrNorm_8u32f_C1R 100 x 100 coefficient", large,
       nuqShapeValid + nuqNormalizeCoefficient, nuqiCrossCorrNormGetBufferSize, correlate);
  // The shape and the normalisation are added into one type value. This case asks for the same
  // shape, with a result as large as the source, where the others yield only positions at which
  // the template fits entirely.
  time("nuqiCrossCorrNorm_32f_C1R 32 x 32 coefficient", small,
       nuqShapeSame + nuqNormalizeCoefficient, nuqiCrossCorrNormGetBufferSize, correlateFloats);
  time("nuqiSqrDistanceNorm_8u32f_C1R 32 x 32", small, nuqShapeValid + nuqNormalizeByEnergy,
       nuqiSqrDistanceNormGetBufferSize, distance);
}
