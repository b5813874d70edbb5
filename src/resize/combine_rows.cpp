// The vertical pass: computes rows of results from filtered rows.
#include "core/unroll.h"
#include "resize/many_taps.h"
#include "resize/separable.h"
#include "resize/sums.h"

namespace nuqi::resize {
namespace {

// Repeats each tap's weight in all eight lanes, since every element of result row y has the same
// vertical weights. The taps stay zero until a kernel fills them in.
template <int taps>
NUQI_INLINE Products<__m256, taps> weightsOf(const Taps<>& rows, int64_t y) {
  Products<__m256, taps> products = {};
  unroll<taps>([&](auto k)
                   NUQI_INLINE_LAMBDA { products.weight[k] = _mm256_set1_ps(rows.weight(y, k)); });
  return products;
}

// Calls store(kernel, rows...) with a kernel that computes a register of results from one register
// of each row.
template <int taps, typename ResultOf, typename Store>
NUQI_INLINE void withKernel(const float* const* filtered, const Products<__m256, taps>& weighted,
                            ResultOf resultOf, Store store) {
  // The index sequence passes one row pointer per tap, and row k meets weight k. The pointers in
  // `filtered` must therefore be in the order of the taps.
  const auto run = [&]<size_t... k>(std::index_sequence<k...>) NUQI_INLINE_LAMBDA {
    const auto kernel = [=](Floats<k>... rows) NUQI_INLINE_LAMBDA {
      // Each call fills in its own copy, so the weights are set up once per result row and reused
      // for every register.
      Products<__m256, taps> products = weighted;
      ((products.tap[k] = rows.floats()), ...);
      return resultOf(products);
    };
    store(kernel, filtered[k]...);
  };
  run(std::make_index_sequence<taps>());
}

template <typename T, int taps>
void combineInnerRows(const float* const* filtered, const Taps<>& rows, int64_t y, T* dst,
                      int64_t elements) {
  using Sums = InnerColumnSums<taps>;
  const Products<__m256, taps> weighted = weightsOf<taps>(rows, y);
  withKernel(
      filtered, weighted,
      [](const auto& s) NUQI_INLINE_LAMBDA { return toStored<T>(Sums::add(s)); },
      [=](auto kernel, auto... row)
          NUQI_INLINE_LAMBDA { storeRow(dst, elements, kernel, row...); });

  // The tail, up to three elements left over from groups of four, has a summation order of its own.
  const int64_t inFours = elements & -4, count = elements - inFours;
  if (count == 0) return;
  // With 11 elements, inFours is 8 and count is 3: 12 bytes of each row are loaded from element 8
  // on and, for uint8_t, 3 bytes are stored. storeRow was given the full count, so this must come
  // after it for the tail's own sums to remain.
  Products<__m256, taps> tail = weighted;
  unroll<taps>([&](auto k) NUQI_INLINE_LAMBDA {
    const auto* const row = reinterpret_cast<const char*>(filtered[k] + inFours);
    tail.tap[k] = _mm256_castsi256_ps(rows::loadShort(row, count * sizeof(float)));
  });
  rows::storeShort(reinterpret_cast<char*>(dst + inFours), count * sizeof(T),
                   lanes::narrowOne<T>(toStored<T>(Sums::addTail(tail))));
}

// Edge rows are summed in one way throughout, without a separate tail. For truncated edges, the
// sums and the conversion to T both change, so the two depend on the same flag.
template <typename T, int taps, bool isTruncated>
void combineEdgeRows(const float* const* filtered, const Taps<>& rows, int64_t y, T* dst,
                     int64_t elements) {
  using EdgeSums = EdgeColumnSums<taps>;
  using Sums = std::conditional_t<isTruncated, SumOfDifferences<EdgeSums>, EdgeSums>;
  withKernel(
      filtered, weightsOf<taps>(rows, y),
      [](const auto& s) NUQI_INLINE_LAMBDA { return toStored<T, isTruncated>(Sums::add(s)); },
      [=](auto kernel, auto... row)
          NUQI_INLINE_LAMBDA { convertRow(dst, elements, kernel, row...); });
}

template <typename T, bool isTruncated>
RowCombiner<T> edgeCombiner(int taps) {
  return taps == 2   ? combineEdgeRows<T, 2, isTruncated>
         : taps == 4 ? combineEdgeRows<T, 4, isTruncated>
         : taps == 6 ? combineEdgeRows<T, 6, isTruncated>
                     : combinerOfManyTaps<T>(isTruncated);
}

}  // namespace

template <typename T>
RowCombiner<T> rowCombiner(int taps, PartKind kind) {
  // Floats are never truncated.
  if (kind == PartKind::TruncatedEdge) return edgeCombiner<T, std::is_integral_v<T>>(taps);
  if (kind == PartKind::Edge) return edgeCombiner<T, false>(taps);
  // With more taps, inner rows get the same combiner as edges that aren't truncated.
  return taps == 2   ? combineInnerRows<T, 2>
         : taps == 4 ? combineInnerRows<T, 4>
         : taps == 6 ? combineInnerRows<T, 6>
                     : combinerOfManyTaps<T>(false);
}

// The template's body is in this file only, so other files can link to it just for the types
// listed here.
template RowCombiner<uint8_t> rowCombiner(int taps, PartKind kind);
template RowCombiner<uint16_t> rowCombiner(int taps, PartKind kind);
template RowCombiner<int16_t> rowCombiner(int taps, PartKind kind);
template RowCombiner<float> rowCombiner(int taps, PartKind kind);

}  // namespace nuqi::resize
