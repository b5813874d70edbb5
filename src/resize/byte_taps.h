// The source bytes that a row of 8-bit results is made of, 32 at a time. In every row they lie at
// the same places, and close together, so that picking them takes little more than a shuffle of
// each 16 bytes of the source.
#pragma once

#include <algorithm>
#include <limits>

#include "core/buffer.h"
#include "core/register.h"

namespace nuqi::resize {

// Every byte of a result has one tap or two: the same byte of neighbouring pixels.
template <int pixelBytes, int taps>
class ByteTaps {
 public:
  // The pixels under the first taps, in rising order; rows begin with the pixel `origin`. Takes up
  // to 5 bytes for 4 taps, and 40 more, of the room that there is, whether usable or not.
  ByteTaps(const int32_t* index, int64_t origin, int64_t width, BufferAreas& areas,
           int64_t room = ByteCount::tooMany)
      : ByteTaps(
            width, [=](int64_t x, int64_t i) { return (index[x] - origin) * pixelBytes + i; },
            areas, room) {}

  // Where the bytes of a result come from different pixels: byteOf(x, i) is the place of the first
  // tap of byte i of result x. It rises from one result to the next.
  template <typename ByteOf>
  ByteTaps(int64_t width, ByteOf byteOf, BufferAreas& areas, int64_t room = ByteCount::tooMany)
      : results_(width * pixelBytes) {
    if (results_ < inGroup || results_ * taps * 5 / 4 + 40 > room) return;
    const int64_t lanes = (results_ + inGroup - 1) / inGroup * 2;
    begins_ = areas.take<int32_t>(lanes);
    places_ = areas.take<Places>(inLane * lanes);
    if (places_ == nullptr) return;  // areas are only added up
    const auto placeOf = [&](int64_t i) { return byteOf(i / pixelBytes, i % pixelBytes); };
    // A lane's taps begin with one of its first `pixelBytes` results and end with one of its last.
    int64_t longest = 0, end = 0;
    for (int64_t lane = 0; lane < lanes; ++lane) {
      const int64_t first = firstOf(lane), last = first + inLane - 1;
      int64_t begin = placeOf(first);
      end = placeOf(last);
      for (int i = 1; i < pixelBytes; ++i) {
        begin = std::min(begin, placeOf(first + i)), end = std::max(end, placeOf(last - i));
      }
      end += (taps - 1) * pixelBytes + 1;
      longest = std::max(longest, end - begin);
      begins_[lane] = static_cast<int32_t>(begin);
    }
    while (16 * windows_ < longest) windows_ *= 2;
    isUsable_ = windows_ <= mostWindows && end - begins_[0] >= 16 * windows_ &&
                end <= std::numeric_limits<int32_t>::max();
    if (!isUsable_) return;

    // Calls for a few rows take most of their time here, and a plain loop over pixels is several
    // times as fast as one over lanes. So places count from the row's begin first, modulo 256.
    Places* places = places_;
    for (int64_t x = 0; x < width; ++x) {
      for (int i = 0; i < pixelBytes; ++i) {
        const int64_t byte = byteOf(x, i);
        *places++ = static_cast<Places>((byte & 255) | (byte + pixelBytes) << 8);
      }
    }
    // Then from where each lane begins. The last group comes first: it repeats places of others.
    const auto lastBegin = static_cast<int32_t>(end - 16 * windows_);
    for (int64_t lane = lanes - 1; lane >= 0; --lane) {
      begins_[lane] = std::min(begins_[lane], lastBegin);
      const __m128i inRow =
          _mm_loadu_si128(reinterpret_cast<const __m128i_u*>(places_ + firstOf(lane)));
      _mm_storeu_si128(reinterpret_cast<__m128i_u*>(places_ + inLane * lane),
                       _mm_sub_epi8(inRow, _mm_set1_epi8(static_cast<char>(begins_[lane]))));
    }
  }

  // Not where there are too few results, or so few for each source pixel that most of what is
  // loaded would be left out.
  bool isUsable() const { return isUsable_; }

  // Calls use(first, bytes) with the taps of the results from `first` on. The last group overlaps
  // the one before. Nothing outside the row's taps is read.
  template <typename Use>
  NUQI_INLINE void forEachGroup(const void* row, Use use) const {
    const char* const bytes = static_cast<const char*>(row);
    const ByteTaps copy = *this;  // which the stores can't change
    if (windows_ == 1) return copy.run<1>(bytes, use);
    if (windows_ == 2) return copy.run<2>(bytes, use);
    return copy.run<mostWindows>(bytes, use);
  }

 private:
  using Places = std::conditional_t<taps == 1, uint8_t, uint16_t>;  // a byte for each tap
  static constexpr int inLane = 16 / taps, inGroup = 2 * inLane, mostWindows = 4;

  int64_t firstOf(int64_t lane) const {
    return std::min(lane / 2 * inGroup, results_ - inGroup) + lane % 2 * inLane;
  }

  template <int windows, typename Use>
  NUQI_INLINE void run(const char* row, Use use) const {
    for (int64_t group = 0; group * inGroup < results_; ++group) {
      const char* const lower = row + begins_[2 * group];
      const char* const upper = row + begins_[2 * group + 1];
      const __m256i places = Register<Places>::load(places_ + inGroup * group).bits;
      const auto window = [&](int i) NUQI_INLINE_LAMBDA {
        const __m256i both = _mm256_loadu2_m128i(
            reinterpret_cast<const __m128i_u*>(upper + 16 * i),
            reinterpret_cast<const __m128i_u*>(lower + 16 * i));
        return _mm256_shuffle_epi8(both, places);
      };
      __m256i picked = window(0);
      for (int i = 1; i < windows; ++i) {
        const __m256i isThere = _mm256_cmpgt_epi8(places, _mm256_set1_epi8(16 * i - 1));
        picked = _mm256_blendv_epi8(picked, window(i), isThere);
      }
      use(std::min(group * inGroup, results_ - inGroup), picked);
    }
  }

  int64_t results_, windows_ = 1;
  bool isUsable_ = false;
  int32_t* begins_ = nullptr;
  Places* places_ = nullptr;
};

}  // namespace nuqi::resize
