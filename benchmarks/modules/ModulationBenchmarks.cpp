#include "benchmarks/support/Limits.h"
#include "core/modulation/ModulationChainBuffer.h"
#include "modules/modulators/AhdsrEnvelope.h"
#include "modules/modulators/LfoModulator.h"
#include "modules/modulators/VelocityModulator.h"
#include "tests/support/HeadlessInstance.h"

using namespace orva;

namespace
{

constexpr int numModulatedVoices = 64, modulatedBlockSize = 512;

/** A gain chain as an electric piano has it, for a block of 64 voices. */
void gainChain (benchmark::State& state)
{
    test::HeadlessInstance instance;
    auto& root = instance.setRoot (std::make_unique<ModulatorSynthChain> (&instance, "Root", 64));

    ModulationChainBuffer chain (std::make_unique<ModulatorChain> (&instance, "Chain", numModulatedVoices, Modulation::GainMode, &root));
    auto& handler = *chain.getChain().getHandler();
    handler.add (std::make_unique<VelocityModulator> (&instance, "Velocity", numModulatedVoices, Modulation::GainMode), nullptr);
    handler.add (std::make_unique<AhdsrEnvelope> (&instance, "Envelope", numModulatedVoices, Modulation::GainMode), nullptr);
    handler.add (std::make_unique<LfoModulator> (&instance, "Tremolo", Modulation::GainMode), nullptr);
    chain.expandVoiceValues = true;
    chain.prepareToPlay (48000.0, modulatedBlockSize);
    chain.handleEvent ({ OrvaEvent::Type::NoteOn, 60, 100 });

    for (int voice = 0; voice < numModulatedVoices; ++voice)
        chain.startVoice (voice);

    for (auto _ : state)
    {
        chain.calculateMonophonicValues (0, modulatedBlockSize);

        for (int voice = 0; voice < numModulatedVoices; ++voice)
            chain.calculateVoiceValues (voice, 0, modulatedBlockSize);
    }

    // One per cent of a core
    bench::atMost (state, bench::cpuTime, 0.01 * modulatedBlockSize / 48000.0);
}

BENCHMARK (gainChain);

} // namespace
