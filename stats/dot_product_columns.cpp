// The dot products of a vector with the columns of a matrix, whose rows lie anywhere.
#include <nuqi/dot_product_columns.h>

#include <algorithm>
#include <utility>

#include "core/memory.h"

namespace nuqi {
namespace {

// Columns of a few rows, each times its weight, onto the sums.
template <typename T, int... places>
void addRows(const T* const* rows, const T* weights, int64_t column, int64_t columns, T* sums,
             std::integer_sequence<int, places...>) {
  const Register<T> weight[] = {Register<T>::repeat(loadElement(weights + places))...};
  const auto add = [=](auto sum, auto... elements) NUQI_INLINE_LAMBDA {
    ((sum = fma(weight[places], elements, sum)), ...);
    return sum;
  };
  const auto rowOf = [](const T* elements) {
    return rows::PixelRow<const T>{reinterpret_cast<const char*>(elements)};
  };
  mapRow(sums, columns * static_cast<int64_t>(sizeof(T)), add, rowOf(sums),
         rowOf(loadElement(rows + places) + column)...);
}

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
  // With one or two rows, a first weight of 0 hides what the row holds. Else sums begin with -0,
  // which changes no product.
  const int32_t first = count < 3 && loadElement(vector) == 0 ? 1 : 0;
  const Pattern<T> start(first == 1 ? T{0} : -T{0});
  constexpr int64_t most = 2048;  // columns whose sums stay in the first cache
  for (int64_t column = 0; column < length; column += most) {
    const int64_t columns = std::min(most, length - column);
    T* const sums = dst + column;
    ownMemSet(start, sums, columns);
    int32_t i = first;
    for (; i + 4 <= count; i += 4) {
      addRows(rows + i, vector + i, column, columns, sums, std::make_integer_sequence<int, 4>());
    }
    for (; i < count; ++i) {
      addRows(rows + i, vector + i, column, columns, sums, std::make_integer_sequence<int, 1>());
    }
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
