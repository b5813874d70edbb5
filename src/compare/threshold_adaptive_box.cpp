// Plain means. Running sums make the time almost independent of the mask.
#include <cmath>

#include "compare/threshold_adaptive.h"
#include "core/running_sums.h"

namespace nuqi::adaptive {
namespace {

// The largest mask whose totals fit into 16 bits, and the largest one for which the sums of single
// rows do.
constexpr int64_t largest16BitMask = 7, largest16BitRow = 257;

// The sums of whole neighbourhoods minus delta times their area, for some columns of a row. As the
// window moves down, the sums of its topmost row are subtracted, and those of the next row are
// added. Totals are exact integers, or floats that accumulate the rounding errors of all steps.
template <typename T, typename Sum>
class Totals {
 public:
  Totals(const Call& call, const Window& window, char* memory)
      : call_(call), window_(window), memory_(memory) {
    const float area = static_cast<float>(call.mask * call.mask);
    const float offset = call.delta * area;
    area_ = repeat(area);
    // An integer is above sum - offset exactly if it is above sum - ceil(offset).
    first_ = repeat(isExact ? -std::ceil(offset) : -offset);
  }

  // Adds up all rows but the last one.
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
      return isAbove(lanes::load<T>(pixels + x), total);
    });
  }

 private:
  static constexpr bool isExact = std::is_integral_v<T>;
  static constexpr int count = Register<T>::count;

  static Register<T> repeat(float value) {
    if constexpr (!isExact) return Register<T>::repeat(value);
    const __m256i integers = _mm256_cvtps_epi32(_mm256_set1_ps(value));
    return {sizeof(T) == 2 ? _mm256_packs_epi32(integers, integers) : integers};
  }
  NUQI_INLINE auto isAbove(Register<T> pixels, Register<T> total) const {
    if constexpr (!isExact) {
      const __m256 scaled = pixels.floats() * area_.floats();
      return toRegister(_mm256_cmp_ps(scaled, total.floats(), _CMP_GT_OQ)).template as<int32_t>();
    } else if constexpr (sizeof(T) == 2) {
      return Register<T>{
          _mm256_cmpgt_epi16(_mm256_mullo_epi16(pixels.bits, area_.bits), total.bits)};
    } else {
      return Register<T>{
          _mm256_cmpgt_epi32(_mm256_mullo_epi32(pixels.bits, area_.bits), total.bits)};
    }
  }

  NUQI_INLINE char* at(int64_t x) const { return memory_ + x * sizeof(T); }
  NUQI_INLINE Register<T> sumsAt(int64_t row, int64_t x) const {
    const char* const sums = window_.sums(row) + x * sizeof(Sum);
    return lanes::widen<T, Sum>(loadBytes<count * sizeof(Sum)>(sums));
  }

  const Call& call_;
  const Window& window_;
  char* memory_;
  Register<T> area_, first_;
};

template <typename T, typename Sum>
void thresholdBox(const Call& call, const Areas& areas) {
  const int64_t width = call.region.width, radius = call.radius();
  const bool hasFloats = call.hasFloatTotals();
  Window window(call, areas);
  Totals<float, Sum> rounded(call, window, areas.floatTotals);
  Totals<T, Sum> left(call, window, areas.totals);
  Totals<T, Sum> right(call, window, areas.totals + (hasFloats ? Areas::totalsApart : 0));

  const auto enter = [&](int64_t y) {
    window.enter(y);
    sumNeighbours(window.pixels(call.mask - 1), call.mask, width,
                  reinterpret_cast<Sum*>(window.sums(call.mask - 1)));
  };
  for (int64_t y = -radius; y < radius; ++y) enter(y);
  for (int64_t y = 0; y < call.region.height; ++y) {
    Columns inside = hasFloats ? call.rowsFirstAt(y) : Columns{0, 0};
    if (call.mask > Call::largest32BitMask) inside = {0, width};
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

}  // namespace

void thresholdBox(const Call& call) {
  BufferAreas buffer(call.buffer);
  const Areas areas(buffer, call);
  if (call.mask <= largest16BitMask && !call.hasFloatTotals()) {
    thresholdBox<int16_t, uint16_t>(call, areas);
  } else if (call.mask <= largest16BitRow) {
    thresholdBox<int32_t, uint16_t>(call, areas);
  } else {
    thresholdBox<int32_t, int32_t>(call, areas);
  }
}

}  // namespace nuqi::adaptive
