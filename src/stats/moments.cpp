// The spatial moments of an image up to the third order, and the central, normalised and Hu moments
// that are derived from them.
#include <nuqi/moments.h>

#include <cmath>
#include <functional>
#include <limits>

#include "core/buffer.h"
#include "core/convert_loop.h"
#include "core/scalar_math.h"
#include "stats/fold.h"

namespace nuqi {
namespace {

// The state in the caller's memory, which may be unaligned. moments[q][p] is the sum of
// x^p * y^q * I(x, y).
using Moments = std::array<std::array<double, 4>, 4>;
struct State {
  static constexpr int32_t specId = 33;
  int32_t id, hint;
  int32_t channels;  // -1 until there are moments
  Moments moments[3];
};
static_assert(sizeof(State) == 400);

// Elements are summed in blocks of whole pixels, separately for each position in a block.
template <typename T>
using Lane = std::conditional_t<std::is_integral_v<T>, int32_t, double>;
template <typename T>
constexpr int blockElements = blockRegisters* Register<Lane<T>>::count;
template <typename T>
using Block = std::array<double, blockElements<T>>;

// Computes moments without multiplying elements: blocks are added from the last to the first, and
// with each block every sum is also added to the next one. In the end, the element of block b is in
// the first sum once, in the second one b times, in the third one b * (b - 1) / 2 times, and in the
// fourth one b * (b - 1) * (b - 2) / 6 times.
template <typename T>
class BlockSums {
 public:
  static constexpr int64_t maxBlocks = sizeof(T) == 2 ? 31 : 120;  // more could overflow 32 bits

  NUQI_INLINE void add(const T* elements) {
    constexpr int group = Register<Lane<T>>::count;
    for (int j = 3; j > 0; --j) {
      for (int i = 0; i < blockRegisters; ++i) sums_[j][i] = sums_[j][i] + sums_[j - 1][i];
    }
    for (int i = 0; i < blockRegisters; ++i, elements += group) {
      sums_[0][i] = sums_[0][i] + lanes::load<Lane<T>>(elements);
    }
  }
  // Adds the first elements of a block, and zeros for the others.
  NUQI_INLINE void addFirst(const T* elements, int64_t count) {
    T block[blockElements<T>] = {};
    copyBytes(block, elements, count * sizeof(T));
    add(block);
  }

  // Adds the sums of I, t * I, t^2 * I and t^3 * I for each position in a block. For the element of
  // block b, t is firstAt(position) + n * b.
  template <typename FirstAt>
  NUQI_INLINE void addPowers(FirstAt firstAt, double n, std::array<Block<T>, 4>& results) const {
    Lane<T> sum[4][blockElements<T>];
    std::memcpy(sum, sums_, sizeof sum);
    for (int k = 0; k < blockElements<T>; ++k) {
      const double b0 = sum[0][k], b1 = sum[1][k], twice = 2.0 * sum[2][k];
      const double b2 = twice + b1, b3 = 6.0 * sum[3][k] + 3 * twice + b1;
      const double first = firstAt(k);
      results[0][k] += b0;
      results[1][k] += first * b0 + n * b1;
      results[2][k] += first * (first * b0 + 2 * n * b1) + n * n * b2;
      results[3][k] +=
          first * (first * (first * b0 + 3 * n * b1) + 3 * n * n * b2) + n * n * n * b3;
    }
  }

 private:
  Register<Lane<T>> sums_[4][blockRegisters] = {};
};

// The column of each position in a block.
template <typename T, int channels>
constexpr auto columns = [] {
  Block<T> columns{};
  for (int i = 0; i < blockElements<T>; ++i) columns[i] = i / channels;
  return columns;
}();

// The last alpha of a row may lie beyond the image.
template <Layout layout>
int64_t elementsOfRow(int64_t width) {
  return width * elementsOf(layout) - (layout == Layout::AC4 ? 1 : 0);
}

// Sums up row by row: the sums of x^p * I times y^q. Not inlined, to keep a row's sums in
// registers.
template <Layout layout, typename T>
[[gnu::noinline]] void sumRows(const Image<const T>& src, const Region& region, Moments* moments) {
  constexpr int channels = elementsOf(layout), block = blockElements<T>, pixels = block / channels;
  constexpr int64_t maxPixels = pixels * BlockSums<T>::maxBlocks;
  for (int64_t row = 0; row < region.height; ++row) {
    std::array<Block<T>, 4> results{};
    for (int64_t start = 0; start < region.width; start += maxPixels) {
      const T* const elements = src.row(row) + start * channels;
      const int64_t count = elementsOfRow<layout>(std::min(region.width - start, maxPixels));
      BlockSums<T> sums;
      int64_t i = count - count % block;
      if (i < count) sums.addFirst(elements + i, count - i);
      while (i > 0) sums.add(elements + (i -= block));
      const auto first = static_cast<double>(start);
      sums.addPowers(
          [=](int place) { return first + columns<T, channels>[place]; }, pixels, results);
    }
    for (auto& result : results) foldLanes<channels>(result, std::plus<double>());
    const auto y = static_cast<double>(row);
    for (int c = 0; c < processedChannels(layout); ++c) {
      double power = 1;
      for (int q = 0; q < 4; ++q, power *= y) {
        for (int p = 0; p + q < 4; ++p) moments[c][q][p] += power * results[p][c];
      }
    }
  }
}

// Sums up block by block down the image, which avoids folding the lanes in every row.
template <Layout layout, typename T>
void sumColumns(const Image<const T>& src, const Region& region, Moments* moments) {
  constexpr int channels = elementsOf(layout), block = blockElements<T>;
  const int64_t count = elementsOfRow<layout>(region.width);
  for (int64_t i = 0; i < count; i += block) {
    std::array<Block<T>, 4> results{};
    for (int64_t top = 0; top < region.height; top += BlockSums<T>::maxBlocks) {
      BlockSums<T> sums;
      int64_t y = std::min(top + BlockSums<T>::maxBlocks, region.height);
      if (i + block <= count) {
        while (y > top) sums.add(src.row(--y) + i);
      } else {
        while (y > top) sums.addFirst(src.row(--y) + i, count - i);
      }
      sums.addPowers([=](int) { return static_cast<double>(top); }, 1, results);
    }
    const auto first = static_cast<double>(i / channels);
    for (int p = 0; p < 4; ++p) {
      for (int q = 0; p + q < 4; ++q) {
        Block<T> sum = results[q];
        foldLanes<channels>(sum, std::plus<double>());
        for (int c = 0; c < processedChannels(layout); ++c) moments[c][q][p] += sum[c];
        for (int k = 0; k < block; ++k) results[q][k] *= first + columns<T, channels>[k];
      }
    }
  }
}

// Whether it is faster to go down the columns, and doubles hold all moments exactly, so that the
// order of the sums doesn't matter.
template <Layout layout, typename T>
bool areColumnsFaster(const Region& region) {
  const auto width = static_cast<double>(region.width), height = static_cast<double>(region.height);
  const double longer = std::max(width, height);
  return std::is_integral_v<T> && region.height * 6 > region.width * elementsOf(layout) &&
         width * height * longer * longer * longer / 4 * std::numeric_limits<T>::max() < 0x1p53;
}

template <Layout layout, typename T>
NuqStatus calculate(const Image<const T>& src, const Region& region, void* memory) {
  if (NuqStatus status = notNull(src.pixels, memory)) return status;
  auto* const address = static_cast<State*>(memory);
  State state = loadElement(address);
  if (state.id != State::specId) return nuqErrSpecMismatch;
  if (NuqStatus status = firstError(positiveSteps(src.step), notEmpty(region))) return status;
  constexpr int64_t pixelBytes = elementsOf(layout) * sizeof(T);
  if (src.step < region.width * pixelBytes) return nuqErrStepTooSmall;

  state.channels = processedChannels(layout);
  for (Moments& moments : state.moments) moments = {};
  if (areColumnsFaster<layout, T>(region)) {
    sumColumns<layout>(src, region, state.moments);
  } else {
    sumRows<layout>(src, region, state.moments);
  }
  storeElement(address, state);
  return nuqOk;
}

// ---- Getters ----------------------------------------------------------------------------------

// Whether a result is divided by the moment of order 0, which then must not vanish.
enum class Divided {
  No,
  Yes
};

// Checks the arguments and reads the moments of one channel.
NuqStatus findMoments(const void* memory, const double* result, int64_t orderX, int64_t orderY,
                      int32_t channel, Divided divided, Moments& moments) {
  if (NuqStatus status = notNull(memory, result)) return status;
  const State state = loadElement(static_cast<const State*>(memory));
  if (state.id != State::specId) return nuqErrSpecMismatch;
  if (orderX < 0 || orderY < 0 || orderX + orderY > 3) return nuqErrSize;
  if (channel < 0 || channel >= state.channels) return nuqErrChannel;
  moments = state.moments[channel];
  const bool vanishes = !(std::abs(moments[0][0]) > 0x1p-52);
  return divided == Divided::Yes && vanishes ? nuqErrMomentZero : nuqOk;
}

template <typename Rule>
NuqStatus getMoment(const void* memory, int32_t orderX, int32_t orderY, int32_t channel,
                    Divided divided, double* result, Rule rule) {
  Moments moments;
  const NuqStatus status = findMoments(memory, result, orderX, orderY, channel, divided, moments);
  if (status == nuqOk) storeElement(result, rule(moments));
  return status;
}

// The moment if the region's first pixel had the coordinates `offset`.
double shiftedMoment(const Moments& moments, int orderX, int orderY, const NuqPoint& offset) {
  constexpr double binomials[4][4] = {{1}, {1, 1}, {1, 2, 1}, {1, 3, 3, 1}};
  const auto shifted = [&](int order, double distance, auto momentOf) {
    double sum = momentOf(order), power = 1;
    for (int i = 1; i <= order; ++i) {
      power *= distance;
      sum += binomials[order][i] * power * momentOf(order - i);
    }
    return sum;
  };
  return shifted(orderY, offset.y, [&](int q) {
    return shifted(orderX, offset.x, [&](int p) { return moments[q][p]; });
  });
}

// All moments about the centroid.
Moments centralMoments(const Moments& m) {
  const double reciprocal = 1 / m[0][0], x = m[0][1] * reciprocal, y = m[1][0] * reciprocal;
  Moments central{};
  central[0][0] = m[0][0];
  central[0][2] = std::fma(-x, m[0][1], m[0][2]);
  central[1][1] = std::fma(-x, m[1][0], m[1][1]);
  central[2][0] = std::fma(-y, m[1][0], m[2][0]);
  central[0][3] = std::fma(2 * x * x, m[0][1], std::fma(-3 * x, m[0][2], m[0][3]));
  central[3][0] = std::fma(2 * y * y, m[1][0], std::fma(-3 * y, m[2][0], m[3][0]));
  central[1][2] =
      std::fma(2 * x * x, m[1][0], std::fma(-2 * x, m[1][1], std::fma(-y, m[0][2], m[1][2])));
  central[2][1] =
      std::fma(2 * y * y, m[0][1], std::fma(-2 * y, m[1][1], std::fma(-x, m[2][0], m[2][1])));
  return central;
}

// Makes a moment independent of the size of the object.
double normalised(double moment, int order, const Moments& moments) {
  return moment * ownScalarPow_64f(moments[0][0], (order + 2) * -0.5);
}

}  // namespace
}  // namespace nuqi

using namespace nuqi;

NuqStatus nuqiMomentGetStateSize_64f(NuqHint, int32_t* size) {
  if (NuqStatus status = notNull(size)) return status;
  return reportSize(sizeof(State), size);
}

NuqStatus nuqiMomentInit_64f(void* state, NuqHint hint) {
  if (NuqStatus status = notNull(state)) return status;
  const int32_t start[] = {State::specId, hint, -1};
  std::memcpy(state, start, sizeof start);
  return nuqOk;
}

#define MOMENTS(code, T, layout)                                         \
  NuqStatus nuqiMoments64f_##code##_##layout##R(                         \
      const T* src, int32_t srcStep, NuqSize roiSize, void* state) {     \
    return calculate<Layout::layout, T>({src, srcStep}, roiSize, state); \
  }
#define LAYOUTS(code, T) \
  MOMENTS(code, T, C1)   \
  MOMENTS(code, T, C3)   \
  MOMENTS(code, T, AC4)

LAYOUTS(8u, uint8_t)
LAYOUTS(16u, uint16_t)
LAYOUTS(32f, float)

NuqStatus nuqiGetSpatialMoment_64f(const void* state, int32_t xOrder, int32_t yOrder,
                                   int32_t channel, NuqPoint roiOffset, double* value) {
  return getMoment(state, xOrder, yOrder, channel, Divided::No, value, [&](const Moments& moments) {
    return shiftedMoment(moments, xOrder, yOrder, roiOffset);
  });
}

NuqStatus nuqiGetNormalizedSpatialMoment_64f(const void* state, int32_t xOrder, int32_t yOrder,
                                             int32_t channel, NuqPoint roiOffset, double* value) {
  return getMoment(
      state, xOrder, yOrder, channel, Divided::Yes, value, [&](const Moments& moments) {
        return normalised(
            shiftedMoment(moments, xOrder, yOrder, roiOffset), xOrder + yOrder, moments);
      });
}

NuqStatus nuqiGetCentralMoment_64f(const void* state, int32_t xOrder, int32_t yOrder,
                                   int32_t channel, double* value) {
  return getMoment(state, xOrder, yOrder, channel, Divided::Yes, value,
                   [&](const Moments& moments) { return centralMoments(moments)[yOrder][xOrder]; });
}

NuqStatus nuqiGetNormalizedCentralMoment_64f(const void* state, int32_t xOrder, int32_t yOrder,
                                             int32_t channel, double* value) {
  return getMoment(
      state, xOrder, yOrder, channel, Divided::Yes, value, [&](const Moments& moments) {
        return normalised(centralMoments(moments)[yOrder][xOrder], xOrder + yOrder, moments);
      });
}

NuqStatus nuqiGetHuMoments_64f(const void* state, int32_t channel, NuqHuMoments hm) {
  Moments moments;
  if (NuqStatus status = findMoments(state, hm, 0, 0, channel, Divided::Yes, moments)) {
    return status;
  }
  const Moments central = centralMoments(moments);
  const auto eta = [&](int p, int q) { return normalised(central[q][p], p + q, moments); };
  const double eta11 = eta(1, 1), difference = eta(2, 0) - eta(0, 2);
  const double a = eta(3, 0) - 3 * eta(1, 2), b = 3 * eta(2, 1) - eta(0, 3);
  const double c = eta(3, 0) + eta(1, 2), d = eta(2, 1) + eta(0, 3);
  const double cubicC = c * (c * c - 3 * d * d), cubicD = d * (3 * c * c - d * d);
  const NuqHuMoments invariants = {
      eta(2, 0) + eta(0, 2),   difference * difference + 4 * eta11 * eta11,
      a * a + b * b,           c * c + d * d,
      a * cubicC + b * cubicD, difference * (c * c - d * d) + 4 * eta11 * c * d,
      b * cubicC - a * cubicD};
  std::memcpy(hm, invariants, sizeof invariants);
  return nuqOk;
}
