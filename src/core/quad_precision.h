// Logarithms and exponentials with a precision of 113 bits, for tables that are computed at compile
// time.
#pragma once

#include <array>
#include <cstdint>

namespace nuqi::quad {

using Quad = __float128;

// The natural logarithm for x from 1/2 to 2, as 2 atanh((x - 1) / (x + 1)).
constexpr Quad ln(Quad x) {
  const Quad t = (x - 1) / (x + 1), square = t * t;
  Quad sum = 0;
  for (int n = 79; n >= 1; n -= 2) sum = sum * square + Quad(1) / n;
  return 2 * t * sum;
}

constexpr Quad ln2 = ln(2);

// e to the power of x, for |x| below 1.
constexpr Quad exp(Quad x) {
  Quad sum = 1;
  for (int n = 36; n >= 1; --n) sum = 1 + sum * x / n;
  return sum;
}

// 2 to the power of j / n, for j from 0 to n.
constexpr Quad exp2(int j, int n) {
  return exp(ln2 * j / n);
}

// Rounds to the nearest multiple of 2 to the power of -bits.
constexpr double roundToBits(Quad x, int bits) {
  const Quad scale = static_cast<Quad>(uint64_t{1} << bits);
  const Quad scaled = x * scale;
  return static_cast<double>(
      static_cast<int64_t>(scaled + (scaled < 0 ? Quad(-0.5) : Quad(0.5))) / scale);
}

// A table whose entries are a function of their index.
template <int count, typename Function>
constexpr auto table(Function function) {
  std::array<decltype(function(0)), count> entries{};
  for (int i = 0; i < count; ++i) entries[i] = function(i);
  return entries;
}

}  // namespace nuqi::quad
