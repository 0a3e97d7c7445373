#include "modules/synths/NoiseSynth.h"
#include "core/modulation/ModulatorChain.h"

namespace orva
{

namespace
{
    class NoiseSound : public ModulatorSynthSound
    {
    };

    class NoiseVoice : public ModulatorSynthVoice
    {
    public:
        using ModulatorSynthVoice::ModulatorSynthVoice;

        void calculateBlock (int startSample, int numSamples) override
        {
            auto* samples = voiceBuffer.getWritePointer (0, startSample);
            std::generate_n (samples, numSamples, [this] { return 2.0f * generator.nextFloat() - 1.0f; });
            finishMonoBlock (startSample, numSamples);
        }

    private:
        juce::Random generator;
    };
}

NoiseSynth::NoiseSynth (MainController* controller, const juce::String& id, int numVoices)
    : ModulatorSynth (controller, id, numVoices)
{
    finaliseModulationChains();

    for (int i = 0; i < numVoices; ++i)
        addVoice (new NoiseVoice (this));

    addSound (new NoiseSound());
    pitchChain->setBypassed (true, juce::dontSendNotification);
    insertDefaultEnvelope();
}

} // namespace orva
