// The specs of affine warps, and the sizes of what warps need.
#include <nuqi/warp_affine.h>

#include <algorithm>
#include <cmath>
#include <cstring>
#include <optional>

#include "warp/scaling.h"

namespace nuqi::warp {
namespace {

// What a caller asks for, gathered so that sizes and specs go through the same steps. The exported
// functions fill it by position and init() unpacks it by position, so a new field has to be added
// there in the same place.
struct Request {
  Region src, dst;
  NuqDataType type;
  // Still the caller's memory, and perhaps null: nothing may read it before notNull() has passed.
  const double (*coeffs)[3];
  NuqInterpolation interpolation;
  NuqWarpDirection direction;
  BorderWord border;

  // Requests for sizes end before this field and keep these defaults. So getSize() knows neither
  // the cubic's parameters nor whether the edge is smooth, and what it reports has to do for all
  // of them.
  int32_t channels = 1;
  double cubicB = 0, cubicC = 0;
  const double* borderValue = nullptr;
  bool hasSmoothEdge = false;

  bool isCubic() const { return interpolation == nuqInterCubic; }
};

// The same map both ways. One is the caller's matrix as given, the other its inverse; which is
// which depends on the direction.
struct Matrices {
  NuqAffineCoeffs toSource, toDestination;
};

// A matrix that flattens the source, or that can't be inverted in doubles, is an error.
NuqStatus invert(const Request& request, Matrices& matrices) {
  const auto& c = request.coeffs;
  const bool isForward = request.direction == nuqWarpForward;
  auto& given = isForward ? matrices.toDestination : matrices.toSource;
  for (int i = 0; i < 6; ++i) {
    // Infinities and NaNs end it here, with the matrices half filled. They are of use only after
    // nuqOk.
    if (!std::isfinite(c[i / 3][i % 3])) return nuqErrCoefficients;
    given[i / 3][i % 3] = c[i / 3][i % 3];
  }
  // The two products of the determinant. Rows that begin with 1, 2 and 2, 4 give 4 and 4: the
  // image collapses to a line.
  const double p = c[0][0] * c[1][1], q = c[0][1] * c[1][0];
  const bool isInverted =
      ownInvertAffine_64f(given, isForward ? matrices.toSource : matrices.toDestination);
  return isSameProduct(p, q, p - q) || !isInverted ? nuqErrCoefficients : nuqOk;
}

// By whole pixels. A cubic that smooths is none.
std::optional<Translation> translationOf(const Request& request) {
  const auto& c = request.coeffs;
  // The shifts that a 32-bit integer can hold: -2^31 passes, 2^31 doesn't.
  const auto isWhole = [](double shift) {
    return std::abs(shift) <= 0x1p31 && shift < 0x1p31 && shift == std::trunc(shift);
  };
  // With B = 0 a cubic passes through the pixels themselves, whatever C is, so a whole shift
  // merely copies them. Any other B mixes in the neighbours even there.
  if (c[0][0] != 1 || c[0][1] != 0 || c[1][0] != 0 || c[1][1] != 1 || !isWhole(c[0][2]) ||
      !isWhole(c[1][2]) || request.cubicB != 0) {
    return std::nullopt;
  }
  // The translation leads from source to destination. A backward matrix with a shift of 3 gives
  // -3, since destination 0 shows source pixel 3. In 64 bits, negating -2^31 can't overflow.
  const int64_t sign = request.direction == nuqWarpForward ? 1 : -1;
  return Translation{sign * static_cast<int64_t>(c[0][2]), sign * static_cast<int64_t>(c[1][2])};
}

// Whether a moved source has a pixel in the destination.
bool isVisible(const Translation& shift, const Region& src, const Region& dst) {
  // Half-open ranges: a source 5 wide that moves by -5 is gone, while one that moves by -4 still
  // shows a column.
  const auto overlaps = [](int64_t first, int64_t srcSize, int64_t dstSize) {
    return first < dstSize && first + srcSize > 0;
  };
  return overlaps(shift.x, src.width, dst.width) && overlaps(shift.y, src.height, dst.height);
}

// The parts of the source whose images are the inner and the outer pixels.
struct Parts {
  Corners inner;
  // Absent where no pixels are drawn apart from the inner ones. That differs from a part that is
  // there but covers no rows.
  std::optional<Corners> outer;
};

// Sizes count more outer pixels for cubics than there are.
Parts partsOf(const Request& request, bool isCounted) {
  const Corners all = Corners::ofSize(request.src.width, request.src.height);
  const BorderWord border = request.border;
  const bool isConstant = border.is(nuqBorderConstant);
  if (!request.isCubic()) {
    // How far outside a source pixel still counts: half a pixel for the nearest one, and a whole
    // one for linear interpolation. Beyond that there is only the border's value.
    const double reach = request.interpolation == nuqInterNearest ? 0.5 : 1;
    return {all, isConstant ? std::optional(all.grownBy(reach)) : std::nullopt};
  }
  // A cubic reads one pixel more on each side, and the border where there is none in memory.
  if (border.is(nuqBorderTransparent)) {
    // A side in memory needs no margin, since the pixels behind it can be read. With only the left
    // one in memory, the inner part starts at x = 0 but at y = 1.
    const auto margin = [&](int32_t side) { return (border.word & side) != 0 ? 0.0 : 1.0; };
    return {{margin(nuqBorderInMemoryLeft), margin(nuqBorderInMemoryTop),
             all.x1 - margin(nuqBorderInMemoryRight), all.y1 - margin(nuqBorderInMemoryBottom)},
            isCounted && border.sidesInMemory() != 0 ? all.grownBy(2) : all};
  }
  // Without pixels in memory, the inner part shrinks by one on each side, so that all sixteen
  // pixels lie in the source. A constant border reaches two pixels out, as far as the cubic does.
  // If some sides are in memory, that outer part is only counted, not drawn from a table.
  const bool isPlain = border.sidesInMemory() == 0;
  return {isPlain ? all.grownBy(-1) : all,
          isConstant && (isPlain || isCounted) ? std::optional(all.grownBy(2)) : std::nullopt};
}

// The rows that the image of a part covers, with their spans if there is a table. The part must
// stay convex where that matters; without an area it covers nothing.
NuqStatus findRows(const Request& request, const NuqAffineCoeffs toDestination,
                   const Corners& corners, bool mustBeConvex, Span* table, Span& rows) {
  // Set first, so that every early return leaves a part without rows.
  rows = emptySpan;
  const Quad quad = ownAffineRectToQuad(toDestination, corners);
  if (drawnShape(quad) != Shape::Convex) return mustBeConvex ? nuqErrCoefficients : nuqOk;
  if (!corners.isEmpty()) {
    rows = ownWarpQuadRowRanges(Polygon(quad), request.dst, quad.isUpright(), table);
  }
  return nuqOk;
}

// Where the tables of a spec begin, and the pixels that they hold.
struct Tables {
  Span inner = emptySpan, outer = emptySpan;
  bool hasOuter = false;
  ByteCount bytes = 0;
};

// With a spec the tables are written behind it; without one they are only counted.
NuqStatus findTables(const Request& request, const NuqAffineCoeffs toDestination, Span* spans,
                     Tables& tables) {
  const Parts parts = partsOf(request, spans == nullptr);
  // The inner part of a cubic may shrink to nothing, as with a source two pixels wide, and that is
  // no error while the border supplies pixels. The outer part has to be convex in any case.
  const bool mustBeConvex = !request.isCubic() || request.border.isAllInMemory();
  // Works because nuqOk is zero; any other status ends the search.
  if (NuqStatus status =
          findRows(request, toDestination, parts.inner, mustBeConvex, spans, tables.inner)) {
    return status;
  }
  tables.bytes = tableBytes(tables.inner);
  tables.hasOuter = parts.outer.has_value();
  if (!tables.hasOuter) return nuqOk;
  // The outer table follows the inner one without a gap. init() computes the same place again from
  // the count, so both must change together.
  if (spans != nullptr) spans += tables.inner.count();
  const NuqStatus status =
      findRows(request, toDestination, *parts.outer, true, spans, tables.outer);
  tables.bytes = tables.bytes + tableBytes(tables.outer);
  return status;
}

// Only the _L functions take sizes by pointer, so only there can one be missing.
NuqStatus checkRecords(const Request& request) {
  return request.src.isMissing || request.dst.isMissing ? nuqErrNullPointer : nuqOk;
}
NuqStatus checkLimits(const Request& request) {
  return isTooLarge(request.src) || isTooLarge(request.dst) ? nuqErrSizeOverflow : nuqOk;
}

// Both getSize() and init() describe the scaling through this, which keeps the size reported in
// step with what is built.
ScalingRequest scalingOf(const Request& request, const NuqAffineCoeffs toDestination) {
  return {request.src,           request.dst,    request.type,
          request.interpolation, request.border, toDestination};
}

template <typename Size>
NuqStatus getSize(const Request& request, Size* specSize, Size* initBufferSize) {
  Matrices matrices;
  // These go from first to last, and the order decides which error a caller sees when several
  // apply.
  if (NuqStatus status = firstError(
          notNull(specSize, initBufferSize), request.border.check(), notNull(request.coeffs),
          checkRecords(request), notEmpty(request.src), notEmpty(request.dst), checkLimits(request),
          checkType(request.type), checkInterpolation(request.interpolation),
          checkDirection(request.direction))) {
    return status;
  }
  // On its own, because the arguments of a call are all evaluated: invert() reads the
  // coefficients, and may only run once they are known not to be null.
  if (NuqStatus status = firstError(invert(request, matrices), checkThickness(request.src))) {
    return status;
  }

  constexpr int64_t translationBytes = 80;
  // Such a border gives every destination pixel a value, so there is something to draw even if the
  // source misses the destination, and no warning is due.
  const bool fillsAlone =
      request.border.sidesInMemory() == 0 && !request.border.is(nuqBorderTransparent);
  ByteCount bytes = specBytes;
  // Stays as it is for a whole shift without a cubic, which needs no scaling.
  ScalingSizes scaling = {0, 64};
  NuqStatus warning = nuqOk;
  const auto translation = translationOf(request);
  if (translation) bytes = bytes + translationBytes;
  // A cubic that looks like a shift may still turn out to smooth, as B isn't known yet. It
  // therefore gets room for the translation and for tables and scaling as well.
  if (translation && !request.isCubic()) {
    const bool isSeen = isVisible(*translation, request.src, request.dst);
    if (!isSeen && request.border.word == nuqBorderTransparent) warning = nuqWarnQuadOutside;
  } else {
    Tables tables;
    if (NuqStatus status = findTables(request, matrices.toDestination, nullptr, tables))
      return status;
    if (tables.inner.isEmpty() && tables.outer.isEmpty() && !fillsAlone)
      warning = nuqWarnQuadOutside;
    scaling = scalingSizes(scalingOf(request, matrices.toDestination));
    bytes = bytes + tables.bytes + scaling.spec;
  }
  Size needed;
  // The spec's size goes through a local variable, so that the caller's is written only once both
  // sizes fit their type. A warning still comes with valid sizes.
  if (NuqStatus status =
          firstError(reportSize(bytes, &needed), reportSize(scaling.initBuffer, initBufferSize))) {
    return status;
  }
  *specSize = needed;
  return warning;
}

NuqStatus init(const Request& request, void* buffer, const void* initBuffer) {
  // The names follow the order of the fields in Request, all twelve of them.
  const auto& [src, dst, type, coeffs, interpolation, direction, border, channels, cubicB, cubicC,
               borderValue, hasSmoothEdge] = request;
  const bool isConstant = border.is(nuqBorderConstant);
  // Pixels that the source doesn't reach keep what the destination holds. Only then can a smooth
  // edge blend with it, and only then is an image outside worth a warning.
  const bool isOpen = !isConstant && !border.is(nuqBorderReplicate);
  Matrices matrices;
  if (NuqStatus status =
          firstError(border.check(), notNull(buffer, coeffs), checkRecords(request), notEmpty(src),
                     notEmpty(dst), checkType(type), checkDirection(direction))) {
    return status;
  }
  // A border value is asked for only with a constant border, and the init buffer only with cubics;
  // the other init functions pass null for it.
  if (NuqStatus status =
          firstError(invert(request, matrices), isConstant ? notNull(borderValue) : nuqOk,
                     checkChannels(channels), hasSmoothEdge && !isOpen ? nuqErrNotSupported : nuqOk,
                     request.isCubic() ? notNull(initBuffer) : nuqOk, checkThickness(src),
                     checkLimits(request))) {
    return status;
  }

  Spec spec{};
  std::memcpy(buffer, &spec, sizeof spec);  // unusable until it is whole
  spec = specFor(request);
  // Cubics have only ever kept it for borders without pixels in memory.
  if (isConstant && (!request.isCubic() || border.sidesInMemory() == 0)) {
    // The number of channels has been checked by now, which keeps this copy within the array.
    std::copy_n(borderValue, channels, spec.borderValue);
  }

  // Unlike in getSize(), B is known here, so a cubic that doesn't smooth takes this way too. It
  // gets neither tables nor scaling.
  if (const auto translation = translationOf(request)) {
    spec.isTranslation = true;
    spec.translation = *translation;
    if (!isVisible(*translation, src, dst) && border.word == nuqBorderTransparent) {
      spec.warning = nuqWarnQuadOutside;
    }
  } else {
    // The tables are written straight into the caller's buffer, while the spec itself is put
    // together in a local variable and copied at the end.
    Span* const spans = reinterpret_cast<Span*>(static_cast<char*>(buffer) + specBytes);
    Tables tables;
    if (NuqStatus status = findTables(request, matrices.toDestination, spans, tables))
      return status;
    // The spec refers to tables in its own buffer, so it has to be used where it was built.
    spec.inner = {tables.inner, spans};
    if (tables.hasOuter) spec.outer = {tables.outer, spans + tables.inner.count()};
    if (isOpen && tables.inner.isEmpty() && tables.outer.isEmpty())
      spec.warning = nuqWarnQuadOutside;
    // Lies right behind both tables: with 100 inner and 102 outer rows, 202 spans after their
    // start. getSize() adds up the same pieces, and its count of outer rows may be larger, never
    // smaller.
    spec.scaling = buildScaling(scalingOf(request, matrices.toDestination), cubicB, cubicC,
                                spans + tables.inner.count() + tables.outer.count());
    // Only this direction is kept, since drawing starts from destination pixels and looks for
    // their place in the source.
    std::copy_n(&matrices.toSource[0][0], 6, &spec.toSource[0][0]);
    // A whole shift never gets here: its edges fall between pixels, and there is nothing to
    // smooth.
    if (hasSmoothEdge) {
      spec.hasSmoothEdge = true;
      spec.outline =
          ownAffineRectToQuad(matrices.toDestination, Corners::ofSize(src.width, src.height));
    }
  }
  spec.id = idOf(src.isLong);
  // Comes last, with the id. If findTables() fails above, the buffer still holds the zeroed spec.
  std::memcpy(buffer, &spec, sizeof spec);
  return spec.warning;
}

template <typename Size>
NuqStatus getBufferSize(const void* buffer, const Region& dst, Size* bufferSize) {
  if (bufferSize == nullptr) return nuqErrNullPointer;
  if (buffer != nullptr) {
    const auto id = loadElement(static_cast<const uint32_t*>(buffer));
    // Only the _L function can be without a size, so a missing one counts as long.
    const bool isLong = dst.isLong || dst.isMissing;
    // The spec has to come from the same family of functions, with or without _L. This is tested
    // before the missing size, so a mismatch is what gets reported if both apply.
    if (id == idOf(!isLong) || id == (isLong ? perspectiveQuadId : perspectiveQuadId + 1)) {
      return nuqErrSpecMismatch;
    }
  }
  if (buffer == nullptr || dst.isMissing) return nuqErrNullPointer;
  if (dst.width < 0 || dst.height < 0) return nuqErrSize;
  if (dst.isEmpty()) {
    *bufferSize = 0;
    return nuqWarnNoOperation;
  }
  const Spec& spec = *static_cast<const Spec*>(buffer);
  // Whole shifts have no scaling and make do with a fixed size.
  ByteCount bytes = spec.scaling != nullptr ? scalingBufferBytes(spec, dst) : 128;
  if (spec.transform == nuqWarpPerspective) {
    // The points of one row.
    const int64_t width = std::min<int64_t>(spec.dstSize.width, dst.width);
    // 128 bytes a point, rounded up to a multiple of 512, and 256 more. For 5 points: 640 + 496 =
    // 1136, cut to 1024, makes 1280. Adding 496 is enough, since the product is a multiple of 128.
    bytes = ((width * 128 + 496) & -512) + 256;
  } else if (spec.transform != nuqWarpAffine) {
    return nuqErrSpecMismatch;
  }
  if (NuqStatus status = reportSize(bytes, bufferSize)) return status;
  // A tile larger than the destination of the spec brings only a warning, and the size has been
  // stored by then.
  return dst.width > spec.dstSize.width || dst.height > spec.dstSize.height ? nuqWarnAdjusted
                                                                            : nuqOk;
}

}  // namespace
}  // namespace nuqi::warp

using namespace nuqi;
using namespace nuqi::warp;

NuqStatus nuqiWarpAffineGetSize(NuqSize srcSize, NuqSize dstSize, NuqDataType dataType,
                                const NuqAffineCoeffs coeffs, NuqInterpolation interpolation,
                                NuqWarpDirection direction, NuqBorderType borderType,
                                int32_t* specSize, int32_t* initBufferSize) {
  return getSize({srcSize, dstSize, dataType, coeffs, interpolation, direction, {borderType}},
                 specSize, initBufferSize);
}
// The unnamed pointer is accepted and ignored.
NuqStatus nuqiWarpAffineGetSize_L(const NuqSizeL* srcSize, const NuqSizeL* dstSize,
                                  NuqDataType dataType, const NuqAffineCoeffs coeffs,
                                  NuqInterpolation interpolation, NuqWarpDirection direction,
                                  NuqBorderType borderType, const void*, int64_t* specSize,
                                  int64_t* initBufferSize) {
  return getSize({srcSize, dstSize, dataType, coeffs, interpolation, direction, {borderType}},
                 specSize, initBufferSize);
}

// These interpolations have no B and C, hence the zeros, and no init buffer, hence the null, which
// init() refuses only for cubics.
#define INIT(Interpolation, _L, Size)                                                 \
  NuqStatus nuqiWarpAffine##Interpolation##Init##_L(                                  \
      Size srcSize, Size dstSize, NuqDataType dataType, const NuqAffineCoeffs coeffs, \
      NuqWarpDirection direction, int32_t numChannels, NuqBorderType borderType,      \
      const double* borderValue, int32_t smoothEdge, void* spec) {                    \
    return init({srcSize,                                                             \
                 dstSize,                                                             \
                 dataType,                                                            \
                 coeffs,                                                              \
                 nuqInter##Interpolation,                                             \
                 direction,                                                           \
                 {borderType},                                                        \
                 numChannels,                                                         \
                 0,                                                                   \
                 0,                                                                   \
                 borderValue,                                                         \
                 smoothEdge != 0},                                                    \
                spec, nullptr);                                                       \
  }
// The empty argument yields the name without a suffix.
INIT(Nearest, , NuqSize)
INIT(Nearest, _L, const NuqSizeL*)
INIT(Linear, , NuqSize)
INIT(Linear, _L, const NuqSizeL*)

#define CUBIC_INIT(_L, Size)                                                                      \
  NuqStatus nuqiWarpAffineCubicInit##_L(Size srcSize, Size dstSize, NuqDataType dataType,         \
                                        const NuqAffineCoeffs coeffs, NuqWarpDirection direction, \
                                        int32_t numChannels, double valueB, double valueC,        \
                                        NuqBorderType borderType, const double* borderValue,      \
                                        int32_t smoothEdge, void* spec, void* initBuffer) {       \
    return init({srcSize,                                                                         \
                 dstSize,                                                                         \
                 dataType,                                                                        \
                 coeffs,                                                                          \
                 nuqInterCubic,                                                                   \
                 direction,                                                                       \
                 {borderType},                                                                    \
                 numChannels,                                                                     \
                 valueB,                                                                          \
                 valueC,                                                                          \
                 borderValue,                                                                     \
                 smoothEdge != 0},                                                                \
                spec, initBuffer);                                                                \
  }
CUBIC_INIT(, NuqSize)
CUBIC_INIT(_L, const NuqSizeL*)

NuqStatus nuqiWarpGetBufferSize(const void* spec, NuqSize dstSize, int32_t* bufferSize) {
  // The type of the size tells the two functions apart: a spec made by an _L function is refused
  // here, and the other way round below.
  return getBufferSize(spec, dstSize, bufferSize);
}
NuqStatus nuqiWarpGetBufferSize_L(const void* spec, const NuqSizeL* dstSize, int64_t* bufferSize) {
  return getBufferSize(spec, dstSize, bufferSize);
}
