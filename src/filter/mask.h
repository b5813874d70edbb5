// A filter's mask: the rectangle of pixels from which each result is computed.
#pragma once

#include "core/check.h"

namespace nuqi {

struct Mask {
  int64_t width, height;
  // The anchor: where the result's pixel lies in the mask. Masks of even width or height extend one
  // pixel further to the right of it or below it.
  int64_t left, top;

  constexpr Mask(int64_t maskWidth, int64_t maskHeight)
      : width(maskWidth),
        height(maskHeight),
        left((maskWidth - 1) / 2),
        top((maskHeight - 1) / 2) {}
  constexpr Mask(NuqSize size) : Mask(size.width, size.height) {}

  constexpr int64_t pixels() const { return width * height; }
  float reciprocal() const { return 1 / static_cast<float>(pixels()); }
  constexpr int64_t right() const { return width - 1 - left; }
  constexpr int64_t below() const { return height - 1 - top; }
};

constexpr NuqStatus checkMask(const Mask& mask) {
  return mask.width < 1 || mask.height < 1 ? nuqErrMaskSize : nuqOk;
}

// The size of an element in bytes, or 0 for types other than 8u, 16u, 16s and 32f: most filters
// support only these.
constexpr int64_t elementBytesOf(NuqDataType type) {
  const bool isSupported = type == nuqDataType8u || type == nuqDataType16u ||
                           type == nuqDataType16s || type == nuqDataType32f;
  return isSupported ? sizeOf(type) : 0;
}

}  // namespace nuqi
