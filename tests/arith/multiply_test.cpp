/*
 * Checks image multiplication by images and by constants: scaled integers, floats, products
 * divided by the type's largest value, and double constants with a chosen precision and rounding
 * mode. Integer arithmetic is tested in depth by expectProducts, which multiplies all pairs from
 * factors() in one C1 image, while macros cover the other layouts and the in-place forms through
 * expectElements and expectElementsInPlace. Expected values come from small rules computed in
 * wider types or, for double constants, from timesDouble. The remaining tests fix NaN bits, memory
 * access and the order of argument checks.
 */
#include "arith/multiply.h"

#include <nuqi/multiply.h>

#include <bit>
#include <cfenv>
#include <climits>

#include "tests/support/scale_factor.h"
#include "tests/support/test_image.h"

namespace nuqi::test {
namespace {

// All bytes, or the 16-bit values next to powers of two: their products lie on, above and below
// every tie and every end of a range.
template <typename T>
std::vector<T> factors() {
  // Duplicates are harmless and do occur: for bit 0 the offset 1 << bit >> 1 is 0, which is listed
  // already.
  std::vector<T> values;
  if (sizeof(T) == 1) {
    for (int i = 0; i < 256; ++i) values.push_back(T(i));
  } else {
    // For bit 4 this adds 15, 16, 17 and 24, and their negatives. The cast wraps what does not
    // fit, so for uint16_t bit 16 gives 65535, 0, 1 and 32768. That makes 17 * 4 * 2 = 136 values.
    for (int bit = 0; bit <= 16; ++bit) {
      for (int near : {-1, 0, 1, 1 << bit >> 1}) {
        values.push_back(T((1 << bit) + near));
        values.push_back(T(-(1 << bit) - near));
      }
    }
  }
  return values;
}

// Multiplies all pairs of factors with call(src1, src2, dst, step, size), and expects rule(a, b).
template <typename T, typename Call, typename Rule>
void expectProducts(Call call, Rule rule) {
  // The square image has one row per first factor and one column per second, so element i
  // multiplies values[i / count] by values[i % count]. Rows follow each other without padding,
  // which is why one step fits all three images.
  const std::vector<T> values = factors<T>();
  const int count = static_cast<int>(values.size()), step = count * static_cast<int>(sizeof(T));
  std::vector<T> rows, columns, products(count * count);
  for (T row : values) {
    rows.insert(rows.end(), count, row);
    columns.insert(columns.end(), values.begin(), values.end());
  }
  // Nothing is compared if the call fails. The assertion leaves only this function, so a caller
  // that loops goes on with its next case.
  ASSERT_EQ(call(rows.data(), columns.data(), products.data(), step, NuqSize{count, count}), nuqOk);
  for (int i = 0; i < count * count; ++i) {
    // The unary plus promotes the factors to int, so that bytes are printed as numbers and not as
    // characters.
    ASSERT_EQ(products[i], rule(rows[i], columns[i])) << +rows[i] << " * " << +columns[i];
  }
}

template <typename T, typename Multiply>
void expectScaledProducts(Multiply multiply) {
  // INT_MIN has no positive counterpart in an int, so it exposes any code that negates the scale
  // factor without care. Together with the loop below this makes 58 scale factors, each applied to
  // all pairs.
  std::vector<int> scaleFactors = {INT_MIN, INT_MIN + 1, -100, 100, INT_MAX};
  for (int i = -18; i <= 34; ++i) scaleFactors.push_back(i);
  for (int scaleFactor : scaleFactors) {
    SCOPED_TRACE(scaleFactor);
    // The rule multiplies in 64 bits because 65535 * 65535 = 4294836225 does not fit in an int.
    expectProducts<T>(
        [&](const T* a, const T* b, T* dst, int step, NuqSize size) {
          return multiply(a, step, b, step, dst, step, size, scaleFactor);
        },
        [&](int64_t a, int64_t b) { return scaled<T>(a * b, scaleFactor); });
  }
}

// The payloads 1 and 2 tell the two NaNs apart. Which one a multiplication returns can depend on
// the order of its operands, and the image's own NaN must survive in each element. A width of 37
// is 32 + 4 + 1, so it also reaches the leftovers of loops that take 4, 8, 16 or 32 elements at a
// time.
TEST(Multiply, KeepsTheSecondOfTwoNansInTheWholeRow) {
  constexpr int width = 37;
  const float first = std::bit_cast<float>(0x7FC00001), second = std::bit_cast<float>(0x7FC00002);
  const std::vector<float> src(width, first), own(width, second);
  std::vector<float> inPlace = own, withConstant = own;
  // A step of 0 is accepted here, as there is a single row.
  EXPECT_EQ(nuqiMul_32f_C1IR(src.data(), 0, inPlace.data(), 0, {width, 1}), nuqOk);
  EXPECT_EQ(nuqiMulC_32f_C1IR(first, withConstant.data(), 0, {width, 1}), nuqOk);
  // Bytes are compared because a NaN is unequal to everything, itself included.
  EXPECT_EQ(std::memcmp(inPlace.data(), own.data(), width * sizeof(float)), 0);
  EXPECT_EQ(std::memcmp(withConstant.data(), own.data(), width * sizeof(float)), 0);
}

// Runs the dense check on C1 only; the layouts get fewer scale factors in the test after it.
TEST(Mul, ScalesRoundsAndSaturates) {
  expectScaledProducts<uint8_t>(nuqiMul_8u_C1RSfs);
  expectScaledProducts<uint16_t>(nuqiMul_16u_C1RSfs);
  expectScaledProducts<int16_t>(nuqiMul_16s_C1RSfs);
}

// The scale factor becomes part of the description, so a failure can name it. One rule serves both
// forms although the in-place call multiplies into its second operand, since the order of integer
// factors does not matter.
#define EXPECT_SCALED(T, type, layout)                                                          \
  for (int scaleFactor : {-2, 0, 5, 33}) {                                                      \
    const auto rule = [=](int, int64_t a, int64_t b) { return scaled<T>(a * b, scaleFactor); }; \
    const Elements elements{layout.channels, layout.processed,                                  \
                            #type "_" #layout ", scale factor " + std::to_string(scaleFactor)}; \
    expectElements<T, T, T>(elements, rule, [=](auto& dst, auto& src1, auto& src2) {            \
      return nuqiMul_##type##_##layout##RSfs(                                                   \
          src1.pixels(), src1.step(), src2.pixels(), src2.step(), dst.pixels(), dst.step(),     \
          dst.size(), scaleFactor);                                                             \
    });                                                                                         \
    expectElementsInPlace<T, T>(elements, rule, [=](auto& image, auto& src) {                   \
      return nuqiMul_##type##_##layout##IRSfs(                                                  \
          src.pixels(), src.step(), image.pixels(), image.step(), image.size(), scaleFactor);   \
    });                                                                                         \
  }

TEST(Mul, MultipliesIntegersInAllLayouts) {
  EXPECT_SCALED(uint8_t, 8u, C1);
  EXPECT_SCALED(uint8_t, 8u, C3);
  EXPECT_SCALED(uint8_t, 8u, C4);
  EXPECT_SCALED(uint8_t, 8u, AC4);
  EXPECT_SCALED(uint16_t, 16u, C1);
  EXPECT_SCALED(uint16_t, 16u, C3);
  EXPECT_SCALED(uint16_t, 16u, C4);
  EXPECT_SCALED(uint16_t, 16u, AC4);
  EXPECT_SCALED(int16_t, 16s, C1);
  EXPECT_SCALED(int16_t, 16s, C3);
  EXPECT_SCALED(int16_t, 16s, C4);
  EXPECT_SCALED(int16_t, 16s, AC4);
}

// The floats have no scale factor, so the rule is the plain product in single precision.
#define EXPECT_FLOATS(layout)                                                                   \
  {                                                                                             \
    const auto rule = [](int, float a, float b) { return a * b; };                              \
    const Elements elements{layout.channels, layout.processed, "32f_" #layout};                 \
    expectElements<float, float, float>(elements, rule, [](auto& dst, auto& src1, auto& src2) { \
      return nuqiMul_32f_##layout##R(src1.pixels(), src1.step(), src2.pixels(), src2.step(),    \
                                     dst.pixels(), dst.step(), dst.size());                     \
    });                                                                                         \
    expectElementsInPlace<float, float>(elements, rule, [](auto& image, auto& src) {            \
      return nuqiMul_32f_##layout##IR(                                                          \
          src.pixels(), src.step(), image.pixels(), image.step(), image.size());                \
    });                                                                                         \
  }

TEST(Mul, MultipliesFloatsInAllLayouts) {
  EXPECT_FLOATS(C1);
  EXPECT_FLOATS(C3);
  EXPECT_FLOATS(C4);
  EXPECT_FLOATS(AC4);
}

// An alpha that is a signalling NaN, and what a multiplication by 1 makes of it.
constexpr uint32_t signalling = 0x7F800001, quiet = 0x7FC00001;

TEST(Mul, MultipliesTheAlphaOfFloatsInPlaceByOne) {
  const float src[4] = {1, 2, 3, 4};
  float image[4] = {5, 6, 7, 0}, other[4] = {5, 6, 7, 0};
  // The bits are copied with memcpy, as passing a signalling NaN through a float operation could
  // already make it quiet.
  std::memcpy(&image[3], &signalling, 4);
  std::memcpy(&other[3], &signalling, 4);
  // The two AC4 forms treat alpha differently: in place it is multiplied by one, which quiets the
  // NaN, while the copying form leaves the alpha of its destination untouched, so the signalling
  // bits remain.
  EXPECT_EQ(nuqiMul_32f_AC4IR(src, 16, image, 16, {1, 1}), nuqOk);
  EXPECT_EQ(nuqiMul_32f_AC4R(src, 16, src, 16, other, 16, {1, 1}), nuqOk);
  EXPECT_EQ(image[2], 21);
  EXPECT_EQ(std::memcmp(&image[3], &quiet, 4), 0);
  EXPECT_EQ(std::memcmp(&other[3], &signalling, 4), 0);
}

TEST(Mul, MultipliesRowsOfFloats) {
  const float src[5] = {1, 2, 3, 4, 5};
  float row[6] = {2, 2, 2, 2, 2, 2};
  // The row has one element more than the length given, and its value of 2 shows that the function
  // stops after five.
  EXPECT_EQ(ownVecMul_32f_I(src, row, 5), nuqOk);
  EXPECT_EQ(row[4], 10);
  EXPECT_EQ(row[5], 2);
  // With both a null pointer and a length of 0, the pointer is reported first.
  EXPECT_EQ(ownVecMul_32f_I(nullptr, row, 0), nuqErrNullPointer);
  EXPECT_EQ(ownVecMul_32f_I(src, row, 0), nuqErrSize);
}

TEST(Mul, ChecksItsArgumentsInOrder) {
  uint16_t a[4] = {1, 2, 3, 4}, dst[4] = {9, 9, 9, 9};
  // Each call but the fourth has an empty width or height, or a null size. For C1 and AC4 the null
  // pointer beats the zero width.
  EXPECT_EQ(nuqiMul_16u_C1RSfs(a, 8, a, 8, nullptr, 8, {0, 1}, 0), nuqErrNullPointer);
  EXPECT_EQ(nuqiMul_16u_AC4IRSfs(nullptr, 8, dst, 8, {0, 1}, 0), nuqErrNullPointer);
  // C3 differs: a zero width is reported before the null pointer, but in the next call the null
  // pointer comes before a zero height.
  EXPECT_EQ(nuqiMul_16u_C3RSfs(a, 8, a, 8, nullptr, 8, {0, 1}, 0), nuqErrSize);
  EXPECT_EQ(nuqiMul_16u_C3RSfs(a, 8, a, 8, nullptr, 8, {1, 0}, 0), nuqErrNullPointer);
  EXPECT_EQ(nuqiMul_16u_C4RSfs(a, 8, a, 8, dst, 8, {1, -1}, 99), nuqErrSize);
  EXPECT_EQ(nuqiMul_16u_C1RSfs_L(a, 8, a, 8, dst, 8, nullptr, 0), nuqErrNullPointer);
  const NuqSizeL empty = {4, 0}, one = {4, 1};
  EXPECT_EQ(nuqiMul_16u_C1RSfs_L(a, 8, a, 8, dst, 8, &empty, 0), nuqErrSize);
  // A step of 2147483648 is one more than an int can hold. With it the same empty size that gave
  // nuqErrSize above is expected to return nuqOk, still without writing.
  EXPECT_EQ(nuqiMul_16u_C1RSfs_L(a, int64_t{1} << 31, a, 8, dst, 8, &empty, 0), nuqOk);
  for (uint16_t element : dst) EXPECT_EQ(element, 9);
  // With one row the huge step is never needed to reach another, so the products are computed as
  // usual and the last is 4 * 4 = 16.
  EXPECT_EQ(nuqiMul_16u_C1RSfs_L(a, int64_t{1} << 31, a, 8, dst, 8, &one, 0), nuqOk);
  EXPECT_EQ(dst[3], 16);
}

// Both forms for one type and layout, copying and in place. C1 takes its constant by value.
#define EXPECT_CONSTANTS(T, type, layout, constant, Sfs, ...)                               \
  {                                                                                         \
    const Elements elements{layout.channels, layout.processed, "MulC_" #type "_" #layout};  \
    expectElements<T, T>(elements, rule, [&](auto& dst, auto& src) {                        \
      return nuqiMulC_##type##_##layout##R##Sfs(                                            \
          src.pixels(), src.step(), constant, dst.pixels(), dst.step(),                     \
          dst.size() __VA_OPT__(, ) __VA_ARGS__);                                           \
    });                                                                                     \
    expectElementsInPlace<T>(elements, rule, [&](auto& image) {                             \
      return nuqiMulC_##type##_##layout##IR##Sfs(                                           \
          constant, image.pixels(), image.step(), image.size() __VA_OPT__(, ) __VA_ARGS__); \
    });                                                                                     \
  }
// Defines the names value and rule that EXPECT_CONSTANTS or its arguments use. T(-3) is 253 for
// uint8_t, 65533 for uint16_t and -3 for int16_t; the last constant is 64 or 16384, a quarter of
// the unsigned range. Constants 1 and 0 are included because they invite shortcuts, which
// AccessesOnlyWhatItNeeds looks at.
#define EXPECT_SCALED_CONSTANTS(T, type)                                                      \
  for (int scaleFactor : {INT_MIN, -2, 0, 5, 33}) {                                           \
    const T value[4] = {T(-3), 1, 0, T(1) << (8 * sizeof(T) - 2)};                            \
    const auto rule = [&](int c, int64_t a) { return scaled<T>(a * value[c], scaleFactor); }; \
    EXPECT_CONSTANTS(T, type, C1, value[0], Sfs, scaleFactor)                                 \
    EXPECT_CONSTANTS(T, type, C3, value, Sfs, scaleFactor)                                    \
    EXPECT_CONSTANTS(T, type, C4, value, Sfs, scaleFactor)                                    \
    EXPECT_CONSTANTS(T, type, AC4, value, Sfs, scaleFactor)                                   \
  }

TEST(MulC, MultipliesInAllTypesAndLayouts) {
  EXPECT_SCALED_CONSTANTS(uint8_t, 8u);
  EXPECT_SCALED_CONSTANTS(uint16_t, 16u);
  EXPECT_SCALED_CONSTANTS(int16_t, 16s)

  const float value[4] = {0.1f, 1, -0.0f, 1e30f};
  // These constants bring an inexact fraction, an identity, a negative zero that flips the sign of
  // zero results, and a factor large enough to overflow to infinity.
  const auto rule = [&](int c, float a) { return a * value[c]; };
  // The empty last argument stands for Sfs, so no suffix is pasted, and __VA_OPT__ drops the comma
  // before the absent scale factor.
  EXPECT_CONSTANTS(float, 32f, C1, value[0], );
  EXPECT_CONSTANTS(float, 32f, C3, value, );
  EXPECT_CONSTANTS(float, 32f, C4, value, );
  EXPECT_CONSTANTS(float, 32f, AC4, value, );
}

TEST(MulC, AccessesOnlyWhatItNeeds) {
  // Maps a page with the given protection, so that a forbidden read or write ends the test with a
  // fault instead of passing unnoticed.
  const auto page = [](int access) {
    return static_cast<uint16_t*>(mmap(nullptr, 4096, access, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0));
  };
  uint16_t *const unreadable = page(PROT_NONE), *const readOnly = page(PROT_READ);
  const uint16_t zeros[3] = {0, 0, 0}, ones[3] = {1, 1, 1};
  uint16_t dst[4] = {1, 2, 3, 4};
  // With constants of 0 the result is known to be 0 at any scale factor, so the source must not be
  // read. The alpha of the destination keeps its 4.
  EXPECT_EQ(nuqiMulC_16u_AC4RSfs(unreadable, 8, zeros, dst, 8, {1, 1}, -100), nuqOk);
  EXPECT_EQ(dst[0] | dst[1] | dst[2], 0);
  EXPECT_EQ(dst[3], 4);
  // Here the constant is not 0, but the scale factor of 33 brings every product of 9 and a 16-bit
  // pixel down to 0, so again the source stays unread.
  EXPECT_EQ(nuqiMulC_16u_C1RSfs(unreadable, 8, 9, dst, 8, {4, 1}, 33), nuqOk);
  EXPECT_EQ(dst[3], 0);
  // Multiplying by 1 with scale factor 0 changes nothing, so the in-place forms must not write,
  // not even the same values.
  EXPECT_EQ(nuqiMulC_16u_C1IRSfs(1, readOnly, 8, {4, 1}, 0), nuqOk);
  EXPECT_EQ(nuqiMulC_16u_C3IRSfs(ones, readOnly, 8, {1, 1}, 0), nuqOk);
  munmap(unreadable, 4096);
  munmap(readOnly, 4096);
}

TEST(MulC, HandlesSpecialFloats) {
  const float infinity = std::numeric_limits<float>::infinity();
  const float src[3] = {infinity, -2, 3};
  float dst[3], pixel[4] = {1, 2, 3, 0};
  // Unlike for integers, a constant of 0 may not simply fill the destination with zeros: infinity
  // * 0 is NaN and -2 * 0 is -0. The latter equals 0, so its sign bit is tested.
  EXPECT_EQ(nuqiMulC_32f_C1R(src, 12, 0, dst, 12, {3, 1}), nuqOk);
  EXPECT_TRUE(std::isnan(dst[0]));
  EXPECT_TRUE(std::signbit(dst[1]));
  std::memcpy(&pixel[3], &signalling, 4);
  // Now src supplies the constants for the three colours, and 3 * 3 = 9. The alpha is multiplied
  // by one, as in the in-place product of two images.
  EXPECT_EQ(nuqiMulC_32f_AC4IR(src, pixel, 16, {1, 1}), nuqOk);
  EXPECT_EQ(pixel[2], 9);
  EXPECT_EQ(std::memcmp(&pixel[3], &quiet, 4), 0);
}

TEST(MulC, ChecksItsArgumentsInOrder) {
  const int16_t value[3] = {1, 2, 3};
  int16_t image[3] = {9, 9, 9};
  EXPECT_EQ(nuqiMulC_16s_C1RSfs(nullptr, 6, 0, image, 6, {0, 1}, 0), nuqErrNullPointer);
  // A null array of constants is reported before the zero width, even for C3.
  EXPECT_EQ(nuqiMulC_16s_C3RSfs(image, 6, nullptr, image, 6, {0, 1}, 0), nuqErrNullPointer);
  EXPECT_EQ(nuqiMulC_16s_C3IRSfs(value, image, 6, {1, 0}, 0), nuqErrSize);
  const NuqSizeL empty = {4, 0};
  EXPECT_EQ(nuqiMulC_16s_C3IRSfs_L(value, image, 6, &empty, 0), nuqErrSize);
  // As with two images, a step beyond the range of int turns the error for the empty size into
  // nuqOk.
  EXPECT_EQ(nuqiMulC_16s_C3IRSfs_L(value, image, int64_t{1} << 31, &empty, 0), nuqOk);
  for (int16_t element : image) EXPECT_EQ(element, 9);
}

TEST(MulScale, DividesByTheLargestValue) {
  // Adapts a function that takes a step after each image to the form that expectProducts calls,
  // with one step for all.
  const auto call = [](auto function) {
    return [=](auto* a, auto* b, auto* dst, int step, NuqSize size) {
      return function(a, step, b, step, dst, step, size);
    };
  };
  // The quotient is cut off, not rounded: 15 * 16 = 240 gives 0, and 16 * 16 = 256 gives 1. The
  // 16-bit rule below needs int64_t since its products exceed an int.
  expectProducts<uint8_t>(call(nuqiMulScale_8u_C1R), [](int a, int b) { return a * b / 255; });
  expectProducts<uint16_t>(
      call(nuqiMulScale_16u_C1R), [](int64_t a, int64_t b) { return a * b / 65535; });
}

// Multiplication by images and by constants, copying and in place.
#define EXPECT_NORMALISED(T, type, layout, constant)                                         \
  {                                                                                          \
    const Elements elements{                                                                 \
        layout.channels, layout.processed, #type "_" #layout, topDownGeometries()};          \
    const auto product = [=](int, int64_t a, int64_t b) { return a * b / T(-1); };           \
    const auto multiple = [&](int c, int64_t a) { return a * value[c] / T(-1); };            \
    expectElements<T, T, T>(elements, product, [](auto& dst, auto& a, auto& b) {             \
      return nuqiMulScale_##type##_##layout##R(                                              \
          a.pixels(), a.step(), b.pixels(), b.step(), dst.pixels(), dst.step(), dst.size()); \
    });                                                                                      \
    expectElementsInPlace<T, T>(elements, product, [](auto& image, auto& src) {              \
      return nuqiMulScale_##type##_##layout##IR(                                             \
          src.pixels(), src.step(), image.pixels(), image.step(), image.size());             \
    });                                                                                      \
    expectElements<T, T>(elements, multiple, [&](auto& dst, auto& src) {                     \
      return nuqiMulCScale_##type##_##layout##R(                                             \
          src.pixels(), src.step(), constant, dst.pixels(), dst.step(), dst.size());         \
    });                                                                                      \
    expectElementsInPlace<T>(elements, multiple, [&](auto& image) {                          \
      return nuqiMulCScale_##type##_##layout##IR(                                            \
          constant, image.pixels(), image.step(), image.size());                             \
    });                                                                                      \
  }
// T(-1) is the largest value, 255 or 65535, and also the divisor in EXPECT_NORMALISED, so these
// macros suit unsigned types only. Multiplying by the first constant returns the pixel itself,
// while the second lowers it slightly: 200 * 254 / 255 gives 199.
#define EXPECT_NORMALISED_TYPE(T, type)      \
  {                                          \
    const T value[4] = {T(-1), T(-2), 0, 3}; \
    EXPECT_NORMALISED(T, type, C1, value[0]) \
    EXPECT_NORMALISED(T, type, C3, value)    \
    EXPECT_NORMALISED(T, type, C4, value)    \
    EXPECT_NORMALISED(T, type, AC4, value)   \
  }

TEST(MulScale, MultipliesInAllLayouts) {  // Steps must be positive here.
  EXPECT_NORMALISED_TYPE(uint8_t, 8u);
  EXPECT_NORMALISED_TYPE(uint16_t, 16u);
}

TEST(MulScale, ChecksItsArgumentsInOrder) {
  const uint8_t a[4] = {1, 2, 3, 4};
  uint8_t dst[4] = {9, 9, 9, 9};
  EXPECT_EQ(nuqiMulScale_8u_C1R(nullptr, 0, a, 4, dst, 4, {0, 1}), nuqErrNullPointer);
  // A zero step is reported before the zero height in AC4, but C3 in the next call reports the
  // height even before its null pointer and zero step.
  EXPECT_EQ(nuqiMulScale_8u_AC4R(a, 4, a, 0, dst, 4, {1, 0}), nuqErrStep);
  EXPECT_EQ(nuqiMulScale_8u_C3R(nullptr, 0, a, 4, dst, 4, {1, 0}), nuqErrSize);
  // With a valid size the null pointer comes first again, ahead of the zero step.
  EXPECT_EQ(nuqiMulScale_8u_C4R(nullptr, 0, a, 4, dst, 4, {1, 1}), nuqErrNullPointer);
  EXPECT_EQ(nuqiMulScale_8u_C4IR(a, 4, dst, -4, {1, 1}), nuqErrStep);
  EXPECT_EQ(nuqiMulCScale_8u_C3R(a, 0, nullptr, dst, 4, {0, 1}), nuqErrNullPointer);
  EXPECT_EQ(nuqiMulCScale_8u_C3R(a, 0, a, dst, 4, {0, 1}), nuqErrStep);
  EXPECT_EQ(nuqiMulCScale_8u_C1IR(3, dst, 4, {0, 1}), nuqErrSize);
  for (uint8_t element : dst) EXPECT_EQ(element, 9);
}

// Runs a calculation in one of the processor's rounding modes.
template <typename Calculation>
auto inRoundingMode(int mode, Calculation calculation) {
  // The previous mode is put back only after the result is stored, so calls can be nested. The
  // calculation must return a value and should not throw, as nothing restores the mode on that
  // path.
  const int previous = std::fegetround();
  std::fesetround(mode);
  const auto result = calculation();
  std::fesetround(previous);
  return result;
}

template <typename T>
T saturated(double value) {
  using Limits = std::numeric_limits<T>;
  // Floats are not clamped.
  if (std::is_same_v<T, float>) return static_cast<T>(value);
  // Without this line a NaN would pass through std::min as the largest value of T, since
  // comparisons with NaN are false.
  if (std::isnan(value)) return 0;
  // Clamping comes before the cast because converting a double outside the range of T is
  // undefined. The cast drops any fraction, so callers that care must round first.
  return static_cast<T>(std::max<double>(Limits::lowest(), std::min<double>(Limits::max(), value)));
}

// Variables are volatile, so that each step is rounded separately, and in the current mode.
template <typename T>
T timesDouble(T pixel, double value, NuqHint hint, NuqRoundMode roundMode) {
  constexpr bool isFloat = std::is_same_v<T, float>;
  // This mode ignores the hint: the product is formed in double, narrowed to float, and then
  // rounded. A pixel of 1 times 2.4999999999 becomes 2.5 as a float and therefore 3, not 2.
  if (roundMode == nuqRoundHalfAwayFromZero) {
    volatile const float single = static_cast<float>(pixel * value);
    return isFloat ? single : saturated<T>(std::round(single));
  }
  // A mode that is none of the three named ones falls back to whatever the processor is set to.
  const int mode = roundMode == nuqRoundZero          ? FE_TOWARDZERO
                   : roundMode == nuqRoundNearestEven ? FE_TONEAREST
                                                      : std::fegetround();
  return inRoundingMode(mode, [=] {
    volatile double product;
    // The hint decides where precision is lost. For a pixel of 3 and the constant 2.4999999999,
    // rounding to nearest, the accurate product stays just under 7.5 and gives 7; otherwise the
    // constant is first narrowed to 2.5, the product is 7.5 and the result 8.
    if (hint == nuqHintAccurate) {
      volatile const double factor = value;
      product = pixel * factor;
    } else {
      volatile const float factor = static_cast<float>(value);
      product = static_cast<float>(pixel) * factor;
    }
    // std::nearbyint follows the current mode, as does the narrowing to float, so both must happen
    // before inRoundingMode restores the old one.
    volatile const T result =
        isFloat ? static_cast<T>(product) : saturated<T>(std::nearbyint(product));
    return T{result};
  });
}

// Takes value, hint and roundMode from the surrounding test. The constants are passed by pointer
// even for one channel, and the in-place form expects them after the image, unlike nuqiMulC.
// Several of the sizes lie on and next to 8 and 32, where loops over blocks tend to hand over to
// their remainders.
#define EXPECT_DOUBLES(T, type, channels)                                                          \
  {                                                                                                \
    const Elements elements{channels, 0,                                                           \
                            #type "_C" #channels ", hint " + std::to_string(hint) + ", mode " +    \
                                std::to_string(roundMode),                                         \
                            geometries({1, 2, 3, 5, 7, 8, 9, 31, 32, 33, 500})};                   \
    const auto rule = [&](int c, T a) { return timesDouble(a, value[c], hint, roundMode); };       \
    expectElements<T, T>(elements, rule, [&](auto& dst, auto& src) {                               \
      return nuqiMulC64f_##type##_C##channels##R(                                                  \
          src.pixels(), src.step(), value, dst.pixels(), dst.step(), dst.size(), hint, roundMode); \
    });                                                                                            \
    expectElementsInPlace<T>(elements, rule, [&](auto& image) {                                    \
      return nuqiMulC64f_##type##_C##channels##IR(                                                 \
          image.pixels(), image.step(), value, image.size(), hint, roundMode);                     \
    });                                                                                            \
  }
#define EXPECT_DOUBLES_TYPE(T, type) \
  EXPECT_DOUBLES(T, type, 1)         \
  EXPECT_DOUBLES(T, type, 3)         \
  EXPECT_DOUBLES(T, type, 4)

TEST(MulC64f, MultipliesInEveryPrecisionAndRoundingMode) {
  // The first constant separates single from double precision. Odd pixels times -0.5 or 1.5 fall
  // on ties, and -0.5 also drives unsigned results below zero.
  const double value[4] = {2.4999999999, -0.5, 1.0 / 3, 1.5};
  for (NuqHint hint : {nuqHintNone, nuqHintAccurate}) {
    // 7 is not a named mode and so tests the fallback to the caller's.
    for (NuqRoundMode roundMode : {0, 1, 2, 7}) {
      EXPECT_DOUBLES_TYPE(uint8_t, 8u);
      EXPECT_DOUBLES_TYPE(uint16_t, 16u);
      EXPECT_DOUBLES_TYPE(int16_t, 16s);
      EXPECT_DOUBLES_TYPE(float, 32f);
    }
  }
}

TEST(MulC64f, SaturatesWhateverTheConstant) {
  const double infinity = std::numeric_limits<double>::infinity();
  const int16_t src[5] = {0, 1, -1, 32767, -32768};
  // The smallest nonzero product is 1e6 in magnitude, beyond both 16-bit ranges, so neither hint
  // nor mode can alter the result and the rule may ignore them. A pixel of 0 times infinity is
  // NaN, for which 0 is expected.
  for (double value : {1e6, -1e6, 1e300, -1e300, infinity, -infinity, double(NAN)}) {
    for (NuqHint hint : {nuqHintFast, nuqHintAccurate}) {
      for (NuqRoundMode roundMode : {0, 1, 2}) {
        int16_t signedProducts[5];
        uint16_t products[5];
        EXPECT_EQ(nuqiMulC64f_16s_C1R(src, 10, &value, signedProducts, 10, {5, 1}, hint, roundMode),
                  nuqOk);
        // The same bits read as unsigned are 0, 1, 65535, 32767 and 32768.
        EXPECT_EQ(nuqiMulC64f_16u_C1R(reinterpret_cast<const uint16_t*>(src), 10, &value, products,
                                      10, {5, 1}, hint, roundMode),
                  nuqOk);
        for (int i = 0; i < 5; ++i) {
          EXPECT_EQ(signedProducts[i], saturated<int16_t>(src[i] * value)) << value;
          EXPECT_EQ(products[i], saturated<uint16_t>(uint16_t(src[i]) * value)) << value;
        }
      }
    }
  }
}

TEST(MulC64f, UsesAndRestoresTheCallersRoundingMode) {
  const uint8_t src[2] = {5, 7};
  const double half = 0.5;
  uint8_t dst[2];
  const auto multiply = [&](NuqRoundMode roundMode) {
    // The mode is read inside the calculation, before inRoundingMode resets it, so it shows what
    // the function left behind.
    const int after = inRoundingMode(FE_UPWARD, [&] {
      nuqiMulC64f_8u_C1R(src, 2, &half, dst, 2, {2, 1}, nuqHintNone, roundMode);
      return std::fegetround();
    });
    EXPECT_EQ(after, FE_UPWARD);
    // Joins both pixels into one number, with the first as the tens.
    return dst[0] * 10 + dst[1];
  };
  // The exact products are 2.5 and 3.5. Cutting off gives 2 and 3, ties to even 2 and 4, ties away
  // from zero 3 and 4. The unnamed mode 7 uses the caller's upward rounding, which also gives 3
  // and 4.
  EXPECT_EQ(multiply(nuqRoundZero), 23);
  EXPECT_EQ(multiply(nuqRoundNearestEven), 24);
  EXPECT_EQ(multiply(nuqRoundHalfAwayFromZero), 34);
  EXPECT_EQ(multiply(7), 34);
}

TEST(MulC64f, ChecksItsArgumentsInOrder) {
  float image[3] = {9, 9, 9};
  const double value = 2;
  // A missing constant is reported before the zero width.
  EXPECT_EQ(nuqiMulC64f_32f_C3IR(image, 12, nullptr, {0, 1}, 0, 0), nuqErrNullPointer);
  EXPECT_EQ(nuqiMulC64f_32f_C1R(image, 12, &value, image, 12, {1, 0}, 0, 0), nuqErrSize);
  EXPECT_EQ(image[0], 9);
}

}  // namespace
}  // namespace nuqi::test
