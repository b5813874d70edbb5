/*
 * Checks copying, filling and zeroing of memory, and kernels over whole images, by comparing
 * complete buffers with expected ones built element by element. Destinations mostly start out as
 * 'x', so that stray writes show up as well. The tests share cacheBytes: they set it before their
 * calls, and the replaced query below hands it to the code under test, where it steers the choice
 * between ordinary and non-temporal stores.
 */
#include "core/memory.h"

#include <nuqcore.h>
#include <x86intrin.h>

#include <vector>

#include "tests/support/test_image.h"

// Replaces the function of the core library, so that the test can set the size of the cache.
static int32_t cacheBytes = 0;
int32_t nuqGetMaxCacheSizeB(int32_t* bytes) {
  *bytes = cacheBytes;
  // A size of 0 also gives a nonzero status, so that the tests cover a query without a usable
  // answer.
  return cacheBytes == 0;
}

namespace nuqi::test {
namespace {

// Tests small and large ranges at any address, with ordinary and with non-temporal stores. The
// bytes around them must not change.
TEST(Memory, CopiesAndFillsWholeRanges) {
  std::vector<char> src(0x400000 + 4096), dst(src.size()), expected;
  copyRandomBytes(src.data(), static_cast<int64_t>(src.size()));
  for (int32_t cache : {0, 0x10000, 0x7FFFFFFF}) {
    cacheBytes = cache;
    for (int64_t bytes :
         {1, 2, 3, 7, 8, 31, 32, 33, 63, 64, 65, 97, 255, 0x400001, 0x400000 + 1000}) {
      for (int offset : {0, 1, 31, 63}) {
        std::fill(dst.begin(), dst.end(), 'x');
        expected = dst;
        // The source starts 5 bytes into its buffer, so source and destination are aligned
        // differently for each of the offsets. The longest range ends 1000 + 63 bytes behind 4
        // MiB, within the 4096 spare bytes.
        std::copy_n(src.begin() + 5, bytes, expected.begin() + offset);
        EXPECT_EQ(ownVecCopy(src.data() + 5, dst.data() + offset, bytes), nuqOk);
        ASSERT_EQ(dst, expected) << bytes << " bytes to " << offset << ", cache " << cache;
      }
    }
  }
}

template <typename T>
void expectFills(const std::vector<T>& pixel) {
  std::vector<char> dst(0x200000 + 4096), expected;
  const int channels = static_cast<int>(pixel.size());
  const Pattern<T> pattern(pixel.data(), channels);
  for (int32_t cache : {0x10000, 0x7FFFFFFF}) {
    cacheBytes = cache;
    for (int64_t pixels : {1, 2, 5, 33, 1000, 0x200040}) {
      // The large count is meant in bytes, as the buffer has only 2 MiB and a little more: for
      // double, 0x200040 / 8 gives 0x40008 elements. Small counts stay as they are.
      const int64_t count = pixels / static_cast<int64_t>(pixels > 9999 ? sizeof(T) : 1);
      for (int offset : {0, 1, 32, 63}) {
        std::fill(dst.begin(), dst.end(), 'x');
        expected = dst;
        for (int64_t i = 0; i < count; ++i) {
          // The pattern begins with its first element at the destination, whatever the address.
          // With odd offsets the elements are unaligned, hence memcpy.
          std::memcpy(&expected[offset + i * sizeof(T)], &pixel[i % channels], sizeof(T));
        }
        ownMemSet(pattern, reinterpret_cast<T*>(dst.data() + offset), count);
        ASSERT_TRUE(dst == expected) << count << " elements to " << offset << ", cache " << cache;
      }
    }
  }
}

TEST(Memory, FillsWithPatternsOfAnyPeriod) {
  expectFills<uint8_t>({7});
  expectFills<uint8_t>({1, 2, 3});
  expectFills<uint16_t>({0x1234, 0x5678, 0x9ABC, 0xDEF0});
  expectFills<float>({-0.0f, 1.5f, 2.5f});
  expectFills<double>({3.25});
}

TEST(Memory, ZeroesForwardsDespiteTheDirectionFlag) {
  std::vector<char> dst(0x20000, 'x'), expected = dst;
  // Starts in the middle of the buffer. Zeroing backwards would clear about 0x8000 bytes below
  // begin, which are still inside the buffer and must stay 'x'.
  std::fill_n(expected.begin() + 0x10000, 0x8001, '\0');
  char* const begin = dst.data() + 0x10000;
  asm volatile("std" : : : "memory");
  ownMemZero(begin, 0x8001);
  const auto flags = __readeflags();
  // The calling convention requires a clear direction flag, so it is cleared before any library
  // code runs, but after the flags have been read.
  asm volatile("cld" : : : "memory");
  EXPECT_TRUE(dst == expected);
  EXPECT_NE(flags & 0x400, 0u);  // the caller's flag is restored
}

TEST(Memory, ChecksPointersBeforeCounts) {
  char byte = 1;
  EXPECT_EQ(ownVecCopy<char>(nullptr, &byte, 0), nuqErrNullPointer);
  EXPECT_EQ(ownVecCopy<char>(&byte, &byte, 0), nuqErrSize);
  EXPECT_EQ(ownVecZero<char>(nullptr, 0), nuqErrNullPointer);
  EXPECT_EQ(ownVecSet<char>(2, &byte, -1), nuqErrSize);
  EXPECT_EQ(byte, 1);
  EXPECT_EQ(ownVecZero(&byte, 1), nuqOk);
  EXPECT_EQ(byte, 0);
}

// Runs a kernel on two images and a pattern of constants. Non-temporal stores must not be used in
// place, for unaligned destinations, or if a source has gaps between its rows.
template <typename T>
void expectSums(int offset) {
  // Each row has 993 elements and a gap of 15. The image is over 3 million elements, far more than
  // the 64 KiB set as cache size.
  constexpr int width = 331, height = 3300, elements = 3 * width, step = 1008 * sizeof(T);
  std::vector<char> src(step * height + 64), dst(src.size(), 'x'), expected = dst;
  copyRandomBytes(src.data(), static_cast<int64_t>(src.size()));
  const T values[] = {1, 20, 170};
  const Pattern<T> constants(values, 3);
  const Image<const T> from{reinterpret_cast<const T*>(src.data() + 7), step};
  const Image<T> to{reinterpret_cast<T*>(dst.data() + offset), step};
  const Image<T> sums{reinterpret_cast<T*>(expected.data() + offset), step};
  const auto add = [](auto a, auto b, auto c) { return a + b + c; };
  const auto expectSum = [&](auto source) {
    // The second call works in place on the results of the first, and expected carries them over
    // as well, so the order of the two calls matters.
    mapElements(to, elements, height, add, source, from, constants);
    for (int i = 0; i < elements * height; ++i) {
      const int y = i / elements, x = i % elements;
      const Image<const T> old =
          source.pixels == to.pixels ? Image<const T>{sums.pixels, step} : from;
      // The sum is computed as int and then wraps: for bytes, 200 + 200 + 170 = 570 is stored as
      // 58.
      storeElement(sums.row(y) + x, static_cast<T>(loadElement(old.row(y) + x) +
                                                   loadElement(from.row(y) + x) + values[x % 3]));
    }
    ASSERT_TRUE(dst == expected) << sizeof(T) << " bytes at " << offset;
  };
  // Counts on the vector's memory being aligned to 16 bytes, so that the offset alone decides: 0,
  // 16 and 32 qualify, 1 and 8 don't.
  EXPECT_EQ(bypassesCache(elements, height, to, from), offset % 16 == 0);
  expectSum(from);
  // With 64 elements less per row the gap grows from 15 to 79 elements, which is too much. The
  // smaller gap is still accepted.
  EXPECT_FALSE(bypassesCache(elements - 64, height, to, from));
  EXPECT_FALSE(bypassesCache(elements, height, to, to));
  expectSum(to);
}

TEST(Memory, KernelsWriteWholeRowsWithNonTemporalStores) {
  cacheBytes = 0x10000;
  for (int offset : {0, 1, 8, 16, 32}) {
    expectSums<uint8_t>(offset);
    expectSums<uint16_t>(offset);
  }
}

}  // namespace
}  // namespace nuqi::test
