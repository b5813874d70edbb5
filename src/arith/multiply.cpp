// Multiplication of two images, and of an image by constants of its own type.
#include "arith/multiply.h"

#include <nuqi/multiply.h>

#include "arith/image_and_constants.h"
#include "arith/two_images.h"

NUQI_TWO_IMAGES(Mul)
NUQI_IMAGE_AND_CONSTANTS(Mul)

NuqStatus nuqi::ownVecMul_32f_I(const float* src, float* srcDst, int64_t count) {
  return two_images::combine<Mul, Layout::C1, true, float>(
      {src, 0}, {srcDst, 0}, {srcDst, 0}, Region(count, 1));
}
