// Resizing with antialiasing: the filters are stretched by the factor of the reduction.
#include <nuqi/resize_antialiasing.h>

#include "core/float_environment.h"
#include "resize/entries.h"
#include "resize/separable.h"
#include "resize/weights.h"

namespace nuqi::resize {
namespace {

// ---- Weights -----------------------------------------------------------------------------------

float triangle(float distance) {
  // Expects a distance that isn't negative; build passes absolute values. The weight falls from 1
  // at the centre to 0 at distance 1.
  return distance < 1 ? 1 - distance : 0;
}

float sinc(float angle) {
  // At 0 the quotient would be 0 / 0, so its limit is returned. The division is done in double
  // precision and only its result is rounded to float.
  return angle == 0 ? 1 : static_cast<float>(std::sin(double{angle}) / angle);
}

template <int lobes>
float lanczos(float distance) {
  constexpr float pi = 3.1415927f;
  // Written as a negation so that a NaN also gives 0.
  if (!(distance < lobes)) return 0;
  // The second factor is the window, which reaches 0 at the last lobe. With two lobes, a distance
  // of 0.5 gives about 0.637 * 0.900 = 0.573.
  return sinc(distance * pi) * sinc(distance / lobes * pi);  // rounded in this order
}

// kernel(distance) is the weight at a distance, measured in pixels of the smaller image. It is 0
// from the radius on.
template <typename Kernel>
[[gnu::noinline]] void build(void* memory, const Sizes& sizes, NuqInterpolation interpolation,
                             int radius, Kernel kernel) {
  const Kind kind = {interpolation, nuqDataType32f, true};
  // The lambda fills the weights of one axis at a time. The number of taps has to be known before,
  // as it determines the room for them.
  buildSpec(memory, sizes, kind, stretchedTaps(sizes, radius), [&](Axis& axis) {
    // Limited to 1, so an enlarged axis keeps the plain filter. Going from 200 to 100 gives 0.5,
    // which makes the filter twice as wide in source pixels.
    const double reduction = std::min(1.0, static_cast<double>(axis.dstSize) / axis.srcSize);
    placeResults(axis, [&](int32_t i, double fraction) {
      // This is the distance from the result to its first tap; taps / 2 is an integer division.
      // With 6 taps and a fraction of 0.5 the distances run from -2.5 to 2.5. For the triangle and
      // a reduction of 0.5, the weights become 0, 0.125, 0.375, 0.375, 0.125 and 0.
      float distance = static_cast<float>(1 - axis.taps / 2 - fraction), sum = 0;
      for (int32_t k = 0; k < axis.taps; ++k, ++distance) {
        const float value = kernel(static_cast<float>(std::abs(reduction * distance)));
        sum += axis.weight(i, k) = static_cast<float>(reduction * value);
      }
      // Samples of a kernel rarely add up to exactly 1. Without this division, flat areas would
      // change their brightness slightly from one result to the next.
      for (int32_t k = 0; k < axis.taps; ++k) axis.weight(i, k) /= sum;
    });
  });
}

// The default for lobes lets the linear and cubic filters pass that test, as they have no such
// parameter.
NuqStatus check(const Sizes& sizes, NuqDataType type, const void* spec, const void* initBuffer,
                uint32_t lobes = 2) {
  return firstError(
      notNull(spec, initBuffer), sizes.check(),
      lobes == 2 || lobes == 3 ? nuqOk : nuqErrNotSupported, checkType(type), sizes.checkLimit());
}

NuqStatus initLinear(const Sizes& sizes, NuqDataType type, void* spec, void* initBuffer) {
  if (NuqStatus status = check(sizes, type, spec, initBuffer)) return status;
  // Lasts until the function returns, so it has to be a named variable. Only the linear weights
  // are built in this mode; the cubic and Lanczos ones use the caller's.
  const FloatScope scope(flushSubnormals);
  build(spec, sizes, nuqInterLinear, 1, triangle);
  return nuqOk;
}

NuqStatus initCubic(const Sizes& sizes, NuqDataType type, float b, float c, void* spec,
                    void* initBuffer) {
  if (NuqStatus status = check(sizes, type, spec, initBuffer)) return status;
  // The coefficients come from cubicOf, while the plain cubic resize takes them from exactCubicOf,
  // so weights of the two needn't agree to the last bit.
  const Cubic cubic = cubicOf(b, c);
  build(spec, sizes, nuqInterCubic, 2,
        [&](float distance) { return static_cast<float>(cubic.at(distance)); });
  return nuqOk;
}

NuqStatus initLanczos(const Sizes& sizes, NuqDataType type, uint32_t lobes, void* spec,
                      void* initBuffer) {
  if (NuqStatus status = check(sizes, type, spec, initBuffer, lobes)) return status;
  // The spec doesn't tell Lanczos from cubic filters: they differ only in their weights.
  if (lobes == 2) {
    // The radius must match the lobes, since it determines the number of taps: a smaller one would
    // cut off the outer lobe.
    build(spec, sizes, nuqInterCubic, 2, lanczos<2>);
  } else {
    build(spec, sizes, nuqInterCubic, 3, lanczos<3>);
  }
  return nuqOk;
}

template <int channels, typename T>
NuqStatus resizeImage(const Arguments<T>& call) {
  // Specs of all three filters are run through this kind. The passes need only the stored weights
  // and not the kernel they came from.
  return resizeTile(call, {nuqInterLinear, nuqDataType32f, true}, [](const Tile<T>& tile) {
    resizeSeparably(tile, channels, PartKind::TruncatedEdge);
  });
}

}  // namespace
}  // namespace nuqi::resize

using namespace nuqi;
using namespace nuqi::resize;

NuqStatus nuqiResizeAntialiasingLinearInit(NuqSize srcSize, NuqSize dstSize, void* spec,
                                           void* initBuffer) {
  // There is no type parameter here, so 8u stands for all types in the check. The weights are the
  // same for each of them.
  return initLinear({srcSize, dstSize}, nuqDataType8u, spec, initBuffer);
}
NuqStatus nuqiResizeAntialiasingLinearInit_L(const NuqSizeL* srcSize, const NuqSizeL* dstSize,
                                             NuqDataType dataType, void* spec, void* initBuffer) {
  return initLinear({srcSize, dstSize}, dataType, spec, initBuffer);
}
NuqStatus nuqiResizeAntialiasingCubicInit(NuqSize srcSize, NuqSize dstSize, float valueB,
                                          float valueC, void* spec, void* initBuffer) {
  return initCubic({srcSize, dstSize}, nuqDataType8u, valueB, valueC, spec, initBuffer);
}
NuqStatus nuqiResizeAntialiasingCubicInit_L(const NuqSizeL* srcSize, const NuqSizeL* dstSize,
                                            NuqDataType dataType, float valueB, float valueC,
                                            void* spec, void* initBuffer) {
  return initCubic({srcSize, dstSize}, dataType, valueB, valueC, spec, initBuffer);
}
NuqStatus nuqiResizeAntialiasingLanczosInit(NuqSize srcSize, NuqSize dstSize, uint32_t numLobes,
                                            void* spec, void* initBuffer) {
  // The number of lobes isn't restricted before check, which accepts 2 and 3.
  return initLanczos({srcSize, dstSize}, nuqDataType8u, numLobes, spec, initBuffer);
}
NuqStatus nuqiResizeAntialiasingLanczosInit_L(const NuqSizeL* srcSize, const NuqSizeL* dstSize,
                                              NuqDataType dataType, uint32_t numLobes, void* spec,
                                              void* initBuffer) {
  return initLanczos({srcSize, dstSize}, dataType, numLobes, spec, initBuffer);
}

// These functions take specs from any of the inits above.
NUQI_RESIZE_ENTRIES(NUQI_RESIZE_WITH_BORDER, Antialiasing, 8u, uint8_t)
NUQI_RESIZE_ENTRIES(NUQI_RESIZE_WITH_BORDER, Antialiasing, 16u, uint16_t)
NUQI_RESIZE_ENTRIES(NUQI_RESIZE_WITH_BORDER, Antialiasing, 16s, int16_t)
NUQI_RESIZE_ENTRIES(NUQI_RESIZE_WITH_BORDER, Antialiasing, 32f, float)
