#pragma once

#include "core/modulation/Modulation.h"
#include "core/tree/Processor.h"

namespace orva
{

/** The arguments that a factory passes on to a new module. */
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

    /** The creator of a class: it passes on what the class is constructed with. Modules with voices take their number, and
        modulators a mode. (A mode would also pass for a number, so that comes first.) */
    template <class Module>
    std::unique_ptr<Processor> make (const ModuleArguments& a)
    {
        if constexpr (std::is_constructible_v<Module, MainController*, juce::String, int, Modulation::Mode>)
            return std::make_unique<Module> (a.controller, a.id, a.numVoices, a.mode);
        else if constexpr (std::is_constructible_v<Module, MainController*, juce::String, int>)
            return std::make_unique<Module> (a.controller, a.id, a.numVoices);
        else if constexpr (std::is_constructible_v<Module, MainController*, juce::String, Modulation::Mode>)
            return std::make_unique<Module> (a.controller, a.id, a.mode);
        else
            return std::make_unique<Module> (a.controller, a.id);
    }

    /** A second creator for a type replaces the first. */
    void add (const juce::Identifier& typeId, Creator);

    bool contains (const juce::Identifier& typeId);
    juce::StringArray getTypes();

    /** None for a type without a creator. */
    std::unique_ptr<Processor> create (const juce::Identifier& typeId, const ModuleArguments&);
}

} // namespace orva
