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

template <typename... Statuses>
constexpr NuqStatus firstError(NuqStatus first, Statuses... others) {
  if constexpr (sizeof...(others) == 0) {
    return first;
  } else {
    return first != nuqOk ? first : firstError(others...);
  }
}

// The 64-bit forms of the arithmetic families agree with their 32-bit forms wherever those could
// take the call. Where a step or the whole image is beyond 31 bits they check nothing before there
// is a pixel to process, so that an empty region is a success: true here means "return nuqOk".
template <typename... Steps>
inline bool isEmptyBeyond31Bits(const Region& region, int64_t pixelBytes, Steps... steps) {
  if (!region.isLong || !region.isEmpty()) return false;
  constexpr int64_t limit = 0x7FFFFFFF;
  const __int128 bytes = static_cast<__int128>(region.width) * region.height * pixelBytes;
  const auto isBeyond = [](auto value) { return value >= limit || value <= -limit; };
  return (isBeyond(steps) || ...) || isBeyond(bytes);
}

}  // namespace nuqi
