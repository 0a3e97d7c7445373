#pragma once

#include "scripting/content/components/ScriptAudioWaveform.h"
#include "ui/waveforms/AudioDisplayComponent.h"
#include "ui/wrappers/ScriptCreatedComponentWrapper.h"

namespace orva
{

/** Shows the audio that a script's waveform is connected to: the sounds of a sampler, an audio file of a script, or the file of a
    module that plays one. Which of them it is, is decided when the interface is built. */
class AudioWaveformWrapper : public ScriptCreatedComponentWrapper
{
public:
    using Control = ScriptingApi::ScriptAudioWaveform;
    using Index = Control::Index;

    AudioWaveformWrapper (ScriptContentComponent&, Control&, int index);

    void updateComponent (int propertyIndex, const juce::var& newValue) override;

private:
    AudioDisplayComponent& createDisplay();
    void updateColours();

    Control& control;
    AudioDisplayComponent& display;
};

} // namespace orva
