#pragma once

#include "scripting/objects/ScriptAudioFile.h"
#include "ui/waveforms/AudioSampleBufferComponentBase.h"

namespace orva
{

/** Shows the audio file that a script or a signal graph holds, and changes its file and range. */
class ScriptAudioFileBufferComponent : public AudioSampleBufferComponentBase,
                                       private ScriptingObjects::ScriptAudioFile::Listener
{
public:
    using ScriptAudioFile = ScriptingObjects::ScriptAudioFile;

    ScriptAudioFileBufferComponent (MainController*, ScriptAudioFile::Ptr);
    ~ScriptAudioFileBufferComponent() override;

private:
    void contentChanged() override;
    void playbackPositionChanged (double newPosition) override          { setPlaybackPosition (newPosition); }
    void setFile (const juce::String& reference) override;
    void setRange (juce::Range<int>) override;

    const ScriptAudioFile::Ptr audioFile;
};

} // namespace orva
