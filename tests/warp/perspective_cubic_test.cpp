/*
 * Computes the value that a cubic perspective warp should give for a sample, and hands this rule
 * to expectPerspectiveWarp with the function under test and a list of borders. The rule picks a
 * block of four by four pixels and a fraction per axis, turns the fractions into weights and sums
 * the weighted pixels. Float sums depend on the order of rounding, so inner and edge samples have
 * separate sums, and the order of the fused steps varies with channels, pixel size and border.
 * Reordering terms that look equivalent can change the last bits.
 */
#include "tests/warp/perspective_support.h"

namespace nuqi::test {
namespace {

using Four = std::array<float, 4>;

// The weights of Mitchell and Netravali for four pixels, as polynomials in the fraction.
Four weightsAt(float t, const WarpForm& form, bool usesPowers) {
  const double b = form.cubicB, c = form.cubicC;
  // Rows run from the cube down to the constant, columns over the pixels at -1, 0, 1 and 2. The
  // constants add up to 1 and the other rows to 0, so the weights total 1. With b = 0.25 and c =
  // 0.375, a fraction of 0 gives 1/24, 11/12, 1/24 and 0, so even a point exactly on a pixel is
  // slightly blurred.
  const double table[4][4] = {
      {-b / 6 - c, 2 - 1.5 * b - c, -2 + 1.5 * b + c, b / 6 + c},
      {0.5 * b + 2 * c, -3 + 2 * b + c, 3 - 2.5 * b - 2 * c, -c},
      {-0.5 * b - c, 0, 0.5 * b + c, 0},
      {b / 6, 1 - b / 3, b / 6, 0}};
  Four weights;
  for (int i = 0; i < 4; ++i) {
    const auto at = [&](int power) { return static_cast<float>(table[power][i]); };
    // Both forms evaluate the same polynomial, by separate powers or by Horner's scheme, but round
    // differently.
    weights[i] =
        usesPowers ? std::fma(t * (t * t), at(0), std::fma(t * t, at(1), std::fma(t, at(2), at(3))))
                   : std::fma(std::fma(std::fma(at(0), t, at(1)), t, at(2)), t, at(3));
  }
  return weights;
}

// Sums four products in the given order, each fused with the sum of those after it.
float chain(const Four& s, const Four& w, int a, int b, int c, int d) {
  return std::fma(s[a], w[a], std::fma(s[b], w[b], std::fma(s[c], w[c], s[d] * w[d])));
}

float sumInside(const float (&s)[4][4], const Four& x, const Four& y, int channels, bool isFloat,
                bool isOddLast) {
  const auto column = [&](int k) { return Four{s[0][k], s[1][k], s[2][k], s[3][k]}; };
  // The one case that sums along the rows first and then down; everything else goes down the
  // columns first.
  if (channels == 4 && (isFloat || isOddLast)) {
    Four rows;
    for (int i = 0; i < 4; ++i) {
      const Four row = {s[i][0], s[i][1], s[i][2], s[i][3]};
      rows[i] = isOddLast ? chain(row, x, 3, 2, 0, 1) : chain(row, x, 3, 2, 1, 0);
    }
    return chain(rows, y, 1, 0, 2, 3);
  }
  Four v;
  for (int k = 0; k < 4; ++k) {
    v[k] = channels == 1 ? chain(column(k), y, 0, 1, 2, 3)
           : isOddLast   ? chain(column(k), y, 3, 2, 0, 1)
                         : chain(column(k), y, 3, 2, 1, 0);
  }
  if (channels == 1) return (v[0] * x[0] + v[1] * x[1]) + (v[2] * x[2] + v[3] * x[3]);
  const float first = std::fma(v[0], x[0], v[1] * x[1]);
  // Three channels round both products of the second pair before adding, while the first pair is
  // fused.
  return first + (channels == 3 ? v[2] * x[2] + v[3] * x[3] : std::fma(v[2], x[2], v[3] * x[3]));
}

// Always goes down the columns first. It needs the pixel size in bytes, since four channels of two
// bytes end in a single chain instead of two pairs.
float sumAtEdge(const float (&s)[4][4], const Four& x, const Four& y, int channels, int bytes,
                bool isConstant) {
  Four v;
  for (int k = 0; k < 4; ++k) {
    const Four c = {s[0][k], s[1][k], s[2][k], s[3][k]};
    if (channels == 1 && bytes == 4) {
      const float lower = std::fma(c[3], y[3], c[2] * y[2]);
      v[k] = (isConstant ? c[0] * y[0] + c[1] * y[1] : std::fma(c[0], y[0], c[1] * y[1])) + lower;
    } else if (channels == 1) {
      v[k] = std::fma(c[0], y[0], c[1] * y[1]) + std::fma(c[2], y[2], c[3] * y[3]);
    } else if (channels == 3 && !isConstant) {
      v[k] = chain(c, y, 3, 2, 0, 1);
    } else {
      v[k] = chain(c, y, 3, 2, 1, 0);
    }
  }
  if (channels == 1) return (v[0] * x[0] + v[1] * x[1]) + (v[2] * x[2] + v[3] * x[3]);
  if (channels == 4 && bytes == 2) return chain(v, x, 0, 1, 2, 3);
  const float first = std::fma(v[0], x[0], v[1] * x[1]);
  return first + (channels == 3 ? v[2] * x[2] + v[3] * x[3] : std::fma(v[2], x[2], v[3] * x[3]));
}

template <typename T, typename Warp>
void expectCubic(NuqDataType type, int channels, Warp warp) {
  const WarpForm form = {type, channels, nuqInterCubic, 0.25, 0.375};
  const auto rule = [&](const PerspectiveSample<T>& sample) {
    const double point[] = {sample.x, sample.y};
    const int first[] = {sample.first.x, sample.first.y}, last[] = {sample.last.x, sample.last.y};
    // Inner pixels need a whole block. If there are pixels in memory that the border hides, inner
    // points may lie before the first block.
    bool isEdge = sample.part == PixelPart::Edge;
    const bool mayLackFirst =
        !sample.spec.border.leavesPixels() &&
        (sample.spec.border.word & (nuqBorderInMemoryLeft | nuqBorderInMemoryTop)) != 0;
    for (int i = 0; i < 2; ++i) {
      // Fewer than four pixels on an axis cannot hold a block. This also keeps the clamp below
      // valid, whose lower bound must not exceed its upper one.
      if (last[i] - first[i] < 3 || (mayLackFirst && point[i] < 1)) isEdge = true;
    }
    int index[2];
    float fraction[2];
    for (int i = 0; i < 2; ++i) {
      if (!isEdge) {
        // Keeps the block, from index - 1 to index + 2, within first and last. With 0 and 39, a
        // point at 38.5 gets index 37 and fraction 1.5, so fractions may leave the range 0 to 1.
        index[i] = std::clamp(static_cast<int>(point[i]), first[i] + 1, last[i] - 2);
      } else {
        // The two differ at whole coordinates, as ties round to even: 3.0 gives index 3 with
        // floor, but nearbyint(2.5) = 2 and fraction 1 otherwise.
        index[i] = static_cast<int>(
            sample.isConstant ? std::floor(point[i]) : std::nearbyint(point[i] - 0.5));
      }
      fraction[i] = static_cast<float>(point[i] - index[i]);
    }
    float s[4][4];
    for (int i = 0; i < 4; ++i) {
      for (int k = 0; k < 4; ++k) {
        s[i][k] = static_cast<float>(sample.pixel(index[0] + k - 1, index[1] + i - 1));
      }
    }
    const bool isOddLast = sample.part == PixelPart::OddLast;
    const bool usesPowers =
        isEdge ||
        (isOddLast && channels == 4 && (sizeof(T) == 2 || !sample.spec.border.isAllInMemory()));
    const Four x = weightsAt(fraction[0], form, usesPowers);
    const Four y = weightsAt(fraction[1], form, usesPowers);
    const float sum = isEdge ? sumAtEdge(s, x, y, channels, sizeof(T), sample.isConstant)
                             : sumInside(s, x, y, channels, sizeof(T) == 4, isOddLast);
    if constexpr (std::is_integral_v<T>) {
      using Limits = std::numeric_limits<T>;
      // Negative outer weights let the sum overshoot. Halfway between pixels, columns of 0, 255,
      // 255, 0 give about 276, which an 8-bit type has to clamp to 255.
      return static_cast<T>(std::clamp<float>(std::nearbyint(sum), Limits::min(), Limits::max()));
    } else {
      return sum;
    }
  };
  expectPerspectiveWarp<T>(
      form,
      {nuqBorderTransparent, nuqBorderReplicate, nuqBorderConstant, nuqBorderInMemoryAll,
       nuqBorderConstant | nuqBorderInMemoryAll,
       nuqBorderTransparent | nuqBorderInMemoryLeft | nuqBorderInMemoryBottom,
       nuqBorderReplicate | nuqBorderInMemoryLeft | nuqBorderInMemoryBottom,
       nuqBorderConstant | nuqBorderInMemoryTop | nuqBorderInMemoryRight},
      warp, rule);
}

TEST(WarpPerspectiveCubic, InterpolatesBetweenSixteenPixels) {
  FOR_EACH_PERSPECTIVE(nuqiWarpPerspectiveCubic, expectCubic);
}

}  // namespace
}  // namespace nuqi::test
