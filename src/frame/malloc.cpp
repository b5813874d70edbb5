// Allocates images whose rows start at multiples of 64 bytes.
#include <nuqcore.h>
#include <nuqi/malloc.h>

#include <limits>

#include "frame/alias.h"

namespace {

void* allocate(int32_t bytes) {
  return nuqMalloc(bytes);
}
void* allocate(int64_t bytes) {
  return nuqMalloc_L(bytes);
}

// The step is written even if the image as a whole is too large or there is no memory. It is 0 if
// the size is invalid or a single row is too large.
template <int pixelBytes, typename Size>
void* allocateImage(Size width, Size height, Size* step) {
  constexpr __int128 largest = std::numeric_limits<Size>::max();
  if (step == nullptr) return nullptr;
  *step = 0;
  if (width < 1 || height < 1) return nullptr;
  const __int128 rowBytes = (static_cast<__int128>(width) * pixelBytes + 63) / 64 * 64;
  if (rowBytes > largest) return nullptr;
  *step = static_cast<Size>(rowBytes);
  const __int128 bytes = rowBytes * height;
  return bytes > largest ? nullptr : allocate(static_cast<Size>(bytes));
}

}  // namespace

#define ALLOCATOR(T, form, pixelBytes)                                      \
  T* nuqiMalloc_##form(int32_t width, int32_t height, int32_t* step) {      \
    return static_cast<T*>(allocateImage<pixelBytes>(width, height, step)); \
  }                                                                         \
  T* nuqiMalloc_##form##_L(int64_t width, int64_t height, int64_t* step) {  \
    return static_cast<T*>(allocateImage<pixelBytes>(width, height, step)); \
  }
#define SAME(form, as)                            \
  NUQI_ALIAS(nuqiMalloc_##form, nuqiMalloc_##as); \
  NUQI_ALIAS(nuqiMalloc_##form##_L, nuqiMalloc_##as##_L);

// One body for each pixel size in bytes; the other names are aliases.
ALLOCATOR(uint8_t, 8u_C1, 1)
ALLOCATOR(uint8_t, 8u_C2, 2)
SAME(16s_C1, 8u_C2)
SAME(16u_C1, 8u_C2)
ALLOCATOR(uint8_t, 8u_C3, 3)
ALLOCATOR(uint8_t, 8u_C4, 4)
SAME(8u_AC4, 8u_C4)
SAME(16s_C2, 8u_C4)
SAME(16u_C2, 8u_C4)
SAME(32f_C1, 8u_C4)
SAME(32s_C1, 8u_C4)
ALLOCATOR(int16_t, 16s_C3, 6)
SAME(16u_C3, 16s_C3)
ALLOCATOR(int16_t, 16s_C4, 8)
SAME(16s_AC4, 16s_C4)
SAME(16u_C4, 16s_C4)
SAME(16u_AC4, 16s_C4)
SAME(32f_C2, 16s_C4)
SAME(32s_C2, 16s_C4)
SAME(32fc_C1, 16s_C4)
SAME(32sc_C1, 16s_C4)
ALLOCATOR(float, 32f_C3, 12)
SAME(32s_C3, 32f_C3)
ALLOCATOR(float, 32f_C4, 16)
SAME(32f_AC4, 32f_C4)
SAME(32s_C4, 32f_C4)
SAME(32s_AC4, 32f_C4)
SAME(32fc_C2, 32f_C4)
SAME(32sc_C2, 32f_C4)
ALLOCATOR(NuqComplex32f, 32fc_C3, 24)
SAME(32sc_C3, 32fc_C3)
ALLOCATOR(NuqComplex32f, 32fc_C4, 32)
SAME(32fc_AC4, 32fc_C4)
SAME(32sc_C4, 32fc_C4)
SAME(32sc_AC4, 32fc_C4)

void nuqiFree(void* pixels) {
  nuqFree(pixels);
}
