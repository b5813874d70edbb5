#include "resize/tile.h"

#include "data/border.h"

namespace nuqi::resize {

NuqStatus checkBorder(NuqBorderType border) {
  return knownBorder(border, nuqBorderReplicate);
}

NuqStatus checkTile(const Spec& spec, const Kind& kind, const TilePlace& place, const Region& size,
                    int64_t elementBytes, int64_t srcStep, int64_t dstStep) {
  // Functions for doubles, and all 64-bit ones, tell specs for doubles from others at once.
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
  // Antialiasing filters differ in their weights only.
  const bool isSame =
      spec.kind.interpolation == kind.interpolation && spec.kind.fractionType == kind.fractionType;
  return kind.isAntialiasing || isSame ? nuqOk : nuqErrSpecMismatch;
}

}  // namespace nuqi::resize
