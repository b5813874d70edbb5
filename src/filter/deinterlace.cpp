// Deinterlacing. Each odd row is interpolated from the four even rows around it. To this, half the
// difference between the original row and the mean of the odd rows next to it is added: detail that
// the even rows lack. Where this difference is small, it is treated as noise, and results are
// clamped to the range of the pixels directly above and below.
#include <nuqi/deinterlace.h>

#include <algorithm>

#include "core/check.h"
#include "data/copy.h"

namespace nuqi {
namespace {

using Words = Register<int16_t>;

NUQI_INLINE Words times(int16_t factor, Words a) {
  return {_mm256_mullo_epi16(a.bits, Words::repeat(factor).bits)};
}

// Takes the rows from three above the result to three below it. All sums fit into 16 bits.
NUQI_INLINE Words interpolate(Words threshold, Words even1, Words odd1, Words above, Words same,
                              Words below, Words odd2, Words even2) {
  const Words difference = times(8, same) - times(4, odd1 + odd2);
  const Words sum = difference + even1 + times(7, above + below) + even2 + Words::repeat(8);
  const Words result = shiftRight(sum, 4);
  const Words limited = maximum(minimum(result, maximum(above, below)), minimum(above, below));
  return select(result, limited, isGreater(threshold, {_mm256_abs_epi16(difference.bits)}));
}

}  // namespace
}  // namespace nuqi

using namespace nuqi;

NuqStatus nuqiDeinterlaceFilterCAVT_8u_C1R(const uint8_t* src, int32_t srcStep, uint8_t* dst,
                                           int32_t dstStep, uint16_t threshold, NuqSize roiSize) {
  const int64_t width = roiSize.width, height = roiSize.height;
  if (NuqStatus status = firstError(notNull(src, dst), atLeastOne(width),
                                    height % 2 != 0 || height < 8 ? nuqErrSize : nuqOk)) {
    return status;
  }
  const Image<const uint8_t> source{src, srcStep};
  const Image<uint8_t> result{dst, dstStep};
  copyRegion<uint8_t>({src, 2 * int64_t{srcStep}}, {dst, 2 * int64_t{dstStep}}, width, height / 2);

  // Differences are at most 2040, so all higher thresholds have the same effect.
  const Words limit = Words::repeat(static_cast<int16_t>(std::min<int>(threshold, 2041)));
  for (int64_t y = 1; y < height; y += 2) {
    // Beyond the frame, the outermost row of the same field is repeated.
    const auto row = [&](int64_t distance) {
      const int64_t first = distance % 2 == 0 ? 1 : 0;
      return Image<const uint8_t>{
          source.row(std::clamp(y + distance, first, height - 2 + first)), 0};
    };
    mapElements(
        Image<uint8_t>{result.row(y), 0}, width, 1,
        [=](auto... rows) NUQI_INLINE_LAMBDA {
          return narrow<uint8_t>(
              interpolate(limit, widenLower(rows)...), interpolate(limit, widenUpper(rows)...));
        },
        row(-3), row(-2), row(-1), row(0), row(1), row(2), row(3));
  }
  return nuqOk;
}
