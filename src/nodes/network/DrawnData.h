#pragma once

#include "nodes/NodeNames.h"
#include "scripting/ScriptingNames.h"

namespace scriptnode
{

/** The drawings of a graph's nodes that belong to their module: its slider packs and tables, as a tree that a step of the
    history can hold. With the tree lock held. */
class DrawnData
{
public:
    explicit DrawnData (ProcessorWithScriptingContent&);

    /** The tree follows the module. */
    void read();

    /** The module follows the tree. */
    void restore() const;

    const juce::ValueTree& getTree() const noexcept     { return tree; }

private:
    ComplexDataHolder* const holder;        // null for a module without any
    juce::ValueTree tree { "DrawnData" };
};

} // namespace scriptnode
