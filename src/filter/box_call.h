// Shared by the filters that sum the pixels under a mask (box filters and window sums): argument
// checks, the layout of the work buffer, and the parts of a region that are summed independently.
#pragma once

#include "filter/parts.h"

namespace nuqi::box {

// Whether the pixels are integers and floats can represent every possible sum under the mask. The
// summation order then doesn't matter.
template <typename T>
constexpr bool isExact(const Mask& mask) {
  constexpr int64_t largest = sizeof(T) == 1 ? 0xFF : 0xFFFF;
  return std::is_integral_v<T> && mask.pixels() <= (1 << 24) / largest;
}

// The arguments of a call, or of its share in one part of the region.
template <typename T, typename D>
struct Call {
  Layout layout;
  Image<const T> src;
  Image<D> dst;
  Region region;
  Mask mask;
  NuqBorderType borderType;
  const T* borderValue = nullptr;

  // Set by prepare().
  Border<T> border = nuqBorderInMemoryAll;
  bool isInPlace = false;
  // One 32-bit sum per element of a row of windows. Full registers may be loaded from any of them,
  // so float sums are followed by room for zeros.
  void* columnSums = nullptr;
  BufferAreas areas{};  // the rest of the work buffer

  int64_t elements() const { return elementsOf(layout); }
  // The mean of a single integer is that integer.
  bool isCopy() const {
    return std::is_same_v<T, D> && std::is_integral_v<T> && mask.width == 1 && mask.height == 1;
  }
  // All pixels under the masks, relative to the region's first pixel.
  NuqRectL windows() const {
    return {-mask.left, -mask.top, region.width + mask.width - 1, region.height + mask.height - 1};
  }
  // The source, starting at the first pixel under the first mask.
  Image<const T> pixelsUnderMasks() const {
    return {src.row(-mask.top) - mask.left * elements(), src.step};
  }

  NuqStatus prepare(void* buffer) {
    const bool isConstant = kindOf(borderType) == nuqBorderConstant;
    const NuqStatus borderStatus =
        knownBorder(borderType, nuqBorderReplicate, nuqBorderMirror, nuqBorderConstant);
    if (NuqStatus status = firstError(
            checksBorderFirst() ? borderStatus : nuqOk, notNull(src.pixels, dst.pixels, buffer),
            positiveSteps(src.step, dst.step), notEmpty(region), checkMask(mask), borderStatus,
            isConstant ? notNull(borderValue) : nuqOk)) {
      return status;
    }
    const Border<T> givenBorder(layout, borderType, borderValue);
    const bool isSameImage = static_cast<const void*>(src.pixels) == dst.pixels;
    T* const copy = takeAreas(BufferAreas(buffer, 4), std::is_same_v<T, D> && isSameImage);
    if (isInPlace) src.step = dst.step;
    if (copy != nullptr) {
      const int64_t rowElements = windows().width * elements();
      const Image<T> all{copy, rowElements * int64_t{sizeof(T)}};
      BorderedRows<T>(layout, src, region, givenBorder, windows()).copyAll(all);
      src = {all.row(mask.top) + mask.left * elements(), all.step};
    }
    return nuqOk;
  }

  // Divides up the work buffer. In-place calls need a copy of the region with its border if the
  // mask is at least as wide or as high as the region, and the border isn't entirely in memory.
  // This returns the area for it, or null. All other in-place calls read the source with the
  // destination's step.
  T* takeAreas(BufferAreas buffer, bool isSameImage) {
    areas = buffer;
    // Single-channel floats only keep a copy of a row there, under masks one row high.
    const bool hasColumnSums = layout != Layout::C1 || std::is_integral_v<T>;
    const NuqRectL all = windows();
    // The sums are aligned, which skips up to 7 elements, and 8 zeros follow those of floats.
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
  // Whether the border type is checked before everything else. Fixed: callers rely on it.
  bool checksBorderFirst() const {
    return !(layout == Layout::C1 && (sizeof(T) == 1 || std::is_same_v<T, float>)) &&
           !(layout == Layout::AC4 && std::is_unsigned_v<T>);
  }
};

// How a call's region is split into parts, and where the work buffer holds copies of the edge
// parts' windows. In place, edges are copied even if their border is in memory, because the inside
// is filtered first and overwrites pixels that they need.
template <typename T, typename D>
struct PartAreas {
  parts::Parts parts;
  T* strips[5] = {};
  BufferAreas rest;

  PartAreas(const Call<T, D>& call, SplitOptions options)
      : parts(call.region, call.mask, call.border.type, splittingAllEdges(options)),
        rest(call.areas) {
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

  // The call for one part. PartCalls adds its source and destination pixels.
  Call<T, D> partOf(Call<T, D> call, int i) const {
    const NuqRectL& place = parts.all[i].place;
    call.region = {place.width, place.height};
    call.border = nuqBorderInMemoryAll;
    call.isInPlace = call.isInPlace && isInside(i);
    call.areas = rest;
    return call;
  }

 private:
  static SplitOptions splittingAllEdges(SplitOptions options) {
    options.splitsInMemoryEdges = true;
    return options;
  }
};

// One call per part of the region, the inside first. All pixels that they read are in memory.
template <typename T, typename D>
class PartCalls {
 public:
  PartCalls(const Call<T, D>& call, const SplitOptions& options = {})
      : calls_{call, call, call, call, call} {
    const PartAreas<T, D> areas(call, options);
    count_ = areas.parts.count;
    const int64_t elements = call.elements();
    for (int i = 0; i < count_; ++i) {
      const parts::Part& part = areas.parts.all[i];
      const NuqRectL& place = part.place;
      const Image<const T> windows = parts::pixelsUnderMasks(
          call.layout, call.src, call.region, call.border, call.mask, part, areas.strips[i]);
      Call<T, D>& partCall = calls_[areas.isInside(i) ? 0 : i + 1];
      partCall = areas.partOf(call, i);
      partCall.src = {windows.row(call.mask.top) + call.mask.left * elements, windows.step};
      partCall.dst = {call.dst.row(place.y) + place.x * elements, call.dst.step};
    }
  }

  const Call<T, D>* begin() const { return calls_; }
  const Call<T, D>* end() const { return calls_ + count_; }

 private:
  Call<T, D> calls_[5];
  int count_;
};

}  // namespace nuqi::box
