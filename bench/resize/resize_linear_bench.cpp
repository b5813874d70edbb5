/*
 * Times linear resizing from 8-bit to double pixels through TIME_RESIZE, both shrinking and
 * enlarging.
 */
#include <nuqi/resize_linear.h>

#include "bench/resize/support.h"

// The init is chosen by code, so double gets the 64f init, which matches the 64f size query that
// Resize makes for 8-byte pixels.
#define TIME(T, code, channels, factor)                                                     \
  TIME_RESIZE(nuqiResizeLinear, T, code, channels, factor, nuqInterLinear,                  \
              nuqiResizeLinearInit_##code(image.srcSize, image.dstSize, image.spec.data()), \
              nuqBorderReplicate, nullptr)

BENCH(resizeLinear) {
  TIME(uint8_t, 8u, 1, 0.3);
  TIME(uint8_t, 8u, 1, 0.7);
  TIME(uint8_t, 8u, 1, 1.5);
  TIME(uint8_t, 8u, 3, 0.7);
  TIME(uint8_t, 8u, 3, 1.5);
  TIME(uint8_t, 8u, 4, 1.5);
  TIME(uint16_t, 16u, 1, 0.5);
  TIME(uint16_t, 16u, 3, 0.5);
  TIME(uint16_t, 16u, 1, 1.5);
  TIME(float, 32f, 1, 0.5);
  TIME(float, 32f, 1, 1.5);
  TIME(float, 32f, 3, 1.5);
  TIME(double, 64f, 1, 1.5);
}
