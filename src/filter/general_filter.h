// What the general filter's entry points and its kernels have in common: the spec, and the contract
// of a kernel.
//
// A region is cut into parts (filter/parts.h), and one kernel call filters one part. The part's
// width decides how some kernels add and round, so parts must not be merged.
#pragma once

#include <nuqi/general_filter.h>

#include "core/image.h"
#include "filter/mask.h"

namespace nuqi {

// The spec: this record at the first multiple of 64 bytes in the caller's memory, with the
// coefficients behind it, row by row in the caller's order.
struct alignas(64) FilterSpec {
  int32_t id = 0;  // written last
  NuqDataType dataType;
  NuqDataType coefficientType;  // 16s for whole coefficients with a divisor, 32f or 64f
  int32_t channels;
  int32_t maskWidth, maskHeight;
  NuqRoundMode roundMode;  // without nuqRoundAccurate
  int32_t offset = 0;      // is added to every result; 0 but for 8u and 16u
  float offsetOfSum = 0;   // is added to a sum that is divided afterwards: offset times divisor
  // For whole coefficients only.
  bool isAccurate = false;
  bool hasSafePairs = false;  // all coefficients lie between -32767 and 32766
  bool gap[2] = {};           // named, so that no bytes of the stack get into the caller's memory
  int32_t divisor = 1;        // any but 0
  float reciprocal = 1;       // of the divisor, in single precision
  int32_t end[4] = {};

  Mask mask() const { return {maskWidth, maskHeight}; }

  // Rows of whole coefficients have an even length, with a 0 at the end of odd ones, so that two
  // neighbours can be loaded as a pair.
  int64_t coefficientsPerRow() const {
    return coefficientType == nuqDataType16s ? (int64_t{maskWidth} + 1) & ~1 : maskWidth;
  }
  template <typename C>
  const C* coefficients(int64_t row) const {
    return reinterpret_cast<const C*>(this + 1) + row * coefficientsPerRow();
  }
};

// A kernel filters one part of the region, from 1 x 1 pixels on.
//
// windows is the pixel under the mask's first coefficient for the part's first result. The windows
// may end at an unreadable page, so nothing is read after the last pixel of the last window, and
// exactly the part is written. Rows of both images may start at any address. Sums are kept in
// registers: there is no work memory.
template <typename T>
using PartFilter = void(Image<const T> windows, Image<T> dst, const Region& part, int channels,
                        const FilterSpec& spec);

// With whole coefficients: 8u with 1, 3 and 4 channels, 16s with one.
PartFilter<uint8_t> ownFilterBorder;
PartFilter<int16_t> ownFilterBorder;

// With coefficients of 32f, and 1, 3 and 4 channels.
PartFilter<uint8_t> ownFilterBorder32f;
PartFilter<int16_t> ownFilterBorder32f;
PartFilter<uint16_t> ownFilterBorder32f;
PartFilter<float> ownFilterBorder32f;

// The part of it for pixels of 3 and 4 floats, under masks of several columns.
PartFilter<float> ownFilterPixels_32f;

// What nuqiFilterBorderGetSize tells, or less where all pixels are in memory, which needs no
// copies. That is fixed, since the sizes of other families contain it.
NuqStatus getFilterSizes(NuqSize kernelSize, NuqSize roiSize, NuqDataType dataType,
                         NuqDataType kernelType, int32_t numChannels, bool isAllInMemory,
                         int32_t* specSize, int32_t* bufferSize);

// Doubles of one channel. The coefficients follow one another forwards (1) or backwards (-1), the
// window's first one first. Masks of one column can be summed in groups of taps or one by one,
// which rounds differently.
void ownFilterCore_64f(Image<const double> windows, Image<double> dst, const Region& part,
                       const Mask& mask, const double* coefficients, int64_t direction,
                       bool sumsColumnsInGroups);

}  // namespace nuqi
