// Images for tests, placed in memory so that accesses outside of them are detected.
//
// Every row ends at an unreadable page or starts after one, or it lies at an odd address among
// random bytes. A test runs the library on one image and a plain scalar rule on a copy, and
// compares the two buffers as a whole, including the bytes around the region.
//
//   for (const Geometry& geometry : geometries()) {
//     TestImage<uint8_t> src(geometry, 1), dst(geometry, 1);
//     TestImage<uint8_t> expected = dst;
//     expected.forEach([&](int x, int y, int c) { expected.set(x, y, c, src.at(x, y, c)); });
//     nuqiCopy_8u_C1R(src.pixels(), src.step(), dst.pixels(), dst.step(), dst.size());
//     EXPECT_SAME_IMAGE(dst, expected) << geometry;
//   }
#pragma once

#include <gtest/gtest.h>
#include <nuqi/types.h>
#include <sys/mman.h>

#include <algorithm>
#include <array>
#include <cstdlib>
#include <cstring>
#include <functional>
#include <limits>
#include <map>
#include <ostream>
#include <random>
#include <string>
#include <tuple>
#include <type_traits>
#include <utility>
#include <vector>

namespace nuqi::test {

// How rows are placed in memory.
enum class Placement {
  EndsAtGuard,    // an unreadable page after every row
  StartsAtGuard,  // an unreadable page before every row
  OddAddress,     // at an odd address, with a few bytes between the rows
  Contiguous,     // no gaps between the rows
  BottomUp,       // a negative step, and an unreadable page after every row
  WithoutAlpha,   // the unreadable page starts with the last alpha of a row, which isn't needed
};

struct Geometry {
  int width = 0;
  int height = 0;
  Placement placement = Placement::EndsAtGuard;
};

inline std::ostream& operator<<(std::ostream& out, const Geometry& geometry) {
  const char* const names[] = {
      "rows end at a guard", "rows start at a guard",        "odd addresses", "contiguous",
      "bottom-up",           "rows without their last alpha"};
  return out << geometry.width << " x " << geometry.height << ", "
             << names[static_cast<int>(geometry.placement)];
}

// Widths around the sizes of registers and blocks, with every placement but WithoutAlpha.
inline std::vector<Geometry> geometries(const std::vector<int>& widths = {
                                            1,  2,  3,  4,  5,  7,  8,  9,  11, 15, 16,  17,
                                            23, 31, 32, 33, 47, 64, 65, 95, 96, 97, 100, 131}) {
  std::vector<Geometry> all;
  for (int width : widths) {
    for (Placement placement :
         {Placement::EndsAtGuard, Placement::StartsAtGuard, Placement::OddAddress,
          Placement::Contiguous, Placement::BottomUp}) {
      all.push_back({width, 3, placement});
    }
  }
  return all;
}

// The same without bottom-up images, since many functions refuse their negative steps.
inline std::vector<Geometry> topDownGeometries(std::vector<Geometry> all = geometries()) {
  std::erase_if(all, [](const Geometry& g) { return g.placement == Placement::BottomUp; });
  return all;
}

// The same, but only with steps that are multiples of any element size, since some functions round
// steps down to such multiples.
inline std::vector<Geometry> wholeStepGeometries(const std::vector<int>& widths) {
  std::vector<Geometry> all = topDownGeometries(geometries(widths));
  std::erase_if(all, [](const Geometry& g) { return g.placement == Placement::OddAddress; });
  return all;
}

// If alpha isn't processed, adds images whose rows end before their last alpha.
inline std::vector<Geometry> geometriesFor(int channels, int processed,
                                           std::vector<Geometry> all = geometries()) {
  for (size_t i = 0, count = all.size(); channels == 4 && processed == 3 && i < count; ++i) {
    const auto [width, height, placement] = all[i];
    if (placement == Placement::EndsAtGuard) {
      all.push_back({width, height, Placement::WithoutAlpha});
    }
  }
  return all;
}

inline std::mt19937& randomEngine() {
  static std::mt19937 engine;
  return engine;
}

// Gives each test the same random numbers in every run, whichever tests ran before it.
class RandomNumbers : public testing::EmptyTestEventListener {
  void OnTestStart(const testing::TestInfo&) override { randomEngine().seed(20260401); }
};
inline const bool areRandomNumbersRepeated = [] {
  testing::UnitTest::GetInstance()->listeners().Append(new RandomNumbers);
  return true;
}();

// Copies random bytes from a pool that is filled once, starting at another position each time.
inline void copyRandomBytes(char* out, int64_t count) {
  static const std::vector<uint32_t> pool = [] {
    std::mt19937 engine;
    std::vector<uint32_t> words(1 << 16);
    for (uint32_t& word : words) word = engine();
    return words;
  }();
  constexpr int64_t poolBytes = sizeof(uint32_t) << 16;
  while (count > 0) {
    const int64_t start = randomEngine()() % (poolBytes / 2);
    const int64_t piece = std::min(count, poolBytes - start);
    std::memcpy(out, reinterpret_cast<const char*>(pool.data()) + start, piece);
    out += piece;
    count -= piece;
  }
}

// Memory blocks are kept for the next image of the same shape, since mapping and protecting memory
// takes most of a test's time. A process can have about 65,000 mappings. Every guard page takes two
// of them, and the sanitizers need some, too.
using BlockKey = std::array<int64_t, 5>;  // begins with the size
struct FreeBlocks {
  std::map<BlockKey, std::vector<char*>> blocks;
  int mappings = 0;

  void release() {
    for (auto& [key, others] : blocks) {
      for (char* other : others) munmap(other, key[0]);
      others.clear();
    }
    mappings = 0;
  }
};
inline FreeBlocks& freeBlocks() {
  static auto* const blocks = new FreeBlocks;
  return *blocks;
}

template <typename T>
class TestImage {
 public:
  static constexpr int pageSize = 4096;

  // Filled with random elements. Every third integer is an extreme value; floats lie between -1000
  // and 1000.
  TestImage(Geometry geometry, int channels) : geometry_(geometry), channels_(channels) {
    const int64_t rowBytes = int64_t{geometry.width} * channels * sizeof(T);
    const int64_t pages = (rowBytes + pageSize - 1) / pageSize;
    switch (geometry.placement) {
      case Placement::EndsAtGuard:
      case Placement::BottomUp:
        step_ = (pages + 1) * pageSize;
        first_ = pageSize + pages * pageSize - rowBytes;
        break;
      case Placement::WithoutAlpha:
        step_ = (pages + 1) * pageSize;
        first_ = pageSize + pages * pageSize - rowBytes + (channels == 4 ? sizeof(T) : 0);
        break;
      case Placement::StartsAtGuard:
        step_ = (pages + 1) * pageSize;
        first_ = pageSize;
        break;
      case Placement::OddAddress:
        step_ = rowBytes + 5;
        first_ = pageSize + 65;
        break;
      case Placement::Contiguous:
        step_ = rowBytes;
        first_ = pageSize + 64;
        break;
    }
    const int64_t needed = first_ + step_ * geometry.height + 65;
    size_ = (needed + pageSize - 1) / pageSize * pageSize + pageSize;
    allocate();
    for (const auto& [begin, end] : accessibleRanges()) {
      copyRandomBytes(block_ + begin, end - begin);
    }
    if constexpr (std::is_integral_v<T>) {
      using Limits = std::numeric_limits<T>;
      const T extremes[] = {
          Limits::max(), 0, Limits::min(), 1, T(Limits::max() - 1), T(-1), T(Limits::max() / 2)};
      int count = 0;
      forEach([&](int x, int y, int c) {
        if (++count % 3 == 0) set(x, y, c, extremes[randomEngine()() % 7]);
      });
    }
    if constexpr (std::is_floating_point_v<T>) {
      std::uniform_real_distribution<T> numbers(-1000, 1000);
      forEach([&](int x, int y, int c) { set(x, y, c, numbers(randomEngine())); });
    }
  }
  TestImage(const TestImage& other)
      : geometry_(other.geometry_),
        channels_(other.channels_),
        first_(other.first_),
        step_(other.step_),
        size_(other.size_) {
    allocate();
    for (const auto& [begin, end] : accessibleRanges()) {
      std::memcpy(block_ + begin, other.block_ + begin, end - begin);
    }
  }
  TestImage& operator=(const TestImage&) = delete;
  ~TestImage() { freeBlocks().blocks[blockKey()].push_back(block_); }

  int width() const { return geometry_.width; }
  int height() const { return geometry_.height; }
  int channels() const { return channels_; }
  NuqSize size() const { return {geometry_.width, geometry_.height}; }
  NuqSizeL sizeL() const { return {geometry_.width, geometry_.height}; }

  T* pixels() { return address(0, 0, 0); }
  const T* pixels() const { return const_cast<TestImage*>(this)->pixels(); }
  int step() const { return static_cast<int>(isBottomUp() ? -step_ : step_); }

  // Elements that are missing from a row (see WithoutAlpha) are always 0.
  T at(int x, int y, int channel = 0) const {
    if (isMissing(x, channel)) return T{};
    T value;
    const T* const from = const_cast<TestImage*>(this)->address(x, y, channel);
    std::memcpy(&value, reinterpret_cast<const char*>(from), sizeof value);
    return value;
  }
  void set(int x, int y, int channel, T value) {
    if (isMissing(x, channel)) return;
    std::memcpy(reinterpret_cast<char*>(address(x, y, channel)), &value, sizeof value);
  }

  // Calls function(x, y, channel) for every element, or only for the first channels of each pixel.
  template <typename Function>
  void forEach(Function function, int channels = 0) const {
    for (int y = 0; y < height(); ++y) {
      for (int x = 0; x < width(); ++x) {
        for (int c = 0; c < (channels != 0 ? channels : channels_); ++c) function(x, y, c);
      }
    }
  }

  // Fills the image with these values in turn, so that each of them gets into every lane.
  void fillWith(const std::vector<T>& values) {
    size_t next = 0;
    forEach([&](int x, int y, int c) { set(x, y, c, values[next++ % values.size()]); });
  }

  // Describes the first difference between two buffers. Empty if they are the same to the last
  // byte.
  std::string differenceFrom(const TestImage& expected) const {
    const auto ranges = accessibleRanges();
    const bool isSame = std::all_of(ranges.begin(), ranges.end(), [&](const auto& range) {
      const auto [begin, end] = range;
      return std::memcmp(block_ + begin, expected.block_ + begin, end - begin) == 0;
    });
    if (isSame) return "";
    for (int y = 0; y < height(); ++y) {
      for (int x = 0; x < width(); ++x) {
        for (int c = 0; c < channels_; ++c) {
          const T found = at(x, y, c), wanted = expected.at(x, y, c);
          if (std::memcmp(&found, &wanted, sizeof found) != 0) {
            return "pixel " + std::to_string(x) + ", " + std::to_string(y) + ", channel " +
                   std::to_string(c) + ": " + std::to_string(+found) + " instead of " +
                   std::to_string(+wanted);
          }
        }
      }
    }
    for (const auto& [begin, end] : ranges) {
      for (int64_t byte = begin; byte < end; ++byte) {
        if (block_[byte] != expected.block_[byte]) {
          return "a byte outside the region was written, " + std::to_string(byte - first_) +
                 " bytes from its first pixel; a row takes " +
                 std::to_string(width() * channels_ * sizeof(T)) + " bytes, a step " +
                 std::to_string(step_);
        }
      }
    }
    return "";
  }

 private:
  bool isBottomUp() const { return geometry_.placement == Placement::BottomUp; }
  bool isMissing(int x, int channel) const {
    return geometry_.placement == Placement::WithoutAlpha && x == width() - 1 && channel == 3;
  }
  bool hasGuards() const {
    return geometry_.placement != Placement::OddAddress &&
           geometry_.placement != Placement::Contiguous;
  }

  T* address(int x, int y, int channel) {
    const int64_t row = isBottomUp() ? geometry_.height - 1 - y : y;
    return reinterpret_cast<T*>(
        block_ + first_ + row * step_ + (int64_t{x} * channels_ + channel) * sizeof(T));
  }

  // The readable parts of the block: everything but the first and last page and, if rows have
  // guards, the page between two rows.
  std::vector<std::pair<int64_t, int64_t>> accessibleRanges() const {
    if (!hasGuards()) return {{pageSize, size_ - pageSize}};
    std::vector<std::pair<int64_t, int64_t>> ranges;
    for (int y = 0; y < geometry_.height; ++y) {
      const int64_t begin = pageSize + y * step_;
      ranges.emplace_back(begin, begin + step_ - pageSize);
    }
    return ranges;
  }

  BlockKey blockKey() const {
    return {size_, first_, step_, geometry_.height, static_cast<int64_t>(geometry_.placement)};
  }

  void allocate() {
    FreeBlocks& free = freeBlocks();
    std::vector<char*>& blocks = free.blocks[blockKey()];
    if (!blocks.empty()) {
      block_ = blocks.back();
      blocks.pop_back();
      return;
    }
    free.mappings += 2 * static_cast<int>(accessibleRanges().size()) + 1;
    if (free.mappings > 30000) free.release();
    if (!map()) std::abort();
  }

  bool map() {
    void* const block =
        mmap(nullptr, size_, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
    if (block == MAP_FAILED) return false;
    block_ = static_cast<char*>(block);
    bool isProtected = true;
    int64_t end = 0;
    for (const auto& range : accessibleRanges()) {
      isProtected &= mprotect(block_ + end, range.first - end, PROT_NONE) == 0;
      end = range.second;
    }
    isProtected &= mprotect(block_ + end, size_ - end, PROT_NONE) == 0;
    if (!isProtected) munmap(block_, size_);
    return isProtected;
  }

  Geometry geometry_;
  int channels_;
  int64_t first_ = 0;  // offset of the row with the lowest address
  int64_t step_ = 0;
  int64_t size_ = 0;
  char* block_ = nullptr;
};

template <typename T>
testing::AssertionResult sameImage(const char*, const char*, const TestImage<T>& found,
                                   const TestImage<T>& expected) {
  const std::string difference = found.differenceFrom(expected);
  return difference.empty() ? testing::AssertionSuccess()
                            : testing::AssertionFailure() << difference;
}

// A parameter type that takes any function with this signature. A loop over images with such
// parameters is compiled once per type, and not for each of a hundred functions that it tests.
template <typename Signature>
using Callable = std::type_identity_t<std::function<Signature>>;

// Compare whole buffers, including the bytes around the region.
#define ASSERT_SAME_IMAGE(found, expected) \
  ASSERT_PRED_FORMAT2(::nuqi::test::sameImage, found, expected)
#define EXPECT_SAME_IMAGE(found, expected) \
  EXPECT_PRED_FORMAT2(::nuqi::test::sameImage, found, expected)

// The layouts, named as in function names: how many channels a pixel has, and how many of them are
// processed.
struct ChannelCounts {
  int channels, processed;
};
constexpr ChannelCounts C1 = {1, 1}, C3 = {3, 3}, C4 = {4, 4}, AC4 = {4, 3};

// Tests an element-wise operation: runs call(dst, sources...) over images in every geometry, and
// expects that it returns nuqOk, that the processed channels hold rule(channel, source
// elements...), and that no other byte has changed. In place, the image itself is the last source.
//
//   expectElements<uint8_t, uint8_t>(
//       {.channels = 3}, [&](int channel, int a) { return a & value[channel]; },
//       [&](auto& dst, auto& src) {
//         return nuqiAndC_8u_C3R(src.pixels(), src.step(), value, dst.pixels(), dst.step(),
//                                dst.size());
//       });
struct Elements {
  int channels = 1;
  int processed = 0;  // the number of channels that are processed; 0 for all
  std::string name = {};
  std::vector<Geometry> geometries = nuqi::test::geometries();
};

template <typename Destination, typename... Sources>
void expectElements(const Elements& elements, Callable<Destination(int, Sources...)> rule,
                    Callable<NuqStatus(TestImage<Destination>&, TestImage<Sources>&...)> call) {
  for (const Geometry& geometry :
       geometriesFor(elements.channels, elements.processed, elements.geometries)) {
    std::tuple<TestImage<Sources>...> sources{TestImage<Sources>(geometry, elements.channels)...};
    TestImage<Destination> dst(geometry, elements.channels), expected = dst;
    const auto run = [&](auto&... source) {
      expected.forEach(
          [&](int x, int y, int c) { expected.set(x, y, c, rule(c, source.at(x, y, c)...)); },
          elements.processed);
      ASSERT_EQ(call(dst, source...), nuqOk) << elements.name << ", " << geometry;
      ASSERT_SAME_IMAGE(dst, expected) << elements.name << ", " << geometry;
    };
    std::apply(run, sources);
    if (testing::Test::HasFatalFailure()) return;
  }
}

// All images have their last alpha, since some functions also work on it in place.
template <typename T, typename... Sources>
void expectElementsInPlace(const Elements& elements, Callable<T(int, Sources..., T)> rule,
                           Callable<NuqStatus(TestImage<T>&, TestImage<Sources>&...)> call) {
  for (const Geometry& geometry : elements.geometries) {
    std::tuple<TestImage<Sources>...> sources{TestImage<Sources>(geometry, elements.channels)...};
    TestImage<T> image(geometry, elements.channels), expected = image;
    const auto run = [&](auto&... source) {
      expected.forEach(
          [&](int x, int y, int c) {
            expected.set(x, y, c, rule(c, source.at(x, y, c)..., image.at(x, y, c)));
          },
          elements.processed);
      ASSERT_EQ(call(image, source...), nuqOk) << elements.name << " in place, " << geometry;
      ASSERT_SAME_IMAGE(image, expected) << elements.name << " in place, " << geometry;
    };
    std::apply(run, sources);
    if (testing::Test::HasFatalFailure()) return;
  }
}

}  // namespace nuqi::test
