#pragma once

#include "core/factory/FactoryType.h"
#include "core/pools/FrontendHandler.h"
#include "modules/Modules.h"
#include "sampler/ModulatorSampler.h"
#include "sampler/Sampler.h"
#include "sampler/maps/SampleMap.h"
#include "tests/codec/TestFiles.h"
#include "tests/support/AddModule.h"
#include "tests/support/Audio.h"
#include "tests/support/HeadlessInstance.h"
#include "tests/support/Messages.h"

namespace orva::test
{

/** The folder in which an instance looks for its samples. */
struct SampleFolder
{
    SampleFolder()                                                  { FrontendHandler::writeSampleFolderLink (folder); }
    ~SampleFolder()                                                 { folder.deleteRecursively(); }

    juce::File operator[] (const juce::String& name) const          { return folder.getChildFile (name); }

    void addWave (const juce::String& name, const juce::AudioBuffer<float>& audio) const
    {
        writeWav (folder.getChildFile (name), audio, 44100.0);
    }

    void addMonolith (const juce::String& name, const juce::AudioBuffer<float>& audio) const
    {
        const auto data = olac::test::encode (audio);
        folder.getChildFile (name).replaceWithData (data.getData(), data.getSize());
    }

    const juce::File folder = juce::File::createTempFile ("samples");
};

/** An instance that plays one sampler. Until its first block it loads everything at once. */
struct SamplerInstance
{
    using Properties = std::initializer_list<juce::NamedValueSet::NamedValue>;

    SamplerInstance()
    {
        auto& root = instance.setRoot (std::make_unique<ModulatorSynthChain> (&instance, "Root", 64));
        sampler = &dynamic_cast<ModulatorSampler&> (addModule (root, "StreamingSampler", "Sampler"));
    }

    static ControllerParts makeParts()
    {
        static const auto registered = (registerModules(), registerSampler(), true);
        ControllerParts parts;

        if (registered)
            addSamplerParts (parts);

        return parts;
    }

    /** A node that answers every key and velocity, unless its properties say otherwise. */
    static juce::ValueTree makeSample (const juce::String& fileName, Properties properties = {})
    {
        juce::ValueTree sample ("sample", { { "FileName", "{PROJECT_FOLDER}" + fileName }, { "Root", 60 }, { "LoKey", 0 }, { "HiKey", 127 },
                                            { "LoVel", 0 }, { "HiVel", 127 }, { "RRGroup", 1 } });

        for (const auto& [id, value] : properties)
            sample.setProperty (id, value, nullptr);

        return sample;
    }

    SampleMap& getMap() const                       { return sampler->getSampleMap(); }

    ModulatorSamplerSound::Ptr getSound (int index) const
    {
        REQUIRE (index < sampler->getNumSounds());
        return dynamic_cast<ModulatorSamplerSound*> (sampler->getSound (index).get());
    }

    SampleFolder folder;
    HeadlessInstance instance { makeParts() };
    ModulatorSampler* sampler = nullptr;
};

} // namespace orva::test
