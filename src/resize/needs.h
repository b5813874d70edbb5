// How much calls take of the memory that their callers bring, from its first aligned byte on. The
// reported sizes are fixed: what calls need has to fit into them, for all images.
//
// These functions run what the calls run, but only add up.
#pragma once

#include "resize/spec.h"

namespace nuqi::resize {

ByteCount specNeeds(const Sizes& sizes, const Kind& kind, const TapCounts& taps);

// Of work buffers, for a tile of this width.
ByteCount filterNeeds(int64_t width, int channels, int64_t taps);      // all but the next ones
ByteCount linearNeeds(NuqDataType type, int64_t width, int channels);  // plain, of 8u and 64f
ByteCount superNeeds(const Axis& columns, int64_t width, int channels);
ByteCount pairNeeds(int64_t pairs, int64_t taps);

ByteCount ycbcr422Needs(const Region& dst, int taps);
ByteCount resizeFilterNeeds(const Region& src, const Region& dst);

}  // namespace nuqi::resize
