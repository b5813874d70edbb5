/*
 * Checks the affine warps of volumes against a slow reference that inverts the matrix and samples
 * the source point by point. Overloads made by a macro give each voxel type the same two calls,
 * one for volumes with a plane step and one for arrays of planes; `invert` and `draw` build the
 * expected volume, which is then compared bit by bit. As results depend on the last rounding, the
 * reference fixes the order of operations, not just the mathematics. Further tests cover copies,
 * outer faces, rounding modes, single planes and rejected arguments.
 */
#include <nuqi/warp_bilinear.h>
#include <nuqr/warp_affine.h>

#include "core/float_environment.h"
#include "tests/support/checksum.h"
#include "tests/support/exact_buffer.h"
#include "tests/volume/sampling.h"

namespace nuqi::test {
namespace {

// Overloads per voxel type let the templates below call one name. The plane form passes one
// pointer per plane instead of a plane step.
#define FORMS(code, T)                                                                         \
  NuqStatus warp(                                                                              \
      TestVolume<T>& src, const NuqCuboid& from, TestVolume<T>& dst, const NuqCuboid& to,      \
      const NuqAffineCoeffs3D matrix, NuqInterpolation interpolation) {                        \
    return nuqrWarpAffine_##code##_C1V(                                                        \
        src.voxels(), src.size(), src.step(), src.planeStep(), from, dst.voxels(), dst.step(), \
        dst.planeStep(), to, matrix, interpolation, nullptr);                                  \
  }                                                                                            \
  NuqStatus warpPlanes(                                                                        \
      TestVolume<T>& src, const NuqCuboid& from, TestVolume<T>& dst, const NuqCuboid& to,      \
      const NuqAffineCoeffs3D matrix, NuqInterpolation interpolation) {                        \
    const std::vector<T*> planes = src.planes(), results = dst.planes();                       \
    return nuqrWarpAffine_##code##_C1PV(                                                       \
        planes.data(), src.size(), src.step(), from, results.data(), dst.step(), to, matrix,   \
        interpolation, nullptr);                                                               \
  }
FORMS(8u, uint8_t)
FORMS(16u, uint16_t)
FORMS(32f, float)

// Differences of products have one rounding less (fma), and so have sums of a product and something
// else. The translation is computed from the matrix, not from the rest of the inverse.
void invert(const NuqAffineCoeffs3D a, double (&b)[3][4]) {
  const auto minor = [&](int row1, int row2, int column1, int column2) {
    return std::fma(a[row1][column1], a[row2][column2], -(a[row1][column2] * a[row2][column1]));
  };
  const double x = minor(1, 2, 1, 2), y = minor(1, 2, 0, 2), z = minor(1, 2, 0, 1);
  // The determinant, expanded along the first row: a00 * x - a01 * y + a02 * z. Nothing checks it
  // for 0, so the matrix must be invertible.
  const double r = 1 / std::fma(a[0][2], z, std::fma(a[0][0], x, -(a[0][1] * y)));
  const double k = minor(1, 2, 2, 3), p = minor(0, 2, 2, 3), q = minor(0, 1, 2, 3);
  // These are the cofactors, transposed and scaled by r. Signs change after the product, which
  // matters when rounding upwards: -(y * r) is then rounded down.
  b[0][0] = x * r, b[1][0] = -(y * r), b[2][0] = z * r;
  b[0][1] = -(minor(0, 2, 1, 2) * r), b[1][1] = minor(0, 2, 0, 2) * r;
  b[2][1] = -(minor(0, 2, 0, 1) * r);
  b[0][2] = minor(0, 1, 1, 2) * r, b[1][2] = -(minor(0, 1, 0, 2) * r);
  b[2][2] = minor(0, 1, 0, 1) * r;
  // For `tripled`, k and q are 0, p is -3 and r is 1 / 3, so b[0][3] is -1 and column 3 reads
  // source column 0.
  b[0][3] = std::fma(-std::fma(a[2][1], q, a[0][1] * k), r, (a[1][1] * p) * r);
  b[1][3] = std::fma(std::fma(a[2][0], q, a[0][0] * k), r, -((a[1][0] * p) * r));
  const double sum = std::fma(a[0][0], minor(1, 2, 1, 3), -(a[1][0] * minor(0, 2, 1, 3)));
  b[2][3] = -(std::fma(a[2][0], minor(0, 1, 1, 3), sum) * r);
}

// Walks through `to` by adding columns of the inverse to a running point, so rounding errors build
// up and depend on the corner where `to` starts. `dst` must hold the values it had before the
// tested warp, as voxels whose points lie outside keep them.
template <typename T>
void draw(const TestVolume<T>& src, const NuqCuboid& from, TestVolume<T>& dst, const NuqCuboid& to,
          const NuqAffineCoeffs3D matrix, NuqInterpolation interpolation, bool isFused) {
  double b[3][4], plane[3], row[3], point[3];
  invert(matrix, b);
  for (int i = 0; i < 3; ++i) plane[i] = std::fma(b[i][1], to.y, std::fma(b[i][2], to.z, b[i][3]));
  for (int z = to.z; z < to.z + to.depth; ++z) {
    std::copy_n(plane, 3, row);
    for (int y = to.y; y < to.y + to.height; ++y) {
      for (int i = 0; i < 3; ++i) {
        // Rounding once or twice shows in the last bits: for `tripled` at x = 3, where row[0] is
        // -1, the fma gives about -5.6e-17 and the separate sum 0.
        point[i] = isFused ? std::fma(to.x, b[i][0], row[i]) : row[i] + to.x * b[i][0];
      }
      for (int x = to.x; x < to.x + to.width; ++x) {
        // Points up to 1e-8 of a voxel outside still count as inside, so the start of `tripled` is
        // drawn either way.
        dst.set(x, y, z, sampleAt(src, from, interpolation, point, dst.at(x, y, z), 1e-8));
        for (int i = 0; i < 3; ++i) point[i] += b[i][0];
      }
      for (int i = 0; i < 3; ++i) row[i] += b[i][1];
    }
    for (int i = 0; i < 3; ++i) plane[i] += b[i][2];
  }
}

const NuqAffineCoeffs3D identity = {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}};
const NuqAffineCoeffs3D moved = {{1, 0, 0, 0.5}, {0, 1, 0, 2}, {0, 0, 1, -1.25}};
const NuqAffineCoeffs3D rotated = {
    {1.3, 0.4, -0.2, 3.1}, {-0.35, 1.1, 0.15, 2.7}, {0.1, -0.25, 0.9, 1.9}};
// The source column is 15 - x / 2, so column 6 reads the last of 13 voxels and columns 3 to 5 stay
// outside.
const NuqAffineCoeffs3D mirrored = {{-2, 0, 0, 30}, {0, 0.7, 0.1, 0}, {0, 0, 1.5, 0}};
// Rounding decides whether the fourth column is on the first point of the cuboid or just beside it.
const NuqAffineCoeffs3D tripled = {{3, 0, 0, 3}, {0, 1, 0, 0}, {0, 0, 1, 0}};

struct Case {
  NuqVolumeSize size;
  NuqCuboid from, to;
  NuqInterpolation best = nuqInterCubicB05C03;
};

// The second source cuboid is higher than its volume and gets clipped. In the last two cases,
// cubic interpolation is requested as well, but linear results are expected, with nuqOk.
const Case cases[] = {
    {{13, 9, 10}, {0, 0, 0, 13, 9, 10}, {3, 0, 0, 26, 9, 11}},
    {{13, 9, 10}, {2, 1, 3, 9, 99, 5}, {3, 1, 2, 20, 8, 9}},
    {{13, 3, 10}, {0, 0, 0, 13, 3, 10}, {0, 0, 0, 17, 5, 5}, nuqInterLinear},
    {{13, 3, 10}, {0, 0, 0, 1, 3, 10}, {0, 0, 0, 17, 5, 5}, nuqInterLinear},
};

template <typename T>
void expectWarped() {
  for (const auto* matrix : {&identity, &moved, &rotated, &mirrored, &tripled}) {
    for (const Case& c : cases) {
      for (NuqInterpolation interpolation : {1, 2, 4, 5, 6, 7}) {
        TestVolume<T> src(c.size, Placement::EndsAtGuard);
        TestVolume<T> dst(
            {c.to.x + c.to.width, c.to.y + c.to.height, c.to.z + c.to.depth}, Placement::BottomUp);
        // The copies are taken before the warp, so voxels that are not drawn compare equal only if
        // the warp leaves them alone.
        TestVolume<T> expected = dst, planar = dst, expectedPlanar = dst;
        const NuqInterpolation usable = std::min(interpolation, c.best);
        // The volume form starts its rows with an fma except for nuqInterCubicB05C03; the plane
        // form never does and thus needs an expected result of its own.
        draw(src, c.from, expected, c.to, *matrix, usable, usable != nuqInterCubicB05C03);
        draw(src, c.from, expectedPlanar, c.to, *matrix, usable, false);
        ASSERT_EQ(warp(src, c.from, dst, c.to, *matrix, interpolation), nuqOk);
        ASSERT_SAME_VOLUME(dst, expected)
            << "case " << &c - cases << ", interpolation " << interpolation << ", " << sizeof(T);
        ASSERT_EQ(warpPlanes(src, c.from, planar, c.to, *matrix, interpolation), nuqOk);
        ASSERT_SAME_VOLUME(planar, expectedPlanar) << "planes, case " << &c - cases;
      }
    }
  }
}

TEST(VolumeWarpAffine, SamplesAccumulatedPoints) {
  expectWarped<uint8_t>();
  expectWarped<uint16_t>();
  expectWarped<float>();
}

TEST(VolumeWarpAffine, IdentityMatrixCopies) {
  TestVolume<uint16_t> src({9, 8, 7}, Placement::EndsAtGuard);
  const NuqCuboid all = {0, 0, 0, 9, 8, 7};
  // Only kinds with weight 1 at distance 0 and weight 0 at distances 1 and 2 copy voxels; the
  // B-spline has 2 / 3 at distance 0 and would blur.
  for (NuqInterpolation interpolation : {1, 2, 4, 6}) {
    TestVolume<uint16_t> dst(src.size(), Placement::EndsAtGuard), expected = dst;
    expected.forEach([&](int x, int y, int z) { expected.set(x, y, z, src.at(x, y, z)); });
    ASSERT_EQ(warp(src, all, dst, all, identity, interpolation), nuqOk);
    ASSERT_SAME_VOLUME(dst, expected) << interpolation;
  }
}

// Rounding puts the outermost points on either side of the source's faces.
TEST(VolumeWarpAffine, WritesTheOutermostVoxelsWhenScalingToFit) {
  TestVolume<float> src({12, 10, 11}, Placement::EndsAtGuard);
  // With 1e9 beside 0, a fraction off by only 1e-6 would show as 1000 in a linear result.
  src.forEach([&](int x, int y, int z) { src.set(x, y, z, x == 0 ? 0 : 1e9f); });
  const NuqCuboid from = {0, 0, 0, 12, 10, 11};
  for (int size = 4; size < 40; ++size) {
    // Corners map to corners: with size 4, column 3 reads 3 / (3 / 11) = 11, the last one. The y
    // axis is mirrored, so row 0 reads source row 9.
    const double x = (size - 1) / 11.0, y = (size - 1) / 9.0, z = (size - 1) / 10.0;
    const NuqAffineCoeffs3D matrix = {{x, 0, 0, 0}, {0, -y, 0, 9 * y}, {0, 0, z, 0}};
    const NuqCuboid to = {0, 0, 0, size, size, size};
    for (NuqInterpolation interpolation : {nuqInterNearest, nuqInterLinear, nuqInterCubic}) {
      TestVolume<float> dst({size, size, size}, Placement::EndsAtGuard);
      ASSERT_EQ(warp(src, from, dst, to, matrix, interpolation), nuqOk);
      for (int i = 0; i < size * size; ++i) {
        ASSERT_EQ(dst.at(0, i / size, i % size), 0) << size << ", " << interpolation;
        ASSERT_FLOAT_EQ(dst.at(size - 1, i / size, i % size), 1e9f) << size;
      }
    }
  }
  // Voxels whose points lie farther outside keep their values.
  const auto isDrawn = [&](double shift) {
    TestVolume<float> dst(src.size(), Placement::EndsAtGuard);
    const float before = dst.at(0, 0, 0);
    // Voxel 0 reads the source at -shift, where the drawn value is 0, so `before` must differ from
    // 0 for the change to show.
    const NuqAffineCoeffs3D matrix = {{1, 0, 0, shift}, {0, 1, 0, 0}, {0, 0, 1, 0}};
    EXPECT_EQ(warp(src, from, dst, from, matrix, nuqInterLinear), nuqOk);
    return dst.at(0, 0, 0) != before;
  };
  EXPECT_TRUE(isDrawn(1e-9));
  EXPECT_FALSE(isDrawn(1e-7));
}

// This holds in any rounding mode, even if a point is rounded to just before the first voxel.
TEST(VolumeWarpAffine, ReadsNothingBesideTheCuboid) {
  TestVolume<float> src({7, 6, 8}, Placement::EndsAtGuard);
  // NaN spoils a linear result even at weight 0, so a single tap on the wrong voxel shows.
  src.forEach([&](int x, int y, int z) { src.set(x, y, z, x > 0 && y > 0 && z > 0 ? 1 : NAN); });
  for (int size = 4; size < 30; ++size) {
    const double x = (size - 1) / 5.0, y = (size - 1) / 4.0, z = (size - 1) / 6.0;
    const NuqAffineCoeffs3D matrix = {{x, 0, 0, -x}, {0, y, 0, -y}, {0, 0, z, -z}};
    // Cubic taps may reach back to voxel 0 even for points inside the cuboid, see sampleAt.
    for (NuqInterpolation interpolation : {nuqInterNearest, nuqInterLinear}) {
      for (const FloatSetting& rounding : {toNearest, towardZero}) {
        TestVolume<float> dst({size, size, size}, Placement::EndsAtGuard);
        {
          // The scope ends before the voxels are compared, so only the warp runs in the chosen
          // rounding mode.
          const FloatScope scope(rounding);
          ASSERT_EQ(warp(src, {1, 1, 1, 6, 5, 7}, dst, {0, 0, 0, size, size, size}, matrix,
                         interpolation),
                    nuqOk);
        }
        dst.forEach([&](int i, int j, int k) { ASSERT_FLOAT_EQ(dst.at(i, j, k), 1) << size; });
      }
    }
  }
}

// One of these points lies midway between two voxels: the rounding of the inverse matrix decides
// which one it takes. Compilers may move changes of sign in front of a rounding.
TEST(VolumeWarpAffine, RoundsTheMatrixInAFixedOrder) {
  TestVolume<uint16_t> src({7, 6, 8}, Placement::EndsAtGuard);
  src.forEach([&](int x, int y, int z) {
    // Each voxel has a value of its own, such as 524 for (3, 2, 5), and none is 0, which marks
    // voxels not drawn.
    src.set(x, y, z, static_cast<uint16_t>(1 + x + 10 * y + 100 * z));
  });
  TestVolume<uint16_t> dst({9, 9, 9}, Placement::EndsAtGuard);
  dst.forEach([&](int x, int y, int z) { dst.set(x, y, z, 0); });
  const NuqAffineCoeffs3D matrix = {
      {2 / 6.0, -4 / 6.0, 5 / 6.0, 0}, {0.5, 2, 1, 0.5}, {-2 / 6.0, 2 / 6.0, 10 / 6.0, 1 / 6.0}};
  {
    // Rounding to nearest is symmetric and would hide where a sign is changed; rounding upwards
    // does not.
    const FloatScope scope(upwards);
    warp(src, {0, 0, 0, 7, 6, 8}, dst, {0, 0, 0, 9, 9, 9}, matrix, nuqInterNearest);
  }
  Checksum checksum;
  dst.forEach([&](int x, int y, int z) { checksum.add(dst.at(x, y, z)); });
  // The number belongs to this pattern, these sizes and the order of forEach; changing one of them
  // calls for a new number.
  EXPECT_EQ(checksum.value(), 510503058);
}

TEST(VolumeWarpAffine, WarpsSinglePlanesAsImages) {
  const NuqCuboid from = {1, 0, 3, 11, 9, 1}, to = {2, 1, 0, 20, 12, 2};
  const auto expectImage = [&]<typename T>(T, auto warpImage, auto warpVolume, auto warpPlaneArray,
                                           NuqInterpolation interpolation, NuqStatus status) {
    TestVolume<T> src({13, 9, 1}, Placement::EndsAtGuard);
    // `to` is two planes deep, but the image warp writes only to plane 0 of `expected`, so plane 1
    // must stay untouched.
    TestVolume<T> dst({22, 13, 2}, Placement::EndsAtGuard), expected = dst, planar = dst;
    int32_t size = 0;
    EXPECT_EQ(
        nuqrWarpAffineGetBufSize(src.size(), from, to, rotated, 1, interpolation, &size), status);
    // A buffer allocated for several planes must serve a single one, too, whatever the transform.
    constexpr NuqAffineCoeffs3D tipped = {{1}, {0, 0, 1}, {0, 1}};
    // This size replaces the one of the first query and is used for the buffer. The query succeeds
    // even for the B-spline, which is refused for the single plane.
    EXPECT_EQ(
        nuqrWarpAffineGetBufSize({13, 9, 5}, from, to, tipped, 1, interpolation, &size), nuqOk);
    ExactBuffer buffer(size);
    const NuqBilinearCoeffs coeffs = {{0, 1.3, 0.4, 3.1}, {0, -0.35, 1.1, 2.7}};
    EXPECT_EQ(warpImage(src.voxels(), {13, 9}, src.step(), {1, 0, 11, 9}, expected.voxels(),
                        expected.step(), {2, 1, 20, 12}, coeffs, interpolation, buffer.data()),
              status);
    EXPECT_EQ(warpVolume(src.voxels(), src.size(), src.step(), src.planeStep(), from, dst.voxels(),
                         dst.step(), dst.planeStep(), to, rotated, interpolation, buffer.data()),
              status);
    ASSERT_SAME_VOLUME(dst, expected);
    const std::vector<T*> planes = src.planes(), results = planar.planes();
    EXPECT_EQ(warpPlaneArray(planes.data(), src.size(), src.step(), from, results.data(),
                             planar.step(), to, rotated, interpolation, buffer.data()),
              status);
    ASSERT_SAME_VOLUME(planar, expected);
  };
#define FUNCTIONS(code) \
  nuqiWarpBilinear_##code##_C1R, nuqrWarpAffine_##code##_C1V, nuqrWarpAffine_##code##_C1PV
  expectImage(uint8_t{}, FUNCTIONS(8u), nuqInterLagrange, nuqOk);
  expectImage(uint16_t{}, FUNCTIONS(16u), nuqInterLinear, nuqOk);
  expectImage(float{}, FUNCTIONS(32f), nuqInterCubic, nuqOk);
  expectImage(float{}, FUNCTIONS(32f), nuqInterBSpline, nuqErrInterpolation);
}

TEST(VolumeWarpAffine, RejectsWrongMatricesAndArguments) {
  TestVolume<uint8_t> src({4, 4, 4}, Placement::Contiguous), dst({4, 4, 4}, Placement::Contiguous);
  const TestVolume<uint8_t> before = dst;
  const NuqCuboid all = {0, 0, 0, 4, 4, 4}, outside = {4, 0, 0, 1, 1, 1},
                  empty = {0, 0, 0, 4, 0, 4};
  const auto expectStatus = [&](NuqStatus status, const NuqAffineCoeffs3D matrix,
                                const NuqCuboid& from, NuqInterpolation interpolation) {
    EXPECT_EQ(warp(src, from, dst, all, matrix, interpolation), status);
    ASSERT_SAME_VOLUME(dst, before);
  };
  // Its determinant is 1, and yet it is refused.
  const NuqAffineCoeffs3D noDiagonal = {{0, 1, 0, 0}, {0, 0, 1, 0}, {1, 0, 0, 0}};
  const NuqAffineCoeffs3D parallel = {{1, 0, 0, 0}, {1, 2, 3, 0}, {2, 4, 6, 0}};
  const NuqAffineCoeffs3D dependent = {{0, 1, 1, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}};
  const NuqAffineCoeffs3D tiny = {{4e-4, 0, 0, 0}, {0, 4e-4, 0, 0}, {0, 0, 4e-4, 0}};
  // The first calls have several wrong arguments, and the status tells which check comes first:
  // null pointer, size, an early look at the matrix, interpolation, position. `dependent` has
  // determinant 0 but passes the early look, so it is refused only once the rest is valid.
  expectStatus(nuqErrNullPointer, nullptr, empty, 3);
  expectStatus(nuqErrSize, noDiagonal, empty, 3);
  expectStatus(nuqErrCoefficients, noDiagonal, outside, 3);
  expectStatus(nuqErrCoefficients, parallel, outside, 3);
  expectStatus(nuqErrInterpolation, dependent, outside, 3);
  expectStatus(nuqErrInterpolation, identity, all, nuqInterCubic | nuqInterSmoothEdge);
  expectStatus(nuqWarnVolumeOutside, dependent, outside, nuqInterLinear);
  expectStatus(nuqErrCoefficients, dependent, all, nuqInterLinear);
  expectStatus(nuqErrCoefficients, tiny, all, nuqInterLinear);

  // Failed queries must not write the size, so the 7 has to survive them.
  int32_t size = 7;
  const auto query = [&](NuqVolumeSize volume, int channels, NuqInterpolation interpolation) {
    return nuqrWarpAffineGetBufSize(volume, all, all, identity, channels, interpolation, &size);
  };
  // Three arguments are wrong here, then two, then one: size is checked before channels, and
  // channels before interpolation.
  EXPECT_EQ(query({4, 4, 0}, 3, 3), nuqErrSize);
  EXPECT_EQ(query({4, 4, 4}, 3, 3), nuqErrChannelCount);
  EXPECT_EQ(query({4, 4, 4}, 1, 3), nuqErrInterpolation);
  EXPECT_EQ(size, 7);
  EXPECT_EQ(query({4, 4, 4}, 1, nuqInterCubic), nuqOk);
}

}  // namespace
}  // namespace nuqi::test
