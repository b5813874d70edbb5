// How bilinear warps draw: a rule gives source points, eight at a time, and a sampler reads them.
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

// The pixels that a call may read.
struct SourcePixels {
  Span columns, rows;
  // Whether points can lie elsewhere; their results keep their values. Otherwise only rounding puts
  // points outside.
  bool isTested;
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

  // Points become floats first.
  template <typename Points>
  void draw(NuqInterpolation interpolation, const Points& points,
            const SourcePixels& source) const {
    if (interpolation == nuqInterNearest) {
      drawInFloats(points, source,
                   [this](__m256 x, __m256 y, T* dst, int written, bool) NUQI_INLINE_LAMBDA {
                     copy(_mm256_cvtps_epi32(x), _mm256_cvtps_epi32(y), dst, written);
                   });
    } else if (interpolation == nuqInterLinear) {
      constexpr Blend blend = usualBlend<T, layout>;
      // Tested points don't blend pixels beyond the region.
      const int32_t lastColumn = source.isTested ? source.columns.last : lastColumn_;
      const int32_t lastRow = source.isTested ? source.rows.last : lastRow_;
      const Linear<blend, T, layout> linear = {src_, lastColumn, lastRow};
      const Linear<Blend::ColumnSums, T, layout> linearAtEnd = {src_, lastColumn, lastRow};
      drawInFloats(points, source,
                   [=](__m256 x, __m256 y, T* dst, int written, bool endsRun) NUQI_INLINE_LAMBDA {
                     linear(x, y, dst, written);
                     // The last pixel of a run has always been an exception.
                     if constexpr (blend == Blend::Sums) {
                       if (endsRun && !source.isTested) {
                         linearAtEnd(x, y, dst, std::bit_floor(static_cast<unsigned>(written)));
                       }
                     }
                   });
    } else {
      drawCubic(points, source);
    }
  }

  // The nearest pixels of a map to points within the source, even ones in the middle.
  void drawNearest(const BilinearMap& toSource) const {
    drawRows(LinePoints<Order::Rounded>(toSource),
             [this](const SourcePoints& at, T* dst, int written, bool)
                 NUQI_INLINE_LAMBDA { copy(nearest(at.x), nearest(at.y), dst, written); });
  }

  // Without products of x and y. Points are kept in doubles, but for nuqInterLagrange.
  void drawAffine(NuqInterpolation interpolation, const BilinearMap& toSource) const {
    switch (interpolation) {
      case nuqInterNearest:
        // The second one in the middle.
        return drawRows(LinePoints<Order::Rounded>(toSource, 0.5),
                        [this](const SourcePoints& at, T* dst, int written, bool)
                            NUQI_INLINE_LAMBDA { copy(cutOff(at.x), cutOff(at.y), dst, written); });
      case nuqInterLinear: {
        constexpr Order order =
            sizeof(T) == 1 && layout == Layout::C1 ? Order::Fours : Order::Rounded;
        return drawRows(LinePoints<order>(toSource),
                        [this](const SourcePoints& at, T* dst, int written, bool)
                            NUQI_INLINE_LAMBDA { blend(within(at), dst, written); });
      }
      case nuqInterLagrange:
        return drawCubic(LinePoints<Order::Fused>(toSource), {{}, {}, false});
      default:
        return drawRows(LinePoints<Order::Fused>(toSource),
                        [this](const SourcePoints& at, T* dst, int written, bool)
                            NUQI_INLINE_LAMBDA { convolve(within(at), dst, written); });
    }
  }

 private:
  template <typename Points, typename Sampler>
  __attribute__((noinline)) void drawRows(Points points, const Sampler& sampler) const {
    points.startAt(pixels_.rows.first);
    for (int64_t row = pixels_.rows.first; row <= pixels_.rows.last; ++row, points.nextRow()) {
      const Span span = pixels_.of(row);
      if (span.isEmpty()) continue;
      points.startRun(span.first);
      T* dst = dst_.row(row) + int64_t{span.first} * channels;
      // Sums take their time, and begin before the points in front of them are sampled.
      SourcePoints ahead = points.next();
      for (int64_t left = span.count(); left > 0; left -= 8, dst += 8 * channels) {
        const SourcePoints at = ahead;
        ahead = points.next();
        sampler(at, dst, left < 8 ? 0xFF >> (8 - left) : 0xFF, left <= 8);
      }
    }
  }

  template <typename Points, typename Sampler>
  void drawInFloats(const Points& points, const SourcePixels& source,
                    const Sampler& sampler) const {
    const Bounds<float> bounds = source.isTested
                                     ? Bounds<float>(source.columns.first, source.rows.first,
                                                     source.columns.last, source.rows.last)
                                     : Bounds<float>(0, 0, lastColumn_, lastRow_);
    drawRows(points,
             [=](const SourcePoints& at, T* dst, int written, bool endsRun) NUQI_INLINE_LAMBDA {
               const __m256 x = toFloats(at.x), y = toFloats(at.y);
               if (source.isTested) {
                 written &= signBits(reinterpret_cast<__m256>(bounds.contains(x, y)));
                 if (written == 0) return;
               }
               sampler(limited(x, bounds.left, bounds.right), limited(y, bounds.top, bounds.bottom),
                       dst, written, endsRun);
             });
  }

  // By the polynomial through four pixels.
  template <typename Points>
  void drawCubic(const Points& points, const SourcePixels& source) const {
    drawInFloats(points, source,
                 [this](__m256 x, __m256 y, T* dst, int written, bool)
                     NUQI_INLINE_LAMBDA { interpolateCubic(x, y, dst, written); });
  }
  // One copy of this large function serves all rules.
  __attribute__((noinline)) void interpolateCubic(__m256 x, __m256 y, T* dst, int written) const {
    Lagrange<usualPolynomial<T>, T, layout>{src_, lastColumn_, lastRow_}(x, y, dst, written);
  }

  // What is no number becomes the lowest.
  static NUQI_INLINE __m256 limited(__m256 places, float lowest, float highest) {
    return _mm256_min_ps(_mm256_max_ps(places, _mm256_set1_ps(lowest)), _mm256_set1_ps(highest));
  }
  NUQI_INLINE SourcePoints within(const SourcePoints& at) const {
    const auto limited = [](const Doubles& places, int32_t last) NUQI_INLINE_LAMBDA {
      return Doubles::of([&](int i) NUQI_INLINE_LAMBDA {
        return _mm256_min_pd(_mm256_max_pd(places.parts[i], _mm256_setzero_pd()),
                             _mm256_set1_pd(last));
      });
    };
    return {limited(at.x, lastColumn_), limited(at.y, lastRow_)};
  }

  NUQI_INLINE void copy(__m256i column, __m256i row, T* dst, int written) const {
    const Blocks<T, layout> pixels(src_, limit(column, 0, lastColumn_), limit(row, 0, lastRow_));
    copyPixels(pixels, dst, written);
  }

  // Linear interpolation.
  NUQI_INLINE void blend(const SourcePoints& at, T* dst, int written) const {
    if constexpr (sizeof(T) == 1 && layout == Layout::C1) {
      const Cells<T> cells(toFloats(at.x), toFloats(at.y), lastColumn_, lastRow_);
      const auto between = [](__m256 a, __m256 b, __m256 place)
                               NUQI_INLINE_LAMBDA { return fused(place, b - a, a); };
      blendCells<T, layout>(src_, cells.column, cells.row, dst, written,
                            [&](__m256 tl, __m256 tr, __m256 bl, __m256 br) NUQI_INLINE_LAMBDA {
                              const __m256 top = between(tl, tr, cells.x),
                                           bottom = between(bl, br, cells.x);
                              return toIntegers(between(top, bottom, cells.y) + 0.5f);
                            });
    } else {
      const __m256i column = limit(cutOff(at.x), 0, lastColumn_ - 1);
      const __m256i row = limit(cutOff(at.y), 0, lastRow_ - 1);
      const Doubles x = at.x - toDoubles(column), y = at.y - toDoubles(row);
      if constexpr (sizeof(T) == 1) {
        const __m256d one = _mm256_set1_pd(16384);
        blendBytes<layout>(src_, column, row, nearest(x * one), nearest(y * one), 1 << 19, dst,
                           written);
      } else {
        constexpr Blend order = layout != Layout::C1       ? Blend::Differences
                                : std::is_same_v<T, float> ? Blend::Sums
                                                           : Blend::ColumnSums;
        const __m256 placeX = toFloats(x), placeY = toFloats(y);
        blendCells<T, layout>(src_, column, row, dst, written,
                              [&](auto... pixels) NUQI_INLINE_LAMBDA {
                                return blended<order>(pixels..., placeX, placeY);
                              });
      }
    }
  }

  // Catmull-Rom's cubics.
  NUQI_INLINE void convolve(const SourcePoints& at, T* dst, int written) const {
    const Convolution<CatmullRom, T, layout> cubic = {src_, lastColumn_, lastRow_};
    // A point just before a pixel counts as on it.
    const __m256d slack = _mm256_set1_pd(1e-7);
    const Doubles x = at.x + Doubles{slack, slack}, y = at.y + Doubles{slack, slack};
    const __m256i column = cutOff(x), row = cutOff(y);
    int inner = cubic.innerPoints(column, row);
    if constexpr (std::is_same_v<T, float>) {
      // Floats go in pairs: both are computed as inner ones, or neither. Behind a run all are.
      inner |= ~written;
      inner &= (inner >> 1 & 0x55) | (inner << 1 & 0xAA);
    }
    cubic.sample(column, row, toFloats(x) - toReals(column), toFloats(y) - toReals(row), dst,
                 written, inner & written);
  }

  Image<const T> src_;
  Image<T> dst_;
  int32_t lastColumn_, lastRow_;
  DrawnPixels pixels_;
};

}  // namespace nuqi::warp
