// The difference between two images of local binary patterns, one of which is shifted horizontally:
// for each pixel, the number of different bits in the 5 x 5 codes around it.
#include <nuqi/lbp_correlation.h>

#include <algorithm>

#include "core/check.h"
#include "core/rows.h"
#include "data/border.h"

namespace nuqi {
namespace {

// The number of set bits in each element.
template <typename T>
NUQI_INLINE Register<T> countBits(Register<T> a) {
  // Entry n of this table is the number of set bits in n, for n from 0 to 15. It appears twice
  // because the shuffle looks up each 128-bit half separately.
  const __m256i counts = _mm256_setr_epi8(0, 1, 1, 2, 1, 2, 2, 3, 1, 2, 2, 3, 2, 3, 3, 4,  //
                                          0, 1, 1, 2, 1, 2, 2, 3, 1, 2, 2, 3, 2, 3, 3, 4);
  const __m256i lower = _mm256_set1_epi8(15);
  // The shift works on 16-bit lanes, so bits of the upper byte slip into the lower one. The mask
  // with 15 removes them.
  const __m256i bytes = _mm256_add_epi8(
      _mm256_shuffle_epi8(counts, _mm256_and_si256(a.bits, lower)),
      _mm256_shuffle_epi8(counts, _mm256_and_si256(_mm256_srli_epi16(a.bits, 4), lower)));
  if constexpr (sizeof(T) == 1) return {bytes};
  // For 16-bit codes, adds the counts of the two bytes of each element, which gives at most 16.
  return {_mm256_maddubs_epi16(bytes, _mm256_set1_epi8(1))};
}

// Sums can't overflow T: 25 codes differ in at most 25 * 8 = 200 bits for 8-bit codes and 25 * 16
// = 400 for 16-bit ones.
template <typename T>
NuqStatus correlate(const Image<const T>& src1, const Image<const T>& src2, const Image<T>& dst,
                    const Region& region, int64_t shift, NuqBorderType borderType) {
  if (NuqStatus status =
          firstError(notNull(src1.pixels, src2.pixels, dst.pixels), notEmpty(region))) {
    return status;
  }
  constexpr int size = 5, reach = 2;
  constexpr int64_t maxColumns = 1024;
  using Row = T[maxColumns + 2 * reach];
  const auto rowOf = [](const T* row) {
    return rows::PixelRow<T>{reinterpret_cast<const char*>(row)};
  };
  // Sides that aren't in memory replicate the region's edge, whatever the border type says.
  const Border<T> border{nuqBorderReplicate | (borderType & nuqBorderInMemoryAll)};
  // In a region 100 wide, a shift of 250 counts as 100.
  const int64_t offset = std::clamp(shift, -region.width, region.width);
  // Works in strips of at most 1024 columns, so that the row buffers have a fixed size on the
  // stack.
  for (int64_t x = 0; x < region.width; x += maxColumns) {
    const int64_t width = std::min(maxColumns, region.width - x);
    const auto rowsOf = [&](const Image<const T>& src, int64_t column) {
      return BorderedRows<T>(
          Layout::C1, src, region, border,
          {column - reach, -reach, width + 2 * reach, region.height + 2 * reach});
    };
    // Column x of the first image is compared with column x + offset of the second.
    const BorderedRows<T> rows1 = rowsOf(src1, x), rows2 = rowsOf(src2, x + offset);
    const int64_t bytes = width * sizeof(T), bytesWithEnds = (width + 2 * reach) * sizeof(T);
    Row differences[size];  // per code, a ring buffer of the rows under the mask
    // Rows -2 to 2 go to places 3, 4, 0, 1 and 2 of the ring. Adding `size` keeps the index from
    // being negative.
    for (int64_t y = -reach; y < region.height + reach; ++y) {
      Row codes1, codes2, sums;
      rows1.copy(y, codes1);
      rows2.copy(y, codes2);
      mapRow(
          differences[(y + size) % size], bytesWithEnds,
          [](auto a, auto b) NUQI_INLINE_LAMBDA { return countBits(a ^ b); }, rowOf(codes1),
          rowOf(codes2));
      // The ring is first full at y = 2, which yields row 0 of the destination.
      if (y < reach) continue;
      const auto add = [](auto... counts) NUQI_INLINE_LAMBDA { return (counts + ...); };
      mapRow(sums, bytesWithEnds, add, rowOf(differences[0]), rowOf(differences[1]),
             rowOf(differences[2]), rowOf(differences[3]), rowOf(differences[4]));
      // sums[0] belongs to the column two to the left of the strip, so five sums from index i on
      // are centred on pixel i.
      mapRow(dst.row(y - reach) + x, bytes, add, rowOf(sums), rowOf(sums + 1), rowOf(sums + 2),
             rowOf(sums + 3), rowOf(sums + 4));
    }
  }
  return nuqOk;
}

}  // namespace
}  // namespace nuqi

using namespace nuqi;

#define CORRELATION(code, T)                                                                     \
  NuqStatus nuqiLBPImageHorizCorr_##code##_C1R(                                                  \
      const T* src1, int32_t src1Step, const T* src2, int32_t src2Step, T* dst, int32_t dstStep, \
      NuqSize roiSize, int32_t horShift, NuqBorderType borderType) {                             \
    return correlate<T>(                                                                         \
        {src1, src1Step}, {src2, src2Step}, {dst, dstStep}, roiSize, horShift, borderType);      \
  }

CORRELATION(8u, uint8_t)
CORRELATION(16u, uint16_t)
