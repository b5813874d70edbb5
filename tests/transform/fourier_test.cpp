/*
 * Checks the Fourier transforms of complex and real images for two families of functions: FFTs,
 * whose sizes are powers of two, and DFTs of any length. Fft and Dft give both the same interface,
 * so templates such as Transform, expectComplex and expectReal run unchanged on either. Transform
 * queries the sizes, initialises a spec and runs the calls, while Spectrum supplies the reference
 * by definition. Other tests repeat the exact arithmetic in scalar code, pin checksums, and
 * compare the internal plans with the reported sizes. The last ones fix how invalid arguments are
 * refused.
 */
#include <nuqi/fourier.h>

#include <cmath>
#include <complex>
#include <memory>

#include "tests/support/checksum.h"
#include "tests/support/exact_buffer.h"
#include "tests/support/many_sizes.h"
#include "tests/support/spec_content.h"
#include "tests/support/test_image.h"
#include "tests/support/traps.h"
#include "transform/fourier_image.h"
#include "transform/fourier_sizes.h"

namespace nuqi::test {
namespace {

using Complex = std::complex<double>;

// ---- Both families under the same names --------------------------------------------------------

#define FAMILY(Name, name)                                                                    \
  struct Name {                                                                               \
    static constexpr auto forward = nuqi##name##Fwd_CToC_32fc_C1R;                            \
    static constexpr auto inverse = nuqi##name##Inv_CToC_32fc_C1R;                            \
    static constexpr auto pack = nuqi##name##Fwd_RToPack_32f_C1R;                             \
    static constexpr auto unpack = nuqi##name##Inv_PackToR_32f_C1R;                           \
    static NuqStatus getSizes(bool isReal, NuqSize size, int flag, int* bytes);               \
    static NuqStatus init(bool isReal, NuqSize size, int flag, void* spec, uint8_t* scratch); \
  };
// The second argument is pasted into the names of the library functions, so Fft::pack is
// nuqiFFTFwd_RToPack_32f_C1R. The two static functions are only declared by the macro and defined
// below, because their signatures in the library differ.
FAMILY(Fft, FFT)
FAMILY(Dft, DFT)

// The sizes of FFTs are given by their orders, which are exponents of two.
NuqStatus Fft::getSizes(bool isReal, NuqSize order, int flag, int* bytes) {
  const auto query = isReal ? nuqiFFTGetSize_R_32f : nuqiFFTGetSize_C_32fc;
  return query(order.width, order.height, flag, nuqHintNone, bytes, bytes + 1, bytes + 2);
}
NuqStatus Fft::init(bool isReal, NuqSize order, int flag, void* spec, uint8_t* scratch) {
  const auto init = isReal ? nuqiFFTInit_R_32f : nuqiFFTInit_C_32fc;
  return init(order.width, order.height, flag, nuqHintNone, spec, scratch);
}
// Takes the lengths themselves: an image of 8 x 4 pixels is {8, 4} here but {3, 2} for Fft.
NuqStatus Dft::getSizes(bool isReal, NuqSize size, int flag, int* bytes) {
  const auto query = isReal ? nuqiDFTGetSize_R_32f : nuqiDFTGetSize_C_32fc;
  return query(size, flag, nuqHintNone, bytes, bytes + 1, bytes + 2);
}
NuqStatus Dft::init(bool isReal, NuqSize size, int flag, void* spec, uint8_t* scratch) {
  const auto init = isReal ? nuqiDFTInit_R_32f : nuqiDFTInit_C_32fc;
  return init(size, flag, nuqHintNone, spec, scratch);
}

// A spec and a work buffer of exactly the reported sizes, at odd addresses. The scratch memory is
// freed after the initialisation.
template <typename Family>
class Transform {
 public:
  // For Fft, size holds the orders. By default nothing is scaled, which is what Spectrum computes.
  Transform(bool isReal, NuqSize size, int flag = nuqFftNoDivide) {
    int bytes[3] = {};
    EXPECT_EQ(Family::getSizes(isReal, size, flag, bytes), nuqOk);
    spec_ = std::make_unique<ExactBuffer>(bytes[0]);
    ExactBuffer scratch(bytes[1]);
    // The offset of 1 must match that of spec(), as later calls look for the spec at this address.
    // Null stands for scratch memory that isn't needed.
    EXPECT_EQ(Family::init(isReal, size, flag, spec_->data() + 1,
                           bytes[1] > 0 ? scratch.data() + 1 : nullptr),
              nuqOk);
    work_ = std::make_unique<ExactBuffer>(bytes[2]);
  }

  const void* spec() const { return spec_->data() + 1; }
  uint8_t* work() const { return work_->data() + 1; }

  // Calls one of the family's functions.
  template <typename Call, typename T>
  void run(Call call, const TestImage<T>& src, TestImage<T>& dst) const {
    using Element =
        std::conditional_t<std::is_invocable_v<Call, const NuqComplex32f*, int, NuqComplex32f*, int,
                                               const void*, uint8_t*>,
                           NuqComplex32f, float>;
    // The signature of the call decides how the floats are seen: for complex functions, the two
    // channels of a pixel are the real and the imaginary part of one number.
    EXPECT_EQ(call(reinterpret_cast<const Element*>(src.pixels()), src.step(),
                   reinterpret_cast<Element*>(dst.pixels()), dst.step(), spec(), work()),
              nuqOk);
  }

 private:
  std::unique_ptr<ExactBuffer> spec_, work_;
};

// ---- The rule in scalar code -------------------------------------------------------------------

// The spectrum of an image by definition, in double precision: first along the rows, then down the
// columns.
class Spectrum {
 public:
  // The sign is that of the exponent: -1 for forward transforms and 1 for inverse ones.
  template <typename At>
  Spectrum(NuqSize size, double sign, At pixel)
      : width_(size.width), height_(size.height), values_(width_ * height_) {
    for (int64_t y = 0; y < height_; ++y) {
      for (int64_t x = 0; x < width_; ++x) values_[y * width_ + x] = pixel(x, y);
    }
    // The energy has to be summed now, since the transforms below replace the pixels by the
    // spectrum.
    for (const Complex& value : values_) norm_ += std::norm(value);
    for (int64_t y = 0; y < height_; ++y) transform(y * width_, 1, width_, sign);
    for (int64_t x = 0; x < width_; ++x) transform(x, width_, height_, sign);
  }

  Complex at(int64_t u, int64_t v) const { return values_[v * width_ + u]; }

  // A value of the packed spectrum of a real image.
  double packedAt(int64_t x, int64_t y) const {
    if (x == 0 || (width_ % 2 == 0 && x == width_ - 1)) {
      const Complex value = at(x == 0 ? 0 : width_ / 2, (y + 1) / 2);
      return y == 0 || y % 2 == 1 ? value.real() : value.imag();
    }
    // In the other columns, pairs of neighbours form one number. For width 5, columns 1 and 2 hold
    // frequency 1, and columns 3 and 4 frequency 2.
    const Complex value = at((x + 1) / 2, y);
    return x % 2 == 1 ? value.real() : value.imag();
  }

  // The error that single precision can cause in a spectrum that is not scaled.
  double tolerance() const {
    // Without scaling, the mean square of the spectrum equals the energy of the pixels, so an
    // element is typically about sqrt(norm_) large. The error grows slowly with the number of
    // passes, hence the logarithm.
    return 10 * 0x1p-24 * std::sqrt(norm_ * (1 + std::log2(width_ * height_)));
  }

 private:
  // Transforms one line whose elements lie step apart, so the same code serves rows, with step 1,
  // and columns, with step width_.
  void transform(int64_t first, int64_t step, int64_t length, double sign) {
    std::vector<Complex> roots(length), results(length);
    for (int64_t n = 0; n < length; ++n) roots[n] = std::polar(1.0, sign * 2 * M_PI * n / length);
    for (int64_t k = 0; k < length; ++k) {
      for (int64_t n = 0; n < length; ++n) {
        // The waves repeat after length elements, so the integer remainder picks the exact root:
        // for length 5, n = 3 and k = 4, this is 12 % 5 = 2. The results need their own vector,
        // because each of them depends on all old values.
        results[k] += values_[first + n * step] * roots[n * k % length];
      }
    }
    for (int64_t k = 0; k < length; ++k) values_[first + k * step] = results[k];
  }

  // The two lengths must be declared before values_, whose size is computed from them during
  // initialisation.
  int64_t width_, height_;
  std::vector<Complex> values_;
  double norm_ = 0;
};

// ---- Complex images ----------------------------------------------------------------------------

template <typename Family>
void expectComplex(NuqSize axes, NuqSize size, Placement placement) {
  // axes is what the library gets, orders or lengths, and size is the image in pixels. They differ
  // only for Fft.
  SCOPED_TRACE(testing::Message() << size.width << " x " << size.height);
  const Transform<Family> transform(false, axes);
  const Geometry geometry{size.width, size.height, placement};
  for (bool isForward : {true, false}) {
    const TestImage<float> src(geometry, 2);
    // expected keeps the old content of dst, so that the comparison of whole images later covers
    // everything besides the transformed pixels.
    TestImage<float> dst(geometry, 2), expected = dst, image = src;
    transform.run(isForward ? Family::forward : Family::inverse, src, dst);
    const Spectrum spectrum(size, isForward ? -1 : 1, [&](int x, int y) {
      return Complex(src.at(x, y, 0), src.at(x, y, 1));
    });
    double worst = 0;
    dst.forEach([&](int x, int y, int c) {
      const Complex value = spectrum.at(x, y);
      worst = std::max(worst, std::abs(dst.at(x, y, c) - (c == 0 ? value.real() : value.imag())));
      expected.set(x, y, c, dst.at(x, y, c));
    });
    EXPECT_LE(worst, spectrum.tolerance()) << (isForward ? "forward" : "inverse");
    ASSERT_SAME_IMAGE(dst, expected);
    transform.run(isForward ? Family::forward : Family::inverse, image, image);
    // In place, the bits must be the same. This also finds NaN, which std::max would have passed
    // over.
    image.forEach([&](int x, int y, int c) { EXPECT_EQ(image.at(x, y, c), dst.at(x, y, c)); });
  }
}

TEST(Fourier, TransformsComplexImagesOfAnySize) {
  for (int x = 0; x <= 8; ++x) {
    // As 5 and 9 have no common factor, each order from 0 to 8 occurs exactly once as y.
    const int y = x * 5 % 9;
    expectComplex<Fft>({x, y}, {1 << x, 1 << y}, Placement::EndsAtGuard);
  }
  // All small lengths. After these, products of all factors, large primes, and a large prime times
  // two and four.
  for (int length = 1; length <= 70; ++length) {
    expectComplex<Dft>({length, 71 - length}, {length, 71 - length}, Placement::OddAddress);
  }
  // Among these, 143 = 11 * 13, 323 = 17 * 19 and 289 = 17 * 17 have only factors above ten. 302
  // and 604 are 2 and 4 times the prime 151, and 596 is 4 times 149.
  const NuqSize sizes[] = {
      {100, 9},  {9, 100}, {143, 2},  {126, 25}, {302, 3},  {5, 302},  {604, 11},
      {19, 596}, {323, 8}, {289, 17}, {1009, 1}, {1, 1009}, {2, 1080}, {72, 48}};
  for (NuqSize size : sizes) expectComplex<Dft>(size, size, Placement::EndsAtGuard);
}

// Only a few elements aren't zero. Each of them contributes one wave to the spectrum.
template <typename Family>
void expectLong(NuqSize axes, int64_t length) {
  SCOPED_TRACE(length);
  const Transform<Family> transform(false, axes);
  std::vector<NuqComplex32f> row(length);
  // The three places are distinct for all lengths used below and lie far apart, so that different
  // parts of a long transform are involved.
  const std::pair<int64_t, float> numbers[] = {{1, 3}, {length / 4 * 3, 1}, {length / 2 + 512, -2}};
  for (const auto& [place, value] : numbers) row[place].re = value;
  // The step of 8 bytes is one element. This makes a column contiguous, and with a single row it
  // is never used to reach another one.
  ASSERT_EQ(
      Family::forward(row.data(), 8, row.data(), 8, transform.spec(), transform.work()), nuqOk);
  // The reference needs only three terms per element, but there are many elements. The stride 13
  // is odd, so the checked places run through all remainders of powers of two.
  for (int64_t k = 0; k < length; k += 13) {
    Complex expected = 0;
    for (const auto& [place, value] : numbers) {
      // The remainder is taken in 64-bit integers. With length 2^20, place * k reaches about 8 *
      // 10^11, too much for an int, and without the reduction the angle would lose digits.
      const auto angle = static_cast<double>(place * k % length) / length;
      expected += double{value} * std::polar(1.0, -2 * M_PI * angle);
    }
    ASSERT_LT(std::abs(Complex(row[k].re, row[k].im) - expected), 1e-5) << k;
  }
}

// Very long powers of two are treated as three-dimensional arrays. Large primes are replaced by
// convolutions of such lengths.
TEST(Fourier, TransformsVeryLongLines) {
  expectLong<Fft>({20, 0}, 1 << 20);
  // 131101 is a prime, tested as a row and as a column. 65537 is one too, and the last line
  // doubles it.
  expectLong<Dft>({131101, 1}, 131101);
  expectLong<Dft>({1, 131101}, 131101);
  expectLong<Dft>({2 * 65537, 1}, 2 * 65537);
}

// ---- Real images -------------------------------------------------------------------------------

// Compares the transforms of one layout, in both directions, with the definition and with those of
// single channels.
template <typename Family, int channels, int processed = channels, typename Pack, typename Unpack>
void expectReal(NuqSize axes, NuqSize size, Pack pack, Unpack unpack) {
  SCOPED_TRACE(
      testing::Message() << size.width << " x " << size.height << ", " << channels << " channels");
  // Only the inverse divides. So the packed spectrum can be compared with the unscaled definition,
  // and packing followed by unpacking must restore the source.
  const Transform<Family> transform(true, axes, nuqFftDivideInverse);
  for (Placement placement : {Placement::EndsAtGuard, Placement::OddAddress}) {
    const Geometry geometry{size.width, size.height, placement};
    const TestImage<float> src(geometry, channels);
    // expected and back start as copies of packed before anything is transformed. For four
    // channels of which three are processed, the fourth must stay as it was.
    TestImage<float> packed(geometry, channels), expected = packed, back = packed, image = src;
    transform.run(pack, src, packed);
    transform.run(pack, image, image);
    for (int c = 0; c < processed; ++c) {
      const Spectrum spectrum(size, -1, [&](int x, int y) { return src.at(x, y, c); });
      TestImage<float> plane(geometry, 1), planeBack(geometry, 1);
      // Copies one channel into an image of its own, which is then transformed in place.
      plane.forEach([&](int x, int y, int) { plane.set(x, y, 0, src.at(x, y, c)); });
      transform.run(Family::pack, plane, plane);
      // Runs after the plane has become a spectrum. Its result serves as the reference for the
      // inverse of the whole layout.
      transform.run(Family::unpack, plane, planeBack);
      double worst = 0, worstBack = 0;
      plane.forEach([&](int x, int y, int) {
        worst = std::max(worst, std::abs(packed.at(x, y, c) - spectrum.packedAt(x, y)));
        worstBack = std::max<double>(worstBack, std::abs(planeBack.at(x, y) - src.at(x, y, c)));
        // Channels must not influence each other, not even in the last bit, so equality is
        // demanded instead of closeness.
        EXPECT_EQ(packed.at(x, y, c), plane.at(x, y));
        EXPECT_EQ(image.at(x, y, c), plane.at(x, y));
        expected.set(x, y, c, plane.at(x, y));
      });
      EXPECT_LE(worst, spectrum.tolerance());
      EXPECT_LE(worstBack, 0.005);  // with values up to 1000
      // One call transforms all channels, so it is made only in the first round.
      if (c == 0) transform.run(unpack, packed, back);
      plane.forEach([&](int x, int y, int) { EXPECT_EQ(back.at(x, y, c), planeBack.at(x, y)); });
    }
    // Outside the processed channels, nothing may have been written.
    ASSERT_SAME_IMAGE(packed, expected);
  }
}

template <typename Family>
void expectRealLayouts(NuqSize axes, NuqSize size);

// A macro is needed because the layouts are part of the function names. The arguments <Name, 4, 3>
// describe images with alpha: four channels in memory, three of them processed.
#define LAYOUTS(Name, name)                                                              \
  template <>                                                                            \
  void expectRealLayouts<Name>(NuqSize axes, NuqSize size) {                             \
    expectReal<Name, 1>(                                                                 \
        axes, size, nuqi##name##Fwd_RToPack_32f_C1R, nuqi##name##Inv_PackToR_32f_C1R);   \
    expectReal<Name, 3>(                                                                 \
        axes, size, nuqi##name##Fwd_RToPack_32f_C3R, nuqi##name##Inv_PackToR_32f_C3R);   \
    expectReal<Name, 4>(                                                                 \
        axes, size, nuqi##name##Fwd_RToPack_32f_C4R, nuqi##name##Inv_PackToR_32f_C4R);   \
    expectReal<Name, 4, 3>(                                                              \
        axes, size, nuqi##name##Fwd_RToPack_32f_AC4R, nuqi##name##Inv_PackToR_32f_AC4R); \
  }
LAYOUTS(Fft, FFT)
LAYOUTS(Dft, DFT)

TEST(Fourier, TransformsRealImagesOfAnySize) {
  for (int x = 0; x <= 7; ++x) {
    // As 3 and 8 have no common factor, each order from 0 to 7 occurs once as y.
    const int y = x * 3 % 8;
    expectRealLayouts<Fft>({x, y}, {1 << x, 1 << y});
  }
  const NuqSize sizes[] = {
      {1, 1},  {1, 7},   {7, 1},   {2, 2},   {2, 5},   {3, 3},   {5, 2},  {4, 4},
      {17, 6}, {30, 18}, {36, 45}, {53, 22}, {22, 53}, {106, 5}, {67, 3}, {136, 150}};
  for (NuqSize size : sizes) expectRealLayouts<Dft>(size, size);
}

// Template matching transforms images in which all but a few rows are zero. Only these few rows
// exist in memory.
TEST(Fourier, TransformsRowsOfAnOtherwiseEmptyImage) {
  constexpr int size = 16, first = 5, end = 12;
  const Transform<Fft> transform(true, {4, 4});
  const TestImage<float> rows({size, end - first}, 1);
  TestImage<float> whole({size, size}, 1), dst = whole;
  whole.forEach([&](int x, int y, int) {
    whole.set(x, y, 0, y >= first && y < end ? rows.at(x, y - first) : 0);
  });
  // Transforms the complete image, zeros included. Afterwards whole holds the reference spectrum.
  transform.run(Fft::pack, whole, whole);
  // Only the rows 5 to 11 are stored, and rows.pixels() is row 5 of the image.
  const Image<const float> top = {rows.pixels(), rows.step()};
  // Calls the internal function directly. The spec's record lies at the next multiple of 64 after
  // the address that was passed to init. The pointer to the source is moved up by five rows, so
  // that row 5 of the image is the first stored row. Rows outside first and end must therefore not
  // be read.
  transformRealImage(
      *alignedUp<const FourierSpec>(transform.spec(), 64), Layout::C1, {top.row(-first), top.step},
      {first, end}, {dst.pixels(), dst.step()}, transform.work());
  dst.forEach([&](int x, int y, int) { EXPECT_NEAR(dst.at(x, y), whole.at(x, y), 0.01); });
}

// ---- Results that are fixed to the last bit ----------------------------------------------------

using Pair = std::complex<float>;

// Only exchanges the parts and changes signs, so with a sign of 1 or -1 nothing is rounded.
Pair timesI(Pair value, float sign) {  // times sign * i
  return {-sign * value.imag(), sign * value.real()};
}

// Scaled sums and differences of elements that lie half the length apart.
void firstLevel(const Pair* x, int step, int half, float scale, Pair* sums, Pair* differences) {
  for (int m = 0; m < half; ++m) {
    // Here b is scaled and rounded first, while a is scaled within the fused operation and rounded
    // only with the sum. Exchanging the two would change last bits.
    const Pair a = x[m * step], b = x[(m + half) * step] * scale;
    sums[m] = {std::fma(a.real(), scale, b.real()), std::fma(a.imag(), scale, b.imag())};
    differences[m] = {std::fma(a.real(), scale, -b.real()), std::fma(a.imag(), scale, -b.imag())};
  }
}

// Reads elements that lie step apart and writes four neighbours. With the sign -1, y[1] is x0 - x2
// - i * (x1 - x3), up to the scale.
void transformFour(const Pair* x, int step, float scale, float sign, Pair* y) {
  Pair sums[2], differences[2];
  firstLevel(x, step, 2, scale, sums, differences);
  const Pair side = timesI(differences[1], sign);
  y[0] = sums[0] + sums[1], y[1] = differences[0] + side;
  y[2] = sums[0] - sums[1], y[3] = differences[0] - side;
}

void transformEight(const Pair* x, int step, float scale, float sign, Pair* y) {
  Pair p[4], q[4];
  firstLevel(x, step, 4, scale, p, q);
  // The sums of the first level give the even outputs by a transform of length four.
  const Pair a = p[0] + p[2], b = p[1] + p[3], c = p[0] - p[2], d = timesI(p[1] - p[3], sign);
  y[0] = a + b, y[4] = a - b, y[2] = c + d, y[6] = c - d;
  const float root = std::sqrt(0.5f);
  // The product with q[3] is rounded by itself, and the one with q[1] only together with the sum.
  // This has to match the library's order of steps.
  const Pair product = q[3] * root;
  const auto fused = [&](float s) {
    return Pair(std::fma(q[1].real(), root, s * product.real()),
                std::fma(q[1].imag(), root, s * product.imag()));
  };
  // The eighth root of one is (1 + sign * i) * sqrt(0.5). So q[1] and q[3] contribute their scaled
  // difference r directly, and their scaled sum v times i.
  const Pair r = fused(-1), v = fused(1);
  const Pair b1 = timesI(q[2] + v, sign), b3 = timesI(q[2] - v, sign);
  // These sums are evaluated from left to right. Adding r and b1 first would be equal
  // mathematically but could round differently.
  y[1] = q[0] + r + b1, y[7] = q[0] + r - b1, y[3] = q[0] - r - b3, y[5] = q[0] - r + b3;
}

// Sequences of 32 and 64 elements: first, every eighth element is transformed, starting from each
// of the first eight. Then these eight transforms are combined.
TEST(Fourier, ShortPowersOfTwoAreFixedToTheLastBit) {
  // 32 elements are split into 8 * 4 and 64 into 8 * 8, so inner is 4 or 8.
  for (int order : {5, 6}) {
    const int length = 1 << order, inner = length / 8;
    const Transform<Fft> transform(false, {order, 0}, nuqFftDivideBySqrt);
    const TestImage<float> src({length, 1}, 2);
    TestImage<float> dst({length, 1}, 2);
    for (float sign : {-1.0f, 1.0f}) {
      std::vector<Pair> x(length), middle(length), y(length);
      for (int n = 0; n < length; ++n) x[n] = {src.at(n, 0, 0), src.at(n, 0, 1)};
      // The scale is applied once, in the first level of the inner transforms. The outer ones
      // below use 1.
      const auto scale = static_cast<float>(1 / std::sqrt(length));
      for (int j = 0; j < 8; ++j) {
        (inner == 4 ? transformFour : transformEight)(&x[j], 8, scale, sign, &middle[j * inner]);
        // For j = 0 or k = 0 the factor would be exactly 1, so no multiplication takes place.
        for (int k = 1; k < inner && j > 0; ++k) {
          const Pair value = middle[j * inner + k];
          // Sine and cosine are computed in double precision and rounded once, so that the factors
          // are as exact as floats allow.
          const auto cosine = static_cast<float>(std::cos(2 * M_PI * j * k / length));
          const auto sine = static_cast<float>(sign * std::sin(2 * M_PI * j * k / length));
          // One product is rounded before the fused operation takes in the other one. A plain
          // complex multiplication could differ in the last bit.
          middle[j * inner + k] = {std::fma(value.real(), cosine, -(value.imag() * sine)),
                                   std::fma(value.imag(), cosine, value.real() * sine)};
        }
      }
      // Combines the elements with the same k from all eight inner transforms. Output g lands at k
      // + inner * g: with inner = 4, k = 1 and g = 2, this is element 9.
      for (int k = 0; k < inner; ++k) {
        Pair results[8];
        transformEight(&middle[k], inner, 1, sign, results);
        for (int g = 0; g < 8; ++g) y[k + inner * g] = results[g];
      }
      transform.run(sign < 0 ? Fft::forward : Fft::inverse, src, dst);
      dst.forEach([&](int n, int, int c) {
        // Equality holds for forward and inverse transforms alike, as both are scaled by the same
        // square root.
        EXPECT_EQ(dst.at(n, 0, c), c == 0 ? y[n].real() : y[n].imag()) << length << ", " << n;
      });
    }
  }
}

// Except for inverse transforms of mixed lengths, whose last bits may change.
TEST(Fourier, ResultsAreFixedToTheLastBit) {
  Checksum checksum;
  // The calls run from left to right, and each of them starts from src. So unpack gets the
  // reproducible numbers as its spectrum, not the result of pack. Adding results in another order
  // may change the checksum.
  const auto addResults = [&](const auto& transform, NuqSize size, int channels, auto... calls) {
    TestImage<float> src({size.width, size.height}, channels), dst = src;
    fillReproducibly(src);
    (..., (transform.run(calls, src, dst), checksum.add(dst)));
  };
  for (int x = 0; x <= 9; ++x) {
    // The heights run through all orders from 0 to 9 as well. For x = 9, the image has 512 x 128
    // pixels.
    const NuqSize axes = {x, x * 3 % 10}, size = {1 << axes.width, 1 << axes.height};
    const Transform<Fft> real(true, axes), complex(false, axes, nuqFftDivideBySqrt);
    addResults(real, size, 1, Fft::pack, Fft::unpack);
    addResults(real, size, 3, nuqiFFTFwd_RToPack_32f_C3R);
    addResults(complex, size, 2, Fft::forward, Fft::inverse);
  }
  const int lengths[] = {
      3, 5, 6, 7, 9, 11, 13, 15, 17, 30, 34, 53, 96, 106, 125, 143, 210, 302, 323};
  for (int length : lengths) {
    // Each length is used for rows and for columns. Only forward transforms follow, because of the
    // exception above.
    for (NuqSize size : {NuqSize{length, 5}, {13, length}}) {
      addResults(Transform<Dft>(true, size), size, 1, Dft::pack);
      addResults(Transform<Dft>(true, size), size, 4, nuqiDFTFwd_RToPack_32f_C4R);
      addResults(Transform<Dft>(false, size, nuqFftDivideBySqrt), size, 2, Dft::forward);
    }
  }
  EXPECT_EQ(checksum.value(), 865496044);
}

// This must also hold if the rows lie a multiple of a large power of two apart: then, each pass
// over the columns processes whole rows.
TEST(Fourier, RowsAndColumnsGiveTheSameBits) {
  constexpr int64_t width = 11;  // eight columns that are transformed together, and a remainder
  for (int64_t length : {8, 12, 30, 34, 53, 64, 125, 210, 256, 289, 391, 768, 1000, 4913}) {
    BufferAreas counted;
    // A trial run without memory, which only counts the bytes that the plan needs.
    FourierPlan(counted, length);
    std::vector<uint8_t> spec(counted.bytes().value() + 64), work(1000 * length + 20000);
    BufferAreas areas(spec.data(), 64);
    // The plan is built in the memory of spec, so that vector has to outlive it. The work vector
    // serves as scratch memory here and later as work buffer.
    const FourierPlan plan(areas, length, work.data());
    // A row takes 11 * 8 = 88 bytes, so 100 leaves a small gap. 4096 is the large power of two.
    for (int64_t step : {100, 4096}) {
      std::vector<uint8_t> pixels(step * length), results(step * length);
      const Image<NuqComplex32f> image = {reinterpret_cast<NuqComplex32f*>(pixels.data()), step};
      const Image<NuqComplex32f> dst = {reinterpret_cast<NuqComplex32f*>(results.data()), step};
      for (int64_t y = 0; y < length; ++y) {
        // Small integers are exact as floats, so differences can arise only in the transforms.
        for (int64_t x = 0; x < width; ++x) image.row(y)[x] = {float(randomEngine()() % 999), 7};
      }
      // The factor is not a power of two, so multiplying by it rounds. Both functions must
      // therefore scale at the same step.
      const nuqi::Fourier transform = {nuqi::Fourier::Inverse, 0.3f};
      // Writes to dst, because the loop below still reads the original columns from image.
      transformColumns(plan, transform, {image.pixels, step}, dst, {width}, work.data());
      std::vector<NuqComplex32f> rows(width * length);
      for (int64_t x = 0; x < width; ++x) {
        for (int64_t y = 0; y < length; ++y) rows[x * length + y] = image.row(y)[x];
        // Each column was copied into a contiguous row before, so this is the same line of numbers
        // as above.
        transformRow(plan, transform, &rows[x * length], &rows[x * length], work.data());
      }
      // In place, and only now, since it destroys the source.
      transformColumns(plan, transform, {image.pixels, step}, image, {width}, work.data());
      for (int64_t x = 0; x < width; ++x) {
        for (int64_t y = 0; y < length; ++y) {
          const NuqComplex32f a = rows[x * length + y], b = dst.row(y)[x], c = image.row(y)[x];
          ASSERT_TRUE(a.re == b.re && a.im == b.im && a.re == c.re && a.im == c.im)
              << "length " << length << ", step " << step << ", column " << x;
        }
      }
    }
  }
}

// ---- Sizes and invalid arguments ---------------------------------------------------------------

// With three channels, registers hold a surplus fourth float, which must not be added to anything.
TEST(Fourier, RaisesNoFloatingPointExceptions) {
  TestImage<float> src({5, 6, Placement::EndsAtGuard}, 3), dst = src;
  src.forEach([&](int x, int y, int c) {
    // When the pixel to the left is loaded, this value can be the fourth float. Adding it to
    // itself would exceed the greatest float, about 3.4e38, and overflow. The correct spectrum of
    // this single pixel stays within 3e38.
    src.set(x, y, c, x == 1 && y == 2 && c == 0 ? -3e38f : 0);
  });
  // Created before the scope, so that only the run itself is subject to the changed floating-point
  // settings.
  const Transform<Dft> transform(true, {5, 6});
  const FloatScope scope(traps);
  transform.run(nuqiDFTFwd_RToPack_32f_C3R, src, dst);
}

TEST(Fourier, ReportsTheSizesOfSpecsAndBuffers) {
  struct Case {
    bool isFft, isReal;
    NuqSize axes;
    int expected[3];
  };
  // The three numbers are the bytes of spec, scratch and work. For FFTs, the axes are orders, so
  // {0, 0} is a single pixel.
  const Case cases[] = {
      {true, false, {0, 0}, {448, 0, 128}},          {true, false, {7, 7}, {1728, 0, 9344}},
      {true, false, {11, 7}, {20544, 2240, 16512}},  {true, true, {0, 0}, {704, 0, 128}},
      {true, true, {8, 8}, {5440, 0, 18560}},        {false, false, {1, 1}, {960, 0, 128}},
      {false, false, {210, 17}, {4160, 2112, 1984}}, {false, false, {53, 53}, {4800, 3712, 6912}},
      {false, true, {1, 1}, {1792, 0, 128}},         {false, true, {30, 16}, {2752, 384, 1088}},
  };
  for (const auto& [isFft, isReal, axes, expected] : cases) {
    int bytes[3] = {};
    const auto getSizes = isFft ? Fft::getSizes : Dft::getSizes;
    EXPECT_EQ(getSizes(isReal, axes, nuqFftDivideInverse, bytes), nuqOk);
    for (int i = 0; i < 3; ++i) {
      EXPECT_EQ(bytes[i], expected[i]) << axes.width << ", " << axes.height << ", size " << i;
    }
  }
}

TEST(Fourier, ReportedSizesAreFixed) {
  Checksum checksum;
  int bytes[3] = {};
  const auto addSizes = [&](auto getSizes, NuqSize axes) {
    for (bool isReal : {false, true}) {
      // The status is part of the checksum too. For sizes that are refused, bytes keeps the
      // numbers of an earlier call and these are added again, so the order of the calls matters.
      checksum.add(getSizes(isReal, axes, nuqFftDivideInverse, bytes));
      for (int size : bytes) checksum.add(size);
    }
  };
  // The orders add up to 28, so each of these images has 2^28 pixels.
  for (int order = 0; order <= 28; ++order) addSizes(Fft::getSizes, {order, 28 - order});
  for (int length = 1; length < 20000; ++length) addSizes(Dft::getSizes, {length, 10});
  EXPECT_EQ(checksum.value(), 801067503);
}

// The reported sizes are fixed. Plans must fit into them at any address.
template <typename Family>
void expectPlansFit(NuqSize axes, NuqSize size) {
  for (bool isReal : {false, true}) {
    int bytes[3];
    // Sizes that the library refuses have no limits to compare with.
    if (Family::getSizes(isReal, axes, nuqFftDivideInverse, bytes) != nuqOk) continue;
    // Without memory, the areas only add up bytes. The record of the spec is counted first, then
    // planFor counts the tables of both axes.
    BufferAreas areas;
    areas.take<FourierSpec>(1, 64);
    FourierSpec spec;
    spec.planFor(size, areas);
    // In the order of bytes. Rows and columns are initialised one after the other and share the
    // scratch memory, so the greater need counts.
    const int64_t needs[] = {
        areas.bytes().value(), std::max(spec.rows.scratch(), spec.columns.scratch()),
        isReal ? workOfRealImage(spec) : workOfComplexImage(spec)};
    for (int i = 0; i < 3; ++i) {
      // 63 bytes of each size are reserved for aligning an arbitrary address to 64. A reported 0
      // allows no use at all.
      ASSERT_LE(needs[i], std::max(bytes[i] - 63, 0))
          << size.width << " x " << size.height << (isReal ? ", real" : ", complex") << ", size "
          << i;
    }
  }
}

TEST(Fourier, PlansFitIntoTheirReportedSizes) {
  for (int length = 1; length < 20000; ++length) expectPlansFit<Dft>({length, 1}, {length, 1});
  for (const NuqSize& size : manySizes(200000)) expectPlansFit<Dft>(size, size);
  for (int x = 0; x <= 28; ++x) {
    // Covers all 29 * 29 pairs of orders. Those whose sizes are refused are skipped by
    // expectPlansFit.
    for (int y = 0; y <= 28; ++y) expectPlansFit<Fft>({x, y}, {1 << x, 1 << y});
  }
}

TEST(Fourier, ChecksOrdersLengthsAndFlagsInOrder) {
  struct Case {
    bool isFft, isReal;
    NuqSize axes;
    int flag;
    NuqStatus expected;
  };
  // Several rows combine two errors to show which is reported. Order 31 comes before a wrong flag,
  // but the flag comes before order 29: there are two limits, one checked before the flag and one
  // after it. For DFTs, lengths below 1 are reported before the flag.
  const Case cases[] = {
      {true, false, {31, 2}, 3, nuqErrFftOrder},
      {true, false, {-1, 2}, 1, nuqErrFftOrder},
      {true, false, {29, 2}, 3, nuqErrFftFlag},
      {true, false, {29, 2}, 1, nuqErrFftOrder},
      {true, false, {2, 29}, 1, nuqErrFftOrder},
      {true, true, {30, 2}, 1, nuqErrFftOrder},
      {true, true, {2, 29}, 1, nuqErrFftOrder},
      {false, false, {0, 2}, 3, nuqErrSize},
      {false, true, {2, -1}, 1, nuqErrSize},
      {false, true, {2, 3}, 0, nuqErrFftFlag},
      {false, true, {2, 0x8000001}, 1, nuqErrSize},
      // Sizes that don't fit into an int.
      {true, false, {2, 25}, 1, nuqErrSizeOverflow},
      {true, true, {27, 2}, 1, nuqErrSizeOverflow},
      {true, true, {29, 0}, 1, nuqErrSizeOverflow},
      {false, false, {67108859, 1}, 1, nuqErrSizeOverflow},
      {false, true, {1, 40000000}, 1, nuqErrSizeOverflow},
  };
  for (const auto& [isFft, isReal, axes, flag, expected] : cases) {
    // The number 7 marks outputs that were not written, as a failing query must not touch them.
    int bytes[3] = {7, 7, 7};
    // Far too small for some of these sizes, which is enough because init must refuse them before
    // it builds a plan.
    ExactBuffer spec(1024), scratch(64);
    const auto getSizes = isFft ? Fft::getSizes : Dft::getSizes;
    const auto init = isFft ? Fft::init : Dft::init;
    EXPECT_EQ(getSizes(isReal, axes, flag, bytes), expected) << axes.width << ", " << axes.height;
    for (int size : bytes) EXPECT_EQ(size, 7);
    EXPECT_EQ(init(isReal, axes, flag, spec.data(), scratch.data()), expected)
        << axes.width << ", " << axes.height;
  }
  int bytes[3];
  // Here the order is invalid as well, so the size queries look at null pointers first.
  EXPECT_EQ(nuqiFFTGetSize_C_32fc(31, 0, 1, nuqHintNone, bytes, nullptr, bytes), nuqErrNullPointer);
  EXPECT_EQ(nuqiDFTGetSize_R_32f({0, 0}, 1, nuqHintNone, nullptr, bytes, bytes), nuqErrNullPointer);
  // Initialising an FFT is different: an order of 31 is reported before the null spec, but the
  // null spec before a wrong flag. For DFTs, the null spec also comes before the size.
  EXPECT_EQ(Fft::init(true, {31, 0}, 1, nullptr, nullptr), nuqErrFftOrder);
  EXPECT_EQ(Fft::init(true, {3, 0}, 3, nullptr, nullptr), nuqErrNullPointer);
  EXPECT_EQ(Dft::init(true, {0, 0}, 1, nullptr, nullptr), nuqErrNullPointer);
}

// axes must describe a single pixel, since the images below are single variables. axesWithScratch
// must need scratch memory, or the failed initialisation below would succeed.
template <typename Family>
void expectErrors(NuqSize axes, NuqSize axesWithScratch) {
  const Transform<Family> real(true, axes), complex(false, axes);
  NuqComplex32f pixel = {1, 2};
  float value = 3;
  uint8_t* const work = complex.work();
  const auto run = [&](const auto* src, int srcStep, int dstStep, const auto* spec, void* buffer) {
    return Family::forward(src, srcStep, &pixel, dstStep, spec, buffer);
  };
  // The null pointer needs a type, from which the generic lambda can deduce its parameter. The
  // same is true of none.
  EXPECT_EQ(run(&pixel, 0, 0, decltype(complex.spec())(nullptr), nullptr), nuqErrNullPointer);
  const NuqComplex32f* const none = nullptr;
  // A spec for real images is refused before the null image is noticed.
  EXPECT_EQ(run(none, 8, 8, real.spec(), work), nuqErrSpecMismatch);
  // A null image comes before a step of 0.
  EXPECT_EQ(run(none, 0, 8, complex.spec(), work), nuqErrNullPointer);
  // A wrong step comes before the missing work buffer.
  EXPECT_EQ(run(&pixel, 8, 0, complex.spec(), nullptr), nuqErrStep);
  EXPECT_EQ(run(&pixel, -8, 8, complex.spec(), work), nuqErrStep);
  EXPECT_EQ(run(&pixel, 8, 8, complex.spec(), nullptr), nuqErrNullPointer);
  // The opposite mistake: a function for real images with a complex spec.
  EXPECT_EQ(Family::unpack(&value, 4, &value, 4, complex.spec(), work), nuqErrSpecMismatch);
  // A failed initialisation leaves no valid spec, not even in memory that held one before.
  int bytes[3];
  ASSERT_EQ(Family::getSizes(false, axesWithScratch, 1, bytes), nuqOk);
  ExactBuffer spec(bytes[0]);
  // The memory is sized for the larger spec but first gets a valid one for a single pixel, which
  // needs no scratch memory.
  ASSERT_EQ(Family::init(false, axes, 1, spec.data(), nullptr), nuqOk);
  EXPECT_EQ(Family::init(false, axesWithScratch, 1, spec.data(), nullptr), nuqErrNullPointer);
  // If init returned early without invalidating the old spec, this call would succeed.
  EXPECT_EQ(run(&pixel, 8, 8, spec.data(), work), nuqErrSpecMismatch);
  // All calls above failed, so none of them may have written a pixel.
  EXPECT_TRUE(pixel.re == 1 && pixel.im == 2 && value == 3);
}

TEST(Fourier, RejectsWrongSpecsAndMissingBuffers) {
  expectErrors<Fft>({0, 0}, {2, 11});
  expectErrors<Dft>({1, 1}, {8, 100});
}

template <typename Family>
void expectNoStackData(bool isReal, NuqSize axes) {
  int bytes[3];
  ASSERT_EQ(Family::getSizes(isReal, axes, 1, bytes), nuqOk);
  // Lives outside the lambda, so each initialisation that the helper starts can use it.
  ExactBuffer scratch(bytes[1]);
  EXPECT_TRUE(containsNoStackData(
      bytes[0], [&](void* spec) { return Family::init(isReal, axes, 1, spec, scratch.data()); }))
      << axes.width << " x " << axes.height;
}

TEST(Fourier, SpecsContainNoStackData) {
  for (bool isReal : {false, true}) {
    expectNoStackData<Fft>(isReal, {5, 3});
    // One square size and one with two different lengths, of which 53 is a prime.
    for (NuqSize size : {NuqSize{6, 6}, {53, 200}}) expectNoStackData<Dft>(isReal, size);
  }
}

TEST(Fourier, CopiesSinglePixels) {
  const float smallest = std::numeric_limits<float>::denorm_min();
  // The square root of one pixel is 1, so even with this flag nothing has to be scaled.
  const Transform<Dft> transform(true, {1, 1}, nuqFftDivideBySqrt);
  // Values whose bits arithmetic might change: the smallest denormal could be flushed to zero, the
  // negative zero lose its sign, and the large number overflow.
  for (float value : {smallest, -0.0f, 3e38f}) {
    // Differs from all the inputs, so a result that was never written is noticed.
    float result = 1;
    EXPECT_EQ(Dft::pack(&value, 4, &result, 4, transform.spec(), transform.work()), nuqOk);
    // Compares bytes, as == would treat both zeros as equal.
    EXPECT_EQ(std::memcmp(&result, &value, 4), 0);
    EXPECT_EQ(Dft::unpack(&value, 4, &result, 4, transform.spec(), transform.work()), nuqOk);
    EXPECT_EQ(std::memcmp(&result, &value, 4), 0);
  }
}

}  // namespace
}  // namespace nuqi::test
