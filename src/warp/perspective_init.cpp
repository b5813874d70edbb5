// The specs of perspective warps.
#include <nuqi/warp_perspective.h>

#include <algorithm>
#include <cmath>
#include <cstring>
#include <optional>

#include "warp/request.h"

namespace nuqi::warp {
namespace {

// A marker for the whole source, not a real rectangle. It is recognised by its four values, so
// callers have to pass it unchanged.
constexpr NuqRect wholeSource = {-(1 << 30), -(1 << 30), INT32_MAX, INT32_MAX};

bool hasSourceRect(const Request& request) {
  const NuqRect& part = *request.srcRoi;
  return part.x != wholeSource.x || part.width != wholeSource.width || part.y != wholeSource.y ||
         part.height != wholeSource.height;
}
// Only the corner has to lie in the source, and the size has to be positive. In a source 100
// pixels wide, a rectangle at x = 90 with width 20 passes, and Plan cuts it to 10.
NuqStatus checkSourceRect(const Request& request) {
  const auto& [x, y, width, height] = *request.srcRoi;
  const bool isInside = x >= 0 && y >= 0 && x < request.src.width && y < request.src.height &&
                        width > 0 && height > 0;
  return hasSourceRect(request) && !isInside ? nuqErrRectangle : nuqOk;
}
NuqStatus checkPerspectiveType(NuqDataType type) {
  return type == nuqDataType64f ? nuqErrDataType : checkType(type);
}

// Checks that the matrix can be inverted, and doesn't map the origin to infinity.
NuqStatus checkMatrix(const double (*c)[3]) {
  // NaN has to be caught here, because it would pass the comparisons with 1e-10 and 1e-200 below.
  for (int i = 0; i < 9; ++i) {
    if (!std::isfinite(c[i / 3][i % 3])) return nuqErrCoefficients;
  }
  const double p = c[0][0] * c[1][1], q = c[0][1] * c[1][0];
  // If the two products agree, the term with c[2][2] drops out of the determinant, and rest is
  // what remains. A last row of {0, 0, 1} then leaves 0 and is rejected. The rows {1, 0, 5}, {2,
  // 0, 3}, {0, 1, 1} leave 0 - (1 * 3 - 2 * 5) = 7 and pass.
  if (isSameProduct(p, q, p - q)) {
    const double rest =
        fusedDifference(c[2][0], fusedDifference(c[0][1], c[1][2], c[1][1], c[0][2]), c[2][1],
                        fusedDifference(c[0][0], c[1][2], c[1][0], c[0][2]));
    if (std::abs(rest) < 1e-10) return nuqErrCoefficients;
  }
  return std::abs(c[2][2]) <= 1e-200 ? nuqErrCoefficients : nuqOk;
}

// Whether the destination, except for its last column and row, lies on one side of the horizon, so
// that all its pixels have source points.
bool isClearOfHorizon(const Region& dst, const NuqPerspectiveCoeffs toSource) {
  const Corners last = Corners::ofSize(dst.width, dst.height);
  constexpr double margin = 1e-10;
  // The margin widens the box a little, so that a horizon that just touches it counts as a
  // crossing.
  const Corners box = {-margin, -margin, last.x1 - 1 + margin, last.y1 - 1 + margin};
  const auto scaleAt = [c = toSource[2]](double x, double y) {
    return std::fma(c[0], x, std::fma(c[1], y, c[2]));
  };
  // The denominator is linear in x and y, so its signs at the four corners settle it for the whole
  // box. A 0 at a corner fails both tests. All may be negative, because a common factor of -1
  // cancels in the division.
  const double scales[] = {scaleAt(box.x0, box.y0), scaleAt(box.x1, box.y0),
                           scaleAt(box.x1, box.y1), scaleAt(box.x0, box.y1)};
  return (std::ranges::all_of(scales, [](double scale) { return scale > 0; }) ||
          std::ranges::all_of(scales, [](double scale) { return scale < 0; })) &&
         drawnShape(ownPerspectiveRectToQuad(toSource, box)) == Shape::Convex;
}

// Everything that follows from the arguments.
struct Plan {
  BorderWord border;
  NuqRect part;    // of the source
  bool isClipped;  // the requested part reaches beyond the source
  NuqPerspectiveCoeffs toSource, toDestination;
  // The rectangles that the inner and the outer pixels show, in coordinates of the source.
  Corners inner;
  std::optional<Corners> outer;

  explicit Plan(const Request& request);
};

// Needs a request that has passed checkSourceRect: its corner then lies in the source, so the
// clipped part keeps at least one column and one row.
Plan::Plan(const Request& request)
    : border(request.border), part(request.spec().srcRect), isClipped(false) {
  if (hasSourceRect(request)) {
    const auto& [x, y, width, height] = *request.srcRoi;
    part = {x, y, std::min(width, part.width - x), std::min(height, part.height - y)};
    isClipped = part.width < width || part.height < height;
    // A part of a source has no edge that could be replicated, or blended with a constant border.
    // Only cubics keep a constant border, whose value they read beyond the whole source.
    if (!request.isCubic() || border.is(nuqBorderReplicate)) {
      // Replaces the type of the border but keeps the flags of the sides in memory, which the code
      // below and takeTables still test.
      border.word = border.sidesInMemory() | nuqBorderTransparent;
    }
  }

  const bool isForward = request.direction == nuqWarpForward;
  // The other direction uses the adjugate, which is the inverse times the determinant. That factor
  // cancels when x and y are divided by the denominator. A forward matrix diag(2, 2, 1) gives
  // diag(2, 2, 4), which takes (10, 6) to (20 / 4, 12 / 4) = (5, 3).
  std::copy_n(&request.coeffs[0][0], 9, isForward ? &toDestination[0][0] : &toSource[0][0]);
  ownAdjugate3x3_64f(request.coeffs, isForward ? toSource : toDestination);

  inner = Corners::of(part);
  const bool hasConstantBorder = border.is(nuqBorderConstant) && !hasSourceRect(request);
  if (hasConstantBorder) {
    // This is how far outside the source a point can lie and still be influenced by it. If inner
    // spans 0 to 99, outer spans -0.5 to 99.5 for nearest, -1 to 100 for linear and -2 to 101 for
    // cubic.
    outer = inner.grownBy(request.interpolation == nuqInterNearest  ? 0.5
                          : request.interpolation == nuqInterLinear ? 1
                                                                    : 2);
  }
  if (!request.isCubic()) return;
  // Has to be set before inner shrinks, so that outer still covers the pixels between the smaller
  // rectangle and the edge of the part.
  if (!outer && (border.is(nuqBorderConstant) || border.is(nuqBorderTransparent))) outer = inner;
  // A cubic reads one more pixel on each side. Inner pixels must have these neighbours.
  const auto lastX = static_cast<double>(request.src.width - 1),
             lastY = static_cast<double>(request.src.height - 1);
  const auto& [x0, y0, x1, y1] = Corners(inner);
  const bool hasNeighbours = x0 >= 1 && y0 >= 1 && x1 <= lastX - 1 && y1 <= lastY - 1;
  if (hasNeighbours || border.isAllInMemory()) return;
  const auto isMissing = [&](int32_t side) { return (border.word & side) == 0; };
  // Sides in memory stay where they are. In a source 100 pixels wide without any, 0 to 99 becomes
  // 1 to 98. A part with the single column 0 becomes 1 to 0, which is why takeTables tests whether
  // inner is empty.
  if (isMissing(nuqBorderInMemoryLeft) && x0 <= 1) inner.x0 += 1;
  if (isMissing(nuqBorderInMemoryTop) && y0 <= 1) inner.y0 += 1;
  if (isMissing(nuqBorderInMemoryRight) && x1 >= lastX) inner.x1 -= 1;
  if (isMissing(nuqBorderInMemoryBottom) && y1 >= lastY) inner.y1 -= 1;
}

struct Tables {
  RowTable inner, outer;
  bool drawsAllRows = false;  // and tests each pixel by itself
  NuqStatus warning = nuqOk;
};

// Size queries return slightly fewer warnings and errors than initialisations.
NuqStatus takeTables(const Request& request, const Plan& plan, bool isQuery, BufferAreas& areas,
                     Tables& tables) {
  const BorderWord border = plan.border;
  // The spans come from areas, which has no memory in a size query. Both uses take the inner table
  // before the outer one.
  const auto take = [&](const Quad& quad) { return takeRows(Polygon(quad), request.dst, areas); };
  // A replicated border gives each destination pixel a value, so each needs a source point, and a
  // pixel on the horizon has none.
  if (border.is(nuqBorderReplicate) && !isClearOfHorizon(request.dst, plan.toSource)) {
    return nuqErrCoefficients;
  }

  const Quad inner = ownPerspectiveRectToQuad(plan.toDestination, plan.inner);
  if (!isQuery || !plan.inner.isEmpty()) {
    // Without a convex quad there is no inner table. Nearest and linear warps accept that if the
    // border fills the destination. Cubic warps accept it unless all sides are in memory, and in a
    // query even then if the border fills.
    if (drawnShape(inner) == Shape::Convex) {
      if (!plan.inner.isEmpty()) tables.inner = take(inner);
    } else if (request.isCubic() ? border.isAllInMemory() && !(isQuery && border.fillsPixels())
                                 : !border.fillsPixels()) {
      return nuqErrCoefficients;
    }
  }
  // If the border fills the destination, there is no warning that the source misses it. Linear
  // warps warn nevertheless if there are pixels in memory on any side. This is fixed.
  const bool isFilled = request.interpolation == nuqInterLinear && !isQuery
                            ? border.fillsPixels() && border.sidesInMemory() == 0
                            : border.fillsPixels();
  // This warning is provisional: an outer table that has rows clears it below.
  if (tables.inner.rows.isEmpty() && !isFilled) tables.warning = nuqWarnQuadOutside;
  if (!plan.outer) return nuqOk;

  const Quad outer = ownPerspectiveRectToQuad(plan.toDestination, *plan.outer);
  const Shape shape = drawnShape(outer);
  if (shape == Shape::Convex) {
    tables.outer = take(outer);
    if (!tables.outer.rows.isEmpty()) tables.warning = nuqOk;
    return nuqOk;
  }
  // If the source reaches the horizon, its border can show anywhere in the destination.
  if (shape == Shape::Flat || !border.is(nuqBorderConstant) || hasSourceRect(request) ||
      !isClearOfHorizon(request.dst, plan.toSource)) {
    return nuqErrCoefficients;
  }
  const auto [width, height] = request.spec().dstSize;
  Span* const spans = areas.take<Span>(height);
  // A size query has no memory for the spans. For a destination of 640 x 480, there are 480 spans
  // from 0 to 639.
  if (spans != nullptr) std::fill_n(spans, height, Span{0, width - 1});
  tables.outer = {{0, height - 1}, spans};
  // The nearest sampler then leaves out points outside the source, where the constant border that
  // was filled in before drawing stays visible.
  tables.drawsAllRows = request.interpolation == nuqInterNearest;
  tables.warning = nuqOk;
  return nuqOk;
}

NuqStatus getSize(const Request& request, int32_t* specSize, int32_t* initBufferSize) {
  // There are two groups of checks because the arguments of firstError are all evaluated before it
  // picks one. The second group reads srcRoi and coeffs, so null pointers must have been returned
  // by then.
  if (NuqStatus status = firstError(
          request.border.check(), notNull(specSize, initBufferSize, request.coeffs, request.srcRoi),
          notEmpty(request.src), notEmpty(request.dst))) {
    return status;
  }
  if (NuqStatus status = firstError(
          checkSourceRect(request), checkPerspectiveType(request.type),
          checkInterpolation(request.interpolation), checkDirection(request.direction),
          checkThickness(request.src), checkMatrix(request.coeffs))) {
    return status;
  }
  const Plan plan(request);
  BufferAreas areas;
  areas.take<Spec>(1);
  Tables tables;
  // An error leaves both outputs unwritten, while a warning still comes with both sizes.
  if (NuqStatus status = takeTables(request, plan, true, areas, tables)) return status;
  ByteCount bytes = specBytes(request);
  // If the size of tables with all rows doesn't fit into an int, report what this transform needs.
  if (bytes.value() >= INT32_MAX) bytes = areas.bytes() + (alignof(Spec) - 1);
  if (bytes.value() >= INT32_MAX) return nuqErrSize;
  *specSize = static_cast<int32_t>(bytes.value());
  *initBufferSize = initBufferBytes;
  return tables.warning;
}

NuqStatus init(const Request& request, void* memory, const void* initBuffer) {
  // Taken from the request, not from the plan, so a constant border needs its values even if a
  // source rectangle later makes it transparent.
  const bool isConstant = request.border.is(nuqBorderConstant);
  if (NuqStatus status =
          firstError(request.border.check(), notNull(memory, request.coeffs, request.srcRoi),
                     notEmpty(request.src), notEmpty(request.dst))) {
    return status;
  }
  if (NuqStatus status = firstError(
          checkSourceRect(request), checkPerspectiveType(request.type),
          checkDirection(request.direction), isConstant ? notNull(request.borderValue) : nuqOk,
          oneThreeOrFour(request.channels), checkSmoothEdge(request),
          request.isCubic() ? notNull(initBuffer) : nuqOk, checkThickness(request.src),
          checkMatrix(request.coeffs))) {
    return status;
  }

  BufferAreas areas(memory, alignof(Spec));
  Spec& result = *new (areas.take<Spec>(1)) Spec{};  // unusable until it is complete
  const Plan plan(request);
  Tables tables;
  if (NuqStatus status = takeTables(request, plan, false, areas, tables)) return status;
  // Collected in a local copy and stored at the end, so an error from takeTables leaves the empty
  // Spec in memory.
  Spec spec = request.spec();
  spec.border = plan.border;
  spec.warning = tables.warning;
  spec.hasSourceRect = hasSourceRect(request);
  spec.drawsAllRows = tables.drawsAllRows;
  spec.srcRect = plan.part;
  spec.inner = tables.inner;
  spec.outer = tables.outer;
  std::copy_n(&plan.toSource[0][0], 9, &spec.toSource[0][0]);
  // The plan's border is constant only if the requested one was, so borderValue has been checked
  // for null by now.
  if (plan.border.is(nuqBorderConstant)) {
    std::copy_n(request.borderValue, request.channels, spec.borderValue);
  }
  if (request.hasSmoothEdge) {
    spec.hasSmoothEdge = true;
    // Made from the part, not from plan.inner, which may have been shrunk for a cubic.
    spec.outline = ownPerspectiveRectToQuad(plan.toDestination, Corners::of(plan.part));
  }
  result = spec;
  // A cut rectangle is reported only if there is no outer rectangle and no other warning. The spec
  // itself doesn't record it.
  const bool warnsIfClipped = plan.isClipped && !plan.outer;
  return spec.warning == nuqOk && warnsIfClipped ? nuqWarnAdjusted : spec.warning;
}

}  // namespace
}  // namespace nuqi::warp

using namespace nuqi;
using namespace nuqi::warp;

NuqRect nuqiWarpGetRectInfinite(void) {
  return wholeSource;
}

// Channels, border values and the smooth edge are no arguments here, so only the initialisation
// checks them.
NuqStatus nuqiWarpPerspectiveGetSize(
    NuqSize srcSize, const NuqRect* srcRoi, NuqSize dstSize, NuqDataType dataType,
    const NuqPerspectiveCoeffs coeffs, NuqInterpolation interpolation, NuqWarpDirection direction,
    NuqBorderType borderType, int32_t* specSize, int32_t* initBufferSize) {
  return getSize(
      {.src = srcSize,
       .dst = dstSize,
       .type = dataType,
       .interpolation = interpolation,
       .border = {borderType},
       .transform = nuqWarpPerspective,
       .direction = direction,
       .coeffs = coeffs,
       .srcRoi = srcRoi},
      specSize, initBufferSize);
}

// Passes no initBuffer, which init accepts for all but cubic warps, so those need their own
// function below.
#define INIT(Interpolation)                                                                  \
  NuqStatus nuqiWarpPerspective##Interpolation##Init(                                        \
      NuqSize srcSize, const NuqRect* srcRoi, NuqSize dstSize, NuqDataType dataType,         \
      const NuqPerspectiveCoeffs coeffs, NuqWarpDirection direction, int32_t numChannels,    \
      NuqBorderType borderType, const double* borderValue, int32_t smoothEdge, void* spec) { \
    return init(                                                                             \
        {.src = srcSize,                                                                     \
         .dst = dstSize,                                                                     \
         .type = dataType,                                                                   \
         .interpolation = nuqInter##Interpolation,                                           \
         .border = {borderType},                                                             \
         .transform = nuqWarpPerspective,                                                    \
         .direction = direction,                                                             \
         .coeffs = coeffs,                                                                   \
         .srcRoi = srcRoi,                                                                   \
         .channels = numChannels,                                                            \
         .borderValue = borderValue,                                                         \
         .hasSmoothEdge = smoothEdge != 0},                                                  \
        spec, nullptr);                                                                      \
  }
INIT(Nearest)
INIT(Linear)

NuqStatus nuqiWarpPerspectiveCubicInit(
    NuqSize srcSize, const NuqRect* srcRoi, NuqSize dstSize, NuqDataType dataType,
    const NuqPerspectiveCoeffs coeffs, NuqWarpDirection direction, int32_t numChannels,
    double valueB, double valueC, NuqBorderType borderType, const double* borderValue,
    int32_t smoothEdge, void* spec, void* initBuffer) {
  return init(
      {.src = srcSize,
       .dst = dstSize,
       .type = dataType,
       .interpolation = nuqInterCubic,
       .border = {borderType},
       .transform = nuqWarpPerspective,
       .direction = direction,
       .coeffs = coeffs,
       .srcRoi = srcRoi,
       .channels = numChannels,
       .cubicB = valueB,
       .cubicC = valueC,
       .borderValue = borderValue,
       .hasSmoothEdge = smoothEdge != 0},
      spec, initBuffer);
}
