/*
 * Checks the HOG functions against a slow model in double precision. For each window the model
 * walks over the blocks, and for each block it turns pixel gradients into weighted votes for four
 * cell histograms, which it then normalizes. The library's side needs a fixed order of calls: get
 * the spec's size, initialize the spec, ask it for the descriptor and buffer sizes, then describe.
 * Other tests cover exact reproducibility, special pixel values, reported sizes and the order of
 * the argument checks.
 */
#include <nuqi/hog.h>

#include <cmath>
#include <numbers>

#include "tests/support/checksum.h"
#include "tests/support/exact_buffer.h"
#include "tests/support/neighbourhood.h"

namespace nuqi::test {
namespace {

// Windows of 64 x 128 with blocks of 16 at a stride of 8 hold 7 x 15 blocks. Each has 4 cells of 9
// bins, which makes the 3780 values that ReportsItsSizes expects.
constexpr NuqHogConfig usual = {0, 8, 16, 8, 9, 8, 0.2f, {64, 128}};

// Owns an initialized spec in a buffer of just the size the library asks for. `sizeOf` is static
// because it runs before `buffer_` exists. The checks use EXPECT, since ASSERT can't be used in
// constructors or functions that return a value.
class Spec {
 public:
  explicit Spec(const NuqHogConfig& config) : buffer_(sizeOf(config)) {
    EXPECT_EQ(nuqiHOGInit(&config, data()), nuqOk);
  }
  void* data() { return buffer_.data(); }
  int descriptorLength() {
    int bytes = 0;
    EXPECT_EQ(nuqiHOGGetDescriptorSize(data(), &bytes), nuqOk);
    return bytes / 4;
  }
  int bufferSize(NuqSize region) {
    int bytes = 0;
    EXPECT_EQ(nuqiHOGGetBufferSize(data(), region, &bytes), nuqOk);
    return bytes;
  }

 private:
  static int sizeOf(const NuqHogConfig& config) {
    int size = 0;
    EXPECT_EQ(nuqiHOGGetSize(&config, &size), nuqOk);
    return size;
  }
  ExactBuffer buffer_;
};

// The gradient of a pixel, from the channel in which it is longest.
template <typename At>
std::pair<float, float> gradientAt(const At& at, int x, int y, int channels) {
  // Starting below zero lets the first channel win even if its gradient is zero. On a tie the
  // earlier channel stays. The differences reach one pixel beyond the block on each side, so
  // windows at the edge depend on the border.
  float dx = 0, dy = 0, largest = -1;
  for (int c = 0; c < channels; ++c) {
    const float right = static_cast<float>(at(x + 1, y, c)) - static_cast<float>(at(x - 1, y, c));
    const float down = static_cast<float>(at(x, y + 1, c)) - static_cast<float>(at(x, y - 1, c));
    const float size = std::fma(right, right, down * down);
    if (size > largest) dx = right, dy = down, largest = size;
  }
  return {dx, dy};
}

// The weight of a pixel for a cell of its block. `right` and `down` are 0 or 1.
double weightOf(const NuqHogConfig& config, int x, int y, int right, int down) {
  // Mirroring turns each of the four cells into the top left one; the Gaussian is symmetric and
  // doesn't change. With cells of 8 and blocks of 16, `share` is 0.5625 at place 0, 0.9375 at 3
  // and 4, and 0.0625 at 11. From place 12, which is `end`, it would be negative, so the weight is
  // 0 there.
  const int size = config.blockSize;
  if (right) x = size - 1 - x;
  if (down) y = size - 1 - y;
  const int end = size - config.cellSize / 2;
  if (x >= end || y >= end) return 0;
  const auto share = [&](int place) { return 1 - std::abs((place + 0.5) / config.cellSize - 0.5); };
  const double fromX = x - size / 2 + 0.5, fromY = y - size / 2 + 0.5;
  return share(x) * share(y) *
         std::exp(-(fromX * fromX + fromY * fromY) / (2 * config.sigma * config.sigma));
}

template <typename At>
std::vector<double> describeBlock(const At& at, const NuqHogConfig& config, int left, int top,
                                  int channels) {
  const int bins = config.binCount;
  const double pi = std::numbers::pi;
  std::vector<double> block(4 * bins);
  for (int y = 0; y < config.blockSize; ++y) {
    for (int x = 0; x < config.blockSize; ++x) {
      const auto [dx, dy] = gradientAt(at, left + x, top + y, channels);
      const float p = dx * dx, q = dy * dy;
      double angle;
      // An approximation of the arc tangent, not the exact angle: dx = dy = 1 gives 1 / 1.28 =
      // 0.78125 instead of 0.7854. Dividing by the larger square keeps the quotient small, and the
      // tiny summand avoids 0 / 0 for a zero gradient.
      if (p >= q) {
        angle = (dx < 0 ? pi : dy >= 0 ? 0 : 2 * pi) + double{dx} * dy / (p + 0.28 * q + 0x1p-52);
      } else {
        angle = (dy >= 0 ? 0.5 : 1.5) * pi - double{dx} * dy / (q + 0.28 * p + 0x1p-52);
      }
      // The bins cover half a turn, so opposite gradients share bins. Each vote is split between
      // the two nearest bin centres. For angle 0 and 9 bins, `place` is -0.5 and `lower` is -1:
      // half goes to bin 8, half to bin 0. Adding `bins` keeps the remainder from being negative.
      const double place = angle * bins / pi - 0.5, lower = std::floor(place);
      const double size = std::sqrt(double{dx} * dx + double{dy} * dy);
      for (int upper : {0, 1}) {
        const int bin = (static_cast<int>(lower) + upper + bins) % bins;
        const double vote = size * (upper ? place - lower : 1 - (place - lower));
        for (int cell = 0; cell < 4; ++cell) {
          // Cells are stored by columns: top left, bottom left, top right, bottom right.
          block[cell * bins + bin] += vote * weightOf(config, x, y, cell / 2, cell % 2);
        }
      }
    }
  }
  // Normalizes, clips, then normalizes again without clipping, so final values may exceed the
  // threshold. A single large vote becomes about 1, is cut to 0.2, then returns to about 1. The
  // small start value keeps blocks of zeros at zero instead of dividing by zero.
  for (bool isLast : {false, true}) {
    double squares = 0x1p-22;
    for (double vote : block) squares += vote * vote;
    for (double& vote : block) {
      vote /= std::sqrt(squares);
      if (!isLast) vote = std::min(vote, double{config.l2HysThreshold});
    }
  }
  return block;
}

template <typename At>
std::vector<double> describeWindow(const At& at, const NuqHogConfig& config, NuqPoint place,
                                   int channels) {
  std::vector<double> window;
  const auto add = [&](int x, int y) {
    const auto block = describeBlock(at, config, place.x + x, place.y + y, channels);
    window.insert(window.end(), block.begin(), block.end());
  };
  const auto [width, height] = config.windowSize;
  const int size = config.blockSize, stride = config.blockStride;
  // Zero puts the blocks in row order, any other value in column order. The configurations below
  // use 0, 1 and 7.
  if (config.blockOrder == 0) {
    for (int y = 0; y + size <= height; y += stride) {
      for (int x = 0; x + size <= width; x += stride) add(x, y);
    }
  } else {
    for (int x = 0; x + size <= width; x += stride) {
      for (int y = 0; y + size <= height; y += stride) add(x, y);
    }
  }
  return window;
}

// The region is a little larger than whole strides. The border starts where these end.
template <typename T, typename Call>
void expectDescriptors(int channels, Call call) {
  const NuqHogConfig configs[] = {
      {0, 3, 6, 3, 9, 2, 0.2f, {12, 9}},
      {7, 4, 8, 8, 16, 5, 0.5f, {16, 24}},
      {1, 2, 4, 2, 2, 1, 0.9f, {4, 10}},
      {0, 2, 4, 4, 3, 2, 0.5f, {700, 4}},
      {0, 2, 4, 4, 3, 2, 0.5f, {4, 700}}};
  for (const NuqHogConfig& config : configs) {
    const int stride = config.blockStride;
    const NuqSize used = {config.windowSize.width + 3 * stride, config.windowSize.height + stride};
    for (NuqBorderType kind : {nuqBorderReplicate, nuqBorderMirror, nuqBorderConstant}) {
      for (int sides : sidesInMemory) {
        const Neighbourhood<T> src(
            {used.width, used.height, Placement::EndsAtGuard}, channels, {3, 3}, kind | sides);
        // Besides invalid positions, there are windows that share some or all blocks with the
        // previous one, and some that share none, since their offset isn't a multiple of the
        // stride.
        const NuqPoint places[] = {
            {0, 0},          {-1, 0},         {2 * stride, 1},      {3 * stride + 1, 0},
            {0, stride + 1}, {INT32_MAX, 0},  {3 * stride, stride}, {2 * stride, 0},
            {3 * stride, 0}, {stride + 1, 0}, {stride + 1, 1},      {stride + 1, 1}};
        const auto at = [&](int x, int y, int c) { return src.at(x, y, c); };
        std::vector<double> expected;
        // These are the valid places. Invalid ones leave no gap in the output: the next valid
        // window follows directly.
        for (int i : {0, 2, 6, 7, 8, 9, 10, 11}) {
          const auto window = describeWindow(at, config, places[i], channels);
          expected.insert(expected.end(), window.begin(), window.end());
        }
        Spec spec(config);
        const NuqSize region = {used.width + stride - 1, used.height + stride - 1};
        ExactBuffer buffer(spec.bufferSize(region));
        // The extra value at the end must still be 77 afterwards, which shows that no ninth
        // descriptor was begun.
        std::vector<float> found(8 * spec.descriptorLength() + 1, 77);
        ASSERT_EQ(call(src, region, places, 12, found.data(), spec.data(), buffer.data()), nuqOk);
        ASSERT_EQ(found.size(), expected.size() + 1);
        for (size_t i = 0; i < expected.size(); ++i) {
          ASSERT_NEAR(found[i], expected[i], 2e-5) << i << ", border " << src.type();
        }
        ASSERT_EQ(found.back(), 77);
      }
    }
  }
}

// One channel takes the border value as a number, three take a pointer. `callWith` may be defined
// further down because the macro is only expanded after it.
#define EXPECT_DESCRIPTORS(name, T)                                                 \
  expectDescriptors<T>(1, [](auto& src, NuqSize size, auto... arguments) {          \
    return callWith(nuqiHOG_##name##_C1R, src, size, src.value()[0], arguments...); \
  });                                                                               \
  expectDescriptors<T>(3, [](auto& src, NuqSize size, auto... arguments) {          \
    return callWith(nuqiHOG_##name##_C3R, src, size, src.value(), arguments...);    \
  });

template <typename Function, typename Source, typename Value>
NuqStatus callWith(Function function, const Source& src, NuqSize size, Value value,
                   const NuqPoint* places, int count, float* dst, const void* spec, void* buffer) {
  return function(
      src.pixels(), src.step(), size, places, count, dst, spec, src.type(), value, buffer);
}

TEST(Hog, DescribesWindows) {
  EXPECT_DESCRIPTORS(8u32f, uint8_t);
  EXPECT_DESCRIPTORS(16u32f, uint16_t);
  EXPECT_DESCRIPTORS(16s32f, int16_t);
  EXPECT_DESCRIPTORS(32f, float);
}

TEST(Hog, ResultsAreFixedToTheLastBit) {
  const NuqHogConfig config = {0, 8, 16, 8, 9, 8, 0.2f, {48, 32}};
  Spec spec(config);
  ExactBuffer buffer(spec.bufferSize({48, 32}));
  TestImage<float> src({48, 32}, 1);
  fillReproducibly(src);
  std::vector<float> descriptor(spec.descriptorLength());
  ASSERT_EQ(nuqiHOG_32f_C1R(src.pixels(), src.step(), src.size(), nullptr, 1, descriptor.data(),
                            spec.data(), nuqBorderReplicate, 0, buffer.data()),
            nuqOk);
  Checksum checksum;
  // Unlike the comparison with a tolerance above, this fails if rounding changes, for instance
  // through a different order of additions.
  for (float value : descriptor) checksum.add(value);
  EXPECT_EQ(checksum.value(), 1984228401);
}

// Without a list of locations there is one window. Constant images have no gradients.
TEST(Hog, DescribesAConstantImageByZeros) {
  const std::vector<uint8_t> src(64 * 128, 9);
  Spec spec(usual);
  // The 77s prove that the zeros are really written. Replicating the border matters too: a
  // constant border of 0 would create gradients at the edges.
  std::vector<float> descriptor(spec.descriptorLength(), 77);
  ExactBuffer buffer(spec.bufferSize({64, 128}));
  ASSERT_EQ(nuqiHOG_8u32f_C1R(src.data(), 64, {64, 128}, nullptr, 1, descriptor.data(), spec.data(),
                              nuqBorderReplicate, 0, buffer.data()),
            nuqOk);
  EXPECT_EQ(descriptor, std::vector<float>(descriptor.size()));
}

// Pixels that aren't finite only affect windows that contain them.
TEST(Hog, ToleratesPixelsThatAreNotFinite) {
  const NuqHogConfig config = {0, 4, 8, 4, 9, 4, 0.2f, {8, 8}};
  Spec spec(config);
  ExactBuffer buffer(spec.bufferSize({32, 8}));
  TestImage<float> src({32, 8, Placement::EndsAtGuard}, 1);
  const NuqPoint places[] = {{0, 0}, {24, 0}};
  std::vector<float> expected(2 * spec.descriptorLength()), found = expected;
  const auto describe = [&](std::vector<float>& dst) {
    return nuqiHOG_32f_C1R(src.pixels(), src.step(), src.size(), places, 2, dst.data(), spec.data(),
                           nuqBorderMirror, 0, buffer.data());
  };
  ASSERT_EQ(describe(expected), nuqOk);
  // The last value is finite, but its square overflows a float. All three lie in the first window;
  // the second starts at column 24 and reads no further left than 23. Only its half of the output
  // is compared, and exactly.
  src.set(3, 3, 0, NAN), src.set(5, 1, 0, INFINITY), src.set(2, 6, 0, -3e38f);
  ASSERT_EQ(describe(found), nuqOk);
  for (size_t i = expected.size() / 2; i < expected.size(); ++i) ASSERT_EQ(found[i], expected[i]);
}

TEST(Hog, ReportsItsSizes) {
  Spec spec(usual);
  int size = 0;
  ASSERT_EQ(nuqiHOGGetSize(&usual, &size), nuqOk);
  EXPECT_EQ(size, 4168);
  EXPECT_EQ(spec.descriptorLength(), 3780);
  // This is 12 bytes for each pixel. At that rate, 20000 x 20000 pixels need 4.8 billion bytes,
  // too many for an int.
  EXPECT_EQ(spec.bufferSize({64, 128}), 98304);
  EXPECT_EQ(nuqiHOGGetBufferSize(spec.data(), {63, 128}, &size), nuqErrSize);
  EXPECT_EQ(nuqiHOGGetBufferSize(spec.data(), {20000, 20000}, &size), nuqErrSizeOverflow);
  EXPECT_EQ(nuqiHOGGetBufferSize(spec.data(), {64, 128}, nullptr), nuqErrNullPointer);
  EXPECT_EQ(nuqiHOGGetDescriptorSize(nullptr, &size), nuqErrNullPointer);
  // Overwriting the start makes the spec unrecognizable, so this must follow the checks that need
  // a valid one.
  std::memset(spec.data(), 0, 100);
  EXPECT_EQ(nuqiHOGGetDescriptorSize(spec.data(), &size), nuqErrSpecMismatch);
  EXPECT_EQ(nuqiHOGGetBufferSize(spec.data(), {64, 128}, &size), nuqErrSpecMismatch);
  // None of the failed calls has touched `size`.
  EXPECT_EQ(size, 4168);
}

TEST(Hog, ChecksItsConfiguration) {
  const struct {
    void (*change)(NuqHogConfig&);
    NuqStatus status;
  } cases[] = {
      {[](NuqHogConfig& c) {
         c.cellSize = 1, c.windowSize = {1, 1};
       },
       nuqErrNotSupported},
      {[](NuqHogConfig& c) { c.cellSize = 17, c.blockSize = 34; }, nuqErrNotSupported},
      {[](NuqHogConfig& c) { c.blockSize = 24; }, nuqErrNotSupported},
      {[](NuqHogConfig& c) { c.blockStride = 12; }, nuqErrNotSupported},
      {[](NuqHogConfig& c) { c.blockStride = 0; }, nuqErrNotSupported},
      {[](NuqHogConfig& c) { c.blockStride = -8; }, nuqErrNotSupported},
      {[](NuqHogConfig& c) { c.binCount = 1; }, nuqErrNotSupported},
      {[](NuqHogConfig& c) { c.binCount = 17; }, nuqErrNotSupported},
      {[](NuqHogConfig& c) { c.sigma = 0; }, nuqErrNotSupported},
      {[](NuqHogConfig& c) { c.l2HysThreshold = NAN; }, nuqErrNotSupported},
      {[](NuqHogConfig& c) {
         c.windowSize = {65, 128};
       },
       nuqErrSize},
      {[](NuqHogConfig& c) {
         c.windowSize = {64, 8};
       },
       nuqErrSize},
      {[](NuqHogConfig& c) {
         c.windowSize = {1 << 20, 1 << 20};
       },
       nuqErrSizeOverflow},
  };
  std::vector<char> spec(10000);
  for (const auto& [change, status] : cases) {
    NuqHogConfig config = usual;
    change(config);
    int size = 77;
    EXPECT_EQ(nuqiHOGGetSize(&config, &size), status);
    EXPECT_EQ(size, 77);
    EXPECT_EQ(nuqiHOGInit(&config, spec.data()), status);
  }
  // A failed initialization must leave the memory untouched.
  EXPECT_EQ(spec, std::vector<char>(10000));
  EXPECT_EQ(nuqiHOGGetSize(&usual, nullptr), nuqErrNullPointer);
  EXPECT_EQ(nuqiHOGInit(nullptr, spec.data()), nuqErrNullPointer);
}

TEST(Hog, ChecksItsArgumentsInOrder) {
  const NuqHogConfig config = {0, 4, 8, 4, 9, 4, 0.2f, {8, 8}};
  Spec spec(config);
  const int16_t src[64] = {};
  float dst[64] = {77};
  std::vector<char> buffer(12 * 64), nothing(100);
  const NuqPoint places[2] = {};
  const auto describe =
      [&](const void* with, int step, int width, const NuqPoint* where, int count, int border) {
        return nuqiHOG_16s32f_C1R(
            src, step, {width, 8}, where, count, dst, with, border, 0, buffer.data());
      };
  // From call to call one more argument becomes valid, so each status shows the next check: null
  // pointers, spec, step, its alignment, size, count, places, border.
  EXPECT_EQ(describe(nullptr, 0, 0, nullptr, 0, 0), nuqErrNullPointer);
  EXPECT_EQ(nuqiHOG_16s32f_C3R(src, 0, {0, 0}, places, 1, dst, nothing.data(), nuqBorderReplicate,
                               nullptr, buffer.data()),
            nuqErrNullPointer);
  EXPECT_EQ(describe(nothing.data(), 0, 0, nullptr, 0, 0), nuqErrSpecMismatch);
  EXPECT_EQ(describe(spec.data(), 0, 0, nullptr, 0, 0), nuqErrStep);
  EXPECT_EQ(describe(spec.data(), 17, 0, nullptr, 0, 0), nuqErrStepAlignment);
  EXPECT_EQ(describe(spec.data(), 16, 7, nullptr, 0, 0), nuqErrSize);
  EXPECT_EQ(describe(spec.data(), 16, 8, nullptr, 0, 0), nuqErrBadArgument);
  // Null places are fine for one window, as tests above show, but not for two.
  EXPECT_EQ(describe(spec.data(), 16, 8, nullptr, 2, 0), nuqErrNullPointer);
  for (int border : {0, 2, 0x10, 0x106, -1}) {
    EXPECT_EQ(describe(spec.data(), 16, 8, places, 2, border), nuqErrBorderType);
  }
  EXPECT_EQ(dst[0], 77);
  EXPECT_EQ(describe(spec.data(), 16, 8, places, 1, nuqBorderConstant), nuqOk);
}

}  // namespace
}  // namespace nuqi::test
