// The bilateral filter. Eight results are computed at once, whatever the type and the number of
// channels: pixels are floats from the moment they are loaded.
#include <nuqi/bilateral.h>

#include <algorithm>
#include <initializer_list>

#include "core/scalar_math.h"
#include "filter/parts.h"

namespace nuqi {
namespace {

// Smooths images while keeping edges: each result is a mean of the pixels in a disc, weighted by
// their distance and by their difference from the centre. A caller asks getSizes for the memory
// needed, lets buildSpec turn the variances into tables of weights, and passes that memory to
// filterBilateral, which accepts it only if specAt recognises it. The region is then cut into
// parts, and a BilateralFilter runs over each with the same tables. The order in which buildSpec
// writes the weights is the order in which the filter reads them, so both must change together.
constexpr uint32_t bilateralId = 0x4B61738D;

// A weight below e^-25 is 0, also where the exponent is no number.
constexpr float smallestExponent = -25;
// Where the weights of 8u differences have fallen below this, they end.
constexpr float smallestValueWeight = 1e-10f;

// The spec begins at the next multiple of 8 after the caller's address, whose first byte says how
// far that is: 1 to 8 bytes. Its tables follow it: for 8u one weight for each difference of values
// that the channels can have together, for 32f the factor of the squared difference; then the
// weights of the places in the disc.
template <typename Count>
struct BilateralSpec {
  // Stays 0 until buildSpec has written all tables, so specAt refuses memory that was only partly
  // filled.
  uint32_t id;
  int32_t filterKind, distanceMethod, dataType;
  // The width of these two depends on Count, so specs of the plain and the _L functions have
  // different layouts and sizes: 32 and 40 bytes.
  Count channels, radius;
  // Kept as given by the caller. Filtering takes its weights from the tables, not from these.
  float valueVariance, positionVariance;

  // The tables start right behind the struct, without a gap. The place weights follow after
  // valueWeightCount entries.
  const float* valueWeights() const { return reinterpret_cast<const float*>(this + 1); }
};

// Differences are summed over the channels, so with three of them the largest is 3 * 255 = 765,
// and 768 entries cover every index. With one channel it is 255 of 256.
constexpr int64_t valueWeightCount(NuqDataType type, int64_t channels) {
  return type == nuqDataType8u ? 256 * channels : 1;
}

// Small discs have a weight for each distance; others one for each place, row by row.
ByteCount placeWeightCount(int64_t radius) {
  // Radius 1 has the squared distance 1 only; radius 2 has 4, 2 and 1. The centre has no entry
  // here, unlike in the tables of larger discs.
  if (radius <= 2) return radius == 1 ? 1 : 3;
  ByteCount count = 0;
  for (int64_t y = 1, x = radius; y <= radius; ++y) {
    while (x * x + y * y > radius * radius) --x;
    // Counts the rows below the centre. As y grows, x can only shrink, so it goes on from the last
    // row's value. For radius 3 the rows have 5, 5 and 1 places.
    count = count + (2 * x + 1);
  }
  // The rows above mirror those below, and the centre row has the full width. For radius 3 that
  // makes 11 + 11 + 7 = 29 places.
  return count + count + (2 * radius + 1);
}

// Visits the disc row by row from the top left, the centre included. buildSpec writes the weights
// of large discs in this order and filterLarge reads them back in it, and the number of calls must
// equal placeWeightCount.
template <typename Function>
void forEachPlace(int64_t radius, Function function) {
  for (int64_t y = -radius; y <= radius; ++y) {
    for (int64_t x = -radius; x <= radius; ++x) {
      if (x * x + y * y <= radius * radius) function(x, y);
    }
  }
}

// The comparison is false for NaN, which therefore gives 0. This happens with a variance of 0: the
// factor is minus infinity, and its product with a squared difference of 0 is NaN. All other
// pixels then weigh nothing, and each result is its centre.
float gaussian(float exponent) {
  return exponent > smallestExponent ? ownScalarExp_32f(exponent) : 0;
}

// ---- Eight pixels at once ----------------------------------------------------------------------

template <int channels>
struct Pixels {
  __m256 planes[channels];
};

NUQI_INLINE __m256 toFloats(const uint8_t* elements) {
  return _mm256_cvtepi32_ps(_mm256_cvtepu8_epi32(_mm_loadu_si64(elements)));
}

// Splits eight pixels into one register for each channel. It reads exactly 8 or 24 bytes, so all
// eight pixels must be readable.
template <int channels>
NUQI_INLINE Pixels<channels> loadPixels(const uint8_t* pixels) {
  if constexpr (channels == 1) {
    return {{toFloats(pixels)}};
  } else {
    const auto load = [=](int64_t byte) {
      return _mm_loadu_si128(reinterpret_cast<const __m128i_u*>(pixels + byte));
    };
    // Four pixels in each half, the second from its fifth byte on.
    const __m256i bytes = _mm256_set_m128i(load(8), load(0));
    const auto plane = [=](int channel) NUQI_INLINE_LAMBDA {
      const auto places = [=](int first) {
        // Only the low byte of each lane names a source byte. The other three are 0xFF, whose high
        // bit makes the shuffle write zeros, so each byte arrives widened to 32 bits. For channel
        // 1 the lower half takes bytes 1, 4, 7 and 10, and the upper half 5, 8, 11 and 14, which
        // are bytes 13 to 22 of the pixels.
        return _mm_setr_epi32(~0xFF | first, ~0xFF | (first + 3), ~0xFF | (first + 6),
                              ~0xFF | (first + 9));
      };
      return _mm256_cvtepi32_ps(
          _mm256_shuffle_epi8(bytes, _mm256_set_m128i(places(channel + 4), places(channel))));
    };
    return {{plane(0), plane(1), plane(2)}};
  }
}

template <int channels>
NUQI_INLINE Pixels<channels> loadPixels(const float* pixels) {
  const auto load = [=](int64_t i) { return Register<float>::load(pixels + i).floats(); };
  if constexpr (channels == 1) {
    return {{load(0)}};
  } else {
    // Each register has every channel in the lanes where another one lacks it.
    const __m256 a = load(0), b = load(8), c = load(16);
    const auto order = [](__m256 lanes, __m256i from) {
      return _mm256_permutevar8x32_ps(lanes, from);
    };
    // The blends gather the eight values of a channel without moving them between lanes, and the
    // permutation then sorts them by pixel. Channel 0 lies in lanes 0, 3, 6 of a, 1, 4, 7 of b and
    // 2, 5 of c, which is just the order in its index list.
    return {{order(_mm256_blend_ps(_mm256_blend_ps(a, b, 0x92), c, 0x24),
                   _mm256_setr_epi32(0, 3, 6, 1, 4, 7, 2, 5)),
             order(_mm256_blend_ps(_mm256_blend_ps(a, b, 0x24), c, 0x49),
                   _mm256_setr_epi32(1, 4, 7, 2, 5, 0, 3, 6)),
             order(_mm256_blend_ps(_mm256_blend_ps(a, b, 0x49), c, 0x92),
                   _mm256_setr_epi32(2, 5, 0, 3, 6, 1, 4, 7))}};
  }
}

// e^x for exponents from smallestExponent on, and 0 for others.
NUQI_INLINE __m256 gaussians(__m256 exponents) {
  const auto repeat = [](float value) { return _mm256_set1_ps(value); };
  // An ordered comparison, so NaN lanes are dropped just as in the scalar gaussian.
  const __m256 isKept = _mm256_cmp_ps(exponents, repeat(smallestExponent), _CMP_GT_OQ);
  // Dropped lanes become 0, so that the steps below never see NaN or huge exponents there. The
  // last line clears their results.
  const __m256 x = _mm256_and_ps(exponents, isKept);
  // The nearest whole power of 2, and a polynomial for the rest.
  const __m256 shifter = repeat(0x1.8p23f);
  // Adding 1.5 * 2^23 leaves no room for fraction bits, so x / ln 2 is rounded to a whole number
  // that sits in the lowest bits of the sum. For x = -1 this is -1.44, rounded to -1.
  const __m256 shifted = _mm256_fmadd_ps(x, repeat(0x1.715476p+0f), shifter);
  const __m256 power = _mm256_sub_ps(shifted, shifter);
  // ln 2 is subtracted in two pieces, a short one whose product with the power is exact and then a
  // small correction, so that the rest keeps its precision. For x = -1 the rest is about -0.307.
  const __m256 rest = _mm256_fnmadd_ps(power, repeat(0x1.7F7D1Cp-20f),
                                       _mm256_fnmadd_ps(power, repeat(0x1.62E400p-1f), x));
  __m256 value = repeat(0x1.12A1DEp-7f);
  for (float c : {0x1.57636Cp-5f, 0x1.55538Cp-3f, 0x1.FFFD0Ap-2f, 0x1.000002p+0f, 1.0f}) {
    value = _mm256_fmadd_ps(value, rest, repeat(c));
  }
  // The shift pushes out the bits of the shifter and leaves the whole number in the exponent
  // field, where an integer addition multiplies by that power of 2. For x = -1 the polynomial
  // gives about 0.736, halved to 0.368. Kept negative exponents reach a power of about -36 at the
  // lowest, so the field doesn't underflow.
  const __m256i exponent = _mm256_slli_epi32(_mm256_castps_si256(shifted), 23);
  const __m256 scaled = _mm256_castsi256_ps(_mm256_add_epi32(_mm256_castps_si256(value), exponent));
  return _mm256_and_ps(scaled, isKept);
}

// ---- Parts -------------------------------------------------------------------------------------

// 8u results are rounded in two ways: to the nearest, as the caller's thread rounds, or with halves
// going up at the left and right edges and in regions that are narrow or smaller than the disc.
enum class Rounding {
  // Follows the rounding mode of the thread. By default halves go to the even neighbour, so 2.5
  // becomes 2.
  Current,
  // Adds a half and cuts off the fraction, so 2.5 becomes 3.
  HalvesUp
};

// Filters one part of an image at a time. It doesn't own the tables, so the spec must outlive it,
// and it changes nothing in itself while filtering.
template <typename T, int channels>
class BilateralFilter {
 public:
  BilateralFilter(const float* valueWeights, int64_t radius)
      : valueWeights_(valueWeights),
        placeWeights_(valueWeights +
                      valueWeightCount(isByte ? nuqDataType8u : nuqDataType32f, channels)),
        radius_(radius) {}

  // The window's first pixel is the disc's top left for the first result.
  void filter(Image<const T> window, Image<T> dst, const Region& region, Rounding rounding) const {
    // The cases must agree with placeWeightCount and buildSpec: up to radius 2 the table has one
    // weight for each distance, which filterLarge would misread as one for each place.
    switch (radius_) {
      case 1:
        return filterSmall<1>(window, dst, region, rounding);
      case 2:
        return filterSmall<2>(window, dst, region, rounding);
      default:
        return filterLarge(window, dst, region, rounding);
    }
  }

 private:
  static constexpr bool isByte = std::is_same_v<T, uint8_t>;
  static constexpr int count = 8;

  // Nothing beyond the last of these pixels is read.
  NUQI_INLINE static Pixels<channels> load(const T* first, int64_t pixels) {
    // Near the right end fewer than eight pixels may be left. They are copied to a buffer of
    // zeros, and what the spare lanes compute is never stored. More than eight can be offered too,
    // since the ranges in filterStrip reach beyond the region.
    if (pixels >= count) return loadPixels<channels>(first);
    T some[count * channels] = {};
    std::memcpy(some, first, static_cast<size_t>(pixels * channels) * sizeof(T));
    return loadPixels<channels>(some);
  }

  // Sums the pixels of a disc, the centre first.
  struct Sum {
    Pixels<channels> pixels;
    // The centre counts with weight 1 and other weights aren't negative, so the later division is
    // never by 0.
    __m256 weights = _mm256_set1_ps(1);

    NUQI_INLINE void add(const Pixels<channels>& pixel, __m256 weight) {
      weights = _mm256_add_ps(weights, weight);
      for (int c = 0; c < channels; ++c) {
        pixels.planes[c] = _mm256_fmadd_ps(weight, pixel.planes[c], pixels.planes[c]);
      }
    }
  };

  // Finds each weight anew for every result and place of the disc, which needs no memory beyond
  // registers but weighs each pair of pixels twice.
  void filterLarge(Image<const T> window, Image<T> dst, const Region& region,
                   Rounding rounding) const {
    for (int64_t y = 0; y < region.height; ++y) {
      for (int64_t x = 0; x < region.width; x += count) {
        const int64_t pixels = std::min<int64_t>(region.width - x, count);
        const auto at = [&](int64_t column, int64_t row) NUQI_INLINE_LAMBDA {
          return load(window.row(y + radius_ + row) + (x + radius_ + column) * channels, pixels);
        };
        const Pixels<channels> centre = at(0, 0);
        Sum sum{centre};
        const float* placeWeight = placeWeights_;
        forEachPlace(radius_, [&](int64_t column, int64_t row) NUQI_INLINE_LAMBDA {
          // The pointer must advance before the centre is skipped, since the table has an entry
          // for the centre as well. Otherwise all later places would get their neighbour's weight.
          const float weight = *placeWeight++;
          if (column == 0 && row == 0) return;
          const Pixels<channels> pixel = at(column, row);
          sum.add(pixel, _mm256_mul_ps(_mm256_set1_ps(weight), valueWeight(pixel, centre)));
        });
        store(sum.pixels, sum.weights, dst.row(y) + x * channels, pixels, rounding);
      }
    }
  }

  // In small discs the weight between two pixels is found once for both: each row keeps those
  // of its pixels and the ones a step further on. Two steps at right angles, there and back, make
  // the four places of one distance.
  struct Step {
    int column, row;
  };
  // Pairs of steps with the squared distances 4, 2 and 1, in the order of the place weights. No
  // step goes upwards, so a row's weights connect it only with itself and with rows below.
  static constexpr Step steps[] = {{2, 0}, {0, 2}, {1, 1}, {-1, 1}, {1, 0}, {0, 1}};
  static constexpr int64_t stripWidth = 128;

  template <int radius>
  void filterSmall(Image<const T> window, Image<T> dst, const Region& region,
                   Rounding rounding) const {
    const auto filter = region.width < count ? &BilateralFilter::filterStrip<radius, true>
                                             : &BilateralFilter::filterStrip<radius, false>;
    for (int64_t x = 0; x < region.width; x += stripWidth) {
      // The last strip is moved left until it has at least eight pixels. With a width of 130 the
      // second strip starts at 122 instead of 128, and computes 122 to 127 again. Only regions
      // narrower than eight can't do this and use the narrow variant.
      const int64_t first = std::min(x, std::max<int64_t>(0, region.width - count));
      (this->*filter)({window.pixels + first * channels, window.step},
                      {dst.pixels + first * channels, dst.step},
                      {std::min(region.width - first, stripWidth), region.height}, rounding);
    }
  }

  // Blocks of eight, of which the last ones can overlap. Narrow strips have a single block that
  // lacks pixels.
  template <typename Function>
  NUQI_INLINE static void forEachBlock(int64_t first, int64_t end, Function function) {
    // For the range 0 to 20 the blocks start at 0, 8 and 12. A range of exactly eight skips the
    // loop, and a shorter one gets a single block at its start.
    for (int64_t x = first; x + count < end; x += count) function(x);
    function(std::max(first, end - count));
  }

  // Goes down a strip row by row. For each row it first weighs the pairs that start there, then
  // sums up each disc from these weights and those kept from the rows above. isNarrow is for
  // strips of fewer than eight pixels, where loads and stores must be cut short.
  template <int radius, bool isNarrow>
  void filterStrip(Image<const T> window, Image<T> dst, const Region& region,
                   Rounding rounding) const {
    // Radius 1 uses only the last pair of steps.
    constexpr int firstStep = radius == 2 ? 0 : 4, stepCount = 6;
    // The second index is a ring of four rows, which is enough since no step reaches further back
    // than two. The margins of eight on both sides take weights that start left of the strip, and
    // blocks that end right of it.
    alignas(32) float kept[stepCount][4][count + stripWidth + count];
    // Masking with 3 works for the rows above the strip too: -1 and -2 go to places 3 and 2.
    const auto weightsOf = [&](int step, int64_t y) { return kept[step][y & 3] + count; };
    const auto at = [&](int64_t x, int64_t y, int64_t end) NUQI_INLINE_LAMBDA {
      const T* const first = window.row(y + radius) + (x + radius) * channels;
      return load(first, isNarrow ? end - x : count);
    };
    // Stores at x the weight between the pixel at x and the one a step further on, multiplied by
    // the weight of their distance.
    const auto weigh = [&](int step, int64_t y) NUQI_INLINE_LAMBDA {
      const int column = steps[step].column, row = steps[step].row;
      const __m256 placeWeight = _mm256_set1_ps(placeWeights_[(step - firstStep) / 2]);
      float* const weights = weightsOf(step, y);
      // The range is widened so that the steps back find their weights. Going back by {2, 0} reads
      // at x - 2, so its weights start at -2; going back by {-1, 1} reads at x + 1, so its weights
      // end one beyond the width.
      const int64_t end = region.width + std::max(0, -column);
      forEachBlock(std::min(0, -column), end, [&](int64_t x) NUQI_INLINE_LAMBDA {
        const __m256 weight = valueWeight(at(x, y, end), at(x + column, y + row, end + column));
        _mm256_storeu_ps(weights + x, _mm256_mul_ps(placeWeight, weight));
      });
    };
    // The first rows look back to pairs that start above the region, so these are weighed in
    // advance: two rows for {0, 2}, one for steps that go down by one, none for level steps.
    for (int step = firstStep; step < stepCount; ++step) {
      for (int64_t y = -steps[step].row; y < 0; ++y) weigh(step, y);
    }
    for (int64_t y = 0; y < region.height; ++y) {
      // Must come before the sums, which read the weights of this row for the steps forward, and
      // for level steps back as well.
      for (int step = firstStep; step < stepCount; ++step) weigh(step, y);
      forEachBlock(0, region.width, [&](int64_t x) NUQI_INLINE_LAMBDA {
        Sum sum{at(x, y, region.width)};
        const auto add = [&](int step, int direction) NUQI_INLINE_LAMBDA {
          const int64_t column = steps[step].column * direction, row = steps[step].row * direction;
          // A pair's weight is stored with the pixel where the step starts. Forward that is the
          // centre, backward it is the other pixel.
          const float* const weights =
              direction > 0 ? weightsOf(step, y) + x : weightsOf(step, y + row) + x + column;
          sum.add(at(x + column, y + row, region.width + column), _mm256_loadu_ps(weights));
        };
        // Adds the four places of one distance. Sums of floats depend on the order of their terms,
        // so another order could change the last bits of the results.
        const auto addFour = [&](int step) NUQI_INLINE_LAMBDA {
          add(step, 1);
          add(step + 1, 1);
          add(step, -1);
          add(step + 1, -1);
        };
        if constexpr (radius == 2) {
          addFour(0);
          addFour(2);
        }
        addFour(4);
        store(sum.pixels, sum.weights, dst.row(y) + x * channels, isNarrow ? region.width : count,
              rounding);
      });
    }
  }

  NUQI_INLINE __m256 valueWeight(const Pixels<channels>& a, const Pixels<channels>& b) const {
    const auto difference = [&](int c) NUQI_INLINE_LAMBDA {
      // Clears the sign bit, which gives the absolute value.
      return _mm256_andnot_ps(_mm256_set1_ps(-0.0f), _mm256_sub_ps(a.planes[c], b.planes[c]));
    };
    __m256 distance = difference(0);
    if constexpr (channels == 3) {
      distance = _mm256_add_ps(_mm256_add_ps(distance, difference(1)), difference(2));
    }
    if constexpr (isByte) {
      // Loads of one weight each are faster than a gather.
      const __m256i places = _mm256_cvttps_epi32(distance);
      // The distances are whole numbers of at most 765, so they fit into 16 bits unharmed. All
      // eight indices then come out of two 64-bit halves.
      const __m128i packed =
          _mm_packus_epi32(_mm256_castsi256_si128(places), _mm256_extracti128_si256(places, 1));
      const auto low = static_cast<uint64_t>(_mm_cvtsi128_si64(packed));
      const auto high = static_cast<uint64_t>(_mm_extract_epi64(packed, 1));
      const auto weight = [&](uint64_t four, int i) NUQI_INLINE_LAMBDA {
        return valueWeights_[static_cast<uint16_t>(four >> (16 * i))];
      };
      return _mm256_setr_ps(weight(low, 0), weight(low, 1), weight(low, 2), weight(low, 3),
                            weight(high, 0), weight(high, 1), weight(high, 2), weight(high, 3));
    } else {
      // The table holds just the negative factor here, so this is the exponent for the squared sum
      // of the differences.
      return gaussians(
          _mm256_mul_ps(_mm256_mul_ps(distance, distance), _mm256_set1_ps(*valueWeights_)));
    }
  }

  NUQI_INLINE static void store(const Pixels<channels>& sum, __m256 weights, T* dst, int64_t pixels,
                                Rounding rounding) {
    alignas(32) T planes[channels][count];
    const __m256 half = _mm256_set1_ps(0.5f);
    const __m256 reciprocal = _mm256_div_ps(_mm256_set1_ps(1), weights);
    for (int c = 0; c < channels; ++c) {
      const __m256 mean = _mm256_div_ps(sum.planes[c], weights);
      if constexpr (!isByte) {
        toRegister(mean).store(planes[c]);
      } else if (rounding == Rounding::Current) {
        storeBytes(_mm256_cvtps_epi32(mean), planes[c]);
      } else {
        // One channel is divided, while three are multiplied by the reciprocal, which is rounded
        // itself. The two can differ in the last bit, and so on either side of a half; replacing
        // one by the other could change results by 1.
        const __m256 raised = channels == 1 ? _mm256_add_ps(mean, half)
                                            : _mm256_fmadd_ps(sum.planes[c], reciprocal, half);
        storeBytes(_mm256_cvttps_epi32(raised), planes[c]);
      }
    }
    if constexpr (channels == 1) {
      // Copies only the pixels asked for, so nothing right of the region is written.
      std::memcpy(dst, planes, static_cast<size_t>(pixels) * sizeof(T));
    } else {
      for (int64_t x = 0; x < pixels; ++x) {
        for (int c = 0; c < channels; ++c) storeElement(dst + x * channels + c, planes[c][x]);
      }
    }
  }
  NUQI_INLINE static void storeBytes(__m256i values, uint8_t* bytes) {
    const __m128i words =
        _mm_packs_epi32(_mm256_castsi256_si128(values), _mm256_extracti128_si256(values, 1));
    _mm_storeu_si64(bytes, _mm_packus_epi16(words, words));
  }

  // For 32f this is a single factor, not a table.
  const float* valueWeights_;
  const float* placeWeights_;
  int64_t radius_;
};

// ---- Calls -------------------------------------------------------------------------------------

NuqStatus checkArguments(NuqBilateralKind filterKind, const Region& region, int32_t radius,
                         NuqDataType dataType, int32_t channels, NuqNormType distanceMethod) {
  // The order decides which status is returned when several arguments are wrong: with a radius of
  // 0 and an unknown data type it is nuqErrMaskSize.
  if (region.isMissing) return nuqErrNullPointer;
  if (region.isEmpty()) return nuqErrSize;
  if (radius < 1) return nuqErrMaskSize;
  if (filterKind != nuqBilateralGauss || distanceMethod != nuqNormL1) return nuqErrNotSupported;
  if (dataType != nuqDataType8u && dataType != nuqDataType32f) return nuqErrDataType;
  return channels == 1 || channels == 3 ? nuqOk : nuqErrChannelCount;
}

template <typename Count>
ByteCount specBytes(int64_t radius, NuqDataType dataType, int32_t channels) {
  const ByteCount weights = placeWeightCount(radius) + valueWeightCount(dataType, channels);
  // The 8 bytes are for the way to the aligned spec. With radius 1 and one 8u channel there are 1
  // + 256 weights, so the 32-bit form needs 1028 + 32 + 8 = 1068 bytes.
  return weights * int64_t{sizeof(float)} + int64_t{sizeof(BilateralSpec<Count>)} + 8;
}

// The sizes that have always been reported: room for the results at the four edges, for a copy of
// one edge with its border, and for some weights.
ByteCount bufferBytes(const Region& region, int64_t radius, NuqDataType dataType,
                      int32_t channels) {
  const bool isByte = dataType == nuqDataType8u;
  const int64_t pixelBytes = channels * (isByte ? 1 : 4);
  const ByteCount width = region.width, height = region.height;
  // Only for 32f with a radius of 1 or 2. A width of 100 gives 870, rounded down to 832.
  ByteCount bytes = isByte || radius > 2 ? 0 : ((width * 8 + 70).value() & -64);
  // If the disc is wider or higher than the region, there is room for a copy of the whole region
  // with its border on all sides.
  if (region.width < 2 * radius + 1 || region.height < 2 * radius + 1) {
    return bytes + ((width + 2 * radius) * (height + 2 * radius) * pixelBytes).roundedUp(32);
  }
  return bytes + ((max(width, height) + 2 * radius) * (3 * radius * pixelBytes)).roundedUp(32) +
         (width * (radius * pixelBytes)).roundedUp(32) * 2 +
         (height * (radius * pixelBytes)).roundedUp(32) * 2;
}

template <typename Count>
NuqStatus getSizes(NuqBilateralKind filterKind, const Region& region, int32_t radius,
                   NuqDataType dataType, int32_t channels, NuqNormType distanceMethod,
                   Count* specSize, Count* bufferSize) {
  if (NuqStatus status = firstError(
          notNull(specSize, bufferSize),
          checkArguments(filterKind, region, radius, dataType, channels, distanceMethod))) {
    return status;
  }
  int32_t spec = 0, buffer = 0;
  // If this fails, neither of the caller's sizes is written. If only the buffer's size fails, both
  // are.
  if (NuqStatus status = reportSize(specBytes<Count>(radius, dataType, channels), &spec)) {
    return status;
  }
  *specSize = spec;
  const NuqStatus status = reportSize(bufferBytes(region, radius, dataType, channels), &buffer);
  *bufferSize = buffer;
  return status;
}

// Checks the region but doesn't store it. The radius, type and channels are what a later filter
// call depends on.
template <typename Count>
NuqStatus buildSpec(NuqBilateralKind filterKind, const Region& region, int32_t radius,
                    NuqDataType dataType, int32_t channels, NuqNormType distanceMethod,
                    float valueVariance, float positionVariance, void* memory) {
  if (NuqStatus status = firstError(
          notNull(memory),
          checkArguments(filterKind, region, radius, dataType, channels, distanceMethod))) {
    return status;
  }
  int32_t bytes;
  if (NuqStatus status = reportSize(specBytes<Count>(radius, dataType, channels), &bytes)) {
    return status;
  }
  auto* const first = static_cast<uint8_t*>(memory);
  // Starting from the next byte leaves at least one in front for the distance. An address that is
  // a multiple of 8 gives 8, one that is 3 beyond it gives 5.
  auto* const spec = alignedUp<BilateralSpec<Count>>(first + 1, 8);
  *first = static_cast<uint8_t>(reinterpret_cast<uint8_t*>(spec) - first);
  *spec = {0,        filterKind, distanceMethod, dataType,
           channels, radius,     valueVariance,  positionVariance};

  const float valueFactor = -1 / (valueVariance + valueVariance);
  const float placeFactor = -1 / (positionVariance + positionVariance);
  float* weights = reinterpret_cast<float*>(spec + 1);
  if (dataType == nuqDataType32f) {
    *weights++ = valueFactor;
  } else {
    bool isEnded = false;
    for (int32_t difference = 0; difference < 256 * channels; ++difference) {
      const auto squared = static_cast<float>(difference * difference);
      const float weight = isEnded ? 0 : gaussian(valueFactor * squared);
      // With one channel and a variance of 100, a difference of 67 still weighs about 1.8e-10, but
      // 68 only 9.1e-11, so all entries from 68 on are 0.
      isEnded |= weight < smallestValueWeight;
      *weights++ = isEnded ? 0 : weight;
    }
  }
  const auto weightAt = [=](int64_t squaredDistance) {
    return gaussian(placeFactor * static_cast<float>(squaredDistance));
  };
  if (radius > 2) {
    forEachPlace(radius, [&](int64_t x, int64_t y) { *weights++ = weightAt(x * x + y * y); });
  } else {
    // Largest distance first, to match the pairs in steps.
    if (radius == 2) *weights++ = weightAt(4), *weights++ = weightAt(2);
    *weights++ = weightAt(1);
  }
  spec->id = bilateralId;
  return nuqOk;
}

// Null unless the memory holds such a spec.
template <typename Count>
const BilateralSpec<Count>* specAt(const void* memory, NuqDataType dataType, int32_t channels) {
  const auto* const first = static_cast<const uint8_t*>(memory);
  // Reads the first byte, so the memory must not be null; filterBilateral checks that before.
  if (*first < 1 || *first > 8) return nullptr;
  const auto* const spec = reinterpret_cast<const BilateralSpec<Count>*>(first + *first);
  // This also tells the two layouts apart. Read as 32-bit, the radius of an _L spec is the upper
  // half of its channel count, which is 0. Read as 64-bit, the channel count of a plain spec has
  // the radius in its upper half and doesn't match.
  const bool isRight = reinterpret_cast<uintptr_t>(spec) % 8 == 0 && spec->id == bilateralId &&
                       spec->filterKind == nuqBilateralGauss && spec->distanceMethod == nuqNormL1 &&
                       spec->dataType == dataType && spec->channels == channels &&
                       spec->radius >= 1;
  return isRight ? spec : nullptr;
}

template <typename Count, Layout layout, typename T>
NuqStatus filterBilateral(Image<const T> src, Image<T> dst, const Region& region,
                          NuqBorderType type, const T* value, const void* specMemory,
                          void* buffer) {
  constexpr int channels = elementsOf(layout);
  if (NuqStatus status =
          firstError(notNull(src.pixels, dst.pixels, specMemory, buffer),
                     region.isMissing ? nuqErrNullPointer : nuqOk, notEmpty(region),
                     knownBorder(type, nuqBorderReplicate, nuqBorderMirror, nuqBorderConstant))) {
    return status;
  }
  const auto* const spec =
      specAt<Count>(specMemory, sizeof(T) == 1 ? nuqDataType8u : nuqDataType32f, channels);
  if (spec == nullptr) return nuqErrSpecMismatch;

  // Widened before doubling, so that a large radius can't overflow 32 bits.
  const Mask mask(2 * int64_t{spec->radius} + 1, 2 * int64_t{spec->radius} + 1);
  const Border<T> border{type, value};
  const parts::Parts parts(region, mask, type, {.smallest = mask.width});
  const BilateralFilter<T, channels> filter(spec->valueWeights(), spec->radius);
  for (int i = 0; i < parts.count; ++i) {
    const auto& [place, needsBorder] = parts.all[i];
    // A part with a border that is as wide as the region is no side. It rounds like the inner
    // part, unless it is the only part or the region is narrower than 16.
    const bool isSide = needsBorder && place.width < region.width;
    const bool isSmall = needsBorder && parts.count == 1;
    const bool isNarrow = region.width < 16 || isSide || isSmall;
    filter.filter(parts::windowsOf(layout, src, region, border, mask, parts.all[i],
                                   reinterpret_cast<T*>(buffer)),
                  {dst.row(place.y) + place.x * channels, dst.step}, {place.width, place.height},
                  isNarrow ? Rounding::HalvesUp : Rounding::Current);
  }
  return nuqOk;
}

}  // namespace
}  // namespace nuqi

using namespace nuqi;

// Count must be named for buildSpec, since none of its parameters has that type, while getSizes
// deduces it from the pointers to the sizes.
#define SIZES(suffix, Size, Count)                                                                \
  NuqStatus nuqiFilterBilateralBorderGetBufferSize##suffix(                                       \
      NuqBilateralKind filterKind, Size roiSize, int32_t radius, NuqDataType dataType,            \
      int32_t numChannels, NuqNormType distanceMethod, Count* specSize, Count* bufferSize) {      \
    return getSizes(filterKind, roiSize, radius, dataType, numChannels, distanceMethod, specSize, \
                    bufferSize);                                                                  \
  }                                                                                               \
  NuqStatus nuqiFilterBilateralBorderInit##suffix(                                                \
      NuqBilateralKind filterKind, Size roiSize, int32_t radius, NuqDataType dataType,            \
      int32_t numChannels, NuqNormType distanceMethod, float valueVariance,                       \
      float positionVariance, void* spec) {                                                       \
    return buildSpec<Count>(filterKind, roiSize, radius, dataType, numChannels, distanceMethod,   \
                            valueVariance, positionVariance, spec);                               \
  }
#define FORM(code, T, layout, suffix, Size, Count)                                                \
  NuqStatus nuqiFilterBilateralBorder_##code##_##layout##R##suffix(                               \
      const T* src, Count srcStep, T* dst, Count dstStep, Size roiSize, NuqBorderType borderType, \
      const T* borderValue, const void* spec, void* buffer) {                                     \
    return filterBilateral<Count, Layout::layout, T>({src, srcStep}, {dst, dstStep}, roiSize,     \
                                                     borderType, borderValue, spec, buffer);      \
  }

// The _L functions take the region's size by pointer and have 64-bit steps; the others take it by
// value.
SIZES(, NuqSize, int32_t)
SIZES(_L, const NuqSizeL*, int64_t)
FORM(8u, uint8_t, C1, , NuqSize, int32_t)
FORM(8u, uint8_t, C3, , NuqSize, int32_t)
FORM(32f, float, C1, , NuqSize, int32_t)
FORM(32f, float, C3, , NuqSize, int32_t)
FORM(8u, uint8_t, C1, _L, const NuqSizeL*, int64_t)
FORM(8u, uint8_t, C3, _L, const NuqSizeL*, int64_t)
