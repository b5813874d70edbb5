// Resizing YUV 4:2:0 images with two planes.
#include <nuqi/resize_yuv420.h>

#include "resize/separable.h"
#include "resize/super.h"
#include "resize/weights.h"
#include "resize/yuv.h"

namespace nuqi::resize {
namespace {

// ---- Sizes -------------------------------------------------------------------------------------

NuqStatus getSize(const Sizes& sizes, NuqInterpolation interpolation, bool isAntialiasing,
                  int32_t* specSize, int32_t* initBufferSize) {
  // Lanczos can't be combined with antialiasing and is refused, whereas super-sampling goes ahead
  // without it and ends in a warning.
  if (NuqStatus status =
          checkQuery(yuv420.checkSizes(sizes), interpolation, specSize, initBufferSize)) {
    return status;
  }
  const bool isSuper = interpolation == nuqInterSuper;
  if (!isSuper && (interpolation != nuqInterLanczos || isAntialiasing)) return nuqErrNotSupported;
  // The number of lobes isn't known yet, so this asks for the 8 pixels that 2 lobes need. With 3
  // lobes initLanczos asks for 12, so it can still refuse a source that passed here.
  if (NuqStatus status = isSuper ? sizes.checkReduced() : sizes.checkSource(8)) return status;

  const Sizes whole = yuv420.whole(sizes);
  const Region& dst = whole.dst;
  // Room for 6 weights per result, enough for 3 lobes whichever number the init call gets. For 10
  // results, 60 + 193 = 253 is cut to 224, a multiple of 32, which makes 896 bytes.
  const auto weights = [](int64_t results) { return 4 * ((6 * results + 193) & -32); };
  const int64_t indices = 4 * (roundedUp(dst.width) + roundedUp(dst.height));
  const int64_t tables =
      isSuper ? superTableBytes(whole) : weights(dst.width) + weights(dst.height);
  const int64_t maxSpec = isSuper ? maxSuperBytes(whole) : 0;
  // Held back in a local variable, so that *initBufferSize stays unwritten if either size can't be
  // reported.
  int32_t initSize;
  if (NuqStatus status = firstError(
          reportSize((isSuper ? 0 : indices) + Spec::alignment, &initSize),
          reportSpecSize(
              indices + tables + Spec::alignment, maxSpec + Spec::alignment, specSize))) {
    return status;
  }
  *initBufferSize = initSize;
  // Asked last, when both sizes are already stored: its status takes precedence over the
  // antialiasing warning but doesn't withhold the sizes.
  if (NuqStatus status = yuv420.checkWhole(sizes)) return status;
  return isAntialiasing ? nuqWarnAntialiasingIgnored : nuqOk;
}

// Sized for the luma plane, which is enough for both: chroma has half the columns but two
// channels, hence as many elements per row, and it reuses the buffer once luma is done.
int64_t bufferBytes(const Spec& spec, const Region& tile) {
  const auto [width, height] = std::pair(tile.width, tile.height);
  const int64_t indices = 4 * (roundedUp(width) + roundedUp(height));
  if (spec.kind.interpolation == nuqInterLanczos) {
    return indices + 4 * alignedRows(spec.x.taps, width);
  }
  // A remainder of 2 or more columns can touch two further periods. With a width of 10 and a
  // period of 4 this gives 2 + 2 = 4: a tile that starts on the last column of a period covers 1 +
  // 4 + 4 + 1 columns.
  const int64_t periods = width / spec.x.dstPeriod + std::min<int64_t>(width % spec.x.dstPeriod, 2);
  // There are no more source columns than srcSize, however many periods the tile touches.
  const int64_t columns = std::min<int64_t>(periods * spec.x.srcPeriod, spec.x.srcSize);
  return indices + 8 * spec.y.dstPeriod * (1 + roundedUp(columns));
}

// ---- Resizes -----------------------------------------------------------------------------------

NuqStatus initLanczos(const Sizes& sizes, uint32_t lobes, void* memory, void* initBuffer) {
  // The source must have 4 pixels per lobe because chroma has half as many: 12 luma pixels for 3
  // lobes leave 6 chroma pixels, the number of taps of one result.
  if (NuqStatus status = firstError(notNull(memory, initBuffer), yuv420.checkSizes(sizes),
                                    lobes == 2 || lobes == 3 ? nuqOk : nuqErrNotSupported,
                                    sizes.checkSource(4 * int64_t{lobes}))) {
    return status;
  }
  const int64_t taps = 2 * int64_t{lobes};
  buildSpec(yuv420.specId, memory, yuv420.whole(sizes), {nuqInterLanczos}, {taps, taps},
            [](Axis& axis) { placeResults(axis, storeLanczosWeights(axis)); });
  return yuv420.checkWhole(sizes);
}

NuqStatus initSuper(const Sizes& sizes, void* memory) {
  if (NuqStatus status =
          firstError(notNull(memory), yuv420.checkSizes(sizes), sizes.checkReduced())) {
    return status;
  }
  // Taps and tables must come from the same sizes, so both calls below use `whole` rather than the
  // sizes passed in.
  const Sizes whole = yuv420.whole(sizes);
  buildSpec(yuv420.specId, memory, whole, {nuqInterSuper}, superTaps(whole), placeCovered);
  return yuv420.checkWhole(sizes);
}

struct Planes {
  Image<const uint8_t> srcY, srcUV;
  Image<uint8_t> dstY, dstUV;
};

// Resizes both planes of a tile, one after the other.
NuqStatus resizePlanes(const Planes& planes, const YuvFormat::Call& call, void* buffer) {
  if (NuqStatus status = yuv420.checkCall(call)) return status;
  const Spec& spec = Spec::in(call.spec);
  // One spec serves both planes. The chroma axes are derived from it for each call, and both
  // directions are converted because 4:2:0 halves rows as well as columns.
  const Spec chroma = {spec.id, spec.kind, chromaAxis(spec.y), chromaAxis(spec.x)};
  const NuqPointL place = call.place, source = yuv420.sourceOf(spec, place);
  const Region size = yuv420.whole(spec.clip(place, call.size));
  const auto resize = [&](const Tile<uint8_t>& tile, int channels) {
    if (call.interpolation == nuqInterSuper) return resizeSuper(tile, channels);
    resizeSeparably(tile, channels);
  };
  resize({spec, planes.srcY, planes.dstY, place, source, size, call.border, buffer}, 1);
  // Chroma is a tile of two-channel pixels with halved coordinates: a luma tile of 64 x 48 at (16,
  // 8) becomes 32 x 24 pairs at (8, 4).
  resize({chroma,
          planes.srcUV,
          planes.dstUV,
          {place.x / 2, place.y / 2},
          {source.x / 2, source.y / 2},
          {size.width / 2, size.height / 2},
          call.border,
          buffer},
         2);
  // Gets the size as requested, not the clipped one, and runs after both planes are written, so a
  // status from here doesn't mean that nothing was resized.
  return yuv420.checkClip(spec, call.size);
}

}  // namespace
}  // namespace nuqi::resize

using namespace nuqi;
using namespace nuqi::resize;

NuqStatus nuqiResizeYUV420GetSize(NuqSize srcSize, NuqSize dstSize, NuqInterpolation interpolation,
                                  uint32_t antialiasing, int32_t* specSize,
                                  int32_t* initBufferSize) {
  // Any nonzero value turns antialiasing on.
  return getSize({srcSize, dstSize}, interpolation, antialiasing != 0, specSize, initBufferSize);
}
NuqStatus nuqiResizeYUV420LanczosInit(NuqSize srcSize, NuqSize dstSize, uint32_t numLobes,
                                      void* spec, void* initBuffer) {
  return initLanczos({srcSize, dstSize}, numLobes, spec, initBuffer);
}
NuqStatus nuqiResizeYUV420SuperInit(NuqSize srcSize, NuqSize dstSize, void* spec) {
  return initSuper({srcSize, dstSize}, spec);
}

NuqStatus nuqiResizeYUV420GetBorderSize(const void* spec, NuqBorderSize* borderSize) {
  return yuv420.getBorderSize(spec, borderSize);
}
NuqStatus nuqiResizeYUV420GetBufferSize(const void* spec, NuqSize dstSize, int32_t* bufferSize) {
  // Clips the requested size as for a tile at the origin, then treats it as resizePlanes does, so
  // that the buffer is computed for the size that gets resized there.
  return yuv420.getBufferSize(spec, dstSize, bufferSize, [=](const Spec& built) {
    return bufferBytes(built, yuv420.whole(built.clip({0, 0}, dstSize)));
  });
}
NuqStatus nuqiResizeYUV420GetSrcOffset(const void* spec, NuqPoint dstOffset, NuqPoint* srcOffset) {
  return yuv420.getSrcOffset(spec, {dstOffset.x, dstOffset.y}, srcOffset);
}
NuqStatus nuqiResizeYUV420GetSrcRoi(const void* spec, NuqPoint dstRoiOffset, NuqSize dstRoiSize,
                                    NuqPoint* srcRoiOffset, NuqSize* srcRoiSize) {
  return yuv420.getSrcRoi(
      spec, {dstRoiOffset.x, dstRoiOffset.y}, dstRoiSize, srcRoiOffset, srcRoiSize);
}

// The unnamed pointer after borderType is ignored; the border type alone reaches the tiles.
NuqStatus nuqiResizeYUV420Lanczos_8u_P2R(
    const uint8_t* srcY, int32_t srcYStep, const uint8_t* srcUV, int32_t srcUVStep, uint8_t* dstY,
    int32_t dstYStep, uint8_t* dstUV, int32_t dstUVStep, NuqPoint dstOffset, NuqSize dstSize,
    NuqBorderType borderType, const uint8_t*, const void* spec, void* buffer) {
  return resizePlanes(
      {{srcY, srcYStep}, {srcUV, srcUVStep}, {dstY, dstYStep}, {dstUV, dstUVStep}},
      {notNull(srcY, srcUV, dstY, dstUV, spec, buffer),
       {dstOffset.x, dstOffset.y},
       dstSize,
       spec,
       nuqInterLanczos,
       borderType},
      buffer);
}
NuqStatus nuqiResizeYUV420Super_8u_P2R(const uint8_t* srcY, int32_t srcYStep, const uint8_t* srcUV,
                                       int32_t srcUVStep, uint8_t* dstY, int32_t dstYStep,
                                       uint8_t* dstUV, int32_t dstUVStep, NuqPoint dstOffset,
                                       NuqSize dstSize, const void* spec, void* buffer) {
  // Leaves out the border type, the last field of the call, so it keeps its default.
  return resizePlanes(
      {{srcY, srcYStep}, {srcUV, srcUVStep}, {dstY, dstYStep}, {dstUV, dstUVStep}},
      {notNull(srcY, srcUV, dstY, dstUV, spec, buffer),
       {dstOffset.x, dstOffset.y},
       dstSize,
       spec,
       nuqInterSuper},
      buffer);
}
