// Source images for filters, in which pixels beyond the region exist only where the border type
// says so.
//
// expectFiltered runs a filter with all kinds of borders and various sides in memory, on regions
// smaller and larger than the mask, and compares the results with a plain rule:
//
//   expectFiltered<uint8_t, uint8_t>(
//       {.mask = {3, 1}, .kinds = {nuqBorderReplicate, nuqBorderConstant}},
//       [](const auto& at, int x, int y, int c) {
//         return std::max({at(x - 1, y, c), at(x, y, c), at(x + 1, y, c)});
//       },
//       [&](auto& src, auto& dst) {
//         return nuqiFilterMaxBorder_8u_C1R(src.pixels(), src.step(), dst.pixels(), dst.step(),
//                                           dst.size(), {3, 1}, src.type(), src.value()[0],
//                                           buffer);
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

  // The arguments of a call.
  const T* pixels() const {
    return reinterpret_cast<const T*>(
               reinterpret_cast<const char*>(image_.pixels()) + int64_t{top_} * image_.step()) +
           left_ * image_.channels();
  }
  int step() const { return image_.step(); }
  NuqSize size() const { return {region_.width, region_.height}; }
  NuqBorderType type() const { return type_; }
  const T* value() const { return value_; }
  // Puts the border's value into the first pixel of an image, where callers may have it.
  void keepValueIn(TestImage<T>& image) {
    for (int c = 0; c < image.channels(); ++c) image.set(0, 0, c, values_[c]);
    value_ = image.pixels();
  }

  // The pixel at a position relative to the region's first one. Outside the region, it comes from
  // the border.
  T at(int x, int y, int channel = 0) const {
    const int column = positionInImage(x + left_, image_.width());
    const int row = positionInImage(y + top_, image_.height());
    return column < 0 || row < 0 ? values_[channel] : image_.at(column, row, channel);
  }

  TestImage<T>& image() { return image_; }

 private:
  int reach(NuqBorderInMemory side, int64_t pixels) const {
    return (type_ & side) != 0 ? static_cast<int>(pixels) : 0;
  }

  // The position in the image whose pixel the border repeats, or -1 if it is constant there.
  int positionInImage(int position, int size) const {
    if (position >= 0 && position < size) return position;
    const NuqBorderType kind = type_ & ~nuqBorderInMemoryAll;
    if (kind == nuqBorderConstant) return -1;
    if (kind == nuqBorderReplicate || size == 1) return std::clamp(position, 0, size - 1);
    while (position < 0 || position >= size) {
      position = position < 0 ? -position : 2 * (size - 1) - position;
    }
    return position;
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
  int processed = 0;  // the number of channels that are processed; 0 for all
  std::string name = {};
  std::vector<NuqSize> sizes = {{1, 1}, {2, 3}, {3, 1}, {5, 4}, {17, 6}, {33, 9}, {70, 11}};
  std::vector<Placement> placements = {
      Placement::EndsAtGuard, Placement::OddAddress, Placement::StartsAtGuard,
      Placement::Contiguous, Placement::BottomUp};
};

// Typical combinations of sides in memory: none, those of tiles at the edges of an image, and all.
inline const int sidesInMemory[] = {
    0,
    nuqBorderInMemoryTop | nuqBorderInMemoryLeft,
    nuqBorderInMemoryBottom | nuqBorderInMemoryRight,
    nuqBorderInMemoryLeft | nuqBorderInMemoryRight,
    nuqBorderInMemoryTop | nuqBorderInMemoryBottom,
    nuqBorderInMemoryTop,
    nuqBorderInMemoryRight,
    nuqBorderInMemoryAll};

// The rule gets a function that returns source pixels, and the position and channel of a result.
template <typename Source, typename Destination, typename Rule>
void expectFiltered(const Filtered& filtered, Rule rule,
                    Callable<NuqStatus(Neighbourhood<Source>&, TestImage<Destination>&)> call) {
  size_t next = 0;
  for (const NuqSize& size : filtered.sizes) {
    for (NuqBorderType kind : filtered.kinds) {
      for (int sides : sidesInMemory) {
        // The placements are used in turn, so that each is combined with every kind of border.
        const Geometry geometry{
            size.width, size.height, filtered.placements[next++ % filtered.placements.size()]};
        Neighbourhood<Source> src(geometry, filtered.channels, filtered.mask, kind | sides);
        TestImage<Destination> dst(
            {size.width, size.height,
             geometry.placement == Placement::BottomUp ? Placement::EndsAtGuard
                                                       : geometry.placement},
            filtered.channels);
        // If the value is passed by address, it may lie in the destination. Edges that are filtered
        // after it has been overwritten must still get it.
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
