// Medians under a rectangle around each pixel, with borders or without, of crosses, and with a
// weighted centre.
//
// The mask decides how medians are found:
//
//   3 x 3 integers                rows sorted once for three results   median_3x3.h
//   lines and squares of 3 and 5  networks of minima and maxima        median_networks.h
//   bytes, more than 81 pixels    histograms that move along           median_histogram.h
//   all others                    bit by bit                           median.h
#include "filter/median.h"

#include <nuqi/median.h>

#include "filter/median_3x3.h"
#include "filter/median_histogram.h"
#include "filter/parts.h"

namespace nuqi {
namespace {

using namespace medians;

NuqStatus checkOddMask(const Mask& mask) {
  const bool isOdd = mask.width % 2 == 1 && mask.height % 2 == 1;
  return mask.width >= 1 && mask.height >= 1 && isOdd ? nuqOk : nuqErrMaskSize;
}

// From here on, histograms find the median of bytes sooner than bits do.
constexpr int64_t largestBitByBit = 81;

template <typename T>
bool usesHistogram(const Mask& mask) {
  return sizeof(T) == 1 && mask.width * mask.height > largestBitByBit &&
         RunningHistogram::canServe(mask);
}

// A part whose pixels under the mask are all there.
template <typename T>
void filterPart(Layout layout, Image<const T> window, Image<T> dst, const Region& region,
                const Mask& mask) {
  if constexpr (sizeof(T) == 1) {
    if (usesHistogram<T>(mask)) {
      RunningHistogram histogram;
      for (int c = 0; c < processedChannels(layout); ++c) {
        histogram.filter({window.pixels + c, window.step}, {dst.pixels + c, dst.step}, region, mask,
                         elementsOf(layout));
      }
      return;
    }
  }
  for (int64_t y = 0; y < region.height; ++y) {
    const Image<const T> rows = {window.row(y), window.step};
    fillRow(layout, dst.row(y), region.width, [&](T* results, int64_t first, int64_t elements) {
      medianUnderAny(mask, rows, first, elementsOf(layout), results, elements);
    });
  }
}

// Floats of one channel under masks of up to three columns. Which zero and which NaN is found
// depends on where a result lies in its part of the region: beyond the last whole register, in the
// first one, or in the second of two rows.
class FloatParts {
 public:
  FloatParts(const Region& region, const Mask& mask, NuqBorderType type, bool isInPlace)
      : mask_(mask), parts_(region, mask, type, {}), isInPlace_(isInPlace) {}

  static bool canServe(const Mask& mask) { return isSmall(mask) && mask.width <= 3; }

  // Some results of a row, from column x on.
  void filterRow(const MaskRows<float>& rows, int64_t x, int64_t y, float* dst,
                 int64_t width) const {
    constexpr int64_t count = Register<float>::count;
    const auto& [place, needsBorder] = widestPart(y);
    // The parts beside it have one column each, and no whole register.
    const int64_t begin = place.x - x, end = begin + place.width / count * count;
    const auto filter = [&](int64_t from, int64_t to, const auto& kernel) NUQI_INLINE_LAMBDA {
      from = std::max(from, int64_t{0});
      to = std::min(to, width);
      if (from < to) kernel(SmallWindow<float>(mask_, rows, from, 1), dst + from, to - from);
    };
    if (mask_.width == 3 && mask_.height == 3) {
      const int64_t second = std::min(begin + count, end);
      // From an aligned column on, which may be the last of the first register.
      if (second < end) filter(second / count * count, end, medianOfSquare<3, float>);
      filter(0, begin, filterEnd<RowEnd::Last>);
      filter(begin, second, filterEnd<RowEnd::First>);
      filter(end, width, filterEnd<RowEnd::Last>);
      return;
    }
    // In place, the inside is worked off in bands as high as the mask.
    const int64_t row = y - place.y;
    const bool isInBands = isInPlace_ && !needsBorder;
    const bool isSecond = (isInBands ? row % mask_.height : row) % 2 == 1;
    medianUnderSmall(mask_, SmallWindow<float>(mask_, rows, 0, 1), dst, width,
                     {.isSecond = isSecond, .isEnd = false});
    // The ends of three are replaced.
    if (mask_.width * mask_.height == 3) {
      const auto filterEnds = [&](auto kernel) NUQI_INLINE_LAMBDA {
        filter(0, begin, kernel);
        filter(end, width, kernel);
      };
      mask_.height == 1 ? filterEnds(filterEndOfLine<true>) : filterEnds(filterEndOfLine<false>);
    }
  }

 private:
  // Of the parts that a row crosses, the inside is the last.
  const parts::Part& widestPart(int64_t y) const {
    int i = parts_.count - 1;
    while (y < parts_.all[i].place.y || y >= parts_.all[i].place.y + parts_.all[i].place.height)
      --i;
    return parts_.all[i];
  }

  template <RowEnd end>
  static void filterEnd(const SmallWindow<float>& window, float* results, int64_t elements) {
    medianOfEnd3x3<end>(window.rows).storeFirst(results, elements);
  }

  template <bool isRow>
  static NUQI_INLINE void filterEndOfLine(const SmallWindow<float>& window, float* results,
                                          int64_t elements) {
    constexpr LineOrder order = orderOf<float>(isRow, 3, true, {.isSecond = false, .isEnd = true});
    const auto at = [&](int i) NUQI_INLINE_LAMBDA {
      const int place = order.places[i];
      return Register<float>::load(isRow ? window.rows[0] + place : window.rows[place]);
    };
    medianOf<order.network>(at(0), at(1), at(2)).storeFirst(results, elements);
  }

  Mask mask_;
  parts::Parts parts_;
  bool isInPlace_;
};

// In place, the rows under the mask lie in the buffer. Otherwise they lie on the stack, and under
// large masks the pixels beyond the region are in the buffer.
template <typename T>
void filterMedian(Layout layout, Image<const T> src, Image<T> dst, const Region& region,
                  const Mask& mask, const Border<T>& border, void* buffer, bool isInPlace) {
  const int64_t stride = elementsOf(layout);
  if (mask.width == 1 && mask.height == 1) {
    if (src.pixels != dst.pixels) copyPixels(layout, src, dst, region);
    return;
  }
  if constexpr (std::is_integral_v<T>) {
    if (mask.width == 3 && mask.height == 3 &&
        MedianOf3x3<T>::canServe(layout, src, dst, region, border.type)) {
      return MedianOf3x3<T>(layout, src, dst, region, border).run();
    }
  }
  if constexpr (std::is_same_v<T, float>) {
    if (layout == Layout::C1 && FloatParts::canServe(mask)) {
      const FloatParts parts(region, mask, border.type, isInPlace);
      const auto filterRow = [&](const MaskRows<float>& rows, int64_t x, int64_t y, int64_t width) {
        parts.filterRow(rows, x, y, dst.row(y) + x, width);
      };
      return isInPlace ? filterRowsInPlace(layout, src, region, border, mask, buffer, filterRow)
                       : filterRows(layout, src, region, border, mask, filterRow);
    }
  }
  const auto filterRow = [&](const MaskRows<T>& rows, int64_t x, int64_t y, int64_t width) {
    T* const row = dst.row(y) + x * stride;
    fillRow(layout, row, width, [&](T* results, int64_t first, int64_t elements) {
      if (isSmall(mask)) {
        const SmallWindow<T> window(mask, rows, first, stride);
        return medianUnderSmall(mask, window, results, elements,
                                {.isSecond = y % 2 == 1, .isEnd = false});
      }
      medianUnderAny(mask, rows, first, stride, results, elements);
    });
  };
  if (isInPlace) {
    filterRowsInPlace(layout, src, region, border, mask, buffer, filterRow);
  } else if (!usesHistogram<T>(mask) && columnsOfRows<T>(layout, mask) >= 32) {
    filterRows(layout, src, region, border, mask, filterRow);
  } else {
    filterParts(layout, src, region, border, mask, static_cast<T*>(buffer),
                [&](Image<const T> window, const NuqRectL& part) {
                  filterPart<T>(layout, window, {dst.row(part.y) + part.x * stride, dst.step},
                                {part.width, part.height}, mask);
                });
  }
}

template <Layout layout, typename T>
NuqStatus filterWithBorder(Image<const T> src, Image<T> dst, const Region& region, const Mask& mask,
                           NuqBorderType type, const T* value, void* buffer) {
  const bool isOneChannel = layout == Layout::C1;
  const auto isWhole = [](int64_t step) { return step % static_cast<int64_t>(sizeof(T)) == 0; };
  const bool isConstant = kindOf(type) == nuqBorderConstant;
  if (NuqStatus status = firstError(
          notNull(src.pixels, dst.pixels, buffer), notEmpty(region),
          isOneChannel && !(isWhole(src.step) && isWhole(dst.step)) ? nuqErrStepAlignment : nuqOk,
          checkOddMask(mask), knownBorder(type, nuqBorderReplicate, nuqBorderConstant),
          isConstant ? notNull(value) : nuqOk)) {
    return status;
  }
  filterMedian<T>(layout, src, dst, region, mask, {layout, type, value}, buffer,
                  isOneChannel && src.pixels == dst.pixels);
  return nuqOk;
}

// All pixels under the mask are in memory.
template <Layout layout, typename T>
NuqStatus filterAtAnchor(Image<const T> src, Image<T> dst, const Region& region, Mask mask,
                         NuqPoint anchor, void* buffer) {
  const auto isOutside = [](int64_t place, int64_t size) { return place < 0 || place >= size; };
  const bool isAnchorOutside = isOutside(anchor.x, mask.width) || isOutside(anchor.y, mask.height);
  constexpr bool isDouble = std::is_same_v<T, double>;
  if (NuqStatus status =
          firstError(notNull(src.pixels, dst.pixels), isDouble ? notNull(buffer) : nuqOk,
                     notEmpty(region), positiveSteps(src.step, dst.step), checkOddMask(mask),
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
  filterMedian<T>(layout, withWholeSteps(src), withWholeSteps(dst), region, mask,
                  {nuqBorderInMemoryAll}, buffer, false);
  return nuqOk;
}

NuqStatus checkFixedMask(NuqMaskSize mask) {
  return mask == nuqMask3x3 || mask == nuqMask5x5 ? nuqOk : nuqErrMaskSize;
}

// The median of nine values in any order.
template <typename V>
NUQI_INLINE V medianOfNine(const V (&v)[9]) {
  V columns[3][3] = {{v[0], v[1], v[2]}, {v[3], v[4], v[5]}, {v[6], v[7], v[8]}};
  for (auto& column : columns) sortColumn(column);
  return medianOfColumns(std::integral_constant<int, 3>{},
                         [&](int rank, int column) { return columns[column][rank]; });
}

template <typename T>
NuqStatus filterCross(Layout layout, Image<const T> src, Image<T> dst, const Region& region,
                      NuqMaskSize mask) {
  if (NuqStatus status = firstError(notNull(src.pixels, dst.pixels), notEmpty(region),
                                    positiveSteps(src.step, dst.step), checkFixedMask(mask))) {
    return status;
  }
  for (int64_t y = 0; y < region.height; ++y) {
    fillRow(layout, dst.row(y), region.width, [&](T* results, int64_t first, int64_t elements) {
      const auto filter = [&](auto median, auto... sources) {
        mapPixels<Layout::C1>(Image<T>{results, 0}, {elements, 1}, median, sources...);
      };
      const auto at = [&](int64_t column, int64_t row) {
        return Image<const T>{src.row(y + row) + first + column * elementsOf(layout), 0};
      };
      if (mask == nuqMask3x3) {
        filter([](auto... v) NUQI_INLINE_LAMBDA { return medianOf<Network::Five>(v...); },
               at(-1, 0), at(0, 0), at(1, 0), at(0, 1), at(0, -1));
      } else {
        filter([](auto... v) NUQI_INLINE_LAMBDA { return medianOfNine({v...}); }, at(0, -2),
               at(0, -1), at(-2, 0), at(-1, 0), at(0, 0), at(1, 0), at(2, 0), at(0, 1), at(0, 2));
      }
    });
  }
  return nuqOk;
}

// The centre, limited to two of its eight neighbours in rising order: the median when the centre
// counts as often as the weight says.
template <int weight, typename V>
NUQI_INLINE V weightedMedian(V centre, V (&v)[8]) {
  // Batcher's network.
  constexpr int pairs[][2] = {{0, 1}, {2, 3}, {4, 5}, {6, 7}, {0, 2}, {1, 3}, {4, 6},
                              {5, 7}, {1, 2}, {5, 6}, {0, 4}, {1, 5}, {2, 6}, {3, 7},
                              {2, 4}, {3, 5}, {1, 2}, {3, 4}, {5, 6}};
  for (const auto& [a, b] : pairs) sort(v[a], v[b]);
  constexpr int rank = (7 - weight) / 2;
  return minimum(maximum(centre, v[rank]), v[7 - rank]);
}

template <int weight>
void filterWeighted(Image<const uint8_t> src, Image<uint8_t> dst, const Region& region) {
  const auto at = [=](int64_t x, int64_t y) {
    return Image<const uint8_t>{src.row(y) + x, src.step};
  };
  mapPixels<Layout::C1>(
      dst, region,
      [](auto centre, auto... neighbours) NUQI_INLINE_LAMBDA {
        decltype(centre) v[8] = {neighbours...};
        return weightedMedian<weight>(centre, v);
      },
      at(0, 0), at(-1, -1), at(0, -1), at(1, -1), at(-1, 0), at(1, 0), at(-1, 1), at(0, 1),
      at(1, 1));
}

// The reported sizes are fixed.
ByteCount workBytes(const Mask& mask, NuqDataType type) {
  if (isSmall(mask) || (mask.width == 1 && mask.height == 1)) return 0;
  const ByteCount elements = ByteCount(mask.width) * mask.height;
  if (type != nuqDataType32f) return (elements * (4 * elementBytesOf(type))).roundedUp(32);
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

ByteCount bufferBytes(const Region& region, const Mask& mask, NuqDataType type, int32_t channels) {
  const int64_t element = elementBytesOf(type);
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
    return (edges(1) * (channels * element)).roundedUp(32) +
           (element == 2 && isGeneral ? ByteCount(mask.width) * mask.height * 8 : 0);
  }
  const ByteCount bands = ByteCount(region.width * element).roundedUp(32) * (2 * mask.height);
  const ByteCount results =
      isWhole ? 0
              : (ByteCount(region.width) * (down * element)).roundedUp(32) * 2 +
                    (ByteCount(region.height) * (across * element)).roundedUp(32) * 2;
  return workBytes(mask, type) + bands + results + (edges(0) * element).roundedUp(32);
}

NuqStatus checkSizes(const int32_t* bufferSize, const Region& region, const Mask& mask,
                     int32_t channels) {
  if (NuqStatus status = firstError(notNull(bufferSize), notEmpty(region), checkOddMask(mask))) {
    return status;
  }
  return channels == 1 || channels == 3 || channels == 4 ? nuqOk : nuqErrChannelCount;
}

}  // namespace
}  // namespace nuqi

using namespace nuqi;

NuqStatus nuqiFilterMedianBorderGetBufferSize(NuqSize roiSize, NuqSize maskSize,
                                              NuqDataType dataType, int32_t numChannels,
                                              int32_t* bufferSize) {
  if (NuqStatus status = checkSizes(bufferSize, roiSize, maskSize, numChannels)) return status;
  if (elementBytesOf(dataType) == 0 || (numChannels > 1 && dataType == nuqDataType32f)) {
    return nuqErrDataType;
  }
  *bufferSize = 0;
  return reportSize(bufferBytes(roiSize, maskSize, dataType, numChannels), bufferSize);
}

NuqStatus nuqiFilterMedianGetBufferSize_32f(NuqSize roiSize, NuqSize maskSize, int32_t numChannels,
                                            int32_t* bufferSize) {
  if (NuqStatus status = checkSizes(bufferSize, roiSize, maskSize, numChannels)) return status;
  return reportSize(ByteCount(maskSize.width) * maskSize.height * 4, bufferSize);
}
NuqStatus nuqiFilterMedianGetBufferSize_64f(NuqSize roiSize, NuqSize maskSize, int32_t numChannels,
                                            int32_t* bufferSize) {
  if (NuqStatus status = checkSizes(bufferSize, roiSize, maskSize, numChannels)) return status;
  return reportSize((ByteCount(maskSize.width) * maskSize.height * 136 + 193).roundedUp(16),
                    bufferSize);
}

#define BORDER_FORM(code, T, layout, Value, address)                                              \
  NuqStatus nuqiFilterMedianBorder_##code##_##layout##R(                                          \
      const T* src, int32_t srcStep, T* dst, int32_t dstStep, NuqSize roiSize, NuqSize maskSize,  \
      NuqBorderType borderType, Value borderValue, void* buffer) {                                \
    return filterWithBorder<Layout::layout, T>({src, srcStep}, {dst, dstStep}, roiSize, maskSize, \
                                               borderType, address, buffer);                      \
  }
#define CROSS_FORM(code, T, layout)                                                                \
  NuqStatus nuqiFilterMedianCross_##code##_##layout##R(                                            \
      const T* src, int32_t srcStep, T* dst, int32_t dstStep, NuqSize roiSize, NuqMaskSize mask) { \
    return filterCross<T>(Layout::layout, {src, srcStep}, {dst, dstStep}, roiSize, mask);          \
  }
#define INTEGER_FORMS(code, T)                     \
  BORDER_FORM(code, T, C1, T, &borderValue)        \
  BORDER_FORM(code, T, C3, const T*, borderValue)  \
  BORDER_FORM(code, T, C4, const T*, borderValue)  \
  BORDER_FORM(code, T, AC4, const T*, borderValue) \
  CROSS_FORM(code, T, C1)                          \
  CROSS_FORM(code, T, C3)                          \
  CROSS_FORM(code, T, AC4)
#define ANCHOR_FORM(code, T, layout)                                                             \
  NuqStatus nuqiFilterMedian_##code##_##layout##R(                                               \
      const T* src, int32_t srcStep, T* dst, int32_t dstStep, NuqSize roiSize, NuqSize maskSize, \
      NuqPoint anchor, void* buffer) {                                                           \
    return filterAtAnchor<Layout::layout, T>({src, srcStep}, {dst, dstStep}, roiSize, maskSize,  \
                                             anchor, buffer);                                    \
  }

INTEGER_FORMS(8u, uint8_t)
INTEGER_FORMS(16u, uint16_t)
INTEGER_FORMS(16s, int16_t)
BORDER_FORM(32f, float, C1, float, &borderValue)
ANCHOR_FORM(32f, float, C3)
ANCHOR_FORM(32f, float, C4)
ANCHOR_FORM(64f, double, C1)

NuqStatus nuqiFilterMedianWeightedCenter3x3_8u_C1R(const uint8_t* src, int32_t srcStep,
                                                   uint8_t* dst, int32_t dstStep, NuqSize roiSize,
                                                   int32_t weight) {
  const Region region(roiSize);
  if (NuqStatus status =
          firstError(notNull(src, dst), notEmpty(region), positiveSteps(srcStep, dstStep),
                     weight < 1 ? nuqErrWeight : nuqOk)) {
    return status;
  }
  const Image<const uint8_t> source{src, srcStep};
  const Image<uint8_t> results{dst, dstStep};
  switch ((weight - 1) / 2) {
    case 0:
      filterWeighted<1>(source, results, region);
      break;
    case 1:
      filterWeighted<3>(source, results, region);
      break;
    case 2:
      filterWeighted<5>(source, results, region);
      break;
    case 3:
      filterWeighted<7>(source, results, region);
      break;
    default:
      copyPixels(Layout::C1, source, results, region);
  }
  return weight % 2 == 0 ? nuqWarnEvenWeight : nuqOk;
}
