// Rows of floats: their order, extremes and mean. Each routine checks its pointers, then its count
// of elements.
//
// They are a set for programs that link the library's objects; the library itself calls only
// ownVecMean_32f.
#pragma once

#include <nuqi/min_max_index.h>
#include <nuqi/sum.h>

#include <algorithm>
#include <array>
#include <bit>

#include "core/buffer.h"
#include "core/check.h"
#include "core/register.h"

namespace nuqi {

// Sorts from the smallest to the largest, -0 before 0. NaNs come first or last, as their sign says.
inline NuqStatus ownQuickSort_32f(float* srcDst, int32_t count) {
  if (NuqStatus status = firstError(notNull(srcDst), atLeastOne(count))) return status;
  using Bytes = std::array<char, sizeof(float)>;  // at any address
  const auto placeOf = [](Bytes value) {
    const auto bits = std::bit_cast<int32_t>(value);
    return bits < 0 ? bits ^ INT32_MAX : bits;
  };
  auto* const first = reinterpret_cast<Bytes*>(srcDst);
  std::sort(first, first + count, [=](Bytes a, Bytes b) { return placeOf(a) < placeOf(b); });
  return nuqOk;
}

// The same for callers that bring a work buffer. Its size is fixed, though nothing is stored there.
inline NuqStatus ownRadixSort_32f(float* srcDst, int32_t count, void* buffer) {
  return buffer == nullptr ? nuqErrNullPointer : ownQuickSort_32f(srcDst, count);
}
inline NuqStatus ownRadixSortWorkSize(int32_t count, NuqDataType type, int32_t* size) {
  if (NuqStatus status = firstError(notNull(size), atLeastOne(count))) return status;
  for (const auto& [known, tables] :
       {std::pair(nuqDataType8u, 1024),
        {nuqDataType16u, 2112},
        {nuqDataType16s, 2112},
        {nuqDataType32u, 20576},
        {nuqDataType32s, 20576},
        {nuqDataType32f, 20576},
        {nuqDataType64f, 41152}}) {
    if (type == known) return reportSize(ByteCount(count) * sizeOf(type) + tables, size);
  }
  *size = 0;
  return nuqErrDataType;
}

// The first of the smallest, or of the largest, elements, and its index, unless that is null. NaNs
// count only where there is nothing else.
inline NuqStatus ownVecMinIndex_32f(const float* src, int32_t count, float* min, int32_t* index) {
  int32_t x, y;
  return nuqiMinIndx_32f_C1R(src, 0, {count, 1}, min, index == nullptr ? &x : index, &y);
}
inline NuqStatus ownVecMaxIndx_32f(const float* src, int32_t count, float* max, int32_t* index) {
  int32_t x, y;
  return nuqiMaxIndx_32f_C1R(src, 0, {count, 1}, max, index == nullptr ? &x : index, &y);
}
inline NuqStatus ownVecMin_32f(const float* src, int32_t count, float* min) {
  return ownVecMinIndex_32f(src, count, min, nullptr);
}
inline NuqStatus ownVecMax_32f(const float* src, int32_t count, float* max) {
  return ownVecMaxIndx_32f(src, count, max, nullptr);
}

// In single precision and 32 lanes, which are brought together after 8192 numbers. Not inlined,
// since short rows then take less time.
[[gnu::noinline]] inline double sumInLanes(const float* src, int64_t count) {
  double sum = 0;
  for (int64_t first = 0; first < count; first += 8192) {
    const int64_t end = std::min(count - first, int64_t{8192});
    float lanes[32] = {};
    int64_t i = 0;
    for (; i + 32 <= end; i += 32) {
      for (int lane = 0; lane < 32; ++lane) lanes[lane] += loadElement(src + first + i + lane);
    }
    for (int lane = 0; i < end; ++i, ++lane) lanes[lane] += loadElement(src + first + i);
    for (int lane = 0; lane < 8; ++lane) {
      sum += (lanes[lane] + lanes[lane + 16]) + (lanes[lane + 8] + lanes[lane + 24]);
    }
  }
  return sum;
}

// In double precision, unless the hint is nuqHintFast. The mean is the same wherever the floats
// lie in memory.
inline NuqStatus ownVecMean_32f(const float* src, int32_t count, float* mean, NuqHint hint) {
  if (NuqStatus status = firstError(notNull(src, mean), atLeastOne(count))) return status;
  double sum;
  if (hint == nuqHintFast) {
    sum = sumInLanes(src, count);
  } else {
    nuqiSum_32f_C1R(src, 0, {count, 1}, &sum, nuqHintAccurate);
  }
  storeElement(mean, static_cast<float>(static_cast<double>(static_cast<float>(sum)) / count));
  return nuqOk;
}

}  // namespace nuqi
