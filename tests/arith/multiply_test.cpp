#include <nuqi/multiply.h>

#include <climits>

#include "tests/support/scale_factor.h"
#include "tests/support/test_image.h"

namespace nuqi::test {
namespace {

// All bytes, or the 16-bit values next to powers of two: their products lie on, above and below
// every tie and every end of a range.
template <typename T>
std::vector<T> factors() {
  std::vector<T> values;
  if (sizeof(T) == 1) {
    for (int i = 0; i < 256; ++i) values.push_back(T(i));
  } else {
    for (int bit = 0; bit <= 16; ++bit) {
      for (int near : {-1, 0, 1, 1 << bit >> 1}) {
        values.push_back(T((1 << bit) + near));
        values.push_back(T(-(1 << bit) - near));
      }
    }
  }
  return values;
}

// Every product of two factors, at every scale factor that makes a difference.
template <typename T, typename Multiply>
void expectProducts(Multiply multiply) {
  const std::vector<T> values = factors<T>();
  const int count = static_cast<int>(values.size()), step = count * static_cast<int>(sizeof(T));
  std::vector<T> rows, columns, products(count * count);
  for (T row : values) {
    rows.insert(rows.end(), count, row);
    columns.insert(columns.end(), values.begin(), values.end());
  }
  std::vector<int> scaleFactors = {INT_MIN, INT_MIN + 1, -100, 100, INT_MAX};
  for (int i = -18; i <= 34; ++i) scaleFactors.push_back(i);
  for (int scaleFactor : scaleFactors) {
    ASSERT_EQ(multiply(rows.data(), step, columns.data(), step, products.data(), step,
                       {count, count}, scaleFactor),
              nuqOk);
    for (int i = 0; i < count * count; ++i) {
      ASSERT_EQ(products[i], scaled<T>(int64_t{rows[i]} * columns[i], scaleFactor))
          << +rows[i] << " * " << +columns[i] << ", scale factor " << scaleFactor;
    }
  }
}

TEST(Mul, ScalesRoundsAndSaturates) {
  expectProducts<uint8_t>(nuqiMul_8u_C1RSfs);
  expectProducts<uint16_t>(nuqiMul_16u_C1RSfs);
  expectProducts<int16_t>(nuqiMul_16s_C1RSfs);
}

#define EXPECT_SCALED(T, type, layout, channels, processed)                                     \
  for (int scaleFactor : {-2, 0, 5, 33}) {                                                      \
    const auto rule = [=](int, int64_t a, int64_t b) { return scaled<T>(a * b, scaleFactor); }; \
    const Elements elements{channels, processed,                                                \
                            #type "_" #layout ", scale factor " + std::to_string(scaleFactor)}; \
    expectElements<T, T, T>(elements, rule, [=](auto& dst, auto& src1, auto& src2) {            \
      return nuqiMul_##type##_##layout##RSfs(src1.pixels(), src1.step(), src2.pixels(),         \
                                             src2.step(), dst.pixels(), dst.step(), dst.size(), \
                                             scaleFactor);                                      \
    });                                                                                         \
    expectElementsInPlace<T, T>(elements, rule, [=](auto& image, auto& src) {                   \
      return nuqiMul_##type##_##layout##IRSfs(src.pixels(), src.step(), image.pixels(),         \
                                              image.step(), image.size(), scaleFactor);         \
    });                                                                                         \
  }

TEST(Mul, MultipliesIntegersInAllLayouts){
    EXPECT_SCALED(uint8_t, 8u, C1, 1, 1) EXPECT_SCALED(uint8_t, 8u, C3, 3, 3)
        EXPECT_SCALED(uint8_t, 8u, C4, 4, 4) EXPECT_SCALED(uint8_t, 8u, AC4, 4, 3)
            EXPECT_SCALED(uint16_t, 16u, C1, 1, 1) EXPECT_SCALED(uint16_t, 16u, C3, 3, 3)
                EXPECT_SCALED(uint16_t, 16u, C4, 4, 4) EXPECT_SCALED(uint16_t, 16u, AC4, 4, 3)
                    EXPECT_SCALED(int16_t, 16s, C1, 1, 1) EXPECT_SCALED(int16_t, 16s, C3, 3, 3)
                        EXPECT_SCALED(int16_t, 16s, C4, 4, 4)
                            EXPECT_SCALED(int16_t, 16s, AC4, 4, 3)}
#define EXPECT_FLOATS(layout, channels, processed)                                              \
  {                                                                                             \
    const auto rule = [](int, float a, float b) { return a * b; };                              \
    const Elements elements{channels, processed, "32f_" #layout};                               \
    expectElements<float, float, float>(elements, rule, [](auto& dst, auto& src1, auto& src2) { \
      return nuqiMul_32f_##layout##R(src1.pixels(), src1.step(), src2.pixels(), src2.step(),    \
                                     dst.pixels(), dst.step(), dst.size());                     \
    });                                                                                         \
    expectElementsInPlace<float, float>(elements, rule, [](auto& image, auto& src) {            \
      return nuqiMul_32f_##layout##IR(src.pixels(), src.step(), image.pixels(), image.step(),   \
                                      image.size());                                            \
    });                                                                                         \
  }

TEST(Mul, MultipliesFloatsInAllLayouts) {
  EXPECT_FLOATS(C1, 1, 1)
  EXPECT_FLOATS(C3, 3, 3)
  EXPECT_FLOATS(C4, 4, 4)
  EXPECT_FLOATS(AC4, 4, 3)
}

// A signalling NaN as alpha, and what it is after a multiplication by 1.
constexpr uint32_t signalling = 0x7F800001, quiet = 0x7FC00001;

TEST(Mul, MultipliesTheAlphaOfFloatsInPlaceByOne) {
  const float src[4] = {1, 2, 3, 4};
  float image[4] = {5, 6, 7, 0}, other[4] = {5, 6, 7, 0};
  std::memcpy(&image[3], &signalling, 4);
  std::memcpy(&other[3], &signalling, 4);
  EXPECT_EQ(nuqiMul_32f_AC4IR(src, 16, image, 16, {1, 1}), nuqOk);
  EXPECT_EQ(nuqiMul_32f_AC4R(src, 16, src, 16, other, 16, {1, 1}), nuqOk);
  EXPECT_EQ(image[2], 21);
  EXPECT_EQ(std::memcmp(&image[3], &quiet, 4), 0);
  EXPECT_EQ(std::memcmp(&other[3], &signalling, 4), 0);
}

TEST(Mul, ChecksItsArgumentsInOrder) {
  uint16_t a[4] = {1, 2, 3, 4}, dst[4] = {9, 9, 9, 9};
  EXPECT_EQ(nuqiMul_16u_C1RSfs(a, 8, a, 8, nullptr, 8, {0, 1}, 0), nuqErrNullPointer);
  EXPECT_EQ(nuqiMul_16u_AC4IRSfs(nullptr, 8, dst, 8, {0, 1}, 0), nuqErrNullPointer);
  EXPECT_EQ(nuqiMul_16u_C3RSfs(a, 8, a, 8, nullptr, 8, {0, 1}, 0), nuqErrSize);
  EXPECT_EQ(nuqiMul_16u_C3RSfs(a, 8, a, 8, nullptr, 8, {1, 0}, 0), nuqErrNullPointer);
  EXPECT_EQ(nuqiMul_16u_C4RSfs(a, 8, a, 8, dst, 8, {1, -1}, 99), nuqErrSize);
  EXPECT_EQ(nuqiMul_16u_C1RSfs_L(a, 8, a, 8, dst, 8, nullptr, 0), nuqErrNullPointer);
  const NuqSizeL empty = {4, 0}, one = {4, 1};
  EXPECT_EQ(nuqiMul_16u_C1RSfs_L(a, 8, a, 8, dst, 8, &empty, 0), nuqErrSize);
  EXPECT_EQ(nuqiMul_16u_C1RSfs_L(a, int64_t{1} << 31, a, 8, dst, 8, &empty, 0), nuqOk);
  for (uint16_t element : dst) EXPECT_EQ(element, 9);
  EXPECT_EQ(nuqiMul_16u_C1RSfs_L(a, int64_t{1} << 31, a, 8, dst, 8, &one, 0), nuqOk);
  EXPECT_EQ(dst[3], 16);
}

}  // namespace
}  // namespace nuqi::test
