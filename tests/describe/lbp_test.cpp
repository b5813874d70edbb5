/*
 * Checks codes whose bits tell which points around a pixel are at least as large as it. Tables
 * hold the points of each pattern and the bit that each point sets in each mode, and one helper
 * computes the expected codes from them for byte and float sources. Further tests cover NaNs,
 * negative zero and the order of the argument checks.
 */
#include <nuqi/lbp.h>

#include <cmath>

#include "tests/support/neighbourhood.h"

namespace nuqi::test {
namespace {

struct Points {
  int size;
  std::vector<std::pair<int, int>> places;
  std::vector<std::vector<int>> bits;  // of each point, in each mode
};

// One row per mode: of n points, point k sets bit (n - k) % n, k, n - 1 - k or (k + 1) % n. The
// table of sixteen follows the same rules.
const std::vector<std::vector<int>> eightBits = {
    {0, 7, 6, 5, 4, 3, 2, 1},
    {0, 1, 2, 3, 4, 5, 6, 7},
    {7, 6, 5, 4, 3, 2, 1, 0},
    {1, 2, 3, 4, 5, 6, 7, 0}};
const Points neighbours = {
    3, {{-1, -1}, {0, -1}, {1, -1}, {1, 0}, {1, 1}, {0, 1}, {-1, 1}, {-1, 0}}, eightBits};
const Points eightOf5x5 = {
    5, {{-1, -1}, {0, -2}, {1, -1}, {2, 0}, {1, 1}, {0, 2}, {-1, 1}, {-2, 0}}, eightBits};
// Clockwise from the left, with y pointing down. The path dips in to the inner diagonals and
// leaves out the corners of the 5 x 5 window.
const Points sixteen = {
    5,
    {{-2, -1},
     {-1, -1},
     {-1, -2},
     {0, -2},
     {1, -2},
     {1, -1},
     {2, -1},
     {2, 0},
     {2, 1},
     {1, 1},
     {1, 2},
     {0, 2},
     {-1, 2},
     {-1, 1},
     {-2, 1},
     {-2, 0}},
    {{0, 15, 14, 13, 12, 11, 10, 9, 8, 7, 6, 5, 4, 3, 2, 1},
     {0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15},
     {15, 14, 13, 12, 11, 10, 9, 8, 7, 6, 5, 4, 3, 2, 1, 0},
     {1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 0}}};

// The edge is replicated, whatever border type the caller passes.
template <typename T, typename Code, typename Call>
void expectCodes(const Points& points, Call call) {
  // Only the two lowest bits of the mode count, so 5 acts as 1 and -4 as 0.
  for (int mode : {0, 1, 2, 3, 5, -4}) {
    expectFiltered<T, Code>(
        {.mask = {points.size, points.size},
         .kinds = {nuqBorderReplicate},
         .name = "mode " + std::to_string(mode),
         .sizes = {{1, 1}, {2, 3}, {3, 1}, {5, 4}, {17, 6}, {33, 9}, {70, 11}, {9000, 2}}},
        [&](const auto& at, int x, int y, int) {
          int code = 0;
          for (size_t k = 0; k < points.places.size(); ++k) {
            const auto [right, down] = points.places[k];
            const bool isAtLeast = at(x + right, y + down, 0) >= at(x, y, 0);
            code |= isAtLeast << points.bits[mode & 3][k];
          }
          return code;
        },
        [&](auto& src, auto& dst) {
          // Keeps the sides in memory but swaps the kind, which must not change the codes.
          const NuqBorderType type = (src.type() & nuqBorderInMemoryAll) | nuqBorderConstant;
          return call(src.pixels(), src.step(), dst.pixels(), dst.step(), dst.size(), mode, type);
        });
  }
}

TEST(Lbp, SetsABitForEachPointThatIsAtLeastAsLarge) {
  expectCodes<uint8_t, uint8_t>(neighbours, nuqiLBPImageMode3x3_8u_C1R);
  expectCodes<float, uint8_t>(neighbours, nuqiLBPImageMode3x3_32f8u_C1R);
  expectCodes<uint8_t, uint8_t>(eightOf5x5, nuqiLBPImageMode5x5_8u_C1R);
  expectCodes<float, uint8_t>(eightOf5x5, nuqiLBPImageMode5x5_32f8u_C1R);
  expectCodes<uint8_t, uint16_t>(sixteen, nuqiLBPImageMode5x5_8u16u_C1R);
  expectCodes<float, uint16_t>(sixteen, nuqiLBPImageMode5x5_32f16u_C1R);
}

TEST(Lbp, NansSetNoBits) {
  const float src[] = {0, -0.0f, NAN, 1};
  uint8_t dst[4];
  ASSERT_EQ(nuqiLBPImageMode3x3_32f8u_C1R(src, 16, dst, 4, {4, 1}, 1, 0), nuqOk);
  // Clockwise from the top left, the points around dst[1] are in columns 0, 1, 2, 2, 2, 1, 0 and 0.
  EXPECT_EQ(dst[0], 0xFF);
  EXPECT_EQ(dst[1], 0b11100011);
  // Comparisons with NaN are false, so a NaN in the centre sets no bit.
  EXPECT_EQ(dst[2], 0);
  // The points are in columns 2, 3, 3, 3, 3, 3, 2 and 2, so only bits 1 to 5 are set.
  EXPECT_EQ(dst[3], 0b00111110);
}

TEST(Lbp, ChecksItsArgumentsInOrder) {
  const uint8_t src[1] = {};
  uint8_t dst[1] = {77};
  EXPECT_EQ(nuqiLBPImageMode3x3_8u_C1R(nullptr, 1, dst, 1, {0, 0}, 0, 0), nuqErrNullPointer);
  EXPECT_EQ(nuqiLBPImageMode5x5_8u_C1R(src, 1, dst, 1, {1, 0}, 0, 0), nuqErrSize);
  EXPECT_EQ(dst[0], 77);
}

}  // namespace
}  // namespace nuqi::test
