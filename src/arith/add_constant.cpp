// Addition and subtraction of constants, one for each channel: pixel plus, or minus, constant.
#include <nuqi/add_constant.h>

#include "arith/add.h"
#include "arith/image_and_constants.h"

NUQI_IMAGE_AND_CONSTANTS(Add)
NUQI_IMAGE_AND_CONSTANTS(Sub)
