// Volumes for tests: a tall image that holds all planes one after the other, with an unused row
// between them. All the checks of TestImage apply here, too.
#pragma once

#include "tests/support/test_image.h"

namespace nuqi::test {

template <typename T>
class TestVolume {
 public:
  // The last plane has a spare row, too: 13 x 9 x 10 voxels make an image of 13 x 100.
  TestVolume(NuqVolumeSize size, Placement placement)
      : size_(size), image_({size.width, (size.height + 1) * size.depth, placement}, 1) {}

  NuqVolumeSize size() const { return size_; }
  NuqVolumeSizeL sizeL() const { return {size_.width, size_.height, size_.depth}; }
  int step() const { return image_.step(); }
  int planeStep() const { return (size_.height + 1) * step(); }

  T* address(int x, int y, int z) {
    // With 64 bits, the byte offset of a row in a tall volume does not overflow an int.
    const int64_t row = rowOf(y, z);
    return reinterpret_cast<T*>(reinterpret_cast<char*>(image_.pixels()) + row * step()) + x;
  }
  T* voxels() { return address(0, 0, 0); }
  // The addresses of this voxel in all planes.
  std::vector<T*> planes(int x = 0, int y = 0) {
    std::vector<T*> all;
    for (int z = 0; z < size_.depth; ++z) all.push_back(address(x, y, z));
    return all;
  }

  T at(int x, int y, int z) const { return image_.at(x, rowOf(y, z)); }
  void set(int x, int y, int z, T value) { image_.set(x, rowOf(y, z), 0, value); }
  void fillWith(const std::vector<T>& values) { image_.fillWith(values); }

  // x runs fastest, then y, then z. Checksums and the first reported difference depend on this
  // order.
  template <typename Function>
  void forEach(Function function) const {
    for (int z = 0; z < size_.depth; ++z) {
      for (int y = 0; y < size_.height; ++y) {
        for (int x = 0; x < size_.width; ++x) function(x, y, z);
      }
    }
  }

  // Both volumes must have the same size. Comparing bytes makes NaNs with the same bits match and
  // tells 0 from -0. If no voxel differs, the comparison of the underlying images decides.
  std::string differenceFrom(const TestVolume& expected) const {
    std::string difference;
    forEach([&](int x, int y, int z) {
      const T found = at(x, y, z), wanted = expected.at(x, y, z);
      if (difference.empty() && std::memcmp(&found, &wanted, sizeof found) != 0) {
        difference =
            "voxel " + std::to_string(x) + ", " + std::to_string(y) + ", " + std::to_string(z) +
            ": " + std::to_string(found) + " instead of " + std::to_string(wanted);
      }
    });
    return difference.empty() ? image_.differenceFrom(expected.image_) : difference;
  }

 private:
  // With height 9, row 2 of plane 3 is row 3 * 10 + 2 = 32 of the image.
  int rowOf(int y, int z) const { return z * (size_.height + 1) + y; }

  NuqVolumeSize size_;
  TestImage<T> image_;
};

// GoogleTest passes the source texts of both arguments first; they are ignored, as the message
// names the voxel.
template <typename T>
testing::AssertionResult sameVolume(const char*, const char*, const TestVolume<T>& found,
                                    const TestVolume<T>& expected) {
  const std::string difference = found.differenceFrom(expected);
  return difference.empty() ? testing::AssertionSuccess()
                            : testing::AssertionFailure() << difference;
}

// A failure returns from the enclosing function, which must therefore return void. Further text
// can be streamed into it.
#define ASSERT_SAME_VOLUME(found, expected) \
  ASSERT_PRED_FORMAT2(::nuqi::test::sameVolume, found, expected)

}  // namespace nuqi::test
