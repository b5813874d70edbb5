// Sorts contiguous rows of floats and finds their extremes. Each routine checks its pointers first,
// then the number of elements. stats/row_mean.h has the mean.
#pragma once

#include <nuqi/min_max_index.h>

#include <algorithm>
#include <array>
#include <bit>

#include "core/buffer.h"
#include "core/check.h"
#include "core/register.h"

namespace nuqi {

// Sorts in ascending order, -0 before +0. Negative NaNs come first, positive ones last.
inline NuqStatus ownQuickSort_32f(float* srcDst, int32_t count) {
  if (NuqStatus status = firstError(notNull(srcDst), atLeastOne(count))) return status;
  using Bytes = std::array<char, sizeof(float)>;  // elements may be unaligned
  const auto sortKeyOf = [](Bytes value) {
    const auto bits = std::bit_cast<int32_t>(value);
    return bits < 0 ? bits ^ INT32_MAX : bits;
  };
  auto* const first = reinterpret_cast<Bytes*>(srcDst);
  std::sort(first, first + count, [=](Bytes a, Bytes b) { return sortKeyOf(a) < sortKeyOf(b); });
  return nuqOk;
}

// The same with a work buffer, which must not be null. Its reported size is fixed, but nothing is
// stored there.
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

// The smallest or largest element and the index of its first occurrence, which may be null. NaNs
// are ignored unless there is nothing else.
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

}  // namespace nuqi
