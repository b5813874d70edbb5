/*
 * Instantiates REMAPS for 8-bit and 16-bit integer elements, each with float.
 */
#include "warp/remap.h"

REMAPS(8u, uint8_t, float)
REMAPS(16u, uint16_t, float)
REMAPS(16s, int16_t, float)
