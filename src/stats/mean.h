// The means that nuqiMean computes, for other families. Steps may be any number of bytes.
#pragma once

#include <array>

#include "core/image.h"

namespace nuqi {

// Available for 8u, 16u and 32f with one and three channels.
template <Layout layout, typename T>
std::array<double, elementsOf(layout)> ownMean(const Image<const T>& src, const Region& region,
                                               NuqHint hint);

}  // namespace nuqi
