/*
 * Times Lanczos resizing of 8-bit and float images through TIME_RESIZE.
 */
#include <nuqi/resize_lanczos.h>

#include "bench/resize/support.h"

// One 8u init builds the spec for both pixel types, so code selects just the resize function and
// the label, not the init.
#define TIME(T, code, channels, factor)                                                         \
  TIME_RESIZE(nuqiResizeLanczos, T, code, channels, factor, nuqInterLanczos,                    \
              nuqiResizeLanczosInit_8u(                                                         \
                  image.srcSize, image.dstSize, 3, image.spec.data(), image.initBuffer.data()), \
              nuqBorderReplicate, nullptr)

BENCH(resizeLanczos) {
  TIME(uint8_t, 8u, 1, 0.7);
  TIME(uint8_t, 8u, 1, 1.5);
  TIME(uint8_t, 8u, 3, 1.5);
  TIME(uint8_t, 8u, 4, 1.5);
  TIME(float, 32f, 1, 1.5);
}
