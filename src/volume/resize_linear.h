// Linear resizes of volumes: in integers for 8u, in floats for other types.
#pragma once

#include "resize/byte_gather.h"
#include "volume/resize.h"

namespace nuqi::resize3d {

using LinearFloatMemory = Memory<2, float, float, 1>;
using LinearByteMemory = Memory<2, int16_t, int16_t, 1>;

// What both share.
template <typename Memory>
struct Linear : Memory {
  // Source voxels read along each axis for one result.
  static constexpr int taps = 2;
  // Results before the first plane or after the last one are taken from that plane alone.
  static constexpr bool copiesEdgePlanes = true;

  // Weigh is called with the fraction and a pointer through which it stores the weight, so each
  // derived class chooses its own number format for weights.
  template <typename Weigh>
  Linear(const Mapping& mapX, const Mapping& mapY, const Mapping& mapZ, BufferAreas& areas,
         Weigh weigh)
      : Memory({mapX.count, mapY.count, mapZ.count}, areas) {
    // Memory is a dependent base here, so fillAxes is found only through this->.
    this->fillAxes(mapX, mapY, mapZ, weigh);
  }

 protected:
  // Results at the faces are interpolated along one axis only: those in the top and bottom rows,
  // corners included, along x, the others along y.
  template <typename T, typename Between>
  auto atEdge(Image<const T> src, int64_t column, int64_t row, Between between) const {
    const auto &x = this->x, &y = this->y;
    if (!y.isInner(row)) {
      const T* const line = src.row(y.tap(row, 0));
      return between(loadElement(line + x.tap(column, 0)), loadElement(line + x.tap(column, 1)),
                     x.weights[column]);
    }
    // The weight along x is ignored from here on. A column passed with an inner row must therefore
    // lie on the left or right face, or its result would be wrong.
    const int64_t edge = x.tap(column, 0);
    return between(loadElement(src.row(y.index[row]) + edge),
                   loadElement(src.row(y.index[row] + 1) + edge), y.weights[row]);
  }
};

// The methods differ in which products are fused and in which term is rounded first. That decides
// the last bits of results, so formulas that are equal on paper can't be exchanged.
template <typename T>
class LinearFloats : public Linear<LinearFloatMemory> {
 public:
  LinearFloats(const Mapping& mapX, const Mapping& mapY, const Mapping& mapZ, BufferAreas& areas)
      : Linear(mapX, mapY, mapZ, areas,
               [](double fraction, float* weight) { *weight = static_cast<float>(fraction); }) {}

  template <typename Out>
  Out edge(Image<const T> src, int64_t column, int64_t row) const {
    const float value = atEdge(src, column, row, [](float a, float b, float weight) {
      return std::fma(b - a, weight, a);
    });
    return roundHalfUp<Out>(value);
  }

  void resampleRow(const T* src, int64_t first, int64_t count, float* dst) const {
    // For types other than float, the last one to three results of a row are computed with two
    // roundings instead of one. With a count of 10, groups is 8, and results 8 and 9 take the
    // unfused form.
    const int64_t groups = std::is_same_v<T, float> ? count : count & -4;
    for (int64_t i = 0; i < count; ++i) {
      const T* const pair = src + x.index[first + i];
      const float a = loadElement(pair), difference = loadElement(pair + 1) - a;
      const float weight = x.weights[first + i];
      dst[i] = i < groups ? std::fma(difference, weight, a) : a + difference * weight;
    }
  }

  template <typename Out>
  void blendRows(const float* const* rows, int64_t row, int64_t count, Out* dst) const {
    const __m256 weight = _mm256_set1_ps(y.weights[row]);
    // Float output takes the weighted sum of both rows, other types start from the difference of
    // the rows. The two can round differently.
    if constexpr (std::is_same_v<Out, float>) {
      blendSums(rows, weight, count, dst);
    } else {
      resize3d::blendRows(
          dst, count,
          [=](Register<float> a, Register<float> b) NUQI_INLINE_LAMBDA {
            return toRegister(fma(b.floats() - a.floats(), weight, a.floats()));
          },
          [=](Register<float> a, Register<float> b) NUQI_INLINE_LAMBDA {
            return toRegister(a.floats() + (b.floats() - a.floats()) * weight);
          },
          rows[0], rows[1]);
    }
  }

  // The product with the first plane is rounded before the fused step, whereas blendSums rounds
  // the product with the second source first.
  T blendEdge(const float* const* planes, int64_t i, int64_t plane) const {
    const float weight = z.weights[plane];
    return roundHalfUp<T>(std::fma(weight, planes[1][i], (1 - weight) * planes[0][i]));
  }

  void blendPlanes(const float* const* planes, int64_t plane, int64_t count, T* dst) const {
    blendSums(planes, _mm256_set1_ps(z.weights[plane]), count, dst);
  }

 private:
  template <typename Out>
  static void blendSums(const float* const* sources, __m256 weight, int64_t count, Out* dst) {
    const __m256 other = 1 - weight;
    resize3d::blendRows(
        dst, count,
        [=](Register<float> a, Register<float> b)
            NUQI_INLINE_LAMBDA { return toRegister(fma(other, a.floats(), weight * b.floats())); },
        [=](Register<float> a, Register<float> b)
            NUQI_INLINE_LAMBDA { return toRegister(other * a.floats() + weight * b.floats()); },
        sources[0], sources[1]);
  }
};

// Weights have 14 fractional bits. Intermediate values at the faces are whole bytes, others have
// six fractional bits.
class LinearBytes : public Linear<LinearByteMemory> {
 public:
  // The weight is truncated, and 1e-7 keeps products that fall just below a whole number from
  // losing one. A fraction of 0.25 becomes 4096, and even 1 would give 16384, which fits 16 bits.
  LinearBytes(const Mapping& mapX, const Mapping& mapY, const Mapping& mapZ, BufferAreas& areas)
      : Linear(mapX, mapY, mapZ, areas,
               [](double fraction, int16_t* weight) {
                 *weight = static_cast<int16_t>(fraction * 16384 + 1e-7);
               }),
        // These take at most 5 bytes per two results, plus 40.
        pairs_(x.index + x.innerBegin, 0, x.innerEnd - x.innerBegin, areas) {}

  template <typename Out>
  Out edge(Image<const uint8_t> src, int64_t column, int64_t row) const {
    // Dropping all 14 weight bits leaves a whole byte: 10 and 20 with weight 4096 give 212992 >>
    // 14 = 13.
    return static_cast<Out>(atEdge(src, column, row, between<14>));
  }

  void resampleRow(const uint8_t* src, int64_t first, int64_t count, int16_t* dst) const {
    const int16_t* const weights = x.weights + first;
    // The groups cover the columns given to the constructor, whatever first and count are. So
    // first must be x.innerBegin, and count the number of inner columns.
    if (pairs_.isUsable()) {
      return pairs_.forEachGroup(src, [=](int64_t i, __m256i pairs) NUQI_INLINE_LAMBDA {
        // Each 16-bit element holds a pair, with the first voxel in the low byte.
        const __m256i a = _mm256_and_si256(pairs, _mm256_set1_epi16(255));
        const __m256i difference = _mm256_sub_epi16(_mm256_srli_epi16(pairs, 8), a);
        // The multiplication drops 15 bits of the product. With the difference shifted by seven,
        // six fractional bits are left.
        const __m256i added = _mm256_mulhrs_epi16(
            _mm256_slli_epi16(difference, 7), Register<int16_t>::load(weights + i).bits);
        Register<int16_t>{_mm256_add_epi16(_mm256_slli_epi16(a, 6), added)}.store(dst + i);
      });
    }
    // Gives the same values as the groups above. For 10 and 20 with weight 4096, both yield 800,
    // which is 12.5 with six fractional bits.
    for (int64_t i = 0; i < count; ++i) {
      const uint8_t* const pair = src + x.index[first + i];
      dst[i] = static_cast<int16_t>(between<8>(pair[0], pair[1], weights[i]));
    }
  }

  template <typename Out>
  void blendRows(const int16_t* const* rows, int64_t row, int64_t count, Out* dst) const {
    // Bytes are final results, so the six fractional bits go along with the 14 of the weight.
    // Wider output keeps the six for blendPlanes.
    blend<sizeof(Out) == 1 ? 20 : 14>(rows, y.weights[row], count, dst);
  }

  uint8_t blendEdge(const int16_t* const* planes, int64_t i, int64_t plane) const {
    // Only 14 bits are dropped, since values at the faces have no fractional bits, unlike those in
    // blendPlanes.
    return static_cast<uint8_t>(between<14>(planes[0][i], planes[1][i], z.weights[plane]));
  }

  void blendPlanes(const int16_t* const* planes, int64_t plane, int64_t count, uint8_t* dst) const {
    blend<20>(planes, z.weights[plane], count, dst);
  }

 private:
  // Interpolates, and rounds off the last bits of the result.
  template <int droppedBits>
  static int32_t between(int32_t a, int32_t b, int32_t weight) {
    // Halves round up. The two weights add up to 16384, so even values of 255 * 64 stay far below
    // the limit of 32 bits.
    return (a * (16384 - weight) + b * weight + (1 << (droppedBits - 1))) >> droppedBits;
  }

  template <int droppedBits, typename Out>
  static void blend(const int16_t* const* sources, int32_t weight, int64_t count, Out* dst) {
    // The low half weighs the first source and the high half the second, matching the order in
    // which the values are interleaved below. Weights must lie within 0 to 16384, or the halves
    // would run into each other.
    const __m256i weights = _mm256_set1_epi32((16384 - weight) | weight << 16);
    const auto sum = [=](__m256i pairs) NUQI_INLINE_LAMBDA {
      const __m256i half = _mm256_set1_epi32(1 << (droppedBits - 1));
      return _mm256_srai_epi32(
          _mm256_add_epi32(_mm256_madd_epi16(pairs, weights), half), droppedBits);
    };
    convertRow(
        dst, count,
        [=](Register<int16_t> a, Register<int16_t> b) NUQI_INLINE_LAMBDA {
          // Unpacking and packing both work within 128-bit lanes, so the results end up in their
          // original order.
          return Register<int16_t>{_mm256_packs_epi32(sum(_mm256_unpacklo_epi16(a.bits, b.bits)),
                                                      sum(_mm256_unpackhi_epi16(a.bits, b.bits)))};
        },
        sources[0], sources[1]);
  }

  // Built after the base class, whose constructor fills the x.index that it reads.
  resize::ByteGather<1, 2> pairs_;
};

}  // namespace nuqi::resize3d
