/*
 * Compares high-pass filters with references that are computed pixel by pixel, and checks buffer
 * sizes and the order of argument checks. EXPECT_SIDE expands to EXPECT_TYPE and EXPECT_FORM,
 * which wrap a library function in a lambda and hand it to expectWeighted(). Integers are compared
 * with a plain weighted sum. Floats need FloatRule, which repeats the additions in the library's
 * order, because another order rounds differently. The float tests reuse the same macros by
 * redefining expectWeighted and EXPECT_SIDE, so they must come after the integer tests.
 */
#include <nuqi/laplace.h>

#include <cmath>

#include "tests/filter/part_rule.h"
#include "tests/support/exact_buffer.h"
#include "tests/support/neighbourhood.h"

namespace nuqi::test {
namespace {

// EXPECT_FORM pastes these names into those of the library functions, so the spelling matters.
enum class Kind {
  Laplace,
  Hipass,
  Sharpen
};

using Weights = std::vector<std::vector<int>>;

// The weights of Sharpen are multiplied by 8, and the sum is divided by 8 and rounded in the end.
Weights weightsOf(Kind kind, int side) {
  // The weights for Laplace and Hipass add up to 0, so flat areas become 0. Those for Sharpen add
  // up to 16 - 8 = 8, and after the division by 8 flat areas keep their value.
  if (side == 3) {
    const int middle = kind == Kind::Sharpen ? 16 : 8;
    return {{-1, -1, -1}, {-1, middle, -1}, {-1, -1, -1}};
  }
  // The rows add up to -12, 0, 24, 0 and -12, which is 0 in total.
  if (kind == Kind::Laplace) {
    return {{-1, -3, -4, -3, -1},
            {-3, 0, 6, 0, -3},
            {-4, 6, 20, 6, -4},
            {-3, 0, 6, 0, -3},
            {-1, -3, -4, -3, -1}};
  }
  // The 24 neighbours weigh -1 each, which the 24 in the middle balances.
  Weights weights(5, std::vector<int>(5, -1));
  weights[2][2] = 24;
  return weights;
}

const std::vector<NuqBorderType> kinds = {nuqBorderReplicate, nuqBorderConstant};

// The exact size that the query reports.
template <typename Query>
int32_t bufferSize(Query query, NuqSize size, int side, NuqDataType type, int channels) {
  int32_t bytes = 0;
  // Masks are passed as a number with the side as both digits: 3 * 11 = 33 and 5 * 11 = 55.
  EXPECT_EQ(query(size, side * 11, type, type, channels, &bytes), nuqOk);
  return bytes;
}

template <typename T>
void expectWeighted(const char* name, int channels, int processed, Kind kind, int side,
                    Callable<NuqStatus(Neighbourhood<T>&, TestImage<T>&, int side)> call) {
  const Weights weights = weightsOf(kind, side);
  expectFiltered<T, T>(
      {.mask = {side, side},
       .kinds = kinds,
       .channels = channels,
       .processed = processed,
       .name = name + std::to_string(side)},
      [&](const auto& at, int x, int y, int c) {
        // An int is wide enough. The largest positive weights add up to 44, as do the negative
        // ones, so 16-bit pixels give sums of less than 3 million.
        int sum = 0;
        for (int j = 0; j < side; ++j) {
          for (int i = 0; i < side; ++i) {
            sum += weights[j][i] * at(x + i - side / 2, y + j - side / 2, c);
          }
        }
        // nearbyint() rounds half to even.
        const int result =
            kind == Kind::Sharpen ? static_cast<int>(std::nearbyint(sum / 8.0)) : sum;
        // Clamping follows the rounding. Under a 3 x 3 Laplace mask, a byte of 200 among zeros
        // gives 1600 and becomes 255, and a zero among bytes of 255 gives -2040 and becomes 0. For
        // Sharpen, a sum of 20 is 2.5 and becomes 2, while 28 is 3.5 and becomes 4.
        return std::clamp<int>(
            result, std::numeric_limits<T>::min(), std::numeric_limits<T>::max());
      },
      [&](auto& src, auto& dst) { return call(src, dst, side); });
}

// The border argument is an expression that uses src, the parameter of the lambda, so it is
// evaluated anew for each image. The layout is both pasted into the function's name and used as an
// object with channel counts.
#define EXPECT_FORM(name, code, T, layout, side, border)                                           \
  expectWeighted<T>(                                                                               \
      #name " " #code " " #layout " ", layout.channels, layout.processed, Kind::name, side,        \
      [](auto& src, auto& dst, int maskSide) {                                                     \
        ExactBuffer buffer(bufferSize(nuqiFilter##name##BorderGetBufferSize, dst.size(), maskSide, \
                                      nuqDataType##code, layout.channels));                        \
        return nuqiFilter##name##Border_##code##_##layout##R(                                      \
            src.pixels(), src.step(), dst.pixels(), dst.step(), dst.size(), maskSide * 11,         \
            src.type(), border, buffer.data());                                                    \
      });
// Functions for one channel take the border value itself, the others a pointer to one value per
// channel.
#define EXPECT_TYPE(name, code, T, side)               \
  EXPECT_FORM(name, code, T, C1, side, src.value()[0]) \
  EXPECT_FORM(name, code, T, C3, side, src.value())    \
  EXPECT_FORM(name, code, T, C4, side, src.value())    \
  EXPECT_FORM(name, code, T, AC4, side, src.value())
#define EXPECT_SIDE(name, side) \
  EXPECT_TYPE(name, 8u, uint8_t, side) EXPECT_TYPE(name, 16s, int16_t, side)

TEST(Laplace, IntegerResultsAreExactAndSaturated) {
  EXPECT_SIDE(Laplace, 3);
  EXPECT_SIDE(Laplace, 5);
  EXPECT_SIDE(Hipass, 3);
  EXPECT_SIDE(Hipass, 5);
  EXPECT_SIDE(Sharpen, 3);
}

// ---- Floats: summation orders that depend on the position in a part of the region ---------------

class FloatRule {
 public:
  FloatRule(int channels, int processed, Kind kind, int side, const Neighbourhood<float>& src)
      : channels_(channels),
        processed_(processed),
        kind_(kind),
        side_(side),
        reach_(side / 2),
        src_(src) {}

  // The result for a pixel. It depends on the part of the region in which the pixel lies: the edges
  // whose border isn't in memory are parts of their own.
  float at(int x, int y, int c) const {
    const NuqSize size = src_.size();
    // A region that is no wider or no higher than the mask is a single part, as is one whose
    // border is all in memory. Thus 4 x 4 pixels can be divided under a 3 x 3 mask, but not under
    // a 5 x 5 one.
    const bool isWhole = size.width <= side_ || size.height <= side_ || isAllInMemory(src_.type());
    const auto [left, right, top] =
        isWhole ? PartColumns{0, size.width, 0} : partOf(size, src_.type(), reach_, x, y);
    // Columns count from the start of the part, because the order of summation restarts there.
    const int width = right - left, column = x - left;
    if (side_ == 3) return around(x, y, c, column, width);
    return kind_ == Kind::Laplace ? laplace(x, y, c) : hipass(x, y, c, column, width, top);
  }

 private:
  // Adds up whole columns from top to bottom and subtracts them from the weighted centre. The
  // centre is also in the middle column, so its weight is one higher than in weightsOf(): 9
  // instead of 8, or 17 instead of 16.
  float around(int x, int y, int c, int column, int width) const {
    const auto sum = [&](int i) {
      return (src_.at(x + i, y - 1, c) + src_.at(x + i, y, c)) + src_.at(x + i, y + 1, c);
    };
    const float l = sum(-1), m = sum(0), r = sum(1);
    const float p = src_.at(x, y, c) * (kind_ == Kind::Sharpen ? 17 : 9);
    // Orders with three channels depend on the index among all values of the row, not on the
    // pixel, so a pixel's channels can differ.
    const int count = width * channels_, element = column * channels_ + c;
    const bool isLastOfOdd = width % 2 == 1 && column == width - 1;
    float result = ((p - l) - m) - r;
    // With 7 pixels there are 21 values. Of 0 to 15, the first four in each eight add l and m
    // first, and the others subtract one by one. Values 16 to 19 add all three sums first, and
    // value 20 subtracts one by one again.
    if (channels_ == 3) {
      if (element < count / 8 * 8) {
        if (element % 8 < 4) result = (p - (l + m)) - r;
      } else if (element < count / 4 * 4) {
        result = p - ((l + m) + r);
      }
    } else if (channels_ == 4 && isLastOfOdd) {
      result = p - ((l + m) + r);
    } else if (channels_ == 4 && processed_ == 4) {
      result = column % 2 == 0 ? p - (l + (m + r)) : p - ((l + m) + r);
    } else if (channels_ == 4) {
      result = column % 2 == 0 ? (p - l) - (m + r) : (p - (l + m)) - r;
    }
    // A multiplication by a power of two adds no rounding error to normal results, so only the
    // order above matters.
    return kind_ == Kind::Sharpen ? result * 0.125f : result;
  }

  // Adds up weighted rows. Index 0 stands for the outer rows, 1 for those next to the middle and 2
  // for the middle row. The formulas for different channel counts have the same weights but round
  // differently: 8 * p + 4 * m, 2 * (p + m) + 4 * m and 20 * p are all 20 times the centre.
  float laplace(int x, int y, int c) const {
    const auto respond = [&](int j, int which) {
      const auto s = [&](int i) { return src_.at(x + i, y + j, c); };
      const float n = -(s(-2) + s(2)), t = 3 * (s(-1) + s(1)), m = 3 * s(0), p = s(0);
      if (which == 1) return 3 * n + 2 * m;
      if (channels_ == 1) {
        return which == 0 ? (n - t) - 4 * p : (4 * n + 2 * t) + (8 * p + 4 * m);
      }
      if (channels_ == 3) {
        return which == 0 ? (n - t) - (p + m) : ((n + 3 * n) + 2 * t) + (2 * (p + m) + 4 * m);
      }
      return which == 0 ? ((n - t) - p) - m : ((n + 3 * n) + 2 * t) + 20 * p;
    };
    return (((respond(-2, 0) + respond(-1, 1)) + respond(0, 2)) + respond(1, 1)) + respond(2, 0);
  }

  // Subtracts the sum of all 25 pixels from 25 times the centre. Column sums are carried down from
  // the top row of the part, and their rounding errors with them, so summing just the five rows
  // around y could give another result.
  float hipass(int x, int y, int c, int column, int width, int top) const {
    const auto sum = [&](int i) {
      const auto pixel = [&](int row) { return src_.at(x + i, row, c); };
      float result =
          (((pixel(top - 2) + pixel(top - 1)) + pixel(top)) + pixel(top + 1)) + pixel(top + 2);
      // Each step drops the highest row and adds the next lower one. From top to top + 1, the rows
      // top - 2 to top + 2 become top - 1 to top + 3.
      for (int row = top; row < y; ++row) result = (result - pixel(row - 2)) + pixel(row + 3);
      return result;
    };
    const float p = 25 * src_.at(x, y, c);
    const float t[] = {sum(-2), sum(-1), sum(0), sum(1), sum(2)};
    // In a part of 7 columns, the first 4 add the outer columns first, and the last 3 go from left
    // to right.
    if (channels_ == 1) {
      if (column < width / 4 * 4) return p - (((t[0] + t[4]) + (t[1] + t[2])) + t[3]);
      return p - ((((t[0] + t[1]) + t[2]) + t[3]) + t[4]);
    }
    if (channels_ == 3) {
      // With 7 columns there are 21 values. The first 16 add t[3] before t[4], the last 5 the
      // other way round.
      const int element = column * 3 + c;
      const float start = element % 8 < 4 ? (t[0] + t[2]) + t[1] : (t[0] + t[1]) + t[2];
      const bool isFull = element < width * 3 / 8 * 8;
      return p - (isFull ? (start + t[3]) + t[4] : (start + t[4]) + t[3]);
    }
    // A running sum, which starts at the first column of the part.
    float running = ((sum(-2 - column) + sum(-1 - column)) + sum(-column)) + sum(1 - column);
    // The sum enters with four columns, gains the fifth, and loses its leftmost one before moving
    // on. It ends when i reaches the pixel's column, which must therefore not be negative.
    for (int i = 0;; ++i) {
      running = running + sum(i + 2 - column);
      if (i == column) return p - running;
      running = running - sum(i - 2 - column);
    }
  }

  int channels_, processed_;
  Kind kind_;
  int side_, reach_;
  // The neighbourhood must outlive the rule.
  const Neighbourhood<float>& src_;
};

// Has the same parameters as expectWeighted(), so that the macros can call either. T has to be
// float, because the images below are.
template <typename T>
void expectFloats(const char* name, int channels, int processed, Kind kind, int side,
                  Callable<NuqStatus(Neighbourhood<T>&, TestImage<T>&, int side)> call) {
  // Goes through the five placements across all sizes and borders instead of repeating each
  // combination for every placement.
  size_t turn = 0;
  for (const NuqSize& size :
       {NuqSize{1, 1},
        {2, 7},
        {3, 4},
        {4, 4},
        {6, 6},
        {7, 9},
        {13, 8},
        {30, 7},
        {1, 90},
        {300, 1}}) {
    for (NuqBorderType border : kinds) {
      for (int sides : sidesInMemory) {
        const Placement placement = static_cast<Placement>(turn++ % 5);
        const Geometry geometry{size.width, size.height, placement};
        // The border type is combined with flags for the sides that are in memory, which decide
        // how the rule divides the region.
        Neighbourhood<float> src(geometry, channels, {side, side}, border | sides);
        TestImage<float> dst({size.width, size.height, Placement::OddAddress}, channels);
        // Copied before the call, so a fourth channel that isn't processed and pixels outside the
        // region must stay as they are.
        TestImage<float> expected = dst;
        const FloatRule rule(channels, processed, kind, side, src);
        expected.forEach(
            [&](int x, int y, int c) { expected.set(x, y, c, rule.at(x, y, c)); }, processed);
        ASSERT_EQ(call(src, dst, side), nuqOk);
        ASSERT_SAME_IMAGE(dst, expected)
            << name << side << ", " << geometry << ", border " << src.type();
      }
    }
  }
}

#undef EXPECT_SIDE
// Macros are expanded where they are used, so EXPECT_FORM calls expectFloats() from here on.
#define expectWeighted expectFloats
#define EXPECT_SIDE(name, side) EXPECT_TYPE(name, 32f, float, side)

TEST(Laplace, FloatsAreSummedInAFixedOrder) {
  EXPECT_SIDE(Laplace, 3);
  EXPECT_SIDE(Laplace, 5);
  EXPECT_SIDE(Hipass, 3);
  EXPECT_SIDE(Hipass, 5);
  EXPECT_SIDE(Sharpen, 3);
}

// ---- Arguments ----------------------------------------------------------------------------------

TEST(Laplace, ReportsItsBufferSize) {
  // A failed query must leave the size alone, which the -1 shows. The lambda returns either the
  // size or the error.
  const auto sizeOf =
      [](auto query, NuqSize region, NuqMaskSize mask, NuqDataType type, int channels) {
        int32_t size = -1;
        const NuqStatus status = query(region, mask, type, type, channels, &size);
        EXPECT_TRUE(status == nuqOk || size == -1);
        return status == nuqOk ? size : status;
      };
  const auto laplace = nuqiFilterLaplaceBorderGetBufferSize;
  const auto hipass = nuqiFilterHipassBorderGetBufferSize;
  EXPECT_EQ(sizeOf(laplace, {640, 480}, nuqMask3x3, nuqDataType8u, 1), 4576);
  EXPECT_EQ(sizeOf(laplace, {100, 4}, nuqMask5x5, nuqDataType32f, 3), 24608);
  EXPECT_EQ(sizeOf(hipass, {100, 4}, nuqMask5x5, nuqDataType32f, 3), 11264);
  // A row of 2^30 pixels with three floats has 12 GiB, more than an int32_t can count.
  EXPECT_EQ(sizeOf(laplace, {1 << 30, 4}, nuqMask5x5, nuqDataType32f, 3), nuqErrSizeOverflow);
  // Several arguments are wrong at once, and the first error wins: size, mask, data type, then
  // channels.
  EXPECT_EQ(sizeOf(laplace, {0, 4}, 0, 0, 2), nuqErrSize);
  EXPECT_EQ(sizeOf(laplace, {1, 4}, 0, 0, 2), nuqErrMaskSize);
  EXPECT_EQ(sizeOf(laplace, {1, 4}, nuqMask3x3, nuqDataType16u, 2), nuqErrDataType);
  EXPECT_EQ(sizeOf(laplace, {1, 4}, nuqMask3x3, nuqDataType16s, 2), nuqErrChannelCount);
  EXPECT_EQ(laplace({0, 4}, 0, 0, 0, 0, nullptr), nuqErrNullPointer);
  // Unlike Laplace, this query checks the mask before the pointer.
  EXPECT_EQ(hipass({0, 4}, 0, 0, 0, 0, nullptr), nuqErrMaskSize);
  EXPECT_EQ(
      nuqiFilterSharpenBorderGetBufferSize({0, 4}, nuqMask5x5, 0, 0, 0, nullptr), nuqErrMaskSize);
}

TEST(Laplace, ChecksItsArgumentsInOrder) {
  // A step of 24 bytes is 12 values, or three pixels. The 3 x 3 pixels around value 28 are values
  // 12 to 47, all inside the array.
  int16_t pixels[64] = {}, results[12] = {};
  uint8_t buffer[1024];
  const auto filter = [&](int16_t* dst, NuqSize size, NuqMaskSize mask, NuqBorderType type) {
    return nuqiFilterSharpenBorder_16s_AC4R(
        pixels + 28, 24, dst, 8, size, mask, type, nullptr, buffer);
  };
  // Each call corrects the argument that the one before was rejected for.
  EXPECT_EQ(filter(nullptr, {0, 1}, nuqMask5x5, nuqBorderMirror), nuqErrNullPointer);
  EXPECT_EQ(filter(results, {0, 1}, nuqMask5x5, nuqBorderMirror), nuqErrSize);
  EXPECT_EQ(filter(results, {1, 1}, nuqMask5x5, nuqBorderMirror), nuqErrMaskSize);
  for (NuqBorderType type : {0, 3, 0x70, 0xF3, 0x106, -15}) {
    EXPECT_EQ(filter(results, {1, 1}, nuqMask3x3, type), nuqErrBorderType) << type;
  }
  // Both types differ only in bit 0x80. Without it the missing border value is an error, and with
  // it the value isn't needed.
  EXPECT_EQ(filter(results, {1, 1}, nuqMask3x3, 0x76), nuqErrNullPointer);
  EXPECT_EQ(filter(results, {1, 1}, nuqMask3x3, 0xF6), nuqOk);
}

}  // namespace
}  // namespace nuqi::test
