// The source points of bilinear warps, eight at a time in doubles.
//
// Their sums go on from row to row and from pixel to pixel, and are part of the result: they decide
// to which pixel a point in the middle of two belongs.
#pragma once

#include <optional>

#include "core/vectors.h"
#include "warp/bilinear_map.h"
#include "warp/rows.h"

namespace nuqi::warp {

// The pixels to draw: spans from a table, or the same columns in each row.
struct DrawnPixels {
  Span rows, columns;
  const Span* table = nullptr;

  Span of(int64_t row) const { return table == nullptr ? columns : table[row - rows.first]; }
};

struct SourcePoints {
  Doubles x, y;
};

// The points of neighbouring pixels, in pieces that stay in the innermost cache.
struct BilinearBlock {
  static constexpr int64_t size = 256;
  int64_t row, column, count;
  bool endsRun;
  SourcePoints points[size / 8];
};

// Whatever takes such blocks: rules and samplers are compiled apart.
class BlockUser {
 public:
  template <typename Use>
  explicit BlockUser(const Use& use)
      : use_(&use), call_([](const void* user, const BilinearBlock& block) {
          (*static_cast<const Use*>(user))(block);
        }) {}
  void operator()(const BilinearBlock& block) const { call_(use_, block); }

 private:
  const void* use_;
  void (*call_)(const void*, const BilinearBlock&);
};

// How the points of a run follow each other.
enum class Order {
  Rounded,  // each from the one before; every product is rounded
  Fused,    // the same, but where rows and runs begin products aren't rounded
  Fours     // fused, each from the fourth one before
};

// Where the points of a warp lie: by a bilinear map from the destination to the source, or by the
// inverse of one from a rectangle of the source. With both, the inverse leads to a square of side 1
// that the map takes to the source.
struct PointRule {
  std::optional<BilinearInverse> inverse = std::nullopt;
  std::optional<BilinearMap> toSource = std::nullopt;

  // Of a map alone. The offset is added to the first point of each run.
  Order order = Order::Fours;
  double offset = 0;

  void forEachBlock(const DrawnPixels& pixels, BlockUser use) const;
};

}  // namespace nuqi::warp
