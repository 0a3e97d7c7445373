#include "core/modulation/ModulationChainBufferArray.h"
#include "core/factory/ModuleFactories.h"
#include "core/modulation/ModulationChainBuffer.h"

namespace orva
{

ModulationChainBufferArray::ModulationChainBufferArray() = default;
ModulationChainBufferArray::~ModulationChainBufferArray() = default;

int ModulationChainBufferArray::addChain (Processor& owner, const juce::String& chainId, Modulation::Mode mode, ChainType type)
{
    jassert (! finalised);
    declarations.push_back ({ owner, chainId, mode, type });
    return static_cast<int> (declarations.size()) - 1;
}

void ModulationChainBufferArray::finalise()
{
    for (const auto& d : declarations)
    {
        auto chain = std::make_unique<ModulatorChain> (d.owner.getMainController(), d.chainId, d.owner.getNumVoices(), d.mode, &d.owner);
        chain->Processor::setParentProcessor (&d.owner);

        if (d.type == ChainType::VoiceStartOnly)
        {
            chain->voiceStartOnly = true;
            chain->setFactoryType (std::make_unique<VoiceStartModulatorFactoryType> (d.owner.getNumVoices(), d.mode, &d.owner));
        }

        records.push_back (std::make_unique<ModulationChainBuffer> (std::move (chain)));
    }

    declarations.clear();
    finalised = true;
}

ModulatorChain* ModulationChainBufferArray::getChain (int index) const noexcept
{
    return juce::isPositiveAndBelow (index, size()) ? &(*this)[index].getChain() : nullptr;
}

void ModulationChainBufferArray::prepareToPlay (double sampleRate, int samplesPerBlock)
{
    for (const auto& r : records)
        r->prepareToPlay (sampleRate, samplesPerBlock);
}

void ModulationChainBufferArray::beginBlock() noexcept
{
    for (const auto& r : records)
        r->getChain().beginBlock();
}

void ModulationChainBufferArray::handleEvent (const OrvaEvent& event)
{
    for (const auto& r : records)
        r->handleEvent (event);
}

} // namespace orva
