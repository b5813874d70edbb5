/*
 * Checks image allocation, the version record and the hardware queries of nuqcore. The allocation
 * tests look at the returned pointer and the step together, since the step tells a row that is too
 * long from an image that is too large. The version test compares the fields of one record with
 * each other. The cache test compares the reported size with what the operating system shows,
 * where it does.
 */
#include <gtest/gtest.h>
#include <nuqcore.h>
#include <nuqi/malloc.h>
#include <nuqi/version.h>

#include <algorithm>
#include <cstring>
#include <fstream>
#include <string>
#include <utility>

namespace nuqi::test {
namespace {

TEST(Malloc, PadsRows) {
  struct Case {
    int32_t width, height, step;
  };
  // Steps are multiples of 64 bytes. With 3 bytes per pixel, 21 pixels take 63 bytes and fit into
  // 64, while 22 take 66 and need 128.
  for (const Case& c : {Case{1, 1, 64}, Case{21, 2, 64}, Case{22, 10, 128}}) {
    int32_t step = -1;
    uint8_t* const pixels = nuqiMalloc_8u_C3(c.width, c.height, &step);
    ASSERT_NE(pixels, nullptr) << c.width;
    EXPECT_EQ(step, c.step) << c.width;
    std::memset(pixels, 1, step * c.height);
    nuqiFree(pixels);
  }
}

TEST(Malloc, RefusesInvalidSizes) {
  // Three times the last width is 2147483649, which is more than a 32-bit step can hold.
  for (const auto& [width, height] : {std::pair{0, 5}, {-5, 5}, {5, 0}, {5, -1}, {715827883, 1}}) {
    int32_t step = -1;
    EXPECT_EQ(nuqiMalloc_8u_C3(width, height, &step), nullptr) << width;
    EXPECT_EQ(step, 0) << width;
  }
  EXPECT_EQ(nuqiMalloc_8u_C1(1, 1, nullptr), nullptr);
}

TEST(Malloc, ReportsTheStepOfAnImageThatIsTooLarge) {
  int32_t step = -1;
  // This width is the largest multiple of 64 in 32 bits, so the step is valid and is reported
  // although two such rows are refused. One more pixel would round up to 2^31, so the step becomes
  // 0.
  EXPECT_EQ(nuqiMalloc_8u_C1(0x7FFFFFC0, 2, &step), nullptr);
  EXPECT_EQ(step, 0x7FFFFFC0);
  EXPECT_EQ(nuqiMalloc_8u_C1(0x7FFFFFC1, 1, &step), nullptr);
  EXPECT_EQ(step, 0);
  int64_t longStep = -1;
  // The step of 2^33 fits, but 2^31 such rows make 2^64 bytes, which overflows.
  EXPECT_EQ(nuqiMalloc_8u_C1_L(int64_t{1} << 33, int64_t{1} << 31, &longStep), nullptr);
  EXPECT_EQ(longStep, int64_t{1} << 33);
  EXPECT_EQ(nuqiMalloc_32sc_AC4_L(INT64_MAX, 1, &longStep), nullptr);
  EXPECT_EQ(longStep, 0);
  float* const pixels = nuqiMalloc_32f_C1_L(17, 3, &longStep);
  ASSERT_NE(pixels, nullptr);
  EXPECT_EQ(longStep, 128);
  nuqiFree(pixels);
}

TEST(Version, HasTheSameNumbersInItsText) {
  const NuqVersion* const version = nuqiGetLibVersion();
  EXPECT_EQ(version, nuqiGetLibVersion());
  EXPECT_EQ(version->version,
            std::to_string(version->major) + "." + std::to_string(version->minor) + "." +
                std::to_string(version->majorBuild) + " (r" + std::to_string(version->build) + ")");
  EXPECT_STREQ(version->name, "nuqIP AVX2 (z3)");
  EXPECT_EQ(std::memcmp(version->targetCpu, "z3\0", 4), 0);
  char month[4];
  int day = 0, year = 0, end = 0;
  // The last conversion stores the number of characters read and does not count in the result,
  // which is why 3 is expected.
  EXPECT_EQ(std::sscanf(version->buildDate, "%3s %d %d%n", month, &day, &year, &end), 3);
  EXPECT_EQ(version->buildDate[end], 0);
  // Reading skips extra blanks and accepts leading zeros, so only rebuilding the text shows that
  // there are none.
  EXPECT_EQ(version->buildDate,
            std::string(month) + " " + std::to_string(day) + " " + std::to_string(year));
}

TEST(Nuqcore, ReportsTheSizesOfCaches) {
  int32_t cache = 0, line = 0;
  ASSERT_EQ(nuqGetMaxCacheSizeB(&cache), 0);
  EXPECT_GE(cache, 0x10000);
  // The operating system reports the same size, if it shows the caches.
  int32_t largest = 0;
  for (int index = 0; index < 8; ++index) {
    std::ifstream size(
        "/sys/devices/system/cpu/cpu0/cache/index" + std::to_string(index) + "/size");
    // Reading the number stops at the unit after it. Files that do not exist leave the maximum as
    // it is.
    if (int32_t kilobytes = 0; size >> kilobytes) largest = std::max(largest, kilobytes * 1024);
  }
  if (largest > 0) {
    EXPECT_EQ(cache, largest);
  }
  nuq_get_cache_line_size(&line);
  EXPECT_EQ(line, 64);
}

TEST(Nuqcore, HasTheFeaturesForStreamingStores) {
  EXPECT_NE(ownGetFeature(0x10008000), 0);
  EXPECT_EQ(ownGetFeature(0x10008001), 0);
}

}  // namespace
}  // namespace nuqi::test
