// Shared by the general filter's entry points and kernels: the spec, and the contract of a kernel.
//
// A region is split into parts (filter/parts.h), and each kernel call filters one part. In some
// kernels, the part's width affects how sums are ordered and rounded, so parts must not be merged.
#pragma once

#include <nuqi/general_filter.h>

#include "core/image.h"
#include "filter/mask.h"

namespace nuqi {

// The spec. This record starts at the first multiple of 64 bytes in the caller's memory. The
// coefficients follow it, row by row in the caller's order.
struct alignas(64) FilterSpec {
  int32_t id = 0;  // written last
  NuqDataType dataType;
  NuqDataType coefficientType;  // 16s for integer coefficients with a divisor, or 32f or 64f
  int32_t channels;
  int32_t maskWidth, maskHeight;
  NuqRoundMode roundMode;  // without nuqRoundAccurate
  int32_t offset = 0;      // added to every result; 0 except for 8u and 16u
  float offsetOfSum = 0;   // offset * divisor, for sums that are divided afterwards
  // For integer coefficients only.
  bool isAccurate = false;
  bool hasSafePairs = false;  // all coefficients are between -32767 and 32766
  bool gap[2] = {};           // explicit, so that no stack contents get into the caller's memory
  int32_t divisor = 1;        // never 0
  float reciprocal = 1;       // of the divisor, in single precision
  int32_t end[4] = {};

  Mask mask() const { return {maskWidth, maskHeight}; }

  // Rows of integer coefficients have an even length, with a 0 appended to odd ones, so that
  // neighbours can be loaded as pairs.
  int64_t coefficientsPerRow() const {
    return coefficientType == nuqDataType16s ? (int64_t{maskWidth} + 1) & ~1 : maskWidth;
  }
  template <typename C>
  const C* coefficients(int64_t row) const {
    return reinterpret_cast<const C*>(this + 1) + row * coefficientsPerRow();
  }
};

// A kernel filters one part of the region, of at least 1 x 1 pixels.
//
// windows starts at the pixel under the mask's first coefficient for the part's first result. The
// windows may end at an unreadable page, so kernels must not read beyond the last pixel of the last
// window, and must write exactly the part. Rows of both images may start at any address. Kernels
// get no work buffer: they keep sums in registers or on the stack.
template <typename T>
using PartFilter = void(Image<const T> windows, Image<T> dst, const Region& part, int channels,
                        const FilterSpec& spec);

// With integer coefficients: 8u images with 1, 3 or 4 channels, and single-channel 16s images.
PartFilter<uint8_t> ownFilterBorder;
PartFilter<int16_t> ownFilterBorder;

// With 32f coefficients, for 1, 3 or 4 channels.
PartFilter<uint8_t> ownFilterBorder32f;
PartFilter<int16_t> ownFilterBorder32f;
PartFilter<uint16_t> ownFilterBorder32f;
PartFilter<float> ownFilterBorder32f;

// Called by ownFilterBorder32f for most 32f images with 3 or 4 channels.
PartFilter<float> filterFloatPixels;

// The sizes that nuqiFilterBorderGetSize reports. If all pixels are in memory, they can be smaller,
// as no copies are needed. Fixed: the sizes that other families report include them.
NuqStatus getFilterSizes(NuqSize kernelSize, NuqSize roiSize, NuqDataType dataType,
                         NuqDataType kernelType, int32_t numChannels, bool isAllInMemory,
                         int32_t* specSize, int32_t* bufferSize);

// Filters single-channel doubles. The first coefficient is that of the window's first pixel; the
// others follow in memory (direction 1) or precede it (-1). Under masks of one column, taps can be
// summed in groups of neighbours or in interleaved partial sums, which rounds differently.
void ownFilterCore_64f(Image<const double> windows, Image<double> dst, const Region& part,
                       const Mask& mask, const double* coefficients, int64_t direction,
                       bool sumsColumnsInGroups);

}  // namespace nuqi
