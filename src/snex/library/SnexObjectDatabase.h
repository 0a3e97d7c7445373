#pragma once

#include <juce_core/juce_core.h>

namespace snex
{

namespace jit { class Compiler; }

/** The start of the specs that nodes are prepared with, as programs see them. */
struct PrepareSpecs
{
    double sampleRate = 0.0;
    int blockSize = 0, numChannels = 0;
};

/** The types that all programs can use: sfloat, sdouble, PrepareSpecs, OrvaEvent and container::chain. */
struct SnexObjectDatabase
{
    static void registerObjects (jit::Compiler&);

    /** Registers what a program mentions, but not what it has defined by itself: it is older than these types, perhaps. The compiler does this. */
    static void registerObjectsFor (jit::Compiler&, const juce::String& program);
};

} // namespace snex
