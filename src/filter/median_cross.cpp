// Medians under crosses, and under 3 x 3 masks that count the centre several times. All pixels
// under the mask are in memory.
#include <nuqi/median.h>

#include "core/unroll.h"
#include "filter/median_small.h"

namespace nuqi {
namespace {

using namespace medians;

// Rejects all sizes but the two that filterCross knows. It relies on this, since it takes any mask
// other than 3 x 3 for 5 x 5.
NuqStatus checkFixedMask(NuqMaskSize mask) {
  return mask == nuqMask3x3 || mask == nuqMask5x5 ? nuqOk : nuqErrMaskSize;
}

// The median of nine unsorted values.
template <typename V>
NUQI_INLINE V medianOfNine(const V (&v)[9]) {
  // How the nine values are split into threes doesn't matter for the median, so callers may pass
  // them in any order.
  V columns[3][3] = {{v[0], v[1], v[2]}, {v[3], v[4], v[5]}, {v[6], v[7], v[8]}};
  for (auto& column : columns) sortColumn(column);
  return medianOfColumns(std::integral_constant<int, 3>{}, [&](int rank, int column) {
    return columns[column][rank];
  });
}

template <typename T>
NuqStatus filterCross(Layout layout, Image<const T> src, Image<T> dst, const Region& region,
                      NuqMaskSize mask) {
  if (NuqStatus status = firstError(notNull(src.pixels, dst.pixels), notEmpty(region),
                                    positiveSteps(src.step, dst.step), checkFixedMask(mask))) {
    return status;
  }
  for (int64_t y = 0; y < region.height; ++y) {
    // `first` and `elements` count elements, not pixels. Channels are filtered as one long
    // single-channel row, so the region below is one row high and its steps can be 0.
    fillRow(layout, dst.row(y), region.width, [&](T* results, int64_t first, int64_t elements) {
      const auto filter = [&](auto median, auto... sources) {
        mapPixels<Layout::C1>(Image<T>{results, 0}, {elements, 1}, median, sources...);
      };
      // Neighbours in a row are a whole pixel apart, so that each channel only meets its own: with
      // three elements per pixel, column -2 starts 6 elements earlier.
      const auto at = [&](int64_t column, int64_t row) {
        return Image<const T>{src.row(y + row) + first + column * elementsOf(layout), 0};
      };
      if (mask == nuqMask3x3) {
        filter([](auto... v) NUQI_INLINE_LAMBDA { return medianOf<Network::Five>(v...); },
               at(-1, 0), at(0, 0), at(1, 0), at(0, 1), at(0, -1));
      } else {
        // Only the two lines through the centre count, 1 + 4 * 2 = 9 pixels. Row 0 of the region
        // reads source rows -2 to 2.
        filter([](auto... v) NUQI_INLINE_LAMBDA { return medianOfNine({v...}); }, at(0, -2),
               at(0, -1), at(-2, 0), at(-1, 0), at(0, 0), at(1, 0), at(2, 0), at(0, 1), at(0, 2));
      }
    });
  }
  return nuqOk;
}

// The median if the centre counts `weight` times: the centre, clamped to the range between two of
// its eight neighbours, which are sorted to find them.
template <int weight, typename V>
NUQI_INLINE V weightedMedian(V centre, V (&v)[8]) {
  // Batcher's sorting network for eight values.
  constexpr int pairs[][2] = {
      {0, 1}, {2, 3}, {4, 5}, {6, 7}, {0, 2}, {1, 3}, {4, 6}, {5, 7}, {1, 2}, {5, 6},
      {0, 4}, {1, 5}, {2, 6}, {3, 7}, {2, 4}, {3, 5}, {1, 2}, {3, 4}, {5, 6}};
  unroll<std::size(pairs)>([&](auto i) NUQI_INLINE_LAMBDA {
    sort(v[pairs[i][0]], v[pairs[i][1]]);
  });
  // With weight 3 there are 11 values, and the median has index 5. A centre below all neighbours
  // fills indices 0 to 2, which leaves v[2] at index 5; one above them all leaves v[5] there. So
  // rank is 2, and the limits are v[2] and v[5].
  constexpr int rank = (7 - weight) / 2;
  return minimum(maximum(centre, v[rank]), v[7 - rank]);
}

template <int weight>
void filterWeighted(Image<const uint8_t> src, Image<uint8_t> dst, const Region& region) {
  const auto at = [=](int64_t x, int64_t y) {
    return Image<const uint8_t>{src.row(y) + x, src.step};
  };
  mapPixels<Layout::C1>(
      dst, region,
      [](auto centre, auto... neighbours) NUQI_INLINE_LAMBDA {
        // A local array, because weightedMedian sorts it in place.
        decltype(centre) v[8] = {neighbours...};
        return weightedMedian<weight>(centre, v);
      },
      at(0, 0), at(-1, -1), at(0, -1), at(1, -1), at(-1, 0), at(1, 0), at(-1, 1), at(0, 1),
      at(1, 1));
}

}  // namespace
}  // namespace nuqi

using namespace nuqi;

#define CROSS_FORM(code, T, layout)                                                                \
  NuqStatus nuqiFilterMedianCross_##code##_##layout##R(                                            \
      const T* src, int32_t srcStep, T* dst, int32_t dstStep, NuqSize roiSize, NuqMaskSize mask) { \
    return filterCross<T>(Layout::layout, {src, srcStep}, {dst, dstStep}, roiSize, mask);          \
  }
#define TYPE(code, T)     \
  CROSS_FORM(code, T, C1) \
  CROSS_FORM(code, T, C3) \
  CROSS_FORM(code, T, AC4)

TYPE(8u, uint8_t)
TYPE(16u, uint16_t)
TYPE(16s, int16_t)

NuqStatus nuqiFilterMedianWeightedCenter3x3_8u_C1R(const uint8_t* src, int32_t srcStep,
                                                   uint8_t* dst, int32_t dstStep, NuqSize roiSize,
                                                   int32_t weight) {
  const Region region(roiSize);
  // The weight must be checked before the switch: 0 would give (0 - 1) / 2 = 0 and pass for weight
  // 1.
  if (NuqStatus status =
          firstError(notNull(src, dst), notEmpty(region), positiveSteps(srcStep, dstStep),
                     weight < 1 ? nuqErrWeight : nuqOk)) {
    return status;
  }
  const Image<const uint8_t> source{src, srcStep};
  const Image<uint8_t> results{dst, dstStep};
  // An even weight shares the case of the odd one below it: 4 gives 3 / 2 = 1, and so weight 3.
  switch ((weight - 1) / 2) {
    case 0:
      filterWeighted<1>(source, results, region);
      break;
    case 1:
      filterWeighted<3>(source, results, region);
      break;
    case 2:
      filterWeighted<5>(source, results, region);
      break;
    case 3:
      filterWeighted<7>(source, results, region);
      break;
    default:
      // From weight 9 on, the centre outnumbers its eight neighbours and is itself the median.
      copyPixels(Layout::C1, source, results, region);
  }
  // The warning comes with complete results, unlike the errors above.
  return weight % 2 == 0 ? nuqWarnEvenWeight : nuqOk;
}
