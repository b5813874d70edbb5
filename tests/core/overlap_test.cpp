/*
 * Checks image functions whose source and destination share memory. expectSameWithin runs a
 * function twice, once from an untouched copy and once within a single block, and wants identical
 * blocks, gaps included. The other helper compares one call for a whole image with a call per row,
 * in which later rows may read what earlier ones wrote. The last test puts parameters, not pixels,
 * into the destination.
 */
#include "core/overlap.h"

#include <nuqi/add.h>
#include <nuqi/convert.h>
#include <nuqi/copy.h>
#include <nuqi/copy_border.h>
#include <nuqi/mirror.h>
#include <nuqi/swap_channels.h>

#include "tests/support/test_image.h"

namespace nuqi::test {
namespace {

// Moving pixels within one block of memory must give the same result as reading them from a copy of
// it. There are gaps between the rows, but if results are no larger than their source, contiguous
// rows are tested, too.
template <typename T>
void expectSameWithin(const char* name, int channels,
                      Callable<NuqStatus(const T*, T*, int step, NuqSize)> call,
                      bool isLarger = false) {
  // Nine rows are moved by at most 2, and results can be 3 rows higher, so at most 13 rows are in
  // use.
  constexpr int rows = 14;
  const int pixelBytes = channels * static_cast<int>(sizeof(T));
  for (int width : {1, 20, 33, 90, 700}) {
    // The 45 spare pixels leave room for the largest shift of 40.
    const int apart = (width + 45) * pixelBytes, together = width * pixelBytes;
    for (int step : isLarger ? std::vector{apart} : std::vector{apart, -apart, together}) {
      for (int x : {-40, -17, -1, 0, 1, 2, 17, 40}) {
        for (int y : {-2, 0, 1}) {
          std::vector<char> memory(rows * apart);
          copyRandomBytes(memory.data(), static_cast<int64_t>(memory.size()));
          std::vector<char> expected = memory, copy = memory;
          const auto at = [&](std::vector<char>& bytes, int left, int top) {
            // With a negative step, row 0 is the last one in memory and the following rows lie
            // below it.
            char* const first = bytes.data() + (step < 0 ? (rows - 1) * apart : 0);
            return reinterpret_cast<T*>(first + top * step) + left * channels;
          };
          const auto move = [&](std::vector<char>& from, std::vector<char>& to) {
            // A negative shift moves the source instead of the destination, so that neither starts
            // before the block: for x = -17 the source begins at column 17 and the destination at
            // column 0.
            const int left = std::max(-x, 0), top = std::max(-y, 0);
            return call(at(from, left, top), at(to, left + x, top + y), step, {width, 9});
          };
          // Source and destination are separate blocks here, so this result can't suffer from
          // overlap. The call must come first only in the sense that both blocks start with the
          // same bytes.
          ASSERT_EQ(move(copy, expected), nuqOk);
          ASSERT_EQ(move(memory, memory), nuqOk);
          ASSERT_TRUE(memory == expected)
              << name << ", " << width << " pixels by " << x << ", " << y << ", step " << step;
        }
      }
    }
  }
}

// The lambda captures nothing, so extra arguments must be constants or have static storage, such
// as mask and order below. __VA_OPT__ adds the comma only if there are extra arguments.
#define WITHIN(T, channels, function, ...)                                               \
  expectSameWithin<T>(#function, channels, [](auto src, auto dst, int step, auto size) { \
    return function(src, step, dst, step, size __VA_OPT__(, ) __VA_ARGS__);              \
  })

TEST(Overlap, PixelsCanMoveWithinAnImage) {
  WITHIN(uint8_t, 1, nuqiCopy_8u_C1R);
  WITHIN(float, 3, nuqiCopy_32f_C3R);
  WITHIN(uint8_t, 4, nuqiCopy_8u_AC4R);
  WITHIN(int16_t, 4, nuqiCopy_16s_AC4R);
  WITHIN(int32_t, 4, nuqiCopy_32s_AC4R);
  WITHIN(uint8_t, 3, nuqiCopy_8u_C3CR);
  WITHIN(uint8_t, 1, nuqiCopyManaged_8u_C1R, nuqCopyNonTemporal);

  static const auto mask = [] {
    std::vector<uint8_t> bytes(700 * 9);
    // Columns 0 to 64 of each row are off, then two of three are on. Widths up to 33 therefore
    // copy nothing at all, while a width of 90 copies some of the columns from 65 on.
    for (size_t i = 0; i < bytes.size(); ++i) bytes[i] = i % 700 > 64 && i % 3 != 0;
    return bytes;
  }();
  WITHIN(uint8_t, 1, nuqiCopy_8u_C1MR, mask.data(), 700);
  WITHIN(int16_t, 4, nuqiCopy_16s_C4MR, mask.data(), 700);
  WITHIN(uint8_t, 4, nuqiCopy_8u_AC4MR, mask.data(), 700);

  // The first three entries are a permutation of 0 to 2 by themselves, so the array also suits
  // three channels.
  static const int32_t order[] = {2, 0, 1, 3};
  WITHIN(uint16_t, 3, nuqiSwapChannels_16u_C3R, order);
  WITHIN(uint8_t, 4, nuqiSwapChannels_8u_C4R, order);
  WITHIN(uint8_t, 4, nuqiSwapChannels_8u_AC4R, order);
  WITHIN(uint8_t, 1, nuqiMirror_8u_C1R, nuqAxisHorizontal);
  WITHIN(uint16_t, 3, nuqiMirror_16u_C3R, nuqAxisVertical);
  WITHIN(uint8_t, 4, nuqiMirror_8u_AC4R, nuqAxisBoth);
}

TEST(Overlap, BordersCanBeAddedWithinAnImage) {
  const auto larger = [](NuqSize size) { return NuqSize{size.width + 4, size.height + 3}; };
  expectSameWithin<uint8_t>(
      "const", 1,
      [=](auto src, auto dst, int step, auto size) {
        return nuqiCopyConstBorder_8u_C1R(src, step, size, dst, step, larger(size), 1, 2, 7);
      },
      true);
  // With equal pointers these functions work in place, so the pointers always differ here.
  expectSameWithin<uint16_t>(
      "replicate", 4,
      [=](auto src, auto dst, int step, auto size) {
        // 12 elements are 3 pixels. The pointers would be equal only for a shift of -3 within the
        // same row, which isn't among those tested.
        return nuqiCopyReplicateBorder_16u_AC4R(
            src, step, size, dst + 12, step, larger(size), 1, 2);
      },
      true);
  expectSameWithin<uint8_t>(
      "mirror", 3,
      [=](auto src, auto dst, int step, auto size) {
        return nuqiCopyMirrorBorder_8u_C3R(src, step, size, dst + 9, step, larger(size), 1, 2);
      },
      true);
}

// Contiguous rows are processed as one, but not if that would change the result.
TEST(Overlap, OneCallGivesTheSameAsACallPerRow) {
  // Shifts reach from -481 to 480 and images take up to 6 * 80 = 480 bytes, so everything lies
  // between bytes 19 and 1460 of the 1500.
  constexpr int width = 40, height = 6, source = 500;
  const auto expectLikeRows = [&](const char* name, int srcStep, int dstStep, auto call) {
    // 40 and 80 are the row sizes, 240 and 480 the sizes of whole images. Their neighbours 479 and
    // 481 make the images overlap by one byte or leave a gap of one.
    for (int shift : {-481, -480, -240, -80, -40, -17, -1, 0, 1, 17, 40, 80, 240, 479, 480}) {
      std::vector<uint8_t> memory(1500);
      copyRandomBytes(reinterpret_cast<char*>(memory.data()), 1500);
      std::vector<uint8_t> expected = memory;
      for (int y = 0; y < height; ++y) {
        // Going from the top row to the bottom row defines the expected result, even where a row
        // overwrites the source of a later one.
        call(&expected[source + y * srcStep], &expected[source + shift + y * dstStep], 1);
      }
      call(&memory[source], &memory[source + shift], height);
      ASSERT_EQ(memory, expected) << name << " by " << shift;
    }
  };
  expectLikeRows("add", width, width, [](auto* src, auto* dst, int rows) {
    nuqiAdd_8u_C1RSfs(src, width, dst, width, dst, width, {width, rows}, 0);
  });
  expectLikeRows("widen", width, 2 * width, [](auto* src, auto* dst, int rows) {
    nuqiConvert_8u16u_C1R(src, width, reinterpret_cast<uint16_t*>(dst), 2 * width, {width, rows});
  });
  expectLikeRows("narrow", 2 * width, width, [](auto* src, auto* dst, int rows) {
    nuqiConvert_16u8u_C1R(reinterpret_cast<uint16_t*>(src), 2 * width, dst, width, {width, rows});
  });
}

TEST(Overlap, ConstantsMayLieInTheDestination) {
  uint8_t image[4][30] = {};
  image[1][15] = 7;
  // The destination covers bytes 12 to 29 of each row and thus the constants 7, 0, 0 at bytes 15
  // to 17 of row 1. The border must get their values from before the call.
  ASSERT_EQ(nuqiCopyConstBorder_8u_C3R(
                image[0], 30, {4, 2}, &image[0][12], 30, {6, 4}, 1, 1, &image[1][15]),
            nuqOk);
  EXPECT_EQ(image[0][12], 7);

  std::array<int32_t, 9> row = {10, 11, 12, 20, 21, 22, 2, 1, 0};
  // The destination, elements 3 to 8, covers the second source pixel and the channel order 2, 1,
  // 0. Both must be read before they are overwritten: 10, 11, 12 becomes 12, 11, 10 and 20, 21, 22
  // becomes 22, 21, 20.
  ASSERT_EQ(nuqiSwapChannels_32s_C3R(&row[0], 24, &row[3], 24, {2, 1}, &row[6]), nuqOk);
  EXPECT_EQ(row, (std::array<int32_t, 9>{10, 11, 12, 12, 11, 10, 22, 21, 20}));
}

}  // namespace
}  // namespace nuqi::test
