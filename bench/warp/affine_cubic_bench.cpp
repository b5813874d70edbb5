/*
 * Times cubic affine warps for several pixel types, mostly with a transparent border.
 */
#include "bench/warp/support.h"

// Cubic Init takes more than the linear one: two numbers ahead of the border and an init buffer
// after the spec.
#define TIME(T, code, channels, border)                                                          \
  TIME_AFFINE(                                                                                   \
      nuqiWarpAffineCubic, T, code, channels, nuqInterCubic, border, nuqiWarpAffineCubicInit, 0, \
      0.5, border, nullptr, 0, image.spec.data(), image.initBuffer.data())

BENCH(warpAffineCubic) {
  TIME(uint8_t, 8u, 1, nuqBorderTransparent);
  TIME(uint8_t, 8u, 1, nuqBorderReplicate);
  TIME(uint8_t, 8u, 3, nuqBorderTransparent);
  TIME(uint16_t, 16u, 1, nuqBorderTransparent);
  TIME(float, 32f, 4, nuqBorderTransparent);
  TIME(double, 64f, 1, nuqBorderTransparent);
}
