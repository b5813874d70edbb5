// What the filters have in common that add up the pixels under a mask: their checks, what they do
// with the work buffer, and the parts of a region in which sums begin afresh.
#pragma once

#include "filter/parts.h"

namespace nuqi::windows {

inline NuqStatus checkMask(const Mask& mask) {
  return mask.width < 1 || mask.height < 1 ? nuqErrMaskSize : nuqOk;
}

// A call, or its share in one part of the region.
template <Layout layout, typename T, typename D>
struct Call {
  static constexpr int64_t elements = elementsOf(layout);

  Image<const T> src;
  Image<D> dst;
  Region region;
  Mask mask;
  NuqBorderType borderType;
  const T* borderValue = nullptr;

  // What prepare adds.
  T constant[4] = {};  // a copy: the caller's may lie in the image or in the buffer
  bool isInPlace = false;
  // Room for a 32-bit sum for each element of a row of windows. Whole registers can be read there.
  void* columnSums = nullptr;
  BufferAreas areas{};  // what else is in the buffer

  Border<T> border() const { return {borderType, constant}; }
  // All pixels under the masks.
  NuqRectL windows() const {
    return {-mask.left, -mask.top, region.width + mask.width - 1, region.height + mask.height - 1};
  }
  // From the first pixel under the first mask on.
  Image<const T> window() const { return {src.row(-mask.top) - mask.left * elements, src.step}; }

  NuqStatus prepare(void* buffer) {
    const bool isConstant = (borderType & ~nuqBorderInMemoryAll) == nuqBorderConstant;
    const NuqStatus knowsBorder =
        knownBorder(borderType, nuqBorderReplicate, nuqBorderMirror, nuqBorderConstant);
    if (NuqStatus status = firstError(
            looksAtBorderFirst ? knowsBorder : nuqOk, notNull(src.pixels, dst.pixels, buffer),
            positiveSteps(src.step, dst.step), notEmpty(region), checkMask(mask), knowsBorder,
            isConstant ? notNull(borderValue) : nuqOk)) {
      return status;
    }
    if (isConstant) std::memcpy(constant, borderValue, processedChannels(layout) * sizeof(T));
    areas = BufferAreas(buffer, 4);
    // Floats of one channel have no sums that are worth aligning, and less room.
    constexpr bool isAligned = layout != Layout::C1 || std::is_integral_v<T>;
    columnSums = areas.take<float>(windows().width * elements + (isAligned ? 8 : 0));
    if constexpr (std::is_same_v<T, D>) {
      if (src.pixels == dst.pixels) prepareInPlace();
    }
    return nuqOk;
  }

 private:
  static constexpr bool looksAtBorderFirst =
      !(layout == Layout::C1 && (sizeof(T) == 1 || std::is_same_v<T, float>)) &&
      !(layout == Layout::AC4 && std::is_unsigned_v<T>);

  // A region that the mask can cover is copied, with its border. All others are read with the step
  // of the destination.
  void prepareInPlace() {
    if (isAllInMemory(borderType) || (mask.width < region.width && mask.height < region.height)) {
      src.step = dst.step;
      isInPlace = true;
      return;
    }
    const int64_t rowElements = windows().width * elements;
    const Image<T> copy{areas.take<T>(rowElements * windows().height),
                        rowElements * int64_t{sizeof(T)}};
    BorderedRows<T>(layout, src, region, border(), windows()).copyAll(copy);
    src = {copy.row(mask.top) + mask.left * elements, copy.step};
    borderType = nuqBorderInMemoryAll;
  }
};

// Runs a kernel over the parts of a region, as calls with all pixels in memory. The inside comes
// first: what the edges need of it is saved before.
template <Layout layout, typename T, typename D, typename Kernel>
void forEachPart(Call<layout, T, D> call, Kernel kernel, Cut cut = {}) {
  cut.separatesSidesInMemory = true;
  const parts::Parts parts(call.region, call.mask, call.borderType, cut);
  const int inside = parts.count - 1;
  Image<const T> windows[5];
  for (int i = 0; i < parts.count; ++i) {
    parts::Part part = parts.all[i];
    part.needsBorder = part.needsBorder || (call.isInPlace && i != inside);
    T* strip = nullptr;
    if (part.needsBorder) {
      const ByteCount width = part.place.width + call.mask.width - 1;
      const ByteCount height = part.place.height + call.mask.height - 1;
      strip = call.areas.template take<T>(width * height * call.elements);
    }
    windows[i] =
        parts::windowsOf(layout, call.src, call.region, call.border(), call.mask, part, strip);
  }
  const auto run = [&](int i) {
    const NuqRectL& place = parts.all[i].place;
    Call<layout, T, D> part = call;
    part.src = {windows[i].row(call.mask.top) + call.mask.left * call.elements, windows[i].step};
    part.dst = {call.dst.row(place.y) + place.x * call.elements, call.dst.step};
    part.region = {place.width, place.height};
    part.borderType = nuqBorderInMemoryAll;
    part.isInPlace = call.isInPlace && i == inside;
    kernel(part);
  };
  run(inside);
  for (int i = 0; i < inside; ++i) run(i);
}

}  // namespace nuqi::windows
