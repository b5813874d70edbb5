// The plain steps of a Fourier transform whose length is a power of two: numbers go into the order
// of reversed bits, and each pass then combines the transforms of neighbouring blocks.
//
// They are for programs that link the library's objects; the library's own transforms order their
// numbers themselves.
#pragma once

#include <bit>
#include <cmath>

#include "core/register.h"
#include "transform/fourier_factors.h"

namespace nuqi {

// Each element goes to the place that has the bits of its own place in reverse. The count is a
// power of two, and the destination may be the source.
template <typename T>
void ownBitRev(const T* src, T* dst, int64_t count) {
  for (int64_t place = 0, reversed = 0; place < count; ++place) {
    if (place <= reversed) {
      const T a = loadElement(src + place), b = loadElement(src + reversed);
      storeElement(dst + place, b);
      storeElement(dst + reversed, a);
    }
    // The next place differs in some of the lowest bits, and its reverse in as many of the highest.
    reversed ^= count - (count >> (std::countr_one(static_cast<uint64_t>(place)) + 1));
  }
}

template <typename T>
void ownBitRevInPlace(T* data, int64_t count) {
  ownBitRev(data, data, count);
}

// Combines transforms of `block` numbers each into one of all, without a scale. Of n such blocks,
// each has taken every n-th number, from its own place in reversed bits on. After ownBitRev, single
// numbers are blocks of 1. In both directions, roots[k] is exp(-2 pi i k / count), for k below
// count / 2.
template <Fourier::Direction direction>
void ownFftRadix2Passes(NuqComplex32f* data, int64_t count, int64_t block,
                        const NuqComplex32f* roots) {
  for (; block < count; block *= 2) {
    for (int64_t first = 0; first < count; first += 2 * block) {
      for (int64_t k = 0; k < block; ++k) {
        NuqComplex32f *const low = data + first + k, *const high = low + block;
        const NuqComplex32f a = loadElement(low), b = loadElement(high);
        const NuqComplex32f root = loadElement(roots + count / (2 * block) * k);
        const float sine = direction == Fourier::Forward ? root.im : -root.im;
        const float re = std::fma(b.re, root.re, -(b.im * sine));
        const float im = std::fma(b.im, root.re, b.re * sine);
        storeElement(low, {a.re + re, a.im + im});
        storeElement(high, {a.re - re, a.im - im});
      }
    }
  }
}

}  // namespace nuqi
