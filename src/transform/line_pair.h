// Two lines of floats, that is rows or columns, which are transformed together as the real and the
// imaginary parts of one complex sequence.
#pragma once

#include "core/image.h"
#include "core/register.h"

namespace nuqi {

// The first float of each line, and the distance in bytes from one float of a line to the next. A
// line without a partner is given twice. The result that counts is then that of `first`, which is
// therefore always written last.
template <typename T>
struct LinePair {
  T *first, *second;
  int64_t distance;

  NuqComplex32f operator[](int64_t n) const {
    return {loadElement(at(first, n)), loadElement(at(second, n))};
  }
  void set(int64_t n, float valueOfFirst, float valueOfSecond) const {
    storeElement(at(second, n), valueOfSecond);
    storeElement(at(first, n), valueOfFirst);
  }

 private:
  T* at(T* line, int64_t n) const { return Image<T>{line, distance}.row(n); }
};

}  // namespace nuqi
