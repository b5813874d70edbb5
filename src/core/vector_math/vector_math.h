// Elementary functions for whole rows, several elements at a time. The destination may be the
// source.
//
// They return 0, an error if arguments are invalid (the count is checked before the pointers), or
// the status of the last element that had no ordinary result. They run in the caller's rounding
// mode, never trap, and clear all exception flags but the one for inexact results. If the caller
// has unmasked any exception, its control register stays unchanged instead.
#pragma once

#include <nuqi/types.h>

#include <cstdint>

namespace nuqi {

using NuqVmStatus = int32_t;
constexpr NuqVmStatus nuqVmOverflow = nuqWarnOverflow;
constexpr NuqVmStatus nuqVmUnderflow = nuqWarnUnderflow;
constexpr NuqVmStatus nuqVmSingularity = 18;  // a pole, such as ln(0)
constexpr NuqVmStatus nuqVmDomain = 19;       // no result, such as ln(-1)

int32_t ownVmSinEntry_32f(const float* src, float* dst, int32_t count);
int32_t ownVmSinAccurateEntry_32f(const float* src, float* dst, int32_t count);
int32_t ownVmCosAccurateEntry_32f(const float* src, float* dst, int32_t count);
int32_t ownVmSinCosEntry_32f(const float* src, float* dstSin, float* dstCos, int32_t count);
int32_t ownVmCosEntry_64f(const double* src, double* dst, int32_t count);
int32_t ownVmExpEntry_32f(const float* src, float* dst, int32_t count);
int32_t ownVmLnEntry_32f(const float* src, float* dst, int32_t count);
// The angle of the point (src2, src1), from -pi to pi.
int32_t ownVmAtan2Entry_32f(const float* src1, const float* src2, float* dst, int32_t count);

// The kernels behind the entry points. Each function has a standard, an accurate and a fast one.
// The library itself only calls those that the entry points above use; the others are there for
// future functions.
enum class Accuracy {
  standard,
  accurate,
  fast
};

template <Accuracy>
int32_t ownVmSin_32f(const float* src, float* dst, int32_t count);
template <Accuracy>
int32_t ownVmCos_32f(const float* src, float* dst, int32_t count);
template <Accuracy>
int32_t ownVmSinCos_32f(const float* src, float* dstSin, float* dstCos, int32_t count);
template <Accuracy>
int32_t ownVmCos_64f(const double* src, double* dst, int32_t count);
template <Accuracy>
int32_t ownVmExp_32f(const float* src, float* dst, int32_t count);
template <Accuracy>
int32_t ownVmLn_32f(const float* src, float* dst, int32_t count);
template <Accuracy>
int32_t ownVmAtan2_32f(const float* src1, const float* src2, float* dst, int32_t count);

// The three kernels of one function, and a figure for each that the library itself doesn't use.
template <typename Kernel>
struct OwnVmRecord {
  Kernel* kernels[3];
  float figures[3];
};

using OwnVmUnary_32f = int32_t(const float*, float*, int32_t);
using OwnVmUnary_64f = int32_t(const double*, double*, int32_t);
using OwnVmBinary_32f = int32_t(const float*, const float*, float*, int32_t);
using OwnVmPair_32f = int32_t(const float*, float*, float*, int32_t);

// All functions. The entry points take their kernels from here.
struct OwnVmTable {
  OwnVmRecord<OwnVmUnary_32f> sin;
  OwnVmRecord<OwnVmBinary_32f> atan2;
  OwnVmRecord<OwnVmUnary_32f> exp;
  OwnVmRecord<OwnVmUnary_32f> ln;
  OwnVmRecord<OwnVmPair_32f> sinCos;
  OwnVmRecord<OwnVmUnary_64f> cos64;
  OwnVmRecord<OwnVmUnary_32f> cos32;
};
extern const OwnVmTable ownVmTable;

}  // namespace nuqi
