#include <nuqi/threshold_otsu.h>

#include <cmath>
#include <random>

#include "tests/support/test_image.h"

namespace nuqi::test {
namespace {

// The variance between the pixels up to a level and those above it, by its definition.
double varianceBetween(const TestImage<uint8_t>& image, int level) {
  double counts[2] = {}, sums[2] = {};
  image.forEach([&](int x, int y, int) {
    const bool isBright = image.at(x, y) > level;
    ++counts[isBright];
    sums[isBright] += image.at(x, y);
  });
  if (counts[0] == 0 || counts[1] == 0) return 0;
  const double difference = sums[0] / counts[0] - sums[1] / counts[1];
  return counts[0] * counts[1] * difference * difference;
}

TEST(ThresholdOtsu, MaximisesTheVarianceBetweenClasses) {
  for (const Geometry& geometry : topDownGeometries(geometries({2, 3, 5, 8, 31, 64, 101}))) {
    TestImage<uint8_t> image(geometry, 1);
    std::normal_distribution<double> dark(60, 20), bright(170, 30);
    image.forEach([&](int x, int y, int) {
      const double value = (randomEngine()() % 3 == 0 ? dark : bright)(randomEngine());
      image.set(x, y, 0, static_cast<uint8_t>(std::clamp(value, 0.0, 255.0)));
    });
    uint8_t found = 1;
    ASSERT_EQ(nuqiComputeThreshold_Otsu_8u_C1R(image.pixels(), image.step(), image.size(), &found),
              nuqOk);
    const double variance = varianceBetween(image, found);
    for (int level = 0; level < 256; ++level) {
      // A level without pixels has the same variance as the one before.
      EXPECT_LE(varianceBetween(image, level), variance * (1 + 1e-12)) << geometry;
    }
    // Of equally good levels, the lowest one is returned.
    EXPECT_TRUE(found == 0 || varianceBetween(image, found - 1) < variance) << geometry;
  }
}

TEST(ThresholdOtsu, ReturnsTheLowerOfTwoLevels) {
  const auto thresholdOf = [](std::vector<uint8_t> pixels, int width) {
    uint8_t found = 99;
    const NuqSize size = {width, static_cast<int>(pixels.size()) / width};
    EXPECT_EQ(nuqiComputeThreshold_Otsu_8u_C1R(pixels.data(), width, size, &found), nuqOk);
    return found;
  };
  EXPECT_EQ(thresholdOf({40, 40, 90, 40, 90, 40}, 3), 40);
  EXPECT_EQ(thresholdOf({0, 255}, 1), 0);
  EXPECT_EQ(thresholdOf({254, 255, 255}, 1), 254);
  EXPECT_EQ(thresholdOf({200, 200, 200}, 1), 0);
  // Two levels that are equally good except for the last bit.
  EXPECT_EQ(thresholdOf({103, 124, 124, 126, 126, 147}, 6), 103);
  // One pixel among more than 2^23 doesn't count as a class.
  std::vector<uint8_t> rare(4096 * 2049, 100);
  rare[5000] = 50;
  EXPECT_EQ(thresholdOf(rare, 4096), 0);
  rare.resize(4096 * 2048);
  EXPECT_EQ(thresholdOf(rare, 4096), 50);
}

TEST(ThresholdOtsu, ChecksItsArgumentsInOrder) {
  uint8_t src[8] = {1, 2, 3, 4}, found = 99;
  EXPECT_EQ(nuqiComputeThreshold_Otsu_8u_C1R(nullptr, 0, {0, 1}, &found), nuqErrNullPointer);
  EXPECT_EQ(nuqiComputeThreshold_Otsu_8u_C1R(src, 0, {0, 1}, nullptr), nuqErrNullPointer);
  EXPECT_EQ(nuqiComputeThreshold_Otsu_8u_C1R(src, -1, {0, 1}, &found), nuqErrSize);
  EXPECT_EQ(nuqiComputeThreshold_Otsu_8u_C1R(src, 3, {4, 1}, &found), nuqErrStep);
  EXPECT_EQ(nuqiComputeThreshold_Otsu_8u_C1R(src, -4, {4, 1}, &found), nuqErrStep);
  EXPECT_EQ(found, 99);
}

}  // namespace
}  // namespace nuqi::test
