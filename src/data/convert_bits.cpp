// Converts bit-packed images to grey ones and back. Pixel x of a row is bit x + offset, counted
// from the lowest bit of the row's first byte. The caller's offset is taken modulo 8.
#include <nuqi/convert.h>

#include "core/check.h"
#include "core/convert_loop.h"

namespace nuqi {
namespace {

// Rows are processed 32 pixels at a time, then the tail.

constexpr uint32_t lowBits(int64_t count) {
  return static_cast<uint32_t>((uint64_t{1} << count) - 1);
}

// A tail with fewer elements than a register is loaded by rows::loadShort: first a piece with its
// first elements, then one with its last. This is the number of elements in each piece.
constexpr int pieceOf(int64_t count) {
  return 1 << (31 - __builtin_clz(static_cast<unsigned>(count)));
}

// Loads up to 32 bits, starting with bit `offset`. Reads only bytes that contain one of them.
NUQI_INLINE uint32_t loadBits(const uint8_t* row, int offset, int64_t count) {
  uint64_t bits = 0;
  if (count == 32) {
    bits = loadElement(reinterpret_cast<const uint32_t*>(row));
    if (offset != 0) bits |= uint64_t{row[4]} << 32;
  } else {
    for (int64_t byte = 0; 8 * byte < offset + count; ++byte) {
      bits |= uint64_t{row[byte]} << 8 * byte;
    }
  }
  return static_cast<uint32_t>(bits >> offset);
}

// Expands the lowest bits into masks over the elements of a register.
template <typename T>
NUQI_INLINE __m256i spreadBits(uint32_t bits) {
  if constexpr (sizeof(T) == 4) {
    const __m256i bit = _mm256_setr_epi32(1, 2, 4, 8, 16, 32, 64, 128);
    const __m256i all = _mm256_set1_epi32(static_cast<int>(bits));
    return _mm256_cmpeq_epi32(_mm256_and_si256(all, bit), bit);
  } else {
    const __m256i all = _mm256_set1_epi32(static_cast<int>(bits));
    const __m256i bit = _mm256_set1_epi64x(static_cast<int64_t>(0x8040201008040201));
    const __m256i byte =
        _mm256_setr_epi64x(0, 0x0101010101010101, 0x0202020202020202, 0x0303030303030303);
    const __m256i bytes = _mm256_shuffle_epi8(all, byte);
    const __m256i masks = _mm256_cmpeq_epi8(_mm256_and_si256(bytes, bit), bit);
    return sizeof(T) == 1 ? masks : _mm256_cvtepi8_epi16(_mm256_castsi256_si128(masks));
  }
}

template <typename T>
void binToGrayRow(const uint8_t* src, int offset, T* dst, int64_t width, Register<T> value0,
                  Register<T> value1) {
  constexpr int count = Register<T>::count;
  const auto gray = [&](uint32_t bits) NUQI_INLINE_LAMBDA {
    return select(value0, value1, spreadBits<T>(bits));
  };
  for (; width >= 32; width -= 32, src += 4, dst += 32) {
    const uint32_t bits = loadBits(src, offset, 32);
    for (int x = 0; x < 32; x += count) gray(bits >> x).store(dst + x);
  }
  if (width == 0) return;
  const uint32_t bits = loadBits(src, offset, width);
  if (width >= count) {
    for (int64_t x = 0; x < width - count; x += count) gray(bits >> x).store(dst + x);
    gray(bits >> (width - count)).store(dst + width - count);
  } else {
    const int piece = pieceOf(width);
    const uint32_t pieces = (bits & lowBits(piece)) | bits >> (width - piece) << piece;
    rows::storeShort(reinterpret_cast<char*>(dst), width * sizeof(T), gray(pieces).bits);
  }
}

// A mask of the elements that are not above the threshold. If either value is a NaN, the element
// counts as above only with nanIsAbove.
template <bool nanIsAbove, typename T>
NUQI_INLINE auto isNotAbove(Register<T> value, Register<T> threshold) {
  if constexpr (std::is_same_v<T, float>) {
    constexpr int comparison = nanIsAbove ? _CMP_LE_OQ : _CMP_NGT_UQ;
    return toRegister(_mm256_cmp_ps(value.floats(), threshold.floats(), comparison))
        .template as<int32_t>();
  } else {
    return areEqual(minimum(value, threshold), value).template as<std::make_signed_t<T>>();
  }
}

template <bool nanIsAbove, typename T>
void grayToBinRow(const T* src, uint8_t* dst, int offset, int64_t width, Register<T> threshold) {
  constexpr int count = Register<T>::count;
  const auto masksAt = [&](const T* elements) NUQI_INLINE_LAMBDA {
    return isNotAbove<nanIsAbove>(Register<T>::load(elements), threshold);
  };
  const auto bitsOf = [](__m256i masks) NUQI_INLINE_LAMBDA {
    return ~static_cast<uint32_t>(_mm256_movemask_epi8(masks));
  };
  // Bits that are not stored yet. At first, these are the bits before the row in its first byte.
  uint64_t pending = dst[0] & lowBits(offset);
  for (; width >= 32; width -= 32, src += 32, dst += 4) {
    pending |= uint64_t{bitsOf(lanes::narrowBlock<int8_t>([&](int part) NUQI_INLINE_LAMBDA {
                 return masksAt(src + part * count);
               }))}
               << offset;
    storeElement(reinterpret_cast<uint32_t*>(dst), static_cast<uint32_t>(pending));
    pending >>= 32;
  }
  if (width >= count) {
    const auto add = [&](int64_t x) NUQI_INLINE_LAMBDA {
      const uint32_t bits = bitsOf(lanes::narrowOne<int8_t>(masksAt(src + x)));
      pending |= uint64_t{bits & lowBits(count)} << (offset + x);
    };
    for (int64_t x = 0; x < width - count; x += count) add(x);
    add(width - count);
  } else if (width > 0) {
    const __m256i elements = rows::loadShort(reinterpret_cast<const char*>(src), width * sizeof(T));
    const uint32_t pieces =
        bitsOf(lanes::narrowOne<int8_t>(isNotAbove<nanIsAbove>(Register<T>{elements}, threshold)));
    const int piece = pieceOf(width);
    const uint64_t first = pieces & lowBits(piece), last = pieces >> piece & lowBits(piece);
    pending |= (first | last << (width - piece)) << offset;
  }
  int64_t left = offset + width;
  for (; left >= 8; left -= 8, pending >>= 8) *dst++ = static_cast<uint8_t>(pending);
  if (left > 0) *dst = static_cast<uint8_t>(pending | (*dst & ~lowBits(left)));
}

template <typename S, typename T>
NuqStatus check(Image<const S> src, Image<T> dst, int32_t bitOffset, const Region& region) {
  return firstError(notNull(src.pixels, dst.pixels), notEmpty(region),
                    positiveSteps(src.step, dst.step), bitOffset < 0 ? nuqErrSize : nuqOk);
}

template <typename T>
NuqStatus binToGray(Image<const uint8_t> src, int32_t bitOffset, Image<T> dst, const Region& region,
                    T value0, T value1) {
  if (NuqStatus status = check(src, dst, bitOffset, region)) return status;
  for (int64_t y = 0; y < region.height; ++y) {
    binToGrayRow(src.row(y), bitOffset % 8, dst.row(y), region.width, Register<T>::repeat(value0),
                 Register<T>::repeat(value1));
  }
  return nuqOk;
}

template <typename T>
NuqStatus grayToBin(Image<const T> src, Image<uint8_t> dst, int32_t bitOffset, const Region& region,
                    T threshold) {
  if (NuqStatus status = check(src, dst, bitOffset, region)) return status;
  // Whether a NaN counts as above the threshold depends on the offset. This is fixed.
  const auto row = bitOffset % 8 == 0 ? grayToBinRow<true, T> : grayToBinRow<false, T>;
  for (int64_t y = 0; y < region.height; ++y) {
    row(src.row(y), dst.row(y), bitOffset % 8, region.width, Register<T>::repeat(threshold));
  }
  return nuqOk;
}

}  // namespace
}  // namespace nuqi

using namespace nuqi;

#define BITS(type, T)                                                                           \
  NuqStatus nuqiBinToGray_1u##type##_C1R(                                                       \
      const uint8_t* src, int32_t srcStep, int32_t srcBitOffset, T* dst, int32_t dstStep,       \
      NuqSize roiSize, T value0, T value1) {                                                    \
    return binToGray<T>({src, srcStep}, srcBitOffset, {dst, dstStep}, roiSize, value0, value1); \
  }                                                                                             \
  NuqStatus nuqiGrayToBin_##type##1u_C1R(                                                       \
      const T* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, int32_t dstBitOffset,       \
      NuqSize roiSize, T threshold) {                                                           \
    return grayToBin<T>({src, srcStep}, {dst, dstStep}, dstBitOffset, roiSize, threshold);      \
  }

BITS(8u, uint8_t)
BITS(16u, uint16_t)
BITS(16s, int16_t)
BITS(32f, float)
