// Affine warps that take the nearest pixel of the source. Pixels are moved as bits.
#include <nuqi/warp_affine.h>

#include <cstring>

#include "warp/affine_points.h"

namespace nuqi::warp {
namespace {

// Where the source pixels of some results lie. A point between two pixels belongs to the second,
// one outside the source to its edge: 0.5 was added to all of them.
class Offsets {
 public:
  Offsets(const Tile& tile)
      : last_{tile.spec.srcSize.width - 1, tile.spec.srcSize.height - 1},
        step_(tile.src.step),
        pixelBytes_(tile.pixelBytes) {}

  // Distances may be infinite, and points no numbers; these take the first pixel.
  void find(const PointBlock& points, int32_t count) {
    // The order of operands matters: _mm256_max_pd returns its second one if either is no number,
    // which makes such a point 0. Limiting comes before the conversion, since large values don't
    // fit 32 bits.
    const auto limited = [](const double* coordinate, int32_t last) {
      const __m256d value = _mm256_max_pd(_mm256_load_pd(coordinate), _mm256_setzero_pd());
      // Cutting off rounds to the nearest pixel because 0.5 is already in: 2.5 arrives as 3.0 and
      // gives 3, 2.25 arrives as 2.75 and gives 2.
      return _mm256_cvttpd_epi32(_mm256_min_pd(value, _mm256_set1_pd(last)));
    };
    // AVX2 has no product of 64-bit numbers, so the step is multiplied in two halves and the sum
    // wraps around. That serves negative steps too: -512 times row 3 comes out as -1536.
    const __m256i lowStep = _mm256_set1_epi64x(step_ & 0xFFFFFFFF);
    const __m256i highStep = _mm256_set1_epi64x(step_ >> 32);
    // Goes in fours, so up to three offsets beyond count are computed as well. They stay within
    // the arrays, whose size is a multiple of 4, and copy doesn't use them.
    for (int32_t i = 0; i < count; i += 4) {
      const __m256i x = _mm256_cvtepi32_epi64(limited(points.x + i, last_.x));
      const __m256i y = _mm256_cvtepi32_epi64(limited(points.y + i, last_.y));
      const __m256i high = _mm256_slli_epi64(_mm256_mul_epu32(y, highStep), 32);
      const __m256i row = _mm256_add_epi64(_mm256_mul_epu32(y, lowStep), high);
      const __m256i column = _mm256_mul_epu32(x, _mm256_set1_epi64x(pixelBytes_));
      // Row 2 and column 5 of 4-byte pixels with a step of 512 give 1024 + 20 = 1044.
      _mm256_store_si256(reinterpret_cast<__m256i*>(bytes + i), _mm256_add_epi64(row, column));
    }
  }

  // Distances from the first pixel of the source, overwritten by each call of find.
  alignas(32) int64_t bytes[PointBlock::size];

 private:
  NuqPoint last_;
  int64_t step_;
  int32_t pixelBytes_;
};

template <typename T, int channels>
NuqStatus drawNearest(const Tile& tile) {
  constexpr int pixelBytes = channels * sizeof(T);
  // Only three or four doubles, 24 and 32 bytes, get groups of 4 here.
  constexpr int inside = pixelBytes < 24 ? 8 : 4;
  constexpr int ends = std::is_same_v<T, double> && channels == 1 ? 4 : 2;
  const BorderWord border = tile.spec.border;
  const Reach reach = border.isAllInMemory() || border.is(nuqBorderTransparent) ? Reach::Inner
                      : border.is(nuqBorderConstant)                            ? Reach::Outer
                                                                                : Reach::Tile;
  Offsets offsets(tile);
  return drawRuns(tile, reach, AffinePoints(tile.spec), [&](const Run& run, const auto& points) {
    // Moves on through all blocks of a run. Since copy ignores the block's place, blocks have to
    // come in order from the left.
    char* dst = tile.at(run.x, run.y);
    const auto copy = [&](const PointBlock& block, int32_t, int32_t count) {
      offsets.find(block, count);
#pragma GCC unroll 8
      for (int32_t i = 0; i < count; ++i, dst += pixelBytes) {
        std::memcpy(dst, tile.src.pixels + offsets.bytes[i], pixelBytes);
      }
    };
    // Group sizes and starts decide how sums are rounded, and so which pixel a point in the middle
    // of two takes. Changing a branch changes results, not just speed.
    if (run.isInside()) {
      points.template forEachBlock<inside, Start::Pair>(run, 0.5, copy);
    } else if (run.place == Run::Left && reach == Reach::Tile) {
      points.template forEachBlock<ends, Start::Sum>(run, 0.5, copy);
    } else {
      points.template forEachBlock<ends, Start::Single>(run, 0.5, copy);
    }
  });
}

}  // namespace
}  // namespace nuqi::warp

using namespace nuqi;
using namespace nuqi::warp;

// Defines two entry points, with 32-bit and with 64-bit steps and sizes, that share one
// drawNearest.
#define WARP(code, T, n)                                                                           \
  NuqStatus nuqiWarpAffineNearest_##code##_C##n##R(                                                \
      const T* src, int32_t srcStep, T* dst, int32_t dstStep, NuqPoint dstOffset, NuqSize dstSize, \
      const void* spec, void* buffer) {                                                            \
    return warpAffine({src, srcStep, dst, dstStep, dstOffset, dstSize, spec, buffer},              \
                      {nuqInterNearest, nuqDataType##code, n}, drawNearest<T, n>);                 \
  }                                                                                                \
  NuqStatus nuqiWarpAffineNearest_##code##_C##n##R_L(                                              \
      const T* src, int64_t srcStep, T* dst, int64_t dstStep, const NuqPointL* dstOffset,          \
      const NuqSizeL* dstSize, const void* spec, void* buffer) {                                   \
    return warpAffine({src, srcStep, dst, dstStep, dstOffset, dstSize, spec, buffer},              \
                      {nuqInterNearest, nuqDataType##code, n}, drawNearest<T, n>);                 \
  }
#define LAYOUTS(code, T) \
  WARP(code, T, 1)       \
  WARP(code, T, 3)       \
  WARP(code, T, 4)
LAYOUTS(8u, uint8_t)
LAYOUTS(16u, uint16_t)
LAYOUTS(16s, int16_t)
LAYOUTS(32f, float)
LAYOUTS(64f, double)
