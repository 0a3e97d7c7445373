#include "nodes/containers/MidiChainNode.h"

namespace scriptnode
{

void MidiChainNode::process (ProcessData& data)
{
    if (data.eventBuffer == nullptr || data.eventBuffer->isEmpty())
        return processChildren (data);

    if (isBypassed())
    {
        for (auto& event : *data.eventBuffer)
            if (! event.isIgnored() && (event.isNoteOff() || event.releasesAllKeys()))
                sendEventToChildren (event);

        return processChildren (data);
    }

    const auto isEnding = data.shouldReset;
    std::array<float*, maxChannels> channels;
    std::copy_n (data.data, data.numChannels, channels.begin());
    int position = 0;

    const auto processUntil = [&] (int end)
    {
        if (end <= position)
            return;

        ProcessData piece { channels.data(), data.numChannels, end - position, nullptr, isEnding };
        processChildren (piece);
        data.shouldReset = piece.shouldReset;
        position = end;

        for (int i = 0; i < data.numChannels; ++i)
            channels[static_cast<size_t> (i)] += piece.size;
    };

    // Each event comes before the samples that lead up to it.
    for (auto& event : *data.eventBuffer)
        if (! event.isIgnored())
        {
            processUntil (juce::jmin (event.getTimeStamp(), data.size));
            sendEventToChildren (event);
        }

    processUntil (data.size);
}

} // namespace scriptnode
