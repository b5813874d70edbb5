// Images and regions. Entry points convert sizes and steps to 64 bits once; all other code uses
// these types.
#pragma once

#include <nuqi/types.h>

#include <cstddef>
#include <cstdint>
#include <type_traits>

namespace nuqi {

// An image: its first pixel and its step, the signed distance in bytes from one row to the next.
// Rows may start at any address, even one that isn't a multiple of the element size.
template <typename T>
struct Image {
  T* pixels;
  int64_t step;

  T* row(int64_t y) const {
    using Byte = std::conditional_t<std::is_const_v<T>, const char, char>;
    return reinterpret_cast<T*>(reinterpret_cast<Byte*>(pixels) + y * step);
  }
};

// The NuqDataType of an element type. Only meant for the types that specs can store: all others
// give nuqDataType64f.
template <typename T>
constexpr NuqDataType dataTypeOf =
    std::is_same_v<T, uint8_t>    ? nuqDataType8u
    : std::is_same_v<T, uint16_t> ? nuqDataType16u
    : std::is_same_v<T, int16_t>  ? nuqDataType16s
    : std::is_same_v<T, float>    ? nuqDataType32f
                                  : nuqDataType64f;

// The size of an element in bytes.
constexpr int sizeOf(NuqDataType type) {
  if (type == nuqDataType8u) return 1;
  if (type == nuqDataType16u || type == nuqDataType16s) return 2;
  return type == nuqDataType64f ? 8 : 4;
}

// Rounds an image's step down, towards minus infinity, to a multiple of the element size. Some
// functions do this with the caller's steps.
template <typename T>
Image<T> withRoundedSteps(Image<T> image) {
  return {image.pixels, image.step & -static_cast<int64_t>(sizeof(T))};
}

// An image as bytes, for code that moves pixels without interpreting them.
template <typename T>
Image<const char> bytesOf(const T* pixels, int64_t step) {
  return {reinterpret_cast<const char*>(pixels), step};
}
template <typename T>
Image<char> bytesOf(T* pixels, int64_t step) {
  return {reinterpret_cast<char*>(pixels), step};
}
template <typename T>
auto bytesOf(Image<T> image) {
  return bytesOf(image.pixels, image.step);
}

// The size of the region that a call works on, in pixels.
struct Region {
  int64_t width = 0;
  int64_t height = 0;
  bool isLong = false;     // from a form with 64-bit sizes (_L)
  bool isMissing = false;  // such a form got a null pointer as its size

  Region() = default;
  Region(int64_t regionWidth, int64_t regionHeight) : width(regionWidth), height(regionHeight) {}
  Region(NuqSize size) : width(size.width), height(size.height) {}
  Region(NuqSizeL size) : width(size.width), height(size.height), isLong(true) {}
  Region(const NuqSizeL* size) : isLong(true), isMissing(size == nullptr) {
    if (size != nullptr) width = size->width, height = size->height;
  }

  bool isEmpty() const { return width < 1 || height < 1; }
};

// The position of a tile in the destination image, in pixels.
struct TilePlace : NuqPointL {
  bool isMissing = false;  // a form with 64-bit sizes got a null pointer

  TilePlace(NuqPoint point) : NuqPointL{point.x, point.y} {}
  TilePlace(const NuqPointL* point) : NuqPointL{0, 0}, isMissing(point == nullptr) {
    if (point != nullptr) x = point->x, y = point->y;
  }
};

// The layout of interleaved pixels. AC4 pixels have four channels, of which the last, alpha, is not
// processed.
enum class Layout {
  C1,
  C3,
  C4,
  AC4
};

constexpr int elementsOf(Layout layout) {
  return layout == Layout::C1 ? 1 : layout == Layout::C3 ? 3 : 4;
}

// The number of channels that are processed, and so the number of constants that a call takes.
constexpr int processedChannels(Layout layout) {
  return layout == Layout::AC4 ? 3 : elementsOf(layout);
}

// How functions take one value per channel: C1 forms take the value itself, all others an array.
// addressOf points to the first value in both cases.
template <typename T, Layout layout>
using PerChannel = std::conditional_t<layout == Layout::C1, T, const T*>;
template <typename T>
const T* addressOf(const T& value) {
  return &value;
}
template <typename T>
const T* addressOf(const T* const& values) {
  return values;
}

// An image whose channels are all processed alike is the same as a single-channel image with longer
// rows. Families reduce it to that before they choose a kernel, so one kernel serves C1, C3 and C4.
constexpr Layout flatLayout(Layout layout) {
  return layout == Layout::AC4 ? Layout::AC4 : Layout::C1;
}

inline Region flatRegion(Layout layout, const Region& region) {
  return layout == Layout::AC4 ? region : Region(region.width * elementsOf(layout), region.height);
}

}  // namespace nuqi
