// Cosine transforms of 8 x 8 floats. The order of the operations, and which of them are fused, is
// part of the result and must not change.
#include <nuqi/dct8x8.h>

#include <array>

#include "core/check.h"
#include "core/transpose_floats.h"

namespace nuqi {
namespace {

using V = __m256;

NUQI_INLINE V repeat(float value) {
  return _mm256_set1_ps(value);
}
// c - a * b and a * b - c, with a single rounding.
NUQI_INLINE V subtractProduct(V c, V a, float b) {
  return _mm256_fnmadd_ps(a, repeat(b), c);
}
NUQI_INLINE V multiplySubtract(V a, float b, V c) {
  return _mm256_fmsub_ps(a, repeat(b), c);
}

constexpr float cosineOf45 = 0.70710677f;
constexpr float tangentOf11 = 0.19891237f, tangentOf22 = 0.41421357f, tangentOf34 = 0.66817862f;

// The transforms below leave out a scale factor for each coefficient. These are the factors.
constexpr auto scales = [] {
  constexpr double cosines[] = {1, 1.3870398453221475, 1.3065629648763766, 1.1758756024193588};
  constexpr int ofPlace[] = {0, 1, 2, 3, 0, 3, 2, 1};
  std::array<std::array<float, 8>, 8> all{};
  for (int v = 0; v < 8; ++v) {
    for (int u = 0; u < 8; ++u) {
      all[v][u] = static_cast<float>(cosines[ofPlace[v]] * cosines[ofPlace[u]] / 8);
    }
  }
  return all;
}();

// Eight transforms at once, one in each lane.
NUQI_INLINE void forward(V (&x)[8]) {
  const V s07 = x[0] + x[7], d07 = x[0] - x[7], s16 = x[1] + x[6], d16 = x[1] - x[6];
  const V s25 = x[2] + x[5], d25 = x[2] - x[5], s34 = x[3] + x[4], d34 = x[3] - x[4];
  const V p = d16 + d25, q = d16 - d25;
  const V t10 = s07 + s34, t13 = s07 - s34, t11 = s16 + s25, t12 = s16 - s25;
  const V e1 = fma(p, repeat(cosineOf45), d07), e4 = subtractProduct(d07, p, cosineOf45);
  const V e2 = fma(q, repeat(cosineOf45), d34), e3 = subtractProduct(d34, q, cosineOf45);
  x[0] = t10 + t11;
  x[4] = t10 - t11;
  x[2] = fma(t12, repeat(tangentOf22), t13);
  x[6] = multiplySubtract(t13, tangentOf22, t12);
  x[1] = fma(e2, repeat(tangentOf11), e1);
  x[7] = multiplySubtract(e1, tangentOf11, e2);
  x[5] = fma(e4, repeat(tangentOf34), e3);
  x[3] = subtractProduct(e4, e3, tangentOf34);
}

// The sum and the difference of the values 0 and 4 are passed separately, because the first pass
// fuses them with the scaling of value 0.
NUQI_INLINE void inverse(V (&z)[8], V s04, V d04) {
  const V p35 = fma(z[5], repeat(tangentOf34), z[3]),
          m35 = subtractProduct(z[5], z[3], tangentOf34);
  const V p17 = fma(z[7], repeat(tangentOf11), z[1]);
  const V m17 = multiplySubtract(z[1], tangentOf11, z[7]);
  const V b0 = p35 + p17, g = p17 - p35, b3 = m35 + m17, h = m17 - m35;
  const V sum = g + h, difference = g - h;
  const V p26 = fma(z[6], repeat(tangentOf22), z[2]);
  const V m26 = multiplySubtract(z[2], tangentOf22, z[6]);
  const V a0 = s04 + p26, a3 = s04 - p26, a1 = d04 + m26, a2 = d04 - m26;
  z[0] = b0 + a0;
  z[7] = a0 - b0;
  z[3] = a3 + b3;
  z[4] = a3 - b3;
  z[1] = fma(sum, repeat(cosineOf45), a1);
  z[6] = subtractProduct(a1, sum, cosineOf45);
  z[2] = fma(difference, repeat(cosineOf45), a2);
  z[5] = subtractProduct(a2, difference, cosineOf45);
}

NUQI_INLINE V scalesOf(int row) {
  return Register<float>::load(scales[row].data()).floats();
}

}  // namespace
}  // namespace nuqi

using namespace nuqi;

NuqStatus nuqiDCT8x8Fwd_32f_C1(const float* src, float* dst) {
  if (NuqStatus status = notNull(src, dst)) return status;
  V rows[8];
  for (int y = 0; y < 8; ++y) rows[y] = Register<float>::load(src + 8 * y).floats();
  transposeFloats(rows);
  forward(rows);
  transposeFloats(rows);
  forward(rows);
  for (int y = 0; y < 8; ++y) toRegister(scalesOf(y) * rows[y]).store(dst + 8 * y);
  return nuqOk;
}
NuqStatus nuqiDCT8x8Fwd_32f_C1I(float* srcDst) {
  return nuqiDCT8x8Fwd_32f_C1(srcDst, srcDst);
}

NuqStatus nuqiDCT8x8Inv_32f_C1(const float* src, float* dst) {
  if (NuqStatus status = notNull(src, dst)) return status;
  V rows[8];
  for (int y = 0; y < 8; ++y) rows[y] = Register<float>::load(src + 8 * y).floats();
  transposeFloats(rows);
  // The table of scales is symmetric, so it also fits the transposed block.
  const V first = rows[0];
  for (int u = 1; u < 8; ++u) rows[u] = scalesOf(u) * rows[u];
  inverse(rows, fma(scalesOf(0), first, rows[4]), _mm256_fmsub_ps(scalesOf(0), first, rows[4]));
  transposeFloats(rows);
  inverse(rows, rows[0] + rows[4], rows[0] - rows[4]);
  for (int y = 0; y < 8; ++y) toRegister(rows[y]).store(dst + 8 * y);
  return nuqOk;
}
NuqStatus nuqiDCT8x8Inv_32f_C1I(float* srcDst) {
  return nuqiDCT8x8Inv_32f_C1(srcDst, srcDst);
}
