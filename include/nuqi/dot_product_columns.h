/* The dot products of a vector with the columns of a matrix: each row times its element of the
 * vector, added up. The matrix comes as a list of its rows, count in number and length elements
 * long. Sums are in the type of the elements, row after row by fma().
 *
 * With the planes of an image as rows, this mixes its channels, as for grey. Gaps between a plane's
 * rows count as pixels: all planes must have the same ones, and so must the destination, where they
 * are written. The destination must not be one of the rows. */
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
