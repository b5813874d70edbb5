/*
 * Runs each transform twice on equal numbers, once as interleaved pairs and once with separate
 * real and imaginary parts, and requires equal results. A plan is built first, together with its
 * work buffer, and then serves both directions. Odd lengths take the direct transform, the others
 * the radix one with input in natural or bit-reversed order.
 */
#include "toolkit/fourier_split.h"

#include <vector>

#include "tests/support/exact_buffer.h"
#include "tests/support/test_image.h"

namespace nuqi::test {
namespace {

// Interleaved values, separate parts and parts in bit-reversed order all give the same bits.
TEST(FourierSplit, MatchesInterleavedTransforms) {
  for (int64_t length : {17, 21, 128, 512, 4096, 1 << 18}) {
    BufferAreas counted;
    // Without memory, this pass only counts the bytes of the plan. The second pass places it, and
    // the 63 extra bytes leave room to align its start to 64.
    FourierPlan(counted, length);
    ExactBuffer spec(counted.bytes().value() + 63);
    BufferAreas areas(spec.data(), 64);
    const FourierPlan plan(areas, length);
    ExactBuffer buffer(plan.columnsWork() + 63);
    void* const work = buffer.data();
    for (int i = 0; i < 4; ++i) {
      const bool isForward = i % 2 == 0, isOdd = length % 2 == 1, isReversed = i >= 2 && !isOdd;
      std::vector<NuqComplex32f> pairs(length);
      std::vector<float> parts(2 * length);
      float *const re = &parts[0], *const im = &parts[length];
      for (int64_t n = 0; n < length; ++n) {
        int64_t index = isReversed ? 0 : n;
        // Each step appends the next bit of n, lowest first, so the bits end up reversed: for
        // length 8, n = 3 gives 1, 3 and then 6. Only the input is permuted, and the results are
        // compared in natural order.
        for (int64_t bit = 1; isReversed && bit < length; bit *= 2) index += index + n / bit % 2;
        pairs[n] = {re[index] = float(randomEngine()() % 999), im[index] = float(n % 99)};
      }
      transformRow(plan, {isForward ? nuqi::Fourier::Forward : nuqi::Fourier::Inverse, 1},
                   pairs.data(), pairs.data(), work);
      if (isOdd) {
        ownDftDirectSplit_32fc(re, im, re, im, plan, isForward, work);
      } else if (isReversed) {
        (isForward ? ownFftRadixFwdSplitInPlace_32f : ownFftRadixInvSplitInPlace_32f)(
            re, im, plan, work);
      } else {
        (isForward ? ownFftRadixFwdSplit_32f : ownFftRadixInvSplit_32f)(re, im, re, im, plan, work);
      }
      for (int64_t n = 0; n < length; ++n) {
        ASSERT_TRUE(re[n] == pairs[n].re && im[n] == pairs[n].im) << length << ", " << n;
      }
    }
  }
}

}  // namespace
}  // namespace nuqi::test
