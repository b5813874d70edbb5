/*
 * Instantiates REMAPS for floating-point elements: float with float, double with double.
 */
#include "warp/remap.h"

REMAPS(32f, float, float)
REMAPS(64f, double, double)
