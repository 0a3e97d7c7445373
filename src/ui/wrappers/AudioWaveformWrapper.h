#pragma once

#include "scripting/content/components/ScriptAudioWaveform.h"
#include "ui/waveforms/AudioDisplayComponent.h"
#include "ui/wrappers/ScriptCreatedComponentWrapper.h"

namespace orva
{

class ModulatorSampler;

/** Shows the audio that a script's waveform is connected to: the sounds of a sampler, an audio file of a script, or the file of a
    module that plays one. */
class AudioWaveformWrapper : public ScriptCreatedComponentWrapper
{
public:
    using Control = ScriptingApi::ScriptAudioWaveform;
    using Index = Control::Index;

    AudioWaveformWrapper (ScriptContentComponent&, Control&, int index);

    void updateComponent (int propertyIndex, const juce::var& newValue) override;

private:
    AudioDisplayComponent& createDisplay();
    void updateSource();
    void updateColours() override;

    Control& control;
    ModulatorSampler* const shownSampler;                               // or
    const ScriptingObjects::ScriptAudioFile::Ptr shownFile;             // or the file of any player
    AudioDisplayComponent& display;
};

} // namespace orva
