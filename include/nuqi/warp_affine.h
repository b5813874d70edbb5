/* Affine warps. With nuqWarpForward, the source's pixel (x, y) goes to
 *   (c[0][0]*x + c[0][1]*y + c[0][2], c[1][0]*x + c[1][1]*y + c[1][2])
 * in the destination. With nuqWarpBackward, this is the point of the source that the destination's
 * pixel (x, y) shows.
 *
 *   1. nuqiWarpAffineGetSize reports the sizes of the spec, and of a buffer that only a cubic
 *      initialisation needs.
 *   2. An initialisation builds the spec. It can be repeated in the same memory for another
 *      transform.
 *   3. nuqiWarpGetBufferSize reports the size of the work buffer for a tile.
 *   4. nuqiWarpAffineLinear and its counterparts draw a tile: the whole destination or any
 *      rectangle of it. dstOffset is the position of the tile in the destination.
 *
 * For each tile, src points to the first pixel of the whole source, and dst to the tile's own first
 * pixel. Steps may be negative. A tile that extends beyond the destination is clipped, with the
 * warning nuqWarnAdjusted. With nuqBorderTransparent, nuqWarnQuadOutside means that the source
 * misses the destination and nothing is drawn; some functions also return it for a tile.
 *
 * The source must have at least 2 x 2 pixels, and ends at the centres of the outermost ones.
 * borderType says what happens to pixels of the destination that it doesn't reach:
 *
 *   nuqBorderTransparent  they keep their values
 *   nuqBorderConstant     they get borderValue, one double per channel
 *   nuqBorderReplicate    they show the nearest edge of the source
 *   nuqBorderInMemoryAll  they keep their values, but interpolation at the source's edges reads the
 *                         pixels around it
 *
 * With nuqBorderTransparent, nearest warps therefore omit the outer half of the outermost pixels.
 * With nuqBorderConstant they draw it, linear warps fade into borderValue over one source pixel,
 * and cubic ones over two. Don't add nuqBorderInMemory bits to nuqBorderConstant, or the warp can
 * ignore borderValue. Cubic warps overshoot beyond the edge, also with nuqBorderReplicate. Beside a
 * black border, edges can get 7 % brighter, and corners 15 %.
 *
 * smoothEdge blends slanted parts of the outline with the destination's previous contents. It needs
 * nuqBorderTransparent or nuqBorderInMemoryAll. Draw the destination in one piece then: only pixels
 * whose neighbour is in the same tile are blended.
 *
 * Integer results are rounded to the nearest. Of two pixels that are equally near, a nearest warp
 * takes the right or lower one, unless rounding errors decide otherwise. These can differ between
 * tiles. */
#ifndef NUQI_WARP_AFFINE_H
#define NUQI_WARP_AFFINE_H

#include <nuqi/types.h>

#ifdef __cplusplus
extern "C" {
#endif

/* A spec fits one combination of sizes, dataType, coeffs, interpolation, direction and borderType,
   so query with the same values that the initialisation will get. dstSize is the whole destination
   here, not a tile. As an example of coeffs, {{1, 0, 10}, {0, 1, 20}} with nuqWarpForward moves
   the source's pixel (0, 0) to (10, 20). With nuqWarpBackward, the destination's pixel (0, 0)
   shows the source's (10, 20), so the image moves the opposite way. */
NUQI_API NuqStatus nuqiWarpAffineGetSize(
    NuqSize srcSize, NuqSize dstSize, NuqDataType dataType, const NuqAffineCoeffs coeffs,
    NuqInterpolation interpolation, NuqWarpDirection direction, NuqBorderType borderType,
    int32_t* specSize, int32_t* initBufferSize);
/* reserved is ignored. */
NUQI_API NuqStatus nuqiWarpAffineGetSize_L(
    const NuqSizeL* srcSize, const NuqSizeL* dstSize, NuqDataType dataType,
    const NuqAffineCoeffs coeffs, NuqInterpolation interpolation, NuqWarpDirection direction,
    NuqBorderType borderType, const void* reserved, int64_t* specSize, int64_t* initBufferSize);

/* spec is the caller's memory, of at least the specSize reported for nuqInterNearest. There is no
   initBuffer parameter, since only cubic specs need one. With nuqBorderConstant, borderValue
   points to numChannels doubles, for example three for a spec that a C3R function will use. */
NUQI_API NuqStatus nuqiWarpAffineNearestInit(
    NuqSize srcSize, NuqSize dstSize, NuqDataType dataType, const NuqAffineCoeffs coeffs,
    NuqWarpDirection direction, int32_t numChannels, NuqBorderType borderType,
    const double* borderValue, int32_t smoothEdge, void* spec);
/* The _L functions take sizes and offsets by pointer, and steps and buffer sizes as int64_t. The
   drawing functions get the spec as const void*, so the compiler can't notice one that was built
   for another interpolation, data type or number of channels. */
NUQI_API NuqStatus nuqiWarpAffineNearestInit_L(
    const NuqSizeL* srcSize, const NuqSizeL* dstSize, NuqDataType dataType,
    const NuqAffineCoeffs coeffs, NuqWarpDirection direction, int32_t numChannels,
    NuqBorderType borderType, const double* borderValue, int32_t smoothEdge, void* spec);
/* Because the source ends at the centres of its outermost pixels, scaling 100 columns by 2 reaches
   only the destination's columns 0 to 198: column 199 shows the source's position 99.5, beyond the
   last centre at 99. It then depends on borderType what column 199 gets. A factor of 199/99
   instead of 2 makes the outermost centres meet. */
NUQI_API NuqStatus nuqiWarpAffineLinearInit(
    NuqSize srcSize, NuqSize dstSize, NuqDataType dataType, const NuqAffineCoeffs coeffs,
    NuqWarpDirection direction, int32_t numChannels, NuqBorderType borderType,
    const double* borderValue, int32_t smoothEdge, void* spec);
/* smoothEdge blends with what the destination already holds, so fill the destination before
   drawing, and draw only once. Where an edge pixel is half covered by a source of 200 on a
   background of 0, the first drawing gives 100, and a second one 150. */
NUQI_API NuqStatus nuqiWarpAffineLinearInit_L(
    const NuqSizeL* srcSize, const NuqSizeL* dstSize, NuqDataType dataType,
    const NuqAffineCoeffs coeffs, NuqWarpDirection direction, int32_t numChannels,
    NuqBorderType borderType, const double* borderValue, int32_t smoothEdge, void* spec);
/* valueB and valueC select the cubic filter: 0 and 0.5 give Catmull-Rom. */
NUQI_API NuqStatus nuqiWarpAffineCubicInit(
    NuqSize srcSize, NuqSize dstSize, NuqDataType dataType, const NuqAffineCoeffs coeffs,
    NuqWarpDirection direction, int32_t numChannels, double valueB, double valueC,
    NuqBorderType borderType, const double* borderValue, int32_t smoothEdge, void* spec,
    void* initBuffer);
/* initBuffer needs the initBufferSize reported for the same warp. It serves only this call: the
   drawing functions take just the spec and their own work buffer. valueB and valueC decide how
   sharp the result is. With 0 and 0.5, a point exactly on a source pixel gets that pixel's value.
   With 1 and 0, the cubic B-spline, it gets 1/6, 4/6 and 1/6 of three neighbours in each
   direction, so that even an identity warp blurs. */
NUQI_API NuqStatus nuqiWarpAffineCubicInit_L(
    const NuqSizeL* srcSize, const NuqSizeL* dstSize, NuqDataType dataType,
    const NuqAffineCoeffs coeffs, NuqWarpDirection direction, int32_t numChannels, double valueB,
    double valueC, NuqBorderType borderType, const double* borderValue, int32_t smoothEdge,
    void* spec, void* initBuffer);

/* Also for perspective and quadrangle warps. */
NUQI_API NuqStatus nuqiWarpGetBufferSize(const void* spec, NuqSize dstSize, int32_t* bufferSize);
/* This needs a spec that is already initialised, and dstSize is that of the tile, not of the whole
   destination. If tiles differ in size, query each size and allocate for the largest result. The
   drawing functions write to the buffer but take the spec as const, so tiles that are drawn at the
   same time need a buffer each. */
NUQI_API NuqStatus
nuqiWarpGetBufferSize_L(const void* spec, const NuqSizeL* dstSize, int64_t* bufferSize);

/* Nearest warps copy whole source pixels, so they create no new values, which suits label images
   and masks. Ties go right or down: when enlarging by 2 with nuqWarpBackward and a factor of 0.5,
   the destination's columns 0, 1, 2, 3 and 4 show the source's positions 0, 0.5, 1, 1.5 and 2, and
   thus its columns 0, 1, 1, 2 and 2. Column 0 appears once, and the next ones twice. */
NUQI_API NuqStatus nuqiWarpAffineNearest_8u_C1R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, const void* spec, void* buffer);
/* To draw a destination of 1000 x 1000 in two halves, pass the lower one with dstOffset (0, 500),
   dstSize 1000 x 500 and dst at the destination's pixel (0, 500). src stays at the source's first
   pixel for both halves. Moving src along with the tile would shift the picture. */
NUQI_API NuqStatus nuqiWarpAffineNearest_8u_C1R_L(
    const uint8_t* src, int64_t srcStep, uint8_t* dst, int64_t dstStep, const NuqPointL* dstOffset,
    const NuqSizeL* dstSize, const void* spec, void* buffer);
/* With a negative step, each following row lies at a lower address. The first pixel is then in the
   row with the highest address, and src or dst has to point there rather than to the start of the
   allocation. */
NUQI_API NuqStatus nuqiWarpAffineNearest_8u_C3R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiWarpAffineNearest_8u_C3R_L(
    const uint8_t* src, int64_t srcStep, uint8_t* dst, int64_t dstStep, const NuqPointL* dstOffset,
    const NuqSizeL* dstSize, const void* spec, void* buffer);
/* The fourth channel also needs its own borderValue: with nuqBorderConstant, a C4R warp reads four
   doubles, even if the last channel is only padding or alpha. */
NUQI_API NuqStatus nuqiWarpAffineNearest_8u_C4R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiWarpAffineNearest_8u_C4R_L(
    const uint8_t* src, int64_t srcStep, uint8_t* dst, int64_t dstStep, const NuqPointL* dstOffset,
    const NuqSizeL* dstSize, const void* spec, void* buffer);
/* A turn by 90 degrees shows how offsets depend on pixel centres. For a source with 480 rows, {{0,
   -1, 479}, {1, 0, 0}} with nuqWarpForward sends row 479 to column 0 and row 0 to column 479. With
   480 in place of 479, column 0 would stay unreached and row 0 would fall outside a destination of
   480 columns. */
NUQI_API NuqStatus nuqiWarpAffineNearest_16u_C1R(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiWarpAffineNearest_16u_C1R_L(
    const uint16_t* src, int64_t srcStep, uint16_t* dst, int64_t dstStep,
    const NuqPointL* dstOffset, const NuqSizeL* dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiWarpAffineNearest_16u_C3R(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, const void* spec, void* buffer);
/* Where source positions fall exactly between two pixels, for instance after a shift by 0.5,
   neighbouring tiles can decide the tie differently and show a seam. A slightly different shift,
   such as 0.499, keeps the positions away from the tie. */
NUQI_API NuqStatus nuqiWarpAffineNearest_16u_C3R_L(
    const uint16_t* src, int64_t srcStep, uint16_t* dst, int64_t dstStep,
    const NuqPointL* dstOffset, const NuqSizeL* dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiWarpAffineNearest_16u_C4R(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiWarpAffineNearest_16u_C4R_L(
    const uint16_t* src, int64_t srcStep, uint16_t* dst, int64_t dstStep,
    const NuqPointL* dstOffset, const NuqSizeL* dstSize, const void* spec, void* buffer);
/* A mirror image follows the same rule as a turn: for 640 columns, the first row of coeffs is {-1,
   0, 639}, which exchanges columns 0 and 639. With 640, column 0 would land at 640, outside a
   destination of the same width. */
NUQI_API NuqStatus nuqiWarpAffineNearest_16s_C1R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiWarpAffineNearest_16s_C1R_L(
    const int16_t* src, int64_t srcStep, int16_t* dst, int64_t dstStep, const NuqPointL* dstOffset,
    const NuqSizeL* dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiWarpAffineNearest_16s_C3R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiWarpAffineNearest_16s_C3R_L(
    const int16_t* src, int64_t srcStep, int16_t* dst, int64_t dstStep, const NuqPointL* dstOffset,
    const NuqSizeL* dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiWarpAffineNearest_16s_C4R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiWarpAffineNearest_16s_C4R_L(
    const int16_t* src, int64_t srcStep, int16_t* dst, int64_t dstStep, const NuqPointL* dstOffset,
    const NuqSizeL* dstSize, const void* spec, void* buffer);
/* A tile that starts at column 900 and is 200 wide, in a destination of 1000 columns, is clipped
   to its first 100 columns. These are still drawn, so a caller that takes nuqWarnAdjusted for a
   failure would reject a usable tile. */
NUQI_API NuqStatus nuqiWarpAffineNearest_32f_C1R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiWarpAffineNearest_32f_C1R_L(
    const float* src, int64_t srcStep, float* dst, int64_t dstStep, const NuqPointL* dstOffset,
    const NuqSizeL* dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiWarpAffineNearest_32f_C3R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiWarpAffineNearest_32f_C3R_L(
    const float* src, int64_t srcStep, float* dst, int64_t dstStep, const NuqPointL* dstOffset,
    const NuqSizeL* dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiWarpAffineNearest_32f_C4R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiWarpAffineNearest_32f_C4R_L(
    const float* src, int64_t srcStep, float* dst, int64_t dstStep, const NuqPointL* dstOffset,
    const NuqSizeL* dstSize, const void* spec, void* buffer);
/* Nearest warps do no arithmetic on pixel values. The tie rule and its rounding errors concern
   coordinates only, so they apply to floating-point images just as to integer ones. */
NUQI_API NuqStatus nuqiWarpAffineNearest_64f_C1R(
    const double* src, int32_t srcStep, double* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiWarpAffineNearest_64f_C1R_L(
    const double* src, int64_t srcStep, double* dst, int64_t dstStep, const NuqPointL* dstOffset,
    const NuqSizeL* dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiWarpAffineNearest_64f_C3R(
    const double* src, int32_t srcStep, double* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiWarpAffineNearest_64f_C3R_L(
    const double* src, int64_t srcStep, double* dst, int64_t dstStep, const NuqPointL* dstOffset,
    const NuqSizeL* dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiWarpAffineNearest_64f_C4R(
    const double* src, int32_t srcStep, double* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiWarpAffineNearest_64f_C4R_L(
    const double* src, int64_t srcStep, double* dst, int64_t dstStep, const NuqPointL* dstOffset,
    const NuqSizeL* dstSize, const void* spec, void* buffer);

/* Each result is a weighted mean of the 2 x 2 source pixels around the point, so it stays between
   their smallest and largest value. A quarter of the way from 10 to 13, the mean is 10.75, which
   is stored as 11. At whole source positions, the pixel is copied unchanged. */
NUQI_API NuqStatus nuqiWarpAffineLinear_8u_C1R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiWarpAffineLinear_8u_C1R_L(
    const uint8_t* src, int64_t srcStep, uint8_t* dst, int64_t dstStep, const NuqPointL* dstOffset,
    const NuqSizeL* dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiWarpAffineLinear_8u_C3R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, const void* spec, void* buffer);
/* To enlarge by 2 so that the areas of the pixels align rather than their centres, use the factor
   2 and the offset 0.5 with nuqWarpForward. The destination's column 0 then shows the source's
   position (0 - 0.5) / 2 = -0.25. This is outside the outermost centre, so nuqBorderTransparent
   would leave the column as it was, while nuqBorderReplicate fills it. */
NUQI_API NuqStatus nuqiWarpAffineLinear_8u_C3R_L(
    const uint8_t* src, int64_t srcStep, uint8_t* dst, int64_t dstStep, const NuqPointL* dstOffset,
    const NuqSizeL* dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiWarpAffineLinear_8u_C4R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiWarpAffineLinear_8u_C4R_L(
    const uint8_t* src, int64_t srcStep, uint8_t* dst, int64_t dstStep, const NuqPointL* dstOffset,
    const NuqSizeL* dstSize, const void* spec, void* buffer);
/* With nuqBorderConstant, half a source pixel beyond an edge of 200, a borderValue of 0 gives 100:
   the border counts as a pixel next to the outermost one. From one source pixel outwards, only
   borderValue remains. */
NUQI_API NuqStatus nuqiWarpAffineLinear_16u_C1R(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiWarpAffineLinear_16u_C1R_L(
    const uint16_t* src, int64_t srcStep, uint16_t* dst, int64_t dstStep,
    const NuqPointL* dstOffset, const NuqSizeL* dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiWarpAffineLinear_16u_C3R(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiWarpAffineLinear_16u_C3R_L(
    const uint16_t* src, int64_t srcStep, uint16_t* dst, int64_t dstStep,
    const NuqPointL* dstOffset, const NuqSizeL* dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiWarpAffineLinear_16u_C4R(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiWarpAffineLinear_16u_C4R_L(
    const uint16_t* src, int64_t srcStep, uint16_t* dst, int64_t dstStep,
    const NuqPointL* dstOffset, const NuqSizeL* dstSize, const void* spec, void* buffer);
/* Rounding to the nearest also holds for negative results: -1.25 becomes -1, and -1.75 becomes -2. */
NUQI_API NuqStatus nuqiWarpAffineLinear_16s_C1R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiWarpAffineLinear_16s_C1R_L(
    const int16_t* src, int64_t srcStep, int16_t* dst, int64_t dstStep, const NuqPointL* dstOffset,
    const NuqSizeL* dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiWarpAffineLinear_16s_C3R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiWarpAffineLinear_16s_C3R_L(
    const int16_t* src, int64_t srcStep, int16_t* dst, int64_t dstStep, const NuqPointL* dstOffset,
    const NuqSizeL* dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiWarpAffineLinear_16s_C4R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiWarpAffineLinear_16s_C4R_L(
    const int16_t* src, int64_t srcStep, int16_t* dst, int64_t dstStep, const NuqPointL* dstOffset,
    const NuqSizeL* dstSize, const void* spec, void* buffer);
/* Floating-point results aren't rounded to whole numbers: the mean of 10.75 from the 8u example
   stays 10.75. */
NUQI_API NuqStatus nuqiWarpAffineLinear_32f_C1R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiWarpAffineLinear_32f_C1R_L(
    const float* src, int64_t srcStep, float* dst, int64_t dstStep, const NuqPointL* dstOffset,
    const NuqSizeL* dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiWarpAffineLinear_32f_C3R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiWarpAffineLinear_32f_C3R_L(
    const float* src, int64_t srcStep, float* dst, int64_t dstStep, const NuqPointL* dstOffset,
    const NuqSizeL* dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiWarpAffineLinear_32f_C4R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiWarpAffineLinear_32f_C4R_L(
    const float* src, int64_t srcStep, float* dst, int64_t dstStep, const NuqPointL* dstOffset,
    const NuqSizeL* dstSize, const void* spec, void* buffer);
/* With nuqBorderInMemoryAll, pixels around the source are read, some of them before src. The
   source must then be a region within a larger image whose surrounding pixels are valid. */
NUQI_API NuqStatus nuqiWarpAffineLinear_64f_C1R(
    const double* src, int32_t srcStep, double* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiWarpAffineLinear_64f_C1R_L(
    const double* src, int64_t srcStep, double* dst, int64_t dstStep, const NuqPointL* dstOffset,
    const NuqSizeL* dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiWarpAffineLinear_64f_C3R(
    const double* src, int32_t srcStep, double* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiWarpAffineLinear_64f_C3R_L(
    const double* src, int64_t srcStep, double* dst, int64_t dstStep, const NuqPointL* dstOffset,
    const NuqSizeL* dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiWarpAffineLinear_64f_C4R(
    const double* src, int32_t srcStep, double* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiWarpAffineLinear_64f_C4R_L(
    const double* src, int64_t srcStep, double* dst, int64_t dstStep, const NuqPointL* dstOffset,
    const NuqSizeL* dstSize, const void* spec, void* buffer);

/* Each result combines 4 x 4 source pixels, some with negative weights. Halfway between two
   pixels, Catmull-Rom weighs a row by -1/16, 9/16, 9/16 and -1/16, so 0, 100, 100, 0 gives 112.5,
   more than any of the four. */
NUQI_API NuqStatus nuqiWarpAffineCubic_8u_C1R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiWarpAffineCubic_8u_C1R_L(
    const uint8_t* src, int64_t srcStep, uint8_t* dst, int64_t dstStep, const NuqPointL* dstOffset,
    const NuqSizeL* dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiWarpAffineCubic_8u_C3R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, const void* spec, void* buffer);
/* The brighter edges beside a black border come from these weights. A third of a pixel inside the
   edge, the border's pixel has the weight -2/27 with Catmull-Rom. As it is 0, the others add up to
   29/27, or about 1.07. At a corner this happens in both directions, and 1.07 squared is about
   1.15. */
NUQI_API NuqStatus nuqiWarpAffineCubic_8u_C3R_L(
    const uint8_t* src, int64_t srcStep, uint8_t* dst, int64_t dstStep, const NuqPointL* dstOffset,
    const NuqSizeL* dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiWarpAffineCubic_8u_C4R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiWarpAffineCubic_8u_C4R_L(
    const uint8_t* src, int64_t srcStep, uint8_t* dst, int64_t dstStep, const NuqPointL* dstOffset,
    const NuqSizeL* dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiWarpAffineCubic_16u_C1R(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiWarpAffineCubic_16u_C1R_L(
    const uint16_t* src, int64_t srcStep, uint16_t* dst, int64_t dstStep,
    const NuqPointL* dstOffset, const NuqSizeL* dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiWarpAffineCubic_16u_C3R(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, const void* spec, void* buffer);
/* At an edge, the 4 x 4 pixels reach further out than the 2 x 2 of a linear warp. With
   nuqBorderInMemoryAll, even a point between the two outermost columns uses the column beyond
   them. */
NUQI_API NuqStatus nuqiWarpAffineCubic_16u_C3R_L(
    const uint16_t* src, int64_t srcStep, uint16_t* dst, int64_t dstStep,
    const NuqPointL* dstOffset, const NuqSizeL* dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiWarpAffineCubic_16u_C4R(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiWarpAffineCubic_16u_C4R_L(
    const uint16_t* src, int64_t srcStep, uint16_t* dst, int64_t dstStep,
    const NuqPointL* dstOffset, const NuqSizeL* dstSize, const void* spec, void* buffer);
/* Overshoot also goes downwards: halfway between two pixels of 0 whose outer neighbours are 80,
   Catmull-Rom gives -10. Signed images can thus get negative values from a source that has none. */
NUQI_API NuqStatus nuqiWarpAffineCubic_16s_C1R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiWarpAffineCubic_16s_C1R_L(
    const int16_t* src, int64_t srcStep, int16_t* dst, int64_t dstStep, const NuqPointL* dstOffset,
    const NuqSizeL* dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiWarpAffineCubic_16s_C3R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiWarpAffineCubic_16s_C3R_L(
    const int16_t* src, int64_t srcStep, int16_t* dst, int64_t dstStep, const NuqPointL* dstOffset,
    const NuqSizeL* dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiWarpAffineCubic_16s_C4R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiWarpAffineCubic_16s_C4R_L(
    const int16_t* src, int64_t srcStep, int16_t* dst, int64_t dstStep, const NuqPointL* dstOffset,
    const NuqSizeL* dstSize, const void* spec, void* buffer);
/* Later steps that expect a fixed range, such as 0 to 1, have to allow for overshoot: 0, 1, 1, 0
   gives 1.125 at the middle with Catmull-Rom. */
NUQI_API NuqStatus nuqiWarpAffineCubic_32f_C1R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiWarpAffineCubic_32f_C1R_L(
    const float* src, int64_t srcStep, float* dst, int64_t dstStep, const NuqPointL* dstOffset,
    const NuqSizeL* dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiWarpAffineCubic_32f_C3R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiWarpAffineCubic_32f_C3R_L(
    const float* src, int64_t srcStep, float* dst, int64_t dstStep, const NuqPointL* dstOffset,
    const NuqSizeL* dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiWarpAffineCubic_32f_C4R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiWarpAffineCubic_32f_C4R_L(
    const float* src, int64_t srcStep, float* dst, int64_t dstStep, const NuqPointL* dstOffset,
    const NuqSizeL* dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiWarpAffineCubic_64f_C1R(
    const double* src, int32_t srcStep, double* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiWarpAffineCubic_64f_C1R_L(
    const double* src, int64_t srcStep, double* dst, int64_t dstStep, const NuqPointL* dstOffset,
    const NuqSizeL* dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiWarpAffineCubic_64f_C3R(
    const double* src, int32_t srcStep, double* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiWarpAffineCubic_64f_C3R_L(
    const double* src, int64_t srcStep, double* dst, int64_t dstStep, const NuqPointL* dstOffset,
    const NuqSizeL* dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiWarpAffineCubic_64f_C4R(
    const double* src, int32_t srcStep, double* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, const void* spec, void* buffer);
/* As with the other 64f C4 functions, a pixel takes 32 bytes, four doubles. The int64_t steps
   matter for very wide rows, whose length in bytes exceeds the int32_t limit of 2147483647 from
   67108864 such pixels on. */
NUQI_API NuqStatus nuqiWarpAffineCubic_64f_C4R_L(
    const double* src, int64_t srcStep, double* dst, int64_t dstStep, const NuqPointL* dstOffset,
    const NuqSizeL* dstSize, const void* spec, void* buffer);

#ifdef __cplusplus
}
#endif

#endif
