/*
 * Compares images with each other or with constants and checks the resulting masks, in which a
 * pixel is 255 if all its processed channels pass and 0 otherwise. The macros build a predicate
 * and a library call for each combination; expectMask fills the images, works out the mask with
 * the predicate and holds the call's result against it. With constants, the second image has them
 * in every pixel, so one reference serves both kinds of call. Further tests cover the end of the
 * memory and the order of argument checks.
 */
#include <nuqi/compare.h>

#include <cmath>

#include "tests/support/test_image.h"

namespace nuqi::test {
namespace {

constexpr float infinity = std::numeric_limits<float>::infinity();
constexpr float nan = std::numeric_limits<float>::quiet_NaN();

// Only a few different values, so that many elements are equal. Since there are eleven in all, they
// meet different channels and constants from pixel to pixel.
template <typename T>
const std::vector<T> values = {0, 1, 5, 5, T(-1), 5, std::numeric_limits<T>::max(), 5, 5, 1, 5};
// Floats get a second zero that compares equal to the first, a NaN, which equals nothing, and both
// infinities.
template <>
const std::vector<float> values<float> = {0, -0.0f, 5, 5, nan, 5, infinity, 5, 5, -infinity, 5};

template <typename T>
bool passes(NuqCompareOp op, T a, T b, bool isConstant) {
  // With a constant, a NaN on either side passes for "greater" and "greater or equal", as if these
  // were the negations of "less or equal" and "less". Between two images it fails every operation:
  // NaN >= 5 is false there, but true with a constant 5.
  const bool isUnordered = isConstant && (a != a || b != b);
  switch (op) {
    case nuqCompareLess:
      return a < b;
    case nuqCompareLessEqual:
      return a <= b;
    case nuqCompareEqual:
      return a == b;
    case nuqCompareGreaterEqual:
      return a >= b || isUnordered;
    default:
      return a > b || isUnordered;
  }
}

// Calls run(dst, src1, src2) on images in every geometry. If there are constants, the second image
// has them in all pixels.
template <typename T>
void expectMask(const std::string& name, int channels, int processed, const T* constants,
                Callable<bool(T, T)> test,
                Callable<NuqStatus(TestImage<uint8_t>&, TestImage<T>&, TestImage<T>&)> run) {
  for (const Geometry& geometry : geometriesFor(
           channels, processed, topDownGeometries(geometries({1, 7, 8, 23, 32, 33, 100})))) {
    TestImage<T> src1(geometry, channels), src2(geometry, channels);
    src1.fillWith(values<T>);
    // Mixes 5 with the special values, so that equal, smaller, larger and, for floats, unordered
    // pairs can occur.
    src2.fillWith({values<T>[3], values<T>[4], values<T>[2], values<T>[6], values<T>[0]});
    if (constants != nullptr) {
      // Overwrites the processed channels alone, so constants needs no element for an alpha that
      // is ignored.
      src2.forEach([&](int x, int y, int c) { src2.set(x, y, c, constants[c]); }, processed);
    }
    // The mask has one channel, however many the sources have, and expected starts as a copy of
    // it.
    TestImage<uint8_t> dst(geometry, 1), expected = dst;
    expected.forEach([&](int x, int y, int) {
      bool passesAll = true;
      // One failing channel is enough for 0: if a pixel of 5, 5, 1 is tested for equality with
      // constants of 5, its third channel fails. With AC4, the fourth isn't looked at.
      for (int c = 0; c < processed; ++c) passesAll &= test(src1.at(x, y, c), src2.at(x, y, c));
      expected.set(x, y, 0, passesAll ? 255 : 0);
    });
    ASSERT_EQ(run(dst, src1, src2), nuqOk) << name;
    ASSERT_SAME_IMAGE(dst, expected) << name << ", " << geometry;
  }
}

// Runs each operation on two images first, then with constants. The first constant varies while
// the others stay at 5, the most frequent value, so that the later channels pass often enough for
// the first one to decide. The parameter value is what the function with a constant takes: a
// single element for one channel, the array for more. The loop relies on the operations being
// consecutive numbers.
#define EXPECT_COMPARED(type, T, layout, value)                                                  \
  for (NuqCompareOp op = nuqCompareLess; op <= nuqCompareGreater; ++op) {                        \
    const std::string name = #type " " #layout ", operation " + std::to_string(op);              \
    expectMask<T>(                                                                               \
        name, layout.channels, layout.processed, nullptr,                                        \
        [&](T a, T b) { return passes(op, a, b, false); },                                       \
        [&](auto& dst, auto& src1, auto& src2) {                                                 \
          return nuqiCompare_##type##_##layout##R(                                               \
              src1.pixels(), src1.step(), src2.pixels(), src2.step(), dst.pixels(), dst.step(),  \
              dst.size(), op);                                                                   \
        });                                                                                      \
    for (T first : values<T>) {                                                                  \
      const T constants[] = {first, 5, 5, 5};                                                    \
      expectMask<T>(                                                                             \
          name + " with " + std::to_string(first), layout.channels, layout.processed, constants, \
          [&](T a, T b) { return passes(op, a, b, true); },                                      \
          [&](auto& dst, auto& src, auto&) {                                                     \
            return nuqiCompareC_##type##_##layout##R(                                            \
                src.pixels(), src.step(), value, dst.pixels(), dst.step(), dst.size(), op);      \
          });                                                                                    \
    }                                                                                            \
  }
#define EXPECT_COMPARED_TYPE(type, T)        \
  EXPECT_COMPARED(type, T, C1, constants[0]) \
  EXPECT_COMPARED(type, T, C3, constants)    \
  EXPECT_COMPARED(type, T, C4, constants)    \
  EXPECT_COMPARED(type, T, AC4, constants)

TEST(Compare, MarksPixelsWhoseChannelsAllPass) {
  EXPECT_COMPARED_TYPE(8u, uint8_t);
  EXPECT_COMPARED_TYPE(16u, uint16_t);
  EXPECT_COMPARED_TYPE(16s, int16_t);
  EXPECT_COMPARED_TYPE(32f, float);
}

// A difference of NaN is never near, not even with an infinite epsilon: infinity - infinity fails,
// while infinity - 5 passes. With epsilon 4, the values 1 and 5 are just near enough. -0 acts like
// 0, and a NaN epsilon marks nothing.
#define EXPECT_TOLERATED(layout, value)                                                           \
  for (float epsilon : {0.0f, -0.0f, 4.0f, infinity, nan}) {                                      \
    const auto isNear = [&](float a, float b) { return std::abs(a - b) <= epsilon; };             \
    const float constants[] = {1, 5, 5, 5};                                                       \
    expectMask<float>(#layout, layout.channels, layout.processed, nullptr, isNear,                \
                      [&](auto& dst, auto& src1, auto& src2) {                                    \
                        return nuqiCompareEqualEps_32f_##layout##R(                               \
                            src1.pixels(), src1.step(), src2.pixels(), src2.step(), dst.pixels(), \
                            dst.step(), dst.size(), epsilon);                                     \
                      });                                                                         \
    expectMask<float>(                                                                            \
        #layout, layout.channels, layout.processed, constants, isNear,                            \
        [&](auto& dst, auto& src, auto&) {                                                        \
          return nuqiCompareEqualEpsC_32f_##layout##R(                                            \
              src.pixels(), src.step(), value, dst.pixels(), dst.step(), dst.size(), epsilon);    \
        });                                                                                       \
  }

TEST(Compare, AcceptsDifferencesUpToEpsilon) {
  EXPECT_TOLERATED(C1, constants[0]);
  EXPECT_TOLERATED(C3, constants);
  EXPECT_TOLERATED(C4, constants);
  EXPECT_TOLERATED(AC4, constants);
}

TEST(Compare, DoesNotReadTheLastAlpha) {
  for (int width : {1, 8, 9, 33}) {
    // The memory ends one element early: for 8 pixels it holds 31 elements, and the last alpha
    // would lie in the guard, where reading it faults. Each image is compared with itself, so
    // every pixel must become 255.
    const Geometry untilAlpha = {4 * width - 1, 1, Placement::EndsAtGuard};
    const TestImage<uint8_t> bytes(untilAlpha, 1);
    const TestImage<uint16_t> words(untilAlpha, 1);
    const TestImage<float> floats(untilAlpha, 1);
    const auto expectEqual = [=](auto compare, const auto& src) {
      std::vector<uint8_t> dst(width);
      compare(src.pixels(), src.step(), src.pixels(), src.step(), dst.data(), width, {width, 1},
              nuqCompareEqual);
      EXPECT_EQ(dst, std::vector<uint8_t>(width, 255)) << width;
    };
    expectEqual(nuqiCompare_8u_AC4R, bytes);
    expectEqual(nuqiCompare_16u_AC4R, words);
    expectEqual(nuqiCompare_32f_AC4R, floats);
  }
}

TEST(Compare, ChecksItsArgumentsInOrderAndIgnoresUnknownOperations) {
  const uint8_t src[3] = {};
  const uint8_t* const none = nullptr;
  const float floats[1] = {};
  uint8_t dst = 7;
  const auto compare = [&](const uint8_t* values, int step, int width, NuqCompareOp op) {
    return nuqiCompareC_8u_C3R(src, step, values, &dst, 1, {width, 1}, op);
  };
  // Each of these three calls corrects what the one before was rejected for: pointers are checked
  // first, then steps, then sizes.
  EXPECT_EQ(compare(nullptr, 0, 0, 0), nuqErrNullPointer);
  EXPECT_EQ(compare(src, 0, 0, 0), nuqErrStep);
  EXPECT_EQ(compare(src, 3, 0, 0), nuqErrSize);
  EXPECT_EQ(nuqiCompare_8u_C1R(none, 1, src, 1, &dst, 1, {1, 1}, 0), nuqErrNullPointer);
  EXPECT_EQ(nuqiCompare_8u_C1R(src, 1, none, 1, &dst, 1, {1, 1}, 0), nuqErrNullPointer);
  // Operations 5 and -1 are accepted but write nothing, as dst still has to be 7 at the end.
  EXPECT_EQ(compare(src, 3, 1, 5), nuqOk);
  EXPECT_EQ(compare(src, 3, 1, -1), nuqOk);
  // A negative epsilon is reported after a wrong size, though -0 is accepted above.
  EXPECT_EQ(nuqiCompareEqualEpsC_32f_C1R(floats, 4, 0, &dst, 1, {0, 1}, -1), nuqErrSize);
  EXPECT_EQ(nuqiCompareEqualEpsC_32f_C1R(floats, 4, 0, &dst, 1, {1, 1}, -1), nuqErrEpsilon);
  EXPECT_EQ(dst, 7);
}

}  // namespace
}  // namespace nuqi::test
