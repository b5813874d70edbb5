/* Status values, sizes, codes and records that all functions share. */
#ifndef NUQI_TYPES_H
#define NUQI_TYPES_H

#include <stdint.h>

#if defined(__ELF__)
#define NUQI_API __attribute__((visibility("default")))
#else
#define NUQI_API
#endif

#ifdef __cplusplus
extern "C" {
#endif

/* ---- Status ----------------------------------------------------------------------------------
 * What nearly every function returns: 0 for success, a negative value for an error, which leaves
 * images as they were, a positive value for a warning: the work was done, or there was none. */

typedef int32_t NuqStatus;

enum {
  nuqOk = 0,

  nuqWarnNoOperation = 1,
  nuqWarnDivideByZero = 2,
  nuqWarnSqrtNegative = 3,
  nuqWarnLnZero = 7,
  nuqWarnLnNegative = 8,
  nuqWarnOverflow = 12,  /* of the 32f exponential: a result was too large for a float */
  nuqWarnUnderflow = 17, /* a result was too small for a normal float */
  nuqWarnNotParallelogram = 28,
  nuqWarnSourceOutside = 29,
  nuqWarnQuadOutside = 30,
  nuqWarnOddSize = 35,
  nuqWarnEvenWeight = 39,
  nuqWarnVolumeOutside = 40,
  nuqWarnAntialiasingIgnored = 46,
  nuqWarnAdjusted = 48,
  nuqWarnAccuracyIgnored = 52,

  nuqErrBadArgument = -5,
  nuqErrSize = -6,
  nuqErrRangeOrder = -7,
  nuqErrNullPointer = -8,
  nuqErrMemory = -9, /* never returned: no function allocates but nuqiMalloc */
  nuqErrDivideByZero = -10,
  nuqErrOutOfRange = -11,
  nuqErrEmptyRange = -12,
  nuqErrSpecMismatch = -13,
  nuqErrNotSupported = -14,
  nuqErrStep = -16,
  nuqErrFftOrder = -17,
  nuqErrFftFlag = -18,
  nuqErrThresholdOrder = -19,
  nuqErrMomentZero = -21,
  nuqErrMirrorAxis = -22,
  nuqErrInterpolation = -23,
  nuqErrResizeFactor = -24,
  nuqErrMaskSize = -33,
  nuqErrAnchor = -34,
  nuqErrEpsilon = -36,
  nuqErrStepTooSmall = -37,
  nuqErrChannel = -47,
  nuqErrAlphaOp = -50,
  nuqErrFilterDivisor = -51,
  nuqErrChannelCount = -53,
  nuqErrCoefficients = -56,
  nuqErrRectangle = -57,
  nuqErrQuad = -58,
  nuqErrDataType = -59,
  nuqErrChannelOrder = -60,
  nuqErrLutLevels = -106,
  nuqErrHistogramLevels = -107,
  nuqErrStepAlignment = -108,
  nuqErrNoiseRange = -125,
  nuqErrQualityDenominator = -210,
  nuqErrWeight = -211,
  nuqErrDecimateRatio = -212,
  nuqErrRoundMode = -213,
  nuqErrBorderType = -225,
  nuqErrNotEven = -227,
  nuqErrAlgorithmType = -228,
  nuqErrWarpDirection = -231,
  nuqErrSizeOverflow = -232,
  nuqErrWarpTransform = -233
};

/* ---- Specs and work buffers ------------------------------------------------------------------
 * Some functions work from a spec, which holds their tables, and some in a work buffer. Both lie in
 * memory that you bring. The order is always the same: ask for the size of the spec, build it with
 * Init, ask for the size of the work buffer, then call the operation as often as you like.
 *
 * Both may start at any address, but a spec works only where it was built: in a copy, or where a
 * garbage collector has moved it, calls can crash or give wrong pixels. Operations only read it,
 * unless their header says otherwise, so that threads can share it, each with a work buffer of its
 * own. A buffer that an Init takes may be released after it.
 *
 * Memory can be kept while all arguments but sizes stay the same. A work buffer serves every region
 * that is in no direction larger than the one it was asked for. In resizes and warps, memory also
 * serves smaller sizes: call Init again. Both hold even if a query tells more. In warps, memory
 * serves any transform, too: ask with one that changes nothing, which is never refused. But ask
 * anew, since smaller pictures can need more, for the work buffers of super-sampling and
 * antialiasing after another Init, and for other sizes of Fourier and cosine transforms,
 * convolutions and matching. With a warning, queries tell a size, too. */

/* ---- Sizes and places, in pixels -------------------------------------------------------------
 * The records ending in L serve the functions ending in _L. Of these, resizes take sides of up to
 * 33,554,431 pixels, as do all affine warps and those of <nuqi/warp_quad.h>. */

typedef struct {
  int32_t width, height;
} NuqSize;

typedef struct {
  int64_t width, height;
} NuqSizeL;

typedef struct {
  int32_t x, y;
} NuqPoint;

typedef struct {
  int64_t x, y;
} NuqPointL;

typedef struct {
  int32_t x, y, width, height;
} NuqRect;

typedef struct {
  int64_t x, y, width, height;
} NuqRectL;

typedef struct {
  int32_t width, height, depth;
} NuqVolumeSize;

typedef struct {
  int64_t width, height, depth;
} NuqVolumeSizeL;

typedef struct {
  int32_t x, y, z, width, height, depth;
} NuqCuboid;

typedef struct {
  int32_t x, y, z;
} NuqPoint3D;

/* The pixels that an operation needs beyond each side of its source. */
typedef struct {
  uint32_t left, top, right, bottom;
} NuqBorderSize;

/* ---- Elements and coefficients --------------------------------------------------------------- */

typedef struct {
  float re, im;
} NuqComplex32f;

typedef struct {
  int32_t re, im;
} NuqComplex32s;

/* Four vertices in the order of a rectangle's corners: (x0,y0), (x1,y0), (x1,y1), (x0,y1).
 * Functions that are given one return nuqErrQuad if it isn't convex. */
typedef double NuqQuad[4][2];

/* x' = c[0][0]*x + c[0][1]*y + c[0][2], and y' likewise with c[1]. A perspective divides both by
 * the same sum with c[2]. */
typedef double NuqAffineCoeffs[2][3];
typedef double NuqPerspectiveCoeffs[3][3];
/* x' = c[0][0]*x*y + c[0][1]*x + c[0][2]*y + c[0][3], and y' likewise with c[1]. */
typedef double NuqBilinearCoeffs[2][4];
/* x' = c[0][0]*x + c[0][1]*y + c[0][2]*z + c[0][3], and y' and z' likewise with c[1] and c[2]. */
typedef double NuqAffineCoeffs3D[3][4];

/* The seven invariants h1 to h7. */
typedef double NuqHuMoments[7];

/* ---- Codes -----------------------------------------------------------------------------------
 * Most functions refuse unknown codes. */

typedef int32_t NuqDataType;
enum {
  nuqDataType8u = 1,
  nuqDataType16u = 5,
  nuqDataType16s = 7,
  nuqDataType32u = 9,
  nuqDataType32s = 11,
  nuqDataType32f = 13,
  nuqDataType64f = 19
};

typedef int32_t NuqChannelLayout;
enum {
  nuqChannelLayoutC1 = 1,
  nuqChannelLayoutC3 = 3,
  nuqChannelLayoutC4 = 4,
  nuqChannelLayoutAC4 = 9
};

/* What lies beyond the edge of an image. A kind can be combined with nuqBorderInMemory bits, as in
 * nuqBorderReplicate | nuqBorderInMemoryTop: beyond these sides all pixels that the mask reaches
 * must exist. Every strip must be higher than the mask: join a last one that isn't to the one
 * before.
 *
 * Filters take nuqBorderReplicate, nuqBorderMirror and nuqBorderConstant, with any of these bits,
 * or nuqBorderInMemoryAll alone, unless their header says otherwise; others give nuqErrBorderType.
 * Only nuqBorderConstant reads borderValue, one value for each channel (three for AC4), which comes
 * by value or by address, as the prototype says. */
typedef int32_t NuqBorderType;
typedef int32_t NuqBorderInMemory;
enum {
  nuqBorderReplicate = 1,   /* a a | a b c */
  nuqBorderMirror = 3,      /* c b | a b c: the edge isn't repeated */
  nuqBorderConstant = 6,    /* v v | a b c */
  nuqBorderTransparent = 7, /* for warps: pixels that the source doesn't reach keep their values */
  nuqBorderInMemoryTop = 0x10,
  nuqBorderInMemoryBottom = 0x20,
  nuqBorderInMemoryLeft = 0x40,
  nuqBorderInMemoryRight = 0x80,
  nuqBorderInMemoryAll = 0xF0,
  nuqBorderInMemoryFront = 0x1000,
  nuqBorderInMemoryBack = 0x2000,
  nuqBorderInMemoryAll3D = 0x30F0
};

typedef int32_t NuqInterpolation;
enum {
  nuqInterNearest = 1,
  nuqInterLinear = 2,
  nuqInterLagrange = 4,
  nuqInterBSpline = 5, /* for volumes only */
  nuqInterCubic = 6,
  nuqInterCubicB05C03 = 7, /* for volumes only */
  nuqInterSuper = 8,
  nuqInterLanczos = 16,
  nuqInterSmoothEdge = INT32_MIN /* a flag beside the code, for remap and bilinear warps */
};

typedef int32_t NuqResizeFilterType;
enum {
  nuqResizeFilterHann = 0,
  nuqResizeFilterLanczos = 1
};

typedef int32_t NuqRoundMode;
enum {
  nuqRoundZero = 0,
  nuqRoundNearestEven = 1,
  nuqRoundHalfAwayFromZero = 2,
  nuqRoundAccurate = 0x10 /* added to a mode, for the general filter */
};

typedef int32_t NuqHint;
enum {
  nuqHintNone = 0,
  nuqHintFast = 1,
  nuqHintAccurate = 2
};

typedef int32_t NuqCompareOp;
enum {
  nuqCompareLess = 0,
  nuqCompareLessEqual = 1,
  nuqCompareEqual = 2,
  nuqCompareGreaterEqual = 3,
  nuqCompareGreater = 4
};

typedef int32_t NuqNormType;
enum {
  nuqNormL1 = 2,
  nuqNormL2 = 4
};

typedef int32_t NuqMaskSize;
enum {
  nuqMask3x3 = 33,
  nuqMask5x5 = 55
};

typedef int32_t NuqAxis;
enum {
  nuqAxisHorizontal = 0,
  nuqAxisVertical = 1,
  nuqAxisBoth = 2,
  nuqAxisMainDiagonal = 3,
  nuqAxisAntiDiagonal = 4
};

/* The last six take colours that are already multiplied by their alpha. */
typedef int32_t NuqAlphaOp;
enum {
  nuqAlphaOver = 0,
  nuqAlphaIn = 1,
  nuqAlphaOut = 2,
  nuqAlphaAtop = 3,
  nuqAlphaXor = 4,
  nuqAlphaPlus = 5,
  nuqAlphaOverPremultiplied = 6,
  nuqAlphaInPremultiplied = 7,
  nuqAlphaOutPremultiplied = 8,
  nuqAlphaAtopPremultiplied = 9,
  nuqAlphaXorPremultiplied = 10,
  nuqAlphaPlusPremultiplied = 11
};

/* Which results of a transform are divided by its length. */
typedef int32_t NuqFftFlag;
enum {
  nuqFftDivideForward = 1,
  nuqFftDivideInverse = 2,
  nuqFftDivideBySqrt = 4,
  nuqFftNoDivide = 8
};

/* One algorithm, one normalisation and one output shape, added together. */
typedef int32_t NuqAlgorithmType;
enum {
  nuqAlgorithmAuto = 0,
  nuqAlgorithmDirect = 1,
  nuqAlgorithmFft = 2,
  nuqNormalizeNone = 0,
  nuqNormalizeByEnergy = 0x100,
  nuqNormalizeCoefficient = 0x200,
  nuqShapeFull = 0,
  nuqShapeValid = 0x10000,
  nuqShapeSame = 0x20000 /* for <nuqi/template_match.h> only */
};

typedef int32_t NuqWarpDirection;
enum {
  nuqWarpForward = 0,
  nuqWarpBackward = 1
};

typedef int32_t NuqWarpTransform;
enum {
  nuqWarpAffine = 0,
  nuqWarpPerspective = 1
};

/* Pixels out by pixels in. */
typedef int32_t NuqDecimateRatio;
enum {
  nuqDecimate1by2 = 0,
  nuqDecimate3by5 = 1,
  nuqDecimate2by3 = 2,
  nuqDecimate7by10 = 3,
  nuqDecimate3by4 = 4
};

typedef int32_t NuqBilateralKind;
enum {
  nuqBilateralGauss = 100
};

/* How a managed copy treats the cache; the bits can be combined. */
typedef int32_t NuqCopyMode;
enum {
  nuqCopyNonTemporal = 1,
  nuqCopyNonTemporalLoad = 2
};

/* ---- Records of single families -------------------------------------------------------------- */

/* The library that is loaded; its strings live as long as the library. */
typedef struct {
  int32_t major, minor, majorBuild, build;
  char targetCpu[4];
  const char* name;
  const char* version;
  const char* buildDate;
} NuqVersion;

/* The layout of a histogram-of-oriented-gradients descriptor; lengths in pixels. */
typedef struct {
  int32_t blockOrder; /* 0: the blocks of a window row by row, else column by column */
  int32_t cellSize;
  int32_t blockSize;
  int32_t blockStride;
  int32_t binCount;     /* 2 to 16 */
  float sigma;          /* of the Gaussian weight over a block */
  float l2HysThreshold; /* where entries of a normalised block are clipped */
  NuqSize windowSize;
} NuqHogConfig;

#ifdef __cplusplus
}
#endif

#endif
