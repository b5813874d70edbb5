/* Palettes: each element is replaced by the entry of a table that has its number. A table has
 * 2^bitSize entries, and bits above these are ignored: 1 to 8 of 8u, 1 to 16 of 16u elements.
 *
 * Images of one channel can change their type; from 8u to 16u, convert them first. Entries of 24u
 * are three bytes, which are copied in their order. Several channels have a table each, and AC4
 * leaves the fourth channel of the destination alone. Steps must hold a row. */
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
