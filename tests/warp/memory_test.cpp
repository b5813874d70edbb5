// Callers query sizes only once, for whichever transform comes first, and keep the memory while an
// image is rotated, enlarged and tilted.
#include <gtest/gtest.h>
#include <nuqi.h>

#include <functional>
#include <optional>
#include <vector>

#include "tests/support/exact_buffer.h"

namespace nuqi::test {
namespace {

constexpr NuqSize src = {40, 30}, dst = {90, 70};
constexpr NuqDataType type = nuqDataType32f;
constexpr int32_t channels = 4;
constexpr NuqWarpDirection direction = nuqWarpForward;

// Picks the initialiser for an interpolation and appends the arguments common to all families, so
// a family passes just its own leading ones.
struct Kind {
  NuqInterpolation interpolation;
  NuqBorderType border;

  // The last arguments are the same for all initialisations.
  template <typename... Arguments>
  NuqStatus init(auto nearest, auto linear, auto cubic, void* spec, void* initBuffer,
                 const Arguments&... arguments) const {
    constexpr double value[channels] = {1, 2, 3, 4};
    // Cubic takes two extra numbers before the border and is the only one handed initBuffer.
    // Nearest and linear must share a signature, or one conditional could not choose between them.
    if (interpolation == nuqInterCubic) {
      return cubic(arguments..., channels, 0, 0.5, border, value, 0, spec, initBuffer);
    }
    return (interpolation == nuqInterNearest ? nearest : linear)(
        arguments..., channels, border, value, 0, spec);
  }
};

// A transform with its size query and initialisation bound in, so one loop can run all three
// families. The closures refer to the kind, coefficients, rectangle and corners given to the
// builders, so those must outlive the frame; a temporary would dangle.
struct Frame {
  enum Family {
    Affine,
    Perspective,
    Quad
  } family;
  std::function<NuqStatus(int32_t* specSize, int32_t* initBufferSize)> getSize;
  std::function<NuqStatus(void* spec, void* initBuffer)> init;
};

Frame affine(const Kind& kind, const NuqAffineCoeffs& coeffs) {
  // Each pack becomes the two pointers of the std::function signature: sizes the two size outputs,
  // memory the spec and initBuffer that Kind::init takes before the family's arguments.
  return {Frame::Affine,
          [&](auto... sizes) {
            return nuqiWarpAffineGetSize(
                src, dst, type, coeffs, kind.interpolation, direction, kind.border, sizes...);
          },
          [&](auto... memory) {
            return kind.init(nuqiWarpAffineNearestInit, nuqiWarpAffineLinearInit,
                             nuqiWarpAffineCubicInit, memory..., src, dst, type, coeffs, direction);
          }};
}
Frame perspective(const Kind& kind, const NuqPerspectiveCoeffs& coeffs, const NuqRect& part) {
  return {Frame::Perspective,
          [&](auto... sizes) {
            return nuqiWarpPerspectiveGetSize(src, &part, dst, type, coeffs, kind.interpolation,
                                              direction, kind.border, sizes...);
          },
          [&](auto... memory) {
            return kind.init(
                nuqiWarpPerspectiveNearestInit, nuqiWarpPerspectiveLinearInit,
                nuqiWarpPerspectiveCubicInit, memory..., src, &part, dst, type, coeffs, direction);
          }};
}
Frame quad(const Kind& kind, const NuqQuad& image, NuqWarpTransform transform) {
  // Corner pixels of the source, hence 39 and 29. Being static, it still exists when the closures
  // run after quad has returned.
  static const NuqQuad whole = {{0, 0}, {39, 0}, {39, 29}, {0, 29}};
  // transform is a by-value parameter that ends with this call, so it is copied into the closures.
  return {Frame::Quad,
          [&, transform](auto... sizes) {
            return nuqiWarpQuadGetSize(
                src, whole, dst, image, transform, type, kind.interpolation, kind.border, sizes...);
          },
          [&, transform](auto... memory) {
            return kind.init(nuqiWarpQuadNearestInit, nuqiWarpQuadLinearInit, nuqiWarpQuadCubicInit,
                             memory..., src, whole, dst, image, transform, type);
          }};
}

// Memory sized once, from the frame given to the constructor. build may then be called with
// another frame of the same family: it overwrites the previous spec and does not query sizes
// again.
struct SpecMemory {
  std::optional<ExactBuffer> spec, initBuffer;

  explicit SpecMemory(const Frame& frame) {
    int32_t size = 0, initSize = 0;
    // Positive status codes pass too; only negative ones fail.
    EXPECT_GE(frame.getSize(&size, &initSize), nuqOk);
    spec.emplace(size), initBuffer.emplace(initSize);
  }
  void* build(const Frame& frame) {
    EXPECT_GE(frame.init(spec->data(), initBuffer->data()), nuqOk);
    return spec->data();
  }
};

TEST(WarpMemory, IsEnoughForAnyTransform) {
  // away shifts by 200, past the destination width of 90, so nothing lands inside. grown spans
  // -2.5 to 2.5 * 39 - 2.5 = 95 across and -1.5 to 71 down, which covers the whole destination.
  const NuqAffineCoeffs still = {{1, 0, 0}, {0, 1, 0}}, away = {{1, 0, 200}, {0, 1, 0}},
                        rotated = {{2.9, 0.1, -5}, {-0.1, 2.9, -5}},
                        grown = {{2.5, 0, -2.5}, {0, 2.5, -1.5}};
  const NuqPerspectiveCoeffs flat = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}},
                             tilted = {{4, 0.1, -5}, {-0.1, 4, -5}, {0, 0.01, 1}};
  const NuqRect whole = nuqiWarpGetRectInfinite(), part = {1, 1, 38, 28};
  const NuqQuad page = {{0, 0}, {89, 5}, {80, 69}, {3, 60}},
                beside = {{95, 0}, {99, 0}, {99, 9}, {95, 9}};
  // If only a part of the source is drawn, the functions take the address of its first pixel, and
  // there is another row above it.
  const std::vector<float> pixels(src.width * (src.height + 2) * channels, 1);
  // Skips two rows. The pixel one row up and one to the left is then number 80 - 40 - 1 = 39,
  // still inside the vector, and the 30 rows from here end exactly at its end.
  const float* const from = &pixels[2 * src.width * channels];
  std::vector<float> result(dst.width * dst.height * channels);
  for (NuqInterpolation interpolation : {nuqInterNearest, nuqInterLinear, nuqInterCubic}) {
    // The perspective functions draw the specs of all families, affine and quad included.
    const auto draw = interpolation == nuqInterNearest  ? nuqiWarpPerspectiveNearest_32f_C4R
                      : interpolation == nuqInterLinear ? nuqiWarpPerspectiveLinear_32f_C4R
                                                        : nuqiWarpPerspectiveCubic_32f_C4R;
    for (NuqBorderType border : {nuqBorderTransparent, nuqBorderReplicate, nuqBorderConstant}) {
      const Kind kind = {interpolation, border};
      std::vector<Frame> frames = {
          affine(kind, still),
          affine(kind, away),
          affine(kind, rotated),
          affine(kind, grown),
          perspective(kind, flat, whole),
          perspective(kind, tilted, whole),
          perspective(kind, tilted, part)};
      // Quads join for the transparent border alone, making 11 frames instead of 7. Each frame
      // takes a turn as the one queried, against all frames including itself.
      if (border == nuqBorderTransparent) {
        for (NuqWarpTransform transform : {nuqWarpAffine, nuqWarpPerspective}) {
          frames.push_back(quad(kind, page, transform));
          frames.push_back(quad(kind, beside, transform));
        }
      }
      for (const Frame& queried : frames) {
        SpecMemory memory(queried);
        int32_t size = 0;
        // The size is read from a finished spec, so build has to come first.
        ASSERT_EQ(nuqiWarpGetBufferSize(memory.build(queried), dst, &size), nuqOk);
        ExactBuffer buffer(size);
        // The work buffer serves all families, the memory of a spec only its own.
        for (const Frame& frame : frames) {
          // Declared outside the condition so that its memory lives until the draw below.
          std::optional<SpecMemory> other;
          if (frame.family != queried.family) other.emplace(frame);
          const void* const spec = (other ? *other : memory).build(frame);
          // A pixel is four floats, 16 bytes, so the row steps are 640 and 1440 bytes. Only the
          // status is checked, not the drawn values.
          EXPECT_GE(draw(from, src.width * 16, result.data(), dst.width * 16, {0, 0}, dst, spec,
                         buffer.data()),
                    nuqOk);
        }
      }
    }
  }
}

}  // namespace
}  // namespace nuqi::test
