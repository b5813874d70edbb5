// Resizing by repeating or leaving out pixels.
#include <nuqi/resize_nearest.h>

#include <algorithm>

#include "core/memory.h"
#include "frame/alias.h"
#include "resize/tile.h"

namespace nuqi::resize {
namespace {

NuqStatus init(const Sizes& sizes, NuqDataType type, void* buffer) {
  if (NuqStatus status =
          firstError(notNull(buffer), sizes.check(), checkType(type), sizes.checkLimit())) {
    return status;
  }
  buildSpec(buffer, sizes, {nuqInterNearest}, {1, 1}, [](Axis& axis) {
    // A centre between two pixels belongs to the first one.
    const double scale = axis.scale();
    for (int32_t i = 0; i < axis.dstSize; ++i) {
      axis.index[i] = static_cast<int32_t>(std::fma(scale, i + 0.5, -1e-10));
    }
  });
  return nuqOk;
}

// ---- Rows --------------------------------------------------------------------------------------

// The pixels of a row of results, as bytes from the source row's start.
template <int pixelBytes>
struct Columns {
  const int32_t* index;
  int64_t begin, width;

  int64_t operator[](int64_t x) const { return (index[x] - begin) * pixelBytes; }
  int64_t end() const { return (*this)[width - 1] + pixelBytes; }
};

template <int pixelBytes>
void copyEach(Columns<pixelBytes> columns, const char* src, char* dst) {
#pragma GCC unroll 8
  for (int64_t x = 0; x < columns.width; ++x) {
    std::memcpy(dst + x * pixelBytes, src + columns[x], pixelBytes);
  }
}

// Copies small pixels 16 bytes at a time. In every row these come from the same places in one or a
// few windows of the source, so that a row takes no more than a shuffle of each window.
template <int pixelBytes>
class Windows {
 public:
  Windows(const Columns<pixelBytes>& columns, void* buffer) : bytes_(columns.width * pixelBytes) {
    int64_t longest = 0;
    for (int64_t to = 0; to < bytes_; to += 16) {
      const int64_t last = std::min((to + 15) / pixelBytes, columns.width - 1);
      longest = std::max(longest, columns[last] + pixelBytes - columns[to / pixelBytes]);
    }
    while (16 * count_ < longest) count_ *= 2;
    if (!areUsed(columns)) return;
    BufferAreas areas(buffer, Spec::alignment);
    begins_ = areas.take<int32_t>((bytes_ + 15) / 16);
    places_ = areas.take<uint8_t>((bytes_ + 15) & -16);
    uint8_t* place = places_;
    for (int64_t i = 0; 16 * i < bytes_; ++i) {
      // The last 16 bytes may overlap those before, and no window reaches beyond the row's end.
      const int64_t to = std::min(16 * i, bytes_ - 16);
      const int64_t begin = std::min(columns[to / pixelBytes], columns.end() - 16 * count_);
      begins_[i] = static_cast<int32_t>(begin);
      for (int64_t byte = to; byte < to + 16; ++byte) {
        const int64_t from = columns[byte / pixelBytes] + byte % pixelBytes;
        *place++ = static_cast<uint8_t>(from - begin);
      }
    }
  }

  // Whether the row is long enough, and not reduced so much that most of what is loaded is left
  // out.
  bool areUsed(const Columns<pixelBytes>& columns) const {
    return count_ <= 4 && bytes_ >= 16 && columns.end() - columns[0] >= 16 * count_;
  }

  void copy(const char* src, char* dst) const {
    switch (count_) {
      case 1:
        return copy<1>(src, dst);
      case 2:
        return copy<2>(src, dst);
      default:
        return copy<4>(src, dst);
    }
  }

 private:
  template <int count>
  void copy(const char* src, char* dst) const {
    for (int64_t i = 0; 16 * i < bytes_; ++i) {
      const auto load = [](const void* address) {
        return _mm_loadu_si128(static_cast<const __m128i_u*>(address));
      };
      const __m128i places = load(places_ + 16 * i);
      __m128i pixels = _mm_shuffle_epi8(load(src + begins_[i]), places);
      for (int window = 1; window < count; ++window) {
        const __m128i others = _mm_shuffle_epi8(load(src + begins_[i] + 16 * window), places);
        const __m128i isThere = _mm_cmpgt_epi8(places, _mm_set1_epi8(16 * window - 1));
        pixels = _mm_blendv_epi8(pixels, others, isThere);
      }
      _mm_storeu_si128(reinterpret_cast<__m128i_u*>(dst + std::min(16 * i, bytes_ - 16)), pixels);
    }
  }

  int64_t bytes_, count_ = 1;
  int32_t* begins_;
  uint8_t* places_;
};

// ---- Tiles -------------------------------------------------------------------------------------

// Rows that repeat the one before are copied from the result.
template <typename CopyRow>
void copyRows(const Tile<char>& tile, int64_t rowBytes, CopyRow copyRow) {
  const int32_t* const index = tile.spec.y.index + tile.place.y;
  for (int64_t y = 0; y < tile.size.height; ++y) {
    if (y > 0 && index[y] == index[y - 1]) {
      ownMemCopyRow(tile.dst.row(y - 1), tile.dst.row(y), rowBytes);
    } else {
      copyRow(tile.src.row(index[y] - tile.source.y), tile.dst.row(y));
    }
  }
}

template <int pixelBytes>
void resizeNearest(const Tile<char>& tile) {
  const Columns<pixelBytes> columns = {tile.spec.x.index + tile.place.x, tile.source.x,
                                       tile.size.width};
  const int64_t rowBytes = columns.width * pixelBytes;
  if constexpr (pixelBytes <= 3) {
    const Windows<pixelBytes> windows(columns, tile.buffer);
    if (windows.areUsed(columns)) {
      return copyRows(tile, rowBytes, [&](const char* src, char* dst) { windows.copy(src, dst); });
    }
  }
  copyRows(tile, rowBytes, [&](const char* src, char* dst) { copyEach(columns, src, dst); });
}

template <int channels, typename T>
NuqStatus resizeImage(const Arguments<T>& call) {
  return resizeTile(call, {nuqInterNearest}, [](const Tile<T>& tile) {
    const auto& [spec, src, dst, place, source, size, border, buffer] = tile;
    resizeNearest<channels * sizeof(T)>({spec, bytesOf(src.pixels, src.step),
                                         bytesOf(dst.pixels, dst.step), place, source, size, border,
                                         buffer});
  });
}

}  // namespace
}  // namespace nuqi::resize

using namespace nuqi;
using namespace nuqi::resize;

NuqStatus nuqiResizeNearestInit_8u(NuqSize srcSize, NuqSize dstSize, void* spec) {
  return init({srcSize, dstSize}, nuqDataType8u, spec);
}
NUQI_ALIAS(nuqiResizeNearestInit_16u, nuqiResizeNearestInit_8u);
NUQI_ALIAS(nuqiResizeNearestInit_16s, nuqiResizeNearestInit_8u);
NUQI_ALIAS(nuqiResizeNearestInit_32f, nuqiResizeNearestInit_8u);
NuqStatus nuqiResizeNearestInit_L(const NuqSizeL* srcSize, const NuqSizeL* dstSize,
                                  NuqDataType dataType, void* spec) {
  return init({srcSize, dstSize}, dataType, spec);
}

#define FORM(code, T, channels)                                                                    \
  NuqStatus nuqiResizeNearest_##code##_C##channels##R(                                             \
      const T* src, int32_t srcStep, T* dst, int32_t dstStep, NuqPoint dstOffset, NuqSize dstSize, \
      const void* spec, void* buffer) {                                                            \
    return resizeImage<channels, T>(                                                               \
        {{src, srcStep}, {dst, dstStep}, dstOffset, dstSize, spec, buffer});                       \
  }                                                                                                \
  NuqStatus nuqiResizeNearest_##code##_C##channels##R_L(                                           \
      const T* src, int64_t srcStep, T* dst, int64_t dstStep, const NuqPointL* dstOffset,          \
      const NuqSizeL* dstSize, const void* spec, void* buffer) {                                   \
    return resizeImage<channels, T>(                                                               \
        {{src, srcStep}, {dst, dstStep}, dstOffset, dstSize, spec, buffer});                       \
  }
#define TYPE(code, T) \
  FORM(code, T, 1)    \
  FORM(code, T, 3)    \
  FORM(code, T, 4)

TYPE(8u, uint8_t)
TYPE(16u, uint16_t)
TYPE(32f, float)

#define SAME(layout)                                                          \
  NUQI_ALIAS(nuqiResizeNearest_16s_##layout, nuqiResizeNearest_16u_##layout); \
  NUQI_ALIAS(nuqiResizeNearest_16s_##layout##_L, nuqiResizeNearest_16u_##layout##_L);
SAME(C1R)
SAME(C3R)
SAME(C4R)
