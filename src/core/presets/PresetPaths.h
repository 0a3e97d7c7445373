#pragma once

#include <juce_core/juce_core.h>

namespace orva
{

class MainController;

/** Where presets lie, and what projects and favourites call them. Any thread. */
class PresetPaths
{
public:
    explicit PresetPaths (MainController&);

    juce::File getUserPresetFolder() const;

    /** The preset's name in any home: its path below the folder of user presets, or "{EXP::Name}" and that below the presets of an
        expansion. Empty for a file elsewhere. */
    juce::String getPresetPath (const juce::File&) const;

    /** The file of such a path, whether it exists or not. None when its expansion isn't there, or when it leads elsewhere. */
    juce::File findPreset (const juce::String& path) const;

    /** The path of a file relative to the folder, empty for a file elsewhere. */
    static juce::String getPathBelow (const juce::File& folder, const juce::File&);

private:
    MainController& controller;
    juce::CriticalSection lock;
    mutable juce::File userPresetFolder;

    JUCE_DECLARE_NON_COPYABLE (PresetPaths)
};

} // namespace orva
