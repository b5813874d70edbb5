/*
 * Checks the bitwise operations and bit shifts on images by comparing each function with the same
 * C++ expression applied to single elements. The macros paste an operation, a type and a layout
 * into function names, then hand a rule and a lambda that makes the call to expectElements, or to
 * expectElementsInPlace for the form that overwrites its image. Separate tests pin down what
 * happens to the alpha of inverted pixels and which error wins when several arguments are bad.
 */
#include <nuqi/logic.h>
#include <nuqi/shift.h>

#include "tests/support/test_image.h"

namespace nuqi::test {
namespace {

// The layout serves twice: as an object with channels and processed, and as text in the function
// name, so And, 8u and C3 lead to nuqiAnd_8u_C3R and nuqiAnd_8u_C3IR. The geometries are top-down
// because these functions answer a step of zero or less with nuqErrStep.
#define EXPECT_IMAGES(operation, rule, T, type, layout)                                         \
  expectElements<T, T, T>(                                                                      \
      {layout.channels, layout.processed, #operation #type #layout, topDownGeometries()}, rule, \
      [](auto& dst, auto& src1, auto& src2) {                                                   \
        return nuqi##operation##_##type##_##layout##R(                                          \
            src1.pixels(), src1.step(), src2.pixels(), src2.step(), dst.pixels(), dst.step(),   \
            dst.size());                                                                        \
      });                                                                                       \
  expectElementsInPlace<T, T>(                                                                  \
      {layout.channels, layout.processed, #operation #type #layout, topDownGeometries()}, rule, \
      [](auto& image, auto& src) {                                                              \
        return nuqi##operation##_##type##_##layout##IR(                                         \
            src.pixels(), src.step(), image.pixels(), image.step(), image.size());              \
      });
// The constant is passed on as written, since C1 takes a single value but the other layouts take a
// pointer to one value per channel.
#define EXPECT_CONSTANT(operation, rule, T, type, layout, constant)                             \
  expectElements<T, T>(                                                                         \
      {layout.channels, layout.processed, #operation #type #layout, topDownGeometries()}, rule, \
      [&](auto& dst, auto& src) {                                                               \
        return nuqi##operation##C_##type##_##layout##R(                                         \
            src.pixels(), src.step(), constant, dst.pixels(), dst.step(), dst.size());          \
      });                                                                                       \
  expectElementsInPlace<T>(                                                                     \
      {layout.channels, layout.processed, #operation #type #layout, topDownGeometries()}, rule, \
      [&](auto& image) {                                                                        \
        return nuqi##operation##C_##type##_##layout##IR(                                        \
            constant, image.pixels(), image.step(), image.size());                              \
      });

// One constant per channel. The third has all bits set, so And keeps the element, Or gives all
// ones and Xor inverts it. Its outer cast matters: ~ on a uint8_t yields the int -1, which T turns
// into 255.
template <typename T>
const T value[4] = {T(0x5A), T(0x0F), T(~T{0}), T(0x33)};

// The rule for constants picks value<T>[c] by channel, which for C1 is the same value<T>[0] that
// the call receives.
#define EXPECT_OPERATION(operation, symbol, T, type)                       \
  {                                                                        \
    const auto images = [](int, T a, T b) { return a symbol b; };          \
    const auto constant = [](int c, T a) { return a symbol value<T>[c]; }; \
    EXPECT_IMAGES(operation, images, T, type, C1)                          \
    EXPECT_IMAGES(operation, images, T, type, C3)                          \
    EXPECT_IMAGES(operation, images, T, type, C4)                          \
    EXPECT_IMAGES(operation, images, T, type, AC4)                         \
    EXPECT_CONSTANT(operation, constant, T, type, C1, value<T>[0])         \
    EXPECT_CONSTANT(operation, constant, T, type, C3, value<T>)            \
    EXPECT_CONSTANT(operation, constant, T, type, C4, value<T>)            \
    EXPECT_CONSTANT(operation, constant, T, type, AC4, value<T>)           \
  }

TEST(Logic, CombinesBits) {
  EXPECT_OPERATION(And, &, uint8_t, 8u);
  EXPECT_OPERATION(Or, |, uint8_t, 8u);
  EXPECT_OPERATION(Xor, ^, uint8_t, 8u);
  EXPECT_OPERATION(And, &, uint16_t, 16u);
  EXPECT_OPERATION(Or, |, int32_t, 32s);
  EXPECT_OPERATION(Xor, ^, int32_t, 32s);
}

TEST(Logic, Inverts) {
  uint8_t pixels[8] = {0, 1, 2, 3, 4, 5, 6, 7};
  // Two pixels of four bytes: AC4 inverts three bytes of each and leaves the alphas 3 and 7 as
  // they were.
  EXPECT_EQ(nuqiNot_8u_AC4IR(pixels, 8, {2, 1}), nuqOk);
  const uint8_t colours[8] = {255, 254, 253, 3, 251, 250, 249, 7};
  EXPECT_EQ(std::memcmp(pixels, colours, 8), 0);
  // C4 inverts the fourth byte too, so 255 becomes 0 and 3 becomes 252.
  EXPECT_EQ(nuqiNot_8u_C4R(colours, 8, pixels, 8, {2, 1}), nuqOk);
  EXPECT_EQ(pixels[0], 0);
  EXPECT_EQ(pixels[3], 252);
}

#define EXPECT_SHIFT(name, rule, T, type, layout, count)                                   \
  expectElements<T, T>(                                                                    \
      {layout.channels, layout.processed, #name #type #layout, topDownGeometries()}, rule, \
      [&](auto& dst, auto& src) {                                                          \
        return nuqi##name##_##type##_##layout##R(                                          \
            src.pixels(), src.step(), count, dst.pixels(), dst.step(), dst.size());        \
      });                                                                                  \
  expectElementsInPlace<T>(                                                                \
      {layout.channels, layout.processed, #name #type #layout, topDownGeometries()}, rule, \
      [&](auto& image) {                                                                   \
        return nuqi##name##_##type##_##layout##IR(                                         \
            count, image.pixels(), image.step(), image.size());                            \
      });
// Relies on a variable named counts at the place of use. C1 shifts by counts[0] alone, so it sees
// just the first number of each row of the table below.
#define EXPECT_SHIFTS(name, rule, T, type)         \
  EXPECT_SHIFT(name, rule, T, type, C1, counts[0]) \
  EXPECT_SHIFT(name, rule, T, type, C3, counts)    \
  EXPECT_SHIFT(name, rule, T, type, C4, counts)    \
  EXPECT_SHIFT(name, rule, T, type, AC4, counts)

TEST(Shift, AcceptsAnyCount) {
  // The counts lie below, at and above the widths of 8, 16 and 32 bits, and differ between
  // channels in some rows.
  const uint32_t countsOfChannels[][4] = {
      {0, 1, 7, 8},    {3, 3, 3, 3}, {8, 8, 8, 8},   {15, 16, 2, 5},
      {31, 32, 4, 33}, {0, 0, 0, 0}, {1, 9, 14, 30}, {4294967295u, 1, 31, 17}};
  // Both rules read the counts through this pointer, so it must be set before any expectation
  // runs.
  const uint32_t* used = nullptr;
  // Shifting a 64-bit value by 64 or more is undefined, so large counts are answered directly.
  // From 32 on, no bit of the lowest 32 can be left, hence 0.
  const auto left = [&](int c, int64_t a) {
    return used[c] >= 32 ? 0 : static_cast<int64_t>(static_cast<uint64_t>(a) << used[c]);
  };
  // A count of 40 already moves out every bit of an element of up to 32 bits, so larger ones may
  // be cut to it: 200 gives 0, and -5 gives -1 because the sign is shifted in.
  const auto right = [&](int c, int64_t a) { return a >> std::min(used[c], 40u); };
  for (const auto& counts : countsOfChannels) {
    used = counts;
    EXPECT_SHIFTS(LShiftC, left, uint8_t, 8u);
    EXPECT_SHIFTS(LShiftC, left, uint16_t, 16u);
    EXPECT_SHIFTS(LShiftC, left, int32_t, 32s);
    EXPECT_SHIFTS(RShiftC, right, uint8_t, 8u);
    EXPECT_SHIFTS(RShiftC, right, uint16_t, 16u);
    EXPECT_SHIFTS(RShiftC, right, int16_t, 16s);
    EXPECT_SHIFTS(RShiftC, right, int32_t, 32s);
  }
}

TEST(Logic, ChecksItsArgumentsInOrder) {
  uint8_t a[4] = {1, 2, 3, 4};
  const uint32_t count = 1;
  // This call has a null pointer, a zero step and a zero width at once; the null pointer wins. The
  // next call drops the null pointer, and then the step wins over the size.
  EXPECT_EQ(nuqiAnd_8u_C1R(a, 0, a, 4, nullptr, 4, {0, 1}), nuqErrNullPointer);
  EXPECT_EQ(nuqiAnd_8u_C1R(a, 0, a, 4, a, 4, {0, 1}), nuqErrStep);
  EXPECT_EQ(nuqiAnd_8u_C1IR(a, 4, a, -1, {1, 1}), nuqErrStep);
  EXPECT_EQ(nuqiXorC_8u_C3R(a, 4, nullptr, a, 4, {0, 1}), nuqErrNullPointer);
  EXPECT_EQ(nuqiXorC_8u_C1IR(1, a, 4, {1, 0}), nuqErrSize);
  // A null array of counts is reported ahead of the zero step, just like a null image.
  EXPECT_EQ(nuqiLShiftC_8u_C3R(a, 0, nullptr, a, 4, {1, 1}), nuqErrNullPointer);
  EXPECT_EQ(nuqiLShiftC_8u_C1R(a, 0, count, a, 4, {0, 1}), nuqErrStep);
  EXPECT_EQ(nuqiRShiftC_8u_C1IR(count, a, 4, {0, 1}), nuqErrSize);
  // A shift by 1 would have changed this element to 2 or 0, so it shows that the rejected calls
  // wrote nothing here.
  EXPECT_EQ(a[0], 1);
}

}  // namespace
}  // namespace nuqi::test
