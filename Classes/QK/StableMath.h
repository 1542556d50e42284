#pragma once

// Math that gives the same bits on every device: nothing but single IEEE operations in a fixed order, never the C
// library's own sine or logarithm. Any thread may call it.
// The order of the operations is the result. Don't tidy the formulas.

double stable_fact(int n);
double stable_pow(double x, int n);

// Taylor series for 0 <= x <= pi/2, without range reduction: powers up to n.
double sin0___pi_x_0_5(double x, int n);
double cos0___pi_x_0_5(double x, int n);

// Any x; powers up to n.
double sine(double x, int n);
double cose(double x, int n);

// sine(x, 10) and cose(x, 10) without loops, within 1.8e-9 of the true values.
double stable_sin(double x);
double stable_cos(double x);
float stable_sinf(float x);
float stable_cosf(float x);
float stable_tan(float x);

double stable_sqrt(double x);  // in single precision
float stable_sqrtf(float x);   // 0 for a negative x
float fast_log2(float x);      // within 0.01
double stable_log(double x);

float stable_acos(float x);  // within 7e-5
float stable_asin(float x);
float stable_atan2(float y, float x);  // within 3.6e-6
