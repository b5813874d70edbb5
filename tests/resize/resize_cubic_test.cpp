/*
 * Compares cubic resizing with a Catmull-Rom reference of radius 2, thus four pixels along each
 * axis, and pins the results with twelve checksums.
 */
#include <nuqi/resize_cubic.h>

#include "tests/resize/support.h"

namespace nuqi::test {
namespace {

TEST(ResizeCubic, InterpolatesBetweenSixteenPixels) {
  const Resize cubic = {{nuqInterCubic}, filterRatios, byDistance(2, catmullRom)};
  const auto found = ALL_RESIZED(nuqiResizeCubic, cubic);
  EXPECT_EQ(found, (ChecksumsOfAll{
                       4279884262, 1913270110, 2795539095, 2927285790, 637503863, 2850435871,
                       3115022169, 2033764569, 2285021956, 632499604, 2544679264, 2000171806}));
}

}  // namespace
}  // namespace nuqi::test
