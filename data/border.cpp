// Copies of a region into a larger image, whose border is made of a constant or of the region's own
// pixels. The kinds of border differ in where a place beyond the region takes its pixel; the rest
// is one walk over rows of pixels that move as bits.
#include "data/border.h"

#include <nuqi/copy_border.h>

#include <algorithm>

#include "core/check.h"
#include "core/rows.h"
#include "data/copy.h"
#include "frame/alias.h"

namespace nuqi {
namespace {

enum class Kind {
  Const,
  Replicate,
  Mirror,
  Wrap
};

// The place inside a region whose pixel another place along the same axis takes.
int64_t sourceOf(Kind kind, int64_t place, int64_t size) {
  if (place >= 0 && place < size) return place;
  if (kind == Kind::Const || kind == Kind::Replicate) return place < 0 ? 0 : size - 1;
  // A mirrored region repeats after it has gone there and back.
  const int64_t period = kind == Kind::Wrap ? size : std::max<int64_t>(2 * size - 2, 1);
  const int64_t remainder = place % period;
  const int64_t phase = remainder < 0 ? remainder + period : remainder;
  return kind == Kind::Wrap ? phase : std::min(phase, period - phase);
}

// How a part of an axis lies to the region.
struct Span {
  int64_t before, inside, after;

  Span(int64_t start, int64_t size, int64_t regionSize)
      : before(std::clamp<int64_t>(-start, 0, size)),
        after(std::clamp<int64_t>(start + size - regionSize, 0, size)) {
    inside = size - before - after;
  }
};

// Where a pixel of the border comes from and goes to, in bytes from the row's first pixels inside.
struct BorderPixel {
  int64_t from, to;
};

// Rows of the pixels inside the region, and of a few border pixels beside them.
struct Rows {
  Image<const char> src;
  Image<const char> borderSrc;  // as src, or a constant
  Image<char> dst;
  int64_t width, height;
  int borderWidth;  // a multiple of 4
  BorderPixel border[32];
};

// Pixels of one size. Of AC4 pixels, the last element stays as it is in the destination.
template <int64_t bytes, int64_t movedBytes>
struct Pixel {
  static NUQI_INLINE void copy(const char* from, char* to) { std::memcpy(to, from, movedBytes); }

  static NUQI_INLINE void copyRow(const char* from, char* to, int64_t width) {
    if constexpr (movedBytes == bytes) {
      ownMemCopyRow(from, to, width * bytes);
    } else {
      using Element = std::conditional_t<bytes == 4, uint8_t,
                                         std::conditional_t<bytes == 8, uint16_t, uint32_t>>;
      copyColours<Element>({reinterpret_cast<const Element*>(from), 0},
                           {reinterpret_cast<Element*>(to), 0}, {width, 1});
    }
  }

  // In place, the pixels inside are where they belong. What the loop needs stands in variables, as
  // the compiler must assume that a pixel may overwrite the record.
  static void copyRows(const Rows& rows) {
    const char* from = rows.src.pixels;
    const char* borderFrom = rows.borderSrc.pixels;
    char* to = rows.dst.pixels;
    const int64_t step = rows.src.step, borderStep = rows.borderSrc.step, toStep = rows.dst.step;
    const int64_t width = from == to ? 0 : rows.width;
    const BorderPixel* const borderEnd = rows.border + rows.borderWidth;
    for (int64_t y = rows.height; y > 0; --y) {
      if (width > 0) copyRow(from, to, width);
      for (const BorderPixel* four = rows.border; four != borderEnd; four += 4) {
        for (int i = 0; i < 4; ++i) copy(borderFrom + four[i].from, to + four[i].to);
      }
      from += step;
      borderFrom += borderStep;
      to += toStep;
    }
  }

  // Fills each row with one pixel. Most of a long row is copied from its beginning.
  static void fillRows(Image<const char> src, Image<char> dst, const Region& region) {
    for (int64_t y = 0; y < region.height; ++y) {
      char* const row = dst.row(y);
      int64_t done = std::min<int64_t>(region.width, 16);
      for (int64_t x = 0; x < done; ++x) copy(src.row(y), row + x * bytes);
      for (; done < region.width; done *= 2) {
        copyRow(row, row + done * bytes, std::min(done, region.width - done));
      }
    }
  }
};

struct PixelMoves {
  int64_t bytes, movedBytes;
  void (*copyRows)(const Rows&);
  void (*fillRows)(Image<const char>, Image<char>, const Region&);
};

template <int64_t bytes, int64_t movedBytes = bytes>
constexpr PixelMoves movesOfSize{bytes, movedBytes, Pixel<bytes, movedBytes>::copyRows,
                                 Pixel<bytes, movedBytes>::fillRows};

template <typename T, Layout layout>
constexpr const PixelMoves& movesOf =
    movesOfSize<elementsOf(layout) * sizeof(T), processedChannels(layout) * sizeof(T)>;

// Copies a part that may reach beyond the region on any side; its place is counted from the
// region's first pixel.
void copyPart(const PixelMoves& pixel, Kind kind, Image<const char> src, const Region& region,
              const char* value, const NuqRectL& part, Image<char> dst) {
  const bool isConst = kind == Kind::Const;
  char constant[16];  // not the caller's, which may lie in the destination
  if (isConst) std::memcpy(constant, value, static_cast<size_t>(pixel.movedBytes));

  const Span columns(part.x, part.width, region.width), rows(part.y, part.height, region.height);
  const int64_t firstRight = columns.before + columns.inside;
  const int64_t firstBelow = rows.before + rows.inside;
  const int64_t insideFrom = (part.x + columns.before) * pixel.bytes;
  const int64_t insideTo = columns.before * pixel.bytes;

  // Long runs of one pixel are filled, other border pixels are copied one by one.
  int64_t borderWidth = columns.before + columns.after;
  const bool fillsRuns = borderWidth > 32 && (isConst || kind == Kind::Replicate);
  if (fillsRuns) borderWidth = 0;

  Rows copy;
  copy.src.step = src.step;
  copy.borderSrc.step = isConst ? 0 : src.step;
  copy.dst.step = dst.step;
  copy.width = columns.inside;
  const auto copyRows = [&](int64_t y, int64_t height) {
    const char* const from = src.row(sourceOf(kind, part.y + y, region.height));
    char* const to = dst.row(y);
    copy.src.pixels = from + insideFrom;
    copy.borderSrc.pixels = isConst ? constant : from + insideFrom;
    copy.dst.pixels = to + insideTo;
    copy.height = height;
    pixel.copyRows(copy);
    if (fillsRuns) {
      const char* const last = from + (region.width - 1) * pixel.bytes;
      pixel.fillRows({isConst ? constant : from, copy.borderSrc.step}, {to, dst.step},
                     {columns.before, height});
      pixel.fillRows({isConst ? constant : last, copy.borderSrc.step},
                     {to + firstRight * pixel.bytes, dst.step}, {columns.after, height});
    }
  };

  int64_t done = 0;
  do {
    const int64_t count = std::min<int64_t>(borderWidth - done, 32);
    copy.borderWidth = static_cast<int>(count + 3) / 4 * 4;
    for (int64_t i = 0; i < copy.borderWidth; ++i) {
      const int64_t place = done + std::min(i, count - 1);
      const int64_t x = place < columns.before ? place : place + columns.inside;
      const int64_t from = sourceOf(kind, part.x + x, region.width) * pixel.bytes - insideFrom;
      copy.border[i] = {isConst ? 0 : from, x * pixel.bytes - insideTo};
    }
    for (int64_t y = 0; y < rows.before && !isConst; ++y) copyRows(y, 1);
    copyRows(rows.before, rows.inside);
    for (int64_t y = firstBelow; y < part.height && !isConst; ++y) copyRows(y, 1);
    done += count;
    copy.width = 0;
  } while (done < borderWidth);

  if (isConst) {
    pixel.fillRows({constant, 0}, dst, {part.width, rows.before});
    pixel.fillRows({constant, 0}, {dst.row(firstBelow), dst.step}, {part.width, rows.after});
  }
}

// The sizes that a call brings: the region, the image around it, and its place in there.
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

void copyWhole(const PixelMoves& pixel, Kind kind, Image<const char> src, Image<char> dst,
               const Frame& frame, const char* value) {
  copyPart(pixel, kind, src, frame.region, value,
           {-frame.left, -frame.top, frame.image.width, frame.image.height}, dst);
}

// A constant border brings its value; for others there is none.
[[gnu::noinline]] NuqStatus copyInPlace(const PixelMoves& pixel, Kind kind, Image<char> srcDst,
                                        const Frame& frame, const char* value) {
  if (NuqStatus status =
          firstError(notNull(srcDst.pixels), kind == Kind::Const ? notNull(value) : nuqOk,
                     positiveSteps(srcDst.step), fits(frame))) {
    return status;
  }
  const Image<char> dst{srcDst.row(-frame.top) - frame.left * pixel.bytes, srcDst.step};
  copyWhole(pixel, kind, {srcDst.pixels, srcDst.step}, dst, frame, value);
  return nuqOk;
}

// Equal pointers mean in place. Wrapping looks at the source's step before, the others ignore it.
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
  copyWhole(pixel, kind, src, dst, frame, value);
  return nuqOk;
}

}  // namespace

NuqStatus borders::copyPart(int64_t pixelBytes, Image<const char> src, Region region,
                            NuqBorderType type, const char* value, NuqRectL part, Image<char> dst) {
  constexpr const PixelMoves* sizes[] = {&movesOfSize<1>,  &movesOfSize<2>, &movesOfSize<3>,
                                         &movesOfSize<4>,  &movesOfSize<6>, &movesOfSize<8>,
                                         &movesOfSize<12>, &movesOfSize<16>};
  const PixelMoves* const* pixel = sizes;
  while ((*pixel)->bytes != pixelBytes) ++pixel;

  if (NuqStatus status =
          firstError(notNull(src.pixels, dst.pixels), positiveSteps(src.step, dst.step),
                     notEmpty(region), notEmpty({part.width, part.height}))) {
    return status;
  }

  // On sides in memory, the region grows to hold the part.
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

  const bool isInside = part.x >= 0 && part.y >= 0 && part.x + part.width <= region.width &&
                        part.y + part.height <= region.height;
  const NuqBorderType base = isInside ? nuqBorderReplicate : type & ~nuqBorderInMemoryAll;
  if (base == nuqBorderReplicate) {
    nuqi::copyPart(**pixel, Kind::Replicate, src, region, value, part, dst);
  } else if (base == nuqBorderMirror) {
    nuqi::copyPart(**pixel, Kind::Mirror, src, region, value, part, dst);
  } else if (base == nuqBorderConstant) {
    nuqi::copyPart(**pixel, Kind::Const, src, region, value, part, dst);
  } else {
    return nuqErrBorderType;
  }
  return nuqOk;
}

}  // namespace nuqi

using namespace nuqi;

#define COPYING_FORM(kind, code, T, layout, suffix, Step, Size)                               \
  NuqStatus nuqiCopy##kind##Border_##code##_##layout##R##suffix(                              \
      const T* src, Step srcStep, Size srcRoiSize, T* dst, Step dstStep, Size dstRoiSize,     \
      Step topBorderHeight, Step leftBorderWidth) {                                           \
    return copyBordered(movesOf<T, Layout::layout>, Kind::kind, bytesOf(src, srcStep),        \
                        bytesOf(dst, dstStep),                                                \
                        {srcRoiSize, dstRoiSize, topBorderHeight, leftBorderWidth}, nullptr); \
  }                                                                                           \
  NuqStatus nuqiCopy##kind##Border_##code##_##layout##IR##suffix(                             \
      T* srcDst, Step srcDstStep, Size srcRoiSize, Size dstRoiSize, Step topBorderHeight,     \
      Step leftBorderWidth) {                                                                 \
    return copyInPlace(movesOf<T, Layout::layout>, Kind::kind, bytesOf(srcDst, srcDstStep),   \
                       {srcRoiSize, dstRoiSize, topBorderHeight, leftBorderWidth}, nullptr);  \
  }

// The constant comes by value for one channel, else by address.
#define CONST_FORM(code, T, layout, Value, address, suffix, Step, Size)                   \
  NuqStatus nuqiCopyConstBorder_##code##_##layout##R##suffix(                             \
      const T* src, Step srcStep, Size srcRoiSize, T* dst, Step dstStep, Size dstRoiSize, \
      Step topBorderHeight, Step leftBorderWidth, Value value) {                          \
    return copyBordered(movesOf<T, Layout::layout>, Kind::Const, bytesOf(src, srcStep),   \
                        bytesOf(dst, dstStep),                                            \
                        {srcRoiSize, dstRoiSize, topBorderHeight, leftBorderWidth},       \
                        reinterpret_cast<const char*>(address));                          \
  }

#define CONST_FORMS(code, T, layout, Value, address)                                         \
  CONST_FORM(code, T, layout, Value, address, , int32_t, NuqSize)                            \
  CONST_FORM(code, T, layout, Value, address, _L, int64_t, NuqSizeL)                         \
  NuqStatus nuqiCopyConstBorder_##code##_##layout##IR_L(                                     \
      T* srcDst, int64_t srcDstStep, NuqSizeL srcRoiSize, NuqSizeL dstRoiSize,               \
      int64_t topBorderHeight, int64_t leftBorderWidth, Value value) {                       \
    return copyInPlace(movesOf<T, Layout::layout>, Kind::Const, bytesOf(srcDst, srcDstStep), \
                       {srcRoiSize, dstRoiSize, topBorderHeight, leftBorderWidth},           \
                       reinterpret_cast<const char*>(address));                              \
  }

#define FORMS(kind, code, T, layout)                      \
  COPYING_FORM(kind, code, T, layout, , int32_t, NuqSize) \
  COPYING_FORM(kind, code, T, layout, _L, int64_t, NuqSizeL)

#define TYPE(code, T)                        \
  CONST_FORMS(code, T, C1, T, &value)        \
  CONST_FORMS(code, T, C3, const T*, value)  \
  CONST_FORMS(code, T, C4, const T*, value)  \
  CONST_FORMS(code, T, AC4, const T*, value) \
  FORMS(Replicate, code, T, C1)              \
  FORMS(Replicate, code, T, C3)              \
  FORMS(Replicate, code, T, C4)              \
  FORMS(Replicate, code, T, AC4)             \
  FORMS(Mirror, code, T, C1)                 \
  FORMS(Mirror, code, T, C3)                 \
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
CONST_FORMS(32f, float, C1, float, &value)
