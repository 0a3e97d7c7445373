#pragma once

namespace native
{

/** The functions that the signal language is measured by, as g++ compiles them. They keep their state in local variables. */
struct Filter
{
    float b0 = 0.2f, b1 = 0.3f, b2 = 0.2f, a1 = -0.5f, a2 = 0.2f, z1 = 0.0f, z2 = 0.0f;
};

void gain (float* samples, int numSamples, const float& factor);
void onePole (float* samples, int numSamples, float& state, const float& coefficient);
void biquad (float* samples, int numSamples, Filter&);
void gainOfFour (float* samples, int numSamples, const float& factor);

} // namespace native
