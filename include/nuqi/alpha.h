/* Alpha compositing, multiplication by alpha, and colour keys.
 *
 *   nuqiAlphaComp          the first image over, in, out of ... the second, by their pixels' alphas
 *   nuqiAlphaCompC         the same with one alpha for each image
 *   nuqiAlphaCompColorKey  the same, but the second image where the first has the key's colour
 *   nuqiCompColorKey       the first image, but the second where the first has the key's colour
 *   nuqiAlphaPremul        colours times the alpha of their pixel, which is copied
 *   nuqiAlphaPremulC       colours times one alpha, which AC4 and AP4 also store
 *
 * With colours a and b that are multiplied by their alphas A and B already:
 *
 *   nuqiAlphaOver  a + b * (1 - A)        nuqiAlphaAtop  a * B + b * (1 - A)
 *   nuqiAlphaIn    a * B                  nuqiAlphaXor   a * (1 - B) + b * (1 - A)
 *   nuqiAlphaOut   a * (1 - B)            nuqiAlphaPlus  a + b
 *
 * These operations multiply the colours themselves; those that end in Premultiplied take them as
 * they are. All results are colours multiplied by their alpha; 32f sums can pass 1. Integers are
 * rounded to the nearest, but very close to a half either way. To take alpha out again, spread it
 * over all channels with nuqiSwapChannels, and divide by it with nuqiDiv's AC4 form and a scale
 * factor of -8, for 16u of -16; results can be 1 too large, and an 8u alpha of 10 leaves only 11
 * steps of a colour.
 *
 * The largest value of an integer type is an alpha of 1; 32f alphas go from 0 to 1. AC4 has alpha
 * as fourth channel, AP4 as fourth plane, and AC1 images are nothing but alphas. nuqiAlphaComp also
 * writes the result's alpha. nuqiAlphaCompC and nuqiAlphaCompColorKey leave the fourth channel of
 * AC4 and AP4 as it is; in C4 it is a colour like the others.
 *
 * To blend a picture with alpha into one without, such as a logo into a C3 frame, give that region
 * an alpha of 1 with nuqiSwapChannels' form C3C4, and take it out again with C4C3.
 *
 * nuqiAlphaCompColorKey takes none of the Premultiplied operations. Its key has four entries, which
 * must all match; the result is then the second image's colours as they are.
 *
 * In place, the image that is overwritten is the second one. Steps may be negative, but not in
 * nuqiCompColorKey. */
#ifndef NUQI_ALPHA_H
#define NUQI_ALPHA_H

#include <nuqi/types.h>

#ifdef __cplusplus
extern "C" {
#endif

NUQI_API NuqStatus nuqiAlphaComp_8u_AC1R(
    const uint8_t* src1, int32_t src1Step, const uint8_t* src2, int32_t src2Step, uint8_t* dst,
    int32_t dstStep, NuqSize roiSize, NuqAlphaOp alphaOp);
NUQI_API NuqStatus nuqiAlphaComp_8u_AC4R(
    const uint8_t* src1, int32_t src1Step, const uint8_t* src2, int32_t src2Step, uint8_t* dst,
    int32_t dstStep, NuqSize roiSize, NuqAlphaOp alphaOp);
NUQI_API NuqStatus nuqiAlphaComp_8u_AC4IR(
    const uint8_t* src, int32_t srcStep, uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
    NuqAlphaOp alphaOp);
NUQI_API NuqStatus nuqiAlphaComp_8u_AP4R(
    const uint8_t* const src1[4], int32_t src1Step, const uint8_t* const src2[4], int32_t src2Step,
    uint8_t* const dst[4], int32_t dstStep, NuqSize roiSize, NuqAlphaOp alphaOp);
NUQI_API NuqStatus nuqiAlphaComp_8u_AP4IR(
    const uint8_t* const src[4], int32_t srcStep, uint8_t* const srcDst[4], int32_t srcDstStep,
    NuqSize roiSize, NuqAlphaOp alphaOp);

NUQI_API NuqStatus nuqiAlphaComp_16u_AC1R(
    const uint16_t* src1, int32_t src1Step, const uint16_t* src2, int32_t src2Step, uint16_t* dst,
    int32_t dstStep, NuqSize roiSize, NuqAlphaOp alphaOp);
NUQI_API NuqStatus nuqiAlphaComp_16u_AC4R(
    const uint16_t* src1, int32_t src1Step, const uint16_t* src2, int32_t src2Step, uint16_t* dst,
    int32_t dstStep, NuqSize roiSize, NuqAlphaOp alphaOp);
NUQI_API NuqStatus nuqiAlphaComp_16u_AC4IR(
    const uint16_t* src, int32_t srcStep, uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
    NuqAlphaOp alphaOp);
NUQI_API NuqStatus nuqiAlphaComp_16u_AP4R(
    const uint16_t* const src1[4], int32_t src1Step, const uint16_t* const src2[4],
    int32_t src2Step, uint16_t* const dst[4], int32_t dstStep, NuqSize roiSize, NuqAlphaOp alphaOp);
NUQI_API NuqStatus nuqiAlphaComp_16u_AP4IR(
    const uint16_t* const src[4], int32_t srcStep, uint16_t* const srcDst[4], int32_t srcDstStep,
    NuqSize roiSize, NuqAlphaOp alphaOp);

NUQI_API NuqStatus nuqiAlphaComp_16s_AC1R(
    const int16_t* src1, int32_t src1Step, const int16_t* src2, int32_t src2Step, int16_t* dst,
    int32_t dstStep, NuqSize roiSize, NuqAlphaOp alphaOp);
NUQI_API NuqStatus nuqiAlphaComp_16s_AC4R(
    const int16_t* src1, int32_t src1Step, const int16_t* src2, int32_t src2Step, int16_t* dst,
    int32_t dstStep, NuqSize roiSize, NuqAlphaOp alphaOp);
NUQI_API NuqStatus nuqiAlphaComp_16s_AC4IR(
    const int16_t* src, int32_t srcStep, int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
    NuqAlphaOp alphaOp);

NUQI_API NuqStatus nuqiAlphaComp_32u_AC1R(
    const uint32_t* src1, int32_t src1Step, const uint32_t* src2, int32_t src2Step, uint32_t* dst,
    int32_t dstStep, NuqSize roiSize, NuqAlphaOp alphaOp);
NUQI_API NuqStatus nuqiAlphaComp_32u_AC4R(
    const uint32_t* src1, int32_t src1Step, const uint32_t* src2, int32_t src2Step, uint32_t* dst,
    int32_t dstStep, NuqSize roiSize, NuqAlphaOp alphaOp);
NUQI_API NuqStatus nuqiAlphaComp_32u_AC4IR(
    const uint32_t* src, int32_t srcStep, uint32_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
    NuqAlphaOp alphaOp);

NUQI_API NuqStatus nuqiAlphaComp_32s_AC1R(
    const int32_t* src1, int32_t src1Step, const int32_t* src2, int32_t src2Step, int32_t* dst,
    int32_t dstStep, NuqSize roiSize, NuqAlphaOp alphaOp);
NUQI_API NuqStatus nuqiAlphaComp_32s_AC4R(
    const int32_t* src1, int32_t src1Step, const int32_t* src2, int32_t src2Step, int32_t* dst,
    int32_t dstStep, NuqSize roiSize, NuqAlphaOp alphaOp);
NUQI_API NuqStatus nuqiAlphaComp_32s_AC4IR(
    const int32_t* src, int32_t srcStep, int32_t* srcDst, int32_t srcDstStep, NuqSize roiSize,
    NuqAlphaOp alphaOp);

NUQI_API NuqStatus nuqiAlphaComp_32f_AC1R(
    const float* src1, int32_t src1Step, const float* src2, int32_t src2Step, float* dst,
    int32_t dstStep, NuqSize roiSize, NuqAlphaOp alphaOp);
NUQI_API NuqStatus nuqiAlphaComp_32f_AC4R(
    const float* src1, int32_t src1Step, const float* src2, int32_t src2Step, float* dst,
    int32_t dstStep, NuqSize roiSize, NuqAlphaOp alphaOp);
NUQI_API NuqStatus nuqiAlphaComp_32f_AC4IR(
    const float* src, int32_t srcStep, float* srcDst, int32_t srcDstStep, NuqSize roiSize,
    NuqAlphaOp alphaOp);

NUQI_API NuqStatus nuqiAlphaCompC_8u_C1R(
    const uint8_t* src1, int32_t src1Step, uint8_t alpha1, const uint8_t* src2, int32_t src2Step,
    uint8_t alpha2, uint8_t* dst, int32_t dstStep, NuqSize roiSize, NuqAlphaOp alphaOp);
NUQI_API NuqStatus nuqiAlphaCompC_8u_C1IR(
    const uint8_t* src, int32_t srcStep, uint8_t alpha1, uint8_t* srcDst, int32_t srcDstStep,
    uint8_t alpha2, NuqSize roiSize, NuqAlphaOp alphaOp);
NUQI_API NuqStatus nuqiAlphaCompC_8u_C3R(
    const uint8_t* src1, int32_t src1Step, uint8_t alpha1, const uint8_t* src2, int32_t src2Step,
    uint8_t alpha2, uint8_t* dst, int32_t dstStep, NuqSize roiSize, NuqAlphaOp alphaOp);
NUQI_API NuqStatus nuqiAlphaCompC_8u_C3IR(
    const uint8_t* src, int32_t srcStep, uint8_t alpha1, uint8_t* srcDst, int32_t srcDstStep,
    uint8_t alpha2, NuqSize roiSize, NuqAlphaOp alphaOp);
NUQI_API NuqStatus nuqiAlphaCompC_8u_C4R(
    const uint8_t* src1, int32_t src1Step, uint8_t alpha1, const uint8_t* src2, int32_t src2Step,
    uint8_t alpha2, uint8_t* dst, int32_t dstStep, NuqSize roiSize, NuqAlphaOp alphaOp);
NUQI_API NuqStatus nuqiAlphaCompC_8u_C4IR(
    const uint8_t* src, int32_t srcStep, uint8_t alpha1, uint8_t* srcDst, int32_t srcDstStep,
    uint8_t alpha2, NuqSize roiSize, NuqAlphaOp alphaOp);
NUQI_API NuqStatus nuqiAlphaCompC_8u_AC4R(
    const uint8_t* src1, int32_t src1Step, uint8_t alpha1, const uint8_t* src2, int32_t src2Step,
    uint8_t alpha2, uint8_t* dst, int32_t dstStep, NuqSize roiSize, NuqAlphaOp alphaOp);
NUQI_API NuqStatus nuqiAlphaCompC_8u_AC4IR(
    const uint8_t* src, int32_t srcStep, uint8_t alpha1, uint8_t* srcDst, int32_t srcDstStep,
    uint8_t alpha2, NuqSize roiSize, NuqAlphaOp alphaOp);
NUQI_API NuqStatus nuqiAlphaCompC_8u_AP4R(
    const uint8_t* const src1[4], int32_t src1Step, uint8_t alpha1, const uint8_t* const src2[4],
    int32_t src2Step, uint8_t alpha2, uint8_t* const dst[4], int32_t dstStep, NuqSize roiSize,
    NuqAlphaOp alphaOp);
NUQI_API NuqStatus nuqiAlphaCompC_8u_AP4IR(
    const uint8_t* const src[4], int32_t srcStep, uint8_t alpha1, uint8_t* const srcDst[4],
    int32_t srcDstStep, uint8_t alpha2, NuqSize roiSize, NuqAlphaOp alphaOp);

NUQI_API NuqStatus nuqiAlphaCompC_16u_C1R(
    const uint16_t* src1, int32_t src1Step, uint16_t alpha1, const uint16_t* src2, int32_t src2Step,
    uint16_t alpha2, uint16_t* dst, int32_t dstStep, NuqSize roiSize, NuqAlphaOp alphaOp);
NUQI_API NuqStatus nuqiAlphaCompC_16u_C1IR(
    const uint16_t* src, int32_t srcStep, uint16_t alpha1, uint16_t* srcDst, int32_t srcDstStep,
    uint16_t alpha2, NuqSize roiSize, NuqAlphaOp alphaOp);
NUQI_API NuqStatus nuqiAlphaCompC_16u_C3R(
    const uint16_t* src1, int32_t src1Step, uint16_t alpha1, const uint16_t* src2, int32_t src2Step,
    uint16_t alpha2, uint16_t* dst, int32_t dstStep, NuqSize roiSize, NuqAlphaOp alphaOp);
NUQI_API NuqStatus nuqiAlphaCompC_16u_C3IR(
    const uint16_t* src, int32_t srcStep, uint16_t alpha1, uint16_t* srcDst, int32_t srcDstStep,
    uint16_t alpha2, NuqSize roiSize, NuqAlphaOp alphaOp);
NUQI_API NuqStatus nuqiAlphaCompC_16u_C4R(
    const uint16_t* src1, int32_t src1Step, uint16_t alpha1, const uint16_t* src2, int32_t src2Step,
    uint16_t alpha2, uint16_t* dst, int32_t dstStep, NuqSize roiSize, NuqAlphaOp alphaOp);
NUQI_API NuqStatus nuqiAlphaCompC_16u_C4IR(
    const uint16_t* src, int32_t srcStep, uint16_t alpha1, uint16_t* srcDst, int32_t srcDstStep,
    uint16_t alpha2, NuqSize roiSize, NuqAlphaOp alphaOp);
NUQI_API NuqStatus nuqiAlphaCompC_16u_AC4R(
    const uint16_t* src1, int32_t src1Step, uint16_t alpha1, const uint16_t* src2, int32_t src2Step,
    uint16_t alpha2, uint16_t* dst, int32_t dstStep, NuqSize roiSize, NuqAlphaOp alphaOp);
NUQI_API NuqStatus nuqiAlphaCompC_16u_AC4IR(
    const uint16_t* src, int32_t srcStep, uint16_t alpha1, uint16_t* srcDst, int32_t srcDstStep,
    uint16_t alpha2, NuqSize roiSize, NuqAlphaOp alphaOp);
NUQI_API NuqStatus nuqiAlphaCompC_16u_AP4R(
    const uint16_t* const src1[4], int32_t src1Step, uint16_t alpha1, const uint16_t* const src2[4],
    int32_t src2Step, uint16_t alpha2, uint16_t* const dst[4], int32_t dstStep, NuqSize roiSize,
    NuqAlphaOp alphaOp);
NUQI_API NuqStatus nuqiAlphaCompC_16u_AP4IR(
    const uint16_t* const src[4], int32_t srcStep, uint16_t alpha1, uint16_t* const srcDst[4],
    int32_t srcDstStep, uint16_t alpha2, NuqSize roiSize, NuqAlphaOp alphaOp);

NUQI_API NuqStatus nuqiAlphaCompC_16s_C1R(
    const int16_t* src1, int32_t src1Step, int16_t alpha1, const int16_t* src2, int32_t src2Step,
    int16_t alpha2, int16_t* dst, int32_t dstStep, NuqSize roiSize, NuqAlphaOp alphaOp);
NUQI_API NuqStatus nuqiAlphaCompC_16s_C1IR(
    const int16_t* src, int32_t srcStep, int16_t alpha1, int16_t* srcDst, int32_t srcDstStep,
    int16_t alpha2, NuqSize roiSize, NuqAlphaOp alphaOp);

NUQI_API NuqStatus nuqiAlphaCompC_32u_C1R(
    const uint32_t* src1, int32_t src1Step, uint32_t alpha1, const uint32_t* src2, int32_t src2Step,
    uint32_t alpha2, uint32_t* dst, int32_t dstStep, NuqSize roiSize, NuqAlphaOp alphaOp);
NUQI_API NuqStatus nuqiAlphaCompC_32u_C1IR(
    const uint32_t* src, int32_t srcStep, uint32_t alpha1, uint32_t* srcDst, int32_t srcDstStep,
    uint32_t alpha2, NuqSize roiSize, NuqAlphaOp alphaOp);

NUQI_API NuqStatus nuqiAlphaCompC_32s_C1R(
    const int32_t* src1, int32_t src1Step, int32_t alpha1, const int32_t* src2, int32_t src2Step,
    int32_t alpha2, int32_t* dst, int32_t dstStep, NuqSize roiSize, NuqAlphaOp alphaOp);
NUQI_API NuqStatus nuqiAlphaCompC_32s_C1IR(
    const int32_t* src, int32_t srcStep, int32_t alpha1, int32_t* srcDst, int32_t srcDstStep,
    int32_t alpha2, NuqSize roiSize, NuqAlphaOp alphaOp);

NUQI_API NuqStatus nuqiAlphaCompC_32f_C1R(
    const float* src1, int32_t src1Step, float alpha1, const float* src2, int32_t src2Step,
    float alpha2, float* dst, int32_t dstStep, NuqSize roiSize, NuqAlphaOp alphaOp);
NUQI_API NuqStatus nuqiAlphaCompC_32f_C1IR(
    const float* src, int32_t srcStep, float alpha1, float* srcDst, int32_t srcDstStep,
    float alpha2, NuqSize roiSize, NuqAlphaOp alphaOp);

NUQI_API NuqStatus nuqiAlphaCompColorKey_8u_AC4R(
    const uint8_t* src1, int32_t src1Step, uint8_t alpha1, const uint8_t* src2, int32_t src2Step,
    uint8_t alpha2, uint8_t* dst, int32_t dstStep, NuqSize roiSize, const uint8_t colorKey[4],
    NuqAlphaOp alphaOp);

NUQI_API NuqStatus nuqiAlphaPremul_8u_AC4R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiAlphaPremul_8u_AC4IR(uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiAlphaPremul_8u_AP4R(
    const uint8_t* const src[4], int32_t srcStep, uint8_t* const dst[4], int32_t dstStep,
    NuqSize roiSize);
NUQI_API NuqStatus
nuqiAlphaPremul_8u_AP4IR(uint8_t* const srcDst[4], int32_t srcDstStep, NuqSize roiSize);

NUQI_API NuqStatus nuqiAlphaPremul_16u_AC4R(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiAlphaPremul_16u_AC4IR(uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiAlphaPremul_16u_AP4R(
    const uint16_t* const src[4], int32_t srcStep, uint16_t* const dst[4], int32_t dstStep,
    NuqSize roiSize);
NUQI_API NuqStatus
nuqiAlphaPremul_16u_AP4IR(uint16_t* const srcDst[4], int32_t srcDstStep, NuqSize roiSize);

NUQI_API NuqStatus nuqiAlphaPremulC_8u_C1R(
    const uint8_t* src, int32_t srcStep, uint8_t alpha, uint8_t* dst, int32_t dstStep,
    NuqSize roiSize);
NUQI_API NuqStatus
nuqiAlphaPremulC_8u_C1IR(uint8_t alpha, uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiAlphaPremulC_8u_C3R(
    const uint8_t* src, int32_t srcStep, uint8_t alpha, uint8_t* dst, int32_t dstStep,
    NuqSize roiSize);
NUQI_API NuqStatus
nuqiAlphaPremulC_8u_C3IR(uint8_t alpha, uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiAlphaPremulC_8u_C4R(
    const uint8_t* src, int32_t srcStep, uint8_t alpha, uint8_t* dst, int32_t dstStep,
    NuqSize roiSize);
NUQI_API NuqStatus
nuqiAlphaPremulC_8u_C4IR(uint8_t alpha, uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiAlphaPremulC_8u_AC4R(
    const uint8_t* src, int32_t srcStep, uint8_t alpha, uint8_t* dst, int32_t dstStep,
    NuqSize roiSize);
NUQI_API NuqStatus
nuqiAlphaPremulC_8u_AC4IR(uint8_t alpha, uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiAlphaPremulC_8u_AP4R(
    const uint8_t* const src[4], int32_t srcStep, uint8_t alpha, uint8_t* const dst[4],
    int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiAlphaPremulC_8u_AP4IR(
    uint8_t alpha, uint8_t* const srcDst[4], int32_t srcDstStep, NuqSize roiSize);

NUQI_API NuqStatus nuqiAlphaPremulC_16u_C1R(
    const uint16_t* src, int32_t srcStep, uint16_t alpha, uint16_t* dst, int32_t dstStep,
    NuqSize roiSize);
NUQI_API NuqStatus
nuqiAlphaPremulC_16u_C1IR(uint16_t alpha, uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiAlphaPremulC_16u_C3R(
    const uint16_t* src, int32_t srcStep, uint16_t alpha, uint16_t* dst, int32_t dstStep,
    NuqSize roiSize);
NUQI_API NuqStatus
nuqiAlphaPremulC_16u_C3IR(uint16_t alpha, uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiAlphaPremulC_16u_C4R(
    const uint16_t* src, int32_t srcStep, uint16_t alpha, uint16_t* dst, int32_t dstStep,
    NuqSize roiSize);
NUQI_API NuqStatus
nuqiAlphaPremulC_16u_C4IR(uint16_t alpha, uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiAlphaPremulC_16u_AC4R(
    const uint16_t* src, int32_t srcStep, uint16_t alpha, uint16_t* dst, int32_t dstStep,
    NuqSize roiSize);
NUQI_API NuqStatus
nuqiAlphaPremulC_16u_AC4IR(uint16_t alpha, uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiAlphaPremulC_16u_AP4R(
    const uint16_t* const src[4], int32_t srcStep, uint16_t alpha, uint16_t* const dst[4],
    int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiAlphaPremulC_16u_AP4IR(
    uint16_t alpha, uint16_t* const srcDst[4], int32_t srcDstStep, NuqSize roiSize);

NUQI_API NuqStatus nuqiCompColorKey_8u_C1R(
    const uint8_t* src1, int32_t src1Step, const uint8_t* src2, int32_t src2Step, uint8_t* dst,
    int32_t dstStep, NuqSize roiSize, uint8_t colorKey);
NUQI_API NuqStatus nuqiCompColorKey_8u_C3R(
    const uint8_t* src1, int32_t src1Step, const uint8_t* src2, int32_t src2Step, uint8_t* dst,
    int32_t dstStep, NuqSize roiSize, const uint8_t* colorKey);
NUQI_API NuqStatus nuqiCompColorKey_8u_C4R(
    const uint8_t* src1, int32_t src1Step, const uint8_t* src2, int32_t src2Step, uint8_t* dst,
    int32_t dstStep, NuqSize roiSize, const uint8_t* colorKey);

NUQI_API NuqStatus nuqiCompColorKey_16u_C1R(
    const uint16_t* src1, int32_t src1Step, const uint16_t* src2, int32_t src2Step, uint16_t* dst,
    int32_t dstStep, NuqSize roiSize, uint16_t colorKey);
NUQI_API NuqStatus nuqiCompColorKey_16u_C3R(
    const uint16_t* src1, int32_t src1Step, const uint16_t* src2, int32_t src2Step, uint16_t* dst,
    int32_t dstStep, NuqSize roiSize, const uint16_t* colorKey);
NUQI_API NuqStatus nuqiCompColorKey_16u_C4R(
    const uint16_t* src1, int32_t src1Step, const uint16_t* src2, int32_t src2Step, uint16_t* dst,
    int32_t dstStep, NuqSize roiSize, const uint16_t* colorKey);

NUQI_API NuqStatus nuqiCompColorKey_16s_C1R(
    const int16_t* src1, int32_t src1Step, const int16_t* src2, int32_t src2Step, int16_t* dst,
    int32_t dstStep, NuqSize roiSize, int16_t colorKey);
NUQI_API NuqStatus nuqiCompColorKey_16s_C3R(
    const int16_t* src1, int32_t src1Step, const int16_t* src2, int32_t src2Step, int16_t* dst,
    int32_t dstStep, NuqSize roiSize, const int16_t* colorKey);
NUQI_API NuqStatus nuqiCompColorKey_16s_C4R(
    const int16_t* src1, int32_t src1Step, const int16_t* src2, int32_t src2Step, int16_t* dst,
    int32_t dstStep, NuqSize roiSize, const int16_t* colorKey);

#ifdef __cplusplus
}
#endif

#endif
