/*
 * Checks the channel swapping functions against a plain model that works value by value. The model
 * starts as a copy of the destination, so channels that must keep their values are compared too.
 * Separate tests cover calls in place and which error wins when several arguments are bad.
 */
#include <nuqi/swap_channels.h>

#include "tests/support/test_image.h"

namespace nuqi::test {
namespace {

// Every order with this many entries up to a limit, or one in seven if there are many.
std::vector<std::vector<int32_t>> orders(int entries, int limit) {
  // The entries are the digits of `number` in base `limit + 1`, lowest first. Four entries up to 3
  // make 4^4 = 256 numbers, so the loop takes steps of 7; number 7 = 3 + 1 * 4 gives {3, 1, 0, 0}.
  std::vector<std::vector<int32_t>> all;
  int total = 1;
  for (int i = 0; i < entries; ++i) total *= limit + 1;
  const int distance = total > 100 ? 7 : 1;
  for (int number = 0; number < total; number += distance) {
    std::vector<int32_t> order;
    for (int i = 0, rest = number; i < entries; ++i, rest /= limit + 1) {
      order.push_back(rest % (limit + 1));
    }
    all.push_back(order);
  }
  return all;
}

// If an entry is beyond the source's channels, 3 stands for the fill value; for others, the
// destination keeps its own value.
template <typename T, typename Call>
void expectSwapped(const char* name, int sourceChannels, int destinationChannels, int entries,
                   int limit, Call call) {
  // AC4 has three entries for four channels: only three are processed, and the fourth must
  // survive.
  const int processed = sourceChannels == 4 ? entries : destinationChannels;
  for (const Geometry& geometry : geometriesFor(
           destinationChannels, processed, geometries({1, 2, 4, 5, 9, 16, 17, 18, 33, 50}))) {
    for (const std::vector<int32_t>& order : orders(entries, limit)) {
      const TestImage<T> src(geometry, sourceChannels);
      TestImage<T> dst(geometry, destinationChannels), expected = dst;
      expected.forEach(
          [&](int x, int y, int c) {
            // This fails only for C3C4, whose entries go up to 4 although its source has three
            // channels.
            if (order[c] < sourceChannels) {
              expected.set(x, y, c, src.at(x, y, order[c]));
            } else if (order[c] == 3) {
              expected.set(x, y, c, T(77));
            }
          },
          entries);
      ASSERT_EQ(call(src.pixels(), src.step(), dst.pixels(), dst.step(), dst.size(), order.data()),
                nuqOk);
      ASSERT_SAME_IMAGE(dst, expected) << name << ", " << geometry;
    }
  }
}

// The numbers are source channels, destination channels, entries and largest entry. The lambda
// appends the fill value, which must equal the model's 77.
#define TYPE(T, type)                                                           \
  expectSwapped<T>(#type " C3", 3, 3, 3, 2, nuqiSwapChannels_##type##_C3R);     \
  expectSwapped<T>(#type " C4", 4, 4, 4, 3, nuqiSwapChannels_##type##_C4R);     \
  expectSwapped<T>(#type " AC4", 4, 4, 3, 2, nuqiSwapChannels_##type##_AC4R);   \
  expectSwapped<T>(#type " C4C3", 4, 3, 3, 3, nuqiSwapChannels_##type##_C4C3R); \
  expectSwapped<T>(#type " C3C4", 3, 4, 4, 4, [](auto... arguments) {           \
    return nuqiSwapChannels_##type##_C3C4R(arguments..., T(77));                \
  });

TEST(SwapChannels, SupportsEveryOrder) {
  TYPE(uint8_t, 8u);
  TYPE(uint16_t, 16u);
  TYPE(float, 32f);
}

TEST(SwapChannels, WorksInPlace) {
  for (const Geometry& geometry : geometries({1, 5, 16, 17, 31, 40, 100})) {
    for (int channels : {3, 4}) {
      // Three channels use {2, 0, 2}, which repeats one and drops another. Four use {2, 0, 3, 1},
      // a single cycle: whichever channel is written first, its old value is still needed for
      // another.
      const int32_t order[4] = {2, 0, channels - 1, 1};
      TestImage<uint8_t> image(geometry, channels), expected = image, copy = image;
      image.forEach([&](int x, int y, int c) { expected.set(x, y, c, image.at(x, y, order[c])); });
      ASSERT_EQ((channels == 3 ? nuqiSwapChannels_8u_C3IR : nuqiSwapChannels_8u_C4IR)(
                    image.pixels(), image.step(), image.size(), order),
                nuqOk);
      ASSERT_SAME_IMAGE(image, expected) << channels << ", " << geometry;
      if (channels == 4) continue;
      // Equal pointers mean in place. The source's step is then ignored.
      ASSERT_EQ(
          nuqiSwapChannels_8u_C3R(copy.pixels(), 1, copy.pixels(), copy.step(), copy.size(), order),
          nuqOk);
      ASSERT_SAME_IMAGE(copy, expected) << geometry;
    }
  }
}

TEST(SwapChannels, ChecksItsArgumentsInOrder) {
  uint8_t a[16] = {}, b[16] = {};
  auto* const wide = reinterpret_cast<uint16_t*>(a);
  auto* const other = reinterpret_cast<uint16_t*>(b);
  const int32_t order[4] = {0, 1, 2, 4}, negative[4] = {0, 1, 2, -1};
  // Several arguments are bad at once, so the status shows which check comes first. Here the step
  // precedes the size, but in 8u_C3R below the size precedes the step.
  EXPECT_EQ(nuqiSwapChannels_16u_C3R(wide, 0, other, 6, {0, 1}, nullptr), nuqErrStep);
  EXPECT_EQ(nuqiSwapChannels_16u_C3R(wide, 6, other, 6, {0, 1}, nullptr), nuqErrSize);
  EXPECT_EQ(nuqiSwapChannels_16u_C3R(wide, 6, other, 6, {1, 1}, nullptr), nuqErrNullPointer);
  EXPECT_EQ(nuqiSwapChannels_8u_C3R(a, 0, b, 3, {0, 1}, order), nuqErrSize);
  EXPECT_EQ(nuqiSwapChannels_8u_C3R(a, 0, b, 3, {1, 1}, order), nuqErrStep);
  EXPECT_EQ(nuqiSwapChannels_8u_C3R(a, 0, a, 3, {1, 1}, order), nuqErrStep);
  // Entry 4 is refused here, although C3C4 accepts it. Negative entries are refused even there.
  EXPECT_EQ(nuqiSwapChannels_8u_C4R(a, 4, b, 4, {1, 1}, order), nuqErrChannelOrder);
  EXPECT_EQ(nuqiSwapChannels_8u_C3C4R(a, 3, b, 4, {1, 1}, negative, 1), nuqErrChannelOrder);
  EXPECT_EQ(nuqiSwapChannels_8u_C4IR(a, 0, {0, 0}, nullptr), nuqErrNullPointer);
  EXPECT_EQ(nuqiSwapChannels_8u_C3IR(a, 0, {0, 0}, nullptr), nuqErrStep);
}

}  // namespace
}  // namespace nuqi::test
