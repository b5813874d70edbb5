/* Absolute values (nuqiAbs), squares (nuqiSqr), square roots (nuqiSqrt), natural logarithms
 * (nuqiLn) and exponentials (nuqiExp).
 *
 * Integer forms with a scaleFactor multiply the exact result by 2^-scaleFactor, round it half to
 * even and saturate it. Any scale factor is valid. Rounding has two exceptions: nuqiExp rounds 0.5
 * to 1, and nuqiLn can round values close to a half either way. nuqiAbs saturates, too. AC4 forms
 * leave the fourth channel of the destination unchanged.
 *
 * Where an element has no valid result, the rest of the image is still computed, and the call
 * returns a warning:
 *
 *   nuqWarnSqrtNegative  the result is 0, or a NaN for 32f
 *   nuqWarnLnZero        the result is 0 for unsigned types, the lowest value for 16s, and
 *                        -infinity for 32f
 *   nuqWarnLnNegative    the result is the lowest value for 16s, and a NaN for 32f
 *   nuqWarnOverflow      nuqiExp of 32f: a result is too large for a float
 *   nuqWarnUnderflow     nuqiExp of 32f: a result is too small for a normal float */
#ifndef NUQI_UNARY_H
#define NUQI_UNARY_H

#include <nuqi/types.h>

#ifdef __cplusplus
extern "C" {
#endif

/* Each call computes every channel value from the single value at the same place, so there is no
   border to fill, no spec to build and no work buffer to pass. R forms write to a second image,
   and IR forms overwrite their input. Integer forms of all functions but nuqiAbs end in Sfs and
   take a scaleFactor: a positive one shrinks the result to fit the type, a negative one enlarges
   it to keep fractions. The 32f forms have none. A warning is positive and comes with a finished
   image, so test for status < 0, not for status != 0, to detect a failure. */
NUQI_API NuqStatus nuqiAbs_16s_C1R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize);
/* The input is lost. As the sign can't be recovered from the result, keep a copy if it is needed
   later. */
NUQI_API NuqStatus nuqiAbs_16s_C1IR(int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiAbs_16s_C3R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiAbs_16s_C3IR(int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
/* C4 treats the fourth channel like the others. Use AC4 where it holds an alpha value that has to
   survive. */
NUQI_API NuqStatus nuqiAbs_16s_C4R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiAbs_16s_C4IR(int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
/* Only three channels of dst are written. The fourth keeps what dst held before the call, not the
   value from src, so fill it first if it will be read. */
NUQI_API NuqStatus nuqiAbs_16s_AC4R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiAbs_16s_AC4IR(int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize);

/* 16s has no counterpart for -32768, which becomes 32767. A float keeps its sign in a separate
   bit, so here each finite value has an exact absolute value. */
NUQI_API NuqStatus
nuqiAbs_32f_C1R(const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiAbs_32f_C1IR(float* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus
nuqiAbs_32f_C3R(const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiAbs_32f_C3IR(float* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus
nuqiAbs_32f_C4R(const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiAbs_32f_C4IR(float* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus
nuqiAbs_32f_AC4R(const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiAbs_32f_AC4IR(float* srcDst, int32_t srcDstStep, NuqSize roiSize);

/* With a scaleFactor of 0, inputs from 16 up saturate, as 16 * 16 = 256. A factor of 8 fits the
   whole range: 255 * 255 = 65025, divided by 256, gives 254. Halves go to the even neighbour: 3
   with a factor of 1 gives 4.5, stored as 4. */
NUQI_API NuqStatus nuqiSqr_8u_C1RSfs(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus
nuqiSqr_8u_C1IRSfs(uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiSqr_8u_C3RSfs(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus
nuqiSqr_8u_C3IRSfs(uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiSqr_8u_C4RSfs(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus
nuqiSqr_8u_C4IRSfs(uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize, int32_t scaleFactor);
/* The scale factor applies to the first three channels alone. The fourth isn't squared, scaled or
   copied. */
NUQI_API NuqStatus nuqiSqr_8u_AC4RSfs(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus
nuqiSqr_8u_AC4IRSfs(uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize, int32_t scaleFactor);

/* Without scaling, 255 is the largest input that fits (65025), and 256 already saturates to 65535.
   A factor of 16 fits the whole range, with 65535 giving 65534, but then inputs up to 181 become
   0. */
NUQI_API NuqStatus nuqiSqr_16u_C1RSfs(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus
nuqiSqr_16u_C1IRSfs(uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiSqr_16u_C3RSfs(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus
nuqiSqr_16u_C3IRSfs(uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiSqr_16u_C4RSfs(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus
nuqiSqr_16u_C4IRSfs(uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiSqr_16u_AC4RSfs(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus
nuqiSqr_16u_AC4IRSfs(uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, int32_t scaleFactor);

/* Squares are never negative, so only the upper half of the 16s range is used. Unscaled, 181 gives
   32761, and 182 saturates to 32767. With a factor of 15, -32768 gives 2^30 / 2^15 = 32768 and
   still saturates by one; 16 gives 16384. */
NUQI_API NuqStatus nuqiSqr_16s_C1RSfs(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus
nuqiSqr_16s_C1IRSfs(int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiSqr_16s_C3RSfs(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus
nuqiSqr_16s_C3IRSfs(int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiSqr_16s_C4RSfs(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus
nuqiSqr_16s_C4IRSfs(int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiSqr_16s_AC4RSfs(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus
nuqiSqr_16s_AC4IRSfs(int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, int32_t scaleFactor);

/* Nothing scales the result, so the input has to be small enough. The square of 1e20 is beyond the
   largest float, about 3.4e38, and nuqWarnOverflow is described for the exponential only. */
NUQI_API NuqStatus
nuqiSqr_32f_C1R(const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiSqr_32f_C1IR(float* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus
nuqiSqr_32f_C3R(const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiSqr_32f_C3IR(float* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus
nuqiSqr_32f_C4R(const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiSqr_32f_C4IR(float* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus
nuqiSqr_32f_AC4R(const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiSqr_32f_AC4IR(float* srcDst, int32_t srcDstStep, NuqSize roiSize);

/* Roots of 8u values reach only 16, so a factor of 0 leaves few levels. A factor of -4 multiplies
   by 16 and uses the whole range: 255 gives 15.97 * 16 = 255.5, just below the half, and is stored
   as 255. Unsigned input can't cause nuqWarnSqrtNegative. */
NUQI_API NuqStatus nuqiSqrt_8u_C1RSfs(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus
nuqiSqrt_8u_C1IRSfs(uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiSqrt_8u_C3RSfs(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus
nuqiSqrt_8u_C3IRSfs(uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiSqrt_8u_AC4RSfs(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus
nuqiSqrt_8u_AC4IRSfs(uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize, int32_t scaleFactor);

/* The factor that fills the range is -8 here: the root of 65535 is just under 256, and times 256
   it rounds to 65535. With 0, the results end at 256. */
NUQI_API NuqStatus nuqiSqrt_16u_C1RSfs(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus
nuqiSqrt_16u_C1IRSfs(uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiSqrt_16u_C3RSfs(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus
nuqiSqrt_16u_C3IRSfs(uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiSqrt_16u_AC4RSfs(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus
nuqiSqrt_16u_AC4IRSfs(uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, int32_t scaleFactor);

/* A negative input gives 0, the same as an input of 0, so only the status tells that there was
   one. The largest root is 181.02; a factor of -7 turns it into 23170, while -8 would saturate. */
NUQI_API NuqStatus nuqiSqrt_16s_C1RSfs(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus
nuqiSqrt_16s_C1IRSfs(int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiSqrt_16s_C3RSfs(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus
nuqiSqrt_16s_C3IRSfs(int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiSqrt_16s_AC4RSfs(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus
nuqiSqrt_16s_AC4IRSfs(int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, int32_t scaleFactor);

/* A negative input leaves a NaN in the image, which spreads through later arithmetic and fails
   every ordered comparison. Check for nuqWarnSqrtNegative before using the result. */
NUQI_API NuqStatus
nuqiSqrt_32f_C1R(const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiSqrt_32f_C1IR(float* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus
nuqiSqrt_32f_C3R(const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiSqrt_32f_C3IR(float* srcDst, int32_t srcDstStep, NuqSize roiSize);
/* This form roots all four channels and works in place, so copy the image first if the source is
   still needed. As elements don't depend on each other, the C1 form can also do it, with a width
   four times as large: 100 pixels of four channels are 400 elements. */
NUQI_API NuqStatus nuqiSqrt_32f_C4IR(float* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus
nuqiSqrt_32f_AC4R(const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiSqrt_32f_AC4IR(float* srcDst, int32_t srcDstStep, NuqSize roiSize);

/* Inputs 0 and 1 both give 0, the first with nuqWarnLnZero, the second because ln 1 is 0. Unscaled
   results end at 6, as ln 255 is 5.54. A factor of -5 spreads them up to 177, while -6 would
   saturate the brightest inputs. */
NUQI_API NuqStatus nuqiLn_8u_C1RSfs(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus
nuqiLn_8u_C1IRSfs(uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiLn_8u_C3RSfs(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus
nuqiLn_8u_C3IRSfs(uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize, int32_t scaleFactor);

/* The largest logarithm is 11.09, for 65535. A factor of -12 turns it into 45426, and -13 would go
   past 65535 and saturate. */
NUQI_API NuqStatus nuqiLn_16u_C1RSfs(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus
nuqiLn_16u_C1IRSfs(uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiLn_16u_C3RSfs(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus
nuqiLn_16u_C3IRSfs(uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, int32_t scaleFactor);

/* Zero and negative inputs both store -32768, whatever the scale factor, so the pixel doesn't show
   which of them it was. Valid inputs start at 1 and never give a result below 0. A factor of -11
   turns ln 32767 = 10.40 into 21293; -12 would saturate. */
NUQI_API NuqStatus nuqiLn_16s_C1RSfs(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus
nuqiLn_16s_C1IRSfs(int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiLn_16s_C3RSfs(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus
nuqiLn_16s_C3IRSfs(int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, int32_t scaleFactor);

/* Inputs between 0 and 1 are valid and give negative results, such as -0.69 for 0.5. Only 0 and
   negative inputs raise a warning. */
NUQI_API NuqStatus
nuqiLn_32f_C1R(const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiLn_32f_C1IR(float* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus
nuqiLn_32f_C3R(const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiLn_32f_C3IR(float* srcDst, int32_t srcDstStep, NuqSize roiSize);

/* Unscaled, 5 gives 148, and 6 (403.4) already saturates to 255. Saturation here is silent, as
   nuqWarnOverflow belongs to 32f. The special rounding of 0.5 shows for input 0 with a factor of
   1: e^0 / 2 = 0.5 is stored as 1, where half to even would give 0. */
NUQI_API NuqStatus nuqiExp_8u_C1RSfs(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus
nuqiExp_8u_C1IRSfs(uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiExp_8u_C3RSfs(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus
nuqiExp_8u_C3IRSfs(uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize, int32_t scaleFactor);

/* Unscaled, 11 is the last input that fits, with 59874; 12 gives 162755 and saturates to 65535.
   Each further unit of input needs about 1.44 more in the scale factor, since e is 2^1.44. */
NUQI_API NuqStatus nuqiExp_16u_C1RSfs(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus
nuqiExp_16u_C1IRSfs(uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiExp_16u_C3RSfs(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus
nuqiExp_16u_C3IRSfs(uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, int32_t scaleFactor);

/* Negative inputs are valid, but unscaled they all round to 0 or 1 at most, as e^-1 is 0.37. A
   factor of -10 keeps them apart, with 377 for -1, but then 4 (55908) already saturates. Unscaled,
   10 gives 22026 and 11 saturates. */
NUQI_API NuqStatus nuqiExp_16s_C1RSfs(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus
nuqiExp_16s_C1IRSfs(int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiExp_16s_C3RSfs(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus
nuqiExp_16s_C3IRSfs(int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, int32_t scaleFactor);

/* Results fit a normal float for inputs from about -87.3 to 88.7. An input of 89 therefore leads
   to nuqWarnOverflow, and one of -88 to nuqWarnUnderflow. The other pixels are still valid after
   either warning. */
NUQI_API NuqStatus
nuqiExp_32f_C1R(const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiExp_32f_C1IR(float* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus
nuqiExp_32f_C3R(const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiExp_32f_C3IR(float* srcDst, int32_t srcDstStep, NuqSize roiSize);

#ifdef __cplusplus
}
#endif

#endif
