#include "core/modulation/TimeVariantModulator.h"
#include "base/icons/ChainBarPathFactory.h"

namespace orva
{

TimeVariantModulator::TimeVariantModulator (MainController* controller, const juce::String& id, Mode m)
    : Modulation (m), Modulator (controller, id, 1), blockValue (Modulation::getNeutralValue (m))
{
}

void TimeVariantModulator::prepareToPlay (double newSampleRate, int samplesPerBlock)
{
    Modulator::prepareToPlay (newSampleRate, samplesPerBlock);
    prepareToModulate (newSampleRate, samplesPerBlock);
}

juce::Path TimeVariantModulator::getSymbol() const
{
    return ChainBarPathFactory().createPath ("time-variant-modulator");
}

juce::ValueTree TimeVariantModulator::exportAsValueTree() const
{
    auto tree = Modulator::exportAsValueTree();
    saveIntensity (*this, tree);
    saveDirection (*this, tree);
    saveOwnAttributes (tree);
    return tree;
}

void TimeVariantModulator::restoreFromValueTree (const juce::ValueTree& tree)
{
    Modulator::restoreFromValueTree (tree);
    restoreModulation (*this, tree);
    loadOwnAttributes (tree);
}

} // namespace orva
