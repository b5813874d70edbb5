// Defines the entry points of a resize for one type: those for one, three and four channels, with
// 32-bit and with 64-bit sizes. They call resizeImage<channels, T>, which each file has to define.
//
//   NUQI_RESIZE_ENTRIES(NUQI_RESIZE_WITH_BORDER, Cubic, 8u, uint8_t)
#pragma once

#include "resize/tile.h"

#define NUQI_RESIZE_ENTRIES(form, Name, code, T) \
  form(Name, code, T, 1) form(Name, code, T, 3) form(Name, code, T, 4)

#define NUQI_RESIZE_PLAIN(Name, code, T, channels) \
  NUQI_RESIZE_ENTRY(Name, code, T, channels, (), nuqBorderReplicate)
#define NUQI_RESIZE_WITH_BORDER(Name, code, T, channels) \
  NUQI_RESIZE_ENTRY(Name, code, T, channels, (NuqBorderType borderType, const T*, ), borderType)

#define NUQI_RESIZE_PARAMETERS(...) __VA_ARGS__
#define NUQI_RESIZE_ENTRY(Name, code, T, channels, borderParameters, border)                       \
  NuqStatus nuqiResize##Name##_##code##_C##channels##R(                                            \
      const T* src, int32_t srcStep, T* dst, int32_t dstStep, NuqPoint dstOffset, NuqSize dstSize, \
      NUQI_RESIZE_PARAMETERS borderParameters const void* spec, void* buffer) {                    \
    return resizeImage<channels, T>(                                                               \
        {{src, srcStep}, {dst, dstStep}, dstOffset, dstSize, spec, buffer, border});               \
  }                                                                                                \
  NuqStatus nuqiResize##Name##_##code##_C##channels##R_L(                                          \
      const T* src, int64_t srcStep, T* dst, int64_t dstStep, const NuqPointL* dstOffset,          \
      const NuqSizeL* dstSize, NUQI_RESIZE_PARAMETERS borderParameters const void* spec,           \
      void* buffer) {                                                                              \
    return resizeImage<channels, T>(                                                               \
        {{src, srcStep}, {dst, dstStep}, dstOffset, dstSize, spec, buffer, border});               \
  }
