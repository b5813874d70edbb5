// The norms of the difference of two images.
#include <nuqi/norm_diff.h>

#include "stats/norm.h"

namespace nuqi {

// Takes each channel's norm of image1 - image2 in one call of normsOf, without the split into
// parts that ownNorm makes for wide 8u images. Arguments must have passed checkNorm, as normDiff
// and normRel ensure.
template <Measure measure, Layout layout, typename T>
[[gnu::noinline]] Norms<layout> ownNormDiff(const Region& region, NuqHint hint,
                                            const Image<const T>& image1,
                                            const Image<const T>& image2) {
  // Integer differences are unsigned: for 16s, 32767 and -32768 are 65535 apart, which still fits
  // 16 bits.
  return normsOf<OfDifference, measure, layout>(region, hint, image1, image2);
}

namespace {

template <Measure measure, Layout layout, typename T>
NuqStatus normDiff(const Image<const T>& src1, const Image<const T>& src2, const Region& region,
                   double* norms, NuqHint hint = nuqHintNone) {
  // On an error, norms stays unwritten.
  if (NuqStatus status = checkNorm(norms, region, src1, src2)) return status;
  storeResults(ownNormDiff<measure, layout>(region, hint, src1, src2), norms);
  return nuqOk;
}

}  // namespace
}  // namespace nuqi

using namespace nuqi;

// The explicit instantiation lets norm_rel.cpp link to ownNormDiff, whose body is visible only
// here. Without a hint argument, normDiff falls back to nuqHintNone.
#define NUQI_NORM(measure, code, T, layout, ...)                                         \
  template Norms<Layout::layout> nuqi::ownNormDiff<Measure::measure, Layout::layout>(    \
      const Region&, NuqHint, const Image<const T>&, const Image<const T>&);             \
  NuqStatus nuqiNormDiff_##measure##_##code##_##layout##R(                               \
      const T* src1, int32_t src1Step, const T* src2, int32_t src2Step, NuqSize roiSize, \
      double* norm __VA_OPT__(, NuqHint) __VA_ARGS__) {                                  \
    return normDiff<Measure::measure, Layout::layout, T>(                                \
        {src1, src1Step}, {src2, src2Step}, roiSize, norm __VA_OPT__(, ) __VA_ARGS__);   \
  }

NUQI_NORMS
