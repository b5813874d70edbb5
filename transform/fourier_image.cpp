/*
 * Transforms complex and real images, rows and columns in turn. Two real lines travel as the real
 * and imaginary parts of one complex sequence; its spectrum is taken apart into two packed
 * spectra, or put together from them for the inverse. A packed spectrum has one real number, then
 * pairs, then another real number if the length is even. Real images go through the rows first
 * when transformed and through the columns first when inverted, and the second step works in place
 * in the destination.
 */
#include "transform/fourier_image.h"

#include <algorithm>
#include <cstring>

#include "core/register.h"
#include "transform/pairs.h"
#include "transform/two_lines.h"

namespace nuqi {
namespace {

// ---- Real sequences ----------------------------------------------------------------------------

// Eight successive floats of a line that has them side by side, or not.
struct Neighbours {
  NUQI_INLINE __m256 load(const float* line, int64_t n) const { return _mm256_loadu_ps(line + n); }
  NUQI_INLINE void store(float* line, int64_t n, __m256 values) const {
    _mm256_storeu_ps(line + n, values);
  }
};
struct Apart {
  // Counted in bytes: forRange compares it with sizeof(float) to choose between the two ways of
  // access.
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

// Runs blocks of a size over a range of lines, the last one where it just fits. Of fewer numbers,
// each is run alone.
template <int size, typename RunBlock, typename RunAlone>
NUQI_INLINE void forRange(int64_t distance, int64_t first, int64_t end, RunBlock runBlock,
                          RunAlone runAlone) {
  const auto runBlocks = [&](auto access) {
    // The last block is left to the call below, which ends exactly at the end and may overlap the
    // one before: from 0 to 20 in eights, blocks start at 0, 8 and 12. Numbers 12 to 15 are done
    // twice, so a block mustn't overwrite what it reads.
    for (int64_t n = first; n + size < end; n += size) runBlock(access, n);
    runBlock(access, end - size);
  };
  if (end - first < size) {
    for (; first < end; ++first) runAlone(first);
  } else if (distance == sizeof(float)) {
    runBlocks(Neighbours());
  } else {
    runBlocks(Apart{distance});
  }
}

void interleave(const TwoLines<const float>& lines, NuqComplex32f* pairs, int64_t length) {
  forRange<8>(
      lines.distance, 0, length,
      [&](const auto& access, int64_t n) NUQI_INLINE_LAMBDA {
        storeParts(pairs + n, {access.load(lines.first, n), access.load(lines.second, n)});
      },
      [&](int64_t n) { pairs[n] = lines[n]; });
}

void separate(const NuqComplex32f* pairs, const TwoLines<float>& lines, int64_t length) {
  forRange<8>(
      lines.distance, 0, length,
      [&](const auto& access, int64_t n) NUQI_INLINE_LAMBDA {
        const EightParts parts = loadParts(pairs + n);
        // Where both lines are the same one, the real parts are stored last and stay.
        access.store(lines.second, n, parts.im);
        access.store(lines.first, n, parts.re);
      },
      [&](int64_t n) { lines.set(n, pairs[n].re, pairs[n].im); });
}

// The pairs of a packed spectrum, after its first number.
int64_t pairsOf(int64_t length) {
  return (length - 1) / 2;
}

// The packed spectra of both lines, out of the spectrum of their complex sequence.
void separateSpectra(const NuqComplex32f* sum, const TwoLines<float>& lines, int64_t length) {
  // Number 0 is its own mirror image, so each of its parts already belongs to one line.
  // transformRealLines halves the scale to suit the sums of two numbers further down, and the 2
  // makes up for that here. The middle number of an even length is the same case.
  lines.set(0, 2 * sum[0].re, 2 * sum[0].im);
  if (length % 2 == 0) lines.set(length - 1, 2 * sum[length / 2].re, 2 * sum[length / 2].im);
  forRange<4>(
      lines.distance, 1, pairsOf(length) + 1,
      [&](const auto& access, int64_t k) NUQI_INLINE_LAMBDA {
        const __m256 value = loadPairs(sum + k);
        // Reversed, so that number k + j meets number length - k - j. With length 9 and k = 1,
        // numbers 1 to 4 meet 8 to 5.
        const __m256 mirrored = reverse(loadPairs(sum + length - k - 3));
        access.store(lines.second, 2 * k - 1, exchangeParts(mirrored - conjugate(value)));
        access.store(lines.first, 2 * k - 1, value + conjugate(mirrored));
      },
      [&](int64_t k) {
        // The first line gets value plus the conjugate of mirrored, the second their difference
        // divided by i. With value 3 + 5i and mirrored 1 + 2i, these are 4 + 3i and 7 - 2i.
        const NuqComplex32f value = sum[k], mirrored = sum[length - k];
        lines.set(2 * k - 1, value.re + mirrored.re, mirrored.im + value.im);
        lines.set(2 * k, value.im - mirrored.im, mirrored.re - value.re);
      });
}

void joinSpectra(const TwoLines<const float>& lines, NuqComplex32f* sum, int64_t length) {
  sum[0] = lines[0];
  if (length % 2 == 0) sum[length / 2] = lines[length - 1];
  forRange<4>(
      lines.distance, 1, pairsOf(length) + 1,
      [&](const auto& access, int64_t k) NUQI_INLINE_LAMBDA {
        const __m256 a = access.load(lines.first, 2 * k - 1);
        const __m256 b = exchangeParts(access.load(lines.second, 2 * k - 1));
        // The parts of b are exchanged, so subtracting in the real places and adding in the
        // imaginary ones gives the first spectrum plus i times the second.
        storePairs(sum + k, _mm256_addsub_ps(a, b));
        storePairs(sum + length - k - 3, reverse(conjugate(a) + b));
      },
      [&](int64_t k) {
        const NuqComplex32f re = lines[2 * k - 1], im = lines[2 * k];
        sum[k] = {re.re - im.im, im.re + re.im};
        sum[length - k] = {re.re + im.im, re.im - im.re};
      });
}

void transformRealLines(const FourierPlan& plan, const Fourier& transform,
                        const TwoLines<const float>& src, const TwoLines<float>& dst, void* work) {
  if (plan.length == 1) {
    const NuqComplex32f values = src[0];
    dst.set(0, values.re, values.im);
    return;
  }
  BufferAreas areas(work, 64);
  auto* const pairs = areas.take<NuqComplex32f>(plan.length, 64);
  void* const rest = areas.take<char>(0, 64);
  if (transform.direction == Fourier::Forward) {
    // Both lines are read in full before dst is written, so dst may be the source.
    interleave(src, pairs, plan.length);
    transformRow(plan, {Fourier::Forward, transform.scale / 2}, pairs, pairs, rest);
    separateSpectra(pairs, dst, plan.length);
  } else {
    joinSpectra(src, pairs, plan.length);
    transformRow(plan, transform, pairs, pairs, rest);
    separate(pairs, dst, plan.length);
  }
}

// ---- Real images -------------------------------------------------------------------------------

// Two rows at a time, channel by channel.
void transformRealRows(const FourierPlan& plan, const Fourier& transform, Layout layout,
                       Image<const float> src, Image<float> dst, RowRange range, void* work) {
  const int64_t distance = 4 * elementsOf(layout);
  for (int64_t y = range.first; y < range.end; y += 2) {
    // With an odd number of rows the last one is paired with itself: in a range from 0 to 5, row 4
    // is both lines.
    const int64_t next = std::min(y + 1, range.end - 1);
    for (int64_t c = 0; c < processedChannels(layout); ++c) {
      transformRealLines(plan, transform, {src.row(y) + c, src.row(next) + c, distance},
                         {dst.row(y) + c, dst.row(next) + c, distance}, work);
    }
  }
}

// Of a row's packed spectrum, the first number and, with an even width, the last one are real; the
// others are pairs.
void transformRealColumns(const FourierPlan& plan, const Fourier& transform, Layout layout,
                          Image<const float> src, Image<float> dst, int64_t width, void* work) {
  const int64_t stride = elementsOf(layout), channels = processedChannels(layout);
  const auto transformReal = [&](int64_t x) {
    for (int64_t i = x * stride; i < x * stride + channels; ++i) {
      // A single column is passed as both lines, so both results go to the same place.
      transformRealLines(plan, transform, {src.pixels + i, src.pixels + i, src.step},
                         {dst.pixels + i, dst.pixels + i, dst.step}, work);
    }
  };
  transformReal(0);
  if (width % 2 == 0) transformReal(width - 1);
  // The pairs start one pixel in, behind the first real column. A width of 8 has 3 pairs in
  // columns 1 to 6, between the real columns 0 and 7, and each channel adds its own pairs to the
  // count.
  transformColumns(plan, transform,
                   {reinterpret_cast<const NuqComplex32f*>(src.pixels + stride), src.step},
                   {reinterpret_cast<NuqComplex32f*>(dst.pixels + stride), dst.step},
                   {pairsOf(width) * channels, channels, stride}, work);
}

Image<const float> asConst(Image<float> image) {
  return {image.pixels, image.step};
}

}  // namespace

void transformImage(const FourierSpec& spec, Fourier::Direction direction,
                    Image<const NuqComplex32f> src, Image<NuqComplex32f> dst, void* work) {
  const int64_t width = spec.rows.length, height = spec.columns.length;
  for (int64_t y = 0; y < height; ++y) {
    transformRow(spec.rows, spec.forRows(direction), src.row(y), dst.row(y), work);
  }
  if (height == 1) return;
  transformColumns(spec.columns, spec.forColumns(direction), {dst.pixels, dst.step}, dst, {width},
                   work);
}

void transformRealImage(const FourierSpec& spec, Layout layout, Image<const float> src,
                        RowRange range, Image<float> dst, void* work) {
  const int64_t width = spec.rows.length, height = spec.columns.length;
  transformRealRows(spec.rows, spec.forRows(Fourier::Forward), layout, src, dst, range, work);
  if (height == 1) return;
  for (int64_t y = 0; y < height; ++y) {
    // Rows outside the range count as zero, and the spectrum of zeros is zero, so they need no
    // transform. They still have to be cleared, since the columns read them.
    if (y < range.first || y >= range.end) {
      std::memset(dst.row(y), 0, 4 * width * elementsOf(layout));
    }
  }
  transformRealColumns(spec.columns, spec.forColumns(Fourier::Forward), layout, asConst(dst), dst,
                       width, work);
}

void invertRealImage(const FourierSpec& spec, Layout layout, Image<const float> src, RowRange range,
                     Image<float> dst, void* work) {
  const int64_t width = spec.rows.length;
  if (spec.columns.length > 1) {
    transformRealColumns(spec.columns, spec.forColumns(Fourier::Inverse), layout, src, dst, width,
                         work);
    // From here the rows are read from the result of the columns. Only those of the range are
    // finished; the others keep what the column step left in them.
    src = asConst(dst);
  }
  transformRealRows(spec.rows, spec.forRows(Fourier::Inverse), layout, src, dst, range, work);
}

}  // namespace nuqi
