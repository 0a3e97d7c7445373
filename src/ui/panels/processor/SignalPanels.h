#pragma once

#include "ui/panels/processor/PanelWithProcessorConnection.h"

namespace orva
{

/** Shows the sound that passes through an analyser: how wide it is, its waveform or its spectrum. */
class AudioAnalyserPanel : public PanelWithProcessorConnection
{
public:
    explicit AudioAnalyserPanel (FloatingTile* parent);

    juce::Identifier getIdentifierForBaseClass() const override     { return "AudioAnalyser"; }
    juce::String getTitle() const override                          { return "Analyser"; }
    bool showsIndexSelector() const override                        { return true; }
    void listIndexNames (juce::StringArray& names) const override;
    std::unique_ptr<juce::Component> buildConnectedContent (int index) override;
};

/** Shows a period of a wavetable synthesiser, or of another module with a waveform. */
class WaveformPanel : public PanelWithProcessorConnection
{
public:
    explicit WaveformPanel (FloatingTile* parent);

    juce::Identifier getIdentifierForBaseClass() const override     { return "Waveform"; }
    juce::Identifier getConnectableTypeId() const override          { return "WavetableSynth"; }
    std::unique_ptr<juce::Component> buildConnectedContent (int index) override;
};

} // namespace orva
