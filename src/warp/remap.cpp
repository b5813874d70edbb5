/*
 * Defines the remap functions of three integer types, with float maps.
 */
#include "warp/remap.h"

NUQI_REMAPS(8u, uint8_t, float)
NUQI_REMAPS(16u, uint16_t, float)
NUQI_REMAPS(16s, int16_t, float)
