/*
 * Checks the nuqiDotProdCol functions, which multiply each row by its weight and add the rows up
 * into a single output row. The template builds the list of row pointers and the weights, then
 * compares each output element with a sum in double precision, within a tolerance. The other tests
 * cover zero weights, signed zeros and the order of argument checks.
 */
#include <nuqi/dot_product_columns.h>

#include <cmath>

#include "tests/support/test_image.h"

namespace nuqi::test {
namespace {

// The rows of an image are the rows of the matrix. Sums may be rounded in any order.
template <typename T, typename Call>
void expectDotProducts(Call call) {
  for (int count : {1, 2, 3, 4, 5, 8, 11}) {
    for (Geometry geometry : geometries({1, 2, 3, 7, 8, 9, 17, 100, 2047, 2049, 5000})) {
      geometry.height = count;
      TestImage<T> matrix(geometry, 1);
      Geometry line = geometry;
      line.height = 1;
      TestImage<T> dst(line, 1);
      std::vector<const T*> rows;
      std::vector<T> vector;
      for (int i = 0; i < count; ++i) {
        // Steps count bytes, hence the detour through char*.
        rows.push_back(reinterpret_cast<const T*>(
            reinterpret_cast<char*>(matrix.pixels()) + i * matrix.step()));
        vector.push_back(static_cast<T>(1.37 * i - 2));
      }
      TestImage<T> expected = dst;
      ASSERT_EQ(call(rows.data(), vector.data(), count, dst.pixels(), geometry.width), nuqOk);
      for (int x = 0; x < geometry.width; ++x) {
        double sum = 0, size = 0;
        for (int i = 0; i < count; ++i) {
          const double product = double{vector[i]} * matrix.at(x, i);
          sum += product, size += std::abs(product);
        }
        // The bound grows with the sum of the magnitudes, not with the sum itself. Weights start
        // at -2, -0.63, 0.74, so products can cancel and leave a small sum with a comparatively
        // large rounding error.
        ASSERT_NEAR(dst.at(x, 0), sum, count * size * std::numeric_limits<T>::epsilon());
        // Copying the result makes the row itself equal, so the comparison below can only fail for
        // changes outside of it.
        expected.set(x, 0, 0, dst.at(x, 0));
      }
      ASSERT_SAME_IMAGE(dst, expected) << geometry;
    }
  }
}

TEST(DotProductColumns, AddsWeightedRows) {
  expectDotProducts<float>(nuqiDotProdCol_32f_L2);
  expectDotProducts<double>(nuqiDotProdCol_64f_L2);
}

TEST(DotProductColumns, SkipsTheFirstOfTwoRowsIfItsWeightIsZero) {
  const double first[] = {NAN, -0.0, INFINITY}, second[] = {1, 2, 3};
  const double* const rows[] = {first, second, second};
  const double none[] = {0, 0, 0}, weights[] = {0, 2};
  double dst[3];
  // A single row with weight 0 gives +0 everywhere, although NaN * 0 would be NaN and -0.0 * 0
  // would be -0.0.
  ASSERT_EQ(nuqiDotProdCol_64f_L2(rows, none, 1, dst, 3), nuqOk);
  for (double element : dst) EXPECT_TRUE(element == 0 && !std::signbit(element));
  ASSERT_EQ(nuqiDotProdCol_64f_L2(rows, weights, 2, dst, 3), nuqOk);
  EXPECT_EQ(dst[0], 2);
  // With three rows nothing is skipped, so NaN * 0 shows up.
  ASSERT_EQ(nuqiDotProdCol_64f_L2(rows, none, 3, dst, 3), nuqOk);
  EXPECT_TRUE(std::isnan(dst[0]));
  // The weight is 1. The -0.0 keeps its sign, which adding it to +0 would lose.
  ASSERT_EQ(nuqiDotProdCol_64f_L2(rows, second, 1, dst, 3), nuqOk);
  EXPECT_TRUE(std::signbit(dst[1]));
}

TEST(DotProductColumns, ChecksItsArgumentsInOrder) {
  const float row[] = {1, 2}, weights[] = {1, 1, 1};
  const float* const rows[] = {row, row, nullptr};
  float dst[] = {77, 77};
  EXPECT_EQ(nuqiDotProdCol_32f_L2(rows, nullptr, 0, dst, 0), nuqErrNullPointer);
  EXPECT_EQ(nuqiDotProdCol_32f_L2(rows, weights, 3, dst, 0), nuqErrSize);
  EXPECT_EQ(nuqiDotProdCol_32f_L2(rows, weights, 0, dst, 2), nuqErrSize);
  // The third row is null. Two lines below, a count of 2 leaves it out and succeeds.
  EXPECT_EQ(nuqiDotProdCol_32f_L2(rows, weights, 3, dst, 2), nuqErrNullPointer);
  EXPECT_EQ(dst[0], 77);
  EXPECT_EQ(nuqiDotProdCol_32f_L2(rows, weights, 2, dst, 2), nuqOk);
}

}  // namespace
}  // namespace nuqi::test
