// The benchmark harness. It times each function on one thread for three image sizes. Times are
// printed as multiples of the time that memcpy takes for an 8u image of that size in the same run,
// because absolute times mean little on a shared machine. At 16 x 16, the copy goes row by row.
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
  // A search only finds out whether any name matches the filter. Its images stay unfilled, since
  // filling them would take longer than timing one function.
  bool isSearch = false;
  bool isFound = false;

  // An image of this size with random pixels and 64-byte aligned rows. Floats are in [1, 2).
  template <typename T>
  BenchImage<T> image(int channels) const {
    return image<T>(channels, size);
  }
  template <typename T>
  BenchImage<T> image(int channels, NuqSize imageSize) const {
    const int step = (imageSize.width * channels * static_cast<int>(sizeof(T)) + 63) / 64 * 64;
    std::shared_ptr<void> memory(nuqMalloc_L(int64_t{step} * imageSize.height), nuqFree);
    T* const pixels = static_cast<T*>(memory.get());
    if (isSearch) return {pixels, step, memory};
    const std::vector<T>& random = randomElements<T>();
    const size_t count = size_t(step) * imageSize.height / sizeof(T);
    for (size_t i = 0; i < count; i += random.size()) {
      std::copy_n(random.data(), std::min(random.size(), count - i), pixels + i);
    }
    return {pixels, step, memory};
  }

  // Times a call, if its name matches the filter.
  void time(const std::string& name, const std::function<void()>& call);

 private:
  template <typename T>
  static const std::vector<T>& randomElements() {
    static const std::vector<T> elements = makeRandomElements<T>();
    return elements;
  }
  // Not a lambda: GCC would try to run it at compile time, which takes seconds per file.
  template <typename T>
  static std::vector<T> makeRandomElements() {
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

// The layouts, named as in function names: how many channels a pixel has.
constexpr int C1 = 1, C3 = 3, C4 = 4, AC4 = 4;
