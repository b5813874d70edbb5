// Multiplication of two images.
#include "arith/multiply.h"

#include <nuqi/multiply.h>

#include "arith/two_images.h"

NUQI_TWO_IMAGES(Mul)
