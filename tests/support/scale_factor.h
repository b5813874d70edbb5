// A plain rule for integer results with a scale factor.
#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <limits>

namespace nuqi::test {

// The exact value times 2 to the power of minus the scale factor, rounded half to even and
// saturated. Scaling by a power of two is exact in long double, and nearbyint rounds half to even.
template <typename T>
T scaled(int64_t exact, int64_t scaleFactor) {
  const long double value =
      std::ldexp(static_cast<long double>(exact),
                 static_cast<int>(std::max<int64_t>(-200, std::min<int64_t>(200, -scaleFactor))));
  const long double rounded = std::nearbyint(value);
  if (rounded <= std::numeric_limits<T>::min()) return std::numeric_limits<T>::min();
  if (rounded >= std::numeric_limits<T>::max()) return std::numeric_limits<T>::max();
  return static_cast<T>(rounded);
}

}  // namespace nuqi::test
