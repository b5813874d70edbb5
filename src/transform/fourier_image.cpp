/*
 * Transforms complex images and real ones, with real spectra packed into as many floats as the
 * image has. Two real lines at a time become the real and imaginary parts of one complex sequence,
 * so that a single complex transform serves both, and the symmetry of real spectra separates or
 * joins them. A forward transform runs along the rows and then down the columns. The inverse of a
 * real image goes the other way round, since its row step expects the packed rows that the column
 * step leaves. The steps share one work buffer, one after the other, so its size is the largest
 * need and not the sum.
 */
#include "transform/fourier_image.h"

#include <algorithm>
#include <cstring>

#include "core/register.h"
#include "transform/complex_values.h"
#include "transform/line_pair.h"

namespace nuqi {
namespace {

// ---- Real sequences ----------------------------------------------------------------------------

// Access to eight consecutive floats of a line, which are adjacent in memory or `distance` bytes
// apart.
struct Contiguous {
  NUQI_INLINE __m256 load(const float* line, int64_t n) const { return _mm256_loadu_ps(line + n); }
  NUQI_INLINE void store(float* line, int64_t n, __m256 values) const {
    _mm256_storeu_ps(line + n, values);
  }
};
// The distance is in bytes: the size of a pixel along a row, or the step of the image down a
// column.
struct Strided {
  int64_t distance;

  NUQI_INLINE __m256 load(const float* line, int64_t n) const {
    const Image<const float> floats = {Image<const float>{line, distance}.row(n), distance};
    const auto at = [=](int i) NUQI_INLINE_LAMBDA { return loadElement(floats.row(i)); };
    return _mm256_setr_ps(at(0), at(1), at(2), at(3), at(4), at(5), at(6), at(7));
  }
  NUQI_INLINE void store(float* line, int64_t n, __m256 values) const {
    const Image<float> floats = {Image<float>{line, distance}.row(n), distance};
    for (int i = 0; i < 8; ++i) storeElement(floats.row(i), values[i]);
  }
};

// Processes a range of a line in blocks of `size` elements. The last block ends with the range, and
// may overlap the one before. Ranges shorter than a block are processed element by element.
template <int size, typename RunBlock, typename RunSingle>
NUQI_INLINE void forRange(int64_t distance, int64_t first, int64_t end, RunBlock runBlock,
                          RunSingle runSingle) {
  // With a size of 8, the range from 0 to 20 runs blocks at 0, 8 and 12. Elements 12 to 15 are
  // computed twice, which is harmless only because the callers read from one buffer and write to
  // another.
  const auto runBlocks = [&](auto access) {
    for (int64_t n = first; n + size < end; n += size) runBlock(access, n);
    runBlock(access, end - size);
  };
  if (end - first < size) {
    for (; first < end; ++first) runSingle(first);
  } else if (distance == sizeof(float)) {
    runBlocks(Contiguous());
  } else {
    runBlocks(Strided{distance});
  }
}

// The first line becomes the real parts and the second the imaginary parts.
void interleave(const LinePair<const float>& lines, NuqComplex32f* pairs, int64_t length) {
  forRange<8>(
      lines.distance, 0, length,
      [&](const auto& access, int64_t n) NUQI_INLINE_LAMBDA {
        storeParts(pairs + n, {access.load(lines.first, n), access.load(lines.second, n)});
      },
      [&](int64_t n) { pairs[n] = lines[n]; });
}

void separate(const NuqComplex32f* pairs, const LinePair<float>& lines, int64_t length) {
  forRange<8>(
      lines.distance, 0, length,
      [&](const auto& access, int64_t n) NUQI_INLINE_LAMBDA {
        const EightParts parts = loadParts(pairs + n);
        // Both lines can be the same memory, as for the last of an odd number of rows. In blocks,
        // the store to the first line comes last, so the real parts are what remains.
        access.store(lines.second, n, parts.im);
        access.store(lines.first, n, parts.re);
      },
      [&](int64_t n) { lines.set(n, pairs[n].re, pairs[n].im); });
}

// Computes the packed spectra of both lines from the spectrum of their complex sequence. That has
// half the scale, since each result is the sum or the difference of two of its values.
void separateSpectra(const NuqComplex32f* spectrum, const LinePair<float>& lines, int64_t length) {
  // Elements 0 and length / 2 are their own mirror images. Their real part belongs to the first
  // line alone and their imaginary part to the second, so they are doubled instead of added to a
  // partner. For lines of four ones and four threes at scale 1, spectrum[0] is (2, 6) at half the
  // scale, which gives 4 and 12.
  lines.set(0, 2 * spectrum[0].re, 2 * spectrum[0].im);
  if (length % 2 == 0) {
    lines.set(length - 1, 2 * spectrum[length / 2].re, 2 * spectrum[length / 2].im);
  }
  // The range counts complex values, so a block of four fills eight floats of each line. Value k
  // goes to the places 2k - 1 and 2k, after the real element 0.
  forRange<4>(
      lines.distance, 1, pairsOf(length) + 1,
      [&](const auto& access, int64_t k) NUQI_INLINE_LAMBDA {
        const __m256 value = loadComplex(spectrum + k);
        // The partners of k to k + 3 are length - k down to length - k - 3, hence the reversal.
        // For length 16 and k = 1, elements 12 to 15 are loaded and come out as 15, 14, 13, 12.
        const __m256 mirrored = reverse(loadComplex(spectrum + length - k - 3));
        access.store(lines.second, 2 * k - 1, exchangeParts(mirrored - conjugate(value)));
        access.store(lines.first, 2 * k - 1, value + conjugate(mirrored));
      },
      [&](int64_t k) {
        const NuqComplex32f value = spectrum[k], mirrored = spectrum[length - k];
        lines.set(2 * k - 1, value.re + mirrored.re, mirrored.im + value.im);
        lines.set(2 * k, value.im - mirrored.im, mirrored.re - value.re);
      });
}

// The reverse of separateSpectra: with the line spectra A and B, value k is A + iB and value
// length - k is conj(A) + i conj(B). Nothing is doubled or halved here, so the inverse transform
// keeps its full scale.
void joinSpectra(const LinePair<const float>& lines, NuqComplex32f* spectrum, int64_t length) {
  spectrum[0] = lines[0];
  if (length % 2 == 0) spectrum[length / 2] = lines[length - 1];
  forRange<4>(
      lines.distance, 1, pairsOf(length) + 1,
      [&](const auto& access, int64_t k) NUQI_INLINE_LAMBDA {
        const __m256 a = access.load(lines.first, 2 * k - 1);
        // With the parts of B exchanged, the alternating subtraction and addition gives (A.re -
        // B.im, A.im + B.re), which is A + iB.
        const __m256 b = exchangeParts(access.load(lines.second, 2 * k - 1));
        storeComplex(spectrum + k, _mm256_addsub_ps(a, b));
        storeComplex(spectrum + length - k - 3, reverse(conjugate(a) + b));
      },
      [&](int64_t k) {
        const NuqComplex32f re = lines[2 * k - 1], im = lines[2 * k];
        spectrum[k] = {re.re - im.im, im.re + re.im};
        spectrum[length - k] = {re.re + im.im, re.im - im.re};
      });
}

// Sizing and use of the work buffer must both ask this: for such plans no bytes are counted, and
// transformRealLines doesn't touch the caller's buffer.
bool usesStackWork(const FourierPlan& plan) {
  return plan.factors.exists() && !plan.factors.needsWork();
}

// Pairs of lines as complex sequences, and the work buffer for their transform.
struct LinesWork {
  NuqComplex32f* pairs;
  void* rest;

  // The same constructor measures the areas in workOfRealImage and divides the buffer in
  // transformRealLines, so both agree on sizes and order.
  LinesWork(BufferAreas& areas, const FourierPlan& plan, int64_t count)
      : pairs(areas.take<NuqComplex32f>(count * plan.length, 64)),
        rest(areas.take<char>(plan.rowsWork(count), 64)) {}
};

// linesOf(image, i) returns the i-th of `count` pairs of lines. All are read before any is written.
template <typename LinesOf>
void transformRealLines(const FourierPlan& plan, const Fourier& transform, int64_t count,
                        Image<const float> src, Image<float> dst, LinesOf linesOf, void* work) {
  const int64_t length = plan.length;
  if (length == 1) {
    for (int64_t i = 0; i < count; ++i) {
      const NuqComplex32f values = linesOf(src, i)[0];
      linesOf(dst, i).set(0, values.re, values.im);
    }
    return;
  }
  // Room for eight pairs of 128 elements at 8 bytes each. Callers with a short plan must therefore
  // pass a count of at most 8.
  alignas(64) char stackWork[64 * FactorPlan::longestWithoutWork];
  BufferAreas areas(usesStackWork(plan) ? stackWork : work, 64);
  const auto [pairs, rest] = LinesWork(areas, plan, count);
  const Image<NuqComplex32f> rows = {pairs, 8 * length};
  const bool isForward = transform.direction == Fourier::Forward;
  for (int64_t i = 0; i < count; ++i) {
    (isForward ? interleave : joinSpectra)(linesOf(src, i), rows.row(i), length);
  }
  // Halving the scale here makes up for the sums of two values in separateSpectra.
  const float scale = isForward ? transform.scale / 2 : transform.scale;
  transformRows(plan, {transform.direction, scale}, {pairs, rows.step}, rows, count, rest);
  for (int64_t i = 0; i < count; ++i) {
    (isForward ? separateSpectra : separate)(rows.row(i), linesOf(dst, i), length);
  }
}

// ---- Real images -------------------------------------------------------------------------------

// How many pairs of rows are transformed at once: as many as fit into the work buffer, but no more
// than about 1000 elements, which stay in the cache.
int64_t pairsAtOnce(const FourierSpec& spec) {
  const int64_t width = spec.rows.length, height = spec.columns.length;
  if (usesStackWork(spec.rows)) return 8;
  if (!spec.rows.factors.exists()) return 1;
  // A pair takes 8 bytes per element of width, and a column buffer of 64 bytes per element of
  // height holds 8 * height / width of them. Two are subtracted for the row transform's own work
  // and alignment. A 256 x 256 image gives min(6, 4) = 4 pairs; for wide images the first term can
  // be negative, and the clamp makes it 1.
  return std::clamp<int64_t>(std::min(8 * height / width - 2, 1024 / width), 1, 8);
}

// Transforms the rows in the range. Every two rows form a complex sequence, channel by channel.
void transformRealRows(const FourierSpec& spec, Fourier::Direction direction, Layout layout,
                       Image<const float> src, Image<float> dst, RowRange range, void* work) {
  const int64_t distance = 4 * elementsOf(layout), pairs = pairsAtOnce(spec);
  for (int64_t y = range.first; y < range.end; y += 2 * pairs) {
    // Rounds up, so that a single row left over still forms a pair, with itself. Rows 0 to 4 give
    // the pairs (0, 1), (2, 3) and (4, 4).
    const int64_t count = std::min(pairs, (range.end - y + 1) / 2);
    for (int64_t c = 0; c < processedChannels(layout); ++c) {
      const auto linesOf = [&]<typename T>(Image<T> image, int64_t i) -> LinePair<T> {
        const int64_t first = y + 2 * i, second = std::min(first + 1, range.end - 1);
        return {image.row(first) + c, image.row(second) + c, distance};
      };
      transformRealLines(spec.rows, spec.forRows(direction), count, src, dst, linesOf, work);
    }
  }
}

// Transforms the columns of a spectrum whose rows are packed: column 0 is real and, if the width is
// even, so is the last column. The others are pairs of real and imaginary parts.
void transformRealColumns(const FourierPlan& plan, const Fourier& transform, Layout layout,
                          Image<const float> src, Image<float> dst, int64_t width, void* work) {
  const int64_t stride = elementsOf(layout), channels = processedChannels(layout);
  for (int64_t c = 0; c < channels; ++c) {
    const auto linesOf = [&]<typename T>(Image<T> image, int64_t i) -> LinePair<T> {
      T* const line = image.pixels + c + i * (width - 1) * stride;
      return {line, line, image.step};
    };
    // An odd width has only column 0 as a real column; an even one also has the last.
    transformRealLines(plan, transform, 2 - width % 2, src, dst, linesOf, work);
  }
  // Skips the real column 0. With a width of 8, the pairs are columns 1 and 2, 3 and 4, 5 and 6.
  // They don't overlap the real columns written above, so this also works in place.
  transformColumns(
      plan, transform, {reinterpret_cast<const NuqComplex32f*>(src.pixels + stride), src.step},
      {reinterpret_cast<NuqComplex32f*>(dst.pixels + stride), dst.step},
      {pairsOf(width) * channels, channels, stride}, work);
}

Image<const float> asConst(Image<float> image) {
  return {image.pixels, image.step};
}

}  // namespace

int64_t workOfComplexImage(const FourierSpec& spec) {
  const int64_t height = spec.columns.length;
  return std::max(spec.rows.rowsWork(height), height == 1 ? 0 : spec.columns.columnsWork());
}

int64_t workOfRealImage(const FourierSpec& spec) {
  const auto workOfLines = [](const FourierPlan& plan, int64_t count) {
    BufferAreas areas;
    if (!usesStackWork(plan)) LinesWork(areas, plan, count);
    return areas.bytes().value();
  };
  // The count must be the one that transformRealRows uses, or its areas would not fit.
  const int64_t rows = workOfLines(spec.rows, pairsAtOnce(spec));
  if (spec.columns.length == 1) return rows;
  return std::max({rows, workOfLines(spec.columns, 2), spec.columns.columnsWork()});
}

void transformImage(const FourierSpec& spec, Fourier::Direction direction,
                    Image<const NuqComplex32f> src, Image<NuqComplex32f> dst, void* work) {
  const int64_t width = spec.rows.length, height = spec.columns.length;
  if (transformImageByFactors(spec.rows.factors, spec.forRows(direction), spec.columns.factors,
                              spec.forColumns(direction), src, dst, work)) {
    return;
  }
  // Reached only if the combined transform declined, in which case src and dst are still
  // untouched.
  transformRows(spec.rows, spec.forRows(direction), src, dst, height, work);
  if (height == 1) return;
  transformColumns(
      spec.columns, spec.forColumns(direction), {dst.pixels, dst.step}, dst, {width}, work);
}

void transformRealImage(const FourierSpec& spec, Layout layout, Image<const float> src,
                        RowRange range, Image<float> dst, void* work) {
  const int64_t width = spec.rows.length, height = spec.columns.length;
  transformRealRows(spec, Fourier::Forward, layout, src, dst, range, work);
  if (height == 1) return;
  // Rows outside the range count as zeros, and so do their spectra. They must be cleared before
  // the column step, which reads the full height.
  for (int64_t y = 0; y < height; ++y) {
    if (y < range.first || y >= range.end) {
      std::memset(dst.row(y), 0, 4 * width * elementsOf(layout));
    }
  }
  transformRealColumns(
      spec.columns, spec.forColumns(Fourier::Forward), layout, asConst(dst), dst, width, work);
}

void invertRealImage(const FourierSpec& spec, Layout layout, Image<const float> src, RowRange range,
                     Image<float> dst, void* work) {
  const int64_t width = spec.rows.length;
  if (spec.columns.length > 1) {
    transformRealColumns(
        spec.columns, spec.forColumns(Fourier::Inverse), layout, src, dst, width, work);
    // The row step must continue from the column results. With a single row there are none, and it
    // reads the source directly.
    src = asConst(dst);
  }
  // Only rows in the range become image rows. If there was a column step, the other rows of dst
  // still hold its intermediate values.
  transformRealRows(spec, Fourier::Inverse, layout, src, dst, range, work);
}

}  // namespace nuqi
