// Palettes: each element of an image is the index of an entry in the caller's table.
#include <nuqi/lut_palette.h>

#include "core/check.h"
#include "lookup/look_up.h"

namespace nuqi {
namespace {

// An entry of three bytes, which is copied unchanged.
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
  constexpr int maxBits = 8 * sizeof(T);
  if (bitSize < 1 || bitSize > maxBits) return nuqErrOutOfRange;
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

using namespace nuqi;

// Images of one channel take a single table. In the interface, an entry of three bytes is just
// three bytes.
#define SINGLE(name, T, Entry, OwnEntry)                                           \
  NuqStatus nuqiLUTPalette_##name##_C1R(                                           \
      const T* src, int32_t srcStep, Entry* dst, int32_t dstStep, NuqSize roiSize, \
      const Entry* table, int32_t bitSize) {                                       \
    const auto* const entries = reinterpret_cast<const OwnEntry*>(table);          \
    return lookUpPalette<Layout::C1, T, OwnEntry>(                                 \
        {src, srcStep}, {reinterpret_cast<OwnEntry*>(dst), dstStep}, roiSize,      \
        table == nullptr ? nullptr : &entries, bitSize);                           \
  }
SINGLE(8u, uint8_t, uint8_t, uint8_t)
SINGLE(8u24u, uint8_t, uint8_t, Entry24)
SINGLE(8u32u, uint8_t, uint32_t, uint32_t)
SINGLE(16u, uint16_t, uint16_t, uint16_t)
SINGLE(16u8u, uint16_t, uint8_t, uint8_t)
SINGLE(16u24u, uint16_t, uint8_t, Entry24)
SINGLE(16u32u, uint16_t, uint32_t, uint32_t)

// Images of several channels take an array with a table for each.
#define SEVERAL(code, T, layout)                                               \
  NuqStatus nuqiLUTPalette_##code##_##layout##R(                               \
      const T* src, int32_t srcStep, T* dst, int32_t dstStep, NuqSize roiSize, \
      const T* const table[], int32_t bitSize) {                               \
    return lookUpPalette<Layout::layout, T, T>(                                \
        {src, srcStep}, {dst, dstStep}, roiSize, table, bitSize);              \
  }
SEVERAL(8u, uint8_t, C3)
SEVERAL(8u, uint8_t, C4)
SEVERAL(8u, uint8_t, AC4)
SEVERAL(16u, uint16_t, C3)
SEVERAL(16u, uint16_t, C4)
SEVERAL(16u, uint16_t, AC4)
