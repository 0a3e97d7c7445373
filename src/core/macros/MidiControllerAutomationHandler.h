#pragma once

#include <vector>
#include <juce_audio_basics/juce_audio_basics.h>
#include "base/notices/SafeChangeBroadcaster.h"
#include "base/threads/WeakReference.h"
#include "core/macros/MPEData.h"

namespace orva
{

/** Binds incoming MIDI controllers to module attributes and macros (MIDI learn). One for each controller; the block
    step hands it the host's MIDI.

    Assignments are changed on any thread but the audio thread; only a learn is completed there. */
class MidiControllerAutomationHandler : public RestorableObject,
                                        public SafeChangeBroadcaster
{
public:
    using MPEData = orva::MPEData;

    static constexpr int numControllers = 128;

    struct AutomationData
    {
        bool isFor (const Processor* p, int attributeIndex) const noexcept  { return processor == p && attribute == attributeIndex; }
        bool isLive() const noexcept                                        { return used && processor != nullptr; }

        juce::ValueTree exportAsValueTree() const;
        void restoreFromValueTree (const juce::ValueTree&, Processor* root);

        /** With the ranges as they are now. */
        AutomationData getPresent() const;

        /** The value for the controller's data byte: inverted, ranged and snapped. */
        float getTargetValue (int controllerValue) const;

        WeakReference<Processor> processor;
        int attribute = -1;
        juce::Identifier attributeId;                                   ///< for a script that is compiled again
        juce::NormalisableRange<double> parameterRange { 0.0, 1.0 };    ///< what the controller sweeps
        juce::NormalisableRange<double> fullRange { 0.0, 1.0 };
        float lastValue = std::numeric_limits<float>::quiet_NaN();      ///< the controller's; none yet
        float lastReading = 0.0f;                                       ///< what the target made of it
        int macroIndex = -1;    ///< -1 for a plain attribute
        int ccNumber = -1;
        bool inverted = false;
        bool followsControl = false;    ///< both ranges change with that of a script's control
        bool used = false;
    };

    explicit MidiControllerAutomationHandler (MainController*);

    juce::ValueTree exportAsValueTree() const override;

    /** Replaces all assignments; a tree of another type changes nothing. */
    void restoreFromValueTree (const juce::ValueTree&) override;

    /** Also ends learning. */
    void clearAssignments();

    /** Audio thread: sets the targets of the assigned controllers and takes their messages out of the buffer. Only the end of a pedal
        that went down before it was assigned stays there. */
    void processControllerMessages (juce::MidiBuffer&);

    // --- Learning and editing ---
    /** The next controller that moves is assigned to the attribute. */
    void setPendingLearn (Processor*, int attributeIndex, juce::NormalisableRange<double> range, int macroIndex);
    void cancelPendingLearn();
    bool isLearning (const Processor*, int attributeIndex) const;

    /** Ends learning with this controller. */
    void assignPendingLearn (int ccNumber);

    /** Of this controller, or of all that move the attribute. */
    void removeAssignment (const Processor*, int attributeIndex, juce::NotificationType, int ccNumber = -1);

    /** Replaces all controllers of the attribute by this one, without learning. */
    void assignController (Processor*, int attributeIndex, juce::NormalisableRange<double> range, int ccNumber);

    /** The lowest controller that moves the attribute, or -1. */
    int getAssignedController (const Processor*, int attributeIndex) const;

    /** Copies of all assignments in the order of their controllers, with the ranges as they are now. */
    std::vector<AutomationData> getAssignments() const;

    /** The index of the controller's first assignment in that list, or -1. Fit for the audio thread. */
    int findFirstAssignment (int ccNumber) const;

    /** Replaces the assignment of the same target, for editors of ranges and directions. */
    void updateAssignment (const AutomationData&);

    /** A script was compiled again: assignments follow its controls by their names, and those of controls that are gone end. */
    void followControls (const Processor&);

    /** The module is about to be deleted. When this returns, the audio thread no longer reaches it from here. */
    void forgetProcessor (const Processor*);

    MPEData& getMPEData() noexcept              { return mpeData; }
    const MPEData& getMPEData() const noexcept  { return mpeData; }

private:
    using Assignments = std::vector<AutomationData>;

    static constexpr size_t minRoom = 64;

    static void addIfNew (Assignments&, AutomationData&&);
    bool applyToTargets (int ccNumber, int controllerValue);

    /** Allocates nothing. */
    void completeLearn (int ccNumber);

    MainController* const mainController;
    MPEData mpeData;
    juce::MidiBuffer scratchBuffer;

    // Under the audio lock, which the block step holds.
    Assignments automationData;
    AutomationData pendingLearn;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (MidiControllerAutomationHandler)
};

} // namespace orva
