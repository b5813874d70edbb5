// Checks that the memory that filters use fits into the reported sizes of their work buffers, for
// images of many sizes.
#include "filter/work_bytes.h"

#include <nuqi/box.h>
#include <nuqi/derivative.h>
#include <nuqi/extremum.h>
#include <nuqi/gradient_vector.h>
#include <nuqi/laplace.h>

#include "filter/box_sums.h"
#include "tests/support/many_sizes.h"
#include "tests/support/test_image.h"

namespace nuqi::test {
namespace {

// The other properties on which a call's memory depends.
struct Kind {
  NuqDataType type;
  Layout layout;
  NuqBorderType border;
};

// Compares the size that getSize() reports with the memory that a call uses, which bytes()
// computes. Both are given the size of the region, the mask and the kind of call.
template <typename GetSize, typename Bytes>
void expectFits(const char* name, const std::vector<NuqSize>& masks, GetSize getSize, Bytes bytes) {
  // The same list of sizes serves for all 72 combinations of type, layout and border, since it is
  // made once outside the loops.
  const std::vector<NuqSize> sizes = manySizes(5000);
  // The counter runs on over all combinations and also advances for refused calls. With the two
  // masks of squares, the calls therefore alternate between 3 x 3 and 5 x 5. The list of masks
  // must not be empty, since its size is the divisor.
  size_t turn = 0;
  int count = 0;
  for (NuqDataType type : {nuqDataType8u, nuqDataType16u, nuqDataType16s, nuqDataType32f}) {
    for (Layout layout : {Layout::C1, Layout::C3, Layout::C4}) {
      for (NuqBorderType border : {0x01, 0x03, 0x06, 0x16, 0x83, 0xF0}) {
        for (const NuqSize size : sizes) {
          const Kind kind = {type, layout, border};
          const NuqSize mask = masks[turn++ % masks.size()];
          int32_t reported = 0;
          // A combination that the size query refuses has no reported size to compare with. The
          // count below keeps the test from passing if nearly all of them are refused.
          if (getSize(size, mask, kind, &reported) != nuqOk) continue;
          ++count;
          // The check has one direction only: a reported size may be larger than needed, but never
          // smaller. The first failure leaves the function, so one wrong formula does not print
          // thousands of messages.
          ASSERT_LE(bytes(size, mask, kind).value(), reported)
              << name << ", " << size.width << " x " << size.height << ", mask " << mask.width
              << " x " << mask.height << ", type " << type << ", " << elementsOf(layout)
              << " channels, border " << border;
        }
      }
    }
  }
  EXPECT_GT(count, 1000) << name;
}

// This suits only the masks in squares, since every width other than 3 counts as 5.
NuqMaskSize sideOf(NuqSize mask) {
  return mask.width == 3 ? nuqMask3x3 : nuqMask5x5;
}

// Half of the masks are small, since these are the most common ones.
std::vector<NuqSize> anyMasks() {
  std::vector<NuqSize> masks = manySizes(997, 2);
  for (size_t i = 0; i < masks.size(); i += 2) {
    // The remainder maps each side to 1 to 9, so a mask of 20 x 9 becomes 3 x 1. The masks at odd
    // indices keep their sizes.
    masks[i] = {masks[i].width % 9 + 1, masks[i].height % 9 + 1};
  }
  return masks;
}
const std::vector<NuqSize> squares = {{3, 3}, {5, 5}};

TEST(WorkBytes, BoxFiltersAndWindowSumsFitIntoTheirBuffers) {
  // The first two arguments only carry the types of the pixels and the results; their values are
  // not used. The result is the largest need among the variants that share one reported size.
  const auto bytesOf =
      []<typename T, typename D>(T, D, NuqSize size, NuqSize mask, const Kind& kind) {
        const box::Call<T, D> call{kind.layout, {}, {}, size, mask, kind.border};
        ByteCount most = 0;
        // A call can only work in place if source and result have the same type. Otherwise both
        // entries are false, and the same case is just computed twice.
        for (bool isInPlace : {false, std::is_same_v<T, D>}) {
          for (bool isMean : {false, true}) most = max(most, box::bytesOf(call, isInPlace, isMean));
        }
        return most + 3;  // skipped up to the first aligned address
      };
  expectFits(
      "box", anyMasks(),
      [](NuqSize size, NuqSize mask, const Kind& kind, int32_t* reported) {
        return nuqiFilterBoxBorderGetBufferSize(
            size, mask, kind.type, elementsOf(kind.layout), reported);
      },
      [&](NuqSize size, NuqSize mask, const Kind& kind) {
        // The same query must cover results in the pixel type and results in the type of the sums,
        // so the larger need counts.
        const auto of = [&](auto pixel, auto sum) {
          return max(
              bytesOf(pixel, pixel, size, mask, kind), bytesOf(pixel, sum, size, mask, kind));
        };
        // Sums of 8-bit pixels are integers, those of the other types are floats. For 32f both
        // calls of bytesOf() have the same types.
        return kind.type == nuqDataType8u    ? of(uint8_t{}, int32_t{})
               : kind.type == nuqDataType16u ? of(uint16_t{}, 0.0f)
               : kind.type == nuqDataType16s ? of(int16_t{}, 0.0f)
                                             : of(0.0f, 0.0f);
      });
}

// An address that lies one byte after a multiple of 32 is 31 bytes away from the next one, which
// is the worst case.
constexpr int64_t skipped = 31;  // up to the first aligned address

TEST(WorkBytes, MinimumAndMaximumFiltersFitIntoTheirBuffers) {
  expectFits(
      "extremum", anyMasks(),
      [](NuqSize size, NuqSize mask, const Kind& kind, int32_t* reported) {
        return nuqiFilterMaxBorderGetBufferSize(
            size, mask, kind.type, elementsOf(kind.layout), reported);
      },
      [](NuqSize size, NuqSize mask, const Kind& kind) {
        return extremumWorkBytes(kind.type, kind.layout, size, mask) + skipped;
      });
}

TEST(WorkBytes, DerivativesFitIntoTheirBuffers) {
  expectFits(
      "derivative", squares,
      [](NuqSize size, NuqSize mask, const Kind& kind, int32_t* reported) {
        // Integer sources have 16-bit signed derivatives, and float sources have float ones. The
        // query needs the matching pair of types.
        const NuqDataType result = kind.type == nuqDataType32f ? nuqDataType32f : nuqDataType16s;
        return nuqiFilterSobelHorizBorderGetBufferSize(
            size, sideOf(mask), kind.type, result, elementsOf(kind.layout), reported);
      },
      [](NuqSize size, NuqSize mask, const Kind& kind) {
        return derivativeWorkBytes(kind.type, mask.width, size) + skipped;
      });
}

TEST(WorkBytes, GradientsFitIntoTheirBuffers) {
  expectFits(
      "gradient", squares,
      [](NuqSize size, NuqSize mask, const Kind& kind, int32_t* reported) {
        return nuqiGradientVectorGetBufferSize(
            size, sideOf(mask), kind.type, elementsOf(kind.layout), reported);
      },
      [](NuqSize size, NuqSize mask, const Kind& kind) {
        // Unlike in the other tests, no bytes for an alignment are added to this amount.
        return gradientWorkBytes(mask.width, kind.type, kind.layout, size);
      });
}

TEST(WorkBytes, LaplaceFiltersFitIntoTheirBuffers) {
  // The three queries take the same parameters, so one lambda can test them all. Sharpening is
  // compared with the memory of the Laplace kind, and only the high-pass filter has a kind of its
  // own.
  const auto expect = [](const char* name, LaplaceKind laplace, auto getSize) {
    expectFits(
        name, squares,
        [=](NuqSize size, NuqSize mask, const Kind& kind, int32_t* reported) {
          return getSize(
              size, sideOf(mask), kind.type, kind.type, elementsOf(kind.layout), reported);
        },
        [=](NuqSize size, NuqSize mask, const Kind& kind) {
          return laplaceWorkBytes(laplace, mask.width, kind.type, kind.layout, size) + skipped;
        });
  };
  expect("laplace", LaplaceKind::Laplace, nuqiFilterLaplaceBorderGetBufferSize);
  expect("hipass", LaplaceKind::Hipass, nuqiFilterHipassBorderGetBufferSize);
  expect("sharpen", LaplaceKind::Laplace, nuqiFilterSharpenBorderGetBufferSize);
}

}  // namespace
}  // namespace nuqi::test
