// Specs and entry points of the cosine transforms of images.
#include <nuqi/dct.h>
#include <nuqi/dct8x8.h>

#include <algorithm>
#include <bit>

#include "core/check.h"
#include "core/register.h"
#include "transform/cosine_plan.h"
#include "transform/fourier_sizes.h"

namespace nuqi {
namespace {

// The contents of the caller's spec, from its first 64-byte boundary on.
struct CosineSpec {
  // Zero is not an id, so a cleared spec matches neither direction.
  enum Id : int32_t {
    Forward = 31,
    Inverse = 32
  };

  Id id;
  bool isBlock;  // 8 x 8, which has kernels of its own and needs no plans
  // These point into the same memory as the spec, which therefore must stay where it was
  // initialized. They are equal for square images and null for 8 x 8.
  const CosinePlan *rows, *columns;
};

// ---- Sizes -------------------------------------------------------------------------------------

// The sizes for each axis are fixed. Plans and their work buffers fit into them.
NuqStatus getAxisSizes(int32_t length, FourierSizes* sizes) {
  const auto size = static_cast<uint32_t>(length);
  const bool isPowerOfTwo = std::has_single_bit(size);
  // These sizes are final; the additions at the end of the function do not apply to them.
  if (isPowerOfTwo && length <= 8) {
    *sizes = {160, 0, 0};
    return nuqOk;
  }
  FourierSizes sum;
  // Length 35, for example, ends up with 16 * 35 + 192 = 752 bytes for the spec, no scratch memory
  // and 4 * 35 + 64 = 204 bytes of work.
  if (!isPowerOfTwo && length <= 35) {
    sum = {16 * length, 0, 4 * length};
  } else if (isPowerOfTwo) {
    if (length >= 1 << 28) return nuqErrSize;
    if (NuqStatus status = ownFftGetSize(true, std::countr_zero(size), nuqFftNoDivide, &sum)) {
      return status;
    }
    // The products are computed in 64 bits, since 4 * length can exceed the range of int32_t for
    // the longest lengths accepted here.
    sum.spec = sum.spec + 4 * int64_t{length};
    sum.work = sum.work + 4 * int64_t{length};
  } else {
    if (length > 0x1FFFFFF) return nuqErrSize;
    const int64_t part = length % 2 == 0 ? length / 2 : length;
    // The smallest power of two that is not below 2 * part - 1. Length 100 has part = 50, and 99
    // is rounded up to 128; the odd length 101 keeps part = 101, and 201 becomes 256.
    const auto longer = std::bit_ceil(static_cast<uint64_t>(2 * part - 1));
    if (NuqStatus status = ownFftGetSize(false, std::countr_zero(longer), nuqFftNoDivide, &sum)) {
      return status;
    }
    const auto pairs = static_cast<int64_t>(longer);
    sum = {sum.spec + 8 * (3 * part + pairs), max(sum.scratch, sum.work), sum.work + 8 * pairs};
  }
  *sizes = {sum.spec + 192, sum.scratch.value() > 0 ? sum.scratch + 64 : 0, sum.work + 64};
  return nuqOk;
}

// Without scratch memory, the first axis that needs some returns an error.
NuqStatus getSizes(NuqSize size, bool hasScratch, int32_t* spec, int32_t* scratch, int32_t* work) {
  const auto getChecked = [&](int32_t length, FourierSizes* sizes) {
    if (NuqStatus status = getAxisSizes(length, sizes)) return status;
    // Lets buildSpec report missing scratch memory only for lengths that need it.
    return sizes->scratch.value() > 0 && !hasScratch ? NuqStatus{nuqErrNullPointer} : nuqOk;
  };
  if (size.width == 8 && size.height == 8) {
    *spec = 128, *scratch = 0, *work = 1088;
    return nuqOk;
  }
  FourierSizes rows, columns;
  if (NuqStatus status = getChecked(size.width, &rows)) return status;
  // A square image has one plan for both axes, so only the work size is copied, and the spec gets
  // no second share.
  if (size.height == size.width) {
    columns.work = rows.work;
  } else if (NuqStatus status = getChecked(size.height, &columns)) {
    return status;
  }
  // Rows and columns are transformed one after the other and share the work buffer, so the larger
  // need decides. A complex value takes 8 bytes, so the added terms are room for two sequences of
  // a row's length or four of a column's.
  const FourierSizes sizes = {
      rows.spec.roundedUp(64) + columns.spec.roundedUp(64) + 64, max(rows.scratch, columns.scratch),
      max(rows.work + ByteCount(16) * size.width, columns.work + ByteCount(32) * size.height)};
  return reportSizes(sizes.withSlack(), spec, scratch, work) == nuqOk ? nuqOk : nuqErrSize;
}

// ---- Specs -------------------------------------------------------------------------------------

NuqStatus buildSpec(CosineSpec::Id id, void* memory, NuqSize size, void* scratch) {
  if (NuqStatus status = firstError(notNull(memory), notEmpty(size))) return status;
  BufferAreas areas(memory, 64);
  auto* const spec = areas.take<CosineSpec>(1);
  *spec = {};  // no id until the spec is complete
  int32_t specBytes, scratchBytes, workBytes;
  // Runs after the spec has been cleared, so a failure leaves a spec that transform rejects. Of
  // the three sizes, only workBytes is used below.
  if (NuqStatus status =
          getSizes(size, scratch != nullptr, &specBytes, &scratchBytes, &workBytes)) {
    return status;
  }
  spec->isBlock = size.width == 8 && size.height == 8;
  if (!spec->isBlock) {
    const auto plan = [&](int64_t length) {
      // The plan is taken before its tables, which its constructor takes from the same areas. Up
      // to 63 bytes of the work buffer can be lost in reaching a 64-byte boundary, so the plan
      // must not count on them.
      auto* const result = areas.take<CosinePlan>(1);
      *result = CosinePlan(areas, length, scratch, workBytes - 63);
      return result;
    };
    spec->rows = plan(size.width);
    spec->columns = size.height == size.width ? spec->rows : plan(size.height);
  }
  spec->id = id;
  return nuqOk;
}

// ---- Transforms --------------------------------------------------------------------------------

void transformBlock(Fourier::Direction direction, Layout layout, Image<const float> src,
                    Image<float> dst) {
  const int stride = elementsOf(layout);
  for (int c = 0; c < processedChannels(layout); ++c) {
    float block[64];
    // Collects one channel into a dense block. With a stride of 4, i = 19 is row 2, column 3,
    // hence element 12 + c of that row. The whole channel is read before any of it is written, so
    // src and dst may be the same.
    for (int i = 0; i < 64; ++i) block[i] = loadElement(src.row(i / 8) + i % 8 * stride + c);
    (direction == Fourier::Forward ? nuqiDCT8x8Fwd_32f_C1I : nuqiDCT8x8Inv_32f_C1I)(block);
    for (int i = 0; i < 64; ++i) storeElement(dst.row(i / 8) + i % 8 * stride + c, block[i]);
  }
}

// Transforms two rows at a time. Each channel is a sequence of its own.
void transformCosineRows(const CosinePlan& plan, Fourier::Direction direction, Layout layout,
                         Image<const float> src, Image<float> dst, int64_t height, void* work) {
  const int64_t distance = 4 * elementsOf(layout);
  for (int64_t y = 0; y < height; y += 2) {
    // With an odd height, the last row is paired with itself: for height 5, y = 4 gives next = 4.
    // Both results then go to the same row.
    const int64_t next = std::min(y + 1, height - 1);
    transformCosineLines(plan, direction, {src.row(y), src.row(next), distance},
                         {dst.row(y), dst.row(next), distance}, processedChannels(layout), work);
  }
}

// Transforms two pixels of each row at a time. With one channel, up to four neighbouring pixels are
// treated as one pixel with that many channels.
void transformCosineColumns(const CosinePlan& plan, Fourier::Direction direction, Layout layout,
                            Image<const float> src, Image<float> dst, int64_t width, void* work) {
  const int64_t stride = elementsOf(layout);
  for (int64_t x = 0; x < width;) {
    const bool isAlone = x + 1 == width;
    // One channel of width 11 takes columns 0 to 3 with 4 to 7, then 8 with 9, then 10 alone,
    // paired with itself. At least two columns remain when isAlone is false, so pixels is never 0.
    const int64_t pixels = stride > 1 || isAlone ? 1 : std::min<int64_t>((width - x) / 2, 4);
    const int64_t first = x * stride, second = isAlone ? first : first + pixels * stride;
    transformCosineLines(plan, direction, {src.pixels + first, src.pixels + second, src.step},
                         {dst.pixels + first, dst.pixels + second, dst.step},
                         pixels * processedChannels(layout), work);
    x += isAlone ? 1 : 2 * pixels;
  }
}

template <CosineSpec::Id id, Layout layout>
NuqStatus transform(Image<const float> src, Image<float> dst, const void* memory, void* work) {
  constexpr auto direction = id == CosineSpec::Forward ? Fourier::Forward : Fourier::Inverse;
  // Decides which error is returned when several arguments are wrong: the inverse for layouts with
  // four elements per pixel reports a missing work buffer before a mismatched spec, the other
  // transforms after it.
  constexpr bool checksWorkFirst = id == CosineSpec::Inverse && elementsOf(layout) == 4;
  if (NuqStatus status = firstError(notNull(memory), checksWorkFirst ? notNull(work) : nuqOk)) {
    return status;
  }
  // Must round up in the same way as the areas in buildSpec, or the spec would not be found.
  const CosineSpec& spec = *alignedUp<const CosineSpec>(memory, 64);
  if (spec.id != id) return nuqErrSpecMismatch;
  // The work buffer is required even for 8 x 8 blocks, which do not use it.
  if (NuqStatus status = firstError(
          notNull(src.pixels, dst.pixels), positiveSteps(src.step, dst.step), notNull(work))) {
    return status;
  }
  if (spec.isBlock) {
    transformBlock(direction, layout, src, dst);
    return nuqOk;
  }
  // The size of the image comes from the plans alone; the caller has to pass images of the size
  // given at initialization.
  const int64_t width = spec.rows->fourier.length, height = spec.columns->fourier.length;
  // A transform of length 1 multiplies by 1, so a single column skips the rows and is read
  // directly from the source. A 1 x 1 image still takes this path, as nothing else would copy its
  // pixel to the destination.
  if (width > 1 || height == 1) {
    transformCosineRows(*spec.rows, direction, layout, src, dst, height, work);
    // The columns continue in place on the transformed rows.
    src = {dst.pixels, dst.step};
  }
  if (height > 1) transformCosineColumns(*spec.columns, direction, layout, src, dst, width, work);
  return nuqOk;
}

}  // namespace
}  // namespace nuqi

using namespace nuqi;

#define TRANSFORM(name, id, layout)                                                            \
  NuqStatus nuqiDCT##name##_32f_##layout##R(const float* src, int32_t srcStep, float* dst,     \
                                            int32_t dstStep, const void* spec, void* buffer) { \
    return transform<CosineSpec::id, Layout::layout>(                                          \
        {src, srcStep}, {dst, dstStep}, spec, buffer);                                         \
  }
// The size query passes true for hasScratch, so that it reports the scratch size where
// initialization without that memory would fail. Sizes depend neither on the direction nor on the
// layout, so one query and one initialization serve all four layouts.
#define TRANSFORMS(name, id)                                                          \
  NuqStatus nuqiDCT##name##GetSize_32f(                                               \
      NuqSize roiSize, int32_t* specSize, int32_t* initSize, int32_t* bufferSize) {   \
    if (NuqStatus status =                                                            \
            firstError(notNull(specSize, initSize, bufferSize), notEmpty(roiSize))) { \
      return status;                                                                  \
    }                                                                                 \
    return getSizes(roiSize, true, specSize, initSize, bufferSize);                   \
  }                                                                                   \
  NuqStatus nuqiDCT##name##Init_32f(void* spec, NuqSize roiSize, void* initBuffer) {  \
    return buildSpec(CosineSpec::id, spec, roiSize, initBuffer);                      \
  }                                                                                   \
  TRANSFORM(name, id, C1)                                                             \
  TRANSFORM(name, id, C3)                                                             \
  TRANSFORM(name, id, C4)                                                             \
  TRANSFORM(name, id, AC4)

// Each line defines the size query, the initialization and four transforms. The id ties them
// together: a spec initialized for one direction is refused by the transforms of the other.
TRANSFORMS(Fwd, Forward)
TRANSFORMS(Inv, Inverse)
