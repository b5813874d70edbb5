// Affine warps that copy the nearest pixel of the source, bit for bit.
#include <nuqi/warp_affine.h>

#include <cstring>
#include <optional>

#include "resize/nearest.h"
#include "warp/axis_aligned.h"

namespace nuqi::warp {
namespace {

// In most images, byte offsets fit into 32 bits, and are then computed eight at a time.
template <int pixelBytes, bool isInside, bool hasSmallOffsets>
void copyPixels(const Tile& tile, const PointBlock& block) {
  const auto [width, height] = tile.spec.srcSize;
  const auto [src, step] = tile.src;
  alignas(32) int32_t first[8], second[8];
  // Handles up to eight points. `left` is how many remain in the group and may exceed eight; if it
  // is smaller, just `left` pixels are written.
  const auto copyEight = [&, width = width, height = height, src = src, step = step](
                             const double* x, const double* y, char* dst,
                             int32_t left) NUQI_INLINE_LAMBDA {
    // Truncation finds the nearest pixel, since 0.5 has been added to all coordinates. Ties go to
    // the right or lower pixel.
    const auto nearest = [=](const double* coordinates, int32_t last) NUQI_INLINE_LAMBDA {
      // The limits also apply inside the source. With 640 columns, 640 becomes 639, so no offset
      // leaves the image.
      return limit(Coordinates(coordinates, left, isInside).truncated(), 0, last);
    };
    const __m256i column = nearest(x, width - 1);
    const __m256i row = nearest(y, height - 1);
    if constexpr (hasSmallOffsets) {
      // The low 32 bits of each product suffice, because drawNearest has checked that the largest
      // offset fits.
      const __m256i rowOffset = _mm256_mullo_epi32(row, _mm256_set1_epi32(static_cast<int>(step)));
      const __m256i offset =
          _mm256_add_epi32(rowOffset, _mm256_mullo_epi32(column, _mm256_set1_epi32(pixelBytes)));
      _mm256_store_si256(reinterpret_cast<__m256i*>(first), offset);
    } else {
      // Here `first` holds columns instead of byte offsets, and the multiplication is left to
      // `copy`, which widens them to 64 bits.
      _mm256_store_si256(reinterpret_cast<__m256i*>(first), column);
      _mm256_store_si256(reinterpret_cast<__m256i*>(second), row);
    }
    const auto copy = [&](int k) NUQI_INLINE_LAMBDA {
      const int64_t offset =
          hasSmallOffsets ? first[k] : second[k] * step + int64_t{first[k]} * pixelBytes;
      std::memcpy(dst + k * pixelBytes, src + offset, pixelBytes);
    };
    if (left >= 8) {
#pragma GCC unroll 8
      for (int k = 0; k < 8; ++k) copy(k);
    } else {
      for (int k = 0; k < left; ++k) copy(k);
    }
  };
  // Local copies, which stores to the destination can't alias.
  const auto [x, y, results, count, sideBySide, groups] = block;
  // `count` counts points, not groups: 32 points in groups of 8 are four rounds.
  for (int32_t i = 0; i * sideBySide < count; ++i) {
    // `points` indexes the coordinates, whereas `results` is an offset in bytes.
    const double *const partX = x + groups[i].points, *const partY = y + groups[i].points;
    char* dst = results + groups[i].results;
    // A group of 20 gives `left` = 20, 12 and 4, so the last call copies four pixels.
    for (int32_t k = 0; k < sideBySide; k += 8, dst += 8 * pixelBytes) {
      copyEight(partX + k, partY + k, dst, sideBySide - k);
    }
  }
}

// Draws the rows of axis-aligned warps (warp/axis_aligned.h).
template <int pixelBytes>
class NearestColumns {
 public:
  explicit NearestColumns(const Tile& tile) : tile_(tile) {}

  // Whole registers are stored. Surplus columns at the end are overwritten by the next call or lie
  // past the count given to finish().
  void add(int32_t first, const double* x, int32_t count) {
    for (int32_t i = 0; i < count; i += 8) {
      const __m256i columns = Coordinates(x + i, count - i, true).truncated();
      Register<int32_t>{limit(columns, 0, tile_.spec.srcSize.width - 1)}.store(
          columns_ + first + i);
    }
  }
  void finish(int32_t count) {
    // No row of the new strip is drawn yet. Since draw() clamps rows to 0 or more, -1 matches none
    // of them, and the first row isn't copied from above the strip.
    rowAbove_ = -1;
    areConsecutive_ = areConsecutive(columns_, count);
    if constexpr (pixelBytes <= 4) {
      // For a few rows, preparing shuffles of bytes takes longer than copying all pixels one by
      // one.
      const int64_t rows = tile_.spec.inner.rows.intersection(tile_.rows).count();
      // Pixels of 3 bytes need at least 12 rows. Mirrored warps have descending columns, so they
      // are copied one by one.
      const bool isWorthIt =
          !areConsecutive_ && rows >= 4 * pixelBytes && std::is_sorted(columns_, columns_ + count);
      BufferAreas areas(tapMemory_);
      bytes_.emplace(columns_, 0, count, areas, isWorthIt ? sizeof tapMemory_ : 0);
    }
  }

  // Needs finish() first, and rows from top to bottom with the same count: a source row that
  // repeats is copied from the destination row just above. Enlarging three times picks pixels once
  // and copies twice.
  void draw(double coordinate, char* dst, int32_t count) {
    // Coordinates outside the range of int32_t become its lowest value, as in other warps.
    const int32_t row =
        std::clamp(_mm_cvttsd_si32(_mm_set_sd(coordinate)), 0, tile_.spec.srcSize.height - 1);
    const char* const src = tile_.src.row(row);
    if (row == rowAbove_) {
      ownMemCopyRow(dst - tile_.dst.step, dst, int64_t{count} * pixelBytes);
    } else if (areConsecutive_) {
      // Columns 5, 6, 7 of 3-byte pixels are 9 bytes from byte 15 on.
      ownMemCopyRow(src + int64_t{columns_[0]} * pixelBytes, dst, int64_t{count} * pixelBytes);
    } else {
      pickPixels(src, dst, count);
    }
    rowAbove_ = row;
  }

 private:
  void pickPixels(const char* src, char* dst, int32_t count) const {
    if constexpr (pixelBytes <= 4) {
      if (bytes_->isUsable()) return resize::gatherBytes(*bytes_, src, dst);
    }
    const int32_t* const columns = columns_;
#pragma GCC unroll 8
    for (int64_t i = 0; i < count; ++i) {
      std::memcpy(dst + i * pixelBytes, src + int64_t{columns[i]} * pixelBytes, pixelBytes);
    }
  }

  const Tile& tile_;
  int32_t columns_[stripColumns];
  bool areConsecutive_;
  int32_t rowAbove_;
  std::optional<resize::ByteGather<pixelBytes, 1>> bytes_;
  alignas(int32_t) char tapMemory_[pixelBytes <= 4 ? stripColumns * pixelBytes * 5 / 4 + 40 : 1];
};

template <typename T, int channels>
NuqStatus drawNearest(const Tile& tile) {
  constexpr int pixelBytes = channels * sizeof(T);
  // The group sizes affect how sums are rounded, and so which pixel wins a tie. They are part of
  // the result, not just a matter of speed.
  constexpr int groupInside = pixelBytes < 24 ? 8 : 4;
  constexpr int groupAtEdge = std::is_same_v<T, double> && channels == 1 ? 4 : 2;
  const Reach reach = reachOf(tile.spec.border);
  const auto [width, height] = tile.spec.srcSize;
  // Tests |step| * height + width * pixelBytes <= INT32_MAX, divided so that it can't overflow.
  // For 1000 x 1000 pixels of 4 bytes, steps up to 2147479 pass.
  const bool hasSmallOffsets =
      std::abs(tile.src.step) <= (INT32_MAX - int64_t{width} * pixelBytes) / height;
  const auto isRounded = [](const Run& run) { return run.place == Run::Left; };
  // The offset of 0.5 turns the truncation in copyPixels and NearestColumns into rounding.
  AffinePoints points(
      tile.spec, reach, {groupInside, PointSums::Pair}, groupAtEdge, isRounded, 0.5);
  const auto draw = [&](const Run& run, const PointBlock& block) {
    const auto copy = !run.isInside()   ? copyPixels<pixelBytes, false, false>
                      : hasSmallOffsets ? copyPixels<pixelBytes, true, true>
                                        : copyPixels<pixelBytes, true, false>;
    copy(tile, block);
  };
  // This works on copies of `points`, which therefore still has its initial state for drawPoints
  // below.
  const int64_t drawn =
      isAxisAligned(tile) ? drawAxisAligned<NearestColumns<pixelBytes>>(tile, reach, points) : 0;
  // With nothing left outside the source, the general path is skipped.
  if (drawn == tile.columns.count() * tile.rows.count()) return nuqOk;
  return drawPoints(tile, reach, std::move(points), /*areNearest=*/true, draw, drawn > 0);
}

}  // namespace
}  // namespace nuqi::warp

using namespace nuqi;
using namespace nuqi::warp;

// The parentheses keep the comma in the template arguments from splitting the macro argument.
#define NEAREST(code, T, n, warnsIfOutside) \
  NUQI_WARP_AFFINE(Nearest, code, T, n, warnsIfOutside, (drawNearest<T, n>))
NUQI_WARP_AFFINE_LAYOUTS(NEAREST, 8u, uint8_t, false)
NUQI_WARP_AFFINE_LAYOUTS(NEAREST, 16u, uint16_t, false)
NUQI_WARP_AFFINE_LAYOUTS(NEAREST, 16s, int16_t, false)
NUQI_WARP_AFFINE_LAYOUTS(NEAREST, 32f, float, false)
NUQI_WARP_AFFINE_LAYOUTS(NEAREST, 64f, double, false)
