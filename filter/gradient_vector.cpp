// Gradients as vectors: both first derivatives at once, and their lengths and angles.
//
// Rows are added up first, into a smooth row and one of slopes; their neighbours then give the two
// derivatives. Of pixels with three channels the one with the longest gradient counts.
#include <nuqi/gradient_vector.h>

#include "core/move_pixels.h"
#include "core/vector_math/vector_math.h"
#include "core/vector_rows.h"
#include "filter/parts.h"
#include "filter/taps.h"

namespace nuqi {
namespace {

using taps::Slope;
using Floats = Register<float>;
using Words = Register<int16_t>;
using Integers = Register<int32_t>;

// ---- Operators ----------------------------------------------------------------------------------

// What smooths here adds up some floats in orders of its own. With one channel, pixels have the
// other order across until the last eight that fill a register.

// 1 2 1, as two pairs
struct PairedBinomial3 : taps::Binomial3 {
  template <typename V>
  NUQI_INLINE static V sum(const V* v) {
    return (v[-1] + v[0]) + (v[0] + v[1]);
  }
};
struct Binomial5 : taps::Binomial5 {
  template <typename V>
  NUQI_INLINE static V otherSum(const V* v) {
    return sum(v);
  }
};
struct ColouredScharr3 : taps::Scharr3<1> {
  template <typename V>
  NUQI_INLINE static V sum(const V* v) {
    return smallSum(v);
  }
};

template <typename SmoothTaps, typename AcrossTaps, typename DownTaps,
          typename ColouredTaps = SmoothTaps>
struct Operator {
  using Smooth = SmoothTaps;
  using Coloured = ColouredTaps;  // with three channels
  using Across = AcrossTaps;
  using Down = DownTaps;
};

using Falling3 = taps::Slope3<Slope::Falling>;
using Rising3 = taps::Slope3<Slope::Rising>;
struct Prewitt {
  using Small = Operator<taps::Flat3, Falling3, Rising3>;
};
struct Scharr {
  using Small = Operator<taps::Scharr3<1>, Rising3, Rising3, ColouredScharr3>;
};
struct Sobel {
  using Small = Operator<PairedBinomial3, Falling3, Rising3>;
  using Large = Operator<Binomial5, taps::Slope5<Slope::Falling>, taps::Slope5<Slope::Rising>>;
};

// ---- Lengths ------------------------------------------------------------------------------------

// Squared, to compare them; those of floats are rounded.
struct FloatLength {
  Floats squared;
  FloatLength(Floats x, Floats y)
      : squared(toRegister(_mm256_fmadd_ps(x.floats(), x.floats(), y.floats() * y.floats()))) {}
  NUQI_INLINE __m256i isLongerThan(const FloatLength& other) const {
    return _mm256_castps_si256(_mm256_cmp_ps(squared.floats(), other.squared.floats(), _CMP_GT_OQ));
  }
};
struct WordLength {
  Integers lower, upper;  // of the pixels in the lower and upper half of each 128-bit lane
  WordLength(Words x, Words y) {
    const __m256i low = _mm256_unpacklo_epi16(x.bits, y.bits);
    const __m256i high = _mm256_unpackhi_epi16(x.bits, y.bits);
    lower = {_mm256_madd_epi16(low, low)}, upper = {_mm256_madd_epi16(high, high)};
  }
  NUQI_INLINE __m256i isLongerThan(const WordLength& other) const {
    return _mm256_packs_epi32(isGreater(lower, other.lower), isGreater(upper, other.upper));
  }
};

// The root of a sum of squares below 2^30, to the nearest integer.
NUQI_INLINE Integers rootOf(Integers sum) {
  const Integers root{_mm256_cvttps_epi32(_mm256_sqrt_ps(_mm256_cvtepi32_ps(sum.bits)))};
  const Integers square{_mm256_madd_epi16(root.bits, root.bits)};
  return root - Integers{isGreater(sum - root, square)};
}

void storeLengths(const float* x, const float* y, float* lengths, int64_t width, NuqNormType norm) {
  if (norm == nuqNormL2) {
    ownVecMagnitude_32f(x, y, lengths, width);
    return;
  }
  const auto sum = [](Floats a, Floats b) NUQI_INLINE_LAMBDA {
    const Floats bits = Floats{_mm256_set1_epi32(0x7FFFFFFF)};
    return (a & bits) + (b & bits);
  };
  convertRow(lengths, width, sum, x, y);
}

void storeLengths(const int16_t* x, const int16_t* y, int16_t* lengths, int64_t width,
                  NuqNormType norm) {
  if (norm == nuqNormL2) {
    const auto root = [](Words a, Words b) NUQI_INLINE_LAMBDA {
      const WordLength length(a, b);
      return narrow<int16_t>(rootOf(length.lower), rootOf(length.upper));
    };
    return convertRow(lengths, width, root, x, y);
  }
  const auto sum = [](Words a, Words b) NUQI_INLINE_LAMBDA {
    return Words{_mm256_abs_epi16(a.bits)} + Words{_mm256_abs_epi16(b.bits)};
  };
  convertRow(lengths, width, sum, x, y);
}

// ---- Rows ---------------------------------------------------------------------------------------

// Where the caller wants results, or null.
template <typename D>
struct Results {
  Image<D> x, y, length;
  Image<float> angle;

  Results at(const NuqRectL& part) const {
    const auto move = [&](auto image) {
      if (image.pixels != nullptr) image.pixels = image.row(part.y) + part.x;
      return image;
    };
    return {move(x), move(y), move(length), move(angle)};
  }
};

constexpr int64_t pieceColumns = 256;

template <typename Operator, int channels, typename T, typename D>
class Gradients {
 public:
  static constexpr int reach = Operator::Across::reach, side = 2 * reach + 1;

  Gradients(Image<const T> windows, const Results<D>& results, NuqNormType norm)
      : windows_(windows), results_(results), norm_(norm) {}

  void filterRow(int64_t y, int64_t width) const {
    const int64_t whole = width / 8 * 8;
    if constexpr (std::is_integral_v<T>) {
      filterColumns(y, 0, width, NUQI_SUM(Smooth, sum), NUQI_SUM(Smooth, sum));
    } else if constexpr (channels == 1) {
      const int64_t last = std::max<int64_t>(whole - 8, 0);
      filterColumns(y, 0, last, NUQI_SUM(Smooth, sum), NUQI_SUM(Smooth, otherSum));
      filterColumns(y, last, width, NUQI_SUM(Smooth, sum), NUQI_SUM(Smooth, sum));
    } else if constexpr (reach == 1) {
      filterColumns(y, 0, width, NUQI_SUM(Smooth, sum), NUQI_SUM(Smooth, sum));
    } else {
      // The first eight columns of a run have an order of their own.
      filterColumns(y, 0, whole, NUQI_SUM(taps::Binomial5, otherSum),
                    NUQI_SUM(taps::Binomial5AcrossSecond, smallSum));
      const auto inTwoProducts = [](const auto* v) NUQI_INLINE_LAMBDA {
        return (taps::times<6>(v[0]) + (v[-2] + v[2])) + taps::times<4>(v[-1] + v[1]);
      };
      filterColumns(y, whole, width, inTwoProducts, NUQI_SUM(Smooth, sum));
    }
  }

 private:
  using Across = typename Operator::Across;
  using Down = typename Operator::Down;
  using Smooth =
      std::conditional_t<channels == 1, typename Operator::Smooth, typename Operator::Coloured>;
  using Sum = std::conditional_t<std::is_same_v<T, float>, float, Wide<T>>;

  template <typename SumDown, typename SumAcross>
  void filterColumns(int64_t y, int64_t begin, int64_t end, SumDown sumFirstDown,
                     SumAcross sumAcross) const {
    for (int64_t x = begin; x < end; x += pieceColumns) {
      const int64_t width = std::min(end - x, pieceColumns);
      // Both sums of rows, with the neighbours of the outermost pixels.
      constexpr int64_t most = pieceColumns + 2 * reach;
      const int64_t columns = width + 2 * reach;
      alignas(32) Sum smooth[most * channels], slopes[most * channels];
      const T* under[side];
      for (int i = 0; i < side; ++i) under[i] = windows_.row(y + i) + x * channels;
      taps::sumRows<Sum, side>(smooth, columns * channels, under, NUQI_SUM(Smooth, sum));
      if (x == begin) {
        const int64_t first = std::min<int64_t>(columns, 8);
        taps::sumRows<Sum, side>(smooth, first * channels, under, sumFirstDown);
      }
      taps::sumRows<Sum, side>(slopes, columns * channels, under, NUQI_SUM(Down, sum));

      D keptX[pieceColumns], keptY[pieceColumns];
      D* const gradientX = results_.x.pixels != nullptr ? results_.x.row(y) + x : keptX;
      D* const gradientY = results_.y.pixels != nullptr ? results_.y.row(y) + x : keptY;
      const auto derive = [&](const Sum* smoothRow, const Sum* slopeRow, D* dx, D* dy) {
        const auto toResult = [](auto sum) {
          return [=](const auto* v) NUQI_INLINE_LAMBDA { return convert(sum(v)); };
        };
        taps::sumNeighbours<Sum, side>(dx, width, smoothRow, toResult(NUQI_SUM(Across, sum)));
        taps::sumNeighbours<Sum, side>(dy, width, slopeRow, toResult(sumAcross));
      };
      if constexpr (channels == 1) {
        derive(smooth, slopes, gradientX, gradientY);
      } else {
        D dx[3][pieceColumns], dy[3][pieceColumns];
        Sum planes[2][3][most];
        split(smooth, planes[0], columns);
        split(slopes, planes[1], columns);
        for (int c = 0; c < 3; ++c) derive(planes[0][c], planes[1][c], dx[c], dy[c]);
        storeLongest<true>(gradientX, width, dx, dy);
        storeLongest<false>(gradientY, width, dx, dy);
      }
      measure(y, x, width, gradientX, gradientY);
    }
  }

  NUQI_INLINE static auto convert(Register<Sum> sum) {
    if constexpr (std::is_same_v<D, float> && std::is_integral_v<Sum>) {
      return toRegister(_mm256_cvtepi32_ps(sum.bits));
    } else {
      return sum;
    }
  }

  static void split(const Sum* pixels, Sum (&planes)[3][pieceColumns + 2 * reach], int64_t width) {
    constexpr Channels toPlanes = {.source = 3, .destinationPlanes = 3, .from = {0, 1, 2}};
    PixelMover<toPlanes, sizeof(Sum)> mover;
    mover.src[0] = reinterpret_cast<const char*>(pixels);
    for (int c = 0; c < 3; ++c) mover.dst[c] = reinterpret_cast<char*>(planes[c]);
    mover.moveRow(width);
  }

  // One of the derivatives, of the channel with the longest gradient, or of the first of them.
  template <bool isX>
  static void storeLongest(D* dst, int64_t width, const D (&dx)[3][pieceColumns],
                           const D (&dy)[3][pieceColumns]) {
    using V = Register<D>;
    using Length = std::conditional_t<std::is_same_v<D, float>, FloatLength, WordLength>;
    const auto choose = [](V x0, V y0, V x1, V y1, V x2, V y2) NUQI_INLINE_LAMBDA {
      const __m256i isSecond = Length(x1, y1).isLongerThan(Length(x0, y0));
      const V x = select(x0, x1, isSecond), y = select(y0, y1, isSecond);
      const __m256i isThird = Length(x2, y2).isLongerThan(Length(x, y));
      return isX ? select(x, x2, isThird) : select(y, y2, isThird);
    };
    convertRow(dst, width, choose, dx[0], dy[0], dx[1], dy[1], dx[2], dy[2]);
  }

  void measure(int64_t y, int64_t x, int64_t width, const D* dx, const D* dy) const {
    if (results_.length.pixels != nullptr) {
      storeLengths(dx, dy, results_.length.row(y) + x, width, norm_);
    }
    if (results_.angle.pixels == nullptr) return;
    float* const angles = results_.angle.row(y) + x;
    if constexpr (std::is_same_v<D, float>) {
      ownVmAtan2Entry_32f(dy, dx, angles, static_cast<int32_t>(width));
    } else {
      float floatX[pieceColumns], floatY[pieceColumns];
      const auto same = [](Floats a) NUQI_INLINE_LAMBDA { return a; };
      convertRow(floatX, width, same, dx);
      convertRow(floatY, width, same, dy);
      ownVmAtan2Entry_32f(floatY, floatX, angles, static_cast<int32_t>(width));
    }
  }

  Image<const T> windows_;
  Results<D> results_;
  NuqNormType norm_;
};

template <typename Operator, Layout layout, typename T, typename D>
void filter(Image<const T> src, const Results<D>& results, const Region& region, NuqNormType norm,
            const Border<T>& border, void* buffer) {
  using Rows = Gradients<Operator, elementsOf(layout), T, D>;
  const Mask mask(Rows::side, Rows::side);
  filterParts(layout, src, region, border, mask, reinterpret_cast<T*>(buffer),
              [&](Image<const T> windows, const NuqRectL& part) {
                const Rows rows(windows, results.at(part), norm);
                for (int64_t y = 0; y < part.height; ++y) rows.filterRow(y, part.width);
              },
              {.smallest = 4 * Rows::reach});
}

// ---- Calls --------------------------------------------------------------------------------------

template <typename T>
NuqStatus checkStep(const Image<T>& image) {
  if (image.step < 1) return nuqErrStep;
  return image.step % static_cast<int64_t>(sizeof(T)) == 0 ? nuqOk : nuqErrStepAlignment;
}
// Results that nobody wants have no step.
template <typename T>
NuqStatus checkResult(const Image<T>& image) {
  return image.pixels == nullptr ? nuqOk : checkStep(image);
}

NuqStatus checkNorm(NuqNormType norm) {
  return norm == nuqNormL1 || norm == nuqNormL2 ? nuqOk : nuqErrBadArgument;
}

template <typename Family>
NuqStatus checkMask(NuqMaskSize mask) {
  const bool isLarge = mask == nuqMask5x5 && requires {
    typename Family::Large;
  };
  return mask == nuqMask3x3 || isLarge ? nuqOk : nuqErrMaskSize;
}

template <typename Family, Layout layout, typename T, typename D>
NuqStatus computeGradients(Image<const T> src, const Results<D>& results, NuqSize roiSize,
                           NuqMaskSize mask, NuqNormType norm, NuqBorderType borderType,
                           const T* borderValue, void* buffer) {
  const Region region(roiSize);
  if (NuqStatus status = firstError(
          knownBorder(borderType, nuqBorderReplicate, nuqBorderMirror, nuqBorderConstant),
          notNull(src.pixels), checkStep(src), notNull(buffer), checkResult(results.x),
          checkResult(results.y), checkResult(results.length),
          results.length.pixels == nullptr ? nuqOk : checkNorm(norm), checkResult(results.angle),
          notEmpty(region), notNull(borderValue), checkMask<Family>(mask))) {
    return status;
  }
  const Border<T> border{borderType, borderValue};
  if constexpr (requires { typename Family::Large; }) {
    if (mask == nuqMask5x5) {
      filter<typename Family::Large, layout>(src, results, region, norm, border, buffer);
      return nuqOk;
    }
  }
  filter<typename Family::Small, layout>(src, results, region, norm, border, buffer);
  return nuqOk;
}

template <typename T, typename D>
NuqStatus filterSobel(Image<const T> src, Image<D> dst, NuqSize roiSize, NuqMaskSize mask,
                      NuqNormType norm, NuqBorderType borderType, T borderValue, void* buffer) {
  const auto isAligned = [](const auto& image) {
    return image.step % static_cast<int64_t>(sizeof(*image.pixels)) == 0;
  };
  if (NuqStatus status = firstError(
          notNull(src.pixels, dst.pixels, buffer), notEmpty(Region(roiSize)),
          isAligned(src) && isAligned(dst) ? nuqOk : nuqErrStepAlignment, checkMask<Sobel>(mask),
          checkNorm(norm), knownBorder(borderType, nuqBorderReplicate, nuqBorderConstant))) {
    return status;
  }
  return computeGradients<Sobel, Layout::C1, T, D>(src, {{}, {}, dst, {}}, roiSize, mask, norm,
                                                   borderType, &borderValue, buffer);
}

}  // namespace
}  // namespace nuqi

using namespace nuqi;

// Room for two rows of results, and for bordered copies of the edges, of which the whole region is
// one if it is small.
NuqStatus nuqiGradientVectorGetBufferSize(NuqSize roiSize, NuqMaskSize maskSize,
                                          NuqDataType dataType, int32_t numChannels,
                                          int32_t* bufferSize) {
  const Region region(roiSize);
  if (NuqStatus status =
          firstError(notNull(bufferSize), notEmpty(region), checkMask<Sobel>(maskSize))) {
    return status;
  }
  const int64_t elementBytes = dataType == nuqDataType8u                                  ? 1
                               : dataType == nuqDataType16u || dataType == nuqDataType16s ? 2
                               : dataType == nuqDataType32f                               ? 4
                                                                                          : 0;
  if (elementBytes == 0) return nuqErrDataType;
  if (numChannels != 1 && numChannels != 3) return nuqErrChannelCount;
  const int64_t reach = maskSize == nuqMask3x3 ? 1 : 2;
  const int64_t smaller = std::min(region.width, region.height);
  const int64_t larger = std::max(region.width, region.height);
  const int64_t rows = smaller < 4 * reach ? smaller + 2 * reach : 3 * reach;
  const ByteCount strip = ByteCount(larger + 2 * reach) * rows * (numChannels * elementBytes);
  return reportSize(ByteCount(region.width) * (elementBytes == 1 ? 4 : 8) + strip, bufferSize);
}

NuqStatus nuqiFilterSobelGetBufferSize(NuqSize roiSize, NuqMaskSize maskSize, NuqNormType normType,
                                       NuqDataType srcDataType, NuqDataType dstDataType,
                                       int32_t numChannels, int32_t* bufferSize) {
  if (NuqStatus status = firstError(checkMask<Sobel>(maskSize), checkNorm(normType))) return status;
  const bool isKnown = dstDataType == nuqDataType16s
                           ? srcDataType == nuqDataType8u
                           : dstDataType == nuqDataType32f &&
                                 (srcDataType == nuqDataType16u || srcDataType == nuqDataType16s ||
                                  srcDataType == nuqDataType32f);
  if (!isKnown) return nuqErrDataType;
  if (numChannels != 1) return nuqErrChannelCount;
  return nuqiGradientVectorGetBufferSize(roiSize, maskSize, srcDataType, 1, bufferSize);
}

#define FORM(name, code, T, D, form, layout, Value, address)                                     \
  NuqStatus nuqiGradientVector##name##_##code##_##form##R(                                       \
      const T* src, int32_t srcStep, D* gx, int32_t gxStep, D* gy, int32_t gyStep, D* magnitude, \
      int32_t magnitudeStep, float* angle, int32_t angleStep, NuqSize roiSize,                   \
      NuqMaskSize maskSize, NuqNormType normType, NuqBorderType borderType, Value borderValue,   \
      void* buffer) {                                                                            \
    return computeGradients<name, Layout::layout, T, D>(                                         \
        {src, srcStep},                                                                          \
        {{gx, gxStep}, {gy, gyStep}, {magnitude, magnitudeStep}, {angle, angleStep}}, roiSize,   \
        maskSize, normType, borderType, address, buffer);                                        \
  }
#define TYPE(name, code, T, D)                    \
  FORM(name, code, T, D, C1, C1, T, &borderValue) \
  FORM(name, code, T, D, C3C1, C3, const T*, borderValue)
#define FAMILY(name)                  \
  TYPE(name, 8u16s, uint8_t, int16_t) \
  TYPE(name, 16s32f, int16_t, float)  \
  TYPE(name, 16u32f, uint16_t, float) \
  TYPE(name, 32f, float, float)

FAMILY(Prewitt)
FAMILY(Scharr)
FAMILY(Sobel)

#define SOBEL(code, T, D)                                                                        \
  NuqStatus nuqiFilterSobel_##code##_C1R(const T* src, int32_t srcStep, D* dst, int32_t dstStep, \
                                         NuqSize roiSize, NuqMaskSize maskSize,                  \
                                         NuqNormType normType, NuqBorderType borderType,         \
                                         T borderValue, void* buffer) {                          \
    return filterSobel<T, D>({src, srcStep}, {dst, dstStep}, roiSize, maskSize, normType,        \
                             borderType, borderValue, buffer);                                   \
  }
SOBEL(8u16s, uint8_t, int16_t)
SOBEL(16s32f, int16_t, float)
SOBEL(16u32f, uint16_t, float)
SOBEL(32f, float, float)
