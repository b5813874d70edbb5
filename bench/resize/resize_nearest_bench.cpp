/*
 * Times nearest-neighbour resizing, including an unchanged size, through TIME_RESIZE.
 */
#include <nuqi/resize_nearest.h>

#include "bench/resize/support.h"

// No border arguments follow the init, so the variadic part of TIME_RESIZE is empty and its ##
// removes the comma in front.
#define TIME(T, code, channels, factor)                                      \
  TIME_RESIZE(nuqiResizeNearest, T, code, channels, factor, nuqInterNearest, \
              nuqiResizeNearestInit_8u(image.srcSize, image.dstSize, image.spec.data()))

BENCH(resizeNearest) {
  TIME(uint8_t, 8u, 1, 0.1);
  TIME(uint8_t, 8u, 1, 0.7);
  TIME(uint8_t, 8u, 1, 1);
  TIME(uint8_t, 8u, 1, 1.5);
  TIME(uint8_t, 8u, 3, 0.7);
  TIME(uint8_t, 8u, 3, 1.5);
  TIME(uint8_t, 8u, 4, 0.7);
  TIME(uint16_t, 16u, 1, 0.7);
  TIME(uint16_t, 16u, 3, 1.5);
  TIME(float, 32f, 4, 0.7);
}
