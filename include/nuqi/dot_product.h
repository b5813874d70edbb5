/* The dot product of two images, channel by channel: the sum of the products of their elements. C1
 * forms write one double, C3 and AC4 forms three, C4 forms four.
 *
 * Sums of 8- and 16-bit elements are exact up to 2^53. Others are accumulated in double precision.
 * Steps may be negative, but not 0. */
#ifndef NUQI_DOT_PRODUCT_H
#define NUQI_DOT_PRODUCT_H

#include <nuqi/types.h>

#ifdef __cplusplus
extern "C" {
#endif

/* Reduces two images of the same element type to one double per counted channel, written through
   dp. The sources share roiSize but have separate steps, so their rows may be spaced differently
   in memory. No spec, state or work buffer is passed, so nothing has to be prepared before a call.
   The element type decides how large an image can get before its sums may round, and the suffix
   decides how many doubles dp must have room for. */
NUQI_API NuqStatus nuqiDotProd_8u64f_C1R(
    const uint8_t* src1, int32_t src1Step, const uint8_t* src2, int32_t src2Step, NuqSize roiSize,
    double* dp);
/* The channels stay apart: the pixels (1, 2, 3), (4, 5, 6) and (1, 1, 2), (2, 0, 1) give dp = {9,
   2, 12}, not the total of 23. */
NUQI_API NuqStatus nuqiDotProd_8u64f_C3R(
    const uint8_t* src1, int32_t src1Step, const uint8_t* src2, int32_t src2Step, NuqSize roiSize,
    double* dp);
NUQI_API NuqStatus nuqiDotProd_8u64f_C4R(
    const uint8_t* src1, int32_t src1Step, const uint8_t* src2, int32_t src2Step, NuqSize roiSize,
    double* dp);
/* Pixels still occupy four elements, but the fourth one isn't summed, so dp[3] gets no result
   here, unlike in the C4 form. */
NUQI_API NuqStatus nuqiDotProd_8u64f_AC4R(
    const uint8_t* src1, int32_t src1Step, const uint8_t* src2, int32_t src2Step, NuqSize roiSize,
    double* dp);

/* The largest product is 65535 * 65535 = 4294836225, so a sum can pass 2^53 only after about 2.1
   million white pixels. An image of 1920 x 1080 stays exact whatever it holds. */
NUQI_API NuqStatus nuqiDotProd_16u64f_C1R(
    const uint16_t* src1, int32_t src1Step, const uint16_t* src2, int32_t src2Step, NuqSize roiSize,
    double* dp);
NUQI_API NuqStatus nuqiDotProd_16u64f_C3R(
    const uint16_t* src1, int32_t src1Step, const uint16_t* src2, int32_t src2Step, NuqSize roiSize,
    double* dp);
NUQI_API NuqStatus nuqiDotProd_16u64f_C4R(
    const uint16_t* src1, int32_t src1Step, const uint16_t* src2, int32_t src2Step, NuqSize roiSize,
    double* dp);
NUQI_API NuqStatus nuqiDotProd_16u64f_AC4R(
    const uint16_t* src1, int32_t src1Step, const uint16_t* src2, int32_t src2Step, NuqSize roiSize,
    double* dp);

/* The largest product is -32768 * -32768 = 2^30, so 2^23 = 8388608 pixels can't exceed 2^53.
   Products of opposite sign cancel, so a sum of 0 doesn't mean that an image is black. */
NUQI_API NuqStatus nuqiDotProd_16s64f_C1R(
    const int16_t* src1, int32_t src1Step, const int16_t* src2, int32_t src2Step, NuqSize roiSize,
    double* dp);
NUQI_API NuqStatus nuqiDotProd_16s64f_C3R(
    const int16_t* src1, int32_t src1Step, const int16_t* src2, int32_t src2Step, NuqSize roiSize,
    double* dp);
NUQI_API NuqStatus nuqiDotProd_16s64f_C4R(
    const int16_t* src1, int32_t src1Step, const int16_t* src2, int32_t src2Step, NuqSize roiSize,
    double* dp);
NUQI_API NuqStatus nuqiDotProd_16s64f_AC4R(
    const int16_t* src1, int32_t src1Step, const int16_t* src2, int32_t src2Step, NuqSize roiSize,
    double* dp);

/* A single product can come close to 2^64, which is more than the 53 significant bits of a double,
   so even one pixel can give a rounded result. */
NUQI_API NuqStatus nuqiDotProd_32u64f_C1R(
    const uint32_t* src1, int32_t src1Step, const uint32_t* src2, int32_t src2Step, NuqSize roiSize,
    double* dp);
NUQI_API NuqStatus nuqiDotProd_32u64f_C3R(
    const uint32_t* src1, int32_t src1Step, const uint32_t* src2, int32_t src2Step, NuqSize roiSize,
    double* dp);
NUQI_API NuqStatus nuqiDotProd_32u64f_C4R(
    const uint32_t* src1, int32_t src1Step, const uint32_t* src2, int32_t src2Step, NuqSize roiSize,
    double* dp);
NUQI_API NuqStatus nuqiDotProd_32u64f_AC4R(
    const uint32_t* src1, int32_t src1Step, const uint32_t* src2, int32_t src2Step, NuqSize roiSize,
    double* dp);

NUQI_API NuqStatus nuqiDotProd_32s64f_C1R(
    const int32_t* src1, int32_t src1Step, const int32_t* src2, int32_t src2Step, NuqSize roiSize,
    double* dp);
NUQI_API NuqStatus nuqiDotProd_32s64f_C3R(
    const int32_t* src1, int32_t src1Step, const int32_t* src2, int32_t src2Step, NuqSize roiSize,
    double* dp);
NUQI_API NuqStatus nuqiDotProd_32s64f_C4R(
    const int32_t* src1, int32_t src1Step, const int32_t* src2, int32_t src2Step, NuqSize roiSize,
    double* dp);
NUQI_API NuqStatus nuqiDotProd_32s64f_AC4R(
    const int32_t* src1, int32_t src1Step, const int32_t* src2, int32_t src2Step, NuqSize roiSize,
    double* dp);

/* The product of two floats has at most 48 significant bits and fits a double, but adding it to
   the sum can round. A NaN in either image makes the sum of its channel NaN. */
NUQI_API NuqStatus nuqiDotProd_32f64f_C1R(
    const float* src1, int32_t src1Step, const float* src2, int32_t src2Step, NuqSize roiSize,
    double* dp);
NUQI_API NuqStatus nuqiDotProd_32f64f_C3R(
    const float* src1, int32_t src1Step, const float* src2, int32_t src2Step, NuqSize roiSize,
    double* dp);
NUQI_API NuqStatus nuqiDotProd_32f64f_C4R(
    const float* src1, int32_t src1Step, const float* src2, int32_t src2Step, NuqSize roiSize,
    double* dp);
NUQI_API NuqStatus nuqiDotProd_32f64f_AC4R(
    const float* src1, int32_t src1Step, const float* src2, int32_t src2Step, NuqSize roiSize,
    double* dp);

#ifdef __cplusplus
}
#endif

#endif
