// How bilinear warps draw: a rule computes source points, eight at a time, and a sampler
// interpolates the source there.
#pragma once

#include <bit>

#include "warp/bilinear_points.h"
#include "warp/convolution.h"
#include "warp/lagrange.h"
#include "warp/linear.h"
#include "warp/rows.h"
#include "warp/sample_row.h"

namespace nuqi::warp {

// The pixels to draw: spans from a table, or the same columns in each row.
struct DrawnPixels {
  Span rows, columns;
  const Span* table = nullptr;

  Span of(int64_t row) const { return table == nullptr ? columns : table[row - rows.first]; }
};

// The source pixels that a call may read.
struct SourcePixels {
  Span columns, rows;
  // Whether points can lie outside these pixels. If so, the destination keeps its values there.
  // Otherwise only rounding errors put points outside.
  bool isTested;
};

// Converts points to floats, for samplers that take these.
template <typename Sampler>
struct InFloats {
  Sampler sampler;
  Bounds<float> bounds;
  bool isTested;  // whether the destination keeps its values for points outside the bounds
  Bounds<float> tested = withTolerance(bounds);

  static constexpr int atOnce = Sampler::atOnce, rows = Sampler::rows;
  using Found = typename Sampler::Found;

  // A bit for each point that is drawn.
  NUQI_INLINE int reached(const SourcePoints& at) const {
    if (!isTested) return 0xFF;
    return signBits(reinterpret_cast<__m256>(tested.contains(toSingle(at.x), toSingle(at.y))));
  }
  NUQI_INLINE Found find(const Doubles& x, const Doubles& y) const {
    return sampler.find(limited(toSingle(x), bounds.left, bounds.right),
                        limited(toSingle(y), bounds.top, bounds.bottom));
  }
  NUQI_INLINE void draw(const Found& found, auto* dst, int written) const {
    sampler.draw(found, dst, written);
  }

 private:
  // Converting points to floats hides their rounding errors, except near 0, where floats are too
  // precise. So bounds at 0 are moved outwards by the precision of floats near 1.
  static Bounds<float> withTolerance(Bounds<float> bounds) {
    if (bounds.left == 0) bounds.left = -0x1p-24f;
    if (bounds.top == 0) bounds.top = -0x1p-24f;
    return bounds;
  }

  // NaN becomes the lowest value.
  static NUQI_INLINE __m256 limited(__m256 coordinates, float lowest, float highest) {
    return _mm256_min_ps(
        _mm256_max_ps(coordinates, _mm256_set1_ps(lowest)), _mm256_set1_ps(highest));
  }
};

template <typename T, Layout layout>
class BilinearDrawing {
 public:
  static constexpr int channels = elementsOf(layout);

  BilinearDrawing(Image<const T> src, const NuqSize& srcSize, Image<T> dst,
                  const DrawnPixels& pixels)
      : src_(src),
        dst_(dst),
        lastColumn_(srcSize.width - 1),
        lastRow_(srcSize.height - 1),
        pixels_(pixels) {}

  // Converts points to floats first.
  template <typename Rule>
  void draw(NuqInterpolation interpolation, Rule& points, const SourcePixels& source) const {
    if (interpolation == nuqInterNearest) {
      drawInFloats<true>(points, Copying{src_, lastColumn_, lastRow_, Copying::Nearest}, source);
    } else if (interpolation == nuqInterLinear) {
      constexpr Blend blend = defaultBlend<T, layout>;
      // If points are tested, pixels outside the region aren't blended.
      const int32_t lastColumn = source.isTested ? source.columns.last : lastColumn_;
      const int32_t lastRow = source.isTested ? source.rows.last : lastRow_;
      const Linear<blend, T, layout> linear = {src_, lastColumn, lastRow};
      if (layout == Layout::C1 && blend == Blend::Sums && !source.isTested) {
        drawInFloats<true>(points, linear, source,
                           [&](const SourcePoints& at, int i, T* dst) { blendLast(at, i, dst); });
      } else {
        drawInFloats<layout == Layout::C1>(points, linear, source);
      }
    } else {
      drawInFloats<false>(points, lagrange(), source);
    }
  }

  // Copies the nearest pixels, for a map whose points all lie inside the source. Ties are rounded
  // to even.
  void drawNearest(const BilinearMap& toSource) const {
    drawPipelinedRows(LinePoints<Order::Rounded>(toSource),
                      Copying{src_, lastColumn_, lastRow_, Copying::NearestOfDoubles});
  }

  // For maps without products of x and y. Points stay in double precision, except for
  // nuqInterLagrange.
  void drawAffine(NuqInterpolation interpolation, const BilinearMap& toSource) const {
    if (interpolation == nuqInterNearest) {
      // Ties go to the right or lower pixel.
      drawPipelinedRows(LinePoints<Order::Rounded>(toSource, 0.5),
                        Copying{src_, lastColumn_, lastRow_, Copying::Truncate});
    } else if (interpolation == nuqInterLinear) {
      LinePoints<sizeof(T) == 1 && layout == Layout::C1 ? Order::Fours : Order::Rounded> points(
          toSource);
      const Blending blending = {src_, lastColumn_, lastRow_};
      if constexpr (layout == Layout::C1) {
        drawPipelinedRows(points, blending);
      } else {
        drawRows(points, blending);
      }
    } else {
      LinePoints<Order::Fused> points(toSource);
      if (interpolation == nuqInterLagrange) {
        drawInFloats<false>(points, lagrange(), {{}, {}, false});
      } else {
        drawRows(points, Convolving{{src_, lastColumn_, lastRow_}});
      }
    }
  }

 private:
  struct Nothing {
    void operator()(const SourcePoints&, int, T*) const {}
  };

  template <bool isPipelined, typename Rule, typename Sampler, typename AtEnd = Nothing>
  void drawInFloats(Rule& points, const Sampler& sampler, SourcePixels source,
                    AtEnd atEnd = {}) const {
    if (!source.isTested) source = {{0, lastColumn_}, {0, lastRow_}, false};
    const InFloats<Sampler> inFloats = {sampler, boundsOf(source), source.isTested};
    if (std::max(lastColumn_, lastRow_) >= 1 << 24) {
      drawRebasedRows(points, sampler, source, atEnd);
    } else if constexpr (isPipelined) {
      drawPipelinedRows(points, inFloats, atEnd);
    } else {
      drawRows(points, inFloats);
    }
  }

  static Bounds<float> boundsOf(const SourcePixels& source) {
    return {source.columns.first, source.rows.first, source.columns.last, source.rows.last};
  }

  // The last pixel of a run is an exception: it is interpolated along columns first. Its point is
  // the i-th of `at`.
  void blendLast(const SourcePoints& at, int i, T* dst) const {
    struct Position {
      int32_t pixel;
      float fraction;
    };
    const auto positionOf = [i](const Doubles& coordinates, int32_t last) {
      const double coordinate = coordinates.parts[i / 4][i % 4];
      const float inFloat = static_cast<float>(coordinate);
      const double rounded = inFloat < 0x1p24f ? inFloat : coordinate;
      const double within = std::min<double>(rounded > 0 ? rounded : 0, last);
      const int32_t pixel = std::min(static_cast<int32_t>(within), last - 1);
      return Position{pixel, static_cast<float>(within - pixel)};
    };
    const Position x = positionOf(at.x, lastColumn_), y = positionOf(at.y, lastRow_);
    const auto pixel = [&](int column, int row) {
      return static_cast<float>(loadElement(src_.row(y.pixel + row) + x.pixel + column));
    };
    storeRounded(dst, blended<Blend::ColumnSums>(pixel(0, 0), pixel(1, 0), pixel(0, 1), pixel(1, 1),
                                                 x.fraction, y.fraction));
  }

  // Calls draw(count, dst) for each row, after starting the row's run.
  template <typename Rule, typename Draw>
  NUQI_INLINE void forRows(Rule& points, Draw draw) const {
    points.startAt(pixels_.rows.first);
    for (int64_t row = pixels_.rows.first; row <= pixels_.rows.last; ++row, points.nextRow()) {
      const Span span = pixels_.of(row);
      if (span.isEmpty()) continue;
      points.startRun(span.first);
      draw(span.count(), dst_.row(row) + int64_t{span.first} * channels);
    }
  }

  template <typename Sampler>
  static NUQI_INLINE Points<Doubles> pointsOf(const Sampler& sampler, const SourcePoints& at,
                                              int64_t left) {
    int written = lanesLeft<T>(left);
    if constexpr (requires { sampler.reached(at); }) written &= sampler.reached(at);
    // GCC would copy the arrays in smaller pieces, and loading whole registers from these stalls.
    const auto& [x0, x1] = at.x.parts;
    const auto& [y0, y1] = at.y.parts;
    return {{x0, x1}, {y0, y1}, written};
  }

  // For samplers that take hardly longer than computing the points: those of nearest pixels, and of
  // linear interpolation with a single channel. The rule is a template argument, so that it is
  // inlined, and the next points are computed before the current ones are sampled. atEnd(points, i,
  // dst) is called for the last point of each run, which is the i-th of `points`.
  template <typename Rule, typename Sampler, typename AtEnd = Nothing>
  void drawPipelinedRows(Rule points, Sampler sampler, AtEnd atEnd = {}) const {
    forRows(points, [&](int64_t count, T* dst) NUQI_INLINE_LAMBDA {
      // A local copy, which stores to the destination can't alias.
      Rule row = points;
      SourcePoints last, ahead = row.next();
      samplePoints<T, layout>(sampler, count, dst, [&](int64_t i) NUQI_INLINE_LAMBDA {
        const SourcePoints at = ahead;
        ahead = row.next();
        if (count - i <= 8) last = at;
        return pointsOf(sampler, at, count - i);
      });
      atEnd(last, (count - 1) % 8, dst + (count - 1) * channels);
    });
  }

  // For all other samplers, which are compiled once for all rules.
  template <typename Sampler>
  void drawRows(PointRule& points, const Sampler& sampler) const {
    forRows(points, [&](int64_t left, T* dst) {
      constexpr int maxGroups = 12, maxPoints = 8 * maxGroups;
      for (; left > 0; left -= maxPoints, dst += maxPoints * channels) {
        SourcePoints groups[maxGroups];
        const int count = static_cast<int>(std::min<int64_t>(left, maxPoints));
        points.findGroups(groups, (count + 7) / 8);
        samplePoints<T, layout>(sampler, count, dst, [&](int64_t i) NUQI_INLINE_LAMBDA {
          return pointsOf(sampler, groups[i / 8], count - i);
        });
      }
    });
  }

  // For images with pixel indices from 2^24 on, which floats don't represent exactly. Subtracts the
  // index of a nearby pixel from points there, and moves the sampler's origin to that pixel.
  template <typename Sampler, typename AtEnd>
  void drawRebasedRows(PointRule& points, const Sampler& sampler, const SourcePixels& source,
                       AtEnd atEnd) const {
    const auto rebase = [](Doubles& coordinates, Span& pixels, int32_t& last) {
      if (floatsResolvePixels(toSingle(coordinates), last)) return 0;
      double least = last;
      for (int i = 0; i < 8; ++i) least = std::min(least, coordinates.parts[i / 4][i % 4]);
      const int32_t start = static_cast<int32_t>(std::max(least, 8.0)) - 8;
      const __m256d distance = _mm256_set1_pd(start);
      coordinates = coordinates - Doubles{distance, distance};
      pixels = {pixels.first - start, pixels.last - start};
      last -= start;
      return start;
    };
    forRows(points, [&](int64_t left, T* dst) {
      for (; left > 0; left -= 8, dst += 8 * channels) {
        SourcePoints at;
        points.findGroups(&at, 1);
        SourcePoints close = at;
        SourcePixels pixels = source;
        Sampler closeSampler = sampler;
        const int32_t column = rebase(close.x, pixels.columns, closeSampler.lastColumn);
        const int32_t row = rebase(close.y, pixels.rows, closeSampler.lastRow);
        closeSampler.src.pixels = src_.row(row) + int64_t{column} * channels;
        const InFloats<Sampler> inFloats = {closeSampler, boundsOf(pixels), source.isTested};
        const int64_t count = std::min<int64_t>(left, 8);
        samplePoints<T, layout>(
            inFloats, count, dst, [&](int64_t) { return pointsOf(inFloats, close, count); });
        if (left <= 8) atEnd(at, static_cast<int>(count - 1), dst + (count - 1) * channels);
      }
    });
  }

  auto lagrange() const {
    return Lagrange<defaultPolynomial<T>, T, layout>{src_, lastColumn_, lastRow_};
  }

  // Clamps points that only rounding errors can put outside the source.
  static NUQI_INLINE Doubles within(const Doubles& coordinates, int32_t last) {
    return Doubles::of([&](int i) NUQI_INLINE_LAMBDA {
      return _mm256_min_pd(
          _mm256_max_pd(coordinates.parts[i], _mm256_setzero_pd()), _mm256_set1_pd(last));
    });
  }

  // Copies the nearest pixels. Ties are rounded to even, unless coordinates are truncated.
  struct Copying {
    Image<const T> src;
    int32_t lastColumn, lastRow;
    enum Rounding {
      Nearest,
      NearestOfDoubles,
      Truncate
    } rounding;

    static constexpr int atOnce = 1, rows = 1;
    using Found = Blocks<T, layout>;

    NUQI_INLINE Found find(__m256 x, __m256 y) const {
      return pixels(_mm256_cvtps_epi32(x), _mm256_cvtps_epi32(y));
    }
    NUQI_INLINE Found find(const Doubles& x, const Doubles& y) const {
      return rounding == Truncate ? pixels(truncate(x), truncate(y))
                                  : pixels(nearest(x), nearest(y));
    }
    NUQI_INLINE void draw(Found found, T* dst, int written) const {
      // Makes the compiler load the addresses from memory. GCC would extract them from vector
      // registers, which are busy with the next points.
      asm("" : "+m"(found));
      copyPixels(found, dst, written);
    }

   private:
    NUQI_INLINE Found pixels(__m256i column, __m256i row) const {
      return {src, limit(column, 0, lastColumn), limit(row, 0, lastRow), lastColumn, lastRow};
    }
  };

  // Linear interpolation.
  struct Blending {
    Image<const T> src;
    int32_t lastColumn, lastRow;

    static constexpr int atOnce = 32, rows = 2;
    // Bytes with several channels are blended in fixed point.
    static constexpr bool isFixedPoint = sizeof(T) == 1 && layout != Layout::C1;
    using Weights = std::conditional_t<isFixedPoint, __m256i, __m256>;
    struct Found {
      Blocks<T, layout> blocks;
      Weights x, y;
    };

    NUQI_INLINE Found find(const Doubles& atX, const Doubles& atY) const {
      const Doubles x = within(atX, lastColumn), y = within(atY, lastRow);
      if constexpr (sizeof(T) == 1 && layout == Layout::C1) {
        const __m256 floatX = toSingle(x), floatY = toSingle(y);
        if (floatsResolvePixels(floatX, lastColumn) && floatsResolvePixels(floatY, lastRow)) {
          const Cells<T> cells(floatX, floatY, lastColumn, lastRow, true);
          return {{src, cells.column, cells.row, lastColumn, lastRow}, cells.x, cells.y};
        }
      }
      const __m256i column = limit(truncate(x), 0, lastColumn - 1);
      const __m256i row = limit(truncate(y), 0, lastRow - 1);
      const auto weights = [](const Doubles& coordinates) NUQI_INLINE_LAMBDA -> Weights {
        if constexpr (isFixedPoint) {
          return nearest(coordinates * _mm256_set1_pd(16384));
        } else {
          return toSingle(coordinates);
        }
      };
      return {{src, column, row, lastColumn, lastRow},
              weights(x - toDoubles(column)),
              weights(y - toDoubles(row))};
    }

    NUQI_INLINE void draw(const Found& found, T* dst, int written) const {
      if constexpr (isFixedPoint) {
        blendBytes<layout>(found.blocks, found.x, found.y, 1 << 19, dst, written);
      } else if constexpr (sizeof(T) == 1) {
        const auto between = [](__m256 a, __m256 b, __m256 weight) NUQI_INLINE_LAMBDA {
          return fma(weight, b - a, a);
        };
        blendCells<T, layout>(
            found.blocks, dst, written,
            [&](__m256 tl, __m256 tr, __m256 bl, __m256 br) NUQI_INLINE_LAMBDA {
              const __m256 top = between(tl, tr, found.x), bottom = between(bl, br, found.x);
              return toIntegers(between(top, bottom, found.y) + 0.5f);
            });
      } else {
        constexpr Blend order = layout != Layout::C1       ? Blend::Differences
                                : std::is_same_v<T, float> ? Blend::Sums
                                                           : Blend::ColumnSums;
        blendCells<T, layout>(found.blocks, dst, written, [&](auto... pixels) NUQI_INLINE_LAMBDA {
          return blended<order>(pixels..., found.x, found.y);
        });
      }
    }
  };

  // Catmull-Rom interpolation.
  struct Convolving {
    Convolution<CatmullRom, T, layout> cubic;

    static constexpr int atOnce = 32, rows = 4;
    using Found = typename Convolution<CatmullRom, T, layout>::Found;

    NUQI_INLINE Found find(const Doubles& atX, const Doubles& atY) const {
      // A point just before a pixel counts as lying on it.
      const __m256d tolerance = _mm256_set1_pd(1e-7);
      const Doubles x = within(atX, cubic.lastColumn) + Doubles{tolerance, tolerance},
                    y = within(atY, cubic.lastRow) + Doubles{tolerance, tolerance};
      const __m256i column = truncate(x), row = truncate(y);
      const auto offsetFrom =
          [](const Doubles& coordinates, __m256i pixels, int32_t last) NUQI_INLINE_LAMBDA {
            const __m256 inFloats = toSingle(coordinates);
            return floatsResolvePixels(inFloats, last) ? inFloats - toReals(pixels)
                                                       : toSingle(coordinates - toDoubles(pixels));
          };
      return cubic.findAt(
          column, row, offsetFrom(x, column, cubic.lastColumn), offsetFrom(y, row, cubic.lastRow));
    }
    NUQI_INLINE void draw(const Found& found, T* dst, int written) const {
      int inner = found.inner;
      if constexpr (std::is_same_v<T, float>) {
        // Floats are treated in pairs: both as inner points, or neither. Lanes past the end of a
        // run count as inner.
        inner |= ~written;
        inner &= (inner >> 1 & 0x55) | (inner << 1 & 0xAA);
      }
      cubic.draw(found, dst, written, inner);
    }
  };

  Image<const T> src_;
  Image<T> dst_;
  int32_t lastColumn_, lastRow_;
  DrawnPixels pixels_;
};

}  // namespace nuqi::warp
