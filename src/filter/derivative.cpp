// First and second derivatives. The Sobel, Prewitt and Scharr filters are each the product of a set
// of taps along rows and one along columns (filter/taps.h), which filter/derivative.h applies to an
// image. The Roberts filters compute the difference of two diagonal neighbours.
#include "filter/derivative.h"

#include <nuqi/derivative.h>

#include "filter/work_bytes.h"
#include "frame/alias.h"

namespace nuqi {
namespace {

using taps::Slope;

// The nine filters, each as its taps along rows and along columns.
struct SobelHoriz {
  using Small = Separable<taps::Binomial3, taps::Slope3<Slope::Rising>>;
  using Large = Separable<taps::Binomial5, taps::Slope5<Slope::Rising>>;
};
// The slope lies along the row here and the smoothing along the column, the reverse of SobelHoriz.
// SobelNegVert has the same taps with a rising slope, which flips the sign.
struct SobelVert {
  using Small = Separable<taps::Slope3<Slope::Falling>, taps::Binomial3>;
  using Large = Separable<taps::Slope5<Slope::Falling>, taps::Binomial5>;
};
struct SobelNegVert {
  using Small = Separable<taps::Slope3<Slope::Rising>, taps::Binomial3>;
  using Large = Separable<taps::Slope5<Slope::Rising>, taps::Binomial5>;
};
struct SobelHorizSecond {
  using Small = Separable<taps::Binomial3, taps::Curve<1>>;
  using Large = Separable<taps::Binomial5AcrossSecond, taps::Curve<2>>;
};
struct SobelVertSecond {
  using Small = Separable<taps::Curve<1>, taps::Binomial3OfSecond>;
  using Large = Separable<taps::Curve<2>, taps::Binomial5DownSecond>;
};
struct PrewittHoriz {
  using Small = Separable<taps::Box3, taps::Slope3<Slope::Rising>>;
};
struct PrewittVert {
  using Small = Separable<taps::Slope3<Slope::Falling>, taps::Box3>;
};
struct ScharrHorizMask {
  using Small = Separable<taps::Scharr3<1>, taps::Slope3<Slope::Rising>>;
};
// Small is a struct of its own rather than an alias, because it replaces the AcrossFirst that it
// would inherit from Separable. For floats, run picks that variant when it computes in place or
// with generated borders.
struct ScharrVertMask {
  struct Small : Separable<taps::Slope3<Slope::Rising>, taps::Scharr3<1>> {
    // Both signs are flipped. They cancel each other out, except for the sign of zeros.
    using AcrossFirst = Separable<taps::Slope3<Slope::Falling>, taps::Scharr3<-1>>;
  };
};

// Lets derive reject 5 x 5 masks for the Prewitt and Scharr filters, and keeps it from naming a
// Large type that they don't have.
template <typename Filter>
constexpr bool hasLargeMask = requires {
  typename Filter::Large;
};

// Steps must be multiples of the element size.
template <typename T>
NuqStatus checkAlignment(const Image<T>& image) {
  // A float image with a step of 1022 bytes is rejected, as 1022 % 4 is 2. Negative multiples
  // pass, and so does every step of an 8u image.
  return image.step % static_cast<int64_t>(sizeof(T)) == 0 ? nuqOk : nuqErrStepAlignment;
}

template <typename T, typename Result>
NuqStatus check(const Image<const T>& src, const Image<Result>& dst, const Region& region,
                bool isKnownMask, NuqBorderType borderType, const void* buffer) {
  // The buffer must not be null even where it isn't needed: the Roberts filters never use it, but
  // go through the same check.
  return firstError(
      notNull(src.pixels, dst.pixels, buffer), notEmpty(region), checkAlignment(src),
      checkAlignment(dst), isKnownMask ? nuqOk : nuqErrMaskSize,
      knownBorder(borderType, nuqBorderReplicate, nuqBorderMirror, nuqBorderConstant));
}

// Integers have a single path. Floats have three, chosen by the size of the region, by the border,
// and by whether source and destination start at the same pixel.
template <typename Filter, typename T, typename Result>
void run(Image<const T> src, Image<Result> dst, const Region& region, const Border<T>& border,
         void* buffer) {
  if constexpr (std::is_integral_v<T>) {
    derivative::filterIntegers(
        derivative::integerPasses<Filter, T>, src, dst, region, border, buffer);
  } else {
    using derivative::floatPasses;
    constexpr int reach = Filter::reach;
    // With a reach of 1, regions up to 16 pixels wide or of a single row count as small; with a
    // reach of 2, those up to 20 pixels wide or 4 rows high. This is tested first, so small
    // regions use the ring even if their whole border is in memory.
    const bool isSmall = region.width <= 12 + 4 * reach || region.height <= (reach == 1 ? 1 : 4);
    if (isSmall) {
      derivative::FloatRing<reach>(floatPasses<Filter>, src, dst, region, border, buffer).run(true);
    } else if (isAllInMemory(border.type) && src.pixels != dst.pixels) {
      derivative::filterInside(floatPasses<Filter>, src, dst, region);
    } else {
      using AcrossFirst = typename Filter::AcrossFirst;
      // Here the passes come from AcrossFirst, not from Filter as in the other two branches. The
      // choice can show in the results: for ScharrVertMask, zeros may differ in sign.
      derivative::FloatRing<reach>(floatPasses<AcrossFirst>, src, dst, region, border, buffer)
          .run(false);
    }
  }
}

template <typename Filter, typename T, typename Result>
NuqStatus derive(Image<const T> src, Image<Result> dst, const Region& region, NuqMaskSize mask,
                 NuqBorderType borderType, T borderValue, void* buffer) {
  // A 5 x 5 mask is known only if the filter has a Large type. All masks other than these two
  // sizes fail in check, so the code below it can treat whatever isn't large as 3 x 3.
  const bool isLarge = hasLargeMask<Filter> && mask == nuqMask5x5;
  const bool isKnownMask = mask == nuqMask3x3 || isLarge;
  if (NuqStatus status = check(src, dst, region, isKnownMask, borderType, buffer)) return status;
  // The border is given the address of a parameter, which stays valid until the filter has run.
  const Border<T> border(Layout::C1, borderType, &borderValue);
  // This must be decided at compile time, since Filter::Large wouldn't compile for filters without
  // it.
  if constexpr (hasLargeMask<Filter>) {
    if (isLarge) {
      run<typename Filter::Large>(src, dst, region, border, buffer);
      return nuqOk;
    }
  }
  run<typename Filter::Small>(src, dst, region, border, buffer);
  return nuqOk;
}

// The Roberts filters subtract a diagonal neighbour in the row above: the left one for Down, the
// right one for Up.
enum class Roberts {
  Down,
  Up
};

// Subtracts whole images at once if all neighbours can be read from memory and the source isn't
// overwritten. Otherwise it works in vertical pieces, whose rows, including the border, come from
// MaskRows.
template <Roberts direction, typename T, typename Result>
void subtractNeighbours(Image<const T> src, Image<Result> dst, const Region& region,
                        const Border<T>& border) {
  // Integers are widened before the subtraction, as differences can be negative: 10 - 200 has to
  // give -190, which no uint8_t can hold.
  constexpr bool isDown = direction == Roberts::Down, isFloat = std::is_same_v<T, float>;
  using W = std::conditional_t<isFloat, T, Wide<T>>;
  const auto subtract = [](Register<W> pixel, Register<W> neighbour) NUQI_INLINE_LAMBDA {
    return pixel - neighbour;
  };
  // The pointers are compared as void pointers because the pixel types can differ, as with 8u
  // sources and 16s results.
  if (isAllInMemory(border.type) && static_cast<const void*>(src.pixels) != dst.pixels) {
    // The same image, shifted by one row and one column, so that each pixel meets its diagonal
    // neighbour at the same coordinates. This reads outside the region, which is why the border
    // must be in memory.
    const Image<const T> neighbours = {src.row(-1) + (isDown ? -1 : 1), src.step};
    return convertPixels<Layout::C1>(dst, region, subtract, src, neighbours);
  }
  // In place, pieces are processed in an order in which none overwrites neighbours that the next
  // one needs.
  const auto filter = [&](int64_t firstColumn, int64_t width, const Mask& mask) {
    // The rows have to fit into the fixed memory on the stack, which limits the width of a piece.
    // If 300 columns fit, a width of 1000 needs (1000 + 299) / 300 = 4 pieces of 250.
    const int64_t maxColumns = columnsOfRows<T>(Layout::C1, mask);
    const int64_t pieces = (width + maxColumns - 1) / maxColumns;
    for (int64_t i = 0; i < pieces; ++i) {
      // Down reads the column to the left of a piece, so the pieces run from right to left; Up
      // reads the one to the right, so they run from left to right.
      const int64_t piece = isDown ? pieces - 1 - i : i;
      // Spreads the columns evenly without gaps: a width of 10 in 3 pieces gives the bounds 0, 3,
      // 6 and 10. No piece gets wider than maxColumns.
      const int64_t begin = width * piece / pieces, end = width * (piece + 1) / pieces;
      const int64_t x = firstColumn + begin;
      alignas(32) char memory[rowMemoryBytes];
      MaskRows<T> rows(Layout::C1, src, region, border, mask, x, end - begin, memory);
      for (int64_t y = 0; y < region.height; ++y) {
        // Each result row needs one step before its rows are read. Row 1 is then the row of the
        // pixels and row 0 the one above. In place, dst already holds results in the row above, so
        // neighbours must come from here and not from src.
        rows.advance();
        convertRow(dst.row(y) + x, end - begin, subtract, rows.row(1) + mask.left,
                   rows.row(0) + mask.left + (isDown ? -1 : 1));
      }
    }
  };
  Mask mask(2, 2), fullMask(3, 3);
  // Down needs one more column on the left, Up one on the right; both need the row above.
  mask.left = isDown, mask.top = 1;

  // The mirrored border of a single row or column reflects the pixels on the opposite side, if
  // these are in memory. 8u images ignore them. In a single row, only the pixel in the corner uses
  // them; with Roberts::Up, all pixels of float images do. Fixed: callers rely on it.
  const auto isInMemory = [&](NuqBorderInMemory side) { return (border.type & side) != 0; };
  const bool mirrorsRowBelow =
      region.height == 1 && isInMemory(nuqBorderInMemoryBottom) &&
      !isInMemory(nuqBorderInMemoryTop) && kindOf(border.type) == nuqBorderMirror;
  // 8u images take this branch in all cases, even with a single column or a mirrored row below.
  if (sizeof(T) == 1 || (region.width > 1 && !mirrorsRowBelow)) {
    filter(0, region.width, mask);
  } else if (region.width == 1 || (isFloat && !isDown)) {
    // A single column of 16s or 32f pixels gets the full mask whatever its border type.
    filter(0, region.width, fullMask);
  } else {
    // Only regions at least two pixels wide get here. With 5 columns, Down computes columns 1 to 4
    // and then column 0 with the full mask; Up computes 0 to 3 and then 4. The corner comes last
    // because, in place, the pixel beside it may still need its old value.
    filter(isDown, region.width - 1, mask);
    filter(isDown ? 0 : region.width - 1, 1, fullMask);
  }
}

template <Roberts direction, typename T, typename Result>
NuqStatus filterRoberts(Image<const T> src, Image<Result> dst, const Region& region,
                        NuqMaskSize mask, NuqBorderType borderType, T borderValue, void* buffer) {
  // Only 3 x 3 is accepted, although the difference spans just two rows and two columns.
  const bool isKnownMask = mask == nuqMask3x3;
  if (NuqStatus status = check(src, dst, region, isKnownMask, borderType, buffer)) return status;
  subtractNeighbours<direction>(src, dst, region, {Layout::C1, borderType, &borderValue});
  return nuqOk;
}

// The arguments of a size query. The reported size covers a few rows, whose width is rounded up.
struct BufferQuery {
  NuqSize roiSize;
  NuqMaskSize mask;
  NuqDataType srcDataType, dstDataType;
  int32_t numChannels;
  int32_t* bufferSize;

  // For Sobel, Prewitt and Scharr filters: as many rows of sums as the mask has.
  NuqStatus reportRowsOfSums() const {
    // An unknown mask counts as five rows here, which doesn't matter, as report returns an error
    // before it uses them. For 5 x 5 floats 100 pixels wide, the result is 112 * 20 + 32 = 2272
    // bytes; for 8u it is 32 at any width.
    const int64_t rows = mask == nuqMask3x3 ? 3 : 5;
    return report(mask == nuqMask3x3 || mask == nuqMask5x5, isOfBytes() ? 0 : rows * 4, 32);
  }
  // Room for two rows of source pixels. At a width of 100, that is 112 * 4 + 64 = 512 bytes for
  // 16s and 112 * 8 + 64 = 960 for 32f.
  NuqStatus reportRowsOfPixels() const {
    const int64_t elementBytes = srcDataType == nuqDataType32f ? 4 : 2;
    return report(mask == nuqMask3x3, isOfBytes() ? 0 : 2 * elementBytes, 64);
  }

 private:
  bool isOfBytes() const { return srcDataType == nuqDataType8u; }

  // The order of these checks decides which error is returned if several arguments are wrong. The
  // height of the region only matters for being empty, not for the size.
  NuqStatus report(bool isKnownMask, int64_t bytesOfColumn, int64_t moreBytes) const {
    const Region region(roiSize);
    if (NuqStatus status = firstError(notNull(bufferSize), notEmpty(region))) return status;
    if (!isKnownMask) return nuqErrMaskSize;
    const bool isFloat = srcDataType == nuqDataType32f;
    if (!isFloat && !isOfBytes() && srcDataType != nuqDataType16s) return nuqErrDataType;
    if (dstDataType != (isFloat ? nuqDataType32f : nuqDataType16s)) return nuqErrDataType;
    if (numChannels != 1) return nuqErrChannelCount;
    return reportSize(
        ByteCount(region.width).roundedUp(16) * bytesOfColumn + moreBytes, bufferSize);
  }
};

}  // namespace

// The bytes that a filter really uses, as opposed to those that BufferQuery reports. Sides other
// than 3 count as 5. 8u images use none, and 16s images only if isWide holds for the region.
ByteCount derivativeWorkBytes(NuqDataType type, int side, const Region& region) {
  using derivative::FloatRing;
  if (type == nuqDataType32f) {
    return side == 3 ? FloatRing<1>::bytes(region) : FloatRing<2>::bytes(region);
  }
  const Mask mask(side, side);
  const bool isUsed = type == nuqDataType16s && derivative::isWide<int16_t>(region, mask);
  return isUsed ? MaskRows<int16_t>::bytes(Layout::C1, mask, region.width) : 0;
}

}  // namespace nuqi

using namespace nuqi;

// The expression can use the function's parameters as well as query. What it tests itself comes
// before the checks in report: a 16s query for SobelNegVert returns nuqErrDataType even if
// bufferSize is null.
#define QUERY(name, ...)                                                                       \
  NuqStatus nuqiFilter##name##BorderGetBufferSize(                                             \
      NuqSize roiSize, NuqMaskSize mask, NuqDataType srcDataType, NuqDataType dstDataType,     \
      int32_t numChannels, int32_t* bufferSize) {                                              \
    const BufferQuery query{roiSize, mask, srcDataType, dstDataType, numChannels, bufferSize}; \
    return __VA_ARGS__;                                                                        \
  }
// Both names share one function, so a change to the query of one filter also changes its aliases.
#define SAME_QUERY(name, as) \
  NUQI_ALIAS(nuqiFilter##name##BorderGetBufferSize, nuqiFilter##as##BorderGetBufferSize)

QUERY(SobelHoriz, query.reportRowsOfSums())
SAME_QUERY(SobelVert, SobelHoriz);

// These filters have no 16s form.
QUERY(SobelNegVert, srcDataType == nuqDataType16s ? nuqErrDataType : query.reportRowsOfSums())
SAME_QUERY(SobelHorizSecond, SobelNegVert);
SAME_QUERY(SobelVertSecond, SobelNegVert);

QUERY(PrewittHoriz, mask != nuqMask3x3 ? nuqErrMaskSize : query.reportRowsOfSums())
SAME_QUERY(PrewittVert, PrewittHoriz);
SAME_QUERY(ScharrHorizMask, PrewittHoriz);
SAME_QUERY(ScharrVertMask, PrewittHoriz);

QUERY(RobertsDown, query.reportRowsOfPixels())
SAME_QUERY(RobertsUp, RobertsDown);

// The function only names its filter or direction; T and Result are deduced from the two images.
#define FORM(name, function, code, T, Result)                                                 \
  NuqStatus nuqiFilter##name##Border_##code##_C1R(                                            \
      const T* src, int32_t srcStep, Result* dst, int32_t dstStep, NuqSize roiSize,           \
      NuqMaskSize mask, NuqBorderType borderType, T borderValue, void* buffer) {              \
    return function(Image<const T>{src, srcStep}, Image<Result>{dst, dstStep}, roiSize, mask, \
                    borderType, borderValue, buffer);                                         \
  }
// For filters without a 16s form. Their queries reject that type too, so the two lists must be
// changed together.
#define BYTES_AND_FLOATS(name)                      \
  FORM(name, derive<name>, 8u16s, uint8_t, int16_t) \
  FORM(name, derive<name>, 32f, float, float)
#define ALL_TYPES(name)  \
  BYTES_AND_FLOATS(name) \
  FORM(name, derive<name>, 16s, int16_t, int16_t)

ALL_TYPES(SobelHoriz)
ALL_TYPES(SobelVert)
BYTES_AND_FLOATS(SobelNegVert)
BYTES_AND_FLOATS(SobelHorizSecond)
BYTES_AND_FLOATS(SobelVertSecond)
ALL_TYPES(PrewittHoriz)
ALL_TYPES(PrewittVert)
ALL_TYPES(ScharrHorizMask)
ALL_TYPES(ScharrVertMask)

#define ROBERTS(direction)                                                             \
  FORM(Roberts##direction, filterRoberts<Roberts::direction>, 8u16s, uint8_t, int16_t) \
  FORM(Roberts##direction, filterRoberts<Roberts::direction>, 16s, int16_t, int16_t)   \
  FORM(Roberts##direction, filterRoberts<Roberts::direction>, 32f, float, float)

ROBERTS(Down)
ROBERTS(Up)
