// Every column under the mask is sorted once and serves all results that look at it. So are groups
// of neighbouring columns, each merged out of two smaller ones. Seven columns are a group of three
// beside one of four; the median is found between these without merging them:
//
//   1 1 1 1 1 1 1   sorted columns
//   2 2 2 2 2 2     each with the next one
//   3 3 3 3 3       each with the pair behind it
//   4 4 4 4         two pairs
//   3     4         one result
//
// Which values are compared is settled when the library is built, so that most stay in registers.
#include "filter/median_sorted.h"

#include <array>
#include <bit>

#include "core/unroll.h"
#include "filter/median_keys.h"
#include "filter/median_small.h"

namespace nuqi::medians {
namespace {

// The pairs of places that Batcher's odd-even merge compares. Two sorted lists stand one behind the
// other; the places are those of a network for lists as long as a power of two, whose outer ends
// are missing.
template <typename Compare>
constexpr void forEachPair(int count1, int count2, Compare compare) {
  const int middle =
      static_cast<int>(std::bit_ceil(static_cast<unsigned>(std::max(count1, count2))));
  const int first = middle - count1, end = middle + count2;
  for (int i = first; i < std::min(middle, count2); ++i) compare(i - first, i - first + middle);
  for (int distance = middle / 2; distance > 0; distance /= 2) {
    for (int block = distance; block + distance < end; block += 2 * distance) {
      const int blockEnd = std::min(block + distance, end - distance);
      for (int i = std::max(block, first); i < blockEnd; ++i) {
        compare(i - first, i - first + distance);
      }
    }
  }
}

template <int count1, int count2>
constexpr auto pairsOfMerge = [] {
  constexpr int count = [] {
    int pairs = 0;
    forEachPair(count1, count2, [&](int, int) { ++pairs; });
    return pairs;
  }();
  std::array<std::pair<int, int>, count> pairs;
  int i = 0;
  forEachPair(count1, count2, [&](int first, int second) { pairs[i++] = {first, second}; });
  return pairs;
}();

template <int count1, int count2, typename V>
NUQI_INLINE void mergeSorted(V* values) {
  unroll<pairsOfMerge<count1, count2>.size()>([&](auto i) NUQI_INLINE_LAMBDA {
    constexpr auto pair = pairsOfMerge<count1, count2>[i];
    sort(values[pair.first], values[pair.second]);
  });
}

template <int count, typename V>
NUQI_INLINE void sortAll(V* values) {
  if constexpr (count > 1) {
    constexpr int half = count / 2;
    sortAll<half>(values);
    sortAll<count - half>(values + half);
    mergeSorted<half, count - half>(values);
  }
}

// For some columns in a row, the values under the mask in rising order: those of one rank side by
// side, those of the next one a pitch further.
template <typename T, int height, typename Rows>
[[gnu::noinline]] void sortColumns(const Rows& rows, int64_t first, KeyOf<T>* sorted, int64_t pitch,
                                   int64_t elements) {
  using V = Register<KeyOf<T>>;
  const T* from[height];
  for (int y = 0; y < height; ++y) from[y] = rows.row(y) + first;
  for (int64_t i = 0; i < elements; i += V::count) {
    V values[height];
    unroll<height>([&](auto y)
                       NUQI_INLINE_LAMBDA { values[y] = keysOf(Register<T>::load(from[y] + i)); });
    sortAll<height>(values);
    unroll<height>([&](auto y) NUQI_INLINE_LAMBDA { values[y].store(sorted + y * pitch + i); });
  }
}

// The same for groups of neighbouring columns, out of two that have so many values. The ranks at
// both ends that nobody needs are not stored.
template <int count1, int count2, int unused, typename Key>
[[gnu::noinline]] void merge(const Key* group1, const Key* group2, Key* merged, int64_t pitch,
                             int64_t elements) {
  using V = Register<Key>;
  for (int64_t i = 0; i < elements; i += V::count) {
    V values[count1 + count2];
    unroll<count1>([&](auto k) NUQI_INLINE_LAMBDA { values[k] = V::load(group1 + k * pitch + i); });
    unroll<count2>(
        [&](auto k) NUQI_INLINE_LAMBDA { values[count1 + k] = V::load(group2 + k * pitch + i); });
    mergeSorted<count1, count2>(values);
    unroll<count1 + count2 - 2 * unused>([&](auto k) NUQI_INLINE_LAMBDA {
      values[unused + k].store(merged + (unused + k) * pitch + i);
    });
  }
}

// The median of two sorted groups, of which the second has one column more. It is the smallest
// value that has half of all others at or below it: some of the first group, and the rest of the
// second.
template <int count1, int height, typename T>
[[gnu::noinline]] void medianBetween(const KeyOf<T>* group1, const KeyOf<T>* group2, int64_t pitch,
                                     T* dst, int64_t elements) {
  using V = Register<KeyOf<T>>;
  constexpr int rank = count1 + height / 2;
  storeMedians(dst, elements, [&](int64_t i) NUQI_INLINE_LAMBDA {
    V median = V::load(group2 + rank * pitch + i);
    unroll<count1>([&](auto k) NUQI_INLINE_LAMBDA {
      const V value1 = V::load(group1 + k * pitch + i);
      const V value2 = V::load(group2 + (rank - 1 - k) * pitch + i);
      median = minimum(median, maximum(value1, value2));
    });
    return elementsOf<T>(median);
  });
}

// The groups for a piece of a row of results.
template <typename T, int height>
class Groups {
 public:
  explicit Groups(const Mask& mask, int64_t stride)
      : width_(mask.width),
        stride_(stride),
        pitch_(mostElements / (columnsOfAll[width_ / 2] * height) / lanes * lanes) {}

  int64_t mostResults() const { return pitch_ - (width_ - 1) * stride_; }

  template <typename Rows>
  void filter(const Rows& rows, int64_t first, T* dst, int64_t elements) {
    next_ = memory_;
    elements_ = elements + (width_ - 1) * stride_;
    Key* const one = take(1);
    sortColumns<T, height>(rows, first, one, pitch_, elements_);
    if (width_ == 3) return storeMedians<1>(one, join<1, 1, true>(one, one), dst, elements);
    const Key* const two = join<1, 1>(one, one);
    if (width_ == 5) return storeMedians<2>(two, join<1, 2, true>(one, two), dst, elements);
    if (width_ == 7) {
      const Key* const three = join<1, 2>(one, two);
      return storeMedians<3>(three, join<2, 2, true>(two, two), dst, elements);
    }
    const Key* const four = join<2, 2>(two, two);
    storeMedians<4>(four, join<1, 4, true>(one, four), dst, elements);
  }

 private:
  using Key = KeyOf<T>;
  static constexpr int64_t lanes = Register<Key>::count, mostElements = 48 * 1024 / sizeof(Key);
  static constexpr int columnsOfAll[] = {1, 3, 6, 10, 12};

  Key* take(int columns) {
    Key* const group = next_;
    next_ += columns * height * pitch_;
    return group;
  }

  template <int columns1, int columns2, bool isLast = false>
  const Key* join(const Key* group1, const Key* group2) {
    constexpr int columns = columns1 + columns2;
    Key* const merged = take(columns);
    merge<columns1 * height, columns2 * height, isLast ? height / 2 : 0>(
        group1, group2 + columns1 * stride_, merged, pitch_, elements_ - (columns - 1) * stride_);
    return merged;
  }

  template <int columns>
  void storeMedians(const Key* group1, const Key* group2, T* dst, int64_t elements) const {
    medianBetween<columns * height, height>(group1, group2 + columns * stride_, pitch_, dst,
                                            elements);
  }

  int64_t width_, stride_, pitch_, elements_ = 0;
  Key* next_ = nullptr;
  alignas(32) Key memory_[mostElements + lanes];
};

// A line needs no groups: of the network that sorts it, only what leads to the middle is left over.
// One network serves several lengths. It gets smallest and largest values for pixels that aren't
// there.
template <int least, int most, typename T>
[[gnu::noinline]] void medianOfLine(const Mask& mask, const MaskRows<T>& rows, int64_t first,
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
void medianOfSorted(const Mask& mask, const MaskRows<T>& rows, int64_t first, int64_t stride,
                    T* dst, int64_t elements) {
  if (mask.width == 1 || mask.height == 1) {
    const int64_t count = mask.width * mask.height;
    const auto filter = [&](auto median) { median(mask, rows, first, stride, dst, elements); };
    if (count <= 9) return filter(medianOfLine<7, 9, T>);
    if (count <= 13) return filter(medianOfLine<11, 13, T>);
    if (count <= 17) return filter(medianOfLine<15, 17, T>);
    if (count <= 25) return filter(medianOfLine<19, 25, T>);
    if (count <= 33) return filter(medianOfLine<27, 33, T>);
    if (count <= 49) return filter(medianOfLine<35, 49, T>);
    return filter(medianOfLine<51, 65, T>);
  }
  const auto filter = [&]<int height>(std::integral_constant<int, height>) {
    Groups<T, height> groups(mask, stride);
    for (int64_t x = 0; x < elements; x += groups.mostResults()) {
      groups.filter(rows, first + x, dst + x, std::min(groups.mostResults(), elements - x));
    }
  };
  if (mask.height == 3) return filter(std::integral_constant<int, 3>{});
  if (mask.height == 5) return filter(std::integral_constant<int, 5>{});
  if (mask.height == 7) return filter(std::integral_constant<int, 7>{});
  filter(std::integral_constant<int, 9>{});
}

#define TYPE(T) \
  template void medianOfSorted(const Mask&, const MaskRows<T>&, int64_t, int64_t, T*, int64_t);
TYPE(uint8_t)
TYPE(uint16_t)
TYPE(int16_t)
TYPE(float)
TYPE(double)

}  // namespace nuqi::medians
