// Reference for remaps and warps: a volume sampled at one point.
#pragma once

#include <cmath>

#include "tests/volume/test_volume.h"

namespace nuqi::test {

// The weight of a cubic interpolation at a distance, interpolated like the table of the library.
inline float cubicWeight(NuqInterpolation interpolation, float distance) {
  const auto entry = [=](int i) {
    const double x = i / 100.0;
    // Interpolating at distance 2 asks for entry 201, so the table must go on with zeros.
    if (i >= 200) return 0.0f;
    const auto cubic = [x](double a, double b, double c, double d) {
      return static_cast<float>(((a * x + b) * x + c) * x + d);
    };
    // Both curves cross zero at distance 1, but the sixths of the Lagrange polynomial are rounded
    // and could leave a tiny remainder.
    if (i == 100 && (interpolation == nuqInterLagrange || interpolation == nuqInterCubic)) {
      return 0.0f;
    }
    switch (interpolation) {
      case nuqInterLagrange:
        return i < 100 ? cubic(0.5, -1, -0.5, 1) : cubic(-1.0 / 6, 1, -11.0 / 6, 1);
      case nuqInterBSpline:
        return i < 100 ? cubic(0.5, -1, 0, 2.0 / 3) : cubic(-1.0 / 6, 1, -2, 4.0 / 3);
      case nuqInterCubic:
        return i < 100 ? cubic(1.5, -2.5, 0, 1) : cubic(-0.5, 2.5, -4, 2);
      default:
        return i < 100 ? cubic(0.95, -1.7, 0, 5.0 / 6) : cubic(-23.0 / 60, 2, -3.4, 28.0 / 15);
    }
  };
  // The negated comparison is also true for NaN, which thus gets weight 0 and never reaches the
  // conversion to int.
  if (!(distance < 2)) distance = 2;
  const int before = static_cast<int>(distance * 100);
  // The fma subtracts from the exact product, so the rest does not inherit the rounding of
  // `distance * 100`.
  const float rest = std::fma(distance, 100.0f, static_cast<float>(-before));
  return std::fma(rest, entry(before + 1) - entry(before), entry(before));
}

// The sampled value or, if the point lies outside the cuboid by more than `tolerance`, the value
// `before`. The interpolation must be usable for the volume.
template <typename T>
T sampleAt(const TestVolume<T>& src, const NuqCuboid& voi, NuqInterpolation interpolation,
           const double (&point)[3], T before, double tolerance = 0) {
  const int sizes[] = {src.size().width, src.size().height, src.size().depth};
  const int first[] = {voi.x, voi.y, voi.z}, counts[] = {voi.width, voi.height, voi.depth};
  int last[3], voxel[3];
  float fraction[3];
  bool isNumber = true;
  for (int axis = 0; axis < 3; ++axis) {
    // The cuboid is clipped to the volume, and `last` is inclusive: 99 rows from row 1 on, in a
    // volume 9 high, end at min(1 + 99, 9) - 1 = 8.
    last[axis] = std::min(first[axis] + counts[axis], sizes[axis]) - 1;
    if (point[axis] < first[axis] - tolerance || point[axis] > last[axis] + tolerance) {
      return before;
    }
    isNumber &= !std::isnan(point[axis]);
    // A point accepted just before the cuboid belongs to its first voxel; the cast alone would cut
    // 0.999999999 to voxel 0, even if the cuboid starts at 1.
    voxel[axis] =
        !std::isnan(point[axis]) ? std::max(static_cast<int>(point[axis]), first[axis]) : 0;
    fraction[axis] = static_cast<float>(point[axis]) - static_cast<float>(voxel[axis]);
  }
  // Cubic interpolation continues: at NaN, its weights are 0.
  if (!isNumber && interpolation <= nuqInterLinear) return before;
  if (interpolation == nuqInterNearest) {
    return src.at(
        static_cast<int>(std::nearbyint(point[0])), static_cast<int>(std::nearbyint(point[1])),
        static_cast<int>(std::nearbyint(point[2])));
  }
  // Cubic weights can be negative, so a sum may leave the range of T, where the cast would be
  // undefined. The cast cuts fractions off: values for integer voxels must be rounded before the
  // call.
  const auto toVoxel = [](double value) {
    if (std::is_floating_point_v<T>) return static_cast<T>(value);
    return static_cast<T>(std::clamp<double>(value, 0, std::numeric_limits<T>::max()));
  };

  if (interpolation == nuqInterLinear) {
    // In a cuboid one voxel thick, both taps read that voxel.
    const auto tap = [&](int axis, int k) {
      return first[axis] == last[axis] ? first[axis] : voxel[axis] + k;
    };
    for (int axis = 0; axis < 3; ++axis) {
      // On the last voxel the pair moves back by one: with last 9, point 9 becomes voxel 8 and
      // fraction 1, so nothing behind the cuboid is read.
      if (voxel[axis] == last[axis]) {
        --voxel[axis];
        fraction[axis] = static_cast<float>(point[axis]) - static_cast<float>(voxel[axis]);
      }
    }
    const auto [x, y, z] = fraction;
    const auto alongX = [&, x = x](int j, int k) {
      const float a = src.at(tap(0, 0), tap(1, j), tap(2, k)),
                  b = src.at(tap(0, 1), tap(1, j), tap(2, k));
      return std::fma(x, b, (1 - x) * a);
    };
    const auto alongY = [&, y = y](int k) {
      return std::fma(alongX(0, k), 1 - y, y * alongX(1, k));
    };
    // Tests compare volumes bit by bit, so the choice between fused and separate products is part
    // of the expected result.
    const float value = (1 - z) * alongY(0) + z * alongY(1);
    return std::is_integral_v<T> ? static_cast<T>(std::nearbyint(value)) : toVoxel(value);
  }

  bool isInner = true;
  float weights[3][4];
  int taps[3][4];
  for (int axis = 0; axis < 3; ++axis) {
    const int i = voxel[axis], end = last[axis];
    // The lower border is voxel 0, the upper one the last voxel of the clipped cuboid. The flag
    // picks the order of additions and the rounding below.
    isInner &= i >= 1 && i <= end - 2;
    const int all[4][4] = {
        {0, 0, 1, 2}, {i - 1, i, i + 1, i + 1}, {i - 1, i, i, i}, {i - 1, i, i + 1, i + 2}};
    // Taps beyond a border repeat the border voxel: with last 9, voxel 8 takes 7, 8, 9, 9 and
    // voxel 9 takes 8, 9, 9, 9. The case i <= 0 is tested first and needs three voxels along the
    // axis.
    std::copy_n(all[i <= 0 ? 0 : i == end - 1 ? 1 : i >= end ? 2 : 3], 4, taps[axis]);
    for (int k = 0; k < 4; ++k) {
      weights[axis][k] = cubicWeight(interpolation, std::abs(k - 1 - fraction[axis]));
    }
  }
  const auto& [x, y, z] = weights;
  float planes[4];
  for (int k = 0; k < 4; ++k) {
    float rows[4];
    for (int j = 0; j < 4; ++j) {
      float s[4];
      for (int i = 0; i < 4; ++i) s[i] = src.at(taps[0][i], taps[1][j], taps[2][k]);
      rows[j] = isInner ? (s[0] * x[0] + s[1] * x[1]) + (s[2] * x[2] + s[3] * x[3])
                        : std::fma(s[1], x[1], s[2] * x[2]) + std::fma(s[0], x[0], s[3] * x[3]);
    }
    const auto& r = rows;
    planes[k] =
        isInner ? (r[0] * y[0] + r[1] * y[1]) + (r[2] * y[2] + r[3] * y[3])
                : std::fma(r[3], y[3], std::fma(r[2], y[2], std::fma(r[0], y[0], r[1] * y[1])));
  }
  const auto& p = planes;
  if (isInner) {
    const float value = std::fma(p[0], z[0], p[2] * z[2]) + std::fma(p[1], z[1], p[3] * z[3]);
    return toVoxel(std::is_integral_v<T> ? std::nearbyint(value) : value);
  }
  const float value = std::fma(p[3], z[3], std::fma(p[2], z[2], std::fma(p[0], z[0], p[1] * z[1])));
  // Halves go up here, but to the even neighbour above in the default rounding mode: 2.5 becomes 3
  // near a border and 2 inside.
  return toVoxel(std::is_integral_v<T> ? std::trunc(value + 0.5000001) : value);
}

}  // namespace nuqi::test
