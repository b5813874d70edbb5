// Fourier transforms of lengths that are products of small factors.
//
// Eight sequences are transformed at once, one in each lane of the registers. Down an image, these
// are eight neighbouring columns. Along rows, they are eight short rows, or the interleaved parts
// of a long one: with a length of 8 m, lane l takes every eighth element from element l on, and a
// last pass combines the eight transforms. A sequence gives the same bits in any of these ways.
#pragma once

#include "core/buffer.h"
#include "core/image.h"

namespace nuqi {

// y[k] is the scale times the sum of all x[n] exp(-2 pi i nk / length), or exp(+2 pi i nk / length)
// in the inverse direction.
struct Fourier {
  enum Direction : bool {
    Forward,
    Inverse
  };
  Direction direction;
  float scale;
};

struct FactorPlan {
  // Rows of up to this length need no work buffer.
  static constexpr int64_t longestWithoutWork = 128;

  int64_t length = 0;
  uint8_t factors[24] = {};  // the last pass first; this size leaves no padding
  const float* tables = nullptr;

  // Factorises the length. Returns false if a prime factor is too large.
  bool find(int64_t wholeLength);
  void takeTables(BufferAreas& areas);

  bool exists() const { return length > 0; }
  bool needsWork() const { return length > longestWithoutWork; }

  // The bytes that work buffers need, counted from their first 64-byte boundary. Columns need 64
  // bytes per element, and so do rows that are transformed eight at a time, like columns.
  int64_t rowWork() const { return needsWork() ? 8 * length + 32 : 0; }
  int64_t rowsWork(int64_t count) const {
    return needsWork() && count >= length ? 64 * length : rowWork();
  }
};

// The destination may be the source.
void transformRowByFactors(const FactorPlan& plan, Fourier transform, const NuqComplex32f* src,
                           NuqComplex32f* dst, void* work);

void transformRowsByFactors(const FactorPlan& plan, Fourier transform,
                            Image<const NuqComplex32f> src, Image<NuqComplex32f> dst, int64_t count,
                            void* work);

// Columns of complex values in an image. The real and the imaginary part lie `stride` floats apart.
// In pixels of several channels, each channel counts as a column of its own.
struct PairColumns {
  int64_t count;
  int64_t channels = 1, stride = 1;

  int64_t placeOf(int64_t column) const {
    return column / channels * 2 * stride + column % channels;
  }
};

// Returns how many columns have been transformed: all, or all but the last few that don't fill the
// lanes.
int64_t transformColumnsByFactors(const FactorPlan& plan, Fourier transform, Image<const char> src,
                                  Image<char> dst, const PairColumns& columns, void* work);

// Transforms rows and columns together, which passes through the image less often. If the sizes
// don't suit it, returns false and does nothing.
bool transformImageByFactors(const FactorPlan& rows, Fourier alongRows, const FactorPlan& columns,
                             Fourier downColumns, Image<const NuqComplex32f> src,
                             Image<NuqComplex32f> dst, void* work);

}  // namespace nuqi
