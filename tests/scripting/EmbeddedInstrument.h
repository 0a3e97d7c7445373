#pragma once

#include "assets/EmbeddedFile.h"
#include "base/compression/Dictionaries.h"

#include <doctest/doctest.h>

namespace orva::test
{

/** Reads a tree that the build has made of an instrument's readable files. */
template <typename DictionaryProvider>
juce::ValueTree expand (const EmbeddedFile& frame)
{
    juce::ValueTree result;
    zstd::ZCompressor<DictionaryProvider> compressor;
    REQUIRE (compressor.expand (juce::MemoryBlock (frame.data, frame.size), result).wasOk());
    return result;
}

inline juce::ValueTree expandPreset (const EmbeddedFile& preset)
{
    return expand<PresetDictionaryProvider> (preset);
}

/** The files that scripts include. */
inline juce::ValueTree expandScripts (const EmbeddedFile& externalFiles)
{
    return expand<JavascriptDictionaryProvider> (externalFiles).getChildWithName ("ExternalScripts");
}

} // namespace orva::test
