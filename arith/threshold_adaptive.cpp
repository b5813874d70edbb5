// Pixels compared with the mean of their neighbourhood.
//
// One loop goes down the rows. It keeps the rows that the mask covers, with their borders, in the
// caller's buffer, and copies each one in before the destination's row there is written, so that a
// call in place sees unchanged pixels.
//
// Means are formed in one of two orders. Where a pixel lies within the rounding of its mean, the
// result depends on that order, so which one holds where is fixed: the rows-first order in regions
// at least 32 pixels wide, but for the pixels near the left and right edges, and in the inside of
// narrower regions that are changed in place.
#include <nuqi/threshold_adaptive.h>

#include <algorithm>
#include <cmath>
#include <limits>

#include "core/check.h"
#include "core/convert_loop.h"
#include "core/scalar_math.h"

namespace nuqi {
namespace {

// Registers hold this many floats.
constexpr int64_t block = 8;

template <typename Size>
constexpr Size padded(Size bytes) {
  return (bytes + 31) / 32 * 32;
}

struct Columns {
  int64_t begin, end;

  // With all of the first block, so that no block reaches beyond a padded row. The columns in front
  // get their own results afterwards.
  Columns withWholeBlock() const { return {begin / block * block, end}; }
};

struct Call {
  Image<const uint8_t> src;
  Image<uint8_t> dst;
  Region region;
  int64_t mask;  // pixels a side
  float delta;
  uint8_t valueAbove, valueElse;
  NuqBorderType borderType;
  uint8_t borderValue;
  char* buffer;

  int64_t radius() const { return mask / 2; }
  bool isInPlace() const { return src.pixels == dst.pixels && src.step == dst.step; }
  bool isWide() const { return region.width >= 32; }

  // How far from a side the mask reaches pixels that must be made.
  int64_t marginAt(NuqBorderInMemory side) const { return (borderType & side) != 0 ? 0 : radius(); }
  int64_t firstInside() const { return marginAt(nuqBorderInMemoryTop); }
  int64_t firstBelow() const { return region.height - marginAt(nuqBorderInMemoryBottom); }

  bool hasRowsFirst() const {
    const bool isCovered = mask > region.width || mask > region.height;
    return (isWide() || isInPlace()) &&
           (!isCovered || (borderType & nuqBorderInMemoryAll) == nuqBorderInMemoryAll);
  }

  // The columns of a row where means are formed rows first.
  Columns rowsFirstAt(int64_t y) const {
    if (!hasRowsFirst()) return {0, 0};
    if (y >= firstInside() && y < firstBelow()) {
      return {marginAt(nuqBorderInMemoryLeft), region.width - marginAt(nuqBorderInMemoryRight)};
    }
    return {0, isWide() ? region.width : 0};
  }
};

// The rows that the mask covers, from top to bottom. Each has the region's pixels and a radius more
// on both sides, and after them room for one 32-bit sum per column of the region.
class Window {
 public:
  Window(const Call& call, bool hasSums)
      : call_(call),
        sums_(padded(call.region.width + call.mask - 1)),
        table_(call.buffer + call.mask * (sums_ + (hasSums ? padded(4 * call.region.width) : 0))) {
    const int64_t rowBytes = (table_ - call.buffer) / call.mask;
    for (int64_t i = 0; i < call.mask; ++i) place(i, call.buffer + i * rowBytes);
  }

  const uint8_t* pixels(int64_t i) const { return reinterpret_cast<const uint8_t*>(row(i)); }
  char* sums(int64_t i) const { return row(i) + sums_; }

  // The buffer behind the rows.
  char* end() const { return table_ + call_.mask * sizeof(char*); }

  // Moves the window down: the region's row y replaces the topmost one.
  void enter(int64_t y) {
    char* const entering = row(0);
    std::memmove(table_, table_ + sizeof(char*), (call_.mask - 1) * sizeof(char*));
    place(call_.mask - 1, entering);
    copyRow(y, entering);
  }

 private:
  // A row with its borders. Called for every row of small images, too, this has to be quicker than
  // the general copy of borders.
  void copyRow(int64_t y, char* row) const {
    const int64_t radius = call_.radius(), bytes = call_.region.width + 2 * radius;
    const int64_t left = call_.marginAt(nuqBorderInMemoryLeft);
    const int64_t right = call_.marginAt(nuqBorderInMemoryRight);
    const int64_t nearest =
        std::clamp(y, call_.firstInside() - radius, call_.firstBelow() + radius - 1);
    const bool isConstant = (call_.borderType & ~nuqBorderInMemoryAll) == nuqBorderConstant;
    if (isConstant && nearest != y) {
      std::memset(row, call_.borderValue, bytes);
      return;
    }
    char* const end = row + bytes - right;
    std::memcpy(row + left, call_.src.row(nearest) + left - radius, bytes - left - right);
    std::memset(row, isConstant ? call_.borderValue : row[left], left);
    std::memset(end, isConstant ? call_.borderValue : end[-1], right);
  }

  // The table of rows may lie at any address.
  char* row(int64_t i) const { return loadElement(reinterpret_cast<char* const*>(table_) + i); }
  void place(int64_t i, char* row) { storeElement(reinterpret_cast<char**>(table_) + i, row); }

  const Call& call_;
  int64_t sums_;
  char* table_;
};

// Pixels as lanes, as many as fit a register.
template <typename T>
NUQI_INLINE Register<T> loadPixels(const uint8_t* pixels) {
  return lanes::widen<T, uint8_t>(lanes::load<Register<T>::count>(pixels));
}

// Writes the results of a row's columns; isAbove gives the masks of the lanes from a column on.
template <typename IsAbove>
NUQI_INLINE void writeResults(const Call& call, int64_t y, Columns columns, IsAbove isAbove) {
  constexpr int count = decltype(isAbove(0))::count;
  const auto valueAbove = Register<uint8_t>::repeat(call.valueAbove);
  const auto valueElse = Register<uint8_t>::repeat(call.valueElse);
  uint8_t* const dst = call.dst.row(y);
  for (int64_t x = columns.begin; x < columns.end; x += count) {
    const __m256i results = select(valueElse, valueAbove, lanes::narrow<int8_t>(isAbove(x))).bits;
    if (x + count <= columns.end) {
      lanes::store<count>(dst + x, results);
    } else {
      std::memcpy(dst + x, &results, columns.end - x);
    }
  }
}

// Plain means: the largest masks whose sums, less delta, fit 16 and 32 bits.
constexpr int64_t largest16BitMask = 7, largest32BitMask = 2051;

// The last element of each half, or of the register, in all places.
template <typename T>
NUQI_INLINE Register<T> repeatLastOfHalves(__m256i elements) {
  return {_mm256_shuffle_epi8(
      elements, sizeof(T) == 2 ? _mm256_set1_epi16(0x0F0E) : _mm256_set1_epi32(0x0F0E0D0C))};
}
template <typename T>
NUQI_INLINE Register<T> repeatLast(Register<T> elements) {
  return repeatLastOfHalves<T>(_mm256_permute4x64_epi64(elements.bits, 0xFF));
}

// Each element with all in front of it added.
template <typename T>
NUQI_INLINE Register<T> accumulate(Register<T> a) {
  if constexpr (sizeof(T) == 2) a = a + Register<T>{_mm256_slli_si256(a.bits, 2)};
  a = a + Register<T>{_mm256_slli_si256(a.bits, 4)};
  a = a + Register<T>{_mm256_slli_si256(a.bits, 8)};
  return a + repeatLastOfHalves<T>(_mm256_permute2x128_si256(a.bits, a.bits, 0x08));
}

// Sums of as many neighbours as the mask is wide, for each column of a bordered row.
template <typename T>
void sumNeighbours(const uint8_t* pixels, int64_t mask, int64_t width, char* sums) {
  T first = 0;
  for (int64_t i = 0; i < mask - 1; ++i) first = static_cast<T>(first + pixels[i]);
  // The sum at the column in front, without the pixel that leaves there.
  auto kept = Register<T>::repeat(first);
  for (int64_t x = 0; x < width; x += Register<T>::count) {
    const auto leaving = loadPixels<T>(pixels + x);
    const auto change = accumulate(loadPixels<T>(pixels + x + mask - 1) - leaving);
    (kept + change + leaving).store(sums + x * sizeof(T));
    kept = kept + repeatLast(change);
  }
}

// The sums of whole neighbourhoods, less delta, for some columns of a row. As the window moves
// down, the topmost row's sums are taken off and the next row's are added. Totals are exact
// integers, or floats that keep the rounding of each step.
template <typename T>
class Totals {
 public:
  Totals(const Call& call, const Window& window, char* memory)
      : call_(call), window_(window), memory_(memory) {
    const float area = static_cast<float>(call.mask * call.mask);
    const float offset = call.delta * area;
    area_ = repeat(area);
    first_ = repeat(isExact ? -std::ceil(offset) : -offset);
  }

  // The sums of all rows but the last.
  void start(Columns columns) {
    for (int64_t x = columns.begin; x < columns.end; x += count) {
      Register<T> total = first_;
      for (int64_t i = 0; i < call_.mask - 1; ++i) total = total + sumsAt(i, x);
      total.store(at(x));
    }
  }
  void dropFirstRow(Columns columns) {
    for (int64_t x = columns.begin; x < columns.end; x += count) {
      (Register<T>::load(at(x)) - sumsAt(0, x)).store(at(x));
    }
  }
  void addLastRow(Columns columns, int64_t y) {
    const uint8_t* const pixels = window_.pixels(call_.radius()) + call_.radius();
    writeResults(call_, y, columns, [&](int64_t x) NUQI_INLINE_LAMBDA {
      const auto total = Register<T>::load(at(x)) + sumsAt(call_.mask - 1, x);
      total.store(at(x));
      return isAbove(loadPixels<T>(pixels + x), total);
    });
  }

 private:
  static constexpr bool isExact = std::is_integral_v<T>;
  static constexpr int count = Register<T>::count;
  using Sum = std::conditional_t<isExact, T, int32_t>;

  static Register<T> repeat(float value) {
    if constexpr (!isExact) return Register<T>::repeat(value);
    const __m256i integers = _mm256_cvtps_epi32(_mm256_set1_ps(value));
    return {sizeof(T) == 2 ? _mm256_packs_epi32(integers, integers) : integers};
  }
  NUQI_INLINE Register<Sum> isAbove(Register<T> pixels, Register<T> total) const {
    if constexpr (!isExact) {
      const __m256 scaled = _mm256_mul_ps(pixels.floats(), area_.floats());
      return {_mm256_castps_si256(_mm256_cmp_ps(scaled, total.floats(), _CMP_GT_OQ))};
    } else if constexpr (sizeof(T) == 2) {
      return {_mm256_cmpgt_epi16(_mm256_mullo_epi16(pixels.bits, area_.bits), total.bits)};
    } else {
      return {_mm256_cmpgt_epi32(_mm256_mullo_epi32(pixels.bits, area_.bits), total.bits)};
    }
  }

  NUQI_INLINE char* at(int64_t x) const { return memory_ + x * sizeof(T); }
  NUQI_INLINE Register<T> sumsAt(int64_t row, int64_t x) const {
    const auto sums = Register<Sum>::load(window_.sums(row) + x * sizeof(Sum));
    if constexpr (isExact)
      return sums;
    else
      return toRegister(_mm256_cvtepi32_ps(sums.bits));
  }

  const Call& call_;
  const Window& window_;
  char* memory_;
  Register<T> area_, first_;
};

// Sums are of type T. Where rows come first, totals may be rounded.
template <typename T>
void thresholdBox(const Call& call, bool isRounded) {
  const int64_t width = call.region.width, radius = call.radius();
  Window window(call, true);
  char* const exactTotals = window.end() + (isRounded ? padded(4 * width) : 0);
  Totals<float> rounded(call, window, window.end());
  // Registers at the end of the left columns must not reach into the totals of the right ones.
  Totals<T> left(call, window, exactTotals), right(call, window, exactTotals + sizeof(__m256i));

  const auto enter = [&](int64_t y) {
    window.enter(y);
    sumNeighbours<T>(window.pixels(call.mask - 1), call.mask, width, window.sums(call.mask - 1));
  };
  for (int64_t y = -radius; y < radius; ++y) enter(y);
  for (int64_t y = 0; y < call.region.height; ++y) {
    Columns inside = isRounded ? call.rowsFirstAt(y) : Columns{0, 0};
    if (call.mask > largest32BitMask) inside = {0, width};
    const auto forAllColumns = [&](auto step) {
      step(rounded, inside.withWholeBlock());
      step(left, Columns{0, inside.begin});
      step(right, Columns{inside.end, width});
    };
    const bool starts = y == 0 || y == call.firstInside() || y == call.firstBelow();
    if (!starts) {
      forAllColumns([](auto& totals, Columns columns) { totals.dropFirstRow(columns); });
    }
    enter(y + radius);
    if (starts) forAllColumns([](auto& totals, Columns columns) { totals.start(columns); });
    forAllColumns([&](auto& totals, Columns columns) { totals.addLastRow(columns, y); });
  }
}

void thresholdBox(const Call& call) {
  const bool isRounded = call.mask > largest32BitMask ||
                         (call.hasRowsFirst() && call.mask >= (call.isWide() ? 13 : 7));
  if (call.mask <= largest16BitMask && !isRounded) {
    thresholdBox<int16_t>(call, false);
  } else {
    thresholdBox<int32_t>(call, isRounded);
  }
}

// The spec of a Gaussian mask. It begins at the first multiple of 8 bytes behind the first byte of
// the caller's buffer, which tells the distance.
struct Spec {
  static constexpr int32_t idOfFamily = 0x4B61738E;

  int32_t id;
  int32_t dataType;
  int32_t numChannels;
  int32_t maskSize;
  float sigma;
  const float* weights;  // maskSize of them, the centre in the middle; they follow the record
};
static_assert(sizeof(Spec) == 32);

// Weights by their distance from the centre. Pixels and sums at the same distance are added before
// they are weighted.
class Weights {
 public:
  Weights(const float* weights, int64_t radius) : centre_(weights + radius), radius_(radius) {}

  NUQI_INLINE __m256 at(int64_t distance) const { return _mm256_set1_ps(centre_[-distance]); }

  template <typename PairAt>
  NUQI_INLINE __m256 addPairs(__m256 sum, PairAt pairAt) const {
    for (int64_t distance = radius_; distance > 0; --distance) {
      sum = _mm256_fmadd_ps(at(distance), pairAt(distance), sum);
    }
    return sum;
  }

 private:
  const float* centre_;
  int64_t radius_;
};

class GaussMeans {
 public:
  GaussMeans(const Call& call, const float* weights)
      : call_(call),
        radius_(call.radius()),
        allWeights_(weights),
        weights_(weights, call.radius()),
        delta_(_mm256_set1_ps(call.delta)),
        // Narrow regions weight every pixel by itself.
        hasPairs_(call.isWide() || radius_ <= 2),
        window_(call, call.hasRowsFirst()) {}

  void threshold() {
    for (int64_t y = -radius_; y < radius_; ++y) enter(y);
    for (int64_t y = 0; y < call_.region.height; ++y) {
      enter(y + radius_);
      const Columns inside = call_.rowsFirstAt(y);
      rowsFirst(y, inside.withWholeBlock());
      columnsFirst(y, {0, inside.begin});
      columnsFirst(y, {inside.end, call_.region.width});
    }
  }

 private:
  NUQI_INLINE static __m256 loadFloats(const char* floats) {
    return Register<float>::load(floats).floats();
  }
  NUQI_INLINE static __m256 pixelsAt(const uint8_t* pixels) {
    return loadPixels<float>(pixels).floats();
  }
  NUQI_INLINE static __m256 pairAt(const uint8_t* a, const uint8_t* b) {
    return _mm256_cvtepi32_ps((loadPixels<int32_t>(a) + loadPixels<int32_t>(b)).bits);
  }
  NUQI_INLINE Register<int32_t> isAbove(int64_t x, __m256 level) const {
    const __m256 pixels = pixelsAt(window_.pixels(radius_) + radius_ + x);
    return {_mm256_castps_si256(_mm256_cmp_ps(pixels, level, _CMP_GT_OQ))};
  }

  void enter(int64_t y) {
    window_.enter(y);
    if (!call_.hasRowsFirst()) return;
    const uint8_t* const pixels = window_.pixels(call_.mask - 1) + radius_;
    char* const sums = window_.sums(call_.mask - 1);
    for (int64_t x = 0; x < call_.region.width; x += block) {
      toRegister(rowMean(pixels + x)).store(sums + 4 * x);
    }
  }

  NUQI_INLINE __m256 rowMean(const uint8_t* pixels) const {
    const __m256 centre = pixelsAt(pixels);
    const auto pair = [=](int64_t distance) NUQI_INLINE_LAMBDA {
      return pairAt(pixels - distance, pixels + distance);
    };
    if (radius_ == 1) return weights_.addPairs(_mm256_mul_ps(weights_.at(0), centre), pair);
    if (radius_ == 2) {
      const __m256 inner =
          _mm256_fmadd_ps(weights_.at(0), centre, _mm256_mul_ps(weights_.at(1), pair(1)));
      return _mm256_fmadd_ps(weights_.at(2), pair(2), inner);
    }
    if (hasPairs_) {
      return _mm256_fmadd_ps(weights_.at(0), centre, weights_.addPairs(_mm256_setzero_ps(), pair));
    }
    return addSingly(_mm256_setzero_ps(), [=, this](int64_t i) NUQI_INLINE_LAMBDA {
      return pixelsAt(pixels - radius_ + i);
    });
  }

  template <typename ValueAt>
  NUQI_INLINE __m256 addSingly(__m256 sum, ValueAt valueAt) const {
    for (int64_t i = 0; i < call_.mask; ++i) {
      sum = _mm256_fmadd_ps(_mm256_set1_ps(allWeights_[i]), valueAt(i), sum);
    }
    return sum;
  }

  void rowsFirst(int64_t y, Columns columns) {
    writeResults(call_, y, columns, [&](int64_t x) NUQI_INLINE_LAMBDA {
      const auto meanAt = [&](int64_t row)
                              NUQI_INLINE_LAMBDA { return loadFloats(window_.sums(row) + 4 * x); };
      const auto pair = [&](int64_t distance) NUQI_INLINE_LAMBDA {
        return _mm256_add_ps(meanAt(radius_ - distance), meanAt(radius_ + distance));
      };
      const __m256 centre = meanAt(radius_);
      if (radius_ <= 2) {
        return isAbove(x, weights_.addPairs(_mm256_fmsub_ps(weights_.at(0), centre, delta_), pair));
      }
      if (hasPairs_) {
        const __m256 mean =
            _mm256_fmadd_ps(weights_.at(0), centre, weights_.addPairs(_mm256_setzero_ps(), pair));
        return isAbove(x, _mm256_sub_ps(mean, delta_));
      }
      return isAbove(x, addSingly(_mm256_sub_ps(_mm256_setzero_ps(), delta_), meanAt));
    });
  }

  void columnsFirst(int64_t y, Columns columns) {
    if (columns.begin >= columns.end) return;
    // The means of columns, from a radius to the left on. The last block of results reads some
    // more.
    char* const means = window_.end();
    for (int64_t x = columns.begin; x < columns.end + 2 * radius_ + block - 1; x += block) {
      const auto pixelsOf = [&](int64_t row) NUQI_INLINE_LAMBDA { return window_.pixels(row) + x; };
      const __m256 mean = weights_.addPairs(
          _mm256_mul_ps(weights_.at(0), pixelsAt(pixelsOf(radius_))),
          [&](int64_t distance) NUQI_INLINE_LAMBDA {
            return pairAt(pixelsOf(radius_ - distance), pixelsOf(radius_ + distance));
          });
      toRegister(mean).store(means + 4 * x);
    }
    writeResults(call_, y, columns, [&](int64_t x) NUQI_INLINE_LAMBDA {
      const char* const centre = means + 4 * (x + radius_);
      return isAbove(x,
                     weights_.addPairs(_mm256_fmsub_ps(weights_.at(0), loadFloats(centre), delta_),
                                       [=](int64_t distance) NUQI_INLINE_LAMBDA {
                                         return _mm256_add_ps(loadFloats(centre - 4 * distance),
                                                              loadFloats(centre + 4 * distance));
                                       }));
    });
  }

  const Call& call_;
  int64_t radius_;
  const float* allWeights_;
  Weights weights_;
  __m256 delta_;
  bool hasPairs_;
  Window window_;
};

NuqStatus checkMask(NuqSize mask) {
  return mask.width == mask.height && mask.width > 0 && mask.width % 2 == 1 ? nuqOk
                                                                            : nuqErrMaskSize;
}

NuqStatus checkBorder(NuqBorderType type) {
  const int32_t kind = type & 0xF;
  const bool isMade = kind == nuqBorderReplicate || kind == nuqBorderConstant;
  return type == nuqBorderInMemoryAll || (isMade && (type & ~0xFF) == 0) ? nuqOk : nuqErrBorderType;
}

NuqStatus checkImage(const Region& region, NuqSize mask, NuqDataType dataType,
                     int32_t numChannels) {
  return firstError(notEmpty(region), checkMask(mask),
                    dataType == nuqDataType8u ? nuqOk : nuqErrDataType,
                    numChannels == 1 ? nuqOk : nuqErrChannelCount);
}

// The work buffer's size in bytes; in 128 bits, since sizes beyond 31 bits are refused.
__int128 bufferSizeFor(const Region& region, int64_t mask) {
  const __int128 width = region.width, height = region.height, radius = mask / 2;
  const __int128 work =
      padded(padded(width + mask - 1) * mask + padded(4 * width) * (mask + 1) + 8 * mask);
  if (mask > width || mask > height) {
    return padded((width + mask - 1) * (height + mask - 1)) + work;
  }
  return 2 * padded(radius * width) + 2 * padded(radius * height) +
         padded(3 * radius * (std::max(width, height) + 2 * radius)) + work;
}

NuqStatus checkBufferSize(const Region& region, int64_t mask) {
  return bufferSizeFor(region, mask) > std::numeric_limits<int32_t>::max() ? nuqErrSizeOverflow
                                                                           : nuqOk;
}

// Calls without weights take the plain mean.
NuqStatus threshold(const Call& call, const float* weights = nullptr) {
  // No mean is below 0 or above 255, and that of one pixel is the pixel itself.
  const bool areAllAbove = call.delta > 255 || (call.mask == 1 && call.delta > 0);
  const bool isNoneAbove = call.mask == 1 || !(call.delta > -255);
  if (areAllAbove || isNoneAbove) {
    const auto value = Register<uint8_t>::repeat(areAllAbove ? call.valueAbove : call.valueElse);
    mapPixels<Layout::C1>(call.dst, call.region, [=] { return value; });
    return nuqOk;
  }
  if (NuqStatus status = firstError(checkBufferSize(call.region, call.mask),
                                    positiveSteps(call.src.step, call.dst.step))) {
    return status;
  }
  if (weights == nullptr) {
    thresholdBox(call);
  } else {
    GaussMeans(call, weights).threshold();
  }
  return nuqOk;
}

const Spec* findSpec(const uint8_t* buffer) {
  if (*buffer < 1 || *buffer > 8) return nullptr;
  const auto* const spec = reinterpret_cast<const Spec*>(buffer + *buffer);
  const bool isOurs = spec->id == Spec::idOfFamily && spec->dataType == nuqDataType8u &&
                      spec->numChannels == 1 && spec->maskSize > 0 && spec->maskSize % 2 == 1 &&
                      spec->weights != nullptr;
  return isOurs ? spec : nullptr;
}

}  // namespace
}  // namespace nuqi

using namespace nuqi;

NuqStatus nuqiThresholdAdaptiveBoxGetBufferSize(NuqSize size, NuqSize maskSize,
                                                NuqDataType dataType, int32_t numChannels,
                                                int32_t* bufferSize) {
  if (NuqStatus status =
          firstError(notNull(bufferSize), checkImage(size, maskSize, dataType, numChannels))) {
    return status;
  }
  if (NuqStatus status = checkBufferSize(size, maskSize.width)) return status;
  *bufferSize = static_cast<int32_t>(bufferSizeFor(size, maskSize.width));
  return nuqOk;
}

NuqStatus nuqiThresholdAdaptiveGaussGetBufferSize(NuqSize size, NuqSize maskSize,
                                                  NuqDataType dataType, int32_t numChannels,
                                                  int32_t* specSize, int32_t* bufferSize) {
  if (specSize == nullptr) return nuqErrNullPointer;
  if (NuqStatus status = nuqiThresholdAdaptiveBoxGetBufferSize(size, maskSize, dataType,
                                                               numChannels, bufferSize)) {
    return status;
  }
  // Up to 8 bytes lie in front of the record.
  *specSize = static_cast<int32_t>(8 + sizeof(Spec) + sizeof(float) * maskSize.width);
  return nuqOk;
}

NuqStatus nuqiThresholdAdaptiveGaussInit(NuqSize size, NuqSize maskSize, NuqDataType dataType,
                                         int32_t numChannels, float sigma, uint8_t* spec) {
  if (NuqStatus status =
          firstError(notNull(spec), checkImage(size, maskSize, dataType, numChannels))) {
    return status;
  }
  const int32_t mask = maskSize.width, radius = mask / 2;
  if (sigma <= 0) sigma = std::fma(0.3f, static_cast<float>(mask - 1) * 0.5f - 1, 0.8f);

  *spec = static_cast<uint8_t>(8 - reinterpret_cast<uintptr_t>(spec) % 8);
  auto* const record = reinterpret_cast<Spec*>(spec + *spec);
  auto* const weights = reinterpret_cast<float*>(record + 1);
  *record = {Spec::idOfFamily, nuqDataType8u, 1, mask, sigma, weights};

  float sum = 0;
  for (int32_t i = 0; i < mask; ++i) {
    const float distance = static_cast<float>(i - radius);
    // The centre doesn't depend on sigma, whose square may be 0.
    weights[i] =
        i == radius ? 1 : ownScalarExp_32f(-(distance * distance) / (sigma * (sigma + sigma)));
    sum += weights[i];
  }
  const float scale = 1 / sum;
  for (int32_t i = 0; i < mask; ++i) weights[i] *= scale;
  return nuqOk;
}

NuqStatus nuqiThresholdAdaptiveBox_8u_C1R(const uint8_t* src, int32_t srcStep, uint8_t* dst,
                                          int32_t dstStep, NuqSize size, NuqSize maskSize,
                                          float delta, uint8_t valGT, uint8_t valLE,
                                          NuqBorderType borderType, uint8_t borderValue,
                                          uint8_t* buffer) {
  if (NuqStatus status = firstError(notNull(src, dst, buffer), notEmpty(size), checkMask(maskSize),
                                    checkBorder(borderType))) {
    return status;
  }
  return threshold({{src, srcStep},
                    {dst, dstStep},
                    size,
                    maskSize.width,
                    delta,
                    valGT,
                    valLE,
                    borderType,
                    borderValue,
                    reinterpret_cast<char*>(buffer)});
}

NuqStatus nuqiThresholdAdaptiveBox_8u_C1IR(uint8_t* srcDst, int32_t srcDstStep, NuqSize size,
                                           NuqSize maskSize, float delta, uint8_t valGT,
                                           uint8_t valLE, NuqBorderType borderType,
                                           uint8_t borderValue, uint8_t* buffer) {
  return nuqiThresholdAdaptiveBox_8u_C1R(srcDst, srcDstStep, srcDst, srcDstStep, size, maskSize,
                                         delta, valGT, valLE, borderType, borderValue, buffer);
}

NuqStatus nuqiThresholdAdaptiveGauss_8u_C1R(const uint8_t* src, int32_t srcStep, uint8_t* dst,
                                            int32_t dstStep, NuqSize size, float delta,
                                            uint8_t valGT, uint8_t valLE, NuqBorderType borderType,
                                            uint8_t borderValue, const uint8_t* spec,
                                            uint8_t* buffer) {
  if (NuqStatus status =
          firstError(notNull(src, dst, spec, buffer), notEmpty(size), checkBorder(borderType))) {
    return status;
  }
  const Spec* const record = findSpec(spec);
  if (record == nullptr) return nuqErrSpecMismatch;
  return threshold({{src, srcStep},
                    {dst, dstStep},
                    size,
                    record->maskSize,
                    delta,
                    valGT,
                    valLE,
                    borderType,
                    borderValue,
                    reinterpret_cast<char*>(buffer)},
                   record->weights);
}

NuqStatus nuqiThresholdAdaptiveGauss_8u_C1IR(uint8_t* srcDst, int32_t srcDstStep, NuqSize size,
                                             float delta, uint8_t valGT, uint8_t valLE,
                                             NuqBorderType borderType, uint8_t borderValue,
                                             const uint8_t* spec, uint8_t* buffer) {
  return nuqiThresholdAdaptiveGauss_8u_C1R(srcDst, srcDstStep, srcDst, srcDstStep, size, delta,
                                           valGT, valLE, borderType, borderValue, spec, buffer);
}
