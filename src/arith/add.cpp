// Addition and subtraction of two images.
#include "arith/add.h"

#include <nuqi/add.h>

#include "arith/two_images.h"

NUQI_TWO_IMAGES(Add)
NUQI_TWO_IMAGES(Sub)
