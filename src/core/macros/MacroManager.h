#pragma once

#include "core/macros/MacroControlBroadcaster.h"
#include "core/macros/MidiControllerAutomationHandler.h"

#include <array>

namespace orva
{

/** The controller's macro settings. */
class MacroManager
{
public:
    explicit MacroManager (MainController* controller) : automationHandler (controller)   { midiControllers.fill (-1); }

    /** The chain whose macros the interface, presets and MIDI learn use: the root. nullptr until it stands. */
    MacroControlBroadcaster* getMacroChain() const noexcept             { return macroChain; }
    void setMacroChain (MacroControlBroadcaster* newChain) noexcept     { macroChain = newChain; }

    MidiControllerAutomationHandler& getMidiControlAutomationHandler() noexcept                { return automationHandler; }
    const MidiControllerAutomationHandler& getMidiControlAutomationHandler() const noexcept    { return automationHandler; }

    /** The MIDI controller of a macro, or -1. */
    int getMidiController (int macroIndex) const noexcept
    {
        return juce::isPositiveAndBelow (macroIndex, MacroControlBroadcaster::numMacros) ? midiControllers[(size_t) macroIndex].load() : -1;
    }

    void setMidiController (int macroIndex, int ccNumber) noexcept
    {
        if (juce::isPositiveAndBelow (macroIndex, MacroControlBroadcaster::numMacros))
            midiControllers[(size_t) macroIndex] = ccNumber;
    }

    /** The macro that waits for a control to be touched, or -1. */
    int getLearningMacro() const noexcept                       { return learningMacro; }
    void setLearningMacro (int macroIndex) noexcept             { learningMacro = macroIndex; }

    /** Whether the interface offers macros and presets hold them. */
    bool isMacroEnabledOnFrontend() const noexcept              { return enabledOnFrontend; }
    void setEnabledOnFrontend (bool shouldBeEnabled) noexcept   { enabledOnFrontend = shouldBeEnabled; }

private:
    std::atomic<MacroControlBroadcaster*> macroChain { nullptr };
    std::array<std::atomic<int>, MacroControlBroadcaster::numMacros> midiControllers;
    std::atomic<int> learningMacro { -1 };
    std::atomic<bool> enabledOnFrontend { false };
    MidiControllerAutomationHandler automationHandler;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (MacroManager)
};

} // namespace orva
