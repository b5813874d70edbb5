// The digits of 2/pi, for reducing angles of any size to a fraction of a turn, and the sines of
// such fractions, for tables.
#pragma once

#include <cstdint>

#include "core/quad_precision.h"

namespace nuqi {

// The binary digits of 2/pi after the point, 64 in each word.
constexpr uint64_t twoOverPi[20] = {
    0xA2F9836E4E441529, 0xFC2757D1F534DDC0, 0xDB6295993C439041, 0xFE5163ABDEBBC561,
    0xB7246E3A424DD2E0, 0x06492EEA09D1921C, 0xFE1DEB1CB129A73E, 0xE88235F52EBB4484,
    0xE99C7026B45F7E41, 0x3991D639835339F4, 0x9C845F8BBDF9283B, 0x1FF897FFDE05980F,
    0xEF2F118B5A0A6D1F, 0x6D367ECF27CB09B7, 0x4F463F669E5FEA2D, 0x7527BAC7EBE5F17B,
    0x3D0739F78A5292EA, 0x6BFB5FB11F8D5D08, 0x56033046FC7B6BAB, 0xF0CFBC209AF4361D,
};

// 64 digits of 2/pi, starting at this position after the point. Digits before the point are 0.
constexpr uint64_t digitsOfTwoOverPi(int position) {
  if (position <= -64) return 0;
  if (position < 0) return twoOverPi[0] >> -position;
  const int word = position / 64, shift = position % 64;
  return shift == 0 ? twoOverPi[word]
                    : twoOverPi[word] << shift | twoOverPi[word + 1] >> (64 - shift);
}

// The sine of j/n of a turn, where n is a multiple of 8.
constexpr quad::Quad sineOfTurn(int j, int n) {
  j %= n;
  if (j < 0) j += n;
  if (j >= n / 2) return -sineOfTurn(j - n / 2, n);
  if (j > n / 4) j = n / 2 - j;
  // Uses the power series of the sine up to an eighth of a turn, and that of the cosine beyond.
  const bool usesSineSeries = j <= n / 8;
  constexpr quad::Quad pi = [] {
    // 16 atan(1/5) - 4 atan(1/239)
    const auto atan = [](int x) {
      quad::Quad sum = 0;
      for (int k = 99; k >= 1; k -= 2) sum = quad::Quad(1) / k - sum / x / x;
      return sum / x;
    };
    return 16 * atan(5) - 4 * atan(239);
  }();
  const quad::Quad angle = 2 * pi * (usesSineSeries ? j : n / 4 - j) / n, square = angle * angle;
  quad::Quad sum = 0;
  for (int k = usesSineSeries ? 33 : 32; k > 1; k -= 2) sum = (1 + sum) * -square / (k * (k - 1));
  return usesSineSeries ? angle * (1 + sum) : 1 + sum;
}

}  // namespace nuqi
