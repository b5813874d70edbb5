// The queries of a resize: the sizes of its spec and work buffer, and the part of the source that a
// tile needs. The reported sizes are fixed, and the tables and buffer areas must fit into them. YUV
// images have queries of their own.
#include <nuqi/resize.h>

#include <algorithm>
#include <cmath>
#include <iterator>
#include <numeric>

#include "frame/alias.h"
#include "resize/spec.h"

namespace nuqi::resize {
namespace {

// ---- Spec --------------------------------------------------------------------------------------

struct SpecBytes {
  // Both are byte counts, before getSize adds the room for alignment.
  int64_t spec, initBuffer;
  int64_t maxSpec = 0;  // what a spec for a smaller image takes at most, if that can be more
};

// The number of taps for which the reported sizes have room. Reduced axes really have about half as
// many: see stretchedTaps.
int64_t taps(int64_t srcSize, int64_t dstSize, int64_t plainTaps) {
  // An axis that isn't reduced keeps plainTaps. For a reduced one, the stretched count is rounded
  // up before it is doubled, so the result is even: 2 plain taps from 300 to 200 pixels give 2 *
  // ceil(2 * 1.5) = 6.
  const double ratio = static_cast<double>(srcSize) / static_cast<double>(dstSize);
  return ratio <= 1 ? plainTaps : 2 * static_cast<int64_t>(std::ceil(plainTaps * ratio));
}

// Adds up a fixed part and the tables of both axes. Callers allocate by these numbers, so each
// branch must leave enough room for what is stored in a spec of that kind.
SpecBytes specBytes(const Sizes& sizes, const Kind& kind) {
  const Region &src = sizes.src, &dst = sizes.dst;
  const int64_t indices = 4 * (roundedUp(dst.width) + roundedUp(dst.height));
  if (kind.isAntialiasing) {
    const int plainTaps = kind.interpolation == nuqInterLinear  ? 2
                          : kind.interpolation == nuqInterCubic ? 4
                                                                : 6;
    // Only the width counts here: the 4 additional bytes per column are reported whenever the
    // width isn't reduced, whatever happens to the height.
    const bool hasFractions = kind.interpolation == nuqInterLinear && src.width <= dst.width;
    // Results have two more taps as soon as their axis is reduced.
    const auto maxTableBytes = [=](int64_t from, int64_t to) {
      // One index per result plus its weights, 4 bytes each. With t plain taps, a reduced axis has
      // about t * from / to + 2 taps per result, so about t * from + 2 * to weights, which is less
      // than from * (t + 2) because to < from. Linear from 100 to 50 gives 4 * (50 + max(100,
      // 400)) = 1800 bytes.
      return 4 * (to + std::max(to * plainTaps, from * (plainTaps + 2)));
    };
    return {232 + indices + roundedUp(4 * dst.width * taps(src.width, dst.width, plainTaps)) +
                roundedUp(4 * dst.height * taps(src.height, dst.height, plainTaps)) +
                (hasFractions ? roundedUp(4 * dst.width) : 0),
            2 * indices,
            192 + maxTableBytes(src.width, dst.width) + maxTableBytes(src.height, dst.height)};
  }
  // The parameter hides the function of the same name: without antialiasing, the number of taps
  // doesn't depend on the reduction.
  const auto weights = [&](int64_t taps) {
    return 4 * (alignedRows(taps, dst.width) + alignedRows(taps, dst.height));
  };
  switch (kind.interpolation) {
    case nuqInterNearest:
      return {232 + indices, 0};
    case nuqInterLinear:
      // Each axis takes 8 bytes and 4 bytes per result. Lengths are rounded up first and the byte
      // counts then again to 64, and both roundings are part of the reported size.
      if (kind.fractionType == nuqDataType64f) {
        const int64_t width = roundedUp(dst.width), height = roundedUp(dst.height);
        return {192 + roundedUp(8 * width, 64) + roundedUp(4 * width, 64) +
                    roundedUp(4 * height, 64) + roundedUp(8 * height, 64),
                0};
      }
      return {232 + 2 * indices, 0};
    case nuqInterCubic:
      return {232 + indices + weights(4), indices};
    case nuqInterLanczos:
      return {232 + indices + weights(6), indices};
    default:
      return {232 + superTableBytes(sizes), 0, maxSuperBytes(sizes)};
  }
}

// The order of the checks decides which error is returned when several apply. A status other than
// zero from any of them ends the query.
template <typename Size>
NuqStatus getSize(const Sizes& sizes, NuqDataType type, NuqInterpolation interpolation,
                  uint32_t antialiasing, Size* specSize, Size* initBufferSize) {
  if (NuqStatus status = checkQuery(sizes.check(), interpolation, specSize, initBufferSize)) {
    return status;
  }
  const bool isDouble = type == nuqDataType64f;
  // The 32-bit functions pass a fixed type, so only long sizes need this check. As it comes first,
  // 64f with another interpolation than linear gives nuqErrDataType for long sizes, but
  // nuqErrNotSupported below for the others.
  if (sizes.src.isLong) {
    const bool isKnown = isDouble ? interpolation == nuqInterLinear : checkType(type) == nuqOk;
    if (!isKnown) return nuqErrDataType;
    if (NuqStatus status = sizes.checkLimit()) return status;
  }
  if (interpolation == noInterpolation) return nuqErrNotSupported;
  if (isDouble && (interpolation != nuqInterLinear || antialiasing != 0)) return nuqErrNotSupported;

  // Nearest and super sampling accept a source of one pixel, linear needs two, and cubic and
  // Lanczos need four, although Lanczos has six taps. Super sampling must also pass checkReduced.
  const bool hasFilter = interpolation != nuqInterNearest && interpolation != nuqInterSuper;
  const int64_t smallest = !hasFilter ? 1 : interpolation == nuqInterLinear ? 2 : 4;
  if (NuqStatus status =
          firstError(sizes.checkSource(smallest),
                     interpolation == nuqInterSuper ? sizes.checkReduced() : nuqOk)) {
    return status;
  }
  // Antialiasing is dropped from the kind if there is no filter to stretch, so nearest and super
  // sampling get their plain sizes.
  const auto [spec, initBuffer, maxSpec] = specBytes(
      sizes,
      {interpolation, isDouble ? nuqDataType64f : nuqDataType32f, hasFilter && antialiasing != 0});
  // The size of the init buffer waits here until the spec's size could be reported as well, so a
  // failure leaves *initBufferSize as it was. Spec::alignment is added to each size so that an
  // aligned start can be found within memory at any address.
  Size reported;
  if (NuqStatus status =
          firstError(reportSize(initBuffer + Spec::alignment, &reported),
                     reportSpecSize(spec + Spec::alignment, maxSpec + Spec::alignment, specSize))) {
    return status;
  }
  *initBufferSize = reported;
  // The warning comes with valid sizes: both have been stored by now.
  return !hasFilter && antialiasing != 0 ? nuqWarnAntialiasingIgnored : nuqOk;
}

// ---- Queries of a spec -------------------------------------------------------------------------

enum class For {
  // Only the id is compared for this use, so a spec with double fractions passes too. That is why
  // bufferBytes looks at the fraction type itself.
  AnyImage,
  Doubles,
  LongSizes
};

NuqStatus checkSpec(const Spec& spec, For use) {
  // The id depends on whether the spec is for long sizes, so a spec from one family of functions
  // is refused by the other. Doubles additionally need the fraction type to match.
  const bool isRight = spec.id == Spec::idOf(use == For::LongSizes) &&
                       (use != For::Doubles || spec.kind.fractionType == nuqDataType64f);
  return isRight ? nuqOk : nuqErrSpecMismatch;
}

// The tile must have been clipped already. The result lacks the room for alignment, which
// getBufferSize adds.
int64_t bufferBytes(const Spec& spec, const Region& tile, int64_t channels) {
  const auto [width, height] = std::pair(tile.width, tile.height);
  if (spec.kind.fractionType == nuqDataType64f) {
    return 8 * channels * roundedUp(2 * width + 32) + 4 * (roundedUp(width) + roundedUp(height));
  }
  // A row holds float results for all channels, whatever the type of the image.
  const int64_t indices = roundedUp(4 * width) + roundedUp(4 * height),
                row = roundedUp(4 * channels * width);
  if (spec.kind.interpolation == nuqInterNearest) return indices;
  if (spec.kind.interpolation == nuqInterSuper) {
    const Axis& x = spec.x;
    // For very wide sources, the width computed in single precision can be a pixel short.
    const auto rounded = static_cast<int64_t>(
        static_cast<float>(x.srcPeriod) * static_cast<float>(width) /
            static_cast<float>(x.dstPeriod) +
        3.0f);
    // A stretch of source pixels with a fractional length can touch one more pixel at each end
    // than its whole part suggests. With periods 3 and 2 and a width of 5, it is 7.5 pixels long
    // and touches up to 7 + 2 = 9. The single-precision value is 10 here, and the larger one
    // counts, up to the width of the source.
    const int64_t longest = x.srcPeriod * width / x.dstPeriod + 2;
    const int64_t columns = std::min<int64_t>(std::max(rounded, longest), x.srcSize);
    // The rows needed are limited by the vertical period as well as by the tile's height, so a
    // tall tile doesn't take more than one period of them.
    return indices + 64 +
           (4 * channels * roundedUp(columns) + 8) * std::min<int64_t>(spec.y.dstPeriod, height);
  }
  // One row for each vertical tap. With antialiasing, taps is the stretched number, so the buffer
  // grows with the vertical reduction.
  const int64_t rows = spec.y.taps * row;
  if (!spec.kind.isAntialiasing) return indices + rows;
  // Results near the edges get 8 bytes per tap. The product starts in 64 bits so that large tap
  // counts can't overflow.
  const auto edges = [](const Axis& axis) {
    const int64_t bytes = int64_t{8} * axis.taps;
    return roundedUp(bytes * axis.edgeLow) + roundedUp(bytes * axis.edgeHigh);
  };
  // Beyond the rows for the taps, antialiasing takes an 8-byte entry for each of them and one
  // more, the areas for the edges of both axes, and one further row.
  return indices + rows + roundedUp(8 * (spec.y.taps + 1)) + edges(spec.x) + edges(spec.y) + row;
}

template <typename Size>
NuqStatus getBufferSize(const void* memory, const Region& tile, uint32_t channels, Size* size,
                        For use) {
  if (memory == nullptr || size == nullptr || tile.isMissing) return nuqErrNullPointer;
  // This comes before the spec is looked at, so a tile with a zero side gives size 0 and a warning
  // even if the memory holds no valid spec.
  if (tile.width == 0 || tile.height == 0) {
    *size = 0;
    return nuqWarnNoOperation;
  }
  const Spec& spec = Spec::in(memory);
  if (NuqStatus status = checkSpec(spec, use)) return status;
  if (NuqStatus status = oneThreeOrFour(channels)) return status;
  if (tile.isEmpty()) return nuqErrSize;
  // The query isn't told where the tile will lie. Clipping it at the origin keeps as much of it as
  // any place could, so the size is enough wherever the tile goes.
  const int64_t bytes = bufferBytes(spec, spec.clip({0, 0}, tile), channels);
  // The size is stored even if checkClip objects to the tile. Its status is only returned if the
  // size could be reported.
  return firstError(reportSize(bytes + Spec::alignment, size), spec.checkClip(tile));
}

NuqStatus getBorderSize(const void* memory, NuqBorderSize* size, For use) {
  if (memory == nullptr || size == nullptr) return nuqErrNullPointer;
  const Spec& spec = Spec::in(memory);
  if (NuqStatus status = checkSpec(spec, use)) return status;
  // Half the taps lie on either side of a result: 4 taps give a border of 2. With antialiasing the
  // taps are already stretched, so the border widens with the reduction. Super sampling gets none.
  const bool hasFilter = spec.kind.interpolation != nuqInterSuper;
  const auto x = static_cast<uint32_t>(hasFilter ? spec.x.taps / 2 : 0);
  const auto y = static_cast<uint32_t>(hasFilter ? spec.y.taps / 2 : 0);
  *size = {x, y, x, y};
  return nuqOk;
}

// The 32-bit functions report the lower halves of the coordinates.
template <typename Point>
void storePoint(Point* stored, const NuqPointL& point) {
  *stored = {static_cast<decltype(stored->x)>(point.x), static_cast<decltype(stored->y)>(point.y)};
}

template <typename Point>
NuqStatus getSrcOffset(const void* memory, const Point* place, Point* srcOffset, For use) {
  if (memory == nullptr || place == nullptr || srcOffset == nullptr) return nuqErrNullPointer;
  const Spec& spec = Spec::in(memory);
  // Offsets of both widths continue as 64-bit coordinates, so the spec needs just one set of
  // functions.
  const NuqPointL wide = {place->x, place->y};
  if (NuqStatus status = firstError(checkSpec(spec, use), spec.checkPlace(wide))) return status;
  storePoint(srcOffset, spec.sourceOf(wide));
  return nuqOk;
}

template <typename Point, typename Size>
NuqStatus getSrcRoi(const void* memory, const Point* place, const Region& tile, Point* srcOffset,
                    Size* srcSize, For use) {
  if (memory == nullptr || place == nullptr || tile.isMissing || srcOffset == nullptr ||
      srcSize == nullptr) {
    return nuqErrNullPointer;
  }
  // Here an empty tile is an error, and it is reported before the spec is checked, unlike in
  // getBufferSize.
  if (tile.isEmpty()) return nuqErrSize;
  const Spec& spec = Spec::in(memory);
  const NuqPointL wide = {place->x, place->y};
  if (NuqStatus status = firstError(checkSpec(spec, use), spec.checkPlace(wide))) return status;
  const Region results = spec.clip(wide, tile);
  // A tile that reaches the end of the destination gets the source up to its very end, so rounding
  // in srcEndOf can't cut off the last pixels or go past them.
  const auto srcEnd = [&](const Axis& axis, int64_t end) {
    return end == axis.dstSize ? axis.srcSize : spec.srcEndOf(axis, end);
  };
  const NuqPointL begin = spec.sourceOf(wide);
  storePoint(srcOffset, begin);
  using Length = decltype(srcSize->width);
  *srcSize = {static_cast<Length>(srcEnd(spec.x, wide.x + results.width) - begin.x),
              static_cast<Length>(srcEnd(spec.y, wide.y + results.height) - begin.y)};
  // The offset and size describe the clipped tile and are stored already when this status is
  // returned.
  return spec.checkClip(tile);
}

}  // namespace
}  // namespace nuqi::resize

using namespace nuqi;
using namespace nuqi::resize;

// One function serves all types but 64f.
#define GET_SIZE(code)                                                                           \
  NuqStatus nuqiResizeGetSize_##code(                                                            \
      NuqSize srcSize, NuqSize dstSize, NuqInterpolation interpolation, uint32_t antialiasing,   \
      int32_t* specSize, int32_t* initBufferSize) {                                              \
    return getSize({srcSize, dstSize}, nuqDataType##code, interpolation, antialiasing, specSize, \
                   initBufferSize);                                                              \
  }
// Offsets arrive by value, so their addresses are never null, and the null checks for them matter
// only to the functions for long sizes.
#define QUERIES(code, use)                                                                 \
  NuqStatus nuqiResizeGetBufferSize_##code(                                                \
      const void* spec, NuqSize dstSize, uint32_t numChannels, int32_t* bufferSize) {      \
    return getBufferSize(spec, dstSize, numChannels, bufferSize, use);                     \
  }                                                                                        \
  NuqStatus nuqiResizeGetBorderSize_##code(const void* spec, NuqBorderSize* borderSize) {  \
    return getBorderSize(spec, borderSize, use);                                           \
  }                                                                                        \
  NuqStatus nuqiResizeGetSrcOffset_##code(                                                 \
      const void* spec, NuqPoint dstOffset, NuqPoint* srcOffset) {                         \
    return getSrcOffset(spec, &dstOffset, srcOffset, use);                                 \
  }                                                                                        \
  NuqStatus nuqiResizeGetSrcRoi_##code(                                                    \
      const void* spec, NuqPoint dstRoiOffset, NuqSize dstRoiSize, NuqPoint* srcRoiOffset, \
      NuqSize* srcRoiSize) {                                                               \
    return getSrcRoi(spec, &dstRoiOffset, dstRoiSize, srcRoiOffset, srcRoiSize, use);      \
  }
// These types share the 8u functions because no query depends on the type of the pixels, only on
// the spec.
#define SAME(code)                                                        \
  NUQI_ALIAS(nuqiResizeGetSize_##code, nuqiResizeGetSize_8u);             \
  NUQI_ALIAS(nuqiResizeGetBufferSize_##code, nuqiResizeGetBufferSize_8u); \
  NUQI_ALIAS(nuqiResizeGetBorderSize_##code, nuqiResizeGetBorderSize_8u); \
  NUQI_ALIAS(nuqiResizeGetSrcOffset_##code, nuqiResizeGetSrcOffset_8u);   \
  NUQI_ALIAS(nuqiResizeGetSrcRoi_##code, nuqiResizeGetSrcRoi_8u);

GET_SIZE(8u)
GET_SIZE(64f)
QUERIES(8u, For::AnyImage)
QUERIES(64f, For::Doubles)
SAME(16u)
SAME(16s)
SAME(32f)

NuqStatus nuqiResizeGetSize_L(const NuqSizeL* srcSize, const NuqSizeL* dstSize,
                              NuqDataType dataType, NuqInterpolation interpolation,
                              uint32_t antialiasing, int64_t* specSize, int64_t* initBufferSize) {
  // The type is known only at run time here, so getSize has to check it.
  return getSize(
      {srcSize, dstSize}, dataType, interpolation, antialiasing, specSize, initBufferSize);
}
NuqStatus nuqiResizeGetBufferSize_L(const void* spec, const NuqSizeL* dstSize, uint32_t numChannels,
                                    int64_t* bufferSize) {
  return getBufferSize(spec, dstSize, numChannels, bufferSize, For::LongSizes);
}
NuqStatus nuqiResizeGetBorderSize_L(const void* spec, NuqBorderSize* borderSize) {
  return getBorderSize(spec, borderSize, For::LongSizes);
}
NuqStatus nuqiResizeGetSrcOffset_L(const void* spec, const NuqPointL* dstOffset,
                                   NuqPointL* srcOffset) {
  return getSrcOffset(spec, dstOffset, srcOffset, For::LongSizes);
}
NuqStatus nuqiResizeGetSrcRoi_L(const void* spec, const NuqPointL* dstRoiOffset,
                                const NuqSizeL* dstRoiSize, NuqPointL* srcRoiOffset,
                                NuqSizeL* srcRoiSize) {
  // Pointers are passed on untested: getSrcRoi checks the offsets itself and finds a null size
  // through isMissing.
  return getSrcRoi(spec, dstRoiOffset, dstRoiSize, srcRoiOffset, srcRoiSize, For::LongSizes);
}
