// Palettes: each element of an image is the number of an entry in a table that the caller brings.
#include <nuqi/lut_palette.h>

#include "core/check.h"
#include "lookup/look_up.h"

namespace nuqi {
namespace {

// An entry that is copied as it is.
struct Entry24 {
  uint8_t bytes[3];
};

template <Layout layout, typename T, typename Entry>
NuqStatus lookUpPalette(const Image<const T>& src, const Image<Entry>& dst, const Region& region,
                        const Entry* const* tables, int32_t bitSize) {
  constexpr int processed = processedChannels(layout);
  if (NuqStatus status = firstError(notNull(src.pixels, dst.pixels, tables), notEmpty(region))) {
    return status;
  }
  Tables<Entry> table{};
  for (int c = 0; c < processed; ++c) {
    table[c] = loadElement(tables + c);
    if (table[c] == nullptr) return nuqErrNullPointer;
  }
  constexpr int mostBits = 8 * sizeof(T);
  if (bitSize < 1 || bitSize > mostBits) return nuqErrOutOfRange;
  constexpr int64_t pixelBytes = elementsOf(layout) * sizeof(T);
  constexpr int64_t entryBytes = elementsOf(layout) * sizeof(Entry);
  if (src.step < region.width * pixelBytes || dst.step < region.width * entryBytes) {
    return nuqErrStep;
  }
  lookUp<layout>(src, dst, region, table, static_cast<T>((1 << bitSize) - 1));
  return nuqOk;
}

}  // namespace
}  // namespace nuqi

// One channel has a table; entries of three bytes are bytes to the caller.
#define NUQI_SINGLE(name, T, Entry, OwnEntry)                                      \
  NuqStatus nuqiLUTPalette_##name##_C1R(                                           \
      const T* src, int32_t srcStep, Entry* dst, int32_t dstStep, NuqSize roiSize, \
      const Entry* table, int32_t bitSize) {                                       \
    using nuqi::Entry24;                                                           \
    const auto* const entries = reinterpret_cast<const OwnEntry*>(table);          \
    return nuqi::lookUpPalette<nuqi::Layout::C1, T, OwnEntry>(                     \
        {src, srcStep}, {reinterpret_cast<OwnEntry*>(dst), dstStep}, roiSize,      \
        table == nullptr ? nullptr : &entries, bitSize);                           \
  }
NUQI_SINGLE(8u, uint8_t, uint8_t, uint8_t)
NUQI_SINGLE(8u24u, uint8_t, uint8_t, Entry24)
NUQI_SINGLE(8u32u, uint8_t, uint32_t, uint32_t)
NUQI_SINGLE(16u, uint16_t, uint16_t, uint16_t)
NUQI_SINGLE(16u8u, uint16_t, uint8_t, uint8_t)
NUQI_SINGLE(16u24u, uint16_t, uint8_t, Entry24)
NUQI_SINGLE(16u32u, uint16_t, uint32_t, uint32_t)

// Several have a list of them.
#define NUQI_SEVERAL(code, T, layout)                                          \
  NuqStatus nuqiLUTPalette_##code##_##layout##R(                               \
      const T* src, int32_t srcStep, T* dst, int32_t dstStep, NuqSize roiSize, \
      const T* const table[], int32_t bitSize) {                               \
    return nuqi::lookUpPalette<nuqi::Layout::layout, T, T>(                    \
        {src, srcStep}, {dst, dstStep}, roiSize, table, bitSize);              \
  }
NUQI_SEVERAL(8u, uint8_t, C3)
NUQI_SEVERAL(8u, uint8_t, C4)
NUQI_SEVERAL(8u, uint8_t, AC4)
NUQI_SEVERAL(16u, uint16_t, C3)
NUQI_SEVERAL(16u, uint16_t, C4)
NUQI_SEVERAL(16u, uint16_t, AC4)
