// Resizing by linear interpolation.
#include <nuqi/resize_linear.h>

#include "data/copy.h"
#include "frame/alias.h"
#include "resize/byte_gather.h"
#include "resize/entries.h"
#include "resize/halve.h"
#include "resize/memory_needs.h"
#include "resize/separable.h"
#include "resize/sums.h"
#include "resize/weights.h"

namespace nuqi::resize {
namespace {

// 8u images have weights in 16384ths, rounded down. A tiny value is added first, in case rounding
// errors left a fraction just below a multiple of 1/16384.
void placeLinear(Axis& axis, NuqDataType fractionType) {
  if (fractionType == nuqDataType64f) {
    const double scale = axis.scale();
    placeResults(
        axis, [=](int32_t i) { return std::fma(scale, i + 0.5, -0.5); },
        storeFractions<double>(axis));
  } else if (fractionType == nuqDataType8u) {
    placeResults(axis, [&](int32_t i, double fraction) {
      static_cast<int16_t*>(axis.fractions)[i] = static_cast<int16_t>(1e-7 + 16384 * fraction);
    });
  } else {
    placeResults(axis, storeFractions<float>(axis));
  }
}

NuqStatus init(const Sizes& sizes, NuqDataType type, void* memory) {
  if (NuqStatus status =
          firstError(notNull(memory), sizes.check(), sizes.checkSource(2),
                     type == nuqDataType64f ? nuqOk : checkType(type), sizes.checkLimit())) {
    return status;
  }
  const bool is16Bits = type == nuqDataType16u || type == nuqDataType16s;
  const NuqDataType fractionType = is16Bits ? nuqDataType32f : type;
  buildSpec(memory, sizes, {nuqInterLinear, fractionType}, {2, 2},
            [=](Axis& axis) { placeLinear(axis, fractionType); });
  return nuqOk;
}

// ---- Edges -------------------------------------------------------------------------------------

// Interpolates between two pixels. Bytes are rounded only once here: half up. What is 1/16384 below
// a half is also rounded up if that gives an even result.
uint8_t between(uint8_t a, uint8_t b, int16_t fraction) {
  const int value = 16384 * a + (b - a) * fraction;
  return static_cast<uint8_t>((value + 8192 + ((value >> 14) & 1)) >> 14);
}
float between(float a, float b, float fraction) {
  return std::fma(b - a, fraction, a);
}
double between(double a, double b, double fraction) {
  return std::fma(b - a, fraction, a);
}
template <typename T>
T between(T a, T b, float fraction) {
  return static_cast<T>(
      std::lrint(between(static_cast<float>(a), static_cast<float>(b), fraction)));
}

// Near the edges, two of the four pixels coincide with the others, so that there is only one row or
// column to interpolate along.
template <int channels, typename T, typename Weight>
void resizeEdge(Image<const T> src, Image<T> dst, const Region& part, const Taps<Weight>& columns,
                const Taps<Weight>& rows) {
  for (int64_t y = 0; y < part.height; ++y) {
    const T *const upper = src.row(rows.place(y, 0)), *const lower = src.row(rows.place(y, 1));
    T* result = dst.row(y);
    for (int64_t x = 0; x < part.width; ++x) {
      const int64_t left = columns.place(x, 0) * channels, right = columns.place(x, 1) * channels;
      const bool isAlongRow = upper == lower;
      const T* const second = isAlongRow ? upper + right : lower + left;
      const Weight fraction = isAlongRow ? columns.weights[x] : rows.weights[y];
      for (int c = 0; c < channels; ++c) {
        storeElement(
            result++, between(loadElement(upper + left + c), loadElement(second + c), fraction));
      }
    }
  }
}

// ---- Bytes -------------------------------------------------------------------------------------

// Filtered rows hold 64ths, since 255 * 64 fits into a 16-bit lane. Differences are multiplied by
// fractions in 16384ths, with instructions that keep the upper half of the product. These need the
// fraction doubled: 2 * 16384 doesn't fit into 16 bits, but -2 * 16384 does. So fractions are
// negative, and differences are taken the other way round.
template <int channels>
class ByteRows {
 public:
  ByteRows(const Taps<int16_t>& columns, int64_t width, const uint8_t* results, BufferAreas& areas)
      : columns_(columns),
        width_(width),
        taps_(columns.index, columns.origin, width, areas),
        fractions_(areas.take<int16_t>(width * channels)),
        ring_(ringFor<int16_t>(results, width * channels, 2, areas)) {
    if (fractions_ == nullptr) return;  // only adding up sizes
    for (int64_t x = 0; x < width; ++x) {
      for (int c = 0; c < channels; ++c) {
        fractions_[x * channels + c] = static_cast<int16_t>(-2 * columns.weights[x]);
      }
    }
  }

  const RowRing<int16_t>& ring() const { return ring_; }

  void filter(const uint8_t* row, int16_t* out) const {
    const __m256i difference = _mm256_set1_epi16(static_cast<int16_t>(0xC040));  // bytes 64, -64
    const __m256i first = _mm256_set1_epi16(64);                                 // bytes 64, 0
    const auto store = [=, table = fractions_](int64_t i, __m256i pairs) NUQI_INLINE_LAMBDA {
      const __m256i fractions = Register<int16_t>::load(table + i).bits;
      const __m256i added = _mm256_mulhrs_epi16(_mm256_maddubs_epi16(pairs, difference), fractions);
      const Register<int16_t> sums = {_mm256_add_epi16(_mm256_maddubs_epi16(pairs, first), added)};
      sums.store(out + i);
    };
    if (taps_.isUsable()) return taps_.forEachGroup(row, store);
    // Pairs that are few or far apart are collected one by one. Whole registers are loaded and
    // stored: rows of the ring have room for that, and the fractions are followed by the ring.
    const uint8_t* const origin = row - columns_.origin * channels;
    alignas(32) uint8_t pairs[atOnce * channels][2] = {};
    for (int64_t x = 0; x < width_; x += atOnce) {
      const int64_t count = std::min(atOnce, width_ - x);
      for (int64_t i = 0; i < count; ++i) {
        const uint8_t* const pixel = origin + int64_t{columns_.index[x + i]} * channels;
        for (int c = 0; c < channels; ++c) {
          pairs[i * channels + c][0] = pixel[c], pairs[i * channels + c][1] = pixel[channels + c];
        }
      }
      for (int64_t i = 0; i < count * channels; i += atOnce) {
        store(x * channels + i, Register<uint8_t>::load(pairs[i]).bits);
      }
    }
  }

 private:
  static constexpr int64_t atOnce = 16;

  Taps<int16_t> columns_;
  int64_t width_;
  ByteGather<channels, 2> taps_;
  int16_t* fractions_;
  RowRing<int16_t> ring_;
};

template <int channels>
[[gnu::noinline]] void resizeInner(Image<const uint8_t> src, Image<uint8_t> dst, const Region& part,
                                   const Taps<int16_t>& columns, const Taps<int16_t>& rows,
                                   BufferAreas areas) {
  const int64_t elements = part.width * channels;
  const ByteRows<channels> filtered(columns, part.width, dst.pixels, areas);
  const int16_t* held[2];
  resizeRows<int16_t>(
      rows, part.height, filtered.ring(), held,
      [&](int64_t y, int16_t* row) { filtered.filter(src.row(y), row); },
      [&](int64_t y) {
        // Relative to the nearer row, the fraction is at most a half, so that four times as much
        // still fits into 16 bits.
        const int16_t fraction = rows.weights[y];
        const bool isNearUpper = fraction <= 8192;
        const auto weight = Register<int16_t>::repeat(
            static_cast<int16_t>(-4 * (isNearUpper ? fraction : 16384 - fraction)));
        const auto kernel = [=](Register<int16_t> nearer,
                                Register<int16_t> other) NUQI_INLINE_LAMBDA {
          const Register<int16_t> added = {_mm256_mulhi_epi16((nearer - other).bits, weight.bits)};
          const auto rounded = nearer + added + Register<int16_t>::repeat(32);
          return Register<int16_t>{_mm256_srai_epi16(rounded.bits, 6)};
        };
        storeRow(
            dst.row(y), elements, kernel, held[isNearUpper ? 0 : 1], held[isNearUpper ? 1 : 0]);
      });
}

// ---- Floats ------------------------------------------------------------------------------------

template <int channels, typename T>
[[gnu::noinline]] void resizeInner(Image<const T> src, Image<T> dst, const Region& part,
                                   const Taps<float>& columns, const Taps<float>& rows,
                                   BufferAreas areas) {
  resizePart(src, dst, part, channels, columns, rows, areas);
}

// Filters the first elements of a single-channel row, four at a time. Returns how many.
int64_t filterFours(const Taps<double>& columns, int64_t width, const double* row,
                    double* filtered) {
  int64_t x = 0;
  for (; x + 4 <= width; x += 4) {
    // The left one of the two pixels around a result.
    const auto pair = [&](int64_t i) NUQI_INLINE_LAMBDA {
      return row + (columns.index[x + i] - columns.origin);
    };
    const __m256d even = _mm256_loadu2_m128d(pair(2), pair(0));
    const __m256d odd = _mm256_loadu2_m128d(pair(3), pair(1));
    const __m256d left = _mm256_unpacklo_pd(even, odd), right = _mm256_unpackhi_pd(even, odd);
    const __m256d fractions = _mm256_loadu_pd(columns.weights + x);
    _mm256_storeu_pd(filtered + x, fma(right - left, fractions, left));
  }
  return x;
}

// If a row has an odd number of elements, its last result is computed without fma, and so rounded
// twice. With three channels and an odd number of pixels, so is the last filtered element. This is
// fixed.
template <int channels>
[[gnu::noinline]] void resizeInner(Image<const double> src, Image<double> dst, const Region& part,
                                   const Taps<double>& columns, const Taps<double>& rows,
                                   BufferAreas areas) {
  const int64_t elements = part.width * channels;
  const auto roundedTwice = [](double a, double b, double fraction) {
    return a + (b - a) * fraction;
  };
  const double* held[2];
  resizeRows<double>(
      rows, part.height, ringFor<double>(dst.pixels, elements, 2, areas), held,
      [&](int64_t y, double* filtered) {
        const double* const row = src.row(y);
        const double *first = row, *second = row;
        int64_t x = channels == 1 ? filterFours(columns, part.width, row, filtered) : 0;
        for (; x < part.width; ++x) {
          first = row + (columns.index[x] - columns.origin) * channels, second = first + channels;
          for (int c = 0; c < channels; ++c) {
            filtered[x * channels + c] =
                between(loadElement(first + c), loadElement(second + c), columns.weights[x]);
          }
        }
        if (channels == 3 && part.width % 2 == 1) {
          filtered[elements - 1] = roundedTwice(
              loadElement(first + 2), loadElement(second + 2), columns.weights[part.width - 1]);
        }
      },
      [&](int64_t y) {
        const double fraction = rows.weights[y];
        const auto kernel = [=](Register<double> upper, Register<double> lower) NUQI_INLINE_LAMBDA {
          return toRegister(
              fma((lower - upper).doubles(), _mm256_set1_pd(fraction), upper.doubles()));
        };
        double* const results = dst.row(y);
        storeRow(results, elements, kernel, held[0], held[1]);
        if (elements % 2 == 1) {
          const int64_t last = elements - 1;
          storeElement(results + last, roundedTwice(held[0][last], held[1][last], fraction));
        }
      });
}

// The mean of four floats, rounded like linear interpolation.
template <int channels>
struct LinearMean {
  template <typename V>
  static NUQI_INLINE V of(V a, V b, V c, V d) {
    using Sums = InnerRowSums<float, channels, 2>;
    return InnerColumnSums<2>::add(halfway(Sums::add(halfway(a, b)), Sums::add(halfway(c, d))));
  }
  static float ofTail(float a, float b, float c, float d) {
    using Sums = InnerRowSums<float, channels, 2>;
    return InnerColumnSums<2>::addTail(
        halfway(Sums::addTail(halfway(a, b)), Sums::addTail(halfway(c, d))));
  }

 private:
  template <typename V>
  static NUQI_INLINE Products<V, 2> halfway(V a, V b) {
    return {{a, b}, {V{} + 0.5f, V{} + 0.5f}};
  }
};

// ---- Tiles -------------------------------------------------------------------------------------

template <int channels, typename T>
NuqStatus resizeImage(const Arguments<T>& call) {
  using Weight = std::conditional_t<sizeof(T) == 1, int16_t,
                                    std::conditional_t<sizeof(T) == 8, double, float>>;
  const Kind kind = {nuqInterLinear, sizeof(T) == 1   ? nuqDataType8u
                                     : sizeof(T) == 8 ? nuqDataType64f
                                                      : nuqDataType32f};
  return resizeTile(call, kind, [](const Tile<T>& tile) {
    if (isCopy(tile, channels)) {
      return copyRegion(tile.src, tile.dst, tile.size.width * channels, tile.size.height);
    }
    if (tile.spec.x.isHalved() && tile.spec.y.isHalved()) {
      if constexpr (sizeof(T) == 1) {
        return halveImage<channels, Halfway::Up>(tile.src, tile.dst, tile.size);
      }
      if constexpr (sizeof(T) == 2) return halveImage<channels>(tile.src, tile.dst, tile.size);
      if constexpr (sizeof(T) == 4) {
        return halveFloats<channels, LinearMean<channels>>(tile.src, tile.dst, tile.size);
      }
    }
    const auto columns = columnsOf<Weight>(tile), rows = rowsOf<Weight>(tile);
    splitTile(
        tile,
        [&](const NuqRectL& part) {
          resizeEdge<channels>(tile.src, tile.dstAt(part, channels), {part.width, part.height},
                               columns.from(part.x), rows.from(part.y));
        },
        [&](const NuqRectL& part) {
          resizeInner<channels>(
              tile.src, tile.dstAt(part, channels), {part.width, part.height}, columns.from(part.x),
              rows.from(part.y), BufferAreas(tile.buffer, Spec::alignment));
        });
  });
}

template <int channels>
void takeByteRows(int64_t width, BufferAreas& areas) {
  const Axis anything(1, 1, 2);
  ByteRows<channels>({anything, 0, false, false}, width, nullptr, areas);
}

}  // namespace

ByteCount linearNeeds(NuqDataType type, int64_t width, int channels) {
  BufferAreas areas;
  if (type == nuqDataType64f) {
    ringFor<double>(static_cast<double*>(nullptr), width * channels, 2, areas);
  } else {
    (channels == 1   ? takeByteRows<1>
     : channels == 3 ? takeByteRows<3>
                     : takeByteRows<4>)(width, areas);
  }
  return areas.bytes();
}

}  // namespace nuqi::resize

using namespace nuqi;
using namespace nuqi::resize;

#define INIT(code)                                                                      \
  NuqStatus nuqiResizeLinearInit_##code(NuqSize srcSize, NuqSize dstSize, void* spec) { \
    return init({srcSize, dstSize}, nuqDataType##code, spec);                           \
  }
INIT(8u)
INIT(32f)
INIT(64f)
NUQI_ALIAS(nuqiResizeLinearInit_16u, nuqiResizeLinearInit_32f);
NUQI_ALIAS(nuqiResizeLinearInit_16s, nuqiResizeLinearInit_32f);
NuqStatus nuqiResizeLinearInit_L(const NuqSizeL* srcSize, const NuqSizeL* dstSize,
                                 NuqDataType dataType, void* spec) {
  return init({srcSize, dstSize}, dataType, spec);
}

NUQI_RESIZE_ENTRIES(NUQI_RESIZE_WITH_BORDER, Linear, 8u, uint8_t)
NUQI_RESIZE_ENTRIES(NUQI_RESIZE_WITH_BORDER, Linear, 16u, uint16_t)
NUQI_RESIZE_ENTRIES(NUQI_RESIZE_WITH_BORDER, Linear, 16s, int16_t)
NUQI_RESIZE_ENTRIES(NUQI_RESIZE_WITH_BORDER, Linear, 32f, float)
NUQI_RESIZE_ENTRIES(NUQI_RESIZE_WITH_BORDER, Linear, 64f, double)
