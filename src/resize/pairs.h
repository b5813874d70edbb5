// Resizes of interleaved YUV 4:2:2 images: pairs of pixels, stored as Y, U, Y, V.
//
// The lower bytes of the 16-bit words form a luma plane, the upper ones a chroma plane with two
// channels and half the width.
#pragma once

#include "resize/byte_gather.h"
#include "resize/filter_row.h"
#include "resize/nearest.h"

namespace nuqi::resize {

struct Luma {
  uint16_t word;
  explicit operator float() const { return static_cast<float>(word & 0xFF); }
};
struct Chroma {
  uint16_t word;
  explicit operator float() const { return static_cast<float>(word >> 8); }
};
NUQI_INLINE __m256i loadWords(const void* words) {
  return lanes::widen<int32_t, uint16_t>(loadBytes<16>(words)).bits;
}
NUQI_INLINE __m256 loadEight(const Luma* words) {
  return _mm256_cvtepi32_ps(_mm256_and_si256(loadWords(words), _mm256_set1_epi32(0xFF)));
}
NUQI_INLINE __m256 loadEight(const Chroma* words) {
  return _mm256_cvtepi32_ps(_mm256_srli_epi32(loadWords(words), 8));
}

// ---- Nearest neighbour -------------------------------------------------------------------------

// Copies pairs from the nearest source pixels: rowOf(y) is the source row of a row, lumaOf(x) the
// source pixel of a pixel, and chromaOf(x) the source pair of a pair.
template <typename RowOf, typename LumaOf, typename ChromaOf>
void pickPairs(Image<const char> src, Image<char> dst, const Region& pairs, RowOf rowOf,
               LumaOf lumaOf, ChromaOf chromaOf, BufferAreas areas, int64_t room) {
  const auto byteOf = [=](int64_t x, int64_t i) {
    return i % 2 == 0 ? 2 * lumaOf(2 * x + i / 2) : 4 * chromaOf(x) + i;
  };
  const int64_t bytes = 4 * pairs.width;
  // For a few rows, setting up the taps takes longer than copying the pairs one by one.
  const ByteGather<4, 1> taps(pairs.width, byteOf, areas, pairs.height < 3 ? 0 : room);
  copyRows(src, dst, bytes, pairs.height, rowOf, [&](const char* row, char* results) {
    if (taps.isUsable()) return gatherBytes(taps, row, results);
    for (int64_t i = 0; i < pairs.width; ++i) {
      const char* const chroma = row + 4 * chromaOf(i);
      const char pair[] = {
          row[2 * lumaOf(2 * i)], chroma[1], row[2 * lumaOf(2 * i + 1)], chroma[3]};
      std::memcpy(results + 4 * i, pair, 4);
    }
  });
}

// ---- Sums of weighted pixels -------------------------------------------------------------------

template <int taps>
struct PairRowSums : InnerRowSums<uint8_t, 1, taps> {
  static constexpr int pixelsInGroup = 1;
};

template <int taps>
NUQI_INLINE __m256 sumColumn(const Products<__m256, taps>& s) {
  if constexpr (taps == 4) return s(0, s(1, s(2, s(3))));
  return InnerColumnSums<taps>::add(s);
}

enum class Halves {
  ToEven,  // or whatever the caller's rounding mode says
  Up       // also values up to 1e-7 below a half
};

template <Halves halves>
NUQI_INLINE __m256i toBytes(__m256 sum) {
  __m256i rounded = _mm256_cvtps_epi32(sum);
  if constexpr (halves == Halves::Up) {
    const __m256 floor = _mm256_floor_ps(sum);
    const __m256 isUp = _mm256_cmp_ps(sum - floor, _mm256_set1_ps(0.4999999f), _CMP_GE_OQ);
    rounded = _mm256_sub_epi32(_mm256_cvttps_epi32(floor), _mm256_castps_si256(isUp));
  }
  return _mm256_max_epi32(
      _mm256_min_epi32(rounded, _mm256_set1_epi32(255)), _mm256_setzero_si256());
}

template <Halves halves>
NUQI_INLINE Register<int32_t> toWords(__m256 luma, __m256 chroma) {
  return {_mm256_or_si256(toBytes<halves>(luma), _mm256_slli_epi32(toBytes<halves>(chroma), 8))};
}

// Computes a row of results from filtered rows.
template <Halves halves, int taps, size_t... k>
void combinePairs(uint16_t* dst, int64_t width, const float* const* rows, const Taps<>& weights,
                  int64_t y, std::index_sequence<k...>) {
  Products<__m256, taps> weighted = {};
  ((weighted.weight[k] = _mm256_set1_ps(weights.weight(y, k))), ...);
  const auto kernel = [=](Floats<k>... luma, Floats<k>... chroma) NUQI_INLINE_LAMBDA {
    Products<__m256, taps> lumaProducts = weighted, chromaProducts = weighted;
    ((lumaProducts.tap[k] = luma.floats(), chromaProducts.tap[k] = chroma.floats()), ...);
    return toWords<halves>(sumColumn(lumaProducts), sumColumn(chromaProducts));
  };
  convertRow(dst, width, kernel, rows[k]..., (rows[k] + width)...);
}

// A tile whose columns are pairs of pixels. The horizontal axis of its spec is that of chroma.
struct PairTile : Tile<uint16_t> {
  const Axis& luma;

  Taps<> lumaColumns() const {
    const Taps<> all(
        luma, 2 * source.x, isInMemory(nuqBorderInMemoryLeft), isInMemory(nuqBorderInMemoryRight));
    return all.from(2 * place.x);
  }
};

// A filtered row holds luma, followed by as many elements of chroma.
inline RowRing<float> pairRows(int64_t pairs, int64_t count, BufferAreas& areas) {
  return {areas.take<float>(4 * pairs * count), 4 * pairs, count};
}

template <int taps, Halves halves = Halves::ToEven>
void resizePairs(const PairTile& tile, const NuqRectL& part) {
  const int64_t width = 2 * part.width;
  const PartColumns luma(tile.lumaColumns().from(2 * part.x), width);
  const PartColumns chroma(columnsOf<float>(tile).from(part.x), part.width);
  const Taps<> rows = rowsOf<float>(tile).from(part.y);
  const Image<uint16_t> dst = tile.dstAt(part, 2);
  BufferAreas areas(tile.buffer, alignof(float));
  const float* held[taps];
  resizeRows<float>(
      rows, part.height, pairRows(part.width, taps, areas), held,
      [&](int64_t y, float* filtered) {
        const uint16_t* const row = tile.src.row(y);
        filterRow<1, taps, PairRowSums<taps>>(luma, reinterpret_cast<const Luma*>(row), filtered);
        filterRow<2, taps, PairRowSums<taps>>(
            chroma, reinterpret_cast<const Chroma*>(row), filtered + width);
      },
      [&](int64_t y) {
        combinePairs<halves, taps>(
            dst.row(y), width, held, rows, y, std::make_index_sequence<taps>());
      });
}

// ---- Linear interpolation near the edges -------------------------------------------------------

// Interpolates between four pixels. Near the edges, the difference between the two rows is computed
// without rounding the second one first, which can change the last bit.
template <int channels, typename T>
void interpolateRow(const void* upperRow, const void* lowerRow, const Taps<>& columns,
                    float rowFraction, int64_t elements, float* out) {
  const T* const upper = static_cast<const T*>(upperRow);
  const T* const lower = static_cast<const T*>(lowerRow);
  for (int64_t i = 0; i < elements; ++i) {
    const int64_t x = i / channels, c = i % channels;
    const int64_t left = columns.place(x, 0) * channels + c;
    const int64_t right = columns.place(x, 1) * channels + c;
    const auto valueOf = [](const T* element) { return static_cast<float>(loadElement(element)); };
    const float fraction = columns.weights[x];
    const float a = valueOf(upper + left), b = valueOf(lower + left);
    const float first = std::fma(valueOf(upper + right) - a, fraction, a);
    const float added = std::fma(valueOf(lower + right) - b, fraction, b - first);
    out[i] = std::fma(added, rowFraction, first);
  }
}

template <Halves halves = Halves::ToEven>
void interpolateEdge(const PairTile& tile, const NuqRectL& part) {
  const int64_t width = 2 * part.width;
  const Taps<> luma = tile.lumaColumns().from(2 * part.x);
  const Taps<> chroma = columnsOf<float>(tile).from(part.x);
  const Taps<> rows = rowsOf<float>(tile).from(part.y);
  const Image<uint16_t> dst = tile.dstAt(part, 2);
  BufferAreas areas(tile.buffer, alignof(float));
  float* const row = pairRows(part.width, 1, areas).row(0);
  for (int64_t y = 0; y < part.height; ++y) {
    const void* const upper = tile.src.row(rows.place(y, 0));
    const void* const lower = tile.src.row(rows.place(y, 1));
    interpolateRow<1, Luma>(upper, lower, luma, rows.weights[y], width, row);
    interpolateRow<2, Chroma>(upper, lower, chroma, rows.weights[y], width, row + width);
    const auto kernel = [](Register<float> lumas, Register<float> chromas) NUQI_INLINE_LAMBDA {
      return toWords<halves>(lumas.floats(), chromas.floats());
    };
    convertRow(dst.row(y), width, kernel, row, row + width);
  }
}

}  // namespace nuqi::resize
