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

// Samples points as floats, with a sampler for these.
template <typename Sampler>
struct InFloats {
  Sampler sampler;
  Bounds<float> bounds;
  bool isTested;  // whether points outside the bounds keep their results

  static constexpr int atOnce = Sampler::atOnce, rows = Sampler::rows;
  using Found = typename Sampler::Found;

  // A bit for each point that has a result.
  NUQI_INLINE int reached(const SourcePoints& at) const {
    if (!isTested) return 0xFF;
    return signBits(reinterpret_cast<__m256>(bounds.contains(toFloats(at.x), toFloats(at.y))));
  }
  NUQI_INLINE Found find(const Doubles& x, const Doubles& y) const {
    return sampler.find(limited(toFloats(x), bounds.left, bounds.right),
                        limited(toFloats(y), bounds.top, bounds.bottom));
  }
  NUQI_INLINE void draw(const Found& found, auto* dst, int written) const {
    sampler.draw(found, dst, written);
  }

 private:
  // What is no number becomes the lowest.
  static NUQI_INLINE __m256 limited(__m256 places, float lowest, float highest) {
    return _mm256_min_ps(_mm256_max_ps(places, _mm256_set1_ps(lowest)), _mm256_set1_ps(highest));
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

  // Points become floats first.
  template <typename Rule>
  void draw(NuqInterpolation interpolation, Rule& points, const SourcePixels& source) const {
    if (interpolation == nuqInterNearest) {
      drawQuickRows(points, inFloats(Copying{src_, lastColumn_, lastRow_, Copying::Even}, source));
    } else if (interpolation == nuqInterLinear) {
      constexpr Blend blend = usualBlend<T, layout>;
      // Tested points don't blend pixels beyond the region.
      const int32_t lastColumn = source.isTested ? source.columns.last : lastColumn_;
      const int32_t lastRow = source.isTested ? source.rows.last : lastRow_;
      const auto linear = inFloats(Linear<blend, T, layout>{src_, lastColumn, lastRow}, source);
      if constexpr (layout != Layout::C1) {
        drawRows(points, linear);
      } else if (blend == Blend::Sums && !source.isTested) {
        drawQuickRows(points, linear,
                      [&](const SourcePoints& at, int i, T* dst) { blendLast(at, i, dst); });
      } else {
        drawQuickRows(points, linear);
      }
    } else {
      drawRows(points, inFloats(cubic(), source));
    }
  }

  // The nearest pixels of a map to points within the source, even ones in the middle.
  void drawNearest(const BilinearMap& toSource) const {
    drawQuickRows(LinePoints<Order::Rounded>(toSource),
                  Copying{src_, lastColumn_, lastRow_, Copying::EvenInDoubles});
  }

  // Without products of x and y. Points are kept in doubles, but for nuqInterLagrange.
  void drawAffine(NuqInterpolation interpolation, const BilinearMap& toSource) const {
    if (interpolation == nuqInterNearest) {
      // The second one in the middle.
      drawQuickRows(LinePoints<Order::Rounded>(toSource, 0.5),
                    Copying{src_, lastColumn_, lastRow_, Copying::CutOff});
    } else if (interpolation == nuqInterLinear) {
      LinePoints<sizeof(T) == 1 && layout == Layout::C1 ? Order::Fours : Order::Rounded> points(
          toSource);
      const Blending blending = {src_, lastColumn_, lastRow_};
      if constexpr (layout == Layout::C1) {
        drawQuickRows(points, blending);
      } else {
        drawRows(points, blending);
      }
    } else {
      LinePoints<Order::Fused> points(toSource);
      if (interpolation == nuqInterLagrange) {
        drawRows(points, inFloats(cubic(), {{}, {}, false}));
      } else {
        drawRows(points, Convolving{{src_, lastColumn_, lastRow_}});
      }
    }
  }

 private:
  struct Nothing {
    void operator()(const SourcePoints&, int, T*) const {}
  };

  template <typename Sampler>
  InFloats<Sampler> inFloats(const Sampler& sampler, const SourcePixels& source) const {
    const Bounds<float> bounds = source.isTested
                                     ? Bounds<float>(source.columns.first, source.rows.first,
                                                     source.columns.last, source.rows.last)
                                     : Bounds<float>(0, 0, lastColumn_, lastRow_);
    return {sampler, bounds, source.isTested};
  }

  // The last pixel of a run is an exception: its columns are added up first. It is the i-th of
  // these.
  void blendLast(const SourcePoints& at, int i, T* dst) const {
    struct Place {
      int32_t pixel;
      float fraction;
    };
    const auto placeOf = [i](const Doubles& places, float bound, int32_t last) {
      const float place = static_cast<float>(places.parts[i / 4][i % 4]);
      const float within = std::min(place > 0 ? place : 0, bound);
      const int32_t pixel = std::min(static_cast<int32_t>(within), last - 1);
      return Place{pixel, static_cast<float>(double{within} - pixel)};
    };
    const Bounds<float> bounds(0, 0, lastColumn_, lastRow_);
    const Place x = placeOf(at.x, bounds.right, lastColumn_);
    const Place y = placeOf(at.y, bounds.bottom, lastRow_);
    const auto pixel = [&](int column, int row) {
      return static_cast<float>(loadElement(src_.row(y.pixel + row) + x.pixel + column));
    };
    const float value = blended<Blend::ColumnSums>(pixel(0, 0), pixel(1, 0), pixel(0, 1),
                                                   pixel(1, 1), x.fraction, y.fraction);
    if constexpr (std::is_integral_v<T>) {
      storeElement(dst, static_cast<T>(std::lrint(value)));
    } else {
      storeElement(dst, value);
    }
  }

  // Calls draw(count, dst) for each row, once the rule has begun it.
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
    // GCC copies arrays in smaller pieces, which take long to load again.
    const auto& [x0, x1] = at.x.parts;
    const auto& [y0, y1] = at.y.parts;
    return {{x0, x1}, {y0, y1}, written};
  }

  // Nearest pixels and single channels between pixels take hardly longer than their points: the
  // compiler must know the rule, and the next points are begun before the ones in front of them are
  // sampled. atEnd(points, i, dst) is told the last one of each run, the i-th of some points.
  template <typename Rule, typename Sampler, typename AtEnd = Nothing>
  void drawQuickRows(Rule points, Sampler sampler, AtEnd atEnd = {}) const {
    forRows(points, [&](int64_t count, T* dst) NUQI_INLINE_LAMBDA {
      // What writing to the destination can't change.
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

  // Other samplers are compiled once for all rules.
  template <typename Sampler>
  void drawRows(PointRule& points, const Sampler& sampler) const {
    forRows(points, [&](int64_t left, T* dst) {
      constexpr int mostGroups = 12, most = 8 * mostGroups;
      for (; left > 0; left -= most, dst += most * channels) {
        SourcePoints groups[mostGroups];
        const int count = static_cast<int>(std::min<int64_t>(left, most));
        points.findGroups(groups, (count + 7) / 8);
        samplePoints<T, layout>(sampler, count, dst, [&](int64_t i) NUQI_INLINE_LAMBDA {
          return pointsOf(sampler, groups[i / 8], count - i);
        });
      }
    });
  }

  // The polynomial through four pixels.
  auto cubic() const {
    return Lagrange<usualPolynomial<T>, T, layout>{src_, lastColumn_, lastRow_};
  }

  // Points within the source, which only rounding puts elsewhere.
  static NUQI_INLINE Doubles within(const Doubles& places, int32_t last) {
    return Doubles::of([&](int i) NUQI_INLINE_LAMBDA {
      return _mm256_min_pd(_mm256_max_pd(places.parts[i], _mm256_setzero_pd()),
                           _mm256_set1_pd(last));
    });
  }

  // The nearest pixels.
  struct Copying {
    Image<const T> src;
    int32_t lastColumn, lastRow;
    enum Rounding {
      Even,
      EvenInDoubles,
      CutOff
    } rounding;

    static constexpr int atOnce = 1, rows = 1;
    using Found = Blocks<T, layout>;

    NUQI_INLINE Found find(__m256 x, __m256 y) const {
      return pixels(_mm256_cvtps_epi32(x), _mm256_cvtps_epi32(y));
    }
    NUQI_INLINE Found find(const Doubles& x, const Doubles& y) const {
      return rounding == CutOff ? pixels(cutOff(x), cutOff(y)) : pixels(nearest(x), nearest(y));
    }
    NUQI_INLINE void draw(Found found, T* dst, int written) const {
      // Addresses are loaded from memory. GCC would take them out of registers, where the next
      // points are in work already.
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
    // Bytes of several channels are blended in whole numbers.
    static constexpr bool isWhole = sizeof(T) == 1 && layout != Layout::C1;
    using Weights = std::conditional_t<isWhole, __m256i, __m256>;
    struct Found {
      Blocks<T, layout> blocks;
      Weights x, y;
    };

    NUQI_INLINE Found find(const Doubles& atX, const Doubles& atY) const {
      const Doubles x = within(atX, lastColumn), y = within(atY, lastRow);
      if constexpr (sizeof(T) == 1 && layout == Layout::C1) {
        const Cells<T> cells(toFloats(x), toFloats(y), lastColumn, lastRow,
                             Blocks<T, layout>::areSmall(src, lastColumn, lastRow));
        return {{src, cells.column, cells.row, lastColumn, lastRow}, cells.x, cells.y};
      } else {
        const __m256i column = limit(cutOff(x), 0, lastColumn - 1);
        const __m256i row = limit(cutOff(y), 0, lastRow - 1);
        const auto weights = [](const Doubles& places) NUQI_INLINE_LAMBDA -> Weights {
          if constexpr (isWhole) {
            return nearest(places * _mm256_set1_pd(16384));
          } else {
            return toFloats(places);
          }
        };
        return {{src, column, row, lastColumn, lastRow},
                weights(x - toDoubles(column)),
                weights(y - toDoubles(row))};
      }
    }

    NUQI_INLINE void draw(const Found& found, T* dst, int written) const {
      if constexpr (isWhole) {
        blendBytes<layout>(found.blocks, found.x, found.y, 1 << 19, dst, written);
      } else if constexpr (sizeof(T) == 1) {
        const auto between = [](__m256 a, __m256 b, __m256 place)
                                 NUQI_INLINE_LAMBDA { return fma(place, b - a, a); };
        blendCells<T, layout>(found.blocks, dst, written,
                              [&](__m256 tl, __m256 tr, __m256 bl, __m256 br) NUQI_INLINE_LAMBDA {
                                const __m256 top = between(tl, tr, found.x),
                                             bottom = between(bl, br, found.x);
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

  // Catmull-Rom's cubics.
  struct Convolving {
    Convolution<CatmullRom, T, layout> cubic;

    static constexpr int atOnce = 32, rows = 4;
    using Found = typename Convolution<CatmullRom, T, layout>::Found;

    NUQI_INLINE Found find(const Doubles& atX, const Doubles& atY) const {
      // A point just before a pixel counts as on it.
      const __m256d slack = _mm256_set1_pd(1e-7);
      const Doubles x = within(atX, cubic.lastColumn) + Doubles{slack, slack},
                    y = within(atY, cubic.lastRow) + Doubles{slack, slack};
      const __m256i column = cutOff(x), row = cutOff(y);
      const bool isSmall = Blocks<T, layout>::areSmall(cubic.src, cubic.lastColumn, cubic.lastRow);
      return cubic.findAt(column, row, behind(toFloats(x), column, isSmall),
                          behind(toFloats(y), row, isSmall));
    }
    NUQI_INLINE void draw(const Found& found, T* dst, int written) const {
      int inner = found.inner;
      if constexpr (std::is_same_v<T, float>) {
        // Floats go in pairs: both are computed as inner ones, or neither. Behind a run all are.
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
