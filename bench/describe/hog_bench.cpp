/*
 * Times HOG descriptors for many windows of one image in a single call. Each row initialises a
 * spec from the configuration, asks it for the descriptor size, lists the window positions that
 * fit, and allocates room for their descriptors. The spec must be initialised before the size is
 * read from it. The size is divided by 4 to turn bytes into floats.
 */
#include <nuqi/hog.h>

#include <algorithm>
#include <vector>

#include "bench/support/bench.h"

// Windows of 64 x 128 pixels, or as large as a smaller image allows. They are side by side, or as
// far apart as the last two arguments say.
#define TIME(name, T, layout, borderValue, ...)                                                 \
  {                                                                                             \
    const NuqSize window = {std::min(bench.size.width, 64), std::min(bench.size.height, 128)};  \
    const NuqHogConfig config = {0, 8, 16, 8, 9, 8, 0.2f, window};                              \
    std::vector<char> spec(4168), buffer(12 * bench.size.width * bench.size.height);            \
    nuqiHOGInit(&config, spec.data());                                                          \
    int32_t size = 0;                                                                           \
    nuqiHOGGetDescriptorSize(spec.data(), &size);                                               \
    const int apart[] = {window.width, window.height __VA_OPT__(, ) __VA_ARGS__};               \
    const int stepX = std::end(apart)[-2], stepY = std::end(apart)[-1];                         \
    std::vector<NuqPoint> places;                                                               \
    for (int y = 0; y + window.height <= bench.size.height; y += stepY) {                       \
      for (int x = 0; x + window.width <= bench.size.width; x += stepX) {                       \
        places.push_back({x, y});                                                               \
      }                                                                                         \
    }                                                                                           \
    std::vector<float> descriptors(size / 4 * places.size());                                   \
    const auto src = bench.image<T>(layout);                                                    \
    const T border[3] = {};                                                                     \
    bench.time("nuqiHOG_" #name "_" #layout "R" __VA_OPT__(", " #__VA_ARGS__ " apart"), [&] {   \
      nuqiHOG_##name##_##layout##R(                                                             \
          src.pixels, src.step, bench.size, places.data(), static_cast<int32_t>(places.size()), \
          descriptors.data(), spec.data(), nuqBorderReplicate, borderValue, buffer.data());     \
    });                                                                                         \
  }

BENCH(hog) {
  // The border argument names an array that the macro declares, as one element for C1 and as the
  // whole array for C3.
  TIME(8u32f, uint8_t, C1, border[0]);
  // The steps are the last two elements of an array that starts with the window size, so 8, 8
  // replaces the default spacing. In an image of 1920 x 1080 the windows then overlap, with 233
  // across and 120 down, or 27960 in total, against 30 * 8 = 240 when they are side by side.
  TIME(8u32f, uint8_t, C1, border[0], 8, 8);
  TIME(8u32f, uint8_t, C3, border);
  TIME(32f, float, C1, border[0]);
}
