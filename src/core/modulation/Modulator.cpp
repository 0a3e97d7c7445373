#include "core/modulation/ModulationChainBuffer.h"

namespace orva
{

static const juce::Identifier intensityId ("Intensity"), bipolarId ("Bipolar");

Modulator::Modulator (MainController* controller, const juce::String& id, int voices)
    : Processor (controller, id, voices)
{
}

void Modulator::prepareToPlay (double newSampleRate, int samplesPerBlock)
{
    Processor::prepareToPlay (newSampleRate, samplesPerBlock);
    modChains.prepareToPlay (newSampleRate, samplesPerBlock);
}

Processor* Modulator::getChildProcessor (int index) const    { return modChains.getChain (index); }

void Modulator::setColour (juce::Colour newColour)
{
    colour = newColour;

    for (int i = 0; i < getNumChildProcessors(); ++i)
        if (auto* child = dynamic_cast<Modulator*> (getChildProcessor (i)))
            child->setColour (newColour.withMultipliedAlpha (0.8f));
}

void Modulator::saveIntensity (const Modulation& m, juce::ValueTree& tree)
{
    tree.setProperty (intensityId, static_cast<double> (m.getIntensity()), nullptr);
}

void Modulator::saveDirection (const Modulation& m, juce::ValueTree& tree)
{
    if (m.getMode() != Modulation::GainMode)
        tree.setProperty (bipolarId, m.isBipolar(), nullptr);
}

float Modulator::readIntensity (const juce::ValueTree& tree)
{
    const auto intensity = static_cast<float> (tree.getProperty (intensityId, 1.0));
    return std::isfinite (intensity) ? intensity : 1.0f;
}

void Modulator::restoreModulation (Modulation& m, const juce::ValueTree& tree)
{
    m.setIntensity (readIntensity (tree));

    if (m.getMode() != Modulation::GainMode)
        m.setBipolar (tree.getProperty (bipolarId, true));
}

} // namespace orva
