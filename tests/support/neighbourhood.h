// Sources for filters, whose pixels beyond the region exist only where a border says so.
//
// expectFiltered runs a filter over all kinds of borders, with any sides in memory, over regions
// smaller and larger than the mask, and compares with a plain rule:
//
//   expectFiltered<uint8_t, int16_t>(
//       {.mask = {3, 3}, .kinds = {nuqBorderReplicate, nuqBorderConstant}},
//       [](const auto& at, int x, int y, int c) { return at(x + 1, y, c) - at(x - 1, y, c); },
//       [&](auto& src, auto& dst) {
//         return nuqiFilterDifferenceBorder_8u16s_C1R(src.pixels(), src.step(), dst.pixels(),
//                                                     dst.step(), dst.size(), src.type(),
//                                                     src.value()[0], buffer);
//       });
#pragma once

#include "data/border.h"
#include "filter/mask.h"
#include "tests/support/test_image.h"

namespace nuqi::test {

template <typename T>
class Neighbourhood {
 public:
  Neighbourhood(Geometry region, int channels, const Mask& mask, NuqBorderType type)
      : region_(region),
        type_(type),
        left_(reach(nuqBorderInMemoryLeft, mask.left)),
        top_(reach(nuqBorderInMemoryTop, mask.top)),
        right_(reach(nuqBorderInMemoryRight, mask.right())),
        below_(reach(nuqBorderInMemoryBottom, mask.below())),
        image_({region.width + left_ + right_, region.height + top_ + below_, region.placement},
               channels) {}

  // As arguments of a call.
  const T* pixels() const {
    return reinterpret_cast<const T*>(
               reinterpret_cast<const char*>(image_.pixels()) + int64_t{top_} * image_.step()) +
           left_ * image_.channels();
  }
  int step() const { return image_.step(); }
  NuqSize size() const { return {region_.width, region_.height}; }
  NuqBorderType type() const { return type_; }
  const T* value() const { return value_; }
  // Lets the border's value lie in the first pixel of an image, as callers may have it.
  void keepValueIn(TestImage<T>& image) {
    for (int c = 0; c < image.channels(); ++c) image.set(0, 0, c, values_[c]);
    value_ = image.pixels();
  }

  // The pixel at a place counted from the region's first one, as the border has it.
  T at(int x, int y, int channel = 0) const {
    const int column = place(x + left_, image_.width()), row = place(y + top_, image_.height());
    return column < 0 || row < 0 ? values_[channel] : image_.at(column, row, channel);
  }

  TestImage<T>& image() { return image_; }

 private:
  int reach(NuqBorderInMemory side, int64_t pixels) const {
    return (type_ & side) != 0 ? static_cast<int>(pixels) : 0;
  }

  // -1 for the constant.
  int place(int place, int size) const {
    if (place >= 0 && place < size) return place;
    const NuqBorderType kind = type_ & ~nuqBorderInMemoryAll;
    if (kind == nuqBorderConstant) return -1;
    if (kind == nuqBorderReplicate || size == 1) return std::clamp(place, 0, size - 1);
    while (place < 0 || place >= size) place = place < 0 ? -place : 2 * (size - 1) - place;
    return place;
  }

  Geometry region_;
  NuqBorderType type_;
  int left_, top_, right_, below_;
  TestImage<T> image_;
  T values_[4] = {static_cast<T>(77), static_cast<T>(200), static_cast<T>(3), static_cast<T>(9)};
  const T* value_ = values_;
};

struct Filtered {
  Mask mask;
  std::vector<NuqBorderType> kinds = {nuqBorderReplicate, nuqBorderMirror, nuqBorderConstant};
  int channels = 1;
  int processed = 0;  // of the channels; 0 for all
  std::string name = {};
  std::vector<NuqSize> sizes = {{1, 1}, {2, 3}, {3, 1}, {5, 4}, {17, 6}, {33, 9}, {70, 11}};
  std::vector<Placement> placements = {
      Placement::EndsAtGuard, Placement::OddAddress, Placement::StartsAtGuard,
      Placement::Contiguous, Placement::BottomUp};
};

// Sides in memory as callers have them: none, tiles at the edges of an image, all.
inline const int sidesInMemory[] = {
    0,
    nuqBorderInMemoryTop | nuqBorderInMemoryLeft,
    nuqBorderInMemoryBottom | nuqBorderInMemoryRight,
    nuqBorderInMemoryLeft | nuqBorderInMemoryRight,
    nuqBorderInMemoryTop | nuqBorderInMemoryBottom,
    nuqBorderInMemoryTop,
    nuqBorderInMemoryRight,
    nuqBorderInMemoryAll};

// The rule is given a function that returns pixels, and the place of a result.
template <typename Source, typename Destination, typename Rule>
void expectFiltered(const Filtered& filtered, Rule rule,
                    Callable<NuqStatus(Neighbourhood<Source>&, TestImage<Destination>&)> call) {
  size_t turn = 0;
  for (const NuqSize& size : filtered.sizes) {
    for (NuqBorderType kind : filtered.kinds) {
      for (int sides : sidesInMemory) {
        // The placements take turns; each meets every kind of border.
        const Geometry geometry{
            size.width, size.height, filtered.placements[turn++ % filtered.placements.size()]};
        Neighbourhood<Source> src(geometry, filtered.channels, filtered.mask, kind | sides);
        TestImage<Destination> dst(
            {size.width, size.height,
             geometry.placement == Placement::BottomUp ? Placement::EndsAtGuard
                                                       : geometry.placement},
            filtered.channels);
        // Where the value comes by address, edges that are filtered later have it, too.
        if constexpr (std::is_same_v<Source, Destination>) {
          if (filtered.channels > 1) src.keepValueIn(dst);
        }
        TestImage<Destination> expected = dst;
        const auto at = [&](int x, int y, int c) { return src.at(x, y, c); };
        expected.forEach(
            [&](int x, int y, int c) {
              expected.set(x, y, c, static_cast<Destination>(rule(at, x, y, c)));
            },
            filtered.processed);
        ASSERT_EQ(call(src, dst), nuqOk)
            << filtered.name << ", " << geometry << ", border " << src.type();
        ASSERT_SAME_IMAGE(dst, expected)
            << filtered.name << ", " << geometry << ", border " << src.type();
      }
    }
  }
}

}  // namespace nuqi::test
