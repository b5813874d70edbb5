/* Division of images, and of an image by constants.
 *
 *   nuqiDiv, nuqiDiv_Round: dst = src2 / src1     in place: srcDst = srcDst / src
 *   nuqiDivC:               dst = src / value
 *
 * C1 forms of nuqiDivC take a single value, C3 and C4 forms an array with one value per channel,
 * and AC4 forms an array of three. AC4 forms leave the fourth channel of the destination unchanged.
 *
 * Integer forms multiply the quotient by 2^-scaleFactor, round it half to even (nuqiDiv_Round: as
 * roundMode says) and saturate it. Any scale factor is valid. nuqiDivC with 16 bits and
 * nuqiDiv_16u_AC4 can round values at or very close to a half either way. nuqiDivC multiplies
 * floats by 1 / value, which can change the last bit. An infinite value gives 0, in C4 forms a NaN.
 *
 * In nuqiDivC, a value of 0 is an error. In the other functions, a divisor of 0 makes the result
 * the end of the type's range on the dividend's side, or an infinity for 32f; 0 / 0 gives 0, or a
 * NaN for 32f. The rest of the region is still computed, and the call returns nuqWarnDivideByZero.
 * As an exception, nuqiDiv_16u_AC4 with a scale factor of 17 or more writes only zeros, without a
 * warning. */
#ifndef NUQI_DIVIDE_H
#define NUQI_DIVIDE_H

#include <nuqi/types.h>

#ifdef __cplusplus
extern "C" {
#endif

/* The operands are in reverse of reading order: src1 holds the divisors and src2 the dividends.
   With src1 = 4, src2 = 10 and scaleFactor 0 the quotient 2.5 is a tie and goes to the even 2,
   while 14 / 4 = 3.5 goes to 4. A scaleFactor of -1 doubles the quotient before rounding, so 10 /
   4 gives 5. Swapping the two sources turns the first case into 4 / 10, which rounds to 0. */
NUQI_API NuqStatus nuqiDiv_8u_C1RSfs(
    const uint8_t* src1, int32_t src1Step, const uint8_t* src2, int32_t src2Step, uint8_t* dst,
    int32_t dstStep, NuqSize roiSize, int32_t scaleFactor);
/* The _L forms take the same operands in the same order and differ in how the geometry is passed:
   steps are 64 bits wide and the region is a NuqSizeL given by pointer instead of a NuqSize given
   by value. The pointer must therefore refer to a live object for the length of the call. */
NUQI_API NuqStatus nuqiDiv_8u_C1RSfs_L(
    const uint8_t* src1, int64_t src1Step, const uint8_t* src2, int64_t src2Step, uint8_t* dst,
    int64_t dstStep, const NuqSizeL* roiSize, int32_t scaleFactor);
/* The in-place form keeps the roles of nuqiDiv_8u_C1RSfs under other names: src is the divisor,
   like src1, and srcDst is the dividend, like src2. The dividend is overwritten, so a repeated
   call divides again: 200 with a divisor of 10 becomes 20 after the first call and 2 after the
   second. */
NUQI_API NuqStatus nuqiDiv_8u_C1IRSfs(
    const uint8_t* src, int32_t srcStep, uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus nuqiDiv_8u_C1IRSfs_L(
    const uint8_t* src, int64_t srcStep, uint8_t* srcDst, int64_t srcDstStep,
    const NuqSizeL* roiSize, int32_t scaleFactor);
/* Channels are independent, so a zero in one channel of a divisor pixel does not spoil the others.
   The dividend (10, 20, 30) over (3, 0, 4) with scaleFactor 0 gives (3, 255, 8): 3.33 rounds down,
   20 / 0 saturates, and 7.5 is a tie that goes to the even 8. That single zero is enough for the
   call to return nuqWarnDivideByZero, although the whole region has been written. */
NUQI_API NuqStatus nuqiDiv_8u_C3RSfs(
    const uint8_t* src1, int32_t src1Step, const uint8_t* src2, int32_t src2Step, uint8_t* dst,
    int32_t dstStep, NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDiv_8u_C3RSfs_L(
    const uint8_t* src1, int64_t src1Step, const uint8_t* src2, int64_t src2Step, uint8_t* dst,
    int64_t dstStep, const NuqSizeL* roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDiv_8u_C3IRSfs(
    const uint8_t* src, int32_t srcStep, uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus nuqiDiv_8u_C3IRSfs_L(
    const uint8_t* src, int64_t srcStep, uint8_t* srcDst, int64_t srcDstStep,
    const NuqSizeL* roiSize, int32_t scaleFactor);
/* All four channels are divided, the fourth included. For pixels whose fourth channel is alpha
   this scales alpha like a colour, and an alpha of 0 in src1 counts as a zero divisor; the AC4
   forms are the ones that keep the destination's fourth channel. */
NUQI_API NuqStatus nuqiDiv_8u_C4RSfs(
    const uint8_t* src1, int32_t src1Step, const uint8_t* src2, int32_t src2Step, uint8_t* dst,
    int32_t dstStep, NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDiv_8u_C4RSfs_L(
    const uint8_t* src1, int64_t src1Step, const uint8_t* src2, int64_t src2Step, uint8_t* dst,
    int64_t dstStep, const NuqSizeL* roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDiv_8u_C4IRSfs(
    const uint8_t* src, int32_t srcStep, uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus nuqiDiv_8u_C4IRSfs_L(
    const uint8_t* src, int64_t srcStep, uint8_t* srcDst, int64_t srcDstStep,
    const NuqSizeL* roiSize, int32_t scaleFactor);
/* Since the fourth channel is not written, it holds whatever dst held before the call and is not
   copied from either source. A freshly allocated dst needs that channel filled separately before
   the whole pixel is read. */
NUQI_API NuqStatus nuqiDiv_8u_AC4RSfs(
    const uint8_t* src1, int32_t src1Step, const uint8_t* src2, int32_t src2Step, uint8_t* dst,
    int32_t dstStep, NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDiv_8u_AC4RSfs_L(
    const uint8_t* src1, int64_t src1Step, const uint8_t* src2, int64_t src2Step, uint8_t* dst,
    int64_t dstStep, const NuqSizeL* roiSize, int32_t scaleFactor);
/* Here the destination is also the dividend, so the fourth channel of srcDst simply keeps its own
   value while the first three are replaced by their quotients. The fourth channel of src has no
   influence on the pixels. */
NUQI_API NuqStatus nuqiDiv_8u_AC4IRSfs(
    const uint8_t* src, int32_t srcStep, uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus nuqiDiv_8u_AC4IRSfs_L(
    const uint8_t* src, int64_t srcStep, uint8_t* srcDst, int64_t srcDstStep,
    const NuqSizeL* roiSize, int32_t scaleFactor);

/* A negative scaleFactor keeps fractional bits that integer division would lose: 1 / 3 with
   scaleFactor -8 is 0.333 * 256 = 85.33, stored as 85. It also reaches saturation sooner, as 60000
   / 1 with scaleFactor -1 is 120000 and is stored as 65535. A stored 65535 can thus come from a
   large quotient or from a zero divisor, and the return status tells whether zero divisors
   occurred. */
NUQI_API NuqStatus nuqiDiv_16u_C1RSfs(
    const uint16_t* src1, int32_t src1Step, const uint16_t* src2, int32_t src2Step, uint16_t* dst,
    int32_t dstStep, NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDiv_16u_C1RSfs_L(
    const uint16_t* src1, int64_t src1Step, const uint16_t* src2, int64_t src2Step, uint16_t* dst,
    int64_t dstStep, const NuqSizeL* roiSize, int32_t scaleFactor);
/* The divisor image comes first and the image being changed second. Because the result is rounded
   and saturated in place, the original dividend cannot be recovered by multiplying back: 7 / 2 is
   stored as 4, and 4 * 2 is 8. */
NUQI_API NuqStatus nuqiDiv_16u_C1IRSfs(
    const uint16_t* src, int32_t srcStep, uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus nuqiDiv_16u_C1IRSfs_L(
    const uint16_t* src, int64_t srcStep, uint16_t* srcDst, int64_t srcDstStep,
    const NuqSizeL* roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDiv_16u_C3RSfs(
    const uint16_t* src1, int32_t src1Step, const uint16_t* src2, int32_t src2Step, uint16_t* dst,
    int32_t dstStep, NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDiv_16u_C3RSfs_L(
    const uint16_t* src1, int64_t src1Step, const uint16_t* src2, int64_t src2Step, uint16_t* dst,
    int64_t dstStep, const NuqSizeL* roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDiv_16u_C3IRSfs(
    const uint16_t* src, int32_t srcStep, uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus nuqiDiv_16u_C3IRSfs_L(
    const uint16_t* src, int64_t srcStep, uint16_t* srcDst, int64_t srcDstStep,
    const NuqSizeL* roiSize, int32_t scaleFactor);
/* The fourth channel follows the same rounding, saturation and zero rules as the other three. The
   exception for scale factors of 17 or more belongs to the AC4 forms, so here a nonzero dividend
   over 0 still gives 65535 and the warning at such a factor. */
NUQI_API NuqStatus nuqiDiv_16u_C4RSfs(
    const uint16_t* src1, int32_t src1Step, const uint16_t* src2, int32_t src2Step, uint16_t* dst,
    int32_t dstStep, NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDiv_16u_C4RSfs_L(
    const uint16_t* src1, int64_t src1Step, const uint16_t* src2, int64_t src2Step, uint16_t* dst,
    int64_t dstStep, const NuqSizeL* roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDiv_16u_C4IRSfs(
    const uint16_t* src, int32_t srcStep, uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus nuqiDiv_16u_C4IRSfs_L(
    const uint16_t* src, int64_t srcStep, uint16_t* srcDst, int64_t srcDstStep,
    const NuqSizeL* roiSize, int32_t scaleFactor);
/* For nonzero divisors, the zeros written from scaleFactor 17 upward are what rounding gives
   anyway: the largest quotient is 65535, and 65535 / 131072 is just under 0.5. At 16 it is 65535 /
   65536, which rounds to 1. The exception therefore shows only at zero divisors, where a nonzero
   dividend yields 0 instead of 65535 and the status does not report it. A caller that relies on
   the warning has to look for zeros in src1 itself at these factors. */
NUQI_API NuqStatus nuqiDiv_16u_AC4RSfs(
    const uint16_t* src1, int32_t src1Step, const uint16_t* src2, int32_t src2Step, uint16_t* dst,
    int32_t dstStep, NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDiv_16u_AC4RSfs_L(
    const uint16_t* src1, int64_t src1Step, const uint16_t* src2, int64_t src2Step, uint16_t* dst,
    int64_t dstStep, const NuqSizeL* roiSize, int32_t scaleFactor);
/* The scale factor exception matters more in place, because from 17 upward the first three
   channels of srcDst are replaced by zeros and the dividend is gone. Ties may go either way here
   as well: 5 / 2 can be stored as 2 or 3, so exact comparisons with the C4 form can fail by one. */
NUQI_API NuqStatus nuqiDiv_16u_AC4IRSfs(
    const uint16_t* src, int32_t srcStep, uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus nuqiDiv_16u_AC4IRSfs_L(
    const uint16_t* src, int64_t srcStep, uint16_t* srcDst, int64_t srcDstStep,
    const NuqSizeL* roiSize, int32_t scaleFactor);

/* Half to even is symmetric around zero: -5 / 2 = -2.5 gives -2 and -7 / 2 = -3.5 gives -4. With a
   divisor of 0 the sign of the dividend picks the end of the range, so -3 / 0 gives -32768 and 3 /
   0 gives 32767. The quotient -32768 / -1 = 32768 does not fit the type and saturates to 32767
   without any zero divisor being involved. */
NUQI_API NuqStatus nuqiDiv_16s_C1RSfs(
    const int16_t* src1, int32_t src1Step, const int16_t* src2, int32_t src2Step, int16_t* dst,
    int32_t dstStep, NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDiv_16s_C1RSfs_L(
    const int16_t* src1, int64_t src1Step, const int16_t* src2, int64_t src2Step, int16_t* dst,
    int64_t dstStep, const NuqSizeL* roiSize, int32_t scaleFactor);
/* As in the other in-place forms, srcDst is divided by src and not the reverse. The sign of the
   result comes from both images, so a negative divisor flips the pixel: 100 over -3 with
   scaleFactor -3 is -266.67 and is stored as -267. */
NUQI_API NuqStatus nuqiDiv_16s_C1IRSfs(
    const int16_t* src, int32_t srcStep, int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus nuqiDiv_16s_C1IRSfs_L(
    const int16_t* src, int64_t srcStep, int16_t* srcDst, int64_t srcDstStep,
    const NuqSizeL* roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDiv_16s_C3RSfs(
    const int16_t* src1, int32_t src1Step, const int16_t* src2, int32_t src2Step, int16_t* dst,
    int32_t dstStep, NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDiv_16s_C3RSfs_L(
    const int16_t* src1, int64_t src1Step, const int16_t* src2, int64_t src2Step, int16_t* dst,
    int64_t dstStep, const NuqSizeL* roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDiv_16s_C3IRSfs(
    const int16_t* src, int32_t srcStep, int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus nuqiDiv_16s_C3IRSfs_L(
    const int16_t* src, int64_t srcStep, int16_t* srcDst, int64_t srcDstStep,
    const NuqSizeL* roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDiv_16s_C4RSfs(
    const int16_t* src1, int32_t src1Step, const int16_t* src2, int32_t src2Step, int16_t* dst,
    int32_t dstStep, NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDiv_16s_C4RSfs_L(
    const int16_t* src1, int64_t src1Step, const int16_t* src2, int64_t src2Step, int16_t* dst,
    int64_t dstStep, const NuqSizeL* roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDiv_16s_C4IRSfs(
    const int16_t* src, int32_t srcStep, int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus nuqiDiv_16s_C4IRSfs_L(
    const int16_t* src, int64_t srcStep, int16_t* srcDst, int64_t srcDstStep,
    const NuqSizeL* roiSize, int32_t scaleFactor);
/* The large-factor exception of nuqiDiv_16u_AC4 does not apply to signed pixels. From scaleFactor
   16 upward each nonzero divisor gives 0, since the largest magnitude is 32768 / 65536 = 0.5 and
   that tie goes to the even 0. Zero divisors still give -32768 or 32767 for nonzero dividends, and
   the call still returns the warning. */
NUQI_API NuqStatus nuqiDiv_16s_AC4RSfs(
    const int16_t* src1, int32_t src1Step, const int16_t* src2, int32_t src2Step, int16_t* dst,
    int32_t dstStep, NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDiv_16s_AC4RSfs_L(
    const int16_t* src1, int64_t src1Step, const int16_t* src2, int64_t src2Step, int16_t* dst,
    int64_t dstStep, const NuqSizeL* roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDiv_16s_AC4IRSfs(
    const int16_t* src, int32_t srcStep, int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus nuqiDiv_16s_AC4IRSfs_L(
    const int16_t* src, int64_t srcStep, int16_t* srcDst, int64_t srcDstStep,
    const NuqSizeL* roiSize, int32_t scaleFactor);

/* Float forms have no scaleFactor because the quotient is stored without rounding to an integer or
   saturating: 7 / 2 stays 3.5. A zero divisor leaves an infinity or a NaN in dst while the
   remaining pixels are valid, so a caller that treats every status other than success as a failure
   would throw away a usable image. */
NUQI_API NuqStatus nuqiDiv_32f_C1R(
    const float* src1, int32_t src1Step, const float* src2, int32_t src2Step, float* dst,
    int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiDiv_32f_C1R_L(
    const float* src1, int64_t src1Step, const float* src2, int64_t src2Step, float* dst,
    int64_t dstStep, const NuqSizeL* roiSize);
/* An infinity or NaN left in srcDst by a zero divisor carries over into later calls on the same
   image: a NaN stays a NaN whatever it is divided by, and an infinity stays infinite over any
   finite divisor. The warning reports just the zeros met in its own call, so the status of each
   call in a chain has to be kept. */
NUQI_API NuqStatus nuqiDiv_32f_C1IR(
    const float* src, int32_t srcStep, float* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiDiv_32f_C1IR_L(
    const float* src, int64_t srcStep, float* srcDst, int64_t srcDstStep, const NuqSizeL* roiSize);
NUQI_API NuqStatus nuqiDiv_32f_C3R(
    const float* src1, int32_t src1Step, const float* src2, int32_t src2Step, float* dst,
    int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiDiv_32f_C3R_L(
    const float* src1, int64_t src1Step, const float* src2, int64_t src2Step, float* dst,
    int64_t dstStep, const NuqSizeL* roiSize);
NUQI_API NuqStatus nuqiDiv_32f_C3IR(
    const float* src, int32_t srcStep, float* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiDiv_32f_C3IR_L(
    const float* src, int64_t srcStep, float* srcDst, int64_t srcDstStep, const NuqSizeL* roiSize);
NUQI_API NuqStatus nuqiDiv_32f_C4R(
    const float* src1, int32_t src1Step, const float* src2, int32_t src2Step, float* dst,
    int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiDiv_32f_C4R_L(
    const float* src1, int64_t src1Step, const float* src2, int64_t src2Step, float* dst,
    int64_t dstStep, const NuqSizeL* roiSize);
NUQI_API NuqStatus nuqiDiv_32f_C4IR(
    const float* src, int32_t srcStep, float* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiDiv_32f_C4IR_L(
    const float* src, int64_t srcStep, float* srcDst, int64_t srcDstStep, const NuqSizeL* roiSize);
/* The fourth channel of dst keeps its earlier bits, so no infinity or NaN can be written there,
   whatever the sources hold. The other three channels follow the same rules as in the C3 form. */
NUQI_API NuqStatus nuqiDiv_32f_AC4R(
    const float* src1, int32_t src1Step, const float* src2, int32_t src2Step, float* dst,
    int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiDiv_32f_AC4R_L(
    const float* src1, int64_t src1Step, const float* src2, int64_t src2Step, float* dst,
    int64_t dstStep, const NuqSizeL* roiSize);
NUQI_API NuqStatus nuqiDiv_32f_AC4IR(
    const float* src, int32_t srcStep, float* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiDiv_32f_AC4IR_L(
    const float* src, int64_t srcStep, float* srcDst, int64_t srcDstStep, const NuqSizeL* roiSize);

/* The divisor is an integer, but scaleFactor can stand in for a fraction: to divide by 2.5, pass
   value 5 with scaleFactor -1, and 100 becomes 20 * 2 = 40. Unlike a zero pixel in the divisor
   image of nuqiDiv, a zero value is reported as an error and not as a warning, so it should be
   ruled out before the call if the result is needed. */
NUQI_API NuqStatus nuqiDivC_8u_C1RSfs(
    const uint8_t* src, int32_t srcStep, uint8_t value, uint8_t* dst, int32_t dstStep,
    NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDivC_8u_C1RSfs_L(
    const uint8_t* src, int64_t srcStep, uint8_t value, uint8_t* dst, int64_t dstStep,
    const NuqSizeL* roiSize, int32_t scaleFactor);
/* The constant comes first in the in-place forms, while the forms with a separate dst take it
   after src and its step. */
NUQI_API NuqStatus nuqiDivC_8u_C1IRSfs(
    uint8_t value, uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDivC_8u_C1IRSfs_L(
    uint8_t value, uint8_t* srcDst, int64_t srcDstStep, const NuqSizeL* roiSize,
    int32_t scaleFactor);
/* The array is matched to the pixel by position: with value = {1, 2, 4} and scaleFactor 0, the
   pixel (10, 10, 10) becomes (10, 5, 2), the last being the tie 2.5 rounded to even. One
   scaleFactor serves all three channels, so a different fraction per channel has to be expressed
   through the values. */
NUQI_API NuqStatus nuqiDivC_8u_C3RSfs(
    const uint8_t* src, int32_t srcStep, const uint8_t* value, uint8_t* dst, int32_t dstStep,
    NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDivC_8u_C3RSfs_L(
    const uint8_t* src, int64_t srcStep, const uint8_t* value, uint8_t* dst, int64_t dstStep,
    const NuqSizeL* roiSize, int32_t scaleFactor);
/* Both pointers have the same element type and value comes first. If the array is not const,
   exchanging the two arguments still compiles, and the array would then be treated as the image. */
NUQI_API NuqStatus nuqiDivC_8u_C3IRSfs(
    const uint8_t* value, uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus nuqiDivC_8u_C3IRSfs_L(
    const uint8_t* value, uint8_t* srcDst, int64_t srcDstStep, const NuqSizeL* roiSize,
    int32_t scaleFactor);
/* The array must have four elements, one for each channel, and the fourth must not be 0 even if
   that channel is of no interest. To leave the fourth channel alone, use the AC4 form; a fourth
   value of 1 keeps it only when scaleFactor is 0. */
NUQI_API NuqStatus nuqiDivC_8u_C4RSfs(
    const uint8_t* src, int32_t srcStep, const uint8_t* value, uint8_t* dst, int32_t dstStep,
    NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDivC_8u_C4RSfs_L(
    const uint8_t* src, int64_t srcStep, const uint8_t* value, uint8_t* dst, int64_t dstStep,
    const NuqSizeL* roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDivC_8u_C4IRSfs(
    const uint8_t* value, uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus nuqiDivC_8u_C4IRSfs_L(
    const uint8_t* value, uint8_t* srcDst, int64_t srcDstStep, const NuqSizeL* roiSize,
    int32_t scaleFactor);
/* Three values are enough here although the pixels have four channels. An array prepared for the
   C4 form has the same first three elements and can be passed as it is. */
NUQI_API NuqStatus nuqiDivC_8u_AC4RSfs(
    const uint8_t* src, int32_t srcStep, const uint8_t* value, uint8_t* dst, int32_t dstStep,
    NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDivC_8u_AC4RSfs_L(
    const uint8_t* src, int64_t srcStep, const uint8_t* value, uint8_t* dst, int64_t dstStep,
    const NuqSizeL* roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDivC_8u_AC4IRSfs(
    const uint8_t* value, uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus nuqiDivC_8u_AC4IRSfs_L(
    const uint8_t* value, uint8_t* srcDst, int64_t srcDstStep, const NuqSizeL* roiSize,
    int32_t scaleFactor);

/* Ties are not dependable with 16 bits: 5 / 2 = 2.5 may be stored as 2 or 3. The result can
   therefore differ by one from nuqiDiv_16u_C1RSfs on an image filled with the same constant, and
   tests that compare the two should allow for that at or near a half. */
NUQI_API NuqStatus nuqiDivC_16u_C1RSfs(
    const uint16_t* src, int32_t srcStep, uint16_t value, uint16_t* dst, int32_t dstStep,
    NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDivC_16u_C1RSfs_L(
    const uint16_t* src, int64_t srcStep, uint16_t value, uint16_t* dst, int64_t dstStep,
    const NuqSizeL* roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDivC_16u_C1IRSfs(
    uint16_t value, uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDivC_16u_C1IRSfs_L(
    uint16_t value, uint16_t* srcDst, int64_t srcDstStep, const NuqSizeL* roiSize,
    int32_t scaleFactor);
/* Away from a half the rounding is determined: 1000 / 7 with scaleFactor -4 is 142.857 * 16 =
   2285.71 and gives 2286. The scale applies to all three channels, so the channel with the
   smallest value is the first to saturate for equal input. */
NUQI_API NuqStatus nuqiDivC_16u_C3RSfs(
    const uint16_t* src, int32_t srcStep, const uint16_t* value, uint16_t* dst, int32_t dstStep,
    NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDivC_16u_C3RSfs_L(
    const uint16_t* src, int64_t srcStep, const uint16_t* value, uint16_t* dst, int64_t dstStep,
    const NuqSizeL* roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDivC_16u_C3IRSfs(
    const uint16_t* value, uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus nuqiDivC_16u_C3IRSfs_L(
    const uint16_t* value, uint16_t* srcDst, int64_t srcDstStep, const NuqSizeL* roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus nuqiDivC_16u_C4RSfs(
    const uint16_t* src, int32_t srcStep, const uint16_t* value, uint16_t* dst, int32_t dstStep,
    NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDivC_16u_C4RSfs_L(
    const uint16_t* src, int64_t srcStep, const uint16_t* value, uint16_t* dst, int64_t dstStep,
    const NuqSizeL* roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDivC_16u_C4IRSfs(
    const uint16_t* value, uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus nuqiDivC_16u_C4IRSfs_L(
    const uint16_t* value, uint16_t* srcDst, int64_t srcDstStep, const NuqSizeL* roiSize,
    int32_t scaleFactor);
/* The exception for scale factors of 17 or more belongs to nuqiDiv_16u_AC4, not to this function.
   With a nonzero value the result at those factors is 0 in any case, because no quotient exceeds
   65535. */
NUQI_API NuqStatus nuqiDivC_16u_AC4RSfs(
    const uint16_t* src, int32_t srcStep, const uint16_t* value, uint16_t* dst, int32_t dstStep,
    NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDivC_16u_AC4RSfs_L(
    const uint16_t* src, int64_t srcStep, const uint16_t* value, uint16_t* dst, int64_t dstStep,
    const NuqSizeL* roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDivC_16u_AC4IRSfs(
    const uint16_t* value, uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus nuqiDivC_16u_AC4IRSfs_L(
    const uint16_t* value, uint16_t* srcDst, int64_t srcDstStep, const NuqSizeL* roiSize,
    int32_t scaleFactor);

/* A negative value is valid and flips the sign. Negating an image with value -1 and scaleFactor 0
   is exact except at one end: -32768 becomes 32768 and saturates to 32767. Ties may go either way
   on the negative side too, so -9 / 2 = -4.5 can give -4 or -5. */
NUQI_API NuqStatus nuqiDivC_16s_C1RSfs(
    const int16_t* src, int32_t srcStep, int16_t value, int16_t* dst, int32_t dstStep,
    NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDivC_16s_C1RSfs_L(
    const int16_t* src, int64_t srcStep, int16_t value, int16_t* dst, int64_t dstStep,
    const NuqSizeL* roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDivC_16s_C1IRSfs(
    int16_t value, int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDivC_16s_C1IRSfs_L(
    int16_t value, int16_t* srcDst, int64_t srcDstStep, const NuqSizeL* roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus nuqiDivC_16s_C3RSfs(
    const int16_t* src, int32_t srcStep, const int16_t* value, int16_t* dst, int32_t dstStep,
    NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDivC_16s_C3RSfs_L(
    const int16_t* src, int64_t srcStep, const int16_t* value, int16_t* dst, int64_t dstStep,
    const NuqSizeL* roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDivC_16s_C3IRSfs(
    const int16_t* value, int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus nuqiDivC_16s_C3IRSfs_L(
    const int16_t* value, int16_t* srcDst, int64_t srcDstStep, const NuqSizeL* roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus nuqiDivC_16s_C4RSfs(
    const int16_t* src, int32_t srcStep, const int16_t* value, int16_t* dst, int32_t dstStep,
    NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDivC_16s_C4RSfs_L(
    const int16_t* src, int64_t srcStep, const int16_t* value, int16_t* dst, int64_t dstStep,
    const NuqSizeL* roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDivC_16s_C4IRSfs(
    const int16_t* value, int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus nuqiDivC_16s_C4IRSfs_L(
    const int16_t* value, int16_t* srcDst, int64_t srcDstStep, const NuqSizeL* roiSize,
    int32_t scaleFactor);
/* The signs of the three values are independent, so one call can flip one channel and keep
   another: value = {1, -1, 2} turns (8, 8, 8) into (8, -8, 4) with scaleFactor 0. */
NUQI_API NuqStatus nuqiDivC_16s_AC4RSfs(
    const int16_t* src, int32_t srcStep, const int16_t* value, int16_t* dst, int32_t dstStep,
    NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDivC_16s_AC4RSfs_L(
    const int16_t* src, int64_t srcStep, const int16_t* value, int16_t* dst, int64_t dstStep,
    const NuqSizeL* roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDivC_16s_AC4IRSfs(
    const int16_t* value, int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus nuqiDivC_16s_AC4IRSfs_L(
    const int16_t* value, int16_t* srcDst, int64_t srcDstStep, const NuqSizeL* roiSize,
    int32_t scaleFactor);

/* Because pixels are multiplied by the reciprocal, the result need not be bit-identical to
   nuqiDiv_32f_C1R with the same divisor. For a value such as 4 the reciprocal 0.25 is exact and
   ordinary results agree, whereas 1 / 3 has to be rounded first and that error can show in the
   last bit. Compare such results with a tolerance. */
NUQI_API NuqStatus nuqiDivC_32f_C1R(
    const float* src, int32_t srcStep, float value, float* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiDivC_32f_C1R_L(
    const float* src, int64_t srcStep, float value, float* dst, int64_t dstStep,
    const NuqSizeL* roiSize);
NUQI_API NuqStatus
nuqiDivC_32f_C1IR(float value, float* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus
nuqiDivC_32f_C1IR_L(float value, float* srcDst, int64_t srcDstStep, const NuqSizeL* roiSize);
/* Each channel has its own reciprocal, so the last-bit difference can appear in one channel and
   not in another: with value = {2, 3, 4} only the middle reciprocal is inexact. */
NUQI_API NuqStatus nuqiDivC_32f_C3R(
    const float* src, int32_t srcStep, const float* value, float* dst, int32_t dstStep,
    NuqSize roiSize);
NUQI_API NuqStatus nuqiDivC_32f_C3R_L(
    const float* src, int64_t srcStep, const float* value, float* dst, int64_t dstStep,
    const NuqSizeL* roiSize);
NUQI_API NuqStatus
nuqiDivC_32f_C3IR(const float* value, float* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus
nuqiDivC_32f_C3IR_L(const float* value, float* srcDst, int64_t srcDstStep, const NuqSizeL* roiSize);
/* An infinite value behaves differently here than in the C1 and C3 forms: the channel becomes NaN
   and not 0. Code that uses infinity to blank a channel cannot move from C3 to C4 unchanged. */
NUQI_API NuqStatus nuqiDivC_32f_C4R(
    const float* src, int32_t srcStep, const float* value, float* dst, int32_t dstStep,
    NuqSize roiSize);
NUQI_API NuqStatus nuqiDivC_32f_C4R_L(
    const float* src, int64_t srcStep, const float* value, float* dst, int64_t dstStep,
    const NuqSizeL* roiSize);
NUQI_API NuqStatus
nuqiDivC_32f_C4IR(const float* value, float* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus
nuqiDivC_32f_C4IR_L(const float* value, float* srcDst, int64_t srcDstStep, const NuqSizeL* roiSize);
NUQI_API NuqStatus nuqiDivC_32f_AC4R(
    const float* src, int32_t srcStep, const float* value, float* dst, int32_t dstStep,
    NuqSize roiSize);
NUQI_API NuqStatus nuqiDivC_32f_AC4R_L(
    const float* src, int64_t srcStep, const float* value, float* dst, int64_t dstStep,
    const NuqSizeL* roiSize);
/* Repeated in-place calls add up the rounding of each reciprocal and each product. One call with
   the product of the divisors does less rounding than several calls in a row. */
NUQI_API NuqStatus
nuqiDivC_32f_AC4IR(const float* value, float* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiDivC_32f_AC4IR_L(
    const float* value, float* srcDst, int64_t srcDstStep, const NuqSizeL* roiSize);

/* Scaling comes before rounding, and the value is rounded once. For 5 / 2 with scaleFactor 1 the
   mode is applied to 1.25 and not to 2.5, so the result is 1 or 2 as the mode says. When the
   scaled quotient is a whole number, such as 12 / 4 = 3, the mode makes no difference. */
NUQI_API NuqStatus nuqiDiv_Round_8u_C1RSfs(
    const uint8_t* src1, int32_t src1Step, const uint8_t* src2, int32_t src2Step, uint8_t* dst,
    int32_t dstStep, NuqSize roiSize, NuqRoundMode roundMode, int32_t scaleFactor);
/* src is the divisor here too, and roundMode sits between the region and scaleFactor. Rounding in
   place at each step of a chain of divisions builds up the bias of the chosen mode. */
NUQI_API NuqStatus nuqiDiv_Round_8u_C1IRSfs(
    const uint8_t* src, int32_t srcStep, uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
    NuqRoundMode roundMode, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDiv_Round_8u_C3RSfs(
    const uint8_t* src1, int32_t src1Step, const uint8_t* src2, int32_t src2Step, uint8_t* dst,
    int32_t dstStep, NuqSize roiSize, NuqRoundMode roundMode, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDiv_Round_8u_C3IRSfs(
    const uint8_t* src, int32_t srcStep, uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
    NuqRoundMode roundMode, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDiv_Round_8u_C4RSfs(
    const uint8_t* src1, int32_t src1Step, const uint8_t* src2, int32_t src2Step, uint8_t* dst,
    int32_t dstStep, NuqSize roiSize, NuqRoundMode roundMode, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDiv_Round_8u_C4IRSfs(
    const uint8_t* src, int32_t srcStep, uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
    NuqRoundMode roundMode, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDiv_Round_8u_AC4RSfs(
    const uint8_t* src1, int32_t src1Step, const uint8_t* src2, int32_t src2Step, uint8_t* dst,
    int32_t dstStep, NuqSize roiSize, NuqRoundMode roundMode, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDiv_Round_8u_AC4IRSfs(
    const uint8_t* src, int32_t srcStep, uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
    NuqRoundMode roundMode, int32_t scaleFactor);

/* The mode gains weight as scaleFactor grows: 1 / 1 with scaleFactor 17 is a tiny positive number,
   and whether it becomes 0 or 1 depends on the mode alone. The zero divisor rule is separate from
   rounding, so 5 / 0 gives 65535 under every mode. */
NUQI_API NuqStatus nuqiDiv_Round_16u_C1RSfs(
    const uint16_t* src1, int32_t src1Step, const uint16_t* src2, int32_t src2Step, uint16_t* dst,
    int32_t dstStep, NuqSize roiSize, NuqRoundMode roundMode, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDiv_Round_16u_C1IRSfs(
    const uint16_t* src, int32_t srcStep, uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
    NuqRoundMode roundMode, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDiv_Round_16u_C3RSfs(
    const uint16_t* src1, int32_t src1Step, const uint16_t* src2, int32_t src2Step, uint16_t* dst,
    int32_t dstStep, NuqSize roiSize, NuqRoundMode roundMode, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDiv_Round_16u_C3IRSfs(
    const uint16_t* src, int32_t srcStep, uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
    NuqRoundMode roundMode, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDiv_Round_16u_C4RSfs(
    const uint16_t* src1, int32_t src1Step, const uint16_t* src2, int32_t src2Step, uint16_t* dst,
    int32_t dstStep, NuqSize roiSize, NuqRoundMode roundMode, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDiv_Round_16u_C4IRSfs(
    const uint16_t* src, int32_t srcStep, uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
    NuqRoundMode roundMode, int32_t scaleFactor);
/* The rule that scale factors of 17 or more write only zeros is for nuqiDiv_16u_AC4 and does not
   extend to this function. Zero divisors still give 65535 for nonzero dividends and raise the
   warning at those factors. */
NUQI_API NuqStatus nuqiDiv_Round_16u_AC4RSfs(
    const uint16_t* src1, int32_t src1Step, const uint16_t* src2, int32_t src2Step, uint16_t* dst,
    int32_t dstStep, NuqSize roiSize, NuqRoundMode roundMode, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDiv_Round_16u_AC4IRSfs(
    const uint16_t* src, int32_t srcStep, uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
    NuqRoundMode roundMode, int32_t scaleFactor);

/* For negative quotients the direction of the mode matters as well as the distance: -7 / 2 = -3.5
   lies between -4 and -3, and roundMode selects one of them. Saturation follows the rounding, so
   -32768 / -1 ends at 32767 under every mode. */
NUQI_API NuqStatus nuqiDiv_Round_16s_C1RSfs(
    const int16_t* src1, int32_t src1Step, const int16_t* src2, int32_t src2Step, int16_t* dst,
    int32_t dstStep, NuqSize roiSize, NuqRoundMode roundMode, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDiv_Round_16s_C1IRSfs(
    const int16_t* src, int32_t srcStep, int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
    NuqRoundMode roundMode, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDiv_Round_16s_C3RSfs(
    const int16_t* src1, int32_t src1Step, const int16_t* src2, int32_t src2Step, int16_t* dst,
    int32_t dstStep, NuqSize roiSize, NuqRoundMode roundMode, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDiv_Round_16s_C3IRSfs(
    const int16_t* src, int32_t srcStep, int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
    NuqRoundMode roundMode, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDiv_Round_16s_C4RSfs(
    const int16_t* src1, int32_t src1Step, const int16_t* src2, int32_t src2Step, int16_t* dst,
    int32_t dstStep, NuqSize roiSize, NuqRoundMode roundMode, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDiv_Round_16s_C4IRSfs(
    const int16_t* src, int32_t srcStep, int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
    NuqRoundMode roundMode, int32_t scaleFactor);
/* The mode and the scale factor are shared by the three divided channels; the fourth channel of
   dst is neither rounded nor scaled. */
NUQI_API NuqStatus nuqiDiv_Round_16s_AC4RSfs(
    const int16_t* src1, int32_t src1Step, const int16_t* src2, int32_t src2Step, int16_t* dst,
    int32_t dstStep, NuqSize roiSize, NuqRoundMode roundMode, int32_t scaleFactor);
NUQI_API NuqStatus nuqiDiv_Round_16s_AC4IRSfs(
    const int16_t* src, int32_t srcStep, int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
    NuqRoundMode roundMode, int32_t scaleFactor);

#ifdef __cplusplus
}
#endif

#endif
