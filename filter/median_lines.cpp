// Medians of lines: of the network that sorts a line, only what leads to the middle is left over.
// One network serves several lengths. It gets smallest and largest values for pixels that aren't
// there.
#include "filter/median_keys.h"
#include "filter/median_merges.h"
#include "filter/median_small.h"
#include "filter/median_sorted.h"

namespace nuqi::medians {
namespace {

// From the least to the most pixels.
template <int least, int most, typename T>
[[gnu::noinline]] void medianOfLengths(const Mask& mask, const MaskRows<T>& rows, int64_t first,
                                       int64_t stride, T* dst, int64_t elements) {
  using Key = KeyOf<T>;
  const int64_t count = mask.width * mask.height;
  const T* line[most];
  for (int i = 0; i < most; ++i) {
    line[i] =
        i >= count ? nullptr : first + (mask.height == 1 ? rows.row(0) + i * stride : rows.row(i));
  }
  storeMedians(dst, elements, [&](int64_t i) NUQI_INLINE_LAMBDA {
    Register<Key> values[most];
    unroll<most>([&](auto k) NUQI_INLINE_LAMBDA {
      constexpr Key missing =
          k % 2 == 0 ? std::numeric_limits<Key>::min() : std::numeric_limits<Key>::max();
      values[k] = k < least || k < count ? keysOf(Register<T>::load(line[k] + i))
                                         : Register<Key>::repeat(missing);
    });
    sortAll<most>(values);
    return elementsOf<T>(values[most / 2]);
  });
}

}  // namespace

template <typename T>
void medianOfLine(const Mask& mask, const MaskRows<T>& rows, int64_t first, int64_t stride, T* dst,
                  int64_t elements) {
  const int64_t count = mask.width * mask.height;
  const auto filter = [&](auto median) { median(mask, rows, first, stride, dst, elements); };
  if (count <= 9) return filter(medianOfLengths<7, 9, T>);
  if (count <= 13) return filter(medianOfLengths<11, 13, T>);
  if (count <= 17) return filter(medianOfLengths<15, 17, T>);
  if (count <= 25) return filter(medianOfLengths<19, 25, T>);
  if (count <= 33) return filter(medianOfLengths<27, 33, T>);
  if (count <= 49) return filter(medianOfLengths<35, 49, T>);
  return filter(medianOfLengths<51, 65, T>);
}

#define TYPE(T) \
  template void medianOfLine(const Mask&, const MaskRows<T>&, int64_t, int64_t, T*, int64_t);
TYPE(uint8_t)
TYPE(uint16_t)
TYPE(int16_t)
TYPE(float)
TYPE(double)

}  // namespace nuqi::medians
