/*
 * Checks the deinterlacing filter against a model that copies even rows and rebuilds odd ones from
 * up to three rows on either side, then checks its argument errors.
 */
#include <nuqi/deinterlace.h>

#include "tests/support/test_image.h"

namespace nuqi::test {
namespace {

int interpolated(const TestImage<uint8_t>& src, int x, int y, int threshold) {
  const auto at = [&](int distance) {
    // Clamping keeps the row's parity. With a height of 8 and y = 7, a distance of 1 or 3 gives
    // row 6 and a distance of 2 gives row 7.
    const int last = src.height() - (distance % 2 == 0 ? 1 : 2), first = last % 2;
    return +src.at(x, std::clamp(y + distance, first, last));
  };
  const int difference = 8 * at(0) - 4 * (at(-2) + at(2));
  int value = (difference + at(-3) + 7 * at(-1) + 7 * at(1) + at(3) + 8) >> 4;
  if (std::abs(difference) < threshold) {
    value = std::clamp(value, std::min(at(-1), at(1)), std::max(at(-1), at(1)));
  }
  return std::clamp(value, 0, 255);
}

TEST(Deinterlace, ComputesOddRowsFromTheirNeighbours) {
  for (Geometry geometry : geometries({1, 7, 31, 32, 33, 100})) {
    for (int height : {8, 10, 14}) {
      // The difference spans -2040 to 2040 and the comparison is strict, so 0 never limits the
      // value to the adjacent rows, 2041 always does, and 2040 spares just the extremes.
      for (int threshold : {0, 1, 700, 2040, 2041, 32768, 65535}) {
        geometry.height = height;
        TestImage<uint8_t> src(geometry, 1), dst(geometry, 1);
        TestImage<uint8_t> expected = dst;
        expected.forEach([&](int x, int y, int) {
          const int value = y % 2 == 0 ? src.at(x, y) : interpolated(src, x, y, threshold);
          expected.set(x, y, 0, static_cast<uint8_t>(value));
        });
        EXPECT_EQ(
            nuqiDeinterlaceFilterCAVT_8u_C1R(src.pixels(), src.step(), dst.pixels(), dst.step(),
                                             static_cast<uint16_t>(threshold), dst.size()),
            nuqOk);
        ASSERT_SAME_IMAGE(dst, expected) << geometry << ", threshold " << threshold;
      }
    }
  }
}

TEST(Deinterlace, ChecksItsArgumentsInOrder) {
  const uint8_t src[80] = {};
  uint8_t dst[80];
  const auto deinterlace = [&](const uint8_t* source, NuqSize size) {
    return nuqiDeinterlaceFilterCAVT_8u_C1R(source, 1, dst, 1, 0, size);
  };
  EXPECT_EQ(deinterlace(nullptr, {0, 0}), nuqErrNullPointer);
  // Rejected are an empty width and heights that are odd or below 8.
  for (NuqSize size : {NuqSize{0, 8}, {1, 9}, {1, 6}, {1, -8}}) {
    EXPECT_EQ(deinterlace(src, size), nuqErrSize);
  }
}

}  // namespace
}  // namespace nuqi::test
