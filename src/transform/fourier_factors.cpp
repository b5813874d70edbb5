#include "transform/fourier_factors.h"

#include <array>
#include <bit>
#include <cstring>

#include "transform/fourier_passes.h"

namespace nuqi {
namespace {

using namespace passes;

// ---- Passes by factor --------------------------------------------------------------------------

// One function for each factor up to 16.
constexpr int largestFactor = 16;

template <typename Entry>
constexpr auto forFactors(Entry entry) {
  return [&]<int... i>(std::integer_sequence<int, i...>) {
    return std::array{entry(std::integral_constant<int, i + 1>())...};
  }
  (std::make_integer_sequence<int, largestFactor>());
}

// Only the last pass uses composite factors above 8. In earlier passes, two smaller factors are as
// fast, so no code is generated for large ones.
constexpr int innerFactor(int factor) {
  return factor <= 8 || factor == 11 || factor == 13 ? factor : 1;
}

template <typename Format>
constexpr auto firstPasses = forFactors([](auto factor) {
  return &transformFirst<innerFactor(factor), Format>;
});
template <bool isWhole>
constexpr auto innerPasses = forFactors([](auto factor) {
  return &combine<innerFactor(factor), isWhole>;
});
template <typename To>
constexpr auto columnPasses = forFactors([](auto factor) {
  return &combineColumns<std::min<int>(factor, To::lastPasses), To>;
});
constexpr auto lanePasses =
    forFactors([](auto factor) { return &combineLanes<factor, EightPairs>; });

// The passes of a plan, the last one first. inner() returns the remaining ones: those of the inner
// transforms.
struct Passes {
  int64_t length;
  const uint8_t* factors;
  const float* tables;

  explicit Passes(const FactorPlan& plan)
      : length(plan.length), factors(plan.factors), tables(plan.tables) {}

  int factor() const { return length == 1 ? 1 : *factors; }
  int64_t innerLength() const { return static_cast<uint32_t>(length) / factor(); }
  int64_t tableFloats() const {
    if (factor() > largestFactor) return 2 * factor() * (1 + innerLength());
    return innerLength() > 1 ? twiddleFloats(factor(), innerLength()) : 0;
  }
  Passes inner() const {
    Passes passes = *this;
    passes.length = innerLength(), ++passes.factors, passes.tables += tableFloats();
    return passes;
  }
};

// Transforms `count` sequences into consecutive rows. Both steps are in bytes.
template <typename Format>
void transformLanes(const Passes& passes, const Source<Format>& source, const char* address,
                    int64_t sequenceStep, int64_t elementStep, int64_t count, LaneRows rows) {
  const int factor = passes.factor();
  if (factor == passes.length && factor <= largestFactor) {
    firstPasses<Format>[factor - 1](source, address, sequenceStep, elementStep, count, rows);
    return;
  }
  const Passes inner = passes.inner();
  const bool arePairs =
      !Format::areWhole && rows.lanes == 1 && factor > largestFactor && count * inner.length > 1;
  for (int64_t i = 0; i < count; ++i) {
    const LaneRows results = rows.from(i * passes.length);
    transformLanes(inner, source, address + i * sequenceStep, elementStep, elementStep * factor,
                   factor, results);
    if (factor <= largestFactor) {
      innerPasses<Format::areWhole>[factor - 1](results, inner.length, passes.tables);
    } else if (!arePairs) {
      combineLargePrime<Format::areWhole>(results, inner.length, passes.tables, factor);
    }
  }
  if (arePairs) combineLargePrimePairs(rows.first, count, inner.length, passes.tables, factor);
}

__m256 signOf(const Fourier& transform) {
  return _mm256_set1_ps(transform.direction == Fourier::Forward ? 0.0f : -0.0f);
}
template <typename Format>
Source<Format> sourceOf(const Fourier& transform, Format format) {
  return {format, _mm256_set1_ps(transform.scale)};
}

// ---- Columns -----------------------------------------------------------------------------------

// Transforms eight columns, or whatever else the formats load into the lanes.
template <typename From, typename To>
void transformBlock(const Passes& passes, const Source<From>& source, const To& to,
                    Image<const char> src, Image<char> dst, float* work) {
  const int factor = passes.factor();
  const Passes inner = passes.inner();
  transformLanes(inner, source, src.pixels, src.step, src.step * factor, factor, {work, 8});
  if constexpr (To::lastPasses > 0) {
    if (To::lastPasses == largestFactor || factor <= To::lastPasses) {
      columnPasses<To>[factor - 1](work, inner.length, passes.tables, dst, to);
      return;
    }
  }
  const EightLanes lanes;
  const Image<char> results = bytesOf(work, 64);
  columnPasses<EightLanes>[factor - 1](work, inner.length, passes.tables, results, lanes);
  for (int64_t n = 0; n < passes.length; ++n) to.store(dst.row(n), lanes.load(results.row(n)));
}

// ---- Rows --------------------------------------------------------------------------------------

// Each lane is a row. Returns how many rows are done: of long ones, up to seven are left over.
[[gnu::noinline]] int64_t transformEightRows(const Passes& passes, const Fourier& transform,
                                             Image<const NuqComplex32f> src,
                                             Image<NuqComplex32f> dst, int64_t count, float* work) {
  const __m256 sign = signOf(transform);
  const auto run = [&](int64_t y, auto rows) {
    transformBlock(passes, sourceOf(transform, rows), rows, bytesOf(src.row(y), 8),
                   bytesOf(dst.row(y), 8), work);
  };
  int64_t y = 0;
  for (; y + 8 <= count; y += 8) run(y, Rows<true>{src.step, dst.step, sign});
  if (y == count || passes.length > FactorPlan::longestWithoutWork) return y;
  run(y, Rows<false>{src.step, dst.step, sign, count - y - 1});
  return count;
}

// Each lane is one of the eight interleaved parts of a row. The last pass has the factor 8.
template <typename To>
void transformEightParts(const Passes& passes, const Fourier& transform, const To& to,
                         Image<const NuqComplex32f> src, Image<NuqComplex32f> dst, int64_t count,
                         float* work) {
  const Passes inner = passes.inner();
  const auto source = sourceOf(transform, EightPairs{signOf(transform)});
  const int64_t rowsAtOnce = passes.length <= FactorPlan::longestWithoutWork ? 8 : 1;
  for (int64_t y = 0; y < count; y += rowsAtOnce) {
    const int64_t rows = std::min(count - y, rowsAtOnce);
    transformLanes(
        inner, source, reinterpret_cast<const char*>(src.row(y)), src.step, 64, rows, {work, 8});
    combineLanes<8>(work, inner.length, passes.tables, {dst.row(y), dst.step}, rows, to);
  }
}

// ---- Passes over whole rows --------------------------------------------------------------------

// Instead of taking eight columns at a time, passes can process whole rows, one pass after the
// other in the image itself. This requires at least two passes, and factors up to 8. The arithmetic
// is the same.
bool canRunAlongRows(const Passes& passes) {
  bool areSmall = passes.length > passes.factor();
  for (Passes rest = passes; rest.length > 1; rest = rest.inner()) areSmall &= rest.factor() <= 8;
  return areSmall;
}

// Rows that lie a multiple of a large power of two apart share few sets of the cache, so that the
// elements of a column evict each other.
template <typename Format>
bool hasCacheConflicts(const Passes& passes, const Format& format, int64_t step) {
  const int64_t sharedBytes = step & -step;
  // From this many rows on, processing whole rows is faster.
  const int64_t rows =
      sharedBytes >= 4096 ? 32
      : sharedBytes == 2048 && Format::fillsLanes
          ? 128
          : (1 << 20) / sharedBytes;
  return format.ownsRows() && canRunAlongRows(passes) && passes.length >= rows;
}

// Brings the rows into the order in which the inner transforms lie one below the other.
void reorderRows(const Passes& passes, Image<const char> src, Image<char> dst, int64_t width,
                 int32_t* sources) {
  const int64_t height = passes.length;
  for (int64_t row = 0; row < height; ++row) {
    int64_t source = 0, place = row, unit = 1;
    for (Passes rest = passes; rest.length > 1; rest = rest.inner()) {
      source += place / rest.innerLength() * unit;
      place %= rest.innerLength();
      unit *= rest.factor();
    }
    sources[row] = static_cast<int32_t>(source);
  }
  if (src.pixels != dst.pixels) {
    for (int64_t row = 0; row < height; ++row) {
      std::memcpy(dst.row(row), src.row(sources[row]), width);
    }
    return;
  }
  // In place, the permutation is done cycle by cycle. Each cycle starts at its first row.
  char kept[1024];
  for (int32_t first = 0; first < height; ++first) {
    int32_t row = sources[first];
    while (row > first) row = sources[row];
    if (row < first) continue;
    for (int64_t x = 0; x < width; x += sizeof kept) {
      const size_t bytes = std::min<size_t>(width - x, sizeof kept);
      std::memcpy(kept, dst.row(first) + x, bytes);
      for (row = first; sources[row] != first; row = sources[row]) {
        std::memcpy(dst.row(row) + x, dst.row(sources[row]) + x, bytes);
      }
      std::memcpy(dst.row(row) + x, kept, bytes);
    }
  }
}

template <bool isFirst, typename From, typename To>
constexpr auto rowPasses = forFactors([](auto factor) {
  return &combineRows<std::min<int>(factor, 8), isFirst, From, To>;
});

// The format of the image between two passes.
EightLanes between(const EightPairs&) {
  return {};
}
template <int channels>
FourPixels<channels> between(const FourPixels<channels>& pixels) {
  return pixels;
}

struct Blocks {
  int64_t count, bytes;
};

// All passes but the last. Before each first pass, fill(dst, count, first, stride) can provide the
// rows that it transforms: every stride-th source row, from `first` on.
template <typename From, typename Between, typename Fill>
void transformInnerRows(const Passes& passes, const Source<From>& source,
                        const Source<Between>& middle, Image<char> dst, Blocks blocks,
                        const Fill& fill, int64_t first, int64_t stride) {
  const int factor = passes.factor();
  if (factor == passes.length) {
    fill(dst, factor, first, stride);
    rowPasses<true, From, Between>[factor - 1](
        dst, 1, passes.tables, blocks.count, blocks.bytes, source, middle.format);
    return;
  }
  const Passes inner = passes.inner();
  for (int64_t i = 0; i < factor; ++i) {
    transformInnerRows(inner, source, middle, {dst.row(i * inner.length), dst.step}, blocks, fill,
                       first + i * stride, stride * factor);
  }
  rowPasses<false, Between, Between>[factor - 1](
      dst, inner.length, passes.tables, blocks.count, blocks.bytes, middle, middle.format);
}

template <typename From, typename To, typename Fill>
void transformAlongRows(const Passes& passes, const Source<From>& source, const To& to,
                        Image<char> dst, Blocks blocks, const Fill& fill) {
  const int factor = passes.factor();
  const Passes inner = passes.inner();
  const Source<decltype(between(to))> middle = {between(to), source.scale};
  for (int64_t i = 0; i < factor; ++i) {
    transformInnerRows(
        inner, source, middle, {dst.row(i * inner.length), dst.step}, blocks, fill, i, factor);
  }
  rowPasses<false, decltype(between(to)), To>[factor - 1](
      dst, inner.length, passes.tables, blocks.count, blocks.bytes, middle, to);
}

// ---- Tables ------------------------------------------------------------------------------------

template <typename Roots>
constexpr void fillTwiddles(float* tables, int64_t factor, int64_t length, const Roots& roots) {
  for (int64_t first = 0; first < length; first += 8) {
    for (int64_t l = 1; l < factor; ++l, tables += 16) {
      for (int64_t i = 0; i < 8; ++i) {
        const UnitRoot root = roots(l * std::min(first + pairOfLane[i], length - 1));
        tables[i] = static_cast<float>(root.re);
        tables[i + 8] = static_cast<float>(root.im);
      }
    }
  }
}

// The tables for short lengths are constants, since specs have no room for them.
template <int factor, int... inner>
constexpr int64_t fillPasses(float* tables) {
  if constexpr (sizeof...(inner) == 0) {
    return 0;
  } else {
    constexpr int64_t length = (inner * ...), floats = twiddleFloats(factor, length);
    if (tables != nullptr) {
      fillTwiddles(tables, factor, length, [](int64_t n) { return unitRoot(n, factor * length); });
    }
    return floats + fillPasses<inner...>(tables == nullptr ? nullptr : tables + floats);
  }
}
template <int... factors>
constexpr auto shortTable = [] {
  std::array<float, fillPasses<factors...>(nullptr)> table{};
  fillPasses<factors...>(table.data());
  return table;
}();

const float* findShortTable(int64_t length) {
  switch (length) {
    case 22:
      return shortTable<11, 2>.data();
    case 24:
      return shortTable<8, 3>.data();
    case 26:
      return shortTable<13, 2>.data();
    case 27:
      return shortTable<9, 3>.data();
    case 30:
      return shortTable<15, 2>.data();
    case 32:
      return shortTable<8, 4>.data();
    case 33:
      return shortTable<11, 3>.data();
    case 64:
      return shortTable<8, 8>.data();
    case 128:
      return shortTable<8, 4, 4>.data();
    default:
      // Up to 16 elements take a single pass, whose twiddles are all 1.
      return length <= largestFactor ? shortTable<16, 1>.data() : nullptr;
  }
}

void fillTables(const FactorPlan& plan, float* tables) {
  const UnitRoots roots(plan.length);
  for (Passes passes(plan); passes.length > 1; passes = passes.inner()) {
    const int64_t factor = passes.factor(), inner = passes.innerLength();
    const int64_t unit = plan.length / passes.length;
    float* next = tables + (passes.tables - plan.tables);
    if (factor <= largestFactor) {
      if (inner > 1) fillTwiddles(next, factor, inner, [&](int64_t n) { return roots[n * unit]; });
      continue;
    }
    const auto add = [&](int64_t n) {
      for (int64_t l = 0; l < factor; ++l, next += 2) {
        const UnitRoot root = roots[l * n * unit];
        next[0] = static_cast<float>(root.re);
        next[1] = static_cast<float>(root.im);
      }
    };
    add(inner);
    for (int64_t k = 0; k < inner; ++k) add(k);
  }
}

}  // namespace

// ---- Plans -------------------------------------------------------------------------------------

bool FactorPlan::find(int64_t wholeLength) {
  length = wholeLength;
  int64_t rest = length;
  uint8_t* next = factors;
  const auto take = [&](int64_t factor) {
    *next++ = static_cast<uint8_t>(factor);
    rest /= factor;
  };
  // The first factor is the number of lanes over which a row is spread. lanesInUse returns 64 times
  // the average number of lanes in use per register.
  const auto lanesInUse = [](int64_t factor) { return 64 * factor / ((factor + 7) / 8); };
  int64_t best = 1;
  for (int64_t factor = 2; factor <= largestFactor; ++factor) {
    if (length % factor == 0 && lanesInUse(factor) > lanesInUse(best)) best = factor;
  }
  take(length <= largestFactor ? length : best);
  int64_t large = rest;
  for (int64_t prime : {2, 3, 5, 7, 11, 13}) {
    while (large % prime == 0) large /= prime;
  }
  for (int64_t prime = length % 4 == 0 ? largestPrime : 47; prime > 13; prime -= 2) {
    for (; large % prime == 0; large /= prime) take(prime);
  }
  if (large > 1) return false;
  uint8_t* const small = next;
  for (int64_t prime : {5, 7, 11, 13}) {
    while (rest % prime == 0) take(prime);
  }
  while (rest > 1) {
    const int twos = std::countr_zero(static_cast<uint64_t>(rest));
    take(twos == 0 ? 3 : twos % 3 == 0 ? 8 : twos > 1 ? 4 : rest > 2 ? 6 : 2);
  }
  std::sort(small, next);  // this order needs the smallest tables
  return true;
}

void FactorPlan::takeTables(BufferAreas& areas) {
  tables = findShortTable(length);
  if (tables == nullptr) {
    int64_t floats = 0;
    for (Passes passes(*this); passes.length > 1; passes = passes.inner()) {
      floats += passes.tableFloats();
    }
    // The spec for cosine transforms of 31 x 21 elements has no room for a larger alignment.
    auto* const newTables = areas.take<float>(floats, 32);
    tables = newTables;
    if (newTables != nullptr) fillTables(*this, newTables);
  }
}

// ---- Calls -------------------------------------------------------------------------------------

void transformRowByFactors(const FactorPlan& plan, Fourier transform, const NuqComplex32f* src,
                           NuqComplex32f* dst, void* work) {
  alignas(64) float stackWork[2 * FactorPlan::longestWithoutWork + 8];
  float* const blocks =
      plan.length <= FactorPlan::longestWithoutWork ? stackWork : alignedUp<float>(work, 64);
  const Passes passes(plan), inner = passes.inner();
  const int factor = passes.factor();
  const __m256 sign = signOf(transform);
  for (int first = 0; first < factor; first += 8) {
    const int64_t lanes = std::min(factor - first, 8);
    const auto run = [&](auto format) {
      transformLanes(inner, sourceOf(transform, format), reinterpret_cast<const char*>(src + first),
                     0, 8 * factor, 1, {blocks + 2 * first * inner.length, lanes});
    };
    lanes == 8 ? run(EightPairs{sign}) : run(FewParts(lanes, sign));
  }
  lanePasses[factor - 1](blocks, inner.length, passes.tables, {dst, 0}, 1, EightPairs{sign});
}

void transformRowsByFactors(const FactorPlan& plan, Fourier transform,
                            Image<const NuqComplex32f> src, Image<NuqComplex32f> dst, int64_t count,
                            void* work) {
  alignas(64) float stackWork[16 * FactorPlan::longestWithoutWork];
  float* const lanes = plan.needsWork() ? alignedUp<float>(work, 64) : stackWork;
  const Passes passes(plan);
  const bool hasEightParts = passes.factor() == 8;
  // Whole rows fill the lanes better than short parts of rows, or fewer than eight parts.
  const bool areRowsFaster = hasEightParts ? plan.length < 48 && count >= 8 : count >= 3;
  int64_t y = 0;
  if (areRowsFaster && (!plan.needsWork() || plan.length <= count)) {
    y = transformEightRows(passes, transform, src, dst, count, lanes);
  }
  if (hasEightParts) {
    transformEightParts(passes, transform, EightPairs{signOf(transform)}, {src.row(y), src.step},
                        {dst.row(y), dst.step}, count - y, lanes);
  } else {
    for (; y < count; ++y) transformRowByFactors(plan, transform, src.row(y), dst.row(y), work);
  }
}

int64_t transformColumnsByFactors(const FactorPlan& plan, Fourier transform, Image<const char> src,
                                  Image<char> dst, const PairColumns& columns, void* work) {
  const Passes passes(plan);
  const auto run = [&](auto format, int64_t columnsOfBlock, int64_t blockBytes) {
    const auto source = sourceOf(transform, format);
    const int64_t blocks = columns.count / columnsOfBlock, width = blocks * blockBytes;
    if (hasCacheConflicts(passes, format, dst.step)) {
      reorderRows(passes, src, dst, width, alignedUp<int32_t>(work, 64));
      transformAlongRows(passes, source, format, dst, {blocks, blockBytes}, [](const auto&...) {});
    } else {
      for (int64_t x = 0; x < width; x += blockBytes) {
        transformBlock(passes, source, format, {src.pixels + x, src.step},
                       {dst.pixels + x, dst.step}, alignedUp<float>(work, 64));
      }
    }
    return blocks * columnsOfBlock;
  };
  const __m256 sign = signOf(transform);
  const int64_t pixelBytes = 4 * columns.stride;
  if (columns.stride == 1) {
    const int64_t done = run(EightPairs{sign}, 8, 64), rest = columns.count - done;
    // One or two long columns are faster as rows. They are left to the caller.
    if (rest <= 2 && 32 * rest <= plan.length) return done;
    if (rest > 0) {
      const FewPairs pairs(rest, sign);
      transformBlock(passes, sourceOf(transform, pairs), pairs, {src.pixels + 8 * done, src.step},
                     {dst.pixels + 8 * done, dst.step}, alignedUp<float>(work, 64));
    }
    return columns.count;
  }
  if (columns.channels == 3) return run(FourPixels<3>{pixelBytes, sign}, 6, 4 * pixelBytes);
  return run(FourPixels<4>{pixelBytes, sign}, 8, 4 * pixelBytes);
}

bool transformImageByFactors(const FactorPlan& rows, Fourier alongRows, const FactorPlan& columns,
                             Fourier downColumns, Image<const NuqComplex32f> src,
                             Image<NuqComplex32f> dst, void* work) {
  if (rows.length < 64 || rows.length % 8 != 0 || !columns.exists()) return false;
  const Passes ofRows(rows), ofColumns(columns);
  if (!canRunAlongRows(ofColumns)) return false;
  alignas(64) float stackWork[16 * FactorPlan::longestWithoutWork];
  float* const lanes = rows.needsWork() ? alignedUp<float>(work, 64) : stackWork;
  const Image<char> image = bytesOf(dst);
  const bool isInPlace = src.pixels == dst.pixels;
  if (isInPlace) {
    reorderRows(ofColumns, bytesOf(src), image, 8 * rows.length, alignedUp<int32_t>(work, 64));
  }
  const auto run = [&](auto format) {
    const auto fill = [&](Image<char> place, int64_t count, int64_t first, int64_t stride) {
      const Image<NuqComplex32f> to = {reinterpret_cast<NuqComplex32f*>(place.pixels), place.step};
      Image<const NuqComplex32f> from = {src.row(first), src.step * stride};
      if (isInPlace) from = {to.pixels, to.step};
      transformEightParts(ofRows, alongRows, format, from, to, count, lanes);
    };
    transformAlongRows(ofColumns, sourceOf(downColumns, format), EightPairs{signOf(downColumns)},
                       image, {rows.length / 8, 64}, fill);
  };
  // The last pass along rows stores eight elements at a time. These are the elements of one block
  // of columns only if the width is a multiple of 64; then their real and imaginary parts can stay
  // separate.
  rows.length % 64 == 0 ? run(EightLanes()) : run(EightPairs{signOf(alongRows)});
  return true;
}

}  // namespace nuqi
