/*
 * Computes deconvolutions in plain double arithmetic and compares the library's Fourier and
 * Lucy-Richardson functions with them. Both references first surround the image with guessed
 * pixels; one then divides spectra, and the other refines an estimate by repeated convolutions.
 * Two structs give both families the same static functions, so that typed tests can run on either.
 * Each use follows one order: ask for the size of the state, initialise it in memory of that size,
 * then run it on images. Further tests cover fixed checksums, the order of argument checks,
 * reported sizes and values near the threshold.
 */
#include <nuqi/fourier.h>
#include <nuqi/fourier_deconvolution.h>
#include <nuqi/general_filter.h>
#include <nuqi/lucy_richardson.h>

#include <bit>
#include <cmath>
#include <complex>

#include "tests/support/checksum.h"
#include "tests/support/exact_buffer.h"
#include "tests/support/spec_content.h"
#include "tests/support/test_image.h"

namespace nuqi::test {
namespace {

// ---- The rules in scalar code ------------------------------------------------------------------

using Plane = std::vector<std::vector<double>>;

// Filled with zeros. The arguments are width and height, but elements are addressed by row first.
Plane plane(int width, int height) {
  return Plane(height, std::vector<double>(width));
}

// A square kernel, which a convolution flips: the elements behind its anchor are multiplied by the
// `before` pixels before a result, and those before it by the `after` pixels after the result.
struct Kernel {
  // The extents add up to size - 1. An odd size of 3 gives 1 and 1, an even size of 4 gives 2
  // before and 1 after.
  int size, before = size / 2, after = (size - 1) / 2;
  Plane at = plane(size, size);

  // Both ends are included. A range whose end lies before its start is empty and gives 0, which
  // happens for images narrower than the kernel.
  double sum(int top, int bottom, int left, int right) const {
    double sum = 0;
    for (int i = top; i <= bottom; ++i) {
      for (int j = left; j <= right; ++j) sum += at[i][j];
    }
    return sum;
  }
};

// The image, extended beyond its edges.
Plane extended(const Plane& src, const Kernel& kernel, double threshold) {
  const int width = static_cast<int>(src[0].size()), height = static_cast<int>(src.size());
  // The frame has `last` more rows and columns than the image, and the image starts at [b][b] in
  // it.
  const int a = kernel.after, b = kernel.before, last = kernel.size - 1;
  Plane frame = plane(width + last, height + last);
  for (int y = -b; y < height + a; ++y) {
    for (int x = -b; x < width + a; ++x) {
      const bool isAbove = y < 0, isBelow = y >= height, isLeft = x < 0, isRight = x >= width;
      double& pixel = frame[y + b][x + b];
      // The nearest pixel of the image. Inside, this is the pixel itself and is kept; outside, it
      // is scaled below.
      pixel = src[std::clamp(y, 0, height - 1)][std::clamp(x, 0, width - 1)];
      if (!isAbove && !isBelow && !isLeft && !isRight) continue;
      // The part of the kernel that stays on the image for a row inside it. With size 3 and height
      // 5, row 0 gives 1 to 2, row 4 gives 0 to 1 and the rows between give 0 to 2.
      const int top = std::max(b - y, 0), bottom = std::min(height - 1 - y + a, last);
      const int left = std::max(b - x, 0), right = std::min(width - 1 - x + a, last);
      // Outside, fewer kernel rows count the farther the pixel is from the edge. At the outermost
      // row, one is left: the last row of the kernel above the image, the first one below it.
      const int rows[2] = {
          isAbove   ? a - y
          : isBelow ? 0
                    : top,
          isAbove   ? last
          : isBelow ? a - (y - height + 1)
                    : bottom};
      // For columns inside the image, the range is mirrored, unlike that of the rows and unlike
      // the columns of `whole` below. With size 3, column 0 has left 1 and right 2, which gives 0
      // to 1. An asymmetric kernel shows the difference.
      const int columns[2] = {
          isLeft    ? a - x
          : isRight ? 0
                    : last - right,
          isLeft    ? last
          : isRight ? a - (x - width + 1)
                    : last - left};
      // The sum that the formulas for outer pixels give on the edge itself, such as a - y with y =
      // 0. Dividing by it makes the factor a share: above the middle of an image, a 3 x 3 kernel
      // of ones gives 3 / 6, so the guess is half the edge pixel.
      const double whole = kernel.sum(
          isAbove   ? a
          : isBelow ? 0
                    : top,
          isAbove   ? last
          : isBelow ? a
                    : bottom,
          isLeft    ? a
          : isRight ? 0
                    : left,
          isLeft    ? last
          : isRight ? a
                    : right);
      pixel *= kernel.sum(rows[0], rows[1], columns[0], columns[1]);
      // The comparison is strict. With threshold 0, even a sum of 0 is used as the divisor, and
      // the pixel becomes NaN.
      pixel /= threshold > std::abs(whole) ? 1 : whole;
    }
  }
  return frame;
}

double above(double value, double threshold) {
  // A value equal to the threshold becomes 0, and so does NaN, because every comparison with it is
  // false. This keeps NaN out of the final results, where EXPECT_NEAR would fail even if both
  // sides had it.
  return std::abs(value) > threshold ? value : 0;
}

using Complex = std::complex<double>;
using Spectrum = std::vector<std::vector<Complex>>;

// A discrete Fourier transform of a square, by definition and not by a fast algorithm. Sign -1
// transforms forwards and 1 backwards. Nothing is scaled, so a round trip multiplies by size *
// size, which the caller has to divide out.
Spectrum transformed(const Spectrum& src, int sign) {
  const int size = static_cast<int>(src.size());
  Spectrum rows(size, std::vector<Complex>(size)), result = rows;
  // The roots repeat after `size` steps. Reducing n first keeps the angle small and thereby
  // accurate.
  const auto root = [&](int n) { return std::polar(1.0, sign * 2 * M_PI * (n % size) / size); };
  // Rows are transformed before columns, which takes size^3 steps twice instead of size^4 once.
  for (int y = 0; y < size; ++y) {
    for (int u = 0; u < size; ++u) {
      for (int x = 0; x < size; ++x) rows[y][u] += src[y][x] * root(u * x);
    }
  }
  for (int v = 0; v < size; ++v) {
    for (int y = 0; y < size; ++y) {
      for (int u = 0; u < size; ++u) result[v][u] += rows[y][u] * root(v * y);
    }
  }
  return result;
}

// `size` must hold the whole frame, that is, the image plus kernel.size - 1 in each direction. The
// rest stays 0.
Plane byFourier(const Plane& src, const Kernel& kernel, double threshold, int size) {
  Spectrum blur(size, std::vector<Complex>(size)), image = blur;
  for (int i = 0; i < kernel.size; ++i) {
    // Elements up to the threshold are dropped before the transform, while extended() still uses
    // the unchanged kernel.
    for (int j = 0; j < kernel.size; ++j) blur[i][j] = above(kernel.at[i][j], threshold);
  }
  const Plane frame = extended(src, kernel, threshold);
  for (size_t y = 0; y < frame.size(); ++y) {
    std::copy(frame[y].begin(), frame[y].end(), image[y].begin());
  }
  blur = transformed(blur, -1), image = transformed(image, -1);
  for (int v = 0; v < size; ++v) {
    for (int u = 0; u < size; ++u) {
      const auto [re, im] = std::pair(blur[v][u].real(), blur[v][u].imag());
      // Real and imaginary parts are cut separately, so a frequency can lose one and keep the
      // other.
      const Complex left(threshold > std::abs(re) ? 0 : re, threshold > std::abs(im) ? 0 : im);
      // One part above the threshold is enough to divide. Otherwise the frequency is left as it
      // is, which also avoids a division by 0 when the threshold is 0.
      if (std::abs(re) > threshold || std::abs(im) > threshold) image[v][u] /= left;
    }
  }
  image = transformed(image, 1);
  Plane result = src;
  for (size_t y = 0; y < src.size(); ++y) {
    for (size_t x = 0; x < src[0].size(); ++x) {
      // There is no offset of b here, although the image starts there in the frame. The kernel
      // lies at the origin, so dividing by its spectrum shifts the image back: a kernel with a
      // single 1 at [b][b] moves frame[y + b] to row y.
      result[y][x] = above(image[y][x].real() / (size * size), threshold);
    }
  }
  return result;
}

Plane byIterations(const Plane& src, const Kernel& kernel, double threshold, int iterations) {
  const Plane image = extended(src, kernel, threshold);
  const int width = static_cast<int>(image[0].size()), height = static_cast<int>(image.size());
  const int a = kernel.after, b = kernel.before;
  // Applies the kernel to a whole frame. Pixels beyond the frame count as 0, because the extension
  // already supplies the surroundings of the image.
  const auto convolved = [&](const Plane& plane, bool isTransposed) {
    Plane result = image;
    for (int y = 0; y < height; ++y) {
      for (int x = 0; x < width; ++x) {
        result[y][x] = 0;
        for (int p = 0; p < kernel.size; ++p) {
          for (int q = 0; q < kernel.size; ++q) {
            // The plain form flips the kernel around its anchor. The transposed one exchanges the
            // roles of p and q and reaches b pixels forwards instead of a, which matters for even
            // sizes.
            const int row = isTransposed ? y + b - q : y + a - p;
            const int column = isTransposed ? x + b - p : x + a - q;
            if (row < 0 || row >= height || column < 0 || column >= width) continue;
            result[y][x] += kernel.at[p][q] * plane[row][column];
          }
        }
      }
    }
    return result;
  };
  // The blurred image itself is the first estimate.
  Plane estimate = image;
  for (int i = 0; i < iterations; ++i) {
    // Holds the blurred estimate first and is then replaced by the quotient of the given image and
    // it.
    Plane ratio = convolved(estimate, false);
    for (int y = 0; y < height; ++y) {
      for (int x = 0; x < width; ++x) {
        // Where the blurred estimate is not above the threshold, the quotient is set to 0 instead
        // of being divided by almost nothing.
        ratio[y][x] = std::abs(ratio[y][x]) > threshold ? image[y][x] / ratio[y][x] : 0;
      }
    }
    const Plane correction = convolved(ratio, true);
    for (int y = 0; y < height; ++y) {
      for (int x = 0; x < width; ++x) {
        // Both factors are cut at a fixed limit that doesn't depend on the threshold. An estimate
        // that has become 0 stays 0 in later iterations.
        estimate[y][x] =
            above(estimate[y][x], 1.1754943e-15) * above(correction[y][x], 1.1754943e-15);
      }
    }
  }
  Plane result = src;
  for (size_t y = 0; y < src.size(); ++y) {
    for (size_t x = 0; x < src[0].size(); ++x) {
      // Skips the rows and columns before the image. Unlike in byFourier(), each convolution keeps
      // pixels in their places, so the offset is needed.
      result[y][x] = above(estimate[y + b][x + b], threshold);
    }
  }
  return result;
}

// ---- Both families -----------------------------------------------------------------------------

constexpr int iterations = 3, order = 4;

// Calls the function for one or three channels; any count other than 1 selects the latter in
// init() and run(). The order of 4 means transforms of 16 x 16.
struct Fourier {
  // Belongs to the fixed images of ResultsAreFixedToTheLastBit and changes with any bit of their
  // results.
  static constexpr uint32_t checksum = 1556665996;
  static NuqStatus getSize(int channels, int kernel, int* bytes) {
    return nuqiDeconvFFTGetSize_32f(channels, kernel, order, bytes);
  }
  static NuqStatus init(int channels, void* state, const float* kernel, int size, float threshold) {
    return (channels == 1 ? nuqiDeconvFFTInit_32f_C1R : nuqiDeconvFFTInit_32f_C3R)(
        state, kernel, size, order, threshold);
  }
  static NuqStatus run(int channels, const float* src, int srcStep, float* dst, int dstStep,
                       NuqSize size, void* state) {
    return (channels == 1 ? nuqiDeconvFFT_32f_C1R : nuqiDeconvFFT_32f_C3R)(
        src, srcStep, dst, dstStep, size, state);
  }
  static Plane expected(const Plane& src, const Kernel& kernel, double threshold) {
    // The reference has to use the size of the library's transform, since the padding up to it
    // affects the results.
    return byFourier(src, kernel, threshold, 1 << order);
  }
};

struct LucyRichardson {
  static constexpr uint32_t checksum = 297002894;
  // The largest frame that a state can process, chosen to equal the transforms of the other
  // family. So the same image sizes are valid for both.
  static constexpr NuqSize room = {1 << order, 1 << order};
  static NuqStatus getSize(int channels, int kernel, int* bytes) {
    return nuqiDeconvLRGetSize_32f(channels, kernel, room, bytes);
  }
  static NuqStatus init(int channels, void* state, const float* kernel, int size, float threshold) {
    return (channels == 1 ? nuqiDeconvLRInit_32f_C1R : nuqiDeconvLRInit_32f_C3R)(
        state, kernel, size, room, threshold);
  }
  static NuqStatus run(int channels, const float* src, int srcStep, float* dst, int dstStep,
                       NuqSize size, void* state) {
    // The number of iterations is an argument of each run and not part of the state.
    return (channels == 1 ? nuqiDeconvLR_32f_C1R : nuqiDeconvLR_32f_C3R)(
        src, srcStep, dst, dstStep, size, iterations, state);
  }
  static Plane expected(const Plane& src, const Kernel& kernel, double threshold) {
    return byIterations(src, kernel, threshold, iterations);
  }
};

template <typename Family>
class Deconvolution : public testing::Test {};
using Families = testing::Types<Fourier, LucyRichardson>;
TYPED_TEST_SUITE(Deconvolution, Families);

template <typename Family>
void expectDeconvolution(int channels, int kernelSize, float threshold,
                         const std::vector<NuqSize>& sizes) {
  // The kernels leave most of each pixel in its place.
  std::uniform_real_distribution<float> small(
      0, 0.4f / static_cast<float>(kernelSize * kernelSize));
  // The library takes the channels of a kernel interleaved, while the reference has one Kernel per
  // channel.
  std::vector<float> elements(kernelSize * kernelSize * channels);
  std::vector<Kernel> kernels(channels, Kernel{kernelSize});
  for (int i = 0; i < kernelSize * kernelSize; ++i) {
    const int row = i / kernelSize, column = i % kernelSize;
    for (int c = 0; c < channels; ++c) {
      float& element = elements[i * channels + c];
      element = small(randomEngine());
      // The centre, as the row is the middle one and equals the column. The random parts add up to
      // at most 0.4, so no frequency of the kernel falls below 0.7 - 0.4 = 0.3, and dividing by it
      // can't magnify rounding errors much.
      if (row == kernelSize / 2 && column == row) element += 0.7f;
      kernels[c].at[row][column] = element;
    }
  }
  int bytes = 0;
  ASSERT_EQ(Family::getSize(channels, kernelSize, &bytes), nuqOk);
  ExactBuffer memory(bytes);
  void* const state = memory.data();
  ASSERT_EQ(Family::init(channels, state, elements.data(), kernelSize, threshold), nuqOk);
  // All sizes share one state, so a run must leave it usable for the next.
  for (NuqSize size : sizes) {
    SCOPED_TRACE(testing::Message()
                 << size.width << " x " << size.height << ", " << channels << " channels, kernel "
                 << kernelSize << ", threshold " << threshold);
    TestImage<float> src({size.width, size.height}, channels),
        dst({size.width, size.height}, channels);
    src.forEach([&](int x, int y, int c) {
      // Makes the pixels positive and keeps them away from 0, where the thresholds would remove
      // them.
      src.set(x, y, c, std::abs(src.at(x, y, c)) / 1000 + 0.1f);
    });
    TestImage<float> expected = dst;
    ASSERT_EQ(
        Family::run(channels, src.pixels(), src.step(), dst.pixels(), dst.step(), size, state),
        nuqOk);
    for (int c = 0; c < channels; ++c) {
      Plane image = plane(size.width, size.height);
      src.forEach([&](int x, int y, int) { image[y][x] = src.at(x, y, c); });
      const Plane result = Family::expected(image, kernels[c], threshold);
      for (int y = 0; y < size.height; ++y) {
        for (int x = 0; x < size.width; ++x) {
          // The tolerance is absolute for small results and relative for large ones: 6e-6 at 1 and
          // about 3e-5 at 9.
          EXPECT_NEAR(dst.at(x, y, c), result[y][x], 3e-6 * (1 + std::abs(result[y][x])))
              << x << ", " << y;
          // All pixels are taken over from the result, so the comparison at the end can only fail
          // for what lies outside them.
          expected.set(x, y, c, dst.at(x, y, c));
        }
      }
    }
    ASSERT_SAME_IMAGE(dst, expected);
  }
}

TYPED_TEST(Deconvolution, UndoesABlur) {
  for (int channels : {1, 3}) {
    for (int size = 1; size <= 7; ++size) {
      // The largest image whose frame still fits into 16 pixels: for a kernel of 7 it is 10, as 10
      // + 6 = 16.
      const int most = (1 << order) - size + 1;
      expectDeconvolution<TypeParam>(channels, size, 0, {{most, most}, {most, 3}, {5, 4}, {2, 2}});
      // Beside a single row or column, no element of an even kernel covers it, so the sum to divide
      // by is 0. With a threshold, 1 takes its place; without one, all results are lost.
      expectDeconvolution<TypeParam>(channels, size, 0.01f, {{9, 8}, {1, 1}, {1, 5}, {6, 1}});
    }
  }
  // Here the sum of 0 does become a divisor. The reference has NaN in its frame then, and above()
  // turns each NaN among the results into 0.
  expectDeconvolution<TypeParam>(1, 2, 0, {{1, 4}, {4, 1}});
}

TYPED_TEST(Deconvolution, ResultsAreFixedToTheLastBit) {
  // The kernel is an image of 3 x 3 pixels without gaps between rows, so its pixels can be passed
  // as a plain array.
  TestImage<float> src({13, 12}, 3), dst = src, kernel({3, 3, Placement::Contiguous}, 3);
  fillReproducibly(src), fillReproducibly(kernel);
  src.forEach([&](int x, int y, int c) { src.set(x, y, c, std::abs(src.at(x, y, c)) / 1000); });
  kernel.forEach([&](int x, int y, int c) {
    // A strong centre again, so that the blur can be undone.
    kernel.set(x, y, c, (x == 1 && y == 1 ? 0.7f : 0) + std::abs(kernel.at(x, y, c)) / 30000);
  });
  int bytes = 0;
  ASSERT_EQ(TypeParam::getSize(3, 3, &bytes), nuqOk);
  ExactBuffer state(bytes);
  TypeParam::init(3, state.data(), kernel.pixels(), 3, 0.001f);
  TypeParam::run(3, src.pixels(), src.step(), dst.pixels(), dst.step(), src.size(), state.data());
  Checksum checksum;
  checksum.add(dst);
  EXPECT_EQ(checksum.value(), TypeParam::checksum);
}

// The surroundings are only guessed. Away from the edges, the original image is restored.
TEST(FourierDeconvolution, RestoresTheOriginalImage) {
  constexpr int size = 28, kernelSize = 3;
  // The elements add up to 1, so brightness is kept, and they are asymmetric, so a kernel that is
  // wrongly flipped or transposed would be noticed.
  const float kernel[9] = {0.05f, 0, 0.02f, 0.1f, 0.7f, 0.03f, 0, 0.06f, 0.04f};
  // One pixel larger on each side, so that blurring has real neighbours everywhere.
  TestImage<float> sharp({size + 2, size + 2}, 1), blurred({size, size}, 1), restored = blurred;
  blurred.forEach([&](int x, int y, int) {
    float sum = 0;
    // The first element meets the pixel at the lower right and the last one that at x, y: the
    // kernel is flipped. Its centre, element 4, meets x + 1, y + 1, which is why the comparison
    // below is shifted by one.
    for (int i = 0; i < 9; ++i) sum += kernel[i] * sharp.at(x + 2 - i % 3, y + 2 - i / 3);
    blurred.set(x, y, 0, sum);
  });
  int bytes = 0;
  // An order of 5 gives 32 x 32, enough for 28 + 2 = 30.
  ASSERT_EQ(nuqiDeconvFFTGetSize_32f(1, kernelSize, 5, &bytes), nuqOk);
  ExactBuffer memory(bytes);
  void* const state = memory.data();
  ASSERT_EQ(nuqiDeconvFFTInit_32f_C1R(state, kernel, kernelSize, 5, 0), nuqOk);
  ASSERT_EQ(nuqiDeconvFFT_32f_C1R(blurred.pixels(), blurred.step(), restored.pixels(),
                                  restored.step(), restored.size(), state),
            nuqOk);
  restored.forEach([&](int x, int y, int) {
    // Leaves the inner 8 x 8 pixels, from 10 to 17 in both directions.
    if (std::min({x, y, size - 1 - x, size - 1 - y}) < 10) return;
    EXPECT_NEAR(restored.at(x, y), sharp.at(x + 1, y + 1), 0.1);  // with values up to 1000
  });
}

// A mean of 4 x 4 pixels suppresses some frequencies completely. Only rounding errors are left of
// them, by which the image must not be divided.
TEST(FourierDeconvolution, IgnoresSuppressedFrequencies) {
  const std::vector<float> kernel(16, 1.0f / 16);
  int bytes = 0;
  // An order of 6 gives 64, enough for 50 + 3 = 53. Along an axis, the mean of 4 is 0 at
  // frequencies 16, 32 and 48.
  ASSERT_EQ(nuqiDeconvFFTGetSize_32f(1, 4, 6, &bytes), nuqOk);
  ExactBuffer memory(bytes);
  void* const state = memory.data();
  ASSERT_EQ(nuqiDeconvFFTInit_32f_C1R(state, kernel.data(), 4, 6, 0), nuqOk);
  TestImage<float> image({50, 40}, 1);
  // Works in place: source and destination are the same image.
  ASSERT_EQ(nuqiDeconvFFT_32f_C1R(
                image.pixels(), image.step(), image.pixels(), image.step(), image.size(), state),
            nuqOk);
  // A division by mere rounding errors would give far larger values.
  image.forEach([&](int x, int y, int) { ASSERT_LT(std::abs(image.at(x, y)), 1e6); });
}

// ---- Invalid arguments -------------------------------------------------------------------------

TEST(FourierDeconvolution, StatesContainNoStackData) {
  const float kernel[9] = {0, 0.1f, 0, 0, 0.9f};
  int bytes = 0;
  ASSERT_EQ(Fourier::getSize(1, 3, &bytes), nuqOk);
  EXPECT_TRUE(containsNoStackData(
      bytes, [&](void* state) { return Fourier::init(1, state, kernel, 3, 0); }));
}

TEST(Deconvolution, RejectsStatesOfTheOtherFamily) {
  const float kernel[9] = {1};
  int bytes[2] = {};
  ASSERT_EQ(Fourier::getSize(1, 3, &bytes[0]), nuqOk);
  ASSERT_EQ(LucyRichardson::getSize(1, 3, &bytes[1]), nuqOk);
  // Large enough for either family, as both states are built in the same memory one after the
  // other.
  ExactBuffer memory(std::max(bytes[0], bytes[1]));
  void* const state = memory.data();
  float pixel = 1;
  ASSERT_EQ(Fourier::init(1, state, kernel, 3, 0), nuqOk);
  // The other arguments are valid, so only the kind of state can be the reason. The second half
  // checks the opposite direction.
  EXPECT_EQ(LucyRichardson::run(1, &pixel, 4, &pixel, 4, {1, 1}, state), nuqErrSpecMismatch);
  ASSERT_EQ(LucyRichardson::init(1, state, kernel, 3, 0), nuqOk);
  EXPECT_EQ(Fourier::run(1, &pixel, 4, &pixel, 4, {1, 1}, state), nuqErrSpecMismatch);
}

TYPED_TEST(Deconvolution, ChecksArgumentsInOrder) {
  const float kernel[27] = {1, 1, 1};
  int bytes = 0;
  ASSERT_EQ(TypeParam::getSize(3, 3, &bytes), nuqOk);
  ExactBuffer memory(bytes);
  void* const state = memory.data();
  // Each call corrects the argument that was reported before, which shows the order: pointers, a
  // size of 0, then the threshold.
  EXPECT_EQ(TypeParam::init(1, state, nullptr, 0, -1), nuqErrNullPointer);
  EXPECT_EQ(TypeParam::init(1, state, kernel, 0, -1), nuqErrSize);
  EXPECT_EQ(TypeParam::init(1, state, kernel, 3, -1), nuqErrBadArgument);
  // 17 exceeds the 16 pixels of the transform or of the room.
  EXPECT_EQ(TypeParam::init(1, state, kernel, 17, 0), nuqErrSize);
  ASSERT_EQ(TypeParam::init(1, state, kernel, 3, 0), nuqOk);
  float image[300] = {};
  const auto run = [&](int channels, int srcStep, int dstStep, NuqSize size) {
    return TypeParam::run(channels, image, srcStep, image, dstStep, size, state);
  };
  constexpr int huge = std::numeric_limits<int>::max();
  EXPECT_EQ(TypeParam::run(1, image, 0, image, 0, {0, 0}, nullptr), nuqErrNullPointer);
  // The state is for one channel. This is noticed before the empty size and the steps of 0.
  EXPECT_EQ(run(3, 0, 0, {0, 0}), nuqErrSpecMismatch);
  // With a kernel of 3, a side of 15 needs 15 + 2 = 17 pixels and is one too long. For the largest
  // int, that sum would overflow and must not make the size look valid.
  for (NuqSize size : {NuqSize{0, 1}, {1, 0}, {15, 1}, {1, 15}, {huge, 1}, {1, huge}}) {
    EXPECT_EQ(run(1, 0, 0, size), nuqErrSize);
  }
  // Two floats need 8 bytes, so 7 is too short for the source, and 4 is too short for the
  // destination next.
  EXPECT_EQ(run(1, 7, 8, {2, 2}), nuqErrStep);
  EXPECT_EQ(run(1, 8, 4, {2, 2}), nuqErrStep);
  // Long enough, but no multiple of the 4 bytes of a float.
  EXPECT_EQ(run(1, 8, 10, {2, 2}), nuqErrStepAlignment);
  // The largest valid size: 14 + 2 = 16, with rows of 14 * 4 = 56 bytes.
  EXPECT_EQ(run(1, 56, 56, {14, 14}), nuqOk);
}

// Each kernel size leaves the areas behind the kernel at a different alignment.
TEST(Deconvolution, StatesFitIntoTheirReportedSizes) {
  const std::vector<float> kernel(3 * 81, 0.01f), src(3 * 400, 1.0f);
  std::vector<float> dst(3 * 400);
  for (int channels : {1, 3}) {
    for (int size = 1; size <= 9; ++size) {
      int bytes = 0;
      // Starts at the smallest transform that holds the kernel: size 5 gives bit_width(4) = 3 and
      // thus 8 pixels, and size 1 gives 0 and thus 1.
      for (int log = std::bit_width(size - 1u); log <= 6; ++log) {
        ASSERT_EQ(nuqiDeconvFFTGetSize_32f(channels, size, log, &bytes), nuqOk);
        ExactBuffer state(bytes);
        (channels == 1 ? nuqiDeconvFFTInit_32f_C1R : nuqiDeconvFFTInit_32f_C3R)(
            state.data(), kernel.data(), size, log, 0);
        // One pixel needs a frame of exactly the kernel's size, so it fits even the smallest
        // transform. A step of 12 suffices for one and three channels.
        EXPECT_EQ(
            Fourier::run(channels, src.data(), 12, dst.data(), 12, {1, 1}, state.data()), nuqOk);
      }
      for (NuqSize room : {NuqSize{size, size}, {390, size}, {size, 390}}) {
        ASSERT_EQ(nuqiDeconvLRGetSize_32f(channels, size, room, &bytes), nuqOk);
        ExactBuffer state(bytes);
        (channels == 1 ? nuqiDeconvLRInit_32f_C1R : nuqiDeconvLRInit_32f_C3R)(
            state.data(), kernel.data(), size, room, 0);
        // The largest region for this room, so that a run uses all of it. The long rooms leave a
        // single row or column of up to 390 pixels, within the 400 of the arrays.
        const NuqSize region = {room.width - size + 1, room.height - size + 1};
        const int step = 4 * channels * region.width;
        EXPECT_EQ(
            LucyRichardson::run(channels, src.data(), step, dst.data(), step, region, state.data()),
            nuqOk);
      }
    }
  }
}

TEST(FourierDeconvolution, ReportsSizes) {
  int spec, scratch, work, bytes = -5;
  ASSERT_EQ(nuqiFFTGetSize_C_32fc(11, 11, 2, nuqHintAccurate, &spec, &scratch, &work), nuqOk);
  EXPECT_EQ(nuqiDeconvFFTGetSize_32f(3, 5, 11, &bytes), nuqOk);
  // The FFT's scratch and work memory are never needed at once, so the larger of them counts. 8 <<
  // 22 is the size of 2^11 x 2^11 complex floats of 8 bytes.
  EXPECT_EQ(bytes, std::max(scratch, work) + spec + 304 + 9 * (8 << 22) + 128);
  const struct {
    int channels, kernelSize, order;
    NuqStatus expected;
  } cases[] = {
      {2, 0, 3, nuqErrSize},          {2, 9, 3, nuqErrChannelCount}, {1, 9, 3, nuqErrSize},
      {1, 1, -1, nuqErrSize},         {1, 1, 29, nuqErrFftOrder},    {1, 1, 100, nuqErrFftOrder},
      {1, 1, 14, nuqErrSizeOverflow}, {3, 1, 13, nuqErrSizeOverflow}};
  for (const auto& [channels, kernelSize, fftOrder, expected] : cases) {
    bytes = -5;
    EXPECT_EQ(nuqiDeconvFFTGetSize_32f(channels, kernelSize, fftOrder, &bytes), expected);
    // A failed call must leave the output as it was.
    EXPECT_EQ(bytes, -5);
  }
  // The same order that overflows with three channels still fits with one.
  EXPECT_EQ(nuqiDeconvFFTGetSize_32f(1, 1, 13, &bytes), nuqOk);
  EXPECT_EQ(nuqiDeconvFFTGetSize_32f(0, 0, 0, nullptr), nuqErrNullPointer);
}

TEST(LucyRichardson, ReportsSizes) {
  int spec, work, bytes = -5;
  ASSERT_EQ(
      nuqiFilterBorderGetSize({5, 5}, {30, 20}, nuqDataType32f, nuqDataType32f, 1, &spec, &work),
      nuqOk);
  EXPECT_EQ(nuqiDeconvLRGetSize_32f(1, 5, {30, 20}, &bytes), nuqOk);
  EXPECT_EQ(bytes, 2 * spec + work + 200 + 2 * 112 + 4 * 3504 + 192);
  EXPECT_EQ(nuqiDeconvLRGetSize_32f(3, 5, {30, 20}, &bytes), nuqOk);
  // With three channels there are three times as many filter specs, but the work memory still
  // counts once.
  EXPECT_EQ(bytes, 6 * spec + work + 600 + 2 * 304 + 6 * 3504 + 256);
  const struct {
    int channels, kernelSize;
    NuqSize room;
    NuqStatus expected;
  } cases[] = {{2, 0, {9, 9}, nuqErrSize},
               {2, 9, {9, 8}, nuqErrSize},
               {2, 9, {9, 9}, nuqErrChannelCount},
               {1, 3, {12000, 12000}, nuqErrSizeOverflow},
               {1, 3, {std::numeric_limits<int>::max(), 9}, nuqErrSizeOverflow}};
  for (const auto& [channels, kernelSize, room, expected] : cases) {
    bytes = -5;
    EXPECT_EQ(nuqiDeconvLRGetSize_32f(channels, kernelSize, room, &bytes), expected);
    EXPECT_EQ(bytes, -5);
  }
}

TEST(FourierDeconvolution, ResultsAtTheThresholdBecomeZero) {
  // A kernel of a single 1 changes nothing, so only the threshold of 0.5 affects the results: the
  // pixel equal to it is removed and the larger one is kept.
  const float kernel = 1, src[2] = {0.5f, 0.75f};
  int bytes = 0;
  ASSERT_EQ(Fourier::getSize(1, 1, &bytes), nuqOk);
  ExactBuffer state(bytes);
  ASSERT_EQ(Fourier::init(1, state.data(), &kernel, 1, 0.5f), nuqOk);
  float dst[2] = {7, 7};
  ASSERT_EQ(Fourier::run(1, src, 8, dst, 8, {2, 1}, state.data()), nuqOk);
  EXPECT_EQ(dst[0], 0);
  EXPECT_EQ(dst[1], 0.75f);
}

TEST(LucyRichardson, TinyPixelsBecomeZero) {
  // The threshold is 0, so only the fixed limit of about 1.18e-15 applies, which lies between the
  // two pixels. The kernel of 1 gives a correction of 1, so the larger one is kept exactly.
  const float kernel = 1, src[2] = {1e-15f, 2e-15f};
  int bytes = 0;
  ASSERT_EQ(LucyRichardson::getSize(1, 1, &bytes), nuqOk);
  ExactBuffer state(bytes);
  ASSERT_EQ(LucyRichardson::init(1, state.data(), &kernel, 1, 0), nuqOk);
  float dst[2] = {7, 7};
  ASSERT_EQ(LucyRichardson::run(1, src, 8, dst, 8, {2, 1}, state.data()), nuqOk);
  EXPECT_EQ(dst[0], 0);
  EXPECT_EQ(dst[1], 2e-15f);
}

TEST(LucyRichardson, RequiresAtLeastOneIteration) {
  int bytes = 0;
  ASSERT_EQ(nuqiDeconvLRGetSize_32f(1, 1, {1, 1}, &bytes), nuqOk);
  ExactBuffer memory(bytes);
  void* const state = memory.data();
  float pixel = 2;
  ASSERT_EQ(nuqiDeconvLRInit_32f_C1R(state, &pixel, 1, {1, 1}, 0), nuqOk);
  // The iterations are wrong here as well, but the alignment of the steps is checked first.
  EXPECT_EQ(nuqiDeconvLR_32f_C1R(&pixel, 6, &pixel, 6, {1, 1}, 0, state), nuqErrStepAlignment);
  EXPECT_EQ(nuqiDeconvLR_32f_C1R(&pixel, 4, &pixel, 4, {1, 1}, 0, state), nuqErrBadArgument);
  EXPECT_EQ(nuqiDeconvLR_32f_C1R(&pixel, 4, &pixel, 4, {1, 1}, 1, state), nuqOk);
}

}  // namespace
}  // namespace nuqi::test
