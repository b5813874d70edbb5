// The largest or smallest pixel under a mask. Rows come first: each is reduced once, into a ring of
// as many rows as the mask has, which are then reduced into a row of results.
//
// Large masks have running extremes, in both directions, so the time hardly depends on their size.
//
// Of equal floats, and where one is a NaN, the later one stays. That makes the order visible: along
// a row from left to right, then through the ring from its first place on, afresh in every part of
// the region. Integers have no such order, nor have floats without negative zeros and NaNs: under
// 3 x 3 pixels they are reduced in registers, two rows of results at a time.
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
  // What any other value replaces.
  template <typename T>
  static constexpr T least = std::is_integral_v<T> ? std::numeric_limits<T>::min()
                                                   : -std::numeric_limits<T>::infinity();
  template <typename T>
  NUQI_INLINE Register<T> operator()(Register<T> a, Register<T> b) const {
    return maximum(a, b);
  }
  static float of(float a, float b) { return a > b ? a : b; }
};
struct Smallest {
  template <typename T>
  static constexpr T least = std::is_integral_v<T> ? std::numeric_limits<T>::max()
                                                   : std::numeric_limits<T>::infinity();
  template <typename T>
  NUQI_INLINE Register<T> operator()(Register<T> a, Register<T> b) const {
    return minimum(a, b);
  }
  static float of(float a, float b) { return a < b ? a : b; }
};

// The extreme of rows that lie at equal distances, element by element, from the first to the last.
// The result may take the place of the first row if the others begin behind it. Loops over as many
// rows as masks mostly have are written out by the compiler.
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

// Two neighbouring rows of results under 3 x 3 pixels, of at least 32 bytes.
struct RowPair {
  const char* rows[4];  // from the one above the results on
  char* results[2];
  int64_t bytes;
  bool hasLeft, hasRight;  // neighbours in memory
};

// Columns come first, with two rows in common, and then their neighbours. A pixel that a border
// repeats is under the mask already, so nothing takes its place.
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
  // The columns a pixel to the left or to the right of those here.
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

  const V nothing = V::repeat(Extreme::template least<T>);
  const Columns none = {nothing, nothing};
  const int64_t last = pair.bytes - 32;
  Columns here = at(0);
  Columns left = pair.hasLeft ? at(-pixel) : toLeft(none, here);
  int64_t x = 0;
  for (; x <= last - 32; x += 32) {
    const Columns next = at(x + 32);
    store(x, left, here, toRight(here, next));
    left = toLeft(here, next);
    here = next;
  }
  if (x < last) {
    // Results that miss their neighbour here are replaced by the last register.
    store(x, left, here, x + pixel <= last ? at(x + pixel) : toRight(here, none));
    here = at(last);
    left = at(last - pixel);
  }
  store(last, left, here, pair.hasRight ? at(last + pixel) : toRight(here, none));
}

// The loops of a type and an extreme. What calls them is the same for both extremes.
struct Folds {
  void (*fold)(char* dst, int64_t bytes, const char* first, int64_t distance, int64_t count);
  void (*filterPair[3])(const RowPair&);  // with 1, 3 and 4 channels
  // Floats only.
  void (*mendRow)(float* extremes, const float* row, int64_t count, int64_t pixel,
                  int64_t maskWidth);
  void (*joinRanges)(float* dst, int64_t count, const float* first, const float* second,
                     const float* lastNaNs, int64_t beginOfSecond);
};
template <typename T, typename Extreme>
constexpr Folds foldsOf = {
    fold<T, Extreme>,
    {filterPair<T, Extreme, sizeof(T)>, filterPair<T, Extreme, 3 * sizeof(T)>,
     filterPair<T, Extreme, 4 * sizeof(T)>},
    std::is_same_v<T, float> ? mendRow<Extreme> : nullptr,
    std::is_same_v<T, float> ? joinRanges<Extreme> : nullptr};

// Larger masks have running extremes, where these are worth their steps.
constexpr int64_t largestFolded = 5;

// The areas of the work buffer: a row of the source with its ends, and the ring. A mask of one row
// is worked off in place.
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
    const int64_t done = hasPairs() ? filterPairs() : 0;
    if (done == region_.height) return;
    if constexpr (std::is_integral_v<T>) {
      filter({{0, 0, region_.width, region_.height}, !isAllInMemory(border_.type)}, 0);
    } else {
      const parts::Parts parts(region_, mask_, border_.type, {.widensMirroredPairs = false});
      for (int i = 0; i < parts.count; ++i) filter(parts.all[i], done);
    }
  }

 private:
  void fold(char* dst, int64_t bytes, const char* first, int64_t distance, int64_t count) {
    folds_.fold(dst, bytes, first, distance, count);
  }

  // 3 x 3 pixels are taken as they lie in the image, two rows of results at a time. Not in place,
  // nor beside a constant.
  bool hasPairs() const {
    const int64_t bytes = region_.width * pixelBytes_;
    return mask_.width == 3 && mask_.height == 3 && (bytes == 32 || bytes >= 32 + pixelBytes_) &&
           src_.pixels != dst_.pixels && kindOf(border_.type) != nuqBorderConstant;
  }

  // Says how many rows of results it has finished: an order that shows ends it.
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
    [[maybe_unused]] const auto showsOrderIn = [&](int64_t y) {
      return showsOrder(reinterpret_cast<const float*>(rowAt(y) - hasLeft * pixelBytes_),
                        (region_.width + hasLeft + hasRight) * elementsOf(layout_));
    };
    if constexpr (std::is_same_v<T, float>) {
      if (showsOrderIn(-1) || showsOrderIn(0)) return 0;
    }
    const bool hasAlpha = layout_ == Layout::AC4;
    const auto filterPair = folds_.filterPair[std::max(elementsOf(layout_) - 2, 0)];
    for (int64_t y = 0; y < height; y += 2) {
      // The last row may be both.
      const int64_t lower = std::min(y + 1, height - 1);
      if constexpr (std::is_same_v<T, float>) {
        if (showsOrderIn(y + 1) || (lower > y && showsOrderIn(y + 2))) return y;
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

  // A mirrored pair at the end of the region has its pixels the other way round: they are taken as
  // they lie in the image.
  bool isReversedPair(int64_t begin, int64_t size, int64_t maskSize, NuqBorderInMemory end) const {
    return (border_.type & end) == 0 && maskSize == 2 && size > 1 && begin == size - 1 &&
           kindOf(border_.type) == nuqBorderMirror;
  }

  // Results above this row are there already.
  void filter(const parts::Part& part, int64_t firstRow) {
    const NuqRectL& place = part.place;
    const int64_t height = mask_.height;
    findWays(place.width, place.height);
    const NuqRectL windows = {place.x - mask_.left, place.y - mask_.top,
                              place.width + mask_.width - 1, place.height + height - 1};
    const BorderedRows<T> source(layout_, src_, region_, border_, windows);
    const bool reversesColumns =
        isReversedPair(place.x, region_.width, mask_.width, nuqBorderInMemoryRight);
    int64_t entering = isReversedPair(place.y, region_.height, height, nuqBorderInMemoryBottom);
    // The ring begins as if all rows had gone through it.
    const int64_t skipped = std::max<int64_t>(firstRow - place.y, 0) / height * height;
    const bool needsRing = height > 1 || layout_ == Layout::AC4 || src_.pixels == dst_.pixels;
    for (int64_t i = skipped; i < windows.height; ++i) {
      const int64_t y = windows.y + i, result = place.y + i - (height - 1);
      // A row under the masks, which is copied where the border makes some of it.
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

  // Compares times, in registers that a fold loads. A step of running extremes takes half as long
  // again, and as long as ten more to begin.
  void findWays(int64_t width, int64_t height) {
    const int64_t registers = (width * pixelBytes_ + 31) / 32, step = registers * 3 / 2 + 10;
    const int64_t steps = 64 - std::countl_zero(static_cast<uint64_t>(mask_.width - 1));
    runsAcross_ = mask_.width > largestFolded && steps * step < mask_.width * registers;
    // Three for each row under the masks.
    runsDown_ = mask_.height > largestFolded &&
                3 * (height + mask_.height - 1) * step < height * mask_.height * registers;
  }

  static float* floatsAt(char* place) { return reinterpret_cast<float*>(place); }

  // The extremes along a row.
  template <typename Row>
  void reduceRow(Row row, char* reduced, int64_t width, bool isReversed) {
    const T* const pixels = row();
    const auto* const first = reinterpret_cast<const char*>(pixels);
    const int64_t bytes = width * pixelBytes_;
    if constexpr (std::is_same_v<T, float>) {
      const int64_t elements = elementsOf(layout_);
      const bool hasNaNs =
          (runsAcross_ || runsDown_) && hasNaN(pixels, (width + mask_.width - 1) * elements);
      bringsNaNs_ |= hasNaNs;
      if (runsAcross_ && hasNaNs) {
        // Mostly this is faster, and the buffer of masks of one row has no room for a second one.
        if (mask_.width < 20 || mask_.height == 1) {
          return fold(reduced, bytes, first, pixelBytes_, mask_.width);
        }
        reduceUnderLarge(reduced, width, first);
        return folds_.mendRow(floatsAt(reduced), row(), width * elements, elements, mask_.width);
      }
    }
    if (isReversed) return fold(reduced, bytes, first + pixelBytes_, -pixelBytes_, 2);
    if (runsAcross_) return reduceUnderLarge(reduced, width, first);
    fold(reduced, bytes, first, pixelBytes_, mask_.width);
  }

  // The same in steps of twice as many pixels, until two overlapping extremes cover the mask.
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

  // A row of results, after the row at this place has entered the ring.
  void store(T* results, int64_t place, int64_t width) {
    const char* first = areas_.ring;
    int64_t distance = areas_.ringStep, count = mask_.height;
    if (runsDown_) {
      // All rows are in one of two extremes, or in the first one when the ring is just full.
      char* const replaced = areas_.ring + (place + 1) * distance;
      count = place + 1 == count ? 1 : 2;
      if (count == 2) first = areas_.running, distance = replaced - first;
      if (count == 2 && hasNaNs_) {
        join(areas_.row, width * pixelBytes_, areas_.running, replaced, place + 1);
        first = areas_.row, count = 1;
      }
    }
    // Colours beside an alpha are put together elsewhere first.
    const bool hasAlpha = layout_ == Layout::AC4;
    fold(hasAlpha ? areas_.row : reinterpret_cast<char*>(results), width * pixelBytes_, first,
         distance, count);
    if (hasAlpha) {
      copyColours<T>({reinterpret_cast<const T*>(areas_.row), 0}, {results, 0}, {width, 1});
    }
  }

  // The ring is filled again and again. The rows that this time has brought have one running
  // extreme; the others were replaced, when the ring was full, by the extremes from each of them
  // on.
  void updateRunning(int64_t place, int64_t bytes) {
    const int64_t step = areas_.ringStep;
    char* const entered = areas_.ring + place * step;
    if (place == 0) {
      std::memcpy(areas_.running, entered, static_cast<size_t>(bytes));
    } else if (place < mask_.height - 1) {
      fold(areas_.running, bytes, areas_.running, entered - areas_.running, 2);
    } else {
      hasNaNs_ = std::exchange(bringsNaNs_, false);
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

  // The extremes of two ranges of rows, of which the second begins at this place in the ring.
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
  // Whether there may be NaNs in the ring when it was last full, and in the rows that came since.
  bool hasNaNs_ = false, bringsNaNs_ = false;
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

// The pixels around the region exist, and the steps are used as whole elements.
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
  src = withWholeSteps(src);
  const auto at = [=](int64_t x, int64_t y) {
    return Image<const double>{src.row(y) + x, src.step};
  };
  const auto extreme = [](auto first, auto... others) NUQI_INLINE_LAMBDA {
    ((first = Extreme()(first, others)), ...);
    return first;
  };
  mapPixels<Layout::C1>(withWholeSteps(dst), region, extreme, at(-1, -1), at(0, -1), at(1, -1),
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

// Fixed: room for bordered copies of the edges, for the ring, and some more.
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

#define FORM(name, Extreme, code, T, layout, Value, address)                                      \
  NuqStatus nuqiFilter##name##Border_##code##_##layout##R(                                        \
      const T* src, int32_t srcStep, T* dst, int32_t dstStep, NuqSize roiSize, NuqSize maskSize,  \
      NuqBorderType borderType, Value borderValue, void* buffer) {                                \
    return filterExtremum<T>(foldsOf<T, Extreme>, Layout::layout, {src, srcStep}, {dst, dstStep}, \
                             roiSize, maskSize, borderType, address, buffer);                     \
  }
#define TYPE(name, Extreme, code, T)                      \
  FORM(name, Extreme, code, T, C1, T, &borderValue)       \
  FORM(name, Extreme, code, T, C3, const T*, borderValue) \
  FORM(name, Extreme, code, T, C4, const T*, borderValue) \
  FORM(name, Extreme, code, T, AC4, const T*, borderValue)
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
