// The benchmark harness. Each function is timed on one thread for three image sizes, and each time
// is printed as a multiple of copying one 8u image of that size with memcpy in the same run: times
// alone mean nothing on a shared machine. At 16 x 16 the copy goes row by row.
//
//   BENCH(add) {
//     auto src1 = bench.image<uint8_t>(1), src2 = bench.image<uint8_t>(1);
//     auto dst = bench.image<uint8_t>(1);
//     bench.time("nuqiAdd_8u_C1RSfs", [&] {
//       nuqiAdd_8u_C1RSfs(src1.pixels, src1.step, src2.pixels, src2.step, dst.pixels, dst.step,
//                         bench.size, 0);
//     });
//   }
#pragma once

#include <nuqcore.h>
#include <nuqi/types.h>

#include <algorithm>
#include <chrono>
#include <cstdint>
#include <cstdlib>
#include <cstring>
#include <functional>
#include <memory>
#include <string>
#include <vector>

namespace nuqi::bench {

template <typename T>
struct BenchImage {
  T* pixels;
  int step;
  std::shared_ptr<void> memory;
};

class Bench {
 public:
  NuqSize size;

  // An image of this size, its rows 64 bytes aligned, filled with random bytes; floats lie in 1
  // to 2.
  template <typename T>
  BenchImage<T> image(int channels) const {
    return image<T>(channels, size);
  }
  template <typename T>
  BenchImage<T> image(int channels, NuqSize imageSize) const {
    const int step = (imageSize.width * channels * static_cast<int>(sizeof(T)) + 63) / 64 * 64;
    std::shared_ptr<void> memory(nuqMalloc_L(int64_t{step} * imageSize.height), nuqFree);
    T* const pixels = static_cast<T*>(memory.get());
    const std::vector<T>& random = randomElements<T>();
    const size_t count = size_t(step) * imageSize.height / sizeof(T);
    for (size_t i = 0; i < count; i += random.size()) {
      std::copy_n(random.data(), std::min(random.size(), count - i), pixels + i);
    }
    return {pixels, step, memory};
  }

  // Times a call and prints its line, unless the name lacks the filter.
  void time(const std::string& name, const std::function<void()>& call);

 private:
  template <typename T>
  static const std::vector<T>& randomElements() {
    static const std::vector<T> elements = [] {
      std::vector<T> made(1 << 18);
      uint64_t state = 88172645463325252;
      for (T& element : made) {
        state ^= state << 13, state ^= state >> 7, state ^= state << 17;
        if constexpr (std::is_floating_point_v<T>) {
          element = 1 + static_cast<T>(state >> 40) / (1 << 24);
        } else {
          std::memcpy(&element, &state, sizeof(T));
        }
      }
      return made;
    }();
    return elements;
  }
};

using Function = void (*)(Bench&);

struct Registration {
  explicit Registration(Function function);
};

#define BENCH(name)                                                          \
  static void name##Bench(::nuqi::bench::Bench& bench);                      \
  static const ::nuqi::bench::Registration name##Registration(&name##Bench); \
  static void name##Bench(::nuqi::bench::Bench& bench)

}  // namespace nuqi::bench
