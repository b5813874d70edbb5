// Each column under the mask is sorted once and used for all results that need it. So are groups of
// neighbouring columns, which are merged from two smaller groups each. The last two groups aren't
// merged: the median is found between them. For masks of seven columns, they have three and four:
//
//   1 1 1 1 1 1 1   sorted columns
//   2 2 2 2 2 2     each merged with the next one
//   3 3 3 3 3       each merged with the pair after it
//   4 4 4 4         pairs merged with pairs
//   3     4         the groups for one result
#include "filter/median_sorted.h"

#include "filter/median_keys.h"
#include "filter/median_merges.h"
#include "filter/median_small.h"

namespace nuqi::medians {
namespace {

// Sorts the values under the mask in each of some neighbouring columns, in ascending order. Values
// of the same rank are adjacent; those of the next rank follow a pitch further on.
template <typename T, int height, typename Rows>
[[gnu::noinline]] void sortColumns(const Rows& rows, int64_t first, KeyOf<T>* sorted, int64_t pitch,
                                   int64_t elements) {
  using V = Register<KeyOf<T>>;
  const T* from[height];
  for (int y = 0; y < height; ++y) from[y] = rows.row(y) + first;
  for (int64_t i = 0; i < elements; i += V::count) {
    V values[height];
    unroll<height>([&](auto y) NUQI_INLINE_LAMBDA {
      values[y] = keysOf(Register<T>::load(from[y] + i));
    });
    sortAll<height>(values);
    unroll<height>([&](auto y) NUQI_INLINE_LAMBDA { values[y].store(sorted + y * pitch + i); });
  }
}

// Merges two sorted groups of neighbouring columns, with count1 and count2 values, at each position
// in a piece of a row. The lowest and highest ranks, `unused` at each end, aren't needed and aren't
// stored.
template <int count1, int count2, int unused, typename Key>
[[gnu::noinline]] void merge(const Key* group1, const Key* group2, Key* merged, int64_t pitch,
                             int64_t elements) {
  using V = Register<Key>;
  for (int64_t i = 0; i < elements; i += V::count) {
    V values[count1 + count2];
    unroll<count1>([&](auto k) NUQI_INLINE_LAMBDA { values[k] = V::load(group1 + k * pitch + i); });
    unroll<count2>([&](auto k) NUQI_INLINE_LAMBDA {
      values[count1 + k] = V::load(group2 + k * pitch + i);
    });
    mergeSorted<count1, count2>(values);
    unroll<count1 + count2 - 2 * unused>([&](auto k) NUQI_INLINE_LAMBDA {
      values[unused + k].store(merged + (unused + k) * pitch + i);
    });
  }
}

// The median of two sorted groups, the second of which has one column more. Half of the values,
// rounded up, lie at or below the median. For each way to take this many from the starts of the two
// groups, the largest of them is computed; the smallest of these maxima is the median.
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

// Computes pieces of a row of results, and holds the sorted groups for them.
template <typename T, int height>
class Groups {
 public:
  explicit Groups(const Mask& mask, int64_t stride)
      : width_(mask.width),
        stride_(stride),
        pitch_(maxElements / (columnsOfAllGroups[width_ / 2] * height) / lanes * lanes) {}

  int64_t maxResults() const { return pitch_ - (width_ - 1) * stride_; }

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
  static constexpr int64_t lanes = Register<Key>::count, maxElements = 48 * 1024 / sizeof(Key);
  // The columns of all groups together, for masks 1, 3, 5, 7 and 9 columns wide.
  static constexpr int columnsOfAllGroups[] = {1, 3, 6, 10, 12};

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
    medianBetween<columns * height, height>(
        group1, group2 + columns * stride_, pitch_, dst, elements);
  }

  int64_t width_, stride_, pitch_, elements_ = 0;
  Key* next_ = nullptr;
  alignas(32) Key memory_[maxElements + lanes];
};

}  // namespace

template <typename T>
void medianOfSorted(const Mask& mask, const MaskRows<T>& rows, int64_t first, int64_t stride,
                    T* dst, int64_t elements) {
  if (mask.width == 1 || mask.height == 1 || std::max(mask.width, mask.height) > 9) {
    return medianOfFew(mask, rows, first, stride, dst, elements);
  }
  const auto filter = [&]<int height>(std::integral_constant<int, height>) {
    Groups<T, height> groups(mask, stride);
    for (int64_t x = 0; x < elements; x += groups.maxResults()) {
      groups.filter(rows, first + x, dst + x, std::min(groups.maxResults(), elements - x));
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
