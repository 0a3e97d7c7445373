#pragma once

/*  Before a function with a hot loop: the compiler makes a second one for processors with vectors of eight floats, and the
    program takes, when it starts, the one that its processor knows. What both compute differs by rounding alone.

    It does nothing for templates. Clang finds such a function only from within its own file. */
#ifdef ORVA_WIDE_VECTORS
 // The build has decided.
#elif defined (__x86_64__)
 #define ORVA_WIDE_VECTORS __attribute__ ((target_clones ("arch=haswell", "default")))
#else
 #define ORVA_WIDE_VECTORS
#endif
