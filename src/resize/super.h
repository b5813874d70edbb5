// Reducing by super-sampling: a result is the mean of the source that it covers.
#pragma once

#include "resize/tile.h"

namespace nuqi::resize {

// For a spec: the pixels that each result of one period covers, and how much of them. Results that
// cover fewer pixels than others have a last tap that weighs nothing.
void placeCovered(Axis& axis);

template <typename T>
void resizeSuper(const Tile<T>& tile, int channels);

}  // namespace nuqi::resize
