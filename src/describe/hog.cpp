// Histograms of oriented gradients. Each pixel votes for the direction of its gradient; opposite
// directions count as one. The descriptor of a window consists of the votes in each of its cells,
// which are normalised block by block.
#include <nuqi/hog.h>

#include <cmath>
#include <numbers>

#include "core/complex_rows.h"
#include "core/convert_loop.h"
#include "core/scalar_math.h"
#include "filter/longest_gradient.h"
#include "filter/mask_rows.h"

namespace nuqi {
namespace {

// ---- Spec --------------------------------------------------------------------------------------

// A block has 2 x 2 cells. In a spec, the header is followed by four weights for each pixel of a
// block, one for each cell: top left, bottom left, top right, bottom right.
struct Spec : NuqHogConfig {
  static constexpr uint32_t specId = 0x4B61738F;
  static constexpr int64_t reportedHeaderBytes = 72;

  uint32_t id;

  int64_t blocksAcross() const { return (windowSize.width - blockSize) / blockStride + 1; }
  int64_t blocksDown() const { return (windowSize.height - blockSize) / blockStride + 1; }
  int64_t blockLength() const { return int64_t{4} * binCount; }
  ByteCount descriptorLength() const {
    return ByteCount(blocksAcross()) * blocksDown() * blockLength();
  }
};
static_assert(sizeof(Spec) <= Spec::reportedHeaderBytes);

__m128* weightsIn(void* spec) {
  return reinterpret_cast<__m128*>(static_cast<char*>(spec) + sizeof(Spec));
}
const __m128* weightsIn(const void* spec) {
  return weightsIn(const_cast<void*>(spec));
}

NuqStatus checkConfig(const NuqHogConfig& config) {
  const int32_t cell = config.cellSize, block = config.blockSize, stride = config.blockStride;
  if (cell < 2 || cell > 16 || block != 2 * cell || stride < 1 || stride % cell != 0 ||
      config.binCount < 2 || config.binCount > 16 || !(config.sigma > 0) ||
      !(config.l2HysThreshold > 0)) {
    return nuqErrNotSupported;
  }
  const auto [width, height] = config.windowSize;
  if (width < block || height < block || (width - block) % stride != 0 ||
      (height - block) % stride != 0) {
    return nuqErrSize;
  }
  int32_t bytes;
  return reportSize(Spec{config, 0}.descriptorLength() * 4, &bytes);
}

// The weight of a pixel for the top left cell of its block. It falls linearly from the centre of
// this cell to that of the next one, and by a Gaussian with the distance from the block's centre.
float weightOf(const NuqHogConfig& config, int32_t x, int32_t y) {
  const int32_t size = config.blockSize, end = size - config.cellSize / 2;
  if (x >= end || y >= end) return 0;
  const auto share = [&](int32_t place) {
    const float cells = (static_cast<float>(place) + 0.5f) / static_cast<float>(config.cellSize);
    return 1 - std::abs(cells - 0.5f);
  };
  const auto squaredDistance = [&](int32_t place) {
    const float distance = static_cast<float>(place - size / 2) + 0.5f;
    return distance * distance;
  };
  const float factor = 1 / (config.sigma * config.sigma * 2);
  return share(y) * share(x) *
         ownScalarExp_32f(-(squaredDistance(y) + squaredDistance(x)) * factor);
}

// ---- Votes -------------------------------------------------------------------------------------

// The votes of a region's pixels. Each pixel votes for two neighbouring bins.
struct Votes {
  int64_t width;
  uint32_t* bins;  // the lower bin in the lower 16 bits, the upper bin above
  float* lower;
  float* upper;

  Votes(BufferAreas& areas, const Region& region) : width(region.width) {
    const ByteCount pixels = ByteCount(region.width) * region.height;
    bins = areas.take<uint32_t>(pixels);
    lower = areas.take<float>(pixels);
    upper = areas.take<float>(pixels);
  }
};

// The number of pixels whose votes are computed at a time.
constexpr int64_t partWidth = 512;

// The direction of a gradient in units of bins, which divide half a turn. The arc tangent is an
// approximation.
NUQI_INLINE Register<float> directionOf(Register<float> dx, Register<float> dy,
                                        float binsPerRadian) {
  const auto repeat = [](double value) { return _mm256_set1_ps(static_cast<float>(value)); };
  const __m256 x = dx.floats(), y = dy.floats(), zero = _mm256_setzero_ps();
  const __m256 squareX = x * x, squareY = y * y;
  const __m256 isFlat = _mm256_cmp_ps(squareX, squareY, _CMP_GE_OQ);
  const __m256 larger = _mm256_blendv_ps(squareY, squareX, isFlat);
  const __m256 smaller = _mm256_blendv_ps(squareX, squareY, isFlat);
  const __m256 tangent = x * y / (larger + repeat(0.28) * smaller + repeat(0x1p-52));

  using std::numbers::pi;
  const __m256 isLeft = _mm256_cmp_ps(x, zero, _CMP_LT_OQ);
  const __m256 isDown = _mm256_cmp_ps(y, zero, _CMP_GE_OQ);
  const __m256 flat =
      _mm256_blendv_ps(_mm256_blendv_ps(repeat(2 * pi), zero, isDown), repeat(pi), isLeft);
  const __m256 steep = _mm256_blendv_ps(repeat(1.5 * pi), repeat(0.5 * pi), isDown);
  const __m256 angle = _mm256_blendv_ps(steep - tangent, flat + tangent, isFlat);
  return toRegister(angle * repeat(binsPerRadian));
}

// Computes the votes of a row of gradients, whose first pixel has the index `place` in the region.
void vote(const float* dx, const float* dy, int64_t width, int32_t binCount, const Votes& votes,
          int64_t place) {
  float directions[partWidth], magnitudes[partWidth];
  const auto binsPerRadian = static_cast<float>(binCount / std::numbers::pi);
  convertRow(
      directions, width,
      [=](Register<float> x, Register<float> y)
          NUQI_INLINE_LAMBDA { return directionOf(x, y, binsPerRadian); },
      dx, dy);
  ownVecMagnitude_32f(dy, dx, magnitudes, width);

  // Pixels vote for the two bins whose centres are next to their direction. If a pixel isn't
  // finite, its direction can be any value, so bins are clamped.
  const auto binBelow = [](Register<float> direction) NUQI_INLINE_LAMBDA {
    return _mm256_floor_ps(direction.floats() - _mm256_set1_ps(0.5f));
  };
  const auto bins = [=](Register<float> direction) NUQI_INLINE_LAMBDA {
    const auto zero = Register<int32_t>::zero(), count = Register<int32_t>::repeat(binCount);
    const Register<int32_t> last = Register<int32_t>::repeat(binCount - 1);
    const Register<int32_t> place = {_mm256_cvttps_epi32(binBelow(direction))};
    const Register<int32_t> isNegative = {_mm256_cmpgt_epi32(zero.bits, place.bits)};
    const Register<int32_t> isBeyond = {_mm256_cmpgt_epi32(place.bits, last.bits)};
    const auto wrapped = place + (count & isNegative) - (count & isBeyond);
    const auto lower = minimum(maximum(wrapped, zero), last);
    const auto next = lower + Register<int32_t>::repeat(1);
    const Register<int32_t> upper = {_mm256_andnot_si256(areEqual(next, count).bits, next.bits)};
    return lower | Register<int32_t>{_mm256_slli_epi32(upper.bits, 16)};
  };
  const auto shareOfUpper = [=](Register<float> direction) NUQI_INLINE_LAMBDA {
    return direction.floats() - _mm256_set1_ps(0.5f) - binBelow(direction);
  };
  const auto lower = [=](Register<float> direction, Register<float> magnitude) NUQI_INLINE_LAMBDA {
    return toRegister(magnitude.floats() * (_mm256_set1_ps(1) - shareOfUpper(direction)));
  };
  const auto upper = [=](Register<float> direction, Register<float> magnitude) NUQI_INLINE_LAMBDA {
    return toRegister(magnitude.floats() * shareOfUpper(direction));
  };
  convertRow(votes.bins + place, width, bins, directions);
  convertRow(votes.lower + place, width, lower, directions, magnitudes);
  convertRow(votes.upper + place, width, upper, directions, magnitudes);
}

// Replaces the gradients of three channels by the longest one.
void keepLongest(float* dx, float* dy, int64_t width) {
  float x[3][partWidth], y[3][partWidth];
  deinterleave(dx, x, width);
  deinterleave(dy, y, width);
  const Gradients3<float> all = {{x[0], x[1], x[2]}, {y[0], y[1], y[2]}};
  storeLongest<true>(dx, width, all);
  storeLongest<false>(dy, width, all);
}

// Computes the votes of all pixels.
template <Layout layout, typename T>
void voteAll(const Image<const T>& src, const Region& region, const Border<T>& border,
             int32_t binCount, const Votes& votes) {
  constexpr int channels = elementsOf(layout);
  const auto difference = [](Register<float> next, Register<float> previous) NUQI_INLINE_LAMBDA {
    return next - previous;
  };
  filterRows(layout, src, region, border, Mask(3, 3),
             [&](const MaskRows<T>& rows, int64_t x, int64_t y, int64_t width) {
               for (int64_t i = 0; i < width; i += partWidth) {
                 const int64_t count = std::min(partWidth, width - i);
                 const auto elementsAt = [&](int64_t row, int64_t column) {
                   return rows.row(row) + (i + column) * channels;
                 };
                 float dx[channels * partWidth], dy[channels * partWidth];
                 convertRow(dx, count * channels, difference, elementsAt(1, 2), elementsAt(1, 0));
                 convertRow(dy, count * channels, difference, elementsAt(2, 1), elementsAt(0, 1));
                 if constexpr (channels > 1) keepLongest(dx, dy, count);
                 vote(dx, dy, count, binCount, votes, y * region.width + x + i);
               }
             });
}

// ---- Windows -----------------------------------------------------------------------------------

using Cells = __m128[16];  // for each bin, the votes in the four cells of a block

// A block: the index of its first pixel in the region, and where its descriptor goes.
struct Block {
  int64_t place;
  float* dst;
};

void normalise(const Spec& spec, Cells& cells, float* dst) {
  // Normalises the length to 1, clips at the threshold, and normalises again.
  constexpr float epsilon = 0x1p-23f;
  const auto reciprocalLength = [&] {
    __m128 squares = {};
    for (int b = 0; b < spec.binCount; ++b) squares = fma(cells[b], cells[b], squares);
    const float sum = epsilon + ((squares[0] + squares[2]) + (squares[1] + squares[3]));
    return _mm_set1_ps(1 / ownScalarSqrt_32f(epsilon + sum));
  };
  const __m128 first = reciprocalLength(), threshold = _mm_set1_ps(spec.l2HysThreshold);
  for (int b = 0; b < spec.binCount; ++b) cells[b] = _mm_min_ps(first * cells[b], threshold);
  const __m128 second = reciprocalLength();
  for (int b = 0; b < spec.binCount; ++b) {
    const __m128 bins = second * cells[b];
    for (int cell = 0; cell < 4; ++cell) {
      storeElement(dst + cell * spec.binCount + b, float{bins[cell]});
    }
  }
}

// Several blocks are processed at a time. In smooth areas, all pixels vote for the same bin, and
// with a single block each vote would have to wait for the sum before it. Votes are passed by
// value: the compiler has to assume that stored sums change what a reference refers to.
constexpr int blocksAtOnce = 4;

void describeBlocks(const Spec& spec, const __m128* weights, Votes votes, const Block* blocks,
                    int count) {
  Cells cells[blocksAtOnce];
  std::fill_n(cells[0], 16 * count, __m128{});
  const int64_t size = spec.blockSize;
  for (int64_t y = 0; y < size; ++y) {
    for (int64_t x = 0; x < size; ++x) {
      const __m128 weight = loadElement(weights++);
      for (int i = 0; i < count; ++i) {
        const int64_t place = blocks[i].place + y * votes.width + x;
        const auto add = [&](uint32_t bin, float share) NUQI_INLINE_LAMBDA {
          cells[i][bin] = fma(weight, _mm_set1_ps(share), cells[i][bin]);
        };
        const uint32_t bins = loadElement(votes.bins + place);
        add(bins & 0xFFFF, loadElement(votes.lower + place));
        add(bins >> 16, loadElement(votes.upper + place));
      }
    }
  }
  for (int i = 0; i < count; ++i) normalise(spec, cells[i], blocks[i].dst);
}

// The position of a window in the region, and its descriptor.
struct Window {
  NuqPoint place;
  float* descriptor;
};

// Blocks that are also in the previous window are copied from its descriptor. Detectors often look
// at many windows that are one block stride apart.
void describeWindow(const Spec& spec, const __m128* weights, const Votes& votes,
                    const Window& window, const Window& previous) {
  const int64_t across = spec.blocksAcross(), down = spec.blocksDown(), stride = spec.blockStride;
  const auto blockAt = [&](const Window& described, int64_t x, int64_t y) {
    const int64_t block = spec.blockOrder == 0 ? y * across + x : x * down + y;
    return described.descriptor + block * spec.blockLength();
  };
  const int64_t right = int64_t{window.place.x} - previous.place.x;
  const int64_t below = int64_t{window.place.y} - previous.place.y;
  const bool areAligned =
      previous.descriptor != nullptr && right % stride == 0 && below % stride == 0;
  Block blocks[blocksAtOnce];
  int count = 0;
  for (int64_t y = 0; y < down; ++y) {
    for (int64_t x = 0; x < across; ++x) {
      const int64_t previousX = x + right / stride, previousY = y + below / stride;
      if (areAligned && previousX >= 0 && previousX < across && previousY >= 0 &&
          previousY < down) {
        copyBytes(blockAt(window, x, y), blockAt(previous, previousX, previousY),
                  spec.blockLength() * sizeof(float));
        continue;
      }
      const int64_t row = window.place.y + y * stride, column = window.place.x + x * stride;
      if (count == blocksAtOnce) {
        describeBlocks(spec, weights, votes, blocks, count);
        count = 0;
      }
      blocks[count++] = {row * votes.width + column, blockAt(window, x, y)};
    }
  }
  describeBlocks(spec, weights, votes, blocks, count);
}

NuqStatus findSpec(const void* memory, Spec& spec) {
  std::memcpy(&spec, memory, sizeof spec);
  return spec.id == Spec::specId ? nuqOk : nuqErrSpecMismatch;
}

template <Layout layout, typename T>
NuqStatus describe(const Image<const T>& src, const Region& region, const NuqPoint* locations,
                   int32_t locationCount, float* dst, const void* memory, NuqBorderType borderType,
                   const T* borderValue, void* buffer) {
  if (NuqStatus status = notNull(memory, src.pixels, dst, buffer, borderValue)) return status;
  Spec spec;
  if (NuqStatus status = firstError(findSpec(memory, spec), positiveSteps(src.step))) return status;
  if (src.step % static_cast<int64_t>(sizeof(T)) != 0) return nuqErrStepAlignment;
  const auto [windowWidth, windowHeight] = spec.windowSize;
  if (region.width < windowWidth || region.height < windowHeight) return nuqErrSize;
  if (locationCount < 1) return nuqErrBadArgument;
  if (locations == nullptr && locationCount > 1) return nuqErrNullPointer;
  if (NuqStatus status =
          knownBorder(borderType, nuqBorderReplicate, nuqBorderMirror, nuqBorderConstant)) {
    return status;
  }
  // Only the part of the region that whole strides reach is used. The border starts there.
  const auto reached = [&](int64_t size) {
    return size - (size - spec.blockSize) % spec.blockStride;
  };
  const Region used(reached(region.width), reached(region.height));
  BufferAreas areas(buffer);
  const Votes votes(areas, used);
  voteAll<layout, T>(src, used, {layout, borderType, borderValue}, spec.binCount, votes);
  Window previous{};
  for (int32_t i = 0; i < locationCount; ++i) {
    const NuqPoint place = locations == nullptr ? NuqPoint{0, 0} : loadElement(locations + i);
    if (place.x < 0 || place.y < 0 || place.x > used.width - windowWidth ||
        place.y > used.height - windowHeight) {
      continue;
    }
    const Window window = {place, dst};
    describeWindow(spec, weightsIn(memory), votes, window, previous);
    previous = window;
    dst += spec.descriptorLength().value();
  }
  return nuqOk;
}

}  // namespace
}  // namespace nuqi

using namespace nuqi;

NuqStatus nuqiHOGGetSize(const NuqHogConfig* config, int32_t* specSize) {
  if (NuqStatus status = notNull(specSize, config)) return status;
  if (NuqStatus status = checkConfig(*config)) return status;
  *specSize = 16 * config->blockSize * config->blockSize + Spec::reportedHeaderBytes;
  return nuqOk;
}

NuqStatus nuqiHOGInit(const NuqHogConfig* config, void* spec) {
  if (NuqStatus status = notNull(config, spec)) return status;
  if (NuqStatus status = checkConfig(*config)) return status;
  const Spec header{*config, Spec::specId};
  const int32_t last = header.blockSize - 1;
  __m128* weights = weightsIn(spec);
  for (int32_t y = 0; y <= last; ++y) {
    for (int32_t x = 0; x <= last; ++x) {
      const __m128 weight = {weightOf(header, x, y), weightOf(header, x, last - y),
                             weightOf(header, last - x, y), weightOf(header, last - x, last - y)};
      storeElement(weights++, weight);
    }
  }
  std::memcpy(spec, &header, sizeof header);
  return nuqOk;
}

NuqStatus nuqiHOGGetDescriptorSize(const void* spec, int32_t* descriptorSize) {
  if (NuqStatus status = notNull(spec, descriptorSize)) return status;
  Spec header;
  if (NuqStatus status = findSpec(spec, header)) return status;
  return reportSize(header.descriptorLength() * 4, descriptorSize);
}

NuqStatus nuqiHOGGetBufferSize(const void* spec, NuqSize roiSize, int32_t* bufferSize) {
  if (NuqStatus status = notNull(spec, bufferSize)) return status;
  Spec header;
  if (NuqStatus status = findSpec(spec, header)) return status;
  if (roiSize.width < header.windowSize.width || roiSize.height < header.windowSize.height) {
    return nuqErrSize;
  }
  BufferAreas areas;
  const Votes votes(areas, roiSize);
  return reportSize(areas.bytes(), bufferSize);
}

#define HOG(name, T, layout)                                                                   \
  NuqStatus nuqiHOG_##name##_##layout##R(                                                      \
      const T* src, int32_t srcStep, NuqSize roiSize, const NuqPoint* locations,               \
      int32_t locationCount, float* dst, const void* spec, NuqBorderType borderType,           \
      PerChannel<T, Layout::layout> borderValue, void* buffer) {                               \
    return describe<Layout::layout, T>({src, srcStep}, roiSize, locations, locationCount, dst, \
                                       spec, borderType, addressOf(borderValue), buffer);      \
  }
#define TYPE(name, T) \
  HOG(name, T, C1)    \
  HOG(name, T, C3)

TYPE(8u32f, uint8_t)
TYPE(16u32f, uint16_t)
TYPE(16s32f, int16_t)
TYPE(32f, float)
