#pragma once

#include <array>
#include "core/macros/MacroControlBroadcaster.h"
#include "core/macros/MidiControllerAutomationHandler.h"

namespace orva
{

/** The controller's macro settings, and what binds MIDI controllers to macros and attributes. */
class MacroManager
{
    struct Movement;

public:
    explicit MacroManager (MainController*);

    /** The chain whose macros the interface, presets and MIDI learn use: the root. Null until it stands. */
    MacroControlBroadcaster* getMacroChain() const noexcept             { return macroChain; }
    void setMacroChain (MacroControlBroadcaster* newChain) noexcept     { macroChain = newChain; }

    MidiControllerAutomationHandler& getMidiControlAutomationHandler() noexcept                { return automationHandler; }
    const MidiControllerAutomationHandler& getMidiControlAutomationHandler() const noexcept    { return automationHandler; }

    /** Before a module is deleted: takes it and all below out of macros and assignments. When this returns, no thread
        sets an attribute of theirs through them. */
    void forgetProcessor (Processor&);

    /** After a script was compiled: its controls may have other indexes, or be gone. */
    void followControls (Processor&);

    /** A macro may turn controls that turn macros, which may lead back, or to one macro on many ways. So no control turns the macro that turns it, and
        after mostTurns of macros the movement is over. This is made wherever a macro is turned, on any thread. */
    class ScopedTurn
    {
    public:
        ScopedTurn (MacroManager&, int macroIndex) noexcept;
        ~ScopedTurn();

    private:
        Movement* const movement;
        const juce::uint32 outerTurning;
    };

    /** Whether a control that belongs to the macro may turn it now. */
    bool mayTurn (int macroIndex) const noexcept;

    /** The MIDI controller of a macro, or -1. */
    int getMidiController (int macroIndex) const noexcept;
    void setMidiController (int macroIndex, int ccNumber) noexcept;

    /** The macro that waits for a control to be touched, or -1. */
    int getLearningMacro() const noexcept                       { return learningMacro; }
    void setLearningMacro (int macroIndex) noexcept             { learningMacro = macroIndex; }

    /** Whether the interface offers macros and presets hold them. */
    bool isMacroEnabledOnFrontend() const noexcept              { return enabledOnFrontend; }
    void setEnabledOnFrontend (bool shouldBeEnabled) noexcept   { enabledOnFrontend = shouldBeEnabled; }

private:
    /** A macro that is being turned: everything that its thread does because of that */
    struct Movement
    {
        std::atomic<juce::Thread::ThreadID> thread { nullptr };     // null when it is free. Only this thread uses the rest
        juce::uint32 turning = 0;       // a bit for each macro
        int numTurns = 0;
    };

    static constexpr int mostTurns = 64;

    /** The calling thread's, or null when there are too many */
    Movement* getMovement() noexcept;

    static bool isMacro (int index) noexcept    { return juce::isPositiveAndBelow (index, MacroControlBroadcaster::numMacros); }

    std::atomic<MacroControlBroadcaster*> macroChain { nullptr };
    std::array<std::atomic<int>, MacroControlBroadcaster::numMacros> midiControllers;
    std::array<Movement, 16> movements;     // more threads than ever turn macros at once
    std::atomic<int> learningMacro { -1 };
    std::atomic<bool> enabledOnFrontend { false };
    MidiControllerAutomationHandler automationHandler;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (MacroManager)
};

} // namespace orva
