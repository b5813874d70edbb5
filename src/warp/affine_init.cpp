// The specs of affine warps, and the size of the work buffer for all warps with a spec.
#include <nuqi/warp_affine.h>

#include <algorithm>
#include <cmath>
#include <cstring>
#include <optional>

#include "warp/perspective_points.h"
#include "warp/request.h"
#include "warp/scaling.h"

namespace nuqi::warp {
namespace {

// Builds the specs that affine warps draw from, and reports the bytes that specs and work buffers
// need. Both the size query and init check a request, invert its matrix, and then look for a shift
// by whole pixels or for the destination rows that the images of source rectangles cover. They
// check in a different order and can use different rectangles for cubics, so their results can
// differ. init takes the spec and its tables from the caller's memory through BufferAreas, while
// the query runs the same takeTables on areas without memory. getBufferSize needs a finished spec,
// of an affine or a perspective warp.
struct Matrices {
  NuqAffineCoeffs toSource, toDestination;
};

// Finds the matrices of both directions. A matrix that is singular, or can't be inverted in double
// precision, is an error.
NuqStatus invert(const Request& request, Matrices& matrices) {
  const auto& c = request.coeffs;
  const bool isForward = request.direction == nuqWarpForward;
  // Forward coefficients map the source to the destination, backward ones the destination to the
  // source. The given matrix is stored as it is, and only the other one is computed.
  auto& given = isForward ? matrices.toDestination : matrices.toSource;
  for (int i = 0; i < 6; ++i) {
    // Infinite and NaN coefficients must be refused before the products below are formed from
    // them.
    if (!std::isfinite(c[i / 3][i % 3])) return nuqErrCoefficients;
    given[i / 3][i % 3] = c[i / 3][i % 3];
  }
  // The difference p - q is the determinant of the matrix without its shifts. For rows that start
  // with 2, 4 and 1, 2, both products are 4, so the matrix is singular.
  const double p = c[0][0] * c[1][1], q = c[0][1] * c[1][0];
  const bool isInverted =
      ownInvertAffine_64f(given, isForward ? matrices.toSource : matrices.toDestination);
  return isSameProduct(p, q, p - q) || !isInverted ? nuqErrCoefficients : nuqOk;
}

// Returns the translation of a warp that only moves the source by whole pixels. Cubics with B other
// than 0 also smooth, so they don't count.
std::optional<Translation> translationOf(const Request& request) {
  const auto& c = request.coeffs;
  const auto isInteger = [](double shift) {
    // Accepts -2^31 but not 2^31, the range of a 32-bit integer. NaN fails the comparisons.
    return std::abs(shift) <= 0x1p31 && shift < 0x1p31 && shift == std::trunc(shift);
  };
  if (c[0][0] != 1 || c[0][1] != 0 || c[1][0] != 0 || c[1][1] != 1 || !isInteger(c[0][2]) ||
      !isInteger(c[1][2]) || request.cubicB != 0) {
    return std::nullopt;
  }
  // Backward coefficients say where a destination pixel comes from, so the source moves the other
  // way: a backward shift of 5 moves it by -5. Negating -2^31 needs the 64-bit type.
  const int64_t sign = request.direction == nuqWarpForward ? 1 : -1;
  return Translation{sign * static_cast<int64_t>(c[0][2]), sign * static_cast<int64_t>(c[1][2])};
}

// Whether a translated source has a pixel in the destination.
bool isVisible(const Translation& shift, const Region& src, const Region& dst) {
  const auto overlaps = [](int64_t first, int64_t srcSize, int64_t dstSize) {
    // A source of 10 pixels shifted by -9 still shows its last pixel at 0. Shifted by -10 it ends
    // at 0 and shows none, as does a shift by the full size of the destination.
    return first < dstSize && first + srcSize > 0;
  };
  return overlaps(shift.x, src.width, dst.width) && overlaps(shift.y, src.height, dst.height);
}

// The rectangles that the inner and the outer pixels show, in coordinates of the source.
struct Parts {
  // Where results depend on source pixels alone, or on those that the border supplies in memory.
  Corners inner;
  // Set only if pixels beyond the inner rectangle need a table of their own.
  std::optional<Corners> outer;
};

Parts partsOf(const Request& request) {
  const Corners all = Corners::ofSize(request.src.width, request.src.height);
  const BorderWord border = request.border;
  const bool isConstant = border.is(nuqBorderConstant);
  if (!request.isCubic()) {
    // With a constant border, nearest still picks a source pixel up to half a pixel outside, and
    // linear blends with the border up to a whole pixel outside.
    const double reach = request.interpolation == nuqInterNearest ? 0.5 : 1;
    return {all, isConstant ? std::optional(all.grownBy(reach)) : std::nullopt};
  }
  // A cubic reads one more pixel on each side, or the border where there is none in memory.
  if (border.is(nuqBorderTransparent)) {
    // Each side is judged alone: if only the left one is in memory, the left margin is 0 and the
    // other three are 1.
    const auto margin = [&](int32_t side) { return (border.word & side) != 0 ? 0.0 : 1.0; };
    return {{margin(nuqBorderInMemoryLeft), margin(nuqBorderInMemoryTop),
             all.x1 - margin(nuqBorderInMemoryRight), all.y1 - margin(nuqBorderInMemoryBottom)},
            all};
  }
  // For the remaining borders a single side in memory is enough to keep the whole rectangle.
  // Without any, it shrinks by a pixel on each side.
  const bool isPlain = border.sidesInMemory() == 0;
  // Two pixels is how far a cubic's taps reach. A point at -1.5 has its taps at -3, -2, -1 and 0,
  // so it still reads one column of the source.
  return {isPlain ? all.grownBy(-1) : all,
          isConstant && isPlain ? std::optional(all.grownBy(2)) : std::nullopt};
}

// For cubics, size queries assume more outer pixels than there are. This is fixed, because warnings
// depend on it.
Parts queriedPartsOf(const Request& request) {
  Parts parts = partsOf(request);
  // Only these two borders are widened, and only with some side in memory. init uses partsOf
  // directly and doesn't see this rectangle.
  const bool hasOuter =
      request.border.is(nuqBorderTransparent) || request.border.is(nuqBorderConstant);
  if (request.isCubic() && hasOuter && request.border.sidesInMemory() != 0) {
    parts.outer = Corners::ofSize(request.src.width, request.src.height).grownBy(2);
  }
  return parts;
}

// The destination rows, with a span of columns for each, that the images of the two rectangles
// cover. The outer table exists only if there is an outer rectangle.
struct Tables {
  RowTable inner;
  std::optional<RowTable> outer;

  // A missing outer table counts as empty, so that the inner one decides alone.
  bool areEmpty() const { return inner.rows.isEmpty() && (!outer || outer->rows.isEmpty()); }
};

// Finds the rows of both rectangles' images. These must be convex, except for the inner one of most
// cubics. An empty rectangle covers no pixels.
NuqStatus takeTables(const Request& request, const NuqAffineCoeffs toDestination,
                     const Parts& parts, BufferAreas& areas, Tables& tables) {
  const auto take = [&](const Corners& corners, bool mustBeConvex, RowTable& table) {
    const Quad quad = ownAffineRectToQuad(toDestination, corners);
    const bool isConvex = drawnShape(quad) == Shape::Convex;
    // Only a convex quad is turned into a polygon. Otherwise the table gets no rows and an area of
    // zero spans, so that it is valid without taking space.
    table = isConvex && !corners.isEmpty() ? takeRows(Polygon(quad), request.dst, areas)
                                           : RowTable{emptySpan, areas.take<Span>(0)};
    return isConvex || !mustBeConvex ? nuqOk : nuqErrCoefficients;
  };
  // The inner rectangle of a cubic can shrink to nothing if the source is small, which is no
  // error. With all sides in memory it isn't shrunk, so it has to be convex as for the other
  // interpolations.
  const bool mustBeConvex = !request.isCubic() || request.border.isAllInMemory();
  const NuqStatus status = take(parts.inner, mustBeConvex, tables.inner);
  if (status != nuqOk || !parts.outer) return status;
  // emplace makes the outer table exist before it is filled. It takes its area after the inner
  // one. An outer rectangle must be convex for cubics too.
  return take(*parts.outer, true, tables.outer.emplace());
}

// A size that is passed by pointer can be missing, which is reported like any other null pointer.
NuqStatus checkRecords(const Request& request) {
  return request.src.isMissing || request.dst.isMissing ? nuqErrNullPointer : nuqOk;
}

template <typename Size>
NuqStatus getSize(const Request& request, Size* specSize, Size* initBufferSize) {
  Matrices matrices;
  // The order of the arguments is the order of precedence: if both a pointer and a size are wrong,
  // the null pointer is reported. Moving a check changes which status callers get.
  if (NuqStatus status = firstError(
          notNull(specSize, initBufferSize), request.border.check(), notNull(request.coeffs),
          checkRecords(request), notEmpty(request.src), notEmpty(request.dst), checkLimits(request),
          checkType(request.type), checkInterpolation(request.interpolation),
          checkDirection(request.direction))) {
    return status;
  }
  // invert reads the coefficients, so it can't join the call above. The arguments of a call are
  // evaluated before the function can pick the first error, and the coefficients might be null
  // there.
  if (NuqStatus status = firstError(invert(request, matrices), checkThickness(request.src))) {
    return status;
  }

  NuqStatus warning = nuqOk;
  const auto translation = translationOf(request);
  // A cubic that only shifts by whole pixels still goes through the tables here, although init
  // treats it as a translation if B is 0.
  if (translation && !request.isCubic()) {
    const bool isSeen = isVisible(*translation, request.src, request.dst);
    // Any other border word, even a transparent one with sides in memory, gives no warning for a
    // shift.
    if (!isSeen && request.border.word == nuqBorderTransparent) warning = nuqWarnQuadOutside;
  } else {
    BufferAreas areas;
    Tables tables;
    if (NuqStatus status =
            takeTables(request, matrices.toDestination, queriedPartsOf(request), areas, tables)) {
      return status;
    }
    // A border that fills pixels draws something even if the source isn't seen, so there is no
    // warning. With sides in memory, the query doesn't count on that.
    const bool fillsAlone = request.border.fillsPixels() && request.border.sidesInMemory() == 0;
    if (tables.areEmpty() && !fillsAlone) warning = nuqWarnQuadOutside;
  }
  // The coefficients aren't passed, so the room for a scaling is the same for every matrix.
  const ByteCount scaling = scalingBytes(request.dst, request.type, request.interpolation);
  // If the size can't be reported, this returns before initBufferSize is written.
  if (NuqStatus status = reportSize(specBytes(request) + scaling, specSize)) return status;
  *initBufferSize = initBufferBytes;
  return warning;
}

// Does its work in a local spec and copies that to the caller's memory at the end, so that an
// error on the way doesn't leave a half-filled one there.
NuqStatus init(const Request& request, void* memory, const void* initBuffer) {
  const BorderWord border = request.border;
  const bool isConstant = border.is(nuqBorderConstant);
  Matrices matrices;
  // The interpolation isn't checked, as the macros below set it to a constant. As in getSize, the
  // coefficients must be known to exist before the next group of checks.
  if (NuqStatus status = firstError(
          border.check(), notNull(memory, request.coeffs), checkRecords(request),
          notEmpty(request.src), notEmpty(request.dst), checkType(request.type),
          checkDirection(request.direction))) {
    return status;
  }
  // The value of the border is required only if the border is constant, and the init buffer only
  // for cubics. The other init functions pass null for it.
  if (NuqStatus status = firstError(
          invert(request, matrices), isConstant ? notNull(request.borderValue) : nuqOk,
          oneThreeOrFour(request.channels), checkSmoothEdge(request),
          request.isCubic() ? notNull(initBuffer) : nuqOk, checkThickness(request.src),
          checkLimits(request))) {
    return status;
  }

  // The spec must be the first area, because Spec::in has to find it again from the address of the
  // memory alone.
  BufferAreas areas(memory, alignof(Spec));
  Spec& result = *new (areas.take<Spec>(1)) Spec{};  // unusable until it is complete
  Spec spec = request.spec();
  // Cubics only store the border's value if there are no pixels in memory on any side. This is
  // fixed.
  if (isConstant && (!request.isCubic() || border.sidesInMemory() == 0)) {
    std::copy_n(request.borderValue, request.channels, spec.borderValue);
  }

  // A translation needs no tables, no scaling and no matrix, so these are only filled in for other
  // warps.
  if (const auto translation = translationOf(request)) {
    spec.isTranslation = true;
    spec.translation = *translation;
    if (!isVisible(*translation, request.src, request.dst) && border.word == nuqBorderTransparent) {
      spec.warning = nuqWarnQuadOutside;
    }
  } else {
    const auto& toDestination = matrices.toDestination;
    Tables tables;
    // Uses the exact rectangles, not the larger ones of the size query. The tables follow the spec
    // in memory.
    if (NuqStatus status = takeTables(request, toDestination, partsOf(request), areas, tables)) {
      return status;
    }
    spec.inner = tables.inner;
    spec.outer = tables.outer.value_or(RowTable{});
    // takeScaling is given the spec, so the tables must be stored in it before this call.
    spec.scaling = takeScaling(spec, toDestination, areas);
    // Here a border that fills pixels prevents the warning even if some sides are in memory,
    // unlike in getSize.
    if (!request.border.fillsPixels() && tables.areEmpty()) spec.warning = nuqWarnQuadOutside;
    // Copies both rows of three coefficients at once, as they are adjacent.
    std::copy_n(&matrices.toSource[0][0], 6, &spec.toSource[0][0]);
    if (request.hasSmoothEdge) {
      spec.hasSmoothEdge = true;
      // The outline is the image of the whole source, not of the inner rectangle, which may be
      // shrunk for cubics.
      spec.outline = ownAffineRectToQuad(
          toDestination, Corners::ofSize(request.src.width, request.src.height));
    }
  }
  result = spec;
  // The id is written last and marks the spec as complete. It also tells whether the spec was
  // built with 64-bit sizes, which getBufferSize compares.
  result.id = idOf(request.src.isLong);
  // A warning isn't a failure: the spec is complete and can be used.
  return spec.warning;
}

template <typename Size>
NuqStatus getBufferSize(const void* memory, const Region& dst, Size* bufferSize) {
  if (bufferSize == nullptr) return nuqErrNullPointer;
  if (memory != nullptr) {
    // This comparison comes before the checks of the destination, so a spec of the wrong kind is
    // reported even if the size is missing or negative.
    const uint32_t id = Spec::in(memory).id;
    // Only the function with 64-bit sizes takes the size by pointer, so a missing size implies a
    // 64-bit call.
    const bool isLong = dst.isLong || dst.isMissing;
    // perspectiveQuadId + 1 stands for the same specs with 64-bit sizes, which no function builds.
    if (id == idOf(!isLong) || id == (isLong ? perspectiveQuadId : perspectiveQuadId + 1)) {
      return nuqErrSpecMismatch;
    }
  }
  if (memory == nullptr || dst.isMissing) return nuqErrNullPointer;
  if (dst.width < 0 || dst.height < 0) return nuqErrSize;
  // An empty destination needs no buffer. This is reported before the transform of the spec is
  // looked at.
  if (dst.isEmpty()) {
    *bufferSize = 0;
    return nuqWarnNoOperation;
  }
  const Spec& spec = Spec::in(memory);
  if (spec.transform != nuqWarpAffine && spec.transform != nuqWarpPerspective) {
    return nuqErrSpecMismatch;
  }
  // Perspective warps buffer the points of a row, and resizes some rows of floats. The buffer has
  // room for either, whatever this spec is for, so that callers can keep it when the transform
  // changes. A width that is too large for tables is limited to that of the spec's destination.
  const int64_t width =
      dst.width > largestSide ? std::min<int64_t>(dst.width, spec.dstSize.width) : dst.width;
  // The larger of both needs is reported, since a buffer serves one purpose at a time.
  const ByteCount points = DividedPoints::bytes(width);
  NuqStatus status = reportSize(max(points, scalingBufferBytes(spec, width)), bufferSize);
  // For the widest destinations, the size of the rows of floats doesn't fit into an int. Only
  // resizes need these rows.
  if (status != nuqOk && spec.scaling == nullptr) status = reportSize(points, bufferSize);
  if (status != nuqOk) return status;
  // The size has been written even with this warning, which says that the destination is wider or
  // higher than the one the spec was built for.
  return dst.width > spec.dstSize.width || dst.height > spec.dstSize.height
             ? nuqWarnAdjusted
             : nuqOk;
}

}  // namespace
}  // namespace nuqi::warp

using namespace nuqi;
using namespace nuqi::warp;

// The query isn't told the channels, the border's value or the B and C of a cubic. Its result
// therefore has to hold for whatever init is given for these.
NuqStatus nuqiWarpAffineGetSize(NuqSize srcSize, NuqSize dstSize, NuqDataType dataType,
                                const NuqAffineCoeffs coeffs, NuqInterpolation interpolation,
                                NuqWarpDirection direction, NuqBorderType borderType,
                                int32_t* specSize, int32_t* initBufferSize) {
  return getSize(
      {.src = srcSize,
       .dst = dstSize,
       .type = dataType,
       .interpolation = interpolation,
       .border = {borderType},
       .direction = direction,
       .coeffs = coeffs},
      specSize, initBufferSize);
}
// The unnamed pointer is accepted but not read.
NuqStatus nuqiWarpAffineGetSize_L(
    const NuqSizeL* srcSize, const NuqSizeL* dstSize, NuqDataType dataType,
    const NuqAffineCoeffs coeffs, NuqInterpolation interpolation, NuqWarpDirection direction,
    NuqBorderType borderType, const void*, int64_t* specSize, int64_t* initBufferSize) {
  return getSize(
      {.src = srcSize,
       .dst = dstSize,
       .type = dataType,
       .interpolation = interpolation,
       .border = {borderType},
       .direction = direction,
       .coeffs = coeffs},
      specSize, initBufferSize);
}

// Defines an init function for an interpolation without B and C. Size is either a size by value or
// a pointer to a 64-bit one, and both convert to the same kind of region.
#define INIT(Interpolation, _L, Size)                                                 \
  NuqStatus nuqiWarpAffine##Interpolation##Init##_L(                                  \
      Size srcSize, Size dstSize, NuqDataType dataType, const NuqAffineCoeffs coeffs, \
      NuqWarpDirection direction, int32_t numChannels, NuqBorderType borderType,      \
      const double* borderValue, int32_t smoothEdge, void* spec) {                    \
    return init(                                                                      \
        {.src = srcSize,                                                              \
         .dst = dstSize,                                                              \
         .type = dataType,                                                            \
         .interpolation = nuqInter##Interpolation,                                    \
         .border = {borderType},                                                      \
         .direction = direction,                                                      \
         .coeffs = coeffs,                                                            \
         .channels = numChannels,                                                     \
         .borderValue = borderValue,                                                  \
         .hasSmoothEdge = smoothEdge != 0},                                           \
        spec, nullptr);                                                               \
  }
// The empty argument adds no suffix, so this defines nuqiWarpAffineNearestInit and the next line
// nuqiWarpAffineNearestInit_L.
INIT(Nearest, , NuqSize)
INIT(Nearest, _L, const NuqSizeL*)
INIT(Linear, , NuqSize)
INIT(Linear, _L, const NuqSizeL*)

#define CUBIC_INIT(_L, Size)                                                               \
  NuqStatus nuqiWarpAffineCubicInit##_L(                                                   \
      Size srcSize, Size dstSize, NuqDataType dataType, const NuqAffineCoeffs coeffs,      \
      NuqWarpDirection direction, int32_t numChannels, double valueB, double valueC,       \
      NuqBorderType borderType, const double* borderValue, int32_t smoothEdge, void* spec, \
      void* initBuffer) {                                                                  \
    return init(                                                                           \
        {.src = srcSize,                                                                   \
         .dst = dstSize,                                                                   \
         .type = dataType,                                                                 \
         .interpolation = nuqInterCubic,                                                   \
         .border = {borderType},                                                           \
         .direction = direction,                                                           \
         .coeffs = coeffs,                                                                 \
         .channels = numChannels,                                                          \
         .cubicB = valueB,                                                                 \
         .cubicC = valueC,                                                                 \
         .borderValue = borderValue,                                                       \
         .hasSmoothEdge = smoothEdge != 0},                                                \
        spec, initBuffer);                                                                 \
  }
CUBIC_INIT(, NuqSize)
CUBIC_INIT(_L, const NuqSizeL*)

NuqStatus nuqiWarpGetBufferSize(const void* spec, NuqSize dstSize, int32_t* bufferSize) {
  return getBufferSize(spec, dstSize, bufferSize);
}
NuqStatus nuqiWarpGetBufferSize_L(const void* spec, const NuqSizeL* dstSize, int64_t* bufferSize) {
  return getBufferSize(spec, dstSize, bufferSize);
}
