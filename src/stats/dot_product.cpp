// The dot products of two images, channel by channel.
#include <nuqi/dot_product.h>

#include <cmath>

#include "core/convert_loop.h"
#include "stats/float_sums.h"
#include "stats/integer_sums.h"

namespace nuqi {
namespace {

struct OfProducts {
  template <typename T>
  static NUQI_INLINE auto terms(Register<T> a, Register<T> b) {
    return std::array{Factors<T>(a, b)};
  }
};

// Products of 8- and 16-bit integers are summed exactly in blocks of this many pixels, in every
// layout. Only the sums of the blocks are added as doubles.
template <typename T>
constexpr int64_t blockPixels = std::is_same_v<T, uint8_t>    ? 33025
                                : std::is_same_v<T, uint16_t> ? 2147549185
                                                              : (int64_t{1} << 33) - 1;

template <Layout layout, typename T>
auto addInBlocks(const Region& region, const Image<const T>& src1, const Image<const T>& src2) {
  std::array<double, elementsOf(layout)> sums{};
  const int64_t width = std::min(region.width, blockPixels<T>);
  const int64_t height = blockPixels<T> / width;
  for (int64_t y = 0; y < region.height; y += height) {
    for (int64_t x = 0; x < region.width; x += width) {
      const auto blockOf = [&](const Image<const T>& src) {
        return Image<const T>{src.row(y) + x * elementsOf(layout), src.step};
      };
      const Region block(std::min(width, region.width - x), std::min(height, region.height - y));
      const auto products =
          sumExactly<OfProducts, ProductSums, layout>(block, blockOf(src1), blockOf(src2))[0];
      for (size_t c = 0; c < sums.size(); ++c) {
        sums[c] += static_cast<double>(static_cast<int64_t>(products[c]));
      }
    }
  }
  return sums;
}

// The first elements of a 32-bit type, at most four, as doubles. Zeros replace missing ones.
template <typename T>
NUQI_INLINE __m256d loadDoubles(const T* elements, int64_t count) {
  const auto* const floats = reinterpret_cast<const float*>(elements);
  const __m128 bits =
      count >= 4 ? floats::load<__m128>(floats) : floats::loadFirst<__m128>(floats, count);
  if constexpr (std::is_same_v<T, uint32_t>) {
    // The integer becomes the lower half of the mantissa of 2^52.
    const __m256d start = _mm256_set1_pd(0x1p52);
    const __m256i wide = _mm256_cvtepu32_epi64(_mm_castps_si128(bits));
    return _mm256_or_pd(_mm256_castsi256_pd(wide), start) - start;
  } else {
    return lanes::widen<double, T>(_mm256_castsi128_si256(_mm_castps_si128(bits))).doubles();
  }
}

// Products of 32-bit elements go to the lanes in turn. Each row starts with the first lane.
template <Layout layout, typename T>
auto addInLanes(const Region& region, const Image<const T>& src1, const Image<const T>& src2) {
  constexpr int channels = elementsOf(layout), lanes = layout == Layout::C3 ? 12 : 8;
  __m256d sums[lanes / 4] = {};
  const int64_t count = region.width * channels;
  for (int64_t y = 0; y < region.height; ++y) {
    const T *const a = src1.row(y), *const b = src2.row(y);
    for (int64_t x = 0; x < count; x += lanes) {
      for (int i = 0; i < lanes; i += 4) {
        const int64_t left = count - x - i;
        sums[i / 4] = fma(loadDoubles(a + x + i, left), loadDoubles(b + x + i, left), sums[i / 4]);
      }
    }
  }
  std::array<double, lanes> byLane;
  std::memcpy(byLane.data(), sums, sizeof byLane);
  foldLanes<channels>(byLane, std::plus<double>());
  std::array<double, channels> results;
  std::copy_n(byLane.begin(), channels, results.begin());
  return results;
}

// AC4: the products of each colour channel are added one after the other.
template <typename T>
auto addInOrder(const Region& region, const Image<const T>& src1, const Image<const T>& src2) {
  std::array<double, 4> sums{};
  int64_t first = 0;
  if constexpr (sizeof(T) < 4) {
    // Sums up to 2^53 are exact in any order, so a faster loop can compute them. It leaves out the
    // last column, whose last alpha may lie beyond the image.
    const double pixels = static_cast<double>(region.width) * static_cast<double>(region.height);
    if (region.width > 1 && pixels * (sizeof(T) == 1 ? 0x1p16 : 0x1p32) <= 0x1p53) {
      first = region.width - 1;
      sums = addInBlocks<Layout::C4>({first, region.height}, src1, src2);
    }
  }
  for (int64_t y = 0; y < region.height; ++y) {
    for (int64_t x = first; x < region.width; ++x) {
      const T *const a = src1.row(y) + 4 * x, *const b = src2.row(y) + 4 * x;
      for (int c = 0; c < 3; ++c) {
        const auto factor = static_cast<double>(loadElement(a + c));
        sums[c] = std::fma(factor, static_cast<double>(loadElement(b + c)), sums[c]);
      }
    }
  }
  return sums;
}

template <Layout layout, typename T>
NuqStatus dotProduct(const Image<const T>& src1, const Image<const T>& src2, const Region& region,
                     double* results) {
  if (NuqStatus status = firstError(notNull(src1.pixels, src2.pixels, results), notEmpty(region))) {
    return status;
  }
  if (src1.step == 0 || src2.step == 0) return nuqErrSize;
  const auto sums = [&] {
    if constexpr (layout == Layout::AC4) {
      return addInOrder(region, src1, src2);
    } else if constexpr (sizeof(T) < 4) {
      return addInBlocks<layout>(region, withRoundedSteps(src1), withRoundedSteps(src2));
    } else {
      return addInLanes<layout>(region, withRoundedSteps(src1), withRoundedSteps(src2));
    }
  }();
  for (int c = 0; c < processedChannels(layout); ++c) storeElement(results + c, sums[c]);
  return nuqOk;
}

}  // namespace
}  // namespace nuqi

using namespace nuqi;

#define DOT_PRODUCT(code, T, layout)                                                             \
  NuqStatus nuqiDotProd_##code##64f_##layout##R(const T* src1, int32_t src1Step, const T* src2,  \
                                                int32_t src2Step, NuqSize roiSize, double* dp) { \
    return dotProduct<Layout::layout, T>({src1, src1Step}, {src2, src2Step}, roiSize, dp);       \
  }
#define LAYOUTS(code, T)   \
  DOT_PRODUCT(code, T, C1) \
  DOT_PRODUCT(code, T, C3) \
  DOT_PRODUCT(code, T, C4) \
  DOT_PRODUCT(code, T, AC4)

LAYOUTS(8u, uint8_t)
LAYOUTS(16u, uint16_t)
LAYOUTS(16s, int16_t)
LAYOUTS(32u, uint32_t)
LAYOUTS(32s, int32_t)
LAYOUTS(32f, float)
