/* The types that all functions share: status codes, sizes, option codes and records. */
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
 * Nearly every function returns a status: 0 for success, a negative value for an error, a positive
 * value for a warning. After an error, images are unchanged, but other results may have been
 * written. After a warning, the work was done, or there was none to do. */

typedef int32_t NuqStatus;

enum {
  nuqOk = 0,

  nuqWarnNoOperation = 1, /* resizes and warps: a size is 0, or there was nothing to write */
  nuqWarnDivideByZero = 2,
  nuqWarnSqrtNegative = 3,
  nuqWarnLnZero = 7,
  nuqWarnLnNegative = 8,
  nuqWarnOverflow = 12,         /* 32f exponential: a result was too large for a float */
  nuqWarnUnderflow = 17,        /* 32f exponential: a result was too small for a normal float */
  nuqWarnNotParallelogram = 28, /* the fourth vertex doesn't fit an affine transform */
  nuqWarnSourceOutside = 29,    /* the source region lies outside the source image */
  nuqWarnQuadOutside = 30,      /* the warped source misses the destination */
  nuqWarnOddSize = 35,          /* YCbCr 4:2:2: a column or width is odd */
  nuqWarnEvenWeight = 39,       /* weighted median: the next lower, odd weight was used */
  nuqWarnVolumeOutside = 40,    /* the source cuboid lies outside the source volume */
  nuqWarnAntialiasingIgnored = 46,
  nuqWarnAdjusted = 48,        /* the call used other sizes or levels than it was given */
  nuqWarnAccuracyIgnored = 52, /* general filter: nuqRoundAccurate has no effect here */

  nuqErrBadArgument = -5, /* an argument is invalid, and no other code fits */
  nuqErrSize = -6,        /* a size is 0, negative or too small, or a region begins before 0 */
  nuqErrRangeOrder = -7,  /* bounds or levels are not in increasing order */
  nuqErrNullPointer = -8,
  nuqErrMemory = -9,        /* never returned: only nuqiMalloc allocates memory */
  nuqErrDivideByZero = -10, /* a constant divisor is 0 */
  nuqErrOutOfRange = -11,   /* an offset, an angle or a number of bits is out of range */
  nuqErrEmptyRange = -12,   /* nuqiScale: vMin is not below vMax */
  nuqErrSpecMismatch = -13, /* the spec isn't initialised, or belongs to another function */
  nuqErrNotSupported = -14,
  nuqErrStep = -16, /* a step is 0, negative, too small or no multiple of the element's size */
  nuqErrFftOrder = -17,
  nuqErrFftFlag = -18,
  nuqErrThresholdOrder = -19, /* thresholdLT is larger than thresholdGT */
  nuqErrMomentZero = -21,     /* the sum of the pixels, by which a moment is divided, is 0 */
  nuqErrMirrorAxis = -22,
  nuqErrInterpolation = -23,
  nuqErrResizeFactor = -24,
  nuqErrMaskSize = -33,
  nuqErrAnchor = -34,
  nuqErrEpsilon = -36,
  nuqErrStepTooSmall = -37, /* a step is smaller than a row */
  nuqErrChannel = -47,      /* invalid channel, channel layout or number of channels */
  nuqErrAlphaOp = -50,
  nuqErrFilterDivisor = -51,
  nuqErrChannelCount = -53,
  nuqErrCoefficients = -56, /* the transform can't be inverted, or makes no convex quadrangle */
  nuqErrRectangle = -57,    /* the rectangle is too narrow, or not within the source */
  nuqErrQuad = -58,         /* the quadrangle isn't convex */
  nuqErrDataType = -59,
  nuqErrChannelOrder = -60,
  nuqErrLutLevels = -106,
  nuqErrHistogramLevels = -107, /* a channel has fewer than two levels */
  nuqErrStepAlignment = -108,   /* a step is not a multiple of the element's size */
  nuqErrNoiseRange = -125,      /* a noise level is negative, or 1 or more */
  nuqErrQualityDenominator = -210,
  nuqErrWeight = -211,
  nuqErrDecimateRatio = -212,
  nuqErrRoundMode = -213,
  nuqErrBorderType = -225,
  nuqErrNotEven = -227, /* YUV images: a tile's offset must be even */
  nuqErrAlgorithmType = -228,
  nuqErrWarpDirection = -231,
  nuqErrSizeOverflow = -232, /* a size, or the memory that it needs, exceeds the limit */
  nuqErrWarpTransform = -233
};

/* ---- Specs and work buffers ------------------------------------------------------------------
 * Some functions read their tables from a spec, and some need a work buffer. The caller allocates
 * the memory for both, at any alignment. The order of calls is always the same: query the size of
 * the spec, build the spec with Init, query the size of the work buffer, then call the operation as
 * often as needed.
 *
 * A spec must not move: in a copy, or after a garbage collector has moved it, calls can crash or
 * give wrong pixels. Operations only read the spec unless their header says otherwise. Threads can
 * therefore share it, but each needs its own work buffer. A buffer that is passed to Init can be
 * freed afterwards.
 *
 * Memory can be reused for other sizes as long as all other arguments stay the same:
 *
 *   - A work buffer also serves every region that is neither wider nor higher than the one it was
 *     queried for, even if a query for that region reports a larger size.
 *   - In resizes and warps, all memory, that of the spec included, serves smaller images in the
 *     same way. Call Init again for each size.
 *   - In warps, the memory also serves any other transform. Query its size with the identity
 *     transform, which is never rejected.
 *
 * In two cases a smaller image can need more memory. Query the work buffers of super-sampling and
 * antialiasing resizes again after each Init, and all sizes of Fourier and cosine transforms,
 * convolutions and template matching again for each image size.
 *
 * A size query that returns a warning reports a valid size, too. */

/* ---- Sizes and positions, in pixels ----------------------------------------------------------
 * Functions ending in _L take the records ending in L. Resizes ending in _L, and all affine warps
 * and quadrangle warps, take images of up to 33,554,431 pixels in each direction. */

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

/* How many pixels an operation reads beyond each side of its source. */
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

/* Four vertices (x, y), in the order of a rectangle's corners: (x0,y0), (x1,y0), (x1,y1), (x0,y1).
 * Functions that take a quadrangle return nuqErrQuad if it isn't convex. */
typedef double NuqQuad[4][2];

/* x' = c[0][0]*x + c[0][1]*y + c[0][2], and y' likewise with c[1]. A perspective transform divides
 * both by c[2][0]*x + c[2][1]*y + c[2][2]. */
typedef double NuqAffineCoeffs[2][3];
typedef double NuqPerspectiveCoeffs[3][3];
/* x' = c[0][0]*x*y + c[0][1]*x + c[0][2]*y + c[0][3], and y' likewise with c[1]. */
typedef double NuqBilinearCoeffs[2][4];
/* x' = c[0][0]*x + c[0][1]*y + c[0][2]*z + c[0][3], and y' and z' likewise with c[1] and c[2]. */
typedef double NuqAffineCoeffs3D[3][4];

/* The seven Hu invariants, h1 to h7. */
typedef double NuqHuMoments[7];

/* ---- Option codes ----------------------------------------------------------------------------
 * Most functions return an error for unknown codes. */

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

/* Where an operation gets the pixels beyond the edges of an image.
 *
 * nuqBorderReplicate, nuqBorderMirror and nuqBorderConstant generate these pixels. For sides where
 * they exist in memory, as far as the mask reaches, add nuqBorderInMemory bits, as in
 * nuqBorderReplicate | nuqBorderInMemoryTop. That way, an image can be filtered in strips. Each
 * strip must be higher than the mask; if the last one isn't, merge it with the one before.
 *
 * Unless their header says otherwise, filters take nuqBorderReplicate, nuqBorderMirror and
 * nuqBorderConstant, each with any of these bits, or nuqBorderInMemoryAll alone. Other values give
 * nuqErrBorderType.
 *
 * borderValue is only read with nuqBorderConstant. It has one value per channel (three for AC4),
 * passed by value or by address, as the prototype says. */
typedef int32_t NuqBorderType;
typedef int32_t NuqBorderInMemory;
enum {
  nuqBorderReplicate = 1,   /* a a | a b c */
  nuqBorderMirror = 3,      /* c b | a b c: the outermost pixel isn't repeated */
  nuqBorderConstant = 6,    /* v v | a b c */
  nuqBorderTransparent = 7, /* warps only: pixels that the source doesn't reach keep their values */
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
  nuqInterBSpline = 5, /* volumes only */
  nuqInterCubic = 6,
  nuqInterCubicB05C03 = 7, /* volumes only */
  nuqInterSuper = 8,
  nuqInterLanczos = 16,
  nuqInterSmoothEdge = INT32_MIN /* a flag to add, for remaps and bilinear warps */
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
  nuqRoundAccurate = 0x10 /* a flag to add, for the general filter */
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

/* See <nuqi/alpha.h>. The last six take colours that are already multiplied by their alpha. */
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

/* Which direction of a Fourier transform divides its results by the number of elements. With
 * nuqFftDivideBySqrt, both divide by its square root. */
typedef int32_t NuqFftFlag;
enum {
  nuqFftDivideForward = 1,
  nuqFftDivideInverse = 2,
  nuqFftDivideBySqrt = 4,
  nuqFftNoDivide = 8
};

/* One algorithm, one normalisation and one output shape, combined with |. */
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
  nuqShapeSame = 0x20000 /* <nuqi/template_match.h> only */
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

/* nuqDecimate3by5 reduces every 5 pixels to 3, and so on. */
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

/* How nuqiCopyManaged uses the cache. The bits can be combined. */
typedef int32_t NuqCopyMode;
enum {
  nuqCopyNonTemporal = 1,
  nuqCopyNonTemporalLoad = 2
};

/* ---- Records of single families -------------------------------------------------------------- */

/* The version of the loaded library. The strings stay valid until the library is unloaded. */
typedef struct {
  int32_t major, minor, majorBuild, build;
  char targetCpu[4];
  const char* name;
  const char* version;
  const char* buildDate;
} NuqVersion;

/* The layout of a HOG descriptor (<nuqi/hog.h>). Lengths are in pixels. */
typedef struct {
  int32_t blockOrder; /* 0: the blocks of a window follow row by row, else column by column */
  int32_t cellSize;
  int32_t blockSize;
  int32_t blockStride;
  int32_t binCount;     /* 2 to 16 */
  float sigma;          /* of the Gaussian that weights the pixels of a block */
  float l2HysThreshold; /* values of a normalised block are clipped to this */
  NuqSize windowSize;
} NuqHogConfig;

#ifdef __cplusplus
}
#endif

#endif
