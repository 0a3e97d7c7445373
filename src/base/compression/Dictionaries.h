#pragma once

#include "base/compression/ZCompressor.h"

namespace orva
{

/** The trained dictionaries of the instrument's data, for use with zstd::ZCompressor. A frame names its dictionary by id
    and nothing else expands it, so these never change.
*/
struct SampleMapDictionaryProvider      { static juce::MemoryBlock getDictionaryData(); };  ///< sample maps in pools
struct UserPresetDictionaryProvider     { static juce::MemoryBlock getDictionaryData(); };  ///< the factory user presets
struct PresetDictionaryProvider         { static juce::MemoryBlock getDictionaryData(); };  ///< the main preset
struct JavascriptDictionaryProvider     { static juce::MemoryBlock getDictionaryData(); };  ///< the script files

} // namespace orva
