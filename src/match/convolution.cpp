// The entry points of the convolution, and the choice between direct sums and Fourier transforms.
#include "match/convolution.h"

#include <nuqi/add.h>
#include <nuqi/convolution.h>
#include <nuqi/set.h>

#include "core/check.h"
#include "filter/general_filter.h"
#include "match/fourier_tiles.h"

namespace nuqi {
namespace {

ByteCount areaOf(const Region& region) {
  return ByteCount(region.width) * region.height;
}
NuqSize sizeOf(const Region& region) {
  return {static_cast<int32_t>(region.width), static_cast<int32_t>(region.height)};
}

enum class Method {
  Direct,
  DirectSmallResult,  // for valid convolutions with a large kernel and few results
  Fourier
};

// Sums are computed directly for small areas: up to fullResult and fullKernelLimit, and below
// validKernel and smallResult. The limits are fixed, since the last bits of results and the
// reported sizes depend on them.
struct Limits {
  int64_t fullResult, validKernel, smallResult;
};
constexpr int64_t fullKernelLimit = 120;
constexpr Limits limitsOf(NuqDataType type) {
  return type == nuqDataType32f   ? Limits{2960, 225, 144}
         : type == nuqDataType16s ? Limits{4424, 400, 144}
                                  : Limits{4896, 361, 121};
}

// Everything that a call needs to know, and the size of its buffer.
struct Plan {
  bool isKernelFirst = false, isFull = false;
  Region image, kernel, dst;
  Method method;
  TileSizes tiles;
  Region tileResults;
  int32_t filterSpec = 0, filterBuffer = 0;
  ByteCount bytes = 0;

  NuqStatus build(NuqSize size1, NuqSize size2, NuqDataType type, int32_t channels,
                  NuqAlgorithmType algorithmType);

 private:
  void chooseTiles();
  ByteCount bytesOfDirectSums(NuqDataType type, int32_t channels);
};

// The caller's buffer for Fourier transforms.
struct FourierAreas {
  uint8_t *spec, *scratch, *work;
  float *spectrum, *tile;

  FourierAreas(BufferAreas& areas, const TileSizes& tiles, int64_t channels)
      : spec(areas.take<uint8_t>(tiles.spec, 64)),
        scratch(areas.take<uint8_t>(tiles.scratch, 64)),
        work(areas.take<uint8_t>(tiles.work, 64)),
        spectrum(areas.take<float>(tiles.tileElements() * channels, 64)),
        tile(areas.take<float>(tiles.tileElements() * channels)) {}
};

// The caller's buffer for the general filter. If there are few results and a large kernel, the
// filter runs once for each row of the kernel, and `sums` holds the results of one run.
struct FilterAreas {
  Image<float> sums;
  float* flipped;  // the kernel or one of its rows; the fixed size has room for one row more
  uint8_t *spec, *buffer;

  FilterAreas(BufferAreas& areas, const Plan& plan) {
    const bool isRowByRow = plan.method == Method::DirectSmallResult;
    const ByteCount width = ByteCount(plan.dst.width).roundedUp(16);
    const ByteCount elements = isRowByRow ? 0 : areaOf(plan.kernel).roundedUp(16);
    sums = {areas.take<float>(isRowByRow ? width * plan.dst.height : 0), width.value() * 4};
    flipped = areas.take<float>(elements + plan.kernel.width);
    spec = areas.take<uint8_t>(plan.filterSpec);
    buffer = areas.take<uint8_t>(plan.filterBuffer);
  }
};

NuqStatus Plan::build(NuqSize size1, NuqSize size2, NuqDataType type, int32_t channels,
                      NuqAlgorithmType algorithmType) {
  const int algorithm = algorithmType & 0xFF, shape = algorithmType & 0xFF0000;
  if (algorithm > nuqAlgorithmFft) return nuqErrAlgorithmType;
  if (NuqStatus status = oneThreeOrFour(channels)) return status;
  if (shape != nuqShapeFull && shape != nuqShapeValid) return nuqErrAlgorithmType;
  if (type != nuqDataType8u && type != nuqDataType16s && type != nuqDataType32f) {
    return nuqErrDataType;
  }
  // The smaller image is the kernel. For a full convolution, only the widths are compared.
  isFull = shape == nuqShapeFull;
  isKernelFirst = size1.width < size2.width || (!isFull && size1.height < size2.height);
  image = isKernelFirst ? size2 : size1;
  kernel = isKernelFirst ? size1 : size2;
  const int64_t more = isFull ? 1 : -1;
  dst = {image.width + more * (kernel.width - 1), image.height + more * (kernel.height - 1)};
  if (dst.isEmpty()) return nuqErrSize;

  const Limits limits = limitsOf(type);
  const bool isDirect =
      isFull ? areaOf(dst).value() <= limits.fullResult || areaOf(kernel).value() <= fullKernelLimit
             : areaOf(kernel).value() < limits.validKernel;
  method = algorithm == nuqAlgorithmDirect || (isDirect && algorithm == nuqAlgorithmAuto)
               ? Method::Direct
           : algorithm == nuqAlgorithmAuto && !isFull && areaOf(dst).value() < limits.smallResult
               ? Method::DirectSmallResult
               : Method::Fourier;
  if (method == Method::Fourier) {
    chooseTiles();
    if ((tiles.tileElements() * (8 * channels)).value() > INT32_MAX) return nuqErrSizeOverflow;
    if (NuqStatus status = tiles.findSizes()) return status;
    BufferAreas areas;
    FourierAreas(areas, tiles, channels);
    bytes = areas.bytes().roundedUp(64);
  } else {
    bytes = bytesOfDirectSums(type, channels);
  }
  bytes = bytes + 64;
  return bytes.value() > INT32_MAX ? nuqErrSizeOverflow : nuqOk;
}

// Chooses a single tile for full convolutions of images that aren't much larger than the kernel,
// otherwise tiles of about twice the kernel's size.
void Plan::chooseTiles() {
  if (isFull && areaOf(image).value() <= (areaOf(kernel) * 7).value()) {
    tiles.orderX = orderOf(dst.width), tiles.orderY = orderOf(dst.height);
    tileResults = dst;
    return;
  }
  const auto orderFor = [](int64_t kernelSize, int64_t results) {
    const int32_t order = orderOf(2 * kernelSize);
    return order < 8 && int64_t{1} << order < results ? order + 1 : order;
  };
  tiles.orderX = orderFor(kernel.width, dst.width);
  tiles.orderY = orderFor(kernel.height, dst.height);
  tileResults = {tiles.tile().width - kernel.width + 1, tiles.tile().height - kernel.height + 1};
}

// The size is fixed. Only the general filter uses the memory.
ByteCount Plan::bytesOfDirectSums(NuqDataType type, int32_t channels) {
  const ByteCount row = (ByteCount(dst.width) * (4 * channels)).roundedUp(64);
  const bool isSmall = method == Method::DirectSmallResult;
  if (type == nuqDataType32f && (channels > 1 || isFull)) return 0;
  if (channels > 1 || isFull || (isSmall && type != nuqDataType32f)) return row;
  if (type == nuqDataType8u) return ByteCount(dst.width) * 4 + areaOf(kernel) * 16;
  if (getFilterSizes(sizeOf(kernel), sizeOf(dst), type, nuqDataType32f, 1, true, &filterSpec,
                     &filterBuffer) != nuqOk) {
    return ByteCount::tooMany;
  }
  BufferAreas areas;
  FilterAreas(areas, *this);
  return areas.bytes();
}

// Valid convolutions of one channel use the general filter: in 32f always, in 16s unless there are
// few results. It doesn't flip its kernel as a convolution does, so it gets a flipped one.
NuqStatus filter(const float* src, int32_t srcStep, Image<float> dst, NuqSize size,
                 const void* spec, void* buffer) {
  const float border = 0;
  return nuqiFilterBorder_32f_C1R(src, srcStep, dst.pixels, static_cast<int32_t>(dst.step), size,
                                  nuqBorderInMemoryAll, &border, spec, buffer);
}
NuqStatus filter(const int16_t* src, int32_t srcStep, Image<int16_t> dst, NuqSize size,
                 const void* spec, void* buffer) {
  const int16_t border = 0;
  return nuqiFilterBorder_16s_C1R(src, srcStep, dst.pixels, static_cast<int32_t>(dst.step), size,
                                  nuqBorderInMemoryAll, &border, spec, buffer);
}

// Filters with some of the kernel's rows. `first` is counted from the kernel's last row up.
template <typename T>
NuqStatus filterWithRows(const Convolution<T>& convolution, int64_t first, int64_t rows,
                         Image<T> dst, const FilterAreas& areas, const Plan& plan) {
  const int64_t width = plan.kernel.width;
  const float scale = 1 / static_cast<float>(convolution.divisor);
  for (int64_t y = 0; y < rows; ++y) {
    const T* const row = convolution.kernel.row(plan.kernel.height - 1 - first - y);
    for (int64_t x = 0; x < width; ++x) {
      areas.flipped[y * width + x] = static_cast<float>(loadElement(row + width - 1 - x)) * scale;
    }
  }
  constexpr NuqDataType type = sizeof(T) == 4 ? nuqDataType32f : nuqDataType16s;
  const NuqSize mask = {static_cast<int32_t>(width), static_cast<int32_t>(rows)};
  if (NuqStatus status =
          nuqiFilterBorderInit_32f(areas.flipped, mask, type, 1, nuqRoundNearestEven, areas.spec)) {
    return status;
  }
  return filter(convolution.image.row(first + (rows - 1) / 2) + (width - 1) / 2,
                static_cast<int32_t>(convolution.image.step), dst, sizeOf(plan.dst), areas.spec,
                areas.buffer);
}

template <typename T>
NuqStatus convolveWithFilter(const Convolution<T>& convolution, const Plan& plan, void* buffer) {
  BufferAreas areas(buffer, 64);
  return filterWithRows(
      convolution, 0, plan.kernel.height, convolution.dst, FilterAreas(areas, plan), plan);
}

NuqStatus convolveRowByRow(const Convolution<float>& convolution, const Plan& plan, void* buffer) {
  const NuqSize size = sizeOf(plan.dst);
  const auto dstStep = static_cast<int32_t>(convolution.dst.step);
  nuqiSet_32f_C1R(0, convolution.dst.pixels, dstStep, size);
  BufferAreas areas(buffer, 64);
  const FilterAreas memory(areas, plan);
  const Image<float>& sums = memory.sums;
  for (int64_t row = 0; row < plan.kernel.height; ++row) {
    if (NuqStatus status = filterWithRows(convolution, row, 1, sums, memory, plan)) return status;
    nuqiAdd_32f_C1IR(
        sums.pixels, static_cast<int32_t>(sums.step), convolution.dst.pixels, dstStep, size);
  }
  return nuqOk;
}

// ---- Through the Fourier transform -------------------------------------------------------------

void storeTile(const float* sums, float* dst, int64_t count, float) {
  copyBytes(dst, sums, count * sizeof(float));
}
// Sums of integers are rounded to integers before they are scaled. This removes the errors of the
// Fourier transform, so that ties are still ties when the scaled sums are rounded.
template <typename T>
void storeTile(const float* sums, T* dst, int64_t count, float scale) {
  const Rounding round = {scale, Rounding::ToNearest};
  const auto storeEight = [&](const float* eight, T* results) NUQI_INLINE_LAMBDA {
    const __m256 integers = _mm256_round_ps(_mm256_loadu_ps(eight), _MM_FROUND_TO_NEAREST_INT);
    storeSaturated(results, round.toResults<T>(integers));
  };
  int64_t i = 0;
  for (; i + 8 <= count; i += 8) storeEight(sums + i, dst + i);
  float rest[8] = {};
  T results[8];
  std::memcpy(rest, sums + i, (count - i) * sizeof(float));
  storeEight(rest, results);
  copyBytes(dst + i, results, (count - i) * sizeof(T));
}

template <typename T>
NuqStatus convolveThroughFourier(const Convolution<T>& convolution, int channels, const Plan& plan,
                                 void* buffer) {
  BufferAreas areas(buffer, 64);
  const TileSizes& sizes = plan.tiles;
  const Region tileSize = sizes.tile();
  const FourierAreas memory(areas, sizes, channels);
  float *const spectrum = memory.spectrum, *const tile = memory.tile;
  const TileTransform transform(sizes, channels, memory.spec, memory.scratch, memory.work);
  if (transform.status() != nuqOk) return transform.status();
  const auto toSpectrum =
      [&](Image<const T> src, const Region& size, NuqPointL origin, float* dst) {
        transform.toSpectrum(dst, loadTile(src, size, channels, origin, tileSize, dst));
      };
  toSpectrum(convolution.kernel, plan.kernel, {0, 0}, spectrum);

  // A tile begins with results that have wrapped around, unless it holds the entire full
  // convolution.
  const bool isSingle = plan.tileResults.width == plan.dst.width && plan.isFull &&
                        plan.tileResults.height == plan.dst.height;
  const NuqPointL wrapped =
      isSingle ? NuqPointL{0, 0} : NuqPointL{plan.kernel.width - 1, plan.kernel.height - 1};
  const NuqPointL first = convolution.first();
  const float scale = 1 / static_cast<float>(convolution.divisor);
  forEachTile(plan.dst, plan.tileResults, [&](const NuqRectL& place) {
    toSpectrum(convolution.image, plan.image,
               {first.x + place.x - wrapped.x, first.y + place.y - wrapped.y}, tile);
    transform.convolve(tile, spectrum, {wrapped.y, wrapped.y + place.height});
    for (int64_t y = 0; y < place.height; ++y) {
      storeTile(tile + (wrapped.y + y) * transform.rowElements() + wrapped.x * channels,
                convolution.dst.row(place.y + y) + place.x * channels, place.width * channels,
                scale);
    }
  });
  return nuqOk;
}

// ---- Direct sums -------------------------------------------------------------------------------

NuqStatus convolveDirectly(const Convolution<float>& convolution, int channels, const Plan& plan,
                           void* buffer) {
  if (channels == 1 && !plan.isFull) {
    return (plan.method == Method::Direct ? convolveWithFilter<float> : convolveRowByRow)(
        convolution, plan, buffer);
  }
  convolve32f(convolution, channels);
  return nuqOk;
}

NuqStatus convolveDirectly(const Convolution<int16_t>& convolution, int channels, const Plan& plan,
                           void* buffer) {
  if (channels == 1 && !plan.isFull) {
    if (plan.method == Method::Direct) return convolveWithFilter(convolution, plan, buffer);
    convolveSmallResult16s(convolution);
  } else {
    convolve16s(convolution, channels);
  }
  return nuqOk;
}

NuqStatus convolveDirectly(const Convolution<uint8_t>& convolution, int channels, const Plan& plan,
                           void*) {
  convolve8u(convolution, channels, plan.method == Method::DirectSmallResult);
  return nuqOk;
}

template <int channels, typename T>
NuqStatus convolve(Image<const T> src1, NuqSize size1, Image<const T> src2, NuqSize size2,
                   Image<T> dst, int32_t divisor, NuqAlgorithmType algorithmType, void* buffer) {
  if (NuqStatus status = firstError(notNull(src1.pixels, src2.pixels, dst.pixels), notEmpty(size1),
                                    notEmpty(size2), positiveSteps(src1.step, src2.step, dst.step),
                                    notNull(buffer), divisor == 0 ? nuqErrFilterDivisor : nuqOk)) {
    return status;
  }
  constexpr NuqDataType type =
      sizeof(T) == 1   ? nuqDataType8u
      : sizeof(T) == 2 ? nuqDataType16s
                       : nuqDataType32f;
  Plan plan;
  if (NuqStatus status = plan.build(size1, size2, type, channels, algorithmType)) return status;
  const Convolution<T> convolution = {
      plan.isKernelFirst ? src2 : src1,
      plan.isKernelFirst ? src1 : src2,
      dst,
      plan.image,
      plan.kernel,
      plan.dst,
      plan.isFull,
      divisor};
  return plan.method == Method::Fourier
             ? convolveThroughFourier(convolution, channels, plan, buffer)
             : convolveDirectly(convolution, channels, plan, buffer);
}

}  // namespace
}  // namespace nuqi

using namespace nuqi;

#define CONVOLVE_INTEGERS(type, T, channels)                                                \
  NuqStatus nuqiConv_##type##_C##channels##R(                                               \
      const T* src1, int32_t src1Step, NuqSize src1Size, const T* src2, int32_t src2Step,   \
      NuqSize src2Size, T* dst, int32_t dstStep, int32_t divisor, NuqAlgorithmType algType, \
      void* buffer) {                                                                       \
    return convolve<channels, T>({src1, src1Step}, src1Size, {src2, src2Step}, src2Size,    \
                                 {dst, dstStep}, divisor, algType, buffer);                 \
  }
#define CONVOLVE_FLOATS(channels)                                                                 \
  NuqStatus nuqiConv_32f_C##channels##R(                                                          \
      const float* src1, int32_t src1Step, NuqSize src1Size, const float* src2, int32_t src2Step, \
      NuqSize src2Size, float* dst, int32_t dstStep, NuqAlgorithmType algType, void* buffer) {    \
    return convolve<channels, float>({src1, src1Step}, src1Size, {src2, src2Step}, src2Size,      \
                                     {dst, dstStep}, 1, algType, buffer);                         \
  }
#define CONVOLVE(channels)                  \
  CONVOLVE_INTEGERS(8u, uint8_t, channels)  \
  CONVOLVE_INTEGERS(16s, int16_t, channels) \
  CONVOLVE_FLOATS(channels)

CONVOLVE(1)
CONVOLVE(3)
CONVOLVE(4)

// After most errors, the reported size is 0. It is left unchanged if an image is empty, or if the
// algorithm or the number of channels is invalid.
NuqStatus nuqiConvGetBufferSize(NuqSize src1Size, NuqSize src2Size, NuqDataType dataType,
                                int32_t numChannels, NuqAlgorithmType algType,
                                int32_t* bufferSize) {
  if (NuqStatus status = firstError(notNull(bufferSize), notEmpty(src1Size), notEmpty(src2Size))) {
    return status;
  }
  Plan plan;
  const NuqStatus status = plan.build(src1Size, src2Size, dataType, numChannels, algType);
  if (status == nuqOk) {
    *bufferSize = static_cast<int32_t>(plan.bytes.value());
  } else if (status != nuqErrChannelCount && (algType & 0xFF) <= nuqAlgorithmFft) {
    *bufferSize = 0;
  }
  return status;
}
