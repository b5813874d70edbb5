// The steps of a radix-2 Fourier transform: a bit-reversal permutation, followed by butterfly
// passes that combine the transforms of neighbouring blocks.
#pragma once

#include <bit>
#include <cmath>

#include "core/register.h"
#include "transform/fourier_factors.h"

namespace nuqi {

// Bit-reversal permutation: each element moves to the index whose bits are those of its own index
// in reverse. The count must be a power of two. Works in place.
template <typename T>
void ownBitRev(const T* src, T* dst, int64_t count) {
  for (int64_t index = 0, reversed = 0; index < count; ++index) {
    if (index <= reversed) {
      const T a = loadElement(src + index), b = loadElement(src + reversed);
      storeElement(dst + index, b);
      storeElement(dst + reversed, a);
    }
    // The next index differs in some of the lowest bits, its reverse in as many of the highest.
    reversed ^= count - (count >> (std::countr_one(static_cast<uint64_t>(index)) + 1));
  }
}

template <typename T>
void ownBitRevInPlace(T* data, int64_t count) {
  ownBitRev(data, data, count);
}

// Combines the transforms of blocks of `block` values each into the transform of all, unscaled. The
// blocks are in bit-reversed order: with n of them, each holds the transform of every n-th value.
// After ownBitRev, start with blocks of 1. In both directions, roots[k] is exp(-2 pi i k / count)
// for k < count / 2.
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
