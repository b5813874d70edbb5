/*
 * Turns pairs of real lines into complex sequences, runs a Fourier transform over these in place,
 * and writes real and imaginary parts back to their two lines. Forward loads the even elements
 * first, transforms, rotates and stores in natural order. The inverse loads in natural order,
 * rotates, transforms and undoes the reordering while storing. Both directions read the one table
 * of rotations built with the plan. The plan also fixes how many pairs of lines go through
 * together, and the code that lays out the work buffer is the code that measures it.
 */
#include "transform/cosine_plan.h"

#include <algorithm>
#include <cmath>

#include "transform/complex_values.h"
#include "transform/unit_root.h"

namespace nuqi {
namespace {

// ---- Lines -------------------------------------------------------------------------------------

// The order of a sequence's elements: as in the line, or as the Fourier transform needs them.
enum class Order {
  Natural,
  EvenFirst
};

// Maps position n of a sequence to a place in the line. For length 5, EvenFirst gives 0, 2, 4, 3,
// 1; n = 3, for example, yields 2 * (5 - 3) - 1 = 3.
template <Order order>
NUQI_INLINE int64_t placeInLine(int64_t n, int64_t length) {
  if (order == Order::Natural) return n;
  return 2 * n < length ? 2 * n : 2 * (length - n) - 1;
}

// Lines of one channel with adjacent floats are processed in blocks of eight floats, unless they
// are short or of odd length. The last block ends with the line, and may overlap the one before.
bool areContiguous(int64_t channels, int64_t distance, int64_t length) {
  // The last block starts at length - 8, so shorter lines cannot be handled. With an odd length it
  // would start at an odd place, and the reordering would take odd elements for even ones.
  return channels == 1 && distance == sizeof(float) && length >= 8 && length % 2 == 0;
}
template <typename RunBlock>
NUQI_INLINE void forBlocks(int64_t length, RunBlock runBlock) {
  // Length 20 gives blocks at 0, 8 and 12, length 16 at 0 and 8. An element in an overlap is
  // written twice with the same value.
  for (int64_t place = 0; place + 8 < length; place += 8) runBlock(place);
  runBlock(length - 8);
}

template <Order order>
void loadContiguous(const LinePair<const float>& lines, NuqComplex32f* pairs, int64_t length) {
  forBlocks(length, [&](int64_t place) NUQI_INLINE_LAMBDA {
    const __m256 re = _mm256_loadu_ps(lines.first + place);
    const __m256 im = _mm256_loadu_ps(lines.second + place);
    if constexpr (order == Order::Natural) {
      storeParts(pairs + place, {re, im});
    } else {
      // The unpacked pairs are 0 1 4 5 and 2 3 6 7, from which interleaving collects 0 2 4 6 and 1
      // 3 5 7. The odd ones fill the sequence from its end: with length 16 and place 0, positions
      // 12 to 15 receive elements 7, 5, 3, 1.
      const __m256 low = _mm256_unpacklo_ps(re, im), high = _mm256_unpackhi_ps(re, im);
      storeComplex(pairs + place / 2, interleaveEven(low, high));
      storeComplex(pairs + length - place / 2 - 4, reverse(interleaveOdd(low, high)));
    }
  });
}

template <Order order>
void storeContiguous(const NuqComplex32f* pairs, const LinePair<float>& lines, int64_t length) {
  forBlocks(length, [&](int64_t place) NUQI_INLINE_LAMBDA {
    EightParts parts;
    if constexpr (order == Order::Natural) {
      parts = loadParts(pairs + place);
    } else {
      const __m256 even = loadComplex(pairs + place / 2);
      const __m256 odd = reverse(loadComplex(pairs + length - place / 2 - 4));
      const __m256 low = interleaveEven(even, odd), high = interleaveOdd(even, odd);
      // Here low holds the pairs 0 1 4 5 and high 2 3 6 7, so shuffling within the 128-bit halves
      // is enough to put all eight in order.
      parts = {_mm256_shuffle_ps(low, high, 0x88), _mm256_shuffle_ps(low, high, 0xDD)};
    }
    // The first line is written last. If both lines are the same, as for a last row without a
    // partner, the real parts are what remains.
    _mm256_storeu_ps(lines.second + place, parts.im);
    _mm256_storeu_ps(lines.first + place, parts.re);
  });
}

// In all other lines, each channel becomes a sequence of its own. The sequences follow each other.
template <int channels, Order order>
void loadStrided(const LinePair<const float>& lines, NuqComplex32f* pairs, int64_t length) {
  // The distance is in bytes and serves as the step, so row(place) is the pixel at that place,
  // whether the line is a row or a column of the image.
  const Image<const float> first = {lines.first, lines.distance};
  const Image<const float> second = {lines.second, lines.distance};
  for (int64_t n = 0; n < length; ++n) {
    const int64_t place = placeInLine<order>(n, length);
    for (int c = 0; c < channels; ++c) {
      pairs[c * length + n] = {
          loadElement(first.row(place) + c), loadElement(second.row(place) + c)};
    }
  }
}

template <int channels, Order order>
void storeStrided(const NuqComplex32f* pairs, const LinePair<float>& lines, int64_t length) {
  const Image<float> first = {lines.first, lines.distance}, second = {lines.second, lines.distance};
  for (int64_t n = 0; n < length; ++n) {
    const int64_t place = placeInLine<order>(n, length);
    for (int c = 0; c < channels; ++c) {
      const NuqComplex32f pair = pairs[c * length + n];
      // Same order as in storeContiguous, for lines that coincide.
      storeElement(second.row(place) + c, pair.im);
      storeElement(first.row(place) + c, pair.re);
    }
  }
}

template <Order order>
void load(const LinePair<const float>& lines, int64_t channels, NuqComplex32f* pairs,
          int64_t length) {
  constexpr decltype(&loadStrided<1, order>) loads[] = {
      loadStrided<1, order>, loadStrided<2, order>, loadStrided<3, order>, loadStrided<4, order>};
  // Source and destination can have different distances, so load and store each decide for
  // themselves. This works because both kinds of routine use the same order of pairs. The table
  // limits channels to 1 to 4.
  const bool isSimple = areContiguous(channels, lines.distance, length);
  (isSimple ? loadContiguous<order> : loads[channels - 1])(lines, pairs, length);
}

template <Order order>
void store(const NuqComplex32f* pairs, const LinePair<float>& lines, int64_t channels,
           int64_t length) {
  constexpr decltype(&storeStrided<1, order>) stores[] = {
      storeStrided<1, order>, storeStrided<2, order>, storeStrided<3, order>,
      storeStrided<4, order>};
  const bool isSimple = areContiguous(channels, lines.distance, length);
  (isSimple ? storeContiguous<order> : stores[channels - 1])(pairs, lines, length);
}

// ---- Frequencies -------------------------------------------------------------------------------

// Converts the outputs k and length - k of the Fourier transform, a and b, into those of the cosine
// transform, or back. Both directions use the same factors.
template <Fourier::Direction direction>
NUQI_INLINE void rotate(__m256 rotations, __m256& a, __m256& b) {
  // The inverse branch is the conjugate transpose of the forward one. One after the other, they
  // multiply by 2 * (cosine * cosine + sine * sine), which is 1 / length with the scale in the
  // table. That cancels the factor of length from an unscaled Fourier transform and its inverse.
  const __m256 cosine = _mm256_moveldup_ps(rotations), sine = _mm256_movehdup_ps(rotations);
  if constexpr (direction == Fourier::Forward) {
    const __m256 sum = a + b, difference = conjugate(exchangeParts(a - b));  // times -i
    a = cosine * sum + sine * difference;
    b = sine * sum - cosine * difference;
  } else {
    const __m256 sum = cosine * a + sine * b;
    const __m256 difference = exchangeParts(conjugate(sine * a - cosine * b));  // times i
    a = sum + difference;
    b = sum - difference;
  }
}

template <Fourier::Direction direction>
void rotateAll(const NuqComplex32f* rotations, NuqComplex32f* pairs, int64_t length) {
  const auto one = [](NuqComplex32f pair) NUQI_INLINE_LAMBDA {
    return _mm256_setr_ps(pair.re, pair.im, 0, 0, 0, 0, 0, 0);
  };
  // Output 0 has no partner: its mirror would be at index length, past the end of the sequence.
  pairs[0] = {pairs[0].re * rotations[0].re, pairs[0].im * rotations[0].re};
  int64_t k = 1;
  // The bound keeps k + 3 below the middle, so that the two blocks cannot overlap. For length 16,
  // k = 1 handles 1 to 4 with 15 to 12, and the loop below does 5 to 8.
  for (; 2 * (k + 3) < length; k += 4) {
    __m256 a = loadComplex(pairs + k), b = reverse(loadComplex(pairs + length - k - 3));
    rotate<direction>(loadComplex(rotations + k), a, b);
    storeComplex(pairs + k, a);
    storeComplex(pairs + length - k - 3, reverse(b));
  }
  for (; 2 * k <= length; ++k) {
    __m256 a = one(pairs[k]), b = one(pairs[length - k]);
    rotate<direction>(one(rotations[k]), a, b);
    // For an even length, the last k is its own mirror, and the value of a, written second, stays.
    pairs[length - k] = {b[0], b[1]};
    pairs[k] = {a[0], a[1]};
  }
}

// Pairs of sequences, and the work buffer for their transform.
struct CosineWork {
  NuqComplex32f* pairs;
  void* rest;

  // Members are initialized in the order of their declaration, so the pairs come first in the
  // buffer, both when measuring and when running.
  CosineWork(BufferAreas& areas, const FourierPlan& fourier, int64_t count)
      : pairs(areas.take<NuqComplex32f>(count * fourier.length, 64)),
        rest(areas.take<char>(fourier.rowWork, 64)) {}
};

// For longer sequences, the caller's buffer is used.
constexpr int64_t longestWithoutWork = 64;

}  // namespace

int64_t CosinePlan::workOf(int64_t pairs) const {
  BufferAreas areas;
  // Short sequences use the stack and count as 0 bytes, which lets the constructor settle on 4
  // pairs for them.
  if (fourier.length > longestWithoutWork) CosineWork(areas, fourier, pairs);
  return areas.bytes().value();
}

CosinePlan::CosinePlan(BufferAreas& areas, int64_t length, void* scratch, int64_t workBytes)
    : fourier(areas, length, scratch), pairsAtOnce(1) {
  auto* const table = areas.take<NuqComplex32f>(length / 2 + 1);
  rotations = table;
  if (table == nullptr) return;
  while (pairsAtOnce < 4 && workOf(pairsAtOnce + 1) <= workBytes) ++pairsAtOnce;
  // Separating the two real sequences takes a factor of 1/2, which is included here: sqrt(2 /
  // length) / 2 = 1 / sqrt(2 * length). Entry 0 needs 1 / sqrt(length). For length 8, these are
  // 0.25 and about 0.354.
  const double scale = 1 / std::sqrt(2.0 * static_cast<double>(length));
  // Root k of 4 * length has the angle 2 pi k / (4 length), which is the required pi k / (2
  // length).
  const UnitRoots roots(4 * length);
  for (int64_t k = 1; 2 * k <= length; ++k) {
    const UnitRoot root = roots[k];
    table[k] = {static_cast<float>(scale * root.re), static_cast<float>(scale * root.im)};
  }
  table[0] = {static_cast<float>(1 / std::sqrt(static_cast<double>(length))), 0};
}

void transformCosineLines(const CosinePlan& plan, Fourier::Direction direction,
                          LinePair<const float> src, LinePair<float> dst, int64_t channels,
                          void* work) {
  const int64_t length = plan.fourier.length;
  alignas(64) char stackWork[5120];  // enough for 4 sequences with a large prime length
  BufferAreas areas(length <= longestWithoutWork ? stackWork : work, 64);
  const auto [pairs, rest] = CosineWork(areas, plan.fourier, plan.pairsAtOnce);
  const bool isForward = direction == Fourier::Forward;
  for (int64_t count; channels > 0; channels -= count) {
    // A batch is loaded completely before any of it is stored, so the destination can be the
    // source.
    count = std::min(channels, plan.pairsAtOnce);
    (isForward ? load<Order::EvenFirst> : load<Order::Natural>)(src, count, pairs, length);
    const Image<NuqComplex32f> sequences = {pairs, 8 * length};
    for (int64_t c = 0; c < count && !isForward; ++c) {
      rotateAll<Fourier::Inverse>(plan.rotations, sequences.row(c), length);
    }
    transformRows(plan.fourier, {direction, 1}, {pairs, sequences.step}, sequences, count, rest);
    for (int64_t c = 0; c < count && isForward; ++c) {
      rotateAll<Fourier::Forward>(plan.rotations, sequences.row(c), length);
    }
    (isForward ? store<Order::Natural> : store<Order::EvenFirst>)(pairs, dst, count, length);
    src.first += count, src.second += count;
    dst.first += count, dst.second += count;
  }
}

}  // namespace nuqi
