// Convolutions and correlations through the Fourier transform. The results are cut into tiles. Each
// is computed from a tile of the image that is larger by the size of the smaller operand, so that
// everything that wraps around in the circular convolution lies outside the results.
#pragma once

#include <nuqi/fourier.h>
#include <nuqi/packed_spectrum.h>

#include <algorithm>

#include "core/buffer.h"
#include "transform/fourier_image.h"

namespace nuqi {

// The exponent of the smallest power of two, from 2 on, that isn't smaller than the length.
inline int32_t orderOf(int64_t length) {
  int32_t order = 1;
  while (int64_t{1} << order < length) ++order;
  return order;
}

// The sizes of tiles, and of the memory that their transforms need.
struct TileSizes {
  int32_t orderX = 0, orderY = 0;
  int32_t spec = 0, scratch = 0, work = 0;

  Region tile() const { return {int64_t{1} << orderX, int64_t{1} << orderY}; }
  ByteCount tileElements() const { return ByteCount(tile().width) * tile().height; }
  NuqStatus findSizes() {
    return nuqiFFTGetSize_R_32f(
        orderX, orderY, nuqFftDivideInverse, nuqHintNone, &spec, &scratch, &work);
  }
};

class TileTransform {
 public:
  TileTransform(const TileSizes& sizes, int channels, void* spec, void* scratch, void* work)
      : size_{1 << sizes.orderX, 1 << sizes.orderY},
        layout_(channels == 1   ? Layout::C1
                : channels == 3 ? Layout::C3
                                : Layout::C4),
        spec_(alignedUp<const FourierSpec>(spec, 64)),
        work_(work) {
    status_ = nuqiFFTInit_R_32f(
        sizes.orderX, sizes.orderY, nuqFftDivideInverse, nuqHintNone, spec, scratch);
  }

  NuqStatus status() const { return status_; }
  int64_t rowElements() const { return int64_t{size_.width} * elementsOf(layout_); }

  // Rows of the tile outside the range count as zeros.
  void toSpectrum(float* tile, RowRange rows) const {
    const Image<float> image = imageOf(tile);
    transformRealImage(*spec_, layout_, {tile, image.step}, rows, image, work_);
  }

  // Replaces the spectrum of a tile by the tile itself, convolved or correlated with the image that
  // the other spectrum belongs to. Only the rows in the range are computed.
  void convolve(float* tile, const float* spectrum, RowRange rows) const {
    apply(layout_ == Layout::C1   ? nuqiMulPack_32f_C1R
          : layout_ == Layout::C3 ? nuqiMulPack_32f_C3R
                                  : nuqiMulPack_32f_C4R,
          tile, spectrum, rows);
  }
  void correlate(float* tile, const float* spectrum, RowRange rows) const {
    apply(nuqiMulPackConj_32f_C1R, tile, spectrum, rows);
  }

 private:
  Image<float> imageOf(float* tile) const { return {tile, rowElements() * int64_t{sizeof(float)}}; }

  template <typename Multiply>
  void apply(Multiply multiply, float* tile, const float* spectrum, RowRange rows) const {
    const Image<float> image = imageOf(tile);
    const auto step = static_cast<int32_t>(image.step);
    multiply(tile, step, spectrum, step, tile, step, size_);
    invertRealImage(*spec_, layout_, {tile, image.step}, rows, image, work_);
  }

  NuqSize size_;
  Layout layout_;
  const FourierSpec* spec_;
  void* work_;
  NuqStatus status_;
};

// Copies a part of an image into a tile. It begins at `origin`, which may lie outside the image.
// Columns outside the image become zeros. Rows outside are not written; returns the range of the
// others.
template <typename T>
RowRange loadTile(Image<const T> image, const Region& size, int64_t channels, NuqPointL origin,
                  const Region& tileSize, float* tile) {
  const int64_t rowElements = tileSize.width * channels;
  const int64_t left = std::clamp<int64_t>(-origin.x, 0, tileSize.width) * channels;
  const int64_t right = std::clamp<int64_t>(size.width - origin.x, 0, tileSize.width) * channels;
  const RowRange rows = {std::clamp<int64_t>(-origin.y, 0, tileSize.height),
                         std::clamp<int64_t>(size.height - origin.y, 0, tileSize.height)};
  for (int64_t y = rows.first; y < rows.end; ++y) {
    float* const row = tile + y * rowElements;
    const T* const pixels = image.row(origin.y + y) + origin.x * channels;
    std::fill(row, row + left, 0.0f);
    for (int64_t i = left; i < right; ++i) row[i] = static_cast<float>(loadElement(pixels + i));
    std::fill(row + std::max(left, right), row + rowElements, 0.0f);
  }
  return rows;
}

// Calls compute(place) for each tile of the results.
template <typename Compute>
void forEachTile(const Region& results, const Region& step, Compute compute) {
  for (int64_t y = 0; y < results.height; y += step.height) {
    for (int64_t x = 0; x < results.width; x += step.width) {
      compute(NuqRectL{x, y, std::min(step.width, results.width - x),
                       std::min(step.height, results.height - y)});
    }
  }
}

}  // namespace nuqi
