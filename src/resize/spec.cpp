/*
 * Answers questions about a resize before and after its tables exist: whether the sizes and a tile
 * are acceptable, how many taps an axis needs, and which source pixels a tile reads. Tap counts
 * feed layOutSpec, which carves the spec and the tables of both axes from one BufferAreas.
 * specNeeds runs that same layout without memory, so a size query and an init agree on the bytes.
 */
#include "resize/spec.h"

#include <algorithm>
#include <iterator>

#include "resize/memory_needs.h"

namespace nuqi::resize {

NuqPointL Spec::sourceOf(const NuqPointL& place) const {
  const auto along = [&](const Axis& axis, int64_t result) {
    if (kind.interpolation == nuqInterSuper) return axis.pixel(result, 0);
    // Reducing 100 pixels to 40 gives a scale of 2.5, so place 3 starts at floor(7.5) = 7.
    return static_cast<int64_t>(std::floor(static_cast<double>(result) * axis.scale()));
  };
  return {along(x, place.x), along(y, place.y)};
}

int64_t Spec::srcEndOf(const Axis& axis, int64_t end) const {
  // `end` must be at least 1, or the lookup would start before the table.
  const int64_t last = end - 1;
  return (kind.interpolation == nuqInterSuper ? axis.pixel(last, axis.taps - 1)
                                              : axis.index[last]) +
         1;
}

NuqStatus Spec::checkPlace(const NuqPointL& place) const {
  const bool isInside = place.x >= 0 && place.y >= 0 && place.x < x.dstSize && place.y < y.dstSize;
  return isInside ? nuqOk : nuqErrOutOfRange;
}

Region Spec::clip(const NuqPointL& place, const Region& tile) const {
  // After checkPlace, at least one column and row remain: a tile 32 wide at 90 of 100 becomes 10
  // wide.
  return {std::min(tile.width, x.dstSize - place.x), std::min(tile.height, y.dstSize - place.y)};
}

NuqStatus Spec::checkClip(const Region& tile) const {
  return tile.width > x.dstSize || tile.height > y.dstSize ? nuqWarnAdjusted : nuqOk;
}

NuqStatus Sizes::check() const {
  if (src.isMissing || dst.isMissing) return nuqErrNullPointer;
  const int64_t all[] = {src.width, src.height, dst.width, dst.height};
  // Tested before negative sizes, so 0 together with -5 is still a warning, not an error.
  if (std::count(std::begin(all), std::end(all), 0) > 0) return nuqWarnNoOperation;
  return *std::min_element(std::begin(all), std::end(all)) < 0 ? nuqErrSize : nuqOk;
}

NuqStatus Sizes::checkSource(int64_t smallest) const {
  return std::min(src.width, src.height) < smallest ? nuqErrSize : nuqOk;
}

NuqStatus Sizes::checkReduced() const {
  return src.width < dst.width || src.height < dst.height ? nuqErrSize : nuqOk;
}

NuqStatus Sizes::checkLimit() const {
  constexpr int64_t largest = (1 << 25) - 1;
  const bool fits = std::max({src.width, src.height, dst.width, dst.height}) <= largest;
  return src.isLong && !fits ? nuqErrSizeOverflow : nuqOk;
}

NuqStatus checkInterpolation(NuqInterpolation interpolation) {
  constexpr NuqInterpolation known[] = {noInterpolation, nuqInterNearest, nuqInterLinear,
                                        nuqInterCubic,   nuqInterSuper,   nuqInterLanczos};
  const bool isKnown = std::count(std::begin(known), std::end(known), interpolation) > 0;
  return isKnown ? nuqOk : nuqErrInterpolation;
}

TapCounts superTaps(const Sizes& sizes) {
  const auto along = [](int64_t srcSize, int64_t dstSize) {
    // The remainder in units of one period. With 0, results cover whole pixels; with 1, a result
    // touches at most one extra pixel; from 2 on, it can straddle both ends. For 5 to 3, 1 + 2 = 3
    // taps: the middle result spans 1.67 to 3.33. Sizes must not be 0 here.
    const int64_t rest = srcSize % dstSize / std::gcd(srcSize, dstSize);
    return srcSize / dstSize + std::min<int64_t>(rest, 2);
  };
  return {along(sizes.src.height, sizes.dst.height), along(sizes.src.width, sizes.dst.width)};
}

int64_t superTableBytes(const Sizes& sizes) {
  const auto [tapsY, tapsX] = superTaps(sizes);
  const auto along = [](int64_t taps, int64_t srcSize, int64_t dstSize) {
    const int64_t entries = taps * (dstSize / std::gcd(srcSize, dstSize));
    // Four bytes per index and per weight, with one of the two tables rounded up: 5 to 3 has 9
    // entries, so 4 * (9 + 32) = 164.
    return 4 * (entries + roundedUp(entries));
  };
  return along(tapsY, sizes.src.height, sizes.dst.height) +
         along(tapsX, sizes.src.width, sizes.dst.width);
}

int64_t maxSuperBytes(const Sizes& sizes) {
  const Region &src = sizes.src, &dst = sizes.dst;
  // A result covers whole pixels and a part of one at either end.
  return 192 + 8 * (src.width + 2 * dst.width + src.height + 2 * dst.height);
}

TapCounts stretchedTaps(const Sizes& sizes, int radius) {
  const auto along = [=](int64_t srcSize, int64_t dstSize) {
    const double ratio = static_cast<double>(srcSize) / static_cast<double>(dstSize);
    // Only a reduction widens the filter: radius 2 from 100 to 40 gives 2 * ceil(5) = 10 taps.
    return 2 * (srcSize > dstSize ? static_cast<int64_t>(std::ceil(radius * ratio)) : radius);
  };
  return {along(sizes.src.height, sizes.dst.height), along(sizes.src.width, sizes.dst.width)};
}

Spec layOutSpec(const Sizes& sizes, const Kind& kind, const TapCounts& taps, BufferAreas& areas) {
  // Must come first: it reserves the start of the memory, where buildSpec stores the returned
  // spec.
  areas.take<Spec>(1);
  // The id stays 0 until buildSpec has filled both axes.
  Spec spec = {0, kind, Axis(sizes.src.height, sizes.dst.height, taps.y),
               Axis(sizes.src.width, sizes.dst.width, taps.x)};
  const bool isLinear = kind.interpolation == nuqInterLinear && !kind.isAntialiasing;
  for (Axis* axis : {&spec.y, &spec.x}) {
    // Super-sampling stores an index for each tap, but only for the results of one period.
    const bool isSuper = kind.interpolation == nuqInterSuper;
    // From 100 to 40, super-sampling needs 2 results of 3 taps, 6 entries instead of 120.
    const int64_t weights = int64_t{isSuper ? axis->dstPeriod : axis->dstSize} * axis->taps;
    axis->index = areas.take<int32_t>(isSuper ? weights : axis->dstSize);
    if (isLinear) {
      const int64_t bytes = kind.fractionType == nuqDataType8u    ? 2
                            : kind.fractionType == nuqDataType32f ? 4
                                                                  : 8;
      axis->fractions = areas.take<char>(axis->dstSize * bytes, 32);
    } else if (kind.interpolation != nuqInterNearest) {
      axis->weights = areas.take<float>(weights, 32);
    }
  }
  return spec;
}

ByteCount specNeeds(const Sizes& sizes, const Kind& kind, const TapCounts& taps) {
  BufferAreas areas;
  layOutSpec(sizes, kind, taps, areas);
  return areas.bytes();
}

}  // namespace nuqi::resize
