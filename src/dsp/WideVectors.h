#pragma once

/*  Before a function with a hot loop: the compiler makes a second one for processors with vectors of eight floats, and the
    program or plug-in takes the one that its processor knows when it is loaded. What both compute differs by rounding alone.

    It asks for an ability, since the name of a processor, such as "arch=haswell", would mean that one alone and none of its successors.
    It does nothing for templates. Clang finds such a function only from within its own file. */
#ifdef ORVA_WIDE_VECTORS
 // The build has decided.
#elif defined (__x86_64__)
 #define ORVA_WIDE_VECTORS __attribute__ ((target_clones ("fma", "default")))
#else
 #define ORVA_WIDE_VECTORS
#endif
