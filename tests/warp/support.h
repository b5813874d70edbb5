// Helpers for tests of affine warps: specs and work buffers of exactly the reported sizes, and a
// test that runs a function over whole images and tiles.
#pragma once

#include <gtest/gtest.h>
#include <nuqi.h>

#include <cmath>
#include <functional>
#include <memory>
#include <optional>
#include <vector>

#include "tests/support/exact_buffer.h"
#include "tests/support/test_image.h"

namespace nuqi::test {

// An affine warp, given from destination to source. Coefficients with few significant bits make
// source points exact, whatever the order of summation.
struct AffineWarp {
  NuqSize src, dst;
  NuqAffineCoeffs coeffs;

  // Translations by whole pixels copy pixels, whatever the interpolation.
  bool isTranslation() const {
    const auto& [x, y] = coeffs;
    return x[0] == 1 && x[1] == 0 && y[0] == 0 && y[1] == 1 && x[2] == std::floor(x[2]) &&
           y[2] == std::floor(y[2]);
  }
  bool isScaling() const { return coeffs[0][1] == 0 && coeffs[1][0] == 0; }
  double x(int dx, int dy) const { return coeffs[0][0] * dx + coeffs[0][1] * dy + coeffs[0][2]; }
  double y(int dx, int dy) const { return coeffs[1][0] * dx + coeffs[1][1] * dy + coeffs[1][2]; }
};

inline std::ostream& operator<<(std::ostream& out, const AffineWarp& warp) {
  out << warp.src.width << " x " << warp.src.height << " to " << warp.dst.width << " x "
      << warp.dst.height << " {";
  for (const auto& row : warp.coeffs) out << row[0] << ", " << row[1] << ", " << row[2] << "; ";
  return out << "}";
}

// Rotated, sheared, mirrored, enlarged, reduced, translated by whole pixels and by fractions, and
// with rows that are drawn together.
inline const std::vector<AffineWarp> affineWarps = {
    {{20, 15}, {43, 31}, {{0.75, 0.25, -4.5}, {-0.25, 0.5, 3.25}}},
    {{33, 9}, {21, 40}, {{0.125, -0.875, 20}, {0.5, 0.125, -2}}},
    {{12, 12}, {70, 5}, {{-0.25, 0, 13.5}, {0, 1.5, 2.25}}},
    {{50, 40}, {17, 19}, {{3, 0.5, -2}, {-0.5, 2.5, 1}}},
    {{10, 7}, {300, 6}, {{0.03125, 0, -0.25}, {0, 1, 0.5}}},
    {{16, 16}, {20, 20}, {{1, 0, -3}, {0, 1, 4}}},
    {{16, 16}, {20, 20}, {{1, 0, 17}, {0, 1, 4}}},
    {{16, 16}, {20, 20}, {{1, 0, -23}, {0, 1, 4}}},
    {{50, 60}, {90, 80}, {{0.75, 0, -3.5}, {0, -0.875, 65}}},
    {{2, 2}, {11, 11}, {{0.25, 0, -0.75}, {0, 0.25, -0.5}}},
    {{20, 1300}, {75, 35}, {{0.125, 0.25, 2}, {16, -0.125, 4.5}}},
    {{230, 22}, {220, 20}, {{1.00390625, 0, 2.125}, {0, 1, -0.5}}},
    {{800, 6}, {270, 5}, {{2.96875, 0, -1}, {0, 1, 0.5}}},
};

inline const std::vector<NuqBorderType> warpBorders = {
    nuqBorderTransparent, nuqBorderReplicate, nuqBorderConstant, nuqBorderInMemoryAll};

// A spec in a buffer of exactly the reported size. For some borders, it starts one byte later, at
// an odd address.
class WarpSpec {
 public:
  template <typename Init>
  WarpSpec(const AffineWarp& warp, NuqDataType type, NuqInterpolation interpolation,
           NuqBorderType border, Init init) {
    int32_t bytes = 0, initBytes = 0;
    const NuqStatus warning = nuqiWarpAffineGetSize(
        warp.src, warp.dst, type, warp.coeffs, interpolation, nuqWarpBackward, border, &bytes,
        &initBytes);
    EXPECT_GE(warning, 0) << warp;
    buffer_ = std::make_unique<ExactBuffer>(bytes + border % 2);
    ExactBuffer initBuffer(initBytes);
    status_ = init(data(), initBuffer.data());
    // The size query doesn't know whether a cubic smooths, and so whether a translation only copies
    // pixels.
    if (interpolation != nuqInterCubic || !warp.isTranslation()) {
      EXPECT_EQ(status_, warning) << warp;
    }
  }

  NuqStatus status() const { return status_; }
  void* data() { return buffer_->data(); }

 private:
  NuqStatus status_;
  std::unique_ptr<ExactBuffer> buffer_;
};

constexpr double warpBorderValue[4] = {7, 100, 33, 200};

// The arguments of a rule that computes one channel of a result.
template <typename T>
struct WarpPoint {
  double x, y;   // in the source
  NuqSize last;  // the source's last column and row
  // The point's run: neighbours in the tile's row that all lie inside the source, or all outside.
  bool isInside;
  int index, runLength;
  int channel;
  T found;  // the actual result, for rules with a tolerance
  const AffineWarp& warp;
  bool isFading;                     // it blends with a constant border
  std::function<T(int, int)> pixel;  // of the source, continued by the border
};

// Runs a function over transforms, borders and tiles.
//
// The rule computes results whose points lie in the source or, with a constant border, up to
// `reach` pixels outside; with a replicated border, it computes all. Other pixels have the border's
// value, or keep their own.
template <typename T>
void expectAffineWarp(
    NuqDataType type, int channels, NuqInterpolation interpolation, double reach,
    Callable<NuqStatus(const T*, int, T*, int, NuqPoint, NuqSize, const void* spec, void* buffer)>
        warp,
    Callable<NuqStatus(const AffineWarp&, NuqDataType, int channels, NuqBorderType, void* spec,
                       void* buffer)>
        init,
    Callable<T(const WarpPoint<T>&)> rule, bool copiesPixels = true) {
  for (const AffineWarp& affine : affineWarps) {
    for (NuqBorderType border : warpBorders) {
      WarpSpec spec(affine, type, interpolation, border, [&](void* buffer, void* initBuffer) {
        return init(affine, type, channels, border, buffer, initBuffer);
      });
      int32_t bufferSize = 0;
      ASSERT_EQ(nuqiWarpGetBufferSize(spec.data(), affine.dst, &bufferSize), nuqOk);
      ExactBuffer buffer(bufferSize);
      // Pixels in memory around the source.
      const int margin = border == nuqBorderInMemoryAll ? 3 : 0;
      const TestImage<T> image(
          {affine.src.width + 2 * margin, affine.src.height + 2 * margin}, channels);
      const auto* const src = reinterpret_cast<const T*>(
          reinterpret_cast<const char*>(image.pixels() + margin * channels) +
          margin * image.step());
      const NuqSize last = {affine.src.width - 1, affine.src.height - 1};

      // The whole destination, a part of it, a tile that reaches beyond it, and a corner that few
      // sources reach.
      const int width = affine.dst.width, height = affine.dst.height;
      for (const NuqRect& tile :
           {NuqRect{0, 0, width, height}, NuqRect{width / 3, height / 4, width / 2, height / 2},
            NuqRect{width / 2, 1, width, height}, NuqRect{width - 2, height - 2, 2, 2}}) {
        TestImage<T> dst({width, height}, channels), expected = dst;
        T* const to = reinterpret_cast<T*>(
            reinterpret_cast<char*>(dst.pixels() + tile.x * channels) + tile.y * dst.step());
        const NuqStatus status = warp(src, image.step(), to, dst.step(), NuqPoint{tile.x, tile.y},
                                      NuqSize{tile.width, tile.height}, spec.data(), buffer.data());
        const bool isFilled = border == nuqBorderReplicate || border == nuqBorderConstant;
        if (isFilled) {
          const bool isCut = tile.x + tile.width > width || tile.y + tile.height > height;
          ASSERT_EQ(status, isCut ? nuqWarnAdjusted : nuqOk) << affine << ", border " << border;
        }
        ASSERT_GE(status, 0);
        expected.forEach([&](int x, int y, int c) {
          const bool isInTile =
              x >= tile.x && x < tile.x + tile.width && y >= tile.y && y < tile.y + tile.height;
          if (!isInTile || spec.status() == nuqWarnQuadOutside) return;
          const double sx = affine.x(x, y), sy = affine.y(x, y);
          const auto isWithin = [&](double beyond) {
            return sx >= -beyond && sy >= -beyond && sx <= last.width + beyond &&
                   sy <= last.height + beyond;
          };
          const auto pixel = [&](int px, int py) -> T {
            const int cx = std::clamp(px, 0, last.width), cy = std::clamp(py, 0, last.height);
            if (margin == 0 && border == nuqBorderConstant && (px != cx || py != cy)) {
              return static_cast<T>(warpBorderValue[c]);
            }
            return margin > 0 ? image.at(px + margin, py + margin, c) : image.at(cx, cy, c);
          };
          const auto isInside = [&](int column) {
            const double px = affine.x(column, y), py = affine.y(column, y);
            return px >= 0 && py >= 0 && px <= last.width && py <= last.height;
          };
          const bool inside = isInside(x);
          int begin = x, end = x + 1;
          while (begin > tile.x && isInside(begin - 1) == inside) --begin;
          while (end < std::min(width, tile.x + tile.width) && isInside(end) == inside) ++end;
          const bool isDrawn =
              border == nuqBorderReplicate || isWithin(border == nuqBorderConstant ? reach : 0);
          if (isDrawn && copiesPixels && affine.isTranslation()) {
            expected.set(x, y, c, pixel(static_cast<int>(sx), static_cast<int>(sy)));
          } else if (isDrawn) {
            expected.set(
                x, y, c,
                rule(WarpPoint<T>{sx, sy, last, inside, x - begin, end - begin, c, dst.at(x, y, c),
                                  affine, border == nuqBorderConstant && !inside, pixel}));
          } else if (border == nuqBorderConstant) {
            expected.set(x, y, c, static_cast<T>(warpBorderValue[c]));
          }
        });
        ASSERT_SAME_IMAGE(dst, expected)
            << affine << ", border " << border << ", tile " << tile.x << ", " << tile.y;
      }
    }
  }
}

#define FOR_EACH_WARP(function, expect)                 \
  FOR_EACH_WARP_LAYOUT(function, expect, 8u, uint8_t)   \
  FOR_EACH_WARP_LAYOUT(function, expect, 16u, uint16_t) \
  FOR_EACH_WARP_LAYOUT(function, expect, 16s, int16_t)  \
  FOR_EACH_WARP_LAYOUT(function, expect, 32f, float)    \
  FOR_EACH_WARP_LAYOUT(function, expect, 64f, double)
#define FOR_EACH_WARP_LAYOUT(function, expect, code, T)     \
  expect<T, 1>(nuqDataType##code, function##_##code##_C1R); \
  expect<T, 3>(nuqDataType##code, function##_##code##_C3R); \
  expect<T, 4>(nuqDataType##code, function##_##code##_C4R);

}  // namespace nuqi::test
