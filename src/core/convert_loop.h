// The row loop between elements of different types: the sister of mapElements in core/rows.h.
//
// A kernel is a lambda over registers, and says by its first parameter on which lanes it works:
// integers or floats at least as wide as the elements of every image. Sources are widened to such
// lanes. What the kernel returns is stored as the destination's type, signed integers saturated and
// fractions cut off; roundFloats and roundDoubles round them otherwise.
//
//   convertPixels<layout>(dst, region, [](Register<float> a) { return a; }, src);
//
// Rows so large that they would push everything else out of the cache are written past it where
// results are wider than their sources.
//
// As there, no byte outside the rows is touched, rows may have any length and address, and a
// destination that starts where a source of elements at least as wide starts is right.
#pragma once

#include <array>
#include <utility>

#include "core/memory.h"
#include "core/rows.h"

namespace nuqi {

// Floats or integers in the lower half of a register, as many as there are doubles in a whole one.
// Kernels take or return them in place of doubles, which spares a conversion there and back.
template <typename T>
struct LowerHalf {
  T element, unused;
};

namespace lanes {

// Four doubles as four lanes half as wide.
template <typename T>
NUQI_INLINE __m128i halve(Register<double> value) {
  if constexpr (std::is_integral_v<T>) return _mm256_cvttpd_epi32(value.doubles());
  return _mm_castps_si128(_mm256_cvtpd_ps(value.doubles()));
}
template <typename T, typename Element>
NUQI_INLINE __m128i halve(Register<LowerHalf<Element>> value) {
  return _mm256_castsi256_si128(value.bits);
}

// The first elements of a register of T as lanes of W. Unsigned elements as wide as the lanes keep
// their bits.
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

// Lanes that hold fractions as integers, the fractions cut off.
template <typename T, typename W>
NUQI_INLINE auto whole(Register<W> value) {
  if constexpr (std::is_same_v<W, float> && std::is_integral_v<T>) {
    return Register<int32_t>{_mm256_cvttps_epi32(value.floats())};
  } else {
    return value;
  }
}

// One register of lanes as the first elements of a register of T.
template <typename T, typename W>
NUQI_INLINE __m256i narrow(Register<W> value) {
  if constexpr (sizeof(W) == 8 && sizeof(T) < 8) {
    return narrow<T>(Register<int32_t>{_mm256_castsi128_si256(halve<T>(value))});
  } else if constexpr (std::is_same_v<W, LowerHalf<float>>) {
    return toRegister(_mm256_cvtps_pd(_mm256_castps256_ps128(value.floats()))).bits;
  } else {
    const __m256i bits = whole<T>(value).bits;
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

// A whole register of T out of as many registers of lanes as it takes.
template <typename T, typename Lanes>
NUQI_INLINE __m256i narrowBlock(Lanes lanes) {
  using W = typename decltype(lanes(0))::Element;
  if constexpr (sizeof(T) == sizeof(W)) {
    return narrow<T>(lanes(0));
  } else if constexpr (sizeof(W) == 8) {
    return narrowBlock<T>([&](int i) NUQI_INLINE_LAMBDA {
      const __m128i lower = halve<T>(lanes(2 * i)), upper = halve<T>(lanes(2 * i + 1));
      return Register<int32_t>{_mm256_set_m128i(upper, lower)};
    });
  } else {
    // Packing works within each half of a register, so the parts need to be put in order after it.
    const auto bits = [&](int i) NUQI_INLINE_LAMBDA { return whole<T>(lanes(i)).bits; };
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

// The first elements of a register in memory: 4, 8, 16 or 32 bytes.
template <int bytes>
NUQI_INLINE __m256i load(const void* address) {
  if constexpr (bytes == 4) {
    return _mm256_castsi128_si256(
        _mm_cvtsi32_si128(loadElement(static_cast<const int32_t*>(address))));
  } else if constexpr (bytes == 8) {
    return _mm256_castsi128_si256(_mm_loadu_si64(address));
  } else if constexpr (bytes == 16) {
    return _mm256_castsi128_si256(_mm_loadu_si128(static_cast<const __m128i_u*>(address)));
  } else {
    return _mm256_loadu_si256(static_cast<const __m256i_u*>(address));
  }
}

template <int bytes>
NUQI_INLINE void store(void* address, __m256i elements) {
  const __m128i low = _mm256_castsi256_si128(elements);
  if constexpr (bytes == 4) {
    storeElement(static_cast<int32_t*>(address), _mm_cvtsi128_si32(low));
  } else if constexpr (bytes == 8) {
    _mm_storeu_si64(address, low);
  } else if constexpr (bytes == 16) {
    _mm_storeu_si128(static_cast<__m128i_u*>(address), low);
  } else {
    _mm256_storeu_si256(static_cast<__m256i_u*>(address), elements);
  }
}

// A row of bytes that masks every fourth element.
template <typename T>
constexpr auto alphaRow = [] {
  std::array<char, 32 + 3 * sizeof(T)> row{};
  for (size_t i = 0; i < row.size(); ++i) row[i] = i / sizeof(T) % 4 == 3 ? -1 : 0;
  return row;
}();

template <typename V, int>
using Each = V;

// The lanes of a kernel's first parameter.
template <typename Call>
struct KernelLanes : KernelLanes<decltype(&Call::operator())> {};
template <typename Kernel, typename Result, typename W, typename... Others>
struct KernelLanes<Result (Kernel::*)(Register<W>, Others...) const> {
  using Type = W;
};

}  // namespace lanes

// Floats as integers, under the processor's rounding to nearest. What is beyond the range of the
// lanes, and NaNs, become the lowest integer. For unsigned T all that matters of negative values is
// that they don't become positive.
template <NuqRoundMode mode, typename T = int32_t>
NUQI_INLINE Register<int32_t> roundFloats(__m256 value) {
  if constexpr (mode == nuqRoundZero) return {_mm256_cvttps_epi32(value)};
  if constexpr (mode == nuqRoundNearestEven) return {_mm256_cvtps_epi32(value)};
  // The largest float below a half: added to a half it gives 1, added to itself it stays below.
  __m256 half = _mm256_set1_ps(0x1.fffffep-2f);
  if constexpr (std::is_signed_v<T>) {
    half = _mm256_or_ps(half, _mm256_and_ps(value, _mm256_set1_ps(-0.0f)));
  }
  return {_mm256_cvttps_epi32(_mm256_add_ps(value, half))};
}

// Doubles as integers, in the processor's mode, with the same results beyond the range.
NUQI_INLINE Register<LowerHalf<int32_t>> roundDoubles(__m256d value) {
  return {_mm256_castsi128_si256(_mm256_cvtpd_epi32(value))};
}

template <NuqRoundMode mode>
using RoundMode = std::integral_constant<NuqRoundMode, mode>;

// Runs a call with a rounding mode as a constant. Every mode but 0 and 1 rounds half away from
// zero.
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

// What is special about the rows of a region.
enum class RowKind {
  plain,
  // Every fourth element of the destination is stored back as it was. The row ends with the third
  // element of its last pixel, since the fourth may lie outside the caller's memory.
  restoresAlpha,
  // Written past the cache. The caller fences after the last row; nothing may be in place.
  bypassesCache,
  // One register at a time. For a few of them, an unrolled loop would take long to begin.
  isNarrow,
  // The same loop where results fill much of the cache, since an unrolled one would take up to
  // twice as long. Compiled apart: where the compiler knows that a row is narrow, it has less to
  // do.
  isLarge
};

// One row of this many elements, at least 1.
template <RowKind kind = RowKind::plain, typename T, typename Kernel, typename... Sources>
NUQI_INLINE void convertRow(T* dst, int64_t count, Kernel kernel, const Sources*... sources) {
  using W = typename lanes::KernelLanes<Kernel>::Type;
  static_assert(((sizeof(Sources) <= sizeof(W)) && ...) && sizeof(T) <= sizeof(W));
  // What the lanes of one register hold, and what fills a register of results.
  constexpr int group = Register<W>::count, block = Register<T>::count;

  const auto lanesAt = [&](int64_t i) NUQI_INLINE_LAMBDA {
    return kernel(lanes::widen<W, Sources>(lanes::load<group * sizeof(Sources)>(sources + i))...);
  };
  // The phase is where in a pixel the first element stands.
  const auto storeAt = [&]<int elements>(std::integral_constant<int, elements>, int64_t i,
                                         __m256i value, int phase) NUQI_INLINE_LAMBDA {
    constexpr int bytes = elements * sizeof(T);
    if constexpr (kind == RowKind::restoresAlpha) {
      const __m256i mask = lanes::load<32>(lanes::alphaRow<T>.data() + phase * sizeof(T));
      value = _mm256_blendv_epi8(value, lanes::load<bytes>(dst + i), mask);
    }
    lanes::store<bytes>(dst + i, value);
  };
  constexpr std::integral_constant<int, group> oneGroup;
  constexpr std::integral_constant<int, block> oneBlock;
  const auto blockAt = [&](int64_t i) NUQI_INLINE_LAMBDA {
    return lanes::narrowBlock<T>([&](int part) NUQI_INLINE_LAMBDA {
      return lanesAt(i + part * group);
    });
  };

  // Only whole lines go past the cache: others would be fetched again for what is missing.
  if constexpr (kind == RowKind::bypassesCache) {
    constexpr int line = 2 * block;
    const int64_t bytesBefore = -reinterpret_cast<intptr_t>(dst) & 63;
    const int64_t first = bytesBefore / static_cast<int64_t>(sizeof(T));
    if (bytesBefore % sizeof(T) == 0 && first + line <= count) {
      const auto convertPart = [=](int64_t begin, int64_t end) {
        if (begin < end) convertRow(dst + begin, end - begin, kernel, (sources + begin)...);
      };
      int64_t i = first;
      for (; i + line <= count; i += line) {
        const __m256i low = blockAt(i), high = blockAt(i + block);
        _mm256_stream_si256(reinterpret_cast<__m256i*>(dst + i), low);
        _mm256_stream_si256(reinterpret_cast<__m256i*>(dst + i + block), high);
      }
      convertPart(0, first);
      return convertPart(i, count);
    }
  }

  if (count < group) {
    const auto shortRow = [=]<typename E>(const E* row) NUQI_INLINE_LAMBDA {
      return rows::loadShort(reinterpret_cast<const char*>(row), count * sizeof(E));
    };
    __m256i value = lanes::narrow<T>(kernel(lanes::widen<W, Sources>(shortRow(sources))...));
    if constexpr (kind == RowKind::restoresAlpha) {
      const __m256i mask = rows::loadShort(lanes::alphaRow<T>.data(), count * sizeof(T));
      value = _mm256_blendv_epi8(value, shortRow(dst), mask);
    }
    return rows::storeShort(reinterpret_cast<char*>(dst), count * sizeof(T), value);
  }

  // Computed first, from sources that may be the destination, and stored last.
  const __m256i last = lanes::narrow<T>(lanesAt(count - group));
  const auto storeGroupAt = [&](int64_t at) NUQI_INLINE_LAMBDA {
    storeAt(oneGroup, at, lanes::narrow<T>(lanesAt(at)), 0);
  };
  int64_t i = 0;
  if constexpr (block > group || kind == RowKind::isNarrow || kind == RowKind::isLarge) {
    if constexpr (block > group) {
      for (; i + block <= count; i += block) storeAt(oneBlock, i, blockAt(i), 0);
    }
    for (; i < count - group; i += group) storeGroupAt(i);
  } else {
    // Some kernels are so short that the loop would take as long as they do.
#pragma GCC unroll 4
    for (; i < count - group; i += group) storeGroupAt(i);
  }
  storeAt(oneGroup, count - group, last, 3);
}

// One row out of several of one type. The kernel is given their registers as an array:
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

// One row of this many pixels whose fourth elements stay untouched.
template <typename T, typename Kernel, typename... Sources>
NUQI_INLINE void convertColours(T* dst, int64_t width, Kernel kernel, const Sources*... sources) {
  using W = typename lanes::KernelLanes<Kernel>::Type;
  constexpr int block = Register<T>::count, group = Register<W>::count;
  int64_t i = 0;
  for (; i + block < 4 * width; i += block) {
    const __m256i value = lanes::narrowBlock<T>([&](int part) NUQI_INLINE_LAMBDA {
      const int64_t first = i + part * group;
      return kernel(
          lanes::widen<W, Sources>(lanes::load<group * sizeof(Sources)>(sources + first))...);
    });
    rows::storeColours<T>(reinterpret_cast<char*>(dst + i), value);
  }
  for (; i < 4 * width; i += 4) convertRow(dst + i, 3, kernel, (sources + i)...);
}

// Every processed element of a region, in any layout. Not inlined, so that its arithmetic can't
// move across a change of the floating-point control register in the caller.
template <Layout layout, typename T, typename Kernel, typename... Sources>
[[gnu::noinline]] void convertPixels(Image<T> dst, const Region& region, Kernel kernel,
                                     const Image<Sources>&... sources) {
  constexpr bool hasAlpha = layout == Layout::AC4;
  int64_t count = region.width * elementsOf(layout) - hasAlpha, height = region.height;
  if (count < 1) return;
  if (!hasAlpha && areOneRow(count, height, dst, sources...)) count *= height, height = 1;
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
    run(std::integral_constant<RowKind, RowKind::restoresAlpha>{});
  } else {
    if constexpr (((sizeof(T) > sizeof(Sources)) && ...)) {
      const int64_t bytes = count * height * static_cast<int64_t>(sizeof(T));
      if (exceedsCache(bytes)) {
        run(std::integral_constant<RowKind, RowKind::bypassesCache>{});
        return ownStoreFence();
      }
      if (count <= 4 * Register<T>::count) {
        return run(std::integral_constant<RowKind, RowKind::isNarrow>{});
      }
      if (exceedsCache(4 * bytes)) return run(std::integral_constant<RowKind, RowKind::isLarge>{});
    }
    run(std::integral_constant<RowKind, RowKind::plain>{});
  }
}

}  // namespace nuqi
