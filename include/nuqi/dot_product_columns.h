/* The dot products of a vector with the columns of a matrix: dst[i] is the sum of rows[k][i] *
 * vector[k]. rows has count pointers, each to a row of length elements. Sums are accumulated row by
 * row with fma(), in the type of the elements. dst must not be one of the rows.
 *
 * With the planes of an image as rows, this mixes its channels, for example to greyscale. If there
 * are gaps between the rows of a plane, they count as pixels: all planes and the destination then
 * need the same step, and the gaps of the destination are overwritten. */
#ifndef NUQI_DOT_PRODUCT_COLUMNS_H
#define NUQI_DOT_PRODUCT_COLUMNS_H

#include <nuqi/types.h>

#ifdef __cplusplus
extern "C" {
#endif

NUQI_API NuqStatus nuqiDotProdCol_32f_L2(
    const float* const* rows, const float* vector, int32_t count, float* dst, int32_t length);
NUQI_API NuqStatus nuqiDotProdCol_64f_L2(
    const double* const* rows, const double* vector, int32_t count, double* dst, int32_t length);

#ifdef __cplusplus
}
#endif

#endif
