// Rows of results out of filtered rows.
#include "core/unroll.h"
#include "resize/separable.h"
#include "resize/sums.h"

namespace nuqi::resize {
namespace {

// ---- Two, four or six taps ---------------------------------------------------------------------

template <int taps>
NUQI_INLINE Products<__m256, taps> weightsOf(const Taps<>& rows, int64_t y) {
  // The taps are still zeros here. Each user copies the value and fills them in, so one set of
  // weights serves the whole row.
  Products<__m256, taps> products = {};
  unroll<taps>([&](auto k)
                   NUQI_INLINE_LAMBDA { products.weight[k] = _mm256_set1_ps(rows.weight(y, k)); });
  return products;
}

// A row of results, where store(sum) is what convertRow stores of a sum.
template <int taps, typename T, typename Add, typename Store>
NUQI_INLINE void storeSums(const float* const* filtered, const Products<__m256, taps>& weighted,
                           T* dst, int64_t elements, Add add, Store store) {
  const auto run = [&]<size_t... k>(std::index_sequence<k...>) NUQI_INLINE_LAMBDA {
    const auto kernel = [=](Floats<k>... rows) NUQI_INLINE_LAMBDA {
      // A copy for every call, since the captured weights are const.
      Products<__m256, taps> products = weighted;
      ((products.tap[k] = rows.floats()), ...);
      return store(add(products));
    };
    storeRow(dst, elements, kernel, filtered[k]...);
  };
  run(std::make_index_sequence<taps>());
}

// The whole row is stored first, and then up to three elements at its end once more, with sums
// from addLeftOver in place of those from add.
template <typename T, int taps>
void combineInnerRows(const float* const* filtered, const Taps<>& rows, int64_t y, T* dst,
                      int64_t elements) {
  using Sums = InnerColumnSums<taps>;
  const Products<__m256, taps> weighted = weightsOf<taps>(rows, y);
  storeSums(
      filtered, weighted, dst, elements,
      [](const auto& s) NUQI_INLINE_LAMBDA { return Sums::add(s); }, toStored<T>);

  // The last ones, up to three, are left over from groups of four.
  const int64_t inFours = elements & -4, count = elements - inFours;
  // For 11 elements, inFours is 8 and count 3. For 12 nothing is left over, and the first pass
  // stands.
  if (count == 0) return;
  Products<__m256, taps> leftOver = weighted;
  unroll<taps>([&](auto k) NUQI_INLINE_LAMBDA {
    const auto* const row = reinterpret_cast<const char*>(filtered[k] + inFours);
    leftOver.tap[k] = _mm256_castsi256_ps(rows::loadShort(row, count * sizeof(float)));
  });
  // Only `count` elements may be written, since the row ends there: 3 bytes for three of uint8_t,
  // 12 for three floats.
  rows::storeShort(reinterpret_cast<char*>(dst + inFours), count * sizeof(T),
                   lanes::narrow<T>(toStored<T>(Sums::addLeftOver(leftOver))));
}

// Unlike the inner rows, these have no second pass: all elements are summed by
// EdgeColumnSums::add. isCut matters only to how toStored converts the sums.
template <typename T, int taps, bool isCut>
void combineEdgeRows(const float* const* filtered, const Taps<>& rows, int64_t y, T* dst,
                     int64_t elements) {
  storeSums(
      filtered, weightsOf<taps>(rows, y), dst, elements,
      [](const auto& s) NUQI_INLINE_LAMBDA { return EdgeColumnSums<taps>::add(s); },
      toStored<T, isCut>);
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
  // Floats are added up in the order of the taps, whatever their count. The integers' branch reads
  // four taps before it looks at `count`, so it needs at least four, and an even number.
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
    // An even count leaves either nothing or two taps here. With 10 taps, 0 to 3 start the sum,
    // the loop adds 4 to 7, and 8 and 9 follow.
    return k < count ? add(k + 1, add(k, sum)) : sum;
  }
}

// Sums of the elements from `from` to `end`. Behind `inFours` they are left over.
template <bool isFloat>
void sumManyRows(const float* const* rows, const float* weights, int64_t taps, int64_t from,
                 int64_t end, int64_t inFours, float* sums) {
  int64_t i = from;
  // Eights must end before the left over elements. With 23 integers in the row, inFours is 20: 0
  // to 15 go in eights, 16 to 19 singly but still with fusedAdd, and 20 to 22 as left over.
  for (; i + 8 <= std::min(end, inFours); i += 8) {
    // The aligned store needs a multiple of 32 bytes. `sums` begins at one, and i - from grows by
    // eight floats, which keeps it there.
    _mm256_store_ps(sums + i - from, sumRows<isFloat, __m256>(rows, weights, taps, i));
  }
  for (; i < end; ++i) {
    sums[i - from] = i < inFours ? sumRows<isFloat, float>(rows, weights, taps, i)
                                 : sumRows<isFloat, float, true>(rows, weights, taps, i);
  }
}

template <typename T, bool isCut>
void combineManyRows(const float* const* filtered, const Taps<>& rows, int64_t y, T* dst,
                     int64_t elements) {
  constexpr int64_t most = 256;
  alignas(32) float sums[most];
  for (int64_t from = 0; from < elements; from += most) {
    const int64_t end = std::min(from + most, elements);
    // Blocks begin at multiples of 256, so they never split a group of four, and the left over
    // elements are counted from the whole row, not from the block. The weights of row y must lie
    // side by side, as sumRows indexes them from the first.
    sumManyRows<std::is_same_v<T, float>>(filtered, &rows.weight(y, 0), rows.count, from, end,
                                          elements & -4, sums);
    const auto kernel = [](Register<float> sum)
                            NUQI_INLINE_LAMBDA { return toStored<T, isCut>(sum.floats()); };
    convertRow(dst + from, end - from, kernel, static_cast<const float*>(sums));
  }
}

template <typename T, bool isCut>
RowCombiner<T> edgeCombiner(int taps) {
  return taps == 2   ? combineEdgeRows<T, 2, isCut>
         : taps == 4 ? combineEdgeRows<T, 4, isCut>
         : taps == 6 ? combineEdgeRows<T, 6, isCut>
                     : combineManyRows<T, isCut>;
}

}  // namespace

template <typename T>
RowCombiner<T> rowCombiner(int taps, PartKind kind) {
  // Floats are never cut off.
  if (kind == PartKind::CutEdge) return edgeCombiner<T, std::is_integral_v<T>>(taps);
  if (kind == PartKind::Edge) return edgeCombiner<T, false>(taps);
  return taps == 2   ? combineInnerRows<T, 2>
         : taps == 4 ? combineInnerRows<T, 4>
         : taps == 6 ? combineInnerRows<T, 6>
                     : combineManyRows<T, false>;
}

// The template's body is visible only here, so a further element type needs a line of its own.
template RowCombiner<uint8_t> rowCombiner(int taps, PartKind kind);
template RowCombiner<uint16_t> rowCombiner(int taps, PartKind kind);
template RowCombiner<int16_t> rowCombiner(int taps, PartKind kind);
template RowCombiner<float> rowCombiner(int taps, PartKind kind);

}  // namespace nuqi::resize
