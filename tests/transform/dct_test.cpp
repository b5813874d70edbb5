/*
 * Checks the cosine transforms of images of any size, in both directions and for all channel
 * layouts. Direction bundles the functions of one direction, and Transform takes them through the
 * required order: query the sizes, initialise a spec, then run with a work buffer. expectTransform
 * compares the results with a double-precision sum by definition, in place and out of place.
 * Further tests pin exact bits and reported sizes, replay the memory layout of the plans, and fix
 * the order in which wrong arguments are reported.
 */
#include <nuqi/dct.h>
#include <nuqi/dct8x8.h>

#include <cmath>
#include <memory>

#include "tests/support/checksum.h"
#include "tests/support/exact_buffer.h"
#include "tests/support/many_sizes.h"
#include "tests/support/spec_content.h"
#include "tests/support/test_image.h"
#include "transform/cosine_plan.h"

namespace nuqi::test {
namespace {

// The types are those of the forward functions. The inverse ones fit only because their signatures
// are identical, which lets each test run in both directions.
struct Direction {
  decltype(&nuqiDCTFwdGetSize_32f) getSizes;
  decltype(&nuqiDCTFwdInit_32f) init;
  decltype(&nuqiDCTFwd_32f_C1R) c1, c3, c4, ac4;
};
// The last four members share one type, so the compiler would not notice if two of these functions
// changed places.
constexpr Direction forward = {nuqiDCTFwdGetSize_32f, nuqiDCTFwdInit_32f, nuqiDCTFwd_32f_C1R,
                               nuqiDCTFwd_32f_C3R,    nuqiDCTFwd_32f_C4R, nuqiDCTFwd_32f_AC4R};
constexpr Direction inverse = {nuqiDCTInvGetSize_32f, nuqiDCTInvInit_32f, nuqiDCTInv_32f_C1R,
                               nuqiDCTInv_32f_C3R,    nuqiDCTInv_32f_C4R, nuqiDCTInv_32f_AC4R};

// A spec and a work buffer of exactly the reported sizes, at odd addresses. The scratch memory is
// freed after the initialisation.
class Transform {
 public:
  Transform(const Direction& direction, NuqSize size) {
    int bytes[3] = {};
    EXPECT_EQ(direction.getSizes(size, &bytes[0], &bytes[1], &bytes[2]), nuqOk);
    // The spec must be allocated before init, since spec() reads this pointer.
    spec_ = std::make_unique<ExactBuffer>(bytes[0]);
    ExactBuffer scratch(bytes[1]);
    // If no scratch memory is reported, init gets a null pointer and must accept it.
    EXPECT_EQ(direction.init(spec(), size, bytes[1] > 0 ? scratch.data() + 1 : nullptr), nuqOk);
    work_ = std::make_unique<ExactBuffer>(bytes[2]);
  }

  // The offset of 1 has to be the same for init and for each run, as a spec may only be used where
  // it was initialised.
  void* spec() const { return spec_->data() + 1; }
  uint8_t* work() const { return work_->data() + 1; }

  void run(decltype(&nuqiDCTFwd_32f_C1R) call, const TestImage<float>& src,
           TestImage<float>& dst) const {
    EXPECT_EQ(call(src.pixels(), src.step(), dst.pixels(), dst.step(), spec(), work()), nuqOk);
  }

 private:
  std::unique_ptr<ExactBuffer> spec_, work_;
};

// Row k holds the cosine wave that belongs to coefficient k.
std::vector<double> waves(int length) {
  std::vector<double> all(length * length);
  for (int k = 0; k < length; ++k) {
    for (int i = 0; i < length; ++i) {
      // The scale makes the rows orthonormal. The wave repeats when (2 * i + 1) * k grows by 4 *
      // length, so the remainder keeps the angle below two pi and the cosine accurate. For length
      // 4 and i = k = 3, 21 % 16 = 5 gives the same cosine.
      all[k * length + i] = std::sqrt((k == 0 ? 1.0 : 2.0) / length) *
                            std::cos(M_PI * ((2 * i + 1) * k % (4 * length)) / (2 * length));
    }
  }
  return all;
}

// The transform of one channel by definition, in double precision.
std::vector<double> transformed(bool isForward, const TestImage<float>& src, int channel) {
  const int width = src.width(), height = src.height();
  const std::vector<double> across = waves(width), down = waves(height);
  std::vector<double> rows(width * height), result(width * height);
  for (int y = 0; y < height; ++y) {
    for (int u = 0; u < width; ++u) {
      for (int x = 0; x < width; ++x) {
        // The inverse of an orthonormal matrix is its transpose, so only the indices are
        // exchanged. The same holds for the columns below.
        rows[y * width + u] +=
            src.at(x, y, channel) * across[isForward ? u * width + x : x * width + u];
      }
    }
  }
  for (int v = 0; v < height; ++v) {
    for (int y = 0; y < height; ++y) {
      const double factor = down[isForward ? v * height + y : y * height + v];
      for (int u = 0; u < width; ++u) result[v * width + u] += factor * rows[y * width + u];
    }
  }
  return result;
}

// Of the given channels, only the first processed ones are transformed. The others must be neither
// read nor written.
void expectTransform(NuqSize size, int channels, int processed, bool isForward,
                     decltype(&nuqiDCTFwd_32f_C1R) call, Placement placement) {
  SCOPED_TRACE(
      testing::Message() << size.width << " x " << size.height << ", " << processed << " of "
                         << channels << " channels, " << (isForward ? "forward" : "inverse"));
  const Transform transform(isForward ? forward : inverse, size);
  const Geometry geometry{size.width, size.height, placement};
  TestImage<float> src(geometry, channels);
  src.forEach([&](int x, int y, int c) {
    // Large values in one channel must not make the others less accurate, and alpha must not be
    // used.
    if (c == 1) src.set(x, y, c, 1e6f * src.at(x, y, c));
    if (c >= processed) src.set(x, y, c, NAN);
  });
  // expected keeps the original content of dst. Only processed channels are copied into it later,
  // so a write to alpha shows up in the final comparison.
  TestImage<float> dst(geometry, channels), expected = dst, image = src;
  transform.run(call, src, dst);
  transform.run(call, image, image);
  for (int c = 0; c < processed; ++c) {
    const std::vector<double> exact = transformed(isForward, src, c);
    // The transform preserves the sum of squares, so norm is also the energy of the source
    // channel.
    double norm = 0, worst = 0;
    for (double value : exact) norm += value * value;
    dst.forEach([&](int x, int y, int channel) {
      if (channel != c) return;
      worst = std::max(worst, std::abs(dst.at(x, y, c) - exact[y * size.width + x]));
      // This comparison also finds NaN that leaked from alpha: std::max above would keep the old
      // worst, but NaN is not equal to itself.
      EXPECT_EQ(image.at(x, y, c), dst.at(x, y, c)) << "in place";
      expected.set(x, y, c, dst.at(x, y, c));
    });
    // The bound is relative to the channel's own energy, so the large values in channel 1 don't
    // loosen it for the others. 2^-24 is the relative rounding error of a float. The 1 keeps the
    // bound above zero for a single pixel, whose logarithm is 0.
    EXPECT_LE(worst, 3 * 0x1p-24 * std::sqrt(norm * (1 + std::log2(exact.size())))) << c;
  }
  ASSERT_SAME_IMAGE(dst, expected);
}

void expectLayouts(NuqSize size, Placement placement = Placement::EndsAtGuard) {
  for (bool isForward : {true, false}) {
    const Direction& direction = isForward ? forward : inverse;
    expectTransform(size, 1, 1, isForward, direction.c1, placement);
    expectTransform(size, 3, 3, isForward, direction.c3, placement);
    expectTransform(size, 4, 4, isForward, direction.c4, placement);
    expectTransform(size, 4, 3, isForward, direction.ac4, placement);
  }
}

TEST(Dct, TransformsImagesOfAnySize) {
  for (int length = 1; length <= 70; ++length) {
    // Each length from 1 to 70 occurs once as width and once as height. As 71 is odd, none of
    // these images is square.
    expectLayouts({length, 71 - length}, Placement::OddAddress);
  }
  // Square images share a plan. The other lengths have many factors, large prime factors, or are
  // powers of two.
  const NuqSize sizes[] = {
      {1, 1},   {2, 2},    {8, 8},    {16, 16}, {31, 31}, {67, 67}, {128, 4}, {4, 128}, {256, 7},
      {7, 256}, {106, 12}, {12, 106}, {211, 2}, {2, 211}, {302, 1}, {1, 302}, {500, 3}, {3, 500}};
  for (NuqSize size : sizes) expectLayouts(size);
}

TEST(Dct, BlocksOf8x8UseTheirDedicatedTransforms) {
  const Transform transform(forward, {8, 8});
  // The block function takes no step, so the rows must follow each other without gaps.
  const TestImage<float> src({8, 8, Placement::Contiguous}, 1);
  TestImage<float> dst({8, 8}, 1);
  float expected[64];
  nuqiDCT8x8Fwd_32f_C1(src.pixels(), expected);
  transform.run(nuqiDCTFwd_32f_C1R, src, dst);
  // Equality to the last bit, not closeness, shows that the same code was used.
  dst.forEach([&](int x, int y, int) { EXPECT_EQ(dst.at(x, y), expected[8 * y + x]); });
}

// Except for inverse transforms of mixed lengths, whose last bits may change.
TEST(Dct, ResultsAreFixedToTheLastBit) {
  Checksum checksum;
  const auto addResults = [&](const Direction& direction, NuqSize size) {
    TestImage<float> src({size.width, size.height}, 3), dst = src;
    fillReproducibly(src);
    // The temporary Transform lives until the end of this statement, so its spec and buffer are
    // valid during the call.
    Transform(direction, size).run(direction.c3, src, dst);
    checksum.add(dst);
  };
  for (NuqSize size : {NuqSize{5, 8}, {30, 53}, {125, 106}, {16, 256}}) addResults(forward, size);
  // These lengths are all powers of two, hence not affected by the exception above.
  for (NuqSize size : {NuqSize{4, 32}, {16, 256}}) addResults(inverse, size);
  EXPECT_EQ(checksum.value(), 962761667);
}

TEST(Dct, CopiesSinglePixels) {
  const Transform transform(forward, {1, 1});
  // Arithmetic could flush the first value to zero, lose the sign of the second or overflow with
  // the third. The scale of a single pixel is 1, so the bits can stay as they are.
  const float src[4] = {std::numeric_limits<float>::denorm_min(), -0.0f, 3e38f, INFINITY};
  float dst[4] = {};
  EXPECT_EQ(nuqiDCTFwd_32f_C4R(src, 16, dst, 16, transform.spec(), transform.work()), nuqOk);
  // Compares bytes, because -0.0f == 0.0f would hide a lost sign.
  EXPECT_EQ(std::memcmp(dst, src, sizeof dst), 0);
}

TEST(Dct, ReportsSizes) {
  const struct {
    NuqSize size;
    int spec, scratch, work;
  } cases[] = {{{8, 8}, 128, 0, 1088},
               {{1, 1}, 320, 0, 128},
               {{35, 35}, 896, 0, 1408},
               {{36, 36}, 1472, 0, 1792},
               {{256, 16}, 4416, 0, 6336}};
  for (const auto& expected : cases) {
    int bytes[3] = {};
    EXPECT_EQ(nuqiDCTInvGetSize_32f(expected.size, &bytes[0], &bytes[1], &bytes[2]), nuqOk);
    EXPECT_EQ(bytes[0], expected.spec);
    EXPECT_EQ(bytes[1], expected.scratch);
    EXPECT_EQ(bytes[2], expected.work);
  }
  // Sizes beyond the longest transforms, and those that don't fit into an int.
  for (NuqSize size : {NuqSize{0, 1}, {1, -1}, {1 << 28, 1}, {1, 0x2000001}, {1, 1 << 26}}) {
    int bytes[3] = {-5, -5, -5};
    EXPECT_EQ(nuqiDCTFwdGetSize_32f(size, &bytes[0], &bytes[1], &bytes[2]), nuqErrSize);
    // A refused size must leave the outputs untouched.
    EXPECT_EQ(bytes[0] + bytes[1] + bytes[2], -15);
  }
  int size;
  // The size is invalid too, so null pointers are reported first.
  EXPECT_EQ(nuqiDCTFwdGetSize_32f({0, 0}, &size, &size, nullptr), nuqErrNullPointer);
}

TEST(Dct, PlansFitIntoTheirReportedSizes) {
  // Repeats the layout of a spec without memory: BufferAreas only counts here, and the totals are
  // compared with the reported sizes.
  const auto expectFit = [](NuqSize size) {
    int bytes[3];
    if (nuqiDCTFwdGetSize_32f(size, &bytes[0], &bytes[1], &bytes[2]) != nuqOk) return;
    // These blocks use dedicated transforms and have no such plans.
    if (size.width == 8 && size.height == 8) return;
    BufferAreas areas;
    areas.take<void*>(3);  // the spec's own record
    int64_t scratch = 0, work = 0;
    for (int length : {size.width, size.height}) {
      areas.take<CosinePlan>(1);
      const CosinePlan plan(areas, length, nullptr, 0);
      scratch = std::max(scratch, plan.fourier.scratch());
      work = std::max(work, plan.workOf(1));
      // Square images have a single plan for both axes.
      if (size.width == size.height) break;
    }
    // Of the reported bytes, 63 are reserved for moving up to the next multiple of 64 from any
    // address.
    ASSERT_LE(areas.bytes().value(), bytes[0] - 63) << size.width << " x " << size.height;
    // A reported 0 has no such reserve, so the limit must not become negative.
    ASSERT_LE(scratch, std::max(bytes[1] - 63, 0)) << size.width << " x " << size.height;
    ASSERT_LE(work, bytes[2] - 63) << size.width << " x " << size.height;
  };
  for (int length = 1; length < 20000; ++length) expectFit({length, 1});
  for (const NuqSize& size : manySizes(200000)) expectFit(size);
}

TEST(Dct, ChecksArgumentsInOrder) {
  const Transform transform(forward, {4, 4}), backwards(inverse, {4, 4});
  float image[16];
  void *const spec = transform.spec(), *const other = backwards.spec();
  uint8_t* const work = transform.work();
  // Most of these calls have several wrong arguments, and the status shows which check comes
  // first. With one channel, the order is: null spec, wrong direction, null image, step, null work
  // buffer.
  EXPECT_EQ(nuqiDCTFwd_32f_C1R(nullptr, 0, image, 0, nullptr, nullptr), nuqErrNullPointer);
  EXPECT_EQ(nuqiDCTFwd_32f_C1R(nullptr, 0, image, 0, other, nullptr), nuqErrSpecMismatch);
  EXPECT_EQ(nuqiDCTInv_32f_C3R(nullptr, 0, image, 0, spec, nullptr), nuqErrSpecMismatch);
  // With four channels, a missing work buffer is reported before the wrong direction. The call
  // with work below proves that the spec is indeed refused.
  EXPECT_EQ(nuqiDCTInv_32f_C4R(image, 0, image, 0, spec, nullptr), nuqErrNullPointer);
  EXPECT_EQ(nuqiDCTInv_32f_AC4R(image, 0, image, 0, spec, nullptr), nuqErrNullPointer);
  EXPECT_EQ(nuqiDCTInv_32f_AC4R(image, 0, image, 0, spec, work), nuqErrSpecMismatch);
  EXPECT_EQ(nuqiDCTFwd_32f_C1R(nullptr, 0, image, 0, spec, work), nuqErrNullPointer);
  EXPECT_EQ(nuqiDCTFwd_32f_C1R(image, 16, image, 0, spec, nullptr), nuqErrStep);
  EXPECT_EQ(nuqiDCTFwd_32f_C1R(image, 16, image, 16, spec, nullptr), nuqErrNullPointer);
}

TEST(Dct, FailedInitialisationLeavesNoValidSpec) {
  int bytes[3];
  ASSERT_EQ(nuqiDCTFwdGetSize_32f({5, 4096}, &bytes[0], &bytes[1], &bytes[2]), nuqOk);
  ExactBuffer memory(bytes[0]), work(bytes[2]);
  void* const spec = memory.data();
  // This size needs scratch memory, so init fails.
  ASSERT_EQ(nuqiDCTFwdInit_32f(spec, {5, 4096}, nullptr), nuqErrNullPointer);
  float image[5];
  // Five floats are enough for an image of 4096 rows only because the spec must be refused before
  // any pixel is touched.
  EXPECT_EQ(nuqiDCTFwd_32f_C1R(image, 20, image, 20, spec, work.data()), nuqErrSpecMismatch);
  EXPECT_EQ(nuqiDCTFwdInit_32f(nullptr, {0, 1}, nullptr), nuqErrNullPointer);
  // The scratch pointer is null as well, so the size is checked before it.
  EXPECT_EQ(nuqiDCTFwdInit_32f(spec, {0, 1}, nullptr), nuqErrSize);
}

TEST(Dct, SpecsContainNoStackData) {
  for (NuqSize size : {NuqSize{8, 8}, {20, 53}, {64, 200}}) {
    int bytes[3];
    ASSERT_EQ(nuqiDCTFwdGetSize_32f(size, &bytes[0], &bytes[1], &bytes[2]), nuqOk);
    // Declared outside the lambda, so that it outlives each initialisation that the helper starts.
    ExactBuffer scratch(bytes[1]);
    EXPECT_TRUE(containsNoStackData(
        bytes[0], [&](void* spec) { return nuqiDCTFwdInit_32f(spec, size, scratch.data()); }))
        << size.width << " x " << size.height;
  }
}

}  // namespace
}  // namespace nuqi::test
