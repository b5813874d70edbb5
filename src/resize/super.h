// Reduction by super-sampling: each result is the mean of the source area that it covers.
#pragma once

#include "resize/tile.h"

namespace nuqi::resize {

// Fills the tables of an axis: the pixels that each result of one period covers, weighted by the
// covered part. Results that cover fewer pixels than others get a filler, a last tap with a weight
// of 0.
void placeCovered(Axis& axis);

template <typename T>
void resizeSuper(const Tile<T>& tile, int channels);

}  // namespace nuqi::resize
