#include <nuqi/resize_nearest.h>

#include "tests/resize/support.h"

namespace nuqi::test {
namespace {

// Widths around the sizes of registers, enlarged and reduced by small and by large factors,
// including 1/2, 1/3 and about 1/4.
const std::vector<Ratio> ratios = {
    {{1, 1}, {70, 3}},    {{4, 4}, {2, 2}},     {{16, 3}, {16, 5}},  {{33, 7}, {34, 20}},
    {{60, 9}, {41, 6}},   {{100, 5}, {43, 9}},  {{200, 4}, {51, 3}}, {{700, 3}, {100, 4}},
    {{2000, 2}, {17, 1}}, {{31, 3}, {300, 10}}, {{9, 9}, {7, 7}},    {{5, 4}, {4, 300}},
    {{70, 4}, {35, 2}},   {{105, 3}, {35, 3}},  {{141, 3}, {35, 1}}, {{26, 2}, {13, 1}},
    {{24, 2}, {8, 1}},    {{44, 2}, {11, 1}},   {{33, 3}, {33, 3}}};

TEST(ResizeNearest, CopiesTheNearestPixels) {
  const auto under = [](double scale, int result) {
    return Weights{static_cast<int>(std::fma(scale, result + 0.5, -1e-10)), {1}};
  };
  ALL_RESIZED(nuqiResizeNearest, (Resize{{nuqInterNearest}, ratios, under, 0}));
}

}  // namespace
}  // namespace nuqi::test
