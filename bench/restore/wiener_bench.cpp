/*
 * Times the Wiener filter with a 5 x 5 mask over several pixel types and layouts. The source is
 * larger than the filtered area, so that the mask can read past each edge.
 */
#include <nuqi/wiener.h>

#include <string>
#include <vector>

#include "bench/support/bench.h"

using nuqi::bench::Bench;

BENCH(wiener) {
  // A mask of 5 anchored at 2 reaches two pixels to every side, hence 4 more in each direction.
  const NuqSize whole = {bench.size.width + 4, bench.size.height + 4};
  int bytes = 0;
  nuqiFilterWienerGetBufferSize(bench.size, {5, 5}, 4, &bytes);
  std::vector<uint8_t> buffer(bytes + 64);
  const auto time = [&]<typename T>(const char* name, T brightPixel, int channels, auto call) {
    const auto src = bench.image<T>(channels, whole), dst = bench.image<T>(channels);
    // Zero leaves the image as it is. Otherwise the outermost corner changes, which only the mask
    // of the first filtered pixel reaches.
    if (brightPixel != 0) src.pixels[0] = brightPixel;
    // Skips two rows and two pixels. The step is in bytes, so it is divided by the element size.
    const T* const first = src.pixels + 2 * src.step / sizeof(T) + 2 * channels;
    bench.time(std::string(name) + ", 5 x 5", [&] {
      float noise[4] = {0.01f, 0.01f, 0.01f, 0.01f};
      call(first, src.step, dst.pixels, dst.step, bench.size, {5, 5}, {2, 2}, noise, buffer.data());
    });
  };
  time("nuqiFilterWiener_8u_C1R", uint8_t{}, 1, nuqiFilterWiener_8u_C1R);
  time("nuqiFilterWiener_8u_C3R", uint8_t{}, 3, nuqiFilterWiener_8u_C3R);
  time("nuqiFilterWiener_8u_AC4R", uint8_t{}, 4, nuqiFilterWiener_8u_AC4R);
  time("nuqiFilterWiener_16s_C1R", int16_t{}, 1, nuqiFilterWiener_16s_C1R);
  time("nuqiFilterWiener_32f_C1R", float{}, 1, nuqiFilterWiener_32f_C1R);
  time("nuqiFilterWiener_32f_C3R", float{}, 3, nuqiFilterWiener_32f_C3R);
  time("nuqiFilterWiener_32f_C1R with a bright pixel", 1e5f, 1, nuqiFilterWiener_32f_C1R);
}
