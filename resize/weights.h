// Weights of the source pixels around a place between two of them. The fraction says how far the
// place lies behind the pixel before it: 0 to 1.
#pragma once

namespace nuqi::resize {

// Cubic functions of the distance, one for distances below 1 and one for those below 2, as their
// factors from the third power down.
struct Cubic {
  double inner[4], outer[4];
  double at(double distance) const;
};

constexpr Cubic catmullRom = {{1.5, -2.5, 0, 1}, {-0.5, 2.5, -4, 2}};
// Its factor -1/6 leaves a tiny weight where there should be none.
constexpr Cubic lagrange = {{0.5, -1, -0.5, 1}, {-1.0 / 6, 1, -11.0 / 6, 1}};

// The family with the parameters B and C: (1, 0) is the B-spline, (0, 0.5) Catmull-Rom. Two of them
// have always had exact factors when images are interpolated with them.
Cubic cubicOf(float b, float c);
Cubic exactCubicOf(float b, float c);

// For the pixels at -1, 0, 1 and 2.
void cubicWeights(const Cubic& cubic, float fraction, float* weights);

// For the pixels from 1 - lobes to lobes; there are 2 or 3 lobes.
void lanczosWeights(int lobes, float fraction, float* weights);

// The kernel of three lobes at every hundredth of a pixel, with two zeros behind its end.
extern const float* const lanczosSamples;

}  // namespace nuqi::resize
