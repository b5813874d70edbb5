/*
 * Times cubic resizing with antialiasing, always for shrinking factors. Resize allocates the
 * images, the spec and the init buffer, the init call fills the spec, and image.time then sizes
 * the work buffer from that spec before it measures the resize alone.
 */
#include <nuqi/resize_antialiasing.h>

#include "bench/resize/support.h"

// The final true makes Resize ask for antialiasing sizes, so the spec and init buffer fit the init
// below it. That init has to run before image.time, which reads the finished spec.
#define TIME(T, code, channels, factor)                                                           \
  {                                                                                               \
    nuqi::bench::Resize<T> image(bench, channels, factor, nuqInterCubic, true);                   \
    nuqiResizeAntialiasingCubicInit(                                                              \
        image.srcSize, image.dstSize, 0, 0.5f, image.spec.data(), image.initBuffer.data());       \
    image.time(                                                                                   \
        bench, "nuqiResizeAntialiasing_" #code "_C" #channels "R x " #factor, channels,           \
        [&](auto... arguments) {                                                                  \
          nuqiResizeAntialiasing_##code##_C##channels##R(                                         \
              arguments..., nuqBorderReplicate, nullptr, image.spec.data(), image.buffer.data()); \
        });                                                                                       \
  }

BENCH(resizeAntialiasing) {
  TIME(uint8_t, 8u, 1, 0.5);
  TIME(uint8_t, 8u, 1, 0.1);
  TIME(uint8_t, 8u, 3, 0.5);
  TIME(float, 32f, 1, 0.5);
}
