// Weighted means. The order of the operations affects the results, so it must not change.
#include "compare/threshold_adaptive.h"

namespace nuqi::adaptive {
namespace {

// Weighted means under masks of a fixed radius, or of any radius if fixedRadius is 0. Pixels or
// sums at the same distance from the centre are added before they are weighted.
template <int fixedRadius>
class GaussMeans {
 public:
  GaussMeans(const Call& call, const Areas& areas)
      : call_(call),
        weights_(call.weights),
        delta_(_mm256_set1_ps(deltaOf(call))),
        window_(call, areas),
        columnMeans_(areas.columnMeans) {}

  void threshold() {
    for (int64_t y = -radius(); y < radius(); ++y) enter(y);
    for (int64_t y = 0; y < call_.region.height; ++y) {
      enter(y + radius());
      const Columns inside = call_.rowsFirstAt(y);
      rowsFirst(y, inside.withWholeBlock());
      columnsFirst(y, {0, inside.begin});
      columnsFirst(y, {inside.end, call_.region.width});
    }
  }

 private:
  // Keeps rounding errors from lifting the pixels of a uniform area above their own mean. Each of
  // the two weighted sums rounds as often as the mask is wide, by up to 2^-17 each time. The 8
  // allows for the rounding of the weights.
  static float deltaOf(const Call& call) {
    return call.delta == 0 ? static_cast<float>(call.mask + 8) * -0x1p-16f : call.delta;
  }

  NUQI_INLINE static __m256 loadFloats(const char* floats) {
    return Register<float>::load(floats).floats();
  }
  NUQI_INLINE static __m256 pixelsAt(const uint8_t* pixels) {
    return lanes::load<float>(pixels).floats();
  }
  NUQI_INLINE static __m256 pairAt(const uint8_t* a, const uint8_t* b) {
    return toFloats(lanes::load<int32_t>(a) + lanes::load<int32_t>(b));
  }
  NUQI_INLINE Register<int32_t> isAbove(int64_t x, __m256 level) const {
    const __m256 pixels = pixelsAt(window_.pixels(radius()) + radius() + x);
    return {_mm256_castps_si256(_mm256_cmp_ps(pixels, level, _CMP_GT_OQ))};
  }

  NUQI_INLINE int64_t radius() const { return fixedRadius > 0 ? fixedRadius : call_.radius(); }

  NUQI_INLINE __m256 weightAt(int64_t distance) const {
    return _mm256_set1_ps(weights_[radius() - distance]);
  }
  template <typename PairAt>
  NUQI_INLINE __m256 addPairs(__m256 sum, PairAt pairAt) const {
    for (int64_t distance = radius(); distance > 0; --distance) {
      sum = fma(weightAt(distance), pairAt(distance), sum);
    }
    return sum;
  }

  void enter(int64_t y) {
    window_.enter(y);
    if (!call_.hasRowsFirst()) return;
    const uint8_t* const pixels = window_.pixels(call_.mask - 1) + radius();
    char* const sums = window_.sums(call_.mask - 1);
    for (int64_t x = 0; x < call_.region.width; x += block) {
      toRegister(rowMean(pixels + x)).store(sums + 4 * x);
    }
  }

  NUQI_INLINE __m256 rowMean(const uint8_t* pixels) const {
    const __m256 centre = pixelsAt(pixels);
    const auto pair = [=](int64_t distance) NUQI_INLINE_LAMBDA {
      return pairAt(pixels - distance, pixels + distance);
    };
    if (radius() == 1) return addPairs(weightAt(0) * centre, pair);
    if (radius() == 2) {
      const __m256 inner = fma(weightAt(0), centre, weightAt(1) * pair(1));
      return fma(weightAt(2), pair(2), inner);
    }
    if (call_.isWide()) {
      return fma(weightAt(0), centre, addPairs(_mm256_setzero_ps(), pair));
    }
    return addSingly(_mm256_setzero_ps(), [=, this](int64_t i) NUQI_INLINE_LAMBDA {
      return pixelsAt(pixels - radius() + i);
    });
  }

  // Weights pixels or sums one by one: the order for masks above 5 x 5 in narrow regions.
  template <typename ValueAt>
  NUQI_INLINE __m256 addSingly(__m256 sum, ValueAt valueAt) const {
    for (int64_t i = 0; i < call_.mask; ++i) {
      sum = fma(_mm256_set1_ps(weights_[i]), valueAt(i), sum);
    }
    return sum;
  }

  void rowsFirst(int64_t y, Columns columns) {
    writeResults(call_, y, columns, [&](int64_t x) NUQI_INLINE_LAMBDA {
      const auto meanAt = [&](int64_t row) NUQI_INLINE_LAMBDA {
        return loadFloats(window_.sums(row) + 4 * x);
      };
      const auto pair = [&](int64_t distance) NUQI_INLINE_LAMBDA {
        return meanAt(radius() - distance) + meanAt(radius() + distance);
      };
      const __m256 centre = meanAt(radius());
      if (radius() <= 2) {
        return isAbove(x, addPairs(_mm256_fmsub_ps(weightAt(0), centre, delta_), pair));
      }
      if (call_.isWide()) {
        const __m256 mean = fma(weightAt(0), centre, addPairs(_mm256_setzero_ps(), pair));
        return isAbove(x, mean - delta_);
      }
      return isAbove(x, addSingly(_mm256_setzero_ps() - delta_, meanAt));
    });
  }

  void columnsFirst(int64_t y, Columns columns) {
    if (columns.begin >= columns.end) return;
    // The means of columns, starting one radius to the left, and some more for the last block.
    const int64_t end = columns.end + 2 * radius() + block - 1;
    for (int64_t x = columns.withWholeBlock().begin; x < end; x += block) {
      const auto pixelsOf = [&](int64_t row) NUQI_INLINE_LAMBDA { return window_.pixels(row) + x; };
      const __m256 mean = addPairs(
          weightAt(0) * pixelsAt(pixelsOf(radius())), [&](int64_t distance) NUQI_INLINE_LAMBDA {
            return pairAt(pixelsOf(radius() - distance), pixelsOf(radius() + distance));
          });
      toRegister(mean).store(columnMeans_ + 4 * x);
    }
    writeResults(call_, y, columns, [&](int64_t x) NUQI_INLINE_LAMBDA {
      const char* const centre = columnMeans_ + 4 * (x + radius());
      return isAbove(x, addPairs(_mm256_fmsub_ps(weightAt(0), loadFloats(centre), delta_),
                                 [=](int64_t distance) NUQI_INLINE_LAMBDA {
                                   return loadFloats(centre - 4 * distance) +
                                          loadFloats(centre + 4 * distance);
                                 }));
    });
  }

  const Call& call_;
  const float* weights_;
  __m256 delta_;
  Window window_;
  char* columnMeans_;
};

}  // namespace

void thresholdGauss(const Call& call) {
  BufferAreas buffer(call.buffer);
  const Areas areas(buffer, call);
  switch (call.radius()) {
    case 1:
      return GaussMeans<1>(call, areas).threshold();
    case 2:
      return GaussMeans<2>(call, areas).threshold();
    case 3:
      return GaussMeans<3>(call, areas).threshold();
    default:
      return GaussMeans<0>(call, areas).threshold();
  }
}

}  // namespace nuqi::adaptive
