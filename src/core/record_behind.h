// Specs that begin behind the first byte of the caller's memory, at the next multiple of 8. The
// byte tells how far that is: 1 to 8 bytes. Callers may copy the memory, so a record can be found
// at any address.
#pragma once

#include <cstdint>

namespace nuqi {

// Where a new record begins.
template <typename Record>
Record* placeBehind(void* memory) {
  auto* const first = static_cast<uint8_t*>(memory);
  *first = static_cast<uint8_t>(8 - reinterpret_cast<uintptr_t>(first) % 8);
  return reinterpret_cast<Record*>(first + *first);
}

// Null where the first byte is no such distance. What is found must be loaded by loadElement.
template <typename Record>
const Record* findBehind(const void* memory) {
  const auto* const first = static_cast<const uint8_t*>(memory);
  return *first < 1 || *first > 8 ? nullptr : reinterpret_cast<const Record*>(first + *first);
}

}  // namespace nuqi
