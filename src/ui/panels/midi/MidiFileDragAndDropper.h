#pragma once

#include <juce_gui_basics/juce_gui_basics.h>
#include "modules/midi/MidiPlayerBaseType.h"

namespace orva
{

/** Loads the MIDI files that are dropped on it, and gives the player's sequence away: as a reference within the interface, as a file
    to other programs. A right click opens a file. */
class MidiFileDragAndDropper : public juce::Component,
                               public MidiPlayerBaseType,
                               public juce::FileDragAndDropTarget,
                               public juce::DragAndDropTarget,
                               public juce::DragAndDropContainer
{
public:
    explicit MidiFileDragAndDropper (MidiPlayer&);
    ~MidiFileDragAndDropper() override;

    int getPreferredHeight() const override                                 { return 40; }
    void sequenceLoaded (OrvaMidiSequence::Ptr) override                    { repaint(); }
    void sequencesCleared() override                                        { repaint(); }
    void sequenceIndexChanged() override                                    { repaint(); }

    void paint (juce::Graphics&) override;
    void mouseDown (const juce::MouseEvent&) override;

    // Files that are dragged in
    static bool isMidiFile (const juce::String& path);
    bool isInterestedInFileDrag (const juce::StringArray&) override;
    void fileDragEnter (const juce::StringArray&, int, int) override        { setHovered (true); }
    void fileDragExit (const juce::StringArray&) override                   { setHovered (false); }
    void filesDropped (const juce::StringArray& files, int, int) override;

    bool isInterestedInDragSource (const SourceDetails&) override;
    void itemDragEnter (const SourceDetails&) override                      { setHovered (true); }
    void itemDragExit (const SourceDetails&) override                       { setHovered (false); }
    void itemDropped (const SourceDetails&) override;

    // Files that are dragged out
    bool shouldDropFilesWhenDraggedExternally (const SourceDetails&, juce::StringArray& files, bool& canMoveFiles) override;

private:
    void setHovered (bool);
    void openFile();
    void load (const juce::String& reference);
    void dragSequence();

    /** The one that is selected now; null for none. */
    OrvaMidiSequence::Ptr getSequence() const                               { return getPlayer() != nullptr ? getPlayer()->getCurrentSequence() : nullptr; }

    juce::File draggedFile;         // whoever got it may still read it
    bool isHovered = false;
};

} // namespace orva
