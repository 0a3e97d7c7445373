#pragma once

#include "core/data/SliderPackProcessor.h"
#include "scripting/content/components/ScriptSliderPack.h"
#include "scripting/hardcoded/HardcodedScriptProcessor.h"
#include "scripting/hardcoded/MpeMode.h"

#include <vector>

namespace orva
{

/** Plays the held keys one after the other, a note for each tick of a timer. Three slider packs give each step its transposition,
    velocity and length.

    All that it plays with belongs to the audio thread, which reads the controls at each step. What a moved control has to stop waits
    for it in `requests`. */
class Arpeggiator : public HardcodedScriptProcessor,
                    public SliderPackProcessor
{
public:
    Arpeggiator (MainController*, const juce::String& id);

    static juce::Identifier getClassType()          { return "Arpeggiator"; }
    juce::Identifier getType() const override       { return getClassType(); }
    juce::String getDescription() const override    { return "A arpeggiator module"; }

    juce::Identifier getIdentifierForParameterIndex (int index) const override;
    int indexOfAttribute (const juce::String& name) const override;

    void processEvent (OrvaEvent&) override;

    /** 1 is the velocity, 2 the length, any other the transposition. */
    SliderPackData* getSliderPackData (int index) override;
    const SliderPackData* getSliderPackData (int index) const override;

private:
    enum Mode { Up = 1, Down, UpDown, DownUp, Random, Chords };

    struct HeldNote
    {
        int number = -1, channel = 1, transposeAmount = 0;

        bool operator== (const HeldNote& other) const noexcept  { return number == other.number; }
    };

    using Notes = std::vector<HeldNote>;
    using EventIds = std::vector<int>;
    using SliderPack = juce::ReferenceCountedObjectPtr<ScriptingApi::ScriptSliderPack>;
    using Properties = std::initializer_list<std::pair<const char*, juce::var>>;

    //==============================================================================
    // The interface: ArpeggiatorInterface.cpp

    void onInit() override;
    void onControl (ScriptComponent&, double newValue) override;

    template <class Component>
    juce::ReferenceCountedObjectPtr<Component> addControl (const char* name, int x, int y, const char* parameterId, Properties);

    SliderPack addSliderPack (const char* name, int y, float value, Properties);
    void addCaptionLabel (const juce::Identifier& name, const juce::String& caption, const ScriptComponent&);
    void setNumSteps (int);

    //==============================================================================
    // Audio thread

    void onNoteOn() override;
    void onNoteOff() override;
    void onController() override;
    void onTimer (int) override;
    void onAllNotesOff() override;

    void followControls();
    bool takesChannel (int channel) const;
    bool letsKeysThrough() const;
    void removeKey (const HeldNote&);
    void releaseHeldKeys();

    void playNextStep();
    void startNextInterval();
    void buildSequences();
    void chooseNote();
    void resetStepIfDue();
    void playNotes();
    void playSingleNote();

    void playCurrentStep();
    int sendNote (HeldNote, int transposition);
    void sendExpression (int channel);
    void endNotes (EventIds&, int delay);
    void endNotesNow (EventIds&);

    const Notes& getSequence() const        { return isOn (sortButton) ? sortedSequence : pressedSequence; }
    int getTransposition();
    bool isStepTied() const;
    bool isNextStepRest() const;
    int getNextStep (int numSteps) const;

    void stop();
    void resetStep();
    void resetOrder();

    static bool isOn (const ScriptComponent::Ptr& c)        { return valueOf (*c) > 0.5; }
    static int intOf (const ScriptComponent::Ptr& c)        { return static_cast<int> (valueOf (*c)); }

    //==============================================================================
    ScriptComponent::Ptr bypassButton, resetButton, numStepsKnob, stepResetKnob, strideKnob, sortButton, speedKnob, modeMenu, octaveKnob, shuffleKnob,
                         currentStepKnob, tieButton, holdButton, inputChannelMenu, outputChannelMenu, firstMpeMenu, lastMpeMenu;
    SliderPack transpositions, velocities, lengths;
    const MpeMode mpeMode { *getController() };

    enum Request { StopRequest = 1, StepRequest = 2 };
    std::atomic<int> requests { 0 };

    // Audio thread. The lists have room for every note, and never grow.
    Notes pressedKeys, sortedKeys;                  // in the order of time, and of pitch
    Notes releasedWhileHeld;                        // sound on until "Hold" is off
    Notes pressedSequence, sortedSequence;          // over all octaves
    EventIds playedIds, chordIds, tiedIds;          // of the last step; added to its chord; without an end so far

    struct Expression { int pressure = 0, slide = 64, pitchBend = 8192; };
    std::array<Expression, 17> expressions;         // by channel

    bool isPlaying = false, isTiePending = false, isShuffled = false, isHolding = false, wasMpe = false;
    int mode = Up, direction = 1, noteIndex = 0, step = 0, playedStep = 0, stepsSinceReset = 0;
    HeldNote currentNote, tiedNote;
    double stepSeconds = 1.0, chordStart = 0.0;
    int noteLength = 0, shortestNote = 0;           // samples
    juce::Random random;
};

} // namespace orva
