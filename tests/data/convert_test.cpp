#include <nuqi/convert.h>

#include <climits>
#include <cmath>

#include "core/convert_loop.h"
#include "core/float_environment.h"
#include "tests/support/test_image.h"

namespace nuqi::test {
namespace {

// The nearest value that the destination's type has.
template <typename T>
T saturated(double value) {
  if constexpr (std::is_integral_v<T>) {
    if (value <= std::numeric_limits<T>::min()) return std::numeric_limits<T>::min();
    if (value >= std::numeric_limits<T>::max()) return std::numeric_limits<T>::max();
  }
  return static_cast<T>(value);
}

// Steps below 1 are an error for some functions and walk upwards or stand still for the others.
enum Steps {
  Refused,
  Any
};

std::vector<Geometry> geometriesFor(Steps steps) {
  std::vector<Geometry> all = geometries();
  if (steps == Refused) {
    std::erase_if(all, [](const Geometry& g) { return g.placement == Placement::BottomUp; });
  }
  return all;
}

template <typename S, typename T, typename Call>
void expectSteps(Steps steps, const char* name, Call call) {
  const S src[4] = {};
  T dst[4] = {};
  const NuqStatus expected = steps == Refused ? nuqErrStep : nuqOk;
  EXPECT_EQ(call(src, 0, dst, 8, NuqSize{1, 1}), expected) << name;
  EXPECT_EQ(call(src, 8, dst, -8, NuqSize{1, 1}), expected) << name;
}

#define EXPECT_SATURATED(types, S, T, layout, suffix, channels, processed, steps)             \
  expectElements<T, S>(                                                                       \
      {channels, processed, #types "_" #layout, geometriesFor(steps)},                        \
      [](int, S a) { return saturated<T>(a); },                                               \
      [](auto& dst, auto& src) {                                                              \
        return nuqiConvert_##types##_##layout##suffix(src.pixels(), src.step(), dst.pixels(), \
                                                      dst.step(), dst.size());                \
      });                                                                                     \
  expectSteps<S, T>(steps, #types "_" #layout, nuqiConvert_##types##_##layout##suffix);
#define EXPECT_SATURATED_LAYOUTS(types, S, T, steps) \
  EXPECT_SATURATED(types, S, T, C1, R, 1, 1, steps)  \
  EXPECT_SATURATED(types, S, T, C3, R, 3, 3, steps)  \
  EXPECT_SATURATED(types, S, T, C4, R, 4, 4, steps)  \
  EXPECT_SATURATED(types, S, T, AC4, R, 4, 3, steps)

TEST(Convert, KeepsWhatFitsAndSaturatesTheRest){
    EXPECT_SATURATED_LAYOUTS(8u16s, uint8_t, int16_t, Refused) EXPECT_SATURATED_LAYOUTS(
        8u16u, uint8_t, uint16_t, Refused) EXPECT_SATURATED_LAYOUTS(8u32s, uint8_t, int32_t,
                                                                    Refused)
        EXPECT_SATURATED_LAYOUTS(8u32f, uint8_t, float, Refused) EXPECT_SATURATED_LAYOUTS(
            8s32s, int8_t, int32_t, Refused) EXPECT_SATURATED_LAYOUTS(8s32f, int8_t, float, Refused)
            EXPECT_SATURATED_LAYOUTS(16u8u, uint16_t, uint8_t, Refused) EXPECT_SATURATED_LAYOUTS(
                16u32s, uint16_t, int32_t, Any) EXPECT_SATURATED_LAYOUTS(16u32f, uint16_t, float,
                                                                         Refused)
                EXPECT_SATURATED_LAYOUTS(16s8u, int16_t, uint8_t, Refused) EXPECT_SATURATED_LAYOUTS(
                    16s32s, int16_t, int32_t, Any) EXPECT_SATURATED_LAYOUTS(16s32f, int16_t, float,
                                                                            Refused)
                    EXPECT_SATURATED_LAYOUTS(32s8u, int32_t, uint8_t, Refused)
                        EXPECT_SATURATED_LAYOUTS(32s8s, int32_t, int8_t, Refused) EXPECT_SATURATED(
                            8s8u, int8_t, uint8_t, C1, Rs, 1, 1,
                            Any) EXPECT_SATURATED(8s16u, int8_t, uint16_t, C1, Rs, 1, 1, Any)
                            EXPECT_SATURATED(8s16s, int8_t, int16_t, C1, R, 1, 1, Any)
                                EXPECT_SATURATED(8s32u, int8_t, uint32_t, C1, Rs, 1, 1, Any)
                                    EXPECT_SATURATED(8s64f, int8_t, double, C1, R, 1, 1, Refused)
                                        EXPECT_SATURATED(16u32u, uint16_t, uint32_t, C1, R, 1, 1,
                                                         Any)
                                            EXPECT_SATURATED(16s16u, int16_t, uint16_t, C1, Rs, 1,
                                                             1, Any)
                                                EXPECT_SATURATED(16s32u, int16_t, uint32_t, C1, Rs,
                                                                 1, 1, Any)
                                                    EXPECT_SATURATED(32s32u, int32_t, uint32_t, C1,
                                                                     Rs, 1, 1, Any)
                                                        EXPECT_SATURATED(32s32f, int32_t, float, C1,
                                                                         R, 1, 1, Any)}

TEST(Convert, RoundsLargeIntegersInTheCallersMode) {
  const std::vector<int32_t> src = {(1 << 24) + 1, (1 << 24) + 3, INT_MAX, INT_MIN};
  const std::vector<float> nearest = {0x1p24f, 0x1p24f + 4, 0x1p31f, -0x1p31f};
  const std::vector<float> truncated = {0x1p24f, 0x1p24f + 2, 0x1.fffffep30f, -0x1p31f};
  std::vector<float> dst(4);
  EXPECT_EQ(nuqiConvert_32s32f_C1R(src.data(), 16, dst.data(), 16, {4, 1}), nuqOk);
  EXPECT_EQ(dst, nearest);
  const FloatScope scope(towardZero);
  EXPECT_EQ(nuqiConvert_32s32f_C1R(src.data(), 16, dst.data(), 16, {4, 1}), nuqOk);
  EXPECT_EQ(dst, truncated);
}

TEST(Convert, WritesRowsPastTheCache) {
  for (int count : {1, 7, 8, 16, 23, 70}) {
    for (int offset = 0; offset < 33; ++offset) {
      const std::vector<uint8_t> src(count, 200);
      alignas(32) char memory[400] = {};
      char expected[400] = {};
      for (int i = 0; i < count; ++i)
        storeElement(reinterpret_cast<float*>(expected + offset) + i, 200.0f);
      const auto kernel = [](Register<float> a) { return a; };
      convertRow<RowKind::bypassesCache>(reinterpret_cast<float*>(memory + offset), count, kernel,
                                         src.data());
      ownStoreFence();
      ASSERT_EQ(std::memcmp(memory, expected, sizeof memory), 0) << count << " at " << offset;
    }
  }
}

TEST(Convert, ChecksItsArgumentsInOrder) {
  const uint16_t src[4] = {1, 2, 3, 4};
  uint8_t dst[4] = {9, 9, 9, 9};
  int32_t wide[4] = {};
  EXPECT_EQ(nuqiConvert_16u8u_C1R(src, 8, nullptr, 4, {0, 1}), nuqErrNullPointer);
  EXPECT_EQ(nuqiConvert_16u8u_C3R(nullptr, 8, dst, 4, {0, 1}), nuqErrSize);
  EXPECT_EQ(nuqiConvert_16u8u_C4R(nullptr, 8, dst, 4, {1, 0}), nuqErrNullPointer);
  EXPECT_EQ(nuqiConvert_16u8u_AC4R(nullptr, 8, dst, 4, {0, 1}), nuqErrNullPointer);
  EXPECT_EQ(nuqiConvert_16u32s_C3R(nullptr, 8, wide, 4, {0, 1}), nuqErrNullPointer);
  EXPECT_EQ(nuqiConvert_16u8u_C1R(src, 0, dst, 4, {1, -1}), nuqErrSize);
  EXPECT_EQ(nuqiConvert_16u8u_C1R(src, 8, dst, 0, {1, 1}), nuqErrStep);
  for (uint8_t element : dst) EXPECT_EQ(element, 9);
}

}  // namespace
}  // namespace nuqi::test
