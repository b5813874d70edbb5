/*
 * Computes Sobel, Prewitt and Scharr derivatives of one-channel images and tells how large a
 * buffer they need. The macros at the end generate the entry points, which all lead to derive: it
 * checks the arguments and picks the taps for the mask size, and run then picks the way through
 * the image. Integers have one way; floats have three, because their rounding depends on the order
 * of additions. A caller asks for the buffer size first and passes a buffer of that size to the
 * filter.
 */
#include "filter/derivative.h"

#include <nuqi/derivative.h>

#include "frame/alias.h"

namespace nuqi {
namespace {

using taps::Slope;

// The nine filters, as what they do across and down.
struct SobelHoriz {
  using Small = Separable<taps::Binomial3, taps::Slope3<Slope::Rising>>;
  using Large = Separable<taps::Binomial5, taps::Slope5<Slope::Rising>>;
};
struct SobelVert {
  using Small = Separable<taps::Slope3<Slope::Falling>, taps::Binomial3>;
  using Large = Separable<taps::Slope5<Slope::Falling>, taps::Binomial5>;
};
// Differs from SobelVert only in the direction of the slope across.
struct SobelNegVert {
  using Small = Separable<taps::Slope3<Slope::Rising>, taps::Binomial3>;
  using Large = Separable<taps::Slope5<Slope::Rising>, taps::Binomial5>;
};
// The 5x5 form has binomial taps of its own, so it can't share those of SobelHoriz.
struct SobelHorizSecond {
  using Small = Separable<taps::Binomial3, taps::Curve<1>>;
  using Large = Separable<taps::Binomial5AcrossSecond, taps::Curve<2>>;
};
struct SobelVertSecond {
  using Small = Separable<taps::Curve<1>, taps::Binomial3OfSecond>;
  using Large = Separable<taps::Curve<2>, taps::Binomial5DownSecond>;
};
// Without a Large type, a 5x5 mask is refused with nuqErrMaskSize.
struct PrewittHoriz {
  using Small = Separable<taps::Flat3, taps::Slope3<Slope::Rising>>;
};
struct PrewittVert {
  using Small = Separable<taps::Slope3<Slope::Falling>, taps::Flat3>;
};
struct ScharrHorizMask {
  using Small = Separable<taps::Scharr3<1>, taps::Slope3<Slope::Rising>>;
};
// RowsFirst turns both the slope and the sign of the taps down, so that the two changes cancel in
// the product.
struct ScharrVertMask {
  using Small = Separable<taps::Slope3<Slope::Rising>, taps::Scharr3<1>>;
  // Zeros are negative where rows are added up first.
  using RowsFirst = Separable<taps::Slope3<Slope::Falling>, taps::Scharr3<-1>>;
};

// Lets derive and checkMask find out at compile time whether a filter has a 5x5 form.
template <typename Filter>
constexpr bool hasLargeMask = requires {
  typename Filter::Large;
};

template <typename Filter>
NuqStatus checkMask(NuqMaskSize mask) {
  const bool isKnown = mask == nuqMask3x3 || (hasLargeMask<Filter> && mask == nuqMask5x5);
  return isKnown ? nuqOk : nuqErrMaskSize;
}

// Bytes may lie any distance apart.
template <typename T>
NuqStatus checkAlignment(const Image<T>& image) {
  // A step of 1026 bytes is refused for floats, as it leaves 2 when divided by 4.
  return image.step % static_cast<int64_t>(sizeof(T)) == 0 ? nuqOk : nuqErrStepAlignment;
}

// RowsFirst replaces Filter only in the last float branch; small regions go across first too, but
// keep the taps of Filter.
template <typename Filter, typename RowsFirst = Filter, typename T, typename Result>
void run(Image<const T> src, Image<Result> dst, const Region& region, const Border<T>& border,
         uint8_t* buffer) {
  if constexpr (std::is_integral_v<T>) {
    derivative::filterIntegers<Filter>(src, dst, region, border, buffer);
  } else {
    constexpr int reach = Filter::reach;
    // The limits are 16 columns or 1 row for 3x3, and 20 columns or 4 rows for 5x5. Wider rows
    // leave FloatRing::sumRow at least the 8 pixels that sumAcross needs after the first 8 and the
    // right end: 17 - 1 - 8 = 8.
    const bool isSmall = region.width <= 12 + 4 * reach || region.height <= (reach == 1 ? 1 : 4);
    if (isSmall) {
      derivative::FloatRing<Filter>(src, dst, region, border, buffer).run(true);
    } else if (isAllInMemory(border.type) && src.pixels != dst.pixels) {
      // This way writes results while later rows still read their neighbours from the source, so
      // filtering in place has to take the ring instead.
      derivative::filterInside<Filter>(src, dst, region);
    } else {
      derivative::FloatRing<RowsFirst>(src, dst, region, border, buffer).run(false);
    }
  }
}

template <typename Filter, typename T, typename Result>
NuqStatus derive(Image<const T> src, Image<Result> dst, const Region& region, NuqMaskSize mask,
                 NuqBorderType borderType, T borderValue, uint8_t* buffer) {
  // The first failing check decides the status, and nothing is written before all have passed. The
  // buffer must not be null even for bytes, which don't use it.
  if (NuqStatus status = firstError(
          notNull(src.pixels, dst.pixels, buffer), notEmpty(region), checkAlignment(src),
          checkAlignment(dst), checkMask<Filter>(mask),
          knownBorder(borderType, nuqBorderReplicate, nuqBorderMirror, nuqBorderConstant))) {
    return status;
  }
  // The border keeps a pointer to the parameter, so it must not outlive this call.
  const Border<T> border{borderType, &borderValue};
  // The branch has to be resolved at compile time, since Large doesn't exist in every filter.
  // After it, the mask can only be 3x3.
  if constexpr (hasLargeMask<Filter>) {
    if (mask == nuqMask5x5) {
      run<typename Filter::Large>(src, dst, region, border, buffer);
      return nuqOk;
    }
  }
  if constexpr (requires { typename Filter::RowsFirst; }) {
    run<typename Filter::Small, typename Filter::RowsFirst>(src, dst, region, border, buffer);
  } else {
    run<typename Filter::Small>(src, dst, region, border, buffer);
  }
  return nuqOk;
}

// Room for as many rows of sums as the mask has.
NuqStatus tellBufferSize(NuqSize roiSize, NuqMaskSize mask, NuqDataType srcDataType,
                         NuqDataType dstDataType, int32_t numChannels, int32_t* bufferSize) {
  const Region region(roiSize);
  if (NuqStatus status = firstError(notNull(bufferSize), notEmpty(region))) return status;
  // Both sizes pass here, so filters without a 5x5 form must refuse it before they call this.
  if (mask != nuqMask3x3 && mask != nuqMask5x5) return nuqErrMaskSize;
  const bool isBytes = srcDataType == nuqDataType8u && dstDataType == nuqDataType16s;
  const bool isWide = srcDataType == dstDataType &&
                      (srcDataType == nuqDataType16s || srcDataType == nuqDataType32f);
  if (!isBytes && !isWide) return nuqErrDataType;
  if (numChannels != 1) return nuqErrChannelCount;
  const int64_t rows = isBytes ? 0 : mask == nuqMask3x3 ? 3 : 5;
  // A float row of 100 pixels is rounded up to 112, so 3x3 needs 112 * 3 * 4 + 32 = 1376 bytes.
  // The 32 leave room to move the start up to a multiple of 32. Bytes need no rows and get just
  // these 32.
  return reportSize(ByteCount(region.width).roundedUp(16) * rows * 4 + 32, bufferSize);
}

}  // namespace
}  // namespace nuqi

using namespace nuqi;

NuqStatus nuqiFilterSobelVertBorderGetBufferSize(NuqSize roiSize, NuqMaskSize mask,
                                                 NuqDataType srcDataType, NuqDataType dstDataType,
                                                 int32_t numChannels, int32_t* bufferSize) {
  return tellBufferSize(roiSize, mask, srcDataType, dstDataType, numChannels, bufferSize);
}
// The size doesn't depend on the direction of the filter, so both names can share one function.
NUQI_ALIAS(nuqiFilterSobelHorizBorderGetBufferSize, nuqiFilterSobelVertBorderGetBufferSize);

// These filters have no form for 16s images.
NuqStatus nuqiFilterSobelNegVertBorderGetBufferSize(NuqSize roiSize, NuqMaskSize mask,
                                                    NuqDataType srcDataType,
                                                    NuqDataType dstDataType, int32_t numChannels,
                                                    int32_t* bufferSize) {
  // Only the source type is tested, because 16s is still the right result type for 8u pixels. This
  // comes before the null check in tellBufferSize.
  if (srcDataType == nuqDataType16s) return nuqErrDataType;
  return tellBufferSize(roiSize, mask, srcDataType, dstDataType, numChannels, bufferSize);
}
NUQI_ALIAS(nuqiFilterSobelHorizSecondBorderGetBufferSize,
           nuqiFilterSobelNegVertBorderGetBufferSize);
NUQI_ALIAS(nuqiFilterSobelVertSecondBorderGetBufferSize, nuqiFilterSobelNegVertBorderGetBufferSize);

NuqStatus nuqiFilterPrewittVertBorderGetBufferSize(NuqSize roiSize, NuqMaskSize mask,
                                                   NuqDataType srcDataType, NuqDataType dstDataType,
                                                   int32_t numChannels, int32_t* bufferSize) {
  // The shared function would accept 5x5, which these filters lack.
  if (mask != nuqMask3x3) return nuqErrMaskSize;
  return tellBufferSize(roiSize, mask, srcDataType, dstDataType, numChannels, bufferSize);
}
NUQI_ALIAS(nuqiFilterPrewittHorizBorderGetBufferSize, nuqiFilterPrewittVertBorderGetBufferSize);
NUQI_ALIAS(nuqiFilterScharrHorizMaskBorderGetBufferSize, nuqiFilterPrewittVertBorderGetBufferSize);
NUQI_ALIAS(nuqiFilterScharrVertMaskBorderGetBufferSize, nuqiFilterPrewittVertBorderGetBufferSize);

// The name serves both as the filter type and as part of the function name: SobelHoriz with 8u16s
// becomes nuqiFilterSobelHorizBorder_8u16s_C1R.
#define FORM(name, code, T, Result)                                                           \
  NuqStatus nuqiFilter##name##Border_##code##_C1R(                                            \
      const T* src, int32_t srcStep, Result* dst, int32_t dstStep, NuqSize roiSize,           \
      NuqMaskSize mask, NuqBorderType borderType, T borderValue, uint8_t* buffer) {           \
    return derive<name, T, Result>({src, srcStep}, {dst, dstStep}, roiSize, mask, borderType, \
                                   borderValue, buffer);                                      \
  }
#define FAMILY(name)                  \
  FORM(name, 8u16s, uint8_t, int16_t) \
  FORM(name, 32f, float, float)
#define FAMILY_16S(name) \
  FAMILY(name)           \
  FORM(name, 16s, int16_t, int16_t)

// The filters listed with plain FAMILY must be the ones whose size function refuses 16s, so a
// change here needs the matching change in the aliases above.
FAMILY_16S(SobelHoriz)
FAMILY_16S(SobelVert)
FAMILY(SobelNegVert)
FAMILY(SobelHorizSecond)
FAMILY(SobelVertSecond)
FAMILY_16S(PrewittHoriz)
FAMILY_16S(PrewittVert)
FAMILY_16S(ScharrHorizMask)
FAMILY_16S(ScharrVertMask)
