/*
 * Times super-sampling through TIME_RESIZE at reductions from 0.75 down to 0.05 of each side.
 */
#include <nuqi/resize_super.h>

#include "bench/resize/support.h"

// The init follows code, so each pixel type builds its own spec. This method takes no border,
// hence nothing is passed after the init.
#define TIME(T, code, channels, factor)                                  \
  TIME_RESIZE(nuqiResizeSuper, T, code, channels, factor, nuqInterSuper, \
              nuqiResizeSuperInit_##code(image.srcSize, image.dstSize, image.spec.data()))

BENCH(resizeSuper) {
  TIME(uint8_t, 8u, 1, 0.5);
  TIME(uint8_t, 8u, 1, 0.4);
  TIME(uint8_t, 8u, 1, 0.75);
  TIME(uint8_t, 8u, 1, 0.7);
  TIME(uint8_t, 8u, 1, 0.3);
  TIME(uint8_t, 8u, 1, 0.13);
  TIME(uint8_t, 8u, 1, 0.05);
  TIME(uint8_t, 8u, 3, 0.5);
  TIME(uint8_t, 8u, 3, 0.4);
  TIME(uint8_t, 8u, 3, 0.13);
  TIME(uint8_t, 8u, 4, 0.5);
  TIME(uint8_t, 8u, 4, 0.4);
  TIME(uint16_t, 16u, 1, 0.5);
  TIME(uint16_t, 16u, 1, 0.4);
  TIME(float, 32f, 1, 0.5);
  TIME(float, 32f, 1, 0.4);
  TIME(float, 32f, 3, 0.4);
}
