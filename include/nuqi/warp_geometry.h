/* Computes transforms, quadrangles and bounds for warps. Coefficients are for nuqWarpForward,
 * except in nuqiGetAffineSrcRoi, which takes a direction.
 *
 * A rectangle stands for the centres of its corner pixels: one of 4 x 5 pixels at (2, 3) extends
 * from (2, 3) to (5, 7).
 *
 *   nuqiGet...Transform  the coefficients that map the corners of srcRoi to quad
 *   nuqiGet...Quad       where a transform maps the corners of srcRoi
 *   nuqiGet...Bound      the bounding box of these points
 *
 * Quad and Bound also write their result if it isn't a convex quadrangle, but then return
 * nuqErrCoefficients. A corner exactly on the horizon is infinite or a NaN, whatever the status. */
#ifndef NUQI_WARP_GEOMETRY_H
#define NUQI_WARP_GEOMETRY_H

#include <nuqi/types.h>

#ifdef __cplusplus
extern "C" {
#endif

NUQI_API NuqStatus nuqiGetAffineQuad(NuqRect srcRoi, NuqQuad quad, const NuqAffineCoeffs coeffs);
NUQI_API NuqStatus nuqiGetAffineQuad_L(NuqRectL srcRoi, NuqQuad quad, const NuqAffineCoeffs coeffs);
NUQI_API NuqStatus
nuqiGetBilinearQuad(NuqRect srcRoi, NuqQuad quad, const NuqBilinearCoeffs coeffs);
NUQI_API NuqStatus
nuqiGetPerspectiveQuad(NuqRect srcRoi, NuqQuad quad, const NuqPerspectiveCoeffs coeffs);

/* bound[0] has the smallest x and y, bound[1] the largest. */
NUQI_API NuqStatus
nuqiGetAffineBound(NuqRect srcRoi, double bound[2][2], const NuqAffineCoeffs coeffs);
NUQI_API NuqStatus
nuqiGetAffineBound_L(NuqRectL srcRoi, double bound[2][2], const NuqAffineCoeffs coeffs);
NUQI_API NuqStatus
nuqiGetBilinearBound(NuqRect srcRoi, double bound[2][2], const NuqBilinearCoeffs coeffs);
NUQI_API NuqStatus
nuqiGetPerspectiveBound(NuqRect srcRoi, double bound[2][2], const NuqPerspectiveCoeffs coeffs);

/* An affine transform is defined by the first three vertices. nuqWarnNotParallelogram means that
 * the fourth doesn't fit. */
NUQI_API NuqStatus
nuqiGetAffineTransform(NuqRect srcRoi, const NuqQuad quad, NuqAffineCoeffs coeffs);
NUQI_API NuqStatus
nuqiGetAffineTransform_L(NuqRectL srcRoi, const NuqQuad quad, NuqAffineCoeffs coeffs);
NUQI_API NuqStatus
nuqiGetBilinearTransform(NuqRect srcRoi, const NuqQuad quad, NuqBilinearCoeffs coeffs);
NUQI_API NuqStatus
nuqiGetPerspectiveTransform(NuqRect srcRoi, const NuqQuad quad, NuqPerspectiveCoeffs coeffs);

/* The part of the source that an affine warp reads for a tile of the destination. Cubic warps read
 * one more pixel on each side. */
NUQI_API NuqStatus nuqiGetAffineSrcRoi(
    NuqSize srcSize, const NuqAffineCoeffs coeffs, NuqWarpDirection direction, NuqPoint dstOffset,
    NuqSize dstSize, NuqRect* srcRoi);
NUQI_API NuqStatus nuqiGetAffineSrcRoi_L(
    const NuqSizeL* srcSize, const NuqAffineCoeffs coeffs, NuqWarpDirection direction,
    const NuqPointL* dstOffset, const NuqSizeL* dstSize, NuqRectL* srcRoi);

/* A rotation by an angle in degrees, counter-clockwise on the screen. To rotate about a point, get
 * the shifts from nuqiGetRotateShift and pass them to nuqiGetRotateTransform. */
NUQI_API NuqStatus
nuqiGetRotateShift(double xCenter, double yCenter, double angle, double* xShift, double* yShift);
NUQI_API NuqStatus
nuqiGetRotateShift_L(double xCenter, double yCenter, double angle, double* xShift, double* yShift);
NUQI_API NuqStatus
nuqiGetRotateTransform(double angle, double xShift, double yShift, NuqAffineCoeffs coeffs);
NUQI_API NuqStatus
nuqiGetRotateTransform_L(double angle, double xShift, double yShift, NuqAffineCoeffs coeffs);

#ifdef __cplusplus
}
#endif

#endif
