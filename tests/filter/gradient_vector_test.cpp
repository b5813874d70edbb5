/*
 * Compares the gradient vector functions with a plain model of the same sums, pixel by pixel.
 * DerivativeRule computes the derivatives of one channel, longestGradient picks the channel that
 * counts, and lengthOf and angleOf turn its vector into the other two results. expectGradients
 * runs this model over many sizes, borders and placements, then calls the function that the
 * EXPECT_ macros bind to it and compares four images. Float results depend on the order of the
 * additions, so the model follows that order too. The remaining tests cover equally long
 * gradients, buffer sizes, the order of the argument checks and the Sobel filter that writes only
 * lengths.
 */
#include <nuqi/gradient_vector.h>

#include <cmath>
#include <sstream>

#include "core/vector_math/vector_math.h"
#include "tests/filter/part_rule.h"
#include "tests/support/checksum.h"
#include "tests/support/exact_buffer.h"
#include "tests/support/neighbourhood.h"

namespace nuqi::test {
namespace {

// The order matters: integerAt uses the value as a row index into smooth3, so a new or moved
// operator needs its row of weights in the same place.
enum class Operator {
  Prewitt,
  Scharr,
  Sobel
};

// V is int for the exact sums of integer pixels, float for float pixels, and the destination type
// once a channel has been chosen.
template <typename V>
struct Gradient {
  V x, y;
};

// The expected derivatives of one channel. Integers are exact. For floats, the summation order
// depends on the position in a part of the region.
template <typename T, int channels>
class DerivativeRule {
 public:
  // Keeps only a reference to src, so the neighbourhood has to outlive the rule.
  DerivativeRule(Operator op, int side, const Neighbourhood<T>& src)
      : operator_(op), side_(side), reach_(side / 2), src_(src) {}

  // Returns Gradient<float> for float pixels and Gradient<int> for the others. Only the float case
  // needs to know where in a part the pixel lies.
  auto at(int x, int y, int c) const {
    if constexpr (std::is_same_v<T, float>) {
      const NuqSize size = src_.size();
      // A region counts as a single part if its shorter side is below 4 * reach_, which is 4 for
      // side 3 and 8 for side 5, or if all neighbours are in memory. Otherwise partOf supplies the
      // columns of the part that holds (x, y).
      const bool isWhole =
          std::min(size.width, size.height) < 4 * reach_ || isAllInMemory(src_.type());
      const auto [left, right, top] =
          isWhole ? PartColumns{0, size.width, 0} : partOf(size, src_.type(), reach_, x, y);
      // The column is counted from the left edge of the part, not of the region, because the
      // summation order starts afresh in each part.
      return floatAt(x, y, c, x - left, right - left);
    } else {
      return integerAt(x, y, c);
    }
  }

 private:
  // Multiplies each pixel by a smoothing weight across the derivative and a slope weight along it.
  // With uint16_t pixels and side 5, a sum reaches at most 16 * 3 * 65535 = 3145680, which fits an
  // int and is still exact as a float.
  Gradient<int> integerAt(int x, int y, int c) const {
    const int smooth3[3][3] = {{1, 1, 1}, {3, 10, 3}, {1, 2, 1}};
    const int smooth5[] = {1, 4, 6, 4, 1}, slope3[] = {-1, 0, 1}, slope5[] = {-1, -2, 0, 2, 1};
    // Side 5 has one set of weights, whatever the operator is.
    const int* const smooth = side_ == 5 ? smooth5 : smooth3[static_cast<int>(operator_)];
    const int* const slope = side_ == 5 ? slope5 : slope3;
    Gradient<int> sum = {0, 0};
    for (int j = 0; j < side_; ++j) {
      for (int i = 0; i < side_; ++i) {
        const int pixel = src_.at(x + i - reach_, y + j - reach_, c);
        // Scharr takes right minus left, the others left minus right. With Prewitt, rows of 10,
        // 20, 30 give 3 * (10 - 30) = -60. The y derivative is below minus above for all three.
        sum.x += smooth[j] * slope[i] * pixel * (operator_ == Operator::Scharr ? 1 : -1);
        sum.y += smooth[i] * slope[j] * pixel;
      }
    }
    return sum;
  }

  // Uses the same weights and signs as integerAt, but spells out each order of additions.
  // Regrouping terms that are equal on paper can change the last bits and make the comparison
  // fail.
  Gradient<float> floatAt(int x, int y, int c, int column, int width) const {
    // The float parameters matter: std::fma called directly with an integer such as 10 would pick
    // the double overload and round differently.
    const auto fma = [](float a, float b, float d) { return std::fma(a, b, d); };
    const auto p = [&](int i, int j) { return src_.at(x + i, y + j, c); };
    // The vertical difference in column i, below minus above. The weight 2 is applied by adding
    // the slope to itself, which adds no rounding error short of overflow.
    const auto d = [&](int i) {
      const float slope = p(i, 1) - p(i, -1);
      return side_ == 3 ? slope : (p(i, 2) - p(i, -2)) + (slope + slope);
    };
    // Columns up to whole form blocks of eight, and those before the last full block are early.
    // For a width of 27, whole is 24, columns 0 to 15 are early and 24 to 26 are the tail. Below a
    // width of 8, whole is 0 and every column is tail.
    const int whole = width / 8 * 8;
    const bool isEarly = column < whole - 8;
    if (operator_ == Operator::Prewitt) {
      const auto s = [&](int i) { return (p(i, -1) + p(i, 0)) + p(i, 1); };
      // The order shows when terms cancel. If d(-1), d(0) and d(1) are 1, 1e8 and -1e8, then (d(0)
      // + d(1)) + d(-1) is 1, while (d(-1) + d(0)) + d(1) is 0, because the 1 is lost in the first
      // addition.
      const bool usesOtherOrder = channels == 1 && isEarly;
      return {s(-1) - s(1), usesOtherOrder ? (d(0) + d(1)) + d(-1) : (d(-1) + d(0)) + d(1)};
    }
    if (operator_ == Operator::Scharr) {
      // The two forms differ in which product is rounded before the addition: the outer pixels'
      // with one channel, the centre's with three.
      const auto s = [&](int i) {
        return channels == 1 ? fma(10, p(i, 0), 3 * (p(i, -1) + p(i, 1)))
                             : fma(3, p(i, -1) + p(i, 1), 10 * p(i, 0));
      };
      return {s(1) - s(-1),
              channels == 1 ? fma(10, d(0), 3 * (d(-1) + d(1))) : fma(3, d(-1) + d(1), 10 * d(0))};
    }
    if (side_ == 3) {
      // Adding the centre twice gives it the weight 2: pixels 1, 2, 3 give (1 + 2) + (2 + 3) = 8.
      const auto s = [&](int i) { return (p(i, -1) + p(i, 0)) + (p(i, 0) + p(i, 1)); };
      return {s(-1) - s(1), channels == 1 && isEarly ? ((d(0) + d(0)) + d(1)) + d(-1)
                                                     : (d(-1) + d(0)) + (d(0) + d(1))};
    }
    const bool isTail = column >= whole;
    const auto s = [&](int i) {
      const float inner = p(i, -1) + p(i, 1);
      // The place belongs to the summed column, not to the output pixel, and starts again at 0 in
      // the tail. At column 5 outside the tail, s(-1) has place 4 and takes the last form below,
      // while s(1) has place 6 and takes the nested one.
      const int place = column + i - (isTail ? whole : 0);
      if (channels == 1 || place >= 6) return fma(4, inner, fma(6, p(i, 0), p(i, -2) + p(i, 2)));
      if (isTail) return (6 * p(i, 0) + (p(i, -2) + p(i, 2))) + 4 * inner;
      return fma(4, inner, p(i, 2)) + fma(6, p(i, 0), p(i, -2));
    };
    const float inner = s(-1) - s(1);
    // Outside the tail, three-channel y derivatives add two separately rounded halves. The other
    // cases nest the multiply-adds.
    const bool isPaired = channels == 3 && !isTail;
    return {(s(-2) - s(2)) + (inner + inner),
            isPaired ? fma(4, d(-1) + d(1), d(-2)) + fma(6, d(0), d(2))
                     : fma(4, d(-1) + d(1), fma(6, d(0), d(-2) + d(2)))};
  }

  Operator operator_;
  // The mask extends reach_ pixels from its centre to each side: 1 for side 3, 2 for side 5.
  int side_, reach_;
  const Neighbourhood<T>& src_;
};

// The longest gradient of all channels, or the first of several that are equally long.
template <typename D, int channels, typename T>
Gradient<D> longestGradient(const DerivativeRule<T, channels>& rule, int x, int y) {
  Gradient<D> longest = {};
  // Starting below zero lets the first channel win even if its gradient is zero. The strict
  // comparison further down then keeps the earlier channel on a tie.
  double most = -1;
  for (int c = 0; c < channels; ++c) {
    const auto [dx, dy] = rule.at(x, y, c);
    const float fx = dx, fy = dy;
    // Float destinations compare float squares, in which fy * fy is rounded before the addition
    // and fx * fx isn't, so swapping x and y can change the result. Integer destinations use
    // double, as the squares may exceed an int.
    const double squares = std::is_same_v<D, float> ? double{std::fma(fx, fx, fy * fy)}
                                                    : double(dx) * dx + double(dy) * dy;
    if (squares > most) longest = {static_cast<D>(dx), static_cast<D>(dy)}, most = squares;
  }
  return longest;
}

// For int16_t results the L2 length is computed in double and rounded to the nearest integer, so
// (1, 2) gives 2. With 8-bit pixels and side 5, a derivative is at most 12240, so even the L1 sum
// of 24480 fits.
template <typename D>
D lengthOf(Gradient<D> gradient, NuqNormType norm) {
  const float x = gradient.x, y = gradient.y;
  if (norm == nuqNormL1) return static_cast<D>(std::abs(x) + std::abs(y));
  if (std::is_same_v<D, float>) return static_cast<D>(std::sqrt(std::fma(x, x, y * y)));
  return static_cast<D>(std::nearbyint(std::sqrt(double{x} * x + double{y} * y)));
}

// Takes the expected angle from the vector math routine, one element at a time and with y before
// x. std::atan2 could differ in the last bits.
float angleOf(float x, float y) {
  float angle;
  ownVmAtan2Entry_32f(&y, &x, &angle, 1);
  return angle;
}

// T is the pixel type, D the type of the derivatives and lengths. Angles are float for every D.
// The name and side only label failures and choose the rule, so call must wrap the matching
// function.
template <typename T, typename D, int channels>
void expectGradients(
    const char* name, Operator op, int side, NuqDataType type,
    Callable<NuqStatus(Neighbourhood<T>& src, D* gx, int, D* gy, int, D* length, int, float* angle,
                       int, int mask, NuqNormType norm, void* buffer)>
        call) {
  size_t turn = 0;
  // The sizes include both sides of the limits in DerivativeRule::at, 3 and 4 as well as 7 and 8,
  // and widths that aren't multiples of eight, such as 27.
  for (const NuqSize& size :
       {NuqSize{1, 1},
        {3, 2},
        {3, 9},
        {4, 4},
        {7, 9},
        {8, 8},
        {27, 9},
        {40, 8},
        {300, 8},
        {1, 90}}) {
    for (NuqBorderType border : {nuqBorderReplicate, nuqBorderMirror, nuqBorderConstant}) {
      for (int sides : sidesInMemory) {
        // The turn varies norm, placement and requested results without more nested loops. Adding
        // or removing a size, border or side combination therefore shifts these choices for the
        // turns that follow.
        ++turn;
        const NuqNormType norm = turn % 2 == 0 ? nuqNormL1 : nuqNormL2;
        const Placement placements[] = {
            Placement::EndsAtGuard, Placement::StartsAtGuard, Placement::Contiguous};
        const Geometry geometry{size.width, size.height, placements[turn % 3]};
        Neighbourhood<T> src(geometry, channels, {side, side}, border | sides);
        TestImage<D> gx(geometry, 1), gy(geometry, 1), length(geometry, 1);
        TestImage<float> angle(geometry, 1);
        // The expected images start as copies, so a result that isn't requested has to match its
        // initial content after the call.
        TestImage<D> expectedX = gx, expectedY = gy, expectedLength = length;
        TestImage<float> expectedAngle = angle;
        // Each run leaves out other results.
        const bool wants[] = {turn % 3 != 0, turn % 4 != 0, turn % 5 != 0, turn % 7 != 0};
        const DerivativeRule<T, channels> rule(op, side, src);
        gx.forEach([&](int x, int y, int) {
          const Gradient<D> gradient = longestGradient<D>(rule, x, y);
          if (wants[0]) expectedX.set(x, y, 0, gradient.x);
          if (wants[1]) expectedY.set(x, y, 0, gradient.y);
          if (wants[2]) expectedLength.set(x, y, 0, lengthOf(gradient, norm));
          if (wants[3]) expectedAngle.set(x, y, 0, angleOf(gradient.x, gradient.y));
        });
        int32_t bytes = 0;
        // The mask code is derived from the side: 33 for 3 and 55 for 5. The query has to come
        // first, because its result sizes the buffer for the call.
        EXPECT_EQ(nuqiGradientVectorGetBufferSize(size, side * 11, type, channels, &bytes), nuqOk);
        ExactBuffer buffer(bytes);
        // A failed ASSERT leaves only this function, so the remaining turns are skipped but the
        // other forms still run.
        ASSERT_EQ(
            call(src, wants[0] ? gx.pixels() : nullptr, gx.step(), wants[1] ? gy.pixels() : nullptr,
                 gy.step(), wants[2] ? length.pixels() : nullptr, length.step(),
                 wants[3] ? angle.pixels() : nullptr, angle.step(), side * 11, norm, buffer.data()),
            nuqOk);
        const auto where = [&] {
          std::ostringstream text;
          text << name << side << ", " << geometry << ", border " << src.type();
          return text.str();
        };
        ASSERT_SAME_IMAGE(gx, expectedX) << where();
        ASSERT_SAME_IMAGE(gy, expectedY) << where();
        ASSERT_SAME_IMAGE(length, expectedLength) << where();
        ASSERT_SAME_IMAGE(angle, expectedAngle) << where();
      }
    }
  }
}

// Pastes the function name together and derives the data type from T. The border argument is an
// expression that is expanded inside the lambda, so it can refer to the lambda's parameter src.
#define EXPECT_FORM(name, code, T, D, form, channels, side, border)                                \
  expectGradients<T, D, channels>(                                                                 \
      #name " " #code " " #form " ", Operator::name, side,                                         \
      sizeof(T) == 1                ? nuqDataType8u                                                \
      : std::is_same_v<T, int16_t>  ? nuqDataType16s                                               \
      : std::is_same_v<T, uint16_t> ? nuqDataType16u                                               \
                                    : nuqDataType32f,                                              \
      [](auto& src, D* gx, int gxStep, D* gy, int gyStep, D* length, int lengthStep, float* angle, \
         int angleStep, int mask, NuqNormType norm, void* buffer) {                                \
        return nuqiGradientVector##name##_##code##_##form##R(                                      \
            src.pixels(), src.step(), gx, gxStep, gy, gyStep, length, lengthStep, angle,           \
            angleStep, src.size(), mask, norm, src.type(), border, buffer);                        \
      });
// One-channel functions take the border value as a number, three-channel ones as an array. Both
// expressions rely on the name src in EXPECT_FORM.
#define EXPECT_TYPE(name, code, T, D, side)                  \
  EXPECT_FORM(name, code, T, D, C1, 1, side, src.value()[0]) \
  EXPECT_FORM(name, code, T, D, C3C1, 3, side, src.value())
// Codes such as 8u16s aren't valid literals, but they are only pasted into names or turned into
// strings.
#define EXPECT_OPERATOR(name, side)                \
  EXPECT_TYPE(name, 8u16s, uint8_t, int16_t, side) \
  EXPECT_TYPE(name, 16s32f, int16_t, float, side)  \
  EXPECT_TYPE(name, 16u32f, uint16_t, float, side) \
  EXPECT_TYPE(name, 32f, float, float, side)

TEST(GradientVector, ComputesDerivativesLengthsAndAngles) {
  EXPECT_OPERATOR(Prewitt, 3);
  EXPECT_OPERATOR(Scharr, 3);
  EXPECT_OPERATOR(Sobel, 3);
  EXPECT_OPERATOR(Sobel, 5);
}

TEST(GradientVector, UsesTheFirstOfEquallyLongGradients) {
  // The first channel falls as much as the second one rises. The third one rises less.
  uint8_t pixels[3][5][3];
  for (auto& row : pixels) {
    for (int x = 0; x < 5; ++x) {
      // Around column 2 the first channel holds 10, 20, 30 and the second 89, 79, 69, so their x
      // derivatives are -60 and 60. The third gives only -6.
      row[x][0] = static_cast<uint8_t>(10 * x), row[x][1] = static_cast<uint8_t>(99 - 10 * x);
      row[x][2] = static_cast<uint8_t>(x);
    }
  }
  const uint8_t value[3] = {};
  int16_t gx = 0;
  uint8_t buffer[256];
  // Starts at the middle pixel, so the whole 3x3 neighbourhood lies in the array. Norm 0 is
  // expected to pass here, where no length is requested.
  EXPECT_EQ(nuqiGradientVectorPrewitt_8u16s_C3C1R(
                pixels[1][2], 15, &gx, 2, nullptr, 0, nullptr, 0, nullptr, 0, {1, 1}, nuqMask3x3, 0,
                nuqBorderInMemoryAll, value, buffer),
            nuqOk);
  EXPECT_EQ(gx, -60);

  float floats[3][5][3], value32[3] = {}, x = 0;
  // Unfolds a flat index into row, column and channel: 37 becomes row 2, column 2, channel 1.
  for (int i = 0; i < 45; ++i) floats[i / 15][i / 3 % 5][i % 3] = pixels[i / 15][i / 3 % 5][i % 3];
  EXPECT_EQ(nuqiGradientVectorPrewitt_32f_C3C1R(
                floats[1][2], 60, &x, 4, nullptr, 0, nullptr, 0, nullptr, 0, {1, 1}, nuqMask3x3, 0,
                nuqBorderInMemoryAll, value32, buffer),
            nuqOk);
  EXPECT_EQ(x, -60);
}

// After rounding, gradients that should be equally long, such as (0.1, 0.3) and (0.3, 0.1), aren't.
TEST(GradientVector, ComparesRoundedLengths) {
  // The source is one pixel larger on each side than the 40 x 30 result, enough for a 3x3 mask to
  // stay in memory.
  TestImage<float> src({42, 32}, 3), x({40, 30}, 1);
  fillReproducibly(src);
  // Reduces the pixels to 0, 0.1, 0.2 and 0.3, for example -7.6 to 0.3. So few values make
  // gradients of equal length on paper frequent.
  src.forEach([&](int column, int row, int c) {
    src.set(column, row, c, std::fmod(std::abs(std::trunc(src.at(column, row, c))), 4.0f) / 10);
  });
  // Skips one pixel of three floats and then one row. The step counts bytes, hence the casts.
  const auto* const first =
      reinterpret_cast<const float*>(reinterpret_cast<const char*>(src.pixels() + 3) + src.step());
  const float value[3] = {};
  ExactBuffer buffer(8192);
  EXPECT_EQ(nuqiGradientVectorPrewitt_32f_C3C1R(
                first, src.step(), x.pixels(), x.step(), nullptr, 0, nullptr, 0, nullptr, 0,
                x.size(), nuqMask3x3, 0, nuqBorderInMemoryAll, value, buffer.data()),
            nuqOk);
  Checksum checksum;
  checksum.add(x);
  EXPECT_EQ(checksum.value(), 8906514);
}

TEST(GradientVector, ReportsTheBufferSize) {
  // Returns the size on success and the status otherwise, and checks that a failed query leaves
  // the output at -1.
  const auto sizeOf = [](NuqSize region, NuqMaskSize mask, NuqDataType type, int channels) {
    int32_t size = -1;
    const NuqStatus status = nuqiGradientVectorGetBufferSize(region, mask, type, channels, &size);
    EXPECT_TRUE(status == nuqOk || size == -1);
    return status == nuqOk ? size : status;
  };
  EXPECT_EQ(sizeOf({640, 480}, nuqMask3x3, nuqDataType32f, 1), 12840);
  EXPECT_EQ(sizeOf({640, 480}, nuqMask5x5, nuqDataType8u, 3), 14152);
  EXPECT_EQ(sizeOf({2, 100}, nuqMask3x3, nuqDataType16s, 1), 832);
  // A larger region can need a smaller buffer: 7 x 7 lies below the limit of 8 for side 5, 8 x 8
  // doesn't. A buffer sized for one region may be too small for a smaller one.
  EXPECT_EQ(sizeOf({7, 7}, nuqMask5x5, nuqDataType8u, 1), 149);
  EXPECT_EQ(sizeOf({8, 8}, nuqMask5x5, nuqDataType8u, 1), 104);
  EXPECT_EQ(sizeOf({1 << 30, 8}, nuqMask5x5, nuqDataType8u, 1), nuqErrSizeOverflow);
  // Each of these four calls corrects one more argument, which fixes the order of the checks:
  // size, mask, data type, channels.
  EXPECT_EQ(sizeOf({0, 8}, 0, 0, 2), nuqErrSize);
  EXPECT_EQ(sizeOf({1, 8}, 0, 0, 2), nuqErrMaskSize);
  EXPECT_EQ(sizeOf({1, 8}, nuqMask3x3, 0, 2), nuqErrDataType);
  EXPECT_EQ(sizeOf({1, 8}, nuqMask3x3, nuqDataType8u, 2), nuqErrChannelCount);

  int32_t size = 0;
  const auto sobel = [&](NuqMaskSize mask, NuqNormType norm, NuqDataType src, NuqDataType dst,
                         int channels, int32_t* out) {
    return nuqiFilterSobelGetBufferSize({640, 480}, mask, norm, src, dst, channels, out);
  };
  // The null output pointer is passed from the start but has to be reported last, after mask,
  // norm, data types and channels.
  EXPECT_EQ(sobel(0, 0, nuqDataType8u, nuqDataType32f, 3, nullptr), nuqErrMaskSize);
  EXPECT_EQ(sobel(nuqMask3x3, 0, nuqDataType8u, nuqDataType32f, 3, nullptr), nuqErrBadArgument);
  EXPECT_EQ(sobel(nuqMask3x3, 2, nuqDataType8u, nuqDataType32f, 3, nullptr), nuqErrDataType);
  EXPECT_EQ(sobel(nuqMask3x3, 2, nuqDataType8u, nuqDataType16s, 3, nullptr), nuqErrChannelCount);
  EXPECT_EQ(sobel(nuqMask3x3, 2, nuqDataType8u, nuqDataType16s, 1, nullptr), nuqErrNullPointer);
  EXPECT_EQ(sobel(nuqMask3x3, 2, nuqDataType32f, nuqDataType32f, 1, &size), nuqOk);
  // The same size as the gradient vector query gives above for this region, mask and type.
  EXPECT_EQ(size, 12840);
}

// Each call has one error more than the next.
TEST(GradientVector, ChecksItsArgumentsInOrder) {
  // A step of 18 bytes makes rows of nine values, or three pixels. Offset 30 is the middle pixel
  // of the fourth row, so the successful call has neighbours on all sides.
  const uint16_t pixels[81] = {}, *const src = pixels + 30;
  float result;
  uint8_t buffer[1024];
  // After expected, the fields stand in the order in which the calls correct them, so reading down
  // the table gives the order of the checks.
  struct Arguments {
    NuqStatus expected;
    NuqBorderType border;
    const uint16_t* src;
    int srcStep;
    void* buffer;
    int gyStep, lengthStep;
    NuqNormType norm;
    int angleStep, width;
    const uint16_t* value;
    NuqMaskSize mask;
  };
  const Arguments calls[] = {
      {nuqErrBorderType, 0x105, nullptr, 0, nullptr, 3, 0, 3, 2, 0, nullptr, nuqMask5x5},
      {nuqErrBorderType, -15, nullptr, 0, nullptr, 3, 0, 3, 2, 0, nullptr, nuqMask5x5},
      {nuqErrNullPointer, 0x33, nullptr, 0, nullptr, 3, 0, 3, 2, 0, nullptr, nuqMask5x5},
      {nuqErrStep, 0x33, src, 0, nullptr, 3, 0, 3, 2, 0, nullptr, nuqMask5x5},
      {nuqErrStepAlignment, 0x33, src, 17, nullptr, 3, 0, 3, 2, 0, nullptr, nuqMask5x5},
      {nuqErrNullPointer, 0x33, src, 18, nullptr, 3, 0, 3, 2, 0, nullptr, nuqMask5x5},
      {nuqErrStepAlignment, 0x33, src, 18, buffer, 3, 0, 3, 2, 0, nullptr, nuqMask5x5},
      {nuqErrStep, 0x33, src, 18, buffer, 4, 0, 3, 2, 0, nullptr, nuqMask5x5},
      {nuqErrBadArgument, 0x33, src, 18, buffer, 4, 4, 3, 2, 0, nullptr, nuqMask5x5},
      {nuqErrStepAlignment, 0x33, src, 18, buffer, 4, 4, 2, 2, 0, nullptr, nuqMask5x5},
      {nuqErrSize, 0x33, src, 18, buffer, 4, 4, 2, 4, 0, nullptr, nuqMask5x5},
      {nuqErrNullPointer, 0x33, src, 18, buffer, 4, 4, 2, 4, 1, nullptr, nuqMask5x5},
      {nuqErrMaskSize, 0x33, src, 18, buffer, 4, 4, 2, 4, 1, pixels, nuqMask5x5},
      {nuqOk, 0x33, src, 18, buffer, 4, 4, 2, 4, 1, pixels, nuqMask3x3},
  };
  for (const Arguments& a : calls) {
    // The x result is null with a step of -1 in every call, even the successful one, so the step
    // of an unrequested result must be ignored. The other three share one float, as only the
    // status matters.
    EXPECT_EQ(nuqiGradientVectorScharr_16u32f_C3C1R(
                  a.src, a.srcStep, nullptr, -1, &result, a.gyStep, &result, a.lengthStep, &result,
                  a.angleStep, {a.width, 1}, a.mask, a.norm, a.border, a.value, a.buffer),
              a.expected);
  }
}

TEST(FilterSobel, ComputesOnlyLengths) {
  const Geometry geometry{40, 9, Placement::EndsAtGuard};
  TestImage<uint8_t> src(geometry, 1);
  TestImage<int16_t> dst(geometry, 1), expected = dst;
  uint8_t buffer[2048];
  // The negative steps stay in place while the other arguments are corrected one by one: -3 fails
  // at once for its alignment, but -2 is reported only after mask, norm and border type.
  const auto filter = [&](int dstStep, NuqMaskSize mask, NuqNormType norm, NuqBorderType type) {
    return nuqiFilterSobel_8u16s_C1R(
        src.pixels(), src.step(), dst.pixels(), dstStep, src.size(), mask, norm, type, 7, buffer);
  };
  EXPECT_EQ(filter(-3, 0, 0, nuqBorderMirror), nuqErrStepAlignment);
  EXPECT_EQ(filter(-2, 0, 0, nuqBorderMirror), nuqErrMaskSize);
  EXPECT_EQ(filter(-2, nuqMask5x5, 0, nuqBorderMirror), nuqErrBadArgument);
  EXPECT_EQ(filter(-2, nuqMask5x5, nuqNormL2, nuqBorderMirror), nuqErrBorderType);
  EXPECT_EQ(filter(-2, nuqMask5x5, nuqNormL2, nuqBorderConstant), nuqErrStep);
  // Both images began equal, so this shows that the rejected calls wrote nothing. It has to come
  // before expected is filled below.
  EXPECT_SAME_IMAGE(dst, expected);

  EXPECT_EQ(filter(dst.step(), nuqMask5x5, nuqNormL2, nuqBorderConstant), nuqOk);
  // With only the length requested, the gradient vector function serves as the reference for the
  // filter, given the same mask, norm and border value.
  EXPECT_EQ(
      nuqiGradientVectorSobel_8u16s_C1R(
          src.pixels(), src.step(), nullptr, 0, nullptr, 0, expected.pixels(), expected.step(),
          nullptr, 0, src.size(), nuqMask5x5, nuqNormL2, nuqBorderConstant, 7, buffer),
      nuqOk);
  EXPECT_SAME_IMAGE(dst, expected);
}

}  // namespace
}  // namespace nuqi::test
