#include "core/pools/FileHandlerBase.h"

#include "core/pools/PoolCollection.h"

namespace orva
{

static constexpr const char* folderNames[FileHandlerBase::numSubDirectories]
{
    "AudioFiles/", "Images/", "SampleMaps/", "MidiFiles/", "UserPresets/", "Samples/",
    "Scripts/", "Binaries/", "Presets/", "XmlPresetBackups/", "AdditionalSourceCode/", "Documentation/"
};

juce::String FileHandlerBase::getIdentifier (SubDirectories kind)
{
    return juce::isPositiveAndBelow ((int) kind, numSubDirectories) ? folderNames[kind] : "";
}

FileHandlerBase::FileHandlerBase (MainController* controller)
    : ControlledObject (controller),
      pools (std::make_unique<PoolCollection> (controller, this))
{
}

FileHandlerBase::~FileHandlerBase() = default;

juce::File FileHandlerBase::getSubDirectory (SubDirectories kind) const
{
    for (const auto& entry : folders)
        if (entry.kind == kind)
            return entry.folder;

    return {};
}

juce::Array<FileHandlerBase::SubDirectories> FileHandlerBase::getAllSubDirectoryKinds() const
{
    juce::Array<SubDirectories> kinds;

    for (int i = 0; i < numSubDirectories; ++i)
        kinds.add ((SubDirectories) i);

    return kinds;
}

} // namespace orva
