#pragma once

#include "scripting/objects/ScriptAudioFile.h"
#include "ui/waveforms/AudioSampleBufferComponentBase.h"

namespace orva
{

/** Shows the audio file that a script or a signal graph holds, and changes its file and range. */
class ScriptAudioFileBufferComponent : public AudioSampleBufferComponentBase,
                                       private ScriptingObjects::ScriptAudioFile::Listener,
                                       private AudioDisplayComponent::Listener
{
public:
    using ScriptAudioFile = ScriptingObjects::ScriptAudioFile;

    /** The function, if any, hears of what a person has changed. */
    ScriptAudioFileBufferComponent (MainController*, ScriptAudioFile::Ptr, std::function<void()> whenEdited = {});
    ~ScriptAudioFileBufferComponent() override;

    void loadFile (const juce::String& reference) override;

private:
    void contentChanged() override;
    void playbackPositionChanged (double newPosition) override          { setPlaybackPosition (newPosition); }
    void rangeChanged (AudioDisplayComponent*, int areaIndex) override;

    const ScriptAudioFile::Ptr audioFile;
    const std::function<void()> whenEdited;
};

} // namespace orva
