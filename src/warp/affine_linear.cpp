// Affine warps with linear interpolation between the four pixels around a point.
#include <nuqi/warp_affine.h>

#include "core/convert_loop.h"
#include "core/float_environment.h"
#include "warp/axis_aligned.h"
#include "warp/linear_sampler.h"
#include "warp/scaling.h"

namespace nuqi::warp {
namespace {

// Draws pixels of a resize that blend with a constant border, which adds a pixel on all sides of
// the source. Above and below the source, interpolates along rows first, elsewhere along columns.
// This order is fixed.
template <typename T, int channels>
void drawScaledEdge(const Tile& tile, const Span& columns, const Span& rows) {
  // The caller has made sure that there is a scaling, which the spec holds as an untyped pointer.
  const auto& scaling = *static_cast<const Scaling*>(tile.spec.scaling);
  const resize::Axis &x = scaling.x, &y = scaling.y;
  const NuqSize size = tile.spec.srcSize;
  const Image<const T> src = tile.source<T>();
  const T* const border = reinterpret_cast<const T*>(tile.borderPixel);
  // The border's value may be huge or NaN. It must not affect results inside the source, even if
  // rounding errors put their points slightly outside.
  const RowTable& inner = tile.spec.inner;
  // A resize shows the source as an upright rectangle, so the columns of the first inner row hold
  // for the other inner rows too.
  const Span innerColumns = inner.of(inner.rows.first);
  for (int32_t row = rows.first; row <= rows.last; ++row) {
    // The arrays of an axis start at the first result of the scaling, not at that of the tile or
    // of this part, hence the subtraction.
    const int32_t sy = y.index[row - scaling.rows.first];
    const float fraction = static_cast<const float*>(y.fractions)[row - scaling.rows.first];
    // In a source of 10 rows, sy from 0 to 8 has a row on both sides. A row of the inner table
    // counts as beside even if rounding gave it -1 or 9.
    const bool isBeside = (sy >= 0 && sy < size.height - 1) || inner.rows.contains(row);
    // Clamping keeps both rows in the source. For sy of -1 both become the first row and for the
    // last sy both become the last row, so upper is the nearest row in either case.
    const T* const upper = src.row(std::max(sy, 0));
    const T* const lower = src.row(std::min(sy + 1, size.height - 1));
    // Above and below refer to the destination, which may show the source upside down.
    const bool isMirrored = !isBeside && tile.spec.toSource[1][1] < 0;
    // Upside down, the point moves through the source in the other direction. The fraction is
    // turned round so that fy grows downwards in the destination, which both formulas below
    // expect.
    const float fy = isMirrored ? 1 - fraction : fraction;
    const auto draw = [&](auto blend) {
      for (int32_t column = columns.first; column <= columns.last; ++column) {
        const int32_t sx = x.index[column - scaling.columns.first];
        const float fx = static_cast<const float*>(x.fractions)[column - scaling.columns.first];
        // The offset is computed in 64 bits, since the width times the channels may exceed 32.
        const int64_t left = int64_t{std::max(sx, 0)} * channels;
        const int64_t right = int64_t{std::min(sx + 1, size.width - 1)} * channels;
        const bool isInside = innerColumns.contains(column);
        // Inner columns don't take the border, even if rounding gave them an sx of -1. The clamped
        // offsets then read the source's own edge. Other columns at an end replace both pixels of
        // that side, which also handles the corners.
        const bool isLeft = sx < 0 && !isInside, isRight = sx == size.width - 1 && !isInside;
        const T* const tl = isLeft ? border : upper + left;
        const T* const bl = isLeft ? border : lower + left;
        const T* const tr = isRight ? border : upper + right;
        const T* const br = isRight ? border : lower + right;
        T* const dst = reinterpret_cast<T*>(tile.at(column, row));
        for (int c = 0; c < channels; ++c) {
          storeRounded(
              dst + c, blend(fx, loadElement(border + c), loadElement(tl + c), loadElement(tr + c),
                             loadElement(bl + c), loadElement(br + c)));
        }
      }
    };
    if (isBeside) {
      // Both rows take part here, while the formulas for above and below read only the upper one,
      // which clamping has made the edge row.
      draw([&](float fx, float, float tl, float tr, float bl, float br) {
        return interpolate(LinearOrder::Columns, fx, fy, tl, tr, bl, br);
      });
    } else if ((sy < 0) != isMirrored) {  // above
      // fy is the weight of the source: at 0 the result is the border and at 1 it is the edge row.
      draw([&](float fx, float border, float left, float right, float, float) {
        return fma(fy, fma(fx, right - left, left - border), border);
      });
    } else {
      // Here fy is the weight of the border instead, and the edge row is interpolated before it is
      // blended.
      draw([&](float fx, float border, float left, float right, float, float) {
        const float edge = fma(fx, right - left, left);
        return fma(fy, border - edge, edge);
      });
    }
  }
}

template <typename T, int channels>
NuqStatus drawScaled(const Tile& tile) {
  const auto& scaling = *static_cast<const Scaling*>(tile.spec.scaling);
  const bool hasBorder = tile.spec.border.word == nuqBorderConstant;
  const Span columns = scaling.columns.intersection(tile.columns);
  const Span rows = scaling.rows.intersection(tile.rows);
  // The fill comes first, so that the results drawn later replace it where the resize covers the
  // tile. If it covers the whole tile, filling would be wasted.
  if (hasBorder && columns.count() * rows.count() < tile.columns.count() * tile.rows.count()) {
    fillTile(tile);
  }
  if (columns.isEmpty() || rows.isEmpty()) return nuqOk;
  // Without a constant border there is nothing to blend, so one resize draws the whole area.
  if (!hasBorder) {
    resizeScaled<T, channels>(tile, columns, rows);
    return nuqOk;
  }
  // Only results at the ends of an axis blend with the border.
  const auto inside = [](const resize::Axis& axis, Span span, int32_t first) {
    const auto isInside = [&](int32_t i) {
      // The next pixel is needed too, so in a source of 10 pixels the indices 0 to 8 are inside.
      // In a source of one pixel none are.
      return axis.index[i - first] >= 0 && axis.index[i - first] <= axis.srcSize - 2;
    };
    while (!span.isEmpty() && !isInside(span.first)) ++span.first;
    while (!span.isEmpty() && !isInside(span.last)) --span.last;
    return span;
  };
  const Span innerColumns = inside(scaling.x, columns, scaling.columns.first);
  const Span innerRows = inside(scaling.y, rows, scaling.rows.first);
  // If one axis has no inside, there is no middle to draw a frame around, and the edge code
  // handles the whole area.
  if (innerColumns.isEmpty() || innerRows.isEmpty()) {
    drawScaledEdge<T, channels>(tile, columns, rows);
    return nuqOk;
  }
  // Splits the area into full-width parts above and below, two sides and the middle. They don't
  // overlap, so each pixel is drawn once. A part without pixels has a last index below its first,
  // and its loops don't run.
  drawScaledEdge<T, channels>(tile, columns, {rows.first, innerRows.first - 1});
  drawScaledEdge<T, channels>(tile, {columns.first, innerColumns.first - 1}, innerRows);
  drawScaledEdge<T, channels>(tile, {innerColumns.last + 1, columns.last}, innerRows);
  drawScaledEdge<T, channels>(tile, columns, {innerRows.last + 1, rows.last});
  resizeScaled<T, channels>(tile, innerColumns, innerRows);
  return nuqOk;
}

// Draws the rows of other axis-aligned warps (warp/axis_aligned.h): interpolates between two rows
// of the source first, then along the result.
template <typename T, Layout layout>
class LinearColumns {
 public:
  using Sampler = LinearSampler<T, layout>;
  using Coordinates = typename Sampler::Coordinates;
  // The strongest reduction, in source pixels per result. Beyond that, too many of the
  // interpolated pixels of a row would be unused.
  static constexpr int32_t maxReduction = 3;

  LinearColumns(const Tile& tile, const Sampler& sampler) : tile_(tile), sampler_(sampler) {}

  // Finds the source column and the fraction of full registers of points. What is left over goes
  // to tail_, which each call overwrites from its start, so only the last call for a row may have
  // a count that isn't a multiple of lanes.
  void add(int32_t first, const double* x, int32_t count) {
    for (; count >= lanes; first += lanes, x += lanes, count -= lanes) {
      const auto [pixel, fraction] = sampler_.columnOf({x, lanes, true});
      std::memcpy(fractions_ + first, &fraction, sizeof fraction);
      std::memcpy(columns_ + first, &pixel, sizeof pixel);
    }
    std::copy_n(x, count, tail_);
  }
  // Must follow the last add and precede draw. The mask rounds down to full registers: with 8
  // lanes, 21 columns give 16.
  void finish(int32_t count) { areConsecutive_ = areConsecutive(columns_, count & -lanes); }

  // Draws one row from the columns that add has stored. It changes no member, so the same columns
  // can serve many rows.
  void draw(double coordinate, char* results, int32_t count) const {
    alignas(32) double coordinates[8];
    // The whole row has one y, so each lane gets the same.
    std::fill_n(coordinates, 8, coordinate);
    const Coordinates y(coordinates, lanes, true);
    T* const dst = reinterpret_cast<T*>(results);
    const int32_t inGroups = count & -lanes, left = count - inGroups;
    drawGroups(sampler_.rowOf(y), inGroups, dst);
    if (left == 0) return;
    // The tail doesn't fill a register, so the sampler draws it from its points, limited to the
    // lanes that are left.
    sampler_.draw(sampler_.find({tail_, left, true}, y), dst + int64_t{inGroups} * elements,
                  lanesLeft<T>(left));
  }

 private:
  using Real = RealOf<T>;
  static constexpr int elements = elementsOf(layout), lanes = lanesOf<T>;
  // Four channels of 4 bytes take 16 bytes and are drawn 256 at once, four of 8 bytes take 32 and
  // are drawn 128 at once. This bounds the array on the stack in drawGroups.
  static constexpr int32_t atOnce = elements * sizeof(Real) <= 16 ? 256 : 128;  // pixels

  void drawGroups(const typename Sampler::Position& row, int32_t count, T* dst) const {
    const Image<const T> src = tile_.source<T>();
    // The lanes of row are equal, so the first one stands for them all.
    const T* const upper = src.row(static_cast<int32_t>(row.pixel[0]));
    const auto between = [](Reals<T> fraction, Reals<T> a, Reals<T> b) NUQI_INLINE_LAMBDA {
      return fma(fraction, b - a, a);
    };
    const auto betweenRows =
        [=, y = row.fraction](Register<Real> a, Register<Real> b)
            NUQI_INLINE_LAMBDA { return toRegister(between(y, realsOf(a), realsOf(b))); };
    // With 256 results at once and a reduction of 3, the first and last column are about 765
    // apart. With the pixels added at both ends that makes about 770, and the array has room for
    // 774. A stronger reduction would overrun it.
    Real pixels[(atOnce + 2) * maxReduction * elements];
    for (int32_t i = 0; i < count;) {
      const int32_t end = std::min(i + atOnce, count);
      // In a mirrored result the columns fall from left to right, so the ends are put in order
      // first.
      const auto [low, high] = std::minmax(columns_[i], columns_[end - 1]);
      // Rounding errors can put a point between these two into an adjacent pixel.
      const int64_t first = std::max(low - 1, 0);
      // Interpolation needs the pixel after high, and rounding may need one more. The limit keeps
      // the reads within the row.
      const int64_t last = std::min(high + 2, tile_.spec.srcSize.width - 1);
      // The part keeps the step of the source, so its row 1 is the row below upper.
      const Image<const T> part = {upper + first * elements, src.step};
      convertRow(pixels, (last + 1 - first) * elements, betweenRows, part.row(0), part.row(1));
      const auto pixelOf = [&](int32_t result) NUQI_INLINE_LAMBDA {
        return pixels + (columns_[result] - first) * elements;
      };
      // Columns that follow each other can be loaded as whole registers, the right neighbours from
      // one cell further on. This works for one channel only. It reaches end, so the loop below
      // then has nothing to do.
      for (; elements == 1 && areConsecutive_ && i < end; i += lanes) {
        const Real* const cells = pixelOf(i);
        Elements<T>(between(load(fractions_ + i), load(cells), load(cells + 1))).store(dst + i);
      }
      for (; i < end; i += lanes) {
        const auto cellAt = [&](int k) NUQI_INLINE_LAMBDA { return pixelOf(i + k); };
        // Gathers two neighbouring pixels for each lane. Channel c of the left one is row[c], that
        // of the right one row[c + elements].
        const typename Blocks<Real, layout>::template Row<2> row({0, cellAt}, 0);
        const Reals<T> x = load(fractions_ + i);
        const auto result = [&](int c) NUQI_INLINE_LAMBDA {
          return between(x, row[c], row[c + elements]);
        };
        // count is a multiple of lanes, so each store fills its lanes and needs no mask.
        storePixels<T, layout>(dst + int64_t{i} * elements, allLanes<T>, result);
      }
    }
  }

  static NUQI_INLINE Reals<T> realsOf(Register<Real> reals) {
    return reinterpret_cast<Reals<T>>(reals.bits);
  }
  static NUQI_INLINE Reals<T> load(const Real* reals) {
    return realsOf(Register<Real>::load(reals));
  }

  // Both are references, so the tile and the sampler must outlive this object.
  const Tile& tile_;
  const Sampler& sampler_;
  // For columns in full registers. For the tail, the points are stored instead.
  Real fractions_[stripColumns];
  // add doesn't check the index, so a strip may have at most stripColumns columns.
  int32_t columns_[stripColumns];
  // Has no value until finish sets it.
  bool areConsecutive_;
  double tail_[8] = {};
};

template <typename T, int channels>
NuqStatus drawLinear(const Tile& tile) {
  // These types take the resize if there is one. The others, 8-bit integers and doubles, try
  // LinearColumns instead.
  constexpr bool areResized = sizeof(T) == 2 || std::is_same_v<T, float>;
  if constexpr (areResized) {
    if (tile.spec.scaling != nullptr) return drawScaled<T, channels>(tile);
  }
  constexpr Layout layout = channels == 1 ? Layout::C1 : channels == 3 ? Layout::C3 : Layout::C4;
  constexpr bool isDouble = std::is_same_v<T, double>;
  // The groups have 8 points for one channel and 4 otherwise, halved to 4 and 2 for doubles.
  constexpr PointSums sums = {(channels == 1 ? 8 : 4) / (isDouble ? 2 : 1), PointSums::Pair};
  // Which layouts round differs by type: floats except with four channels, doubles except with
  // one, and of the integers only int16_t with one channel.
  constexpr bool roundsFirstProduct =
      std::is_same_v<T, float> ? channels != 4
      : isDouble               ? channels != 1
                               : channels == 1 && std::is_same_v<T, int16_t>;
  const auto isRounded = [](const Run& run) {
    return roundsFirstProduct && run.place == Run::Left;
  };
  const Reach reach = reachOf(tile.spec.border);
  // Built before the choice below, because drawAxisAligned and drawPixels both use these points.
  AffinePoints points(tile.spec, reach, sums, 1, isRounded, 0, !isDouble);
  const LinearSampler<T, layout> sampler(tile, /*isAffine=*/true);
  int64_t drawn = 0;
  if constexpr (!areResized) {
    using Columns = LinearColumns<T, layout>;
    // The limit on the reduction isn't just for speed: the array in drawGroups is sized by it. The
    // absolute value admits mirrored warps.
    if (std::abs(tile.spec.toSource[0][0]) <= Columns::maxReduction && isAxisAligned(tile)) {
      const auto draw = [&] { drawn = drawAxisAligned<Columns>(tile, reach, points, sampler); };
      if constexpr (isDouble) {
        // This also interpolates pixels that no result uses, and that may be infinite.
        const FloatScope scope(ignoreInvalid | ignoreOverflow);
        draw();
      } else {
        draw();
      }
    }
    // If the fast path drew each pixel of the tile, the work is done. Otherwise drawPixels does
    // the rest and is told whether some pixels are drawn already.
    if (drawn == tile.columns.count() * tile.rows.count()) return nuqOk;
  }
  return drawPixels<T, layout>(tile, reach, std::move(points), sampler, drawn > 0);
}

}  // namespace
}  // namespace nuqi::warp

using namespace nuqi;
using namespace nuqi::warp;

// The last argument but one differs by type: 8u and 64f pass false for warnsIfOutside, the other
// three true.
#define LINEAR(code, T, n, warnsIfOutside) \
  NUQI_WARP_AFFINE(Linear, code, T, n, warnsIfOutside, (drawLinear<T, n>))
NUQI_WARP_AFFINE_LAYOUTS(LINEAR, 8u, uint8_t, false)
NUQI_WARP_AFFINE_LAYOUTS(LINEAR, 16u, uint16_t, true)
NUQI_WARP_AFFINE_LAYOUTS(LINEAR, 16s, int16_t, true)
NUQI_WARP_AFFINE_LAYOUTS(LINEAR, 32f, float, true)
NUQI_WARP_AFFINE_LAYOUTS(LINEAR, 64f, double, false)
