// Rows that are extended by a border, and copies of a region into a larger image with a border
// around it. The kinds of border only differ in which pixel of the region a position outside of it
// repeats. Everything else is shared and moves pixels as plain bytes.
#include "data/border.h"

#include <nuqi/copy_border.h>

#include <algorithm>
#include <array>

#include "core/check.h"
#include "core/rows.h"
#include "data/copy.h"
#include "frame/alias.h"

namespace nuqi {
namespace {

using borders::End;
using borders::Kind;
using borders::Rows;

// How a region repeats along an axis. A mirrored region does so after it has run forwards and
// backwards. The phase of a position is the corresponding position in the first period.
struct Fold {
  int64_t period;
  bool isMirrored;

  Fold(Kind kind, int64_t size)
      : period(kind == Kind::Wrap ? size : std::max<int64_t>(2 * size - 2, 1)),
        isMirrored(kind == Kind::Mirror) {}

  int64_t phaseOf(int64_t position) const {
    const int64_t remainder = position % period;
    return remainder < 0 ? remainder + period : remainder;
  }
  int64_t positionOf(int64_t phase) const {
    return isMirrored ? std::min(phase, period - phase) : phase;
  }
};

// The position inside the region whose pixel a position on the same axis repeats.
int64_t positionInside(Kind kind, int64_t position, int64_t size) {
  if (position >= 0 && position < size) return position;
  if (kind == Kind::Const || kind == Kind::Replicate) return position < 0 ? 0 : size - 1;
  const Fold fold(kind, size);
  return fold.positionOf(fold.phaseOf(position));
}

// Splits a range on one axis into the pixels before, inside and after the region.
struct Span {
  int64_t before, inside, after;

  Span(int64_t start, int64_t size, int64_t regionSize)
      : before(std::clamp<int64_t>(-start, 0, size)),
        after(std::clamp<int64_t>(start + size - regionSize, 0, size)) {
    inside = size - before - after;
  }
};

// Copies pixels of one size. The alpha of AC4 pixels stays unchanged in the destination.
template <int64_t bytes, int64_t movedBytes>
struct Pixel {
  static NUQI_INLINE void copy(const char* from, char* to) { std::memcpy(to, from, movedBytes); }

  static NUQI_INLINE void copyRow(const char* from, char* to, int64_t width) {
    if constexpr (movedBytes == bytes) {
      ownMemCopyRow(from, to, width * bytes);
    } else {
      copyRegion({from, 0}, {to, 0}, {width, 1});
    }
  }

  static void copyRegion(Image<const char> src, Image<char> dst, const Region& region) {
    if constexpr (movedBytes == bytes) {
      ownCopy2D_8u(src, dst, region.width * bytes, region.height);
    } else {
      using Element = std::conditional_t<bytes == 4, uint8_t,
                                         std::conditional_t<bytes == 8, uint16_t, uint32_t>>;
      copyColours<Element>({reinterpret_cast<const Element*>(src.pixels), src.step},
                           {reinterpret_cast<Element*>(dst.pixels), dst.step}, region);
    }
  }

  // Fills a row with a repeating region. Most of a long row is copied from its own beginning.
  static NUQI_INLINE void repeatRegion(const char* region, Fold fold, int64_t phase, char* row,
                                       int64_t width) {
    int64_t done = fold.period;
    while (done < 16) done *= 2;
    done = std::min(done, width);
    for (int64_t x = 0; x < done; ++x) {
      copy(region + fold.positionOf(phase) * bytes, row + x * bytes);
      if (++phase == fold.period) phase = 0;
    }
    for (; done < width; done *= 2) {
      copyRow(row, row + done * bytes, std::min(done, width - done));
    }
  }
  static NUQI_INLINE void fillRow(const char* pixel, char* row, int64_t width) {
    repeatRegion(pixel, {Kind::Wrap, 1}, 0, row, width);
  }

  static NUQI_INLINE __m128i shuffled(const End& end, const char* from) {
    const auto beside = _mm_loadu_si128(reinterpret_cast<const __m128i_u*>(from + end.from));
    return _mm_or_si128(_mm_shuffle_epi8(beside, end.order), end.constant);
  }

  static NUQI_INLINE void copyEnd(const Rows& rows, const End& end, const char* from, char* to) {
    const char* const pixel = rows.kind == Kind::Const ? rows.constant : from + end.from;
    to += end.to;
    switch (end.way) {
      case End::None:
        return;
      case End::Shuffled:
        return _mm_storeu_si128(reinterpret_cast<__m128i_u*>(to), shuffled(end, from));
      case End::Stepped:
        for (int64_t x = 0; x < end.width; ++x) copy(pixel + x * end.step, to + x * bytes);
        return;
      case End::Filled:
        return fillRow(pixel, to, end.width);
      case End::Folded:
        return repeatRegion(from, {rows.kind, rows.region.width}, end.phase, to, end.width);
    }
  }

  // Copies rows with both ends. In place, the pixels inside the region are already where they
  // belong. The loop uses local copies, since the compiler must assume that stores to pixels change
  // the record.
  static void copyRows(const Rows& rows, Image<const char> src, int64_t height, Image<char> dst) {
    const End left = rows.left, right = rows.right;
    const int64_t insideFrom = rows.insideFrom, insideTo = rows.insideTo;
    const int64_t width = src.pixels + insideFrom == dst.pixels + insideTo ? 0 : rows.insideWidth;
    const bool areShuffled = left.way == End::Shuffled && right.way == End::Shuffled;
    for (int64_t y = 0; y < height; ++y) {
      const char* const from = src.row(y);
      char* const to = dst.row(y);
      if (width > 0) copyRow(from + insideFrom, to + insideTo, width);
      if (areShuffled) {
        // Loads both ends before storing either. In place, the second load would otherwise wait for
        // the first store.
        const __m128i first = shuffled(left, from), second = shuffled(right, from);
        _mm_storeu_si128(reinterpret_cast<__m128i_u*>(to + left.to), first);
        _mm_storeu_si128(reinterpret_cast<__m128i_u*>(to + right.to), second);
      } else {
        copyEnd(rows, left, from, to);
        copyEnd(rows, right, from, to);
      }
    }
  }

  // For each byte of a row, its offset within the pixel.
  static constexpr auto offsetsInPixel = [] {
    std::array<uint8_t, 32> all{};
    for (int i = 0; i < 32; ++i) all[i] = i % bytes;
    return all;
  }();
};

}  // namespace

struct borders::PixelMoves {
  int64_t bytes, movedBytes;
  const uint8_t* offsetsInPixel;
  void (*copyRows)(const Rows&, Image<const char>, int64_t, Image<char>);
  void (*fillRow)(const char*, char*, int64_t);
  void (*copyRegion)(Image<const char>, Image<char>, const Region&);
};

namespace {

using borders::PixelMoves;

template <int64_t bytes, int64_t movedBytes = bytes>
constexpr PixelMoves movesOfSize{
    bytes,
    movedBytes,
    Pixel<bytes, movedBytes>::offsetsInPixel.data(),
    Pixel<bytes, movedBytes>::copyRows,
    Pixel<bytes, movedBytes>::fillRow,
    Pixel<bytes, movedBytes>::copyRegion};

template <typename T, Layout layout>
constexpr const PixelMoves& movesOf =
    movesOfSize<elementsOf(layout) * sizeof(T), processedChannels(layout) * sizeof(T)>;

// A narrow border is made in one register, from the 16 bytes at its end of the region. The register
// also covers pixels of the region beside the border, which are stored once more with the same
// values.
void shuffleEnd(const Rows& rows, End& end, bool isLeft) {
  const int64_t pixel = rows.moves->bytes, bytes = end.width * pixel;
  const auto repeat = [](int64_t value) { return _mm_set1_epi8(static_cast<char>(value)); };
  const __m128i position = _mm_setr_epi8(0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15);
  const __m128i isBorder = isLeft ? _mm_cmpgt_epi8(repeat(bytes), position)
                                  : _mm_cmpgt_epi8(position, repeat(15 - bytes));
  // On the left, pixels start at the first of the 16 bytes. On the right, they end at the last.
  const auto* const offsetsInPixel =
      rows.moves->offsetsInPixel + (isLeft ? 0 : (pixel - 16 % pixel) % pixel);
  const __m128i inPixel = _mm_loadu_si128(reinterpret_cast<const __m128i_u*>(offsetsInPixel));

  __m128i border = _mm_add_epi8(inPixel, repeat(isLeft ? 0 : 16 - pixel));
  if (rows.kind == Kind::Mirror) {
    const __m128i first = repeat(isLeft ? bytes : 32 - 2 * pixel - bytes);
    border = _mm_add_epi8(_mm_sub_epi8(first, position), _mm_add_epi8(inPixel, inPixel));
  } else if (rows.kind == Kind::Const) {
    const auto constant = _mm_load_si128(reinterpret_cast<const __m128i*>(rows.constant));
    end.constant = _mm_and_si128(_mm_shuffle_epi8(constant, inPixel), isBorder);
    border = repeat(-1);
  }
  end.order =
      _mm_blendv_epi8(_mm_add_epi8(position, repeat(isLeft ? -bytes : bytes)), border, isBorder);
  end.from = isLeft ? 0 : rows.region.width * pixel - 16;
  end.to = isLeft ? 0 : rows.part.width * pixel - 16;
  end.way = End::Shuffled;
}

// How to make the pixels beyond the region, starting at this column.
End endAt(const Rows& rows, int64_t column, int64_t width) {
  End end;
  if (width == 0) return end;
  const int64_t pixel = rows.moves->bytes;
  end.width = width;
  const int64_t shuffled = (rows.kind == Kind::Mirror ? width + 1 : width) * pixel;
  if (shuffled <= 16 && rows.insideWidth * pixel >= 16 && rows.kind != Kind::Wrap &&
      rows.moves->movedBytes == pixel) {
    shuffleEnd(rows, end, column < 0);
    return end;
  }
  const int64_t first = positionInside(rows.kind, column, rows.region.width);
  end.from = first * pixel;
  end.to = (column - rows.part.x) * pixel;
  if (rows.kind == Kind::Const || rows.kind == Kind::Replicate || rows.region.width == 1) {
    end.way = width > 16 ? End::Filled : End::Stepped;
  } else {
    const int64_t last = positionInside(rows.kind, column + width - 1, rows.region.width);
    const int64_t step = rows.kind == Kind::Mirror ? -1 : 1;
    end.way = last - first == step * (width - 1) ? End::Stepped : End::Folded;
    end.step = step * pixel;
    if (end.way == End::Folded) end.phase = Fold(rows.kind, rows.region.width).phaseOf(column);
  }
  return end;
}

}  // namespace

borders::Rows::Rows(const PixelMoves& pixelMoves, Kind borderKind, Image<const char> source,
                    const Region& sourceRegion, const char* value, const NuqRectL& borderedPart)
    : moves(&pixelMoves), kind(borderKind), src(source), region(sourceRegion), part(borderedPart) {
  // A copy, since the caller's constant may lie in the destination.
  if (kind == Kind::Const) std::memcpy(constant, value, static_cast<size_t>(moves->movedBytes));
  const Span columns(part.x, part.width, region.width);
  insideFrom = (part.x + columns.before) * moves->bytes;
  insideTo = columns.before * moves->bytes;
  insideWidth = columns.inside;
  left = endAt(*this, part.x, columns.before);
  right = endAt(*this, part.x + columns.before + columns.inside, columns.after);
}

void borders::Rows::copy(int64_t y, int64_t height, Image<char> dst) const {
  const Span rows(y, height, region.height);
  const int64_t firstBelow = rows.before + rows.inside;
  moves->copyRows(
      *this, {src.row(y + rows.before), src.step}, rows.inside, {dst.row(rows.before), dst.step});
  // Rows beyond the region repeat others, most of which are already in the destination.
  const auto copyBeyond = [&](int64_t begin, int64_t end) {
    for (int64_t i = begin; i < end; ++i) {
      const int64_t repeated = repeatedRow(y + i), position = repeated - y;
      if (kind == Kind::Const) {
        moves->fillRow(constant, dst.row(i), part.width);
      } else if (position >= rows.before && position < firstBelow) {
        moves->copyRegion({dst.row(position), 0}, {dst.row(i), 0}, {part.width, 1});
      } else {
        moves->copyRows(*this, {src.row(repeated), 0}, 1, {dst.row(i), 0});
      }
    }
  };
  copyBeyond(0, rows.before);
  copyBeyond(firstBelow, height);
}

void borders::Rows::copyRow(int64_t y, char* dst) const {
  if (y < 0 || y >= region.height) return copy(y, 1, {dst, 0});
  moves->copyRows(*this, {src.row(y), 0}, 1, {dst, 0});
}

int64_t borders::Rows::repeatedRow(int64_t y) const {
  return kind == Kind::Const ? y : positionInside(kind, y, region.height);
}

int64_t borders::Rows::repeatedColumn(int64_t x) const {
  return kind == Kind::Const ? x : positionInside(kind, x, region.width);
}

borders::Rows borders::rowsOf(int64_t pixelBytes, Image<const char> src, Region region,
                              NuqBorderType type, const char* value, NuqRectL part) {
  constexpr const PixelMoves* sizes[] = {
      &movesOfSize<1>, &movesOfSize<2>, &movesOfSize<3>,  &movesOfSize<4>,
      &movesOfSize<6>, &movesOfSize<8>, &movesOfSize<12>, &movesOfSize<16>};
  const PixelMoves* const* moves = sizes;
  while ((*moves)->bytes != pixelBytes) ++moves;

  // On sides in memory, the region is extended to contain the part.
  const int64_t left = (type & nuqBorderInMemoryLeft) != 0 ? std::max<int64_t>(-part.x, 0) : 0;
  const int64_t top = (type & nuqBorderInMemoryTop) != 0 ? std::max<int64_t>(-part.y, 0) : 0;
  if ((type & nuqBorderInMemoryRight) != 0) {
    region.width = std::max(region.width, part.x + part.width);
  }
  if ((type & nuqBorderInMemoryBottom) != 0) {
    region.height = std::max(region.height, part.y + part.height);
  }
  src.pixels = src.row(-top) - left * pixelBytes;
  region.width += left;
  region.height += top;
  part.x += left;
  part.y += top;

  const NuqBorderType base = kindOf(type);
  const Kind kind = base == nuqBorderMirror     ? Kind::Mirror
                    : base == nuqBorderConstant ? Kind::Const
                                                : Kind::Replicate;
  return Rows(**moves, kind, src, region, value, part);
}

namespace {

// The sizes and the position that a call takes: the region, the larger image, and where in it the
// region goes.
struct Frame {
  Region region;
  Region image;
  int64_t top;
  int64_t left;
};

NuqStatus fits(const Frame& frame) {
  return !frame.region.isEmpty() && !frame.image.isEmpty() && frame.top >= 0 && frame.left >= 0 &&
                 frame.image.width - frame.left >= frame.region.width &&
                 frame.image.height - frame.top >= frame.region.height
             ? nuqOk
             : nuqErrSize;
}

// If the images overlap, the region is first moved to its position in the destination, and the
// border is made from there.
void copyWithBorder(const PixelMoves& pixel, Kind kind, Image<const char> src, Image<char> dst,
                    const Frame& frame, const char* value) {
  const auto spanOf = [&](Image<const char> image, const Region& region) {
    return ByteSpan(image.pixels, image.step, region.width * pixel.bytes, region.height);
  };
  // This copies the value before the region is moved, since the value may lie in the destination.
  Rows rows(pixel, kind, src, frame.region, value,
            {-frame.left, -frame.top, frame.image.width, frame.image.height});
  if (spanOf(src, frame.region).overlaps(spanOf({dst.pixels, dst.step}, frame.image))) {
    const Image<char> inside{dst.row(frame.top) + frame.left * pixel.bytes, dst.step};
    const bool isThere = src.pixels == inside.pixels && src.step == inside.step;
    if (!isThere) pixel.copyRegion(src, inside, frame.region);
    rows.src = {inside.pixels, inside.step};
  }
  rows.copy(-frame.top, frame.image.height, dst);
}

// Constant borders need a value; for other kinds it is null.
[[gnu::noinline]] NuqStatus copyInPlace(const PixelMoves& pixel, Kind kind, Image<char> srcDst,
                                        const Frame& frame, const char* value) {
  if (NuqStatus status =
          firstError(notNull(srcDst.pixels), kind == Kind::Const ? notNull(value) : nuqOk,
                     positiveSteps(srcDst.step), fits(frame))) {
    return status;
  }
  const Image<char> dst{srcDst.row(-frame.top) - frame.left * pixel.bytes, srcDst.step};
  copyWithBorder(pixel, kind, {srcDst.pixels, srcDst.step}, dst, frame, value);
  return nuqOk;
}

// Equal pointers mean in place, except for constant borders. The source's step is then ignored, but
// a wrapped border still checks it.
[[gnu::noinline]] NuqStatus copyBordered(const PixelMoves& pixel, Kind kind, Image<const char> src,
                                         Image<char> dst, const Frame& frame, const char* value) {
  const bool isInPlace = src.pixels == dst.pixels && kind != Kind::Const;
  if (isInPlace && kind != Kind::Wrap) return copyInPlace(pixel, kind, dst, frame, value);
  if (NuqStatus status =
          firstError(notNull(src.pixels, dst.pixels), positiveSteps(src.step, dst.step),
                     fits(frame), kind == Kind::Const ? notNull(value) : nuqOk)) {
    return status;
  }
  if (isInPlace) return copyInPlace(pixel, kind, dst, frame, value);
  copyWithBorder(pixel, kind, src, dst, frame, value);
  return nuqOk;
}

}  // namespace

}  // namespace nuqi

using namespace nuqi;

#define COPYING_FORM(kind, code, T, layout, suffix, Step, Size)                               \
  NuqStatus nuqiCopy##kind##Border_##code##_##layout##R##suffix(                              \
      const T* src, Step srcStep, Size srcRoiSize, T* dst, Step dstStep, Size dstRoiSize,     \
      Step topBorderHeight, Step leftBorderWidth) {                                           \
    return copyBordered(                                                                      \
        movesOf<T, Layout::layout>, Kind::kind, bytesOf(src, srcStep), bytesOf(dst, dstStep), \
        {srcRoiSize, dstRoiSize, topBorderHeight, leftBorderWidth}, nullptr);                 \
  }                                                                                           \
  NuqStatus nuqiCopy##kind##Border_##code##_##layout##IR##suffix(                             \
      T* srcDst, Step srcDstStep, Size srcRoiSize, Size dstRoiSize, Step topBorderHeight,     \
      Step leftBorderWidth) {                                                                 \
    return copyInPlace(movesOf<T, Layout::layout>, Kind::kind, bytesOf(srcDst, srcDstStep),   \
                       {srcRoiSize, dstRoiSize, topBorderHeight, leftBorderWidth}, nullptr);  \
  }

#define CONST_FORM(code, T, layout, suffix, Step, Size)                                        \
  NuqStatus nuqiCopyConstBorder_##code##_##layout##R##suffix(                                  \
      const T* src, Step srcStep, Size srcRoiSize, T* dst, Step dstStep, Size dstRoiSize,      \
      Step topBorderHeight, Step leftBorderWidth, PerChannel<T, Layout::layout> value) {       \
    return copyBordered(                                                                       \
        movesOf<T, Layout::layout>, Kind::Const, bytesOf(src, srcStep), bytesOf(dst, dstStep), \
        {srcRoiSize, dstRoiSize, topBorderHeight, leftBorderWidth},                            \
        reinterpret_cast<const char*>(addressOf(value)));                                      \
  }

#define CONST_FORMS(code, T, layout)                                                           \
  CONST_FORM(code, T, layout, , int32_t, NuqSize)                                              \
  CONST_FORM(code, T, layout, _L, int64_t, NuqSizeL)                                           \
  NuqStatus nuqiCopyConstBorder_##code##_##layout##IR_L(                                       \
      T* srcDst, int64_t srcDstStep, NuqSizeL srcRoiSize, NuqSizeL dstRoiSize,                 \
      int64_t topBorderHeight, int64_t leftBorderWidth, PerChannel<T, Layout::layout> value) { \
    return copyInPlace(movesOf<T, Layout::layout>, Kind::Const, bytesOf(srcDst, srcDstStep),   \
                       {srcRoiSize, dstRoiSize, topBorderHeight, leftBorderWidth},             \
                       reinterpret_cast<const char*>(addressOf(value)));                       \
  }

#define FORMS(kind, code, T, layout)                      \
  COPYING_FORM(kind, code, T, layout, , int32_t, NuqSize) \
  COPYING_FORM(kind, code, T, layout, _L, int64_t, NuqSizeL)

#define TYPE(code, T)            \
  CONST_FORMS(code, T, C1)       \
  CONST_FORMS(code, T, C3)       \
  CONST_FORMS(code, T, C4)       \
  CONST_FORMS(code, T, AC4)      \
  FORMS(Replicate, code, T, C1)  \
  FORMS(Replicate, code, T, C3)  \
  FORMS(Replicate, code, T, C4)  \
  FORMS(Replicate, code, T, AC4) \
  FORMS(Mirror, code, T, C1)     \
  FORMS(Mirror, code, T, C3)     \
  FORMS(Mirror, code, T, C4)

TYPE(8u, uint8_t)
TYPE(16u, uint16_t)
TYPE(32s, int32_t)
FORMS(Wrap, 32s, int32_t, C1)

#define SAME_FORM(kind, code, as, form) \
  NUQI_ALIAS(nuqiCopy##kind##Border_##code##_##form, nuqiCopy##kind##Border_##as##_##form)
#define SAME_CONST_FORMS(code, as, layout) \
  SAME_FORM(Const, code, as, layout##R);   \
  SAME_FORM(Const, code, as, layout##R_L); \
  SAME_FORM(Const, code, as, layout##IR_L)
#define SAME_FORMS(kind, code, as, layout) \
  SAME_FORM(kind, code, as, layout##R);    \
  SAME_FORM(kind, code, as, layout##IR);   \
  SAME_FORM(kind, code, as, layout##R_L);  \
  SAME_FORM(kind, code, as, layout##IR_L)
#define SAME(code, as)                  \
  SAME_CONST_FORMS(code, as, C3);       \
  SAME_CONST_FORMS(code, as, C4);       \
  SAME_CONST_FORMS(code, as, AC4);      \
  SAME_FORMS(Replicate, code, as, C1);  \
  SAME_FORMS(Replicate, code, as, C3);  \
  SAME_FORMS(Replicate, code, as, C4);  \
  SAME_FORMS(Replicate, code, as, AC4); \
  SAME_FORMS(Mirror, code, as, C1);     \
  SAME_FORMS(Mirror, code, as, C3);     \
  SAME_FORMS(Mirror, code, as, C4)

SAME(16s, 16u);
SAME(32f, 32s);
SAME_FORMS(Wrap, 32f, 32s, C1);
SAME_CONST_FORMS(16s, 16u, C1);
CONST_FORMS(32f, float, C1)
