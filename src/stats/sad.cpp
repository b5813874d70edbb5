// The sums of absolute differences between a template and every part of the image of the same size.
//
// Neighbouring results are computed together, as a tile: each piece of the template is compared
// with a slightly longer piece of the image.
#include <nuqi/sad.h>

#include <limits>

#include "core/check.h"
#include "stats/norm.h"

namespace nuqi {
namespace {

// Tile::add compares a part of the template, of at most maxElements elements, with the image, and
// adds the differences to the sums of a tile, one for each position of the template. In the first
// position, the part's first pixel lies on the first pixel of src. The rows of src must extend to
// the last pixel that is compared. For parts of bytes with fewer than eight columns, they must be
// Tile::columns + 8 bytes longer than the part.
constexpr int64_t maxElements = 65537;  // a sum of so many 16-bit integers fits into 32 bits

template <typename T>
struct Tile {
  static constexpr int columns = 32;
  using Sum = uint64_t;

  [[gnu::noinline]] static void add(const Image<const T>& src, const Image<const T>& tpl,
                                    const Region& part, Sum* sums) {
    // Two neighbours are added up as a single integer; other lanes add up the second ones alone.
    Register<uint32_t> pairs[2] = {}, seconds[2] = {};
    for (int64_t y = 0; y < part.height; ++y) {
      const T *const elements = src.row(y), *const values = tpl.row(y);
      for (int64_t x = 0; x < part.width; ++x) {
        const auto value = Register<T>::repeat(loadElement(values + x));
        unroll<2>([&](auto i) NUQI_INLINE_LAMBDA {
          const auto element = Register<T>::load(elements + x + i * Register<T>::count);
          const auto distances = distance(element, value).template as<uint32_t>();
          pairs[i] = pairs[i] + distances;
          seconds[i] = seconds[i] + shiftRight(distances, 16);
        });
      }
    }
    uint32_t pair[columns / 2], second[columns / 2];
    std::memcpy(pair, pairs, sizeof pair);
    std::memcpy(second, seconds, sizeof second);
    for (int i = 0; i < columns / 2; ++i) {
      sums[2 * i] += pair[i] - (second[i] << 16);
      sums[2 * i + 1] += second[i];
    }
  }
};

// Compares eight elements of the template at a time.
template <>
struct Tile<uint8_t> {
  static constexpr int columns = 16;
  using Sum = uint64_t;

  [[gnu::noinline]] static void add(const Image<const uint8_t>& src,
                                    const Image<const uint8_t>& tpl, const Region& part,
                                    Sum* sums) {
    Register<uint64_t> running[4];
    unroll<4>([&](auto i) NUQI_INLINE_LAMBDA { running[i] = Register<Sum>::load(sums + 4 * i); });
    const auto addEight =
        [&](const uint8_t* elements, uint64_t values, uint64_t mask) NUQI_INLINE_LAMBDA {
          // For each of four neighbouring positions, the eight bytes that start there.
          const __m256i windows = _mm256_setr_epi64x(
              0x0706050403020100, 0x0807060504030201, 0x0908070605040302, 0x0A09080706050403);
          const auto repeat = [](uint64_t word) { return Register<uint64_t>::repeat(word).bits; };
          unroll<4>([&](auto i) NUQI_INLINE_LAMBDA {
            constexpr int place = 4 * i, first = i < 2 ? 0 : 7;
            const __m256i bytes = _mm256_broadcastsi128_si256(
                _mm_loadu_si128(reinterpret_cast<const __m128i_u*>(elements + first)));
            const __m256i places = _mm256_add_epi8(windows, _mm256_set1_epi8(place - first));
            const __m256i compared = _mm256_shuffle_epi8(bytes, places) & repeat(mask);
            running[i] = running[i] + Register<Sum>{_mm256_sad_epu8(compared, repeat(values))};
          });
        };
    const int64_t rest = part.width % 8, whole = part.width - rest;
    for (int64_t y = 0; y < part.height; ++y) {
      const uint8_t *const elements = src.row(y), *const values = tpl.row(y);
      for (int64_t x = 0; x < whole; x += 8) {
        addEight(
            elements + x, loadElement(reinterpret_cast<const uint64_t*>(values + x)), ~uint64_t{0});
      }
      if (rest > 0 && whole > 0) {
        const int64_t last = part.width - 8;
        const uint64_t mask = ~uint64_t{0} << (64 - 8 * rest);
        addEight(elements + last,
                 loadElement(reinterpret_cast<const uint64_t*>(values + last)) & mask, mask);
      } else if (rest > 0) {
        // Collected in a register: loading a word whose bytes were only just stored would stall.
        uint64_t all = 0;
        for (int64_t i = rest; i-- > 0;) all = all << 8 | values[i];
        addEight(elements, all, (uint64_t{1} << (8 * rest)) - 1);
      }
    }
    unroll<4>([&](auto i) NUQI_INLINE_LAMBDA { running[i].store(sums + 4 * i); });
  }
};

// Floats are added element by element, row by row. This order is fixed.
template <>
struct Tile<float> {
  static constexpr int columns = 32;
  using Sum = float;

  [[gnu::noinline]] static void add(const Image<const float>& src, const Image<const float>& tpl,
                                    const Region& part, Sum* sums) {
    __m256 running[4];
    unroll<4>([&](auto i) NUQI_INLINE_LAMBDA { running[i] = _mm256_loadu_ps(sums + 8 * i); });
    for (int64_t y = 0; y < part.height; ++y) {
      const float *const elements = src.row(y), *const values = tpl.row(y);
      for (int64_t x = 0; x < part.width; ++x) {
        const __m256 value = _mm256_set1_ps(loadElement(values + x));
        unroll<4>([&](auto i) NUQI_INLINE_LAMBDA {
          running[i] += floats::absolute(_mm256_loadu_ps(elements + x + 8 * i) - value);
        });
      }
    }
    unroll<4>([&](auto i) NUQI_INLINE_LAMBDA { _mm256_storeu_ps(sums + 8 * i, running[i]); });
  }
};

// The sum for a single position of the template.
template <typename T>
NUQI_INLINE uint64_t sumAt(const Image<const T>& src, const Image<const T>& tpl,
                           const Region& part) {
  const int64_t bytes = part.width * int64_t{sizeof(T)};
  __m256i sums = _mm256_setzero_si256();
  for (int64_t y = 0; y < part.height; ++y) {
    const char* const elements = reinterpret_cast<const char*>(src.row(y));
    const char* const values = reinterpret_cast<const char*>(tpl.row(y));
    const auto add = [&](__m256i a, __m256i b) NUQI_INLINE_LAMBDA {
      if constexpr (sizeof(T) == 1) {
        sums = _mm256_add_epi64(sums, _mm256_sad_epu8(a, b));
      } else {
        // Adds up the lower and the upper bytes of the differences separately.
        const __m256i distances = distance(Register<T>{a}, Register<T>{b}).bits;
        const __m256i lower = distances & _mm256_set1_epi16(0xFF), zero = _mm256_setzero_si256();
        const __m256i higher = _mm256_sad_epu8(_mm256_srli_epi16(distances, 8), zero);
        sums = _mm256_add_epi64(sums, _mm256_sad_epu8(lower, zero));
        sums = _mm256_add_epi64(sums, _mm256_slli_epi64(higher, 8));
      }
    };
    int64_t byte = 0;
    for (; byte + 32 <= bytes; byte += 32) {
      add(Register<T>::load(elements + byte).bits, Register<T>::load(values + byte).bits);
    }
    if (byte < bytes) {
      const __m256i areNew = Register<T>::load(tailMasks.data() + bytes - byte).bits;
      add(loadLast(elements, bytes) & areNew, loadLast(values, bytes) & areNew);
    }
  }
  uint64_t four[4];
  Register<uint64_t>{sums}.store(four);
  return four[0] + four[1] + four[2] + four[3];
}

struct Shape {
  Region src, tpl;
  Region dst() const { return {src.width - tpl.width + 1, src.height - tpl.height + 1}; }
};

// Stores toResult(sum) for every position of the template.
template <typename T, typename D, typename ToResult>
void slide(const Image<const T>& src, const Image<const T>& tpl, const Image<D>& dst,
           const Shape& shape, ToResult toResult) {
  constexpr int columns = Tile<T>::columns, piece = 256, maxReach = columns + 8;
  const Region &image = shape.src, &part = shape.tpl, results = shape.dst();
  if constexpr (std::is_integral_v<T>) {
    // A few results per row are computed faster one by one, especially those of wide templates.
    if (results.width < (part.width * int64_t{sizeof(T)} < 16 ? 5 : columns / 2)) {
      for (int64_t y = 0; y < results.height; ++y) {
        for (int64_t x = 0; x < results.width; ++x) {
          storeElement(dst.row(y) + x, toResult(sumAt({src.row(y) + x, src.step}, tpl, part)));
        }
      }
      return;
    }
  }
  const int reach = sizeof(T) == 1 && part.width < 8 ? maxReach : columns - 1;
  const int64_t count = std::min<int64_t>(columns, results.width);
  for (int64_t y = 0; y < results.height; ++y) {
    for (int64_t next = 0; next < results.width; next += columns) {
      // The last tile of a row may overlap the one before.
      const int64_t x = std::min(next, results.width - count);
      const Image<const T> start = {src.row(y) + x, src.step};
      typename Tile<T>::Sum sums[columns];
      // Clears register by register: for the whole array, compilers use a string instruction that
      // takes long to start.
      unroll<sizeof sums / 32>([&](auto i) NUQI_INLINE_LAMBDA {
        Register<char>::zero().store(reinterpret_cast<char*>(sums) + 32 * i);
      });
      if (x + part.width + reach <= image.width && part.width * part.height <= maxElements) {
        Tile<T>::add(start, tpl, part, sums);
      } else {
        // Large templates are compared piece by piece, so that no sum overflows. So are all others
        // near the end of an image row, where a tile reads elements that don't exist. They affect
        // no result that is stored, so zeros replace them in a copy of each piece.
        for (int64_t j = 0; j < part.height; ++j) {
          for (int64_t i = 0; i < part.width; i += piece) {
            const int64_t size = std::min<int64_t>(piece, part.width - i);
            const int64_t existing = std::min(size + maxReach, image.width - x - i);
            T elements[piece + maxReach];
            std::copy_n(reinterpret_cast<const char*>(start.row(j) + i), existing * sizeof(T),
                        reinterpret_cast<char*>(elements));  // may be unaligned
            std::fill_n(elements + existing, size + maxReach - existing, T{});
            Tile<T>::add({elements, 0}, {tpl.row(j) + i, 0}, {size, 1}, sums);
          }
        }
      }
      D found[columns];
      for (int i = 0; i < columns; ++i) found[i] = toResult(sums[i]);
      for (int64_t i = 0; i < count; i += 8) {
        Register<D>::load(found + i).storeFirst(
            dst.row(y) + x + i, std::min<int64_t>(count - i, 8));
      }
    }
  }
}

// Whether the rows of two images share a byte. Rows of one may lie in gaps of the other.
template <typename T, typename D>
bool shareBytes(const Image<const T>& a, const Region& regionA, const Image<D>& b,
                const Region& regionB) {
  const int64_t bytesA = regionA.width * static_cast<int64_t>(sizeof(T));
  const int64_t bytesB = regionB.width * static_cast<int64_t>(sizeof(D));
  for (int64_t y = 0; y < regionB.height; ++y) {
    // The distance from the start of the first image to this row of the second one, and the first
    // row of the first image that ends after the start of this one.
    const int64_t start =
        reinterpret_cast<intptr_t>(b.row(y)) - reinterpret_cast<intptr_t>(a.pixels);
    const int64_t row = start < bytesA ? 0 : (start - bytesA) / a.step + 1;
    if (row < regionA.height && row * a.step < start + bytesB) return true;
  }
  return false;
}

template <typename T, typename D>
NuqStatus check(const Image<const T>& src, const Image<const T>& tpl, const Image<D>& dst,
                const Shape& shape, NuqAlgorithmType algorithm) {
  if (NuqStatus status = firstError(notNull(src.pixels, tpl.pixels, dst.pixels),
                                    positiveSteps(src.step, tpl.step, dst.step))) {
    return status;
  }
  constexpr int64_t element = sizeof(T);
  if (src.step % element != 0 || tpl.step % element != 0 || dst.step % 4 != 0) return nuqErrStep;
  if (NuqStatus status = firstError(notEmpty(shape.src), notEmpty(shape.tpl))) return status;
  if (algorithm != nuqShapeValid) return nuqErrNotSupported;
  const Region results = shape.dst();
  if (results.isEmpty()) return nuqErrSize;
  const bool doOverlap =
      shareBytes(src, shape.src, dst, results) || shareBytes(tpl, shape.tpl, dst, results);
  return doOverlap ? nuqErrNotSupported : nuqOk;
}

template <typename T>
NuqStatus sumDifferences(const Image<const T>& src, const Image<const T>& tpl,
                         const Image<int32_t>& dst, const Shape& shape, NuqAlgorithmType algorithm,
                         int32_t scaleFactor) {
  if (NuqStatus status = check(src, tpl, dst, shape, algorithm)) return status;
  if (scaleFactor < 0) return nuqErrBadArgument;
  // Only the lowest five bits of the scale factor count. Ties are rounded to even.
  const int shift = scaleFactor % 32;
  const int64_t half = shift == 0 ? 0 : (int64_t{1} << (shift - 1)) - 1, odd = shift == 0 ? 0 : 1;
  slide(src, tpl, dst, shape, [=](uint64_t sum) {
    const uint64_t scaled = (sum + half + (sum >> shift & odd)) >> shift;
    constexpr int64_t highest = std::numeric_limits<int32_t>::max();
    return static_cast<int32_t>(std::min(static_cast<int64_t>(scaled), highest));
  });
  return nuqOk;
}

NuqStatus sumDifferences(const Image<const float>& src, const Image<const float>& tpl,
                         const Image<float>& dst, const Shape& shape, NuqAlgorithmType algorithm) {
  if (NuqStatus status = check(src, tpl, dst, shape, algorithm)) return status;
  slide(src, tpl, dst, shape, [](float sum) { return sum; });
  return nuqOk;
}

}  // namespace
}  // namespace nuqi

using namespace nuqi;

NuqStatus nuqiSADGetBufferSize(NuqSize srcRoiSize, NuqSize tplRoiSize, NuqDataType dataType,
                               int32_t numChannels, NuqAlgorithmType algType, int32_t* bufferSize) {
  if (NuqStatus status =
          firstError(notNull(bufferSize), notEmpty(srcRoiSize), notEmpty(tplRoiSize))) {
    return status;
  }
  if (dataType != nuqDataType8u && dataType != nuqDataType16u && dataType != nuqDataType16s &&
      dataType != nuqDataType32f) {
    return nuqErrDataType;
  }
  if (numChannels != 1 || algType != nuqShapeValid) return nuqErrNotSupported;
  *bufferSize = 0;
  return nuqOk;
}

#define SAD(name, T, D, ...)                                                                \
  NuqStatus nuqiSAD_##name(const T* src, int32_t srcStep, NuqSize srcRoiSize, const T* tpl, \
                           int32_t tplStep, NuqSize tplRoiSize, D* dst, int32_t dstStep,    \
                           NuqAlgorithmType algType __VA_OPT__(, int32_t) __VA_ARGS__) {    \
    return sumDifferences(                                                                  \
        Image<const T>{src, srcStep}, Image<const T>{tpl, tplStep}, Image<D>{dst, dstStep}, \
        Shape{srcRoiSize, tplRoiSize}, algType __VA_OPT__(, ) __VA_ARGS__);                 \
  }

SAD(8u32s_C1RSfs, uint8_t, int32_t, scaleFactor)
SAD(16u32s_C1RSfs, uint16_t, int32_t, scaleFactor)
SAD(16s32s_C1RSfs, int16_t, int32_t, scaleFactor)
SAD(32f_C1R, float, float)
