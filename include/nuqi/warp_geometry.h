/* Transforms of rectangles, for preparing warps. The coefficients are for nuqWarpForward.
 *
 * A rectangle stands for the centres of its corner pixels: one of 4 x 5 pixels at (2, 3) reaches
 * from (2, 3) to (5, 7). Transform finds the coefficients that put a rectangle's corners onto a
 * quadrangle. Quad tells where a transform puts them, and Bound the box around that; both also
 * answer, with nuqErrCoefficients, when the result is no convex quadrangle. A corner exactly on the
 * horizon is infinite or a NaN, whatever the status. */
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

/* bound[0] is the least x and y, bound[1] the largest. */
NUQI_API NuqStatus
nuqiGetAffineBound(NuqRect srcRoi, double bound[2][2], const NuqAffineCoeffs coeffs);
NUQI_API NuqStatus
nuqiGetAffineBound_L(NuqRectL srcRoi, double bound[2][2], const NuqAffineCoeffs coeffs);
NUQI_API NuqStatus
nuqiGetBilinearBound(NuqRect srcRoi, double bound[2][2], const NuqBilinearCoeffs coeffs);
NUQI_API NuqStatus
nuqiGetPerspectiveBound(NuqRect srcRoi, double bound[2][2], const NuqPerspectiveCoeffs coeffs);

/* An affine transform takes the first three vertices; nuqWarnNotParallelogram says that the fourth
 * is elsewhere. */
NUQI_API NuqStatus
nuqiGetAffineTransform(NuqRect srcRoi, const NuqQuad quad, NuqAffineCoeffs coeffs);
NUQI_API NuqStatus
nuqiGetAffineTransform_L(NuqRectL srcRoi, const NuqQuad quad, NuqAffineCoeffs coeffs);
NUQI_API NuqStatus
nuqiGetBilinearTransform(NuqRect srcRoi, const NuqQuad quad, NuqBilinearCoeffs coeffs);
NUQI_API NuqStatus
nuqiGetPerspectiveTransform(NuqRect srcRoi, const NuqQuad quad, NuqPerspectiveCoeffs coeffs);

/* The part of the source that an affine warp reads for a tile of the destination. A cubic one reads
 * one more pixel on each side. */
NUQI_API NuqStatus nuqiGetAffineSrcRoi(
    NuqSize srcSize, const NuqAffineCoeffs coeffs, NuqWarpDirection direction, NuqPoint dstOffset,
    NuqSize dstSize, NuqRect* srcRoi);
NUQI_API NuqStatus nuqiGetAffineSrcRoi_L(
    const NuqSizeL* srcSize, const NuqAffineCoeffs coeffs, NuqWarpDirection direction,
    const NuqPointL* dstOffset, const NuqSizeL* dstSize, NuqRectL* srcRoi);

/* A rotation by an angle in degrees, counter-clockwise as seen on a screen. To turn about a point,
 * ask nuqiGetRotateShift for the shifts and pass them to nuqiGetRotateTransform. */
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
