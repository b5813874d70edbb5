// Gradient vectors: computes both first derivatives at once, and the vectors' lengths and angles.
//
// The rows under the mask are summed along columns first, into a smoothed row and a row of slopes.
// Sums along these rows then give the two derivatives. For pixels with three channels, the channel
// with the longest gradient counts.
#include <nuqi/gradient_vector.h>

#include "core/complex_rows.h"
#include "core/register_window.h"
#include "core/unroll.h"
#include "core/vector_math/vector_math.h"
#include "filter/longest_gradient.h"
#include "filter/mask_rows.h"
#include "filter/parts.h"
#include "filter/taps.h"
#include "filter/work_bytes.h"

namespace nuqi {
namespace {

using taps::Order;
using taps::Slope;
using Floats = Register<float>;
using Words = Register<int16_t>;
using Integers = Register<int32_t>;

// ---- Operators ----------------------------------------------------------------------------------

// For floats, some of the smoothing taps have summation orders of their own here. In single-channel
// rows, pixels use otherSum along the row up to the last full register, and sum from there on.

// 1 2 1, summed as two pairs
struct PairedBinomial3 : taps::Binomial3 {
  template <typename V>
  NUQI_INLINE static V sum(const V* v) {
    // The middle value is added to each neighbour, which gives it the weight 2 without a
    // multiplication. For floats, each pair is rounded on its own, so regrouping the terms can
    // change the last bit of the result.
    return (v[-1] + v[0]) + (v[0] + v[1]);
  }
};
// Maps otherSum to sum, so that single-channel float rows are smoothed in one order from end to
// end, although GradientRow::filter asks for Order::Other up to the last full register.
struct Binomial5InOneOrder : taps::Binomial5 {
  template <typename V>
  NUQI_INLINE static V otherSum(const V* v) {
    return sum(v);
  }
};
// The weights are 1 4 6 4 1. Six times the middle and the outer pair are added first, then four
// times the inner pair. GradientRow sums down columns this way for three-channel floats under a
// 5x5 mask, in the columns after the last full register and in narrow parts.
struct Binomial5InTwoProducts : taps::Binomial5 {
  template <typename V>
  NUQI_INLINE static V sum(const V* v) {
    return (taps::times<6>(v[0]) + (v[-2] + v[2])) + taps::times<4>(v[-1] + v[1]);
  }
};
// Takes the order of smallSum for three channels, while single-channel rows keep the one of
// taps::Scharr3<1>.
struct ColouredScharr3 : taps::Scharr3<1> {
  template <typename V>
  NUQI_INLINE static V sum(const V* v) {
    return smallSum(v);
  }
};

// Bundles the taps of one mask. sumDown applies the smoothing taps and Down to the same loaded
// values, and Across::reach decides how many rows are read, so they must all span the same number
// of taps.
template <typename SmoothTaps, typename AcrossTaps, typename DownTaps,
          typename ColouredTaps = SmoothTaps>
struct Operator {
  using Smooth = SmoothTaps;
  using Coloured = ColouredTaps;  // for three channels
  using Across = AcrossTaps;
  using Down = DownTaps;
};

using Falling3 = taps::Slope3<Slope::Falling>;
using Rising3 = taps::Slope3<Slope::Rising>;
// Without a member Large, checkMask refuses 5x5 masks for this family, and computeGradients
// compiles no branch for them. The same holds for Scharr.
struct Prewitt {
  using Small = Operator<taps::Box3, Falling3, Rising3>;
};
struct Scharr {
  using Small = Operator<taps::Scharr3<1>, Rising3, Rising3, ColouredScharr3>;
};
// Large makes this the family that accepts 5x5 masks. Neither operator names a Coloured, so that
// is the same as Smooth; the special orders for three channels under 5x5 masks are chosen in
// GradientRow instead.
struct Sobel {
  using Small = Operator<PairedBinomial3, Falling3, Rising3>;
  using Large =
      Operator<Binomial5InOneOrder, taps::Slope5<Slope::Falling>, taps::Slope5<Slope::Rising>>;
};

// ---- Lengths ------------------------------------------------------------------------------------

// The square root of a sum below 2^30, rounded to the nearest integer.
NUQI_INLINE Integers rootOf(Integers sum) {
  // Truncates the root first; the next two lines round it. A float may round a large sum up to the
  // next square, but then the root is already the nearest integer.
  const Integers root{_mm256_cvttps_epi32(_mm256_sqrt_ps(toFloats(sum)))};
  // The root fits into the lower 16 bits of its element and the upper ones are 0, so the sum of
  // both products is just its square.
  const Integers square{_mm256_madd_epi16(root.bits, root.bits)};
  // The root r must go up if the sum exceeds (r + 0.5)^2 = r^2 + r + 0.25, which for integers
  // means sum - r > r^2. For 7, r is 2 and 5 > 4, so the result is 3; for 6, 4 > 4 is false, so it
  // stays 2. A true comparison is -1, so subtracting it adds 1.
  return root - Integers{isGreater(sum - root, square)};
}

// Any norm other than L2 is treated as L1 here, since checkNorm has refused the others before
// lengths are computed.
void storeLengths(const float* x, const float* y, float* lengths, int64_t width, NuqNormType norm) {
  if (norm == nuqNormL2) {
    ownVecMagnitude_32f(x, y, lengths, width);
    return;
  }
  const auto sum = [](Floats a, Floats b) NUQI_INLINE_LAMBDA {
    // Clears the sign bit, which gives the absolute value of a float without a comparison.
    const Floats bits = Floats{_mm256_set1_epi32(0x7FFFFFFF)};
    return (a & bits) + (b & bits);
  };
  convertRow(lengths, width, sum, x, y);
}

void storeLengths(const int16_t* x, const int16_t* y, int16_t* lengths, int64_t width,
                  NuqNormType norm) {
  if (norm == nuqNormL2) {
    const auto root = [](Words a, Words b) NUQI_INLINE_LAMBDA {
      // Squares need more than 16 bits, so the sums are kept as 32-bit integers in two registers.
      // Their roots are narrowed back into one register of results.
      const SquaredLength<int16_t> length(a, b);
      return narrow<int16_t>(rootOf(length.lower), rootOf(length.upper));
    };
    return convertRow(lengths, width, root, x, y);
  }
  const auto sum = [](Words a, Words b) NUQI_INLINE_LAMBDA {
    return Words{_mm256_abs_epi16(a.bits)} + Words{_mm256_abs_epi16(b.bits)};
  };
  convertRow(lengths, width, sum, x, y);
}

// ---- Rows ---------------------------------------------------------------------------------------

// The images for the results. Those that the caller doesn't want are null.
template <typename D>
struct Results {
  Image<D> x, y, length;
  Image<float> angle;

  // Moves the images to the upper left corner of a part. Null images stay null, so later code can
  // still test which results are wanted. Only x and y of the part count, in pixels; its size isn't
  // used.
  Results at(const NuqRectL& part) const {
    const auto move = [&](auto image) {
      if (image.pixels != nullptr) image.pixels = image.row(part.y) + part.x;
      return image;
    };
    return {move(x), move(y), move(length), move(angle)};
  }
};

// Long rows are computed in pieces of this many columns, so that intermediate results fit into
// arrays on the stack. A row of 600 pixels gives pieces of 256, 256 and 88. Several arrays have
// exactly this size, so no piece may be longer.
constexpr int64_t pieceColumns = 256;

// Computes lengths and angles for a piece of a row of gradients.
template <typename D>
void measure(const D* dx, const D* dy, int64_t width, const Results<D>& results, NuqNormType norm) {
  // The gradients must be complete by now, since both lengths and angles are computed from them.
  // For integer gradients, width may be pieceColumns at most, because of the arrays below.
  if (results.length.pixels != nullptr) {
    storeLengths(dx, dy, results.length.pixels, width, norm);
  }
  float* const angles = results.angle.pixels;
  if (angles == nullptr) return;
  if constexpr (std::is_same_v<D, float>) {
    // The vertical derivative comes first, as in atan2(y, x).
    ownVmAtan2Entry_32f(dy, dx, angles, static_cast<int32_t>(width));
  } else {
    float floatX[pieceColumns], floatY[pieceColumns];
    // The angles are computed from floats, so integer gradients are only converted here, with a
    // function that leaves the values as they are.
    const auto same = [](Floats a) NUQI_INLINE_LAMBDA { return a; };
    convertRow(floatX, width, same, dx);
    convertRow(floatY, width, same, dy);
    ownVmAtan2Entry_32f(floatY, floatX, angles, static_cast<int32_t>(width));
  }
}

// The left and right edges of a region are only as wide as the mask reaches, so they are computed
// with scalars.
template <typename Sum>
using Single = std::conditional_t<std::is_same_v<Sum, float>, float, int32_t>;

// Loads a register, or a scalar, for each tap, and calls a function with a pointer to the middle
// one.
template <int taps, typename Load, typename Function>
NUQI_INLINE void withValues(Load load, Function function) {
  // With three taps, the array is {load(0), load(1), load(2)} and the function gets the address of
  // the second one, so it can use v[-1] to v[1]. The array ends with the call, so the pointer
  // mustn't be kept.
  const auto call = [=]<int... tap>(std::integer_sequence<int, tap...>) NUQI_INLINE_LAMBDA {
    const decltype(load(0)) values[] = {load(tap)...};
    function(values + taps / 2);
  };
  call(std::make_integer_sequence<int, taps>());
}

// Sums rows along columns, into a smoothed row and a row of slopes.
template <typename Smooth, typename Slope, typename Sum, typename T>
void sumDown(const T* const* rows, int64_t count, Sum* smooth, Sum* slopes) {
  // Fewer elements than a register holds are summed one by one, so that nothing is read or written
  // beyond them.
  if (count < Register<Sum>::count) {
    for (int64_t i = 0; i < count; ++i) {
      withValues<Smooth::taps>(
          [=](int tap) NUQI_INLINE_LAMBDA { return Single<Sum>(loadElement(rows[tap] + i)); },
          [=](const Single<Sum>* v) NUQI_INLINE_LAMBDA {
            // 16-bit sums are computed as 32-bit integers here and cast back to the type of the
            // row.
            smooth[i] = static_cast<Sum>(Smooth::of(v));
            slopes[i] = static_cast<Sum>(Slope::of(v));
          });
    }
    return;
  }
  forEachBlock<Register<Sum>::count>(0, count, [=](int64_t i) NUQI_INLINE_LAMBDA {
    // Each row is loaded once for both sums. Smooth::taps gives the number of rows for the slopes
    // too, so Slope must have its middle at the same tap.
    withValues<Smooth::taps>(
        [=](int tap) NUQI_INLINE_LAMBDA { return lanes::load<Sum>(rows[tap] + i); },
        [=](const Register<Sum>* v) NUQI_INLINE_LAMBDA {
          Smooth::of(v).store(smooth + i);
          Slope::of(v).store(slopes + i);
        });
  });
}

// Computes both derivatives from these two rows.
template <typename Slope, typename Smooth, typename Sum, typename D>
void sumAcross(const Sum* smooth, const Sum* slopes, int64_t width, D* dx, D* dy) {
  // Result i is computed from the sums i to i + taps - 1, so both rows of sums must have 2 * reach
  // more elements than there are results. The middle tap of result i is at i + reach.
  if (width < Register<Sum>::count) {
    const auto sumAt = [](auto taps, const Sum* sums) NUQI_INLINE_LAMBDA {
      using Taps = decltype(taps);
      D result;
      withValues<Taps::taps>(
          [=](int tap) NUQI_INLINE_LAMBDA { return Single<Sum>(sums[tap]); },
          [&](const Single<Sum>* v) NUQI_INLINE_LAMBDA { result = static_cast<D>(Taps::of(v)); });
      return result;
    };
    for (int64_t i = 0; i < width; ++i) {
      // The slope across the smoothed row gives the x derivative, and smoothing across the row of
      // slopes gives the y derivative. The vector branch below pairs them the same way.
      storeElement(dx + i, sumAt(Slope(), smooth + i));
      storeElement(dy + i, sumAt(Smooth(), slopes + i));
    }
    return;
  }
  forEachBlock<Register<Sum>::count>(0, width, [=](int64_t i) NUQI_INLINE_LAMBDA {
    const auto store = [=]<typename Taps>(Taps, const Sum* sums, D* results) NUQI_INLINE_LAMBDA {
      withValues<Taps::taps>(
          [=](int tap) NUQI_INLINE_LAMBDA { return Register<Sum>::load(sums + i + tap); },
          [=](const Register<Sum>* v) NUQI_INLINE_LAMBDA {
            const Register<Sum> sum = Taps::of(v);
            // Sums of the results' own type are stored as they are. Integer sums with float
            // results are converted only after the last addition, so the sums themselves are exact
            // integers.
            if constexpr (std::is_same_v<D, Sum>) {
              sum.store(results + i);
            } else {
              toRegister(toFloats(sum)).store(results + i);
            }
          });
    };
    store(Slope(), smooth, dx);
    store(Smooth(), slopes, dy);
  });
}

// Fills `all` with the registers that start at the first pixel of `here` and at each of the next
// ones.
template <typename T, size_t taps>
NUQI_INLINE void withNeighbours(Register<T> here, Register<T> next, Register<T> (&all)[taps]) {
  // The offsets are in bytes. For 16-bit elements and three taps, they are 0, 2 and 4: all[1]
  // holds elements 1 to 15 of `here` and the first of `next`, and all[2] starts one element later.
  const auto fill = [&]<int... tap>(std::integer_sequence<int, tap...>) NUQI_INLINE_LAMBDA {
    ((all[tap] = windowAt<tap * sizeof(T)>(here, next)), ...);
  };
  fill(std::make_integer_sequence<int, taps>());
}

// Both derivatives of 8u pixels. Their summation order doesn't matter, so sums stay in registers.
// Rows must be readable 32 bytes beyond their last pixel.
template <typename Smooth, typename Down, typename Across>
void sumBytes(const uint8_t* const* rows, int64_t width, int16_t* dx, int16_t* dy) {
  constexpr int taps = Smooth::taps;
  constexpr int64_t count = Words::count;
  struct Sums {
    Words smooth, slopes;
  };
  // Sums 16 columns from x on, for the smoothed row and the slopes. It always reads 16 bytes of
  // each row, even if fewer pixels are left, hence the readable bytes that are required behind the
  // rows.
  const auto sumsAt = [=](int64_t x) NUQI_INLINE_LAMBDA {
    Sums sums;
    withValues<taps>(
        [=](int tap) NUQI_INLINE_LAMBDA {
          return Words{_mm256_cvtepu8_epi16(
              _mm_loadu_si128(reinterpret_cast<const __m128i_u*>(rows[tap] + x)))};
        },
        [&](const Words* v) NUQI_INLINE_LAMBDA {
          sums = {Smooth::of(v), Down::of(v)};
        });
    return sums;
  };
  // Sixteen results need the sums of 16 + 2 * reach columns. The first 16 are in `here`, the
  // others are taken from the start of `next`.
  const auto store =
      [](const Sums& here, const Sums& next, int16_t* x, int16_t* y) NUQI_INLINE_LAMBDA {
        Words v[taps];
        withNeighbours(here.smooth, next.smooth, v);
        Across::of(v + taps / 2).store(x);
        withNeighbours(here.slopes, next.slopes, v);
        Smooth::of(v + taps / 2).store(y);
      };
  Sums here = sumsAt(0);
  // A full register of results is computed, but just the first `width` of them are copied, so
  // nothing is written beyond the row.
  if (width < count) {
    int16_t x[count], y[count];
    store(here, sumsAt(count), x, y);
    Register<int16_t>::load(x).storeFirst(dx, width);
    Register<int16_t>::load(y).storeFirst(dy, width);
    return;
  }
  int64_t x = 0;
  // The sums of the next columns become `here` in the following step, so each full step computes
  // just one new pair of sums. With a width of 40, this loop handles the results from 0 and from
  // 16.
  for (; x <= width - count; x += count) {
    const Sums next = sumsAt(x + count);
    store(here, next, dx + x, dy + x);
    here = next;
  }
  // The last register overlaps the one before it. With a width of 40, it starts at 24, so `here`,
  // which starts at 32, can't be used and both sums are computed anew. The results 24 to 31 are
  // written twice with the same values.
  if (x < width) {
    store(sumsAt(width - count), sumsAt(width), dx + width - count, dy + width - count);
  }
}

// The most sums for a piece, including the neighbours of its outermost pixels.
constexpr int64_t maxSums = pieceColumns + 4;

// Computes a row of results. `rows` start at the first pixel under the mask. The sums of 8u pixels
// fit into 16 bits.
template <typename Operator, int channels, typename T, typename D>
class GradientRow {
 public:
  // With a reach of 2, five rows are under the mask. maxSums leaves room for four additional
  // columns, so a larger reach would need larger arrays.
  static constexpr int reach = Operator::Across::reach, side = 2 * reach + 1;

  // Objects are created as {rows, results, norm}, so these members must stay public and in this
  // order, and the class can't have a constructor of its own.
  const T* rows[side];
  Results<D> results;
  NuqNormType norm;

  void filter(int64_t width) const {
    const int64_t endOfFull = width / 8 * 8;  // of the last full register
    if constexpr (sizeof(T) == 1 && channels == 1) {
      filterBytes(width);
    } else if constexpr (std::is_integral_v<T>) {
      filterColumns<Usual, Usual>(0, width);
    } else if constexpr (channels == 1) {
      // The last full register already uses the usual order. With a width of 21, endOfFull is 16,
      // so columns 0 to 7 use the other order and 8 to 20 the usual one. Below 16, the first call
      // has nothing to do.
      const int64_t last = std::max<int64_t>(endOfFull - 8, 0);
      filterColumns<Usual, taps::Sum<Smooth, Order::Other>>(0, last);
      filterColumns<Usual, Usual>(last, width);
    } else if constexpr (reach == 1) {
      filterColumns<Usual, Usual>(0, width);
    } else {
      // The first eight columns, including the neighbours on the left, have a summation order of
      // their own.
      filterColumns<taps::Sum<taps::Binomial5, Order::Other>,
                    taps::Sum<taps::Binomial5AcrossSecond, Order::Small>>(0, endOfFull);
      // These are the fewer than eight columns that are left, or none. With a width of 21, they
      // are 16 to 20. A row shorter than eight pixels is computed here as a whole.
      filterColumns<taps::Sum<Binomial5InTwoProducts>, Usual>(endOfFull, width);
    }
  }

  // Computes several narrow rows that follow each other in memory.
  void filterNarrow(int64_t width) const {
    if constexpr (channels == 1 || reach == 1) {
      filterColumns<Usual, Usual>(0, width);
    } else {
      // With isNarrow, the order of the first columns holds for the whole joined row, since each
      // of its short rows would start anew.
      filterColumns<taps::Sum<Binomial5InTwoProducts>, Usual, true>(0, width);
    }
  }

 private:
  using Smooth =
      std::conditional_t<channels == 1, typename Operator::Smooth, typename Operator::Coloured>;
  using Usual = taps::Sum<Smooth>;
  using Down = taps::Sum<typename Operator::Down>;
  using Across = taps::Sum<typename Operator::Across>;
  using Sum = std::conditional_t<std::is_same_v<T, float>, float, Wide<T>>;

  // If just the two derivatives are wanted, rows needn't be split into pieces.
  void filterBytes(int64_t width) const {
    const auto& [dx, dy, length, angle] = results;
    // Lengths and angles are computed from at most pieceColumns gradients at a time, so the row
    // stays whole only without them. Both derivatives must be wanted too, since the arrays for
    // unwanted ones hold just one piece.
    const bool isWhole = dx.pixels != nullptr && dy.pixels != nullptr && length.pixels == nullptr &&
                         angle.pixels == nullptr;
    const int64_t maxColumns = isWhole ? width : pieceColumns;
    for (int64_t x = 0; x < width; x += maxColumns) {
      const T* under[side];
      for (int i = 0; i < side; ++i) under[i] = rows[i] + x;
      D keptX[pieceColumns], keptY[pieceColumns];
      // Derivatives that the caller doesn't want are still computed, since lengths and angles
      // depend on them, but they go into an array on the stack.
      D* const toX = dx.pixels != nullptr ? dx.pixels + x : keptX;
      D* const toY = dy.pixels != nullptr ? dy.pixels + x : keptY;
      const int64_t columns = std::min(width - x, maxColumns);
      sumBytes<Usual, Down, Across>(under, columns, toX, toY);
      if (!isWhole) measure(toX, toY, columns, results.at({x, 0, columns, 1}), norm);
    }
  }

  // FirstDown is the summation order down the first eight columns, or down all of them if isNarrow.
  template <typename FirstDown, typename SmoothAcross, bool isNarrow = false>
  void filterColumns(int64_t begin, int64_t end) const {
    for (int64_t x = begin; x < end; x += pieceColumns) {
      // Neighbours on both sides are summed too: 256 results under a 5x5 mask need 260 columns,
      // which is maxSums. Pieces share no sums, so the neighbours at their borders are computed
      // twice.
      const int64_t width = std::min(end - x, pieceColumns), columns = width + 2 * reach;
      alignas(32) Sum smooth[maxSums * channels], slopes[maxSums * channels];
      const T* under[side];
      // Columns are counted in pixels, while the rows hold `channels` elements for each.
      for (int i = 0; i < side; ++i) under[i] = rows[i] + x * channels;
      sumDown<Usual, Down>(under, columns * channels, smooth, slopes);
      if constexpr (!std::is_same_v<FirstDown, Usual>) {
        // These sums replace the first ones of the smoothed row, so this must follow sumDown and
        // precede sumAcross. The slopes stay as they are. The eight columns include the left
        // neighbours, and later pieces keep the usual order throughout.
        const int64_t first = std::min(columns, isNarrow ? pieceColumns : 8);
        if (x == begin) taps::sumRows<Sum, FirstDown>(smooth, first * channels, under);
      }

      D keptX[pieceColumns], keptY[pieceColumns];
      D* const dx = results.x.pixels != nullptr ? results.x.pixels + x : keptX;
      D* const dy = results.y.pixels != nullptr ? results.y.pixels + x : keptY;
      if constexpr (channels == 1) {
        sumAcross<Across, SmoothAcross>(smooth, slopes, width, dx, dy);
      } else {
        D allX[3][pieceColumns], allY[3][pieceColumns];
        Sum smoothPlanes[3][maxSums], slopePlanes[3][maxSums];
        // Once each channel has its own row, the neighbour of an element is the next one in
        // memory, so sumAcross works as for a single channel.
        deinterleave(smooth, smoothPlanes, columns);
        deinterleave(slopes, slopePlanes, columns);
        for (int c = 0; c < 3; ++c) {
          sumAcross<Across, SmoothAcross>(smoothPlanes[c], slopePlanes[c], width, allX[c], allY[c]);
        }
        const Gradients3<D> all = {{allX[0], allX[1], allX[2]}, {allY[0], allY[1], allY[2]}};
        // Both calls get the x and y derivatives of all three channels, because the longest
        // gradient depends on both. measure then needs just the chosen pair.
        storeLongest<true>(dx, width, all);
        storeLongest<false>(dy, width, all);
      }
      measure(dx, dy, width, results.at({x, 0, width, 1}), norm);
    }
  }
};

// Filters the rows of a narrow part as a single one, and drops the results in between. Returns
// false if the part is too wide for that, or if there are gaps between its rows; copies of edges
// have none.
template <typename Row>
bool filterNarrow(Image<const float> windows, int64_t channels, const Region& part,
                  const Results<float>& results, NuqNormType norm) {
  const int64_t across = part.width + 2 * Row::reach;
  // Joining rows works only if each one starts right behind the previous one. For two
  // single-channel pixels under a 3x3 mask, `across` is 4, so the step must be 16 bytes.
  if (part.width > 4 || windows.step != across * channels * int64_t{sizeof(float)}) return false;
  const Image<float> wanted[] = {results.x, results.y, results.length, results.angle};
  // `across` is 8 at most, as 4 pixels with 2 neighbours on each side, so at least 32 rows fit
  // into the arrays.
  const int64_t maxRows = pieceColumns / across;
  for (int64_t y = 0; y < part.height; y += maxRows) {
    const int64_t height = std::min(part.height - y, maxRows);
    float kept[4][pieceColumns];
    const auto room = [&](int i) {
      // Unwanted results stay null, so GradientRow doesn't compute lengths or angles for nothing.
      // The order must be that of `wanted` and of the members of Results.
      return Image<float>{wanted[i].pixels == nullptr ? nullptr : kept[i], 0};
    };
    Row row = {{}, {room(0), room(1), room(2), room(3)}, norm};
    for (int i = 0; i < Row::side; ++i) row.rows[i] = windows.row(y + i);
    // Result j * across + i belongs to pixel i of row j. With two pixels, a reach of 1 and three
    // rows, 10 results are computed: 0, 1, 4, 5, 8 and 9 are copied, while 2, 3, 6 and 7 mix the
    // end of one row with the start of the next.
    row.filterNarrow((height - 1) * across + part.width);
    for (int i = 0; i < 4; ++i) {
      if (wanted[i].pixels == nullptr) continue;
      for (int64_t j = 0; j < height; ++j) {
        copyBytes(wanted[i].row(y + j), kept[i] + j * across,
                  static_cast<size_t>(part.width) * sizeof(float));
      }
    }
  }
  return true;
}

// Filtering and gradientWorkBytes must both use these options, so that the buffer is measured for
// the same split that is used later.
constexpr SplitOptions splitOf(int reach) {
  return {.minSize = 4 * int64_t{reach}};
}

template <typename Operator, Layout layout, typename T, typename D>
void filter(Image<const T> src, const Results<D>& results, const Region& region, NuqNormType norm,
            const Border<T>& border, void* buffer) {
  using Row = GradientRow<Operator, elementsOf(layout), T, D>;
  const Mask mask(Row::side, Row::side);
  const auto filterRow = [&](auto rowAt, int64_t x, int64_t y, int64_t width) {
    // The results are moved to the first pixel of this row, so GradientRow counts its columns from
    // 0.
    Row row = {{}, results.at({x, y, width, 1}), norm};
    for (int i = 0; i < Row::side; ++i) row.rows[i] = rowAt(i);
    row.filter(width);
  };
  // For floats, the summation order starts anew in each part.
  if constexpr (std::is_integral_v<T>) {
    // The order of integer sums doesn't matter, so the region may be split in any way. The
    // caller's buffer isn't used here, which is why gradientWorkBytes returns 0 for these types.
    filterRows(layout, src, region, border, mask,
               [&](const MaskRows<T>& rows, int64_t x, int64_t y, int64_t width) {
                 filterRow([&](int i) { return rows.row(i); }, x, y, width);
               });
  } else {
    filterParts(
        layout, src, region, border, mask, reinterpret_cast<T*>(buffer),
        [&](Image<const T> windows, const NuqRectL& part) {
          const Region region(part.width, part.height);
          if (filterNarrow<Row>(windows, elementsOf(layout), region, results.at(part), norm)) {
            return;
          }
          for (int64_t y = 0; y < part.height; ++y) {
            // The windows start at the first pixel under the mask for the first result of the
            // part, so row y + i is line i of the mask for result y. The results are placed
            // relative to the whole region instead.
            filterRow([&](int i) { return windows.row(y + i); }, part.x, part.y + y, part.width);
          }
        },
        splitOf(Row::reach));
  }
}

// ---- Calls --------------------------------------------------------------------------------------

template <typename T>
NuqStatus checkStep(const Image<T>& image) {
  // Zero and negative steps are refused before the alignment is checked. For floats, a step of 10
  // is positive but no multiple of 4, so it gives nuqErrStepAlignment.
  if (image.step < 1) return nuqErrStep;
  return image.step % static_cast<int64_t>(sizeof(T)) == 0 ? nuqOk : nuqErrStepAlignment;
}
// Images that the caller doesn't want have no step to check.
template <typename T>
NuqStatus checkResult(const Image<T>& image) {
  return image.pixels == nullptr ? nuqOk : checkStep(image);
}

NuqStatus checkNorm(NuqNormType norm) {
  return norm == nuqNormL1 || norm == nuqNormL2 ? nuqOk : nuqErrBadArgument;
}

template <typename Family>
NuqStatus checkMask(NuqMaskSize mask) {
  // Asks whether the family has a member Large, so a new family gets 5x5 masks just by defining
  // one.
  const bool isLarge = mask == nuqMask5x5 && requires {
    typename Family::Large;
  };
  return mask == nuqMask3x3 || isLarge ? nuqOk : nuqErrMaskSize;
}

template <typename Family, Layout layout, typename T, typename D>
NuqStatus computeGradients(Image<const T> src, const Results<D>& results, NuqSize roiSize,
                           NuqMaskSize mask, NuqNormType norm, NuqBorderType borderType,
                           const T* borderValue, void* buffer) {
  const Region region(roiSize);
  // The norm matters only for lengths, so it is checked only if these are wanted. Everything is
  // checked before the first result is written.
  if (NuqStatus status = firstError(
          knownBorder(borderType, nuqBorderReplicate, nuqBorderMirror, nuqBorderConstant),
          notNull(src.pixels), checkStep(src), notNull(buffer), checkResult(results.x),
          checkResult(results.y), checkResult(results.length),
          results.length.pixels == nullptr ? nuqOk : checkNorm(norm), checkResult(results.angle),
          notEmpty(region), notNull(borderValue), checkMask<Family>(mask))) {
    return status;
  }
  const Border<T> border(layout, borderType, borderValue);
  // Families without Large must not even name it, hence the check at compile time. checkMask has
  // already refused 5x5 masks for them, so Small is right for whatever is left.
  if constexpr (requires { typename Family::Large; }) {
    if (mask == nuqMask5x5) {
      filter<typename Family::Large, layout>(src, results, region, norm, border, buffer);
      return nuqOk;
    }
  }
  filter<typename Family::Small, layout>(src, results, region, norm, border, buffer);
  return nuqOk;
}

template <typename T, typename D>
NuqStatus filterSobel(Image<const T> src, Image<D> dst, NuqSize roiSize, NuqMaskSize mask,
                      NuqNormType norm, NuqBorderType borderType, T borderValue, void* buffer) {
  const auto isAligned = [](const auto& image) {
    return image.step % static_cast<int64_t>(sizeof(*image.pixels)) == 0;
  };
  // These checks are stricter than those of computeGradients: the norm is always checked, and
  // mirrored borders are refused. A step of 0 passes as aligned here and is refused later by
  // checkStep.
  if (NuqStatus status = firstError(
          notNull(src.pixels, dst.pixels, buffer), notEmpty(Region(roiSize)),
          isAligned(src) && isAligned(dst) ? nuqOk : nuqErrStepAlignment, checkMask<Sobel>(mask),
          checkNorm(norm), knownBorder(borderType, nuqBorderReplicate, nuqBorderConstant))) {
    return status;
  }
  // Only the lengths are wanted, so the derivatives go into the arrays on the stack, piece by
  // piece.
  return computeGradients<Sobel, Layout::C1, T, D>(
      src, {{}, {}, dst, {}}, roiSize, mask, norm, borderType, &borderValue, buffer);
}

}  // namespace

ByteCount gradientWorkBytes(int side, NuqDataType type, Layout layout, const Region& region) {
  if (type != nuqDataType32f) return 0;
  return elementsOfStrips(layout, region, Mask(side, side), splitOf(side / 2)) * sizeOf(type);
}

}  // namespace nuqi

using namespace nuqi;

// Fixed: callers rely on this size. It covers two rows of results, and a bordered copy of an edge,
// or of the whole region if it is small. If a smaller region needs more, it covers that.
NuqStatus nuqiGradientVectorGetBufferSize(NuqSize roiSize, NuqMaskSize maskSize,
                                          NuqDataType dataType, int32_t numChannels,
                                          int32_t* bufferSize) {
  const Region region(roiSize);
  // Sobel stands for all families here, since the size doesn't depend on the family and Sobel
  // accepts both masks.
  if (NuqStatus status =
          firstError(notNull(bufferSize), notEmpty(region), checkMask<Sobel>(maskSize))) {
    return status;
  }
  const int64_t elementBytes = elementBytesOf(dataType);
  if (elementBytes == 0) return nuqErrDataType;
  if (numChannels != 1 && numChannels != 3) return nuqErrChannelCount;
  const int side = maskSize == nuqMask3x3 ? 3 : 5, reach = side / 2;
  const int64_t smaller = std::min(region.width, region.height);
  const int64_t larger = std::max(region.width, region.height);
  // Under a 5x5 mask, a region whose smaller side is 6 is below 8, so it counts as a whole with
  // its borders, as 10 rows. From 8 on, strips of 6 rows are enough.
  const int64_t rows = smaller < 4 * reach ? smaller + 2 * reach : 3 * reach;
  const ByteCount strip = ByteCount(larger + 2 * reach) * rows * (numChannels * elementBytes);
  // Two rows of results take 4 bytes per column for 16-bit results of 8u pixels, and 8 for floats.
  // For 640x480 single-channel floats under a 3x3 mask, the strip is 642 * 3 * 4 = 7704 bytes, and
  // the sum is 5120 + 7704 = 12824.
  const ByteCount fixed = ByteCount(region.width) * (elementBytes == 1 ? 4 : 8) + strip;
  const Layout layout = numChannels == 1 ? Layout::C1 : Layout::C3;
  return reportSize(max(fixed, gradientWorkBytes(side, dataType, layout, region)), bufferSize);
}

NuqStatus nuqiFilterSobelGetBufferSize(NuqSize roiSize, NuqMaskSize maskSize, NuqNormType normType,
                                       NuqDataType srcDataType, NuqDataType dstDataType,
                                       int32_t numChannels, int32_t* bufferSize) {
  if (NuqStatus status = firstError(checkMask<Sobel>(maskSize), checkNorm(normType))) return status;
  const bool isKnown =
      dstDataType == nuqDataType16s
          ? srcDataType == nuqDataType8u
          : dstDataType == nuqDataType32f &&
                (srcDataType == nuqDataType16u || srcDataType == nuqDataType16s ||
                 srcDataType == nuqDataType32f);
  // The accepted pairs are those for which SOBEL defines functions below, so a new pair must be
  // added in both places.
  if (!isKnown) return nuqErrDataType;
  if (numChannels != 1) return nuqErrChannelCount;
  return nuqiGradientVectorGetBufferSize(roiSize, maskSize, srcDataType, 1, bufferSize);
}

// `name` is both a part of the function's name and the family that is passed to computeGradients,
// so it must be spelled like the struct. The border value is a parameter, so its address stays
// valid for the whole call.
#define FORM(name, code, T, D, form, layout)                                                     \
  NuqStatus nuqiGradientVector##name##_##code##_##form##R(                                       \
      const T* src, int32_t srcStep, D* gx, int32_t gxStep, D* gy, int32_t gyStep, D* magnitude, \
      int32_t magnitudeStep, float* angle, int32_t angleStep, NuqSize roiSize,                   \
      NuqMaskSize maskSize, NuqNormType normType, NuqBorderType borderType,                      \
      PerChannel<T, Layout::layout> borderValue, void* buffer) {                                 \
    return computeGradients<name, Layout::layout, T, D>(                                         \
        {src, srcStep},                                                                          \
        {{gx, gxStep}, {gy, gyStep}, {magnitude, magnitudeStep}, {angle, angleStep}}, roiSize,   \
        maskSize, normType, borderType, addressOf(borderValue), buffer);                         \
  }
// C3C1 has three channels in the source but one in each result, since a single channel is chosen
// per pixel.
#define TYPE(name, code, T, D)   \
  FORM(name, code, T, D, C1, C1) \
  FORM(name, code, T, D, C3C1, C3)
#define FAMILY(name)                  \
  TYPE(name, 8u16s, uint8_t, int16_t) \
  TYPE(name, 16s32f, int16_t, float)  \
  TYPE(name, 16u32f, uint16_t, float) \
  TYPE(name, 32f, float, float)

// Each line defines eight functions, for four pairs of types with one and three channels.
FAMILY(Prewitt)
FAMILY(Scharr)
FAMILY(Sobel)

#define SOBEL(code, T, D)                                                                  \
  NuqStatus nuqiFilterSobel_##code##_C1R(                                                  \
      const T* src, int32_t srcStep, D* dst, int32_t dstStep, NuqSize roiSize,             \
      NuqMaskSize maskSize, NuqNormType normType, NuqBorderType borderType, T borderValue, \
      void* buffer) {                                                                      \
    return filterSobel<T, D>({src, srcStep}, {dst, dstStep}, roiSize, maskSize, normType,  \
                             borderType, borderValue, buffer);                             \
  }
SOBEL(8u16s, uint8_t, int16_t)
SOBEL(16s32f, int16_t, float)
SOBEL(16u32f, uint16_t, float)
SOBEL(32f, float, float)
