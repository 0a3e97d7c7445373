#include "modules/effects/MdaDegradeEffect.h"
#include "dsp/mda/MdaDegrade.h"

namespace orva
{

const Attribute MdaDegradeEffect::attributes[]
{
    { mdaDegrade::Headroom, "Headroom", 1.0f, parameterAccess<mdaDegrade::Headroom> },
    { mdaDegrade::Quant,    "Quant",    1.0f, parameterAccess<mdaDegrade::Quant> },
    { mdaDegrade::Rate,     "Rate",     1.0f, parameterAccess<mdaDegrade::Rate> },
    { mdaDegrade::PostFilt, "PostFilt", 1.0f, parameterAccess<mdaDegrade::PostFilt> },
    Attribute { mdaDegrade::NonLin, "NonLin", 1.0f, parameterAccess<mdaDegrade::NonLin> }.savedAs ("Non-Lin"),

    // The algorithm's own output level stays as it is.
    Attribute { mdaDegrade::Output, "DryWet", 1.0f, attribute::number<&MdaDegradeEffect::wetAmount> }.savedAs ("Output")
};

MdaDegradeEffect::MdaDegradeEffect (MainController* controller, const juce::String& id)
    : MdaEffectWrapper (controller, id, std::make_unique<mdaDegrade>())
{
    addAttributes (attributes, 0.0f);
    editorStateIds.add ("DryWetChainShown");

    modChains.addChain (*this, "FX Modulation");
    modChains.finalise();
}

void MdaDegradeEffect::prepareToPlay (double newSampleRate, int samplesPerBlock)
{
    MdaEffectWrapper::prepareToPlay (newSampleRate, samplesPerBlock);
    wetBuffer.setSize (2, juce::jmax (samplesPerBlock, wetBuffer.getNumSamples()));
}

void MdaDegradeEffect::endRest()
{
    MdaEffectWrapper::endRest();
    wetRamp.jumpTo (wetAmount);
    modulation.reset();
}

void MdaDegradeEffect::processStereo (juce::AudioBuffer<float>& buffer, int startSample, int numSamples)
{
    const auto glideLength = static_cast<int> (0.03 * getSampleRate());
    auto* const* wet = wetBuffer.getArrayOfWritePointers();
    float* const dry[] { buffer.getWritePointer (0, startSample), buffer.getWritePointer (1, startSample) };

    for (int c = 0; c < 2; ++c)
        juce::FloatVectorOperations::copy (wet[c], dry[c], numSamples);

    runEffect (wet, numSamples);
    modulation.startBlock (modChains[MixChain], numSamples, glideLength);

    wetRamp.follow (wetAmount, glideLength);

    for (int i = 0; i < numSamples; ++i)
    {
        const auto amount = wetRamp.next() * modulation.getNext (i);

        for (int c = 0; c < 2; ++c)
            dry[c][i] = wet[c][i] * amount + dry[c][i] * (1.0f - amount);
    }
}

} // namespace orva
