// Resizes for tests: specs and work buffers of exactly the reported sizes, and all kinds of tiles.
#pragma once

#include <gtest/gtest.h>
#include <nuqi.h>

#include <cmath>
#include <functional>
#include <map>
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "resize/spec.h"
#include "tests/support/checksum.h"
#include "tests/support/exact_buffer.h"
#include "tests/support/neighbourhood.h"

namespace nuqi::test {

// The interpolation of a resize, with the parameters that some init functions take.
struct Interpolation {
  NuqInterpolation code;
  // Selects the antialiasing init functions in build() and is also passed to the size functions,
  // since the memory has to suit the spec that is built in it.
  bool isAntialiasing = false;
  // Passed to the Lanczos init functions alone.
  uint32_t lobes = 0;
  // Passed to the cubic init functions alone. The defaults describe the Catmull-Rom kernel, which
  // catmullRom() below computes for the reference.
  float b = 0, c = 0.5f;
};

inline std::ostream& operator<<(std::ostream& out, const Interpolation& interpolation) {
  return out << (interpolation.isAntialiasing ? "antialiasing " : "interpolation ")
             << interpolation.code << ", lobes " << interpolation.lobes;
}

// Owns the memory of a spec and of its init buffer. With `isLong`, the `_L` functions are used,
// which take 64-bit sizes by pointer and the data type as an argument. The plain ones take sizes
// by value and have the type in their names.
template <bool isLong = false>
class SpecBuffer {
 public:
  SpecBuffer(NuqSize src, NuqSize dst, const Interpolation& how, NuqDataType type = nuqDataType8u)
      : how_(how), type_(type) {
    const NuqSizeL srcL = {src.width, src.height}, dstL = {dst.width, dst.height};
    // The counts are written through pointers, so their type has to follow the function that is
    // called.
    std::conditional_t<isLong, int64_t, int32_t> bytes = 0, initBytes = 0;
    if constexpr (isLong) {
      EXPECT_EQ(
          nuqiResizeGetSize_L(&srcL, &dstL, type, how.code, how.isAntialiasing, &bytes, &initBytes),
          nuqOk);
    } else {
      // 64f has a size function of its own; the one for 16s serves the other types here.
      const auto getSize = type == nuqDataType64f ? nuqiResizeGetSize_64f : nuqiResizeGetSize_16s;
      EXPECT_EQ(getSize(src, dst, how.code, how.isAntialiasing, &bytes, &initBytes), nuqOk);
    }
    buffer_ = std::make_unique<ExactBuffer>(bytes);
    initBuffer_ = std::make_unique<ExactBuffer>(initBytes);
    build(src, dst);
  }

  // Builds a spec, also for other sizes than the memory was allocated for.
  void build(NuqSize src, NuqSize dst) {
    const NuqSizeL srcL = {src.width, src.height}, dstL = {dst.width, dst.height};
    const Interpolation& how = how_;
    const NuqDataType type = type_;
    // Calls one of the two functions with the arguments that both share. `more` is what follows
    // the sizes: the parameters of the kernel, if it has some, then the spec and, for filters that
    // need it, the init buffer.
    const auto init = [&](auto plain, auto withLongSizes, auto... more) {
      if constexpr (isLong) {
        return withLongSizes(&srcL, &dstL, type, more...);
      } else {
        return plain(src, dst, more...);
      }
    };
    void *const spec = buffer_->data(), *const scratch = initBuffer_->data();
    // Stays in place if no branch below knows the interpolation, so that the check at the end
    // fails instead of passing with an unwritten spec.
    NuqStatus status = nuqErrNotSupported;
    // With antialiasing, every code other than linear and cubic is built as Lanczos.
    if (how.isAntialiasing) {
      status = how.code == nuqInterLinear ? init(nuqiResizeAntialiasingLinearInit,
                                                 nuqiResizeAntialiasingLinearInit_L, spec, scratch)
               : how.code == nuqInterCubic
                   ? init(nuqiResizeAntialiasingCubicInit, nuqiResizeAntialiasingCubicInit_L, how.b,
                          how.c, spec, scratch)
                   : init(nuqiResizeAntialiasingLanczosInit, nuqiResizeAntialiasingLanczosInit_L,
                          how.lobes, spec, scratch);
    } else if (how.code == nuqInterNearest) {
      // One plain function serves all types here, as it does for cubic, Lanczos and super. Only
      // the long function is told the type.
      status = init(nuqiResizeNearestInit_32f, nuqiResizeNearestInit_L, spec);
    } else if (how.code == nuqInterLinear) {
      // Linear is the exception: its plain init depends on the type, with 16s standing for all but
      // 8u and 64f.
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
  // Gives access to the library's own view of the spec, from which expectResized() learns the
  // number of taps along each axis.
  const resize::Spec& spec() { return resize::Spec::in(data()); }

 private:
  // Kept so that build() can be called again with other sizes but the same filter and type.
  const Interpolation how_;
  const NuqDataType type_;
  std::unique_ptr<ExactBuffer> buffer_, initBuffer_;
};

struct Ratio {
  NuqSize src, dst;
};

// The 32-bit and the 64-bit function of a type and layout. Functions without a border are wrapped,
// so that all take one.
template <typename T, typename Point, typename Size, typename Step>
using ResizeFunction = NuqStatus (*)(const T* src, Step srcStep, T* dst, Step dstStep, Point offset,
                                     Size size, NuqBorderType border, const T* value,
                                     const void* spec, void* buffer);
// Both functions of one type and layout in a common shape. They differ in the type of the steps
// and in that the long one takes offset and size by pointer.
template <typename T>
struct Form {
  ResizeFunction<T, NuqPoint, NuqSize, int32_t> plain;
  ResizeFunction<T, const NuqPointL*, const NuqSizeL*, int64_t> withLongSizes;
};

// Adapts a function without border parameters by dropping both of them. As `function` is a
// template argument, each instance is an ordinary function and fits into a function pointer.
template <auto function, typename T, typename Step, typename Point, typename Size>
NuqStatus withoutBorder(const T* src, Step srcStep, T* dst, Step dstStep, Point offset, Size size,
                        NuqBorderType, const T*, const void* spec, void* buffer) {
  return function(src, srcStep, dst, dstStep, offset, size, spec, buffer);
}

// Uses the functions as they are if they take a border, else wraps them. Only the type of `plain`
// is examined, so `withLongSizes` must be of the same kind.
template <typename T, auto plain, auto withLongSizes>
Form<T> formOf() {
  if constexpr (std::is_same_v<decltype(plain), decltype(Form<T>::plain)>) {
    return {plain, withLongSizes};
  } else {
    // The types of the parameters aren't named here: they are deduced from the members of Form
    // that the wrappers initialise.
    return {withoutBorder<plain>, withoutBorder<withLongSizes>};
  }
}

// ---- Reference ---------------------------------------------------------------------------------

// Along each axis, a result is a weighted mean of some neighbouring source pixels.
struct Weights {
  // The source index that values[0] belongs to; values[i] belongs to first + i. It can be
  // negative, and the last index can lie beyond the source, since taps near an edge reach over it.
  int first;
  std::vector<double> values;
};
// The weights of a result. `scale` is the number of source pixels per result.
using Weigh = std::function<Weights(double scale, int result)>;

// Weights by the distance from the centre of a result. The kernel can be stretched by the factor of
// a reduction.
Weigh byDistance(double radius, auto kernel, bool isStretched = false) {
  // Captures by value, because the returned function outlives the arguments of this call.
  return [=](double scale, int result) {
    // Pixel centres lie at half positions. At scale 2, result 0 has its centre at 2 * 0.5 - 0.5 =
    // 0.5, midway between pixels 0 and 1. A stretched kernel widens for reductions but never
    // narrows for enlargements.
    const double place = scale * (result + 0.5) - 0.5,
                 unit = isStretched ? std::max(scale, 1.0) : 1;
    // At place 0.5 with radius 2 and unit 1, the taps run from ceil(-1.5) = -1 to 2. At a whole
    // place such as 3 they run from 1 to 5, one more, but both ends are at distance 2, where the
    // kernels below are 0.
    Weights weights = {static_cast<int>(std::ceil(place - radius * unit)), {}};
    double sum = 0;
    for (int i = weights.first; i <= place + radius * unit; ++i) {
      sum += weights.values.emplace_back(kernel(std::abs(i - place) / unit));
    }
    // Makes the weights add up to 1. Lanczos weights don't do so by themselves, and those of a
    // stretched kernel add up to roughly the stretch.
    for (double& value : weights.values) value /= sum;
    return weights;
  };
}

// Expects a distance of at least 0. A result midway between pixels gets 0.5625 from each at
// distance 0.5 and -0.0625 from each at 1.5, which adds up to 1.
inline double catmullRom(double d) {
  return d < 1 ? 1 + d * d * (1.5 * d - 2.5) : d < 2 ? 2 + d * (-4 + d * (2.5 - 0.5 * d)) : 0;
}
// A sinc multiplied by a wider sinc that reaches 0 at `lobes`. Distance 0 is handled apart, as the
// quotient would be 0 / 0.
inline double lanczos(int lobes, double distance) {
  const auto sinc = [](double x) { return x == 0 ? 1 : std::sin(M_PI * x) / (M_PI * x); };
  return distance < lobes ? sinc(distance) * sinc(distance / lobes) : 0;
}

// Computes all results, with interleaved channels, from pixel(column, row, channel).
inline std::vector<double> weightedMeans(const Ratio& ratio, int channels, const Weigh& weigh,
                                         const std::function<double(int, int, int)>& pixel) {
  // The filter is separable, so each axis gets its own list of weights, with one entry per result.
  const auto weightsOf = [&](int srcSize, int dstSize) {
    std::vector<Weights> all;
    for (int i = 0; i < dstSize; ++i) {
      all.push_back(weigh(static_cast<double>(srcSize) / dstSize, i));
    }
    return all;
  };
  const std::vector<Weights> columns = weightsOf(ratio.src.width, ratio.dst.width);
  // Rows after horizontal filtering, by source row. Neighbouring results share most of their rows,
  // so each is filtered once. Keys can be negative, and references to entries stay valid while a
  // map grows.
  std::map<int, std::vector<double>> filtered;
  const auto filteredRow = [&](int row) -> const std::vector<double>& {
    std::vector<double>& means = filtered[row];
    // An empty entry has just been created by the lookup and is still to be computed.
    if (!means.empty()) return means;
    for (const auto& [first, weights] : columns) {
      for (int c = 0; c < channels; ++c) {
        double& mean = means.emplace_back(0);
        for (size_t i = 0; i < weights.size(); ++i) {
          mean += weights[i] * pixel(first + static_cast<int>(i), row, c);
        }
      }
    }
    return means;
  };
  std::vector<double> results;
  // The vertical pass combines filtered rows. Results are appended row by row, so channel c of a
  // result is at (row * width + column) * channels + c, the index that expectResized() uses.
  for (const auto& [first, weights] : weightsOf(ratio.src.height, ratio.dst.height)) {
    std::vector<double> means(columns.size() * channels);
    for (size_t k = 0; k < weights.size(); ++k) {
      const std::vector<double>& row = filteredRow(first + static_cast<int>(k));
      for (size_t i = 0; i < means.size(); ++i) means[i] += weights[k] * row[i];
    }
    results.insert(results.end(), means.begin(), means.end());
  }
  return results;
}

// Returns the found result if it matches the wanted one within an error, else the wanted one.
template <typename T>
T foundIfClose(T found, double wanted, double error, bool isTruncated = false) {
  // Turns an exact value into what a pixel of type T holds: unchanged for floating point, else
  // rounded or truncated and then saturated to the range of T.
  const auto stored = [=](double value) {
    if constexpr (std::is_floating_point_v<T>) return value;
    const double integer = isTruncated ? std::trunc(value) : std::nearbyint(value);
    return std::clamp<double>(
        integer, std::numeric_limits<T>::min(), std::numeric_limits<T>::max());
  };
  // The error is applied before rounding, so that it matters only near a rounding limit. For 2.49
  // with an error of 0.02, both 2 and 3 are right; for 2.3, only 2 is.
  const bool isRight = found >= stored(wanted - error) && found <= stored(wanted + error);
  return isRight ? found : static_cast<T>(stored(wanted));
}

// ---- Calls -------------------------------------------------------------------------------------

struct Resize {
  Interpolation how;
  std::vector<Ratio> ratios;
  // The reference for `how`. Nothing derives one from the other, so both have to describe the same
  // filter.
  Weigh weigh;
  double error = 1e-6;  // relative to the largest values
  // Doesn't own its elements, so the array behind it has to outlive the resize.
  std::span<const int> allSides = sidesInMemory;
};

// Whether a result has taps outside the source, on a side that isn't in memory.
inline bool isEdge(const resize::Axis& axis, int result, bool isLowInMemory, bool isHighInMemory) {
  // The same centre as in byDistance(). With four taps the radius is 2, and a result at place 0.5
  // uses pixels -1 to 2: 0.5 < 1 marks it as an edge. In a source of 6 pixels, place 4 uses 3 to 6
  // and is one as well.
  const double place = (result + 0.5) * axis.srcSize / axis.dstSize - 0.5;
  const int radius = axis.taps / 2;
  return (!isLowInMemory && place < radius - 1) ||
         (!isHighInMemory && place >= axis.srcSize - radius);
}

// Resizes whole images and tiles of them, with any sides in memory, and compares every byte with
// the reference. Returns the checksum of all results.
template <typename T>
uint32_t expectResized(const Resize& resize, int channels, const Form<T>& form) {
  const Placement placements[] = {
      Placement::EndsAtGuard, Placement::StartsAtGuard, Placement::Contiguous, Placement::BottomUp};
  const Interpolation& how = resize.how;
  const bool hasBorder = how.code != nuqInterNearest && how.code != nuqInterSuper;
  // For 1e-6, the error becomes 0.000256 for 8-bit, 0.065536 for 16-bit and 0.001024 for
  // floating-point pixels.
  const double largest = std::is_integral_v<T> ? 0x1p16 : 1024,
               error = resize.error * (sizeof(T) == 1 ? 256 : largest);
  Checksum checksum;
  size_t turn = 0;
  for (const Ratio& ratio : resize.ratios) {
    const NuqSize src = ratio.src, dst = ratio.dst;
    SpecBuffer<> plain(src, dst, how, dataTypeOf<T>);
    SpecBuffer<true> withLongSizes(src, dst, how, dataTypeOf<T>);
    const resize::Spec& spec = plain.spec();
    // One more than the taps, because the reference reads an additional pixel of weight 0 when a
    // result lies exactly on a source pixel.
    const Mask mask(spec.x.taps + 1, spec.y.taps + 1);
    // A destination of one or two rows gives a height of 0 here. The tiles below still contain
    // pixels then, since they start at `half` and don't end there.
    const NuqSize half = {dst.width / 2, dst.height / 3};
    const NuqRect tiles[] = {
        {0, 0, dst.width, dst.height},
        {half.width, half.height, dst.width - half.width, dst.height - half.height},
        {0, half.height, half.width + 1, 1}};
    for (int sides : resize.allSides) {
      // Without a border parameter, only sides 0 makes sense. The loop ends at the first other
      // value, so 0 has to come first in `allSides`.
      if (!hasBorder && sides != 0) break;
      const NuqBorderType border = nuqBorderReplicate | sides;
      Neighbourhood<T> source(
          {src.width, src.height, placements[turn++ % 4]}, channels, mask, border);
      fillReproducibly(source.image());
      // Computed once for the whole destination; each tile is compared with its part. Taps beyond
      // an edge ask `source` for columns and rows outside the image.
      const std::vector<double> wanted =
          weightedMeans(ratio, channels, resize.weigh,
                        [&](int column, int row, int c) { return source.at(column, row, c); });
      // Antialiased results that need a replicated border are compared with truncated instead of
      // rounded values. If the side is in memory, rounding applies there too.
      const auto isTruncated = [&](int x, int y) {
        return how.isAntialiasing &&
               (isEdge(spec.x, x, sides & nuqBorderInMemoryLeft, sides & nuqBorderInMemoryRight) ||
                isEdge(spec.y, y, sides & nuqBorderInMemoryTop, sides & nuqBorderInMemoryBottom));
      };
      for (const NuqRect& tile : tiles) {
        const NuqPoint place = {tile.x, tile.y};
        TestImage<T> found({tile.width, tile.height, placements[turn++ % 4]}, channels);
        TestImage<T> foundL = found, expected = found;

        NuqPoint offset;
        int32_t bytes = 0;
        // The functions expect a source pointer that has already been moved to the tile, while the
        // offset of the tile itself is passed separately.
        EXPECT_EQ(nuqiResizeGetSrcOffset_8u(plain.data(), place, &offset), nuqOk);
        EXPECT_EQ((sizeof(T) == 8 ? nuqiResizeGetBufferSize_64f : nuqiResizeGetBufferSize_8u)(
                      plain.data(), found.size(), channels, &bytes),
                  nuqOk);
        ExactBuffer buffer(bytes);
        // The worst address that a buffer can have: 63 bytes before an aligned one.
        std::vector<uint8_t> roomL(bytes + 192, 0xA5);
        // Aligning skips at most 63 bytes. With the extra one, the buffer and the 64 bytes checked
        // after it, at most bytes + 128 are needed.
        uint8_t* const bufferL = alignedUp<uint8_t>(roomL.data(), 64) + 1;
        // Columns are counted in elements, so they are added before the cast; rows are counted in
        // bytes.
        const T* const pixels = reinterpret_cast<const T*>(
            reinterpret_cast<const char*>(source.pixels() + offset.x * channels) +
            int64_t{offset.y} * source.step());
        const NuqPointL placeL = {tile.x, tile.y};
        const NuqSizeL sizeL = found.sizeL();
        EXPECT_EQ(form.plain(pixels, source.step(), found.pixels(), found.step(), place,
                             found.size(), border, nullptr, plain.data(), buffer.data()),
                  nuqOk);
        EXPECT_EQ(form.withLongSizes(pixels, source.step(), foundL.pixels(), foundL.step(), &placeL,
                                     &sizeL, border, nullptr, withLongSizes.data(), bufferL),
                  nuqOk);
        // Takes over each found value that is close enough and the wanted one otherwise, so that
        // an exact comparison of images can follow.
        expected.forEach([&](int x, int y, int c) {
          const int column = tile.x + x, row = tile.y + y;
          expected.set(
              x, y, c,
              foundIfClose(found.at(x, y, c), wanted[(row * dst.width + column) * channels + c],
                           error, isTruncated(column, row)));
        });
        const auto isRight = sameImage("", "", found, expected);
        EXPECT_TRUE(isRight) << how << ", type " << dataTypeOf<T> << ", " << channels
                             << " channels, " << src.width << " x " << src.height << " to "
                             << dst.width << " x " << dst.height << ", tile at " << tile.x << ", "
                             << tile.y << " of " << tile.width << " x " << tile.height
                             << ", border " << border;
        // Stops at the first wrong tile, which keeps the output short. The 0 then stands in place
        // of a checksum.
        if (!isRight) return 0;
        // The long function has to give the same bits, although its buffer is misaligned. So one
        // checksum covers both.
        EXPECT_SAME_IMAGE(foundL, found);
        // The fill pattern behind the buffer must have survived, else more than the reported bytes
        // were written.
        EXPECT_EQ(std::count(bufferL + bytes, bufferL + bytes + 64, 0xA5), 64) << how;
        checksum.add(found);
      }
      // One source and three tiles use four turns, a full cycle of placements. The fifth moves the
      // next source on by one.
      ++turn;  // so that sources get all placements, too
    }
  }
  return checksum.value();
}

// Enlargements and reductions for filters with four or six taps. There are rows shorter and longer
// than a register, and rows so long that they are aligned.
inline const std::vector<Ratio> filterRatios = {
    {{6, 6}, {12, 13}},  {{6, 7}, {2, 2}},     {{9, 8}, {9, 8}},      {{11, 9}, {37, 30}},
    {{41, 9}, {47, 5}},  {{64, 7}, {45, 11}},  {{100, 12}, {33, 7}},  {{13, 6}, {130, 9}},
    {{700, 6}, {11, 3}}, {{200, 6}, {257, 1}}, {{300, 7}, {1030, 2}}, {{30, 20}, {61, 33}},
    {{7, 6}, {6, 300}}};

// The checksums of all types. Failures show which is which.
struct ChecksumsOfAll : Checksums {
  using Checksums::Checksums;
};
// Found by GoogleTest when it prints a failed comparison. Index 4, for example, is shown as
// 16u_C3: 4 / 3 = 1 selects the type and 4 % 3 = 1 the channels.
inline void PrintTo(const ChecksumsOfAll& checksums, std::ostream* out) {
  constexpr const char* types[] = {"8u", "16u", "16s", "32f"};
  for (size_t i = 0; i < checksums.size(); ++i) {
    *out << (i == 0 ? "" : ", ") << types[i / 3] << "_C"
         << "134"[i % 3] << " " << checksums[i];
  }
}

// The checksums of a type, for one, three and four channels, and those of all types.
#define RESIZED(function, resize, code, T)                                                      \
  expectResized<T>(resize, 1, formOf<T, function##_##code##_C1R, function##_##code##_C1R_L>()), \
      expectResized<T>(                                                                         \
          resize, 3, formOf<T, function##_##code##_C3R, function##_##code##_C3R_L>()),          \
      expectResized<T>(resize, 4, formOf<T, function##_##code##_C4R, function##_##code##_C4R_L>())
// Lists three checksums for each of four types. Their order has to match the table in PrintTo(),
// or failures name the wrong function.
#define ALL_RESIZED(function, resize)                                                   \
  (ChecksumsOfAll{                                                                      \
      RESIZED(function, resize, 8u, uint8_t), RESIZED(function, resize, 16u, uint16_t), \
      RESIZED(function, resize, 16s, int16_t), RESIZED(function, resize, 32f, float)})

}  // namespace nuqi::test
