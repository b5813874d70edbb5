// The specs of perspective warps.
#include <nuqi/warp_perspective.h>

#include <algorithm>
#include <cmath>
#include <cstring>
#include <optional>

#include "warp/spec.h"

namespace nuqi::warp {
namespace {

// A marker for no rectangle at all, not real bounds: callers get it from nuqiWarpGetRectInfinite,
// and hasSourceRect compares all of its fields.
constexpr NuqRect wholeSource = {-(1 << 30), -(1 << 30), INT32_MAX, INT32_MAX};

// An aggregate filled and unpacked by position. The order of its fields has to match the
// structured bindings in getSize and init and the braces in the public functions below.
struct Request {
  NuqSize src;
  const NuqRect* srcRoi;
  NuqSize dst;
  NuqDataType type;
  const double (*coeffs)[3];
  NuqInterpolation interpolation;
  NuqWarpDirection direction;
  BorderWord border;

  // nuqiWarpPerspectiveGetSize leaves out the fields from here on, as the size of a spec does not
  // depend on them.
  int32_t channels = 1;
  double cubicB = 0, cubicC = 0;
  const double* borderValue = nullptr;
  bool hasSmoothEdge = false;

  bool isCubic() const { return interpolation == nuqInterCubic; }
  bool hasSourceRect() const {
    return srcRoi->x != wholeSource.x || srcRoi->width != wholeSource.width ||
           srcRoi->y != wholeSource.y || srcRoi->height != wholeSource.height;
  }
};

// The rectangle has to start inside the source but may reach beyond it, which Plan cuts off. The
// marker passes although its x is negative. Dereferences srcRoi, so the null check comes first.
NuqStatus checkSourceRect(const Request& request) {
  const auto& [x, y, width, height] = *request.srcRoi;
  const bool isInside = x >= 0 && y >= 0 && x < request.src.width && y < request.src.height &&
                        width > 0 && height > 0;
  return request.hasSourceRect() && !isInside ? nuqErrRectangle : nuqOk;
}
NuqStatus checkPerspectiveType(NuqDataType type) {
  return type == nuqDataType64f ? nuqErrDataType : checkType(type);
}

// Whether the matrix can be inverted, and maps the origin to a point.
NuqStatus checkMatrix(const double (*c)[3]) {
  for (int i = 0; i < 9; ++i) {
    if (!std::isfinite(c[i / 3][i % 3])) return nuqErrCoefficients;
  }
  // p - q is the minor that c[2][2] multiplies in the determinant. If the products count as the
  // same, only the two terms of c[2][0] and c[2][1] are left to tell whether the matrix is
  // singular.
  const double p = c[0][0] * c[1][1], q = c[0][1] * c[1][0];
  if (isSameProduct(p, q, p - q)) {
    const double rest =
        fusedDifference(c[2][0], fusedDifference(c[0][1], c[1][2], c[1][1], c[0][2]), c[2][1],
                        fusedDifference(c[0][0], c[1][2], c[1][0], c[0][2]));
    if (std::abs(rest) < 1e-10) return nuqErrCoefficients;
  }
  // c[2][2] is the denominator at the origin (0, 0), and a point cannot be found by dividing by 0.
  return std::abs(c[2][2]) <= 1e-200 ? nuqErrCoefficients : nuqOk;
}

// Whether the pixels of a destination, all but the last column and row, have source points, with
// none on the other side of the horizon.
bool isClearOfHorizon(const NuqSize& dst, const NuqPerspectiveCoeffs toSource) {
  const Corners last = Corners::ofSize(dst.width, dst.height);
  constexpr double margin = 1e-10;
  const Corners box = {-margin, -margin, last.x1 - 1 + margin, last.y1 - 1 + margin};
  // The denominator of the source point. It is linear in x and y, so over a rectangle its extremes
  // lie at the corners, and four values tell its sign everywhere.
  const auto scaleAt = [c = toSource[2]](double x, double y) {
    return std::fma(c[0], x, std::fma(c[1], y, c[2]));
  };
  const double scales[] = {scaleAt(box.x0, box.y0), scaleAt(box.x1, box.y0),
                           scaleAt(box.x1, box.y1), scaleAt(box.x0, box.y1)};
  // With a third row {0.01, 0, -1} the scale is about -1 at column 0 and 1 at column 200, so the
  // horizon runs between them. A corner at exactly 0 fails both tests, too.
  return (std::ranges::all_of(scales, [](double scale) { return scale > 0; }) ||
          std::ranges::all_of(scales, [](double scale) { return scale < 0; })) &&
         drawnShape(ownPerspectiveRectToQuad(toSource, box)) == Shape::Convex;
}

// What the arguments come to.
struct Plan {
  // Not necessarily the request's: a source rectangle can turn it into a transparent one.
  BorderWord border;
  NuqRect part;  // of the source
  bool isCut;    // the part that was asked for reaches beyond the source
  // One is the caller's matrix, the other its adjugate, which is the inverse but for a factor. The
  // factor cancels out when a point is divided by its denominator.
  NuqPerspectiveCoeffs toSource, toDestination;
  // The parts of the source whose images are the inner and the outer pixels.
  Corners inner;
  std::optional<Corners> outer;

  explicit Plan(const Request& request);
  bool isFilled() const { return border.is(nuqBorderReplicate) || border.is(nuqBorderConstant); }
};

Plan::Plan(const Request& request)
    : border(request.border), part{0, 0, request.src.width, request.src.height}, isCut(false) {
  if (request.hasSourceRect()) {
    const auto& [x, y, width, height] = *request.srcRoi;
    // With x = 90 and a width of 20 in a source 100 wide, 10 columns remain and isCut is set.
    // checkSourceRect has made sure that the differences are positive.
    part = {x, y, std::min(width, request.src.width - x), std::min(height, request.src.height - y)};
    isCut = part.width < width || part.height < height;
    // Part of a source has no edge to be repeated or to fade into a constant.
    if (!request.isCubic() || border.is(nuqBorderReplicate)) {
      // Only the kind of border changes, the bits for sides in memory stay. A cubic with a
      // constant border does not get here and keeps it.
      border.word = border.sidesInMemory() | nuqBorderTransparent;
    }
  }

  const bool isForward = request.direction == nuqWarpForward;
  std::copy_n(&request.coeffs[0][0], 9, isForward ? &toDestination[0][0] : &toSource[0][0]);
  ownAdjugate3x3_64f(request.coeffs, isForward ? toSource : toDestination);

  inner = Corners::of(part);
  const bool fadesOut = border.is(nuqBorderConstant) && !request.hasSourceRect();
  if (fadesOut) {
    // How far beyond the source a point can still reach its pixels: a cubic at column -1.5 reads
    // columns -3 to 0, so it still takes in the first one.
    outer = inner.grownBy(request.interpolation == nuqInterNearest  ? 0.5
                          : request.interpolation == nuqInterLinear ? 1
                                                                    : 2);
  }
  if (!request.isCubic()) return;
  // Copied before inner shrinks, so that the pixels between the two become edge pixels.
  if (!outer && (border.is(nuqBorderConstant) || border.is(nuqBorderTransparent))) outer = inner;
  // A cubic reads one pixel more on each side: inner pixels have them.
  const double lastX = request.src.width - 1, lastY = request.src.height - 1;
  // Bound to a copy, so the tests below see the corners as they were before inner is changed.
  const auto& [x0, y0, x1, y1] = Corners(inner);
  const bool hasNeighbours = x0 >= 1 && y0 >= 1 && x1 <= lastX - 1 && y1 <= lastY - 1;
  if (hasNeighbours || border.isAllInMemory()) return;
  const auto isMissing = [&](int32_t side) { return (border.word & side) == 0; };
  // A side that is not in memory moves inwards where the part reaches the source's edge: from 0 to
  // 1 on the left, from 99 to 98 on the right of a source 100 wide. A part one pixel wide can
  // become empty, which findTables looks for.
  if (isMissing(nuqBorderInMemoryLeft) && x0 <= 1) inner.x0 += 1;
  if (isMissing(nuqBorderInMemoryTop) && y0 <= 1) inner.y0 += 1;
  if (isMissing(nuqBorderInMemoryRight) && x1 >= lastX) inner.x1 -= 1;
  if (isMissing(nuqBorderInMemoryBottom) && y1 >= lastY) inner.y1 -= 1;
}

struct Tables {
  // The rows that each table covers; a table has one span of columns for each of them.
  Span inner = emptySpan, outer = emptySpan;
  bool drawsAllRows = false;  // and each pixel is looked at by itself
  NuqStatus warning = nuqOk;
};

// With a spec the tables are written behind it; without one they are only counted.
NuqStatus findTables(const Request& request, const Plan& plan, Span* spans, Tables& tables) {
  // Both passes must get the same arguments, as the buffer is as large as the first one counted.
  const bool isCounted = spans == nullptr;
  const BorderWord border = plan.border;
  const auto rowsOf = [&](const Quad& quad, Span* table) {
    return ownWarpQuadRowRanges(Polygon(quad), request.dst, quad.isUpright(), table);
  };
  // Replicated borders fill every pixel, so each needs a source point.
  if (border.is(nuqBorderReplicate) && !isClearOfHorizon(request.dst, plan.toSource)) {
    return nuqErrCoefficients;
  }

  const Quad inner = ownPerspectiveRectToQuad(plan.toDestination, plan.inner);
  if (!isCounted || !plan.inner.isEmpty()) {
    if (drawnShape(inner) == Shape::Convex) {
      if (!plan.inner.isEmpty()) tables.inner = rowsOf(inner, spans);
    } else if (request.isCubic() ? border.isAllInMemory() && !(isCounted && plan.isFilled())
                                 : !plan.isFilled()) {
      return nuqErrCoefficients;
    }
  }
  // Linear warps have always warned of borders with some pixels in memory, too.
  const bool isFilled = request.interpolation == nuqInterLinear && !isCounted
                            ? plan.isFilled() && border.sidesInMemory() == 0
                            : plan.isFilled();
  // An empty inner table is worth a warning only if nothing fills the rest; outer pixels found
  // below take it back.
  if (tables.inner.isEmpty() && !isFilled) tables.warning = nuqWarnQuadOutside;
  if (!plan.outer) return nuqOk;

  // The outer table follows the inner one: with inner rows 10 to 14 it begins at spans + 5. init
  // relies on the same offset.
  Span* const outerSpans = isCounted ? nullptr : spans + tables.inner.count();
  const Quad outer = ownPerspectiveRectToQuad(plan.toDestination, *plan.outer);
  const Shape shape = drawnShape(outer);
  if (shape == Shape::Convex) {
    tables.outer = rowsOf(outer, outerSpans);
    if (!tables.outer.isEmpty()) tables.warning = nuqOk;
    return nuqOk;
  }
  // The border of a source that reaches the horizon may be anywhere.
  if (shape == Shape::Flat || !border.is(nuqBorderConstant) || request.hasSourceRect() ||
      !isClearOfHorizon(request.dst, plan.toSource)) {
    return nuqErrCoefficients;
  }
  tables.outer = {0, request.dst.height - 1};
  // For nearest pixels this makes drawNearest divide for each pixel and check each point against
  // the source.
  tables.drawsAllRows = request.interpolation == nuqInterNearest;
  tables.warning = nuqOk;
  if (!isCounted) std::fill_n(outerSpans, request.dst.height, Span{0, request.dst.width - 1});
  return nuqOk;
}

NuqStatus getSize(const Request& request, int32_t* specSize, int32_t* initBufferSize) {
  const auto& [src, srcRoi, dst, type, coeffs, interpolation, direction, border, channels, cubicB,
               cubicC, borderValue, hasSmoothEdge] = request;
  // Null pointers and empty sizes are dealt with first, since the checks of the second group read
  // through srcRoi and coeffs.
  if (NuqStatus status =
          firstError(border.check(), notNull(specSize, initBufferSize, coeffs, srcRoi),
                     notEmpty(src), notEmpty(dst))) {
    return status;
  }
  if (NuqStatus status = firstError(checkSourceRect(request), checkPerspectiveType(type),
                                    checkInterpolation(interpolation), checkDirection(direction),
                                    checkThickness(src), checkMatrix(coeffs))) {
    return status;
  }
  const Plan plan(request);
  Tables tables;
  if (NuqStatus status = findTables(request, plan, nullptr, tables)) return status;
  ByteCount bytes = ByteCount(specBytes) + tableBytes(tables.inner);
  if (plan.outer) bytes = bytes + tableBytes(tables.outer);
  // Both outputs are written only after the last check, so on an error they keep their old values;
  // with a warning they are set.
  if (bytes.value() >= INT32_MAX) return nuqErrSize;
  *specSize = static_cast<int32_t>(bytes.value());
  *initBufferSize = 64;
  return tables.warning;
}

NuqStatus init(const Request& request, void* buffer, const void* initBuffer) {
  const auto& [src, srcRoi, dst, type, coeffs, interpolation, direction, border, channels, cubicB,
               cubicC, borderValue, hasSmoothEdge] = request;
  const bool isConstant = border.is(nuqBorderConstant);
  if (NuqStatus status = firstError(border.check(), notNull(buffer, coeffs, srcRoi), notEmpty(src),
                                    notEmpty(dst))) {
    return status;
  }
  // The order decides which error is reported if there are several. The border value is only
  // needed for constant borders, and initBuffer only for cubics, where it is tested for null but
  // not read.
  if (NuqStatus status = firstError(
          checkSourceRect(request), checkPerspectiveType(type), checkDirection(direction),
          isConstant ? notNull(borderValue) : nuqOk, checkChannels(channels),
          hasSmoothEdge && (isConstant || border.is(nuqBorderReplicate)) ? nuqErrNotSupported
                                                                         : nuqOk,
          request.isCubic() ? notNull(initBuffer) : nuqOk, checkThickness(src),
          checkMatrix(coeffs))) {
    return status;
  }

  Spec spec{};
  std::memcpy(buffer, &spec, sizeof spec);  // unusable until it is whole
  const Plan plan(request);
  Span* const spans = reinterpret_cast<Span*>(static_cast<char*>(buffer) + specBytes);
  Tables tables;
  if (NuqStatus status = findTables(request, plan, spans, tables)) return status;
  // Replaces the whole spec, so it has to come before the fields set below.
  spec = specFor(request);
  spec.transform = nuqWarpPerspective;
  spec.border = plan.border;
  spec.warning = tables.warning;
  spec.hasSourceRect = request.hasSourceRect();
  spec.drawsAllRows = tables.drawsAllRows;
  spec.srcRect = plan.part;
  spec.inner = {tables.inner, spans};
  if (plan.outer) spec.outer = {tables.outer, spans + tables.inner.count()};
  std::copy_n(&plan.toSource[0][0], 9, &spec.toSource[0][0]);
  // The plan's border counts, not the request's: a linear warp of a source rectangle has become
  // transparent and needs no value.
  if (plan.border.is(nuqBorderConstant)) std::copy_n(borderValue, channels, spec.borderValue);
  if (hasSmoothEdge) {
    spec.hasSmoothEdge = true;
    spec.outline = ownPerspectiveRectToQuad(plan.toDestination, Corners::of(plan.part));
  }
  std::memcpy(buffer, &spec, sizeof spec);
  // A cut rectangle is only reported where there is no outer table, and a warning from the tables
  // goes before it.
  const bool tellsCut = plan.isCut && !plan.outer;
  return spec.warning == nuqOk && tellsCut ? nuqWarnAdjusted : spec.warning;
}

}  // namespace
}  // namespace nuqi::warp

using namespace nuqi;
using namespace nuqi::warp;

NuqRect nuqiWarpGetRectInfinite(void) {
  return wholeSource;
}

NuqStatus nuqiWarpPerspectiveGetSize(NuqSize srcSize, const NuqRect* srcRoi, NuqSize dstSize,
                                     NuqDataType dataType, const NuqPerspectiveCoeffs coeffs,
                                     NuqInterpolation interpolation, NuqWarpDirection direction,
                                     NuqBorderType borderType, int32_t* specSize,
                                     int32_t* initBufferSize) {
  return getSize(
      {srcSize, srcRoi, dstSize, dataType, coeffs, interpolation, direction, {borderType}},
      specSize, initBufferSize);
}

// INIT(Linear) defines nuqiWarpPerspectiveLinearInit with nuqInterLinear. The cubic's parameters
// are 0 and its init buffer is null, which init accepts for other interpolations.
#define INIT(Interpolation)                                                                  \
  NuqStatus nuqiWarpPerspective##Interpolation##Init(                                        \
      NuqSize srcSize, const NuqRect* srcRoi, NuqSize dstSize, NuqDataType dataType,         \
      const NuqPerspectiveCoeffs coeffs, NuqWarpDirection direction, int32_t numChannels,    \
      NuqBorderType borderType, const double* borderValue, int32_t smoothEdge, void* spec) { \
    return init({srcSize,                                                                    \
                 srcRoi,                                                                     \
                 dstSize,                                                                    \
                 dataType,                                                                   \
                 coeffs,                                                                     \
                 nuqInter##Interpolation,                                                    \
                 direction,                                                                  \
                 {borderType},                                                               \
                 numChannels,                                                                \
                 0,                                                                          \
                 0,                                                                          \
                 borderValue,                                                                \
                 smoothEdge != 0},                                                           \
                spec, nullptr);                                                              \
  }
INIT(Nearest)
INIT(Linear)

NuqStatus nuqiWarpPerspectiveCubicInit(NuqSize srcSize, const NuqRect* srcRoi, NuqSize dstSize,
                                       NuqDataType dataType, const NuqPerspectiveCoeffs coeffs,
                                       NuqWarpDirection direction, int32_t numChannels,
                                       double valueB, double valueC, NuqBorderType borderType,
                                       const double* borderValue, int32_t smoothEdge, void* spec,
                                       void* initBuffer) {
  // Only here do the cubic's parameters and the init buffer come from the caller.
  return init({srcSize,
               srcRoi,
               dstSize,
               dataType,
               coeffs,
               nuqInterCubic,
               direction,
               {borderType},
               numChannels,
               valueB,
               valueC,
               borderValue,
               smoothEdge != 0},
              spec, initBuffer);
}
