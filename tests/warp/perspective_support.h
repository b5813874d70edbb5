// Helpers for tests of perspective warps: scalar code that computes source points to the last bit,
// and a test that runs a function over transforms, borders, parts of the source and tiles.
#pragma once

#include <gtest/gtest.h>
#include <nuqi.h>

#include <cmath>
#include <functional>
#include <memory>
#include <vector>

#include "tests/support/exact_buffer.h"
#include "tests/support/test_image.h"
#include "warp/spec.h"

namespace nuqi::test {

// From destination to source.
struct PerspectiveWarp {
  NuqSize src, dst;
  NuqPerspectiveCoeffs coeffs;

  // Plain double arithmetic with a division per coordinate, meant for checks with a tolerance.
  // Exact comparisons use PlainPoints, which fixes the order of operations.
  warp::Point at(double x, double y) const {
    const auto line = [=, this](int i) {
      return coeffs[i][0] * x + coeffs[i][1] * y + coeffs[i][2];
    };
    return {line(0) / line(2), line(1) / line(2)};
  }
};

// Tilted, rotated and mirrored images, long rows, small sources, a warp without any perspective,
// and one whose rows are drawn together. The sources of the last two cross the horizon: with a
// constant border, any pixel of their destinations may show it.
inline const std::vector<PerspectiveWarp> perspectiveWarps = {
    {{40, 30}, {43, 37}, {{0.91, 0.13, -3.2}, {-0.08, 0.85, 2.1}, {0.002, 0.003, 1}}},
    {{23, 50}, {61, 29}, {{-0.41, 0.07, 24.3}, {0.23, 1.9, -3.7}, {0.01, -0.004, 1.1}}},
    {{50, 9}, {300, 6}, {{0.31, 0.11, -7.3}, {0.004, 1.7, -0.6}, {0.001, 0.01, 1}}},
    {{2, 2}, {21, 17}, {{0.13, 0.03, -0.7}, {-0.02, 0.12, -0.3}, {0.003, 0.002, 0.8}}},
    {{3, 7}, {19, 25}, {{0.21, 0.01, -0.61}, {0.03, 0.37, -1.1}, {0, 0.001, 1}}},
    {{16, 16}, {35, 33}, {{0.5, 0, -0.5}, {0, 0.5, -0.25}, {0, 0, 1}}},
    {{20, 1300}, {75, 35}, {{0.125, 0.25, 2}, {16, -0.125, 4.5}, {0.0005, 0.001, 1}}},
    {{80, 30}, {40, 35}, {{1.03, 0.01, 0.2}, {0.02, 0.97, -0.3}, {0.02, 0, 1}}},
    {{80, 30}, {441, 9}, {{0.7, 0, 0.25}, {0, 1, 0.5}, {0, 0.25, 1}}},
};

struct WarpForm {
  NuqDataType type;
  int channels;
  NuqInterpolation interpolation;
  double cubicB = 0, cubicC = 0;
};

// The values differ by channel, so that swapped channels show, and fit into uint8_t, the narrowest
// type tested.
constexpr double warpBorderValue[4] = {7, 100, 33, 200};

// A spec in a buffer of exactly the reported size. For some borders, it starts one byte later, at
// an odd address.
class PerspectiveSpec {
 public:
  PerspectiveSpec(const PerspectiveWarp& warp, const NuqRect& part, const WarpForm& form,
                  NuqBorderType border, bool hasSmoothEdge = false) {
    const auto& [src, dst, coeffs] = warp;
    const auto& [type, channels, interpolation, b, c] = form;
    constexpr NuqWarpDirection direction = nuqWarpBackward;
    int32_t bytes = 0, initBytes = 0;
    sizeStatus = nuqiWarpPerspectiveGetSize(
        src, &part, dst, type, coeffs, interpolation, direction, border, &bytes, &initBytes);
    status = sizeStatus;
    // Without a size there is no buffer, so callers must check the status before they use data()
    // or the operators.
    if (status < 0) return;
    buffer_ = std::make_unique<ExactBuffer>(bytes + border % 2);
    const auto init = interpolation == nuqInterNearest ? nuqiWarpPerspectiveNearestInit
                                                       : nuqiWarpPerspectiveLinearInit;
    ExactBuffer initBuffer(initBytes);
    status = interpolation == nuqInterCubic
                 ? nuqiWarpPerspectiveCubicInit(
                       src, &part, dst, type, coeffs, direction, channels, b, c, border,
                       warpBorderValue, hasSmoothEdge, data(), initBuffer.data())
                 : init(src, &part, dst, type, coeffs, direction, channels, border, warpBorderValue,
                        hasSmoothEdge, data());
  }

  void* data() { return buffer_->data(); }
  const warp::Spec& operator*() { return warp::Spec::in(data()); }
  const warp::Spec* operator->() { return &**this; }

  NuqStatus sizeStatus, status;

 private:
  std::unique_ptr<ExactBuffer> buffer_;
};

// The source points of some columns of a row, accumulated pixel by pixel.
class PlainPoints {
 public:
  // Starts at column 0 of firstRow. The matrix is kept by reference, so the spec it belongs to has
  // to outlive this object.
  PlainPoints(const double (&coeffs)[3][3], int firstRow) : c_(coeffs) {
    const auto at = [=, this](int i) { return std::fma(firstRow, c_[i][1], c_[i][2]); };
    x_ = at(0), y_ = at(1), scale_[0] = at(2), scale_[1] = at(2) + c_[2][0];
  }
  // Adds instead of multiplying by the row's number, so that rounding errors pile up in the same
  // way as in the functions under test. It must run once per row, even for rows without pixels.
  void nextRow() { x_ += c_[0][1], y_ += c_[1][1], scale_[0] += c_[2][1], scale_[1] += c_[2][1]; }

  // With one division per pixel. Long rows end with a full group of four.
  std::vector<warp::Point> dividedRow(int first, int last) const {
    const int count = last - first + 1;
    const int single = count < 423 ? 0 : (4 - count % 4) % 4;
    // Pixels before single and from grouped on advance one at a time, the others in groups of
    // four. A row of 10 has the groups 0 to 3 and 4 to 7, then the single pixels 8 and 9.
    const int grouped = single + (count - single) / 4 * 4;
    const double rows[] = {x_, y_, scale_[0]};
    std::vector<warp::Point> points;
    double next[3];
    for (int k = 0; k < 3; ++k) next[k] = std::fma(c_[k][0], first, rows[k]);
    for (int i = 0; i < count; ++i) {
      double value[3];
      for (int k = 0; k < 3; ++k) {
        const double step = c_[k][0];
        value[k] = next[k];
        if (i >= single && i < grouped) {
          // Equals step * (first + single) + rows[k]. Adding a step and taking it off again
          // matters for the rounding alone.
          const double start = std::fma(step, first + single + 1, -(step - rows[k]));
          value[k] = std::fma(step, (i - single) % 4, start);
          // Repeated sums of 4 * step, rather than one product, round like a loop that advances
          // four values at once.
          for (int group = 0; group < (i - single) / 4; ++group) value[k] += 4 * step;
          if ((i - single) % 4 == 3) next[k] += 4 * step;
        } else {
          next[k] += step;
        }
      }
      // One reciprocal and two products may round differently from the two divisions in
      // PerspectiveWarp::at.
      const double reciprocal = 1 / value[2];
      points.push_back({value[0] * reciprocal, value[1] * reciprocal});
    }
    return points;
  }

  // Computes groups of four, followed by one to four pixels that take turns in two entries. As
  // beyond is one less than the number of columns, the groups leave at least one pixel over: 8
  // columns give one group and 4 more pixels, 9 give two groups and 1.
  std::vector<warp::Point> row(int first, int last) const {
    const int beyond = last - first, grouped = beyond / 4 * 4;
    double x[4], y[4], scale[4];
    const auto begin = [&](double* values, double row, double step) {
      values[0] = std::fma(step, first, row);
      values[1] = step + values[0];
      values[2] = 2 * step + values[0];
      // Derived from the second value, not as 3 * step from the first, because the order of
      // additions decides the last bit.
      values[3] = 2 * step + values[1];
    };
    begin(x, x_, c_[0][0]);
    begin(y, y_, c_[1][0]);
    for (int i = 0; i < 4; ++i) scale[i] = std::fma(c_[2][0], first, scale_[i % 2]);
    for (int i = 2; i < 4; ++i) scale[i] += 2 * c_[2][0];

    std::vector<warp::Point> points;
    const auto add = [&](int i, double reciprocal) {
      points.push_back({x[i] * reciprocal, y[i] * reciprocal});
    };
    const auto advance = [&](int i, int pixels) {
      x[i] += pixels * c_[0][0], y[i] += pixels * c_[1][0], scale[i] += pixels * c_[2][0];
    };
    for (int k = 0; k < grouped; k += 4) {
      for (int i = 0; i < 4; ++i) {
        const int other = (i + 2) % 4;
        // The first group divides once per pixel. Later ones use 1 / p = 1 / (p * q) * q, where q
        // belongs to the column two away: for 2 and 4, 1 / 8 * 4 = 0.5. This needs a product that
        // is neither 0 nor too large.
        add(i, k == 0 ? 1 / scale[i] : 1 / (scale[i] * scale[other]) * scale[other]);
      }
      // Waits until the four points are added, as they need the unchanged denominators of their
      // partners.
      for (int i = 0; i < 4; ++i) advance(i, 4);
    }
    for (int k = grouped; k <= beyond; ++k) {
      // As grouped is a multiple of 4, an even k continues entry 0 and an odd k entry 1. Either
      // one then moves on by two columns.
      add(k % 2, 1 / scale[k % 2]);
      advance(k % 2, 2);
    }
    return points;
  }

 private:
  const double (&c_)[3][3];
  // The numerators at column 0 of the current row, and the denominators at columns 0 and 1.
  double x_, y_, scale_[2];
};

enum class PixelPart {
  Inside,
  OddLast,  // the last pixel inside, if their number is odd
  Edge
};

// The arguments of a rule that computes one channel of a result.
template <typename T>
struct PerspectiveSample {
  double x, y;
  PixelPart part;
  NuqPoint first, last;              // pixels that may be read
  std::function<T(int, int)> pixel;  // of the source, continued by the border
  const warp::Spec& spec;
  bool isConstant;  // pixels that may not be read have the border's value
};

// A source with the pixels in memory around it that its border promises, and no others.
template <typename T>
struct SourceInMemory {
  // Declared before the image, as members are initialized in this order and the image's size needs
  // both.
  int left, top;
  TestImage<T> image;
  SourceInMemory(NuqSize size, int channels, NuqBorderType border, Placement placement)
      : left((border & nuqBorderInMemoryLeft) != 0),
        top((border & nuqBorderInMemoryTop) != 0),
        image({size.width + left + ((border & nuqBorderInMemoryRight) != 0),
               size.height + top + ((border & nuqBorderInMemoryBottom) != 0), placement},
              channels) {}
  // Coordinates count from the source's first pixel, so -1 is valid if that side is in memory. The
  // step is in bytes, hence the detour through char.
  const T* at(int x, int y) const {
    return reinterpret_cast<const T*>(
        reinterpret_cast<const char*>(image.pixels() + (x + left) * image.channels()) +
        (y + top) * int64_t{image.step()});
  }
};

template <typename T, typename Warp, typename Rule>
void expectPerspectiveWarp(const WarpForm& form, const std::vector<NuqBorderType>& borders,
                           Warp function, Rule rule) {
  for (const PerspectiveWarp& warp : perspectiveWarps) {
    const auto [width, height] = warp.src;
    // The second part reaches below the source: for 40 x 30 pixels, it is {13, 7, 21, 30}, and its
    // rows 7 to 36 have to be cut after 29.
    for (const NuqRect& part :
         {nuqiWarpGetRectInfinite(), NuqRect{width / 3, height / 4, width / 2 + 1, height}}) {
      for (NuqBorderType border : borders) {
        PerspectiveSpec spec(warp, part, form, border);
        // A source that crosses the horizon is only drawn with a constant border.
        if (spec.status == nuqErrCoefficients) continue;
        ASSERT_GE(spec.status, 0);
        const bool isWhole = part.x < 0;
        const SourceInMemory<T> src(warp.src, form.channels, border,
                                    isWhole ? Placement::EndsAtGuard : Placement::BottomUp);
        expectTiles<T>(warp, spec, form, src, function, rule);
        // An ASSERT that fails in expectTiles leaves that function alone, so the loops have to be
        // stopped here.
        if (::testing::Test::HasFatalFailure()) {
          FAIL() << "type " << form.type << ", " << form.channels << " channels, "
                 << "transform " << &warp - perspectiveWarps.data() << ", border " << std::hex
                 << border << (isWhole ? "" : ", part of the source");
        }
      }
    }
  }
}

// Predicts the image and the status that a drawing function should produce for a tile, calling
// rule for one channel of one pixel at a time, and compares both.
template <typename T, typename Warp, typename Rule>
void expectTiles(const PerspectiveWarp& warp, PerspectiveSpec& spec, const WarpForm& form,
                 const SourceInMemory<T>& src, Warp function, Rule rule) {
  const auto [width, height] = warp.dst;
  const warp::BorderWord border = spec->border;
  // If the pixels around the source are in memory on all sides, they take the place of the border.
  const bool isReplicated = border.is(nuqBorderReplicate) && !border.isAllInMemory();
  const bool isConstant =
      spec->drawsAllRows || (border.is(nuqBorderConstant) && !border.isAllInMemory());
  const bool isCubic = form.interpolation == nuqInterCubic;
  const bool isOuter = isConstant || (isCubic && !border.isAllInMemory());
  const auto has = [&](NuqBorderType side) { return isCubic && (border.word & side) != 0; };
  const bool isOpen = !isReplicated && !isConstant;
  // With a transparent border, a cubic may read a column or row in memory before the source, so
  // the readable range starts at -1 there instead of 0.
  const NuqPoint first = {
      -(isOpen && has(nuqBorderInMemoryLeft)), -(isOpen && has(nuqBorderInMemoryTop))};
  const NuqPoint last = {warp.src.width - !has(nuqBorderInMemoryRight),
                         warp.src.height - !has(nuqBorderInMemoryBottom)};
  int32_t bufferSize = 0;
  ASSERT_EQ(nuqiWarpGetBufferSize(spec.data(), warp.dst, &bufferSize), nuqOk);
  ExactBuffer buffer(bufferSize);

  // The whole destination, a part of it, a single column, and a tile that reaches beyond it.
  for (const NuqRect& tile :
       {NuqRect{0, 0, width, height}, NuqRect{width / 3, height / 4, width / 2, height / 2},
        NuqRect{width / 2, 0, 1, height}, NuqRect{width / 2, 1, width, height}}) {
    // The expected image starts as a copy, so pixels that aren't drawn must keep their old values.
    TestImage<T> dst({width, height}, form.channels), expected = dst;
    const warp::Span columns = {tile.x, std::min(tile.x + tile.width, width) - 1};
    const warp::Span rows = {tile.y, std::min(tile.y + tile.height, height) - 1};
    const auto set = [&](int x, int y, auto value) {
      for (int c = 0; c < form.channels; ++c) expected.set(x, y, c, value(c));
    };
    const auto borderAt = [](int c) { return static_cast<T>(warpBorderValue[c]); };
    bool isDrawn = isReplicated || isConstant;
    if (spec->warning == nuqOk) {
      // Without a source rectangle, a constant border covers the whole tile first. The pixels near
      // the source replace it below.
      if (border.is(nuqBorderConstant) && !spec->hasSourceRect) {
        for (int y = rows.first; y <= rows.last; ++y) {
          for (int x = columns.first; x <= columns.last; ++x) set(x, y, borderAt);
        }
      }
      const warp::RowTable& drawn = isOuter ? spec->outer : spec->inner;
      const warp::Span drawnRows = isReplicated ? rows : drawn.rows.intersection(rows);
      PlainPoints points(spec->toSource, drawnRows.first);
      // nextRow stands in the loop's header so that it also runs for rows skipped by continue. The
      // sums start at the first drawn row of the tile, so the tile influences the rounding.
      for (int y = drawnRows.first; y <= drawnRows.last; ++y, points.nextRow()) {
        const warp::Span all = isReplicated ? columns : drawn.of(y).intersection(columns);
        if (all.isEmpty()) continue;
        isDrawn = true;
        const warp::Span inside = spec->inner.of(y).intersection(all);
        const std::vector<warp::Point> row =
            spec->drawsAllRows ? points.dividedRow(all.first, all.last)
                               : points.row(all.first, all.last);
        for (int x = all.first; x <= all.last; ++x) {
          const PixelPart part =
              !inside.contains(x) ? PixelPart::Edge
              : x == inside.last && inside.count() % 2 == 1
                  ? PixelPart::OddLast
                  : PixelPart::Inside;
          set(x, y, [&](int c) {
            const auto pixel = [&](int px, int py) -> T {
              const int cx = std::clamp(px, first.x, last.x), cy = std::clamp(py, first.y, last.y);
              // Coordinates that the clamp has moved belong to a pixel that may not be read. A
              // constant border shows its value there, other borders the nearest readable pixel.
              if (isConstant && (px != cx || py != cy)) return borderAt(c);
              T value;
              std::memcpy(&value, src.at(cx, cy) + c, sizeof value);
              return value;
            };
            const warp::Point& at = row[x - all.first];
            return rule(
                PerspectiveSample<T>{at.x, at.y, part, first, last, pixel, *spec, isConstant});
          });
        }
      }
    }
    // The function takes the address of the tile's first pixel, although the tile's offset is
    // passed as well.
    T* const to = reinterpret_cast<T*>(
        reinterpret_cast<char*>(dst.pixels() + tile.x * form.channels) + tile.y * dst.step());
    const NuqStatus status = function(
        src.at(spec->srcRect.x, spec->srcRect.y), src.image.step(), to, dst.step(),
        NuqPoint{tile.x, tile.y}, NuqSize{tile.width, tile.height}, spec.data(), buffer.data());
    const bool isCut = tile.x + tile.width > width || tile.y + tile.height > height;
    // A missing source takes precedence over a cut tile, and a cut tile over success.
    ASSERT_EQ(status, spec->warning != nuqOk || !isDrawn ? nuqWarnQuadOutside
                      : isCut                            ? nuqWarnAdjusted
                                                         : nuqOk);
    ASSERT_SAME_IMAGE(dst, expected) << "tile " << tile.x << ", " << tile.y;
  }
}

// Pastes names such as nuqiWarpPerspectiveLinear_8u_C1R, so the first argument must be a plain
// name. Four types with three layouts make 12 calls.
#define FOR_EACH_PERSPECTIVE(function, expect)                  \
  FOR_EACH_PERSPECTIVE_LAYOUT(function, expect, 8u, uint8_t);   \
  FOR_EACH_PERSPECTIVE_LAYOUT(function, expect, 16u, uint16_t); \
  FOR_EACH_PERSPECTIVE_LAYOUT(function, expect, 16s, int16_t);  \
  FOR_EACH_PERSPECTIVE_LAYOUT(function, expect, 32f, float)
#define FOR_EACH_PERSPECTIVE_LAYOUT(function, expect, code, T) \
  expect<T>(nuqDataType##code, 1, function##_##code##_C1R);    \
  expect<T>(nuqDataType##code, 3, function##_##code##_C3R);    \
  expect<T>(nuqDataType##code, 4, function##_##code##_C4R)

}  // namespace nuqi::test
