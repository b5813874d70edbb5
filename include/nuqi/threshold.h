/* Thresholds: elements above or below a level are clamped to it or replaced by a value.
 *
 *   nuqiThreshold_GT          above threshold: threshold
 *   nuqiThreshold_LT          below threshold: threshold
 *   nuqiThreshold_GTVal       above threshold: value
 *   nuqiThreshold_LTVal       below threshold: value
 *   nuqiThreshold_LTValGTVal  below thresholdLT: valueLT, above thresholdGT: valueGT
 *   nuqiThreshold, nuqiThreshold_Val  one side, selected by nuqCompareLess or nuqCompareGreater
 *
 * C1 forms take a single threshold and value, C3 and C4 forms arrays with one per channel, and AC4
 * forms arrays of three. Only nuqiThreshold_GTVal and nuqiThreshold_LTVal have C4 forms. AC4 forms
 * leave the fourth channel of the destination unchanged. thresholdLT must not be larger than
 * thresholdGT. For a black-and-white image, use nuqiCompareC.
 *
 * An element that equals its threshold is kept. A NaN becomes the threshold. In functions that take
 * a value, it counts as below the threshold instead, except that the C1 forms of
 * nuqiThreshold_LTVal and nuqiThreshold_Val keep it. */
#ifndef NUQI_THRESHOLD_H
#define NUQI_THRESHOLD_H

#include <nuqi/types.h>

#ifdef __cplusplus
extern "C" {
#endif

/* With nuqCompareLess the result is the larger of element and threshold, with nuqCompareGreater
   the smaller. For a threshold of 100, the elements 50 and 150 become 100 and 150 in the first
   case, 50 and 100 in the second. op names the elements that change, not those that are kept. */
NUQI_API NuqStatus nuqiThreshold_8u_C1R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    uint8_t threshold, NuqCompareOp op);
/* The elements that were clamped cannot be recovered: after nuqCompareGreater with 100, former
   values of 101 and 255 are both 100. Keep a copy if a later step needs the original, for example
   to try another threshold. */
NUQI_API NuqStatus nuqiThreshold_8u_C1IR(
    uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize, uint8_t threshold, NuqCompareOp op);
/* threshold points to three elements, and the compiler cannot check that. One op serves all
   channels, but a channel can be left alone with a threshold at the end of the range: 0 for
   nuqCompareLess, as nothing is below it, or 255 for nuqCompareGreater. */
NUQI_API NuqStatus nuqiThreshold_8u_C3R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    const uint8_t* threshold, NuqCompareOp op);
NUQI_API NuqStatus nuqiThreshold_8u_C3IR(
    uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize, const uint8_t* threshold,
    NuqCompareOp op);
/* The fourth channel is not copied from the source, so a newly allocated destination keeps
   whatever its memory held there. Fill that channel first if later steps read it. The threshold
   array needs no fourth entry. */
NUQI_API NuqStatus nuqiThreshold_8u_AC4R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    const uint8_t* threshold, NuqCompareOp op);
/* Since source and destination are the same image, the fourth channel simply stays as it was, and
   the result is a complete pixel: with nuqCompareGreater and thresholds of 100, (120, 80, 200,
   255) becomes (100, 80, 100, 255). */
NUQI_API NuqStatus nuqiThreshold_8u_AC4IR(
    uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize, const uint8_t* threshold,
    NuqCompareOp op);
/* Thresholds are on the scale of the pixels. A level of 128 chosen for an 8u image corresponds to
   128 * 257 = 32896 if the 16u image uses its full range. Passing 128 unchanged compiles, but with
   nuqCompareGreater it would turn nearly the whole image black. */
NUQI_API NuqStatus nuqiThreshold_16u_C1R(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize,
    uint16_t threshold, NuqCompareOp op);
NUQI_API NuqStatus nuqiThreshold_16u_C1IR(
    uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, uint16_t threshold, NuqCompareOp op);
NUQI_API NuqStatus nuqiThreshold_16u_C3R(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize,
    const uint16_t* threshold, NuqCompareOp op);
NUQI_API NuqStatus nuqiThreshold_16u_C3IR(
    uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, const uint16_t* threshold,
    NuqCompareOp op);
NUQI_API NuqStatus nuqiThreshold_16u_AC4R(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize,
    const uint16_t* threshold, NuqCompareOp op);
NUQI_API NuqStatus nuqiThreshold_16u_AC4IR(
    uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, const uint16_t* threshold,
    NuqCompareOp op);
/* Comparisons are signed: nuqCompareLess with a threshold of 0 turns -5 into 0 and keeps 5. To
   limit the size of both negative and positive elements, two calls are needed, one for each side. */
NUQI_API NuqStatus nuqiThreshold_16s_C1R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    int16_t threshold, NuqCompareOp op);
NUQI_API NuqStatus nuqiThreshold_16s_C1IR(
    int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, int16_t threshold, NuqCompareOp op);
NUQI_API NuqStatus nuqiThreshold_16s_C3R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    const int16_t* threshold, NuqCompareOp op);
NUQI_API NuqStatus nuqiThreshold_16s_C3IR(
    int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, const int16_t* threshold,
    NuqCompareOp op);
/* Thresholds of different sign may be mixed in the array, since each channel is compared only with
   its own entry. With nuqCompareLess and {-100, 0, 100}, the pixel (-50, -50, -50) becomes (-50,
   0, 100). */
NUQI_API NuqStatus nuqiThreshold_16s_AC4R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    const int16_t* threshold, NuqCompareOp op);
NUQI_API NuqStatus nuqiThreshold_16s_AC4IR(
    int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, const int16_t* threshold,
    NuqCompareOp op);
/* A NaN becomes the threshold with either op, so the result holds no NaNs if the threshold is not
   one itself. Infinities are compared as usual: nuqCompareGreater brings positive infinity down to
   a finite threshold, but keeps negative infinity, which is below it. */
NUQI_API NuqStatus nuqiThreshold_32f_C1R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize,
    float threshold, NuqCompareOp op);
NUQI_API NuqStatus nuqiThreshold_32f_C1IR(
    float* srcDst, int32_t srcDstStep, NuqSize roiSize, float threshold, NuqCompareOp op);
/* To leave a channel alone, use an infinite threshold: negative infinity with nuqCompareLess,
   positive infinity with nuqCompareGreater. No number lies beyond these. A NaN in that channel
   still becomes the threshold, however, and thus an infinity. */
NUQI_API NuqStatus nuqiThreshold_32f_C3R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize,
    const float* threshold, NuqCompareOp op);
NUQI_API NuqStatus nuqiThreshold_32f_C3IR(
    float* srcDst, int32_t srcDstStep, NuqSize roiSize, const float* threshold, NuqCompareOp op);
NUQI_API NuqStatus nuqiThreshold_32f_AC4R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize,
    const float* threshold, NuqCompareOp op);
NUQI_API NuqStatus nuqiThreshold_32f_AC4IR(
    float* srcDst, int32_t srcDstStep, NuqSize roiSize, const float* threshold, NuqCompareOp op);

/* Each result is the smaller of element and threshold: with a threshold of 180, 200 becomes 180
   and 90 stays 90. A threshold of 255 makes this a plain copy, and 0 makes the region black. */
NUQI_API NuqStatus nuqiThreshold_GT_8u_C1R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    uint8_t threshold);
NUQI_API NuqStatus
nuqiThreshold_GT_8u_C1IR(uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize, uint8_t threshold);
/* Channels are clamped separately, which can change the hue of a pixel: with 200 for each channel,
   (250, 200, 100) becomes (200, 200, 100), so the ratio of the first two channels is lost. To
   darken without this, scale the image instead of clamping it. */
NUQI_API NuqStatus nuqiThreshold_GT_8u_C3R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    const uint8_t* threshold);
NUQI_API NuqStatus nuqiThreshold_GT_8u_C3IR(
    uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize, const uint8_t* threshold);
NUQI_API NuqStatus nuqiThreshold_GT_8u_AC4R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    const uint8_t* threshold);
/* Prefer this to the AC4R form when the fourth channel of the result must be that of the source,
   since the other form takes it from the destination image. */
NUQI_API NuqStatus nuqiThreshold_GT_8u_AC4IR(
    uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize, const uint8_t* threshold);
/* Clamping limits the range without stretching it. To prepare 16u data for 8 bits, a threshold of
   255 makes everything brighter equal to 255 and keeps 0 to 255 as they are. Details above that
   level are lost, which a division by 257 would keep in coarser steps. */
NUQI_API NuqStatus nuqiThreshold_GT_16u_C1R(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize,
    uint16_t threshold);
NUQI_API NuqStatus nuqiThreshold_GT_16u_C1IR(
    uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, uint16_t threshold);
NUQI_API NuqStatus nuqiThreshold_GT_16u_C3R(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize,
    const uint16_t* threshold);
NUQI_API NuqStatus nuqiThreshold_GT_16u_C3IR(
    uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, const uint16_t* threshold);
NUQI_API NuqStatus nuqiThreshold_GT_16u_AC4R(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize,
    const uint16_t* threshold);
NUQI_API NuqStatus nuqiThreshold_GT_16u_AC4IR(
    uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, const uint16_t* threshold);
/* Negative elements are below any positive threshold and so pass unchanged. To limit a signed
   image to -1000 to 1000, follow this with nuqiThreshold_LT and -1000. As the lower limit is not
   above the upper one, the order of these two calls does not matter. */
NUQI_API NuqStatus nuqiThreshold_GT_16s_C1R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    int16_t threshold);
NUQI_API NuqStatus
nuqiThreshold_GT_16s_C1IR(int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, int16_t threshold);
NUQI_API NuqStatus nuqiThreshold_GT_16s_C3R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    const int16_t* threshold);
NUQI_API NuqStatus nuqiThreshold_GT_16s_C3IR(
    int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, const int16_t* threshold);
NUQI_API NuqStatus nuqiThreshold_GT_16s_AC4R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    const int16_t* threshold);
NUQI_API NuqStatus nuqiThreshold_GT_16s_AC4IR(
    int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, const int16_t* threshold);
/* When two calls clamp an image to 0 to 1, the first decides what a NaN becomes. With this
   function first, it turns into 1, and nuqiThreshold_LT with 0 then keeps it. In the opposite
   order it ends as 0. For numbers, both orders give the same. */
NUQI_API NuqStatus nuqiThreshold_GT_32f_C1R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize,
    float threshold);
NUQI_API NuqStatus
nuqiThreshold_GT_32f_C1IR(float* srcDst, int32_t srcDstStep, NuqSize roiSize, float threshold);
NUQI_API NuqStatus nuqiThreshold_GT_32f_C3R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize,
    const float* threshold);
NUQI_API NuqStatus nuqiThreshold_GT_32f_C3IR(
    float* srcDst, int32_t srcDstStep, NuqSize roiSize, const float* threshold);
/* NaNs are replaced channel by channel. With thresholds of 1, a pixel (NaN, 0.5, 2) becomes (1,
   0.5, 1), so a faulty channel can turn into a bright one. A NaN in the fourth channel of the
   source never reaches the destination. */
NUQI_API NuqStatus nuqiThreshold_GT_32f_AC4R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize,
    const float* threshold);
NUQI_API NuqStatus nuqiThreshold_GT_32f_AC4IR(
    float* srcDst, int32_t srcDstStep, NuqSize roiSize, const float* threshold);

/* Each result is the larger of element and threshold: with 16, the elements 3 and 40 become 16 and
   40. A threshold of 0 makes this a plain copy. This lifts dark elements to a floor, for instance
   to keep zeros out of a later division or logarithm. */
NUQI_API NuqStatus nuqiThreshold_LT_8u_C1R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    uint8_t threshold);
NUQI_API NuqStatus
nuqiThreshold_LT_8u_C1IR(uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize, uint8_t threshold);
/* A floor per channel can tint dark areas: with {0, 0, 30}, black (0, 0, 0) becomes (0, 0, 30),
   while pixels whose third channel is 30 or more do not change. Use equal entries to keep grey
   pixels grey. */
NUQI_API NuqStatus nuqiThreshold_LT_8u_C3R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    const uint8_t* threshold);
NUQI_API NuqStatus nuqiThreshold_LT_8u_C3IR(
    uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize, const uint8_t* threshold);
NUQI_API NuqStatus nuqiThreshold_LT_8u_AC4R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    const uint8_t* threshold);
NUQI_API NuqStatus nuqiThreshold_LT_8u_AC4IR(
    uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize, const uint8_t* threshold);
/* As the type has no negative values, the smallest threshold with an effect is 1, which changes
   only zeros. Subtracting images and then clamping at 0 cannot restore differences that were
   already cut off or wrapped around in an unsigned type. Compute these in a signed type or in
   floats. */
NUQI_API NuqStatus nuqiThreshold_LT_16u_C1R(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize,
    uint16_t threshold);
NUQI_API NuqStatus nuqiThreshold_LT_16u_C1IR(
    uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, uint16_t threshold);
NUQI_API NuqStatus nuqiThreshold_LT_16u_C3R(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize,
    const uint16_t* threshold);
NUQI_API NuqStatus nuqiThreshold_LT_16u_C3IR(
    uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, const uint16_t* threshold);
NUQI_API NuqStatus nuqiThreshold_LT_16u_AC4R(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize,
    const uint16_t* threshold);
NUQI_API NuqStatus nuqiThreshold_LT_16u_AC4IR(
    uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, const uint16_t* threshold);
/* With a threshold of 0, negative elements become 0 and the others stay, which keeps the positive
   half of a signed result such as a gradient. The negative half is discarded, not mirrored: -300
   becomes 0, not 300. */
NUQI_API NuqStatus nuqiThreshold_LT_16s_C1R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    int16_t threshold);
NUQI_API NuqStatus
nuqiThreshold_LT_16s_C1IR(int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, int16_t threshold);
NUQI_API NuqStatus nuqiThreshold_LT_16s_C3R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    const int16_t* threshold);
NUQI_API NuqStatus nuqiThreshold_LT_16s_C3IR(
    int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, const int16_t* threshold);
NUQI_API NuqStatus nuqiThreshold_LT_16s_AC4R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    const int16_t* threshold);
NUQI_API NuqStatus nuqiThreshold_LT_16s_AC4IR(
    int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, const int16_t* threshold);
/* A NaN turns into the lower limit here, whereas nuqiThreshold_GT turns it into the upper one.
   With a small positive threshold such as 0.001, this removes NaNs, zeros and negative numbers in
   one call, so that a logarithm of the result is defined. */
NUQI_API NuqStatus nuqiThreshold_LT_32f_C1R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize,
    float threshold);
NUQI_API NuqStatus
nuqiThreshold_LT_32f_C1IR(float* srcDst, int32_t srcDstStep, NuqSize roiSize, float threshold);
NUQI_API NuqStatus nuqiThreshold_LT_32f_C3R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize,
    const float* threshold);
NUQI_API NuqStatus nuqiThreshold_LT_32f_C3IR(
    float* srcDst, int32_t srcDstStep, NuqSize roiSize, const float* threshold);
NUQI_API NuqStatus nuqiThreshold_LT_32f_AC4R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize,
    const float* threshold);
NUQI_API NuqStatus nuqiThreshold_LT_32f_AC4IR(
    float* srcDst, int32_t srcDstStep, NuqSize roiSize, const float* threshold);

/* value need not lie on the threshold's side or near it. With nuqCompareLess, a threshold of 50
   and a value of 0, 49 becomes 0 and 50 stays 50, so the result has a gap between 0 and 50 instead
   of a flat floor. With value equal to threshold, this clamps like nuqiThreshold. */
NUQI_API NuqStatus nuqiThreshold_Val_8u_C1R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    uint8_t threshold, uint8_t value, NuqCompareOp op);
/* Repeated calls see the results of earlier ones. If elements below 50 become 200 and a second
   call replaces those above 150 by 0, the former dark elements become 0 too. Choose values outside
   the range of the next call, or keep the source. */
NUQI_API NuqStatus nuqiThreshold_Val_8u_C1IR(
    uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize, uint8_t threshold, uint8_t value,
    NuqCompareOp op);
/* Elements are judged one by one, not as pixels. With nuqCompareLess, thresholds of 50 and values
   of 0, (40, 60, 40) becomes (0, 60, 0), a saturated colour rather than black. To blank whole
   pixels, build a mask and use it for all channels. */
NUQI_API NuqStatus nuqiThreshold_Val_8u_C3R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    const uint8_t* threshold, const uint8_t* value, NuqCompareOp op);
NUQI_API NuqStatus nuqiThreshold_Val_8u_C3IR(
    uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize, const uint8_t* threshold,
    const uint8_t* value, NuqCompareOp op);
/* Both arrays have three entries in the order of the channels, and threshold comes before value.
   They have the same type, so the compiler accepts them in the wrong order. */
NUQI_API NuqStatus nuqiThreshold_Val_8u_AC4R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    const uint8_t* threshold, const uint8_t* value, NuqCompareOp op);
NUQI_API NuqStatus nuqiThreshold_Val_8u_AC4IR(
    uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize, const uint8_t* threshold,
    const uint8_t* value, NuqCompareOp op);
NUQI_API NuqStatus nuqiThreshold_Val_16u_C1R(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize,
    uint16_t threshold, uint16_t value, NuqCompareOp op);
NUQI_API NuqStatus nuqiThreshold_Val_16u_C1IR(
    uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, uint16_t threshold, uint16_t value,
    NuqCompareOp op);
NUQI_API NuqStatus nuqiThreshold_Val_16u_C3R(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize,
    const uint16_t* threshold, const uint16_t* value, NuqCompareOp op);
NUQI_API NuqStatus nuqiThreshold_Val_16u_C3IR(
    uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, const uint16_t* threshold,
    const uint16_t* value, NuqCompareOp op);
NUQI_API NuqStatus nuqiThreshold_Val_16u_AC4R(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize,
    const uint16_t* threshold, const uint16_t* value, NuqCompareOp op);
NUQI_API NuqStatus nuqiThreshold_Val_16u_AC4IR(
    uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, const uint16_t* threshold,
    const uint16_t* value, NuqCompareOp op);
/* Both numbers are signed and may be of either sign. With nuqCompareGreater, a threshold of -1 and
   a value of -1, all elements of 0 or more become -1, and those below -1 are kept. Since -1 equals
   the threshold, it stays as well. */
NUQI_API NuqStatus nuqiThreshold_Val_16s_C1R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    int16_t threshold, int16_t value, NuqCompareOp op);
NUQI_API NuqStatus nuqiThreshold_Val_16s_C1IR(
    int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, int16_t threshold, int16_t value,
    NuqCompareOp op);
NUQI_API NuqStatus nuqiThreshold_Val_16s_C3R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    const int16_t* threshold, const int16_t* value, NuqCompareOp op);
NUQI_API NuqStatus nuqiThreshold_Val_16s_C3IR(
    int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, const int16_t* threshold,
    const int16_t* value, NuqCompareOp op);
NUQI_API NuqStatus nuqiThreshold_Val_16s_AC4R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    const int16_t* threshold, const int16_t* value, NuqCompareOp op);
NUQI_API NuqStatus nuqiThreshold_Val_16s_AC4IR(
    int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, const int16_t* threshold,
    const int16_t* value, NuqCompareOp op);
/* A NaN passes through unchanged with either op, so this form cannot be used to remove NaNs. Use
   nuqiThreshold first if there may be some, and keep in mind that this turns them into the
   threshold, which the call here then keeps, because it is not beyond the level. */
NUQI_API NuqStatus nuqiThreshold_Val_32f_C1R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize,
    float threshold, float value, NuqCompareOp op);
NUQI_API NuqStatus nuqiThreshold_Val_32f_C1IR(
    float* srcDst, int32_t srcDstStep, NuqSize roiSize, float threshold, float value,
    NuqCompareOp op);
/* Here op decides the fate of a NaN: as it counts as below the threshold, nuqCompareLess replaces
   it by value, while nuqCompareGreater keeps it. The C1 form keeps it in both cases, so processing
   channels separately can give a different image. */
NUQI_API NuqStatus nuqiThreshold_Val_32f_C3R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize,
    const float* threshold, const float* value, NuqCompareOp op);
NUQI_API NuqStatus nuqiThreshold_Val_32f_C3IR(
    float* srcDst, int32_t srcDstStep, NuqSize roiSize, const float* threshold, const float* value,
    NuqCompareOp op);
NUQI_API NuqStatus nuqiThreshold_Val_32f_AC4R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize,
    const float* threshold, const float* value, NuqCompareOp op);
NUQI_API NuqStatus nuqiThreshold_Val_32f_AC4IR(
    float* srcDst, int32_t srcDstStep, NuqSize roiSize, const float* threshold, const float* value,
    NuqCompareOp op);

/* With a threshold of 240 and a value of 0, the elements 240 and 241 become 240 and 0, which
   removes highlights instead of flattening them. To include 240 itself, pass 239. This shift by
   one works for integers only. */
NUQI_API NuqStatus nuqiThreshold_GTVal_8u_C1R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    uint8_t threshold, uint8_t value);
NUQI_API NuqStatus nuqiThreshold_GTVal_8u_C1IR(
    uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize, uint8_t threshold, uint8_t value);
NUQI_API NuqStatus nuqiThreshold_GTVal_8u_C3R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    const uint8_t* threshold, const uint8_t* value);
NUQI_API NuqStatus nuqiThreshold_GTVal_8u_C3IR(
    uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize, const uint8_t* threshold,
    const uint8_t* value);
/* The fourth channel has its own entries in both arrays and is written like the others. A fourth
   threshold of 255 copies it from the source, since nothing is above that. The AC4 form does not
   copy it, but leaves the destination's. */
NUQI_API NuqStatus nuqiThreshold_GTVal_8u_C4R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    const uint8_t* threshold, const uint8_t* value);
NUQI_API NuqStatus nuqiThreshold_GTVal_8u_C4IR(
    uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize, const uint8_t* threshold,
    const uint8_t* value);
NUQI_API NuqStatus nuqiThreshold_GTVal_8u_AC4R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    const uint8_t* threshold, const uint8_t* value);
/* Three entries per array suffice here, while the C4 form reads four. When changing a call from
   AC4 to C4, extend both arrays as well: the signatures are the same, so the compiler does not
   notice arrays that are too short. */
NUQI_API NuqStatus nuqiThreshold_GTVal_8u_AC4IR(
    uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize, const uint8_t* threshold,
    const uint8_t* value);
NUQI_API NuqStatus nuqiThreshold_GTVal_16u_C1R(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize,
    uint16_t threshold, uint16_t value);
NUQI_API NuqStatus nuqiThreshold_GTVal_16u_C1IR(
    uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, uint16_t threshold, uint16_t value);
NUQI_API NuqStatus nuqiThreshold_GTVal_16u_C3R(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize,
    const uint16_t* threshold, const uint16_t* value);
NUQI_API NuqStatus nuqiThreshold_GTVal_16u_C3IR(
    uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, const uint16_t* threshold,
    const uint16_t* value);
/* To copy a channel unchanged in this type, its threshold must be 65535. The 255 that does so for
   8u would replace almost every 16u element of the channel by its value. */
NUQI_API NuqStatus nuqiThreshold_GTVal_16u_C4R(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize,
    const uint16_t* threshold, const uint16_t* value);
NUQI_API NuqStatus nuqiThreshold_GTVal_16u_C4IR(
    uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, const uint16_t* threshold,
    const uint16_t* value);
NUQI_API NuqStatus nuqiThreshold_GTVal_16u_AC4R(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize,
    const uint16_t* threshold, const uint16_t* value);
NUQI_API NuqStatus nuqiThreshold_GTVal_16u_AC4IR(
    uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, const uint16_t* threshold,
    const uint16_t* value);
/* Large negative elements count as low, not as strong. With a threshold of 500 and a value of 0,
   800 becomes 0, but -800 is kept. To remove outliers on both sides, use nuqiThreshold_LTValGTVal
   with -500 and 500. */
NUQI_API NuqStatus nuqiThreshold_GTVal_16s_C1R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    int16_t threshold, int16_t value);
NUQI_API NuqStatus nuqiThreshold_GTVal_16s_C1IR(
    int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, int16_t threshold, int16_t value);
NUQI_API NuqStatus nuqiThreshold_GTVal_16s_C3R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    const int16_t* threshold, const int16_t* value);
NUQI_API NuqStatus nuqiThreshold_GTVal_16s_C3IR(
    int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, const int16_t* threshold,
    const int16_t* value);
NUQI_API NuqStatus nuqiThreshold_GTVal_16s_C4R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    const int16_t* threshold, const int16_t* value);
NUQI_API NuqStatus nuqiThreshold_GTVal_16s_C4IR(
    int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, const int16_t* threshold,
    const int16_t* value);
NUQI_API NuqStatus nuqiThreshold_GTVal_16s_AC4R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    const int16_t* threshold, const int16_t* value);
NUQI_API NuqStatus nuqiThreshold_GTVal_16s_AC4IR(
    int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, const int16_t* threshold,
    const int16_t* value);
/* A NaN is kept, because it counts as below the threshold, but positive infinity is replaced if
   the threshold is finite. To remove both, clear the NaNs in a separate step. */
NUQI_API NuqStatus nuqiThreshold_GTVal_32f_C1R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize,
    float threshold, float value);
NUQI_API NuqStatus nuqiThreshold_GTVal_32f_C1IR(
    float* srcDst, int32_t srcDstStep, NuqSize roiSize, float threshold, float value);
NUQI_API NuqStatus nuqiThreshold_GTVal_32f_C3R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize,
    const float* threshold, const float* value);
NUQI_API NuqStatus nuqiThreshold_GTVal_32f_C3IR(
    float* srcDst, int32_t srcDstStep, NuqSize roiSize, const float* threshold, const float* value);
/* A fourth threshold of positive infinity copies the fourth channel, whatever it holds: no number
   is above infinity, and NaNs are kept in this direction. A threshold of 1 would do so only for
   elements of up to 1. */
NUQI_API NuqStatus nuqiThreshold_GTVal_32f_C4R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize,
    const float* threshold, const float* value);
NUQI_API NuqStatus nuqiThreshold_GTVal_32f_C4IR(
    float* srcDst, int32_t srcDstStep, NuqSize roiSize, const float* threshold, const float* value);
NUQI_API NuqStatus nuqiThreshold_GTVal_32f_AC4R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize,
    const float* threshold, const float* value);
NUQI_API NuqStatus nuqiThreshold_GTVal_32f_AC4IR(
    float* srcDst, int32_t srcDstStep, NuqSize roiSize, const float* threshold, const float* value);

/* This suppresses noise near black while leaving the rest exact: with a threshold of 10 and a
   value of 0, 9 becomes 0 and 10 stays 10. A clamp by nuqiThreshold_LT would lift these elements
   to 10 instead. */
NUQI_API NuqStatus nuqiThreshold_LTVal_8u_C1R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    uint8_t threshold, uint8_t value);
NUQI_API NuqStatus nuqiThreshold_LTVal_8u_C1IR(
    uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize, uint8_t threshold, uint8_t value);
NUQI_API NuqStatus nuqiThreshold_LTVal_8u_C3R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    const uint8_t* threshold, const uint8_t* value);
NUQI_API NuqStatus nuqiThreshold_LTVal_8u_C3IR(
    uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize, const uint8_t* threshold,
    const uint8_t* value);
/* For this direction, a fourth threshold of 0 copies the fourth channel from the source. Its entry
   in value then has no effect, but the array must still have it. */
NUQI_API NuqStatus nuqiThreshold_LTVal_8u_C4R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    const uint8_t* threshold, const uint8_t* value);
NUQI_API NuqStatus nuqiThreshold_LTVal_8u_C4IR(
    uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize, const uint8_t* threshold,
    const uint8_t* value);
NUQI_API NuqStatus nuqiThreshold_LTVal_8u_AC4R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    const uint8_t* threshold, const uint8_t* value);
/* A pixel can be changed in part: with thresholds of 10 and values of 0, (5, 50, 5, 255) becomes
   (0, 50, 0, 255). The fourth channel plays no role in the decision either, so transparent pixels
   are treated like opaque ones. */
NUQI_API NuqStatus nuqiThreshold_LTVal_8u_AC4IR(
    uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize, const uint8_t* threshold,
    const uint8_t* value);
/* A value above the threshold is allowed and marks dark elements clearly: with a threshold of 100
   and a value of 65535, 99 becomes 65535. Elements that were 65535 before can then no longer be
   told from the marked ones. */
NUQI_API NuqStatus nuqiThreshold_LTVal_16u_C1R(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize,
    uint16_t threshold, uint16_t value);
NUQI_API NuqStatus nuqiThreshold_LTVal_16u_C1IR(
    uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, uint16_t threshold, uint16_t value);
NUQI_API NuqStatus nuqiThreshold_LTVal_16u_C3R(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize,
    const uint16_t* threshold, const uint16_t* value);
NUQI_API NuqStatus nuqiThreshold_LTVal_16u_C3IR(
    uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, const uint16_t* threshold,
    const uint16_t* value);
NUQI_API NuqStatus nuqiThreshold_LTVal_16u_C4R(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize,
    const uint16_t* threshold, const uint16_t* value);
NUQI_API NuqStatus nuqiThreshold_LTVal_16u_C4IR(
    uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, const uint16_t* threshold,
    const uint16_t* value);
NUQI_API NuqStatus nuqiThreshold_LTVal_16u_AC4R(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize,
    const uint16_t* threshold, const uint16_t* value);
NUQI_API NuqStatus nuqiThreshold_LTVal_16u_AC4IR(
    uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, const uint16_t* threshold,
    const uint16_t* value);
/* The neutral threshold of signed images is -32768, not 0: with 0, every negative element is
   replaced. This matters when arrays are taken over from code for unsigned types, where 0 leaves a
   channel alone. */
NUQI_API NuqStatus nuqiThreshold_LTVal_16s_C1R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    int16_t threshold, int16_t value);
NUQI_API NuqStatus nuqiThreshold_LTVal_16s_C1IR(
    int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, int16_t threshold, int16_t value);
NUQI_API NuqStatus nuqiThreshold_LTVal_16s_C3R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    const int16_t* threshold, const int16_t* value);
NUQI_API NuqStatus nuqiThreshold_LTVal_16s_C3IR(
    int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, const int16_t* threshold,
    const int16_t* value);
NUQI_API NuqStatus nuqiThreshold_LTVal_16s_C4R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    const int16_t* threshold, const int16_t* value);
NUQI_API NuqStatus nuqiThreshold_LTVal_16s_C4IR(
    int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, const int16_t* threshold,
    const int16_t* value);
NUQI_API NuqStatus nuqiThreshold_LTVal_16s_AC4R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    const int16_t* threshold, const int16_t* value);
NUQI_API NuqStatus nuqiThreshold_LTVal_16s_AC4IR(
    int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, const int16_t* threshold,
    const int16_t* value);
/* NaNs survive this call, since they are not replaced in the C1 form. If they should be treated as
   missing data and get a value, nuqiThreshold_LTValGTVal with positive infinity as thresholdGT
   does that, and replaces the low elements in the same pass. */
NUQI_API NuqStatus nuqiThreshold_LTVal_32f_C1R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize,
    float threshold, float value);
NUQI_API NuqStatus nuqiThreshold_LTVal_32f_C1IR(
    float* srcDst, int32_t srcDstStep, NuqSize roiSize, float threshold, float value);
/* Unlike the C1 form, this replaces NaNs by the value of their channel: with thresholds of 0 and
   values of -1, (NaN, 0.5, -3) becomes (-1, 0.5, -1). Even a threshold of negative infinity, which
   spares all numbers, still replaces NaNs, so it can serve to remove them alone. */
NUQI_API NuqStatus nuqiThreshold_LTVal_32f_C3R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize,
    const float* threshold, const float* value);
NUQI_API NuqStatus nuqiThreshold_LTVal_32f_C3IR(
    float* srcDst, int32_t srcDstStep, NuqSize roiSize, const float* threshold, const float* value);
/* The fourth channel loses its NaNs as well, even where its threshold is negative infinity. Give
   it a sensible entry in value, such as 1 for opaque, rather than leaving that entry unset. */
NUQI_API NuqStatus nuqiThreshold_LTVal_32f_C4R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize,
    const float* threshold, const float* value);
NUQI_API NuqStatus nuqiThreshold_LTVal_32f_C4IR(
    float* srcDst, int32_t srcDstStep, NuqSize roiSize, const float* threshold, const float* value);
NUQI_API NuqStatus nuqiThreshold_LTVal_32f_AC4R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize,
    const float* threshold, const float* value);
NUQI_API NuqStatus nuqiThreshold_LTVal_32f_AC4IR(
    float* srcDst, int32_t srcDstStep, NuqSize roiSize, const float* threshold, const float* value);

/* Each element is judged once, by its original value. With 50, 255, 200 and 0 in the order of the
   parameters, 30 becomes 255 and stays so. Calling nuqiThreshold_LTVal and then
   nuqiThreshold_GTVal would turn it into 255 and then into 0. */
NUQI_API NuqStatus nuqiThreshold_LTValGTVal_8u_C1R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    uint8_t thresholdLT, uint8_t valueLT, uint8_t thresholdGT, uint8_t valueGT);
/* Each threshold is followed by its value, the low pair first. All four have the same type, so a
   mistaken order such as both thresholds first compiles. With values equal to their thresholds,
   this clamps to a range in one pass: 16, 16, 235, 235 limits an image to 16 to 235. */
NUQI_API NuqStatus nuqiThreshold_LTValGTVal_8u_C1IR(
    uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize, uint8_t thresholdLT, uint8_t valueLT,
    uint8_t thresholdGT, uint8_t valueGT);
/* The rule that thresholdLT must not exceed thresholdGT applies to each channel by itself. The
   ranges of different channels need not overlap: {0, 100, 200} and {50, 150, 255} are a valid
   pair. To leave a channel alone, give it 0 and 255. */
NUQI_API NuqStatus nuqiThreshold_LTValGTVal_8u_C3R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    const uint8_t* thresholdLT, const uint8_t* valueLT, const uint8_t* thresholdGT,
    const uint8_t* valueGT);
NUQI_API NuqStatus nuqiThreshold_LTValGTVal_8u_C3IR(
    uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize, const uint8_t* thresholdLT,
    const uint8_t* valueLT, const uint8_t* thresholdGT, const uint8_t* valueGT);
/* All four arrays have three entries. A fourth channel that should follow the same rule needs
   separate calls of the C4 forms of nuqiThreshold_LTVal and nuqiThreshold_GTVal, where the second
   must not catch values written by the first. */
NUQI_API NuqStatus nuqiThreshold_LTValGTVal_8u_AC4R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    const uint8_t* thresholdLT, const uint8_t* valueLT, const uint8_t* thresholdGT,
    const uint8_t* valueGT);
NUQI_API NuqStatus nuqiThreshold_LTValGTVal_8u_AC4IR(
    uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize, const uint8_t* thresholdLT,
    const uint8_t* valueLT, const uint8_t* thresholdGT, const uint8_t* valueGT);
/* Equal thresholds are allowed and do not give two levels but three: with 1000 for both, 999
   becomes valueLT, 1001 becomes valueGT, and 1000 itself is kept. */
NUQI_API NuqStatus nuqiThreshold_LTValGTVal_16u_C1R(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize,
    uint16_t thresholdLT, uint16_t valueLT, uint16_t thresholdGT, uint16_t valueGT);
NUQI_API NuqStatus nuqiThreshold_LTValGTVal_16u_C1IR(
    uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, uint16_t thresholdLT, uint16_t valueLT,
    uint16_t thresholdGT, uint16_t valueGT);
NUQI_API NuqStatus nuqiThreshold_LTValGTVal_16u_C3R(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize,
    const uint16_t* thresholdLT, const uint16_t* valueLT, const uint16_t* thresholdGT,
    const uint16_t* valueGT);
NUQI_API NuqStatus nuqiThreshold_LTValGTVal_16u_C3IR(
    uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, const uint16_t* thresholdLT,
    const uint16_t* valueLT, const uint16_t* thresholdGT, const uint16_t* valueGT);
NUQI_API NuqStatus nuqiThreshold_LTValGTVal_16u_AC4R(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize,
    const uint16_t* thresholdLT, const uint16_t* valueLT, const uint16_t* thresholdGT,
    const uint16_t* valueGT);
NUQI_API NuqStatus nuqiThreshold_LTValGTVal_16u_AC4IR(
    uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, const uint16_t* thresholdLT,
    const uint16_t* valueLT, const uint16_t* thresholdGT, const uint16_t* valueGT);
/* A dead zone around 0 cannot be made with this, because the elements between the thresholds are
   the ones kept. With -500, 0, 500, 0 it does the reverse: -800 and 800 become 0, and -20 and 20
   stay. */
NUQI_API NuqStatus nuqiThreshold_LTValGTVal_16s_C1R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    int16_t thresholdLT, int16_t valueLT, int16_t thresholdGT, int16_t valueGT);
NUQI_API NuqStatus nuqiThreshold_LTValGTVal_16s_C1IR(
    int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, int16_t thresholdLT, int16_t valueLT,
    int16_t thresholdGT, int16_t valueGT);
NUQI_API NuqStatus nuqiThreshold_LTValGTVal_16s_C3R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    const int16_t* thresholdLT, const int16_t* valueLT, const int16_t* thresholdGT,
    const int16_t* valueGT);
NUQI_API NuqStatus nuqiThreshold_LTValGTVal_16s_C3IR(
    int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, const int16_t* thresholdLT,
    const int16_t* valueLT, const int16_t* thresholdGT, const int16_t* valueGT);
NUQI_API NuqStatus nuqiThreshold_LTValGTVal_16s_AC4R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    const int16_t* thresholdLT, const int16_t* valueLT, const int16_t* thresholdGT,
    const int16_t* valueGT);
NUQI_API NuqStatus nuqiThreshold_LTValGTVal_16s_AC4IR(
    int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, const int16_t* thresholdLT,
    const int16_t* valueLT, const int16_t* thresholdGT, const int16_t* valueGT);
/* A NaN becomes valueLT, also in this C1 form. With 0, 0, 1, 1, elements are limited to 0 to 1 and
   NaNs become 0 in a single pass, so the result is ready for conversion to an integer type. */
NUQI_API NuqStatus nuqiThreshold_LTValGTVal_32f_C1R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize,
    float thresholdLT, float valueLT, float thresholdGT, float valueGT);
NUQI_API NuqStatus nuqiThreshold_LTValGTVal_32f_C1IR(
    float* srcDst, int32_t srcDstStep, NuqSize roiSize, float thresholdLT, float valueLT,
    float thresholdGT, float valueGT);
/* To replace only NaNs, use negative and positive infinity as the thresholds of a channel: no
   number is outside them, so numbers stay, infinities included, and NaNs become the entry of
   valueLT. */
NUQI_API NuqStatus nuqiThreshold_LTValGTVal_32f_C3R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize,
    const float* thresholdLT, const float* valueLT, const float* thresholdGT, const float* valueGT);
NUQI_API NuqStatus nuqiThreshold_LTValGTVal_32f_C3IR(
    float* srcDst, int32_t srcDstStep, NuqSize roiSize, const float* thresholdLT,
    const float* valueLT, const float* thresholdGT, const float* valueGT);
NUQI_API NuqStatus nuqiThreshold_LTValGTVal_32f_AC4R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize,
    const float* thresholdLT, const float* valueLT, const float* thresholdGT, const float* valueGT);
/* NaNs in the first three channels are replaced, but one in the fourth remains, as that channel is
   not touched. Check it separately before steps that multiply by it, since a NaN would spread to
   the other channels. */
NUQI_API NuqStatus nuqiThreshold_LTValGTVal_32f_AC4IR(
    float* srcDst, int32_t srcDstStep, NuqSize roiSize, const float* thresholdLT,
    const float* valueLT, const float* thresholdGT, const float* valueGT);

#ifdef __cplusplus
}
#endif

#endif
