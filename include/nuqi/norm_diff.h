/* The distance between two images: the norm of src1 - src2, channel by channel. C1 forms write one
 * double, C3 forms three, C4 forms four.
 *
 *   nuqiNormDiff_Inf: the largest magnitude
 *   nuqiNormDiff_L1:  the sum of the magnitudes
 *   nuqiNormDiff_L2:  the square root of the sum of squares
 *
 * Sums of integers are exact up to 2^53. For floats use nuqHintAccurate: with other hints, results
 * of large images can be far off. A NaN makes the L1 and L2 norms NaN, but nuqiNormDiff_Inf can
 * miss it. */
#ifndef NUQI_NORM_DIFF_H
#define NUQI_NORM_DIFF_H

#include <nuqi/types.h>

#ifdef __cplusplus
extern "C" {
#endif

/* Compares two equally sized images and reduces each channel to one double, so that several
   channels are never mixed into one value. The two images have separate steps but share roiSize,
   so the rows may be padded differently while pixels are paired by position. For two pixels 10, 20
   in src1 and 13, 15 in src2, the differences are -3 and 5: the Inf norm is 5, the L1 norm 8 and
   the L2 norm the square root of 34, about 5.83. Swapping src1 and src2 changes only the signs of
   the differences and so none of the norms. */
NUQI_API NuqStatus nuqiNormDiff_Inf_8u_C1R(
    const uint8_t* src1, int32_t src1Step, const uint8_t* src2, int32_t src2Step, NuqSize roiSize,
    double* norm);
/* norm must have room for three doubles, in channel order. For one value over all channels, take
   the largest of the three. */
NUQI_API NuqStatus nuqiNormDiff_Inf_8u_C3R(
    const uint8_t* src1, int32_t src1Step, const uint8_t* src2, int32_t src2Step, NuqSize roiSize,
    double* norm);
/* norm must have room for four doubles. The fourth channel counts like the others, so a difference
   in alpha shows in norm[3] and leaves the first three unchanged. */
NUQI_API NuqStatus nuqiNormDiff_Inf_8u_C4R(
    const uint8_t* src1, int32_t src1Step, const uint8_t* src2, int32_t src2Step, NuqSize roiSize,
    double* norm);
NUQI_API NuqStatus nuqiNormDiff_Inf_16u_C1R(
    const uint16_t* src1, int32_t src1Step, const uint16_t* src2, int32_t src2Step, NuqSize roiSize,
    double* norm);
NUQI_API NuqStatus nuqiNormDiff_Inf_16u_C3R(
    const uint16_t* src1, int32_t src1Step, const uint16_t* src2, int32_t src2Step, NuqSize roiSize,
    double* norm);
NUQI_API NuqStatus nuqiNormDiff_Inf_16u_C4R(
    const uint16_t* src1, int32_t src1Step, const uint16_t* src2, int32_t src2Step, NuqSize roiSize,
    double* norm);
/* The difference of two int16_t values needs more than 16 bits: -32768 against 32767 gives 65535,
   which the double holds exactly. */
NUQI_API NuqStatus nuqiNormDiff_Inf_16s_C1R(
    const int16_t* src1, int32_t src1Step, const int16_t* src2, int32_t src2Step, NuqSize roiSize,
    double* norm);
NUQI_API NuqStatus nuqiNormDiff_Inf_16s_C3R(
    const int16_t* src1, int32_t src1Step, const int16_t* src2, int32_t src2Step, NuqSize roiSize,
    double* norm);
NUQI_API NuqStatus nuqiNormDiff_Inf_16s_C4R(
    const int16_t* src1, int32_t src1Step, const int16_t* src2, int32_t src2Step, NuqSize roiSize,
    double* norm);
/* The largest magnitude needs no running sum, so this form takes no hint, unlike the L1 and L2
   forms for floats. */
NUQI_API NuqStatus nuqiNormDiff_Inf_32f_C1R(
    const float* src1, int32_t src1Step, const float* src2, int32_t src2Step, NuqSize roiSize,
    double* norm);
NUQI_API NuqStatus nuqiNormDiff_Inf_32f_C3R(
    const float* src1, int32_t src1Step, const float* src2, int32_t src2Step, NuqSize roiSize,
    double* norm);
NUQI_API NuqStatus nuqiNormDiff_Inf_32f_C4R(
    const float* src1, int32_t src1Step, const float* src2, int32_t src2Step, NuqSize roiSize,
    double* norm);

/* Dividing the result by the number of pixels gives the mean absolute difference. The sum can
   outgrow 32 bits: at a difference of 255 per pixel, 16843009 pixels give exactly 2^32 - 1. */
NUQI_API NuqStatus nuqiNormDiff_L1_8u_C1R(
    const uint8_t* src1, int32_t src1Step, const uint8_t* src2, int32_t src2Step, NuqSize roiSize,
    double* norm);
/* The L1 norm over all channels together is the sum of the three values. */
NUQI_API NuqStatus nuqiNormDiff_L1_8u_C3R(
    const uint8_t* src1, int32_t src1Step, const uint8_t* src2, int32_t src2Step, NuqSize roiSize,
    double* norm);
NUQI_API NuqStatus nuqiNormDiff_L1_8u_C4R(
    const uint8_t* src1, int32_t src1Step, const uint8_t* src2, int32_t src2Step, NuqSize roiSize,
    double* norm);
NUQI_API NuqStatus nuqiNormDiff_L1_16u_C1R(
    const uint16_t* src1, int32_t src1Step, const uint16_t* src2, int32_t src2Step, NuqSize roiSize,
    double* norm);
NUQI_API NuqStatus nuqiNormDiff_L1_16u_C3R(
    const uint16_t* src1, int32_t src1Step, const uint16_t* src2, int32_t src2Step, NuqSize roiSize,
    double* norm);
NUQI_API NuqStatus nuqiNormDiff_L1_16u_C4R(
    const uint16_t* src1, int32_t src1Step, const uint16_t* src2, int32_t src2Step, NuqSize roiSize,
    double* norm);
NUQI_API NuqStatus nuqiNormDiff_L1_16s_C1R(
    const int16_t* src1, int32_t src1Step, const int16_t* src2, int32_t src2Step, NuqSize roiSize,
    double* norm);
NUQI_API NuqStatus nuqiNormDiff_L1_16s_C3R(
    const int16_t* src1, int32_t src1Step, const int16_t* src2, int32_t src2Step, NuqSize roiSize,
    double* norm);
NUQI_API NuqStatus nuqiNormDiff_L1_16s_C4R(
    const int16_t* src1, int32_t src1Step, const int16_t* src2, int32_t src2Step, NuqSize roiSize,
    double* norm);
/* The hint comes last, after norm, and chooses how the sum is built up. It matters here because
   float differences are rounded as they are added, whereas integer sums stay exact within the
   limit given above. */
NUQI_API NuqStatus nuqiNormDiff_L1_32f_C1R(
    const float* src1, int32_t src1Step, const float* src2, int32_t src2Step, NuqSize roiSize,
    double* norm, NuqHint hint);
NUQI_API NuqStatus nuqiNormDiff_L1_32f_C3R(
    const float* src1, int32_t src1Step, const float* src2, int32_t src2Step, NuqSize roiSize,
    double* norm, NuqHint hint);
NUQI_API NuqStatus nuqiNormDiff_L1_32f_C4R(
    const float* src1, int32_t src1Step, const float* src2, int32_t src2Step, NuqSize roiSize,
    double* norm, NuqHint hint);

/* The square of the result divided by the number of pixels is the mean squared error: for the
   differences -3 and 5 it is 34 / 2 = 17. Even where the sum of squares is exact, the square root
   is rounded. */
NUQI_API NuqStatus nuqiNormDiff_L2_8u_C1R(
    const uint8_t* src1, int32_t src1Step, const uint8_t* src2, int32_t src2Step, NuqSize roiSize,
    double* norm);
/* To join the channels, add the squares and take the root again, not the sum of the norms: 3, 4
   and 12 give 13, not 19. */
NUQI_API NuqStatus nuqiNormDiff_L2_8u_C3R(
    const uint8_t* src1, int32_t src1Step, const uint8_t* src2, int32_t src2Step, NuqSize roiSize,
    double* norm);
NUQI_API NuqStatus nuqiNormDiff_L2_8u_C4R(
    const uint8_t* src1, int32_t src1Step, const uint8_t* src2, int32_t src2Step, NuqSize roiSize,
    double* norm);
/* Squares reach the limit of exact sums much sooner than magnitudes. A difference of 65535 squares
   to 4294836225, so about 2.1 million such pixels in a channel already add up to 2^53. */
NUQI_API NuqStatus nuqiNormDiff_L2_16u_C1R(
    const uint16_t* src1, int32_t src1Step, const uint16_t* src2, int32_t src2Step, NuqSize roiSize,
    double* norm);
NUQI_API NuqStatus nuqiNormDiff_L2_16u_C3R(
    const uint16_t* src1, int32_t src1Step, const uint16_t* src2, int32_t src2Step, NuqSize roiSize,
    double* norm);
NUQI_API NuqStatus nuqiNormDiff_L2_16u_C4R(
    const uint16_t* src1, int32_t src1Step, const uint16_t* src2, int32_t src2Step, NuqSize roiSize,
    double* norm);
/* Differences span up to 65535 in magnitude as for 16u, so the same worst case of about 2.1
   million pixels applies. */
NUQI_API NuqStatus nuqiNormDiff_L2_16s_C1R(
    const int16_t* src1, int32_t src1Step, const int16_t* src2, int32_t src2Step, NuqSize roiSize,
    double* norm);
NUQI_API NuqStatus nuqiNormDiff_L2_16s_C3R(
    const int16_t* src1, int32_t src1Step, const int16_t* src2, int32_t src2Step, NuqSize roiSize,
    double* norm);
NUQI_API NuqStatus nuqiNormDiff_L2_16s_C4R(
    const int16_t* src1, int32_t src1Step, const int16_t* src2, int32_t src2Step, NuqSize roiSize,
    double* norm);
/* Squaring gives large differences most of the weight, so a single outlier can dominate the sum
   and small terms added to it are the first to be lost to rounding. The hint decides how well they
   are kept. */
NUQI_API NuqStatus nuqiNormDiff_L2_32f_C1R(
    const float* src1, int32_t src1Step, const float* src2, int32_t src2Step, NuqSize roiSize,
    double* norm, NuqHint hint);
NUQI_API NuqStatus nuqiNormDiff_L2_32f_C3R(
    const float* src1, int32_t src1Step, const float* src2, int32_t src2Step, NuqSize roiSize,
    double* norm, NuqHint hint);
NUQI_API NuqStatus nuqiNormDiff_L2_32f_C4R(
    const float* src1, int32_t src1Step, const float* src2, int32_t src2Step, NuqSize roiSize,
    double* norm, NuqHint hint);

#ifdef __cplusplus
}
#endif

#endif
