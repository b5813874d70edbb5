// Resizing YUV 4:2:2 images.
#include <nuqi/resize_yuv422.h>

#include "data/copy.h"
#include "resize/memory_needs.h"
#include "resize/pairs.h"
#include "resize/weights.h"
#include "resize/yuv.h"

namespace nuqi::resize {
namespace {

// ---- Sizes and specs ---------------------------------------------------------------------------

NuqStatus checkLinearSource(const Region& src) {
  return src.width < 4 || src.height < 2 ? nuqErrSize : nuqOk;
}

NuqStatus getSize(const Sizes& sizes, NuqInterpolation interpolation, bool isAntialiasing,
                  int32_t* specSize, int32_t* initBufferSize) {
  if (NuqStatus status =
          checkQuery(yuv422.checkSizes(sizes), interpolation, specSize, initBufferSize)) {
    return status;
  }
  // Antialiasing is refused for linear interpolation, but for nearest it is ignored and answered
  // with a warning at the end.
  const bool isLinear = interpolation == nuqInterLinear;
  if (!isLinear && interpolation != nuqInterNearest) return nuqErrNotSupported;
  if (isLinear && isAntialiasing) return nuqErrNotSupported;
  if (NuqStatus status = isLinear ? checkLinearSource(sizes.src) : nuqOk) return status;
  const int64_t width = roundedUp(sizes.dst.width), height = roundedUp(sizes.dst.height);
  // Linear takes 8 bytes per result, a 4-byte index and a 4-byte fraction; nearest takes the index
  // alone. Rows, luma columns and chroma pairs have a table each: rounded sizes of 64 x 32 make 32
  // + 64 + 32 = 128 entries, or 1024 bytes for linear.
  const int64_t tables = (isLinear ? 8 : 4) * (height + width + width / 2);
  // If the size can't be reported, *initBufferSize stays unwritten. The init functions of this
  // format take no init buffer, so the size stored there is a constant.
  if (NuqStatus status = reportSize(tables + 192 + Spec::alignment, specSize)) return status;
  *initBufferSize = Spec::alignment;
  if (NuqStatus status = yuv422.checkWhole(sizes)) return status;
  return isAntialiasing ? nuqWarnAntialiasingIgnored : nuqOk;
}

// The tile is measured in luma columns here, whereas the resizes count in pairs.
int64_t bufferBytes(const Spec& spec, const Region& tile) {
  const auto [width, height] = std::pair(tile.width, tile.height);
  const int64_t indices = 4 * (roundedUp(height) + roundedUp(width) + roundedUp(width / 2));
  if (spec.kind.interpolation == nuqInterNearest) return indices;
  // Two filtered rows of floats for luma and two for each of the two chroma components, which are
  // half as wide.
  return indices + 4 * (alignedRows(2, width) + 2 * alignedRows(2, width / 2));
}

NuqStatus initNearest(const Sizes& sizes, void* memory) {
  if (NuqStatus status = firstError(notNull(memory), yuv422.checkSizes(sizes))) return status;
  // The same function fills every axis, with one tap and therefore no weights to store.
  buildSpec(yuv422.specId, memory, sizes, {nuqInterNearest}, {1, 1}, placeNearest);
  return yuv422.checkWhole(sizes);
}

NuqStatus initLinear(const Sizes& sizes, void* memory) {
  if (NuqStatus status =
          firstError(notNull(memory), yuv422.checkSizes(sizes), checkLinearSource(sizes.src))) {
    return status;
  }
  buildSpec(yuv422.specId, memory, sizes, {nuqInterLinear}, {2, 2}, [](Axis& axis) {
    // Maps the centre of a result to the source, rounding once. At a scale of 2, result 0 lies at
    // 0.5, halfway between pixels 0 and 1; at a scale of 0.5 it lies at -0.25, before the first
    // pixel, and needs the border.
    placeResults(
        axis, [scale = axis.scale()](int32_t i) { return std::fma(scale, i + 0.5, -0.5); },
        storeFractions<float>(axis));
  });
  return yuv422.checkWhole(sizes);
}

// ---- Resizes -----------------------------------------------------------------------------------

void resizeNearest(const PairTile& tile) {
  const int32_t* const index = tile.luma.index;
  const int32_t* const rows = tile.spec.y.index + tile.place.y;
  const NuqPointL place = tile.place, source = tile.source;
  // Read as pair numbers, luma indices can run past the last pair when the source width is odd.
  // With 2 pairs, an index of 2 is brought back to 1.
  const int64_t lastPair = tile.spec.x.srcSize - 1;
  // The callbacks give places relative to the source pointer, hence the subtractions. The byte
  // count at the end covers 4 per row and 12 per pair, for its two luma columns and one chroma
  // entry, in line with bufferBytes.
  pickPairs(
      bytesOf(tile.src.pixels, tile.src.step), bytesOf(tile.dst.pixels, tile.dst.step), tile.size,
      [=](int64_t y) { return rows[y] - source.y; },
      [=](int64_t x) { return index[2 * place.x + x] - 2 * source.x; },
      [=](int64_t x) { return std::min<int64_t>(index[place.x + x], lastPair) - source.x; },
      BufferAreas(tile.buffer, Spec::alignment), 4 * tile.size.height + 12 * tile.size.width);
}

void resizeLinear(const PairTile& tile) {
  splitTile(
      tile, [&](const NuqRectL& part) { interpolateEdge(tile, part); },
      [&](const NuqRectL& part) { resizePairs<2>(tile, part); });
}

// Shared path of both modes: checks the call, clips the tile, converts it from columns to pairs,
// then copies it or hands it to `resize`. The null checks come in as a status within the call, so
// checkCall must precede Spec::in.
template <typename Resize>
NuqStatus resizeImage(Image<const uint8_t> src, Image<uint8_t> dst, const YuvFormat::Call& call,
                      void* buffer, Resize resize) {
  if (NuqStatus status = yuv422.checkCall(call)) return status;
  const Spec& spec = Spec::in(call.spec);
  // Rows aren't subsampled in 4:2:2, so the y axis is taken over unchanged and x alone is
  // converted.
  const Spec chroma = {spec.id, spec.kind, spec.y, chromaAxis(spec.x)};
  const NuqPointL place = call.place, source = yuv422.sourceOf(spec, place);
  const Region size = spec.clip(place, call.size);
  if (size.width < 2) return yuv422.checkClip(spec, call.size);  // the last column has no pair
  // A uint16_t holds one luma byte and one chroma byte, so the image has one element per column
  // although the tile's sizes count pairs. The unconverted spec.x goes along as the luma axis.
  const PairTile tile = {
      {chroma,
       {reinterpret_cast<const uint16_t*>(src.pixels), src.step},
       {reinterpret_cast<uint16_t*>(dst.pixels), dst.step},
       {place.x / 2, place.y},
       {source.x / 2, source.y},
       {size.width / 2, size.height},
       call.border,
       buffer},
      spec.x};
  if (tile.luma.isCopy() && spec.y.isCopy()) {
    // Back from pairs to columns: a clipped width of 5 makes 2 pairs and copies 4 columns, leaving
    // the fifth untouched.
    copyRegion(tile.src, tile.dst, 2 * tile.size.width, tile.size.height);
  } else {
    resize(tile);
  }
  // Compares with the requested size after the pixels are written, so its status can accompany
  // finished results.
  return yuv422.checkClip(spec, call.size);
}

}  // namespace

// Makes the allocation of a real call on areas without memory, so the count follows when pairRows
// changes.
ByteCount pairNeeds(int64_t pairs, int64_t taps) {
  BufferAreas areas;
  pairRows(pairs, taps, areas);
  return areas.bytes();
}

}  // namespace nuqi::resize

using namespace nuqi;
using namespace nuqi::resize;

NuqStatus nuqiResizeYUV422GetSize(NuqSize srcSize, NuqSize dstSize, NuqInterpolation interpolation,
                                  uint32_t antialiasing, int32_t* specSize,
                                  int32_t* initBufferSize) {
  return getSize({srcSize, dstSize}, interpolation, antialiasing != 0, specSize, initBufferSize);
}
NuqStatus nuqiResizeYUV422NearestInit(NuqSize srcSize, NuqSize dstSize, void* spec) {
  return initNearest({srcSize, dstSize}, spec);
}
NuqStatus nuqiResizeYUV422LinearInit(NuqSize srcSize, NuqSize dstSize, void* spec) {
  return initLinear({srcSize, dstSize}, spec);
}

NuqStatus nuqiResizeYUV422GetBorderSize(const void* spec, NuqBorderSize* borderSize) {
  return yuv422.getBorderSize(spec, borderSize);
}
NuqStatus nuqiResizeYUV422GetBufSize(const void* spec, NuqSize dstSize, int32_t* bufferSize) {
  // Passes the requested size on unclipped, in luma columns as bufferBytes expects.
  return yuv422.getBufferSize(
      spec, dstSize, bufferSize, [=](const Spec& built) { return bufferBytes(built, dstSize); });
}
NuqStatus nuqiResizeYUV422GetSrcOffset(const void* spec, NuqPoint dstOffset, NuqPoint* srcOffset) {
  return yuv422.getSrcOffset(spec, {dstOffset.x, dstOffset.y}, srcOffset);
}
NuqStatus nuqiResizeYUV422GetSrcRoi(const void* spec, NuqPoint dstRoiOffset, NuqSize dstRoiSize,
                                    NuqPoint* srcRoiOffset, NuqSize* srcRoiSize) {
  return yuv422.getSrcRoi(
      spec, {dstRoiOffset.x, dstRoiOffset.y}, dstRoiSize, srcRoiOffset, srcRoiSize);
}

NuqStatus nuqiResizeYUV422Nearest_8u_C2R(const uint8_t* src, int32_t srcStep, uint8_t* dst,
                                         int32_t dstStep, NuqPoint dstOffset, NuqSize dstSize,
                                         const void* spec, void* buffer) {
  // A null pointer isn't reported here but stored in the call, where checkCall finds it. The
  // border type is left out and keeps its default.
  return resizeImage(
      {src, srcStep}, {dst, dstStep},
      {notNull(src, dst, spec, buffer), {dstOffset.x, dstOffset.y}, dstSize, spec, nuqInterNearest},
      buffer, resizeNearest);
}
// The unnamed pointer after borderType is ignored.
NuqStatus nuqiResizeYUV422Linear_8u_C2R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, NuqBorderType borderType, const uint8_t*, const void* spec, void* buffer) {
  return resizeImage(
      {src, srcStep}, {dst, dstStep},
      {notNull(src, dst, spec, buffer),
       {dstOffset.x, dstOffset.y},
       dstSize,
       spec,
       nuqInterLinear,
       borderType},
      buffer, resizeLinear);
}
