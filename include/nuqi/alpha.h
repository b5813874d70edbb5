/* Alpha compositing, premultiplication by alpha, and colour keys.
 *
 *   nuqiAlphaComp          composites src1 and src2, each with an alpha for every pixel
 *   nuqiAlphaCompC         the same with one constant alpha for each image
 *   nuqiAlphaCompColorKey  like nuqiAlphaCompC, but src2 where src1 has the key's colour
 *   nuqiCompColorKey       src1, but src2 where src1 has the key's colour
 *   nuqiAlphaPremul        multiplies colours by the alpha of their pixel, and copies alpha
 *   nuqiAlphaPremulC       multiplies colours by one alpha, which AC4 and AP4 forms also store
 *
 * alphaOp selects the operation. With premultiplied colours a and b, and their alphas A and B:
 *
 *   nuqAlphaOver  a + b * (1 - A)        nuqAlphaAtop  a * B + b * (1 - A)
 *   nuqAlphaIn    a * B                  nuqAlphaXor   a * (1 - B) + b * (1 - A)
 *   nuqAlphaOut   a * (1 - B)            nuqAlphaPlus  a + b
 *
 * These operations first multiply the colours by their alpha. Those whose names end in
 * Premultiplied take colours that are already premultiplied. All results are premultiplied.
 *
 * An alpha of 1 is the largest value of an integer type, and 1.0 for 32f. AC4 forms have alpha in
 * the fourth channel, AP4 forms in the fourth plane, and AC1 images consist of alpha alone.
 * nuqiAlphaComp also writes the alpha of the result. nuqiAlphaCompC and nuqiAlphaCompColorKey leave
 * the fourth channel of AC4 and AP4 images unchanged; in C4 forms it is a colour like the others.
 * In place, srcDst is the second image. Steps may be negative, except in nuqiCompColorKey.
 *
 * nuqiAlphaCompColorKey doesn't take the Premultiplied operations. Its key has four elements, which
 * must all match. Where they do, the result is the colour of src2 as it is, not premultiplied.
 *
 * Integer results are rounded to the nearest, but values very close to a half can go either way.
 * 32f sums can exceed 1.
 *
 * To composite an image with alpha onto one without, such as a logo onto a C3 frame, first add an
 * alpha of 1 to that region of the frame with the C3C4 form of nuqiSwapChannels, and finally remove
 * it with the C4C3 form.
 *
 * To undo a premultiplication, copy alpha into all channels with nuqiSwapChannels, then divide by
 * it with the AC4 form of nuqiDiv and a scale factor of -8 (16u: -16). Results can be 1 too large,
 * and low alphas leave few levels: 11 per colour for an 8u alpha of 10. */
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
