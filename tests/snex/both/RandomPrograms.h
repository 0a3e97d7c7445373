#pragma once

#include <vector>

/** A program of the random generator that the build has compiled as C++. */
struct RandomProgram
{
    long seed;
    int (*f) (int);
    std::vector<const void*> members;       // all but views, in their order
};

extern const std::vector<RandomProgram> randomPrograms;

/** A program that C++ has read as it was written. */
struct PlainProgram
{
    long seed;
    double (*f) (int);
};

extern const std::vector<PlainProgram> plainPrograms;
