/* Copies of a volume into a larger one, with a border that is constant or repeats the nearest
 * voxel.
 *
 * topBorderHeight, leftBorderWidth and frontBorderDepth say where in the destination the volume
 * goes. The rest of dstSize makes up the border on the other sides. PlaneStep is the distance in
 * bytes between planes, Step that between rows. */
#ifndef NUQR_COPY_BORDER_H
#define NUQR_COPY_BORDER_H

#include <nuqi/types.h>

#ifdef __cplusplus
extern "C" {
#endif

/* The last border of each axis is what remains of dstSize: a volume 10 wide, with a
   leftBorderWidth of 3 in a destination 16 wide, leaves 16 - 3 - 10 = 3 columns on the right. The
   offsets come in the order top, left, front, and plane steps before row steps. All are int64_t,
   so the compiler accepts swapped arguments without an error. */
NUQI_API NuqStatus nuqrCopyConstBorder_8u_C1V_L(
    const uint8_t* src, int64_t srcPlaneStep, int64_t srcStep, NuqVolumeSizeL srcSize, uint8_t* dst,
    int64_t dstPlaneStep, int64_t dstStep, NuqVolumeSizeL dstSize, int64_t topBorderHeight,
    int64_t leftBorderWidth, int64_t frontBorderDepth, const uint8_t* value);
/* Steps count bytes, not voxels: a packed row of 100 voxels has a step of 200 here. */
NUQI_API NuqStatus nuqrCopyConstBorder_16u_C1V_L(
    const uint16_t* src, int64_t srcPlaneStep, int64_t srcStep, NuqVolumeSizeL srcSize,
    uint16_t* dst, int64_t dstPlaneStep, int64_t dstStep, NuqVolumeSizeL dstSize,
    int64_t topBorderHeight, int64_t leftBorderWidth, int64_t frontBorderDepth,
    const uint16_t* value);
/* value points to a single element of the voxels' own type, so the border can be negative here. */
NUQI_API NuqStatus nuqrCopyConstBorder_16s_C1V_L(
    const int16_t* src, int64_t srcPlaneStep, int64_t srcStep, NuqVolumeSizeL srcSize, int16_t* dst,
    int64_t dstPlaneStep, int64_t dstStep, NuqVolumeSizeL dstSize, int64_t topBorderHeight,
    int64_t leftBorderWidth, int64_t frontBorderDepth, const int16_t* value);
NUQI_API NuqStatus nuqrCopyConstBorder_32f_C1V_L(
    const float* src, int64_t srcPlaneStep, int64_t srcStep, NuqVolumeSizeL srcSize, float* dst,
    int64_t dstPlaneStep, int64_t dstStep, NuqVolumeSizeL dstSize, int64_t topBorderHeight,
    int64_t leftBorderWidth, int64_t frontBorderDepth, const float* value);
/* Voxels take 8 bytes, so packed planes of 512 x 512 are 512 * 512 * 8 = 2097152 bytes apart. */
NUQI_API NuqStatus nuqrCopyConstBorder_64f_C1V_L(
    const double* src, int64_t srcPlaneStep, int64_t srcStep, NuqVolumeSizeL srcSize, double* dst,
    int64_t dstPlaneStep, int64_t dstStep, NuqVolumeSizeL dstSize, int64_t topBorderHeight,
    int64_t leftBorderWidth, int64_t frontBorderDepth, const double* value);

/* There is no value argument, as the border comes from the volume itself. With a leftBorderWidth
   of 2 and a destination 7 wide, the row 1 2 3 becomes 1 1 1 2 3 3 3. The same holds down the
   columns and across the planes, so a corner of the border repeats the volume's corner voxel. */
NUQI_API NuqStatus nuqrCopyReplicateBorder_8u_C1V_L(
    const uint8_t* src, int64_t srcPlaneStep, int64_t srcStep, NuqVolumeSizeL srcSize, uint8_t* dst,
    int64_t dstPlaneStep, int64_t dstStep, NuqVolumeSizeL dstSize, int64_t topBorderHeight,
    int64_t leftBorderWidth, int64_t frontBorderDepth);
NUQI_API NuqStatus nuqrCopyReplicateBorder_16u_C1V_L(
    const uint16_t* src, int64_t srcPlaneStep, int64_t srcStep, NuqVolumeSizeL srcSize,
    uint16_t* dst, int64_t dstPlaneStep, int64_t dstStep, NuqVolumeSizeL dstSize,
    int64_t topBorderHeight, int64_t leftBorderWidth, int64_t frontBorderDepth);
NUQI_API NuqStatus nuqrCopyReplicateBorder_16s_C1V_L(
    const int16_t* src, int64_t srcPlaneStep, int64_t srcStep, NuqVolumeSizeL srcSize, int16_t* dst,
    int64_t dstPlaneStep, int64_t dstStep, NuqVolumeSizeL dstSize, int64_t topBorderHeight,
    int64_t leftBorderWidth, int64_t frontBorderDepth);
/* Packed rows of 100 voxels are 400 bytes apart, as for the constant border. */
NUQI_API NuqStatus nuqrCopyReplicateBorder_32f_C1V_L(
    const float* src, int64_t srcPlaneStep, int64_t srcStep, NuqVolumeSizeL srcSize, float* dst,
    int64_t dstPlaneStep, int64_t dstStep, NuqVolumeSizeL dstSize, int64_t topBorderHeight,
    int64_t leftBorderWidth, int64_t frontBorderDepth);
NUQI_API NuqStatus nuqrCopyReplicateBorder_64f_C1V_L(
    const double* src, int64_t srcPlaneStep, int64_t srcStep, NuqVolumeSizeL srcSize, double* dst,
    int64_t dstPlaneStep, int64_t dstStep, NuqVolumeSizeL dstSize, int64_t topBorderHeight,
    int64_t leftBorderWidth, int64_t frontBorderDepth);

#ifdef __cplusplus
}
#endif

#endif
