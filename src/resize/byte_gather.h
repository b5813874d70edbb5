// Collects the source bytes under the taps of a row of results, 32 at a time. Their positions are
// the same in every row, and close together, so that this takes little more than a shuffle of each
// 16 source bytes.
#pragma once

#include <algorithm>
#include <limits>

#include "core/buffer.h"
#include "core/register.h"

namespace nuqi::resize {

// Each byte of a result has one tap or two: the same byte of neighbouring pixels.
template <int pixelBytes, int taps>
class ByteGather {
 public:
  // `index` holds the pixels under the first taps, in ascending order; rows start with the pixel
  // `origin`. The tables take up to 5 bytes per 4 taps, plus 40, even if they turn out to be
  // unusable, but nothing if that exceeds `room`.
  ByteGather(const int32_t* index, int64_t origin, int64_t width, BufferAreas& areas,
             int64_t room = ByteCount::tooMany)
      : ByteGather(
            width, [=](int64_t x, int64_t i) { return (index[x] - origin) * pixelBytes + i; },
            areas, room) {}

  // For results whose bytes come from different pixels: byteOf(x, i) is the position of the first
  // tap of byte i of result x. It must ascend from one result to the next.
  template <typename ByteOf>
  ByteGather(int64_t width, ByteOf byteOf, BufferAreas& areas, int64_t room = ByteCount::tooMany)
      : results_(width * pixelBytes) {
    if (results_ < inGroup || results_ * taps * 5 / 4 + 40 > room) return;
    const int64_t lanes = (results_ + inGroup - 1) / inGroup * 2;
    begins_ = areas.take<int32_t>(lanes);
    places_ = areas.take<Places>(inLane * lanes);
    if (places_ == nullptr) return;  // only adding up sizes
    const auto placeOf = [&](int64_t i) { return byteOf(i / pixelBytes, i % pixelBytes); };
    // The first tap of a 128-bit lane belongs to one of its first `pixelBytes` result bytes, the
    // last one to one of its last.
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
    isUsable_ = windows_ <= maxWindows && end - begins_[0] >= 16 * windows_ &&
                end <= std::numeric_limits<int32_t>::max();
    if (!isUsable_) return;

    // Calls for a few rows spend most of their time here, and a plain loop over pixels is several
    // times as fast as one over lanes. So positions are first counted from the start of the row,
    // modulo 256.
    Places* places = places_;
    for (int64_t x = 0; x < width; ++x) {
      for (int i = 0; i < pixelBytes; ++i) {
        const int64_t byte = byteOf(x, i);
        *places++ = static_cast<Places>((byte & 255) | (byte + pixelBytes) << 8);
      }
    }
    // Then they are made relative to the start of each lane. This runs backwards, since the last
    // group overlaps the one before it and needs its positions unchanged.
    const auto lastBegin = static_cast<int32_t>(end - 16 * windows_);
    for (int64_t lane = lanes - 1; lane >= 0; --lane) {
      begins_[lane] = std::min(begins_[lane], lastBegin);
      const __m128i inRow =
          _mm_loadu_si128(reinterpret_cast<const __m128i_u*>(places_ + firstOf(lane)));
      _mm_storeu_si128(reinterpret_cast<__m128i_u*>(places_ + inLane * lane),
                       _mm_sub_epi8(inRow, _mm_set1_epi8(static_cast<char>(begins_[lane]))));
    }
  }

  // False if there are too few results or source pixels, if the tables exceed `room`, or if there
  // are so few results per source pixel that most of the loaded bytes would be unused.
  bool isUsable() const { return isUsable_; }

  // Calls use(first, bytes) with the taps of the result bytes from `first` on, counted from the
  // start of the row. The last group overlaps the one before it. Nothing is read beyond the taps of
  // the row.
  template <typename Use>
  NUQI_INLINE void forEachGroup(const void* row, Use use) const {
    const char* const bytes = static_cast<const char*>(row);
    const ByteGather copy = *this;  // stores can't alias it
    if (windows_ == 1) return copy.run<1>(bytes, use);
    if (windows_ == 2) return copy.run<2>(bytes, use);
    return copy.run<maxWindows>(bytes, use);
  }

 private:
  using Places = std::conditional_t<taps == 1, uint8_t, uint16_t>;  // one byte per tap
  static constexpr int inLane = 16 / taps, inGroup = 2 * inLane, maxWindows = 4;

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

  int64_t results_;  // in bytes
  // The taps of each lane are picked out of 1, 2 or 4 windows of 16 source bytes.
  int64_t windows_ = 1;
  bool isUsable_ = false;
  int32_t* begins_ = nullptr;
  Places* places_ = nullptr;
};

}  // namespace nuqi::resize
