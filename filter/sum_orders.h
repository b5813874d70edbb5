// Sums of products whose last bit is fixed. Floats round after every operation, so the order in
// which products are put together is fixed, too. It changes with the number of taps, and along a
// row with the step in which a pixel is computed.
//
// Orders are texts (filter/order_text.h), one for each kind of step.
#pragma once

#include <algorithm>
#include <iterator>
#include <type_traits>

#include "core/convert_loop.h"
#include "core/unroll.h"
#include "filter/order_text.h"

namespace nuqi {

// ---- Vectors -----------------------------------------------------------------------------------

template <typename T>
using Vector = std::conditional_t<std::is_same_v<T, float>, __m256, __m256d>;

NUQI_INLINE __m256 multiplyAdd(__m256 a, __m256 b, __m256 sum) {
  return _mm256_fmadd_ps(a, b, sum);
}
NUQI_INLINE __m256d multiplyAdd(__m256d a, __m256d b, __m256d sum) {
  return _mm256_fmadd_pd(a, b, sum);
}

template <typename T>
NUQI_INLINE Vector<T> repeat(const T* element) {
  const T value = loadElement(element);
  if constexpr (sizeof(T) == 4) return _mm256_set1_ps(value);
  if constexpr (sizeof(T) == 8) return _mm256_set1_pd(value);
}

// The first elements of a vector. Nothing else is read or written.
template <typename T>
NUQI_INLINE Vector<T> loadFirst(const T* pixels, int64_t elements) {
  static constexpr int32_t masks[16] = {-1, -1, -1, -1, -1, -1, -1, -1};
  const int64_t words = elements * int64_t{sizeof(T) / 4};
  const auto* const floats = reinterpret_cast<const float*>(pixels);
  return std::bit_cast<Vector<T>>(
      words == 8 ? _mm256_loadu_ps(floats)
                 : _mm256_maskload_ps(floats, Register<int32_t>::load(masks + 8 - words).bits));
}

// The same number of integers, converted.
template <typename T, int elements, typename Pixel>
NUQI_INLINE Vector<T> loadConverted(const Pixel* pixels) {
  constexpr int bytes = elements * sizeof(Pixel);
  if constexpr (bytes >= 4) {
    return lanes::widen<T, Pixel>(lanes::load<bytes>(pixels)).floats();
  } else {
    Pixel copy[4 / sizeof(Pixel)] = {};
    std::memcpy(copy, pixels, bytes);
    return lanes::widen<T, Pixel>(lanes::load<4>(copy)).floats();
  }
}
template <typename T>
NUQI_INLINE void storeFirst(T* dst, int64_t elements, Vector<T> value) {
  std::memcpy(dst, &value, elements * sizeof(T));
}

// ---- Products ----------------------------------------------------------------------------------

template <typename T>
NUQI_INLINE const T* movedBy(int64_t bytes, const T* pixels) {
  return reinterpret_cast<const T*>(reinterpret_cast<const char*>(pixels) + bytes);
}

// What lies under a mask, and the mask's coefficients, line by line. Integers are converted for
// sums of floats.
template <typename T, typename Pixel = T>
struct Window {
  const Pixel* pixels;
  int64_t lines, lineStep;  // bytes from one line to the next
  int64_t taps, pixelStep;  // of a line; bytes from one pixel to the next
  const T* coefficients;
  int64_t direction = 1;  // -1: they lie backwards in memory

  NUQI_INLINE Window from(int64_t line, int64_t tap) const {
    Window moved = *this;
    moved.pixels = movedBy(line * lineStep + tap * pixelStep, pixels);
    moved.coefficients += (line * taps + tap) * direction;
    return moved;
  }
  NUQI_INLINE Vector<T> coefficient(int64_t tap) const {
    return repeat(coefficients + tap * direction);
  }
};

// The products of one line, for a vector of results. Pixels of a line lie some elements apart, or,
// if that is 0, in rows of their own. Inside a row, up to 3 elements behind the last pixel are
// loaded.
template <typename T, typename Pixel, int elements, int pixelDistance, bool isInside>
struct Products {
  const Window<T, Pixel>& window;
  int64_t offset;  // of the vector in the row

  template <int tap>
  NUQI_INLINE Vector<T> pixels() const {
    constexpr int bytes = tap * pixelDistance * int{sizeof(T)};
    const Pixel* const first = window.pixels + offset;
    if constexpr (pixelDistance == 0) {
      return loadPixels<elements>(movedBy(tap * window.pixelStep, first));
    } else if constexpr (isInside && bytes % 16 != 0) {
      // Two loads serve all taps between them. One for each would cross cache lines too often, and
      // convert integers once more.
      constexpr int lane = 16 / sizeof(T);
      const Pixel* const before = first + bytes / 16 * lane;
      return std::bit_cast<Vector<T>>(
          _mm256_alignr_epi8(std::bit_cast<__m256i>(loadPixels<elements>(before + lane)),
                             std::bit_cast<__m256i>(loadPixels<elements>(before)), bytes % 16));
    } else {
      return loadPixels<elements>(first + tap * pixelDistance);
    }
  }
  template <int count>
  NUQI_INLINE static Vector<T> loadPixels(const Pixel* pixels) {
    if constexpr (std::is_same_v<T, Pixel>) {
      return loadFirst(pixels, count);
    } else {
      return loadConverted<T, count>(pixels);
    }
  }
  template <int tap>
  NUQI_INLINE Vector<T> product() const {
    return pixels<tap>() * window.coefficient(tap);
  }
  template <int tap>
  NUQI_INLINE Vector<T> addProduct(Vector<T> sum) const {
    return multiplyAdd(pixels<tap>(), window.coefficient(tap), sum);
  }
};

// ---- Rows of sums ------------------------------------------------------------------------------

// A step along a row of results: its vectors, the elements of each, and the kind of its order.
struct Step {
  int pixels;
  int vectors;
  int elements[4];
  int kinds[4];
  int following = 0;  // pixels that the row must have behind it

  constexpr int offsetOf(int vector) const {
    int offset = 0;
    for (int i = 0; i < vector; ++i) offset += elements[i % vectors];
    return offset;
  }
};

// How a group of products begins a sum, and how it is added to one. Empty where that never happens.
struct GroupOrders {
  Orders first, later;
};

// A family of sums derives from this and adds
//   steps   which are taken along a row one after the other, each as often as it fits,
//   orders  of groups, by the number of products.
struct SumRule {
  // From one pixel of a line to the next: elements, or 0 where they lie in rows of their own.
  static constexpr int pixelDistance = 1;
  // So many of the first steps are taken at once while there are as many.
  static constexpr int copies = 1;
  // Steps that rows of a certain width leave out.
  static constexpr bool isSkipped(int /*step*/, int /*taps*/, int64_t /*width*/) { return false; }
};

// How a rule adds a group to a sum, or begins one with it.
template <typename Rule, int taps, bool isLater>
constexpr Orders groupOrder = isLater ? Rule::orders[taps].later : Rule::orders[taps].first;

template <typename Rule, int taps, int stepIndex, int copies, typename T, typename Pixel>
NUQI_INLINE void addStep(const Window<T, Pixel>& window, int64_t groups, bool isFirst, T* dst) {
  constexpr const GroupOrders& orders = Rule::orders[taps];
  constexpr const Step& step = Rule::steps[stepIndex];
  constexpr int vectors = step.vectors * copies;
  Vector<T> sums[vectors];
  const auto addGroup = [&](auto isLater, const Window<T, Pixel>& group) NUQI_INLINE_LAMBDA {
    constexpr const Orders& order = groupOrder<Rule, taps, isLater>;
    unroll<vectors>([&](auto v) NUQI_INLINE_LAMBDA {
      constexpr int i = v % step.vectors;
      using GroupProducts = Products<T, Pixel, step.elements[i], Rule::pixelDistance, (copies > 1)>;
      sums[v] = sumInOrder<order, step.kinds[i]>(GroupProducts{group, step.offsetOf(v)}, sums[v]);
    });
  };
  int64_t group = 0;
  if (!isFirst) {
    unroll<vectors>([&](auto v) NUQI_INLINE_LAMBDA {
      sums[v] = loadFirst(dst + step.offsetOf(v), step.elements[v % step.vectors]);
    });
  } else if constexpr (!orders.first.isEmpty()) {
    addGroup(std::false_type(), window.from(0, taps * group++));
  }
  if constexpr (!orders.later.isEmpty()) {
    for (int64_t line = 0; line < window.lines; ++line, group = 0) {
      for (; group < groups; ++group) addGroup(std::true_type(), window.from(line, taps * group));
    }
  }
  unroll<vectors>([&](auto v) NUQI_INLINE_LAMBDA {
    storeFirst(dst + step.offsetOf(v), step.elements[v % step.vectors], sums[v]);
  });
}

// Adds up the products of groups of taps, which follow one another in each line, for a row of
// results. The sums begin with the first group, or with what the row holds. Where the results are
// only a piece of a row, more pixels follow behind them.
template <typename Rule, int taps, typename T, typename Pixel>
void addGroups(Window<T, Pixel> window, int64_t groups, bool isFirst, T* dst, int64_t width,
               int64_t behind = 0) {
  unroll<std::size(Rule::steps)>([&](auto i) NUQI_INLINE_LAMBDA {
    constexpr const Step& step = Rule::steps[i];
    const auto take = [&](auto copies, int following) NUQI_INLINE_LAMBDA {
      constexpr int pixels = copies * step.pixels;
      constexpr int elements = pixels * std::max(Rule::pixelDistance, 1);
      for (; width >= pixels && width + behind >= pixels + following; width -= pixels) {
        addStep<Rule, taps, i, copies>(window, groups, isFirst, dst);
        dst += elements;
        window.pixels += elements;
      }
    };
    if (Rule::isSkipped(i, taps, width)) return;
    if constexpr (i == 0) {
      // Pixels behind these steps are loaded with them.
      take(std::integral_constant<int, Rule::copies>(), std::max(step.following, 3));
    }
    take(std::integral_constant<int, 1>(), step.following);
  });
}

// ---- Long sums ---------------------------------------------------------------------------------

// One tap after the other, from a certain one on, for a vector of results.
template <bool isFused, typename T>
NUQI_INLINE Vector<T> addTaps(const Window<T>& line, int64_t elements, Vector<T> sum,
                              int64_t tap = 0, int64_t distance = 1) {
  for (; tap < line.taps; tap += distance) {
    const Vector<T> pixels = loadFirst(movedBy(tap * line.pixelStep, line.pixels), elements);
    const Vector<T> coefficient = line.coefficient(tap);
    sum = isFused ? multiplyAdd(pixels, coefficient, sum) : sum + pixels * coefficient;
  }
  return sum;
}

// Lane i adds up every lanes-th product from the i-th on, the first one on top of the sum.
template <typename T, int lanes, bool isFused>
struct LaneSums {
  const Window<T>& line;
  int64_t elements;
  Vector<T> sum;

  template <int lane>
  NUQI_INLINE Vector<T> product() const {
    return addTaps<isFused>(line, elements, lane == 0 ? sum : Vector<T>{}, lane, lanes);
  }
};

// Adds taps from the start of a line, as many as fill all lanes, and leaves the line without them.
// The order says how the lanes come together.
template <const Orders& order, int lanes, bool isFused, typename T>
NUQI_INLINE Vector<T> addInLanes(Window<T>& line, int64_t elements, Vector<T> sum) {
  Window<T> filled = line;
  filled.taps -= line.taps % lanes;
  if (filled.taps == 0) return sum;
  line = line.from(0, filled.taps);
  line.taps -= filled.taps;
  return sumInOrder<order, 0>(LaneSums<T, lanes, isFused>{filled, elements, sum}, sum);
}

}  // namespace nuqi
