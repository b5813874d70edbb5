// A large number of sizes for tests that only do arithmetic, such as whether everything that a call
// stores in its work buffer fits into the reported size:
//
//   for (const NuqSize size : manySizes(1000000)) {
//     int reported;
//     if (nuqiFilterBoxBorderGetBufferSize(size, mask, type, 1, &reported) != nuqOk) continue;
//     ASSERT_LE(boxBytes(size, mask), reported) << size.width << " x " << size.height;
//   }
//
// Sides of all orders of magnitude up to 2^31 - 1 are equally frequent. Every second image is long
// and narrow, and many sides are close to a power of two.
#pragma once

#include <algorithm>
#include <cstdint>
#include <random>
#include <vector>

#include "nuqi/types.h"

namespace nuqi::test {

inline std::vector<NuqSize> manySizes(int count, uint32_t seed = 1) {
  std::mt19937 random(seed);
  const auto side = [&](int maxBits) {
    const int64_t power = int64_t{1} << random() % (maxBits + 1);
    const int64_t offset =
        random() % 4 == 0 ? static_cast<int64_t>(random() % 5) - 2 : random() % power;
    return static_cast<int>(std::clamp<int64_t>(power + offset, 1, INT32_MAX));
  };
  std::vector<NuqSize> sizes;
  for (int i = 0; i < count; ++i) {
    const bool isNarrow = i % 2 == 1;
    const int first = side(30), second = side(isNarrow ? 4 : 30);
    sizes.push_back(random() % 2 == 0 ? NuqSize{first, second} : NuqSize{second, first});
  }
  return sizes;
}

}  // namespace nuqi::test
