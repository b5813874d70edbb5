// The horizontal pass: filters source rows into rows of floats, with two, four or six taps.
#pragma once

#include "resize/separable.h"
#include "resize/sums.h"

namespace nuqi::resize {

template <typename T>
NUQI_INLINE __m256 loadEight(const T* elements) {
  return lanes::load<float>(elements).floats();
}

template <int channels, int taps, bool isTail, typename Sums, typename T>
void filterPixel(const PartColumns& columns, const T* row, int64_t x, float* out) {
  for (int c = 0; c < channels; ++c) {
    Products<float, taps> s;
    for (int k = 0; k < taps; ++k) {
      const int64_t pixel = columns.taps.place(x, k - (taps / 2 - 1));
      s.tap[k] = static_cast<float>(loadElement(row + pixel * channels + c));
      s.weight[k] = columns.taps.weight(x, k);
    }
    float& sum = out[x * channels + c];
    if constexpr (isTail) {
      sum = Sums::addTail(s);
    } else {
      sum = Sums::add(s);
    }
  }
}

// Loads one value per pixel and repeats it for each channel, one or two, to fill eight lanes.
template <int channels, typename V>
NUQI_INLINE Register<V> forEachChannel(const V* values) {
  if constexpr (channels == 1) return Register<V>::load(values);
  const __m256i four = loadBytes<16>(values);
  return {_mm256_permutevar8x32_epi32(four, _mm256_setr_epi32(0, 0, 1, 1, 2, 2, 3, 3))};
}

// Filters eight elements at a time, for pixels with one or two channels. The taps are collected one
// by one, however far apart they are.
template <int channels, int taps, typename Sums, typename T>
[[gnu::noinline]] void pickEights(const PartColumns& columns, const T* row, float* out) {
  constexpr int pixels = 8 / channels;
  const int64_t tapStep = columns.taps.tapStep;
  for (int64_t group = columns.begin; group < columns.end; group += pixels) {
    const int64_t x = std::min(group, columns.end - pixels);
    alignas(32) T picked[taps][8];
    for (int i = 0; i < 8; ++i) {
      const int64_t pixel = columns.taps.index[x + i / channels];
      const T* const first = row + pixel * channels + i % channels;
      for (int k = 0; k < taps; ++k) picked[k][i] = loadElement(first + k * channels);
    }
    Products<__m256, taps> s;
    for (int k = 0; k < taps; ++k) {
      s.tap[k] = loadEight(picked[k]);
      s.weight[k] = forEachChannel<channels>(columns.taps.weights + k * tapStep + x).floats();
    }
    _mm256_storeu_ps(out + x * channels, Sums::add(s));
  }
}

// Filters eight elements at a time, for pixels with one or two channels and without taps outside
// the source. Returns the first pixel that is left to do.
template <int channels, int taps, typename Sums, typename T>
int64_t filterEights(const PartColumns& columns, const T* row, float* out) {
  constexpr int pixels = 8 / channels;
  const int64_t begin = columns.begin, end = columns.end;
  if (end - begin < pixels) return begin;
  const int32_t* const index = columns.taps.index;
  const float* const weights = columns.taps.weights;
  const int64_t tapStep = columns.taps.tapStep;
  // Which results of a group have the first and the last source pixel. The index can be descending.
  const int64_t near = index[begin] <= index[end - 1] ? 0 : pixels - 1, far = pixels - 1 - near;
  const int64_t lastFrom = std::max(index[begin], index[end - 1]) - (pixels - 1);
  row -= (columns.taps.origin + (taps / 2 - 1)) * channels;
  // The loop below needs at least as many source pixels as a register has room for. In a strong
  // reduction, most pixels that it loads belong to no result: from these factors on, collecting the
  // taps one by one is faster.
  const int64_t distance = std::abs(index[end - 1] - index[begin]);
  const bool isNarrow = lastFrom < std::min(index[begin], index[end - 1]);
  if (isNarrow || distance > (sizeof(T) == 4 ? 7 : 5) * (end - begin)) {
    pickEights<channels, taps, Sums>(columns, row, out);
    return end;
  }
  // For each lane, the distance of its element from the first one of the pixel `from`.
  const auto placesFrom = [=](int64_t x, int64_t from) NUQI_INLINE_LAMBDA {
    const __m256i pixel = _mm256_sub_epi32(
        forEachChannel<channels>(index + x).bits, _mm256_set1_epi32(static_cast<int>(from)));
    if constexpr (channels == 1) return pixel;
    return _mm256_add_epi32(
        _mm256_add_epi32(pixel, pixel), _mm256_setr_epi32(0, 1, 0, 1, 0, 1, 0, 1));
  };
  for (int64_t group = begin; group < end; group += pixels) {
    const int64_t x = std::min(group, end - pixels);
    // Each tap is shuffled out of eight neighbouring elements and, where the image is reduced, out
    // of those that follow.
    int64_t from = std::min<int64_t>(index[x + near], lastFrom);
    __m256i places = placesFrom(x, from);
    Products<__m256, taps> s;
    for (int k = 0; k < taps; ++k) {
      s.tap[k] = _mm256_permutevar8x32_ps(loadEight(row + (from + k) * channels), places);
      s.weight[k] = forEachChannel<channels>(weights + k * tapStep + x).floats();
    }
    while (index[x + far] - from > pixels - 1) {
      from = std::min(from + pixels, lastFrom);
      places = placesFrom(x, from);
      for (int k = 0; k < taps; ++k) {
        const __m256 others =
            _mm256_permutevar8x32_ps(loadEight(row + (from + k) * channels), places);
        s.tap[k] = _mm256_blendv_ps(others, s.tap[k], _mm256_castsi256_ps(places));
      }
    }
    _mm256_storeu_ps(out + x * channels, Sums::add(s));
  }
  return end;
}

// Loads four elements from each of two addresses.
template <typename T>
NUQI_INLINE __m256 loadFours(const T* first, const T* second) {
  constexpr int bytes = 4 * sizeof(T);
  const __m128i a = loadHalf<bytes>(first);
  const __m128i b = loadHalf<bytes>(second);
  const __m256i both = bytes == 16  ? _mm256_set_m128i(b, a)
                       : bytes == 8 ? _mm256_castsi128_si256(_mm_unpacklo_epi64(a, b))
                                    : _mm256_castsi128_si256(_mm_unpacklo_epi32(a, b));
  return lanes::widen<float, T>(both).floats();
}

// Loads one tap of two results with three or four channels. With three channels, the fourth element
// belongs to the next tap. Nothing may be read beyond the last tap, which is therefore loaded from
// one element earlier.
template <int channels, typename T>
NUQI_INLINE __m256 loadPair(const T* first, const T* second, int64_t tap, bool isLast) {
  const int64_t place = tap * channels;
  if (channels == 4 || !isLast) return loadFours(first + place, second + place);
  return _mm256_permute_ps(loadFours(first + place - 1, second + place - 1), 0x39);
}

// Filters two pixels at a time, with three or four channels. Returns the first one that is left to
// do.
template <int channels, int taps, typename Sums, typename T>
int64_t filterPairs(const PartColumns& columns, const T* row, float* out) {
  // With three channels, a pair writes one element beyond its end.
  const int64_t end = std::min(columns.end, channels == 3 ? columns.width - 1 : columns.width);
  row -= (columns.taps.origin + (taps / 2 - 1)) * channels;
  const int32_t* const index = columns.taps.index;
  const float* const weights = columns.taps.weights;
  const int64_t tapStep = columns.taps.tapStep;
  int64_t x = columns.begin;
  for (; x + 2 <= end; x += 2) {
    const T* const first = row + index[x] * int64_t{channels};
    const T* const second = row + index[x + 1] * int64_t{channels};
    Products<__m256, taps> s;
    for (int k = 0; k < taps; ++k) {
      s.tap[k] = loadPair<channels>(first, second, k, k == taps - 1);
      const __m256d both =
          _mm256_set1_pd(loadElement(reinterpret_cast<const double*>(weights + k * tapStep + x)));
      s.weight[k] =
          _mm256_permutevar_ps(_mm256_castpd_ps(both), _mm256_setr_epi32(0, 0, 0, 0, 1, 1, 1, 1));
    }
    const __m256 sum = Sums::add(s);
    _mm_storeu_ps(out + x * channels, _mm256_castps256_ps128(sum));
    _mm_storeu_ps(out + (x + 1) * channels, _mm256_extractf128_ps(sum, 1));
  }
  return x;
}

// Filters a row of T into a row of floats.
template <int channels, int taps, typename Sums, typename T>
void filterRow(const PartColumns& columns, const T* row, float* out) {
  int64_t done;
  if constexpr (channels <= 2) {
    done = filterEights<channels, taps, Sums>(columns, row, out);
  } else {
    done = filterPairs<channels, taps, Sums>(columns, row, out);
  }
  const auto filterPixels = [&](int64_t begin, int64_t end) {
    for (int64_t x = begin; x < end; ++x) {
      filterPixel<channels, taps, false, Sums>(columns, row, x, out);
    }
  };
  filterPixels(0, columns.begin);
  filterPixels(done, columns.width);
  if constexpr (Sums::pixelsInGroup > 1) {
    for (int64_t x = columns.width & -Sums::pixelsInGroup; x < columns.width; ++x) {
      filterPixel<channels, taps, true, Sums>(columns, row, x, out);
    }
  }
}

}  // namespace nuqi::resize
