#include "base/compression/Dictionaries.h"

#include "assets/AssetData.h"

namespace orva
{

static juce::MemoryBlock toMemoryBlock (const EmbeddedFile& file)
{
    return { file.data, file.size };
}

juce::MemoryBlock SampleMapDictionaryProvider::getDictionaryData()      { return toMemoryBlock (assets::samplemap_dict); }
juce::MemoryBlock UserPresetDictionaryProvider::getDictionaryData()     { return toMemoryBlock (assets::userpreset_dict); }
juce::MemoryBlock PresetDictionaryProvider::getDictionaryData()         { return toMemoryBlock (assets::preset_dict); }
juce::MemoryBlock JavascriptDictionaryProvider::getDictionaryData()     { return toMemoryBlock (assets::script_dict); }

} // namespace orva
