// Weighted sums of volumes with borders. The summation order of floats, and which products are
// fused with their sums, are fixed, and the same for all lanes of a register.
#include <nuqr/filter_border.h>

#include <cmath>

#include "core/buffer.h"
#include "volume/check.h"
#include "volume/copy_border.h"
#include "volume/kernel.h"

namespace nuqi {
namespace {

// May be at any address. The taps follow it in memory.
struct Spec {
  int32_t code;  // of the types of data and taps
  // Read on the path for 16-bit taps. The float and double initializers store 1 here, and their
  // sums aren't divided.
  int32_t divisor;
  int64_t width, height, depth;
};

// Codes for the combinations of data types and tap types. A spec with float taps can be used for
// all types of up to 32 bits, whichever it was built for.
constexpr int32_t floatCode = 3, doubleCode = 7;
// 16-bit taps give codes 0 to 2, float taps 3 to 6 and double taps 7; -1 marks a pair that isn't
// supported. 16u data with float taps, for example, gets 3 + 2 = 5. Taps of another type than 64f
// or 16s count as float, so callers have to rule out unknown types themselves.
constexpr int32_t codeOf(NuqDataType data, NuqDataType taps) {
  if (taps == nuqDataType64f) return data == nuqDataType64f ? doubleCode : -1;
  const int32_t code =
      data == nuqDataType8u    ? 0
      : data == nuqDataType16s ? 1
      : data == nuqDataType16u ? 2
      : data == nuqDataType32f ? 3
                               : -1;
  if (taps == nuqDataType16s) return code < 3 ? code : -1;
  return code < 0 ? -1 : floatCode + code;
}

// How far the kernel reaches before a voxel along each axis. After it, it reaches as far, or one
// voxel less if its size is even.
struct Reach {
  // 5 taps reach 2 voxels before and 2 after; 4 taps reach 2 before and 1 after.
  int64_t left, top, front;

  explicit Reach(const VolumeSize& kernel)
      : left(kernel.width / 2), top(kernel.height / 2), front(kernel.depth / 2) {}
};

template <typename V, int n>
NUQI_INLINE Vectors<V, n> fma(const Vectors<V, n>& a, V b, const Vectors<V, n>& c) {
  // The qualification is needed: from inside this namespace, a plain call would find this template
  // first and hide the overload for single registers.
  return Vectors<V, n>::of([&](int i) NUQI_INLINE_LAMBDA {
    return nuqi::fma(a.parts[i], b, c.parts[i]);
  });
}

// ---- The sums of one kernel row -----------------------------------------------------------------
// valueAt(i) and tapAt(i) give the voxels and the weight at position i of the row.

// Adds the products one after the other. In rows of an odd length, the last product is fused with
// the sum.
struct InOrder {
  template <typename V, int n>
  using Sum = Vectors<V, n>;

  // The sum is passed on from one kernel row to the next, so the order of additions runs through
  // the whole kernel.
  template <typename Values, typename ValueAt, typename TapAt>
  NUQI_INLINE static void add(Values& sum, int64_t width, ValueAt valueAt, TapAt tapAt) {
    // The largest even number up to the width. With 5 taps, positions 0 to 3 are added in the loop
    // and position 4 is fused.
    const int64_t end = width / 2 * 2;
    for (int64_t i = 0; i < end; ++i) sum = sum + valueAt(i) * tapAt(i);
    // A fused product is rounded once, together with the sum. Taking this position into the loop
    // would change the last bits of results.
    if (end < width) sum = fma(valueAt(end), tapAt(end), sum);
  }
};

// Adds the products in eight partial sums, the first of which continues the sum so far. From 16
// taps on, there are 16 partial sums, with fused products.
struct InEightParts {
  template <typename V, int n>
  using Sum = Vectors<V, n>;

  // A row of 27 taps goes through all three stages: 16 positions in 16 parts, the next 8 in eight
  // parts, and the last 3 one by one. Each stage folds its parts back into the sum before the next
  // one starts from it.
  template <typename Values, typename ValueAt, typename TapAt>
  NUQI_INLINE static void add(Values& sum, int64_t width, ValueAt valueAt, TapAt tapAt) {
    int64_t i = 0;
    if (width >= 16) {
      // Only the first part gets the sum so far; the language sets the others to zero.
      Values parts[16] = {sum};
      for (; i + 16 <= width; i += 16) {
        for (int k = 0; k < 16; ++k) parts[k] = fma(valueAt(i + k), tapAt(i + k), parts[k]);
      }
      // Folds 16 parts into the eight that addUp reads.
      for (int k = 0; k < 8; ++k) parts[k] = parts[k] + parts[k + 8];
      sum = addUp(parts);
    }
    // Fewer than 16 positions are left here, so the loop runs at most once. Without eight of them,
    // the sum stays as it is and isn't sent through addUp.
    if (i + 8 <= width) {
      Values parts[8] = {sum};
      for (; i + 8 <= width; i += 8) {
        for (int k = 0; k < 8; ++k) parts[k] = parts[k] + valueAt(i + k) * tapAt(i + k);
      }
      sum = addUp(parts);
    }
    for (; i < width; ++i) sum = sum + valueAt(i) * tapAt(i);
  }

 private:
  template <typename Values>
  static NUQI_INLINE Values addUp(const Values* p) {
    // Float addition isn't associative, so this pairing is part of the result. Adding from p[0] to
    // p[7] in turn could give other last bits.
    return ((p[0] + p[4]) + (p[2] + p[6])) + ((p[1] + p[5]) + (p[3] + p[7]));
  }
};

// Adds products in single precision to sums in double precision.
struct InDoubles {
  // Eight floats widen to two registers of four doubles, hence twice as many registers.
  template <typename V, int n>
  using Sum = Vectors<__m256d, 2 * n>;

  // Here n counts registers of doubles, which is twice the number of blocks.
  template <int n, typename ValueAt, typename TapAt>
  NUQI_INLINE static void add(Vectors<__m256d, n>& sum, int64_t width, ValueAt valueAt,
                              TapAt tapAt) {
    using Doubles = Vectors<__m256d, n>;
    // The product is rounded to single precision before it is widened. Widening the factors first
    // would give more exact, and thus different, sums.
    const auto productAt = [&](int64_t i) NUQI_INLINE_LAMBDA {
      const auto products = valueAt(i) * tapAt(i);
      return Doubles::of([&](int k) NUQI_INLINE_LAMBDA {
        // Register k holds one half of product register k / 2: k = 3 is the upper half of register
        // 1.
        return toDoubles(products.parts[k / 2], k % 2);
      });
    };
    int64_t i = 0;
    if (width >= 16) {
      Doubles parts[16] = {sum};
      for (; i + 16 <= width; i += 16) {
        for (int k = 0; k < 16; ++k) parts[k] = parts[k] + productAt(i + k);
      }
      // Folds the 16 parts into four, in a fixed order: part 1 becomes ((1 + 5) + 9) + 13.
      for (int k = 0; k < 4; ++k) {
        parts[k] = ((parts[k] + parts[k + 4]) + parts[k + 8]) + parts[k + 12];
      }
      sum = (parts[0] + parts[2]) + (parts[1] + parts[3]);
    }
    for (; i < width; ++i) sum = sum + productAt(i);
  }
};

// ---- Rows of results ----------------------------------------------------------------------------

// Saturates the values, truncates them and stores them. NaNs become 0.
template <typename T>
NUQI_INLINE void storeTruncated(T* dst, int64_t count, __m256 sums) {
  const __m256 largest = _mm256_set1_ps(std::numeric_limits<T>::max());
  // The maximum returns its second operand if one is NaN, so zero has to come second. Clamping
  // must precede the conversion, which can't represent values far out of range. 300 becomes 255
  // for 8-bit results, and -3 becomes 0.
  const __m256 inRange = _mm256_min_ps(_mm256_max_ps(sums, _mm256_setzero_ps()), largest);
  storeLanes(dst, count, toRegister(inRange));
}

// The data type selects the order of summation and the rounding: 2.7 is stored as 3 in int16_t,
// but as 2 in the unsigned types.
template <typename T, typename Tap, typename RowAt>
void filterRow(const Kernel3D<Tap>& kernel, RowAt rowAt, T* dst, int64_t width) {
  using Order =
      std::conditional_t<std::is_same_v<T, uint8_t>, InEightParts,
                         std::conditional_t<std::is_same_v<T, int16_t>, InDoubles, InOrder>>;
  using V = std::conditional_t<std::is_same_v<Tap, float>, __m256, __m256d>;
  constexpr int length = Register<Tap>::count;
  const auto toVector = [](Register<Tap> lanes) NUQI_INLINE_LAMBDA {
    return std::bit_cast<V>(lanes.bits);
  };
  // Up to four blocks are summed at once. For 45 floats, these are voxels 0 to 31, then single
  // blocks at 32 and at 37. Voxels 37 to 39 are computed twice, with equal results, because a
  // voxel's sum doesn't depend on its lane.
  forPieces<length, 4>(
      width, [&]<int n>(BlocksAtOnce<n>, int64_t x, auto count) NUQI_INLINE_LAMBDA {
        typename Order::template Sum<V, n> sum{};
        kernel.forRows(rowAt, [&](const Tap* taps, const T* voxels) NUQI_INLINE_LAMBDA {
          Order::add(
              sum, kernel.size.width,
              [&](int64_t i) NUQI_INLINE_LAMBDA {
                return Vectors<V, n>::of([&](int b) NUQI_INLINE_LAMBDA {
                  return toVector(loadLanes<Tap>(voxels + x + i + b * length, count));
                });
              },
              [&](int64_t i) NUQI_INLINE_LAMBDA {
                // One weight is repeated over all lanes, as neighbouring lanes are neighbouring
                // results under the same tap.
                return toVector(Register<Tap>::repeat(loadElement(taps + i)));
              });
        });
        for (int b = 0; b < n; ++b) {
          T* const block = dst + x + b * length;
          if constexpr (std::is_same_v<T, int16_t>) {
            // InDoubles keeps the two halves of block b in registers 2b and 2b + 1.
            storeNearest(block, count, Doubles{sum.parts[2 * b], sum.parts[2 * b + 1]});
          } else if constexpr (std::is_integral_v<T>) {
            storeTruncated(block, count, sum.parts[b]);
          } else {
            storeLanes(block, count, toRegister(sum.parts[b]));
          }
        }
      });
}

// ---- Calls -------------------------------------------------------------------------------------

// `src` starts at the first voxel under the kernel of the first result.
template <typename T>
void filterVolume(const Spec& spec, const void* taps, const Volume<const T>& src,
                  const Volume<T>& dst, const VolumeSize& size) {
  const VolumeSize kernelSize(spec.width, spec.height, spec.depth);
  // Runs the filter once per row of results. The function passed to it turns a plane and row of
  // the kernel into the source row below them. Tap i weights voxel x + i, so the taps are applied
  // without mirroring.
  const auto forRows = [&](auto filter) {
    for (int64_t z = 0; z < size.depth; ++z) {
      for (int64_t y = 0; y < size.height; ++y) {
        filter([&](int64_t plane, int64_t row)
                   NUQI_INLINE_LAMBDA { return src.plane(z + plane).row(y + row); },
               dst.plane(z).row(y));
      }
    }
  };
  // Keeps the integer kernel from being instantiated for float and double.
  if constexpr (std::is_integral_v<T>) {
    if (spec.code < floatCode) {
      // The constructor scans the taps to choose a method of summation, so it is built once, ahead
      // of the rows.
      const IntegerKernel<T, int16_t> kernel({static_cast<const int16_t*>(taps), kernelSize});
      const Divisor divisor(spec.divisor);
      return forRows([&](auto rowAt, T* dstRow) NUQI_INLINE_LAMBDA {
        // Pieces of a row may overlap, so the same x can be stored twice, with the same value.
        kernel.sumRow(rowAt, size.width,
                      [&](int64_t x, int64_t count, const Doubles& sums)
                          NUQI_INLINE_LAMBDA { storeNearest(dstRow + x, count, sums / divisor); });
      });
    }
  }
  using Tap = std::conditional_t<std::is_same_v<T, double>, double, float>;
  const Kernel3D<Tap> kernel{static_cast<const Tap*>(taps), kernelSize};
  forRows([&](auto rowAt, T* dstRow) { filterRow(kernel, rowAt, dstRow, size.width); });
}

// Float taps are for every type but 64f.
template <typename T>
bool canServe(int32_t code) {
  if (std::is_same_v<T, double>) return code == doubleCode;
  // The test for integers matters: codeOf returns -1 for float data with 16-bit taps, which isn't
  // a code to compare with.
  return (code >= floatCode && code < doubleCode) ||
         (std::is_integral_v<T> && code == codeOf(dataTypeOf<T>, nuqDataType16s));
}

// The size of the region with the border that the kernel needs, as it is copied to the buffer.
VolumeSize borderedSize(const VolumeSize& region, const VolumeSize& kernel) {
  // 10 voxels under 4 taps need 13: two more before and one more after.
  const auto across = [](ByteCount size, int64_t taps) { return (size + (taps - 1)).value(); };
  return {across(region.width, kernel.width), across(region.height, kernel.height),
          across(region.depth, kernel.depth)};
}

template <typename T>
NuqStatus filterWithBorder(const Volume<const T>& src, const Volume<T>& dst, const VolumeSize& size,
                           NuqBorderType type, const T* value, const void* spec, void* buffer) {
  const bool isKnown =
      type == nuqBorderReplicate || type == nuqBorderConstant || type == nuqBorderInMemoryAll3D;
  // The depth is left out here, because a region without planes isn't an error.
  if (NuqStatus status = firstError(
          notNull(src.voxels, dst.voxels), notNull(spec, buffer),
          positiveSteps(src.planeStep, src.rowStep, dst.planeStep, dst.rowStep),
          notEmpty(size.plane()), isKnown ? nuqOk : nuqErrBorderType,
          type == nuqBorderConstant ? notNull(value) : nuqOk)) {
    return status;
  }
  // The spec may be unaligned, so the record is copied out before its members are used.
  const Spec record = loadElement(static_cast<const Spec*>(spec));
  if (!canServe<T>(record.code)) return nuqErrSpecMismatch;
  // Comes after the check of the spec, so that a mismatch is reported even for an empty region.
  if (size.depth < 1) return nuqOk;
  const void* const taps = static_cast<const char*>(spec) + sizeof record;
  const Reach reach({record.width, record.height, record.depth});
  // A kernel of one voxel needs no border. With nuqBorderInMemoryAll3D, the caller's memory must
  // hold the voxels within reach around the region.
  const bool isCopied =
      type != nuqBorderInMemoryAll3D && (record.width > 1 || record.height > 1 || record.depth > 1);
  if (!isCopied) {
    const Image<const T> first = src.plane(-reach.front);
    filterVolume<T>(
        record, taps, {first.row(-reach.top) - reach.left, src.planeStep, src.rowStep}, dst, size);
    return nuqOk;
  }
  if (src.planeStep < src.rowStep) return nuqErrStep;
  const VolumeSize bordered = borderedSize(size, {record.width, record.height, record.depth});
  // Rows of the copy are packed without padding, in line with the size reported for the buffer.
  // Steps are in bytes: 14 floats take 56.
  const int64_t rowStep = bordered.width * int64_t{sizeof(T)};
  // Aligning skips up to 31 bytes, which the extra 32 in the reported buffer size make up for.
  const Volume<T> copy{alignedUp<T>(buffer, 32), bordered.height * rowStep, rowStep};
  copyBordered(src, size, copy, bordered, reach.left, reach.top, reach.front,
               type == nuqBorderConstant ? value : nullptr);
  // The copy is complete before the first result is written, so results may overwrite the source
  // without changing later sums.
  filterVolume<T>(record, taps, {copy.voxels, copy.planeStep, copy.rowStep}, dst, size);
  return nuqOk;
}

// Counts voxels; callers multiply by the size of an element to get bytes.
ByteCount voxelsOf(ByteCount width, ByteCount height, ByteCount depth) {
  return width * height * depth;
}

template <typename Tap>
NuqStatus buildSpec(const Tap* kernel, const VolumeSize& size, int32_t divisor, NuqDataType type,
                    int32_t channels, void* spec) {
  if (NuqStatus status = firstError(notNull(kernel), notNull(spec), notEmpty(size))) return status;
  const int32_t code = codeOf(type, dataTypeOf<Tap>);
  if (code < 0) return nuqErrDataType;
  if (channels != 1) return nuqErrChannel;
  if (divisor == 0) return nuqErrFilterDivisor;
  const int64_t count = Kernel3D<Tap>{kernel, size}.count();
  // The taps are copied, so the caller's kernel isn't needed after this. Neither address has to be
  // aligned.
  std::memcpy(
      static_cast<char*>(spec) + sizeof(Spec), kernel, static_cast<size_t>(count) * sizeof(Tap));
  storeElement(static_cast<Spec*>(spec), {code, divisor, size.width, size.height, size.depth});
  return nuqOk;
}

}  // namespace
}  // namespace nuqi

using namespace nuqi;

// The reported sizes are fixed. The whole volume with its border fits into the buffer.
NuqStatus nuqrFilterBorderGetSize_L(NuqVolumeSizeL kernelSize, NuqVolumeSizeL roiSize,
                                    NuqDataType dataType, NuqDataType kernelType,
                                    int32_t numChannels, int64_t* specSize, int64_t* bufferSize) {
  const VolumeSize kernel(kernelSize), region(roiSize);
  if (NuqStatus status =
          firstError(notNull(specSize, bufferSize), notEmpty(kernel), notEmpty(region))) {
    return status;
  }
  // Float data passes with 16-bit taps too, although codeOf refuses that pair. The last condition
  // turns away float data with double taps.
  const bool isKnown =
      (kernelType == nuqDataType16s || kernelType == nuqDataType32f ||
       kernelType == nuqDataType64f) &&
      (codeOf(dataType, kernelType) >= 0 || dataType == nuqDataType32f) &&
      (kernelType == nuqDataType64f) == (dataType == nuqDataType64f);
  if (!isKnown) return nuqErrDataType;
  if (numChannels != 1) return nuqErrChannel;

  // Gives 0 for one tap, 3 for two or three, 5 for four and 6 for five.
  const auto edge = [](int64_t taps) {
    return taps - 1 + (taps == 2 ? 2 : taps - 1 - (taps - 1) / 2);
  };
  const VolumeSize all = borderedSize(region, kernel);
  // The copied volume usually decides, but not for thin regions: one row under a kernel of one
  // plane and 4 rows needs 4 rows per plane, while the edge term asks for 5.
  const ByteCount voxels =
      max(voxelsOf(all.width, all.height, all.depth),
          max(voxelsOf(region.depth, all.width, edge(kernel.height)),
              voxelsOf(region.depth, all.height, edge(kernel.width))));
  // The 72 bytes leave room for the 32 of the record that precedes the taps.
  const ByteCount spec =
      voxelsOf(kernel.width, kernel.height, kernel.depth) * sizeOf(kernelType) + 72;
  // 1728 floats take 6912 bytes, already a multiple of 64, so 6944 are reported.
  const ByteCount buffer = (voxels * sizeOf(dataType)).roundedUp(64) + 32;
  // Both outputs stay untouched unless all checks pass.
  if (spec.isTooMany() || buffer.isTooMany()) return nuqErrSizeOverflow;
  *specSize = spec.value();
  *bufferSize = buffer.value();
  return nuqOk;
}

// Takes 8u, 16s and 16u data. The divisor may be negative; quotients are rounded half to even, so
// a sum of 5 divided by 2 gives 2.
NuqStatus nuqrFilterBorderInit_16s_L(const int16_t* kernel, NuqVolumeSizeL kernelSize,
                                     int32_t divisor, NuqDataType dataType, int32_t numChannels,
                                     void* spec) {
  return buildSpec(kernel, kernelSize, divisor, dataType, numChannels, spec);
}
NuqStatus nuqrFilterBorderInit_32f_L(const float* kernel, NuqVolumeSizeL kernelSize,
                                     NuqDataType dataType, int32_t numChannels, void* spec) {
  return buildSpec(kernel, kernelSize, 1, dataType, numChannels, spec);
}
// Accepts 64f data only.
NuqStatus nuqrFilterBorderInit_64f_L(const double* kernel, NuqVolumeSizeL kernelSize,
                                     NuqDataType dataType, int32_t numChannels, void* spec) {
  return buildSpec(kernel, kernelSize, 1, dataType, numChannels, spec);
}

// The name fixes the data type but not that of the taps, so filterWithBorder compares the spec
// with T at run time.
#define FORM(code, T)                                                                          \
  NuqStatus nuqrFilterBorder_##code##_C1V_L(                                                   \
      const T* src, int64_t srcPlaneStep, int64_t srcStep, T* dst, int64_t dstPlaneStep,       \
      int64_t dstStep, NuqVolumeSizeL roiSize, NuqBorderType borderType, const T* borderValue, \
      const void* spec, void* buffer) {                                                        \
    return filterWithBorder<T>({src, srcPlaneStep, srcStep}, {dst, dstPlaneStep, dstStep},     \
                               roiSize, borderType, borderValue, spec, buffer);                \
  }

FORM(8u, uint8_t)
FORM(16u, uint16_t)
FORM(16s, int16_t)
FORM(32f, float)
FORM(64f, double)
