// Specs for tests, in buffers of exactly the reported sizes.
#pragma once

#include <gtest/gtest.h>
#include <nuqi.h>

#include <memory>
#include <string>

#include "resize/spec.h"
#include "tests/support/exact_buffer.h"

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

}  // namespace nuqi::test
