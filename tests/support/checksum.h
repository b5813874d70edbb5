// Checksums of results. Results must not change in any bit, and for floats the last bits depend on
// the summation order. A checksum only shows that something has changed. To see what, compare the
// results with those of an older build. Whether they are right is tested with a plain rule.
//
//   fillReproducibly(image);
//   ...
//   checksum.add(result);
//   EXPECT_EQ(checksum.value(), 2617364892);
#pragma once

#include "tests/support/test_image.h"

namespace nuqi::test {

class Checksum {
 public:
  template <typename T>
  void add(T value) {
    unsigned char bytes[sizeof(T)];
    std::memcpy(bytes, &value, sizeof value);
    for (unsigned char byte : bytes) sum_ = (sum_ ^ byte) * 16777619;
  }
  template <typename T>
  void add(const TestImage<T>& image) {
    image.forEach([&](int x, int y, int c) { add(image.at(x, y, c)); });
  }
  uint32_t value() const { return sum_; }

 private:
  uint32_t sum_ = 2166136261;
};
using Checksums = std::vector<uint32_t>;

// Fills an image with the same pixels in every run, whatever ran before. Every third integer is an
// extreme value.
template <typename T>
void fillReproducibly(TestImage<T>& image) {
  std::mt19937 engine(1);
  using Limits = std::numeric_limits<T>;
  image.forEach([&](int x, int y, int c) {
    const uint32_t number = engine();
    if constexpr (std::is_floating_point_v<T>) {
      image.set(x, y, c, static_cast<T>(static_cast<int32_t>(number) * 0x1p-21));
    } else {
      const T extremes[] = {Limits::min(), 0, 1, Limits::max()};
      image.set(x, y, c, number % 3 == 0 ? extremes[number / 3 % 4] : static_cast<T>(number >> 8));
    }
  });
}

}  // namespace nuqi::test
