#pragma once

#include "plugin/FrontendFactory.h"
#include "plugin/FrontendProcessor.h"
#include "tools/resources/InstrumentFiles.h"
#include "tools/resources/TemporaryFolder.h"

/** An instance of an instrument from its readable files, or from what the build has made of them.

    Its settings are its own, so it neither finds the user's settings, presets and samples nor changes them. Where instruments
    are made, the user presets are the instrument's: what is saved there comes with the next build. */
class OpenedInstrument
{
public:
    struct Places
    {
        juce::File instrument;
        juce::File maps;        // without one: in the instrument's folder
        juce::File home;        // a home folder with the settings that it begins with, such as the place of the samples. Without one there are none
        bool editsPresets = false;
    };

    /** Throws when a file is wrong. */
    explicit OpenedInstrument (const Places&);
    ~OpenedInstrument();

    orva::FrontendProcessor& getPlugin()    { return *plugin; }

    /** Reads all other files anew. Throws when one is wrong; the instance plays on either way. */
    void readFiles (const orva::InstrumentTexts&);

    /** Makes the instance anew from what was read last. Nothing may use the old one any more. */
    void restart();

private:
    orva::EmbeddedFile load (const char* name);
    void linkPresets();
    void unlinkPresets();

    const Places places;
    const TemporaryFolder home, made;
    const juce::File presets;
    juce::File folder, presetLink;          // the folder of the resources
    std::vector<std::unique_ptr<juce::MemoryBlock>> resources;
    std::unique_ptr<orva::FrontendProcessor> plugin;
};
