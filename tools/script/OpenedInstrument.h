#pragma once

#include "plugin/FrontendFactory.h"
#include "plugin/FrontendProcessor.h"

/** An instance of an instrument from its readable files, or from what the build has made of them.

    It lives in a home folder of its own, so it neither finds the user's settings, presets and samples nor changes them. */
class OpenedInstrument
{
public:
    struct Places
    {
        juce::File instrument;
        juce::File maps;        // without one: in the instrument's folder
        juce::File home;        // what the home folder begins with: settings and the place of the samples. Without one it is empty
    };

    /** Throws when a file is wrong. */
    explicit OpenedInstrument (const Places&);

    orva::FrontendProcessor& getPlugin()    { return *plugin; }

private:
    /** Deletes it at the end. */
    struct TemporaryFolder
    {
        TemporaryFolder()   { folder.createDirectory(); }
        ~TemporaryFolder()  { folder.deleteRecursively(); }

        const juce::File folder = juce::File::createTempFile ("instrument");
    };

    orva::EmbeddedFile load (const juce::File& folder, const char* name);

    const TemporaryFolder home, made;
    std::vector<std::unique_ptr<juce::MemoryBlock>> resources;
    std::unique_ptr<orva::FrontendProcessor> plugin;
};
