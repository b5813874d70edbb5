/* Bitwise logic.
 *
 *   nuqiAnd, nuqiOr, nuqiXor     between two images
 *   nuqiAndC, nuqiOrC, nuqiXorC  between an image and constants
 *   nuqiNot                      inverts every bit
 *
 * C1 forms take a single value, C3 and C4 forms an array with one value per channel, and AC4 forms
 * an array of three. AC4 forms leave the fourth channel of the destination unchanged. */
#ifndef NUQI_LOGIC_H
#define NUQI_LOGIC_H

#include <nuqi/types.h>

#ifdef __cplusplus
extern "C" {
#endif

/* A result bit is set only where both sources have it set: 0xCA and 0x6F give 0x4A. A mask of 0
   and 255 therefore blanks or keeps whole pixels, while a mask of 0 and 1 would leave just the
   lowest bit. Each image has its own step, so their rows may be spaced differently. */
NUQI_API NuqStatus nuqiAnd_8u_C1R(
    const uint8_t* src1, int32_t src1Step, const uint8_t* src2, int32_t src2Step, uint8_t* dst,
    int32_t dstStep, NuqSize roiSize);
/* srcDst is the second operand and also receives the result, so its old pixels are lost. The
   operation is commutative: it doesn't matter for the result which image is src, only which one is
   overwritten. */
NUQI_API NuqStatus nuqiAnd_8u_C1IR(
    const uint8_t* src, int32_t srcStep, uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
/* Channels don't mix: each one is combined with the same channel of the other image. A mask must
   therefore have three channels too, with its value repeated, such as 255, 255, 255 for a pixel to
   keep. */
NUQI_API NuqStatus nuqiAnd_8u_C3R(
    const uint8_t* src1, int32_t src1Step, const uint8_t* src2, int32_t src2Step, uint8_t* dst,
    int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiAnd_8u_C3IR(
    const uint8_t* src, int32_t srcStep, uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
/* The fourth channel is combined like the others. If it holds opacity, 0x80 and 0xFF give 0x80,
   and a 0 in either source gives 0. */
NUQI_API NuqStatus nuqiAnd_8u_C4R(
    const uint8_t* src1, int32_t src1Step, const uint8_t* src2, int32_t src2Step, uint8_t* dst,
    int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiAnd_8u_C4IR(
    const uint8_t* src, int32_t srcStep, uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
/* The fourth channel of neither source reaches dst. Fill it in dst before or after the call if dst
   is a new image, or it keeps whatever the memory held. */
NUQI_API NuqStatus nuqiAnd_8u_AC4R(
    const uint8_t* src1, int32_t src1Step, const uint8_t* src2, int32_t src2Step, uint8_t* dst,
    int32_t dstStep, NuqSize roiSize);
/* The fourth channel stays that of srcDst, so src can have any values there. */
NUQI_API NuqStatus nuqiAnd_8u_AC4IR(
    const uint8_t* src, int32_t srcStep, uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize);

/* Masks need all 16 bits set to keep an element. One widened from 8 bits, with 0x00FF, cuts 0x1234
   down to 0x0034. */
NUQI_API NuqStatus nuqiAnd_16u_C1R(
    const uint16_t* src1, int32_t src1Step, const uint16_t* src2, int32_t src2Step, uint16_t* dst,
    int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiAnd_16u_C1IR(
    const uint16_t* src, int32_t srcStep, uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiAnd_16u_C3R(
    const uint16_t* src1, int32_t src1Step, const uint16_t* src2, int32_t src2Step, uint16_t* dst,
    int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiAnd_16u_C3IR(
    const uint16_t* src, int32_t srcStep, uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
/* All four channels take part, so a mask that should keep the fourth needs 0xFFFF there as well. */
NUQI_API NuqStatus nuqiAnd_16u_C4R(
    const uint16_t* src1, int32_t src1Step, const uint16_t* src2, int32_t src2Step, uint16_t* dst,
    int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiAnd_16u_C4IR(
    const uint16_t* src, int32_t srcStep, uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiAnd_16u_AC4R(
    const uint16_t* src1, int32_t src1Step, const uint16_t* src2, int32_t src2Step, uint16_t* dst,
    int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiAnd_16u_AC4IR(
    const uint16_t* src, int32_t srcStep, uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize);

/* Works on the two's complement bits, including the sign: -6 and 3 give 2. The result is negative
   only where both elements are. A mask element of -1 has every bit set and keeps the other value. */
NUQI_API NuqStatus nuqiAnd_32s_C1R(
    const int32_t* src1, int32_t src1Step, const int32_t* src2, int32_t src2Step, int32_t* dst,
    int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiAnd_32s_C1IR(
    const int32_t* src, int32_t srcStep, int32_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiAnd_32s_C3R(
    const int32_t* src1, int32_t src1Step, const int32_t* src2, int32_t src2Step, int32_t* dst,
    int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiAnd_32s_C3IR(
    const int32_t* src, int32_t srcStep, int32_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiAnd_32s_C4R(
    const int32_t* src1, int32_t src1Step, const int32_t* src2, int32_t src2Step, int32_t* dst,
    int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiAnd_32s_C4IR(
    const int32_t* src, int32_t srcStep, int32_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
/* A mask for this form needs -1 in the first three channels to keep a pixel. Its fourth can be
   left unset, as it has no effect on dst. */
NUQI_API NuqStatus nuqiAnd_32s_AC4R(
    const int32_t* src1, int32_t src1Step, const int32_t* src2, int32_t src2Step, int32_t* dst,
    int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiAnd_32s_AC4IR(
    const int32_t* src, int32_t srcStep, int32_t* srcDst, int32_t srcDstStep, NuqSize roiSize);

/* A bit is set where either source has it: 0xCA and 0x25 give 0xEF. This isn't a saturated sum:
   200 and 100 give 236, not 255. With masks of 0 and 255, the result is their union. */
NUQI_API NuqStatus nuqiOr_8u_C1R(
    const uint8_t* src1, int32_t src1Step, const uint8_t* src2, int32_t src2Step, uint8_t* dst,
    int32_t dstStep, NuqSize roiSize);
/* Repeated calls with different src images collect their bits in srcDst. Start with zeros there,
   since bits that are set once stay set. */
NUQI_API NuqStatus nuqiOr_8u_C1IR(
    const uint8_t* src, int32_t srcStep, uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiOr_8u_C3R(
    const uint8_t* src1, int32_t src1Step, const uint8_t* src2, int32_t src2Step, uint8_t* dst,
    int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiOr_8u_C3IR(
    const uint8_t* src, int32_t srcStep, uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
/* A fourth channel of 255 in either source gives 255, so the result is opaque where one of the two
   is, if the channel holds opacity. */
NUQI_API NuqStatus nuqiOr_8u_C4R(
    const uint8_t* src1, int32_t src1Step, const uint8_t* src2, int32_t src2Step, uint8_t* dst,
    int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiOr_8u_C4IR(
    const uint8_t* src, int32_t srcStep, uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
/* Prepare the fourth channel of dst separately. Here it isn't the union of the sources' fourth
   channels, as it would be with the C4 form. */
NUQI_API NuqStatus nuqiOr_8u_AC4R(
    const uint8_t* src1, int32_t src1Step, const uint8_t* src2, int32_t src2Step, uint8_t* dst,
    int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiOr_8u_AC4IR(
    const uint8_t* src, int32_t srcStep, uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize);

/* Can join fields that occupy different bits: 0x1200 and 0x0034 give 0x1234. The result equals the
   sum only while no bit is set in both sources. */
NUQI_API NuqStatus nuqiOr_16u_C1R(
    const uint16_t* src1, int32_t src1Step, const uint16_t* src2, int32_t src2Step, uint16_t* dst,
    int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiOr_16u_C1IR(
    const uint16_t* src, int32_t srcStep, uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiOr_16u_C3R(
    const uint16_t* src1, int32_t src1Step, const uint16_t* src2, int32_t src2Step, uint16_t* dst,
    int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiOr_16u_C3IR(
    const uint16_t* src, int32_t srcStep, uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiOr_16u_C4R(
    const uint16_t* src1, int32_t src1Step, const uint16_t* src2, int32_t src2Step, uint16_t* dst,
    int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiOr_16u_C4IR(
    const uint16_t* src, int32_t srcStep, uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiOr_16u_AC4R(
    const uint16_t* src1, int32_t src1Step, const uint16_t* src2, int32_t src2Step, uint16_t* dst,
    int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiOr_16u_AC4IR(
    const uint16_t* src, int32_t srcStep, uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize);

/* The result is negative where either element is, as the sign bit is combined too: -8 and 5 give
   -3. */
NUQI_API NuqStatus nuqiOr_32s_C1R(
    const int32_t* src1, int32_t src1Step, const int32_t* src2, int32_t src2Step, int32_t* dst,
    int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiOr_32s_C1IR(
    const int32_t* src, int32_t srcStep, int32_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiOr_32s_C3R(
    const int32_t* src1, int32_t src1Step, const int32_t* src2, int32_t src2Step, int32_t* dst,
    int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiOr_32s_C3IR(
    const int32_t* src, int32_t srcStep, int32_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiOr_32s_C4R(
    const int32_t* src1, int32_t src1Step, const int32_t* src2, int32_t src2Step, int32_t* dst,
    int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiOr_32s_C4IR(
    const int32_t* src, int32_t srcStep, int32_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
/* Overwrites three channels of dst and skips the fourth, so dst must be a complete four-channel
   image, not one with three channels. */
NUQI_API NuqStatus nuqiOr_32s_AC4R(
    const int32_t* src1, int32_t src1Step, const int32_t* src2, int32_t src2Step, int32_t* dst,
    int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiOr_32s_AC4IR(
    const int32_t* src, int32_t srcStep, int32_t* srcDst, int32_t srcDstStep, NuqSize roiSize);

/* A bit is set where the sources differ: 0xCA and 0x6F give 0xA5. Equal pixels give 0, so any
   other value marks a change, but its size says little about the distance: 127 and 128 give 255. */
NUQI_API NuqStatus nuqiXor_8u_C1R(
    const uint8_t* src1, int32_t src1Step, const uint8_t* src2, int32_t src2Step, uint8_t* dst,
    int32_t dstStep, NuqSize roiSize);
/* A second call with the same src restores srcDst: 0xCA becomes 0xA5 with 0x6F, and 0xCA again.
   This needs src to be unchanged between the calls. */
NUQI_API NuqStatus nuqiXor_8u_C1IR(
    const uint8_t* src, int32_t srcStep, uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiXor_8u_C3R(
    const uint8_t* src1, int32_t src1Step, const uint8_t* src2, int32_t src2Step, uint8_t* dst,
    int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiXor_8u_C3IR(
    const uint8_t* src, int32_t srcStep, uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
/* Equal fourth channels cancel out: two opaque images, with 255 in both, give 0 there. Use the AC4
   form where the opacity must survive. */
NUQI_API NuqStatus nuqiXor_8u_C4R(
    const uint8_t* src1, int32_t src1Step, const uint8_t* src2, int32_t src2Step, uint8_t* dst,
    int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiXor_8u_C4IR(
    const uint8_t* src, int32_t srcStep, uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiXor_8u_AC4R(
    const uint8_t* src1, int32_t src1Step, const uint8_t* src2, int32_t src2Step, uint8_t* dst,
    int32_t dstStep, NuqSize roiSize);
/* Two calls with the same src restore the first three channels, and the fourth never changes. */
NUQI_API NuqStatus nuqiXor_8u_AC4IR(
    const uint8_t* src, int32_t srcStep, uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize);

/* Compares all 16 bits at once: 0x8000 and 0x7FFF give 0xFFFF, although the two values are
   neighbours. */
NUQI_API NuqStatus nuqiXor_16u_C1R(
    const uint16_t* src1, int32_t src1Step, const uint16_t* src2, int32_t src2Step, uint16_t* dst,
    int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiXor_16u_C1IR(
    const uint16_t* src, int32_t srcStep, uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiXor_16u_C3R(
    const uint16_t* src1, int32_t src1Step, const uint16_t* src2, int32_t src2Step, uint16_t* dst,
    int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiXor_16u_C3IR(
    const uint16_t* src, int32_t srcStep, uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiXor_16u_C4R(
    const uint16_t* src1, int32_t src1Step, const uint16_t* src2, int32_t src2Step, uint16_t* dst,
    int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiXor_16u_C4IR(
    const uint16_t* src, int32_t srcStep, uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiXor_16u_AC4R(
    const uint16_t* src1, int32_t src1Step, const uint16_t* src2, int32_t src2Step, uint16_t* dst,
    int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiXor_16u_AC4IR(
    const uint16_t* src, int32_t srcStep, uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize);

/* The result is negative where exactly one of the elements is: -6 and 3 give -7. Equal elements
   give 0, whatever their sign. */
NUQI_API NuqStatus nuqiXor_32s_C1R(
    const int32_t* src1, int32_t src1Step, const int32_t* src2, int32_t src2Step, int32_t* dst,
    int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiXor_32s_C1IR(
    const int32_t* src, int32_t srcStep, int32_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiXor_32s_C3R(
    const int32_t* src1, int32_t src1Step, const int32_t* src2, int32_t src2Step, int32_t* dst,
    int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiXor_32s_C3IR(
    const int32_t* src, int32_t srcStep, int32_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiXor_32s_C4R(
    const int32_t* src1, int32_t src1Step, const int32_t* src2, int32_t src2Step, int32_t* dst,
    int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiXor_32s_C4IR(
    const int32_t* src, int32_t srcStep, int32_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiXor_32s_AC4R(
    const int32_t* src1, int32_t src1Step, const int32_t* src2, int32_t src2Step, int32_t* dst,
    int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiXor_32s_AC4IR(
    const int32_t* src, int32_t srcStep, int32_t* srcDst, int32_t srcDstStep, NuqSize roiSize);

/* Clears the bits that aren't set in value: 0xF0 turns 0xB7 into 0xB0, which leaves 16 different
   levels. The argument is converted to 8 bits without an error, so 0x1F0 acts as 0xF0. */
NUQI_API NuqStatus nuqiAndC_8u_C1R(
    const uint8_t* src, int32_t srcStep, uint8_t value, uint8_t* dst, int32_t dstStep,
    NuqSize roiSize);
/* The constant comes first here, before the image, while the forms with a separate destination
   take it after the source and its step. */
NUQI_API NuqStatus
nuqiAndC_8u_C1IR(uint8_t value, uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
/* value[0] belongs to the first channel in memory: 255, 0, 255 clears the second channel and keeps
   the others. A literal 0 compiles as this argument, but is a null pointer and not a constant of
   zero. */
NUQI_API NuqStatus nuqiAndC_8u_C3R(
    const uint8_t* src, int32_t srcStep, const uint8_t* value, uint8_t* dst, int32_t dstStep,
    NuqSize roiSize);
NUQI_API NuqStatus
nuqiAndC_8u_C3IR(const uint8_t* value, uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
/* The array must have four elements, since the fourth channel has its own constant: 255, 255, 255,
   0 clears just that one. */
NUQI_API NuqStatus nuqiAndC_8u_C4R(
    const uint8_t* src, int32_t srcStep, const uint8_t* value, uint8_t* dst, int32_t dstStep,
    NuqSize roiSize);
NUQI_API NuqStatus
nuqiAndC_8u_C4IR(const uint8_t* value, uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
/* Three constants are enough. A longer array for the C4 form can be passed as well, but its fourth
   value doesn't change the image. */
NUQI_API NuqStatus nuqiAndC_8u_AC4R(
    const uint8_t* src, int32_t srcStep, const uint8_t* value, uint8_t* dst, int32_t dstStep,
    NuqSize roiSize);
NUQI_API NuqStatus
nuqiAndC_8u_AC4IR(const uint8_t* value, uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize);

/* Constants must cover the high byte, too: 0xFFF0 turns 0x1237 into 0x1230, whereas 0xF0 gives
   0x0030. */
NUQI_API NuqStatus nuqiAndC_16u_C1R(
    const uint16_t* src, int32_t srcStep, uint16_t value, uint16_t* dst, int32_t dstStep,
    NuqSize roiSize);
NUQI_API NuqStatus
nuqiAndC_16u_C1IR(uint16_t value, uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiAndC_16u_C3R(
    const uint16_t* src, int32_t srcStep, const uint16_t* value, uint16_t* dst, int32_t dstStep,
    NuqSize roiSize);
NUQI_API NuqStatus
nuqiAndC_16u_C3IR(const uint16_t* value, uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiAndC_16u_C4R(
    const uint16_t* src, int32_t srcStep, const uint16_t* value, uint16_t* dst, int32_t dstStep,
    NuqSize roiSize);
NUQI_API NuqStatus
nuqiAndC_16u_C4IR(const uint16_t* value, uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiAndC_16u_AC4R(
    const uint16_t* src, int32_t srcStep, const uint16_t* value, uint16_t* dst, int32_t dstStep,
    NuqSize roiSize);
NUQI_API NuqStatus
nuqiAndC_16u_AC4IR(const uint16_t* value, uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize);

/* With a negative power of two, elements are rounded down to a multiple of it: -16 turns 37 into
   32, and -37 into -48. Integer division would round the latter towards zero, to -32. */
NUQI_API NuqStatus nuqiAndC_32s_C1R(
    const int32_t* src, int32_t srcStep, int32_t value, int32_t* dst, int32_t dstStep,
    NuqSize roiSize);
NUQI_API NuqStatus
nuqiAndC_32s_C1IR(int32_t value, int32_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiAndC_32s_C3R(
    const int32_t* src, int32_t srcStep, const int32_t* value, int32_t* dst, int32_t dstStep,
    NuqSize roiSize);
NUQI_API NuqStatus
nuqiAndC_32s_C3IR(const int32_t* value, int32_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiAndC_32s_C4R(
    const int32_t* src, int32_t srcStep, const int32_t* value, int32_t* dst, int32_t dstStep,
    NuqSize roiSize);
NUQI_API NuqStatus
nuqiAndC_32s_C4IR(const int32_t* value, int32_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
/* The constants are signed: -1 keeps a channel and 0 clears it. To clear the sign bit alone, use
   0x7FFFFFFF. */
NUQI_API NuqStatus nuqiAndC_32s_AC4R(
    const int32_t* src, int32_t srcStep, const int32_t* value, int32_t* dst, int32_t dstStep,
    NuqSize roiSize);
NUQI_API NuqStatus
nuqiAndC_32s_AC4IR(const int32_t* value, int32_t* srcDst, int32_t srcDstStep, NuqSize roiSize);

/* Sets the bits of value in every pixel: 0x0F turns 0xB0 into 0xBF. 0 changes nothing, and 255
   makes all pixels 255. Results are never smaller than the pixel or the constant. */
NUQI_API NuqStatus nuqiOrC_8u_C1R(
    const uint8_t* src, int32_t srcStep, uint8_t value, uint8_t* dst, int32_t dstStep,
    NuqSize roiSize);
NUQI_API NuqStatus
nuqiOrC_8u_C1IR(uint8_t value, uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiOrC_8u_C3R(
    const uint8_t* src, int32_t srcStep, const uint8_t* value, uint8_t* dst, int32_t dstStep,
    NuqSize roiSize);
NUQI_API NuqStatus
nuqiOrC_8u_C3IR(const uint8_t* value, uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
/* 0, 0, 0, 255 copies the first three channels and sets the fourth to 255, which makes an image
   opaque if that channel holds opacity. */
NUQI_API NuqStatus nuqiOrC_8u_C4R(
    const uint8_t* src, int32_t srcStep, const uint8_t* value, uint8_t* dst, int32_t dstStep,
    NuqSize roiSize);
/* With 0, 0, 0, 255, fills the fourth channel in place and keeps the other three. */
NUQI_API NuqStatus
nuqiOrC_8u_C4IR(const uint8_t* value, uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiOrC_8u_AC4R(
    const uint8_t* src, int32_t srcStep, const uint8_t* value, uint8_t* dst, int32_t dstStep,
    NuqSize roiSize);
NUQI_API NuqStatus
nuqiOrC_8u_AC4IR(const uint8_t* value, uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize);

/* Differs from an addition where bits are already set: 0x8000 turns 0x1234 into 0x9234, but leaves
   0x9234 as it is. */
NUQI_API NuqStatus nuqiOrC_16u_C1R(
    const uint16_t* src, int32_t srcStep, uint16_t value, uint16_t* dst, int32_t dstStep,
    NuqSize roiSize);
NUQI_API NuqStatus
nuqiOrC_16u_C1IR(uint16_t value, uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiOrC_16u_C3R(
    const uint16_t* src, int32_t srcStep, const uint16_t* value, uint16_t* dst, int32_t dstStep,
    NuqSize roiSize);
NUQI_API NuqStatus
nuqiOrC_16u_C3IR(const uint16_t* value, uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiOrC_16u_C4R(
    const uint16_t* src, int32_t srcStep, const uint16_t* value, uint16_t* dst, int32_t dstStep,
    NuqSize roiSize);
NUQI_API NuqStatus
nuqiOrC_16u_C4IR(const uint16_t* value, uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiOrC_16u_AC4R(
    const uint16_t* src, int32_t srcStep, const uint16_t* value, uint16_t* dst, int32_t dstStep,
    NuqSize roiSize);
NUQI_API NuqStatus
nuqiOrC_16u_AC4IR(const uint16_t* value, uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize);

/* 1 makes every element odd, upwards for negative ones too: 6 becomes 7, and -6 becomes -5. A
   constant with the sign bit set makes all results negative. */
NUQI_API NuqStatus nuqiOrC_32s_C1R(
    const int32_t* src, int32_t srcStep, int32_t value, int32_t* dst, int32_t dstStep,
    NuqSize roiSize);
NUQI_API NuqStatus
nuqiOrC_32s_C1IR(int32_t value, int32_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiOrC_32s_C3R(
    const int32_t* src, int32_t srcStep, const int32_t* value, int32_t* dst, int32_t dstStep,
    NuqSize roiSize);
NUQI_API NuqStatus
nuqiOrC_32s_C3IR(const int32_t* value, int32_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiOrC_32s_C4R(
    const int32_t* src, int32_t srcStep, const int32_t* value, int32_t* dst, int32_t dstStep,
    NuqSize roiSize);
NUQI_API NuqStatus
nuqiOrC_32s_C4IR(const int32_t* value, int32_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
/* Zero is the neutral constant here, not -1 as with nuqiAndC: 0, 0, -1 leaves two channels as they
   are and sets all bits of the third. */
NUQI_API NuqStatus nuqiOrC_32s_AC4R(
    const int32_t* src, int32_t srcStep, const int32_t* value, int32_t* dst, int32_t dstStep,
    NuqSize roiSize);
NUQI_API NuqStatus
nuqiOrC_32s_AC4IR(const int32_t* value, int32_t* srcDst, int32_t srcDstStep, NuqSize roiSize);

/* Inverts the bits that are set in value. 0x80 converts between unsigned pixels and signed ones
   with an offset of 128: 200 becomes 72, and 100 becomes 0xE4, which is -28 as a signed byte. */
NUQI_API NuqStatus nuqiXorC_8u_C1R(
    const uint8_t* src, int32_t srcStep, uint8_t value, uint8_t* dst, int32_t dstStep,
    NuqSize roiSize);
/* The same call again undoes the change, since inverting a bit twice restores it. */
NUQI_API NuqStatus
nuqiXorC_8u_C1IR(uint8_t value, uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiXorC_8u_C3R(
    const uint8_t* src, int32_t srcStep, const uint8_t* value, uint8_t* dst, int32_t dstStep,
    NuqSize roiSize);
NUQI_API NuqStatus
nuqiXorC_8u_C3IR(const uint8_t* value, uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
/* 255, 255, 255, 0 inverts three channels and copies the fourth from src. The AC4 form of nuqiNot
   inverts the same three, but keeps the fourth that dst already had. */
NUQI_API NuqStatus nuqiXorC_8u_C4R(
    const uint8_t* src, int32_t srcStep, const uint8_t* value, uint8_t* dst, int32_t dstStep,
    NuqSize roiSize);
NUQI_API NuqStatus
nuqiXorC_8u_C4IR(const uint8_t* value, uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiXorC_8u_AC4R(
    const uint8_t* src, int32_t srcStep, const uint8_t* value, uint8_t* dst, int32_t dstStep,
    NuqSize roiSize);
NUQI_API NuqStatus
nuqiXorC_8u_AC4IR(const uint8_t* value, uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize);

/* nuqiNot has only 8u forms. For 16u, a constant of 0xFFFF does the same: v becomes 65535 - v, so
   1000 becomes 64535. 0xFF would invert just the low byte. */
NUQI_API NuqStatus nuqiXorC_16u_C1R(
    const uint16_t* src, int32_t srcStep, uint16_t value, uint16_t* dst, int32_t dstStep,
    NuqSize roiSize);
NUQI_API NuqStatus
nuqiXorC_16u_C1IR(uint16_t value, uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiXorC_16u_C3R(
    const uint16_t* src, int32_t srcStep, const uint16_t* value, uint16_t* dst, int32_t dstStep,
    NuqSize roiSize);
NUQI_API NuqStatus
nuqiXorC_16u_C3IR(const uint16_t* value, uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiXorC_16u_C4R(
    const uint16_t* src, int32_t srcStep, const uint16_t* value, uint16_t* dst, int32_t dstStep,
    NuqSize roiSize);
NUQI_API NuqStatus
nuqiXorC_16u_C4IR(const uint16_t* value, uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiXorC_16u_AC4R(
    const uint16_t* src, int32_t srcStep, const uint16_t* value, uint16_t* dst, int32_t dstStep,
    NuqSize roiSize);
NUQI_API NuqStatus
nuqiXorC_16u_AC4IR(const uint16_t* value, uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize);

/* A constant of -1 inverts every bit, which turns v into -v - 1: 5 becomes -6, and 0 becomes -1.
   Unlike a negation, this can't overflow, even for the smallest integer. */
NUQI_API NuqStatus nuqiXorC_32s_C1R(
    const int32_t* src, int32_t srcStep, int32_t value, int32_t* dst, int32_t dstStep,
    NuqSize roiSize);
NUQI_API NuqStatus
nuqiXorC_32s_C1IR(int32_t value, int32_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiXorC_32s_C3R(
    const int32_t* src, int32_t srcStep, const int32_t* value, int32_t* dst, int32_t dstStep,
    NuqSize roiSize);
NUQI_API NuqStatus
nuqiXorC_32s_C3IR(const int32_t* value, int32_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiXorC_32s_C4R(
    const int32_t* src, int32_t srcStep, const int32_t* value, int32_t* dst, int32_t dstStep,
    NuqSize roiSize);
NUQI_API NuqStatus
nuqiXorC_32s_C4IR(const int32_t* value, int32_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
/* Pass -1 for each channel to invert and 0 for each to copy from src. The fourth channel can't be
   copied this way. */
NUQI_API NuqStatus nuqiXorC_32s_AC4R(
    const int32_t* src, int32_t srcStep, const int32_t* value, int32_t* dst, int32_t dstStep,
    NuqSize roiSize);
NUQI_API NuqStatus
nuqiXorC_32s_AC4IR(const int32_t* value, int32_t* srcDst, int32_t srcDstStep, NuqSize roiSize);

/* For unsigned bytes, inverting the bits is the same as 255 - v: 200 becomes 55. This gives the
   negative of an image, or swaps the two values of a mask of 0 and 255. A mask of 0 and 1 becomes
   255 and 254 instead. */
NUQI_API NuqStatus
nuqiNot_8u_C1R(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize);
/* A second call restores the image, so no copy is needed for a temporary inversion. */
NUQI_API NuqStatus nuqiNot_8u_C1IR(uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus
nuqiNot_8u_C3R(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiNot_8u_C3IR(uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
/* Inverts the fourth channel as well: where it holds opacity, opaque pixels become transparent, as
   255 turns into 0. */
NUQI_API NuqStatus
nuqiNot_8u_C4R(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiNot_8u_C4IR(uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
/* Only three channels of src are used. If dst should have the fourth channel of src, copy it
   separately. */
NUQI_API NuqStatus nuqiNot_8u_AC4R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize);
/* Makes a negative that keeps its fourth channel: 10, 20, 30, 255 becomes 245, 235, 225, 255. */
NUQI_API NuqStatus nuqiNot_8u_AC4IR(uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize);

#ifdef __cplusplus
}
#endif

#endif
