/*
 * Runs the pixel loop of convertPixels with small kernels and compares the results with the same
 * rule applied to one element at a time. expectConverted hands both to expectElements, which
 * passes in the images; the parameter type of the kernel tells in which lanes it computes. The
 * last test calls streamConvertedRow directly and compares raw bytes.
 */
#include "core/convert_loop.h"

#include "tests/support/test_image.h"

namespace nuqi::test {
namespace {

// Compares a kernel with a rule for single elements. Covers element types and lanes that the
// Convert functions don't combine.
template <typename T, typename... Sources, typename Kernel, typename Rule>
void expectConverted(Kernel kernel, Rule rule) {
  expectElements<T, Sources...>(
      {}, [=](int, auto... elements) { return rule(elements...); },
      [=](auto& dst, auto&... src) {
        convertPixels<Layout::C1>(Image<T>{dst.pixels(), dst.step()}, Region(dst.size()), kernel,
                                  Image<const Sources>{src.pixels(), src.step()}...);
        return nuqOk;
      });
}

TEST(ConvertLoop, RunsKernelsOnTheirOwnLaneType) {
  const auto halveFloats = [](Register<float> a) {
    return toRegister(_mm256_mul_ps(a.floats(), _mm256_set1_ps(0.5f)));
  };
  const auto halveDoubles = [](Register<double> a) {
    return toRegister(_mm256_mul_pd(a.doubles(), _mm256_set1_pd(0.5)));
  };
  const auto halve = [](auto a) { return a * 0.5; };
  expectConverted<uint8_t, uint8_t>(halveFloats, halve);
  expectConverted<int16_t, int16_t>(halveFloats, halve);
  expectConverted<int32_t, float>(halveFloats, halve);
  // Eight-bit elements would fit into float lanes, too. Here the kernel takes doubles, so the loop
  // must widen to the lanes of the kernel.
  expectConverted<uint8_t, uint8_t>(halveDoubles, halve);
  expectConverted<int32_t, int16_t>(halveDoubles, halve);
  expectConverted<float, int8_t>(halveDoubles, halve);
  expectConverted<double, float>(halveDoubles, halve);
  expectConverted<double, int32_t>(halveDoubles, halve);
}

TEST(ConvertLoop, TakesSeveralSources) {
  expectConverted<int32_t, uint8_t, int16_t>(
      [](Register<int32_t> a, Register<int32_t> b) { return a - b; },
      [](int a, int b) { return a - b; });
}

TEST(ConvertLoop, WritesRowsWithNonTemporalStores) {
  for (int count : {1, 7, 8, 16, 23, 70}) {
    // Covers every position within a 64-byte cache line, also those where a float isn't aligned to
    // 4 bytes.
    for (int offset = 0; offset < 65; ++offset) {
      const std::vector<uint8_t> src(count, 200);
      // The furthest row ends at byte 64 + 70 * 4 = 344 of 400, so comparing whole buffers also
      // finds writes behind the row.
      alignas(64) char memory[400] = {};
      char expected[400] = {};
      for (int i = 0; i < count; ++i) {
        storeElement(reinterpret_cast<float*>(expected + offset) + i, 200.0f);
      }
      const auto kernel = [](Register<float> a) { return a; };
      streamConvertedRow(reinterpret_cast<float*>(memory + offset), count, kernel, src.data());
      ownStoreFence();
      ASSERT_EQ(std::memcmp(memory, expected, sizeof memory), 0) << count << " at " << offset;
    }
  }
}

}  // namespace
}  // namespace nuqi::test
