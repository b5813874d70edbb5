// How bilinear warps draw: a rule gives source points, and a sampler reads them, eight at a time.
#pragma once

#include <bit>

#include "warp/bilinear_points.h"
#include "warp/convolution.h"
#include "warp/lagrange.h"
#include "warp/linear.h"
#include "warp/sample_row.h"

namespace nuqi::warp {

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
  void draw(NuqInterpolation interpolation, const PointRule& points,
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
    drawPoints({.toSource = toSource, .order = Order::Rounded},
               [this](const SourcePoints& at, T* dst, int written, bool)
                   NUQI_INLINE_LAMBDA { copy(nearest(at.x), nearest(at.y), dst, written); });
  }

  // Without products of x and y. Points are kept in doubles, but for nuqInterLagrange.
  void drawAffine(NuqInterpolation interpolation, const BilinearMap& toSource) const {
    switch (interpolation) {
      case nuqInterNearest:
        // The second one in the middle.
        return drawPoints(
            {.toSource = toSource, .order = Order::Rounded, .offset = 0.5},
            [this](const SourcePoints& at, T* dst, int written, bool)
                NUQI_INLINE_LAMBDA { copy(cutOff(at.x), cutOff(at.y), dst, written); });
      case nuqInterLinear: {
        constexpr Order order =
            sizeof(T) == 1 && layout == Layout::C1 ? Order::Fours : Order::Rounded;
        return drawPoints({.toSource = toSource, .order = order},
                          [this](const SourcePoints& at, T* dst, int written, bool)
                              NUQI_INLINE_LAMBDA { blend(within(at), dst, written); });
      }
      case nuqInterLagrange:
        return drawCubic({.toSource = toSource, .order = Order::Fused}, {{}, {}, false});
      default:
        return drawPoints({.toSource = toSource, .order = Order::Fused},
                          [this](const SourcePoints& at, T* dst, int written, bool)
                              NUQI_INLINE_LAMBDA { convolve(within(at), dst, written); });
    }
  }

 private:
  template <typename Sampler>
  void drawPoints(const PointRule& points, const Sampler& sampler) const {
    const auto drawBlock = [&](const BilinearBlock& block) {
      T* dst = dst_.row(block.row) + block.column * channels;
      const SourcePoints* at = block.points;
      for (int64_t left = block.count; left > 0; left -= 8, dst += 8 * channels) {
        const bool endsRun = block.endsRun && left <= 8;
        sampler(*at++, dst, left < 8 ? 0xFF >> (8 - left) : 0xFF, endsRun);
      }
    };
    points.forEachBlock(pixels_, BlockUser(drawBlock));
  }

  template <typename Sampler>
  void drawInFloats(const PointRule& points, const SourcePixels& source,
                    const Sampler& sampler) const {
    const Bounds<float> bounds = source.isTested
                                     ? Bounds<float>(source.columns.first, source.rows.first,
                                                     source.columns.last, source.rows.last)
                                     : Bounds<float>(0, 0, lastColumn_, lastRow_);
    drawPoints(points,
               [=](const SourcePoints& at, T* dst, int written, bool endsRun) NUQI_INLINE_LAMBDA {
                 const __m256 x = toFloats(at.x), y = toFloats(at.y);
                 if (source.isTested) {
                   written &= signBits(reinterpret_cast<__m256>(bounds.contains(x, y)));
                   if (written == 0) return;
                 }
                 sampler(limited(x, bounds.left, bounds.right),
                         limited(y, bounds.top, bounds.bottom), dst, written, endsRun);
               });
  }

  // By the polynomial through four pixels.
  void drawCubic(const PointRule& points, const SourcePixels& source) const {
    drawInFloats(
        points, source, [this](__m256 x, __m256 y, T* dst, int written, bool) NUQI_INLINE_LAMBDA {
          const Lagrange<usualPolynomial<T>, T, layout> cubic = {src_, lastColumn_, lastRow_};
          cubic(x, y, dst, written);
        });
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
