// Argument checks. They run in the order of the arguments to firstError, which returns the first
// failure:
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

// Interleaved images have one, three or four channels.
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

// Whether a call of a 64-bit form has an image or a step that is too large for the 32-bit form. In
// that case the arithmetic families return success for an empty region, without any other checks.
// Whenever the 32-bit form could take the call, both forms return the same status.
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
