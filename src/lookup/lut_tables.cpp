// Lookup tables for integers, with an entry for each value of the type.
#include "lookup/look_up.h"
#include "lookup/lut.h"

namespace nuqi {
namespace {

// Limits of the type as a half-open range, in 64 bits so that the end fits for every type here: 0
// to 256 for uint8_t, -32768 to 32768 for int16_t.
template <typename T>
constexpr int64_t lowest = std::numeric_limits<T>::min();
template <typename T>
constexpr int64_t end = int64_t{std::numeric_limits<T>::max()} + 1;

// a * t^3 + b * t^2 + c * t + d with t = x - origin.
struct Polynomial {
  // Keeping t relative to an origin lets cubics work with distances from a nearby level instead of
  // large absolute positions.
  double a, b, c, d, origin;

  double operator()(double x) const {
    const double t = x - origin;
    return std::fma(std::fma(std::fma(a, t, b), t, c), t, d);
  }
};

// The polynomials include an offset of 0.5: entryOf() rounds down, so that results are rounded half
// up.
Polynomial linearThrough(const Curve<int32_t>& curve, int64_t k) {
  // Needs levels[k] < levels[k + 1], since the slope divides by their distance. For levels 10 and
  // 20 with values 0 and 5, the slope is 0.5 and d is -5 + 0.5 = -4.5. Element 13 then gives 6.5 -
  // 4.5 = 2, which is 1.5 rounded half up.
  const double x = curve.levels[k], y = curve.values[k];
  const double slope = (curve.values[k + 1] - y) / (curve.levels[k + 1] - x);
  return {0, 0, slope, std::fma(-slope, x, y + 0.5), 0};
}
// Fits a cubic to four points, from the one before the origin to the second one after it, so the
// origin must have one level before it and two after it. Coordinates are relative to the origin's
// point, where the cubic is therefore 0; this is why d is just y + 0.5.
Polynomial cubicThrough(const Curve<int32_t>& curve, int64_t k) {
  const int64_t origin = cubicOrigin(k, curve.count);
  const double x = curve.levels[origin], y = curve.values[origin];
  const auto xOf = [&](int64_t i) { return curve.levels[origin + i] - x; };
  const auto yOf = [&](int64_t i) { return curve.values[origin + i] - y; };
  const CubicCoefficients coefficients(xOf(-1), yOf(-1), xOf(1), yOf(1), xOf(2), yOf(2));
  return {coefficients.a, coefficients.b, coefficients.c, y + 0.5, x};
}

// Rounds down and saturates. NaNs become the lowest entry. For bytes, so do values that are too
// large for a 32-bit integer.
template <typename T>
T entryOf(double value) {
  constexpr double highest = end<T> - 1;
  // This must come before the clamping, which would turn such values into 255.
  if (sizeof(T) == 1 && value >= 0x1p31) return 0;
  // The order of the operands matters: a comparison with NaN is false, which selects the lowest
  // entry. Rounding down instead of truncating keeps negative results right: -2.7 arrives as -2.2
  // and becomes -3.
  value = value > lowest<T> ? value : lowest<T>;
  return static_cast<T>(std::floor(value < highest ? value : highest));
}

// Where intervals overlap, the last one wins. Elements outside all intervals map to themselves, and
// so do all elements from the last level on.
template <typename T>
[[gnu::noinline]] void fillTable(T* entryOfZero, const Curve<int32_t>& curve,
                                 NuqInterpolation interpolation) {
  // Writes nothing if the range is empty. The pointer refers to the entry of zero, so x may be
  // negative for signed types.
  const auto fill = [&](int64_t first, int64_t last, auto entry) {
    for (int64_t x = first; x < last; ++x) entryOfZero[x] = entry(x);
  };
  const auto same = [](int64_t x) { return static_cast<T>(x); };
  const auto limited = [](int64_t x, int64_t last) { return std::clamp(x, lowest<T>, last); };
  const bool isNearest = interpolation == nuqInterNearest;

  fill(lowest<T>, limited(curve.levels[0], end<T>), same);
  for (int64_t k = 0; k + 1 < curve.count; ++k) {
    // Skipping these avoids a division by zero in the slope. No entry stays unset: the rising
    // intervals together cover everything between the first and the last level, and the two fills
    // with `same` cover the rest.
    if (curve.levels[k] >= curve.levels[k + 1]) continue;
    // An interval above the type's range still sets the last entry, unless interpolation is
    // nearest.
    const int64_t first = limited(curve.levels[k], isNearest ? end<T> : end<T> - 1);
    const int64_t last = limited(curve.levels[k + 1], end<T>);
    // A single element left after clipping takes the value at the interval's start, without
    // interpolation. With bytes and levels 300 and 400, first is 255 and last is 256, so entry 255
    // becomes values[k], limited to 0 to 255.
    if (isNearest || last - first == 1) {
      const auto value = static_cast<T>(limited(curve.values[k], end<T> - 1));
      fill(first, last, [=](int64_t) { return value; });
    } else {
      // Computed from the unclipped levels, so that clipping the range doesn't move the curve.
      const Polynomial polynomial =
          interpolation == nuqInterCubic ? cubicThrough(curve, k) : linearThrough(curve, k);
      fill(first, last, [=](int64_t x) { return entryOf<T>(polynomial(static_cast<double>(x))); });
    }
  }
  fill(limited(curve.levels[curve.count - 1], end<T>), end<T>, same);
}

template <typename T>
NuqStatus initTables(NuqInterpolation interpolation, NuqChannelLayout channelLayout,
                     const Region& region, const int32_t* const* values,
                     const int32_t* const* levels, const int32_t* counts, void* memory) {
  const auto fill = [](LutSpec<T>& spec, const LutAreas& data, const Curve<int32_t>* curves,
                       int channels) {
    for (int c = 0; c < channels; ++c) {
      T* const table = reinterpret_cast<T*>(data.tables) + c * (end<T> - lowest<T>);
      // The spec stores the address of the entry of zero, not the start of the table, so that
      // elements can be used as indices directly. For int16_t that is 32768 entries after the
      // start.
      spec.tables[c] = table - lowest<T>;
      fillTable(table - lowest<T>, curves[c], spec.interpolation);
    }
  };
  return initLut<T>(interpolation, channelLayout, region, values, levels, counts, memory, fill);
}

// If levels aren't sorted, small images are looked up by searching the lists. Results differ from
// those of the tables, and must not change.
template <typename T>
T search(const Curve<int32_t>& curve, T value) {
  // From here on, levels[0] <= value, which the search relies on.
  if (value < curve.levels[0] || value >= curve.levels[curve.count - 1]) return value;
  int64_t first = 0;
  // Halves a range of `count` intervals that starts at `first`, keeping levels[first] <= value.
  // The count shrinks each time, so the loop ends even for unsorted levels, but which interval it
  // finds then depends on these exact steps. For levels 0, 10, 20, 30 and value 25, `first` goes
  // from 0 to 1 to 2.
  for (int64_t count = curve.count - 1; count > 1;) {
    const int64_t half = count / 2;
    if (value >= curve.levels[first + half]) {
      first += half;
      count -= half;
    } else {
      count = half;
    }
  }
  return static_cast<T>(std::clamp<int64_t>(curve.values[first], lowest<T>, end<T> - 1));
}

template <Layout layout, typename T>
NuqStatus lookUpLut(const Image<const T>& src, const Image<T>& dst, const Region& region,
                    const void* memory) {
  LutSpec<T> spec;
  if (NuqStatus status = findSpec(memory, layout, region, spec, src, dst)) return status;
  // The limit counts pixels, not elements: 64 x 64 is still searched, 65 x 64 uses the tables.
  if (spec.curves[0].levels != nullptr && !spec.isSorted && region.width * region.height <= 4096) {
    constexpr int channels = elementsOf(layout);
    for (int64_t y = 0; y < region.height; ++y) {
      for (int64_t i = 0; i < region.width * channels; ++i) {
        const T value = loadElement(src.row(y) + i);
        // Elements are interleaved, so the remainder is the channel: with three channels, element
        // 7 belongs to channel 1 of the third pixel.
        storeElement(dst.row(y) + i, search(spec.curves[i % channels], value));
      }
    }
    return nuqOk;
  }
  Tables<T> tables;
  std::copy_n(spec.tables, 4, tables.begin());
  // The last argument has all bits set, the same mask that a palette passes when its bit size is
  // the full width of the type.
  lookUp<layout>(src, dst, region, tables, static_cast<T>(-1));
  return nuqOk;
}

}  // namespace
}  // namespace nuqi

using namespace nuqi;

// Checks run in a fixed order, which decides the status if several arguments are invalid. The
// level counts are read only after the pointer check and once the layout has told how many there
// are.
NuqStatus nuqiLUT_GetSize(NuqInterpolation interpolation, NuqDataType dataType,
                          NuqChannelLayout channels, NuqSize roiSize, const int32_t levelCounts[],
                          int32_t* specSize) {
  if (!isLutInterpolation(interpolation)) return nuqErrInterpolation;
  if (NuqStatus status = firstError(notNull(levelCounts, specSize), notEmpty(roiSize))) {
    return status;
  }
  Layout layout;
  if (!findLayout(channels, layout)) return nuqErrChannel;
  const int processed = processedChannels(layout);
  // An interval needs two levels.
  if (std::any_of(levelCounts, levelCounts + processed, [](int32_t n) { return n < 2; })) {
    return nuqErrLutLevels;
  }
  const bool is16Bits = dataType == nuqDataType16u || dataType == nuqDataType16s;
  if (dataType != nuqDataType8u && !is16Bits && dataType != nuqDataType32f) return nuqErrDataType;
  BufferAreas areas;
  // Built without memory, this temporary only adds up the areas in `areas`, whose total is read
  // below.
  LutAreas(areas, sizeOf(dataType), possibleInterpolation(interpolation, processed, levelCounts),
           layout, levelCounts);
  return reportSize(areas.bytes() + lutHeaderBytes, specSize);
}

// Defines a function with separate images and one that works in place by passing the same image
// twice. The search above allows this because it loads each element before storing its result.
#define LUT(code, T, layout)                                                                       \
  NuqStatus nuqiLUT_##code##_##layout##R(                                                          \
      const T* src, int32_t srcStep, T* dst, int32_t dstStep, NuqSize roiSize, const void* spec) { \
    return lookUpLut<Layout::layout, T>({src, srcStep}, {dst, dstStep}, roiSize, spec);            \
  }                                                                                                \
  NuqStatus nuqiLUT_##code##_##layout##IR(                                                         \
      T* srcDst, int32_t srcDstStep, NuqSize roiSize, const void* spec) {                          \
    return lookUpLut<Layout::layout, T>(                                                           \
        {srcDst, srcDstStep}, {srcDst, srcDstStep}, roiSize, spec);                                \
  }
// Defines the initialization for a type and both lookups for each of its four layouts.
#define TYPE(code, T)                                                                            \
  NuqStatus nuqiLUT_Init_##code(                                                                 \
      NuqInterpolation interpolation, NuqChannelLayout channels, NuqSize roiSize,                \
      const int32_t* const values[], const int32_t* const levels[], const int32_t levelCounts[], \
      void* spec) {                                                                              \
    return initTables<T>(interpolation, channels, roiSize, values, levels, levelCounts, spec);   \
  }                                                                                              \
  LUT(code, T, C1)                                                                               \
  LUT(code, T, C3)                                                                               \
  LUT(code, T, C4)                                                                               \
  LUT(code, T, AC4)

TYPE(8u, uint8_t)
TYPE(16u, uint16_t)
TYPE(16s, int16_t)
