#include "core/presets/PresetPaths.h"

#include "base/system/FileSearch.h"
#include "core/controller/MainController.h"
#include "core/controller/SampleManager.h"
#include "core/pools/ExpansionHandler.h"
#include "core/pools/FrontendHandler.h"
#include "core/presets/PresetBrowserFileHelpers.h"

namespace orva
{

PresetPaths::PresetPaths (MainController& c) : controller (c) {}

juce::String PresetPaths::getPathBelow (const juce::File& folder, const juce::File& file)
{
    return file.isAChildOf (folder) ? file.getFullPathName().substring (folder.getFullPathName().length() + 1) : juce::String();
}

/** The folder is remembered: it never changes, and asking for it takes a look at the disk. */
juce::File PresetPaths::getUserPresetFolder() const
{
    const juce::ScopedLock sl (lock);

    if (userPresetFolder == juce::File())
        userPresetFolder = controller.getSampleManager().getFileHandler().getSubDirectory (FileHandlerBase::UserPresets);

    return userPresetFolder;
}

static juce::File getPresetFolder (const Expansion& expansion)    { return expansion.getRootFolder().getChildFile ("UserPresets"); }

juce::String PresetPaths::getPresetPath (const juce::File& preset) const
{
    const auto& expansions = controller.getExpansionHandler();

    for (int i = 0; i < expansions.getNumExpansions(); ++i)
        if (const auto* expansion = expansions.getExpansion (i))
            if (const auto path = getPathBelow (getPresetFolder (*expansion), preset); path.isNotEmpty())
                return expansion->getWildcard() + path;

    return getPathBelow (getUserPresetFolder(), preset);
}

juce::File PresetPaths::findPreset (const juce::String& path) const
{
    const auto& expansions = controller.getExpansionHandler();
    auto folder = getUserPresetFolder();
    auto relativePath = path;

    if (path.startsWith ("{EXP::"))
    {
        folder = juce::File();

        for (int i = 0; i < expansions.getNumExpansions(); ++i)
            if (const auto* expansion = expansions.getExpansion (i); expansion != nullptr && path.startsWith (expansion->getWildcard()))
                folder = getPresetFolder (*expansion);

        relativePath = path.fromFirstOccurrenceOf ("}", false, false);
    }

    if (folder == juce::File() || relativePath.isEmpty() || relativePath.startsWithChar ('/'))
        return {};

    const auto preset = getFileIn (folder, relativePath);
    return preset.isAChildOf (folder) && preset.hasFileExtension (PresetBrowserFileHelpers::extension) ? preset : juce::File();
}

} // namespace orva
