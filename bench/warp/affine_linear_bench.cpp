/*
 * Times linear affine warps for several pixel types, with a replicated border for 16u.
 */
#include "bench/warp/support.h"

// The border goes in twice: once for TIME_AFFINE itself and once for Init.
#define TIME(T, code, channels, border)                                        \
  TIME_AFFINE(nuqiWarpAffineLinear, T, code, channels, nuqInterLinear, border, \
              nuqiWarpAffineLinearInit, border, nullptr, 0, image.spec.data())

BENCH(warpAffineLinear) {
  TIME(uint8_t, 8u, 1, nuqBorderTransparent);
  TIME(uint8_t, 8u, 3, nuqBorderTransparent);
  TIME(uint8_t, 8u, 4, nuqBorderTransparent);
  TIME(uint16_t, 16u, 1, nuqBorderReplicate);
  TIME(float, 32f, 1, nuqBorderTransparent);
  TIME(double, 64f, 4, nuqBorderTransparent);
}
