// Template matching: the correlation of an image with a template, or their squared distance.
//
// Both come from the sums of products, which are correlations through the Fourier transform, and
// from what the image's pixels under the template sum up to. Only the correlation coefficients of
// small images are summed up directly.
#include <nuqi/template_match.h>

#include <cmath>

#include "core/check.h"
#include "core/round_floats.h"
#include "match/convolution.h"
#include "match/fourier_tiles.h"
#include "match/moving_sums.h"

namespace nuqi {
namespace {

enum class Measure {
  Correlation,
  Distance
};

int32_t normalizationOf(NuqAlgorithmType type) {
  return type & 0xFF00;
}
int32_t shapeOf(NuqAlgorithmType type) {
  return type & 0xFF0000;
}

NuqStatus checkType(Measure measure, NuqAlgorithmType type) {
  const int32_t most =
      measure == Measure::Correlation ? nuqNormalizeCoefficient : nuqNormalizeByEnergy;
  const bool isKnown = (type & 0xFF) <= nuqAlgorithmFft && shapeOf(type) <= nuqShapeSame &&
                       normalizationOf(type) <= most;
  return isKnown ? nuqOk : nuqErrAlgorithmType;
}

NuqStatus checkSizes(const Region& image, const Region& tpl) {
  const bool fits = tpl.width <= image.width && tpl.height <= image.height;
  return firstError(notEmpty(image), notEmpty(tpl), fits ? nuqOk : nuqErrSize);
}

// All that a call needs to know, and its buffer's size.
struct Plan {
  Region image, tpl, dst;
  NuqPointL anchor = {0, 0};  // of the template, from the result's place
  TileSizes tiles;
  Region tileResults;
  ByteCount energies = 0;  // elements, of one tile's results
  ByteCount bytes = 0;

  NuqStatus build(Measure measure, const Region& imageSize, const Region& templateSize,
                  NuqAlgorithmType type);
};

// The caller's buffer. Sums along the rows of a tile also find room in the work memory.
struct FourierAreas {
  uint8_t *spec, *scratch, *work;
  float *energies, *spectrum, *tile;

  FourierAreas(BufferAreas& areas, const Plan& plan)
      : spec(areas.take<uint8_t>(plan.tiles.spec, 64)),
        scratch(areas.take<uint8_t>(plan.tiles.scratch, 64)),
        work(areas.take<uint8_t>(plan.tiles.work, 64)),
        energies(areas.take<float>(plan.energies, 64)),
        spectrum(areas.take<float>(plan.tiles.tileElements(), 64)),
        tile(areas.take<float>(plan.tiles.tileElements(), 64)) {}
};

NuqStatus Plan::build(Measure measure, const Region& imageSize, const Region& templateSize,
                      NuqAlgorithmType type) {
  image = imageSize, tpl = templateSize, dst = imageSize;
  if (shapeOf(type) == nuqShapeFull) {
    anchor = {tpl.width - 1, tpl.height - 1};
    dst = {image.width + tpl.width - 1, image.height + tpl.height - 1};
  } else if (shapeOf(type) == nuqShapeValid) {
    dst = {image.width - tpl.width + 1, image.height - tpl.height + 1};
  } else {
    anchor = {tpl.width / 2, tpl.height / 2};
  }
  // Tiles are about twice as large as the template, or four times if there are many results. A
  // template that covers the image has a larger one, which is fixed.
  const bool isCovered = measure == Measure::Correlation && shapeOf(type) == nuqShapeValid &&
                         dst.width == 1 && dst.height == 1;
  const auto orderFor = [&](int64_t length, int64_t results) {
    const int32_t order = orderOf(isCovered ? length : 2 * length);
    return order < 7 && (isCovered || int64_t{1} << order < results) ? order + 1 : order;
  };
  tiles.orderX = orderFor(tpl.width, dst.width);
  tiles.orderY = orderFor(tpl.height, dst.height);
  if (NuqStatus status = tiles.findSizes()) return status;

  const Region tile = tiles.tile();
  const bool isSingle =
      shapeOf(type) == nuqShapeFull && tile.width >= dst.width && tile.height >= dst.height;
  tileResults = isSingle ? dst : Region(tile.width - tpl.width + 1, tile.height - tpl.height + 1);
  if (measure == Measure::Distance || normalizationOf(type) != nuqNormalizeNone) {
    energies = (ByteCount(tileResults.width) * tileResults.height).roundedUp(16);
  }
  BufferAreas areas;
  FourierAreas(areas, *this);
  bytes = areas.bytes().roundedUp(64) + 64;
  return bytes.value() > INT32_MAX ? nuqErrSizeOverflow : nuqOk;
}

// ---- Results -----------------------------------------------------------------------------------

// The norm of a template and the energy of pixels are zero where they are smaller.
constexpr float smallestNorm = 0x1p-23f, smallestEnergy = 0x1p-23f;

// Makes results out of sums of products and, for each, the energy of the image's pixels under the
// template: their sum of squares, or that of their deviations from their mean. The comparison with
// the threshold tells where there is none: _CMP_NGE_UQ also takes NaNs for nothing.
template <int comparison>
struct Finish {
  Measure measure;
  bool isNormalized;
  bool hasWholeProducts;    // which the Fourier transform leaves nearly so
  float templateEnergy;     // for distances
  float norm;               // the root of the template's energy, or more
  float threshold;          // below it, pixels have no energy
  float withoutEnergy = 0;  // what distances are multiplied by there

  NUQI_INLINE Register<float> operator()(Register<float> products, Register<float> energies) const {
    const __m256 energy = energies.floats();
    __m256 value = products.floats();
    if (hasWholeProducts) value = _mm256_round_ps(value, _MM_FROUND_TO_NEAREST_INT);
    if (measure == Measure::Distance) value = (energy - 2 * value) + templateEnergy;
    if (!isNormalized) return toRegister(value);
    const __m256 hasNone = _mm256_cmp_ps(energy, _mm256_set1_ps(threshold), comparison);
    const __m256 nothing =
        measure == Measure::Distance ? value * withoutEnergy : _mm256_setzero_ps();
    const __m256 root = _mm256_sqrt_ps(_mm256_blendv_ps(energy, _mm256_set1_ps(1), hasNone));
    return toRegister(_mm256_blendv_ps(value / (root * norm), nothing, hasNone));
  }
};

// Sums that are as small as what rounding leaves of others are nothing.
NUQI_INLINE __m256d withoutRest(__m256d sums, __m256d rest) {
  return _mm256_and_pd(sums, _mm256_cmp_pd(sums, rest, _CMP_NLE_UQ));
}

// The sum of squared deviations from the mean. Whole pixels of bright and nearly even pictures have
// far smaller ones than what the products lose when they are rounded, which fma gives back.
template <typename Pixel>
NUQI_INLINE __m256d deviationsOf(__m256d sums, __m256d squares, double count) {
  const __m256d all = count * squares, even = sums * sums;
  if constexpr (std::is_integral_v<Pixel>) {
    const __m256d lost =
        _mm256_fmsub_pd(_mm256_set1_pd(count), squares, all) - _mm256_fmsub_pd(sums, sums, even);
    return ((all - even) + lost) / count;
  }
  return withoutRest((all - even) / count, squares * 0x1p-40);
}

void store(Image<const float> results, Image<float> dst, const Region& size, int32_t) {
  mapPixels<Layout::C1>(
      dst, size, [](Register<float> a) { return a; }, results);
}
void store(Image<const float> results, Image<uint8_t> dst, const Region& size,
           int32_t scaleFactor) {
  ownConvert_32f_Sfs(results, dst, size, nuqRoundNearestEven, scaleFactor);
}

template <typename T>
double meanOf(Image<const T> tpl, const Region& size) {
  double sum = 0;
  for (int64_t y = 0; y < size.height; ++y) {
    for (int64_t x = 0; x < size.width; ++x) sum += loadElement(tpl.row(y) + x);
  }
  return sum / static_cast<double>(size.width * size.height);
}

template <typename T>
double energyOf(Image<const T> tpl, const Region& size, double mean) {
  double energy = 0;
  for (int64_t y = 0; y < size.height; ++y) {
    for (int64_t x = 0; x < size.width; ++x) {
      const double deviation = loadElement(tpl.row(y) + x) - mean;
      energy += deviation * deviation;
    }
  }
  return energy;
}

template <typename T, typename Result>
struct Match {
  Measure measure;
  Image<const T> image, tpl;
  Image<Result> dst;
  int32_t scaleFactor;  // of 8u results
  NuqAlgorithmType type;
};

// ---- Through the Fourier transform -------------------------------------------------------------

template <typename T, typename Result>
NuqStatus matchThroughFourier(const Match<T, Result>& match, const Plan& plan, void* buffer) {
  BufferAreas areas(buffer, 64);
  const TileSizes& sizes = plan.tiles;
  const Region tileSize = sizes.tile();
  const FourierAreas memory(areas, plan);
  const int64_t tileStep = tileSize.width * 4, energyStep = plan.tileResults.width * 4;
  const Image<float> energies = {memory.energies, energyStep};
  const Image<float> spectrum = {memory.spectrum, tileStep}, tile = {memory.tile, tileStep};
  const TileTransform transform(sizes, 1, memory.spec, memory.scratch, memory.work);
  if (transform.status() != nuqOk) return transform.status();

  const bool isDistance = match.measure == Measure::Distance;
  const bool isCoefficient = normalizationOf(match.type) == nuqNormalizeCoefficient;
  const RowRange templateRows = loadTile(match.tpl, plan.tpl, 1, {0, 0}, tileSize, spectrum.pixels);
  const Image<const float> tpl = {spectrum.pixels, tileStep};
  const auto takeOff = [](auto level, Image<float> pixels, const Region& size) {
    for (int64_t y = 0; y < size.height; ++y) {
      float* const row = pixels.row(y);
      for (int64_t x = 0; x < size.width; ++x) row[x] = static_cast<float>(row[x] - level);
    }
  };
  if (isCoefficient) takeOff(meanOf(tpl, plan.tpl), spectrum, plan.tpl);
  // Distances between bright pixels are small differences of large sums. Those between what the
  // pixels differ from a common level by are the same. From a huge one, infinite distances would be
  // no numbers.
  float level = 0;
  if (isDistance && normalizationOf(match.type) == nuqNormalizeNone) {
    const double mean = meanOf(tpl, plan.tpl);
    if (std::abs(mean) < 0x1p40) {
      level = static_cast<float>(std::is_integral_v<T> ? std::trunc(mean) : mean);
    }
    takeOff(level, spectrum, plan.tpl);
  }
  const double energy = energyOf(tpl, plan.tpl, 0);
  Finish<_CMP_LT_OQ> finish = {
      match.measure,
      normalizationOf(match.type) != nuqNormalizeNone,
      std::is_integral_v<T> && !isCoefficient,
      static_cast<float>(energy),
      smallestNorm,
      smallestEnergy};
  finish.norm = std::max(finish.norm, static_cast<float>(std::sqrt(energy)));
  if (isCoefficient) finish.threshold = finish.norm * finish.norm * 0x1p-46f;
  // The scale factor leaves these alone.
  finish.withoutEnergy = std::ldexp(1.0f, std::clamp(match.scaleFactor, -127, 104) + 23);
  const bool needsEnergies = isDistance || finish.isNormalized;
  transform.toSpectrum(spectrum.pixels, templateRows);

  forEachTile(plan.dst, plan.tileResults, [&](const NuqRectL& place) {
    const Region size = {place.width, place.height};
    const Region windows = {std::min(place.width + plan.tpl.width - 1, tileSize.width),
                            std::min(place.height + plan.tpl.height - 1, tileSize.height)};
    RowRange rows =
        loadTile(match.image, plan.image, 1, {place.x - plan.anchor.x, place.y - plan.anchor.y},
                 tileSize, tile.pixels);
    if (needsEnergies) {
      MovingSums<float> sums({tile.pixels, tileStep}, rows, windows.width, plan.tpl,
                             std::is_integral_v<T>, alignedUp<double>(memory.work, 64));
      const double count = static_cast<double>(plan.tpl.width * plan.tpl.height);
      for (int64_t y = 0; y < place.height; ++y) {
        if (y > 0) sums.moveDown();
        float* const row = energies.row(y);
        const __m256d restOfRow = _mm256_set1_pd(sums.rest());
        sums.forRow(place.width, [&](int64_t x, __m256d sum, __m256d squares) NUQI_INLINE_LAMBDA {
          __m256d rest = restOfRow;
          // Only now, since the zeros behind the tile are under the template, too.
          if (level != 0) {
            // Far brighter pixels may have left more than what others differ from the level by.
            rest = _mm256_min_pd(rest, squares * 0x1p-46);
            squares += level * (level * count - 2 * sum);
          }
          const __m256d energy = isCoefficient ? deviationsOf<T>(sum, squares, count) : squares;
          const __m128 four = _mm256_cvtpd_ps(withoutRest(energy, rest));
          if (x + 4 <= place.width) {
            _mm_storeu_ps(row + x, four);
          } else {
            std::memcpy(row + x, &four, (place.width - x) * sizeof(float));
          }
        });
      }
    }
    if (level != 0) {  // which the zeros beyond the image differ from, too
      for (int64_t y = 0; y < windows.height; ++y) {
        if (y < rows.first || y >= rows.end) std::fill_n(tile.row(y), tileSize.width, 0.0f);
      }
      takeOff(level, tile, windows);
      rows = {0, windows.height};
    }
    transform.toSpectrum(tile.pixels, rows);
    transform.correlate(tile.pixels, spectrum.pixels, {0, place.height});
    const Image<const float> results = {tile.pixels, tileStep};
    const Image<const float> energiesOfResults = {energies.pixels, energyStep};
    mapPixels<Layout::C1>(tile, size, finish, results, needsEnergies ? energiesOfResults : results);
    store(results, Image<Result>{match.dst.row(place.y) + place.x, match.dst.step}, size,
          match.scaleFactor);
  });
  return nuqOk;
}

// ---- Direct sums -------------------------------------------------------------------------------

// For correlation coefficients of valid places in small images. What is small is fixed, since last
// bits follow from it. This takes less of the buffer than a tile's transform would.
constexpr int64_t mostDirectPlaces = 64;

bool isSummedDirectly(NuqAlgorithmType type, const Plan& plan) {
  const int64_t places = plan.dst.width;
  const bool isSmall =
      places < 28 ||
      (places <= mostDirectPlaces && (plan.tpl.width < 11 || plan.image.width <= 44));
  return (type & 0xFF) != nuqAlgorithmFft && normalizationOf(type) == nuqNormalizeCoefficient &&
         shapeOf(type) == nuqShapeValid && isSmall &&
         (ByteCount(plan.tpl.width) * plan.tpl.height).value() < 0x7F00;
}

// Sums of products along a row. Those of 8u are exact, so that the mean can be taken off
// afterwards.
void sumProducts(const Convolution<float>& convolution, float* sums) {
  Convolution<float> row = convolution;
  row.dst = {sums, 0};
  ownConvolve_32f(row, 1);
}
void sumProducts(const Convolution<uint8_t>& convolution, int32_t* sums) {
  ownSumProducts_8u(convolution, sums);
}

template <typename T, typename Result>
void matchDirectly(const Match<T, Result>& match, const Plan& plan, void* buffer) {
  const int64_t width = plan.tpl.width, height = plan.tpl.height, places = plan.dst.width;
  BufferAreas areas(buffer, 64);
  auto* const columns = areas.take<double>(2 * plan.image.width);
  // Turned by half a circle, since a convolution turns it back.
  const Image<T> turned = {areas.take<T>(width * height), width * int64_t{sizeof(T)}};
  const double mean = meanOf(match.tpl, plan.tpl);
  for (int64_t y = 0; y < height; ++y) {
    for (int64_t x = 0; x < width; ++x) {
      const T pixel = loadElement(match.tpl.row(y) + x);
      turned.row(height - 1 - y)[width - 1 - x] =
          std::is_same_v<T, float> ? static_cast<T>(pixel - mean) : pixel;
    }
  }
  const Image<const T> kernel = {turned.pixels, turned.step};
  const double meanLeft = meanOf(kernel, plan.tpl);

  Finish<_CMP_NGE_UQ> finish = {match.measure, true, false, 0, 0, smallestEnergy};
  finish.norm = static_cast<float>(
      std::sqrt(std::max<double>(energyOf(match.tpl, plan.tpl, mean), smallestEnergy)));
  if (std::is_same_v<Result, float>) finish.threshold *= finish.norm;

  const double count = static_cast<double>(width * height);
  for (int64_t y = 0; y < plan.dst.height; ++y) {
    const Image<const T> windows = {match.image.row(y), match.image.step};
    const MovingSums<T> sums(
        windows, {0, height}, plan.image.width, plan.tpl, std::is_integral_v<T>, columns);
    std::conditional_t<std::is_same_v<T, float>, float, int32_t> products[mostDirectPlaces] = {};
    float deviations[2][mostDirectPlaces];
    sumProducts(
        {windows, kernel, {}, {plan.image.width, height}, plan.tpl, {places, 1}, false}, products);
    sums.forRowAfresh(places, [&](int64_t x, __m256d sum, __m256d squares) {
      const __m256d product =
          _mm256_setr_pd(products[x], products[x + 1], products[x + 2], products[x + 3]);
      _mm_storeu_ps(deviations[0] + x, _mm256_cvtpd_ps(product - meanLeft * sum));
      _mm_storeu_ps(deviations[1] + x, _mm256_cvtpd_ps(deviationsOf<T>(sum, squares, count)));
    });
    const Region row = {places, 1};
    mapPixels<Layout::C1>(
        Image<float>{deviations[0], 0}, row, finish, Image<const float>{deviations[0], 0},
        Image<const float>{deviations[1], 0});
    store({deviations[0], 0}, Image<Result>{match.dst.row(y), match.dst.step}, row,
          match.scaleFactor);
  }
}

template <Measure measure, typename T, typename Result>
NuqStatus matchTemplate(Image<const T> image, NuqSize imageSize, Image<const T> tpl,
                        NuqSize templateSize, Image<Result> dst, int32_t scaleFactor,
                        NuqAlgorithmType type, void* buffer) {
  if (NuqStatus status = firstError(
          notNull(image.pixels, tpl.pixels, dst.pixels), checkSizes(imageSize, templateSize),
          positiveSteps(image.step, tpl.step, dst.step), notNull(buffer),
          checkType(measure, type))) {
    return status;
  }
  Plan plan;
  if (NuqStatus status = plan.build(measure, imageSize, templateSize, type)) return status;
  const Match<T, Result> match = {measure, image, tpl, dst, scaleFactor, type};
  if constexpr (measure == Measure::Correlation && !std::is_same_v<T, uint16_t>) {
    if (isSummedDirectly(type, plan)) {
      matchDirectly(match, plan, buffer);
      return nuqOk;
    }
  }
  return matchThroughFourier(match, plan, buffer);
}

template <Measure measure>
NuqStatus getBufferSize(NuqSize imageSize, NuqSize templateSize, NuqAlgorithmType type,
                        int32_t* bufferSize) {
  if (NuqStatus status = firstError(
          notNull(bufferSize), checkSizes(imageSize, templateSize), checkType(measure, type))) {
    return status;
  }
  Plan plan;
  const NuqStatus status = plan.build(measure, imageSize, templateSize, type);
  *bufferSize = status == nuqOk ? static_cast<int32_t>(plan.bytes.value()) : 0;
  return status;
}

}  // namespace
}  // namespace nuqi

using namespace nuqi;

#define MATCH(name, measure, T, Result)                                                        \
  NuqStatus nuqi##name(                                                                        \
      const T* src, int32_t srcStep, NuqSize srcSize, const T* tpl, int32_t tplStep,           \
      NuqSize tplSize, Result* dst, int32_t dstStep, NuqAlgorithmType algType, void* buffer) { \
    return matchTemplate<measure, T, Result>(                                                  \
        {src, srcStep}, srcSize, {tpl, tplStep}, tplSize, {dst, dstStep}, 0, algType, buffer); \
  }
#define FAMILY(name, measure)                                                                    \
  MATCH(name##_32f_C1R, measure, float, float)                                                   \
  MATCH(name##_16u32f_C1R, measure, uint16_t, float)                                             \
  MATCH(name##_8u32f_C1R, measure, uint8_t, float)                                               \
  NuqStatus nuqi##name##_8u_C1RSfs(                                                              \
      const uint8_t* src, int32_t srcStep, NuqSize srcSize, const uint8_t* tpl, int32_t tplStep, \
      NuqSize tplSize, uint8_t* dst, int32_t dstStep, int32_t scaleFactor,                       \
      NuqAlgorithmType algType, void* buffer) {                                                  \
    return matchTemplate<measure, uint8_t, uint8_t>(                                             \
        {src, srcStep}, srcSize, {tpl, tplStep}, tplSize, {dst, dstStep}, scaleFactor, algType,  \
        buffer);                                                                                 \
  }                                                                                              \
  NuqStatus nuqi##name##GetBufferSize(                                                           \
      NuqSize srcSize, NuqSize tplSize, NuqAlgorithmType algType, int32_t* bufferSize) {         \
    return getBufferSize<measure>(srcSize, tplSize, algType, bufferSize);                        \
  }

FAMILY(CrossCorrNorm, Measure::Correlation)
FAMILY(SqrDistanceNorm, Measure::Distance)
