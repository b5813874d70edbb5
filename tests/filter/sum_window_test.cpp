/*
 * Checks sums over rectangular windows against models of the order in which floats are added. A
 * macro wraps each function in a callable that also provides its work buffer, and expectSums
 * passes it to expectParts with a rule for the expected values, for each mask, region and border
 * type. Bytes give integers, so the order matters only for 16-bit pixels and floats. The last test
 * checks which of several wrong arguments is reported.
 */
#include <nuqi/sum_window.h>

#include "tests/filter/box_orders.h"

namespace nuqi::test {
namespace {

// The buffer gets the size that the library reports for this region and mask. EXPECT_EQ is needed
// here, since ASSERT_EQ returns without a value and this lambda returns a status.
#define SUM(codes, source, layout)                                                                 \
  [&](auto& src, auto& dst, NuqSize mask) {                                                        \
    int32_t size = 0;                                                                              \
    EXPECT_EQ(                                                                                     \
        nuqiSumWindowGetBufferSize(dst.size(), mask, nuqDataType##source, layout.channels, &size), \
        nuqOk);                                                                                    \
    ExactBuffer buffer(size);                                                                      \
    return nuqiSumWindow_##codes##_##layout##R(                                                    \
        src.pixels(), src.step(), dst.pixels(), dst.step(), dst.size(), mask, src.type(),          \
        src.value(), buffer.data());                                                               \
  }

const std::vector<NuqSize> sizes = {{1, 1}, {7, 5}, {45, 31}, {53, 48}};

// Some masks have sums that floats represent exactly. The sums of others depend on the summation
// order.
template <typename T, typename D, typename Call>
void expectSums(int channels, int processed, const std::vector<Mask>& masks,
                const CarriedSums& sums, Call call, const std::vector<NuqSize>& regions = sizes) {
  for (const Mask& mask : masks) {
    // Each mask needs its own copy, because isDirect depends on the mask's width for bytes with
    // three channels.
    CarriedSums rule = sums;
    const bool isShort = mask.width == 3 || mask.width == 5;
    if (sizeof(T) == 1 && channels == 3) rule.isDirect = isShort;
    for (const NuqSize& region : regions) {
      // A guard page behind each row uses up memory mappings, whose number is limited.
      const bool hasGuards = region.width % 3 != 0 && mask.height < 100;
      // Of the widths used here, 45 and 2100 are multiples of 3 and go without guards, as do masks
      // of 100 rows or more.
      const Placement placement = hasGuards ? Placement::EndsAtGuard : Placement::OddAddress;
      for (int type : {0xF0, 0x03, 0x91, 0x66}) {
        expectParts<T, D>(
            {region.width, region.height, placement}, mask, type, channels, processed,
            [&](const Part& part, const PixelAt& at) { return rule(part, mask, at); }, call);
      }
    }
  }
}

// No mask here has more than 16 * 16 = 256 pixels, so sums of uint16_t reach at most 256 * 65535 =
// 16776960, just below 2^24, and floats hold them exactly in any order.
const std::vector<Mask> masks = {{1, 1}, {3, 3}, {5, 5}, {2, 2},   {4, 3},  {7, 1},
                                 {1, 6}, {9, 8}, {6, 7}, {16, 16}, {17, 4}, {33, 2}};
// These masks have at least 300 pixels. Sums of uint16_t can then reach 300 * 65535 = 19660500,
// above 2^24, where rounding can reveal the order of the additions.
const std::vector<Mask> largeMasks = {
    {33, 20}, {34, 21}, {35, 22}, {40, 18}, {1, 300}, {5, 300}, {6, 300}, {7, 300}, {8, 300}};

TEST(SumWindow, SumsOfBytesAreIntegers) {
  expectSums<uint8_t, int32_t>(1, 1, masks, {}, SUM(8u32s, 8u, C1));
  expectSums<uint8_t, int32_t>(3, 3, masks, {}, SUM(8u32s, 8u, C3));
  expectSums<uint8_t, int32_t>(4, 4, masks, {}, SUM(8u32s, 8u, C4));
  expectSums<uint8_t, int32_t>(4, 3, masks, {}, SUM(8u32s, 8u, AC4));
  expectSums<uint8_t, int32_t>(1, 1, {{2, 140}, {300, 250}}, {}, SUM(8u32s, 8u, C1));
}

// The sums of columns have 16 bits as long as they fit.
TEST(SumWindow, SumsOfWhitePixelsDontOverflow) {
  const std::vector<uint8_t> white(30, 255);
  // A white column sums to 255 * height. The first two heights give 32640 and 32895, on either
  // side of the signed 16-bit limit, 257 gives 65535, the unsigned limit, and 300 goes beyond
  // both.
  for (int height : {128, 129, 257, 300}) {
    std::vector<int32_t> sums(white.size());
    int32_t size = 0;
    nuqiSumWindowGetBufferSize({30, 1}, {9, height}, nuqDataType8u, 1, &size);
    ExactBuffer buffer(size);
    // Replicating the border makes every pixel under the mask white, though the region has a
    // single row.
    EXPECT_EQ(nuqiSumWindow_8u32s_C1R(white.data(), 30, sums.data(), 120, {30, 1}, {9, height},
                                      nuqBorderReplicate, nullptr, buffer.data()),
              nuqOk);
    EXPECT_EQ(sums, std::vector<int32_t>(white.size(), 9 * 255 * height)) << height;
  }
}

TEST(SumWindow, SumsOf16BitPixelsHaveAFixedOrder) {
  std::vector<Mask> all = masks;
  all.insert(all.end(), largeMasks.begin(), largeMasks.end());
  const CarriedSums byFours{.isByFours = true}, inLanes{.startsInLanes = true};
  expectSums<uint16_t, float>(1, 1, all, byFours, SUM(16u32f, 16u, C1));
  expectSums<int16_t, float>(1, 1, all, byFours, SUM(16s32f, 16s, C1));
  expectSums<uint16_t, float>(3, 3, all, {}, SUM(16u32f, 16u, C3));
  expectSums<int16_t, float>(4, 4, all, inLanes, SUM(16s32f, 16s, C4));
  expectSums<uint16_t, float>(4, 3, all, inLanes, SUM(16u32f, 16u, AC4));
}

TEST(SumWindow, SumsOfFloatsHaveAFixedOrder) {
  const std::vector<Mask> all = {{1, 1}, {3, 3}, {5, 2}, {2, 2}, {16, 3}, {33, 4}};
  expectSums<float, float>(3, 3, all, {.startsInLanes = true}, SUM(32f, 32f, C3));
  expectSums<float, float>(4, 4, all, {.startsInLanes = true}, SUM(32f, 32f, C4));
  expectSums<float, float>(4, 3, all, {.startsInLanes = true}, SUM(32f, 32f, AC4));
  for (int width = 1; width <= 24; ++width) {
    for (const auto& [height, type] : {std::pair(3, 0x03), std::pair(5, 0x13)}) {
      const Mask mask(width, height);
      // The extra columns give region widths with each remainder modulo 8. A mask 5 pixels wide
      // gets regions of 13 to 20 columns, and fits inside them at 9 to 16 positions in a row.
      for (int rest = 0; rest < 8; ++rest) {
        expectParts<float, float>(
            {width + 8 + rest, height + 2, Placement::EndsAtGuard}, mask, type, 1, 1,
            [&](const Part& part, const PixelAt& at) { return FloatSums(part, mask, at, false)(); },
            SUM(32f, 32f, C1), {.edges = true});
      }
    }
  }
}

// Long rows are processed in pieces.
TEST(SumWindow, SumsContinueAcrossPiecesOfLongRows) {
  // This list hides the longer one of the same name. Sums of 4 * 3 pixels are exact, but 34 * 21 =
  // 714 pixels of uint16_t can round, so the result can depend on where a sum starts.
  const std::vector<Mask> masks = {{4, 3}, {34, 21}};
  const std::vector<NuqSize> wide = {{2100, 2}};
  expectSums<uint8_t, int32_t>(1, 1, masks, {}, SUM(8u32s, 8u, C1), wide);
  expectSums<uint8_t, int32_t>(4, 4, masks, {}, SUM(8u32s, 8u, C4), wide);
  expectSums<uint16_t, float>(1, 1, masks, {.isByFours = true}, SUM(16u32f, 16u, C1), wide);
  expectSums<uint16_t, float>(3, 3, masks, {}, SUM(16u32f, 16u, C3), wide);
}

TEST(SumWindow, ChecksItsArgumentsInOrder) {
  uint8_t pixels[64] = {}, buffer[512];
  int32_t sums[16] = {};
  const auto sum = [&](const uint8_t* src, int step, NuqSize region, NuqSize mask,
                       NuqBorderType type) {
    const NuqStatus one =
        nuqiSumWindow_8u32s_C1R(src, step, sums, 16, region, mask, type, nullptr, buffer);
    const NuqStatus three =
        nuqiSumWindow_8u32s_C3R(src, step, sums, 16, region, mask, type, nullptr, buffer);
    return std::pair(one, three);
  };
  using Statuses = std::pair<NuqStatus, NuqStatus>;
  // Several arguments are wrong at first and are corrected from call to call. With three channels
  // the border type is reported before a null pointer or a step of 0, which come first with one
  // channel.
  EXPECT_EQ(sum(nullptr, 0, {0, 1}, {0, 1}, 0x100), Statuses(nuqErrNullPointer, nuqErrBorderType));
  EXPECT_EQ(sum(pixels, 0, {0, 1}, {0, 1}, -10), Statuses(nuqErrStep, nuqErrBorderType));
  EXPECT_EQ(sum(pixels, 1, {0, 1}, {0, 1}, 0xF6), Statuses(nuqErrSize, nuqErrSize));
  EXPECT_EQ(sum(pixels, 1, {1, 1}, {0, 1}, 0xF6), Statuses(nuqErrMaskSize, nuqErrMaskSize));
  // A null border value is an error with 0xF6, but not with 0xF0 in the next call.
  EXPECT_EQ(sum(pixels, 1, {1, 1}, {1, 1}, 0xF6), Statuses(nuqErrNullPointer, nuqErrNullPointer));
  EXPECT_EQ(sum(pixels, 1, {1, 1}, {1, 1}, 0xF0), Statuses(nuqOk, nuqOk));
}

}  // namespace
}  // namespace nuqi::test
