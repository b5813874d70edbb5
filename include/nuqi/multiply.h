/* Multiplication of two images, and of an image by constants.
 *
 *   nuqiMul:       dst = src1 * src2                in place: srcDst = src * srcDst
 *   nuqiMulC:      dst = src * value
 *   nuqiMulC64f:   dst = src * value, with values in double precision
 *   nuqiMulScale:  dst = src1 * src2 / largest      in place: srcDst = src * srcDst / largest
 *   nuqiMulCScale: dst = src * value / largest
 *
 * largest is the largest value of the type, which thus stands for 1. C1 forms take a single value
 * (nuqiMulC64f: its address), C3 and C4 forms an array with one value per channel, and AC4 forms an
 * array of three. AC4 forms leave the fourth channel of the destination unchanged. Steps may be
 * negative, except in nuqiMulScale and nuqiMulCScale.
 *
 * Integer forms with a scaleFactor multiply the exact product by 2^-scaleFactor, round it half to
 * even and saturate it. Any scale factor is valid. nuqiMulScale and nuqiMulCScale truncate. To
 * round instead, use the AC1 form of nuqiAlphaComp with nuqAlphaIn, or nuqiAlphaPremulC for
 * constants.
 *
 * nuqiMulC64f computes in single precision, or in double precision with nuqHintAccurate. roundMode
 * applies to the factor, too: with nuqRoundZero, 100 * 0.3 becomes 29. Unknown modes leave the
 * calling thread's rounding mode in force. With nuqRoundHalfAwayFromZero, products are always
 * computed in double precision, and rounded to single precision before they are rounded to
 * integers. To truncate products of bytes as C does, use a table (<nuqi/lut_palette.h>). */
#ifndef NUQI_MULTIPLY_H
#define NUQI_MULTIPLY_H

#include <nuqi/types.h>

#ifdef __cplusplus
extern "C" {
#endif

NUQI_API NuqStatus nuqiMul_8u_C1RSfs(
    const uint8_t* src1, int32_t src1Step, const uint8_t* src2, int32_t src2Step, uint8_t* dst,
    int32_t dstStep, NuqSize roiSize, int32_t scaleFactor);
/* srcDst is both the second factor and the destination, so its old values are lost; src is only
   read. Multiplication is commutative, so the choice of the image to be overwritten doesn't affect
   the result. */
NUQI_API NuqStatus nuqiMul_8u_C1IRSfs(
    const uint8_t* src, int32_t srcStep, uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
    int32_t scaleFactor);
/* Steps are 64 bits wide here, and the size is a NuqSizeL passed by address, not a NuqSize passed
   by value. A call can't be switched between the two forms by changing the name alone. The scale
   factor stays a 32-bit integer in both. */
NUQI_API NuqStatus nuqiMul_8u_C1RSfs_L(
    const uint8_t* src1, int64_t src1Step, const uint8_t* src2, int64_t src2Step, uint8_t* dst,
    int64_t dstStep, const NuqSizeL* roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiMul_8u_C1IRSfs_L(
    const uint8_t* src, int64_t srcStep, uint8_t* srcDst, int64_t srcDstStep,
    const NuqSizeL* roiSize, int32_t scaleFactor);
/* The scale factor is applied to the exact product, before saturation. 20 * 20 = 400 saturates to
   255 with scaleFactor 0, but gives 200 with scaleFactor 1. One scale factor serves for the three
   channels. */
NUQI_API NuqStatus nuqiMul_8u_C3RSfs(
    const uint8_t* src1, int32_t src1Step, const uint8_t* src2, int32_t src2Step, uint8_t* dst,
    int32_t dstStep, NuqSize roiSize, int32_t scaleFactor);
/* Ties go to the even neighbour: 5 * 1 with scaleFactor 1 is 2.5 and becomes 2, while 7 * 1 is 3.5
   and becomes 4. Adding a half and shifting would give 3 for the first. */
NUQI_API NuqStatus nuqiMul_8u_C3IRSfs(
    const uint8_t* src, int32_t srcStep, uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus nuqiMul_8u_C3RSfs_L(
    const uint8_t* src1, int64_t src1Step, const uint8_t* src2, int64_t src2Step, uint8_t* dst,
    int64_t dstStep, const NuqSizeL* roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiMul_8u_C3IRSfs_L(
    const uint8_t* src, int64_t srcStep, uint8_t* srcDst, int64_t srcDstStep,
    const NuqSizeL* roiSize, int32_t scaleFactor);
/* The fourth channel is multiplied like the others. If it holds opacity, two opaque pixels give
   255 * 255 = 65025, which scaleFactor 8 turns into 254, not 255. To keep the largest value as 1,
   use nuqiMulScale_8u_C4R. */
NUQI_API NuqStatus nuqiMul_8u_C4RSfs(
    const uint8_t* src1, int32_t src1Step, const uint8_t* src2, int32_t src2Step, uint8_t* dst,
    int32_t dstStep, NuqSize roiSize, int32_t scaleFactor);
/* A negative scale factor enlarges the product: with -1, 10 * 3 becomes 60. From -8 down, products
   other than 0 saturate to 255, as even 1 * 256 is out of range. */
NUQI_API NuqStatus nuqiMul_8u_C4IRSfs(
    const uint8_t* src, int32_t srcStep, uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus nuqiMul_8u_C4RSfs_L(
    const uint8_t* src1, int64_t src1Step, const uint8_t* src2, int64_t src2Step, uint8_t* dst,
    int64_t dstStep, const NuqSizeL* roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiMul_8u_C4IRSfs_L(
    const uint8_t* src, int64_t srcStep, uint8_t* srcDst, int64_t srcDstStep,
    const NuqSizeL* roiSize, int32_t scaleFactor);
/* The fourth channels of both sources have no effect, and dst keeps its own. If dst is a new
   image, fill that channel separately, since this call doesn't set it. */
NUQI_API NuqStatus nuqiMul_8u_AC4RSfs(
    const uint8_t* src1, int32_t src1Step, const uint8_t* src2, int32_t src2Step, uint8_t* dst,
    int32_t dstStep, NuqSize roiSize, int32_t scaleFactor);
/* srcDst keeps its fourth channel, so an image can be multiplied repeatedly without its opacity
   changing. */
NUQI_API NuqStatus nuqiMul_8u_AC4IRSfs(
    const uint8_t* src, int32_t srcStep, uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus nuqiMul_8u_AC4RSfs_L(
    const uint8_t* src1, int64_t src1Step, const uint8_t* src2, int64_t src2Step, uint8_t* dst,
    int64_t dstStep, const NuqSizeL* roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiMul_8u_AC4IRSfs_L(
    const uint8_t* src, int64_t srcStep, uint8_t* srcDst, int64_t srcDstStep,
    const NuqSizeL* roiSize, int32_t scaleFactor);
/* The exact product needs 32 unsigned bits: 65535 * 65535 = 4294836225, which is beyond the range
   of int32_t. With scaleFactor 16 it becomes 65534, and with scaleFactor 0 it saturates to 65535. */
NUQI_API NuqStatus nuqiMul_16u_C1RSfs(
    const uint16_t* src1, int32_t src1Step, const uint16_t* src2, int32_t src2Step, uint16_t* dst,
    int32_t dstStep, NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiMul_16u_C1IRSfs(
    const uint16_t* src, int32_t srcStep, uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus nuqiMul_16u_C1RSfs_L(
    const uint16_t* src1, int64_t src1Step, const uint16_t* src2, int64_t src2Step, uint16_t* dst,
    int64_t dstStep, const NuqSizeL* roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiMul_16u_C1IRSfs_L(
    const uint16_t* src, int64_t srcStep, uint16_t* srcDst, int64_t srcDstStep,
    const NuqSizeL* roiSize, int32_t scaleFactor);
/* Large scale factors are valid but leave nothing of the image. The largest product, 65535 *
   65535, still rounds to 1 with scaleFactor 32, and to 0 with 33 or more. For bytes, the results
   are all 0 from scaleFactor 17 on. */
NUQI_API NuqStatus nuqiMul_16u_C3RSfs(
    const uint16_t* src1, int32_t src1Step, const uint16_t* src2, int32_t src2Step, uint16_t* dst,
    int32_t dstStep, NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiMul_16u_C3IRSfs(
    const uint16_t* src, int32_t srcStep, uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus nuqiMul_16u_C3RSfs_L(
    const uint16_t* src1, int64_t src1Step, const uint16_t* src2, int64_t src2Step, uint16_t* dst,
    int64_t dstStep, const NuqSizeL* roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiMul_16u_C3IRSfs_L(
    const uint16_t* src, int64_t srcStep, uint16_t* srcDst, int64_t srcDstStep,
    const NuqSizeL* roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiMul_16u_C4RSfs(
    const uint16_t* src1, int32_t src1Step, const uint16_t* src2, int32_t src2Step, uint16_t* dst,
    int32_t dstStep, NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiMul_16u_C4IRSfs(
    const uint16_t* src, int32_t srcStep, uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus nuqiMul_16u_C4RSfs_L(
    const uint16_t* src1, int64_t src1Step, const uint16_t* src2, int64_t src2Step, uint16_t* dst,
    int64_t dstStep, const NuqSizeL* roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiMul_16u_C4IRSfs_L(
    const uint16_t* src, int64_t srcStep, uint16_t* srcDst, int64_t srcDstStep,
    const NuqSizeL* roiSize, int32_t scaleFactor);
/* The scale factor applies to the three channels that are written; the fourth value of a pixel in
   dst is skipped and not scaled. */
NUQI_API NuqStatus nuqiMul_16u_AC4RSfs(
    const uint16_t* src1, int32_t src1Step, const uint16_t* src2, int32_t src2Step, uint16_t* dst,
    int32_t dstStep, NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiMul_16u_AC4IRSfs(
    const uint16_t* src, int32_t srcStep, uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus nuqiMul_16u_AC4RSfs_L(
    const uint16_t* src1, int64_t src1Step, const uint16_t* src2, int64_t src2Step, uint16_t* dst,
    int64_t dstStep, const NuqSizeL* roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiMul_16u_AC4IRSfs_L(
    const uint16_t* src, int64_t srcStep, uint16_t* srcDst, int64_t srcDstStep,
    const NuqSizeL* roiSize, int32_t scaleFactor);
/* Saturation works at both ends of the range: 200 * 200 = 40000 becomes 32767, and -200 * 200
   becomes -32768. With scaleFactor 15, which treats the pixels as fractions of 32768, -32768 *
   -32768 gives 32768 and still saturates to 32767. */
NUQI_API NuqStatus nuqiMul_16s_C1RSfs(
    const int16_t* src1, int32_t src1Step, const int16_t* src2, int32_t src2Step, int16_t* dst,
    int32_t dstStep, NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiMul_16s_C1IRSfs(
    const int16_t* src, int32_t srcStep, int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus nuqiMul_16s_C1RSfs_L(
    const int16_t* src1, int64_t src1Step, const int16_t* src2, int64_t src2Step, int16_t* dst,
    int64_t dstStep, const NuqSizeL* roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiMul_16s_C1IRSfs_L(
    const int16_t* src, int64_t srcStep, int16_t* srcDst, int64_t srcDstStep,
    const NuqSizeL* roiSize, int32_t scaleFactor);
/* Half to even also holds for negative products: -3 * 1 with scaleFactor 1 is -1.5 and becomes -2,
   while -5 * 1 is -2.5 and becomes -2 as well. An arithmetic shift to the right would give -3 for
   the second. */
NUQI_API NuqStatus nuqiMul_16s_C3RSfs(
    const int16_t* src1, int32_t src1Step, const int16_t* src2, int32_t src2Step, int16_t* dst,
    int32_t dstStep, NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiMul_16s_C3IRSfs(
    const int16_t* src, int32_t srcStep, int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus nuqiMul_16s_C3RSfs_L(
    const int16_t* src1, int64_t src1Step, const int16_t* src2, int64_t src2Step, int16_t* dst,
    int64_t dstStep, const NuqSizeL* roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiMul_16s_C3IRSfs_L(
    const int16_t* src, int64_t srcStep, int16_t* srcDst, int64_t srcDstStep,
    const NuqSizeL* roiSize, int32_t scaleFactor);
/* The largest product is -32768 * -32768 = 2^30. With scaleFactor 31 it is exactly one half and
   rounds to the even 0, so from there on the results are all 0. */
NUQI_API NuqStatus nuqiMul_16s_C4RSfs(
    const int16_t* src1, int32_t src1Step, const int16_t* src2, int32_t src2Step, int16_t* dst,
    int32_t dstStep, NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiMul_16s_C4IRSfs(
    const int16_t* src, int32_t srcStep, int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus nuqiMul_16s_C4RSfs_L(
    const int16_t* src1, int64_t src1Step, const int16_t* src2, int64_t src2Step, int16_t* dst,
    int64_t dstStep, const NuqSizeL* roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiMul_16s_C4IRSfs_L(
    const int16_t* src, int64_t srcStep, int16_t* srcDst, int64_t srcDstStep,
    const NuqSizeL* roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiMul_16s_AC4RSfs(
    const int16_t* src1, int32_t src1Step, const int16_t* src2, int32_t src2Step, int16_t* dst,
    int32_t dstStep, NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiMul_16s_AC4IRSfs(
    const int16_t* src, int32_t srcStep, int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus nuqiMul_16s_AC4RSfs_L(
    const int16_t* src1, int64_t src1Step, const int16_t* src2, int64_t src2Step, int16_t* dst,
    int64_t dstStep, const NuqSizeL* roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiMul_16s_AC4IRSfs_L(
    const int16_t* src, int64_t srcStep, int16_t* srcDst, int64_t srcDstStep,
    const NuqSizeL* roiSize, int32_t scaleFactor);
/* Floats have a range wide enough to do without a scale factor, so the product isn't scaled or
   confined to 0 to 1: 1.5 * 2 stays 3. If a later step expects values up to 1, limit them there. */
NUQI_API NuqStatus nuqiMul_32f_C1R(
    const float* src1, int32_t src1Step, const float* src2, int32_t src2Step, float* dst,
    int32_t dstStep, NuqSize roiSize);
/* src and srcDst have separate steps, so the two images may have different row padding. */
NUQI_API NuqStatus nuqiMul_32f_C1IR(
    const float* src, int32_t srcStep, float* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiMul_32f_C1R_L(
    const float* src1, int64_t src1Step, const float* src2, int64_t src2Step, float* dst,
    int64_t dstStep, const NuqSizeL* roiSize);
NUQI_API NuqStatus nuqiMul_32f_C1IR_L(
    const float* src, int64_t srcStep, float* srcDst, int64_t srcDstStep, const NuqSizeL* roiSize);
NUQI_API NuqStatus nuqiMul_32f_C3R(
    const float* src1, int32_t src1Step, const float* src2, int32_t src2Step, float* dst,
    int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiMul_32f_C3IR(
    const float* src, int32_t srcStep, float* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiMul_32f_C3R_L(
    const float* src1, int64_t src1Step, const float* src2, int64_t src2Step, float* dst,
    int64_t dstStep, const NuqSizeL* roiSize);
NUQI_API NuqStatus nuqiMul_32f_C3IR_L(
    const float* src, int64_t srcStep, float* srcDst, int64_t srcDstStep, const NuqSizeL* roiSize);
NUQI_API NuqStatus nuqiMul_32f_C4R(
    const float* src1, int32_t src1Step, const float* src2, int32_t src2Step, float* dst,
    int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiMul_32f_C4IR(
    const float* src, int32_t srcStep, float* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiMul_32f_C4R_L(
    const float* src1, int64_t src1Step, const float* src2, int64_t src2Step, float* dst,
    int64_t dstStep, const NuqSizeL* roiSize);
NUQI_API NuqStatus nuqiMul_32f_C4IR_L(
    const float* src, int64_t srcStep, float* srcDst, int64_t srcDstStep, const NuqSizeL* roiSize);
/* The fourth channel of dst isn't written, so a value there that isn't a number stays as well. */
NUQI_API NuqStatus nuqiMul_32f_AC4R(
    const float* src1, int32_t src1Step, const float* src2, int32_t src2Step, float* dst,
    int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiMul_32f_AC4IR(
    const float* src, int32_t srcStep, float* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiMul_32f_AC4R_L(
    const float* src1, int64_t src1Step, const float* src2, int64_t src2Step, float* dst,
    int64_t dstStep, const NuqSizeL* roiSize);
NUQI_API NuqStatus nuqiMul_32f_AC4IR_L(
    const float* src, int64_t srcStep, float* srcDst, int64_t srcDstStep, const NuqSizeL* roiSize);

/* The constant has the type of the pixels, so a fraction has to be expressed through the scale
   factor. To multiply by 0.75, pass value 3 and scaleFactor 2: 10 * 3 / 4 = 7.5 becomes 8, and 6 *
   3 / 4 = 4.5 becomes 4. For factors that don't fit this pattern, nuqiMulC64f takes doubles. */
NUQI_API NuqStatus nuqiMulC_8u_C1RSfs(
    const uint8_t* src, int32_t srcStep, uint8_t value, uint8_t* dst, int32_t dstStep,
    NuqSize roiSize, int32_t scaleFactor);
/* The constant comes before the image here. In the in-place forms of nuqiMulC64f, it follows
   srcDst and its step. */
NUQI_API NuqStatus nuqiMulC_8u_C1IRSfs(
    uint8_t value, uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiMulC_8u_C1RSfs_L(
    const uint8_t* src, int64_t srcStep, uint8_t value, uint8_t* dst, int64_t dstStep,
    const NuqSizeL* roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiMulC_8u_C1IRSfs_L(
    uint8_t value, uint8_t* srcDst, int64_t srcDstStep, const NuqSizeL* roiSize,
    int32_t scaleFactor);
/* value points to three constants, one per channel, but the scale factor is common to them. Choose
   it for the finest fraction needed: the factors 1, 0.5 and 0.75 become {4, 2, 3} with scaleFactor
   2. */
NUQI_API NuqStatus nuqiMulC_8u_C3RSfs(
    const uint8_t* src, int32_t srcStep, const uint8_t* value, uint8_t* dst, int32_t dstStep,
    NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiMulC_8u_C3IRSfs(
    const uint8_t* value, uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus nuqiMulC_8u_C3RSfs_L(
    const uint8_t* src, int64_t srcStep, const uint8_t* value, uint8_t* dst, int64_t dstStep,
    const NuqSizeL* roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiMulC_8u_C3IRSfs_L(
    const uint8_t* value, uint8_t* srcDst, int64_t srcDstStep, const NuqSizeL* roiSize,
    int32_t scaleFactor);
/* value must have four elements. To keep the fourth channel of the source, give it the constant
   that cancels the scale factor, such as 4 with scaleFactor 2. The AC4 form keeps that of the
   destination instead. */
NUQI_API NuqStatus nuqiMulC_8u_C4RSfs(
    const uint8_t* src, int32_t srcStep, const uint8_t* value, uint8_t* dst, int32_t dstStep,
    NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiMulC_8u_C4IRSfs(
    const uint8_t* value, uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus nuqiMulC_8u_C4RSfs_L(
    const uint8_t* src, int64_t srcStep, const uint8_t* value, uint8_t* dst, int64_t dstStep,
    const NuqSizeL* roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiMulC_8u_C4IRSfs_L(
    const uint8_t* value, uint8_t* srcDst, int64_t srcDstStep, const NuqSizeL* roiSize,
    int32_t scaleFactor);
/* An array of three constants is enough here, although a pixel has four values. The same array is
   too short for the C4 form. */
NUQI_API NuqStatus nuqiMulC_8u_AC4RSfs(
    const uint8_t* src, int32_t srcStep, const uint8_t* value, uint8_t* dst, int32_t dstStep,
    NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiMulC_8u_AC4IRSfs(
    const uint8_t* value, uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus nuqiMulC_8u_AC4RSfs_L(
    const uint8_t* src, int64_t srcStep, const uint8_t* value, uint8_t* dst, int64_t dstStep,
    const NuqSizeL* roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiMulC_8u_AC4IRSfs_L(
    const uint8_t* value, uint8_t* srcDst, int64_t srcDstStep, const NuqSizeL* roiSize,
    int32_t scaleFactor);
/* With 16 bits, the constant has room for finer fractions. 0.3 is about 19661 / 65536, so value
   19661 with scaleFactor 16 turns 1000 into 300.003, which rounds to 300. */
NUQI_API NuqStatus nuqiMulC_16u_C1RSfs(
    const uint16_t* src, int32_t srcStep, uint16_t value, uint16_t* dst, int32_t dstStep,
    NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiMulC_16u_C1IRSfs(
    uint16_t value, uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, int32_t scaleFactor);
/* The single constant is still passed by value; among the parameters, the steps and the size are
   what differ from the form without _L. */
NUQI_API NuqStatus nuqiMulC_16u_C1RSfs_L(
    const uint16_t* src, int64_t srcStep, uint16_t value, uint16_t* dst, int64_t dstStep,
    const NuqSizeL* roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiMulC_16u_C1IRSfs_L(
    uint16_t value, uint16_t* srcDst, int64_t srcDstStep, const NuqSizeL* roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus nuqiMulC_16u_C3RSfs(
    const uint16_t* src, int32_t srcStep, const uint16_t* value, uint16_t* dst, int32_t dstStep,
    NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiMulC_16u_C3IRSfs(
    const uint16_t* value, uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus nuqiMulC_16u_C3RSfs_L(
    const uint16_t* src, int64_t srcStep, const uint16_t* value, uint16_t* dst, int64_t dstStep,
    const NuqSizeL* roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiMulC_16u_C3IRSfs_L(
    const uint16_t* value, uint16_t* srcDst, int64_t srcDstStep, const NuqSizeL* roiSize,
    int32_t scaleFactor);
/* The channels saturate independently, so a constant above 1 can change the hue: (50000, 20000,
   10000, 0) times 2 in each channel gives (65535, 40000, 20000, 0). */
NUQI_API NuqStatus nuqiMulC_16u_C4RSfs(
    const uint16_t* src, int32_t srcStep, const uint16_t* value, uint16_t* dst, int32_t dstStep,
    NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiMulC_16u_C4IRSfs(
    const uint16_t* value, uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus nuqiMulC_16u_C4RSfs_L(
    const uint16_t* src, int64_t srcStep, const uint16_t* value, uint16_t* dst, int64_t dstStep,
    const NuqSizeL* roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiMulC_16u_C4IRSfs_L(
    const uint16_t* value, uint16_t* srcDst, int64_t srcDstStep, const NuqSizeL* roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus nuqiMulC_16u_AC4RSfs(
    const uint16_t* src, int32_t srcStep, const uint16_t* value, uint16_t* dst, int32_t dstStep,
    NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiMulC_16u_AC4IRSfs(
    const uint16_t* value, uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus nuqiMulC_16u_AC4RSfs_L(
    const uint16_t* src, int64_t srcStep, const uint16_t* value, uint16_t* dst, int64_t dstStep,
    const NuqSizeL* roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiMulC_16u_AC4IRSfs_L(
    const uint16_t* value, uint16_t* srcDst, int64_t srcDstStep, const NuqSizeL* roiSize,
    int32_t scaleFactor);
/* A constant of -1 negates the image, with one exception: -32768 * -1 = 32768 isn't representable
   and saturates to 32767. */
NUQI_API NuqStatus nuqiMulC_16s_C1RSfs(
    const int16_t* src, int32_t srcStep, int16_t value, int16_t* dst, int32_t dstStep,
    NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiMulC_16s_C1IRSfs(
    int16_t value, int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiMulC_16s_C1RSfs_L(
    const int16_t* src, int64_t srcStep, int16_t value, int16_t* dst, int64_t dstStep,
    const NuqSizeL* roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiMulC_16s_C1IRSfs_L(
    int16_t value, int16_t* srcDst, int64_t srcDstStep, const NuqSizeL* roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus nuqiMulC_16s_C3RSfs(
    const int16_t* src, int32_t srcStep, const int16_t* value, int16_t* dst, int32_t dstStep,
    NuqSize roiSize, int32_t scaleFactor);
/* The constants may differ in sign from channel to channel, for instance {1, -1, 1} to negate the
   middle one while the others stay as they are with scaleFactor 0. */
NUQI_API NuqStatus nuqiMulC_16s_C3IRSfs(
    const int16_t* value, int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus nuqiMulC_16s_C3RSfs_L(
    const int16_t* src, int64_t srcStep, const int16_t* value, int16_t* dst, int64_t dstStep,
    const NuqSizeL* roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiMulC_16s_C3IRSfs_L(
    const int16_t* value, int16_t* srcDst, int64_t srcDstStep, const NuqSizeL* roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus nuqiMulC_16s_C4RSfs(
    const int16_t* src, int32_t srcStep, const int16_t* value, int16_t* dst, int32_t dstStep,
    NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiMulC_16s_C4IRSfs(
    const int16_t* value, int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus nuqiMulC_16s_C4RSfs_L(
    const int16_t* src, int64_t srcStep, const int16_t* value, int16_t* dst, int64_t dstStep,
    const NuqSizeL* roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiMulC_16s_C4IRSfs_L(
    const int16_t* value, int16_t* srcDst, int64_t srcDstStep, const NuqSizeL* roiSize,
    int32_t scaleFactor);
/* The fourth channel needs no constant, so nothing has to be chosen for it to cancel the scale
   factor. */
NUQI_API NuqStatus nuqiMulC_16s_AC4RSfs(
    const int16_t* src, int32_t srcStep, const int16_t* value, int16_t* dst, int32_t dstStep,
    NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiMulC_16s_AC4IRSfs(
    const int16_t* value, int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus nuqiMulC_16s_AC4RSfs_L(
    const int16_t* src, int64_t srcStep, const int16_t* value, int16_t* dst, int64_t dstStep,
    const NuqSizeL* roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiMulC_16s_AC4IRSfs_L(
    const int16_t* value, int16_t* srcDst, int64_t srcDstStep, const NuqSizeL* roiSize,
    int32_t scaleFactor);
/* The constant is a float and can be a fraction itself, so there is no scale factor to pass. */
NUQI_API NuqStatus nuqiMulC_32f_C1R(
    const float* src, int32_t srcStep, float value, float* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus
nuqiMulC_32f_C1IR(float value, float* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiMulC_32f_C1R_L(
    const float* src, int64_t srcStep, float value, float* dst, int64_t dstStep,
    const NuqSizeL* roiSize);
NUQI_API NuqStatus
nuqiMulC_32f_C1IR_L(float value, float* srcDst, int64_t srcDstStep, const NuqSizeL* roiSize);
/* The float constants are read through a pointer, one per channel; {1, 1, 0} keeps two channels
   and clears the third if its values are finite, since infinity * 0 is a NaN. */
NUQI_API NuqStatus nuqiMulC_32f_C3R(
    const float* src, int32_t srcStep, const float* value, float* dst, int32_t dstStep,
    NuqSize roiSize);
NUQI_API NuqStatus
nuqiMulC_32f_C3IR(const float* value, float* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiMulC_32f_C3R_L(
    const float* src, int64_t srcStep, const float* value, float* dst, int64_t dstStep,
    const NuqSizeL* roiSize);
NUQI_API NuqStatus
nuqiMulC_32f_C3IR_L(const float* value, float* srcDst, int64_t srcDstStep, const NuqSizeL* roiSize);
NUQI_API NuqStatus nuqiMulC_32f_C4R(
    const float* src, int32_t srcStep, const float* value, float* dst, int32_t dstStep,
    NuqSize roiSize);
NUQI_API NuqStatus
nuqiMulC_32f_C4IR(const float* value, float* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiMulC_32f_C4R_L(
    const float* src, int64_t srcStep, const float* value, float* dst, int64_t dstStep,
    const NuqSizeL* roiSize);
NUQI_API NuqStatus
nuqiMulC_32f_C4IR_L(const float* value, float* srcDst, int64_t srcDstStep, const NuqSizeL* roiSize);
NUQI_API NuqStatus nuqiMulC_32f_AC4R(
    const float* src, int32_t srcStep, const float* value, float* dst, int32_t dstStep,
    NuqSize roiSize);
/* value comes first, as in the other in-place forms of nuqiMulC, and has three elements. */
NUQI_API NuqStatus
nuqiMulC_32f_AC4IR(const float* value, float* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiMulC_32f_AC4R_L(
    const float* src, int64_t srcStep, const float* value, float* dst, int64_t dstStep,
    const NuqSizeL* roiSize);
NUQI_API NuqStatus nuqiMulC_32f_AC4IR_L(
    const float* value, float* srcDst, int64_t srcDstStep, const NuqSizeL* roiSize);

/* Even the single constant is passed by address. The factor 0.3 has no exact single precision
   value; nuqRoundZero picks the one just below it, about 0.29999998. The product with 100 is then
   just under 30, and truncation gives 29. */
NUQI_API NuqStatus nuqiMulC64f_8u_C1R(
    const uint8_t* src, int32_t srcStep, const double* value, uint8_t* dst, int32_t dstStep,
    NuqSize roiSize, NuqHint hint, NuqRoundMode roundMode);
/* The image comes first here and the constant after its step, which is the reverse of nuqiMulC.
   hint and roundMode come last, and there is no scale factor because value can hold the whole
   factor. */
NUQI_API NuqStatus nuqiMulC64f_8u_C1IR(
    uint8_t* srcDst, int32_t srcDstStep, const double* value, NuqSize roiSize, NuqHint hint,
    NuqRoundMode roundMode);
/* The hint and the rounding mode apply to the whole call, while the factors may differ by channel. */
NUQI_API NuqStatus nuqiMulC64f_8u_C3R(
    const uint8_t* src, int32_t srcStep, const double* value, uint8_t* dst, int32_t dstStep,
    NuqSize roiSize, NuqHint hint, NuqRoundMode roundMode);
NUQI_API NuqStatus nuqiMulC64f_8u_C3IR(
    uint8_t* srcDst, int32_t srcDstStep, const double* value, NuqSize roiSize, NuqHint hint,
    NuqRoundMode roundMode);
/* This family has no AC4 forms. A fourth factor of 1.0 carries the fourth channel of the source
   over to dst unchanged, since 1.0 is exact in both precisions and the product is then an integer
   already. */
NUQI_API NuqStatus nuqiMulC64f_8u_C4R(
    const uint8_t* src, int32_t srcStep, const double* value, uint8_t* dst, int32_t dstStep,
    NuqSize roiSize, NuqHint hint, NuqRoundMode roundMode);
/* In place, a fourth factor of 1.0 has the effect of an AC4 form: the fourth channel keeps its
   value. */
NUQI_API NuqStatus nuqiMulC64f_8u_C4IR(
    uint8_t* srcDst, int32_t srcDstStep, const double* value, NuqSize roiSize, NuqHint hint,
    NuqRoundMode roundMode);
/* A 16-bit pixel is exact in single precision, which has 24 significant bits, but its product with
   a factor may need more. The rounding of that product can tip a result close to a boundary
   between integers; nuqHintAccurate forms it in double precision. */
NUQI_API NuqStatus nuqiMulC64f_16u_C1R(
    const uint16_t* src, int32_t srcStep, const double* value, uint16_t* dst, int32_t dstStep,
    NuqSize roiSize, NuqHint hint, NuqRoundMode roundMode);
NUQI_API NuqStatus nuqiMulC64f_16u_C1IR(
    uint16_t* srcDst, int32_t srcDstStep, const double* value, NuqSize roiSize, NuqHint hint,
    NuqRoundMode roundMode);
NUQI_API NuqStatus nuqiMulC64f_16u_C3R(
    const uint16_t* src, int32_t srcStep, const double* value, uint16_t* dst, int32_t dstStep,
    NuqSize roiSize, NuqHint hint, NuqRoundMode roundMode);
NUQI_API NuqStatus nuqiMulC64f_16u_C3IR(
    uint16_t* srcDst, int32_t srcDstStep, const double* value, NuqSize roiSize, NuqHint hint,
    NuqRoundMode roundMode);
NUQI_API NuqStatus nuqiMulC64f_16u_C4R(
    const uint16_t* src, int32_t srcStep, const double* value, uint16_t* dst, int32_t dstStep,
    NuqSize roiSize, NuqHint hint, NuqRoundMode roundMode);
NUQI_API NuqStatus nuqiMulC64f_16u_C4IR(
    uint16_t* srcDst, int32_t srcDstStep, const double* value, NuqSize roiSize, NuqHint hint,
    NuqRoundMode roundMode);
/* The modes differ visibly on negative halves: -5 * 0.5 = -2.5 becomes -3 with
   nuqRoundHalfAwayFromZero, but -2 with nuqRoundZero. */
NUQI_API NuqStatus nuqiMulC64f_16s_C1R(
    const int16_t* src, int32_t srcStep, const double* value, int16_t* dst, int32_t dstStep,
    NuqSize roiSize, NuqHint hint, NuqRoundMode roundMode);
/* Two roundings in a row can add up. With nuqRoundHalfAwayFromZero, 1 * 2.49999999 is first
   rounded to single precision, where the nearest value is 2.5, and then becomes 3. */
NUQI_API NuqStatus nuqiMulC64f_16s_C1IR(
    int16_t* srcDst, int32_t srcDstStep, const double* value, NuqSize roiSize, NuqHint hint,
    NuqRoundMode roundMode);
NUQI_API NuqStatus nuqiMulC64f_16s_C3R(
    const int16_t* src, int32_t srcStep, const double* value, int16_t* dst, int32_t dstStep,
    NuqSize roiSize, NuqHint hint, NuqRoundMode roundMode);
NUQI_API NuqStatus nuqiMulC64f_16s_C3IR(
    int16_t* srcDst, int32_t srcDstStep, const double* value, NuqSize roiSize, NuqHint hint,
    NuqRoundMode roundMode);
NUQI_API NuqStatus nuqiMulC64f_16s_C4R(
    const int16_t* src, int32_t srcStep, const double* value, int16_t* dst, int32_t dstStep,
    NuqSize roiSize, NuqHint hint, NuqRoundMode roundMode);
NUQI_API NuqStatus nuqiMulC64f_16s_C4IR(
    int16_t* srcDst, int32_t srcDstStep, const double* value, NuqSize roiSize, NuqHint hint,
    NuqRoundMode roundMode);
/* The destination holds fractions, so no step to integers follows: 0.5 * 0.5 stays 0.25. With
   nuqHintAccurate, the product is formed in double precision and must still be narrowed to the
   float that dst stores. */
NUQI_API NuqStatus nuqiMulC64f_32f_C1R(
    const float* src, int32_t srcStep, const double* value, float* dst, int32_t dstStep,
    NuqSize roiSize, NuqHint hint, NuqRoundMode roundMode);
NUQI_API NuqStatus nuqiMulC64f_32f_C1IR(
    float* srcDst, int32_t srcDstStep, const double* value, NuqSize roiSize, NuqHint hint,
    NuqRoundMode roundMode);
NUQI_API NuqStatus nuqiMulC64f_32f_C3R(
    const float* src, int32_t srcStep, const double* value, float* dst, int32_t dstStep,
    NuqSize roiSize, NuqHint hint, NuqRoundMode roundMode);
NUQI_API NuqStatus nuqiMulC64f_32f_C3IR(
    float* srcDst, int32_t srcDstStep, const double* value, NuqSize roiSize, NuqHint hint,
    NuqRoundMode roundMode);
NUQI_API NuqStatus nuqiMulC64f_32f_C4R(
    const float* src, int32_t srcStep, const double* value, float* dst, int32_t dstStep,
    NuqSize roiSize, NuqHint hint, NuqRoundMode roundMode);
NUQI_API NuqStatus nuqiMulC64f_32f_C4IR(
    float* srcDst, int32_t srcDstStep, const double* value, NuqSize roiSize, NuqHint hint,
    NuqRoundMode roundMode);

/* Dividing by 255 makes 255 the neutral factor: 200 * 255 / 255 = 200. The quotient can't exceed
   the largest value, so there is nothing to saturate. Fractions are dropped: 200 * 100 / 255 =
   78.4 becomes 78, and 254 * 1 / 255 becomes 0. */
NUQI_API NuqStatus nuqiMulScale_8u_C1R(
    const uint8_t* src1, int32_t src1Step, const uint8_t* src2, int32_t src2Step, uint8_t* dst,
    int32_t dstStep, NuqSize roiSize);
/* Because of the truncation, repeated calls on the same srcDst darken the image a little more than
   the factors imply: 254 * 254 / 255 = 253.004 becomes 253, and one more factor of 254 gives 252. */
NUQI_API NuqStatus nuqiMulScale_8u_C1IR(
    const uint8_t* src, int32_t srcStep, uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiMulScale_8u_C3R(
    const uint8_t* src1, int32_t src1Step, const uint8_t* src2, int32_t src2Step, uint8_t* dst,
    int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiMulScale_8u_C3IR(
    const uint8_t* src, int32_t srcStep, uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
/* The fourth channel is scaled as well, which suits opacity: two opaque pixels give 255, and one
   opaque pixel leaves the opacity of the other unchanged. */
NUQI_API NuqStatus nuqiMulScale_8u_C4R(
    const uint8_t* src1, int32_t src1Step, const uint8_t* src2, int32_t src2Step, uint8_t* dst,
    int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiMulScale_8u_C4IR(
    const uint8_t* src, int32_t srcStep, uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
/* The fourth channels of the sources aren't used as weights for the colours; this is a product of
   colours by colours. */
NUQI_API NuqStatus nuqiMulScale_8u_AC4R(
    const uint8_t* src1, int32_t src1Step, const uint8_t* src2, int32_t src2Step, uint8_t* dst,
    int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiMulScale_8u_AC4IR(
    const uint8_t* src, int32_t srcStep, uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
/* The divisor is 65535, not 65536, so 65535 stands for 1 without loss: 65535 * 65535 / 65535 =
   65535. A shift by 16 bits would give 65534. In general the fraction is dropped: 40000 * 30000 /
   65535 = 18310.8 becomes 18310. */
NUQI_API NuqStatus nuqiMulScale_16u_C1R(
    const uint16_t* src1, int32_t src1Step, const uint16_t* src2, int32_t src2Step, uint16_t* dst,
    int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiMulScale_16u_C1IR(
    const uint16_t* src, int32_t srcStep, uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiMulScale_16u_C3R(
    const uint16_t* src1, int32_t src1Step, const uint16_t* src2, int32_t src2Step, uint16_t* dst,
    int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiMulScale_16u_C3IR(
    const uint16_t* src, int32_t srcStep, uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiMulScale_16u_C4R(
    const uint16_t* src1, int32_t src1Step, const uint16_t* src2, int32_t src2Step, uint16_t* dst,
    int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiMulScale_16u_C4IR(
    const uint16_t* src, int32_t srcStep, uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiMulScale_16u_AC4R(
    const uint16_t* src1, int32_t src1Step, const uint16_t* src2, int32_t src2Step, uint16_t* dst,
    int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiMulScale_16u_AC4IR(
    const uint16_t* src, int32_t srcStep, uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize);

/* value is a fraction of 255: 255 leaves the image as it is, 0 clears it, and 128 turns 200 into
   200 * 128 / 255 = 100.4, which becomes 100. The result can't be brighter than the source; use
   nuqiMulC or nuqiMulC64f for factors above 1. */
NUQI_API NuqStatus nuqiMulCScale_8u_C1R(
    const uint8_t* src, int32_t srcStep, uint8_t value, uint8_t* dst, int32_t dstStep,
    NuqSize roiSize);
NUQI_API NuqStatus
nuqiMulCScale_8u_C1IR(uint8_t value, uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
/* With one constant per channel this tints an image: {255, 128, 0} turns (200, 200, 200) into
   (200, 100, 0). */
NUQI_API NuqStatus nuqiMulCScale_8u_C3R(
    const uint8_t* src, int32_t srcStep, const uint8_t* value, uint8_t* dst, int32_t dstStep,
    NuqSize roiSize);
NUQI_API NuqStatus
nuqiMulCScale_8u_C3IR(const uint8_t* value, uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
/* A fourth constant of 255 copies the fourth channel of the source, while 128 roughly halves it. */
NUQI_API NuqStatus nuqiMulCScale_8u_C4R(
    const uint8_t* src, int32_t srcStep, const uint8_t* value, uint8_t* dst, int32_t dstStep,
    NuqSize roiSize);
NUQI_API NuqStatus
nuqiMulCScale_8u_C4IR(const uint8_t* value, uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
/* The fourth channel of dst stays as it was, so value needs three elements and the fourth channel
   of src isn't carried over. */
NUQI_API NuqStatus nuqiMulCScale_8u_AC4R(
    const uint8_t* src, int32_t srcStep, const uint8_t* value, uint8_t* dst, int32_t dstStep,
    NuqSize roiSize);
NUQI_API NuqStatus
nuqiMulCScale_8u_AC4IR(const uint8_t* value, uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
/* The constant must be given on the 16-bit scale: one half is about 32768, and 1000 * 32768 /
   65535 = 500.008 becomes 500. A constant of 255, which means 1 for bytes, is below 0.4 percent
   here. */
NUQI_API NuqStatus nuqiMulCScale_16u_C1R(
    const uint16_t* src, int32_t srcStep, uint16_t value, uint16_t* dst, int32_t dstStep,
    NuqSize roiSize);
NUQI_API NuqStatus
nuqiMulCScale_16u_C1IR(uint16_t value, uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiMulCScale_16u_C3R(
    const uint16_t* src, int32_t srcStep, const uint16_t* value, uint16_t* dst, int32_t dstStep,
    NuqSize roiSize);
NUQI_API NuqStatus nuqiMulCScale_16u_C3IR(
    const uint16_t* value, uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiMulCScale_16u_C4R(
    const uint16_t* src, int32_t srcStep, const uint16_t* value, uint16_t* dst, int32_t dstStep,
    NuqSize roiSize);
NUQI_API NuqStatus nuqiMulCScale_16u_C4IR(
    const uint16_t* value, uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiMulCScale_16u_AC4R(
    const uint16_t* src, int32_t srcStep, const uint16_t* value, uint16_t* dst, int32_t dstStep,
    NuqSize roiSize);
/* 65535 in an element of value leaves that channel unchanged, so single colour channels can be
   dimmed in place; the fourth needs no such entry. */
NUQI_API NuqStatus nuqiMulCScale_16u_AC4IR(
    const uint16_t* value, uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize);

#ifdef __cplusplus
}
#endif

#endif
