/*
 * Picks the function that filters a source row, but filters nothing itself. rowFilter turns the
 * channel count into a template argument, the two filterOf overloads do the same for the taps and
 * the kind of part, and the caller gets a plain function pointer.
 */
#include "resize/filter_row.h"

#include "resize/many_taps.h"

namespace nuqi::resize {
namespace {

template <int channels, int taps, typename T>
RowFilter<T> filterOf(PartKind kind) {
  using EdgeSums = EdgeRowSums<T, channels, taps>;
  // Floats have no truncated variant: for them, TruncatedEdge falls through to the plain edge sums
  // below.
  if constexpr (std::is_integral_v<T>) {
    if (kind == PartKind::TruncatedEdge) {
      return filterRow<channels, taps, SumOfDifferences<EdgeSums>, T>;
    }
  }
  return kind == PartKind::Inner ? filterRow<channels, taps, InnerRowSums<T, channels, taps>, T>
                                 : filterRow<channels, taps, EdgeSums, T>;
}

template <int channels, typename T>
RowFilter<T> filterOf(int taps, PartKind kind) {
  if (taps == 4) return filterOf<channels, 4, T>(kind);
  if (taps == 6) return filterOf<channels, 6, T>(kind);
  // Two channels are chroma, which is only resized with these numbers of taps.
  if constexpr (channels == 2) return nullptr;
  if constexpr (channels != 2) {
    return taps == 2 ? filterOf<channels, 2, T>(kind)
                     : filterOfManyTaps<T>(channels, taps, kind == PartKind::TruncatedEdge);
  }
}

}  // namespace

template <typename T>
RowFilter<T> rowFilter(int channels, int taps, PartKind kind) {
  // Only single-byte types have a two-channel filter. For wider ones the count must be 1, 3 or 4,
  // since any other value selects the four-channel filter.
  if constexpr (sizeof(T) == 1) {
    if (channels == 2) return filterOf<2, T>(taps, kind);
  }
  return channels == 1   ? filterOf<1, T>(taps, kind)
         : channels == 3 ? filterOf<3, T>(taps, kind)
                         : filterOf<4, T>(taps, kind);
}

template RowFilter<uint8_t> rowFilter(int channels, int taps, PartKind kind);
template RowFilter<uint16_t> rowFilter(int channels, int taps, PartKind kind);
template RowFilter<int16_t> rowFilter(int channels, int taps, PartKind kind);
template RowFilter<float> rowFilter(int channels, int taps, PartKind kind);

}  // namespace nuqi::resize
