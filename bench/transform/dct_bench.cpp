/*
 * Times forward and inverse DCTs of float images at the two larger harness sizes and at four
 * square sizes. Specs and buffers are set up before the clock starts, so only the transform is
 * measured.
 */
#include <nuqi/dct.h>

#include <string>
#include <vector>

#include "bench/support/bench.h"

using nuqi::bench::Bench;

namespace {

void timeAll(Bench& bench, NuqSize size, const std::string& suffix) {
  const auto src = bench.image<float>(4, size), dst = bench.image<float>(4, size);
  const auto time = [&](const char* name, auto getSizes, auto init, auto call, int channels) {
    int bytes[3];
    getSizes(size, &bytes[0], &bytes[1], &bytes[2]);
    std::vector<uint8_t> memory(bytes[0]), scratch(bytes[1]), work(bytes[2]);
    void* const spec = memory.data();
    init(spec, size, scratch.data());
    // src has room for four floats per pixel, so a quarter of its step is one channel's share. At
    // width 1009, src.step is 16192 and C1 gets 4048 bytes for rows of 4036.
    const int step = src.step / 4 * channels;
    bench.time(name + suffix, [&] { call(src.pixels, step, dst.pixels, step, spec, work.data()); });
  };
  time("nuqiDCTFwd_32f_C1R", nuqiDCTFwdGetSize_32f, nuqiDCTFwdInit_32f, nuqiDCTFwd_32f_C1R, 1);
  time("nuqiDCTFwd_32f_C3R", nuqiDCTFwdGetSize_32f, nuqiDCTFwdInit_32f, nuqiDCTFwd_32f_C3R, 3);
  time("nuqiDCTInv_32f_C1R", nuqiDCTInvGetSize_32f, nuqiDCTInvInit_32f, nuqiDCTInv_32f_C1R, 1);
}

}  // namespace

BENCH(dct) {
  if (bench.size.width == 16) return;
  timeAll(bench, bench.size, "");
  // Tied to one width, so that these fixed sizes are timed once per run.
  if (bench.size.width == 1920) {
    timeAll(bench, {512, 512}, " of 512 x 512");
    timeAll(bench, {1000, 1000}, " of 1000 x 1000");
    timeAll(bench, {1009, 1009}, " of 1009 x 1009");
    timeAll(bench, {1024, 1024}, " of 1024 x 1024");
  }
}
