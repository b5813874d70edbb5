// The dot products of a vector with the columns of a matrix that is given by pointers to its rows.
#include <nuqi/dot_product_columns.h>

#include <algorithm>
#include <array>

#include "core/memory.h"

namespace nuqi {
namespace {

template <typename T>
rows::PixelRow<const T> rowOf(const T* elements) {
  return {reinterpret_cast<const char*>(elements)};
}

// Adds one to four rows, each times its weight, to the sums of some columns.
template <typename T, typename Sums, int... places>
void addRows(const T* const* rows, const T* weights, int64_t column, int64_t columns,
             const Sums& sums, T* dst) {
  const Register<T> weight[] = {Register<T>::repeat(loadElement(weights + places))...};
  const auto add = [=](auto sum, auto... elements) NUQI_INLINE_LAMBDA {
    ((sum = fma(weight[places], elements, sum)), ...);
    return sum;
  };
  mapRow(dst, columns * static_cast<int64_t>(sizeof(T)), add, sums,
         rowOf(loadElement(rows + places) + column)...);
}

template <typename T, typename Sums>
constexpr std::array addUpToFour = {addRows<T, Sums, 0>, addRows<T, Sums, 0, 1>,
                                    addRows<T, Sums, 0, 1, 2>, addRows<T, Sums, 0, 1, 2, 3>};

template <typename T>
NuqStatus dotProducts(const T* const* rows, const T* vector, int32_t count, T* dst,
                      int32_t length) {
  if (NuqStatus status =
          firstError(notNull(rows, vector, dst), atLeastOne(length), atLeastOne(count))) {
    return status;
  }
  for (int32_t i = 0; i < count; ++i) {
    if (loadElement(rows + i) == nullptr) return nuqErrNullPointer;
  }
  // With one or two rows, a first row whose weight is 0 is skipped, so that its infinities and NaNs
  // don't count. Otherwise sums start with -0, which changes no product.
  const int32_t first = count < 3 && loadElement(vector) == 0 ? 1 : 0;
  const Pattern<T> start(first == 1 ? T{0} : -T{0});
  if (first == count) {
    ownMemSet(start, dst, length);
    return nuqOk;
  }
  constexpr int64_t maxColumns = 2048;  // their sums stay in the first-level cache
  for (int64_t column = 0; column < length; column += maxColumns) {
    const int64_t columns = std::min(maxColumns, length - column);
    T* const sums = dst + column;
    const auto add = [&]<typename Sums>(int32_t i, const Sums& before) {
      addUpToFour<T, Sums>[std::min(count - i, 4) - 1](
          rows + i, vector + i, column, columns, before, sums);
    };
    add(first, rows::PatternRow<T>{start});
    for (int32_t i = first + 4; i < count; i += 4) add(i, rowOf<T>(sums));
  }
  return nuqOk;
}

}  // namespace
}  // namespace nuqi

NuqStatus nuqiDotProdCol_32f_L2(const float* const* rows, const float* vector, int32_t count,
                                float* dst, int32_t length) {
  return nuqi::dotProducts(rows, vector, count, dst, length);
}
NuqStatus nuqiDotProdCol_64f_L2(const double* const* rows, const double* vector, int32_t count,
                                double* dst, int32_t length) {
  return nuqi::dotProducts(rows, vector, count, dst, length);
}
