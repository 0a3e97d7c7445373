#pragma once

#include <unordered_map>
#include <vector>
#include <juce_core/juce_core.h>

namespace orva::script
{

/** Frees what a script leaves behind: arrays and objects that refer to each other in a circle would stay for ever.

        CycleBreaker cycles;
        cycles.add (valueOfVariable);       // for all variables
        clearVariables();
        cycles.breakCycles(); */
class CycleBreaker
{
public:
    /** Notes all arrays and plain objects that can be reached from the value. */
    void add (const juce::var& value);

    /** Empties those that only each other still refers to. Nobody can be using them. */
    void breakCycles();

private:
    struct Container
    {
        juce::var value;
        int numReferences = 0;      // from other containers
        bool isInUse = false;
    };

    template <typename Function>
    static void forEachElement (const juce::var& container, Function&&);

    Container* find (const juce::var& value);
    void countReferences();
    void markWhatIsInUse();

    std::unordered_map<const juce::ReferenceCountedObject*, Container> containers;
};

} // namespace orva::script
