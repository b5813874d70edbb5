/*
 * Checks a 3D convolution of 16-bit voxels with integer kernels against a slow reference that
 * works out one result at a time. expectFiltered combines each kernel with several regions and
 * anchors, gathers the voxels under the kernel, and has resultOf sum, divide and round them. Both
 * the form for whole volumes and the form for lists of planes must then match. How a sum is
 * divided depends on the kernel, the divisor and the width of the region, so the table of cases
 * fixes that choice as well. A second test covers buffer sizes and which error wins when several
 * arguments are wrong.
 */
#include <nuqr/filter.h>

#include <cfenv>
#include <cmath>

#include "tests/support/exact_buffer.h"
#include "tests/volume/test_volume.h"

namespace nuqi::test {
namespace {

// Clamps before the cast, because converting a double outside the range of int16_t is undefined:
// 40000 becomes 32767. The argument must already be rounded, as the cast would drop a fraction.
int16_t saturated(double integer) {
  return static_cast<int16_t>(std::clamp<double>(integer, -32768, 32767));
}

// Independent of the rounding mode.
double halfToEven(double value) {
  // Flooring keeps rest from being negative for negative values too: -2.5 gives below -3 and rest
  // 0.5, and since -3 is odd, the result is -2. In the same way 2.5 stays at 2 and 3.5 goes to 4.
  const double below = std::floor(value), rest = value - below;
  return rest > 0.5 || (rest == 0.5 && std::fmod(below, 2) != 0) ? below + 1 : below;
}

// How a sum is divided: exactly; times a reciprocal, in the caller's rounding mode; or from kernel
// rows that are summed as floats, times the reciprocal.
enum class Division {
  Exact,
  Reciprocal,
  Floats
};

struct Case {
  NuqVolumeSize kernel;
  std::vector<int32_t> taps;  // repeated to fill the kernel
  int32_t divisor;
  Division narrow, wide;  // for regions below 16 columns, and for others
};

const std::vector<int32_t> light = {1, -2, 3, 7, 0, 4, 5}, heavy = {30000, -32767, 4000, -2000},
                           huge = {2000000000, -7, -1999999999, 5, 2100000000};
const Case cases[] = {
    {{3, 3, 3}, light, 27, Division::Floats, Division::Reciprocal},
    {{3, 3, 3}, light, 8, Division::Floats, Division::Exact},
    {{5, 5, 5}, light, -60, Division::Floats, Division::Reciprocal},
    {{3, 3, 3}, heavy, 100003, Division::Floats, Division::Reciprocal},
    {{3, 3, 3}, {32767, -5, 3}, 100003, Division::Floats, Division::Floats},
    // The taps add up to 98307, just above the limit of 98301, and then to the limit.
    {{3, 3, 3}, {3641}, 100003, Division::Floats, Division::Floats},
    {{3, 3, 3},
     {3639, 3641, 3641, 3641, 3641, 3641, 3641, 3641, 3641},
     100003,
     Division::Floats,
     Division::Reciprocal},
    {{3, 3, 3}, huge, 2147483647, Division::Floats, Division::Floats},
    {{4, 3, 5}, light, 27, Division::Exact, Division::Reciprocal},
    {{4, 3, 5}, light, 2, Division::Exact, Division::Exact},
    {{2, 3, 3}, light, 6, Division::Exact, Division::Exact},
    {{1, 1, 1}, {1}, 1, Division::Exact, Division::Exact},
    {{1, 1, 1}, {1}, -1, Division::Exact, Division::Exact},
    {{1, 2, 1}, {65535, 1}, 16777217, Division::Exact, Division::Exact},
    {{3, 1, 2}, huge, 2000000011, Division::Exact, Division::Exact},
    // Too many taps for sums of 32 bits, and sums that doubles can't hold exactly.
    {{9, 9, 9}, {128}, 93000, Division::Exact, Division::Reciprocal},
    {{5, 5, 4}, {2147483647, -5, -2147483646}, 2147483647, Division::Exact, Division::Exact},
};

// Expects voxels in the order of the taps, so that voxels[i] belongs to tap i. The sum in 64 bits
// is exact, whereas floats takes one rounded value per kernel row, which makes its last bit depend
// on the order of the rows.
int16_t resultOf(const Case& c, Division division, const std::vector<int16_t>& voxels) {
  // The conversion follows the rounding mode as well: 16777217 has no float and becomes 16777216
  // to nearest, but 16777218 upward.
  const auto divisor = static_cast<float>(c.divisor);
  int64_t sum = 0, row = 0;
  float floats = 0;
  // In the order of the voxels in memory.
  for (size_t i = voxels.size(); i-- > 0;) {
    row += int64_t{c.taps[i % c.taps.size()]} * voxels[i];
    // Going backwards, a kernel row ends where i is a multiple of the width: with 27 taps in rows
    // of 3, after i = 24, 21 and so on down to 0.
    if (i % c.kernel.width == 0) {
      sum += row, floats += static_cast<float>(row);
      row = 0;
    }
  }
  // The division is done in double, since only the divisor has been rounded to float.
  if (division == Division::Exact) return saturated(halfToEven(static_cast<double>(sum) / divisor));
  if (division == Division::Floats) return saturated(halfToEven(floats * (1 / divisor)));
  // Unlike halfToEven, nearbyint obeys the caller's mode: a product of 2.25 gives 2 to nearest and
  // 3 upward.
  return saturated(std::nearbyint(static_cast<float>(sum) * (1 / divisor)));
}

void expectFiltered() {
  const NuqVolumeSize regions[] = {{1, 1, 1}, {13, 2, 3}, {16, 3, 2}, {45, 2, 2}};
  // The anchor only shifts the source address passed in, so one expected volume serves them all.
  // The last anchor lies outside the kernels.
  const NuqPoint3D anchors[] = {{0, 0, 0}, {1, 1, 0}, {2, 0, 3}, {-2, 7, 1}};
  for (const Case& c : cases) {
    for (const NuqVolumeSize& region : regions) {
      for (const NuqPoint3D& anchor : anchors) {
        const NuqVolumeSize k = c.kernel;
        // Exactly the voxels under the kernel. It is flipped: the last tap comes first.
        TestVolume<int16_t> src(
            {region.width + k.width - 1, region.height + k.height - 1, region.depth + k.depth - 1},
            Placement::EndsAtGuard);
        // Large positive voxels make sure that the sums leave 32 bits: 729 taps of 128 add up to
        // 93312, and times 30003 that is already 2799639936.
        if (k.width == 9) src.fillWith({32767, 32001, 30003});
        // All three start with the same contents, so they can only differ by what the calls write.
        TestVolume<int16_t> dst(region, Placement::BottomUp), expected = dst, planar = dst;
        expected.forEach([&](int x, int y, int z) {
          std::vector<int16_t> voxels;
          // Descending offsets pair tap 0 with the voxel of the highest coordinates, which is the
          // flip of a convolution.
          for (int l = k.depth - 1; l >= 0; --l) {
            for (int j = k.height - 1; j >= 0; --j) {
              for (int i = k.width - 1; i >= 0; --i) voxels.push_back(src.at(x + i, y + j, z + l));
            }
          }
          expected.set(x, y, z, resultOf(c, region.width < 16 ? c.narrow : c.wide, voxels));
        });

        // The kernel is at an odd address.
        const int count = k.width * k.height * k.depth;
        ExactBuffer kernel(count * 4 + 1);
        const auto* const taps = kernel.data<const int32_t>();
        for (int i = 0; i < count; ++i) {
          // Copied as bytes, because an int32_t must not be stored through a misaligned pointer.
          std::memcpy(kernel.data() + 4 * i, &c.taps[i % c.taps.size()], 4);
        }
        int32_t size = 0;
        // The work buffer is made from the reported size, so a report that is too small shows up
        // in the calls below.
        ASSERT_EQ(nuqrFilterGetBufSize(region, k, 1, &size), nuqOk);
        ExactBuffer buffer(size);
        // Cancels the anchor, so that the first result reads from voxel 0 on: a kernel 3 wide
        // gives left = 2 for anchor 0 and left = 0 for anchor 2.
        const int left = k.width - 1 - anchor.x, top = k.height - 1 - anchor.y,
                  front = k.depth - 1 - anchor.z;
        // Odd steps are rounded down to even ones.
        ASSERT_EQ(nuqrFilter_16s_C1V(src.address(left, top, front), src.step() + 1, src.planeStep(),
                                     dst.voxels(), dst.step() + 1, dst.planeStep(), region, taps, k,
                                     anchor, c.divisor, buffer.data()),
                  nuqOk);
        ASSERT_SAME_VOLUME(dst, expected) << "case " << &c - cases << ", width " << region.width;
        const std::vector<int16_t*> srcPlanes = src.planes(left, top), dstPlanes = planar.planes();
        ASSERT_EQ(
            nuqrFilter_16s_C1PV(srcPlanes.data() + front, src.step() + 1, dstPlanes.data(),
                                planar.step(), region, taps, k, anchor, c.divisor, buffer.data()),
            nuqOk);
        ASSERT_SAME_VOLUME(planar, expected) << "planes, case " << &c - cases;
      }
    }
  }
}

TEST(VolumeFilter, ConvolvesWithIntegerKernels) {
  expectFiltered();
  // The second run proves that only the cases with Division::Reciprocal take their final rounding
  // from the caller. A failed ASSERT just leaves expectFiltered, so the mode is still reset below.
  std::fesetround(FE_UPWARD);
  expectFiltered();
  std::fesetround(FE_TONEAREST);
}

TEST(VolumeFilter, ReportsSizesAndRejectsWrongArguments) {
  int32_t size = 0;
  EXPECT_EQ(nuqrFilterGetBufSize({100, 1, 1}, {3, 3, 3}, 1, &size), nuqOk);
  EXPECT_EQ(size, 1088);
  // From here on, the arguments are wrong in several ways at once to pin down the precedence: a
  // null pointer comes before a wrong size, and that before a wrong channel count.
  EXPECT_EQ(nuqrFilterGetBufSize({100, 1, 1}, {3, 3, 3}, 3, &size), nuqErrChannelCount);
  EXPECT_EQ(nuqrFilterGetBufSize({100, 1, 0}, {3, 3, 3}, 3, &size), nuqErrSize);
  EXPECT_EQ(nuqrFilterGetBufSize({100, 1, 1}, {0, 3, 3}, 3, &size), nuqErrSize);
  EXPECT_EQ(nuqrFilterGetBufSize({100, 1, 0}, {3, 3, 3}, 3, nullptr), nuqErrNullPointer);
  // The kernel would have 2^32 taps. The check below shows that failed calls leave the size as it
  // was.
  EXPECT_EQ(nuqrFilterGetBufSize({1, 1, 1}, {65536, 65536, 1}, 1, &size), nuqErrSizeOverflow);
  EXPECT_EQ(size, 1088);

  int16_t src = 9, dst = 5;
  const int32_t tap = 1;
  uint8_t buffer[100];
  // Filters a single voxel. A call that went through with tap 1 and divisor 1 would set dst to 9,
  // so the final check for 5 shows that none of them wrote.
  const auto filter = [&](const int32_t* taps, int width, int kernelWidth, int divisor,
                          uint8_t* work) {
    return nuqrFilter_16s_C1V(
        &src, 2, 2, &dst, 2, 2, {width, 1, 1}, taps, {kernelWidth, 1, 1}, {0, 0, 0}, divisor, work);
  };
  EXPECT_EQ(filter(nullptr, 0, 1, 1, buffer), nuqErrNullPointer);
  EXPECT_EQ(filter(&tap, 0, 1, 1, buffer), nuqErrSize);
  EXPECT_EQ(filter(&tap, 1, 0, 1, buffer), nuqErrSize);
  // A zero divisor counts as a wrong size and is found before the missing buffer, which is only
  // reported once all else is right.
  EXPECT_EQ(filter(&tap, 1, 1, 0, nullptr), nuqErrSize);
  EXPECT_EQ(filter(&tap, 1, 1, 1, nullptr), nuqErrNullPointer);
  EXPECT_EQ(dst, 5);
}

}  // namespace
}  // namespace nuqi::test
