/*
 * Times nearest-neighbour affine warps for integer and floating-point pixels.
 */
#include "bench/warp/support.h"

// The border is fixed as transparent, so TIME has no parameter for it.
#define TIME(T, code, channels)                                                                \
  TIME_AFFINE(nuqiWarpAffineNearest, T, code, channels, nuqInterNearest, nuqBorderTransparent, \
              nuqiWarpAffineNearestInit, nuqBorderTransparent, nullptr, 0, image.spec.data())

BENCH(warpAffineNearest) {
  TIME(uint8_t, 8u, 1);
  TIME(uint8_t, 8u, 3);
  TIME(uint8_t, 8u, 4);
  TIME(uint16_t, 16u, 1);
  TIME(float, 32f, 1);
  TIME(double, 64f, 4);
}
