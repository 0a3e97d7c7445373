/*
 * Builds a headless instance whose root chain holds one streaming sampler, for benchmarks that
 * load maps and play notes. makeParts runs first, as the initialiser of the instance: it sets
 * HOME, writes the link to the samples and registers the module types. Only then can the
 * constructor create the sampler by the name of its type.
 */
#pragma once

#include <cstdlib>
#include "core/factory/FactoryType.h"
#include "core/pools/FrontendHandler.h"
#include "modules/Modules.h"
#include "sampler/ModulatorSampler.h"
#include "sampler/Sampler.h"
#include "sampler/maps/SampleMap.h"
#include "tests/support/HeadlessInstance.h"

namespace orva::bench
{

/** An instance with a sampler that finds the product's samples. Its settings lie in a home folder of their own. */
struct ProductSampler
{
    ProductSampler()
    {
        auto& root = instance.setRoot (std::make_unique<ModulatorSynthChain> (&instance, "Root", 256));
        auto module = root.getFactoryType()->createProcessorByType ("StreamingSampler", "Sampler");
        // The plain pointer is taken before the move, since the chain owns the module afterwards.
        sampler = &dynamic_cast<ModulatorSampler&> (*module);
        root.getHandler()->add (std::move (module), nullptr);
    }

    /** "Sustain" or "Release" */
    static juce::ValueTree readMap (const juce::String& name)
    {
        return juce::ValueTree::fromXml (juce::File (ORVA_SAMPLES).getChildFile ("maps/" + name + ".xml").loadFileAsString());
    }

    static ControllerParts makeParts()
    {
        static const auto home = juce::File::createTempFile ("home");

        if (home.createDirectory() && setenv ("HOME", home.getFullPathName().toRawUTF8(), 1) == 0)
            FrontendHandler::writeSampleFolderLink (juce::File (ORVA_SAMPLES));

        // A static, so the types are registered once however many instances are made.
        static const auto registered = (registerModules(), registerSampler(), true);
        ControllerParts parts;

        if (registered)
            addSamplerParts (parts);

        return parts;
    }

    test::HeadlessInstance instance { makeParts() };
    ModulatorSampler* sampler = nullptr;
};

} // namespace orva::bench
