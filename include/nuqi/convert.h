/* Conversion of images between element types.
 *
 * Values beyond the range of the destination's type become its nearest end; in the forms that end
 * in Rs that means that negative values become 0. 32s and 32u become floats in the caller's
 * rounding mode.
 * AC4 leaves the fourth channel of the destination. */
#ifndef NUQI_CONVERT_H
#define NUQI_CONVERT_H

#include <nuqi/types.h>

#ifdef __cplusplus
extern "C" {
#endif

NUQI_API NuqStatus nuqiConvert_8u16u_C1R(const uint8_t* src, int32_t srcStep, uint16_t* dst,
                                         int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_8u16u_C3R(const uint8_t* src, int32_t srcStep, uint16_t* dst,
                                         int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_8u16u_C4R(const uint8_t* src, int32_t srcStep, uint16_t* dst,
                                         int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_8u16u_AC4R(const uint8_t* src, int32_t srcStep, uint16_t* dst,
                                          int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_8u16s_C1R(const uint8_t* src, int32_t srcStep, int16_t* dst,
                                         int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_8u16s_C3R(const uint8_t* src, int32_t srcStep, int16_t* dst,
                                         int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_8u16s_C4R(const uint8_t* src, int32_t srcStep, int16_t* dst,
                                         int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_8u16s_AC4R(const uint8_t* src, int32_t srcStep, int16_t* dst,
                                          int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_8u32s_C1R(const uint8_t* src, int32_t srcStep, int32_t* dst,
                                         int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_8u32s_C3R(const uint8_t* src, int32_t srcStep, int32_t* dst,
                                         int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_8u32s_C4R(const uint8_t* src, int32_t srcStep, int32_t* dst,
                                         int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_8u32s_AC4R(const uint8_t* src, int32_t srcStep, int32_t* dst,
                                          int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_8u32f_C1R(const uint8_t* src, int32_t srcStep, float* dst,
                                         int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_8u32f_C3R(const uint8_t* src, int32_t srcStep, float* dst,
                                         int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_8u32f_C4R(const uint8_t* src, int32_t srcStep, float* dst,
                                         int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_8u32f_AC4R(const uint8_t* src, int32_t srcStep, float* dst,
                                          int32_t dstStep, NuqSize roiSize);

NUQI_API NuqStatus nuqiConvert_8s8u_C1Rs(const int8_t* src, int32_t srcStep, uint8_t* dst,
                                         int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_8s16u_C1Rs(const int8_t* src, int32_t srcStep, uint16_t* dst,
                                          int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_8s16s_C1R(const int8_t* src, int32_t srcStep, int16_t* dst,
                                         int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_8s32u_C1Rs(const int8_t* src, int32_t srcStep, uint32_t* dst,
                                          int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_8s32s_C1R(const int8_t* src, int32_t srcStep, int32_t* dst,
                                         int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_8s32s_C3R(const int8_t* src, int32_t srcStep, int32_t* dst,
                                         int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_8s32s_C4R(const int8_t* src, int32_t srcStep, int32_t* dst,
                                         int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_8s32s_AC4R(const int8_t* src, int32_t srcStep, int32_t* dst,
                                          int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_8s32f_C1R(const int8_t* src, int32_t srcStep, float* dst,
                                         int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_8s32f_C3R(const int8_t* src, int32_t srcStep, float* dst,
                                         int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_8s32f_C4R(const int8_t* src, int32_t srcStep, float* dst,
                                         int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_8s32f_AC4R(const int8_t* src, int32_t srcStep, float* dst,
                                          int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_8s64f_C1R(const int8_t* src, int32_t srcStep, double* dst,
                                         int32_t dstStep, NuqSize roiSize);

NUQI_API NuqStatus nuqiConvert_16u8u_C1R(const uint16_t* src, int32_t srcStep, uint8_t* dst,
                                         int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_16u8u_C3R(const uint16_t* src, int32_t srcStep, uint8_t* dst,
                                         int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_16u8u_C4R(const uint16_t* src, int32_t srcStep, uint8_t* dst,
                                         int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_16u8u_AC4R(const uint16_t* src, int32_t srcStep, uint8_t* dst,
                                          int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_16u32u_C1R(const uint16_t* src, int32_t srcStep, uint32_t* dst,
                                          int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_16u32s_C1R(const uint16_t* src, int32_t srcStep, int32_t* dst,
                                          int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_16u32s_C3R(const uint16_t* src, int32_t srcStep, int32_t* dst,
                                          int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_16u32s_C4R(const uint16_t* src, int32_t srcStep, int32_t* dst,
                                          int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_16u32s_AC4R(const uint16_t* src, int32_t srcStep, int32_t* dst,
                                           int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_16u32f_C1R(const uint16_t* src, int32_t srcStep, float* dst,
                                          int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_16u32f_C3R(const uint16_t* src, int32_t srcStep, float* dst,
                                          int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_16u32f_C4R(const uint16_t* src, int32_t srcStep, float* dst,
                                          int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_16u32f_AC4R(const uint16_t* src, int32_t srcStep, float* dst,
                                           int32_t dstStep, NuqSize roiSize);

NUQI_API NuqStatus nuqiConvert_16s8u_C1R(const int16_t* src, int32_t srcStep, uint8_t* dst,
                                         int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_16s8u_C3R(const int16_t* src, int32_t srcStep, uint8_t* dst,
                                         int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_16s8u_C4R(const int16_t* src, int32_t srcStep, uint8_t* dst,
                                         int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_16s8u_AC4R(const int16_t* src, int32_t srcStep, uint8_t* dst,
                                          int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_16s16u_C1Rs(const int16_t* src, int32_t srcStep, uint16_t* dst,
                                           int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_16s32u_C1Rs(const int16_t* src, int32_t srcStep, uint32_t* dst,
                                           int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_16s32s_C1R(const int16_t* src, int32_t srcStep, int32_t* dst,
                                          int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_16s32s_C3R(const int16_t* src, int32_t srcStep, int32_t* dst,
                                          int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_16s32s_C4R(const int16_t* src, int32_t srcStep, int32_t* dst,
                                          int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_16s32s_AC4R(const int16_t* src, int32_t srcStep, int32_t* dst,
                                           int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_16s32f_C1R(const int16_t* src, int32_t srcStep, float* dst,
                                          int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_16s32f_C3R(const int16_t* src, int32_t srcStep, float* dst,
                                          int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_16s32f_C4R(const int16_t* src, int32_t srcStep, float* dst,
                                          int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_16s32f_AC4R(const int16_t* src, int32_t srcStep, float* dst,
                                           int32_t dstStep, NuqSize roiSize);

NUQI_API NuqStatus nuqiConvert_32s8u_C1R(const int32_t* src, int32_t srcStep, uint8_t* dst,
                                         int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_32s8u_C3R(const int32_t* src, int32_t srcStep, uint8_t* dst,
                                         int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_32s8u_C4R(const int32_t* src, int32_t srcStep, uint8_t* dst,
                                         int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_32s8u_AC4R(const int32_t* src, int32_t srcStep, uint8_t* dst,
                                          int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_32s8s_C1R(const int32_t* src, int32_t srcStep, int8_t* dst,
                                         int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_32s8s_C3R(const int32_t* src, int32_t srcStep, int8_t* dst,
                                         int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_32s8s_C4R(const int32_t* src, int32_t srcStep, int8_t* dst,
                                         int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_32s8s_AC4R(const int32_t* src, int32_t srcStep, int8_t* dst,
                                          int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_32s32u_C1Rs(const int32_t* src, int32_t srcStep, uint32_t* dst,
                                           int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_32s32f_C1R(const int32_t* src, int32_t srcStep, float* dst,
                                          int32_t dstStep, NuqSize roiSize);

#ifdef __cplusplus
}
#endif

#endif
