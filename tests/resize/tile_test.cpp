// The checks that all resizes share, and their order.
#include "resize/tile.h"

#include <limits>

#include "tests/resize/support.h"

namespace nuqi::test {
namespace {

// The cubic one keeps the default b and c. The last one is linear too, but needs the antialiasing
// functions.
const Interpolation nearest = {nuqInterNearest}, linear = {nuqInterLinear}, cubic = {nuqInterCubic},
                    filtered = {nuqInterLinear, true};
// Twice as large in both directions, so an offset of {99, 79} is the last pixel of the
// destination.
constexpr NuqSize src = {50, 40}, dst = {100, 80};

// Valid arguments, until a case changes them.
template <typename T>
struct Call {
  // The first four members have no defaults and are given in this order by the tests.
  T* dst;
  void* spec;
  void* buffer;
  const T* src;
  NuqPointL offset = {0, 0};
  NuqSizeL size = {1, 1};
  NuqBorderType border = nuqBorderReplicate;
  // Rows without padding, for one channel: 100 and 200 bytes with 16-bit pixels.
  int srcStep = 50 * sizeof(T), dstStep = 100 * sizeof(T);

  // Recognises a plain function by its type and treats any other as a long one, so a test can pass
  // either to the same arguments.
  template <typename Function>
  NuqStatus operator()(Function function) const {
    if constexpr (std::is_same_v<Function, decltype(Form<T>::plain)>) {
      // The plain functions take 32-bit values, so cases for them must keep offset and size within
      // that range.
      const NuqPoint point = {static_cast<int>(offset.x), static_cast<int>(offset.y)};
      const NuqSize region = {static_cast<int>(size.width), static_cast<int>(size.height)};
      return function(src, srcStep, dst, dstStep, point, region, border, nullptr, spec, buffer);
    } else {
      return function(src, srcStep, dst, dstStep, &offset, &size, border, nullptr, spec, buffer);
    }
  }
};

TEST(ResizeTile, ChecksItsArgumentsInOrder) {
  // Apart from the right one, each spec is unsuitable in its own way: another filter, another type
  // or antialiasing.
  SpecBuffer<> right(src, dst, linear, nuqDataType16u), other(src, dst, cubic),
      bytes(src, dst, linear), doubles(src, dst, linear, nuqDataType64f),
      stretched(src, dst, filtered);
  SpecBuffer<true> rightL(src, dst, linear, nuqDataType16u),
      doublesL(src, dst, linear, nuqDataType64f);
  std::vector<char> buffer(100000), garbage(1000);
  std::vector<uint16_t> image(50 * 40, 9), result(100 * 80, 7);
  Call<uint16_t> call = {result.data(), right.data(), buffer.data(), image.data()};
  const auto plain = nuqiResizeLinear_16u_C1R;
  const auto withLongSizes = nuqiResizeLinear_16u_C1R_L;

  // Each case corrects one argument and leaves those wrong that are checked later.
  call.offset = {100, 0}, call.srcStep = 101, call.size = {0, -1}, call.spec = nullptr;
  // The spec is still null, so these results show that the border is checked before the pointers.
  for (NuqBorderType border :
       {0, 0x20, 6, 0x101, nuqBorderReplicate | std::numeric_limits<int>::min()}) {
    call.border = border;
    EXPECT_EQ(call(plain), nuqErrBorderType);
  }
  call.border = 0x21;
  EXPECT_EQ(call(plain), nuqErrNullPointer);
  // Here the spec is present, but offset and size are null, which can only happen with the long
  // function.
  EXPECT_EQ(withLongSizes(image.data(), 2, result.data(), 2, nullptr, nullptr, 1, nullptr,
                          rightL.data(), buffer.data()),
            nuqErrNullPointer);
  call.spec = garbage.data();
  // An empty width ends the call before the content of the spec is examined and before the
  // negative height is noticed.
  EXPECT_EQ(call(plain), nuqWarnNoOperation);
  call.size.width = 5;
  EXPECT_EQ(call(plain), nuqErrSpecMismatch);
  // Specs built for 64-bit sizes don't suit the plain function, and in the reverse case below,
  // plain ones don't suit the long function.
  call.spec = rightL.data();
  EXPECT_EQ(call(plain), nuqErrSpecMismatch);
  call.spec = doublesL.data();
  EXPECT_EQ(call(withLongSizes), nuqErrSpecMismatch);
  call.spec = other.data();
  EXPECT_EQ(call(withLongSizes), nuqErrSpecMismatch);
  // The spec is for a cubic filter, but the size is reported first. That mismatch only appears
  // once the steps and the offset are right, too.
  EXPECT_EQ(call(plain), nuqErrSize);
  call.size.height = 5;
  // 101 bytes would hold 50 pixels of 2 bytes, but are no multiple of the pixel size.
  EXPECT_EQ(call(plain), nuqErrStep);
  call.srcStep = -100, call.dstStep = 201;
  EXPECT_EQ(call(plain), nuqErrStep);
  call.dstStep = 200;
  // The negative source step is accepted. What remains is the offset, as column 100 is the first
  // one outside.
  EXPECT_EQ(call(plain), nuqErrOutOfRange);
  call.srcStep = 100, call.offset = {99, 79};
  EXPECT_EQ(call(plain), nuqErrSpecMismatch);
  // All other arguments are right now. Specs for other types are rejected, too.
  for (void* spec : {bytes.data(), doubles.data()}) {
    call.spec = spec;
    EXPECT_EQ(call(plain), nuqErrSpecMismatch);
  }
  // The 16u functions treat the wrong kind of filter differently from a wrong type: antialiasing
  // and other specs exclude each other with an error of their own.
  call.spec = stretched.data();
  EXPECT_EQ(call(plain), nuqErrNotSupported);
  EXPECT_EQ(call(nuqiResizeAntialiasing_16u_C1R), nuqOk);
  call.spec = right.data();
  EXPECT_EQ(call(nuqiResizeAntialiasing_16u_C1R), nuqErrNotSupported);
  EXPECT_EQ(call(nuqiResizeCubic_16u_C1R), nuqErrSpecMismatch);
  // The tile of 5 x 5 at {99, 79} was cut to a single pixel, which became 9. The failed calls
  // wrote nothing.
  EXPECT_EQ(std::count(result.begin(), result.end(), 7), 100 * 80 - 1);  // one call succeeded
}

TEST(ResizeTile, RejectsSpecsForOtherTypes) {
  SpecBuffer<> floats(src, dst, linear, nuqDataType32f);
  SpecBuffer<true> floatsL(src, dst, linear, nuqDataType32f);
  std::vector<char> buffer(100000);
  std::vector<double> image(50 * 40), result(100 * 80, 7);
  Call<double> call = {result.data(), floats.data(), buffer.data(), image.data()};
  call.size = {-1, 1};  // checked later
  // The negative width would be an error as well, so the type of the spec must be checked earlier.
  EXPECT_EQ(call(nuqiResizeLinear_64f_C1R), nuqErrSpecMismatch);
  call.spec = floatsL.data();
  EXPECT_EQ(call(nuqiResizeLinear_64f_C1R_L), nuqErrSpecMismatch);
}

TEST(ResizeTile, IsCutToTheDestination) {
  SpecBuffer<> buffer(src, dst, nearest);
  SpecBuffer<true> bufferL(src, dst, nearest);
  std::vector<char> workBuffer(10000);
  std::vector<uint8_t> image(50 * 40, 9);
  // Adding an offset to this size would overflow, so the tile has to be cut without such a sum.
  const int64_t endless = std::numeric_limits<int64_t>::max();
  const struct {
    NuqPointL offset;
    NuqSizeL size;
    // The number of pixels left after cutting: at {90, 78}, 10 columns by 2 rows. The warning
    // depends on the size alone: 60 columns from column 50 are cut silently, while 101 exceed the
    // whole destination.
    int64_t written;
    NuqStatus status;
  } cases[] = {{{99, 79}, {5, 5}, 1, nuqOk},
               {{50, 0}, {60, 1}, 50, nuqOk},
               {{0, 0}, {101, 1}, 100, nuqWarnAdjusted},
               {{90, 78}, {endless, endless}, 20, nuqWarnAdjusted}};
  for (const auto& [offset, size, written, status] : cases) {
    std::vector<uint8_t> result(100 * 80, 7);
    Call<uint8_t> call = {
        result.data(), bufferL.data(), workBuffer.data(), image.data(), offset, size};
    const Form<uint8_t> form =
        formOf<uint8_t, nuqiResizeNearest_8u_C1R, nuqiResizeNearest_8u_C1R_L>();
    EXPECT_EQ(call(form.withLongSizes), status);
    // The source is 9 everywhere and the result was 7, so each pixel written can be counted.
    EXPECT_EQ(std::count(result.begin(), result.end(), 9), written);
    // This size doesn't fit into the 32-bit members that the plain function takes.
    if (size.width == endless) continue;
    call.spec = buffer.data();
    EXPECT_EQ(call(form.plain), status);
  }
}

// A resize to the same size is a copy only if neighbours can't affect the results, including those
// beyond the tile.
TEST(ResizeTile, IsACopyOnlyIfNeighboursHaveNoEffect) {
  constexpr NuqSize size = {8, 8}, half = {8, 4};
  // Column 3 of row 4, the first row of the lower tile. The upper tile has it as a neighbour just
  // beyond its last row.
  constexpr int at = 4 * 8 + 3;
  std::vector<uint8_t> buffer(10000);
  // Resizes an image that is `others` except for one pixel, in two tiles, and returns the whole
  // result.
  const auto resize =
      [&]<typename T>(auto function, const Interpolation& how, T pixel, T others = 0) {
        SpecBuffer<> spec(size, size, how, dataTypeOf<T>);
        std::vector<T> image(64, others), results(64);
        image[at] = pixel;
        const int step = 8 * sizeof(T);
        for (int y : {0, 4}) {
          EXPECT_EQ(function(&image[8 * y], step, &results[8 * y], step, {0, y}, half,
                             nuqBorderReplicate, nullptr, spec.data(), buffer.data()),
                    nuqOk);
        }
        return results;
      };
  // These parameters give the weights 1/6, 2/3 and 1/6 even on a pixel's own centre, so the image
  // is blurred without any change of size.
  const Interpolation spline = {.code = nuqInterCubic, .b = 1, .c = 0};
  const auto blurred = resize(nuqiResizeCubic_8u_C1R, spline, uint8_t{180});
  EXPECT_EQ(blurred[at], 80);      // 180 * 2/3 * 2/3
  EXPECT_EQ(blurred[at + 1], 20);  // 180 * 2/3 * 1/6

  const auto countNaNs = [](const auto& results) {
    return std::count_if(results.begin(), results.end(), [](auto x) { return std::isnan(x); });
  };
  // Infinity times a weight of 0 is NaN. With two taps per axis, 2 x 2 results involve the
  // infinite pixel, where a copy would give none.
  EXPECT_EQ(countNaNs(resize(nuqiResizeLinear_32f_C1R, linear, HUGE_VALF)), 4);
  EXPECT_EQ(countNaNs(resize(nuqiResizeLinear_64f_C1R, linear, HUGE_VAL)), 4);
  // With four taps per axis, 4 x 4 results involve it. Its own result has weight 1 for it and
  // stays infinite, which leaves 15.
  EXPECT_EQ(countNaNs(resize(nuqiResizeCubic_32f_C1R, cubic, HUGE_VALF)), 15);

  // The largest values have infinite differences, and -0 plus 0 is 0.
  EXPECT_EQ(countNaNs(resize(nuqiResizeLinear_32f_C1R, linear, 0x1p127F, -0x1p127F)), 4);
  // 2^127 minus -2^127 is 2^128, beyond the range of a float. Here the difference is 2^125, which
  // is finite, so the pixel is kept exactly.
  EXPECT_EQ(resize(nuqiResizeLinear_32f_C1R, linear, 0x1p124F, -0x1p124F)[at], 0x1p124F);
  // A copy would keep the sign.
  EXPECT_FALSE(std::signbit(resize(nuqiResizeLinear_32f_C1R, linear, -0.0F)[at]));
  EXPECT_FALSE(std::signbit(resize(nuqiResizeLinear_64f_C1R, linear, -0.0)[at]));
}

}  // namespace
}  // namespace nuqi::test
