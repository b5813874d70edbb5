// Remaps of volumes: each result is sampled from the source at a point that is given by three maps.
// A volume of one plane is remapped as an image.
#include <nuqi/remap.h>
#include <nuqr/remap.h>

#include "volume/samplers.h"

namespace nuqi {
namespace {

// The three maps, which hold the coordinates of the points.
template <typename Map>
struct Maps {
  // The maps are indexed by the position of the result, so each of them needs as many rows and
  // planes as the destination.
  Map x, y, z;

  // Looks up the three row pointers once per row of results. The returned function keeps copies of
  // them and only adds i, the first of up to eight results that it loads. The pointers still refer
  // to the caller's maps.
  auto row(int64_t plane, int64_t y0) const {
    return [rowX = x.plane(plane).row(y0), rowY = y.plane(plane).row(y0),
            rowZ = z.plane(plane).row(y0)](int64_t i, int count) NUQI_INLINE_LAMBDA {
      // Lane k is loaded if k < count: a count of 3 loads lanes 0 to 2, and a count of 8 or more
      // loads all eight. The other lanes become zero, and their memory isn't touched, so the end
      // of a map row may be the end of its allocation.
      const __m256i mask =
          _mm256_cmpgt_epi32(_mm256_set1_epi32(count), _mm256_setr_epi32(0, 1, 2, 3, 4, 5, 6, 7));
      return Points<__m256>{_mm256_maskload_ps(rowX + i, mask), _mm256_maskload_ps(rowY + i, mask),
                            _mm256_maskload_ps(rowZ + i, mask)};
    };
  }
};

// Source, Map and Destination are Volume or PlaneArray.
template <typename T, typename Source, typename Map, typename Destination, typename RemapImage>
NuqStatus remap(const Source& src, const VolumeSize& srcSize, const NuqCuboid& voi,
                const Maps<Map>& maps, const Destination& dst, const NuqVolumeSize& dstSize,
                NuqInterpolation interpolation, RemapImage remapImage) {
  // These checks come before the branch for a single plane, so both ways report the same errors in
  // the same order.
  if (NuqStatus status =
          firstError(notEmpty(srcSize), checkCuboid(voi), notEmpty(VolumeSize(dstSize)),
                     checkInterpolation(interpolation))) {
    return status;
  }
  // Only plane 0 of the x map, the y map and the destination takes part here. The z map, the z
  // range of the cuboid and the depth of the destination have no influence on the result.
  if (srcSize.depth == 1) {
    // The forms below fill rowStep from int32_t arguments, so the cast back loses nothing. The
    // image function gets the caller's step of the source, since wholeStep is applied only further
    // down.
    const auto step = [](const auto& volume) { return static_cast<int32_t>(volume.rowStep); };
    return remapImage(src.plane(0).pixels,
                      {static_cast<int32_t>(srcSize.width), static_cast<int32_t>(srcSize.height)},
                      step(src), {voi.x, voi.y, voi.width, voi.height}, maps.x.plane(0).pixels,
                      step(maps.x), maps.y.plane(0).pixels, step(maps.y), dst.plane(0).pixels,
                      step(dst), {dstSize.width, dstSize.height}, interpolation);
  }
  // Reached only by sources that don't have exactly one plane. The destination stays as it was.
  if (beginsOutside(voi, srcSize)) return nuqWarnVolumeOutside;
  Source source = src;
  source.rowStep = wholeStep<T>(src.rowStep);
  // The interpolation is chosen once, outside the loops. The generic lambda is compiled for each
  // type of sampler, so no choice is left to make per row.
  withSampler<T>(usableInterpolation(interpolation, srcSize), source, Bounds3D(voi, srcSize),
                 [&](const auto& sampler) {
                   for (int64_t z = 0; z < dstSize.depth; ++z) {
                     for (int64_t y = 0; y < dstSize.height; ++y) {
                       sampleRow(sampler, dstSize.width, maps.row(z, y), dst.plane(z).row(y));
                     }
                   }
                 });
  return nuqOk;
}

}  // namespace
}  // namespace nuqi

using namespace nuqi;

// Defines two functions per element type: C1V takes volumes in one block with a plane step, C1PV
// takes arrays of plane pointers. Volume expects the plane step before the row step, the reverse
// of the parameter order. Both are int32_t, so a mix-up would still compile.
#define FORMS(code, T)                                                                            \
  NuqStatus nuqrRemap_##code##_C1V(                                                               \
      const T* src, NuqVolumeSize srcVolume, int32_t srcStep, int32_t srcPlaneStep,               \
      NuqCuboid srcVoi, const float* xMap, const float* yMap, const float* zMap, int32_t mapStep, \
      int32_t mapPlaneStep, T* dst, int32_t dstStep, int32_t dstPlaneStep,                        \
      NuqVolumeSize dstVolume, NuqInterpolation interpolation) {                                  \
    if (NuqStatus status = notNull(src, dst, xMap, yMap, zMap)) return status;                    \
    const auto map = [=](const float* coordinates) {                                              \
      return Volume<const float>{coordinates, mapPlaneStep, mapStep};                             \
    };                                                                                            \
    return remap<T>(                                                                              \
        Volume<const T>{src, srcPlaneStep, srcStep}, srcVolume, srcVoi,                           \
        Maps<Volume<const float>>{map(xMap), map(yMap), map(zMap)},                               \
        Volume<T>{dst, dstPlaneStep, dstStep}, dstVolume, interpolation, nuqiRemap_##code##_C1R); \
  }                                                                                               \
  NuqStatus nuqrRemap_##code##_C1PV(                                                              \
      const T* const* src, NuqVolumeSize srcVolume, int32_t srcStep, NuqCuboid srcVoi,            \
      const float* const* xMap, const float* const* yMap, const float* const* zMap,               \
      int32_t mapStep, T* const* dst, int32_t dstStep, NuqVolumeSize dstVolume,                   \
      NuqInterpolation interpolation) {                                                           \
    if (NuqStatus status = notNull(src, dst, xMap, yMap, zMap)) return status;                    \
    return remap<T>(                                                                              \
        PlaneArray<const T>{src, srcStep}, srcVolume, srcVoi,                                     \
        Maps<PlaneArray<const float>>{{xMap, mapStep}, {yMap, mapStep}, {zMap, mapStep}},         \
        PlaneArray<T>{dst, dstStep}, dstVolume, interpolation, nuqiRemap_##code##_C1R);           \
  }

// The code becomes part of the function names and also picks the image function: 8u calls
// nuqiRemap_8u_C1R. The type must therefore be the element type of that function.
FORMS(8u, uint8_t)
FORMS(16u, uint16_t)
FORMS(32f, float)
