// The norms of images.
#include "stats/norm.h"

#include <nuqi/norm.h>

namespace nuqi {

// The L2 norm of a wide 8u image is put together from the norms of its parts. Squaring these again
// affects the last bit, so the width of the parts must not change.
template <Measure measure, Layout layout, typename T>
[[gnu::noinline]] Norms<layout> ownNorm(const Region& region, NuqHint hint,
                                        const Image<const T>& image) {
  constexpr int64_t widest = 32768;
  if (measure != Measure::L2 || sizeof(T) > 1 || region.width <= widest) {
    return normsOf<OfImage, measure, layout>(region, hint, image);
  }
  Norms<layout> sums{};
  for (int64_t x = 0; x < region.width; x += widest) {
    const Region part(std::min(widest, region.width - x), region.height);
    const Image<const T> first = {image.pixels + x * elementsOf(layout), image.step};
    const auto norms = normsOf<OfImage, measure, layout>(part, hint, first);
    for (size_t c = 0; c < sums.size(); ++c) sums[c] = std::fma(norms[c], norms[c], sums[c]);
  }
  for (double& sum : sums) sum = ownScalarSqrt_64f(sum);
  return sums;
}

namespace {

template <Measure measure, Layout layout, typename T>
NuqStatus norm(const Image<const T>& src, const Region& region, double* norms,
               NuqHint hint = nuqHintNone) {
  if (NuqStatus status = checkNorm(norms, region, src)) return status;
  storeResults(ownNorm<measure, layout>(region, hint, src), norms);
  return nuqOk;
}

}  // namespace
}  // namespace nuqi

using namespace nuqi;

#define NUQI_NORM(measure, code, T, layout, ...)                                  \
  template Norms<Layout::layout> nuqi::ownNorm<Measure::measure, Layout::layout>( \
      const Region&, NuqHint, const Image<const T>&);                             \
  NuqStatus nuqiNorm_##measure##_##code##_##layout##R(                            \
      const T* src, int32_t srcStep, NuqSize roiSize,                             \
      double* results __VA_OPT__(, NuqHint) __VA_ARGS__) {                        \
    return norm<Measure::measure, Layout::layout, T>(                             \
        {src, srcStep}, roiSize, results __VA_OPT__(, ) __VA_ARGS__);             \
  }

NUQI_NORMS
