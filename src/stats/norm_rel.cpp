// Relative errors: the norm of the difference of two images, divided by the norm of the second one.
#include <nuqi/norm_rel.h>

#include <bit>
#include <limits>

#include "core/float_environment.h"
#include "stats/norm.h"

namespace nuqi {
namespace {

// Writes the quotients of norms, or the roots of the quotients of squared norms. If the reference's
// norm is a NaN, it counts as 0, except for the Inf norm of C1 floats.
template <Measure measure, Layout layout, typename T>
NuqStatus writeQuotients(const Norms<layout>& differences, const Norms<layout>& references,
                         bool areSquared, double* quotients) {
  constexpr bool dividesByNan =
      std::is_same_v<T, float> && measure == Measure::Inf && layout == Layout::C1;
  NuqStatus status = nuqOk;
  for (size_t c = 0; c < references.size(); ++c) {
    double quotient;
    if (references[c] > 0 || (dividesByNan && ownIsNan_64f(references[c]))) {
      quotient = differences[c] / references[c];
      if (areSquared) quotient = ownScalarSqrt_64f(quotient);
    } else {
      // The NaN that the processor returns for 0 / 0, with its sign set.
      quotient = differences[c] == 0 ? std::bit_cast<double>(uint64_t{0xFFF8} << 48)
                                     : std::numeric_limits<double>::infinity();
      status = nuqWarnDivideByZero;
    }
    storeElement(quotients + c, quotient);
  }
  return status;
}

template <Measure measure, Layout layout, typename T>
NuqStatus normRel(const Image<const T>& src1, const Image<const T>& src2, const Region& region,
                  double* quotients, NuqHint hint = nuqHintNone) {
  if (NuqStatus status = checkNorm(quotients, region, src1, src2)) return status;
  // Computes both norms in one pass, except where that would change the last bits of the result.
  if constexpr (layout == Layout::C1 || measure != Measure::L2 ||
                (std::is_same_v<T, float> && layout == Layout::C4)) {
    if (layout == Layout::C1 || hint != nuqHintAccurate) {
      const auto norms = measureImages<OfBoth, measure, layout>(region, hint, src1, src2);
      return writeQuotients<measure, layout, T>(
          norms[0], norms[1], measure == Measure::L2, quotients);
    }
  }
  const auto references = ownNorm<measure, layout>(region, hint, src2);
  const auto differences = ownNormDiff<measure, layout>(region, hint, src1, src2);
  return writeQuotients<measure, layout, T>(differences, references, false, quotients);
}

}  // namespace
}  // namespace nuqi

#define NUQI_NORM(measure, code, T, layout, ...)                                           \
  NuqStatus nuqiNormRel_##measure##_##code##_##layout##R(                                  \
      const T* src1, int32_t src1Step, const T* src2, int32_t src2Step, NuqSize roiSize,   \
      double* quotient __VA_OPT__(, NuqHint) __VA_ARGS__) {                                \
    return nuqi::normRel<nuqi::Measure::measure, nuqi::Layout::layout, T>(                 \
        {src1, src1Step}, {src2, src2Step}, roiSize, quotient __VA_OPT__(, ) __VA_ARGS__); \
  }

NUQI_NORMS
