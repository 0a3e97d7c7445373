#include "ui/panels/processor/SignalPanels.h"

#include "modules/effects/AnalyserEffect.h"
#include "ui/widgets/WaveformComponent.h"
#include "ui/widgets/analysers/FFTDisplay.h"
#include "ui/widgets/analysers/Goniometer.h"
#include "ui/widgets/analysers/Oscilloscope.h"

namespace orva
{

AudioAnalyserPanel::AudioAnalyserPanel (FloatingTile* parent) : PanelWithProcessorConnection (parent)
{
    setDefaultPanelColour (PanelColourId::bgColour, juce::Colour (0xff333333));
    setDefaultPanelColour (PanelColourId::itemColour1, juce::Colour (0xff888888));
    setDefaultPanelColour (PanelColourId::itemColour2, juce::Colour (0xff444444));
}

void AudioAnalyserPanel::listIndexNames (juce::StringArray& names) const
{
    names.addArray ({ "Goniometer", "Oscilloscope", "Spectral Analyser" });
}

std::unique_ptr<juce::Component> AudioAnalyserPanel::buildConnectedContent (int index)
{
    const auto getInput = [module = WeakReference<Processor> (getConnectedProcessor())]() -> AudioAnalyserComponent::Input
    {
        const auto* analyser = dynamic_cast<const AnalyserEffect*> (module.get());
        return { analyser != nullptr ? &analyser->getRingBuffer() : nullptr, analyser != nullptr ? analyser->getSampleRate() : 0.0 };
    };

    std::unique_ptr<AudioAnalyserComponent> display;

    switch (index)
    {
        case 0:     display = std::make_unique<Goniometer> (getInput); break;
        case 1:     display = std::make_unique<Oscilloscope> (getInput); break;
        case 2:     display = std::make_unique<FFTDisplay> (getInput); break;
        default:    return nullptr;
    }

    display->setColour (AudioAnalyserComponent::backgroundColour, findPanelColour (PanelColourId::bgColour));
    display->setColour (AudioAnalyserComponent::fillColour, findPanelColour (PanelColourId::itemColour1));
    display->setColour (AudioAnalyserComponent::lineColour, findPanelColour (PanelColourId::itemColour2));
    display->setOpaque (findPanelColour (PanelColourId::bgColour).isOpaque());
    return display;
}

//==============================================================================
WaveformPanel::WaveformPanel (FloatingTile* parent) : PanelWithProcessorConnection (parent)
{
    setDefaultPanelColour (PanelColourId::bgColour, juce::Colour());
    setDefaultPanelColour (PanelColourId::itemColour1, juce::Colours::white);
    setDefaultPanelColour (PanelColourId::itemColour2, juce::Colour (0x7fffffff));
}

std::unique_ptr<juce::Component> WaveformPanel::buildConnectedContent (int index)
{
    auto waveform = std::make_unique<WaveformComponent> (getConnectedProcessor(), index);
    waveform->setUseFlatDesign (true);
    waveform->setColour (WaveformComponent::bgColour, findPanelColour (PanelColourId::bgColour));
    waveform->setColour (WaveformComponent::fillColour, findPanelColour (PanelColourId::itemColour1));
    waveform->setColour (WaveformComponent::lineColour, findPanelColour (PanelColourId::itemColour2));
    waveform->setOpaque (findPanelColour (PanelColourId::bgColour).isOpaque());
    return waveform;
}

} // namespace orva
