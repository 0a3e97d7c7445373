#include "nodes/containers/MidiChainNode.h"

namespace scriptnode
{

void MidiChainNode::hear (OrvaEvent& event)
{
    if (isBypassed() && event.isNoteOn())
        return;

    heard.takes (event, true);      // a script may have transposed a beginning: its end gets the same number
    sendEventToChildren (event);
}

void MidiChainNode::skip (const BlockEvents& events, double numSamples)
{
    auto position = 0.0;

    const auto skipUntil = [&] (double end)
    {
        SerialNode::skip ({}, end - position);
        position = end;
    };

    events.forEach (static_cast<int> (std::ceil (numSamples)), [&] (OrvaEvent& event, int sample)
    {
        skipUntil (sample);
        hear (event);
    });

    skipUntil (numSamples);
}

void MidiChainNode::process (ProcessData& data)
{
    if (isBypassed())
    {
        data.events.forEach (data.size, [this] (OrvaEvent& event, int) { hear (event); });
        return processChildren (data);
    }

    BlockPieces pieces (data);

    const auto playUntil = [&] (int end)
    {
        pieces.play (end - pieces.getPosition(), [this] (ProcessData& piece)
        {
            piece.events = {};      // they come between the pieces
            processChildren (piece);
        });
    };

    data.events.forEach (data.size, [&] (OrvaEvent& event, int sample)
    {
        playUntil (sample);
        hear (event);
    });

    playUntil (data.size);
}

} // namespace scriptnode
