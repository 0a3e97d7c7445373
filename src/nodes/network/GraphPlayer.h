#pragma once

#include "nodes/network/NodeBase.h"
#include "scripting/processors/ScriptNetwork.h"

namespace scriptnode
{

/** Plays a graph: hands blocks and events to its root node. Audio thread; while there is no root, all stay as they are. */
class GraphPlayer
{
public:
    explicit GraphPlayer (NetworkThreads& t) : threads (t) {}

    void startVoice (int voiceIndex, const OrvaEvent& noteOn);
    void handleEvent (const OrvaEvent&, int voiceIndex);
    void skip (const ScriptNetwork::Block&);
    void forgetInput();

    /** False when the graph asks for the end of the voice. */
    bool process (const ScriptNetwork::Block&);

    //==============================================================================
    // With the network lock held

    /** Null while the root is prepared. */
    void setRoot (NodeBase*);
    NodeBase* getRoot() const noexcept      { return root; }

    /** Renders the voice whose turn it is. */
    bool render (const ScriptNetwork::Block&);

private:
    template <typename Function>
    void callForVoice (int voiceIndex, Function&&);

    NetworkThreads& threads;
    NodeBase* root = nullptr;
    PrepareSpecs specs;             // of the root
    bool isRendering = false;
};

} // namespace scriptnode
