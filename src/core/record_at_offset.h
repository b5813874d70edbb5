// Specs that start after the first byte of the caller's memory, at the next address that is a
// multiple of 8. The first byte holds the distance, 1 to 8 bytes. The memory may have been copied
// since then, so a record that is read can be at any address.
#pragma once

#include <cstdint>

namespace nuqi {

// Writes the distance and returns the address of a new record.
template <typename Record>
Record* createAtOffset(void* memory) {
  auto* const first = static_cast<uint8_t*>(memory);
  *first = static_cast<uint8_t>(8 - reinterpret_cast<uintptr_t>(first) % 8);
  return reinterpret_cast<Record*>(first + *first);
}

// Returns null if the first byte is not a valid distance. Fields of the record must be read with
// loadElement, since they may be unaligned.
template <typename Record>
const Record* findAtOffset(const void* memory) {
  const auto* const first = static_cast<const uint8_t*>(memory);
  return *first < 1 || *first > 8 ? nullptr : reinterpret_cast<const Record*>(first + *first);
}

}  // namespace nuqi
