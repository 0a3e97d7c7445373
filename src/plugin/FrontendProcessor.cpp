#include "plugin/FrontendProcessor.h"

namespace orva
{

FrontendProcessor::FrontendProcessor()
    : juce::AudioProcessor (BusesProperties().withOutput ("Channel 1+2", juce::AudioChannelSet::stereo())
                                             .withOutput ("Channel 3+4", juce::AudioChannelSet::stereo()))
{
}

void FrontendProcessor::processBlock (juce::AudioBuffer<float>& buffer, juce::MidiBuffer&)
{
    buffer.clear();
}

} // namespace orva
