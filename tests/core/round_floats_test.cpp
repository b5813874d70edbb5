/*
 * Checks the conversion of float rows to small integers against a plain model in double
 * arithmetic. rounded computes one expected element; expectConversions runs through scale factors,
 * rounding modes and row lengths, first into a separate row and then in place. The last test makes
 * sure that the control register of the caller neither influences the results nor changes.
 */
#include "core/round_floats.h"

#include <cfenv>
#include <climits>
#include <cmath>

#include "tests/support/test_image.h"

namespace nuqi::test {
namespace {

// The value times 2^-scaleFactor, rounded in the given mode and saturated. A double holds it
// exactly.
template <typename T>
T rounded(float x, int mode, int64_t scaleFactor, T forNan) {
  if (std::isnan(x)) return forNan;
  // Negating as int64_t keeps INT_MIN from overflowing. Limiting to 300 changes no result, as
  // floats lie between 2^-149 and 2^128: beyond it, everything saturates or rounds to zero.
  const double exponent =
      static_cast<double>(std::max<int64_t>(-300, std::min<int64_t>(300, -scaleFactor)));
  // From 2^128 on, which no float can hold, the factor is the largest float instead. So 2^-149
  // with scale factor -149 gives about 2^-21 and rounds to 0, not to 1.
  const double value =
      x * (exponent >= 128 ? std::numeric_limits<float>::max() : std::exp2(exponent));
  const double integer = mode == 0   ? std::trunc(value)
                         : mode == 1 ? std::nearbyint(value)
                                     : std::round(value);
  // Saturates before the cast, which would be undefined for values out of range.
  if (integer <= std::numeric_limits<T>::lowest()) return std::numeric_limits<T>::lowest();
  if (integer >= std::numeric_limits<T>::max()) return std::numeric_limits<T>::max();
  return static_cast<T>(integer);
}

const std::vector<float> specials = {
    0.5f,   1.5f,    2.5f,   -2.5f,    0.49999997f, 1.9f,      -1.9f,     -0.4f,
    -0.0f,  254.5f,  255.5f, 32767.5f, 65534.5f,    4e9f,      -4e9f,     1e38f,
    -1e38f, NAN,     -NAN,   INFINITY, -INFINITY,   8388609.f, 0x1p-126f, 0x1p-149f,
    127.5f, -128.5f, 3.f,    1e-3f,    -32768.5f,   1000};

template <typename T>
void expectConversions(T forNan, T forNanHalfAway) {
  for (int scaleFactor : {0, 2, -3, 15, 127, 128, 150, -127, -128, -149, INT_MAX, INT_MIN}) {
    // Modes other than 0 and 1, even invalid ones, round halves away from zero.
    for (int mode : {0, 1, 2, 7, -1}) {
      for (int count : {1, 2, 3, 5, 7, 8, 9, 15, 16, 17, 30, 31, 32, 33, 65, 100}) {
        const Geometry geometry{count, 1, Placement::EndsAtGuard};
        TestImage<float> src(geometry, 1);
        src.fillWith(specials);
        TestImage<T> dst(geometry, 1), expected = dst;
        expected.forEach([&](int x, int y, int c) {
          const T nan = mode == 0 || mode == 1 ? forNan : forNanHalfAway;
          expected.set(x, y, c, rounded<T>(src.at(x, y, c), mode, scaleFactor, nan));
        });
        ASSERT_EQ(
            ownVecConvert_32f_Sfs(src.pixels(), dst.pixels(), count, mode, scaleFactor), nuqOk);
        ASSERT_SAME_IMAGE(dst, expected)
            << count << " elements, mode " << mode << ", scale factor " << scaleFactor;

        // In place: the results are narrower and end up at the start of the row.
        T* const narrow = reinterpret_cast<T*>(src.pixels());
        // Overwrites the source, so it has to follow the conversion into the separate row.
        ownVecConvert_32f_Sfs(src.pixels(), narrow, count, mode, scaleFactor);
        for (int x = 0; x < count; ++x) ASSERT_EQ(loadElement(narrow + x), expected.at(x, 0)) << x;
      }
    }
  }
}

TEST(RoundFloats, ScalesRoundsAndSaturates) {
  expectConversions<int16_t>(-32768, -32768);
  expectConversions<uint16_t>(0, 0);
  expectConversions<uint8_t>(0, 255);
  expectConversions<int8_t>(-128, 127);
}

TEST(RoundFloats, RestoresTheCallersFloatingPointState) {
  const uint32_t caller = ownGetMxcsr();
  const float src[9] = {NAN, 1e30f, -1e30f, 2.5f, INFINITY, 3.5f, 0.5f, 1, 2};
  int16_t dst[9];
  // The invalid exception is unmasked and would trap.
  const uint32_t state = (mxcsr::allMasks & ~mxcsr::invalidMask) | mxcsr::roundUp;
  for (int mode : {0, 1, 2}) {
    ownSetMxcsr(state);
    ownVecConvert_32f_Sfs(src, dst, 9, mode, 1);
    const uint32_t after = ownGetMxcsr();
    // The caller's state comes back before the checks, whose own code could trap otherwise.
    ownSetMxcsr(caller);
    EXPECT_EQ(after & ~mxcsr::precisionFlag, state);
    // 2.5 / 2 = 1.25 would become 2 if the caller's rounding up were in force. 3.5 / 2 = 1.75
    // gives 1 truncated and 2 in the other modes.
    EXPECT_EQ(dst[3], 1);
    EXPECT_EQ(dst[5], 2 - (mode == 0));
  }
  EXPECT_EQ(ownVecConvert_32f_Sfs<int16_t>(nullptr, dst, 0, 0, 0), nuqErrNullPointer);
  EXPECT_EQ(ownVecConvert_32f_Sfs(src, dst, 0, 0, 0), nuqErrSize);
}

}  // namespace
}  // namespace nuqi::test
