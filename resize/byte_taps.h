// The source bytes that a row of 8-bit results is made of, 32 at a time. In every row they lie at
// the same places, and close together, so that picking them takes little more than a shuffle of
// each 16 bytes of the source.
#pragma once

#include <algorithm>
#include <limits>

#include "core/buffer.h"
#include "core/register.h"

namespace nuqi::resize {

// Every byte of a result has this many taps: the same byte of neighbouring pixels.
template <int pixelBytes, int taps>
class ByteTaps {
 public:
  // The pixels under the first taps, in rising or falling order; rows begin with the pixel
  // `origin`. Takes up to 5 bytes for 4 taps, and 40 more, of the room that there is.
  ByteTaps(const int32_t* index, int64_t origin, int64_t width, BufferAreas& areas,
           int64_t room = ByteCount::tooMany)
      : results_(width * pixelBytes) {
    if (results_ < inGroup || results_ * taps * 5 / 4 + 40 > room) return;
    const auto byteOf = [=](int64_t x) { return (index[x] - origin) * pixelBytes; };
    struct Span {
      int64_t begin, end;
    };
    const auto spanOf = [=](int64_t first, int64_t last) {
      const int64_t one = byteOf(first / pixelBytes), other = byteOf(last / pixelBytes);
      return Span{std::min(one, other), std::max(one, other) + taps * pixelBytes};
    };
    const int64_t lanes = (results_ + inGroup - 1) / inGroup * 2;
    int64_t longest = 0;
    for (int64_t lane = 0; lane < lanes; ++lane) {
      const auto [begin, end] = spanOf(firstOf(lane), firstOf(lane) + inLane - 1);
      longest = std::max(longest, end - begin);
    }
    while (16 * windows_ < longest) windows_ *= 2;
    const auto [rowBegin, rowEnd] = spanOf(0, results_ - 1);
    isUsable_ = windows_ <= mostWindows && rowEnd - rowBegin >= 16 * windows_ &&
                rowEnd <= std::numeric_limits<int32_t>::max();
    if (!isUsable_) return;

    begins_ = areas.take<int32_t>(lanes);
    places_ = areas.take<uint8_t>(16 * lanes);
    uint8_t* place = places_;
    for (int64_t lane = 0; lane < lanes; ++lane) {
      const int64_t first = firstOf(lane);
      const int64_t begin =
          std::min(spanOf(first, first + inLane - 1).begin, rowEnd - 16 * windows_);
      begins_[lane] = static_cast<int32_t>(begin);
      int64_t x = first / pixelBytes, byte = first % pixelBytes;
      for (int i = 0; i < inLane; ++i) {
        for (int tap = 0; tap < taps; ++tap) {
          *place++ = static_cast<uint8_t>(byteOf(x) + byte + tap * pixelBytes - begin);
        }
        if (++byte == pixelBytes) byte = 0, ++x;
      }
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
    if (windows_ == 1) return run<1>(bytes, use);
    if (windows_ == 2) return run<2>(bytes, use);
    return run<mostWindows>(bytes, use);
  }

 private:
  static constexpr int inLane = 16 / taps, inGroup = 2 * inLane, mostWindows = 4;

  int64_t firstOf(int64_t lane) const {
    return std::min(lane / 2 * inGroup, results_ - inGroup) + lane % 2 * inLane;
  }

  template <int windows, typename Use>
  NUQI_INLINE void run(const char* row, Use use) const {
    for (int64_t group = 0; group * inGroup < results_; ++group) {
      const char *const lower = row + begins_[2 * group], *const upper =
                                                              row + begins_[2 * group + 1];
      const __m256i places = Register<uint8_t>::load(places_ + 32 * group).bits;
      const auto window = [&](int i) NUQI_INLINE_LAMBDA {
        const __m256i both =
            _mm256_loadu2_m128i(reinterpret_cast<const __m128i_u*>(upper + 16 * i),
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
  uint8_t* places_ = nullptr;
};

}  // namespace nuqi::resize
