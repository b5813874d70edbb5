/* Bit shifts by constants, to the left (nuqiLShiftC) and to the right (nuqiRShiftC).
 *
 * C1 forms take a single count, C3 and C4 forms an array with one count per channel, and AC4 forms
 * an array of three. Any count is valid. Right shifts of signed elements are arithmetic: they
 * replicate the sign bit. AC4 forms leave the fourth channel of the destination unchanged. */
#ifndef NUQI_SHIFT_H
#define NUQI_SHIFT_H

#include <nuqi/types.h>

#ifdef __cplusplus
extern "C" {
#endif

/* Bits that leave the element are dropped, without saturation: 200 shifted by 1 gives 144.
   nuqiScaleC_8u with multiplier 2 gives 255 instead. */
NUQI_API NuqStatus nuqiLShiftC_8u_C1R(
    const uint8_t* src, int32_t srcStep, uint32_t counts, uint8_t* dst, int32_t dstStep,
    NuqSize roiSize);
/* The count comes first here, before the image, whereas the form with a separate source takes it
   after srcStep. */
NUQI_API NuqStatus
nuqiLShiftC_8u_C1IR(uint32_t counts, uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
/* counts[0] applies to the first element of each pixel, and so on. With counts 0, 1 and 2, the
   pixel (10, 10, 10) becomes (10, 20, 40). */
NUQI_API NuqStatus nuqiLShiftC_8u_C3R(
    const uint8_t* src, int32_t srcStep, const uint32_t* counts, uint8_t* dst, int32_t dstStep,
    NuqSize roiSize);
NUQI_API NuqStatus
nuqiLShiftC_8u_C3IR(const uint32_t* counts, uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
/* A count of 0 copies a channel. A fourth count of 0 thus carries alpha over from the source,
   which the AC4 form doesn't do. */
NUQI_API NuqStatus nuqiLShiftC_8u_C4R(
    const uint8_t* src, int32_t srcStep, const uint32_t* counts, uint8_t* dst, int32_t dstStep,
    NuqSize roiSize);
NUQI_API NuqStatus
nuqiLShiftC_8u_C4IR(const uint32_t* counts, uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
/* Reads just three counts. The fourth channel keeps what the destination held before, not the
   source's alpha, so a new destination needs it set separately. */
NUQI_API NuqStatus nuqiLShiftC_8u_AC4R(
    const uint8_t* src, int32_t srcStep, const uint32_t* counts, uint8_t* dst, int32_t dstStep,
    NuqSize roiSize);
NUQI_API NuqStatus
nuqiLShiftC_8u_AC4IR(const uint32_t* counts, uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize);

/* Also suits int16_t data, for which nuqiLShiftC has no form: a left shift moves the same bits for
   signed and unsigned elements. Only the pointers need a cast. */
NUQI_API NuqStatus nuqiLShiftC_16u_C1R(
    const uint16_t* src, int32_t srcStep, uint32_t counts, uint16_t* dst, int32_t dstStep,
    NuqSize roiSize);
NUQI_API NuqStatus
nuqiLShiftC_16u_C1IR(uint32_t counts, uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiLShiftC_16u_C3R(
    const uint16_t* src, int32_t srcStep, const uint32_t* counts, uint16_t* dst, int32_t dstStep,
    NuqSize roiSize);
NUQI_API NuqStatus
nuqiLShiftC_16u_C3IR(const uint32_t* counts, uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiLShiftC_16u_C4R(
    const uint16_t* src, int32_t srcStep, const uint32_t* counts, uint16_t* dst, int32_t dstStep,
    NuqSize roiSize);
NUQI_API NuqStatus
nuqiLShiftC_16u_C4IR(const uint32_t* counts, uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiLShiftC_16u_AC4R(
    const uint16_t* src, int32_t srcStep, const uint32_t* counts, uint16_t* dst, int32_t dstStep,
    NuqSize roiSize);
/* Here source and destination are the same image, so alpha simply stays as it is, and no separate
   step is needed to set it. */
NUQI_API NuqStatus nuqiLShiftC_16u_AC4IR(
    const uint32_t* counts, uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize);

/* The top bit is the sign, so large values can change sign: 1073741824 shifted by 1 gives
   -2147483648. Small negative values are multiplied as expected: -3 shifted by 2 gives -12. */
NUQI_API NuqStatus nuqiLShiftC_32s_C1R(
    const int32_t* src, int32_t srcStep, uint32_t counts, int32_t* dst, int32_t dstStep,
    NuqSize roiSize);
NUQI_API NuqStatus
nuqiLShiftC_32s_C1IR(uint32_t counts, int32_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiLShiftC_32s_C3R(
    const int32_t* src, int32_t srcStep, const uint32_t* counts, int32_t* dst, int32_t dstStep,
    NuqSize roiSize);
NUQI_API NuqStatus
nuqiLShiftC_32s_C3IR(const uint32_t* counts, int32_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiLShiftC_32s_C4R(
    const int32_t* src, int32_t srcStep, const uint32_t* counts, int32_t* dst, int32_t dstStep,
    NuqSize roiSize);
NUQI_API NuqStatus
nuqiLShiftC_32s_C4IR(const uint32_t* counts, int32_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiLShiftC_32s_AC4R(
    const int32_t* src, int32_t srcStep, const uint32_t* counts, int32_t* dst, int32_t dstStep,
    NuqSize roiSize);
NUQI_API NuqStatus
nuqiLShiftC_32s_AC4IR(const uint32_t* counts, int32_t* srcDst, int32_t srcDstStep, NuqSize roiSize);

/* Fills with zeros from the left and drops the remainder: 7 shifted by 1 gives 3, where
   nuqiScaleC_8u with multiplier 0.5 rounds 3.5 to 4. For int8_t data, the zeros would destroy the
   sign. */
NUQI_API NuqStatus nuqiRShiftC_8u_C1R(
    const uint8_t* src, int32_t srcStep, uint32_t counts, uint8_t* dst, int32_t dstStep,
    NuqSize roiSize);
NUQI_API NuqStatus
nuqiRShiftC_8u_C1IR(uint32_t counts, uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiRShiftC_8u_C3R(
    const uint8_t* src, int32_t srcStep, const uint32_t* counts, uint8_t* dst, int32_t dstStep,
    NuqSize roiSize);
NUQI_API NuqStatus
nuqiRShiftC_8u_C3IR(const uint32_t* counts, uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
/* Counts are independent, so channels of different depths can be handled in one call: counts 4, 4,
   4 and 0 turn (255, 128, 15, 255) into (15, 8, 0, 255). */
NUQI_API NuqStatus nuqiRShiftC_8u_C4R(
    const uint8_t* src, int32_t srcStep, const uint32_t* counts, uint8_t* dst, int32_t dstStep,
    NuqSize roiSize);
NUQI_API NuqStatus
nuqiRShiftC_8u_C4IR(const uint32_t* counts, uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiRShiftC_8u_AC4R(
    const uint8_t* src, int32_t srcStep, const uint32_t* counts, uint8_t* dst, int32_t dstStep,
    NuqSize roiSize);
NUQI_API NuqStatus
nuqiRShiftC_8u_AC4IR(const uint32_t* counts, uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize);

/* A count of 8 leaves the high byte, still in a 16-bit element: 65535 becomes 255. This isn't
   quite nuqiScale_16u8u, which divides by 257 and rounds: 129 gives 0 here but 1 there. */
NUQI_API NuqStatus nuqiRShiftC_16u_C1R(
    const uint16_t* src, int32_t srcStep, uint32_t counts, uint16_t* dst, int32_t dstStep,
    NuqSize roiSize);
NUQI_API NuqStatus
nuqiRShiftC_16u_C1IR(uint32_t counts, uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiRShiftC_16u_C3R(
    const uint16_t* src, int32_t srcStep, const uint32_t* counts, uint16_t* dst, int32_t dstStep,
    NuqSize roiSize);
NUQI_API NuqStatus
nuqiRShiftC_16u_C3IR(const uint32_t* counts, uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiRShiftC_16u_C4R(
    const uint16_t* src, int32_t srcStep, const uint32_t* counts, uint16_t* dst, int32_t dstStep,
    NuqSize roiSize);
NUQI_API NuqStatus
nuqiRShiftC_16u_C4IR(const uint32_t* counts, uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiRShiftC_16u_AC4R(
    const uint16_t* src, int32_t srcStep, const uint32_t* counts, uint16_t* dst, int32_t dstStep,
    NuqSize roiSize);
NUQI_API NuqStatus nuqiRShiftC_16u_AC4IR(
    const uint32_t* counts, uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize);

/* Rounds towards minus infinity, unlike division in C: -5 shifted by 1 gives -3, while -5 / 2 is
   -2. Hence -1 stays -1 for every count and never reaches 0. */
NUQI_API NuqStatus nuqiRShiftC_16s_C1R(
    const int16_t* src, int32_t srcStep, uint32_t counts, int16_t* dst, int32_t dstStep,
    NuqSize roiSize);
/* Two calls with counts 2 and 3 have the same effect as one with 5, since dropped bits don't
   influence the rest. */
NUQI_API NuqStatus
nuqiRShiftC_16s_C1IR(uint32_t counts, int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiRShiftC_16s_C3R(
    const int16_t* src, int32_t srcStep, const uint32_t* counts, int16_t* dst, int32_t dstStep,
    NuqSize roiSize);
NUQI_API NuqStatus
nuqiRShiftC_16s_C3IR(const uint32_t* counts, int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiRShiftC_16s_C4R(
    const int16_t* src, int32_t srcStep, const uint32_t* counts, int16_t* dst, int32_t dstStep,
    NuqSize roiSize);
NUQI_API NuqStatus
nuqiRShiftC_16s_C4IR(const uint32_t* counts, int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiRShiftC_16s_AC4R(
    const int16_t* src, int32_t srcStep, const uint32_t* counts, int16_t* dst, int32_t dstStep,
    NuqSize roiSize);
NUQI_API NuqStatus
nuqiRShiftC_16s_AC4IR(const uint32_t* counts, int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize);

/* Not suited to uint32_t data through a cast: from 2^31 on, the top bit would count as a sign and
   be replicated. For example, 0x80000000 shifted by 4 gives 0xF8000000, not 0x08000000. */
NUQI_API NuqStatus nuqiRShiftC_32s_C1R(
    const int32_t* src, int32_t srcStep, uint32_t counts, int32_t* dst, int32_t dstStep,
    NuqSize roiSize);
/* Undoes nuqiLShiftC_32s_C1IR with the same count only if no significant bits were lost: 5 becomes
   20 and 5 again with count 2. In the opposite order, the low bits are lost: 5 becomes 1, then 4. */
NUQI_API NuqStatus
nuqiRShiftC_32s_C1IR(uint32_t counts, int32_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiRShiftC_32s_C3R(
    const int32_t* src, int32_t srcStep, const uint32_t* counts, int32_t* dst, int32_t dstStep,
    NuqSize roiSize);
NUQI_API NuqStatus
nuqiRShiftC_32s_C3IR(const uint32_t* counts, int32_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiRShiftC_32s_C4R(
    const int32_t* src, int32_t srcStep, const uint32_t* counts, int32_t* dst, int32_t dstStep,
    NuqSize roiSize);
NUQI_API NuqStatus
nuqiRShiftC_32s_C4IR(const uint32_t* counts, int32_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
/* The sign is replicated in each of the three colour channels separately; bits never pass from one
   channel to the next. */
NUQI_API NuqStatus nuqiRShiftC_32s_AC4R(
    const int32_t* src, int32_t srcStep, const uint32_t* counts, int32_t* dst, int32_t dstStep,
    NuqSize roiSize);
NUQI_API NuqStatus
nuqiRShiftC_32s_AC4IR(const uint32_t* counts, int32_t* srcDst, int32_t srcDstStep, NuqSize roiSize);

#ifdef __cplusplus
}
#endif

#endif
