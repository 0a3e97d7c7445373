#include "base/prompts/UserPrompt.h"
#include "base/system/DiskFile.h"
#include "base/system/DiskQuestion.h"
#include "codec/ChannelFileName.h"
#include "core/controller/MainController.h"
#include "core/controller/SampleManager.h"
#include "core/pools/FrontendHandler.h"
#include "sampler/ModulatorSampler.h"
#include "sampler/maps/SampleMap.h"

namespace orva
{

/** A file that is there, but damaged or not made for this map, counts as missing. */
static juce::String findMissingChannelFile (const juce::ValueTree& map, const juce::File& sampleFolder)
{
    for (int i = 0; i < OlacMonolithInfo::getNumChannelFiles (map); ++i)
    {
        const auto file = sampleFolder.getChildFile (olac::getChannelFileName (SampleMap::getMonolithReference (map), i));

        try
        {
            OlacMonolithInfo::openChannelFile (map, i, file);
        }
        catch (const SampleLoadingError&)
        {
            return file.getFullPathName();
        }
    }

    return {};
}

juce::String SampleMap::getFirstMissingSample (MainController& controller, const juce::ValueTree& map, const juce::File& sampleFolder,
                                               const juce::Array<juce::File>& existingFiles)
{
    if (map.getNumChildren() == 0)
        return {};

    if (! sampleFolder.isDirectory())
        return "Sample Root folder does not exist";

    if ((int) map["SaveMode"] == monolithSaveMode)
        return findMissingChannelFile (map, sampleFolder);

    DiskThread diskThread;
    const auto positions = map["MicPositions"].toString();
    const auto numPositions = positions.length() - positions.removeCharacters (";").length();

    const auto findMissing = [&] (const juce::ValueTree& node) -> juce::String
    {
        const Reference reference (&controller, node[SampleIds::FileName].toString(), FileHandlerBase::Samples);

        return existingFiles.contains (reference.getFile()) || DiskFile::findVersion (reference.getFile()).exists() ? juce::String() : reference.getFile().getFullPathName();
    };

    const auto warnOfAbsolutePath = [&] (const juce::String& path)
    {
        if (PoolHelpers::Reference::isAbsolutePathText (path))
            controller.getUserPrompt().showMessage ("Absolute File path detected", "The sample " + path + " is a absolute path which will not be resolved when using the library on another system",
                                                    UserPrompt::Icon::error);
    };

    for (const auto& sample : map)
    {
        if (numPositions == 1)
        {
            if (const auto missing = findMissing (sample); missing.isNotEmpty())
                return missing;

            continue;
        }

        for (const auto& microphone : sample)
            if (const auto missing = findMissing (microphone); missing.isNotEmpty())
            {
                warnOfAbsolutePath (microphone[SampleIds::FileName].toString());
                return missing;
            }
    }

    return {};
}

juce::String SampleMap::findMissingSample() const
{
    auto& controller = *sampler.getController();
    const auto map = getData();
    const auto missing = getFirstMissingSample (controller, map, getFileHandler().getSubDirectory (FileHandlerBase::Samples), {});
    auto& project = controller.getSampleManager().getFileHandler();

    return missing.isEmpty() || &getFileHandler() == &project ? missing
                                                              : getFirstMissingSample (controller, map, project.getSubDirectory (FileHandlerBase::Samples), {});
}

} // namespace orva
