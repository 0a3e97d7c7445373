#pragma once

namespace snex
{

namespace jit { class Compiler; }

/** The start of the specs that nodes are prepared with, as programs see them. */
struct PrepareSpecs
{
    double sampleRate = 0.0;
    int blockSize = 0, numChannels = 0;
};

/** The types that programs can use when somebody registers them: sfloat, sdouble, PrepareSpecs, OrvaEvent and container::chain. */
struct SnexObjectDatabase
{
    /** Call it before the compiler gets its program. */
    static void registerObjects (jit::Compiler&);
};

} // namespace snex
