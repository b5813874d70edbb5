// Resizing a region of a YCbCr 4:2:2 image, without a spec.
#include <nuqi/resize_ycbcr422.h>

#include "resize/memory_needs.h"
#include "resize/pairs.h"
#include "resize/weights.h"

namespace nuqi::resize {
namespace {

// The 0 for other modes is a mark, not a count: checkKnown turns it into nuqErrInterpolation, so
// code behind that check can rely on 1, 2, 4 or 6 taps.
constexpr int tapsOf(NuqInterpolation interpolation) {
  switch (interpolation) {
    case nuqInterNearest:
      return 1;
    case nuqInterLinear:
      return 2;
    case nuqInterLagrange:
    case nuqInterCubic:
      return 4;
    case nuqInterLanczos:
      return 6;
    default:
      return 0;
  }
}

NuqStatus checkSizes(const NuqRect& roi, NuqSize dst) {
  return roi.width < 2 || roi.height < 1 || dst.width < 2 || dst.height < 1 ? nuqErrSize : nuqOk;
}
NuqStatus checkKnown(NuqInterpolation interpolation) {
  return tapsOf(interpolation) == 0 ? nuqErrInterpolation : nuqOk;
}
// Callers return this status once their work is done, so the results are there despite the
// warning. Comparing with 0 also catches negative odd columns, as -3 % 2 is -1.
template <typename... Columns>
NuqStatus checkEven(Columns... columns) {
  return ((columns % 2 != 0) || ...) ? nuqWarnOddSize : nuqOk;
}

// The reported size. The tables come first, then the filtered rows.
int64_t bufferBytes(const Region& dst, int taps) {
  // An odd last column has no partner and is dropped: a width of 7 gives 3 pairs and 6 columns.
  const int64_t pairs = dst.width / 2, width = 2 * pairs, height = dst.height;
  const int64_t indices = 4 * (roundedUp(pairs, 16) + roundedUp(width, 16) + roundedUp(height, 16));
  if (taps == 1) return indices + 64;
  if (taps == 2) return 2 * indices + 4 * alignedRows(2, width) + 8 * alignedRows(1, width) + 64;
  const int64_t rows = taps == 4 ? 2 : 3;
  // The first product after the indices holds the weights of luma and chroma. With 4 taps these
  // are 16 bytes per luma column and 16 per pair, so 24 per column, or 12 * 2 rows; with 6 taps
  // they are 24 + 12 = 36, or 12 * 3.
  return 2 * indices + 12 * alignedRows(rows, width) + 8 * alignedRows(taps, width) +
         4 * alignedRows(taps, height) + 64;
}

// The arguments of a call, with the source region clipped to the right and lower edges of the
// image.
struct Part {
  Image<const uint8_t> src;
  Image<uint8_t> dst;
  Region srcSize, dstSize;
  // The clipping leaves x and y alone, so they can be negative: a region 10 wide at x = -4 in an
  // image 20 wide keeps its width of 10, which the scale is then based on.
  int64_t x, y, width, height;
  void* buffer;
};

void resizeNearest(const Part& part) {
  // These names bind by position, so they must follow the order of the members of Part. srcSize
  // and dstSize have the same type and would swap unnoticed.
  const auto& [src, dst, srcSize, dstSize, left, top, width, height, buffer] = part;
  const double scaleX = static_cast<double>(width) / static_cast<double>(dstSize.width);
  const double scaleY = static_cast<double>(height) / static_cast<double>(dstSize.height);
  const int64_t pairs = dstSize.width / 2;
  BufferAreas areas(buffer, alignof(int32_t));
  int32_t* const index = areas.take<int32_t>(2 * pairs);
  // Halving both widths keeps the scale, so one table serves twice: luma reads all 2 * pairs
  // entries as columns, chroma the first half of them as pair numbers. Entries count from the
  // region's left edge, which is added when they are looked up.
  for (int64_t i = 0; i < 2 * pairs; ++i) index[i] = nearestPixel(scaleX, i);
  const auto inside = [](int64_t place, int64_t size) {
    return std::clamp<int64_t>(place, 0, size - 1);
  };
  pickPairs(
      bytesOf(src), bytesOf(dst), {pairs, dstSize.height},
      [=, y = top, rows = srcSize.height](int64_t i) {
        return inside(y + nearestPixel(scaleY, i), rows);
      },
      [=, x = left, columns = srcSize.width](int64_t i) { return inside(x + index[i], columns); },
      [=, x = left >> 1, columns = srcSize.width / 2](int64_t i) {
        // The shift in `left >> 1` rounds down for negative offsets too: -3 becomes -2, where a
        // division would give -1.
        return inside(x + index[i], columns);
      },
      areas, bufferBytes(dstSize, 1) - areas.bytes().value() - alignof(int32_t));
}

// The axes of a weighted resize with their tables, carved from the buffer in a fixed order.
// ycbcr422Needs runs the same constructor to count bytes, so a table added here is counted as
// well. Two taps need one fraction per result, other counts a weight per tap.
struct Axes {
  Axis rows, luma, chroma;

  Axes(const Region& src, const Region& dst, int taps, BufferAreas& areas)
      : rows(src.height, dst.height, taps),
        luma(src.width & -2, dst.width & -2, taps),
        chroma(src.width / 2, dst.width / 2, taps) {
    for (Axis* axis : {&rows, &luma, &chroma}) {
      axis->index = areas.take<int32_t>(axis->dstSize);
      if (taps == 2) axis->fractions = areas.take<float>(axis->dstSize);
      if (taps != 2) axis->weights = areas.take<float>(taps * int64_t{axis->dstSize});
    }
  }
};

// How positions are rounded is fixed: one that falls just outside the image makes its result part
// of the edge, which is rounded differently.
template <int taps, typename Store>
void resizeWeighted(const Part& part, Store store) {
  const int64_t pairs = part.dstSize.width / 2;
  BufferAreas areas(part.buffer, alignof(float));
  auto [rows, luma, chroma] = Axes(part.srcSize, part.dstSize, taps, areas);
  const double scaleX = static_cast<double>(part.width & -2) / static_cast<double>(luma.dstSize);
  const double scaleY = static_cast<double>(part.height) / static_cast<double>(rows.dstSize);
  const double left = static_cast<double>(part.x & -2), top = static_cast<double>(part.y);
  // Maps the centre of a result to the source and adds the region's top. With 10 rows reduced to 5
  // and top = 4, result 0 lies at 0.5 * 2 + 3.5 = 4.5, halfway between rows 4 and 5.
  placeResults(
      rows, [=](int32_t i) { return std::fma(i + 0.5, scaleY, top - 0.5); }, store(rows));
  placeResults(
      luma,
      [=](int32_t i) {
        // Both formulas are equal in exact arithmetic, but the first rounds the product and the
        // sum separately and fma rounds once. Merging them could move a position across the
        // image's border and so change which results belong to the edge.
        return i < pairs ? (left - 0.5) + scaleX * (i + 0.5)
                         : std::fma(scaleX, i + 0.5, left - 0.5);
      },
      store(luma));
  placeResults(
      chroma, [=](int32_t i) { return scaleX * (i + 0.5) + (left / 2 - 0.5); }, store(chroma));

  // Edges consist of whole pairs: at least as many as luma has pixels at the edge.
  chroma.edgeLow = taps == 2 ? luma.edgeLow : std::max(luma.edgeLow, chroma.edgeLow);
  chroma.edgeHigh = taps == 2 ? luma.edgeHigh : std::max(luma.edgeHigh, chroma.edgeHigh);

  // The tile is counted in pairs, so chroma takes the place of the spec's x axis and luma travels
  // beside it. Place and source stay 0 because the positions already include the region's offset.
  // The work buffer is what remains behind the tables.
  const Spec spec = {0, {}, rows, chroma};
  const PairTile tile = {
      {spec,
       {reinterpret_cast<const uint16_t*>(part.src.pixels), part.src.step},
       {reinterpret_cast<uint16_t*>(part.dst.pixels), part.dst.step},
       {0, 0},
       {0, 0},
       {pairs, part.dstSize.height},
       nuqBorderReplicate,
       areas.take<float>(0)},
      luma};
  splitTile(
      tile,
      [&](const NuqRectL& edge) {
        if constexpr (taps == 2) return interpolateEdge<Halves::Up>(tile, edge);
        if constexpr (taps != 2) return resizePairs<taps, Halves::Up>(tile, edge);
      },
      [&](const NuqRectL& inner) { resizePairs<taps>(tile, inner); });
}

void resizePart(const Part& part, NuqInterpolation interpolation) {
  switch (interpolation) {
    case nuqInterNearest:
      return resizeNearest(part);
    case nuqInterLinear:
      return resizeWeighted<2>(part, storeFractions<float>);
    case nuqInterLagrange:
      return resizeWeighted<4>(part, [](Axis& axis) { return storeCubicWeights(axis, lagrange); });
    case nuqInterCubic:
      return resizeWeighted<4>(
          part, [](Axis& axis) { return storeCubicWeights(axis, catmullRom); });
    // Lanczos is the one mode left here, since checkKnown has turned away those without taps.
    default:
      return resizeWeighted<6>(part, storeLanczosWeights);
  }
}

}  // namespace

ByteCount ycbcr422Needs(const Region& dst, int taps) {
  BufferAreas areas;
  // The source size is a mere placeholder: the lengths of the tables depend on dst and taps.
  Axes({2, 1}, dst, taps, areas);
  pairRows(dst.width / 2, taps, areas);
  return areas.bytes();
}

}  // namespace nuqi::resize

using namespace nuqi;
using namespace nuqi::resize;

NuqStatus nuqiResizeYCbCr422GetBufSize(NuqRect srcRoi, NuqSize dstSize,
                                       NuqInterpolation interpolation, int32_t* bufferSize) {
  if (NuqStatus status =
          firstError(checkSizes(srcRoi, dstSize), checkKnown(interpolation), notNull(bufferSize))) {
    return status;
  }
  if (reportSize(bufferBytes(dstSize, tapsOf(interpolation)), bufferSize) != nuqOk) {
    return nuqErrSize;
  }
  return checkEven(srcRoi.x, srcRoi.width, dstSize.width);
}

NuqStatus nuqiResizeYCbCr422_8u_C2R(const uint8_t* src, NuqSize srcSize, int32_t srcStep,
                                    NuqRect srcRoi, uint8_t* dst, int32_t dstStep, NuqSize dstSize,
                                    NuqInterpolation interpolation, void* buffer) {
  // checkSizes looks at two sizes at a time, so the image takes the slot of the destination in the
  // first call.
  if (NuqStatus status = firstError(notNull(src, dst, buffer), checkSizes(srcRoi, srcSize),
                                    checkSizes(srcRoi, dstSize), checkKnown(interpolation))) {
    return status;
  }
  // Widened to 64 bits so that the sums and differences below can't overflow.
  const int64_t x = srcRoi.x, y = srcRoi.y;
  // A region that doesn't touch the image gives a warning and leaves dst unwritten.
  if (x >= srcSize.width || y >= srcSize.height || x + srcRoi.width <= 0 ||
      y + srcRoi.height <= 0) {
    return nuqWarnSourceOutside;
  }
  const int64_t width = std::min<int64_t>(srcRoi.width, srcSize.width - x);
  const int64_t height = std::min<int64_t>(srcRoi.height, srcSize.height - y);
  resizePart({{src, srcStep}, {dst, dstStep}, srcSize, dstSize, x, y, width, height, buffer},
             interpolation);
  // Looks at the clipped width, so it can differ from the answer of the size query: a region 7
  // wide at x = 0 in an image 6 wide is odd there but even here.
  return checkEven(x, srcSize.width, width, dstSize.width);
}
