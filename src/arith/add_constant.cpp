// Addition of one constant per channel to an image, and subtraction from it.
#include <nuqi/add_constant.h>

#include "arith/add.h"
#include "arith/image_and_constants.h"

NUQI_IMAGE_AND_CONSTANTS(Add)
NUQI_IMAGE_AND_CONSTANTS(Sub)
