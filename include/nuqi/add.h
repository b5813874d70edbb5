/* Addition and subtraction of two images, element by element.
 *
 *   nuqiAdd: dst = src1 + src2        in place: srcDst = srcDst + src
 *   nuqiSub: dst = src2 - src1        in place: srcDst = srcDst - src
 *
 * Integer forms multiply the exact result by 2^-scaleFactor, round it half to even and saturate it.
 * Any scale factor is valid. Since unsigned differences stop at 0, the sum of a - b and b - a is
 * the absolute difference.
 *
 * AC4 forms leave the fourth channel of the destination unchanged, except that in-place 32f
 * additions turn a -0 there into +0. Steps may be negative. */
#ifndef NUQI_ADD_H
#define NUQI_ADD_H

#include <nuqi/types.h>

#ifdef __cplusplus
extern "C" {
#endif

/* Adds or subtracts two images whose elements are uint8_t, uint16_t, int16_t or float, with one C
   function for each combination of operation, element type, channel layout, destination and size
   type. C linkage rules out overloading, so the name alone tells the variants apart. The
   three-pointer forms read src1 and src2 and write dst, while the in-place forms read and
   overwrite srcDst. Calls chain through these buffers: what one call stores is what the next one
   reads. Integer results are rounded and saturated on every call, so the order of a chain can
   change its outcome. */
NUQI_API NuqStatus nuqiAdd_8u_C1RSfs(
    const uint8_t* src1, int32_t src1Step, const uint8_t* src2, int32_t src2Step, uint8_t* dst,
    int32_t dstStep, NuqSize roiSize, int32_t scaleFactor);
/* The scale factor applies to the whole sum, including what srcDst has accumulated so far. With a
   factor of 1, adding 100 to a srcDst of 200 stores 150, and then adding 50 stores 100, which is
   not the mean of the three values, about 117. For a true mean, accumulate in a wider type and
   scale once at the end. */
NUQI_API NuqStatus nuqiAdd_8u_C1IRSfs(
    const uint8_t* src, int32_t srcStep, uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
    int32_t scaleFactor);
/* The _L forms differ from the plain ones only in their geometry arguments: steps are int64_t, and
   the size is passed by pointer to const instead of by value. The caller therefore passes the
   address of a NuqSizeL, and the arithmetic is the same. */
NUQI_API NuqStatus nuqiAdd_8u_C1RSfs_L(
    const uint8_t* src1, int64_t src1Step, const uint8_t* src2, int64_t src2Step, uint8_t* dst,
    int64_t dstStep, const NuqSizeL* roiSize, int32_t scaleFactor);
/* In-place accumulation loses whatever passes 255. With a scale factor of 0, a srcDst of 200 plus
   100 stores 255, and subtracting the same 100 with nuqiSub afterwards gives 155, not 200. */
NUQI_API NuqStatus nuqiAdd_8u_C1IRSfs_L(
    const uint8_t* src, int64_t srcStep, uint8_t* srcDst, int64_t srcDstStep,
    const NuqSizeL* roiSize, int32_t scaleFactor);
/* The parameter list is identical to that of the C1 form, and no argument carries the channel
   count. A call to the wrong layout still compiles, so check the name against the image whenever a
   caller changes. */
NUQI_API NuqStatus nuqiAdd_8u_C3RSfs(
    const uint8_t* src1, int32_t src1Step, const uint8_t* src2, int32_t src2Step, uint8_t* dst,
    int32_t dstStep, NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiAdd_8u_C3IRSfs(
    const uint8_t* src, int32_t srcStep, uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus nuqiAdd_8u_C3RSfs_L(
    const uint8_t* src1, int64_t src1Step, const uint8_t* src2, int64_t src2Step, uint8_t* dst,
    int64_t dstStep, const NuqSizeL* roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiAdd_8u_C3IRSfs_L(
    const uint8_t* src, int64_t srcStep, uint8_t* srcDst, int64_t srcDstStep,
    const NuqSizeL* roiSize, int32_t scaleFactor);
/* The fourth channel is added like the other three. If it holds alpha, two values of 255 stay at
   255 with a scale factor of 0 or 1, but 128 and 64 become 192 or 96. Use the AC4 form where alpha
   must not take part. */
NUQI_API NuqStatus nuqiAdd_8u_C4RSfs(
    const uint8_t* src1, int32_t src1Step, const uint8_t* src2, int32_t src2Step, uint8_t* dst,
    int32_t dstStep, NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiAdd_8u_C4IRSfs(
    const uint8_t* src, int32_t srcStep, uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus nuqiAdd_8u_C4RSfs_L(
    const uint8_t* src1, int64_t src1Step, const uint8_t* src2, int64_t src2Step, uint8_t* dst,
    int64_t dstStep, const NuqSizeL* roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiAdd_8u_C4IRSfs_L(
    const uint8_t* src, int64_t srcStep, uint8_t* srcDst, int64_t srcDstStep,
    const NuqSizeL* roiSize, int32_t scaleFactor);
/* The fourth channel of neither source reaches dst. A newly allocated dst therefore keeps whatever
   was in that channel, so fill it before or after this call. In contrast, nuqiAlphaComp computes
   and writes the alpha of its result. */
NUQI_API NuqStatus nuqiAdd_8u_AC4RSfs(
    const uint8_t* src1, int32_t src1Step, const uint8_t* src2, int32_t src2Step, uint8_t* dst,
    int32_t dstStep, NuqSize roiSize, int32_t scaleFactor);
/* Since srcDst is also the second operand, its own fourth channel survives and that of src is
   ignored. This suits adding an offset image to a picture whose alpha has to stay as it is. */
NUQI_API NuqStatus nuqiAdd_8u_AC4IRSfs(
    const uint8_t* src, int32_t srcStep, uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus nuqiAdd_8u_AC4RSfs_L(
    const uint8_t* src1, int64_t src1Step, const uint8_t* src2, int64_t src2Step, uint8_t* dst,
    int64_t dstStep, const NuqSizeL* roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiAdd_8u_AC4IRSfs_L(
    const uint8_t* src, int64_t srcStep, uint8_t* srcDst, int64_t srcDstStep,
    const NuqSizeL* roiSize, int32_t scaleFactor);

/* The exact sum can reach 131070, which needs 17 bits. With a scale factor of 0, 40000 + 30000
   saturates to 65535; with 1 it gives 35000. From 1 upwards saturation can't happen, because
   131070 / 2 is exactly 65535. */
NUQI_API NuqStatus nuqiAdd_16u_C1RSfs(
    const uint16_t* src1, int32_t src1Step, const uint16_t* src2, int32_t src2Step, uint16_t* dst,
    int32_t dstStep, NuqSize roiSize, int32_t scaleFactor);
/* Halves go to the even neighbour, so averaging with a scale factor of 1 has no steady upward
   drift: 10 + 11 gives 10.5 and stores 10, while 10 + 13 gives 11.5 and stores 12. Adding one half
   and truncating would store 11 and 12 instead. */
NUQI_API NuqStatus nuqiAdd_16u_C1IRSfs(
    const uint16_t* src, int32_t srcStep, uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
    int32_t scaleFactor);
/* A negative scale factor multiplies the sum. With -4, a sum of 100 becomes 1600, and a sum of
   5000 becomes 80000 and saturates to 65535. From -16 downwards, every sum other than 0 saturates. */
NUQI_API NuqStatus nuqiAdd_16u_C1RSfs_L(
    const uint16_t* src1, int64_t src1Step, const uint16_t* src2, int64_t src2Step, uint16_t* dst,
    int64_t dstStep, const NuqSizeL* roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiAdd_16u_C1IRSfs_L(
    const uint16_t* src, int64_t srcStep, uint16_t* srcDst, int64_t srcDstStep,
    const NuqSizeL* roiSize, int32_t scaleFactor);
/* Large scale factors are valid but end in an image of zeros. The largest sum, 131070, gives just
   under 2 with a factor of 16, which rounds to 2, and just under 1 with 17, which rounds to 1.
   With 18 it is just under one half, so every element becomes 0. */
NUQI_API NuqStatus nuqiAdd_16u_C3RSfs(
    const uint16_t* src1, int32_t src1Step, const uint16_t* src2, int32_t src2Step, uint16_t* dst,
    int32_t dstStep, NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiAdd_16u_C3IRSfs(
    const uint16_t* src, int32_t srcStep, uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus nuqiAdd_16u_C3RSfs_L(
    const uint16_t* src1, int64_t src1Step, const uint16_t* src2, int64_t src2Step, uint16_t* dst,
    int64_t dstStep, const NuqSizeL* roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiAdd_16u_C3IRSfs_L(
    const uint16_t* src, int64_t srcStep, uint16_t* srcDst, int64_t srcDstStep,
    const NuqSizeL* roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiAdd_16u_C4RSfs(
    const uint16_t* src1, int32_t src1Step, const uint16_t* src2, int32_t src2Step, uint16_t* dst,
    int32_t dstStep, NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiAdd_16u_C4IRSfs(
    const uint16_t* src, int32_t srcStep, uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus nuqiAdd_16u_C4RSfs_L(
    const uint16_t* src1, int64_t src1Step, const uint16_t* src2, int64_t src2Step, uint16_t* dst,
    int64_t dstStep, const NuqSizeL* roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiAdd_16u_C4IRSfs_L(
    const uint16_t* src, int64_t srcStep, uint16_t* srcDst, int64_t srcDstStep,
    const NuqSizeL* roiSize, int32_t scaleFactor);
/* Both the scaling and the saturation skip the fourth channel of dst as well as the sum, so a
   scale factor of 1 halves the colour sums without halving alpha. */
NUQI_API NuqStatus nuqiAdd_16u_AC4RSfs(
    const uint16_t* src1, int32_t src1Step, const uint16_t* src2, int32_t src2Step, uint16_t* dst,
    int32_t dstStep, NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiAdd_16u_AC4IRSfs(
    const uint16_t* src, int32_t srcStep, uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus nuqiAdd_16u_AC4RSfs_L(
    const uint16_t* src1, int64_t src1Step, const uint16_t* src2, int64_t src2Step, uint16_t* dst,
    int64_t dstStep, const NuqSizeL* roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiAdd_16u_AC4IRSfs_L(
    const uint16_t* src, int64_t srcStep, uint16_t* srcDst, int64_t srcDstStep,
    const NuqSizeL* roiSize, int32_t scaleFactor);

/* Signed sums saturate at both ends: with a scale factor of 0, 30000 + 10000 stores 32767, and
   -30000 - 10000 stores -32768. With a factor of 1 the possible range of -65536 to 65534 becomes
   -32768 to 32767, which fits exactly. */
NUQI_API NuqStatus nuqiAdd_16s_C1RSfs(
    const int16_t* src1, int32_t src1Step, const int16_t* src2, int32_t src2Step, int16_t* dst,
    int32_t dstStep, NuqSize roiSize, int32_t scaleFactor);
/* Rounding half to even differs from an arithmetic right shift for negative sums. With a scale
   factor of 1, a sum of -5 gives -2.5 and stores -2, where a shift would give -3. A sum of -1
   stores 0, where a shift would give -1. Keep this in mind when replacing a call with hand-written
   code. */
NUQI_API NuqStatus nuqiAdd_16s_C1IRSfs(
    const int16_t* src, int32_t srcStep, int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus nuqiAdd_16s_C1RSfs_L(
    const int16_t* src1, int64_t src1Step, const int16_t* src2, int64_t src2Step, int16_t* dst,
    int64_t dstStep, const NuqSizeL* roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiAdd_16s_C1IRSfs_L(
    const int16_t* src, int64_t srcStep, int16_t* srcDst, int64_t srcDstStep,
    const NuqSizeL* roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiAdd_16s_C3RSfs(
    const int16_t* src1, int32_t src1Step, const int16_t* src2, int32_t src2Step, int16_t* dst,
    int32_t dstStep, NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiAdd_16s_C3IRSfs(
    const int16_t* src, int32_t srcStep, int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus nuqiAdd_16s_C3RSfs_L(
    const int16_t* src1, int64_t src1Step, const int16_t* src2, int64_t src2Step, int16_t* dst,
    int64_t dstStep, const NuqSizeL* roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiAdd_16s_C3IRSfs_L(
    const int16_t* src, int64_t srcStep, int16_t* srcDst, int64_t srcDstStep,
    const NuqSizeL* roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiAdd_16s_C4RSfs(
    const int16_t* src1, int32_t src1Step, const int16_t* src2, int32_t src2Step, int16_t* dst,
    int32_t dstStep, NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiAdd_16s_C4IRSfs(
    const int16_t* src, int32_t srcStep, int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus nuqiAdd_16s_C4RSfs_L(
    const int16_t* src1, int64_t src1Step, const int16_t* src2, int64_t src2Step, int16_t* dst,
    int64_t dstStep, const NuqSizeL* roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiAdd_16s_C4IRSfs_L(
    const int16_t* src, int64_t srcStep, int16_t* srcDst, int64_t srcDstStep,
    const NuqSizeL* roiSize, int32_t scaleFactor);
/* The fourth channel stays unchanged even where the colours saturate, so it can't be used to tell
   which pixels were clipped. */
NUQI_API NuqStatus nuqiAdd_16s_AC4RSfs(
    const int16_t* src1, int32_t src1Step, const int16_t* src2, int32_t src2Step, int16_t* dst,
    int32_t dstStep, NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiAdd_16s_AC4IRSfs(
    const int16_t* src, int32_t srcStep, int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus nuqiAdd_16s_AC4RSfs_L(
    const int16_t* src1, int64_t src1Step, const int16_t* src2, int64_t src2Step, int16_t* dst,
    int64_t dstStep, const NuqSizeL* roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiAdd_16s_AC4IRSfs_L(
    const int16_t* src, int64_t srcStep, int16_t* srcDst, int64_t srcDstStep,
    const NuqSizeL* roiSize, int32_t scaleFactor);

/* There is no scale factor, and the integer scaling and saturation don't apply: 200 + 100 gives
   300. Callers that need a range such as 0 to 1 have to clamp the result themselves. Precision is
   that of a float with 24 significant bits, so 16777216 + 1 gives 16777216. */
NUQI_API NuqStatus nuqiAdd_32f_C1R(
    const float* src1, int32_t src1Step, const float* src2, int32_t src2Step, float* dst,
    int32_t dstStep, NuqSize roiSize);
/* Repeated accumulation doesn't clip as the integer forms do, which makes srcDst suitable as a
   running sum over many images. Clear it before the first call, since its old contents are part of
   the result. Small terms are still lost once the sum grows large enough. */
NUQI_API NuqStatus nuqiAdd_32f_C1IR(
    const float* src, int32_t srcStep, float* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiAdd_32f_C1R_L(
    const float* src1, int64_t src1Step, const float* src2, int64_t src2Step, float* dst,
    int64_t dstStep, const NuqSizeL* roiSize);
NUQI_API NuqStatus nuqiAdd_32f_C1IR_L(
    const float* src, int64_t srcStep, float* srcDst, int64_t srcDstStep, const NuqSizeL* roiSize);
NUQI_API NuqStatus nuqiAdd_32f_C3R(
    const float* src1, int32_t src1Step, const float* src2, int32_t src2Step, float* dst,
    int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiAdd_32f_C3IR(
    const float* src, int32_t srcStep, float* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiAdd_32f_C3R_L(
    const float* src1, int64_t src1Step, const float* src2, int64_t src2Step, float* dst,
    int64_t dstStep, const NuqSizeL* roiSize);
NUQI_API NuqStatus nuqiAdd_32f_C3IR_L(
    const float* src, int64_t srcStep, float* srcDst, int64_t srcDstStep, const NuqSizeL* roiSize);
NUQI_API NuqStatus nuqiAdd_32f_C4R(
    const float* src1, int32_t src1Step, const float* src2, int32_t src2Step, float* dst,
    int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiAdd_32f_C4IR(
    const float* src, int32_t srcStep, float* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiAdd_32f_C4R_L(
    const float* src1, int64_t src1Step, const float* src2, int64_t src2Step, float* dst,
    int64_t dstStep, const NuqSizeL* roiSize);
NUQI_API NuqStatus nuqiAdd_32f_C4IR_L(
    const float* src, int64_t srcStep, float* srcDst, int64_t srcDstStep, const NuqSizeL* roiSize);
/* Only the colours of dst are defined by this call. If dst is to carry the alpha of one of the
   sources, that channel has to be copied separately. */
NUQI_API NuqStatus nuqiAdd_32f_AC4R(
    const float* src1, int32_t src1Step, const float* src2, int32_t src2Step, float* dst,
    int32_t dstStep, NuqSize roiSize);
/* The exception for -0 matches IEEE arithmetic, in which -0 + 0 is +0, while any other number plus
   0 is unchanged. The two zeros compare equal, so the difference shows only in a comparison of
   bits, a test of the sign bit or a division by the element. */
NUQI_API NuqStatus nuqiAdd_32f_AC4IR(
    const float* src, int32_t srcStep, float* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiAdd_32f_AC4R_L(
    const float* src1, int64_t src1Step, const float* src2, int64_t src2Step, float* dst,
    int64_t dstStep, const NuqSizeL* roiSize);
/* The change from -0 to +0 in the fourth channel applies here too, because this is also an
   in-place 32f addition. A test that compares buffers byte by byte has to allow for it. */
NUQI_API NuqStatus nuqiAdd_32f_AC4IR_L(
    const float* src, int64_t srcStep, float* srcDst, int64_t srcDstStep, const NuqSizeL* roiSize);

/* The first image is the one subtracted, so the argument order is the reverse of the written
   expression. With src1 = 50 and src2 = 200 the result is 150; swapped, the exact result is -150
   and 0 is stored. Swapping the sources by mistake blanks an 8u result wherever the intended
   difference was positive. */
NUQI_API NuqStatus nuqiSub_8u_C1RSfs(
    const uint8_t* src1, int32_t src1Step, const uint8_t* src2, int32_t src2Step, uint8_t* dst,
    int32_t dstStep, NuqSize roiSize, int32_t scaleFactor);
/* Here srcDst takes the place of src2, which keeps the order of the three-pointer form: 200 in
   srcDst and 50 in src leave 150. For the opposite difference, src - srcDst, use the three-pointer
   form with srcDst as src1. */
NUQI_API NuqStatus nuqiSub_8u_C1IRSfs(
    const uint8_t* src, int32_t srcStep, uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
    int32_t scaleFactor);
/* For an absolute difference, call this form twice with the sources swapped, then add the two
   results with a scale factor of 0. For 50 and 200 the calls give 150 and 0, and their sum is 150.
   At least one of the two is always 0, so the final addition can't saturate. An in-place first
   call would overwrite an input that the second one needs. */
NUQI_API NuqStatus nuqiSub_8u_C1RSfs_L(
    const uint8_t* src1, int64_t src1Step, const uint8_t* src2, int64_t src2Step, uint8_t* dst,
    int64_t dstStep, const NuqSizeL* roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiSub_8u_C1IRSfs_L(
    const uint8_t* src, int64_t srcStep, uint8_t* srcDst, int64_t srcDstStep,
    const NuqSizeL* roiSize, int32_t scaleFactor);
/* The channels are independent, so each stops at 0 on its own. Subtracting (50, 50, 50) from (200,
   40, 60) with a scale factor of 0 gives (150, 0, 10), which changes the hue as well as the
   brightness. */
NUQI_API NuqStatus nuqiSub_8u_C3RSfs(
    const uint8_t* src1, int32_t src1Step, const uint8_t* src2, int32_t src2Step, uint8_t* dst,
    int32_t dstStep, NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiSub_8u_C3IRSfs(
    const uint8_t* src, int32_t srcStep, uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus nuqiSub_8u_C3RSfs_L(
    const uint8_t* src1, int64_t src1Step, const uint8_t* src2, int64_t src2Step, uint8_t* dst,
    int64_t dstStep, const NuqSizeL* roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiSub_8u_C3IRSfs_L(
    const uint8_t* src, int64_t srcStep, uint8_t* srcDst, int64_t srcDstStep,
    const NuqSizeL* roiSize, int32_t scaleFactor);
/* The fourth channel is subtracted too. Two opaque images with an alpha of 255 give an alpha of 0,
   so the difference is fully transparent if it is later composited by that alpha. The AC4 form
   avoids this. */
NUQI_API NuqStatus nuqiSub_8u_C4RSfs(
    const uint8_t* src1, int32_t src1Step, const uint8_t* src2, int32_t src2Step, uint8_t* dst,
    int32_t dstStep, NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiSub_8u_C4IRSfs(
    const uint8_t* src, int32_t srcStep, uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus nuqiSub_8u_C4RSfs_L(
    const uint8_t* src1, int64_t src1Step, const uint8_t* src2, int64_t src2Step, uint8_t* dst,
    int64_t dstStep, const NuqSizeL* roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiSub_8u_C4IRSfs_L(
    const uint8_t* src, int64_t srcStep, uint8_t* srcDst, int64_t srcDstStep,
    const NuqSizeL* roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiSub_8u_AC4RSfs(
    const uint8_t* src1, int32_t src1Step, const uint8_t* src2, int32_t src2Step, uint8_t* dst,
    int32_t dstStep, NuqSize roiSize, int32_t scaleFactor);
/* The alpha in srcDst is kept while the colours change. If the colours are premultiplied, they are
   still relative to that same alpha afterwards. */
NUQI_API NuqStatus nuqiSub_8u_AC4IRSfs(
    const uint8_t* src, int32_t srcStep, uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus nuqiSub_8u_AC4RSfs_L(
    const uint8_t* src1, int64_t src1Step, const uint8_t* src2, int64_t src2Step, uint8_t* dst,
    int64_t dstStep, const NuqSizeL* roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiSub_8u_AC4IRSfs_L(
    const uint8_t* src, int64_t srcStep, uint8_t* srcDst, int64_t srcDstStep,
    const NuqSizeL* roiSize, int32_t scaleFactor);

/* With a scale factor of 0 the only possible saturation is at 0, since no difference exceeds
   65535. Negative factors amplify small differences: with -4, a difference of 10 becomes 160, but
   one of 5000 reaches 80000 and stores 65535. */
NUQI_API NuqStatus nuqiSub_16u_C1RSfs(
    const uint16_t* src1, int32_t src1Step, const uint16_t* src2, int32_t src2Step, uint16_t* dst,
    int32_t dstStep, NuqSize roiSize, int32_t scaleFactor);
/* Subtracting an image and adding it back doesn't always restore srcDst. A value of 4 minus 10
   stores 0, and adding 10 then gives 10. Where the steps can be reordered, add first if the sums
   stay within 65535. */
NUQI_API NuqStatus nuqiSub_16u_C1IRSfs(
    const uint16_t* src, int32_t srcStep, uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus nuqiSub_16u_C1RSfs_L(
    const uint16_t* src1, int64_t src1Step, const uint16_t* src2, int64_t src2Step, uint16_t* dst,
    int64_t dstStep, const NuqSizeL* roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiSub_16u_C1IRSfs_L(
    const uint16_t* src, int64_t srcStep, uint16_t* srcDst, int64_t srcDstStep,
    const NuqSizeL* roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiSub_16u_C3RSfs(
    const uint16_t* src1, int32_t src1Step, const uint16_t* src2, int32_t src2Step, uint16_t* dst,
    int32_t dstStep, NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiSub_16u_C3IRSfs(
    const uint16_t* src, int32_t srcStep, uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus nuqiSub_16u_C3RSfs_L(
    const uint16_t* src1, int64_t src1Step, const uint16_t* src2, int64_t src2Step, uint16_t* dst,
    int64_t dstStep, const NuqSizeL* roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiSub_16u_C3IRSfs_L(
    const uint16_t* src, int64_t srcStep, uint16_t* srcDst, int64_t srcDstStep,
    const NuqSizeL* roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiSub_16u_C4RSfs(
    const uint16_t* src1, int32_t src1Step, const uint16_t* src2, int32_t src2Step, uint16_t* dst,
    int32_t dstStep, NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiSub_16u_C4IRSfs(
    const uint16_t* src, int32_t srcStep, uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus nuqiSub_16u_C4RSfs_L(
    const uint16_t* src1, int64_t src1Step, const uint16_t* src2, int64_t src2Step, uint16_t* dst,
    int64_t dstStep, const NuqSizeL* roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiSub_16u_C4IRSfs_L(
    const uint16_t* src, int64_t srcStep, uint16_t* srcDst, int64_t srcDstStep,
    const NuqSizeL* roiSize, int32_t scaleFactor);
/* A dst that starts as zeros keeps a fourth channel of 0, so a difference image meant for display
   usually needs its alpha set separately. */
NUQI_API NuqStatus nuqiSub_16u_AC4RSfs(
    const uint16_t* src1, int32_t src1Step, const uint16_t* src2, int32_t src2Step, uint16_t* dst,
    int32_t dstStep, NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiSub_16u_AC4IRSfs(
    const uint16_t* src, int32_t srcStep, uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus nuqiSub_16u_AC4RSfs_L(
    const uint16_t* src1, int64_t src1Step, const uint16_t* src2, int64_t src2Step, uint16_t* dst,
    int64_t dstStep, const NuqSizeL* roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiSub_16u_AC4IRSfs_L(
    const uint16_t* src, int64_t srcStep, uint16_t* srcDst, int64_t srcDstStep,
    const NuqSizeL* roiSize, int32_t scaleFactor);

/* Negative differences are kept, unlike in the unsigned forms: 50 - 200 stores -150. The
   swap-and-add method for absolute differences therefore fails here, because -150 + 150 is 0. */
NUQI_API NuqStatus nuqiSub_16s_C1RSfs(
    const int16_t* src1, int32_t src1Step, const int16_t* src2, int32_t src2Step, int16_t* dst,
    int32_t dstStep, NuqSize roiSize, int32_t scaleFactor);
/* Differences range from -65535 to 65535, so even a scale factor of 1 can saturate. 32767 minus
   -32768 gives 32767.5, which rounds to 32768 and is then limited to 32767. The rounding comes
   before the saturation, so the stored value stays in range. */
NUQI_API NuqStatus nuqiSub_16s_C1IRSfs(
    const int16_t* src, int32_t srcStep, int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus nuqiSub_16s_C1RSfs_L(
    const int16_t* src1, int64_t src1Step, const int16_t* src2, int64_t src2Step, int16_t* dst,
    int64_t dstStep, const NuqSizeL* roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiSub_16s_C1IRSfs_L(
    const int16_t* src, int64_t srcStep, int16_t* srcDst, int64_t srcDstStep,
    const NuqSizeL* roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiSub_16s_C3RSfs(
    const int16_t* src1, int32_t src1Step, const int16_t* src2, int32_t src2Step, int16_t* dst,
    int32_t dstStep, NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiSub_16s_C3IRSfs(
    const int16_t* src, int32_t srcStep, int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus nuqiSub_16s_C3RSfs_L(
    const int16_t* src1, int64_t src1Step, const int16_t* src2, int64_t src2Step, int16_t* dst,
    int64_t dstStep, const NuqSizeL* roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiSub_16s_C3IRSfs_L(
    const int16_t* src, int64_t srcStep, int16_t* srcDst, int64_t srcDstStep,
    const NuqSizeL* roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiSub_16s_C4RSfs(
    const int16_t* src1, int32_t src1Step, const int16_t* src2, int32_t src2Step, int16_t* dst,
    int32_t dstStep, NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiSub_16s_C4IRSfs(
    const int16_t* src, int32_t srcStep, int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus nuqiSub_16s_C4RSfs_L(
    const int16_t* src1, int64_t src1Step, const int16_t* src2, int64_t src2Step, int16_t* dst,
    int64_t dstStep, const NuqSizeL* roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiSub_16s_C4IRSfs_L(
    const int16_t* src, int64_t srcStep, int16_t* srcDst, int64_t srcDstStep,
    const NuqSizeL* roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiSub_16s_AC4RSfs(
    const int16_t* src1, int32_t src1Step, const int16_t* src2, int32_t src2Step, int16_t* dst,
    int32_t dstStep, NuqSize roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiSub_16s_AC4IRSfs(
    const int16_t* src, int32_t srcStep, int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
    int32_t scaleFactor);
NUQI_API NuqStatus nuqiSub_16s_AC4RSfs_L(
    const int16_t* src1, int64_t src1Step, const int16_t* src2, int64_t src2Step, int16_t* dst,
    int64_t dstStep, const NuqSizeL* roiSize, int32_t scaleFactor);
NUQI_API NuqStatus nuqiSub_16s_AC4IRSfs_L(
    const int16_t* src, int64_t srcStep, int16_t* srcDst, int64_t srcDstStep,
    const NuqSizeL* roiSize, int32_t scaleFactor);

/* The sign is kept and nothing stops at 0, so src1 = 0.75 and src2 = 0.5 give -0.25. As with the
   integer forms, src1 is what gets subtracted. */
NUQI_API NuqStatus nuqiSub_32f_C1R(
    const float* src1, int32_t src1Step, const float* src2, int32_t src2Step, float* dst,
    int32_t dstStep, NuqSize roiSize);
/* Adding src back may not restore srcDst exactly, because each step rounds to a float. 1 -
   16777216 gives -16777215, which is exact, but 0.25 - 16777216 rounds to -16777216, and adding
   16777216 then gives 0. */
NUQI_API NuqStatus nuqiSub_32f_C1IR(
    const float* src, int32_t srcStep, float* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiSub_32f_C1R_L(
    const float* src1, int64_t src1Step, const float* src2, int64_t src2Step, float* dst,
    int64_t dstStep, const NuqSizeL* roiSize);
NUQI_API NuqStatus nuqiSub_32f_C1IR_L(
    const float* src, int64_t srcStep, float* srcDst, int64_t srcDstStep, const NuqSizeL* roiSize);
NUQI_API NuqStatus nuqiSub_32f_C3R(
    const float* src1, int32_t src1Step, const float* src2, int32_t src2Step, float* dst,
    int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiSub_32f_C3IR(
    const float* src, int32_t srcStep, float* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiSub_32f_C3R_L(
    const float* src1, int64_t src1Step, const float* src2, int64_t src2Step, float* dst,
    int64_t dstStep, const NuqSizeL* roiSize);
NUQI_API NuqStatus nuqiSub_32f_C3IR_L(
    const float* src, int64_t srcStep, float* srcDst, int64_t srcDstStep, const NuqSizeL* roiSize);
NUQI_API NuqStatus nuqiSub_32f_C4R(
    const float* src1, int32_t src1Step, const float* src2, int32_t src2Step, float* dst,
    int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiSub_32f_C4IR(
    const float* src, int32_t srcStep, float* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiSub_32f_C4R_L(
    const float* src1, int64_t src1Step, const float* src2, int64_t src2Step, float* dst,
    int64_t dstStep, const NuqSizeL* roiSize);
NUQI_API NuqStatus nuqiSub_32f_C4IR_L(
    const float* src, int64_t srcStep, float* srcDst, int64_t srcDstStep, const NuqSizeL* roiSize);
NUQI_API NuqStatus nuqiSub_32f_AC4R(
    const float* src1, int32_t src1Step, const float* src2, int32_t src2Step, float* dst,
    int32_t dstStep, NuqSize roiSize);
/* Unlike the addition, this keeps a -0 in the fourth channel, in line with IEEE arithmetic, where
   -0 - 0 is -0. Replacing it with an in-place addition of a negated src would give the same
   colours but could change that sign bit. */
NUQI_API NuqStatus nuqiSub_32f_AC4IR(
    const float* src, int32_t srcStep, float* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiSub_32f_AC4R_L(
    const float* src1, int64_t src1Step, const float* src2, int64_t src2Step, float* dst,
    int64_t dstStep, const NuqSizeL* roiSize);
NUQI_API NuqStatus nuqiSub_32f_AC4IR_L(
    const float* src, int64_t srcStep, float* srcDst, int64_t srcDstStep, const NuqSizeL* roiSize);

#ifdef __cplusplus
}
#endif

#endif
