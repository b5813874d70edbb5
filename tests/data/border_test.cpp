/*
 * Checks functions that copy a region and make a border around it against a model that works out
 * each expected pixel on its own. sourcePosition maps a coordinate outside the region to one
 * inside; expectBorder applies it to both axes for the public functions, and Surrounded does so
 * for BorderedRows, where pixels beyond the region may be real. The macros paste function names
 * together and hand each call to expectBorder as a lambda. Expected images are completed before
 * the call under test, because in place the destination is also the source. The remaining tests
 * use literal results for equal pointers, the order of argument checks and offsets above 2 GiB.
 */
#include "data/border.h"

#include <nuqi/copy_border.h>

#include <bit>

#include "tests/support/test_image.h"

namespace nuqi::test {
namespace {

enum class Kind {
  Const,
  Replicate,
  Mirror,
  Wrap
};

// Maps a position on one axis, relative to the region's start, to the position in [0, size) whose
// pixel it repeats. size must be positive. Kind::Const has no branch of its own and ends in the
// mirroring loop, so callers have to replace positions outside the region by the constant
// themselves.
int64_t sourcePosition(Kind kind, int64_t position, int64_t size) {
  // The remainder of a negative number is not positive in C++, so the position is first raised to
  // 0 or more: with size 3, -4 becomes 2.
  if (kind == Kind::Wrap) {
    while (position < 0) position += size;
    return position % size;
  }
  // A single pixel has to be handled here, since mirroring with size 1 would turn 1 into -1 and
  // back without end.
  if (kind == Kind::Replicate || size == 1) return std::clamp<int64_t>(position, 0, size - 1);
  // Reflects at the first and last pixel without repeating them, until the position is inside.
  // With size 3, position 7 becomes 4 - 7 = -3, then 3, then 4 - 3 = 1.
  while (position < 0 || position >= size) {
    position = position < 0 ? -position : 2 * (size - 1) - position;
  }
  return position;
}

struct Borders {
  int width, height;  // of the region
  int top, left, bottom, right;
};

std::ostream& operator<<(std::ostream& out, const Borders& borders) {
  return out << borders.width << " x " << borders.height << " with borders " << borders.top << ", "
             << borders.left << ", " << borders.bottom << ", " << borders.right;
}

// Borders that are narrower than the region, as wide, and wider by more than one reflection; few
// and many border pixels; rows shorter and longer than registers.
const Borders allBorders[] = {
    {1, 1, 0, 0, 0, 0},   {1, 1, 1, 1, 1, 1},     {7, 3, 0, 0, 0, 0},    {1, 3, 2, 3, 2, 2},
    {5, 1, 2, 4, 1, 4},   {5, 4, 3, 5, 3, 5},     {2, 2, 5, 5, 4, 9},    {4, 3, 4, 7, 7, 7},
    {40, 2, 0, 2, 1, 0},  {70, 3, 2, 3, 0, 1},    {131, 2, 1, 0, 2, 18}, {33, 2, 1, 40, 1, 25},
    {3, 2, 3, 50, 1, 70}, {100, 3, 1, 17, 1, 15}, {12, 4, 9, 70, 8, 90}};

// Returns the region's first pixel within an image that includes the borders. The step counts
// bytes and is therefore added to a char pointer, while the left border counts pixels and is
// multiplied by the channels after the cast back to T.
template <typename T>
T* inner(TestImage<T>& image, const Borders& borders) {
  return reinterpret_cast<T*>(
             reinterpret_cast<char*>(image.pixels()) + borders.top * image.step()) +
         borders.left * image.channels();
}

// Runs call(src, dst, borders) with all borders and placements. In place, the region lies in the
// destination itself.
template <typename T>
void expectBorder(Kind kind, int channels, int processed, const T* value, bool isInPlace,
                  Callable<NuqStatus(TestImage<T>&, TestImage<T>&, const Borders&)> call) {
  for (const Borders& borders : allBorders) {
    for (Placement placement : {Placement::EndsAtGuard, Placement::StartsAtGuard,
                                Placement::OddAddress, Placement::Contiguous}) {
      // In place, this image supplies only the region's size; its pixels are not used.
      TestImage<T> src({borders.width, borders.height, placement}, channels);
      TestImage<T> dst({borders.left + borders.width + borders.right,
                        borders.top + borders.height + borders.bottom, placement},
                       channels);
      // Arithmetic on a signalling NaN would make it quiet, and a detour over integers would lose
      // the sign of -0.0f, so these values show whether elements are copied bit by bit. The one in
      // dst is at the region's first pixel, where calls in place read.
      if constexpr (std::is_same_v<T, float>) {
        src.set(0, 0, 0, std::bit_cast<float>(0x7FA12345));  // a signalling NaN
        dst.set(borders.left, borders.top, 0, -0.0f);
      }
      // Taken before the call: elements that the loop below does not set, such as a channel that
      // is not processed, are expected to keep what dst held.
      TestImage<T> expected = dst;
      expected.forEach(
          [&](int x, int y, int c) {
            const int fromX = x - borders.left, fromY = y - borders.top;
            const bool isInside =
                fromX >= 0 && fromX < borders.width && fromY >= 0 && fromY < borders.height;
            // Returns early because sourcePosition would mirror this position instead of giving
            // the constant.
            if (kind == Kind::Const && !isInside) return expected.set(x, y, c, value[c]);
            const auto sourceX = static_cast<int>(sourcePosition(kind, fromX, borders.width));
            const auto sourceY = static_cast<int>(sourcePosition(kind, fromY, borders.height));
            expected.set(x, y, c,
                         isInPlace ? dst.at(borders.left + sourceX, borders.top + sourceY, c)
                                   : src.at(sourceX, sourceY, c));
          },
          processed);
      ASSERT_EQ(call(src, dst, borders), nuqOk) << borders;
      ASSERT_SAME_IMAGE(dst, expected) << borders << (isInPlace ? ", in place" : "");
    }
  }
}

// All forms of one type and layout. The last arguments are the constant.
#define EXPECT_COPYING(kind, T, type, layout, suffix, size, values, ...)                   \
  expectBorder<T>(Kind::kind, layout.channels, layout.processed, values, false,            \
                  [&](auto& src, auto& dst, const Borders& borders) {                      \
                    return nuqiCopy##kind##Border_##type##_##layout##R##suffix(            \
                        src.pixels(), src.step(), src.size(), dst.pixels(), dst.step(),    \
                        dst.size(), borders.top, borders.left __VA_OPT__(, ) __VA_ARGS__); \
                  });
// The region's pointer leads into dst, and src is passed on only for its size. The size parameter
// also replaces the name of the member function, so src.size() becomes src.sizeL() for the _L
// forms.
#define EXPECT_IN_PLACE(kind, T, type, layout, suffix, size, values, ...)                     \
  expectBorder<T>(Kind::kind, layout.channels, layout.processed, values, true,                \
                  [&](auto& src, auto& dst, const Borders& borders) {                         \
                    return nuqiCopy##kind##Border_##type##_##layout##IR##suffix(              \
                        inner(dst, borders), dst.step(), src.size(), dst.size(), borders.top, \
                        borders.left __VA_OPT__(, ) __VA_ARGS__);                             \
                  });
// These kinds have no constant, so expectBorder gets a null pointer that it does not read. The
// trace names the combination, as the failure messages of expectBorder show only the borders.
#define EXPECT_FORMS(kind, T, type, layout)                    \
  {                                                            \
    SCOPED_TRACE(#kind " " #type " " #layout);                 \
    EXPECT_COPYING(kind, T, type, layout, , size, nullptr)     \
    EXPECT_COPYING(kind, T, type, layout, _L, sizeL, nullptr)  \
    EXPECT_IN_PLACE(kind, T, type, layout, , size, nullptr)    \
    EXPECT_IN_PLACE(kind, T, type, layout, _L, sizeL, nullptr) \
  }
// Needs an array called values in the calling scope, from which expectBorder takes the expected
// constant. The value parameter is what the function itself receives, which can be a single
// element or a pointer.
#define EXPECT_CONST_FORMS(T, type, layout, value)                    \
  {                                                                   \
    SCOPED_TRACE("Const " #type " " #layout);                         \
    EXPECT_COPYING(Const, T, type, layout, , size, values, value)     \
    EXPECT_COPYING(Const, T, type, layout, _L, sizeL, values, value)  \
    EXPECT_IN_PLACE(Const, T, type, layout, _L, sizeL, values, value) \
  }

// C1 functions take the constant by value, the others take a pointer to it. The braces keep each
// values array in a scope of its own, so that the macro can be used repeatedly in one test.
#define EXPECT_CONST(T, type, ...)             \
  {                                            \
    const T values[] = {__VA_ARGS__};          \
    EXPECT_CONST_FORMS(T, type, C1, values[0]) \
    EXPECT_CONST_FORMS(T, type, C3, values)    \
    EXPECT_CONST_FORMS(T, type, C4, values)    \
    EXPECT_CONST_FORMS(T, type, AC4, values)   \
  }
#define EXPECT_REPLICATE(T, type)      \
  EXPECT_FORMS(Replicate, T, type, C1) \
  EXPECT_FORMS(Replicate, T, type, C3) \
  EXPECT_FORMS(Replicate, T, type, C4) \
  EXPECT_FORMS(Replicate, T, type, AC4)
#define EXPECT_MIRROR(T, type)      \
  EXPECT_FORMS(Mirror, T, type, C1) \
  EXPECT_FORMS(Mirror, T, type, C3) \
  EXPECT_FORMS(Mirror, T, type, C4)

// The constants include numbers that a wrong signedness would change, such as 60000 in 16 bits,
// and for floats a signalling NaN and -0.0f, which have to arrive with the same bits.
TEST(Border, RepeatsAConstant) {
  EXPECT_CONST(uint8_t, 8u, 1, 200, 3, 4);
  EXPECT_CONST(uint16_t, 16u, 1, 60000, 3, 4);
  EXPECT_CONST(int16_t, 16s, -1, 2, -32768, 4);
  EXPECT_CONST(int32_t, 32s, -1, 2, INT32_MIN, 4);
  EXPECT_CONST(float, 32f, std::bit_cast<float>(0xFFA00001), -0.0f, 3, 4);
}

TEST(Border, RepeatsTheNearestPixel) {
  EXPECT_REPLICATE(uint8_t, 8u);
  EXPECT_REPLICATE(uint16_t, 16u);
  EXPECT_REPLICATE(int16_t, 16s);
  EXPECT_REPLICATE(int32_t, 32s);
  EXPECT_REPLICATE(float, 32f);
}

TEST(Border, MirrorsTheRegion) {
  EXPECT_MIRROR(uint8_t, 8u);
  EXPECT_MIRROR(uint16_t, 16u);
  EXPECT_MIRROR(int16_t, 16s);
  EXPECT_MIRROR(int32_t, 32s);
  EXPECT_MIRROR(float, 32f);
}

TEST(Border, WrapsAround) {
  EXPECT_FORMS(Wrap, int32_t, 32s, C1);
  EXPECT_FORMS(Wrap, float, 32f, C1);
}

// The region is the two pixels 6 and 7 in the middle row of a 4 x 3 image. Both pointers refer to
// the region, not to the corner of the destination, and the function has to find the corner from
// the top and left borders.
TEST(Border, IsAddedInPlaceIfThePointersAreEqual) {
  int32_t image[12] = {1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12};
  int32_t* const region = image + 5;
  const auto expectRows = [&](std::array<int32_t, 12> expected) {
    EXPECT_TRUE(std::equal(expected.begin(), expected.end(), image));
  };
  // The source's step is ignored, except by wrapped borders.
  EXPECT_EQ(nuqiCopyReplicateBorder_32s_C1R(region, -5, {2, 1}, region, 16, {4, 3}, 1, 1), nuqOk);
  expectRows({6, 6, 7, 7, 6, 6, 7, 7, 6, 6, 7, 7});
  EXPECT_EQ(nuqiCopyMirrorBorder_32s_C1R_L(region, 0, {2, 1}, region, 16, {4, 3}, 1, 1), nuqOk);
  expectRows({7, 6, 7, 6, 7, 6, 7, 6, 7, 6, 7, 6});
  // Mirroring and wrapping two pixels give the same row, so without this change the last call
  // could do nothing and still pass.
  image[6] = 9;
  EXPECT_EQ(nuqiCopyWrapBorder_32s_C1R(region, 0, {2, 1}, region, 16, {4, 3}, 1, 1), nuqErrStep);
  expectRows({7, 6, 7, 6, 7, 6, 9, 6, 7, 6, 7, 6});
  // A step of 4 bytes is shorter than the row of 8 bytes and is still accepted, as only steps
  // below 1 are errors here.
  EXPECT_EQ(nuqiCopyWrapBorder_32s_C1R(region, 4, {2, 1}, region, 16, {4, 3}, 1, 1), nuqOk);
  expectRows({9, 6, 9, 6, 9, 6, 9, 6, 9, 6, 9, 6});
}

// Most calls have several wrong arguments at once, and the status tells which one is looked at
// first. The entries with INT64_MAX are for sums and differences that overflow: INT64_MAX + 1
// wraps to a negative number that seems to fit, and -7 - INT64_MAX wraps to a large positive one.
TEST(Border, ChecksItsArgumentsInOrder) {
  int32_t src[4] = {}, dst[64] = {}, value[4] = {1, 1, 1, 1};
  const int32_t* const none = nullptr;
  struct {
    NuqSizeL region, image;
    int64_t top, left;
  } const badSizes[] = {
      {{0, 1}, {4, 4}, 0, 0},         {{1, 0}, {4, 4}, 0, 0},
      {{1, 1}, {0, 4}, 0, 0},         {{1, 1}, {4, -1}, 0, 0},
      {{1, 1}, {4, 4}, -1, 0},        {{1, 1}, {4, 4}, 0, -1},
      {{2, 1}, {4, 4}, 0, 3},         {{1, 2}, {4, 4}, 3, 0},
      {{1, 1}, {4, 4}, INT64_MAX, 0}, {{1, 1}, {4, 4}, 0, INT64_MAX},
      {{INT64_MAX, 1}, {4, 4}, 0, 1}, {{1, 1}, {-7, 4}, 0, INT64_MAX},
      {{1, 1}, {4, -7}, INT64_MAX, 0}};
  for (const auto& [region, image, top, left] : badSizes) {
    EXPECT_EQ(
        nuqiCopyReplicateBorder_32s_C1R_L(src, 4, region, dst, 16, image, top, left), nuqErrSize);
    EXPECT_EQ(nuqiCopyMirrorBorder_32s_C1IR_L(dst, 16, region, image, top, left), nuqErrSize);
    // The null constant must not be reported here, because the sizes are checked before it when
    // copying.
    EXPECT_EQ(nuqiCopyConstBorder_32s_C3R_L(src, 4, region, dst, 16, image, top, left, nullptr),
              nuqErrSize);
    // Gets a valid constant, since in place a null one would be reported instead of the size.
    EXPECT_EQ(nuqiCopyConstBorder_32s_C3IR_L(dst, 16, region, image, top, left, value), nuqErrSize);
  }
  const auto max = std::numeric_limits<int32_t>::max();
  // The 32-bit sizes need a wider sum as well: the left border plus a width of 1 exceeds
  // INT32_MAX.
  EXPECT_EQ(nuqiCopyMirrorBorder_32s_C1R(src, 4, {1, 1}, dst, 16, {4, 4}, max, max), nuqErrSize);

  EXPECT_EQ(
      nuqiCopyReplicateBorder_32s_C1R(none, 0, {0, 0}, dst, 0, {4, 4}, 0, 0), nuqErrNullPointer);
  // Two null pointers are equal, yet this must not count as a call in place.
  EXPECT_EQ(
      nuqiCopyMirrorBorder_32s_C1R(none, 4, {1, 1}, nullptr, 4, {4, 4}, 0, 0), nuqErrNullPointer);
  // The step is reported although the region is empty too, so steps come before sizes.
  EXPECT_EQ(nuqiCopyWrapBorder_32s_C1R(src, 0, {0, 0}, dst, 16, {4, 4}, 0, 0), nuqErrStep);
  EXPECT_EQ(nuqiCopyWrapBorder_32s_C1IR(dst, -16, {0, 0}, {4, 4}, 0, 0), nuqErrStep);

  // The pointer to the constant is checked last when copying, and first in place.
  EXPECT_EQ(nuqiCopyConstBorder_32s_C4R(src, 4, {1, 1}, dst, 0, {0, 0}, 0, 0, none), nuqErrStep);
  EXPECT_EQ(
      nuqiCopyConstBorder_32s_C4R(src, 4, {1, 1}, dst, 16, {1, 1}, 0, 0, none), nuqErrNullPointer);
  EXPECT_EQ(nuqiCopyConstBorder_32s_AC4IR_L(dst, 0, {0, 0}, {0, 0}, 0, 0, none), nuqErrNullPointer);
  // Each call above fails, and none may have written to the destination before it did.
  for (int32_t element : dst) EXPECT_EQ(element, 0);
}

TEST(Border, HandlesImagesThatSpanMoreThan2GiB) {
  // Three rows span 3 GiB of addresses, few of which are used.
  constexpr int32_t step = 0x60000000;
  // The multiplication has to be done in size_t, as twice the step is 3 GiB and does not fit in
  // int32_t.
  constexpr size_t bytes = size_t{2} * step + 4096;
  // Anonymous pages get memory when they are first touched, and MAP_NORESERVE asks for no swap
  // space to be set aside, so the mapping can be much larger than what the test uses.
  void* const memory = mmap(
      nullptr, bytes, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE, -1, 0);
  ASSERT_NE(memory, MAP_FAILED);
  auto* const dst = static_cast<uint8_t*>(memory);
  const uint8_t src[2] = {5, 6};
  // The region is one pixel wide and two high, with one border column on the right and one border
  // row below. Row 2 mirrors to 2 * (2 - 1) - 2 = 0 and so repeats the 5.
  EXPECT_EQ(nuqiCopyMirrorBorder_8u_C1R(src, 1, {1, 2}, dst, step, {2, 3}, 0, 0), nuqOk);
  EXPECT_EQ(dst[1], 5);
  EXPECT_EQ(dst[step + 1], 6);
  EXPECT_EQ(dst[size_t{2} * step + 1], 5);
  munmap(memory, bytes);
}

// A region inside a larger image. Pixels beyond the region may only be used on sides in memory.
template <typename T>
struct Surrounded {
  // Has to be at least as large as the farthest reach of a part in expectParts, which is 5 pixels
  // to the left of the region.
  static constexpr int margin = 8;
  TestImage<T> image;
  Region region;

  Surrounded(int width, int height, int channels)
      : image({width + 2 * margin, height + 2 * margin, Placement::OddAddress}, channels),
        region(width, height) {}

  // Starts at the region's first pixel, with the margin before and after it in the same
  // allocation, so that sides in memory can be read through this pointer.
  Image<const T> pixels() {
    const Borders borders{0, 0, margin, margin, 0, 0};
    return {inner(image, borders), image.step()};
  }

  // On sides in memory, the region is extended to the end of the part.
  T expected(Kind kind, NuqBorderInMemory sides, const NuqRectL& part, int x, int y, int channel,
             T value) const {
    // Handles one axis and returns the position to read along with whether that pixel has to be
    // made. Shifting by first lets sourcePosition work from 0. With size 6 and a part over columns
    // 7 and 8, column 7 is read directly if the right side is in memory (last is 9); otherwise it
    // is made, and mirrors to 10 - 7 = 3.
    const auto source =
        [&](int64_t position, int64_t start, int64_t end, int64_t size, bool before, bool after) {
          const int64_t first = before ? std::min<int64_t>(start, 0) : 0;
          const int64_t last = after ? std::max(end, size) : size;
          const bool isMade = position < first || position >= last;
          return std::pair(first + sourcePosition(kind, position - first, last - first), isMade);
        };
    const auto [fromX, isMadeX] =
        source(part.x + x, part.x, part.x + part.width, region.width,
               (sides & nuqBorderInMemoryLeft) != 0, (sides & nuqBorderInMemoryRight) != 0);
    const auto [fromY, isMadeY] =
        source(part.y + y, part.y, part.y + part.height, region.height,
               (sides & nuqBorderInMemoryTop) != 0, (sides & nuqBorderInMemoryBottom) != 0);
    // One axis outside is enough for the constant. The mapped positions are meaningless for this
    // kind unless both axes are inside.
    if (kind == Kind::Const && (isMadeX || isMadeY)) return value;
    return image.at(static_cast<int>(margin + fromX), static_cast<int>(margin + fromY), channel);
  }
};

const std::pair<Kind, NuqBorderType> kinds[] = {
    {Kind::Const, nuqBorderConstant},
    {Kind::Replicate, nuqBorderReplicate},
    {Kind::Mirror, nuqBorderMirror}};

template <Layout layout, typename T>
void expectParts() {
  constexpr int channels = elementsOf(layout);
  Surrounded<T> source(6, 3, channels);
  // The 99 must not turn up in AC4 results, where the fourth channel of the constant is expected
  // to be 0.
  const T value[4] = {1, 2, 3, 99};
  // Relative to a region of 6 x 3: the region itself, parts that cross its edges, parts wholly
  // above, to the left and past the corner, and one pixel inside.
  const NuqRectL parts[] = {{0, 0, 6, 3},  {-2, -2, 10, 6}, {-1, 1, 3, 2}, {4, -3, 5, 9},
                            {1, -4, 3, 2}, {-5, 0, 2, 3},   {7, 4, 2, 2},  {2, 1, 1, 1}};
  for (const auto& [kind, type] : kinds) {
    // Counts through the combinations of sides, which relies on the top flag being the lowest of
    // adjacent bits.
    for (int sides = 0; sides <= nuqBorderInMemoryAll; sides += nuqBorderInMemoryTop) {
      for (const NuqRectL& part : parts) {
        TestImage<T> found(
            {static_cast<int>(part.width), static_cast<int>(part.height), Placement::EndsAtGuard},
            channels);
        TestImage<T> expected = found;
        expected.forEach([&, kind = kind](int x, int y, int c) {
          const T constant = layout == Layout::AC4 && c == 3 ? T{} : value[c];
          expected.set(x, y, c, source.expected(kind, sides, part, x, y, c, constant));
        });
        const Border<T> border(layout, type | sides, value);
        BorderedRows<T>(layout, source.pixels(), source.region, border, part)
            .copyAll({found.pixels(), found.step()});
        ASSERT_SAME_IMAGE(found, expected)
            << "type " << border.type << ", part " << part.x << ", " << part.y << ", " << part.width
            << " x " << part.height;
      }
    }
  }
}

TEST(BorderedRows, ExtendTheRegion) {
  expectParts<Layout::C1, uint8_t>();
  expectParts<Layout::C3, uint8_t>();
  expectParts<Layout::C1, uint16_t>();
  expectParts<Layout::C3, int16_t>();
  expectParts<Layout::C4, int16_t>();
  expectParts<Layout::AC4, uint8_t>();
  expectParts<Layout::C3, float>();
  expectParts<Layout::AC4, float>();
  expectParts<Layout::C1, double>();
}

}  // namespace
}  // namespace nuqi::test
