// The mean of the pixels under a rectangular mask, for images of doubles without a border.
#include <nuqi/box.h>

#include "filter/box_floats.h"

namespace nuqi {
namespace {

using namespace box;

// The summation orders of doubles along a row.
template <int vectorLanes>
struct ThreeDoubles : BoxOrder {
  static constexpr int lanes = vectorLanes;

  // The partial and running sums are ignored: each window is added up anew, so no rounding error
  // is carried along the row.
  template <typename X, typename V>
  static V sum(auto, X x, V, V) {
    return (x(0) + x(1)) + x(2);
  }
};

template <int vectorLanes>
struct FiveDoubles : BoxOrder {
  static constexpr int lanes = vectorLanes;

  template <typename X, typename V>
  static V sum(auto, X x, V, V) {
    return ((x(0) + x(1)) + (x(2) + x(3))) + x(4);
  }
};

// Even and odd columns have separate running sums. These exclude the last pixel under the mask, and
// in the last row the last two.
template <int vectorLanes>
struct ManyDoubles : BoxOrder {
  static constexpr int lanes = vectorLanes, rowsAtOnce = 4;

  // Needs a width of 4 or at least 6, which the dispatch in filterDoubles ensures. For a width of
  // 6, this adds pixels 0 to 4, or 0 to 3 in the last row.
  template <typename X>
  auto first(Phase phase, X x) const {
    const int64_t count = phase == Last ? width - 2 : width - 1;
    const bool isPair = phase == Last && count % 2 == 0;
    auto sum = isPair ? x(0) + x(1) : x(0) + (x(1) + x(2));
    int64_t i = isPair ? 2 : 3;
    for (; i + 1 < count; i += 2) sum = (x(i) + x(i + 1)) + sum;
    return i < count ? sum + x(i) : sum;
  }
  // The incoming sum covers the whole mask. Moving on by two columns drops x(0) and x(1). Outside
  // the last row x(width) joins here, leaving one pixel for sum() to add; in the last row both new
  // pixels are left to it.
  template <typename X, typename V>
  V next(Phase phase, bool, X x, V sum) const {
    return ((phase == Last ? sum : sum + x(width)) - x(1)) - x(0);
  }
  template <typename X, typename V>
  V rest(Phase phase, int64_t, X x, V sum) const {
    return next(phase, false, x, sum);
  }
  template <typename X, typename V>
  V sum(auto at, X x, V p, V) const {
    return at.phase == Last ? (x(width - 2) + x(width - 1)) + p : x(width - 1) + p;
  }
};

NuqStatus filterDoubles(Image<const double> src, Image<double> dst, const Region& region,
                        const Mask& mask, NuqPoint anchor) {
  constexpr int64_t pixel = sizeof(double);
  if (NuqStatus status = firstError(notNull(src.pixels, dst.pixels), notEmpty(region),
                                    atLeastOne(std::min(mask.width, mask.height)))) {
    return status;
  }
  // Under a mask 3 wide, a region 10 wide reads 12 doubles per source row, so the source step must
  // be at least 96 bytes. Negative steps fail here too.
  if (src.step < (region.width + mask.width - 1) * pixel || dst.step < region.width * pixel) {
    return nuqErrStep;
  }
  src = withRoundedSteps(src);
  // From here on the source starts at the first pixel under the first mask, so the anchor is no
  // longer needed.
  src.pixels = src.row(-int64_t{anchor.y}) - anchor.x;
  const double scale = 1 / (static_cast<double>(mask.width) * static_cast<double>(mask.height));
  dst = withRoundedSteps(dst);
  // The argument only selects the Order type; its value is unused.
  const auto run = [&]<typename Order>(Order) {
    filterFloatRows<double>(
        rowKernel<double, Order>, {mask.width}, scale, src, dst, region, mask.height, nullptr);
    return nuqOk;
  };
  const bool isNarrow = region.width < 4;
  // This has to precede the other choices: ManyDoubles starts with up to three pixels, too many
  // for such narrow masks.
  if (mask.width <= 2 || mask.height == 1) return run(OneByOne());
  if (mask.width == 3) return isNarrow ? run(ThreeDoubles<1>()) : run(ThreeDoubles<4>());
  if (mask.width == 5) return isNarrow ? run(FiveDoubles<1>()) : run(FiveDoubles<4>());
  return region.width == 1 ? run(ManyDoubles<1>()) : run(ManyDoubles<2>());
}

}  // namespace
}  // namespace nuqi

using namespace nuqi;

NuqStatus nuqiFilterBox_64f_C1R(const double* src, int32_t srcStep, double* dst, int32_t dstStep,
                                NuqSize roiSize, NuqSize maskSize, NuqPoint anchor) {
  return filterDoubles({src, srcStep}, {dst, dstStep}, roiSize, maskSize, anchor);
}
