// What the filters have in common that add up the pixels under a mask: their checks, what they do
// with the work buffer, and the parts of a region in which sums begin afresh.
#pragma once

#include "filter/parts.h"

namespace nuqi::windows {

inline NuqStatus checkMask(const Mask& mask) {
  return mask.width < 1 || mask.height < 1 ? nuqErrMaskSize : nuqOk;
}

// A call, or its share in one part of the region.
template <typename T, typename D>
struct Call {
  Layout layout;
  Image<const T> src;
  Image<D> dst;
  Region region;
  Mask mask;
  NuqBorderType borderType;
  const T* borderValue = nullptr;

  // What prepare adds.
  Border<T> border = nuqBorderInMemoryAll;
  bool isInPlace = false;
  // Room for a 32-bit sum for each element of a row of windows. Whole registers can be read there.
  void* columnSums = nullptr;
  BufferAreas areas{};  // what else is in the buffer

  int64_t elements() const { return elementsOf(layout); }
  // All pixels under the masks.
  NuqRectL windows() const {
    return {-mask.left, -mask.top, region.width + mask.width - 1, region.height + mask.height - 1};
  }
  // From the first pixel under the first mask on.
  Image<const T> window() const { return {src.row(-mask.top) - mask.left * elements(), src.step}; }

  NuqStatus prepare(void* buffer) {
    const bool isConstant = kindOf(borderType) == nuqBorderConstant;
    const NuqStatus knowsBorder =
        knownBorder(borderType, nuqBorderReplicate, nuqBorderMirror, nuqBorderConstant);
    if (NuqStatus status = firstError(
            looksAtBorderFirst() ? knowsBorder : nuqOk, notNull(src.pixels, dst.pixels, buffer),
            positiveSteps(src.step, dst.step), notEmpty(region), checkMask(mask), knowsBorder,
            isConstant ? notNull(borderValue) : nuqOk)) {
      return status;
    }
    border = {layout, borderType, borderValue};
    areas = BufferAreas(buffer, 4);
    // Floats of one channel have no sums that are worth aligning, and less room.
    const bool isAligned = layout != Layout::C1 || std::is_integral_v<T>;
    columnSums = areas.take<float>(windows().width * elements() + (isAligned ? 8 : 0));
    if constexpr (std::is_same_v<T, D>) {
      if (src.pixels == dst.pixels) prepareInPlace();
    }
    return nuqOk;
  }

 private:
  // Before all other checks. For which forms is fixed.
  bool looksAtBorderFirst() const {
    return !(layout == Layout::C1 && (sizeof(T) == 1 || std::is_same_v<T, float>)) &&
           !(layout == Layout::AC4 && std::is_unsigned_v<T>);
  }

  // A region that the mask can cover is copied, with its border. All others are read with the step
  // of the destination.
  void prepareInPlace() {
    if (isAllInMemory(border.type) || (mask.width < region.width && mask.height < region.height)) {
      src.step = dst.step;
      isInPlace = true;
      return;
    }
    const int64_t rowElements = windows().width * elements();
    const Image<T> copy{areas.take<T>(rowElements * windows().height),
                        rowElements * int64_t{sizeof(T)}};
    BorderedRows<T>(layout, src, region, border, windows()).copyAll(copy);
    src = {copy.row(mask.top) + mask.left * elements(), copy.step};
    border = nuqBorderInMemoryAll;
  }
};

// A call's shares in the parts of its region, with all pixels in memory. The inside comes first:
// what the edges need of it is saved before.
template <typename T, typename D>
class PartCalls {
 public:
  PartCalls(Call<T, D> call, Cut cut = {}) : calls_{call, call, call, call, call} {
    cut.separatesSidesInMemory = true;
    const parts::Parts parts(call.region, call.mask, call.border.type, cut);
    count_ = parts.count;
    const int64_t elements = call.elements();
    for (int i = 0; i < count_; ++i) {
      parts::Part part = parts.all[i];
      const NuqRectL& place = part.place;
      const bool isInside = i == count_ - 1;
      part.needsBorder = part.needsBorder || (call.isInPlace && !isInside);
      T* strip = nullptr;
      if (part.needsBorder) {
        const ByteCount width = place.width + call.mask.width - 1;
        const ByteCount height = place.height + call.mask.height - 1;
        strip = call.areas.template take<T>(width * height * elements);
      }
      const Image<const T> windows =
          parts::windowsOf(call.layout, call.src, call.region, call.border, call.mask, part, strip);
      Call<T, D>& its = calls_[isInside ? 0 : i + 1];
      its.src = {windows.row(call.mask.top) + call.mask.left * elements, windows.step};
      its.dst = {call.dst.row(place.y) + place.x * elements, call.dst.step};
      its.region = {place.width, place.height};
      its.border = nuqBorderInMemoryAll;
      its.isInPlace = call.isInPlace && isInside;
    }
    for (Call<T, D>& its : calls_) its.areas = call.areas;
  }

  const Call<T, D>* begin() const { return calls_; }
  const Call<T, D>* end() const { return calls_ + count_; }

 private:
  Call<T, D> calls_[5];
  int count_;
};

}  // namespace nuqi::windows
