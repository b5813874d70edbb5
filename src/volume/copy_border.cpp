/*
 * Copies a volume plane by plane into a destination and fills the space around it with a constant
 * or with the nearest source voxels. The exported functions, generated by a macro, wrap pointers
 * and steps into volumes and call copyWithBorder, which checks the arguments before copyBordered
 * writes anything. copyBordered checks nothing itself, so its callers must pass sizes that fit.
 * The front and back borders come from the choice of source plane, those within a plane from
 * BorderedRows.
 */
#include "volume/copy_border.h"

#include <nuqr/copy_border.h>

#include <algorithm>

#include "data/border.h"
#include "data/copy.h"
#include "frame/alias.h"
#include "volume/check.h"

namespace nuqi {

// A null `value` selects replication. The source needs at least one plane, as the clamp below
// requires an upper limit of 0 or more.
template <typename T>
void copyBordered(const Volume<const T>& src, const VolumeSize& srcSize, const Volume<T>& dst,
                  const VolumeSize& dstSize, int64_t left, int64_t top, int64_t front,
                  const T* value) {
  // A copy, since the caller's value may lie in the destination.
  const T constant = value == nullptr ? T{} : loadElement(value);
  const Pattern<T> pattern(constant);
  const Border<T> border(
      Layout::C1, value == nullptr ? nuqBorderReplicate : nuqBorderConstant, &constant);
  for (int64_t z = 0; z < dstSize.depth; ++z) {
    // With front = 2, 3 source planes and 7 destination planes, z - front runs from -2 to 4 and
    // `from` is 0, 0, 0, 1, 2, 2, 2.
    const int64_t from = std::clamp<int64_t>(z - front, 0, srcSize.depth - 1);
    // The clamp changed the index, so this plane lies before or behind the source. In the example
    // above, these are planes 0, 1, 5 and 6.
    if (value != nullptr && from != z - front) {
      setRegion(pattern, dst.plane(z), dstSize.width, dstSize.height);
    } else {
      // The region is given in source coordinates, hence the negative origin: destination column x
      // shows source column x - left.
      BorderedRows<T>(Layout::C1, src.plane(from), srcSize.plane(), border,
                      {-left, -top, dstSize.width, dstSize.height})
          .copyAll(dst.plane(z));
    }
  }
}

// The header only declares the template, so other source files can link only to the element types
// instantiated here.
template void copyBordered(const Volume<const uint8_t>&, const VolumeSize&, const Volume<uint8_t>&,
                           const VolumeSize&, int64_t, int64_t, int64_t, const uint8_t*);
template void copyBordered(const Volume<const int16_t>&, const VolumeSize&, const Volume<int16_t>&,
                           const VolumeSize&, int64_t, int64_t, int64_t, const int16_t*);
template void copyBordered(const Volume<const uint16_t>&, const VolumeSize&,
                           const Volume<uint16_t>&, const VolumeSize&, int64_t, int64_t, int64_t,
                           const uint16_t*);
template void copyBordered(const Volume<const float>&, const VolumeSize&, const Volume<float>&,
                           const VolumeSize&, int64_t, int64_t, int64_t, const float*);
template void copyBordered(const Volume<const double>&, const VolumeSize&, const Volume<double>&,
                           const VolumeSize&, int64_t, int64_t, int64_t, const double*);

namespace {

// The order is that of the exported functions, top before left, while copyBordered takes left
// first.
struct Borders {
  int64_t top, left, front;
};

// Plane steps must be at least as large as row steps, and row steps positive.
template <typename T>
NuqStatus checkSteps(const Volume<T>& volume) {
  // Together the two tests also make the plane step positive.
  return volume.planeStep < volume.rowStep || volume.rowStep < 1 ? nuqErrStep : nuqOk;
}

// For a constant border, the destination may be too shallow: the last planes are then left out.
template <bool isConst, typename T>
NuqStatus copyWithBorder(const Volume<const T>& src, const VolumeSize& srcSize,
                         const Volume<T>& dst, const VolumeSize& dstSize, const Borders& borders,
                         const T* value) {
  if (NuqStatus status = firstError(notNull(src.voxels, dst.voxels), notEmpty(srcSize),
                                    notEmpty(dstSize), checkSteps(src), checkSteps(dst))) {
    return status;
  }
  // Subtracting avoids the overflow that before + size could cause, and the first two tests keep
  // the difference from being negative. With whole = 8 and size = 5, before = 3 fits and 4
  // doesn't.
  const auto fits = [](int64_t before, int64_t size, int64_t whole) {
    return before >= 0 && before <= whole && size <= whole - before;
  };
  // With 0, only the front border has to fit. For front = 1, 5 source planes and 3 destination
  // planes, source planes 0 and 1 are copied and the other three left out.
  const int64_t neededDepth = isConst ? 0 : srcSize.depth;
  if (!fits(borders.left, srcSize.width, dstSize.width) ||
      !fits(borders.top, srcSize.height, dstSize.height) ||
      !fits(borders.front, neededDepth, dstSize.depth)) {
    return nuqErrSize;
  }
  // copyBordered would take null as a request to replicate, so it has to be refused here.
  if (isConst && value == nullptr) return nuqErrNullPointer;
  copyBordered(src, srcSize, dst, dstSize, borders.left, borders.top, borders.front, value);
  return nuqOk;
}

}  // namespace
}  // namespace nuqi

using namespace nuqi;

// Steps and borders are all int64_t, so swapping two of them in the braces would still compile.
#define FORMS(code, T)                                                                        \
  NuqStatus nuqrCopyConstBorder_##code##_C1V_L(                                               \
      const T* src, int64_t srcPlaneStep, int64_t srcStep, NuqVolumeSizeL srcSize, T* dst,    \
      int64_t dstPlaneStep, int64_t dstStep, NuqVolumeSizeL dstSize, int64_t topBorderHeight, \
      int64_t leftBorderWidth, int64_t frontBorderDepth, const T* value) {                    \
    return copyWithBorder<true, T>(                                                           \
        {src, srcPlaneStep, srcStep}, srcSize, {dst, dstPlaneStep, dstStep}, dstSize,         \
        {topBorderHeight, leftBorderWidth, frontBorderDepth}, value);                         \
  }                                                                                           \
  NuqStatus nuqrCopyReplicateBorder_##code##_C1V_L(                                           \
      const T* src, int64_t srcPlaneStep, int64_t srcStep, NuqVolumeSizeL srcSize, T* dst,    \
      int64_t dstPlaneStep, int64_t dstStep, NuqVolumeSizeL dstSize, int64_t topBorderHeight, \
      int64_t leftBorderWidth, int64_t frontBorderDepth) {                                    \
    return copyWithBorder<false, T>(                                                          \
        {src, srcPlaneStep, srcStep}, srcSize, {dst, dstPlaneStep, dstStep}, dstSize,         \
        {topBorderHeight, leftBorderWidth, frontBorderDepth}, nullptr);                       \
  }

FORMS(8u, uint8_t)
FORMS(16u, uint16_t)
FORMS(32f, float)
FORMS(64f, double)

NUQI_ALIAS(nuqrCopyConstBorder_16s_C1V_L, nuqrCopyConstBorder_16u_C1V_L);
// Voxels are copied without arithmetic, so the 16u code serves signed values too.
NUQI_ALIAS(nuqrCopyReplicateBorder_16s_C1V_L, nuqrCopyReplicateBorder_16u_C1V_L);
