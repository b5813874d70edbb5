// Weighted sums of the voxels under a kernel, divided and rounded to 16 bits. There are no borders:
// the voxels around the region must be in memory.
#include <nuqr/filter.h>

#include "core/buffer.h"
#include "volume/check.h"
#include "volume/kernel.h"

namespace nuqi {
namespace {

// How a sum is divided. Each method rounds differently, and which one a call uses is fixed.
enum class Division {
  Exact,       // the quotient, rounded half to even
  Reciprocal,  // times the reciprocal in single precision, in the caller's rounding mode
  Floats       // row sums added in single precision, times the reciprocal, rounded half to even
};

bool isPowerOfTwo(int32_t divisor) {
  return divisor > 0 && (divisor & (divisor - 1)) == 0;
}

// Whether all taps are kept in 16 bits. The lowest and the highest 16-bit value are excluded, which
// affects divisionOf and is fixed.
bool areShort(const Kernel3D<int32_t>& kernel) {
  for (int64_t i = 0; i < kernel.count(); ++i) {
    if (kernel.tap(i) < -32767 || kernel.tap(i) > 32766) return false;
  }
  return true;
}

int64_t sumOf(const Kernel3D<int32_t>& kernel) {
  int64_t sum = 0;
  for (int64_t i = 0; i < kernel.count(); ++i) sum += kernel.tap(i);
  return sum;
}

Division divisionOf(const Kernel3D<int32_t>& kernel, bool isShort, int64_t width, int32_t divisor) {
  const VolumeSize& size = kernel.size;
  const bool isLight = isShort && width >= 16 && sumOf(kernel) <= 98301;
  const bool isCube = size.width == size.height && size.width == size.depth;
  if (isCube && (size.width == 3 || size.width == 5) && !isLight) return Division::Floats;
  const bool isThick = size.width >= 3 && size.height >= 3 && size.depth >= 3;
  return isLight && isThick && !isPowerOfTwo(divisor) ? Division::Reciprocal : Division::Exact;
}

void storeTimes(int16_t* dst, int64_t count, const Doubles& sums, float reciprocal) {
  const __m256 value = toSingle(sums) * _mm256_set1_ps(reciprocal);
  const __m256 inRange =
      _mm256_min_ps(_mm256_max_ps(value, _mm256_set1_ps(INT16_MIN)), _mm256_set1_ps(INT16_MAX));
  storeLanes(dst, count, Register<int32_t>{_mm256_cvtps_epi32(inRange)});
}

// Computes up to eight results. The sum of each kernel row is exact.
template <typename Tap, typename RowAt>
NUQI_INLINE void storeFloats(const Kernel3D<Tap>& kernel, RowAt rowAt, int64_t x, int64_t count,
                             float reciprocal, int16_t* dst) {
  __m256 sum = _mm256_setzero_ps();
  kernel.forRows(rowAt, [&](const Tap* taps, const int16_t* voxels) NUQI_INLINE_LAMBDA {
    Doubles row{};
    addRow(row, taps, voxels + x, kernel.size.width, count);
    sum += toSingle(row);
  });
  const __m256 value = sum * _mm256_set1_ps(reciprocal);
  storeNearest(dst + x, count, Doubles{toDoubles(value, 0), toDoubles(value, 1)});
}

// Reverses the taps, since this is a convolution: the last tap belongs to the first voxel.
template <typename Tap>
Kernel3D<Tap> reversed(const Kernel3D<int32_t>& kernel, void* buffer) {
  Tap* const taps = alignedUp<Tap>(buffer, alignof(Tap));
  const int64_t count = kernel.count();
  for (int64_t i = 0; i < count; ++i) {
    taps[i] = static_cast<Tap>(kernel.tap(count - 1 - i));
  }
  return {taps, kernel.size};
}

// Source and Destination are Volume or PlaneArray.
template <typename Tap, typename Source, typename Destination>
void filterVolume(const Source& src, const Destination& dst, const VolumeSize& size,
                  const Kernel3D<Tap>& kernel, const NuqPoint3D& anchor, Division division,
                  int32_t divisor) {
  const IntegerKernel<int16_t, Tap> integers(kernel);
  const int64_t left = kernel.size.width - 1 - anchor.x, top = kernel.size.height - 1 - anchor.y,
                front = kernel.size.depth - 1 - anchor.z;
  // The divisor is always rounded to single precision, which is fixed.
  const auto floatDivisor = static_cast<float>(divisor);
  const float reciprocal = 1 / floatDivisor;
  const Divisor exactDivisor(static_cast<int64_t>(floatDivisor));
  for (int64_t z = 0; z < size.depth; ++z) {
    for (int64_t y = 0; y < size.height; ++y) {
      int16_t* const row = dst.plane(z).row(y);
      const auto rowAt = [&](int64_t plane, int64_t line) NUQI_INLINE_LAMBDA {
        return src.plane(z - front + plane).row(y - top + line) - left;
      };
      if (division == Division::Floats) {
        forPieces<8, 1>(size.width, [&](BlocksAtOnce<1>, int64_t x, auto count) NUQI_INLINE_LAMBDA {
          storeFloats(kernel, rowAt, x, count, reciprocal, row);
        });
      } else {
        integers.sumRow(rowAt, size.width,
                        [&](int64_t x, int64_t count, const Doubles& sums) NUQI_INLINE_LAMBDA {
                          if (division == Division::Exact) {
                            storeNearest(row + x, count, sums / exactDivisor);
                          } else {
                            storeTimes(row + x, count, sums, reciprocal);
                          }
                        });
      }
    }
  }
}

template <typename Source, typename Destination>
NuqStatus filter(const Source& src, const Destination& dst, const VolumeSize& size,
                 const Kernel3D<int32_t>& kernel, const NuqPoint3D& anchor, int32_t divisor,
                 void* buffer) {
  if (NuqStatus status = firstError(notNull(kernel.taps), notEmpty(size), notEmpty(kernel.size),
                                    divisor == 0 ? nuqErrSize : nuqOk, notNull(buffer))) {
    return status;
  }
  const bool isShort = areShort(kernel);
  const Division division = divisionOf(kernel, isShort, size.width, divisor);
  if (isShort) {
    filterVolume(src, dst, size, reversed<int16_t>(kernel, buffer), anchor, division, divisor);
  } else {
    filterVolume(src, dst, size, reversed<int32_t>(kernel, buffer), anchor, division, divisor);
  }
  return nuqOk;
}

}  // namespace
}  // namespace nuqi

using namespace nuqi;

// The reported size is fixed. The reversed taps fit into it.
NuqStatus nuqrFilterGetBufSize(NuqVolumeSize dstSize, NuqVolumeSize kernelSize, int32_t numChannels,
                               int32_t* bufferSize) {
  const VolumeSize kernel(kernelSize);
  if (NuqStatus status =
          firstError(notNull(bufferSize), notEmpty(VolumeSize(dstSize)), notEmpty(kernel),
                     numChannels != 1 ? nuqErrChannelCount : nuqOk)) {
    return status;
  }
  return reportSize(ByteCount(kernel.width).roundedUp(2) * kernel.height * kernel.depth * 16 +
                        ByteCount(dstSize.width).roundedUp(16) * 4 + 64,
                    bufferSize);
}

NuqStatus nuqrFilter_16s_C1V(const int16_t* src, int32_t srcStep, int32_t srcPlaneStep,
                             int16_t* dst, int32_t dstStep, int32_t dstPlaneStep,
                             NuqVolumeSize dstSize, const int32_t* kernel, NuqVolumeSize kernelSize,
                             NuqPoint3D anchor, int32_t divisor, void* buffer) {
  if (NuqStatus status = notNull(src, dst)) return status;
  return filter(Volume<const int16_t>{src, srcPlaneStep, wholeStep<int16_t>(srcStep)},
                Volume<int16_t>{dst, dstPlaneStep, wholeStep<int16_t>(dstStep)}, dstSize,
                {kernel, kernelSize}, anchor, divisor, buffer);
}

NuqStatus nuqrFilter_16s_C1PV(const int16_t* const* src, int32_t srcStep, int16_t* const* dst,
                              int32_t dstStep, NuqVolumeSize dstSize, const int32_t* kernel,
                              NuqVolumeSize kernelSize, NuqPoint3D anchor, int32_t divisor,
                              void* buffer) {
  if (NuqStatus status = notNull(src, dst)) return status;
  return filter(PlaneArray<const int16_t>{src, wholeStep<int16_t>(srcStep)},
                PlaneArray<int16_t>{dst, wholeStep<int16_t>(dstStep)}, dstSize,
                {kernel, kernelSize}, anchor, divisor, buffer);
}
