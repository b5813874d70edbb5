/*
 * Expands the NUQI_REMAPS macro once for float and once for double.
 */
#include "warp/remap.h"

NUQI_REMAPS(32f, float, float)
NUQI_REMAPS(64f, double, double)
