/*
 * Checks the remapping of volumes, where three maps give the source point of each result.
 * expectRemapped fills the maps with random points, has sampleAt compute what each point should
 * give, and compares the volume and the plane forms with it for three voxel types. Further tests
 * cover cuboids one voxel thick, floating-point exceptions, sources with a single plane, which
 * must behave like images, and rejected arguments. The macro at the top hides the typed library
 * names behind overloads, so that templates can call them.
 */
#include <nuqi/remap.h>
#include <nuqr/remap.h>

#include <cfenv>

#include "tests/volume/sampling.h"

namespace nuqi::test {
namespace {

// Defines three overloads per voxel type. The steps of map[0] are passed for all three maps, so
// these must have the same size and placement. The argument of remapImage only selects the type,
// and its value is not used.
#define FORMS(code, T)                                                                         \
  NuqStatus remap(TestVolume<T>& src, const NuqCuboid& voi, TestVolume<float>(&map)[3],        \
                  TestVolume<T>& dst, NuqInterpolation interpolation) {                        \
    return nuqrRemap_##code##_C1V(                                                             \
        src.voxels(), src.size(), src.step(), src.planeStep(), voi, map[0].voxels(),           \
        map[1].voxels(), map[2].voxels(), map[0].step(), map[0].planeStep(), dst.voxels(),     \
        dst.step(), dst.planeStep(), dst.size(), interpolation);                               \
  }                                                                                            \
  NuqStatus remapPlanes(TestVolume<T>& src, const NuqCuboid& voi, TestVolume<float>(&map)[3],  \
                        TestVolume<T>& dst, NuqInterpolation interpolation) {                  \
    const std::vector<T*> from = src.planes(), to = dst.planes();                              \
    const std::vector<float*> x = map[0].planes(), y = map[1].planes(), z = map[2].planes();   \
    return nuqrRemap_##code##_C1PV(                                                            \
        from.data(), src.size(), src.step(), voi, x.data(), y.data(), z.data(), map[0].step(), \
        to.data(), dst.step(), dst.size(), interpolation);                                     \
  }                                                                                            \
  constexpr auto remapImage(T) {                                                               \
    return nuqiRemap_##code##_C1R;                                                             \
  }
FORMS(8u, uint8_t)
FORMS(16u, uint16_t)
FORMS(32f, float)

// Points in and around the cuboid. Some are at integers and halves, some on its faces, and some far
// outside or NaN.
float pointNear(int first, int count) {
  // Takes a remainder, so the result is in 0 to below - 1, and below must be positive.
  const auto random = [](int below) { return static_cast<int>(randomEngine()() % below); };
  // For first = 2 and count = 9, case 0 gives the halves from 1.5 to 10.5, both faces included,
  // and case 1 the integers from 2 to 10. Case 2 gives NaN, a point far below or 13, and case 3
  // the last voxel, 10. The other eight of twelve draws spread over 1.9 to about 10.9, slightly
  // past the outermost voxel centres.
  switch (random(12)) {
    case 0:
      return first + random(count + 1) - 0.5f;
    case 1:
      return static_cast<float>(first + random(count));
    case 2:
      return std::vector<float>{NAN, -3e9f, static_cast<float>(first + count + 2)}[random(3)];
    case 3:
      return static_cast<float>(first + count - 1);
    default:
      return static_cast<float>(first) - 0.1f + random(10000) * 0.0001f * static_cast<float>(count);
  }
}

// best caps the interpolation for sources with few voxels along an axis. It follows the size of
// the volume and not of the cuboid: a cuboid of one voxel in a volume of 7 x 6 x 5 keeps the
// default, but a volume 3 wide is limited to linear and one that is 1 high to nearest.
struct Case {
  NuqVolumeSize size;
  NuqCuboid voi;
  NuqInterpolation best = nuqInterCubicB05C03;
};

const Case cases[] = {
    {{12, 9, 10}, {0, 0, 0, 12, 9, 10}},
    {{12, 9, 10}, {2, 1, 3, 9, 7, 99}},
    {{7, 6, 5}, {0, 3, 4, 1, 1, 1}},
    {{7, 6, 5}, {6, 0, 0, 1, 2, 1}},
    {{3, 9, 9}, {0, 0, 0, 3, 9, 9}, nuqInterLinear},
    {{9, 1, 9}, {0, 0, 0, 9, 1, 9}, nuqInterNearest},
};

// Maps and expected results are made in the same pass, before any call, because the reference also
// needs the original contents of dst.
template <typename T>
void expectRemapped() {
  for (const Case& c : cases) {
    for (NuqInterpolation interpolation : {1, 2, 4, 5, 6, 7}) {
      const NuqVolumeSize size = {37, 5, 3};
      // The modes alternate between the two placements, so the source lies against a guard at its
      // end for 2, 4 and 6 and at its start for 1, 5 and 7.
      TestVolume<T> src(
          c.size, interpolation % 2 == 0 ? Placement::EndsAtGuard : Placement::StartsAtGuard);
      TestVolume<T> dst(size, Placement::OddAddress);
      TestVolume<T> expected = dst, planar = dst;
      TestVolume<float> map[] = {{size, Placement::StartsAtGuard},
                                 {size, Placement::StartsAtGuard},
                                 {size, Placement::StartsAtGuard}};
      expected.forEach([&](int x, int y, int z) {
        // The cuboid may reach past the volume, so its extent is cut first: a depth of 99 from z =
        // 3 in a volume 10 deep leaves 7 planes.
        const double point[] = {pointNear(c.voi.x, std::min(c.voi.width, c.size.width - c.voi.x)),
                                pointNear(c.voi.y, std::min(c.voi.height, c.size.height - c.voi.y)),
                                pointNear(c.voi.z, std::min(c.voi.depth, c.size.depth - c.voi.z))};
        // Loses nothing, as pointNear returned floats. The reference and the library therefore see
        // the very same points.
        for (int i = 0; i < 3; ++i) map[i].set(x, y, z, static_cast<float>(point[i]));
        // Taking the minimum relies on the numeric order of the modes. The last argument hands
        // over what dst holds now, so this has to run before remap overwrites it.
        expected.set(
            x, y, z, sampleAt(src, c.voi, std::min(interpolation, c.best), point, dst.at(x, y, z)));
      });
      ASSERT_EQ(remap(src, c.voi, map, dst, interpolation), nuqOk);
      ASSERT_SAME_VOLUME(dst, expected)
          << "case " << &c - cases << ", interpolation " << interpolation << ", " << sizeof(T);
      ASSERT_EQ(remapPlanes(src, c.voi, map, planar, interpolation), nuqOk);
      ASSERT_SAME_VOLUME(planar, expected) << "planes, case " << &c - cases;
    }
  }
}

TEST(VolumeRemap, SamplesThePointsOfTheMaps) {
  expectRemapped<uint8_t>();
  expectRemapped<uint16_t>();
  expectRemapped<float>();
}

// If a cuboid is one voxel thick, voxels beside it must not affect the result.
TEST(VolumeRemap, IgnoresVoxelsBesideThinCuboids) {
  TestVolume<float> src({4, 4, 4}, Placement::EndsAtGuard), dst({1, 1, 1}, Placement::EndsAtGuard);
  // A neighbour that is read and weighted with zero would still show, because 0 * NaN is NaN.
  src.fillWith({NAN});
  TestVolume<float> map[] = {dst, dst, dst};
  // The first, an inner and the last voxel along each axis. At 3 there is no next voxel to read,
  // at 0 no previous one.
  for (int at : {0, 2, 3}) {
    src.set(at, at, at, 5);
    for (auto& axis : map) axis.set(0, 0, 0, static_cast<float>(at));
    ASSERT_EQ(remap(src, {at, at, at, 1, 1, 1}, map, dst, nuqInterLinear), nuqOk);
    EXPECT_EQ(dst.at(0, 0, 0), 5) << at;
  }
}

// Maps often use such points to mark results without a source. Callers may have unmasked
// floating-point exceptions.
TEST(VolumeRemap, PointsFarOutsideRaiseNoExceptions) {
  TestVolume<float> src({5, 5, 5}, Placement::Contiguous), dst({9, 1, 1}, Placement::Contiguous);
  TestVolume<float> map[] = {dst, dst, dst};
  // The far points alternate with usable ones, so both kinds meet within a row. Converting 1e30 to
  // an integer directly would raise FE_INVALID.
  for (auto& axis : map) axis.fillWith({2.25f, -1e30f, 1, 1e30f});
  src.fillWith({3});
  for (NuqInterpolation interpolation : {nuqInterNearest, nuqInterLinear, nuqInterCubic}) {
    // The flags are sticky, so what earlier code raised has to be cleared right before the call.
    // Inexact results are normal and not tested for.
    std::feclearexcept(FE_ALL_EXCEPT);
    ASSERT_EQ(remap(src, {0, 0, 0, 5, 5, 5}, map, dst, interpolation), nuqOk);
    EXPECT_EQ(std::fetestexcept(FE_INVALID | FE_OVERFLOW), 0) << interpolation;
  }
}

TEST(VolumeRemap, RemapsSinglePlanesAsImages) {
  // A lambda has no convenient way to take explicit template arguments, so the first parameter
  // exists only to deduce T.
  const auto expectImage = []<typename T>(T, NuqInterpolation interpolation, NuqStatus status) {
    // The maps and results have two planes but the source has one. The image call writes the first
    // plane only, so a match means that the second plane stays untouched in the volume forms too.
    const NuqVolumeSize size = {9, 5, 2};
    TestVolume<T> src({8, 6, 1}, Placement::EndsAtGuard), dst(size, Placement::EndsAtGuard);
    TestVolume<T> expected = dst, planar = dst;
    TestVolume<float> map[] = {{size, Placement::EndsAtGuard},
                               {size, Placement::EndsAtGuard},
                               {size, Placement::EndsAtGuard}};
    for (auto& axis : map) axis.fillWith({1.5f, 0, 3.25f, 4.75f, 2});
    // Here the image function itself provides the expected values, including its status: with a
    // rejected mode, both must fail alike.
    EXPECT_EQ(remapImage(T{})(src.voxels(), {8, 6}, src.step(), {1, 0, 7, 6}, map[0].voxels(),
                              map[0].step(), map[1].voxels(), map[1].step(), expected.voxels(),
                              expected.step(), {9, 5}, interpolation),
              status);
    // The cuboid starts at z = 3 though the source has just one plane. Neither this nor the z map
    // may matter.
    EXPECT_EQ(remap(src, {1, 0, 3, 7, 6, 1}, map, dst, interpolation), status);
    ASSERT_SAME_VOLUME(dst, expected);
    EXPECT_EQ(remapPlanes(src, {1, 0, 3, 7, 6, 1}, map, planar, interpolation), status);
    ASSERT_SAME_VOLUME(planar, expected);
  };
  expectImage(uint8_t{}, nuqInterLinear, nuqOk);
  expectImage(uint16_t{}, nuqInterNearest, nuqOk);
  expectImage(float{}, nuqInterLinear, nuqOk);
  expectImage(float{}, nuqInterBSpline, nuqErrInterpolation);
}

TEST(VolumeRemap, RejectsWrongArguments) {
  TestVolume<uint8_t> src({4, 4, 4}, Placement::Contiguous), dst({3, 3, 3}, Placement::Contiguous);
  const TestVolume<uint8_t> before = dst;
  TestVolume<float> map[] = {{dst.size(), Placement::Contiguous},
                             {dst.size(), Placement::Contiguous},
                             {dst.size(), Placement::Contiguous}};
  for (auto& axis : map) axis.fillWith({1});
  // Besides the status, each call is checked to have left dst alone, also when it only returns a
  // warning.
  const auto expectStatus = [&](NuqStatus status, NuqCuboid voi, NuqInterpolation interpolation) {
    EXPECT_EQ(remap(src, voi, map, dst, interpolation), status);
    ASSERT_SAME_VOLUME(dst, before);
  };
  // Mode 3 is invalid too, so these calls show the precedence: a wrong size comes before a wrong
  // mode, and a wrong mode before a cuboid outside the source.
  expectStatus(nuqErrSize, {0, -1, 0, 4, 4, 4}, 3);
  expectStatus(nuqErrSize, {0, 0, 0, 4, 4, 0}, 3);
  expectStatus(nuqErrInterpolation, {4, 0, 0, 4, 4, 4}, 3);
  expectStatus(nuqErrInterpolation, {0, 0, 0, 4, 4, 4}, nuqInterLinear | nuqInterSmoothEdge);
  expectStatus(nuqWarnVolumeOutside, {0, 4, 0, 4, 4, 4}, nuqInterLinear);
  // Passes the sizes separately from the volumes, with the steps of contiguous data spelled out: 4
  // and 16 bytes for the source, 12 and 36 for maps of 3 x 3 floats per plane, 3 and 9 for the
  // results.
  const auto call = [&](const float* z, NuqVolumeSize srcSize, NuqVolumeSize dstSize) {
    return nuqrRemap_8u_C1V(src.voxels(), srcSize, 4, 16, {0, 0, 0, 4, 4, 4}, map[0].voxels(),
                            map[1].voxels(), z, 12, 36, dst.voxels(), 3, 9, dstSize, 3);
  };
  // The source width is zero as well, but the null pointer is reported first.
  EXPECT_EQ(call(nullptr, {0, 4, 4}, {3, 3, 3}), nuqErrNullPointer);
  EXPECT_EQ(call(map[2].voxels(), {4, 4, 0}, {3, 3, 3}), nuqErrSize);
  EXPECT_EQ(call(map[2].voxels(), {4, 4, 4}, {3, 0, 3}), nuqErrSize);
}

}  // namespace
}  // namespace nuqi::test
