#pragma once

#include <span>

#include "nodes/NodeNames.h"

namespace scriptnode
{

/** Makes a node. */
struct NodeForm
{
    juce::ReferenceCountedObjectPtr<NodeBase> (*create) (DspNetwork&, juce::ValueTree) = nullptr;
    size_t numBytes = 0;    ///< what it takes at least; known before a graph is built
};

/** A kind of node: its form for every network and, if it has one, that with a state for each voice. */
struct NodeForms
{
    NodeForm single, polyphonic;
};

/** The nodes of one folder, such as "core". The type of a node is "core.gain". */
class NodeFactory
{
public:
    struct Item
    {
        juce::Identifier id;
        NodeForm form;
    };

    /** A node that isn't written yet has no `getForms` and is left out. */
    struct Row
    {
        const char* id;
        NodeForms (*getForms)() = nullptr;
    };

    NodeFactory (const juce::Identifier& factoryId, std::span<const Row> rows);

    const juce::Identifier& getId() const noexcept             { return id; }

    /** Polyphonic networks get the form for voices where there is one. Null for an unknown id. */
    const Item* find (juce::StringRef nodeId, bool forPolyphonicNetwork) const noexcept;

    /** In the order in which menus show them. */
    const std::vector<Item>& getItems() const noexcept         { return singleItems; }

private:
    juce::Identifier id;
    std::vector<Item> singleItems, polyphonicItems;
};

} // namespace scriptnode
