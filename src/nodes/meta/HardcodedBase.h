#pragma once

#include "nodes/algorithm/HardcodedNode.h"
#include "nodes/algorithm/OrvaDspBase.h"

namespace scriptnode::meta
{

/** Base of the compound nodes in this folder. */
class hardcoded_base : public OrvaDspBase,
                       public HardcodedNode
{
public:
    HardcodedNode* getAsHardcodedNode() override        { return this; }
    RestorableNode* getAsRestorableNode() override      { return this; }

protected:
    /** For the nodes inside, which all voices share, too. */
    static PrepareSpecs inStereo (PrepareSpecs specs) noexcept
    {
        specs.numChannels = 2;
        specs.voiceIndex = nullptr;
        return specs;
    }

    /** A block of two channels, for networks that need them: in place of those that are missing there is silence, whose output is
        dropped. */
    class StereoBlock : public ProcessData
    {
    public:
        StereoBlock (const ProcessData& block, std::vector<float>& spareChannel) noexcept : ProcessData (block)
        {
            if (block.numChannels < 2)
            {
                size = juce::jmin (size, static_cast<int> (spareChannel.size()));
                juce::FloatVectorOperations::clear (spareChannel.data(), size);
            }

            for (size_t i = 0; i < channels.size(); ++i)
                channels[i] = static_cast<int> (i) < block.numChannels ? block.data[i] : spareChannel.data();

            data = channels.data();
            numChannels = 2;
        }

    private:
        std::array<float*, 2> channels;

        JUCE_DECLARE_NON_COPYABLE (StereoBlock)
    };
};

/** Calls a function for each of several algorithms, in their order. */
template <typename Function, typename... Algorithms>
void forEach (Function&& function, Algorithms&... algorithms)
{
    (function (algorithms), ...);
}

} // namespace scriptnode::meta
