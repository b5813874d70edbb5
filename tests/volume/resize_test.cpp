/*
 * Checks the resizing of volumes bit for bit against references that compute one result at a time.
 * positionsOf turns each destination coordinate into a source position with its weights, and
 * expectResized passes the three positions of a voxel to linear or cubic, or picks the nearest
 * voxel itself. The references repeat the order of additions and the fused steps that are expected
 * in each zone, since another order would change last bits. Zones are inner columns in groups of
 * four, the inner columns left over, and the border. The remaining tests cover buffer sizes, the
 * resulting cuboid and wrong arguments.
 */
#include <nuqr/resize.h>

#include <cmath>

#include "core/float_environment.h"
#include "tests/support/exact_buffer.h"
#include "tests/support/many_sizes.h"
#include "tests/volume/test_volume.h"
#include "volume/resize_cubic.h"
#include "volume/resize_linear.h"

namespace nuqi::test {
namespace {

// ---- Reference: one result at a time -----------------------------------------------------------

struct Position {
  // index is kept in -1 to size - 1, so the values before the first voxel and from the last voxel
  // on remain distinguishable.
  int index, size;  // the voxel at or before the position, and the number of voxels
  double fraction;
  bool isInner, isInTail;  // the last columns, left over from groups of four
  float weights[4];
  int fixed;  // the fraction in 14 bits

  // Repeats the outermost voxels: in a row of 5, index 4 gives voxel 4 for both k = 0 and k = 1.
  int tap(int k) const { return std::clamp(index + k, 0, size - 1); }
};

// Evaluates the kernel at the distances of the four taps, which are 1 + f, f, 1 - f and 2 - f for
// a fraction f. With nuqInterCubic and f = 0.5 that gives -0.0625, 0.5625, 0.5625 and -0.0625,
// which add up to 1.
void setCubicWeights(NuqInterpolation interpolation, Position& position) {
  const auto weight = [=](double x) {
    if (x >= 2) return 0.0;
    // Horner's scheme with fused steps: a is the factor of the third power, d the constant.
    const auto cubic = [x](double a, double b, double c, double d) {
      return std::fma(std::fma(std::fma(a, x, b), x, c), x, d);
    };
    switch (interpolation) {
      case nuqInterLagrange:
        return x < 1 ? cubic(0.5, -1, -0.5, 1) : cubic(-1.0 / 6, 1, -11.0 / 6, 1);
      case nuqInterBSpline:
        return x < 1 ? cubic(0.5, -1, 0, 2.0 / 3) : cubic(-1.0 / 6, 1, -2, 4.0 / 3);
      case nuqInterCubic:
        return x < 1 ? cubic(1.5, -2.5, 0, 1) : cubic(-0.5, 2.5, -4, 2);
      default:
        return x < 1 ? cubic(0.95, -1.7, 0, 5.0 / 6) : cubic(-23.0 / 60, 2, -3.4, 28.0 / 15);
    }
  };
  // Rounded to float before the distances are formed, so the weights depend on the float fraction
  // and not on the more precise double.
  const float first = -1 - static_cast<float>(position.fraction);
  for (int k = 0; k < 4; ++k) position.weights[k] = static_cast<float>(weight(std::abs(first + k)));
}

struct Scale {
  double factor, shift;
};

// Computes the positions along one axis for count results from first on. size is that of the whole
// source, not of a cuboid in it.
std::vector<Position> positionsOf(int first, int count, int size, Scale scale,
                                  NuqInterpolation interpolation) {
  std::vector<Position> positions(count);
  // Linear interpolation needs one voxel on each side, the cubics two, so their border is one
  // voxel wider.
  const int edge = interpolation == nuqInterLinear ? 0 : 1;
  int inner = 0, innerBegin = 0;
  for (int i = 0; i < count; ++i) {
    Position& position = positions[i];
    // Maps centres to centres: with factor 2 and no shift, result 0 lies at 0.5 / 2 - 0.5 = -0.25
    // and result 1 at 0.25.
    const double s = std::fma(first + i + 0.5, 1 / scale.factor, -scale.shift / scale.factor - 0.5);
    position.size = size;
    position.index = std::clamp(static_cast<int>(std::floor(s)), -1, size - 1);
    // Taken from the position itself and not from the clamped index, so it stays in step with s:
    // -0.25 gives 0.75.
    position.fraction = s - std::floor(s);
    // The small addend keeps a product that rounding left just below an integer from losing a
    // whole step. A fraction of 0.25 gives 4096.
    position.fixed = static_cast<int>(position.fraction * 16384 + 1e-7);
    // Inner means that no tap needs clamping. For cubics in a row of 9, that is 1 <= s < 7, so the
    // taps reach from voxel 0 to voxel 8 at most.
    position.isInner = s >= edge && s < size - 1 - edge;
    if (position.isInner && inner++ == 0) innerBegin = i;
    setCubicWeights(interpolation, position);
  }
  // Needs its own loop, as the number of inner positions is known only now. With 10 of them, the
  // first 8 form groups and the last 2 are the tail. The flag has a meaning for inner columns
  // only, and the references read it just for those.
  for (int i = 0; i < count; ++i) positions[i].isInTail = i - innerBegin >= inner / 4 * 4;
  return positions;
}

// The difference is rounded, but the product is not. Equal neighbours give exactly a.
float between(float a, float b, float weight) {
  return std::fma(b - a, weight, a);
}

// Floats pass through unchanged. For integers, 2.5 gives 3, and as the addend is a little above
// one half, even the largest float below 0.5 gives 1. Clamping then turns negative values into 0.
template <typename T>
T roundHalfUp(float value) {
  if (std::is_same_v<T, float>) return static_cast<T>(value);
  return static_cast<T>(
      std::clamp<double>(std::trunc(value + 0.5000001), 0, std::numeric_limits<T>::max()));
}
// Drops the fraction, so 2.9 gives 2. The clamp comes first because the cast is undefined for
// values out of range.
template <typename T>
T truncated(float value) {
  if (std::is_same_v<T, float>) return static_cast<T>(value);
  return static_cast<T>(std::clamp<float>(value, 0, std::numeric_limits<T>::max()));
}

// Reference for uint16_t and float. Inner results of integer types are truncated, those at the
// border in x or y are rounded, and a border in z alone doesn't change that.
template <typename T>
T linear(const TestVolume<T>& src, const Position& x, const Position& y, const Position& z) {
  const bool isInner = x.isInner && y.isInner;
  // Groups of four fuse the second product into the sum, whereas the tail rounds both products.
  // Only inner columns get here.
  const auto sum = [&](float a, float b, float w) {
    return x.isInTail ? (1 - w) * a + w * b : std::fma(1 - w, a, w * b);
  };
  const float fx = static_cast<float>(x.fraction), fy = static_cast<float>(y.fraction),
              fz = static_cast<float>(z.fraction);
  const auto alongX = [&](int row, int plane) {
    const float a = src.at(x.tap(0), row, plane), b = src.at(x.tap(1), row, plane);
    const bool isPlain = isInner && x.isInTail && !std::is_same_v<T, float>;
    return isPlain ? a + (b - a) * fx : between(a, b, fx);
  };
  const auto inPlane = [&](int plane) {
    // At a border, one direction is enough, since both taps of the other are the same voxel. In a
    // corner, alongX has equal voxels too and returns them unchanged.
    if (!y.isInner) return alongX(y.tap(0), plane);
    if (x.isInner) return sum(alongX(y.tap(0), plane), alongX(y.tap(1), plane), fy);
    return between(src.at(x.tap(0), y.tap(0), plane), src.at(x.tap(0), y.tap(1), plane), fy);
  };
  // Before the first or after the last plane centre, a single plane decides, and no blending along
  // z takes place.
  if (!z.isInner) {
    if (!isInner) return roundHalfUp<T>(inPlane(z.tap(0)));
    if (std::is_same_v<T, float>) return static_cast<T>(inPlane(z.tap(0)));
    // Integers in such a plane blend the rows through their difference rather than with two
    // weights as in inPlane. The results can differ in the last bit, which truncation may turn
    // into a whole step.
    const float a = alongX(y.tap(0), z.tap(0)), b = alongX(y.tap(1), z.tap(0));
    return truncated<T>(x.isInTail ? a + (b - a) * fy : between(a, b, fy));
  }
  const float a = inPlane(z.tap(0)), b = inPlane(z.tap(1));
  return isInner ? truncated<T>(sum(a, b, fz)) : roundHalfUp<T>(std::fma(fz, b, (1 - fz) * a));
}

// Chosen over the template for bytes, as a plain function wins when both match equally well. It
// works in integers with weights of 14 bits.
uint8_t linear(const TestVolume<uint8_t>& src, const Position& x, const Position& y,
               const Position& z) {
  const auto blend = [](int a, int b, int w, int droppedBits) {
    // Half of the last dropped unit is added for rounding. For voxels 10 and 20 with weight 4096,
    // dropping 14 bits gives 13 for 12.5, and dropping 8 gives 800, which is 12.5 * 64.
    return (a * (16384 - w) + b * w + (1 << droppedBits) / 2) >> droppedBits;
  };
  const bool isInner = x.isInner && y.isInner;
  const auto alongX = [&](int row, int plane) {
    return blend(
        src.at(x.tap(0), row, plane), src.at(x.tap(1), row, plane), x.fixed, isInner ? 8 : 14);
  };
  // Inner rows keep 6 extra bits from alongX. Dropping 20 bits here removes them for a final
  // value, while dropping 14 keeps them for the blend along z. At the border, each step rounds to
  // whole voxel values, so droppedBits isn't used.
  const auto inPlane = [&](int plane, int droppedBits) {
    if (!y.isInner) return alongX(y.tap(0), plane);
    if (x.isInner) {
      return blend(alongX(y.tap(0), plane), alongX(y.tap(1), plane), y.fixed, droppedBits);
    }
    return blend(src.at(x.tap(0), y.tap(0), plane), src.at(x.tap(0), y.tap(1), plane), y.fixed, 14);
  };
  if (!z.isInner) return static_cast<uint8_t>(inPlane(z.tap(0), 20));
  // For inner columns, the inputs reach 255 * 64 = 16320, and 16320 * 16384 still fits well into
  // an int.
  return static_cast<uint8_t>(
      blend(inPlane(z.tap(0), 14), inPlane(z.tap(1), 14), z.fixed, isInner ? 20 : 14));
}

// Combines 4 x 4 x 4 taps, plane by plane and then along z. Each zone has its own order of
// operations; mathematically they agree, but their rounding differs.
template <typename T>
T cubic(const TestVolume<T>& src, const Position& x, const Position& y, const Position& z) {
  const bool isInner = x.isInner && y.isInner;
  const float *const a = x.weights, *const b = y.weights, *const c = z.weights;
  const auto fused = [](const float* w, float s0, float s1, float s2, float s3) {
    return std::fma(w[0], s0, w[1] * s1) + std::fma(w[2], s2, w[3] * s3);
  };
  const auto plain = [](const float* w, float s0, float s1, float s2, float s3) {
    return (w[0] * s0 + w[1] * s1) + (w[2] * s2 + w[3] * s3);
  };
  const auto inPlane = [&](int plane) -> float {
    // Clamps again because the border formulas below name fixed rows and columns, such as row 2,
    // that thin volumes lack.
    const auto at = [&](int column, int row) -> float {
      return src.at(std::clamp(column, 0, x.size - 1), std::clamp(row, 0, y.size - 1), plane);
    };
    if (isInner) {
      const auto alongX = [&](int row) {
        const float s[] = {
            at(x.tap(-1), row), at(x.tap(0), row), at(x.tap(1), row), at(x.tap(2), row)};
        // Where the fused steps go is swapped: the tail fuses along x and sums plainly along y and
        // z, and the groups of four do the reverse.
        return x.isInTail ? std::fma(a[0], s[0], a[2] * s[2]) + std::fma(a[1], s[1], a[3] * s[3])
                          : plain(a, s[0], s[1], s[2], s[3]);
      };
      const float r[] = {alongX(y.tap(-1)), alongX(y.tap(0)), alongX(y.tap(1)), alongX(y.tap(2))};
      return x.isInTail ? plain(b, r[0], r[1], r[2], r[3]) : fused(b, r[0], r[1], r[2], r[3]);
    }
    // Taps that fall on the same row are merged by adding their weights. For index -1, the taps
    // are rows -2 to 1, so row 0 gets b[0] + b[1] + b[2] and row 1 gets b[3].
    if (!y.isInner) {
      const auto h = [&](int row) {
        return std::fma(a[1], at(x.tap(0), row), a[3] * at(x.tap(2), row)) +
               std::fma(a[2], at(x.tap(1), row), a[0] * at(x.tap(-1), row));
      };
      const int last = y.size - 1;
      if (y.index < 0) return std::fma((b[0] + b[1]) + b[2], h(0), h(1) * b[3]);
      if (y.index == 0) return std::fma(h(2), b[3], std::fma(b[0] + b[1], h(0), h(1) * b[2]));
      // At the far end, b[2] and b[3] both apply to the last row but are added one after the
      // other. With 9 rows, index 7 starts at row 6 and index 8 at row 7, where row 8 is then used
      // a third time.
      const int ra = y.index == last - 1 ? last - 2 : last - 1;
      return std::fma(
          h(last), b[3], std::fma(h(last), b[2], std::fma(h(ra), b[0], h(ra + 1) * b[1])));
    }
    const int w = x.size;
    // One row at the left or right border, with merged weights like those of the rows above. For
    // y, all four rows exist here, so y.index + k needs no clamping.
    const auto g = [&](int k) {
      const int row = y.index + k;
      if (x.index < 0) return std::fma((a[0] + a[1]) + a[2], at(0, row), a[3] * at(1, row));
      if (x.index == 0) {
        return std::fma(a[3], at(2, row), std::fma(a[0] + a[1], at(0, row), a[2] * at(1, row)));
      }
      if (x.index == w - 2) {
        return std::fma(
            a[2] + a[3], at(w - 1, row), std::fma(a[0], at(w - 3, row), a[1] * at(w - 2, row)));
      }
      return std::fma(a[0], at(w - 2, row), ((a[1] + a[2]) + a[3]) * at(w - 1, row));
    };
    const int row = y.index;
    // The row at y.index starts the sum. For index 0 and w - 2, b[1] is multiplied into the parts
    // instead of the finished row: the same value on paper, but rounded differently.
    float t0 = g(0) * b[1];
    if (x.index == 0) {
      t0 = std::fma(
          std::fma(a[2], at(1, row), a[3] * at(2, row)), b[1], (b[1] * at(0, row)) * (a[0] + a[1]));
    } else if (x.index == w - 2) {
      t0 = std::fma(std::fma(a[1], at(w - 2, row), (a[2] + a[3]) * at(w - 1, row)), b[1],
                    (b[1] * at(w - 3, row)) * a[0]);
    }
    return std::fma(g(-1), b[0], std::fma(g(2), b[3], std::fma(g(1), b[2], t0)));
  };
  // Along z, the taps are just clamped, so at the first and last planes the same plane is computed
  // more than once, without merging weights.
  const float p[] = {inPlane(z.tap(-1)), inPlane(z.tap(0)), inPlane(z.tap(1)), inPlane(z.tap(2))};
  if (!isInner) {
    return roundHalfUp<T>(std::fma(c[1], p[1], c[2] * p[2]) + std::fma(c[0], p[0], c[3] * p[3]));
  }
  return truncated<T>(
      x.isInTail ? plain(c, p[0], p[1], p[2], p[3]) : fused(c, p[0], p[1], p[2], p[3]));
}

// ---- Calls -------------------------------------------------------------------------------------

struct Case {
  // src is the size of the source, and written is the part of the destination that a call must
  // fill. All voxels outside it have to keep their contents.
  NuqVolumeSize src;
  NuqCuboid srcVoi, dstVoi;
  Scale x, y, z;
  NuqCuboid written;
};

// In the third case, columns 3 to 33 map to 0.6 * 3 + 0.3 = 2.1 and 0.6 * 33 + 0.3 = 20.1, so x
// runs from 2 to 19. Rows end at 0.4 * 12 + 1 = 5.8, but the destination cuboid stops at 5, which
// leaves 3 rows from 2 on.
const Case cases[] = {
    {{9, 7, 5}, {0, 0, 0, 9, 7, 5}, {0, 0, 0, 9, 7, 5}, {1, 0}, {1, 0}, {1, 0}, {0, 0, 0, 9, 7, 5}},
    {{13, 6, 5},
     {0, 0, 0, 13, 6, 5},
     {0, 0, 0, 99, 99, 99},
     {2, 0},
     {1.7, 0},
     {2.5, 0},
     {0, 0, 0, 26, 10, 13}},
    {{40, 12, 11},
     {3, 2, 1, 30, 10, 99},
     {1, 0, 2, 50, 5, 9},
     {0.6, 0.3},
     {0.4, 1},
     {0.9, 1.25},
     {2, 2, 2, 18, 3, 9}},
    // Large factors: nearly all results lie at the faces.
    {{4, 3, 3},
     {0, 0, 0, 4, 3, 3},
     {0, 0, 0, 99, 40, 40},
     {13, 0},
     {11, 0},
     {7, 0},
     {0, 0, 0, 52, 33, 21}},
    // Thin volumes.
    {{1, 2, 6}, {0, 0, 0, 1, 2, 6}, {0, 0, 0, 9, 9, 9}, {3, 0}, {3, 0}, {1, 0}, {0, 0, 0, 3, 6, 6}},
    {{9, 1, 2},
     {0, 0, 0, 9, 1, 2},
     {0, 0, 0, 9, 9, 9},
     {0.8, 0},
     {3, 0},
     {3, 0},
     {0, 0, 0, 7, 3, 6}},
    {{2, 9, 1},
     {0, 0, 0, 2, 9, 1},
     {0, 0, 0, 9, 9, 9},
     {3, 0},
     {0.8, 0},
     {3, 0},
     {0, 0, 0, 6, 7, 3}},
    // Long rows and columns, and few results from many voxels.
    {{1500, 2, 1},
     {0, 0, 0, 1500, 2, 1},
     {0, 0, 0, 4000, 9, 9},
     {2, 0},
     {1, 0},
     {1, 0},
     {0, 0, 0, 3000, 2, 1}},
    {{2, 300, 1},
     {0, 0, 0, 2, 300, 1},
     {0, 0, 0, 9, 999, 9},
     {1, 0},
     {2, 0},
     {1, 0},
     {0, 0, 0, 2, 600, 1}},
    {{2000, 40, 3},
     {0, 0, 0, 2000, 40, 3},
     {0, 0, 0, 99, 99, 99},
     {0.01, 0},
     {0.05, 0},
     {0.7, 0},
     {0, 0, 0, 20, 2, 2}},
};

// Defines both forms for a voxel type, with the factors and shifts taken from the case. The
// sources keep their full size, and only srcVoi narrows them.
#define FORMS(code, T)                                                                             \
  NuqStatus resize(TestVolume<T>& src, TestVolume<T>& dst, const Case& c,                          \
                   NuqInterpolation interpolation, void* buffer) {                                 \
    return nuqrResize_##code##_C1V(                                                                \
        src.voxels(), src.size(), src.step(), src.planeStep(), c.srcVoi, dst.voxels(), dst.step(), \
        dst.planeStep(), c.dstVoi, c.x.factor, c.y.factor, c.z.factor, c.x.shift, c.y.shift,       \
        c.z.shift, interpolation, buffer);                                                         \
  }                                                                                                \
  NuqStatus resizePlanes(TestVolume<T>& src, TestVolume<T>& dst, const Case& c,                    \
                         NuqInterpolation interpolation, void* buffer) {                           \
    const std::vector<T*> from = src.planes(), to = dst.planes();                                  \
    return nuqrResize_##code##_C1PV(from.data(), src.size(), src.step(), c.srcVoi, to.data(),      \
                                    dst.step(), c.dstVoi, c.x.factor, c.y.factor, c.z.factor,      \
                                    c.x.shift, c.y.shift, c.z.shift, interpolation, buffer);       \
  }
FORMS(8u, uint8_t)
FORMS(16u, uint16_t)
FORMS(32f, float)

// In a flat volume, every sum is close to an integer, and its last bit decides on which side.
template <typename T>
void expectResized(NuqInterpolation interpolation, bool isFlat = false) {
  for (const Case& c : cases) {
    const NuqCuboid& box = c.written;
    TestVolume<T> src(c.src, Placement::EndsAtGuard);
    if (isFlat) src.fillWith({static_cast<T>(7)});
    // Reaches from the origin to the end of the written cuboid, so there are voxels before it that
    // must stay as they are.
    TestVolume<T> dst(
        {box.x + box.width, box.y + box.height, box.z + box.depth}, Placement::BottomUp);
    TestVolume<T> expected = dst, planar = dst;
    // Uses the size of the volume, as the source cuboid limits which results are written, but not
    // which voxels they are computed from.
    const auto x = positionsOf(box.x, box.width, c.src.width, c.x, interpolation);
    const auto y = positionsOf(box.y, box.height, c.src.height, c.y, interpolation);
    const auto z = positionsOf(box.z, box.depth, c.src.depth, c.z, interpolation);
    expected.forEach([&](int i, int j, int k) {
      // The positions are counted from the start of the written cuboid. Anything before it is
      // skipped and stays equal to the original contents.
      i -= box.x, j -= box.y, k -= box.z;
      if (i < 0 || j < 0 || k < 0) return;
      T value;
      if (interpolation == nuqInterNearest) {
        const auto nearest = [](const Position& position, int count) {
          // A position halfway between two voxels takes the lower one, and the tolerance keeps
          // rounding errors in the fraction from tipping it over. Index -1 with fraction 0.75
          // gives voxel 0.
          const int next = position.index + (position.fraction > 0.5 + 1e-10);
          return std::clamp(next, 0, count - 1);
        };
        value = src.at(
            nearest(x[i], c.src.width), nearest(y[j], c.src.height), nearest(z[k], c.src.depth));
      } else if (interpolation == nuqInterLinear) {
        value = linear(src, x[i], y[j], z[k]);
      } else {
        value = cubic(src, x[i], y[j], z[k]);
      }
      expected.set(i + box.x, j + box.y, k + box.z, value);
    });

    int32_t size = 0;
    // Asks for the size of the results only. The call below may get a far larger destination
    // cuboid, such as 99 x 99 x 99 for 26 x 10 x 13 results, and must still manage with this
    // buffer.
    const NuqCuboid dstVoi = {0, 0, 0, box.width, box.height, box.depth};
    ASSERT_EQ(nuqrResizeGetBufSize(c.srcVoi, dstVoi, 1, interpolation, &size), nuqOk);
    ExactBuffer buffer(size);
    ASSERT_EQ(resize(src, dst, c, interpolation, buffer.data()), nuqOk);
    ASSERT_SAME_VOLUME(dst, expected)
        << "case " << &c - cases << ", interpolation " << interpolation << ", " << sizeof(T);
    ASSERT_EQ(resizePlanes(src, planar, c, interpolation, buffer.data()), nuqOk);
    ASSERT_SAME_VOLUME(planar, expected) << "planes, case " << &c - cases;
  }
}

// Compares the reported size with what the memory layouts really take, over many sizes and without
// resizing anything.
TEST(VolumeResize, NeedsNoMoreThanTheReportedSize) {
  const std::vector<NuqSize> sizes = manySizes(200000);
  const auto expectRoom =
      [](NuqInterpolation interpolation, const VolumeSize& results, ByteCount taken) {
        const NuqCuboid voi = {
            0,
            0,
            0,
            static_cast<int32_t>(results.width),
            static_cast<int32_t>(results.height),
            static_cast<int32_t>(results.depth)};
        int32_t reported;
        // Sizes that can't be reported, for example because they overflow, are no subject of this
        // test.
        if (nuqrResizeGetBufSize(voi, voi, 1, interpolation, &reported) != nuqOk) return;
        // A caller's buffer may have any address, so up to 3 bytes can be lost before the first
        // aligned float.
        ASSERT_LE(taken.value() + int64_t{alignof(float) - 1}, reported)
            << voi.width << " x " << voi.height << " x " << voi.depth << ", " << interpolation;
      };
  for (size_t i = 0; i < sizes.size(); ++i) {
    // The depth comes from the opposite end of the list, so it varies independently of the width
    // and height.
    const VolumeSize size(sizes[i].width, sizes[i].height, sizes[sizes.size() - 1 - i].width);
    BufferAreas floats, bytes, cubic;
    // Constructing a layout registers its areas, and the totals are read from the BufferAreas
    // afterwards. The layout objects themselves aren't needed.
    resize3d::LinearFloatMemory(size, floats);
    resize3d::LinearByteMemory(size, bytes);
    resize3d::CubicMemory(size, cubic);
    expectRoom(nuqInterLinear, size, floats.bytes());
    expectRoom(nuqInterLinear, size, bytes.bytes() + (size.width * 5 / 2 + 40));
    expectRoom(nuqInterCubic, size, cubic.bytes());
  }
}

TEST(VolumeResize, CopiesTheNearestVoxels) {
  expectResized<uint8_t>(nuqInterNearest);
  expectResized<uint16_t>(nuqInterNearest);
  expectResized<float>(nuqInterNearest);
}

TEST(VolumeResize, InterpolatesLinearly) {
  expectResized<uint8_t>(nuqInterLinear);
  expectResized<uint16_t>(nuqInterLinear);
  expectResized<float>(nuqInterLinear);
}

TEST(VolumeResize, InterpolatesWithCubics) {
  // Resizing must leave these bits of the control and status register as it found them, over all
  // modes and types together.
  const uint32_t before = ownGetMxcsr();
  for (NuqInterpolation interpolation : {4, 5, 6, 7}) {
    expectResized<uint8_t>(interpolation);
    expectResized<uint16_t>(interpolation);
    expectResized<float>(interpolation);
    // Flat volumes are run for integer types only, where a last bit can move the result by a whole
    // step.
    expectResized<uint8_t>(interpolation, true);
    expectResized<uint16_t>(interpolation, true);
  }
  EXPECT_EQ(ownGetMxcsr() & 0x8810, before & 0x8810);
}

// Both ends of the source cuboid are scaled and shifted, and only x varies.
TEST(VolumeResize, FindsTheCuboid) {
  NuqCuboid cuboid = {};
  const auto find = [&](NuqCuboid src, double factor, double shift) {
    return nuqrGetResizeCuboid(src, &cuboid, factor, 1, 1, shift, 0, 0, nuqInterLinear);
  };
  const auto expectWidth = [&](int x, int width) {
    EXPECT_EQ(cuboid.x, x);
    EXPECT_EQ(cuboid.width, width);
  };
  EXPECT_EQ(find({1, 0, 0, 3, 1, 1}, 2, 0), nuqOk);
  expectWidth(2, 6);
  // The ends land on 2.5 and 8.5 and give 2 and 9, so a begin at a half goes down and an end at a
  // half goes up.
  EXPECT_EQ(find({1, 0, 0, 3, 1, 1}, 2, 0.5), nuqOk);
  expectWidth(2, 7);
  EXPECT_EQ(find({0, 0, 0, 10, 1, 1}, 0.25, 0), nuqOk);
  expectWidth(0, 3);
  EXPECT_EQ(find({1, 0, 0, 9, 1, 1}, 1e9, 0), nuqOk);
  // The end would be at 10000000000, so it is cut to the largest int32_t.
  expectWidth(1000000000, INT32_MAX - 1000000000);
  EXPECT_EQ(find({0, 0, 0, 4, 4, 4}, 1, -10), nuqWarnNoOperation);
  EXPECT_EQ(find({0, 0, 0, 4, 4, 4}, 1, NAN), nuqWarnNoOperation);
  EXPECT_EQ(find({0, 0, 0, 4, 4, 4}, 1, 1e300), nuqWarnNoOperation);
  // When nothing remains, the cuboid is emptied instead of keeping the values of the call before.
  expectWidth(0, 0);
  EXPECT_EQ(find({0, 0, 0, 0, 4, 4}, 0, 0), nuqErrSize);
  // 1e-310 is positive, but its reciprocal overflows to infinity, so it is rejected like the
  // others.
  for (double factor : {0.0, -1.0, double(NAN), double(INFINITY), 1e-310}) {
    EXPECT_EQ(find({0, 0, 0, 4, 4, 4}, factor, 0), nuqErrResizeFactor) << factor;
  }
}

TEST(VolumeResize, ReportsSizes) {
  int32_t size = 0;
  const NuqCuboid one = {0, 0, 0, 1, 1, 1}, large = {0, 0, 0, 40000, 40000, 1};
  EXPECT_EQ(nuqrResizeGetBufSize(one, one, 1, nuqInterNearest, &size), nuqOk);
  EXPECT_EQ(size, 256);
  EXPECT_EQ(nuqrResizeGetBufSize(one, one, 1, nuqInterLinear, &size), nuqOk);
  EXPECT_EQ(size, 192 + 768 + 512 + 512 + 512 + 64);
  EXPECT_EQ(nuqrResizeGetBufSize(one, one, 1, nuqInterCubic, &size), nuqOk);
  EXPECT_EQ(size, 192 + 768 + 1024 + 2048 + 1024 + 1024 + 1024 + 768 + 64);
  // The count of 1600000000 results still fits an int32_t, but the bytes for them don't.
  EXPECT_EQ(nuqrResizeGetBufSize(one, large, 1, nuqInterLinear, &size), nuqErrSizeOverflow);
  // The last three calls order the checks: size first, then channel count, then interpolation.
  EXPECT_EQ(nuqrResizeGetBufSize(one, one, 3, 3, &size), nuqErrChannelCount);
  EXPECT_EQ(nuqrResizeGetBufSize(one, one, 1, 3, &size), nuqErrInterpolation);
  EXPECT_EQ(nuqrResizeGetBufSize(one, {0, 0, -1, 1, 1, 1}, 3, 3, &size), nuqErrSize);
}

TEST(VolumeResize, RejectsWrongArguments) {
  TestVolume<uint8_t> src({4, 4, 4}, Placement::Contiguous), dst({4, 4, 4}, Placement::Contiguous);
  const TestVolume<uint8_t> before = dst;
  uint8_t buffer[4096];
  const NuqCuboid all = {0, 0, 0, 4, 4, 4};
  // The two empty members are not passed on by resize, which takes the source size from the
  // volume.
  const Case fine = {{}, all, all, {1, 0}, {1, 0}, {1, 0}, {}};
  // Each call changes a fresh copy, so the cases don't influence each other, and dst must remain
  // untouched throughout.
  const auto expectStatus =
      [&](NuqStatus status, auto change, NuqInterpolation interpolation = nuqInterLinear) {
        Case c = fine;
        change(c);
        EXPECT_EQ(resize(src, dst, c, interpolation, buffer), status);
        ASSERT_SAME_VOLUME(dst, before);
      };
  // The factor is wrong as well, yet the size is reported. The calls that follow show the factor
  // before the mode, and the mode before a cuboid outside the source.
  expectStatus(nuqErrSize, [](Case& c) { c.srcVoi.x = -1, c.x.factor = 0; });
  expectStatus(nuqErrSize, [](Case& c) { c.dstVoi.depth = 0, c.x.factor = 0; });
  expectStatus(
      nuqErrResizeFactor, [](Case& c) { c.z.factor = NAN; }, 3);
  expectStatus(
      nuqErrInterpolation, [](Case& c) { c.srcVoi.x = 4; }, 3);
  expectStatus(
      nuqErrInterpolation, [](Case&) {}, nuqInterLinear | nuqInterSmoothEdge);
  expectStatus(nuqWarnVolumeOutside, [](Case& c) { c.srcVoi.z = 4; });
  // Shifts beyond the range of int32_t must end as an empty result and not wrap around into the
  // destination.
  expectStatus(nuqWarnNoOperation, [](Case& c) { c.x.shift = 3e9; });
  expectStatus(nuqWarnNoOperation, [](Case& c) { c.x.shift = -3e9; });
  expectStatus(nuqWarnNoOperation, [](Case& c) { c.y.shift = NAN; });
  // The buffer is required even for nearest voxels.
  EXPECT_EQ(resize(src, dst, fine, nuqInterNearest, nullptr), nuqErrNullPointer);
}

}  // namespace
}  // namespace nuqi::test
