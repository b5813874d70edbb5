/*
 * Checks that sizes too large for their result are refused without touching it, and that
 * BufferAreas counts the same bytes with and without memory.
 */
#include "core/buffer.h"

#include <gtest/gtest.h>

namespace nuqi::test {
namespace {

TEST(Buffer, RefusesSizesThatOverflow) {
  int32_t size = 7;
  int64_t longSize = 7;
  // This is 2^70, beyond int64_t, and the overflow must survive further sums, rounding and max.
  const ByteCount absurd = ByteCount(int64_t{1} << 40) * (int64_t{1} << 30);
  for (ByteCount bytes : {absurd, absurd + 1, (absurd * 4).roundedUp(64), max(1, absurd)}) {
    EXPECT_EQ(reportSize(bytes, &longSize), nuqErrSizeOverflow);
    EXPECT_EQ(longSize, 7);
  }
  EXPECT_EQ(reportSize(ByteCount(INT32_MAX) + 1, &size), nuqErrSizeOverflow);
  EXPECT_EQ(size, 7);
  EXPECT_EQ(reportSize(ByteCount(INT32_MAX), &size), nuqOk);
  EXPECT_EQ(size, INT32_MAX);
  EXPECT_EQ(ByteCount(65).roundedUp(64).value(), 128);
  EXPECT_EQ(ByteCount(64).roundedUp(64).value(), 64);
}

TEST(Buffer, PlacesAreasWhereTheSizeQueryExpectsThem) {
  alignas(64) char memory[256];
  BufferAreas counted, carved(memory + 1, 64);
  // Carving starts at memory + 64, the next multiple of 64. The areas then begin at offsets 0, 8
  // and 32, and 32 + 10 gives 42.
  for (BufferAreas* areas : {&counted, &carved}) {
    char* const bytes = areas->take<char>(3);
    double* const numbers = areas->take<double>(2);
    char* const rows = areas->take<char>(10, 32);
    EXPECT_EQ(areas->bytes().value(), 42);
    if (areas == &carved) {
      EXPECT_EQ(bytes, memory + 64);
      EXPECT_EQ(reinterpret_cast<char*>(numbers), memory + 72);
      EXPECT_EQ(rows, memory + 96);
    } else {
      EXPECT_EQ(rows, nullptr);
    }
  }
}

}  // namespace
}  // namespace nuqi::test
