#pragma once

namespace native
{

/** Programs of the signal language as g++ compiles them. */
struct Program
{
    const char* name;
    void (*run) (float* samples, int numSamples);
};

extern const Program programs[11];

void gainOfFour (float* samples, int numSamples, const float& factor);

} // namespace native
