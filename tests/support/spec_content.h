// Tests that a spec contains nothing that earlier functions left on the stack. Otherwise it would
// get into every file to which the spec is written.
#pragma once

#include <gtest/gtest.h>

#include <vector>

#include "tests/support/exact_buffer.h"

namespace nuqi::test {

[[gnu::noinline]] inline void fillStack(int value) {
  volatile char bytes[1 << 14];
  for (volatile char& byte : bytes) byte = static_cast<char>(value);
}

// Whether init(spec) writes the same bytes whatever is on the stack.
template <typename Init>
bool containsNoStackData(int64_t specBytes, Init init) {
  ExactBuffer spec(specBytes);
  std::vector<uint8_t> contents[2];
  for (int i = 0; i < 2; ++i) {
    std::memset(spec.data(), 0, specBytes);
    fillStack(i + 1);
    EXPECT_EQ(init(spec.data()), 0);
    contents[i].assign(spec.data(), spec.data() + specBytes);
  }
  return contents[0] == contents[1];
}

}  // namespace nuqi::test
