#include <nuqi/resize_super.h>

#include "core/float_environment.h"
#include "tests/resize/sums.h"

namespace nuqi::test {
namespace {

float f(float a, float b, float sum) {
  return std::fma(a, b, sum);
}

// The columns under one result. Most ratios have formulas for periods that lie in the tile as a
// whole; s(k) is the sum of the rows in column k of the period.
struct Cover {
  int src, dst;  // the ratio
  int channels, channel;
  bool isByte, isSigned, keepsHeight;
  int phase, number, count;  // of the period among the whole ones of the tile
  float rowScale;
  std::vector<int> index;  // what the tables say
  std::vector<float> weight;

  bool isWhole() const { return number >= 0 && number < count; }
};

// One after the other, then in lanes where there are many.
template <typename Sum>
float sumInTurn(const Cover& at, bool isFused, Sum s) {
  const int taps = static_cast<int>(at.index.size()), block = at.channels == 1 ? 16 : 8;
  float sum = 0;
  const auto add = [&](int k) {
    const float value = s(at.index[k]), weight = at.weight[k];
    sum = isFused ? f(weight, value, sum) : weight * value + sum;
  };
  int k = 0;
  if (taps >= block) {
    if (taps >= (at.channels == 1 ? 57 : 1200)) {
      while ((at.phase * taps + k) % 8 != 0) add(k++);
    }
    float lanes[16] = {sum};
    for (; k + block <= taps; k += block) {
      for (int i = 0; i < block; ++i) lanes[i] = f(at.weight[k + i], s(at.index[k + i]), lanes[i]);
    }
    float v[8];
    for (int i = 0; i < 8; ++i) v[i] = lanes[i] + lanes[i + 8];
    sum = ((v[0] + v[4]) + (v[2] + v[6])) + ((v[1] + v[5]) + (v[3] + v[7]));
  }
  while (k < taps) add(k++);
  return sum;
}

// By ratios: 5 to 3 is 503.
template <typename Sum>
float sumWholePeriod(const Cover& at, float scale, Sum s) {
  const int c = at.channels, p = at.phase, ratio = at.src * 100 + at.dst;
  const float a = std::bit_cast<float>(0x3EAAAAAA), b = std::bit_cast<float>(0x3F2AAAAA);
  const bool isPaired = at.number < at.count / 2 * 2, isInFour = at.number < at.count / 4 * 4;
  const auto twoTaps = [&](std::vector<float> first, std::vector<float> second) {
    return scale * f(first[p], s(p), second[p] * s(p + 1));
  };
  switch (ratio) {
    case 201:
      return scale * (s(0) + s(1));
    case 302:
      return scale * (p == 0 ? s(0) + 0.5f * s(1) : 0.5f * s(1) + s(2));
    case 403:
      if (c == 3 || (c == 1 && isInFour)) return twoTaps({1, b, a}, {a, b, 1});
      if (p == 0) return scale * f(a, s(1), s(0));
      return p == 1 ? (scale * b) * (s(1) + s(2)) : scale * f(a, s(2), s(3));
    case 504:
      if (c == 4) {
        if (p == 1) return (scale * 0.5f) * f(1.5f, s(1), s(2));
        if (p == 2) return (scale * 0.5f) * f(1.5f, s(3), s(2));
      }
      if (c == 1 && !isPaired && p == 2) return scale * f(0.75f, s(3), 0.5f * s(2));
      return twoTaps({1, 0.75f, 0.5f, 0.25f}, {0.25f, 0.5f, 0.75f, 1});
    case 605:
      if (c == 4 || (c == 1 && !isPaired)) {
        if (p == 0) return scale * f(0.2f, s(1), s(0));
        if (p == 2) return (scale * 0.6f) * (s(2) + s(3));
      }
      if (c == 4 && p == 1) return (scale * 0.4f) * f(2, s(1), s(2));
      if (c == 4 && p == 3) return (scale * 0.4f) * f(2, s(4), s(3));
      return twoTaps({1, 0.8f, 0.6f, 0.4f, 0.2f}, {0.2f, 0.4f, 0.6f, 0.8f, 1});
    case 908:
      if (c == 4) {
        const float factors[] = {1, 0.25f, 0.375f, 0.5f}, weights[] = {0.125f, 3.5f, 2, 1.25f};
        if (p == 0) return scale * f(0.125f, s(1), s(0));
        if (p == 7) return scale * f(0.125f, s(7), s(8));
        if (p < 4) return (scale * factors[p]) * f(weights[p], s(p), s(p + 1));
        return (scale * factors[7 - p]) * f(weights[7 - p], s(p + 1), s(p));
      }
      return twoTaps({1, 0.875f, 0.75f, 0.625f, 0.5f, 0.375f, 0.25f, 0.125f},
                     {0.125f, 0.25f, 0.375f, 0.5f, 0.625f, 0.75f, 0.875f, 1});
    case 301:
      return scale * ((s(0) + s(1)) + s(2));
    case 502: {
      const float h = 0.5f * s(2);
      if (p == 0) {
        return scale * (c == 4 || (c == 1 && !isPaired) ? (h + s(1)) + s(0) : (s(0) + s(1)) + h);
      }
      if (c == 4 || (c == 1 && !isPaired)) return scale * ((h + s(4)) + s(3));
      if (c == 3 && at.channel > 0) return scale * ((h + s(3)) + s(4));
      return scale * ((s(3) + s(4)) + h);
    }
    case 503:
      if (p == 0) {
        if (c == 4) return scale * (s(0) + f(-a, s(1), s(1)));
        return scale * (c == 3 || (at.isByte && isPaired) ? s(0) + b * s(1) : f(b, s(1), s(0)));
      }
      if (p == 1) {
        const bool isNested = c == 3 || (c == 1 && !at.isByte && isPaired);
        return scale * (isNested ? f(a, s(3), f(a, s(1), s(2))) : f(a, s(1) + s(3), s(2)));
      }
      return scale * (c == 4 ? s(4) + f(-a, s(3), s(3)) : f(b, s(3), s(4)));
    case 703:
      if (c == 3 || (c == 1 && isPaired)) {
        if (p == 0) return scale * f(a, s(2), s(0) + s(1));
        return scale * (p == 1 ? f(b, s(4), f(b, s(2), s(3))) : s(6) + f(a, s(4), s(5)));
      }
      if (p == 0) return scale * (c == 1 ? f(a, s(2), s(0)) + s(1) : f(a, s(2), s(1)) + s(0));
      return scale * (p == 1 ? f(c == 1 ? b : 1 - a, s(2) + s(4), s(3)) : f(a, s(4), s(6)) + s(5));
    case 904:
      if (p == 0) {
        if (c == 4) return scale * (f(0.25f, s(2), s(1)) + s(0));
        return scale * (isPaired ? f(0.25f, s(2), s(0) + s(1)) : f(0.25f, s(2), s(0)) + s(1));
      }
      if (p == 1) {
        return scale *
               (c == 4 ? f(0.75f, s(2), f(0.5f, s(4), s(3))) : f(0.5f, s(4), f(0.75f, s(2), s(3))));
      }
      if (p == 2) {
        return scale * (c == 4 || isPaired ? f(0.75f, s(6), f(0.5f, s(4), s(5)))
                                           : f(0.5f, s(4), f(0.75f, s(6), s(5))));
      }
      return scale *
             (c == 1 && isPaired ? s(8) + f(0.25f, s(6), s(7)) : f(0.25f, s(6), s(8)) + s(7));
    case 1007: {
      const float k1 = 0.142857149f, k2 = 0.285714298f, k3 = 0.428571433f, k4 = 0.571428597f,
                  k5 = 0.714285731f, k6 = 0.857142866f;
      const auto ofOne = [&] {
        if (p == 0) return f(k3, s(1), s(0));
        if (p == 1) return f(k6, s(2), k4 * s(1));
        if (p == 2) return s(3) + f(k1, s(2), k2 * s(4));
        if (p == 3) return f(k5, s(5), k5 * s(4));
        if (p == 4) return s(6) + f(k2, s(5), k1 * s(7));
        return p == 5 ? f(k4, s(8), k6 * s(7)) : s(9) + k3 * s(8);
      };
      const auto ofFour = [&] {
        if (p == 0) return f(k3, s(1), s(0));
        if (p == 1) return f(-k3, s(1), f(k6, s(2), s(1)));
        if (p == 2) return f(1 - k6, s(2), f(k2, s(4), s(3)));
        if (p == 3) return f(-k2, s(5), s(5)) + f(-k2, s(4), s(4));
        if (p == 4) return f(1 - k6, s(7), f(k2, s(5), s(6)));
        return p == 5 ? f(-k3, s(8), f(k6, s(7), s(8))) : f(k3, s(8), s(9));
      };
      return scale * (c == 1 ? ofOne() : ofFour());
    }
    case 401: {
      const bool isEven = c == 1 ? isInFour : isPaired;
      if (c == 4 && at.isByte && isInFour) return scale * ((s(0) + s(2)) + (s(1) + s(3)));
      return scale * (isEven ? (s(0) + s(1)) + (s(2) + s(3)) : ((s(0) + s(1)) + s(2)) + s(3));
    }
    case 702:
      if (p == 0) {
        return scale * (c == 1 && isPaired ? (s(0) + s(1)) + f(0.5f, s(3), s(2))
                                           : f(0.5f, s(3), s(0)) + (s(1) + s(2)));
      }
      if (c == 4) return scale * (f(0.5f, s(3), s(4)) + (s(5) + s(6)));
      return scale * (f(0.5f, s(3), s(6)) + (s(4) + s(5)));
    case 803:
      if (c == 4) {
        if (p == 0) return scale * (f(b, s(2), s(1)) + s(0));
        return scale * (p == 1 ? f(1 - b, s(2) + s(5), s(3) + s(4)) : f(b, s(5), s(7)) + s(6));
      }
      if (p == 0) return scale * (f(b, s(2), s(0)) + s(1));
      if (isPaired && at.number % 2 == 1) {
        return scale * (p == 1 ? (a * s(2) + s(3)) + (s(4) + a * s(5)) : (b * s(5) + s(6)) + s(7));
      }
      if (p == 2) return scale * (f(b, s(5), s(6)) + s(7));
      return scale *
             (isPaired ? f(a, s(5), s(3)) + f(a, s(2), s(4)) : f(a, s(2) + s(5), s(3) + s(4)));
    default:  // 8:1
      if (isInFour && at.number % 4 < 2) {
        return scale * (((s(0) + s(4)) + (s(2) + s(6))) + ((s(1) + s(5)) + (s(3) + s(7))));
      }
      if (isPaired) {
        return scale * (((s(0) + s(2)) + (s(4) + s(6))) + ((s(1) + s(3)) + (s(5) + s(7))));
      }
      return scale * (((s(0) + s(1)) + (s(2) + s(3))) + ((s(4) + s(5)) + (s(6) + s(7))));
  }
}

bool hasFormulas(int src, int dst, int channels) {
  const std::vector<std::pair<int, int>> always = {{2, 1}, {3, 2}, {4, 3}, {5, 4}, {6, 5}, {9, 8},
                                                   {3, 1}, {5, 2}, {5, 3}, {7, 3}, {4, 1}},
                                         notForThree = {{9, 4}, {10, 7}, {7, 2}, {8, 3}};
  const auto isIn = [=](const auto& list) {
    return std::count(list.begin(), list.end(), std::pair(src, dst)) > 0;
  };
  return isIn(always) || (channels != 3 && isIn(notForThree)) ||
         (channels == 1 && src == 8 && dst == 1);
}

template <typename Sum>
float resultOf(const Cover& at, Sum s) {
  const float columnScale = static_cast<float>(at.dst) / static_cast<float>(at.src);
  if (at.keepsHeight) return columnScale * sumInTurn(at, at.channels != 1, s);
  const bool isThird = at.src == 3 && at.dst == 1 && at.channels != 3;
  const float scale = isThird ? at.rowScale / 3 : columnScale * at.rowScale;
  const bool isFixed = hasFormulas(at.src, at.dst, at.channels);
  if (isFixed && at.isWhole()) return sumWholePeriod(at, scale, s);

  const auto x = [&](int k) { return s(at.index[k]); };
  const std::vector<float>& w = at.weight;
  const int taps = static_cast<int>(w.size());
  if (isFixed && at.src == 5 && at.dst == 2) {
    return scale * (at.phase == 0 ? (s(0) + s(1)) + 0.5f * s(2) : (0.5f * s(2) + s(3)) + s(4));
  }
  if (isFixed && at.src == 7 && at.dst == 2) {
    return scale * (at.phase == 0 ? f(0.5f, s(3), s(0)) + (s(1) + s(2))
                                  : f(0.5f, s(3), s(4)) + (s(5) + s(6)));
  }
  if (at.channels == 1 || isFixed) {
    if (taps == 2) return scale * f(w[0], x(0), w[1] * x(1));
    if (taps == 3) {
      if (at.channels == 1) return f(f(w[1], x(1), w[2] * x(2)), scale, (scale * w[0]) * x(0));
      return scale * f(w[2], x(2), f(w[0], x(0), w[1] * x(1)));
    }
    if (taps == 4 && !isFixed) {
      return scale * f(w[3], x(3), f(w[2], x(2), f(w[0], x(0), w[1] * x(1))));
    }
    if (taps == 4 && at.channels == 1) {
      return scale * f(w[1], x(1), f(w[0], x(0), f(w[3], x(3), w[2] * x(2))));
    }
    if (taps == 4) return scale * f(w[1], x(1), f(w[0], x(0), f(w[2], x(2), w[3] * x(3))));
  }
  const bool isFused = at.channels == 4 || (at.channels == 3 && !at.isSigned);
  return scale * sumInTurn(at, isFused, s);
}

template <typename Pixel>
Near meanOf(const resize::Axis& columns, const resize::Axis& rows, int column, int row,
            Pixel pixel) {
  double sum = 0, area = 0, magnitude = 0;
  for (int i = 0; i < rows.taps; ++i) {
    for (int k = 0; k < columns.taps; ++k) {
      const double covered = double{rows.weights[row % rows.dstUnits * rows.taps + i]} *
                             columns.weights[column % columns.dstUnits * columns.taps + k];
      const double value = pixel(columns.pixel(column, k), rows.pixel(row, i));
      sum += covered * value, magnitude += covered * std::abs(value), area += covered;
    }
  }
  return {sum / area, 4e-7 * magnitude / area};
}

template <typename T, int channels, typename Pixel>
auto superResult(const TileCase& tile, Pixel pixel, int x, int y, int c) {
  const resize::Axis &columns = tile.spec.x, &rows = tile.spec.y;
  const int column = tile.place.x + x, row = tile.place.y + y;
  const auto sumOf = [&](int sourceColumn) {
    float sum = 0;
    for (int k = 0; k < rows.taps; ++k) {
      const float weight = rows.weights[row % rows.dstUnits * rows.taps + k];
      if (weight != 0) sum = f(weight, pixel(sourceColumn, rows.pixel(row, k), c), sum);
    }
    return sum;
  };
  const float rowScale = static_cast<float>(rows.dstUnits) / static_cast<float>(rows.srcUnits);
  const int units = columns.dstUnits, period = column / units;
  const auto s = [&](int k) { return sumOf(period * columns.srcUnits + k); };
  if constexpr (std::is_same_v<T, float>) {
    // The other floats have free last bits.
    if (columns.srcUnits == 1) return Near{rows.srcUnits == 1 ? s(0) : rowScale * s(0), 0};
    if (columns.isHalved()) return Near{0.5f * rowScale * (s(0) + s(1)), 0};
    return meanOf(columns, rows, column, row, [&](int64_t i, int64_t j) { return pixel(i, j, c); });
  } else {
    if (columns.srcUnits == 1 && rows.srcUnits == 1) return static_cast<T>(s(0));
    if (columns.srcUnits == 1) return rounded<T>(rowScale * s(0));
    const int first = (tile.place.x + units - 1) / units;
    Cover at = {.src = columns.srcUnits,
                .dst = units,
                .channels = channels,
                .channel = c,
                .isByte = sizeof(T) == 1,
                .isSigned = std::is_signed_v<T>,
                .keepsHeight = rows.srcUnits == 1,
                .phase = column % units,
                .number = period - first,
                .count = (tile.place.x + tile.size.width) / units - first,
                .rowScale = rowScale,
                .index = {},
                .weight = {}};
    const int entry = at.phase * columns.taps;
    at.index.assign(columns.index + entry, columns.index + entry + columns.taps);
    at.weight.assign(columns.weights + entry, columns.weights + entry + columns.taps);
    return rounded<T>(resultOf(at, s));
  }
}

template <int channels, typename T>
void expectMeans(const std::vector<Ratio>& ratios, const Form<T>& form) {
  expectResized({nuqInterSuper}, channels, ratios, form,
                [](const TileCase& tile, auto pixel, int x, int y, int c) {
                  return superResult<T, channels>(tile, pixel, x, y, c);
                });
}

// With these, means are often halves, where the last bit of a sum or of its scale decides.
constexpr Ratio heights[] = {
    {{0, 48}, {0, 24}}, {{0, 48}, {0, 36}}, {{0, 48}, {0, 8}}, {{0, 3}, {0, 3}}};

TEST(ResizeSuper, AddsInTheOrderOfTheRatio) {
  const int ratios[][2] = {{2, 1}, {3, 2}, {4, 3}, {5, 4},  {6, 5}, {9, 8}, {3, 1}, {5, 2},
                           {5, 3}, {7, 3}, {9, 4}, {10, 7}, {4, 1}, {7, 2}, {8, 3}, {8, 1}};
  std::vector<Ratio> images;
  for (const auto& [src, dst] : ratios) {
    for (int periods : {1, 7, 22}) {
      for (const auto& [from, to] : heights) {
        images.push_back({{src * periods, from.height}, {dst * periods, to.height}});
      }
    }
  }
  const auto expect = [&]<int channels>(auto form) { expectMeans<channels>(images, form); };
#define EXPECT_MEANS expect.template operator()
  FOR_EACH_FORM(nuqiResizeSuper, EXPECT_MEANS);
}

TEST(ResizeSuper, AddsAllOtherRatiosInTurnOrInLanes) {
  std::vector<Ratio> images = {{{5, 9}, {5, 9}}, {{70, 100}, {70, 7}}, {{3601, 2}, {3, 1}}};
  const int widths[][2] = {{84, 72},  {84, 48},   {70, 21},   {100, 20}, {200, 60},
                           {180, 24}, {112, 16},  {150, 20},  {120, 30}, {170, 10},
                           {500, 23}, {1900, 31}, {1100, 997}};
  for (const auto& [src, dst] : widths) {
    for (const auto& [from, to] : heights) {
      images.push_back({{src, from.height}, {dst, to.height}});
    }
  }
  const auto expect = [&]<int channels>(auto form) { expectMeans<channels>(images, form); };
  FOR_EACH_FORM(nuqiResizeSuper, EXPECT_MEANS);
}

// The mean of the source under a result, by areas alone.
template <typename T, typename Pixel>
Near coveredMean(const TileCase& tile, Pixel pixel, int x, int y, int c) {
  const auto forCovered = [](const resize::Axis& axis, int result, auto use) {
    const double scale = static_cast<double>(axis.srcSize) / axis.dstSize;
    const double begin = result * scale, end = begin + scale;
    const int last = std::min(static_cast<int>(std::ceil(end)), axis.srcSize) - 1;
    for (int i = static_cast<int>(begin); i <= last; ++i) {
      use(i, (std::min(end, i + 1.0) - std::max<double>(begin, i)) / scale);
    }
  };
  double mean = 0, magnitude = 0;
  forCovered(tile.spec.y, tile.place.y + y, [&](int row, double height) {
    forCovered(tile.spec.x, tile.place.x + x, [&](int column, double width) {
      const double value = pixel(column, row, c);
      mean += width * height * value, magnitude += width * height * std::abs(value);
    });
  });
  return {mean, (std::is_integral_v<T> ? 0.5 : 0) + 2e-6 * magnitude};
}

template <int channels, typename T>
void expectCoveredMeans(const Form<T>& form) {
  const std::vector<Ratio> images = {
      {{44, 9}, {22, 3}},   {{66, 10}, {44, 8}}, {{52, 9}, {39, 4}},   {{35, 9}, {28, 2}},
      {{42, 7}, {35, 7}},   {{63, 6}, {56, 5}},  {{33, 6}, {11, 6}},   {{55, 5}, {22, 2}},
      {{55, 7}, {33, 3}},   {{49, 9}, {21, 8}},  {{63, 9}, {28, 4}},   {{70, 10}, {49, 7}},
      {{44, 8}, {11, 2}},   {{49, 7}, {14, 2}},  {{56, 8}, {21, 3}},   {{88, 8}, {11, 1}},
      {{100, 20}, {37, 9}}, {{300, 9}, {11, 1}}, {{1100, 5}, {997, 2}}};
  expectResized({nuqInterSuper}, channels, images, form,
                [](const TileCase& tile, auto pixel, int x, int y, int c) {
                  return coveredMean<T>(tile, pixel, x, y, c);
                });
}

TEST(ResizeSuper, IsTheMeanOfWhatItCovers) {
  FOR_EACH_FORM(nuqiResizeSuper, expectCoveredMeans);
}

// A call for a whole image whose rows are packed.
template <typename T, typename Function>
std::vector<T> reduced(Function function, const std::vector<T>& pixels, int channels, NuqSize src,
                       NuqSize dst) {
  SpecBuffer<> spec(src, dst, {nuqInterSuper});
  int32_t bytes = 0;
  EXPECT_EQ(nuqiResizeGetBufferSize_8u(spec.data(), dst, channels, &bytes), nuqOk);
  ExactBuffer buffer(bytes);
  std::vector<T> result(dst.width * dst.height * channels);
  const int pixelBytes = channels * sizeof(T);
  EXPECT_EQ(function(pixels.data(), src.width * pixelBytes, result.data(), dst.width * pixelBytes,
                     {0, 0}, dst, spec.data(), buffer.data()),
            nuqOk);
  return result;
}

// Except where images of single bytes or of 16 bits are halved.
TEST(ResizeSuper, RoundsAsTheCallersThreadDoes) {
  // Every other row is 3, the others 0: 1.5 on average.
  const std::vector<uint8_t> ones = {3, 3, 0, 0},
                             fours = {3, 3, 3, 3, 3, 3, 3, 3, 0, 0, 0, 0, 0, 0, 0, 0};
  std::vector<uint16_t> words(6 * 6);
  for (int i = 0; i < 36; ++i) words[i] = i / 6 % 2 == 0 ? 3 : 0;
  const auto reduceAll = [&] {
    return std::vector<int>{reduced(nuqiResizeSuper_8u_C1R, ones, 1, {2, 2}, {1, 1})[0],
                            reduced(nuqiResizeSuper_8u_C4R, fours, 4, {2, 2}, {1, 1})[0],
                            reduced(nuqiResizeSuper_16u_C1R, words, 1, {6, 6}, {3, 3})[0],
                            reduced(nuqiResizeSuper_16u_C1R, words, 1, {6, 6}, {2, 3})[0]};
  };
  EXPECT_EQ(reduceAll(), (std::vector<int>{2, 2, 2, 2}));
  const FloatScope scope(towardZero);
  EXPECT_EQ(reduceAll(), (std::vector<int>{2, 1, 2, 1}));
}

TEST(ResizeSuper, KeepsNegativeZerosOfHalvedImages) {
  const std::vector<float> zeros(8, -0.0f);
  EXPECT_TRUE(std::signbit(reduced(nuqiResizeSuper_32f_C1R, zeros, 1, {4, 2}, {2, 1})[0]));
  EXPECT_FALSE(std::signbit(reduced(nuqiResizeSuper_32f_C1R, zeros, 1, {2, 4}, {1, 1})[0]));
}

TEST(ResizeSuper, IsInfiniteWhereItCoversAnInfinitePixel) {
  const float infinity = std::numeric_limits<float>::infinity();
  for (int width : {5, 7, 8, 10, 31, 61}) {
    for (int results : {1, 2, 3, 4}) {
      if (results > width) continue;
      for (int at = 0; at < width; ++at) {
        std::vector<float> pixels(width * 2, 1);
        pixels[at] = infinity;
        const auto found = reduced(nuqiResizeSuper_32f_C1R, pixels, 1, {width, 2}, {results, 1});
        for (int x = 0; x < results; ++x) {
          const bool covers = at * results < (x + 1) * width && (at + 1) * results > x * width;
          if (covers) {
            EXPECT_EQ(found[x], infinity) << width << " to " << results << ", " << at;
          } else {
            EXPECT_FLOAT_EQ(found[x], 1) << width << " to " << results << ", " << at;
          }
        }
      }
    }
  }
}

}  // namespace
}  // namespace nuqi::test
