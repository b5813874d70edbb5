// Medians of up to 65 pixels by sorting networks. The compiler drops all operations that don't
// contribute to the middle value. Each network serves several numbers of pixels: missing ones are
// replaced by the smallest and the largest value in equal numbers, which doesn't change the median.
#include "filter/median_keys.h"
#include "filter/median_merges.h"
#include "filter/median_small.h"
#include "filter/median_sorted.h"

namespace nuqi::medians {
namespace {

// For masks of minCount to maxCount pixels.
template <int minCount, int maxCount, typename T>
[[gnu::noinline]] void medianOfUpTo(const Mask& mask, const MaskRows<T>& rows, int64_t first,
                                    int64_t stride, T* dst, int64_t elements) {
  using Key = KeyOf<T>;
  const int64_t count = mask.pixels();
  const T* places[maxCount];
  for (int i = 0; i < maxCount; ++i) {
    // Lines avoid the division, which would take as long as a short row.
    const int64_t y = mask.height == 1 ? 0 : mask.width == 1 ? i : i / mask.width;
    places[i] = i >= count ? nullptr : first + rows.row(y) + (i - y * mask.width) * stride;
  }
  storeMedians(dst, elements, [&](int64_t i) NUQI_INLINE_LAMBDA {
    Register<Key> values[maxCount];
    unroll<maxCount>([&](auto k) NUQI_INLINE_LAMBDA {
      constexpr Key missing =
          k % 2 == 0 ? std::numeric_limits<Key>::min() : std::numeric_limits<Key>::max();
      values[k] = k < minCount || k < count ? keysOf(Register<T>::load(places[k] + i))
                                            : Register<Key>::repeat(missing);
    });
    sortAll<maxCount>(values);
    return elementsOf<T>(values[maxCount / 2]);
  });
}

}  // namespace

template <typename T>
void medianOfFew(const Mask& mask, const MaskRows<T>& rows, int64_t first, int64_t stride, T* dst,
                 int64_t elements) {
  const int64_t count = mask.pixels();
  const auto filter = [&](auto median) { median(mask, rows, first, stride, dst, elements); };
  if (count <= 9) return filter(medianOfUpTo<7, 9, T>);
  if (count <= 13) return filter(medianOfUpTo<11, 13, T>);
  if (count <= 17) return filter(medianOfUpTo<15, 17, T>);
  if (count <= 25) return filter(medianOfUpTo<19, 25, T>);
  if (count <= 33) return filter(medianOfUpTo<27, 33, T>);
  if (count <= 49) return filter(medianOfUpTo<35, 49, T>);
  return filter(medianOfUpTo<51, 65, T>);
}

#define TYPE(T) \
  template void medianOfFew(const Mask&, const MaskRows<T>&, int64_t, int64_t, T*, int64_t);
TYPE(uint8_t)
TYPE(uint16_t)
TYPE(int16_t)
TYPE(float)
TYPE(double)

}  // namespace nuqi::medians
