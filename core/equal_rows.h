// The row loop of core/convert_loop.h over several rows of one type. The kernel is given their
// registers as an array:
//
//   const uint8_t* const rows[] = {above, here, below};
//   convertRows<int16_t, 3>(dst, width, rows,
//                           [](const Register<int16_t>* v) { return v[0] + v[1] + v[2]; });
#pragma once

#include <utility>

#include "core/convert_loop.h"

namespace nuqi {

namespace rows {

template <typename V, int>
using Each = V;

template <typename W, typename T, typename S, typename Kernel, int... i>
NUQI_INLINE void convertRows(T* dst, int64_t count, const S* const* sources, Kernel kernel,
                             std::integer_sequence<int, i...>) {
  const auto ofArray = [=](Each<Register<W>, i>... values) NUQI_INLINE_LAMBDA {
    const Register<W> all[] = {values...};
    return kernel(all);
  };
  convertRow(dst, count, ofArray, sources[i]...);
}

}  // namespace rows

template <typename W, int rowCount, typename T, typename S, typename Kernel>
NUQI_INLINE void convertRows(T* dst, int64_t count, const S* const* sources, Kernel kernel) {
  rows::convertRows<W>(dst, count, sources, kernel, std::make_integer_sequence<int, rowCount>());
}

}  // namespace nuqi
