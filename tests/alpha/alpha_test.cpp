/*
 * Checks alpha compositing, multiplication by alpha and colour keys against simple models computed
 * pixel by pixel. For compositing, composite gives the ideal result in long double, and nearestTo
 * turns it into the expected element, with a small tolerance around what the function returned.
 * expectComposites runs this for all operations and many image shapes, and macros feed it the
 * functions of each type and layout. Other tests pin single values, where rounding, saturation,
 * overlapping rows or the order of argument checks matter and a tolerance would hide a change.
 */
#include <nuqi/alpha.h>

#include <cfenv>
#include <cmath>

#include "tests/support/test_image.h"

namespace nuqi::test {
namespace {

// The element that stands for an alpha of 1: 255 for uint8_t, 32767 for int16_t, and 1 for floats.
// Dividing by it gives the alphas that composite expects.
template <typename T>
constexpr long double fullScale = std::is_floating_point_v<T> ? 1 : std::numeric_limits<T>::max();

// A colour and an alpha, in the precision of a long double.
struct Composite {
  // The colour keeps the scale of the elements and is already multiplied by its alpha, while the
  // alpha is relative to 1.
  long double colour, alpha;
};

// The twelve operations, for alphas from 0 to 1.
Composite composite(NuqAlphaOp code, long double a, long double alphaA, long double b,
                    long double alphaB) {
  // The first six operations take colours that aren't yet multiplied by their alphas. For
  // nuqAlphaOver with a = 200, alphaA = 0.7, b = 100 and alphaB = 0.3, the products are 140 and
  // 30, and the colour is 140 + 0.3 * 30 = 149. The premultiplied form takes 200 and 100 as they
  // are and gives 230.
  if (code < nuqAlphaOverPremultiplied) a *= alphaA, b *= alphaB;
  // Relies on the premultiplied operations following the others in the same order, six codes
  // later. The default case is the sum, nuqAlphaPlus and its premultiplied form.
  switch (code % 6) {
    case nuqAlphaOver:
      return {a + (1 - alphaA) * b, alphaA + (1 - alphaA) * alphaB};
    case nuqAlphaIn:
      return {a * alphaB, alphaA * alphaB};
    case nuqAlphaOut:
      return {a * (1 - alphaB), alphaA * (1 - alphaB)};
    case nuqAlphaAtop:
      return {a * alphaB + (1 - alphaA) * b, alphaB};
    case nuqAlphaXor:
      return {a * (1 - alphaB) + (1 - alphaA) * b, alphaA * (1 - alphaB) + (1 - alphaA) * alphaB};
    default:
      return {a + b, alphaA + alphaB};
  }
}

// Accepts a value that is close enough to the ideal one: next to a half, integers can miss the
// nearest one by 1, and floats can differ in their last bits.
template <typename T>
T nearestTo(long double ideal, T found, long double largest) {
  // An accepted value is returned as it was found, so that the exact comparison of images
  // afterwards succeeds. Otherwise the ideal value is returned, and the failure shows what was
  // expected.
  if constexpr (std::is_floating_point_v<T>) {
    return std::abs(found - ideal) <= largest * 1e-6L ? found : static_cast<T>(ideal);
  } else {
    // Clamping comes first, since the functions saturate: an ideal of 300 is compared as 255 for
    // uint8_t, so 254 is still accepted and 253 is not.
    const long double value = std::clamp<long double>(
        ideal, std::numeric_limits<T>::min(), std::numeric_limits<T>::max());
    return std::abs(found - value) <= 1 ? found : static_cast<T>(std::rint(value));
  }
}

// Random colours, and from channel firstAlpha on alphas within their range.
template <typename T>
TestImage<T> withAlphas(const Geometry& geometry, int channels, int firstAlpha) {
  TestImage<T> image(geometry, channels);
  image.forEach([&](int x, int y, int c) {
    // If firstAlpha equals the number of channels, no channel is changed, and the image holds
    // nothing but random colours.
    if (c < firstAlpha) return;
    const T value = image.at(x, y, c);
    // Adding 1 before the sign changes keeps the lowest integer in range: for int16_t, -32768
    // becomes 32767 and -1 becomes 0. A plain negation of -32768 wouldn't fit.
    image.set(x, y, c,
              std::is_floating_point_v<T> ? static_cast<T>(std::fabs(value) / 1000)
                                          : static_cast<T>(value < 0 ? -(value + 1) : value));
  });
  return image;
}

// Several widths lie at or next to powers of two, so that code working on blocks of elements also
// meets rows with leftovers.
const std::vector<int> widths = {1, 2, 3, 4, 7, 9, 16, 33};

// Calls run(dst, src1, src2, code), and expects about ideal(code, src1, src2, x, y, channel).
template <typename T>
void expectComposites(
    const std::string& name, int channels, int firstAlpha, int processed,
    Callable<NuqStatus(TestImage<T>&, const TestImage<T>&, const TestImage<T>&, NuqAlphaOp)> run,
    Callable<long double(NuqAlphaOp, const TestImage<T>&, const TestImage<T>&, int x, int y, int c)>
        ideal) {
  // This function must return void, because the ASSERT macros leave it with a plain return at the
  // first failure.
  for (const Geometry& geometry : geometries(widths)) {
    const auto src1 = withAlphas<T>(geometry, channels, firstAlpha);
    const auto src2 = withAlphas<T>(geometry, channels, firstAlpha);
    // The codes 0 to 5 are the plain operations and 6 to 11 their premultiplied forms, the range
    // that composite can model.
    for (NuqAlphaOp code = 0; code < 12; ++code) {
      const std::string call = name + ", operation " + std::to_string(code);
      // The expected image starts as a copy of the destination before the call. Channels from
      // `processed` on are never set in it, so the final comparison also proves that the function
      // left them alone.
      TestImage<T> dst(geometry, channels), expected = dst;
      ASSERT_EQ(run(dst, src1, src2, code), nuqOk) << call;
      expected.forEach(
          [&](int x, int y, int c) {
            const long double value = ideal(code, src1, src2, x, y, c);
            // The tolerance for floats follows the size of the operands, not that of the result,
            // as terms may nearly cancel. The added 1 keeps it above zero for operands of 0.
            // Integers don't use it.
            const long double largest = 1 + std::abs(static_cast<long double>(src1.at(x, y, c))) +
                                        std::abs(static_cast<long double>(src2.at(x, y, c)));
            expected.set(x, y, c, nearestTo<T>(value, dst.at(x, y, c), largest));
          },
          processed);
      ASSERT_SAME_IMAGE(dst, expected) << call << ", " << geometry;
    }
  }
}

// Each pixel brings its own alpha in channel 3, and all four channels are written. The in-place
// function overwrites its second source, so it gets a copy, and must agree with the other function
// to the last bit, without the tolerance of nearestTo. The outer lambda returns a status and so
// can't use ASSERT_EQ itself, but the inner one, which returns nothing, can.
#define EXPECT_PIXELS(type, T)                                                                   \
  expectComposites<T>(                                                                           \
      "AC4 " #type, 4, 3, 4,                                                                     \
      [](auto& dst, auto& src1, auto& src2, NuqAlphaOp code) {                                   \
        TestImage<T> inPlace = src2;                                                             \
        EXPECT_EQ(nuqiAlphaComp_##type##_AC4IR(src1.pixels(), src1.step(), inPlace.pixels(),     \
                                               inPlace.step(), inPlace.size(), code),            \
                  nuqOk);                                                                        \
        const NuqStatus status = nuqiAlphaComp_##type##_AC4R(                                    \
            src1.pixels(), src1.step(), src2.pixels(), src2.step(), dst.pixels(), dst.step(),    \
            dst.size(), code);                                                                   \
        dst.forEach([&](int x, int y, int c) {                                                   \
          ASSERT_EQ(dst.at(x, y, c), inPlace.at(x, y, c));                                       \
        });                                                                                      \
        return status;                                                                           \
      },                                                                                         \
      [](NuqAlphaOp code, auto& src1, auto& src2, int x, int y, int c) {                         \
        const Composite result =                                                                 \
            composite(code, src1.at(x, y, c), src1.at(x, y, 3) / fullScale<T>, src2.at(x, y, c), \
                      src2.at(x, y, 3) / fullScale<T>);                                          \
        return c == 3 ? result.alpha * fullScale<T> : result.colour;                             \
      })
// These images consist of alphas alone, hence firstAlpha is 0. The model gets colours of 0, which
// don't influence the alpha that is compared.
#define EXPECT_ALPHAS(type, T)                                                                     \
  expectComposites<T>(                                                                             \
      "AC1 " #type, 1, 0, 1,                                                                       \
      [](auto& dst, auto& src1, auto& src2, NuqAlphaOp code) {                                     \
        return nuqiAlphaComp_##type##_AC1R(src1.pixels(), src1.step(), src2.pixels(), src2.step(), \
                                           dst.pixels(), dst.step(), dst.size(), code);            \
      },                                                                                           \
      [](NuqAlphaOp code, auto& src1, auto& src2, int x, int y, int) {                             \
        return fullScale<T> *                                                                      \
               composite(code, 0, src1.at(x, y) / fullScale<T>, 0, src2.at(x, y) / fullScale<T>)   \
                   .alpha;                                                                         \
      })
// The alphas are the same for the whole image, so firstAlpha is 4, past the last channel, and all
// channels hold random colours. Conversion to T truncates: 0.7 of 255 is 178.5 and becomes 178.
// The model therefore divides a1 and a2 by the full scale again and doesn't use 0.7 itself. The
// two destinations are compared in the processed channels only, since the others still hold what
// they held before, which differs between dst and the copy of src2.
#define EXPECT_CONSTANTS(type, T, layout)                                                     \
  for (auto [alpha1, alpha2] : {std::pair{0.7, 0.3}, {1.0, 0.5}, {0.0, 1.0}}) {               \
    const T a1 = static_cast<T>(alpha1 * fullScale<T>),                                       \
            a2 = static_cast<T>(alpha2 * fullScale<T>);                                       \
    expectComposites<T>(                                                                      \
        "constants " #type #layout, layout.channels, 4, layout.processed,                     \
        [=](auto& dst, auto& src1, auto& src2, NuqAlphaOp code) {                             \
          TestImage<T> inPlace = src2;                                                        \
          EXPECT_EQ(nuqiAlphaCompC_##type##_##layout##IR(                                     \
                        src1.pixels(), src1.step(), a1, inPlace.pixels(), inPlace.step(), a2, \
                        inPlace.size(), code),                                                \
                    nuqOk);                                                                   \
          const NuqStatus status = nuqiAlphaCompC_##type##_##layout##R(                       \
              src1.pixels(), src1.step(), a1, src2.pixels(), src2.step(), a2, dst.pixels(),   \
              dst.step(), dst.size(), code);                                                  \
          dst.forEach(                                                                        \
              [&](int x, int y, int c) { ASSERT_EQ(dst.at(x, y, c), inPlace.at(x, y, c)); },  \
              layout.processed);                                                              \
          return status;                                                                      \
        },                                                                                    \
        [=](NuqAlphaOp code, auto& src1, auto& src2, int x, int y, int c) {                   \
          return composite(code, src1.at(x, y, c), a1 / fullScale<T>, src2.at(x, y, c),       \
                           a2 / fullScale<T>)                                                 \
              .colour;                                                                        \
        });                                                                                   \
  }

// Pixels with colours and images of alphas alone are separate functions, which may round
// differently, so both are run for all six types.
TEST(AlphaComposite, ComputesAllOperations) {
  EXPECT_PIXELS(8u, uint8_t);
  EXPECT_PIXELS(16u, uint16_t);
  EXPECT_PIXELS(16s, int16_t);
  EXPECT_PIXELS(32s, int32_t);
  EXPECT_PIXELS(32u, uint32_t);
  EXPECT_PIXELS(32f, float);
  EXPECT_ALPHAS(8u, uint8_t);
  EXPECT_ALPHAS(16u, uint16_t);
  EXPECT_ALPHAS(16s, int16_t);
  EXPECT_ALPHAS(32s, int32_t);
  EXPECT_ALPHAS(32u, uint32_t);
  EXPECT_ALPHAS(32f, float);
}

TEST(AlphaComposite, AcceptsConstantAlphas) {
  EXPECT_CONSTANTS(8u, uint8_t, C1);
  EXPECT_CONSTANTS(8u, uint8_t, C3);
  EXPECT_CONSTANTS(8u, uint8_t, C4);
  EXPECT_CONSTANTS(8u, uint8_t, AC4);
  EXPECT_CONSTANTS(16u, uint16_t, C1);
  EXPECT_CONSTANTS(16u, uint16_t, C3);
  EXPECT_CONSTANTS(16u, uint16_t, C4);
  EXPECT_CONSTANTS(16u, uint16_t, AC4);
  EXPECT_CONSTANTS(16s, int16_t, C1);
  EXPECT_CONSTANTS(32s, int32_t, C1);
  EXPECT_CONSTANTS(32u, uint32_t, C1);
  EXPECT_CONSTANTS(32f, float, C1);
}

// Four planes with a single row or column.
template <typename T>
struct Planes {
  // The pointers are taken from the vectors when an object is initialised from its lists. A copy
  // of the object copies the pointers as they are, so they still lead to the rows of the object it
  // was copied from, which has to outlive the copy.
  std::vector<T> rows[4];
  T* pointers[4] = {rows[0].data(), rows[1].data(), rows[2].data(), rows[3].data()};
  // Gives the planes as sources, whose elements can't be changed through the pointers; `pointers`
  // itself serves as a destination.
  const T* const* constants() const { return pointers; }
};

// The last bit of these results depends on how each step is rounded.
TEST(AlphaComposite, KeepsItsRounding) {
  // Plane 0 holds the colour and plane 3 the alpha of interest. The exact colour is (127 * 254 *
  // 128 + 1 * 127 * 1) / 65025, about 63.501, which would round to 64. The function rounds in
  // between and gives 63, a difference that nearestTo would accept either way.
  Planes<uint8_t> above{{{127}, {1}, {200}, {254}}}, below{{{1}, {229}, {100}, {127}}};
  Planes<uint8_t> result{{{0}, {0}, {0}, {0}}};
  EXPECT_EQ(nuqiAlphaComp_8u_AP4R(above.constants(), 1, below.constants(), 1, result.pointers, 1,
                                  {1, 1}, nuqAlphaXor),
            nuqOk);
  EXPECT_EQ(result.rows[0][0], 63);
  EXPECT_EQ(result.rows[3][0], 128);

  // Here the exact value is 65534 * 52979 / 65535 * 32768 / 65535, about 26489.49999. It lies just
  // below the half, yet the expected result is 26490.
  Planes<uint16_t> wideAbove{{{65534}, {0}, {0}, {52979}}}, wideBelow{{{4429}, {0}, {0}, {32767}}};
  EXPECT_EQ(
      nuqiAlphaComp_16u_AP4IR(wideAbove.constants(), 2, wideBelow.pointers, 2, {1, 1}, nuqAlphaOut),
      nuqOk);
  EXPECT_EQ(wideBelow.rows[0][0], 26490);

  // With a second alpha of 0, the ideal result is -5 itself. The expected -4 pins how a negative
  // alpha is rounded on the way.
  const int32_t minusFive = -5, zero = 0;
  int32_t alpha;
  EXPECT_EQ(nuqiAlphaComp_32s_AC1R(&minusFive, 4, &zero, 4, &alpha, 4, {1, 1}, nuqAlphaOut), nuqOk);
  EXPECT_EQ(alpha, -4);

  // Both calls combine the same two alphas, for which the exact result is 2 * 32768 * 32767 /
  // 65535, just below 32767.5. The function for four channels gives 32768 and the one for single
  // alphas 32767, so the two can't share their arithmetic without changing results.
  const uint16_t half[4] = {0, 0, 0, 32768};
  uint16_t pixel[4];
  EXPECT_EQ(nuqiAlphaComp_16u_AC4R(half, 8, half, 8, pixel, 8, {1, 1}, nuqAlphaXor), nuqOk);
  EXPECT_EQ(pixel[3], 32768);
  EXPECT_EQ(nuqiAlphaComp_16u_AC1R(half + 3, 2, half + 3, 2, pixel, 2, {1, 1}, nuqAlphaXor), nuqOk);
  EXPECT_EQ(pixel[0], 32767);
}

// Alphas out of range give products that need all 32 or 64 bits.
TEST(AlphaComposite, SaturatesWithTheLowestAlpha) {
  // An alpha of -32768 stands for about -1.00003, so the factor 1 - alphaA is about 2.00003. The
  // ideal colour is near -32768 - 65537 = -98305 and has to saturate.
  const int16_t lowest[4] = {-32768, -32768, -32768, -32768};
  int16_t pixel[4];
  EXPECT_EQ(
      nuqiAlphaComp_16s_AC4R(lowest, 8, lowest, 8, pixel, 8, {1, 1}, nuqAlphaOverPremultiplied),
      nuqOk);
  EXPECT_EQ(pixel[0], -32768);
  // The same with 32 bits: the ideal is about three times the lowest integer.
  const int32_t low = std::numeric_limits<int32_t>::min();
  int32_t element;
  EXPECT_EQ(nuqiAlphaCompC_32s_C1R(
                &low, 4, low, &low, 4, low, &element, 4, {1, 1}, nuqAlphaOverPremultiplied),
            nuqOk);
  EXPECT_EQ(element, low);
  // Callers may have unmasked the exception for conversions out of range.
  const int32_t pixels[4] = {low, low, low, low};
  int32_t result[4];
  // Clears flags that earlier code may have left, so that the test below sees those of this call
  // alone. The ideal colours are near 3 * 2^31 and the ideal alphas near -3 * 2^31, so a direct
  // conversion to int32_t would raise FE_INVALID at both ends of the range.
  std::feclearexcept(FE_ALL_EXCEPT);
  EXPECT_EQ(
      nuqiAlphaComp_32s_AC4R(pixels, 16, pixels, 16, result, 16, {1, 1}, nuqAlphaOver), nuqOk);
  EXPECT_EQ(std::fetestexcept(FE_INVALID), 0);
}

TEST(AlphaComposite, FollowsTheCallersRoundingMode) {
  // The alpha is 2^30 / (2^31 - 1), slightly more than a half, so the ideal sum is slightly below
  // -2.5. Rounding down gives -3 and rounding towards zero gives -2. To the nearest would also be
  // -3, so it is the second result that shows that the mode is followed.
  const int32_t above = -5, below = 0, half = 1 << 30;
  const auto [down, towardsZero] = [&] {
    int32_t results[2];
    for (int i = 0; i < 2; ++i) {
      std::fesetround(i == 0 ? FE_DOWNWARD : FE_TOWARDZERO);
      nuqiAlphaCompC_32s_C1R(
          &above, 4, half, &below, 4, half, &results[i], 4, {1, 1}, nuqAlphaPlus);
    }
    // The mode belongs to the whole thread, so it is reset before the expectations and later tests
    // run.
    std::fesetround(FE_TONEAREST);
    return std::pair(results[0], results[1]);
  }();
  EXPECT_EQ(down, -3);
  EXPECT_EQ(towardsZero, -2);
}

TEST(AlphaComposite, ProcessesSingleChannelsFromLeftToRight) {
  // Copies the alphas of the lower image some elements further on, so that the first ones repeat
  // throughout the row.
  for (int distance : {1, 13}) {
    // The row is longer than the image by the distance, because the destination starts that far
    // into the lower image.
    std::vector<int16_t> row(20 + distance), expected = row;
    for (int i = 0; i < 20; ++i) row[i] = static_cast<int16_t>(i + 1);
    // With a distance of 13, the elements 13 to 25 repeat 1 to 13, and the elements 26 to 32 read
    // what was just written and get 1 to 7. With a distance of 1, each element takes the one
    // written right before it, so the whole row becomes 1. Reading a block ahead of the writes
    // would show the old values instead.
    for (int i = 0; i < 20 + distance; ++i) expected[i] = static_cast<int16_t>(i % distance + 1);
    // The upper image must be a separate copy, as the call overwrites `row`. Its values don't
    // matter, since nuqAlphaAtop keeps the lower alpha.
    const std::vector<int16_t> src = row;
    EXPECT_EQ(nuqiAlphaComp_16s_AC1R(
                  src.data(), 40, row.data(), 40, row.data() + distance, 40, {20, 1}, nuqAlphaAtop),
              nuqOk);
    EXPECT_EQ(row, expected);
  }
}

TEST(AlphaComposite, ChecksItsArgumentsInOrder) {
  uint8_t pixel[4] = {};
  const auto call = [&](uint8_t* dst, int width, NuqAlphaOp code) {
    return nuqiAlphaComp_8u_AC4R(pixel, 4, pixel, 4, dst, 4, {width, 1}, code);
  };
  // Each of these calls also has the faults of the ones after it, so the status tells which check
  // comes first: pointers, then the size, then the operation. The code 12 is the first one past
  // the last operation, and -1 the last one before the first.
  EXPECT_EQ(call(nullptr, 0, 12), nuqErrNullPointer);
  EXPECT_EQ(call(pixel, 0, 12), nuqErrSize);
  EXPECT_EQ(call(pixel, 1, 12), nuqErrAlphaOp);
  EXPECT_EQ(call(pixel, 1, -1), nuqErrAlphaOp);
  Planes<uint8_t> planes{{{1}, {1}, {1}, {1}}}, incomplete = planes;
  // Just the last of the four planes is missing, so it isn't enough for the function to look at
  // the array and its first pointer.
  incomplete.pointers[3] = nullptr;
  EXPECT_EQ(nuqiAlphaCompC_8u_AP4R(planes.constants(), 1, 9, incomplete.constants(), 1, 9,
                                   planes.pointers, 1, {1, 1}, 0),
            nuqErrNullPointer);
}

// ---- Multiplication by alpha -------------------------------------------------------------------

template <typename T>
T product(T a, T alpha) {
  // The double holds the products of 8-bit and 16-bit elements exactly. The full scale is odd for
  // these types, so a quotient never falls on a half, and the rule for ties doesn't matter.
  return static_cast<T>(std::rint(static_cast<double>(a) * alpha / std::numeric_limits<T>::max()));
}

// Takes `alpha` and `isAlpha` from the scope in which it is expanded. A channel marked as alpha is
// expected to become the constant itself instead of being multiplied by it.
#define EXPECT_MULTIPLIED(type, T, layout)                                          \
  expectElements<T, T>(                                                             \
      {layout.channels, layout.channels, #type #layout},                            \
      [=](int c, T a) { return isAlpha[c] ? alpha : product<T>(a, alpha); },        \
      [=](auto& dst, auto& src) {                                                   \
        return nuqiAlphaPremulC_##type##_##layout##R(                               \
            src.pixels(), src.step(), alpha, dst.pixels(), dst.step(), dst.size()); \
      })
// All images start equal, so the fourth channel has to keep its value, whether the function copies
// it or leaves it out. The in-place call comes last because it overwrites the source. In the
// blocks below, alpha is a third of the full scale, 85 for uint8_t, so a product is a / 3 rounded.
// C4 multiplies its fourth channel like the others, while AC4 replaces it by alpha.
#define EXPECT_PREMULTIPLIED(type, T)                                                             \
  for (const Geometry& geometry : geometries(widths)) {                                           \
    TestImage<T> image(geometry, 4), expected = image, dst = image;                               \
    expected.forEach(                                                                             \
        [&](int x, int y, int c) {                                                                \
          expected.set(x, y, c, product<T>(image.at(x, y, c), image.at(x, y, 3)));                \
        },                                                                                        \
        3);                                                                                       \
    EXPECT_EQ(nuqiAlphaPremul_##type##_AC4R(                                                      \
                  image.pixels(), image.step(), dst.pixels(), dst.step(), dst.size()),            \
              nuqOk);                                                                             \
    ASSERT_SAME_IMAGE(dst, expected) << #type << ", " << geometry;                                \
    EXPECT_EQ(nuqiAlphaPremul_##type##_AC4IR(image.pixels(), image.step(), image.size()), nuqOk); \
    ASSERT_SAME_IMAGE(image, expected) << #type << " in place, " << geometry;                     \
  }                                                                                               \
  {                                                                                               \
    const T alpha = std::numeric_limits<T>::max() / 3;                                            \
    const bool isAlpha[4] = {};                                                                   \
    EXPECT_MULTIPLIED(type, T, C1);                                                               \
    EXPECT_MULTIPLIED(type, T, C3);                                                               \
    EXPECT_MULTIPLIED(type, T, C4);                                                               \
  }                                                                                               \
  {                                                                                               \
    const T alpha = std::numeric_limits<T>::max() / 3;                                            \
    const bool isAlpha[4] = {false, false, false, true};                                          \
    EXPECT_MULTIPLIED(type, T, AC4);                                                              \
  }

TEST(AlphaPremultiply, RoundsToNearest) {
  EXPECT_PREMULTIPLIED(8u, uint8_t);
  EXPECT_PREMULTIPLIED(16u, uint16_t);
}

// In the first call, the alphas come from the last plane: 50 * 128 / 255 is 25.1 and gives 25, and
// the alpha 255 leaves 100 as it is.
TEST(AlphaPremultiply, TreatsTheFourthPlaneAsAlpha) {
  // Planes with a single column.
  const Planes<uint8_t> src{{{200, 1}, {100, 1}, {50, 100}, {128, 255}}};
  Planes<uint8_t> dst{{{0, 0}, {0, 0}, {0, 0}, {0, 0}}};
  const auto expectLast = [&](std::vector<uint8_t> colours, std::vector<uint8_t> alphas) {
    EXPECT_EQ(dst.rows[2], colours);
    EXPECT_EQ(dst.rows[3], alphas);
  };
  EXPECT_EQ(nuqiAlphaPremul_8u_AP4R(src.constants(), 1, dst.pointers, 1, {1, 2}), nuqOk);
  expectLast({25, 100}, {128, 255});
  // The constant replaces the fourth plane. The products 25 * 254 / 255 = 24.9 and 100 * 254 / 255
  // = 99.6 round back to 25 and 100, where truncation would give 24 and 99.
  EXPECT_EQ(nuqiAlphaPremulC_8u_AP4IR(254, dst.pointers, 1, {1, 2}), nuqOk);
  expectLast({25, 100}, {254, 254});
}

// ---- Colour keys -------------------------------------------------------------------------------

#define EXPECT_KEYED(type, T, layout, key)                                                         \
  for (const Geometry& geometry : topDownGeometries()) {                                           \
    TestImage<T> src1(geometry, layout.channels), src2(geometry, layout.channels),                 \
        dst(geometry, layout.channels);                                                            \
    src1.fillWith({1, 2, 3, 4, 1, 2, 3, 5, 4, 2, 3, 4, 9});                                        \
    const T keys[4] = {1, 2, 3, 4};                                                                \
    TestImage<T> expected = dst;                                                                   \
    expected.forEach([&](int x, int y, int c) {                                                    \
      bool isKey = true;                                                                           \
      for (int i = 0; i < layout.channels; ++i) isKey &= src1.at(x, y, i) == keys[i];              \
      expected.set(x, y, c, isKey ? src2.at(x, y, c) : src1.at(x, y, c));                          \
    });                                                                                            \
    EXPECT_EQ(nuqiCompColorKey_##type##_##layout##R(                                               \
                  src1.pixels(), src1.step(), src2.pixels(), src2.step(), dst.pixels(),            \
                  dst.step(), dst.size(), key),                                                    \
              nuqOk);                                                                              \
    ASSERT_SAME_IMAGE(dst, expected) << #type #layout << ", " << geometry;                         \
    EXPECT_EQ(nuqiCompColorKey_##type##_##layout##R(                                               \
                  src1.pixels(), src1.step(), src2.pixels(), src2.step(), src2.pixels(),           \
                  src2.step(), src2.size(), key),                                                  \
              nuqOk);                                                                              \
    src2.forEach([&](int x, int y, int c) { ASSERT_EQ(src2.at(x, y, c), expected.at(x, y, c)); }); \
  }
// The functions for one channel take the key by value, the others take a pointer. The name `keys`
// is resolved inside EXPECT_KEYED, which declares that array.
#define EXPECT_KEYED_TYPE(type, T)    \
  EXPECT_KEYED(type, T, C1, keys[0]); \
  EXPECT_KEYED(type, T, C3, keys);    \
  EXPECT_KEYED(type, T, C4, keys)

TEST(ColorKey, TakesTheSecondImageWhereTheFirstHasTheKey) {
  EXPECT_KEYED_TYPE(8u, uint8_t);
  EXPECT_KEYED_TYPE(16u, uint16_t);
  EXPECT_KEYED_TYPE(16s, int16_t);
  uint8_t pixel[3] = {};
  // The step of 0 and the width of 0 are wrong as well, but the missing key is reported first,
  // then the size, and the step last.
  EXPECT_EQ(
      nuqiCompColorKey_8u_C3R(pixel, 3, pixel, 3, pixel, 0, {0, 1}, nullptr), nuqErrNullPointer);
  EXPECT_EQ(nuqiCompColorKey_8u_C3R(pixel, 3, pixel, 3, pixel, 0, {0, 1}, pixel), nuqErrSize);
  EXPECT_EQ(nuqiCompColorKey_8u_C3R(pixel, 3, pixel, 3, pixel, 0, {1, 1}, pixel), nuqErrStep);
}

TEST(ColorKey, CompositesTheOtherPixels) {
  // This function takes the six plain operations, not the premultiplied ones, as the last check of
  // the test shows.
  for (NuqAlphaOp code = 0; code < 6; ++code) {
    for (const Geometry& geometry : geometries(widths)) {
      TestImage<uint8_t> src1(geometry, 4), src2(geometry, 4), dst(geometry, 4), expected = dst;
      // Besides the key, the values hold near misses that differ from it in the first or the
      // fourth channel alone, so a comparison that leaves out a channel is noticed.
      src1.fillWith({200, 100, 9, 7, 200, 100, 9, 8, 30, 100, 9, 7, 3});
      const uint8_t key[4] = {200, 100, 9, 7};
      EXPECT_EQ(
          nuqiAlphaCompColorKey_8u_AC4R(src1.pixels(), src1.step(), 180, src2.pixels(), src2.step(),
                                        90, dst.pixels(), dst.step(), dst.size(), key, code),
          nuqOk);
      // The key is compared in all four channels, but results are expected in the first three. The
      // fourth keeps what the destination held before the call.
      expected.forEach(
          [&](int x, int y, int c) {
            const uint8_t a = src1.at(x, y, c), b = src2.at(x, y, c);
            bool isKey = true;
            for (int i = 0; i < 4; ++i) isKey &= src1.at(x, y, i) == key[i];
            const long double ideal = composite(code, a, 180 / 255.0L, b, 90 / 255.0L).colour;
            // Where the key matches, the second image is taken unchanged, without its alpha of 90.
            // The last argument, 0, has no effect for integers.
            expected.set(x, y, c, isKey ? b : nearestTo<uint8_t>(ideal, dst.at(x, y, c), 0));
          },
          3);
      ASSERT_SAME_IMAGE(dst, expected) << "operation " << code << ", " << geometry;
    }
  }
  uint8_t pixel[4] = {};
  // The code 6, nuqAlphaOverPremultiplied, is accepted by the functions without a key but not by
  // this one.
  EXPECT_EQ(nuqiAlphaCompColorKey_8u_AC4R(pixel, 4, 1, pixel, 4, 1, pixel, 4, {1, 1}, pixel, 6),
            nuqErrAlphaOp);
}

}  // namespace
}  // namespace nuqi::test
