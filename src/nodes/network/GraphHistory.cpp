#include "nodes/network/GraphHistory.h"
#include "nodes/network/DspNetwork.h"
#include "nodes/network/GraphUpdate.h"

namespace scriptnode
{

GraphHistory::GraphHistory (DspNetwork& n, ProcessorWithScriptingContent& module)
    : network (n), drawings (module), frameOfGraph (n.data), allDrawings (drawings.getTree())
{
}

bool GraphHistory::isRecording() const noexcept     { return network.link->isEditRecorded; }

EditHistory::Parts GraphHistory::getParts()
{
    EditHistory::Parts parts { &frameOfGraph, &allDrawings };

    // Nobody reports changes of these two. They are small, so they are always looked at.
    for (auto* part : parts)
        part->change();

    for (auto& node : network.nodes)
        parts.push_back (&node->edited);

    return parts;
}

void GraphHistory::record (int click)
{
    if (std::exchange (lastClick, click) != click)
        beginStep();

    record();
}

void GraphHistory::record()
{
    if (isRecording())
        return;

    isUsed = true;
    network.scriptedNodes.forget();
    network.storeRequests();        // those of others
    watchDrawings();
    steps.startRecording (getParts());
    network.link->isEditRecorded = true;
}

void GraphHistory::recordDrawing (int click)
{
    if (std::exchange (lastClick, click) != click)
        beginStep();

    if (! std::exchange (network.link->isEditRecorded, true))
        steps.startRecording (getParts());
}

void GraphHistory::stopRecording()
{
    watchDrawings();
    steps.stopRecording (getParts());
}

void GraphHistory::listChanged()
{
    if (! isRecording())
        clear();
}

void GraphHistory::clear()
{
    if (isMoving)
        return;

    steps.clear();
    formerIds.clear();
}

void GraphHistory::idIsLeft (const juce::String& oldId)
{
    if (isRecording())
        formerIds.insert (oldId);
}

bool GraphHistory::needsId (const juce::String& id) const
{
    return isRecording() && formerIds.contains (id);
}

bool GraphHistory::move (bool (EditHistory::*step)())
{
    const juce::ScopedValueSetter<bool> moving (isMoving, true);
    const auto link = network.link;
    const NetworkEdit edit (*link);
    network.storeRequests();
    watchDrawings();

    if (! (steps.*step)())
        return false;

    // The trees are as they were when the graph had followed them: whatever it would change now, somebody has changed since.
    steps.startRecording (getParts());
    GraphUpdate (network).run();
    steps.revert (getParts());

    NetworkEdit::callAfterwards (*link, [link]
    {
        if (const NetworkEdit reading (*link); link->network != nullptr)
            link->network->history.drawings.restore();
    });

    GraphUpdate (network).dropRequests();
    link->hasUnsavedEdits = true;
    return true;
}

} // namespace scriptnode
