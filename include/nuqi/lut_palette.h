/* Palettes: each element is used as an index into a table, and replaced by the entry.
 *
 * A table has 2^bitSize entries, with a bitSize of 1 to 8 for 8u and 1 to 16 for 16u elements.
 * Higher bits of the index are ignored. C3 and C4 forms take one table per channel, and AC4 forms
 * three. AC4 forms leave the fourth channel of the destination unchanged. Entries of 24u are three
 * bytes, which are copied in their order. Steps must not be smaller than a row.
 *
 * C1 forms can change the element type, but there is none from 8u to 16u: convert the image to 16u
 * first. */
#ifndef NUQI_LUT_PALETTE_H
#define NUQI_LUT_PALETTE_H

#include <nuqi/types.h>

#ifdef __cplusplus
extern "C" {
#endif

NUQI_API NuqStatus nuqiLUTPalette_8u_C1R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    const uint8_t* table, int32_t bitSize);
NUQI_API NuqStatus nuqiLUTPalette_8u24u_C1R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    const uint8_t* table, int32_t bitSize);
NUQI_API NuqStatus nuqiLUTPalette_8u32u_C1R(
    const uint8_t* src, int32_t srcStep, uint32_t* dst, int32_t dstStep, NuqSize roiSize,
    const uint32_t* table, int32_t bitSize);
NUQI_API NuqStatus nuqiLUTPalette_16u_C1R(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize,
    const uint16_t* table, int32_t bitSize);
NUQI_API NuqStatus nuqiLUTPalette_16u8u_C1R(
    const uint16_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    const uint8_t* table, int32_t bitSize);
NUQI_API NuqStatus nuqiLUTPalette_16u24u_C1R(
    const uint16_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    const uint8_t* table, int32_t bitSize);
NUQI_API NuqStatus nuqiLUTPalette_16u32u_C1R(
    const uint16_t* src, int32_t srcStep, uint32_t* dst, int32_t dstStep, NuqSize roiSize,
    const uint32_t* table, int32_t bitSize);

NUQI_API NuqStatus nuqiLUTPalette_8u_C3R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    const uint8_t* const table[], int32_t bitSize);
NUQI_API NuqStatus nuqiLUTPalette_8u_C4R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    const uint8_t* const table[], int32_t bitSize);
NUQI_API NuqStatus nuqiLUTPalette_8u_AC4R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    const uint8_t* const table[], int32_t bitSize);
NUQI_API NuqStatus nuqiLUTPalette_16u_C3R(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize,
    const uint16_t* const table[], int32_t bitSize);
NUQI_API NuqStatus nuqiLUTPalette_16u_C4R(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize,
    const uint16_t* const table[], int32_t bitSize);
NUQI_API NuqStatus nuqiLUTPalette_16u_AC4R(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize,
    const uint16_t* const table[], int32_t bitSize);

#ifdef __cplusplus
}
#endif

#endif
