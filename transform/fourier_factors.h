// Fourier transforms of lengths that are products of small factors.
//
// Eight sequences are transformed at once, one in each lane of the registers. Down an image, these
// are eight neighbouring columns. Along a row, they are the row's own parts: with a length of 8 m,
// lane l takes every eighth number from l on, and a last pass combines the eight transforms.
#pragma once

#include "core/buffer.h"
#include "core/image.h"

namespace nuqi {

// y[k] is the scale times the sum of all x[n] exp(-2 pi i nk / length), or exp(+2 pi i nk / length)
// in the inverse direction.
struct Transform {
  enum Direction : bool {
    Forward,
    Inverse
  };
  Direction direction;
  float scale;
};

struct FactorPlan {
  static constexpr int64_t longestWithoutWork = 64;

  int64_t length = 0;
  uint8_t radices[20] = {};  // that of the last pass comes first
  const float* tables = nullptr;

  // Whether all prime factors are small enough.
  bool find(int64_t wholeLength);
  void takeTables(BufferAreas& areas);
};

// Takes 8 bytes of work for each number, and 32 more. The destination may be the source.
void transformRow(const FactorPlan& plan, Transform transform, const NuqComplex32f* src,
                  NuqComplex32f* dst, void* work);

// Takes 64 bytes of work for each row.
void transformEightColumns(const FactorPlan& plan, Transform transform,
                           Image<const NuqComplex32f> src, Image<NuqComplex32f> dst, void* work);

}  // namespace nuqi
