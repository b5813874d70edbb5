/*
 * Prepares single channels of an image for deconvolution and writes the results back. A BlurState
 * is built once and holds the kernel split into planes; each call is then checked against it.
 * fillFrame copies a channel into a larger frame and extrapolates the pixels around the region
 * from the kernel's coverage. After the caller has processed the frame, storeResult puts the
 * channel back between the others.
 */
#include "restore/deconvolution.h"

#include <algorithm>
#include <cmath>

#include "core/check.h"
#include "core/register.h"

namespace nuqi {
namespace {

// Rows or columns of a kernel.
struct Range {
  // The end is exclusive.
  int64_t first, end;
};

// A pixel beside the region is the nearest one inside, times a ratio: the sum of the kernel's
// elements that cover the region from that pixel, divided by the sum of those that cover it from
// the edge.
struct Coverage {
  Range outside, edge;
};

// The coverage along one axis. Above and below the region, the range of columns is mirrored.
Coverage coverageAt(const BlurState& state, int64_t place, int64_t size, bool isMirrored) {
  const int64_t before = state.before(), after = state.after(), kernelSize = state.kernelSize;
  // For kernelSize 5, before and after are both 2. Place -1 gives the ranges 3 to 5 and 2 to 5,
  // and place -2 gives 4 to 5 and 2 to 5, so fewer elements count the farther out a pixel lies.
  if (place < 0) return {{after - place, kernelSize}, {after, kernelSize}};
  if (place >= size) return {{0, after - (place - size)}, {0, after + 1}};
  const Range inside = {
      std::max<int64_t>(before - place, 0), std::min(size - place + after, kernelSize)};
  // With kernelSize 3, the first column of a wide region has the range 1 to 3, mirrored 0 to 2.
  // This matters only in rows outside the region, because fillFrame copies the pixels inside.
  const Range mirrored = {kernelSize - inside.end, kernelSize - inside.first};
  return {isMirrored ? mirrored : inside, inside};
}

// Reduces a range of kernel rows to one sum per column. fillFrame does this once per image row, so
// that each pixel only has to add up columns.
void sumRows(const float* kernel, int64_t size, Range rows, float* sums) {
  std::fill(sums, sums + size, 0.0f);
  for (int64_t row = rows.first; row < rows.end; ++row) {
    for (int64_t i = 0; i < size; ++i) sums[i] += kernel[row * size + i];
  }
}

float sumOf(const float* values, Range range) {
  float sum = 0;
  for (int64_t i = range.first; i < range.end; ++i) sum += values[i];
  return sum;
}

}  // namespace

BlurState::BlurState(BufferAreas& areas, const float* kernel, int64_t channels, int64_t kernelSize,
                     NuqSizeL room, float threshold)
    : threshold(threshold), channels(channels), kernelSize(kernelSize), room(room) {
  const int64_t elements = kernelSize * kernelSize;
  auto* const planes = areas.take<float>(elements * channels);
  for (int64_t i = 0; i < elements * channels; ++i) {
    // With 3 channels and 9 elements, i = 5 goes to 2 * 9 + 1 = 19, the second element of the
    // third plane.
    planes[i % channels * elements + i / channels] = loadElement(kernel + i);
  }
  kernels = planes;
}

NuqStatus checkDeconvolution(BlurState::Id id, Image<const float> src, Image<float> dst,
                             const Region& region, int64_t channels, const void* memory) {
  if (NuqStatus status = notNull(src.pixels, dst.pixels, memory)) return status;
  const BlurState& state = *alignedUp<const BlurState>(memory, 64);
  // The id is None until a state is complete, so an unfinished one is rejected here.
  if (state.id != id || state.channels != channels) return nuqErrSpecMismatch;
  const int64_t rowBytes = 4 * channels * region.width;
  const Region frame = state.frameOf(region);
  // The frame must fit, not just the region: a room of 256 and a kernelSize of 5 allow regions of
  // up to 252 pixels per axis.
  if (region.isEmpty() || frame.width > state.room.width || frame.height > state.room.height) {
    return nuqErrSize;
  }
  if (src.step < rowBytes || dst.step < rowBytes) return nuqErrStep;
  return src.step % 4 != 0 || dst.step % 4 != 0 ? nuqErrStepAlignment : nuqOk;
}

void fillFrame(const BlurState& state, int64_t channel, Image<const float> src,
               const Region& region, Image<float> frame, float* sums) {
  const int64_t size = state.kernelSize, before = state.before();
  float *const outside = sums, *const edge = sums + size;
  for (int64_t y = -before; y < region.height + state.after(); ++y) {
    const bool isRowInside = y >= 0 && y < region.height;
    const Coverage rows = coverageAt(state, y, region.height, false);
    sumRows(state.kernel(channel), size, rows.outside, outside);
    sumRows(state.kernel(channel), size, rows.edge, edge);
    const float* const nearest = src.row(std::clamp<int64_t>(y, 0, region.height - 1)) + channel;
    // Shifted by before(), so that x can start at a negative index.
    float* const results = frame.row(y + before) + before;
    for (int64_t x = -before; x < region.width + state.after(); ++x) {
      const int64_t column = std::clamp<int64_t>(x, 0, region.width - 1);
      const float pixel = loadElement(nearest + column * state.channels);
      if (isRowInside && x == column) {
        results[x] = pixel;
        continue;
      }
      const Coverage columns = coverageAt(state, x, region.width, true);
      const float edgeSum = sumOf(edge, columns.edge);
      // An edge sum below the threshold is replaced by 1, since dividing by it would blow up the
      // pixel.
      results[x] = sumOf(outside, columns.outside) * pixel /
                   (state.threshold > std::abs(edgeSum) ? 1 : edgeSum);
    }
  }
}

void storeResult(const BlurState& state, int64_t channel, Image<float> result, const Region& region,
                 Image<float> dst) {
  for (int64_t y = 0; y < region.height; ++y) {
    // Results are read from the first row and column, without the offset that fillFrame gave the
    // region.
    const float* const values = result.row(y);
    float* const pixels = dst.row(y) + channel;
    for (int64_t x = 0; x < region.width; ++x) {
      const float value = values[x];
      // The comparison must keep this direction: NaN fails it and becomes 0.
      storeElement(pixels + x * state.channels, std::abs(value) > state.threshold ? value : 0);
    }
  }
}

}  // namespace nuqi
