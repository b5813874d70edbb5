// Resizes of volumes: the checks, and the positions of the results along each axis. The centre of
// result x comes from (x + 0.5 - shift) / factor in the source. Nearest-neighbour resizing is done
// here, interpolation in volume/resize.h.
#include "volume/resize.h"

#include <nuqr/resize.h>

#include "core/float_environment.h"
#include "volume/check.h"
#include "volume/resize_cubic.h"
#include "volume/resize_linear.h"

namespace nuqi::resize3d {
namespace {

// The extent of a cuboid along one axis.
struct Extent {
  int32_t begin, count;
  // Added in 64 bits, since begin + count can exceed the range of int32_t. A double holds the sum
  // exactly.
  double end() const { return static_cast<double>(int64_t{begin} + count); }
};

// The first voxel that is written, and the one after the last. A voxel is written if its centre
// lies within the resized cuboid of the source, or exactly on its face.
double firstVoxel(double from) {
  // Voxel 2 has its centre at 2.5. If the cuboid begins at 2.5, the sum is 2.9999999999 and voxel
  // 2 is the first one; if it begins at 2.6, the sum is 3.0999999999 and voxel 3 is. Truncation
  // goes towards zero, so a begin of -1.2 gives zero, not -1.
  return std::trunc(0.4999999999 + from);
}
double endVoxel(double to) {
  // The counterpart of firstVoxel, with the tolerance on the other side: an end of 2.5 gives 3, so
  // voxel 2 is still written, while an end of 2.4 gives 2 and leaves it out.
  return std::trunc(0.5000000001 + to);
}

// Factors must be positive and finite, and so must their reciprocals.
template <typename... Factors>
NuqStatus checkFactors(Factors... factors) {
  // A NaN fails the first comparison. A factor such as 1e-310 is positive and finite, but its
  // reciprocal overflows to infinity, which would spoil the divisions in mapAxis.
  const auto isValid = [](double factor) {
    return factor > 0 && std::isfinite(factor) && std::isfinite(1 / factor);
  };
  return (isValid(factors) && ...) ? nuqOk : nuqErrResizeFactor;
}

// The arguments of a call, except for the volumes.
struct Request {
  // The forms fill the members by position, and checkAndResize unpacks them by position under
  // other names. A member that is added or moved here has to be changed in both places, and two
  // neighbours of one type could be swapped without an error.
  VolumeSize srcSize;
  NuqCuboid srcVoi, dstVoi;
  double xFactor, yFactor, zFactor, xShift, yShift, zShift;
  NuqInterpolation interpolation;
  void* buffer;
};

// Computes where the results along an axis lie in the source. Returns false if there are none.
bool mapAxis(int64_t srcSize, const Extent& src, const Extent& dst, double factor, double shift,
             Mapping& mapping) {
  // The cuboid may reach past the end of the volume: one that begins at 6 with a count of 8 ends
  // at 10 if the source has 10 voxels.
  const double srcEnd = std::min(static_cast<double>(srcSize), src.end());
  // Intersects the resized source cuboid with the destination cuboid. Source voxels 0 to 4 with
  // factor 2 and shift 1 cover 1 to 9. If the destination cuboid covers 0 to 6, first is 1 and end
  // is 6, which makes five results.
  const double first =
      firstVoxel(std::max(std::fma(factor, src.begin, shift), static_cast<double>(dst.begin)));
  const double end = endVoxel(std::min(std::fma(factor, srcEnd, shift), dst.end()));
  // Negated so that a NaN, which a shift can bring in, also counts as having no results. An
  // infinite shift ends here too, so the conversions below get finite values.
  if (!(first < end)) return false;
  // The inverse of x * factor + shift. With factor 2 and shift 1 these are 0.5 and -0.5, so the
  // centre of result 1, at 1.5, comes from 0.25 in the source.
  mapping = {srcSize, static_cast<int64_t>(first), static_cast<int64_t>(end - first), 1 / factor,
             -shift / factor};
  return true;
}

// The nearest source voxel of each result; midway between two, the first one.
int32_t* nearestVoxels(const Mapping& mapping, BufferAreas& areas) {
  int32_t* const index = areas.take<int32_t>(mapping.count);
  for (int64_t i = 0; i < mapping.count; ++i) {
    // The small subtraction decides ties. With factor 0.5 and no shift, the centre of result 0
    // maps to exactly 1.0, the face between voxels 0 and 1. Just below that, it truncates to voxel
    // 0.
    const double position =
        std::fma(static_cast<double>(mapping.first + i) + 0.5, mapping.inverse, mapping.offset) -
        1e-10;
    // Clamped while still a double, so that the conversion can't overflow. No value is negative by
    // then, so truncation rounds down.
    index[i] =
        static_cast<int32_t>(std::clamp(position, 0.0, static_cast<double>(mapping.srcSize - 1)));
  }
  return index;
}

// Rows that repeat the one above, or the one in the previous plane, are copied from the
// destination.
template <typename T, typename Source, typename Destination>
void resizeNearest(const Mapping& mapX, const Mapping& mapY, const Mapping& mapZ,
                   BufferAreas& areas, const Source& src, const Destination& dst) {
  // The entries count from the first result of each axis, but their values are voxel numbers in
  // the whole source volume. That is why src is used without an offset, while dst has to be the
  // part that starts at the first results.
  const int32_t *const x = nearestVoxels(mapX, areas), *const y = nearestVoxels(mapY, areas),
                       *const z = nearestVoxels(mapZ, areas);
  for (int64_t k = 0; k < mapZ.count; ++k) {
    for (int64_t j = 0; j < mapY.count; ++j) {
      T* const row = dst.plane(k).row(j);
      const int64_t rowBytes = mapX.count * int64_t{sizeof(T)};
      // Relies on planes being written in ascending order, since row j of plane k - 1 has to be
      // complete. With a depth factor of 3 and no shift, z is 0, 0, 0, 1, 1, 1, and two planes of
      // three are copies. It is enough to compare neighbours, as positions never decrease along an
      // axis.
      if (k > 0 && z[k] == z[k - 1]) {
        copyBytes(row, dst.plane(k - 1).row(j), rowBytes);
      } else if (j > 0 && y[j] == y[j - 1]) {
        copyBytes(row, dst.plane(k).row(j - 1), rowBytes);
      } else {
        const T* const from = src.plane(z[k]).row(y[j]);
        for (int64_t i = 0; i < mapX.count; ++i) storeElement(row + i, loadElement(from + x[i]));
      }
    }
  }
}

// Not inlined, since compilers would move float operations across the change of floating-point
// settings.
template <typename Method, typename Source, typename Destination>
[[gnu::noinline]] void resizeCubic(const resize::Cubic& cubic, const Mapping& x, const Mapping& y,
                                   const Mapping& z, BufferAreas& areas, const Source& src,
                                   const Destination& dst) {
  // The constructor computes the weights, so these too are calculated under the settings of the
  // caller's FloatScope.
  resizeVolume(Method(cubic, x, y, z, areas), src, dst);
}

// Nearest and linear are handled before this is called, so the default stands for the remaining
// modes that checkInterpolation accepts.
resize::Cubic cubicOf(NuqInterpolation interpolation) {
  switch (interpolation) {
    case nuqInterLagrange:
      return resize::lagrange;
    case nuqInterBSpline:
      return resize::exactCubicOf(1, 0);
    case nuqInterCubic:
      return resize::catmullRom;
    default:
      return resize::exactCubicOf(0.5f, 0.3f);
  }
}

// Source and Destination are Volume or PlaneArray.
template <typename T, typename Source, typename Destination>
NuqStatus checkAndResize(const Source& src, const Destination& dst, const Request& call) {
  const auto& [size, from, to, xFactor, yFactor, zFactor, xShift, yShift, zShift, interpolation,
               buffer] = call;
  if (NuqStatus status =
          firstError(notNull(buffer), notEmpty(size), checkCuboid(from), checkCuboid(to),
                     checkFactors(xFactor, yFactor, zFactor), checkInterpolation(interpolation))) {
    return status;
  }
  // Only the begin matters here. A cuboid that begins inside and ends outside goes on, and mapAxis
  // cuts it off.
  if (beginsOutside(from, size)) return nuqWarnVolumeOutside;
  Mapping x, y, z;
  // One axis without results is enough to stop. Nothing has been written by then, neither to the
  // work buffer nor to the destination.
  if (!mapAxis(size.width, {from.x, from.width}, {to.x, to.width}, xFactor, xShift, x) ||
      !mapAxis(size.height, {from.y, from.height}, {to.y, to.height}, yFactor, yShift, y) ||
      !mapAxis(size.depth, {from.z, from.depth}, {to.z, to.depth}, zFactor, zShift, z)) {
    return nuqWarnNoOperation;
  }
  // The call isn't told the length of the buffer. What a method takes from it must therefore fit
  // into the size that nuqrResizeGetBufSize reports.
  BufferAreas areas(buffer, alignof(float));
  // The methods count results from 0 on each axis. This view places result 0 at the first voxel
  // that mapAxis found, counted from the voxel that dst points to.
  const VolumePart<Destination> results{dst, x.first, y.first, z.first};
  if (interpolation == nuqInterNearest) {
    resizeNearest<T>(x, y, z, areas, src, results);
  } else if (interpolation == nuqInterLinear) {
    using Method = std::conditional_t<sizeof(T) == 1, LinearBytes, LinearFloats<T>>;
    resizeVolume(Method(x, y, z, areas), src, results);
  } else {
    // Must outlive the call below, and ends with this branch. The nearest and linear branches run
    // with the caller's settings.
    const FloatScope scope(flushSubnormals);
    resizeCubic<CubicFloats<T>>(cubicOf(interpolation), x, y, z, areas, src, results);
  }
  return nuqOk;
}

}  // namespace
}  // namespace nuqi::resize3d

using namespace nuqi;
using namespace nuqi::resize3d;

// Finds the destination cuboid by the same rounding as mapAxis, but without a volume size to cut
// it off. Begin 2 and count 4 with factor 1.5 and no shift cover 3 to 9, which gives begin 3 and
// count 6. If a check fails, *dstCuboid isn't written.
NuqStatus nuqrGetResizeCuboid(NuqCuboid srcVoi, NuqCuboid* dstCuboid, double xFactor,
                              double yFactor, double zFactor, double xShift, double yShift,
                              double zShift, NuqInterpolation interpolation) {
  if (NuqStatus status =
          firstError(notNull(dstCuboid), checkCuboid(srcVoi),
                     checkFactors(xFactor, yFactor, zFactor), checkInterpolation(interpolation))) {
    return status;
  }
  // Collected in a local variable, because a later axis may turn out empty after the first ones
  // have been stored. The caller gets a complete cuboid or one of zeros.
  NuqCuboid cuboid;
  const auto find = [](const Extent& src, double factor, double shift, int32_t& begin,
                       int32_t& count) {
    // Keeps both ends within int32_t and cuts off what lies before voxel 0: a range from -3 to 5
    // becomes begin 0 and count 5.
    const auto limited = [](double voxel) { return std::clamp<double>(voxel, 0, INT32_MAX); };
    const double first = limited(firstVoxel(std::fma(factor, src.begin, shift)));
    const double end = limited(endVoxel(std::fma(factor, src.end(), shift)));
    if (!(first < end)) return false;
    begin = static_cast<int32_t>(first), count = static_cast<int32_t>(end - first);
    return true;
  };
  if (!find({srcVoi.x, srcVoi.width}, xFactor, xShift, cuboid.x, cuboid.width) ||
      !find({srcVoi.y, srcVoi.height}, yFactor, yShift, cuboid.y, cuboid.height) ||
      !find({srcVoi.z, srcVoi.depth}, zFactor, zShift, cuboid.z, cuboid.depth)) {
    *dstCuboid = {};
    return nuqWarnNoOperation;
  }
  *dstCuboid = cuboid;
  return nuqOk;
}

// The reported sizes are fixed. The areas of each interpolation fit into them.
NuqStatus nuqrResizeGetBufSize(NuqCuboid srcVoi, NuqCuboid dstVoi, int32_t numChannels,
                               NuqInterpolation interpolation, int32_t* bufferSize) {
  if (NuqStatus status = firstError(
          notNull(bufferSize), checkCuboid(srcVoi), checkCuboid(dstVoi),
          numChannels != 1 ? nuqErrChannelCount : nuqOk, checkInterpolation(interpolation))) {
    return status;
  }
  // Only the destination cuboid counts, since mapAxis never finds more results than it has voxels
  // along an axis. A plain int32_t would not do for the products: 20000 by 20000 voxels at 16
  // bytes are 6.4e9.
  const ByteCount width = dstVoi.width, height = dstVoi.height, depth = dstVoi.depth;
  const auto sides = [&](int64_t multiple) {
    return (width.roundedUp(multiple) + height.roundedUp(multiple) + depth.roundedUp(multiple)) * 4;
  };
  const ByteCount pitch = width.roundedUp(64);
  // This is all that nearest gets, and it holds the three index arrays of resizeNearest. For 10 x
  // 20 x 5 results it is (16 + 32 + 16) * 4 + 64 = 320 bytes, of which the indices fill 140.
  ByteCount bytes = sides(16) + 64;
  if (interpolation == nuqInterLinear) {
    bytes = bytes + sides(64) + height * pitch * 8 + (width * 2 + 64).roundedUp(64) * 4 +
            ((width + height) * 8 + 64).roundedUp(64) * 4;
  } else if (interpolation != nuqInterNearest) {
    // The large term covers the four planes of floats in CubicMemory. The next one covers the x
    // weights and the four rows, 16 bytes per column each, and the two after it cover the y and z
    // weights. More taps or a wider value type would need larger terms.
    bytes = bytes + sides(64) + height * pitch * 16 + (width * 4 + 192).roundedUp(64) * 8 +
            (height * 4 + 192).roundedUp(64) * 4 + (depth * 4 + 192).roundedUp(64) * 4 +
            (width + height) * 512 + 768;
  }
  return reportSize(bytes, bufferSize);
}

// Both steps go through wholeStep here, before any method sees them. A null src or dst is reported
// before all other errors, and a null buffer only in checkAndResize.
#define FORMS(code, T)                                                                             \
  NuqStatus nuqrResize_##code##_C1V(                                                               \
      const T* src, NuqVolumeSize srcVolume, int32_t srcStep, int32_t srcPlaneStep,                \
      NuqCuboid srcVoi, T* dst, int32_t dstStep, int32_t dstPlaneStep, NuqCuboid dstVoi,           \
      double xFactor, double yFactor, double zFactor, double xShift, double yShift, double zShift, \
      NuqInterpolation interpolation, void* buffer) {                                              \
    if (NuqStatus status = notNull(src, dst)) return status;                                       \
    return checkAndResize<T>(                                                                      \
        Volume<const T>{src, wholeStep<T>(srcPlaneStep), wholeStep<T>(srcStep)},                   \
        Volume<T>{dst, wholeStep<T>(dstPlaneStep), wholeStep<T>(dstStep)},                         \
        {srcVolume, srcVoi, dstVoi, xFactor, yFactor, zFactor, xShift, yShift, zShift,             \
         interpolation, buffer});                                                                  \
  }                                                                                                \
  NuqStatus nuqrResize_##code##_C1PV(                                                              \
      const T* const* src, NuqVolumeSize srcVolume, int32_t srcStep, NuqCuboid srcVoi,             \
      T* const* dst, int32_t dstStep, NuqCuboid dstVoi, double xFactor, double yFactor,            \
      double zFactor, double xShift, double yShift, double zShift, NuqInterpolation interpolation, \
      void* buffer) {                                                                              \
    if (NuqStatus status = notNull(src, dst)) return status;                                       \
    return checkAndResize<T>(                                                                      \
        PlaneArray<const T>{src, wholeStep<T>(srcStep)},                                           \
        PlaneArray<T>{dst, wholeStep<T>(dstStep)},                                                 \
        {srcVolume, srcVoi, dstVoi, xFactor, yFactor, zFactor, xShift, yShift, zShift,             \
         interpolation, buffer});                                                                  \
  }

// Linear resizing uses LinearBytes for 8u and LinearFloats for the other two, while cubic resizing
// uses CubicFloats for all three.
FORMS(8u, uint8_t)
FORMS(16u, uint16_t)
FORMS(32f, float)
