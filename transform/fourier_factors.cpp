/*
 * Computes Fourier transforms by splitting the length into factors, with up to eight sequences
 * side by side. FactorPlan::find picks the factors and has to succeed before takeTables provides
 * the roots of unity for them. The factor of the last pass is stored first, so the code recurses:
 * Passes::inner steps towards the first pass, and results are combined on the way back. Rows are
 * gathered in a work area and combined into the destination. Columns do the same block by block
 * or, where their rows compete for the cache, are worked on in the destination itself.
 */
#include "transform/fourier_factors.h"

#include <array>
#include <bit>
#include <cstring>

#include "transform/fourier_passes.h"

namespace nuqi {
namespace {

using namespace passes;

// ---- Passes by factor --------------------------------------------------------------------------

// A function for each factor up to 16.
constexpr int largestFactor = 16;

// Entry i is for factor i + 1, so users index with factor - 1. The factor comes as an
// integral_constant, whose type carries the value, so the lambdas can use it as a template
// argument.
template <typename Entry>
constexpr auto forFactors(Entry entry) {
  return [&]<int... i>(std::integer_sequence<int, i...>) {
    return std::array{entry(std::integral_constant<int, i + 1>())...};
  }
  (std::make_integer_sequence<int, largestFactor>());
}

// Only the last pass takes products above 8 as one factor: before, two passes are as fast. There is
// no code for those.
constexpr int innerFactor(int factor) {
  // 9, 10, 12, 14, 15 and 16 get the function for 1, which just fills their places in the arrays.
  // find stores such factors only in front, and the inner passes start behind that one.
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
template <typename Format>
constexpr auto columnPasses = forFactors([](auto factor) {
  return &combineColumns<factor, Format>;
});
constexpr auto lanePasses = forFactors([](auto factor) { return &combineLanes<factor>; });

// What is left to do of a plan, from the last pass on.
struct Passes {
  int64_t length;
  const uint8_t* factors;
  const float* tables;

  explicit Passes(const FactorPlan& plan)
      : length(plan.length), factors(plan.factors), tables(plan.tables) {}

  int factor() const { return length == 1 ? 1 : *factors; }
  int64_t innerLength() const { return length / factor(); }
  int64_t tableFloats() const {
    // A large factor takes one row of roots for itself and one for each inner number, as
    // fillTables writes them: 17 with an inner length of 4 takes 2 * 17 * 5 = 170 floats.
    if (factor() > largestFactor) return 2 * factor() * (1 + innerLength());
    return innerLength() > 1 ? twiddleFloats(factor(), innerLength()) : 0;
  }
  Passes inner() const {
    Passes passes = *this;
    passes.length = innerLength(), ++passes.factors, passes.tables += tableFloats();
    return passes;
  }
};

// `count` sequences of numbers that lie a step apart, each a jump behind the one before it, into
// rows that follow each other.
template <typename Format>
void transformLanes(const Passes& passes, const Source<Format>& source, const char* address,
                    int64_t jump, int64_t step, int64_t count, LaneRows rows) {
  const int factor = passes.factor();
  // A length that is a single small factor, or 1, ends the recursion, with all sequences in one
  // call. A length of 17 goes on to the loop instead: the inner transforms of length 1 fetch the
  // numbers, and combineMany does the rest.
  if (factor == passes.length && factor <= largestFactor) {
    firstPasses<Format>[factor - 1](source, address, jump, step, count, rows);
    return;
  }
  const Passes inner = passes.inner();
  for (int64_t i = 0; i < count; ++i) {
    const LaneRows results = rows.from(i * passes.length);
    // The numbers of sequence i are dealt out to `factor` shorter ones. With factor 4, the first
    // gets numbers 0, 4, 8 and so on, the second 1, 5, 9. Their results follow each other in
    // `results`, where the pass below combines them.
    transformLanes(inner, source, address + i * jump, step, step * factor, factor, results);
    if (factor > largestFactor) {
      combineMany<Format::areWhole>(results, inner.length, passes.tables, factor);
    } else {
      innerPasses<Format::areWhole>[factor - 1](results, inner.length, passes.tables);
    }
  }
}

template <typename Format>
Source<Format> sourceOf(const Fourier& transform, Format format) {
  const float sign = transform.direction == Fourier::Forward ? 0.0f : -0.0f;
  return {format, _mm256_set1_ps(transform.scale), _mm256_set1_ps(sign)};
}

// ---- Columns -----------------------------------------------------------------------------------

template <typename Format>
void transformBlock(const Passes& passes, const Source<Format>& source, Image<const char> src,
                    Image<char> dst, float* work) {
  const int factor = passes.factor();
  const Passes inner = passes.inner();
  // The whole block is read into the work area before the last pass writes to dst, so dst may be
  // the source.
  transformLanes(inner, source, src.pixels, src.step, src.step * factor, factor, {work, 8});
  columnPasses<Format>[factor - 1](work, inner.length, passes.tables, dst, source);
}

// ---- Columns of crowded rows -------------------------------------------------------------------

// Rows that lie a large power of two apart share few places in the cache, and the numbers of a
// column drive each other out. There, each pass runs along whole rows. The arithmetic is the same.
template <typename Format>
bool isCrowded(const Passes& passes, const Format& format, int64_t step) {
  // This is the largest power of two that divides the step: 6144 gives 2048. A negative step gives
  // the same.
  const int64_t sharedBytes = step & -step;
  bool isPossible = format.ownsRows();
  for (Passes rest = passes; rest.length > 1; rest = rest.inner()) {
    isPossible &= rest.factor() <= 8;
  }
  // From as many rows on, this is faster.
  const int64_t rows = sharedBytes >= 4096                         ? 32
                       : sharedBytes == 2048 && Format::fillsLanes ? 128
                                                                   : (1 << 20) / sharedBytes;
  return isPossible && passes.length >= rows;
}

// Puts the rows into the order in which the inner transforms lie one behind the other.
void reorderRows(const Passes& passes, Image<const char> src, Image<char> dst, int64_t width,
                 int32_t* sources) {
  for (int64_t row = 0; row < passes.length; ++row) {
    // Each division finds the inner transform that the row belongs to, and with it one digit of
    // the source row. For length 32 with factors 8 and 4, row 5 lies in transform 5 / 4 = 1, at
    // place 1. The digits count 1 and 8, so it takes source row 1 + 8 = 9.
    int64_t source = 0, place = row, unit = 1;
    for (Passes rest = passes; rest.length > 1; rest = rest.inner()) {
      source += place / rest.innerLength() * unit;
      place %= rest.innerLength();
      unit *= rest.factor();
    }
    sources[row] = static_cast<int32_t>(source);
  }
  if (src.pixels != dst.pixels) {
    for (int64_t row = 0; row < passes.length; ++row) {
      std::memcpy(dst.row(row), src.row(sources[row]), width);
    }
    return;
  }
  // In place, rows move in rings. Each is found at its first row.
  char kept[1024];
  // Going from source to source leads back to the start: with length 32, row 5 takes row 9, then
  // come 10, 18, 20 and 5 again. The ring moves when its lowest row comes up. From 9, the walk
  // reaches 5, which is below 9, so that ring is already done.
  for (int32_t first = 0; first < passes.length; ++first) {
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

template <typename Format, bool isFirst>
constexpr auto rowPasses = forFactors([](auto factor) {
  return &combineRows<std::min<int>(factor, 8), isFirst, Format>;
});

template <typename Format>
void transformAlongRows(const Passes& passes, const Source<Format>& source, Image<char> dst,
                        int64_t blocks, int64_t blockBytes) {
  const Passes inner = passes.inner();
  const int factor = passes.factor();
  for (int64_t i = 0; i < factor && inner.length > 1; ++i) {
    transformAlongRows(inner, source, {dst.row(i * inner.length), dst.step}, blocks, blockBytes);
  }
  const auto run = inner.length == 1 ? rowPasses<Format, true> : rowPasses<Format, false>;
  run[factor - 1](dst, inner.length, passes.tables, blocks, blockBytes, source);
}

// ---- Tables ------------------------------------------------------------------------------------

template <typename Roots>
constexpr void fillTwiddles(float* tables, int64_t factor, int64_t length, const Roots& roots) {
  // For eight numbers at a time and each l, eight real parts are followed by eight imaginary ones.
  // The roots for l = 0 are 1 and are left out. Past the end the last number is repeated: with
  // length 3, numbers 3 to 7 get the root of number 2.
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

// Those of short lengths, for which no room in specs was ever reported.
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

// The factors must be those that find gives, in the same order, or the passes would read the wrong
// roots: 30 becomes 15 and 2, and 128 becomes 8, 4 and 4.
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
      // Up to 16 there is one pass, with an inner length of 1. Its roots are all 1, so the table
      // for 16, which has the most of them, also does for smaller factors.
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
  // A row is spread over as many lanes as the first factor says.
  const auto lanesInUse = [](int64_t factor) { return 64 * factor / ((factor + 7) / 8); };
  int64_t best = 1;
  for (int64_t factor = 2; factor <= largestFactor; ++factor) {
    // On a tie the smaller factor stays: 8 and 16 both give 512, so 48 takes 8. 30 takes 15, whose
    // 480 beats the 384 of 6. If nothing up to 16 divides the length, as with 17, the last pass
    // has factor 1.
    if (length % factor == 0 && lanesInUse(factor) > lanesInUse(best)) best = factor;
  }
  take(length <= largestFactor ? length : best);
  int64_t large = rest;
  for (int64_t prime : {2, 3, 5, 7, 11, 13}) {
    while (large % prime == 0) large /= prime;
  }
  // This tries odd numbers, prime or not. The smallest product of primes above 13 is 17 * 17 =
  // 289, so with largestPrime below that, only primes can divide. A length of 53 is turned down,
  // since it isn't a multiple of 4.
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
    // Fours are taken until the number of twos is a multiple of three, then eights: 32 becomes 4
    // and 8, 16 becomes 4 and 4. A single two joins a three as 6.
    take(twos == 0 ? 3 : twos % 3 == 0 ? 8 : twos > 1 ? 4 : rest > 2 ? 6 : 2);
  }
  std::sort(small, next);  // which takes the least room for tables
  return true;
}

void FactorPlan::takeTables(BufferAreas& areas) {
  tables = findShortTable(length);
  if (tables == nullptr) {
    int64_t floats = 0;
    for (Passes passes(*this); passes.length > 1; passes = passes.inner()) {
      floats += passes.tableFloats();
    }
    auto* const own = areas.take<float>(floats, 64);
    // This has to be set before the tables are filled, because fillTables measures its places from
    // plan.tables.
    tables = own;
    if (own != nullptr) fillTables(*this, own);
  }
}

// ---- Calls -------------------------------------------------------------------------------------

void transformRowByFactors(const FactorPlan& plan, Fourier transform, const NuqComplex32f* src,
                           NuqComplex32f* dst, void* work) {
  alignas(64) float ownWork[2 * FactorPlan::longestWithoutWork + 8];
  float* const blocks =
      plan.length <= FactorPlan::longestWithoutWork ? ownWork : alignedUp<float>(work, 64);
  const Passes passes(plan), inner = passes.inner();
  const int64_t factor = passes.factor();
  for (int64_t first = 0; first < factor; first += 8) {
    const int64_t lanes = std::min<int64_t>(factor - first, 8);
    const auto run = [&](auto format) {
      // Neighbouring lanes start at neighbouring numbers, and each goes on `factor` numbers of 8
      // bytes further. Length 30 has factor 15 and inner length 2: the first eight lanes fill 2 *
      // 8 * 2 = 32 floats, and the other seven follow there.
      transformLanes(inner, sourceOf(transform, format), reinterpret_cast<const char*>(src + first),
                     0, 8 * factor, 1, {blocks + 2 * first * inner.length, lanes});
    };
    lanes == 8 ? run(EightPairs()) : run(FewPairs(lanes));
  }
  lanePasses[factor - 1](blocks, inner.length, plan.tables, dst,
                         sourceOf(transform, EightPairs()).sign);
}

int64_t transformColumnsByFactors(const FactorPlan& plan, Fourier transform, Image<const char> src,
                                  Image<char> dst, const PairColumns& columns, void* work) {
  const Passes passes(plan);
  const auto run = [&](auto format, int64_t columnsOfBlock, int64_t blockBytes) {
    const auto source = sourceOf(transform, format);
    const int64_t blocks = columns.count / columnsOfBlock, width = blocks * blockBytes;
    if (isCrowded(passes, format, dst.step)) {
      reorderRows(passes, src, dst, width, alignedUp<int32_t>(work, 64));
      transformAlongRows(passes, source, dst, blocks, blockBytes);
    } else {
      for (int64_t x = 0; x < width; x += blockBytes) {
        transformBlock(passes, source, {src.pixels + x, src.step}, {dst.pixels + x, dst.step},
                       alignedUp<float>(work, 64));
      }
    }
    // Columns that don't fill a block are left to the caller: of 21 columns in blocks of 8, 16 are
    // done.
    return blocks * columnsOfBlock;
  };
  const int64_t pixelBytes = 4 * columns.stride;
  if (columns.stride == 1) return run(EightPairs(), 8, 64);
  if (columns.channels == 3) return run(FourPixels<3>{pixelBytes}, 6, 4 * pixelBytes);
  return run(FourPixels<4>{pixelBytes}, 8, 4 * pixelBytes);
}

}  // namespace nuqi
