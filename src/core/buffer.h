// Work buffers and specs: memory that the caller provides, in the size that a query reports.
//
// The size query and the call that uses the buffer run the same description of its areas, so they
// can't disagree:
//
//   struct Areas {
//     float* sums;
//     uint8_t* rows;
//     Areas(BufferAreas& areas, const Region& region, const Mask& mask)
//         : sums(areas.take<float>(region.width)),
//           rows(areas.take<uint8_t>(ByteCount(region.width) * mask.height)) {}
//   };
//
//   BufferAreas areas;                     // in the query: adds up their sizes
//   Areas(areas, region, mask);
//   return reportSize(areas.bytes(), bufferSize);
//
//   BufferAreas areas(buffer);             // in the call: assigns their addresses
//   const Areas work(areas, region, mask);
//
// Some reported sizes are fixed, since callers rely on them. These are computed separately, as a
// ByteCount, and the areas must fit into them.
#pragma once

#include <cstdint>
#include <limits>

#include "core/image.h"

namespace nuqi {

// A non-negative number of bytes or elements. Its arithmetic saturates instead of wrapping around,
// so that absurd sizes are refused rather than mistaken for small ones.
class ByteCount {
 public:
  static constexpr int64_t tooMany = std::numeric_limits<int64_t>::max();

  constexpr ByteCount(int64_t count) : count_(count) {}

  friend constexpr ByteCount operator+(ByteCount a, ByteCount b) {
    int64_t sum;
    return __builtin_add_overflow(a.count_, b.count_, &sum) ? tooMany : sum;
  }
  friend constexpr ByteCount operator*(ByteCount a, ByteCount b) {
    int64_t product;
    return __builtin_mul_overflow(a.count_, b.count_, &product) ? tooMany : product;
  }
  friend constexpr ByteCount max(ByteCount a, ByteCount b) { return a.count_ > b.count_ ? a : b; }

  // Rounds up to a multiple of the argument, which must be a power of two.
  constexpr ByteCount roundedUp(int64_t multiple) const {
    const ByteCount end = *this + (multiple - 1);
    return end.isTooMany() ? end : ByteCount(end.count_ & -multiple);
  }

  constexpr bool isTooMany() const { return count_ == tooMany; }
  constexpr int64_t value() const { return count_; }

 private:
  int64_t count_;
};

// Writes the size for the caller. If its type can't hold the size, writes nothing and returns an
// error.
template <typename Size>
NuqStatus reportSize(ByteCount bytes, Size* size) {
  if (bytes.isTooMany() || bytes.value() > std::numeric_limits<Size>::max()) {
    return nuqErrSizeOverflow;
  }
  *size = static_cast<Size>(bytes.value());
  return nuqOk;
}

// Rounds an address up to a multiple of the alignment, which must be a power of two.
template <typename T = char>
T* alignedUp(const void* address, int64_t alignment) {
  const auto start = reinterpret_cast<uintptr_t>(address);
  const auto multiple = static_cast<uintptr_t>(alignment);
  return reinterpret_cast<T*>((start + multiple - 1) & -multiple);
}

// Lays out the areas of a buffer one after the other. The first one starts at the caller's address,
// rounded up to the constructor's alignment; the reported size must include the bytes that this may
// skip. Each area starts at a multiple of its own alignment, counted from there.
class BufferAreas {
 public:
  BufferAreas() = default;
  explicit BufferAreas(void* buffer, int64_t alignment = 1)
      : start_(alignedUp(buffer, alignment)) {}

  // Returns the next area, or null if only sizes are being added up.
  template <typename T>
  T* take(ByteCount elements, int64_t alignment = alignof(T)) {
    const ByteCount begin = bytes_.roundedUp(alignment);
    bytes_ = begin + elements * static_cast<int64_t>(sizeof(T));
    return start_ == nullptr ? nullptr : reinterpret_cast<T*>(start_ + begin.value());
  }

  ByteCount bytes() const { return bytes_; }

 private:
  char* start_ = nullptr;
  ByteCount bytes_ = 0;
};

}  // namespace nuqi
