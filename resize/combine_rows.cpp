// Rows of results out of filtered rows.
#include "resize/separable.h"
#include "resize/sums.h"

namespace nuqi::resize {
namespace {

// ---- Two, four or six taps ---------------------------------------------------------------------

// The elements from some element on, out of filtered rows of as many elements.
template <typename T, int taps, typename Add, size_t... k>
NUQI_INLINE void combineFrom(int64_t first, T* dst, int64_t count, const float* const* rows,
                             const Products<__m256, taps>& weighted, Add add,
                             std::index_sequence<k...>) {
  const auto kernel = [=](Floats<k>... elements) NUQI_INLINE_LAMBDA {
    Products<__m256, taps> products = weighted;
    ((products.tap[k] = elements.floats()), ...);
    return add(products);
  };
  storeRow(dst + first, count - first, kernel, rows[k] + first...);
}

template <typename T, int taps, PartKind kind>
void combineRows(const float* const* filtered, const Taps<>& rows, int64_t y, T* dst,
                 int64_t elements) {
  constexpr std::make_index_sequence<taps> all;
  Products<__m256, taps> weighted = {};
  for (int k = 0; k < taps; ++k) weighted.weight[k] = _mm256_set1_ps(rows.weight(y, k));
  const auto combine = [&](int64_t first, auto add) NUQI_INLINE_LAMBDA {
    combineFrom(first, dst, elements, filtered, weighted, add, all);
  };
  if constexpr (kind == PartKind::Inner) {
    using Sums = InnerColumnSums<taps>;
    combine(0, [](const auto& s) NUQI_INLINE_LAMBDA { return toStored<T>(Sums::add(s)); });
    const int64_t inFours = elements & -4;
    if (inFours == elements) return;
    combine(inFours,
            [](const auto& s) NUQI_INLINE_LAMBDA { return toStored<T>(Sums::addLeftOver(s)); });
  } else {
    combine(0, [](const auto& s) NUQI_INLINE_LAMBDA {
      const __m256 sum = EdgeColumnSums<taps>::add(s);
      if constexpr (kind == PartKind::Edge) return toStored<T>(sum);
      if constexpr (kind == PartKind::CutEdge) return toRegister(sum);
    });
  }
}

// ---- Eight and more ----------------------------------------------------------------------------

template <typename V>
NUQI_INLINE V repeated(float value) {
  if constexpr (std::is_same_v<V, float>) return value;
  if constexpr (!std::is_same_v<V, float>) return _mm256_set1_ps(value);
}
template <typename V>
NUQI_INLINE V elementsAt(const float* row) {
  if constexpr (std::is_same_v<V, float>) return *row;
  if constexpr (!std::is_same_v<V, float>) return _mm256_loadu_ps(row);
}

// One element, or eight. The elements left over from groups of four round every product.
template <bool isFloat, typename V, bool isLeftOver = false>
NUQI_INLINE V sumRows(const float* const* rows, const float* weights, int64_t count, int64_t i) {
  const auto product = [=](int64_t k) NUQI_INLINE_LAMBDA {
    return elementsAt<V>(rows[k] + i) * repeated<V>(weights[k]);
  };
  const auto add = [=](int64_t k, V sum) NUQI_INLINE_LAMBDA {
    return isLeftOver ? sum + product(k)
                      : fusedAdd(elementsAt<V>(rows[k] + i), repeated<V>(weights[k]), sum);
  };
  if constexpr (isFloat) {
    V sum = {};
    for (int64_t k = 0; k < count; ++k) sum += product(k);
    return sum;
  } else {
    V sum = add(0, product(1)) + add(2, product(3));
    int64_t k = 4;
    for (; k + 4 <= count; k += 4) {
      const V second = add(k + 2, product(k + 3));
      sum = (isLeftOver ? add(k, product(k + 1)) + sum : add(k, add(k + 1, sum))) + second;
    }
    return k < count ? add(k + 1, add(k, sum)) : sum;
  }
}

// Sums of the elements from `from` to `end`. Behind `inFours` they are left over.
template <bool isFloat>
void sumManyRows(const float* const* rows, const float* weights, int64_t taps, int64_t from,
                 int64_t end, int64_t inFours, float* sums) {
  int64_t i = from;
  for (; i + 8 <= std::min(end, inFours); i += 8) {
    _mm256_store_ps(sums + i - from, sumRows<isFloat, __m256>(rows, weights, taps, i));
  }
  for (; i < end; ++i) {
    sums[i - from] = i < inFours ? sumRows<isFloat, float>(rows, weights, taps, i)
                                 : sumRows<isFloat, float, true>(rows, weights, taps, i);
  }
}

template <typename T, PartKind kind>
void combineManyRows(const float* const* filtered, const Taps<>& rows, int64_t y, T* dst,
                     int64_t elements) {
  constexpr int64_t most = 256;
  alignas(32) float sums[most];
  for (int64_t from = 0; from < elements; from += most) {
    const int64_t end = std::min(from + most, elements);
    sumManyRows<std::is_same_v<T, float>>(filtered, &rows.weight(y, 0), rows.count, from, end,
                                          elements & -4, sums);
    const auto kernel = [](Register<float> sum) NUQI_INLINE_LAMBDA {
      if constexpr (kind == PartKind::CutEdge) return toRegister(sum.floats());
      if constexpr (kind != PartKind::CutEdge) return toStored<T>(sum.floats());
    };
    convertRow(dst + from, end - from, kernel, static_cast<const float*>(sums));
  }
}

template <typename T, PartKind kind>
RowCombiner<T> combinerOf(int taps) {
  return taps == 2   ? combineRows<T, 2, kind>
         : taps == 4 ? combineRows<T, 4, kind>
         : taps == 6 ? combineRows<T, 6, kind>
                     : combineManyRows<T, kind>;
}

}  // namespace

template <typename T>
RowCombiner<T> rowCombiner(int taps, PartKind kind) {
  if (kind == PartKind::Inner) return combinerOf<T, PartKind::Inner>(taps);
  // Floats are never cut off.
  constexpr PartKind cutEdge = std::is_integral_v<T> ? PartKind::CutEdge : PartKind::Edge;
  return kind == PartKind::Edge ? combinerOf<T, PartKind::Edge>(taps)
                                : combinerOf<T, cutEdge>(taps);
}

template RowCombiner<uint8_t> rowCombiner(int taps, PartKind kind);
template RowCombiner<uint16_t> rowCombiner(int taps, PartKind kind);
template RowCombiner<int16_t> rowCombiner(int taps, PartKind kind);
template RowCombiner<float> rowCombiner(int taps, PartKind kind);

}  // namespace nuqi::resize
