#include <nuqi/fourier.h>

#include <cmath>
#include <complex>
#include <memory>

#include "tests/support/exact_buffer.h"
#include "tests/support/test_image.h"

namespace nuqi::test {
namespace {

using Complex = std::complex<double>;

// ---- Both families under the same names --------------------------------------------------------

#define FAMILY(Name, name, SpecType)                                                             \
  struct Name {                                                                                  \
    using Spec = SpecType;                                                                       \
    static constexpr auto forward = nuqi##name##Fwd_CToC_32fc_C1R;                               \
    static constexpr auto forwardInPlace = nuqi##name##Fwd_CToC_32fc_C1IR;                       \
    static constexpr auto inverse = nuqi##name##Inv_CToC_32fc_C1R;                               \
    static constexpr auto inverseInPlace = nuqi##name##Inv_CToC_32fc_C1IR;                       \
    static constexpr auto pack = nuqi##name##Fwd_RToPack_32f_C1R;                                \
    static constexpr auto unpack = nuqi##name##Inv_PackToR_32f_C1R;                              \
    static NuqStatus getSizes(bool isReal, NuqSize size, int flag, int* bytes);                  \
    static NuqStatus init(bool isReal, NuqSize size, int flag, uint8_t* spec, uint8_t* scratch); \
  };
FAMILY(Fft, FFT, NuqFftSpec2D)
FAMILY(Dft, DFT, NuqDftSpec2D)

// Sizes of the fast transforms are given by their orders.
NuqStatus Fft::getSizes(bool isReal, NuqSize order, int flag, int* bytes) {
  const auto query = isReal ? nuqiFFTGetSize_R_32f : nuqiFFTGetSize_C_32fc;
  return query(order.width, order.height, flag, nuqHintNone, bytes, bytes + 1, bytes + 2);
}
NuqStatus Fft::init(bool isReal, NuqSize order, int flag, uint8_t* spec, uint8_t* scratch) {
  const auto init = isReal ? nuqiFFTInit_R_32f : nuqiFFTInit_C_32fc;
  return init(order.width, order.height, flag, nuqHintNone, spec, scratch);
}
NuqStatus Dft::getSizes(bool isReal, NuqSize size, int flag, int* bytes) {
  const auto query = isReal ? nuqiDFTGetSize_R_32f : nuqiDFTGetSize_C_32fc;
  return query(size, flag, nuqHintNone, bytes, bytes + 1, bytes + 2);
}
NuqStatus Dft::init(bool isReal, NuqSize size, int flag, uint8_t* spec, uint8_t* scratch) {
  const auto init = isReal ? nuqiDFTInit_R_32f : nuqiDFTInit_C_32fc;
  return init(size, flag, nuqHintNone, spec, scratch);
}

// A spec and a work buffer of exactly the reported sizes. The buffer for the initialisation is gone
// afterwards.
template <typename Family>
class Transform {
 public:
  Transform(bool isReal, NuqSize size, int flag = nuqFftNoDivide) {
    int bytes[3] = {};
    EXPECT_EQ(Family::getSizes(isReal, size, flag, bytes), nuqOk);
    spec_ = std::make_unique<ExactBuffer>(bytes[0]);
    ExactBuffer scratch(bytes[1]);
    EXPECT_EQ(Family::init(isReal, size, flag, spec_->data(), bytes[1] ? scratch.data() : nullptr),
              nuqOk);
    work_ = std::make_unique<ExactBuffer>(bytes[2]);
  }

  const typename Family::Spec* spec() const { return spec_->data<typename Family::Spec>(); }

  // Calls one of the family's functions.
  template <typename Call, typename T>
  void run(Call call, const TestImage<T>& src, TestImage<T>& dst) const {
    using Element =
        std::conditional_t<std::is_invocable_v<Call, const NuqComplex32f*, int, NuqComplex32f*, int,
                                               const typename Family::Spec*, uint8_t*>,
                           NuqComplex32f, float>;
    EXPECT_EQ(call(reinterpret_cast<const Element*>(src.pixels()), src.step(),
                   reinterpret_cast<Element*>(dst.pixels()), dst.step(), spec(), work_->data()),
              nuqOk);
  }

 private:
  std::unique_ptr<ExactBuffer> spec_, work_;
};

// ---- The plain rule ----------------------------------------------------------------------------

// All frequencies of an image, in double precision: along the rows, then down the columns.
class Spectrum {
 public:
  template <typename At>
  Spectrum(NuqSize size, double sign, At pixel)
      : width_(size.width), height_(size.height), values_(width_ * height_) {
    for (int64_t y = 0; y < height_; ++y) {
      for (int64_t x = 0; x < width_; ++x) values_[y * width_ + x] = pixel(x, y);
    }
    for (const Complex& value : values_) norm_ += std::norm(value);
    for (int64_t y = 0; y < height_; ++y) transform(y * width_, 1, width_, sign);
    for (int64_t x = 0; x < width_; ++x) transform(x, width_, height_, sign);
  }

  Complex at(int64_t u, int64_t v) const { return values_[v * width_ + u]; }

  // The packed spectrum of a real image.
  double packedAt(int64_t x, int64_t y) const {
    if (x == 0 || (width_ % 2 == 0 && x == width_ - 1)) {
      const Complex value = at(x == 0 ? 0 : width_ / 2, (y + 1) / 2);
      return y == 0 || y % 2 == 1 ? value.real() : value.imag();
    }
    const Complex value = at((x + 1) / 2, y);
    return x % 2 == 1 ? value.real() : value.imag();
  }

  // What single precision can be trusted with, in a spectrum that is not scaled.
  double tolerance() const {
    return 10 * 0x1p-24 * std::sqrt(norm_ * (1 + std::log2(width_ * height_)));
  }

 private:
  void transform(int64_t first, int64_t step, int64_t length, double sign) {
    std::vector<Complex> roots(length), results(length);
    for (int64_t n = 0; n < length; ++n) roots[n] = std::polar(1.0, sign * 2 * M_PI * n / length);
    for (int64_t k = 0; k < length; ++k) {
      for (int64_t n = 0; n < length; ++n) {
        results[k] += values_[first + n * step] * roots[n * k % length];
      }
    }
    for (int64_t k = 0; k < length; ++k) values_[first + k * step] = results[k];
  }

  int64_t width_, height_;
  std::vector<Complex> values_;
  double norm_ = 0;
};

// ---- Complex images ----------------------------------------------------------------------------

template <typename Family>
void expectComplex(NuqSize axes, NuqSize size, Placement placement) {
  SCOPED_TRACE(testing::Message() << size.width << " x " << size.height);
  const Transform<Family> transform(false, axes);
  const Geometry geometry{size.width, size.height, placement};
  for (bool isForward : {true, false}) {
    const TestImage<float> src(geometry, 2);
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
    image.forEach([&](int x, int y, int c) { EXPECT_EQ(image.at(x, y, c), dst.at(x, y, c)); });
  }
}

TEST(Fourier, TransformsComplexImagesOfAnySize) {
  for (int x = 0; x <= 8; ++x) {
    const int y = x * 5 % 9;
    expectComplex<Fft>({x, y}, {1 << x, 1 << y}, Placement::EndsAtGuard);
  }
  // All small lengths, products of all factors, large primes, and twice and four times one.
  for (int length = 1; length <= 70; ++length) {
    expectComplex<Dft>({length, 71 - length}, {length, 71 - length}, Placement::OddAddress);
  }
  const NuqSize sizes[] = {{100, 9},  {9, 100},  {143, 2},  {126, 25}, {302, 3},
                           {5, 302},  {604, 11}, {19, 596}, {323, 8},  {289, 17},
                           {1009, 1}, {1, 1009}, {2, 1080}};
  for (NuqSize size : sizes) expectComplex<Dft>(size, size, Placement::EndsAtGuard);
}

// ---- Real images -------------------------------------------------------------------------------

// All layouts, forward and back, against each other and the plain rule.
template <typename Family, int channels, int processed = channels, typename Pack, typename Unpack>
void expectReal(NuqSize axes, NuqSize size, Pack pack, Unpack unpack) {
  SCOPED_TRACE(testing::Message() << size.width << " x " << size.height << ", " << channels
                                  << " channels");
  const Transform<Family> transform(true, axes, nuqFftDivideInverse);
  for (Placement placement : {Placement::EndsAtGuard, Placement::OddAddress}) {
    const Geometry geometry{size.width, size.height, placement};
    const TestImage<float> src(geometry, channels);
    TestImage<float> packed(geometry, channels), expected = packed, back = packed, image = src;
    transform.run(pack, src, packed);
    transform.run(pack, image, image);
    for (int c = 0; c < processed; ++c) {
      const Spectrum spectrum(size, -1, [&](int x, int y) { return src.at(x, y, c); });
      TestImage<float> plane(geometry, 1), planeBack(geometry, 1);
      plane.forEach([&](int x, int y, int) { plane.set(x, y, 0, src.at(x, y, c)); });
      transform.run(Family::pack, plane, plane);
      transform.run(Family::unpack, plane, planeBack);
      double worst = 0, worstBack = 0;
      plane.forEach([&](int x, int y, int) {
        worst = std::max(worst, std::abs(packed.at(x, y, c) - spectrum.packedAt(x, y)));
        worstBack = std::max<double>(worstBack, std::abs(planeBack.at(x, y) - src.at(x, y, c)));
        EXPECT_EQ(packed.at(x, y, c), plane.at(x, y));
        EXPECT_EQ(image.at(x, y, c), plane.at(x, y));
        expected.set(x, y, c, plane.at(x, y));
      });
      EXPECT_LE(worst, spectrum.tolerance());
      EXPECT_LE(worstBack, 0.005);  // of numbers up to 1000
      if (c == 0) transform.run(unpack, packed, back);
      plane.forEach([&](int x, int y, int) { EXPECT_EQ(back.at(x, y, c), planeBack.at(x, y)); });
    }
    ASSERT_SAME_IMAGE(packed, expected);
  }
}

template <typename Family>
void expectRealLayouts(NuqSize axes, NuqSize size);

#define LAYOUTS(Name, name)                                              \
  template <>                                                            \
  void expectRealLayouts<Name>(NuqSize axes, NuqSize size) {             \
    expectReal<Name, 1>(axes, size, nuqi##name##Fwd_RToPack_32f_C1R,     \
                        nuqi##name##Inv_PackToR_32f_C1R);                \
    expectReal<Name, 3>(axes, size, nuqi##name##Fwd_RToPack_32f_C3R,     \
                        nuqi##name##Inv_PackToR_32f_C3R);                \
    expectReal<Name, 4>(axes, size, nuqi##name##Fwd_RToPack_32f_C4R,     \
                        nuqi##name##Inv_PackToR_32f_C4R);                \
    expectReal<Name, 4, 3>(axes, size, nuqi##name##Fwd_RToPack_32f_AC4R, \
                           nuqi##name##Inv_PackToR_32f_AC4R);            \
  }
LAYOUTS(Fft, FFT)
LAYOUTS(Dft, DFT)

TEST(Fourier, TransformsRealImagesOfAnySize) {
  for (int x = 0; x <= 7; ++x) {
    const int y = x * 3 % 8;
    expectRealLayouts<Fft>({x, y}, {1 << x, 1 << y});
  }
  const NuqSize sizes[] = {{1, 1},   {1, 7},   {7, 1},   {2, 2},   {2, 5},
                           {3, 3},   {5, 2},   {4, 4},   {17, 6},  {30, 18},
                           {36, 45}, {53, 22}, {22, 53}, {106, 5}, {67, 3}};
  for (NuqSize size : sizes) expectRealLayouts<Dft>(size, size);
}

}  // namespace
}  // namespace nuqi::test
