// Linear interpolation between the four pixels around a point, with products that are fused with
// their sums. warp/linear.h does the same with rounded products.
#pragma once

#include "warp/blocks.h"
#include "warp/coordinates.h"
#include "warp/draw.h"

namespace nuqi::warp {

// Two pixels above one another are brought together first, or two beside one another.
enum class LinearOrder {
  Columns,         // all steps fused
  ColumnsRounded,  // the last product rounded
  Rows             // all steps fused
};

template <typename T, Layout layout>
constexpr LinearOrder linearOrderOf(Part part, int channel) {
  constexpr bool isDouble = std::is_same_v<T, double>;
  if (part == Part::Inside) return LinearOrder::Columns;
  if (part == Part::FourLeft) {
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

  // Affine warps have an order of their own for the first four of what is left over.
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

  // Pixels, and how far points lie behind them.
  struct Place {
    Integers<T> pixel;
    Reals<T> fraction;
  };
  NUQI_INLINE Place columnOf(const Coordinates& x) const { return placeOf(x, last_.x); }
  NUQI_INLINE Place rowOf(const Coordinates& y) const { return placeOf(y, last_.y); }

  NUQI_INLINE Found find(const Coordinates& x, const Coordinates& y) const {
    const Place column = columnOf(x), row = rowOf(y);
    return {Blocks<T, layout>(src_, column.pixel, row.pixel, last_.x, last_.y), column.fraction,
            row.fraction};
  }

  // Only at the end of a run are some results not written.
  NUQI_INLINE void draw(const Found& found, T* dst, int written) const {
    if constexpr (areTogether) {
      drawTogether(found, dst, written);
    } else {
      if (hasRest && written != allLanes<T>) return drawRest(found, dst, written);
      drawChannels(found, dst, written, [](int, auto... values) NUQI_INLINE_LAMBDA {
        return interpolate(LinearOrder::Columns, values...);
      });
    }
  }

  // Draws points that may lie anywhere.
  class Edge {
   public:
    explicit Edge(const LinearSampler& inside)
        : src_(inside.src_), last_(inside.last_), border_(inside.border_) {}

    static constexpr int atOnce = LinearSampler::atOnce, rows = LinearSampler::rows;
    struct Found : LinearSampler::Found {
      Integers<T> column, row;  // of the cells, which may lie beside the source, unlike the blocks
    };

    NUQI_INLINE Found find(const Coordinates& x, const Coordinates& y) const {
      const bool isConstant = border_ != nullptr;
      const Integers<T> column = isConstant ? x.floor() : x.truncated();
      const Integers<T> row = isConstant ? y.floor() : y.truncated();
      // Before the first pixel of a replicated edge fractions are negative.
      const auto positive = [](Reals<T> fraction) NUQI_INLINE_LAMBDA {
        return fraction > 0 ? fraction : Reals<T>{};
      };
      return {{Blocks<T, layout>(src_, limit(column, 0, last_.x - 1), limit(row, 0, last_.y - 1),
                                 last_.x, last_.y),
               positive(x.behind(column)), positive(y.behind(row))},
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

    // Where the two pixels along one axis lie that a point is between.
    struct Axis {
      Reals<T> isBeforeLast, isBehindFirst, exist[2];

      NUQI_INLINE Axis(Integers<T> pixel, int32_t last) {
        const auto within = [=](int32_t lowest, int32_t highest) NUQI_INLINE_LAMBDA {
          return areEqual(limit(pixel, lowest, highest), pixel);
        };
        isBeforeLast = within(INT32_MIN, last - 1), isBehindFirst = within(0, INT32_MAX);
        exist[0] = within(0, last), exist[1] = within(-1, last - 1);
      }
      // Beyond the source, the nearest one stands for both.
      NUQI_INLINE void moveInside(Reals<T>& first, Reals<T>& second) const {
        const Reals<T> own = first;
        first = choose(isBeforeLast, own, second), second = choose(isBehindFirst, second, own);
      }
    };

    // Pixels beyond the source are the border's, or, without one, the nearest of its own.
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
  // Whether what is left over from groups has orders of its own.
  static constexpr bool hasRest = layout == Layout::C1 || std::is_same_v<T, double>;
  // Whether all channels of a pixel are interpolated at once.
  static constexpr bool areTogether =
      !std::is_same_v<T, double> &&
      (layout == Layout::C4 || (layout == Layout::C3 && std::is_same_v<T, float>));

  // interpolated(channel, x, y, tl, tr, bl, br) gives the results from the cells around points.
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

  __attribute__((noinline)) void drawRest(const Found& found, T* dst, int written) const {
    drawChannels(found, dst, written, [&](int channel, auto... values) NUQI_INLINE_LAMBDA {
      Reals<T> result = interpolate(LinearOrder::Columns, values...);
      const auto takeOrderOf = [&](Part part, int bits) NUQI_INLINE_LAMBDA {
        const LinearOrder order = linearOrderOf<T, layout>(part, channel);
        if (order == LinearOrder::Columns) return;
        result = choose(maskOf<T>(bits), interpolate(order, values...), result);
      };
      if (isAffine_ && written >= 0x0F) takeOrderOf(Part::FourLeft, 0x0F);
      takeOrderOf(Part::OddLast, oddLast(written));
      return result;
    });
  }

  // Those of the two columns of a cell, then those of two points.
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
        // Fourth elements are those of other pixels, and could raise exceptions.
        left = _mm256_blend_ps(left, __m256{}, 0x88);
        right = _mm256_castsi256_ps(_mm256_srli_si256(_mm256_castps_si256(right), 4));
      }
      return fma(_mm256_permutevar_ps(found.x, _mm256_set1_epi32(i)), right - left, left);
    });
    storePixels<T, layout>(dst, written, pixels);
  }

  static NUQI_INLINE Place placeOf(const Coordinates& places, int32_t last) {
    if constexpr (sizeof(T) == 1) {
      const __m256 inFloats = places.inFloats();
      if (holdPixels(inFloats, last)) {
        const __m256i pixel = limit(toIntegers(inFloats), 0, last - 1);
        return {pixel, inFloats - toReals(pixel)};
      }
    }
    const Integers<T> pixel = limit(places.truncated(), 0, last - 1);
    return {pixel, places.behind(pixel)};
  }

  Image<const T> src_;
  NuqPoint last_;
  bool isAffine_;
  const T* border_;  // or null
};

}  // namespace nuqi::warp
