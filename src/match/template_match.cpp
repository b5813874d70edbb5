// Template matching: the correlation of an image with a template, or their squared distance.
//
// Both are computed from sums of products, which are correlations through the Fourier transform,
// and from sums of the image's pixels under the template. Only the correlation coefficients of
// small images are summed up directly.
#include <nuqi/template_match.h>

#include <cmath>

#include "core/check.h"
#include "core/round_floats.h"
#include "match/convolution.h"
#include "match/fourier_tiles.h"
#include "match/window_sums.h"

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
  const int32_t last =
      measure == Measure::Correlation ? nuqNormalizeCoefficient : nuqNormalizeByEnergy;
  const bool isKnown = (type & 0xFF) <= nuqAlgorithmFft && shapeOf(type) <= nuqShapeSame &&
                       normalizationOf(type) <= last;
  return isKnown ? nuqOk : nuqErrAlgorithmType;
}

NuqStatus checkSizes(const Region& image, const Region& tpl) {
  const bool fits = tpl.width <= image.width && tpl.height <= image.height;
  return firstError(notEmpty(image), notEmpty(tpl), fits ? nuqOk : nuqErrSize);
}

// Everything that a call needs to know, and the size of its buffer.
struct Plan {
  Region image, tpl, dst;
  NuqPointL anchor = {0, 0};  // the position of a result within its template
  TileSizes tiles;
  Region tileResults;
  ByteCount energies = 0;  // the number of elements, for one tile of results
  ByteCount bytes = 0;

  NuqStatus build(Measure measure, const Region& imageSize, const Region& templateSize,
                  NuqAlgorithmType type);
};

// The caller's buffer. While no transform runs, `work` holds the column sums of a tile.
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
  // Tiles are about twice as large as the template, or four times if it is small and there are many
  // results. For a template that covers the image, a tile of the same size would do; small ones are
  // still doubled, which is fixed.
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

// The norm of a template is at least smallestNorm. Pixels with less than smallestEnergy count as
// having none.
constexpr float smallestNorm = 0x1p-23f, smallestEnergy = 0x1p-23f;

// Computes results from sums of products and, for each sum, the energy of the image's pixels under
// the template: the sum of their squares, or of their squared deviations from the mean. If
// `comparison` of this energy with the threshold is true, the pixels count as having none.
// _CMP_NGE_UQ is also true for NaNs.
template <int comparison>
struct Finish {
  Measure measure;
  bool isNormalized;
  bool hasIntegerProducts;  // integers, except for the errors of the Fourier transform
  float templateEnergy;     // for distances
  float norm;               // the square root of the template's energy, or more
  float threshold;          // pixels with less energy count as having none
  float withoutEnergy = 0;  // the factor for distances where there is no energy

  NUQI_INLINE Register<float> operator()(Register<float> products, Register<float> energies) const {
    const __m256 energy = energies.floats();
    __m256 value = products.floats();
    if (hasIntegerProducts) value = _mm256_round_ps(value, _MM_FROUND_TO_NEAREST_INT);
    if (measure == Measure::Distance) value = (energy - 2 * value) + templateEnergy;
    if (!isNormalized) return toRegister(value);
    const __m256 hasNone = _mm256_cmp_ps(energy, _mm256_set1_ps(threshold), comparison);
    const __m256 nothing =
        measure == Measure::Distance ? value * withoutEnergy : _mm256_setzero_ps();
    const __m256 root = _mm256_sqrt_ps(_mm256_blendv_ps(energy, _mm256_set1_ps(1), hasNone));
    return toRegister(_mm256_blendv_ps(value / (root * norm), nothing, hasNone));
  }
};

// Sums that don't exceed the rounding errors they may contain count as 0.
NUQI_INLINE __m256d clearRoundingErrors(__m256d sums, __m256d error) {
  return _mm256_and_pd(sums, _mm256_cmp_pd(sums, error, _CMP_NLE_UQ));
}

// The sum of squared deviations from the mean. For integer pixels in bright, nearly uniform images,
// it is far smaller than the rounding errors of the products. fma recovers these errors.
template <typename Pixel>
NUQI_INLINE __m256d deviationsOf(__m256d sums, __m256d squares, double count) {
  const __m256d all = count * squares, even = sums * sums;
  if constexpr (std::is_integral_v<Pixel>) {
    const __m256d lost =
        _mm256_fmsub_pd(_mm256_set1_pd(count), squares, all) - _mm256_fmsub_pd(sums, sums, even);
    return ((all - even) + lost) / count;
  }
  return clearRoundingErrors((all - even) / count, squares * 0x1p-40);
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

template <typename Level>
void subtract(Level level, Image<float> pixels, const Region& size) {
  for (int64_t y = 0; y < size.height; ++y) {
    float* const row = pixels.row(y);
    for (int64_t x = 0; x < size.width; ++x) row[x] = static_cast<float>(row[x] - level);
  }
}

// Distances between bright pixels are small differences of large sums. Subtracting a common level
// from both images makes the sums smaller, and leaves the distances the same. A huge level isn't
// subtracted, since it would turn infinite distances into NaNs.
template <typename T>
float commonLevel(double mean) {
  if (!(std::abs(mean) < 0x1p40)) return 0;
  return static_cast<float>(std::is_integral_v<T> ? std::trunc(mean) : mean);
}

// The energy of the pixels under the template, from their sum and the sum of their squares.
template <typename T>
struct Energy {
  bool isCoefficient;
  double pixels;  // in the template
  float level;    // that is subtracted from all pixels

  NUQI_INLINE __m256d operator()(__m256d sum, __m256d squares, __m256d error) const {
    // The level is subtracted from the sums, not from the pixels, so that it also counts for the
    // zeros around the image, which are under the template, too.
    if (level != 0) {
      // The errors that much brighter pixels may have left are no reason to clear the other pixels'
      // deviations from the level.
      error = _mm256_min_pd(error, squares * 0x1p-46);
      squares += level * (level * pixels - 2 * sum);
    }
    const __m256d energy = isCoefficient ? deviationsOf<T>(sum, squares, pixels) : squares;
    return clearRoundingErrors(energy, error);
  }
};

template <typename T, typename Result>
class FourierMatch {
 public:
  FourierMatch(const Match<T, Result>& match, const Plan& plan, BufferAreas areas)
      : match_(match),
        plan_(plan),
        memory_(areas, plan),
        transform_(plan.tiles, 1, memory_.spec, memory_.scratch, memory_.work) {}

  NuqStatus run() {
    if (transform_.status() != nuqOk) return transform_.status();
    transformTemplate();
    forEachTile(plan_.dst, plan_.tileResults, [&](const NuqRectL& place) { matchTile(place); });
    return nuqOk;
  }

 private:
  void transformTemplate() {
    const Region& size = plan_.tpl;
    const RowRange rows =
        loadTile(match_.tpl, size, 1, {0, 0}, plan_.tiles.tile(), spectrum_.pixels);
    const Image<const float> tpl = {spectrum_.pixels, spectrum_.step};
    if (isCoefficient_) subtract(meanOf(tpl, size), spectrum_, size);
    if (isDistance_ && !isNormalized_) {
      level_ = commonLevel<T>(meanOf(tpl, size));
      subtract(level_, spectrum_, size);
    }
    const double energy = energyOf(tpl, size, 0);
    finish_.templateEnergy = static_cast<float>(energy);
    finish_.norm = std::max(smallestNorm, static_cast<float>(std::sqrt(energy)));
    if (isCoefficient_) finish_.threshold = finish_.norm * finish_.norm * 0x1p-46f;
    // Makes up for the scale factor, which doesn't apply to these distances.
    finish_.withoutEnergy = std::ldexp(1.0f, std::clamp(match_.scaleFactor, -127, 104) + 23);
    transform_.toSpectrum(spectrum_.pixels, rows);
  }

  void matchTile(const NuqRectL& place) {
    const Region size = {place.width, place.height}, tileSize = plan_.tiles.tile();
    const Region windows = {std::min(size.width + plan_.tpl.width - 1, tileSize.width),
                            std::min(size.height + plan_.tpl.height - 1, tileSize.height)};
    RowRange rows =
        loadTile(match_.image, plan_.image, 1, {place.x - plan_.anchor.x, place.y - plan_.anchor.y},
                 tileSize, tile_.pixels);
    const bool needsEnergies = isDistance_ || isNormalized_;
    if (needsEnergies) findEnergies(size, windows.width, rows);
    if (level_ != 0) {  // also subtract it from the zeros around the image
      for (int64_t y = 0; y < windows.height; ++y) {
        if (y < rows.first || y >= rows.end) std::fill_n(tile_.row(y), tileSize.width, 0.0f);
      }
      subtract(level_, tile_, windows);
      rows = {0, windows.height};
    }
    transform_.toSpectrum(tile_.pixels, rows);
    transform_.correlate(tile_.pixels, spectrum_.pixels, {0, size.height});
    const Image<const float> products = {tile_.pixels, tile_.step};
    const Image<const float> energies = {energies_.pixels, energies_.step};
    mapPixels<Layout::C1>(tile_, size, finish_, products, needsEnergies ? energies : products);
    store(products, Image<Result>{match_.dst.row(place.y) + place.x, match_.dst.step}, size,
          match_.scaleFactor);
  }

  // For a tile of results. The columns and rows are those of the pixels under the template.
  void findEnergies(const Region& results, int64_t columns, const RowRange& rows) {
    WindowSums<float> sums({tile_.pixels, tile_.step}, rows, columns, plan_.tpl,
                           std::is_integral_v<T>, alignedUp<double>(memory_.work, 64));
    const Energy<T> energy = {
        isCoefficient_, static_cast<double>(plan_.tpl.width * plan_.tpl.height), level_};
    for (int64_t y = 0; y < results.height; ++y) {
      if (y > 0) sums.moveDown();
      float* const row = energies_.row(y);
      const __m256d error = _mm256_set1_pd(sums.roundingError());
      sums.forRow(results.width, [=](int64_t x, __m256d sum, __m256d squares) NUQI_INLINE_LAMBDA {
        const __m128 four = _mm256_cvtpd_ps(energy(sum, squares, error));
        if (x + 4 <= results.width) {
          _mm_storeu_ps(row + x, four);
        } else {
          std::memcpy(row + x, &four, (results.width - x) * sizeof(float));
        }
      });
    }
  }

  const Match<T, Result>& match_;
  const Plan& plan_;
  const FourierAreas memory_;
  const TileTransform transform_;
  const int64_t tileStep_ = plan_.tiles.tile().width * 4;
  const Image<float> spectrum_ = {memory_.spectrum, tileStep_};  // of the template
  const Image<float> tile_ = {memory_.tile, tileStep_};
  const Image<float> energies_ = {memory_.energies, plan_.tileResults.width * 4};

  const bool isDistance_ = match_.measure == Measure::Distance;
  const bool isCoefficient_ = normalizationOf(match_.type) == nuqNormalizeCoefficient;
  const bool isNormalized_ = normalizationOf(match_.type) != nuqNormalizeNone;
  float level_ = 0;
  Finish<_CMP_LT_OQ> finish_ = {
      match_.measure, isNormalized_, std::is_integral_v<T> && !isCoefficient_, 0,
      smallestNorm,   smallestEnergy};
};

// ---- Direct sums -------------------------------------------------------------------------------

// Correlation coefficients for the valid positions in small images are summed up directly, which
// needs less of the buffer than a tile's transform would. What counts as small is fixed, since the
// last bits of results depend on it.
constexpr int64_t maxDirectPlaces = 64;

bool isSummedDirectly(NuqAlgorithmType type, const Plan& plan) {
  const int64_t places = plan.dst.width;
  const bool isSmall =
      places < 28 || (places <= maxDirectPlaces && (plan.tpl.width < 11 || plan.image.width <= 44));
  return (type & 0xFF) != nuqAlgorithmFft && normalizationOf(type) == nuqNormalizeCoefficient &&
         shapeOf(type) == nuqShapeValid && isSmall &&
         (ByteCount(plan.tpl.width) * plan.tpl.height).value() < 0x7F00;
}

// The sums of products for a row of positions. Those of 8u are exact, so the mean can be subtracted
// afterwards.
void sumProducts(const Convolution<float>& convolution, float* sums) {
  Convolution<float> row = convolution;
  row.dst = {sums, 0};
  convolve32f(row, 1);
}
void sumProducts(const Convolution<uint8_t>& convolution, int32_t* sums) {
  sumProducts8u(convolution, sums);
}

template <typename T, typename Result>
void matchDirectly(const Match<T, Result>& match, const Plan& plan, void* buffer) {
  const int64_t width = plan.tpl.width, height = plan.tpl.height, places = plan.dst.width;
  BufferAreas areas(buffer, 64);
  auto* const columns = areas.take<double>(2 * plan.image.width);
  // The convolution flips its kernel, so it gets a flipped template.
  const Image<T> flipped = {areas.take<T>(width * height), width * int64_t{sizeof(T)}};
  const double mean = meanOf(match.tpl, plan.tpl);
  for (int64_t y = 0; y < height; ++y) {
    for (int64_t x = 0; x < width; ++x) {
      const T pixel = loadElement(match.tpl.row(y) + x);
      flipped.row(height - 1 - y)[width - 1 - x] =
          std::is_same_v<T, float> ? static_cast<T>(pixel - mean) : pixel;
    }
  }
  const Image<const T> kernel = {flipped.pixels, flipped.step};
  const double meanLeft = meanOf(kernel, plan.tpl);

  Finish<_CMP_NGE_UQ> finish = {match.measure, true, false, 0, 0, smallestEnergy};
  finish.norm = static_cast<float>(
      std::sqrt(std::max<double>(energyOf(match.tpl, plan.tpl, mean), smallestEnergy)));
  if (std::is_same_v<Result, float>) finish.threshold *= finish.norm;

  const double count = static_cast<double>(width * height);
  for (int64_t y = 0; y < plan.dst.height; ++y) {
    const Image<const T> windows = {match.image.row(y), match.image.step};
    const WindowSums<T> sums(
        windows, {0, height}, plan.image.width, plan.tpl, std::is_integral_v<T>, columns);
    std::conditional_t<std::is_same_v<T, float>, float, int32_t> products[maxDirectPlaces] = {};
    float deviations[2][maxDirectPlaces];
    sumProducts(
        {windows, kernel, {}, {plan.image.width, height}, plan.tpl, {places, 1}, false}, products);
    sums.forRowFromScratch(places, [&](int64_t x, __m256d sum, __m256d squares) {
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
  return FourierMatch<T, Result>(match, plan, BufferAreas(buffer, 64)).run();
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
