/*
 * Applies a symmetric Hamming window to complex values from both ends towards the middle, where a
 * single remaining element is copied unchanged.
 */
#include "toolkit/complex_window.h"

#include <utility>

#include "core/register.h"

namespace nuqi {

void ownWinHammingSym_32fc(const NuqComplex32f* src, const NuqComplex32f* srcLast,
                           NuqComplex32f* dst, NuqComplex32f* dstLast, double twiceCosine,
                           double scaledCosine) {
  double current = 0.46, next = scaledCosine;
  for (; src < srcLast; ++src, --srcLast, ++dst, --dstLast) {
    const auto factor = static_cast<float>(0.54 - current);
    const NuqComplex32f first = loadElement(src), last = loadElement(srcLast);
    storeElement(dst, {first.re * factor, first.im * factor});
    storeElement(dstLast, {last.re * factor, last.im * factor});
    // The recurrence cos((k + 1)t) = 2 cos(t) cos(kt) - cos((k - 1)t), scaled by 0.46, replaces a
    // cosine per element. The first factor is 0.54 - 0.46 = 0.08.
    current = std::exchange(next, twiceCosine * next - current);
  }
  if (src == srcLast) storeElement(dst, loadElement(src));
}

}  // namespace nuqi
