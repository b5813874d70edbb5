/*
 * Checks the arguments of resizes with subsampled chroma and works out which source pixels a tile
 * needs. The queries check their pointers first, then the spec, and only then use the place to
 * find source positions. Positions are rounded so that luma pixels sharing a chroma sample stay
 * together. The number of luma rows per chroma row selects between the rules of the two formats.
 */
#include "resize/yuv.h"

namespace nuqi::resize {

NuqStatus YuvFormat::checkSize(const Region& size) const {
  return size.width < 2 || size.height < rows ? nuqErrSize : nuqOk;
}

NuqStatus YuvFormat::checkSizes(const Sizes& sizes) const {
  return firstError(sizes.check(), checkSize(sizes.src), checkSize(sizes.dst));
}

NuqStatus YuvFormat::checkPlace(const Spec& spec, const NuqPointL& place) const {
  const bool isOdd = place.x % 2 != 0 || place.y % rows != 0;
  return firstError(spec.checkPlace(place), isOdd ? nuqErrNotEven : nuqOk);
}

NuqStatus YuvFormat::checkCall(const Call& call) const {
  // An empty tile ends the call before any pointer counts, so it gives this warning even if a
  // pointer is null. A size that is too small also takes precedence over null pointers.
  if (call.size.width == 0 || call.size.height == 0) return nuqWarnNoOperation;
  if (NuqStatus status = firstError(checkSize(call.size), call.pointers)) return status;
  const Spec& spec = Spec::in(call.spec);
  const bool isSame = spec.kind.interpolation == call.interpolation;
  const bool isKnown = call.border == nuqBorderReplicate || call.border == nuqBorderInMemoryAll;
  return firstError(checkSpec(spec), isSame ? nuqOk : nuqErrSpecMismatch,
                    checkPlace(spec, call.place), isKnown ? nuqOk : nuqErrBorderType);
}

// The two formats multiply and divide in different orders, which can give different pixels.
static NuqPointL firstPixelOf(const YuvFormat& format, const Spec& spec, const NuqPointL& place) {
  if (format.rows == 2) return spec.sourceOf(place);
  const auto along = [](const Axis& axis, int64_t result) {
    // Multiplying first keeps the precision: with periods of 3 source and 2 destination pixels,
    // result 5 starts at 15 / 2 = 7, while dividing first would give 6.
    return result * axis.srcPeriod / axis.dstPeriod;
  };
  return {along(spec.x, place.x), along(spec.y, place.y)};
}

NuqPointL YuvFormat::sourceOf(const Spec& spec, const NuqPointL& place) const {
  const auto [x, y] = firstPixelOf(*this, spec, place);
  // If the width is odd, the last column takes the chroma of the pair before it.
  const int64_t lastPair = (spec.x.srcSize & -2) - 2;
  // For a source width of 7, lastPair is 4, so an x of 6 moves back to 4. Masking with -rows makes
  // y even for 4:2:0 and leaves it unchanged for 4:2:2, as -1 has all bits set.
  return {std::min(x & -2, lastPair), y & -rows};
}

NuqStatus YuvFormat::getBorderSize(const void* memory, NuqBorderSize* size) const {
  if (NuqStatus status = notNull(memory, size)) return status;
  const Spec& spec = Spec::in(memory);
  if (NuqStatus status = checkSpec(spec)) return status;
  // Four taps need 2 rows on each side, and 2 columns for 4:2:0 or 4 for 4:2:2.
  const int32_t taps = spec.kind.interpolation == nuqInterSuper ? 0 : spec.x.taps / 2;
  const auto width = static_cast<uint32_t>(borderWidth * taps);
  const auto height = static_cast<uint32_t>(taps);
  *size = {width, height, width, height};
  return nuqOk;
}

NuqStatus YuvFormat::getSrcOffset(const void* memory, const NuqPointL& place,
                                  NuqPoint* srcOffset) const {
  if (NuqStatus status = notNull(memory, srcOffset)) return status;
  const Spec& spec = Spec::in(memory);
  if (NuqStatus status = firstError(checkSpec(spec), checkPlace(spec, place))) return status;
  const NuqPointL source = sourceOf(spec, place);
  *srcOffset = {static_cast<int32_t>(source.x), static_cast<int32_t>(source.y)};
  return nuqOk;
}

NuqStatus YuvFormat::getSrcRoi(const void* memory, const NuqPointL& place, const Region& size,
                               NuqPoint* srcOffset, NuqSize* srcSize) const {
  if (NuqStatus status = notNull(memory, srcOffset, srcSize)) return status;
  const Spec& spec = Spec::in(memory);
  // The range of the place is checked separately at first, so that its error precedes that of the
  // size, which in turn precedes that of an odd place.
  if (NuqStatus status = firstError(
          checkSpec(spec), spec.checkPlace(place), checkSize(size), checkPlace(spec, place))) {
    return status;
  }
  const NuqPointL begin = sourceOf(spec, place);
  const Region tile = spec.clip(place, size);
  // Ends are exclusive and rounded up to whole chroma samples: for 4:2:0, an end of 7 becomes 8.
  // For 4:2:2, only the width is rounded.
  const Region end = whole({spec.srcEndOf(spec.x, place.x + tile.width) + 1,
                            spec.srcEndOf(spec.y, place.y + tile.height) + rows - 1});
  *srcOffset = {static_cast<int32_t>(begin.x), static_cast<int32_t>(begin.y)};
  *srcSize = {
      static_cast<int32_t>(end.width - begin.x), static_cast<int32_t>(end.height - begin.y)};
  // The outputs are already stored, so the caller gets them together with a warning.
  return checkClip(spec, size);
}

Axis chromaAxis(const Axis& luma) {
  Axis chroma = luma;
  chroma.srcSize /= 2, chroma.dstSize /= 2;
  // With 7 luma results there are 3 of chroma, and an edgeHigh of 3 becomes 2.
  chroma.edgeHigh -= luma.dstSize % 2;  // a pixel that is left over has no chroma
  return chroma;
}

}  // namespace nuqi::resize
