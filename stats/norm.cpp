// The norms of images.
#include "stats/norm.h"

#include <nuqi/norm.h>

namespace nuqi {
namespace {

// Nothing is computed or stored unless checkNorm accepts the arguments.
template <Measure measure, Layout layout, typename T>
NuqStatus norm(const Image<const T>& src, const Region& region, double* norms,
               NuqHint hint = nuqHintNone) {
  if (NuqStatus status = checkNorm(norms, region, src)) return status;
  storeResults(normsOfImage<measure, layout>(region, hint, src), norms);
  return nuqOk;
}

}  // namespace
}  // namespace nuqi

// The optional last argument names a trailing NuqHint parameter, which is passed on to norm.
// Without it, the function has no such parameter and norm falls back to nuqHintNone.
#define NUQI_NORM(measure, code, T, layout, ...)                        \
  NuqStatus nuqiNorm_##measure##_##code##_##layout##R(                  \
      const T* src, int32_t srcStep, NuqSize roiSize,                   \
      double* norm __VA_OPT__(, NuqHint) __VA_ARGS__) {                 \
    return nuqi::norm<nuqi::Measure::measure, nuqi::Layout::layout, T>( \
        {src, srcStep}, roiSize, norm __VA_OPT__(, ) __VA_ARGS__);      \
  }

NUQI_NORMS
