// The specs of warps from one quadrangle to another.
#include <nuqi/warp_quad.h>

#include <algorithm>
#include <cmath>

#include "warp/request.h"

namespace nuqi::warp {
namespace {

using Matrix = double[3][3];

// A cubic reads one more pixel on each side. Pixels that lack these neighbours are drawn as well.
bool hasOuterPixels(const Request& request) {
  // If this holds, takeTables makes two tables: one for pixels with all their neighbours, and a
  // larger one that includes the pixels at the source's edge.
  return request.isCubic() && request.border.word == nuqBorderTransparent;
}

// The affine transform that maps the first three vertices of one quadrangle to those of another.
void ownAffineQuadToQuad(const Quad& to, const Quad& from, Matrix matrix) {
  // Three pairs of vertices already determine the six coefficients. The fourth vertex is left to
  // Plan, which compares it with where the transform puts it.
  const auto& [a, b, c, unused] = from.vertex;
  const Point upper = {b.x - a.x, b.y - a.y}, right = {c.x - b.x, c.y - b.y}, last = c;
  // The divisor is the cross product at vertex b. It isn't zero, because both callers of Plan
  // reject flat quadrangles with checkQuads first.
  const double scale = 1 / fusedDifference(right.y, upper.x, right.x, upper.y);
  // Solves for one row of the matrix by Cramer's rule: the row has to turn the edge `upper` into q
  // - p, and the edge `right` into r - q.
  const auto fill = [&](double* row, double Point::*axis) {
    const double p = to.vertex[0].*axis, q = to.vertex[1].*axis, r = to.vertex[2].*axis;
    row[0] = fusedDifference(q - p, right.y, upper.y, r - q) * scale;
    row[1] = fusedDifference(r - q, upper.x, right.x, q - p) * scale;
    // The offset is chosen so that c maps to r. If (0, 0), (2, 0), (2, 2) map to x = 5, 9, 9, the
    // scale is 1/4, the row starts with 2 and 0, and the offset is 9 - 2 * 2 = 5.
    row[2] = std::fma(-row[1], last.y, std::fma(-row[0], last.x, r));
  };
  fill(matrix[0], &Point::x);
  fill(matrix[1], &Point::y);
  matrix[2][0] = matrix[2][1] = 0;
  matrix[2][2] = 1;
}

// Maps the corners of the unit square to a quadrangle's vertices.
void setFromSquare(const Quad& quad, Matrix matrix) {
  const auto& [a, b, c, d] = quad.vertex;
  const Point upper = {b.x - a.x, b.y - a.y}, right = {c.x - b.x, c.y - b.y};
  const Point lower = {d.x - c.x, d.y - c.y}, left = {a.x - d.x, a.y - d.y};
  // The sum of two opposite edges. It is zero for a parallelogram, which makes g and h zero and
  // the transform affine.
  const Point skew = {left.x + right.x, left.y + right.y};
  // The divisor is the negated cross product at vertex c.
  const double scale = 1 / (-right.x * lower.y + lower.x * right.y);
  const double g = (skew.x * lower.y - skew.y * lower.x) * scale;
  const double h = (skew.x * right.y - skew.y * right.x) * scale;
  // For the vertices (0, 0), (4, 0), (3, 2), (1, 2), g is 0 and h is 1, so the rows are {4, 2, 0},
  // {0, 4, 0} and {0, 1, 1}. The corner (1, 1) then maps to (6 / 2, 4 / 2), which is c.
  const Matrix result = {{g * b.x + upper.x, h * d.x - left.x, a.x},
                         {g * b.y + upper.y, h * d.y - left.y, a.y},
                         {g, h, 1}};
  std::copy_n(&result[0][0], 9, &matrix[0][0]);
}

// The perspective transform that maps the four vertices of one quadrangle to those of another.
// Unlike elsewhere, each product is rounded.
void ownPerspectiveQuadToQuad(const Quad& to, const Quad& from, Matrix matrix) {
  // Goes by way of the unit square: `inverse` takes `from` to the square, and `square` takes that
  // to `to`.
  Matrix square, source, inverse;
  setFromSquare(to, square);
  setFromSquare(from, source);
  for (int row = 0; row < 3; ++row) {
    // Taking the indices in cyclic order gives each cofactor its sign, so none has to be negated.
    const int i = (row + 1) % 3, j = (row + 2) % 3;
    for (int column = 0; column < 3; ++column) {
      const double *const r = source[(column + 1) % 3], *const s = source[(column + 2) % 3];
      // Rows and columns are swapped, as the adjugate requires. It isn't divided by the
      // determinant, since a common factor of all nine elements cancels when a point's coordinates
      // are divided by its denominator.
      inverse[row][column] = r[i] * s[j] - r[j] * s[i];
    }
  }
  for (int i = 0; i < 9; ++i) {
    const double* const row = square[i / 3];
    const int k = i % 3;
    matrix[i / 3][k] = row[0] * inverse[0][k] + row[1] * inverse[1][k] + row[2] * inverse[2][k];
  }
}

// For affine transforms, the denominator is 1.
Point transformed(const Matrix matrix, const Point& point) {
  const auto line = [&](const double* row) {
    return std::fma(point.x, row[0], point.y * row[1]) + row[2];
  };
  // Divides each coordinate, whereas ownPerspectiveRectToQuad multiplies by a reciprocal. The same
  // point can therefore differ in its last bits between the two.
  const double scale = line(matrix[2]);
  return {line(matrix[0]) / scale, line(matrix[1]) / scale};
}

// Everything that follows from the quadrangles.
struct Plan {
  Quad source, image;  // for affine transforms, the image's other vertices determine the fourth
  // Each one is computed from the quadrangles, not by inverting the other.
  Matrix toSource, toDestination;
  // Holds one warning at a time. Later steps, including takeTables, overwrite what earlier ones
  // found.
  NuqStatus warning = nuqOk;

  explicit Plan(const Request& request);
};

bool isSameCoordinate(double computed, double given) {
  const auto [smaller, larger] = std::minmax({std::abs(computed), std::abs(given)});
  // Relative to the computed value, unless one of the two is practically zero; then both must be.
  // For 200, a difference of 1e-8 passes (5e-11), and one of 1e-7 doesn't (5e-10).
  return smaller <= 1e-200 ? larger <= 1e-10 : std::abs((computed - given) / computed) <= 1e-10;
}

Plan::Plan(const Request& request)
    : source(Quad::of(request.srcQuad)), image(Quad::of(request.dstQuad)) {
  const auto cornersOf = [](const Region& size) {
    return Corners::ofSize(size.width, size.height);
  };
  // Tests the vertices as the caller gave them, before an affine transform replaces the image's
  // fourth.
  if (misses(source, cornersOf(request.src)) || misses(image, cornersOf(request.dst))) {
    warning = nuqWarnQuadOutside;
  }
  if (request.transform == nuqWarpPerspective) {
    ownPerspectiveQuadToQuad(source, image, toSource);
    ownPerspectiveQuadToQuad(image, source, toDestination);
    return;
  }
  // Comes first, because the check of the fourth vertex needs it.
  ownAffineQuadToQuad(image, source, toDestination);
  const auto line = [&, last = source.vertex[3]](const double* row) {
    return std::fma(last.y, row[1], std::fma(last.x, row[0], row[2]));
  };
  // If a square with side 2 at the origin maps to (0, 0), (4, 0), (4, 4), (1, 4), the first three
  // vertices double all coordinates. The fourth then belongs at (0, 4), and replaces the given (1,
  // 4).
  const Point last = {line(toDestination[0]), line(toDestination[1])};
  if (!isSameCoordinate(last.x, image.vertex[3].x) ||
      !isSameCoordinate(last.y, image.vertex[3].y)) {
    image.vertex[3] = last;
    // Takes the place of a warning that a quadrangle lies outside. takeTables can set that one
    // again if no rows are left to draw.
    warning = nuqWarnNotParallelogram;
  }
  ownAffineQuadToQuad(source, image, toSource);
}

struct Tables {
  // `outer` is filled only if hasOuterPixels. Otherwise `inner` covers everything inside the
  // source.
  RowTable inner, outer;
  bool isClipped;  // the quadrangle reaches beyond the inner pixels of the source
};

// Takes the areas of `inner` before those of `outer`. The results also change plan.warning, so
// callers must read that afterwards.
Tables takeTables(const Request& request, Plan& plan, bool isQuery, BufferAreas& areas) {
  // The source without `margin` pixels on each side, and whether the quadrangle reaches beyond
  // that.
  const auto sourceWithout = [&](double margin) {
    return Corners::ofSize(request.src.width, request.src.height).grownBy(-margin);
  };
  const auto isClipped = [&](double margin) {
    return !isWithin(plan.source, sourceWithout(margin));
  };
  // The rows of the part inside. If the quadrangle needs no clipping, its image is used as the
  // caller gave it: mapping the source's vertices could make it smaller by rounding errors.
  const auto take = [&](double margin) {
    if (!isClipped(margin)) return takeRows(Polygon(plan.image), request.dst, areas);
    // Clips in the source, where the limits are a rectangle, and only then maps the remaining
    // vertices to the destination.
    Polygon polygon(plan.source);
    ownPolygonClipToRect_64f(polygon, sourceWithout(margin));
    if (polygon.count == 0) return RowTable{emptySpan, areas.take<Span>(0)};
    for (int i = 0; i < polygon.count; ++i) {
      polygon.vertex[i] = transformed(plan.toDestination, polygon.vertex[i]);
    }
    return takeRows(polygon, request.dst, areas);
  };

  // For a source ten pixels wide, a margin of 1 leaves columns 1 to 8 for `inner`.
  const double margin = hasOuterPixels(request) ? 1 : 0;
  Tables tables;
  tables.isClipped = isClipped(margin);
  tables.inner = take(margin);
  if (tables.inner.rows.isEmpty()) plan.warning = nuqWarnQuadOutside;
  if (hasOuterPixels(request)) {
    tables.outer = take(0);
    if (tables.outer.rows.isEmpty()) {
      plan.warning = nuqWarnQuadOutside;
    } else if (tables.inner.rows.isEmpty() && !isQuery) {
      // Only pixels at the source's edge are drawn. init withdraws the warning set above, but a
      // query keeps it, so getSize and init can return different statuses for the same
      // quadrangles.
      plan.warning = nuqOk;
    }
  }
  return tables;
}

NuqStatus checkTransform(NuqWarpTransform transform) {
  return transform == nuqWarpAffine || transform == nuqWarpPerspective
             ? nuqOk
             : nuqErrWarpTransform;
}
// Perspective warps don't support doubles.
NuqStatus checkTypeFor(NuqWarpTransform transform, NuqDataType type) {
  return type == nuqDataType64f && transform == nuqWarpPerspective
             ? nuqErrDataType
             : checkType(type);
}
NuqStatus checkKind(BorderWord border, bool takesReplicated) {
  // getSize passes false for `takesReplicated`; init passes true unless the interpolation is
  // nearest.
  return border.is(nuqBorderReplicate) && !takesReplicated ? nuqErrBorderType : border.check();
}
// All borders except a transparent one need pixels in memory on all sides.
NuqStatus checkSides(BorderWord border) {
  const bool isKnown = border.isAllInMemory() || border.word == nuqBorderTransparent;
  return isKnown ? nuqOk : nuqErrBorderType;
}
NuqStatus checkQuads(const Request& request) {
  // Reads the vertices, so it must run after the pointers were checked. Flat quadrangles fail too,
  // which the divisions in ownAffineQuadToQuad rely on.
  const bool areConvex = drawnShape(Quad::of(request.srcQuad)) == Shape::Convex &&
                         drawnShape(Quad::of(request.dstQuad)) == Shape::Convex;
  return areConvex ? nuqOk : nuqErrQuad;
}

NuqStatus getSize(const Request& request, int32_t* specSize, int32_t* initBufferSize) {
  // The order decides which status is returned if several checks fail. It isn't the same as in
  // init, where the transform is checked after the border.
  if (NuqStatus status = firstError(
          notNull(specSize, initBufferSize), checkKind(request.border, false),
          notNull(request.srcQuad, request.dstQuad), notEmpty(request.src), notEmpty(request.dst),
          checkLimits(request), checkType(request.type), checkTransform(request.transform),
          checkTypeFor(request.transform, request.type), checkInterpolation(request.interpolation),
          checkSides(request.border), checkThickness(request.src))) {
    return status;
  }
  if (NuqStatus status = checkQuads(request)) return status;
  Plan plan(request);
  BufferAreas areas;
  takeTables(request, plan, true, areas);  // only for its warnings
  // On failure, `initBufferSize` stays unwritten. A warning is returned only after it has been
  // stored.
  if (NuqStatus status = reportSize(specBytes(request), specSize)) return status;
  *initBufferSize = initBufferBytes;
  return plan.warning;
}

NuqStatus init(const Request& request, void* memory, const void* initBuffer) {
  const BorderWord border = request.border;
  if (NuqStatus status = firstError(
          checkKind(border, request.interpolation != nuqInterNearest),
          notNull(request.srcQuad, request.dstQuad, memory), notEmpty(request.src),
          notEmpty(request.dst), checkLimits(request),
          checkTypeFor(request.transform, request.type), checkSides(border),
          oneThreeOrFour(request.channels), checkSmoothEdge(request),
          checkTransform(request.transform), request.isCubic() ? notNull(initBuffer) : nuqOk,
          checkThickness(request.src))) {
    return status;
  }

  // The Spec comes first in the caller's memory, and the tables follow it.
  BufferAreas areas(memory, alignof(Spec));
  Spec& result = *new (areas.take<Spec>(1)) Spec{};  // unusable until it is complete
  // By now the memory holds the blank Spec, so after this error it no longer contains a spec from
  // an earlier call.
  if (NuqStatus status = checkQuads(request)) return status;
  Plan plan(request);
  const Tables tables = takeTables(request, plan, false, areas);
  const bool isAffine = request.transform == nuqWarpAffine;
  // Collected in a local copy, which replaces the blank Spec only at the end.
  Spec spec = request.spec();
  // That the image isn't a parallelogram is reported by init alone and isn't kept in the spec.
  spec.warning = plan.warning == nuqWarnQuadOutside ? nuqWarnQuadOutside : nuqOk;
  spec.inner = tables.inner;
  spec.outer = tables.outer;
  // For affine transforms, only the first two rows are copied; the third is always 0, 0, 1.
  std::copy_n(&plan.toSource[0][0], isAffine ? 6 : 9, &spec.toSource[0][0]);
  if (request.borderValue != nullptr && border.is(nuqBorderConstant)) {
    std::copy_n(request.borderValue, request.channels, spec.borderValue);
  }
  if (request.hasSmoothEdge && !tables.isClipped) {
    // The outline is the image of the whole source, not of `srcQuad`. It is left out if the
    // quadrangle reaches beyond the inner pixels.
    const Corners all = Corners::ofSize(request.src.width, request.src.height);
    spec.hasSmoothEdge = true;
    spec.outline = isAffine ? ownAffineRectToQuad(plan.toDestination, all)
                            : ownPerspectiveRectToQuad(plan.toDestination, all);
  }
  result = spec;
  // Written last, once everything else is in place.
  result.id = isAffine ? idOf(false) : perspectiveQuadId;
  return plan.warning;
}

}  // namespace
}  // namespace nuqi::warp

using namespace nuqi;
using namespace nuqi::warp;

NuqStatus nuqiWarpQuadGetSize(
    NuqSize srcSize, const NuqQuad srcQuad, NuqSize dstSize, const NuqQuad dstQuad,
    NuqWarpTransform transform, NuqDataType dataType, NuqInterpolation interpolation,
    NuqBorderType borderType, int32_t* specSize, int32_t* initBufferSize) {
  // The number of channels and the smooth edge aren't known yet; init checks them.
  return getSize(
      {.src = srcSize,
       .dst = dstSize,
       .type = dataType,
       .interpolation = interpolation,
       .border = {borderType},
       .transform = transform,
       .srcQuad = srcQuad,
       .dstQuad = dstQuad},
      specSize, initBufferSize);
}

// The argument completes both the function's name and the enumerator. The init buffer can be null,
// because init demands one only for cubic interpolation.
#define INIT(Interpolation)                                                                  \
  NuqStatus nuqiWarpQuad##Interpolation##Init(                                               \
      NuqSize srcSize, const NuqQuad srcQuad, NuqSize dstSize, const NuqQuad dstQuad,        \
      NuqWarpTransform transform, NuqDataType dataType, int32_t numChannels,                 \
      NuqBorderType borderType, const double* borderValue, int32_t smoothEdge, void* spec) { \
    return init(                                                                             \
        {.src = srcSize,                                                                     \
         .dst = dstSize,                                                                     \
         .type = dataType,                                                                   \
         .interpolation = nuqInter##Interpolation,                                           \
         .border = {borderType},                                                             \
         .transform = transform,                                                             \
         .srcQuad = srcQuad,                                                                 \
         .dstQuad = dstQuad,                                                                 \
         .channels = numChannels,                                                            \
         .borderValue = borderValue,                                                         \
         .hasSmoothEdge = smoothEdge != 0},                                                  \
        spec, nullptr);                                                                      \
  }
INIT(Nearest)
INIT(Linear)

NuqStatus nuqiWarpQuadCubicInit(NuqSize srcSize, const NuqQuad srcQuad, NuqSize dstSize,
                                const NuqQuad dstQuad, NuqWarpTransform transform,
                                NuqDataType dataType, int32_t numChannels, double valueB,
                                double valueC, NuqBorderType borderType, const double* borderValue,
                                int32_t smoothEdge, void* spec, void* initBuffer) {
  // init checks that `initBuffer` isn't null, but neither reads nor writes it.
  return init(
      {.src = srcSize,
       .dst = dstSize,
       .type = dataType,
       .interpolation = nuqInterCubic,
       .border = {borderType},
       .transform = transform,
       .srcQuad = srcQuad,
       .dstQuad = dstQuad,
       .channels = numChannels,
       .cubicB = valueB,
       .cubicC = valueC,
       .borderValue = borderValue,
       .hasSmoothEdge = smoothEdge != 0},
      spec, initBuffer);
}
