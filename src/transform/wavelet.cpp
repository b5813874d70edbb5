// A low-pass and a high-pass filter split an image into four, or put it together again. They run
// along one axis after the other: first down the columns of a strip, into two rows in the work
// buffer, then along these rows.
//
// The summation order is part of the result. Down the columns, products are added from the topmost
// row on, and each is rounded before it is added. Along the rows, they are added by fma, from the
// first tap on.
#include <nuqi/wavelet.h>

#include <algorithm>

#include "core/buffer.h"
#include "core/check.h"
#include "core/register.h"

namespace nuqi {
namespace {

// The filters, low-pass first. The taps of both follow this record, which may be unaligned.
struct Spec {
  int32_t id;
  int32_t lengths[2], anchors[2];
};

constexpr int32_t forwardId = 48, inverseId = 49;  // plus 2 with three channels

// Processing strips of this many columns (of the smaller images) keeps the work buffer small. Each
// row is finished across all strips before the next one, in memory order.
constexpr int64_t stripWidth = 256;

struct Filter {
  const float* taps;
  int64_t length, anchor;

  NUQI_INLINE float tap(int64_t i) const { return loadElement(taps + i); }

  // How many samples beyond the ends of a row the filter reads. In an upsampled row, only every
  // second one exists.
  int64_t before() const { return length - 1 - anchor; }
  int64_t after() const { return anchor - 1; }
  int64_t beforeUpsampled() const { return before() / 2; }
  int64_t afterUpsampled() const { return (anchor + 1) / 2; }
};

// Every second tap of a filter. In an upsampled sequence, every second sample is zero, so results
// at even positions only need one half of the taps, and those at odd positions the other.
struct HalfFilter {
  Filter whole;
  int64_t first, length;
  int64_t anchor;

  HalfFilter(const Filter& filter, int64_t parity)
      : whole(filter),
        first((filter.anchor + parity) % 2),
        length((filter.length - first + 1) / 2),
        anchor((filter.anchor + parity) / 2) {}

  NUQI_INLINE float tap(int64_t i) const { return whole.tap(first + 2 * i); }
};

struct Filters {
  Filter low, high;

  explicit Filters(const void* spec) {
    const Spec record = loadElement(static_cast<const Spec*>(spec));
    const auto* const taps =
        reinterpret_cast<const float*>(reinterpret_cast<const char*>(spec) + sizeof record);
    low = {taps, record.lengths[0], record.anchors[0]};
    high = {taps + low.length, record.lengths[1], record.anchors[1]};
  }
};

// ---- Passes ------------------------------------------------------------------------------------

// Filters down the columns, with one result for each float of a row. The last tap belongs to the
// topmost row. The products are added to the values in dst, or to 0.
template <bool adds, typename AnyFilter>
void filterColumns(const AnyFilter& filter, Image<const float> rows, float* dst, int64_t count) {
  const auto sum = [&](auto value, auto load, auto multiply) NUQI_INLINE_LAMBDA {
    for (int64_t k = 0; k < filter.length; ++k) {
      value = value + multiply(filter.tap(filter.length - 1 - k), load(rows.row(k)));
    }
    return value;
  };
  const auto eightAt = [&](int64_t x) NUQI_INLINE_LAMBDA {
    const auto load = [=](const float* row) { return Register<float>::load(row + x).floats(); };
    return sum(adds ? load(dst) : _mm256_setzero_ps(), load,
               [](float tap, __m256 value) { return _mm256_set1_ps(tap) * value; });
  };
  if (count >= 8) {
    const __m256 last = eightAt(count - 8);
    for (int64_t x = 0; x + 8 < count; x += 8) toRegister(eightAt(x)).store(dst + x);
    toRegister(last).store(dst + count - 8);
    return;
  }
  for (int64_t x = 0; x < count; ++x) {
    const auto load = [=](const float* row) { return loadElement(row + x); };
    const float start = adds ? loadElement(dst + x) : 0;
    storeElement(dst + x, sum(start, load, [](float tap, float value) { return tap * value; }));
  }
}

// The even or the odd ones of 16 floats, in the order 0 1 4 5 2 3 6 7.
template <int parity>
NUQI_INLINE __m256 everySecond(const float* samples) {
  return _mm256_shuffle_ps(Register<float>::load(samples).floats(),
                           Register<float>::load(samples + 8).floats(), parity == 0 ? 0x88 : 0xDD);
}
NUQI_INLINE __m256 inOrder(__m256 mixed) {
  return _mm256_castpd_ps(_mm256_permute4x64_pd(_mm256_castps_pd(mixed), 0xD8));
}

// Loads two pixels of three channels, one into each half of a register. The fourth lanes are 0,
// since the floats after a pixel could raise floating-point exceptions.
NUQI_INLINE __m256 loadTwoPixels(const float* samples, int64_t distance) {
  return _mm256_blend_ps(
      _mm256_loadu2_m128(samples + 3 * distance, samples), _mm256_setzero_ps(), 0x88);
}

// Packs four pixels of three channels. `even` holds the pixels 0 and 2, `odd` the pixels 1 and 3.
struct FourPixels {
  __m256 first;
  __m128 last;

  NUQI_INLINE FourPixels(__m256 even, __m256 odd) {
    const __m256 a = _mm256_permutevar8x32_ps(even, _mm256_setr_epi32(0, 1, 2, 0, 0, 0, 4, 5));
    const __m256 b = _mm256_permutevar8x32_ps(odd, _mm256_setr_epi32(0, 0, 0, 0, 1, 2, 0, 0));
    first = _mm256_blend_ps(a, b, 0x38);
    last = _mm_blend_ps(_mm_permute_ps(_mm256_extractf128_ps(even, 1), 0x02),
                        _mm_permute_ps(_mm256_extractf128_ps(odd, 1), 0x90), 0xE);
  }
  NUQI_INLINE void add(const float* pixels) {
    first = _mm256_loadu_ps(pixels) + first;
    last = _mm_loadu_ps(pixels + 8) + last;
  }
  NUQI_INLINE void store(float* dst) const {
    _mm256_storeu_ps(dst, first);
    _mm_storeu_ps(dst + 8, last);
  }
};

// The same for 16 floats of one channel: `even` holds those at even positions.
struct SixteenFloats {
  __m256 first, last;

  NUQI_INLINE SixteenFloats(__m256 even, __m256 odd) {
    const __m256 a = _mm256_unpacklo_ps(even, odd), b = _mm256_unpackhi_ps(even, odd);
    first = _mm256_permute2f128_ps(a, b, 0x20);
    last = _mm256_permute2f128_ps(a, b, 0x31);
  }
  NUQI_INLINE void add(const float* floats) {
    first = _mm256_loadu_ps(floats) + first;
    last = _mm256_loadu_ps(floats + 8) + last;
  }
  NUQI_INLINE void store(float* dst) const {
    _mm256_storeu_ps(dst, first);
    _mm256_storeu_ps(dst + 8, last);
  }
};

// Computes every second result along a row. `samples` points at the sample that the first tap meets
// for the first result; further taps meet the samples before.
template <int channels>
void filterAndDownsample(const Filter& filter, const float* samples, float* dst, int64_t width) {
  const auto resultAt = [&](int64_t i) {
    float sum = 0;
    for (int64_t m = 0; m < filter.length; ++m) {
      const int64_t place = (2 * (i / channels) - m) * channels + i % channels;
      sum = __builtin_fmaf(filter.tap(m), loadElement(samples + place), sum);
    }
    return sum;
  };
  const auto eightAt = [&](int64_t x) NUQI_INLINE_LAMBDA {
    __m256 sum = _mm256_setzero_ps();
    int64_t m = 0;
    for (; m + 1 < filter.length; m += 2) {
      const float* const pair = samples + 2 * x - m - 1;
      sum = fma(_mm256_set1_ps(filter.tap(m)), everySecond<1>(pair), sum);
      sum = fma(_mm256_set1_ps(filter.tap(m + 1)), everySecond<0>(pair), sum);
    }
    if (m < filter.length) {
      // If the number of taps is odd, one is left over. It must not read past its last sample.
      const float* const first = samples + 2 * x - m;
      const __m256 even = _mm256_shuffle_ps(
          Register<float>::load(first).floats(), Register<float>::load(first + 7).floats(), 0xD8);
      sum = fma(_mm256_set1_ps(filter.tap(m)), even, sum);
    }
    return toRegister(inOrder(sum));
  };
  const auto fourPixelsAt = [&](int64_t x) NUQI_INLINE_LAMBDA {
    __m256 even = _mm256_setzero_ps(), odd = even;
    for (int64_t m = 0; m < filter.length; ++m) {
      const float* const first = samples + 3 * (2 * x - m);
      const __m256 tap = _mm256_set1_ps(filter.tap(m));
      even = fma(tap, loadTwoPixels(first, 4), even);
      odd = fma(tap, loadTwoPixels(first + 6, 4), odd);
    }
    return FourPixels(even, odd);
  };
  if (channels == 1 && width >= 8) {
    for (int64_t x = 0; x + 8 < width; x += 8) eightAt(x).store(dst + x);
    eightAt(width - 8).store(dst + width - 8);
  } else if (channels == 3 && width >= 4) {
    for (int64_t x = 0; x + 4 < width; x += 4) fourPixelsAt(x).store(dst + 3 * x);
    fourPixelsAt(width - 4).store(dst + 3 * (width - 4));
  } else {
    for (int64_t i = 0; i < width * channels; ++i) storeElement(dst + i, resultAt(i));
  }
}

// Loads eight samples of one channel, or two pixels of three channels.
template <int channels, bool isLast>
NUQI_INLINE __m256 loadSamples(const float* first) {
  if constexpr (channels == 1) {
    return Register<float>::load(first).floats();
  } else if constexpr (isLast) {
    return loadTwoPixels(first, 1);
  } else {
    // A third pixel follows, so that both pixels can be loaded at once. The surplus lanes repeat
    // their last floats.
    return _mm256_permutevar8x32_ps(
        _mm256_loadu_ps(first), _mm256_setr_epi32(0, 1, 2, 2, 3, 4, 5, 5));
  }
}

// Inserts a zero after each sample and filters the row, which gives two results per sample. The
// first sample has the position 0.
template <int channels, bool adds>
void upsampleAndFilter(const Filter& filter, const float* samples, float* dst, int64_t width) {
  constexpr int block = channels == 1 ? 8 : 2;  // samples at a time
  const HalfFilter halves[2] = {{filter, 0}, {filter, 1}};
  const auto blockAt = [&]<bool isLast>(int64_t x, std::bool_constant<isLast>) NUQI_INLINE_LAMBDA {
    const auto sumOf = [&](const HalfFilter& half) NUQI_INLINE_LAMBDA {
      __m256 sum = _mm256_setzero_ps();
      for (int64_t q = 0; q < half.length; ++q) {
        const float* const first = samples + (x + half.anchor - q) * channels;
        sum = fma(_mm256_set1_ps(half.tap(q)), loadSamples<channels, isLast>(first), sum);
      }
      return sum;
    };
    std::conditional_t<channels == 1, SixteenFloats, FourPixels> results{
        sumOf(halves[0]), sumOf(halves[1])};
    if (adds) results.add(dst + 2 * x * channels);
    return results;
  };
  if (width >= block) {
    // The last block overlaps the one before. It is computed first, since the results may be added
    // to the values in dst, and none must be added twice.
    const auto last = blockAt(width - block, std::true_type());
    for (int64_t x = 0; x + block < width; x += block) {
      blockAt(x, std::false_type()).store(dst + 2 * x * channels);
    }
    last.store(dst + 2 * (width - block) * channels);
    return;
  }
  for (int64_t x = 0; x < 2 * width; ++x) {
    const HalfFilter& half = halves[x % 2];
    for (int64_t c = 0; c < channels; ++c) {
      float sum = 0;
      for (int64_t q = 0; q < half.length; ++q) {
        const float sample = loadElement(samples + (x / 2 + half.anchor - q) * channels + c);
        sum = __builtin_fmaf(half.tap(q), sample, sum);
      }
      float* const result = dst + x * channels + c;
      storeElement(result, adds ? loadElement(result) + sum : sum);
    }
  }
}

// ---- Transforms --------------------------------------------------------------------------------

// The work buffer: two rows of samples that have been filtered down the columns.
struct Areas {
  float *first, *second;

  Areas(BufferAreas& areas, int64_t firstWidth, int64_t secondWidth, int64_t channels)
      : first(areas.take<float>(ByteCount(firstWidth) * channels, 32)),
        second(areas.take<float>(ByteCount(secondWidth) * channels, 32)) {}
};

struct ForwardReach {
  int64_t before, after;

  ForwardReach(const Filter& low, const Filter& high)
      : before(std::max(low.before(), high.before())), after(std::max(low.after(), high.after())) {}

  int64_t rowWidth(int64_t width) const { return before + 2 * width + after; }
};

int64_t inverseRowWidth(const Filter& filter, int64_t width) {
  return filter.beforeUpsampled() + width + filter.afterUpsampled();
}

// The image from the pixel at (x, y) on, which may lie outside.
template <typename T>
Image<T> pixelAt(Image<T> image, int64_t x, int64_t y, int64_t channels) {
  return {image.row(y) + x * channels, image.step};
}

template <int channels>
void split(const Filters& filters, Image<const float> src, const Image<float> (&dst)[4],
           const Region& region, void* buffer) {
  const Filter &low = filters.low, &high = filters.high;
  const ForwardReach reach(low, high);
  BufferAreas areas(buffer);
  const Areas rows(areas, reach.rowWidth(stripWidth), reach.rowWidth(stripWidth), channels);
  for (int64_t y = 0; y < region.height; ++y) {
    for (int64_t x = 0; x < region.width; x += stripWidth) {
      const int64_t width = std::min(stripWidth, region.width - x);
      const int64_t count = reach.rowWidth(width) * channels;
      const auto filterDownAndAlong = [&](const Filter& down, float* row,
                                          const Image<float>& lowDst, const Image<float>& highDst) {
        filterColumns<false>(
            down, pixelAt(src, 2 * x - reach.before, 2 * y - down.before(), channels), row, count);
        const auto filterAlong = [&](const Filter& along, const Image<float>& to) {
          filterAndDownsample<channels>(along, row + (reach.before + along.anchor) * channels,
                                        to.row(y) + x * channels, width);
        };
        filterAlong(low, lowDst);
        filterAlong(high, highDst);
      };
      filterDownAndAlong(low, rows.first, dst[0], dst[2]);
      filterDownAndAlong(high, rows.second, dst[1], dst[3]);
    }
  }
}

template <int channels>
void join(const Filters& filters, const Image<const float> (&src)[4], Image<float> dst,
          const Region& region, void* buffer) {
  const Filter &low = filters.low, &high = filters.high;
  BufferAreas areas(buffer);
  const Areas rows(
      areas, inverseRowWidth(low, stripWidth), inverseRowWidth(high, stripWidth), channels);
  for (int64_t y = 0; y < 2 * region.height; ++y) {
    for (int64_t x = 0; x < region.width; x += stripWidth) {
      const int64_t width = std::min(stripWidth, region.width - x);
      // Filters two images down their columns, and adds up the results.
      const auto filterDown = [&](const Filter& along, const Image<const float>& lowSrc,
                                  const Image<const float>& highSrc, float* row) {
        const auto rowsOf = [&](const Image<const float>& image, const HalfFilter& down) {
          return pixelAt(
              image, x - along.beforeUpsampled(), y / 2 + down.anchor - down.length + 1, channels);
        };
        const HalfFilter lowHalf(low, y % 2), highHalf(high, y % 2);
        const int64_t count = inverseRowWidth(along, width) * channels;
        filterColumns<false>(lowHalf, rowsOf(lowSrc, lowHalf), row, count);
        filterColumns<true>(highHalf, rowsOf(highSrc, highHalf), row, count);
        return row + along.beforeUpsampled() * channels;
      };
      float* const results = dst.row(y) + 2 * x * channels;
      upsampleAndFilter<channels, false>(
          low, filterDown(low, src[0], src[1], rows.first), results, width);
      upsampleAndFilter<channels, true>(
          high, filterDown(high, src[2], src[3], rows.second), results, width);
    }
  }
}

// ---- Calls -------------------------------------------------------------------------------------

NuqStatus checkFilters(int32_t lengthLow, int32_t anchorLow, int32_t lengthHigh,
                       int32_t anchorHigh) {
  if (lengthLow < 2 || lengthHigh < 2) return nuqErrSize;
  const bool isInside =
      anchorLow >= 0 && anchorLow < lengthLow && anchorHigh >= 0 && anchorHigh < lengthHigh;
  return isInside ? nuqOk : nuqErrAnchor;
}

// The reported size is fixed, and has room for several copies of the taps.
ByteCount specBytes(bool isForward, bool isColour, int64_t length) {
  const ByteCount taps = ByteCount(length * 4).roundedUp(16);
  const int64_t even = (length + 1) / 2, odd = length / 2;
  if (isForward) {
    return ByteCount(16 * length + 16) +
           (isColour ? ByteCount(length * 12).roundedUp(16) + 16 : taps + (16 * even + 32));
  }
  const ByteCount halves = 16 * (even + odd) + 32;
  return halves +
         (isColour
              ? taps + ByteCount(even * 4).roundedUp(16) + ByteCount(odd * 4).roundedUp(16) + 48
              : taps + (32 * even + 32));
}

template <bool isForward>
NuqStatus getSizes(int32_t channels, const Filter& low, const Filter& high, int32_t* specSize,
                   int32_t* bufferSize) {
  if (NuqStatus status = notNull(specSize, bufferSize)) return status;
  if (channels != 1 && channels != 3) return nuqErrChannelCount;
  if (NuqStatus status =
          checkFilters(static_cast<int32_t>(low.length), static_cast<int32_t>(low.anchor),
                       static_cast<int32_t>(high.length), static_cast<int32_t>(high.anchor))) {
    return status;
  }
  const ForwardReach reach(low, high);
  BufferAreas areas;
  if (isForward) {
    Areas(areas, reach.rowWidth(stripWidth), reach.rowWidth(stripWidth), channels);
  } else {
    Areas(areas, inverseRowWidth(low, stripWidth), inverseRowWidth(high, stripWidth), channels);
  }
  const bool isColour = channels == 3;
  const ByteCount spec =
      specBytes(isForward, isColour, low.length) + specBytes(isForward, isColour, high.length) +
      (isForward  ? 128
       : isColour ? 240
                  : 224);
  int32_t specResult, bufferResult;
  // The 16 bytes are for three channels, where a pixel is loaded together with the next float.
  if (reportSize(spec, &specResult) != nuqOk ||
      reportSize(areas.bytes() + 16, &bufferResult) != nuqOk) {
    return nuqErrSize;
  }
  *specSize = specResult;
  *bufferSize = bufferResult;
  return nuqOk;
}

NuqStatus buildSpec(void* spec, int32_t id, const float* tapsLow, int32_t lengthLow,
                    int32_t anchorLow, const float* tapsHigh, int32_t lengthHigh,
                    int32_t anchorHigh) {
  if (NuqStatus status = firstError(notNull(spec, tapsLow, tapsHigh),
                                    checkFilters(lengthLow, anchorLow, lengthHigh, anchorHigh))) {
    return status;
  }
  char* const taps = static_cast<char*>(spec) + sizeof(Spec);
  const size_t lowBytes = sizeof(float) * static_cast<size_t>(lengthLow);
  std::memcpy(taps, tapsLow, lowBytes);
  std::memcpy(taps + lowBytes, tapsHigh, sizeof(float) * static_cast<size_t>(lengthHigh));
  storeElement(static_cast<Spec*>(spec), {id, {lengthLow, lengthHigh}, {anchorLow, anchorHigh}});
  return nuqOk;
}

NuqStatus checkId(const void* spec, int32_t id) {
  return loadElement(static_cast<const int32_t*>(spec)) == id ? nuqOk : nuqErrSpecMismatch;
}

template <int channels>
NuqStatus forward(Image<const float> src, const Image<float> (&dst)[4], const Region& region,
                  const void* spec, void* buffer) {
  // With one channel, all pointers are checked before the spec.
  const NuqStatus images =
      notNull(src.pixels, dst[0].pixels, dst[1].pixels, dst[2].pixels, dst[3].pixels);
  if (NuqStatus status = firstError(notNull(spec, buffer), channels == 1 ? images : nuqOk)) {
    return status;
  }
  if (NuqStatus status =
          firstError(checkId(spec, forwardId + channels - 1), images, notEmpty(region),
                     positiveSteps(src.step, dst[0].step, dst[1].step, dst[2].step, dst[3].step))) {
    return status;
  }
  split<channels>(Filters(spec), src, dst, region, buffer);
  return nuqOk;
}

template <int channels>
NuqStatus inverse(const Image<const float> (&src)[4], Image<float> dst, const Region& region,
                  const void* spec, void* buffer) {
  if (NuqStatus status = notNull(spec, buffer)) return status;
  if (NuqStatus status = firstError(
          checkId(spec, inverseId + channels - 1),
          notNull(dst.pixels, src[0].pixels, src[1].pixels, src[2].pixels, src[3].pixels),
          notEmpty(region),
          positiveSteps(dst.step, src[0].step, src[1].step, src[2].step, src[3].step))) {
    return status;
  }
  join<channels>(Filters(spec), src, dst, region, buffer);
  return nuqOk;
}

}  // namespace
}  // namespace nuqi

using namespace nuqi;

#define SIZES(name, isForward)                                                                     \
  NuqStatus nuqiWT##name##GetSize_32f(                                                             \
      int32_t numChannels, int32_t lenLow, int32_t anchorLow, int32_t lenHigh, int32_t anchorHigh, \
      int32_t* specSize, int32_t* bufferSize) {                                                    \
    return getSizes<isForward>(numChannels, {nullptr, lenLow, anchorLow},                          \
                               {nullptr, lenHigh, anchorHigh}, specSize, bufferSize);              \
  }
#define INIT(name, channels, id)                                                                  \
  NuqStatus nuqiWT##name##Init_32f_C##channels##R(                                                \
      void* spec, const float* tapsLow, int32_t lenLow, int32_t anchorLow, const float* tapsHigh, \
      int32_t lenHigh, int32_t anchorHigh) {                                                      \
    return buildSpec(spec, id, tapsLow, lenLow, anchorLow, tapsHigh, lenHigh, anchorHigh);        \
  }
#define TRANSFORMS(channels)                                                                      \
  INIT(Fwd, channels, forwardId + channels - 1)                                                   \
  INIT(Inv, channels, inverseId + channels - 1)                                                   \
  NuqStatus nuqiWTFwd_32f_C##channels##R(                                                         \
      const float* src, int32_t srcStep, float* approxDst, int32_t approxStep,                    \
      float* horzDetailDst, int32_t horzDetailStep, float* vertDetailDst, int32_t vertDetailStep, \
      float* diagDetailDst, int32_t diagDetailStep, NuqSize dstRoiSize, const void* spec,         \
      void* buffer) {                                                                             \
    return forward<channels>(                                                                     \
        {src, srcStep},                                                                           \
        {{approxDst, approxStep},                                                                 \
         {horzDetailDst, horzDetailStep},                                                         \
         {vertDetailDst, vertDetailStep},                                                         \
         {diagDetailDst, diagDetailStep}},                                                        \
        dstRoiSize, spec, buffer);                                                                \
  }                                                                                               \
  NuqStatus nuqiWTInv_32f_C##channels##R(                                                         \
      const float* approxSrc, int32_t approxStep, const float* horzDetailSrc,                     \
      int32_t horzDetailStep, const float* vertDetailSrc, int32_t vertDetailStep,                 \
      const float* diagDetailSrc, int32_t diagDetailStep, NuqSize srcRoiSize, float* dst,         \
      int32_t dstStep, const void* spec, void* buffer) {                                          \
    return inverse<channels>(                                                                     \
        {{approxSrc, approxStep},                                                                 \
         {horzDetailSrc, horzDetailStep},                                                         \
         {vertDetailSrc, vertDetailStep},                                                         \
         {diagDetailSrc, diagDetailStep}},                                                        \
        {dst, dstStep}, srcRoiSize, spec, buffer);                                                \
  }

SIZES(Fwd, true)
SIZES(Inv, false)
TRANSFORMS(1)
TRANSFORMS(3)
