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

void GraphPlayer::forgetInput()
{
    const NetworkLock::ScopedLockType lock (threads.networkLock);

    if (root != nullptr)
        root->forgetInput();
}

bool GraphPlayer::process (const ScriptNetwork::Block& block)
{
    auto goesOn = true;
    callForVoice (block.voiceIndex, [&] { goesOn = render (block); });
    return goesOn;
}

bool GraphPlayer::render (const ScriptNetwork::Block& block)
{
    // A node may call a function of a script, and that function this graph.
    if (root == nullptr || isRendering)
        return true;

    const juce::ScopedValueSetter<bool> rendering (isRendering, true);
    ProcessData data { const_cast<float**> (block.channels), juce::jmin (block.numChannels, specs.numChannels), block.numSamples };

    // Nearly always the block is as long as the prepared ones, or shorter.
    if (block.numSamples > specs.blockSize)
        return renderInPieces (data, block.events);

    if (block.events != nullptr)
    {
        events.copyFrom (*block.events);
        data.eventBuffer = &events;
    }

    root->process (data);
    return ! data.shouldReset.value_or (false);
}

bool GraphPlayer::renderInPieces (const ProcessData& block, const OrvaEventBuffer* allEvents)
{
    std::array<float*, maxChannels> channels;
    std::copy_n (block.data, block.numChannels, channels.begin());
    auto goesOn = true;

    for (int start = 0; start < block.size; start += specs.blockSize)
    {
        ProcessData piece { channels.data(), block.numChannels, juce::jmin (specs.blockSize, block.size - start) };

        if (allEvents != nullptr)
        {
            copyEvents (*allEvents, start, start + piece.size < block.size ? start + piece.size : OrvaEvent::maxTimeStamp + 1);
            piece.eventBuffer = &events;
        }

        root->process (piece);
        goesOn = ! piece.shouldReset.value_or (false);

        for (size_t i = 0; i < static_cast<size_t> (block.numChannels); ++i)
            channels[i] += piece.size;
    }

    return goesOn;
}

void GraphPlayer::copyEvents (const OrvaEventBuffer& source, int start, int end) noexcept
{
    events.clear();

    for (auto event : source)
        if (event.getTimeStamp() >= start && event.getTimeStamp() < end)
        {
            event.addToTimeStamp (-start);
            events.addEvent (event);
        }
}

} // namespace scriptnode
