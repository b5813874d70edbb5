// Row loops for images with different element types: the counterpart of mapElements in core/rows.h.
//
// A kernel is a lambda over registers. The type of its first parameter determines the lanes on
// which it works: integers or floats at least as wide as the elements of every image. Sources are
// widened to these lanes. The result is converted to the destination's type: floats are truncated
// to integers, and signed integers saturate. For other rounding, use roundFloats or roundDoubles.
//
//   convertPixels<layout>(dst, region, [](Register<float> a) { return a; }, src);
//
// If results are wider than their sources and too large for the cache, they are written with
// non-temporal stores, so that they don't evict everything else.
//
// As in core/rows.h, no byte outside the rows is touched, and rows may have any length and address.
// The destination may start at the same address as a source whose elements are at least as wide.
#pragma once

#include <array>
#include <utility>

#include "core/memory.h"
#include "core/rows.h"

namespace nuqi {

// Floats or integers in the lower half of a register, as many as a whole register has doubles.
// Kernels can take or return them instead of doubles, which saves converting there and back.
template <typename T>
struct LowerHalf {
  T element, unused;
};

namespace lanes {

// Converts four doubles to four 32-bit lanes.
template <typename T>
NUQI_INLINE __m128i halve(Register<double> value) {
  if constexpr (std::is_integral_v<T>) return _mm256_cvttpd_epi32(value.doubles());
  return _mm_castps_si128(_mm256_cvtpd_ps(value.doubles()));
}
template <typename T, typename Element>
NUQI_INLINE __m128i halve(Register<LowerHalf<Element>> value) {
  return _mm256_castsi256_si128(value.bits);
}

// Widens the first elements of a register of T to lanes of W. Unsigned elements that are as wide as
// the lanes keep their bits.
template <typename W, typename T>
NUQI_INLINE Register<W> widen(__m256i elements) {
  constexpr bool isSigned = std::is_signed_v<T>;
  const __m128i low = _mm256_castsi256_si128(elements);
  if constexpr (std::is_same_v<W, LowerHalf<float>> && std::is_same_v<T, double>) {
    return {_mm256_castsi128_si256(halve<float>(Register<T>{elements}))};
  } else if constexpr (std::is_same_v<W, LowerHalf<float>>) {
    return {widen<float, T>(elements).bits};
  } else if constexpr (std::is_floating_point_v<W> && std::is_integral_v<T>) {
    static_assert(!std::is_same_v<T, uint32_t>, "no conversion keeps their values");
    const __m256i integers = widen<int32_t, T>(elements).bits;
    if constexpr (std::is_same_v<W, float>) return toRegister(_mm256_cvtepi32_ps(integers));
    if constexpr (std::is_same_v<W, double>) {
      return toRegister(_mm256_cvtepi32_pd(_mm256_castsi256_si128(integers)));
    }
  } else if constexpr (sizeof(T) == sizeof(W)) {
    return {elements};
  } else if constexpr (std::is_same_v<W, double>) {
    return toRegister(_mm256_cvtps_pd(_mm_castsi128_ps(low)));
  } else if constexpr (sizeof(W) == 2) {
    return {isSigned ? _mm256_cvtepi8_epi16(low) : _mm256_cvtepu8_epi16(low)};
  } else if constexpr (sizeof(T) == 1) {
    return {isSigned ? _mm256_cvtepi8_epi32(low) : _mm256_cvtepu8_epi32(low)};
  } else {
    static_assert(sizeof(W) == 4 && sizeof(T) == 2);
    return {isSigned ? _mm256_cvtepi16_epi32(low) : _mm256_cvtepu16_epi32(low)};
  }
}

// Loads and widens as many elements as a register has lanes of W.
template <typename W, typename T>
NUQI_INLINE Register<W> load(const T* elements) {
  return widen<W, T>(loadBytes<Register<W>::count * sizeof(T)>(elements));
}

// Truncates floats to integers if T is an integer type; returns other lanes as they are.
template <typename T, typename W>
NUQI_INLINE auto truncated(Register<W> value) {
  if constexpr (std::is_same_v<W, float> && std::is_integral_v<T>) {
    return Register<int32_t>{_mm256_cvttps_epi32(value.floats())};
  } else {
    return value;
  }
}

// Narrows one register of lanes to the first elements of a register of T.
template <typename T, typename W>
NUQI_INLINE __m256i narrowOne(Register<W> value) {
  if constexpr (sizeof(W) == 8 && sizeof(T) < 8) {
    return narrowOne<T>(Register<int32_t>{_mm256_castsi128_si256(halve<T>(value))});
  } else if constexpr (std::is_same_v<W, LowerHalf<float>>) {
    return toRegister(_mm256_cvtps_pd(_mm256_castps256_ps128(value.floats()))).bits;
  } else {
    const __m256i bits = truncated<T>(value).bits;
    const __m128i low = _mm256_castsi256_si128(bits), high = _mm256_extracti128_si256(bits, 1);
    if constexpr (sizeof(T) == sizeof(W)) {
      return bits;
    } else if constexpr (sizeof(T) == 2) {
      return _mm256_castsi128_si256(
          std::is_signed_v<T> ? _mm_packs_epi32(low, high) : _mm_packus_epi32(low, high));
    } else {
      const __m128i first = sizeof(W) == 2 ? low : _mm_packs_epi32(low, high);
      const __m128i second = sizeof(W) == 2 ? high : first;
      return _mm256_castsi128_si256(
          std::is_signed_v<T> ? _mm_packs_epi16(first, second) : _mm_packus_epi16(first, second));
    }
  }
}

// Fills a whole register of T from as many registers of lanes as that takes; lanes(i) returns one.
template <typename T, typename Lanes>
NUQI_INLINE __m256i narrowBlock(Lanes lanes) {
  using W = typename decltype(lanes(0))::Element;
  if constexpr (sizeof(T) == sizeof(W)) {
    return narrowOne<T>(lanes(0));
  } else if constexpr (sizeof(W) == 8) {
    return narrowBlock<T>([&](int i) NUQI_INLINE_LAMBDA {
      const __m128i lower = halve<T>(lanes(2 * i)), upper = halve<T>(lanes(2 * i + 1));
      return Register<int32_t>{_mm256_set_m128i(upper, lower)};
    });
  } else {
    // The pack instructions work within each half of a register, so their results must be
    // reordered.
    const auto bits = [&](int i) NUQI_INLINE_LAMBDA { return truncated<T>(lanes(i)).bits; };
    constexpr bool isSigned = std::is_signed_v<T>;
    if constexpr (sizeof(T) == 2) {
      const __m256i a = bits(0), b = bits(1);
      return _mm256_permute4x64_epi64(
          isSigned ? _mm256_packs_epi32(a, b) : _mm256_packus_epi32(a, b), 0xD8);
    } else if constexpr (sizeof(W) == 2) {
      const __m256i a = bits(0), b = bits(1);
      return _mm256_permute4x64_epi64(
          isSigned ? _mm256_packs_epi16(a, b) : _mm256_packus_epi16(a, b), 0xD8);
    } else {
      const __m256i a = _mm256_packs_epi32(bits(0), bits(1));
      const __m256i b = _mm256_packs_epi32(bits(2), bits(3));
      return _mm256_permutevar8x32_epi32(
          isSigned ? _mm256_packs_epi16(a, b) : _mm256_packus_epi16(a, b),
          _mm256_setr_epi32(0, 4, 1, 5, 2, 6, 3, 7));
    }
  }
}

// A row of bytes in which all bits of every fourth element are set.
template <typename T>
constexpr auto alphaRow = [] {
  std::array<char, 32 + 3 * sizeof(T)> row{};
  for (size_t i = 0; i < row.size(); ++i) row[i] = i / sizeof(T) % 4 == 3 ? -1 : 0;
  return row;
}();

template <typename V, int>
using Each = V;

// The lane type of a kernel's first parameter.
template <typename Call>
struct KernelLanes : KernelLanes<decltype(&Call::operator())> {};
template <typename Kernel, typename Result, typename W, typename... Others>
struct KernelLanes<Result (Kernel::*)(Register<W>, Others...) const> {
  using Type = W;
};

}  // namespace lanes

// Rounds floats to integers. The processor must be set to round to nearest. NaNs and values beyond
// 32 bits become the lowest integer. For unsigned T, negative values may be rounded in any way that
// doesn't make them positive, since they are saturated to 0 later.
template <NuqRoundMode mode, typename T = int32_t>
NUQI_INLINE Register<int32_t> roundFloats(__m256 value) {
  if constexpr (mode == nuqRoundZero) return {_mm256_cvttps_epi32(value)};
  if constexpr (mode == nuqRoundNearestEven) return {_mm256_cvtps_epi32(value)};
  // The largest float below 0.5: added to 0.5 it gives 1, added to itself it stays below 1.
  __m256 half = _mm256_set1_ps(0x1.fffffep-2f);
  if constexpr (std::is_signed_v<T>) {
    half = _mm256_or_ps(half, _mm256_and_ps(value, _mm256_set1_ps(-0.0f)));
  }
  return {_mm256_cvttps_epi32(_mm256_add_ps(value, half))};
}

// Rounds doubles to integers in the processor's current rounding mode. NaNs and values beyond 32
// bits become the lowest integer here, too.
NUQI_INLINE Register<LowerHalf<int32_t>> roundDoubles(__m256d value) {
  return {_mm256_castsi128_si256(_mm256_cvtpd_epi32(value))};
}

template <NuqRoundMode mode>
using RoundMode = std::integral_constant<NuqRoundMode, mode>;

// Calls a function with the rounding mode as a compile-time constant. All modes other than 0 and 1
// round halves away from zero.
template <typename Run>
void withRoundMode(NuqRoundMode mode, Run run) {
  if (mode == nuqRoundZero) {
    run(RoundMode<nuqRoundZero>{});
  } else if (mode == nuqRoundNearestEven) {
    run(RoundMode<nuqRoundNearestEven>{});
  } else {
    run(RoundMode<nuqRoundHalfAwayFromZero>{});
  }
}

// Computes a whole register of results, from element i of a row on.
template <typename T, typename Kernel, typename... Sources>
NUQI_INLINE __m256i convertBlock(int64_t i, const Kernel& kernel, const Sources*... sources) {
  using W = typename lanes::KernelLanes<Kernel>::Type;
  return lanes::narrowBlock<T>([&](int part) NUQI_INLINE_LAMBDA {
    const int64_t first = i + part * Register<W>::count;
    return kernel(lanes::load<W>(sources + first)...);
  });
}

// How the rows of a region are processed.
enum class RowKind {
  Plain,
  // The destination's alpha is read and stored back unchanged. A row ends with the third element of
  // its last pixel, since the fourth may lie outside the caller's memory.
  RestoresAlpha,
  // Rows of a few registers. They are processed one register at a time, since an unrolled loop
  // would take too long to set up.
  Narrow,
  // The same loop, for results that fill much of the cache; there an unrolled loop would take up to
  // twice as long. It is a kind of its own because the compiler generates simpler code for Narrow,
  // where it knows that rows are short.
  Large
};

// Runs a kernel over one row of at least one element.
template <RowKind kind = RowKind::Plain, typename T, typename Kernel, typename... Sources>
NUQI_INLINE void convertRow(T* dst, int64_t count, Kernel kernel, const Sources*... sources) {
  using W = typename lanes::KernelLanes<Kernel>::Type;
  static_assert(((sizeof(Sources) <= sizeof(W)) && ...) && sizeof(T) <= sizeof(W));
  // The number of elements in a register of lanes, and in a register of results.
  constexpr int group = Register<W>::count, block = Register<T>::count;

  const auto lanesAt = [&](int64_t i) NUQI_INLINE_LAMBDA {
    return kernel(lanes::load<W>(sources + i)...);
  };
  // The phase is the position of the first element within its pixel.
  const auto storeAt = [&]<int elements>(std::integral_constant<int, elements>, int64_t i,
                                         __m256i value, int phase) NUQI_INLINE_LAMBDA {
    constexpr int bytes = elements * sizeof(T);
    if constexpr (kind == RowKind::RestoresAlpha) {
      const __m256i mask = loadBytes<32>(lanes::alphaRow<T>.data() + phase * sizeof(T));
      value = _mm256_blendv_epi8(value, loadBytes<bytes>(dst + i), mask);
    }
    storeBytes<bytes>(dst + i, value);
  };
  constexpr std::integral_constant<int, group> oneGroup;
  constexpr std::integral_constant<int, block> oneBlock;

  if (count < group) {
    const auto shortRow = [=]<typename E>(const E* row) NUQI_INLINE_LAMBDA {
      return rows::loadShort(reinterpret_cast<const char*>(row), count * sizeof(E));
    };
    __m256i value = lanes::narrowOne<T>(kernel(lanes::widen<W, Sources>(shortRow(sources))...));
    if constexpr (kind == RowKind::RestoresAlpha) {
      const __m256i mask = rows::loadShort(lanes::alphaRow<T>.data(), count * sizeof(T));
      value = _mm256_blendv_epi8(value, shortRow(dst), mask);
    }
    return rows::storeShort(reinterpret_cast<char*>(dst), count * sizeof(T), value);
  }

  // Computed first and stored last, since a source may be the destination.
  const __m256i last = lanes::narrowOne<T>(lanesAt(count - group));
  const auto storeGroupAt = [&](int64_t at) NUQI_INLINE_LAMBDA {
    storeAt(oneGroup, at, lanes::narrowOne<T>(lanesAt(at)), 0);
  };
  int64_t i = 0;
  if constexpr (block > group || kind == RowKind::Narrow || kind == RowKind::Large) {
    if constexpr (block > group) {
      for (; i + block <= count; i += block) {
        storeAt(oneBlock, i, convertBlock<T>(i, kernel, sources...), 0);
      }
    }
    for (; i < count - group; i += group) storeGroupAt(i);
  } else {
    // Some kernels are so short that, without unrolling, the loop itself would take as long.
#pragma GCC unroll 4
    for (; i < count - group; i += group) storeGroupAt(i);
  }
  storeAt(oneGroup, count - group, last, 3);
}

// The same with non-temporal stores. The caller must issue a store fence after the last row. The
// destination must not be a source. Only whole cache lines are written in this way: if a line is
// written in part, the rest of it has to be fetched from memory.
template <typename T, typename Kernel, typename... Sources>
NUQI_INLINE void streamConvertedRow(T* dst, int64_t count, Kernel kernel,
                                    const Sources*... sources) {
  constexpr int block = Register<T>::count, line = 2 * block;
  const int64_t bytesBefore = -reinterpret_cast<intptr_t>(dst) & 63;
  const int64_t first = bytesBefore / static_cast<int64_t>(sizeof(T));
  if (bytesBefore % sizeof(T) == 0 && first + line <= count) {
    const auto convertPart = [=](int64_t begin, int64_t end) {
      if (begin < end) convertRow(dst + begin, end - begin, kernel, (sources + begin)...);
    };
    int64_t i = first;
    for (; i + line <= count; i += line) {
      const __m256i low = convertBlock<T>(i, kernel, sources...);
      const __m256i high = convertBlock<T>(i + block, kernel, sources...);
      _mm256_stream_si256(reinterpret_cast<__m256i*>(dst + i), low);
      _mm256_stream_si256(reinterpret_cast<__m256i*>(dst + i + block), high);
    }
    convertPart(0, first);
    return convertPart(i, count);
  }
  convertRow(dst, count, kernel, sources...);
}

// Computes one row from several rows of the same type. The kernel gets their registers as an array:
//
//   const uint8_t* const rows[] = {above, here, below};
//   convertRows<int16_t, 3>(dst, width, rows,
//                           [](const Register<int16_t>* v) { return v[0] + v[1] + v[2]; });
template <typename W, int rowCount, typename T, typename S, typename Kernel>
NUQI_INLINE void convertRows(T* dst, int64_t count, const S* const* sources, Kernel kernel) {
  [&]<int... i>(std::integer_sequence<int, i...>) NUQI_INLINE_LAMBDA {
    const auto ofArray = [=](lanes::Each<Register<W>, i>... values) NUQI_INLINE_LAMBDA {
      const Register<W> all[] = {values...};
      return kernel(all);
    };
    convertRow(dst, count, ofArray, sources[i]...);
  }
  (std::make_integer_sequence<int, rowCount>());
}

// Runs a kernel over one row of AC4 pixels without touching alpha.
template <typename T, typename Kernel, typename... Sources>
NUQI_INLINE void convertColours(T* dst, int64_t width, Kernel kernel, const Sources*... sources) {
  constexpr int block = Register<T>::count;
  int64_t i = 0;
  for (; i + block < 4 * width; i += block) {
    const __m256i value = convertBlock<T>(i, kernel, sources...);
    rows::storeColours<T>(reinterpret_cast<char*>(dst + i), value);
  }
  for (; i < 4 * width; i += 4) convertRow(dst + i, 3, kernel, (sources + i)...);
}

// Runs a kernel over the processed channels of a region, in any layout. Not inlined, so that its
// arithmetic can't move across a change of the floating-point control register in the caller.
template <Layout layout, typename T, typename Kernel, typename... Sources>
[[gnu::noinline]] void convertPixels(Image<T> dst, const Region& region, Kernel kernel,
                                     const Image<Sources>&... sources) {
  constexpr bool hasAlpha = layout == Layout::AC4;
  int64_t count = region.width * elementsOf(layout) - hasAlpha, height = region.height;
  if (count < 1) return;
  if (!hasAlpha && canJoinRows(count, height, dst, sources...)) count *= height, height = 1;
  const auto run = [&]<RowKind kind>(std::integral_constant<RowKind, kind>) NUQI_INLINE_LAMBDA {
    for (int64_t y = 0; y < height; ++y) {
      convertRow<kind>(dst.row(y), count, kernel, sources.row(y)...);
    }
  };
  if constexpr (hasAlpha && !restoresAlpha<T>) {
    for (int64_t y = 0; y < region.height; ++y) {
      convertColours(dst.row(y), region.width, kernel, sources.row(y)...);
    }
  } else if constexpr (hasAlpha) {
    run(std::integral_constant<RowKind, RowKind::RestoresAlpha>{});
  } else {
    if constexpr (((sizeof(T) > sizeof(Sources)) && ...)) {
      const int64_t bytes = count * height * static_cast<int64_t>(sizeof(T));
      if (exceedsCache(bytes)) {
        for (int64_t y = 0; y < height; ++y) {
          streamConvertedRow(dst.row(y), count, kernel, sources.row(y)...);
        }
        return ownStoreFence();
      }
      if (count <= 4 * Register<T>::count) {
        return run(std::integral_constant<RowKind, RowKind::Narrow>{});
      }
      if (exceedsCache(4 * bytes)) return run(std::integral_constant<RowKind, RowKind::Large>{});
    }
    run(std::integral_constant<RowKind, RowKind::Plain>{});
  }
}

}  // namespace nuqi
