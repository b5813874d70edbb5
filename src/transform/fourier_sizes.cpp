#include "transform/fourier_sizes.h"

#include <algorithm>
#include <bit>

#include "core/check.h"

namespace nuqi {
namespace {

ByteCount aligned(ByteCount bytes) {
  return bytes.roundedUp(64);
}

bool isPowerOfTwo(int64_t length) {
  return std::has_single_bit(static_cast<uint64_t>(length));
}

NuqStatus checkFlag(NuqFftFlag flag) {
  const bool isKnown = flag == nuqFftDivideForward || flag == nuqFftDivideInverse ||
                       flag == nuqFftDivideBySqrt || flag == nuqFftNoDivide;
  return isKnown ? nuqOk : nuqErrFftFlag;
}

// ---- Powers of two -----------------------------------------------------------------------------

struct LongSizes {
  int64_t tables, work;
};

// From order 19 on, the sizes include tables for every level of a recursion.
LongSizes longSizes(int order) {
  const int outer = order <= 22 ? 4 : 8, inner = order - outer;
  LongSizes sizes =
      inner <= 18 ? LongSizes{aligned((int64_t{8} << inner) + 8).value(), int64_t{8} << inner}
                  : longSizes(inner);
  sizes.tables += int64_t{4} << order;
  sizes.work = std::max(sizes.work, int64_t{512} << outer);
  return sizes;
}

FourierSizes complexSizes(int order) {
  const int64_t length = int64_t{1} << order;
  if (order <= 6) return {208, 0, 0};
  if (order <= 18) {
    return {aligned(8 * length + 8) + aligned(length + 4) + 256, 0, aligned(8 * length) + 64};
  }
  const LongSizes sizes = longSizes(order);
  return {sizes.tables + (length >> 10) + 4160 + 256, 0, std::max<int64_t>(sizes.work, 65536) + 64};
}

FourierSizes realSizes(int order) {
  if (order <= 4) return {208, 0, 0};
  FourierSizes sizes = order <= 7 ? FourierSizes{256, 0, 0} : complexSizes(order - 1);
  const ByteCount factors =
      order <= 18 ? ByteCount(int64_t{2} << order) : (int64_t{8} << (order - 12)) + 8192;
  sizes.spec = sizes.spec + aligned(factors) * 2;
  return sizes;
}

// ---- Small factors -----------------------------------------------------------------------------

// The factors that the fixed sizes are based on, which differ from those of a FactorPlan. They are
// in the order of their tables, the first pass last. If one is too large, the count is 0.
struct Factors {
  int radices[32];
  int count = 0;

  explicit Factors(int64_t length) {
    int64_t rest = length;
    while (rest % 4 == 0) add(4), rest /= 4;
    if (rest % 2 == 0) {
      std::copy_backward(radices, radices + count, radices + count + 1);
      radices[0] = 2, ++count, rest /= 2;
    }
    for (int64_t factor = 3; factor * factor <= rest;) {
      if (rest % factor == 0) {
        add(static_cast<int>(factor)), rest /= factor;
      } else if ((factor += 2) > 50) {
        count = 0;
        return;
      }
    }
    if (count == 0 || rest > (length % 4 == 0 ? 150 : 50)) {
      count = 0;
      return;
    }
    add(static_cast<int>(rest));
    if (count > 1 && radices[1] == 4 && radices[0] != 6) {
      radices[0] *= 4;
      std::copy(radices + 2, radices + count, radices + 1), --count;
    }
    if (radices[0] % 2 == 0) std::swap(radices[0], radices[count - 1]);
  }

 private:
  void add(int factor) {
    if (factor == 3 && count > 0 && radices[0] == 2 && !(count > 1 && radices[1] == 4)) {
      radices[0] = 6;
    } else {
      radices[count++] = factor;
    }
  }
};

// Adds the tables and the work buffer for a length with small factors. Returns false for other
// lengths.
bool addFactorSizes(int64_t length, FourierSizes* sizes) {
  const Factors factors(length);
  if (factors.count == 0) return false;
  ByteCount tables = 0;
  int64_t scratch = 0, group = 1, rest = length;
  int known = 0;
  const auto addRoots = [&](int radix) {
    if (radix % 2 == 0 || radix <= 13) return;
    scratch = std::max<int64_t>(scratch, radix);
    if (radix != known) tables = tables + aligned(16 * radix);
    known = radix;
  };
  for (int i = 0; i + 1 < factors.count; ++i) {
    const int radix = factors.radices[i];
    const int64_t span = rest;
    rest /= radix;
    addRoots(radix);
    if (i + 2 == factors.count) {
      addRoots(factors.radices[i + 1]);
      tables = tables + aligned(4 * group);
    }
    if (radix > 13 && rest % 4 == 0) scratch = std::max<int64_t>(scratch, 4 * radix);
    tables = tables + aligned(8 * span);
    group = span <= 2000 ? group * radix : 1;
  }
  sizes->spec = sizes->spec + aligned(tables);
  sizes->work = sizes->work + aligned(8 * (length + scratch) + 128);
  return true;
}

// ---- Any length --------------------------------------------------------------------------------

NuqStatus addConvolutionSizes(int64_t length, bool isHalf, FourierSizes* sizes) {
  if (length > 0x3FFFFFF) return nuqErrSize;
  const int64_t longer = convolutionLength(length);
  FourierSizes inner;
  if (NuqStatus status = ownDftGetSize(false, longer, nuqFftNoDivide, &inner)) return status;
  const ByteCount work = aligned(aligned(inner.work) + 8 * longer + 64);
  sizes->spec = sizes->spec + aligned(8 * length) + aligned(8 * longer) + aligned(inner.spec);
  sizes->scratch =
      sizes->scratch + (isHalf ? 0 : aligned(16 * length)) + aligned(inner.scratch) + work;
  sizes->work = sizes->work + aligned(inner.work) + work;
  return nuqOk;
}

}  // namespace

FourierSizes FourierSizes::withSlack() const {
  const auto bytesFor = [](ByteCount bytes) {
    return bytes.value() > 0 ? aligned(bytes) + 64 : bytes;
  };
  return {bytesFor(spec), bytesFor(scratch), bytesFor(work)};
}

NuqStatus reportSizes(const FourierSizes& sizes, int32_t* spec, int32_t* scratch, int32_t* work) {
  int32_t values[3];
  if (NuqStatus status =
          firstError(reportSize(sizes.spec, &values[0]), reportSize(sizes.scratch, &values[1]),
                     reportSize(sizes.work, &values[2]))) {
    return status;
  }
  *spec = values[0], *scratch = values[1], *work = values[2];
  return nuqOk;
}

int64_t convolutionLength(int64_t length) {
  const int64_t least = std::max<int64_t>(2 * length - 1, 128);
  const auto power = static_cast<int64_t>(std::bit_ceil(static_cast<uint64_t>(least)));
  if (power <= 8192) {
    for (int64_t sixteenths : {18, 20, 24, 25}) {
      if (power / 32 * sixteenths >= least) return power / 32 * sixteenths;
    }
  }
  return power;
}

NuqStatus ownFftGetSize(bool isReal, int32_t order, NuqFftFlag flag, FourierSizes* sizes) {
  if (order < 0 || order > 30) return nuqErrFftOrder;
  if (NuqStatus status = checkFlag(flag)) return status;
  if (order > (isReal ? 29 : 28)) return nuqErrFftOrder;
  *sizes = isReal ? realSizes(order) : complexSizes(order);
  if (order > 10) sizes->scratch = aligned((int64_t{1} << order) + 4) + 64;
  return nuqOk;
}

NuqStatus ownDftGetSize(bool isReal, int32_t length, NuqFftFlag flag, FourierSizes* sizes) {
  if (length < 1) return nuqErrSize;
  if (NuqStatus status = checkFlag(flag)) return status;
  FourierSizes sum = {768, 0, 0};
  if (length > 16) {
    if (isPowerOfTwo(length)) {
      FourierSizes fft;
      if (NuqStatus status =
              ownFftGetSize(isReal, std::countr_zero(static_cast<uint32_t>(length)), flag, &fft)) {
        return status;
      }
      sum = {sum.spec + aligned(fft.spec), aligned(fft.scratch), aligned(fft.work)};
    } else {
      if (length > 0x7FFFFFF) return nuqErrSize;
      sum.scratch = aligned(ByteCount(8) * length);
      const bool isHalf = isReal && length % 2 == 0;
      if (isHalf) sum.spec = sum.spec + aligned((length + 3) / 4 * 8) * 2;
      const int32_t planned = isHalf ? length / 2 : length;
      if (planned > 16 && !addFactorSizes(planned, &sum)) {
        if (planned <= 50) {
          sum.spec = sum.spec + aligned(16 * planned);
          sum.work = sum.work + aligned((isReal && !isHalf ? 4 : 8) * planned);
        } else if (NuqStatus status = addConvolutionSizes(planned, isHalf, &sum)) {
          return status;
        }
      }
    }
  }
  *sizes = sum.withSlack();
  return nuqOk;
}

}  // namespace nuqi
