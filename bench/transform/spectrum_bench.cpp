/*
 * Times products of packed spectra, magnitude, phase and Hamming windows. The products and the
 * windows have no separate destination, so repeated calls work on what earlier ones left behind.
 */
#include <nuqi/magnitude.h>
#include <nuqi/packed_spectrum.h>
#include <nuqi/window.h>

#include <vector>

#include "bench/support/bench.h"

BENCH(spectrum) {
  // Four floats per pixel leave room for C3 and for complex values, which need two, so these
  // images serve all the float calls.
  auto a = bench.image<float>(4), b = bench.image<float>(4), dst = bench.image<float>(4);
  auto* const values = reinterpret_cast<NuqComplex32f*>(a.pixels);
  bench.time("nuqiMulPack_32f_C1IR",
             [&] { nuqiMulPack_32f_C1IR(a.pixels, a.step, b.pixels, b.step, bench.size); });
  bench.time("nuqiMulPack_32f_C3IR",
             [&] { nuqiMulPack_32f_C3IR(a.pixels, a.step, b.pixels, b.step, bench.size); });
  bench.time("nuqiMagnitude_32fc32f_C1R",
             [&] { nuqiMagnitude_32fc32f_C1R(values, a.step, dst.pixels, dst.step, bench.size); });
  bench.time("nuqiPhase_32fc32f_C1R",
             [&] { nuqiPhase_32fc32f_C1R(values, a.step, dst.pixels, dst.step, bench.size); });
  // Shared by both window functions; 2176 bytes at 256 x 256.
  std::vector<uint8_t> buffer(4 * (bench.size.width + bench.size.height) + 128);
  auto image = bench.image<uint8_t>(1);
  bench.time("nuqiWinHammingSep_8u_C1IR", [&] {
    nuqiWinHammingSep_8u_C1IR(image.pixels, image.step, bench.size, buffer.data());
  });
  bench.time("nuqiWinHamming_8u_C1IR",
             [&] { nuqiWinHamming_8u_C1IR(image.pixels, image.step, bench.size, buffer.data()); });
}
