#include "nodes/core/SynthModulation.h"
#include "core/modulation/ModulationChainBuffer.h"
#include "nodes/algorithm/OrvaDspNodeBase.h"
#include "nodes/core/CoreNodes.h"
#include "scripting/processors/JavascriptSynthesiser.h"

namespace scriptnode::core
{

static constexpr int pitchChain = 1;

void orva_mod::createParameters (ParameterList& list)
{
    list.add ({ "Index", { "Pitch", "Extra 1", "Extra 2" }, 0.0, [this] (double v) { setIndex (v); } });
}

void orva_mod::initialise (NodeBase& node)
{
    synth = dynamic_cast<JavascriptSynthesiser*> (node.getScriptProcessor());
    source = node.asModulationSource();
}

void orva_mod::setIndex (double index)
{
    const auto nearest = juce::roundToInt (juce::jlimit (-1.0, 3.0, index));

    if (juce::isPositiveAndBelow (nearest, 3))
        chain = nearest + 1;

    // Pitch factors go beyond 1
    if (source != nullptr)
        source->setScalesValues (nearest != 0);
}

void orva_mod::prepare (const PrepareSpecs& specs)
{
    voiceIndex = specs.voiceIndex;
    voices.prepare (specs);

    if (synth != nullptr && specs.sampleRate > 0.0)
        samplesOfSynth = synth->getSampleRate() / specs.sampleRate;
}

bool orva_mod::isRenderingVoice() const noexcept
{
    return voiceIndex != nullptr && voiceIndex->getForThisThread() != VoiceIndex::allVoices;
}

void orva_mod::reset() noexcept
{
    // Other modules have nothing to send: what the node is connected to keeps its own value
    if (synth == nullptr)
        return;

    const auto isStartingVoice = isRenderingVoice();

    for (auto& voice : voices.getChanged())
        voice.value.set (isStartingVoice ? synth->getModulation (chain).getStartValue (voiceIndex->getSlot()) : 1.0);
}

void orva_mod::process (ProcessData& block) noexcept
{
    if (synth == nullptr)
        return;

    auto& voice = voices.get();
    const auto range = synth->getRange();

    // A container may cut the range into several blocks
    if (std::exchange (voice.rangeNumber, range.number) != range.number)
        voice.position = range.start;

    const auto& modulation = synth->getModulation (chain);
    const auto sample = juce::jmin (juce::roundToInt (voice.position), synth->getLargestBlockSize() - 1);

    if (chain == pitchChain)
        voice.value.setIfDifferent (range.getPitchFactor (sample));
    else if (const auto* values = modulation.getCurrentValues(); values != nullptr && modulation.expandVoiceValues)
        voice.value.setIfDifferent (values[sample]);
    else
        voice.value.setIfDifferent (modulation.getValueAt (sample));

    voice.position += block.size * samplesOfSynth;
}

bool orva_mod::checkModulationValue (double& value) noexcept
{
    return isRenderingVoice() && voices.get().value.getChanged (value);
}

NodeForms getSynthModulation()    { return makeForms<orva_mod>(); }

} // namespace scriptnode::core
