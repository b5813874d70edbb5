// What the filters have in common that add up the pixels under a mask: their checks, what they do
// with the work buffer, and the parts of a region in which sums begin afresh.
#pragma once

#include "filter/parts.h"

namespace nuqi::box {

// Whether floats hold all sums under a mask, so that these have no order.
template <typename T>
constexpr bool isExact(const Mask& mask) {
  constexpr int64_t largest = sizeof(T) == 1 ? 0xFF : 0xFFFF;
  return std::is_integral_v<T> && mask.pixels() <= (1 << 24) / largest;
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
  // Room for a 32-bit sum for each element of a row of windows. Whole registers can be read there;
  // behind sums of floats there is room for zeros.
  void* columnSums = nullptr;
  BufferAreas areas{};  // what else is in the buffer

  int64_t elements() const { return elementsOf(layout); }
  // The mean of one integer is that integer.
  bool isCopy() const {
    return std::is_same_v<T, D> && std::is_integral_v<T> && mask.width == 1 && mask.height == 1;
  }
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
    const Border<T> made(layout, borderType, borderValue);
    const bool isSameImage = static_cast<const void*>(src.pixels) == dst.pixels;
    T* const copy = takeAreas(BufferAreas(buffer, 4), std::is_same_v<T, D> && isSameImage);
    if (isInPlace) src.step = dst.step;
    if (copy != nullptr) {
      const int64_t rowElements = windows().width * elements();
      const Image<T> all{copy, rowElements * int64_t{sizeof(T)}};
      BorderedRows<T>(layout, src, region, made, windows()).copyAll(all);
      src = {all.row(mask.top) + mask.left * elements(), all.step};
    }
    return nuqOk;
  }

  // In place, a region that the mask can cover is copied, with its border: to the area that this
  // returns. All others are read with the step of the destination.
  T* takeAreas(BufferAreas buffer, bool isSameImage) {
    areas = buffer;
    // Of floats of one channel, this only holds a copy of a row, under masks of one row.
    const bool hasColumnSums = layout != Layout::C1 || std::is_integral_v<T>;
    const NuqRectL all = windows();
    const int64_t more = !hasColumnSums ? 0 : isExact<T>(mask) ? 8 : 16;
    columnSums = areas.take<float>(isCopy() ? 0 : ByteCount(all.width) * elements() + more);
    border = {layout, borderType, borderValue};
    isInPlace =
        isSameImage &&
        (isAllInMemory(borderType) || (mask.width < region.width && mask.height < region.height));
    if (!isSameImage || isInPlace) return nullptr;
    border = nuqBorderInMemoryAll;
    return areas.take<T>(ByteCount(all.width) * all.height * elements());
  }

 private:
  // Before all other checks. For which forms is fixed.
  bool looksAtBorderFirst() const {
    return !(layout == Layout::C1 && (sizeof(T) == 1 || std::is_same_v<T, float>)) &&
           !(layout == Layout::AC4 && std::is_unsigned_v<T>);
  }
};

// How a call's region is cut, and where its buffer holds the windows of the edges: in place those
// in memory, too, as the inside comes first.
template <typename T, typename D>
struct PartAreas {
  parts::Parts parts;
  T* strips[5] = {};
  BufferAreas rest;

  PartAreas(const Call<T, D>& call, Cut cut)
      : parts(call.region, call.mask, call.border.type, withSides(cut)), rest(call.areas) {
    for (int i = 0; i < parts.count; ++i) {
      auto& [place, needsBorder] = parts.all[i];
      needsBorder = needsBorder || (call.isInPlace && !isInside(i));
      if (!needsBorder) continue;
      const ByteCount width = place.width + call.mask.width - 1;
      const ByteCount height = place.height + call.mask.height - 1;
      strips[i] = rest.take<T>(width * height * call.elements());
    }
  }

  bool isInside(int i) const { return i == parts.count - 1; }

  // A call's share in a part, as yet without its pixels.
  Call<T, D> partOf(Call<T, D> call, int i) const {
    const NuqRectL& place = parts.all[i].place;
    call.region = {place.width, place.height};
    call.border = nuqBorderInMemoryAll;
    call.isInPlace = call.isInPlace && isInside(i);
    call.areas = rest;
    return call;
  }

 private:
  static Cut withSides(Cut cut) {
    cut.separatesSidesInMemory = true;
    return cut;
  }
};

// A call's shares in the parts of its region, with all pixels in memory. The inside comes first.
template <typename T, typename D>
class PartCalls {
 public:
  PartCalls(const Call<T, D>& call, const Cut& cut = {}) : calls_{call, call, call, call, call} {
    const PartAreas<T, D> areas(call, cut);
    count_ = areas.parts.count;
    const int64_t elements = call.elements();
    for (int i = 0; i < count_; ++i) {
      const parts::Part& part = areas.parts.all[i];
      const NuqRectL& place = part.place;
      const Image<const T> windows = parts::windowsOf(
          call.layout, call.src, call.region, call.border, call.mask, part, areas.strips[i]);
      Call<T, D>& its = calls_[areas.isInside(i) ? 0 : i + 1];
      its = areas.partOf(call, i);
      its.src = {windows.row(call.mask.top) + call.mask.left * elements, windows.step};
      its.dst = {call.dst.row(place.y) + place.x * elements, call.dst.step};
    }
  }

  const Call<T, D>* begin() const { return calls_; }
  const Call<T, D>* end() const { return calls_ + count_; }

 private:
  Call<T, D> calls_[5];
  int count_;
};

}  // namespace nuqi::box
