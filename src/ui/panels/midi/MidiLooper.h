#pragma once

#include "modules/midi/MidiPlayerBaseType.h"
#include "ui/lookandfeel/BlackTextButtonLookAndFeel.h"
#include "ui/widgets/ChoiceBox.h"

namespace orva
{

/** Adds loops to a MIDI player, empties them and undoes what was played into them. Shows the notes of the loop, and in another colour
    those of the last pass. */
class MidiLooper : public juce::Component,
                   public MidiPlayerBaseType,
                   private juce::Timer
{
public:
    explicit MidiLooper (MidiPlayer&);
    ~MidiLooper() override;

    int getPreferredHeight() const override                 { return 92; }
    void sequenceLoaded (OrvaMidiSequence::Ptr) override    { repaint(); }
    void sequencesCleared() override                        { repaint(); }

    void paint (juce::Graphics&) override;
    void resized() override;

private:
    void timerCallback() override;

    void addLoop();
    void clearLoop();
    void applyLength (OrvaMidiSequence&) const;
    int getStripHeight() const                              { return juce::jmin (32, getHeight()); }

    BlackTextButtonLookAndFeel buttonLook;      // outlives the buttons
    int nextLoopNumber = 1;
    ChoiceBox lengthSelector { "Loop Length" };
    juce::TextButton clearButton { "Clear" }, addButton { "Add" }, undoButton { "Undo" };
};

} // namespace orva
