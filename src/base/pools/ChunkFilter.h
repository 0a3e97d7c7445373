#pragma once

#include <juce_core/juce_core.h>

namespace orva
{

/** Hides chunks of WAV and AIFF files that JUCE would read beyond their end, for hours, or as XML. They count as unknown ones then. The audio
    stays as it is, also where the file ends amid it. Other files pass untouched. */
std::unique_ptr<juce::InputStream> hideHarmfulChunks (std::unique_ptr<juce::InputStream>);

} // namespace orva
