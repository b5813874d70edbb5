/*
 * Binds each vector function to its three kernels in one constant table, from which every entry
 * point calls a fixed slot. The entry points check nothing themselves and return the kernel's
 * status unchanged.
 */
#include "core/vector_math/vector_math.h"

namespace nuqi {

// The order sets the index: 0 is standard, 1 accurate, 2 fast. The entry points use bare numbers,
// so a swap here would still compile but change their accuracy.
#define KERNELS(name) \
  { ownVm##name<Accuracy::standard>, ownVm##name<Accuracy::accurate>, ownVm##name<Accuracy::fast> }

// The initialisers must keep the member order of OwnVmTable. The header's extern declaration gives
// this const object external linkage.
const OwnVmTable ownVmTable = {
    .sin = {KERNELS(Sin_32f), {1.79f, 3.19f, 1.38f}},
    .atan2 = {KERNELS(Atan2_32f), {3.2f, 6.84f, 2.66f}},
    .exp = {KERNELS(Exp_32f), {1.27f, 1.35f, 0.86f}},
    .ln = {KERNELS(Ln_32f), {1.5f, 1.81f, 1.0f}},
    .sinCos = {KERNELS(SinCos_32f), {3.03f, 5.48f, 2.59f}},
    .cos64 = {KERNELS(Cos_64f), {4.3f, 8.88f, 2.71f}},
    .cos32 = {KERNELS(Cos_32f), {2.0f, 3.31f, 1.53f}},
};

int32_t ownVmSinEntry_32f(const float* src, float* dst, int32_t count) {
  return ownVmTable.sin.kernels[0](src, dst, count);
}
int32_t ownVmSinAccurateEntry_32f(const float* src, float* dst, int32_t count) {
  return ownVmTable.sin.kernels[1](src, dst, count);
}
int32_t ownVmCosAccurateEntry_32f(const float* src, float* dst, int32_t count) {
  return ownVmTable.cos32.kernels[1](src, dst, count);
}
int32_t ownVmSinCosEntry_32f(const float* src, float* dstSin, float* dstCos, int32_t count) {
  return ownVmTable.sinCos.kernels[0](src, dstSin, dstCos, count);
}
int32_t ownVmCosEntry_64f(const double* src, double* dst, int32_t count) {
  return ownVmTable.cos64.kernels[0](src, dst, count);
}
int32_t ownVmExpEntry_32f(const float* src, float* dst, int32_t count) {
  return ownVmTable.exp.kernels[0](src, dst, count);
}
int32_t ownVmLnEntry_32f(const float* src, float* dst, int32_t count) {
  return ownVmTable.ln.kernels[0](src, dst, count);
}
// The order of the sources matters: 1 in src1 and 0 in src2 give pi / 2, swapped they give 0.
int32_t ownVmAtan2Entry_32f(const float* src1, const float* src2, float* dst, int32_t count) {
  return ownVmTable.atan2.kernels[0](src1, src2, dst, count);
}

}  // namespace nuqi
