#include <nuqi/resize_antialiasing.h>

#include "tests/resize/sums.h"

namespace nuqi::test {
namespace {

template <typename T, int channels, typename Pixel>
Near filteredResultNear(const TileCase& tile, Pixel pixel, int x, int y, int c) {
  const resize::Axis &columns = tile.spec.x, &rows = tile.spec.y;
  const int column = tile.place.x + x, row = tile.place.y + y;
  const auto [left, right] = tile.innerColumns();
  const auto [top, bottom] = tile.innerRows();
  std::vector<float> weightsX, weightsY;
  for (int k = 0; k < columns.taps; ++k) weightsX.push_back(columns.weight(column, k));
  for (int k = 0; k < rows.taps; ++k) weightsY.push_back(rows.weight(row, k));
  const auto tap = [&](int i, int k) {
    return static_cast<float>(pixel(columns.index[column] + i - (columns.taps / 2 - 1),
                                    rows.index[row] + k - (rows.taps / 2 - 1), c));
  };

  if (x < left || x >= right || y < top || y >= bottom) {
    double sum = 0, size = 0;
    for (int k = 0; k < rows.taps; ++k) {
      for (int i = 0; i < columns.taps; ++i) {
        const double product = double{tap(i, k)} * weightsX[i] * weightsY[k];
        sum += product, size += std::abs(product);
      }
    }
    const double error = 1e-6 * size;
    if constexpr (std::is_same_v<T, float>) return {sum, error};
    // Cut off towards 0.
    const double lowest = std::numeric_limits<T>::min(), highest = std::numeric_limits<T>::max();
    if (sum > highest + error) return {highest, 0};
    if (sum < lowest - error) return {lowest, 0};
    return {sum > 0 ? sum - 0.5 : sum + 0.5, 0.5 + error};
  }

  const int width = right - left, inRow = x - left;
  const auto alongRow = [&](int k) {
    std::vector<float> taps;
    for (int i = 0; i < columns.taps; ++i) taps.push_back(tap(i, k));
    return sumAlongRow<T, channels>(taps, weightsX, inRow, width);
  };
  const bool isLeftOver = inRow * channels + c >= width * channels / 4 * 4;
  std::vector<float> filtered;
  for (int k = 0; k < rows.taps; ++k) filtered.push_back(alongRow(k));
  const float sum = rows.taps == 2 ? interpolate(filtered, weightsY[1], !isLeftOver)
                    : rows.taps > 6
                        ? sumManyRows<T>(filtered, weightsY, isLeftOver)
                        : PlainSum(
                              rows.taps, [&](int k) { return filtered[k + rows.taps / 2 - 1]; },
                              [&](int k) { return weightsY[k]; })
                              .downColumn(rows.taps, false, isLeftOver);
  return {static_cast<double>(rounded<T>(sum)), 0};
}

// Enlargements, with the plain filters, and reductions to taps in all numbers from 4 to 24.
const std::vector<Ratio> reductions = {
    {{9, 8}, {23, 13}}, {{31, 6}, {23, 6}},  {{41, 21}, {19, 9}}, {{47, 30}, {15, 10}},
    {{90, 9}, {23, 9}}, {{70, 30}, {18, 9}}, {{5, 5}, {2, 2}},    {{1400, 4}, {1030, 1}}};

template <int channels, typename T>
void expectFiltered(const Form<T>& form) {
  const auto rule = [](const TileCase& tile, auto pixel, int x, int y, int c) {
    return filteredResultNear<T, channels>(tile, pixel, x, y, c);
  };
  const int someSides[] = {0, nuqBorderInMemoryTop | nuqBorderInMemoryLeft, nuqBorderInMemoryAll};
  expectResized({nuqInterLinear, true}, channels, reductions, form, rule);
  expectResized({nuqInterCubic, true}, channels, reductions, form, rule, someSides);
  expectResized({nuqInterLanczos, true, 3}, channels, reductions, form, rule, someSides);
}

TEST(ResizeAntialiasing, WeighsAllThePixelsUnderAResult) {
  FOR_EACH_FORM(nuqiResizeAntialiasing, expectFiltered);
}

}  // namespace
}  // namespace nuqi::test
