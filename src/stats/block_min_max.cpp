// The smallest and the largest element of each block of an image.
//
// The rows of a block are first folded into a single row, then that row is folded into single
// elements. Both steps work on whole registers, however small the blocks are.
#include <nuqi/block_min_max.h>

#include "core/check.h"
#include "core/memory.h"
#include "stats/extremes.h"

namespace nuqi {
namespace {

template <Extreme extreme, typename T>
class BlockExtremes {
 public:
  // The number of columns that are folded at a time.
  static constexpr int64_t maxColumns = 4096 / sizeof(T);

  // dst receives the extreme of each block, total that of all blocks. Either may be null.
  BlockExtremes(const Image<T>& dst, T* total, T firstPixel)
      : dst_(dst), total_(total), best_(firstPixel) {}

  void setColumns(const T* row, int64_t count) {
    if (isWanted()) ownMemCopyRow(row, columns_, count * sizeof(T));
  }
  template <typename... Rows>
  void addToColumns(int64_t count, const Rows*... rows) {
    if (isWanted()) foldInto(columns_, count, rows...);
  }

  // Folds the columns into results of so many columns each, and stores these in row y from column x
  // on. If continuesLast is set, the first one continues the block of the previous result.
  void store(int64_t x, int64_t y, int64_t results, int64_t columns, bool continuesLast) {
    if (!isWanted()) return;
    // Folds each column with the next one, then each pair with the next pair, and so on.
    const int64_t count = results * columns;
    int64_t folded = 1;
    for (; 2 * folded <= columns; folded *= 2) {
      foldInto(columns_, count - folded, columns_ + folded);
    }
    if (folded < columns) foldInto(columns_, count - columns + folded, columns_ + columns - folded);
    if (continuesLast) columns_[0] = fold(last_, columns_[0]);
    T best = best_;  // a copy that stores to dst_ can't change
    for (int64_t i = 0; i < results; ++i) {
      last_ = columns_[i * columns];
      best = fold(best, last_);
      if (dst_.pixels != nullptr) storeElement(dst_.row(y) + x + i, last_);
    }
    best_ = best;
  }

  void storeTotal() const {
    if (total_ != nullptr) storeElement(total_, best_);
  }

 private:
  bool isWanted() const { return dst_.pixels != nullptr || total_ != nullptr; }

  // If two floats are equal or one is a NaN, the second one is kept.
  static constexpr auto fold = [](auto first, auto second) NUQI_INLINE_LAMBDA {
    return better<extreme>(second, first);
  };
  template <typename... Rows>
  static void foldInto(T* columns, int64_t count, const Rows*... rows) {
    const auto foldAll = [](auto first, auto... others) NUQI_INLINE_LAMBDA {
      ((first = fold(first, others)), ...);
      return first;
    };
    mapRow(columns, count * sizeof(T), foldAll, rows::rowOf(Image<const T>{columns, 0}, 0),
           rows::rowOf(Image<const T>{rows, 0}, 0)...);
  }

  Image<T> dst_;
  T* total_;
  T best_, last_;
  T columns_[maxColumns];
};

template <typename T>
NuqStatus findInBlocks(const Image<const T>& src, const Region& region, const Image<T>& blockMin,
                       const Image<T>& blockMax, const Region& block, T* min, T* max) {
  if (src.pixels == nullptr || (blockMin.pixels == nullptr && blockMax.pixels == nullptr)) {
    return nuqErrNullPointer;
  }
  if (NuqStatus status = firstError(notEmpty(region), notEmpty(block))) return status;
  const int64_t blocksInRow = region.width / block.width + (region.width % block.width != 0);
  const auto isTooShort = [](int64_t step, int64_t elements) {
    return step < elements * static_cast<int64_t>(sizeof(T));
  };
  if (isTooShort(src.step, region.width) ||
      (blockMin.pixels != nullptr && isTooShort(blockMin.step, blocksInRow)) ||
      (blockMax.pixels != nullptr && isTooShort(blockMax.step, blocksInRow))) {
    return nuqErrStep;
  }

  const T first = loadElement(src.pixels);
  BlockExtremes<Extreme::Smallest, T> smallest(blockMin, min, first);
  BlockExtremes<Extreme::Largest, T> largest(blockMax, max, first);
  constexpr int64_t maxColumns = decltype(smallest)::maxColumns;
  for (int64_t top = 0; top < region.height; top += block.height) {
    const int64_t bottom = std::min(top + block.height, region.height);
    for (int64_t left = 0, right; left < region.width; left = right) {
      // Takes as many whole blocks as fit into the columns. A block that is too wide is taken in
      // parts, and one that the right edge clips is taken alone.
      const int64_t done = left % block.width;
      int64_t columns = std::min(block.width - done, region.width - left), blocks = 1;
      if (columns == block.width && columns <= maxColumns) {
        blocks = std::min(maxColumns, region.width - left) / columns;
      }
      columns = std::min(columns, maxColumns);
      right = left + blocks * columns;
      smallest.setColumns(src.row(top) + left, right - left);
      largest.setColumns(src.row(top) + left, right - left);
      const auto add = [&](auto... y) {
        smallest.addToColumns(right - left, src.row(y) + left...);
        largest.addToColumns(right - left, src.row(y) + left...);
      };
      int64_t y = top + 1;
      for (; y + 4 <= bottom; y += 4) add(y, y + 1, y + 2, y + 3);
      for (; y < bottom; ++y) add(y);
      smallest.store(left / block.width, top / block.height, blocks, columns, done > 0);
      largest.store(left / block.width, top / block.height, blocks, columns, done > 0);
    }
  }
  smallest.storeTotal();
  largest.storeTotal();
  return nuqOk;
}

}  // namespace
}  // namespace nuqi

using namespace nuqi;

#define BLOCK_MIN_MAX(code, T)                                                           \
  NuqStatus nuqiBlockMinMax_##code##_C1R(                                                \
      const T* src, int32_t srcStep, NuqSize roiSize, T* blockMin, int32_t blockMinStep, \
      T* blockMax, int32_t blockMaxStep, NuqSize blockSize, T* min, T* max) {            \
    return findInBlocks<T>({src, srcStep}, roiSize, {blockMin, blockMinStep},            \
                           {blockMax, blockMaxStep}, blockSize, min, max);               \
  }

BLOCK_MIN_MAX(8u, uint8_t)
BLOCK_MIN_MAX(16u, uint16_t)
BLOCK_MIN_MAX(16s, int16_t)
BLOCK_MIN_MAX(32f, float)
