// Argument checks. A family states the order of its checks in one line, as the order of arguments:
//
//   if (NuqStatus status = firstError(notNull(src, dst), notEmpty(region))) return status;
#pragma once

#include "core/image.h"

namespace nuqi {

template <typename... Pointers>
constexpr NuqStatus notNull(const Pointers*... pointers) {
  return ((pointers == nullptr) || ...) ? nuqErrNullPointer : nuqOk;
}

constexpr NuqStatus atLeastOne(int64_t size) {
  return size < 1 ? nuqErrSize : nuqOk;
}

inline NuqStatus notEmpty(const Region& region) {
  return region.isEmpty() ? nuqErrSize : nuqOk;
}

template <typename... Steps>
constexpr NuqStatus positiveSteps(Steps... steps) {
  return ((steps < 1) || ...) ? nuqErrStep : nuqOk;
}

// How many interleaved channels an image can have.
constexpr NuqStatus oneThreeOrFour(int32_t channels) {
  return channels == 1 || channels == 3 || channels == 4 ? nuqOk : nuqErrChannelCount;
}

template <typename... Statuses>
constexpr NuqStatus firstError(NuqStatus first, Statuses... others) {
  if constexpr (sizeof...(others) == 0) {
    return first;
  } else {
    return first != nuqOk ? first : firstError(others...);
  }
}

// Whether a 64-bit call has a step or an image that its 32-bit form could not take. The arithmetic
// families then check nothing before there is a pixel to process, so that an empty region is a
// success; wherever the 32-bit form could take the call, both agree.
template <typename... Steps>
bool isBeyond31Bits(const Region& region, int64_t pixelBytes, Steps... steps) {
  constexpr int64_t limit = 0x7FFFFFFF;
  const __int128 bytes = static_cast<__int128>(region.width) * region.height * pixelBytes;
  const auto isBeyond = [](auto value) { return value >= limit || value <= -limit; };
  return region.isLong && (isBeyond(bytes) || ... || isBeyond(steps));
}
template <typename... Steps>
bool isEmptyBeyond31Bits(const Region& region, int64_t pixelBytes, Steps... steps) {
  return region.isEmpty() && isBeyond31Bits(region, pixelBytes, steps...);
}

}  // namespace nuqi
