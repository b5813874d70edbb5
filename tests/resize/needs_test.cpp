/*
 * Compares the sizes that the public queries report with the bytes that the internal needs
 * functions compute, plus a margin for alignment, without resizing an image. The tests get their
 * ratios from forManyRatios and skip combinations that a query refuses. For the others, tapsOf and
 * specOf derive taps and axes from an entry of ways, and these lead to the needs. The queries for
 * work buffers read such a spec, so it is built before they are called. The last test holds the
 * needs of smaller images against the size reported for a larger one.
 */
#include <gtest/gtest.h>
#include <nuqi.h>

#include "resize/memory_needs.h"
#include "resize/yuv.h"
#include "tests/support/many_sizes.h"

namespace nuqi::test {
namespace {

// Work buffers and specs may start at any address, but are only used from the next multiple of 64
// on.
constexpr int64_t skipped = 63;

struct Ratio {
  NuqSize src, dst;
};
std::ostream& operator<<(std::ostream& out, const Ratio& ratio) {
  const auto& [src, dst] = ratio;
  return out << src.width << " x " << src.height << " to " << dst.width << " x " << dst.height;
}

// Enlargements and reductions by all kinds of factors. Half of them change the height only.
template <typename Expect>
void forManyRatios(Expect expect) {
  constexpr int count = 300000;
  const std::vector<NuqSize> from = manySizes(count), to = manySizes(count, 2);
  for (int i = 0; i < count; ++i) {
    // With i = 2, sizes of 97 x 80 and 50 x 40 become 97 x 80 to 97 x 40; with i = 0 they become
    // 97 x 80 to 50 x 40.
    const Ratio ratio = {from[i], i % 4 < 2 ? to[i] : NuqSize{from[i].width, to[i].height}};
    expect(ratio);
    // A failed ASSERT only leaves the lambda that contains it. Without this check the loop would
    // go on and could report the same problem for thousands of ratios.
    if (testing::Test::HasFailure()) return;
  }
}

struct How {
  resize::Kind kind;
  int radius;  // of the filter; super-sampling has none
};
// Linear interpolation is listed once per fraction type because needsOf computes its memory
// differently for them.
const How ways[] = {
    {{nuqInterNearest}, 0},
    {{nuqInterLinear, nuqDataType8u}, 1},
    {{nuqInterLinear, nuqDataType32f}, 1},
    {{nuqInterLinear, nuqDataType64f}, 1},
    {{nuqInterCubic}, 2},
    {{nuqInterLanczos}, 3},
    {{nuqInterSuper}, 0},
    {{nuqInterLinear, nuqDataType32f, true}, 1},
    {{nuqInterCubic, nuqDataType32f, true}, 2},
    {{nuqInterLanczos, nuqDataType32f, true}, 3}};

// Taps are counted per axis, height first. Without antialiasing they don't depend on the sizes:
// radius 3 gives 6 and 6. Super-sampling has to be handled first, as its radius of 0 says nothing
// about its taps.
resize::TapCounts tapsOf(const resize::Sizes& sizes, const How& how) {
  if (how.kind.interpolation == nuqInterSuper) return superTaps(sizes);
  if (how.kind.isAntialiasing) return stretchedTaps(sizes, how.radius);
  return {2 * how.radius, 2 * how.radius};
}

// A spec without its tables, which is enough for queries.
resize::Spec specOf(uint32_t id, const resize::Sizes& sizes, const How& how) {
  const auto& [src, dst] = sizes;
  const auto [tapsY, tapsX] = tapsOf(sizes, how);
  return {id, how.kind, resize::Axis(src.height, dst.height, tapsY),
          resize::Axis(src.width, dst.width, tapsX)};
}

// The memory that a tile needs depends only on its width.
ByteCount needsOf(const resize::Spec& spec, const NuqSize& tile, int channels) {
  const resize::Kind& kind = spec.kind;
  if (kind.interpolation == nuqInterSuper) {
    return resize::superNeeds(spec.x, tile.width, channels);
  }
  // Antialiasing with linear interpolation has 32-bit fractions in ways, so it goes on to
  // filterNeeds, where its stretched taps count.
  if (kind.interpolation == nuqInterLinear && kind.fractionType != nuqDataType32f) {
    return resize::linearNeeds(kind.fractionType, tile.width, channels);
  }
  return resize::filterNeeds(tile.width, channels, spec.y.taps);
}

TEST(ResizeNeeds, FitIntoTheReportedSizes) {
  forManyRatios([](const Ratio& ratio) {
    const auto& [src, dst] = ratio;
    for (const How& how : ways) {
      const auto& [interpolation, fractionType, isAntialiasing] = how.kind;
      const bool isDouble = fractionType == nuqDataType64f;
      int32_t reported, unused;
      if ((isDouble ? nuqiResizeGetSize_64f : nuqiResizeGetSize_8u)(
              src, dst, interpolation, isAntialiasing, &reported, &unused) != nuqOk) {
        continue;
      }
      const resize::Sizes sizes = {src, dst};
      // In the worst case, memory starts one byte after a multiple of 64 and loses 63 bytes. Needs
      // of 1000 bytes therefore require at least 1063.
      ASSERT_LE(specNeeds(sizes, how.kind, tapsOf(sizes, how)).value() + skipped, reported)
          << ratio << ", interpolation " << interpolation;

      if (interpolation == nuqInterNearest) continue;  // uses whatever room there is
      // The query looks for the spec at the next multiple of 64. Without the alignment that could
      // be an address inside or behind this object.
      alignas(64) const resize::Spec spec = specOf(resize::Spec::idOf(false), sizes, how);
      // The second tile is a third of the width, rounded up, so it never becomes empty: 97 gives
      // 33, and 1 gives 1.
      for (const NuqSize& tile : {dst, NuqSize{(dst.width + 2) / 3, 1}}) {
        for (int channels : {1, 3, 4}) {
          if ((isDouble ? nuqiResizeGetBufferSize_64f : nuqiResizeGetBufferSize_8u)(
                  &spec, tile, channels, &reported) != nuqOk) {
            continue;
          }
          ASSERT_LE(needsOf(spec, tile, channels).value() + skipped, reported)
              << ratio << ", interpolation " << interpolation << ", " << channels
              << " channels, tile of " << tile.width << " x " << tile.height;
        }
      }
    }
  });
}

// The luma and the chroma plane are resized in the same memory, one after the other.
TEST(ResizeNeeds, OfYuvFitIntoTheReportedSizes) {
  forManyRatios([](const Ratio& ratio) {
    const auto& [src, dst] = ratio;
    int32_t reported, unused;
    for (const How& how : ways) {
      const auto& [interpolation, fractionType, isAntialiasing] = how.kind;
      // The YUV queries take no fraction type, so the other linear entries would only repeat the
      // same calls.
      if (isAntialiasing || fractionType != nuqDataType32f) continue;
      for (const resize::YuvFormat& format : {resize::yuv420, resize::yuv422}) {
        const bool is420 = format.rows == 2;
        // Only errors skip the ratio. After a warning the size is still checked, unlike in the
        // test above.
        if ((is420 ? nuqiResizeYUV420GetSize : nuqiResizeYUV422GetSize)(
                src, dst, interpolation, 0, &reported, &unused) < nuqOk) {
          continue;
        }
        // For 4:2:0 the needs are those of the sizes that whole returns, while the queries get the
        // sizes as they were given.
        const resize::Sizes all = {src, dst}, sizes = is420 ? format.whole(all) : all;
        ASSERT_LE(specNeeds(sizes, how.kind, tapsOf(sizes, how)).value() + skipped, reported)
            << ratio << ", interpolation " << interpolation;

        if (interpolation == nuqInterNearest) continue;
        alignas(64) const resize::Spec spec = specOf(format.specId, sizes, how);
        if ((is420 ? nuqiResizeYUV420GetBufferSize : nuqiResizeYUV422GetBufSize)(
                &spec, dst, &reported) < nuqOk) {
          continue;
        }
        const int64_t width = sizes.dst.width;
        // Chroma has half the width but 2 channels, so a row has as many samples as one of luma:
        // 98 x 1 or 49 x 2. Super-sampling uses a different axis for chroma, so either plane can
        // need more and the larger need counts.
        const ByteCount needs =
            !is420 ? resize::pairNeeds(width / 2, 2)
            : interpolation == nuqInterSuper
                ? max(resize::superNeeds(spec.x, width, 1),
                      resize::superNeeds(chromaAxis(spec.x), width / 2, 2))
                : resize::filterNeeds(width, 1, spec.y.taps);
        ASSERT_LE(needs.value() + skipped, reported)
            << ratio << ", interpolation " << interpolation;
      }
    }
    // These functions work without a spec, so the taps are given directly, as twice the radius.
    for (const auto& [interpolation, taps] :
         {std::pair(nuqInterLinear, 2), {nuqInterCubic, 4}, {nuqInterLanczos, 6}}) {
      if (nuqiResizeYCbCr422GetBufSize(
              {0, 0, src.width, src.height}, dst, interpolation, &reported) < nuqOk) {
        continue;
      }
      ASSERT_LE(resize::ycbcr422Needs(dst, taps).value() + 3, reported) << ratio << ", " << taps;
    }
  });
}

// The filter resize works in the memory of its spec.
TEST(ResizeNeeds, OfTheFilterResizeFitIntoTheReportedSize) {
  forManyRatios([](const Ratio& ratio) {
    int32_t reported;
    // Leaves only the lambda, so the next ratio is still tested.
    if (nuqiResizeFilterGetSize_8u_C1R(ratio.src, ratio.dst, 0, &reported) != nuqOk) return;
    ASSERT_LE(resize::resizeFilterNeeds(ratio.src, ratio.dst).value() + 15, reported) << ratio;
  });
}

// Specs for smaller images can have longer tables, mostly if an axis is hardly reduced.
// reportedFor(ratio) is 0 for ratios that aren't supported.
template <typename ReportedFor, typename Needs>
void expectRoomForSmaller(const Ratio& ratio, ReportedFor reportedFor, Needs needs) {
  // Kept as a copy, because later calls of reportedFor may write to the same variable of the
  // caller.
  const int32_t reported = reportedFor(ratio);
  if (reported == 0) return;
  // The second width is about a third, and neither 0 nor more than the original: 97 gives 33, and
  // 1 gives 1.
  for (int width : {ratio.src.width, ratio.src.width / 3 + 1}) {
    const NuqSize src = {width, ratio.src.height};
    // For a source of 97 x 80 these are the strongest reduction, then 96 x 79, which is hardly
    // reduced, then 47 x 39, just below half, and finally one less than the original result.
    for (const auto& [dstWidth, dstHeight] :
         {NuqSize{1, 1},
          {src.width - 1, src.height - 1},
          {src.width / 2 - 1, src.height / 2 - 1},
          {ratio.dst.width - 1, ratio.dst.height - 1}}) {
      // Small sources give sides of 0 or less, which become 1. Sides above those of the original
      // result are cut to it, since its memory is only meant for results up to that size.
      const Ratio smaller = {
          src,
          {std::clamp(dstWidth, 1, ratio.dst.width), std::clamp(dstHeight, 1, ratio.dst.height)}};
      if (reportedFor(smaller) == 0) continue;
      ASSERT_LE(needs(smaller), reported) << ratio << ", then " << smaller;
    }
  }
}

TEST(ResizeNeeds, OfSmallerImagesFitIntoTheReportedSizes) {
  forManyRatios([](const Ratio& ratio) {
    int32_t size, unused;
    for (const How& how : ways) {
      const resize::Kind& kind = how.kind;
      const auto needs = [&](const Ratio& other) {
        const resize::Sizes sizes = {other.src, other.dst};
        return specNeeds(sizes, kind, tapsOf(sizes, how)).value() + skipped;
      };
      const bool isDouble = kind.fractionType == nuqDataType64f;
      const auto getSize = isDouble ? nuqiResizeGetSize_64f : nuqiResizeGetSize_8u;
      // Both functions have the same signature, which the list requires, and share the needs
      // computed above.
      for (auto function : {getSize, nuqiResizeYUV420GetSize}) {
        const auto reportedFor = [&](const Ratio& other) {
          const NuqStatus status = function(
              other.src, other.dst, kind.interpolation, kind.isAntialiasing, &size, &unused);
          // A warning counts as unsupported here too, so expectRoomForSmaller skips that ratio.
          return status == nuqOk ? size : 0;
        };
        expectRoomForSmaller(ratio, reportedFor, needs);
      }
    }
    // Stands outside the loop over ways because this resize takes none of their kinds. Its single
    // size covers both spec and working memory.
    expectRoomForSmaller(
        ratio,
        [&](const Ratio& other) {
          return nuqiResizeFilterGetSize_8u_C1R(other.src, other.dst, 0, &size) == nuqOk ? size : 0;
        },
        [](const Ratio& other) {
          return resize::resizeFilterNeeds(other.src, other.dst).value() + 15;
        });
  });
}

}  // namespace
}  // namespace nuqi::test
