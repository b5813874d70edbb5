// Linear interpolation between the four pixels around a point with fused multiply-adds, for affine
// and perspective warps. warp/linear.h does the same with rounded products.
#pragma once

#include "warp/blocks.h"
#include "warp/coordinates.h"
#include "warp/draw.h"

namespace nuqi::warp {

// Whether to interpolate along columns first, or along rows.
enum class LinearOrder {
  Columns,         // all steps are fused
  ColumnsRounded,  // the last product is rounded
  Rows             // all steps are fused
};

template <typename T, Layout layout>
constexpr LinearOrder linearOrderOf(Part part, int channel) {
  constexpr bool isDouble = std::is_same_v<T, double>;
  if (part == Part::Inside) return LinearOrder::Columns;
  if (part == Part::TailFour) {
    return layout == Layout::C1 && std::is_unsigned_v<T> ? LinearOrder::Rows : LinearOrder::Columns;
  }
  const bool isRounded = layout == Layout::C1 || (isDouble && layout == Layout::C3 && channel == 2);
  return isRounded ? LinearOrder::ColumnsRounded : LinearOrder::Columns;
}

template <typename Real>
NUQI_INLINE Real interpolate(LinearOrder order, Real x, Real y, Real tl, Real tr, Real bl,
                             Real br) {
  if (order == LinearOrder::Rows) {
    const Real top = fma(x, tr - tl, tl), bottom = fma(x, br - bl, bl);
    return fma(y, bottom - top, top);
  }
  const Real left = fma(y, bl - tl, tl), right = fma(y, br - tr, tr);
  return order == LinearOrder::Columns ? fma(x, right - left, left) : left + (right - left) * x;
}

template <typename T, Layout layout>
class LinearSampler {
 public:
  using Coordinates = CoordinatesOf<RealOf<T>>;

  // Affine warps interpolate the first four pixels of a tail in an order of their own.
  LinearSampler(const Tile& tile, bool isAffine)
      : src_(tile.source<T>()),
        last_{tile.spec.srcSize.width - 1, tile.spec.srcSize.height - 1},
        isAffine_(isAffine),
        border_(tile.spec.border.is(nuqBorderConstant)
                    ? reinterpret_cast<const T*>(tile.borderPixel)
                    : nullptr) {}

  static constexpr int atOnce = 32, rows = 2;
  struct Found {
    Blocks<T, layout> blocks;
    Reals<T> x, y;
  };

  // Pixel indices, and the distance from these pixels to the points.
  struct Position {
    Integers<T> pixel;
    Reals<T> fraction;
  };
  NUQI_INLINE Position columnOf(const Coordinates& x) const { return positionOf(x, last_.x); }
  NUQI_INLINE Position rowOf(const Coordinates& y) const { return positionOf(y, last_.y); }

  NUQI_INLINE Found find(const Coordinates& x, const Coordinates& y) const {
    const Position column = columnOf(x), row = rowOf(y);
    return {Blocks<T, layout>(src_, column.pixel, row.pixel, last_.x, last_.y), column.fraction,
            row.fraction};
  }

  // Results that aren't written only occur at the end of a run.
  NUQI_INLINE void draw(const Found& found, T* dst, int written) const {
    if constexpr (areTogether) {
      drawTogether(found, dst, written);
    } else {
      if (hasTailOrder && written != allLanes<T>) return drawTail(found, dst, written);
      drawChannels(found, dst, written, [](int, auto... values) NUQI_INLINE_LAMBDA {
        return interpolate(LinearOrder::Columns, values...);
      });
    }
  }

  // Samples points that may lie outside the source.
  class Edge {
   public:
    explicit Edge(const LinearSampler& inside)
        : src_(inside.src_), last_(inside.last_), border_(inside.border_) {}

    static constexpr int atOnce = LinearSampler::atOnce, rows = LinearSampler::rows;
    struct Found : LinearSampler::Found {
      Integers<T> column, row;  // of the cells, which may lie outside the source, unlike the blocks
    };

    NUQI_INLINE Found find(const Coordinates& x, const Coordinates& y) const {
      const bool isConstant = border_ != nullptr;
      const Integers<T> column = isConstant ? x.floor() : x.truncated();
      const Integers<T> row = isConstant ? y.floor() : y.truncated();
      // With a replicated border, fractions are negative before the first pixel.
      const auto positive = [](Reals<T> fraction) NUQI_INLINE_LAMBDA {
        return fraction > 0 ? fraction : Reals<T>{};
      };
      return {{Blocks<T, layout>(src_, limit(column, 0, last_.x - 1), limit(row, 0, last_.y - 1),
                                 last_.x, last_.y),
               positive(x.offsetFrom(column)), positive(y.offsetFrom(row))},
              column,
              row};
    }

    NUQI_INLINE void draw(const Found& found, T* dst, int written) const {
      const int inside =
          bitsWithin(found.column, 0, last_.x - 1) & bitsWithin(found.row, 0, last_.y - 1);
      if ((written & ~inside) != 0) {
        drawBeside(found, dst, written);
      } else if constexpr (areTogether) {
        drawTogether(found, dst, written);
      } else {
        drawChannels(found, dst, written, interpolated);
      }
    }

   private:
    static constexpr auto interpolated = [](int channel, auto... values) NUQI_INLINE_LAMBDA {
      return interpolate(linearOrderOf<T, layout>(Part::Edge, channel), values...);
    };

    // Which of the two pixels around a point, along one axis, lie in the source.
    struct Axis {
      Reals<T> isBeforeLast, isNotBeforeFirst, exist[2];

      NUQI_INLINE Axis(Integers<T> pixel, int32_t last) {
        const auto within = [=](int32_t lowest, int32_t highest) NUQI_INLINE_LAMBDA {
          return areEqual(limit(pixel, lowest, highest), pixel);
        };
        isBeforeLast = within(INT32_MIN, last - 1), isNotBeforeFirst = within(0, INT32_MAX);
        exist[0] = within(0, last), exist[1] = within(-1, last - 1);
      }
      // Outside the source, its nearest pixel takes the place of both.
      NUQI_INLINE void moveInside(Reals<T>& first, Reals<T>& second) const {
        const Reals<T> oldFirst = first;
        first = choose(isBeforeLast, oldFirst, second),
        second = choose(isNotBeforeFirst, second, oldFirst);
      }
    };

    // Pixels outside the source have the constant border's value, or, without one, that of the
    // source's nearest pixel.
    __attribute__((noinline)) void drawBeside(const Found& found, T* dst, int written) const {
      const Axis columns(found.column, last_.x), rows(found.row, last_.y);
      const auto beside = [&](int channel, Reals<T> x, Reals<T> y, Reals<T> tl, Reals<T> tr,
                              Reals<T> bl, Reals<T> br) NUQI_INLINE_LAMBDA {
        columns.moveInside(tl, tr), columns.moveInside(bl, br);
        rows.moveInside(tl, bl), rows.moveInside(tr, br);
        Reals<T>* const cell[2][2] = {{&tl, &tr}, {&bl, &br}};
        for (int i = 0; border_ != nullptr && i < 4; ++i) {
          Reals<T>& pixel = *cell[i / 2][i % 2];
          const Reals<T> value = static_cast<RealOf<T>>(border_[channel]) + Reals<T>{};
          pixel = choose(both(rows.exist[i / 2], columns.exist[i % 2]), pixel, value);
        }
        return interpolated(channel, x, y, tl, tr, bl, br);
      };
      drawChannels(found, dst, written, beside);
    }

    Image<const T> src_;
    NuqPoint last_;
    const T* border_;
  };
  Edge atEdge() const { return Edge(*this); }

 private:
  // Whether tails are interpolated in orders of their own.
  static constexpr bool hasTailOrder = layout == Layout::C1 || std::is_same_v<T, double>;
  // Whether all channels of a pixel are interpolated at once.
  static constexpr bool areTogether =
      !std::is_same_v<T, double> &&
      (layout == Layout::C4 || (layout == Layout::C3 && std::is_same_v<T, float>));

  // interpolated(channel, x, y, tl, tr, bl, br) computes the results of one channel from the cells
  // around the points.
  template <typename Interpolated>
  static NUQI_INLINE void drawChannels(const Found& found, T* dst, int written,
                                       Interpolated interpolated) {
    const Reals<T> x = found.x, y = found.y;
    const typename Blocks<T, layout>::template Row<2> upper(found.blocks, 0),
        lower(found.blocks, 1);
    storePixels<T, layout>(dst, written, [&](int c) NUQI_INLINE_LAMBDA {
      const int next = c + elementsOf(layout);
      return interpolated(c, x, y, upper[c], upper[next], lower[c], lower[next]);
    });
  }

  __attribute__((noinline)) void drawTail(const Found& found, T* dst, int written) const {
    drawChannels(found, dst, written, [&](int channel, auto... values) NUQI_INLINE_LAMBDA {
      Reals<T> result = interpolate(LinearOrder::Columns, values...);
      const auto takeOrderOf = [&](Part part, int bits) NUQI_INLINE_LAMBDA {
        const LinearOrder order = linearOrderOf<T, layout>(part, channel);
        if (order == LinearOrder::Columns) return;
        result = choose(maskOf<T>(bits), interpolate(order, values...), result);
      };
      if (isAffine_ && written >= 0x0F) takeOrderOf(Part::TailFour, 0x0F);
      takeOrderOf(Part::OddLast, oddLast(written));
      return result;
    });
  }

  // Interpolates all channels together: along both columns of a cell first, then between these, for
  // two points at a time.
  static NUQI_INLINE void drawTogether(const Found& found, T* dst, int written) {
    const auto columns = [&](int i) NUQI_INLINE_LAMBDA {
      const __m256 upper = loadTwoPixels<T, layout>(found.blocks[i]);
      const __m256 lower = loadTwoPixels<T, layout>(found.blocks[i] + found.blocks.step());
      const float* const fractions = reinterpret_cast<const float*>(&found.y);
      return fma(_mm256_broadcast_ss(fractions + i), lower - upper, upper);
    };
    const Pixels<T> pixels([&](int i) NUQI_INLINE_LAMBDA {
      const __m256 first = columns(i), second = columns(i + 4);
      __m256 left = _mm256_permute2f128_ps(first, second, 0x20);
      __m256 right = _mm256_permute2f128_ps(first, second, 0x31);
      if (layout == Layout::C3) {
        // The fourth elements belong to other pixels, and could raise floating-point exceptions.
        left = _mm256_blend_ps(left, __m256{}, 0x88);
        right = _mm256_castsi256_ps(_mm256_srli_si256(_mm256_castps_si256(right), 4));
      }
      return fma(_mm256_permutevar_ps(found.x, _mm256_set1_epi32(i)), right - left, left);
    });
    storePixels<T, layout>(dst, written, pixels);
  }

  static NUQI_INLINE Position positionOf(const Coordinates& coordinates, int32_t last) {
    if constexpr (sizeof(T) == 1) {
      const __m256 inFloats = coordinates.inFloats();
      if (floatsResolvePixels(inFloats, last)) {
        const __m256i pixel = limit(toIntegers(inFloats), 0, last - 1);
        return {pixel, inFloats - toReals(pixel)};
      }
    }
    const Integers<T> pixel = limit(coordinates.truncated(), 0, last - 1);
    return {pixel, coordinates.offsetFrom(pixel)};
  }

  Image<const T> src_;
  NuqPoint last_;
  bool isAffine_;
  const T* border_;  // or null
};

}  // namespace nuqi::warp
