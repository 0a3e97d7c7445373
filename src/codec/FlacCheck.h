#pragma once

#include <juce_core/juce_core.h>

namespace olac
{

/** Decodes a whole FLAC file and compares it with its checksums. JUCE's reader gives silence for damaged parts without a
    word. False as well when the thread, which may be null, is asked to exit. */
bool isIntactFlacFile (const juce::File& file, const juce::Thread* thread);

} // namespace olac
