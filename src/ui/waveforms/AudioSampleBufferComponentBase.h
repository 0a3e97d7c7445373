#pragma once

#include "ui/waveforms/AudioDisplayComponent.h"

namespace orva
{

class MainController;

/** Shows one audio file and the part of it that is played. Another one is loaded by dropping it, or by a right-click, which opens a
    file browser; a double-click unloads it. */
class AudioSampleBufferComponentBase : public AudioDisplayComponent,
                                       public juce::FileDragAndDropTarget,
                                       public juce::DragAndDropTarget,
                                       private AudioDisplayComponent::Listener
{
public:
    explicit AudioSampleBufferComponentBase (MainController*);

    /** Takes the reference text of a file, or an empty one to unload it. */
    void loadFile (const juce::String& reference);

    /** The user has chosen another file or range. */
    std::function<void()> onEdit = [] {};

    void setShowFileName (bool shouldShowName);

    void updateRanges (SampleArea* areaToSkip = nullptr) override       { refreshSampleAreaBounds (areaToSkip); }
    double getSampleRate() const override                               { return 44100.0; }

    // --- files from outside, and from lists of the interface ---
    bool isInterestedInFileDrag (const juce::StringArray& files) override;
    void filesDropped (const juce::StringArray& files, int, int) override;
    bool isInterestedInDragSource (const SourceDetails&) override;
    void itemDropped (const SourceDetails&) override;
    void itemDragEnter (const SourceDetails&) override                  { setHighlighted (true); }
    void itemDragExit (const SourceDetails&) override                   { setHighlighted (false); }

    void mouseDown (const juce::MouseEvent&) override;
    void mouseDoubleClick (const juce::MouseEvent&) override;
    void paint (juce::Graphics&) override;
    void paintOverChildren (juce::Graphics&) override;

protected:
    /** The audio that is shown. Without data, the component invites to load a file. */
    struct Contents
    {
        OrvaAudioThumbnail::AudioData data;
        juce::String reference;
        juce::Range<int> range;
        juce::Range<int> loop;      ///< empty when nothing repeats
    };

    void updateBuffer (Contents);

private:
    virtual void setFile (const juce::String& reference) = 0;
    virtual void setRange (juce::Range<int>) = 0;

    void rangeChanged (AudioDisplayComponent*, int areaIndex) override;
    void loadFileFromDisk (const juce::File&);
    void setHighlighted (bool);
    juce::String getFileName() const;
    void paintHint (juce::Graphics&) const;
    void paintFileName (juce::Graphics&) const;

    MainController* const mainController;
    Contents contents;
    bool isHighlighted = false, showsFileName = true;
};

} // namespace orva
