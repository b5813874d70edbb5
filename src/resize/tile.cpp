#include "resize/tile.h"

#include "data/border.h"

namespace nuqi::resize {

NuqStatus checkBorder(NuqBorderType border) {
  return knownBorder(border, nuqBorderReplicate);
}

NuqStatus checkTile(const Spec& spec, const Kind& kind, const TilePlace& place, const Region& size,
                    int64_t elementBytes, int64_t srcStep, int64_t dstStep) {
  // 64f functions, and all functions with 64-bit sizes, reject specs of the wrong kind (64f or not)
  // before any other check. Others do so last. Antialiasing functions reject all specs for plain
  // resizes instead.
  const bool isForDoubles = spec.kind.fractionType == nuqDataType64f;
  const bool takesDoubles = kind.fractionType == nuqDataType64f;
  const bool looksAtType = !kind.isAntialiasing && (size.isLong || takesDoubles);
  if (spec.id != Spec::idOf(size.isLong) || (looksAtType && isForDoubles != takesDoubles)) {
    return nuqErrSpecMismatch;
  }
  if (size.isEmpty()) return nuqErrSize;
  if (srcStep % elementBytes != 0 || dstStep % elementBytes != 0) return nuqErrStep;
  if (NuqStatus status = spec.checkPlace(place)) return status;
  if (spec.kind.isAntialiasing != kind.isAntialiasing) return nuqErrNotSupported;
  // One function serves all antialiasing filters, which differ only in their weights.
  const bool isSame =
      spec.kind.interpolation == kind.interpolation && spec.kind.fractionType == kind.fractionType;
  return kind.isAntialiasing || isSame ? nuqOk : nuqErrSpecMismatch;
}

}  // namespace nuqi::resize
