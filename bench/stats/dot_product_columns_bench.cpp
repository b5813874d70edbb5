/*
 * Times weighted sums down the columns of an image, for float and double. The rows are passed as
 * an array of pointers with one weight each, and the output has one sum per column.
 */
#include <nuqi/dot_product_columns.h>

#include <vector>

#include "bench/support/bench.h"

// The step is in bytes, so it is divided by the element size before it moves a typed pointer. The
// row pointers borrow from src, which must outlive the timing. Pointers, weights and
// bench.size.height all have to agree in count.
#define TIME(code, T)                                                                     \
  {                                                                                       \
    const auto src = bench.image<T>(1);                                                   \
    std::vector<const T*> rows;                                                           \
    for (int y = 0; y < bench.size.height; ++y) {                                         \
      rows.push_back(src.pixels + y * (src.step / sizeof(T)));                            \
    }                                                                                     \
    const std::vector<T> weights(rows.size(), T(0.5));                                    \
    std::vector<T> sums(bench.size.width);                                                \
    bench.time("nuqiDotProdCol_" #code "_L2", [&] {                                       \
      nuqiDotProdCol_##code##_L2(                                                         \
          rows.data(), weights.data(), bench.size.height, sums.data(), bench.size.width); \
    });                                                                                   \
  }

BENCH(dotProductColumns) {
  TIME(32f, float);
  TIME(64f, double);
}
