// Laplace, high-pass and sharpening filters: a multiple of each pixel minus the pixels around it.
// Integer results are exact. For floats, the summation order is part of the result and must not
// change. In most filters it depends on a pixel's position within a group of eight elements; groups
// are counted anew in each part of the region (filter/parts.h).
#include <nuqi/laplace.h>

#include "core/convert_loop.h"
#include "filter/parts.h"
#include "filter/taps.h"
#include "filter/work_bytes.h"

namespace nuqi {
namespace {

using taps::times;
using Floats = Register<float>;

// The type of the lanes that hold sums of T.
template <typename T>
using Sum = std::conditional_t<std::is_same_v<T, float>, float, Wide<T>>;

// A part of the region. `windows` starts at the top left of the mask of the part's first result.
// For integers, the layout only matters for AC4, whose alpha must not be written; all others are
// processed as C1.
template <Layout layout, typename T>
struct Part {
  int64_t elements;  // per pixel
  Image<const T> windows;
  Image<T> dst;
  int64_t width, height;
  char* work;

  // Computes a row of results with the same kernel for all elements. Element i depends on element i
  // of each source.
  template <typename Kernel, typename... Sources>
  void storeRow(int64_t y, Kernel kernel, const Sources*... sources) const {
    convertPixels<layout>(Image<T>{dst.row(y), 0}, {width * elements / elementsOf(layout), 1},
                          kernel, Image<const Sources>{sources, 0}...);
  }

  // The same for floats whose summation order depends on their position: groups of eight elements,
  // then a group of four, and the rest have a kernel each.
  template <typename Eight, typename Four, typename Rest, typename... Sources>
  void storeInGroups(int64_t y, Eight eight, Four four, Rest rest,
                     const Sources*... sources) const {
    constexpr bool hasAlpha = layout == Layout::AC4;
    float* const results = dst.row(y);
    const int64_t count = width * elements;
    int64_t i = 0;
    for (; i <= count - 8; i += 8) {
      const Floats values = eight(Floats::load(sources + i)...);
      if constexpr (hasAlpha) {
        rows::storeColours<float>(reinterpret_cast<char*>(results + i), values.bits);
      } else {
        values.store(results + i);
      }
    }
    if (i <= count - 4) {
      convertRow(results + i, hasAlpha ? 3 : 4, four, (sources + i)...);
      i += 4;
    }
    if (i < count) convertRow(results + i, count - i, rest, (sources + i)...);
  }
};

NUQI_INLINE Floats blendHalves(Floats lower, Floats upper) {
  return toRegister(_mm256_blend_ps(lower.floats(), upper.floats(), 0xF0));
}

// Divides by 8. Integers are rounded half to even.
template <typename V>
NUQI_INLINE V eighth(V a) {
  if constexpr (std::is_same_v<V, Floats>) {
    return toRegister(a.floats() * _mm256_set1_ps(0.125f));
  } else {
    using T = typename V::Element;
    const V odd = shiftRight(a, 3) & V::repeat(T{1});
    return shiftRight(a + V::repeat(T{3}) + odd, 3);
  }
}

// `factor` times each pixel minus the sum of the 3 x 3 pixels centred on it, or an eighth of that.
template <int factor, bool isEighth>
struct Around3x3 {
  static constexpr int side = 3;

  template <typename V>
  NUQI_INLINE static V finish(V difference) {
    return isEighth ? eighth(difference) : difference;
  }

  template <Layout layout, typename T>
  static void run(const Part<layout, T>& part) {
    using V = Register<Sum<T>>;
    const int64_t n = part.elements;
    auto* const columns = reinterpret_cast<Sum<T>*>(part.work);
    for (int64_t y = 0; y < part.height; ++y) {
      const T* const middle = part.windows.row(y + 1);
      convertRow(
          columns, (part.width + 2) * n,
          [](V a, V b, V c) NUQI_INLINE_LAMBDA { return (a + b) + c; }, part.windows.row(y), middle,
          part.windows.row(y + 2));
      const auto store = [&](auto... kernels) {
        if constexpr (std::is_same_v<T, float>) {
          part.storeInGroups(y, kernels..., middle + n, columns, columns + n, columns + 2 * n);
        } else {
          part.storeRow(y, kernels..., middle + n, columns, columns + n, columns + 2 * n);
        }
      };
      const auto oneByOne = [](V pixel, V left, V here, V right) NUQI_INLINE_LAMBDA {
        return finish(((times<factor>(pixel) - left) - here) - right);
      };
      if constexpr (std::is_integral_v<T>) {
        store(oneByOne);
      } else if constexpr (layout == Layout::C1) {
        store(oneByOne, oneByOne, oneByOne);
      } else {
        const auto sumFirst = [](V pixel, V left, V here, V right) NUQI_INLINE_LAMBDA {
          return finish(times<factor>(pixel) - ((left + here) + right));
        };
        const auto inHalves = [=](V pixel, V left, V here, V right) NUQI_INLINE_LAMBDA {
          const V multiple = times<factor>(pixel);
          if constexpr (layout == Layout::C3) {
            return finish(blendHalves(
                (multiple - (left + here)) - right, ((multiple - left) - here) - right));
          } else if constexpr (layout == Layout::C4) {
            return finish(blendHalves(
                multiple - (left + (here + right)), multiple - ((left + here) + right)));
          } else {
            return finish(blendHalves(
                (multiple - left) - (here + right), (multiple - (left + here)) - right));
          }
        };
        store(inHalves, sumFirst, oneByOne);
      }
    }
  }

  static ByteCount workBytes(int64_t width, int64_t pixelBytes) {
    return ((ByteCount(width) + 2) * pixelBytes).roundedUp(32);
  }
};

//   -1 -3 -4 -3 -1
//   -3  0  6  0 -3
//   -4  6 20  6 -4    and the first two rows again, in reverse order
//
// Each source row is weighted once with each of the three different rows of the mask.
struct Laplace5x5 {
  static constexpr int side = 5;

  // A source row weighted with the first, second and third row of the mask. The redundant
  // operations determine how floats are rounded, so they must stay.
  template <Layout layout, typename V>
  struct Responses {
    V outer, inner, middle;  // -(a + e), 3 * (b + d) and 3 * c
    V pixel;

    NUQI_INLINE Responses(V a, V b, V c, V d, V e)
        : outer(taps::negated(a + e)), inner(times<3>(b + d)), middle(times<3>(c)), pixel(c) {}

    NUQI_INLINE V first() const {
      if constexpr (layout == Layout::C1) return (outer - inner) - times<4>(pixel);
      if constexpr (layout == Layout::C3) return (outer - inner) - (pixel + middle);
      return ((outer - inner) - pixel) - middle;
    }
    NUQI_INLINE V second() const { return times<3>(outer) + times<2>(middle); }
    NUQI_INLINE V third() const {
      if constexpr (layout == Layout::C1) {
        return (times<4>(outer) + times<2>(inner)) + (times<8>(pixel) + times<4>(middle));
      }
      const V beside = (outer + times<3>(outer)) + times<2>(inner);
      if constexpr (layout == Layout::C3) {
        return beside + (times<2>(pixel + middle) + times<4>(middle));
      }
      return beside + times<20>(pixel);
    }
  };

  template <Layout layout, typename T>
  static void run(const Part<layout, T>& part) {
    using V = Register<Sum<T>>;
    using Row = Responses<layout, V>;
    const int64_t n = part.elements;
    const int64_t count = part.width * n;
    // Ring buffers with as many rows as each response has to be kept for.
    const int64_t step = ByteCount(count * int64_t{sizeof(Sum<T>)}).roundedUp(32).value();
    const auto ring = [&](int64_t first, int64_t rows, int64_t y) {
      return reinterpret_cast<Sum<T>*>(part.work + (first + y % rows) * step);
    };
    const auto first = [&](int64_t y) { return ring(0, 5, y); };
    const auto second = [&](int64_t y) { return ring(5, 4, y); };
    const auto third = [&](int64_t y) { return ring(9, 3, y); };
    for (int64_t y = 0; y < part.height + 4; ++y) {
      const T* const row = part.windows.row(y);
      const auto respond = [=](Sum<T>* responses, auto kernel) {
        convertRow(responses, count, kernel, row, row + n, row + 2 * n, row + 3 * n, row + 4 * n);
      };
      respond(first(y), [](V a, V b, V c, V d, V e) NUQI_INLINE_LAMBDA {
        return Row(a, b, c, d, e).first();
      });
      respond(second(y), [](V a, V b, V c, V d, V e) NUQI_INLINE_LAMBDA {
        return Row(a, b, c, d, e).second();
      });
      respond(third(y), [](V a, V b, V c, V d, V e) NUQI_INLINE_LAMBDA {
        return Row(a, b, c, d, e).third();
      });
      if (y < 4) continue;
      part.storeRow(
          y - 4, [](V a, V b, V c, V d, V e) NUQI_INLINE_LAMBDA { return (((a + b) + c) + d) + e; },
          first(y - 4), second(y - 3), third(y - 2), second(y - 1), first(y));
    }
  }

  static ByteCount workBytes(int64_t width, int64_t pixelBytes) {
    return (ByteCount(width) * pixelBytes).roundedUp(32) * 12;
  }
};

// 25 times each pixel minus the sum of the 5 x 5 pixels centred on it. The sums of the columns are
// updated from row to row. For floats, this accumulates rounding errors, which are part of the
// result.
struct Hipass5x5 {
  static constexpr int side = 5;

  template <Layout layout, typename T>
  static void run(const Part<layout, T>& part) {
    using V = Register<Sum<T>>;
    const int64_t n = part.elements;
    auto* const columns = reinterpret_cast<Sum<T>*>(part.work);
    const int64_t count = (part.width + 4) * n;
    const auto row = [&](int64_t y) { return part.windows.row(y); };
    convertRow(
        columns, count,
        [](V a, V b, V c, V d, V e) NUQI_INLINE_LAMBDA { return (((a + b) + c) + d) + e; }, row(0),
        row(1), row(2), row(3), row(4));
    for (int64_t y = 0; y < part.height; ++y) {
      if (y > 0) {
        convertRow(
            columns, count,
            [](V sums, V leaving, V entering)
                NUQI_INLINE_LAMBDA { return (sums - leaving) + entering; },
            columns, row(y - 1), row(y + 4));
      }
      storeRow(part, y, row(y + 2) + 2 * n, columns);
    }
  }

  static ByteCount workBytes(int64_t width, int64_t pixelBytes) {
    return ((ByteCount(width) + 4) * pixelBytes).roundedUp(32);
  }

 private:
  template <Layout layout, typename T>
  static void storeRow(const Part<layout, T>& part, int64_t y, const T* pixels,
                       const Sum<T>* columns) {
    using V = Register<Sum<T>>;
    const int64_t n = part.elements;
    const auto inOrder = [](auto sumOf) {
      return [=](V pixel, V a, V b, V c, V d, V e)
                 NUQI_INLINE_LAMBDA { return times<25>(pixel) - sumOf(a, b, c, d, e); };
    };
    const auto store = [&](auto... kernels) {
      if constexpr (std::is_same_v<T, float>) {
        part.storeInGroups(y, kernels..., pixels, columns, columns + n, columns + 2 * n,
                           columns + 3 * n, columns + 4 * n);
      } else {
        part.storeRow(y, kernels..., pixels, columns, columns + n, columns + 2 * n, columns + 3 * n,
                      columns + 4 * n);
      }
    };
    const auto oneByOne =
        inOrder([](V a, V b, V c, V d, V e) NUQI_INLINE_LAMBDA { return (((a + b) + c) + d) + e; });
    if constexpr (std::is_integral_v<T>) {
      store(oneByOne);
    } else if constexpr (layout == Layout::C1) {
      const auto inPairs = inOrder([](V a, V b, V c, V d, V e) NUQI_INLINE_LAMBDA {
        return ((a + e) + (b + c)) + d;
      });
      store(inPairs, inPairs, oneByOne);
    } else if constexpr (layout == Layout::C3) {
      const auto eight = inOrder([](V a, V b, V c, V d, V e) NUQI_INLINE_LAMBDA {
        return (blendHalves((a + c) + b, (a + b) + c) + d) + e;
      });
      // An incomplete last group has a different order.
      const auto lower = inOrder([](V a, V b, V c, V d, V e) NUQI_INLINE_LAMBDA {
        return (((a + c) + b) + e) + d;
      });
      const auto upper = inOrder([](V a, V b, V c, V d, V e) NUQI_INLINE_LAMBDA {
        return (((a + b) + c) + e) + d;
      });
      part.width * 3 % 8 < 4 ? store(eight, lower, lower) : store(eight, lower, upper);
    } else {
      // A running sum for each channel moves along the row.
      const auto column = [=](int64_t x) { return _mm_loadu_ps(columns + 4 * x); };
      __m128 sum = ((column(0) + column(1)) + column(2)) + column(3);
      for (int64_t x = 0; x < part.width; ++x) {
        sum = sum + column(x + 4);
        const __m128 result = _mm_set1_ps(25) * _mm_loadu_ps(pixels + 4 * x) - sum;
        float* const place = part.dst.row(y) + 4 * x;
        if constexpr (layout == Layout::C4) {
          _mm_storeu_ps(place, result);
        } else {
          _mm_storeu_si64(place, _mm_castps_si128(result));
          storeElement(place + 2, result[2]);
        }
        sum = sum - column(x);
      }
    }
  }
};

using Laplace3x3 = Around3x3<9, false>;
using Sharpen3x3 = Around3x3<17, true>;

// The layout of the work buffer.
template <typename Filter, typename T>
struct Areas {
  char* sums;
  T* strips;

  Areas(BufferAreas& areas, Layout layout, const Region& region)
      : sums(areas.take<char>(
            Filter::workBytes(region.width, elementsOf(layout) * int64_t{sizeof(Sum<T>)}), 32)),
        strips(areas.take<T>(
            elementsOfStrips(layout, region, Mask(Filter::side, Filter::side)), 32)) {}
};

template <typename Filter, Layout layout, typename T>
void filter(Image<const T> src, Image<T> dst, const Region& region, const Border<T>& border,
            void* buffer) {
  constexpr int64_t n = elementsOf(layout);
  constexpr bool isShared = std::is_integral_v<T> && layout != Layout::AC4;
  using FilteredPart = Part<isShared ? Layout::C1 : layout, T>;
  const Mask mask(Filter::side, Filter::side);
  BufferAreas areas(buffer, 32);
  const Areas<Filter, T> work(areas, layout, region);
  filterParts(layout, src, region, border, mask, work.strips,
              [&](Image<const T> windows, const NuqRectL& part) {
                const Image<T> results = {dst.row(part.y) + part.x * n, dst.step};
                Filter::run(FilteredPart{n, windows, results, part.width, part.height, work.sums});
              });
}

// The functions of a family, given its filters for masks of 3 x 3 and 5 x 5 pixels.
struct None {};
template <typename Small, typename Large>
struct Family {
  template <Layout layout, typename T>
  static NuqStatus run(Image<const T> src, Image<T> dst, const Region& region, NuqMaskSize mask,
                       NuqBorderType type, const T* value, void* buffer) {
    constexpr bool hasLarge = !std::is_same_v<Large, None>;
    const bool isLarge = hasLarge && mask == nuqMask5x5;
    const bool needsValue = kindOf(type) == nuqBorderConstant && !isAllInMemory(type);
    if (NuqStatus status = firstError(notNull(src.pixels, dst.pixels, buffer), notEmpty(region),
                                      mask == nuqMask3x3 || isLarge ? nuqOk : nuqErrMaskSize,
                                      knownBorder(type, nuqBorderReplicate, nuqBorderConstant),
                                      needsValue ? notNull(value) : nuqOk)) {
      return status;
    }
    const Border<T> border(layout, type, value);
    if constexpr (hasLarge) {
      if (isLarge) {
        filter<Large, layout>(src, dst, region, border, buffer);
        return nuqOk;
      }
    }
    filter<Small, layout>(src, dst, region, border, buffer);
    return nuqOk;
  }
};

using Laplace = Family<Laplace3x3, Laplace5x5>;
using Hipass = Family<Laplace3x3, Hipass5x5>;
using Sharpen = Family<Sharpen3x3, None>;

// Reports the room needed for bordered copies of the edges, or of a whole small region, and for the
// filter's rows of sums.
template <typename Large>
NuqStatus reportBufferSize(NuqSize roiSize, NuqMaskSize maskSize, NuqDataType srcDataType,
                           NuqDataType dstDataType, int32_t numChannels, int32_t* bufferSize) {
  const Region region(roiSize);
  if (NuqStatus status = firstError(notNull(bufferSize), notEmpty(region))) return status;
  if (maskSize != nuqMask3x3 && maskSize != nuqMask5x5) return nuqErrMaskSize;
  const bool isKnown = srcDataType == nuqDataType8u || srcDataType == nuqDataType16s ||
                       srcDataType == nuqDataType32f;
  if (!isKnown || srcDataType != dstDataType) return nuqErrDataType;
  if (NuqStatus status = oneThreeOrFour(numChannels)) return status;

  const int64_t elementBytes = sizeOf(srcDataType);
  const int64_t sumBytes = numChannels * (elementBytes == 1 ? 2 : 4);
  const int64_t side = maskSize == nuqMask3x3 ? 3 : 5;
  const ByteCount pixels = elementsOfStrips(Layout::C1, region, Mask(side, side));
  const ByteCount work = side == 3 ? Laplace3x3::workBytes(region.width, sumBytes)
                                   : Large::workBytes(region.width, sumBytes);
  return reportSize((pixels * (numChannels * elementBytes)).roundedUp(32) + work + 32, bufferSize);
}

}  // namespace

ByteCount laplaceWorkBytes(LaplaceKind kind, int side, NuqDataType type, Layout layout,
                           const Region& region) {
  const auto bytesOf = [&]<typename Filter>(Filter) {
    BufferAreas areas;
    if (type == nuqDataType8u) Areas<Filter, uint8_t>(areas, layout, region);
    if (type == nuqDataType16s) Areas<Filter, int16_t>(areas, layout, region);
    if (type == nuqDataType32f) Areas<Filter, float>(areas, layout, region);
    return areas.bytes();
  };
  if (side == 3) return bytesOf(Laplace3x3());
  return kind == LaplaceKind::Hipass ? bytesOf(Hipass5x5()) : bytesOf(Laplace5x5());
}

}  // namespace nuqi

using namespace nuqi;

NuqStatus nuqiFilterLaplaceBorderGetBufferSize(NuqSize roiSize, NuqMaskSize mask,
                                               NuqDataType srcDataType, NuqDataType dstDataType,
                                               int32_t numChannels, int32_t* bufferSize) {
  return reportBufferSize<Laplace5x5>(
      roiSize, mask, srcDataType, dstDataType, numChannels, bufferSize);
}
NuqStatus nuqiFilterHipassBorderGetBufferSize(NuqSize roiSize, NuqMaskSize mask,
                                              NuqDataType srcDataType, NuqDataType dstDataType,
                                              int32_t numChannels, int32_t* bufferSize) {
  if (mask != nuqMask3x3 && mask != nuqMask5x5) return nuqErrMaskSize;
  return reportBufferSize<Hipass5x5>(
      roiSize, mask, srcDataType, dstDataType, numChannels, bufferSize);
}
NuqStatus nuqiFilterSharpenBorderGetBufferSize(NuqSize roiSize, NuqMaskSize mask,
                                               NuqDataType srcDataType, NuqDataType dstDataType,
                                               int32_t numChannels, int32_t* bufferSize) {
  if (mask != nuqMask3x3) return nuqErrMaskSize;
  return reportBufferSize<Laplace5x5>(
      roiSize, mask, srcDataType, dstDataType, numChannels, bufferSize);
}

#define FORM(name, code, T, layout)                                                                \
  NuqStatus nuqiFilter##name##Border_##code##_##layout##R(                                         \
      const T* src, int32_t srcStep, T* dst, int32_t dstStep, NuqSize roiSize, NuqMaskSize mask,   \
      NuqBorderType borderType, PerChannel<T, Layout::layout> borderValue, void* buffer) {         \
    return name::run<Layout::layout, T>({src, srcStep}, {dst, dstStep}, roiSize, mask, borderType, \
                                        addressOf(borderValue), buffer);                           \
  }
#define TYPE(name, code, T) \
  FORM(name, code, T, C1)   \
  FORM(name, code, T, C3)   \
  FORM(name, code, T, C4)   \
  FORM(name, code, T, AC4)
#define FAMILY(name)       \
  TYPE(name, 8u, uint8_t)  \
  TYPE(name, 16s, int16_t) \
  TYPE(name, 32f, float)

FAMILY(Laplace)
FAMILY(Hipass)
FAMILY(Sharpen)
