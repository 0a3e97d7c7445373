#pragma once

#include <juce_gui_basics/juce_gui_basics.h>
#include "modules/midi/MidiPlayerBaseType.h"

namespace orva
{

/** The notes of a MIDI player's track. Clicks and drags move the player while it plays. */
class SimpleMidiViewer : public juce::Component,
                         public MidiPlayerBaseType,
                         private juce::Timer
{
public:
    explicit SimpleMidiViewer (MidiPlayer&);

    int getPreferredHeight() const override                 { return 80; }
    void sequenceLoaded (OrvaMidiSequence::Ptr) override    { rebuildNotes(); }
    void sequencesCleared() override                        { rebuildNotes(); }
    void sequenceIndexChanged() override                    { rebuildNotes(); }
    void trackIndexChanged() override                       { rebuildNotes(); }

    void resized() override                                 { rebuildNotes(); }
    void paint (juce::Graphics&) override;
    void mouseDown (const juce::MouseEvent&) override;
    void mouseDrag (const juce::MouseEvent&) override;
    void mouseUp (const juce::MouseEvent&) override;

private:
    void timerCallback() override                           { repaint(); }
    void rebuildNotes();

    static constexpr double notDragged = -1.0;

    juce::RectangleList<float> notes;
    double dragPosition = notDragged;
    bool wasPlaying = false;
};

} // namespace orva
