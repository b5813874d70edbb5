// Medians under rectangular masks. The algorithm depends on the mask:
//
//   3 x 3 integers                  rows sorted once for three results            median_3x3.h
//   lines and squares of 3 and 5    minima and maxima in a fixed order            median_small.h
//   rectangles with sides up to 9   sorted columns, shared by neighbours          median_sorted.cpp
//   others of up to 65 pixels       sorting networks                              median_few.cpp
//   all others                      histograms, updated as the mask moves         median_large.h
//
// With floats, -0 equals 0, and NaNs have no order. So under lines and squares of 3 and 5, results
// that involve them depend on the order of the operations, which must not change. All other masks
// sort -0 below 0, and NaNs below or above all other values, according to their sign.
#include <nuqi/median.h>

#include "filter/median_3x3.h"
#include "filter/median_floats.h"
#include "filter/median_large.h"
#include "filter/median_small.h"
#include "filter/median_sorted.h"
#include "filter/parts.h"

namespace nuqi {
namespace {

using namespace medians;

// The rows under the mask are kept in the buffer for in-place calls, and on the stack for others.
// The buffer's size is only computed for large masks.
template <typename T, typename BufferBytes>
void filterMedian(const Source<T>& source, Image<T> dst, bool isInPlace, void* buffer,
                  BufferBytes bufferBytes) {
  const Layout layout = source.layout;
  const Image<const T>& src = source.image;
  const Region& region = source.region;
  const Border<T>& border = source.border;
  const Mask& mask = source.mask;
  const int64_t pixels = mask.pixels(), stride = elementsOf(layout);
  if (pixels == 1) {
    if (src.pixels != dst.pixels) copyPixels(layout, src, dst, region);
    return;
  }
  if constexpr (std::is_integral_v<T>) {
    if (mask.width == 3 && mask.height == 3 &&
        MedianOf3x3<T>::canServe(layout, src, dst, region, border.type)) {
      return MedianOf3x3<T>(layout, src, dst, region, border).run();
    }
    // Lines of three pixels are read directly from the source.
    if (pixels == 3 && isAllInMemory(border.type) && !isInPlace && layout != Layout::AC4) {
      const auto at = [&](int64_t i) {
        return Image<const T>{mask.height == 1 ? src.pixels + i * stride : src.row(i), src.step};
      };
      const auto median = [](auto a, auto b, auto c) NUQI_INLINE_LAMBDA {
        return medianOf<Network::Three>(a, b, c);
      };
      return mapElements(dst, region.width * stride, region.height, median, at(-1), at(0), at(1));
    }
  }
  if (!isSmall(mask) && !arePixelsSorted<T>(mask, region)) {
    const Memory memory = {static_cast<char*>(buffer), bufferBytes().value()};
    return isInPlace ? filterLargeInPlace(source, dst, memory)
                     : filterLarge(source, {0, 0, region.width, region.height}, dst, memory);
  }
  const auto filter = [&](auto filterRow) {
    isInPlace ? filterRowsInBuffer(layout, src, region, border, mask, buffer, filterRow)
              : filterRows(layout, src, region, border, mask, filterRow);
  };
  if constexpr (std::is_same_v<T, float>) {
    if (layout == Layout::C1 && FloatParts::canServe(mask)) {
      const FloatParts parts(region, mask, border.type, isInPlace);
      return filter([&](const MaskRows<T>& rows, int64_t x, int64_t y, int64_t width) {
        parts.filterRow(rows, x, y, dst.row(y) + x, width);
      });
    }
  }
  filter([&](const MaskRows<T>& rows, int64_t x, int64_t y, int64_t width) {
    T* const row = dst.row(y) + x * stride;
    fillRow(layout, row, width, [&](T* results, int64_t first, int64_t elements) {
      if (!isSmall(mask)) return medianOfSorted(mask, rows, first, stride, results, elements);
      const SmallWindow<T> window(mask, rows, first, stride);
      medianUnderSmall(mask, window, results, elements, {.isSecond = y % 2 == 1, .isEnd = false});
    });
  });
}

// The reported sizes are fixed: callers rely on them.
ByteCount workBytes(const Mask& mask, int64_t element) {
  if (isSmall(mask) || (mask.width == 1 && mask.height == 1)) return 0;
  const ByteCount elements = ByteCount(mask.width) * mask.height;
  if (element < 4) return (elements * (4 * element)).roundedUp(32);
  const bool isLarge = elements.value() > 624;
  const ByteCount rounded = elements.roundedUp(16);
  ByteCount bytes = 0;
  if (mask.width == 1 || mask.height == 1) {
    bytes = elements * 4;
  } else if (isLarge) {
    bytes = rounded * 8 + 28672;
  } else {
    bytes = ByteCount(std::max(mask.width, mask.height)).roundedUp(16) * 4 + rounded * 12;
  }
  if (elements.value() > 50 && !isLarge) bytes = bytes + elements * 4 + 20576;
  return bytes.roundedUp(32);
}

ByteCount bufferBytes(const Region& region, const Mask& mask, int64_t element, int32_t channels) {
  const int64_t width = region.width + mask.width - 1, height = region.height + mask.height - 1;
  const bool isWhole = mask.width >= region.width || mask.height >= region.height;
  const int64_t across = mask.width / 2, down = mask.height / 2;
  const auto edges = [=](int64_t more) {
    return isWhole ? ByteCount(width) * height
                   : max(ByteCount(width) * (mask.height + down - more),
                         ByteCount(height) * (mask.width + across - more));
  };
  if (channels > 1) {
    const bool isGeneral = mask.width > 5 || mask.height > 5 || mask.width + mask.height == 8;
    const auto bytesOf = [=](ByteCount pixels) {
      return (pixels * (channels * element)).roundedUp(32) +
             (element == 2 && isGeneral ? ByteCount(mask.width) * mask.height * 8 : 0);
    };
    // Calls that use histograms take as much of the buffer as is reported for their region, unless
    // the stack has as much. A buffer that was allocated for a larger region must serve them, too,
    // so the size must not decrease as regions grow.
    const Region narrow(1, 1);  // uses histograms if any region does
    const bool areCounted = element == 1 ? !arePixelsSorted<uint8_t>(mask, narrow)
                                         : !arePixelsSorted<uint16_t>(mask, narrow);
    const ByteCount largest = bytesOf(elementsOfStrips(Layout::C1, region, mask));
    return areCounted && largest.value() > stackBytes ? largest : bytesOf(edges(1));
  }
  const ByteCount bands = ByteCount(region.width * element).roundedUp(32) * (2 * mask.height);
  const ByteCount results =
      isWhole ? 0
              : (ByteCount(region.width) * (down * element)).roundedUp(32) * 2 +
                    (ByteCount(region.height) * (across * element)).roundedUp(32) * 2;
  return workBytes(mask, element) + bands + results + (edges(0) * element).roundedUp(32);
}

// The size for the functions without a border.
template <typename T>
ByteCount bufferBytes(const Mask& mask) {
  const ByteCount elements = ByteCount(mask.width) * mask.height;
  return std::is_same_v<T, double> ? (elements * 136 + 193).roundedUp(16) : elements * 4;
}

NuqStatus checkOddMask(const Mask& mask) {
  const bool isOdd = mask.width % 2 == 1 && mask.height % 2 == 1;
  return mask.width >= 1 && mask.height >= 1 && isOdd ? nuqOk : nuqErrMaskSize;
}

template <Layout layout, typename T>
NuqStatus filterWithBorder(Image<const T> src, Image<T> dst, const Region& region, const Mask& mask,
                           NuqBorderType type, const T* value, void* buffer) {
  const bool isOneChannel = layout == Layout::C1;
  const auto isAligned = [](int64_t step) { return step % static_cast<int64_t>(sizeof(T)) == 0; };
  const bool isConstant = kindOf(type) == nuqBorderConstant;
  if (NuqStatus status = firstError(
          notNull(src.pixels, dst.pixels, buffer), notEmpty(region),
          isOneChannel && !(isAligned(src.step) && isAligned(dst.step)) ? nuqErrStepAlignment
                                                                        : nuqOk,
          checkOddMask(mask), knownBorder(type, nuqBorderReplicate, nuqBorderConstant),
          isConstant ? notNull(value) : nuqOk)) {
    return status;
  }
  filterMedian<T>({layout, src, region, {layout, type, value}, mask}, dst,
                  isOneChannel && src.pixels == dst.pixels, buffer,
                  [&] { return bufferBytes(region, mask, sizeof(T), elementsOf(layout)); });
  return nuqOk;
}

// For the functions without a border: all pixels under the mask are in memory.
template <Layout layout, typename T>
NuqStatus filterAtAnchor(Image<const T> src, Image<T> dst, const Region& region, Mask mask,
                         NuqPoint anchor, void* buffer) {
  const auto isOutside = [](int64_t place, int64_t size) { return place < 0 || place >= size; };
  const bool isAnchorOutside = isOutside(anchor.x, mask.width) || isOutside(anchor.y, mask.height);
  constexpr bool isDouble = std::is_same_v<T, double>;
  if (NuqStatus status = firstError(
          notNull(src.pixels, dst.pixels), isDouble ? notNull(buffer) : nuqOk, notEmpty(region),
          positiveSteps(src.step, dst.step), checkOddMask(mask),
          isAnchorOutside ? nuqErrAnchor : nuqOk)) {
    return status;
  }
  if (!isDouble &&
      src.step < (region.width + mask.width - 1) * elementsOf(layout) * int64_t{sizeof(T)}) {
    return nuqErrStep;
  }
  const bool isCopied = mask.width == 1 && mask.height == 1;
  if (!isCopied && !isSmall(mask) && buffer == nullptr) return nuqErrNullPointer;
  mask.left = anchor.x;
  mask.top = anchor.y;
  filterMedian<T>({layout, withRoundedSteps(src), region, {nuqBorderInMemoryAll}, mask},
                  withRoundedSteps(dst), false, buffer, [&] { return bufferBytes<T>(mask); });
  return nuqOk;
}

NuqStatus checkSizes(const int32_t* bufferSize, const Region& region, const Mask& mask,
                     int32_t channels) {
  return firstError(
      notNull(bufferSize), notEmpty(region), checkOddMask(mask), oneThreeOrFour(channels));
}

}  // namespace
}  // namespace nuqi

using namespace nuqi;

NuqStatus nuqiFilterMedianBorderGetBufferSize(NuqSize roiSize, NuqSize maskSize,
                                              NuqDataType dataType, int32_t numChannels,
                                              int32_t* bufferSize) {
  if (NuqStatus status = checkSizes(bufferSize, roiSize, maskSize, numChannels)) return status;
  const int64_t element = elementBytesOf(dataType);
  if (element == 0 || (numChannels > 1 && dataType == nuqDataType32f)) return nuqErrDataType;
  *bufferSize = 0;  // in case the size is too large to be reported
  // Masks of one pixel may need no buffer. At least 1 byte is reported for them, since allocating 0
  // bytes can yield a null pointer, which calls refuse.
  return reportSize(max(bufferBytes(roiSize, maskSize, element, numChannels), 1), bufferSize);
}

NuqStatus nuqiFilterMedianGetBufferSize_32f(NuqSize roiSize, NuqSize maskSize, int32_t numChannels,
                                            int32_t* bufferSize) {
  if (NuqStatus status = checkSizes(bufferSize, roiSize, maskSize, numChannels)) return status;
  return reportSize(bufferBytes<float>(maskSize), bufferSize);
}
NuqStatus nuqiFilterMedianGetBufferSize_64f(NuqSize roiSize, NuqSize maskSize, int32_t numChannels,
                                            int32_t* bufferSize) {
  if (NuqStatus status = checkSizes(bufferSize, roiSize, maskSize, numChannels)) return status;
  return reportSize(bufferBytes<double>(maskSize), bufferSize);
}

#define BORDER_FORM(code, T, layout)                                                              \
  NuqStatus nuqiFilterMedianBorder_##code##_##layout##R(                                          \
      const T* src, int32_t srcStep, T* dst, int32_t dstStep, NuqSize roiSize, NuqSize maskSize,  \
      NuqBorderType borderType, PerChannel<T, Layout::layout> borderValue, void* buffer) {        \
    return filterWithBorder<Layout::layout, T>({src, srcStep}, {dst, dstStep}, roiSize, maskSize, \
                                               borderType, addressOf(borderValue), buffer);       \
  }
#define INTEGER_FORMS(code, T) \
  BORDER_FORM(code, T, C1)     \
  BORDER_FORM(code, T, C3)     \
  BORDER_FORM(code, T, C4)     \
  BORDER_FORM(code, T, AC4)
#define ANCHOR_FORM(code, T, layout)                                                             \
  NuqStatus nuqiFilterMedian_##code##_##layout##R(                                               \
      const T* src, int32_t srcStep, T* dst, int32_t dstStep, NuqSize roiSize, NuqSize maskSize, \
      NuqPoint anchor, void* buffer) {                                                           \
    return filterAtAnchor<Layout::layout, T>(                                                    \
        {src, srcStep}, {dst, dstStep}, roiSize, maskSize, anchor, buffer);                      \
  }

INTEGER_FORMS(8u, uint8_t)
INTEGER_FORMS(16u, uint16_t)
INTEGER_FORMS(16s, int16_t)
BORDER_FORM(32f, float, C1)
ANCHOR_FORM(32f, float, C3)
ANCHOR_FORM(32f, float, C4)
ANCHOR_FORM(64f, double, C1)
