// Affine warps that take the nearest pixel of the source. Pixels are moved as bits.
#include <nuqi/warp_affine.h>

#include <cstring>
#include <optional>

#include "resize/nearest.h"
#include "warp/upright.h"

namespace nuqi::warp {
namespace {

// Offsets within most images fit into 32 bits, and are then computed eight at a time.
template <int pixelBytes, bool isInside, bool isNear>
void copyPixels(const Tile& tile, const PointBlock& block) {
  const auto [width, height] = tile.spec.srcSize;
  const auto [src, step] = tile.src;
  alignas(32) int32_t first[8], second[8];
  const auto copyEight = [&, width = width, height = height, src = src, step = step](
                             const double* x, const double* y, char* dst,
                             int32_t left) NUQI_INLINE_LAMBDA {
    // A point between two pixels belongs to the second, as 0.5 was added to all.
    const auto nearest = [=](const double* places, int32_t last) NUQI_INLINE_LAMBDA {
      return limit(Coordinates(places, left, isInside).truncated(), 0, last);
    };
    const __m256i column = nearest(x, width - 1);
    const __m256i row = nearest(y, height - 1);
    if constexpr (isNear) {
      const __m256i rowOffset = _mm256_mullo_epi32(row, _mm256_set1_epi32(static_cast<int>(step)));
      const __m256i offset =
          _mm256_add_epi32(rowOffset, _mm256_mullo_epi32(column, _mm256_set1_epi32(pixelBytes)));
      _mm256_store_si256(reinterpret_cast<__m256i*>(first), offset);
    } else {
      _mm256_store_si256(reinterpret_cast<__m256i*>(first), column);
      _mm256_store_si256(reinterpret_cast<__m256i*>(second), row);
    }
    const auto copy = [&](int k) NUQI_INLINE_LAMBDA {
      const int64_t offset = isNear ? first[k] : second[k] * step + int64_t{first[k]} * pixelBytes;
      std::memcpy(dst + k * pixelBytes, src + offset, pixelBytes);
    };
    if (left >= 8) {
#pragma GCC unroll 8
      for (int k = 0; k < 8; ++k) copy(k);
    } else {
      for (int k = 0; k < left; ++k) copy(k);
    }
  };
  // What writing to the destination can't change.
  const auto [x, y, results, count, sideBySide, groups] = block;
  for (int32_t i = 0; i * sideBySide < count; ++i) {
    const double *const partX = x + groups[i].points, *const partY = y + groups[i].points;
    char* dst = results + groups[i].results;
    for (int32_t k = 0; k < sideBySide; k += 8, dst += 8 * pixelBytes) {
      copyEight(partX + k, partY + k, dst, sideBySide - k);
    }
  }
}

// Copies rows of warps that don't turn.
template <int pixelBytes>
class NearestColumns {
 public:
  explicit NearestColumns(const Tile& tile) : tile_(tile) {}

  void add(int32_t first, const double* x, int32_t count) {
    for (int32_t i = 0; i < count; i += 8) {
      const __m256i columns = Coordinates(x + i, count - i, true).truncated();
      Register<int32_t>{limit(columns, 0, tile_.spec.srcSize.width - 1)}.store(
          columns_ + first + i);
    }
  }
  void finish(int32_t count) {
    rowAbove_ = -1;
    areNeighbours_ = areNeighbours(columns_, count);
    if constexpr (pixelBytes <= 4) {
      // For a few rows, finding the bytes takes longer than to copy all pixels one by one.
      const int64_t rows = tile_.spec.inner.rows.within(tile_.rows).count();
      const bool isWorthIt =
          !areNeighbours_ && rows >= 4 * pixelBytes && std::is_sorted(columns_, columns_ + count);
      BufferAreas areas(places_);
      bytes_.emplace(columns_, 0, count, areas, isWorthIt ? sizeof places_ : 0);
    }
  }

  void draw(double place, char* dst, int32_t count) {
    // Places beyond all integers become the lowest one, as in other warps.
    const int32_t row =
        std::clamp(_mm_cvttsd_si32(_mm_set_sd(place)), 0, tile_.spec.srcSize.height - 1);
    const char* const src = tile_.src.row(row);
    if (row == rowAbove_) {
      ownMemCopyRow(dst - tile_.dst.step, dst, int64_t{count} * pixelBytes);
    } else if (areNeighbours_) {
      ownMemCopyRow(src + int64_t{columns_[0]} * pixelBytes, dst, int64_t{count} * pixelBytes);
    } else {
      pickPixels(src, dst, count);
    }
    rowAbove_ = row;
  }

 private:
  void pickPixels(const char* src, char* dst, int32_t count) const {
    if constexpr (pixelBytes <= 4) {
      if (bytes_->isUsable()) return resize::pickBytes(*bytes_, src, dst);
    }
    const int32_t* const columns = columns_;
#pragma GCC unroll 8
    for (int64_t i = 0; i < count; ++i) {
      std::memcpy(dst + i * pixelBytes, src + int64_t{columns[i]} * pixelBytes, pixelBytes);
    }
  }

  const Tile& tile_;
  int32_t columns_[stripColumns];
  bool areNeighbours_;
  int32_t rowAbove_;
  std::optional<resize::ByteTaps<pixelBytes, 1>> bytes_;
  alignas(int32_t) char places_[pixelBytes <= 4 ? stripColumns * pixelBytes * 5 / 4 + 40 : 1];
};

template <typename T, int channels>
NuqStatus drawNearest(const Tile& tile) {
  constexpr int pixelBytes = channels * sizeof(T);
  constexpr int inside = pixelBytes < 24 ? 8 : 4;
  constexpr int ends = std::is_same_v<T, double> && channels == 1 ? 4 : 2;
  const Reach reach = reachOf(tile.spec.border);
  const auto [width, height] = tile.spec.srcSize;
  const bool isNear = std::abs(tile.src.step) <= (INT32_MAX - int64_t{width} * pixelBytes) / height;
  const auto isRounded = [](const Run& run) { return run.place == Run::Left; };
  AffinePoints points(tile.spec, reach, {inside, PointSums::Pair}, ends, isRounded, 0.5);
  const auto draw = [&](const Run& run, const PointBlock& block) {
    const auto copy = !run.isInside() ? copyPixels<pixelBytes, false, false>
                      : isNear        ? copyPixels<pixelBytes, true, true>
                                      : copyPixels<pixelBytes, true, false>;
    copy(tile, block);
  };
  const int64_t drawn =
      isUpright(tile) ? drawUpright<NearestColumns<pixelBytes>>(tile, reach, points) : 0;
  if (drawn == tile.columns.count() * tile.rows.count()) return nuqOk;
  return drawPoints(tile, reach, std::move(points), /*areNearest=*/true, draw, drawn > 0);
}

}  // namespace
}  // namespace nuqi::warp

using namespace nuqi;
using namespace nuqi::warp;

#define NEAREST(code, T, n, tellsOutside) \
  NUQI_WARP_AFFINE(Nearest, code, T, n, tellsOutside, (drawNearest<T, n>))
NUQI_WARP_AFFINE_LAYOUTS(NEAREST, 8u, uint8_t, false)
NUQI_WARP_AFFINE_LAYOUTS(NEAREST, 16u, uint16_t, false)
NUQI_WARP_AFFINE_LAYOUTS(NEAREST, 16s, int16_t, false)
NUQI_WARP_AFFINE_LAYOUTS(NEAREST, 32f, float, false)
NUQI_WARP_AFFINE_LAYOUTS(NEAREST, 64f, double, false)
