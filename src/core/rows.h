// The loops that run a kernel over the rows of a region.
//
// A kernel is a lambda over registers: it takes one register from each source and returns the
// register to store. mapPixels runs it over a region in any layout:
//
//   mapPixels<layout>(dst, region, [](auto a, auto b) { return addSaturated(a, b); }, src1, src2);
//
// Sources are images, or a Pattern of per-channel constants. Rows may start at any address and be
// as short as one element. No byte outside the region is read or written, and the destination may
// be one of the sources.
//
// There is no scalar tail. Instead, the last register of a row overlaps the one before it: it is
// computed first, while the sources are still unchanged, and stored last. Only AC4 rows with
// elements of 16 or 32 bits end with a loop over single pixels, since their alpha must never be
// touched.
#pragma once

#include <algorithm>
#include <array>
#include <bit>

#include "core/non_temporal.h"
#include "core/overlap.h"
#include "core/register.h"

namespace nuqi {

namespace rows {

// Loads a row of 1 to 31 bytes as two pieces of equal size, its beginning and its end, which may
// overlap. They are repeated to fill the register, so every lane holds an element of the row, and
// no lane raises a floating-point exception flag that the row itself wouldn't raise.
NUQI_INLINE __m256i loadShort(const char* row, int64_t bytes) {
  if (bytes >= 16) {
    return _mm256_loadu2_m128i(reinterpret_cast<const __m128i_u*>(row + bytes - 16),
                               reinterpret_cast<const __m128i_u*>(row));
  }
  if (bytes >= 8) {
    return _mm256_broadcastsi128_si256(
        _mm_unpacklo_epi64(_mm_loadu_si64(row), _mm_loadu_si64(row + bytes - 8)));
  }
  const auto piece = [=]<typename Piece>(Piece) {
    return static_cast<uint64_t>(loadElement(reinterpret_cast<const Piece*>(row))) |
           static_cast<uint64_t>(
               loadElement(reinterpret_cast<const Piece*>(row + bytes - sizeof(Piece))))
               << (8 * sizeof(Piece));
  };
  if (bytes >= 4) return _mm256_set1_epi64x(static_cast<int64_t>(piece(uint32_t{})));
  if (bytes >= 2) return _mm256_set1_epi32(static_cast<int32_t>(piece(uint16_t{})));
  return _mm256_set1_epi8(*row);
}

NUQI_INLINE void storeShort(char* row, int64_t bytes, __m256i value) {
  const __m128i low = _mm256_castsi256_si128(value);
  if (bytes >= 16) {
    _mm_storeu_si128(reinterpret_cast<__m128i_u*>(row), low);
    _mm_storeu_si128(
        reinterpret_cast<__m128i_u*>(row + bytes - 16), _mm256_extracti128_si256(value, 1));
  } else if (bytes >= 8) {
    _mm_storeu_si64(row, low);
    _mm_storeu_si64(row + bytes - 8, _mm_unpackhi_epi64(low, low));
  } else {
    const auto pieces = static_cast<uint64_t>(_mm_cvtsi128_si64(low));
    const auto store = [=]<typename Piece>(Piece) {
      storeElement(reinterpret_cast<Piece*>(row), static_cast<Piece>(pieces));
      storeElement(reinterpret_cast<Piece*>(row + bytes - sizeof(Piece)),
                   static_cast<Piece>(pieces >> (8 * sizeof(Piece))));
    };
    if (bytes >= 4) {
      store(uint32_t{});
    } else if (bytes >= 2) {
      store(uint16_t{});
    } else {
      *row = static_cast<char>(pieces);
    }
  }
}

}  // namespace rows

// Per-channel constants as a repeating row. Its period of 96 bytes is a multiple of the register
// size and of the size of pixels with one, three or four elements of any type. So three registers
// hold all phases.
template <typename T>
class Pattern {
 public:
  static constexpr int period = 96;

  // Copies the constants, since they may lie in the destination and be overwritten.
  Pattern(const T* values, int channels) {
    for (int i = 0, channel = 0; i < count; ++i) {
      elements_[i] = loadElement(values + channel);
      if (++channel == channels) channel = 0;
    }
  }
  explicit Pattern(T value) {
    const auto repeated = Register<T>::repeat(value);
    for (int i = 0; i < count; i += Register<T>::count) repeated.store(elements_ + i);
  }
  // Reinterprets the bits as elements of another type.
  template <typename Other>
  explicit Pattern(const Pattern<Other>& other) {
    std::memcpy(elements_, other.at(0), sizeof elements_);
  }

  // The constants of a layout. AC4 takes three; its fourth element becomes alpha. The pattern is
  // built from whole registers, since building it element by element would take longer than a whole
  // call on a small image.
  template <Layout layout>
  static Pattern of(const T* values, T alpha = T{}) {
    static_assert(elementsOf(layout) * sizeof(T) <= 16);
    if constexpr (layout == Layout::C1) return Pattern(loadElement(values));
    const __m256i pixel = rows::loadShort(
        reinterpret_cast<const char*>(values), processedChannels(layout) * int64_t{sizeof(T)});
    const __m256i alphas = Register<T>::repeat(alpha).bits;
    Pattern pattern;
    for (int i = 0; i < period + 32; i += 32) {
      const __m256i offsets = Register<uint8_t>::load(offsetsInPixel<layout>.data() + i).bits;
      __m256i bytes = _mm256_shuffle_epi8(pixel, offsets);
      if constexpr (layout == Layout::AC4) bytes = _mm256_blendv_epi8(bytes, alphas, offsets);
      Register<uint8_t>{bytes}.store(reinterpret_cast<char*>(pattern.elements_) + i);
    }
    return pattern;
  }

  // The address of the constants for the element at this byte offset in a row.
  NUQI_INLINE const char* at(int64_t byte) const {
    return reinterpret_cast<const char*>(elements_) + byte % period;
  }

 private:
  static constexpr int count = (period + 32) / static_cast<int>(sizeof(T));

  // For each byte of the pattern, its offset in the pixel that loadShort loads, or 0xFF for alpha.
  // loadShort loads three constants as two overlapping pairs, so the last one ends up in fourth
  // place.
  template <Layout layout>
  static constexpr auto offsetsInPixel = [] {
    std::array<uint8_t, period + 32> offsets{};
    for (int i = 0; i < period + 32; ++i) {
      const int element = i / sizeof(T) % elementsOf(layout);
      const int loadedElement = processedChannels(layout) == 3 && element == 2 ? 3 : element;
      const bool isAlpha = element == processedChannels(layout);
      offsets[i] = isAlpha ? 0xFF : loadedElement * sizeof(T) + i % sizeof(T);
    }
    return offsets;
  }();

  Pattern() = default;

  alignas(32) T elements_[count];
};

template <typename T>
ByteRows byteRowsOf(const Pattern<T>&, int64_t) {
  return {};
}

namespace rows {

// One row of a source, as the loops see it. `at` returns the address of a byte. `held` prepares the
// row for a loop that processes the three registers of a pattern's period per iteration; `next`
// then returns the register for each phase.
template <typename T>
struct PixelRow {
  using Element = std::remove_const_t<T>;
  const char* bytes;
  NUQI_INLINE const char* at(int64_t byte) const { return bytes + byte; }
  NUQI_INLINE PixelRow held() const { return *this; }
  template <int phase>
  NUQI_INLINE Register<Element> next(int64_t byte) const {
    return Register<Element>::load(bytes + byte);
  }
};

// A pattern held in registers. If it stayed in memory, the compiler would have to assume that the
// destination overlaps it. It would reload the constants, and recompute everything that a kernel
// derives from them, in every iteration.
template <typename T>
struct HeldPattern {
  Register<T> registers[3];
  template <int phase>
  NUQI_INLINE Register<T> next(int64_t) const {
    return registers[phase];
  }
};

template <typename T>
struct PatternRow {
  using Element = T;
  const Pattern<T>& pattern;
  NUQI_INLINE const char* at(int64_t byte) const { return pattern.at(byte); }
  NUQI_INLINE HeldPattern<T> held() const {
    return {{Register<T>::load(at(0)), Register<T>::load(at(32)), Register<T>::load(at(64))}};
  }
};

template <typename Row>
constexpr bool isPattern = false;
template <typename T>
constexpr bool isPattern<PatternRow<T>> = true;

// 1 for an image that a kernel only reads, else 0.
template <typename Source>
constexpr int imagesRead = 0;
template <typename T>
constexpr int imagesRead<Image<const T>> = 1;

template <typename T>
NUQI_INLINE PixelRow<T> rowOf(const Image<T>& image, int64_t y) {
  return {reinterpret_cast<const char*>(image.row(y))};
}
template <typename T>
NUQI_INLINE PatternRow<T> rowOf(const Pattern<T>& pattern, int64_t) {
  return {pattern};
}

// Loads a register of AC4 pixels. With floats, alpha is replaced by a colour, so that it can't
// raise exception flags.
template <typename Row>
NUQI_INLINE Register<typename Row::Element> loadWithoutAlpha(const Row& row, int64_t byte) {
  const auto pixels = Register<typename Row::Element>::load(row.at(byte));
  if constexpr (std::is_same_v<typename Row::Element, float>) {
    return toRegister(_mm256_permute_ps(pixels.floats(), 0x24));
  } else {
    return pixels;
  }
}

// Stores the colours of a register of AC4 pixels without touching alpha.
template <typename T>
NUQI_INLINE void storeColours(char* pixels, __m256i value) {
  if constexpr (sizeof(T) == 2) {
    const auto storePixel = [&](int64_t elements, int x) NUQI_INLINE_LAMBDA {
      storeElement(reinterpret_cast<uint32_t*>(pixels + 8 * x), static_cast<uint32_t>(elements));
      storeElement(
          reinterpret_cast<uint16_t*>(pixels + 8 * x + 4), static_cast<uint16_t>(elements >> 32));
    };
    storePixel(_mm256_extract_epi64(value, 0), 0);
    storePixel(_mm256_extract_epi64(value, 1), 1);
    storePixel(_mm256_extract_epi64(value, 2), 2);
    storePixel(_mm256_extract_epi64(value, 3), 3);
  } else {
    const auto storePixel = [&](__m128i elements, int x) NUQI_INLINE_LAMBDA {
      _mm_storeu_si64(pixels + 16 * x, elements);
      storeElement(reinterpret_cast<int32_t*>(pixels + 16 * x + 8), _mm_extract_epi32(elements, 2));
    };
    storePixel(_mm256_castsi256_si128(value), 0);
    storePixel(_mm256_extracti128_si256(value, 1), 1);
  }
}

}  // namespace rows

// Runs a kernel over one row of at least one byte.
template <typename T, typename Kernel, typename... Rows>
NUQI_INLINE void mapRow(T* dst, int64_t bytes, Kernel kernel, const Rows&... sources) {
  char* const out = reinterpret_cast<char*>(dst);
  const bool isShort = bytes < 32;
  const auto last = kernel(Register<typename Rows::Element>{
      isShort ? rows::loadShort(sources.at(0), bytes)
              : Register<typename Rows::Element>::load(sources.at(bytes - 32)).bits}...);
  if (isShort) return rows::storeShort(out, bytes, last.bits);
  const auto storeAt = [&](int64_t at) NUQI_INLINE_LAMBDA {
    kernel(Register<typename Rows::Element>::load(sources.at(at))...).store(out + at);
  };
  int64_t byte = 0;
  if constexpr ((rows::isPattern<Rows> || ...)) {
    const auto run = [&](const auto&... held) NUQI_INLINE_LAMBDA {
      for (; byte + 96 < bytes; byte += 96) {
        kernel(held.template next<0>(byte)...).store(out + byte);
        kernel(held.template next<1>(byte + 32)...).store(out + byte + 32);
        kernel(held.template next<2>(byte + 64)...).store(out + byte + 64);
      }
    };
    run(sources.held()...);
    for (; byte + 32 < bytes; byte += 32) storeAt(byte);
  } else if (bytes <= 64) {  // too short to be worth a loop's setup
    if (bytes > 32) storeAt(0);
  } else {
// Without unrolling, the speed depends on the address where the loop's code happens to lie.
#pragma GCC unroll 2
    for (; byte + 32 < bytes; byte += 32) storeAt(byte);
  }
  last.store(out + bytes - 32);
}

// The same with non-temporal stores, where bypassesCache allows them. The caller must issue a store
// fence after the last row.
template <typename T, typename Kernel, typename... Rows>
NUQI_INLINE void streamRow(T* dst, int64_t bytes, Kernel kernel, const Rows&... sources) {
  char* const out = reinterpret_cast<char*>(dst);
  const int64_t last = bytes - 32;
  int64_t next = 32 - (reinterpret_cast<intptr_t>(out) & 31);
  for (int64_t byte = 0;; byte = std::min(next, last), next += 32) {
    const auto value = kernel(Register<typename Rows::Element>::load(sources.at(byte))...);
    if ((reinterpret_cast<intptr_t>(out + byte) & 31) == 0) {
      _mm256_stream_si256(reinterpret_cast<__m256i*>(out + byte), value.bits);
    } else {
      value.store(out + byte);
    }
    if (byte == last) break;
  }
}

// Processes all rows with non-temporal stores. Not inlined, so that the caller can keep its own
// constants in registers.
template <typename T, typename Kernel, typename... Sources>
[[gnu::noinline]] void streamRows(Image<T> dst, int64_t bytes, int64_t height, Kernel kernel,
                                  const Sources&... sources) {
  for (int64_t y = 0; y < height; ++y) {
    streamRow(dst.row(y), bytes, kernel, rows::rowOf(sources, y)...);
  }
  ownStoreFence();
}

// Runs a kernel over a region whose rows have this many elements. Not inlined, so that its
// arithmetic can't move across a change of the floating-point control register in the caller.
template <typename T, typename Kernel, typename... Sources>
[[gnu::noinline]] void mapElements(Image<T> dst, int64_t elements, int64_t height, Kernel kernel,
                                   const Sources&... sources) {
  if (elements < 1) return;
  const int64_t bytes = elements * static_cast<int64_t>(sizeof(T));
  // Non-temporal stores save kernels with two source images up to a quarter of their time. Others
  // gain too little to justify compiling them twice.
  constexpr bool isInPlace = (std::is_same_v<Sources, Image<T>> || ...);
  if constexpr (!isInPlace && (rows::imagesRead<Sources> + ... + 0) == 2) {
    if (bypassesCache(elements, height, dst, sources...)) {
      return streamRows(dst, bytes, height, kernel, sources...);
    }
  }
  for (int64_t y = 0; y < height; ++y) {
    mapRow(dst.row(y), bytes, kernel, rows::rowOf(sources, y)...);
  }
}

template <typename T>
constexpr T allBits = [] {
  std::array<char, sizeof(T)> bytes;
  bytes.fill(-1);
  return std::bit_cast<T>(bytes);
}();

// Whether kernels may read the alpha of AC4 images and store it back unchanged. This is cheap for
// 8-bit elements. Wider ones are never touched: another thread may be writing them.
template <typename T>
constexpr bool restoresAlpha = sizeof(T) == 1;

// Whether a source is contiguous and either starts at the same address as the destination or
// doesn't overlap it. With any other overlap, joining the rows would change the result.
NUQI_INLINE bool isJoinable(const ByteRows& dst, const ByteRows& source, int64_t height) {
  if (source.step != source.bytes) return false;
  if (source.pixels == dst.pixels && source.bytes >= dst.bytes) return true;
  return !ByteSpan(source.pixels, source.step, source.bytes, height)
              .overlaps({dst.pixels, dst.step, dst.bytes, height});
}

// Whether the rows of all images are contiguous and can be processed as one long row. For small
// images, this takes a fraction of the time.
template <typename T, typename... Sources>
NUQI_INLINE bool canJoinRows(int64_t elements, int64_t height, const Image<T>& dst,
                             const Sources&... sources) {
  const ByteRows results = byteRowsOf(dst, elements);
  return height > 1 && results.step == results.bytes &&
         (isJoinable(results, byteRowsOf(sources, elements), height) && ...);
}

// Runs a kernel over the processed channels of a region, in any layout. In AC4 images, the alpha of
// a row's last pixel need not be in the caller's memory.
template <Layout layout, typename T, typename Kernel, typename... Sources>
[[gnu::noinline]] void mapPixels(Image<T> dst, const Region& region, Kernel kernel,
                                 const Sources&... sources) {
  const int64_t elements = region.width * elementsOf(layout);
  if constexpr (layout != Layout::AC4) {
    if (canJoinRows(elements, region.height, dst, sources...)) {
      mapElements(Image<T>{dst.pixels, 0}, elements * region.height, 1, kernel, sources...);
    } else {
      mapElements(dst, elements, region.height, kernel, sources...);
    }
  } else if constexpr (restoresAlpha<T>) {
    constexpr T colours[3] = {};
    const auto keepAlpha = [=](auto isAlpha, auto old, auto... others) NUQI_INLINE_LAMBDA {
      return select(kernel(others...), old, isAlpha.bits);
    };
    mapElements(dst, elements - 1, region.height, keepAlpha,
                Pattern<T>::template of<Layout::AC4>(colours, allBits<T>), dst, sources...);
  } else {
    constexpr int64_t pixelBytes = 4 * sizeof(T);
    constexpr int perRegister = 32 / pixelBytes;
    // Copies, since the compiler must assume that stores to the destination change the region.
    const int64_t width = region.width, height = region.height;
    for (int64_t y = 0; y < height; ++y) {
      char* const out = reinterpret_cast<char*>(dst.row(y));
      const auto run = [&](const auto&... row) NUQI_INLINE_LAMBDA {
        int64_t x = 0;
// Without unrolling, the speed depends on the address where the loop's code happens to lie.
#pragma GCC unroll 2
        for (; x + perRegister < width; x += perRegister) {
          const int64_t byte = x * pixelBytes;
          const auto value = kernel(rows::loadWithoutAlpha(row, byte)...);
          rows::storeColours<T>(out + byte, value.bits);
        }
// At most a few pixels are left, so unrolling would only add setup time.
#pragma GCC unroll 1
        for (; x < width; ++x) {
          const int64_t byte = x * pixelBytes;
          const auto value = kernel(Register<typename std::remove_cvref_t<decltype(row)>::Element>{
              rows::loadShort(row.at(byte), 3 * sizeof(T))}...);
          rows::storeShort(out + byte, 3 * sizeof(T), value.bits);
        }
      };
      run(rows::rowOf(sources, y)...);
    }
  }
}

// The same for a kernel that treats some elements specially, such as divisors of 0. isSpecial
// returns a mask of them, which the kernel gets as its first argument. Returns whether there were
// any, ignoring alpha.
template <Layout layout, typename T, typename IsSpecial, typename Kernel, typename... Sources>
bool mapAndDetect(Image<T> dst, const Region& region, IsSpecial isSpecial, Kernel kernel,
                  const Sources&... sources) {
  // All bits are set until a special element is found, so that memory is written only once. A store
  // in every iteration would stall the loop.
  int awaited = -1;
  const auto watch = [&](__m256i special) NUQI_INLINE_LAMBDA {
    if ((_mm256_movemask_epi8(special) & awaited) != 0) awaited = 0;
  };
  if constexpr (layout == Layout::AC4) {
    constexpr T colours[] = {allBits<T>, allBits<T>, allBits<T>};
    const auto watched = [=](auto isColour, auto... elements) NUQI_INLINE_LAMBDA {
      const auto special = isSpecial(elements...);
      watch((special & isColour).bits);
      return kernel(special, elements...);
    };
    mapPixels<layout>(dst, region, watched, Pattern<T>::template of<layout>(colours), sources...);
  } else {
    const auto watched = [=](auto... elements) NUQI_INLINE_LAMBDA {
      const auto special = isSpecial(elements...);
      watch(special.bits);
      return kernel(special, elements...);
    };
    mapPixels<layout>(dst, region, watched, sources...);
  }
  return awaited == 0;
}

}  // namespace nuqi
