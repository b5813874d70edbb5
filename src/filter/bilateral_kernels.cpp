// The kernels of the bilateral filter. They compute eight results at once for every type and number
// of channels, since pixels are converted to floats when they are loaded.
#include <algorithm>
#include <initializer_list>

#include "core/register.h"
#include "core/unroll.h"
#include "data/transpose.h"
#include "filter/bilateral.h"

namespace nuqi {
namespace {

// ---- Eight pixels at once ----------------------------------------------------------------------

template <int channels>
struct Pixels {
  // Plane c holds channel c of eight consecutive pixels, in pixel order. Bytes become floats from
  // 0 to 255 without scaling, so that sums of their differences can serve as table indices.
  __m256 planes[channels];
};

template <int channels>
NUQI_INLINE Pixels<channels> loadPixels(const uint8_t* pixels) {
  if constexpr (channels == 1) {
    return {{_mm256_cvtepi32_ps(_mm256_cvtepu8_epi32(_mm_loadu_si64(pixels)))}};
  } else {
    // The loads cover bytes 0 to 15 and 8 to 23, together exactly the 24 bytes of eight pixels, so
    // nothing after the eighth pixel is read.
    const auto load = [=](int64_t byte) {
      return _mm_loadu_si128(reinterpret_cast<const __m128i_u*>(pixels + byte));
    };
    // Four pixels in each half. In the upper half, they start at the fifth byte.
    const __m256i bytes = _mm256_set_m128i(load(8), load(0));
    // One shuffle both selects a channel and widens it to 32 bits, since index bytes of 0xFF
    // produce zeros. For channel 2, the lower half takes its bytes 2, 5, 8 and 11 and the upper
    // half its bytes 6, 9, 12 and 15, which are bytes 14, 17, 20 and 23 of the pixels.
    const auto plane = [=](int channel) NUQI_INLINE_LAMBDA {
      const auto order = [=](int first) {
        return _mm_setr_epi32(
            ~0xFF | first, ~0xFF | (first + 3), ~0xFF | (first + 6), ~0xFF | (first + 9));
      };
      return _mm256_cvtepi32_ps(
          _mm256_shuffle_epi8(bytes, _mm256_set_m128i(order(channel + 4), order(channel))));
    };
    return {{plane(0), plane(1), plane(2)}};
  }
}

template <int channels>
NUQI_INLINE Pixels<channels> loadPixels(const float* pixels) {
  const auto load = [=](int64_t i) { return Register<float>::load(pixels + i).floats(); };
  if constexpr (channels == 1) {
    return {{load(0)}};
  } else {
    // Each channel's elements are in different lanes of a, b and c, so two blends collect them.
    const __m256 a = load(0), b = load(8), c = load(16);
    const auto order = [](__m256 lanes, __m256i from) {
      return _mm256_permutevar8x32_ps(lanes, from);
    };
    // Channel 0 has elements 0, 3, 6 and so on up to 21. These are lanes 0, 3 and 6 of a, lanes 1,
    // 4 and 7 of b (mask 0x92) and lanes 2 and 5 of c (mask 0x24). The permutation then restores
    // the order of the pixels. The masks and orders of the other channels follow in the same way.
    return {{order(_mm256_blend_ps(_mm256_blend_ps(a, b, 0x92), c, 0x24),
                   _mm256_setr_epi32(0, 3, 6, 1, 4, 7, 2, 5)),
             order(_mm256_blend_ps(_mm256_blend_ps(a, b, 0x24), c, 0x49),
                   _mm256_setr_epi32(1, 4, 7, 2, 5, 0, 3, 6)),
             order(_mm256_blend_ps(_mm256_blend_ps(a, b, 0x49), c, 0x92),
                   _mm256_setr_epi32(2, 5, 0, 3, 6, 1, 4, 7))}};
  }
}

// e^x for exponents above smallestExponent, otherwise 0.
NUQI_INLINE __m256 gaussians(__m256 exponents) {
  const auto repeat = [](float value) { return _mm256_set1_ps(value); };
  // The comparison is false for NaNs. Dropped lanes continue with an exponent of 0, which is
  // harmless to the steps below, and are cleared at the end.
  const __m256 isKept = _mm256_cmp_ps(exponents, repeat(smallestExponent), _CMP_GT_OQ);
  const __m256 x = _mm256_and_ps(exponents, isKept);
  // e^x is the nearest power of 2 times e^rest, which a polynomial approximates.
  const __m256 shifter = repeat(0x1.8p23f);
  // At the magnitude of the shifter, floats have no fraction bits, so the addition rounds x / ln 2
  // to an integer and leaves it in the lowest bits of `shifted`. For x = -1, that is -1.44,
  // rounded to -1.
  const __m256 shifted = fma(x, repeat(0x1.715476p+0f), shifter);
  const __m256 power = shifted - shifter;
  // ln 2 is subtracted in two parts, because a single float isn't precise enough to keep the low
  // bits of the rest. For x = -1, the rest is -1 + 0.693 = -0.307.
  const __m256 rest = _mm256_fnmadd_ps(
      power, repeat(0x1.7F7D1Cp-20f), _mm256_fnmadd_ps(power, repeat(0x1.62E400p-1f), x));
  __m256 value = repeat(0x1.12A1DEp-7f);
  // Horner's scheme, from the highest power down. The last coefficient is exactly 1, so an
  // exponent of 0 gives exactly 1.
  for (float c : {0x1.57636Cp-5f, 0x1.55538Cp-3f, 0x1.FFFD0Ap-2f, 0x1.000002p+0f, 1.0f}) {
    value = fma(value, rest, repeat(c));
  }
  // Shifting by 23 moves the integer into the exponent field and pushes the shifter's own bits
  // out. Adding it to the bits of `value` multiplies by that power of 2: for x = -1, 0.736 becomes
  // 0.368. Kept negative exponents lead to powers no lower than about 2^-36, so the results don't
  // become subnormal.
  const __m256i exponent = _mm256_slli_epi32(_mm256_castps_si256(shifted), 23);
  const __m256 scaled = _mm256_castsi256_ps(_mm256_add_epi32(_mm256_castps_si256(value), exponent));
  return _mm256_and_ps(scaled, isKept);
}

// ---- Discs -------------------------------------------------------------------------------------

template <typename T, int channels>
class BilateralFilter {
 public:
  explicit BilateralFilter(const BilateralWeights& weights)
      : rangeWeights_(weights.range), spatialWeights_(weights.spatial), radius_(weights.radius) {}

  void filter(Image<const T> window, Image<T> dst, const Region& region,
              ByteRounding rounding) const {
    // Radii above 7 compute every weight afresh. Below that, the strip methods reuse weights but
    // load and store eight pixels at a time, so they need a width of at least eight; narrower
    // regions go to filterNarrow. Radii 3 to 7 take the default case.
    if (radius_ > largestRadiusForSharedWeights) {
      return region.width < count ? filterLarge(window, dst, region, rounding, region.width)
                                  : filterLarge(window, dst, region, rounding, wholeRegister);
    }
    if (region.width < count) return filterNarrow(window, dst, region, rounding);
    switch (radius_) {
      case 1:
        return filterSmall<1>(window, dst, region, rounding);
      case 2:
        return filterSmall<2>(window, dst, region, rounding);
      default:
        return filterDisc(window, dst, region, rounding);
    }
  }

 private:
  static constexpr bool isByte = std::is_same_v<T, uint8_t>;
  static constexpr int count = 8;
  // Passing the count as a type lets the compiler drop the test and the partial copy in load()
  // once it is inlined.
  static constexpr std::integral_constant<int64_t, count> wholeRegister{};

  // Up to this radius, the weight between two pixels is computed once and used for both of them.
  static constexpr int64_t largestRadiusForSharedWeights = 7;

  // Loads up to eight pixels, without reading beyond the last one.
  NUQI_INLINE static Pixels<channels> load(const T* first, int64_t pixels) {
    // The lanes after the last pixel are zero. They pass through the arithmetic like the others,
    // but store() gets the same pixel count and doesn't write them.
    if (pixels >= count) return loadPixels<channels>(first);
    T some[count * channels] = {};
    copyBytes(some, first, static_cast<size_t>(pixels * channels) * sizeof(T));
    return loadPixels<channels>(some);
  }

  // The weighted sum of a disc's pixels. It starts with the centre, whose weight is 1.
  struct Sum {
    Pixels<channels> pixels;
    // Since the sum of weights starts at 1, the division in store() has a nonzero divisor even
    // where all neighbours get a weight of 0.
    __m256 weights = _mm256_set1_ps(1);

    NUQI_INLINE void add(const Pixels<channels>& pixel, __m256 weight) {
      weights = weights + weight;
      // Float sums depend on the order of the additions. The narrow and the wide paths therefore
      // add neighbours in the same order, so that a result doesn't depend on the width of its
      // part.
      for (int c = 0; c < channels; ++c) {
        pixels.planes[c] = fma(weight, pixel.planes[c], pixels.planes[c]);
      }
    }
  };

  // `pixels` is the number of pixels in a register, as a compile-time constant if the register is
  // full.
  template <typename Count>
  void filterLarge(Image<const T> window, Image<T> dst, const Region& region, ByteRounding rounding,
                   Count pixels) const {
    for (int64_t y = 0; y < region.height; ++y) {
      for (int64_t i = 0; i < region.width; i += count) {
        // The last block is moved left to end at the region's edge and repeats some results. A
        // width of 20 gives blocks at 0, 8 and 12. If the region is narrower than a register,
        // `pixels` is its width and the only block starts at 0.
        const int64_t x = std::min(i, region.width - pixels);
        const auto at = [&](int64_t column, int64_t row) NUQI_INLINE_LAMBDA {
          return load(window.row(y + radius_ + row) + (x + radius_ + column) * channels, pixels);
        };
        const Pixels<channels> centre = at(0, 0);
        Sum sum{centre};
        const float* spatialWeight = spatialWeights_;
        forEachPixelOfDisc(radius_, [&](int64_t column, int64_t row) NUQI_INLINE_LAMBDA {
          // The table for larger discs also has an entry for the centre, so the pointer must
          // advance before the centre is skipped.
          const float weight = loadElement(spatialWeight++);
          if (column == 0 && row == 0) return;
          const Pixels<channels> pixel = at(column, row);
          sum.add(pixel, _mm256_set1_ps(weight) * rangeWeight(pixel, centre));
        });
        store(sum.pixels, sum.weights, dst.row(y) + x * channels, pixels, rounding);
      }
    }
  }

  // Parts narrower than a register are transposed first, so that each register holds eight results
  // from one column.
  void filterNarrow(Image<const T> window, Image<T> dst, const Region& region,
                    ByteRounding rounding) const {
    // In the copy, each column of the window becomes a row of `pitch` = 64 + 14 = 78 pixels. At
    // most 7 results plus 14 border pixels make 21 such rows. `results` is laid out the same way,
    // with 64 pixels per column and no border.
    constexpr int64_t maxRows = 64, edge = 2 * largestRadiusForSharedWeights,
                      pitch = maxRows + edge;
    constexpr int pixelBytes = channels * int{sizeof(T)};
    T copy[(count - 1 + edge) * pitch * channels], results[(count - 1) * maxRows * channels];
    // Differences are computed from the upper or left pixel to the other one, as in wider parts.
    // Some rounding modes make the direction matter.
    struct Neighbour {
      // `offset` leads from the centre to the neighbour in elements of the transposed copy. `from`
      // and `to` are offsets too: one of them is 0, the centre, and the other is the neighbour.
      int64_t offset, from, to;
      // A disc of radius 7 has 149 pixels, so 148 neighbours are the most that can occur here.
      float weight;
    } neighbours[148];
    int neighbourCount = 0;
    forEachNeighbour([&](int64_t column, int64_t row, float weight) {
      // Columns and rows are swapped in the copy: a step to the right is `pitch` pixels and a step
      // down is one. With one channel, the neighbour at column 1 and row -2 has the offset 78 - 2
      // = 76.
      const int64_t offset = (column * pitch + row) * channels;
      const bool isBehind = row > 0 || (row == 0 && column > 0);
      neighbours[neighbourCount++] = {offset, isBehind ? 0 : offset, isBehind ? offset : 0, weight};
    });
    for (int64_t y = 0; y < region.height; y += maxRows) {
      const int64_t rows = std::min(maxRows, region.height - y);
      // With fewer than eight rows, the loads below still take eight and reach elements the
      // transposition doesn't write. Filling the copy gives those a defined value.
      if (rows < count) std::fill_n(copy, sizeof copy / sizeof(T), T());
      transpose<pixelBytes>(bytesOf(window.row(y), window.step), bytesOf(copy, pitch * pixelBytes),
                            {region.width + 2 * radius_, rows + 2 * radius_});
      for (int64_t x = 0; x < region.width; ++x) {
        for (int64_t i = 0; i < rows; i += count) {
          // The last block overlaps the one before: 20 rows are filtered from 0, 8 and 12. With
          // fewer than eight rows, the block starts at 0 and its surplus results stay in
          // `results`, as only `rows` of them are transposed back.
          const int64_t row = std::max<int64_t>(std::min(i, rows - count), 0);
          const T* const centre = copy + ((x + radius_) * pitch + row + radius_) * channels;
          Sum sum{loadPixels<channels>(centre)};
          for (int j = 0; j < neighbourCount; ++j) {
            const auto& [offset, from, to, weight] = neighbours[j];
            sum.add(loadPixels<channels>(centre + offset),
                    _mm256_set1_ps(weight) * weightBetween(centre + from, centre + to));
          }
          store(sum.pixels, sum.weights, results + (x * maxRows + row) * channels, count, rounding);
        }
      }
      transpose<pixelBytes>(bytesOf(static_cast<const T*>(results), maxRows * pixelBytes),
                            bytesOf(dst.row(y), dst.step), {rows, region.width});
    }
  }

  // Cuts a part into vertical strips. The last one starts early enough to be at least as wide as a
  // register.
  template <typename Function>
  static void forEachStrip(int64_t stripWidth, Image<const T> window, Image<T> dst,
                           const Region& region, Function filter) {
    for (int64_t x = 0; x < region.width; x += stripWidth) {
      // With strips of 128, a width of 130 gives one strip at 0 and one of 8 pixels at 122, which
      // repeats six results. This needs a region at least as wide as a register, which filter()
      // ensures.
      const int64_t first = std::min(x, region.width - count);
      filter(Image<const T>{window.pixels + first * channels, window.step},
             Image<T>{dst.pixels + first * channels, dst.step},
             Region{std::min(region.width - first, stripWidth), region.height});
    }
  }

  // Converts the coordinates of a result to a position in the window, whose origin is `radius_`
  // pixels further up and left. Coordinates from -radius_ on are valid, since they lie in the
  // border.
  NUQI_INLINE const T* firstAt(const Image<const T>& window, int64_t x, int64_t y) const {
    return window.row(y + radius_) + (x + radius_) * channels;
  }
  NUQI_INLINE Pixels<channels> pixelsAt(const Image<const T>& window, int64_t x, int64_t y) const {
    return loadPixels<channels>(firstAt(window, x, y));
  }

  // Computes the weights between the pixels of row y and those at an offset of `column` and `row`,
  // for all pairs of which at least one pixel has a result.
  NUQI_INLINE void weigh(const Image<const T>& window, int64_t width, int64_t y, int column,
                         int row, float spatialWeight, float* weights) const {
    const __m256 factor = _mm256_set1_ps(spatialWeight);
    const T* const from = firstAt(window, 0, y);
    const T* const to = firstAt(window, column, y + row);
    // A weight is stored at the column of the pair's upper or left pixel. For a step of 2 columns,
    // the range starts at -2, because result 0 is the second pixel of that pair. For a step of -1
    // column, it extends to `width`, because the last result is the second pixel of a pair that
    // starts there. `weights` needs room on both sides for this.
    forEachBlock<count>(
        std::min(0, -column), width + std::max(0, -column), [&](int64_t x) NUQI_INLINE_LAMBDA {
          const __m256 weight = weightBetween(from + x * channels, to + x * channels);
          _mm256_storeu_ps(weights + x, factor * weight);
        });
  }

  // In discs of radius 1 and 2, each distance has four neighbours: two perpendicular steps,
  // forwards and backwards.
  struct Step {
    int column, row;
  };
  // Each two entries share a distance: 2, then the square root of 2, then 1. This is also the
  // order in which the spatial weights are read. The steps lead down, or right within a row, so
  // going through the rows from the top, the weights of backward steps are already known.
  static constexpr Step steps[] = {{2, 0}, {0, 2}, {1, 1}, {-1, 1}, {1, 0}, {0, 1}};

  template <int radius>
  void filterSmall(Image<const T> window, Image<T> dst, const Region& region,
                   ByteRounding rounding) const {
    constexpr int64_t stripWidth = 128;
    forEachStrip(stripWidth, window, dst, region, [&](auto source, auto results, auto strip) {
      filterStrip<radius, stripWidth>(source, results, strip, rounding);
    });
  }

  template <int radius, int64_t stripWidth>
  void filterStrip(const Image<const T>& window, const Image<T>& dst, const Region& region,
                   ByteRounding rounding) const {
    constexpr int firstStep = radius == 2 ? 0 : 4, stepCount = 6;
    // Each step has a ring of four rows. Steps lead down by at most two, so three rows would do,
    // but four allow `y & 3`, which also works for negative rows: -1 maps to 3. The margins of
    // `count` floats take the columns left and right of the strip.
    alignas(32) float kept[stepCount][4][count + stripWidth + count];
    const auto weightsOf = [&](int step, int64_t y) { return kept[step][y & 3] + count; };
    const auto weighRow = [&](int step, int64_t y) NUQI_INLINE_LAMBDA {
      weigh(window, region.width, y, steps[step].column, steps[step].row,
            loadElement(spatialWeights_ + (step - firstStep) / 2), weightsOf(step, y));
    };
    // Steps that lead down also connect the first results to pixels above the region. Those
    // weights are computed in advance, as the loop below starts at row 0.
    for (int step = firstStep; step < stepCount; ++step) {
      for (int64_t y = -steps[step].row; y < 0; ++y) weighRow(step, y);
    }
    for (int64_t y = 0; y < region.height; ++y) {
      // The row's weights must be complete before any sum, since horizontal steps use them in both
      // directions.
      for (int step = firstStep; step < stepCount; ++step) weighRow(step, y);
      forEachBlock<count>(0, region.width, [&](int64_t x) NUQI_INLINE_LAMBDA {
        Sum sum{pixelsAt(window, x, y)};
        const auto add = [&](int step, int direction) NUQI_INLINE_LAMBDA {
          const int64_t column = steps[step].column * direction, row = steps[step].row * direction;
          // A forward weight is stored at this pixel, a backward one at the neighbour where the
          // pair starts. For the step {-1, 1}, the backward neighbour is at x + 1 and y - 1, and
          // so is its weight.
          const float* const weights =
              direction > 0 ? weightsOf(step, y) + x : weightsOf(step, y + row) + x + column;
          sum.add(pixelsAt(window, x + column, y + row), _mm256_loadu_ps(weights));
        };
        const auto addFour = [&](int step) NUQI_INLINE_LAMBDA {
          add(step, 1);
          add(step + 1, 1);
          add(step, -1);
          add(step + 1, -1);
        };
        if constexpr (radius == 2) {
          addFour(0);
          addFour(2);
        }
        addFour(4);
        store(sum.pixels, sum.weights, dst.row(y) + x * channels, count, rounding);
      });
    }
  }

  // Calls a function for each pixel of the disc except the centre, in summation order.
  template <typename Function>
  void forEachNeighbour(Function function) const {
    const float* spatialWeight = spatialWeights_;
    if (radius_ > 2) {
      // The table has a weight for each pixel, including the centre, so the pointer moves on even
      // when the centre is left out.
      forEachPixelOfDisc(radius_, [&](int64_t column, int64_t row) {
        const float weight = loadElement(spatialWeight++);
        if (column != 0 || row != 0) function(column, row, weight);
      });
      return;
    }
    // `four` is the first of two steps with the same distance. The loops give the order of
    // addFour() in filterStrip: both steps forwards, then both backwards.
    for (int four = radius_ == 2 ? 0 : 4; four < 6; four += 2) {
      const float weight = loadElement(spatialWeight++);
      for (int direction : {1, -1}) {
        for (int i : {four, four + 1}) {
          function(steps[i].column * direction, steps[i].row * direction, weight);
        }
      }
    }
  }

  // In larger discs, there is a step to each pixel after the centre; the same steps backwards lead
  // to those before it. The weights of a step are kept in a ring buffer. It has one row more than
  // the step leads down, rounded up to a power of two.
  struct DiscStep {
    int column, row;
    float spatialWeight;
    float* kept;  // the weight of column 0 in the ring buffer's first row
  };

  void filterDisc(Image<const T> window, Image<T> dst, const Region& region,
                  ByteRounding rounding) const {
    // Half of the 148 neighbours of the largest disc are forward steps, hence 74. All rings share
    // the one buffer of 64 KiB, so larger discs get narrower strips.
    constexpr int64_t keptFloats = 16 * 1024, maxSteps = 74;
    alignas(32) float kept[keptFloats];
    DiscStep discSteps[maxSteps];
    int stepCount = 0;
    int64_t ringRows = 0;
    const float* spatialWeight = spatialWeights_;
    forEachPixelOfDisc(radius_, [&](int64_t column, int64_t row) {
      const float weight = loadElement(spatialWeight++);
      // Only pixels after the centre become steps. The weight has been read before this test,
      // which keeps the table in step with the pixels.
      if (row < 0 || (row == 0 && column <= 0)) return;
      discSteps[stepCount++] = {static_cast<int>(column), static_cast<int>(row), weight, nullptr};
      ringRows += ringMask(row) + 1;
    });
    // For radius 7, the rings have 361 rows in total. 16384 / 361 is 45, rounded down to a
    // multiple of 8: 40 floats per row.
    const int64_t pitch = keptFloats / ringRows / count * count;
    float* ring = kept;
    for (int i = 0; i < stepCount; ++i) {
      // A step to the right has weights for columns from -column on, so its column 0 is moved
      // right by that much. Steps to the left start at 0 and extend past the strip's width
      // instead.
      discSteps[i].kept = ring + std::max(0, discSteps[i].column);
      ring += (ringMask(discSteps[i].row) + 1) * pitch;
    }
    // A row holds the strip's width plus up to `radius_` further weights, so these are subtracted
    // from the pitch. Rounding down fits full strips to the wide blocks of filterStrip. For radius
    // 7, (40 - 7) becomes 32.
    const int64_t stripWidth = (pitch - radius_) / (blocksAtOnce * count) * (blocksAtOnce * count);
    forEachStrip(stripWidth, window, dst, region, [&](auto source, auto results, auto strip) {
      filterStrip(source, results, strip, rounding, discSteps, stepCount, pitch);
    });
  }

  // One less than the number of rows in a ring. A step of 5 rows has a ring of 8: the weights of
  // row y - 5 are read at row y and not overwritten before row y + 3. The largest mask suffices
  // for steps of up to 7 rows.
  static constexpr int64_t ringMask(int64_t row) {
    return row == 0 ? 0 : row == 1 ? 1 : row <= 3 ? 3 : 7;
  }
  // Sums take one register per channel and one for the weights. Both choices keep eight registers
  // of sums: 4 * 2 for one channel and 2 * 4 for three.
  static constexpr int blocksAtOnce = channels == 1 ? 4 : 2;

  void filterStrip(const Image<const T>& window, const Image<T>& dst, const Region& region,
                   ByteRounding rounding, const DiscStep* discSteps, int stepCount,
                   int64_t pitch) const {
    // The mask also maps the negative rows that are weighed before the first result row.
    const auto weightsOf = [=](const DiscStep& step, int64_t y) {
      return step.kept + (y & ringMask(step.row)) * pitch;
    };
    const auto weighRow = [&](const DiscStep& step, int64_t y) {
      weigh(window, region.width, y, step.column, step.row, step.spatialWeight, weightsOf(step, y));
    };
    for (int i = 0; i < stepCount; ++i) {
      for (int64_t y = -discSteps[i].row; y < 0; ++y) weighRow(discSteps[i], y);
    }
    for (int64_t y = 0; y < region.height; ++y) {
      for (int i = 0; i < stepCount; ++i) weighRow(discSteps[i], y);
      const auto filterBlocks = [&]<int blocks>(std::integral_constant<int, blocks>, int64_t x) {
        Sum sums[blocks];
        for (int i = 0; i < blocks; ++i) sums[i].pixels = pixelsAt(window, x + i * count, y);
        const auto add = [&](int64_t column, int64_t row, const float* weights) NUQI_INLINE_LAMBDA {
          const T* const first = firstAt(window, x + column, y + row);
#pragma GCC unroll 4  // otherwise, clang keeps the sums in memory
          for (int i = 0; i < blocks; ++i) {
            sums[i].add(loadPixels<channels>(first + i * count * channels),
                        _mm256_loadu_ps(weights + x + i * count));
          }
        };
        // The steps in reverse, each taken backwards, give the pixels before the centre in row
        // order: the last step leads down to the disc's lowest pixel, its opposite is the topmost.
        // Together with the forward loop below, this is the order of forEachNeighbour.
        for (int i = stepCount - 1; i >= 0; --i) {
          const DiscStep& step = discSteps[i];
          // The pair starts at the neighbour, so its weight is in the ring's row for y - step.row,
          // shifted left by the step's columns.
          add(-step.column, -step.row, weightsOf(step, y - step.row) - step.column);
        }
        for (int i = 0; i < stepCount; ++i) {
          const DiscStep& step = discSteps[i];
          add(step.column, step.row, weightsOf(step, y));
        }
        for (int i = 0; i < blocks; ++i) {
          store(sums[i].pixels, sums[i].weights, dst.row(y) + (x + i * count) * channels, count,
                rounding);
        }
      };
      int64_t x = 0;
      for (; x + blocksAtOnce * count <= region.width; x += blocksAtOnce * count) {
        filterBlocks(std::integral_constant<int, blocksAtOnce>{}, x);
      }
      // The remaining pixels are filtered one register at a time, the last one moved left to end
      // at the strip's edge.
      for (; x < region.width; x += count) {
        filterBlocks(std::integral_constant<int, 1>{}, std::min(x, region.width - count));
      }
    }
  }

  // Looks up eight range weights. Their indices are packed into two words, as integers of 8 or 16
  // bits. Separate loads are faster than a gather.
  template <typename Index>
  NUQI_INLINE __m256 weightsAt(uint64_t first, uint64_t second) const {
    // With 8-bit indices, the first word holds all eight and the second is unused. With 16 bits,
    // each word holds four: index 5 is in bits 16 to 31 of the second word.
    const auto weight = [&](int i) NUQI_INLINE_LAMBDA {
      constexpr int bits = 8 * sizeof(Index), half = 64 / bits;
      const uint64_t indices = i < half ? first : second;
      return loadElement(rangeWeights_ + static_cast<Index>(indices >> (i % half * bits)));
    };
    return _mm256_setr_ps(
        weight(0), weight(1), weight(2), weight(3), weight(4), weight(5), weight(6), weight(7));
  }

  // The range weights between eight pixels and eight others.
  NUQI_INLINE __m256 weightBetween(const T* a, const T* b) const {
    // For single bytes, the larger minus the smaller value is the absolute difference, which fits
    // in a byte. This avoids the conversion to floats and back.
    if constexpr (isByte && channels == 1) {
      const __m128i first = _mm_loadu_si64(a), second = _mm_loadu_si64(b);
      const __m128i difference =
          _mm_sub_epi8(_mm_max_epu8(first, second), _mm_min_epu8(first, second));
      return weightsAt<uint8_t>(static_cast<uint64_t>(_mm_cvtsi128_si64(difference)), 0);
    } else {
      return rangeWeight(loadPixels<channels>(a), loadPixels<channels>(b));
    }
  }
  NUQI_INLINE __m256 rangeWeight(const Pixels<channels>& a, const Pixels<channels>& b) const {
    const auto difference = [&](int c) NUQI_INLINE_LAMBDA {
      // Clearing the sign bit gives the absolute value.
      return _mm256_andnot_ps(_mm256_set1_ps(-0.0f), a.planes[c] - b.planes[c]);
    };
    __m256 distance = difference(0);
    if constexpr (channels == 3) {
      distance = distance + difference(1) + difference(2);
    }
    if constexpr (isByte) {
      // The distance is a sum of whole numbers up to 3 * 255 = 765, which floats hold exactly, so
      // truncation loses nothing. It needs 16-bit indices. The pixels (10, 20, 30) and (13, 18,
      // 30) have the distance 3 + 2 + 0 = 5.
      const __m256i indices = _mm256_cvttps_epi32(distance);
      const __m128i packed =
          _mm_packus_epi32(_mm256_castsi256_si128(indices), _mm256_extracti128_si256(indices, 1));
      return weightsAt<uint16_t>(static_cast<uint64_t>(_mm_cvtsi128_si64(packed)),
                                 static_cast<uint64_t>(_mm_extract_epi64(packed, 1)));
    } else {
      return gaussians(distance * distance * _mm256_set1_ps(loadElement(rangeWeights_)));
    }
  }

  NUQI_INLINE static void store(const Pixels<channels>& sum, __m256 weights, T* dst, int64_t pixels,
                                ByteRounding rounding) {
    alignas(32) T planes[channels][count];
    const __m256 half = _mm256_set1_ps(0.5f);
    const __m256 reciprocal = _mm256_set1_ps(1) / weights;
    for (int c = 0; c < channels; ++c) {
      const __m256 mean = sum.planes[c] / weights;
      if constexpr (!isByte) {
        toRegister(mean).store(planes[c]);
      } else if (rounding == ByteRounding::Current) {
        // This conversion follows the thread's rounding mode. In the default mode, 2.5 becomes 2,
        // whereas the branch below turns it into 3.
        storeAsBytes(_mm256_cvtps_epi32(mean), planes[c]);
      } else {
        // Means of bytes aren't negative, so adding a half and truncating rounds halves up. The
        // two formulas round differently in between and can disagree close to a half, so they
        // aren't interchangeable.
        const __m256 raised = channels == 1 ? mean + half : fma(sum.planes[c], reciprocal, half);
        storeAsBytes(_mm256_cvttps_epi32(raised), planes[c]);
      }
    }
    // Only `pixels` results are written, so memory to the right of a narrow region stays
    // untouched.
    if constexpr (channels == 1) {
      copyBytes(dst, planes, static_cast<size_t>(pixels) * sizeof(T));
    } else {
      for (int64_t x = 0; x < pixels; ++x) {
        for (int c = 0; c < channels; ++c) storeElement(dst + x * channels + c, planes[c][x]);
      }
    }
  }
  NUQI_INLINE static void storeAsBytes(__m256i values, uint8_t* bytes) {
    // Both packing steps saturate, so values outside 0 to 255 are clamped. Packing the halves in
    // this order keeps the pixels in order.
    const __m128i words =
        _mm_packs_epi32(_mm256_castsi256_si128(values), _mm256_extracti128_si256(values, 1));
    _mm_storeu_si64(bytes, _mm_packus_epi16(words, words));
  }

  // Both tables are borrowed and must outlive the filter. For floats, only the first element of
  // this one is read.
  const float* rangeWeights_;
  const float* spatialWeights_;
  int64_t radius_;
};

}  // namespace

// The filter object holds just two pointers and the radius, so making one for each part costs next
// to nothing.
template <typename T, int channels>
void filterBilateralPart(const BilateralWeights& weights, Image<const T> window, Image<T> dst,
                         const Region& region, ByteRounding rounding) {
  BilateralFilter<T, channels>(weights).filter(window, dst, region, rounding);
}

// The template is defined in this file, so other files can only link to the combinations
// instantiated here. The kernels treat channel counts other than 1 as 3.
#define KERNEL(T, channels)                       \
  template void filterBilateralPart<T, channels>( \
      const BilateralWeights&, Image<const T>, Image<T>, const Region&, ByteRounding);
KERNEL(uint8_t, 1)
KERNEL(uint8_t, 3)
KERNEL(float, 1)
KERNEL(float, 3)

}  // namespace nuqi
