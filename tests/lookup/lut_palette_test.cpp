/*
 * Checks the palette functions against a plain look-up written out in the test. For each bit size,
 * the helper fills tables of exact size with random entries, computes the expected image by
 * masking and indexing, and compares it with the library's result. An adapter lets functions with
 * a single table run through the same helper as those with an array of tables. A second test pins
 * which status is reported when several arguments are wrong.
 */
#include <nuqi/lut_palette.h>

#include "tests/support/exact_buffer.h"
#include "tests/support/test_image.h"

namespace nuqi::test {
namespace {

// Tables have exactly 2^bitSize entries, followed by an unreadable page. An entry is a single
// element or three bytes.
template <typename T, typename Entry, int entryElements = 1, typename Call>
void expectPalette(int channels, int processed, Call call) {
  for (int bitSize : {1, 2, 4, 5, 8, 11, 16}) {
    // Bytes have no more than 8 bits, so 11 and 16 apply to 16-bit elements alone.
    if (bitSize > 8 * static_cast<int>(sizeof(T))) continue;
    const int64_t bytes = (int64_t{entryElements} << bitSize) * sizeof(Entry);
    ExactBuffer buffers[] = {
        ExactBuffer(bytes), ExactBuffer(bytes), ExactBuffer(bytes), ExactBuffer(bytes)};
    std::vector<const Entry*> tables;
    for (int c = 0; c < processed; ++c) {
      copyRandomBytes(buffers[c].data<char>(), bytes);
      // Equal tables are used like a single one.
      if (bitSize == 5) std::memcpy(buffers[c].data<char>(), buffers[0].data<char>(), bytes);
      tables.push_back(buffers[c].data<Entry>());
    }
    for (const Geometry& geometry : geometriesFor(
             channels, processed, topDownGeometries(geometries({1, 2, 7, 8, 31, 32, 33, 100})))) {
      const TestImage<T> src(geometry, channels);
      // The expected image starts as a copy of dst, so elements the loop leaves out, such as the
      // fourth channel of AC4, keep what dst held before the call.
      TestImage<Entry> dst(geometry, channels * entryElements), expected = dst;
      expected.forEach(
          [&](int x, int y, int c) {
            // Higher bits are ignored: with 2 bits, 250 & 3 selects entry 2. If entries have three
            // bytes, this one starts at offset 6, and c = 0, 1, 2 pick its bytes for source
            // channel 0.
            const int index = src.at(x, y, c / entryElements) & ((1 << bitSize) - 1);
            const Entry* entry = tables[c / entryElements] + index * entryElements;
            expected.set(x, y, c, entry[c % entryElements]);
          },
          processed * entryElements);
      ASSERT_EQ(call(src.pixels(), src.step(), dst.pixels(), dst.step(), src.size(), tables.data(),
                     bitSize),
                nuqOk);
      ASSERT_SAME_IMAGE(dst, expected) << geometry << ", " << bitSize << " bits";
    }
  }
}

// Functions for one channel take a table, not an array of tables.
template <typename Function>
auto single(Function function) {
  return [=](auto src, int srcStep, auto dst, int dstStep, NuqSize size, auto tables, int bits) {
    return function(src, srcStep, dst, dstStep, size, tables[0], bits);
  };
}

TEST(LutPalette, ReplacesElementsByTheirEntries) {
  expectPalette<uint8_t, uint8_t>(1, 1, single(nuqiLUTPalette_8u_C1R));
  expectPalette<uint8_t, uint8_t, 3>(1, 1, single(nuqiLUTPalette_8u24u_C1R));
  expectPalette<uint8_t, uint32_t>(1, 1, single(nuqiLUTPalette_8u32u_C1R));
  expectPalette<uint16_t, uint16_t>(1, 1, single(nuqiLUTPalette_16u_C1R));
  expectPalette<uint16_t, uint8_t>(1, 1, single(nuqiLUTPalette_16u8u_C1R));
  expectPalette<uint16_t, uint8_t, 3>(1, 1, single(nuqiLUTPalette_16u24u_C1R));
  expectPalette<uint16_t, uint32_t>(1, 1, single(nuqiLUTPalette_16u32u_C1R));
  expectPalette<uint8_t, uint8_t>(3, 3, nuqiLUTPalette_8u_C3R);
  expectPalette<uint8_t, uint8_t>(4, 4, nuqiLUTPalette_8u_C4R);
  expectPalette<uint8_t, uint8_t>(4, 3, nuqiLUTPalette_8u_AC4R);
  expectPalette<uint16_t, uint16_t>(3, 3, nuqiLUTPalette_16u_C3R);
  expectPalette<uint16_t, uint16_t>(4, 4, nuqiLUTPalette_16u_C4R);
  expectPalette<uint16_t, uint16_t>(4, 3, nuqiLUTPalette_16u_AC4R);
}

TEST(LutPalette, ChecksItsArgumentsInOrder) {
  const uint16_t src[4] = {}, table[4] = {};
  uint16_t dst[4] = {7};
  const uint16_t* const tables[] = {table, table, table};
  const uint16_t* const lacking[] = {table, table, nullptr};
  const auto single = nuqiLUTPalette_16u_C1R;
  const auto several = nuqiLUTPalette_16u_C3R;
  EXPECT_EQ(single(src, 0, dst, 0, {0, 0}, nullptr, 0), nuqErrNullPointer);
  // The image size is checked before the null table in the array, and that table before the number
  // of bits.
  EXPECT_EQ(several(src, 0, dst, 0, {0, 1}, lacking, 0), nuqErrSize);
  EXPECT_EQ(several(src, 0, dst, 0, {1, 1}, lacking, 0), nuqErrNullPointer);
  EXPECT_EQ(several(src, 0, dst, 0, {1, 1}, tables, 17), nuqErrOutOfRange);
  EXPECT_EQ(single(src, 0, dst, 0, {1, 1}, table, 0), nuqErrOutOfRange);
  // A pixel of three 16-bit channels takes 6 bytes, so a step of 5 is too short on either side.
  EXPECT_EQ(several(src, 5, dst, 6, {1, 1}, tables, 2), nuqErrStep);
  EXPECT_EQ(several(src, 6, dst, 5, {1, 1}, tables, 2), nuqErrStep);
  // The row would take 2^30 * 2 = 2^31 bytes, more than an int step can express.
  EXPECT_EQ(single(src, 16, dst, 16, {1 << 30, 1}, table, 2), nuqErrStep);
  const auto* const bytes = reinterpret_cast<const uint8_t*>(src);
  EXPECT_EQ(nuqiLUTPalette_8u_C1R(bytes, 1, reinterpret_cast<uint8_t*>(dst), 1, {1, 1}, bytes, 9),
            nuqErrOutOfRange);
  EXPECT_EQ(dst[0], 7);
}

}  // namespace
}  // namespace nuqi::test
