/*
 * Runs the registered benchmarks and prints their times relative to memcpy. Registration objects
 * fill a list during static initialisation; main then calls each function once per image size.
 * Bench::time puts its figures into a shared map, which is printed and emptied after each
 * function. With a filter, a search pass over unfilled images goes first, so that a size without a
 * matching name costs little.
 */
#include <algorithm>
#include <cstdio>
#include <map>
#include <vector>

#include "bench/support/bench.h"

namespace nuqi::bench {
namespace {

std::vector<Function>& functions() {
  // A local static is built on first use, so a Registration in another source file can add to it
  // before the globals of this one are initialised.
  static std::vector<Function> all;
  return all;
}

struct Result {
  double multiple, microseconds;
};

// The widths must differ, because results are keyed by width alone.
const NuqSize sizes[] = {{16, 16}, {256, 256}, {1920, 1080}};
std::string filter;
std::map<std::string, std::map<int, Result>> results;  // by name and width; some lack a size
bool hasPrinted = false;

double secondsOf(const std::function<void()>& call, int repeats) {
  const auto start = std::chrono::steady_clock::now();
  for (int i = 0; i < repeats; ++i) call();
  return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count() / repeats;
}

// Enough repeats for the resolution of the clock, but few enough to fit between two interrupts.
int repeatsFor(const std::function<void()>& call) {
  // This call isn't timed, so that cold caches don't distort the estimate.
  call();
  // Aims at 100 microseconds per run: a call of 2 microseconds gets about 50 repeats, one of 5
  // milliseconds gets 1. The floor of 1 ns rules out a division by zero.
  return std::max(1, static_cast<int>(100e-6 / std::max(secondsOf(call, 3), 1e-9)));
}

void printResults() {
  if (!hasPrinted && !results.empty()) {
    std::printf("%-44s %18s %18s %18s\n", "times memcpy of one 8u image (microseconds)", "16 x 16",
                "256 x 256", "1920 x 1080");
    hasPrinted = true;
  }
  for (const auto& [name, bySize] : results) {
    std::printf("%-44s", name.c_str());
    for (NuqSize size : sizes) {
      const auto found = bySize.find(size.width);
      if (found == bySize.end()) {
        // As wide as a filled column: 1 + 7 + 2 + 8 + 1 characters.
        std::printf("%19s", "");
      } else {
        std::printf(" %7.2f (%8.2f)", found->second.multiple, found->second.microseconds);
      }
    }
    std::printf("\n");
  }
  std::fflush(stdout);
  results.clear();
}

void copyRows(const BenchImage<uint8_t>& src, const BenchImage<uint8_t>& dst, NuqSize size) {
  for (int y = 0; y < size.height; ++y) {
    std::memcpy(dst.pixels + y * dst.step, src.pixels + y * src.step, size.width);
  }
}

}  // namespace

Registration::Registration(Function function) {
  functions().push_back(function);
}

void Bench::time(const std::string& name, const std::function<void()>& call) {
  if (name.find(filter) == std::string::npos) return;
  isFound = true;
  if (isSearch) return;
  const auto src = image<uint8_t>(1), dst = image<uint8_t>(1);
  const size_t bytes = size_t(size.width) * size.height;
  // std::function keeps the compiler from specialising the copy for its length. The library's
  // functions aren't specialised, either.
  const std::function<void()> copy = [&] {
    // Rows of 16 bytes lie 64 bytes apart. The widths 256 and 1920 are multiples of 64, so those
    // rows have no gaps and one memcpy covers the image.
    if (size.width == 16) {
      copyRows(src, dst, size);
    } else {
      std::memcpy(dst.pixels, src.pixels, bytes);
    }
  };
  // Runs of the call and the copy alternate; the fastest of each is the least disturbed one.
  const int callRepeats = repeatsFor(call), copyRepeats = repeatsFor(copy);
  double callTime = 1e9, copyTime = 1e9, spent = 0;
  for (int round = 0; round < 15 || (spent < 0.03 && round < 300); ++round) {
    copyTime = std::min(copyTime, secondsOf(copy, copyRepeats));
    const double seconds = secondsOf(call, callRepeats);
    callTime = std::min(callTime, seconds);
    spent += seconds * callRepeats;
  }
  results[name][size.width] = {callTime / copyTime, callTime * 1e6};
}

}  // namespace nuqi::bench

int main(int argc, char** argv) {
  using namespace nuqi::bench;
  if (argc > 1) filter = argv[1];
  for (Function function : functions()) {
    for (NuqSize size : sizes) {
      Bench search{.size = size, .isSearch = true};
      if (!filter.empty()) function(search);
      // Searched anew for each size, since a function may time some names at one width only, as
      // the DCT benchmark does at 1920.
      if (!filter.empty() && !search.isFound) continue;
      Bench bench{.size = size};
      function(bench);
    }
    printResults();
  }
  if (hasPrinted) return 0;
  std::fprintf(stderr, "No benchmark has %s in its name\n", filter.c_str());
  return 1;
}
