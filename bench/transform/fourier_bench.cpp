/*
 * Times Fourier transforms of float images: real to packed, packed to real, and complex to
 * complex. For each size, timeAll builds one spec for the real transforms and one for the complex
 * transform, then a generic lambda runs each function with the spec handed to it. The square sizes
 * run only at width 1920, and their multiples refer to a copy of 1920 x 1080 pixels.
 */
#include <nuqi/fourier.h>

#include <string>
#include <vector>

#include "bench/support/bench.h"

using nuqi::bench::Bench;

namespace {

// A spec and a work buffer.
struct Buffers {
  std::vector<uint8_t> spec, work;

  Buffers(NuqSize size, bool isReal) {
    int bytes[3];
    const auto getSizes = isReal ? nuqiDFTGetSize_R_32f : nuqiDFTGetSize_C_32fc;
    const auto init = isReal ? nuqiDFTInit_R_32f : nuqiDFTInit_C_32fc;
    getSizes(size, nuqFftDivideForward, nuqHintNone, &bytes[0], &bytes[1], &bytes[2]);
    spec.resize(bytes[0]);
    work.resize(bytes[2]);
    // Only init gets the scratch memory, so it can go when the constructor ends. spec and work
    // have to outlive the timed calls.
    std::vector<uint8_t> scratch(bytes[1]);
    init(size, nuqFftDivideForward, nuqHintNone, spec.data(), scratch.data());
  }
  const void* data() const { return spec.data(); }
};

void timeAll(Bench& bench, NuqSize size, const std::string& suffix) {
  const auto src = bench.image<float>(4, size), dst = bench.image<float>(4, size);
  // The step of a single float channel, in bytes. At 256 x 256, src.step is 4096 and this is 1024,
  // so C3 rows take 3072 bytes.
  const int step = src.step / 4;
  Buffers real(size, true), complex(size, false);
  const auto time = [&](const char* name, auto call, const Buffers& buffers, int channels) {
    using Pixel = const NuqComplex32f;
    bench.time(name + suffix, [&, call] {
      // The signature of call picks the branch at compile time. A complex pixel is two floats,
      // hence twice the step, whatever channels says.
      if constexpr (std::is_invocable_v<decltype(call), Pixel*, int, NuqComplex32f*, int,
                                        const void*, uint8_t*>) {
        call(reinterpret_cast<Pixel*>(src.pixels), 2 * step,
             reinterpret_cast<NuqComplex32f*>(dst.pixels), 2 * step, buffers.data(),
             const_cast<uint8_t*>(buffers.work.data()));
      } else {
        call(src.pixels, channels * step, dst.pixels, channels * step, buffers.data(),
             const_cast<uint8_t*>(buffers.work.data()));
      }
    });
  };
  time("nuqiDFTFwd_RToPack_32f_C1R", nuqiDFTFwd_RToPack_32f_C1R, real, 1);
  time("nuqiDFTInv_PackToR_32f_C1R", nuqiDFTInv_PackToR_32f_C1R, real, 1);
  time("nuqiDFTFwd_RToPack_32f_C3R", nuqiDFTFwd_RToPack_32f_C3R, real, 3);
  time("nuqiDFTFwd_RToPack_32f_C4R", nuqiDFTFwd_RToPack_32f_C4R, real, 4);
  time("nuqiDFTFwd_CToC_32fc_C1R", nuqiDFTFwd_CToC_32fc_C1R, complex, 1);
}

}  // namespace

BENCH(fourier) {
  if (bench.size.width == 16) return;
  timeAll(bench, bench.size, "");
  if (bench.size.width == 1920) {
    // Powers of two, many small factors, and a prime.
    timeAll(bench, {512, 512}, " of 512 x 512");
    timeAll(bench, {1000, 1000}, " of 1000 x 1000");
    timeAll(bench, {1009, 1009}, " of 1009 x 1009");
    timeAll(bench, {1024, 1024}, " of 1024 x 1024");
  }
}
