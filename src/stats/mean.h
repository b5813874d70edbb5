// The means of images as nuqiMean has them, for families whose rows may lie any number of bytes
// apart.
#pragma once

#include <array>

#include "core/image.h"

namespace nuqi {

// Of 8u, 16u and 32f with one and three channels.
template <Layout layout, typename T>
std::array<double, elementsOf(layout)> ownMean(const Image<const T>& src, const Region& region,
                                               NuqHint hint);

}  // namespace nuqi
