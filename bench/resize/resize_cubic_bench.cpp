/*
 * Times cubic resizing of 8-bit, 16-bit and float images through TIME_RESIZE, mostly enlarging.
 */
#include <nuqi/resize_cubic.h>

#include "bench/resize/support.h"

// The 8u init builds the spec for 16u and 32f too, in line with Resize, which asks the 8u query
// for their sizes.
#define TIME(T, code, channels, factor)                                                        \
  TIME_RESIZE(nuqiResizeCubic, T, code, channels, factor, nuqInterCubic,                       \
              nuqiResizeCubicInit_8u(image.srcSize, image.dstSize, 0, 0.5f, image.spec.data(), \
                                     image.initBuffer.data()),                                 \
              nuqBorderReplicate, nullptr)

BENCH(resizeCubic) {
  TIME(uint8_t, 8u, 1, 0.7);
  TIME(uint8_t, 8u, 1, 1.5);
  TIME(uint8_t, 8u, 3, 1.5);
  TIME(uint8_t, 8u, 4, 1.5);
  TIME(uint16_t, 16u, 1, 1.5);
  TIME(float, 32f, 1, 1.5);
}
