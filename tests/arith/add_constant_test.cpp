/*
 * Checks the addition and subtraction of constants on 8u, 16u, 16s and 32f images. The macros
 * paste the name of a library form together from operation, type and layout, and pass a call of it
 * to expectElements or expectElementsInPlace with a rule that computes the expected element. The
 * integer rules add in 64 bits, so a sum can't overflow before it is scaled. The other tests call
 * single forms to pin down memory access, 64-bit sizes and argument checks.
 */
#include <nuqi/add_constant.h>

#include <climits>
#include <cmath>

#include "tests/support/scale_factor.h"
#include "tests/support/test_image.h"

namespace nuqi::test {
namespace {

// All forms for one type and layout: both operations, copying and in place, at each scale factor.
#define EXPECT_SCALED(T, type, layout, constant)                                                \
  for (int scaleFactor : scaleFactors) {                                                        \
    using Limits = std::numeric_limits<T>;                                                      \
    const T value[4] = {T(1), Limits::min(), Limits::max(), T(200)};                            \
    const auto add = [&](int c, int64_t a) { return scaled<T>(a + value[c], scaleFactor); };    \
    const auto sub = [&](int c, int64_t a) { return scaled<T>(a - value[c], scaleFactor); };    \
    const Elements elements{layout.channels, layout.processed,                                  \
                            #type "_" #layout ", scale factor " + std::to_string(scaleFactor)}; \
    EXPECT_OPERATION(Add, add, T, type, layout, constant)                                       \
    EXPECT_OPERATION(Sub, sub, T, type, layout, constant)                                       \
  }
// Works only inside EXPECT_SCALED, whose `elements` and `scaleFactor` it uses. The copying form
// takes the constant after the source, the in-place form takes it first.
#define EXPECT_OPERATION(operation, rule, T, type, layout, constant)                            \
  expectElements<T, T>(elements, rule, [&](auto& dst, auto& src) {                              \
    return nuqi##operation##C_##type##_##layout##RSfs(                                          \
        src.pixels(), src.step(), constant, dst.pixels(), dst.step(), dst.size(), scaleFactor); \
  });                                                                                           \
  expectElementsInPlace<T>(elements, rule, [&](auto& image) {                                   \
    return nuqi##operation##C_##type##_##layout##IRSfs(                                         \
        constant, image.pixels(), image.step(), image.size(), scaleFactor);                     \
  });

#define EXPECT_TYPE(T, type)           \
  EXPECT_SCALED(T, type, C1, value[0]) \
  EXPECT_SCALED(T, type, C3, value)    \
  EXPECT_SCALED(T, type, C4, value)    \
  EXPECT_SCALED(T, type, AC4, value)

TEST(AddC, ScalesRoundsAndSaturates) {
  // 9 and 10 bracket the point where 8u sums vanish: the largest, 510, gives 510 / 512, which
  // rounds to 1, but 510 / 1024 rounds to 0. For 16u this happens between 17 and 18. At the other
  // end, -8 turns a sum of 1 into 256, which saturates, while -7 gives 128.
  const int scaleFactors[] = {INT_MIN, -16, -8, -7, 0, 1, 2, 8, 9, 10, 17, 18};
  EXPECT_TYPE(uint8_t, 8u);
  EXPECT_TYPE(uint16_t, 16u);
  EXPECT_TYPE(int16_t, 16s);
}

#define EXPECT_FLOATS(operation, rule, layout, constant)                                         \
  expectElements<float, float>(                                                                  \
      {layout.channels, layout.processed, #operation #layout}, rule, [&](auto& dst, auto& src) { \
        return nuqi##operation##C_32f_##layout##R(                                               \
            src.pixels(), src.step(), constant, dst.pixels(), dst.step(), dst.size());           \
      });                                                                                        \
  expectElementsInPlace<float>(                                                                  \
      {layout.channels, layout.processed, #operation #layout}, rule, [&](auto& image) {          \
        return nuqi##operation##C_32f_##layout##IR(                                              \
            constant, image.pixels(), image.step(), image.size());                               \
      });

TEST(AddC, AddsToFloats) {
  // -3e38f can overflow to minus infinity, and 1e-40f is subnormal, so it would be lost if such
  // values were flushed to 0. INFINITY is applied only by C4.
  const float value[4] = {0.1f, -3e38f, 1e-40f, INFINITY};
  const auto add = [&](int c, float a) { return a + value[c]; };
  const auto sub = [&](int c, float a) { return a - value[c]; };
  EXPECT_FLOATS(Add, add, C1, value[0]);
  EXPECT_FLOATS(Add, add, C3, value);
  EXPECT_FLOATS(Add, add, C4, value);
  EXPECT_FLOATS(Add, add, AC4, value);
  EXPECT_FLOATS(Sub, sub, C1, value[0]);
  EXPECT_FLOATS(Sub, sub, C3, value);
  EXPECT_FLOATS(Sub, sub, C4, value);
  EXPECT_FLOATS(Sub, sub, AC4, value)

  float pixel[4] = {1, 1, 1, -0.0f};
  // In place, alpha gets a 0 subtracted or added: -0 - 0 stays -0, but -0 + 0 is +0. The
  // subtraction comes first because the addition clears the sign.
  EXPECT_EQ(nuqiSubC_32f_AC4IR(value, pixel, 16, {1, 1}), nuqOk);
  EXPECT_TRUE(std::signbit(pixel[3]));
  EXPECT_EQ(nuqiAddC_32f_AC4IR(value, pixel, 16, {1, 1}), nuqOk);
  EXPECT_FALSE(std::signbit(pixel[3]));
}

TEST(AddC, CopiesConstantsBeforeTheImageChanges) {
  uint16_t pixels[6] = {10, 20, 30, 15, 25, 35};
  // The first pixel supplies the constants and is itself overwritten with zeros. The second must
  // still lose 10, 20 and 30, which leaves 5; constants read again from the image would leave 15.
  EXPECT_EQ(nuqiSubC_16u_C3IRSfs(pixels, pixels, 12, {2, 1}, 0), nuqOk);
  EXPECT_EQ(pixels[0], 0);
  EXPECT_EQ(pixels[3], 5);
  EXPECT_EQ(pixels[5], 5);
}

TEST(AddC, AccessesOnlyWhatItNeeds) {
  const auto page = [](int access) {
    return static_cast<uint16_t*>(mmap(nullptr, 4096, access, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0));
  };
  uint16_t *const unreadable = page(PROT_NONE), *const readOnly = page(PROT_READ);
  const uint16_t none[3] = {0, 0, 0}, five[3] = {5, 5, 5};
  uint16_t dst[3] = {1, 2, 3};
  // Reading this page would crash the test. The source can't matter here: a sum is at least 5, and
  // 5 * 65536 saturates. With scale factor 17, the largest difference gives 65530 / 131072, less
  // than a half, so 0.
  EXPECT_EQ(nuqiAddC_16u_C1RSfs(unreadable, 6, 5, dst, 6, {3, 1}, -16), nuqOk);
  EXPECT_EQ(dst[0] & dst[1] & dst[2], 65535);
  EXPECT_EQ(nuqiSubC_16u_C1RSfs(unreadable, 6, 5, dst, 6, {3, 1}, 17), nuqOk);
  EXPECT_EQ(dst[0] | dst[1] | dst[2], 0);
  EXPECT_EQ(nuqiAddC_16u_C3RSfs(unreadable, 6, five, dst, 6, {1, 1}, -16), nuqOk);
  EXPECT_EQ(dst[0] & dst[1] & dst[2], 65535);
  // Adding 0 without scaling changes nothing, and a write to this page would crash.
  EXPECT_EQ(nuqiAddC_16u_C1IRSfs(0, readOnly, 6, {3, 1}, 0), nuqOk);
  EXPECT_EQ(nuqiSubC_16u_C3IRSfs(none, readOnly, 6, {1, 1}, 0), nuqOk);
  dst[0] = 8;
  // With scaling, a constant of 0 still requires work: 8 / 2 = 4.
  EXPECT_EQ(nuqiAddC_16u_C1IRSfs(0, dst, 6, {3, 1}, 1), nuqOk);
  EXPECT_EQ(dst[0], 4);
  munmap(unreadable, 4096);
  munmap(readOnly, 4096);
}

TEST(AddC, Takes64BitSizes) {
  const int16_t src[6] = {1, 2, 3, 4, 5, 6}, value[3] = {10, 20, 30};
  int16_t dst[6] = {};
  const NuqSizeL size = {1, 2};
  // The negative step starts at the lower row, {4, 5, 6}, so 4 - 10 = -6 comes first.
  EXPECT_EQ(nuqiSubC_16s_C3RSfs_L(src + 3, -6, value, dst, 6, &size, 0), nuqOk);
  const int16_t expected[6] = {-6, -15, -24, -9, -18, -27};
  EXPECT_EQ(std::memcmp(dst, expected, sizeof dst), 0);
}

TEST(AddC, ChecksItsArgumentsInOrder) {
  uint8_t a[4] = {1, 2, 3, 4}, dst[4] = {9, 9, 9, 9};
  EXPECT_EQ(nuqiAddC_8u_C3RSfs(a, 4, nullptr, dst, 4, {0, 0}, 0), nuqErrNullPointer);
  EXPECT_EQ(nuqiAddC_8u_C3RSfs(a, 4, a, dst, 4, {1, 0}, 99), nuqErrSize);
  EXPECT_EQ(nuqiSubC_8u_C1IRSfs(1, nullptr, 4, {1, 1}, 0), nuqErrNullPointer);
  NuqSizeL size = {1, 0};
  EXPECT_EQ(nuqiAddC_8u_C1RSfs_L(a, 4, 1, dst, 4, nullptr, 0), nuqErrNullPointer);
  EXPECT_EQ(nuqiAddC_8u_C1RSfs_L(a, 4, 1, dst, 4, &size, 0), nuqErrSize);
  // The empty region that was an error with a step of 4 is a success with a step this large.
  EXPECT_EQ(nuqiAddC_8u_C1RSfs_L(a, 4, 1, dst, -0x7FFFFFFF, &size, 0), nuqOk);
  EXPECT_EQ(dst[0], 9);
}

}  // namespace
}  // namespace nuqi::test
