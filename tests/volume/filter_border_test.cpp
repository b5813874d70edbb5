/*
 * Filters volumes with three-dimensional kernels and compares the results with reference sums. For
 * floating point taps, the outcome depends on the order of additions and on where products are
 * rounded, so each pair of types has its own summation, chosen by resultOf. expectFiltered gathers
 * the voxels under the kernel, applies the border rule, and then goes through the library's
 * sequence of size query, init and filter call. Overloads of initialise and filter pick the
 * function from the pointer types. The last tests cover reported sizes and rejected arguments.
 */
#include <nuqr/filter_border.h>

#include <cmath>

#include "core/image.h"
#include "tests/support/exact_buffer.h"
#include "tests/volume/test_volume.h"

namespace nuqi::test {
namespace {

// ---- Reference: the summation order and the rounding of each pair of types ----------------------

template <typename T>
T rounded(double value) {
  using Limits = std::numeric_limits<T>;
  // NaN passes through clamp unchanged, and converting it to an integer is undefined, so it is
  // turned into 0 first.
  if (std::isnan(value)) return 0;
  // Limits the value before the conversion, which is undefined out of range: 300 becomes 255 for
  // bytes. In the default rounding mode, ties go to the even neighbour, so 2.5 becomes 2.
  return static_cast<T>(std::clamp<double>(std::nearbyint(value), Limits::min(), Limits::max()));
}

// Adds all products one after the other. In rows of an odd length, the last one is fused with the
// sum.
template <typename T>
T sumInOrder(const std::vector<T>& taps, const std::vector<T>& voxels, int rowLength) {
  T sum = 0;
  for (size_t i = 0; i < taps.size(); ++i) {
    // With rows of 3, the products 2, 5, 8 and so on are fused. With rows of 1, all of them are.
    const bool isLastOfOdd = rowLength % 2 == 1 && i % rowLength + 1 == size_t(rowLength);
    sum = isLastOfOdd ? std::fma(voxels[i], taps[i], sum) : sum + voxels[i] * taps[i];
  }
  return sum;
}

// Sums the way eight-lane vectors do: blocks of 16 with fused products, then a block of 8 with
// rounded products, then single taps. A row of 25 uses all three, for taps 0 to 15, 16 to 23 and
// 24. A row of 19 skips the middle one.
float sumOfBytes(const std::vector<float>& taps, const std::vector<float>& voxels, int rowLength) {
  float sum = 0;
  // Folds the upper four lanes onto the lower four, then adds even and odd lanes separately before
  // joining them. Adding from left to right could round differently.
  const auto addUp = [](const float* p) {
    const float half[4] = {p[0] + p[4], p[1] + p[5], p[2] + p[6], p[3] + p[7]};
    return (half[0] + half[2]) + (half[1] + half[3]);
  };
  for (size_t row = 0; row < taps.size(); row += rowLength) {
    const float *t = &taps[row], *v = &voxels[row];
    int i = 0;
    if (rowLength >= 16) {
      // The total so far enters in lane 0 and the other lanes start at 0, so each row continues
      // the sum of the rows before it.
      float first[8] = {sum}, second[8] = {};
      for (; i + 16 <= rowLength; i += 16) {
        for (int k = 0; k < 8; ++k) {
          first[k] = std::fma(v[i + k], t[i + k], first[k]);
          second[k] = std::fma(v[i + 8 + k], t[i + 8 + k], second[k]);
        }
      }
      // The two accumulators are merged lane by lane before the lanes are folded.
      for (int k = 0; k < 8; ++k) first[k] += second[k];
      sum = addUp(first);
    }
    if (i + 8 <= rowLength) {
      float lanes[8] = {sum};
      for (; i + 8 <= rowLength; i += 8) {
        for (int k = 0; k < 8; ++k) lanes[k] += v[i + k] * t[i + k];
      }
      sum = addUp(lanes);
    }
    for (; i < rowLength; ++i) sum += v[i] * t[i];
  }
  return sum;
}

// Same idea for int16_t voxels, but the sum is kept in double precision and there is no separate
// step for blocks of 8: a row of 25 takes 16 taps in lanes and 9 one by one.
double sumOfSigned(const std::vector<float>& taps, const std::vector<float>& voxels,
                   int rowLength) {
  double sum = 0;
  for (size_t row = 0; row < taps.size(); row += rowLength) {
    // The product is rounded to float before it is widened. Multiplying in double precision would
    // keep bits that the expected result must not have.
    const auto product = [&](int i) { return double{taps[row + i] * voxels[row + i]}; };
    int i = 0;
    if (rowLength >= 16) {
      // Sixteen products go to four groups of four lanes: product 6 lands in p[1][2]. As above,
      // the running total starts in the first lane.
      double p[4][4] = {{sum}};
      for (; i + 16 <= rowLength; i += 16) {
        for (int k = 0; k < 16; ++k) p[k / 4][k % 4] += product(i + k);
      }
      // Groups are added lane by lane from the first to the last, then lanes 0 and 2, lanes 1 and
      // 3, and finally both pairs.
      for (int k = 0; k < 4; ++k) p[0][k] = p[0][k] + p[1][k] + p[2][k] + p[3][k];
      sum = (p[0][0] + p[0][2]) + (p[0][1] + p[0][3]);
    }
    for (; i < rowLength; ++i) sum += product(i);
  }
  return sum;
}

// Picks the arithmetic by the types of taps and voxels. The divisor counts for integer taps alone.
template <typename T, typename Tap>
T resultOf(const std::vector<Tap>& taps, const std::vector<T>& voxels, int rowLength,
           int32_t divisor) {
  if constexpr (std::is_integral_v<Tap>) {
    int64_t sum = 0;
    // The 64-bit sum is exact, so its order doesn't matter and rounding happens once, after the
    // division. A sum of 7 with divisor -4 gives -1.75, which rounds to -2 and is clamped to 0 for
    // unsigned types.
    for (size_t i = 0; i < taps.size(); ++i) sum += int64_t{taps[i]} * voxels[i];
    return rounded<T>(static_cast<double>(sum) / divisor);
  } else {
    const std::vector<Tap> values(voxels.begin(), voxels.end());
    if constexpr (std::is_floating_point_v<T>) {
      return sumInOrder(taps, values, rowLength);
    } else if constexpr (std::is_same_v<T, int16_t>) {
      return rounded<T>(sumOfSigned(taps, values, rowLength));
    } else {
      const float sum = std::is_same_v<T, uint8_t> ? sumOfBytes(taps, values, rowLength)
                                                   : sumInOrder(taps, values, rowLength);
      // Unsigned results are cut off rather than rounded: 2.9 becomes 2. The limits are applied
      // first, to keep the conversion in range.
      return static_cast<T>(std::clamp<float>(sum, 0, std::numeric_limits<T>::max()));
    }
  }
}

// ---- Calls --------------------------------------------------------------------------------------

#define FORM(code, T)                                                                       \
  NuqStatus filter(T* src, int64_t srcPlaneStep, int64_t srcStep, TestVolume<T>& dst,       \
                   NuqBorderType border, const T* value, const void* spec, void* buffer) {  \
    return nuqrFilterBorder_##code##_C1V_L(                                                 \
        src, srcPlaneStep, srcStep, dst.voxels(), dst.planeStep(), dst.step(), dst.sizeL(), \
        border, value, spec, buffer);                                                       \
  }
// These overloads let expectFiltered and expectStatus call filter() with any voxel type; the type
// of src selects the function.
FORM(8u, uint8_t)
FORM(16u, uint16_t)
FORM(16s, int16_t)
FORM(32f, float)
FORM(64f, double)

NuqStatus initialise(const int16_t* taps, NuqVolumeSizeL size, int32_t divisor, NuqDataType type,
                     void* spec) {
  // Of the three overloads, this is the one that hands on the divisor. The others accept and
  // ignore it so that all can be called alike.
  return nuqrFilterBorderInit_16s_L(taps, size, divisor, type, 1, spec);
}
NuqStatus initialise(const float* taps, NuqVolumeSizeL size, int32_t, NuqDataType type,
                     void* spec) {
  return nuqrFilterBorderInit_32f_L(taps, size, type, 1, spec);
}
NuqStatus initialise(const double* taps, NuqVolumeSizeL size, int32_t, NuqDataType type,
                     void* spec) {
  return nuqrFilterBorderInit_64f_L(taps, size, type, 1, spec);
}

// Tries each kernel on each region with each border. The rows of 19 and 25 taps are long enough
// for the 16-tap blocks of sumOfBytes and sumOfSigned, the others are not.
template <typename T, typename Tap>
void expectFiltered(const std::vector<Tap>& someTaps, int32_t divisor = 1) {
  const NuqVolumeSize kernels[] = {
      {3, 3, 3}, {1, 1, 1}, {2, 1, 1}, {4, 2, 3}, {19, 1, 2}, {25, 2, 1}};
  const NuqVolumeSize regions[] = {{1, 1, 1}, {6, 4, 3}, {11, 2, 1}, {17, 3, 2}, {35, 2, 4}};
  const NuqBorderType borders[] = {nuqBorderReplicate, nuqBorderConstant, nuqBorderInMemoryAll3D};
  const T value = 77;
  for (const NuqVolumeSize& kernel : kernels) {
    std::vector<Tap> taps(kernel.width * kernel.height * kernel.depth);
    // A few taps are repeated until the kernel is full.
    for (size_t i = 0; i < taps.size(); ++i) taps[i] = someTaps[i % someTaps.size()];
    const NuqVolumeSizeL kernelSize = {kernel.width, kernel.height, kernel.depth};
    // The anchor is the middle tap, or the one after the middle for even sizes: four taps cover x
    // - 2 to x + 1.
    const int left = kernel.width / 2, top = kernel.height / 2, front = kernel.depth / 2;

    for (const NuqVolumeSize& region : regions) {
      for (NuqBorderType border : borders) {
        const bool isInMemory = border == nuqBorderInMemoryAll3D;
        // With the border in memory, the source is larger by the kernel size minus one, and the
        // filter is pointed at the first voxel inside. For 4 taps and a width of 6, the source is
        // 9 wide and starts at 2, so x = 0 reads columns 0 to 3 and x = 5 reads 5 to 8.
        const int atX = isInMemory ? left : 0, atY = isInMemory ? top : 0,
                  atZ = isInMemory ? front : 0;
        const auto around = [&](int size, int taps) { return size + (isInMemory ? taps - 1 : 0); };
        TestVolume<T> src({around(region.width, kernel.width), around(region.height, kernel.height),
                           around(region.depth, kernel.depth)},
                          region.width % 2 == 0 ? Placement::OddAddress : Placement::EndsAtGuard);
        TestVolume<T> dst(region, Placement::EndsAtGuard), expected = dst;
        expected.forEach([&](int x, int y, int z) {
          std::vector<T> voxels;
          // Planes, rows, then columns: the voxels line up with the taps, and each run of
          // kernel.width entries is one row, as the sums expect. The kernel isn't mirrored.
          for (int l = 0; l < kernel.depth; ++l) {
            for (int j = 0; j < kernel.height; ++j) {
              for (int i = 0; i < kernel.width; ++i) {
                const int position[] = {x + atX - left + i, y + atY - top + j, z + atZ - front + l};
                const NuqVolumeSize size = src.size();
                const int nearest[] = {std::clamp(position[0], 0, size.width - 1),
                                       std::clamp(position[1], 0, size.height - 1),
                                       std::clamp(position[2], 0, size.depth - 1)};
                // False if clamping moved any coordinate. With the border in memory it is true
                // throughout, so the clamping has no effect there.
                const bool isInside = std::equal(position, position + 3, nearest);
                voxels.push_back(border == nuqBorderConstant && !isInside
                                     ? value
                                     : src.at(nearest[0], nearest[1], nearest[2]));
              }
            }
          }
          expected.set(x, y, z, resultOf(taps, voxels, kernel.width, divisor));
        });

        int64_t specSize = 0, bufferSize = 0;
        // The region given here is that of the destination. The sizes depend on both data types,
        // so they are queried again for each combination.
        ASSERT_EQ(nuqrFilterBorderGetSize_L(kernelSize, dst.sizeL(), dataTypeOf<T>, dataTypeOf<Tap>,
                                            1, &specSize, &bufferSize),
                  nuqOk);
        ExactBuffer spec(specSize), buffer(bufferSize);
        void* const record = spec.data();
        ASSERT_EQ(initialise(taps.data(), kernelSize, divisor, dataTypeOf<T>, record), nuqOk);
        ASSERT_EQ(filter(src.address(atX, atY, atZ), src.planeStep(), src.step(), dst, border,
                         &value, record, buffer.data()),
                  nuqOk);
        ASSERT_SAME_VOLUME(dst, expected)
            << "border " << border << ", kernel " << kernel.width << ", region " << region.width
            << " wide, types " << dataTypeOf<T> << ", " << dataTypeOf<Tap>;
      }
    }
  }
}

TEST(VolumeFilterBorder, DividesExactSums) {
  const std::vector<int16_t> small = {1, 2, -1, 3, 0, 5, -2, 1, 7};
  // A negative divisor flips the signs, which sends other sums into the clamping of the unsigned
  // types.
  for (int32_t divisor : {1, 6, -4, 27}) {
    expectFiltered<uint8_t>(small, divisor);
    expectFiltered<uint16_t>(small, divisor);
    expectFiltered<int16_t>(small, divisor);
  }
  // These sums don't fit into 32 bits.
  const std::vector<int16_t> large = {32767, -32768, 32767, 20000, -32768, 31000, 32767};
  // The divisors bring the results back into range, so that not everything is clamped: 65535 *
  // 32767 is about 2.1e9, and dividing by 100000000 leaves about 21.
  expectFiltered<uint8_t>(large, 500000);
  expectFiltered<uint16_t>(large, 100000000);
  expectFiltered<int16_t>(large, 100000000);
}

TEST(VolumeFilterBorder, AddsFloatsInAFixedOrder) {
  // No kernel row has a multiple of seven taps, so consecutive rows start with different ones.
  const std::vector<float> taps = {0.1f, -0.03f, 0.7f, 1 / 3.0f, 0.011f, -0.2f, 0.3f};
  expectFiltered<uint8_t>(taps);
  expectFiltered<uint16_t>(taps);
  expectFiltered<int16_t>(taps);
  expectFiltered<float>(taps);
  expectFiltered<double>(std::vector<double>{0.1, -0.03, 0.7, 1 / 3.0, 0.011, -0.2, 0.3});
  // Sums beyond the range of integers, and NaNs.
  expectFiltered<uint8_t>(std::vector<float>{1e9f, -2e9f, 3e9f});
  expectFiltered<uint16_t>(std::vector<float>{1e9f, -2e9f, 3e9f});
  expectFiltered<int16_t>(std::vector<float>{1e9f, -2e9f, 3e9f});
  // NaN goes to int16_t alone, whose results pass through rounded() and become 0. The unsigned
  // branch of resultOf has no rule for it.
  expectFiltered<int16_t>(std::vector<float>{NAN});
}

TEST(VolumeFilterBorder, ReportsSizes) {
  int64_t spec = 0, buffer = 0;
  const auto query = [&](NuqVolumeSizeL kernel, NuqVolumeSizeL region, NuqDataType data,
                         NuqDataType taps, int channels = 1) {
    return nuqrFilterBorderGetSize_L(kernel, region, data, taps, channels, &spec, &buffer);
  };
  EXPECT_EQ(query({3, 3, 3}, {10, 10, 10}, nuqDataType8u, nuqDataType16s), nuqOk);
  // 72 bytes plus the taps: 27 * 2 + 72 = 126 here, and 2 * 2 + 72 = 76 below.
  EXPECT_EQ(spec, 126);
  EXPECT_EQ(buffer, 1760);
  EXPECT_EQ(query({2, 1, 1}, {1, 4, 4}, nuqDataType16s, nuqDataType16s), nuqOk);
  EXPECT_EQ(spec, 76);
  EXPECT_EQ(buffer, 160);
  // The query accepts this pair of types, although the init function rejects it in the next test.
  EXPECT_EQ(query({1, 1, 1}, {1, 1, 1}, nuqDataType32f, nuqDataType16s), nuqOk);

  // Both outputs must still be 5 after the failing queries.
  spec = buffer = 5;
  // Squared, this is 2^64, more than an int64_t can hold, for the region as well as for the
  // kernel.
  const int64_t large = int64_t{1} << 32;
  EXPECT_EQ(query({3, 3, 3}, {large, large, 1}, nuqDataType8u, nuqDataType16s), nuqErrSizeOverflow);
  EXPECT_EQ(query({large, large, 1}, {1, 1, 1}, nuqDataType8u, nuqDataType16s), nuqErrSizeOverflow);
  // Data types of 0 in the size checks, and three channels with a bad pair of types, show the
  // order: size, data type, channel count.
  EXPECT_EQ(query({3, 0, 3}, {1, 1, 1}, 0, 0), nuqErrSize);
  EXPECT_EQ(query({3, 3, 3}, {1, 1, 0}, 0, 0), nuqErrSize);
  EXPECT_EQ(query({3, 3, 3}, {1, 1, 1}, nuqDataType32f, nuqDataType64f), nuqErrDataType);
  EXPECT_EQ(query({3, 3, 3}, {1, 1, 1}, nuqDataType64f, nuqDataType32f), nuqErrDataType);
  EXPECT_EQ(query({3, 3, 3}, {1, 1, 1}, nuqDataType8u, nuqDataType8u, 3), nuqErrDataType);
  EXPECT_EQ(query({3, 3, 3}, {1, 1, 1}, nuqDataType8u, nuqDataType32f, 3), nuqErrChannel);
  EXPECT_EQ(spec, 5);
  EXPECT_EQ(buffer, 5);
}

TEST(VolumeFilterBorder, RejectsWrongSpecsAndArguments) {
  const int16_t taps[8] = {1, 1, 1, 1, 1, 1, 1, 1};
  const float floatTaps[8] = {};
  const double doubleTaps[8] = {};
  // Exactly the size of a spec with eight taps: the taps themselves plus 72 bytes.
  ExactBuffer memory(8 * 2 + 72), floatMemory(8 * 4 + 72), doubleMemory(8 * 8 + 72), buffer(4096);
  void* const spec = memory.data();
  void *const floatSpec = floatMemory.data(), *const doubleSpec = doubleMemory.data();
  const NuqVolumeSizeL two = {2, 2, 2};
  // The calls carry several faults at once. Together they show that pointers come first, then the
  // size, the data type, the channel count and finally the divisor.
  EXPECT_EQ(nuqrFilterBorderInit_16s_L(taps, two, 0, nuqDataType32f, 1, spec), nuqErrDataType);
  EXPECT_EQ(nuqrFilterBorderInit_16s_L(taps, two, 0, nuqDataType16s, 3, spec), nuqErrChannel);
  EXPECT_EQ(nuqrFilterBorderInit_16s_L(taps, two, 0, nuqDataType16s, 1, spec), nuqErrFilterDivisor);
  EXPECT_EQ(nuqrFilterBorderInit_16s_L(taps, {2, 2, 0}, 0, 0, 1, spec), nuqErrSize);
  EXPECT_EQ(nuqrFilterBorderInit_16s_L(taps, {2, 2, 0}, 0, 0, 1, nullptr), nuqErrNullPointer);

  // 16s taps can't be used for 32f voxels. 32f taps work for other types than the spec was built
  // for.
  ASSERT_EQ(nuqrFilterBorderInit_16s_L(taps, two, 1, nuqDataType16s, 1, spec), nuqOk);
  ASSERT_EQ(nuqrFilterBorderInit_32f_L(floatTaps, two, nuqDataType32f, 1, floatSpec), nuqOk);
  // The first argument serves only to choose the voxel type. The defaults make up a valid call,
  // apart from the spec, which each caller supplies.
  const auto expectStatus = [&]<typename T>(T, NuqStatus status, void* with,
                                            NuqBorderType border = nuqBorderReplicate,
                                            int64_t planeStep = 64, int width = 3) {
    TestVolume<T> src({3, 2, 2}, Placement::Contiguous), dst({width, 2, 2}, Placement::Contiguous);
    const TestVolume<T> before = dst;
    EXPECT_EQ(
        filter(src.voxels(), planeStep, src.step(), dst, border, nullptr, with, buffer.data()),
        status);
    // A rejected call must leave the destination as it was.
    if (status != nuqOk) {
      ASSERT_SAME_VOLUME(dst, before);
    }
  };
  expectStatus(int16_t{}, nuqOk, spec);
  expectStatus(uint16_t{}, nuqErrSpecMismatch, spec);
  expectStatus(uint8_t{}, nuqErrSpecMismatch, spec);
  expectStatus(float{}, nuqErrSpecMismatch, spec);
  expectStatus(double{}, nuqErrSpecMismatch, spec);
  expectStatus(uint8_t{}, nuqOk, floatSpec);
  expectStatus(double{}, nuqErrSpecMismatch, floatSpec);
  ASSERT_EQ(nuqrFilterBorderInit_64f_L(doubleTaps, two, nuqDataType64f, 1, doubleSpec), nuqOk);
  expectStatus(double{}, nuqOk, doubleSpec);
  expectStatus(float{}, nuqErrSpecMismatch, doubleSpec);

  // Again with several faults per call: the null spec is reported before the zero step, and the
  // step before the border type.
  expectStatus(int16_t{}, nuqErrNullPointer, nullptr, 0, 0);
  expectStatus(int16_t{}, nuqErrStep, spec, 3, 0);
  expectStatus(int16_t{}, nuqErrStep, spec, nuqBorderReplicate, 2);
  expectStatus(int16_t{}, nuqErrBorderType, spec, nuqBorderMirror);
  expectStatus(int16_t{}, nuqErrBorderType, spec, 0x30F1);
  // The constant border is the one that needs a value, so the null pointer passed by expectStatus
  // becomes an error here.
  expectStatus(int16_t{}, nuqErrNullPointer, spec, nuqBorderConstant);

  int16_t src[4] = {}, dst[4] = {7, 7, 7, 7};
  const auto run = [&](NuqVolumeSizeL size) {
    return nuqrFilterBorder_16s_C1V_L(src, 8, 4, dst, 8, 4, size, 1, nullptr, spec, buffer.data());
  };
  // A depth of 0 is accepted as nothing to do, while a height of 0 is an error. Neither may write,
  // so all four sevens remain.
  EXPECT_EQ(run({2, 2, 0}), nuqOk);
  EXPECT_EQ(run({2, 0, 1}), nuqErrSize);
  EXPECT_EQ(std::count(dst, dst + 4, 7), 4);
}

}  // namespace
}  // namespace nuqi::test
