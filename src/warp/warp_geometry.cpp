// Helpers around warps: the coefficients that map a rectangle to a quadrangle, the quadrangle and
// the bounding box that coefficients map a rectangle to, the part of the source that a tile shows,
// and rotations.
#include <nuqi/warp_geometry.h>

#include <algorithm>
#include <cmath>
#include <numbers>

#include "core/check.h"
#include "frame/alias.h"
#include "warp/rows.h"

namespace nuqi {
namespace {

using namespace warp;

// A width or height of 1 passes here, so code that divides by the extents has to refuse it itself,
// as getTransform does.
template <typename Rect>
NuqStatus checkRect(const Rect& rect) {
  const bool isRect = rect.x >= 0 && rect.y >= 0 && rect.width > 0 && rect.height > 0;
  return isRect ? nuqOk : nuqErrSize;
}

NuqStatus statusOf(const Quad& quad) {
  return ownCheckQuadConvex(quad) == Shape::Convex ? nuqOk : nuqErrCoefficients;
}

// The mapping is a template argument, so one body serves all kinds of coefficients. The quadrangle
// is stored before its shape is judged, so the caller gets the mapped corners even with
// nuqErrCoefficients.
template <auto rectToQuad, typename Rect, typename Coeffs>
NuqStatus getQuad(const Rect& rect, NuqQuad quad, const Coeffs* coeffs) {
  if (NuqStatus status = firstError(notNull(quad, coeffs), checkRect(rect))) return status;
  const Quad image = rectToQuad(coeffs, Corners::of(rect));
  image.store(quad);
  return statusOf(image);
}

// Also stores the bounding box if the quadrangle isn't convex, which is an error.
template <auto rectToQuad, typename Rect, typename Coeffs>
NuqStatus getBound(const Rect& rect, double bound[2][2], const Coeffs* coeffs) {
  if (NuqStatus status = firstError(notNull(bound, coeffs), checkRect(rect))) return status;
  const Quad image = rectToQuad(coeffs, Corners::of(rect));
  const auto [min, max] = ownQuadBounds_64f(image);
  bound[0][0] = min.x, bound[0][1] = min.y;
  bound[1][0] = max.x, bound[1][1] = max.y;
  return statusOf(image);
}

// Compares the cross products of opposite sides: m equals o if ab and cd are parallel, and p
// equals q if da and bc are. For the corners (0,0), (4,0), (3,1), (1,1), m and o are both 0, but p
// is 1 and q is -1, so the answer is no.
bool isParallelogram(const Quad& quad) {
  const auto& [a, b, c, d] = quad.vertex;
  const double m = (d.x - c.x) * (b.y - a.y), o = (b.x - a.x) * (d.y - c.y);
  const double p = (a.y - d.y) * (c.x - b.x), q = (a.x - d.x) * (c.y - b.y);
  return isSameProduct(m, o, m - o) && isSameProduct(p, q, std::fma(-(a.x - d.x), c.y - b.y, p));
}

// Uses a, b and c alone: a to b gives the change per column, b to c the change per row. If the
// quadrangle isn't a parallelogram, d isn't met, which getAffineTransform reports.
void ownAffineTransformFromQuad(const Corners& r, const Quad& quad, NuqAffineCoeffs coeffs) {
  const auto& [a, b, c, d] = quad.vertex;
  const double perWidth = 1 / (r.x1 - r.x0), perHeight = 1 / (r.y1 - r.y0);
  const double xx = (b.x - a.x) * perWidth, yx = (b.y - a.y) * perWidth;
  const double xy = (c.x - b.x) * perHeight, yy = (c.y - b.y) * perHeight;
  coeffs[0][0] = xx, coeffs[0][1] = xy;
  // Makes the corner (x0, y0) land on a. With x0 = 1, x1 = 3, a.x = 10 and b.x = c.x = 14, xx is
  // 2, xy is 0 and the origin is 10 - 2 = 8, so that column 3 gives 14.
  coeffs[0][2] = std::fma(-xx, r.x0, std::fma(-xy, r.y0, a.x));
  coeffs[1][0] = yx, coeffs[1][1] = yy;
  coeffs[1][2] = std::fma(-yy, r.y0, std::fma(-yx, r.x0, a.y));
}

// Solves v = row[0] * x * y + row[1] * x + row[2] * y + row[3], where v0 to v3 belong to (x0,y0),
// (x1,y0), (x1,y1) and (x0,y1). On the unit square, the values 0, 1, 3, 1 give the factors 1, 1, 1
// and the constant 0, hence 3 at (1,1).
void ownBilinearTransformFromQuad(const Corners& r, const Quad& quad, NuqBilinearCoeffs coeffs) {
  const auto& [a, b, c, d] = quad.vertex;
  const double perArea = 1 / ((r.x1 - r.x0) * (r.y1 - r.y0));
  const auto solve = [&](double* row, double v0, double v1, double v2, double v3) {
    row[0] = -((v3 - v2) + (v1 - v0)) * perArea;
    row[1] = std::fma(r.y1, v1 - v0, r.y0 * (v3 - v2)) * perArea;
    row[2] = std::fma(-r.x1, v0 - v3, -(r.x0 * (v2 - v1))) * perArea;
  };
  solve(coeffs[0], a.x, b.x, c.x, d.x);
  solve(coeffs[1], a.y, b.y, c.y, d.y);
  double* const x = coeffs[0];
  // Both constants make (x0, y0) meet a, but the formulas for x and y group their terms
  // differently and so round differently. Sharing one formula could change last bits.
  x[3] =
      std::fma(-r.y0, std::fma(x[0], r.x0, x[2]), -optimizationBarrier(std::fma(r.x0, x[1], -a.x)));
  double* const y = coeffs[1];
  y[3] = std::fma(r.x0, std::fma(-y[0], r.y0, -y[1]), std::fma(-y[2], r.y0, a.y));
}

// The transform of the unit square, scaled to the rectangle.
void ownPerspectiveTransformFromQuad(const Corners& r, const Quad& quad,
                                     NuqPerspectiveCoeffs coeffs) {
  // The skew is a - b + c - d, which is zero for a parallelogram; g and h are then zero, too, and
  // the transform is affine. For the unit square and the corners (0,0), (4,0), (3,1), (1,1), g is
  // 0 and h is 1. The rows are (4,2,0), (0,2,0) and (0,1,1), so (1,1) gives (6/2, 2/2), which is
  // c.
  const auto& [a, b, c, d] = quad.vertex;
  const double perWidth = 1 / (r.x1 - r.x0), perHeight = 1 / (r.y1 - r.y0);
  const Point right = {c.x - b.x, c.y - b.y}, lower = {d.x - c.x, d.y - c.y};
  const Point skew = {right.x + (a.x - d.x), right.y + (a.y - d.y)};
  const double scale = 1 / std::fma(-lower.y, right.x, lower.x * right.y);
  const double g = fusedDifference(skew.x, lower.y, lower.x, skew.y) * scale;
  const double h = fusedDifference(skew.x, right.y, right.x, skew.y) * scale;
  const auto setRow = [&](double* row, double x, double y, double origin) {
    row[0] = x * perWidth, row[1] = y * perHeight;
    row[2] = std::fma(-row[1], r.y0, std::fma(-row[0], r.x0, origin));
  };
  setRow(coeffs[0], std::fma(b.x, g, b.x - a.x), std::fma(d.x, h, -(a.x - d.x)), a.x);
  setRow(coeffs[1], std::fma(b.y, g, b.y - a.y), std::fma(d.y, h, -(a.y - d.y)), a.y);
  setRow(coeffs[2], g, h, 1);
}

template <auto transformFromQuad, typename Rect, typename Coeffs>
NuqStatus getTransform(const Rect& rect, const NuqQuad quad, Coeffs* coeffs) {
  if (NuqStatus status = firstError(notNull(quad, coeffs), checkRect(rect))) return status;
  const Quad image = Quad::of(quad);
  // A quadrangle that isn't convex is reported before a rectangle that is too narrow. Both checks
  // must precede the transform, which divides by the extents of the rectangle.
  if (ownCheckQuadConvex(image) != Shape::Convex) return nuqErrQuad;
  if (rect.width == 1 || rect.height == 1) return nuqErrRectangle;
  transformFromQuad(Corners::of(rect), image, coeffs);
  return nuqOk;
}

template <typename Rect>
NuqStatus getAffineTransform(const Rect& rect, const NuqQuad quad, NuqAffineCoeffs coeffs) {
  // With the warning, the coefficients are stored nonetheless and fit three of the corners. The
  // quadrangle is read again only after getTransform has checked its pointer.
  const NuqStatus status = getTransform<ownAffineTransformFromQuad>(rect, quad, coeffs);
  return status == nuqOk && !isParallelogram(Quad::of(quad)) ? nuqWarnNotParallelogram : status;
}

// Converts to an integer, clamped so that sums of a few such integers can't overflow. NaN becomes
// the largest.
int64_t toInteger(double value) {
  constexpr double limit = 0x1p60;
  return value < limit ? static_cast<int64_t>(std::max(value, -limit)) : int64_t{1} << 60;
}

struct PixelRange {
  int64_t first, size;
};

// The pixels between two source coordinates along one axis, moved into the source. If the source is
// large enough, these are at least `footprint` pixels, which is what 2 x 2 results span.
PixelRange sourceRange(double min, double max, int64_t footprint, int64_t srcSize) {
  // The margin of 1e-7 tolerates rounding in the mapped corners, and takes in a neighbour at whole
  // coordinates: from 2 to 5, the floor is 1 and the ceiling 6, which makes 6 pixels from 1 on.
  const int64_t first = std::max<int64_t>(toInteger(std::floor(min - 1e-7)), 0);
  const int64_t reach = toInteger(std::ceil(max + 1e-7)) - first + 1;
  PixelRange range = {first, std::min(reach, srcSize - first)};
  // Nothing is left of a range that misses the source: with max = -5, reach is -4 - 0 + 1 = -3. It
  // becomes a footprint at the nearest edge, since the next line pulls back what passes the end.
  if (range.size <= 0) range.size = footprint;
  if (range.first + range.size > srcSize) range.first = std::max<int64_t>(srcSize - range.size, 0);
  if (range.size > footprint) return range;
  // Smaller ranges grow to the footprint. In 10 pixels with a footprint of 4, pixels 3 and 4
  // become 1 to 4, and pixels 8 and 9 become 6 to 9. If the footprint exceeds the source, the
  // result is the whole source.
  if (range.first == 0) {
    range.size = std::min(footprint, srcSize);
  } else if (footprint > srcSize || range.first < srcSize - footprint) {
    range.first = std::max<int64_t>(0, range.first - (footprint - range.size));
    range.size = std::min(footprint, srcSize);
  } else {
    range = {srcSize - footprint, footprint};
  }
  return range;
}

NuqStatus ownAffineSrcRoi(const Region& src, const NuqAffineCoeffs coeffs,
                          NuqWarpDirection direction, const NuqPointL& offset, const Region& dst,
                          NuqRectL& rect) {
  if (coeffs == nullptr) return nuqErrNullPointer;
  if (offset.x < 0 || offset.y < 0) return nuqErrOutOfRange;
  if (dst.isEmpty()) return nuqErrSize;
  if (direction != nuqWarpForward && direction != nuqWarpBackward) return nuqErrWarpDirection;
  NuqAffineCoeffs inverse;
  // Backward warps don't use the inverse, but coefficients without one are refused for them as
  // well.
  if (!ownInvertAffine_64f(coeffs, inverse)) return nuqErrCoefficients;
  if (src.isEmpty()) return nuqErrSize;

  const auto boundsOf = [&](const NuqRectL& tile) {
    return ownQuadBounds_64f(
        ownAffineRectToQuad(direction == nuqWarpForward ? inverse : coeffs, Corners::of(tile)));
  };
  const auto [min, max] = boundsOf({offset.x, offset.y, dst.width, dst.height});
  // Moving a tile doesn't change the extent of its image under an affine transform, so 2 x 2
  // results can be measured at the origin. Bounds from 0 to 1 give a footprint of 2 - (-1) + 1 =
  // 4.
  const auto [unitMin, unitMax] = boundsOf({0, 0, 2, 2});
  const auto footprint = [](double from, double to) {
    return toInteger(std::ceil(to + 1e-7)) - toInteger(std::floor(from - 1e-7)) + 1;
  };
  const PixelRange x = sourceRange(min.x, max.x, footprint(unitMin.x, unitMax.x), src.width);
  const PixelRange y = sourceRange(min.y, max.y, footprint(unitMin.y, unitMax.y), src.height);
  if (x.first + x.size > src.width || y.first + y.size > src.height) return nuqErrCoefficients;
  rect = {x.first, y.first, x.size, y.size};
  return nuqOk;
}

// The same angle, from 0 to 360 degrees.
double reducedAngle(double angle) {
  // An angle of -450 leaves -90, which becomes 270. A tiny negative angle can round up to 360
  // itself.
  const double reduced = std::fma(-360, std::trunc(angle / 360), angle);
  return reduced < 0 ? reduced + 360 : reduced;
}

struct Direction {
  double cosine, sine;
};

// Multiples of 90 degrees are exact.
Direction directionOf(double reduced) {
  // The cosine of a rounded pi / 2 isn't exactly 0, so these four angles get constants.
  if (reduced == 0) return {1, 0};
  if (reduced == 90) return {0, 1};
  if (reduced == 180) return {-1, 0};
  if (reduced == 270) return {0, -1};
  const double radians = reduced / 180 * std::numbers::pi;
  return {std::cos(radians), std::sin(radians)};
}

}  // namespace
}  // namespace nuqi

using namespace nuqi;

#define QUAD_AND_BOUND(Kind, _L, Rect)                                                             \
  NuqStatus nuqiGet##Kind##Quad##_L(Rect srcRoi, NuqQuad quad, const Nuq##Kind##Coeffs c) {        \
    return getQuad<own##Kind##RectToQuad>(srcRoi, quad, c);                                        \
  }                                                                                                \
  NuqStatus nuqiGet##Kind##Bound##_L(Rect srcRoi, double bound[2][2], const Nuq##Kind##Coeffs c) { \
    return getBound<own##Kind##RectToQuad>(srcRoi, bound, c);                                      \
  }
QUAD_AND_BOUND(Affine, , NuqRect)
QUAD_AND_BOUND(Affine, _L, NuqRectL)
QUAD_AND_BOUND(Bilinear, , NuqRect)
QUAD_AND_BOUND(Perspective, , NuqRect)

NuqStatus nuqiGetAffineTransform(NuqRect srcRoi, const NuqQuad quad, NuqAffineCoeffs coeffs) {
  return getAffineTransform(srcRoi, quad, coeffs);
}
NuqStatus nuqiGetAffineTransform_L(NuqRectL srcRoi, const NuqQuad quad, NuqAffineCoeffs coeffs) {
  return getAffineTransform(srcRoi, quad, coeffs);
}
NuqStatus nuqiGetBilinearTransform(NuqRect srcRoi, const NuqQuad quad, NuqBilinearCoeffs coeffs) {
  return getTransform<ownBilinearTransformFromQuad>(srcRoi, quad, coeffs);
}
NuqStatus nuqiGetPerspectiveTransform(NuqRect srcRoi, const NuqQuad quad,
                                      NuqPerspectiveCoeffs coeffs) {
  return getTransform<ownPerspectiveTransformFromQuad>(srcRoi, quad, coeffs);
}

NuqStatus nuqiGetAffineSrcRoi(NuqSize srcSize, const NuqAffineCoeffs coeffs,
                              NuqWarpDirection direction, NuqPoint dstOffset, NuqSize dstSize,
                              NuqRect* srcRoi) {
  if (srcRoi == nullptr) return nuqErrNullPointer;
  if (isTooLarge(dstSize)) return nuqErrSizeOverflow;
  NuqRectL rect;
  const NuqStatus status =
      ownAffineSrcRoi(srcSize, coeffs, direction, {dstOffset.x, dstOffset.y}, dstSize, rect);
  // The caller's rectangle is left alone on errors. Narrowing loses nothing, as the rectangle lies
  // within a source of 32-bit size.
  if (status == nuqOk) {
    const auto to32Bits = [](int64_t value) { return static_cast<int32_t>(value); };
    *srcRoi = {to32Bits(rect.x), to32Bits(rect.y), to32Bits(rect.width), to32Bits(rect.height)};
  }
  return status;
}
NuqStatus nuqiGetAffineSrcRoi_L(const NuqSizeL* srcSize, const NuqAffineCoeffs coeffs,
                                NuqWarpDirection direction, const NuqPointL* dstOffset,
                                const NuqSizeL* dstSize, NuqRectL* srcRoi) {
  // An excessive size is reported before a null pointer elsewhere, which is why dstSize needs a
  // null test of its own here.
  if (dstSize != nullptr && isTooLarge(dstSize)) return nuqErrSizeOverflow;
  if (NuqStatus status = notNull(srcSize, dstOffset, dstSize, srcRoi)) return status;
  return ownAffineSrcRoi(srcSize, coeffs, direction, *dstOffset, dstSize, *srcRoi);
}

NuqStatus nuqiGetRotateShift(double xCenter, double yCenter, double angle, double* xShift,
                             double* yShift) {
  if (NuqStatus status = notNull(xShift, yShift)) return status;
  // The shift is the centre minus the rotated centre, so nuqiGetRotateTransform with the same
  // angle keeps the centre in place. For 90 degrees around (2,1), the shifts are 2 - 1 = 1 and 1 +
  // 2 = 3, and the centre maps to (1 + 1, -2 + 3) = (2,1).
  const auto [cosine, sine] = directionOf(reducedAngle(angle));
  *xShift = std::fma(-sine, yCenter, std::fma(-cosine, xCenter, xCenter));
  *yShift = std::fma(sine, xCenter, std::fma(-cosine, yCenter, yCenter));
  return nuqOk;
}

NuqStatus nuqiGetRotateTransform(double angle, double xShift, double yShift,
                                 NuqAffineCoeffs coeffs) {
  if (!std::isfinite(angle)) return nuqErrOutOfRange;
  if (NuqStatus status = notNull(coeffs)) return status;
  const auto [cosine, sine] = directionOf(reducedAngle(angle));
  coeffs[0][0] = cosine, coeffs[0][1] = sine, coeffs[0][2] = xShift;
  // Negating a sine of 0 would store -0.
  coeffs[1][0] = sine == 0 ? 0 : -sine, coeffs[1][1] = cosine, coeffs[1][2] = yShift;
  return nuqOk;
}

// Neither function takes a size, so the _L names need no code of their own.
NUQI_ALIAS(nuqiGetRotateShift_L, nuqiGetRotateShift);
NUQI_ALIAS(nuqiGetRotateTransform_L, nuqiGetRotateTransform);
