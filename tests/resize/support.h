// Resizes for tests: specs and work buffers of exactly the reported sizes, and all kinds of tiles.
#pragma once

#include <gtest/gtest.h>
#include <nuqi.h>

#include <memory>
#include <span>
#include <string>
#include <vector>

#include "resize/spec.h"
#include "tests/support/exact_buffer.h"
#include "tests/support/neighbourhood.h"

namespace nuqi::test {

// How a resize interpolates. The initialisations differ in their last arguments.
struct Interpolation {
  NuqInterpolation code;
  bool isAntialiasing = false;
  uint32_t lobes = 0;
  float b = 0, c = 0.5f;
};

inline std::ostream& operator<<(std::ostream& out, const Interpolation& interpolation) {
  return out << (interpolation.isAntialiasing ? "antialiasing " : "interpolation ")
             << interpolation.code << ", lobes " << interpolation.lobes;
}

template <bool isLong = false>
class SpecBuffer {
 public:
  SpecBuffer(NuqSize src, NuqSize dst, const Interpolation& how, NuqDataType type = nuqDataType8u) {
    const NuqSizeL srcL = {src.width, src.height}, dstL = {dst.width, dst.height};
    std::conditional_t<isLong, int64_t, int32_t> bytes = 0, initBytes = 0;
    if constexpr (isLong) {
      EXPECT_EQ(
          nuqiResizeGetSize_L(&srcL, &dstL, type, how.code, how.isAntialiasing, &bytes, &initBytes),
          nuqOk);
    } else {
      const auto getSize = type == nuqDataType64f ? nuqiResizeGetSize_64f : nuqiResizeGetSize_16s;
      EXPECT_EQ(getSize(src, dst, how.code, how.isAntialiasing, &bytes, &initBytes), nuqOk);
    }
    buffer_ = std::make_unique<ExactBuffer>(bytes);
    ExactBuffer initBuffer(initBytes);
    const auto init = [&](auto plain, auto withLongSizes, auto... more) {
      if constexpr (isLong) {
        return withLongSizes(&srcL, &dstL, type, more...);
      } else {
        return plain(src, dst, more...);
      }
    };
    void *const spec = buffer_->data(), *const scratch = initBuffer.data();
    NuqStatus status = nuqErrNotSupported;
    if (how.isAntialiasing) {
      status = how.code == nuqInterLinear ? init(nuqiResizeAntialiasingLinearInit,
                                                 nuqiResizeAntialiasingLinearInit_L, spec, scratch)
               : how.code == nuqInterCubic
                   ? init(nuqiResizeAntialiasingCubicInit, nuqiResizeAntialiasingCubicInit_L, how.b,
                          how.c, spec, scratch)
                   : init(nuqiResizeAntialiasingLanczosInit, nuqiResizeAntialiasingLanczosInit_L,
                          how.lobes, spec, scratch);
    } else if (how.code == nuqInterNearest) {
      status = init(nuqiResizeNearestInit_32f, nuqiResizeNearestInit_L, spec);
    } else if (how.code == nuqInterLinear) {
      status = init(type == nuqDataType8u    ? nuqiResizeLinearInit_8u
                    : type == nuqDataType64f ? nuqiResizeLinearInit_64f
                                             : nuqiResizeLinearInit_16s,
                    nuqiResizeLinearInit_L, spec);
    } else if (how.code == nuqInterCubic) {
      status = init(nuqiResizeCubicInit_16u, nuqiResizeCubicInit_L, how.b, how.c, spec, scratch);
    } else if (how.code == nuqInterLanczos) {
      status = init(nuqiResizeLanczosInit_32f, nuqiResizeLanczosInit_L, how.lobes, spec, scratch);
    } else if (how.code == nuqInterSuper) {
      status = init(nuqiResizeSuperInit_16u, nuqiResizeSuperInit_L, spec);
    }
    EXPECT_EQ(status, nuqOk) << how;
  }

  void* data() { return buffer_->data(); }
  const resize::Spec& spec() { return resize::Spec::in(data()); }

 private:
  std::unique_ptr<ExactBuffer> buffer_;
};

// Where the results of one call lie. A result belongs to an edge when its taps leave the source on
// a side that is not in memory, wherever tiles begin.
struct TileCase {
  const resize::Spec& spec;
  NuqPoint place;
  NuqSize size;
  NuqBorderType border;

  struct Span {
    int begin, end;
  };
  // The columns or rows of the tile that belong to no edge.
  Span innerColumns() const {
    return inner(spec.x, place.x, size.width, nuqBorderInMemoryLeft, nuqBorderInMemoryRight);
  }
  Span innerRows() const {
    return inner(spec.y, place.y, size.height, nuqBorderInMemoryTop, nuqBorderInMemoryBottom);
  }

 private:
  Span inner(const resize::Axis& axis, int begin, int length, int lowSide, int highSide) const {
    Span span = {0, length};
    const auto position = [&](int i) {
      return (begin + i + 0.5) * axis.srcSize / axis.dstSize - 0.5;
    };
    const int radius = axis.taps / 2;
    if ((border & lowSide) == 0) {
      while (span.begin < length && position(span.begin) < radius - 1) ++span.begin;
    }
    if ((border & highSide) == 0) {
      while (span.end > span.begin && position(span.end - 1) >= axis.srcSize - radius) --span.end;
    }
    return span;
  }
};

struct Ratio {
  NuqSize src, dst;
};

// The 32-bit and the 64-bit function of a type and layout. Those that have no border are called as
// if they had one.
template <typename T, typename Point, typename Size, typename Step>
using ResizeFunction = NuqStatus (*)(const T* src, Step srcStep, T* dst, Step dstStep, Point offset,
                                     Size size, NuqBorderType border, const T* value,
                                     const void* spec, void* buffer);
template <typename T>
struct Form {
  ResizeFunction<T, NuqPoint, NuqSize, int32_t> plain;
  ResizeFunction<T, const NuqPointL*, const NuqSizeL*, int64_t> withLongSizes;
};

template <auto function, typename T, typename Step, typename Point, typename Size>
NuqStatus withoutBorder(const T* src, Step srcStep, T* dst, Step dstStep, Point offset, Size size,
                        NuqBorderType, const T*, const void* spec, void* buffer) {
  return function(src, srcStep, dst, dstStep, offset, size, spec, buffer);
}

template <typename T, auto plain, auto withLongSizes>
Form<T> formOf() {
  if constexpr (std::is_same_v<decltype(plain), decltype(Form<T>::plain)>) {
    return {plain, withLongSizes};
  } else {
    return {withoutBorder<plain>, withoutBorder<withLongSizes>};
  }
}

template <typename T>
constexpr NuqDataType dataType = std::is_same_v<T, uint8_t>    ? nuqDataType8u
                                 : std::is_same_v<T, uint16_t> ? nuqDataType16u
                                 : std::is_same_v<T, int16_t>  ? nuqDataType16s
                                 : std::is_same_v<T, float>    ? nuqDataType32f
                                                               : nuqDataType64f;

// What a rule can return where last bits are free.
struct Near {
  double value, tolerance;
};
template <typename T>
T settled(T expected, T) {
  return expected;
}
template <typename T>
T settled(Near expected, T found) {
  const bool isNear = std::abs(found - expected.value) <= expected.tolerance;
  return isNear ? found : static_cast<T>(expected.value);
}

// Resizes whole images and tiles of them, with any sides in memory, and compares every byte with a
// rule: rule(tile, pixel, x, y, channel) gives the result at a place in the tile out of the
// source's pixel(column, row, channel).
template <typename T, typename Rule>
void expectResized(const Interpolation& how, int channels, const std::vector<Ratio>& ratios,
                   const Form<T>& form, Rule rule, std::span<const int> allSides = sidesInMemory) {
  const Placement placements[] = {Placement::EndsAtGuard, Placement::StartsAtGuard,
                                  Placement::Contiguous, Placement::BottomUp};
  const bool hasBorder = how.code != nuqInterNearest && how.code != nuqInterSuper;
  size_t turn = 0;
  for (const auto& [src, dst] : ratios) {
    SpecBuffer<> plain(src, dst, how, dataType<T>);
    SpecBuffer<true> withLongSizes(src, dst, how, dataType<T>);
    const resize::Spec& spec = plain.spec();
    const Mask mask(spec.x.taps + 1, spec.y.taps + 1);
    const NuqSize half = {dst.width / 2, dst.height / 3};
    const NuqRect tiles[] = {
        {0, 0, dst.width, dst.height},
        {half.width, half.height, dst.width - half.width, dst.height - half.height},
        {0, half.height, half.width + 1, 1}};
    for (int sides : allSides) {
      if (!hasBorder && sides != 0) break;
      const NuqBorderType border = nuqBorderReplicate | sides;
      Neighbourhood<T> source({src.width, src.height, placements[turn++ % 4]}, channels, mask,
                              border);
      const auto pixel = [&](int column, int row, int c) { return source.at(column, row, c); };
      for (const auto& [left, top, width, height] : tiles) {
        const NuqPoint place = {left, top};
        const TileCase tile = {spec, place, {width, height}, border};
        TestImage<T> found({width, height, placements[turn++ % 4]}, channels);
        TestImage<T> foundL = found, expected = found;

        NuqPoint offset;
        int32_t bytes = 0;
        ASSERT_EQ(nuqiResizeGetSrcOffset_8u(plain.data(), place, &offset), nuqOk);
        ASSERT_EQ((sizeof(T) == 8 ? nuqiResizeGetBufferSize_64f : nuqiResizeGetBufferSize_8u)(
                      plain.data(), found.size(), channels, &bytes),
                  nuqOk);
        ExactBuffer buffer(bytes);
        // The worst address that a buffer can begin at, 63 bytes before an aligned one.
        std::vector<uint8_t> roomL(bytes + 192, 0xA5);
        uint8_t* const bufferL = alignedUp<uint8_t>(roomL.data(), 64) + 1;
        const T* const pixels = reinterpret_cast<const T*>(
            reinterpret_cast<const char*>(source.pixels() + offset.x * channels) +
            int64_t{offset.y} * source.step());
        const NuqPointL placeL = {left, top};
        const NuqSizeL sizeL = found.sizeL();
        ASSERT_EQ(form.plain(pixels, source.step(), found.pixels(), found.step(), place,
                             found.size(), border, nullptr, plain.data(), buffer.data()),
                  nuqOk);
        ASSERT_EQ(form.withLongSizes(pixels, source.step(), foundL.pixels(), foundL.step(), &placeL,
                                     &sizeL, border, nullptr, withLongSizes.data(), bufferL),
                  nuqOk);
        expected.forEach([&](int x, int y, int c) {
          expected.set(x, y, c, settled<T>(rule(tile, pixel, x, y, c), found.at(x, y, c)));
        });
        ASSERT_SAME_IMAGE(found, expected)
            << how << ", type " << dataType<T> << ", " << channels << " channels, " << src.width
            << " x " << src.height << " to " << dst.width << " x " << dst.height << ", tile at "
            << left << ", " << top << " of " << width << " x " << height << ", border " << border;
        ASSERT_SAME_IMAGE(foundL, expected);
        ASSERT_EQ(std::count(bufferL + bytes, bufferL + bytes + 64, 0xA5), 64) << how;
      }
    }
  }
}

// Calls expect<channels>(form) for every type and layout of a resize.
#define FOR_EACH_FORM(function, expect)            \
  FOR_EACH_LAYOUT(function, expect, 8u, uint8_t)   \
  FOR_EACH_LAYOUT(function, expect, 16u, uint16_t) \
  FOR_EACH_LAYOUT(function, expect, 16s, int16_t)  \
  FOR_EACH_LAYOUT(function, expect, 32f, float)
#define FOR_EACH_LAYOUT(function, expect, code, T)                            \
  expect<1>(formOf<T, function##_##code##_C1R, function##_##code##_C1R_L>()); \
  expect<3>(formOf<T, function##_##code##_C3R, function##_##code##_C3R_L>()); \
  expect<4>(formOf<T, function##_##code##_C4R, function##_##code##_C4R_L>());

}  // namespace nuqi::test
