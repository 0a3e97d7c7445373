#pragma once

#include <memory>
#include <vector>
#include "core/modulation/Modulation.h"

namespace orva
{

class ModulationChainBuffer;
class ModulatorChain;
class OrvaEvent;

/** The modulation chains of a module: declared in its constructor, then finalised, and fixed from there on. */
class ModulationChainBufferArray
{
public:
    enum class ChainType
    {
        Normal = 0,
        VoiceStartOnly
    };

    ModulationChainBufferArray();
    ~ModulationChainBufferArray();

    /** Returns the index of the chain. The owner must outlive this object. */
    int addChain (Processor& owner, const juce::String& chainId, Modulation::Mode = Modulation::GainMode, ChainType = ChainType::Normal);

    /** Builds the chains. A module's children exist from here on. */
    void finalise();

    int size() const noexcept                                        { return static_cast<int> (records.size()); }
    ModulationChainBuffer& operator[] (int index) const noexcept     { return *records[static_cast<size_t> (index)]; }
    ModulatorChain* getChain (int index) const noexcept;

    auto begin() const noexcept                                      { return records.begin(); }
    auto end() const noexcept                                        { return records.end(); }

    void prepareToPlay (double sampleRate, int samplesPerBlock);

    // Audio thread

    /** Before the first event of a block. */
    void beginBlock() noexcept;
    void handleEvent (const OrvaEvent&);

private:
    struct ConstructionData
    {
        Processor& owner;
        juce::String chainId;
        Modulation::Mode mode;
        ChainType type;
    };

    std::vector<ConstructionData> declarations;
    std::vector<std::unique_ptr<ModulationChainBuffer>> records;
    bool finalised = false;
};

} // namespace orva
