// The smallest or the largest element of each channel, and the first pixel that holds it.
#include <nuqi/min_max_index.h>

#include "core/check.h"
#include "stats/extremes.h"

namespace nuqi {
namespace {

template <Extreme extreme, Layout layout, typename T>
NuqStatus findWithPlace(const Image<const T>& src, const Region& region, T* values, int32_t* x,
                        int32_t* y) {
  if (NuqStatus status = firstError(notNull(src.pixels, values, x, y), notEmpty(region))) {
    return status;
  }
  std::array<ChannelExtremes<layout, T>, 1> found;
  found[0].values.fill(worst<extreme, T>);
  findExtremes<OfElements, extreme>(found, region, src);

  for (int c = 0; c < processedChannels(layout); ++c) {
    // If no element beats the initial value, the row is not known: that value can be in any row, or
    // in none, if all elements are NaNs.
    int64_t row = found[0].rows[c], column = 0;
    const auto elementAt = [&] {
      return loadElement(src.row(row) + column * elementsOf(layout) + c);
    };
    const auto isInRow = [&] {
      for (column = 0; column < region.width; ++column) {
        if (elementAt() == found[0].values[c]) return true;
      }
      return false;
    };
    while (row < region.height && !isInRow()) ++row;
    if (row == region.height) row = column = 0;
    storeElement(values + c, elementAt());  // the element itself, as zeros of either sign are equal
    storeElement(x + c, static_cast<int32_t>(column));
    storeElement(y + c, static_cast<int32_t>(row));
  }
  return nuqOk;
}

}  // namespace
}  // namespace nuqi

using namespace nuqi;

#define INDEX(name, extreme, code, T, layout)                                             \
  NuqStatus nuqi##name##Indx_##code##_##layout##R(                                        \
      const T* src, int32_t srcStep, NuqSize roiSize, T* value, int32_t* x, int32_t* y) { \
    return findWithPlace<Extreme::extreme, Layout::layout, T>(                            \
        {src, srcStep}, roiSize, value, x, y);                                            \
  }
#define LAYOUTS(name, extreme, code, T) \
  INDEX(name, extreme, code, T, C1)     \
  INDEX(name, extreme, code, T, C3)     \
  INDEX(name, extreme, code, T, C4)     \
  INDEX(name, extreme, code, T, AC4)
#define TYPES(name, extreme)            \
  LAYOUTS(name, extreme, 8u, uint8_t)   \
  LAYOUTS(name, extreme, 16u, uint16_t) \
  LAYOUTS(name, extreme, 16s, int16_t)  \
  LAYOUTS(name, extreme, 32f, float)

TYPES(Min, Smallest)
TYPES(Max, Largest)
