#include "nodes/network/GraphPlayer.h"

namespace scriptnode
{

void GraphPlayer::setRoot (NodeBase* newRoot)
{
    root = newRoot;
    specs = root != nullptr ? root->getSpecs() : PrepareSpecs();
}

/** Calls the function as the thread that renders this voice, if there is a root. */
template <typename Function>
void GraphPlayer::callForVoice (int voiceIndex, Function&& function)
{
    const auto call = [&]
    {
        if (root != nullptr)
            function();
    };

    if (threads.isPolyphonic)
    {
        const ScopedVoice voice (threads, voiceIndex);
        call();
    }
    else
    {
        const NetworkLock::ScopedLockType lock (threads.networkLock);
        call();
    }
}

void GraphPlayer::startVoice (int voiceIndex, const OrvaEvent& noteOn)
{
    callForVoice (voiceIndex, [&]
    {
        auto event = noteOn;
        threads.voiceIndex.show();
        root->reset();
        root->handleOrvaEvent (event);
    });
}

void GraphPlayer::handleEvent (const OrvaEvent& event, int voiceIndex)
{
    callForVoice (voiceIndex, [&]
    {
        auto copy = event;
        root->handleOrvaEvent (copy);
    });
}

void GraphPlayer::skip (const ScriptNetwork::Block& block)
{
    callForVoice (block.voiceIndex, [&] { root->skip (BlockEvents (block.events), block.numSamples); });
}

void GraphPlayer::forgetInput()
{
    const NetworkLock::ScopedLockType lock (threads.networkLock);

    if (root != nullptr)
        root->forgetInput();
}

bool GraphPlayer::process (const ScriptNetwork::Block& block)
{
    auto goesOn = true;
    callForVoice (block.voiceIndex, [&]
    {
        threads.voiceIndex.followShown();
        goesOn = render (block);
    });
    return goesOn;
}

bool GraphPlayer::render (const ScriptNetwork::Block& block)
{
    // A node may call a function of a script, and that function this graph.
    if (root == nullptr || isRendering)
        return true;

    const juce::ScopedValueSetter<bool> rendering (isRendering, true);
    ProcessData data { const_cast<float**> (block.channels), juce::jmin (block.numChannels, specs.numChannels), block.numSamples, BlockEvents (block.events) };

    if (data.size <= specs.blockSize)
        root->process (data);
    else
        for (BlockPieces pieces (data); pieces.getNumLeft() > 0;)
            pieces.play (juce::jmin (specs.blockSize, pieces.getNumLeft()), [this] (ProcessData& piece) { root->process (piece); });

    return ! data.shouldReset.value_or (false);
}

} // namespace scriptnode
