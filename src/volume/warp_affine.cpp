// Affine warps of volumes. The matrix maps the source to the destination; each result is sampled
// from the source at the point to which the inverse matrix maps it. A volume of one plane is warped
// as an image.
#include <nuqi/warp_bilinear.h>
#include <nuqr/warp_affine.h>

#include <cmath>

#include "volume/samplers.h"

namespace nuqi {
namespace {

// a * b - c * d, with one rounding less.
double difference(double a, double b, double c, double d) {
  return std::fma(a, b, -(c * d));
}
// c * d - a * b. This isn't always -difference(a, b, c, d), since the caller's rounding mode may be
// up or down.
double opposite(double a, double b, double c, double d) {
  return std::fma(-a, b, c * d);
}

// The inverse matrix, from the destination to the source. The order of operations affects every
// point, and is fixed.
struct Inverse {
  double m[3][4];

  // Returns false for matrices without an inverse.
  bool invert(const NuqAffineCoeffs3D a) {
    const double m00 = difference(a[1][1], a[2][2], a[1][2], a[2][1]),
                 m10 = difference(a[1][0], a[2][2], a[1][2], a[2][0]),
                 m20 = difference(a[1][0], a[2][1], a[1][1], a[2][0]);
    const double determinant = std::fma(a[0][2], m20, std::fma(a[0][0], m00, -(a[0][1] * m10)));
    if (determinant > -1e-10 && determinant < 1e-10) return false;
    const double r = 1 / determinant;
    const double k = difference(a[1][2], a[2][3], a[1][3], a[2][2]),
                 p = difference(a[0][2], a[2][3], a[0][3], a[2][2]),
                 q = difference(a[0][2], a[1][3], a[0][3], a[1][2]);
    const double s0 = std::fma(-a[2][1], q, -(a[0][1] * k)), s1 = std::fma(a[2][0], q, a[0][0] * k),
                 s2 = std::fma(a[2][0], difference(a[0][1], a[1][3], a[0][3], a[1][1]),
                               difference(a[0][0], difference(a[1][1], a[2][3], a[1][3], a[2][1]),
                                          a[1][0], difference(a[0][1], a[2][3], a[0][3], a[2][1])));
    const double inverse[3][4] = {
        {m00 * r, opposite(a[0][1], a[2][2], a[0][2], a[2][1]) * r,
         difference(a[0][1], a[1][2], a[0][2], a[1][1]) * r, std::fma(s0, r, a[1][1] * p * r)},
        {-m10 * r, difference(a[0][0], a[2][2], a[0][2], a[2][0]) * r,
         opposite(a[0][0], a[1][2], a[0][2], a[1][0]) * r, std::fma(s1, r, -(a[1][0] * p * r))},
        {m20 * r, opposite(a[0][0], a[2][1], a[0][1], a[2][0]) * r,
         difference(a[0][0], a[1][1], a[0][1], a[1][0]) * r, -(r * s2)}};
    std::copy_n(inverse[0], 12, m[0]);
    return true;
  }
};

// Rejects matrices with zeros on the whole diagonal, and those whose last two rows are linearly
// dependent.
NuqStatus checkMatrix(const NuqAffineCoeffs3D a) {
  const bool hasDiagonal =
      !(std::abs(a[0][0]) <= 1e-100 && std::abs(a[1][1]) <= 1e-100 && std::abs(a[2][2]) <= 1e-100);
  const auto areDependent = [&](int j, int k) {
    const double product = a[1][j] * a[2][k];
    const double measure =
        !(std::abs(product) <= 1e-200) ? std::fma(-a[1][k], a[2][j], product) / product
                                       : a[1][k] * a[2][j];
    return std::abs(measure) <= 1e-10;
  };
  const bool isFlat = areDependent(1, 2) && areDependent(0, 2) && areDependent(0, 1);
  return hasDiagonal && !isFlat ? nuqOk : nuqErrCoefficients;
}

// The points where planes and rows of the destination begin are accumulated. How the distance to
// the first column is added depends on isFused, which is fixed.
template <typename T, typename Sampler, typename Destination>
void warpRows(const Sampler& sampler, const Inverse& inverse, bool isFused, const NuqCuboid& voi,
              const Destination& dst) {
  // The fourth element isn't used. With a 0 there, compilers could choose an instruction that
  // valgrind lacks.
  const auto column = [&](int j) {
    return _mm256_setr_pd(inverse.m[0][j], inverse.m[1][j], inverse.m[2][j], inverse.m[2][j]);
  };
  const __m256d x0 = _mm256_set1_pd(voi.x);
  __m256d plane =
      fma(column(1), _mm256_set1_pd(voi.y), fma(column(2), _mm256_set1_pd(voi.z), column(3)));
  for (int64_t z = 0; z < voi.depth; ++z, plane += column(2)) {
    __m256d row = plane;
    for (int64_t y = 0; y < voi.height; ++y, row += column(1)) {
      const __m256d first = isFused ? fma(x0, column(0), row) : row + x0 * column(0);
      const auto points = [steps = Steps(first, column(0))](int64_t, int) mutable {
        const auto [x, y, z] = steps.next();
        return Points<Doubles>{x, y, z};
      };
      sampleRow(sampler, voi.width, points, dst.plane(voi.z + z).row(voi.y + y) + voi.x);
    }
  }
}

struct ImageWarp {
  NuqSize size;
  NuqRect srcRoi, dstRoi;
  NuqBilinearCoeffs coeffs;

  ImageWarp(const VolumeSize& srcSize, const NuqCuboid& src, const NuqCuboid& dst,
            const NuqAffineCoeffs3D m)
      : size{static_cast<int32_t>(srcSize.width), static_cast<int32_t>(srcSize.height)},
        srcRoi{src.x, src.y, src.width, src.height},
        dstRoi{dst.x, dst.y, dst.width, dst.height},
        coeffs{{0, m[0][0], m[0][1], m[0][3]}, {0, m[1][0], m[1][1], m[1][3]}} {}
};

// Source and Destination are Volume or PlaneArray.
template <typename T, typename Source, typename Destination, typename WarpImage>
NuqStatus warpVolume(const Source& src, const VolumeSize& size, const NuqCuboid& srcVoi,
                     const Destination& dst, const NuqCuboid& dstVoi,
                     const NuqAffineCoeffs3D coeffs, NuqInterpolation interpolation, void* buffer,
                     WarpImage warpImage) {
  if (NuqStatus status =
          firstError(notNull(coeffs), notEmpty(size), checkCuboid(srcVoi), checkCuboid(dstVoi))) {
    return status;
  }
  if (NuqStatus status = firstError(checkMatrix(coeffs), checkInterpolation(interpolation))) {
    return status;
  }
  if (size.depth == 1) {
    const ImageWarp image(size, srcVoi, dstVoi, coeffs);
    return warpImage(src.plane(0).pixels, image.size, static_cast<int32_t>(src.rowStep),
                     image.srcRoi, dst.plane(0).pixels, static_cast<int32_t>(dst.rowStep),
                     image.dstRoi, image.coeffs, interpolation, buffer);
  }
  if (beginsOutside(srcVoi, size)) return nuqWarnVolumeOutside;
  Inverse inverse;
  if (!inverse.invert(coeffs)) return nuqErrCoefficients;
  const NuqInterpolation usable = usableInterpolation(interpolation, size);
  const bool isFused = std::is_same_v<Source, Volume<const T>> && usable != nuqInterCubicB05C03;
  Source source = src;
  source.rowStep = wholeStep<T>(src.rowStep);
  withSampler<T>(usable, source, Bounds3D(srcVoi, size),
                 [&](const auto& sampler) { warpRows<T>(sampler, inverse, isFused, dstVoi, dst); });
  return nuqOk;
}

}  // namespace
}  // namespace nuqi

using namespace nuqi;

NuqStatus nuqrWarpAffineGetBufSize(NuqVolumeSize srcVolume, NuqCuboid srcVoi, NuqCuboid dstVoi,
                                   const NuqAffineCoeffs3D coeffs, int32_t numChannels,
                                   NuqInterpolation interpolation, int32_t* bufferSize) {
  const VolumeSize size(srcVolume);
  if (NuqStatus status = firstError(
          notNull(bufferSize, coeffs), notEmpty(size), checkCuboid(srcVoi), checkCuboid(dstVoi),
          numChannels != 1 ? nuqErrChannelCount : nuqOk, checkInterpolation(interpolation))) {
    return status;
  }
  const ImageWarp image(size, srcVoi, dstVoi, coeffs);
  const auto query = [&](const NuqBilinearCoeffs transform, NuqInterpolation known) {
    return nuqiWarpBilinearGetBufferSize(
        image.size, image.srcRoi, image.dstRoi, nuqWarpForward, transform, known, bufferSize);
  };
  if (size.depth == 1) return query(image.coeffs, interpolation);
  // Volumes with several planes need no buffer. But when a volume is processed in slabs, the last
  // one can have a single plane, which is warped as an image: that takes the same buffer for any
  // transform.
  constexpr NuqBilinearCoeffs identity = {{0, 1}, {0, 0, 1}};
  *bufferSize = 0;
  query(identity, nuqInterNearest);
  return nuqOk;
}

#define FORMS(code, T)                                                                             \
  NuqStatus nuqrWarpAffine_##code##_C1V(                                                           \
      const T* src, NuqVolumeSize srcVolume, int32_t srcStep, int32_t srcPlaneStep,                \
      NuqCuboid srcVoi, T* dst, int32_t dstStep, int32_t dstPlaneStep, NuqCuboid dstVoi,           \
      const NuqAffineCoeffs3D coeffs, NuqInterpolation interpolation, void* buffer) {              \
    if (NuqStatus status = notNull(src, dst)) return status;                                       \
    return warpVolume<T>(Volume<const T>{src, srcPlaneStep, srcStep}, srcVolume, srcVoi,           \
                         Volume<T>{dst, dstPlaneStep, dstStep}, dstVoi, coeffs, interpolation,     \
                         buffer, nuqiWarpBilinear_##code##_C1R);                                   \
  }                                                                                                \
  NuqStatus nuqrWarpAffine_##code##_C1PV(                                                          \
      const T* const* src, NuqVolumeSize srcVolume, int32_t srcStep, NuqCuboid srcVoi,             \
      T* const* dst, int32_t dstStep, NuqCuboid dstVoi, const NuqAffineCoeffs3D coeffs,            \
      NuqInterpolation interpolation, void* buffer) {                                              \
    if (NuqStatus status = notNull(src, dst)) return status;                                       \
    return warpVolume<T>(                                                                          \
        PlaneArray<const T>{src, srcStep}, srcVolume, srcVoi, PlaneArray<T>{dst, dstStep}, dstVoi, \
        coeffs, interpolation, buffer, nuqiWarpBilinear_##code##_C1R);                             \
  }

FORMS(8u, uint8_t)
FORMS(16u, uint16_t)
FORMS(32f, float)
