// Maximum and minimum filters. Each source row is reduced once along the row, into a ring buffer
// with as many rows as the mask has. The rows of the ring buffer are then reduced to a row of
// results.
//
// Under large masks, running extrema are used in both directions, so the run time hardly depends on
// the mask size.
//
// If two floats are equal, or if either is a NaN, the later one is kept. This makes the order of
// comparisons part of the result: along a row from left to right, then through the ring buffer from
// its first slot on, starting anew in every part of the region. The order doesn't matter for
// integers, or for floats without negative zeros and NaNs: under 3 x 3 masks, these are reduced in
// registers, two rows of results at a time.
#include <nuqi/extremum.h>

#include <bit>
#include <utility>

#include "core/register_window.h"
#include "data/copy.h"
#include "filter/extremum_nans.h"
#include "filter/parts.h"
#include "filter/work_bytes.h"
#include "frame/alias.h"

namespace nuqi {
namespace {

struct Largest {
  // The neutral value, which any other value replaces.
  template <typename T>
  static constexpr T neutral = std::is_integral_v<T> ? std::numeric_limits<T>::min()
                                                     : -std::numeric_limits<T>::infinity();
  template <typename T>
  NUQI_INLINE Register<T> operator()(Register<T> a, Register<T> b) const {
    return maximum(a, b);
  }
  static float of(float a, float b) { return a > b ? a : b; }
};
struct Smallest {
  template <typename T>
  static constexpr T neutral = std::is_integral_v<T> ? std::numeric_limits<T>::max()
                                                     : std::numeric_limits<T>::infinity();
  template <typename T>
  NUQI_INLINE Register<T> operator()(Register<T> a, Register<T> b) const {
    return minimum(a, b);
  }
  static float of(float a, float b) { return a < b ? a : b; }
};

// Reduces equally spaced rows element by element, from the first to the last. The result may
// overwrite the first row if the others start behind it. For common numbers of rows, fixedCount
// lets the compiler unroll the loop.
template <typename T, typename Extreme, int64_t fixedCount>
void foldRows(char* dst, int64_t bytes, const char* first, int64_t distance, int64_t anyCount) {
  const int64_t count = fixedCount > 0 ? fixedCount : anyCount;
  const auto fold = [=](auto load) NUQI_INLINE_LAMBDA {
    Register<T> extreme = load(first);
    for (int64_t i = 1; i < count; ++i) extreme = Extreme()(extreme, load(first + i * distance));
    return extreme;
  };
  const auto at = [=](int64_t byte) NUQI_INLINE_LAMBDA {
    return fold([=](const char* row) NUQI_INLINE_LAMBDA { return Register<T>::load(row + byte); });
  };
  if (bytes < 32) {
    const auto load = [=](const char* row) { return Register<T>{rows::loadShort(row, bytes)}; };
    rows::storeShort(dst, bytes, fold(load).bits);
    return;
  }
  const Register<T> last = at(bytes - 32);
#pragma GCC unroll 4
  for (int64_t byte = 0; byte + 32 < bytes; byte += 32) at(byte).store(dst + byte);
  last.store(dst + bytes - 32);
}

template <typename T, typename Extreme>
void fold(char* dst, int64_t bytes, const char* first, int64_t distance, int64_t count) {
  constexpr decltype(&fold<T, Extreme>) byCount[] = {
      foldRows<T, Extreme, 0>, foldRows<T, Extreme, 1>, foldRows<T, Extreme, 2>,
      foldRows<T, Extreme, 3>, foldRows<T, Extreme, 4>, foldRows<T, Extreme, 5>};
  byCount[count < 6 ? count : 0](dst, bytes, first, distance, count);
}

// Two adjacent rows of results under a 3 x 3 mask, at least 32 bytes long.
struct RowPair {
  const char* rows[4];  // source rows, starting above the first result
  char* results[2];
  int64_t bytes;
  bool hasLeft, hasRight;  // whether the neighbours are in memory
};

// Reduces columns first, since those of both results share two rows, and then neighbouring columns.
// Pixels that a border would repeat are under the mask anyway, so the neutral value takes their
// place.
template <typename T, typename Extreme, int pixel>
void filterPair(const RowPair& pair) {
  using V = Register<T>;
  struct Columns {
    V upper, lower;
  };
  const Extreme extreme;
  const auto at = [&](int64_t x) NUQI_INLINE_LAMBDA {
    const auto load = [&](int y) NUQI_INLINE_LAMBDA { return V::load(pair.rows[y] + x); };
    const V shared = extreme(load(1), load(2));
    return Columns{extreme(shared, load(0)), extreme(shared, load(3))};
  };
  // The columns one pixel to the left or to the right of `here`.
  const auto toLeft = [](const Columns& before, const Columns& here) NUQI_INLINE_LAMBDA {
    return Columns{windowAt<32 - pixel>(before.upper, here.upper),
                   windowAt<32 - pixel>(before.lower, here.lower)};
  };
  const auto toRight = [](const Columns& here, const Columns& after) NUQI_INLINE_LAMBDA {
    return Columns{
        windowAt<pixel>(here.upper, after.upper), windowAt<pixel>(here.lower, after.lower)};
  };
  const auto store = [&](int64_t x, const Columns& left, const Columns& here,
                         const Columns& right) NUQI_INLINE_LAMBDA {
    extreme(extreme(left.upper, right.upper), here.upper).store(pair.results[0] + x);
    extreme(extreme(left.lower, right.lower), here.lower).store(pair.results[1] + x);
  };

  const V neutral = V::repeat(Extreme::template neutral<T>);
  const Columns outside = {neutral, neutral};
  const int64_t last = pair.bytes - 32;
  Columns here = at(0);
  Columns left = pair.hasLeft ? at(-pixel) : toLeft(outside, here);
  int64_t x = 0;
  for (; x <= last - 32; x += 32) {
    const Columns next = at(x + 32);
    store(x, left, here, toRight(here, next));
    left = toLeft(here, next);
    here = next;
  }
  if (x < last) {
    // Results that lack their right neighbour here are overwritten with the last register.
    store(x, left, here, x + pixel <= last ? at(x + pixel) : toRight(here, outside));
    here = at(last);
    left = at(last - pixel);
  }
  store(last, left, here, pair.hasRight ? at(last + pixel) : toRight(here, outside));
}

// The loops for one pixel type, with either the maximum or the minimum. Their callers are the same
// for both.
struct Folds {
  void (*fold)(char* dst, int64_t bytes, const char* first, int64_t distance, int64_t count);
  void (*filterPair[3])(const RowPair&);  // with 1, 3 and 4 channels
  // For floats only.
  void (*fixRowWithNaNs)(float* extremes, const float* row, int64_t count, int64_t pixel,
                         int64_t maskWidth);
  void (*joinRanges)(float* dst, int64_t count, const float* first, const float* second,
                     const float* lastNaNs, int64_t beginOfSecond);
};
template <typename T, typename Extreme>
constexpr Folds foldsOf = {
    fold<T, Extreme>,
    {filterPair<T, Extreme, sizeof(T)>, filterPair<T, Extreme, 3 * sizeof(T)>,
     filterPair<T, Extreme, 4 * sizeof(T)>},
    std::is_same_v<T, float> ? fixRowWithNaNs<Extreme> : nullptr,
    std::is_same_v<T, float> ? joinRanges<Extreme> : nullptr};

// Under wider or higher masks, running extrema are used if they are faster.
constexpr int64_t largestFolded = 5;

// The areas of the work buffer: a source row with its borders, the ring buffer, and a row for
// running extrema. Masks one row high need only the source row.
struct Areas {
  char* row;
  char* ring;
  char* running;
  char* lastNaNs;  // see findLastNaNs
  int64_t ringStep;

  Areas(BufferAreas& areas, int64_t pixelBytes, bool isFloat, const Region& region,
        const Mask& mask)
      : ringStep(ByteCount(region.width * pixelBytes).roundedUp(32).value()) {
    row = areas.take<char>((region.width + mask.width - 1) * pixelBytes, 32);
    ring = mask.height == 1 ? row : areas.take<char>(ByteCount(mask.height) * ringStep, 32);
    running = mask.height > largestFolded ? areas.take<char>(ringStep, 32) : nullptr;
    lastNaNs = isFloat && mask.height > largestFolded ? areas.take<char>(ringStep, 32) : nullptr;
  }
};

template <typename T>
class ExtremumFilter {
 public:
  ExtremumFilter(const Folds& folds, Layout layout, Image<const T> src, Image<T> dst,
                 const Region& region, const Mask& mask, const Border<T>& border,
                 BufferAreas buffer)
      : folds_(folds),
        layout_(layout),
        pixelBytes_(elementsOf(layout) * int64_t{sizeof(T)}),
        src_(src),
        dst_(dst),
        region_(region),
        mask_(mask),
        border_(border),
        areas_(buffer, pixelBytes_, std::is_same_v<T, float>, region, mask) {}

  void run() {
    const int64_t done = canFilterPairs() ? filterPairs() : 0;
    if (done == region_.height) return;
    if constexpr (std::is_integral_v<T>) {
      filter({{0, 0, region_.width, region_.height}, !isAllInMemory(border_.type)}, 0);
    } else {
      const parts::Parts parts(region_, mask_, border_.type, {.widensMirroredEdges = false});
      for (int i = 0; i < parts.count; ++i) filter(parts.all[i], done);
    }
  }

 private:
  void fold(char* dst, int64_t bytes, const char* first, int64_t distance, int64_t count) {
    folds_.fold(dst, bytes, first, distance, count);
  }

  // Whether filterPairs can be used: under 3 x 3 masks, but not in place or with a constant border.
  bool canFilterPairs() const {
    const int64_t bytes = region_.width * pixelBytes_;
    return mask_.width == 3 && mask_.height == 3 && (bytes == 32 || bytes >= 32 + pixelBytes_) &&
           src_.pixels != dst_.pixels && kindOf(border_.type) != nuqBorderConstant;
  }

  // Computes results under 3 x 3 masks straight from the image, two rows at a time. Returns the
  // number of finished rows: it stops where the order of comparisons matters.
  int64_t filterPairs() {
    const int64_t height = region_.height;
    const BorderedRows<T> source(
        layout_, src_, region_, border_, {0, -1, region_.width, height + 2});
    const auto rowAt = [&](int64_t y) {
      return reinterpret_cast<const char*>(src_.row(source.repeatedRow(y)));
    };
    const auto isInMemory = [&](NuqBorderInMemory side) { return (border_.type & side) != 0; };
    const bool hasLeft = isInMemory(nuqBorderInMemoryLeft);
    const bool hasRight = isInMemory(nuqBorderInMemoryRight);
    [[maybe_unused]] const auto dependsOnOrderIn = [&](int64_t y) {
      return dependsOnOrder(reinterpret_cast<const float*>(rowAt(y) - hasLeft * pixelBytes_),
                            (region_.width + hasLeft + hasRight) * elementsOf(layout_));
    };
    if constexpr (std::is_same_v<T, float>) {
      if (dependsOnOrderIn(-1) || dependsOnOrderIn(0)) return 0;
    }
    const bool hasAlpha = layout_ == Layout::AC4;
    const auto filterPair = folds_.filterPair[std::max(elementsOf(layout_) - 2, 0)];
    for (int64_t y = 0; y < height; y += 2) {
      // The last row may be both rows of a pair.
      const int64_t lower = std::min(y + 1, height - 1);
      if constexpr (std::is_same_v<T, float>) {
        if (dependsOnOrderIn(y + 1) || (lower > y && dependsOnOrderIn(y + 2))) return y;
      }
      const auto resultsAt = [&](int64_t row) {
        return hasAlpha ? areas_.ring + (row - y) * areas_.ringStep
                        : reinterpret_cast<char*>(dst_.row(row));
      };
      filterPair({{rowAt(y - 1), rowAt(y), rowAt(y + 1), rowAt(lower == y ? y - 1 : y + 2)},
                  {resultsAt(y), resultsAt(lower)},
                  region_.width * pixelBytes_,
                  hasLeft,
                  hasRight});
      if (hasAlpha) {
        copyColours<T>({reinterpret_cast<const T*>(areas_.ring), areas_.ringStep},
                       {dst_.row(y), dst_.step}, {region_.width, lower + 1 - y});
      }
    }
    return height;
  }

  // Under a mask two pixels wide or high, a mirrored border shows the region's last two pixels in
  // reverse. They are compared in the order in which they lie in the image.
  bool isReversedPair(int64_t begin, int64_t size, int64_t maskSize, NuqBorderInMemory end) const {
    return (border_.type & end) == 0 && maskSize == 2 && size > 1 && begin == size - 1 &&
           kindOf(border_.type) == nuqBorderMirror;
  }

  // Filters one part of the region. Results above firstRow are already finished.
  void filter(const parts::Part& part, int64_t firstRow) {
    const NuqRectL& place = part.place;
    const int64_t height = mask_.height;
    chooseMethods(place.width, place.height);
    const NuqRectL windows = {place.x - mask_.left, place.y - mask_.top,
                              place.width + mask_.width - 1, place.height + height - 1};
    const BorderedRows<T> source(layout_, src_, region_, border_, windows);
    const bool reversesColumns =
        isReversedPair(place.x, region_.width, mask_.width, nuqBorderInMemoryRight);
    // The slot of the ring buffer that the next row enters. A reversed pair fills the second slot
    // first.
    int64_t entering = isReversedPair(place.y, region_.height, height, nuqBorderInMemoryBottom);
    // Whole cycles of the ring buffer are skipped, so that each row enters the same slot as without
    // skipping.
    const int64_t skipped = std::max<int64_t>(firstRow - place.y, 0) / height * height;
    const bool needsRing = height > 1 || layout_ == Layout::AC4 || src_.pixels == dst_.pixels;
    for (int64_t i = skipped; i < windows.height; ++i) {
      const int64_t y = windows.y + i, result = place.y + i - (height - 1);
      // A source row. It is copied if the border generates some of its pixels.
      const auto row = [&] {
        T* const copy = reinterpret_cast<T*>(areas_.row);
        if (part.needsBorder) source.copy(y, copy);
        return part.needsBorder ? copy : src_.row(y) + windows.x * elementsOf(layout_);
      };
      T* const results = dst_.row(result) + place.x * elementsOf(layout_);
      char* const reduced =
          needsRing ? areas_.ring + entering * areas_.ringStep : reinterpret_cast<char*>(results);
      reduceRow(row, reduced, place.width, reversesColumns);
      if (!needsRing) continue;
      if (runsDown_) updateRunning(entering, place.width * pixelBytes_);
      if (result >= place.y + skipped) store(results, entering, place.width);
      if (++entering == height) entering = 0;
    }
  }

  // Estimates run times, in registers that fold loads. A step of running extrema takes 1.5 times as
  // long per register, plus a constant cost of ten registers.
  void chooseMethods(int64_t width, int64_t height) {
    const int64_t registers = (width * pixelBytes_ + 31) / 32, step = registers * 3 / 2 + 10;
    const int64_t steps = 64 - std::countl_zero(static_cast<uint64_t>(mask_.width - 1));
    runsAcross_ = mask_.width > largestFolded && steps * step < mask_.width * registers;
    // Three steps per source row.
    runsDown_ = mask_.height > largestFolded &&
                3 * (height + mask_.height - 1) * step < height * mask_.height * registers;
  }

  static float* floatsAt(char* place) { return reinterpret_cast<float*>(place); }

  // Reduces a source row along the row.
  template <typename Row>
  void reduceRow(Row row, char* reduced, int64_t width, bool isReversed) {
    const T* const pixels = row();
    const auto* const first = reinterpret_cast<const char*>(pixels);
    const int64_t bytes = width * pixelBytes_;
    if constexpr (std::is_same_v<T, float>) {
      const int64_t elements = elementsOf(layout_);
      const bool hasNaNs =
          (runsAcross_ || runsDown_) && hasNaN(pixels, (width + mask_.width - 1) * elements);
      newRowsHaveNaNs_ |= hasNaNs;
      if (runsAcross_ && hasNaNs) {
        // This is usually faster, and under masks one row high the work buffer has no room for a
        // second row.
        if (mask_.width < 20 || mask_.height == 1) {
          return fold(reduced, bytes, first, pixelBytes_, mask_.width);
        }
        reduceUnderLarge(reduced, width, first);
        // row() copies the source row again, since reduceUnderLarge has overwritten the copy.
        return folds_.fixRowWithNaNs(
            floatsAt(reduced), row(), width * elements, elements, mask_.width);
      }
    }
    if (isReversed) return fold(reduced, bytes, first + pixelBytes_, -pixelBytes_, 2);
    if (runsAcross_) return reduceUnderLarge(reduced, width, first);
    fold(reduced, bytes, first, pixelBytes_, mask_.width);
  }

  // The same for wide masks. Each step doubles the number of pixels covered, until two overlapping
  // extrema cover the mask.
  void reduceUnderLarge(char* reduced, int64_t width, const char* first) {
    char* const row = areas_.row;
    const int64_t maskWidth = mask_.width;
    int64_t covered = 1;
    for (; 2 * covered < maskWidth; covered *= 2) {
      const int64_t rest = width + maskWidth - 2 * covered;
      fold(row, rest * pixelBytes_, first, covered * pixelBytes_, 2);
      first = row;
    }
    fold(reduced, width * pixelBytes_, first, (maskWidth - covered) * pixelBytes_, 2);
  }

  // Computes a row of results, after a source row has entered the ring buffer at `place`.
  void store(T* results, int64_t place, int64_t width) {
    const char* first = areas_.ring;
    int64_t distance = areas_.ringStep, count = mask_.height;
    if (runsDown_) {
      // Two extrema cover all rows: the running one, and that in the next slot. When the ring
      // buffer has just become full, the one in its first slot covers all rows.
      char* const replaced = areas_.ring + (place + 1) * distance;
      count = place + 1 == count ? 1 : 2;
      if (count == 2) first = areas_.running, distance = replaced - first;
      if (count == 2 && hasNaNs_) {
        join(areas_.row, width * pixelBytes_, areas_.running, replaced, place + 1);
        first = areas_.row, count = 1;
      }
    }
    // For AC4, results are computed elsewhere and then copied without alpha.
    const bool hasAlpha = layout_ == Layout::AC4;
    fold(hasAlpha ? areas_.row : reinterpret_cast<char*>(results), width * pixelBytes_, first,
         distance, count);
    if (hasAlpha) {
      copyColours<T>({reinterpret_cast<const T*>(areas_.row), 0}, {results, 0}, {width, 1});
    }
  }

  // Running extrema along columns, as in the van Herk/Gil-Werman algorithm. The ring buffer is
  // filled in cycles. The rows that have entered in this cycle share one running extremum. The
  // others belong to the cycle before: when the ring buffer was full, each row was replaced with
  // the extremum of itself and all rows after it.
  void updateRunning(int64_t place, int64_t bytes) {
    const int64_t step = areas_.ringStep;
    char* const entered = areas_.ring + place * step;
    if (place == 0) {
      std::memcpy(areas_.running, entered, static_cast<size_t>(bytes));
    } else if (place < mask_.height - 1) {
      fold(areas_.running, bytes, areas_.running, entered - areas_.running, 2);
    } else {
      hasNaNs_ = std::exchange(newRowsHaveNaNs_, false);
      if (hasNaNs_) {
        findLastNaNs(
            floatsAt(areas_.lastNaNs), bytes / 4, floatsAt(areas_.ring), step / 4, mask_.height);
      }
      for (int64_t y = place; y > 0; --y) {
        char* const row = areas_.ring + (y - 1) * step;
        join(row, bytes, row, row + step, y);
      }
    }
  }

  // Combines the extrema of two ranges of rows. The second range starts at slot beginOfSecond.
  void join(char* dst, int64_t bytes, char* first, char* second, int64_t beginOfSecond) {
    if (!hasNaNs_) return fold(dst, bytes, first, second - first, 2);
    folds_.joinRanges(floatsAt(dst), bytes / 4, floatsAt(first), floatsAt(second),
                      floatsAt(areas_.lastNaNs), beginOfSecond);
  }

  const Folds& folds_;
  Layout layout_;
  int64_t pixelBytes_;
  Image<const T> src_;
  Image<T> dst_;
  Region region_;
  Mask mask_;
  Border<T> border_;
  Areas areas_;
  bool runsAcross_ = false, runsDown_ = false;  // in this part
  // Whether the ring buffer may have contained NaNs when it was last full, and whether the rows
  // that entered since then may contain any.
  bool hasNaNs_ = false, newRowsHaveNaNs_ = false;
};

template <typename T>
NuqStatus filterExtremum(const Folds& folds, Layout layout, Image<const T> src, Image<T> dst,
                         const Region& region, const Mask& mask, NuqBorderType type, const T* value,
                         void* buffer) {
  const bool isConstant = kindOf(type) == nuqBorderConstant;
  if (NuqStatus status = firstError(
          notNull(src.pixels, dst.pixels, buffer), notEmpty(region), checkMask(mask),
          knownBorder(type, nuqBorderReplicate, nuqBorderMirror, nuqBorderConstant),
          isConstant ? notNull(value) : nuqOk)) {
    return status;
  }
  ExtremumFilter<T>(
      folds, layout, src, dst, region, mask, {layout, type, value}, BufferAreas(buffer, 32))
      .run();
  return nuqOk;
}

// For doubles under 3 x 3 masks. The pixels around the region must exist. Steps are rounded down to
// multiples of the element size.
template <typename Extreme>
NuqStatus filter3x3(Image<const double> src, Image<double> dst, const Region& region) {
  constexpr int64_t pixel = sizeof(double);
  if (NuqStatus status = firstError(
          notNull(src.pixels, dst.pixels), positiveSteps(src.step, dst.step), notEmpty(region))) {
    return status;
  }
  if (src.step < (region.width + 2) * pixel || dst.step < region.width * pixel) {
    return nuqErrStepTooSmall;
  }
  src = withRoundedSteps(src);
  const auto at = [=](int64_t x, int64_t y) {
    return Image<const double>{src.row(y) + x, src.step};
  };
  const auto extreme = [](auto first, auto... others) NUQI_INLINE_LAMBDA {
    ((first = Extreme()(first, others)), ...);
    return first;
  };
  mapPixels<Layout::C1>(withRoundedSteps(dst), region, extreme, at(-1, -1), at(0, -1), at(1, -1),
                        at(-1, 0), at(0, 0), at(1, 0), at(-1, 1), at(0, 1), at(1, 1));
  return nuqOk;
}

}  // namespace

ByteCount extremumWorkBytes(NuqDataType type, Layout layout, const Region& region,
                            const Mask& mask) {
  BufferAreas areas;
  Areas(areas, sizeOf(type) * int64_t{elementsOf(layout)}, type == nuqDataType32f, region, mask);
  return areas.bytes();
}

}  // namespace nuqi

using namespace nuqi;

// Fixed: callers rely on this size. It covers bordered copies of the edges, the ring buffer, and a
// bit more.
NuqStatus nuqiFilterMaxBorderGetBufferSize(NuqSize roiSize, NuqSize maskSize, NuqDataType dataType,
                                           int32_t numChannels, int32_t* bufferSize) {
  const Region region(roiSize);
  const Mask mask(maskSize);
  if (NuqStatus status = firstError(
          notNull(bufferSize), notEmpty(region), checkMask(mask), oneThreeOrFour(numChannels))) {
    return status;
  }
  const int64_t elementBytes = elementBytesOf(dataType);
  if (elementBytes == 0) return nuqErrDataType;

  const int64_t pixelBytes = elementBytes * numChannels;
  const int64_t width = region.width + mask.width - 1, height = region.height + mask.height - 1;
  const auto depth = [](int64_t size) { return size == 1 ? 0 : size - 1 + size / 2; };
  const bool isWhole = mask.width >= region.width || mask.height >= region.height;
  const ByteCount edges =
      isWhole ? ByteCount(width) * height
              : max(ByteCount(width) * depth(mask.height), ByteCount(height) * depth(mask.width));
  return reportSize(
      (edges * pixelBytes).roundedUp(32) + ByteCount(mask.width * pixelBytes).roundedUp(32) +
          ByteCount(region.width * pixelBytes).roundedUp(32) * mask.height +
          (dataType == nuqDataType32f ? 96 : 32),
      bufferSize);
}
NUQI_ALIAS(nuqiFilterMinBorderGetBufferSize, nuqiFilterMaxBorderGetBufferSize);

#define FORM(name, Extreme, code, T, layout)                                                      \
  NuqStatus nuqiFilter##name##Border_##code##_##layout##R(                                        \
      const T* src, int32_t srcStep, T* dst, int32_t dstStep, NuqSize roiSize, NuqSize maskSize,  \
      NuqBorderType borderType, PerChannel<T, Layout::layout> borderValue, void* buffer) {        \
    return filterExtremum<T>(foldsOf<T, Extreme>, Layout::layout, {src, srcStep}, {dst, dstStep}, \
                             roiSize, maskSize, borderType, addressOf(borderValue), buffer);      \
  }
#define TYPE(name, Extreme, code, T) \
  FORM(name, Extreme, code, T, C1)   \
  FORM(name, Extreme, code, T, C3)   \
  FORM(name, Extreme, code, T, C4)   \
  FORM(name, Extreme, code, T, AC4)
#define FAMILY(name, Extreme, name3x3)                                                     \
  TYPE(name, Extreme, 8u, uint8_t)                                                         \
  TYPE(name, Extreme, 16u, uint16_t)                                                       \
  TYPE(name, Extreme, 16s, int16_t)                                                        \
  TYPE(name, Extreme, 32f, float)                                                          \
  NuqStatus nuqi##name3x3##3x3_64f_C1R(                                                    \
      const double* src, int32_t srcStep, double* dst, int32_t dstStep, NuqSize roiSize) { \
    return filter3x3<Extreme>({src, srcStep}, {dst, dstStep}, roiSize);                    \
  }

FAMILY(Max, Largest, Dilate)
FAMILY(Min, Smallest, Erode)
