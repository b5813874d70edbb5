// Bilinear warps map the corners of a rectangle to those of any convex quadrangle. The transform is
// given by coefficients from the source to the destination, by coefficients from the destination to
// the source (Back), or by two quadrangles (Quad).
//
// Each form checks its arguments in an order of its own, and turns them into a Plan: which pixels
// are drawn, and where their source points lie. warp/bilinear_draw.h draws the plan.
#include <nuqi/warp_bilinear.h>

#include <optional>

#include "core/buffer.h"
#include "core/check.h"
#include "core/float_environment.h"
#include "warp/bilinear_draw.h"
#include "warp/smooth_edge.h"

namespace nuqi::warp {
namespace {

bool areSame(double a, double b) {
  return isSameProduct(a, b, a - b);
}

bool isAffine(const BilinearMap& map) {
  return map.c[0][0] == 0 && map.c[1][0] == 0;
}

NuqStatus checkInvertible(const BilinearMap& map) {
  const auto& [x, y] = map.c;
  return areSame(x[1] * y[2], x[2] * y[1]) ? nuqErrCoefficients : nuqOk;
}

// The image of a rectangle must be convex and finite.
NuqStatus checkOutline(const Quad& quad) {
  return drawnShape(quad) == Shape::Convex ? nuqOk : nuqErrCoefficients;
}
NuqStatus checkQuads(const Quad& source, const Quad& destination) {
  return firstError(checkOutline(source), checkOutline(destination)) == nuqOk ? nuqOk : nuqErrQuad;
}

// The quadrangle in the destination that an affine map takes to a rectangle of the source.
Quad inverseImage(const BilinearMap& map, const Corners& rect) {
  const auto& [x, y] = map.c;
  const double scale = 1 / (x[1] * y[2] - x[2] * y[1]);
  const NuqAffineCoeffs inverse = {
      {y[2] * scale, -x[2] * scale, (x[2] * y[3] - y[2] * x[3]) * scale},
      {-y[1] * scale, x[1] * scale, (y[1] * x[3] - x[1] * y[3]) * scale}};
  return ownAffineRectToQuad(inverse, rect);
}

// Whether a quadrangle is an axis-aligned rectangle whose first side is horizontal.
bool isLevelRectangle(const Quad& quad) {
  const auto& [a, b, c, d] = quad.vertex;
  return areSame(a.x, d.x) && areSame(b.x, c.x) && areSame(a.y, b.y) && areSame(c.y, d.y);
}
// Whether it is any axis-aligned rectangle.
bool isRectangle(const Quad& quad) {
  const auto& [a, b, c, d] = quad.vertex;
  return isLevelRectangle(quad) ||
         (areSame(a.y, d.y) && areSame(b.y, c.y) && areSame(a.x, b.x) && areSame(c.x, d.x));
}
// Whether it is one with its vertices in the order of a rectangle's corners (see Quad).
bool isRectangleInOrder(const Quad& quad) {
  const auto& [a, b, c, d] = quad.vertex;
  return isLevelRectangle(quad) && quad.keepsOrientation() && b.x > a.x && d.y > a.y;
}
Corners rectangleOf(const Quad& quad) {
  return {quad.vertex[0].x, quad.vertex[0].y, quad.vertex[2].x, quad.vertex[2].y};
}

constexpr Corners unitSquare = {0, 0, 1, 1};

// The regions of a call.
struct Regions {
  NuqSize srcSize;
  NuqRect srcRoi, dstRoi;
  NuqInterpolation interpolation;

  NuqStatus checkSizes() const {
    const auto check = [](const NuqRect& rect) {
      return rect.x < 0 || rect.y < 0 || rect.width < 1 || rect.height < 1 ? nuqErrSize : nuqOk;
    };
    return firstError(notEmpty(srcSize), check(srcRoi), check(dstRoi));
  }
  NuqStatus checkInterpolation(bool takesCubic = false) const {
    const NuqInterpolation plain = interpolation & ~nuqInterSmoothEdge;
    const bool isKnown = plain == nuqInterNearest || plain == nuqInterLinear ||
                         plain == nuqInterLagrange || (takesCubic && plain == nuqInterCubic);
    return isKnown ? nuqOk : nuqErrInterpolation;
  }
  NuqStatus checkStart() const {
    return srcRoi.x >= srcSize.width || srcRoi.y >= srcSize.height ? nuqWarnSourceOutside : nuqOk;
  }
  NuqStatus checkThickness() const {
    const Corners rect = source();
    return rect.x0 == rect.x1 || rect.y0 == rect.y1 ? nuqErrRectangle : nuqOk;
  }

  // The columns and rows of the source region, clipped to the image.
  Span sourceColumns() const { return clip(srcRoi.x, srcRoi.width, srcSize.width); }
  Span sourceRows() const { return clip(srcRoi.y, srcRoi.height, srcSize.height); }
  Corners source() const { return cornersOf(sourceColumns(), sourceRows()); }
  // The same for the destination region, clipped to the range of int32_t.
  Span columns() const { return clip(dstRoi.x, dstRoi.width, 0x80000000); }
  Span rows() const { return clip(dstRoi.y, dstRoi.height, 0x80000000); }
  Corners destination() const { return cornersOf(columns(), rows()); }
  NuqRectL destinationRect() const {
    return {dstRoi.x, dstRoi.y, columns().count(), rows().count()};
  }

  // Small images don't have enough pixels for the larger kernels, and use a smaller one.
  NuqInterpolation usableInterpolation() const {
    const int32_t smaller = std::min(srcSize.width, srcSize.height);
    const NuqInterpolation plain = interpolation & ~nuqInterSmoothEdge;
    if (smaller == 1) return nuqInterNearest;
    return plain == nuqInterLagrange && smaller < 4 ? nuqInterLinear : plain;
  }

 private:
  static Span clip(int64_t first, int64_t count, int64_t size) {
    return {static_cast<int32_t>(first), static_cast<int32_t>(std::min(first + count, size) - 1)};
  }
  static Corners cornersOf(const Span& columns, const Span& rows) {
    return {double(columns.first), double(rows.first), double(columns.last), double(rows.last)};
  }
};

// Makes the checks that nuqiWarpBilinear shares with its size query, and finds the image of the
// source region.
NuqStatus findOutline(const Regions& regions, const BilinearMap& map, Quad& outline) {
  const bool affine = isAffine(map);
  if (NuqStatus status =
          firstError(regions.checkInterpolation(affine), affine ? checkInvertible(map) : nuqOk,
                     regions.checkStart(), regions.checkThickness())) {
    return status;
  }
  const auto& [x, y] = map.c;
  const NuqAffineCoeffs withoutProducts = {{x[1], x[2], x[3]}, {y[1], y[2], y[3]}};
  outline = affine ? ownAffineRectToQuad(withoutProducts, regions.source())
                   : ownBilinearRectToQuad(map.c, regions.source());
  return checkOutline(outline);
}

// The inverse of an affine transform, computed from the image of the source region.
BilinearMap inverseOf(const Corners& source, const Quad& outline) {
  const auto& [a, b, c, d] = outline.vertex;
  const double width = source.x1 - source.x0, height = source.y1 - source.y0;
  const double scale = 1 / ((c.y - b.y) * (b.x - a.x) - (c.x - b.x) * (b.y - a.y));
  const double xx = (c.y - b.y) * width * scale, xy = -(c.x - b.x) * width * scale;
  const double yx = -(b.y - a.y) * height * scale, yy = (b.x - a.x) * height * scale;
  return {
      {{0, xx, xy, source.x0 - xx * a.x - xy * a.y}, {0, yx, yy, source.y0 - yx * a.x - yy * a.y}}};
}

// The quadrangles of a call.
struct QuadPair {
  Quad source, destination;

  NuqStatus check(const Regions& regions) const {
    const auto checkReach = [&] {
      return misses(source, regions.source()) || misses(destination, regions.destination())
                 ? nuqWarnQuadOutside
                 : nuqOk;
    };
    return firstError(checkQuads(source, destination), regions.checkStart(), checkReach());
  }

  // The pixels of a destination that is a rectangle. Empty if it contains no pixel's centre.
  DrawnPixels rectangle(const Regions& regions) const {
    const double tolerance = toleranceOf(ownQuadBounds_64f(destination));
    const auto [x0, y0, x1, y1] = rectangleOf(destination).grownBy(tolerance);
    const Span columns = regions.columns().between(x0, x1);
    const Span rows = regions.rows().between(y0, y1);
    return {columns.isEmpty() ? emptySpan : rows, columns};
  }
};

// The arguments of a call, except for its transform.
struct Call {
  Image<const char> src;
  Image<char> dst;
  Regions regions;
  void* buffer;

  NuqStatus checkPointers() const { return notNull(src.pixels, dst.pixels, buffer); }
  NuqStatus checkSteps() const { return positiveSteps(src.step, dst.step); }

  // The pixels inside a quadrangle, as a table in the work buffer.
  DrawnPixels within(const Quad& outline) const {
    Span* const table = alignedUp<Span>(buffer, alignof(Span));
    const Span rows = ownWarpQuadRowRanges(Polygon(outline), regions.destinationRect(), table);
    return {rows, {}, table};
  }
};

// What a call draws, and how.
struct Plan {
  DrawnPixels pixels{};
  // Source points are found by a map from the destination to the source, or by the inverse of a map
  // from a rectangle of the source. With both, the inverse leads to the unit square, which
  // `toSource` maps to the source.
  std::optional<BilinearInverse> inverse = std::nullopt;
  std::optional<BilinearMap> toSource = std::nullopt;
  bool isAffine = false;                               // toSource has no products of x and y
  bool isTested = false;                               // points may lie outside the source
  std::optional<FloatSetting> setting = std::nullopt;  // in effect while drawing
  std::optional<Quad> smoothedOutline = std::nullopt;  // smooth edges blend its slanted sides
};

// Finds points by the inverse of a map. Points are also computed past the last pixel of a row,
// where two sides may meet. The divisions by zero there must neither trap nor set flags.
Plan inversePlan(const DrawnPixels& pixels, const BilinearInverse& inverse, const Quad& outline) {
  return {.pixels = pixels,
          .inverse = inverse,
          .setting = maskAllExceptions,
          .smoothedOutline = outline};
}

NuqStatus planForward(const Call& call, Plan& plan, const NuqBilinearCoeffs coeffs) {
  if (NuqStatus status = notNull(coeffs)) return status;
  const BilinearMap map = BilinearMap::of(coeffs);
  const Regions& regions = call.regions;
  if (NuqStatus status = firstError(isAffine(map) ? call.checkSteps() : nuqOk, call.checkPointers(),
                                    regions.checkSizes(), call.checkSteps())) {
    return status;
  }
  Quad outline;
  if (NuqStatus status = findOutline(regions, map, outline)) return status;
  const DrawnPixels pixels = call.within(outline);
  if (pixels.rows.isEmpty()) return nuqWarnQuadOutside;

  const Corners source = regions.source();
  if (!isAffine(map)) {
    plan = inversePlan(pixels, ownBilinearInverseCoeffs(source, outline), outline);
  } else {
    // Subnormal results neither trap nor set the underflow flag.
    plan = {.pixels = pixels,
            .toSource = inverseOf(source, outline),
            .isAffine = true,
            .setting = ignoreUnderflow,
            .smoothedOutline = outline};
  }
  return nuqOk;
}

NuqStatus planBackward(const Call& call, Plan& plan, const NuqBilinearCoeffs coeffs) {
  if (NuqStatus status = notNull(coeffs)) return status;
  const BilinearMap map = BilinearMap::of(coeffs);
  const Regions& regions = call.regions;
  const bool affine = isAffine(map);
  if (NuqStatus status = firstError(
          affine ? call.checkSteps() : nuqOk, call.checkPointers(), regions.checkSizes(),
          call.checkSteps(), regions.checkInterpolation(), checkInvertible(map),
          regions.checkStart())) {
    return status;
  }
  const Quad outline = affine ? inverseImage(map, regions.source())
                              : ownBilinearRectToQuad(map.c, regions.destination());
  if (NuqStatus status = checkOutline(outline)) return status;
  plan = {.toSource = map, .isAffine = affine};
  if (affine) {
    plan.pixels = call.within(outline);
    return plan.pixels.rows.isEmpty() ? nuqWarnQuadOutside : nuqOk;
  }
  plan.pixels = {regions.rows(), regions.columns()};
  plan.isTested = !isWithin(outline, regions.source());
  return misses(outline, regions.source()) ? nuqWarnQuadOutside : nuqOk;
}

NuqStatus planQuad(const Call& call, Plan& plan, const NuqQuad srcQuad, const NuqQuad dstQuad) {
  const Regions& regions = call.regions;
  if (NuqStatus status =
          firstError(notNull(srcQuad, dstQuad), call.checkPointers(), regions.checkSizes(),
                     call.checkSteps(), regions.checkInterpolation())) {
    return status;
  }
  const QuadPair quads = {Quad::of(srcQuad), Quad::of(dstQuad)};
  if (NuqStatus status = quads.check(regions)) return status;
  const auto& [source, destination] = quads;
  const bool isTested = !isWithin(source, regions.source());

  if (isRectangleInOrder(destination)) {
    plan = {.pixels = quads.rectangle(regions),
            .toSource = ownBilinearRectToQuadCoeffs(rectangleOf(destination), source)};
  } else {
    const bool isDirect = isRectangleInOrder(source) && !isTested;
    const Corners rect = isDirect ? rectangleOf(source) : unitSquare;
    plan = inversePlan(
        call.within(destination), ownBilinearInverseCoeffs(rect, destination), destination);
    if (!isDirect) plan.toSource = ownBilinearRectToQuadCoeffs(unitSquare, source);
    if (isTested || isRectangle(destination)) plan.smoothedOutline.reset();
  }
  plan.isTested = isTested;
  return plan.pixels.rows.isEmpty() ? nuqWarnQuadOutside : nuqOk;
}

// Not inlined into the scope that masks exceptions (core/float_environment.h).
template <typename T, Layout layout>
__attribute__((noinline)) void drawPixels(const Call& call, const Plan& plan) {
  const Regions& regions = call.regions;
  const Image<const T> src = {reinterpret_cast<const T*>(call.src.pixels), call.src.step};
  const Image<T> dst = {reinterpret_cast<T*>(call.dst.pixels), call.dst.step};
  const BilinearDrawing<T, layout> drawing(src, regions.srcSize, dst, plan.pixels);
  const NuqInterpolation interpolation = regions.usableInterpolation();
  const SourcePixels source = {regions.sourceColumns(), regions.sourceRows(), plan.isTested};
  if (plan.isAffine) {
    drawing.drawAffine(interpolation, *plan.toSource);
  } else if (plan.inverse) {
    InversePoints points(*plan.inverse, plan.toSource ? &*plan.toSource : nullptr);
    drawing.draw(interpolation, points, source);
  } else if (interpolation == nuqInterNearest && !plan.isTested) {
    drawing.drawNearest(*plan.toSource);
  } else {
    LinePoints<Order::Fours> points(*plan.toSource);
    drawing.draw(interpolation, points, source);
  }
}

// Smooths the slanted sides of what was drawn (warp/smooth_edge.h).
using BlendPixel = void (*)(char* outside, const char* inside, EdgeWeights weights);
void smoothEdge(const Call& call, const Quad& outline, int64_t pixelBytes, BlendPixel blend) {
  const Regions& regions = call.regions;
  Polygon polygon(outline);
  ownPolygonClipToRect_64f(polygon, regions.destination());
  if (polygon.count < 3) return;
  const auto at = [&](const Pixel& pixel) { return call.dst.row(pixel.y) + pixel.x * pixelBytes; };
  forEachCrossing(polygon, outline.keepsOrientation(), regions.columns(), regions.rows(), 1e-9,
                  [&](const Crossing& crossing) {
                    blend(at(crossing.outside), at(crossing.inside), crossing.weights);
                  });
}

template <typename T, Layout layout, typename... Transform>
NuqStatus draw(const Call& call, NuqStatus (*makePlan)(const Call&, Plan&, Transform...),
               Transform... transform) {
  Plan plan;
  if (NuqStatus status = makePlan(call, plan, transform...)) return status;
  {
    std::optional<FloatScope> scope;
    if (plan.setting) scope.emplace(*plan.setting);
    drawPixels<T, layout>(call, plan);
  }
  if (plan.smoothedOutline && (call.regions.interpolation & nuqInterSmoothEdge) != 0) {
    constexpr int channels = elementsOf(layout);
    smoothEdge(call, *plan.smoothedOutline, channels * sizeof(T),
               [](char* outside, const char* inside, EdgeWeights weights) {
                 ownWarpBlendEdgePixel(reinterpret_cast<T*>(outside),
                                       reinterpret_cast<const T*>(inside), channels, weights);
               });
  }
  return nuqOk;
}

// The result of a size query: its status, and for how many rows of a quadrangle the call keeps
// spans in its buffer.
struct Found {
  NuqStatus status;
  int64_t rows = 0;
};

Found findRows(const Regions& regions, const Quad& outline) {
  const int64_t rows =
      ownWarpQuadRowRanges(Polygon(outline), regions.destinationRect(), nullptr).count();
  return {rows == 0 ? nuqWarnQuadOutside : nuqOk, rows};
}
Found findForwardRows(const Regions& regions, const BilinearMap& map) {
  Quad outline;
  const NuqStatus status = findOutline(regions, map, outline);
  return status != nuqOk ? Found{status} : findRows(regions, outline);
}
Found findBackwardRows(const Regions& regions, const BilinearMap& map) {
  NuqStatus status = firstError(regions.checkInterpolation(), regions.checkStart());
  if (status != nuqOk || !isAffine(map)) return {status};
  status = checkInvertible(map);
  if (status != nuqOk) return {status};
  const Quad outline = inverseImage(map, regions.source());
  status = checkOutline(outline);
  return status != nuqOk ? Found{status} : findRows(regions, outline);
}

// Reports the size for all rows of the destination, so that callers can keep the buffer for any
// transform. If that doesn't fit into an int, reports what this transform needs.
NuqStatus reportRows(const Regions& regions, const Found& found, int32_t* bufferSize) {
  if (found.status < nuqOk) return found.status;
  const auto report = [&](int64_t rows) {
    return reportSize(ByteCount(rows) * sizeof(Span) + (alignof(Span) - 1), bufferSize);
  };
  NuqStatus status = report(regions.rows().count());
  if (status != nuqOk) status = report(found.rows);
  return status != nuqOk ? status : found.status;
}

}  // namespace
}  // namespace nuqi::warp

using namespace nuqi;
using namespace nuqi::warp;

NuqStatus nuqiWarpBilinearGetBufferSize(NuqSize srcSize, NuqRect srcRoi, NuqRect dstRoi,
                                        NuqWarpDirection direction, const NuqBilinearCoeffs coeffs,
                                        NuqInterpolation interpolation, int32_t* bufferSize) {
  const Regions regions = {srcSize, srcRoi, dstRoi, interpolation};
  const bool isKnown = direction == nuqWarpForward || direction == nuqWarpBackward;
  if (NuqStatus status = firstError(notNull(bufferSize, coeffs), regions.checkSizes(),
                                    isKnown ? nuqOk : nuqErrWarpDirection)) {
    return status;
  }
  const auto find = direction == nuqWarpForward ? findForwardRows : findBackwardRows;
  return reportRows(regions, find(regions, BilinearMap::of(coeffs)), bufferSize);
}

NuqStatus nuqiWarpBilinearQuadGetBufferSize(NuqSize srcSize, NuqRect srcRoi, const NuqQuad srcQuad,
                                            NuqRect dstRoi, const NuqQuad dstQuad,
                                            NuqInterpolation interpolation, int32_t* bufferSize) {
  const Regions regions = {srcSize, srcRoi, dstRoi, interpolation};
  if (NuqStatus status = firstError(notNull(bufferSize, srcQuad, dstQuad), regions.checkSizes(),
                                    regions.checkInterpolation())) {
    return status;
  }
  const QuadPair quads = {Quad::of(srcQuad), Quad::of(dstQuad)};
  Found found = {quads.check(regions)};
  if (found.status == nuqOk) {
    if (!isRectangleInOrder(quads.destination)) {
      found = findRows(regions, quads.destination);
    } else if (quads.rectangle(regions).rows.isEmpty()) {
      found.status = nuqWarnQuadOutside;
    }
  }
  return reportRows(regions, found, bufferSize);
}

#define FORM(code, T, layout)                                                                  \
  NuqStatus nuqiWarpBilinear_##code##_##layout##R(                                             \
      const T* src, NuqSize srcSize, int32_t srcStep, NuqRect srcRoi, T* dst, int32_t dstStep, \
      NuqRect dstRoi, const NuqBilinearCoeffs coeffs, NuqInterpolation interpolation,          \
      void* buffer) {                                                                          \
    return draw<T, Layout::layout>(                                                            \
        {bytesOf(src, srcStep),                                                                \
         bytesOf(dst, dstStep),                                                                \
         {srcSize, srcRoi, dstRoi, interpolation},                                             \
         buffer},                                                                              \
        planForward, coeffs);                                                                  \
  }                                                                                            \
  NuqStatus nuqiWarpBilinearBack_##code##_##layout##R(                                         \
      const T* src, NuqSize srcSize, int32_t srcStep, NuqRect srcRoi, T* dst, int32_t dstStep, \
      NuqRect dstRoi, const NuqBilinearCoeffs coeffs, NuqInterpolation interpolation,          \
      void* buffer) {                                                                          \
    return draw<T, Layout::layout>(                                                            \
        {bytesOf(src, srcStep),                                                                \
         bytesOf(dst, dstStep),                                                                \
         {srcSize, srcRoi, dstRoi, interpolation},                                             \
         buffer},                                                                              \
        planBackward, coeffs);                                                                 \
  }                                                                                            \
  NuqStatus nuqiWarpBilinearQuad_##code##_##layout##R(                                         \
      const T* src, NuqSize srcSize, int32_t srcStep, NuqRect srcRoi, const NuqQuad srcQuad,   \
      T* dst, int32_t dstStep, NuqRect dstRoi, const NuqQuad dstQuad,                          \
      NuqInterpolation interpolation, void* buffer) {                                          \
    return draw<T, Layout::layout>(                                                            \
        {bytesOf(src, srcStep),                                                                \
         bytesOf(dst, dstStep),                                                                \
         {srcSize, srcRoi, dstRoi, interpolation},                                             \
         buffer},                                                                              \
        planQuad, srcQuad, dstQuad);                                                           \
  }
#define TYPE(code, T) FORM(code, T, C1) FORM(code, T, C3) FORM(code, T, C4)

TYPE(8u, uint8_t)
TYPE(16u, uint16_t)
TYPE(32f, float)
