// How much memory specs and work buffers really take, from the first aligned byte on. The reported
// sizes are fixed, and tests check that these needs fit into them.
//
// Each function runs the same allocation code as the calls, but only adds up the sizes.
#pragma once

#include "resize/spec.h"

namespace nuqi::resize {

ByteCount specNeeds(const Sizes& sizes, const Kind& kind, const TapCounts& taps);

// Work buffers, for a tile of this width.
ByteCount filterNeeds(int64_t width, int channels, int64_t taps);      // all but the next three
ByteCount linearNeeds(NuqDataType type, int64_t width, int channels);  // plain linear, 8u and 64f
ByteCount superNeeds(const Axis& columns, int64_t width, int channels);
ByteCount pairNeeds(int64_t pairs, int64_t taps);

ByteCount ycbcr422Needs(const Region& dst, int taps);
ByteCount resizeFilterNeeds(const Region& src, const Region& dst);

}  // namespace nuqi::resize
