/*
 * Checks that the copy and set functions change exactly the elements they should and no others.
 * The helpers share one scheme: over many geometries they build source and destination images,
 * make the expected image as a copy of the destination, apply the intended change to it element by
 * element, then call the library and compare. Other tests place destinations on read-only pages,
 * where a stray store crashes the test, or map gigabytes of addresses to reach large offsets. The
 * cache size is shared state, so the test that lowers it has to set it back before it ends.
 */
#include <nuqcore.h>
#include <nuqi/copy.h>
#include <nuqi/set.h>
#include <unistd.h>

#include <numeric>

#include "tests/support/exact_buffer.h"
#include "tests/support/test_image.h"

// Replaces the function of the core library, so that the test can set the size of the cache.
static int32_t cacheBytes = 0x7FFFFFFF;
// Reads cacheBytes on each call, so a test can change the answer while it runs. The initial value
// is the largest int32_t, which none of the images with ordinary geometries exceeds.
int32_t nuqGetMaxCacheSizeB(int32_t* bytes) {
  *bytes = cacheBytes;
  return 0;
}

namespace nuqi::test {
namespace {

// Widths just below, at and above 16 and 32, and some beyond 64 and 256, so that rows occur both
// with and without a remainder after whole blocks.
const std::vector<int> widths = {
    1, 2, 3, 5, 8, 9, 15, 16, 17, 18, 31, 32, 33, 34, 47, 65, 66, 100, 260};

// Runs a copy between images. Element i of a destination pixel must come from element from[i] of
// the source pixel, or keep its value if from[i] is -1.
template <typename T>
void expectMoves(const char* name, int sourceChannels, std::vector<int> from,
                 Callable<NuqStatus(const TestImage<T>&, TestImage<T>&)> call) {
  // The fourth channel takes part if it is read (3 occurs in from) or written (from has four
  // entries and the last isn't -1). So {3, -1, -1, -1} and {-1, -1, -1, 0} need it, but {0, 1, 2,
  // -1} doesn't, and geometriesFor is then told that only 3 of 4 channels are processed.
  const bool needsAlpha =
      std::count(from.begin(), from.end(), 3) != 0 || (from.size() == 4 && from[3] >= 0);
  for (const Geometry& geometry : geometriesFor(4, needsAlpha ? 4 : 3, geometries(widths))) {
    const TestImage<T> src(geometry, sourceChannels);
    // The expected image starts equal to dst, so elements with -1 in from keep their initial value
    // there, and the comparison fails if the library writes to them.
    TestImage<T> dst(geometry, static_cast<int>(from.size())), expected = dst;
    expected.forEach([&](int x, int y, int c) {
      if (from[c] >= 0) expected.set(x, y, c, src.at(x, y, from[c]));
    });
    // A fatal failure leaves only this helper. The test that called it goes on with its next
    // layout.
    ASSERT_EQ(call(src, dst), nuqOk) << name << ", " << geometry;
    ASSERT_SAME_IMAGE(dst, expected) << name << ", " << geometry;
  }
}

// The list of channels must come last: the preprocessor splits {0, 1, 2} at its commas, and
// __VA_ARGS__ puts the pieces together again. The expansion ends with its own semicolon, so that
// uses can follow each other without one.
#define MOVES(T, type, layout, sourceChannels, ...)                                     \
  expectMoves<T>("nuqiCopy_" #type "_" #layout, sourceChannels, __VA_ARGS__,            \
                 [](const TestImage<T>& src, TestImage<T>& dst) {                       \
                   return nuqiCopy_##type##_##layout(                                   \
                       src.pixels(), src.step(), dst.pixels(), dst.step(), dst.size()); \
                 });
// A channel is selected by a pointer to its first element.
#define MOVES_CHANNEL(T, type, layout, sourceChannels, source, destination, ...)                  \
  expectMoves<T>("nuqiCopy_" #type "_" #layout, sourceChannels, __VA_ARGS__,                      \
                 [](const TestImage<T>& src, TestImage<T>& dst) {                                 \
                   return nuqiCopy_##type##_##layout(                                             \
                       src.pixels() + source, src.step(), dst.pixels() + destination, dst.step(), \
                       dst.size());                                                               \
                 });

// In the channel layouts the two offsets and the list must agree. C3CR, for example, reads from
// src + 1 and writes to dst + 2, so element 2 of every pixel gets element 1 of the source and the
// others stay, which is {-1, -1, 1}.
#define ALL_MOVES(T, type)                               \
  MOVES(T, type, C1R, 1, {0})                            \
  MOVES(T, type, C3R, 3, {0, 1, 2})                      \
  MOVES(T, type, C4R, 4, {0, 1, 2, 3})                   \
  MOVES(T, type, AC4R, 4, {0, 1, 2, -1})                 \
  MOVES(T, type, AC4C3R, 4, {0, 1, 2})                   \
  MOVES(T, type, C3AC4R, 3, {0, 1, 2, -1})               \
  MOVES_CHANNEL(T, type, C3CR, 3, 1, 2, {-1, -1, 1})     \
  MOVES_CHANNEL(T, type, C4CR, 4, 3, 0, {3, -1, -1, -1}) \
  MOVES_CHANNEL(T, type, C3C1R, 3, 2, 0, {2})            \
  MOVES_CHANNEL(T, type, C4C1R, 4, 3, 0, {3})            \
  MOVES_CHANNEL(T, type, C1C3R, 1, 0, 2, {-1, -1, 0})    \
  MOVES_CHANNEL(T, type, C1C4R, 1, 0, 3, {-1, -1, -1, 0})

TEST(Copy, CopiesChannels) {
  ALL_MOVES(uint8_t, 8u);
  ALL_MOVES(uint16_t, 16u);
  ALL_MOVES(float, 32f)
  expectMoves<uint8_t>("nuqiDup C3", 1, {0, 0, 0}, [](auto& src, auto& dst) {
    return nuqiDup_8u_C1C3R(src.pixels(), src.step(), dst.pixels(), dst.step(), dst.size());
  });
  // The fourth element is filled as well, so this counts as a layout that needs alpha.
  expectMoves<uint8_t>("nuqiDup C4", 1, {0, 0, 0, 0}, [](auto& src, auto& dst) {
    return nuqiDup_8u_C1C4R(src.pixels(), src.step(), dst.pixels(), dst.step(), dst.size());
  });
  // The flags must not influence the result: each value, even one with a bit above the lowest two,
  // has to give the same plain copy.
  for (int flags : {0, 1, 2, 3, 0x101}) {
    expectMoves<uint8_t>("nuqiCopyManaged", 1, {0}, [&](auto& src, auto& dst) {
      return nuqiCopyManaged_8u_C1R(
          src.pixels(), src.step(), dst.pixels(), dst.step(), dst.size(), flags);
    });
  }
}

// Splits a packed image into planes and then joins those same planes again, so the second half
// depends on the first having passed.
template <typename T, int planes, typename Split, typename Join>
void expectPlanes(Split split, Join join) {
  for (const Geometry& geometry : geometries(widths)) {
    const TestImage<T> packed(geometry, planes);
    // The functions take one step for all planes, and plane[0] supplies it. This works because all
    // planes are copies of one image with the same geometry.
    std::vector<TestImage<T>> plane(planes, TestImage<T>(geometry, 1)), expected = plane;
    T* pointers[planes];
    for (int i = 0; i < planes; ++i) {
      expected[i].forEach([&](int x, int y, int) { expected[i].set(x, y, 0, packed.at(x, y, i)); });
      // The pointers stay valid for both calls, since the vector isn't resized after this.
      pointers[i] = plane[i].pixels();
    }
    ASSERT_EQ(
        split(packed.pixels(), packed.step(), pointers, plane[0].step(), packed.size()), nuqOk);
    for (int i = 0; i < planes; ++i) {
      ASSERT_SAME_IMAGE(plane[i], expected[i]) << i << ", " << geometry;
    }

    TestImage<T> joined(geometry, planes), expectedJoined = joined;
    // The planes were just found equal to the channels of packed, so joining them must give packed
    // again.
    packed.forEach([&](int x, int y, int c) { expectedJoined.set(x, y, c, packed.at(x, y, c)); });
    ASSERT_EQ(
        join(pointers, plane[0].step(), joined.pixels(), joined.step(), joined.size()), nuqOk);
    ASSERT_SAME_IMAGE(joined, expectedJoined) << geometry;
  }
}

TEST(Copy, SplitsAndJoinsPlanes) {
  expectPlanes<uint8_t, 3>(nuqiCopy_8u_C3P3R, nuqiCopy_8u_P3C3R);
  expectPlanes<uint8_t, 4>(nuqiCopy_8u_C4P4R, nuqiCopy_8u_P4C4R);
  expectPlanes<uint16_t, 3>(nuqiCopy_16u_C3P3R, nuqiCopy_16u_P3C3R);
  expectPlanes<uint16_t, 4>(nuqiCopy_16u_C4P4R, nuqiCopy_16u_P4C4R);
  expectPlanes<float, 3>(nuqiCopy_32f_C3P3R, nuqiCopy_32f_P3C3R);
  expectPlanes<float, 4>(nuqiCopy_32f_C4P4R, nuqiCopy_32f_P4C4R);
}

// Any value but 0 selects a pixel. In some blocks all pixels are selected, and in some none.
void fillMask(TestImage<uint8_t>& mask) {
  mask.forEach([&](int x, int y, int) {
    // The pattern repeats every 150 columns: 40 without selection, 40 fully selected, then 70
    // mixed ones. Up to width 260 the value 1 + x is at most 230, so it can't wrap to 0. In the
    // mixed part the results are 0, 128 and 256, and 256 is 0 once stored in a byte, so one pixel
    // in three is selected there.
    mask.set(x, y, 0, x % 150 < 40 ? 0 : x % 150 < 80 ? 1 + x : (x * 7 + y) % 3 * 128);
  });
}

// Tests a masked copy and a masked fill with the same mask and the same initial destination. If
// processed is less than channels, as for AC4 with 3 of 4, the last channel has to keep its value
// even in selected pixels.
template <typename T, typename Copy, typename Set>
void expectMasked(const char* name, int channels, int processed, Copy copy, Set set) {
  for (const Geometry& geometry : geometriesFor(channels, processed, geometries(widths))) {
    const TestImage<T> src(geometry, channels);
    TestImage<uint8_t> mask(geometry, 1);
    fillMask(mask);
    TestImage<T> copied(geometry, channels), expected = copied;
    TestImage<T> filled = copied, expectedFill = copied;
    // The values differ by channel, so that swapped channels are noticed.
    const T value[4] = {T(11), T(22), T(33), T(44)};
    expected.forEach(
        [&](int x, int y, int c) {
          // Returning early leaves the initial value in both expected images.
          if (mask.at(x, y) == 0) return;
          expected.set(x, y, c, src.at(x, y, c));
          expectedFill.set(x, y, c, value[c]);
        },
        processed);
    ASSERT_EQ(copy(src.pixels(), src.step(), copied.pixels(), copied.step(), copied.size(),
                   mask.pixels(), mask.step()),
              nuqOk);
    ASSERT_SAME_IMAGE(copied, expected) << name << ", " << geometry;
    ASSERT_EQ(set(value, filled.pixels(), filled.step(), filled.size(), mask.pixels(), mask.step()),
              nuqOk);
    ASSERT_SAME_IMAGE(filled, expectedFill) << name << ", " << geometry;
  }
}

// The C1 fill takes its value directly while the others take a pointer, so a lambda adapts it to
// the call that expectMasked makes.
#define MASKED(T, type)                                                                           \
  expectMasked<T>(#type " C1", 1, 1, nuqiCopy_##type##_C1MR, [](const T* value, auto... others) { \
    return nuqiSet_##type##_C1MR(*value, others...);                                              \
  });                                                                                             \
  expectMasked<T>(#type " C3", 3, 3, nuqiCopy_##type##_C3MR, nuqiSet_##type##_C3MR);              \
  expectMasked<T>(#type " C4", 4, 4, nuqiCopy_##type##_C4MR, nuqiSet_##type##_C4MR);              \
  expectMasked<T>(#type " AC4", 4, 3, nuqiCopy_##type##_AC4MR, nuqiSet_##type##_AC4MR);

TEST(Copy, CopiesAndFillsUnderAMask) {
  MASKED(uint8_t, 8u);
  MASKED(int16_t, 16s);
  MASKED(float, 32f);
}

// Pixels that aren't selected must not even be stored back, since another thread may be writing
// them. Here they lie on a read-only page, and in the source on an unreadable one.
template <typename T, typename Copy, typename Set>
void expectOnlySelectedAreWritten(int channels, int processed, Copy copy, Set set) {
  // The row has 64 pixels, but only the first 15 lie in memory that may be written. The mask never
  // selects any beyond them.
  constexpr int pageSize = 4096, width = 64;
  auto* const pages = static_cast<char*>(
      mmap(nullptr, 2 * pageSize, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0));
  // From here on, a store to the second page ends the process instead of failing an expectation.
  ASSERT_EQ(mprotect(pages + pageSize, pageSize, PROT_READ), 0);
  const int pixelBytes = channels * static_cast<int>(sizeof(T)), writable = 15;
  // Pixel 14 ends exactly at the page boundary. With four int16_t channels a pixel has 8 bytes, so
  // dst starts 120 bytes before the boundary and pixel 15 is the first on the read-only page.
  T* const dst = reinterpret_cast<T*>(pages + pageSize - writable * pixelBytes);
  ExactBuffer src(writable * pixelBytes);
  std::fill_n(src.data<T>(), writable * channels, T(7));
  const T value[4] = {T(9), T(9), T(9), T(9)};
  // The selected pixels are the last ones before the boundary: 4 selects pixels 11 to 14. A block
  // that covers them then also reaches into the pixels that can't be written.
  for (int selected : {1, 4, 5, writable}) {
    std::vector<uint8_t> mask(width);
    std::fill_n(mask.begin() + writable - selected, selected, 1);
    const auto expectPixels = [&](T value) {
      for (int i = 0; i < writable * channels; ++i) {
        // Element i belongs to channel i % channels of pixel i / channels. Everything outside the
        // selection and the processed channels must still be 0.
        const bool isWritten = mask[i / channels] != 0 && i % channels < processed;
        EXPECT_EQ(dst[i], isWritten ? value : T(0)) << selected << ", " << i;
      }
    };
    std::fill_n(dst, writable * channels, T(0));
    // A step of 0 is accepted here, since with a single row there is no next row to find.
    EXPECT_EQ(copy(src.data<T>(), 0, dst, 0, {width, 1}, mask.data(), 0), nuqOk);
    expectPixels(T(7));
    // The destination now holds 7 where the copy wrote, so a fill that missed a pixel would be
    // seen.
    EXPECT_EQ(set(value, dst, 0, {width, 1}, mask.data(), 0), nuqOk);
    expectPixels(T(9));
  }
  munmap(pages, 2 * pageSize);
}

// The pixels have 8, 12, 16, 4 and 16 bytes. In the two AC4 cases the fourth channel of a selected
// pixel must be left alone too.
TEST(Copy, TouchesOnlySelectedWidePixelsAndColours) {
  expectOnlySelectedAreWritten<int16_t>(4, 4, nuqiCopy_16s_C4MR, nuqiSet_16s_C4MR);
  expectOnlySelectedAreWritten<int32_t>(3, 3, nuqiCopy_32s_C3MR, nuqiSet_32s_C3MR);
  expectOnlySelectedAreWritten<int32_t>(4, 4, nuqiCopy_32s_C4MR, nuqiSet_32s_C4MR);
  expectOnlySelectedAreWritten<uint8_t>(4, 3, nuqiCopy_8u_AC4MR, nuqiSet_8u_AC4MR);
  expectOnlySelectedAreWritten<int32_t>(4, 3, nuqiCopy_32s_AC4MR, nuqiSet_32s_AC4MR);
}

// The destination may be read-only.
TEST(Copy, WritesNothingIfNothingIsSelected) {
  // No part of the destination is ever writable, so any store, even of the value that is already
  // there, would crash.
  void* const page = mmap(nullptr, 4096, PROT_READ, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
  const std::vector<uint8_t> mask(70);
  // Serves both as the source of the copy and, through its first three elements, as the colour of
  // the fill.
  const std::vector<int16_t> src(3 * mask.size());
  const auto* const bytes = reinterpret_cast<const uint8_t*>(src.data());
  for (int width : {3, 7, 20, 70}) {
    const NuqSize size = {width, 1};
    EXPECT_EQ(
        nuqiCopy_8u_C1MR(bytes, 0, static_cast<uint8_t*>(page), 0, size, mask.data(), 0), nuqOk);
    EXPECT_EQ(
        nuqiSet_16s_C3MR(src.data(), static_cast<int16_t*>(page), 0, size, mask.data(), 0), nuqOk);
  }
  munmap(page, 4096);
}

// Expects value[c] in each processed channel c. The name value isn't a parameter: it is the array
// that the block in ALL_FILLS declares.
#define FILLS(T, type, layout, channels, processed, setValue, ...)                          \
  expectElements<T>(                                                                        \
      {channels, processed, "nuqiSet_" #type "_" #layout}, [&](int c) { return value[c]; }, \
      [&](auto& dst) {                                                                      \
        return nuqiSet_##type##_##layout(setValue, dst.pixels(), dst.step(), dst.size());   \
      });

// The braces give each use its own array, so that one test can go through several types. For
// uint8_t the second value wraps to 254. The CR layouts get a pointer to channel 0 and process
// just that one.
#define ALL_FILLS(T, type)                        \
  {                                               \
    const T value[4] = {T(1), T(-2), T(3), T(4)}; \
    FILLS(T, type, C1R, 1, 1, value[0])           \
    FILLS(T, type, C3R, 3, 3, value)              \
    FILLS(T, type, C4R, 4, 4, value)              \
    FILLS(T, type, AC4R, 4, 3, value)             \
    FILLS(T, type, C3CR, 3, 1, value[0])          \
    FILLS(T, type, C4CR, 4, 1, value[0])          \
  }

TEST(Set, FillsEveryLayout) {
  ALL_FILLS(uint8_t, 8u);
  ALL_FILLS(int16_t, 16s);
  ALL_FILLS(float, 32f);
  ALL_FILLS(int32_t, 32s);
}

TEST(Copy, CopiesAndFillsImagesLargerThanTheCache) {
  // This is 1 MiB. The image below has 2111 * 1009 * 3 = 6389997 bytes, about six times as much.
  cacheBytes = 0x100000;
  const Geometry geometry{2111, 1009, Placement::OddAddress};
  const TestImage<uint8_t> src(geometry, 3);
  TestImage<uint8_t> dst(geometry, 3), expected = dst;
  src.forEach([&](int x, int y, int c) { expected.set(x, y, c, src.at(x, y, c)); });
  EXPECT_EQ(nuqiCopy_8u_C3R(src.pixels(), src.step(), dst.pixels(), dst.step(), dst.size()), nuqOk);
  EXPECT_SAME_IMAGE(dst, expected);
  const uint8_t value[3] = {5, 6, 7};
  // Overwrites every element of the earlier expectation; src only supplies the coordinates.
  src.forEach([&](int x, int y, int c) { expected.set(x, y, c, value[c]); });
  EXPECT_EQ(nuqiSet_8u_C3R(value, dst.pixels(), dst.step(), dst.size()), nuqOk);
  EXPECT_SAME_IMAGE(dst, expected);
  // The checks above are EXPECT and not ASSERT, so a failed one doesn't skip this line and leave
  // the small cache to later tests.
  cacheBytes = 0x7FFFFFFF;
}

#ifndef _WIN32  // which has no such mapping
// 2 GiB of addresses that map the same 16 MiB over and over, followed by a separate page.
class LongMemory {
 public:
  // The window fits 128 times into the size, without a remainder.
  static constexpr int64_t size = int64_t{1} << 31, window = 1 << 24, pageSize = 4096;

  // Reserves the whole range first and then lays the windows over it, so that they are contiguous
  // and the page behind them belongs to the same reservation.
  LongMemory() {
    bytes_ = static_cast<char*>(mmap(nullptr, size + pageSize, PROT_READ | PROT_WRITE,
                                     MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE, -1, 0));
    const int file = memfd_create("nuqi", 0);
    // A new memory file is empty; this gives it its length, filled with zeros.
    EXPECT_EQ(ftruncate(file, window), 0);
    // MAP_FIXED replaces the reserved pages in place. The last page isn't covered, so it stays
    // private and doesn't change when the windows are written.
    for (int64_t i = 0; i < size; i += window) {
      EXPECT_NE(mmap(bytes_ + i, window, PROT_READ | PROT_WRITE, MAP_SHARED | MAP_FIXED, file, 0),
                MAP_FAILED);
    }
    // The mappings keep the file alive after its descriptor is closed.
    close(file);
  }
  // A copy would unmap the same addresses a second time.
  LongMemory(const LongMemory&) = delete;
  ~LongMemory() { munmap(bytes_, size + pageSize); }

  int32_t* begin() const { return reinterpret_cast<int32_t*>(bytes_); }
  // Unlike a usual end pointer, this one may be dereferenced: it points to the separate page.
  int32_t* end() const { return reinterpret_cast<int32_t*>(bytes_ + size); }

 private:
  char* bytes_;
};

TEST(Copy, ReachesPixelsBeyond2GiB) {
  // There are 2^27 pixels of 16 bytes before the separate page, or 16384 rows of 8192 pixels.
  constexpr int pixels = LongMemory::size / 16, width = 1 << 13;
  const LongMemory src, dst;
  const int32_t value[4] = {5, 6, 7, 8};
  // Pixel number 2^27 of the source becomes 1, 2, 3, 4. The 5 after it must not be copied, so the
  // fifth element at dst.end() has to stay 0.
  std::iota(src.end(), src.end() + 8, 1);
  const auto expectEnd = [&](std::vector<int32_t> expected) {
    EXPECT_EQ(std::vector<int32_t>(dst.end(), dst.end() + 5), expected);
  };
  // The last pixel starts at byte offset 2^31, one more than an int32_t can hold. The windows
  // overlap in memory, so only the separate page can be checked.
  EXPECT_EQ(nuqiCopy_32s_C4R(src.begin(), 0, dst.begin(), 0, {pixels + 1, 1}), nuqOk);
  expectEnd({1, 2, 3, 4, 0});
  // A contiguous image that ends with the same pixel.
  EXPECT_EQ(nuqiSet_32s_C4R(value, dst.begin() + 4, 16 * width, {width, pixels / width}), nuqOk);
  // The fill started one pixel late, so its 2^27 pixels also end with the one on the separate
  // page.
  expectEnd({5, 6, 7, 8, 0});
}
#endif

// Several calls have both a null pointer and an empty size, and the pointer must win.
TEST(Copy, ChecksPointersBeforeSizes) {
  uint8_t a[8] = {1, 2, 3}, *planes[3] = {a, a, nullptr};
  const uint8_t* const sources[4] = {a, a, a, nullptr};
  EXPECT_EQ(nuqiCopy_8u_C1R(a, 1, nullptr, 1, {0, 0}), nuqErrNullPointer);
  EXPECT_EQ(nuqiCopy_8u_C1R(a, 1, a + 4, 1, {0, 1}), nuqErrSize);
  EXPECT_EQ(nuqiCopy_8u_C1R_L(a, 1, a + 4, 1, {1, -1}), nuqErrSize);
  // A null entry in the array of planes counts as a null pointer, just like a null array in the
  // next call.
  EXPECT_EQ(nuqiCopy_8u_C3P3R(a, 3, planes, 1, {0, 0}), nuqErrNullPointer);
  EXPECT_EQ(nuqiCopy_8u_C3P3R(a, 3, nullptr, 1, {1, 1}), nuqErrNullPointer);
  EXPECT_EQ(nuqiCopy_8u_P4C4R(sources, 1, a, 4, {1, 1}), nuqErrNullPointer);
  // The null entry is the fourth, which a function for three planes must ignore, so the empty size
  // is reported.
  EXPECT_EQ(nuqiCopy_8u_P3C3R(sources, 1, a, 4, {1, 0}), nuqErrSize);
  EXPECT_EQ(nuqiCopy_8u_C1MR(a, 1, a, 1, {0, 0}, nullptr, 1), nuqErrNullPointer);
  EXPECT_EQ(nuqiSet_8u_C3R(nullptr, a, 1, {0, 0}), nuqErrNullPointer);
  EXPECT_EQ(nuqiSet_8u_C1MR(1, a, 1, {1, 0}, a, 1), nuqErrSize);
  // None of the rejected calls may have written to the buffer.
  EXPECT_EQ(a[0], 1);
}

}  // namespace
}  // namespace nuqi::test
