#pragma once

#include "core/modulation/Modulation.h"
#include "core/tree/Processor.h"

namespace orva
{

/** What a factory passes on to the module that it makes. */
struct ModuleArguments
{
    MainController* controller;
    juce::String id;
    int numVoices = 1;
    Modulation::Mode mode = Modulation::GainMode;
};

/** Makes modules by type id.

    The factory types list ids, names and order; the modules themselves live in higher rooms. Each of those rooms has one
    function that registers what it builds: registerModules(), registerSampler(), registerScripting(). The plug-in and the
    tests call them once, before the first instance; after that the registry is only read. */
namespace ModuleRegistry
{
    using Creator = std::unique_ptr<Processor> (*) (const ModuleArguments&);

    /** A second creator for a type replaces the first. */
    void add (const juce::Identifier& typeId, Creator);

    bool contains (const juce::Identifier& typeId);
    juce::StringArray getTypes();

    /** None for a type without a creator. */
    std::unique_ptr<Processor> create (const juce::Identifier& typeId, const ModuleArguments&);
}

} // namespace orva
