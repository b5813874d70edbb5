// Elementary functions of a single value, with fixed results for all special values. They report
// errors only through the processor's floating-point exception flags, and give the same bits on
// every processor.
#pragma once

namespace nuqi {

// Negative numbers give a NaN; -0 gives -0.
double ownScalarSqrt_64f(double x);
float ownScalarSqrt_32f(float x);

// 0 gives minus infinity, negative numbers a NaN.
double ownScalarLn_64f(double x);

double ownScalarExp_64f(double x);
float ownScalarExp_32f(float x);

double ownScalarPow_64f(double x, double y);

}  // namespace nuqi
