// Bartlett and Hamming windows. Pixels are multiplied by the coefficients in single precision, and
// the products are rounded in the caller's rounding mode.
#include <nuqi/window.h>

#include <algorithm>
#include <cmath>

#include "core/buffer.h"
#include "core/check.h"
#include "core/convert_loop.h"
#include "core/vector_math/vector_math.h"
#include "frame/alias.h"

namespace nuqi {
namespace {

enum class Kind {
  Bartlett,
  Hamming
};

constexpr double fullTurn = 6.283185307179586;

void fillBartlett(float* window, int64_t size) {
  const float slope = 2.0f / static_cast<float>(size - 1);
  for (int64_t i = 0; 2 * i < size; ++i) {
    const bool isMiddle = 2 * i == size - 1;
    window[i] = window[size - 1 - i] = isMiddle ? 1 : static_cast<float>(i) * slope;
  }
}

// 0.54 - 0.46 cos(2 pi i / (size - 1)). A recurrence gives the cosines, so two evaluations serve
// any size.
void fillHamming(float* window, int64_t size) {
  double cosines[2] = {
      fullTurn / static_cast<double>(size - 1), 2 * fullTurn / static_cast<double>(size - 1)};
  ownVmCosEntry_64f(cosines, cosines, 2);
  const double step = cosines[0] * 2, doubleStep = 2 * cosines[1];
  double last[4] = {0.46, 0.46 * step - cosines[0] * 0.46};
  last[2] = last[1] * step - last[0];
  last[3] = last[2] * step - last[1];
  for (int64_t i = 0; 2 * i < size; ++i) {
    double& cosine = last[i % 4];
    if (i >= 4) cosine = last[(i - 2) % 4] * doubleStep - cosine;
    const bool isMiddle = 2 * i == size - 1;
    window[i] = window[size - 1 - i] = isMiddle ? 1 : static_cast<float>(0.54 - cosine);
  }
}

// The areas of the caller's work buffer.
struct Windows {
  float *along, *down;

  Windows(BufferAreas& areas, const Region& region)
      : along(areas.take<float>(region.width, 16)), down(areas.take<float>(region.height, 16)) {}
};

// ---- Radial windows ----------------------------------------------------------------------------

// The cosine of angles from 0 to pi, computed as the sine of pi / 2 - angle. Pi is split into five
// parts, which keeps this difference exact.
NUQI_INLINE __m256 cosineOf(__m256 angle) {
  constexpr float partsOfPi[] = {3.140625f, 9.675025939941406e-4f, 1.5099067240953445e-7f,
                                 5.115907697472721e-12f, 1.078060505991553e-14f};
  __m256 rest = angle;
  for (float part : partsOfPi) rest -= 0.5f * part;
  const __m256 signs = _mm256_set1_ps(-0.0f);
  const __m256 x = _mm256_andnot_ps(signs, rest), square = x * x;
  __m256 series = _mm256_set1_ps(2.630033804962295e-6f);
  for (float c : {-1.9820664601866156e-4f, 8.333215489983559e-3f, -0.1666666567325592f}) {
    series = series * square + c;
  }
  const __m256 sine = series * (square * x) + x;
  const __m256 isObtuse = _mm256_cmp_ps(rest, _mm256_setzero_ps(), _CMP_GT_OQ);
  return _mm256_xor_ps(sine, _mm256_and_ps(isObtuse, signs));
}

// The window falls off from the centre of the region to the largest ellipse that fits into it, and
// is symmetric in both directions.
class RadialWindow {
 public:
  RadialWindow(Kind kind, const Region& region)
      : kind_(kind),
        halfWidth_(static_cast<float>(region.width) / 2),
        halfHeight_(static_cast<float>(region.height) / 2),
        scale_(static_cast<float>(
            (kind == Kind::Bartlett ? 2.0 : fullTurn) / static_cast<double>(region.width))) {
    const float quotient = halfWidth_ / halfHeight_;
    ratio_ = quotient * quotient;
    acrossSquare_ = 1 / (halfWidth_ * halfWidth_);
    downSquare_ = 1 / (halfHeight_ * halfHeight_);
  }

  // The coefficients of eight pixels in a row, the first of which lies in this column.
  NUQI_INLINE Register<float> at(int64_t column, int64_t row) const {
    const __m256i columns = _mm256_add_epi32(
        _mm256_set1_epi32(static_cast<int32_t>(column)), _mm256_setr_epi32(0, 1, 2, 3, 4, 5, 6, 7));
    const __m256 across = halfWidth_ - _mm256_cvtepi32_ps(columns);
    const float down = halfHeight_ - static_cast<float>(row);
    const __m256 distance = _mm256_sqrt_ps(across * across + down * down * ratio_);
    const __m256 isInside = _mm256_cmp_ps(
        across * across * acrossSquare_ + down * down * downSquare_, _mm256_set1_ps(1), _CMP_LT_OQ);
    if (kind_ == Kind::Bartlett) {
      return toRegister(_mm256_and_ps(isInside, 1 - distance * scale_));
    }
    const __m256 angle = _mm256_and_ps(isInside, (halfWidth_ - distance) * scale_);
    return toRegister(0.54f - cosineOf(angle) * 0.46f);
  }

 private:
  Kind kind_;
  float halfWidth_, halfHeight_, scale_;
  float ratio_, acrossSquare_, downSquare_;
};

// ---- Calls -------------------------------------------------------------------------------------

// Multiplies each pixel by a factor for its row and a coefficient for its column.
template <typename T>
void multiplyRow(const T* src, T* dst, int64_t width, float factor, const float* coefficients) {
  const __m256 common = _mm256_set1_ps(factor);
  const auto product = [=](Register<float> pixels, Register<float> coefficient) NUQI_INLINE_LAMBDA {
    const __m256 value = pixels.floats() * common * coefficient.floats();
    if constexpr (std::is_same_v<T, float>) {
      return toRegister(value);
    } else {
      return Register<int32_t>{_mm256_cvtps_epi32(value)};
    }
  };
  convertRow(dst, width, product, src, coefficients);
}

template <Kind kind, bool isRadial, typename T>
NuqStatus applyWindow(Image<const T> src, Image<T> dst, const Region& region, void* buffer) {
  const bool isTooSmall = region.width < 3 || region.height < 3;
  if (NuqStatus status =
          firstError(notNull(src.pixels, dst.pixels, buffer), isTooSmall ? nuqErrSize : nuqOk,
                     positiveSteps(src.step, dst.step))) {
    return status;
  }
  BufferAreas areas(buffer, 64);
  const Windows windows(areas, region);
  const auto fill = kind == Kind::Bartlett ? fillBartlett : fillHamming;
  fill(windows.along, region.width);
  fill(windows.down, region.height);
  if constexpr (!isRadial) {
    // With floats, the last width % 4 pixels are multiplied by the coefficient of their column
    // first, then by that of their row.
    const int64_t last = std::is_same_v<T, float> ? region.width % 4 : 0;
    const int64_t width = region.width - last;
    for (int64_t y = 0; y < region.height; ++y) {
      if (width > 0) multiplyRow(src.row(y), dst.row(y), width, windows.down[y], windows.along);
      for (int64_t x = width; x < region.width; ++x) {
        const float product = static_cast<float>(loadElement(src.row(y) + x)) * windows.along[x];
        storeElement(dst.row(y) + x, static_cast<T>(product * windows.down[y]));
      }
    }
  } else {
    // If there is a middle row, it uses the one-dimensional window, whose memory is then free for
    // the other rows.
    const int64_t middleRow = region.height / 2, middleColumn = region.width / 2;
    if (region.height % 2 == 1) {
      multiplyRow(src.row(middleRow), dst.row(middleRow), region.width, 1, windows.along);
    }
    const RadialWindow radial(kind, region);
    for (int64_t y = 0; y < middleRow; ++y) {
      for (int64_t x = 0; x < middleColumn; x += 8) {
        radial.at(x, y).storeFirst(windows.along + x, std::min<int64_t>(middleColumn - x, 8));
      }
      std::reverse_copy(
          windows.along, windows.along + middleColumn, windows.along + region.width - middleColumn);
      if (region.width % 2 == 1) windows.along[middleColumn] = windows.down[y];
      for (int64_t row : {y, region.height - 1 - y}) {
        multiplyRow(src.row(row), dst.row(row), region.width, 1, windows.along);
      }
    }
  }
  return nuqOk;
}

}  // namespace
}  // namespace nuqi

using namespace nuqi;

NuqStatus nuqiWinBartlettGetBufferSize(NuqDataType dataType, NuqSize roiSize, int32_t* bufferSize) {
  if (bufferSize == nullptr) return nuqErrNullPointer;
  if (roiSize.width < 3 || roiSize.height < 3) return nuqErrSize;
  if (dataType != nuqDataType8u && dataType != nuqDataType16u && dataType != nuqDataType32f) {
    return nuqErrDataType;
  }
  BufferAreas areas;
  Windows(areas, roiSize);
  return reportSize(areas.bytes().roundedUp(16) + 64, bufferSize) == nuqOk ? nuqOk : nuqErrSize;
}

#define FORM(name, kind, isRadial, code, T)                                                    \
  NuqStatus nuqiWin##name##_##code##_C1R(                                                      \
      const T* src, int32_t srcStep, T* dst, int32_t dstStep, NuqSize roiSize, void* buffer) { \
    return applyWindow<kind, isRadial, T>({src, srcStep}, {dst, dstStep}, roiSize, buffer);    \
  }                                                                                            \
  NuqStatus nuqiWin##name##_##code##_C1IR(                                                     \
      T* srcDst, int32_t srcDstStep, NuqSize roiSize, void* buffer) {                          \
    return applyWindow<kind, isRadial, T>(                                                     \
        {srcDst, srcDstStep}, {srcDst, srcDstStep}, roiSize, buffer);                          \
  }
#define FORMS(name, kind, isRadial)         \
  FORM(name, kind, isRadial, 8u, uint8_t)   \
  FORM(name, kind, isRadial, 16u, uint16_t) \
  FORM(name, kind, isRadial, 32f, float)

NUQI_ALIAS(nuqiWinBartlettSepGetBufferSize, nuqiWinBartlettGetBufferSize);
NUQI_ALIAS(nuqiWinHammingGetBufferSize, nuqiWinBartlettGetBufferSize);
NUQI_ALIAS(nuqiWinHammingSepGetBufferSize, nuqiWinBartlettGetBufferSize);
FORMS(Bartlett, Kind::Bartlett, true)
FORMS(BartlettSep, Kind::Bartlett, false)
FORMS(Hamming, Kind::Hamming, true)
FORMS(HammingSep, Kind::Hamming, false)
