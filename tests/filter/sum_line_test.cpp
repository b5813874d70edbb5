/*
 * Compares sums of windows along rows and down columns with a plain model that repeats the order
 * of the additions, because rounding makes float results depend on it. One template covers window
 * sizes, anchors and geometries, and a macro runs it for one, three and four channels. Separate
 * tests cover large sums, rounding in each step, and which of several wrong arguments is reported.
 */
#include <nuqi/sum_line.h>

#include "tests/support/neighbourhood.h"

namespace nuqi::test {
namespace {

// Some windows have sums that floats represent exactly. The sums of others are rounded in each
// step, or only once. In rows, windows of up to five pixels are summed from scratch.
template <typename T, int channels, bool isRow, typename Call>
void expectSums(Call call) {
  constexpr bool isExact = isRow && std::is_same_v<T, uint16_t>;
  for (int size : {1, 2, 5, 6, 600}) {
    for (int anchor : {0, size / 2, size - 1}) {
      Mask mask = isRow ? Mask(size, 1) : Mask(1, size);
      (isRow ? mask.left : mask.top) = anchor;
      for (const Geometry& geometry : geometries({1, 2, 3, 7, 17, 40, 1100})) {
        if (size > 6 && geometry.width % 20 != 0) continue;
        // With windows of one pixel, this function only converts, and rejects negative steps.
        const bool isConversion = isExact && channels == 3 && size == 1;
        if (isConversion && geometry.placement == Placement::BottomUp) continue;
        Neighbourhood<T> src(geometry, channels, mask, nuqBorderInMemoryAll);
        TestImage<float> dst(geometry, channels), expected = dst;
        // Computes results in order: sums along rows start anew in each row, and those down columns
        // continue from the row above.
        expected.forEach([&](int x, int y, int c) {
          // Positions count along the window's direction, and at() takes off the anchor, so
          // at(place) is the window's first pixel. With size 5 and anchor 2, the window of pixel 7
          // covers pixels 5 to 9.
          const int place = isRow ? x : y;
          const auto at = [&](int i) {
            return int{isRow ? src.at(i - anchor, y, c) : src.at(x, i - anchor, c)};
          };
          float sum = 0;
          if (place == 0 || isExact) {
            int64_t exact = 0;
            for (int i = 0; i < size; ++i) {
              exact += at(place + i);
              sum += static_cast<float>(at(place + i));
            }
            if (isExact) sum = static_cast<float>(exact);
          } else {
            // The pixel that leaves is subtracted from the one that enters in integers, so only
            // the addition rounds. For size 5, the sum at 1 is the sum at 0 plus at(5) - at(0).
            sum = expected.at(isRow ? x - 1 : x, isRow ? y : y - 1, c) +
                  static_cast<float>(at(place - 1 + size) - at(place - 1));
          }
          expected.set(x, y, c, sum);
        });
        ASSERT_EQ(
            call(src.pixels(), src.step(), dst.pixels(), dst.step(), dst.size(), size, anchor),
            nuqOk);
        ASSERT_SAME_IMAGE(dst, expected)
            << geometry << ", window " << size << ", anchor " << anchor << ", " << channels
            << " channels";
      }
    }
  }
}

#define EXPECT_FORMS(name, isRow, code, T)                        \
  expectSums<T, 1, isRow>(nuqiSumWindow##name##_##code##32f_C1R); \
  expectSums<T, 3, isRow>(nuqiSumWindow##name##_##code##32f_C3R); \
  expectSums<T, 4, isRow>(nuqiSumWindow##name##_##code##32f_C4R);

TEST(SumLine, SumsAlongRows) {
  EXPECT_FORMS(Row, true, 8u, uint8_t);
  EXPECT_FORMS(Row, true, 16u, uint16_t);
  EXPECT_FORMS(Row, true, 16s, int16_t);
}

TEST(SumLine, SumsDownColumns) {
  EXPECT_FORMS(Column, false, 8u, uint8_t);
  EXPECT_FORMS(Column, false, 16u, uint16_t);
  EXPECT_FORMS(Column, false, 16s, int16_t);
}

TEST(SumLine, LargeSumsDontOverflow) {
  const int size = 40000;
  // One pixel more than the window makes room for two windows. Each sums to 2621400000, above the
  // signed 32-bit limit of 2147483647, and is rounded once, to 2621400064.
  const std::vector<uint16_t> row(size + 1, 65535);
  float sums[2] = {};
  EXPECT_EQ(nuqiSumWindowRow_16u32f_C1R(row.data(), 0, sums, 8, {2, 1}, size, 0), nuqOk);
  EXPECT_EQ(sums[0], 65535.0f * size);
  EXPECT_EQ(sums[1], 65535.0f * size);
}

// Sums that floats can't represent exactly.
TEST(SumLine, LargeSumsAreRoundedInEachStep) {
  const auto expectRounded = [](auto brightest, int size, auto sumRow) {
    const std::vector<decltype(brightest)> row(size + 1, brightest);
    float sums[2] = {}, expected = 0;
    for (int i = 0; i < size; ++i) expected += brightest;
    // If rounding in each step gave the same as rounding once, the checks below couldn't tell them
    // apart. Both 600 * 32767 and 70000 * 255 exceed 2^24, up to which floats hold every integer.
    EXPECT_NE(expected, static_cast<float>(int64_t{size} * brightest));
    EXPECT_EQ(sumRow(row.data(), 0, sums, 8, NuqSize{2, 1}, size, 0), nuqOk);
    EXPECT_EQ(sums[0], expected);
    // The entering and leaving pixels are equal, so the second sum keeps the first one's rounding.
    EXPECT_EQ(sums[1], expected);
  };
  expectRounded(int16_t{32767}, 600, nuqiSumWindowRow_16s32f_C1R);
  expectRounded(uint8_t{255}, 70000, nuqiSumWindowRow_8u32f_C1R);
}

// Calls with several wrong arguments show which check comes first. The forms differ: 16s rows
// accept a width of 0, while 16u rows report it even before a mask size of 0.
TEST(SumLine, ChecksItsArgumentsInOrder) {
  int16_t pixels[16] = {};
  uint16_t* const words = reinterpret_cast<uint16_t*>(pixels);
  float sums[16] = {};
  EXPECT_EQ(nuqiSumWindowRow_16s32f_C1R(nullptr, 0, sums, 0, {0, 0}, 0, 0), nuqErrNullPointer);
  EXPECT_EQ(nuqiSumWindowRow_16s32f_C1R(pixels, 0, sums, 0, {0, 0}, 0, 0), nuqErrMaskSize);
  EXPECT_EQ(nuqiSumWindowRow_16s32f_C1R(pixels, 0, sums, 0, {0, 0}, 2, 2), nuqErrAnchor);
  EXPECT_EQ(nuqiSumWindowRow_16s32f_C1R(pixels, 0, sums, 0, {0, 1}, 2, 1), nuqOk);
  EXPECT_EQ(nuqiSumWindowRow_16u32f_C1R(words, 0, sums, 0, {0, 1}, 0, 0), nuqErrSize);
  EXPECT_EQ(nuqiSumWindowRow_16u32f_C3R(words, -6, sums, 12, {1, 1}, 1, 0), nuqErrStep);
  EXPECT_EQ(nuqiSumWindowRow_16u32f_C3R(words, -6, sums, 12, {1, 1}, 2, 0), nuqOk);
  // In columns, three channels have the size checked before the pointers, and one channel the
  // other way round.
  EXPECT_EQ(nuqiSumWindowColumn_16s32f_C3R(nullptr, 0, sums, 0, {0, 1}, 0, 0), nuqErrSize);
  EXPECT_EQ(nuqiSumWindowColumn_16s32f_C1R(nullptr, 0, sums, 0, {0, 1}, 0, 0), nuqErrNullPointer);
  EXPECT_EQ(nuqiSumWindowColumn_16s32f_C1R(pixels, 0, sums, 0, {1, 0}, 1, 0), nuqOk);
}

}  // namespace
}  // namespace nuqi::test
